#pragma once
// A software renderer: paints textured triangles into memory, as a graphics card would, for machines without one
// and for the headless mode.

#include "engine/draw/Texture.h"

namespace Painter {
struct Vertex {
    float x, y;   // pixels of the screen
    Color color;  // times alpha
    float u, v;   // pixels of the texture
};

struct Part {  // of the screen, that may be painted on
    int left, top, right, bottom;
};

// `vertices` as the indices count them. Two triangles that make an upright rectangle are painted as one, much faster.
void paint(Pixels& screen, const Part& part, const Texture& texture, const Vertex* vertices, const int* indices,
           size_t indexCount);

Vertex between(const Vertex& a, const Vertex& b, float share);
}  // namespace Painter
