// The best prizes of a season: in its exchange, and for the king pass.

#include <algorithm>

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"
#include "src/screens/passPort/Texts.h"

namespace {
constexpr int kBest = 5, kGood = 3;  // qualities

// The rarest first, and among them what makes a skin.
std::pair<int, bool> rankOf(const AM::RewardItem& one) {
    const Item* item = GD::items[one.id];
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
        Json props = Json::list();
        for (const Json& row : exchange_["list"])
            props.push({{"id", row["propId"].integer()}, {"num", row["propNum"]}});
        std::vector<AM::RewardItem> first = Pass::sumUp({Json{{"prop", props}}});
        std::erase_if(first, [](const AM::RewardItem& one) { return rankOf(one).first != kBest; });
        std::vector<Json> royal;
        for (const Json& row : PD::passLvrewardList["list"]) royal.push_back(row["kReward"]);
        std::vector<AM::RewardItem> second = Pass::sumUp(royal);
        std::erase_if(
            second, [](const AM::RewardItem& one) { return rankOf(one).first < kGood || rankOf(one).first >= kBest; });
        std::ranges::stable_sort(second, std::ranges::greater{}, rankOf);

        Pass::RewardPreview prizes;
        prizes.build(*this, this, false);
        prizes.show(first, second);
    }

    const Json exchange_;
};

Panels::Entry entry("TXZbigAward", [](const Json& exchange) { return make<TXZbigAward>(exchange); });
}  // namespace
