#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTurnAround = 2 * kPi;
constexpr double kInnerTurns = 0.9, kWallStep = 12;
constexpr double kMouth = 0.06;  // turns before the outer end, where the player begins
constexpr double kRoom = 60;     // from the middle to where the player's head may lie
constexpr double kNearly = 99;   // percent, until the heart is touched
constexpr int kMilestones[] = {25, 50, 75, 90};
}  // namespace

Pipe::Pipe(Field& field, uint64_t seed) : Challenge(field, seed) {
    const double outer = field.mode().radius / Spiral::kTurnSpacing * kTurnAround;
    spiral = Spiral{outer - kMouth * kTurnAround, kInnerTurns * kTurnAround, outer - kMouth * kTurnAround};
    std::vector<Vec2> wall;
    for (double angle = spiral->inner; angle < outer; angle += kWallStep / Spiral::wallAt(angle).length())
        wall.push_back(Spiral::wallAt(angle));
    field.world().buildWall(wall);
}

// Between the walls of two turns there is one angle for each direction.
double Pipe::angleOf(Vec2 at) const {
    const double turns = headingOf(at) / kTurnAround;
    return (turns + std::max(1.0, std::ceil(at.length() / Spiral::kTurnSpacing - turns))) * kTurnAround;
}

void Pipe::tick() {
    if (!player().alive) return;
    spiral->reachedAngle = std::max(spiral->doorAngle(), std::min(spiral->reachedAngle, angleOf(player().head)));
    heartTouched_ |= player().head.length() < Spiral::kHeartRadius;
    const int now = int(percentOf(player()));
    for (const int moment : kMilestones) {
        if (announcedPercent_ < moment && now >= moment)
            say(texts::kAdvancedTo + std::to_string(announcedPercent_ = moment) + "%");
    }
}

// Of the ground between the mouth and the heart's door.
double Pipe::percentOf(const Snake& snake) const {
    if (snake.id != player().id) return 0;
    if (heartTouched_) return 100;
    auto inside = [](double angle) {
        const double away = Spiral::pathAt(angle).length();
        return away * away;
    };
    const double mouth = inside(spiral->outer);
    return std::floor(
        std::min(kNearly, 100 * (mouth - inside(spiral->reachedAngle)) / (mouth - inside(spiral->doorAngle()))));
}

// Where the player has come to, heading in.
std::optional<Challenge::SpawnPoint> Pipe::playerSpawn() const {
    return SpawnPoint{Spiral::pathAt(spiral->reachedAngle), spiral->reachedAngle - kPi / 2, kRoom};
}
}  // namespace arena
