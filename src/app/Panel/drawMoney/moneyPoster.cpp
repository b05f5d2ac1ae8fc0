// The hall's poster for the two ticket draws, with a way to each that runs.

#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Player/Activities.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Player/PopUps.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/Panels.h"

namespace {
constexpr int kPlayGame = 26, kFollow = 27;
constexpr double kMiddle = 667;

class MoneyPoster : public BaseGame {
public:
    void onEnter() override {
        load("drawMoney/moneyPoster.csb");
        AM::nodeAction(node("bg"));
        const PD::MoneyPoster running = PD::getMoneyPoster();
        // With just one draw running, its button alone stays and moves to the middle. If both run,
        // or neither, the two values are equal and the layout keeps its own arrangement.
        if (running.playGame != running.follow) {
            setVisible("btn_playGame", running.playGame);
            setVisible("btn_follow", running.follow);
            node(running.playGame ? "btn_playGame" : "btn_follow")->setX(kMiddle);
        }
        PD::isMoneyPoster = false;
        // Closing comes first, then the next pop-up gets its turn. The two draw buttons leave that
        // call out, since they lead on to another panel.
        node("btn_close")->onClick([this] {
            close();
            AM::showNextPop();
        });
        for (auto [button, type] : {std::pair{"btn_playGame", kPlayGame}, {"btn_follow", kFollow}}) {
            node(button)->onClick([this, type] {
                Panels::open("ActCenterPanel", {{"selType", type}});
                close();
            });
        }
    }
};

Panels::Entry entry("moneyPoster", [](const Json&) { return make<MoneyPoster>(); });
}  // namespace
