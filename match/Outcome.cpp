// The results of a match: scores, ranking, stars, and the record for a player's history.

#include "match/Field.h"

namespace arena {
namespace {
constexpr double kGrams = 1000;     // the weight in grams is the cube of the length, divided by this
constexpr int kDefaultTarget = 10;  // kills

// Stars of the black hole: for a place up to the first number, for the best snake, and for the levels of an outfit.
constexpr std::pair<int, int> kStarsByPlace[] = {{1, 4}, {3, 3}, {10, 2}, {20, 1}};
constexpr int kMvpStar = 1, kDressLevelsPerStar = 10, kMaxDressStars = 2;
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
    auto isRanked = [&](const Snake& snake) {
        return snake.alive || mode_.isRoomMode || std::ranges::count(players_, snake.id, &Player::snake) > 0;
    };
    std::vector<const Snake*> snakes;
    for (const Snake& snake : shown.snakes()) {
        if (isRanked(snake) && (!challenge_ || challenge_->isCompetitor(snake))) snakes.push_back(&snake);
    }
    std::stable_sort(snakes.begin(), snakes.end(), [&](const Snake* a, const Snake* b) {
        const double scoreA = scoreOf(*a), scoreB = scoreOf(*b);
        return scoreA != scoreB ? scoreA > scoreB : a->length > b->length;
    });
    return snakes;
}

// The difference that the snake makes to its team's total, if the longest snakes are counted first.
int64_t Field::lengthOf(const Snake& snake) const {
    double longer = 0;
    for (const Snake* other : ranking()) {
        if (other->id == snake.id) break;
        if (mode_.teams > 0 && other->team == snake.team) longer += other->length;
    }
    return int64_t(longer + snake.length) - int64_t(longer);
}

const Json& Field::seatOf(int snake) const {
    static const Json nothing{};
    const auto known = seats_.find(snake);
    return known == seats_.end() ? nothing : known->second;
}

Field::Stars Field::starsOf(const Snake& snake, int place) const {
    const int64_t dressLevel = seatOf(snake.id)["dressLv"].integer();
    Stars stars{.dress = std::clamp(int(dressLevel) / kDressLevelsPerStar, 0, kMaxDressStars),
                .mvp = place == 1 ? kMvpStar : 0};
    for (const auto& [upTo, count] : kStarsByPlace) {
        if (place > upTo) continue;
        stars.place = count;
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

// Returns the accounts of the longest snakes: of the player's team, and of the other teams.
Json Field::bestOfBothSides(const Snake& player) const {
    Json best = Json::list();
    if (mode_.id != team) return best;
    const auto snakes = ranking();
    for (const bool own : {true, false}) {
        const auto first =
            std::ranges::find_if(snakes, [&](const Snake* snake) { return (snake->team == player.team) == own; });
        if (first != snakes.end()) best.push(seatOf((*first)->id)["accid"]);
    }
    return best;
}

Json Field::logRecord(const Player& player, const char* status) const {
    const Snake& snake = snakeOf(player);
    const auto snakes = ranking();
    const int rank = int(std::ranges::find(snakes, &snake) - snakes.begin()) + 1;
    const int place = challenge_ && challenge_->race ? challenge_->race->place(snake.team) : rank;
    int stars = 0;
    if (mode_.id == team) stars = 2 - place;
    if (mode_.id == devour) stars = starsOf(snake, place).sum();
    return {{"status", status},
            {"place", place},
            {"stars", stars},
            {"mvp", rank == 1},
            {"best", bestOfBothSides(snake)},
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
