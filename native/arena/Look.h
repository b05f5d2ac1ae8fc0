#pragma once
// Draws a match as the camera sees it: the place, food, snakes and effects.

#include "native/arena/Effects.h"
#include "native/arena/Finery.h"
#include "native/arena/Marks.h"
#include "native/arena/Scenery.h"

namespace arena {
inline constexpr Color kFriend = Color::hex(0x9DF5B4);  // mates: their names, and the line around them

class Look {
public:
    Look(Match& match, Art& art, Effects& effects, Size screen);

    void tick();
    void draw(Canvas& canvas);
    const Camera& camera() const { return camera_; }
    const Scenery& scenery() const { return scenery_; }
    const Marks& marks() const { return marks_; }

private:
    void food(Canvas& canvas);
    void snakes(Canvas& canvas);
    void findBody(const Snake& snake);
    void snake(Canvas& canvas, const Snake& snake);
    void head(Canvas& canvas, const Snake& snake, Color color);
    void signs(Canvas& canvas, const Snake& snake, bool leads);
    void fallen(Canvas& canvas);
    void sparks(Canvas& canvas, bool below);  // the snakes, or above them

    Match& match_;
    Art& art_;
    Effects& effects_;
    Camera camera_;
    Scenery scenery_;
    Marks marks_;
    Finery finery_;
    double age_ = 0;
    std::vector<const Snake*> shown_;  // the longest first, the player last

    // The parts of a body that are on the screen, from its end to the head: each lies on the one behind it.
    struct Part {
        Vec2 at;
        int index;  // from the head
        double heading;
        bool last;
    };
    std::vector<Part> body_;  // of the snake that is being drawn
};
}  // namespace arena
