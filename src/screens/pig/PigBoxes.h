#pragma once
// The boxes that come to the farm's table by themselves: how they fall, wait for a free plate, land and open. The board owns
// one and tells it what happens.

#include <array>
#include <cstdint>
#include <functional>

#include "src/screens/pig/PigData.h"

class Node;

class PigBoxes {
public:
    struct Board {
        Node* node = nullptr;                  // all that waits here ends with it
        std::function<Node*(int index)> cell;  // the view of a plate, with its box in "animi"
        std::function<void()> sync;            // the server learns at once
        std::function<void()> onAdWatched;     // which counts for the day's orders
    };
    explicit PigBoxes(Board board) : board_(std::move(board)) { restartTimers(); }

    // The time counts from now on: as the board opens, and as long as the guide keeps boxes away.
    void restartTimers();
    // Each second after that: what has come due, also while the app was away. `land`: always; the first that waits comes to
    // the table.
    void count();
    void landNextBox();
    void onPlateDrawn(int index);  // the plate was drawn anew: a box on it opens by itself after a while
    void tap(int index);
    void open(int index, int grade, std::function<void()> done = {});  // with its animation, into a dish of that grade

    // So many shown junior boxes of that grade, on free plates first and the rest on the buy button.
    static void placeJuniorBoxes(int grade, int count);

private:
    void landFood(int index);
    void askHowToOpen(int index);
    void claimFood(int index);

    Board board_;
    std::array<int, PigData::maxCount + 1> openTimers_{};  // what waits to open a box, by plate
    std::array<int64_t, 3> lastDue_{};                     // of each kind, by the server's clock
    bool landing_ = false;
};
