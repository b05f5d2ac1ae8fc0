// The endless mode's revive offer: ten counts to come back by advert, diamonds or cards, or to let go.

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/app/Bag/Bag.h"
#include "src/app/Panel/fight/FightPanel.h"
#include "src/app/Panel/fight/Texts.h"
#include "src/app/Panel/fight/UseDiamondNotice.h"
#include "src/app/PanelTools/TipPanel.h"
#include "src/app/Player/NextMatch.h"
#include "src/app/Player/Revive.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Common.h"
#include "src/app/Tools/AM/RichText.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kCounts = 10, kPage = 1110004;
constexpr int kNoDiamonds = -6001;
constexpr double kActionGap = 1, kToldAfter = 0.5, kEndsAfter = 1;
constexpr const char* kCountdown = "finish/revive2/revive2.csb";
enum Dot { freeTapped = 101, payTapped = 102, revivedByAd = 1011, revivedAsVip = 1012, skipped = 999 };
// revive() sends the number itself to the native side, from 0 for byAd to 3 for byVipAd, so the
// order has to stay.
enum ReviveType { byAd, byDiamonds, byCards, byVipAd };

void dot(int what) {
    Machine::uploadDot(GPD::ID(kPage), GPD::ENTRYTYPE_PAGE, {}, {}, std::to_string(what), GPD::TYPE_CLICK);
}

// Runs the offer from its first count to one of two ends, revive() or giveUp(), both through
// end(). A tap checks what the allowance permits, then begin() stops the clock while an advert or
// the server decides. The allowance is worked out anew each time from reviveCount_, the fight's
// adFuhuoTimes and the numbers in PD::endlessFuhuoData, which outlives the panel and carries the
// summed bonuses from one offer to the next.
class FuhuoPanel3 : public BaseGame {
public:
    explicit FuhuoPanel3(const Json& offer)
        : reviveCount_(int(offer["reviveCount"].integer())),
          len_(offer["len"].number()),
          fight_(FightPanel::current()) {
        PM.inAdState = false;
    }

    void onEnter() override {
        PM.forceNoShowNet = false;
        if (PM.advOpen) Machine::requestMsg("preloadAD", {{"gameType", TM::AD_VIDFH}}, {}, {.withAnimi = false});
        load("finish/revive2/revivePanel2.csb");
        Machine::uploadDot(GPD::ID(kPage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
        showBonus();
        updateFreeFuhuoBtnShow();
        setText("text_diamond", cost().data["spend"].text());
        setText("text_tip", tipLine());
        onTap("btn_free", [this] { tapFree(); });
        onTap("btn_pay", [this] { tapPay(); });
        onTap("text_skip", [this] {
            dot(skipped);
            if (AM::getButtonState(kActionGap)) giveUp();
        });
        if (Node* card = node("btn_card")) card->onClick([this] { tapCard(); });
        // Without adverts one paid button is left: refresh() shows btn_card while there are cards
        // and btn_pay otherwise, so both can take the same place in the middle.
        if (!PM.advOpen) {
            setVisible("btn_free", false);
            for (const char* paid : {"btn_pay", "btn_card"}) centre(paid);
        }
        refresh();
        every(1, [this](double) { refresh(); });
        count();
    }

    // The fight state itself decides what holds after it.
    void onExit() override {
        PM.forceNoShowNet = MainScene::status == MainScene::fight;
        if (::there(notice_)) notice_->remove();
    }

private:
    PD::ReviveCost& cost() const { return PD::endlessFuhuoData; }
    int costOf(const char* field) const { return int(cost().data[field].integer()); }
    int vipExtra() const { return PD::user.isVip ? costOf("vip_video_times") : 0; }
    int adRevives() const { return fight_ ? fight_->adFuhuoTimes : 0; }
    // What is gone from the whole allowance and wasn't an advert revive was paid for. With times
    // 5, no VIP, reviveCount_ 3 and one advert revive: 5 + 0 - 3 - 1 = 1.
    int paidRevives() const { return costOf("times") + vipExtra() - reviveCount_ - adRevives(); }
    // Paid revives use up the common times, video_times caps the adverts, and the VIP extra comes
    // on top. With times 5, one paid, video_times 2 and an extra of 3 this gives min(4, 2) + 3 =
    // 5.
    int getMaxAdTimes() const { return std::min(costOf("times") - paidRevives(), costOf("video_times")) + vipExtra(); }
    bool mayPay() const {
        if (!PD::user.isVip) return reviveCount_ > 0;
        // Advert revives beyond video_times come out of the VIP extra, so they don't lower what
        // may be paid for. With times 5, video_times 2, three adverts and one paid: 5 - 2 = 3 is
        // more than 1, so paying is open.
        return costOf("times") - std::min(adRevives(), costOf("video_times")) > paidRevives();
    }

    void centre(const char* name) {
        if (Node* button = node(name)) button->setX(button->parent()->width() / 2);
    }

    // --- What it shows

    static std::array<std::string, 3> bonusTexts(const std::array<double, 3>& bonus) {
        auto number = [](double v) { return Json(v).text(); };
        // The second bonus comes in hundredths of a percent: 500 shows as +5%.
        return {"+" + number(bonus[0]), "+" + number(bonus[1] / 100) + "%", "+" + number(bonus[2])};
    }

    void showBonus() {
        // The number of the revive on offer, counted from 1. Times 5 without VIP and reviveCount_
        // 3 give 5 + 0 - 3 + 1 = 3, so index 2 of the list. The lower bound keeps the index from
        // falling below 0.
        const size_t ordinal = size_t(std::max(1, costOf("times") + vipExtra() - reviveCount_ + 1));
        const Json& entry = cost().data["addition_attribute"][int(ordinal - 1)];
        for (int i = 0; i < 3; ++i) bonus_[size_t(i)] = entry[i].number();
        const bool any = bonus_ != std::array<double, 3>{};
        setVisible("node_bonus", any);
        setVisible("node_countdown", !any);
        const char* labels[] = {LG::fuhuoData::resorveRange, LG::fuhuoData::killResorve, LG::fuhuoData::acceleration};
        const auto next = bonusTexts(bonus_), gained = bonusTexts(cost().totalAddData);
        std::string all = LG::fuhuoData::alreadyAttrAdd;
        for (size_t i = 0; i < 3; ++i) {
            setText("text_bonus" + std::to_string(i + 1), labels[i] + next[i]);
            all += AM::fill("  %s <font color='#FFEA5D'>%s</font>", {labels[i], gained[i]});
        }
        const bool before = costOf("addition_times") > 0;
        setVisible("node_gained", before);
        if (before) AM::addRichTextWithXml(node("node_gained"), all, {.size = 22}, {}, {.anchor = {0.5, 0.5}});
    }

    void updateFreeFuhuoBtnShow() {
        setText("text_count", "(" + std::to_string(adRevives()) + "/" + std::to_string(getMaxAdTimes()) + ")");
        AM::checkAdState(node("img_ad"));
    }

    std::string tipLine() const {
        if (len_ > PD::user.topScoreInDJ) return LG::fuhuoData::alreadyOverMax;
        return LG::fuhuoData::willOverMax[0] +
               AM::formatValue(PD::user.topScoreInDJ - len_, {.type = AM::Rounding::up}) +
               LG::fuhuoData::willOverMax[1];
    }

    // Two ways to a revive without an advert, neither for VIPs: a fight no longer than noAdTime,
    // or an advert seen less than seeAdFreeTime seconds ago. With seeAdFreeTime 300, one seen 299
    // seconds ago still counts, at 300 no more. Without a fight, lived is 0.
    bool inFreeWindow() const {
        const User& user = PD::user;
        if (user.isVip) return false;
        const int64_t lived = fight_ ? fight_->fightTime2 - fight_->fightTime1 : 0;
        if (user.noAdTime > 0 && double(lived) <= user.noAdTime) return true;
        return user.lastSeeAdFreeTime && user.seeAdFreeTime > 0 &&
               double(Clock::seconds() - *user.lastSeeAdFreeTime) < user.seeAdFreeTime;
    }

    void refresh() {
        const BD::ReviveCards cards = BD::GetReviveCardInfo();
        setText("text_card", std::to_string(cards.total));
        setText("text_expiry", cards.text);
        // free_ is only ever raised, so an offer that has once been free stays free even if the
        // window ends while the player hesitates.
        if (PM.advOpen && inFreeWindow()) free_ = true;
        setVisible("btn_pay", cards.total <= 0 && !free_);
        setVisible("btn_card", cards.total > 0 && !free_);
        if (!free_) return;
        setVisible("img_ad", false);
        centre("btn_free");
    }

    // One turn of the animation is one count. While the clock stands, it turns on without counting.
    void count() {
        for (const char* label : {"text_countdown", "text_left"}) {
            setText(label, label[5] == 'l' ? "(" + std::to_string(left_) + ")" : std::to_string(left_));
        }
        Timelines::play(node("node_countdown"), kCountdown, "animation0", false, [this] {
            // While stopped_ holds, the short circuit skips the decrement and the animation starts
            // over with the same number. Otherwise 1 turns to 0 and the offer ends without showing
            // the 0.
            if (!stopped_ && --left_ <= 0) return giveUp();
            count();
        });
    }

    // --- What the player does

    void tapFree() {
        dot(freeTapped);
        if (PD::user.isVip) {
            if (adRevives() < getMaxAdTimes()) return watchAd();
            return TipMg::showTip(LG::fuhuoData::freeFuhuoMaxTimes);
        }
        if (reviveCount_ <= 0 || adRevives() >= costOf("video_times")) return offerVip();
        free_ ? reviveFree() : watchAd();
    }

    void tapPay() {
        dot(payTapped);
        if (!mayPay()) return cannotPay();
        stopped_ = true;
        notice_ = AM::showUseDiamondNotice(cost().data["spend"].number(), alive(this, [this] {
                                               // pay() stops the clock again through begin().
                                               // Should begin() refuse because the tap came too
                                               // soon, the countdown has to run on.
                                               stopped_ = false;
                                               pay();
                                           }));
    }
    void tapCard() { mayPay() ? pay() : cannotPay(); }
    void cannotPay() {
        if (reviveCount_ > 0) TipMg::showTip(LG::fuhuoData::useFreeFuhuo);
        else offerVip();
    }

    void offerVip() {
        stopped_ = true;
        Ref<BaseGame> vip = Panels::create("VipFreeAdPanel", {{"openType", 3}});
        if (!vip) {
            stopped_ = false;
            return TipMg::showTip(LG::fuhuoData::freeFuhuoMaxTimes);
        }
        Events::listen(vip, "vipBought", alive(this, [this](const Event&) {
                           // VIP adds vip_video_times to vipExtra() as well. Raising reviveCount_
                           // by the same amount keeps paidRevives() steady: 5 + 3 - (3 + 3) - 1 is
                           // still 1.
                           reviveCount_ += costOf("vip_video_times");
                           updateFreeFuhuoBtnShow();
                           native().call(NativeCommand::updateEndlessFuhuoTime, "");
                       }));
        addChild(vip);
    }

    void watchAd() {
        if (!begin()) return;
        const int64_t asked = Clock::seconds();
        Machine::requestMsg(
            "AD", {{"gameType", TM::AD_VIDFH}}, alive(this, [this, asked](Reply reply) {
                if (!reply.done()) return failedAd(reply.message());
                if (shell().platform() == Platform::ios) {
                    native().call(NativeCommand::surviveAdTime, Json{{"adTime", Clock::seconds() - asked}}.dump());
                }
                PD::user.lastSeeAdFreeTime = Clock::seconds();
                dot(PD::user.isVip ? revivedAsVip : revivedByAd);
                reviveByAd(PD::user.isVip ? byVipAd : byAd);
            }));
    }
    void failedAd(const std::string& why) {
        after(kToldAfter, [why] { TipMg::showTip(why); });
        after(kEndsAfter, [this] { giveUp(); });
    }

    // No advert runs, yet the revive is logged and counted as one, so free revives use up
    // video_times too.
    void reviveFree() {
        if (!begin()) return;
        dot(revivedByAd);
        reviveByAd(byAd);
    }

    void reviveByAd(ReviveType type) {
        if (fight_) ++fight_->adFuhuoTimes;
        Machine::requestMsg("zq_task_callback", {{"type", 1}, {"num", 1}}, {}, {.withAnimi = false});
        revive(type);
    }

    // The server decides whether cards or diamonds pay. What it took is booked, whether or not this panel is still
    // there.
    void pay() {
        if (!begin()) return;
        Machine::requestMsg("fight_resurrection", {{"matchId", PD::gamemMatchId}},
                            [panel = Weak<FuhuoPanel3>(this)](Reply reply) {
                                const double cards = reply.data()["costPropNum"].number();
                                if (reply.ok()) {
                                    if (cards > 0) PD::setReviveCard(-cards, true);
                                    else PD::setDiamond(-reply.data()["spend"].number(), true);
                                    // A card leaves the price alone. Diamonds move it on to
                                    // nextSpend, which the next offer reads from
                                    // PD::endlessFuhuoData.
                                    if (cards <= 0) PD::endlessFuhuoData.data.set("spend", reply.data()["nextSpend"]);
                                }
                                if (panel && panel->there()) panel->paid(reply, cards > 0 ? byCards : byDiamonds);
                            },
                            {.forceCallBack = true});
    }
    void paid(const Reply& reply, ReviveType type) {
        if (reply.ok()) return revive(type);
        // Too few diamonds is the one refusal that keeps the offer open: the shop comes up over it
        // after half a second. Other errors end it.
        if (reply["code"].integer() != kNoDiamonds) {
            TipMg::showTip(reply.message(), {.posx = 325});
            return giveUp();
        }
        TipMg::showTip(reply.message());
        after(kToldAfter, [this] {
            if (Ref<BaseGame> shop = Panels::create("ShopPanel", {{"fightMode", int(PM.fightMode)}})) addChild(shop);
        });
    }

    // The gate before an advert, a free revive or a payment. It refuses a tap that comes too soon
    // after the last, and it stops the clock so that the countdown can't give up while an answer
    // is on its way.
    bool begin() {
        if (!AM::getButtonState(kActionGap)) return false;
        stopped_ = true;
        return true;
    }

    void revive(ReviveType type) {
        // The native side gets the sum and not the step, so the bonus has to be added before the
        // call: 10 on top of 5 goes out as 15.
        for (size_t i = 0; i < 3; ++i) cost().totalAddData[i] += bonus_[i];
        const auto& total = cost().totalAddData;
        native().call(NativeCommand::updateEndlessFuhuoAdd,
                      Json{{"fuhuoAttr", Json::list({total[0], total[1], total[2]})}, {"fuhuoType", int(type)}}.dump());
        end(TM::UPDATE_FUHUO);
    }
    void giveUp() { end(TM::UPDATE_FINISH); }
    void end(const std::string& event) {
        // The countdown, a skip and a delayed giveUp() can all arrive here. The first one closes
        // the panel, and the others must not send a second event.
        if (!Node::there()) return;
        close();
        Events::dispatch(event);
    }

    int reviveCount_;  // that the arena still grants
    double len_;
    FightPanel* fight_;
    Weak<Node> notice_;  // asks whether diamonds may go
    int left_ = kCounts;
    bool stopped_ = false, free_ = false;
    std::array<double, 3> bonus_{};
};

Panels::Entry entry("FuhuoPanel3", [](const Json& offer) { return make<FuhuoPanel3>(offer); });
}  // namespace
