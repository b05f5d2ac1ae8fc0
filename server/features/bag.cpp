// The bag: lists a player's items and opens chests.

#include <algorithm>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Prizes.h"
#include "server/Money.h"
#include "server/Requests.h"
#include "server/Tables.h"

namespace {
constexpr int kWrongChoice = 1, kNotEnough = 402;  // error codes
constexpr int64_t kHourSeconds = 3600;
// `draw` derives its chance from the number of opened chests, so a play script always gets the same items.
constexpr int kPercent = 100, kDrawStep = 37;

struct Content {
    int id;
    int64_t num, weight;  // `weight`: percent; 0 if the player chooses
};
struct Chest {
    // The numbers are the chests' item kinds. A chest gives one random item, all of its items, or one that the player
    // chooses.
    enum Kind { none, drawn = 10, full = 17, chosen = 27 } kind;
    std::vector<Content> contents;
};
// Reads a chest's contents from "id,num,chance;...". A chest from which the player chooses has no chances:
// "id,num;...".
Chest chestOf(int64_t id) {
    const Json& row = table("items")[std::to_string(id)];
    const int64_t kind = row["itemTpye"].integer();
    if (kind != Chest::drawn && kind != Chest::full && kind != Chest::chosen) return {Chest::none, {}};
    Chest chest{Chest::Kind(kind), {}};
    const std::vector<int64_t> numbers = numbersIn(row["pram"].text());
    const size_t fieldsPerItem = kind == Chest::chosen ? 2 : 3;
    for (size_t i = 0; i + fieldsPerItem <= numbers.size(); i += fieldsPerItem)
        chest.contents.push_back({int(numbers[i]), numbers[i + 1], fieldsPerItem > 2 ? numbers[i + 2] : 0});
    return chest;
}

// Returns the account's items that expire, as {id, num, limit}. They are not in the bag. An experienced player begins
// with some.
Json& timedItems(Call& call) {
    Json& timed = call.account.ensure("timedItems");
    if (timed.isList()) return timed;
    timed = Json::list();
    if (!call.account["veteran"].flag()) return timed;
    const int64_t now = call.server.now() / 1000;
    timed = Json::list({{{"id", ItemId::timedReviveCard}, {"num", 3}, {"limit", now + 53 * kHourSeconds}},
                        {{"id", ItemId::timedReviveCard}, {"num", 1}, {"limit", now + 5 * kHourSeconds}},
                        {{"id", 44017}, {"num", 1}, {"limit", now + 30 * kHourSeconds}}});
    return timed;
}

Json backpack(Call& call) {
    const Json& wallet = call.account["wallet"];
    Json knapsack = Json::list({{{"id", ItemId::gold}, {"num", wallet["gold"].integer()}, {"limit", -1}},
                                {{"id", ItemId::diamonds}, {"num", wallet["diamonds"].integer()}, {"limit", -1}}});
    for (const Json& item : timedItems(call))
        if (item["num"].integer() > 0) knapsack.push(item);
    for (const auto& [id, num] : call.account["bag"].members())
        if (num != 0) knapsack.push({{"id", std::stoi(id)}, {"num", num}, {"limit", -1}});
    const Json& skins = call.account["skins"];
    for (const Json& skin : skins["owned"]) {
        const int64_t lentUntil = skins["until"][skin.text()].integer() / 1000;
        if (propCount(call.account, skin.integer()) == 0)
            knapsack.push({{"id", skin}, {"num", 1}, {"limit", lentUntil ? lentUntil : -1}});
    }
    return ok({{"nowTime", call.server.now() / 1000}, {"knapsack", std::move(knapsack)}});
}

Json shownIds(Call&) {
    Json ids = Json::list();
    for (const auto& [id, item] : table("items").members())
        if (item["showInbag"].flag()) ids.push(std::stoi(id));
    return ok(std::move(ids));
}

// Adds an item to the prizes. Wearable ones get an entry each, because a second one of the same kind becomes pieces.
void addPrize(std::vector<Prop>& won, const Content& content, int64_t times) {
    const int64_t num = content.num * times;
    const auto same = std::ranges::find(won, content.id, &Prop::id);
    if (isWearable(content.id)) won.insert(won.end(), size_t(num), {content.id, 1});
    else if (same != won.end()) same->num += num;
    else won.push_back({content.id, num});
}

const Content& draw(Call& call, const Chest& chest) {
    int64_t roll = call.account.addTo("chestsOpened", 1)["chestsOpened"].integer() * kDrawStep % kPercent;
    for (const Content& content : chest.contents) {
        roll -= content.weight;
        if (roll < 0) return content;
    }
    return chest.contents.back();
}

// Adds the items that the player has chosen. Returns false if the choice isn't one of the chest's items for each opened
// chest.
bool addChosen(const Json& choice, const Chest& chest, int64_t count, std::vector<Prop>& won) {
    int64_t picks = 0;
    for (const Json& pick : choice) {
        const int64_t num = pick["num"].integer();
        const auto content = std::ranges::find(chest.contents, pick["id"].integer(), &Content::id);
        if (content == chest.contents.end() || num <= 0 || num > count) return false;
        picks += num;
        addPrize(won, *content, num);
    }
    return picks == count;
}

int64_t timedCount(Call& call, int64_t id) {
    int64_t count = 0;
    for (const Json& item : timedItems(call))
        if (item["id"].integer() == id && item["limit"].integer() * 1000 > call.server.now())
            count += item["num"].integer();
    return count;
}

Json openBox(Call& call) {
    const int64_t id = call.params["box_id"].integer(), count = call.params["num"].integer();
    const Chest chest = chestOf(id);
    if (chest.contents.empty() || count <= 0) return refused(kWrongChoice, "宝箱不存在");
    if (propCount(call.account, int(id)) + timedCount(call, id) < count) return refused(kNotEnough, "宝箱数量不足");
    std::vector<Prop> won;
    if (chest.kind == Chest::chosen) {
        if (!addChosen(Json::parse(call.params["reward"].text()), chest, count, won))
            return refused(kWrongChoice, "请选择奖励");
    } else if (chest.kind == Chest::full) {
        for (const Content& content : chest.contents) addPrize(won, content, count);
    } else {
        for (int64_t i = 0; i < count; ++i) addPrize(won, draw(call, chest), 1);
    }
    int64_t remaining = count;  // timed items are used first
    while (remaining > 0 && useTimed(call.account, call.server.now(), int(id))) --remaining;
    charge(call.account, {.props = {{int(id), remaining}}});
    return ok(grantPrizes(call, won));
}

Feature bag("bag", [](Handlers& on) {
    on.link("backpack", backpack);
    on.link("getPackbackShowIds", shownIds);
    on.link("openBox", openBox);
});
}  // namespace
