// The challenge of the melee mode. Each kill protects the player for a moment, and a number of kills wins.

#include "match/Challenges.h"
#include "match/Field.h"

namespace arena {
namespace {
constexpr int kFuryTicks = 4 * kTicksPerSecond;
constexpr double kMinLength = 60, kMaxLength = 300, kSpawnDistance = 500;
}  // namespace

// The server may add more snakes after a number of kills: "25,4" adds 4 snakes after 25 kills.
void Melee::tick() {
    const std::string& config = field_.startParams()["aiAutoAddConf"].text();
    int requiredKills = 0, count = 0;
    if (reinforcements_ > 0 || std::sscanf(config.c_str(), "%d,%d", &requiredKills, &count) != 2 ||
        player().kills < requiredKills)
        return;
    reinforcements_ = std::clamp(count, 1, 20);
    for (int i = 0; i < reinforcements_; ++i) {
        const double length = chance_.between(kMinLength, kMaxLength);
        crowd().addSnake(Temper::hunter, length, world().freeSpot(player().head, kSpawnDistance),
                         chance_.between(-kPi, kPi));
    }
}

void Melee::onPlayerKill(const Death&) { player().furyTicks = kFuryTicks; }

bool Melee::isWon() const { return player().kills >= field_.killsToWin(); }
}  // namespace arena
