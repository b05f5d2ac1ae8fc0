// The treasure hunt. Each match brings a try at the helm, up to a daily limit. Each turn wins a prize and moves the
// ship one step towards the chests. A hunt takes two weeks. In every third hunt, turns cost diamonds instead of tries
// and have other prizes.

#include <ctime>

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Prizes.h"

namespace {
// Hunt ids count up from `kFirstHunt`. The last three values are the codes of refused requests.
constexpr int kFirstHunt = 9000, kDays = 14, kNotClaimable = 1, kNoTry = 2, kTooFew = 402;
// Numbers that the game knows: how a turn is paid, and that a chest opens after an ad
constexpr int kForTries = 1, kForDiamonds = 3, kForAd = 2;
// `index` sends these numbers to the game, so a new order of the names would change what it shows
// for a chest.
enum Status { unreached = -1, claimable, claimed };

// The id depends on the day alone, so all players share the same blocks of 14 days. Days 28 to 41
// give 9000 + 2 = 9002.
int64_t huntIdAt(int64_t now) { return kFirstHunt + gameDay(now) / kDays; }

// Returns the price of a turn in diamonds, or 0 if turns cost tries.
int64_t priceOf(const Json& hunt) {
    // 9000 is divisible by 3, so hunts 9000, 9003 and 9006 cost diamonds. The other functions use
    // a price above 0 as the sign of such a hunt.
    return hunt["id"].integer() % 3 == 0 ? Economy::amount("treasureHunt.forDiamonds.price") : 0;
}
std::vector<Prize> prizesOf(const Json& hunt) {
    return prizesIn(Economy::at(priceOf(hunt) ? "treasureHunt.forDiamonds.prizes" : "treasureHunt.prizes").text());
}

std::string dateOf(int64_t day) {
    // `gmtime_r` reads UTC, and noon keeps the time far from both ends of the day. Its months
    // count from 0: day 31 gives `tm_mon` 1, shown as 2月1日.
    const time_t noon = time_t(day * 24 * 3600 + 12 * 3600);
    std::tm date{};
    gmtime_r(&noon, &date);
    return std::to_string(date.tm_mon + 1) + "月" + std::to_string(date.tm_mday) + "日";
}

// A chest is known by the steps it needs, and `opened` lists those numbers. Two chests with the
// same number would therefore count as opened together.
Status statusOf(const Json& hunt, const Json& chest) {
    if (hunt["value"].integer() < chest["value"].integer()) return unreached;
    return hunt["opened"].contains(chest["value"]) ? claimed : claimable;
}
// Converts older accounts, which had 10 steps to a chest instead of 4, and three tries for each one of today. Rounds
// up.
void migrateSteps(Json& account) {
    // Only unconverted records have `claimed`, and it is erased at the end. Otherwise a second run
    // would shrink the steps again.
    if (!account["hunt"].has("claimed")) return;
    Json& hunt = account.ensure("hunt");
    Json opened = Json::list();
    // The goals of opened chests shrink by the same ratio as the steps, so that they still match
    // the chests of today: 30 becomes 12.
    for (const Json& chest : hunt["claimed"]) opened.push(chest.integer() * 4 / 10);
    // Adding 9 before the division rounds up: 7 old steps give 37 / 10 = 3. The tries do the same
    // with 2, so 4 old tries give 6 / 3 = 2.
    hunt.set("opened", opened).set("value", (hunt["value"].integer() * 4 + 9) / 10);
    hunt.set("tries", (hunt["tries"].integer() + 2) / 3);
    hunt.erase("claimed");
}

// Returns the player's record. Begins a new hunt when the last one has ended, and counts the earned tries anew each
// day.
Json& huntOf(Call& call) {
    // The handlers get the record through here, so none of them works with an ended hunt or with
    // yesterday's count.
    Json& hunt = call.account.ensure("hunt");
    const int64_t now = call.server.now(), id = huntIdAt(now), day = gameDay(now);
    if (hunt["id"].integer() != id) {
        // Chests that were reached but not opened are paid out from the old record, so this must
        // come before the record is replaced. Chests that open after an ad are left out.
        Goods unclaimed;
        for (const Json& chest : Economy::at("treasureHunt.chests"))
            if (statusOf(hunt, chest) == claimable && !chest["advert"].flag())
                unclaimed += goodsIn(chest["goods"].text());
        sendUnclaimed(call, "寻宝", unclaimed);
        hunt = {{"id", id}, {"value", 0}, {"opened", Json::list()}};
        // `priceOf` reads the id, so the new record must be in place first. Tries left from the
        // last hunt are lost.
        hunt.set("tries", priceOf(hunt) ? 0 : Economy::amount("treasureHunt.atFirst"));
    }
    // Only the count towards the daily limit starts again. Unused tries stay until the hunt ends.
    if (hunt["day"].integer() != day) hunt.set("day", day).set("earned", 0);
    return hunt;
}

// Unlike the payout in `huntOf`, this also counts chests that open after an ad.
int claimableChests(const Json& hunt) {
    int chests = 0;
    for (const Json& chest : Economy::at("treasureHunt.chests")) chests += statusOf(hunt, chest) == claimable;
    return chests;
}

Json index(Call& call) {
    const Json& hunt = huntOf(call);
    Json adValues = Json::list(), prizes = Json::list(), chests = Json::list();
    const int64_t adInterval = Economy::amount("treasureHunt.advertEach");
    // The next multiple of the interval above the steps made. With an interval of 5, 7 steps give
    // 10, and 10 steps give 15. The game gets ten such values, or none if turns cost diamonds. The
    // interval must not be 0.
    const int64_t next = hunt["value"].integer() / adInterval * adInterval + adInterval;
    const int64_t price = priceOf(hunt);
    for (int i = 0; i < 10 && !price; ++i) adValues.push(next + i * adInterval);
    for (const Prize& prize : prizesOf(hunt)) prizes.push({{"id", prize.item.id}, {"num", prize.item.num}});
    for (const Json& chest : Economy::at("treasureHunt.chests")) {
        Json props = Json::list();
        for (const Prize& prop : prizesIn(chest["goods"].text()))
            props.push({{"id", prop.item.id}, {"num", prop.item.num}});
        // `chestLv` counts from 1 and is taken from the list's size before this chest is added.
        chests.push({{"treasureValue", chest["value"]},
                     {"status", int(statusOf(hunt, chest))},
                     {"video", chest["advert"].flag() ? kForAd : 1},
                     {"chestLv", int(chests.size()) + 1},
                     {"props", props}});
    }
    const std::string rule = price ? "本期每次寻宝花费<color>" + std::to_string(price) + "钻石</color>。"
                                   : "每完成1局对战，获得<color>1次寻宝机会</color>，每天最多" +
                                         std::to_string(Economy::amount("treasureHunt.triesADay")) + "次。";
    return ok({{"title", rule + "每转一次舵，小船前进1格，到岛就能<color>打开宝箱！</color>"},
               {"typeInfo", {{"type", price ? kForDiamonds : kForTries}, {"num", price ? price : 1}}},
               {"treasureSurplus", hunt["tries"]},
               {"treasureValue", hunt["value"]},
               {"videoInfo", adValues},
               {"rewards", prizes},
               {"cumulativeRewards", chests}});
}

Json draw(Call& call) {
    // The id is checked before `huntOf`, so a request from a page of an ended hunt neither spends
    // nor wins anything in the new one.
    if (call.params["actId"].integer() != huntIdAt(call.server.now()))
        return refused(ReplyCode::eventOver, "活动已结束");
    Json& hunt = huntOf(call);
    if (const int64_t price = priceOf(hunt)) {
        // `charge` returns the reason for a refusal, or an empty text once the price is paid. A
        // refused turn leaves the steps as they were.
        if (std::string reason = charge(call.account, {.diamonds = price}); !reason.empty())
            return refused(kTooFew, reason);
    } else {
        if (hunt["tries"].integer() < 1) return refused(kNoTry, "寻宝次数不足");
        hunt.addTo("tries", -1);
    }
    hunt.addTo("value", 1);
    const std::vector<Prize> prizes = prizesOf(hunt);
    const Prop won = drawPrize(call, prizes);
    // The game needs the prize's place in the list that `index` sent. The search has no end check,
    // so it relies on `drawPrize` returning one of `prizes`. If two entries have the same item and
    // number, the first one counts.
    int index = 0;
    while (prizes[size_t(index)].item.id != won.id || prizes[size_t(index)].item.num != won.num) ++index;
    Json data = grantPrizes(call, {won});
    return ok(data.set("idx", index).set("surplus", hunt["tries"]).set("treasureValue", hunt["value"]));
}

Json open(Call& call) {
    if (call.params["actId"].integer() != huntIdAt(call.server.now()))
        return refused(ReplyCode::eventOver, "活动已结束");
    Json& hunt = huntOf(call);
    for (const Json& chest : Economy::at("treasureHunt.chests")) {
        if (chest["value"] != call.params["num"] || statusOf(hunt, chest) != claimable) continue;
        // Once noted here, the chest is `claimed`, so a repeated request finds nothing to open.
        hunt.ensure("opened").push(chest["value"]);
        std::vector<Prop> goods;
        for (const Prize& prop : prizesIn(chest["goods"].text())) goods.push_back(prop.item);
        return ok(grantPrizes(call, goods));
    }
    return refused(kNotClaimable, "宝箱还不能领取");
}

Json hallEntry(Call& call) {
    const Json& hunt = huntOf(call);
    // Reverses `huntIdAt`: hunt 9002 begins on day 2 * 14 = 28, and its last day is 28 + 13 = 41.
    const int64_t id = hunt["id"].integer(), first = (id - kFirstHunt) * kDays;
    return Json::list({{{"activity_id", id},
                        {"switch", true},
                        {"startTime", dateOf(first)},
                        {"endTime", dateOf(first + kDays - 1)},
                        {"treasureSurplus", hunt["tries"]},
                        {"reward", claimableChests(hunt)}}});
}

void addTry(Call& call, const MatchResult&) {
    Json& hunt = huntOf(call);
    // `earned` only grows during the day, while `draw` lowers `tries`. Spending a try thus makes
    // no room for another one under the daily limit.
    if (!priceOf(hunt) && hunt["earned"].integer() < Economy::amount("treasureHunt.triesADay"))
        hunt.addTo("earned", 1).addTo("tries", 1);
}

Feature treasureHunt("treasureHunt", [](Handlers& on) {
    on.link("treasure_index", index);
    on.link("treasure_lottery", draw);
    on.link("treasure_cumulative", open);
    on.migrate(migrateSteps);
    // Called only for its effects: it closes an ended hunt and sends its unclaimed goods, even if
    // the player doesn't open the page.
    on.periodEnd([](Call& call) { huntOf(call); });
    on.hall("treasure", hallEntry);
    on.match(addTry);
});
}  // namespace
