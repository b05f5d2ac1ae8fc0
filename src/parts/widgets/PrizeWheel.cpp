/*
 * Turns a wheel until a chosen prize is on top, and moves a light step by step over places.
 * `turnWheel` calculates the final angle, adds a `WheelBlur` as a child and starts the rotation.
 * At each tick the blur reads the wheel's rotation, sets its opacity by the speed, and removes
 * itself when the wheel has no more actions. `runLight` hands a growing count to `light`;
 * `loopPlace` and `bouncePlace` turn such a count, from 1, into a place.
 */
#include "src/parts/widgets/PrizeWheel.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"

namespace {
constexpr double kFullTurn = 360, kAngleTolerance = 0.001;  // degrees
constexpr const char* kBlurName = "whirl";

// Returns the same angle from 0 to below 360; through `floor`, -90 becomes 270. An angle just
// below a full turn, such as 359.9995, counts as 0, so that rounding errors don't look like nearly
// a whole turn.
double withinTurn(double degrees) {
    const double rest = degrees - kFullTurn * std::floor(degrees / kFullTurn);
    return rest > kFullTurn - kAngleTolerance ? 0 : rest;
}

Transform rotationAround(double degrees, Vec2 centre) {  // clockwise
    const double angle = degrees * kPi / 180, cosine = std::cos(angle), sine = std::sin(angle);
    // The shift that brings the centre back to where it was before the rotation.
    const Vec2 moved = centre - Transform{cosine, -sine, sine, cosine}.apply(centre);
    return {cosine, -sine, sine, cosine, moved.x, moved.y};
}

// Makes a fast wheel nearly transparent, because flickering prizes can trigger seizures. Behind the wheel, this node
// draws its picture without the prizes, turning slowly, and rotating lines over it.
class WheelBlur : public Node {
public:
    WheelBlur(int prizes, double rotation) : prizes_(prizes), lastRotation_(rotation), pictureAngle_(rotation) {
        setName(kBlurName);
    }

    void onEnter() override {
        // Remembered so that `onExit` can restore it. The wheel must have its normal opacity when
        // the blur is added.
        fullOpacity_ = parent()->opacity();
        onTick([this](double seconds) { update(seconds); });
    }
    void onExit() override { parent()->setOpacity(fullOpacity_); }

    void draw(Canvas& canvas) override {
        const Node& wheel = *parent();
        if (wheel.opacity() == fullOpacity_) return;
        const Vec2 middle{wheel.width() / 2, wheel.height() / 2};
        const double wheelOpacity = double(wheel.opacity()) / fullOpacity_;
        const DrawState state = canvas.state();
        auto show = [&](const FrameRef& frame, double angle, Size size, double opacity) {
            DrawState rotated = state;
            // As a child, this node is drawn with the wheel's rotation and opacity, so both are
            // taken out again. With the wheel at 50 degrees, a picture meant for 30 is turned by
            // -20.
            rotated.toWorld = state.toWorld * rotationAround(angle - wheel.rotation(), middle);
            rotated.opacity *= opacity / wheelOpacity;
            canvas.setState(rotated);
            canvas.drawPicture(*frame,
                               {middle.x - size.width / 2, middle.y - size.height / 2, size.width, size.height});
        };
        if (const auto* image = dynamic_cast<const Image*>(&wheel); image && image->frame())
            show(image->frame(), pictureAngle_, wheel.size(), 1);
        const double lineSize = 2 * kLineRadius * prizeDistance(middle);
        if (linePicture_) show(linePicture_, lineAngle_, {lineSize, lineSize}, 1 - wheelOpacity);
    }

private:
    // In prizes per second: up to the first speed, the wheel is fully visible; from the second on, it is nearly
    // transparent.
    static constexpr double kVisibleSpeed = 0.6, kBlurredSpeed = 1.4;
    // With more, the prizes would flicker on a bright background.
    static constexpr double kMinOpacity = 0.02;
    static constexpr double kPictureSpeed = 20, kLineSpeed = 120;  // degrees per second
    // Relative to the prizes' distance from the middle.
    static constexpr double kLineRadius = 1.5;

    void update(double seconds) {
        Node* wheel = parent();
        // For example, 9 degrees in 0.1 seconds on a wheel of 8 prizes are 2 prizes per second.
        const double speed = std::abs(wheel->rotation() - lastRotation_) / kFullTurn * prizes_ / seconds;
        // The lower of two speeds, because an easing may begin and end with a jerk.
        const double steadySpeed = std::min(speed, lastSpeed_);
        lastRotation_ = wheel->rotation();
        lastSpeed_ = speed;
        // Falls from 1 at the visible speed to 0 at the blurred speed. At 1 prize per second it is
        // 0.5, and squared it gives an opacity of 0.02 + 0.98 * 0.25 = 0.265.
        const double visibility = std::clamp((kBlurredSpeed - steadySpeed) / (kBlurredSpeed - kVisibleSpeed), 0.0, 1.0);
        wheel->setOpacity(int(std::lround(fullOpacity_ * (kMinOpacity + (1 - kMinOpacity) * visibility * visibility))));
        // While both wheels are visible, they must have the same angle.
        pictureAngle_ = visibility > 0 ? wheel->rotation() : pictureAngle_ + kPictureSpeed * seconds;
        lineAngle_ += kLineSpeed * seconds;
        // Must stay the last step, since the node may not exist afterwards. `onExit` then restores
        // the opacity.
        if (!wheel->hasActions()) remove();
    }

    double prizeDistance(Vec2 middle) const {
        // The first child other than the blur stands for all prizes. Without one, the lines get
        // the size 0.
        for (const Ref<Node>& prize : parent()->children())
            if (prize != this) return (prize->position() - middle).length();
        return 0;
    }

    int prizes_, fullOpacity_ = 255;
    double lastRotation_, lastSpeed_ = 0;  // of the wheel, at the last tick
    double pictureAngle_, lineAngle_ = 0;  // of the pictures behind the wheel
    FrameRef linePicture_ = Pictures::find("kit/whirl");
};

void setAngle(Node* wheel, double degrees, bool upright) {
    wheel->setRotation(degrees);
    if (!upright) return;
    for (const Ref<Node>& prize : wheel->children()) {
        // Cancels the wheel's rotation for the prizes. The blur is left out because `draw`
        // calculates its angles from the wheel's rotation alone.
        if (prize->name() != kBlurName) prize->setRotation(-degrees);
    }
}

double secondsAfter(int count, const std::vector<LightRun::Pace>& paces) {
    if (paces.empty()) return 0;
    // The paces must be in ascending order of `below`. With {5, 0.3 s} and {20, 0.05 s}, count 4
    // waits 0.3 seconds and count 5 waits 0.05, as does any count from 20 on.
    const auto found = std::ranges::find_if(paces, [&](const LightRun::Pace& pace) { return count < pace.below; });
    return found != paces.end() ? found->seconds : paces.back().seconds;
}

void lightFrom(Node* node, const std::shared_ptr<LightRun>& run, int count) {
    // If `light` returns false, the run ends here without calling `stopped`.
    if (!run->light(count)) return;
    if (count >= run->last) {
        if (run->stopped) run->stopped();
        return;
    }
    node->after(secondsAfter(count, run->paces), [=] { lightFrom(node, run, count + 1); });
}
}  // namespace

void turnWheel(CheckedPtr<Node> wheel, WheelTurn turn) {
    const double start = withinTurn(wheel->rotation());
    const double prizeAngle = withinTurn(start + kFullTurn * turn.prize / std::max(turn.prizes, 1));
    // Takes the prize's present angle back to 0, after the full turns. From 0 with 8 prizes and 3
    // turns, prize 2 is at 90, so the end is 1080 + 360 - 90 = 1350. The wheel makes more than
    // `turns` turns, and at most one more.
    const double end = start + kFullTurn * turn.turns + kFullTurn - prizeAngle;
    // The old blur must go first: its exit restores the opacity that the new one then reads as the
    // full one.
    if (auto oldBlur = wheel->child(kBlurName)) oldBlur->remove();
    wheel->addChild(make<WheelBlur>(turn.prizes, start), -1);
    auto rotate = [wheel, upright = turn.keepsPrizesUpright](double degrees) { setAngle(wheel, degrees, upright); };
    auto finish = [stopped = std::move(turn.stopped)] {
        if (stopped) stopped();
    };
    wheel->run(Act::sequence(
        {Act::ease(turn.ease, Act::change(turn.seconds, start, end, rotate)), Act::call(std::move(finish))}));
}

int prizeOnTop(const Node* wheel, int prizes) {
    // Reverses `turnWheel`: a rotation of 1350 gives 90 degrees and prize 2 of 8. Rounding can
    // reach `prizes` itself, as 350 degrees give 8, which the remainder turns into 0. `prizes`
    // must not be 0.
    return int(std::lround(withinTurn(-wheel->rotation()) / kFullTurn * prizes)) % prizes;
}

void runLight(Node* node, LightRun run) {
    // Read before `run` is moved away in the next statement.
    const int first = run.first;
    lightFrom(node, std::make_shared<LightRun>(std::move(run)), first);
}

// Starts again after the last place: with 4 places, count 5 gives 1.
int loopPlace(int count, int places) { return places < 1 ? 1 : (count - 1) % places + 1; }

int bouncePlace(int count, int places) {
    if (places < 2) return 1;
    // One way there and back, with each end counted once. With 4 places it is 6 long, and the
    // counts 1 to 7 give 1, 2, 3, 4, 3, 2, 1.
    const int back = 2 * (places - 1), at = (count - 1) % back;
    return (at < places ? at : back - at) + 1;
}
