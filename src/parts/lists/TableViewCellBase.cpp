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
    std::erase_if(places_, [this](const Place& place) { return !place.child || place.child->parent() != this; });
    for (const Ref<Node>& child : children()) {
        auto known = std::find_if(places_.begin(), places_.end(),
                                  [&](const Place& place) { return place.child.get() == child.get(); });
        if (known == places_.end()) known = places_.insert(known, {Weak<Node>(child), child->position()});
        child->setPosition(known->base + offset);
    }
}
