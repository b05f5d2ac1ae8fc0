#pragma once
// The phone's own pages, over everything of the game, which is in the background while one is open. One at a time; the
// next waits.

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

    // `noMore`: the player wants to see none any more; without it, there is no button for that.
    void showAd(std::function<void(bool watched)> done, std::function<void()> noMore = {});
    // `purse`: the play money that is there for it; without, it is enough.
    void showPayment(const std::string& goods, const std::string& price, std::optional<double> purse,
                     std::function<void(bool paid)> done);
    void showChoices(const std::string& title, const std::string& text, const std::vector<std::string>& choices,
                     std::function<void(int choice)> done);  // up to four; -1: closed without one
    struct SettingsActions {
        std::function<void()> otherAccount, subscriptions;
    };
    void showSettings(const Json& now, std::function<void(const Json& changed)> done, SettingsActions ways);

private:
    using Builder = std::function<void(Node& page)>;
    void open(const std::string& layout, Builder build, std::function<void()> missing,
              std::function<void(double)> tick = {});
    void close(std::function<void()> then);
    void setCloseButton(Node& page, const char* button, std::function<void()> then);  // or by the back key
    void showNext();

    struct PendingPage {
        std::string layout;
        Builder build;
        std::function<void()> onFailure;  // instead, when the page cannot be shown
        std::function<void(double)> tick;
    };
    std::deque<PendingPage> pendingPages_;
    Ref<Node> page_;
    std::function<void()> closeAction_;
    int adsShown_ = 0;  // ads, which take turns
};
