#pragma once
// Copies of one node in a scroll view, for short lists that are made afresh at each change: in rows from the top, or in one
// row.
//
//     fillGrid(node<ScrollView>("heads"), headCell_, 7, {.columns = 3, .step = {70, 60}, .left = 30}, fill);

#include <algorithm>
#include <functional>

#include "engine/widgets/Scroll.h"

struct GridPara {
    int columns = 1;
    Vec2 step;
    double left = 0;       // where the first column stands
    bool centred = false;  // a last row that isn't full stands in the middle
};

inline void fillGrid(ScrollView* view, const Ref<Node>& sample, int count, const GridPara& para,
                     const std::function<void(Node* cell, int index)>& fill) {
    if (!view) return;
    view->removeChildren();
    const int rows = (count + para.columns - 1) / para.columns;
    const double high = std::max(view->height(), rows * para.step.y);
    view->setInnerSize({view->width(), high});
    for (int i = 0; i < count; ++i) {
        Ref<Node> cell = sample->clone();
        const int row = i / para.columns, missing = para.centred ? std::max(0, (row + 1) * para.columns - count) : 0;
        cell->setPosition(
            {para.left + (i % para.columns + missing / 2.) * para.step.x, high - (row + 0.5) * para.step.y});
        view->addChild(cell);
        fill(cell.get(), i);
    }
    view->setPercent({0, 0});
}

// Copies in one row of a sideways view, so many points apart: centred while they fit.
inline void fillRow(ScrollView* view, const Ref<Node>& sample, int count, double step,
                    const std::function<void(Node* cell, int index)>& fill) {
    if (!view) return;
    view->removeChildren();
    const double wide = std::max(view->width(), count * step), first = (wide - count * step) / 2;
    view->setInnerSize({wide, view->height()});
    view->setDraggable(wide > view->width());
    for (int i = 0; i < count; ++i) {
        Ref<Node> cell = sample->clone();
        cell->setVisible(true);
        cell->setPosition({first + (i + 0.5) * step, view->height() / 2});
        view->addChild(cell);
        fill(cell.get(), i);
    }
}
