// Offers the smallest pack of diamonds that covers what the player lacks. If the player has as many colourful diamonds,
// the exchange opens instead.

#include <algorithm>
#include <cmath>

#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Languages.h"
#include "src/features/payment/PayManage.h"
#include "src/features/shop/Shop.h"
#include "src/features/storeRating/Rating.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"

namespace {
// Pictures and clips are numbered from 1 up to this. Later packs share the last one.
constexpr int kPictures = 8;

// Closing the window counts as a decision, for callers of Panels::openForDecision.
class BuyDiamondPanel : public BaseGame {
public:
    explicit BuyDiamondPanel(const Json& para) : need_(para["need"].number()) {}

    void onEnter() override {
        load("buyDiamond/buyDiamond.csb");
        AM::nodeAction(node("bg"));
        for (const char* button : {"cancelBtn", "closeBtn"}) onTap(button, [this] { decide(true); });
        onTap("sureBtn", [this] { buy(); });
        // Hidden until a pack is known, so that a slow or failed request shows no empty offer.
        for (const char* part : {"iconNode", "diamond"}) setVisible(part, false);
        // A list that was loaded earlier is used as it is, without a request.
        if (PD::shopListData.size() > 0) return showPack();
        auto onReply = [this](const Reply& reply) {
            if (reply.ok()) showPack();
            else TipMg::showTip(reply.message());
        };
        // The reply may come after the window has closed. ifValid drops it then, since showPack()
        // needs the nodes.
        loadWithRetry(this, [this, onReply] { AM::getShopList(ifValid(this, onReply)); });
    }

private:
    // Shows the first pack that is enough, or else the last one.
    void showPack() {
        for (const char* part : {"iconNode", "diamond"}) setVisible(part, true);
        const std::vector<PD::DiamondPack> packs = PD::diamondPacks();
        // Leaves pack_ empty, which turns buy() into a no-op. It also protects the step back from
        // the end below, which needs at least one pack.
        if (packs.empty()) return;
        // The first match is the smallest only if the packs come in ascending order. With packs of
        // 60, 300 and 980, a need of 100 picks 300, and a need of 2000 falls back to 980.
        auto smallest =
            std::ranges::find_if(packs, [this](const PD::DiamondPack& pack) { return pack.sum() >= need_; });
        if (smallest == packs.end()) --smallest;
        pack_ = *smallest;
        // The third pack gets number 3, the tenth gets 8.
        const std::string number = std::to_string(std::min(int(smallest - packs.begin()) + 1, kPictures));
        const std::string clip = "animation" + number;
        if (PM.isColor) node("iconNode")->add<Image>("cz_" + number + ".png");
        else AM::addSpine(node("iconNode"), "spine/shop/sc_jm_zs", {.playName = clip});
        setText("diamond", Json(pack_->sum()).text() + (PM.isColor ? "cz" : "zs"));
        setText("sureBtn/money", "￥" + pack_->goods.price.text());
        // Hidden only when the fallback to the last pack was taken.
        setVisible("enough", pack_->sum() >= need_);
    }

    void buy() {
        if (!pack_) return;
        // The purchase can finish after the window has closed, and `screen` is null then. The
        // callback therefore works on copies of the values and doesn't capture `this`. The copy of
        // isColor also keeps the kind of diamonds as it was at the tap. The need is rounded up and
        // is at least 1: 12.3 becomes 13, and 0 becomes 1.
        PMG::buy(this, pack_->goods,
                 [sum = pack_->sum(), need = std::max(1.0, std::ceil(need_)),
                  isColourful = PM.isColor](BuyDiamondPanel* screen) {
                     if (isColourful) {
                         PM.colorfulDiamonds += sum;
                         // Exchanges only what is needed, and no more than was bought. With a need
                         // of 100, a pack of 300 leaves 200 colourful diamonds, while a pack of 60
                         // is exchanged whole.
                         exchange(std::min(need, sum));
                     } else {
                         PD::setDiamond(sum, true);
                     }
                     AM::checkEvaluateSave(PD::evaluateType::recharge1);
                     if (screen) TipMg::showTip(LG::buySuccess);
                 },
                 {.onUncertain = [] { AM::getShopList(); }});
    }
    // Prices are in diamonds, so the player can't pay with colourful ones.
    static void exchange(double num) {
        auto onReply = [num](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            // Both balances change only after the server has agreed. If it refuses, the player
            // keeps the colourful diamonds.
            PM.colorfulDiamonds -= num;
            PD::setDiamond(num, true);
        };
        Machine::requestMsg("colorful_exchange", {{"num", num}}, onReply, {.changesAccount = true});
    }

    const double need_;
    // Empty until showPack() has found a pack.
    std::optional<PD::DiamondPack> pack_;
};

Panels::Entry entry("BuyDiamondPanel", [](const Json& para) -> Ref<BaseGame> {
    const double need = para["need"].number();
    // Needs a positive amount that is fully covered: a need of 50 with 80 colourful diamonds opens
    // the exchange, a need of 90 opens the packs. Without a need, the packs open too.
    if (PM.isColor && need > 0 && need <= PM.colorfulDiamonds) return Panels::create("ShopColorCashPanel", para);
    return make<BuyDiamondPanel>(para);
});
}  // namespace
