// The backpack. Shows the player's items by kind, with the time until they expire. Chests are opened here.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/bag/ItemTools.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/backPack/ChestPanels.h"
#include "src/screens/backPack/Texts.h"

namespace {
constexpr int kFirstTab = 1640002, kOtherTab = 1640006;  // analytics pages
constexpr size_t kColumns = 4;
constexpr double kRowGap = 20, kLargeShift = 30, kLargeScale = 1.2;
constexpr int64_t kExpiresSoonSeconds = 12 * 3600;
constexpr double kDuckSeconds = 0.2, kHideSeconds = 0.9, kDuckDepth = 130;  // of the snake in the first free pocket

// A row of the table turned into a tab: its name and the item types that belong to it, as numbers
// for the bag's queries.
struct BagTab {
    BagTab(const Json& row, int64_t) : name(row["Name"].text()) {
        for (const std::string& kind : AM::splitStr(row["needItemType"].text()))
            kinds.push_back(int(Json(kind).integer()));
    }
    std::string name;
    std::vector<int> kinds;
};
// The order of the rows is the order of the tabs. Buttons, pictures and tabs_ go by the same
// index, so row 0 belongs to tab_1 and bag/tab-1.
Table<BagTab> BagType("BagType");

using BagItems = std::vector<BD::BagItem>;

// 90000 seconds are shown as 1 day and 1 hour, 5400 as 1 hour and 30 minutes. Less than an hour,
// including exactly 0, goes to fmTime, and a negative value means expired.
std::string timeLeft(int64_t seconds) {
    if (seconds < 0) return LG::backPack::runOut;
    const AM::DayTime left = AM::formatTime(double(seconds));
    if (left.days > 0) return AM::formatText(LG::backPack::daysLeft, {left.days, left.hours});
    if (left.hours > 0) return AM::formatText(LG::backPack::hoursLeft, {left.hours, left.minutes});
    return AM::fmTime(double(seconds)) + LG::backPack::soonOver;
}

// rows_ holds the items on display, four to a row. Changes of the tab or the bag rebuild it from
// BD, while the timer touches just the dots and the remaining times, so the list is not rebuilt
// each second.
class BackPackPanel : public BaseGame {
public:
    BackPackPanel() : BaseGame(BackKey::asksToExit) {}
    // The back key does nothing while the list is empty.
    bool keyReleased(bool isSup) override { return !rows_.records().empty() && BaseGame::keyReleased(isSup); }

    void onEnter() override {
        AM::setSizeRefresh(load("backPack/backPackPanel.csb"), 0);  // it fills screens of every shape
        AM::fitBg(node("bg_up"));
        onTap("btn_close", [this] { close(); });
        // Measured before itemList is handed to the list as its sample. A view 720 high with rows
        // of 155 and a gap of 20 gives about 4.1, so the list is filled up to 5 rows.
        rowsInView_ = node("table_view")->height() / (node("itemList")->height() + kRowGap);
        rows_.build({.host = node("table_view"), .sample = node("itemList"), .gap = {0, kRowGap}},
                    [this](ListCell& cell, const BagItems& row) { fillRow(cell, row); });
        rows_.list()->table().setBounce(false);
        // The tabs must exist before changeTab marks one of them.
        showLeft();
        changeTab(0);
        // This event drops items that are no longer in the bag, while the one for expiry below
        // keeps them on display.
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] {
            refreshBackPackList();
            updateLeftRed();
        });
        listen(BD::KEY::BAG_ITEM_REFRESH_TIMEOUT, [this] { updateBackPackList(); });
        every(1, [this](double) {
            updateLeftRed();
            updateTimeLeft();
        });
        // Sent after the listeners are in place, so that they are ready for whatever the new data
        // sets off. Until then the list shows what BD already holds.
        BD::rquestBackPackData();
    }

private:
    // --- Tabs

    void showLeft() {
        // The reference keeps the sample alive outside its parent while the buttons are cloned
        // from it.
        Ref<Node> sample = node("itemLeft")->detach();
        auto tabList = node<ListView>("scrollLeft");
        int index = 0;
        for (const BagTab& tab : BagType.rows()) {
            Ref<Node> button = sample->clone();
            button->setName("tab_" + std::to_string(index + 1));
            tabList->push(button);
            const ByName view(button);
            view.setText("Text", tab.name);
            view.setText("TextSel", tab.name);
            view.setPicture("icon", "bag/tab-" + std::to_string(index + 1));
            // The index is captured by value, as the counter goes on with the loop. It starts at
            // 0, while the names of the buttons start at 1.
            button->onClick([this, index] {
                AM::playSound(TM::CLICK_BUT);
                Machine::uploadDot(GPD::ID(index == 0 ? kFirstTab : kOtherTab), GPD::ENTRYTYPE_PAGE, {}, {}, {},
                                   GPD::TYPE_CLICK);
                changeTab(index);
            });
            tabs_.push_back(button);
            ++index;
        }
    }

    void changeTab(int index) {
        // A tap on the current tab changes nothing: the list keeps its position and the effect is
        // not played again.
        if (index == tab_) return;
        tab_ = index;
        for (size_t i = 0; i < tabs_.size(); ++i) {
            const ByName tab(tabs_[i]);
            tab.setVisible("sel", int(i) == index);
            tab.setVisible("Text", int(i) != index);
        }
        if (size_t(index) < tabs_.size())
            AM::addSpine(tabs_[size_t(index)], "spine/rank/wjms_kuang", {.loop = false, .autoRemove = true});
        // A new tab starts at the top. A refresh caused by the bag leaves fromTop at false and
        // asks for no jump.
        refreshBackPackList(true);
    }

    // Shows a dot on each tab with an item that expires within twelve hours.
    void updateLeftRed() {
        for (size_t i = 0; i < tabs_.size(); ++i) {
            const BagItems items = BD::GetBackpackDataByType(BagType.rows()[i].kinds);
            const bool soon = std::any_of(items.begin(), items.end(), [](const BD::BagItem& item) {
                // An item for which Islimit gives no value counts as 0 and fails the test, as does
                // an expired one. 43199 seconds light the dot, 43200 do not.
                const int64_t left = BD::Islimit(item).value_or(0);
                return left > 0 && left < kExpiresSoonSeconds;
            });
            ByName(tabs_[i]).setVisible("reddot", soon);
        }
    }

    // --- The list

    const BagTab* tab() const { return size_t(tab_) < BagType.size() ? &BagType.rows()[size_t(tab_)] : nullptr; }

    // Reads the bag alone, so expired items that updateBackPackList had kept disappear here.
    void refreshBackPackList(bool fromTop = false) {
        if (!tab()) return AM::printLog(tab_ + 1, "页签配置不存在，selectTab = ");
        realRefreshBackPackList(BD::GetBackpackDataByType(tab()->kinds), fromTop);
    }

    // Also keeps items in the list that have just expired, marked as expired, until the bag or the tab changes.
    void updateBackPackList() {
        if (!tab()) return;
        BagItems items = BD::GetBackpackDataByType(tab()->kinds);
        // The records still hold the former list, so this has to run before they are replaced. An
        // item is carried over if the bag has no entry left with its id. It stays in the records,
        // so the next expiry keeps it too.
        for (const BagItems& row : rows_.records())
            for (const BD::BagItem& item : row)
                if (BD::GetBackpackDataByItemId(item.id).empty()) items.push_back(item);
        realRefreshBackPackList(std::move(items), false);
    }

    // Uses tab() without a test, so callers must have checked it. The sort also puts carried-over
    // items in their place among the rest.
    void realRefreshBackPackList(BagItems items, bool fromTop) {
        std::sort(items.begin(), items.end(), ItemTools::sortForBag);
        setVisible("empty", items.empty());
        setText("emptyText", AM::formatText(LG::backPack::nothing, {tab()->name}));
        std::vector<BagItems> rows;
        for (size_t i = 0; i < items.size(); ++i) {
            // Starts a row at items 0, 4, 8 and so on. Six items give a row of four and a row of
            // two.
            if (i % kColumns == 0) rows.emplace_back();
            rows.back().push_back(items[i]);
        }
        // Rows of free pockets fill the rest of the view.
        while (!items.empty() && double(rows.size()) < rowsInView_) rows.emplace_back();
        // Must be set before the rows are shown, because filling them reads it. After six items it
        // is 6, which is row 1 and the third pocket there.
        firstFreePocket_ = items.size();
        rows_.show(std::move(rows), {.jumpTo = fromTop ? std::optional(0) : std::nullopt});
    }

    static CheckedPtr<Node> cellOf(const ListCell& row, size_t i) { return row.node("item_" + std::to_string(i + 1)); }

    void fillRow(ListCell& row, const BagItems& items) {
        // Runs over all four columns, not just the items, so a row that is used again shows
        // nothing of its former content. An item and its free pocket are never visible together.
        for (size_t i = 0; i < kColumns; ++i) {
            auto cell = cellOf(row, i);
            cell->setVisible(i < items.size());
            row.setVisible("free_" + std::to_string(i + 1), i >= items.size());
            if (i < items.size()) fillCell(cell, items[i]);
        }
        // Has to follow the loop, which shows the free pockets. The snake then hides the one it
        // sits in.
        showSnakeInPocket(row);
    }

    // Shows the snake in the first free pocket. It ducks when it is tapped.
    void showSnakeInPocket(ListCell& row) const {
        auto guest = row.node("guest");
        // The other rows hide their snake. If the items fill the last row completely, no row
        // matches and no snake is seen.
        guest->setVisible(size_t(row.idx) == firstFreePocket_ / kColumns);
        if (!guest->visible()) return;
        auto pocket = row.node("free_" + std::to_string(firstFreePocket_ % kColumns + 1));
        guest->setPosition(pocket->position());
        pocket->setVisible(false);
        row.onTap("guest", [snake = row.node("guest/snake")] {
            // Taps are ignored until the snake is back after 1.3 seconds. The moves are relative
            // and equal, so it returns to its place.
            if (snake->hasActions()) return;
            snake->run(Act::sequence({Act::ease(Ease::backIn, Act::moveBy(kDuckSeconds, {0, -kDuckDepth})),
                                      Act::wait(kHideSeconds),
                                      Act::ease(Ease::backOut, Act::moveBy(kDuckSeconds, {0, kDuckDepth}))}));
        });
    }

    void fillCell(Node* cell, const BD::BagItem& item) {
        const Item* config = item.config();
        // An item without a config leaves an empty place, as fillRow has already hidden the free
        // pocket there.
        if (!config) return cell->setVisible(false);
        const ByName view(cell);
        // An item with a limit gets no open button, even if it is a box. It shows its remaining
        // time instead.
        const bool limited = item.limit > 0, opens = !limited && BD::isBox(config->itemTpye);
        ItemTools::setItemData(cell, item.id, item.num, this);
        // Has to come after setItemData, which fills the cell with the item's pictures.
        view.node<Image>("item")->setPicture(FrameRef());  // the pocket replaces the item's frame
        view.setPicture("pocket", "bag/pocket-" + std::to_string(config->quality));
        showThemedSkin(view, config->fields["IsNiChang"].integer() != 0);
        ItemTools::setItemMark(cell, config->itemTpye, limited);
        view.setVisible("Button_Open", opens);
        view.onTap("Button_Open", [id = item.id] { openChest(id); });
        view.setVisible("plate", !opens);
        view.setVisible("textDec", !opens);
        // Islimit is dereferenced on condition that the item has a limit. updateTimeLeft tests the
        // same before it does so.
        view.setText("textDec", limited ? timeLeft(*BD::Islimit(item)) : LG::backPack::details);
    }

    // A themed skin has a larger icon, with a glow behind it.
    static void showThemedSkin(const ByName& view, bool isThemed) {
        view.setVisible("box", isThemed);
        auto icon = view.node("icon");
        // Set for both kinds, so that an ordinary item moves back to the middle in a cell that
        // held a themed skin. In a parent 160 wide, x is 80 or 110.
        icon->setX(icon->parent()->width() / 2 + (isThemed ? kLargeShift : 0));
        if (isThemed) icon->setScale(icon->scaleX() * kLargeScale);
    }

    // Rewrites the texts of the cells that exist now, without filling them again. Rows that appear
    // later get their time from fillCell.
    void updateTimeLeft() {
        for (const Ref<TableCell>& shown : rows_.list()->table().cells()) {
            auto* row = dynamic_cast<ListCell*>(shown.get());
            // A cell may carry an index beyond the current records, which must not be used to read
            // them.
            if (!row || size_t(row->idx) >= rows_.records().size()) continue;
            const BagItems& items = rows_.records()[size_t(row->idx)];
            for (size_t i = 0; i < items.size(); ++i)
                if (items[i].limit > 0) ByName(cellOf(*row, i)).setText("textDec", timeLeft(*BD::Islimit(items[i])));
        }
    }

    // Minus one stands for no tab yet, so the first changeTab(0) is not taken for a repeat. Cast
    // to size_t it exceeds the size of the table, and tab() gives null.
    int tab_ = -1;
    // Counted over the whole list, not within a row.
    size_t firstFreePocket_ = 0;
    double rowsInView_ = 0;
    // Parallel to the rows of BagType: the same index gives the button and its item types.
    std::vector<Ref<Node>> tabs_;
    ListOf<BagItems> rows_;
};

// The registered name begins with a small letter, unlike the class.
Panels::Entry entry("backPackPanel", [](const Json&) { return make<BackPackPanel>(); });
}  // namespace
