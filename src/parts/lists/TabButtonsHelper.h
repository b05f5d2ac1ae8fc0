#pragma once
// A bar of tabs, one of them selected. A tab is a layout with a button "Button_template", which shows its disabled
// picture while selected. Other nodes are optional: Text_title, Text_title_2 to _4, Image_add, Image_lock,
// Image_corner, Image_tab_icon, Image_select, Image_separator, Node_richtext, Node_effect. The bar hides the red point,
// Image_red_point; its owner may show it.
//
//     TabButtonsHelper::updateCommonTabList(node("Tab105List"), {
//         .cellDataList = {{.title = "皮肤"}, {.title = "道具"}},
//         .onChangeTab = [this](int idx, bool isFirst) { showPage(idx); }});

#include "src/parts/lists/TableViewEx.h"

class Button;

struct TabData {
    std::string title;
    bool isStringAndNumber = false;     // puts the digits of a vertical title first, on one line
    std::optional<std::string> title2;  // hidden if there is none
    std::string addTexture, richTextXml;
    bool lock = false;                          // can't be selected
    std::string lockTips;                       // shown when a locked tab is tapped
    std::function<void(int idx)> lockfunction;  // called instead of selecting the tab
    bool hasCorner = false;
    std::string imgUrl, imgUrlPress;  // the button's pictures: normal; pressed and selected
    Size contentSize;                 // of the button; by default, as its picture
    std::string iconImg, iconSelectImg;
    std::function<bool()> redPoint;
};

struct TabStyle {
    std::optional<Color> textColor, outlineTextColor;
    double fontSize = 0;  // 0: as in the layout
};

struct TabPara {
    Node* rootPanel = nullptr;
    std::string tabCellCsb;   // a layout with the button, or
    Node* tabCell = nullptr;  // a node with the button, which is removed from there
    Size cellSize;
    std::vector<TabData> cellDataList;

    int selectIndex = 0;                     // negative: none
    bool autoSelectIndexByRedPoint = false;  // selects the first tab with a red point
    bool isSetSelectIndex = false;           // selects `selectIndex` in any case
    // `isFirst`: the first selection since the bar was built or reloaded. Selecting a tab reloads a bar whose tabs
    // change their size.
    std::function<void(int idx, bool isFirst)> onChangeTab;
    std::function<void(TableViewCellBase& cell, int idx)> onUpdateTab;     // called after a cell was filled
    std::function<void(TableViewCellBase& cell, int place)> onCellReload;  // called for every cell before a reload

    bool canClickSelectedItem = false;  // a tap on the selected tab folds all tabs, the next tap unfolds them
    // Whether the player can scroll the bar. By default, only without a `selectHeight`. With any value, the selected
    // tab takes taps, too.
    std::optional<bool> scrollEnable;
    int delay = 300;  // milliseconds between two clicks on the same button

    bool isVertical = false, zorderDESC = false, ignoreClipping = false;
    double firstCellPadding = 0, lastCellPadding = 0;
    // Height of the selected tab, and of the first one while another is selected.
    double selectHeight = 0, firstSelectHeight = 0;
    // For tabs that show a list of their own when selected. 0 as width or height: as in `cellSize`.
    std::function<Size(int idx, int selectIndex)> onCellSizeForTable_fold;
    bool fold_up = false;  // the button is at the lower end of its tab
    int offsetIndex = 0;   // number of tabs left of the view, or below a vertical one, after a reload
    bool lockScrollView = false, isSwallowTouches = true;

    TabStyle select, normal;
    double selectScale = 1;
    std::string title3;  // third title, the same in all tabs
    std::optional<Color> title3selectTextColor, title3normalTextColor;
    bool alighTextByVertical = false, autoInsertSpace = true;
    std::string selectBgImg;  // behind the selected tab
    bool showSelectImg = false, withSeparator = false, lockSetGray = false, notShowLockCell = false;
    // An animation with the clips "show" and "hide", for the newly selected tab and the previous one.
    std::string tabEffectName;
    Vec2 tabEffectOffset;
    double tabEffectRotation = 0;

    // For `updateCommonTabList`: the size of the area in which the tabs scroll.
    Size scrollContentSize;
    double scrollWidth = 0, scrollHeight = 0;
};

class TabButtons : public TableViewEx {
public:
    explicit TabButtons(TabPara para, Ref<Node> button);
    std::vector<TabData>& cellDataList() { return tabPara_.cellDataList; }  // after a change, call `reload`
    void reload(UpdatePara para = {});                                      // keeps the position and the selected index
    int selectIndex() const { return selectIndex_; }

private:
    Ref<TableViewCellBase> newCell();
    void fill(TableViewCellBase& cell, int idx);
    void fillTitles(TableViewCellBase& cell, const TabData& tab);
    void fillPictures(TableViewCellBase& cell, const TabData& tab);
    void showState(TableViewCellBase& cell, bool notify, bool ignoreEffect);
    void playEffect(const TableViewCellBase& cell, bool selected);
    void handleClick(TableViewCellBase& cell);
    Size sizeOf(int idx) const;
    bool sizesVary() const;
    int initialIndex() const;

    TabPara tabPara_;
    Ref<Node> buttonTemplate_;
    int selectIndex_;
    Weak<TableViewCellBase> highlightedCell_;  // the cell that looks selected
    bool firstSelection_ = true, folded_ = false;
};

namespace TabButtonsHelper {
// Builds a bar in `rootPanel`, in place of an earlier one.
Ref<TabButtons> createTabButtons(TabPara para);
// Builds a bar in a common tab list: a layout with a node "Panel_TabButtons", whose sample tabs define the look and the
// arrangement. For example, "Tab105_550_551_1" and "Tab105_550_551_2" mean tabs of common/Tab105.csb, with the colour
// 550 for the selected title and 551 for the others.
Ref<TabButtons> updateCommonTabList(Node* node, TabPara para);
}  // namespace TabButtonsHelper
