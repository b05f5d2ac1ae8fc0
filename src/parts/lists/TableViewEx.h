#pragma once
// The game's list: a table that fills a host node. It reuses its cells, keeps its position when the records change, can
// let its cells slide in one after the other, and has one selected cell. Indices count from 0.
//
// Offsets are those of the table (engine/widgets/Scroll.h): the top of a vertical list is the smallest.
// To show records in a layout, use ListOf. Create any other list with TableViewFactory.

#include <optional>

#include "src/parts/lists/TableViewCellBase.h"

class Slider;

struct SliderParams {  // a scroll bar made of pictures
    std::string bgImg, img;
    double gap = 0;  // between the bar and the list's right edge
    bool haveCircle = false;
    std::string bgLeft, bgRight, inLeft, inRight;  // pictures of the round ends of the track and the thumb
};

struct TableViewPara {
    Node* host = nullptr;            // the list takes its size and replaces its children
    bool removeParentChilds = true;  // false: keeps the host's children
    Size size;                       // without a host
    Size cellSize;
    std::function<Ref<TableViewCellBase>(int index)> cell;  // creates a cell, if none can be reused
    std::function<void(TableViewCellBase& cell, int index)> fill;
    std::function<Size(int index)> onCellSizeForTable;  // 0 as width or height: as in `cellSize`
    std::function<void(TableView&)> onScrollViewScroll;
    // `offset` is where the player released the list. Its y is above 0 after a pull past the last row.
    std::function<void(TableView&, Vec2 offset)> onScrollViewScrollFinish;
    std::function<void(TableCell*)> onTableCellTouched;
    bool isVertical = true, bounceable = true;
    bool ignoreClipping = false;
    double firstCellPadding = 0, lastCellPadding = 0;  // space before the first and after the last cell
    double rowLastCellPadding = 0;  // space after the last cell of a row, in lists of several columns
    bool zorderDESC = false;        // draws earlier cells over later ones
    bool notReUse = false;
    // The list doesn't select its first cell by itself. It also doesn't keep its position when it is updated.
    bool ignoreClickSelectCell = false;
    std::optional<SliderParams> sliderParams;
};

struct UpdatePara {
    bool withAnimation = false;  // the cells slide in; only in vertical lists
    Vec2 from{100, 0};           // cells start so far to the left of their place and below it
    std::optional<int> jumpTo;   // index of the cell to scroll to; by default, the list keeps its position
    std::function<void(TableViewEx&)> finishCb;
    bool keepPosition = false;  // ignores `jumpTo`, except at the first update
    std::optional<double> jumpDuration;
    double onceDelay = 0.05;       // seconds between the starts of two cells
    bool focusOnSelected = false;  // centres the `jumpTo` cell instead of showing it on top
    bool isSwallowTouches = true;  // false: the player can't drag the list afterwards, only touch what is in its cells
};

class TableViewEx : public Node {
public:
    // Throws "Invalid param" if a size or a function is missing.
    explicit TableViewEx(TableViewPara para);
    void addToHost();  // adds the list to its host
    void fitHost();    // takes over a new height of the host; the cells keep their width
    virtual void updateData(int cellNum, UpdatePara para = {});
    void refreshCells();  // fills the cells in view again

    // Selects a cell and calls its `onCellClicked`, unless it was selected already. Scrolls the cell into view if
    // another one was selected before.
    void handleCellClicked(TableViewCellBase& cell, bool isFirstSelect = false);
    // Selects the cell even if it is selected already. Does nothing if it is out of view.
    void forceClickCell(int cellIdx);
    void setSelectCellIdx(int idx) { selected_ = idx; }
    int getSelectCellIdx() const { return selected_; }   // -1: none
    void scrollIntoView(const TableViewCellBase& cell);  // until no part of the cell is cut off

    // Scrolls until the cell is at the start of the list, or in its middle, as far as the content allows.
    void jumpTo(int index, std::optional<double> duration = {}, bool centred = false);
    Vec2 getContentOffset() const { return table_->offset(); }
    void setContentOffset(Vec2 offset, std::optional<double> duration = {});
    double getMinContentOffsetX() const;
    double getMinOffsetY() const { return table_->minOffset().y; }
    double getMaxOffsetY() const { return table_->maxOffset().y; }
    void setContentOffsetX_Range(double min, double max);
    // Centres a node of the list on the screen, horizontally: at the end of the current or next update, or after
    // `delayTime` seconds.
    void focusOn_immediately(Node* node, std::optional<double> minX = {});
    void focusOn_delay(Node* node, std::optional<double> duration = {}, std::optional<double> minX = {},
                       double delayTime = 0);
    // To replace a list by a new one that shows the same place: `beginPosMemory` removes the old list and returns its
    // offset, `endPosMemory` sets it in the new one.
    static std::optional<Vec2> beginPosMemory(TableViewEx* list);
    static void endPosMemory(TableViewEx* list, std::optional<Vec2> offset);

    const TableViewPara& getParam() const { return para_; }
    TableView& table() const { return *table_; }  // for settings of the table itself, such as its scroll bar
    // All cells that exist, also unused ones.
    const std::vector<Ref<TableViewCellBase>>& getCellList() const { return cells_; }
    TableViewCellBase* getCellAtIndex(int idx) const;  // null if the cell is out of view
    int getCellNum() const { return cellNum_; }
    double getCellHeight(int idx) const;
    void setTouchEnabled(bool enable);  // of the list itself; its cells still take touches

protected:
    ~TableViewEx() override;

private:
    Size sizeOf(int index);
    Ref<TableViewCellBase> cellFor(int index);
    void fillCell(TableViewCellBase& cell, int index);
    void select(TableViewCellBase& cell);

    double animateCellsIn(const UpdatePara& para);  // returns how many seconds the animation takes
    void endEntrance(TableViewCellBase& cell);
    void finishUpdate(const UpdatePara& para, std::optional<Vec2> keptOffset);

    void scrolled(ScrollView::Event event);
    void buildSlider();
    void moveSlider();

    TableViewPara para_;
    Ref<TableView> table_;
    int cellNum_ = 0;
    std::vector<Ref<TableViewCellBase>> cells_;
    std::vector<double> heights_;  // of the cells, by index
    int selected_ = -1;
    Ref<TableViewCellBase> selectedCell_;
    bool firstCellClicked_ = false;
    int targetIndex_ = 0;
    struct Range {
        double min, max;
    };
    std::optional<Range> rangeX_;
    std::optional<Vec2> focusOffset_, releaseOffset_;
    bool touchable_ = true, filling_ = false;
    int updateCount_ = 0;
    Weak<Slider> slider_;
    std::vector<Ref<Node>> sliderParts_;  // the slider and its round ends, children of the host
};
