// So many diamonds are missing: the smallest pack that brings them, without the whole shop around it. Who holds as many
// colourful ones exchanges those instead.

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
constexpr int kPictures = 8;

// Whoever opens it hears when the player leaves (Panels::ask).
class BuyDiamondPanel : public BaseGame {
public:
    explicit BuyDiamondPanel(const Json& para) : need_(para["need"].number()) {}

    void onEnter() override {
        load("buyDiamond/buyDiamond.csb");
        AM::nodeAction(node("bg"));
        for (const char* leaves : {"cancelBtn", "closeBtn"}) onTap(leaves, [this] { decide(true); });
        onTap("sureBtn", [this] { buy(); });
        for (const char* hidden : {"iconNode", "diamond"}) setVisible(hidden, false);
        if (PD::shopListData.size() > 0) return showPack();
        auto answered = [this](const Reply& reply) {
            if (reply.ok()) showPack();
            else TipMg::showTip(reply.message());
        };
        loadWithRetry(this, [this, answered] { AM::getShopList(ifValid(this, answered)); });
    }

private:
    // The first that is enough, else the last.
    void showPack() {
        for (const char* shown : {"iconNode", "diamond"}) setVisible(shown, true);
        const std::vector<PD::DiamondPack> packs = PD::diamondPacks();
        if (packs.empty()) return;
        auto enough = std::ranges::find_if(packs, [this](const PD::DiamondPack& pack) { return pack.sum() >= need_; });
        if (enough == packs.end()) --enough;
        pack_ = *enough;
        const std::string number = std::to_string(std::min(int(enough - packs.begin()) + 1, kPictures));
        const std::string clip = "animation" + number;
        if (PM.isColor) node("iconNode")->add<Image>("cz_" + number + ".png");
        else AM::addSpine(node("iconNode"), "spine/shop/sc_jm_zs", {.playName = clip});
        setText("diamond", Json(pack_->sum()).text() + (PM.isColor ? "cz" : "zs"));
        setText("sureBtn/money", "￥" + pack_->goods.price.text());
        setVisible("enough", pack_->sum() >= need_);
    }

    void buy() {
        if (!pack_) return;
        PMG::buy(this, pack_->goods,
                 [sum = pack_->sum(), need = std::max(1.0, std::ceil(need_)),
                  colourful = PM.isColor](BuyDiamondPanel* here) {
                     if (colourful) PM.colorfulDiamonds += sum, exchange(std::min(need, sum));
                     else PD::setDiamond(sum, true);
                     AM::checkEvaluateSave(PD::evaluateType::recharge1);
                     if (here) TipMg::showTip(LG::buySuccess);
                 },
                 {.onUncertain = [] { AM::getShopList(); }});
    }
    // Colourful diamonds pay for nothing themselves.
    static void exchange(double num) {
        auto book = [num](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            PM.colorfulDiamonds -= num;
            PD::setDiamond(num, true);
        };
        Machine::requestMsg("colorful_exchange", {{"num", num}}, book, {.changesAccount = true});
    }

    const double need_;
    std::optional<PD::DiamondPack> pack_;
};

Panels::Entry entry("BuyDiamondPanel", [](const Json& para) -> Ref<BaseGame> {
    const double need = para["need"].number();
    if (PM.isColor && need > 0 && need <= PM.colorfulDiamonds) return Panels::create("ShopColorCashPanel", para);
    return make<BuyDiamondPanel>(para);
});
}  // namespace
