#pragma once
// Draws the place of a match: the ground, its decorations, the light in the middle and the border. Each mode names its
// place (`Mode::place`), which is a row of res/tables/places.json.

#include "native/arena/Art.h"
#include "native/arena/Camera.h"

namespace arena {
class Scenery {
public:
    explicit Scenery(const std::string& place);

    // Draws in points of the world, below food and snakes. `age` is the time of all movements, in seconds.
    void draw(Canvas& canvas, const Camera& camera, const Snake& player, double radius, double age) const;
    void drawDarkCorners(Canvas& canvas, const Camera& camera) const;  // above everything, in points of the screen

    FrameRef map;  // a small picture of the whole place

private:
    // One kind of decoration. The world is divided into squares of `spacing` points, and a `share` of them gets one
    // each.
    struct Decoration {
        std::vector<FrameRef> pictures;
        double spacing, share, minWidth, maxWidth;  // points
        double swimSpeed;                           // points per second, on a circle; 0: it doesn't move
        double shyDistance;                         // points that it moves away from the player's head
        double maxTurn;                             // largest rotation to either side, in turns; 0: upright
        bool round;                                 // its upper side points away from the middle of the world
        bool outsideBorder;                         // it is outside the border, and wholly within its square
    };
    void drawGround(Canvas& canvas, const Camera& camera, const FrameRef& tile, double seam, Vec2 shift,
                    Color color) const;
    void drawLight(Canvas& canvas, double age) const;
    void drawDecorations(Canvas& canvas, const Camera& camera, const Decoration& decoration, int kind, Vec2 head,
                         double radius, double age) const;
    void drawBorder(Canvas& canvas, const Camera& camera, double radius, double age) const;

    FrameRef ground_, glints_, light_, dusk_;
    bool singleGround_;                 // the ground is one picture, as wide as the world; else tiles
    double lightWidth_, swayDistance_;  // points: the light's width, and how far its lower end sways
    Color outside_, rim_, rimLine_;
    std::vector<Decoration> decorations_;
};
}  // namespace arena
