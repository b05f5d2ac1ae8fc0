// Ranked teams race to a sum of lengths. A crash costs half of one's own. On whose body a golden dragon crashes, feeds
// the whole team for the rest of the match.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kGoal = 4000;
constexpr int kAnnouncedStep = 100;                                // of the last points
constexpr double kStartRadiusShare = 0.7, kStartAngleStep = 0.34;  // of the radius; radians between two of a team
constexpr double kLeast = 100, kKeptAfterCrash = 0.5;              // length, after a crash
constexpr double kClearLead = 40;
constexpr double kPeopleGrowth =
    0.15;                          // more growth for a team with people in it, against those without; none at the top
constexpr double kLessFood = 0.4;  // at the top, where a match would be over sooner

constexpr int kDragonSkin = 224;
constexpr double kDragonEach = 60, kDragonLength = 1000,
                 kDragonLengthStep = 500;  // seconds; each is longer than the one before
constexpr Bonus kFeasts[] = {{20, 0, 0}, {20, 0.1, 0}, {20, 0.1, 10}};

constexpr double kHuntInterval = 4, kHuntSeconds = 5, kSight = 640;
constexpr int64_t kRowTicks = 10 * kTicksPerSecond;  // the next kill of a row comes within them
constexpr int kRow = 3;
enum Title : int { longest = 1, deadliest, unhurt, slayer, unstoppable };
}  // namespace

RankedTeams::RankedTeams(Field& field, uint64_t seed)
    : Challenge(field, seed), dragonAi_(Temper::greedy, chance_.next()), nextDragonAt_(kDragonEach) {
    race = Race{kGoal, std::vector<double>(size_t(field.mode().teams))};
}

bool RankedTeams::inTeam(const Snake& snake) const {
    return snake.team > 0 && size_t(snake.team) <= race->teamLengths.size();
}

// Each team on its own part of the field, heads inwards.
void RankedTeams::begin() {
    const double climbed = field_.rankDifficulty();
    world().setFood(field_.mode().foodFactor * (1 - kLessFood * climbed));
    std::map<int, int> seats;
    std::set<int> withPeople;
    for (const Player& one : field_.players()) withPeople.insert(field_.snakeOf(one).team);
    for (Snake& snake : world().snakes()) {
        if (!inTeam(snake)) continue;
        if (withPeople.size() < race->teamLengths.size() && withPeople.contains(snake.team))
            snake.bonus.growth += kPeopleGrowth * (1 - climbed);
        const double angle =
            2 * kPi * snake.team / double(race->teamLengths.size()) + kStartAngleStep * (seats[snake.team]++ - 2);
        const Vec2 at = towards(angle) * (world().radius() * kStartRadiusShare);
        world().place(snake, at, headingOf(-at));
    }
    sumTeamLengths();
}

void RankedTeams::tick() {
    for (const Death& death : world().deaths) onDeath(death);
    sumTeamLengths();
    announceLead();
    steerDragon();
    sendHunter();
}

void RankedTeams::sumTeamLengths() {
    std::ranges::fill(race->teamLengths, 0);
    for (const Snake& snake : world().snakes()) {
        if (inTeam(snake)) race->teamLengths[size_t(snake.team) - 1] += snake.length;
    }
}

bool RankedTeams::won() const { return std::ranges::max(race->teamLengths) >= race->goal; }

void RankedTeams::announceLead() {
    const auto first = std::ranges::max_element(race->teamLengths);
    const int team = int(first - race->teamLengths.begin()) + 1;
    if (team != announcedLeader_ && *first > race->teamLengths[size_t(announcedLeader_) - 1] + kClearLead) {
        for (const Player& one : field_.players()) {
            const int own = field_.snakeOf(one).team;
            if (own == team) say(texts::kWeLead, one.snake);
            else if (own == announcedLeader_) say(texts::kOvertaken, one.snake);
        }
        announcedLeader_ = team;
    }
    const int missing = int(std::ceil(race->lengthToGoal() / kAnnouncedStep)) * kAnnouncedStep;
    if (missing <= 0 || missing >= announcedLengthToGoal_) return;
    announcedLengthToGoal_ = missing;
    if (missing == Race::kSpurtLength) return say(texts::kSpurt);
    for (const Player& one : field_.players()) {
        const bool own = field_.snakeOf(one).team == team;
        say((own ? texts::kWeNeed : texts::kTheyNeed) + std::to_string(missing) + "！", one.snake);
    }
}

// --- What everybody does

void RankedTeams::onDeath(const Death& death) {
    if (death.killer != kNobody) {
        SnakeStats& killer = snakeStats_[death.killer];
        killer.row = world().ticks() - killer.lastKill < kRowTicks ? killer.row + 1 : 1;
        killer.longestRow = std::max(killer.longestRow, killer.row);
        killer.lastKill = world().ticks();
    }
    if (death.snake == dragon_) return onDragonKilled(death.killer);
    ++snakeStats_[death.snake].crashes;
    Snake& dead = world().snakes()[size_t(death.snake)];
    dead.length = std::max(kLeast, dead.length * kKeptAfterCrash);
}

std::vector<int> RankedTeams::titles(const Snake& snake) const {
    auto most = [&](auto measure) {
        return std::ranges::none_of(field_.world().snakes(), [&](const Snake& other) {
            return inTeam(other) && measure(other) > measure(snake);
        });
    };
    const auto known = snakeStats_.find(snake.id);
    const SnakeStats deeds = known == snakeStats_.end() ? SnakeStats() : known->second;
    std::vector<int> earned;
    if (most([](const Snake& one) { return one.length; })) earned.push_back(longest);
    if (snake.kills > 0 && most([](const Snake& one) { return one.kills; })) earned.push_back(deadliest);
    if (deeds.crashes == 0) earned.push_back(unhurt);
    if (deeds.dragons > 0) earned.push_back(slayer);
    if (deeds.longestRow >= kRow) earned.push_back(unstoppable);
    return earned;
}

// --- The dragon, and the hunters, who choose anybody of another team

void RankedTeams::steerDragon() {
    if (dragon_ != kNobody && world().snakes()[size_t(dragon_)].alive)
        return dragonAi_.steer(world(), world().snakes()[size_t(dragon_)]);
    if (playedSeconds() < nextDragonAt_) return;
    if (dragon_ == kNobody) dragon_ = world().add(texts::kDragon, kDragonSkin).id;
    Snake& dragon = world().snakes()[size_t(dragon_)];
    dragon.length = kDragonLength + kDragonLengthStep * dragonCount_++;
    const Vec2 at = world().freeSpot();
    world().place(dragon, at, headingOf(-at));
    say(texts::kDragonComes);
}

void RankedTeams::onDragonKilled(int killer) {
    nextDragonAt_ = playedSeconds() + kDragonEach;
    if (killer == kNobody) return;
    ++snakeStats_[killer].dragons;
    const int team = world().snakes()[size_t(killer)].team;
    const Bonus& feast = kFeasts[size_t(std::min(dragonCount_, int(std::size(kFeasts)))) - 1];
    for (Snake& snake : world().snakes()) {
        if (snake.team != team) continue;
        snake.bonus.reach += feast.reach;
        snake.bonus.absorb += feast.absorb;
        snake.bonus.speedPercent += feast.speedPercent;
    }
    for (const Player& one : field_.players())
        say(field_.snakeOf(one).team == team ? texts::kOurDragon : texts::kTheirDragon, one.snake);
}

void RankedTeams::sendHunter() {
    if ((secondsToHunt_ -= kTick) > 0) return;
    secondsToHunt_ = kHuntInterval;
    const auto& all = world().snakes();
    const Snake& hunter = all[size_t(chance_.below(int(all.size())))];
    if (!hunter.alive || !inTeam(hunter)) return;
    int prey = kNobody;
    double least = kSight;
    for (const Snake& other : all) {
        const double away = (other.head - hunter.head).length();
        if (other.alive && inTeam(other) && other.team != hunter.team && away < least) least = away, prey = other.id;
    }
    if (prey != kNobody) crowd().hunt(hunter.id, prey, kHuntSeconds);
}
}  // namespace arena
