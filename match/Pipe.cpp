// The challenge of the pipe mode. The player follows a spiral way between walls to the heart in the centre.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kFullTurn = 2 * kPi;
// Turns in the centre without a wall; points from one point of the wall to the next.
constexpr double kInnerTurns = 0.9, kWallStep = 12;
constexpr double kStartBeforeEnd = 0.06;         // turns from the outer end to the place where the player begins
constexpr double kStartClearance = 60;           // points from the middle of the way to the player's head, at most
constexpr double kMaxBeforeHeart = 99;           // percent
constexpr int kMilestones[] = {25, 50, 75, 90};  // percent
constexpr double kWarningDistance = 500;         // points along the way
}  // namespace

Pipe::Pipe(Field& field, uint64_t seed) : Challenge(field, seed) {
    const double outer = field.mode().radius / Spiral::kTurnSpacing * kFullTurn;
    spiral = Spiral{outer - kStartBeforeEnd * kFullTurn, kInnerTurns * kFullTurn, outer - kStartBeforeEnd * kFullTurn};
    std::vector<Vec2> wall;
    for (double angle = spiral->innerAngle; angle < outer; angle += kWallStep / Spiral::wallAt(angle).length())
        wall.push_back(Spiral::wallAt(angle));
    field.world().buildWall(wall);
}

// Calculates the number of full turns from the distance to the centre, because the walls of two turns enclose one turn
// of the way.
double Pipe::angleOf(Vec2 at) const {
    const double turns = headingOf(at) / kFullTurn;
    return (turns + std::max(1.0, std::ceil(at.length() / Spiral::kTurnSpacing - turns))) * kFullTurn;
}

void Pipe::tick() {
    if (!player().alive) return;
    const double angle = angleOf(player().head);
    spiral->reachedAngle = std::max(spiral->doorAngle(), std::min(spiral->reachedAngle, angle));
    warnOfWrongWay(angle);
    heartTouched_ |= player().head.length() < Spiral::kHeartRadius;
    const int now = int(percentOf(player()));
    for (const int milestone : kMilestones) {
        if (announcedPercent_ >= milestone || now < milestone) continue;
        announcedPercent_ = milestone;
        say(texts::kAdvancedTo + std::to_string(milestone) + "%");
    }
}

// Warns a player who swims back, at each `kWarningDistance` behind the furthest point. A warning comes again only if the
// player has swum half this distance in the right direction, not if they hesitate.
void Pipe::warnOfWrongWay(double angle) {
    const double reached = spiral->reachedAngle, now = std::max(reached, angle);
    const double meanRadius = (Spiral::pathAt(reached).length() + Spiral::pathAt(now).length()) / 2;
    const double distance = (now - reached) * meanRadius;
    int& warnings = spiral->wrongWayWarnings;
    warnings = std::min(warnings, int(std::lround(distance / kWarningDistance)));
    if (distance < (warnings + 1) * kWarningDistance) return;
    ++warnings;
    say(texts::kWrongWay);
}

// Returns the share of the area that lies behind the player, between the start and the entrance to the heart.
double Pipe::percentOf(const Snake& snake) const {
    if (snake.id != player().id) return 0;
    if (heartTouched_) return 100;
    auto areaInside = [](double angle) {
        const double distance = Spiral::pathAt(angle).length();
        return distance * distance;
    };
    const double startArea = areaInside(spiral->outerAngle);
    return std::floor(std::min(kMaxBeforeHeart, 100 * (startArea - areaInside(spiral->reachedAngle)) /
                                                    (startArea - areaInside(spiral->doorAngle()))));
}

// Returns the point that the player has reached, with the heading towards the heart.
std::optional<Challenge::SpawnPoint> Pipe::playerSpawn() const {
    return SpawnPoint{Spiral::pathAt(spiral->reachedAngle), spiral->reachedAngle - kPi / 2, kStartClearance};
}
}  // namespace arena
