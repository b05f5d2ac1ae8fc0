/*
 * Draws the lines that show which part of a scroll view is in sight. draw reads the offset and the
 * content's size from the view each time, so wake only has to note the time from which the fade
 * counts. The bar takes its own size for that of the view, so both have to match, and the view has
 * to outlive the bar.
 */
#include "engine/widgets/ScrollBar.h"

#include <algorithm>
#include <cmath>

#include "engine/base/Clock.h"
#include "engine/draw/Canvas.h"
#include "engine/widgets/Scroll.h"

namespace {
constexpr double kThickness = 6, kEdgeDistance = 4, kMinLength = 36;  // points
constexpr double kVisibleSeconds = 0.5, kFadeSeconds = 0.3;           // after the last move
constexpr Color kColor{0x6A, 0x6C, 0xA5, 150};
constexpr int kTopmostOrder = 1000000;

// Draws a line with round ends. Its edge fades out over one point, because triangles are drawn without smoothing.
void drawRounded(Canvas& canvas, const Rect& area, Color color) {
    constexpr int kSteps = 8;  // for each half circle
    constexpr double kRim = 1;
    bool vertical = area.height >= area.width;
    double radius = std::min(area.width, area.height) / 2;
    Vec2 start{area.x + radius, area.y + radius}, end{area.right() - radius, area.top() - radius};
    Color clear = color;
    clear.a = 0;
    std::vector<Corner> corners{{(start + end) * 0.5, {}, color}};
    std::vector<int> indices;
    constexpr int kCorners = 2 * (kSteps + 1);
    // Builds a fan around the middle: 9 directions for each half circle, each with a solid corner
    // and a clear one a point further out. Direction i has the corners 1 + 2 * i and 2 + 2 * i,
    // and the last one joins up with corner 1 again.
    for (int i = 0; i < kCorners; ++i) {
        bool atEnd = i > kSteps;
        double angle = kPi * (i - atEnd) / kSteps + (vertical ? kPi : kPi / 2);
        Vec2 direction{std::cos(angle), std::sin(angle)}, centre = atEnd ? end : start;
        corners.push_back({centre + direction * (radius - kRim / 2), {}, color});
        corners.push_back({centre + direction * (radius + kRim / 2), {}, clear});
        int inner = 1 + 2 * i, next = 1 + 2 * ((i + 1) % kCorners);
        for (int index : {0, inner, next, inner, inner + 1, next, next, inner + 1, next + 1}) indices.push_back(index);
    }
    canvas.drawTriangles(nullptr, corners, indices);
}
}  // namespace

ScrollBar::ScrollBar(const ScrollView& view) : view_(view) {
    setAnchor({0, 0});
    setOrder(kTopmostOrder);
}

void ScrollBar::wake() { movedAt_ = Clock::uptime(); }

void ScrollBar::copyFrom(const ScrollBar& other) { setVisible(other.visible()); }

double ScrollBar::currentOpacity() const {
    if (!view_.atRest()) return 1;
    // At 0.65 seconds after wake the result is 0.5, and from 0.8 on it is 0.
    return std::clamp(1 - (Clock::uptime() - movedAt_ - kVisibleSeconds) / kFadeSeconds, 0.0, 1.0);
}

void ScrollBar::draw(Canvas& canvas) {
    double currentOpacity = this->currentOpacity();
    if (currentOpacity == 0) return;
    DrawState state = canvas.state();
    state.opacity *= currentOpacity;
    canvas.setState(state);
    // Only content longer than the view gets a line, which keeps `range` in drawLine above 0 for
    // the division there.
    if (view_.axis() != Axis::horizontal && view_.innerSize().height > height()) drawLine(canvas, true);
    if (view_.axis() != Axis::vertical && view_.innerSize().width > width()) drawLine(canvas, false);
}

void ScrollBar::drawLine(Canvas& canvas, bool vertical) const {
    // Distances along the line, from the start of the content.
    double viewLength = vertical ? height() : width(),
           contentLength = vertical ? view_.innerSize().height : view_.innerSize().width;
    double hidden = vertical ? view_.offset().y - view_.minOffset().y : -view_.offset().x;
    double track = viewLength - 2 * kEdgeDistance, range = contentLength - viewLength;
    double overscroll = std::max({0.0, -hidden, hidden - range});
    // A view of 200 with content of 800 has a track of 192 and a line of 48; with 300 of 600
    // hidden, it starts at 72. In a view under 44 points the line is as long as the track, so the
    // space left is never negative.
    double length = std::min(track, std::max(kMinLength, track * viewLength / contentLength));
    double start = (track - length) * std::clamp(hidden / range, 0.0, 1.0);
    // If the content is pulled past an end, the line gets shorter there.
    double squeezed = std::max(kThickness, length / (1 + 2 * overscroll / viewLength));
    // Pulled 50 past the end, the line of 48 shrinks to 32 and moves by 16, so it still ends at
    // 192.
    if (hidden > range) start += length - squeezed;

    drawRounded(canvas,
                vertical ? Rect{width() - kEdgeDistance - kThickness, height() - kEdgeDistance - start - squeezed,
                                kThickness, squeezed}
                         : Rect{kEdgeDistance + start, kEdgeDistance, squeezed, kThickness},
                kColor);
}
