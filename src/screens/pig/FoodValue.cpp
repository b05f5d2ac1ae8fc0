// Food value and other awards, handed out on a plate.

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
constexpr int kFreePage = 1520009;
constexpr int kAdWatchedCode = 21, kAdSkippedCode = 22;  // told once the reward's advert was seen
constexpr double kGuideDelay = 0.3, kBesideText = 30;
constexpr const char* kButtonEffect = "spine/pig/heceng_anniu";

// What was won: as it is, or twice for an advert. Whoever asks books it.
class PigGetFoodValuePanel : public PigPopup {
public:
    using RewardChoice = PigPopups::RewardChoice;
    PigGetFoodValuePanel(int64_t amount, std::function<void(RewardChoice)> then, int page)
        : amount_(amount), then_(std::move(then)), page_(page) {}

    void onEnter() override {
        build("pig/pigGetFoodMoney.csb", page_);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_double"), kButtonEffect);
        updateAdMark("btn_double/icon");
        setText("count", "+" + std::to_string(amount_));
        onCloseClick([this] { choose(RewardChoice::once); });
        onTrackedClick("btn_get", 1, [this] { choose(RewardChoice::once); });
        onTrackedClick("btn_double", 2, [this] { choose(RewardChoice::twice); });
        if (!PigData::guideIsOver) guide();
    }

private:
    void choose(RewardChoice take) {
        auto then = std::move(then_);
        close();
        then(take);
    }

    void guide() {
        setVisible("btn_double", false);
        node("btn_get")->setX(node("bg")->width() / 2);
        const auto setDead = [this](bool dead) {
            for (const char* button : {"btn_get", "btn_close"}) node(button)->setTouchEnabled(!dead);
        };
        setDead(true);
        after(kGuideDelay, [this, setDead] {  // by then the guide has gone on
            setDead(false);
            if (PigData::curGuideStep == 5 || PigData::curGuideStep == 11) showGuideAt("btn_get");
        });
    }

    int64_t amount_;
    std::function<void(RewardChoice)> then_;
    int page_;
};

class PigFreeFoodValuePanel : public PigPopup {
public:
    explicit PigFreeFoodValuePanel(PigPopups::Callback granted) : granted_(std::move(granted)) {}

    void onEnter() override {
        AM::preloadAd(TM::AD_VIDMSLQ);
        build("pig/pigFreeFoodValue.csb", kFreePage);
        PigTool::addCommonShowAnimi(node("icon"));
        AM::addSpine(node("btn_get"), kButtonEffect);
        updateAdMark("btn_get/icon");
        setText("count", "+" + std::to_string(PigData::levelRules().watchVideoGetFoodValue));
        setText("times/text", LG::pig::todayLeftTimes + std::to_string(PigData::allBuyData.freeGetFoodMoneyLeftTimes));
        auto times = node("times");
        times->setSize({std::max(times->width(), node("times/text")->width() + 2 * kBesideText), times->height()});
        node("times/text")->setX(times->width() / 2);
        onTrackedClick("btn_get", 1, [this] { get(); });
    }

private:
    void get() {
        const auto& state = PigData::allBuyData;
        if (state.freeGetFoodMoneyLeftTimes <= 0) return TipMg::showTip(LG::pig::getFreeFoodValueMaxTimes);
        if (!state.freeGetFoodMoneyEnable)
            return TipMg::showTip(
                AM::formatText(LG::pig::cdLeftTimes, {PD::secondsUntil(state.freeGetFoodMoneyCDTime)}));
        claim(node("btn_get"),
              {.link = "foodValueReceive",
               .apply =
                   [granted = granted_](const Json& data) {
                       const int64_t value = data["food_value"].integer();
                       PigData::setFoodMoney(value, true);
                       PigData::allBuyData.freeGetFoodMoneyCDTime = PD::deadlineIn(data["cd"].integer());
                       PigData::allBuyData.freeGetFoodMoneyLeftTimes = int(data["surplus_num"].integer());
                       PigData::allBuyData.freeGetFoodMoneyEnable = false;
                       if (granted) granted();
                       TipMg::showTip(AM::formatText(LG::pig::conGetFoodValueNum, {value}));
                   },
               .onShown = [this] { close(); },
               .ad = TM::AD_VIDMSLQ});
    }

    PigPopups::Callback granted_;
};

// One award, which has been booked.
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
    static constexpr int kGold = 2;
    void confirmAward() {
        if (type_ == kGold) PigTool::playMoneyAnimi();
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

void PigPopups::showFreeFoodValue(Callback granted) {
    layer()->addChild(make<PigFreeFoodValuePanel>(std::move(granted)));
}
void PigPopups::showFoodValue(int64_t amount, std::function<void(RewardChoice)> then, int page, Node* into) {
    (into ? into : layer())->addChild(make<PigGetFoodValuePanel>(amount, std::move(then), page));
}

void PigPopups::offerDoubleFoodValue(Node* board, int64_t value, int page, const char* again,
                                     std::function<void(int64_t, bool)> paid, Callback then) {
    const auto credit = [=, held = PigData::holdFoodMoney(value)](int64_t all, bool doubled) {
        PigData::setFoodMoney(all, true);
        TipMg::showTip(AM::formatText(LG::pig::conGetFoodValueNum, {all}));
        paid(all, doubled);
        then();
    };
    const auto leave = [then] {  // nothing is added. The server's account tells what had been granted before
        PigData::reloadFarm();
        then();
    };
    const auto answered = [=](const Reply& reply) {
        if (reply.ok()) return credit(value + reply.data()["food_value"].integer(), true);
        PigTool::checkActiveOver(reply);
        leave();
    };
    const auto twice = [=](bool seen) {
        if (!seen) return leave();
        Machine::trackPage(page, GPD::TYPE_CLICK, std::to_string(PD::user.isVip ? kAdSkippedCode : kAdWatchedCode));
        Machine::requestMsg(again, {}, ifValid(board, answered), {.changesAccount = true});
    };
    showFoodValue(value,
                  ifValid(board,
                          [=](RewardChoice take) {
                              if (take == RewardChoice::once) credit(value, false);
                              else Machine::watchAd(board, TM::AD_VIDVIDMSDB, twice);
                          }),
                  page);
}
