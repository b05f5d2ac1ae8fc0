#pragma once
// A cell of a TableViewEx. It passes clicks to its list, and finds its child nodes by name, as a panel does.

#include <functional>
#include <optional>
#include <vector>

#include "engine/widgets/Scroll.h"
#include "src/parts/widgets/ByName.h"

class TableViewEx;

class TableViewCellBase : public TableCell, public ByName {
public:
    using ClickHandler = std::function<void(TableViewCellBase& cell, bool isFirstSelect)>;
    explicit TableViewCellBase(ClickHandler clickHandler = {}) : ByName(this), clickHandler_(std::move(clickHandler)) {}
    using ByName::setVisible;
    using Node::setVisible;

    int idx = 0;                         // of the record that it shows; set by the code that fills the cell
    TableViewEx* tableViewEx = nullptr;  // null in a list of several columns: only its rows belong to it
    Vec2 offset;                         // moves the cell's children; reset to (0, 0) before the cell is filled
    double getShowHeight() const { return height_; }  // including the list's padding

    // Adds the node that the player sees, with its lower left corner at `at`.
    void setLook(Ref<Node> look, Vec2 at = {});

    // Selects this cell in its list. Unless it was selected already, the list then calls `onCellClicked`. Returns false
    // if the cell has no list.
    bool dispatchCellClickEvent();
    void forceClickCell(int cellIdx);

    // `isFirstSelect` is true if there was no tap: the list has selected its initial cell by itself.
    virtual void onCellClicked(bool isFirstSelect);
    virtual void setSelected(bool /*isSelected*/, bool /*isFirst*/) {}  // isFirst: no cell was selected before
    virtual void onTableViewDidScroll(TableView&) {}  // called at each step of a scroll, so keep it fast

protected:
    Ref<Node> newInstance() const override { return make<TableViewCellBase>(); }

private:
    friend class TableViewEx;
    struct ChildPosition {
        Weak<Node> child;
        Vec2 position;
    };
    void placeChildren();

    ClickHandler clickHandler_;
    int shownIndex_ = -1;  // the list's index of this cell
    double height_ = 0;
    std::vector<ChildPosition> childPositions_;  // without `offset`
    std::optional<Vec2> targetPosition_;         // set while the cell slides in
};
