// Bugles: bought one by one, and used up by broadcasts.

#include "server/LocalServer.h"
#include "server/Money.h"

namespace {
constexpr int kRefused = 1, kNone = 402;
constexpr int64_t kPrice = 20;  // in diamonds, as the login tells

bool isOneBugle(const Call& call) {
    return call.params["propId"].integer() == ItemId::bugle && call.params["propNum"].integer() == 1;
}

Json buy(Call& call) {
    if (!isOneBugle(call)) return refused(kRefused, "该道具暂不出售");
    if (std::string why = charge(call.account, {.diamonds = kPrice}); !why.empty()) return refused(kNone, why);
    reward(call, {.props = {{ItemId::bugle, 1}}});
    return ok();
}

Json use(Call& call) {
    if (!isOneBugle(call)) return refused(kRefused, "该道具无法使用");
    std::string why = charge(call.account, {.props = {{ItemId::bugle, 1}}});
    return why.empty() ? ok() : refused(kNone, why);
}

Feature bugles("bugles", [](Replies& on) {
    on.link("buy_prop", buy);
    on.link("consume_prop", use);
});
}  // namespace
