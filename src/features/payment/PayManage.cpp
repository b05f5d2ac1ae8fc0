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
constexpr int kVipTries = 5;
constexpr int kMustBindAccount = -2,
              kRefused = -3;  // results of a payment; refused: by the server, such as a second subscription
constexpr double kReasonDelay = 0.5;
constexpr const char *kPayment = "payment", *kUnsure = "unsure";
constexpr const char *kConfirmingPayment = "正在确认支付", *kPaidLate = "PAID_LATE";

// What the phone may ask for again, once the player has bound an account.
struct Payment {
    Purchase data;
    PMG::Paid callBack;
} lastPayment;

Json paramsOf(const Purchase& data) {
    Json params{{"productId", data.id},         {"name", data.name},          {"price", data.price},
                {"payType", int(data.payType)}, {"prop_id", data.prop_id},    {"expandData", data.expandData},
                {"fromAdv", data.fromAdv},      {"priceType", data.priceType}};
    if (PM.isChannel("youyi") || PM.isChannel("kuaishou"))
        params.set("accid", PD::user.accid).set("nick", PD::user.nick).set("dressLv", PD::user.dressLv);
    return params;
}

void requestPayment(const Payment& payment, Node* button = nullptr) {
    auto book = [payment](const Reply& reply) {
        if (reply["result"].integer() == kMustBindAccount) lastPayment = payment;
        if (reply.done()) {
            lastPayment = {};
            PD::reqVIPConfigCount = kVipTries;
            AM::reqvvipInfo();
        }
        if (payment.callBack) payment.callBack(reply);
    };
    Machine::claim(button, "pay", paramsOf(payment.data), {.apply = book});
}

// What stands for a purchase that is under way: it ends with the screen that holds it.
Node* paymentOf(Node* screen) { return screen->child(kPayment); }
Node* beginPayment(Node* screen) {
    if (Node* known = paymentOf(screen)) return known;
    Node* payment = screen->add<Node>();
    payment->setName(kPayment);
    return payment;
}

// The phone's page closes first. A screen that leaves meanwhile takes nothing with it.
void applyLater(Node* payment, double wait, std::function<void(bool here)> paid) {
    auto apply = [paid = std::move(paid), login = PD::loginNumber, loads = BD::appliedLoads(),
                  done = std::make_shared<bool>()](bool here) {
        if (std::exchange(*done, true) || login != PD::loginNumber) return;
        paid(here);
        BD::reloadIfOvertaken(loads);
    };
    payment->whenExited([apply] { apply(false); });
    payment->after(wait, [payment, apply] {
        payment->setName("");  // the next purchase may begin
        apply(true);
        payment->remove();
    });
}

// Now, and once more when the phone has heard from the server.
void handleUncertain(Node* screen, const std::function<void()>& unsure) {
    if (!unsure) return;
    unsure();
    if (Node* before = screen->child(kUnsure)) before->remove();
    Node* waits = screen->add<Node>();
    waits->setName(kUnsure);
    Events::listen(waits, kPaidLate, [unsure](const Event&) { unsure(); });
}

void send(Node* screen, const Purchase& goods, std::function<void(bool here)> paid, const PMG::BuyPara& para) {
    beginPayment(screen);
    auto answered = [look = Weak<Node>(screen), type = goods.payType, paid = std::move(paid),
                     para](const Reply& reply) {
        const int64_t result = reply["result"].integer(-1);
        if (!isValid(look)) {
            if (reply.done()) paid(false);
            return;
        }
        Node* screen = look.get();
        if (reply.done()) {
            if (para.onStep) para.onStep(PMG::PayStep::paid, type);
            if (para.onOrdered) para.onOrdered(reply["orderId"].text());
            // What nobody had answered before may have been counted since.
            Node* before = screen->child(kUnsure);
            if (before) before->remove();
            return applyLater(beginPayment(screen), para.creditDelay,
                              [paid, unsure = before ? para.onUncertain : std::function<void()>()](bool here) {
                                  paid(here);
                                  if (here && unsure) unsure();
                              });
        }
        if (Node* payment = paymentOf(screen)) payment->remove();
        if (result == kMustBindAccount || (para.isSubscription && result == kRefused)) return;
        if (para.onStep) para.onStep(PMG::PayStep::failed, type);
        const bool doubtful = reply.unanswered() || result == kRefused;
        if (doubtful && para.onUncertain) handleUncertain(screen, para.onUncertain);
        else Events::dispatch(TM::CLAIM_REFUSED);
        std::string why = para.failure;
        if (reply.unanswered()) why = kConfirmingPayment;
        screen->after(kReasonDelay, [why] { TipMg::showTip(why); });
    };
    PMG::pay(goods, answered);
}
}  // namespace

namespace PMG {
void init() { lastPayment = {}; }

// Its page may have gone, and the hall shows some of what one can buy.
void handleLatePayment() {
    BD::scheduleReload();
    AM::getShopList([](const Reply&) { Events::dispatch(kPaidLate); });
    PD::reqVIPConfigCount = kVipTries;
    AM::reqvvipInfo();
    AM::askVipTime();
    AM::refreshPassPort();
}

void openPayTypeCsb(Node* parent, Vec2 pos, PayTypes types) {
    if (!PM.isChannel("androidbase")) {
        if (types.channel) types.channel();
        return;
    }
    Ref<Node> chooser = Layouts::load("shop/payType.csb");
    if (!chooser || !parent) return;
    chooser->setPosition(pos);
    parent->addChild(chooser);
    AM::setSize(chooser->find("touch"));
    AM::nodeAction(chooser->find("bg"));
    auto answer = [&](const char* button, std::function<void()> chosen) {
        auto found = chooser->find(button);
        if (!found) return;
        found->onClick([chooser = chooser.get(), chosen = std::move(chosen)] {
            auto call = chosen;  // the chooser goes, and with it what it holds
            AM::playSound(TM::CLICK_BUT);
            chooser->remove();
            if (call) call();
        });
    };
    answer("bg/close2", std::move(types.closed));
    answer("bg/GreenBtn", std::move(types.weChat));
    answer("bg/BlueBtn", std::move(types.blue));
}

void pay(const Purchase& data, Paid callBack, Node* button) {
    AM::printLog(paramsOf(data), "请求支付");
    if (data.id == 0) return;
    lastPayment = {data, callBack};
    requestPayment(lastPayment, button);
}

bool isBuying(Node* screen) { return paymentOf(screen); }

void buyFor(Node* screen, Purchase goods, std::function<void(bool here)> paid, BuyPara para) {
    if (goods.id == 0 || paymentOf(screen)) return;
    auto tell = [para](PayStep step, Purchase::PayType type = Purchase::channel) {
        if (para.onStep) para.onStep(step, type);
    };
    auto payBy = [=](Purchase::PayType type) {
        return [=] {
            Purchase chosen = goods;
            chosen.payType = type;
            if (type == Purchase::weChat && goods.weChatProductId != 0) chosen.id = goods.weChatProductId;
            send(screen, chosen, paid, para);
            if (type != Purchase::channel) tell(PayStep::chosen, type);
        };
    };
    const bool asked = PM.isChannel("androidbase");
    openPayTypeCsb(screen, Stage::centre(),
                   {.channel = payBy(Purchase::channel),
                    .closed = [=] { tell(PayStep::closed); },
                    .weChat = payBy(Purchase::weChat),
                    .blue = payBy(Purchase::blue)});
    if (asked) tell(PayStep::choosing);
}

void doLastPay() {
    if (lastPayment.data.id != 0)
        requestPayment(std::exchange(lastPayment, {}));  // once, however often the phone says it
}
}  // namespace PMG
