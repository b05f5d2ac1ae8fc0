// The tasks of the season pass. The player claims their points, changes a task for another one, or pays diamonds to
// finish it at once.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/passPort/Pass.h"
#include "src/screens/passPort/Texts.h"

namespace {
// Lists the pass tasks and handles going to them, claiming, changing and finishing them.
// `PD::passTaskList` is the shared source: `loadTasks` replaces it, `sendChange` swaps a single
// row in it, and `show` rebuilds the sorted cells from it. Claiming and paid finishing both go
// through `send`, which applies the points, shows the reward and, once that popup closes, lets
// suns fly to the flower. Paid steps first pass through `confirmCost`. A complete pass shows no
// tasks at all.
constexpr int kPage = 1600806, kBuyLevelTapped = 999, kUpgradeTapped = 998;
// Bases to which `trackClick` adds the task's id: claiming task 57 is reported as 20057. Ids have
// to stay below 1000, or a tap to change a task would run into the codes from 31000 on.
enum ClickCode {
    goTapped = 10000,
    claimTapped = 20000,
    changeTapped = 30000,
    taskChanged = 31000,
    finishTapped = 40000,
    taskFinished = 41000
};
// x of the button to change a task, beside the one to finish it or alone
constexpr double kChangeBesideX = 535, kChangeAloneX = 655;
// Once the banner is hidden, the list also covers its place.
constexpr double kListBottom = 21, kBannerHeight = 74, kListHeight = 620;
constexpr int kSuns = 6;
constexpr double kSunFlySeconds = 0.6, kSunInterval = 0.07, kSunEndScale = 0.6;
constexpr Color kTextColor{68, 71, 138}, kLightTextColor{255, 255, 255};

// Holds the fields needed for sorting and requests, and the whole row for drawing. It is a copy,
// so it stays usable in callbacks after the list has been replaced.
struct Task {
    explicit Task(const Json& row)
        : id(row["id"].integer()),
          state(row["state"].integer()),
          cost(row["refreshCoin"].number()),
          type(row["type"]),
          row(row) {}
    // Claimable tasks come first, and claimed ones last.
    int rank() const {
        if (state == claimed) return 1;
        return state == unmet ? 0 : -1;
    }
    int64_t id, state;
    // The price to finish this task at once. The price to change a task is a single one for the
    // whole list, `changeTaskCost`.
    double cost;
    Json type, row;
};

constexpr const char* kEffects = "spine/passPort/qlv_tongxingzhen_renwu";
constexpr double kChangeSeconds = 0.3;  // until the new task replaces the old one

// The server chooses who can finish tasks for diamonds, see PassCheckConfig::oneClickFinish.
bool canFinishForDiamonds() {
    const PassCheckConfig& pass = PD::passCheckConfig;
    // With 1 everybody can, with 2 only players without the king pass, with 3 only those who have
    // it. Any other value turns it off.
    return pass.oneClickFinish == 1 || (pass.oneClickFinish == 2 && !pass.isBuy) ||
           (pass.oneClickFinish == 3 && pass.isBuy);
}

class TXZTask : public BaseGame {
public:
    void onEnter() override {
        load("passPort/task/task.csb");
        Pass::pinToEdges(*this);
        flower_.build(*this);
        setVisible("buyLvBtn", PD::passCheckConfig.purchaseLevelOpen);
        onTap("buyLvBtn", [this] {
            Pass::trackClick(kPage, std::to_string(kBuyLevelTapped));
            Pass::buyLevels(this);
        });
        for (const char* button : {"upgradeBtn", "openBtn"}) {
            onTap(button, [this] {
                Pass::trackClick(kPage, std::to_string(kUpgradeTapped));
                AM::openBuyPassportPanel(Pass::windowOf(this));
            });
        }
        // When the pass becomes complete, the tasks have to go at once, without waiting for a new
        // list.
        listen(TM::UPDATE_TXZ_LEVEL, [this] {
            Pass::showLevel(*this);
            flower_.show();
            if (PD::isPassComplete()) show();
        });
        listen(TM::UPDATE_TXZ_KING, [this] {
            showKing();
            request();  // with the king pass, tasks bring more points
        });
        showKing();
        onOutdated([this] { request(); });
        after(0, [this] {
            Events::dispatch(TM::UPDATE_TXZ_LEVEL);
            request();
        });
    }

private:
    // Fits the list to the banner and builds it again, then fills it from the tasks already in
    // `PD`, so rows may appear before the server replies.
    void showKing() {
        const bool king = PD::passCheckConfig.isBuy;
        setVisible("banner", !king);
        setVisible("upgradeBtn", !king);
        // Only the bottom edge moves: the top stays at 21 + 620 = 641. With the banner, the height
        // is 620 - 74 = 546 and the centre is at 21 + 74 + 273 = 368. With the king pass, the list
        // also reaches down into the gap below.
        const double bottom = king ? -AM::getGapSize().height : kBannerHeight;
        auto list = node("list");
        list->setSize({list->width(), kListHeight - bottom});
        // Reads the height that was set just above, so the size has to come first.
        list->setY(kListBottom + bottom + list->height() / 2);
        tasks_.build({.host = list, .layout = "passPort/task/row.csb", .muted = true},
                     [this](ListCell& cell, const Task& task) { showTask(cell, task); });
        show();
    }

    // Claimed points fly to the flower as small suns. Until they arrive, it shows no more open petals than `before`.
    void flySuns(Vec2 from, int before, bool isNewLevel) {
        // By now the level may already have been applied. After a new level the current number of
        // petals belongs to that level, so it can't serve as the bound, and the old number is
        // shown as it was.
        flower_.show(isNewLevel ? before : std::min(flower_.openPetals(), before));
        // The petal's position is relative to "left", while the suns are children of the view, so
        // it is converted by way of world coordinates.
        const Vec2 to = view()->localPoint(node("left")->worldPoint(node("petal_1")->position()));
        for (int i = 0; i < kSuns; ++i) {
            Ref<Node> sun = node("flying")->clone();
            sun->setPosition(view()->localPoint(from));
            view()->addChild(sun);
            // The suns start 0.07 seconds apart, the sixth one after 0.35.
            sun->run(Act::sequence({Act::wait(i * kSunInterval), Act::show(),
                                    Act::together({Act::ease(Ease::in2, Act::moveTo(kSunFlySeconds, to)),
                                                   Act::scaleTo(kSunFlySeconds, kSunEndScale)}),
                                    Act::removeSelf()}));
        }
        // The flower changes when the first sun lands, at 0.6 seconds. The last one is still on
        // its way until 0.95.
        after(kSunFlySeconds, [this, isNewLevel] {
            if (isNewLevel) flower_.bloom();
            else flower_.show();
        });
    }

    void request() {
        auto load = [this] { loadTasks(); };
        // The condition holds when the pass is complete, and so needs no tasks, or when there are
        // rows on the screen already.
        loadWithRetry(this, load, {}, [this] { return PD::isPassComplete() || !tasks_.records().empty(); });
    }
    void loadTasks() {
        Machine::requestMsg("txz_task_list", Json::object(), ifValid(this, [this](const Reply& reply) {
                                if (!Pass::checkReply(reply)) return;
                                // Stored before the rest, because `show` reads the tasks from
                                // here, and listeners of the two events should find the new list
                                // too.
                                PD::passTaskList = reply.data();
                                show();
                                Events::dispatch(TM::UPDATE_TXZVIEW_REDPOINT);
                                Events::dispatch(TM::UPDATE_TXZ_TASKLIST);
                            }));
    }

    void show() {
        const bool full = PD::isPassComplete();
        setVisible("full", full);
        std::vector<Task> tasks;
        for (const Json& row : PD::passTaskList["list"])
            if (!full) tasks.emplace_back(row);
        // A stable sort keeps the server's order among tasks of the same rank.
        std::ranges::stable_sort(tasks, {}, &Task::rank);
        tasks_.show(std::move(tasks));
    }

    void showTask(ListCell& cell, const Task& task) {
        const Json& row = task.row;
        // Paying to finish is offered only for an open task, whatever `canFinishForDiamonds` says.
        const bool isClaimable = task.state == claimable, isOpen = task.state == unmet,
                   canFinish = isOpen && canFinishForDiamonds();
        const char* unclaimable = isOpen ? "passtasks/open" : "passtasks/done";
        cell.setPicture("back", isClaimable ? "passtasks/claim" : unclaimable);
        cell.setPicture("quality", "itembg_" + row["quality"].text() + ".png");
        cell.setText("score", "x" + row["integral"].text());
        cell.setText("name",
                     AM::Stringsplicing(row["content"].text(), row["complete"].integer(), row["times"].integer()));
        cell.node<Text>("name")->setColor(isClaimable ? kTextColor : kLightTextColor);
        // Clears the effect of an earlier drawing. Otherwise effects would pile up, and a task
        // that has just been claimed would keep its glow.
        cell.node("effNode")->removeChildren();
        if (isClaimable) AM::addSpine(cell.node("effNode"), kEffects, {.playName = "renwutiao"});
        cell.setText("Text_jd", row["complete"].text() + "/" + row["times"].text());
        auto bar = cell.node<Bar>("taskbar");
        const char* filling = isOpen ? "kit/bar-yellow" : "kit/bar-green";
        bar->setPicture(filling, true);
        bar->setPercent(AM::percent(row["complete"].number(), row["times"].number()));
        cell.setVisible("gotoBtn", isOpen);
        cell.setVisible("getBtn", isClaimable);
        cell.setVisible("haveGetBtn", task.state == claimed);
        cell.setVisible("flushBtn", isOpen && row["canRefresh"].flag(true));
        cell.setVisible("onewcBtn", canFinish);
        // Without its neighbour, the button to change the task moves to the place where it stands
        // alone.
        cell.node("flushBtn")->setX(canFinish ? kChangeBesideX : kChangeAloneX);
        // The task is captured by value here and in the handlers below, since `show` replaces the
        // records that the reference points into.
        cell.onTap("gotoBtn", [this, task] {
            trackClick(goTapped, task);
            AM::jumpPanel(task.type);
            Pass::windowOf(this)->close();
        });
        // The request goes out during the tap itself, so a plain pointer is enough. The two
        // buttons below wait for a dialog, and their cell may be gone by the time it is confirmed,
        // so they are held weakly.
        cell.onTap("getBtn", [this, task, button = cell.node("getBtn").get()] {
            trackClick(claimTapped, task);
            send(button, "txz_task_reward", task, 0);
        });
        cell.onTap("flushBtn",
                   [this, task, button = Weak<Node>(cell.node("flushBtn").get())] { change(task, button); });
        cell.onTap("onewcBtn",
                   [this, task, button = Weak<Node>(cell.node("onewcBtn").get())] { finish(task, button); });
    }
    static void trackClick(ClickCode code, const Task& task) {
        Pass::trackClick(kPage, std::to_string(code + task.id));
    }

    // Asks the player to confirm a price. If they have too few diamonds, a toast says so.
    void confirmCost(const std::string& question, double cost, std::function<void()> onConfirmed) {
        DialogMg::showDialog(question,
                             {.showType = DialogMg::custom, .func = ifValid(this, [cost, onConfirmed] {
                                                                // The diamonds are compared on confirmation, not
                                                                // when the dialog opens, so a balance that changed
                                                                // in between is taken into account.
                                                                if (!AM::isTooExpensive(AM::Money::diamonds, cost))
                                                                    onConfirmed();
                                                                else TipMg::showTip(LG::diamondbuzu);
                                                            })});
    }

    void change(const Task& task, Weak<Node> button) {
        trackClick(changeTapped, task);
        // Read once and handed on, so the price in the question is also the one that is sent and
        // taken off, even if the stored one changes meanwhile.
        const double cost = PD::passTaskList["changeTaskCost"].number();
        const std::string question =
            cost > 0 ? LG::txzData::willCost[0] + Json(cost).text() + LG::txzData::willCost[1] : LG::txzData::currFree;
        confirmCost(question, cost, [this, task, cost, button] { sendChange(task, cost, button); });
    }
    // Replaces a task in two steps: `apply` updates the stored list, and the cells follow a moment
    // later, when the effect has covered the old task.
    void sendChange(const Task& task, double cost, Weak<Node> button) {
        auto apply = [task, cost](const Reply& reply) {
            if (!Pass::checkReply(reply)) return;
            PD::setDiamond(-cost, true);
            PD::passTaskList.set("changeTaskCost", reply.data()["nextChangeCost"]);
            // The new task takes the old one's place in the list. It is looked up by the old id,
            // as the new row may bring another.
            if (Json* old = PD::passTaskList.ensure("list").find("id", task.id)) *old = reply.data()["taskInfo"];
            Events::dispatch(TM::UPDATE_TXZ_TASKLIST);
        };
        auto show = [this, task, button](const Reply& reply) {
            // Without a usable reply, the stored tasks may no longer match the server's, so they
            // are loaded again.
            if (!Pass::isCurrentReply(reply)) return request();
            trackClick(taskChanged, task);
            TipMg::showTip(LG::txzData::refreshSuccess);
            if (button)
                AM::addSpine(button->parent()->find("effNode"), kEffects, {.playName = "shuaxin", .loop = false});
            // The delay leaves the old text in place while the effect starts. `this->` is needed,
            // because a plain `show` would mean the lambda being defined.
            after(kChangeSeconds, [this] { this->show(); });
        };
        Machine::claim(button.get(), "txz_refresh_task", {{"taskId", task.id}, {"price", int64_t(cost)}},
                       {.apply = apply, .show = show, .alsoDisabled = node("list")});
    }

    void finish(const Task& task, Weak<Node> button) {
        trackClick(finishTapped, task);
        confirmCost(LG::txzData::willCostDone[0] + Json(task.cost).text() + LG::txzData::willCostDone[1], task.cost,
                    [this, task, button] { send(button.get(), "txz_finish_task", task, task.cost); });
    }

    // Serves both claiming, with a cost of 0, and paid finishing. The button's place and the open
    // petals are noted before the request, because the reply changes the flower and the button may
    // have vanished by then.
    void send(Node* button, const char* link, const Task& task, double cost) {
        const Vec2 from = button ? button->worldPoint({}) : Vec2{};
        // `apply` doesn't use the window directly. Only the flight needs it, so that part alone is
        // tied to the window by `ifValid`.
        std::function<void(bool)> flyToFlower = ifValid(
            this, [this, from, before = flower_.openPetals()](bool isNewLevel) { flySuns(from, before, isNewLevel); });
        auto apply = [cost, flyToFlower](const Reply& reply) {
            if (!Pass::checkReply(reply)) return;
            PD::setDiamond(-cost, true);
            const Json& won = reply.data();
            // Whether a level was gained has to be settled before `applyLevel` below: going from 7
            // to 8 compares 8 with the old 7. Once the new level is stored, the two would be equal
            // and the flower would not bloom.
            auto onPopupClosed = [flyToFlower, isNewLevel = won["lv"].integer() > PD::passCheckConfig.level,
                                  showDress = UpDressMg::storeAndShowLater(won["dressInfo"])] {
                // The suns wait for the popup to close, as it would hide them. A dress that was
                // won is shown after they have set off.
                flyToFlower(isNewLevel);
                showDress();
            };
            RewardMg::showReward({Json::list({TM::COMMON_TYPE, TM::ID_PASSSCORE, won["add"]})},
                                 {.frame = RewardMg::grid, .callback = onPopupClosed});
            Pass::applyLevel(won, won["lv"].integer());
        };
        auto show = [this, task, cost](const Reply& reply) {
            // Only a paid finish is counted here, as a claim was already counted when tapped. The
            // list is loaded again in either case, even after a failure.
            if (cost > 0 && Pass::isCurrentReply(reply)) trackClick(taskFinished, task);
            request();
        };
        Machine::claim(button, link, {{"taskId", task.id}},
                       {.apply = apply, .show = show, .alsoDisabled = node("list")});
    }

    ListOf<Task> tasks_;
    Pass::Flower flower_;
};

Panels::Entry entry("TXZTask", [](const Json&) { return make<TXZTask>(); });
}  // namespace
