// The hall's poster for the two ticket draws, with a way to each that runs.

#include "src/features/modes/FuncLocks.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/windows/Panels.h"
#include "src/player/PopUps.h"
#include "src/screens/hall/EventPoster.h"

namespace {
constexpr int kPlayGame = 26, kFollow = 27;
constexpr double kMiddle = 667;

class MoneyPoster : public EventPoster {
public:
    MoneyPoster() : EventPoster("moneyPoster") {}
    void onEnter() override {
        showWindow("drawMoney/moneyPoster.csb", "bg");
        const PD::MoneyPoster running = PD::getMoneyPoster();
        setVisible("btn_playGame", running.playGame);
        setVisible("btn_follow", running.follow);
        if (running.playGame != running.follow) node(running.playGame ? "btn_playGame" : "btn_follow")->setX(kMiddle);
        PD::isMoneyPoster = false;
        // Its buttons are silent.
        node("btn_close")->onClick([this] {
            close();
            AM::showNextPop();
        });
        node("btn_playGame")->onClick([this] { closeAfter(activityPageOpener(kPlayGame)); });
        node("btn_follow")->onClick([this] { closeAfter(activityPageOpener(kFollow)); });
    }
};

Panels::Entry entry("moneyPoster", [](const Json&) { return make<MoneyPoster>(); });
}  // namespace
