// The tasks of the season pass: claimed, changed for another, or done at once for diamonds.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/app/Panel/passPort/Pass.h"
#include "src/app/Panel/passPort/Texts.h"
#include "src/app/PanelTools/DialogPanel.h"
#include "src/app/PanelTools/RewardPanel.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/PanelTools/UpDress.h"
#include "src/app/Player/SeasonPass.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/ItemTexts.h"
#include "src/app/Tools/AM/Routing.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"
#include "src/ui_extends/ListOf.h"

namespace {
// Lists the pass's tasks and carries out what the player does with one: go to its place, claim it,
// change it for another or pay to finish it. The rows come from PD::passTaskList, which request()
// fills from the server and show() sorts and draws. Paid steps pass through ask() and then
// Machine::claim with two callbacks: book enters the reply in the player's data, show brings the
// window up to date. Claiming and finishing request the whole list again, while a change swaps one
// row and redraws from local data.
constexpr int kPage = 1600806, kBuysLevel = 999, kUpgrades = 998;
// Bases to which dot() adds the task's id: claiming task 12 is reported as 20012. The closest
// bases, such as 30000 and 31000, stay apart only while ids are below 1000.
enum Dot { goes = 10000, claims = 20000, changes = 30000, changed = 31000, finishes = 40000, finished = 41000 };
constexpr double kBesideFinish = 535, kAlone = 655, kLow = 546, kHigh = 620;
constexpr Color kInk{68, 71, 138}, kLight{255, 255, 255};

// One row of the server's list with the fields needed for sorting and buttons read out. Tap
// handlers capture it by value, so they keep the task they were drawn for after the list has been
// replaced.
struct Task {
    // The order is the server's numbering: 0, 1, 2. Any other number sorts with the claimable
    // tasks but gets the done picture and no button.
    enum State { open, claimed, claimable };
    explicit Task(const Json& row)
        : id(row["id"].integer()),
          state(row["state"].integer()),
          cost(row["refreshCoin"].number()),
          type(row["type"]),
          row(row) {}
    // Sort key, smallest first: claimable tasks on top, open ones next, claimed ones last.
    int rank() const { return state == claimed ? 1 : state == open ? 0 : -1; }
    int64_t id, state;
    double cost;
    Json type, row;
};

// By the server's choice: nobody, everybody, those without the king pass, those with it.
bool mayFinish() {
    const PassCheckConfig& pass = PD::passCheckConfig;
    return pass.oneClickFinish == 1 || (pass.oneClickFinish == 2 && !pass.isBuy) ||
           (pass.oneClickFinish == 3 && pass.isBuy);
}

class TXZTask : public BaseGame {
public:
    void onEnter() override {
        load("passPort/task/task.csb");
        tasks_.build({.host = node("list"), .sample = node("row"), .silent = true},
                     [this](ListCell& cell, const Task& task) { showTask(cell, task); });
        setVisible("buyLvBtn", PD::passCheckConfig.purchaseLevelOpen);
        onTap("buyLvBtn", [this] {
            Pass::dot(kPage, std::to_string(kBuysLevel));
            Pass::buyLevels(this);
        });
        for (const char* button : {"upgradeBtn", "openBtn"}) {
            onTap(button, [this] {
                Pass::dot(kPage, std::to_string(kUpgrades));
                AM::openBuyPassportPanel(Pass::windowOf(this));
            });
        }
        listen(TM::UPDATE_TXZ_LEVEL, [this] { Pass::showLevel(*this); });
        listen(TM::UPDATE_TXZ_KING, [this] { showKing(); });
        // Draws the list too, from whatever PD::passTaskList holds already, before the new answer
        // arrives.
        showKing();
        after(0, [this] {
            // Reaches the listener registered above, which draws the level for the first time;
            // that listener therefore has to be in place before this runs.
            Events::dispatch(TM::UPDATE_TXZ_LEVEL);
            request();
        });
    }

private:
    void showKing() {
        setVisible("banner", !PD::passCheckConfig.isBuy);
        setVisible("upgradeBtn", !PD::passCheckConfig.isBuy);
        // The rows are drawn again because mayFinish() depends on isBuy: with setting 2 the finish
        // buttons go once the pass is bought, with setting 3 they appear.
        show();
    }

    void request() {
        Machine::requestMsg("txz_task_list", Json::object(), alive(this, [this](const Reply& reply) {
                                // A reply that is not accepted leaves the old list and the old
                                // price standing.
                                if (!Pass::accept(reply)) return;
                                PD::passTaskList = reply.data();
                                changeCost_ = reply.data()["changeTaskCost"].number();
                                show();
                                // Sent after the list is stored, so that listeners read the new
                                // rows.
                                Events::dispatch(TM::UPDATE_TXZVIEW_REDPOINT);
                                Events::dispatch(TM::UPDATE_TXZ_TASKLIST);
                            }));
    }

    void show() {
        std::vector<Task> tasks;
        for (const Json& row : PD::passTaskList["list"]) tasks.emplace_back(row);
        // Stable, so tasks of equal rank keep the server's order: states 1, 0, 2, 0 become 2, 0,
        // 0, 1 with the two open ones in their former sequence.
        std::ranges::stable_sort(tasks, {}, &Task::rank);
        tasks_.show(std::move(tasks));
    }

    void showTask(ListCell& cell, const Task& task) {
        const Json& row = task.row;
        const bool pays = task.state == Task::claimable, open = task.state == Task::open,
                   finishes = open && mayFinish();
        cell.setPicture("back", pays ? "passtasks/claim" : open ? "passtasks/open" : "passtasks/done");
        cell.setPicture("quality", "itembg_" + row["quality"].text() + ".png");
        cell.setText("score", "x" + row["integral"].text());
        cell.setText("name",
                     AM::Stringsplicing(row["content"].text(), row["complete"].integer(), row["times"].integer()));
        cell.node<Text>("name")->setColor(pays ? kInk : kLight);
        cell.setText("Text_jd", row["complete"].text() + "/" + row["times"].text());
        cell.node<Bar>("taskbar")->setPercent(AM::percent(row["complete"].number(), row["times"].number()));
        cell.setVisible("gotoBtn", open);
        cell.setVisible("getBtn", pays);
        cell.setVisible("haveGetBtn", task.state == Task::claimed);
        cell.setVisible("flushBtn", open);
        cell.setVisible("onewcBtn", finishes);
        // The change button moves left to 535 to make room for the finish button, and returns to
        // 655 when that one is hidden. Both cases must be set, since a cell may be drawn again for
        // another state.
        cell.node("flushBtn")->setX(finishes ? kBesideFinish : kAlone);
        cell.onTap("gotoBtn", [this, task] {
            dot(goes, task);
            AM::jumpPanel(task.type);
            Pass::windowOf(this)->close();
        });
        cell.onTap("getBtn", [this, task, button = cell.node("getBtn").get()] {
            dot(claims, task);
            // Cost 0 makes send() deduct nothing and leave out the finished report.
            send(button, "txz_task_reward", task, 0);
        });
        // Held weakly, because the dialog in ask() stands between the tap and the request, and the
        // row may be redrawn meanwhile.
        cell.onTap("flushBtn",
                   [this, task, button = Weak<Node>(cell.node("flushBtn").get())] { change(task, button); });
        cell.onTap("onewcBtn",
                   [this, task, button = Weak<Node>(cell.node("onewcBtn").get())] { finish(task, button); });
    }
    static void dot(Dot what, const Task& task) { Pass::dot(kPage, std::to_string(what + task.id)); }

    // Asks first; who cannot pay reads so.
    void ask(const std::string& question, double cost, std::function<void()> agreed) {
        DialogMg::showDialog(
            question, {.showType = DialogMg::custom, .func = alive(this, [cost, agreed] {
                                                         // The balance is tested when the player agrees, not
                                                         // when the dialog opens. A true result means too few
                                                         // diamonds, and agreed is then not called.
                                                         if (!AM::moneyNoEnoughTip(nullptr, AM::Money::diamonds, cost))
                                                             agreed();
                                                     })});
    }

    void change(const Task& task, Weak<Node> button) {
        dot(changes, task);
        // Copied once so that the price in the question, the one tested and the one deducted are
        // the same, even if changeCost_ moves while the dialog is open.
        const double cost = changeCost_;
        const std::string question =
            cost > 0 ? LG::txzData::willCost[0] + Json(cost).text() + LG::txzData::willCost[1] : LG::txzData::currFree;
        ask(question, cost, [this, task, cost, button] {
            // Captures values only and not the window, so the diamonds and the stored row can be
            // settled without touching any member.
            auto book = [task, cost](const Reply& reply) {
                if (!Pass::accept(reply)) return;
                PD::setDiamond(-cost, true);
                // Overwrites the row in place, so the other tasks stay as they are; if the id is
                // no longer in the list, nothing is replaced.
                if (Json* old = PD::passTaskList.put("list").find("id", task.id)) *old = reply.data()["taskInfo"];
            };
            auto show = [this, task](const Reply& reply) {
                if (!Pass::isSound(reply)) return;
                dot(changed, task);
                TipMg::showTip(LG::txzData::refreshSuccess);
                // The reply brings the price of the following change, which spares a new request
                // for the list.
                changeCost_ = reply.data()["nextChangeCost"].number();
                // Needs this->, because the lambda named show hides the method inside this
                // function.
                this->show();
                Events::dispatch(TM::UPDATE_TXZ_TASKLIST);
            };
            Machine::claim(button.get(), "txz_refresh_task", {{"taskId", task.id}},
                           {.book = book, .show = show, .others = node("list")});
        });
    }

    void finish(const Task& task, Weak<Node> button) {
        dot(finishes, task);
        // Uses the task's own refreshCoin, unlike change(), which has one price for all tasks.
        ask(LG::txzData::willCostDone[0] + Json(task.cost).text() + LG::txzData::willCostDone[1], task.cost,
            [this, task, button] { send(button.get(), "txz_finish_task", task, task.cost); });
    }

    // Shared by claiming and finishing, which differ only in link and cost. Diamonds are taken off
    // after an accepted reply, not when the button is tapped.
    void send(Node* button, const char* link, const Task& task, double cost) {
        auto book = [cost](const Reply& reply) {
            if (!Pass::accept(reply)) return;
            PD::setDiamond(-cost, true);
            const Json& won = reply.data();
            RewardMg::showReward({Json::list({TM::COMMON_TYPE, TM::ID_PASSSCORE, won["add"]})},
                                 {.frame = RewardMg::grid, .callback = UpDressMg::afterwards(won["dressInfo"])});
            Pass::levelUp(won, won["lv"].integer());
        };
        auto show = [this, task, cost](const Reply& reply) {
            if (!Pass::isSound(reply)) return;
            if (cost > 0) dot(finished, task);
            // Fetches the list anew, which brings the task's new state and the current change
            // price together.
            request();
        };
        Machine::claim(button, link, {{"taskId", task.id}}, {.book = book, .show = show, .others = node("list")});
    }

    ListOf<Task> tasks_;
    double changeCost_ = 0;
};

Panels::Entry entry("TXZTask", [](const Json&) { return make<TXZTask>(); });
}  // namespace
