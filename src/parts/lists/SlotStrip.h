#pragma once
// Moves cells along a row of places, as a carousel or a wheel does. The cell in the middle place is the chosen one. The
// strip stops when its first or last cell is in the middle.
//
//     strip_.build({.host = node("wheel"), .places = places, .seconds = 0.08,
//                   .onStopped = [this](int i) { choose(i); }});
//     strip_.show(cells, 2);
//     strip_.move(1);  // moves the previous cell to the middle

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "engine/scene/Node.h"

struct StripPlace {
    Vec2 at;
    double scale = 1;
};

struct StripPara {
    CheckedPtr<Node> host;
    std::vector<StripPlace> places;                           // in the first and the last one, cells are invisible
    double seconds = 0.15;                                    // from one place to the next
    std::function<void(int cell)> onStopped;                  // called when the strip has stopped at this cell
    std::function<void(int cell, double scale)> onCellMoved;  // called for each cell whenever the strip moves
};

class SlotStrip {
public:
    void build(StripPara para) {
        para_ = std::move(para);
        para_.host->onTick([this](double seconds) { glide(seconds); });
    }
    void show(std::vector<Node*> cells, int middle) {
        cells_ = std::move(cells);
        passedCell_ = targetCell_ = std::clamp(middle, 0, std::max(0, int(cells_.size()) - 1));
        position_ = passedCell_;
        moving_ = false;
        place();
    }
    void move(int steps) {
        const int last = int(cells_.size()) - 1;
        if (steps > 0 ? std::min(passedCell_, targetCell_) <= 0 : std::max(passedCell_, targetCell_) >= last) return;
        targetCell_ = std::clamp(targetCell_ - steps, 0, last);
        moving_ = true;
    }
    void moveTo(int cell) {
        if ((cell < passedCell_ && cell < targetCell_) || (cell > passedCell_ && cell > targetCell_))
            move(passedCell_ - cell);
    }
    // `moved` is how far the finger has moved since `drag` last returned true. Returns true if that moves the strip.
    bool drag(double moved) {
        constexpr double kStep = 50, kFast = 100;
        if (std::abs(moved) <= kStep) return false;
        move((moved > 0 ? 1 : -1) * std::max(1, int(std::abs(moved) / kFast)));
        return true;
    }

private:
    void glide(double seconds) {
        if (!moving_) return;
        const double distance = targetCell_ - position_, step = seconds / para_.seconds;
        moving_ = std::abs(distance) > step;
        position_ = moving_ ? position_ + (distance > 0 ? step : -step) : targetCell_;
        passedCell_ = int(distance > 0 ? std::floor(position_) : std::ceil(position_));
        place();
        if (!moving_ && para_.onStopped) para_.onStopped(targetCell_);
    }
    void place() {
        const int last = int(para_.places.size()) - 1;
        for (int i = 0; i < int(cells_.size()); ++i) {
            const double slot = std::clamp(last / 2 + i - position_, 0.0, double(last));
            const int before = std::min(int(slot), last - 1);
            const StripPlace &from = para_.places[size_t(before)], &to = para_.places[size_t(before) + 1];
            const double share = slot - before, scale = std::lerp(from.scale, to.scale, share);
            const double opacity = std::min({slot, last - slot, 1.0});
            Node* cell = cells_[size_t(i)];
            cell->setPosition({std::lerp(from.at.x, to.at.x, share), std::lerp(from.at.y, to.at.y, share)});
            cell->setScale(scale);
            cell->setVisible(opacity > 0);
            cell->setOpacity(int(255 * opacity));
            cell->setOrder(int(100 - 10 * std::abs(slot - last / 2)));
            if (para_.onCellMoved) para_.onCellMoved(i, scale);
        }
    }

    StripPara para_;
    std::vector<Node*> cells_;
    int passedCell_ = 0, targetCell_ = 0;  // the last cell that was in the middle, and the one that the strip stops at
    double position_ = 0;                  // index of the cell in the middle, with fractions on the way to the next
    bool moving_ = false;
};
