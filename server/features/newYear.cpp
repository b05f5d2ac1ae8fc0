// The new-year event: green gems pay for the draws, which bring goods and four-leaf clovers, which its shop takes.

#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Doings.h"
#include "server/features/Mail.h"
#include "server/Products.h"

namespace {
constexpr int kRefused = 301, kTooFew = 402, kFirstPack = 554, kGem = 56, kClover = 57, kOne = 1, kTen = 10;

const Json& rules() { return Economy::at("newYear"); }
bool freeTaken(Call& call);

// What is left of both becomes gold.
void settle(Call& call, const Json&) {
    const int64_t gems = propCount(call.account, kGem), clovers = propCount(call.account, kClover);
    if (gems + clovers == 0 || !charge(call.account, {.props = {{kGem, gems}, {kClover, clovers}}}).empty()) return;
    sendMail(call, "宝石换金币", "新春烟花会已结束，剩下的绿宝石和四叶草已换成金币。",
             {.gold = gems * rules()["goldForGem"].integer() + clovers * rules()["goldForClover"].integer()});
}

CentreEvent event({.type = 24,
                   .title = "新春烟花会",
                   .place = 24,
                   .rest = 14,
                   .shift = 14,  // it comes when the themed skins have gone
                   .fromDay = 2,
                   .more =
                       [](Call& call) {
                           return Json{{"popup_num", postersADay(call.account)}};
                       },
                   .dots = [](Call& call) { return Json::list({!freeTaken(call)}); },
                   .settle = settle});

bool today(Call& call, const std::string& what) {
    return event.record(call)["day"][what].integer() == gameDay(call.server.now());
}
bool freeTaken(Call& call) { return today(call, "free"); }

// Of today: how often a pack was bought, a row was swapped.
int64_t times(Call& call, const std::string& what) {
    return today(call, what) ? event.record(call)["times"][what].integer() : 0;
}
void count(Call& call, const std::string& what) {
    const int64_t done = times(call, what);
    event.record(call).put("day").set(what, gameDay(call.server.now()));
    event.record(call).put("times").set(what, done + 1);
}

Json info(Call& call) {
    Json shop = Json::list(), bought = Json::object(), rows = Json::list();
    for (const Json& pack : rules()["packs"]) {
        const int id = kFirstPack + int(shop.size());
        shop.push({{"id", id},
                   {"name", pack["name"]},
                   {"price", pack["price"]},
                   {"prop", itemsOf(goodsIn(pack["goods"].text()))}});
        bought.set(std::to_string(id), times(call, std::to_string(id)));
    }
    for (const Json& row : rules()["shop"])
        rows.push({{"id", row["item"]},
                   {"num", row["num"]},
                   {"cost", row["clovers"]},
                   {"limit", row["limit"]},
                   {"exchangeNum", times(call, "swap" + row["item"].text())}});
    const Json entry = event.entry(call), &show = rules()["showcase"];
    return ok({{"startTime", entry["startTime"]},
               {"endTime", entry["endTime"]},
               {"dailyFree", int(freeTaken(call))},
               {"greenGem", propCount(call.account, kGem)},
               {"fourLeafClover", propCount(call.account, kClover)},
               {"dressNum", dressOf(int(show["skin"].integer()))},
               {"shop", shop},
               {"buyNum", bought},
               {"limitNum", rules()["packsADay"]},
               {"exchangeId", kGem},
               {"actConf",
                {{"actParam",
                  {{"posterCenterId", show["skin"]},
                   {"bubble", show["items"]},
                   {"poster", show["items"]},
                   {"posterName", show["names"]},
                   {"cost", rules()["one"]},
                   {"cost10", rules()["ten"]},
                   {"freeId", kGem},
                   {"freeNum", rules()["free"]},
                   {"diamond", rules()["gem"]["diamonds"]},
                   {"token", rules()["gem"]["num"]}}},
                 {"exchangeShopConf", rows}}}});
}

Json draw(Call& call) {
    const int64_t num = call.params["num"].integer();
    if (num != kOne && num != kTen) return refused(kRefused, "数量不正确");
    const int64_t price = rules()[num == kOne ? "one" : "ten"].integer();
    if (!charge(call.account, {.props = {{kGem, price}}}).empty()) return refused(kTooFew, "绿宝石不足");
    const std::vector<Prize> inside = prizesIn(rules()["inside"].text());
    std::vector<Prop> won;
    for (int64_t i = 0; i < num; ++i) won.push_back(drawn(call, inside));
    return ok(handOut(call, won));
}

Json free(Call& call) {
    if (freeTaken(call)) return refused(kRefused, "今天已经领过啦");
    count(call, "free");
    return ok(handOut(call, {{kGem, rules()["free"].integer()}}));
}

Json buyGems(Call& call) {
    const int64_t num = call.params["num"].integer();
    if (num < 1) return refused(kRefused, "数量不正确");
    if (std::string why = charge(call.account, {.diamonds = num * rules()["gem"]["diamonds"].integer()}); !why.empty())
        return refused(kTooFew, why);
    return ok(handOut(call, {{kGem, num * rules()["gem"]["num"].integer()}}));
}

Json swap(Call& call) {
    for (const Json& row : rules()["shop"]) {
        if (row["item"].integer() != call.params["id"].integer()) continue;
        const std::string key = "swap" + row["item"].text();
        if (times(call, key) >= row["limit"].integer()) return refused(kRefused, "今日次数已用完");
        if (!charge(call.account, {.props = {{kClover, row["clovers"].integer()}}}).empty())
            return refused(kTooFew, "四叶草不足");
        count(call, key);
        return ok(handOut(call, {{int(row["item"].integer()), row["num"].integer()}}));
    }
    return refused(kRefused, "商品不存在");
}

std::string refusePack(Call& call, const std::string& pack) {
    return times(call, pack) >= rules()["packsADay"].integer() ? "今日次数已用完" : "";
}

Feature feature("newYear", [](Replies& on) {
    sellPacks(rules()["packs"], kFirstPack, count, refusePack);
    auto link = [&on](const char* name, Json (*answer)(Call&)) {
        on.link(name, [answer](Call& call) { return event.runs(call) ? answer(call) : CentreEvent::over(); });
    };
    link("newYearInfo", info);
    link("newYear_lottery", draw);
    link("newYear_dailyFree", free);
    link("newYear_exchange", buyGems);
    link("newYear_exchangeReward", swap);
});
}  // namespace
