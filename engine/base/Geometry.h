/*
 * Holds small value types that are copied freely, with all lengths and positions as doubles.
 * Transforms are combined from the outside in: a parent's transform times a child's takes a point
 * from the child's coordinates to those above the parent. The inverse leads back, and `boundsOf`
 * turns a rotated rectangle into an upright one that encloses it.
 */
#pragma once
// Points, sizes, rectangles, colours, and the affine transforms from a node's coordinates to the scene's. The y axis
// points up.

#include <algorithm>
#include <cmath>
#include <cstdint>

struct Vec2 {
    double x = 0, y = 0;
    Vec2 operator+(Vec2 o) const { return {x + o.x, y + o.y}; }
    Vec2 operator-(Vec2 o) const { return {x - o.x, y - o.y}; }
    Vec2 operator*(double k) const { return {x * k, y * k}; }
    Vec2& operator+=(Vec2 o) { return *this = *this + o; }
    Vec2 operator-() const { return {-x, -y}; }
    bool operator==(const Vec2&) const = default;
    double length() const { return std::sqrt(x * x + y * y); }
};

struct Size {
    double width = 0, height = 0;
    bool operator==(const Size&) const = default;
};

struct Rect {
    double x = 0, y = 0, width = 0, height = 0;
    double right() const { return x + width; }
    double top() const { return y + height; }
    bool contains(Vec2 p) const { return p.x >= x && p.x <= right() && p.y >= y && p.y <= top(); }
    bool operator==(const Rect&) const = default;
    Rect intersection(const Rect& o) const {
        double l = std::max(x, o.x), b = std::max(y, o.y);
        // Rectangles that don't meet give a size of 0, never a negative one: spans 0 to 10 and 20
        // to 30 give x 20, width 0.
        return {l, b, std::max(0.0, std::min(right(), o.right()) - l), std::max(0.0, std::min(top(), o.top()) - b)};
    }
};

struct Color {
    uint8_t r = 255, g = 255, b = 255, a = 255;
    bool operator==(const Color&) const = default;
    // From 0xRRGGBB, opaque.
    static constexpr Color hex(uint32_t rgb) { return {uint8_t(rgb >> 16), uint8_t(rgb >> 8), uint8_t(rgb), 255}; }
};

inline constexpr double kPi = 3.14159265358979323846;

// x' = a x + c y + tx,  y' = b x + d y + ty
struct Transform {
    double a = 1, b = 0, c = 0, d = 1, tx = 0, ty = 0;

    Vec2 apply(Vec2 p) const { return {a * p.x + c * p.y + tx, b * p.x + d * p.y + ty}; }
    // The result applies `inner` first, then this transform.
    Transform operator*(const Transform& inner) const {
        return {a * inner.a + c * inner.b, b * inner.a + d * inner.b,        a * inner.c + c * inner.d,
                b * inner.c + d * inner.d, a * inner.tx + c * inner.ty + tx, b * inner.tx + d * inner.ty + ty};
    }
    double determinant() const { return a * d - b * c; }
    // A uniform scale below one millionth already counts as not invertible.
    bool isInvertible() const { return std::abs(determinant()) > 1e-12; }
    // Check `isInvertible` first, since a determinant of 0 gives infinite or undefined values.
    // Example: x' = 2x + 6, y' = 4y + 8 has determinant 8 and becomes x = 0.5x' - 3, y = 0.25y' -
    // 2.
    Transform inverse() const {
        double k = 1 / determinant();
        return {d * k, -b * k, -c * k, a * k, (c * ty - d * tx) * k, (b * tx - a * ty) * k};
    }
    // Compares exactly, and is also false for a quarter turn, where `a` and `d` are 0 instead.
    bool isAxisAligned() const { return b == 0 && c == 0; }
    // Returns the bounding box of a transformed rectangle.
    Rect boundsOf(const Rect& r) const {
        // All four corners are needed, since a rotation can make any of them the outermost. A
        // quarter turn to the left takes a 4 by 2 rectangle at the origin to x -2 to 0, y 0 to 4.
        Vec2 p[4] = {apply({r.x, r.y}), apply({r.right(), r.y}), apply({r.x, r.top()}), apply({r.right(), r.top()})};
        double left = p[0].x, right = p[0].x, bottom = p[0].y, top = p[0].y;
        for (Vec2 q : p) {
            left = std::min(left, q.x);
            right = std::max(right, q.x);
            bottom = std::min(bottom, q.y);
            top = std::max(top, q.y);
        }
        return {left, bottom, right - left, top - bottom};
    }
};
