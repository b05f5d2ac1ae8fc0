#pragma once
// Tweens: what a node does over time. An action of d seconds takes 60 d ticks, rounded up, at least one; instant ones run in
// the tick in which the piece before them ends; nothing started in a tick takes effect in that tick.
//
//     node->run(Act::sequence({Act::wait(0.5), Act::moveBy(0.2, {0, 10}), Act::call([=] { ... }), Act::removeSelf()}));

#include <functional>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/base/Ref.h"

class Node;

class Action : public RefCounted {
public:
    // After another piece has ended in the same tick, only instant pieces still run: that is a step of this length.
    static constexpr double kNoTime = -1;

    virtual double duration() const { return 0; }
    virtual void start(Node&) {}                   // from the beginning, also a second time
    virtual bool step(Node&, double seconds) = 0;  // true: finished
};

// How a motion is spread over its time. `in4`: t^4, `out4`: 1 - (1 - t)^4; all end exactly on target.
enum class Ease {
    linear,
    in2,
    out2,
    inOut2,
    in4,
    out4,
    inOut4,
    inOutExponential,
    backOut,
    backIn,
    bounceOut,
    sineInOut
};
double eased(Ease ease, double t);

namespace Act {
using R = Ref<Action>;
R moveTo(double seconds, Vec2 to);
R moveBy(double seconds, Vec2 by);
R scaleTo(double seconds, double both);
R scaleTo(double seconds, double x, double y);
R rotateTo(double seconds, double degrees);
R rotateBy(double seconds, double degrees);
R fadeIn(double seconds);
R fadeOut(double seconds);
R fadeTo(double seconds, int opacity);
R tintTo(double seconds, Color to);
R wait(double seconds);
R change(double seconds, double from, double to, std::function<void(double)> set);  // any other number over time
R call(std::function<void()> fn);
R show();
R hide();
R removeSelf();
R sequence(std::vector<R> steps);
R together(std::vector<R> parts);
R repeat(int times, R what);
R forever(R what);
R ease(Ease how, R what);  // for the timed ones above
}  // namespace Act
