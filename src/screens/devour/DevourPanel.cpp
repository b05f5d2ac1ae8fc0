// The black hole's lobby: the player's tier, the season's tasks and its best three. A match begins here, alone or with
// friends.
//
// Opened with `isReconnect`, back into the running match; `isEscapee`, the player has left one; `backTeam`, above 0: on
// to the team's room.

#include "engine/input/Touch.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/devour/EscapePenalty.h"
#include "src/screens/devour/HoleMatching.h"
#include "src/screens/group/Seats.h"

namespace {
constexpr int kPage = 1650001, kStartPage = 1650012;
constexpr int kTasks = 3, kRewards = 3, kBest = 3, kBoard = 3;
constexpr double kGuideDelay = 1, kHeadSize = 70, kEyes = 9;
constexpr int kNameWidth = 24;
const std::string kModel = "black_hole";

struct Task {
    explicit Task(const Json& row)
        : id(row["id"].integer()),
          text(row["des"].text()),
          target(row["pram"].integer()),
          done(std::min(row["done"].integer(), target)),
          state(int(row["receive"].integer())) {
        for (const Json& one : row["reward"]) reward.push_back({one["id"].integer(), one["num"]});
    }
    enum State { unmet, claimable, claimed };
    int64_t id;
    std::string text;
    int64_t target, done;
    int state;
    std::vector<AM::RewardItem> reward;
};

struct Season {
    Season() = default;
    explicit Season(const Json& data)
        : record(data),
          id(data["seasonId"]),
          tier(data["seasonInfo"]["id"].integer()),
          stars(data["seasonInfo"]["star"].integer()),
          tierName(data["seasonInfo"]["name"].text()) {
        for (const Json& one : data["taskList"]) tasks.emplace_back(one);
        for (const Json& one : data["activityInfo"]["conf"]["cycle"]) {
            if (one["id"].integer() != id.integer()) continue;
            beginTime = one["beginTime"].text();
            endTime = one["endTime"].text();
        }
    }
    Json record = {};  // for the list of rewards
    Json id = {};
    int64_t tier = 0, stars = 0;
    std::string tierName = {}, beginTime = {}, endTime = {};
    std::vector<Task> tasks = {};
};

class DevourPanel : public BaseGame {
public:
    explicit DevourPanel(const Json& para)
        : isReconnecting_(para["isReconnect"].flag()),
          escaped_(para["isEscapee"].flag()),
          withTeam_(para["backTeam"].integer() > 0) {
        setName("DevourPanel");
        listen(TM::devourEnterTeam, [this](const Event& event) {
            if (event.value.integer() <= 0) return;
            withTeam_ = true;
            if (view()) openTeam();  // else once the lobby is there
        });
        listen(TM::UPDATE_REMOVE_USERINFO, [this](const Event& event) {
            if (event.value.text() != Rooms::blackHole.name) close();
        });
    }

    void onEnter() override {
        PM.fightMode = fightMode_devour;
        if (isReconnecting_) return MainScene::switchLater(MainScene::skip);
        if (withTeam_ || escaped_ || !HoleMatching::needsPractice()) return enter();
        after(kGuideDelay, [this] {
            if (withTeam_ || !HoleMatching::startPracticeIfDue()) enter();  // friends have come
        });
    }

private:
    void enter() {
        PM.intoGroup = true;
        AM::reqDevourInfo(this, [this](const Reply& reply) {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                return close();
            }
            build();
            refresh(reply.data());
            const bool escaped = std::exchange(escaped_, false);
            if (escaped || reply.data()["isEscapee"].flag()) {  // the player hasn't read of it
                const Json& base = reply.data()["activityInfo"]["conf"]["base"];
                EscapePenalty::settle(this, {base["seeNum"].integer(), base["watchAd"].integer()},
                                      [this] { requestSeason(); });
            }
            if (withTeam_ || (PD::teamInfo.isInTeam && !escaped)) openTeam();
        });
    }

    void build() {
        BaseGame::load("devour/devour.csb");
        AM::nodeAction(view(), 4);
        AM::playMusicWhileOpen(this, "blackhole");
        AM::keepNoticesAbove(this);
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        matching_.build(this, {.own = true, .onChanged = [this] {
                                   setVisible("plate", !matching_.isRunning());
                                   setVisible("btn_reward", !matching_.isRunning());
                               }});
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            matching_.cancelOwnSearch();
            close();
            AM::checkFuncLockState(true);
        });
        onTap("btn_help", [] {});
        onTap("btn_energy", [] {});
        onTap("btn_reward", [this] {
            if (season_.record.exists()) Panels::open("DevourMatchAwardPanel", season_.record, this);
        });
        onTap("btn_rank", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "200");
            Panels::open("RankPanel", {{"board", kBoard}}, this);
        });
        onTap("btn_start", [this] {
            Machine::trackPage(kStartPage, GPD::TYPE_CLICK, "3");
            node("hole")->run(Act::sequence({Act::scaleTo(0.1, 0.94), Act::scaleTo(0.12, 1.06), Act::scaleTo(0.1, 1)}));
            PD::teamInfo.isInTeam ? openTeam() : matching_.startSearch();
        });
        onTap("btn_team", [this] {
            Machine::trackPage(kStartPage, GPD::TYPE_CLICK, "4");
            openTeam();
        });
        onOutdated([this] { requestSeason(); }, [this] { return matching_.isRunning(); });
        wireShields(this, trackBlackHoleShield);
        watchFinger();
    }

    // The hole's eyes follow it.
    void watchFinger() {
        auto pupils = node("pupils");
        const Vec2 home = pupils->position(), there = pupils->parent()->worldPoint(home);
        node("touch")->onTouch([pupils = Weak<Node>(pupils.get()), home, there](TouchPhase phase, const Touch& touch) {
            if (!::isValid(pupils)) return;
            const bool looks = phase == TouchPhase::began || phase == TouchPhase::moved;
            const Vec2 way = touch.point - there;
            const double far = way.length();
            pupils->setPosition(looks && far > 1 ? home + way * (kEyes / std::max(far, kEyes)) : home);
        });
    }

    void requestSeason() {
        AM::reqDevourInfo(this, [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            refresh(reply.data());
        });
    }

    void refresh(const Json& data) {
        season_ = Season(data);
        showTier();
        showTasks();
        setText("txt_season", "S" + season_.id.text() + "sj");
        setText("txt_dates", season_.beginTime + "~" + season_.endTime);
        const Json& last = data["lastSeasonInfo"];
        if (last["reward"].exists() && !child("MatchSettle")) {
            BaseGame* settle = Panels::open("MatchSettle", {{"gameType", 2}, {"data", last}, {"isJump", false}}, this);
            settle->whenDecided([this](const Json& paid) {
                if (paid.flag()) requestSeason();  // the new season
            });
        }
        showBest();
    }

    void showTier() {
        const PlainRow* row = GD::hd_rank[season_.tier];
        setText("txt_dw", row ? season_.tierName : "");
        setVisible("img_dw", row);
        const int64_t whole = row ? (*row)["star"].integer() : 0;
        if (row) setPicture("img_dw", "dw_" + (*row)["icon"].text() + ".png");
        setText("txt_star", row ? std::to_string(season_.stars) + "/" + std::to_string(whole) : "");
        node<Bar>("bar")->setPercent(whole > 0 ? AM::percent(double(season_.stars), double(whole)) : 0);
    }

    void showBest() {
        Machine::requestMsg("devour_fight_rankInfo", {{"model", kModel}, {"page", 1}, {"is_province", 0}},
                            ifValid(this, [this](const Reply& reply) {
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                for (int i = 0; i < kBest; ++i) {
                                    const Json& one = reply.data()["rank"][i];
                                    const std::string place = "best_" + std::to_string(i + 1);
                                    setVisible(place, one.exists());
                                    if (!one.exists()) continue;
                                    AM::addHead(node(place + "/head"), one["figureurl"].text(),
                                                {.isClip = true, .clipSize = kHeadSize, .accid = one["accid"].text()});
                                }
                            }));
    }

    // --- Tasks

    void showTasks() {
        for (int i = 0; i < kTasks; ++i) {
            const std::string slot = "task_" + std::to_string(i + 1);
            const bool there = i < int(season_.tasks.size());
            setVisible(slot, there);
            if (there) showTask(ByName(node(slot)), season_.tasks[size_t(i)]);
        }
    }

    void showTask(const ByName& row, const Task& task) {
        row.setPicture("card", task.state == Task::claimable ? "devour/card-won" : "devour/card");
        row.setText("name", AM::fmtStrByte(task.text, kNameWidth));
        row.setText("text", std::to_string(task.done) + "/" + std::to_string(task.target));
        row.node<Bar>("bar")->setPercent(AM::percent(double(task.done), double(task.target)));
        row.setVisible("done", task.state == Task::claimed);
        for (int i = 0; i < kRewards; ++i) {
            const std::string place = "reward_" + std::to_string(i + 1);
            const bool shown = i < int(task.reward.size()) && task.state != Task::claimed;
            row.setVisible(place, shown);
            if (!shown) continue;
            const AM::RewardItem& goods = task.reward[size_t(i)];
            AM::showItem(row.node(place), goods.id, goods.num, this);
            row.setVisible(place + "/dot", task.state == Task::claimable);
            if (task.state == Task::claimable)
                row.onTap(place,
                          [this, task, button = Weak<Node>(row.node(place).get())] { claim(task, button.get()); });
        }
    }

    // Any of its rewards claims the task.
    void claim(const Task& task, Node* button) {
        AM::claimAward(
            button, "devour_task_receive", {{"model", kModel}, {"taskId", task.id}},
            {.onGranted =
                 [id = task.id](const Json&) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(400 + id)); },
             .reload = [this] { requestSeason(); },
             .others = node("tasks")});
    }

    void openTeam() {
        withTeam_ = false;
        if (!child("DevourMatchingPanel")) Panels::open("DevourMatchingPanel", {}, this);
    }

    const bool isReconnecting_;
    bool escaped_, withTeam_;
    Season season_;
    HoleMatching matching_;
};

Panels::Entry entry("DevourPanel", [](const Json& para) { return make<DevourPanel>(para); });
}  // namespace
