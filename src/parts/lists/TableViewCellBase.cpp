/*
 * Links a cell to its list and keeps its contents in place over repeated fills. Clicks go up to
 * the list, which decides whether the choice changes and then calls `onCellClicked` here.
 */
#include "src/parts/lists/TableViewCellBase.h"

#include "src/parts/lists/TableViewEx.h"
#include "src/parts/widgets/Layout.h"

bool TableViewCellBase::dispatchCellClickEvent() {
    if (!tableViewEx) return false;
    tableViewEx->handleCellClicked(*this);
    return true;
}

void TableViewCellBase::forceClickCell(int cellIdx) {
    if (tableViewEx) tableViewEx->forceClickCell(cellIdx);
}

void TableViewCellBase::onCellClicked(bool isFirstSelect) {
    if (clickHandler_) clickHandler_(*this, isFirstSelect);
}

void TableViewCellBase::setLook(Ref<Node> look, Vec2 at) {
    AM::setCorner(look, at);
    addChild(look);
}

void TableViewCellBase::placeChildren() {
    std::erase_if(childPositions_,
                  [this](const ChildPosition& entry) { return !entry.child || entry.child->parent() != this; });
    for (const Ref<Node>& child : children()) {
        auto entryOfChild = std::find_if(childPositions_.begin(), childPositions_.end(),
                                         [&](const ChildPosition& entry) { return entry.child.get() == child.get(); });
        // A child's position when first seen is its base, and each fill adds the offset to that
        // base: with an offset of 20, a child at 5 stands at 25 after every fill, not at 45 after
        // the second.
        if (entryOfChild == childPositions_.end())
            entryOfChild = childPositions_.insert(entryOfChild, {Weak<Node>(child), child->position()});
        child->setPosition(entryOfChild->position + offset);
    }
}
