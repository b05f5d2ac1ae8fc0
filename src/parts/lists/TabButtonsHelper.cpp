/*
 * Builds a bar of tabs as a table view and keeps track of the selected one. reload hands the
 * number of tabs to the table, which calls back for new cells, their sizes and their contents;
 * fill ends up in showState, which paints a tab as selected or not and reports a selection through
 * onChangeTab. A tap changes selectIndex_ and then either repaints the two tabs concerned or, if
 * sizes depend on the selection, reloads the bar. The common tab lists take their look and
 * direction from sample tabs in the panel, which the bar then replaces.
 */
#include "src/parts/lists/TabButtonsHelper.h"

#include <cmath>
#include <stdexcept>

#include "engine/layout/Layouts.h"
#include "engine/text/RichText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/base/texts/TextUtils.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/ButtonEx.h"
#include "src/parts/widgets/Color.h"
#include "src/parts/widgets/PerNode.h"

namespace {
constexpr const char* kBarName = "TabButtonsTableViewEx";
constexpr const char* kButtonName = "Button_template";
constexpr const char* kSelectBgName = "select_bg";
constexpr double kRichTextWidth = 100;

// Values that the style leaves unset keep what the text has. An outline gets at least 2 points: a
// width of 3 stays 3, a width of 0 becomes 2.
void applyStyle(const TableViewCellBase& cell, const char* name, const TabStyle& style) {
    auto text = cell.maybe<Text>(name);
    if (!text) return;
    if (style.textColor) text->setColor(*style.textColor);
    if (style.outlineTextColor) text->setOutline(*style.outlineTextColor, std::max(2.0, text->style().outlineWidth));
    if (style.fontSize > 0) text->setFontSize(style.fontSize);
}

void showPicture(const TableViewCellBase& cell, const char* name, const std::string& picture) {
    auto image = cell.maybe<Image>(name);
    if (!image) return;
    // Hides the image if there is no picture, because a reused cell may still show that of another
    // tab.
    image->setVisible(!picture.empty());
    if (!picture.empty()) image->setPicture(picture);
}

void setPartVisible(const TableViewCellBase& cell, const char* name, bool on) {
    if (Node* part = cell.maybe(name)) part->setVisible(on);
}

void setPartText(const TableViewCellBase& cell, const char* name, const std::string& newText) {
    if (auto text = cell.maybe<Text>(name)) text->setText(newText);
}
}  // namespace

// --- Building

TabButtons::TabButtons(TabPara para, Ref<Node> button)
    : TableViewEx({
          .host = para.rootPanel,
          .removeParentChilds = false,
          .cellSize = para.cellSize,
          .cell = [this](int) { return newCell(); },
          .fill = [this](TableViewCellBase& cell, int idx) { fill(cell, idx); },
          .onCellSizeForTable = [this](int idx) { return sizeOf(idx); },
          .isVertical = para.isVertical,
          .bounceable = false,
          .ignoreClipping = para.ignoreClipping,
          .firstCellPadding = para.firstCellPadding,
          .lastCellPadding = para.lastCellPadding,
          .zorderDESC = para.zorderDESC,
      }),
      tabPara_(std::move(para)),
      buttonTemplate_(std::move(button)) {
    setName(kBarName);
    // Must come before initialIndex: from here on, indices count the remaining tabs. With tabs A,
    // B (locked) and C, a selectIndex of 1 means C.
    if (tabPara_.notShowLockCell) std::erase_if(tabPara_.cellDataList, [](const TabData& tab) { return tab.lock; });
    selectIndex_ = initialIndex();
}

// The first tab with a red point wins over selectIndex, unless the caller has marked that index as
// set. An index past the end becomes the last tab, so 5 of 3 tabs gives 2, and an empty list gives
// -1, which matches no cell.
int TabButtons::initialIndex() const {
    const std::vector<TabData>& tabs = tabPara_.cellDataList;
    int index = tabPara_.selectIndex;
    if (tabPara_.autoSelectIndexByRedPoint && !tabPara_.isSetSelectIndex) {
        auto found =
            std::find_if(tabs.begin(), tabs.end(), [](const TabData& tab) { return tab.redPoint && tab.redPoint(); });
        if (found != tabs.end()) index = int(found - tabs.begin());
    }
    return std::min(index, int(tabs.size()) - 1);
}

void TabButtons::reload(UpdatePara para) {
    // Makes fill report the selected tab through onChangeTab again, as a first selection.
    firstSelection_ = true;
    if (tabPara_.onCellReload) {
        std::vector<Ref<TableViewCellBase>> cells = getCellList();
        for (size_t i = 0; i < cells.size(); ++i) tabPara_.onCellReload(*cells[i], int(i));
    }
    para.isSwallowTouches = tabPara_.isSwallowTouches && tabPara_.scrollEnable.value_or(true);
    updateData(int(tabPara_.cellDataList.size()), std::move(para));
    if (tabPara_.lockScrollView) setContentOffsetX_Range(0, 0);
    if (tabPara_.offsetIndex == 0) return;
    // Comes after updateData, so that it overrides the position chosen there. It counts in plain
    // cells, whatever sizeOf returns: an offsetIndex of 2 with cells 116 wide moves a horizontal
    // bar to -232.
    setContentOffset(tabPara_.isVertical ? Vec2{0, -tabPara_.offsetIndex * tabPara_.cellSize.height}
                                         : Vec2{-tabPara_.offsetIndex * tabPara_.cellSize.width, 0});
}

bool TabButtons::sizesVary() const {
    return tabPara_.selectHeight > 0 || tabPara_.firstSelectHeight > 0 || tabPara_.onCellSizeForTable_fold;
}

// The fold callback overrides both heights. Otherwise selectHeight goes before firstSelectHeight:
// with 120 and 80, the first tab is 120 high while selected and 80 while another one is, and the
// other unselected tabs return 0.
Size TabButtons::sizeOf(int idx) const {
    if (tabPara_.onCellSizeForTable_fold) return folded_ ? Size{} : tabPara_.onCellSizeForTable_fold(idx, selectIndex_);
    if (tabPara_.selectHeight > 0 && idx == selectIndex_) return {0, tabPara_.selectHeight};
    return {0, idx == 0 ? tabPara_.firstSelectHeight : 0};
}

// --- One tab

Ref<TableViewCellBase> TabButtons::newCell() {
    auto created = make<TableViewCellBase>();
    TableViewCellBase& cell = *created;
    if (buttonTemplate_) cell.addChild(buttonTemplate_->clone());
    else cell.setLook(Layouts::load(tabPara_.tabCellCsb));
    auto button = cell.node<Button>(kButtonName);
    if (!button) return created;
    // Hidden once, when the cell is made. fill doesn't touch it, so an onUpdateTab that shows it
    // must also hide it for other tabs.
    setPartVisible(cell, "Image_red_point", false);
    ButtonEx::setEnabledEx(button, true);
    button->setClickGap(tabPara_.delay);
    // Captures the cell and not an index, because the same cell may show another tab by the time
    // it is tapped.
    button->onClick([this, &cell] {
        AM::playSound(TM::CLICK_BUT);
        handleClick(cell);
    });
    if (tabPara_.selectBgImg.empty()) return created;
    auto background = make<Image>(tabPara_.selectBgImg);
    background->setName(kSelectBgName);
    background->setAnchor({0, 0});
    cell.addChild(background, -1);
    return created;
}

void TabButtons::fill(TableViewCellBase& cell, int idx) {
    if (size_t(idx) >= tabPara_.cellDataList.size()) return;
    const TabData tab = tabPara_.cellDataList[size_t(idx)];  // a copy, because the callbacks may change the list
    cell.idx = idx;
    // A reused cell keeps its first name, so take the tab's number from cell.idx and not from the
    // name.
    if (cell.name().empty()) cell.setName("TabButtonCell_" + std::to_string(idx));
    fillTitles(cell, tab);
    fillPictures(cell, tab);
    setPartVisible(cell, "Image_separator", tabPara_.withSeparator && idx > 0);
    // Reports a change only while the first selection is pending, so that a selected tab that
    // scrolls back into view doesn't count as chosen again. onUpdateTab runs afterwards and can
    // override the look.
    showState(cell, firstSelection_, true);
    if (tabPara_.onUpdateTab) tabPara_.onUpdateTab(cell, idx);
    if (tabPara_.isVertical && tabPara_.onCellSizeForTable_fold && !tabPara_.fold_up) {
        // With cells 60 high and an unfolded height of 300, the offset is 240.
        double height = sizeOf(idx).height;
        // Keeps the button above the list that the tab makes room for.
        cell.offset.y = height > 0 ? height - tabPara_.cellSize.height : 0;
    }
}

void TabButtons::fillTitles(TableViewCellBase& cell, const TabData& tab) {
    std::string title = tab.title;
    // Joining with line breaks takes precedence over inserting spaces.
    if (tabPara_.alighTextByVertical) title = TextUtils::joinWithBr(tab.title, tab.isStringAndNumber);
    else if (tabPara_.autoInsertSpace) title = TextUtils::insertSpace(tab.title);
    setPartText(cell, cell.maybe("Text_title") ? "Text_title" : "button_title", title);
    setPartText(cell, "Text_title_2", tab.title2.value_or(""));
    setPartVisible(cell, "Text_title_2", tab.title2.has_value());
    setPartText(cell, "Text_title_3", tabPara_.title3);
    Node* rich = tab.richTextXml.empty() ? nullptr : cell.maybe("Node_richtext");
    if (!rich) return;
    // Otherwise each refill would put one more text on top of the last.
    rich->removeChildren();
    auto* text = rich->add<RichText>();
    text->setAnchor({0.5, 0.5});
    text->setBox({kRichTextWidth, 0});
    text->setAlign(Align::centre);
    text->setMarkup(tab.richTextXml);
}

void TabButtons::fillPictures(TableViewCellBase& cell, const TabData& tab) {
    showPicture(cell, "Image_add", tab.addTexture);
    setPartVisible(cell, "Image_corner", tab.hasCorner);
    if (Node* lock = cell.maybe("Image_lock")) {
        lock->setVisible(tab.lock);
        // A layout without a lock picture doesn't turn grey, even if its tab is locked.
        cell.setGrey(tab.lock && tabPara_.lockSetGray);
    }
    auto button = cell.node<Button>(kButtonName);
    if (!button || tab.imgUrl.empty()) return;
    const std::string& press = tab.imgUrlPress.empty() ? tab.imgUrl : tab.imgUrlPress;
    button->setPictures(tab.imgUrl, press, tab.imgUrlPress);
    FrameRef frame = Pictures::find(tab.imgUrl);
    // An explicit contentSize wins over the size of the picture. It is also used, even if zero,
    // when the picture isn't found.
    button->setSize(tab.contentSize != Size{} || !frame ? tab.contentSize : frame->size);
    Layouts::refresh(*button);
}

// Paints a cell by comparing its idx with selectIndex_, so set that first. `notify` allows the
// call of onChangeTab; `ignoreEffect` suppresses the effect of unselected tabs only.
void TabButtons::showState(TableViewCellBase& cell, bool notify, bool ignoreEffect) {
    auto button = cell.node<Button>(kButtonName);
    if (!button || size_t(cell.idx) >= tabPara_.cellDataList.size()) return;
    const bool selected = cell.idx == selectIndex_;
    // Asks whether scrollEnable has been set, not whether it is true: a value of false also keeps
    // the selected tab enabled.
    button->setEnabled(!selected || tabPara_.scrollEnable || tabPara_.canClickSelectedItem);
    button->setBright(!selected);
    if (selected || !ignoreEffect) playEffect(cell, selected);

    const TabData tab = tabPara_.cellDataList[size_t(cell.idx)];
    showPicture(cell, "Image_tab_icon",
                selected && !folded_ && !tab.iconSelectImg.empty() ? tab.iconSelectImg : tab.iconImg);
    if (tabPara_.showSelectImg) setPartVisible(cell, "Image_select", selected);
    setPartVisible(cell, kSelectBgName, selected);
    TabStyle style = selected ? tabPara_.select : tabPara_.normal;
    for (const char* title : {"Text_title", "button_title", "Text_title_2", "Text_title_4"})
        applyStyle(cell, title, style);
    // Set both colours of the third title or neither: without the normal one, a tab that loses the
    // selection would keep the selected colour.
    if (tabPara_.title3selectTextColor) {
        style.textColor = selected ? tabPara_.title3selectTextColor : tabPara_.title3normalTextColor;
    }
    applyStyle(cell, "Text_title_3", style);
    cell.setScale(selected ? tabPara_.selectScale : 1);

    if (!selected) return;
    highlightedCell_ = &cell;
    // Cleared before the callback, so that a reload from inside onChangeTab can set it again for
    // the next fill. The callback comes last because it may change the bar.
    bool isFirst = std::exchange(firstSelection_, false);
    if (notify && !folded_ && tabPara_.onChangeTab) tabPara_.onChangeTab(cell.idx, isFirst);
}

void TabButtons::playEffect(const TableViewCellBase& cell, bool selected) {
    Node* parent = tabPara_.tabEffectName.empty() ? nullptr : cell.maybe("Node_effect");
    if (!parent) return;
    // Ends an effect that is still playing, so that quick taps don't pile them up.
    parent->removeChildren();
    Skeleton* effect = AM::addSpine(
        parent, tabPara_.tabEffectName,
        {.playName = selected ? "show" : "hide", .pos = tabPara_.tabEffectOffset, .loop = false, .autoRemove = true});
    if (effect) effect->setRotation(tabPara_.tabEffectRotation);
}

void TabButtons::handleClick(TableViewCellBase& cell) {
    const int idx = cell.idx;
    if (size_t(idx) >= tabPara_.cellDataList.size()) return;
    const TabData tab = tabPara_.cellDataList[size_t(idx)];
    if (tab.lock) {
        if (!tab.lockTips.empty()) TipMg::showTip(tab.lockTips);
        return;
    }
    // Takes over the tap completely: the selection stays as it is.
    if (tab.lockfunction) return tab.lockfunction(idx);
    // Tapping another tab unfolds the list, and tapping the selected one folds or unfolds it.
    // While the first selection is still pending, a tap on the selected tab doesn't fold.
    if (tabPara_.canClickSelectedItem) {
        if (idx != selectIndex_) folded_ = false;
        else if (!firstSelection_) folded_ = !folded_;
    }
    selectIndex_ = idx;
    // The new selection changes the layout, so the whole bar is filled again. onChangeTab is then
    // called from fill, with isFirst true.
    if (sizesVary()) return reload();
    // This cell may have been refilled for another tab since it was highlighted. That does no harm
    // to its look, because showState goes by its present idx.
    if (highlightedCell_ && highlightedCell_.get() != &cell) showState(*highlightedCell_.get(), false, false);
    showState(cell, true, false);
}

// --- Bars

namespace {
// The look and the arrangement that the sample tabs of a common tab list define. Kept for later bars, because the first
// bar replaces the samples.
struct CommonTabs {
    std::string layout;
    std::optional<Color> select, normal;
    bool isVertical = false;
    Size cellSize;
};
// Kept by panel, as two panels may have different samples.
PerNode<CommonTabs> commonTabs;

constexpr Size kTabSize{116, 60};

std::optional<Color> textColor(const std::string& code) {
    const ColorConst::Row* row = ColorConst::getColorNew(int(Json(code).integer()));
    return row ? std::optional(row->color) : std::nullopt;
}

// Reads the look from the name of the first sample: "Tab105_550_551_1" gives the layout Tab105,
// colour 550 for the selected tab and 551 for the others. The distance between the first two
// samples gives the direction and the size of a cell, so at least two are needed.
CommonTabs readSamples(const Node& panel) {
    std::vector<Node*> samples;
    for (const Ref<Node>& child : panel.children()) {
        if (child->name().starts_with("Tab")) samples.push_back(child);
    }
    if (samples.size() < 2) throw std::invalid_argument("could not find childs");
    std::vector<std::string> nameParts = AM::splitStr(samples[0]->name(), "_");  // Tab105, 550, 551, 1
    // Makes the colour parts exist even if the name is shorter.
    nameParts.resize(4);
    constexpr double kMaxColumnOffset = 2;  // samples closer than this horizontally, in points, form a column
    Vec2 step = samples[1]->position() - samples[0]->position();
    CommonTabs tabs{nameParts[0], textColor(nameParts[1]), textColor(nameParts[2]), step.x < kMaxColumnOffset, {}};
    // y grows upwards, so a column has a negative step: samples at y = 200 and 140 give cells 60
    // high.
    tabs.cellSize = tabs.isVertical ? Size{panel.width(), -step.y} : Size{step.x, panel.height()};
    return tabs;
}

// Removes the samples or the earlier bar.
void clearPanel(Node& panel) {
    constexpr const char* kBackground = "Image_tab_bg";
    // Loops over a copy, because removing a child changes the panel's own list.
    for (const Ref<Node>& child : std::vector(panel.children())) {
        if (child->name() == kBackground) child->setVisible(true);
        else child->remove();
    }
}
}  // namespace

Ref<TabButtons> TabButtonsHelper::createTabButtons(TabPara para) {
    if (para.selectHeight > 0 && para.selectHeight == para.cellSize.height)
        throw std::invalid_argument("invalid param");
    if (!para.rootPanel) return nullptr;
    // Fills in a value only if the caller gave none. reload then doesn't swallow touches, and
    // showState leaves the selected tab enabled.
    if (para.selectHeight > 0 && !para.scrollEnable) para.scrollEnable = false;
    Ref<Node> button = para.tabCell ? para.tabCell->find(kButtonName).get() : nullptr;
    // The button moves out of tabCell and becomes the template that newCell clones; the Ref keeps
    // it alive. A second call with the same tabCell finds no button there and falls back to
    // tabCellCsb.
    if (button) button->remove();
    if (Node* old = para.rootPanel->child(kBarName)) old->remove();
    auto bar = make<TabButtons>(std::move(para), button);
    bar->addToHost();
    // The bar starts at its selected tab.
    bar->reload({.jumpTo = bar->selectIndex()});
    return bar;
}

Ref<TabButtons> TabButtonsHelper::updateCommonTabList(Node* node, TabPara para) {
    Node* panel = node ? node->find("Panel_TabButtons") : nullptr;
    if (!panel) return nullptr;
    if (!commonTabs.find(panel)) {
        // Must run before clearPanel removes the samples. If it throws, nothing is stored, and the
        // next call reads the panel again.
        CommonTabs samples = readSamples(*panel);
        commonTabs.of(panel) = samples;
    }
    const CommonTabs& tabs = *commonTabs.find(panel);
    clearPanel(*panel);
    double width = para.scrollContentSize.width > 0 ? para.scrollContentSize.width : para.scrollWidth;
    double height = para.scrollContentSize.height > 0 ? para.scrollContentSize.height : para.scrollHeight;
    // Changes only the length along the bar. The size across it stays that of the panel in the
    // layout.
    if (tabs.isVertical && height > 0) panel->setSize({panel->width(), height});
    if (!tabs.isVertical && width > 0) panel->setSize({width, panel->height()});

    para.rootPanel = panel;
    para.tabCell = nullptr;
    para.tabCellCsb = "common/" + tabs.layout + ".csb";
    para.isVertical = tabs.isVertical;
    // The default replaces a size that isn't positive, for example when two samples in a column
    // lie at the same height.
    para.cellSize = {tabs.cellSize.width > 0 ? tabs.cellSize.width : kTabSize.width,
                     tabs.cellSize.height > 0 ? tabs.cellSize.height : kTabSize.height};
    // The colours of the samples replace those that the caller passed; without them, the common
    // ones apply.
    para.select.textColor = tabs.select ? tabs.select : ColorConst::getColorNew(550)->color;
    para.normal.textColor = tabs.normal ? tabs.normal : ColorConst::getColorNew(551)->color;
    return createTabButtons(std::move(para));
}
