#include "match/Challenges.h"
#include "match/Field.h"

namespace arena {
namespace {
constexpr int kFuryTicks = 4 * kTicksPerSecond;
constexpr double kShortest = 60, kLongest = 300, kSpawnDistance = 500;
}  // namespace

// The server may send more snakes into the crowd after so many kills: "25,4".
void Melee::tick() {
    const std::string& more = field_.startParams()["aiAutoAddConf"].text();
    int after = 0, count = 0;
    if (added_ > 0 || std::sscanf(more.c_str(), "%d,%d", &after, &count) != 2 || player().kills < after) return;
    for (added_ = std::clamp(count, 1, 20), count = 0; count < added_; ++count) {
        const double length = chance_.between(kShortest, kLongest);
        crowd().addSnake(Temper::hunter, length, world().freeSpot(player().head, kSpawnDistance),
                         chance_.between(-kPi, kPi));
    }
}

void Melee::onPlayerKill(const Death&) { player().furyTicks = kFuryTicks; }

bool Melee::won() const { return player().kills >= field_.killsToWin(); }
}  // namespace arena
