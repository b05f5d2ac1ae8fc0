#pragma once
// A snake that follows a line, for example along a ruler, or as a progress bar. Its tail is at the beginning of the
// line. Its head is at any distance from there, and the body fills the line between them.
//
//     auto* snake = node("ruler")->add<SnakeLine>(SnakeShape{.skinID = PD::user.skinID, .radius = 36}, points);
//     snake->crawl(snake->length(), 1.2);

#include <functional>
#include <vector>

#include "engine/scene/Node.h"

struct SnakeShape {
    int64_t skinID = 0;
    double radius = 36;  // of the body
    double headRadius = 50;
    double taperLength = 0;  // length of the tail, in points, within which the body grows to its full radius
};

class SnakeLine : public Node {
public:
    SnakeLine(const SnakeShape& shape, std::vector<Vec2> line);  // the line is in points of the parent
    double length() const { return length_; }
    Vec2 at(double distance) const;    // the point at this distance from the beginning of the line
    void moveHeadTo(double distance);  // without an animation
    // Moves the head to the distance `to`, fast at first and slower at the end. `onStep` is called at each step.
    void crawl(double to, double seconds, std::function<void(double at)> onStep = {});
    double headDistance() const { return headDistance_; }
    void gulp();                          // the head swells for a moment, as if the snake swallowed something
    Node* head() const { return head_; }  // may get children, such as a pendant

private:
    void placeSegment(Node* segment, double distance, double radius) const;

    SnakeShape shape_;
    std::vector<Vec2> line_;
    double length_ = 0, headDistance_ = 0;
    Node* head_ = nullptr;
    std::vector<Node*> body_;  // in order, starting behind the head
};

// Shows a snake that crawls along the line to its end, and then nods. Replaces the children of `host`.
CheckedPtr<SnakeLine> showSnakeAt(Node* host, const SnakeShape& shape, std::vector<Vec2> line);
// Shows a coiled snake at the origin of `host`. It is about 220 points wide and 210 high, times `size`. `still`: as a
// picture.
CheckedPtr<SnakeLine> showSnakeAt(Node* host, int64_t skinID, double size = 1, bool still = false);
