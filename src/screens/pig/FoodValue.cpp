// The farm's pop-ups for food value and other awards.

#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
// Shows the farm's awards and runs the exchange that doubles food value for an ad. One panel only
// returns the player's choice, one claims free food value and applies the reply, and one shows an
// award that is already credited. offerDoubleFoodValue joins the first panel to an ad and a
// request: taking the reward once credits it directly, while doubling it leads through the ad and
// the server's reply to a credit or to a reload of the farm.
constexpr int kFreePage = 1520009;
constexpr int kAdWatchedCode = 21, kAdSkippedCode = 22;  // analytics codes for the double reward
constexpr double kGuideDelay = 0.3, kTextMargin = 30;
constexpr const char* kButtonEffect = "spine/pig/heceng_anniu";

// Asks whether the player takes a reward as it is, or doubles it for an ad. The caller credits it.
class PigGetFoodValuePanel : public PigPopup {
public:
    using RewardChoice = PigPopups::RewardChoice;
    PigGetFoodValuePanel(int64_t amount, std::function<void(RewardChoice)> onChosen, int page)
        : amount_(amount), onChosen_(std::move(onChosen)), page_(page) {}

    void onEnter() override {
        build("pig/pigGetFoodMoney.csb", page_);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_double"), kButtonEffect);
        updateAdMark("btn_double/icon");
        setText("count", "+" + std::to_string(amount_));
        // Nothing has been credited yet, so closing must count as taking the reward once.
        // Otherwise the player would lose it.
        onCloseClick([this] { choose(RewardChoice::once); });
        onTrackedClick("btn_get", 1, [this] { choose(RewardChoice::once); });
        onTrackedClick("btn_double", 2, [this] { choose(RewardChoice::twice); });
        if (!PigData::guideIsOver) guide();
    }

private:
    void choose(RewardChoice choice) {
        // The callback is moved into a local variable first, because close() may destroy the panel
        // and its members. It then runs with the panel already closed and can open the next
        // window.
        auto onChosen = std::move(onChosen_);
        close();
        onChosen(choice);
    }

    void guide() {
        // During the guide the reward cannot be doubled. The remaining button moves to the middle
        // of the background.
        setVisible("btn_double", false);
        node("btn_get")->setX(node("bg")->width() / 2);
        const auto setDisabled = [this](bool disabled) {
            for (const char* button : {"btn_get", "btn_close"}) node(button)->setTouchEnabled(!disabled);
        };
        // Both buttons ignore taps for 0.3 seconds, so that the player cannot choose before the
        // guide has moved on.
        setDisabled(true);
        after(kGuideDelay, [this, setDisabled] {  // by then, the guide has reached its next step
            setDisabled(false);
            // At other steps the buttons work again, but the guide does not point at one.
            if (PigData::curGuideStep == 5 || PigData::curGuideStep == 11) showGuideAt("btn_get");
        });
    }

    int64_t amount_;
    std::function<void(RewardChoice)> onChosen_;
    int page_;
};

// Gives food value for an ad, a limited number of times and with a wait in between. The count, the
// flag and the deadline are kept in PigData::allBuyData, so they outlast the panel.
class PigFreeFoodValuePanel : public PigPopup {
public:
    explicit PigFreeFoodValuePanel(PigPopups::Callback onGranted) : onGranted_(std::move(onGranted)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDMSLQ);
        build("pig/pigFreeFoodValue.csb", kFreePage);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_get"), kButtonEffect);
        updateAdMark("btn_get/icon");
        setText("count", "+" + std::to_string(PigData::levelRules().watchVideoGetFoodValue));
        setText("times/text", LG::pig::todayLeftTimes + std::to_string(PigData::allBuyData.freeGetFoodMoneyLeftTimes));
        auto times = node("times");
        // Widens the plate if the text does not fit with a margin of 30 on both sides. A text 200
        // wide needs 260, so a plate of 220 grows to 260 and one of 300 stays as it is.
        times->setSize({std::max(times->width(), node("times/text")->width() + 2 * kTextMargin), times->height()});
        // Must follow the resize, since the middle depends on the final width.
        node("times/text")->setX(times->width() / 2);
        onTrackedClick("btn_get", 1, [this] { get(); });
    }

private:
    void get() {
        const auto& state = PigData::allBuyData;
        // The count is checked before the wait: with no turns left, telling the player how long to
        // wait would be misleading.
        if (state.freeGetFoodMoneyLeftTimes <= 0) return TipMg::showTip(LG::pig::getFreeFoodValueMaxTimes);
        // The flag alone decides whether a claim may go out. The deadline only supplies the
        // seconds for the tip.
        if (!state.freeGetFoodMoneyEnable)
            return TipMg::showTip(
                AM::formatText(LG::pig::cdLeftTimes, {PD::secondsUntil(state.freeGetFoodMoneyCDTime)}));
        claim(node("btn_get"),
              {.link = "foodValueReceive",
               .apply =
                   [onGranted = onGranted_](const Json& data) {
                       // The amount comes from the reply and may differ from the one on the panel,
                       // which was read from the level rules.
                       const int64_t value = data["food_value"].integer();
                       PigData::setFoodMoney(value, true);
                       // The reply gives a duration, which is stored as a point in time so that
                       // the rest can be worked out whenever it is needed. With a cd of 300, a tip
                       // shown 100 seconds later says 200.
                       PigData::allBuyData.freeGetFoodMoneyCDTime = PD::deadlineIn(data["cd"].integer());
                       PigData::allBuyData.freeGetFoodMoneyLeftTimes = int(data["surplus_num"].integer());
                       // While this is false, get() answers with the remaining wait and sends no
                       // claim.
                       PigData::allBuyData.freeGetFoodMoneyEnable = false;
                       // The entry at the end passes nullptr, and calling an empty std::function
                       // would throw.
                       if (onGranted) onGranted();
                       TipMg::showTip(AM::formatText(LG::pig::conGetFoodValueNum, {value}));
                   },
               .onSuccess = [this] { close(); },
               .ad = TM::AD_VIDMSLQ});
    }

    PigPopups::Callback onGranted_;
};

// Shows an award that has already been credited.
class PigGetAwardPanel : public PigPopup {
public:
    explicit PigGetAwardPanel(const Json& award)
        : type_(int(award["type"].integer(1))), count_(award["count"].text()) {}

    void onEnter() override {
        build("pig/pigGetAward.csb", 0);
        const struct {
            const char* icon;
            LG::Words label, unit;
        } kinds[] = {{"pigUI_get_meishiIcon.png", LG::pig::foodValue, ""},
                     {"pigUI_olg_icon.png", LG::pig::coin, ""},
                     {"pigUI_speedUpIcon.png", LG::pig::speedUpTime, "s"},
                     {"pigUI_icon_-1.png", LG::pig::normalFoodBox, LG::pig::ge}};
        // Types count from 1 and the array from 0, so type 3 takes kinds[2], the speed-up.
        // Clamping keeps the index within the array: a type of 9 is shown as the fourth kind, and
        // 0 as the first. A new kind needs a new row and a higher limit.
        const auto& kind = kinds[std::clamp(type_, 1, 4) - 1];
        setPicture("icon", kind.icon);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_get"), kButtonEffect);
        setText("label", std::string(kind.label));
        setText("count", "+" + count_ + kind.unit);
        onCloseClick([this] { confirmAward(); });
        onTap("btn_get", [this] { confirmAward(); });
    }

private:
    static constexpr int kGoldType = 2;
    void confirmAward() {
        // Type 2 is the coin row of kinds, so the coin animation plays for that award alone.
        if (type_ == kGoldType) PigTool::playMoneyAnimi();
        decide(true);
    }

    int type_;
    std::string count_;
};

Panels::Entry foodValue("PigGetFoodValuePanel", [](const Json& para) {
    return make<PigGetFoodValuePanel>(
        para["count"].integer(), [](PigPopups::RewardChoice) {}, 0);
});
Panels::Entry freeFoodValue("PigFreeFoodValuePanel", [](const Json&) { return make<PigFreeFoodValuePanel>(nullptr); });
Panels::Entry award("PigGetAwardPanel", [](const Json& para) { return make<PigGetAwardPanel>(para); });
}  // namespace

void PigPopups::showFreeFoodValue(Callback onGranted) {
    layer()->addChild(make<PigFreeFoodValuePanel>(std::move(onGranted)));
}
void PigPopups::showFoodValue(int64_t amount, std::function<void(RewardChoice)> onChosen, int page, Node* into) {
    (into ? into : layer())->addChild(make<PigGetFoodValuePanel>(amount, std::move(onChosen), page));
}

// Lets the player take the value once or double it. onCredited hears the total and whether it was
// doubled, and only after a credit; onDone follows both a credit and a reload. The panel stands in
// layer() and not in board, so ifValid guards the answers in case board goes first.
void PigPopups::offerDoubleFoodValue(Node* board, int64_t value, int page, const char* doubleLink,
                                     std::function<void(int64_t, bool)> onCredited, Callback onDone) {
    // The result of holdFoodMoney lives inside this closure. The later callbacks copy the closure,
    // so the hold lasts until the last of them is gone, whichever way the exchange ends.
    const auto credit = [=, hold = PigData::holdFoodMoney(value)](int64_t total, bool doubled) {
        PigData::setFoodMoney(total, true);
        TipMg::showTip(AM::formatText(LG::pig::conGetFoodValueNum, {total}));
        onCredited(total, doubled);
        onDone();
    };
    const auto leave = [onDone] {  // credits nothing: the reload includes what the server has granted
        PigData::reloadFarm();
        onDone();
    };
    const auto onReply = [=](const Reply& reply) {
        // The reply contains only the extra part: a value of 100 and a food_value of 100 credit
        // 200 in one step.
        if (reply.ok()) return credit(value + reply.data()["food_value"].integer(), true);
        PigTool::checkActiveOver(reply);
        leave();
    };
    const auto onAdEnded = [=](bool seen) {
        if (!seen) return leave();
        // This point is reached only if the ad counts as seen. For a VIP it is logged with code
        // 22, for others with 21.
        Machine::trackPage(page, GPD::TYPE_CLICK, std::to_string(PD::user.isVip ? kAdSkippedCode : kAdWatchedCode));
        PigTool::requestDouble(doubleLink, {}, ifValid(board, onReply));
    };
    showFoodValue(value,
                  ifValid(board,
                          [=](RewardChoice choice) {
                              if (choice == RewardChoice::once) credit(value, false);
                              else Machine::watchAd(board, TM::AD_VIDVIDMSDB, onAdEnded);
                          }),
                  page);
}
