// Builds what a match reports to the game: revival offers, log records and results. The game's screens rely on the
// names of the fields.

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "engine/io/Storage.h"
#include "native/arena/Match.h"
#include "native/arena/Texts.h"
#include "native/NativeLayer.h"

namespace arena {
namespace {
constexpr int kTopThree = 3;

// Used by devourResult if no row of the table bears the player's rank name.
constexpr int kFirstRank = 30101;  // the lowest tier

struct Standing {
    int64_t tier, stars;
};
// Returns the tier and the stars of a player who has `stars` in the tier `id`. Too many stars lead to the next tier,
// and none to the one before. `tiers` has rows of {id, star}, from the lowest tier.
Standing standingAt(const Json& tiers, int64_t id, int64_t stars) {
    int at = 0;
    while (at < int(tiers.size()) && tiers[at]["id"].integer() != id) ++at;
    // An unknown tier, or an empty table, leaves the tier as it is.
    if (at == int(tiers.size())) return {id, std::max<int64_t>(0, stars)};
    // A tier's `star` is how many it holds; one more leads on. If the first two tiers hold 3 and
    // 4, then 4 stars in the first become 1 in the second, while 3 stay. In the other direction, 0
    // stars in the second become 3 in the first. The last tier has no upper limit.
    for (; at + 1 < int(tiers.size()) && stars > tiers[at]["star"].integer(); ++at)
        stars -= tiers[at]["star"].integer();
    while (at > 0 && stars < 1) stars += tiers[--at]["star"].integer();
    // Fewer than one star can remain only in the lowest tier; a negative number becomes 0 there.
    return {tiers[at]["id"].integer(), std::max<int64_t>(0, stars)};
}

// `pattern` must take year, month, day, hour and minute as whole numbers, in this order. Text
// beyond 31 characters is cut off.
std::string localTime(int64_t seconds, const char* pattern) {
    const LocalTime t = Clock::local(seconds);
    char text[32];
    std::snprintf(text, sizeof text, pattern, t.year, t.month, t.day, t.hour, t.minute);
    return text;
}

// Minutes run on past the hour: 185 seconds give 03:05, and 3700 give 61:40.
std::string durationText(int seconds) {
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d", seconds / 60, seconds % 60);
    return text;
}
}  // namespace

// The length before a revival counts, too: a player must not lose by reviving.
int64_t Match::bestLength() const { return int64_t(std::max(bestPastLength_, player().length)); }

// Builds what the revival screen of the mode shows. Endless and survival offer the best length so
// far, whereas team and melee, which has no case of its own, give the length at this death.
Json Match::revivalOffer(const Death& death) const {
    const bool isOwn = death.killer == kNobody;
    switch (mode_.id) {
        case domination:
            return {{"reviveCount", revivalsLeft_}, {"area", scoreOf(player())}};
        case survival:
            return {{"score", bestLength()}, {"hitTime", int(kSafeSecondsAfterRevival)}, {"kept", keptPercent()}};
        case team:
            return {{"isOwn", isOwn},
                    {"killName", isOwn ? texts::kHitBorder : nameOf(death.killer)},
                    {"len", int64_t(death.length)}};
        case devour:
            return {{"isOwn", isOwn},
                    {"killName", nameOf(death.killer)},
                    {"lenName", scoreText(player())},
                    {"len", scoreOf(player())},
                    {"rank", rank()}};
        case endless:
            return {{"reviveCount", revivalsLeft_}, {"len", bestLength()}};
        default:
            return {{"reviveCount", revivalsLeft_}, {"len", int64_t(death.length)}};
    }
}

// Adds to the field's record what only the match knows: the room and the time of the start.
Json Match::logRecord(const char* status) const {
    return field().logRecord(self(), status).set("roomId", startParams_["roomId"]).set("beginTime", startDate_);
}

Json Match::result() const {
    const int64_t length = int64_t(player().length), time = int64_t(playedSeconds());
    const int kills = player().kills;
    switch (mode_.id) {
        case endless:
            return {{"len", bestLength()},
                    {"kill", kills},
                    {"rank", rank()},
                    {"gameTime", time},
                    {"haveDoneLuping", filmed_}};
        case survival:
            return {{"score", bestLength()},
                    {"serviveTime", time},
                    {"kill", kills},
                    {"gameTime", time},
                    {"haveDoneLuping", filmed_}};
        case domination:
            return {{"success", field().isWon() || isEnding()},
                    {"area", scoreOf(player())},
                    {"len", length},
                    {"kill", kills},
                    {"gameTime", time}};
        case melee: {
            // ranking() returns a temporary list, but its entries are pointers to the snakes, so
            // the reference stays good after the list is gone. The ranking must not be empty.
            const Snake& first = *ranking().front();
            return {{"success", field().isWon()},
                    {"difficulty", startParams_["difficulty"]},
                    {"kill", kills},
                    {"roomId", startParams_["roomId"]},
                    {"gameTime", time},
                    {"backTime", int64_t(backgroundSeconds)},
                    {"firstName", first.name},
                    {"isOwn", &first == &player()},
                    {"sustain", Json(streaks_)}};
        }
        case team:
            return teamResult();
        case devour:
            return devourResult();
    }
    return {};
}

// The fields of a player's row in the results of both room modes.
Json Match::resultRow(const Snake& snake) const {
    // A snake without a seat gets its account and picture from the start parameters if it is the
    // player's own; otherwise it gets the computer's account and no picture.
    const Json& player = field().seatOf(snake.id);
    const bool own = snake.id == player_;
    return {{"accid", player["accid"].text(own ? startParams_["accid"].text() : kComputerAccount)},
            {"nickname", snake.name},
            {"headUrl", player["headUrl"].text(own ? startParams_["headUrl"].text() : "")},
            {"kill", snake.kills}};
}

// The first team gains a star and the last one loses one, but nobody loses the last star of the lowest tier. The game
// stores how many stars the player has.
void Match::addStars(Json& row, int place) const {
    // With nothing stored, the player counts as having one star.
    const int64_t before = Json(Storage::text("GRANDING_STAR", "1")).integer(), tier = startParams_["rankId"].integer();
    const bool atTheBottom =
        before <= 1 && (startParams_["tiers"].empty() || startParams_["tiers"][0]["id"].integer() == tier);
    int change = 0;
    // Places count from 0, so the first three teams get 1, 0 and -1. At the bottom the loss
    // becomes 0. Without a reward the change stays 0, and the row is marked as unpaid.
    if (earnsReward()) change = atTheBottom ? std::max(0, 1 - place) : 1 - place;
    // May change the tier as well: whoever loses the only star of a higher tier lands in the one
    // below, with all the stars that it holds.
    const Standing after = standingAt(startParams_["tiers"], tier, before + change);
    row.set("starChange", change).set("selfRank", {{"id", after.tier}, {"star", after.stars}});
    if (!earnsReward()) row.set("unpaid", true);
}

// Works in two passes: the first groups the rows by team and adds up the lengths, the second ranks
// the teams. Stars depend on a team's place, so they can be added only in the second.
Json Match::teamResult() const {
    std::map<int, std::pair<double, Json>> teams;
    Json topThree = Json::list();
    const auto ranked = ranking();
    // Going through the ranking in order keeps each team's rows sorted and makes the first three
    // rows the top three.
    for (const Snake* snake : ranked) {
        const Json& seat = field().seatOf(snake->id);
        const bool isLongest = snake == ranked.front();
        Json row = resultRow(*snake);
        row.set("extraInfo", seat["extraInfo"].text())
            .set("length", field().lengthOf(*snake))
            .set("index", seat.exists() ? seat["index"] : Json(snake->id + 1))
            .set("selfIsMvp", isLongest)
            .set("endShowMessages", challenge() ? Json(challenge()->titles(*snake)) : Json::list());
        // The first snake of a team creates the entry, with a length of 0.
        auto& [length, rows] = teams[snake->team];
        length += snake->length;
        rows.push(row);
        if (topThree.size() < kTopThree) topThree.push(row);
    }
    std::vector<std::pair<double, Json>> byLength;
    for (auto& [team, lengthAndRows] : teams) byLength.push_back(lengthAndRows);
    // Stable, so teams of equal length stay in the order of their numbers: with 500, 800 and 500,
    // the order is 2, 1, 3, and team 3 comes last.
    std::stable_sort(byLength.begin(), byLength.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    Json list = Json::list();
    for (int place = 0; place < int(byLength.size()); ++place) {
        Json& rows = byLength[size_t(place)].second;
        for (int i = 0; i < int(rows.size()); ++i) {
            if (rows[i]["accid"] == startParams_["accid"]) addStars(rows.item(i), place);
        }
        list.push(rows);
    }
    return {{"matchList", list},
            {"topThree", topThree},
            {"duration", int64_t(playedSeconds())},
            {"beginTime", localTime(startDate_, "%04d-%02d-%02d %02d:%02d")}};
}

Json Match::devourResult() const {
    int64_t rankId = kFirstRank;
    Json tiers = Json::list();
    const Json ranks = Files::readJson("tables/hd_rank.json");
    // standingAt walks through these rows by position, so the table must list the lowest tier
    // first.
    for (const auto& [id, row] : ranks.members()) {
        tiers.push({{"id", Json(id).integer()}, {"star", row["star"]}});
        if (row["name"] == startParams_["rankName"]) rankId = Json(id).integer();
    }
    Json data = Json::list();
    const auto ranked = ranking();
    for (int place = 0; place < int(ranked.size()); ++place) {
        const Snake& snake = *ranked[size_t(place)];
        // Only the player's own row can be unpaid; it then shows no stars and the standing from
        // before the match.
        const bool unpaid = snake.id == player_ && !earnsReward();
        // `place` counts from 0 here, while the field expects the first rank to be 1.
        const Field::Stars stars = unpaid ? Field::Stars() : field().starsOf(snake, place + 1);
        const Standing after = standingAt(tiers, rankId, startParams_["rankStar"].integer() + stars.sum());
        const Json& seat = field().seatOf(snake.id);
        Json row = resultRow(snake);
        row.set("weight", scoreOf(snake))
            .set("extraInfo", seat.exists() ? Json::parse(seat["extraInfo"].text()) : Json::object())
            .set("skinId", snake.skin)
            .set("addStar", stars.sum())
            .set("dressStar", stars.dress)
            .set("startTime", localTime(startDate_, "%04d-%02d-%02d %02d:%02d"))
            .set("gameTime", durationText(int(playedSeconds())))
            .set("newSeason", {{"rankId", after.tier}, {"star", after.stars}});
        if (place == 0) row.set("mvpStar", stars.mvp);
        if (unpaid) row.set("unpaid", true);
        data.push(row);
    }
    return {{"data", data}};
}
}  // namespace arena
