#pragma once
// Lets the player steer. On one side of the screen, a finger holds the stick. Elsewhere, the snake turns to the finger.
// A second finger, the button or the space bar boosts. A mouse steers without being pressed, and boosts while it is
// pressed. The arrow keys work, too.

#include <map>
#include <optional>

#include "engine/draw/Pictures.h"
#include "engine/scene/Node.h"

namespace arena {
class Controls : public Node {
public:
    explicit Controls(bool stickOnTheLeft);
    void onEnter() override;
    void draw(Canvas& canvas) override;

    // Returns nothing if the snake should keep its heading. `head` is its position on the screen.
    std::optional<double> heading(Vec2 head);
    bool boost() const;
    Vec2 boostButton() const;
    void stopMouseSteering();  // until the mouse is moved
    std::function<void()> onTouched;
    bool canBoost = true;  // false: the button is faint

private:
    enum class Use : uint8_t { stick, boost, point };
    struct Finger {
        Use use;
        Vec2 point;
    };
    Use useOf(Vec2 point) const;
    const Finger* finger(Use use) const;
    std::optional<double> targetHeading(Vec2 head) const;
    void handleFinger(TouchPhase phase, const Touch& touch);
    void adoptTouch();
    void pullStick(Vec2 finger);
    Vec2 restingStick() const;

    bool stickLeft_;
    std::map<int, Finger> fingers_;
    Vec2 stick_, knob_;  // the stick's centre while a finger holds it, and the knob's distance from there
    std::optional<Vec2> restingMouse_;  // the mouse doesn't steer while it stays here
    double pressed_ = 0;                // 0..1: how far the boost button is pressed
    FrameRef stickPicture_, knobPicture_, boostPicture_;
};
}  // namespace arena
