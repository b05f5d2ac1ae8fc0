#pragma once
// A number with a minus and a plus button, with which the player chooses how many. The number may also be a text field.
// A button that is held down repeats its step, unless `singleStep` is set.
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
        std::function<void()> full;              // called if the player wants more than the maximum
        std::function<void(bool on)> typing;     // called when typing begins and ends
        bool singleStep = false;  // a tap changes the number by one, without a sound, and a field may stay empty
        // The first step comes when the button is pressed, then many a second, each with a call of `changed`.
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
    void finishPress(int by);
    bool step(int by);  // false: the limit was reached before
    void show(int count);

    Para para_;
    TextField* field_ = nullptr;
    int min_ = 1, max_ = 1, count_ = 1;
    int timer_ = 0;
    std::string oldText_;  // in the field when typing began; the first typed characters replace it
    bool atLimit_ = false;
};
