#pragma once
// Two roads to a prize that the server has drawn: a wheel that turns until the prize stands at its top, and a light that
// runs from place to place and stops on it. Both end with their node, and then `stopped` is not called.
//
//     turnWheel(node("wheel"), {.prize = won, .prizes = 8, .stopped = [this] { showPrize(); }});
//     runLight(this, {.last = 50 + won,
//                     .paces = {{5, 0.1}, {47, 0.02}, {60, 0.2}},
//                     .light = [this](int count) { return lightSlot(placeAround(count, 10)), true; },
//                     .stopped = [this] { showPrize(); }});

#include <functional>
#include <vector>

#include "engine/scene/Action.h"

// Prizes are counted from 0, clockwise from the top of a wheel that has not turned yet. While it is quick, the wheel is faint
// before a child of its own, which shows it without its prizes.
struct WheelTurn {
    int prize = 0, prizes = 8;
    int turns = 20;  // whole ones, before the one that brings the prize to the top
    double seconds = 3;
    Ease ease = Ease::inOut4;
    bool upright = false;  // what lies on the wheel does not turn with it
    std::function<void()> stopped;
};
void turnWheel(Node* wheel, WheelTurn turn);
int prizeOnTop(const Node* wheel, int prizes);

// It counts from `first` to `last`. Between two counts it waits as long as the first pace says that holds for them.
struct LightRun {
    struct Pace {
        int below;  // for counts lower than this
        double seconds;
    };
    int first = 1, last = 1;
    std::vector<Pace> paces;
    std::function<bool(int count)> light;  // false: the run ends here, unfinished
    std::function<void()> stopped;
};
void runLight(Node* node, LightRun run);

// Where it is at a count, of places 1 to `places`: once round after the other, or from end to end and back.
int loopPlace(int count, int places);
int bouncePlace(int count, int places);
