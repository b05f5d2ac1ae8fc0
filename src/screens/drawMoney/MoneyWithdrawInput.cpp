// Asks for the payee's name and account. Both are sent with this payment only, and not stored.

#include "engine/text/TextField.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/payment/Withdraw.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/drawMoney/Texts.h"

namespace {
// Completes the request that MoneyExchangeDiamond has prepared with the player's entries, and
// sends it. Two of its fields, gpdIndex and selectIndex, also serve to track the taps here under
// the page of that window. After a successful payment request the window closes itself; an empty
// field only brings up a tip, and the entries stay.
constexpr int kToAccount = 1;                // a value of `withdrawType`
constexpr int kSent = 10000, kDone = 20000;  // codes of taps in the analytics

class MoneyWithdrawInput : public BaseGame {
public:
    explicit MoneyWithdrawInput(Json request) : request_(std::move(request)) {}

    void onEnter() override {
        load("drawMoney/moneyWithdrawInput.csb");
        AM::nodeAction(node("bg"));
        if (!Machine::IsAndroid()) node<TextField>("TextField_account")->setKeyboard(TextField::KeyboardKind::web);
        AM::showServiceNotice(node<Text>("note"));
        node("btn_close")->onClick([this] { close(); });
        node("btn_confirm")->onClick([this] { confirm(); });
    }

private:
    // The code is the stage plus the number of the gear. For the third gear that is 10003 when the
    // form is sent and 20003 when the request has succeeded.
    void trackClick(int64_t material) const {
        Machine::uploadDot(request_["gpdIndex"].text(), GPD::ENTRYTYPE_PAGE, {}, {},
                           std::to_string(material + request_["selectIndex"].integer()), GPD::TYPE_CLICK);
    }

    void confirm() {
        const std::string name = node<TextField>("TextField_name")->text(),
                          account = node<TextField>("TextField_account")->text();
        if (name.empty()) return TipMg::showTip(LG::drawMoney::nameEmpty);
        if (account.empty()) return TipMg::showTip(LG::drawMoney::accountEmpty);
        // Works on a copy, so that name and account don't remain in request_. A second attempt
        // then starts from the prepared request and reads the fields again.
        Json request = request_;
        request.set("withdrawType", kToAccount).set("name", name).set("account", account);
        trackClick(kSent);
        AM::reqWithdraw(request,
                        ifValid(this,
                                [this](const Json&) {
                                    trackClick(kDone);
                                    close();
                                }),
                        node("btn_confirm"));
    }

    Json request_;
};

Panels::Entry entry("MoneyWithdrawInput", [](const Json& para) { return make<MoneyWithdrawInput>(para); });
}  // namespace
