#pragma once
// How the player steers. A finger on the steering side holds the stick; elsewhere the snake turns to the finger. A
// second finger, the button or the space bar boost. A mouse leads without being pressed, and boosts when it is. Arrow
// keys work, too.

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

    std::optional<double> heading(Vec2 head);  // none: as it was. `head`: where it is on the screen
    bool boost() const;
    Vec2 boostButton() const;
    void stopMouseSteering();  // the mouse steers no more until it is moved
    std::function<void()> onTouched;
    bool canBoost = true;  // else the button is faint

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
    Vec2 stick_, knob_;                 // where a finger has put the stick, and how far it is pulled
    std::optional<Vec2> restingMouse_;  // here it was let go of
    double pressed_ = 0;                // 0..1: the button sinks in
    FrameRef stickPicture_, knobPicture_, boostPicture_;
};
}  // namespace arena
