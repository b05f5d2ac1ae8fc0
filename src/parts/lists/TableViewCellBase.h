#pragma once
// A cell of a TableViewEx. It knows what it shows and the list that made it, and passes a click on. What stands in it
// is reached by name, like a panel's nodes.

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

    int idx = 0;                         // of the record that it shows
    TableViewEx* tableViewEx = nullptr;  // none in a list of several columns, whose rows are its cells
    Vec2 offset;                         // by which a fill moves what stands in the cell; (0, 0) before each
    double getShowHeight() const { return height_; }  // what the list gives it, extra space included

    void setLook(Ref<Node> look, Vec2 at = {});  // what it holds: its lower left corner stands there

    // Makes it the chosen cell of its list, which then calls `onCellClicked`. False without a list.
    bool dispatchCellClickEvent();
    void forceClickCell(int cellIdx);

    // `isFirstSelect`: the list itself has clicked, once, when it was first shown.
    virtual void onCellClicked(bool isFirstSelect);
    virtual void setSelected(bool /*isSelected*/, bool /*isFirst*/) {}  // isFirst: none was chosen before
    virtual void onTableViewDidScroll(TableView&) {}                    // at each step of a scroll: keep it cheap

protected:
    Ref<Node> newInstance() const override { return make<TableViewCellBase>(); }

private:
    friend class TableViewEx;
    struct Place {
        Weak<Node> child;
        Vec2 base;
    };
    void placeChildren();

    ClickHandler clickHandler_;
    int shownIndex_ = -1;  // in its list
    double height_ = 0;
    std::vector<Place> places_;    // where its children stood when it was first filled
    std::optional<Vec2> resting_;  // where it goes while it comes in
};
