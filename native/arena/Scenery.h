#pragma once
// Where a match takes place: the ground, what lies and swims on it, the light in its middle, the border. All of it is a
// row of res/tables/places.json, which a mode names (Mode::place).

#include "native/arena/Art.h"
#include "native/arena/Camera.h"

namespace arena {
class Scenery {
public:
    explicit Scenery(const std::string& place);

    // In points of the world, below everything that plays a part; `age` in seconds.
    void draw(Canvas& canvas, const Camera& camera, const Snake& player, double radius, double age) const;
    void drawDarkCorners(Canvas& canvas, const Camera& camera) const;  // dark corners over all, in points of the screen

    FrameRef map;  // the whole place, small

private:
    // One kind of thing, strewn over the ground: one in each square of `every` points, or in a `share` of them.
    struct Decoration {
        std::vector<FrameRef> pictures;
        double spacing, share, leastWidth, mostWidth;  // points; the two last ones its width
        double swimSpeed;                              // points a second, in a round; 0: it lies still
        double shyDistance;                            // so far it gives way to the player's head
        double mostTurn;                               // to either side that it may lie turned; 0: upright
        bool round;          // it curves around the middle of the world, its upper side outwards
        bool outsideBorder;  // the border, wholly within its square
    };
    void drawGround(Canvas& canvas, const Camera& camera, const FrameRef& tile, double seam, Vec2 shift,
                    Color color) const;
    void drawLight(Canvas& canvas, double age) const;
    void drawDecorations(Canvas& canvas, const Camera& camera, const Decoration& thing, int kind, Vec2 head,
                         double radius, double age) const;
    void drawBorder(Canvas& canvas, const Camera& camera, double radius, double age) const;

    FrameRef ground_, glints_, light_, dusk_;
    bool singleGround_;                // the ground is one picture, as wide as the world; else tiles
    double lightWide_, swayDistance_;  // points; the last one: how far its foot does
    Color outside_, rim_, rimLine_;
    std::vector<Decoration> decorations_;
};
}  // namespace arena
