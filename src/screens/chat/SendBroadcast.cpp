// Sends a broadcast, which costs a bugle. A player without one can buy it here. A bugle is spent only while the chat is
// connected, and the text is sent even if the window has closed.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Text.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/LimitedField.h"
#include "src/parts/windows/Panels.h"
#include "src/player/State.h"
#include "src/player/User.h"

namespace {
constexpr int kMutedCode = -3103;
constexpr int kMaxTextWidth = 120;  // a Chinese character counts 2
constexpr double kTapGapSeconds = 0.5, kShopDelaySeconds = 0.5, kCloseDelaySeconds = 0.2;
// The enum is unscoped so that its values compare directly with the number in a price. `coins`
// follows as 2.
enum Currency { diamonds = 1, coins };  // values of a price's `type`

// The composer. send() checks the text and the supply, goes through the purchase offer if there is
// no bugle, and leaves the request and the sending to reqConsumeprop().
class SendBroadcast : public BaseGame {
public:
    void onEnter() override {
        load("chat/broadcast/sendBroadcast.csb");
        AM::nodeAction(node("bg"));
        onTap("closeBtn", [this] { close(); });
        onTap(
            "sendBtn", [this] { send(); }, kTapGapSeconds);
        limitField(node<TextField>("TextField_mes"), kMaxTextWidth, [this] { showLength(); });
        listen(TM::UPDATE_CHAT_BUGLE_COUNT, [this] { showBugles(); });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showBugles(); });
        // The listeners react to later changes, so both labels are filled once here.
        showBugles();
        showLength();
    }

private:
    void showBugles() { setText("bugleCount", "x" + std::to_string(int64_t(PD::packet.bugle))); }

    void showLength() {
        // The flag `true` selects the double width of Chinese characters. Two of them and two
        // Latin letters count 6, which leaves 114.
        const int left = kMaxTextWidth - AM::utf8len(node<TextField>("TextField_mes")->text(), true);
        setText("lenText", "还可输入" + std::to_string(left) + "/" + std::to_string(kMaxTextWidth) + "个字符");
    }

    void send() {
        if (node<TextField>("TextField_mes")->text().empty()) return TipMg::showTip(LG::chat::inputMsg);
        // An unanswered request may already have used the bugle. A retry then goes to the server
        // even at a count of 0, instead of offering another purchase.
        if (PD::packet.bugle > 0 || bugleMayBeSpent_) return reqConsumeprop();
        BaseGame* offer = Panels::open("BugleNoEnouth", {}, this);
        if (!offer) return;
        // The decision comes after this method has returned, so ifValid drops it if the composer
        // is gone by then.
        offer->whenDecided(ifValid(this, [this](const Json& bought) {
            if (bought.flag()) reqConsumeprop();
        }));
    }

    void reqConsumeprop() {
        if (!ChatHistory::checkConnected()) return;
        // The text is copied before the request, because the field may have changed or vanished
        // when the reply comes.
        const std::string text = node<TextField>("TextField_mes")->text();
        // Stays disabled until the reply, so a second tap can't spend another bugle.
        node("sendBtn")->setEnabled(false);
        Machine::requestMsg("consume_prop", {{"propId", TM::ID_CHATLABA}, {"propNum", 1}},
                            [self = Weak<SendBroadcast>(this), text, accid = PD::user.accid,
                             login = PD::loginNumber](const Reply& reply) {
                                // Sending comes before the checks of login and window, since at
                                // this point the server has already taken the bugle. `accid` is
                                // the account that asked, not the one logged in now.
                                if (reply.ok()) ChatHistory::sendBroadcast(accid, text);
                                // The new login has already loaded the number of bugles.
                                if (login != PD::loginNumber) return;
                                // The window may be gone, or still exist but no longer be valid,
                                // so both are tested. The account is updated in either case.
                                SendBroadcast* panel = self && self->isValid() ? self.get() : nullptr;
                                if (panel) {
                                    panel->node("sendBtn")->setEnabled(true);
                                    // Any answer, even a refusal, clears the flag again.
                                    panel->bugleMayBeSpent_ = reply.unanswered();
                                }
                                // Tested before the general failure, so that a muted player gets
                                // this text and not the message of the reply.
                                if (reply["code"].integer() == kMutedCode) return TipMg::showTip(LG::chat::beJinyan);
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                // The count changes before the event goes out, because
                                // showBugles() reads it when the event arrives.
                                PD::setBugle(-1, true);
                                Events::dispatch(TM::UPDATE_CHAT_BUGLE_COUNT);
                                if (panel) panel->close();
                            },
                            {.changesAccount = true, .anyLogin = true});
    }

    bool bugleMayBeSpent_ = false;  // the last request got no reply
};

// Offers a bugle. The decision is true if the player has bought it.
class BugleNoEnouth : public BaseGame {
public:
    void onEnter() override {
        load("chat/broadcast/bugleNoEnough.csb");
        const auto price = PD::getPropPriceConfig(TM::ID_CHATLABA);
        // Without a price there is nothing to offer. The window skips the setup of its buttons and
        // closes itself after 0.2 s.
        if (!price) {
            TipMg::showTip(LG::chat::configFail);
            after(kCloseDelaySeconds, [this] { close(); });
            return;
        }
        AM::nodeAction(node("bg"));
        setPicture("diamond", price->type == diamonds ? "hall/money_2.png" : "hall/money_1.png");
        setText("Text_num", std::to_string(int64_t(price->val)));
        // Deciding without a value counts as not bought, so the composer sends no request.
        for (const char* button : {"closeBtn", "cancelBtn"}) onTap(button, [this] { decide(); });
        onTap(
            "sureBtn", [this] { buy(); }, kTapGapSeconds);
    }

private:
    // The price is read again at the tap, as it may have changed or gone since the window opened.
    // This one copy serves the check of the balance and the later deduction, so both use the same
    // amount.
    void buy() {
        const auto price = PD::getPropPriceConfig(TM::ID_CHATLABA);
        if (!price) return decide();
        if (price->type == diamonds && AM::isTooExpensive(AM::Money::diamonds, price->val))
            return showTipAndOpen(LG::diamondbuzu, "ShopPanel", {});
        if (price->type == coins && AM::isTooExpensive(AM::Money::gold, price->val))
            return showTipAndOpen(LG::coinbuzu, "ActCenterPanel", {{"selType", -1}});
        // Blocks a second purchase while the first is under way.
        node("sureBtn")->setEnabled(false);
        Machine::requestMsg("buy_prop", {{"propId", TM::ID_CHATLABA}, {"propNum", 1}},
                            [self = Weak<BugleNoEnouth>(this), price](const Reply& reply) {
                                BugleNoEnouth* panel = self && self->isValid() ? self.get() : nullptr;
                                if (panel) panel->node("sureBtn")->setEnabled(true);
                                if (!reply.ok()) return TipMg::showTip(reply.message());
                                // The bugle and the price are booked even if the window has
                                // closed. Just the button and the decision depend on `panel`.
                                PD::setBugle(1, true);
                                if (price->type == diamonds) PD::setDiamond(-price->val, true);
                                if (price->type == coins) PD::setCoin(-price->val, true);
                                Events::dispatch(TM::UPDATE_CHAT_BUGLE_COUNT);
                                // Comes last, because the decision makes the composer spend the
                                // bugle credited above.
                                if (panel) panel->decide(true);
                            },
                            {.changesAccount = true});
    }

    void showTipAndOpen(const std::string& tip, const char* panel, const Json& para) {
        TipMg::showTip(tip);
        // The panel opens on the root of the main scene, not on this window. `panel` is kept as a
        // bare pointer, so callers must pass a string literal, while `para` is copied.
        after(kShopDelaySeconds, [panel, para] { Panels::open(panel, para, MainScene::root()); });
    }
};

Panels::Entry composer("SendBroadcast", [](const Json&) { return make<SendBroadcast>(); });
Panels::Entry purchase("BugleNoEnouth", [](const Json&) { return make<BugleNoEnouth>(); });
}  // namespace
