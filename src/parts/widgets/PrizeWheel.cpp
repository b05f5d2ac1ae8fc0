#include "src/parts/widgets/PrizeWheel.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/widgets/Widgets.h"

namespace {
constexpr double kWhole = 360, kNothing = 0.001;  // degrees
constexpr const char* kBlur = "blur";

double withinTurn(double degrees) {
    const double left = degrees - kWhole * std::floor(degrees / kWhole);
    return left > kWhole - kNothing ? 0 : left;
}

Transform turned(double degrees, Vec2 around) {  // clockwise
    const double angle = degrees * kPi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    const Vec2 moved = around - Transform{cosine, -sine, sine, cosine}.apply(around);
    return {cosine, -sine, sine, cosine, moved.x, moved.y};
}

// What one sees of a picture that turns too fast for the eye, from its middle to its rim: the mean of all that passes there.
FrameRef whirled(const Frame& frame) {
    constexpr int kSamples = 180;
    const Pixels picture = frame.texture->read(frame.area);
    const Vec2 middle{picture.width / 2.0, picture.height / 2.0};
    Pixels means(int(std::min(middle.x, middle.y)), 1);
    for (int radius = 0; radius < means.width; ++radius) {
        uint32_t sums[4] = {};
        for (int i = 0; i < kSamples; ++i) {
            const double angle = 2 * kPi * i / kSamples;
            const Vec2 at = middle + Vec2{std::cos(angle), std::sin(angle)} * radius;
            for (int part = 0; part < 4; ++part) sums[part] += picture.row(int(at.y))[int(at.x)] >> 8 * part & 255;
        }
        for (int part = 0; part < 4; ++part) means.row(0)[radius] |= sums[part] / kSamples << 8 * part;
    }
    return Atlas::put(means, frame.size);
}

// Prizes that race by sharply would flicker, which is a danger to some, and one would see no turning. So a quick wheel runs
// into a ring of all that lies on it: this, behind the wheel, which itself only shimmers through.
class Blur : public Node {
public:
    Blur(int prizes, double from) : prizes_(prizes), at_(from) { setName(kBlur); }

    void onEnter() override {
        opacity_ = parent()->opacity();
        const auto* image = dynamic_cast<Image*>(parent());
        if (image && image->frame()) ground_ = whirled(*image->frame());
        onTick([this](double seconds) { follow(seconds); });
    }
    void onExit() override { parent()->setOpacity(opacity_); }

    void draw(Canvas& canvas) override {
        const Node& wheel = *parent();
        if (wheel.opacity() == opacity_) return;
        const double sharp = double(wheel.opacity()) / opacity_;
        DrawState state = canvas.state();
        state.opacity *= std::min(1.0, (1 - sharp) * kSooner) / sharp;
        canvas.setState(state);
        if (ground_) drawGround(canvas, {wheel.width() / 2, wheel.height() / 2});
        state.opacity /= kCopies;
        const Transform still = state.toWorld;
        for (int i = 0; i < kCopies; ++i) {
            const double further = kWhole * i / kCopies;
            state.toWorld = still * turned(further, {wheel.width() / 2, wheel.height() / 2});
            for (const Ref<Node>& prize : wheel.children())
                if (prize != this) drawAll(canvas, state, *prize, -further);
        }
    }

private:
    static constexpr double kSharp = 2, kQuick = 4;  // prizes a second; each brings several bright and dark parts
    static constexpr double kShimmer = 0.07;         // before a bright ground, more of the wheel would flicker, too
    static constexpr double kSooner = 3;  // the ring is there at a third of the way: nobody sees through both
    static constexpr int kCopies = 29;    // a prime: no prize lies on another. Fewer of them would flicker themselves

    void follow(double seconds) {
        Node* wheel = parent();
        const double pace =
            std::abs(wheel->rotation() - std::exchange(at_, wheel->rotation())) / kWhole * prizes_ / seconds;
        const double left = std::clamp((kQuick - pace) / (kQuick - kSharp), 0.0, 1.0);
        wheel->setOpacity(int(std::lround(opacity_ * (kShimmer + (1 - kShimmer) * left * left))));
        if (!wheel->acting()) remove();
    }

    void drawGround(Canvas& canvas, Vec2 middle) const {
        constexpr int kSides = 90;
        const Rect& means = ground_->area;
        const double row = means.y + means.height / 2, radius = std::min(middle.x, middle.y);
        std::vector<Corner> corners{{middle, {means.x + 0.5, row}, {}}};
        std::vector<int> fan;
        for (int i = 0; i < kSides; ++i) {
            const double angle = 2 * kPi * i / kSides;
            corners.push_back(
                {middle + Vec2{std::cos(angle), std::sin(angle)} * radius, {means.right() + 0.5, row}, {}});
            fan.insert(fan.end(), {0, i + 1, (i + 1) % kSides + 1});
        }
        canvas.triangles(ground_->texture.get(), corners, fan);
    }

    static void drawAll(Canvas& canvas, const DrawState& above, Node& node, double turn) {
        if (!node.visible()) return;
        DrawState state = above;
        state.toWorld = above.toWorld * turned(turn, node.position()) * node.toParent();
        state.opacity *= node.opacity() / 255.0;
        canvas.setState(state);
        node.draw(canvas);
        for (const Ref<Node>& child : node.children()) drawAll(canvas, state, *child, 0);
    }

    int prizes_, opacity_ = 255;
    double at_;
    FrameRef ground_;
};

void setAngle(Node* wheel, double degrees, bool upright) {
    wheel->setRotation(degrees);
    if (!upright) return;
    for (const Ref<Node>& prize : wheel->children()) {
        if (prize->name() != kBlur) prize->setRotation(-degrees);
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
    const double away = withinTurn(from + kWhole * turn.prize / std::max(turn.prizes, 1));
    const double to = from + kWhole * turn.turns + kWhole - away;
    if (auto former = wheel->child(kBlur)) former->remove();
    wheel->addChild(make<Blur>(turn.prizes, from), -1);
    wheel->run(Act::sequence({Act::ease(turn.ease, Act::change(turn.seconds, from, to,
                                                               [wheel, upright = turn.upright](double degrees) {
                                                                   setAngle(wheel, degrees, upright);
                                                               })),
                              Act::call([stopped = std::move(turn.stopped)] {
                                  if (stopped) stopped();
                              })}));
}

int prizeOnTop(const Node* wheel, int prizes) {
    return int(std::lround(withinTurn(-wheel->rotation()) / kWhole * prizes)) % prizes;
}

void runLight(Node* node, LightRun run) {
    const int first = run.first;
    step(node, std::make_shared<LightRun>(std::move(run)), first);
}

int placeAround(int count, int places) { return places < 1 ? 1 : (count - 1) % places + 1; }

int placeToAndFro(int count, int places) {
    if (places < 2) return 1;
    const int back = 2 * (places - 1), at = (count - 1) % back;
    return (at < places ? at : back - at) + 1;
}
