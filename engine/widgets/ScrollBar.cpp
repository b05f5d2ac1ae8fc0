#include "engine/widgets/ScrollBar.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr double kThick = 6, kFromEdge = 4, kShortest = 36;  // points
constexpr double kStays = 0.5, kFades = 0.3;                 // seconds
constexpr Color kColor{0x6A, 0x6C, 0xA5, 150};
constexpr int kOnTop = 1000000;

// A line with round ends. A rim of one point runs out to nothing, since edges are not smoothed otherwise.
void drawRounded(Canvas& canvas, const Rect& area, Color color) {
    constexpr int kSteps = 8;  // of each half circle
    constexpr double kRim = 1;
    bool upright = area.height >= area.width;
    double radius = std::min(area.width, area.height) / 2;
    Vec2 first{area.x + radius, area.y + radius}, second{area.right() - radius, area.top() - radius};
    Color clear = color;
    clear.a = 0;
    std::vector<Corner> corners{{(first + second) * 0.5, {}, color}};
    std::vector<int> indices;
    constexpr int kAround = 2 * (kSteps + 1);
    for (int i = 0; i < kAround; ++i) {
        bool far = i > kSteps;
        double turn = kPi * (i - far) / kSteps + (upright ? kPi : kPi / 2);
        Vec2 out{std::cos(turn), std::sin(turn)}, centre = far ? second : first;
        corners.push_back({centre + out * (radius - kRim / 2), {}, color});
        corners.push_back({centre + out * (radius + kRim / 2), {}, clear});
        int inner = 1 + 2 * i, next = 1 + 2 * ((i + 1) % kAround);
        for (int index : {0, inner, next, inner, inner + 1, next, next, inner + 1, next + 1}) indices.push_back(index);
    }
    canvas.triangles(nullptr, corners, indices);
}
}  // namespace

ScrollBar::ScrollBar(const ScrollView& view) : view_(view) {
    setAnchor({0, 0});
    setOrder(kOnTop);
}

void ScrollBar::wake() { movedAt_ = Clock::uptime(); }

void ScrollBar::copyFrom(const ScrollBar& other) { setVisible(other.visible()); }

double ScrollBar::strength() const {
    if (!view_.atRest()) return 1;
    return std::clamp(1 - (Clock::uptime() - movedAt_ - kStays) / kFades, 0.0, 1.0);
}

void ScrollBar::draw(Canvas& canvas) {
    double strength = this->strength();
    if (strength == 0) return;
    DrawState state = canvas.state();
    state.opacity *= strength;
    canvas.setState(state);
    if (view_.axis() != Axis::horizontal && view_.innerSize().height > height()) drawLine(canvas, true);
    if (view_.axis() != Axis::vertical && view_.innerSize().width > width()) drawLine(canvas, false);
}

void ScrollBar::drawLine(Canvas& canvas, bool upright) const {
    // Along the line, from the start of the content.
    double view = upright ? height() : width(), content = upright ? view_.innerSize().height : view_.innerSize().width;
    double hidden = upright ? view_.offset().y - view_.minOffset().y : -view_.offset().x;
    double track = view - 2 * kFromEdge, range = content - view;
    double past = std::max({0.0, -hidden, hidden - range});
    double length = std::min(track, std::max(kShortest, track * view / content));
    double start = (track - length) * std::clamp(hidden / range, 0.0, 1.0);
    // Pulled past an end, the line is squeezed against it.
    double squeezed = std::max(kThick, length / (1 + 2 * past / view));
    if (hidden > range) start += length - squeezed;

    drawRounded(canvas,
                upright ? Rect{width() - kFromEdge - kThick, height() - kFromEdge - start - squeezed, kThick, squeezed}
                        : Rect{kFromEdge + start, kFromEdge, squeezed, kThick},
                kColor);
}
