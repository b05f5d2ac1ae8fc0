// Draws the amounts, buttons and boosts of the farm's board.

#include <algorithm>
#include <cmath>

#include "engine/scene/Action.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountDown.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
constexpr Vec2 kGainOffset{104, -145};  // from the total, where new gold starts to rise
constexpr double kRiseDistance = 100, kRiseSeconds = 1, kFadeSeconds = 0.3;
// The list of buttons at the right.
constexpr double kButtonPitch = 93, kFirstButtonTop = 68, kListPadding = 47, kLineBelow = 46;
constexpr double kMaxPupilShift = 6;  // how far the pupils of the chef move
constexpr Vec2 kPupilsCentre{1112, 208};
}  // namespace

// Gold and output go through getRPScoreShow, while food value is printed in full.
void PigPanel::showMoney() {
    setText("money_count", PigTool::getRPScoreShow(PigData::money));
    setText("Text_second", PigTool::getRPScoreShow(PigData::outputPerSecond) + "/" + LG::pig::second);
    setText("Text_foodValue", std::to_string(PigData::foodMoney));
}

// Each call clones its own node, so several gains can rise at once without disturbing one another.
// Does nothing while the farm earns nothing.
void PigPanel::showGain(int64_t count) {
    if (PigData::outputPerSecond <= 0) return;
    auto total = node("money_count");
    // The clone is made visible by itself, so the node that it is copied from can stay hidden.
    Ref<Node> gain = node("moneyPerSecond")->clone();
    gain->setVisible(true);
    ByName(gain).setText("Text_1", "+" + PigTool::getRPScoreShow(count));
    // The total's position counts within its parent, so the clone must be added to that same
    // parent.
    gain->setPosition(total->position() + kGainOffset);
    total->parent()->addChild(gain);
    gain->run(Act::sequence({Act::moveBy(kRiseSeconds, {0, kRiseDistance}), Act::removeSelf()}));
    // Runs beside the movement: 1 - 0.3 = 0.7 seconds of waiting, then 0.3 of fading, so the text
    // is gone just when removeSelf takes the node away.
    gain->run(Act::sequence({Act::wait(kRiseSeconds - kFadeSeconds), Act::fadeOut(kFadeSeconds)}));
}

void PigPanel::showProgress() {
    const int level = PigData::maxCurGrade;
    // Null after the last level. The progress display is then hidden and its texts are left as
    // they were.
    const FoodSundry* next = GD::foodSundry[level + 1];
    setVisible("Image_progress", next != nullptr);
    if (!next) return;
    // Rounded once, so that the bar and the text agree: 0.456 gives 46, and surplus experience
    // such as 1.3 stays at 100.
    const double percent = std::round(std::min(1.0, PigData::getExpProgress()) * 100);
    node<Bar>("LoadingBar_1")->setPercent(percent);
    setText("Text_level", "Lv." + std::to_string(level));
    setText("Text_progress", std::to_string(int(percent)) + "%");
    setText("Text_progressTip", AM::formatText(LG::pig::unlockWillGet, {level + 1, next->unlockReward}));
}

// --- Buttons

void PigPanel::updateBuyBtnShow() {
    // Waiting boxes come before purchases: the price and the offered dish are filled in only when
    // no box is left.
    const int boxes = PigData::getDropBoxCount(), offered = PigData::homeBuyData.staticLevel;
    setVisible("Node_box", boxes > 0);
    setVisible("Node_buy", boxes == 0);
    if (boxes > 0) setText("Node_box/Text_level", std::to_string(boxes));
    else {
        setPicture("Image_iconFood", "pig_" + std::to_string(offered) + ".png");
        setText("Node_buy/Text_level", std::to_string(offered));
        setText("Text_cost", PigTool::getRPScoreShow(PigData::getGoodBuyPrice(offered)));
    }
    setVisible("Button_superBox", PigData::featureUnlockData[PigData::SuperBox].state && PigData::checkHaveCurLevel());
}

// The child named "mianfei" is itself the record of whether the mark is shown, so no separate flag
// has to be kept in step.
void PigPanel::updateFreeMark() {
    const bool free =
        !table_->isDragging() && PigData::allBuyData.buyByAdEnable && PigData::allBuyData.buyByAdLeftTimes > 0;
    auto place = node("btn_shop/free");
    auto mark = place->child("mianfei");
    // Nothing to do if the mark is there and wanted, or absent and unwanted. This keeps a running
    // animation from being added twice.
    if (free == (mark != nullptr)) return;
    if (mark) return mark->remove();
    // The name lets the next call find the mark. If no animation could be added, the next call
    // tries again.
    if (Skeleton* added = AM::addSpine(place, "spine/pig/hc_mianfei", {.pos = Vec2{}})) added->setName("mianfei");
}

// While a dish is dragged, the shop shows that it buys dishes, and the chef looks at the dish.
void PigPanel::onDishDragged(std::optional<Vec2> at) {
    node("pigs")->setOrder(at.has_value());  // a dragged dish is above the buttons
    setVisible("btn_shop/icon", at.has_value());
    // Reads table_->isDragging(), so the table must have changed that state before it calls this
    // method.
    updateFreeMark();
    Vec2 pupilOffset;
    if (at) {
        const Vec2 direction = node("chef")->localPoint(*at) - kPupilsCentre;
        // Shortens long directions only: a length of 60 is scaled by 6/60 to 6, while a length of
        // 3 is scaled by 6/6 and stays 3. The max also prevents a division by zero.
        pupilOffset = direction * (kMaxPupilShift / std::max(kMaxPupilShift, direction.length()));
    }
    node("pupils")->setPosition(kPupilsCentre + pupilOffset);
}

void PigPanel::updateFreeFoodValue() {
    const auto& buyData = PigData::allBuyData;
    setVisible("Image_name", buyData.freeGetFoodMoneyEnable);
    setVisible("Image_name/dot", buyData.freeGetFoodMoneyLeftTimes > 0);
    setVisible("Text_cd", !buyData.freeGetFoodMoneyEnable);
    startCountDown(node<Text>("Text_cd"), buyData.freeGetFoodMoneyCDTime, {.notSimple = true});
}

void PigPanel::updateBtnList() {
    using namespace PigData;
    // These must be set before the list is built, which collects only the visible buttons.
    setVisible("Button_zhuanpan", featureUnlockData[LunPan].state);
    setVisible("Button_freeFoodValue", featureUnlockData[GetFoodMoney].state);
    setVisible("Button_map", featureUnlockData[Tujian].state);
    auto list = node("Image_btnList");
    std::vector<Node*> shown;
    for (const char* name : {"Button_exchange", "Button_task", "Button_map"})
        if (auto button = node(name); button->visible()) shown.push_back(button);
    // Three buttons give 47 + 3 * 93 = 326, with buttons at 258, 165 and 72. Two give 233, with
    // buttons at 165 and 72, so the last one keeps its distance from the bottom.
    const double height = kListPadding + kButtonPitch * double(shown.size());
    list->setSize({list->width(), height});
    for (int line = 1; line <= 3; ++line) setVisible("Image_line" + std::to_string(line), false);
    for (size_t i = 0; i < shown.size(); ++i) {
        const Vec2 at{list->width() / 2, height - kFirstButtonTop - kButtonPitch * double(i)};
        shown[i]->setPosition(at);
        auto line = node("Image_line" + std::to_string(i + 1 < shown.size() ? i + 1 : 3));
        line->setVisible(true);
        line->setPosition(at - Vec2{0, kLineBelow});
    }
}

void PigPanel::showDots() {
    setVisible("Button_task/redPoint", PigData::pigInfoData["daily_task_tips"].flag());
    setVisible("Button_map/redPoint", PigData::getHandBookRedPoint());
}

// --- Boosts

void PigPanel::showBoostTime(const char* button, bool on, const int64_t& left, int& timer, Done eachSecond) {
    // Keeps a reference to `left`, so the caller must pass a variable that outlives the timer,
    // such as a field of PigData. The time is only shown here, not counted down.
    auto icon = node(std::string(button) + "/icon");
    icon->setVisible(on);
    // Comes before the check of `on`: switching off must stop the timer, and a repeated call must
    // not leave two running.
    cancel(timer);
    if (!on) return;
    auto show = [icon = icon.get(), &left] { ByName(icon).setText("time", std::to_string(left) + "s"); };
    show();
    timer = every(1, [show, eachSecond = std::move(eachSecond)](double) {
        show();
        if (eachSecond) eachSecond();
    });
}

void PigPanel::setHC() {
    // While the boost is on, each tick also calls algHC on the table.
    showBoostTime("btn_autoHc", PigData::autoHcData.isInAutoHc, PigData::autoHcData.leftTime, hcTimer_,
                  [this] { table_->algHC(); });
}

void PigPanel::updateSpeedUp() {
    const bool on = PigData::speedUpData.isInSpeedUp;
    showBoostTime("btn_speedUp", on, PigData::speedUpData.leftTime, speedTimer_, {});
    // The pointer tells whether the animation is there. Without this check, each update would
    // start it again from "jbbegin".
    if (on == (speedUpAnimi_ != nullptr)) return;
    if (speedUpAnimi_) speedUpAnimi_->remove();
    speedUpAnimi_ = on ? AM::addSpine(animiPanel_, "spine/pig/hechengandjiasu",
                                      {.playName = "jbbegin", .pos = view()->position(), .thenLoop = "jbloop"})
                       : nullptr;
}
