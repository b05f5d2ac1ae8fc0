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
constexpr double kRatioUnit = 10000;  // scales stand in ten thousandths

// The last row whose key is at most `value`, else the first. Tables are in ascending order.
const PlainRow* bandOf(const Table<PlainRow>& table, const char* key, int value) {
    const PlainRow* band = nullptr;
    for (const PlainRow& row : table.rows()) {
        if (band && row[key].number() > value) break;
        band = &row;
    }
    return band;
}

// --- The snake that wanders

class CircleSnake : public Node {
public:
    static constexpr const char* kName = "show_Circle_Snake";

    CircleSnake() { setName(kName); }

    void show(const AM::CirclePara& para) {
        const SkinClient* skin = AM::skinOrDefault(para.skinID);
        if (!skin) return;
        area_ = para.contentSize;
        speed_ = para.speed;
        wanted_ = size_t(std::max(0, para.len * skin->nodeCount));
        const bool first = !skin_;
        if (skin_ != skin->id) changeSkin(*skin);
        for (size_t i = 0; i < segments_.size(); ++i) segments_[i]->setScale(scaleOf(i));
        if (first) start(*skin);
    }

    void draw(Canvas& canvas) override {  // a white rim around all of it
        if (!rim_) return;
        for (size_t i = 0; i < segments_.size(); ++i) {
            if (!segments_[i]->visible()) continue;
            const double radius = kRadius * scaleOf(i) + kRim;
            const Vec2 at = segments_[i]->position();
            canvas.picture(*rim_, {at.x - radius, at.y - radius, 2 * radius, 2 * radius});
        }
    }

private:
    static constexpr double kTickSeconds = 0.02, kStep = 2, kTurn = 5;
    static constexpr int kFrontOrder = 100000, kWallRest = 20;
    static constexpr size_t kLongTrack = 200;
    static constexpr double kMargin = 200, kLeastArea = 200;
    static constexpr double kHead = 1.6, kEnd = 0.45, kRadius = 39, kRim = 6;  // times a segment's size; points
    static constexpr size_t kTail = 8;                                         // segments that grow slimmer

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

    // The head is wider than the body, and the body ends in a tail.
    double scaleOf(size_t segment) const {
        if (segment == 0) return scale_ * kHead;
        const size_t slim = std::min(kTail, wanted_ / 2), behind = wanted_ > segment ? wanted_ - segment - 1 : 0;
        return behind >= slim ? scale_ : scale_ * (kEnd + (1 - kEnd) * double(behind) / double(slim));
    }

    Ref<Node> makeSegment(int number) {
        Ref<Node> segment = AM::skinSegment(skin_, number);
        segment->setTag(number);
        segment->setScale(scaleOf(size_t(number) - 1));
        addChild(segment, kFrontOrder - number);
        return segment;
    }

    void tick() {
        turn();
        move();
        for (size_t i = 0; i < segments_.size(); ++i) {
            place(i);
            segments_[i]->setVisible(true);
        }
        avoidWall(track_.back().at);
        forgetTail();
        if (segments_.size() >= wanted_) return;
        segments_.push_back(makeSegment(int(segments_.size()) + 1));
        segments_.back()->setVisible(false);  // until the next tick places it
    }

    void turn() {
        double left = AM::getRAngle(target_ - heading_);
        if (left > 180) left -= 360;
        heading_ = std::abs(left) < kTurn ? target_ : AM::getRAngle(heading_ + (left > 0 ? kTurn : -kTurn));
    }
    void move() {
        const Vec2 from = track_.back().at;
        for (int i = 1; i <= int(speed_ / kStep); ++i)
            track_.push_back({AM::getPointMove(from, heading_, kStep * i), heading_});
    }
    size_t pointOf(size_t segment) const {
        const size_t behind = segment * gap_, newest = track_.size() - 1;
        return newest > behind ? newest - behind : 0;
    }
    void place(size_t segment) {
        const Point& point = track_[pointOf(segment)];
        segments_[segment]->setPosition(point.at);
        const SkinClient* skin = segment == 0 ? AM::skinOrDefault(skin_) : nullptr;
        segments_[segment]->setRotation(skin ? AM::headRotation(*skin, point.heading) : point.heading);
    }

    // Near an edge it turns back inwards, and then looks at no edge for a moment.
    void avoidWall(Vec2 head) {
        if (rest_ > 0) {
            --rest_;
            return;
        }
        const double right = std::max(area_.width - kMargin, kLeastArea) / 2,
                     top = std::max(area_.height - kMargin, kLeastArea) / 2;
        if (std::abs(head.x) < right && std::abs(head.y) < top) return;
        rest_ = kWallRest;
        const int inwards = head.x < 0 ? (head.y < 0 ? 280 : 10) : (head.y < 0 ? 190 : 100);
        target_ = Random::between(inwards, inwards + 70);
    }

    void forgetTail() {
        const size_t tail = segments_.empty() ? 0 : pointOf(segments_.size() - 1);
        if (tail > kLongTrack) track_.erase(track_.begin(), track_.begin() + long(tail));
    }

    std::vector<Ref<Node>> segments_;  // head first
    std::deque<Point> track_;          // oldest first, in the container's points
    int64_t skin_ = 0;
    FrameRef rim_ = Pictures::find("soul/rim");
    Size area_;
    size_t wanted_ = 0, gap_ = 0;  // gap: points of the track between two segments
    double speed_ = 0, scale_ = 1, heading_ = 0, target_ = 0;
    int rest_ = 0;
};
}  // namespace

namespace AM {
std::string getSoulSnakeShowLen(double length, LengthUnit unit) {
    static constexpr const char* kCodes[] = {"M", "WM", "YM", "GS", "GN", "LM", "OI"};
    auto unitName = [unit](int index) {
        return unit == LengthUnit::codes ? kCodes[index] : LG::soulSnakeData::length[index];
    };
    struct Step {
        double below, one;
        int unit;
    };
    constexpr Step kSteps[] = {{1e5, 1e2, 0}, {1e9, 1e5, 6}, {1e13, 1e9, 3}, {HUGE_VAL, 1e13, 4}};
    if (length < 100) return Json(length).text() + unitName(5);
    for (const Step& step : kSteps) {
        if (length < step.below) return formatTwoPoint(length / step.one) + unitName(step.unit);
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
    // Each band of levels adds a node every so many of its own levels.
    for (size_t i = 0; i < rows.size() && from <= lv; ++i) {
        if (rows[i]["level"].integer() <= 1) continue;
        const int next = i + 1 < rows.size() ? int(rows[i + 1]["level"].integer()) : lv + 1;
        const int levels = std::min(next, lv + 1) - from;
        nodes += levels / std::max(1, int(rows[i]["nodeChange"].integer()));
        from = next;
    }
    return nodes;
}

SoulScale getSoulSnakeScale(int lv) {
    const PlainRow* band = bandOf(GD::soulSnakeScale, "count", lv);
    if (!band) return {};
    return {(*band)["scale"].number(kRatioUnit) / kRatioUnit, (*band)["snakeScale"].number(kRatioUnit) / kRatioUnit};
}

double getSoulSnakeMoveSpeed(int lv) {
    const PlainRow* band = bandOf(GD::soulSnakeChange, "level", lv);
    return band ? (*band)["nodeShowSpeed"].number() : 0;
}

void showCircleSnake(const CirclePara& para) {
    Node* parent = para.parent;
    if (!parent) return;
    auto snake = parent->child<CircleSnake>(CircleSnake::kName);
    if (!snake) {
        snake = parent->add<CircleSnake>();
        snake->setPosition(para.pos.value_or(Vec2{parent->width() / 2, parent->height() / 2}));
    }
    snake->show(para);
}

Node* circleSnakeHead(Node* parent) {
    const auto snake = parent->child<CircleSnake>(CircleSnake::kName);
    return snake ? snake->child(1).get() : nullptr;
}
}  // namespace AM
