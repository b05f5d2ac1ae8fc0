#pragma once
// Two ways to reveal a prize that the server has drawn: a wheel turns until the prize is at its top, or a light moves
// from place to place and stops at it. If the node is removed before the end, `stopped` isn't called.
//
//     turnWheel(node("wheel"), {.prize = won, .prizes = 8, .stopped = [this] { showPrize(); }});
//     runLight(this, {.last = 50 + won,
//                     .paces = {{5, 0.1}, {47, 0.02}, {60, 0.2}},
//                     .light = [this](int count) { return lightSlot(loopPlace(count, 10)); },
//                     .stopped = [this] { showPrize(); }});

#include <functional>
#include <vector>

#include "engine/scene/Action.h"
#include "engine/scene/CheckedPtr.h"

// Prizes count from 0, clockwise from the top of a wheel that has not been turned yet. A fast wheel is nearly
// invisible. Instead, a blurred wheel without prizes is shown.
struct WheelTurn {
    int prize = 0, prizes = 8;
    int turns = 20;  // full turns before the last one, which brings the prize to the top
    double seconds = 3;
    Ease ease = Ease::inOut4;
    bool keepsPrizesUpright = false;  // the wheel's children don't rotate with it
    std::function<void()> stopped;
};
void turnWheel(CheckedPtr<Node> wheel, WheelTurn turn);
int prizeOnTop(const Node* wheel, int prizes);  // index of the prize at the top

// The light counts from `first` to `last`. The first pace whose `below` is greater than the count says how long it
// waits until the next count.
struct LightRun {
    struct Pace {
        int below;
        double seconds;
    };
    int first = 1, last = 1;
    std::vector<Pace> paces;
    std::function<bool(int count)> light;  // lights the place for this count; false ends the run without `stopped`
    std::function<void()> stopped;
};
void runLight(Node* node, LightRun run);

// Return the place for a count, from 1 to `places`: in a loop, or back and forth.
int loopPlace(int count, int places);
int bouncePlace(int count, int places);
