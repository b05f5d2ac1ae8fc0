// The tasks that bring carnival points. The player claims the points of most tasks. Those for a place on yesterday's
// boards are credited without a claim.

#include <algorithm>

#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Routing.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/snakeCarnival/SnakeCarnival.h"
#include "src/screens/snakeCarnival/Texts.h"

namespace {
// In analytics: the task's id times kCodesPerTask, plus the code of the button.
constexpr int kPage = 1600203, kCodesPerTask = 1000, kJoinCode = 1, kClaimCode = 2;
// Types from kFirstJumpType to kLastJumpType, both included, go to AM::jumpPanel unchanged. The
// test in jumptoPanel is a plain range, so a value added to the table between these two is treated
// as a screen as well.
constexpr int kFirstJumpType = TaskKeys::commonJumpType::endlessLength,
              kLastJumpType = TaskKeys::commonJumpType::edenPark;
constexpr double kProgressX = 660;
constexpr int kBalloons = 5;
constexpr double kFlySeconds = 1.1, kBalloonInterval = 0.08, kFlyHeight = 560, kBalloonGap = 34;

// One common task, parsed once so that sorting and counting need not read the Json again. `row`
// keeps the whole record, since showTask takes texts and progress from it.
struct Task {
    explicit Task(const Json& row)
        : id(row["id"]), state(int(row["state"].integer())), type(int(row["type"].integer())), row(row) {}
    // Sort key for loadData: claimable tasks first, then unmet ones. A state that is neither, such
    // as claimed, goes to the end.
    int sortOrder() const {
        if (state == claimable) return 0;
        return state == unmet ? 1 : 2;
    }
    Json id;
    int state, type;
    Json row;
};

// Shows the tasks in a list whose rows are reused from one load to the next. loadData fills the
// rows. A claim ends in reqTaskList, which asks the window for the page again, so the rows are not
// patched here after a reply.
class Tasks : public CarnivalPage {
public:
    Tasks() { setName("snakeCarnivalTask"); }

    void onEnter() override {
        load("snakeCarnival/snakeCarnivalTask.csb");
        const Size gap = AM::getGapSize();
        node("edge")->setPosition({gap.width, gap.height});
        onTap("helpBtn", [this] {
            Panels::open("snakeCarnivalHelp", {{"viewType", 2}}, SnakeCarnival::of(this)->popPanel());
        });
    }

    // Rank tasks take the first rows in the order received, then come the sorted common tasks.
    // With 2 rank tasks and 5 common ones, item_1 to item_7 are filled. `count` is then 7, which
    // is also the index of the first surplus row, because list rows count from 0. Rows left over
    // from a longer load are hidden, not removed.
    void loadData(const Json& data) override {
        const bool running = PD::carnival.state == Carnival::running;
        std::vector<Task> tasks;
        for (const Json& row : data["commonTask"]) tasks.emplace_back(row);
        // A stable sort keeps the received order among tasks with the same sortOrder.
        std::ranges::stable_sort(tasks, {}, &Task::sortOrder);
        int count = 0;
        for (const Json& row : data["rankTask"]) showRankTask(rowAt(++count), row, running);
        for (const Task& task : tasks) showTask(rowAt(++count), task, running);
        for (auto list = node<ListView>("ListView_1"); count < list->count(); ++count)
            list->row(count)->setVisible(false);
        // Sends 0 unless the carnival is running, because showTask offers no claim button then.
        Events::dispatch(TM::UPDATE_TASK_COUNT,
                         running ? int(std::ranges::count(tasks, int(claimable), &Task::state)) : 0);
    }

private:
    // Returns the row with this number, counted from 1, and clones it from Image_item if it is
    // new. New rows are pushed to the end, so numbers must be asked for in ascending order.
    // Otherwise names and positions would no longer agree.
    ByName rowAt(int number) {
        const std::string name = "item_" + std::to_string(number);
        auto list = node<ListView>("ListView_1");
        if (!list->child(name)) {
            Ref<Node> row = node("Image_item")->clone();
            row->setName(name);
            list->push(row);
        }
        // An earlier, shorter load may have hidden this row.
        list->child(name)->setVisible(true);
        return ByName(list->child(name).get());
    }

    // Sets the visibility of both titles each time, because a reused row may have held the other
    // sort of task before.
    static void showTexts(const ByName& row, const Json& task, bool isRankTask) {
        row.setPicture("back", isRankTask ? "carnival/task-rank" : "carnival/task");
        row.setText("Text_score", "x" + task["integral"].text());
        row.setText("Text_content", task["content"].text());
        row.setText("Text_title", task["title"].text());
        row.setVisible("Text_title", !isRankTask);
        row.setVisible("Image_title", isRankTask);
    }
    // A null `text` hides the tip.
    static void showTip(const ByName& row, const char* text) {
        row.setVisible("Text_tip", text != nullptr);
        if (text) row.setText("Text_tip", text);
    }
    static void showProgress(const ByName& row, bool visible) {
        for (const char* part : {"Text_progress", "Text_count", "Text_progress2"}) row.setVisible(part, visible);
    }

    // Progress and buttons are hidden explicitly, since the same row may have shown a common task
    // on the last load.
    static void showRankTask(const ByName& row, const Json& task, bool running) {
        showTexts(row, task, true);
        showProgress(row, false);
        for (const char* button : {"Button_join", "Button_lingqu"}) row.setVisible(button, false);
        showTip(row, running ? LG::carnival::jinxingzhong : LG::carnival::huodongJS);
    }

    // While the carnival runs, an unmet task shows progress and the join button, a claimable one
    // progress and the claim button, and a claimed one only the tip. Once it no longer runs, each
    // common task shows only the tip that says so.
    void showTask(const ByName& row, const Task& task, bool running) {
        showTexts(row, task.row, false);
        row.setText("Text_count", task.row["complete"].text("0") + "/" + task.row["times"].text("0"));
        showProgress(row, running && task.state != claimed);
        AM::adaptiveLabel({row.node("Text_progress"), row.node("Text_count"), row.node("Text_progress2")},
                          {.relValue = kProgressX});
        row.setVisible("Button_join", running && task.state == unmet);
        row.setVisible("Button_lingqu", running && task.state == claimable);
        if (!running) showTip(row, LG::carnival::huodongJS);
        else showTip(row, task.state == claimed ? LG::carnival::todayyiDC : nullptr);
        // Both tap handlers hold a copy of the task, because the vector in loadData is gone by the
        // time the player taps.
        row.onTap("Button_join", [this, task] {
            // Task 12 gives 12001 here and 12002 for the claim button.
            Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(task.id.integer() * kCodesPerTask + kJoinCode));
            jumptoPanel(task.type);
        });
        row.onTap("Button_lingqu", [this, task, button = row.node("Button_lingqu")] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(task.id.integer() * kCodesPerTask + kClaimCode));
            claim(button, task);
        });
    }

    void claim(CheckedPtr<Node> button, const Task& task) {
        auto show = [this, button](const Reply& reply) {
            TipMg::showTip(reply.ok() ? AM::formatText(LG::carnival::lingquCG, {reply.data()["addScore"]})
                                      : reply.message());
            if (reply.ok()) flyBalloons(button->worldPoint({}));
            // Runs after a failed claim too, so that the rows show the state on the server again.
            reqTaskList();
        };
        Machine::claim(button, "carnival_taskReward", {{"taskId", task.id}}, {.show = show});
    }

    // `from` is in world coordinates and is converted, as the balloons become children of view().
    // They start 34 apart and spread further while rising: the first moves by (0 - 2) * 34 = -68,
    // the third straight up, the fifth by +68. Each fades in the second half of its flight and
    // removes itself. The last one starts after 0.32 seconds and is gone after 1.42.
    void flyBalloons(Vec2 from) {
        for (int i = 0; i < kBalloons; ++i) {
            Ref<Node> balloon = node("flying")->clone();
            balloon->setPosition(view()->localPoint(from) + Vec2{i * kBalloonGap, 0});
            view()->addChild(balloon);
            balloon->run(Act::sequence(
                {Act::wait(i * kBalloonInterval), Act::show(),
                 Act::together(
                     {Act::ease(Ease::in2, Act::moveBy(kFlySeconds, {(i - kBalloons / 2) * kBalloonGap, kFlyHeight})),
                      Act::sequence({Act::wait(kFlySeconds / 2), Act::fadeOut(kFlySeconds / 2)})}),
                 Act::removeSelf()}));
        }
    }

    void reqTaskList() { SnakeCarnival::of(this)->loadPage(SnakeCarnival::task); }

    // Opens the screen where the task is done, if there is one. Closes the carnival in any case.
    void jumptoPanel(int type) {
        using Way = TaskKeys::commonJumpType;
        // These three types borrow the screen of a related type, so they must be tested before the
        // range. A type that matches none of the branches opens nothing.
        if (type == Way::endlessRank) AM::jumpPanel(int(Way::endlessLength));
        else if (type == Way::surviveRank) AM::jumpPanel(int(Way::surviveScore));
        else if (type == Way::manghe) AM::jumpPanel(int(Way::anyManghe));
        else if (type >= kFirstJumpType && type <= kLastJumpType) AM::jumpPanel(type);
        if (auto window = SnakeCarnival::of(this)) window->close();
    }
};
}  // namespace

Ref<CarnivalPage> makeCarnivalTasks() { return make<Tasks>(); }
