#pragma once
// The table on the farm's board: draws the dishes and boxes on its twelve plates. The player can drag a dish to another
// plate, onto an equal dish to merge them, or to the shop to sell it. It also merges dishes automatically. PigData has
// the content of the plates; the board calls `setItem` when it changes.

#include <array>
#include <functional>
#include <optional>

#include "engine/base/Geometry.h"
#include "src/screens/pig/PigData.h"

class Image;
class Node;

class PigTable {
public:
    struct Board {
        Node *plates, *shop;  // the parent of the plates; the button where dishes are sold
        Node* income;         // template of the text that shows the income of a dish
        // gets the world point of the dragged dish, and nothing when the drag ends
        std::function<void(std::optional<Vec2>)> onDragged;
        std::function<void(int index)> onPlateDrawn, onBoxTapped;  // `index` is the number of the plate
        std::function<void()> onMerge, onAdWatched;                // both count for the day's tasks
    };
    explicit PigTable(Board board);

    static Vec2 getPosByIndex(int index);  // of a plate, relative to the middle of the table
    Node* cell(int index) const { return cells_[size_t(index)].view; }
    int plateAt(Vec2 world) const;  // 0 if there is none

    // Draws a plate. With `init`, its income is first shown after a random delay.
    void setItem(int index, bool init = false, bool withAnimi = false);
    void outputMoneyShow(int index, bool showDelay);  // starts to show the income of a dish regularly
    void playHcAnimi(int start, int target, std::function<void()> done);
    void playHcFlash(int index) const;
    void algHC();  // merges two equal dishes, or opens a box if there are none
    bool isDragging() const { return pigSel_ != 0; }

private:
    struct Cell {
        Node *view = nullptr, *box = nullptr;
        Image *icon = nullptr, *light = nullptr;
        int incomeTimer = 0;
        bool hcState = false;  // whether it is in the animation of a merge
    };
    static PigData::Cell& plate(int index) { return PigData::pigDatas[size_t(index)]; }
    bool checkSaleFood(int index) const;
    void setItemHighlight(int index, bool on);
    void onTouchBegan(Vec2 point);
    void onTouchMoved(Vec2 point);
    void onTouchEnded(std::optional<Vec2> point);  // nothing if the system cancelled the touch
    void putBack(int index);
    void drop(int start, Vec2 point);
    void sell(int index);
    void resetPosition(int index) const;
    void merge(int start, int target);
    void finishMerge(int start, int target, int grade);
    void showBest() const;
    void showIncome(int index);  // shows the income once

    Board board_;
    std::array<Cell, PigData::maxCount + 1> cells_;
    int pigSel_ = 0;  // the plate whose dish is dragged, or 0
};
