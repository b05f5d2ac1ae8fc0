#pragma once
// How many? Minus and plus beside a number, which may be one to type into. A button that is held
// down goes on by itself, unless it is plain.
//
//     count_.build({.less = node("btn_less"), .more = node("btn_more"), .number = node("count"),
//                   .changed = [this](int count) { showPrice(count * kPrice); }});
//     count_.limit(1, most);
//     count_.set(10);

#include <functional>
#include <string>

#include "engine/input/Touch.h"

class TextField;

class CountStepper {
public:
    struct Para {
        Node *minusButton = nullptr, *plusButton = nullptr;
        Node* number = nullptr;                  // a text or a field
        std::function<void(int count)> changed;  // each digit that is typed; a held button when it is let go
        std::function<void()> stepped;           // a button was let go
        std::function<void()> full;              // more than the most was asked for
        std::function<void(bool on)> typing;     // begins, ends
        bool singleStep = false;                 // silent, one step a tap, and a field that was emptied stays so
        bool fastRepeat = false;                 // it counts from the press on, many steps a second, and tells each
    };
    void build(Para para);  // in the screen that holds this as a member
    void limit(int least, int most);
    void set(int count);  // within the limits; calls `changed`
    int count() const;    // as shown; what is no number counts as the least

private:
    void bind(Node* button, int by);
    void listen();
    void press(TouchPhase phase, int by);
    void finishPress(int by);
    bool step(int by);  // false: it was at the end
    void show(int count);

    Para para_;
    TextField* field_ = nullptr;
    int least_ = 1, most_ = 1, count_ = 1;
    int timer_ = 0;
    std::string before_;  // in the field: what is typed first takes its place
    bool atEnd_ = false;
};
