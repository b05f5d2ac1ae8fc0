#pragma once
// A reel behind a window that is as high as one of its cells. It turns downwards past them, round and round, and stops
// on one.
//
//     Reel* digits = node("window")->add<Reel>(node("window")->size(), std::move(cells));
//     digits->turn({.cells = digits->count() + digits->ahead(3), .seconds = 5, .stopped = [this] { showPrize(); }});

#include <functional>
#include <vector>

#include "engine/scene/Node.h"

struct ReelTurn {
    int cells = 0;  // it passes so many
    double seconds = 1, delay = 0;
    std::function<void()> stopped;
};

class Reel : public Node {
public:
    Reel(Size window, std::vector<Ref<Node>> cells);  // clips what is not in the window
    int count() const { return int(cells_.size()); }
    int shown() const;            // the cell in the window, counted from 0
    void show(int cell);          // at once
    int stepsTo(int cell) const;  // how many it passes until that one is in the window
    void turn(ReelTurn turn);     // starts slowly, races, and comes to rest

private:
    void place(double at);
    std::vector<Ref<Node>> cells_;
    double at_ = 0;
};
