// The challenge of the ranked teams. The first team whose total length reaches the goal wins. A crash halves the length
// of a snake. If a golden dragon crashes into a snake, the snake's whole team gets a bonus for the rest of the match.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kGoal = 4000;
constexpr int kAnnouncedStep = 100;  // the length to the goal is announced in such steps
// Share of the world's radius; radians from one snake of a team to the next.
constexpr double kStartRadiusShare = 0.7, kStartAngleStep = 0.34;
constexpr double kMinAfterCrash = 100, kKeptAfterCrash = 0.5;  // least length; share of the length
constexpr double kMinLead = 40;  // a new leader is announced only with such a lead in length
// Shares added to the growth in the lowest tiers. In the highest tier, nothing is added.
constexpr double kPlayersGrowth = 0.15;  // for teams with players, if another team has none
constexpr double kCatchUpGrowth = 2;     // for players, times the share of the mean length that their snake lacks
// Share of the food that is missing for the highest ranks, whose matches would otherwise end sooner.
constexpr double kFoodLossAtTop = 0.4;

constexpr int kDragonSkin = 224;
// Each dragon is longer than the last one.
constexpr double kDragonInterval = 60, kDragonLength = 1000, kDragonLengthStep = 500;
// For the team that kills the first, the second, or a later dragon.
constexpr Bonus kDragonBonuses[] = {{20, 0, 0}, {20, 0.1, 0}, {20, 0.1, 10}};

constexpr double kHuntInterval = 4, kHuntSeconds = 5, kHunterSight = 640;  // seconds; points
// A kill within this time after the last one continues the streak.
constexpr int64_t kStreakTicks = 10 * kTicksPerSecond;
constexpr int kStreakForTitle = 3;                                         // number of kills
enum Title : int { longest = 1, deadliest, unhurt, slayer, unstoppable };  // rows of the table kda
}  // namespace

RankedTeams::RankedTeams(Field& field, uint64_t seed)
    : Challenge(field, seed), dragonAi_(Temper::greedy, chance_.next()), nextDragonAt_(kDragonInterval) {
    race = Race{kGoal, std::vector<double>(size_t(field.mode().teams))};
}

bool RankedTeams::inTeam(const Snake& snake) const {
    return snake.team > 0 && size_t(snake.team) <= race->teamLengths.size();
}

// Places each team in its own part of the field, with the heads towards the centre.
void RankedTeams::begin() {
    const double difficulty = field_.rankDifficulty();
    world().setFood(field_.mode().foodFactor * (1 - kFoodLossAtTop * difficulty));
    std::map<int, int> placed;
    std::set<int> teamsWithPlayers;
    for (const Player& player : field_.players()) teamsWithPlayers.insert(field_.snakeOf(player).team);
    if (teamsWithPlayers.size() < race->teamLengths.size()) playersTeamGrowth_ = kPlayersGrowth;
    for (Snake& snake : world().snakes()) {
        if (!inTeam(snake)) continue;
        if (teamsWithPlayers.contains(snake.team)) snake.bonus.growth += playersTeamGrowth_ * (1 - difficulty);
        const double angle =
            2 * kPi * snake.team / double(race->teamLengths.size()) + kStartAngleStep * (placed[snake.team]++ - 2);
        const Vec2 at = unitVector(angle) * (world().radius() * kStartRadiusShare);
        world().place(snake, at, headingOf(-at));
    }
    sumTeamLengths();
}

void RankedTeams::tick() {
    for (const Death& death : world().deaths) onDeath(death);
    sumTeamLengths();
    updatePlayersGrowth();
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

// Players gain more from their food, the further they are behind, and at least as much as their teammates. Players who
// are away gain no more than usual.
void RankedTeams::updatePlayersGrowth() {
    double totalLength = 0;
    for (const double length : race->teamLengths) totalLength += length;
    const auto count = std::ranges::count_if(world().snakes(), [this](const Snake& snake) { return inTeam(snake); });
    for (const Player& player : field_.players()) {
        Snake& snake = field_.snakeOf(player);
        const double lackingShare = 1 - snake.length * double(count) / totalLength;
        const double added = std::max(playersTeamGrowth_, kCatchUpGrowth * lackingShare);
        snake.bonus.growth = player.bonus.growth + (player.autopilot ? 0 : (1 - field_.rankDifficulty()) * added);
    }
}

bool RankedTeams::isWon() const { return std::ranges::max(race->teamLengths) >= race->goal; }

void RankedTeams::announceLead() {
    const auto leader = std::ranges::max_element(race->teamLengths);
    const int team = int(leader - race->teamLengths.begin()) + 1;
    if (team != announcedLeader_ && *leader > race->teamLengths[size_t(announcedLeader_) - 1] + kMinLead) {
        for (const Player& player : field_.players()) {
            const int own = field_.snakeOf(player).team;
            if (own == team) say(texts::kWeLead, player.snake);
            else if (own == announcedLeader_) say(texts::kOvertaken, player.snake);
        }
        announcedLeader_ = team;
    }
    const int missing = int(std::ceil(race->lengthToGoal() / kAnnouncedStep)) * kAnnouncedStep;
    if (missing <= 0 || missing >= announcedLengthToGoal_) return;
    announcedLengthToGoal_ = missing;
    if (missing == Race::kSpurtLength) return say(texts::kSpurt);
    for (const Player& player : field_.players()) {
        const bool own = field_.snakeOf(player).team == team;
        say((own ? texts::kWeNeed : texts::kTheyNeed) + std::to_string(missing) + "！", player.snake);
    }
}

// --- Kills and titles

void RankedTeams::onDeath(const Death& death) {
    if (death.killer != kNobody) {
        SnakeStats& killer = snakeStats_[death.killer];
        killer.streak = world().ticks() - killer.lastKillTick < kStreakTicks ? killer.streak + 1 : 1;
        killer.longestStreak = std::max(killer.longestStreak, killer.streak);
        killer.lastKillTick = world().ticks();
    }
    if (death.snake == dragon_) return onDragonKilled(death.killer);
    ++snakeStats_[death.snake].crashes;
    Snake& dead = world().snakes()[size_t(death.snake)];
    dead.length = std::max(kMinAfterCrash, dead.length * kKeptAfterCrash);
}

std::vector<int> RankedTeams::titles(const Snake& snake) const {
    auto hasMost = [&](auto measure) {
        return std::ranges::none_of(field_.world().snakes(), [&](const Snake& other) {
            return inTeam(other) && measure(other) > measure(snake);
        });
    };
    const auto found = snakeStats_.find(snake.id);
    const SnakeStats stats = found == snakeStats_.end() ? SnakeStats() : found->second;
    std::vector<int> earned;
    if (hasMost([](const Snake& other) { return other.length; })) earned.push_back(longest);
    if (snake.kills > 0 && hasMost([](const Snake& other) { return other.kills; })) earned.push_back(deadliest);
    if (stats.crashes == 0) earned.push_back(unhurt);
    if (stats.dragons > 0) earned.push_back(slayer);
    if (stats.longestStreak >= kStreakForTitle) earned.push_back(unstoppable);
    return earned;
}

// --- The dragon and the hunters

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
    nextDragonAt_ = playedSeconds() + kDragonInterval;
    if (killer == kNobody) return;
    ++snakeStats_[killer].dragons;
    const int team = world().snakes()[size_t(killer)].team;
    const Bonus& bonus = kDragonBonuses[size_t(std::min(dragonCount_, int(std::size(kDragonBonuses)))) - 1];
    for (Snake& snake : world().snakes()) {
        if (snake.team != team) continue;
        snake.bonus.reach += bonus.reach;
        snake.bonus.absorb += bonus.absorb;
        snake.bonus.speedPercent += bonus.speedPercent;
    }
    for (const Player& player : field_.players())
        say(field_.snakeOf(player).team == team ? texts::kOurDragon : texts::kTheirDragon, player.snake);
}

void RankedTeams::sendHunter() {
    if ((secondsToHunt_ -= kTick) > 0) return;
    secondsToHunt_ = kHuntInterval;
    const auto& snakes = world().snakes();
    const Snake& hunter = snakes[size_t(chance_.below(int(snakes.size())))];
    if (!hunter.alive || !inTeam(hunter)) return;
    int prey = kNobody;
    double nearestDistance = kHunterSight;
    for (const Snake& other : snakes) {
        const double distance = (other.head - hunter.head).length();
        if (other.alive && inTeam(other) && other.team != hunter.team && distance < nearestDistance) {
            nearestDistance = distance;
            prey = other.id;
        }
    }
    if (prey != kNobody) crowd().hunt(hunter.id, prey, kHuntSeconds);
}
}  // namespace arena
