/*
 * Finds a level's measures in table rows, formats lengths, and lets a snake wander in an area.
 * showCircleSnake() finds or adds a CircleSnake on the parent, whose show() takes over skin,
 * length, area and speed and starts one timer. At each tick the head appends points to a track of
 * its past positions, and each segment is placed a fixed number of points behind the one before
 * it, so the body follows the head's path. Segments can be placed only once start() has given the
 * track its first point.
 */
#include "src/parts/snakes/Soul.h"

#include <deque>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/scene/Node.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kRatioUnit = 10000;  // scales in the tables are multiplied by this

// Returns the last row whose `key` is at most `value`, or else the first row. The table must be in ascending order.
const PlainRow* rowFor(const Table<PlainRow>& table, const char* key, int value) {
    const PlainRow* result = nullptr;
    for (const PlainRow& row : table.rows()) {
        // The first row is taken whatever its key. With keys 1, 10 and 20, the value 15 gives the
        // row of 10; an empty table gives null.
        if (result && row[key].number() > value) break;
        result = &row;
    }
    return result;
}

// --- The wandering snake

class CircleSnake : public Node {
public:
    static constexpr const char* kName = "show_Circle_Snake";

    CircleSnake() { setName(kName); }

    void show(const AM::CirclePara& para) {
        const SkinClient* skin = AM::skinOrDefault(para.skinID);
        if (!skin) return;
        area_ = para.contentSize;
        speed_ = para.speed;
        targetCount_ = size_t(std::max(0, para.len * skin->nodeCount));
        // Must be read before changeSkin() sets skin_, which is 0 until a first skin is found. A
        // second start() would add another timer and speed the snake up.
        const bool isNew = !skin_;
        if (skin_ != skin->id) changeSkin(*skin);
        for (size_t i = 0; i < segments_.size(); ++i) segments_[i]->setScale(scaleOf(i));
        if (isNew) start(*skin);
    }

    void draw(Canvas& canvas) override {  // draws a white rim around the whole snake
        if (!rim_) return;
        for (size_t i = 0; i < segments_.size(); ++i) {
            if (!segments_[i]->visible()) continue;
            // The rim is equally wide at every scale: scale 1 gives a radius of 39 + 6 = 45.
            const double radius = kRadius * scaleOf(i) + kRimWidth;
            const Vec2 at = segments_[i]->position();
            canvas.drawPicture(*rim_, {at.x - radius, at.y - radius, 2 * radius, 2 * radius});
        }
    }

private:
    static constexpr double kTickSeconds = 0.02, kStep = 2, kTurn = 5;
    static constexpr int kFrontOrder = 100000, kWallPauseTicks = 20;
    static constexpr size_t kMaxUnusedPoints = 200;
    static constexpr double kMargin = 200, kMinArea = 200;
    // Scales relative to the body; sizes in points.
    static constexpr double kHeadScale = 1.6, kTailEndScale = 0.45, kRadius = 39, kRimWidth = 6;
    static constexpr size_t kTailSegments = 8;  // number of segments that get thinner towards the end

    struct Point {
        Vec2 at;
        double heading;
    };

    void start(const SkinClient& skin) {
        heading_ = target_ = Random::between(0, 360);
        gap_ = size_t(std::max(0.0, skin.bodyGap / kStep));
        track_ = {{position(), heading_}};
        every(kTickSeconds, [this](double) { tick(); });
    }

    void changeSkin(const SkinClient& skin) {
        skin_ = skin.id;
        scale_ = skin.scale;
        for (size_t i = 0; i < segments_.size(); ++i) {
            Ref<Node> old = segments_[i];
            segments_[i] = makeSegment(int(i) + 1);
            place(i);
            segments_[i]->setVisible(old->visible());
            old->remove();
        }
    }

    // The head is larger than the body, and the last segments get smaller.
    double scaleOf(size_t segment) const {
        if (segment == 0) return scale_ * kHeadScale;
        // With 20 segments at scale 1, the last 8 get thinner: segment 19 has 0.45, segment 15 has
        // 0.45 + 0.55 * 4 / 8 = 0.725, and segment 11 still has 1. If the target is 0 or 1,
        // tailLength is 0 and the division is not reached.
        const size_t tailLength = std::min(kTailSegments, targetCount_ / 2),
                     distanceFromEnd = targetCount_ > segment ? targetCount_ - segment - 1 : 0;
        return distanceFromEnd >= tailLength
                   ? scale_
                   : scale_ * (kTailEndScale + (1 - kTailEndScale) * double(distanceFromEnd) / double(tailLength));
    }

    Ref<Node> makeSegment(int number) {
        Ref<Node> segment = AM::skinSegment(skin_, number);
        // Numbers start at 1 for the head, which circleSnakeHead() asks for. Lower numbers get a
        // higher order, so the head lies in front.
        segment->setTag(number);
        segment->setScale(scaleOf(size_t(number) - 1));
        addChild(segment, kFrontOrder - number);
        return segment;
    }

    // Segments are placed after the head has moved, and the track is trimmed after that. One
    // segment is added per tick, so 100 segments take 2 seconds to grow.
    void tick() {
        turn();
        move();
        for (size_t i = 0; i < segments_.size(); ++i) {
            place(i);
            segments_[i]->setVisible(true);
        }
        avoidWall(track_.back().at);
        trimTrack();
        if (segments_.size() >= targetCount_) return;
        segments_.push_back(makeSegment(int(segments_.size()) + 1));
        segments_.back()->setVisible(false);  // until the next tick places it
    }

    void turn() {
        double remaining = AM::getRAngle(target_ - heading_);
        // Takes the shorter way round: 270 becomes -90, so the heading goes down by 5 per tick.
        // When less than 5 remains, it takes the target itself instead of swinging around it.
        if (remaining > 180) remaining -= 360;
        heading_ = std::abs(remaining) < kTurn ? target_ : AM::getRAngle(heading_ + (remaining > 0 ? kTurn : -kTurn));
    }
    void move() {
        const Vec2 from = track_.back().at;
        // Speed 6 adds three points, at 2, 4 and 6 from the old head. The spacing must stay kStep,
        // because gap_ counts points.
        for (int i = 1; i <= int(speed_ / kStep); ++i)
            track_.push_back({AM::getPointMove(from, heading_, kStep * i), heading_});
    }
    size_t pointOf(size_t segment) const {
        // Counts back from the newest point, so trimming the old end moves no segment. With a gap
        // of 10, segment 3 is 30 points back; until the track is that long, it waits at the oldest
        // point.
        const size_t distance = segment * gap_, newest = track_.size() - 1;
        return newest > distance ? newest - distance : 0;
    }
    void place(size_t segment) {
        const Point& point = track_[pointOf(segment)];
        segments_[segment]->setPosition(point.at);
        const SkinClient* skin = segment == 0 ? AM::skinOrDefault(skin_) : nullptr;
        segments_[segment]->setRotation(skin ? AM::headRotation(*skin, point.heading) : point.heading);
    }

    // Near a wall, the snake turns back. It then ignores walls for a moment, until the turn is done.
    void avoidWall(Vec2 head) {
        if (pauseTicks_ > 0) {
            --pauseTicks_;
            return;
        }
        const double right = std::max(area_.width - kMargin, kMinArea) / 2,
                     top = std::max(area_.height - kMargin, kMinArea) / 2;
        if (std::abs(head.x) < right && std::abs(head.y) < top) return;
        pauseTicks_ = kWallPauseTicks;
        // Each quadrant has its own range of 70 degrees: if x and y are both positive, the new
        // target lies between 100 and 170.
        int inwards = head.y < 0 ? 190 : 100;
        if (head.x < 0) inwards = head.y < 0 ? 280 : 10;
        target_ = Random::between(inwards, inwards + 70);
    }

    void trimTrack() {
        const size_t tail = segments_.empty() ? 0 : pointOf(segments_.size() - 1);
        // Old points go in batches, not at every tick. The last segment's own point is kept, so
        // the track never becomes empty.
        if (tail > kMaxUnusedPoints) track_.erase(track_.begin(), track_.begin() + long(tail));
    }

    std::vector<Ref<Node>> segments_;  // from the head on
    std::deque<Point> track_;          // past positions of the head, the oldest first
    int64_t skin_ = 0;
    FrameRef rim_ = Pictures::find("soul/rim");
    Size area_;
    size_t targetCount_ = 0, gap_ = 0;  // gap: number of track points between two segments
    double speed_ = 0, scale_ = 1, heading_ = 0, target_ = 0;
    int pauseTicks_ = 0;
};
}  // namespace

namespace AM {
std::string getSoulSnakeShowLen(double length, LengthUnit unit) {
    static constexpr const char* kCodes[] = {"M", "WM", "YM", "GS", "GN", "LM", "OI"};
    auto unitName = [unit](int index) {
        return unit == LengthUnit::codes ? kCodes[index] : LG::soulSnakeData::length[index];
    };
    struct Step {
        double below, unitSize;
        int unit;
    };
    constexpr Step kSteps[] = {{1e5, 1e2, 0}, {1e9, 1e5, 6}, {1e13, 1e9, 3}, {HUGE_VAL, 1e13, 4}};
    // Smaller lengths are shown undivided. Above that, the first fitting step decides: 250000 is
    // below 1e9, so it becomes 2.5 with unit 6. Only infinity and NaN fit no step and give an
    // empty text.
    if (length < 100) return Json(length).text() + unitName(5);
    for (const Step& step : kSteps) {
        if (length < step.below) return formatTwoPoint(length / step.unitSize) + unitName(step.unit);
    }
    return {};
}

int getSoulSnakeNodesBylv(int lv) {
    int nodes = 0, from = 2;
    const std::vector<PlainRow>& rows = GD::soulSnakeChange.rows();
    for (const PlainRow& row : rows) {
        if (row["level"].integer() == 1) {
            nodes = int(row["nodeChange"].integer());
            break;
        }
    }
    // In each range of levels, the snake gets one more node every few levels.
    for (size_t i = 0; i < rows.size() && from <= lv; ++i) {
        if (rows[i]["level"].integer() <= 1) continue;
        const int next = i + 1 < rows.size() ? int(rows[i + 1]["level"].integer()) : lv + 1;
        // Counts the levels reached within this range. With 10 nodes at level 1, one more every 2
        // levels from 2 and every 5 from 12, level 20 has 10 + 10 / 2 + 9 / 5 = 16; each range
        // drops its remainder.
        const int levels = std::min(next, lv + 1) - from;
        nodes += levels / std::max(1, int(rows[i]["nodeChange"].integer()));
        from = next;
    }
    return nodes;
}

SoulScale getSoulSnakeScale(int lv) {
    const PlainRow* row = rowFor(GD::soulSnakeScale, "count", lv);
    if (!row) return {};
    return {(*row)["scale"].number(kRatioUnit) / kRatioUnit, (*row)["snakeScale"].number(kRatioUnit) / kRatioUnit};
}

double getSoulSnakeMoveSpeed(int lv) {
    const PlainRow* row = rowFor(GD::soulSnakeChange, "level", lv);
    return row ? (*row)["nodeShowSpeed"].number() : 0;
}

void showCircleSnake(const CirclePara& para) {
    Node* parent = para.parent;
    if (!parent) return;
    auto snake = parent->child<CircleSnake>(CircleSnake::kName);
    if (!snake) {
        snake = parent->add<CircleSnake>();
        // Only a new snake is positioned; `pos` does not move one that wanders already.
        snake->setPosition(para.pos.value_or(Vec2{parent->width() / 2, parent->height() / 2}));
    }
    snake->show(para);
}

Node* circleSnakeHead(CheckedPtr<Node> parent) {
    const auto snake = parent->child<CircleSnake>(CircleSnake::kName);
    return snake ? snake->child(1).get() : nullptr;
}
}  // namespace AM
