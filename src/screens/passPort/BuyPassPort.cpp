// Sells the king pass of a season for money. It brings a second reward for every level, and some levels at once.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/Shop.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/passPort/Pass.h"
#include "src/screens/passPort/Texts.h"

namespace {
constexpr int kPage = 1600803;
constexpr int64_t kDay = 24 * 3600;
constexpr double kIconScale = 2.3, kSnakeScale = 1.7, kMaxNameHeight = 165;
constexpr Vec2 kCrownOnHead{300, 562};

// Two facts drive the display: whether the player owns the king pass, and whether the price is
// known. The first is read from PD::passCheckConfig and shown anew on UPDATE_TXZ_KING; the second
// comes from the shop list and fills goods_, without which buy() can't start a payment.
class BuyPassPort : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("passPort/buypassPort/buypassPort.csb");
        AM::nodeAction(node("bg"));
        AM::addSpine(node("titleNode"), "spine/passPort/qlv_wangzhezhen");
        const PassCheckConfig& pass = PD::passCheckConfig;
        // Detached, so the layout no longer shows it; showReward clones it for both rows while
        // this reference keeps it alive.
        const Ref<Node> sample = node("item")->detach();
        setText("suitText", pass.suitRewardText);
        setText("rareText", pass.rareRewardText);
        showReward("suit", pass.suitRewardProp, sample);
        showReward("rare", pass.rareRewardProp, sample);
        // a single reward is shown with its name
        if (const auto suit = AM::rewardItems(pass.suitRewardProp); suit.size() == 1) {
            // The item may be missing from the table; the name is then left empty.
            const Item* item = GD::items[suit[0].id];
            setText("suitName", item ? AM::plainName(item->itemName) : "");
        }
        auto showTerms = [this, &pass] {
            // Only levels up to the last one can be gained. With 10 levels on offer, level 55 of
            // 60 gives 5. At the last level the result is 0 and the sentence about levels is left
            // out.
            const int levels = std::min(pass.upgradeLevel, pass.maxLv - pass.level);
            setText("terms", (levels > 0 ? AM::formatText(LG::txzData::kingLevels, {levels}) : "") +
                                 AM::formatText(LG::txzData::kingTerms, {pass.kExperienceAdd, daysLeft()}));
        };
        // A new day changes the days left, and a new level changes the levels to gain, so both
        // events build the text again.
        for (const char* event : {TM::NEW_DAY, TM::UPDATE_TXZ_LEVEL}) listen(event, showTerms);
        showTerms();
        listen(TM::UPDATE_TXZ_KING, [this] { showPurchaseState(); });
        showPurchaseState();
        showPrize(GD::items[pass.leftRewardPropId]);
        onTap("buyBtn", [this] { buy(); });
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            // Lets the level track open the locks that a purchase has just queued in
            // PD::unlockWzLvNode.
            Events::dispatch(TM::UPDATE_TXZ_UNLOCK);
            close();
        });
        if (PD::TXZshopListData.size() > 0) showPrice();
        else requestPrice();
    }

private:
    // Loads the price, the only value here that the game doesn't know yet. If that fails, the buy button offers to try
    // again.
    void requestPrice() {
        auto onReply = [this](const Reply& reply) {
            if (reply.ok()) return showPrice();
            TipMg::showTip(reply.message());
            setText("price", LG::txzData::loadAgain);
        };
        // The reply is tied to the panel, since it writes into the panel's nodes.
        AM::getShopList(ifValid(this, onReply), AM::passShop);
    }

    static int64_t daysLeft() {  // including today
        // Server time is in milliseconds, endTime in seconds. The added day counts a started day
        // as a whole one: 36 hours left give 2, one hour gives 1. After the end the result stays
        // at 1.
        return std::max<int64_t>(1, (PD::passCheckConfig.endTime - PD::getServerTime() / 1000 + kDay) / kDay);
    }
    void showReward(const char* row, const Json& reward, Node* sample) {
        for (const AM::RewardItem& item : AM::rewardItems(reward)) {
            Ref<Node> cell = sample->clone();
            node(row)->addChild(cell);
            AM::showItem(cell, item.id, item.num, this);
        }
    }
    // The item can be null if the table doesn't know it; the prize's place then stays as the
    // layout has it.
    void showPrize(const Item* prize) {
        if (!prize) return;
        setText("prizeName", AM::plainName(prize->itemName));  // one character in each line
        auto name = node("prizeName");
        // Measured after the text is set, as the height depends on the name. A name 205 high
        // exceeds the limit by 40 and moves down by 20; shorter names stay.
        name->setY(name->y() - std::max(0.0, name->height() - kMaxNameHeight) / 2);
        if (prize->itemTpye == BD::SKIN_FIGHT) showSnakeAt(node("skinNode"), prize->id, kSnakeScale);
        else if (const auto icon = AM::getItemIcon(prize->id))
            AM::showItemIcon(node<Image>("Image_skin"), *icon, kIconScale);
    }
    // Called again after a purchase, so it first clears the glow and the crown's running action.
    // Without that, the endless floating would go on beside the move to the head.
    void showPurchaseState() {
        const bool isForSale = !PD::passCheckConfig.isBuy;
        node("buyBtn")->setEnabled(isForSale);
        node("glow")->removeChildren();
        auto crown = node("crown");  // floats beside the snake, and sits on its head once the player has the king pass
        crown->stopActions();
        if (isForSale) {
            AM::addSpine(node("glow"), "spine/passPort/qlv_tongxingzheng", {.playName = "anniu"});
            // Both moves are relative and cancel each other, so the crown doesn't drift away over
            // time.
            crown->run(Act::forever(Act::sequence({Act::moveBy(1, {0, 12}), Act::moveBy(1, {0, -12})})));
        } else {
            // The target is absolute, so it doesn't matter at which point the floating was
            // interrupted.
            crown->run(
                Act::together({Act::ease(Ease::bounceOut, Act::moveTo(0.6, kCrownOnHead)), Act::rotateTo(0.3, 0)}));
        }
    }
    void showPrice() {
        const Json& product = PD::TXZshopListData["list"][0];
        goods_ = Purchase::of(product);
        // An id of 0 means that there is no product to buy. The price stays unset, and the next
        // tap on the buy button asks for the list again.
        if (goods_.id == 0) return;
        setText("price", "￥" + product["price"].text());
        setText("oriPrice", "￥" + product["oriPrice"].text());
        // The old price appears only if it is higher than the present one.
        setVisible("oriPrice", product["oriPrice"].number() > product["price"].number());
    }

    void buy() {
        if (goods_.id == 0) return requestPrice();
        const PassCheckConfig& offer = PD::passCheckConfig;
        // the season is over; the reply brings the next one
        if (PD::getServerTime_Sec() > offer.endTime) return AM::getLevelrewardList();
        Pass::trackClick(kPage, "1");
        // The season goes along with the payment.
        goods_.expandData = {{"stage", offer.stage}};
        // Season and suit are captured by value, because PD::passCheckConfig may hold the next
        // season by the time the payment is settled. The panel passed in can be null, so
        // everything before that check must work without it.
        auto onPaid = [season = offer.stage, suit = offer.suitRewardProp](BuyPassPort* panel) {
            // If the season has changed meanwhile, its pass must not be marked as bought. The
            // award is still shown below.
            if (PassCheckConfig& pass = PD::passCheckConfig; pass.stage == season) {
                pass.isBuy = true;
                // Queues the king locks of every level reached so far; LevelRewards::showUnlocked
                // opens them and empties the queue.
                for (int level = 1; level <= pass.level; ++level) PD::unlockWzLvNode.push_back(level);
                Events::dispatch(TM::UPDATE_TXZ_KING);
                // the king pass also adds levels
                AM::getLevelrewardList([] { Events::dispatch(TM::UPDATE_TXZ_LEVEL); });
            }
            // A new skin is shown on its own stage. If the player has owned it already, the offer has listed other
            // goods instead.
            Json won = suit;
            const Item* skin = GD::items[won["prop"][0]["id"].integer()];
            if (skin && skin->itemTpye == BD::SKIN_FIGHT) won.set("style", 2);
            AM::showCommonAward(won, {.callback = UpDressMg::askAfterPayment, .hidden = !panel});
            AM::checkEvaluateSave(PD::evaluateType::recharge4);
            if (!panel) return;
            Pass::trackClick(kPage, "2");
            TipMg::showTip(LG::buySuccess);
        };
        // When the outcome of the payment is unknown, the pass is loaded again instead of being
        // marked as bought here.
        PMG::buy(this, goods_, onPaid, {.onUncertain = AM::refreshPassPort});
    }

    // Set by showPrice. Its id tells buy() whether to pay or to ask for the price first.
    Purchase goods_;
};

Panels::Entry entry("BuyPassPort", [](const Json&) { return make<BuyPassPort>(); });
}  // namespace
