#pragma once
// Fills a scroll view with copies of a node, in rows from the top or in a single row. For short lists, which are built
// again after each change.
//
//     fillGrid(node<ScrollView>("heads"), headCell_, 7, {.columns = 3, .step = {70, 60}, .left = 30}, fill);

#include <algorithm>
#include <functional>

#include "engine/widgets/Scroll.h"

struct GridPara {
    int columns = 1;
    Vec2 step;             // from the middle of one cell to the next
    double left = 0;       // x of the first column
    bool centred = false;  // centres the last row if it isn't full
};

inline void fillGrid(ScrollView* view, const Ref<Node>& sample, int count, const GridPara& para,
                     const std::function<void(Node* cell, int index)>& fill) {
    if (!view) return;
    view->removeChildren();
    const int rows = (count + para.columns - 1) / para.columns;
    const double contentHeight = std::max(view->height(), rows * para.step.y);
    view->setInnerSize({view->width(), contentHeight});
    for (int i = 0; i < count; ++i) {
        Ref<Node> cell = sample->clone();
        const int row = i / para.columns, missing = para.centred ? std::max(0, (row + 1) * para.columns - count) : 0;
        cell->setPosition(
            {para.left + (i % para.columns + missing / 2.) * para.step.x, contentHeight - (row + 0.5) * para.step.y});
        view->addChild(cell);
        fill(cell.get(), i);
    }
    view->setPercent({0, 0});
}

// Puts the copies into one row of a horizontal view, their middles `step` points apart. The row is centred if it fits
// into the view.
inline void fillRow(ScrollView* view, const Ref<Node>& sample, int count, double step,
                    const std::function<void(Node* cell, int index)>& fill) {
    if (!view) return;
    view->removeChildren();
    const double contentWidth = std::max(view->width(), count * step), left = (contentWidth - count * step) / 2;
    view->setInnerSize({contentWidth, view->height()});
    view->setDraggable(contentWidth > view->width());
    for (int i = 0; i < count; ++i) {
        Ref<Node> cell = sample->clone();
        cell->setVisible(true);
        cell->setPosition({left + (i + 0.5) * step, view->height() / 2});
        view->addChild(cell);
        fill(cell.get(), i);
    }
}
