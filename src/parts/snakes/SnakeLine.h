#pragma once
// A snake along a line: it climbs a ruler, is the progress on a road, dashes to a prize. Its end lies where the line
// begins, its head wherever it has come to; between them the body slides along.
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
    double taperLength = 0;  // points from the end on in which it grows to its radius
};

class SnakeLine : public Node {
public:
    SnakeLine(const SnakeShape& shape, std::vector<Vec2> line);  // in points of the parent
    double length() const { return length_; }
    Vec2 at(double distance) const;
    void moveHeadTo(double distance);  // the head is there at once
    // It starts fast and comes to rest; `moved` hears each step.
    void crawl(double to, double seconds, std::function<void(double at)> moved = {});
    double headDistance() const { return headDistance_; }
    void gulp();                          // it swallows something
    Node* head() const { return head_; }  // a face; what it wears can stand in it

private:
    void put(Node* segment, double distance, double radius) const;

    SnakeShape shape_;
    std::vector<Vec2> line_;
    double length_ = 0, headDistance_ = 0;
    Node* head_ = nullptr;
    std::vector<Node*> body_;  // from the head on
};

// A skin to look at: it crawls to its seat, and nods as long as it sits there. What the seat held before goes.
SnakeLine* showSnakeAt(Node* seat, const SnakeShape& shape, std::vector<Vec2> line);
// It sits on the seat's own point, coiled up: some 220 points wide and 210 high, times `size`. `still`: a picture.
SnakeLine* showSnakeAt(Node* seat, int64_t skinID, double size = 1, bool still = false);
