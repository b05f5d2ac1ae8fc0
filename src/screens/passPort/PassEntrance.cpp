// The season pass in the hall: the level, the next three tasks, and what the king pass would bring.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"

namespace {
constexpr int kPage = 1600801, kSeasonOverCode = -4001, kTextWidth = 24;
constexpr size_t kShown = 3;  // tasks
constexpr double kRetrySeconds = 3;

// Open ones first, then what can be claimed, then what was.
int rankOf(const Json& task) {
    constexpr int kRanks[] = {0, 4, 2};
    return kRanks[std::clamp<int64_t>(task["state"].integer(), 0, 2)] * 10 - int(task["quality"].integer());
}

class PassEntrance : public BaseGame {
public:
    void onEnter() override {
        setSize({});  // it stands where the hall has its place
        load("passPort/passPort/entrance.csb");
        view()->setPosition({});
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        for (int button : {1, 2, 3}) {
            onTap("btn_" + std::to_string(button), [button] {
                Pass::trackClick(kPage, std::to_string(button));
                Panels::open("PassPortPanel", {{"selIndex", button == 2 ? 2 : 1}, {"isKingEnter", button == 3}});
            });
        }
        listen(TM::UPDATE_TXZ_LEVEL, [this] {
            Pass::showLevel(*this);
            showTasks();
        });
        listen(TM::UPDATE_TXZ_KING, [this] { showKing(); });
        listen(TM::UPDATE_TXZ_TASKLIST, [this] { showTasks(); });
        auto showDot = [this] { setVisible("dot", PD::activityTips["6"][0].flag()); };
        listen(TM::UPDATE_TXZENTER_REDPOINT, showDot);
        listen(TM::UPDATE_TXZ_TIMEEND, [this] {
            PD::passCheckConfig.onoff = false;
            close();
        });
        listen(TM::UPDATE_JUMP_PANEL_EXIT, [this](const Event& event) {
            const std::string from = event.value.text();
            if (from == "manghe" || from == "actCenter") request(false);
        });
        listen(TM::NEW_DAY, [this] { request(false); });
        showDot();
        showKing();
        showTasks();
        after(0, [] { Events::dispatch(TM::UPDATE_TXZ_LEVEL); });
        request(true);
    }

private:
    void showKing() { setVisible("unLockKing", !PD::passCheckConfig.isBuy); }

    void request(bool first) {
        Machine::requestMsg("txz_task_list", Json::object(),
                            ifValid(this,
                                    [this, first](const Reply& reply) {
                                        if (!first && AM::isOtherSeason(reply)) return AM::nextPassPort();
                                        if (reply.ok()) {
                                            PD::passTaskList = reply.data();
                                            return showTasks();
                                        }
                                        const bool over = reply["code"].integer() == kSeasonOverCode;
                                        if (AM::isOtherSeason(reply))  // it began during a match
                                            return void(after(kRetrySeconds, AM::nextPassPort));
                                        if (first && over) return Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
                                        if (!over) after(kRetrySeconds, [this] { request(false); });
                                        if (first) TipMg::showTip(reply.message());
                                    }),
                            {.withAnimi = false});
    }

    void showTasks() {
        const bool full = PD::isPassComplete();
        setVisible("full", full);
        std::vector<Json> tasks;
        for (const Json& task : PD::passTaskList["list"])
            if (!full) tasks.push_back(task);
        std::ranges::stable_sort(tasks, {}, rankOf);
        for (size_t i = 0; i < kShown; ++i) {
            const std::string name = "task_" + std::to_string(i + 1);
            setVisible(name, i < tasks.size());
            if (i < tasks.size()) showTask(ByName(node(name)), tasks[i]);
        }
    }
    static void showTask(const ByName& row, const Json& task) {
        const int64_t done = task["complete"].integer(), all = task["times"].integer(), state = task["state"].integer();
        std::string line = AM::fmtStrByte(AM::Stringsplicing(task["content"].text(), done, all), kTextWidth);
        const size_t count = line.find(std::to_string(done) + "/");  // which stands below what is to be done
        if (count != std::string::npos) line.insert(count, "\n");
        row.setText("name", line);
        row.setText("points", "x" + task["integral"].text("0"));
        row.node<Bar>("bar")->setPercent(AM::percent(double(done), double(all)));
        row.setVisible("ready", state == 2);
        row.setVisible("done", state == 1);
    }
};

Panels::Entry entry("PassEntrance", [](const Json&) { return make<PassEntrance>(); });
}  // namespace
