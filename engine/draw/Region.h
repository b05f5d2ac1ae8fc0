#pragma once
// The dirty region: the parts of the screen that have changed, in tiles; small loops here and there add up to little.

#include <algorithm>
#include <bitset>
#include <cmath>
#include <vector>

#include "engine/base/Geometry.h"

class Region {
public:
    explicit Region(Size screen) : wide_(screen.width / kAcross), high_(screen.height / kDown) {}

    void add(const Rect& part) {  // pixels, y down
        int left = tile(part.x / wide_, kAcross), right = tile(part.right() / wide_, kAcross);
        int top = tile(part.y / high_, kDown), low = tile(part.top() / high_, kDown);
        for (int y = top; y <= low; ++y) {
            for (int x = left; x <= right; ++x) tiles_.set(size_t(y * kAcross + x));
        }
    }
    void addAll() { tiles_.set(); }
    void clear() { tiles_.reset(); }
    bool empty() const { return tiles_.none(); }
    double coverage() const { return double(tiles_.count()) / double(tiles_.size()); }  // of the screen

    // Rectangles of whole pixels that do not overlap.
    std::vector<Rect> parts() const {
        std::vector<Rect> all;
        for (int y = 0; y < kDown; ++y) {
            for (int x = 0, end; x < kAcross; x = end + 1) {
                for (end = x; end < kAcross && tiles_[size_t(y * kAcross + end)];) ++end;
                if (end == x) continue;
                double left = std::floor(x * wide_), top = std::floor(y * high_);
                Rect row{left, top, std::floor(end * wide_) - left, std::floor((y + 1) * high_) - top};
                auto above = std::find_if(all.begin(), all.end(), [&](const Rect& r) {
                    return r.x == row.x && r.width == row.width && r.top() == row.y;
                });
                if (above == all.end()) all.push_back(row);
                else above->height += row.height;
            }
        }
        return all;
    }

private:
    static constexpr int kAcross = 32, kDown = 18;
    static int tile(double at, int count) { return int(std::clamp(std::floor(at), 0.0, double(count - 1))); }

    double wide_, high_;
    std::bitset<kAcross * kDown> tiles_;
};
