#include "native/arena/Controls.h"

#include "engine/draw/Canvas.h"
#include "engine/input/Touch.h"

namespace arena {
namespace {
constexpr Vec2 kStickAt{168, 158}, kBoostAt{138, 142};  // from the nearer lower corner
constexpr double kStickReach = 72, kStickSize = 180, kKnobSize = 92;
constexpr double kStickSide = 0.42, kStickHeight = 0.72;  // shares of the screen in which a finger takes the stick
constexpr double kLeanDistance = 40;                      // of the knob, while nobody holds it
constexpr double kLeanShare = 0.25;                       // of the remaining way, each tick
constexpr double kDeadZone = 9;                           // shorter pulls and mouse movements are ignored
constexpr double kBoostSize = 200, kBoostReach = 92;
constexpr double kNearHead = 24;  // a finger or mouse that is nearer gives no direction
}  // namespace

Controls::Controls(bool stickOnTheLeft)
    : stickLeft_(stickOnTheLeft),
      stickPicture_(Pictures::find("arena/stick")),
      knobPicture_(Pictures::find("arena/knob")),
      boostPicture_(Pictures::find("arena/boost")) {
    setAnchor({0, 0});
}

void Controls::onEnter() {
    stopMouseSteering();  // the mouse still points at the button that began the match
    onTouch([this](TouchPhase phase, const Touch& touch) { handleFinger(phase, touch); });
    onKey([this](int key, bool) {
        if (key != keySpace) stopMouseSteering();
    });
    onTick([this](double) {
        adoptTouch();
        pressed_ += ((boost() ? 1 : 0) - pressed_) * 0.3;
    });
}

void Controls::stopMouseSteering() { restingMouse_ = Input::mousePoint(); }

Vec2 Controls::restingStick() const { return {stickLeft_ ? kStickAt.x : width() - kStickAt.x, kStickAt.y}; }
Vec2 Controls::boostButton() const { return {stickLeft_ ? width() - kBoostAt.x : kBoostAt.x, kBoostAt.y}; }

const Controls::Finger* Controls::finger(Use use) const {
    for (const auto& [id, finger] : fingers_) {
        if (finger.use == use) return &finger;
    }
    return nullptr;
}

Controls::Use Controls::useOf(Vec2 point) const {
    if ((point - boostButton()).length() < kBoostReach) return Use::boost;
    const double sideShare = (stickLeft_ ? point.x : width() - point.x) / width();
    const bool atStick = sideShare < kStickSide && point.y < height() * kStickHeight;
    if (Input::mousePoint()) return (point - restingStick()).length() < kStickSize / 2 ? Use::stick : Use::boost;
    if (atStick && !finger(Use::stick)) return Use::stick;
    return finger(Use::stick) || finger(Use::point) ? Use::boost : Use::point;
}

void Controls::handleFinger(TouchPhase phase, const Touch& touch) {
    const auto known = fingers_.find(touch.finger);
    if (phase == TouchPhase::began) {
        const Use use = useOf(touch.point);
        fingers_[touch.finger] = {use, touch.point};
        if (use == Use::stick) {
            stick_ = touch.point;
            knob_ = {};
        }
        if (onTouched) onTouched();
    } else if (known == fingers_.end()) {
        return;
    } else if (phase == TouchPhase::moved) {
        known->second.point = touch.point;
        if (known->second.use == Use::stick) pullStick(touch.point);
    } else {
        fingers_.erase(known);
    }
}

// Lets a finger that was already down take the stick as soon as it is pulled, such as a thumb that waited for a window
// to close.
void Controls::adoptTouch() {
    if (finger(Use::stick) || Input::mousePoint()) return;
    const auto touch = Input::adoptTouch(*this);
    if (!touch || useOf(touch->start) != Use::stick) return;
    fingers_[touch->finger] = {Use::stick, touch->point};
    stick_ = touch->start;
    pullStick(touch->point);
}

// If the finger goes beyond the stick's reach, the stick follows it. So the way back is always short.
void Controls::pullStick(Vec2 finger) {
    knob_ = finger - stick_;
    const double pull = knob_.length();
    if (pull <= kStickReach) return;
    knob_ = knob_ * (kStickReach / pull);
    stick_ = finger - knob_;
}

// If the player steers without the stick, its knob leans in that direction.
std::optional<double> Controls::heading(Vec2 head) {
    const auto mouse = Input::mousePoint();
    if (mouse && restingMouse_ && (*mouse - *restingMouse_).length() > kDeadZone) restingMouse_.reset();
    const auto target = targetHeading(head);
    if (finger(Use::stick)) return target;
    const Vec2 lean = target ? Vec2{std::cos(*target), std::sin(*target)} * kLeanDistance : Vec2{};
    knob_ = knob_ + (lean - knob_) * kLeanShare;
    return target;
}

std::optional<double> Controls::targetHeading(Vec2 head) const {
    auto angleOf = [](Vec2 v) { return std::atan2(v.y, v.x); };
    if (finger(Use::stick)) return knob_.length() > kDeadZone ? std::optional(angleOf(knob_)) : std::nullopt;
    if (const Finger* pointer = finger(Use::point)) {
        return (pointer->point - head).length() > kNearHead ? std::optional(angleOf(pointer->point - head))
                                                            : std::nullopt;
    }
    auto pressed = [](Key key) { return double(Input::isKeyDown(key)); };
    const Vec2 keys{pressed(keyRight) - pressed(keyLeft), pressed(keyUp) - pressed(keyDown)};
    if (keys != Vec2{}) return angleOf(keys);
    const auto mouse = Input::mousePoint();
    if (mouse && !restingMouse_ && (*mouse - head).length() > kNearHead) return angleOf(*mouse - head);
    return {};
}

bool Controls::boost() const { return Input::isKeyDown(keySpace) || finger(Use::boost); }

void Controls::draw(Canvas& canvas) {
    auto picture = [&](const FrameRef& frame, Vec2 at, double size, uint8_t alpha) {
        if (frame) canvas.drawPicture(*frame, {at.x - size / 2, at.y - size / 2, size, size}, {255, 255, 255, alpha});
    };
    const bool held = finger(Use::stick);
    const Vec2 stick = held ? stick_ : restingStick();
    picture(stickPicture_, stick, kStickSize, held ? 255 : 170);
    picture(knobPicture_, stick + knob_, kKnobSize, held ? 255 : 190);
    picture(boostPicture_, boostButton(), kBoostSize * (1 - 0.1 * pressed_), canBoost ? 235 : 90);
}
}  // namespace arena
