// The results of a match of screen domination or the pipe: the conquered area, the reward, and an ad that increases it.

#include "engine/layout/Layouts.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/friends/ShareButton.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/fight/Texts.h"
#include "src/screens/finish/ResultsPanel.h"
#include "src/screens/finish/Texts.h"

namespace {
// Returns the settings of one of the two modes. They only differ in their ads and in analytics.
ResultsRow rowOf(const char* fullAd, const char* feedAd, const char* doubleAd, int page) {
    // Both modes use the same three keys, so the state kept under them is common to both.
    return {.dayKey = "settleAd_today_baping",
            .countKey = "settleAd_count_baping",
            .intervalKey = "settleAd_interval_baping",
            .ad = PD::bapingSettle_AD,
            .novice = PD::surviveSettle_NoviceParam,
            .fullAd = fullAd,
            .feedAd = feedAd,
            .doubleAd = doubleAd,
            .settleLink = "more_model_settle",
            .claimLink = "more_model_adSettle",
            .page = page,
            .lastSeeAdFreeTime = &PD::user.lastSeeAdFreeTime_baping,
            .recordTipKey = "",
            .recordButton = 0,
            .recordActivity = 0,
            .reportsPlayAgain = false,
            .wallpaper = false,
            .toastsAtOnce = true,
            .preloadsFirst = true};
}
// Has to remain a separate object from `kPipe`, because `isPipe` tells the modes apart by the
// address of the row.
const ResultsRow kDomination = rowOf(TM::AD_bpend, TM::AD_bpbigend, TM::AD_vidbpfb, 1609004);
const ResultsRow kPipe = rowOf(TM::AD_gdend, TM::AD_gdbidend, TM::AD_vidgdfb, 1610003);
constexpr const char* kLayout = "finish/finish8/finish8.csb";
constexpr double kSnakeScale = 1.6, kSnakeLength = 0.7, kSnakeDown = -16;
constexpr double kNearlyPercent = 80;  // a lost match with this area was nearly won
constexpr Vec2 kFeedCorner{680, 596};

// After a win another panel comes first, and `showCsb` builds the results when that one exits. It
// ends by requesting the settlement, whose reply passes through `creditSettlement` and
// `onSettled`. The amounts credited there are remembered in `gold_` and `diamonds_`, since the
// claim reply contains them again and `creditClaim` has to take them back.
class FinishPanel8 : public ResultsPanel {
public:
    // The mode is read only here. From then on `row_` determines it, so a later change of
    // `PM.baping_mode` does not affect an open panel. Any mode but domination counts as the pipe.
    explicit FinishPanel8(const Json& finish)
        : ResultsPanel(PM.baping_mode == BapingMode::domination ? kDomination : kPipe, finish),
          won_(finish["success"].flag()) {}

private:
    // This channel gets no ads. `showCsb` makes the same check before it requests the feed ad.
    bool canShowAd() const override { return !PM.isChannel("youyi"); }
    bool isPipe() const { return &row_ == &kPipe; }

    void build() override {
        if (won_) AM::playSound("sound/dld/dld_win.mp3");
        Ref<BaseGame> winner = won_ ? Panels::create("SuccessBapingPanel") : nullptr;
        // After a loss, or if the panel for the win cannot be created, the results appear at once.
        if (!winner) return showCsb();
        // `showCsb` requests the settlement, so after a win this waits until the player has left
        // the first panel.
        winner->whenExited(ifValid(this, [this] { showCsb(); }));
        addChild(winner);
    }

    void showCsb() {
        Machine::trackPage(page(), GPD::TYPE_SHOW);
        load(kLayout);
        wireExits();
        AM::setPos(node("btn_close"), {-1, 1});
        setVisible("btn_close", true);
        node("btn_lucky")->onClick([this] { clickDouble(lucky); });
        PD::showShareByType({.inviteBtn = node("node_share"),
                             .gameType = PD::funcEnums::BAPING,
                             .codes = Share::BAPING_FINISH,
                             .actentryid = GPD::ID(1614004),
                             .shareType = "",
                             .actentryid2 = GPD::ID(1615004),
                             .addData = {{"snakeLength", finish_["area"]}}});
        setVisible("place_pipe", isPipe());
        // Shown for a loss with an area of 85, but neither for a loss with 79 nor for a win.
        setVisible("title", !won_ && finish_["area"].number() >= kNearlyPercent);
        if (won_) AM::addSpine(node("victory"), "spine/baping/bq_victory", {.loop = false});
        AM::addAction(node("node_pan"), Vec2{}, "common/snakeAni/pan.csb", {.loop = true});
        AM::showSnake({.parent = node("node_snake"),
                       .skinID = PD::gameTryOutSkinId.value_or(PD::user.skinID),
                       .pos = {0, kSnakeDown},
                       .scale = kSnakeScale,
                       .countScale = kSnakeLength,
                       .pendantID = PD::user.pendantID});
        setText("text_area", finish_["area"].text("0") + "%");
        setText("text_kill", finish_["kill"].text("0"));
        AM::checkAdState(node("btn_lucky/line/icon"));
        // These depend on the settlement or the claim, so they stay hidden until a reply or the
        // popup's callback shows them.
        for (const char* name : {"claimed", "btn_lucky", "btn_again2", "bubble"}) setVisible(name, false);
        Timelines::play(view(), kLayout, "animation0", false);
        if (!PM.isChannel("youyi")) requestFeedAd(kFeedCorner);
        // Comes last, so that nothing above can undo what the handlers of the reply show.
        settle();
    }

    // Both the settlement and the claim send this text, so the two requests name the same mode.
    std::string model() const { return LG::baping::mode[isPipe() ? BapingMode::pipe : BapingMode::domination]; }
    Json settlementParams() const override {
        return {{"model", model()},      {"roomId", PD::bapingData["roomId"]},
                {"len", finish_["len"]}, {"kill", finish_["kill"]},
                {"isWin", won_ ? 1 : 0}, {"gameTime", finish_["gameTime"].number()}};
    }
    // A match that was not paid for counts as settled. `onSettled` then shows the server's message
    // in place of a reward.
    bool isSettledBy(const Reply& reply) const override {
        return reply.ok() || reply["code"].integer() == ReplyCode::matchNotPaid;
    }

    void creditSettlement(const Reply& reply) override {
        // Stored before the check because `onSettled` reads the game time from it even without a
        // reward. The two amounts stay zero in that case.
        settlement_ = reply.data();
        if (!reply.ok()) return;
        gold_ = settlement_["gold"].number();
        diamonds_ = settlement_["diamonds"].number();
        // Changes the balance by the amount, as `true` requests. `creditClaim` reverses it with a
        // negative one.
        PD::setCoin(gold_, true);
        PD::setDiamond(diamonds_, true);
    }

    void onSettled(const Reply& reply) override {
        setText("text_time", LG::baping::time + AM::fmTime2(settlement_["gameTime"].number()));
        // Decides between two views: the items with the claim button and `btn_again`, or the
        // message with `btn_again2`.
        const bool hasReward = reply.ok();
        setVisible("items", hasReward);
        setVisible("reward_name", hasReward);
        setVisible("text_tip", !hasReward);
        setText("text_tip", reply.message());
        setVisible("btn_lucky", hasReward);
        setVisible("btn_again", hasReward);
        setVisible("btn_again2", !hasReward);
        if (!hasReward) return;
        showItems(settlement_);
        // The configured reward depends on the outcome. It supplies the extra diamonds unless the
        // settlement reply has its own number, even if that is zero.
        const Json& fullReward = PD::baping_Difficultys["conf"]["reward"][won_ ? "success" : "fail"];
        // in the reply only after a short match, which brings less
        const Json& extraDiamonds = (settlement_.has("extraDiamond") ? settlement_ : fullReward)["extraDiamond"];
        setVisible("bubble", extraDiamonds.number() > 0);
        setText("bubble/text", "💎+" + extraDiamonds.text());
    }

    // Used for the settlement and again for the claim. Gold is shown even if it is zero, diamonds
    // only above zero.
    void showItems(const Json& reward) {
        const double diamonds = reward["diamonds"].number();
        AM::setItemDataSimple(node("items/item_1"), TM::ID_GOLD, reward["gold"].number());
        setVisible("items/item_2", diamonds > 0);
        AM::setItemDataSimple(node("items/item_2"), TM::ID_DIAMOND, diamonds);
    }

    void onSettleFailed() override {
        setVisible("reward_name", false);
        setVisible("text_tip", true);
        setText("text_tip", LG::finishData::sendDataFailed);
    }

    // --- The claim. The reply contains the whole reward of the match, so the part from the settlement is subtracted
    // first.

    Json claimParams() const override { return {{"model", model()}, {"isWin", won_ ? 1 : 0}}; }
    // A VIP claims without an ad. Asking also reports the click, so each call for a VIP adds one
    // report.
    bool claimsWithoutAd() const override {
        if (PD::user.isVip) Machine::trackPage(page(), GPD::TYPE_CLICK, "102");
        return PD::user.isVip;
    }

    void creditClaim(const Reply& reply) override {
        // If the settlement gave 50 gold and the claim reply has 150, the 50 are taken back before
        // the popup credits 150. `std::exchange` also clears the amount, so it cannot be
        // subtracted twice.
        PD::setCoin(-std::exchange(gold_, 0), true);
        PD::setDiamond(-std::exchange(diamonds_, 0), true);
        // The balance is corrected and the reward credited even if the panel is gone. Only the
        // view and the visible popup depend on `isValid`.
        if (isValid()) setHideFeedAd(true);
        AM::showCommonAward(reply.data(), {.callback = ifValid(this,
                                                               [this] {
                                                                   // The mark and the remaining button for another
                                                                   // match wait for the popup's callback, which also
                                                                   // brings the feed ad back.
                                                                   setVisible("claimed", true);
                                                                   setVisible("btn_again2", true);
                                                                   setHideFeedAd(false);
                                                               }),
                                           .hidden = !isValid()});
    }
    // Replaces the settled amounts with those of the claim reply. Nothing is added up, as the
    // reply already has the whole reward.
    void onClaimed(const Reply& reply) override {
        showItems(reply.data());
        for (const char* name : {"btn_lucky", "btn_again", "bubble"}) setVisible(name, false);
    }

    // A loss has the next page number: 1609004 becomes 1609005 for domination, and 1610003 becomes
    // 1610004 for the pipe.
    int page() const { return row_.page + (won_ ? 0 : 1); }
    // Only these three moments are reported. The base class is not called for the others.
    void track(Moment moment, ClaimKind) const override {
        if (moment == Moment::closed) Machine::trackPage(page(), GPD::TYPE_CLOSE);
        if (moment == Moment::again) Machine::trackPage(page(), GPD::TYPE_CLICK, "999");
        if (moment == Moment::claimTapped) Machine::trackPage(page(), GPD::TYPE_CLICK, "101");
    }

    const bool won_;
    Json settlement_;
    // `creditClaim` resets both to zero when it takes them back.
    double gold_ = 0, diamonds_ = 0;  // credited by the settlement
};

Panels::Entry entry("FinishPanel8", [](const Json& finish) { return make<FinishPanel8>(finish); });
}  // namespace
