#include "match/Field.h"

#include <array>
#include <cstring>
#include <sstream>

#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kUsualTurning = 9000;  // the game's number for it
constexpr double kPercent = 100, kPerTenThousand = 10000;
constexpr double kFirstKeepClear = 1.2, kLeastKeepClear = 0.4,
                 kKeepClearLoss = 0.005;  // seconds before the head; a second
constexpr double kUnbreakableSeconds = 15, kFirstHelmetSeconds = 40, kLongestSafe = 10;

// What skins, their sets and the family add, as the game's texts number it. Gold and survival points count in what the
// server makes of the results.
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
// What a bonus row of the game's tables adds to.
enum Potential : int { addsReach = 1, addsAbsorption, addsSpeed, addsLength };

// Tiers of the ranked teams: the lowest; the last in which the others play as ever; the highest.
constexpr double kLowestTier = 30101, kLastEasyTier = 30106, kHighestTier = 30125;

constexpr int kGuideSnakes = 9;  // short ones, who hunt nobody
constexpr double kGuideLongest = 150, kBeginnersLongest = 500, kBeginnersGrowth = -0.5;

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

// Lengths as they are, times in milliseconds, shares in hundredths of a percent, but for the reach.
void addAttributes(Player& player, const Json& rows) {
    constexpr double kMillis = 1000, kMostLength = 500, kMostSaved = 0.8;
    Bonus& bonus = player.bonus;
    for (const Json& row : rows) {
        const double value = std::max(0.0, row["val"].number()), share = std::min(1.0, value / kPerTenThousand);
        switch (row["id"].integer()) {
            case addsFirstLength:
                player.length += std::min(value, kMostLength);
                break;
            case addsGrowth:
                bonus.growth += share;
                break;
            case addsKillShare:
                bonus.absorb += share;
                break;
            case savesBoost:
                bonus.boostSaving = std::min(kMostSaved, bonus.boostSaving + share);
                break;
            case addsReachPercent:
                bonus.reach += value;
                break;
            case addsSafeTime:
                player.extraSafeSeconds = std::min(kLongestSafe, player.extraSafeSeconds + value / kMillis);
                break;
            case addsRevivalShare:
                player.revivalGrowth += share;
                break;
            case addsShieldTime:
                bonus.shieldSeconds = std::min(kLongestSafe, bonus.shieldSeconds + value / kMillis);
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
      notDead(std::clamp(start["wjSpecial_notDead"].number(), 0.0, kLongestSafe)) {
    addBonus(*this, start["gamePotentialAdd"]);
    addAttributes(*this, start["gameThemeAdd"]);
    addAttributes(*this, start["gameSkinAdd"]);
}

Field::Field(const Mode& mode, const Json& start, const Roster& cast, std::vector<Player> players, uint64_t seed)
    : mode_(mode), startParams_(start), chance_(seed), players_(std::move(players)) {
    const bool newPlayer = mode.id == endless && start["newPlayer"].flag();
    const double turning = start["wjSpecial_turnspeed"].number(start["turnspeed"].number(kUsualTurning));
    world_ =
        std::make_unique<World>(WorldRules{mode.radius, turning > 0 ? std::clamp(turning / kUsualTurning, 0.5, 2.0) : 1,
                                           mode.foodFactor, mode.absorbed, mode.droppedShare},
                                chance_.next());
    if (!newPlayer) challenge_ = Challenge::of(*this, chance_.next());
    for (Player& player : players_) addPlayer(player, newPlayer);
    addComputerSnakes(cast, newPlayer || (mode.id == devour && start["needGuide"].flag()));
    if (challenge_) challenge_->begin();
}

std::unique_ptr<Field> Field::ofRoom(const Mode& mode, const Json& battle, const Json& accounts, uint64_t seed) {
    std::vector<Player> players;
    for (const Json& accid : accounts) {
        Player& player = players.emplace_back();
        player.accid = accid.text();
        for (const Json& seat : battle) {
            if (seat["accid"] == accid)
                player.name = seat["nickname"].text(), player.skin = int(seat["skinId"].integer(1));
        }
    }
    return std::make_unique<Field>(mode, Json::object(), Roster{{}, {}, battle}, std::move(players), seed);
}

void Field::addPlayer(Player& player, bool inTheMiddle) {
    Snake& snake = world_->add(player.name, player.skin);
    player.snake = snake.id;
    snake.length = player.length;
    snake.bonus = player.bonus;
    snake.armour = player.armour;
    spawn(snake, inTheMiddle ? std::optional(Vec2{}) : std::nullopt);
    snake.safeTicks = std::max(snake.safeTicks, int(player.notDead * kTicksPerSecond)) +
                      int(player.extraSafeSeconds * kTicksPerSecond);
}

void Field::addComputerSnakes(const Roster& cast, bool few) {
    CrowdRules rules{.snakes = mode_.snakes, .skins = cast.skins, .names = cast.names};
    rules.respawnTicks = int(mode_.respawnSeconds * kTicksPerSecond);
    rules.spawnDistance = mode_.spawnDistance;
    rules.keptShare = mode_.keptShare;
    rules.longest = mode_.longest;
    rules.timid = mode_.timid;
    rules.greedy = mode_.greedy;
    addTempers(rules);
    // A share: the less somebody has reached so far, the shorter are the others. Who is new gets among the first five.
    const double beginner = std::clamp(startParams_["beginner"].number(), 0.0, 1.0);
    rules.longest += beginner * (kBeginnersLongest - rules.longest);
    rules.growth += beginner * kBeginnersGrowth;
    // In survival, most food is what others leave, and shorter ones leave less.
    if (mode_.id == survival) snakeOf(players_.front()).bonus.growth -= beginner * kBeginnersGrowth;
    if (few) rules.snakes = kGuideSnakes, rules.longest = kGuideLongest, rules.firstHuntSeconds = 1e9;
    if (rules.skins.size() > 1) std::erase(rules.skins, players_.front().skin);  // nobody else looks like the player
    if (mode_.isRoomMode) seatPlayers(rules, cast.roomPlayers);
    rules.greedy *= 1 - rankDifficulty();  // the rest hunts
    std::vector<int> own;
    for (const Player& player : players_) own.push_back(player.snake);
    crowd_ = std::make_unique<Crowd>(std::move(rules), *world_, std::move(own), chance_.next());
}

// Who is how dangerous, where the game says so: "1,30;2,70" are 30 % timid and 70 % greedy ones; 3 hunts.
void Field::addTempers(CrowdRules& crowd) const {
    std::array<double, 4> shares{};
    std::istringstream rows(startParams_["levelConfig"].text());
    for (std::string row; std::getline(rows, row, ';');) {
        int temper = 0;
        double percent = 0;
        if (std::sscanf(row.c_str(), "%d,%lf", &temper, &percent) == 2 && temper > 0 && temper < 4)
            shares[size_t(temper)] = std::max(0.0, percent / kPercent);
    }
    if (shares != std::array<double, 4>{}) crowd.timid = shares[1], crowd.greedy = shares[2];
}

// Who plays in a room. The server has named them; where nobody has, computer players take the seats.
void Field::seatPlayers(CrowdRules& crowd, const Json& room) {
    for (const Player& player : players_) snakeOf(player).team = mode_.teams > 0 ? 1 : 0;
    std::vector<Json> others;
    for (const Json& one : room) {
        const auto player = std::ranges::find(players_, one["accid"].text(), &Player::accid);
        if (player == players_.end()) {
            others.push_back(one);
            continue;
        }
        seats_[player->snake] = one;
        Snake& snake = snakeOf(*player);
        snake.name = one["nickname"].text(snake.name);
        if (mode_.teams > 0) snake.team = int(one["teamId"].integer(1));
    }
    if (players_.size() > 1 || !others.empty()) crowd.snakes = int(others.size());
    chance_.shuffle(crowd.names);
    const int first = int(players_.size());
    for (int i = 0; i < crowd.snakes; ++i) {
        CrowdRules::Identity face;
        if (!others.empty()) {
            face = {others[size_t(i)]["nickname"].text(), int(others[size_t(i)]["skinId"].integer(1)),
                    int(others[size_t(i)]["teamId"].integer())};
            seats_[first + i] = others[size_t(i)];
        } else {
            if (!crowd.names.empty()) face.name = crowd.names[size_t(i) % crowd.names.size()];
            if (!crowd.skins.empty()) face.skin = crowd.skins[size_t(chance_.below(int(crowd.skins.size())))];
            face.team = 1 + (i + 1) * mode_.teams / (crowd.snakes + 1);
        }
        if (mode_.teams == 0) face.team = 0;
        crowd.roomPlayers.push_back(std::move(face));
    }
}

// By the mean of those who play. The computer's snakes have tiers, too, which don't count.
double Field::rankDifficulty() const {
    if (mode_.teams == 0) return 0;
    double tiers = 0;
    for (const Player& player : players_)
        tiers += std::clamp(seatOf(player.snake)["rankId"].number(), kLowestTier, kHighestTier);
    const double above = std::max(0.0, tiers / double(players_.size()) - kLastEasyTier);
    const double share = above / (kHighestTier - kLastEasyTier);
    return share * share;
}

// --- Time

void Field::obey(const Order& order) {
    if (order.player >= players_.size()) return;
    Player& player = players_[order.player];
    Snake& snake = snakeOf(player);
    switch (order.kind) {
        case Order::steer:
            if (order.value >= 0) snake.targetHeading = wrapped(order.value * (2 * kPi / Order::kStepsPerTurn));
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
    world_->tick();
    if (challenge_) challenge_->tick();
    for (Player& player : players_) updateProtection(player);
    if (!challenge_) return;
    for (const Death& death : world_->deaths) {
        if (death.killer == players_.front().snake) challenge_->onPlayerKill(death);
    }
}

// Who has just begun is spared a little: every crash at first, then one more, and others that come too near.
void Field::updateProtection(Player& player) {
    Snake& snake = snakeOf(player);
    snake.keepClearSeconds = std::max(kLeastKeepClear, kFirstKeepClear - playedSeconds() * kKeepClearLoss);
    if (std::ranges::count(world_->spared, player.snake) > 0) {
        player.hasFirstHelmet = playedSeconds() < kUnbreakableSeconds;
        if (player.hasFirstHelmet) ++snake.armour;
    }
    if (!player.hasFirstHelmet || playedSeconds() < kFirstHelmetSeconds) return;
    player.hasFirstHelmet = false;
    snake.armour = std::max(0, snake.armour - 1);
}

uint32_t Field::hash() const {
    uint64_t all = 14695981039346656037u ^ uint64_t(playedTicks);
    auto mix = [&](double value) {
        uint64_t bits = 0;
        std::memcpy(&bits, &value, sizeof bits);
        all = (all ^ bits) * 1099511628211u;
        all ^= all >> 31;
    };
    for (const Snake& snake : world_->snakes())
        mix(snake.head.x), mix(snake.head.y), mix(snake.length), mix(snake.kills);
    return uint32_t(all);
}

void Field::steerByComputer(Player& player, Temper temper) { player.autopilot.emplace(temper, chance_.next()); }

void Field::revive(Player& player, double kept) {
    Snake& snake = snakeOf(player);
    snake.length = std::max(kFirstLength, snake.length * kept) * (1 + player.revivalGrowth);
    snake.safeTicks = int((kSafeAfterRevival + snake.bonus.shieldSeconds) * kTicksPerSecond);
    snake.armour = std::max(snake.armour, 1);  // who has paid for another life is not dead again at once
    spawn(snake);
    if (challenge_) challenge_->onPlayerRevived();
}

// Off into the field, never towards the border.
void Field::spawn(Snake& snake, std::optional<Vec2> middle) {
    const auto spot = challenge_ ? challenge_->playerSpawn() : std::nullopt;
    if (!middle && spot) return world_->place(snake, spot->at, spot->heading, spot->clearance);
    const Vec2 at = middle.value_or(world_->freeSpot());
    world_->place(snake, at, headingOf(-at));
}
}  // namespace arena
