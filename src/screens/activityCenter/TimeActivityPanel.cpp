// The limited-time event, a market on a snowy night. The player gets its coins for logging in and for tasks, and
// exchanges them for items. The event is either in the centre's list, or the player's own from the login. The two have
// different links.

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// Runs an event with three lists: items to exchange for event coins, rewards for login days and
// rewards for tasks. The tab values index the tables of links and field names below as well as
// lists_ and stale_, so one set of methods serves all three. chooseTab() shows the list it has at
// once and requests a new one if that is stale; the reply is stored under its own tab and drawn if
// that tab is still chosen. Claiming a row sends its key and then loads the tab again. Replies
// also renew the red dots in PD::activityTips, which the centre shares.
enum Tab { exchange, signIn, task, kTabs };
constexpr int kPage = 1600400, kMaxItems = 3;
constexpr double kTaskTextWidth = 376;   // points
constexpr double kOtherTabsDelay = 0.1;  // seconds until the lists of the other tabs are loaded
// Stems of the request names. An event from the centre's list adds "2" to load and "_get2" to
// claim; the player's own event adds nothing and "_get". So the sign-in tab of a listed event
// loads "activityzx_sign2".
constexpr const char* kLinks[kTabs] = {"activityzx_exchange", "activityzx_sign", "activityzx_task"};
// The name under which a claim sends the row's key back.
constexpr const char* kKeyFields[kTabs] = {"exchangeId", "signDay", "taskId"};
constexpr const char* kDoneFields[kTabs] = {"hadGet", "sign", "complete"};
constexpr const char* kTargetFields[kTabs] = {"limit", "need", "times"};
constexpr const char* kTabDotsKey = "2";  // in PD::activityTips: a red dot for each tab
constexpr Color kMissing{255, 82, 54}, kPlain{194, 205, 251};

// Brings the rows of the three tabs into one shape, though the server names their fields
// differently. A sign-in row has its number of days as key, the others their id.
struct Row {
    Row(Tab tab, const Json& from)
        : key(from[tab == signIn ? "need" : "id"]),
          coins(from[tab == exchange ? "needCoin" : "coin"].integer()),
          done(from[kDoneFields[tab]].integer()),
          target(from[kTargetFields[tab]].integer()),
          state(int(from["state"].integer())),
          content(from["content"].text()),
          taskType(from["type"]),
          goods(AM::rewardItems(from["reward"])) {}
    // Kept as the server sent it, because claimRow() returns it unchanged.
    Json key;
    int64_t coins;         // the price, or the coins that the player gets
    int64_t done, target;  // exchanges, days, or steps of the task
    // Read for sign-in and tasks. The exchange tab judges a row by done, target and the coins
    // instead.
    int state;
    std::string content;
    Json taskType;
    std::vector<AM::RewardItem> goods;
};

// The last reply for one tab. The coin field matters for the exchange, where fill() compares it
// with the prices.
struct Listing {
    std::string title;
    int64_t coin = 0;
    std::vector<Row> rows;
};

class TimeActivityPanel : public ActPage {
public:
    // selIndex counts from 1. Without it the exchange opens, and values out of range are pulled
    // in: 0 gives the first tab, 9 the last.
    explicit TimeActivityPanel(const Json& para)
        : ActPage(para), tab_(std::clamp(int(para["selIndex"].integer(1)) - 1, 0, kTabs - 1)) {}

    void onEnter() override {
        load("actCenter/timeActivity.csb");
        AM::fitBg(node("sky"));
        setText("title/name", title());
        setText("title/time",
                LG::actCenter::time +
                    (isListed() ? period() : PD::activityData.startTime + "~" + PD::activityData.endTime));
        AM::addSpine(node("snowfall"), "spine/actCenter/jiemian_wanshengjie", {.pos = Vec2{}});
        // The list and the tabs have to be built before chooseTab() below, which uses both.
        rows_.build({.host = extendToBottom("list"), .layout = "actCenter/timeActivityRow.csb", .muted = true},
                    [this](ListCell& cell, const Row& row) { fill(cell, row); });
        tabs_.build({.host = *this, .count = kTabs, .firstTab = 0}, [this](int tab) { chooseTab(tab); });
        for (int tab = 0; tab < kTabs; ++tab)
            for (const char* text : {"on/text", "off/text"}) tabs_[tab].setText(text, LG::actCenter::limitedTabs[tab]);
        showTabDots();
        chooseTab(tab_);
        // The dots of the other tabs depend on their rows, so their lists are fetched without
        // waiting for a tap. The short delay lets the chosen tab's request go first.
        after(kOtherTabsDelay, [this] {
            for (int tab = 0; tab < kTabs; ++tab) request(tab, true);
        });
    }
    void onExit() override { Pictures::unload("snowmarket/back"); }

    // Judged by the chosen tab alone; a list that has a title but no rows is not blank.
    bool isBlank() override { return lists_[tab_].title.empty() && lists_[tab_].rows.empty(); }
    void reload() override {
        // The marks are cleared by replies with data, so a tab whose request fails is asked for
        // again when it is next chosen.
        std::ranges::fill(stale_, true);
        for (int tab = 0; tab < kTabs; ++tab) request(tab, tab != tab_);
    }
    void onReselected() override {
        // Requests only the exchange now; the other tabs are loaded when the player opens them.
        std::ranges::fill(stale_, true);
        chooseTab(exchange);
    }
    void markEnded() override {
        // The player's own event has no entry in the centre's list, so its end is noted in its own
        // data.
        if (isListed()) ActPage::markEnded();
        else PD::activityData.onoff = false;
    }

private:
    std::string title() const {
        // A listed event takes its title from the centre's entry if there is one, and otherwise
        // falls back on the player's own event.
        const Activity* activity = PD::getActivityData2(activityId());
        return isListed() && activity ? activity->title : PD::activityData.title;
    }

    void chooseTab(int tab) {
        // Set before anything is drawn, since show() and fill() go by tab_.
        tab_ = tab;
        tabs_.choose(tab);
        stale_[exchange] = true;  // the reply has the player's coins
        // The old rows appear at once, scrolled to the top. The reply then replaces them without a
        // jump, so it doesn't disturb a player who has begun to scroll.
        show(true);
        if (stale_[tab]) request(tab, false);
    }

    // `quiet`: without a loading overlay.
    void request(int tab, bool quiet) {
        // The tab is captured, because the player may have moved to another one before the reply
        // comes. The list is then stored but not drawn.
        auto onData = [this, tab, quiet](const Json& data) {
            Listing list{data["title"].text(), data["coin"].integer(), {}};
            for (const Json& row : data["list"]) list.rows.emplace_back(Tab(tab), row);
            // The balance that the rows show, and that a tap on the exchange button checks.
            if (tab == exchange) PD::setActCoin(data["coin"].number());
            // Stored before show() and updateDots(), which both read lists_.
            lists_[tab] = std::move(list);
            stale_[tab] = false;
            if (tab == tab_) show(false);
            // Dots follow the claimable state, which the exchange doesn't use; its flag stays as
            // it was in PD::activityTips.
            if (tab != exchange) updateDots(tab);
        };
        requestData(kLinks[tab] + std::string(isListed() ? "2" : ""), {}, onData, !quiet);
    }

    void show(bool fromTop) {
        showReloadButton(false);
        setText("guidance", lists_[tab_].title);
        rows_.show(lists_[tab_].rows, fromTop ? UpdatePara{.jumpTo = 0} : UpdatePara{});
    }

    // Builds the whole list of flags anew with one changed. After a reply for the tasks, the first
    // two flags are copied and the third is true if some task is claimable. The centre's dot for
    // the event is lit while at least one flag is.
    void updateDots(int tab) {
        const auto& rows = lists_[tab].rows;
        Json flags = Json::list();
        for (int other = 0; other < kTabs; ++other)
            flags.push(other == tab ? std::ranges::any_of(rows, [](const Row& row) { return row.state == claimable; })
                                    : PD::activityTips[kTabDotsKey][other].flag());
        PD::activityTips.set(kTabDotsKey, flags);
        showTabDots();
        ActPage::showDot(std::ranges::any_of(flags, [](const Json& flag) { return flag.flag(); }));
    }
    void showTabDots() {
        for (int tab = 0; tab < kTabs; ++tab) tabs_[tab].setVisible("dot", PD::activityTips[kTabDotsKey][tab].flag());
    }

    // --- The rows, drawn as stalls of the market

    void fill(ListCell& cell, const Row& row) {
        // An exchange needs both a free turn and enough coins. With 2 of 3 turns used and a price
        // of 50, 40 coins leave the button disabled.
        const bool isExchange = tab_ == exchange,
                   canExchange = row.done < row.target && (!isExchange || lists_[exchange].coin >= row.coins);
        const bool isDone = isExchange ? row.done >= row.target : row.state == claimed;
        // Stalls alternate by position, red first. A finished row is grey instead.
        const char* stall = cell.idx % 2 ? "snowmarket/stall-green" : "snowmarket/stall-red";
        cell.setPicture("stall", isDone ? "snowmarket/stall-grey" : stall);
        AM::loadImage(cell.node<Image>("coin"), PD::actCoinPicture, cell.node("coin")->size());
        cell.setVisible("own", isExchange);
        // The balance is a double; the cast keeps std::to_string from printing decimals.
        cell.setText("own", std::to_string(int64_t(PD::user.actCoin)));
        cell.setText("coins", (isExchange ? "/" : "x") + std::to_string(row.coins));
        // Has to follow the text above, since the width depends on it. A price stands right behind
        // the balance, as in "120/50"; a reward such as "x50" takes the balance's place.
        cell.node("coins")->setX(cell.node("own")->x() + (isExchange ? cell.node("own")->width() : 0));
        cell.setVisible("progress", tab_ != task);
        cell.setText("progress", (isExchange ? LG::actCenter::swapped : LG::actCenter::signedDays) + std::string("  ") +
                                     std::to_string(row.done) + "/" + std::to_string(row.target));
        cell.setVisible("board", tab_ == task);
        if (tab_ == task) showTaskText(cell, row);
        // A row shows at most three items, and further ones are left out. Places without an item
        // are hidden each time, so a cell filled again keeps no leftovers.
        for (int i = 0; i < kMaxItems; ++i) {
            auto goods = cell.node("goods_" + std::to_string(i + 1));
            goods->setVisible(size_t(i) < row.goods.size());
            if (size_t(i) < row.goods.size())
                AM::showItem(goods, row.goods[size_t(i)].id, row.goods[size_t(i)].num, popups());
        }
        cell.setVisible("exchangeBtn", isExchange);
        cell.node("exchangeBtn")->setEnabled(canExchange);
        // Sign-in and task rows show one control according to their state: claim, claimed, or for
        // an unmet row a way to the task or a plain "not yet".
        cell.setVisible("wcBtn", !isExchange && row.state == claimable);
        cell.setVisible("wwcBtn", tab_ == task && row.state == unmet);
        cell.setVisible("notYet", tab_ == signIn && row.state == unmet);
        cell.setVisible("ywcBtn", !isExchange && row.state == claimed);
        cell.onTap(
            "exchangeBtn",
            [this, &cell, row] {
                // Checks the current balance again, as it may have changed since the row was
                // drawn.
                if (PD::user.actCoin < double(row.coins))
                    return TipMg::showTip(PD::actCoinName + LG::actCenter::tooFew);
                claimRow(cell, "exchangeBtn", row);
            },
            0.5);
        cell.onTap(
            "wcBtn", [this, &cell, row] { claimRow(cell, "wcBtn", row); }, 0.5);
        cell.onTap(
            "wwcBtn",
            [this, row] {
                // The row is captured by value, so the tap doesn't depend on the list that it was
                // drawn from, which a reply may have replaced.
                AM::jumpPanel(row.taskType);
                leaveCentre();
            },
            0.5);
    }

    // Shows the task's text. In "完成%M%D场对局", the progress replaces the two marks.
    void showTaskText(ListCell& cell, const Row& row) {
        auto board = cell.node("board/text");
        board->removeChildren();
        auto text = AM::addRichText(board, {.width = kTaskTextWidth, .anchor = {0, 0.5}});
        // For that example with 2 of 5 games played, the pieces below join to "完成 2/5 场对局". The 2
        // has the warning colour until the target is reached.
        const size_t start = row.content.find("%M"), end = row.content.find("%D");
        auto add = [&text](Color color, const std::string& words) {
            text->push({.color = color, .text = words, .size = 22});
        };
        // A text that lacks one of the marks is shown unchanged, without progress.
        if (start == std::string::npos || end == std::string::npos) return add(kPlain, row.content);
        add(kPlain, row.content.substr(0, start));
        add(row.done < row.target ? kMissing : kPlain, " " + std::to_string(row.done));
        add(kPlain, "/" + std::to_string(row.target) + " " + row.content.substr(end + 2));
    }

    void claimRow(ListCell& cell, const char* button, const Row& row) {
        // The numbers are joined as text, not added: activity 12, second tab, third row gives
        // "1223".
        Machine::trackPage(kPage, GPD::TYPE_CLICK,
                           std::to_string(activityId()) + std::to_string(tab_ + 1) + std::to_string(cell.idx + 1));
        if (tab_ == exchange)
            AM::addSpine(cell.node("fallen"), "spine/actCenter/xuehua",
                         {.pos = Vec2{}, .loop = false, .autoRemove = true});
        // The reload keeps the tab of the tap, since another may be chosen when the claim is done.
        // The whole list is disabled along with the button, so no second row can be claimed in the
        // meantime.
        claim(cell.node(button), kLinks[tab_] + std::string(isListed() ? "_get2" : "_get"),
              {{kKeyFields[tab_], row.key}},
              {.reload = [this, tab = tab_] { request(tab, false); }, .alsoDisabled = node("list")});
    }

    int tab_;
    TabRow tabs_;
    Listing lists_[kTabs];
    // The list must be loaded again when its tab is chosen. Until then, the old one stays.
    bool stale_[kTabs] = {true, true, true};
    ListOf<Row> rows_;
};

Panels::Entry entry("TimeActivityPanel", [](const Json& para) { return make<TimeActivityPanel>(para); });
}  // namespace
