// Colourful diamonds become diamonds, one for one.

#include <algorithm>
#include <cmath>

#include "engine/text/TextField.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/shop/Shop.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/shop/Texts.h"

namespace {
constexpr int kPage = 1603000, kOutcome = 1603001;

class ShopColorCashPanel : public BaseGame {
public:
    explicit ShopColorCashPanel(const Json& para) : first_(std::max(1, int(std::ceil(para["need"].number())))) {}

    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("shop/colorCash.csb");
        AM::nodeAction(node("bg"));
        count_.build({.minusButton = node("in/btn_sub"),
                      .plusButton = node("in/btn_add"),
                      .number = node("in/tf"),
                      .stepped = [] { Machine::trackPage(kPage, GPD::TYPE_CLICK, "2"); },
                      .singleStep = true});
        showBalances();
        count_.set(first_);
        node("in/btn_addall")->onClick([this] { count_.set(int(PM.colorfulDiamonds)); });
        listen(TM::ACCOUNT_RELOADED, [this] {
            showBalances();
            count_.set(count_.count());
        });
        node("btn_dh")->onClick([this] { exchange(); });
        node("btn_close")->onClick([this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
    }

private:
    void showBalances() {
        setText("cz/v", Json(PM.colorfulDiamonds).text());
        setText("zs/v", PD::user.diamond_str);
        count_.limit(1, int(PM.colorfulDiamonds));
    }

    void exchange() {
        const bool typed = !node<TextField>("in/tf")->text().empty();  // else the server says what is missing
        if (typed) count_.set(count_.count());
        const int num = count_.count();
        auto book = [num](const Reply& reply) {
            if (!reply.ok()) return;
            PM.colorfulDiamonds -= num;
            PD::setDiamond(num, true);
        };
        auto show = [this](const Reply& reply) {
            Machine::trackPage(kOutcome, GPD::TYPE_CLICK, reply.ok() ? "1" : "2");
            if (reply.unanswered()) AM::getShopList(ifValid(this, [this](const Reply&) { showBalances(); }));
            if (!reply.ok()) return TipMg::showTip(reply.message());
            TipMg::showTip(LG::shopColorCashData::exchangeTip);
            showBalances();
            count_.set(1);
        };
        Machine::claim(node("btn_dh"), "colorful_exchange", typed ? Json{{"num", num}} : Json::object(),
                       {.apply = book, .show = show});
    }

    const int first_;  // so many are needed
    CountStepper count_;
};

Panels::Entry entry("ShopColorCashPanel", [](const Json& para) { return make<ShopColorCashPanel>(para); });
}  // namespace
