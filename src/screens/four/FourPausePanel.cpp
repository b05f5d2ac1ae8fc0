// The pause of a classic run. The player can continue, give up, or choose the hand that holds the pad.

#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourPlayer.h"

namespace {
// Pauses a run. The decision is true if the player gives up.
class FourPausePanel : public BaseGame {
public:
    void onEnter() override {
        load("four/pause/FourPause.csb");
        AM::nodeAction(node("bg"));
        for (const char* back : {"btn_close", "btn_cancel"}) onTap(back, [this] { decide(); });
        onTap("btn_end", [this] { decide(true); });
        node("btn_left")->onClick([this] { choose(FourUtils::left); });
        node("btn_right")->onClick([this] { choose(FourUtils::right); });
        showHand();
    }

private:
    void choose(FourUtils::Hand hand) {
        FourUtils::saveHand(hand);
        showHand();
    }
    void showHand() {
        const bool isLeft = FourUtils::isLeftHand();
        setVisible("btn_left/on", isLeft);
        setVisible("btn_left/off", !isLeft);
        setVisible("btn_right/on", !isLeft);
        setVisible("btn_right/off", isLeft);
    }
};
Panels::Entry entry("FourPausePanel", [](const Json&) { return make<FourPausePanel>(); });
}  // namespace
