// The treasure box of the cute snakes. Players open boxes for diamonds and do tasks. Both bring sweets, the event's own
// items, which players exchange for goods. A rare sweet is sure after a number of boxes without one.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Mail.h"
#include "server/Products.h"

namespace {
// Everything a player does here ends up in one event record: sweets by id in `props`, exchanges in
// `swaps`, box counts in `opened` and `sinceRare`, and finished business in `claimed`. Opened
// boxes and claimed tasks add sweets through addSweets, and an exchange takes them away through
// it. The rows that the game lists for exchanges and tasks are also what `exchange`, `claim` and
// the dots check, so the display and the rules can't drift apart. `settle` turns what is left into
// gold by mail.
constexpr int kRefused = 301, kTooFew = 402;
constexpr int kOneBox = 1;  // `type` of a request for one box; otherwise, ten are opened

const Json& rules() { return Economy::at("mengshe"); }
Json dots(Call& call);
Json taskRows(Call& call, Json& record);

// Exchanges the sweets that are left for gold, including those of unclaimed tasks.
void settle(Call& call, const Json& record) {
    // taskRows needs a record that it can change, because it creates `from` if that is absent.
    // This one is const, so it gets a copy.
    Json finalRecord = record;
    int64_t sweets = 0;
    for (const auto& [id, num] : record["props"].members()) sweets += num.integer();
    // Claimed tasks are left out, as their sweets are in `props` already. With 12 sweets left, an
    // unclaimed reward of 3 and a goldForProp of 10, the mail brings 150 gold.
    for (const Json& task : taskRows(call, finalRecord))
        if (task["state"] == int(claimable)) sweets += task["reward"]["prop"][0]["num"].integer();
    if (sweets == 0) return;
    sendMail(call, "糖果换金币", "萌蛇宝箱已收起，剩下的糖果已换成金币。",
             {.gold = sweets * rules()["goldForProp"].integer()});
}
CentreEvent event({.type = 11, .title = "萌蛇宝箱", .place = 25, .fromDay = 2, .dots = dots, .settle = settle});

int64_t ownedCount(Call& call, int64_t sweet) {
    return event.playerRecord(call)["props"][std::to_string(sweet)].integer();
}
// A negative `num` takes sweets away. Nothing here stops a count from falling below zero, so check
// ownedCount first, as `exchange` does.
void addSweets(Call& call, int64_t sweet, int64_t num) {
    event.playerRecord(call).ensure("props").addTo(std::to_string(sweet), num);
}

// --- Exchange of sweets for goods

Json exchangeRows(Call& call) {
    Json list = Json::list();
    for (const Json& row : rules()["exchange"]) {
        // The id is the row's position, counted from 1. `swaps` is keyed by it, so reordering the
        // rows during an event would move players' counts to other goods.
        const std::string id = std::to_string(list.size() + 1);
        list.push({{"id", id},
                   {"needPropId", row["prop"]},
                   {"needPropNum", row["num"]},
                   {"owned", ownedCount(call, row["prop"].integer())},
                   {"hadGet", event.playerRecord(call)["swaps"][id].integer()},
                   {"limit", row["limit"]},
                   {"reward", contentOf(goodsIn(row["goods"].text()))}});
    }
    return list;
}

Json exchange(Call& call) {
    Json rows = exchangeRows(call);
    const Json* row = rows.find("id", call.params["exchangeId"].text());
    if (!row) return refused(kRefused, "商品不存在");
    if ((*row)["hadGet"].integer() >= (*row)["limit"].integer()) return refused(kRefused, "已达上限");
    if ((*row)["owned"].integer() < (*row)["needPropNum"].integer()) return refused(kTooFew, "道具不足");
    // Payment and count are recorded before the goods are granted. `row` belongs to a list built
    // earlier, so its numbers stay the same here.
    addSweets(call, (*row)["needPropId"].integer(), -(*row)["needPropNum"].integer());
    event.playerRecord(call).ensure("swaps").addTo((*row)["id"].text(), 1);
    // Row "3" leads to index 2 of the rules. The goods are read from there because the row's
    // `reward` is already in the form for the game.
    return ok(grantPrizes(call, rewardIn(rules()["exchange"][int((*row)["id"].integer()) - 1]["goods"].text())));
}

// --- Boxes

int64_t untilRare(Call& call) {
    // Counts the sure box itself. If `sure` is 50, a new player gets 50, and after 49 boxes
    // without the rare sweet the result is 1.
    return rules()["box"]["sure"].integer() - event.playerRecord(call)["sinceRare"].integer();
}

Json page(Call& call) {
    Json props = Json::list();
    for (const Json& prop : rules()["props"])
        props.push({{"id", prop["id"]}, {"num", ownedCount(call, prop["id"].integer())}});
    return ok({{"props", props},
               {"openBoxMaximum", rules()["box"]["most"]},
               {"lotteryNum", event.playerRecord(call)["opened"].integer()},
               {"cost", rules()["box"]["cost"]},
               {"nextSpecial", {{"propIds", Json::list({rules()["box"]["rare"]})}, {"needLottery", untilRare(call)}}}});
}

Json openBoxes(Call& call) {
    const int64_t times = call.params["type"].integer() == kOneBox ? 1 : 10;
    // Ten boxes are refused as a whole if they don't all fit. With 995 opened of at most 1000, a
    // request for ten fails, but single boxes still open.
    if (event.playerRecord(call)["opened"].integer() + times > rules()["box"]["most"].integer())
        return refused(kRefused, "已达上限");
    // An empty reason means that the diamonds are paid. The limit is checked first, so a request
    // beyond it costs nothing.
    if (std::string reason = charge(call.account, {.diamonds = times * rules()["box"]["cost"].integer()});
        !reason.empty())
        return refused(kTooFew, reason);
    const std::vector<Prize> inside = prizesIn(rules()["box"]["inside"].text());
    const int64_t rare = rules()["box"]["rare"].integer();
    Json won = Json::list();
    for (int64_t i = 0; i < times; ++i) {
        // untilRare is asked anew for each box, because the previous one has changed `sinceRare`.
        // So the sure sweet can come in the middle of ten. The comparison also holds if `sure` is
        // lowered below a player's count.
        const Prop prop = untilRare(call) <= 1 ? Prop{int(rare), 1} : drawPrize(call, inside);
        Json& record = event.playerRecord(call);
        // A rare sweet that is drawn by luck restarts the count too, not just a sure one.
        record.addTo("opened", 1).set("sinceRare", prop.id == rare ? 0 : record["sinceRare"].integer() + 1);
        addSweets(call, prop.id, prop.num);
        won.push({{"id", prop.id}, {"num", prop.num}});
    }
    return ok({{"rewards", won}});
}

// --- Tasks

Json taskRows(Call& call, Json& record) {
    Json list = Json::list();
    for (const Json& task : rules()["tasks"]) {
        const int id = int(list.size()) + 1;
        const std::string counter = task["counts"].text();
        const int64_t need = task["need"].integer();
        // Progress is capped at `need`: a counter that rose by 12 for a task of 10 shows as 10 of
        // 10.
        const int64_t done =
            std::min(need, countSince(call.account, record.ensure("from"), counter, initialCount(counter)));
        list.push({{"id", id},
                   {"type", task["leadsTo"]},
                   {"content", task["text"]},
                   {"complete", done},
                   {"times", need},
                   {"state", int(rewardState(record["claimed"].contains(id), done >= need))},
                   {"reward", {{"prop", Json::list({{{"id", task["prop"]}, {"num", task["num"]}}})}}}});
    }
    return list;
}

Json claim(Call& call) {
    Json rows = taskRows(call, event.playerRecord(call));
    const Json* task = rows.find("id", call.params["taskId"]);
    if (!task || (*task)["state"] != int(claimable)) return refused(kRefused, "任务还没完成");
    // The row's state comes from `claimed`, so the id must be stored there, or the next request
    // could claim the same reward again.
    event.playerRecord(call).ensure("claimed").push((*task)["id"]);
    const Json props = (*task)["reward"]["prop"];
    for (const Json& prop : props) addSweets(call, prop["id"].integer(), prop["num"].integer());
    return ok({{"prop", props}});
}

Json dots(Call& call) {
    bool canExchange = false;
    // This is the same test that `exchange` makes, so the dot shows just when at least one row can
    // be exchanged now.
    for (const Json& row : exchangeRows(call))
        canExchange |=
            row["hadGet"].integer() < row["limit"].integer() && row["owned"].integer() >= row["needPropNum"].integer();
    Json tasks = taskRows(call, event.playerRecord(call));
    // The order is fixed: exchange, a place that never has a dot, tasks.
    return Json::list({canExchange, false, tasks.find("state", int(claimable)) != nullptr});
}

// Lists every sweet of the rules, owned or not. The counts come from `page`.
Json shownProps(Call&) {
    Json list = Json::list();
    for (const Json& prop : rules()["props"])
        list.push({{"id", prop["id"]},
                   {"name", prop["name"]},
                   {"quality", prop["quality"]},
                   {"icon", "{host}/sweet/" + prop["picture"].text() + ".png"}});
    return list;
}

Feature feature("mengshe", [](Handlers& on) {
    event.link(on, "treasure_box_exchange_list", [](Call& call) { return ok({{"list", exchangeRows(call)}}); });
    event.link(on, "treasure_box_exchange_get", exchange);
    event.link(on, "treasure_chest_lottery_page", page);
    event.link(on, "treasure_chest_lottery", openBoxes);
    event.link(on, "treasure_box_task_list", [](Call& call) {
        return ok({{"list", taskRows(call, event.playerRecord(call))}});
    });
    event.link(on, "treasure_box_task_get", claim);
    on.userInfo("activityProps", shownProps);
});
}  // namespace
