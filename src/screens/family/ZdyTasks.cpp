/*
 * Shows one task of the families' event, lets the player accept, abandon, open or refresh it, and
 * sells extra chances to accept for diamonds. The detail screen sends requests and waits for
 * events: an accepted or changed task is drawn again by showById, while a refreshed, abandoned or
 * finished one closes the screen. Prices, limits and tasks are read from
 * FamilyModel.zdyActivityInfo before a request goes out. A separate tip announces a finished task,
 * and the ZdyTasks functions offer the lantern picture, the acceptor's view and the purchase to
 * other screens.
 */
#include "src/screens/family/ZdyTasks.h"

#include "engine/input/Touch.h"
#include "engine/text/RichText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/family/FamilyModel.h"
#include "src/features/family/FamilyService.h"
#include "src/features/modes/Routing.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/popups/UseDiamondDialog.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/PerNode.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
using namespace FamilyService;
using FM::FamilyModel;
constexpr int kPage = 1630018, kAcceptPage = 1630023, kRefreshPage = 1630024, kTipPage = 1630025;
constexpr const char* kEventOverText = "活动已结束";
constexpr const char* kDiamondIcon = "<img src='hall/money_2.png'/>";
constexpr int kQualities = 5;
constexpr Color kTextColor{42, 50, 87};
constexpr double kAcceptBesideX = 470, kAcceptAloneX = 350, kTapGapSeconds = 0.5;

// `taskId`: the task that the player wanted to accept, for the analytics; "": none.
void buyExtraTaskFor(const std::string& taskId) {
    const auto& info = FamilyModel.zdyActivityInfo.data;
    // Without event data the price is empty, just as when no further chance is for sale, so both
    // cases get the same tip below.
    const DiamondPrice price = info ? info->acceptCost : DiamondPrice{};
    if (!price) return TipMg::showTip("次数已用尽");
    // A price equal to the player's diamonds passes: with 50 diamonds a price of 50 goes on to the
    // dialog, and 51 stops here.
    if (double(*price) > PD::user.diamond) return TipMg::showTip(LG::diamondbuzu);
    // Paying asks for one more chance but does not accept the task. The player has to tap
    // Btn_accept again afterwards. The id is captured by copy because the dialog calls this later.
    auto pay = [taskId] {
        c2sFamilyIncrTaskAcceptTimes();
        if (!taskId.empty()) Machine::trackPage(kPage, GPD::TYPE_CLICK, "2000_" + taskId);
    };
    const std::string markup =
        AM::formatText("您确定消耗<font color='#FF9A9A' size='36'>%d</font>%s购买一次接取任务的机会吗?",
                       {*price, kDiamondIcon}) +
        "\n\n当日购买的次数将累计到活动结束";
    UseDiamond::ask("UseDiamondDialog_today_Select_accept", markup, pay, double(*price),
                    [taskId](const std::string& action) {
                        if (!taskId.empty())
                            Machine::trackPage(kAcceptPage, action, action == GPD::TYPE_SHOW ? "1" : "");
                    });
}

class FamilyZdyTaskDetail : public BaseGame {
public:
    explicit FamilyZdyTaskDetail(Json uniqueId) : uniqueId_(std::move(uniqueId)) {}
    void onEnter() override {
        load("family/zdy/familyZdyTaskDetail.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
        // When the task is accepted, other buttons appear in the same place. `kTapGapSeconds` also blocks a second
        // finger.
        onTap(
            "Btn_accept",
            [this] {
                // accept may open the diamond purchase, so the block is set before it runs.
                Input::blockCostlyClicks();
                accept();
            },
            kTapGapSeconds);
        onTap(
            "Btn_abandon",
            [this] {
                trackClick("3000_");
                c2sFamilyTaskAbandon(uniqueId_);
            },
            kTapGapSeconds);
        onTap(
            "Btn_goto",
            [this] {
                Input::blockCostlyClicks();  // the next screen may have a price in the same place
                trackClick("4000_");
                AM::jumpPanel(task_.linkAddress, parent());
            },
            kTapGapSeconds);
        onTap("Btn_refresh", [this] { refresh(); });
        closeAfterEvent(FM::ZDY_ON_TASK_REFRESH, "刷新成功");
        closeAfterEvent(FM::ZDY_ON_TASK_ABANDON, "放弃成功");
        closeAfterEvent(FM::ZDY_TASK_FINISHED_PUSH, "");
        listen(FM::ZDY_ON_TASK_ACCEPT_ADD_OK, [] { TipMg::showTip(LG::buySuccess); });
        for (const std::string& event : {FM::ZDY_ON_TASK_ACCEPT, FM::ZDY_TASK_CHANGED_PUSH})
            listen(event, [this](const Event& changed) { showById(changed.value); });
        showById(uniqueId_);
        // The state is read from task_, so showById has to run first. It is "1" if nobody has
        // accepted the task, "2" if the player has, and "3" if someone else has.
        const char* state = "1";
        if (task_.acceptor) state = task_.isAcceptedByPlayer() ? "2" : "3";
        Machine::trackPage(kPage, GPD::TYPE_SHOW, state);
    }

private:
    void closeAfterEvent(const std::string& event, const char* tip) {
        listen(event, [this, tip] {
            if (*tip) TipMg::showTip(tip);
            close();
        });
    }

    void trackClick(const char* codePrefix) const {
        Machine::trackPage(kPage, GPD::TYPE_CLICK, codePrefix + std::to_string(task_.taskId));
    }

    void showById(const Json& uniqueId) {
        const FamilyZdyTaskVO* found = FamilyModel.zdyActivityInfo.getTaskByIndex(uniqueId);
        // An id that the model doesn't know leaves the screen and the current task as they were.
        if (!found) return;
        // The id and the copied task change together, because the buttons send uniqueId_ but
        // decide by task_. The copy also spares later taps from relying on the pointer into the
        // model.
        uniqueId_ = uniqueId;
        task_ = *found;
        // These come from different fields, so both can be false: a task without an acceptor whose
        // status is not NOT_RECV shows neither Btn_accept nor Btn_abandon.
        const bool isAccepted = task_.acceptor.has_value(), canAccept = task_.status == FM::Zdy_Task_Status::NOT_RECV;
        setText("text_score", "+" + std::to_string(task_.score));
        setPicture("IconBg", ZdyTasks::lantern(task_));
        setPicture("taskIcon", task_.taskIcon + ".png");
        setText("title", task_.isExclusive() ? "专属任务" : "公共任务");
        setVisible("Node_recv", isAccepted);
        setVisible("text_dress", !isAccepted);
        setText("text_dress", AM::formatText("装扮等级要求：%d", {task_.clothingGrade}));
        if (isAccepted) {
            ZdyTasks::showAcceptor(ByName(node("Node_recv")), task_);
            setText("progValue", std::to_string(task_.current) + "/" + std::to_string(task_.target));
            // The countdown ends at the acceptance time plus the time allowed, in seconds. An
            // acceptTime of 5000000 becomes 5000, and with a taskTime of 3600 the end is 8600.
            // Reaching it closes the screen.
            startCountDown(node<Text>("finishCD"), task_.taskTime + task_.acceptor->acceptTime / 1000,
                           {.callback = [this] { close(); }, .formatType = 2});
        }
        const auto& info = FamilyModel.zdyActivityInfo.data;
        // An exclusive task can be refreshed whenever it can be accepted; a public one also needs
        // pubRefreshEnabled.
        const bool canRefresh = canAccept && (task_.isExclusive() || (info && info->pubRefreshEnabled));
        // Hiding the whole group covers tasks that someone else has accepted, which is why
        // Btn_abandon and Btn_goto need to test only isAccepted.
        setVisible("Node_btns", !isAccepted || task_.isAcceptedByPlayer());
        setVisible("Btn_refresh", canRefresh);
        setVisible("Btn_abandon", isAccepted);
        setVisible("Btn_accept", canAccept);
        setVisible("Btn_goto", isAccepted);
        // Btn_accept makes room for Btn_refresh at 470 and moves to 350 when it stands alone.
        node("Btn_accept")->setX(canRefresh || isAccepted ? kAcceptBesideX : kAcceptAloneX);
        auto description = node("Text_desc");
        // showById runs again after each change, so without this the new description would be
        // drawn over the old one.
        description->removeChildren();
        const std::string timeLimit = AM::formatText("\n需在<font color='#FF9A9A' size='22'>%s</font>内完成",
                                                     {AM::fmTime3(double(task_.taskTime))});
        // Only the description is escaped, so that its characters can't act as markup. The time
        // limit is joined on afterwards because its font tag must still work.
        AM::addRichTextWithXml(description, RichText::escaped(task_.desc) + timeLimit,
                               {.size = 24, .color = kTextColor, .face = "font/TTDaYuanJ.ttf"}, {}, {.width = 480});
    }

    void accept() {
        const FamilyZdyActivityInfoVO& event = FamilyModel.zdyActivityInfo;
        // This comes before the count, so a player with a running task is not offered a purchase
        // that they couldn't use yet.
        if (event.alreadyRecv()) return TipMg::showTip("已有进行中的任务");
        // With acceptTotalTimes 3, a player whose acceptTimes is 2 may accept, and one at 3 is led
        // to the purchase. Missing event data takes the same path and ends there with a tip.
        if (!event.data || event.data->acceptTotalTimes <= event.data->acceptTimes)
            return buyExtraTaskFor(std::to_string(task_.taskId));
        c2sFamilyTaskAccepted(uniqueId_);
        trackClick("1000_");
    }

    void refresh() {
        const auto& info = FamilyModel.zdyActivityInfo.data;
        if (!info) return;
        const FamilyZdyInfo::Refreshes& refreshes = info->refreshesOf(task_);
        // Free refreshes are used up first. Only when none is left do the price and then the
        // player's diamonds matter.
        if (refreshes.left() > 0) return confirmFreeRefresh(refreshes);
        if (!refreshes.cost) return TipMg::showTip("刷新次数已用尽");
        if (double(*refreshes.cost) > PD::user.diamond) return TipMg::showTip(LG::diamondbuzu);
        const std::string markup =
            AM::formatText("您确定消耗<font color='#FF9A9A' size='36'>%d</font>%s购买一次刷新机会吗?",
                           {*refreshes.cost, kDiamondIcon}) +
            "\n\n当日购买的次数仅能在当日使用";
        const std::string kind = std::to_string(task_.type);
        // The callback holds its own copy of the id, so the answer applies to the task that the
        // player was asked about, even if the screen has closed or shows another one by then.
        UseDiamond::ask(
            "UseDiamondDialog_today_Select_refresh", markup, [id = uniqueId_] { c2sFamilyTaskRefresh(id); },
            double(*refreshes.cost),
            [kind](const std::string& action) {
                Machine::trackPage(kRefreshPage, action, action == GPD::TYPE_SHOW ? "" : kind);
            });
    }

    void confirmFreeRefresh(const FamilyZdyInfo::Refreshes& refreshes) {
        constexpr double kMinute = 60;
        // refreshCd is divided as a double, so 90 seconds appear as 1.5 minutes and not as 1.
        std::string markup = AM::formatText(
            "更新该%s<font color='#FF9A9A' size='36'>%s</font>分钟后将更新新任务",
            {task_.isExclusive() ? "专属任务" : "公共任务", Json(double(task_.refreshCd) / kMinute).text()});
        if (const std::string ratio = task_.getScoreRatioStr(); task_.isExclusive() && !ratio.empty())
            markup +=
                AM::formatText("(有机会刷出<font color='#FF9A9A' size='36'>%s</font>积分奖励的专属任务)", {ratio});
        markup += AM::formatText("\n\n剩余免费刷新次数：%d/%d", {refreshes.left(), refreshes.total});
        DialogMg::showDialog(markup, {.showType = DialogMg::custom,
                                      .func = [id = uniqueId_] { c2sFamilyTaskRefresh(id); },
                                      .cofirmText = "更新",
                                      .cancelText = "取消"});
    }

    Json uniqueId_;
    FamilyZdyTaskVO task_;
};

// Tells the player that a task is finished.
class FamilyZdyTaskFinishedTips : public BaseGame {
public:
    explicit FamilyZdyTaskFinishedTips(Json task) : task_(std::move(task)) {}
    bool survivesStateChange() const override { return true; }
    void onEnter() override {
        load("family/zdy/familyZdyTaskFinishedTips.csb");
        setText("Text_name", task_["desc"].text());
        const bool isExclusive = task_["type"].integer() == FM::Zdy_Task_Type::EXCLUSIVE;
        Machine::trackPage(kTipPage, GPD::TYPE_SHOW, (isExclusive ? "1000" : "2000") + task_["taskId"].text());
        auto plate = node("Image_1");
        // The plate starts invisible, then fades in while it moves by 100 in 0.2 seconds, stays
        // for 2 and fades out in 0.5. The removal is the last step, so the tip is gone after about
        // 2.7 seconds.
        plate->setOpacity(0);
        plate->run(Act::sequence({Act::together({Act::fadeIn(0.2), Act::moveBy(0.2, {0, 100})}), Act::wait(2),
                                  Act::fadeOut(0.5), Act::call([this] { remove(); })}));
    }

private:
    Json task_;
};

// The detail screen takes only uniqueId from its parameters and looks up the rest. The tip below
// receives the whole task as Json, so it needs no lookup in the model.
Panels::Entry detail("FamilyZdyTaskDetail",
                     [](const Json& para) { return make<FamilyZdyTaskDetail>(para["uniqueId"]); });
Panels::Entry finished("FamilyZdyTaskFinishedTips",
                       [](const Json& task) { return make<FamilyZdyTaskFinishedTips>(task); });
}  // namespace

std::string ZdyTasks::lantern(const FamilyZdyTaskVO& task) {
    // Qualities outside 1 to 5 use the nearest picture: 0 gives lantern-1 and 9 gives lantern-5.
    return "familyevent/lantern-" + std::to_string(std::clamp(task.taskQuality, 1, kQualities));
}

void ZdyTasks::showAcceptor(const ByName& view, const FamilyZdyTaskVO& task) {
    if (!task.acceptor) return;
    // accids of the players whose heads the nodes show, so that an update doesn't load the same head again
    static PerNode<std::string> shown;
    auto head = view.node("head");
    // shownAccid refers to the entry stored for this head node, so the assignment below is what
    // makes the next call with the same player skip the loading.
    if (std::string& shownAccid = shown.of(head); shownAccid != task.acceptor->accid) {
        shownAccid = task.acceptor->accid;
        AM::PlayerCard card;
        card.headUrl = task.acceptor->portrait;
        card.picFrameId = task.acceptor->avatarFrame;
        AM::showHead(head, card);
    }
    // The bar is set on every call, since progress changes while the acceptor stays the same.
    view.node<Bar>("progBar")->setPercent(task.percent());
}

void ZdyTasks::buyExtraTask() {
    // An event that is over is reported before any price is looked at.
    if (FamilyModel.zdyActivityInfo.isOver()) return TipMg::showTip(kEventOverText);
    buyExtraTaskFor("");
}
