#include "server/Goods.h"

#include <algorithm>

#include "engine/base/Whole.h"

Goods& Goods::operator+=(const Goods& more) {
    gold = Whole::sum(gold, more.gold);
    diamonds = Whole::sum(diamonds, more.diamonds);
    coin = Whole::sum(coin, more.coin);
    for (const Prop& prop : more.props) {
        const auto same = std::ranges::find(props, prop.id, &Prop::id);
        if (prop.id == ItemId::gold) gold = Whole::sum(gold, prop.num);
        else if (prop.id == ItemId::diamonds) diamonds = Whole::sum(diamonds, prop.num);
        else if (same == props.end()) props.push_back(prop);
        else same->num = Whole::sum(same->num, prop.num);
    }
    return *this;
}
