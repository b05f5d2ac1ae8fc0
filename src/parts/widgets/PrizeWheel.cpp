#include "src/parts/widgets/PrizeWheel.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"

namespace {
constexpr double kFullTurn = 360, kAngleTolerance = 0.001;  // degrees
constexpr const char* kWhirl = "whirl";

double withinTurn(double degrees) {
    const double left = degrees - kFullTurn * std::floor(degrees / kFullTurn);
    return left > kFullTurn - kAngleTolerance ? 0 : left;
}

Transform turned(double degrees, Vec2 around) {  // clockwise
    const double angle = degrees * kPi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const Vec2 moved = around - Transform{cosine, -sine, sine, cosine}.apply(around);
    return {cosine, -sine, sine, cosine, moved.x, moved.y};
}

// Prizes that race by sharply would flicker, which is a danger to some, and one would see no turning. So a quick wheel shows
// itself without them: this, behind the wheel, which only shimmers through. It turns slowly, under lines that whirl.
class Whirl : public Node {
public:
    Whirl(int prizes, double from) : prizes_(prizes), at_(from), slow_(from) { setName(kWhirl); }

    void onEnter() override {
        opacity_ = parent()->opacity();
        onTick([this](double seconds) { follow(seconds); });
    }
    void onExit() override { parent()->setOpacity(opacity_); }

    void draw(Canvas& canvas) override {
        const Node& wheel = *parent();
        if (wheel.opacity() == opacity_) return;
        const Vec2 middle{wheel.width() / 2, wheel.height() / 2};
        const double sharp = double(wheel.opacity()) / opacity_;
        const DrawState above = canvas.state();
        auto show = [&](const FrameRef& frame, double angle, Size size, double seen) {
            DrawState state = above;
            state.toWorld = above.toWorld * turned(angle - wheel.rotation(), middle);
            state.opacity *= seen / sharp;
            canvas.setState(state);
            canvas.picture(*frame, {middle.x - size.width / 2, middle.y - size.height / 2, size.width, size.height});
        };
        if (const auto* image = dynamic_cast<const Image*>(&wheel); image && image->frame())
            show(image->frame(), slow_, wheel.size(), 1);
        const double across = 2 * kReach * away(middle);
        if (whirl_) show(whirl_, lines_, {across, across}, 1 - sharp);
    }

private:
    static constexpr double kSharp = 0.6, kQuick = 1.4;  // prizes a second; each brings several bright and dark parts
    static constexpr double kShimmer = 0.02;            // before a bright ground, more of the prizes would flicker, too
    static constexpr double kSlow = 20, kLively = 120;  // degrees a second
    static constexpr double kReach = 1.5;  // how far the lines' picture goes, by the prizes' way from the middle

    void follow(double seconds) {
        Node* wheel = parent();
        const double pace =
            std::abs(wheel->rotation() - std::exchange(at_, wheel->rotation())) / kFullTurn * prizes_ / seconds;
        const double lasting = std::min(pace, std::exchange(pace_, pace));  // an easing may begin and end with a jerk
        const double left = std::clamp((kQuick - lasting) / (kQuick - kSharp), 0.0, 1.0);
        wheel->setOpacity(int(std::lround(opacity_ * (kShimmer + (1 - kShimmer) * left * left))));
        slow_ = left > 0 ? wheel->rotation() : slow_ + kSlow * seconds;  // else one would see two wheels
        lines_ += kLively * seconds;
        if (!wheel->hasActions()) remove();
    }

    double away(Vec2 middle) const {
        for (const Ref<Node>& prize : parent()->children())
            if (prize != this) return (prize->position() - middle).length();
        return 0;
    }

    int prizes_, opacity_ = 255;
    double at_, pace_ = 0;     // of the wheel, in the last tick
    double slow_, lines_ = 0;  // angles of what is behind it
    FrameRef whirl_ = Pictures::find("kit/whirl");
};

void setAngle(Node* wheel, double degrees, bool upright) {
    wheel->setRotation(degrees);
    if (!upright) return;
    for (const Ref<Node>& prize : wheel->children()) {
        if (prize->name() != kWhirl) prize->setRotation(-degrees);
    }
}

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
    const double away = withinTurn(from + kFullTurn * turn.prize / std::max(turn.prizes, 1));
    const double to = from + kFullTurn * turn.turns + kFullTurn - away;
    if (auto former = wheel->child(kWhirl)) former->remove();
    wheel->addChild(make<Whirl>(turn.prizes, from), -1);
    wheel->run(Act::sequence({Act::ease(turn.ease, Act::change(turn.seconds, from, to,
                                                               [wheel, upright = turn.upright](double degrees) {
                                                                   setAngle(wheel, degrees, upright);
                                                               })),
                              Act::call([stopped = std::move(turn.stopped)] {
                                  if (stopped) stopped();
                              })}));
}

int prizeOnTop(const Node* wheel, int prizes) {
    return int(std::lround(withinTurn(-wheel->rotation()) / kFullTurn * prizes)) % prizes;
}

void runLight(Node* node, LightRun run) {
    const int first = run.first;
    step(node, std::make_shared<LightRun>(std::move(run)), first);
}

int loopPlace(int count, int places) { return places < 1 ? 1 : (count - 1) % places + 1; }

int bouncePlace(int count, int places) {
    if (places < 2) return 1;
    const int back = 2 * (places - 1), at = (count - 1) % back;
    return (at < places ? at : back - at) + 1;
}
