#include "match/Field.h"

#include <array>
#include <cstring>
#include <sstream>

#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kUsualTurning = 9000;  // the game's number for the usual speed of turning
constexpr double kPercent = 100, kPerTenThousand = 10000;
// How many seconds ahead computer snakes keep clear of a player's head: at first, at least, and the loss for each
// second of the match.
constexpr double kFirstKeepClear = 1.2, kMinKeepClear = 0.4, kKeepClearLoss = 0.005;
// The first helmet of a player doesn't break in the first 15 seconds, and is gone after 40.
constexpr double kUnbreakableSeconds = 15, kFirstHelmetSeconds = 40, kMaxSafeSeconds = 10;

// The game's numbers for the bonuses of skins, of sets of skins and of the family. The missing numbers stand for gold
// and survival points, which the server adds to the results.
enum Attribute : int {
    addsFirstLength = 1,
    addsGrowth,
    addsKillShare = 4,
    savesBoost,
    addsReachPercent,
    addsSafeTime,
    addsRevivalShare,
    addsShieldTime,
};
// The game's numbers for the bonuses in `gamePotentialAdd`.
enum Potential : int { addsReach = 1, addsAbsorption, addsSpeed, addsLength };

constexpr double kLowestTier = 30101;  // of ranked teams and of the black hole

constexpr int kGuideSnakes = 9;  // in a guided match; they are short and don't hunt
constexpr double kGuideMaxLength = 150, kBeginnersMaxLength = 500, kBeginnersGrowth = -0.5;

// In the lowest tier of the black hole, computer snakes gain at most this share of their food's value.
constexpr double kMaxFoodShare = 0.5;
// In the lowest tiers of the room modes, a snake revives with this number of additional helmets, times the share that it
// lacks of the leader's weight or length.
constexpr double kCatchUpHelmets = 7;

void addBonus(Player& player, const Json& rows) {
    for (const Json& row : rows) {
        const double value = row["val"].number();
        switch (row["id"].integer()) {
            case addsReach:
                player.bonus.reach += value;
                break;
            case addsAbsorption:
                player.bonus.absorb += value / kPercent;
                break;
            case addsSpeed:
                player.bonus.speedPercent += value;
                break;
            case addsLength:
                player.length += value;
                break;
            default:
                break;
        }
    }
}

// The values are lengths, milliseconds, or hundredths of a percent; only `addsReachPercent` has whole percent.
void addAttributes(Player& player, const Json& rows) {
    constexpr double kMillis = 1000, kMaxLength = 500, kMaxSaved = 0.8;
    Bonus& bonus = player.bonus;
    for (const Json& row : rows) {
        const double value = std::max(0.0, row["val"].number()), share = std::min(1.0, value / kPerTenThousand);
        switch (row["id"].integer()) {
            case addsFirstLength:
                player.length += std::min(value, kMaxLength);
                break;
            case addsGrowth:
                bonus.growth += share;
                break;
            case addsKillShare:
                bonus.absorb += share;
                break;
            case savesBoost:
                bonus.boostSaving = std::min(kMaxSaved, bonus.boostSaving + share);
                break;
            case addsReachPercent:
                bonus.reach += value;
                break;
            case addsSafeTime:
                player.extraSafeSeconds = std::min(kMaxSafeSeconds, player.extraSafeSeconds + value / kMillis);
                break;
            case addsRevivalShare:
                player.revivalGrowth += share;
                break;
            case addsShieldTime:
                bonus.shieldSeconds = std::min(kMaxSafeSeconds, bonus.shieldSeconds + value / kMillis);
                break;
            default:
                break;
        }
    }
}
}  // namespace

Player::Player(const Json& start)
    : accid(start["accid"].text()),
      name(start["nick"].text(texts::kMe)),
      skin(int(start["skinID"].integer(1))),
      armour(int(start["helmetNum"].integer()) + 1),
      length(std::clamp(start["wjSpecial_initCount"].number(kFirstLength), 10.0, 10 * kFirstLength)),
      notDead(std::clamp(start["wjSpecial_notDead"].number(), 0.0, kMaxSafeSeconds)) {
    addBonus(*this, start["gamePotentialAdd"]);
    addAttributes(*this, start["gameThemeAdd"]);
    addAttributes(*this, start["gameSkinAdd"]);
}

Field::Field(const Mode& mode, const Json& start, const Roster& roster, std::vector<Player> players, uint64_t seed)
    : mode_(mode), startParams_(start), chance_(seed), players_(std::move(players)) {
    const bool isFirstMatch = mode.id == endless && start["newPlayer"].flag();
    const double turning = start["wjSpecial_turnspeed"].number(start["turnspeed"].number(kUsualTurning));
    world_ =
        std::make_unique<World>(WorldRules{mode.radius, turning > 0 ? std::clamp(turning / kUsualTurning, 0.5, 2.0) : 1,
                                           mode.foodFactor, mode.absorbedShare, mode.droppedShare},
                                chance_.next());
    if (!isFirstMatch) challenge_ = Challenge::of(*this, chance_.next());
    for (Player& player : players_) addPlayer(player, isFirstMatch);
    addComputerSnakes(roster, isFirstMatch || (mode.id == devour && start["needGuide"].flag()));
    if (challenge_) challenge_->begin();
}

std::unique_ptr<Field> Field::ofRoom(const Mode& mode, const Json& battle, const Json& accounts, uint64_t seed) {
    std::vector<Player> players;
    for (const Json& accid : accounts) {
        Player& player = players.emplace_back();
        player.accid = accid.text();
        for (const Json& seat : battle) {
            if (seat["accid"] != accid) continue;
            player.name = seat["nickname"].text();
            player.skin = int(seat["skinId"].integer(1));
        }
    }
    return std::make_unique<Field>(mode, Json::object(), Roster{{}, {}, battle}, std::move(players), seed);
}

void Field::addPlayer(Player& player, bool inCentre) {
    Snake& snake = world_->add(player.name, player.skin);
    player.snake = snake.id;
    snake.length = player.length;
    snake.bonus = player.bonus;
    snake.armour = player.armour;
    spawn(snake, inCentre ? std::optional(Vec2{}) : std::nullopt);
    snake.safeTicks = std::max(snake.safeTicks, int(player.notDead * kTicksPerSecond)) +
                      int(player.extraSafeSeconds * kTicksPerSecond);
}

void Field::addComputerSnakes(const Roster& roster, bool guided) {
    CrowdRules rules{.snakes = mode_.snakes, .skins = roster.skins, .names = roster.names};
    rules.respawnTicks = int(mode_.respawnSeconds * kTicksPerSecond);
    rules.spawnDistance = mode_.spawnDistance;
    rules.keptShare = mode_.keptShare;
    rules.maxLength = mode_.maxLength;
    rules.timidShare = mode_.timidShare;
    rules.greedyShare = mode_.greedyShare;
    setTemperShares(rules);
    // `beginner` is 1 for a new player and 0 for an experienced one. For beginners, the computer snakes are shorter and
    // grow less.
    const double beginner = std::clamp(startParams_["beginner"].number(), 0.0, 1.0);
    rules.maxLength += beginner * (kBeginnersMaxLength - rules.maxLength);
    rules.growth += beginner * kBeginnersGrowth;
    // In survival, most food comes from dead snakes, and shorter ones leave less.
    if (mode_.id == survival) {
        Player& player = players_.front();
        player.bonus.growth -= beginner * kBeginnersGrowth;
        snakeOf(player).bonus = player.bonus;
    }
    if (guided) {
        rules.snakes = kGuideSnakes;
        rules.maxLength = kGuideMaxLength;
        rules.firstHuntSeconds = 1e9;
    }
    // No other snake looks like the player's.
    if (rules.skins.size() > 1) std::erase(rules.skins, players_.front().skin);
    if (mode_.isRoomMode) seatPlayers(rules, roster.roomPlayers);
    rankDifficulty_ = meanRankDifficulty();
    if (mode_.teams > 0) rules.greedyShare *= 1 - rankDifficulty_;  // the others hunt
    std::vector<int> playerSnakes;
    for (const Player& player : players_) playerSnakes.push_back(player.snake);
    crowd_ = std::make_unique<Crowd>(std::move(rules), *world_, std::move(playerSnakes), chance_.next());
}

// Sets the shares of timid and greedy snakes if the game has sent them: "1,30;2,70" are 30 % timid (1) and 70 % greedy
// (2) snakes. Snakes of the third kind hunt.
void Field::setTemperShares(CrowdRules& crowd) const {
    std::array<double, 4> shares{};
    std::istringstream rows(startParams_["levelConfig"].text());
    for (std::string row; std::getline(rows, row, ';');) {
        int temper = 0;
        double percent = 0;
        if (std::sscanf(row.c_str(), "%d,%lf", &temper, &percent) == 2 && temper > 0 && temper < 4)
            shares[size_t(temper)] = std::max(0.0, percent / kPercent);
    }
    if (shares == std::array<double, 4>{}) return;
    crowd.timidShare = shares[1];
    crowd.greedyShare = shares[2];
}

// Gives the seats of a room to the players and the computer snakes. If the server hasn't named the members of the room,
// computer snakes fill it.
void Field::seatPlayers(CrowdRules& crowd, const Json& seats) {
    for (const Player& player : players_) snakeOf(player).team = mode_.teams > 0 ? 1 : 0;
    std::vector<Json> others;
    for (const Json& seat : seats) {
        const auto player = std::ranges::find(players_, seat["accid"].text(), &Player::accid);
        if (player == players_.end()) {
            others.push_back(seat);
            continue;
        }
        seats_[player->snake] = seat;
        Snake& snake = snakeOf(*player);
        snake.name = seat["nickname"].text(snake.name);
        if (mode_.teams > 0) snake.team = int(seat["teamId"].integer(1));
    }
    if (players_.size() > 1 || !others.empty()) crowd.snakes = int(others.size());
    chance_.shuffle(crowd.names);
    const int first = int(players_.size());
    for (int i = 0; i < crowd.snakes; ++i) {
        CrowdRules::Identity identity;
        if (!others.empty()) {
            identity = {others[size_t(i)]["nickname"].text(), int(others[size_t(i)]["skinId"].integer(1)),
                        int(others[size_t(i)]["teamId"].integer())};
            seats_[first + i] = others[size_t(i)];
        } else {
            if (!crowd.names.empty()) identity.name = crowd.names[size_t(i) % crowd.names.size()];
            if (!crowd.skins.empty()) identity.skin = crowd.skins[size_t(chance_.below(int(crowd.skins.size())))];
            identity.team = 1 + (i + 1) * mode_.teams / (crowd.snakes + 1);
        }
        if (mode_.teams == 0) identity.team = 0;
        crowd.roomPlayers.push_back(std::move(identity));
    }
}

// Only the tiers of real players count. Computer snakes have tiers, too.
double Field::meanRankDifficulty() const {
    if (mode_.hardestTier == 0) return 0;
    double sum = 0;
    for (const Player& player : players_)
        sum += std::clamp(seatOf(player.snake)["rankId"].number(), kLowestTier, double(mode_.hardestTier));
    const double above = std::max(0.0, sum / double(players_.size()) - mode_.lastEasyTier);
    const double share = above / (mode_.hardestTier - mode_.lastEasyTier);
    return share * share;
}

// --- Ticks

void Field::obey(const Order& order) {
    if (order.player >= players_.size()) return;
    Player& player = players_[order.player];
    Snake& snake = snakeOf(player);
    switch (order.kind) {
        case Order::steer:
            if (order.value >= 0) snake.targetHeading = wrapAngle(order.value * (2 * kPi / Order::kStepsPerTurn));
            snake.wantsBoost = order.boost;
            break;
        case Order::revive:
            if (!snake.alive) revive(player, double(order.value) / Order::kWholeLength);
            break;
        case Order::steerByPlayer:
            player.autopilot.reset();
            break;
        case Order::steerByComputer:
            steerByComputer(player, Temper::timid);
            break;
        case Order::die:
            snake.armour = 0;
            if (snake.alive) world_->kill(snake);
            break;
    }
}

void Field::think(bool timeCounts) {
    news.clear();
    playedTicks += timeCounts;
    for (Player& player : players_) {
        if (!player.autopilot) ++player.steeredTicks;
        else if (snakeOf(player).alive) player.autopilot->steer(*world_, snakeOf(player));
    }
    crowd_->tick();
}

void Field::move() {
    if (mode_.id == devour) updateGrowth();
    world_->tick();
    for (const Death& death : world_->deaths) {
        const auto player = std::ranges::find(players_, death.snake, &Player::snake);
        if (player != players_.end()) player->lengthAtDeath = death.length;
    }
    if (challenge_) challenge_->tick();
    for (Player& player : players_) updateProtection(player);
    if (!challenge_) return;
    for (const Death& death : world_->deaths) {
        if (death.killer == players_.front().snake) challenge_->onPlayerKill(death);
    }
}

// In the lower tiers of the black hole, computer snakes gain less from their food, and the less, the more they outweigh
// the heaviest player. So nobody runs away from the beginners. The snakes of players who are away gain least.
void Field::updateGrowth() {
    const double help = 1 - rankDifficulty_;
    double longestPlayer = 0;
    for (const Player& player : players_) longestPlayer = std::max(longestPlayer, snakeOf(player).length);
    for (Snake& snake : world_->snakes()) {
        const double ratio = std::min(1.0, longestPlayer / snake.length);  // the weight is the cube of the length
        snake.bonus.growth = help * (kMaxFoodShare * ratio * ratio * ratio - 1);
    }
    for (const Player& player : players_)
        snakeOf(player).bonus.growth = player.bonus.growth - (player.autopilot ? help : 0);
}

// Protects players at the start of a match. Their first helmet doesn't break for some seconds, and later it still saves
// them once. Computer snakes keep clear of their heads, less and less.
void Field::updateProtection(Player& player) {
    Snake& snake = snakeOf(player);
    snake.keepClearSeconds = std::max(kMinKeepClear, kFirstKeepClear - playedSeconds() * kKeepClearLoss);
    if (std::ranges::count(world_->sparedSnakes, player.snake) > 0) {
        player.hasFirstHelmet = playedSeconds() < kUnbreakableSeconds;
        if (player.hasFirstHelmet) ++snake.armour;
    }
    if (!player.hasFirstHelmet || playedSeconds() < kFirstHelmetSeconds) return;
    player.hasFirstHelmet = false;
    snake.armour = std::max(0, snake.armour - 1);
}

uint32_t Field::hash() const {
    uint64_t hash = 14695981039346656037u ^ uint64_t(playedTicks);
    auto mix = [&](double value) {
        uint64_t bits = 0;
        std::memcpy(&bits, &value, sizeof bits);
        hash = (hash ^ bits) * 1099511628211u;
        hash ^= hash >> 31;
    };
    for (const Snake& snake : world_->snakes()) {
        for (const double value : {snake.head.x, snake.head.y, snake.length, double(snake.kills)}) mix(value);
    }
    return uint32_t(hash);
}

void Field::steerByComputer(Player& player, Temper temper) { player.autopilot.emplace(temper, chance_.next()); }

// Returns the number of hidden helmets with which the player's snake revives. It is at least 1, so that a revival that
// was paid for doesn't end at once. In the lower tiers of the room modes, a snake that is far behind has up to six more.
int Field::helmetsAfterRevival(const Player& player) const {
    if (!mode_.isRoomMode) return 1;
    double longest = player.lengthAtDeath;
    for (const Snake& snake : world().snakes()) {
        if (!challenge_ || challenge_->isCompetitor(snake)) longest = std::max(longest, snake.length);
    }
    const double ratio = player.lengthAtDeath / longest;
    const double lackingShare = 1 - (mode_.score == Score::weight ? ratio * ratio * ratio : ratio);
    return 1 + int((1 - rankDifficulty_) * kCatchUpHelmets * lackingShare);
}

void Field::revive(Player& player, double kept, double minLength) {
    Snake& snake = snakeOf(player);
    snake.armour = std::max(snake.armour, helmetsAfterRevival(player));
    snake.length = std::max(minLength, snake.length * kept) * (1 + player.revivalGrowth);
    snake.safeTicks = int((kSafeSecondsAfterRevival + snake.bonus.shieldSeconds) * kTicksPerSecond);
    spawn(snake);
    if (challenge_) challenge_->onPlayerRevived();
}

// Places the snake with its head away from the border.
void Field::spawn(Snake& snake, std::optional<Vec2> middle) {
    const auto spot = challenge_ ? challenge_->playerSpawn() : std::nullopt;
    if (!middle && spot) return world_->place(snake, spot->at, spot->heading, spot->clearance);
    const Vec2 at = middle.value_or(world_->freeSpot());
    world_->place(snake, at, headingOf(-at));
}
}  // namespace arena
