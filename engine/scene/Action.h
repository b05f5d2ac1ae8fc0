#pragma once
// Actions change a node over time. They start to work in the tick after `run`, and take their duration in ticks,
// rounded up, and at least one tick. An action without a duration runs in the same tick in which the previous one in
// its sequence ends.
//
//     node->run(Act::sequence({Act::wait(0.5), Act::moveBy(0.2, {0, 10}), Act::call([=] { ... }), Act::removeSelf()}));

#include <functional>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/base/Ref.h"

class Node;

class Action : public RefCounted {
public:
    // `step` gets this instead of the seconds if another action of the sequence has already ended in this tick. Only
    // actions without a duration run then.
    static constexpr double kNoTime = -1;

    virtual double duration() const { return 0; }
    virtual void start(Node&) {}                   // also called before each repetition
    virtual bool step(Node&, double seconds) = 0;  // true: finished
};

// How the speed of an action changes over its time. `in4` is t^4, `out4` is 1 - (1 - t)^4. All end exactly on the
// target.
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
double eased(Ease ease, double t);  // `t`: the share of the time that has passed, from 0 to 1

namespace Act {
using ActionRef = Ref<Action>;
ActionRef moveTo(double seconds, Vec2 to);
ActionRef moveBy(double seconds, Vec2 by);
ActionRef scaleTo(double seconds, double scale);
ActionRef scaleTo(double seconds, double x, double y);
ActionRef rotateTo(double seconds, double degrees);
ActionRef rotateBy(double seconds, double degrees);
ActionRef fadeIn(double seconds);
ActionRef fadeOut(double seconds);
ActionRef fadeTo(double seconds, int opacity);
ActionRef tintTo(double seconds, Color to);
ActionRef wait(double seconds);
// Calls `set` in each tick with a number between `from` and `to`.
ActionRef change(double seconds, double from, double to, std::function<void(double)> set);
ActionRef call(std::function<void()> fn);
ActionRef show();
ActionRef hide();
ActionRef removeSelf();
ActionRef sequence(std::vector<ActionRef> steps);
ActionRef together(std::vector<ActionRef> parts);
ActionRef repeat(int times, ActionRef action);
ActionRef forever(ActionRef action);
ActionRef ease(Ease curve, ActionRef action);  // has no effect on `sequence`, `together`, `repeat` and `forever`
}  // namespace Act
