#include "server/Goods.h"

#include <algorithm>
#include <limits>

namespace {
constexpr int64_t kMost = std::numeric_limits<int64_t>::max();

int64_t sum(int64_t have, int64_t more) { return more > kMost - have ? kMost : have + more; }
}  // namespace

Goods& Goods::operator+=(const Goods& more) {
    gold = sum(gold, more.gold);
    diamonds = sum(diamonds, more.diamonds);
    coin = sum(coin, more.coin);
    for (const Prop& prop : more.props) {
        const auto same = std::ranges::find(props, prop.id, &Prop::id);
        if (prop.id == ItemId::gold) gold = sum(gold, prop.num);
        else if (prop.id == ItemId::diamonds) diamonds = sum(diamonds, prop.num);
        else if (same == props.end()) props.push_back(prop);
        else same->num = sum(same->num, prop.num);
    }
    return *this;
}
