// The results of a survival match: the score, the reward, and an ad that increases it.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/friends/ShareButton.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/Vip.h"
#include "src/parts/goods/Items.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/finish/ResultsPanel.h"
#include "src/screens/finish/Texts.h"

namespace {
// The base class gets this row, and `track` reads the analytics page back from it through `row_`.
const ResultsRow kSurvival{.dayKey = "settleAd_today_sc",
                           .countKey = "settleAd_count_sc",
                           .intervalKey = "settleAd_interval_sc",
                           .ad = PD::surviveSettle_AD,
                           .novice = PD::surviveSettle_NoviceParam,
                           .fullAd = TM::AD_VIDSCEND,
                           .feedAd = TM::AD_VIDSCJSXXL,
                           .doubleAd = TM::AD_VIDSCJS,
                           .settleLink = "settleSC",
                           .claimLink = "surviveSettleCurReward",
                           .page = 1150003,
                           .lastSeeAdFreeTime = nullptr,
                           .recordTipKey = "SC_luping_guide",
                           .recordButton = 0,
                           .recordActivity = 1150004,
                           .reportsPlayAgain = false};
constexpr const char* kLayout = "finish/finish4/finish4.csb";
// `kPrizeMaxX` is the furthest position allowed for the right edge of the prize box, and
// `kPrizeMargin` is what the box has beyond the width of its goods. Both are used in `showPrize`.
constexpr double kSnakeScale = 1.6, kSnakeDown = -16, kPrizeMargin = 20, kPrizeMaxX = 470;

// `build` fills the screen and asks for the settlement. `creditSettlement` then stores the reply,
// which `onSettled` reads to pick one of two card layouts. A claim follows the same pattern:
// `creditClaim` corrects the balance and `onClaimed` changes the card. `settlement_` links all
// these steps, because the gold it holds has to be taken into account again at the claim.
class FinishPanel4 : public ResultsPanel {
public:
    explicit FinishPanel4(const Json& finish)
        : ResultsPanel(kSurvival, finish), score_(withVipBonus(finish["score"].number())) {}

private:
    // Adds the VIP share and rounds down. With a rate of 0.1, a score of 125 becomes 137.5 and
    // then 137.
    static double withVipBonus(double score) {
        return std::floor(score + score * PD::getVIPScoreAdd(PD::VipPrivilege::survivalScore));
    }

    void build() override {
        // Comes first because everything below looks up nodes of this layout.
        load(kLayout);
        wireExits();
        AM::setPos(node("btn_close"), {1, 1});
        PD::showShareByType({.inviteBtn = node("node_share"),
                             .gameType = PD::funcEnums::GameSurvive,
                             .codes = Share::SURVIVE_FINISH,
                             .actentryid = GPD::ID(1614002),
                             .shareType = "",
                             .actentryid2 = GPD::ID(1615002),
                             .addData = {{"snakeLength", score_}}});
        wireRecording();
        // Both card layouts get their handlers, since only the settlement reply tells which of
        // them will be used.
        for (const std::string path : {"card/rect3/", "card/rect4/"}) {
            node(path + "btn_double")->onClick([this] { clickDouble(doubled); });
            node(path + "btn_lucky")->onClick([this] { clickDouble(lucky); });
            AM::checkAdState(node(path + "btn_double/line/icon"));
            AM::checkAdState(node(path + "btn_lucky/line/icon"));
        }
        // A skin that was tried out in the match takes precedence over the player's own.
        AM::showSnake({.parent = node("node_snake"),
                       .skinID = PD::gameTryOutSkinId.value_or(PD::user.skinID),
                       .pos = {0, kSnakeDown},
                       .scale = kSnakeScale,
                       .pendantID = PD::user.pendantID});
        setText("text_score", Json(score_).text());
        setText("text_kill", finish_["kill"].text("0"));
        // There is no settlement yet, so this first call hides the ad buttons and the status text,
        // and leaves the first layout visible.
        showRewards();
        Timelines::play(view(), kLayout, "animation0", false);
        // Requested after the view has been filled, so that the handlers of the reply change
        // finished nodes and nothing here overwrites them.
        settle();
        setHideADUI(settlement_);
        wireMoreFun();
        requestFeedAd();
    }

    // `addedScore` includes the VIP bonus, while `score` is the plain value from the match.
    Json settlementParams() const override {
        return {{"addedScore", score_},
                {"score", finish_["score"]},
                {"time", finish_["serviveTime"]},
                {"kill", finish_["kill"]}};
    }

    // Has to run before `onSettled`, which reads `settlement_`. With `true`, `setCoin` changes the
    // balance by the amount instead of replacing it, which is why `creditClaim` can pass a
    // negative one.
    void creditSettlement(const Reply& reply) override {
        settlement_ = reply.data();
        PD::setCoin(earned(), true);
    }

    void onSettled(const Reply&) override {
        // A reply without `layout_type` counts as 1, the first layout. Any other number selects
        // the second.
        isFirstLayout_ = settlement_["layout_type"].integer(1) == 1;
        isLucky_ = settlement_["luck_reward"].flag();
        // Both flags have to be set by now, since they decide which card is visible and which
        // button it offers.
        showRewards();
        setHideADUI(settlement_);
        // The close button and the recording tip wait for the callback of `animation1`.
        after(0, [this] {
            Timelines::play(view(), kLayout, "animation1", false, [this] {
                setVisible("btn_close", true);
                checkRecordingTip();
            });
        });
    }

    // `onSettled` has not set the layout in this case, so `rect` still leads to the first one and
    // the message appears there.
    void onSettleFailed() override {
        setVisible(rect("text_status"), true);
        setText(rect("text_status"), LG::finishData::sendDataFailed);
    }

    // --- The reward of the match

    double earned() const { return settlement_["cur_reward"]["gold"].number(); }
    // There are two layouts for the rewards. Returns the path of a node in the visible one.
    std::string rect(const char* name) const {
        // For example, "text_status" becomes "card/rect3/text_status" in the first layout and
        // "card/rect4/text_status" in the second.
        return (isFirstLayout_ ? "card/rect3/" : "card/rect4/") + std::string(name);
    }

    // Derives the whole card from `settlement_` and the two layout flags, so it can be called
    // again whenever one of them has changed.
    void showRewards() {
        setVisible("rect3", isFirstLayout_);
        setVisible("rect4", !isFirstLayout_);
        const Json& reward = settlement_["cur_reward"];
        const double diamonds = reward["diamonds"].number();
        const bool isLimitReached = reward["no_reward"].flag(), isSettled = settlement_.exists();
        // Before the settlement the card does not count as empty, so no failure text appears
        // early. With 0 gold and 5 diamonds, the first layout is empty but the second is not. A
        // reached limit makes either of them empty, whatever the amounts.
        const bool isEmpty = isSettled && (isLimitReached || (earned() <= 0 && (isFirstLayout_ || diamonds <= 0)));
        showItem("items/item_1", TM::ID_GOLD, isEmpty ? 0 : earned());
        showItem("items/item_2", TM::ID_DIAMOND, 0);  // the player gets diamonds only with the claim
        // At most one of the two buttons is visible, depending on `isLucky_`.
        setVisible(rect("btn_double"), isSettled && !isEmpty && !isLucky_);
        setVisible(rect("btn_lucky"), isSettled && !isEmpty && isLucky_);
        setVisible(rect("bubble"), !isLucky_ && !isEmpty && diamonds > 0);
        setText(rect("bubble/text"), "💎" + Json(diamonds).text());
        setVisible(rect("prize"), isLucky_ && !isEmpty);
        if (isLucky_) showPrize();
        setVisible(rect("text_status"), isEmpty);
        // The limit takes precedence over the low score. The text is also set while the label is
        // hidden, which has no visible effect.
        setText(rect("text_status"), isLimitReached ? LG::finishData::timesMaxLimit : LG::finishData::scoreNotEnough);
        if (isEmpty && isFirstLayout_) showLargeAgainButton();
    }

    void showItem(const char* slot, int64_t item, double count) {
        setVisible(rect(slot), count > 0);
        // For a count of zero the slot is only hidden and its node is left as it was.
        if (count > 0) AM::setItemDataSimple(node(rect(slot)), item, count);
    }

    // Shows the items of the lucky prize. The row moves left if it would reach beyond the shield in the picture.
    void showPrize() {
        auto row = node(rect("prize/goods"));
        // `showRewards` may run more than once, so the cells of an earlier call have to go first.
        row->removeChildren();
        std::vector<AM::RewardItem> goods = AM::rewardItems(settlement_["luck_reward_info"]);
        // Moves diamonds to the front and keeps the order of the rest: gold, diamonds, skin
        // becomes diamonds, gold, skin.
        std::stable_partition(goods.begin(), goods.end(),
                              [](const AM::RewardItem& item) { return item.id == TM::ID_DIAMOND; });
        for (const AM::RewardItem& item : goods) {
            Ref<Node> cell = Layouts::load("common/itemLine.csb");
            AM::setItemDataSimple(cell, item.id, item.num.number());
            row->addChild(cell);
        }
        // Brings the width of the row up to date with the new cells, since the size of the box is
        // computed from it next.
        Layouts::refresh(*row);
        auto box = node(rect("prize"));
        // The box only ever grows. A row of 300 needs 320, and a box that is already wider keeps
        // its width.
        box->setSize({std::max(box->width(), row->width() + kPrizeMargin), box->height()});
        Layouts::refresh(*box);
        // The position is the middle of the box. With x at 330 and a width of 320, the right edge
        // is at 490, which is 20 too far, so x becomes 310.
        if (const double right = box->x() + box->width() / 2; right > kPrizeMaxX)
            box->setX(box->x() - (right - kPrizeMaxX));
    }

    // --- The claim

    // The popup credits and shows the whole reward of the match. The settlement has already credited a part of the
    // gold, which is therefore subtracted first.
    void creditClaim(const Reply& reply) override {
        // If the settlement gave 10 gold and the claim gives 20, the popup gets 30. Taking back
        // the 10 first leaves the player with 30 in total, not 40.
        Json total = reply.data();
        total.set("gold", total["gold"].number() + earned());
        PD::setCoin(-earned(), true);
        // The reply may arrive when the panel is no longer valid. The reward is then still
        // credited through a hidden popup, but the view is left alone.
        if (isValid()) setHideFeedAd(true);
        AM::showCommonAward(total, {.callback = ifValid(this, [this] { setHideFeedAd(false); }), .hidden = !isValid()});
    }

    void onClaimed(const Reply& reply) override {
        for (const char* name : {"btn_double", "btn_lucky", "bubble", "prize"}) setVisible(rect(name), false);
        // The same sum as in `creditClaim`: the claim reply has only the added gold, so the
        // settled part is included here.
        showItem("items/item_1", TM::ID_GOLD, earned() + reply.data()["gold"].number());
        showItem("items/item_2", TM::ID_DIAMOND, reply.data()["diamonds"].number());
        setVisible(rect("text_status"), true);
        setText(rect("text_status"), LG::finishData::claimed);
        if (isFirstLayout_) showLargeAgainButton();
    }

    // A claim is reported as "2" for doubled or "3" for lucky. After the ad, two digits follow:
    // "201" for a doubled claim, or "202" if the player is a VIP. Other moments are left to the
    // base class.
    void track(Moment moment, ClaimKind kind) const override {
        const std::string tapped = kind == doubled ? "2" : "3";
        if (moment == Moment::claimTapped) Machine::trackPage(row_.page, GPD::TYPE_CLICK, tapped);
        else if (moment == Moment::adWatched)
            Machine::trackPage(row_.page, GPD::TYPE_CLICK, tapped + (PD::user.isVip ? "02" : "01"));
        else ResultsPanel::track(moment, kind);
    }

    const double score_;
    // Empty until the settlement reply arrives. `showRewards` uses that to tell whether there is a
    // result to show.
    Json settlement_;
    bool isFirstLayout_ = true, isLucky_ = false;
};

// Constructing this static object registers the panel under its name, together with the function
// that creates it from the match data.
Panels::Entry entry("FinishPanel4", [](const Json& finish) { return make<FinishPanel4>(finish); });
}  // namespace
