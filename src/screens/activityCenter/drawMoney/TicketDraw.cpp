// The ticket draws of the activity centre: one for playing endless matches, one for following other players. Each has a
// wheel with eight prizes, a task that brings more draws, and a button that exchanges tickets for diamonds or money.
// The server decides which.

#include <algorithm>
#include <memory>

#include "engine/text/RichText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/Hall.h"
#include "src/features/payment/Withdraw.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/RulesPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/drawMoney/Texts.h"

namespace {
constexpr int kSlots = 8, kTurns = 10;
// Distances are in layout units and times in seconds; kSlotRadius runs from the wheel's centre to
// the centre of a slot.
constexpr double kSlotRadius = 133, kSpinSeconds = 5, kReturnCheckSeconds = 0.3, kPrizeIconScale = 0.62,
                 kCostIconScale = 0.35, kSmallIconScale = 0.55;
constexpr int64_t kMinDrawMillis = 8000;  // until the next draw can begin, if the wheel is still turning
constexpr size_t kYearLength = 5;         // of "2026-"
constexpr double kNewsSize = 24, kNewsStartX = 330, kNewsSpeed = 100;
constexpr Color kDone{160, 152, 160}, kOpen{13, 189, 21};
// These numbers are sent to the tracking, so they must keep their values: refused is 2, drawn 101,
// claimTapped 201.
enum ClickCode { consented = 1, refused, drawTapped = 100, drawn, goTapped = 200, claimTapped, exchangeTapped = 300 };

// One task row from the server. A default Task has exists == false, which is how the page marks
// that there is no task; taps on the task's buttons then do nothing.
struct Task {
    enum Type { playGame = 1, follow };
    // The order matters, because the server's number is stored as it comes: 0 is open, 1
    // claimable, 2 claimed.
    enum Status { open, claimable, claimed };
    Task() = default;
    explicit Task(const Json& row)
        : exists(row.isSet()),
          type(int(row["type"].integer())),
          status(int(row["status"].integer())),
          timesLeft(row["taskCompletionsLeft"].integer()),
          id(row["missionId"]),
          title(row["title"].text()) {
        const Json& rewards = row["rewards"];
        // The last entry is the one shown: of three rewards, the one at index 2. An empty list
        // leaves the reward unset.
        if (rewards.size() > 0) reward = rewards[int(rewards.size()) - 1];
    }
    bool exists = false;
    int type = 0, status = open;
    int64_t timesLeft = 0;
    Json id, reward;
    std::string title;
};

// A draw passes through four members. drawRequested_ is true from the tap to the reply; drawnAt_
// blocks further taps while the wheel turns; onWheelStopped_ and showAward_ hold what remains to
// be shown. The reward is credited when the reply comes, before the wheel turns, so leaving the
// page or starting the next draw early affects only how the prize is shown.
class TicketDraw : public ActPage {
public:
    using ActPage::ActPage;

    // If the player leaves while the wheel is turning, the prize is already credited but not yet
    // shown. The pending display is handed to the hall and taken out of the member.
    void onExit() override { AM::showOverHall(std::exchange(showAward_, {})); }
    void onEnter() override {
        load("drawMoney/playGameAndAttentionTo.csb");
        const Size gap = AM::getGapSize();
        AM::fitBg(node("dusk"));
        for (const char* side : {"right", "column"}) node(side)->setX(gap.width);
        node("audience")->setY(node("audience")->y() - gap.height);
        // A first layout, so that the wheel looks right before the reply. showPrizes() moves the
        // slots again by the server's indexes.
        for (int i = 0; i < kSlots; ++i) slot(i)->setPosition(slotPosition(i));
        onTap("btn_draw", [this] { drawLot(); });
        onTap("btn_go", [this] { goToTask(); });
        onTap("btn_claim", [this] {
            if (!task_.exists) return;
            trackClick(claimTapped);
            // The id is read at the tap and not when the button is set up, since each reply
            // replaces task_.
            claim(node("btn_claim"), "jlottery_receiveTaskRewards", {{"missionId", task_.id}},
                  {.reload = [this] { request(); }});
        });
        for (const char* button : {"btn_withdraw", "btn_exchange"}) onTap(button, [this] { startExchange(); });
        onTap("btn_rule", [this] { showRulesOf(task_.type == Task::playGame); });
        listen(TM::UPDATE_PLAYGAME_ATTENTION, [this] { requestAll(); });
        requestAll();
    }
    bool isBlank() override { return !loaded_; }
    void reload() override { requestAll(); }

private:
    // Indexes count from 0 but the nodes from 1: index 0 is "slot_1", index 7 is "slot_8".
    CheckedPtr<Node> slot(int index) { return node("slot_" + std::to_string(index + 1)); }
    // The position of a slot on the wheel. The wheel turns clockwise, so the slots are in counterclockwise order.
    Vec2 slotPosition(int64_t index) {
        // Neighbouring slots are 45 degrees apart. Index 0 lies at the top, and index 2 gives 90
        // degrees and the offset {-133, 0}, to the left of the centre. The remainder puts index 8
        // in the same place as index 0.
        const double angle = double(index % kSlots) * 2 * std::numbers::pi / kSlots;
        return Vec2{node("wheel")->width() / 2, node("wheel")->height() / 2} +
               Vec2{-std::sin(angle), std::cos(angle)} * kSlotRadius;
    }

    bool isCash() const { return info_["withdrawType"].integer() == 1; }
    // Each of the two draws has two numbers in GPD, one for diamonds and one for money.
    void trackClick(int clickCode) const {
        // Without a task the type is 0, which counts as the draw for following players.
        const bool isPlayDraw = task_.type == Task::playGame;
        const int cashPage = isPlayDraw ? 1617001 : 1618001, diamondPage = isPlayDraw ? 1619001 : 1620001;
        Machine::trackPage(isCash() ? cashPage : diamondPage, GPD::TYPE_CLICK, std::to_string(clickCode));
    }

    // --- The server's data

    void requestAll() {
        // The winners are requested separately, so that request() can refresh the tickets and the
        // task without starting the line of news again.
        request();
        requestData("jlottery_carousel", {}, [this](const Json& data) { showNews(data["history"]); });
    }
    void request() {
        requestData("jlottery", {}, [this](const Json& data) { show(data); });
    }

    // info_ and task_ must be stored before the rest is drawn: isCash() reads the first, and the
    // titles and steps depend on the type in the second.
    void show(const Json& data) {
        info_ = data["ticketInfo"];
        loaded_ = true;
        showDates();
        showPrizes(data["turntableRewards"]);
        // Only the first task is used, even if the server sends several.
        if (data["tasks"].size() > 0) {
            task_ = Task(data["tasks"][0]);
            showTask();
            showDot(task_.status == Task::claimable);
        } else {
            task_ = {};
        }
        // A free draw takes the place of the price, so exactly one of the two nodes is visible.
        const bool free = data["freeRaffleTimes"].integer() > 0;
        setVisible("free", free);
        setVisible("cost", !free);
        setText("cost_num", "x" + data["turntableNum"].text("0"));
        setText("left_num", data["remainRaffleTimes"].text("0"));
        if (auto icon = AM::getItemIcon(data["turntableItem"].integer())) {
            AM::showItemIcon(node<Image>("cost_icon"), *icon, kCostIconScale);
            AM::showItemIcon(node<Image>("left_icon"), *icon, kSmallIconScale);
        }
        showExchange();
        const bool isPlayDraw = task_.type == Task::playGame;
        setVisible("title_play", isPlayDraw);
        setVisible("title_follow", !isPlayDraw);
        setVisible("step_play", isPlayDraw);
        setVisible("step_follow", !isPlayDraw);
        setText("step_1", isPlayDraw ? "玩无尽模式" : "关注新朋友");
    }

    // Shows the dates of the activity without the year.
    void showDates() {
        const Activity* activity = PD::getActivityData2(activityId());
        if (!activity) return;
        // "2026-02-10" has a dash at position 4 and becomes "02-10". A date that is too short or
        // has another form stays whole.
        auto withoutYear = [](const std::string& date) {
            return date.size() > kYearLength && date[kYearLength - 1] == '-' ? date.substr(kYearLength) : date;
        };
        setText("time", withoutYear(activity->startTime) + "-" + withoutYear(activity->endTime));
    }

    void showPrizes(const Json& rewards) {
        std::vector<Json> prizes;
        for (const Json& prize : rewards) prizes.push_back(prize);
        // Sorted so that the nodes are given out in the order of the prizes' indexes; prizes with
        // equal indexes keep the server's order.
        std::ranges::stable_sort(prizes, {}, [](const Json& prize) { return prize["index"].integer(); });
        // Prizes beyond the eighth are ignored, and with fewer than eight the remaining slots are
        // left as they were.
        for (int i = 0; i < std::min(kSlots, int(prizes.size())); ++i) {
            const Json& prize = prizes[size_t(i)];
            auto place = slot(i);
            place->setPosition(slotPosition(prize["index"].integer()));
            // The tag keeps the server's index unchanged, and highlightSlot() looks for it. With
            // indexes from 1 to 8, the last prize stands at the top like index 0 but has the tag
            // 8, so the number of a node can't be used to find the winner.
            place->setTag(int(prize["index"].integer()));
            const ByName cell(place);
            const int64_t id = prize["id"].integer();
            cell.setVisible("icon", id > 0);
            if (auto icon = AM::getItemIcon(id)) AM::showItemIcon(cell.node<Image>("icon"), *icon, kPrizeIconScale);
            cell.setText("num", "x" + prize["num"].text("0"));
            cell.onTap("touch", [this, id] { AM::awardDetails(popups(), id); });
        }
    }

    void showTask() {
        setText("task_name", task_.title);
        setText("task_left", task_.timesLeft > 0
                                 ? AM::formatText(LG::playGameAndAttentionToPlane::stillToDo, {task_.timesLeft})
                                 : LG::playGameAndAttentionToPlane::doneToday);
        node<Text>("task_left")->setColor(task_.timesLeft > 0 ? kOpen : kDone);
        const int64_t id = task_.reward["id"].integer();
        if (auto icon = AM::getItemIcon(id)) AM::showItemIcon(node<Image>("reward_icon"), *icon, kPrizeIconScale);
        setText("reward_num", "x" + task_.reward["num"].text("0"));
        onTap("reward_icon", [this, id] { AM::awardDetails(popups(), id); });
        // The three nodes depend on one status, so at most one of them is visible.
        setVisible("btn_go", task_.status == Task::open);
        setVisible("btn_claim", task_.status == Task::claimable);
        setVisible("finished", task_.status == Task::claimed);
    }

    // Shows what tickets can be exchanged for: diamonds, money or, in some rounds, nothing.
    void showExchange() {
        const double required = info_["withdrawRequired"].number();
        // Exactly one of these three is visible: a required amount of 0 or less shows "none", and
        // otherwise isCash() picks the button.
        setVisible("btn_withdraw", required > 0 && isCash());
        setVisible("btn_exchange", required > 0 && !isCash());
        setVisible("none", required <= 0);
        setText("none", isCash() ? LG::playGameAndAttentionToPlane::drawNilMoneyTips
                                 : LG::playGameAndAttentionToPlane::drawNilTips);
        if (required <= 0) setVisible("task_left", false);
        setText("schedule", Json(required).text() + LG::drawMoney::yuan);
        setText("step_3", isCash() ? "奖票提现" : "奖票换钻石");
        setVisible("diamond", !isCash());
        setVisible("money", isCash());
    }

    // --- The draw

    // Another draw can begin as soon as the wheel has stopped, or after kMinDrawMillis. In the second case, the prize
    // of the last draw is shown at once.
    void drawLot() {
        // If a draw began at 100000 and the wheel is still turning, the next tap counts from
        // 108000 on. A stopped wheel or a failed request sets drawnAt_ to 0, which makes this test
        // pass at once.
        if (!loaded_ || drawRequested_ || PD::getServerTime() < drawnAt_ + kMinDrawMillis) return;
        // Must run before drawnAt_ is set, because the callback resets it to 0. The member is
        // emptied before the call, so the wheel's own stop can't show the same result again.
        if (onWheelStopped_) std::exchange(onWheelStopped_, {})();
        drawnAt_ = PD::getServerTime();
        drawRequested_ = true;
        trackClick(drawTapped);
        // Puts out the light of the last prize: with indexes from 0 up, -1 matches none.
        highlightSlot(-1);
        // Shared by the two callbacks: `apply` credits the reward and stores the function that
        // shows it, and `show` passes that function on to the wheel. `apply` doesn't capture the
        // page, so crediting doesn't depend on it.
        auto showAward = std::make_shared<std::function<bool()>>();
        auto apply = [showAward](const Reply& reply) {
            if (reply.ok()) *showAward = AM::creditCommonAward(reply.data());
        };
        auto show = [this, showAward](const Reply& reply) {
            drawRequested_ = false;
            if (!checkReply(reply)) {
                // A failed draw turns no wheel, so the waiting time is lifted and the player can
                // try again immediately.
                drawnAt_ = 0;
                if (reply.unanswered()) request();  // the server may still have taken the ticket
                return;
            }
            trackClick(drawn);
            spin(int(reply.data()["index"].integer()), *showAward);
        };
        Machine::claim(node("btn_draw"), "jlottery_raffle", {{"actId", activityId()}}, {.apply = apply, .show = show});
    }

    void spin(int index, const std::function<bool()>& showAward) {
        auto wheel = node("wheel");
        showAward_ = showAward;
        // Runs once for each draw, either when the wheel stops or from drawLot() when the next
        // draw begins first. In the second case the wheel is still moving, hence stopActions().
        onWheelStopped_ = [this, wheel, index] {
            wheel->stopActions();
            drawnAt_ = 0;
            highlightSlot(index);
            // Emptied before the call, so that onExit() doesn't show the same prize again over the
            // hall.
            std::exchange(showAward_, {})();
            // Loads everything again, since the draw has changed the tickets left and perhaps the
            // winners.
            requestAll();
        };
        // The wheel turns clockwise while the slots are numbered counterclockwise, so the target
        // is the mirrored place: index 3 becomes 5. The outer remainder keeps index 0, or 8, at 0
        // instead of 8.
        turnWheel(wheel, {.prize = (kSlots - index % kSlots) % kSlots,
                          .prizes = kSlots,
                          .turns = kTurns,
                          .seconds = kSpinSeconds,
                          .ease = Ease::inOutExponential,
                          .keepsPrizesUpright = true,
                          .stopped = [this] {
                              // Empty if the next draw has already shown this result.
                              if (onWheelStopped_) std::exchange(onWheelStopped_, {})();
                          }});
    }

    void highlightSlot(int index) {
        for (int i = 0; i < kSlots; ++i) ByName(slot(i)).setVisible("lit", slot(i)->tag() == index);
    }

    // --- The winners: one line after the other, repeated without end

    void showNews(const Json& lines) {
        // An empty list leaves the line that is already running untouched.
        if (lines.size() == 0) return;
        news_ = lines;
        setVisible("news", true);
        showLine(0);
    }
    // Each line starts the next one when it has left the bar. The index keeps growing, and the
    // remainder wraps it: with three lines, index 3 shows the first again. The bar is cleared
    // first, so a new list replaces the running line.
    void showLine(int index) {
        auto bar = node("line");
        bar->removeChildren();
        auto line = AM::addRichText(bar, {.anchor = {0, 0.5}});
        line->push({.text = news_[index % int(news_.size())]["content"].text(), .size = kNewsSize});
        line->setPosition({kNewsStartX, bar->height() / 2});
        const double distance = kNewsStartX + line->width();
        line->run(Act::sequence(
            {Act::moveBy(distance / kNewsSpeed, {-distance, 0}), Act::call([this, index] { showLine(index + 1); })}));
    }

    // --- Buttons

    void goToTask() {
        if (!task_.exists) return;
        trackClick(goTapped);
        if (!MainScene::panel(MainScene::hall)) return;
        if (task_.type == Task::playGame) return Hall::enterEndlessGame();
        // The player may have done the task in the list of friends: loads it again when that closes.
        cancel(returnCheckTimer_);
        returnCheckTimer_ =
            every(kReturnCheckSeconds, [this, friends = Weak<Node>(Panels::open("FriendsPanel"))](double) {
                // The weak reference stops being valid when the list of friends closes. Then the
                // timer ends itself and the task is loaded once.
                if (::isValid(friends)) return;
                cancel(returnCheckTimer_);
                request();
            });
    }

    // Before tickets are exchanged for money, the player must agree to the privacy notice.
    void startExchange() {
        if (!loaded_) return;
        // The answer is kept on the device for each account and holds for both draws, since the
        // key doesn't name the kind.
        const std::string key = "playGameAndAttentionToPlane_Privacy_" + PD::user.accid;
        // Diamonds need no consent. For money, a missing answer and a refusal both read as 0, so
        // the question comes back at the next tap; after consent it is skipped.
        if (!isCash() || Json(AM::getLocalData(key, 0)).integer() >= 1) return openExchange();
        const bool isPlayDraw = task_.type == Task::playGame;
        // Captures values and not the page, so a refusal can be saved even after the page has
        // closed. Consent also opens the exchange, which needs the page, hence ifValid there.
        auto saveAnswer = [key, isPlayDraw](bool agrees) {
            AM::saveLocalData(key, int(agrees));
            Machine::trackPage(isPlayDraw ? 1617002 : 1618002, GPD::TYPE_CLICK,
                               std::to_string(agrees ? consented : refused));
        };
        DialogMg::showDialog(isPlayDraw ? LG::playGameAndAttentionToPlane::wujin_yinsixieyi
                                        : LG::playGameAndAttentionToPlane::yaoqing_yinsixieyi,
                             {.showType = DialogMg::longText,
                              .func = ifValid(this,
                                              [this, saveAnswer] {
                                                  saveAnswer(true);
                                                  openExchange();
                                              }),
                              .func2 = [saveAnswer] { saveAnswer(false); },
                              .title = LG::playGameAndAttentionToPlane::privacy,
                              .size = {580, 420}});
    }
    void openExchange() {
        trackClick(exchangeTapped);
        // The window opens only after the server has sent the amounts, and not at all if the page
        // has closed by then. Its "type" is 1 for money and 0 for diamonds.
        AM::reqWithdrawGears(
            activityId(), ifValid(this, [this](const Json& data) {
                Panels::open(
                    "MoneyExchangeDiamond",
                    {{"type", int(isCash())}, {"actId", activityId()}, {"data", data}, {"taskType", task_.type}},
                    popups());
            }));
    }

    void showRulesOf(bool isPlayDraw) {
        std::string text;
        for (const char* rule :
             isPlayDraw ? LG::playGameAndAttentionToPlane::rules : LG::playGameAndAttentionToPlane::rulesT)
            text += std::string(rule) + "\n";
        // Only the rules for following players end with the service notice.
        showRules(popups(), "活动规则", isPlayDraw ? text : text + PD::serviceNotice);
    }

    // Before the first reply info_ is empty, so isCash() is false; the buttons for drawing and
    // exchanging wait for loaded_.
    Json info_, news_;
    Task task_;
    bool loaded_ = false, drawRequested_ = false;
    int returnCheckTimer_ = 0;              // runs while the list of friends is open
    int64_t drawnAt_ = 0;                   // server time at which the running draw began, or 0
    std::function<bool()> showAward_;       // shows the reward of the running draw
    std::function<void()> onWheelStopped_;  // shows the result of the running draw; empty if no wheel is turning
};

Panels::Entry entry("playGameAndAttentionToPlane", [](const Json& para) { return make<TicketDraw>(para); });
}  // namespace
