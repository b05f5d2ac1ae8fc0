#include "match/Crowd.h"

namespace arena {
namespace {
constexpr double kFirstSpawnDistance = 800;  // from the player, at the start of the match
constexpr double kHunterSight = 640;         // points
// New snakes are at least `kMinLength` long. Their upper limit grows with the player's length, from `kMinLongest` on.
constexpr double kMinLength = 60, kMinLongest = 500;
constexpr double kRivalFactor = 1.2;   // a new snake is at most this much longer than the player
constexpr double kLengthExponent = 3;  // so that most snakes are short, and a few are very long
constexpr double kRoomStartLength = 100;
}  // namespace

Crowd::Crowd(CrowdRules rules, World& world, std::vector<int> playerSnakes, uint64_t seed)
    : rules_(std::move(rules)),
      world_(world),
      playerSnakes_(std::move(playerSnakes)),
      chance_(seed),
      nextHuntTicks_(playerSnakes_.size(), int64_t(rules_.firstHuntSeconds * kTicksPerSecond)) {
    chance_.shuffle(rules_.names);
    if (!rules_.roomPlayers.empty()) rules_.snakes = int(rules_.roomPlayers.size());
    for (int i = 0; i < rules_.snakes; ++i) {
        const double length = kMinLength + (rules_.maxLength - kMinLength) * power(chance_.unit(), kLengthExponent);
        const Vec2 head = world_.freeSpot(onlyPlayerHead(), kFirstSpawnDistance);
        const Temper temper = newTemper();
        addSnake(temper, rules_.roomPlayers.empty() ? length : kRoomStartLength, head, chance_.between(-kPi, kPi));
    }
}

Snake& Crowd::addSnake(Temper temper, double length, Vec2 head, double heading) {
    const CrowdRules::Identity identity =
        members_.size() < rules_.roomPlayers.size() ? rules_.roomPlayers[members_.size()] : newIdentity();
    Snake& snake = world_.add(identity.name, identity.skin);
    snake.team = identity.team;
    snake.length = length;
    snake.bonus.growth = rules_.growth;
    world_.place(snake, head, heading);
    members_.push_back({snake.id, SnakeAi(temper, chance_.next())});
    return snake;
}

Temper Crowd::newTemper() {
    const double dice = chance_.unit();
    if (dice < rules_.timidShare) return Temper::timid;
    if (dice < rules_.timidShare + rules_.greedyShare) return Temper::greedy;
    return Temper::hunter;
}

CrowdRules::Identity Crowd::newIdentity() {
    CrowdRules::Identity identity;
    if (!rules_.names.empty()) identity.name = rules_.names[nextName_++ % rules_.names.size()];
    if (!rules_.skins.empty()) identity.skin = rules_.skins[size_t(chance_.below(int(rules_.skins.size())))];
    return identity;
}

void Crowd::tick() {
    for (Member& member : members_) {
        Snake& snake = world_.snakes()[size_t(member.snake)];
        if (snake.alive) member.ai.steer(world_, snake);
        else if (++member.deadTicks > rules_.respawnTicks) respawn(member);
    }
    for (size_t i = 0; i < playerSnakes_.size(); ++i) {
        if (world_.ticks() >= nextHuntTicks_[i]) sendHunter(playerSnakes_[i], nextHuntTicks_[i]);
    }
}

std::optional<Vec2> Crowd::onlyPlayerHead() const {
    return playerSnakes_.size() == 1 ? std::optional(world_.snakes()[size_t(playerSnakes_.front())].head)
                                     : std::nullopt;
}

// Replaces a dead snake by a new one. It is rarely longer than the player, so that the match stays interesting and the
// field isn't crowded. In a room, the same snake revives with a part of its length.
void Crowd::respawn(Member& member) {
    Snake& snake = world_.snakes()[size_t(member.snake)];
    if (rules_.roomPlayers.empty()) {
        const CrowdRules::Identity identity = newIdentity();
        snake.name = identity.name;
        snake.skin = identity.skin;
        snake.kills = 0;
        snake.length = newLength();
    } else {
        snake.length = std::max(kRoomStartLength, snake.length * rules_.keptShare);
    }
    world_.place(snake, world_.freeSpot(onlyPlayerHead(), rules_.spawnDistance), chance_.between(-kPi, kPi));
    const Temper temper = newTemper();
    member = {snake.id, SnakeAi(temper, chance_.next())};
}

double Crowd::newLength() {
    const double playerLength = world_.snakes()[size_t(playerSnakes_.front())].length;
    const double longest = std::min(std::max(playerLength * kRivalFactor, kMinLongest), rules_.maxLength);
    return kMinLength + (longest - kMinLength) * power(chance_.unit(), kLengthExponent);
}

// Sends one hunter at a time after each player, with pauses in between.
void Crowd::sendHunter(int prey, int64_t& nextHuntTick) {
    nextHuntTick = world_.ticks() + kTicksPerSecond;
    const Snake& player = world_.snakes()[size_t(prey)];
    Member* nearest = nullptr;
    double nearestDistance = kHunterSight;
    for (Member& member : members_) {
        const Snake& snake = world_.snakes()[size_t(member.snake)];
        if (!snake.alive || member.ai.temper() != Temper::hunter || snake.isTeammateOf(player)) continue;
        if (member.ai.prey() == prey) return;
        const double distance = (snake.head - player.head).length();
        if (distance < nearestDistance) {
            nearestDistance = distance;
            nearest = &member;
        }
    }
    if (!player.alive || player.safeTicks > 0 || !nearest) return;
    const double seconds = chance_.between(4, 8);
    nearest->ai.hunt(prey, seconds);
    nextHuntTick += int64_t((seconds + chance_.between(4, 11)) * kTicksPerSecond);
}

void Crowd::hunt(int hunter, int prey, double seconds) {
    for (Member& member : members_) {
        if (member.snake == hunter) member.ai.hunt(prey, seconds);
    }
}

void Crowd::startCircle(int snake) {
    for (Member& member : members_) {
        if (member.snake == snake) member.ai.startCircle(world_.snakes()[size_t(snake)], chance_.happens(0.5));
    }
}

bool Crowd::isHunting(int snake, int prey) const {
    return std::any_of(members_.begin(), members_.end(),
                       [&](const Member& m) { return m.snake == snake && m.ai.prey() == prey; });
}
}  // namespace arena
