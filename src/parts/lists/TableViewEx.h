#pragma once
// The game's list: a table that fills a host node, uses its cells again, keeps its place when the records change, lets
// its cells come in one after the other, and has one chosen cell. Indices count from 0.
//
// Offsets are those of the table (engine/widgets/Scroll.h): the top of an upright list is the smallest.
// A plain list of records is made with ListOf, any other with TableViewFactory.

#include <optional>

#include "src/parts/lists/TableViewCellBase.h"

class Slider;

struct SliderParams {  // a scroll bar made of pictures
    std::string bgImg, img;
    double gap = 0;  // from the list's right edge
    bool haveCircle = false;
    std::string bgLeft, bgRight, inLeft, inRight;  // round ends of the track and the thumb
};

struct TableViewPara {
    Node* host = nullptr;            // the list takes its size and replaces what stands in it
    bool removeParentChilds = true;  // false: that stays
    Size size;                       // without a host
    Size cellSize;
    std::function<Ref<TableViewCellBase>(int index)> cell;  // a new one, when none can be used again
    std::function<void(TableViewCellBase& cell, int index)> fill;
    std::function<Size(int index)> onCellSizeForTable;  // a side of 0: as `cellSize`
    std::function<void(TableView&)> onScrollViewScroll;
    // The offset is the one at which the finger let go: above 0 when the list was pulled past its last row.
    std::function<void(TableView&, Vec2 offset)> onScrollViewScrollFinish;
    std::function<void(TableCell*)> onTableCellTouched;
    bool isVertical = true, bounceable = true;
    bool ignoreClipping = false;
    double firstCellPadding = 0, lastCellPadding = 0;  // space before the first and after the last cell
    double rowLastCellPadding = 0;                     // after the last cell of a row, in lists of several columns
    bool zorderDESC = false;                           // earlier cells are drawn over later ones
    bool notReUse = false;
    bool ignoreClickSelectCell = false;  // no first click by itself; such a list starts at its target at each update
    std::optional<SliderParams> sliderParams;
};

struct UpdatePara {
    bool withAnimation = false;  // upright lists only
    Vec2 from{100, 0};           // cells come in from so far to the left and below
    std::optional<int> jumpTo;   // without one, a list that was shown stays where it is
    std::function<void(TableViewEx&)> finishCb;
    bool keepPosition = false;  // stays although `jumpTo` is given
    std::optional<double> jumpDuration;
    double onceDelay = 0.05;       // between one cell and the next that comes in
    bool focusOnSelected = false;  // the target in the middle, not on top
    bool isSwallowTouches = true;  // false: afterwards the list itself takes no touches, only what is in its cells
};

class TableViewEx : public Node {
public:
    // Stops with "Invalid param" when a size or a function is missing.
    explicit TableViewEx(TableViewPara para);
    void addToHost();  // into its host
    void fitHost();    // which has another height now; the cells stay as wide as they are
    virtual void updateData(int cellNum, UpdatePara para = {});
    void refreshCells();  // fills those in view again, where they stand

    // The chosen cell. A click on it again does nothing; the first one, made by the list itself, scrolls nothing.
    void handleCellClicked(TableViewCellBase& cell, bool isFirstSelect = false);
    void forceClickCell(int cellIdx);  // as if nothing were chosen; only when it is in view
    void setSelectCellIdx(int idx) { selected_ = idx; }
    int getSelectCellIdx() const { return selected_; }   // -1: none
    void scrollIntoView(const TableViewCellBase& cell);  // scrolls until nothing of it is cut off

    // Index on top, or in the middle, as far as the content goes.
    void jumpTo(int index, std::optional<double> duration = {}, bool centred = false);
    Vec2 getContentOffset() const { return table_->offset(); }
    void setContentOffset(Vec2 offset, std::optional<double> duration = {});
    double getMinContentOffsetX() const;
    double getMinOffsetY() const { return table_->minOffset().y; }
    double getMaxOffsetY() const { return table_->maxOffset().y; }
    void setContentOffsetX_Range(double min, double max);
    // Brings a node of the list to the middle of the screen, sideways: at the end of the next update, or later.
    void focusOn_immediately(Node* node, std::optional<double> minX = {});
    void focusOn_delay(Node* node, std::optional<double> duration = {}, std::optional<double> minX = {},
                       double delayTime = 0);
    // For a list that is built anew in the same place.
    static std::optional<Vec2> beginPosMemory(TableViewEx* list);
    static void endPosMemory(TableViewEx* list, std::optional<Vec2> offset);

    const TableViewPara& getParam() const { return para_; }
    TableView& table() const { return *table_; }  // bounce limit, bar pictures and the like
    const std::vector<Ref<TableViewCellBase>>& getCellList() const { return cells_; }  // all that were made
    TableViewCellBase* getCellAtIndex(int idx) const;                                  // null when out of view
    int getCellNum() const { return cellNum_; }
    double getCellHeight(int idx) const;
    void setTouchEnabled(bool enable);  // of the list itself; what is in its cells goes on

protected:
    ~TableViewEx() override;

private:
    Size sizeOf(int index);
    Ref<TableViewCellBase> cellFor(int index);
    void fillCell(TableViewCellBase& cell, int index);
    void choose(TableViewCellBase& cell);

    double animateCellsIn(const UpdatePara& para);  // how long it takes
    void settle(TableViewCellBase& cell);
    void complete(const UpdatePara& para, std::optional<Vec2> stay);

    void scrolled(ScrollView::Event event);
    void buildSlider();
    void moveSlider();

    TableViewPara para_;
    Ref<TableView> table_;
    int cellNum_ = 0;
    std::vector<Ref<TableViewCellBase>> cells_;
    std::vector<double> heights_;  // as last told, for each index
    int selected_ = -1;
    Ref<TableViewCellBase> selectedCell_;
    bool built_ = false;  // the first click was made
    int target_ = 0;
    struct Range {
        double min, max;
    };
    std::optional<Range> rangeX_;
    std::optional<Vec2> focus_, releaseOffset_;
    bool touchable_ = true, filling_ = false;
    int updates_ = 0;
    Weak<Slider> slider_;
    std::vector<Ref<Node>> sliderParts_;  // it and its round ends, in the host
};
