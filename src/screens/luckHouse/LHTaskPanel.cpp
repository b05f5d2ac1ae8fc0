/*
 * Shows the task list already in PD::divinationTaskList, requests it anew and then updates the
 * rows, or rebuilds them if their number has changed. refreshAll() sorts the shared list itself,
 * so row i always shows entry i once it has run. A tap either announces the mode of an unfinished
 * task or claims a reward. A successful claim marks the stored task as claimed and refreshes the
 * rows, which moves it to the end.
 */
#include "src/screens/luckHouse/LHTaskPanel.h"
#include "src/parts/windows/LoadWithRetry.h"

#include <algorithm>

#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/Draws.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/luckHouse/Texts.h"

namespace {
constexpr int kPage = 1530004;
constexpr Color kBrown{0x6B, 0x40, 0x20}, kPurple{0x4C, 0x2A, 0x7E};

// Returns the mode in which the task is done. 0: it doesn't need a certain mode.
int modeOf(int64_t task) {
    if (task == 3 || task == 5) return fightMode_team;
    return task == 1 || task == 2 || task == 4 || task == 6 ? fightMode_dj : 0;
}
int priorityOf(const Json& task) {
    const int64_t state = task["state"].integer();
    if (state == claimable) return 2;
    return state == claimed ? -9 : 0;
}

// Opened by name, the panel has nobody to inform, so the callback is empty. It must still be
// callable, because refreshAll() calls it without a check.
Panels::Entry entry("LHTaskPanel", [](const Json&) { return make<LHTaskPanel>([] {}); });
}  // namespace

void LHTaskPanel::onEnter() {
    Machine::trackPage(kPage, GPD::TYPE_SHOW);
    load("luckyHouse/lhTask.csb");
    AM::nodeAction(node("Image_1"));
    onTap("Button_close", [this] { close(); });
    setVisible("Image_item", false);
    // Shows the tasks known so far, so that the player needn't wait for the reply.
    build(int(PD::divinationTaskList.size()));
    requestTasks();
    onOutdated([this] { requestTasks(); });
}

void LHTaskPanel::requestTasks() {
    auto load = [this] { AM::getDivinationTaskData(ifValid(this, [this] { onTasksLoaded(); })); };
    loadWithRetry(this, load, {}, [this] { return !cells_.empty(); });
}

void LHTaskPanel::build(int count) {
    cells_.clear();
    setVisible("empty", count == 0);
    building_.show(node("ListView_1"), count, [this, count](int index) {
        Ref<Node> cell = node("Image_item")->clone();
        cell->setVisible(true);
        cell->setName("task_" + std::to_string(index + 1));
        node("ListView_1")->addChild(cell);
        cells_.push_back(cell.get());
        // The earlier rows were filled in the order of the unsorted list. Once the last row
        // exists, the list is sorted and all rows are filled again.
        if (index + 1 == count) refreshAll();
        else show(index);
    });
}

// If the number of tasks has changed, builds the list again.
void LHTaskPanel::onTasksLoaded() {
    const size_t count = PD::divinationTaskList.size();
    // While rows are still being added, cells_ is shorter than the list, so a reply at that time
    // starts the building again.
    if (cells_.size() == count) refreshAll();
    else build(int(count));
}

void LHTaskPanel::refreshAll() {
    std::vector<Json> tasks;
    for (const Json& task : PD::divinationTaskList) tasks.push_back(task);
    // The sort is stable and descending, so tasks of equal priority keep their order. Unmet A,
    // claimed B, claimable C, unmet D becomes C, A, D, B.
    std::ranges::stable_sort(tasks, std::greater{}, priorityOf);
    PD::divinationTaskList = tasks;
    for (int i = 0; i < int(cells_.size()); ++i) show(i);
    refreshed_();
}

void LHTaskPanel::show(int index) {
    const Json& task = PD::divinationTaskList[index];
    const int64_t state = task["state"].integer(), need = task["need"].integer();
    const ByName cell(cells_[size_t(index)]);
    cell.setText("Text_count", "×" + task["divinationCoin"].text("0"));
    cell.setText("Text_des", task["name"].text());
    // Progress beyond the goal is cut off: 7 of 5 is shown as 5/5.
    cell.setText("Text_progress",
                 std::to_string(std::min(task["complete"].integer(), need)) + "/" + std::to_string(need));
    cell.setPicture("back", state == claimable ? "luckyHouse/lh_task_item_bg2.png" : "luckyHouse/lh_task_item_bg1.png");
    for (const char* text : {"Text_count", "Text_des", "Text_progress"})
        cell.node<Text>(text)->setColor(state == claimable ? kBrown : kPurple);
    cell.setVisible("Button_get/go", state == unmet);
    cell.setVisible("Button_get/getAward", state == claimable);
    cell.setVisible("Button_get/done", state == claimed);
    cell.node("Button_get")->setEnabled(state != claimed);
    cell.node("Button_get")->setFinal(state == unmet);
    cell.onTap("Button_get", [this, index, task] { onTaskTapped(index, task); });
}

// `task` is what the row showed. The list may have been loaded again since, in another order.
void LHTaskPanel::onTaskTapped(int index, const Json& task) {
    if (task["state"].integer() == unmet) {
        // For a task without a certain mode, the 0 counts as false and the tap has no effect.
        if (const int mode = modeOf(task["id"].integer()))
            Events::dispatch(TM::UPDATE_DIVINATION_WILL_CHANGE_SCENE, mode);
        return;
    }
    Machine::trackPage(kPage, GPD::TYPE_CLICK, task["id"].text());
    // Keeps only the id and not the panel, so the reward is recorded independently of the window.
    auto store = [id = task["id"]](const Reply& reply) {
        if (!reply.ok()) return;
        const int64_t coins = reply.data()["divinationCoin"].integer();
        Events::dispatch(TM::UPDATE_DIVINATION_MAIN_COIN_UPDATE, coins);
        TipMg::showTip(AM::formatText(LG::getDivinationCoin, {coins}));
        // Searches by id, because the index may belong to another task by now. If the task has
        // left the list, there is nothing to mark.
        if (Json* claimedTask = PD::divinationTaskList.find("id", id)) claimedTask->set("state", int(claimed));
    };
    auto show = [this](const Reply& reply) {
        if (reply.ok()) return refreshAll();
        TipMg::showTip(reply.message());
        // Without an answer, the server may have granted the reward all the same. Only a new list
        // tells whether the task is still claimable.
        if (reply.unanswered()) requestTasks();
    };
    Machine::claim(ByName(cells_[size_t(index)]).node("Button_get"), "divination_task_reward", {{"taskId", task["id"]}},
                   {.apply = store, .show = show, .alsoDisabled = node("ListView_1")});
}
