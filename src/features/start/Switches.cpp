/*
 * Gives the feature switches their starting values in a reset at login, and takes in the data of
 * the entrance to more games. The switches are plain variables that can be read directly, while
 * setMoreGameData first prepares its data, then stores it and at last announces the change by an
 * event.
 */
#include "src/features/start/Switches.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Setting.h"
#include "src/parts/players/Avatar.h"
#include "src/player/User.h"

namespace {
constexpr int kOpen = 1;

Json shareRow(const char* name, const char* type) {
    return {{"background", SET::host + PM.defaultHeadId}, {"name", name}, {"type", type}, {"status", "1"}};
}

PD::ResetAtLogin resetState([] {
    PD::shareOpen = PD::addStarOpen = PD::showExchangeCodeBtn = true;
    PD::zhanbuActiveOpen = PD::newUserBagOpen = PD::oneRecharge = PD::isReviveCard = false;
    PD::day7AdvInterval = 0;
    PD::mode_share = Json::list(
        {shareRow("无尽模式", "1"), shareRow("大乱斗", "22"), shareRow("霸屏管道", "23"), shareRow("生存模式", "3")});
    PD::concernWXData = {};
    PD::moreGameData = {};
});
}  // namespace

void PD::setMoreGameData(Json data) {
    if (data.isObject()) data.set("show_status", data["show_status"].number());
    // With another status, the games are stored as they came, and no icon is loaded.
    if (data["show_status"].number() == kOpen) {
        Json games = Json::list();
        for (Json game : data["games"]) {
            game.set("show_type", game["show_type"].number());
            if (!game["icon"].text().empty()) AM::loadImage(nullptr, game["icon"].text());  // into the cache
            games.push(std::move(game));
        }
        data.set("games", std::move(games));
    }
    // Must come before the event, so that a listener that reads moreGameData finds the new data.
    moreGameData = std::move(data);
    Events::dispatch(TM::UPDATE_MORE_GAME_DOOR);
}
