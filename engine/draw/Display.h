#pragma once
// The size of the screen, in points and in pixels.
// Layouts are made for 1334 x 750 points. The visible area has the same height on wider screens, and the same width on
// narrower ones. It is set once. When the window is resized, only the number of pixels changes.

#include "engine/base/Geometry.h"

class Display {
public:
    static constexpr Size kDesignSize{1334, 750};

    // Chooses the visible area that fits the window's shape. Call this before the first scene.
    static void setWindowSize(int pixelsWide, int pixelsHigh);
    // Shows the same visible area in a window of another size, with as many pixels as fit.
    static void resizeWindow(int pixelsWide, int pixelsHigh);
    static Size windowSize();  // the window or screen, in pixels
    static Size size();        // the visible area, in points
    static Vec2 centre() { return {size().width / 2, size().height / 2}; }
    static Size marginBeyondDesign();  // half the difference to the design size
    static double pixelsPerPoint();
    static Rect safeArea();  // in points; all of the visible area on a desktop
    static void setSafeArea(Rect area);
};
