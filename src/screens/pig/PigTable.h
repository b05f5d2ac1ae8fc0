#pragma once
// The table on the farm's board: draws the dishes and boxes on its twelve plates. The player drags a dish to another
// plate, onto an equal dish to merge them (`HC`, 合成), or to the shop to sell it. The content of the plates is in
// PigData.

#include <array>
#include <functional>
#include <optional>

#include "engine/base/Geometry.h"
#include "engine/scene/CheckedPtr.h"
#include "src/screens/pig/PigData.h"

class Image;
class Node;

class PigTable {
public:
    struct Board {
        CheckedPtr<Node> plates, shop;  // parent of the plates; button that sells dishes
        CheckedPtr<Node> income;        // template of the text with a dish's income
        // gets the world point of the dragged dish, nothing at the end
        std::function<void(std::optional<Vec2>)> onDragged;
        std::function<void(int index)> onPlateDrawn, onBoxTapped;
        std::function<void()> onMerge, onAdWatched;  // both count for the day's tasks
    };
    explicit PigTable(Board board);

    static Vec2 getPosByIndex(int index);  // relative to the middle of the table
    CheckedPtr<Node> cell(int index) const { return cells_[size_t(index)].view; }
    int plateAt(Vec2 world) const;  // 0 if there is none

    // Draws a plate. With `init`, its income first shows after a random delay.
    void setItem(int index, bool init = false, bool withAnimi = false);
    void outputMoneyShow(int index, bool showDelay);  // shows the income again and again
    void playHcAnimi(int start, int target, std::function<void()> onMerged);
    void playHcFlash(int index) const;
    void algHC();  // merges two dishes, or opens a box if there are no equal ones
    bool isDragging() const { return pigSel_ != 0; }

private:
    struct Cell {
        CheckedPtr<Node> view, box;
        CheckedPtr<Image> icon, light;
        int incomeTimer = 0;
        bool hcState = false;  // whether it is being merged
    };
    static PigData::Cell& plate(int index) { return PigData::pigDatas[size_t(index)]; }
    bool checkSaleFood(int index) const;
    void setItemHighlight(int index, bool on);
    void onTouchBegan(Vec2 point);
    void onTouchMoved(Vec2 point);
    void onTouchEnded(std::optional<Vec2> point);  // nothing: cancelled by the system
    void putBack(int index);
    void drop(int start, Vec2 point);
    void sell(int index);
    void resetPosition(int index) const;
    void merge(int start, int target);
    void finishMerge(int start, int target, int grade);
    void showBest() const;
    void showIncome(int index);  // shows it once

    Board board_;
    std::array<Cell, PigData::maxCount + 1> cells_;
    int pigSel_ = 0;  // plate of the dragged dish, or 0
};
