#pragma once
// Shows the phone's own pages over the game: ads, payments, choices and settings. The next page waits until the current
// one is closed. While a page is open, the game is in the background.

#include <deque>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "engine/scene/Node.h"

class PhonePages {
public:
    ~PhonePages();

    // `watched`: the ad had ended when the player closed it. `onAdFreeTapped` is called if the player taps the button
    // that offers a way without ads. If it is empty, the button is hidden.
    void showAd(std::function<void(bool watched)> done, std::function<void()> onAdFreeTapped = {});
    // `balance`: the player's play money. Without it, the player can always pay.
    void showPayment(const std::string& goods, const std::string& price, std::optional<double> balance,
                     std::function<void(bool paid)> done);
    // Shows up to six choices. `choice` is -1 if the player closes the page without one.
    void showChoices(const std::string& title, const std::string& text, const std::vector<std::string>& choices,
                     std::function<void(int choice)> done);
    struct SettingsActions {
        std::function<void()> otherAccount, subscriptions;
    };
    // `now`: all settings. `done` gets those that the player has changed.
    void showSettings(const Json& now, std::function<void(const Json& changed)> done, SettingsActions actions);

private:
    using Builder = std::function<void(Node& page)>;
    // `onFailure` is called if the page can't be shown, `tick` with the seconds of each tick while it is open.
    void open(const std::string& layout, Builder build, std::function<void()> onFailure,
              std::function<void(double)> tick = {});
    void close(std::function<void()> then);
    void setCloseButton(Node& page, const char* button, std::function<void()> then);  // the back key does the same
    void showNext();

    struct PendingPage {
        std::string layout;
        Builder build;
        std::function<void()> onFailure;  // called if the page can't be shown
        std::function<void(double)> tick;
    };
    std::deque<PendingPage> pendingPages_;
    Ref<Node> page_;
    std::function<void()> closeAction_;  // of the page that is being built
    int adsShown_ = 0;                   // selects the next ad
};
