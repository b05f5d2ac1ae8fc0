#pragma once
// A picture, or one of several on the same texture. Whoever holds it keeps the texture, whatever is unloaded meanwhile.

#include <memory>
#include <string>

#include "engine/base/Geometry.h"

class Texture;  // Texture.h; only the drawing code looks inside

struct Frame {
    std::string name;
    std::shared_ptr<Texture> texture;
    Rect area;           // in the texture, pixels, y down
    Size size;           // natural size in points
    Rect centreSlice;    // the part that stretches when it is used as a nine-slice (points, y up); empty: none declared
    Vec2 drawingCentre;  // of a part of a drawing: where its middle stands there, points, y up
};
using FrameRef = std::shared_ptr<const Frame>;
