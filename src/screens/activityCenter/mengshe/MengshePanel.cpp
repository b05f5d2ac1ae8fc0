// The cute snakes' treasure box: boxes and tasks bring sweets, which are swapped for goods. The chest stands beside the two
// lists, or alone, to be opened.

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
constexpr const char *kSwapped = "1", *kClaimed = "3";  // before the row's number
constexpr double kOpenSeconds = 0.6, kTapGapSeconds = 1;
constexpr double kTextSize = 26;
constexpr Color kTextColor{122, 47, 82}, kMissing{226, 52, 40};
constexpr const char* kChest = "actCenter/mengshe/chest.csb";
enum Tab { exchange, task };
constexpr int kFlag[] = {0, 2};  // of each tab, among the activity's red dots

struct Swap {
    explicit Swap(const Json& row)
        : id(row["id"]),
          prop(row["needPropId"].integer()),
          need(row["needPropNum"].integer()),
          owned(row["owned"].integer()),
          done(row["hadGet"].integer()),
          limit(row["limit"].integer()),
          goods(AM::rewardItems(row["reward"])) {}
    bool open() const { return done < limit && owned >= need; }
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
        for (const Json& one : row["reward"]["prop"])
            if (!sweet && PD::getActivityPropsData(one["id"].integer())) sweet = one["id"].integer(), num = one["num"];
    }
    bool open() const { return state == claimable; }
    Json id, type;
    std::string content;
    int64_t complete, times;
    ClaimState state;
    int64_t sweet = 0;
    Json num;
};

class MengshePanel : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override {
        load("actCenter/mengshe/mengshe.csb");
        AM::fitBg(node("back"));
        setText("time", period("~"));
        rest();
        floatOnAir(node("box/hint/sweet"));
        tabs_.build({.host = *this, .tabs = "lists/jar_", .pages = "lists/list_", .first = exchange},
                    [this](int tab) { choose(tab); });
        for (int tab : {exchange, task}) {
            tabs_[tab].setText("text", LG::actCenterTip::boxTabs[tab]);
            onTap(tab == exchange ? "box/btn_exchange" : "box/btn_tasks", [this, tab] { choose(tab); });
        }
        onTap("lists/btn_box", [this] { showBox(); });
        onTap("box/btn_back", [this] { choose(tab_); });
        onTap(
            "box/btn_one", [this] { open(Sweets::one); }, kTapGapSeconds);
        onTap(
            "box/btn_ten", [this] { open(Sweets::ten); }, kTapGapSeconds);
        swaps_.build({.host = extendToBottom("lists/list_1"),
                      .layout = "actCenter/mengshe/swap.csb",
                      .gap = {0, 10},
                      .last = 14},
                     [this](ListCell& cell, const Swap& swap) { showSwap(cell, swap); });
        tasks_.build({.host = extendToBottom("lists/list_2"),
                      .layout = "actCenter/mengshe/task.csb",
                      .gap = {0, 10},
                      .last = 14},
                     [this](ListCell& cell, const Task& one) { showTask(cell, one); });
        listen(TM::UPDATE_ACTCENTER_MSPROP, [this](const Event& event) { updateCounts(int(event.value.integer())); });
        listen(TM::UPDATE_ACTCENTER_REDPOINT, [this] { showDots(); });
        showDots();
        choose(exchange);
    }

    void onExit() override { Pictures::unload("themes/sky-2"); }
    bool isBlank() override { return !loaded_[size_t(tab_)]; }
    void reload() override {
        loaded_[size_t(1 - tab_)] = false;
        tab_ == exchange ? requestSwaps() : requestTasks();
        if (node("box")->visible()) requestBox();
    }

private:
    static void trackClick(const std::string& what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, what); }
    static int64_t ownedCount(int64_t sweet) {
        const ActivityProp* prop = PD::getActivityPropsData(sweet);
        return prop ? prop->num : 0;
    }
    void rest() { AM::playAction(node("chest"), kChest, {.loop = true}); }

    void choose(int tab) {
        tab_ = tab;
        setVisible("lists", true);
        setVisible("box", false);
        tabs_.choose(tab);
        tab == exchange ? showOpen(swaps_) : showOpen(tasks_);
        if (!loaded_[size_t(tab)]) tab == exchange ? requestSwaps() : requestTasks();
    }

    // A list opens with the first row that can be taken in sight; what comes after that moves nothing under the finger.
    template <class Row>
    static void showOpen(ListOf<Row>& list) {
        const auto& rows = list.records();
        const auto found = std::ranges::find_if(rows, &Row::open);
        if (found != rows.end()) list.choose(int(found - rows.begin()));
    }
    template <class Row>
    static void show(ListOf<Row>& list, std::vector<Row> rows) {
        const bool opens = list.records().empty();
        list.show(std::move(rows));
        if (opens) showOpen(list);
    }

    // The player holds other numbers of sweets: of these two, the view that hasn't heard it from the server follows.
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
        cell.setVisible("paper", swap.done < swap.limit);
        cell.setVisible("paperDone", swap.done >= swap.limit);
        cell.setVisible("btn_swap", swap.open());
        cell.setVisible("closed", !swap.open());
        cell.onTap(
            "btn_swap",
            [this, swap, button = cell.node("btn_swap").get()] {
                trackClick(kSwapped + swap.id.text());
                auto spent = [swap](const Json&) {
                    PD::setActivityPropNum(swap.prop, -swap.need, true);
                    Events::dispatch(TM::UPDATE_ACTCENTER_MSPROP, int(box));
                };
                claim(button, "treasure_box_exchange_get", {{"exchangeId", swap.id}},
                      {.onGranted = spent,
                       .onSuccess =
                           [this, swap] {
                               for (Swap& one : swaps_.records()) one.done += one.id == swap.id;
                               updateCounts(swaps);
                               requestSwaps();
                           },
                       .reload =
                           [this] {
                               requestSwaps();
                               requestBox();
                           },
                       .others = node("lists/list_1")});
            },
            0.5);
    }

    // --- Tasks

    void requestTasks() {
        requestData("treasure_box_task_list", {}, [this](const Json& data) {
            loaded_[task] = true;
            std::vector<Task> rows;
            for (const Json& row : data["list"]) rows.emplace_back(row);
            updateTaskDot(std::ranges::any_of(rows, &Task::open));
            show(tasks_, std::move(rows));
        });
    }

    // How far the player is stands where the text says "%M" to "%D"; red until it is done.
    static void describe(Node* place, const Task& one) {
        place->removeChildren();
        auto text = AM::addRichText(place, {.anchor = {0, 0.5}});
        text->setPosition({0, place->height() / 2});
        auto say = [&text](const std::string& words, Color color) {
            if (!words.empty()) text->push({.color = color, .text = words, .size = kTextSize});
        };
        const size_t from = one.content.find("%M"), to = one.content.find("%D");
        if (from == std::string::npos || to == std::string::npos) return say(one.content, kTextColor);
        say(one.content.substr(0, from), kTextColor);
        say(" " + std::to_string(one.complete), one.complete < one.times ? kMissing : kTextColor);
        say("/" + std::to_string(one.times) + " " + one.content.substr(to + 2), kTextColor);
    }

    void showTask(ListCell& cell, const Task& one) {
        describe(cell.node("name"), one);
        Sweets::setIcon(cell.node<Image>("sweet"), one.sweet);
        cell.setText("num", "x" + one.num.text());
        cell.setVisible("paper", one.state != claimed);
        cell.setVisible("paperDone", one.state == claimed);
        cell.setVisible("btn_claim", one.state == claimable);
        cell.setVisible("btn_go", one.state == unmet);
        cell.setVisible("done", one.state == claimed);
        cell.onTap(
            "btn_go",
            [this, type = one.type] {
                AM::jumpPanel(type);
                leaveCentre();
            },
            0.5);
        cell.onTap(
            "btn_claim", [this, id = one.id, button = cell.node("btn_claim").get()] { claimTask(button, id); }, 0.5);
    }

    void claimTask(Node* button, const Json& id) {
        trackClick(kClaimed + id.text());
        auto show = [this](const Reply& reply) {
            if (checkReply(reply)) popups()->add<MengsheAward>(MengsheAwardPara{.props = reply.data()["prop"]});
            else if (!reply.unanswered()) return;
            requestTasks();
            requestBox();
        };
        Machine::claim(button, "treasure_box_task_get", {{"taskId", id}, {"actId", activityId()}},
                       {.show = show, .others = node("lists/list_2")});
    }

    // --- The box

    void showBox() {
        setVisible("lists", false);
        setVisible("box", true);
        box_.exists() ? refreshBox() : requestBox();
    }

    void requestBox() {
        requestData("treasure_chest_lottery_page", {}, [this](const Json& data) {
            box_ = data;
            for (const Json& prop : data["props"]) PD::setActivityPropNum(prop["id"].integer(), prop["num"].integer());
            Events::dispatch(TM::UPDATE_ACTCENTER_MSPROP, int(swaps));
            refreshBox();
        });
    }

    int64_t left() const {
        const int64_t most = box_["openBoxMaximum"].integer();
        return most > 0 ? std::max<int64_t>(0, most - box_["lotteryNum"].integer()) : kLimitless;
    }

    void refreshBox() {
        for (int i = 0; i < kSweets; ++i) {
            const std::string name = "box/sweet_" + std::to_string(i + 1);
            setVisible(name, i < int(box_["props"].size()));
            if (i >= int(box_["props"].size())) continue;
            Sweets::setIcon(node<Image>(name + "/icon"), box_["props"][i]["id"].integer());
            setText(name + "/num", "x" + box_["props"][i]["num"].text());
        }
        const int64_t cost = box_["cost"].integer(), rest = left(), tens = rest / Sweets::countOf(Sweets::ten);
        const bool capped = rest != kLimitless;
        setText("box/btn_one/count", std::to_string(cost));
        setText("box/btn_ten/count", std::to_string(cost * Sweets::countOf(Sweets::ten)));
        setVisible("box/btn_ten", !capped || tens > 0);
        setVisible("box/btn_one/badge", capped);
        setVisible("box/btn_ten/badge", capped);
        setText("box/btn_one/badge/text", AM::formatText(LG::actCenterTip::timesLeft, {rest}));
        setText("box/btn_ten/badge/text", AM::formatText(LG::actCenterTip::timesLeft, {tens}));

        std::string rare;
        for (const Json& id : box_["nextSpecial"]["propIds"])
            if (const ActivityProp* prop = PD::getActivityPropsData(id.integer()))
                rare += (rare.empty() ? "" : ",") + prop->name;
        const Json& boxes = box_["nextSpecial"]["needLottery"];
        setVisible("box/hint", !box_["nextSpecial"].empty() && boxes.integer() <= rest);
        Sweets::setIcon(node<Image>("box/hint/sweet"), box_["nextSpecial"]["propIds"][0].integer());
        setText("box/hint/text", AM::formatText(LG::actCenterTip::guaranteedAfter, {boxes, rare}));
    }

    void open(Sweets::Opening opening) {
        if (!box_.exists() || opening == Sweets::none) return;
        const int count = Sweets::countOf(opening);
        const double price = box_["cost"].number() * count;
        trackClick(opening == Sweets::one ? "2100" : "21000");
        if (left() < count) return TipMg::showTip(LG::actCenterTip::limitOpenCount);
        if (AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, price, this)) return;
        blockTouches(true);
        AM::playAction(node("chest"), kChest,
                       {.actionName = "open", .autoRemove = false, .func = ifValid(this, [this] { rest(); })});
        after(kOpenSeconds, [this, opening, price] {
            AM::playSound("sound/manghe/open.mp3");
            blockTouches(false);
            drawLots(opening, price);
        });
    }

    void drawLots(Sweets::Opening opening, double price) {
        auto book = [price](const Reply& reply) {
            if (reply.ok() && price > 0) PD::setDiamond(-price, true);
        };
        auto show = [this, opening](const Reply& reply) {
            if (!checkReply(reply)) return reply.unanswered() ? requestBox() : void();
            trackClick(opening == Sweets::one ? "2101" : "21001");
            const int64_t rest = left() == kLimitless ? kLimitless : left() - Sweets::countOf(opening);
            popups()->add<MengsheAward>(
                MengsheAwardPara{.props = reply.data()["rewards"],
                                 .again = opening,
                                 .left = rest,
                                 .cost = box_["cost"].integer(),
                                 .onAnswered = ifValid(this, [this](Sweets::Opening next) { open(next); })});
            requestBox();
        };
        Machine::claim(node(opening == Sweets::one ? "box/btn_one" : "box/btn_ten"), "treasure_chest_lottery",
                       {{"type", int(opening)}, {"actId", activityId()}},
                       {.apply = book, .show = show, .others = node("box")});
    }

    // --- Red dots: three flags of the activity, of which the second one has no place here

    void updateTaskDot(bool tasks) {
        Json* dots = redDotFlags();
        if (!dots) return showDot(false);
        Json flags = Json::list();
        for (int i = 0; i < 3; ++i) flags.push(i == kFlag[task] ? tasks : (*dots)[i].flag());
        *dots = flags;
        showDot(std::ranges::any_of(flags, [](const Json& flag) { return flag.flag(); }));
    }
    void showDots() {
        const Json* dots = redDotFlags();
        for (int tab : {exchange, task}) {
            if (!dots) return;
            tabs_[tab].setVisible("dot", (*dots)[kFlag[tab]].flag());
            setVisible(tab == exchange ? "box/btn_exchange/dot" : "box/btn_tasks/dot", (*dots)[kFlag[tab]].flag());
        }
    }

    int tab_ = exchange;
    TabRow tabs_;
    std::array<bool, 2> loaded_{};
    ListOf<Swap> swaps_;
    ListOf<Task> tasks_;
    Json box_;
};

Panels::Entry entry("MengshePanel", [](const Json& para) { return make<MengshePanel>(para); });
}  // namespace
