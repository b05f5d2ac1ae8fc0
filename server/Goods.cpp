#include "server/Goods.h"

#include <algorithm>

#include "engine/base/Whole.h"

Goods& Goods::operator+=(const Goods& more) {
    gold = Whole::clampedSum(gold, more.gold);
    diamonds = Whole::clampedSum(diamonds, more.diamonds);
    coin = Whole::clampedSum(coin, more.coin);
    for (const Prop& prop : more.props) {
        const auto same = std::ranges::find(props, prop.id, &Prop::id);
        if (prop.id == ItemId::gold) gold = Whole::clampedSum(gold, prop.num);
        else if (prop.id == ItemId::diamonds) diamonds = Whole::clampedSum(diamonds, prop.num);
        else if (same == props.end()) props.push_back(prop);
        else same->num = Whole::clampedSum(same->num, prop.num);
    }
    return *this;
}
