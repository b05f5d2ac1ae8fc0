// Blind boxes, one for each theme of skins. A prize comes from one of three tiers. One of every ten draws is sure to be
// rare, and after many draws without a high-quality skin, the next draw wins one. Each day, another box has a free
// draw.

#include <algorithm>

#include "server/Bag.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Prizes.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Tables.h"

namespace {
// The ids of the boxes are 1001 to 1010. The last two constants are levels of quality.
constexpr int kFirstBox = 1000, kThemes = 10, kEpic = 4, kLegend = 5;
constexpr int kNotFound = 1, kUsedUp = 2, kTooFew = 402;
// The order matters: the tiers index `kTierNames`, the arrays of a box and the list of chances,
// and `drawOne` walks from the first to `normal`.
enum Tier { mystical, rare, normal, kTiers };
constexpr const char* kTierNames[] = {"mystical", "rare", "normal"};

struct Box {
    int id = 0;
    bool forGold = false;
    // All skins of the box, also those that can be won only as pieces. `sureSkin` chooses from
    // these.
    std::vector<int> skins;
    std::vector<Prize> tiers[kTiers];
};

Box boxOf(int theme, int64_t now) {
    // Two boxes cost gold, for players with few diamonds.
    Box box{.id = kFirstBox + theme, .forGold = theme == 4 || theme == 8};
    const Json& wonElsewhere = Economy::at("blindBox.elsewhere");
    auto addPieces = [&](Tier tier, int item) {
        const Json& pieces = Economy::at(tier == mystical ? "blindBox.pieces.best" : "blindBox.pieces.others");
        box.tiers[tier].push_back({{Skins::pieceItemOf(item), pieces["count"].integer()}, pieces["weight"].integer()});
    };
    // Skins of other themes, skins that are only in the wish pool at this time and skins won
    // elsewhere are left out of the box, both whole and as pieces.
    for (int skin : Skins::all(Skins::snake)) {
        if (table("items")[std::to_string(skin)]["theme"].integer() != theme || isWishPoolOnly(skin, now) ||
            wonElsewhere.contains(skin))
            continue;
        box.skins.push_back(skin);
        // A quality with weight 0 adds no whole skin, but the pieces of the skin are still added
        // below.
        if (int64_t weight = Economy::ofQuality("blindBox.skins", qualityOf(skin)))
            box.tiers[mystical].push_back({{skin, 1}, weight});
    }
    // not every theme has a legendary skin
    const int best = qualityOf(*std::ranges::max_element(box.skins, {}, qualityOf));
    for (int skin : box.skins) {
        const int quality = qualityOf(skin);
        // Pieces of the best skins go to the top tier, whatever their quality. If the best is 5,
        // pieces of quality 4 are rare and lower ones normal. If the best is 4, those of quality 4
        // are in the top tier.
        if (quality == best) addPieces(mystical, skin);
        else addPieces(quality == kEpic ? rare : normal, skin);
    }
    for (Skins::Kind kind : {Skins::killEffect, Skins::pendant})
        for (int item : Skins::all(kind))
            if (Skins::boxThemeOf(item) == theme && qualityOf(item) >= kEpic && !wonElsewhere.contains(item))
                addPieces(rare, item);
    for (Tier tier : {rare, normal})
        for (const Prize& prize : prizesIn(Economy::at(tier == rare ? "blindBox.rare" : "blindBox.normal").text()))
            box.tiers[tier].push_back(prize);
    return box;
}

// All players share this list, which is rebuilt at the first call of a game day. A rebuild
// invalidates references and iterators to the old boxes, so don't keep them from one request to
// the next.
const std::vector<Box>& boxes(Call& call) {
    static std::vector<Box> list;
    static int64_t listDay = -1;
    const int64_t now = call.server.now(), day = gameDay(now);
    if (listDay == day) return list;
    listDay = day;
    list.clear();
    for (int theme = 1; theme <= kThemes; ++theme) list.push_back(boxOf(theme, now));
    return list;
}

// Returns the player's record. Starts its counters for a new day.
Json& todayOf(Call& call) {
    Json& record = call.account.ensure("boxes");
    const int64_t day = gameDay(call.server.now());
    // Only the daily counters start again. The counts towards sure prizes and the totals for tasks
    // stay in the same record and must survive the change of day.
    if (record["day"].integer() != day) record.set("day", day).set("free", 0).set("adverts", 0).set("gold", 0);
    return record;
}
// The remainder is 0 to 9, so day 20003 gives box 1004 and the next day 1005.
int64_t freeBox(Call& call) { return kFirstBox + 1 + gameDay(call.server.now()) % kThemes; }
// Returns the number of draws until the next one that is sure to be rare.
int64_t untilRare(const Json& record, int id) {
    // Each box has its own count. One that the player has never drawn from starts with the full
    // interval.
    return record["untilRare"][std::to_string(id)].integer(Economy::amount("blindBox.sureRareAt"));
}

Json rowOf(Call& call, const Box& box) {
    const Json& record = todayOf(call);
    const bool isFreeBox = box.id == freeBox(call);
    // For the free box, freetimes is the daily allowance and dailyFreeTimes the part already used,
    // while advTimes is what is left. Other boxes have 0 in all three.
    Json row{{"id", box.id},
             {"money", box.forGold ? 2 : 1},
             {"lottery", Economy::amount(box.forGold ? "draw.gold" : "draw.one")},
             {"tenslottery", box.forGold ? Economy::amount("draw.gold") * 10 : Economy::amount("draw.ten")},
             {"freetimes", isFreeBox ? Economy::amount("draw.freeADay") : 0},
             {"dailyFreeTimes", isFreeBox ? record["free"].integer() : 0},
             {"advTimes", isFreeBox ? Economy::amount("blindBox.advertsADay") - record["adverts"].integer() : 0},
             {"rareTimes", untilRare(record, box.id)}};
    for (int tier = 0; tier < kTiers; ++tier) {
        Json& items = row.ensure(kTierNames[tier]);
        items = Json::list();
        // An item can be in a tier more than once, with separate weights, but is listed once.
        for (const Prize& prize : box.tiers[tier])
            if (!items.contains(prize.item.id)) items.push(prize.item.id);
    }
    return row;
}

// Lists the boxes, beginning with the day's free one.
Json mainPage(Call& call) {
    Json list = Json::list();
    // This works because the boxes are stored in the order of their ids without gaps. If box 1004
    // is free, the list starts at position 3 and wraps around after 1010 to 1001.
    const size_t first = size_t(freeBox(call) - kFirstBox - 1);
    for (size_t i = 0; i < boxes(call).size(); ++i)
        list.push(rowOf(call, boxes(call)[(first + i) % boxes(call).size()]));
    return ok({{"list", std::move(list)},
               {"advInfo",
                {{"advSwitch", true},
                 {"advTimes", Economy::amount("blindBox.goldAdvertsADay")},
                 {"dailyAdvTimes", todayOf(call)["gold"]}}}});
}

// Returns a skin of this quality from the box, if possible one that the player lacks. Returns 0 if the box has none.
int sureSkin(Call& call, const Box& box, int quality) {
    std::vector<int> candidates;
    for (int skin : box.skins)
        if (qualityOf(skin) == quality) candidates.push_back(skin);
    auto missing = std::ranges::find_if(candidates, [&](int skin) { return !hasAlready(call.account, skin); });
    if (missing != candidates.end()) return *missing;
    // If the player has all candidates, the first one is won again.
    return candidates.empty() ? 0 : candidates.front();
}

// Draws a prize. Only paid draws count towards a sure skin.
Prop drawOne(Call& call, const Box& box, bool paid, bool sureRare) {
    Json& record = todayOf(call);
    // The current draw is counted before the checks. With a limit of 50, the 50th paid draw in a
    // row without such a skin is the sure one. Both counts are shared by all boxes.
    record.addTo("sinceEpic", int(paid)).addTo("sinceLegend", int(paid));
    Prop won;
    // The legendary skin comes first. If the box has none, the id stays 0 and the checks below go
    // on, but the count stays too, so the sure skin waits for a paid draw from a box that has one.
    if (paid && record["sinceLegend"].integer() >= Economy::amount("draw.sureLegendAt"))
        won = {sureSkin(call, box, kLegend), 1};
    if (!won.id && paid && record["sinceEpic"].integer() >= Economy::amount("draw.sureEpicAt"))
        won = {sureSkin(call, box, kEpic), 1};
    if (!won.id) {
        const Json& chances = Economy::at("blindBox.chances");
        // Leaving out the share of the normal tier makes the draw at least rare. With chances of
        // 5, 15 and 80, the range is 20, and a random number of 0.5 gives 10, which lands in the
        // rare tier. This needs chances that add up to 100 and a whole number for the normal tier.
        const int64_t range = 100 - (sureRare ? chances[normal].integer() : 0);
        double rest = nextRandom(call) * double(range);
        int tier = mystical;
        while (tier < normal && (rest -= chances[tier].number()) >= 0) ++tier;
        won = drawPrize(call, box.tiers[tier]);
    }
    // Free draws don't raise the counts, but a skin won in one resets them. A legendary skin
    // resets both, an epic one only the first.
    if (Skins::kindOf(won.id) == Skins::snake && qualityOf(won.id) >= kEpic) record.set("sinceEpic", 0);
    if (Skins::kindOf(won.id) == Skins::snake && qualityOf(won.id) >= kLegend) record.set("sinceLegend", 0);
    return won;
}

// Tickets are used before diamonds.
Goods priceOf(Call& call, const Box& box, int draws) {
    if (box.forGold) return {.gold = Economy::amount("draw.gold") * draws};
    const int64_t tickets = std::min<int64_t>(draws, propCount(call.account, ItemId::ticket));
    // The lower price for ten applies only without any tickets. With 3 tickets, ten draws cost
    // these and 7 times the price of one.
    if (!tickets && draws > 1) return {.diamonds = Economy::amount("draw.ten")};
    // Without tickets, a single draw still gets an entry for them, with the number 0.
    return {.diamonds = Economy::amount("draw.one") * (draws - tickets), .props = {{ItemId::ticket, tickets}}};
}

Json draw(Call& call) {
    const auto box = std::ranges::find(boxes(call), call.params["themeId"].integer(), &Box::id);
    const bool isForAd = call.params["isVideo"].integer() == 1, isFree = call.params["lotType"].integer() == 2;
    const int draws = call.params["type"].integer() == 2 ? 10 : 1;
    if (box == boxes(call).end() || ((isForAd || isFree) && draws > 1)) return refused(kNotFound, "没有找到盲盒");
    Json& record = todayOf(call);
    Goods price;
    if (isForAd || isFree) {
        const char* counter = isFree ? "free" : "adverts";
        const int64_t limit = Economy::amount(isFree ? "draw.freeADay" : "blindBox.advertsADay");
        // Free draws and draws for ads are possible only from the box of the day.
        if (box->id != freeBox(call) || record[counter].integer() >= limit) return refused(kUsedUp, "今日次数已用完");
        record.addTo(counter, 1);
    } else {
        price = priceOf(call, *box, draws);
        // Checked before the charge, so a request that is out of date costs nothing.
        if (!call.isUpToDate("tickets", price.props.empty() ? 0 : price.props.front().num)) return outOfDate();
        if (std::string reason = charge(call.account, price); !reason.empty()) return refused(kTooFew, reason);
    }

    // Read once before the loop, which compares each draw with this starting value. With an
    // interval of 10 and 3 draws to go, the third of ten draws is the sure one.
    const int64_t interval = Economy::amount("blindBox.sureRareAt"), untilNextRare = untilRare(record, box->id);
    std::vector<Prop> won;
    for (int64_t i = 1; i <= draws; ++i)
        won.push_back(drawOne(call, *box, !isForAd && !isFree, i % interval == untilNextRare % interval));
    // The result stays between 1 and the interval. With an interval of 10, one draw turns 3 into 2
    // and 1 into 10, while ten draws leave the number as it is. Free draws and draws for ads count
    // here as well.
    record.ensure("untilRare")
        .set(std::to_string(box->id), (untilNextRare - draws % interval + interval - 1) % interval + 1);
    // The carnival compares `boxes.drawn` with its value at the start of the day, so it must only
    // grow.
    record.addTo("drawn", draws).addTo("tens", draws / 10);  // for tasks that count them

    Json data = grantPrizes(call, won);
    data.set("costGold", price.gold).set("costDiamonds", price.diamonds);
    return ok(data.set("costPropNum", price.props.empty() ? 0 : price.props.front().num));
}

Json goldForAd(Call& call) {
    Json& record = todayOf(call);
    if (record["gold"].integer() >= Economy::amount("blindBox.goldAdvertsADay"))
        return refused(kUsedUp, "今日次数已用完");
    record.addTo("gold", 1);
    return ok(reward(call, {.gold = Economy::amount("blindBox.goldPerAdvert")}));
}

// One counter is enough for all boxes, because only the box of the day has free draws.
bool hasFreeDraw(Call& call) { return todayOf(call)["free"].integer() < Economy::amount("draw.freeADay"); }
bool hasAdDraw(Call& call) { return todayOf(call)["adverts"].integer() < Economy::amount("blindBox.advertsADay"); }

Feature blindBoxes("blindBoxes", [](Handlers& on) {
    on.link("manghe_main", mainPage);
    on.link("manghe_choujiang", draw);
    on.link("manghe_freeGold", goldForAd);
    on.hall("lotteryTips", [](Call& call) { return Json(hasFreeDraw(call) || hasAdDraw(call)); });
    // True if only draws for ads are left, if any.
    on.hall("lotteryForAdvert", [](Call& call) { return Json(!hasFreeDraw(call)); });
});
}  // namespace
