/*
 * Gives the farm's pop-ups their common behaviour: opening, tracking, claiming rewards, watching
 * ads and pointing out a button for the guide. `claim` is the centre: it strips grants that were
 * already counted from a reply, so that the `apply` of a pop-up can credit what is left.
 * `claimWithDouble` builds on it and leads through a choice, an ad and a second request.
 * `trackClick` stores the code of the last click, and `claim` and `watchAd` copy it for the report
 * of the ad, so the click has to be tracked before they are called.
 */
#include "src/screens/pig/PigPopup.h"

#include "engine/base/Whole.h"
#include "engine/scene/Action.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigGuideManager.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
constexpr double kVipMarkScale = 0.7, kFadeSeconds = 0.5;
constexpr double kStretchSeconds = 0.12;  // of the cook in `cheer`
// The fields of a reply that grant something for the table, and their keys in `knownGrants`.
constexpr std::pair<const char*, const char*> kGrants[] = {
    {"merge_time", PigData::kAutoHc}, {"spendTime", PigData::kSpeedUp}, {"golds", PigData::kGold}};
}  // namespace

// `page_` must be set before `track`, which sends nothing for page 0.
void PigPopup::build(const std::string& layout, int page, Opening opening) {
    page_ = page;
    track(GPD::TYPE_SHOW, opening.trackedCode);
    load(layout);
    if (opening.animated) AM::nodeAction(node("bg"));
    onCloseClick([this] { close(); });
}

void PigPopup::track(const std::string& kind, int code) const {
    if (page_) Machine::trackPage(page_, kind, code ? std::to_string(code) : "");
}

void PigPopup::onCloseClick(std::function<void()> fn) {
    onTap("btn_close", [this, fn = std::move(fn)] {
        track(GPD::TYPE_CLOSE);
        fn();
    });
}

void PigPopup::onTrackedClick(const std::string& button, int code, std::function<void()> fn) {
    onTap(button, [this, code, fn = std::move(fn)] {
        trackClick(code);
        fn();
    });
}

void PigPopup::trackClick(int code) {
    track(GPD::TYPE_CLICK, code);
    lastClickCode_ = code;
}

// Appends a digit to the code of the click: 2 becomes 22 for a VIP and 21 for others. Code 0
// reports nothing.
void PigPopup::trackAdWatched(int code) const {
    if (code) track(GPD::TYPE_CLICK, code * 10 + (PD::user.isVip ? 2 : 1));
}

// Keeps a repeated reply from granting twice. The amounts of a new reply are added to
// `knownGrants` and reach `apply` unchanged; in a repeated one they are set to 0 first. So a
// `spendTime` of 300 is counted and passed on once, and after that `apply` sees 0. A failed reply
// does not reach `apply`.
void PigPopup::claim(Node* button, Claim claim) {
    // Shared, because the ad callback resets the same object that the reply callback reads.
    auto request = std::make_shared<PigData::GrantRequest>();
    auto applyReply = [apply = std::move(claim.apply), request](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        Json data = reply.data();
        const bool isNewGrant = request->isNewGrant(reply);
        for (const auto& [field, grant] : kGrants)
            if (isNewGrant)
                PigData::knownGrants[grant] = Whole::clampedSum(PigData::knownGrants[grant], data[field].integer());
            else if (data.has(field)) data.set(field, 0);
        for (const Json& boxes : data["boxs"])
            if (isNewGrant) PigData::knownGrants[boxes[0].text()] += boxes[1].integer();
        // An absent list stays absent, so `apply` can tell it from an emptied one. The wheel's
        // `credit` relies on this.
        if (!isNewGrant && data.has("boxs")) data.set("boxs", Json::list());
        apply(data);
    };
    auto show = [onSuccess = std::move(claim.onSuccess), onFailed = std::move(claim.onFailed)](const Reply& reply) {
        if (const auto& callback = reply.ok() ? onSuccess : onFailed) callback();
    };
    // The code is copied now, since another click may change `lastClickCode_` while the ad plays.
    auto onAdWatched = [this, request, code = lastClickCode_] {
        *request = {};  // the request is sent only now, after the ad
        trackAdWatched(code);
    };
    Machine::claim(button, claim.link, std::move(claim.params),
                   {.apply = applyReply,
                    .show = show,
                    .alsoDisabled = claim.others,
                    .adPlacement = claim.ad,
                    .onAdWatched = onAdWatched});
}

// The reply to the first request is not credited while the pop-up is open, because the player may
// still double it. If the pop-up has gone by then, the single value is credited at once.
void PigPopup::claimWithDouble(Node* button, DoubleClaim reward) {
    auto apply = [this, self = Weak<Node>(this), reward](const Json& data) {
        const int64_t value = data[reward.valueField].integer();
        if (::isValid(self)) offerDouble(reward, value);
        else PigData::setFoodMoney(value, true);
    };
    claim(button, {.link = reward.link,
                   .params = reward.firstParams,
                   .apply = apply,
                   .onSuccess = reward.onSuccess,
                   .onFailed = reward.onFailed,
                   .others = node("bg")});
}

void PigPopup::offerDouble(const DoubleClaim& reward, int64_t value) {
    // `hold` lives as long as the choice is open and then passes to the ad and the second request,
    // so it covers the value until that is credited.
    auto choose = [this, reward, value, hold = PigData::holdFoodMoney(value)](PigPopups::RewardChoice choice) {
        if (choice == PigPopups::RewardChoice::once) PigData::setFoodMoney(value, true);
        else watchAdForDouble(reward, hold);
    };
    PigPopups::showFoodValue(value, std::move(choose), 0, this);
}

void PigPopup::watchAdForDouble(const DoubleClaim& reward, const std::shared_ptr<void>& hold) {
    track(GPD::TYPE_CLICK, reward.doubleCode);
    node("bg")->setEnabled(false);
    Machine::watchAd(this, reward.ad, [this, reward, hold](bool seen) {
        node("bg")->setEnabled(true);
        if (!seen) return PigData::reloadFarm();  // includes the single reward
        if (reward.tracksAd) trackAdWatched(reward.doubleCode);
        claimDouble(reward, hold);
    });
}

void PigPopup::claimDouble(const DoubleClaim& reward, const std::shared_ptr<void>& hold) {
    node("bg")->setEnabled(false);
    auto show = [this, reward](const Reply& reply) {
        node("bg")->setEnabled(true);
        if (const auto& callback = reply.ok() ? reward.onSuccess : reward.onFailed) callback();
    };
    // Crediting works even after the pop-up has closed; only `show` is guarded by `ifValid`. The
    // single reward has not been added yet, so the double is credited in one go: a value of 50
    // gives 100.
    auto onReply = [valueField = reward.valueField, hold, show = ifValid(this, show)](const Reply& reply) mutable {
        if (reply.ok()) {
            PigData::setFoodMoney(2 * reply.data()[valueField].integer(), true);
            TipMg::showTip(LG::pig::doubleAwardTip);
        } else {
            PigTool::checkActiveOver(reply);
            PigData::reloadFarm();  // includes the single reward
        }
        show(reply);
    };
    PigTool::requestDouble(reward.link, reward.doubleParams, std::move(onReply));
}

// The request goes out after the ad, so an unanswered one with this type shows that the ad has
// been seen.
bool PigPopup::isAdWatched(const std::string& orderLink) {
    return IdempotentRequest::isUnanswered(orderLink, {{"type", int(PigPopups::Pay::ad)}});
}

// The button takes no second tap until the ad ends. If the ad was not seen to the end, there is
// neither a report nor a call of `onSeen`.
void PigPopup::watchAd(CheckedPtr<Node> button, const std::string& ad, std::function<void()> onSeen) {
    button->setTouchEnabled(false);
    Machine::watchAd(button, ad, [this, button, code = lastClickCode_, onSeen = std::move(onSeen)](bool isSeen) {
        button->setTouchEnabled(true);
        if (!isSeen) return;
        trackAdWatched(code);
        onSeen();
    });
}

void PigPopup::pay(const Json& cost) {
    if (cost.integer() > 0) PigData::setFoodMoney(-cost.integer(), true);
}

// The guide shows a copy of the button and hides the original. The copy is made visible
// explicitly, as it may be cloned after the original was hidden. Only a tap inside the copy moves
// on to the next step.
void PigPopup::showGuideAt(const std::string& name, bool dims) {
    auto button = node(name);
    PigGuideManager::trackStep();
    AM::createGuide({.parent = PigPopups::layer(),
                     .forceGuide = true,
                     .pos = button->worldPoint({button->width() / 2, button->height() / 2}),
                     .createWidget =
                         [button] {
                             Ref<Node> copy = button->clone(true);
                             copy->setVisible(true);
                             copy->setOpacity(0);
                             copy->run(Act::fadeIn(kFadeSeconds));
                             return copy;
                         },
                     .closeCallback =
                         [](bool inWidget) {
                             if (inWidget) PigGuideManager::checkGuide();
                         },
                     .alphaBg = !dims});
    button->setVisible(false);
}

void PigPopup::updateAdMark(const std::string& icon) const {
    AM::checkAdState(node(icon), [](Node* mark) { mark->setScale(kVipMarkScale); });
}

void PigPopup::showDish(const std::string& name, int grade) const {
    setPicture(name + "/icon", "pig_" + std::to_string(grade) + ".png");
    setText(name + "/numBg/num", std::to_string(grade));
}

// A running stretch is stopped first, so quick repeats do not pile up. The scales are absolute and
// end at 1, so an interrupted stretch leaves no lasting distortion. The whole takes 0.36 seconds.
void PigPopup::cheer() const {
    auto cook = node("cook");
    cook->stopActions();
    cook->run(Act::sequence(
        {Act::scaleTo(kStretchSeconds, 0.94, 1.12), Act::ease(Ease::backOut, Act::scaleTo(2 * kStretchSeconds, 1))}));
}

// With no board open, pop-ups go to the general layer of the panels.
Node* PigPopups::layer() { return PigData::homePanel ? PigData::homePanel->popPanel() : Panels::layer(); }
