#pragma once
// A spatial index: finds what lies near a point, among thousands of things that come and go.

#include <algorithm>
#include <vector>

#include "engine/base/Geometry.h"

namespace arena {
template <class T>
class Grid {
public:
    // Around the origin, `reach` to each side. What lies outside is kept in the cells of the rim.
    Grid(double reach, double cell) : reach_(reach), cell_(cell), side_(int(2 * reach / cell) + 1) {
        cells_.resize(size_t(side_) * size_t(side_));
    }

    void add(Vec2 at, T thing) { cellOf(at).push_back(thing); }
    void remove(Vec2 at, const T& thing) {
        std::vector<T>& cell = cellOf(at);
        const auto found = std::find(cell.begin(), cell.end(), thing);
        if (found == cell.end()) return;
        *found = cell.back();
        cell.pop_back();
    }

    // All that may lie within `distance`; some of it lies a little further off.
    template <class F>
    void near(Vec2 at, double distance, F&& see) const {
        const int left = index(at.x - distance), right = index(at.x + distance), top = index(at.y + distance);
        for (int row = index(at.y - distance); row <= top; ++row) {
            for (int column = left; column <= right; ++column) {
                for (const T& thing : cells_[size_t(row * side_ + column)]) see(thing);
            }
        }
    }

private:
    int index(double along) const { return std::clamp(int((along + reach_) / cell_), 0, side_ - 1); }
    std::vector<T>& cellOf(Vec2 at) { return cells_[size_t(index(at.y) * side_ + index(at.x))]; }

    double reach_, cell_;
    int side_;
    std::vector<std::vector<T>> cells_;
};
}  // namespace arena
