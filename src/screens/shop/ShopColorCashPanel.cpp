// Exchanges colourful diamonds for diamonds, one for one.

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
// Lets the player pick a number of colourful diamonds and swaps them. showBalances() writes both
// balances and also sets the limits of the stepper, so it runs before a new count is set.
// exchange() sends the count and splits the reply in two: one function changes the balances, the
// other updates the window.
constexpr int kPage = 1603000, kResultPage = 1603001;

class ShopColorCashPanel : public BaseGame {
public:
    // The count is rounded up and is at least 1: a need of 2.3 gives 3, and a need of 0 gives 1.
    explicit ShopColorCashPanel(const Json& para) : initialCount_(std::max(1, int(std::ceil(para["need"].number())))) {}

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
        count_.set(initialCount_);
        node("in/btn_addall")->onClick([this] { count_.set(int(PM.colorfulDiamonds)); });
        listen(TM::ACCOUNT_RELOADED, [this] {
            showBalances();
            // Sets the same count again because the limits may have changed with the balance.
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
        // The cast cuts off fractions, so only whole diamonds can be exchanged.
        count_.limit(1, int(PM.colorfulDiamonds));
    }

    void exchange() {
        // Without a number, the server's refusal tells the player what to do.
        const bool hasNumber = !node<TextField>("in/tf")->text().empty();
        if (hasNumber) count_.set(count_.count());
        const int num = count_.count();
        // Uses no member of the window, just the captured count. An exchange of 30 takes 30 from
        // the colourful balance and passes 30 on as diamonds.
        auto applyReply = [num](const Reply& reply) {
            if (!reply.ok()) return;
            PM.colorfulDiamonds -= num;
            PD::setDiamond(num, true);
        };
        auto showReply = [this](const Reply& reply) {
            Machine::trackPage(kResultPage, GPD::TYPE_CLICK, reply.ok() ? "1" : "2");
            // Without an answer, it is unknown whether the exchange took place, so the balances
            // are fetched again.
            if (reply.unanswered()) AM::getShopList(ifValid(this, [this](const Reply&) { showBalances(); }));
            if (!reply.ok()) return TipMg::showTip(reply.message());
            TipMg::showTip(LG::shopColorCashData::exchangeTip);
            // Must come before the count is reset, since the smaller balance lowers the limit.
            showBalances();
            count_.set(1);
        };
        Machine::claim(node("btn_dh"), "colorful_exchange", hasNumber ? Json{{"num", num}} : Json::object(),
                       {.apply = applyReply, .show = showReply});
    }

    const int initialCount_;
    CountStepper count_;
};

Panels::Entry entry("ShopColorCashPanel", [](const Json& para) { return make<ShopColorCashPanel>(para); });
}  // namespace
