/*
 * Keeps one shared set of numbers that links the window in pixels to the visible area in points.
 * setWindowSize derives all of them from the window's shape; resizeWindow keeps the visible and
 * safe areas and changes only the pixels and the scale.
 */
#include "engine/draw/Display.h"

namespace {
constexpr double kDesignAspect = Display::kDesignSize.width / Display::kDesignSize.height;

Size windowPixels{1334, 750}, visibleSize{1334, 750};
double scale = 1;  // pixels per point
Rect safe{0, 0, 1334, 750};
}  // namespace

void Display::setWindowSize(int width, int height) {
    windowPixels = {double(std::max(1, width)), double(std::max(1, height))};
    double aspect = windowPixels.width / windowPixels.height;
    // A 1000 x 750 window is narrower than the design, so it shows 1334 x 1000.5 points.
    visibleSize = aspect >= kDesignAspect ? Size{kDesignSize.height * aspect, kDesignSize.height}
                                          : Size{kDesignSize.width, kDesignSize.width / aspect};
    scale = windowPixels.width / visibleSize.width;
    safe = {0, 0, visibleSize.width, visibleSize.height};
}

void Display::resizeWindow(int width, int height) {
    // The smaller ratio lets the whole area fit; the window then takes the area's shape.
    scale = std::min(std::max(1, width) / visibleSize.width, std::max(1, height) / visibleSize.height);
    windowPixels = {std::max(1.0, std::round(visibleSize.width * scale)),
                    std::max(1.0, std::round(visibleSize.height * scale))};
}

Size Display::windowSize() { return windowPixels; }
Size Display::size() { return visibleSize; }
Size Display::marginBeyondDesign() {
    return {std::abs(visibleSize.width - kDesignSize.width) / 2, std::abs(visibleSize.height - kDesignSize.height) / 2};
}
double Display::pixelsPerPoint() { return scale; }
Rect Display::safeArea() { return safe; }
void Display::setSafeArea(Rect area) { safe = area; }
