#pragma once
// A software renderer: paints textured triangles into memory. It is used without a graphics card and in the headless
// mode.

#include "engine/draw/Texture.h"

namespace Painter {
struct Vertex {
    float x, y;   // in pixels of the screen
    Color color;  // premultiplied by alpha
    float u, v;   // in pixels of the texture
};

// The part of the screen that may be painted.
struct Part {
    int left, top, right, bottom;
};

// Paints triangles, each given by three indices. Two that make an upright rectangle are painted as one, which is much
// faster.
void paint(Pixels& screen, const Part& part, const Texture& texture, const Vertex* vertices, const int* indices,
           size_t indexCount);

// Interpolates between two vertices. `share` is that of `b`, from 0 to 1.
Vertex between(const Vertex& a, const Vertex& b, float share);
}  // namespace Painter
