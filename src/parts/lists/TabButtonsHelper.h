#pragma once
// A row or column of tabs, one of them chosen. What a tab looks like is a layout with a button "Button_template"; the
// bar finds its other parts by name, where there are any: Text_title, Text_title_2 to _4, Image_add, Image_lock,
// Image_corner, Image_tab_icon, Image_select, Image_separator, Node_richtext, Node_effect. The button's picture for
// being disabled is that of the chosen tab. A red point (Image_red_point) is hidden, and its owner's business.
//
//     TabButtonsHelper::updateCommonTabList(node("Tab105List"), {
//         .cellDataList = {{.title = "皮肤"}, {.title = "道具"}},
//         .onChangeTab = [this](int idx, bool isFirst) { showPage(idx); }});

#include "src/parts/lists/TableViewEx.h"

class Button;

struct TabData {
    std::string title;
    bool isStringAndNumber = false;     // of an upright title: its digits go first, on one line
    std::optional<std::string> title2;  // hidden without one
    std::string addTexture, richTextXml;
    bool lock = false;  // cannot be chosen
    std::string lockTips;
    std::function<void(int idx)> lockfunction;  // called instead of choosing it
    bool hasCorner = false;
    std::string imgUrl, imgUrlPress;  // the button's own pictures: at rest; pressed and chosen
    Size contentSize;                 // and its size, else the picture's
    std::string iconImg, iconSelectImg;
    std::function<bool()> redPoint;
};

struct TabStyle {
    std::optional<Color> textColor, outlineTextColor;
    double fontSize = 0;  // 0: the layout's
};

struct TabPara {
    Node* rootPanel = nullptr;
    std::string tabCellCsb;   // a layout with the template button, or
    Node* tabCell = nullptr;  // a node with it, from which the button is taken
    Size cellSize;
    std::vector<TabData> cellDataList;

    int selectIndex = 0;                                                // negative: none
    bool autoSelectIndexByRedPoint = false;                             // the first tab with a red point
    bool isSetSelectIndex = false;                                      // `selectIndex` all the same
    std::function<void(int idx, bool isFirst)> onChangeTab;             // isFirst: the bar was built, no finger chose
    std::function<void(TableViewCellBase& cell, int idx)> onUpdateTab;  // at the end of each fill
    std::function<void(TableViewCellBase& cell, int place)> onCellReload;  // for every cell, before each rebuild

    bool canClickSelectedItem = false;  // a click on the chosen tab folds all, the next unfolds
    std::optional<bool> scrollEnable;   // false: the bar stands still, as one with a `selectHeight` does by itself
    int delay = 300;                    // milliseconds between two clicks on one button

    bool isVertical = false, zorderDESC = false, ignoreClipping = false;
    double firstCellPadding = 0, lastCellPadding = 0;
    double selectHeight = 0, firstSelectHeight = 0;  // of the chosen and of the first tab
    // A bar whose chosen tab makes room for a list of its own; a side of 0: as `cellSize`.
    std::function<Size(int idx, int selectIndex)> onCellSizeForTable_fold;
    bool fold_up = false;
    int offsetIndex = 0;  // so many tabs are scrolled away after each build
    bool lockScrollView = false, isSwallowTouches = true;

    TabStyle select, normal;
    double selectScale = 1;
    std::string title3;
    std::optional<Color> title3selectTextColor, title3normalTextColor;
    bool alighTextByVertical = false, autoInsertSpace = true;
    std::string selectBgImg;  // behind the chosen tab
    bool showSelectImg = false, withSeparator = false, lockSetGray = false, notShowLockCell = false;
    std::string tabEffectName;  // plays "show" where a tab is chosen, "hide" where one was
    Vec2 tabEffectOffset;
    double tabEffectRotation = 0;

    // For common tab lists: the size of the area in which the tabs scroll.
    Size scrollContentSize;
    double scrollWidth = 0, scrollHeight = 0;
};

class TabButtons : public TableViewEx {
public:
    explicit TabButtons(TabPara para, Ref<Node> button);
    std::vector<TabData>& cellDataList() { return tab_.cellDataList; }  // after a change: `reload`
    void reload(UpdatePara para = {});                                  // keeps the place and the chosen index
    int selectIndex() const { return selectIndex_; }

private:
    Ref<TableViewCellBase> newCell();
    void fill(TableViewCellBase& cell, int idx);
    void fillTitles(TableViewCellBase& cell, const TabData& tab);
    void fillPictures(TableViewCellBase& cell, const TabData& tab);
    void showState(TableViewCellBase& cell, bool tells, bool ignoreEffect);
    void playEffect(const TableViewCellBase& cell, bool selected);
    void clicked(TableViewCellBase& cell);
    Size sizeOf(int idx) const;
    bool sizesVary() const;
    int firstChoice() const;

    TabPara tab_;
    Ref<Node> sample_;
    int selectIndex_;
    Weak<TableViewCellBase> shown_;  // the cell last shown as chosen
    bool first_ = true, folded_ = false;
};

namespace TabButtonsHelper {
// The bar lives in `rootPanel`, where it takes the place of an earlier one.
Ref<TabButtons> createTabButtons(TabPara para);
// In a common tab list: a layout with "Panel_TabButtons", whose samples tell what the tabs look like and where they
// stand. Two samples "Tab105_550_551_1" and "..._2" mean cells of common/Tab105.csb, colour 550 for the chosen title,
// 551 for the others.
Ref<TabButtons> updateCommonTabList(Node* node, TabPara para);
}  // namespace TabButtonsHelper
