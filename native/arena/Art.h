#pragma once
// Finds the arena's pictures and the parts of each skin, and draws single pictures.

#include <map>
#include <vector>

#include "engine/draw/Pictures.h"
#include "match/World.h"

class Canvas;

namespace arena {
Color faded(Color color, double alpha);
// Draws a picture with its centre at `at`, or nothing if `frame` is null.
void drawSprite(Canvas& canvas, const FrameRef& frame, Vec2 at, double width, Color color = {});
void drawRotated(Canvas& canvas, const FrameRef& frame, Vec2 at, double width, double heading, Color color = {});

// The parts of a skin, from the head to the tail. `front` comes once behind the head, `body` repeats, and `end` may
// close the body.
struct SkinLook {
    FrameRef head;
    std::vector<FrameRef> front, body;
    FrameRef end;
    const FrameRef& part(int index, bool last) const;  // `index` counts from 1, behind the head
    std::vector<int> foodVariants;                     // of food in the colours of the body
    std::optional<Color> color;                        // of the body
};

class Art {
public:
    Art();

    const SkinLook& skin(int id);
    int foodVariant(const Food& food);  // an index into `food`
    Color color(int skin);              // of the skin's body, bright
    static Color foodColor(int variant);
    static std::vector<int> skins();  // all ids in the table of skins

    FrameRef glow, shadow, disc, gloss, ripple, spark, ring, star, dizzy, arrow, bubble, crown, alert, lotus, helmet;
    std::vector<FrameRef> food;

private:
    SkinLook& find(int skin);
    std::map<int, SkinLook> skins_;
};
}  // namespace arena
