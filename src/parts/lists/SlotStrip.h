#pragma once
// Cells that glide from place to place along a line: a carousel, a wheel. The one in the middle is chosen; the
// first and the last one go no further than there.
//
//     strip_.build({.host = node("wheel"), .places = places, .seconds = 0.08, .arrived = [this](int i) { choose(i); }});
//     strip_.show(cells, 2);
//     strip_.move(1);  // the cell before comes to the middle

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
    Node* host = nullptr;
    std::vector<StripPlace> places;                      // the first and the last one are where cells wait unseen
    double seconds = 0.15;                               // from one place to the next
    std::function<void(int cell)> arrived;               // in the middle, at rest
    std::function<void(int cell, double scale)> placed;  // at each step
};

class SlotStrip {
public:
    void build(StripPara para) {
        para_ = std::move(para);
        para_.host->onTick([this](double seconds) { glide(seconds); });
    }
    void show(std::vector<Node*> cells, int middle) {
        cells_ = std::move(cells);
        at_ = to_ = std::clamp(middle, 0, std::max(0, int(cells_.size()) - 1));
        spot_ = at_;
        moving_ = false;
        place();
    }
    void move(int steps) {
        const int last = int(cells_.size()) - 1;
        if (steps > 0 ? std::min(at_, to_) <= 0 : std::max(at_, to_) >= last) return;
        to_ = std::clamp(to_ - steps, 0, last);
        moving_ = true;
    }
    void moveTo(int cell) {
        if ((cell < at_ && cell < to_) || (cell > at_ && cell > to_)) move(at_ - cell);
    }
    // So far has a finger gone since the last step. True: far enough for another one.
    bool drag(double moved) {
        constexpr double kStep = 50, kFast = 100;
        if (std::abs(moved) <= kStep) return false;
        move((moved > 0 ? 1 : -1) * std::max(1, int(std::abs(moved) / kFast)));
        return true;
    }

private:
    void glide(double seconds) {
        if (!moving_) return;
        const double way = to_ - spot_, step = seconds / para_.seconds;
        moving_ = std::abs(way) > step;
        spot_ = moving_ ? spot_ + (way > 0 ? step : -step) : to_;
        at_ = int(way > 0 ? std::floor(spot_) : std::ceil(spot_));
        place();
        if (!moving_ && para_.arrived) para_.arrived(to_);
    }
    void place() {
        const int last = int(para_.places.size()) - 1;
        for (int i = 0; i < int(cells_.size()); ++i) {
            const double slot = std::clamp(last / 2 + i - spot_, 0.0, double(last));
            const int before = std::min(int(slot), last - 1);
            const StripPlace &from = para_.places[size_t(before)], &to = para_.places[size_t(before) + 1];
            const double share = slot - before, scale = std::lerp(from.scale, to.scale, share);
            const double seen = std::min({slot, last - slot, 1.0});
            Node* cell = cells_[size_t(i)];
            cell->setPosition({std::lerp(from.at.x, to.at.x, share), std::lerp(from.at.y, to.at.y, share)});
            cell->setScale(scale);
            cell->setVisible(seen > 0);
            cell->setOpacity(int(255 * seen));
            cell->setOrder(int(100 - 10 * std::abs(slot - last / 2)));
            if (para_.placed) para_.placed(i, scale);
        }
    }

    StripPara para_;
    std::vector<Node*> cells_;
    int at_ = 0, to_ = 0;  // the cell that was last in the middle, and the one that will be
    double spot_ = 0;      // between them
    bool moving_ = false;
};
