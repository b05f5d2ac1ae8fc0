// Bugles: bought one by one, and used up by broadcasts.

#include "server/Economy.h"
#include "server/features/UserInfo.h"

namespace {
constexpr int kRefused = 1, kNone = 402;
constexpr int kForDiamonds = 1;

int64_t price() { return Economy::amount("bugle"); }

bool isOneBugle(const Call& call) {
    return call.params["propId"].integer() == ItemId::bugle && call.params["propNum"].integer() == 1;
}

Json buy(Call& call) {
    if (!isOneBugle(call)) return refused(kRefused, "该道具暂不出售");
    if (std::string why = charge(call.account, {.diamonds = price()}); !why.empty()) return refused(kNone, why);
    reward(call, {.props = {{ItemId::bugle, 1}}});
    return ok();
}

Json use(Call& call) {
    if (!isOneBugle(call)) return refused(kRefused, "该道具无法使用");
    std::string why = charge(call.account, {.props = {{ItemId::bugle, 1}}});
    return why.empty() ? ok() : refused(kNone, why);
}

UserInfoPart prices("propPriceConfig", [](Call&) { return Json::list({{{"id", ItemId::bugle}, {"type", kForDiamonds}, {"val", price()}}}); });

Feature bugles("bugles", [](Replies& on) {
    on.link("buy_prop", buy);
    on.link("consume_prop", use);
});
}  // namespace
