#pragma once
// A reel of cells behind a window that shows one cell at a time. The reel turns downwards, as often as needed, and
// stops at a cell.
//
//     Reel* digits = node("window")->add<Reel>(node("window")->size(), std::move(cells));
//     digits->turn({.cells = digits->count() + digits->stepsTo(3), .seconds = 5, .stopped = [this] { showPrize(); }});

#include <functional>
#include <vector>

#include "engine/scene/Node.h"

struct ReelTurn {
    int cells = 0;  // number of cells that pass the window
    double seconds = 1, delay = 0;
    std::function<void()> stopped;
};

class Reel : public Node {
public:
    Reel(Size window, std::vector<Ref<Node>> cells);  // hides the cells outside the window
    int count() const { return int(cells_.size()); }
    int shown() const;            // index of the cell in the window
    void show(int cell);          // without an animation
    int stepsTo(int cell) const;  // number of cells until this one is in the window
    void turn(ReelTurn turn);     // starts slowly, gets fast, and slows down at the end

private:
    void place(double at);
    std::vector<Ref<Node>> cells_;
    double at_ = 0;
};
