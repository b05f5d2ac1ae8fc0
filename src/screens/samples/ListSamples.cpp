// A developer's page with lists in use, and an example of how screens build them: tabs, rows with buttons, a grid with
// a chosen item, a list that is loaded page by page, and a countdown.
// In a play script: open ListSamples {"tab": 1}

#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/ScrollViewBase.h"
#include "src/parts/lists/TabButtonsHelper.h"
#include "src/parts/widgets/ButtonEx.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
// The players make four full pages of ten. A fifth request gets an empty list.
constexpr int kTasks = 30, kItems = 100, kPlayersPerPage = 10, kPlayers = 40;
constexpr int kRefreshSeconds = 90;
constexpr double kIconHeight = 68;

struct Task {
    int days = 0;
    bool done = false;
};
struct Item {
    std::string icon, name;
    int count = 0, quality = 1;
};

// Shared by the cells of the bag and the prize display. The icon is optional, the text "count" is
// set in either case.
void showItem(const ByName& cell, const Item& item) {
    if (auto icon = cell.node<Image>("icon")) icon->setPicture(Pictures::emoji(item.icon, kIconHeight));
    cell.setText("count", "x" + std::to_string(item.count));
}

class ListSamples : public BaseGame {
public:
    explicit ListSamples(int tab) : tab_(tab) {}

    // The lists are built before the tabs, because showPage works on tasks_ as soon as a tab is
    // chosen.
    void onEnter() override {
        load("gallery/tables.csb");
        onTap("btn_close", [this] { close(); });
        buildTasks();
        buildBag();
        buildRanking();
        // The order of the titles must match the array in showPage: index 0 is the tasks, 1 the
        // bag, 2 the ranking.
        TabButtonsHelper::updateCommonTabList(
            node("Tab105List"), {.cellDataList = {{.title = "任务"}, {.title = "背包"}, {.title = "排行"}},
                                 .selectIndex = tab_,
                                 .onChangeTab = [this](int idx, bool) { showPage(idx); }});
        onTap("btn_open", [this] { waitForPrize(); });
        waitForPrize();
    }

private:
    void showPage(int page) {
        const char* pages[] = {"tasks", "bag", "ranking"};
        for (int i = 0; i < 3; ++i) setVisible(pages[i], i == page);
        // buildTasks only fills the records, and this call puts them on the screen. It runs each
        // time the first tab is chosen, so the tasks start again at the top with their animation,
        // while the other two pages are only made visible.
        if (page == 0) tasks_.show(tasks_.records(), {.withAnimation = true, .jumpTo = 0});
    }

    void buildTasks() {
        tasks_.build({.host = node("tasks"), .gap = {0, 10}}, [this](ListCell& cell, const Task& task) {
            cell.setText("title", "连续登录 " + std::to_string(task.days) + " 天");
            cell.setVisible("btn_claim", !task.done);
            cell.setVisible("done", task.done);
            cell.onTap("btn_claim", [this, &cell] {
                // The index is read from the cell at the time of the tap, so it is the row that
                // the cell holds then. The record is changed before the refresh, which lets the
                // cell function swap the button for the "done" mark.
                tasks_.records()[size_t(cell.idx)].done = true;
                tasks_.refresh();
            });
        });
        // Only days is given, so each task starts with done = false.
        for (int day = 1; day <= kTasks; ++day) tasks_.records().push_back({day});
    }

    void buildBag() {
        bag_.build({.host = node("bag"),
                    .columns = 6,
                    .gap = {16, 16},
                    .startPadding = 4,
                    .endPadding = 4,
                    .selectable = true},
                   [](ListCell& cell, const Item& item) { showItem(cell, item); });
        bag_.onClick([this](const Item& item, int) { showPrize(item); });
        const char* icons[] = {"🎁", "💎", "🔑", "🍬", "👑", "🎟️", "🪙", "🐍"};
        const char* names[] = {"礼包", "钻石", "钥匙", "糖果", "皇冠", "门票", "金币", "小蛇"};
        std::vector<Item> items;
        // Both arrays have eight entries that belong together by index. For i = 9 the index is 1,
        // so the item is the second icon with the second name and a count of 10.
        for (int i = 0; i < kItems; ++i) items.push_back({icons[i % 8], names[i % 8], i + 1});
        // This must come before the next line, which moves the items away.
        showPrize(items[0]);
        bag_.show(std::move(items));
        // Marks the same item in the grid that the prize display already shows.
        bag_.choose(0);
    }

    void buildRanking() {
        auto players =
            ScrollViewBase<int>::create(node("ranking"), {.cellSize = {720, 96}, .autoGetNextData = true},
                                        {.getDataFunc =
                                             [this](auto callback) {
                                                 // The delay stands in for a server's answer. The
                                                 // callback gets the next ranks later, not during the
                                                 // call.
                                                 after(0.3, [this, callback] {
                                                     std::vector<int> ranks;
                                                     // lastRank_ lives in the window, so each request
                                                     // goes on where the last one ended: 1 to 10, then 11
                                                     // to 20. After rank 40 the loop adds nothing, and
                                                     // the callback still gets its empty list.
                                                     for (int i = 0; i < kPlayersPerPage && lastRank_ < kPlayers; ++i)
                                                         ranks.push_back(++lastRank_);
                                                     callback(ranks);
                                                 });
                                             },
                                         .createCell = [] { return Layouts::load("kit/list-row"); },
                                         .updateCell =
                                             [](Node& cell, int rank) {
                                                 ByName row(&cell);
                                                 row.setText("rank", std::to_string(rank));
                                                 row.setText("name", "小蛇 " + std::to_string(rank) + " 号");
                                                 // The value falls by 37 with each rank, from 9963
                                                 // for rank 1 to 8520 for rank 40.
                                                 row.setText("value", std::to_string(10000 - rank * 37));
                                             }});
        players->start();
    }

    void showPrize(const Item& item) {
        showItem(ByName(node("prize")), item);
        setText("prize_name", item.name);
    }

    // Runs once on entering and again after each tap on the button. The button is disabled until
    // the countdown ends, so a tap can't start a second countdown beside a running one.
    void waitForPrize() {
        auto open = node<Button>("btn_open");
        ButtonEx::setEnabledEx(open, false);
        // The server time is divided by 1000 because the end of the countdown is given in seconds.
        startCountDown(node<Text>("time"), PD::getServerTime() / 1000 + kRefreshSeconds,
                       {.callback =
                            [this, open] {
                                ButtonEx::setEnabledEx(open, true);
                                // Replaces the countdown's last text, which is shown in the same
                                // node.
                                setText("time", "可以打开了");
                            },
                        .strFormat = "%s 后可打开"});
    }

    // lastRank_ is the highest rank handed out so far, 0 before the first request.
    int tab_, lastRank_ = 0;
    ListOf<Task> tasks_;
    ListOf<Item> bag_;
};

Panels::Entry samples("ListSamples", [](const Json& para) { return make<ListSamples>(int(para["tab"].integer())); });
}  // namespace
