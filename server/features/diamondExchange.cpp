// Exchanges colourful diamonds for diamonds, in the diamond shop.

#include "server/Money.h"

namespace {
constexpr int kTooFew = 402;  // error code

Json exchange(Call& call) {
    Json& wallet = call.account.ensure("wallet");
    const int64_t num = call.params["num"].integer();
    if (num < 1) return refused(kTooFew, "数量不正确");
    if (num > wallet["colorful"].integer()) return refused(kTooFew, "彩钻不足");
    wallet.addTo("colorful", -num);
    reward(call.account, call.server.now(), {.diamonds = num});
    return ok();
}

Feature shop("shop", [](Handlers& on) { on.link("colorful_exchange", exchange); });
}  // namespace
