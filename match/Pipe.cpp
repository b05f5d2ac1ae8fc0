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
constexpr int kMoments[] = {25, 50, 75, 90};
}  // namespace

Pipe::Pipe(Field& field, uint64_t seed) : Challenge(field, seed) {
    const double outer = field.mode().radius / Winding::kTurn * kTurnAround;
    winding = Winding{outer - kMouth * kTurnAround, kInnerTurns * kTurnAround, outer - kMouth * kTurnAround};
    std::vector<Vec2> wall;
    for (double angle = winding->inner; angle < outer; angle += kWallStep / Winding::wall(angle).length())
        wall.push_back(Winding::wall(angle));
    field.world().build(wall);
}

// Between the walls of two turns there is one angle for each direction.
double Pipe::angleOf(Vec2 at) const {
    const double turns = headingOf(at) / kTurnAround;
    return (turns + std::max(1.0, std::ceil(at.length() / Winding::kTurn - turns))) * kTurnAround;
}

void Pipe::tick() {
    if (!player().alive) return;
    winding->reached = std::max(winding->door(), std::min(winding->reached, angleOf(player().head)));
    touched_ |= player().head.length() < Winding::kHeart;
    const int now = int(share(player()));
    for (const int moment : kMoments) {
        if (told_ < moment && now >= moment) say(texts::kCame + std::to_string(told_ = moment) + "%");
    }
}

// Of the ground between the mouth and the heart's door.
double Pipe::share(const Snake& snake) const {
    if (snake.id != player().id) return 0;
    if (touched_) return 100;
    auto inside = [](double angle) {
        const double away = Winding::middle(angle).length();
        return away * away;
    };
    const double mouth = inside(winding->outer);
    return std::floor(std::min(kNearly, 100 * (mouth - inside(winding->reached)) / (mouth - inside(winding->door()))));
}

// Where the player has come to, heading in.
std::optional<Challenge::Spot> Pipe::spot() const {
    return Spot{Winding::middle(winding->reached), winding->reached - kPi / 2, kRoom};
}
}  // namespace arena
