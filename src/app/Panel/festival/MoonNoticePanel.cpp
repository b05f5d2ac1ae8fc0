// The festival's poster, which the hall shows once a day while the event runs.

#include "engine/scene/Action.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Events.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"

namespace {
constexpr int kPage = 1521001;
constexpr double kBobs = 1.6, kBob = 12;

class MoonNoticePanel : public BaseGame {
public:
    MoonNoticePanel() { setName("MoonNoticePanel"); }  // the hall's next pop-up waits for it

    void onEnter() override {
        // The key carries the account, so accounts on one device keep separate marks. It is set on
        // entering, so the poster counts as shown whichever button ends it.
        AM::saveLocalData("moonActPopup_" + PD::user.accid, "1");
        Machine::pageDot(kPage, GPD::TYPE_SHOW);
        load("moonActivity/moonNoticePanel.csb");
        AM::setPos(node("btn_close"), {1, 1});
        AM::nodeAction(node("bg"));
        // Up 12 points and down 12 again, 1.6 seconds each way: a round of 3.2 seconds ends where
        // it began, so the rabbit doesn't drift.
        node("bg/rabbit")->run(Act::forever(Act::sequence({Act::ease(Ease::sineInOut, Act::moveBy(kBobs, {0, kBob})),
                                                           Act::ease(Ease::sineInOut, Act::moveBy(kBobs, {0, -kBob}))})));
        AM::setNodeBubbling(node("bg/btn_go"));
        onTap("btn_close", [this] {
            Machine::pageDot(kPage, GPD::TYPE_CLOSE);
            close();
            AM::showNextPop();
        });
        // Unlike btn_close, this way calls no next pop-up, as the player goes on to the activity.
        onTap("bg/btn_go", [this] {
            Machine::pageDot(kPage, GPD::TYPE_CLICK);
            closeAfter([] { Panels::open("MoonActivityPanel"); });
        });
    }
};

Panels::Entry entry("MoonNoticePanel", [](const Json&) { return make<MoonNoticePanel>(); });
}  // namespace
