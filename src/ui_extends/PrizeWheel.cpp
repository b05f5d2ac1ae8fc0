/*
 * Turns a wheel until a given prize is on top, and runs a light from place to place with a
 * changing pace. The wheel needs one call and reports its end through `stopped`. The light goes on
 * in steps, each of which schedules the next on the node, with its settings in a shared LightRun.
 */
#include "src/ui_extends/PrizeWheel.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "engine/scene/Node.h"

namespace {
constexpr double kWhole = 360, kNothing = 0.001;  // degrees

// Brings an angle into 0 to 360, so -90 becomes 270. An angle a hair below 360 counts as 0, so
// that a rounding error doesn't look like a full turn.
double withinTurn(double degrees) {
    const double left = degrees - kWhole * std::floor(degrees / kWhole);
    return left > kWhole - kNothing ? 0 : left;
}

void setAngle(Node* wheel, double degrees, bool upright) {
    wheel->setRotation(degrees);
    if (!upright) return;
    // Turning the prizes back by the same angle keeps them upright.
    for (const Ref<Node>& prize : wheel->children()) prize->setRotation(-degrees);
}

// If light() returns false, the run ends without calling `stopped`. The pause comes from the first
// pace whose `below` exceeds the count, or from the last pace if there is none.
void step(Node* node, const std::shared_ptr<LightRun>& run, int count) {
    if (!run->light(count)) return;
    if (count >= run->last) {
        if (run->stopped) run->stopped();
        return;
    }
    const auto pace = std::ranges::find_if(run->paces, [&](const LightRun::Pace& one) { return count < one.below; });
    const double seconds = pace != run->paces.end() ? pace->seconds
                           : run->paces.empty()     ? 0
                                                    : run->paces.back().seconds;
    node->after(seconds, [=] { step(node, run, count + 1); });
}
}  // namespace

void turnWheel(Node* wheel, WheelTurn turn) {
    const double from = withinTurn(wheel->rotation());
    const double away = withinTurn(from + kWhole * turn.prize / std::max(turn.prizes, 1));
    // From 0 with prize 2 of 8 and 3 turns, `away` is 90 and the wheel goes to 1080 + 360 - 90 =
    // 1350. That equals 270, which brings the prize at 90 to the top.
    const double to = from + kWhole * turn.turns + kWhole - away;
    wheel->run(Act::sequence({Act::ease(turn.ease, Act::change(turn.seconds, from, to,
                                                               [wheel, upright = turn.upright](double degrees) {
                                                                   setAngle(wheel, degrees, upright);
                                                               })),
                              Act::call([stopped = std::move(turn.stopped)] {
                                  if (stopped) stopped();
                              })}));
}

// `prizes` must not be 0. The remainder matters just below a full turn: with 8 prizes, 350 degrees
// round to 8, which is prize 0 again.
int prizeOnTop(const Node* wheel, int prizes) {
    return int(std::lround(withinTurn(-wheel->rotation()) / kWhole * prizes)) % prizes;
}

void runLight(Node* node, LightRun run) {
    const int first = run.first;
    step(node, std::make_shared<LightRun>(std::move(run)), first);
}

// Counts from 1: with 8 places, count 9 is back at place 1.
int placeAround(int count, int places) { return places < 1 ? 1 : (count - 1) % places + 1; }

// With 4 places, the counts 1 to 7 give 1, 2, 3, 4, 3, 2, 1. The ends are not lit twice in a row.
int placeToAndFro(int count, int places) {
    if (places < 2) return 1;
    const int back = 2 * (places - 1), at = (count - 1) % back;
    return (at < places ? at : back - at) + 1;
}
