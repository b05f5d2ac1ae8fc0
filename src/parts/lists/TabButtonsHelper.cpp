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
constexpr const char* kBar = "TabButtonsTableViewEx";
constexpr const char* kButton = "Button_template";
constexpr const char* kSelectBg = "select_bg";
constexpr double kRichWidth = 100;

void paint(const TableViewCellBase& cell, const char* name, const TabStyle& style) {
    auto text = cell.maybe<Text>(name);
    if (!text) return;
    if (style.textColor) text->setColor(*style.textColor);
    if (style.outlineTextColor) text->setOutline(*style.outlineTextColor, std::max(2.0, text->style().outlineWidth));
    if (style.fontSize > 0) text->setFontSize(style.fontSize);
}

void showPicture(const TableViewCellBase& cell, const char* name, const std::string& picture) {
    auto image = cell.maybe<Image>(name);
    if (!image) return;
    image->setVisible(!picture.empty());
    if (!picture.empty()) image->setPicture(picture);
}

void showPart(const TableViewCellBase& cell, const char* name, bool on) {
    if (Node* part = cell.maybe(name)) part->setVisible(on);
}

void write(const TableViewCellBase& cell, const char* name, const std::string& words) {
    if (auto text = cell.maybe<Text>(name)) text->setText(words);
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
      tab_(std::move(para)),
      sample_(std::move(button)) {
    setName(kBar);
    if (tab_.notShowLockCell) std::erase_if(tab_.cellDataList, [](const TabData& tab) { return tab.lock; });
    selectIndex_ = firstChoice();
}

int TabButtons::firstChoice() const {
    const std::vector<TabData>& tabs = tab_.cellDataList;
    int choice = tab_.selectIndex;
    if (tab_.autoSelectIndexByRedPoint && !tab_.isSetSelectIndex) {
        auto red =
            std::find_if(tabs.begin(), tabs.end(), [](const TabData& tab) { return tab.redPoint && tab.redPoint(); });
        if (red != tabs.end()) choice = int(red - tabs.begin());
    }
    return std::min(choice, int(tabs.size()) - 1);
}

void TabButtons::reload(UpdatePara para) {
    first_ = true;
    if (tab_.onCellReload) {
        std::vector<Ref<TableViewCellBase>> cells = getCellList();
        for (size_t i = 0; i < cells.size(); ++i) tab_.onCellReload(*cells[i], int(i));
    }
    para.isSwallowTouches = tab_.isSwallowTouches && tab_.scrollEnable.value_or(true);
    updateData(int(tab_.cellDataList.size()), std::move(para));
    if (tab_.lockScrollView) setContentOffsetX_Range(0, 0);
    if (tab_.offsetIndex == 0) return;
    setContentOffset(tab_.isVertical ? Vec2{0, -tab_.offsetIndex * tab_.cellSize.height}
                                     : Vec2{-tab_.offsetIndex * tab_.cellSize.width, 0});
}

bool TabButtons::sizesVary() const {
    return tab_.selectHeight > 0 || tab_.firstSelectHeight > 0 || tab_.onCellSizeForTable_fold;
}

Size TabButtons::sizeOf(int idx) const {
    if (tab_.onCellSizeForTable_fold) return folded_ ? Size{} : tab_.onCellSizeForTable_fold(idx, selectIndex_);
    if (tab_.selectHeight > 0 && idx == selectIndex_) return {0, tab_.selectHeight};
    return {0, idx == 0 ? tab_.firstSelectHeight : 0};
}

// --- One tab

Ref<TableViewCellBase> TabButtons::newCell() {
    auto made = make<TableViewCellBase>();
    TableViewCellBase& cell = *made;
    if (sample_) cell.addChild(sample_->clone());
    else cell.setLook(Layouts::load(tab_.tabCellCsb));
    auto button = cell.node<Button>(kButton);
    if (!button) return made;
    showPart(cell, "Image_red_point", false);
    ButtonEx::setEnabledEx(button, true);
    button->setClickGap(tab_.delay);
    button->onClick([this, &cell] {
        AM::playSound(TM::CLICK_BUT);
        clicked(cell);
    });
    if (tab_.selectBgImg.empty()) return made;
    auto background = make<Image>(tab_.selectBgImg);
    background->setName(kSelectBg);
    background->setAnchor({0, 0});
    cell.addChild(background, -1);
    return made;
}

void TabButtons::fill(TableViewCellBase& cell, int idx) {
    if (size_t(idx) >= tab_.cellDataList.size()) return;
    const TabData tab = tab_.cellDataList[size_t(idx)];  // its own: the callbacks may bring other tabs
    cell.idx = idx;
    if (cell.name().empty()) cell.setName("TabButtonCell_" + std::to_string(idx));
    fillTitles(cell, tab);
    fillPictures(cell, tab);
    showPart(cell, "Image_separator", tab_.withSeparator && idx > 0);
    showState(cell, first_, true);
    if (tab_.onUpdateTab) tab_.onUpdateTab(cell, idx);
    if (tab_.isVertical && tab_.onCellSizeForTable_fold && !tab_.fold_up) {
        double height = sizeOf(idx).height;
        cell.offset.y = height > 0 ? height - tab_.cellSize.height : 0;  // the button stays on top of what it opens
    }
}

void TabButtons::fillTitles(TableViewCellBase& cell, const TabData& tab) {
    std::string title = tab_.alighTextByVertical ? TextUtils::joinWithBr(tab.title, tab.isStringAndNumber)
                        : tab_.autoInsertSpace   ? TextUtils::insertSpace(tab.title)
                                                 : tab.title;
    write(cell, cell.maybe("Text_title") ? "Text_title" : "button_title", title);
    write(cell, "Text_title_2", tab.title2.value_or(""));
    showPart(cell, "Text_title_2", tab.title2.has_value());
    write(cell, "Text_title_3", tab_.title3);
    Node* rich = tab.richTextXml.empty() ? nullptr : cell.maybe("Node_richtext");
    if (!rich) return;
    rich->removeChildren();
    auto* text = rich->add<RichText>();
    text->setAnchor({0.5, 0.5});
    text->setBox({kRichWidth, 0});
    text->setAlign(Align::centre);
    text->setMarkup(tab.richTextXml);
}

void TabButtons::fillPictures(TableViewCellBase& cell, const TabData& tab) {
    showPicture(cell, "Image_add", tab.addTexture);
    showPart(cell, "Image_corner", tab.hasCorner);
    if (Node* lock = cell.maybe("Image_lock")) {
        lock->setVisible(tab.lock);
        cell.setGrey(tab.lock && tab_.lockSetGray);
    }
    auto button = cell.node<Button>(kButton);
    if (!button || tab.imgUrl.empty()) return;
    const std::string& press = tab.imgUrlPress.empty() ? tab.imgUrl : tab.imgUrlPress;
    button->setPictures(tab.imgUrl, press, tab.imgUrlPress);
    FrameRef frame = Pictures::find(tab.imgUrl);
    button->setSize(tab.contentSize != Size{} || !frame ? tab.contentSize : frame->size);
    Layouts::refresh(*button);
}

void TabButtons::showState(TableViewCellBase& cell, bool tells, bool ignoreEffect) {
    auto button = cell.node<Button>(kButton);
    if (!button || size_t(cell.idx) >= tab_.cellDataList.size()) return;
    const bool selected = cell.idx == selectIndex_;
    button->setEnabled(!selected || tab_.scrollEnable || tab_.canClickSelectedItem);
    button->setBright(!selected);
    if (selected || !ignoreEffect) playEffect(cell, selected);

    const TabData tab = tab_.cellDataList[size_t(cell.idx)];
    showPicture(cell, "Image_tab_icon",
                selected && !folded_ && !tab.iconSelectImg.empty() ? tab.iconSelectImg : tab.iconImg);
    if (tab_.showSelectImg) showPart(cell, "Image_select", selected);
    showPart(cell, kSelectBg, selected);
    TabStyle style = selected ? tab_.select : tab_.normal;
    for (const char* title : {"Text_title", "button_title", "Text_title_2", "Text_title_4"}) paint(cell, title, style);
    if (tab_.title3selectTextColor) {
        style.textColor = selected ? tab_.title3selectTextColor : tab_.title3normalTextColor;
    }
    paint(cell, "Text_title_3", style);
    cell.setScale(selected ? tab_.selectScale : 1);

    if (!selected) return;
    shown_ = &cell;
    bool isFirst = std::exchange(first_, false);
    if (tells && !folded_ && tab_.onChangeTab) tab_.onChangeTab(cell.idx, isFirst);
}

void TabButtons::playEffect(const TableViewCellBase& cell, bool selected) {
    Node* place = tab_.tabEffectName.empty() ? nullptr : cell.maybe("Node_effect");
    if (!place) return;
    place->removeChildren();
    Skeleton* effect = AM::addSpine(
        place, tab_.tabEffectName,
        {.playName = selected ? "show" : "hide", .pos = tab_.tabEffectOffset, .loop = false, .autoRemove = true});
    if (effect) effect->setRotation(tab_.tabEffectRotation);
}

void TabButtons::clicked(TableViewCellBase& cell) {
    const int idx = cell.idx;
    if (size_t(idx) >= tab_.cellDataList.size()) return;
    const TabData tab = tab_.cellDataList[size_t(idx)];
    if (tab.lock) {
        if (!tab.lockTips.empty()) TipMg::showTip(tab.lockTips);
        return;
    }
    if (tab.lockfunction) return tab.lockfunction(idx);
    if (tab_.canClickSelectedItem) {
        if (idx != selectIndex_) folded_ = false;
        else if (!first_) folded_ = !folded_;
    }
    selectIndex_ = idx;
    if (sizesVary()) return reload();
    if (shown_ && shown_.get() != &cell) showState(*shown_.get(), false, false);
    showState(cell, true, false);
}

// --- Bars

namespace {
// What the samples of a common tab list told, before they made room for the bar.
struct CommonTabs {
    std::string layout;
    std::optional<Color> select, normal;
    bool isVertical = false;
    Size cellSize;
};
PerNode<CommonTabs> commonTabs;

constexpr Size kTabSize{116, 60};

std::optional<Color> colour(const std::string& code) {
    const ColorConst::Row* row = ColorConst::getColorNew(int(Json(code).integer()));
    return row ? std::optional(row->color) : std::nullopt;
}

CommonTabs readSamples(const Node& panel) {
    std::vector<Node*> samples;
    for (const Ref<Node>& child : panel.children()) {
        if (child->name().starts_with("Tab")) samples.push_back(child);
    }
    if (samples.size() < 2) throw std::invalid_argument("could not find childs");
    std::vector<std::string> words = AM::splitStr(samples[0]->name(), "_");  // Tab105, 550, 551, 1
    words.resize(4);
    constexpr double kColumn = 2;  // points to the side: no row
    Vec2 step = samples[1]->position() - samples[0]->position();
    CommonTabs tabs{words[0], colour(words[1]), colour(words[2]), step.x < kColumn, {}};
    tabs.cellSize = tabs.isVertical ? Size{panel.width(), -step.y} : Size{step.x, panel.height()};
    return tabs;
}

// The place of the bar's samples and of an earlier bar is free again.
void clearPanel(Node& panel) {
    constexpr const char* kBackground = "Image_tab_bg";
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
    if (para.selectHeight > 0 && !para.scrollEnable) para.scrollEnable = false;
    Ref<Node> button = para.tabCell ? para.tabCell->find(kButton).get() : nullptr;
    if (button) button->remove();
    if (Node* old = para.rootPanel->child(kBar)) old->remove();
    auto bar = make<TabButtons>(std::move(para), button);
    bar->addToHost();
    bar->reload({.jumpTo = bar->selectIndex()});
    return bar;
}

Ref<TabButtons> TabButtonsHelper::updateCommonTabList(Node* node, TabPara para) {
    Node* panel = node ? node->find("Panel_TabButtons") : nullptr;
    if (!panel) return nullptr;
    if (!commonTabs.find(panel)) {
        CommonTabs read = readSamples(*panel);
        commonTabs.of(panel) = read;
    }
    const CommonTabs& tabs = *commonTabs.find(panel);
    clearPanel(*panel);
    double width = para.scrollContentSize.width > 0 ? para.scrollContentSize.width : para.scrollWidth;
    double height = para.scrollContentSize.height > 0 ? para.scrollContentSize.height : para.scrollHeight;
    if (tabs.isVertical && height > 0) panel->setSize({panel->width(), height});
    if (!tabs.isVertical && width > 0) panel->setSize({width, panel->height()});

    para.rootPanel = panel;
    para.tabCell = nullptr;
    para.tabCellCsb = "common/" + tabs.layout + ".csb";
    para.isVertical = tabs.isVertical;
    para.cellSize = {tabs.cellSize.width > 0 ? tabs.cellSize.width : kTabSize.width,
                     tabs.cellSize.height > 0 ? tabs.cellSize.height : kTabSize.height};
    para.select.textColor = tabs.select ? tabs.select : ColorConst::getColorNew(550)->color;
    para.normal.textColor = tabs.normal ? tabs.normal : ColorConst::getColorNew(551)->color;
    return createTabButtons(std::move(para));
}
