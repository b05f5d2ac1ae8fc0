/*
 * Fills and clears the shared values that one screen leaves behind for the next match. A login
 * first wipes the choices of the previous account, and the login data then picks the ad row that
 * applies to this player. Before a match, the map is built in two steps: setMap() stores the id,
 * and setMapData() adds the matching table row. Server replies may replace whole tables, melee
 * difficulties and theme bonuses; in most setters, missing input leaves the old values as they
 * were.
 */
#include "src/features/modes/NextMatch.h"

#include "native/Messages.h"
#include "src/base/io/Log.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/connection/SocketClient.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
// The reset and the row choice below both loop over this list, so an ad that is missing here gets
// neither.
SettleAd* const kSettleAds[] = {&PD::endlessSettle_AD, &PD::surviveSettle_AD, &PD::bigFightSettle_AD,
                                &PD::bapingSettle_AD};
PD::ResetAtLogin resetState([] {
    PD::map = PD::dldChangedData = PD::bapingData = Json::object();
    PD::big_fight_Difficultys = PD::baping_Difficultys = {};
    PD::fightAgain = PD::IsDldNewDifficulty = false;
    // Keeps the rows that have come since the last login. This login chooses one of them.
    for (SettleAd* ad : kSettleAds) *ad = {.dataAD = ad->dataAD};
    // Before a new player's first match, the hall sends no request that would replace the choices of another account.
    PD::gameTryOutSkinId.reset();
    PD::gamePotentialAdd = PD::gameThemeAdd = PD::gameSkinAdd = PD::gamemMatchId = {};
    PD::gameHelmetNum = PD::gameFireBallNum = PD::gameBombNum = PD::enterSurverGuideState = 0;
    PD::forceEnterSurverGuide = false;
});
// The reset above zeroes the numbers that choose() writes, so they would be lost if it ran after
// this part.
PD::LoginPart mold("mold", [](const Json& data) {
    for (SettleAd* ad : kSettleAds) ad->choose(int(data["mold"].integer()));
});
}  // namespace

// Stores the rows only. The time, interval and limits in use keep their values until choose()
// reads a row.
void SettleAd::setRows(const Json& rows) {
    if (rows.size() > 0) dataAD = rows;
}

void SettleAd::choose(int mold) {
    if (dataAD.size() == 0) return;
    // The size check keeps the iterator inside the list: with `mold` 1 and a single row, begin()
    // is used, because one step further would be the end.
    const Json& row = *(mold == 1 && dataAD.size() > 1 ? ++dataAD.begin() : dataAD.begin());
    time = row["time"].number();
    interval = int(row["interval"].integer());
    daily_limit = int(row["daily_limit"].integer());
    close_wallpaper = int(row["close_wallpaper"].integer());
    new_no_ad = int(row["new_no_ad"].integer());
}

FightGear::FightGear(const Json& row)
    : gear(int(row["gear"].integer())),
      target(int(row["target"].integer())),
      rewardLimit(int(row["rewardLimit"].integer())),
      reward(row["reward"]),
      levelConfig(row["levelConfig"]),
      aiAutoAddConf(row["aiAutoAddConf"]),
      adExtraReward(row["adExtraReward"]),
      uiCloud(row["uiCloud"]),
      settleAd(row["settleAd"].number() == 1) {}

namespace PD {
// Sends the current `matchName`, so renewMatchName() has to run first, or the server gets the name
// of the match before.
void reportMatchStart() {
    SocketClient::sendData({.key = Messages::BattleStartSingle,
                            .value = {{"match", matchName}},
                            .tip = "请求游戏状态-开始单机",
                            .noLoad = true});
}

void setMap(std::optional<int64_t> mapID) {
    if (mapID) map.set("mapID", *mapID);
}

void setMapData() {
    // Without a `mapID`, or with one that the table lacks, `map` stays as it is.
    const PlainRow* row = map.has("mapID") ? GD::map[map["mapID"].integer()] : nullptr;
    if (!row) return;
    // The row's fields overwrite those of the same name. This must come before the split below,
    // which reads `mapSize` as text; a repeated call thus gets the row's text again and not the
    // list from the last call.
    for (const auto& [field, value] : row->json.members()) map.set(field, value);
    Json size = Json::list();
    for (const auto& side : AM::splitStrI(map["mapSize"].text())) size.push(side.value_or(0));
    map.set("mapSize", size);
    AM::printLog(map, "setMapData");
}

void setUserList(const Json& players) {
    if (players.isSet()) userList = players;
}

void setGameConfig(const Json& reply) {
    const Json& settings = reply["data"]["settings"];
    // Pairs the name of a list in the reply with the local table. GD::map is one of them, so
    // setMapData() must run after this to see the server's maps.
    const std::pair<const char*, Table<PlainRow>*> tables[] = {
        {"skin", &GD::skin},   {"modelChange", &GD::modelChg}, {"map", &GD::map},
        {"props", &GD::props}, {"killFeedback", &GD::killFB},  {"deathEnergyChange", &GD::deathEChange},
        {"buff", &GD::buff}};
    for (auto [list, table] : tables) {
        if (settings.has(list)) table->fill(settings[list]);  // otherwise the current rows stay
    }
}

// Adds up the bonuses by `id`. If the current list has id 1 with 5, and `addList` has id 1 with 3
// and id 2 with 4, the result is id 1 with 8 and id 2 with 4.
void mergeGameThemeAdd(const Json& addList) {
    Json merged = Json::list();
    auto add = [&merged](const Json& row) {
        for (int i = 0; i < int(merged.size()); ++i) {
            if (merged[i]["id"].text() != row["id"].text()) continue;
            merged.item(i).set("val", merged[i]["val"].number() + row["val"].number());
            return;
        }
        merged.push(row);
    };
    // The current rows go through add() too, so an id that occurs twice within one list is also
    // summed.
    for (const Json& row : gameThemeAdd) add(row);
    for (const Json& row : addList) add(row);
    gameThemeAdd = merged;
}

void setBigFightConf(const Json& rows) {
    big_fight.clear();
    big_fight_RewardLimit = 0;
    for (const Json& row : rows) {
        FightGear gear(row);
        // Each row overwrites the limit, so the last one counts: rows with 5 and then 8 give 8.
        // Without rows it stays 0.
        big_fight_RewardLimit = gear.rewardLimit;
        // A later row with the same gear replaces the earlier one. The key is a plain int, which
        // moving the object leaves intact.
        big_fight.insert_or_assign(gear.gear, std::move(gear));
    }
}

bool getIsGuided_hd() { return !user.guideHd_open || getFuncState(funcEnums::DEVOUR) >= funcLockStateEnums::End; }

// A player who is already in a room gets no guide, even if it is unfinished.
bool isGuideDue_hd() { return !getIsGuided_hd() && user.roomId == 0; }
}  // namespace PD
