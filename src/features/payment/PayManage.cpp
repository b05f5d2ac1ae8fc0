/*
 * Carries a purchase from the choice of payment to the credited goods. buyFor opens the chooser,
 * startPayment marks the screen as busy and sends the order through pay, and the reply leads to
 * creditGoods or to onPaymentFailed. The state of a screen lies in its child nodes: kPaymentNode
 * stands for a purchase in progress, kUncertainNode for an order whose result is unclear.
 * lastPayment is shared by all screens and lets doLastPay repeat an order. handleLatePayment
 * refreshes the player's data and then wakes the nodes that wait for an unclear order.
 */
#include "src/features/payment/PayManage.h"

#include "engine/layout/Layouts.h"
#include "engine/scene/Events.h"
#include "engine/scene/Stage.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/base/settings/ParMg.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/shop/Shop.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/User.h"

namespace {
constexpr int kVipRequests = 5;
// Results of a payment. The server refuses a second subscription, for example.
constexpr int kMustBindAccount = -2, kRefused = -3;
constexpr double kReasonDelay = 0.5;
constexpr const char *kPaymentNode = "payment", *kUncertainNode = "unsure";
constexpr const char *kConfirmingPayment = "正在确认支付", *kPaidLateEvent = "PAID_LATE";

// The last payment. It is repeated after the player has bound an account.
struct Payment {
    // An id of 0 means that no payment is stored.
    Purchase data;
    PMG::PaymentCallback callBack;
} lastPayment;

Json paramsFrom(const Purchase& data) {
    Json params{{"productId", data.id},         {"name", data.name},          {"price", data.price},
                {"payType", int(data.payType)}, {"prop_id", data.prop_id},    {"expandData", data.expandData},
                {"fromAdv", data.fromAdv},      {"priceType", data.priceType}};
    // Read when the request is built, so a repeated payment carries the account's values of that
    // moment, not those of the first attempt.
    if (PM.isChannel("youyi") || PM.isChannel("kuaishou"))
        params.set("accid", PD::user.accid).set("nick", PD::user.nick).set("dressLv", PD::user.dressLv);
    return params;
}

void requestPayment(const Payment& payment, Node* button = nullptr) {
    // Captures a copy of the payment, because lastPayment may be emptied or replaced before the
    // reply comes.
    auto onReply = [payment](const Reply& reply) {
        // doLastPay has emptied lastPayment before repeating, so a second -2 must store the
        // payment again.
        if (reply["result"].integer() == kMustBindAccount) lastPayment = payment;
        if (reply.done()) {
            lastPayment = {};
            PD::reqVIPConfigCount = kVipRequests;
            AM::reqvvipInfo();
        }
        // Comes after the changes to lastPayment: if the callback starts another purchase, that
        // one stays stored.
        if (payment.callBack) payment.callBack(reply);
    };
    Machine::claim(button, "pay", paramsFrom(payment.data), {.apply = onReply});
}

// A purchase in progress is a child node of its screen, so that it ends with the screen.
Node* paymentNode(Node* screen) { return screen->child(kPaymentNode); }
// Returns the existing node if there is one, so startPayment and creditGoods can both call it for
// the same purchase.
Node* beginPayment(Node* screen) {
    if (Node* existing = paymentNode(screen)) return existing;
    Node* payment = screen->add<Node>();
    payment->setName(kPaymentNode);
    return payment;
}

// Credits the goods after `delay` seconds, when the phone's payment page has closed, or when the screen closes.
void applyLater(Node* payment, double delay, std::function<void(bool isOpen)> onPaid) {
    // The timer and the exit callback hold separate copies of this function. The shared flag
    // connects them, so whichever runs first credits the goods and the other does nothing.
    auto apply = [onPaid = std::move(onPaid), loginNumber = PD::loginNumber, loads = BD::appliedLoads(),
                  isDone = std::make_shared<bool>()](bool isOpen) {
        if (*isDone) return;
        *isDone = true;
        // After a new login the goods are already in the loaded data; crediting them here would
        // count them twice.
        if (loginNumber != PD::loginNumber) return;
        onPaid(isOpen);
        BD::reloadIfOvertaken(loads);
    };
    payment->whenExited([apply] { apply(false); });
    payment->after(delay, [payment, apply] {
        payment->setName("");  // the next purchase may begin
        apply(true);
        // Stays last: the exit callback must find the flag set. If the node were removed before
        // apply(true), the goods would be credited as if the screen had closed.
        payment->remove();
    });
}

// Calls `onUncertain` now, and again when the phone learns that the order was paid.
void handleUncertain(Node* screen, const std::function<void()>& onUncertain) {
    if (!onUncertain) return;
    onUncertain();
    // Keeps one listener per screen. Without this, two unclear orders would make one late payment
    // call `onUncertain` twice.
    if (Node* oldListener = screen->child(kUncertainNode)) oldListener->remove();
    Node* listener = screen->add<Node>();
    listener->setName(kUncertainNode);
    Events::listen(listener, kPaidLateEvent, [onUncertain](const Event&) { onUncertain(); });
}

// Also calls `onUncertain` if an earlier purchase got no answer: it may have been paid meanwhile.
void creditGoods(Node* screen, const std::function<void(bool isOpen)>& onPaid, const PMG::BuyPara& para) {
    Node* uncertain = screen->child(kUncertainNode);
    // Usually finds the node from startPayment. When doLastPay repeats an order, the first reply
    // of -2 has removed that node, so a new one is made here to carry the timer.
    if (!uncertain) return applyLater(beginPayment(screen), para.creditDelay, onPaid);
    // Removed before crediting, so a late notice no longer reaches this listener; `onUncertain`
    // runs once below instead, after the goods are credited.
    uncertain->remove();
    applyLater(beginPayment(screen), para.creditDelay, [onPaid, onUncertain = para.onUncertain](bool isOpen) {
        onPaid(isOpen);
        if (isOpen && onUncertain) onUncertain();
    });
}

void onPaymentFailed(Node* screen, const Reply& reply, Purchase::PayType payType, const PMG::BuyPara& para) {
    // A reply without a result reads as -1, which matches none of the codes above and counts as a
    // plain failure.
    const int64_t result = reply["result"].integer(-1);
    // Frees the screen for another attempt.
    if (Node* payment = paymentNode(screen)) payment->remove();
    // Ends without toast or `failed` step. With -2 the purchase isn't over, as requestPayment has
    // just stored it for a repeat.
    if (result == kMustBindAccount || (para.isSubscription && result == kRefused)) return;
    if (para.onStep) para.onStep(PMG::PayStep::failed, payType);
    // A result of -3 with `onUncertain` calls it and shows the failure text; no answer also calls
    // it but shows the confirming text. A result of -1 only dispatches the event and shows the
    // failure text.
    const bool isUncertain = reply.unanswered() || result == kRefused;
    if (isUncertain && para.onUncertain) handleUncertain(screen, para.onUncertain);
    else Events::dispatch(TM::CLAIM_REFUSED);
    std::string message = para.failure;
    if (reply.unanswered()) message = kConfirmingPayment;
    screen->after(kReasonDelay, [message] { TipMg::showTip(message); });
}

void startPayment(Node* screen, const Purchase& goods, std::function<void(bool isOpen)> onPaid,
                  const PMG::BuyPara& para) {
    // Set before the request, so that a second tap is turned away by buyFor while the order is
    // open.
    beginPayment(screen);
    auto onReply = [weakScreen = Weak<Node>(screen), payType = goods.payType, onPaid = std::move(onPaid),
                    para](const Reply& reply) {
        if (!isValid(weakScreen)) {
            // The screen has gone, and its payment node with it, so the goods are credited at
            // once, without delay or analytics.
            if (reply.done()) onPaid(false);
            return;
        }
        Node* screen = weakScreen.get();
        if (!reply.done()) return onPaymentFailed(screen, reply, payType, para);
        if (para.onStep) para.onStep(PMG::PayStep::paid, payType);
        if (para.onOrdered) para.onOrdered(reply["orderId"].text());
        creditGoods(screen, onPaid, para);
    };
    PMG::pay(goods, onReply);
}

void onChoice(Node* chooser, const char* button, std::function<void()> callback) {
    auto found = chooser->find(button);
    if (!found) return;
    // The button belongs to the chooser, so the plain pointer is valid whenever a click arrives.
    found->onClick([chooser, callback = std::move(callback)] {
        auto callbackCopy = callback;  // removing the chooser destroys this function
        AM::playSound(TM::CLICK_BUT);
        chooser->remove();
        if (callbackCopy) callbackCopy();
    });
}
}  // namespace

namespace PMG {
// Keeps a payment of one account from being repeated by the next.
void init() { lastPayment = {}; }

// Reloads everything that a purchase can change, because its screen may have closed.
void handleLatePayment() {
    BD::scheduleReload();
    // Waiting screens are told only when the shop list has been answered, so that they read the
    // new offers.
    AM::getShopList([](const Reply&) { Events::dispatch(kPaidLateEvent); });
    PD::reqVIPConfigCount = kVipRequests;
    AM::reqvvipInfo();
    AM::askVipTime();
    AM::refreshPassPort();
}

void openPayTypeCsb(Node* parent, Vec2 pos, PayTypes types) {
    if (!PM.isChannel("androidbase")) {
        if (types.channel) types.channel();
        return;
    }
    // Without a layout or a parent, none of the callbacks is called.
    Ref<Node> chooser = Layouts::load("shop/payType.csb");
    if (!chooser || !parent) return;
    chooser->setPosition(pos);
    parent->addChild(chooser);
    AM::setSize(chooser->find("touch"));
    AM::nodeAction(chooser->find("bg"));
    onChoice(chooser, "bg/close2", std::move(types.closed));
    onChoice(chooser, "bg/GreenBtn", std::move(types.weChat));
    onChoice(chooser, "bg/BlueBtn", std::move(types.blue));
}

void pay(const Purchase& data, PaymentCallback callBack, Node* button) {
    AM::printLog(paramsFrom(data), "请求支付");
    // The callback isn't called for an empty purchase.
    if (data.id == 0) return;
    lastPayment = {data, callBack};
    requestPayment(lastPayment, button);
}

bool isBuying(Node* screen) { return paymentNode(screen); }

void buyFor(Node* screen, Purchase goods, std::function<void(bool isOpen)> onPaid, BuyPara para) {
    if (goods.id == 0 || paymentNode(screen)) return;
    auto reportStep = [para](PayStep step, Purchase::PayType type = Purchase::channel) {
        if (para.onStep) para.onStep(step, type);
    };
    // Captures by value, because the click comes after buyFor has returned.
    auto payBy = [=](Purchase::PayType type) {
        Purchase chosen = goods;
        chosen.payType = type;
        // WeChat may sell the same goods under another id. With id 12 and weChatProductId 45, it
        // orders 45 and the blue button 12; with weChatProductId 0, both order 12.
        if (type == Purchase::weChat && goods.weChatProductId != 0) chosen.id = goods.weChatProductId;
        startPayment(screen, chosen, onPaid, para);
        // `channel` involves no choice by the player, so no `chosen` step is reported for it.
        if (type != Purchase::channel) reportStep(PayStep::chosen, type);
    };
    const bool hasChoice = PM.isChannel("androidbase");
    openPayTypeCsb(screen, Stage::centre(),
                   {.channel = [=] { payBy(Purchase::channel); },
                    .closed = [=] { reportStep(PayStep::closed); },
                    .weChat = [=] { payBy(Purchase::weChat); },
                    .blue = [=] { payBy(Purchase::blue); }});
    // Elsewhere the payment has already started inside openPayTypeCsb, and no chooser is on the
    // screen.
    if (hasChoice) reportStep(PayStep::choosing);
}

void doLastPay() {
    if (lastPayment.data.id != 0)
        requestPayment(std::exchange(lastPayment, {}));  // only once, even if the phone asks again
}
}  // namespace PMG
