// The window with the rewards of a family season for each rank, and those that the player's own family would get.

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
constexpr double kSlotWidth = 90, kTagWidth = 64, kRightEdge = 850, kSlotY = 48, kBottomSpace = 10;
// Compared with the "tag" number of a reward in the reply, so these values must stay equal to the
// server's.
enum Tag { season = 2, leader = 3 };

// "rankMax" is the best rank and so the smaller number: 4 as "rankMax" and 10 as "rankMin" give
// the range 4-10. Both ends belong to it.
struct RankRange {
    explicit RankRange(const Json& row)
        : first(row["rankMax"].integer()), last(row["rankMin"].integer()), rewards(row["rewards"]) {}
    int64_t first, last;
    Json rewards;
};

// Lists the rewards for each range of ranks and, in a separate row, those for the player's family.
// That row needs both the reply with the ranges and the family's own data, which can arrive in
// either order, so `showOwn` is tried after each of them.
class RankFamilyRewardPanel : public BaseGame {
public:
    void onEnter() override {
        load("rank/csb/rankJiazuRankReward.csb");
        AM::nodeAction(node("bg"));
        onTap("closeBtn", [this] { close(); });
        // Taken out of the layout but kept by this reference, because `showRewards` clones it for
        // each item.
        rewardSample_ = node("ImgIcon")->detach();
        ranges_.build({.host = node("tabViewNode"), .endPadding = kBottomSpace, .muted = true},
                      [this](ListCell& cell, const RankRange& range) {
                          // Must come before the changes for a range below, which override the
                          // medal and text that it sets from the last rank alone.
                          AM::showBoardRank(cell, range.last);
                          const std::string last = std::to_string(range.last);
                          const bool isSingleRank = range.first == range.last;
                          cell.setText("txt_rank", isSingleRank ? last : std::to_string(range.first) + "-" + last);
                          if (isSingleRank) return showRewards(cell.node("RewardNode"), range.rewards);
                          cell.setVisible("img_rank", false);  // only single ranks have a medal
                          cell.setVisible("txt_rank", true);
                          showRewards(cell.node("RewardNode"), range.rewards);
                      });
        ranges_.list()->table().setBounce(false);
        setVisible("Image_item_my", false);
        // Registered before the request at the end of this method is sent, so the reply finds its
        // listener.
        listen(TM::getID(Messages::FAMILY_RANK_REWARDS), [this](const Event& event) {
            std::vector<RankRange> ranges;
            const Json reply = Json::parse(event.value.text());
            for (const Json& row : reply["families"]) ranges.emplace_back(row);
            ranges_.show(std::move(ranges));
            // Set after the ranges are stored, since `showOwn` searches them. Until then an update
            // of the family is ignored.
            loaded_ = true;
            showOwn();
        });
        listen(FM::MMFAMILY_UPDATE, [this] {
            if (loaded_) showOwn();
        });
        auto request = [this] {
            loadWithRetry(this, [] {
                SocketClient::sendData(
                    {.key = Messages::FAMILY_RANK_REWARDS, .value = Json::object(), .tip = "赛季奖励"});
            });
        };
        // Asks again after each new connection. A second reply does no harm, as it replaces the
        // ranges instead of adding to them.
        listen(FM::CONNECTED, request);
        request();
    }

private:
    void showRewards(CheckedPtr<Node> place, const Json& rewards) {
        // Cells and the own row are filled repeatedly, so the items of the previous call have to
        // go first.
        place->removeChildren();
        double x = kRightEdge - kSlotWidth;
        for (const Json& reward : rewards) {
            Ref<Node> slot = rewardSample_->clone();
            slot->setVisible(true);
            slot->setPosition({x, kSlotY});
            place->addChild(slot);
            const ByName parts(slot);
            AM::showItem(parts.node("iconbg"), reward["itemId"].integer(), reward["itemNum"], this);
            const int64_t tag = reward["tag"].integer();
            const bool tagged = tag == season || tag == leader;
            parts.setVisible("saiji", tagged);
            parts.setText("saijiText", tag == season ? "赛季" : "族长");
            // Items run from right to left. The first is at 850 - 90 = 760, and the next at 670,
            // or at 606 if the first has a tag.
            x -= kSlotWidth + (tagged ? kTagWidth : 0);  // room for the tag beside the item
        }
    }

    void showOwn() {
        const MySelfFamilyVo* family = FM::FamilyModel.getMyFamilyVo();
        if (PD::ownFamily() && !family) return;  // the family's data haven't arrived yet
        // Rank 0 stands for both no family and a family without a rank. The texts below tell the
        // two apart with `PD::ownFamily()`.
        const int64_t rank = family ? family->family.rankId : 0;
        setVisible("Image_item_my", true);
        const ByName own(node("Image_item_my"));
        own.setVisible("Panel_left", rank > 0);
        own.setVisible("myRankLeftText", rank < 1);
        own.setVisible("myRankRightText", rank < 1);
        own.setText("myRankLeftText", PD::ownFamily() ? LG::familyNotRanked : LG::noFamily);
        own.setText("myRankRightText", PD::ownFamily() ? LG::familyMustRank : LG::joinAFamily);
        // Stays empty if no range contains the rank, and `showRewards` then just clears the place.
        Json rewards = Json::list();
        for (const RankRange& range : ranges_.records())
            if (rank >= range.first && rank <= range.last) rewards = range.rewards;
        if (rank > 0) AM::showBoardRank(ByName(own.node("Panel_left")), rank);
        showRewards(own.node("RewardNode"), rewards);
    }

    Ref<Node> rewardSample_;
    ListOf<RankRange> ranges_;
    bool loaded_ = false;
};

// Registers the window when the program starts. The name must match the one that `BoardView`
// passes to `Panels::open`.
Panels::Entry entry("RankFamilyRewardPanel", [](const Json&) { return make<RankFamilyRewardPanel>(); });
}  // namespace
