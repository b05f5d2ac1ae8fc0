// Shows the best prizes of a season, from its shop and from the king pass.

#include <algorithm>

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"
#include "src/screens/passPort/Texts.h"

namespace {
// Registers a panel that lists the best rewards of a season in two groups. When it opens, it loads
// its layout, wires its buttons and builds the lists: the rows handed to it and the king rewards
// of the pass levels are each added up by Pass::sumUp, filtered by the quality that rankOf finds,
// and given to one RewardPreview. The first group keeps quality 5 alone, the second keeps 3 and 4.
constexpr int kBestQuality = 5, kGoodQuality = 3;

// Ranks rewards by quality. At the same quality, pieces of a skin rank higher.
std::pair<int, bool> rankOf(const AM::RewardItem& reward) {
    // An id without an item gives a null pointer here. Such a reward ranks as quality 0, so both
    // filters in show() drop it.
    const Item* item = GD::items[reward.id];
    return item ? std::pair(item->quality, item->skin != 0) : std::pair(0, false);
}

class TXZbigAward : public BaseGame {
public:
    explicit TXZbigAward(const Json& exchange) : exchange_(exchange) {}

    void onEnter() override {
        load("passPort/bigAward.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_close", [this] { close(); });
        onTap("upgradeBtn", [this] { AM::openBuyPassportPanel(this); });
        listen(TM::UPDATE_TXZ_KING, [this] { showUpgrade(); });
        showUpgrade();
        setText("kingHead",
                LG::txzData::willGet[0] + std::to_string(PD::passCheckConfig.maxLv) + LG::txzData::willGet[1]);
        show();
    }

private:
    void showUpgrade() { setVisible("upgradeBtn", !PD::passCheckConfig.isBuy); }

    void show() {
        // Rebuilds the rows in the shape of a reward, an object whose "prop" lists ids and
        // numbers, so that sumUp can take them like the level rewards.
        Json props = Json::list();
        for (const Json& row : exchange_["list"])
            props.push({{"id", row["propId"].integer()}, {"num", row["propNum"]}});
        std::vector<AM::RewardItem> shopPrizes = Pass::sumUp({Json{{"prop", props}}});
        std::erase_if(shopPrizes, [](const AM::RewardItem& reward) { return rankOf(reward).first != kBestQuality; });
        std::vector<Json> kingRewards;
        for (const Json& row : PD::passLvrewardList["list"]) kingRewards.push_back(row["kReward"]);
        std::vector<AM::RewardItem> kingPrizes = Pass::sumUp(kingRewards);
        std::erase_if(kingPrizes, [](const AM::RewardItem& reward) {
            return rankOf(reward).first < kGoodQuality || rankOf(reward).first >= kBestQuality;
        });
        // Pairs compare quality first and the skin flag second: (4, true) comes before (4, false),
        // which comes before (3, true). Equal ranks keep the order that sumUp gave them.
        std::ranges::stable_sort(kingPrizes, std::ranges::greater{}, rankOf);

        Pass::RewardPreview prizes;
        prizes.build(*this, this, false);
        prizes.show(shopPrizes, kingPrizes);
    }

    const Json exchange_;
};

Panels::Entry entry("TXZbigAward", [](const Json& exchange) { return make<TXZbigAward>(exchange); });
}  // namespace
