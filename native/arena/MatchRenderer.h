#pragma once
// Draws a match as the camera sees it: the scenery, food, snakes and effects.

#include "native/arena/ChallengeRenderer.h"
#include "native/arena/Cosmetics.h"
#include "native/arena/Effects.h"
#include "native/arena/Scenery.h"

namespace arena {
inline constexpr Color kTeammateColor = Color::hex(0x9DF5B4);  // for the names and outlines of the player's team

class MatchRenderer {
public:
    MatchRenderer(Match& match, Art& art, Effects& effects, Size screen);

    void tick();
    void draw(Canvas& canvas);
    const Camera& camera() const { return camera_; }
    const Scenery& scenery() const { return scenery_; }
    const ChallengeRenderer& challengeRenderer() const { return challengeRenderer_; }

private:
    void drawFood(Canvas& canvas);
    void drawSnakes(Canvas& canvas);
    void findBody(const Snake& snake);
    void drawSnake(Canvas& canvas, const Snake& snake);
    void drawHead(Canvas& canvas, const Snake& snake, Color color);
    void drawStatusIcons(Canvas& canvas, const Snake& snake, bool leads);
    void drawCrashedHeads(Canvas& canvas);
    void drawSparks(Canvas& canvas, bool below);  // `below`: those under the snakes; else those above

    Match& match_;
    Art& art_;
    Effects& effects_;
    Camera camera_;
    Scenery scenery_;
    ChallengeRenderer challengeRenderer_;
    Cosmetics cosmetics_;
    double age_ = 0;
    std::vector<const Snake*> visibleSnakes_;  // in drawing order: the longest first, the player last

    // A part of a body that is on the screen.
    struct Part {
        Vec2 at;
        int index;  // counts from 1, behind the head
        double heading;
        bool last;
    };
    std::vector<Part> body_;  // of the snake that is being drawn, from the tail to the head
};
}  // namespace arena
