/*
 * Builds snakes, single segments and pendants from the rows of the skin and pendant tables.
 * showSnake works out a Shape from the skin and the caller's wishes, adds the segments from the
 * head to the tail, then the pendant's holder, and finally starts the movement. The head stays at
 * its place while Swaying moves the other segments. showPendant finds the holder by its name, so
 * it works only on a node that showSnake or hangPendant has prepared. showProgressSnake is
 * separate: it strings beads along a curve.
 */
#include "src/parts/snakes/Snake.h"

#include <deque>

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/User.h"

namespace {
constexpr const char* kHolderName = "pendant_parent_node";
constexpr int kDown = 90, kUp = 270;  // directions are clockwise from the right, in degrees, as all angles of snakes
constexpr double kUpwardsLift = 75;   // the head of a snake that looks up is at its top
constexpr double kPointGap = 2;       // distance between two points of Swaying
// The approximate draw order of the last segment. The orders of segments are two apart, to make room for the pendant.
constexpr int kFrontOrder = 100;

constexpr double kHighResolutionScale = 2;  // above this scale, pictures are drawn with more pixels

constexpr double kStepSeconds = 0.025;
constexpr int kInitialSteps = 48;  // so that the snake is already swaying when it is first seen
// Both limits must be multiples of kTurnPerStep, because recordHead tests the angle for equality
// with them. The smaller first turn roughly centres the sway: the sideways movement of a swing
// grows about with the square of its limit, so it reaches in proportion 144 to one side and 180 to
// the other, instead of 324 to one side alone.
constexpr int kPointsPerStep = 3, kTurnPerStep = 2, kFirstTurn = 12, kMaxTurn = 18;
// For `showProgressSnake`: the radii of the largest and the smallest bead, how they grow with the length, and the distance
// between beads, in radii.
constexpr double kMaxBeadRadius = 28, kMinBeadRadius = 13, kBeadGrowth = 0.62, kBeadGap = 1.1;
constexpr double kNod = 6, kNodSeconds = 1.2;
constexpr double kWobble = 10, kWobbleSeconds = 0.2, kClipSeconds = 2;
constexpr double kHolderScale = 0.7, kPendantScale = 0.5;

// Length, number of segments and positions of a preview.
struct Shape {
    Shape(const SkinClient& skin, const AM::SnakePara& para) {
        direction = AM::directionOf(skin);
        head = para.pos + Vec2{0, skin.showOffsetY * para.scale};
        if (direction == kUp) head.y += kUpwardsLift * para.scale * para.countScale;
        length = std::max(0.0, skin.showCount * para.countScale * para.scale);
        const double gap = skin.bodyGap * (skin.showScale ? para.scale : 1);
        // A length of 240 with a gap of 30 gives 8 segments. They are int(240 / 7) = 34 units or
        // 17 points apart, so the last one is 119 points, or 238 units, behind the head. If
        // minBodyCount demands more segments than fit, they move closer together and the length
        // stays.
        count = std::max({para.minBodyCount, gap > 0 ? int(length / gap) : 0, 1});
        pointsPerSegment = count > 1 ? int(length / (count - 1)) / int(kPointGap) : 0;
    }
    int points() const { return int(std::ceil((length + kPointGap) / kPointGap)) + 1; }
    // The limit keeps the index inside the row of points in Swaying, which has exactly points()
    // entries.
    int pointOf(int segment) const { return std::min((segment - 1) * pointsPerSegment, points() - 1); }
    // A snake that looks down has its body above the head, one that looks up has it below.
    Vec2 at(int segment) const { return head + Vec2{0, pointOf(segment) * kPointGap * (direction == kDown ? 1 : -1)}; }

    int direction = kDown, count = 1, pointsPerSegment = 0;
    double length = 0;
    Vec2 head;
};

// Lets a snake sway. The movement of the head to the left and right is recorded as a row of points. Each segment
// follows an older point of it, so the movement runs down the body like a wave.
class Swaying {
public:
    // The damping is a divisor in `step`, so 0 or less is replaced by 1.
    Swaying(const Shape& shape, double damping)
        : shape_(shape), damping_(damping > 0 ? damping : 1), points_(size_t(shape.points()), {0, 0}) {}

    // Call this for each segment from the second on.
    void add(Ref<Node> segment) { segments_.push_back(std::move(segment)); }

    // A segment's number follows from its place in the list, so segments must be added in order.
    // The number also multiplies the sideways movement, so that the swing widens towards the tail.
    // The y stays as addSegment has set it.
    void step() {
        recordHead();
        int number = 2;
        for (const Ref<Node>& segment : segments_) {
            const Point& point = points_[size_t(shape_.pointOf(number))];
            segment->setRotation(shape_.direction + point.angle);
            segment->setX(shape_.head.x + point.sideways * number / damping_);
            ++number;
        }
    }

private:
    struct Point {
        double sideways, angle;
    };

    void recordHead() {
        angle_ += turnDirection_ * kTurnPerStep;
        if (std::abs(angle_) == turnLimit_) {
            turnDirection_ = -turnDirection_;
            turnLimit_ = kMaxTurn;
        }
        // Three points of 2 units let the wave run 6 units down the body in each step of 0.025
        // seconds, about 240 units a second. Adding at the front and dropping at the back keeps
        // the row's length, on which pointOf relies.
        for (int i = 0; i < kPointsPerStep; ++i) {
            sideways_ += std::cos((shape_.direction + angle_) * kPi / 180);
            points_.push_front({sideways_, double(angle_)});
            points_.pop_back();
        }
    }

    Shape shape_;
    double damping_, sideways_ = 0;
    int angle_ = 0, turnDirection_ = 1, turnLimit_ = kFirstTurn;
    std::deque<Point> points_;
    std::vector<Ref<Node>> segments_;
};

void alternateClips(Node* segment) {
    auto* skeleton = dynamic_cast<Skeleton*>(segment);
    if (!skeleton) return;
    skeleton->every(kClipSeconds, [skeleton](double) {
        skeleton->play(skeleton->currentClip() == "animation0" ? "animation1" : "animation0", true);
    });
}

// The head turns to 10, 0, -10 and back to 0 degrees relative to its direction. The four turns
// must add up to zero, or the head would drift further with each round.
Ref<Action> wobble() {
    auto turn = [](double by) { return Act::rotateBy(kWobbleSeconds, by); };
    return Act::forever(Act::sequence({turn(kWobble), turn(-kWobble), turn(-kWobble), turn(kWobble)}));
}

Node* addSegment(const SkinClient& skin, const AM::SnakePara& para, const Shape& shape, int number) {
    // Uses the id of the row, not para.skinID: for an unknown id getSkinImg would fall back to
    // skin 1, while the preview shows the default skin.
    Ref<Node> segment = AM::skinSegment(skin.id, number, number == shape.count);
    segment->setPosition(shape.at(number));
    segment->setRotation(shape.direction);
    segment->setScale(para.scale * skin.scale * (number == 1 ? para.headScale : 1));
    if (auto* picture = dynamic_cast<Image*>(segment.get()); picture && para.scale > kHighResolutionScale)
        picture->setResolutionScale(segment->scaleX());
    // With 8 segments the head gets order 106, the second segment 104 and the last 92. The pendant
    // then goes to 105, behind the head and in front of the body.
    para.parent->addChild(segment, kFrontOrder + shape.count - 2 * number);
    if (para.swingStateLoop && !para.stop) alternateClips(segment);
    return segment;
}

// The holder is added even for pendant 0, so that showPendant can fill it later. It must be in the
// parent before that call, which looks it up there. The direction is passed on because showPendant
// would otherwise use that of the player's own skin.
void addPendant(const AM::SnakePara& para, const Shape& shape, int order) {
    auto holder = make<Node>();
    holder->setName(kHolderName);
    holder->setPosition(shape.head);
    holder->setScale(para.scale * kHolderScale * para.pendantScale);
    para.parent->addChild(holder, order);
    AM::showPendant(para.parent, para.pendantID, shape.direction);
}

Ref<Node> pendantPart(const std::string& art, bool isPicture) {
    if (isPicture) return make<Image>("fight_pendant_" + art + ".png");
    Ref<Skeleton> skeleton = Skeleton::create("spine/fight/pendant/pendant_" + art);
    if (skeleton) skeleton->play("animation0", true);
    return skeleton;
}

const SkinClient* skinOrFirst(int64_t id) {
    const SkinClient* row = GD::skinClient[id];
    return row ? row : GD::skinClient[1];
}
}  // namespace

namespace FightTool {
// With bodyStart 2, bodyEnd 4 and count 5, segments 1 to 7 get the pictures 1, 2, 3, 4, 2, 3, 4,
// and the last segment gets 5. Numbers below bodyStart are returned first, so here a snake of a
// single segment still shows its head.
int getSkinBody(int64_t id, int index, bool bEnd) {
    const SkinClient* skin = skinOrFirst(id);
    if (!skin || index < skin->bodyStart) return index;
    if (bEnd && skin->count > skin->bodyEnd) return skin->count;
    if (skin->bodyEnd <= skin->bodyStart) return skin->bodyStart;
    return (index - skin->bodyStart) % (skin->bodyEnd - skin->bodyStart + 1) + skin->bodyStart;
}

std::string getSkinImg(int64_t id, int index, bool bEnd) {
    const SkinClient* skin = skinOrFirst(id);
    if (!skin) return {};
    // Takes the skin's number from the row that was found, so an unknown id leads to the files of
    // skin 1.
    const std::string part = std::to_string(skin->skinID) + "_" + std::to_string(getSkinBody(id, index, bEnd));
    if (index == 1 ? skin->spineHead : skin->spineBody) return "spine/fight/snake/skin_" + part;
    return "fight_skin_" + part + ".png";
}
}  // namespace FightTool

namespace AM {
void hangPendant(Node* head, int64_t pendantID) {
    auto holder = make<Node>();
    holder->setName(kHolderName);
    holder->setPosition({head->width() / 2, head->height() / 2});
    // showPendant turns the parts for a snake that looks down. The head's own picture looks to the
    // right, so the holder turns them back by 90 degrees, and they then follow the head's rotation
    // as its children.
    holder->setRotation(-kDown);
    head->addChild(holder, -1);
    showPendant(head, pendantID, kDown);
}

const SkinClient* skinOrDefault(int64_t skinID) {
    const SkinClient* skin = GD::skinClient[skinID];
    return skin ? skin : GD::skinClient[GD::setting["skinDefault"].integer(1)];
}

Vec2 centredHeadOffset(int64_t skinID, double scale) {
    constexpr double kHeadDistance = 62;
    const SkinClient* skin = skinOrDefault(skinID);
    return {0, skin && directionOf(*skin) == kUp ? kHeadDistance * scale : -kHeadDistance * scale};
}

int directionOf(const SkinClient& skin) { return skin.skinType == 1 ? kDown : kUp; }
double headRotation(const SkinClient& skin, double heading) {
    constexpr double kMaxLean = 25;  // degrees, as in a match
    // A heading of 0 gives 115 for a skin that looks down and 295 for one that looks up; 180 gives
    // 65 and 245. Straight up or down adds no lean.
    return directionOf(skin) + kMaxLean * std::cos(heading * kPi / 180);
}

Ref<Node> skinSegment(int64_t skinID, int index, bool isEnd) {
    const std::string art = FightTool::getSkinImg(skinID, index, isEnd);
    if (art.ends_with(".png")) return make<Image>(art);
    Ref<Skeleton> skeleton = art.empty() ? nullptr : Skeleton::create(art);
    // Callers place and scale the node without a check, so a failed load must still give them one.
    if (!skeleton) return make<Node>();
    skeleton->play("animation0", true);
    return skeleton;
}

Preview showSnake(const SnakePara& para) {
    if (!para.parent) return Preview::none;
    para.parent->removeChildren();
    para.parent->stopActions();
    const SkinClient* skin = skinOrDefault(para.skinID);
    if (!skin) return Preview::none;

    const Shape shape(*skin, para);
    Swaying sway(shape, skin->swingOffset);
    Node* head = addSegment(*skin, para, shape, 1);
    for (int i = 2; i <= shape.count; ++i) sway.add(addSegment(*skin, para, shape, i));
    addPendant(para, shape, head->order() - 1);
    if (para.stop) return Preview::still;

    if (skin->headSwing) head->run(wobble());
    if (skin->bodyStill) return Preview::animated;
    // 48 steps record 144 points. A body of 240 units has 122, so it is in full sway down to the
    // tail.
    for (int i = 0; i < kInitialSteps; ++i) sway.step();
    // The timer needs its own copy, since the local `sway` ends with this call. The copy refers to
    // the same segments, and it is mutable because each step changes its angle and points.
    head->every(kStepSeconds, [sway](double) mutable { sway.step(); });
    return Preview::animated;
}

void showFace(Node* parent, int64_t skinID, double size) {
    if (!parent) return;
    parent->removeChildren();
    parent->stopActions();
    const std::string id = std::to_string(skinID);
    auto* face =
        parent->add<Image>((Pictures::isDeclared("skin_face_" + id) ? "skin_face_" : "skin_head_") + id + ".png");
    face->setSize({size, size});
    face->setPosition({parent->width() / 2, parent->height() / 2});
}

void showPendant(Node* parent, int64_t pendantID, std::optional<int> dir) {
    Node* holder = parent ? parent->child(kHolderName) : nullptr;
    if (!holder || shell().platform() == Platform::windows) return;
    // The old pendant goes first, so an id of 0 only has to return. An unknown id gets the default
    // pendant instead.
    holder->removeChildren();
    if (pendantID <= 0) return;
    const PlainRow* pendant = GD::pendantClient[pendantID];
    if (!pendant) pendant = GD::pendantClient[GD::setting["pendantDefault"].integer()];
    Node* layout = pendant ? addAction(holder, Vec2{}, "common/pendant.csb", {.loop = true}) : nullptr;
    auto manager = getNode(layout, "Manager");
    if (!manager) return;
    layout->setScale(kPendantScale);
    const SkinClient* ownSkin = skinOrDefault(PD::user.skinID);
    if (dir.value_or(ownSkin ? directionOf(*ownSkin) : kDown) == kUp)
        manager->setScale(manager->scaleX(), -manager->scaleY());

    const auto parts = splitStr((*pendant)["nodeSort"].text()), kinds = splitStr((*pendant)["imgSort"].text());
    constexpr const char* kSlots[] = {"No1/No2", "No1/No2/No3", "No1/No2/No3/No4", "No1/No2/No3/No4/No/No5"};
    // Entry i of both lists fills slot i, and the shortest list sets the end. With imgID 7,
    // nodeSort "1,2" and imgSort "1,0", the picture fight_pendant_7_1.png goes to No1/No2 and the
    // animation pendant_7_2 to No1/No2/No3.
    for (size_t i = 0; i < std::min({parts.size(), kinds.size(), std::size(kSlots)}); ++i) {
        Ref<Node> part = pendantPart((*pendant)["imgID"].text() + "_" + parts[i], kinds[i] == "1");
        auto slot = manager->find(kSlots[i]);
        if (!part || !slot) continue;
        part->setRotation(kDown);
        slot->addChild(part);
    }
}

Node* showProgressSnake(const ProgressSnakePara& para) {
    para.parent->removeChildren();
    auto pointAt = [&para](double x) { return Vec2{x, para.line(x)}; };
    Vec2 position = pointAt(para.from);
    double length = 0;
    for (int i = 0; position.x < para.to; ++i) {
        // The first bead has a radius of 13. After 400 units at scale 1 it is 13 + 0.62 * 20 =
        // 25.4, and from about 585 units on it stays at 28. Dividing by bodyScale keeps these
        // proportions at other scales.
        const double radius =
            std::min(kMaxBeadRadius, kMinBeadRadius + kBeadGrowth * std::sqrt(length / para.bodyScale));
        const double gap = radius * kBeadGap * para.bodyScale;
        auto* bead = para.parent->add<Image>(i % 2 ? "snake/bead-green" : "snake/bead-yellow");
        bead->setPosition(position);
        bead->setScale(radius / kMaxBeadRadius * para.bodyScale);
        length += gap;
        Vec2 next = position;
        while (getLineSize(position, next) < gap) next = pointAt(next.x + 1);
        position = next;
    }
    auto* head = para.parent->add<Image>("kit/face");
    head->setPosition(pointAt(para.to));
    head->setScale(para.headScale);
    auto nod = [](double by) { return Act::ease(Ease::sineInOut, Act::moveBy(kNodSeconds, {0, by})); };
    head->run(Act::forever(Act::sequence({nod(kNod), nod(-kNod)})));
    return head;
}
}  // namespace AM
