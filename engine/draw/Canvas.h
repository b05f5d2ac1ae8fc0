#pragma once
// Records one frame as textured quads, batched by texture, in drawing order: global order first, then the
// order of recording. The clip rectangle is applied to each quad as it is recorded, so it also holds for nodes
// drawn out of tree order.

#include <memory>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/draw/Frame.h"
#include "engine/draw/Region.h"

struct Pixels;  // Texture.h

// What a node inherits from its parents.
struct DrawState {
    Transform toWorld;
    Rect clip;  // in world points
    double opacity = 1;
    Color tint;
    bool grey = false;
};

struct Corner {
    Vec2 at;       // own points
    Vec2 picture;  // pixels of the texture
    Color color;
};

class Canvas {
public:
    // All take the node's own points; opacity, tint, grey and clip of the state are applied.
    void picture(const Frame& frame, const Rect& where, Color color = {}, bool flipX = false, bool flipY = false);
    // Nine-slice: `middle` is the part of the frame that stretches, in points of the unflipped picture.
    void sliced(const Frame& frame, const Rect& where, const Rect& middle, Color color = {}, bool flipX = false,
                bool flipY = false);
    void fill(const Rect& where, Color color);
    void triangles(const Texture* texture, const std::vector<Corner>& corners,
                   const std::vector<int>& indices);  // null: plain colour
    void circle(Vec2 centre, double radius, Color color);
    void line(Vec2 from, Vec2 to, double width, Color color);
    void setAdditive(bool on);  // for what follows in this node: source alpha onto one

    const DrawState& state() const { return state_; }
    void setState(const DrawState& state);
    void setOrder(int globalOrder);

    void clear(Size visible);  // a new frame; the last one's memory is used again
    size_t quadCount() const;  // what is left of them after clipping; triangles in pairs
    size_t batchCount() const;
    // Hands the batches over: to a graphics card, or painted here into memory, on black, where there is none.
    // False: the renderer cannot.
    bool present(struct SDL_Renderer* to);
    void paint(Pixels& screen);
    void paint(Pixels& screen, const Rect& area);  // no more than this part, in pixels, y down
    // Adds the parts in which this frame differs from the one that this was last asked about.
    void addChanges(Region& to);

    Canvas();
    ~Canvas();

private:
    struct Vertex;
    struct Run;
    struct Batches;
    struct Snapshot;
    // `piece`: its edges meet those of its neighbours, whatever the scale.
    void rectangle(const Texture* texture, const Rect& where, const Rect& area, Color color, bool flipX, bool flipY,
                   bool piece = false);
    void polygon(const Texture* texture, const Vertex* corners, int count);
    Color shade(Color color) const;
    const Texture* texture(const Frame& frame) const;
    double softRim(const Frame& frame) const;

    std::unique_ptr<Batches> batches_;
    DrawState state_;
    bool additive_ = false;
};
