#pragma once
// A picture: an area of a texture, which it may share with others. The frame keeps the texture alive, even if the
// picture is unloaded meanwhile.

#include <memory>
#include <string>

#include "engine/base/Geometry.h"

class Texture;  // Texture.h; only the drawing code looks inside

struct Frame {
    std::string name;
    std::shared_ptr<Texture> texture;
    Rect area;           // in the texture, pixels, y down
    Size size;           // natural size in points
    Rect centreSlice;    // the part that stretches in a nine-slice, in points, y up; empty: none declared
    Vec2 drawingCentre;  // for a part of a drawing: its centre in the drawing, in points, y up
};
using FrameRef = std::shared_ptr<const Frame>;
