/*
 * Keeps a map of the player's skins by id and answers whether a skin is permanent, on loan or not
 * owned. Rows of the skin list and the skin worn at login all pass through setSkinDatas, which
 * merges a record into its entry. requestSkinDatas replaces the whole map.
 */
#include "src/features/shop/OwnedSkins.h"

#include "engine/base/Clock.h"
#include "engine/base/Whole.h"
#include "src/base/io/Log.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int64_t kBaseSkin = 1;

PD::ResetAtLogin resetState([] {
    PD::skinDatas.clear();
    PD::defaultSKinData = {};
    PD::lockShinId = 0;
});

PD::LoginPart parts[] = {
    {"expirationTime",
     [](const Json& data) {
         // Without this test, a login that names no skin would still create an entry in the map.
         if (data["fightSkin"].isSet())
             PD::setSkinDatas(
                 data["fightSkin"].integer(),
                 {{"expirationTime", data["expirationTime"]}, {"limitId", data["limitId"]}, {"log", "login"}});
     }},
    {"fight_list", [](const Json&) { PD::requestSkinDatas(); }},
};

Json printed() {
    Json all = Json::object();
    for (const auto& [id, skin] : PD::skinDatas)
        all.set(std::to_string(id), {{"expirationTime", skin.expirationTime}, {"limitId", skin.limitId}});
    return all;
}
}  // namespace

namespace PD {
void setSkinDatas(int64_t id, const Json& record) {
    // Creates the entry if the id is new.
    OwnedSkin& skin = skinDatas[id];
    // Negative times become 0, which means permanent. With 3600 seconds left at local time 1000,
    // the skin expires at 4600.
    skin.expirationTime = std::max<int64_t>(0, record["expirationTime"].integer());
    skin.overTimestamp = skin.expirationTime ? Whole::clampedSum(Clock::seconds(), skin.expirationTime) : 0;
    // Absent fields keep their stored values, so the login record doesn't erase the skin's list
    // row.
    if (record.has("limitId")) skin.limitId = record["limitId"];
    if (record.has("data")) skin.data = record["data"];
    if (const std::string log = record["log"].text(); !log.empty()) AM::printLog(printed(), log);
}

void addSkinList(const Json& list, const std::string& log) {
    int place = 0;
    for (const Json& row : list) {
        const int64_t id = row["id"].integer();
        // Passes no `log`, so the map is printed once after the loop instead of after each row.
        setSkinDatas(id, {{"expirationTime", row["expirationTime"]}, {"limitId", row["limitId"]}, {"data", row}});
        skinDatas[id].place = ++place;
    }
    if (list.size() > 0) AM::printLog(printed(), log);
}

void requestSkinDatas(const std::string& log) {
    Machine::requestMsg("fight_list", {}, [log](const Reply& reply) {
        if (!reply.ok()) return;
        // Clears only after a successful reply: a failed request leaves the known skins in place.
        skinDatas.clear();
        addSkinList(reply.data()["list"], log);
    });
}

int getSkinIsLimit(int64_t id) {
    if (id == kBaseSkin) return skinType::permanent;
    int kind = skinType::not_exist;
    for (const auto& [owned, skin] : skinDatas) {
        // A permanent skin covers its evolved forms too: id 101 with `showId` 104 answers for 101
        // to 104. A skin on loan covers its own id alone.
        const int64_t last = skin.expirationTime ? owned : std::max(owned, skin.data["showId"].integer());
        if (id < owned || id > last) continue;
        if (!skin.expirationTime) return skinType::permanent;
        // Goes on searching, because a permanent skin may cover the same id and takes precedence.
        kind = skinType::limit;
    }
    return kind;
}
}  // namespace PD
