#pragma once
// Records one picture of the screen as textured quads, in batches that share a texture, and draws them.
// Quads are drawn by global order, then in the order of recording. Each one is clipped when it is recorded, so clipping
// also holds for nodes that are drawn out of tree order.

#include <memory>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/draw/Frame.h"
#include "engine/draw/Region.h"

struct Pixels;  // Texture.h

// The drawing state that a node inherits from its parents.
struct DrawState {
    Transform toWorld;
    Rect clip;  // in world points
    double opacity = 1;
    Color tint;
    bool grey = false;
};

struct Corner {
    Vec2 position;         // in the node's own points
    Vec2 texturePosition;  // in pixels of the texture
    Color color;
};

class Canvas {
public:
    // All coordinates are in the node's own points. The opacity, tint, grey and clip of the state are applied.
    void drawPicture(const Frame& frame, const Rect& where, Color color = {}, bool flipX = false, bool flipY = false);
    // Draws a nine-slice. `middle` is the part of the frame that stretches, in points of the unflipped picture.
    void drawNineSlice(const Frame& frame, const Rect& where, const Rect& middle, Color color = {}, bool flipX = false,
                       bool flipY = false);
    void fill(const Rect& where, Color color);
    // Draws triangles from a texture, or in plain colour if it is null.
    void drawTriangles(const Texture* texture, const std::vector<Corner>& corners, const std::vector<int>& indices);
    void setAdditive(bool on);  // for the rest of this node: adds its light to the background

    const DrawState& state() const { return state_; }
    void setState(const DrawState& state);
    void setOrder(int globalOrder);

    void clear(Size visible);  // begins a new picture of the screen and reuses the memory
    size_t quadCount() const;  // after clipping; two triangles count as one
    size_t batchCount() const;
    // Draws with a graphics card, once for each picture of the screen. Returns false if the renderer can't create a
    // texture.
    bool present(struct SDL_Renderer* renderer);
    // Draws in software, on black.
    void paint(Pixels& screen);
    void paint(Pixels& screen, const Rect& area);  // only this part, in pixels, y down
    // Adds the parts in which this picture of the screen differs from that of the last call.
    void addChanges(Region& region);

    Canvas();
    ~Canvas();

private:
    struct Vertex;
    struct Run;
    struct Batches;
    struct Snapshot;
    // `isSlice`: the edges meet those of neighbouring slices at any scale.
    void rectangle(const Texture* texture, const Rect& where, const Rect& area, Color color, bool flipX, bool flipY,
                   bool isSlice = false);
    void polygon(const Texture* texture, const Vertex* corners, int count);
    Color shade(Color color) const;
    const Texture* texture(const Frame& frame) const;
    double softRim(const Frame& frame) const;

    std::unique_ptr<Batches> batches_;
    DrawState state_;
    bool additive_ = false;
};
