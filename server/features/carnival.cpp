// The carnival, which takes place each month. Players earn points for tasks and for places on the daily boards, until
// five days before the month ends. Then all players on the carnival's board get coins for its shop at their next login.
// Wishes are free. In a play script, `account carnival.phase 2` opens only the shop, as at the end of a month, and 0
// closes the carnival.
//
// A keen player earns about 800 coins a month. A coin is worth a third of a diamond. Unspent coins stay for the next
// month.

#include <algorithm>
#include <chrono>

#include "native/Messages.h"
#include "server/Bag.h"
#include "server/Economy.h"
#include "server/features/EventHelpers.h"
#include "server/features/Parcels.h"
#include "server/features/UserInfo.h"
#include "server/Owned.h"
#include "server/Players.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int64_t kHourSeconds = 3600, kDaySeconds = 24 * kHourSeconds, kChinaOffsetSeconds = 8 * kHourSeconds;
constexpr int kCoin = 45009;
constexpr int kFirstMonth = 2025 * 12 + 9;  // number of the month with the first carnival
constexpr int kShopDays = 5;                // at the end of a month, when only the shop is open
constexpr int kListed = 50;                 // players on the page of the board
constexpr size_t kNotices = 10;             // latest exchanges that everybody sees
constexpr int kMostWalletRows = 200;
std::string pictureOf(const std::string& name) { return "{host}/packs/carnival/" + name + ".png"; }
enum Phase { closed, running, exchanging };

int64_t secondsNow(Call& call) { return call.server.now() / 1000; }

// All times are in seconds.
struct Month {
    int64_t number, begin, pointsEnd, end;
};
Month monthAt(int64_t now) {  // `now` is in milliseconds
    using namespace std::chrono;
    const year_month_day date{sys_days{days{gameDay(now)}}};
    auto first = [](year_month month) {
        return sys_days{month / 1}.time_since_epoch().count() * kDaySeconds - kChinaOffsetSeconds;
    };
    const year_month month = date.year() / date.month();
    const int64_t end = first(month + months{1});
    return {periodAt(Period::month, now), first(month), end - kShopDays * kDaySeconds, end};
}
int64_t cycleOf(const Month& month) { return std::max<int64_t>(1, month.number - kFirstMonth + 1); }

int phaseOf(Call& call) {
    const Json& phase = call.account["carnival"]["phase"];
    if (phase.exists()) return int(phase.integer());
    return secondsNow(call) < monthAt(call.server.now()).pointsEnd ? running : exchanging;
}

// Returns the last second of the current phase.
int64_t phaseEnd(Call& call, const Month& month) {
    return (phaseOf(call) == running ? month.pointsEnd : month.end) - 1;
}

// --- Coins. They are items in the bag. The wallet lists each change.

void recordCoins(Call& call, int64_t coins, const std::string& source) {
    Json& wallet = call.account.ensure("carnival").ensure("wallet");
    wallet.push({{"addtime", secondsNow(call)}, {"coin", coins}, {"source", source}});
    while (wallet.size() > kMostWalletRows) wallet.erase(0);
}

Json wallet(Call& call) {
    enum Type { income = 1 };
    constexpr int64_t kPage = 20;
    const bool isIncome = call.params["type"].integer(income) == income;
    Json rows = Json::list();
    for (Json row : call.account["carnival"]["wallet"]) {
        if ((row["coin"].integer() > 0) != isIncome) continue;
        rows.push(row.set("coin", std::abs(row["coin"].integer())));
    }
    return pageOf(call, rows, kPage);
}

// --- Daily tasks

struct Task {
    int id, type;
    // `counter`: the path of a number in the account that only grows.
    const char *title, *content, *counter;
    int64_t times;
};
constexpr Task kTasks[] = {{1, 1, "热身一局", "完成1局无尽模式", "endless.played", 1},
                           {2, 6, "越长越好看", "无尽模式累计长度3000", "endless.length", 3000},
                           {3, 6, "小试身手", "无尽模式击败10条蛇", "endless.kills", 10},
                           {4, 2, "躲开火球", "完成2局生存模式", "survival.played", 2},
                           {5, 12, "同舟共济", "完成1局组队排位", "progress.teamMatches", 1},
                           {6, 6, "停不下来", "任意模式玩8局", "history.matches", 8},
                           {7, 13, "拆盒时间", "抽1次盲盒", "boxes.drawn", 1},
                           {8, 14, "摇一摇", "在伊甸园摇1次树", "edenPark.shaken", 1}};

// A good place on one of yesterday's boards gives points without a claim.
struct DailyBoard {
    const char *name, *title;
};
constexpr DailyBoard kBoards[] = {{"endless", "无尽日榜"}, {"survival", "生存日榜"}};

void payDailyPlaces(Call& call) {
    for (const DailyBoard& board : kBoards) {
        const auto [day, value] = endedScore(call.account, board.name, Period::day, call.server.now());
        const int64_t midnight = (day + 1) * kDaySeconds - kChinaOffsetSeconds;
        Json& paid = call.account.ensure("carnival").ensure("paidDays");
        if (value <= 0 || paid[board.name].integer(-1) >= day) continue;
        paid.set(board.name, day);
        if (midnight < monthAt(call.server.now()).begin) continue;  // the day belonged to the last carnival
        const int64_t place = placeAtMoment(call.server, board.name, Period::day, midnight * 1000 - 1, value);
        if (place <= Economy::amount("carnival.daily.to"))
            addScore(call.account, "carnival", Economy::amount("carnival.daily.points"), call.server.now());
    }
}

Json taskRow(Call& call, const Task& task) {
    const Json& carnival = call.account["carnival"];
    const int64_t startValue = carnival["from"][std::to_string(task.id)].integer();
    const int64_t done = std::clamp<int64_t>(call.account.at(task.counter).integer() - startValue, 0, task.times);
    return {{"id", task.id},
            {"type", task.type},
            {"title", task.title},
            {"content", task.content},
            {"integral", Economy::at("carnival.tasks")[task.id - 1]},
            {"complete", done},
            {"times", task.times},
            {"state", rewardState(carnival["claimed"].contains(task.id), done >= task.times)}};
}

// Adds the points of tasks that the player has finished and not claimed, for the day on which they were finished. Mails
// can't contain points.
void creditUnclaimedPoints(Call& call) {
    const int64_t day = call.account["carnival"]["day"].integer(), lastMoment = dayStart(day + 1) - 1;
    if (day == 0 || lastMoment >= monthAt(lastMoment).pointsEnd * 1000) return;
    int64_t points = 0;
    for (const Task& task : kTasks)
        if (taskRow(call, task)["state"] == int(claimable))
            points += Economy::at("carnival.tasks")[task.id - 1].integer();
    if (points > 0) addScore(call.account, "carnival", points, lastMoment);
}

// Returns the player's record. Starts its counters for a new day or month.
Json& carnivalOf(Call& call) {
    Json& carnival = call.account.ensure("carnival");
    const int64_t today = gameDay(call.server.now());
    if (carnival["day"].integer() != today) creditUnclaimedPoints(call);
    if (phaseOf(call) == running) payDailyPlaces(call);
    const int64_t month = periodAt(Period::month, call.server.now());
    if (carnival["month"].integer() != month)
        carnival.set("month", month).set("wished", Json::list()).set("bought", Json::list());
    if (carnival["day"].integer() != today) {
        Json startValues = Json::object();
        for (const Task& task : kTasks)
            startValues.set(std::to_string(task.id), call.account.at(task.counter).integer());
        carnival.set("day", today).set("from", startValues).set("claimed", Json::list()).set("wishes", 0);
    }
    return carnival;
}

Json tasks(Call& call) {
    carnivalOf(call);
    Json ranked = Json::list(), common = Json::list();
    for (const DailyBoard& board : kBoards)
        ranked.push({{"integral", Economy::amount("carnival.daily.points")},
                     {"content",
                      "昨日登上" + std::string(board.title) + "前" + Economy::at("carnival.daily.to").text() + "名"}});
    for (const Task& task : kTasks) common.push(taskRow(call, task));
    return ok({{"rankTask", ranked}, {"commonTask", common}});
}

Json claimTask(Call& call) {
    Json& carnival = carnivalOf(call);
    if (phaseOf(call) != running) return refused(301, "积分赛已结束");
    auto task = std::ranges::find(kTasks, call.params["taskId"].integer(), &Task::id);
    if (task == std::end(kTasks) || taskRow(call, *task)["state"].integer() != claimable)
        return refused(302, "任务还没有完成，或已经领取");
    carnival.ensure("claimed").push(task->id);
    const int64_t points = Economy::at("carnival.tasks")[task->id - 1].integer();
    addScore(call.account, "carnival", points, call.server.now());
    return ok({{"addScore", points}});
}

// --- The board and its rewards

int64_t coinsAt(int64_t place) {
    for (const Json& step : Economy::at("carnival.rank"))
        if (place <= step["to"].integer()) return step["coins"].integer();
    return 0;
}

Json ranking(Call& call) {
    carnivalOf(call);
    const Standings board = standings(call.server, "carnival", Period::month);
    Json players = Json::list(), rewards = Json::list();
    for (int64_t i = 0; i < std::min<int64_t>(board.size(), kListed); ++i)
        players.push(publicDataOf(call.server, board[i].accid).set("score", board[i].value));
    int64_t first = 1;
    for (const Json& step : Economy::at("carnival.rank")) {
        rewards.push(
            {{"rank", Json::list({first, step["to"]})}, {"carnivalCoin", step["coins"]}, {"gold", 0}, {"diamond", 0}});
        first = step["to"].integer() + 1;
    }
    const int64_t place = board.placeOf(call.accid);
    return ok({{"totalNum", kListed},
               {"rankList", players},
               {"rewardList", rewards},
               {"curRank", place > 0 ? place : -1},
               {"selfScore", scoreOf(call.server, call.accid, "carnival", Period::month)},
               {"grandPrize",
                {{"name", itemName(Economy::amount("carnival.grandPrize"))},
                 {"picUrl", pictureOf(Economy::at("carnival.grandPicture").text())}}}});
}

// Pays the coins for a month in which points can no longer be earned. Pays one month at each login, the earlier one
// first.
Json payRanking(Call& call) {
    // {month, score, earlier month, its score}, see `addScore`
    const Json scores = call.account["scores"]["carnival"]["month"];
    const int64_t now = call.server.now();
    Json& carnival = call.account.ensure("carnival");
    const int64_t lastPaidMonth = carnival["paidMonth"].integer();
    EndedScore earned{scores[2].integer(-1), scores[3].integer()};
    if (earned.value <= 0 || earned.periodNumber <= lastPaidMonth)
        earned = {scores[0].integer(-1), scores[1].integer()};
    if (earned.value <= 0 || earned.periodNumber <= lastPaidMonth) return Json::object();
    const Month month = monthAt(lastMomentOf(Period::month, earned.periodNumber));
    if (now < month.pointsEnd * 1000 && phaseOf(call) == running) return Json::object();
    carnival.set("paidMonth", earned.periodNumber);
    const int64_t place =
        placeAtMoment(call.server, "carnival", Period::month, std::min(now, month.pointsEnd * 1000 - 1), earned.value);
    const int64_t coins = coinsAt(place);
    if (coins == 0) return Json::object();
    recordCoins(call, coins, "第" + std::to_string(cycleOf(month)) + "期第" + std::to_string(place) + "名");
    return grantPurchase(call, {.props = {{kCoin, coins}}},
                         place == 1 ? int(Economy::amount("carnival.grandPrize")) : 0);
}

// --- The shop

struct ShopItem {
    enum BuyType { diamonds = 1, gold, coins };
    explicit ShopItem(const Json& row) : id(int(row["id"].integer())), isShipped(row.has("name")), row(row) {
        for (auto [field, type] : {std::pair{"diamonds", diamonds}, {"gold", gold}, {"coins", coins}})
            if (row.has(field)) {
                buyType = type;
                price = row[field].integer();
            }
        name = isShipped ? row["name"].text() : itemName(id);
        if (Skins::kindOf(id) == Skins::snake) name += "皮肤";  // otherwise, players take it for a toy
    }
    std::string picture() const { return pictureOf(row["picture"].text()); }
    Goods cost() const {
        if (buyType == coins) return {.props = {{kCoin, price}}};
        return {.gold = buyType == gold ? price : 0, .diamonds = buyType == diamonds ? price : 0};
    }
    int id;
    bool isShipped;  // to an address; all other goods are items of the game
    const Json& row;
    BuyType buyType = diamonds;
    int64_t price = 0;
    std::string name;
};
const std::vector<ShopItem>& goods() {
    static const std::vector<ShopItem> instance = [] {
        std::vector<ShopItem> list;
        for (const Json& row : Economy::at("carnival.goods")) list.emplace_back(row);
        return list;
    }();
    return instance;
}
// Returns the goods that are items of the game. Residents exchange only these, because they have no address.
const std::vector<const ShopItem*>& inGameGoods() {
    static const std::vector<const ShopItem*> instance = [] {
        std::vector<const ShopItem*> list;
        for (const ShopItem& good : goods())
            if (!good.isShipped) list.push_back(&good);
        return list;
    }();
    return instance;
}

// Lists the goods that the player can still get.
Json shop(Call& call) {
    const Json& bought = carnivalOf(call)["bought"];
    Json list = Json::list();
    for (const ShopItem& good : goods())
        if (!bought.contains(good.id) && isOfUse(call.account, good.id))
            list.push({{"propId", good.id},
                       {"name", good.name},
                       {"picUrl", good.picture()},
                       {"buyType", int(good.buyType)},
                       {"buyNeed", good.price},
                       {"propType", good.isShipped ? 1 : 2}});
    return ok({{"list", list}});
}

// Adds to the latest exchanges, which all players see in the carnival's window.
void addExchangeNotice(Call& call, const std::string& nickname, const std::string& item) {
    Json& notices = call.server.shared("carnival").ensure("notices");
    notices.push({{"nickname", nickname}, {"tradeName", item}});
    while (notices.size() > kNotices) notices.erase(0);
}
Json notices(Call& call) {
    if (call.server.sharedRecord("carnival")["notices"].size() == 0)  // begins with a few residents
        for (int number : {17, 42, 108, 233}) {
            const Resident resident{number};
            addExchangeNotice(call, resident.nickname(),
                              inGameGoods()[size_t(resident.pick("carnival", int(inGameGoods().size())))]->name);
        }
    return call.server.sharedRecord("carnival")["notices"];
}

Json exchange(Call& call) {
    Json& carnival = carnivalOf(call);
    if (phaseOf(call) == closed) return refused(301, "活动还没开始");
    auto good = std::ranges::find(goods(), call.params["propId"].integer(), &ShopItem::id);
    if (good == goods().end()) return refused(404, "没有找到这件好物");
    if (!isOfUse(call.account, good->id)) return refused(303, "已经拥有啦");
    Json order, won = Json::object();
    if (good->isShipped) {
        if (carnival["bought"].contains(good->id)) return refused(303, "这件好物本期已经兑换过啦");
        order = {{"tradeName", good->name}, {"picUrl", good->picture()}, {"time", secondsNow(call)}};
        if (!copyAddress(order, call.params)) return refused(ReplyCode::invalidAddress, "收货信息不完整");
    }
    if (std::string reason = charge(call.account, good->cost()); !reason.empty())
        return refused(402, good->buyType == ShopItem::coins ? "欢乐币不足" : reason);
    if (good->buyType == ShopItem::coins) recordCoins(call, -good->price, "兑换" + good->name);
    if (good->isShipped) {
        carnival.ensure("bought").push(good->id);
        order.set("id", call.server.shared("carnival").addTo("orders", 1)["orders"].integer());
        carnival.ensure("orders").push(order);
    } else {
        won = reward(call, {.props = {{good->id, 1}}});
    }
    addExchangeNotice(call, call.account["user"]["nickname"].text(), good->name);
    return ok(won.set("costCoin", good->price));
}

// --- Wishes. The residents use all of their wishes each day.

struct Wish {
    int id;
    const char *name, *picture;
    int percent;  // share of the residents' wishes
};
constexpr Wish kWishes[] = {{1, "拍立得", "camera", 12},   {2, "小熊玩偶", "bear", 24},
                            {3, "电吉他", "guitar", 15},   {4, "轮滑鞋", "skates", 9},
                            {5, "画具套装", "palette", 6}, {6, "天文望远镜", "telescope", 11},
                            {7, "生日蛋糕", "cake", 15},   {8, "露营帐篷", "tent", 8}};

Json wishes(Call& call) {
    const Json& carnival = carnivalOf(call);
    const Month month = monthAt(call.server.now());
    const int64_t wishesADay = Economy::amount("carnival.wishes"),
                  hours = (secondsNow(call) - month.begin) / kHourSeconds;
    const Json& playerWishes = call.server.sharedRecord("carnival")["wishes " + std::to_string(month.number)];
    Json list = Json::list();
    for (const Wish& wish : kWishes)
        list.push({{"propId", wish.id},
                   {"name", wish.name},
                   {"picUrl", pictureOf(wish.picture)},
                   {"totalWish", kResidents * wishesADay * hours / 24 * wish.percent / 100 +
                                     playerWishes[std::to_string(wish.id)].integer()},
                   {"isWish", int(carnival["wished"].contains(wish.id))}});
    return ok({{"wishGoods", list},
               {"totalWish", wishesADay},
               {"dailyWish", carnival["wishes"]},
               {"beginTime", month.begin},
               {"exchangeTime", phaseEnd(call, month)},
               {"cycle", cycleOf(month)}});
}

Json makeWish(Call& call) {
    Json& carnival = carnivalOf(call);
    auto wish = std::ranges::find(kWishes, call.params["propId"].integer(), &Wish::id);
    if (phaseOf(call) != running) return refused(301, "许愿已结束");
    if (wish == std::end(kWishes)) return refused(404, "没有找到这个愿望");
    if (carnival["wishes"].integer() >= Economy::amount("carnival.wishes")) return refused(302, "今天的愿望许完啦");
    carnival.addTo("wishes", 1);
    if (!carnival["wished"].contains(wish->id)) carnival.ensure("wished").push(wish->id);
    call.server.shared("carnival")
        .ensure("wishes " + std::to_string(carnival["month"].integer()))
        .addTo(std::to_string(wish->id), 1);
    return ok();
}

// --- The window

Json index(Call& call) {
    carnivalOf(call);
    const Month month = monthAt(call.server.now());
    return ok({{"state", phaseOf(call)},
               {"frontCover", pictureOf("cover")},
               {"carnivalCoin", propCount(call.account, kCoin)},
               {"exchangeRecord", notices(call)},
               {"cycle", cycleOf(month)},
               {"beginTime", month.begin},
               {"exchangeTime", phaseEnd(call, month)}});
}

Json loginState(Call& call) {
    // Comes before `carnivalOf`: points for the new month would replace the score of the earlier month.
    const Json reward = isLogin(call) ? payRanking(call) : Json::object();
    carnivalOf(call);
    return Json{{"state", phaseOf(call)}, {"frontCover", pictureOf("cover")}, {"reward", reward}};
}

Json redDot(Call& call) {
    const Json& carnival = carnivalOf(call);
    if (phaseOf(call) != running) return Json(false);
    const bool hasUnclaimed = std::ranges::any_of(
        kTasks, [&](const Task& task) { return taskRow(call, task)["state"].integer() == claimable; });
    return Json(hasUnclaimed || carnival["wishes"].integer() < Economy::amount("carnival.wishes"));
}

Feature carnival("carnival", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("carnival", {{"points", 0}}); });
    on.link("carnival_index", index);
    on.link("carnival_taskList", tasks);
    on.link("carnival_taskReward", claimTask);
    on.link("carnival_reakPage", ranking);
    on.link("carnival_shopList", shop);
    on.link("carnival_orderExchange", exchange);
    on.link("carnival_carnivalWallet", wallet);
    on.link("carnival_treviFountain", wishes);
    on.link("carnival_makeWish", makeWish);
    on.residentHabit(600, [](Call& call) {  // shows that a resident has exchanged something
        const ShopItem* good = inGameGoods()[size_t(secondsNow(call)) % inGameGoods().size()];
        addExchangeNotice(call, call.account["user"]["nickname"].text(), good->name);
    });
    on.periodEnd([](Call& call) { carnivalOf(call); });
    on.userInfo("carnival", loginState);
    on.hall("carnivalTips", redDot);
});
}  // namespace
