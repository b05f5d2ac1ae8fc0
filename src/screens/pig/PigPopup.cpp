#include "src/screens/pig/PigPopup.h"

#include "engine/base/Whole.h"
#include "engine/scene/Action.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/GameGuidePanel.h"
#include "src/parts/popups/TipPanel.h"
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
constexpr double kStretchSeconds = 0.12;  // the cook, when he cheers
// What an answer brings to the table.
constexpr std::pair<const char*, const char*> kGrants[] = {
    {"merge_time", PigData::kAutoHc}, {"spendTime", PigData::kSpeedUp}, {"golds", PigData::kGold}};
}  // namespace

void PigPopup::build(const std::string& layout, int page, Opening opening) {
    page_ = page;
    track(GPD::TYPE_SHOW, opening.trackedCode);
    load(layout);
    if (opening.animated) AM::nodeAction(node("bg"));
    onCloseClick([this] { close(); });
}

void PigPopup::track(const std::string& kind, int what) const {
    if (page_) Machine::trackPage(page_, kind, what ? std::to_string(what) : "");
}

void PigPopup::onCloseClick(std::function<void()> fn) {
    onTap("btn_close", [this, fn = std::move(fn)] {
        track(GPD::TYPE_CLOSE);
        fn();
    });
}

void PigPopup::onTrackedClick(const std::string& button, int what, std::function<void()> fn) {
    onTap(button, [this, what, fn = std::move(fn)] {
        trackClick(what);
        fn();
    });
}

void PigPopup::trackClick(int what) {
    track(GPD::TYPE_CLICK, what);
    lastClickCode_ = what;
}

void PigPopup::trackAdWatched(int what) const {
    if (what) track(GPD::TYPE_CLICK, what * 10 + (PD::user.isVip ? 2 : 1));
}

void PigPopup::claim(Node* button, Claim claim) {
    auto asked = std::make_shared<PigData::GrantRequest>();
    auto book = [book = std::move(claim.apply), asked](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        Json data = reply.data();
        const bool isNews = asked->isNewGrant(reply);
        for (const auto& [field, what] : kGrants)
            if (isNews)
                PigData::knownGrants[what] = Whole::clampedSum(PigData::knownGrants[what], data[field].integer());
            else if (data.has(field)) data.set(field, 0);
        for (const Json& boxes : data["boxs"])
            if (isNews) PigData::knownGrants[boxes[0].text()] += boxes[1].integer();
        if (!isNews && data.has("boxs")) data.set("boxs", Json::list());
        book(data);
    };
    auto show = [shown = std::move(claim.onShown), failed = std::move(claim.onFailed)](const Reply& reply) {
        if (const auto& next = reply.ok() ? shown : failed) next();
    };
    auto watched = [this, asked, what = lastClickCode_] {
        *asked = {};  // not before now
        trackAdWatched(what);
    };
    Machine::claim(button, claim.link, std::move(claim.params),
                   {.apply = book, .show = show, .others = claim.others, .ad = claim.ad, .onAdWatched = watched});
}

void PigPopup::claimWithDouble(Node* button, DoubleClaim reward) {
    auto credit = [](int64_t value) { PigData::setFoodMoney(value, true); };
    auto again = [=, this](const std::shared_ptr<void>& held) {
        claim(button, {.link = reward.link,
                       .params = reward.doubleParams,
                       .apply =
                           [=, kept = held](const Json& data) {
                               credit(2 * data[reward.value].integer());
                               TipMg::showTip(LG::pig::doubleAwardTip);
                           },
                       .onShown = reward.onShown,
                       .onFailed =
                           [failed = reward.onFailed] {
                               PigData::reloadFarm();
                               if (failed) failed();
                           },
                       .others = node("bg")});
    };
    auto twice = [=, this](const std::shared_ptr<void>& held) {
        track(GPD::TYPE_CLICK, reward.doubleCode);
        node("bg")->setEnabled(false);
        Machine::watchAd(this, reward.ad, [=, this](bool seen) {
            node("bg")->setEnabled(true);
            if (!seen) return PigData::reloadFarm();  // which knows what had been granted before
            if (reward.tracksAd) trackAdWatched(reward.doubleCode);
            again(held);
        });
    };
    auto offer = [=, here = Weak<Node>(this)](const Json& data) {
        const int64_t value = data[reward.value].integer();
        if (!::isValid(here)) return credit(value);
        auto chosen = [=, held = PigData::holdFoodMoney(value)](PigPopups::RewardChoice take) {
            take == PigPopups::RewardChoice::once ? credit(value) : twice(held);
        };
        PigPopups::showFoodValue(value, std::move(chosen), 0, here.get());
    };
    claim(button, {.link = reward.link,
                   .params = reward.firstParams,
                   .apply = offer,
                   .onShown = reward.onShown,
                   .onFailed = reward.onFailed,
                   .others = node("bg")});
}

void PigPopup::watchAd(Node* button, const std::string& ad, std::function<void()> seen) {
    button->setTouchEnabled(false);
    Machine::watchAd(button, ad, [this, button, what = lastClickCode_, seen = std::move(seen)](bool done) {
        button->setTouchEnabled(true);
        if (!done) return;
        trackAdWatched(what);
        seen();
    });
}

void PigPopup::pay(const Json& cost) {
    if (cost.integer() > 0) PigData::setFoodMoney(-cost.integer(), true);
}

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

void PigPopup::cheer() const {
    auto cook = node("cook");
    cook->stopActions();
    cook->run(Act::sequence(
        {Act::scaleTo(kStretchSeconds, 0.94, 1.12), Act::ease(Ease::backOut, Act::scaleTo(2 * kStretchSeconds, 1))}));
}

Node* PigPopups::layer() { return PigData::homePanel ? PigData::homePanel->popPanel() : Panels::layer(); }
