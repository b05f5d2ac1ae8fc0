// The wheel of the themed skins' event. Its prizes are won in a fixed order and cost event coins. Players get the coins
// for diamonds, from packs, and once a day for free.

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Posters.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
// Sells prizes one after another for event coins, with no chance involved: the player's record
// holds the number of prizes won, and that number is the index of the next. Coins enter the bag by
// swapping diamonds, by packs or by the free daily claim, and each draw takes some out. Swaps are
// counted over the whole event, while the free claim and the packs are noted in the record of the
// day. When the event ends, settling turns leftover coins into gold.
constexpr int kRefused = 301, kTooFew = 402, kFirstPack = 541, kListedWinners = 20;
// The game receives these numbers as the status of a draw that failed for lack of coins; takePacks
// is 2.
enum CoinSource { swapForCoins = 1, takePacks, nothingLeft = 0 };

const Json& rules() { return Economy::at("themedWheel"); }
const Json& prizes() { return rules()["prizes"]; }

Json& todayOf(Call& call);  // `free`, and the packs that were bought today

// Declared early because the poster needs it, while its body needs the wheel, whose fields use the
// poster.
bool isRunning(Call& call);
const Poster wheelPoster("wheel", FunctionId::activityCentre, isRunning);

// Returns what the hall needs for the wheel's poster, which shows the best prizes.
Json poster(Call& call) {
    return {{"popup_num", int(wheelPoster.isDueToday(call))},
            {"popup_prop_center", rules()["poster"]["centre"]},
            {"popup_prop", rules()["poster"]["bubbles"]},
            {"popup_poster", "1,wheel/back;2,spine/actCenter/niChang/nishang_liuxing"}};
}

// The player's record isn't needed, as the refund concerns coins and not progress. The themed
// ladders read the same rate for coins in their mails, so a coin is worth the same gold in both.
void settle(Call& call, const Json&) {
    refundExpiredCoins(call, {{ItemId::dragonCoin, rules()["goldForCoin"].integer()}}, "龙币换金币",
                       "霓裳转盘已结束，剩下的龙币已换成金币。");
}

CentreEvent wheel({.type = 16,
                   .title = "霓裳转盘",
                   .place = 20,
                   .fromDay = 2,
                   .extraFields = poster,
                   .dots = [](Call& call) { return Json::list({!todayOf(call)["free"].flag()}); },
                   .settle = settle});
Json& todayOf(Call& call) { return todaysRecord(wheel.playerRecord(call), call.server.now()); }
bool isRunning(Call& call) { return wheel.isRunning(call); }

// The free coins come first, as a pack with id 0 built by hand. Status is 1 once a pack has been
// taken today.
Json packs(Call& call) {
    const Json& today = todayOf(call);
    const Json free = itemsOf({.props = {{ItemId::dragonCoin, rules()["free"].integer()}}});
    Json list = Json::list({{{"id", 0},
                             {"index", 0},
                             {"name", "每日福利"},
                             {"price", 0},
                             {"isFree", 1},
                             {"status", int(today["free"].flag())},
                             {"prop", free}}});
    // Each pack is a copy, so its fields can be set freely. The size is read before the push: the
    // first paid pack gets index 1, after the free one at 0.
    for (Json pack : packRows(rules()["packs"], kFirstPack))  // after the free one
        list.push(pack.set("index", list.size()).set("isFree", 0).set("status", int(today[pack["id"].text()].flag())));
    return list;
}

Json index(Call& call) {
    const Json& record = wheel.playerRecord(call);
    Json rewards = Json::list();
    for (const Json& prize : prizes()) {
        Prop item = rewardIn(prize["goods"].text()).at(0);
        Json name = prize["name"];
        // The size of the list is the index of this prize. Prizes already won keep their own item,
        // because a thing the player has just won may be of no more use and would otherwise appear
        // as its replacement.
        if (int64_t(rewards.size()) >= record["won"].integer() &&
            !isOfUse(call.account, item.id)) {  // shows what the player gets instead
            item = replacementFor(call.account, item);
            name = itemName(item.id) + "x" + std::to_string(item.num);
        }
        rewards.push({{"idx", prize["slot"]},
                      {"id", item.id},
                      {"name", name},
                      {"rare", prize["rare"].integer()},
                      {"coin_cost", prize["coins"]}});
    }
    return ok({{"rewards", rewards},
               {"lotteryNum", record["won"].integer()},
               {"coinNum", propCount(call.account, ItemId::dragonCoin)},
               {"num_per_ex", rules()["swap"]["coins"]},
               {"exchange_diamonds", rules()["swap"]["diamonds"]},
               {"exchange", rules()["swap"]["most"]},
               {"exchangeTimes", record["swaps"].integer()},
               {"goods", packs(call)},
               {"dailyFree", int(todayOf(call)["free"].flag())}});
}

// Tells the game where to get more coins. Free ones come first.
CoinSource coinSource(Call& call) {
    if (!todayOf(call)["free"].flag()) return takePacks;
    return wheel.playerRecord(call)["swaps"].integer() < rules()["swap"]["most"].integer() ? swapForCoins : nothingLeft;
}

// With three prizes won, this charges and grants prizes()[3], the fourth. The check against the
// size keeps that index valid.
Json draw(Call& call) {
    Json& record = wheel.playerRecord(call);
    const int won = int(record["won"].integer());
    if (won >= int(prizes().size())) return refused(kRefused, "奖品已经全部抽完");
    const Json& prize = prizes()[won];
    // Too few coins is a normal reply with success false, not a refusal, so that the game can
    // offer a way to get more. The count of prizes stays as it was.
    if (!charge(call.account, {.props = {{ItemId::dragonCoin, prize["coins"].integer()}}}).empty())
        return ok({{"success", false}, {"status", int(coinSource(call))}});
    record.set("won", won + 1);
    Json data = grantPrizes(call, rewardIn(prize["goods"].text()));
    return ok(data.set("success", true).set("cost", prize["coins"]).set("lotteryNum", won + 1));
}

// Computes the list from the day and the position, without reading any player's record, so it
// stays the same until the day changes. On day 100, entry 2 is resident (700 + 26) % kResidents +
// 1, with the prize at index 6 % the number of prizes.
Json winners(Call& call) {
    Json list = Json::list();
    for (int i = 0; i < kListedWinners; ++i) {
        const Resident resident{int((gameDay(call.server.now()) * 7 + i * 13) % kResidents) + 1};
        const Json& prize = prizes()[i * 3 % int(prizes().size())];
        list.push({{"nickname", resident.nickname()}, {"id", rewardIn(prize["goods"].text()).at(0).id}});
    }
    return ok({{"list", list}});
}

Json coins(int64_t num) { return {{"id", ItemId::dragonCoin}, {"num", num}}; }

Json swap(Call& call) {
    Json& record = wheel.playerRecord(call);
    const int64_t times = call.params["times"].integer(), swapsBefore = record["swaps"].integer();
    // Compares with the swaps that are left instead of adding to those made, so a huge number
    // can't overflow. With a limit of 10 and 8 made, 3 is more than 2 and is refused. The products
    // below are then bounded as well.
    if (times < 1 || times > rules()["swap"]["most"].integer() - swapsBefore) return refused(kRefused, "兑换次数不足");
    if (std::string reason = charge(call.account, {.diamonds = times * rules()["swap"]["diamonds"].integer()});
        !reason.empty())
        return refused(kTooFew, reason);
    const int64_t num = times * rules()["swap"]["coins"].integer();
    // Saved only after the diamonds were paid, so a failed charge uses up no swaps.
    record.set("swaps", swapsBefore + times);
    reward(call.account, call.server.now(), {.props = {{ItemId::dragonCoin, num}}});
    return ok({{"reward", coins(num)}, {"times", swapsBefore + times}});
}

Json claimFree(Call& call) {
    if (todayOf(call)["free"].flag()) return refused(kRefused, "今天已经领过啦");
    // Marked before the coins are given, so a second request on the same day is refused.
    todayOf(call).set("free", true);
    const int64_t num = rules()["free"].integer();
    reward(call.account, call.server.now(), {.props = {{ItemId::dragonCoin, num}}});
    return ok({{"reward", coins(num)}});
}

// Packs are noted under their ids beside "free", so no pack may have that id.
void countPack(Call& call, const std::string& pack) { todayOf(call).set(pack, true); }
// An empty text means that the pack may be bought.
std::string refusePack(Call& call, const std::string& pack) {
    return todayOf(call)[pack].flag() ? "今天已经买过啦" : "";
}

Feature feature("themedWheel", [](Handlers& on) {
    // Must get the same packs and first number as packs() does, or the ids in the list and those
    // on sale would differ.
    addPacks(wheel, rules()["packs"], kFirstPack, countPack, refusePack);
    wheel.link(on, "ni_skin_lottery_index", index);
    wheel.link(on, "ni_skin_lottery_lottery", draw);
    wheel.link(on, "ni_skin_lottery_reward_list", winners);
    wheel.link(on, "ni_skin_lottery_exchange", swap);
    wheel.link(on, "ni_skin_lottery_free_coin", claimFree);
});
}  // namespace
