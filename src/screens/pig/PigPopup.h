#pragma once
// The base class of the farm's pop-ups. Reports taps to the analytics, and sends the requests of buttons that charge or
// reward the player.

#include <functional>
#include <memory>
#include <string>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/pig/AdPlacements.h"

class PigPopup : public BaseGame {
protected:
    struct Opening {
        int trackedCode = 0;  // reported with the page
        bool animated = true;
    };
    // `page`: number in the analytics, or 0.
    void build(const std::string& layout, int page, Opening opening);
    void build(const std::string& layout, int page) { build(layout, page, {}); }
    // `kind`: shown, tapped or closed. `code`: which button or item.
    void track(const std::string& kind, int code = 0) const;
    void onTrackedClick(const std::string& button, int code, std::function<void()> fn);
    // Reports a tap. The code of an ad that follows is ten times this one, plus 1 or 2.
    void trackClick(int code);
    void onCloseClick(std::function<void()> fn);  // for the X, which otherwise closes the pop-up

    // The request of a button that charges or rewards the player, after an ad if `ad` is set. The button is disabled
    // until the reply.
    struct Claim {
        std::string link;
        Json params;
        std::function<void(const Json& data)> apply;  // called even if the pop-up has closed
        std::function<void()> onSuccess;              // called if the pop-up is still open
        // Called after a failure, if the pop-up is still open. Load the data again, because the server may have
        // executed the claim.
        std::function<void()> onFailed;
        std::string ad;
        Node* others = nullptr;  // also disabled until the reply
    };
    void claim(Node* button, Claim claim);
    // A reward in food value, which the player may then double for an ad.
    struct DoubleClaim {
        std::string link;
        Json firstParams, doubleParams;             // for the reward, and to double it
        const char* valueField;                     // has the amount in both replies
        std::function<void()> onSuccess, onFailed;  // after each reply
        std::string ad;
        int doubleCode = 0;     // reported when the player chooses to double it
        bool tracksAd = false;  // reports the watched ad, too
    };
    void claimWithDouble(Node* button, DoubleClaim claim);
    // Returns whether the player has watched the ad for an order, but its request got no reply.
    static bool isAdWatched(const std::string& orderLink);
    // Plays an ad for an order, or for something that the game grants without a request.
    void watchAd(CheckedPtr<Node> button, const std::string& ad, std::function<void()> onSeen);
    static void pay(const Json& cost);  // subtracts a price in food value
    // Points at a button, the only one that can then be tapped. After the tap, the guide continues. `dims`: darkens the
    // rest.
    void showGuideAt(const std::string& button, bool dims = false);

    void updateAdMark(const std::string& icon) const;         // changes the ad icon for players who needn't watch ads
    void cheer() const;                                       // lets the cook jump for joy
    void showDish(const std::string& name, int grade) const;  // `name`: node with the layout pig/dish

private:
    // The steps of `claimWithDouble` after the first reply. `hold`: see `holdFoodMoney`.
    void offerDouble(const DoubleClaim& reward, int64_t value);
    void watchAdForDouble(const DoubleClaim& reward, const std::shared_ptr<void>& hold);
    void claimDouble(const DoubleClaim& reward, const std::shared_ptr<void>& hold);
    void trackAdWatched(int code) const;
    int page_ = 0, lastClickCode_ = 0;
};
