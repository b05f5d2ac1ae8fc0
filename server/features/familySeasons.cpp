// The families' season is a month. What players and residents do counts for their family; when it is over, the best are
// paid by letter, and what they have won adds to all matches of the next one.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/FamilyMembers.h"
#include "server/features/Letters.h"
#include "server/features/Mail.h"
#include "server/Tables.h"
#include "server/World.h"

namespace {
constexpr const char* kIcon = "buff_gold";

int64_t monthOf(int64_t now) { return periodAt(Period::month, now); }
int64_t startOf(int64_t now) { return periodStart(Period::month, now); }
int64_t endOf(int64_t now) { return periodEnd(Period::month, now); }

// What players did for the family in that month.
int64_t workIn(const Json& season, int64_t month) {
    if (season["month"].integer() == month) return season["work"].integer();
    return season["lastMonth"].integer() == month ? season["lastWork"].integer() : 0;
}

// This month's record. A new one begins with the place in the last.
Json& seasonOf(LocalServer& server, const std::string& id) {
    const int64_t now = server.now();
    if (lookAtFamily(server, id)["season"]["month"].integer() != monthOf(now)) {
        const std::vector<FamilyPlace> last = familiesInSeason(server, startOf(now) - 1);
        const auto own = std::ranges::find(last, id, &FamilyPlace::id);
        Json& season = familyRecord(server, id).put("season");
        season = {{"month", monthOf(now)},
                  {"work", 0},
                  {"lastMonth", season["month"].integer()},
                  {"lastWork", season["work"].integer()},
                  {"lastPlace", own == last.end() ? 0 : own - last.begin() + 1}};
    }
    return familyRecord(server, id).put("season");
}

const Json& ladder(const char* what) { return Economy::at("familySeason")[what]; }

// The families' places.
constexpr const char* kResults = "familySeasons";
void noteSeason(LocalServer& server, int64_t last) {
    Json places = Json::object();
    for (const FamilyPlace& one : familiesInSeason(server, last)) places.set(one.id, places.size() + 1);
    keepResult(server, kResults, monthOf(last), places);
}
const SharedEnding noted("families", "seasonMonth", Period::month, noteSeason);

const Ending ending(payLastSeason);

Json session(Call& call) {
    const int64_t now = call.server.now();
    return ok({{"switch", true}, {"startTime", startOf(now) / 1000}, {"endTime", endOf(now) / 1000}});
}

Json rewards(Call&) {
    enum Tag { normal = 1, season, leader };
    enum Type { item = 1, buff };
    Json tiers = Json::list();
    int64_t best = 1;
    for (const auto& [last, goods] : ladder("places").members()) {
        Json items = Json::list(), buffs = Json::list();
        for (auto [what, tag] : {std::pair{"places", normal}, {"season", season}, {"leader", leader}})
            for (Json one : messageItems(goodsIn(stepOf(ladder(what), best).text())))
                items.push(one.set("tag", int(tag)).set("type", int(item)));
        for (const auto& [attribute, percent] : stepOf(table("families")["seasonAdds"], best).members())
            buffs.push({{"tag", int(season)},
                        {"type", int(buff)},
                        {"buffIcon", kIcon},
                        {"buffDesc", table("Attribute")[attribute]["name"].text() + "+" + percent.text() + "%"}});
        tiers.push({{"rankMax", best}, {"rankMin", std::stoi(last)}, {"rewards", items}, {"buffs", buffs}});
        best = std::stoi(last) + 1;
    }
    return {{"families", tiers}};
}

Feature seasons("familySeasons", [](Replies& on) {
    on.link("familySession", session);
    on.message(Messages::FAMILY_RANK_REWARDS, answering(rewards));
});
}  // namespace

std::vector<FamilyPlace> familiesInSeason(LocalServer& server, int64_t at) {
    static constexpr FamilyDeed kWork{"season", [](LocalServer& of, const std::string& id, int64_t month) {
                                          return workIn(lookAtFamily(of, id)["season"], month);
                                      }};
    std::vector<FamilyPlace> places =
        familiesBy(server, kWork, monthOf(at), residentsOn("activity", Period::month, at));
    std::erase_if(places, [](const FamilyPlace& one) { return one.activity <= 0; });
    return places;
}

// Who has worked for the family that they are still in; who has hardly helped has no share in it.
void payLastSeason(Call& call) {
    const Json own = call.account["family"]["season"];
    const std::string id = familyOf(call.account);
    if (!own.exists() || own["month"].integer() == monthOf(call.server.now())) return;
    closeShared(call.server);
    call.account.put("family").erase("season");
    if (own["family"].text() != id || own["work"].integer() < Economy::amount("familySeason.ownWork")) return;
    const int64_t place = call.server.sharedRecord(kResults)[own["month"].text()][id].integer();
    Goods won = goodsIn(stepOf(ladder("places"), place).text());
    won += goodsIn(stepOf(ladder("season"), place).text());
    if (leaderOf(lookAtFamily(call.server, id)) == call.accid) won += goodsIn(stepOf(ladder("leader"), place).text());
    if (!messageItems(won).empty())
        sendMail(call, "家族赛季奖励", "上赛季你的家族排在第" + std::to_string(place) + "名，这是你的奖励。", won);
}

void workInSeason(Call& call, int64_t work) {
    payLastSeason(call);
    const std::string id = familyOf(call.account);
    seasonOf(call.server, id).add("work", work);
    Json& own = call.account.put("family").put("season");
    const int64_t month = monthOf(call.server.now());
    if (own["month"].integer() != month || own["family"].text() != id)
        own = {{"month", month}, {"family", id}, {"work", 0}};
    own.add("work", work);
}

FamilyBonus seasonBonus(LocalServer& server, const std::string& id) {
    constexpr int kHundredths = 100;
    FamilyBonus bonus;
    const int64_t place = seasonOf(server, id)["lastPlace"].integer();
    for (const auto& [attribute, percent] : stepOf(table("families")["seasonAdds"], place).members())
        bonus[std::stoi(attribute)] = percent.integer() * kHundredths;
    return bonus;
}

Json seasonBuff(LocalServer& server, const std::string& id) {
    const int64_t place = seasonOf(server, id)["lastPlace"].integer();
    const Json& adds = stepOf(table("families")["seasonAdds"], place);
    if (!adds.exists()) return {};
    Json buffs = Json::list();
    for (const auto& [attribute, percent] : adds.members())
        buffs.push({{"id", std::stoi(attribute)}, {"value", percent}});
    return {{"seasonId", monthOf(server.now())},
            {"describe", "上赛季家族榜第" + std::to_string(place) + "名"},
            {"icon", kIcon},
            {"buffs", buffs},
            {"expireTime", endOf(server.now())}};
}
