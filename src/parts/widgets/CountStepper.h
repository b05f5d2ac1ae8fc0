#pragma once
// Lets the player choose a number, with a minus and a plus button and perhaps a text field. A button that is held down
// repeats its step.
//
//     count_.build({.minusButton = node("btn_less"), .plusButton = node("btn_more"), .number = node("count"),
//                   .changed = [this](int count) { showPrice(count * kPrice); }});
//     count_.limit(1, maxCount);
//     count_.set(10);

#include <functional>
#include <string>

#include "engine/input/Touch.h"

class TextField;

class CountStepper {
public:
    struct Para {
        Node *minusButton = nullptr, *plusButton = nullptr;
        Node* number = nullptr;                  // a Text or a TextField
        std::function<void(int count)> changed;  // called after each typed character, and when a button is released
        std::function<void()> stepped;           // called when a button is released
        std::function<void()> limitExceeded;     // called if the player wants more than the maximum
        std::function<void(bool on)> typing;     // called when typing begins and ends
        bool singleStep = false;                 // one step for each tap, without a sound; a field may stay empty
        // Makes the first step when the button is pressed, not released, and repeats much faster. Calls `changed` each
        // time.
        bool fastRepeat = false;
    };
    void build(Para para);  // call this in the screen that has the CountStepper as a member
    void limit(int min, int max);
    void set(int count);  // limits the number, and calls `changed`
    int count() const;    // as shown; the minimum if the text isn't a number

private:
    void bind(Node* button, int by);
    void listenToField();
    void press(TouchPhase phase, int by);
    void repeatSteps(Node* button, int by);
    void finishPress(int by);
    bool step(int by);  // false if that would exceed a limit
    void show(int count);

    Para para_;
    TextField* field_ = nullptr;
    int min_ = 1, max_ = 1, count_ = 1;
    int timer_ = 0;
    std::string oldText_;  // the field's text when typing began
    bool atLimit_ = false;
};
