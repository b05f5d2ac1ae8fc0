#pragma once
// The dirty region: the parts of the screen that have changed. It consists of tiles, so that small changes far apart
// stay small.

#include <algorithm>
#include <bitset>
#include <cmath>
#include <vector>

#include "engine/base/Geometry.h"

class Region {
public:
    explicit Region(Size screen) : tileWidth_(screen.width / kAcross), tileHeight_(screen.height / kDown) {}

    void add(const Rect& part) {  // pixels, y down
        int left = tileAt(part.x / tileWidth_, kAcross), right = tileAt(part.right() / tileWidth_, kAcross);
        int top = tileAt(part.y / tileHeight_, kDown), bottom = tileAt(part.top() / tileHeight_, kDown);
        for (int y = top; y <= bottom; ++y) {
            for (int x = left; x <= right; ++x) tiles_.set(size_t(y * kAcross + x));
        }
    }
    void addAll() { tiles_.set(); }
    void clear() { tiles_.reset(); }
    bool empty() const { return tiles_.none(); }
    double coverage() const { return double(tiles_.count()) / double(tiles_.size()); }  // of the screen

    // Returns the changed parts as rectangles of whole pixels that don't overlap.
    std::vector<Rect> parts() const {
        std::vector<Rect> result;
        for (int y = 0; y < kDown; ++y) {
            for (int x = 0, end; x < kAcross; x = end + 1) {
                for (end = x; end < kAcross && tiles_[size_t(y * kAcross + end)];) ++end;
                if (end == x) continue;
                double left = std::floor(x * tileWidth_), top = std::floor(y * tileHeight_);
                Rect strip{left, top, std::floor(end * tileWidth_) - left, std::floor((y + 1) * tileHeight_) - top};
                auto above = std::find_if(result.begin(), result.end(), [&](const Rect& r) {
                    return r.x == strip.x && r.width == strip.width && r.top() == strip.y;
                });
                if (above == result.end()) result.push_back(strip);
                else above->height += strip.height;
            }
        }
        return result;
    }

private:
    static constexpr int kAcross = 32, kDown = 18;  // tiles
    static int tileAt(double position, int count) {
        return int(std::clamp(std::floor(position), 0.0, double(count - 1)));
    }

    double tileWidth_, tileHeight_;
    std::bitset<kAcross * kDown> tiles_;
};
