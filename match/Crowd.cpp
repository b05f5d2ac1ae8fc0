#include "match/Crowd.h"

namespace arena {
namespace {
constexpr double kFirstSpawnDistance = 800;  // from the player
constexpr double kHuntersSight = 640;
constexpr double kShortest = 60, kLongestAtFirst = 500;  // of new snakes
constexpr double kRival = 1.2;                           // the longest new one, against the player
constexpr double kMostlyShort = 3;                       // many short ones, a few giants
constexpr double kRoomLength = 100;                      // in a room all begin alike
}  // namespace

Crowd::Crowd(CrowdRules rules, World& world, std::vector<int> players, uint64_t seed)
    : rules_(std::move(rules)),
      world_(world),
      players_(std::move(players)),
      chance_(seed),
      nextHunts_(players_.size(), int64_t(rules_.firstHuntSeconds * kTicksPerSecond)) {
    chance_.shuffle(rules_.names);
    if (!rules_.roomPlayers.empty()) rules_.snakes = int(rules_.roomPlayers.size());
    for (int i = 0; i < rules_.snakes; ++i) {
        const double length = kShortest + (rules_.longest - kShortest) * power(chance_.unit(), kMostlyShort);
        const Vec2 head = world_.freeSpot(onlyPlayerHead(), kFirstSpawnDistance);
        const Temper temper = newTemper();
        addSnake(temper, rules_.roomPlayers.empty() ? length : kRoomLength, head, chance_.between(-kPi, kPi));
    }
}

Snake& Crowd::addSnake(Temper temper, double length, Vec2 head, double heading) {
    const CrowdRules::Identity face =
        members_.size() < rules_.roomPlayers.size() ? rules_.roomPlayers[members_.size()] : newIdentity();
    Snake& snake = world_.add(face.name, face.skin);
    snake.team = face.team;
    snake.length = length;
    snake.bonus.growth = rules_.growth;
    world_.place(snake, head, heading);
    members_.push_back({snake.id, SnakeAi(temper, chance_.next())});
    return snake;
}

Temper Crowd::newTemper() {
    const double dice = chance_.unit();
    return dice < rules_.timid ? Temper::timid : dice < rules_.timid + rules_.greedy ? Temper::greedy : Temper::hunter;
}

CrowdRules::Identity Crowd::newIdentity() {
    CrowdRules::Identity face;
    if (!rules_.names.empty()) face.name = rules_.names[nextName_++ % rules_.names.size()];
    if (!rules_.skins.empty()) face.skin = rules_.skins[size_t(chance_.below(int(rules_.skins.size())))];
    return face;
}

void Crowd::tick() {
    for (Member& member : members_) {
        Snake& snake = world_.snakes()[size_t(member.snake)];
        if (snake.alive) member.ai.steer(world_, snake);
        else if (++member.deadTicks > rules_.respawnTicks) respawn(member);
    }
    for (size_t i = 0; i < players_.size(); ++i) {
        if (world_.ticks() >= nextHunts_[i]) sendHunter(players_[i], nextHunts_[i]);
    }
}

std::optional<Vec2> Crowd::onlyPlayerHead() const {
    return players_.size() == 1 ? std::optional(world_.snakes()[size_t(players_.front())].head) : std::nullopt;
}

// As somebody else, seldom longer than the player: the match stays interesting, and the field free. In a room: as
// before, with what a revival leaves.
void Crowd::respawn(Member& member) {
    Snake& snake = world_.snakes()[size_t(member.snake)];
    if (rules_.roomPlayers.empty()) {
        const CrowdRules::Identity face = newIdentity();
        snake.name = face.name;
        snake.skin = face.skin;
        snake.kills = 0;
        snake.length = newLength();
    } else {
        snake.length = std::max(kRoomLength, snake.length * rules_.keptShare);
    }
    world_.place(snake, world_.freeSpot(onlyPlayerHead(), rules_.spawnDistance), chance_.between(-kPi, kPi));
    const Temper temper = newTemper();
    member = {snake.id, SnakeAi(temper, chance_.next())};
}

double Crowd::newLength() {
    const double player = world_.snakes()[size_t(players_.front())].length;
    const double most = std::min(std::max(player * kRival, kLongestAtFirst), rules_.longest);
    return kShortest + (most - kShortest) * power(chance_.unit(), kMostlyShort);
}

// One at a time after each player, and pauses between: tension needs both.
void Crowd::sendHunter(int prey, int64_t& next) {
    next = world_.ticks() + kTicksPerSecond;
    const Snake& player = world_.snakes()[size_t(prey)];
    Member* nearest = nullptr;
    double least = kHuntersSight;
    for (Member& member : members_) {
        const Snake& snake = world_.snakes()[size_t(member.snake)];
        if (!snake.alive || member.ai.temper() != Temper::hunter || snake.isTeammateOf(player)) continue;
        if (member.ai.prey() == prey) return;
        const double away = (snake.head - player.head).length();
        if (away < least) least = away, nearest = &member;
    }
    if (!player.alive || player.safeTicks > 0 || !nearest) return;
    const double seconds = chance_.between(4, 8);
    nearest->ai.hunt(prey, seconds);
    next += int64_t((seconds + chance_.between(4, 11)) * kTicksPerSecond);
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
