#pragma once
// A spatial index: finds the elements near a point. Adding and removing elements is quick.

#include <algorithm>
#include <vector>

#include "engine/base/Geometry.h"

namespace arena {
template <class T>
class Grid {
public:
    // Covers a square around the origin, `reach` points to each side. Elements outside it are kept in the cells at its
    // edge.
    Grid(double reach, double cellSize) : reach_(reach), cellSize_(cellSize), side_(int(2 * reach / cellSize) + 1) {
        cells_.resize(size_t(side_) * size_t(side_));
    }

    void add(Vec2 at, T element) { cellOf(at).push_back(element); }
    void remove(Vec2 at, const T& element) {
        std::vector<T>& cell = cellOf(at);
        const auto found = std::find(cell.begin(), cell.end(), element);
        if (found == cell.end()) return;
        *found = cell.back();
        cell.pop_back();
    }

    // Calls `visit` for each element within `distance`, and for some that are a little further away.
    template <class F>
    void forEachNear(Vec2 at, double distance, F&& visit) const {
        const int left = index(at.x - distance), right = index(at.x + distance), top = index(at.y + distance);
        for (int row = index(at.y - distance); row <= top; ++row) {
            for (int column = left; column <= right; ++column) {
                for (const T& element : cells_[size_t(row * side_ + column)]) visit(element);
            }
        }
    }

private:
    int index(double coordinate) const { return std::clamp(int((coordinate + reach_) / cellSize_), 0, side_ - 1); }
    std::vector<T>& cellOf(Vec2 at) { return cells_[size_t(index(at.y) * side_ + index(at.x))]; }

    double reach_, cellSize_;
    int side_;
    std::vector<std::vector<T>> cells_;
};
}  // namespace arena
