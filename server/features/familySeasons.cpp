// The families' seasons. A season is a month. The best families get rewards by mail when it ends, and their members
// have a bonus in all matches of the next season.

#include <algorithm>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/FamilyMembers.h"
#include "server/features/Mail.h"
#include "server/features/PeriodEnds.h"
#include "server/Players.h"
#include "server/Tables.h"

namespace {
constexpr const char* kIcon = "buff_gold";

int64_t monthOf(int64_t now) { return periodAt(Period::month, now); }
int64_t startOf(int64_t now) { return periodStart(Period::month, now); }
int64_t endOf(int64_t now) { return periodEnd(Period::month, now); }

// Returns what players did for the family in a month. The record has only the current month and the one before.
int64_t workIn(const Json& season, int64_t month) {
    // Any other month gives 0. If a record of month 7 is renewed in month 10, its "lastMonth" is
    // 7, so asking for month 9 correctly finds no work.
    if (season["month"].integer() == month) return season["work"].integer();
    return season["lastMonth"].integer() == month ? season["lastWork"].integer() : 0;
}

int64_t familyWork(LocalServer& server, const std::string& id, int64_t month) {
    return workIn(readFamily(server, id)["season"], month);
}

// Returns the family's record for this month. A new one starts with the family's place in the last month.
Json& seasonOf(LocalServer& server, const std::string& id) {
    const int64_t now = server.now();
    if (readFamily(server, id)["season"]["month"].integer() != monthOf(now)) {
        // One millisecond before this month's start lies in the month that has just ended. The
        // ranking has to be read before the record is replaced below.
        const std::vector<FamilyScore> ranking = familiesBySeasonWork(server, startOf(now) - 1);
        const auto found = std::ranges::find(ranking, id, &FamilyScore::id);
        Json& season = writableFamily(server, id).ensure("season");
        // The new values are built from the old record before the assignment replaces it. A
        // "lastPlace" of 0 means that the family wasn't in the ranking.
        season = {{"month", monthOf(now)},
                  {"work", 0},
                  {"lastMonth", season["month"].integer()},
                  {"lastWork", season["work"].integer()},
                  {"lastPlace", found == ranking.end() ? 0 : found - ranking.begin() + 1}};
    }
    return writableFamily(server, id).ensure("season");
}

const Json& ladder(const char* what) { return Economy::at("familySeason")[what]; }

// Stores the places of all families at the end of a season.
constexpr const char* kResults = "familySeasons";
void recordFamilyPlaces(LocalServer& server, int64_t lastMoment) {
    Json places = Json::object();
    // The families come in the order of their places, so the size before each insertion plus 1 is
    // the place: 1 for the first, 2 for the second.
    for (const FamilyScore& family : familiesBySeasonWork(server, lastMoment)) places.set(family.id, places.size() + 1);
    storeResult(server, kResults, monthOf(lastMoment), places);
}

Json session(Call& call) {
    const int64_t now = call.server.now();
    // The game gets these times in seconds, while the server counts in milliseconds.
    return ok({{"switch", true}, {"startTime", startOf(now) / 1000}, {"endTime", endOf(now) / 1000}});
}

Json rewards(Call&) {
    enum Tag { normal = 1, season, leader };
    enum Type { item = 1, buff };
    Json tiers = Json::list();
    // The keys of "places" are the last places of the tiers and must ascend. Keys 1, 3 and 10
    // would give the tiers 1 to 1, 2 to 3 and 4 to 10. The other ladders are read only at the
    // first place of a tier, so their steps shouldn't change inside one.
    int64_t firstPlace = 1;
    for (const auto& [lastPlace, goods] : ladder("places").members()) {
        Json items = Json::list(), buffs = Json::list();
        for (auto [what, tag] : {std::pair{"places", normal}, {"season", season}, {"leader", leader}})
            for (Json row : messageItems(goodsIn(ladderStep(ladder(what), firstPlace).text())))
                items.push(row.set("tag", int(tag)).set("type", int(item)));
        for (const auto& [attribute, percent] : ladderStep(table("families")["seasonAdds"], firstPlace).members())
            buffs.push({{"tag", int(season)},
                        {"type", int(buff)},
                        {"buffIcon", kIcon},
                        {"buffDesc", table("Attribute")[attribute]["name"].text() + "+" + percent.text() + "%"}});
        // "rankMax" is the best place of the tier and therefore the smaller number.
        tiers.push({{"rankMax", firstPlace}, {"rankMin", std::stoi(lastPlace)}, {"rewards", items}, {"buffs", buffs}});
        firstPlace = std::stoi(lastPlace) + 1;
    }
    return {{"families", tiers}};
}

Feature seasons("familySeasons", [](Handlers& on) {
    on.link("familySession", session);
    on.message(Messages::FAMILY_RANK_REWARDS, replyWith(rewards));
    // The places are stored once for all families, while the payment below runs for each player.
    on.sharedPeriodEnd("families", "seasonMonth", Period::month, recordFamilyPlaces);
    on.periodEnd(payLastFamilySeason);
});
}  // namespace

std::vector<FamilyScore> familiesBySeasonWork(LocalServer& server, int64_t at) {
    static constexpr FamilyMetric kWork{"season", familyWork};
    std::vector<FamilyScore> families =
        familiesByMetric(server, kWork, monthOf(at), simulatedScores("activity", Period::month, at));
    // Families without any score get no place, and so neither a reward nor a bonus.
    std::erase_if(families, [](const FamilyScore& one) { return one.score <= 0; });
    return families;
}

// A player who has done too little for the family gets no reward.
void payLastFamilySeason(Call& call) {
    // This has to be a copy, because the record is erased below while its values are still needed.
    const Json own = call.account["family"]["season"];
    const std::string id = familyIdOf(call.account);
    if (!own.exists() || own["month"].integer() == monthOf(call.server.now())) return;
    // The places of the ended season must be stored before they are looked up below.
    closeSharedPeriods(call.server);
    // Erasing comes before the checks, so a season is settled once, even if the player gets
    // nothing for it.
    call.account.ensure("family").erase("season");
    // A player who has changed families since that work gets nothing for it.
    if (own["family"].text() != id || own["work"].integer() < Economy::amount("familySeason.ownWork")) return;
    const int64_t place = call.server.sharedRecord(kResults)[own["month"].text()][id].integer();
    Goods won = goodsIn(ladderStep(ladder("places"), place).text());
    won += goodsIn(ladderStep(ladder("season"), place).text());
    // What counts is who leads the family at the time of payment, not at the end of the season.
    if (leaderOf(readFamily(call.server, id)) == call.accid) won += goodsIn(ladderStep(ladder("leader"), place).text());
    if (!messageItems(won).empty())
        sendMail(call, "家族赛季奖励", "上赛季你的家族排在第" + std::to_string(place) + "名，这是你的奖励。", won);
}

void addSeasonWork(Call& call, int64_t work) {
    // This must come first, because the player's record is replaced below when the month has
    // changed, and an unpaid season would be lost with it. The caller must be in a family.
    payLastFamilySeason(call);
    const std::string id = familyIdOf(call.account);
    seasonOf(call.server, id).addTo("work", work);
    Json& own = call.account.ensure("family").ensure("season");
    const int64_t month = monthOf(call.server.now());
    // The player's own work starts again at 0 after a change of family. Someone who did 30 for the
    // old family and then 5 for the new one has 5 here, while the old family keeps its 30.
    if (own["month"].integer() != month || own["family"].text() != id)
        own = {{"month", month}, {"family", id}, {"work", 0}};
    own.addTo("work", work);
}

FamilyBonus seasonBonus(LocalServer& server, const std::string& id) {
    constexpr int kHundredths = 100;
    FamilyBonus bonus;
    const int64_t place = seasonOf(server, id)["lastPlace"].integer();
    for (const auto& [attribute, percent] : ladderStep(table("families")["seasonAdds"], place).members())
        bonus[std::stoi(attribute)] = percent.integer() * kHundredths;
    return bonus;
}

Json seasonBuff(LocalServer& server, const std::string& id) {
    const int64_t place = seasonOf(server, id)["lastPlace"].integer();
    const Json& adds = ladderStep(table("families")["seasonAdds"], place);
    // Without a bonus for this place the result is an empty value, not a card with an empty list.
    if (!adds.exists()) return {};
    Json buffs = Json::list();
    for (const auto& [attribute, percent] : adds.members())
        buffs.push({{"id", std::stoi(attribute)}, {"value", percent}});
    // Unlike in `seasonBonus`, the values in "buffs" stay whole percents, and unlike in `session`,
    // the end time stays in milliseconds.
    return {{"seasonId", monthOf(server.now())},
            {"describe", "上赛季家族榜第" + std::to_string(place) + "名"},
            {"icon", kIcon},
            {"buffs", buffs},
            {"expireTime", endOf(server.now())}};
}
