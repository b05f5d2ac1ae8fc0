#pragma once
// The arena's pictures: those of its own, and the parts of a snake by its skin; and how one of them is drawn.

#include <map>
#include <vector>

#include "engine/draw/Pictures.h"
#include "match/World.h"

class Canvas;

namespace arena {
Color faded(Color color, double alpha);
// With its middle there, so wide. Null draws nothing.
void drawSprite(Canvas& canvas, const FrameRef& frame, Vec2 at, double width, Color color = {});
void drawRotated(Canvas& canvas, const FrameRef& frame, Vec2 at, double width, double heading, Color color = {});

// A skin's parts from the head to the end. A few stand at the front, some repeat, one may close the body.
struct SkinLook {
    FrameRef head;
    std::vector<FrameRef> front, body;
    FrameRef end;
    const FrameRef& part(int index, bool last) const;  // from 1, behind the head
    std::vector<int> foodVariants;                     // looks of food in the colours of its body
    std::optional<Color> color;                        // of its body
};

class Art {
public:
    Art();

    const SkinLook& skin(int id);
    int foodVariant(const Food& food);  // one of `food`
    Color color(int skin);              // of its body, bright
    static Color foodColor(int look);
    static std::vector<int> skins();  // that the table of skins knows

    FrameRef glow, shadow, disc, gloss, ripple, spark, ring, star, dizzy, arrow, bubble, crown, alert, lotus, helmet;
    std::vector<FrameRef> food;

private:
    SkinLook& find(int skin);
    std::map<int, SkinLook> skins_;
};
}  // namespace arena
