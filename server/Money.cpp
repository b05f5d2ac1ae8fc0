#include "server/Money.h"

#include <algorithm>
#include <cstdlib>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/Owned.h"
#include "server/Tables.h"

namespace {
constexpr int64_t kDaySeconds = 24 * 3600;
constexpr int kFirstFrame = 40000;  // wearable items with smaller numbers are skins

Goods summed(const Goods& goods) { return Goods{} += goods; }

bool anyNegative(const Goods& goods) {
    return std::min({goods.gold, goods.diamonds, goods.coin}) < 0 ||
           std::any_of(goods.props.begin(), goods.props.end(), [](const Prop& p) { return p.num < 0; });
}

// Returns how many seconds one of the item adds to the ad-free time. Returns -1 for forever, and 0 for all other items.
int64_t vipTime(int item) {
    switch (item) {
        case ItemId::vipDay:
            return kDaySeconds;
        case ItemId::vipWeek:
            return 7 * kDaySeconds;
        case ItemId::vipMonth:
            return 31 * kDaySeconds;
        case ItemId::vipForever:
            return -1;
        default:
            return 0;
    }
}

// Gives the player a wearable item for good, or lends a skin. An item that lends one has the skin and the minutes in
// the table, such as "10|1,1440" for skin 10 for a day.
void addWearable(Json& account, int64_t now, int item) {
    if (!isWearable(item)) return;
    if (item >= kFirstFrame) return addDressValue(account, dressValueOf(item));
    const std::string loan = table("items")[std::to_string(item)]["pram"].text();
    if (loan.empty()) return giveSkin(account, item);
    const int skin = std::atoi(loan.c_str());
    if (hasAlready(account, skin)) return;
    const int64_t minutes = std::atoll(loan.c_str() + loan.rfind(',') + 1);
    Json& skins = account.ensure("skins");
    if (!skins["owned"].contains(skin)) skins.ensure("owned").push(skin);
    const std::string key = std::to_string(skin);
    skins.ensure("until").set(key, std::max(skins["until"][key].integer(), now) + minutes * 60'000);
}

// Gives one item and returns its row in the reward record. The game credits its own copy from this row (`credit` in
// src/features/rewards/Award.cpp). For a new kind of item, change both.
Json grantItem(Json& account, int64_t now, const Prop& won) {
    const Prop granted = replacementFor(account, won);
    const int64_t vip = vipTime(granted.id);
    if (granted.id == ItemId::gold) account.ensure("wallet").addTo("gold", granted.num);
    else if (vip) addVip(account, now, vip < 0 ? -1 : vip * granted.num);
    else account.ensure("bag").addTo(std::to_string(granted.id), granted.num);
    addWearable(account, now, granted.id);
    Json row{{"id", won.id}, {"num", won.num}};
    return granted.id == won.id ? row : row.set("changeId", granted.id).set("changeNum", granted.num);
}

}  // namespace

void giveSkin(Json& account, int id) {
    if (hasAlready(account, id)) return;
    Json& skins = account.ensure("skins");
    if (!skins["owned"].contains(id)) skins.ensure("owned").push(id);
    skins.ensure("until").set(std::to_string(id), 0);  // ends a loan
    addDressValue(account, dressValueOf(id));
}

std::string charge(Json& account, const Goods& price) {
    if (anyNegative(price)) return "数量不正确";
    Goods due = summed(price);
    Json& wallet = account.ensure("wallet");
    if (wallet["gold"].integer() < due.gold) return "金币不足";
    if (wallet["diamonds"].integer() < due.diamonds) return "钻石不足";
    if (wallet["coin"].integer() < due.coin) return "活动币不足";
    for (const Prop& prop : due.props)
        if (propCount(account, prop.id) < prop.num) return "道具不足";
    account.ensure("wallet").addTo("gold", -due.gold);
    account.ensure("wallet").addTo("diamonds", -due.diamonds);
    if (due.diamonds) account.addTo("spentDiamonds", due.diamonds);
    account.ensure("wallet").addTo("coin", -due.coin);
    for (const Prop& prop : due.props) account.ensure("bag").addTo(std::to_string(prop.id), -prop.num);
    return {};
}

Json reward(Json& account, int64_t now, const Goods& goods) {
    Goods won = anyNegative(goods) ? Goods{} : summed(goods);
    account.ensure("wallet").addTo("gold", won.gold);
    account.ensure("wallet").addTo("diamonds", won.diamonds);
    account.ensure("wallet").addTo("coin", won.coin);
    Json record{{"gold", won.gold}, {"diamonds", won.diamonds}, {"coin", won.coin}, {"prop", Json::list()}};
    // Wearable items are given one by one, because the second of the same kind is replaced by something else.
    for (const Prop& prop : won.props) {
        const int64_t each = isWearable(prop.id) ? 1 : prop.num;
        for (int64_t left = prop.num; left > 0; left -= each)
            record.ensure("prop").push(grantItem(account, now, {prop.id, each}));
    }
    return record;
}

Json reward(Call& call, const Goods& goods) {
    Json record = reward(call.account, call.server.now(), goods);
    if (Json dressGain = takeDressGain(call); !dressGain.empty()) record.set("dressInfo", std::move(dressGain));
    return record;
}

int64_t vipSeconds(const Json& account, int64_t now) {
    const int64_t until = account["vip"]["until"].integer();
    return until < 0 ? -1 : std::max<int64_t>(0, until - now) / 1000;
}

void addVip(Json& account, int64_t now, int64_t seconds) {
    int64_t left = vipSeconds(account, now);
    account.ensure("vip").set("until", seconds < 0 || left < 0 ? -1 : now + (left + seconds) * 1000);
}
