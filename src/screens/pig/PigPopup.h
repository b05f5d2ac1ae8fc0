#pragma once
// What the farm's own pop-ups share: they come in over the board, tell that they were seen, tapped and closed, and most of
// them have a button that grants something for an advert.

#include <functional>
#include <string>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/pig/AdPlacements.h"

class PigPopup : public BaseGame {
protected:
    struct Opening {
        int trackedCode = 0;  // told with the page
        bool animated = true;
    };
    // `page`: its number in GPD, 0 when nobody counts it.
    void build(const std::string& layout, int page, Opening opening);
    void build(const std::string& layout, int page) { build(layout, page, {}); }
    void track(const std::string& kind, int what = 0) const;  // shown, tapped or closed; 0: nothing more to say
    void onTrackedClick(const std::string& button, int what, std::function<void()> fn);  // and told
    void trackClick(int what);                    // tells it; what an advert then adds is told by the same number
    void onCloseClick(std::function<void()> fn);  // by its X, which has been told; else it just closes

    // A button that costs or grants. It is dead until the answer is there; an advert comes first, if it has one.
    struct Claim {
        std::string link;
        Json params;
        std::function<void(const Json& data)> apply;  // granted. The pop-up may have gone
        std::function<void()> onShown;                // after that, while it is there
        std::function<void()> onFailed;  // while it is there: ask afresh, it may have been granted without an answer
        std::string ad;
        Node* others = nullptr;  // dead meanwhile, too
    };
    void claim(Node* button, Claim claim);
    // A reward in food value: granted, then offered again for an advert, which makes it twice as much.
    struct DoubleClaim {
        std::string link;
        Json firstParams, doubleParams;           // the parameters of both requests
        const char* value;                        // the field of their answers that tells how much
        std::function<void()> onShown, onFailed;  // after each answer, as above
        std::string ad;
        int doubleCode = 0;     // told when the player wants it twice,
        bool tracksAd = false;  // and once more when the advert was seen
    };
    void claimWithDouble(Node* button, DoubleClaim claim);
    // The same as `claim` for an advert that nobody grants anything for but the game.
    void watchAd(Node* button, const std::string& ad, std::function<void()> seen);
    static void pay(const Json& cost);  // food value, as the answer says
    // The guide's hand on a button, which is all that can be tapped. Then the guide goes on.
    void showGuideAt(const std::string& button, bool dims = false);

    void updateAdMark(const std::string& button) const;       // no advert mark for who needs none
    void cheer() const;                                       // the cook at the cupboard does
    void showDish(const std::string& name, int grade) const;  // of layout pig/dish

private:
    void trackAdWatched(int what) const;
    int page_ = 0, lastClickCode_ = 0;
};
