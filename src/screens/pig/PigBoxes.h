#pragma once
// The boxes that regularly fall on the farm's table: they wait for a free plate, land and are opened. The board owns
// and calls this class.

#include <array>
#include <cstdint>
#include <functional>

#include "engine/scene/CheckedPtr.h"
#include "src/screens/pig/PigData.h"

class Node;

class PigBoxes {
public:
    struct Board {
        Node* node = nullptr;                             // the owner of all timers; they end with it
        std::function<CheckedPtr<Node>(int index)> cell;  // the node of a plate; the box is in its child "animi"
        std::function<void()> sync;                       // reports the farm to the server at once
        std::function<void()> onAdWatched;                // counts for the day's tasks
    };
    explicit PigBoxes(Board board) : board_(std::move(board)) { restartTimers(); }

    // Starts the intervals between boxes again. Called when the board opens, and each second during the guide, so that
    // no box falls.
    void restartTimers();
    // Called each second after the guide. Boxes of the time when the app was away are due, too.
    void queueDueBoxes();
    void landNextBox();            // called each second; puts the next box on a free plate
    void onPlateDrawn(int index);  // starts the timer that opens a box by itself
    void tap(int index);
    // plays the animation, and replaces the box with a dish of this grade
    void open(int index, int grade, std::function<void()> onOpened = {});

    // Puts `count` boxes with a dish of `grade` on free plates, and the rest on the buy button.
    static void placeJuniorBoxes(int grade, int count);

private:
    void landFood(int index);
    void askHowToOpen(int index);
    void claimFood(int index);

    Board board_;
    std::array<int, PigData::maxCount + 1> openTimers_{};  // ids of the timers that open a box, by plate
    std::array<int64_t, 3> lastDue_{};                     // when the last box of each kind was due, in server time
    bool isJarRequested_ = false;
};
