#include "src/parts/snakes/SnakeLine.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/snakes/Snake.h"

namespace {
constexpr double kGap = 0.95;                            // between segments, in radii
constexpr double kSegmentRadius = 38, kHeadRadius = 40;  // as their pictures have them
constexpr double kUpright = 90;                          // a head's picture looks to the right
constexpr double kSlimmest = 0.5;
constexpr double kGulp = 1.14, kGulpSeconds = 0.18;
constexpr double kAhead = 2;  // points along the line that tell its direction
constexpr double kCrawlSeconds = 0.9, kNodSeconds = 1.4, kNod = 6;
constexpr double kEndRoom = 0.5;  // no segment lies nearer to the end; in radii

// Of a large head, where the skin has a face of that size; it looks to the right, as all segments do.
Ref<Node> largeFace(int64_t skinID) {
    const std::string name = "skin_face_" + std::to_string(skinID);
    if (!Pictures::declared(name)) return nullptr;
    auto head = make<Node>();
    head->setSize({3 * kHeadRadius, 3 * kHeadRadius});
    Image* face = head->add<Image>(name + ".png");
    face->setPosition({head->width() / 2, head->height() / 2});
    face->setRotation(-kUpright);
    face->setScale(head->width() / face->width());
    return head;
}
}  // namespace

SnakeLine::SnakeLine(const SnakeShape& shape, std::vector<Vec2> line) : shape_(shape), line_(std::move(line)) {
    setAnchor({0, 0});
    for (size_t i = 1; i < line_.size(); ++i) length_ += (line_[i] - line_[i - 1]).length();
    const int count = std::max(1, int(std::ceil(length_ / (shape.radius * kGap))));
    for (int i = 0; i <= count; ++i) {
        Ref<Node> segment = i == 0 ? largeFace(shape.skinID) : nullptr;
        if (!segment) segment = AM::skinSegment(shape.skinID, i + 1, i == count);
        addChild(segment, -i);
        if (i > 0) body_.push_back(segment);
        else head_ = segment;
    }
    const SkinClient* skin = AM::skinOrDefault(shape.skinID);
    const bool large = Pictures::declared("skin_face_" + std::to_string(shape.skinID));
    head_->setRotation(
        large || !skin ? kUpright : AM::directionOf(*skin));  // some look ahead with their chin, some with their brow
    head_->setScale(shape.headRadius / kHeadRadius);
    moveHeadTo(0);
}

Vec2 SnakeLine::at(double distance) const {
    if (line_.empty()) return {};
    for (size_t i = 1; i < line_.size(); ++i) {
        const Vec2 way = line_[i] - line_[i - 1];
        const double step = way.length();
        if (distance <= step && step > 0) return line_[i - 1] + way * (std::max(0.0, distance) / step);
        distance -= step;
    }
    return line_.back();
}

void SnakeLine::put(Node* segment, double distance, double radius) const {
    const Vec2 here = at(distance), way = at(distance + kAhead) - at(distance - kAhead);
    segment->setPosition(here);
    segment->setRotation(-std::atan2(way.y, way.x) * 180 / kPi);
    segment->setScale(radius / kSegmentRadius);
}

void SnakeLine::moveHeadTo(double distance) {
    headDistance_ = std::clamp(distance, 0.0, length_);
    head_->setPosition(at(headDistance_));
    for (size_t i = 0; i < body_.size(); ++i) {
        const bool end = i + 1 == body_.size();
        const double there = end ? 0 : headDistance_ - double(i + 1) * shape_.radius * kGap;
        body_[i]->setVisible(end || there > shape_.radius * kEndRoom);
        if (!body_[i]->visible()) continue;
        const double grown = shape_.taperLength > 0 ? std::min(1.0, there / shape_.taperLength) : 1;
        put(body_[i], there, shape_.radius * (kSlimmest + (1 - kSlimmest) * grown));
    }
}

void SnakeLine::crawl(double to, double seconds, std::function<void(double at)> moved) {
    stopActions();
    run(Act::ease(Ease::out2, Act::change(seconds, headDistance_, std::clamp(to, 0.0, length_), [=, this](double at) {
                      moveHeadTo(at);
                      if (moved) moved(at);
                  })));
}

void SnakeLine::gulp() {
    const double size = shape_.headRadius / kHeadRadius;
    head_->stopActions();
    head_->setScale(size * kGulp);
    head_->run(Act::scaleTo(kGulpSeconds, size));
}

SnakeLine* showSnakeAt(Node* seat, const SnakeShape& shape, std::vector<Vec2> line) {
    if (!seat) return nullptr;
    seat->removeChildren();
    Node* place = seat->add<Node>();
    place->setAnchor({0, 0});
    auto* snake = place->add<SnakeLine>(shape, std::move(line));
    snake->crawl(snake->length(), kCrawlSeconds);
    auto nod = [](double by) { return Act::ease(Ease::sineInOut, Act::moveBy(kNodSeconds, {0, by})); };
    place->run(Act::forever(Act::sequence({nod(kNod), nod(-kNod)})));
    return snake;
}

SnakeLine* showSnakeAt(Node* seat, int64_t skinID, double size, bool still) {
    // Two rings on top of each other, from the tail on: it sticks out at the right. Then up to the head.
    std::vector<Vec2> line{{112, 86}, {110, 58}};
    constexpr struct { double high, across, up; } kRings[] = {{24, 84, 24}, {56, 54, 17}};
    for (const auto& ring : kRings) {
        for (int angle = 20; angle < 380; angle += 20) {
            const double a = angle * kPi / 180;
            line.push_back({ring.across * std::cos(a), ring.high + ring.up * std::sin(a)});
        }
    }
    line.insert(line.end(), {{32, 74}, {12, 92}, {0, 140}});
    for (Vec2& point : line) point = point * size;
    const SnakeShape shape{.skinID = skinID, .radius = 26 * size, .headRadius = 64 * size, .taperLength = 160 * size};
    if (!still || !seat) return showSnakeAt(seat, shape, line);
    seat->removeChildren();
    auto* snake = seat->add<SnakeLine>(shape, line);
    snake->moveHeadTo(snake->length());
    return snake;
}
