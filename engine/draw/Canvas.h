#pragma once
// Records one frame as textured quads, batched by texture, in drawing order: global order first, then the order of recording.
// The clip rectangle is applied to each quad as it is recorded, so it also holds for nodes drawn out of tree order.

#include <memory>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/draw/Pictures.h"

// What a node inherits from its parents.
struct DrawState {
    Transform toWorld;
    Rect clip;          // in world points
    double opacity = 1;
    Color tint;
    bool grey = false;
};

struct Corner {
    Vec2 at;        // own points
    Vec2 picture;   // pixels of the texture
    Color color;
};

class Canvas {
public:
    // All take the node's own points; opacity, tint, grey and clip of the state are applied.
    void picture(const Frame& frame, const Rect& where, Color color = {}, bool flipX = false, bool flipY = false);
    // Nine-slice: `middle` is the part of the frame that stretches, in points of the unflipped picture.
    void sliced(const Frame& frame, const Rect& where, const Rect& middle, Color color = {}, bool flipX = false, bool flipY = false);
    void fill(const Rect& where, Color color);
    void triangles(const Texture* texture, const std::vector<Corner>& corners, const std::vector<int>& indices);  // null: plain colour
    void circle(Vec2 centre, double radius, Color color);
    void line(Vec2 from, Vec2 to, double width, Color color);
    void additive(bool on);  // for what follows in this node: source alpha onto one

    const DrawState& state() const { return state_; }
    void setState(const DrawState& state) { state_ = state; }
    void setOrder(int globalOrder);

    void clear(Size visible);
    size_t quadCount() const;
    size_t batchCount() const;
    void present(struct SDL_Renderer* to, double pixelsPerPoint, double pixelsHigh);  // hands the batches over

    Canvas();
    ~Canvas();

private:
    struct Batches;
    std::unique_ptr<Batches> batches_;
    DrawState state_;
};
