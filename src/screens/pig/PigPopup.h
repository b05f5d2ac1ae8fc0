#pragma once
// The base class of the farm's pop-ups. Reports to the analytics what the player sees and taps, and sends the requests
// of buttons that charge or reward the player.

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
    // `page`: the pop-up's number in the analytics, or 0 if it isn't reported.
    void build(const std::string& layout, int page, Opening opening);
    void build(const std::string& layout, int page) { build(layout, page, {}); }
    // `kind`: shown, tapped or closed. `code`: which button or item, if there are several.
    void track(const std::string& kind, int code = 0) const;
    void onTrackedClick(const std::string& button, int code, std::function<void()> fn);  // also reports the tap
    // Reports a tap. If an ad follows, that is reported with ten times this code, plus 1 or 2.
    void trackClick(int code);
    void onCloseClick(std::function<void()> fn);  // when the player taps the X; without this call, it closes the pop-up

    // The request of a button that charges or rewards the player. The button is disabled until the reply. If `ad` is
    // set, the player must watch that ad first.
    struct Claim {
        std::string link;
        Json params;
        std::function<void(const Json& data)> apply;  // credits the reward, even if the pop-up has closed
        std::function<void()> onSuccess;              // called after `apply` if the pop-up is still open
        // Called after a failure if the pop-up is still open. Load its data again: the server may have granted the
        // claim.
        std::function<void()> onFailed;
        std::string ad;
        Node* others = nullptr;  // also disabled until the reply
    };
    void claim(Node* button, Claim claim);
    // The request for a reward in food value. After the reply, the player may double the reward for an ad.
    struct DoubleClaim {
        std::string link;
        Json firstParams, doubleParams;             // for the reward, and to double it
        const char* valueField;                     // the field of both replies that has the amount
        std::function<void()> onSuccess, onFailed;  // after each reply, as in `Claim`
        std::string ad;
        int doubleCode = 0;     // reported when the player chooses to double it
        bool tracksAd = false;  // whether the watched ad is reported, too
    };
    void claimWithDouble(Node* button, DoubleClaim claim);
    // Plays an ad for something that the game grants without a request. The button is disabled meanwhile.
    void watchAd(Node* button, const std::string& ad, std::function<void()> seen);
    static void pay(const Json& cost);  // subtracts the food value that a reply names as its price
    // Points at a button, the only one that the player can then tap. After the tap, the guide continues. `dims`:
    // darkens the rest of the screen.
    void showGuideAt(const std::string& button, bool dims = false);

    void updateAdMark(const std::string& icon) const;         // changes the icon for players who needn't watch ads
    void cheer() const;                                       // plays the animation of the cook
    void showDish(const std::string& name, int grade) const;  // `name`: a node with the layout pig/dish

private:
    // The steps of `claimWithDouble` after the first reply. `hold` is from `PigData::holdFoodMoney`.
    void offerDouble(Node* button, const DoubleClaim& reward, int64_t value);
    void watchAdForDouble(Node* button, const DoubleClaim& reward, const std::shared_ptr<void>& hold);
    void claimDouble(Node* button, const DoubleClaim& reward, const std::shared_ptr<void>& hold);
    void trackAdWatched(int code) const;
    int page_ = 0, lastClickCode_ = 0;
};
