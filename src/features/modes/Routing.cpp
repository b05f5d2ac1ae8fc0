#include "src/features/modes/Routing.h"

#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/player/User.h"

namespace {
using Func = PD::funcEnums;
enum Room { team = 1, unknown = 2, tower = 4, devour = 5 };  // values of PD::user.mode
constexpr int kFirstSurvivalGuide = 1;

// Deferred, because the hall is often still being built.
void goToMatch(FightMode mode) {
    PM.fightMode = mode;
    MainScene::switchLater(MainScene::skip);
}

bool isOpen(const char* panel) { return Panels::layer() && Panels::layer()->child(panel); }

// Returns false if there is no room to which the player can return.
bool backToRoom() {
    if (PD::user.roomId == 0) return false;
    switch (PD::user.mode) {
        case team:
            PD::user.reConnect = true;
            goToMatch(fightMode_team);
            return true;
        case unknown:
            return true;  // the player stays in the hall
        case tower:
            PD::user.reConnect = true;
            if (!isOpen("TowerPanel")) Panels::open("TowerPanel", {{"isReconnect", true}});
            return true;
        case devour:
            PM.fightMode = fightMode_devour;
            PD::user.reConnect = true;
            Hall::openDevourPanel({.isReconnect = true});
            return true;
        default:
            return false;
    }
}

// The hall shows the guide of a newly unlocked mode before the next match begins.
bool isGuidePending() {
    auto isDue = [](int id) { return PD::getFuncState(id) == PD::funcLockStateEnums::Guide; };
    const bool isFarmOpen = PD::pigOpenState.status == PD::PigOpenState::running && PM.advOpen;
    return isDue(Func::GameEndless) || isDue(Func::GameTeam) || isDue(Func::GameSurvive) ||
           (isFarmOpen && isDue(Func::ActFood));
}

// Repeats the last melee match in a new room.
void meleeAgain() {
    const Json& last = PD::dldChangedData;
    const bool hasNewDifficulty = std::exchange(PD::IsDldNewDifficulty, false);
    if (last.size() == 0 || hasNewDifficulty) return Hall::enterScuffleGame();
    Hall::setPassingThrough(true);
    Machine::requestMsg("big_fight_roomId", {{"aiNum", last["aiNum"]}, {"target", last["winTarget"]}},
                        [](const Reply& reply) {
                            Hall::setPassingThrough(false);
                            if (!reply.ok()) return TipMg::showTip(reply.message());
                            PD::dldChangedData.set("aiIds", reply.data()["aiIds"]);
                            PD::dldChangedData.set("roomId", reply.data()["roomId"]);
                            goToMatch(fightMode_melee);
                        });
}

void playAgain() {
    // Only once: a later reconnection must not take the player out of the hall.
    const bool survivalGuide = std::exchange(PD::enterSurverGuideState, 0) == kFirstSurvivalGuide;
    if (PM.fightMode == fightMode_no && !survivalGuide) return;
    if (isGuidePending()) {
        PM.fightMode = fightMode_no;
        return;
    }
    auto enterAgain = [](void (*enter)()) {
        PM.fightMode = fightMode_no;
        enter();
    };
    const FightMode played = PM.fightMode;
    if (played == fightMode_team) return enterAgain([] { Hall::openGroupPanel(); });
    if (played == fightMode_dj) return enterAgain(Hall::enterEndlessGame);
    if (played == fightMode_survival || survivalGuide) return enterAgain(Hall::enterSurviveGame);
    if (played == fightMode_melee) return enterAgain(meleeAgain);
    if (played == fightMode_baping) goToMatch(played);
}
}  // namespace

void AM::realNameCallBack() {
    PD::user.reConnect = false;  // may be left over from a room that could not be entered
    if (PM.matchGivenUp) {
        PM.matchGivenUp = false;
        return;
    }
    if (PD::user.newPlayer) return goToMatch(fightMode_dj);
    if (backToRoom()) return;
    const bool isSearching = PD::user.matchstate == PD::MatchState::matching && PD::endedSearchOf != PD::user.accid;
    if (!isSearching) return playAgain();
    // The open lobby of another mode continues the search itself.
    if (!isOpen("DevourPanel") && !isOpen("TowerPanel")) Hall::openGroupPanel({.ispopmatch = true});
}
