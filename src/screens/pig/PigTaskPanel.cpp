// The pop-up with the day's tasks. Finished ones pay food value, which an ad doubles. Others have a button that leads
// to where they are done. The first task has a row of its own.

#include <algorithm>
#include <cmath>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/features/modes/Hall.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"

namespace {
// The last three are analytics codes, to which the task's id is added.
constexpr int kPage = 1520007, kGoCode = 100, kClaimCode = 200, kDoubleCode = 300;
constexpr double kRowHeight = 148, kListWidth = 1012;
enum Kind : int { finishTasks = 1, enterGame, wheel = 5, endless = 9 };  // indexes in HCTaskJumpKey

// One row of the server's reply. It is a plain copy, so the buttons' callbacks can keep it after
// the reply is gone.
struct Task {
    // The order matters, as the reply's number is compared with these values: 0 is open, 1
    // claimed, 2 finished.
    enum State : int { open, claimed, finished };
    explicit Task(const Json& row)
        : id(int(row["id"].integer())),
          key(row["key"].text()),
          text(row["taskDesc"].text()),
          value(row["foodValueReward"].integer()),
          complete(row["complete"].integer()),
          need(row["need"].integer()),
          state(int(row["state"].integer())) {}
    bool is(Kind kind) const { return key == TaskKeys::HCTaskJumpKey[kind]; }
    // For these tasks an open row shows "btn_wait" instead of the button that leads somewhere.
    bool hasNoTarget() const { return is(finishTasks) || is(enterGame); }

    int id;
    std::string key, text;
    int64_t value, complete, need;
    int state;
};

class PigTaskPanel : public PigPopup {
public:
    void onEnter() override {
        build("pig/pigTask.csb", kPage);
        // Both rows are templates. Detached from the layout and held here, they are never shown
        // themselves, and rowAt can clone them at any time.
        wide_ = node("wide")->detach();
        short_ = node("short")->detach();
        onOutdated([this] { request(); });
        request();
    }

private:
    // Also runs again after a claim and when the data is outdated, so several requests can be
    // under way. With requests 1 and 2 sent, `requestNumber_` is 2, and a late reply to 1 is
    // dropped instead of overwriting newer rows.
    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("pig_task", {}, ifValid(this, [this, number = ++requestNumber_](const Reply& reply) {
                                    if (number == requestNumber_) applyTasks(reply);  // else outdated
                                }));
        });
    }

    void applyTasks(const Reply& reply) {
        // A failed reply leaves the rows as they were.
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        std::vector<Task> tasks;
        for (const Json& row : reply.data()["taskList"]) tasks.emplace_back(row);
        show(tasks);
    }

    void show(const std::vector<Task>& tasks) {
        auto list = node<ScrollView>("list");
        // The first task fills a line and the others share lines in pairs: six tasks need 6 / 2 +
        // 1 = 4 lines, or 592. The height never falls below that of the visible list, so a short
        // list still starts at its top.
        const double height = std::max(list->height(), double(tasks.size() / 2 + 1) * kRowHeight);
        list->setInnerSize({list->width(), height});
        for (size_t i = 0; i < tasks.size(); ++i) {
            Node* row = rowAt(i);
            // Odd indexes go left and even ones right. Index 3 is in line (3 + 1) / 2 = 2, so its
            // middle is at x = 253 and 2.5 * 148 = 370 below the top.
            row->setPosition({i == 0 ? kListWidth / 2 : kListWidth * (i % 2 ? 0.25 : 0.75),
                              height - (double((i + 1) / 2) + 0.5) * kRowHeight});
            showTask(ByName(row), tasks[i]);
        }
        // Stored before the event is sent, so that listeners find the new value.
        PigData::pigInfoData.set("daily_task_tips", std::ranges::any_of(tasks, [](const Task& task) {
                                     return task.state == Task::finished;
                                 }));
        Events::dispatch(TM::UPDATE_PIG_TASK_REDPOINT, Json(""));
    }

    // Finds rows by name, so a refresh fills the existing ones again instead of adding a second
    // set on top.
    Node* rowAt(size_t index) {
        const std::string name = "task_" + std::to_string(index + 1);
        if (auto existing = node("list")->find(name)) return existing.get();
        Ref<Node> row = (index == 0 ? wide_ : short_)->clone();
        row->setName(name);
        row->setVisible(true);
        node("list")->addChild(row);
        return row.get();
    }

    // Rows are reused, so each part is set in both directions, shown as well as hidden.
    void showTask(const ByName& row, const Task& task) {
        // While the wheel is locked, its open task has neither "btn_go" nor "btn_wait".
        const bool open = task.state == Task::open,
                   wheelLocked = task.is(wheel) && !PigData::featureUnlockData[PigData::LunPan].state;
        row.setText("title", task.text);
        row.setVisible("reward", task.value > 0);
        if (task.value > 0) row.setText("reward/value", std::to_string(task.value));
        row.setVisible("track", task.state != Task::claimed);
        // Rounded down, so the bar isn't full too early: 199 of 200 gives 99. A `need` of 0 counts
        // as 1 to avoid dividing by zero.
        row.node<Bar>("bar")->setPercent(
            std::floor(100.0 * double(task.complete) / double(std::max<int64_t>(1, task.need))));
        row.setText("progress", std::to_string(task.complete) + "/" + std::to_string(task.need));
        row.setVisible("btn_go", open && !task.hasNoTarget() && !wheelLocked);
        row.setVisible("btn_wait", open && task.hasNoTarget());
        row.setVisible("btn_get", task.state == Task::finished);
        row.setVisible("done", task.state == Task::claimed);
        row.onTap("btn_go", [this, task] { go(task); });
        // Type 1 claims the single reward and type 2 the doubled one. Success and failure both
        // load the list again, so the row shows the server's state rather than a guess. For task
        // 7, the click is tracked as 207.
        row.onTap("btn_get", [this, id = task.id, button = row.node("btn_get").get()] {
            track(GPD::TYPE_CLICK, id + kClaimCode);
            claimWithDouble(button, {.link = "pig_task_reward",
                                     .firstParams = {{"id", id}, {"type", 1}},
                                     .doubleParams = {{"id", id}, {"type", 2}},
                                     .valueField = "foodValue",
                                     .onSuccess = [this] { request(); },
                                     .onFailed = [this] { request(); },
                                     .ad = TM::AD_VIDVIDMSDB,
                                     .doubleCode = id + kDoubleCode});
        });
    }

    // Leads to the place where the task is done. For tasks on the board, closing this pop-up is enough.
    void go(const Task& task) {
        track(GPD::TYPE_CLICK, task.id + kGoCode);
        // The wheel opens on the layer of the pop-ups, not inside this one, so it stays when this
        // panel closes below.
        if (task.is(wheel)) Panels::open("PigLunPanPanel", {}, PigPopups::layer());
        // The endless game is entered only if the hall's panel exists. Otherwise the tap just
        // closes the pop-up.
        if (task.is(endless) && MainScene::panel(MainScene::hall)) Hall::enterEndlessGame();
        close();
    }

    Ref<Node> wide_, short_;
    int requestNumber_ = 0;
};

// Registers the panel under its name when the program starts, which lets Panels::open create it
// without knowing the class.
Panels::Entry entry("PigTaskPanel", [](const Json&) { return make<PigTaskPanel>(); });
}  // namespace
