/*
 * Merges one set of goods into another: money is summed, and each added item joins the entry with
 * its id or gets a new one.
 */
#include "server/Goods.h"

#include <algorithm>

#include "engine/base/Whole.h"

Goods& Goods::operator+=(const Goods& other) {
    gold = Whole::clampedSum(gold, other.gold);
    diamonds = Whole::clampedSum(diamonds, other.diamonds);
    coin = Whole::clampedSum(coin, other.coin);
    for (const Prop& prop : other.props) {
        // Searched again for each item, because `push_back` may move the entries.
        const auto same = std::ranges::find(props, prop.id, &Prop::id);
        if (prop.id == ItemId::gold) gold = Whole::clampedSum(gold, prop.num);
        else if (prop.id == ItemId::diamonds) diamonds = Whole::clampedSum(diamonds, prop.num);
        else if (same == props.end()) props.push_back(prop);
        else same->num = Whole::clampedSum(same->num, prop.num);
    }
    return *this;
}
