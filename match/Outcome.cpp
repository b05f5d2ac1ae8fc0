// What a match comes to: who is ahead, and what goes into the books of those who have played.

#include "match/Field.h"

namespace arena {
namespace {
constexpr double kGrams = 1000;  // the cube of a length is so many times its weight
constexpr int kDefaultTarget = 10;

// The black hole's stars: up to a place, and for what one wears.
constexpr std::pair<int, int> kStarsByPlace[] = {{1, 4}, {3, 3}, {10, 2}, {20, 1}};
constexpr int kStarForFirst = 1, kDressForStar = 10, kMostDressStars = 2;
}  // namespace

int Field::killsToWin() const {
    const int target = int(startParams_["winTarget"].integer());
    return target > 0 ? target : kDefaultTarget;
}

double Field::scoreOf(const Snake& snake) const {
    switch (mode_.score) {
        case Score::kills:
            return snake.kills;
        case Score::percent:
            return challenge_ ? challenge_->percentOf(snake) : 0;
        case Score::weight:
            return std::floor(snake.length * snake.length * snake.length / kGrams);
        default:
            return std::floor(snake.length);
    }
}

std::vector<const Snake*> Field::ranking(const World& shown) const {
    auto counts = [&](const Snake& snake) {
        return snake.alive || mode_.isRoomMode || std::ranges::count(players_, snake.id, &Player::snake) > 0;
    };
    std::vector<const Snake*> all;
    for (const Snake& snake : shown.snakes()) {
        if (snake.id != kNobody && counts(snake) && (!challenge_ || challenge_->isCompetitor(snake)))
            all.push_back(&snake);
    }
    std::stable_sort(all.begin(), all.end(), [&](const Snake* a, const Snake* b) {
        const double scoreA = scoreOf(*a), scoreB = scoreOf(*b);
        return scoreA != scoreB ? scoreA > scoreB : a->length > b->length;
    });
    return all;
}

// What the team's sum grows by, from the longest on.
int64_t Field::lengthOf(const Snake& snake) const {
    double longer = 0;
    for (const Snake* one : ranking()) {
        if (one->id == snake.id) break;
        if (mode_.teams > 0 && one->team == snake.team) longer += one->length;
    }
    return int64_t(longer + snake.length) - int64_t(longer);
}

const Json& Field::seatOf(int snake) const {
    static const Json nothing{};
    const auto known = seats_.find(snake);
    return known == seats_.end() ? nothing : known->second;
}

// What the black hole pays in stars: for the place, and for what one wears; the first one has one more.
Field::Stars Field::starsOf(const Snake& snake, int place) const {
    const int64_t dressLevel = seatOf(snake.id)["dressLv"].integer();
    Stars stars{.dress = std::clamp(int(dressLevel) / kDressForStar, 0, kMostDressStars),
                .mvp = place == 1 ? kStarForFirst : 0};
    for (const auto& [upTo, more] : kStarsByPlace) {
        if (place > upTo) continue;
        stars.place = more;
        break;
    }
    return stars;
}

int Field::keptPerMille(const Json& shares, const Snake& snake, bool free) const {
    constexpr double kPerMille = 10, kFree = 5000, kPaid = 9000;  // the table has hundredths of a percent
    if (mode_.id != devour) return Order::kWholeLength;
    double kept = free ? kFree : kPaid;
    const double weight = scoreOf(snake);
    for (const Json& row : shares) {
        if (weight < row["qualityFloor"].number() || weight > row["qualityUpper"].number()) continue;
        kept = row[free ? "rebirthQualityPercent" : "rebirthCardQualityPercent"].number(kept);
    }
    return int(std::floor(Order::kWholeLength * power(kept / kPerMille / Order::kWholeLength, 1.0 / 3) + 0.5));
}

// The longest of the player's team, and of the others.
Json Field::bestOfSides(const Snake& player) const {
    Json best = Json::list();
    if (mode_.id != team) return best;
    const auto all = ranking();
    for (const bool own : {true, false}) {
        const auto first =
            std::ranges::find_if(all, [&](const Snake* one) { return (one->team == player.team) == own; });
        if (first != all.end()) best.push(seatOf((*first)->id)["accid"]);
    }
    return best;
}

Json Field::logRecord(const Player& player, const char* status) const {
    const Snake& snake = snakeOf(player);
    const auto all = ranking();
    const int rank = int(std::ranges::find(all, &snake) - all.begin()) + 1;
    const int place = challenge_ && challenge_->race ? challenge_->race->place(snake.team) : rank;
    const int stars = mode_.id == team ? 2 - place : mode_.id == devour ? starsOf(snake, place).sum() : 0;
    return {{"status", status},
            {"place", place},
            {"stars", stars},
            {"mvp", rank == 1},
            {"best", bestOfSides(snake)},
            {"skinid", snake.skin},
            {"fightModel", int(mode_.id)},
            {"len", lengthOf(snake)},
            {"kill", snake.kills},
            {"weight", mode_.id == devour ? scoreOf(snake) : 0},
            {"titles", challenge_ ? Json(challenge_->titles(snake)) : Json::list()},
            {"rank", rank},
            {"gameTime", int64_t(playedSeconds())}};
}
}  // namespace arena
