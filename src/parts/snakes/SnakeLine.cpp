/*
 * Draws a snake along a line of points, controlled by one number: how far its head is from the
 * line's start. The constructor measures the line and makes enough segments to cover it.
 * moveHeadTo places them all, and crawl calls it for each step of an animation. The tail's end
 * stays at the start, and segments that the head hasn't pulled out yet are hidden. The two
 * showSnakeAt functions put such a snake into a host, one of them with a built-in coiled line.
 */
#include "src/parts/snakes/SnakeLine.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/snakes/Snake.h"

namespace {
constexpr double kGap = 0.95;                            // between segments, in radii
constexpr double kSegmentRadius = 38, kHeadRadius = 40;  // in their pictures
constexpr double kUpright = 90;                          // rotation of a head that looks up
constexpr double kTailEndRadius = 0.5;                   // share of the radius at the end of the tail
constexpr double kGulp = 1.14, kGulpSeconds = 0.18;
// Points before and behind a place between which the line's direction is calculated.
constexpr double kDirectionStep = 2;
constexpr double kCrawlSeconds = 0.9, kNodSeconds = 1.4, kNod = 6;
constexpr double kMinTailDistance = 0.5;  // in radii; segments nearer to the tail's end are hidden

// Returns the skin's face as a large head that looks to the right, as all segments do. Null if it has none.
Ref<Node> largeFace(int64_t skinID) {
    const std::string name = "skin_face_" + std::to_string(skinID);
    if (!Pictures::isDeclared(name)) return nullptr;
    auto head = make<Node>();
    // A face takes up two thirds of its picture, as in showFace. Of 3 * 40 = 120 units that is 80,
    // so its radius is kHeadRadius, like that of other heads.
    head->setSize({3 * kHeadRadius, 3 * kHeadRadius});
    Image* face = head->add<Image>(name + ".png");
    face->setPosition({head->width() / 2, head->height() / 2});
    // Cancels the rotation by kUpright that the constructor gives to the head.
    face->setRotation(-kUpright);
    face->setScale(head->width() / face->width());
    return head;
}
}  // namespace

SnakeLine::SnakeLine(const SnakeShape& shape, std::vector<Vec2> line) : shape_(shape), line_(std::move(line)) {
    setAnchor({0, 0});
    for (size_t i = 1; i < line_.size(); ++i) length_ += (line_[i] - line_[i - 1]).length();
    // Rounded up, so that the body covers the whole line: a length of 950 with a radius of 26
    // gives 950 / 24.7 = 38.5, so 39 segments follow the head.
    const int count = std::max(1, int(std::ceil(length_ / (shape.radius * kGap))));
    for (int i = 0; i <= count; ++i) {
        Ref<Node> segment = i == 0 ? largeFace(shape.skinID) : nullptr;
        if (!segment) segment = AM::skinSegment(shape.skinID, i + 1, i == count);
        addChild(segment, -i);
        if (i > 0) body_.push_back(segment);
        else head_ = segment;
    }
    const SkinClient* skin = AM::skinOrDefault(shape.skinID);
    const bool hasLargeFace = Pictures::isDeclared("skin_face_" + std::to_string(shape.skinID));
    // In their pictures, some heads look up, others down.
    head_->setRotation(hasLargeFace || !skin ? kUpright : AM::directionOf(*skin));
    head_->setScale(shape.headRadius / kHeadRadius);
    moveHeadTo(0);
}

Vec2 SnakeLine::at(double distance) const {
    if (line_.empty()) return {};
    for (size_t i = 1; i < line_.size(); ++i) {
        const Vec2 direction = line_[i] - line_[i - 1];
        const double length = direction.length();
        // A distance below 0 gives the first point and one beyond the end the last, so
        // placeSegment may ask past both ends. Parts without length are skipped, as they would
        // cause a division by zero.
        if (distance <= length && length > 0) return line_[i - 1] + direction * (std::max(0.0, distance) / length);
        distance -= length;
    }
    return line_.back();
}

void SnakeLine::placeSegment(Node* segment, double distance, double radius) const {
    const Vec2 position = at(distance), direction = at(distance + kDirectionStep) - at(distance - kDirectionStep);
    segment->setPosition(position);
    // atan2 counts anticlockwise and rotations run clockwise, hence the minus.
    segment->setRotation(-std::atan2(direction.y, direction.x) * 180 / kPi);
    segment->setScale(radius / kSegmentRadius);
}

void SnakeLine::moveHeadTo(double distance) {
    headDistance_ = std::clamp(distance, 0.0, length_);
    head_->setPosition(at(headDistance_));
    for (size_t i = 0; i < body_.size(); ++i) {
        const bool isTail = i + 1 == body_.size();
        // With a radius of 26 and the head at 60, the next segments are at 35.3 and 10.6. The
        // second is hidden, because it is less than 13 from the start, where the tail's end lies.
        const double distance = isTail ? 0 : headDistance_ - double(i + 1) * shape_.radius * kGap;
        body_[i]->setVisible(isTail || distance > shape_.radius * kMinTailDistance);
        if (!body_[i]->visible()) continue;
        // With a taperLength of 160, a segment at 80 gets three quarters of the radius, and from
        // 160 on the full one.
        const double taper = shape_.taperLength > 0 ? std::min(1.0, distance / shape_.taperLength) : 1;
        placeSegment(body_[i], distance, shape_.radius * (kTailEndRadius + (1 - kTailEndRadius) * taper));
    }
}

void SnakeLine::crawl(double to, double seconds, std::function<void(double at)> onStep) {
    // A new crawl replaces the one under way and goes on from where the head is now. A gulp runs
    // on the head itself, so it isn't stopped.
    stopActions();
    run(Act::ease(Ease::out2, Act::change(seconds, headDistance_, std::clamp(to, 0.0, length_), [=, this](double at) {
                      moveHeadTo(at);
                      if (onStep) onStep(at);
                  })));
}

void SnakeLine::gulp() {
    // Calculated from the shape and not from the current scale, so that gulps in quick succession
    // don't add up.
    const double size = shape_.headRadius / kHeadRadius;
    head_->stopActions();
    head_->setScale(size * kGulp);
    head_->run(Act::scaleTo(kGulpSeconds, size));
}

CheckedPtr<SnakeLine> showSnakeAt(Node* host, const SnakeShape& shape, std::vector<Vec2> line) {
    if (!host) return nullptr;
    host->removeChildren();
    // The nod needs a node of its own: crawl stops the actions of the snake, and moving `place`
    // leaves the snake's own position alone.
    Node* place = host->add<Node>();
    place->setAnchor({0, 0});
    auto* snake = place->add<SnakeLine>(shape, std::move(line));
    snake->crawl(snake->length(), kCrawlSeconds);
    auto nod = [](double by) { return Act::ease(Ease::sineInOut, Act::moveBy(kNodSeconds, {0, by})); };
    place->run(Act::forever(Act::sequence({nod(kNod), nod(-kNod)})));
    return snake;
}

CheckedPtr<SnakeLine> showSnakeAt(Node* host, int64_t skinID, double size, bool still) {
    // Two rings, one on top of the other, from the tail at the right. Then up to the head.
    std::vector<Vec2> line{{112, 86}, {110, 58}};
    constexpr struct { double centreY, halfWidth, halfHeight; } kRings[] = {{24, 84, 24}, {56, 54, 17}};
    for (const auto& ring : kRings) {
        // Each ring gets 18 points, from 20 to 360 degrees, so it ends at the right, where the
        // next one begins.
        for (int angle = 20; angle < 380; angle += 20) {
            const double radians = angle * kPi / 180;
            line.push_back({ring.halfWidth * std::cos(radians), ring.centreY + ring.halfHeight * std::sin(radians)});
        }
    }
    line.insert(line.end(), {{32, 74}, {12, 92}, {0, 140}});
    for (Vec2& point : line) point = point * size;
    const SnakeShape shape{.skinID = skinID, .radius = 26 * size, .headRadius = 64 * size, .taperLength = 160 * size};
    if (!still || !host) return showSnakeAt(host, shape, line);
    host->removeChildren();
    auto* snake = host->add<SnakeLine>(shape, line);
    // The constructor leaves the head at the start of the line, with the body still hidden.
    snake->moveHeadTo(snake->length());
    return snake;
}
