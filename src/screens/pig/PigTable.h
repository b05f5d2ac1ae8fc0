#pragma once
// The farm's twelve plates as the player sees them: what lies on each and earns, dragging it onto another plate, an equal
// dish or the shop, and merging by itself. What a cell holds is PigData's; the board tells when it has changed.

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
        Node *plates, *shop;                                 // where the plates stand; where dishes are sold
        Node* income;                                        // the rising text's template
        std::function<void(std::optional<Vec2>)> onDragged;  // something is, to there; none: no longer
        std::function<void(int index)> onPlateDrawn, onBoxTapped;
        std::function<void()> onMerge, onAdWatched;  // which count for the day's tasks
    };
    explicit PigTable(Board board);

    static Vec2 getPosByIndex(int index);  // of a plate, from the middle of the table
    Node* cell(int index) const { return cells_[size_t(index)].view; }
    int plateAt(Vec2 world) const;  // 0: none

    void setItem(int index, bool init = false, bool withAnimi = false);
    void outputMoneyShow(int index, bool showDelay);  // what it earns floats up
    void playHcAnimi(int start, int target, std::function<void()> done);
    void playHcFlash(int index) const;
    void algHC();  // merges one pair, or opens a box
    bool isDragging() const { return pigSel_ != 0; }

private:
    struct Cell {
        Node *view = nullptr, *box = nullptr;
        Image *icon = nullptr, *light = nullptr;
        int incomeTimer = 0;   // its schedule
        bool hcState = false;  // in a merge's animation
    };
    static PigData::Cell& plate(int index) { return PigData::pigDatas[size_t(index)]; }
    bool checkSaleFood(int index) const;
    void setItemHighlight(int index, bool on);
    void onTouchBegan(Vec2 point);
    void onTouchMoved(Vec2 point);
    void onTouchEnded(std::optional<Vec2> point);  // none: the system took it away
    void putBack(int index);
    void drop(int start, Vec2 point);
    void sell(int index);
    void resetPosition(int index) const;
    void merge(int start, int target);
    void showBest() const;
    void showIncome(int index);  // as its income floats up

    Board board_;
    std::array<Cell, PigData::maxCount + 1> cells_;
    int pigSel_ = 0;
};
