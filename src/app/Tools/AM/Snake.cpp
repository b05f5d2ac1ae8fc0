/*
 * Draws a preview snake into a node and keeps its body swaying. showSnake empties the parent,
 * takes the measures from Body, lays the segments out head first along a straight line of points,
 * and lets a timer on the head feed Sway, from which the later segments read their sideways shift
 * and angle. The pendant hangs in a named holder under the same parent, so showPendant can be
 * called again by itself, but finds nothing to fill before showSnake has made that holder.
 */
#include "src/app/Tools/AM/Snake.h"

#include <deque>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/FightTool.h"
#include "src/app/Tools/GameData.h"

namespace {
constexpr const char* kHolder = "pendant_parent_node";
constexpr int kDown = 90, kUp = 270;  // directions count clockwise from the right, as all angles of snakes
constexpr double kUpwardsLift = 75;   // a snake that looks up has its head at the top
constexpr double kPointGap = 2;       // of the line that the body follows
constexpr int kFrontOrder = 100;      // of the last segment, more or less; two apart, for the pendant

constexpr double kStepSeconds = 0.025;
constexpr int kStepsAhead = 48;  // so that it moves already when it is first seen
constexpr int kPointsAStep = 3, kTurnAStep = 2, kFirstTurn = 12, kTurn = 18;
constexpr double kWobble = 10, kWobbleSeconds = 0.2, kClipSeconds = 2;
constexpr double kHolderScale = 0.7, kPendantScale = 0.5;

// Without a skin row the snake looks down, as skins of type 1 do.
int directionOf(const SkinClient* skin) { return !skin || skin->skinType == 1 ? kDown : kUp; }

// An id without a row falls back to the default skin of the settings, or to skin 1 where none is
// set. The result can still be null, so callers check it.
const SkinClient* skinOf(int64_t id) {
    const SkinClient* skin = GD::skinClient[id];
    return skin ? skin : GD::skinClient[GD::setting["skinDefault"].integer(1)];
}

// The body follows a line that the head draws to and fro. It is pushed in at the front and leaves at the end, so the
// sway runs down the body as a wave.
class Sway {
public:
    // The line starts straight, with its full number of points; step() adds as many as it drops,
    // so the length stays the same. It must not be 0, as at() reads the last point for places
    // beyond the end.
    Sway(int direction, size_t length) : direction_(direction), line_(length, {0, double(direction)}) {}

    struct Point {
        double lateral, angle;
    };
    const Point& at(size_t place) const { return line_[std::min(place, line_.size() - 1)]; }

    // The turn goes 2 degrees a step up to 12, back to -18, then between 18 and -18. The short
    // first turn centres the sway: looking down, the head drifts to about -3.8, then swings
    // between there and 4.7. A first turn of 18 would leave it all on one side.
    void step() {
        turned_ += towards_ * kTurnAStep;
        // Tested for equality, so both limits must be multiples of kTurnAStep; a limit that is
        // stepped over would never turn the head back.
        if (std::abs(turned_) == turning_) {
            towards_ = -towards_;
            turning_ = kTurn;
        }
        const double angle = direction_ + turned_;
        for (int i = 0; i < kPointsAStep; ++i) {
            lateral_ += std::cos(angle * kPi / 180);
            line_.push_front({lateral_, angle});
            line_.pop_back();
        }
    }

private:
    int direction_, turned_ = 0, towards_ = 1, turning_ = kFirstTurn;
    double lateral_ = 0;
    std::deque<Point> line_;
};

// How many segments, how far apart.
struct Body {
    Body(const SkinClient& skin, const AM::SnakePara& para) {
        length = std::max(0.0, skin.showCount * para.countScale * para.scale);
        const double gap = skin.bodyGap * (skin.showScale ? para.scale : 1);
        // A length of 300 and a gap of 20 give 15 segments. With a gap of 0 the minimum count
        // decides, and there is at least the head, which showSnake relies on.
        count = std::max({para.minBodyCount, gap > 0 ? int(length / gap) : 0, 1});
        // Spreads the segments over the whole length: 300 over 14 gaps is 21, halved to 10 points
        // because points lie kPointGap, 2, apart. Changing that constant means changing this
        // divisor.
        pointsApart = count > 1 ? int(length / (count - 1)) / 2 : 0;
    }
    size_t points() const { return size_t(std::ceil((length + kPointGap) / kPointGap)) + 1; }
    // Segments count from 1, so the head sits at point 0 and, with 10 points between them, segment
    // 15 at point 140. The cap keeps a rounded or forced count on the line.
    size_t pointOf(int segment) const { return std::min(size_t(segment - 1) * size_t(pointsApart), points() - 1); }

    double length = 0;
    int count = 1, pointsApart = 0;
};

// Only segments with an animation take part; pictures and empty nodes fail the cast and stay as
// they are.
void switchClips(Node* segment) {
    auto* skeleton = dynamic_cast<Skeleton*>(segment);
    if (!skeleton) return;
    skeleton->every(kClipSeconds, [skeleton](double) {
        skeleton->play(skeleton->playing() == "animation0" ? "animation1" : "animation0", true);
    });
}

// The four turns add up to zero, so the head ends each round of 0.8 seconds at the angle where it
// began.
Ref<Action> wobble() {
    auto turn = [](double by) { return Act::rotateBy(kWobbleSeconds, by); };
    return Act::forever(Act::sequence({turn(kWobble), turn(-kWobble), turn(-kWobble), turn(kWobble)}));
}

void addHolder(const AM::SnakePara& para, const Node& head, int direction) {
    auto holder = make<Node>();
    holder->setName(kHolder);
    holder->setPosition(head.position());
    holder->setScale(para.scale * kHolderScale);
    // Orders of segments are two apart, so one less than the head's puts the holder between the
    // head and segment 2.
    para.parent->addChild(holder, head.order() - 1);
    AM::showPendant(para.parent, para.pendantID, direction);
}
}  // namespace

namespace AM {
// Gives a node in any case: an empty one stands in for art that is missing or won't load, so
// showSnake can place and count it like the others.
Ref<Node> skinSegment(int64_t skinID, int index, bool isEnd) {
    const std::string art = FightTool::getSkinImg(skinID, index, isEnd);
    if (art.ends_with(".png")) return make<Image>(art);
    Ref<Skeleton> skeleton = art.empty() ? nullptr : Skeleton::create(art);
    if (!skeleton) return make<Node>();
    skeleton->play("animation0", true);
    return skeleton;
}

Preview showSnake(const SnakePara& para) {
    if (!para.parent) return Preview::none;
    // Children and actions of an earlier preview go before the skin is looked up, so an unknown
    // skin leaves the parent empty.
    para.parent->removeChildren();
    para.parent->stopActions();
    const SkinClient* skin = skinOf(para.skinID);
    if (!skin) return Preview::none;

    // The body extends away from where the head looks: upwards for a snake that looks down,
    // downwards for one that looks up.
    const int direction = directionOf(skin), away = direction == kDown ? 1 : -1;
    Vec2 place = para.pos + Vec2{0, skin->showOffsetY * para.scale};
    if (direction == kUp) place.y += kUpwardsLift * para.scale * para.countScale;

    const Body body(*skin, para);
    std::vector<Node*> segments;
    for (int i = 1; i <= body.count; ++i) {
        Ref<Node> segment = skinSegment(skin->id, i, i == body.count);
        segment->setPosition(place + Vec2{0, double(body.pointOf(i)) * kPointGap * away});
        segment->setRotation(direction);
        segment->setScale(para.scale * skin->scale * (i == 1 ? para.headScale : 1));
        // Earlier segments lie on top: with 15 segments the head gets 113, the second 111 and the
        // last 85.
        para.parent->addChild(segment, kFrontOrder + body.count - 2 * i);
        if (para.swingStateLoop && !para.stop) switchClips(segment);
        segments.push_back(segment);
    }
    Node* head = segments.front();
    addHolder(para, *head, direction);
    // The pendant is already in place here, so a still preview shows it too.
    if (para.stop) return Preview::still;
    if (skin->headSwing) head->run(wobble());

    // The step starts at the second segment, which leaves the head's angle to wobble(). It holds
    // plain pointers to the segments, so none may be removed alone while the head's timer runs.
    auto step = [sway = Sway(direction, body.points()), body, segments, x = place.x, still = skin->bodyStill,
                 damping = skin->swingOffset > 0 ? skin->swingOffset : 1]() mutable {
        sway.step();
        for (size_t i = 1; i < segments.size() && !still; ++i) {
            const Sway::Point& point = sway.at(body.pointOf(int(i) + 1));
            // The shift grows towards the tail: with a damping of 20 and a lateral of 4, segment 2
            // moves by 0.4 and segment 15 by 3.
            segments[i]->setRotation(point.angle);
            segments[i]->setX(x + point.lateral * double(i + 1) / damping);
        }
    };
    // Runs 1.2 seconds ahead, which pushes in 144 points. The timer then copies the step with this
    // state, so the sway goes on from here.
    for (int i = 0; i < kStepsAhead; ++i) step();
    head->every(kStepSeconds, [step](double) mutable { step(); });
    return Preview::animated;
}

// An id of 0 or less just takes the old pendant off. Without `dir` the direction comes from the
// player's own skin, so pass it when the snake shown wears another.
void showPendant(Node* parent, int64_t pendantID, std::optional<int> dir) {
    Node* holder = parent ? parent->child(kHolder) : nullptr;
    if (!holder || shell().platform() == Platform::windows) return;
    holder->removeChildren();
    if (pendantID <= 0) return;
    const PlainRow* pendant = GD::pendantClient[pendantID];
    if (!pendant) pendant = GD::pendantClient[GD::setting["pendantDefault"].integer()];
    Node* layout = pendant ? addAction(holder, Vec2{}, "common/pendant.csb", {.loop = true}) : nullptr;
    if (!layout) return;
    layout->setScale(kPendantScale);

    Node* manager = getNode(layout, "Manager");
    if (!manager) return;
    if (dir.value_or(directionOf(GD::skinClient[PD::user.skinID])) == kUp) manager->setScale(1, -1);
    const auto parts = splitStr((*pendant)["nodeSort"].text()), kinds = splitStr((*pendant)["imgSort"].text());
    size_t part = 0;
    // The slots are filled in turn from two parallel lists, nodeSort for the name of the art and
    // imgSort for its kind, until either list ends.
    for (const char* slot : {"No1/No2", "No1/No2/No3", "No1/No2/No3/No4", "No1/No2/No3/No4/No/No5"}) {
        if (part >= parts.size() || part >= kinds.size()) return;
        const std::string art = (*pendant)["imgID"].text() + "_" + parts[part];
        Ref<Node> piece;
        if (kinds[part] == "1") piece = make<Image>("fight_pendant_" + art + ".png");
        else if (auto skeleton = Skeleton::create("spine/fight/pendant/pendant_" + art)) {
            skeleton->play("animation0", true);
            piece = skeleton;
        }
        if (Node* place = manager->find(slot); place && piece) {
            piece->setRotation(kDown);
            place->addChild(piece);
        }
        // Counts on even when a piece or its place is missing, so that later parts keep their own
        // slots.
        ++part;
    }
}
}  // namespace AM
