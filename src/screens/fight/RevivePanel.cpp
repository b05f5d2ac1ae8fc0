/*
 * Runs a revive offer from its fade-in until it ends with one of two events, UPDATE_FUHUO for a
 * revival or UPDATE_FINISH for giving up. While it is open, refresh() chooses the buttons and
 * count() runs the countdown. Ads and payments both pass through beginRevive(), which stops the
 * countdown for good, and successful ones meet in revive(). The revivals used are derived from
 * reviveCount_, row_.cost and the arena's adFuhuoTimes, so these must stay in step.
 */
#include "src/screens/fight/RevivePanel.h"

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/RichText.h"
#include "src/base/texts/Text.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/TextWithNumber.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fight/FightPanel.h"
#include "src/screens/fight/Texts.h"
#include "src/screens/fight/UseDiamondNotice.h"

namespace {
constexpr double kFadeSeconds = 0.25;
constexpr int kAttempts = 2;        // how often a payment is sent if no reply comes before the timeout
constexpr double kCardTextY = 49;   // height of the card button's text if it has no line about expiring cards
constexpr double kShopToastY = 36;  // below the prices in the VIP shop
constexpr double kTapGapSeconds = 1, kToastDelaySeconds = 0.5, kEndDelay = 1;
constexpr const char* kCountdown = "finish/revive2/revive2.csb";
constexpr const char* kPetal = "finish/revive2/petal.csb";

// The middle value is in hundredths of a percent, so 250 is shown as 2.5%.
std::array<std::string, 3> bonusTexts(const std::array<double, 3>& bonus) {
    auto number = [](double v) { return Json(v).text(); };
    return {"+" + number(bonus[0]), "+" + number(bonus[1] / 100) + "%", "+" + number(bonus[2])};
}
}  // namespace

// number_ is fixed here: with `times` 3, no VIP extra and 2 revivals left, one is used and this is
// number 2. It needs row_ and reviveCount_, so both must stay declared before it in the class.
RevivePanel::RevivePanel(const ReviveRow& row, const Json& offer)
    : row_(row),
      offer_(offer),
      reviveCount_(int(offer["reviveCount"].integer())),
      number_(revivesUsed() + 1),
      fight_(FightPanel::current()),
      countsLeft_(row.countdownSteps) {
    PM.inAdState = false;
}

void RevivePanel::onEnter() {
    PM.forceNoShowNet = false;
    AM::preloadAd(row_.ad);
    load(row_.layout);
    fadeIn();
    Machine::trackPage(row_.page, GPD::TYPE_SHOW);
    showBonus();
    setText("text_diamond", row_.cost.data["spend"].text());
    showTip();
    onTap("btn_free", [this] { onFreeTapped(); });
    onTap("btn_pay", [this] { onPayTapped(); });
    onTap("text_skip", [this] { onSkipTapped(); });
    if (Node* card = node("btn_card")) card->onClick([this] { onCardTapped(); });
    if (!PM.advOpen) {
        setVisible("btn_free", false);
        for (const char* paid : {"btn_pay", "btn_card"}) centreButton(paid);
    }
    // Buying VIP also raises vipExtra() by this number, so revivesUsed() keeps its value. With
    // `times` 3, 1 left and 2 extra, it is 3 - 1 = 2 before and 3 + 2 - 3 = 2 after.
    listen("vipBought", [this] {
        reviveCount_ += costOf("vip_video_times");
        refresh();
        native().call(NativeCommand::updateEndlessFuhuoTime, "");
    });
    refresh();
    every(1, [this](double) { refresh(); });
    count();
}

// Buttons work only when the panel is fully visible, because the player's fingers may still be steering.
void RevivePanel::fadeIn() {
    setOpacity(0);
    view()->setEnabled(false);
    run(Act::sequence({Act::fadeIn(kFadeSeconds), Act::call([this] { view()->setEnabled(true); })}));
}

// If the match continues, loading overlays are hidden again.
void RevivePanel::onExit() {
    PM.forceNoShowNet = MainScene::status == MainScene::fight;
    // The question is a child of the scene, not of this panel, so it would stay on the screen
    // after the panel has gone.
    if (::isValid(notice_)) notice_->remove();
}

void RevivePanel::trackClick(ClickCode click) const {
    if (click != cardTapped) Machine::trackPage(row_.page, GPD::TYPE_CLICK, std::to_string(click));
}

void RevivePanel::centreButton(const char* name) {
    if (Node* button = node(name)) button->setX(button->parent()->width() / 2);
}

// --- Revivals that are left

int RevivePanel::vipExtra() const { return PD::user.isVip ? costOf("vip_video_times") : 0; }
int RevivePanel::adRevives() const { return fight_ ? fight_->adFuhuoTimes : 0; }

// Paid revivals use up the same `times`, so they can lower the limit for ads; VIP extras come on
// top. With `times` 3, `video_times` 2 and 2 paid revivals, min(3 - 2, 2) leaves 1 ad, or 2 for a
// VIP with 1 extra.
int RevivePanel::getMaxAdTimes() const {
    const int paid = revivesUsed() - adRevives();
    return std::min(costOf("times") - paid, costOf("video_times")) + vipExtra();
}

// For a VIP, ads beyond `video_times` come from the extras and take no place from payments. With
// `times` 3, `video_times` 2 and 3 ads watched, 3 - 2 = 1 payment is possible, and none after it
// has been made.
bool RevivePanel::canPay() const {
    if (!PD::user.isVip) return reviveCount_ > 0;
    const int paid = revivesUsed() - adRevives();
    return costOf("times") - std::min(adRevives(), costOf("video_times")) > paid;
}

// There are two windows: the first seconds of the match, and the time after the last ad. If
// `seeAdFreeTime` is 60 and the ad ended at second 100, the second window is open at 159 and
// closed at 160. Without a fight panel, the time lived counts as 0.
bool RevivePanel::isInFreeWindow() const {
    if (PD::user.isVip) return false;
    const int64_t lived = fight_ ? fight_->fightTime2 - fight_->fightTime1 : 0;
    if (row_.freeAtFirst && PD::user.noAdTime > 0 && double(lived) <= PD::user.noAdTime) return true;
    return row_.lastSeeAdFreeTime && row_.seeAdFreeTime > 0 &&
           double(Clock::seconds() - *row_.lastSeeAdFreeTime) < row_.seeAdFreeTime;
}

// Returns whether the next revival needs no ad. The space bar and Enter may then tap its button, too.
bool RevivePanel::isFreeNow() const {
    if (PD::user.isVip) return adRevives() < getMaxAdTimes();
    return free_;
}
// Leaves out the VIP extras, so it holds only for players without VIP. Each caller rules out VIPs
// first.
bool RevivePanel::areFreeRevivesUsed() const { return reviveCount_ <= 0 || adRevives() >= costOf("video_times"); }

// --- Contents of the panel

void RevivePanel::showBonus() {
    const Json& values = row_.cost.data["addition_attribute"][revivesUsed()];
    for (int i = 0; i < 3; ++i) bonus_[size_t(i)] = values[i].number();
    const bool hasBonus = bonus_ != std::array<double, 3>{};
    setVisible("node_bonus", hasBonus);
    setVisible("node_countdown", !hasBonus);
    const char* names[] = {LG::fuhuoData::resorveRange, LG::fuhuoData::killResorve, LG::fuhuoData::acceleration};
    const auto next = bonusTexts(bonus_), gained = bonusTexts(row_.cost.totalAddData);
    std::string gainedText = LG::fuhuoData::alreadyAttrAdd;
    for (size_t i = 0; i < 3; ++i) {
        setText("text_bonus" + std::to_string(i + 1), names[i] + next[i]);
        gainedText += AM::formatText("  %s <font color='#FFEA5D'>%s</font>", {names[i], gained[i]});
    }
    const bool hasGained = row_.cost.totalAddData != std::array<double, 3>{};
    setVisible("node_gained", hasGained);
    if (hasGained) AM::addRichTextWithXml(node("node_gained"), gainedText, {.size = 22}, {}, {.anchor = {0.5, 0.5}});
}

// When the free revivals are used up, the button opens the VIP shop, unless the player is a VIP already.
void RevivePanel::updateFreeFuhuoBtnShow() {
    const bool sellsVip = !PD::user.isVip && areFreeRevivesUsed();
    setText("text_free", sellsVip ? LG::fuhuoData::vipRevival : LG::fuhuoData::freeRevival);
    setVisible("img_ad", !sellsVip);
    setText("text_count", "(" + std::to_string(adRevives()) + "/" + std::to_string(getMaxAdTimes()) + ")");
    AM::checkAdState(node("img_ad"));
}

void RevivePanel::showTip() { showDistance(offer_["len"].number(), PD::user.topScoreInDJ); }

void RevivePanel::showDistance(double reached, double best) {
    // Only a higher value is a record. At 500 of 500 the difference is 0, which is raised to 1,
    // since a tie still needs one more.
    if (reached > best) return showTipLine(LG::fuhuoData::alreadyOverMax);
    showTipLine(LG::fuhuoData::willOverMax[0] + std::string("%d") + LG::fuhuoData::willOverMax[1],
                AM::formatValue(std::max(1.0, best - reached), {.type = AM::Rounding::up}));
}

void RevivePanel::showTipLine(const std::string& text, const Json& number) {
    showTextWithNumber(node("text_tip"), text, number, {.outlineColor = Color::hex(0x2A1458), .outlineWidth = 3.5});
}

void RevivePanel::refresh() {
    // Must run before the end of this method, because it can show the ad icon again, which is
    // hidden below for a free revival.
    updateFreeFuhuoBtnShow();
    const BD::ReviveCards cards = BD::GetReviveCardInfo();
    const bool byCard = canPayByCard(cards.total);
    setText("text_card", std::to_string(cards.total));
    const int price = costOf("propNum");
    setText("text_cards", price > 1 ? std::to_string(price) : "");
    setText("text_expiry", cards.text);
    if (cards.text.empty())
        if (Node* cardText = node("btn_card/words")) cardText->setY(kCardTextY);
    // Set but never cleared, so a free window that closes while the panel is open still gives this
    // revival without an ad.
    if (PM.advOpen && isInFreeWindow() && !areFreeRevivesUsed()) free_ = true;
    setVisible("btn_pay", !byCard && !free_);
    setVisible("btn_card", byCard && !free_);
    node("btn_free")->setTag(isFreeNow() ? KeyNavigation::continueButton : 0);
    if (!free_) return;
    setVisible("img_ad", false);
    centreButton("btn_free");
}

// Plays the countdown animation again and again. Each turn is one count, after which the lotus in the picture loses a
// petal. While the countdown is stopped, the animation continues without counting.
void RevivePanel::count() {
    setText("text_countdown", std::to_string(countsLeft_));
    setText("text_left", "(" + std::to_string(countsLeft_) + ")");
    Timelines::play(node("node_countdown"), kCountdown, row_.countdownClip, false, [this] {
        // The petal is chosen before the number goes down: at 10, petal_10 falls, then 9 is shown.
        // At 0 the offer ends and the animation isn't started again.
        if (!countdownStopped_) {
            Timelines::play(node("petal_" + std::to_string(countsLeft_)), kPetal, "drift");
            if (--countsLeft_ <= 0) return giveUp();
        }
        count();
    });
}

// --- Buttons

void RevivePanel::onFreeTapped() {
    trackClick(freeTapped);
    if (PD::user.isVip) {
        if (adRevives() < getMaxAdTimes()) return watchAd();
        return TipMg::showTip(LG::fuhuoData::freeFuhuoMaxTimes);
    }
    if (areFreeRevivesUsed()) return offerVip();
    if (!free_) return watchAd();
    // A free revival is counted and reported like one by an ad, including the task for the server.
    if (!beginRevive()) return;
    trackClick(revivedByAd);
    reviveByAd(byAd);
}

void RevivePanel::onPayTapped() {
    trackClick(payTapped);
    if (busy_) return;
    if (!canPay()) return refusePayment();
    if (!ensurePrice()) return;
    // The countdown doesn't resume if the player refuses to spend the diamonds.
    countdownStopped_ = true;
    notice_ = AM::showUseDiamondNotice(row_.cost.data["spend"].number(), ifValid(this, [this] { pay(); }));
}

void RevivePanel::onCardTapped() {
    trackClick(cardTapped);
    if (canPay()) pay();
    else refusePayment();
}

// Does nothing while a payment is running.
void RevivePanel::onSkipTapped() {
    trackClick(skipped);
    // Tests `paying_` instead of `busy_`, so the player can still give up while an ad is running.
    // The ad's reply then finds no valid panel and is dropped.
    if (!paying_ && AM::getButtonState(kTapGapSeconds)) giveUp();
}

// A VIP can have revivals left that only ads can use; then the toast points to the free button.
// With none left, the VIP shop is offered.
void RevivePanel::refusePayment() {
    if (reviveCount_ > 0) TipMg::showTip(LG::fuhuoData::useFreeFuhuo);
    else offerVip();
}

void RevivePanel::offerVip() {
    TipMg::showTip(LG::fuhuoData::freeFuhuoMaxTimes, {.posy = kShopToastY});
    Ref<BaseGame> vip = Panels::create("VipFreeAdPanel", {{"openType", 3}});
    if (!vip) return;
    countdownStopped_ = true;
    addChild(vip);
}

// --- Ways to revive. `busy_` prevents a second one until the first has ended, even while no loading overlay blocks the
// taps.

bool RevivePanel::beginRevive() {
    if (busy_ || !AM::getButtonState(kTapGapSeconds)) return false;
    countdownStopped_ = true;
    busy_ = true;
    return true;
}

void RevivePanel::watchAd() {
    if (!beginRevive()) return;
    auto onAdEnded = [this, startTime = Clock::seconds()](const Reply& reply) {
        if (!reply.done()) {
            // The toast comes after 0.5 seconds and the end after 1, so the reason is shown before
            // the offer closes.
            after(kToastDelaySeconds, [reason = reply.message()] { TipMg::showTip(reason); });
            if (reply.unanswered()) {  // not the player's fault, so the offer stays open, and its countdown stopped
                busy_ = false;
                return;
            }
            after(kEndDelay, [this] { giveUp(); });
            return;
        }
        if (shell().platform() == Platform::ios) {
            native().call(NativeCommand::surviveAdTime, Json{{"adTime", Clock::seconds() - startTime}}.dump());
        }
        // Writes through a reference to data outside the panel, so the free window outlasts this
        // offer and the next one can find it.
        row_.lastSeeAdFreeTime = Clock::seconds();
        trackClick(PD::user.isVip ? revivedAsVip : revivedByAd);
        reviveByAd(PD::user.isVip ? byVipAd : byAd);
    };
    Machine::requestMsg("AD", {{"gameType", row_.ad}}, ifValid(this, std::move(onAdEnded)));
}

void RevivePanel::reviveByAd(ReviveType type) {
    if (fight_) ++fight_->adFuhuoTimes;
    AM::sendUntilAnswered("zq_task_callback", {{"type", row_.task}, {"num", 1}});
    revive(type);
}

void RevivePanel::spendCards(double count) { BD::deductReviveCards(count, expiringCards_.value_or(0)); }

RevivePanel::ReviveType RevivePanel::applyChosenPayment(const Json& data) {
    if (const double cards = data["costPropNum"].number(); cards > 0) {
        spendCards(cards);
        return byCards;
    }
    PD::setDiamond(-data["spend"].number(), true);
    return byDiamonds;
}

void RevivePanel::pay() {
    if (!beginRevive()) return;
    // Counted once, because the total may already be lower after a payment that got no reply. With
    // 5 cards in total and 3 in `reviveCard`, 2 expire.
    if (!expiringCards_) expiringCards_ = BD::GetReviveCardInfo().total - int64_t(PD::packet.reviveCard);
    paying_ = true;
    // a repeated payment must not change
    if (!paymentUnanswered_) paymentRequest_ = paymentParams().set("number", number());
    requestPayment(kAttempts);
}

// If no reply comes, the server may still have charged the player. So the request is repeated with the same number,
// which the server executes only once.
void RevivePanel::requestPayment(int attempts) {
    // The strong reference keeps the panel alive until the reply, so a charge is subtracted even
    // if the panel has closed. Only then is its validity tested. With 2 attempts, a second missing
    // reply goes to handlePaymentReply().
    auto onReply = [panel = Ref<RevivePanel>(this), attempts](const Reply& reply) {
        const ReviveType type = reply.ok() ? panel->applyPayment(reply.data()) : byDiamonds;
        if (!panel->isValid()) return;
        if (reply.unanswered() && attempts > 1) return panel->requestPayment(attempts - 1);
        panel->handlePaymentReply(reply, type);
    };
    Machine::requestMsg(row_.payLink, paymentRequest_, onReply, {.changesAccount = true});
}

// Success revives, and no reply leaves the offer open for a repeat. Missing money opens the shop
// and leaves the offer open too, while any other refusal ends it.
void RevivePanel::handlePaymentReply(const Reply& reply, ReviveType type) {
    busy_ = paying_ = false;
    paymentUnanswered_ = reply.unanswered();
    if (reply.ok()) return revive(type);
    if (reply.unanswered()) return TipMg::showTip(reply.message());  // the offer stays open
    if (reply["code"].integer() != ReplyCode::moneyMissing) {
        TipMg::showTip(reply.message(), {.posx = row_.refusalToastX});
        return giveUp();
    }
    TipMg::showTip(reply.message());
    after(kToastDelaySeconds, [this] {
        if (Ref<BaseGame> shop = Panels::create("ShopPanel", {{"fightMode", int(PM.fightMode)}})) addChild(shop);
    });
}

// Only here does the bonus join the total, so an offer that is given up adds nothing. The arena
// gets the total, not the step: 10 from before and 5 now are sent as 15.
void RevivePanel::revive(ReviveType type) {
    auto& total = row_.cost.totalAddData;
    for (size_t i = 0; i < 3; ++i) total[i] += bonus_[i];
    const Json bonus =
        row_.cost.data.has("addition_attribute") ? Json::list({total[0], total[1], total[2]}) : Json::object();
    native().call(NativeCommand::updateEndlessFuhuoAdd, Json{{"fuhuoAttr", bonus}, {"fuhuoType", int(type)}}.dump());
    end(TM::UPDATE_FUHUO);
}

void RevivePanel::giveUp() { end(TM::UPDATE_FINISH); }

// A delayed giveUp() can arrive after the panel has ended in another way, so the event is sent
// only while the panel is valid.
void RevivePanel::end(const std::string& event) {
    if (!isValid()) return;
    close();
    Events::dispatch(event);
}
