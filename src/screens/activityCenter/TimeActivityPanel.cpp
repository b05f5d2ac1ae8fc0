// The limited-time event, a market on a snowy night: its own coins come from signing in and from tasks, and are swapped
// for goods. It stands in the centre's list, or in the player's own record; each has links of its own.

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
enum Tab { exchange, signIn, task, kTabs };
constexpr int kPage = 1600400, kMaxItems = 3;
constexpr double kBoard = 376;           // the width of a task's words
constexpr double kOtherTabsDelay = 0.1;  // the lists that nobody looks at yet
constexpr const char* kLinks[kTabs] = {"activityzx_exchange", "activityzx_sign", "activityzx_task"};
constexpr const char* kKeys[kTabs] = {"exchangeId", "signDay", "taskId"};
constexpr const char* kFlags = "2";  // of the three tabs, among the dots of all activities
constexpr Color kMissing{255, 82, 54}, kPlain{194, 205, 251};

struct Row {
    Row(Tab tab, const Json& from)
        : key(from[tab == signIn ? "need" : "id"]),
          coins(from[tab == exchange ? "needCoin" : "coin"].integer()),
          done(from[tab == exchange ? "hadGet"
                    : tab == signIn ? "sign"
                                    : "complete"]
                   .integer()),
          target(from[tab == exchange ? "limit"
                      : tab == signIn ? "need"
                                      : "times"]
                     .integer()),
          state(int(from["state"].integer())),
          content(from["content"].text()),
          jump(from["type"]),
          goods(AM::rewardItems(from["reward"])) {}
    Json key;
    int64_t coins;         // its price, or what it pays
    int64_t done, target;  // swaps, days or steps of the task
    int state;
    std::string content;
    Json jump;
    std::vector<AM::RewardItem> goods;
};

struct Listing {
    std::string title;
    int64_t coin = 0;
    std::vector<Row> rows;
};

class TimeActivityPanel : public ActPage {
public:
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
        rows_.build({.host = extendToBottom("list"), .layout = "actCenter/timeActivityRow.csb", .muted = true},
                    [this](ListCell& cell, const Row& row) { fill(cell, row); });
        tabs_.build({.host = *this, .count = kTabs, .first = 0}, [this](int tab) { clickTop(tab); });
        for (int tab = 0; tab < kTabs; ++tab)
            for (const char* text : {"on/text", "off/text"}) tabs_[tab].setText(text, LG::actCenter::limitedTabs[tab]);
        showTabDots();
        clickTop(tab_);
        after(kOtherTabsDelay, [this] {
            for (int tab = 0; tab < kTabs; ++tab) request(tab, true);
        });
    }
    void onExit() override { Pictures::unload("snowmarket/back"); }

    bool isBlank() override { return lists_[tab_].title.empty() && lists_[tab_].rows.empty(); }
    void reload() override {
        std::ranges::fill(stale_, true);
        for (int tab = 0; tab < kTabs; ++tab) request(tab, tab != tab_);
    }
    void onReselected() override {
        std::ranges::fill(stale_, true);
        clickTop(exchange);
    }
    void over() override {
        if (isListed()) ActPage::over();
        else PD::activityData.onoff = false;
    }

private:
    std::string title() const {
        const Activity* activity = PD::getActivityData2(activityId());
        return isListed() && activity ? activity->title : PD::activityData.title;
    }

    void clickTop(int tab) {
        tab_ = tab;
        tabs_.choose(tab);
        stale_[exchange] = true;  // the player's coins come with it
        show(true);
        if (stale_[tab]) request(tab, false);
    }

    // `noticeOnly`: nobody waits for it.
    void request(int tab, bool quiet) {
        auto took = [this, tab, quiet](const Json& data) {
            Listing list{data["title"].text(), data["coin"].integer(), {}};
            for (const Json& row : data["list"]) list.rows.emplace_back(Tab(tab), row);
            if (tab == exchange) PD::setActCoin(data["coin"].number());
            lists_[tab] = std::move(list);
            stale_[tab] = false;
            if (tab == tab_) show(false);
            if (tab != exchange) updateDots(tab);
        };
        requestData(kLinks[tab] + std::string(isListed() ? "2" : ""), {}, took, !quiet);
    }

    void show(bool fromTop) {
        showReloadButton(false);
        setText("guidance", lists_[tab_].title);
        rows_.show(lists_[tab_].rows, fromTop ? UpdatePara{.jumpTo = 0} : UpdatePara{});
    }

    void updateDots(int tab) {
        const auto& rows = lists_[tab].rows;
        Json flags = Json::list();
        for (int each = 0; each < kTabs; ++each)
            flags.push(each == tab ? std::ranges::any_of(rows, [](const Row& row) { return row.state == claimable; })
                                   : PD::activityTips[kFlags][each].flag());
        PD::activityTips.set(kFlags, flags);
        showTabDots();
        ActPage::showDot(std::ranges::any_of(flags, [](const Json& flag) { return flag.flag(); }));
    }
    void showTabDots() {
        for (int tab = 0; tab < kTabs; ++tab) tabs_[tab].setVisible("dot", PD::activityTips[kFlags][tab].flag());
    }

    // --- The rows: stalls of the market

    void fill(ListCell& cell, const Row& row) {
        const bool swaps = tab_ == exchange,
                   open = row.done < row.target && (!swaps || lists_[exchange].coin >= row.coins);
        const bool over = swaps ? row.done >= row.target : row.state == claimed;
        cell.setPicture("stall", over           ? "snowmarket/stall-grey"
                                 : cell.idx % 2 ? "snowmarket/stall-green"
                                                : "snowmarket/stall-red");
        AM::loadImage(cell.node<Image>("coin"), PD::actCoinPicture, cell.node("coin")->size());
        cell.setVisible("own", swaps);
        cell.setText("own", std::to_string(int64_t(PD::user.actCoin)));
        cell.setText("coins", (swaps ? "/" : "x") + std::to_string(row.coins));
        cell.node("coins")->setX(cell.node("own")->x() + (swaps ? cell.node("own")->width() : 0));
        cell.setVisible("progress", tab_ != task);
        cell.setText("progress", (swaps ? LG::actCenter::swapped : LG::actCenter::signedDays) + std::string("  ") +
                                     std::to_string(row.done) + "/" + std::to_string(row.target));
        cell.setVisible("board", tab_ == task);
        if (tab_ == task) write(cell, row);
        for (int i = 0; i < kMaxItems; ++i) {
            auto goods = cell.node("goods_" + std::to_string(i + 1));
            goods->setVisible(size_t(i) < row.goods.size());
            if (size_t(i) < row.goods.size())
                AM::showItem(goods, row.goods[size_t(i)].id, row.goods[size_t(i)].num, popups());
        }
        cell.setVisible("exchangeBtn", swaps);
        cell.node("exchangeBtn")->setEnabled(open);
        cell.setVisible("wcBtn", !swaps && row.state == claimable);
        cell.setVisible("wwcBtn", tab_ == task && row.state == unmet);
        cell.setVisible("notYet", tab_ == signIn && row.state == unmet);
        cell.setVisible("ywcBtn", !swaps && row.state == claimed);
        cell.onTap(
            "exchangeBtn",
            [this, &cell, row] {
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
                AM::jumpPanel(row.jump);
                leaveCentre();
            },
            0.5);
    }

    // "完成%M%D场对局": the progress stands between the two marks.
    void write(ListCell& cell, const Row& row) {
        auto board = cell.node("board/text");
        board->removeChildren();
        auto text = AM::addRichText(board, {.width = kBoard, .anchor = {0, 0.5}});
        const size_t lead = row.content.find("%M"), tail = row.content.find("%D");
        auto add = [&text](Color color, const std::string& words) {
            text->push({.color = color, .text = words, .size = 22});
        };
        if (lead == std::string::npos || tail == std::string::npos) return add(kPlain, row.content);
        add(kPlain, row.content.substr(0, lead));
        add(row.done < row.target ? kMissing : kPlain, " " + std::to_string(row.done));
        add(kPlain, "/" + std::to_string(row.target) + " " + row.content.substr(tail + 2));
    }

    void claimRow(ListCell& cell, const char* button, const Row& row) {
        Machine::trackPage(kPage, GPD::TYPE_CLICK,
                           std::to_string(activityId()) + std::to_string(tab_ + 1) + std::to_string(cell.idx + 1));
        if (tab_ == exchange)
            AM::addSpine(cell.node("fallen"), "spine/actCenter/xuehua",
                         {.pos = Vec2{}, .loop = false, .autoRemove = true});
        claim(cell.node(button), kLinks[tab_] + std::string(isListed() ? "_get2" : "_get"), {{kKeys[tab_], row.key}},
              {.reload = [this, tab = tab_] { request(tab, false); }, .others = node("list")});
    }

    int tab_;
    TabRow tabs_;
    Listing lists_[kTabs];
    bool stale_[kTabs] = {true, true,
                          true};  // asked for again when their tab is chosen; what is known stays until then
    ListOf<Row> rows_;
};

Panels::Entry entry("TimeActivityPanel", [](const Json& para) { return make<TimeActivityPanel>(para); });
}  // namespace
