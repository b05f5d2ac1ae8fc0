// The main screen of 总动员, the families' event. Shows its tasks as lanterns. Each milestone wakes a face of the totem.

#include "engine/input/Touch.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/parts/connection/SystemService.h"
#include "src/parts/goods/Items.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/family/ZdyTasks.h"

namespace {
using FM::FamilyModel;
constexpr int kPage = 1630017, kRulesPage = 1630022, kGuidePage = 1630038, kRulesText = 10040;
constexpr double kMinRequestSeconds = 3;  // between two requests
constexpr int kColumns = 4, kFaces = 5;
// Both count from the top left corner of the scrolled area, to the right and downwards. The
// engine's y grows upwards, so showTasks() subtracts them from the height.
constexpr Vec2 kFirstCell{130, 120}, kCellStep{200, 240};
constexpr int64_t kUnknownMilestone = 999999;  // points, until the server has sent them
constexpr double kClimbHeight = 392;           // of the snake beside the totem
constexpr double kMaxTapDistance = 20;         // a finger that moves further scrolls the tasks
constexpr const char* kEventOverText = "活动已结束";

// The tasks when they were last shown, kept while the screen is closed.
struct SeenTasks {
    std::string accid;
    std::vector<FamilyZdyTaskVO> tasks;
};
// Lives outside the screen, so that a task finished while the screen was closed can still float
// away at the next visit. The accid keeps one account's tasks from being compared with another's.
SeenTasks seenTasks;

// Shows a task as a lantern. A tap opens its details.
void showTask(Node* root, const FamilyZdyTaskVO& task, Node* screen) {
    const ByName cell(root);
    // Refreshing goes before the status: while the place waits for its next task, the score, the
    // icon and the acceptor are all hidden.
    const bool isRefreshing = task.isRefreshing(),
               isAccepted = !isRefreshing && task.status == FM::Zdy_Task_Status::RECV;
    const std::string ratio = task.getScoreRatioStr();
    cell.setPicture("cellbg", isRefreshing ? "familyevent/lantern-off" : ZdyTasks::lantern(task));
    // The lantern pictures may differ in size, so the node takes the size of the one just set.
    cell.node<Image>("cellbg")->useNaturalSize();
    cell.setVisible("taskIcon", !isRefreshing);
    cell.setPicture("taskIcon", task.taskIcon + ".png");
    cell.setVisible("score", !isRefreshing);
    cell.setText("text_score", "+" + std::to_string(task.score));
    cell.setVisible("img_zs", task.isExclusive());
    cell.setVisible("Node_refresh", isRefreshing);
    cell.setVisible("Node_recv", isAccepted);
    cell.setVisible("Node_ratio", !isRefreshing && !ratio.empty());
    cell.setText("TextRatio", ratio);
    if (isAccepted) ZdyTasks::showAcceptor(ByName(cell.node("Node_recv")), task);
    // refreshCdTime is in milliseconds, the countdown takes seconds: 1700000000000 becomes
    // 1700000000. At the end the cell is drawn again from the lambda's own copy of the task.
    // ifValid() guards the call, because root belongs to the screen.
    if (isRefreshing)
        startCountDown(
            cell.node<Text>("refreshCD"), task.refreshCdTime / 1000,
            {.callback = ifValid(screen, [root, task, screen] { showTask(root, task, screen); }), .formatType = 2});
    root->onTouch([id = task.uniqueId, screen](TouchPhase phase, const Touch& touch) {
        // The distance is the straight line from start to end. A finger that moved 12 across and
        // 16 up has gone exactly 20 and still taps, one at 15 and 15 has gone about 21 and
        // scrolls.
        if (phase != TouchPhase::ended ||
            std::hypot(touch.point.x - touch.start.x, touch.point.y - touch.start.y) > kMaxTapDistance)
            return;
        AM::playSound(TM::CLICK_BUT);
        // The handler keeps the id and looks the task up at the tap, since the model may have
        // changed after the drawing. A task that is gone or refreshing opens nothing.
        const FamilyZdyTaskVO* current = FamilyModel.zdyActivityInfo.getTaskByIndex(id);
        if (!current || current->isRefreshing()) return;
        if (FamilyModel.zdyActivityInfo.isOver()) return TipMg::showTip(kEventOverText);
        Panels::open("FamilyZdyTaskDetail", {{"uniqueId", id}}, screen);
    });
}

// Two requests feed the screen. The activity's answer runs show(), which draws everything, and the
// milestones' answer runs showMilestones() alone. Both repeat on a timer, so each drawing method
// must bear being called with unchanged data without restarting animations or losing the scroll
// position.
class FamilyZdyMainPanel : public BaseGame {
public:
    void onEnter() override {
        endFamilyGuide("familyDzyGuide_" + PD::user.accid + "1", true);  // the guide's first step leads here
        load("family/zdy/familyZdyMainPanel.csb");
        AM::playMusicWhileOpen(this, "evening");
        AM::setPos(node("right"), {1, 1});
        // The layout's cell serves as a template for showTasks() to clone. The reference keeps it
        // alive after it has left the layout.
        cell_ = node("cell")->detach();
        // The layout places the snake at its highest point. This must be read before showTotem()
        // first moves it.
        climberTop_ = node("climber")->position();
        trackVisit(kPage);
        onTap("ruleBtn", [this] {
            Machine::trackPage(kRulesPage, GPD::TYPE_SHOW, "1");
            showRules(this, "规则说明", AM::setLanguage(kRulesText));
        });
        onTap("btnRank", [this] { Panels::open("FamilyZdyRankPanel", {}, this); });
        onTap("Panel_bei", [this] { Panels::open("FamilyZdyRankDetail", {}, this); });
        onTap("baoxiangNode", [this] { Panels::open("FamilyZdyMilestone", {}, this); });
        onTap("addBtn", [] { ZdyTasks::buyExtraTask(); });
        listen(FM::ZDY_GET_ACTIVITY_INFO, [this] { show(); });
        listen(FM::ZDY_GET_MILESTONE_INFO, [this] { showMilestones(); });
        listen(FM::FAMILY_OUT, [this] { close(); });
        listen(FM::CHECK_FAMILY_ZDY_GUIDE, [this] { guide(); });
        const double periodSeconds =
            Json(SystemService::model.getValue("family_milestone_refresh_time").value_or("")).number();
        // The setting gives the period in seconds, but never less than 3 take effect: 60 stays 60,
        // and 1 becomes 3.
        every(std::max(kMinRequestSeconds, periodSeconds), [](double) { requestEvent(); });
        onOutdated([this] { requestEvent(); });
        requestEvent();
        // Draws what the model holds from before, while the answers are still on their way.
        show();
    }
    // Sent without a new request, so listeners work with the data that the model already has.
    void onExit() override { Events::dispatch(FM::ZDY_GET_ACTIVITY_INFO); }

private:
    static void requestEvent() {
        FamilyService::c2sFamilyActivityInfo();
        FamilyService::c2sFamilyMilestone();
    }

    void show() {
        const FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
        if (!event.data) return;
        const FamilyZdyInfo& info = *event.data;
        // The badge is built again only when the rank differs from the last one drawn, not at each
        // periodic answer.
        if (tier_ != info.rank) {
            node("badge")->removeChildren();
            tier_ = info.rank;
            showTierBadge(node("badge"), tier_, 1);
        }
        auto time = node<Text>("zdyCD");
        if (event.endTime > PD::getServerTime_Sec())
            startCountDown(
                time, event.endTime,
                {.callback = [this] { setText("zdyCD", kEventOverText); }, .strFormat = "剩余%s", .formatType = 2});
        else time->setText(kEventOverText);
        setText("familyScore", std::to_string(info.familyJf));
        setText("familyRank", info.familyJfRank > 0 ? std::to_string(info.familyJfRank) : "-");
        setText("personalScore", std::to_string(info.myJf));
        setText("personalRank", info.personalJfRank > 0 ? std::to_string(info.personalJfRank) : "未上榜");
        // The text counts down: with 3 of 10 accepted it shows 7/10.
        setText("Text_remain",
                AM::formatText("可接次数：%d/%d", {info.acceptTotalTimes - info.acceptTimes, info.acceptTotalTimes}));
        showMilestones();
        showTasks(event.tasks);
        guide();
    }

    // The family's points come from the activity, the goals from the milestones. If the milestones
    // arrive first, this returns early, and show() calls it again when the activity is there.
    void showMilestones() {
        const auto& info = FamilyModel.zdyActivityInfo.data;
        if (!info) return;
        const FamilyZdyMilestoneInfoVO& milestoneInfo = FamilyModel.zdyMilestoneInfo;
        // A missing value and 0 mean different things. Missing stands for not yet known, so the
        // bar is measured against the large placeholder and the text shows no goal. 0 means that
        // no milestone is left.
        int64_t next = milestoneInfo.nextNeedScore.value_or(kUnknownMilestone);
        const bool allReached = next == 0;
        // Past the last milestone its score stays as the goal, so the text can read 5200/5000
        // beside a full bar.
        if (allReached && !milestoneInfo.milestones.empty()) next = milestoneInfo.milestones.back().familyScore;
        node<Bar>("milestoneBar")->setPercent(allReached ? 100 : AM::percent(double(info->familyJf), double(next)));
        setText("progText", std::to_string(info->familyJf) +
                                (milestoneInfo.nextNeedScore ? "/" + std::to_string(next) : std::string()));
        // The optional starts empty and so differs from both true and false. The first call
        // therefore draws the chest in either state, and later ones only on a change, which keeps
        // the animation from starting over.
        if (isChestShining_ != milestoneInfo.hasReward) {
            isChestShining_ = milestoneInfo.hasReward;
            node("chest")->removeChildren();
            AM::addSpine(node("chest"), "spine/day7Happy/baoxiang_choujiang",
                         {.playName = milestoneInfo.hasReward ? "animation_gaoji_chuxian" : "animation_gaoji_jingzhi"});
        }
        setVisible("chestDot", milestoneInfo.hasReward);
        showTotem(milestoneInfo);
    }

    // Each milestone wakes a face, from the lowest one up. The snake beside the totem climbs as far.
    void showTotem(const FamilyZdyMilestoneInfoVO& milestoneInfo) {
        using Status = FM::Zdy_Milestone_Status;
        // Counts the faces that are awake, and the snake's height follows from it.
        int reached = 0;
        for (int i = 0; i < kFaces; ++i) {
            const std::string number = std::to_string(i + 1);
            const bool exists = i < int(milestoneInfo.milestones.size()),
                       isAwake = exists && milestoneInfo.familyScore >= milestoneInfo.milestones[size_t(i)].familyScore;
            reached += isAwake;
            auto face = node("awake_" + number);
            // Must come before setVisible(), which overwrites the old state that shows whether the
            // face has just woken. At the first drawing the faces that are awake already appear
            // without the animation.
            if (isAwake && !face->visible() && hasShownTotem_) openEyes(*face);
            face->setVisible(isAwake);
            setVisible("asleep_" + number, !isAwake);
            setVisible("prize_" + number, exists);
            // With fewer than five milestones, the faces left over stay asleep and have no prize
            // to fill.
            if (!exists) continue;
            const FamilyZdyMilestoneVO& milestone = milestoneInfo.milestones[size_t(i)];
            const ByName prize(node("prize_" + number));
            // The plain frame remains for a milestone whose status is neither RECV nor NOT_RECV.
            const char* frame = "familyevent/prize";
            if (milestone.familyStatus == Status::RECV) frame = "familyevent/prize-done";
            if (milestone.familyStatus == Status::NOT_RECV) frame = "familyevent/prize-ready";
            prize.setPicture("frame", frame);
            prize.setText("need", std::to_string(milestone.familyScore));
            if (milestone.familyRewards.empty()) continue;
            if (const auto icon = AM::getItemIcon(milestone.familyRewards.front().itemId))
                AM::showItemIcon(prize.node<Image>("icon"), *icon, 0.42);
        }
        // Each face is worth a fifth of the climb. With 3 awake the snake hangs 392 * 2/5 = 156.8
        // below its top, with none the full 392, and with all five it is at the top.
        const Vec2 position{climberTop_.x, climberTop_.y - kClimbHeight * (1 - double(reached) / kFaces)};
        auto climber = node("climber");
        // A climb from the last update may still be running and would pull against the new one.
        climber->stopActions();
        if (hasShownTotem_) climber->run(Act::ease(Ease::inOut2, Act::moveTo(1, position)));
        else climber->setPosition(position);
        // Set last, because the faces and the snake above both need to know whether this is the
        // first drawing.
        hasShownTotem_ = true;
    }

    // Squeezes the face to 70 percent of its height and lets it spring back to full size in half a
    // second.
    static void openEyes(Node& face) {
        face.setScale(1, 0.7);
        face.run(Act::ease(Ease::backOut, Act::scaleTo(0.5, 1)));
    }

    // Reuses the cells, so that no tap is lost.
    void showTasks(const std::vector<FamilyZdyTaskVO>& tasks) {
        auto view = node<ScrollView>("taskScroll");
        // Cells are added, removed and placed only when the number of tasks changes. Otherwise
        // just their contents are replaced, and the player's scroll position stays.
        if (tasks.size() != cells_.size()) {
            // Rounds up to whole rows: 9 tasks give (9 + 3) / 4 = 3 rows and a height of 720. The
            // area is at least as high as the view, so that a few tasks still begin at its top.
            const double rows = double((int(tasks.size()) + kColumns - 1) / kColumns),
                         height = std::max(view->height(), rows * kCellStep.y);
            // The surplus cells must leave the view before resize() drops the pointers to them.
            for (size_t i = tasks.size(); i < cells_.size(); ++i) cells_[i]->remove();
            cells_.resize(std::min(cells_.size(), tasks.size()));
            while (cells_.size() < tasks.size()) {
                Ref<Node> cell = cell_->clone();
                cell->setName("task_" + std::to_string(cells_.size() + 1));
                view->addChild(cell);
                cells_.push_back(cell.get());
            }
            view->setInnerSize({view->width(), height});
            // Cell 5 is in column 1 and row 1, both counted from 0. Its x is 130 + 200 = 330, and
            // its y is 360 below the top.
            for (int i = 0; i < int(cells_.size()); ++i)
                cells_[size_t(i)]->setPosition({kFirstCell.x + kCellStep.x * (i % kColumns),
                                                height - kFirstCell.y - kCellStep.y * (i / kColumns)});
            view->setPercent({0, 0});
        }
        for (size_t i = 0; i < tasks.size(); ++i) {
            // The cell must show its new task first, since floatAway() copies the score node from
            // it.
            showTask(cells_[i], tasks[i], this);
            const bool wasShown = seenTasks.accid == PD::user.accid && i < seenTasks.tasks.size();
            // Compares place by place. A lantern floats away when the old task had an acceptor and
            // another uniqueId now holds its place. A task that was merely updated keeps its id
            // and stays.
            if (wasShown && seenTasks.tasks[i].acceptor && !(seenTasks.tasks[i].uniqueId == tasks[i].uniqueId))
                floatAway(*cells_[i], seenTasks.tasks[i]);
        }
        // Replaced only after the loop, which still needs the old tasks for the comparison.
        seenTasks = {PD::user.accid, tasks};
    }

    // The lantern of a finished task floats away to the badge.
    void floatAway(const Node& from, const FamilyZdyTaskVO& task) {
        constexpr double kRiseSeconds = 0.5, kFloatSeconds = 1.4, kFadeSeconds = 0.3, kEndScale = 0.25;
        auto lantern = make<Image>(ZdyTasks::lantern(task));
        // The lantern becomes a child of the screen, not of the scroll view, so that it can travel
        // to the badge. The cell's middle is therefore converted through world coordinates.
        lantern->setPosition(localPoint(from.worldPoint({from.width() / 2, from.height() / 2})));
        // It rises for 0.5 seconds, drifts to the badge for 1.4 while shrinking to a quarter, and
        // fades for 0.3. removeSelf() must be last, or finished lanterns would pile up on the
        // screen.
        lantern->run(Act::sequence(
            {Act::ease(Ease::out2, Act::moveBy(kRiseSeconds, {0, 36})),
             Act::together(
                 {Act::ease(Ease::inOut2, Act::moveTo(kFloatSeconds, localPoint(node("badge")->worldPoint({})))),
                  Act::scaleTo(kFloatSeconds, kEndScale)}),
             Act::fadeOut(kFadeSeconds), Act::removeSelf()}));
        const Vec2 middle{lantern->width() / 2, lantern->height() / 2};
        auto icon = make<Image>(task.taskIcon + ".png");
        icon->setPosition(middle);
        lantern->addChild(icon);
        Ref<Node> score = from.find("score")->clone();  // copied from the next task's lantern
        // The next task's lantern may be refreshing and hide its score, and the copy would then be
        // hidden too.
        score->setVisible(true);
        // Keeps the score's offset from the middle. In a cell 180 wide, a score at x 120 is 30
        // right of the middle and stays so on the lantern, whatever its width.
        score->setPosition(middle + score->position() - Vec2{from.width() / 2, from.height() / 2});
        ByName(score.get()).setText("text_score", "+" + std::to_string(task.score));
        lantern->addChild(score);
        addChild(lantern);
    }

    // Shows steps 2, 3 and 5 of the event's guide. Step 1 is in the hall, 4 and 6 in the screens that follow 3 and 5.
    void guide() {
        // show() calls this after each answer, so a panel that is still open must not get a second
        // one on top.
        if (Node* shown = child("FirstInGuidePanel"); shown) return;
        const std::string key = "familyDzyGuide_" + PD::user.accid;
        auto due = [&key](const char* step) { return isFamilyGuideDue(key + step, true); };
        // Builds what the steps have in common. The handler keeps number as a pointer, which is
        // valid because the callers pass string literals.
        auto step = [&](const char* number, int text, std::function<void()> onEnd = {}) {
            return FamilyGuideStep{.key = key + number,
                                   .text = AM::setLanguage(text),
                                   .voice = std::string("mobilize_") + number,
                                   .ended =
                                       [number, onEnd] {
                                           Machine::trackPage(kGuidePage, GPD::TYPE_CLICK, number);
                                           if (onEnd) onEnd();
                                       },
                                   .wholeKey = true};
        };
        // The end of step 2 calls guide() again, which leads on to step 3 without waiting for the
        // next answer.
        if (due("2"))
            return showFamilyGuide(this, step("2", 10061, [this] { guide(); }),
                                   {.forceGuide = true, .alphaBgNum = 100});
        // Step 3 points at the chest, step 5 at the panel that opens the rank details. The pointer
        // is prepared for either and goes unused when neither is due.
        GuidePara para = pointingAt(node(due("3") ? "baoxiangNode" : "Panel_bei"), true, {0, 60});
        para.alphaBg = true;
        if (due("3")) return showFamilyGuide(this, step("3", 10062), std::move(para));
        // Step 5 waits until step 4 is no longer due. CHECK_FAMILY_ZDY_GUIDE brings the check back
        // here.
        if (!due("4") && due("5")) showFamilyGuide(this, step("5", 10064), std::move(para));
    }

    Ref<Node> cell_;
    // Plain pointers in the order of the tasks. The scroll view holds the cells, so a cell removed
    // from it must leave this list too.
    std::vector<Node*> cells_;
    Vec2 climberTop_;
    int tier_ = 0;
    bool hasShownTotem_ = false;
    std::optional<bool> isChestShining_;
};

Panels::Entry entry("FamilyZdyMainPanel", [](const Json&) { return make<FamilyZdyMainPanel>(); });
}  // namespace
