// What the places of a family season are paid, and what the player's own family would get.

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/features/family/Family.h"
#include "src/features/family/FamilyModel.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/rank/Texts.h"

namespace {
constexpr double kSlot = 90, kTag = 64, kFirstSlot = 850, kSlotY = 48, kLast = 10;
enum Tag { season = 2, leader = 3 };

struct Tier {
    explicit Tier(const Json& row)
        : best(row["rankMax"].integer()), last(row["rankMin"].integer()), rewards(row["rewards"]) {}
    int64_t best, last;
    Json rewards;
};

class RankFamilyRewardPanel : public BaseGame {
public:
    void onEnter() override {
        load("rank/csb/rankJiazuRankReward.csb");
        AM::nodeAction(node("bg"));
        onTap("closeBtn", [this] { close(); });
        slot_ = node("ImgIcon")->detach();
        tiers_.build({.host = node("tabViewNode"), .last = kLast, .muted = true},
                     [this](ListCell& cell, const Tier& tier) {
                         AM::showBoardRank(cell, tier.last);
                         const std::string last = std::to_string(tier.last);
                         const bool one = tier.best == tier.last;
                         cell.setText("txt_rank", one ? last : std::to_string(tier.best) + "-" + last);
                         if (one) return showRewards(cell.node("RewardNode"), tier.rewards);
                         cell.setVisible("img_rank", false);  // a medal is for one place
                         cell.setVisible("txt_rank", true);
                         showRewards(cell.node("RewardNode"), tier.rewards);
                     });
        tiers_.list()->table().setBounce(false);
        setVisible("Image_item_my", false);
        listen(TM::getID(Messages::FAMILY_RANK_REWARDS), [this](const Event& event) {
            std::vector<Tier> tiers;
            const Json told = Json::parse(event.value.text());
            for (const Json& row : told["families"]) tiers.emplace_back(row);
            tiers_.show(std::move(tiers));
            loaded_ = true;
            showOwn();
        });
        listen(FM::MMFAMILY_UPDATE, [this] {
            if (loaded_) showOwn();
        });
        loadWithRetry(this, [=, this] {
            SocketClient::sendData({.key = Messages::FAMILY_RANK_REWARDS, .value = Json::object(), .tip = "赛季奖励"});
        });
    }

private:
    void showRewards(Node* place, const Json& rewards) {
        place->removeChildren();
        double x = kFirstSlot - kSlot;
        for (const Json& reward : rewards) {
            Ref<Node> slot = slot_->clone();
            slot->setVisible(true);
            slot->setPosition({x, kSlotY});
            place->addChild(slot);
            const ByName parts(slot);
            AM::showItem(parts.node("iconbg"), reward["itemId"].integer(), reward["itemNum"], this);
            const int64_t tag = reward["tag"].integer();
            const bool tagged = tag == season || tag == leader;
            parts.setVisible("saiji", tagged);
            parts.setText("saijiText", tag == season ? "赛季" : "族长");
            x -= kSlot + (tagged ? kTag : 0);  // beside the prize
        }
    }

    void showOwn() {
        const MySelfFamilyVo* family = FM::FamilyModel.getMyFamilyVo();
        if (PD::ownFamily() && !family) return;  // not told yet
        const int64_t place = family ? family->family.rankId : 0;
        setVisible("Image_item_my", true);
        const ByName own(node("Image_item_my"));
        own.setVisible("Panel_left", place > 0);
        own.setVisible("myRankLeftText", place < 1);
        own.setVisible("myRankRightText", place < 1);
        own.setText("myRankLeftText", PD::ownFamily() ? LG::familyNotRanked : LG::noFamily);
        own.setText("myRankRightText", PD::ownFamily() ? LG::familyMustRank : LG::joinAFamily);
        Json rewards = Json::list();
        for (const Tier& tier : tiers_.records())
            if (place >= tier.best && place <= tier.last) rewards = tier.rewards;
        if (place > 0) AM::showBoardRank(ByName(own.node("Panel_left")), place);
        showRewards(own.node("RewardNode"), rewards);
    }

    Ref<Node> slot_;  // of one reward
    ListOf<Tier> tiers_;
    bool loaded_ = false;
};

Panels::Entry entry("RankFamilyRewardPanel", [](const Json&) { return make<RankFamilyRewardPanel>(); });
}  // namespace
