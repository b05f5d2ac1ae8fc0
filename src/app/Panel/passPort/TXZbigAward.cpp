// The best prizes of a season: in its exchange, and for the king pass.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "src/app/Panel/passPort/Pass.h"
#include "src/app/Panel/passPort/Texts.h"
#include "src/app/Player/SeasonPass.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/Panels.h"
#include "src/app/Tools/TagMg.h"

namespace {
// Shows two grids of prizes in one scroll view: quality 5 from the exchange list handed in, and
// below it qualities 3 and 4 from the king rewards of all levels. Pass::sumUp turns the rows into
// goods, keep() sifts them by quality, and Pass::showGrid returns each grid's height, from which
// show() works out the positions. The upgrade button is shown only while the king pass is not
// bought.
constexpr int kBest = 5, kGood = 3;  // qualities
constexpr double kHead = 59;

// Both bounds are inclusive. Goods whose id is not in GD::items are dropped as well.
void keep(std::vector<AM::Goods>& goods, int from, int to) {
    std::erase_if(goods, [=](const AM::Goods& one) {
        const Item* item = GD::items[one.id];
        return !item || item->quality < from || item->quality > to;
    });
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
        setText("secondHead",
                LG::txzData::willGet[0] + std::to_string(PD::passCheckConfig.maxLv) + LG::txzData::willGet[1]);
        show();
    }

private:
    void showUpgrade() { setVisible("upgradeBtn", !PD::passCheckConfig.isBuy); }

    void show() {
        Json props = Json::list();
        // Recast as id and num under "prop", so that Pass::sumUp can take the exchange rows as it
        // takes the king rewards.
        for (const Json& row : exchange_["list"])
            props.push({{"id", row["propId"].integer()}, {"num", row["propNum"]}});
        std::vector<AM::Goods> first = Pass::sumUp({Json{{"prop", props}}});
        keep(first, kBest, kBest);
        std::vector<Json> royal;
        for (const Json& row : PD::passLvrewardList["list"]) royal.push_back(row["kReward"]);
        std::vector<AM::Goods> second = Pass::sumUp(royal);
        keep(second, kGood, kBest - 1);

        auto view = node<ScrollView>("preview");
        // Taken out of the layout but held by the Ref, as both grids are built from it.
        const Ref<Node> sample = node("item")->detach();
        Node *above = view->add<Node>(), *below = view->add<Node>();
        // Anchored at the lower left, because the positions below are lower edges.
        for (Node* part : {above, below}) part->setAnchor({0, 0});
        const double high = Pass::showGrid(above, sample, first, this, false),
                     low = Pass::showGrid(below, sample, second, this, false);
        // Grids of 300 and 400 with two headings of 59 need 818. The upper grid then starts at 459
        // and the lower at 0. If the view is taller, its own height counts and the content hangs
        // from the top.
        const double height = std::max(view->height(), high + low + 2 * kHead), middle = view->width() / 2;
        view->setInnerSize({view->width(), height});
        for (const auto& [head, y] :
             {std::pair{"firstHead", height - kHead / 2}, {"secondHead", height - high - 1.5 * kHead}}) {
            node(head)->moveTo(view->content());
            node(head)->setPosition({middle, y});
        }
        above->setPosition({0, height - kHead - high});
        below->setPosition({0, height - high - 2 * kHead - low});
        view->setPercent({0, 0});
    }

    const Json exchange_;
};

Panels::Entry entry("TXZbigAward", [](const Json& exchange) { return make<TXZbigAward>(exchange); });
}  // namespace
