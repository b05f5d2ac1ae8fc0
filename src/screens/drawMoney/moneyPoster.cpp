// The hall's poster for the two ticket draws, with a button for each one that is running.

#include "src/features/modes/FuncLocks.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/windows/Panels.h"
#include "src/player/PopUps.h"
#include "src/screens/hall/EventPoster.h"

namespace {
constexpr int kMatchDraw = 26, kFriendDraw = 27;  // activity types
constexpr double kCentreX = 667;

class MoneyPoster : public EventPoster {
public:
    MoneyPoster() : EventPoster("moneyPoster") {}
    void onEnter() override {
        showWindow("drawMoney/moneyPoster.csb", "bg");
        const PD::MoneyPoster running = PD::getMoneyPoster();
        setVisible("btn_playGame", running.playGame);
        setVisible("btn_follow", running.follow);
        if (running.playGame != running.follow) node(running.playGame ? "btn_playGame" : "btn_follow")->setX(kCentreX);
        PD::isMoneyPoster = false;
        // These buttons make no sound.
        node("btn_close")->onClick([this] {
            close();
            AM::showNextPop();
        });
        node("btn_playGame")->onClick([this] { closeAfter(activityPageOpener(kMatchDraw)); });
        node("btn_follow")->onClick([this] { closeAfter(activityPageOpener(kFriendDraw)); });
    }
};

Panels::Entry entry("moneyPoster", [](const Json&) { return make<MoneyPoster>(); });
}  // namespace
