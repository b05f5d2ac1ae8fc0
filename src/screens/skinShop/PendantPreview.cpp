// Shows how a pendant moves: a snake swims across the window with it, again and again. The pendant trails behind its
// head and sways.

#include <cmath>
#include <vector>

#include "engine/scene/Action.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"

namespace {
// Ten repetitions of a skin with a nodeCount of 3 make 30 segments.
constexpr int kGroups = 10;  // the snake's length, in repetitions of the skin's segments
// Angles are in degrees. A step adds three points 2 apart, so the head moves 6 units in 0.02 s,
// about 300 a second. A turn of 45 degrees takes 9 steps.
constexpr double kStepSeconds = 0.02, kPointGap = 2, kTurnPerStep = 5;
constexpr int kPointsPerStep = 3;
constexpr double kLeft = 180, kDownLeft = 135, kUpLeft = 225;
constexpr double kLegSeconds = 1.3, kLastLegSeconds = 3;
constexpr double kScale = 2;  // of snake and pendant
constexpr int kSnakeOrder = 100, kRopeOrder = 9000, kPendantOrder = 10000;

// `angle` is the direction in which the head was moving at this point; whatever passes the point
// later takes its rotation from it.
struct PathPoint {
    Vec2 at;
    double angle;
};

// Returns `angle` after one step towards `to`, the shorter way round. Half a turn goes clockwise.
double turnTowards(double angle, double to) {
    // From 180 to 135 the difference is 315, which is above 180, so the result is 175. Within less
    // than one step of the goal the goal itself is returned, otherwise the angle would swing
    // around it.
    const double difference = AM::getRAngle(to - angle);
    if (difference < kTurnPerStep || difference > 360 - kTurnPerStep) return to;
    return AM::getRAngle(angle + (difference <= 180 ? kTurnPerStep : -kTurnPerStep));
}

// begin() builds the nodes and a path of one point; the timer then calls swim(), which lengthens
// the path at the head and places segments and pendant parts on older points of it. The action
// sequence changes just the target angle and ends with begin().
class PendantPreview : public BaseGame {
public:
    explicit PendantPreview(const Json& para)
        : skin_(AM::skinOrDefault(para["skin"].integer())), pendant_(para["pendant"].integer()) {}
    // The close button is bound before the check, so the window can be closed without a skin.
    // begin() must run before the timer starts, because swim() reads the last point of the path.
    void onEnter() override {
        load("skinshop/csb/preview.csb");
        node("btn_close")->onClick([this] { close(); });
        if (!skin_) return;
        begin();
        every(kStepSeconds, [this](double) { swim(); });
    }

private:
    // `sway` is the present sideways offset and changes by amplitude / steps per swim(): with 20
    // and 10 it grows by 2 and reaches the limit after 10 steps.
    struct Part {
        Ref<Node> node, rope;  // rope: to the part before it; the first part has none
        double sway = 0, amplitude = 0, steps = 0;
        int swayDirection = 1;
    };

    // Runs for the first pass and again at the end of each pass. The old nodes leave the stage
    // before the lists that hold them are cleared, and the new path keeps the points from piling
    // up over the passes.
    void begin() {
        auto stage = node("content");
        for (const Ref<Node>& part : snake_) part->remove();
        for (const Part& part : parts_) {
            part.node->remove();
            if (part.rope) part.rope->remove();
        }
        snake_.clear();
        parts_.clear();
        const Vec2 start{stage->width() + 100, stage->height() / 2 + 150};
        path_ = {{start, kLeft}};
        angle_ = targetAngle_ = kLeft;

        const int count = kGroups * std::max(1, skin_->nodeCount);
        for (int i = 1; i <= count; ++i) {
            Ref<Node> segment = AM::skinSegment(skin_->id, i, i == count);
            segment->setScale(skin_->scale * kScale);
            // The head gets the highest order, the tail kSnakeOrder, so each segment lies above
            // the one behind it.
            stage->addChild(segment, kSnakeOrder + count - i);
            snake_.push_back(segment);
        }
        addPendant(stage);
        stopActions();
        auto steer = [this](double angle) { return Act::call([this, angle] { targetAngle_ = angle; }); };
        // The target changes after 1.3, 2.6 and 3.9 s; the restart comes at 6.9 s.
        run(Act::sequence({Act::wait(kLegSeconds), steer(kDownLeft), Act::wait(kLegSeconds), steer(kUpLeft),
                           Act::wait(kLegSeconds), steer(kLeft), Act::wait(kLastLegSeconds),
                           Act::call([this] { begin(); })}));
    }

    // Without a pendant or its table row `parts_` stays empty, and the snake swims alone.
    void addPendant(CheckedPtr<Node> stage) {
        const PlainRow* row = pendant_ ? GD::pendantClient[pendant_] : nullptr;
        if (!row) return;
        auto numbers = [row](const char* field) { return AM::splitStrI((*row)[field].text()); };
        const auto pieces = numbers("nodeSort"), pictures = numbers("imgSort"), amplitudes = numbers("swingTurn"),
                   steps = numbers("swingCount");
        auto at = [](const auto& list, size_t i) { return i < list.size() ? list[i].value_or(0) : 0; };
        // In path points, not units: a gap of 15 gives 30 points, which is 60 units along the
        // path.
        gap_ = int(at(numbers("gap"), 0) * kScale);
        const size_t swayingParts = numbers("swingInit").size();
        for (size_t i = 0; i < pieces.size(); ++i) {
            const std::string art = (*row)["imgID"].text() + "_" + Json(at(pieces, i)).text();
            Ref<Node> part;
            if (at(pictures, i) == 1) part = make<Image>("fight_pendant_" + art + ".png");
            else if (Ref<Skeleton> bones = Skeleton::create("spine/fight/pendant/pendant_" + art)) {
                bones->play("animation0", true);
                part = bones;
            }
            // An empty node stands in for a missing skeleton, so the later parts keep their index
            // and still have a part before them to follow.
            if (!part) part = make<Node>();
            const bool isLast = i + 1 == pieces.size();  // attached by its other end
            part->setAnchor({isLast ? 0. : 1., 0.5});
            part->setScale((*row)["initScale"].number(100) / 100 * (isLast ? -kScale : kScale));
            stage->addChild(part, kPendantOrder - int(i));
            Ref<Node> rope;
            if (i > 0) stage->addChild(rope = make<Image>("fair/rope"), kRopeOrder);
            parts_.push_back({part, rope, 0, i < swayingParts ? at(amplitudes, i) : 0, at(steps, i)});
        }
    }

    // Counts back from the newest point, 0, and stops at the oldest: with 5 points, 1 gives index
    // 3 and 9 gives index 0. That keeps the tail at the start until the path is long enough. The
    // path must not be empty.
    const PathPoint& pointAgo(int points) const { return path_[size_t(std::max(0, int(path_.size()) - 1 - points))]; }

    void swim() {
        angle_ = turnTowards(angle_, targetAngle_);
        for (int i = 0; i < kPointsPerStep; ++i)
            path_.push_back({AM::getPointMove(path_.back().at, angle_, kPointGap), angle_});
        const int pointsPerSegment = int(skin_->bodyGap * kScale / kPointGap);
        for (size_t i = 0; i < snake_.size(); ++i) {
            const PathPoint& point = pointAgo(int(i) * pointsPerSegment);
            snake_[i]->setPosition(point.at);
            snake_[i]->setRotation(i == 0 ? AM::headRotation(*skin_, point.angle) : point.angle);
        }
        // Front to back, since a swaying part and its rope need the new position of the part
        // before.
        for (size_t i = 0; i < parts_.size(); ++i) {
            follow(i);
            if (i > 0) stretchRope(*parts_[i].rope, knotOf(*parts_[i].node), parts_[i - 1].node->position());
        }
    }

    // Returns where a part's rope ends: halfway between its anchor and its middle.
    static Vec2 knotOf(const Node& part) {
        // For a width of 40, an anchor at 1 gives x = 30 and an anchor at 0 gives 10. The
        // transform includes position and rotation, so the part must be placed first.
        return part.toParent().apply({part.width() * (part.anchor().x + 0.5) / 2, part.height() / 2});
    }
    static void stretchRope(Node& rope, Vec2 from, Vec2 to) {
        rope.setPosition((from + to) * 0.5);
        rope.setRotation(AM::getPointAngle(from, to));
        rope.setScale(AM::getLineSize(from, to) / rope.width(), 1);
    }

    // Moves a part along the path. A part that sways keeps its distance from the part before it, and leans to one side.
    void follow(size_t i) {
        Part& part = parts_[i];
        const PathPoint& point = pointAgo(int(i + 1) * gap_);
        // The first part has nothing before it to hang from, and the check of `steps` also guards
        // the division below.
        if (i == 0 || part.amplitude <= 0 || part.steps <= 0) {
            part.node->setPosition(point.at);
            part.node->setRotation(point.angle);
            return;
        }
        const Vec2 before = parts_[i - 1].node->position();
        const Vec2 aside = AM::getPointMove(point.at, point.angle + (part.sway > 0 ? -90 : 90), std::abs(part.sway));
        const double direction = AM::getPointAngle(before, aside);
        // The sideways shift gives just the direction; the distance is still that to the unshifted
        // point, so swaying doesn't stretch the gap.
        part.node->setPosition(AM::getPointMove(before, direction, AM::getLineSize(before, point.at)));
        part.node->setRotation(AM::getRAngle(180 + direction));
        part.sway += part.amplitude / part.steps * part.swayDirection;
        // The direction comes from the sign of `sway` instead of being flipped, so beyond the
        // limit it always points back to the middle.
        if (std::abs(part.sway) >= part.amplitude) part.swayDirection = part.sway > 0 ? -1 : 1;
    }

    // May be null; then onEnter() starts neither begin() nor swim(), which both use it unchecked.
    const SkinClient* skin_;
    int64_t pendant_;
    std::vector<Ref<Node>> snake_;
    std::vector<Part> parts_;
    std::vector<PathPoint> path_;  // where the head has been; the newest point is last
    double angle_ = kLeft, targetAngle_ = kLeft;
    int gap_ = 0;  // points between two parts of the pendant
};

// PendantsPage opens the window by this name, and its keys "skin" and "pendant" must match those
// read in the constructor.
Panels::Entry entry("PendantPreview", [](const Json& para) { return make<PendantPreview>(para); });
}  // namespace
