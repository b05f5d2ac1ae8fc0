// The cute snakes' treasure box. Boxes and tasks bring sweets, which the player exchanges for items. The page shows
// either the lists of exchanges and tasks, or the buttons that open boxes.

#include <algorithm>
#include <array>

#include "engine/draw/Pictures.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/mengshe/MengsheAward.h"
#include "src/screens/activityCenter/mengshe/Texts.h"
#include "src/screens/activityCenter/niChang/FloatingPrizes.h"

namespace {
constexpr int kPage = 1600410, kGoods = 3, kSweets = 3, kLimitless = 9999;
constexpr const char *kSwapped = "1", *kClaimed = "3";  // in analytics, before the id of the row
constexpr double kOpenSeconds = 0.6, kTapGapSeconds = 1;
constexpr double kTextSize = 26;
constexpr Color kTextColor{122, 47, 82}, kMissing{226, 52, 40};
constexpr const char* kChest = "actCenter/mengshe/chest.csb";
enum Tab { exchange, task };
constexpr int kDotIndex[] = {0, 2};  // of each tab, in the activity's list of red dots

// One row of the exchange list. owned starts as the reply's number and is later overwritten from
// the local prop counts by updateCounts, so isAvailable is worked out afresh on each call rather
// than stored.
struct Swap {
    explicit Swap(const Json& row)
        : id(row["id"]),
          prop(row["needPropId"].integer()),
          need(row["needPropNum"].integer()),
          owned(row["owned"].integer()),
          done(row["hadGet"].integer()),
          limit(row["limit"].integer()),
          goods(AM::rewardItems(row["reward"])) {}
    bool isAvailable() const { return done < limit && owned >= need; }
    Json id;
    int64_t prop, need, owned, done, limit;
    std::vector<AM::RewardItem> goods;
};

struct Task {
    explicit Task(const Json& row)
        : id(row["id"]),
          type(row["type"]),
          content(row["content"].text()),
          complete(row["complete"].integer()),
          times(row["times"].integer()),
          state(ClaimState(row["state"].integer())) {
        // The row shows one sweet, so the first reward that the event's prop table knows wins and
        // the rest are skipped. With none, sweet stays 0 and num empty.
        for (const Json& prop : row["reward"]["prop"]) {
            if (sweet || !PD::getActivityPropsData(prop["id"].integer())) continue;
            sweet = prop["id"].integer();
            num = prop["num"];
        }
    }
    bool isAvailable() const { return state == claimable; }
    Json id, type;
    std::string content;
    int64_t complete, times;
    ClaimState state;
    int64_t sweet = 0;
    Json num;
};

// Two views share one layout: the lists with their two tabs, and the box. A list is fetched when
// its tab is chosen and the box page when the box is shown, unless the data is already there.
// Counts of sweets live in the shared prop table, and both views hold copies. After changing the
// table, the code here dispatches UPDATE_ACTCENTER_MSPROP with the view that has to catch up, and
// updateCounts copies the numbers into it. Opening boxes runs through openBoxes, drawLots and the
// award window, whose answer leads back to openBoxes.
class MengshePanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/mengshe/mengshe.csb");
        AM::fitBg(node("back"));
        setText("time", period("~"));
        playIdleAnimation();
        floatOnAir(node("box/hint/sweet"));
        tabs_.build({.host = *this, .tabPrefix = "lists/jar_", .pagePrefix = "lists/list_", .firstTab = exchange},
                    [this](int tab) { choose(tab); });
        for (int tab : {exchange, task}) {
            tabs_[tab].setText("text", LG::actCenterTip::boxTabs[tab]);
            onTap(tab == exchange ? "box/btn_exchange" : "box/btn_tasks", [this, tab] { choose(tab); });
        }
        onTap("lists/btn_box", [this] { showBox(); });
        onTap("box/btn_back", [this] { choose(tab_); });
        onTap(
            "box/btn_one", [this] { openBoxes(Sweets::one); }, kTapGapSeconds);
        onTap(
            "box/btn_ten", [this] { openBoxes(Sweets::ten); }, kTapGapSeconds);
        swaps_.build({.host = extendToBottom("lists/list_1"),
                      .layout = "actCenter/mengshe/swap.csb",
                      .gap = {0, 10},
                      .endPadding = 14},
                     [this](ListCell& cell, const Swap& swap) { showSwap(cell, swap); });
        tasks_.build({.host = extendToBottom("lists/list_2"),
                      .layout = "actCenter/mengshe/task.csb",
                      .gap = {0, 10},
                      .endPadding = 14},
                     [this](ListCell& cell, const Task& row) { showTask(cell, row); });
        listen(TM::UPDATE_ACTCENTER_MSPROP, [this](const Event& event) { updateCounts(int(event.value.integer())); });
        listen(TM::UPDATE_ACTCENTER_REDPOINT, [this] { showDots(); });
        showDots();
        // Comes last: choosing a tab scrolls its list and may request its rows, so both lists must
        // be built by now.
        choose(exchange);
    }

    void onExit() override { Pictures::unload("themes/sky-2"); }
    bool isBlank() override { return !loaded_[size_t(tab_)]; }
    // Only the chosen tab is fetched at once. The other one, found as 1 - tab_ because the tabs
    // are 0 and 1, is marked as not loaded, so that choose fetches it when the player next opens
    // it.
    void reload() override {
        loaded_[size_t(1 - tab_)] = false;
        requestList(tab_);
        if (node("box")->visible()) requestBox();
    }

private:
    static void trackClick(const std::string& what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, what); }
    static int64_t ownedCount(int64_t sweet) {
        const ActivityProp* prop = PD::getActivityPropsData(sweet);
        return prop ? prop->num : 0;
    }
    void playIdleAnimation() { AM::playAction(node("chest"), kChest, {.loop = true}); }

    // Also the way back from the box: its back button and its two list buttons land here. Old rows
    // are scrolled at once; a list that is still empty is scrolled by show when its first rows
    // arrive.
    void choose(int tab) {
        tab_ = tab;
        setVisible("lists", true);
        setVisible("box", false);
        showReloadButton(false);
        tabs_.choose(tab);
        if (tab == exchange) scrollToAvailable(swaps_);
        else scrollToAvailable(tasks_);
        if (!loaded_[size_t(tab)]) requestList(tab);
    }

    void requestList(int tab) {
        if (tab == exchange) requestSwaps();
        else requestTasks();
    }

    // Scrolls to the first row that the player can exchange or claim. This happens only when a list opens: later,
    // nothing may move under the player's finger.
    template <class Row>
    static void scrollToAvailable(ListOf<Row>& list) {
        const auto& rows = list.records();
        const auto found = std::ranges::find_if(rows, &Row::isAvailable);
        if (found != rows.end()) list.choose(int(found - rows.begin()));
    }
    template <class Row>
    static void show(ListOf<Row>& list, std::vector<Row> rows) {
        // Must be read before the rows are replaced. Only a list that was empty is scrolled; a
        // refresh after an exchange or a claim does not jump to another row.
        const bool wasEmpty = list.records().empty();
        list.show(std::move(rows));
        if (wasEmpty) scrollToAvailable(list);
    }

    // Updates the numbers of sweets in one of the two views, after the player has got or spent some in the other.
    enum View { swaps = 1, box };
    void updateCounts(int view) {
        if (view == swaps) {
            for (Swap& swap : swaps_.records()) swap.owned = ownedCount(swap.prop);
            swaps_.refresh();
        } else if (view == box && box_.exists()) {
            for (int i = 0; i < int(box_["props"].size()); ++i)
                box_.ensure("props").item(i).set("num", ownedCount(box_["props"][i]["id"].integer()));
            refreshBox();
        }
    }

    // --- Sweets for goods

    void requestSwaps() {
        requestData("treasure_box_exchange_list", {}, [this](const Json& data) {
            // Set when data arrives, not when it is asked for: until then isBlank stays true and
            // choosing the tab asks again.
            loaded_[exchange] = true;
            std::vector<Swap> rows;
            for (const Json& row : data["list"]) rows.emplace_back(row);
            show(swaps_, std::move(rows));
        });
    }

    void showSwap(ListCell& cell, const Swap& swap) {
        Sweets::setIcon(cell.node<Image>("sweet"), swap.prop);
        cell.setText("own", std::to_string(swap.owned) + "/" + std::to_string(swap.need));
        cell.setText("times", LG::actCenterTip::keduihuanCS + ("  " + std::to_string(swap.done)) + "/" +
                                  std::to_string(swap.limit));
        for (int i = 0; i < kGoods; ++i) {
            const std::string name = "item_" + std::to_string(i + 1);
            cell.setVisible(name, size_t(i) < swap.goods.size());
            if (size_t(i) < swap.goods.size())
                AM::showItem(cell.node(name), swap.goods[size_t(i)].id, swap.goods[size_t(i)].num, popups());
        }
        // The paper shows only whether the limit is used up, while the button also needs enough
        // sweets. With 1 of 2 exchanges done and 3 sweets of 5, the open paper appears with closed
        // in place of the button.
        cell.setVisible("paper", swap.done < swap.limit);
        cell.setVisible("paperDone", swap.done >= swap.limit);
        cell.setVisible("btn_swap", swap.isAvailable());
        cell.setVisible("closed", !swap.isAvailable());
        // The tap keeps its own copy of the swap, since the record it came from can be replaced by
        // a later reply.
        cell.onTap(
            "btn_swap", [this, swap, button = cell.node("btn_swap").get()] { exchangeSweets(button, swap); }, 0.5);
    }

    void exchangeSweets(Node* button, const Swap& swap) {
        trackClick(kSwapped + swap.id.text());
        // Uses only the copied swap, not the page. The negative number with true lowers the stored
        // count by the price instead of setting it, and the event then makes the box view catch
        // up.
        auto onGranted = [swap](const Json&) {
            PD::setActivityPropNum(swap.prop, -swap.need, true);
            Events::dispatch(TM::UPDATE_ACTCENTER_MSPROP, int(box));
        };
        claim(button, "treasure_box_exchange_get", {{"exchangeId", swap.id}},
              {.onGranted = onGranted,
               .onSuccess =
                   [this, swap] {
                       // The comparison adds 1 to the row just exchanged and 0 to the others. This
                       // and updateCounts show the result at once; requestSwaps then replaces it
                       // with the server's rows.
                       for (Swap& other : swaps_.records()) other.done += other.id == swap.id;
                       updateCounts(swaps);
                       requestSwaps();
                   },
               .reload =
                   [this] {
                       requestSwaps();
                       requestBox();
                   },
               .alsoDisabled = node("lists/list_1")});
    }

    // --- Tasks

    void requestTasks() {
        requestData("treasure_box_task_list", {}, [this](const Json& data) {
            loaded_[task] = true;
            std::vector<Task> rows;
            for (const Json& row : data["list"]) rows.emplace_back(row);
            // Has to run before the rows are moved into the list, which would leave nothing here
            // to search.
            updateTaskDot(std::ranges::any_of(rows, &Task::isAvailable));
            show(tasks_, std::move(rows));
        });
    }

    // Shows the task's text. In "完成%M%D场对局", the progress replaces the two marks. It is red until the task is done.
    static void showTaskText(CheckedPtr<Node> place, const Task& row) {
        place->removeChildren();
        auto text = AM::addRichText(place, {.anchor = {0, 0.5}});
        text->setPosition({0, place->height() / 2});
        auto add = [&text](const std::string& words, Color color) {
            if (!words.empty()) text->push({.color = color, .text = words, .size = kTextSize});
        };
        // For "完成%M%D场对局" with 1 of 3 done, the pieces are "完成", a red " 1" and "/3 场对局"; end + 2
        // steps over the mark itself. Unless both marks are there, the whole text is added as it
        // is.
        const size_t start = row.content.find("%M"), end = row.content.find("%D");
        if (start == std::string::npos || end == std::string::npos) return add(row.content, kTextColor);
        add(row.content.substr(0, start), kTextColor);
        add(" " + std::to_string(row.complete), row.complete < row.times ? kMissing : kTextColor);
        add("/" + std::to_string(row.times) + " " + row.content.substr(end + 2), kTextColor);
    }

    void showTask(ListCell& cell, const Task& row) {
        showTaskText(cell.node("name"), row);
        Sweets::setIcon(cell.node<Image>("sweet"), row.sweet);
        cell.setText("num", "x" + row.num.text());
        cell.setVisible("paper", row.state != claimed);
        cell.setVisible("paperDone", row.state == claimed);
        cell.setVisible("btn_claim", row.state == claimable);
        cell.setVisible("btn_go", row.state == unmet);
        cell.setVisible("done", row.state == claimed);
        cell.onTap(
            "btn_go",
            [this, type = row.type] {
                AM::jumpPanel(type);
                leaveCentre();
            },
            0.5);
        cell.onTap(
            "btn_claim", [this, id = row.id, button = cell.node("btn_claim").get()] { claimTask(button, id); }, 0.5);
    }

    void claimTask(Node* button, const Json& id) {
        trackClick(kClaimed + id.text());
        // A failed reply that did arrive ends here. After an unanswered claim the server may have
        // granted it all the same, so the tasks and the box are fetched again, just as after a
        // success. The award window is given no again, so it offers no further box.
        auto show = [this](const Reply& reply) {
            if (checkReply(reply)) popups()->add<MengsheAward>(MengsheAwardPara{.props = reply.data()["prop"]});
            else if (!reply.unanswered()) return;
            requestTasks();
            // The sweets just won are not added locally: the box page brings the new counts, and
            // requestBox passes them on to the exchange list.
            requestBox();
        };
        Machine::claim(button, "treasure_box_task_get", {{"taskId", id}, {"actId", activityId()}},
                       {.show = show, .alsoDisabled = node("lists/list_2")});
    }

    // --- The box

    void showBox() {
        setVisible("lists", false);
        setVisible("box", true);
        showReloadButton(false);
        if (box_.exists()) refreshBox();
        else requestBox();
    }

    void requestBox() {
        requestData("treasure_chest_lottery_page", {}, [this](const Json& data) {
            box_ = data;
            // The reply's numbers are totals, so they overwrite the prop table, unlike the
            // deduction after an exchange. They must be stored before the event, because
            // updateCounts reads them from there.
            for (const Json& prop : data["props"]) PD::setActivityPropNum(prop["id"].integer(), prop["num"].integer());
            Events::dispatch(TM::UPDATE_ACTCENTER_MSPROP, int(swaps));
            refreshBox();
        });
    }

    // A maximum of 0 or less means no limit. With a maximum of 20 and 13 opened, 7 are left; more
    // opened than allowed gives 0, not a negative number.
    int64_t boxesLeft() const {
        const int64_t maximum = box_["openBoxMaximum"].integer();
        return maximum > 0 ? std::max<int64_t>(0, maximum - box_["lotteryNum"].integer()) : kLimitless;
    }

    void refreshBox() {
        for (int i = 0; i < kSweets; ++i) {
            const std::string name = "box/sweet_" + std::to_string(i + 1);
            setVisible(name, i < int(box_["props"].size()));
            if (i >= int(box_["props"].size())) continue;
            Sweets::setIcon(node<Image>(name + "/icon"), box_["props"][i]["id"].integer());
            setText(name + "/num", "x" + box_["props"][i]["num"].text());
        }
        // Whole tens only: 25 boxes left give 2, and 7 give 0, which hides the button for ten.
        const int64_t cost = box_["cost"].integer(), boxes = boxesLeft(), tens = boxes / Sweets::countOf(Sweets::ten);
        const bool isLimited = boxes != kLimitless;
        setText("box/btn_one/count", std::to_string(cost));
        setText("box/btn_ten/count", std::to_string(cost * Sweets::countOf(Sweets::ten)));
        setVisible("box/btn_ten", !isLimited || tens > 0);
        setVisible("box/btn_one/badge", isLimited);
        setVisible("box/btn_ten/badge", isLimited);
        setText("box/btn_one/badge/text", AM::formatText(LG::actCenterTip::timesLeft, {boxes}));
        setText("box/btn_ten/badge/text", AM::formatText(LG::actCenterTip::timesLeft, {tens}));

        std::string rareSweets;
        for (const Json& id : box_["nextSpecial"]["propIds"])
            if (const ActivityProp* prop = PD::getActivityPropsData(id.integer()))
                rareSweets += (rareSweets.empty() ? "" : ",") + prop->name;
        const Json& boxesNeeded = box_["nextSpecial"]["needLottery"];
        // The promise is shown only if the player can still reach it: with 7 boxes left and 8
        // needed, the hint is hidden.
        setVisible("box/hint", !box_["nextSpecial"].empty() && boxesNeeded.integer() <= boxes);
        Sweets::setIcon(node<Image>("box/hint/sweet"), box_["nextSpecial"]["propIds"][0].integer());
        setText("box/hint/text", AM::formatText(LG::actCenterTip::guaranteedAfter, {boxesNeeded, rareSweets}));
    }

    // Reached from the two buttons and from the award window, whose none ends the loop here. The
    // price is fixed now and handed on, so what drawLots deducts is what was checked against the
    // player's diamonds, even if box_ is replaced meanwhile.
    void openBoxes(Sweets::Opening opening) {
        if (!box_.exists() || opening == Sweets::none) return;
        const int count = Sweets::countOf(opening);
        const double price = box_["cost"].number() * count;
        // Tracked before the checks, so taps that end in a tip are counted too.
        trackClick(opening == Sweets::one ? "2100" : "21000");
        if (boxesLeft() < count) return TipMg::showTip(LG::actCenterTip::limitOpenCount);
        if (AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, price, this)) return;
        // Touches stay blocked while the chest opens, so that no second draw is started by a tap
        // in these 0.6 seconds. They are released before drawLots, so the release doesn't depend
        // on the reply.
        blockTouches(true);
        AM::playAction(
            node("chest"), kChest,
            {.actionName = "open", .autoRemove = false, .func = ifValid(this, [this] { playIdleAnimation(); })});
        after(kOpenSeconds, [this, opening, price] {
            AM::playSound("sound/manghe/open.mp3");
            blockTouches(false);
            drawLots(opening, price);
        });
    }

    void drawLots(Sweets::Opening opening, double price) {
        // Diamonds are deducted only after an ok reply, and a free draw leaves them alone.
        auto apply = [price](const Reply& reply) {
            if (reply.ok() && price > 0) PD::setDiamond(-price, true);
        };
        auto show = [this, opening](const Reply& reply) {
            if (!checkReply(reply)) {
                // Without an answer the boxes may have been opened after all, so the page is
                // fetched to find out.
                if (reply.unanswered()) requestBox();
                return;
            }
            trackClick(opening == Sweets::one ? "2101" : "21001");
            // box_ still holds the state before this draw, so the opened boxes are subtracted
            // here: 12 left and ten opened give 2, and the window then offers one box instead of
            // ten. The limitless mark is passed on whole, as it is no real count.
            const int64_t remaining = boxesLeft() == kLimitless ? kLimitless : boxesLeft() - Sweets::countOf(opening);
            popups()->add<MengsheAward>(
                MengsheAwardPara{.props = reply.data()["rewards"],
                                 .again = opening,
                                 .left = remaining,
                                 .cost = box_["cost"].integer(),
                                 .onAnswered = ifValid(this, [this](Sweets::Opening next) { openBoxes(next); })});
            requestBox();
        };
        // type is the enum's own value, 1 or 2, not the number of boxes, so the order of Opening
        // is part of the request.
        Machine::claim(node(opening == Sweets::one ? "box/btn_one" : "box/btn_ten"), "treasure_chest_lottery",
                       {{"type", int(opening)}, {"actId", activityId()}},
                       {.apply = apply, .show = show, .alsoDisabled = node("box")});
    }

    // --- Red dots: the activity has three flags, of which this page uses the first and the third

    void updateTaskDot(bool hasReward) {
        Json* dots = redDotFlags();
        if (!dots) return showDot(false);
        // The flags are rebuilt with only the task's one changed. If the first flag is set and no
        // task can be claimed, the activity's dot stays lit because of the exchange tab.
        Json flags = Json::list();
        for (int i = 0; i < 3; ++i) flags.push(i == kDotIndex[task] ? hasReward : (*dots)[i].flag());
        *dots = flags;
        showDot(std::ranges::any_of(flags, [](const Json& flag) { return flag.flag(); }));
    }
    void showDots() {
        const Json* dots = redDotFlags();
        for (int tab : {exchange, task}) {
            if (!dots) return;
            tabs_[tab].setVisible("dot", (*dots)[kDotIndex[tab]].flag());
            setVisible(tab == exchange ? "box/btn_exchange/dot" : "box/btn_tasks/dot", (*dots)[kDotIndex[tab]].flag());
        }
    }

    int tab_ = exchange;
    TabRow tabs_;
    std::array<bool, 2> loaded_{};
    ListOf<Swap> swaps_;
    ListOf<Task> tasks_;
    // The last reply of the box page, with sweet counts kept up to date by updateCounts. It does
    // not exist until the first reply arrives, which openBoxes, showBox and updateCounts test for.
    Json box_;
};

Panels::Entry entry("MengshePanel", [](const Json& para) { return make<MengshePanel>(para); });
}  // namespace
