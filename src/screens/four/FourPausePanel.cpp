// The pause of a classic run: go on, give up, and which hand holds the pad.

#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourPlayer.h"

namespace {
class FourPausePanel : public BaseGame {  // decides: whether the run ends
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
