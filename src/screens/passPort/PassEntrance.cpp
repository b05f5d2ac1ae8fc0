// The season pass in the hall. It shows the player's level and three tasks, and leads to the king pass.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/ClaimState.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"

namespace {
constexpr int kPage = 1600801, kTextWidth = 24;
constexpr size_t kShownTasks = 3;
constexpr double kRetrySeconds = 3;

// Sorts open tasks before finished ones, and claimed ones to the end. Tasks of better quality come first.
int rankOf(const Json& task) {
    // Indexed by state, where 0 is open, 1 claimed and 2 finished. The clamp keeps an unexpected
    // state inside the array. At quality 3 the ranks are -3, 37 and 17, and the groups stay apart
    // while qualities differ by less than 20.
    constexpr int kRanks[] = {0, 4, 2};
    return kRanks[std::clamp<int64_t>(task["state"].integer(), 0, 2)] * 10 - int(task["quality"].integer());
}

// Draws from the shared `PD` data. A reply is stored there first and then shown, so events from
// other screens can redraw the same nodes without a request.
class PassEntrance : public BaseGame {
public:
    void onEnter() override {
        setSize({});  // the hall has set the position, and this panel doesn't fill the screen
        load("passPort/passPort/entrance.csb");
        view()->setPosition({});
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        for (int button : {1, 2, 3}) {
            onTap("btn_" + std::to_string(button), [button] {
                Pass::trackClick(kPage, std::to_string(button));
                // Button 2 leads to the tasks. Buttons 1 and 3 both lead to the rewards, and 3
                // also offers the king pass at once.
                Panels::open("PassPortPanel", {{"selIndex", button == 2 ? 2 : 1}, {"isKingEnter", button == 3}});
            });
        }
        // The tasks are drawn again too, because the new level may complete the pass.
        listen(TM::UPDATE_TXZ_LEVEL, [this] {
            Pass::showLevel(*this);
            showTasks();
        });
        listen(TM::UPDATE_TXZ_KING, [this] { showKing(); });
        listen(TM::UPDATE_TXZ_TASKLIST, [this] { showTasks(); });
        // Reads what `PassPortPanel::showDots` stores just before it dispatches the event.
        auto showDot = [this] { setVisible("dot", PD::activityTips["6"][0].flag()); };
        listen(TM::UPDATE_TXZENTER_REDPOINT, showDot);
        listen(TM::UPDATE_TXZ_TIMEEND, [this] {
            PD::passCheckConfig.onoff = false;
            close();
        });
        listen(TM::UPDATE_JUMP_PANEL_EXIT, [this](const Event& event) {
            const std::string screen = event.value.text();
            // The player may have finished a task in that screen.
            if (screen == "manghe" || screen == "actCenter") request(false);
        });
        listen(TM::NEW_DAY, [this] { request(false); });
        showDot();
        showKing();
        showTasks();
        // Nothing above fills in the level. This event does it through the listener, once
        // `onEnter` is over.
        after(0, [] { Events::dispatch(TM::UPDATE_TXZ_LEVEL); });
        request(true);
    }

private:
    void showKing() { setVisible("unLockKing", !PD::passCheckConfig.isBuy); }

    void request(bool isFirst) {
        auto onReply = [this, isFirst](const Reply& reply) { onTasksLoaded(reply, isFirst); };
        Machine::requestMsg("txz_task_list", Json::object(), ifValid(this, onReply), {.withAnimi = false});
    }
    void onTasksLoaded(const Reply& reply, bool isFirst) {
        // The first request is left out here. If it meets another season, the switch below waits
        // three seconds.
        if (!isFirst && AM::isOtherSeason(reply)) return AM::nextPassPort();
        if (reply.ok()) {
            PD::passTaskList = reply.data();
            return showTasks();
        }
        const bool isOver = reply["code"].integer() == ReplyCode::eventOver;
        if (AM::isOtherSeason(reply)) {  // the next season has begun during a match
            after(kRetrySeconds, AM::nextPassPort);
            return;
        }
        // Closes this panel through its own listener.
        if (isFirst && isOver) return Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
        // Retries go on every three seconds while requests fail in this way. They count as not
        // first, so the toast below appears once at most.
        if (!isOver) after(kRetrySeconds, [this] { request(false); });
        if (isFirst) TipMg::showTip(reply.message());
    }

    void showTasks() {
        // With a complete pass the list stays empty, which hides all three rows in favour of
        // `full`.
        const bool full = PD::isPassComplete();
        setVisible("full", full);
        std::vector<Json> tasks;
        for (const Json& task : PD::passTaskList["list"])
            if (!full) tasks.push_back(task);
        // Being stable, the sort keeps the order of the server's list among tasks of equal rank.
        std::ranges::stable_sort(tasks, {}, rankOf);
        for (size_t i = 0; i < kShownTasks; ++i) {
            const std::string name = "task_" + std::to_string(i + 1);
            setVisible(name, i < tasks.size());
            if (i < tasks.size()) showTask(ByName(node(name)), tasks[i]);
        }
    }
    static void showTask(const ByName& row, const Json& task) {
        const int64_t done = task["complete"].integer(), times = task["times"].integer(),
                      state = task["state"].integer();
        std::string text = AM::fmtStrByte(AM::Stringsplicing(task["content"].text(), done, times), kTextWidth);
        // With 3 of 5 done it looks for "3/", so "Win 3/5" breaks before the 3. A text without
        // progress stays as it is.
        const size_t progress = text.find(std::to_string(done) + "/");  // the progress gets a line of its own
        if (progress != std::string::npos) text.insert(progress, "\n");
        row.setText("name", text);
        row.setText("points", "x" + task["integral"].text("0"));
        row.node<Bar>("bar")->setPercent(AM::percent(double(done), double(times)));
        row.setVisible("ready", state == claimable);
        row.setVisible("done", state == claimed);
    }
};

Panels::Entry entry("PassEntrance", [](const Json&) { return make<PassEntrance>(); });
}  // namespace
