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
constexpr double kVipMark = 0.7, kFades = 0.5;
constexpr double kStretches = 0.12;  // the cook, when he cheers
// What an answer brings to the table.
constexpr std::pair<const char*, const char*> kGrants[] = {
    {"merge_time", PigData::kAutoHc}, {"spendTime", PigData::kSpeedUp}, {"golds", PigData::kGold}};
}  // namespace

void PigPopup::build(const std::string& layout, int page, Opening opening) {
    page_ = page;
    tell(GPD::TYPE_SHOW, opening.what);
    load(layout);
    if (opening.comesIn) AM::nodeAction(node("bg"));
    whenClosed([this] { close(); });
}

void PigPopup::tell(const std::string& kind, int what) const {
    if (page_) Machine::pageDot(page_, kind, what ? std::to_string(what) : "");
}

void PigPopup::whenClosed(std::function<void()> fn) {
    onTap("btn_close", [this, fn = std::move(fn)] {
        tell(GPD::TYPE_CLOSE);
        fn();
    });
}

void PigPopup::whenTapped(const std::string& button, int what, std::function<void()> fn) {
    onTap(button, [this, what, fn = std::move(fn)] {
        tapped(what);
        fn();
    });
}

void PigPopup::tapped(int what) {
    tell(GPD::TYPE_CLICK, what);
    tapped_ = what;
}

void PigPopup::tellWatched(int what) const {
    if (what) tell(GPD::TYPE_CLICK, what * 10 + (PD::user.isVip ? 2 : 1));
}

void PigPopup::claim(Node* button, Claim claim) {
    auto asked = std::make_shared<PigData::Asked>();
    auto book = [book = std::move(claim.book), asked](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        Json data = reply.data();
        const bool isNews = asked->isNews(reply);
        for (const auto& [field, what] : kGrants)
            if (isNews) PigData::heard[what] = Whole::sum(PigData::heard[what], data[field].integer());
            else if (data.has(field)) data.set(field, 0);
        for (const Json& boxes : data["boxs"])
            if (isNews) PigData::heard[boxes[0].text()] += boxes[1].integer();
        if (!isNews && data.has("boxs")) data.set("boxs", Json::list());
        book(data);
    };
    auto show = [shown = std::move(claim.shown), failed = std::move(claim.failed)](const Reply& reply) {
        if (const auto& next = reply.ok() ? shown : failed) next();
    };
    auto watched = [this, asked, what = tapped_] {
        *asked = {};  // not before now
        tellWatched(what);
    };
    Machine::claim(button, claim.link, std::move(claim.params),
                   {.book = book, .show = show, .others = claim.others, .ad = claim.ad, .watched = watched});
}

void PigPopup::claimTwice(Node* button, Twice reward) {
    auto credit = [](int64_t value) { PigData::setFoodMoney(value, true); };
    auto again = [=, this](const std::shared_ptr<void>& held) {
        claim(button, {.link = reward.link,
                       .params = reward.again,
                       .book =
                           [=, kept = held](const Json& data) {
                               credit(2 * data[reward.value].integer());
                               TipMg::showTip(LG::pig::doubleAwardTip);
                           },
                       .shown = reward.shown,
                       .failed =
                           [failed = reward.failed] {
                               PigData::askAfresh();
                               if (failed) failed();
                           },
                       .others = node("bg")});
    };
    auto twice = [=, this](const std::shared_ptr<void>& held) {
        tell(GPD::TYPE_CLICK, reward.doubled);
        node("bg")->setEnabled(false);
        Machine::watchAd(this, reward.ad, [=, this](bool seen) {
            node("bg")->setEnabled(true);
            if (!seen) return PigData::askAfresh();  // which knows what had been granted before
            if (reward.tellsWatched) tellWatched(reward.doubled);
            again(held);
        });
    };
    auto offer = [=, here = Weak<Node>(this)](const Json& data) {
        const int64_t value = data[reward.value].integer();
        if (!::there(here)) return credit(value);
        auto chosen = [=, held = PigData::holdFoodMoney(value)](PigPopups::Take take) {
            take == PigPopups::Take::once ? credit(value) : twice(held);
        };
        PigPopups::showFoodValue(value, std::move(chosen), 0, here.get());
    };
    claim(button, {.link = reward.link,
                   .params = reward.once,
                   .book = offer,
                   .shown = reward.shown,
                   .failed = reward.failed,
                   .others = node("bg")});
}

void PigPopup::watch(Node* button, const std::string& ad, std::function<void()> seen) {
    button->setTouchEnabled(false);
    Machine::watchAd(button, ad, [this, button, what = tapped_, seen = std::move(seen)](bool done) {
        button->setTouchEnabled(true);
        if (!done) return;
        tellWatched(what);
        seen();
    });
}

void PigPopup::pay(const Json& cost) {
    if (cost.integer() > 0) PigData::setFoodMoney(-cost.integer(), true);
}

void PigPopup::pointAt(const std::string& name, bool dims) {
    auto button = node(name);
    PigGuideManager::tellStep();
    AM::createGuide({.parent = PigPopups::layer(),
                     .forceGuide = true,
                     .pos = button->worldPoint({button->width() / 2, button->height() / 2}),
                     .createWidget =
                         [button] {
                             Ref<Node> copy = button->clone(true);
                             copy->setVisible(true);
                             copy->setOpacity(0);
                             copy->run(Act::fadeIn(kFades));
                             return copy;
                         },
                     .closeCallback =
                         [](bool inWidget) {
                             if (inWidget) PigGuideManager::checkGuide();
                         },
                     .alphaBg = !dims});
    button->setVisible(false);
}

void PigPopup::showVip(const std::string& icon) const {
    AM::checkAdState(node(icon), [](Node* mark) { mark->setScale(kVipMark); });
}

void PigPopup::showDish(const std::string& name, int grade) const {
    setPicture(name + "/icon", "pig_" + std::to_string(grade) + ".png");
    setText(name + "/numBg/num", std::to_string(grade));
}

void PigPopup::cheer() const {
    auto cook = node("cook");
    cook->stopActions();
    cook->run(Act::sequence(
        {Act::scaleTo(kStretches, 0.94, 1.12), Act::ease(Ease::backOut, Act::scaleTo(2 * kStretches, 1))}));
}

Node* PigPopups::layer() { return PigData::homePanel ? PigData::homePanel->popPanel() : Panels::layer(); }
