#pragma once
// The measures of the screen. Layouts are made for 1334 x 750 points; the visible area keeps the height on wider screens
// and the width on narrower ones. It is fixed for the run; how many pixels show it is not.

#include "engine/base/Geometry.h"

class Display {
public:
    static constexpr Size kDesignSize{1334, 750};

    static void setFrame(int pixelsWide, int pixelsHigh);  // before the first scene
    static void resizeFrame(int pixelsWide,
                            int pixelsHigh);  // the same visible area, with as many pixels as fit in there
    static Size frame();                      // the window or screen, in pixels
    static Size size();                       // the visible area, in points
    static Vec2 centre() { return {size().width / 2, size().height / 2}; }
    static Size gap();  // half the difference to the design size
    static double pixelsPerPoint();
    static Rect safeArea();  // in points; all of the visible area on a desktop
    static void setSafeArea(Rect area);
};
