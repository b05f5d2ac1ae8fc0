// What a match tells the game at its ends: offers of a revival, the log, the results. The game's
// screens fix the fields.

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "engine/io/Storage.h"
#include "native/arena/Match.h"
#include "native/arena/Texts.h"

namespace arena {
namespace {
constexpr const char* kComputer = "AI";  // the account of a computer player
constexpr int kTopThree = 3;

// The black hole's stars: up to a place, and for what one wears.
constexpr std::pair<int, int> kStarsByPlace[] = {{1, 4}, {3, 3}, {10, 2}, {20, 1}};
constexpr int kStarForFirst = 1, kDressForStar = 10, kMostDressStars = 2;
constexpr int kFirstRank = 30101;

// Where so many more stars lead; a full rank leads to the next.
Json seasonAfter(const Json& ranks, int64_t rank, int64_t stars) {
    for (;;) {
        const int64_t full = ranks[std::to_string(rank)]["star"].integer();
        if (full <= 0 || stars <= full || !ranks.has(std::to_string(rank + 1))) break;
        stars -= full;
        ++rank;
    }
    return {{"rankId", rank}, {"star", stars}};
}

std::string localTime(int64_t seconds, const char* pattern) {
    const LocalTime t = Clock::local(seconds);
    char text[32];
    std::snprintf(text, sizeof text, pattern, t.year, t.month, t.day, t.hour, t.minute);
    return text;
}

std::string minutes(int seconds) {
    char text[16];
    std::snprintf(text, sizeof text, "%02d:%02d", seconds / 60, seconds % 60);
    return text;
}
}  // namespace

Json Match::offer(const Death& death) const {
    const bool isOwn = death.killer == kNobody;
    const int64_t length = int64_t(death.length);
    switch (mode_.id) {
        case domination:
            return {{"reviveCount", revivals_}, {"area", scoreOf(player())}};
        case survival:
            return {{"score", length}, {"hitTime", int(kSafeAfterRevival)}};
        case team:
            return {{"isOwn", isOwn}, {"killName", isOwn ? texts::kHitBorder : nameOf(death.killer)}, {"len", length}};
        case devour:
            return {{"isOwn", isOwn},
                    {"killName", nameOf(death.killer)},
                    {"lenName", scoreText(player())},
                    {"len", scoreOf(player())},
                    {"rank", rank()}};
        default:
            return {{"reviveCount", revivals_}, {"len", length}};
    }
}

// `status`: "1" played to its end, "2" left before.
Json Match::log(const char* status) const {
    const bool best = ranking().front() == &player();
    const int place = challenge_ && challenge_->race ? challenge_->race->place(player().team) : rank();
    return {{"status", status},
            {"place", place},
            {"mvp", best},
            {"skinid", player().skin},
            {"fightModel", int(mode_.id)},
            {"len", int64_t(player().length)},
            {"kill", player().kills},
            {"weight", mode_.id == devour ? scoreOf(player()) : 0},
            {"titles", challenge_ ? Json(challenge_->titles(player())) : Json::list()},
            {"rank", rank()},
            {"gameTime", int64_t(played())},
            {"beginTime", began_}};
}

Json Match::result() const {
    const int64_t length = int64_t(player().length), time = int64_t(played());
    const int kills = player().kills;
    switch (mode_.id) {
        case endless:
            return {
                {"len", length}, {"kill", kills}, {"rank", rank()}, {"gameTime", time}, {"haveDoneLuping", recorded}};
        case survival:
            return {{"score", length},
                    {"serviveTime", time},
                    {"kill", kills},
                    {"gameTime", time},
                    {"haveDoneLuping", recorded}};
        case domination:
            return {
                {"success", won()}, {"area", scoreOf(player())}, {"len", length}, {"kill", kills}, {"gameTime", time}};
        case melee: {
            const Snake& first = *ranking().front();
            return {{"success", won()},
                    {"difficulty", start_["difficulty"]},
                    {"kill", kills},
                    {"roomId", start_["roomId"]},
                    {"gameTime", time},
                    {"backTime", int64_t(away)},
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

// What both room modes tell of a player.
Json Match::person(const Snake& snake) const {
    const Json& player = seatOf(snake.id);
    const bool own = snake.id == player_;
    return {{"accid", player["accid"].text(own ? start_["accid"].text() : kComputer)},
            {"nickname", snake.name},
            {"headUrl", player["headUrl"].text(own ? start_["headUrl"].text() : "")},
            {"kill", snake.kills}};
}

// The first team gains a star, the last one loses one. What the player had, the hall has stored.
void Match::addStars(Json& own, int place) const {
    const int change = 1 - place;
    const int64_t before = Json(Storage::text("GRANDING_STAR", "1")).integer();
    own.set("starChange", change)
        .set("selfRank", {{"id", start_["rankId"]}, {"star", std::max<int64_t>(0, before + change)}});
}

Json Match::teamResult() const {
    std::map<int, std::pair<double, Json>> teams;
    Json topThree = Json::list();
    const auto all = ranking();
    for (const Snake* snake : all) {
        const Json& seat = seatOf(snake->id);
        const bool best = snake == all.front();
        Json row = person(*snake);
        row.set("extraInfo", seat["extraInfo"].text())
            .set("length", int64_t(snake->length))
            .set("index", seat.exists() ? seat["index"] : Json(snake->id + 1))
            .set("selfIsMvp", best)
            .set("endShowMessages", challenge_ ? Json(challenge_->titles(*snake)) : Json::list());
        auto& [length, rows] = teams[snake->team];
        length += snake->length;
        rows.push(row);
        if (topThree.size() < kTopThree) topThree.push(row);
    }
    std::vector<std::pair<double, Json>> byLength;
    for (auto& [team, rows] : teams) byLength.push_back(rows);
    std::stable_sort(byLength.begin(), byLength.end(), [](const auto& a, const auto& b) { return a.first > b.first; });
    Json list = Json::list();
    for (int place = 0; place < int(byLength.size()); ++place) {
        Json& rows = byLength[size_t(place)].second;
        for (int i = 0; i < int(rows.size()); ++i) {
            if (rows[i]["accid"] == start_["accid"]) addStars(rows.item(i), place);
        }
        list.push(rows);
    }
    return {{"matchList", list},
            {"topThree", topThree},
            {"duration", int64_t(played())},
            {"beginTime", localTime(began_, "%04d-%02d-%02d %02d:%02d")}};
}

Json Match::devourResult() const {
    int64_t rankId = kFirstRank;
    const Json ranks = Files::readJson("tables/hd_rank.json");
    for (const auto& [id, row] : ranks.members()) {
        if (row["name"] == start_["rankName"]) rankId = Json(id).integer();
    }
    Json data = Json::list();
    const auto all = ranking();
    for (int place = 0; place < int(all.size()); ++place) {
        const Snake& snake = *all[size_t(place)];
        const Json& player = seatOf(snake.id);
        const int dressed = std::clamp(int(player["dressLv"].integer()) / kDressForStar, 0, kMostDressStars);
        int stars = dressed + (place == 0 ? kStarForFirst : 0);
        for (const auto& [upTo, more] : kStarsByPlace) {
            if (place >= upTo) continue;
            stars += more;
            break;
        }
        Json row = person(snake);
        row.set("weight", scoreOf(snake))
            .set("extraInfo", player.exists() ? Json::parse(player["extraInfo"].text()) : Json::object())
            .set("skinId", snake.skin)
            .set("addStar", stars)
            .set("dressStar", dressed)
            .set("startTime", localTime(began_, "%04d-%02d-%02d %02d:%02d"))
            .set("gameTime", minutes(int(played())))
            .set("newSeason", seasonAfter(ranks, rankId, start_["rankStar"].integer() + stars));
        if (place == 0) row.set("mvpStar", kStarForFirst);
        data.push(row);
    }
    return {{"data", data}};
}
}  // namespace arena
