/*
 * Computes the easing curves, builds actions and runs them on nodes. `Actions::add` enters a run
 * both in the global list `runs` and in the list of its node, and `Actions::tick` starts the
 * action once and then steps it until it reports that it has finished. Sequences, groups and
 * repetitions pass `start` and `step` on to their children, so one run drives a whole tree. Ending
 * a run marks it and takes it off the node, while `runs` is cleaned up after the loop. Since an
 * action can stop its own run, containers ask `currentStopped` after a child's step.
 */
#include "engine/scene/Action.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Guard.h"
#include "engine/scene/Node.h"
#include "engine/scene/NodeRuntime.h"

double eased(Ease ease, double t) {
    if (t <= 0) return 0;
    if (t >= 1) return 1;
    // Two mirrored halves that meet at 0.5. With rate 2, t = 0.25 gives 0.5^2 / 2 = 0.125, and t =
    // 0.75 gives 1 - 0.125 = 0.875.
    auto inOut = [t](int rate) { return t < 0.5 ? std::pow(2 * t, rate) / 2 : 1 - std::pow(2 - 2 * t, rate) / 2; };
    constexpr double kOvershoot = 1.70158;
    switch (ease) {
        case Ease::linear:
            return t;
        case Ease::in2:
            return t * t;
        case Ease::out2:
            return 1 - (1 - t) * (1 - t);
        case Ease::inOut2:
            return inOut(2);
        case Ease::in4:
            return std::pow(t, 4);
        case Ease::out4:
            return 1 - std::pow(1 - t, 4);
        case Ease::inOut4:
            return inOut(4);
        case Ease::inOutExponential:
            // Near t = 0 this gives 2^-10 / 2, about 0.0005, and not 0. The tests at the top make
            // both ends exact.
            return t < 0.5 ? std::pow(2, 20 * t - 10) / 2 : 1 - std::pow(2, 10 - 20 * t) / 2;
        case Ease::backIn:
            // Goes below 0 first: t = 0.5 gives 0.25 * (1.35079 - 1.70158), about -0.088. The
            // value therefore moves away from the target before it approaches it.
            return t * t * ((kOvershoot + 1) * t - kOvershoot);
        case Ease::backOut: {
            double u = t - 1;
            // The mirror image of `backIn`: t = 0.5 gives about 1.088, beyond the target, and then
            // the value comes back to 1.
            return u * u * ((kOvershoot + 1) * u + kOvershoot) + 1;
        }
        case Ease::bounceOut: {
            // Four parabolas that touch 1 where they meet. `k` is `d` squared, so the first one
            // reaches exactly 1 at t = 1 / d. The next ones dip to 0.75, 0.9375 and 0.984375 in
            // their middles.
            constexpr double k = 7.5625, d = 2.75;
            if (t < 1 / d) return k * t * t;
            if (t < 2 / d) return k * (t - 1.5 / d) * (t - 1.5 / d) + 0.75;
            if (t < 2.5 / d) return k * (t - 2.25 / d) * (t - 2.25 / d) + 0.9375;
            return k * (t - 2.625 / d) * (t - 2.625 / d) + 0.984375;
        }
        case Ease::sineInOut:
            return (1 - std::cos(kPi * t)) / 2;
    }
    return t;
}

namespace {
constexpr double kTolerance = 1e-6;  // seconds

// Calls `begin` once, and then `update` in each tick with the progress, from 0 to 1.
class Timed : public Action {
public:
    Timed(double seconds, std::function<void(Node&)> begin, std::function<void(Node&, double)> update)
        : seconds_(seconds), begin_(std::move(begin)), update_(std::move(update)) {}
    double duration() const override { return std::max(0.0, seconds_); }
    void setEase(Ease ease) { ease_ = ease; }
    void start(Node& node) override {
        elapsed_ = 0;
        if (begin_) begin_(node);
    }
    bool step(Node& node, double seconds) override {
        // The tick's time is already used up by an earlier step of the sequence, so this action
        // waits for the next tick.
        if (seconds == kNoTime) return false;
        elapsed_ += seconds;
        // With ticks of 1/60 s, 0.1 s takes six ticks and 0.11 s takes seven. The tolerance keeps
        // rounding errors in the sum from adding a tick.
        bool done = elapsed_ + kTolerance >= seconds_;
        // The last update gets exactly 1, whatever the curve and the excess time. This also avoids
        // a division by zero when the duration is 0.
        if (update_) update_(node, done ? 1 : eased(ease_, elapsed_ / seconds_));
        return done;
    }

private:
    double seconds_, elapsed_ = 0;
    Ease ease_ = Ease::linear;
    std::function<void(Node&)> begin_;
    std::function<void(Node&, double)> update_;
};

// Changes a value of the node from its present one. `mix(from, progress)` returns the new one.
template <class Value, class Get, class Set, class Mix>
Ref<Action> between(double seconds, Get get, Set set, Mix mix) {
    // Both functions below hold copies of this pointer, so what the first one stores at the start
    // is what the second one reads in each tick. Each start reads the node again: a repeated
    // `moveBy` goes on from where it arrived, and a repeated `moveTo` has nowhere left to go.
    auto from = std::make_shared<Value>();
    return make<Timed>(
        seconds, [=](Node& node) { *from = get(node); }, [=](Node& node, double t) { set(node, mix(*from, t)); });
}

// `a + (b - a)` can differ from `b` by a rounding error, so the end is returned directly.
double blend(double a, double b, double t) { return t == 1 ? b : a + (b - a) * t; }
Vec2 blend(Vec2 a, Vec2 b, double t) { return {blend(a.x, b.x, t), blend(a.y, b.y, t)}; }

class Instant : public Action {
public:
    explicit Instant(std::function<void(Node&)> fn) : fn_(std::move(fn)) {}
    bool step(Node& node, double) override {
        // Ignores the time, so it also runs when `step` gets `kNoTime`.
        fn_(node);
        return true;
    }

private:
    std::function<void(Node&)> fn_;
};

class Sequence : public Action {
public:
    // Null steps are dropped here, so that the other methods can use each entry without a test.
    explicit Sequence(std::vector<Ref<Action>> steps) : steps_(std::move(steps)) { std::erase(steps_, nullptr); }
    double duration() const override {
        double sum = 0;
        for (const auto& step : steps_) sum += step->duration();
        return sum;
    }
    void start(Node& node) override {
        current_ = 0;
        if (!steps_.empty()) steps_[0]->start(node);
    }
    bool step(Node& node, double seconds) override {
        // In a sequence of a wait, a call and a move, the tick that ends the wait also runs the
        // call and starts the move. The move then gets `kNoTime`, returns false, and changes the
        // node for the first time in the next tick.
        while (current_ < steps_.size()) {
            if (!steps_[current_]->step(node, seconds)) return false;
            // The step may have removed the node or stopped this run. The following steps must not
            // start then.
            if (Actions::currentStopped()) return true;
            if (++current_ < steps_.size()) steps_[current_]->start(node);
            seconds = kNoTime;
        }
        return true;
    }

private:
    std::vector<Ref<Action>> steps_;
    size_t current_ = 0;
};

class Together : public Action {
public:
    explicit Together(std::vector<Ref<Action>> parts) : parts_(std::move(parts)) { std::erase(parts_, nullptr); }
    double duration() const override {
        double longest = 0;
        for (const auto& part : parts_) longest = std::max(longest, part->duration());
        return longest;
    }
    void start(Node& node) override {
        // Needed at each start, because a repetition runs the same parts again.
        done_.assign(parts_.size(), false);
        for (const auto& part : parts_) part->start(node);
    }
    bool step(Node& node, double seconds) override {
        bool allDone = true;
        for (size_t i = 0; i < parts_.size(); ++i) {
            // A finished part isn't stepped again. Otherwise a call beside a longer move would be
            // made in each tick.
            if (!done_[i]) done_[i] = parts_[i]->step(node, seconds);
            if (Actions::currentStopped()) return true;
            allDone = allDone && done_[i];
        }
        return allDone;
    }

private:
    std::vector<Ref<Action>> parts_;
    std::vector<bool> done_;
};

// Starts a repetition at most once a tick, however short the action is.
class Repeat : public Action {
public:
    Repeat(int times, Ref<Action> action) : times_(times), action_(std::move(action)) {}
    double duration() const override { return times_ < 0 ? 0 : times_ * action_->duration(); }
    void start(Node& node) override {
        timesDone_ = 0;
        action_->start(node);
    }
    bool step(Node& node, double seconds) override {
        if (times_ == 0) return true;
        if (!action_->step(node, seconds)) return false;
        // Checked before the restart, so a stopped action doesn't begin another round. For an
        // endless repetition `times_` is -1, which the rising count doesn't match.
        if (Actions::currentStopped() || ++timesDone_ == times_) return true;
        action_->start(node);
        // Reports unfinished even if the new round could end at once. Looping here instead would
        // hang on an endless repetition of a call.
        return false;
    }

private:
    int times_, timesDone_ = 0;  // times_: -1 for ever
    Ref<Action> action_;
};

std::vector<Ref<ActionRun>> runs;  // in order of starting
// The run whose action is being started or stepped by `tick`; null otherwise. `tick` holds the
// reference that keeps it alive.
ActionRun* running = nullptr;

void endRun(ActionRun& run) {
    // A run can be ended twice, for example when its action removes the node and then returns
    // true.
    if (run.ended) return;
    run.ended = true;
    std::erase(run.node->runtime()->actions, &run);
}
}  // namespace

namespace Act {
ActionRef moveTo(double seconds, Vec2 to) {
    return between<Vec2>(
        seconds, [](Node& n) { return n.position(); }, [](Node& n, Vec2 p) { n.setPosition(p); },
        [to](Vec2 from, double t) { return blend(from, to, t); });
}
ActionRef moveBy(double seconds, Vec2 by) {
    return between<Vec2>(
        seconds, [](Node& n) { return n.position(); }, [](Node& n, Vec2 p) { n.setPosition(p); },
        [by](Vec2 from, double t) { return from + by * t; });
}
ActionRef scaleTo(double seconds, double scale) { return scaleTo(seconds, scale, scale); }
ActionRef scaleTo(double seconds, double x, double y) {
    return between<Vec2>(
        seconds,
        [](Node& n) {
            return Vec2{n.scaleX(), n.scaleY()};
        },
        [](Node& n, Vec2 s) { n.setScale(s.x, s.y); },
        [x, y](Vec2 from, double t) {
            return blend(from, {x, y}, t);
        });
}
ActionRef rotateTo(double seconds, double degrees) {
    return between<double>(
        seconds, [](Node& n) { return n.rotation(); }, [](Node& n, double r) { n.setRotation(r); },
        [degrees](double from, double t) { return blend(from, degrees, t); });
}
ActionRef rotateBy(double seconds, double degrees) {
    return between<double>(
        seconds, [](Node& n) { return n.rotation(); }, [](Node& n, double r) { n.setRotation(r); },
        [degrees](double from, double t) { return from + degrees * t; });
}
ActionRef fadeTo(double seconds, int opacity) {
    return between<int>(
        seconds, [](Node& n) { return n.opacity(); }, [](Node& n, int o) { n.setOpacity(o); },
        [opacity](int from, double t) { return int(std::lround(blend(from, opacity, t))); });
}
ActionRef fadeIn(double seconds) { return fadeTo(seconds, 255); }
ActionRef fadeOut(double seconds) { return fadeTo(seconds, 0); }
ActionRef tintTo(double seconds, Color to) {
    return between<Color>(
        seconds, [](Node& n) { return n.tint(); }, [](Node& n, Color c) { n.setTint(c); },
        [to](Color from, double t) {
            auto mix = [t](uint8_t a, uint8_t b) { return uint8_t(std::lround(blend(a, b, t))); };
            return Color{mix(from.r, to.r), mix(from.g, to.g), mix(from.b, to.b), mix(from.a, to.a)};
        });
}
ActionRef wait(double seconds) { return make<Timed>(seconds, nullptr, nullptr); }
ActionRef change(double seconds, double from, double to, std::function<void(double)> set) {
    return make<Timed>(seconds, nullptr, [=](Node&, double t) { guarded("action", [&] { set(blend(from, to, t)); }); });
}
ActionRef call(std::function<void()> fn) {
    return make<Instant>([fn = std::move(fn)](Node&) {
        if (fn) guarded("action", fn);
    });
}
ActionRef show() {
    return make<Instant>([](Node& n) { n.setVisible(true); });
}
ActionRef hide() {
    return make<Instant>([](Node& n) { n.setVisible(false); });
}
ActionRef removeSelf() {
    return make<Instant>([](Node& n) { n.remove(); });
}
ActionRef sequence(std::vector<ActionRef> steps) { return make<Sequence>(std::move(steps)); }
ActionRef together(std::vector<ActionRef> parts) { return make<Together>(std::move(parts)); }
// A negative count would mean for ever to `Repeat`, so it becomes 0 here.
ActionRef repeat(int times, ActionRef action) { return make<Repeat>(std::max(0, times), std::move(action)); }
ActionRef forever(ActionRef action) { return make<Repeat>(-1, std::move(action)); }
ActionRef ease(Ease curve, ActionRef action) {
    // Sets the curve on the given action itself and returns the same object, not a copy.
    if (auto* timed = dynamic_cast<Timed*>(action.get())) timed->setEase(curve);
    return action;
}
}  // namespace Act

namespace Actions {
void add(Node& node, Ref<Action> action) {
    auto run = make<ActionRun>();
    run->node = &node;
    run->action = std::move(action);
    run->startTick = Loop::tickNumber();
    node.runtime()->actions.push_back(run);
    runs.push_back(run);
}

void stop(Node& node, const Action* action) {
    if (!node.runtime()) return;
    // Copies the list, because `endRun` erases from it.
    for (ActionRun* run : std::vector(node.runtime()->actions)) {
        if (run->action == action) endRun(*run);
    }
}

void stopAll(Node& node) {
    while (node.runtime() && !node.runtime()->actions.empty()) endRun(*node.runtime()->actions.back());
}

bool currentStopped() { return running && running->ended; }

void tick(double seconds) {
    // Actions may add runs, which can move the storage of `runs`, so this uses an index and a
    // count taken beforehand. Nothing is erased until the loop is over.
    for (size_t i = 0, count = runs.size(); i < count; ++i) {
        Ref<ActionRun> run = runs[i];
        // Input callbacks run before this in the same tick, so a run they have added is already in
        // the list and is held back by its `startTick`. Runs of nodes outside the scene get no
        // time and go on when the node returns.
        if (run->ended || run->startTick == Loop::tickNumber() || !run->node->isInScene()) continue;
        // An action such as `removeSelf` may give up the last other reference to the node while it
        // is still being used here.
        Ref<Node> node(run->node);
        running = run;
        if (!run->begun) {
            run->begun = true;
            run->action->start(*node);
        }
        if (run->action->step(*node, seconds)) endRun(*run);
        running = nullptr;
    }
    std::erase_if(runs, [](const Ref<ActionRun>& run) { return run->ended; });
}

void reset() {
    for (const Ref<ActionRun>& run : std::vector(runs)) endRun(*run);
    runs.clear();
}
}  // namespace Actions
