// The lobby of the black hole: the player's tier, the season's tasks and the best three players. Matches start here.
//
// Parameters: `isReconnect` returns to the running match. `isEscapee`: the player has left one early. `backTeam` above
// 0 opens the team's room.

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
// The first three numbers match numbered nodes of the layout: `task_1`, `reward_1` and `best_1` up
// to 3. A higher count needs further nodes there.
constexpr int kTasks = 3, kRewards = 3, kBestPlayers = 3, kRankBoard = 3;
constexpr double kPracticeDelaySeconds = 1, kHeadSize = 70, kPupilRadius = 9;
constexpr int kNameWidth = 24;  // a Chinese character counts 2
const std::string kModel = "black_hole";

// One row of the season's task list, copied from the server's reply. Progress beyond the goal is
// cut off, so 7 done of 5 becomes 5 and the card reads "5/5".
struct Task {
    explicit Task(const Json& row)
        : id(row["id"].integer()),
          text(row["des"].text()),
          target(row["pram"].integer()),
          done(std::min(row["done"].integer(), target)),
          state(int(row["receive"].integer())) {
        for (const Json& item : row["reward"]) reward.push_back({item["id"].integer(), item["num"]});
    }
    // The order matters: the values 0, 1 and 2 are compared with the server's `receive`. `state`
    // is a plain int, so an unknown number is accepted and shown like `unmet`.
    enum State { unmet, claimable, claimed };
    int64_t id;
    std::string text;
    // `target` must stay declared before `done`. Members are initialised in the order of
    // declaration, and `done` is capped with `target`.
    int64_t target, done;
    int state;
    std::vector<AM::RewardItem> reward;
};

// A snapshot of one reply. `refresh` replaces it as a whole, so a callback that runs later must
// copy what it needs from here.
struct Season {
    Season() = default;
    explicit Season(const Json& data)
        : record(data),
          id(data["seasonId"]),
          tier(data["seasonInfo"]["id"].integer()),
          stars(data["seasonInfo"]["star"].integer()),
          tierName(data["seasonInfo"]["name"].text()) {
        for (const Json& task : data["taskList"]) tasks.emplace_back(task);
        // The dates come from the cycle whose id equals the season's. Without a match both stay
        // empty, and the lobby shows only "~".
        for (const Json& cycle : data["activityInfo"]["conf"]["cycle"]) {
            if (cycle["id"].integer() != id.integer()) continue;
            beginTime = cycle["beginTime"].text();
            endTime = cycle["endTime"].text();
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
          opensTeam_(para["backTeam"].integer() > 0) {
        setName("DevourPanel");
        // This can arrive before the lobby exists, because the view is loaded only after the first
        // reply. The flag then keeps the request until `enter` reads it.
        listen(TM::devourEnterTeam, [this](const Event& event) {
            if (event.value.integer() <= 0) return;
            opensTeam_ = true;
            if (view()) openTeam();  // otherwise, `enter` opens it
        });
        listen(TM::UPDATE_REMOVE_USERINFO, [this](const Event& event) {
            if (event.value.text() != Rooms::blackHole.name) close();
        });
    }

    // Chooses between three ways in. A reconnect goes straight to the running match, a player who
    // still needs the practice waits for the timer below, and everyone else loads the lobby. A
    // team or an early exit takes precedence over the practice.
    void onEnter() override {
        PM.fightMode = fightMode_devour;
        if (isReconnecting_) return MainScene::switchLater(MainScene::skip);
        if (opensTeam_ || escaped_ || !HoleMatching::needsPractice()) return enter();
        after(kPracticeDelaySeconds, [this] {
            // Meanwhile, the player may have accepted an invitation to a team.
            if (opensTeam_ || !HoleMatching::startPracticeIfDue()) enter();
        });
    }

private:
    // Asks for the data before there is a view. `build` has to run before `refresh`, which fills
    // the nodes that `build` loads. A failure closes the panel here, whereas a failure in
    // `requestSeason` leaves the lobby open with its old data.
    void enter() {
        PM.intoGroup = true;
        AM::reqDevourInfo(this, [this](const Reply& reply) {
            if (!reply.ok()) {
                TipMg::showTip(reply.message());
                return close();
            }
            build();
            refresh(reply.data());
            // Reads and clears the flag in one step, so that the early exit is handled once. The
            // local copy serves both conditions below.
            const bool escaped = std::exchange(escaped_, false);
            if (escaped || reply.data()["isEscapee"].flag()) {  // the player hasn't been told yet
                const Json& base = reply.data()["activityInfo"]["conf"]["base"];
                EscapePenalty::settle(this, {base["seeNum"].integer(), base["watchAd"].integer()},
                                      [this] { requestSeason(); });
            }
            // After an early exit, team membership alone doesn't open the room, so the player
            // stays in the lobby with the news of the penalty. An explicit request through
            // `opensTeam_` still opens it.
            if (opensTeam_ || (PD::teamInfo.isInTeam && !escaped)) openTeam();
        });
    }

    void build() {
        BaseGame::load("devour/devour.csb");
        AM::nodeAction(view(), 4);
        AM::playMusicWhileOpen(this, "blackhole");
        AM::keepNoticesAbove(this);
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        // With `onlyOwnSearch`, messages about a search that wasn't started from this lobby are
        // ignored. The callback runs at both the start and the end of a search, so the same two
        // lines hide the nodes and bring them back.
        matching_.build(this, {.onlyOwnSearch = true, .onChanged = [this] {
                                   setVisible("plate", !matching_.isRunning());
                                   setVisible("btn_reward", !matching_.isRunning());
                               }});
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            // Has to come before `close`, while the panel still owns `matching_`. It sends nothing
            // unless a search was requested from this lobby.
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
            Panels::open("RankPanel", {{"board", kRankBoard}}, this);
        });
        onTap("btn_start", [this] {
            Machine::trackPage(kStartPage, GPD::TYPE_CLICK, "3");
            node("hole")->run(Act::sequence({Act::scaleTo(0.1, 0.94), Act::scaleTo(0.12, 1.06), Act::scaleTo(0.1, 1)}));
            // A team starts from its own room, so the button leads there. A single player searches
            // at once, or gets the practice if `startSearch` finds it due.
            if (PD::teamInfo.isInTeam) openTeam();
            else matching_.startSearch();
        });
        onTap("btn_team", [this] {
            Machine::trackPage(kStartPage, GPD::TYPE_CLICK, "4");
            openTeam();
        });
        onOutdated([this] { requestSeason(); }, [this] { return matching_.isRunning(); });
        wireShields(this, trackBlackHoleShield);
        watchFinger();
    }

    // The eyes of the hole follow the finger.
    void watchFinger() {
        auto pupils = node("pupils");
        // Both points are measured once, at rest: `home` in the parent's coordinates for placing
        // the pupils, `centre` in world coordinates for comparison with the touch.
        const Vec2 home = pupils->position(), centre = pupils->parent()->worldPoint(home);
        // The handler belongs to another node than the pupils, so it holds them weakly and checks
        // them on each touch.
        node("touch")->onTouch([pupils = Weak<Node>(pupils.get()), home, centre](TouchPhase phase, const Touch& touch) {
            if (!::isValid(pupils)) return;
            const bool isTouched = phase == TouchPhase::began || phase == TouchPhase::moved;
            const Vec2 direction = touch.point - centre;
            const double distance = direction.length();
            // The shift follows the finger up to 9 units and stops there. A finger 4 units away
            // gives a factor of 9/9 and a shift of 4; one 90 units away gives 9/90 and a shift of
            // 9. Releasing the finger, or a distance of 1 or less, puts the pupils back.
            pupils->setPosition(isTouched && distance > 1
                                    ? home + direction * (kPupilRadius / std::max(distance, kPupilRadius))
                                    : home);
        });
    }

    void requestSeason() {
        AM::reqDevourInfo(this, [this](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            refresh(reply.data());
        });
    }

    // Runs after the first reply and again after every later change, so each step must be
    // repeatable. `season_` is replaced first because the steps after it read from it.
    void refresh(const Json& data) {
        season_ = Season(data);
        showTier();
        showTasks();
        setText("txt_season", "S" + season_.id.text() + "sj");
        setText("txt_dates", season_.beginTime + "~" + season_.endTime);
        const Json& last = data["lastSeasonInfo"];
        // The reply can carry last season's reward again on the next refresh. The check for an
        // open child prevents a second window on top of the first.
        if (last["reward"].exists() && !child("MatchSettle")) {
            BaseGame* settle = Panels::open("MatchSettle", {{"gameType", 2}, {"data", last}, {"isJump", false}}, this);
            settle->whenDecided([this](const Json& isClaimed) {
                // Claiming changes the data on the server, so the lobby is loaded again. Closing
                // the window without a claim needs no request.
                if (isClaimed.flag()) requestSeason();
            });
        }
        showBestPlayers();
    }

    // A tier without a row in the table clears both texts, hides the picture and empties the bar,
    // so nothing remains from an earlier refresh. Otherwise 3 stars of 5 read "3/5".
    void showTier() {
        const PlainRow* row = GD::hd_rank[season_.tier];
        setText("txt_dw", row ? season_.tierName : "");
        setVisible("img_dw", row);
        const int64_t maxStars = row ? (*row)["star"].integer() : 0;
        if (row) setPicture("img_dw", "dw_" + (*row)["icon"].text() + ".png");
        setText("txt_star", row ? std::to_string(season_.stars) + "/" + std::to_string(maxStars) : "");
        // The test keeps a maximum of 0 from being used as a divisor.
        node<Bar>("bar")->setPercent(maxStars > 0 ? AM::percent(double(season_.stars), double(maxStars)) : 0);
    }

    void showBestPlayers() {
        Machine::requestMsg("devour_fight_rankInfo", {{"model", kModel}, {"page", 1}, {"is_province", 0}},
                            ifValid(this, [this](const Reply& reply) {
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                // Visits all the places, even when the list is shorter. With two
                                // players in the reply, `best_3` is hidden.
                                for (int i = 0; i < kBestPlayers; ++i) {
                                    const Json& player = reply.data()["rank"][i];
                                    const std::string name = "best_" + std::to_string(i + 1);
                                    setVisible(name, player.exists());
                                    if (!player.exists()) continue;
                                    AM::addHead(
                                        node(name + "/head"), player["figureurl"].text(),
                                        {.isClip = true, .clipSize = kHeadSize, .accid = player["accid"].text()});
                                }
                            }));
    }

    // --- Tasks

    void showTasks() {
        // Goes through the slots rather than the tasks: unused slots are hidden, and tasks after
        // the third aren't displayed.
        for (int i = 0; i < kTasks; ++i) {
            const std::string slot = "task_" + std::to_string(i + 1);
            const bool exists = i < int(season_.tasks.size());
            setVisible(slot, exists);
            if (exists) showTask(ByName(node(slot)), season_.tasks[size_t(i)]);
        }
    }

    void showTask(const ByName& row, const Task& task) {
        row.setPicture("card", task.state == Task::claimable ? "devour/card-won" : "devour/card");
        row.setText("name", AM::fmtStrByte(task.text, kNameWidth));
        row.setText("text", std::to_string(task.done) + "/" + std::to_string(task.target));
        row.node<Bar>("bar")->setPercent(AM::percent(double(task.done), double(task.target)));
        row.setVisible("done", task.state == Task::claimed);
        for (int i = 0; i < kRewards; ++i) {
            const std::string name = "reward_" + std::to_string(i + 1);
            // A claimed task hides its rewards and shows `done` instead. For an open task with two
            // rewards, `reward_3` is hidden.
            const bool isVisible = i < int(task.reward.size()) && task.state != Task::claimed;
            row.setVisible(name, isVisible);
            if (!isVisible) continue;
            const AM::RewardItem& item = task.reward[size_t(i)];
            AM::showItem(row.node(name), item.id, item.num, this);
            row.setVisible(name + "/dot", task.state == Task::claimable);
            // Captures a copy of the task, since the next refresh destroys the one in `season_`.
            // The button is held weakly because it stores this handler itself, and a strong
            // reference would form a cycle.
            if (task.state == Task::claimable)
                row.onTap(name, [this, task, button = Weak<Node>(row.node(name).get())] { claim(task, button.get()); });
        }
    }

    // A tap on any reward claims all of the task.
    void claim(const Task& task, Node* button) {
        AM::claimAward(
            button, "devour_task_receive", {{"model", kModel}, {"taskId", task.id}},
            {.onGranted =
                 [id = task.id](const Json&) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(400 + id)); },
             .reload = [this] { requestSeason(); },
             .alsoDisabled = node("tasks")});
    }

    // Several paths lead here: the first reply, a message and two buttons. Clearing the flag marks
    // the request as handled, and the check for the child keeps the room from opening twice.
    void openTeam() {
        opensTeam_ = false;
        if (!child("DevourMatchingPanel")) Panels::open("DevourMatchingPanel", {}, this);
    }

    const bool isReconnecting_;
    // Both are requests to be served once: `enter` clears the first, `openTeam` the second.
    bool escaped_, opensTeam_;
    Season season_;
    HoleMatching matching_;
};

Panels::Entry entry("DevourPanel", [](const Json& para) { return make<DevourPanel>(para); });
}  // namespace
