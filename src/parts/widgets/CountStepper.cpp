/*
 * Changes a number by taps, by holding a button or by typing. With a text field, the field's text
 * is the current number and `count` parses it; otherwise `count_` holds it. Buttons and finished
 * typing go through `show`, which writes the limited number back. Call `build` first, then
 * `limit`, then `set`: until `limit` is called both limits are 1, so `set` would show 1.
 */
#include "src/parts/widgets/CountStepper.h"

#include <algorithm>
#include <utility>

#include "engine/io/Json.h"
#include "engine/text/TextField.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Animation.h"

namespace {
constexpr double kHoldSeconds = 0.5, kRepeatSeconds = 0.1, kFastRepeatSeconds = 0.01;
}

void CountStepper::build(Para para) {
    para_ = std::move(para);
    field_ = dynamic_cast<TextField*>(para_.number);
    if (field_) listenToField();
    bind(para_.minusButton, -1);
    bind(para_.plusButton, 1);
}

// The first characters that are typed replace the old number, wherever the caret is: typing 5 after 1 gives 5, not 15.
void CountStepper::listenToField() {
    using Event = TextField::Event;
    field_->onEvent([this](Event event) {
        const std::string text = field_->text();
        if (event == Event::began) oldText_ = text;
        if (event == Event::changed) {
            // Emptied at the first change, so that later characters are added normally.
            const std::string oldText = std::exchange(oldText_, {});
            if (text.size() > oldText.size() && !oldText.empty()) {
                const size_t typed = text.size() - oldText.size();
                // The new characters end at the caret. With 15 and the caret after the 1, typing 7
                // gives 175 with the caret at 2, so the part from 1, "7", is kept.
                field_->setText(text.substr(field_->caret() - typed, typed));
                field_->keyPressed(keyEnd);
            }
            // Only the reported number is limited here, not the text. Otherwise, with a minimum of
            // 10, a typed 2 would become 10 before the player could go on to 25.
            if (para_.changed) para_.changed(std::clamp(count(), min_, max_));  // for example, to update the price
        }
        if (event == Event::ended && !(para_.singleStep && text.empty())) set(count());
        if (para_.typing && (event == Event::began || event == Event::ended)) para_.typing(event == Event::began);
    });
}

void CountStepper::bind(Node* button, int by) {
    if (!button) return;
    if (para_.singleStep) button->onClick([this, by] { finishPress(by); });
    else button->onTouch([this, by](TouchPhase phase, const Touch&) { press(phase, by); });
}

void CountStepper::limit(int min, int max) {
    min_ = min;
    // `std::clamp` needs a minimum that isn't above the maximum, so limit(1, 0) allows just 1. The
    // number shown changes only at the next `set` or step.
    max_ = std::max(min, max);
}

int CountStepper::count() const {
    if (!field_) return count_;
    const double typed = Json(field_->text()).number(min_);
    // Keeps the conversion to int, and a step added to it, within range: 99999999999 becomes
    // 1000000000.
    return int(std::clamp<double>(typed, -1, 1e9));
}

void CountStepper::show(int count) {
    count_ = count;
    const std::string text = std::to_string(count);
    if (field_ && field_->text() != text) {
        // If the field is being edited while a button changes it, the next typed character
        // replaces this new number.
        oldText_ = text;
        field_->setText(text);
    } else if (auto* plain = dynamic_cast<Text*>(para_.number)) plain->setText(text);
}

void CountStepper::set(int count) {
    show(std::clamp(count, min_, max_));
    if (para_.changed) para_.changed(count_);
}

bool CountStepper::step(int by) {
    const int wanted = count() + by;
    show(std::clamp(wanted, min_, max_));
    if (wanted > max_ && para_.limitExceeded) para_.limitExceeded();
    // False if the limits cut the step. With a maximum of 10, the step from 9 to 10 gives true,
    // the next one false.
    return wanted == count_;
}

void CountStepper::press(TouchPhase phase, int by) {
    if (phase == TouchPhase::moved) return;
    Node* button = by < 0 ? para_.minusButton : para_.plusButton;
    // Ends a waiting or repeating timer at press and release. Moves return earlier, so a sliding
    // finger doesn't interrupt the repetition.
    button->cancel(timer_);
    if (para_.fastRepeat) {
        if (phase != TouchPhase::began) return;
        AM::playSound(TM::CLICK_BUT);
        set(count() + by);
        timer_ = button->after(kHoldSeconds, [this, button, by] { repeatSteps(button, by); });
        return;
    }
    if (phase == TouchPhase::began) {
        atLimit_ = false;
        timer_ = button->after(kHoldSeconds, [this, button, by] { repeatSteps(button, by); });
        return;
    }
    if (phase == TouchPhase::ended) AM::playSound(TM::CLICK_BUT);
    finishPress(by);
}

// Runs after the button was held long enough. The repeating timer takes the place of the single
// one in `timer_`, so `press` can cancel either.
void CountStepper::repeatSteps(Node* button, int by) {
    if (para_.fastRepeat) {
        timer_ = button->every(kFastRepeatSeconds, [this, by](double) { set(count() + by); });
        return;
    }
    timer_ = button->every(kRepeatSeconds, [this, button, by](double) {
        atLimit_ = !step(by);
        if (atLimit_) button->cancel(timer_);
    });
}

void CountStepper::finishPress(int by) {
    if (para_.stepped) para_.stepped();
    // If the repetition has already hit a limit, releasing the button must not step again, or
    // `limitExceeded` would be called twice.
    if (!atLimit_) step(by);
    if (para_.changed) para_.changed(count_);
}
