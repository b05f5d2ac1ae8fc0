/*
 * Leads a purchase from the choice of payment to the request and its answer. openPayTypeCsb calls
 * one of the given functions, the caller starts pay(), and pay() remembers the purchase for
 * doLastPay, refreshes the VIP total once it is done, and hands the reply on.
 */
#include "src/app/Tools/PayManage.h"

#include "engine/layout/Layouts.h"
#include "engine/scene/Stage.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/AM/Log.h"
#include "src/app/Tools/AM/VipInfo.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kVipTries = 5;

// The latest purchase asked for, whatever became of it; init() empties it, and the product id 0
// then makes doLastPay do nothing.
struct {
    Purchase data;
    PMG::Paid callBack;
} last;

Json paramsOf(const Purchase& data) {
    Json params{{"productId", data.id},         {"name", data.name},          {"price", data.price},
                {"payType", int(data.payType)}, {"prop_id", data.prop_id},    {"expandData", data.expandData},
                {"fromAdv", data.fromAdv},      {"priceType", data.priceType}};
    // These two channels also need to know who is paying.
    if (PM.onChannel("youyi") || PM.onChannel("kuaishou"))
        params.set("accid", PD::user.accid).set("nick", PD::user.nick).set("dressLv", PD::user.dressLv);
    return params;
}
}  // namespace

namespace PMG {
void init() { last = {}; }

void openPayTypeCsb(Node* parent, Vec2 pos, PayTypes types) {
    if (!PM.onChannel("androidbase")) {
        if (types.channel) types.channel();
        return;
    }
    Ref<Node> chooser = Layouts::load("shop/payType.csb");
    // Without a layout or a parent none of the functions is called, not even `closed`.
    if (!chooser || !parent) return;
    chooser->setPosition(pos);
    parent->addChild(chooser);
    AM::setSize(chooser->find("touch"));
    AM::nodeAction(chooser->find("bg"));
    // Binds a button to one outcome: a click removes the chooser first, then makes the call. A
    // button that the layout lacks is passed over.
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
    const Json params = paramsOf(data);
    AM::printLog(params, "请求支付");
    if (data.id == 0) return;
    // Stored before the request, so that the purchase can be repeated from within its own answer.
    last = {data, callBack};
    auto book = [callBack](const Reply& reply) {
        if (reply.done()) {
            // Earlier requests may have used up the tries; the new total can take a few seconds to
            // show.
            PD::reqVIPConfigCount = kVipTries;
            AM::reqvvipInfo();
        }
        // Failed purchases are reported as well, so the callback has to look at the reply.
        if (callBack) callBack(reply);
    };
    Machine::claim(button, "pay", params, {.book = book});
}

void doLastPay() {
    // A copy, since pay() takes its data by reference and writes to `last` meanwhile.
    const auto again = last;
    pay(again.data, again.callBack);
}
}  // namespace PMG
