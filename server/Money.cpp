#include "server/Money.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <map>

#include "server/Dress.h"

namespace {
constexpr int64_t kDay = 24 * 3600;
constexpr int64_t kMost = std::numeric_limits<int64_t>::max();

int64_t sum(int64_t have, int64_t more) { return more > kMost - have ? kMost : have + more; }

// A part of the record, made when missing.
ordered& part(ordered& account, const char* name) {
    ordered& found = account[name];
    if (!found.is_object()) found = ordered::object();
    return found;
}

void add(ordered& account, const char* place, const std::string& key, int64_t amount) {
    ordered& in = part(account, place);
    in[key] = sum(numberOf(in, key.c_str()), amount);
}

// The same item may stand in the list twice, so the list is summed up first; currencies are items, too.
Goods summed(const Goods& goods) {
    Goods out{goods.gold, goods.diamonds, goods.coin, {}};
    for (const Prop& prop : goods.props) {
        if (prop.id == Item::gold) {
            out.gold = sum(out.gold, prop.num);
        } else if (prop.id == Item::diamonds) {
            out.diamonds = sum(out.diamonds, prop.num);
        } else {
            auto same =
                std::find_if(out.props.begin(), out.props.end(), [&](const Prop& p) { return p.id == prop.id; });
            if (same == out.props.end()) out.props.push_back(prop);
            else same->num = sum(same->num, prop.num);
        }
    }
    return out;
}

bool anyNegative(const Goods& goods) {
    return std::min({goods.gold, goods.diamonds, goods.coin}) < 0 ||
           std::any_of(goods.props.begin(), goods.props.end(), [](const Prop& p) { return p.num < 0; });
}

// What one of the item adds to the ad-free time; 0 for all other items.
int64_t vipTime(int item) {
    switch (item) {
        case Item::vipDay:
            return kDay;
        case Item::vipWeek:
            return 7 * kDay;
        case Item::vipMonth:
            return 31 * kDay;
        case Item::vipForever:
            return -1;
        default:
            return 0;
    }
}

// Counts by item and limit, -1 for what stays.
std::map<std::pair<int64_t, int64_t>, int64_t> bagCounts(const ordered& account) {
    std::map<std::pair<int64_t, int64_t>, int64_t> counts;
    if (auto bag = account.find("bag"); bag != account.end() && bag->is_object())
        for (const auto& [id, num] : bag->items())
            if (num.is_number()) counts[{std::atoll(id.c_str()), -1}] = num.get<int64_t>();
    if (auto timed = account.find("timedItems"); timed != account.end() && timed->is_array())
        for (const ordered& item : *timed)
            counts[{numberOf(item, "id"), numberOf(item, "limit")}] = numberOf(item, "num");
    return counts;
}
}  // namespace

int64_t numberOf(const ordered& object, const char* key, int64_t otherwise) {
    if (!object.is_object()) return otherwise;
    auto found = object.find(key);
    if (found == object.end()) return otherwise;
    if (found->is_number_float()) {
        double value = found->get<double>();
        return std::abs(value) < 9e18 ? int64_t(value) : otherwise;
    }
    if (found->is_number()) return found->get<int64_t>();
    if (!found->is_string()) return otherwise;
    const std::string& text = found->get_ref<const std::string&>();
    char* end = nullptr;
    int64_t value = std::strtoll(text.c_str(), &end, 10);
    return end == text.c_str() || *end ? otherwise : value;
}

void giveSkin(ordered& account, int id) {
    ordered& owned = part(account, "skins")["owned"];
    if (std::find(owned.begin(), owned.end(), id) != owned.end()) return;
    owned.push_back(id);
    raiseDress(account, kSkinDress);
}

int64_t propCount(const ordered& account, int id) {
    auto bag = account.find("bag");
    return bag == account.end() ? 0 : numberOf(*bag, std::to_string(id).c_str());
}

bool useTimed(ordered& account, int64_t now, int id) {
    auto timed = account.find("timedItems");
    if (timed == account.end() || !timed->is_array()) return false;
    ordered* first = nullptr;
    for (ordered& item : *timed) {
        if (numberOf(item, "id") != id || numberOf(item, "num") <= 0 || numberOf(item, "limit") * 1000 <= now) continue;
        if (!first || numberOf(item, "limit") < numberOf(*first, "limit")) first = &item;
    }
    if (first) (*first)["num"] = numberOf(*first, "num") - 1;
    return first;
}

ordered bagChanges(const ordered& before, const ordered& after) {
    const auto had = bagCounts(before), has = bagCounts(after);
    ordered changes = ordered::array();
    for (const auto& [entry, num] : has) {
        const auto old = had.find(entry);
        if (old != had.end() && old->second == num) continue;
        const auto& [id, limit] = entry;
        changes.push_back({{"itemId", id},
                           {"itemNum", num},
                           {"extJson", limit < 0 ? "" : "{\"expirationTime\":" + std::to_string(limit) + "}"}});
    }
    return changes;
}

std::string charge(ordered& account, const Goods& price) {
    if (anyNegative(price)) return "数量不正确";
    Goods due = summed(price);
    ordered& wallet = part(account, "wallet");
    if (numberOf(wallet, "gold") < due.gold) return "金币不足";
    if (numberOf(wallet, "diamonds") < due.diamonds) return "钻石不足";
    if (numberOf(wallet, "coin") < due.coin) return "活动币不足";
    for (const Prop& prop : due.props)
        if (propCount(account, prop.id) < prop.num) return "道具不足";
    add(account, "wallet", "gold", -due.gold);
    add(account, "wallet", "diamonds", -due.diamonds);
    add(account, "wallet", "coin", -due.coin);
    for (const Prop& prop : due.props) add(account, "bag", std::to_string(prop.id), -prop.num);
    return {};
}

ordered reward(ordered& account, int64_t now, const Goods& goods) {
    Goods won = anyNegative(goods) ? Goods{} : summed(goods);
    add(account, "wallet", "gold", won.gold);
    add(account, "wallet", "diamonds", won.diamonds);
    add(account, "wallet", "coin", won.coin);
    ordered record{{"gold", won.gold}, {"diamonds", won.diamonds}, {"coin", won.coin}, {"prop", ordered::array()}};
    for (const Prop& prop : won.props) {
        if (int64_t seconds = vipTime(prop.id)) addVip(account, now, seconds < 0 ? -1 : seconds * prop.num);
        else add(account, "bag", std::to_string(prop.id), prop.num);
        record["prop"].push_back({{"id", prop.id}, {"num", prop.num}});
    }
    return record;
}

ordered reward(Call& call, const Goods& goods) {
    ordered record = reward(call.account, call.server.now(), goods);
    if (ordered risen = dressGain(call); !risen.empty()) record["dressInfo"] = std::move(risen);
    return record;
}

int64_t gameDay(int64_t now) {
    constexpr int64_t kDay = 24 * 3600'000, kChina = 8 * 3600'000;
    return (now + kChina) / kDay;
}

int64_t vipSeconds(const ordered& account, int64_t now) {
    auto vip = account.find("vip");
    int64_t until = vip == account.end() ? 0 : numberOf(*vip, "until");
    return until < 0 ? -1 : std::max<int64_t>(0, until - now) / 1000;
}

void addVip(ordered& account, int64_t now, int64_t seconds) {
    int64_t left = vipSeconds(account, now);
    part(account, "vip")["until"] = seconds < 0 || left < 0 ? -1 : now + (left + seconds) * 1000;
}
