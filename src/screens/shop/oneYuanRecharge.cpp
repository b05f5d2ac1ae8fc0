// The window of the one-yuan offer. The payment unlocks the paid rewards of several days, the free ones need no
// payment. One button claims all rewards that are due. The days are drawn as the wagons of a train.

#include <algorithm>
#include <cmath>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/shop/Texts.h"

namespace {
constexpr int kPage = 1602901, kClaimedPage = 1602902;
constexpr double kDayWidth = 220, kFadeStart = 10, kFadeEnd = 18, kMaxTapMove = 3, kTapGapSeconds = 0.5,
                 kSnakeScale = 1.25;
constexpr double kCoinDropSeconds = 0.45, kCoinDropDistance = 88, kLockInterval = 0.2;
enum ClickCode { claimTapped = 1, buyTapped, bought };

struct Reward {
    // The server's numbers, compared directly, so the order must stay. It differs from that of the
    // VIP gifts, where 0 means claimable.
    enum Status { locked, claimable, claimed };
    AM::RewardItem item;
    int64_t status;
};
struct Day {
    explicit Day(const Json& day)
        : free{{day["free"]["id"].integer(), day["free"]["num"]}, day["freeStatus"].integer()},
          paid{{day["reward"]["id"].integer(), day["reward"]["num"]}, day["rewardStatus"].integer()} {}
    bool hasUnclaimedReward() const { return free.status == Reward::claimable || paid.status == Reward::claimable; }
    Reward free, paid;
};

void trackClick(ClickCode what) { Machine::trackPage(kPage, GPD::TYPE_CLICK, std::to_string(what)); }

void showHallDot(bool on) {
    if (HallPanel* hall = HallPanel::current()) hall->showDot("btn_oneYuan", on);
}

class OneYuanRecharge : public BaseGame {
public:
    OneYuanRecharge() { setName("oneYuanRecharge"); }

    void onEnter() override {
        load("oneYuanRecharge/oneYuanRecharge.csb");
        AM::keepNoticesAbove(this);
        AM::nodeAction(node("bg"));
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
            AM::showNextPop();
        });
        setVisible("btn_lq/Image_526", false);
        onTap("btn_lq", [this] {
            if (claimable_) claim();
            else TipMg::showTip(LG::oneYuanRecharge::lqTip);
        });
        onTap("btn_cz", [this] { buy(); });
        auto train = node("xbg2");  // reaches the right edge also on wide screens
        const double extraWidth = AM::getGapSize().width;
        // Must come before the list is built in this node and before `scrollToToday` reads its
        // width. Half of the extra width goes into the position: 100 more units move the node by
        // 50, which keeps the left edge in place if the node is anchored at its middle.
        train->setSize({train->width() + extraWidth, train->height()});
        train->setX(train->x() + extraWidth / 2);
        days_.build({.host = node("xbg2"), .sample = node("itembg"), .isVertical = false, .muted = true},
                    [this](ListCell& cell, const Day& day) { showDay(cell, day); });
        days_.list()->table().setBounce(false);
        every(0, [this](double) { fadePassedWagons(); });
        onOutdated([this] { request(); });
        request();
    }

private:
    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("yi_yuan_index", {}, ifValid(this, [this](const Reply& reply) { onLoaded(reply); }));
        });
    }

    void onLoaded(const Reply& reply) {
        if (!reply.ok()) return TipMg::showTip(reply.message());
        const Json& data = reply.data();
        day_ = int(data["day"].integer(1));
        unlocked_ = data["isUnlock"].flag();
        worth_ = data["diamondsValue"].text();
        goods_ = Purchase::of(data["goods"][0]);
        std::vector<Day> days;
        for (const Json& day : data["rewards"]) days.emplace_back(day);
        // Has to be worked out before the next line moves `days` away.
        claimable_ = std::ranges::any_of(days, &Day::hasUnclaimedReward);
        days_.show(std::move(days));
        // This isn't part of `showTrack`, because `unlock` calls that too, and there the coin must
        // remain visible to drop.
        setVisible("coin", !unlocked_);
        showTrack();
    }

    void showTrack() {
        scrollToToday();
        if (!days_.records().empty()) {
            // The paid reward of the first day is the one presented on the left as a snake with
            // its name and quality.
            const int64_t prize = days_.records().front().paid.item.id;
            showSnakeAt(node("leftBg/skin"), prize, kSnakeScale);
            AM::setQuality(node<Image>("skinTag"), node<Image>("tagName"), node<Text>("leftBg/name"), prize);
        }
        setText("Text_5", LG::oneYuanRecharge::worth + worth_ + LG::oneYuanRecharge::diamonds);
        setText("btn_cz/price", goods_.price.text() + LG::oneYuanRecharge::unlocks);
        setVisible("btn_lq/Image_526", claimable_);
        node("btn_lq")->setEnabled(claimable_);
        setVisible("btn_cz", !unlocked_);
    }

    void scrollToToday() {
        const double view = node("xbg2")->width();
        const double totalWidth = kDayWidth * double(days_.records().size()), todayX = kDayWidth * day_ - kDayWidth / 2;
        // Today's wagon is centred where possible. With a view of 800 and 7 days, the train is
        // 1540 long. Day 4 has its middle at 770, so the offset is -(770 - 400) = -370. Day 1
        // would need a negative scroll and gets 0. Day 6, at 1210, has only 330 behind it, so the
        // train is aligned with the right edge at -740. A train shorter than the view gets a
        // positive offset, which also pushes it to the right.
        const bool isNearEnd = totalWidth - todayX <= view / 2;
        days_.list()->table().setOffset({-(isNearEnd ? totalWidth - view : std::max(0.0, todayX - view / 2)), 0});
        days_.alignRight(isNearEnd);
    }

    // Wagons that pass behind the locomotive fade out. Otherwise, they would be cut off in mid-air.
    void fadePassedWagons() {
        const TableView& table = days_.list()->table();
        for (const Ref<TableCell>& wagon : table.cells()) {
            // How far the wagon's left edge has passed that of the view. Up to 10 it is opaque, at
            // 14 the opacity is 255 * 4 / 8 = 127, and from 18 on it is hidden. For wagons further
            // right the value is negative, and the minimum below keeps them at 255.
            const double hiddenWidth = -(table.offset().x + wagon->x());
            wagon->setVisible(hiddenWidth < kFadeEnd);
            wagon->setOpacity(int(255 * std::min(1.0, (kFadeEnd - hiddenWidth) / (kFadeEnd - kFadeStart))));
        }
    }

    void showDay(ListCell& cell, const Day& day) {
        const int number = cell.idx + 1;
        cell.setPicture("wagon", number == day_ ? "oneyuan/wagon-today" : "oneyuan/wagon");
        showReward(cell.node("baseItem"), day.free, number);
        showReward(cell.node("kingItem"), day.paid, number);
    }

    void showReward(CheckedPtr<Node> place, const Reward& reward, int day) {
        const ByName view(place);
        view.setText("titleText", "第" + std::to_string(day) + "天");
        view.setVisible("lock", reward.status == Reward::locked);
        view.setVisible("mask", reward.status == Reward::claimed);
        AM::setItemDataSimple(place, reward.item.id, reward.item.num);
        if (const auto icon = AM::getItemIcon(reward.item.id)) view.setPicture("frame", icon->itemBg);
        // If the player has dragged the train, the touch isn't a tap.
        place->onTouch([this, id = reward.item.id](TouchPhase phase, const Touch&) {
            const double x = days_.list()->table().offset().x;
            // One field serves all rewards: it holds the train's offset when the last touch began,
            // and a shift of up to 3 still counts as a tap.
            if (phase == TouchPhase::began) offsetAtTouch_ = x;
            if (phase != TouchPhase::ended || std::abs(x - offsetAtTouch_) > kMaxTapMove) return;
            AM::playSound(TM::CLICK_BUT);
            if (AM::getButtonState(kTapGapSeconds)) AM::awardDetails(this, id);
        });
    }

    void claim() {
        trackClick(claimTapped);
        // Captures nothing of the window, unlike `onSuccess`, since the dot belongs to the hall.
        auto onGranted = [](const Json&) { showHallDot(false); };
        auto onSuccess = [this] {
            Machine::trackPage(kClaimedPage, GPD::TYPE_SHOW);
            // Disables the button at once through `showTrack`. The days themselves change when the
            // requested reply arrives.
            claimable_ = false;
            showTrack();
            request();
        };
        AM::claimAward(node("btn_lq"), "yi_yuan_reward", {},
                       {.onGranted = onGranted, .onSuccess = onSuccess, .reload = [this] { request(); }});
    }

    void buy() {
        if (goods_.id == 0) return request();  // the offer hasn't been loaded
        trackClick(buyTapped);
        // `screen` may be null. The hall's dot is lit in any case, because the payment has made
        // rewards claimable.
        auto onPaid = [](OneYuanRecharge* screen) {
            showHallDot(true);
            if (screen) screen->unlock();
        };
        PMG::buy(this, goods_, onPaid, {.onUncertain = [this] { request(); }});
    }

    void unlock() {
        trackClick(bought);
        TipMg::showTip(LG::buySuccess);
        // Taken for granted without asking the server, so that the claim button can be used during
        // the animation.
        claimable_ = unlocked_ = true;
        showTrack();
        node("coin")->run(
            Act::sequence({Act::ease(Ease::in2, Act::moveBy(kCoinDropSeconds, {0, -kCoinDropDistance})), Act::hide()}));
        // Opens the locks of the days up to today one after another, once the coin has dropped. On
        // day 3, they open after 0.45, 0.65 and 0.85 seconds. `day` is an index from 0 here,
        // whereas `day_` counts from 1.
        for (int day = 0; day < day_; ++day)
            after(kCoinDropSeconds + day * kLockInterval, [this, day] { openLock(size_t(day)); });
    }
    void openLock(size_t day) {
        if (day >= days_.records().size()) return;
        Reward& paid = days_.records()[day].paid;
        // A reload may have replaced the records since the timer was set. A reward that is
        // claimable or claimed by now must not be set back.
        if (paid.status != Reward::locked) return;
        paid.status = Reward::claimable;
        days_.refresh();
    }

    ListOf<Day> days_;
    int day_ = 1;
    bool claimable_ = false, unlocked_ = false;
    std::string worth_;
    // Its id is 0 until the first good reply, which `buy` uses as the sign that it has to load the
    // offer first.
    Purchase goods_;
    double offsetAtTouch_ = 0;
};

Panels::Entry entry("oneYuanRecharge", [](const Json&) { return make<OneYuanRecharge>(); });
}  // namespace
