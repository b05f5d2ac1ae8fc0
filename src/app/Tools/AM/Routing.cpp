#include "src/app/Tools/AM/Routing.h"

#include "src/app/Player/User.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/views/MainScene.h"

namespace {
enum Room { team = 1, unknown = 2, tower = 4, devour = 5 };
constexpr int kMatching = 2;

void toMatch(FightMode mode) {
    PM.fightMode = mode;
    MainScene::switchLater(MainScene::skip);  // the hall may be building itself
}

bool isOpen(const char* panel) { return Panels::layer()->child(panel); }  // may be absent

// False when the player is in no room that can be entered again.
bool backToRoom() {
    if (PD::user.roomId == 0) return false;
    switch (PD::user.mode) {
        case team:
            PD::user.reConnect = true;
            toMatch(fightMode_team);
            return true;
        case unknown:
            return true;
        case tower:
            PD::user.reConnect = true;
            if (!isOpen("TowerPanel")) Panels::open("TowerPanel", {{"isReconnect", true}});
            return true;
        case devour:
            PD::user.reConnect = true;
            PM.fightMode = fightMode_devour;
            if (isOpen("DevourPanel")) toMatch(fightMode_devour);
            else Panels::open("DevourPanel", {{"isReconnect", true}});
            return true;
        default:
            return false;
    }
}
}  // namespace

void AM::realNameCallBack() {
    if (PD::user.newPlayer) return toMatch(fightMode_dj);
    if (backToRoom()) return;
    // The black hole and the tower match players in their own windows.
    if (PD::user.matchstate == kMatching && !isOpen("DevourPanel") && !isOpen("TowerPanel"))
        Panels::open("GroupPanel", {{"ispopmatch", true}});
}
