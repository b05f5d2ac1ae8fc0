// The king pass: a second reward for every level, for money.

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
constexpr double kSkinScale = 2.3, kSeatedSkinScale = 1.7, kNameHeight = 165;
constexpr Vec2 kCrowned{300, 562};

class BuyPassPort : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("passPort/buypassPort/buypassPort.csb");
        AM::nodeAction(node("bg"));
        AM::addSpine(node("titleNode"), "spine/passPort/qlv_wangzhezhen");
        const PassCheckConfig& pass = PD::passCheckConfig;
        const Ref<Node> sample = node("item")->detach();
        setText("suitText", pass.suitRewardText);
        setText("rareText", pass.rareRewardText);
        showReward("suit", pass.suitRewardProp, sample);
        showReward("rare", pass.rareRewardProp, sample);
        if (const auto suit = AM::rewardItems(pass.suitRewardProp); suit.size() == 1) {  // a single one has a name
            const Item* item = GD::items[suit[0].id];
            setText("suitName", item ? AM::plainName(item->itemName) : "");
        }
        auto tellTerms = [this, &pass] {
            const int levels = std::min(pass.upgradeLevel, pass.maxLv - pass.level);
            setText("terms", (levels > 0 ? AM::formatText(LG::txzData::kingLevels, {levels}) : "") +
                                 AM::formatText(LG::txzData::kingTerms, {pass.kExperienceAdd, daysLeft()}));
        };
        for (const char* reason : {TM::NEW_DAY, TM::UPDATE_TXZ_LEVEL}) listen(reason, tellTerms);
        tellTerms();
        listen(TM::UPDATE_TXZ_KING, [this] { showBuyable(); });
        showBuyable();
        showPrize(GD::items[pass.leftRewardPropId]);
        onTap("buyBtn", [this] { buy(); });
        onTap("btn_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            Events::dispatch(TM::UPDATE_TXZ_UNLOCK);
            close();
        });
        PD::TXZshopListData.size() > 0 ? showPrice() : requestPrice();
    }

private:
    // All but the price is known: when that doesn't come, its button offers to ask again.
    void requestPrice() {
        auto answered = [this](const Reply& reply) {
            if (reply.ok()) return showPrice();
            TipMg::showTip(reply.message());
            setText("price", LG::txzData::loadAgain);
        };
        AM::getShopList(ifValid(this, answered), AM::passShop);
    }

    static int64_t daysLeft() {  // today counts
        return std::max<int64_t>(1, (PD::passCheckConfig.endTime - PD::getServerTime() / 1000 + kDay) / kDay);
    }
    void showReward(const char* row, const Json& reward, Node* sample) {
        for (const AM::RewardItem& goods : AM::rewardItems(reward)) {
            Ref<Node> cell = sample->clone();
            node(row)->addChild(cell);
            AM::showItem(cell, goods.id, goods.num, this);
        }
    }
    void showPrize(const Item* prize) {
        if (!prize) return;
        setText("prizeName", AM::plainName(prize->itemName));  // one sign below the other
        auto name = node("prizeName");
        name->setY(name->y() - std::max(0.0, name->height() - kNameHeight) / 2);
        if (prize->itemTpye == BD::SKIN_FIGHT) showSnakeAt(node("skinNode"), prize->id, kSeatedSkinScale);
        else if (const auto icon = AM::getItemIcon(prize->id))
            AM::showItemIcon(node<Image>("Image_skin"), *icon, kSkinScale);
    }
    void showBuyable() {
        const bool open = !PD::passCheckConfig.isBuy;
        node("buyBtn")->setEnabled(open);
        node("glow")->removeChildren();
        auto crown = node("crown");  // beside the snake, and on its head once it is king
        crown->stopActions();
        if (open) {
            AM::addSpine(node("glow"), "spine/passPort/qlv_tongxingzheng", {.playName = "anniu"});
            crown->run(Act::forever(Act::sequence({Act::moveBy(1, {0, 12}), Act::moveBy(1, {0, -12})})));
        } else {
            crown->run(Act::together({Act::ease(Ease::bounceOut, Act::moveTo(0.6, kCrowned)), Act::rotateTo(0.3, 0)}));
        }
    }
    void showPrice() {
        const Json& product = PD::TXZshopListData["list"][0];
        goods_ = Purchase::of(product);
        if (goods_.id == 0) return;
        setText("price", "￥" + product["price"].text());
        setText("oriPrice", "￥" + product["oriPrice"].text());
        setVisible("oriPrice", product["oriPrice"].number() > product["price"].number());
    }

    void buy() {
        if (goods_.id == 0) return requestPrice();
        const PassCheckConfig& offered = PD::passCheckConfig;
        if (PD::getServerTime_Sec() > offered.endTime) return AM::getLevelrewardList();  // it tells of the next season
        Pass::trackClick(kPage, "1");
        goods_.expandData = {{"stage", offered.stage}};
        auto paid = [season = offered.stage, suit = offered.suitRewardProp](BuyPassPort* here) {
            if (PassCheckConfig& pass = PD::passCheckConfig; pass.stage == season) {
                pass.isBuy = true;
                for (int level = 1; level <= pass.level; ++level) PD::unlockWzLvNode.push_back(level);
                Events::dispatch(TM::UPDATE_TXZ_KING);
                AM::getLevelrewardList([] { Events::dispatch(TM::UPDATE_TXZ_LEVEL); });  // it brings levels, too
            }
            // The season's skin comes on its stage; in place of one that is owned, what the offer said.
            Json won = suit;
            const Item* skin = GD::items[won["prop"][0]["id"].integer()];
            if (skin && skin->itemTpye == BD::SKIN_FIGHT) won.set("style", 2);
            AM::showCommonAward(won, {.callback = UpDressMg::askAfterPayment, .hidden = !here});
            AM::checkEvaluateSave(PD::evaluateType::recharge4);
            if (!here) return;
            Pass::trackClick(kPage, "2");
            TipMg::showTip(LG::buySuccess);
        };
        PMG::buy(this, goods_, paid, {.onUncertain = AM::refreshPassPort});
    }

    Purchase goods_;
};

Panels::Entry entry("BuyPassPort", [](const Json&) { return make<BuyPassPort>(); });
}  // namespace
