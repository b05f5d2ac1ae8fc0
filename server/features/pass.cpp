// The season pass. Tasks pay points, and points raise its level. Each level has a reward, and a second one for players
// with the king pass. A shop sells goods for pass coins. A season lasts 60 days.
// In a play script, `account pass.ahead 1` begins the next season, and `account pass.look 1` shows the level rewards in
// their older look.

#include <algorithm>
#include <span>

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/EventHelpers.h"
#include "server/features/Locks.h"
#include "server/features/PeriodEnds.h"
#include "server/features/Skins.h"
#include "server/Products.h"
#include "server/Tables.h"

namespace {
constexpr int kSeasonChanged = -4000, kRefused = 301;  // error codes
constexpr const char* kNextSeason = "新赛季已开启";
constexpr int kSeasonDays = 60;
constexpr int kFirstSeason = 336;  // the 60-day period of the first season, counted from day 0
constexpr int kMaxLevel = 200, kPointsPerLevel = 100;
constexpr int kKing = 251, kCoin = 45015;  // a product; an item
constexpr int kPieces = 0;                 // stands for pieces of the season's skin, see `ofSeason`
constexpr int kEpicPieces = 1215;          // an item; the king pass has enough of them for the whole skin
constexpr int kThemedPieces = 1;  // stands for pieces of the next themed skin that the player lacks, see `ShopItem`
constexpr int kNewLook = 2;       // how the game shows the level rewards
const int64_t kKingPrice = Economy::amount("pass.king.price"), kKingLevels = Economy::amount("pass.king.levels"),
              kLevelPrice = Economy::amount("pass.level"), kChangeCost = Economy::amount("pass.changeTask"),
              kFinishCost = Economy::amount("pass.finishTask");
const Goods kTenLevels = Economy::goods("pass.tenLevels"), kKingTenLevels = Economy::goods("pass.kingTenLevels");
constexpr int64_t kDaySeconds = 24 * 3600, kChinaOffsetSeconds = 8 * 3600;

// --- Rewards of the levels. economy.json has the total for ten levels, and these tables distribute it

struct Share {
    int item;
    int percent[10];  // of the total, at each of the ten levels
};
constexpr Share kBase[] = {{ItemId::gold, {25, 0, 0, 0, 25, 0, 0, 0, 50, 0}},
                           {ItemId::diamonds, {0, 0, 40, 0, 0, 0, 20, 0, 0, 40}},
                           {kCoin, {0, 20, 0, 0, 0, 40, 0, 0, 0, 40}},
                           {ItemId::reviveCard, {0, 0, 0, 100}},
                           {ItemId::ticket, {0, 0, 0, 0, 0, 0, 0, 100}}};
constexpr Share kRoyal[] = {{ItemId::gold, {10, 10, 10, 0, 15, 15, 15, 10, 15, 0}},
                            {ItemId::diamonds, {0, 25, 0, 0, 25, 0, 0, 0, 50, 0}},
                            {kCoin, {30, 0, 0, 30, 0, 0, 0, 40, 0, 0}},
                            {kPieces, {0, 0, 20, 0, 0, 20, 0, 0, 0, 60}},
                            {ItemId::ticket, {0, 0, 0, 0, 0, 0, 100}},
                            {kEpicPieces, {0, 0, 0, 50, 0, 0, 0, 0, 0, 50}}};

// Distributes goods over ten levels.
std::vector<Goods> tenLevels(const Goods& goods, std::span<const Share> shares) {
    std::vector<Goods> levels(10);
    for (const Share& share : shares) {
        int64_t total = 0;
        if (share.item == ItemId::gold) total = goods.gold;
        else if (share.item == ItemId::diamonds) total = goods.diamonds;
        for (const Prop& prop : goods.props) total += prop.id == share.item ? prop.num : 0;
        for (size_t i = 0; i < levels.size(); ++i) {
            const int64_t part = total * share.percent[i] / 100;
            if (part == 0) continue;
            if (share.item == ItemId::gold) levels[i].gold = part;
            else if (share.item == ItemId::diamonds) levels[i].diamonds = part;
            else levels[i].props.push_back({share.item, part});
        }
    }
    return levels;
}

// Returns the season's legendary skin. Each season has another one.
int skinOf(int64_t season) {
    const Json& skins = Economy::at("pass.king.skins");
    return int(skins[int(season % int64_t(skins.size()))].integer());
}
// Replaces `kPieces` by the pieces of the season's skin.
Goods ofSeason(int64_t season, Goods goods) {
    for (Prop& prop : goods.props)
        if (prop.id == kPieces) prop.id = Skins::pieceItemOf(skinOf(season));
    return goods;
}

Goods rewardOf(int64_t season, bool royal, int64_t level) {
    static const std::vector<Goods> base = tenLevels(kTenLevels, kBase), king = tenLevels(kKingTenLevels, kRoyal);
    return ofSeason(season, (royal ? king : base)[size_t(level - 1) % 10]);
}

// --- Tasks

struct Task {
    int id, jump;
    const char *content, *counter;  // `counter`: path of a number in the account that grows by playing
    int times, quality, hardness;   // `hardness`: index of its points in economy.json
    int function = 0;               // that the player must have unlocked; 0: none
};
int64_t pointsOf(const Json& pass, const Task& task) {  // half as many more with the king pass
    return Economy::at("pass.taskPoints")[size_t(task.hardness)].integer() * (pass["king"].flag() ? 3 : 2) / 2;
}
constexpr int kTasksADay = 5;
// Each day has one task of each hardness. The three tasks of a hardness take turns.
constexpr Task kTasks[] = {{1, 6, "在无尽模式玩%M0/2%D局", "endless.played", 2, 2, 0},
                           {2, 6, "在无尽模式击败%M0/5%D条蛇", "endless.kills", 5, 2, 1},
                           {3, 6, "在无尽模式击败%M0/10%D条蛇", "endless.kills", 10, 3, 2},
                           {4, 6, "无尽模式总长%M0/8000%D", "endless.length", 8000, 4, 3},
                           {5, 6, "无尽模式总长%M0/15000%D", "endless.length", 15000, 5, 4},
                           {6, 6, "无尽模式总长%M0/1500%D", "endless.length", 1500, 2, 0},
                           {7, 6, "在无尽模式玩%M0/3%D局", "endless.played", 3, 2, 1},
                           {8, 6, "在无尽模式玩%M0/5%D局", "endless.played", 5, 3, 2},
                           {9, 6, "在无尽模式玩%M0/8%D局", "endless.played", 8, 4, 3},
                           {10, 6, "在无尽模式击败%M0/20%D条蛇", "endless.kills", 20, 5, 4},
                           {11, 7, "在生存模式玩%M0/2%D局", "survival.played", 2, 2, 0, FunctionId::survival},
                           {12, 12, "参与组队排位%M0/1%D局", "progress.teamMatches", 1, 2, 1, FunctionId::rankedTeams},
                           {13, 7, "在生存模式玩%M0/4%D局", "survival.played", 4, 3, 2, FunctionId::survival},
                           {14, 12, "参与组队排位%M0/3%D局", "progress.teamMatches", 3, 4, 3, FunctionId::rankedTeams},
                           {15, 6, "在任意模式玩%M0/12%D局", "history.matches", 12, 5, 4}};

bool isOpen(const Json& account, const Task& task) { return task.function == 0 || isUnlocked(account, task.function); }
const Task& taskOf(const Json& account, int64_t day, int hardness) {
    for (int64_t turn = day + hardness;; ++turn) {  // ends, because the first ten tasks need no unlocked function
        const Task& task = kTasks[turn % int64_t(std::size(kTasks) / kTasksADay) * kTasksADay + hardness];
        if (isOpen(account, task)) return task;
    }
}

// Returns another task of the same hardness that the player doesn't have and hasn't replaced today. Null if there is
// none.
const Task* replacementTask(const Json& account, const Json& task) {
    const Json& pass = account["pass"];
    const auto* replacement = std::ranges::find_if(kTasks, [&](const Task& candidate) {
        return candidate.hardness == kTasks[task["id"].integer() - 1].hardness && isOpen(account, candidate) &&
               !pass["dropped"].contains(candidate.id) &&
               std::ranges::none_of(pass["tasks"], [&](const Json& current) { return current["id"] == candidate.id; });
    });
    return replacement == std::end(kTasks) ? nullptr : replacement;
}

enum TaskState { unfinished, paid, finished };
Json taskRow(Call& call, const Json& task) {
    const Task& definition = kTasks[task["id"].integer() - 1];
    const int64_t done = std::clamp<int64_t>(call.account.at(definition.counter).integer() - task["from"].integer(), 0,
                                             definition.times);
    TaskState state = done >= definition.times ? finished : unfinished;
    if (task["state"].integer()) state = paid;
    return {{"id", definition.id},
            {"type", definition.jump},
            {"state", state},
            {"quality", definition.quality},
            {"integral", pointsOf(call.account["pass"], definition)},
            {"content", definition.content},
            {"complete", task["state"].integer() ? definition.times : done},  // diamonds can finish a task, too
            {"times", definition.times},
            {"canRefresh", replacementTask(call.account, task) != nullptr},
            {"refreshCoin", kFinishCost}};
}

int seasonNow(Call& call) {
    return 1 + int(gameDay(call.server.now()) / kSeasonDays - kFirstSeason) +
           int(call.account["pass"]["ahead"].integer());
}

RewardState statusOf(const Json& pass, bool royal, int64_t level) {
    return rewardState(pass[royal ? "royal" : "base"].contains(level),
                       level <= pass["level"].integer() && (!royal || pass["king"].flag()));
}

int64_t addPoints(Json& pass, Json& task) {
    const int64_t points = pointsOf(pass, kTasks[task["id"].integer() - 1]), total = pass["points"].integer() + points,
                  level = pass["level"].integer() + total / kPointsPerLevel;
    task.set("state", 1);
    if (level < kMaxLevel) pass.set("level", level).set("points", total % kPointsPerLevel);
    else pass.set("level", kMaxLevel).set("points", kPointsPerLevel);
    return points;
}

// Sends the season's unclaimed rewards by mail. Finished tasks still raise the level. A player who never got beyond
// level 1 gets no reward for it, because everybody has that level. Coins become gold.
void endSeason(Call& call, Json& pass) {
    for (int i = 0; i < int(pass["tasks"].size()); ++i)
        if (Json& task = pass.ensure("tasks").item(i); taskRow(call, task)["state"].integer() == finished)
            addPoints(pass, task);
    Goods unclaimed{.props = {{kCoin, propCount(call.account, kCoin)}}};
    call.account.ensure("bag").erase(std::to_string(kCoin));
    for (int64_t level = 1; level <= pass["level"].integer() && pass["level"].integer() > 1; ++level)
        for (bool royal : {false, true})
            if (statusOf(pass, royal, level) == claimable)
                unclaimed += rewardOf(pass["season"].integer(), royal, level);
    sendUnclaimed(call, "赛季通行证", withCoinsAsGold(unclaimed, {{kCoin, Economy::amount("goldPerDiamond")}}));
}

// Older accounts have the number of coins in `pass.coin`, and in the bag the number of all coins that were ever won.
void moveCoinsToBag(Json& account) {
    if (!account["pass"].has("coin")) return;
    account.ensure("bag").set(std::to_string(kCoin), account["pass"]["coin"].integer());
    account.ensure("pass").erase("coin");
}

// Returns the record of the current season. Ends the last season first, and begins the tasks of a new day.
Json& passOf(Call& call) {
    Json& pass = call.account.ensure("pass");
    const int season = seasonNow(call);
    if (pass["season"].integer() != season) {
        endSeason(call, pass);
        pass = {{"season", season},
                {"told", pass["told"].integer()},
                {"ahead", pass["ahead"].integer()},
                {"look", pass["look"].integer(kNewLook)},
                {"level", 1},
                {"points", 0},
                {"king", false},
                {"base", Json::list()},
                {"royal", Json::list()},
                {"exchanged", Json::object()}};
    }
    const int64_t today = gameDay(call.server.now());
    if (pass["taskDay"].integer() == today) return pass;
    Json tasks = Json::list();
    for (const Json& task : pass["tasks"])  // tasks that were finished yesterday can still be claimed
        if (taskRow(call, task)["state"].integer() == finished) tasks.push(task);
    for (int i = 0; i < kTasksADay; ++i) {
        const Task& task = taskOf(call.account, today, i);
        if (tasks.find("id", task.id)) continue;
        tasks.push({{"id", task.id}, {"from", call.account.at(task.counter).integer()}, {"state", 0}});
    }
    pass.set("taskDay", today).set("tasks", tasks).set("changes", 0).set("dropped", Json::list());
    return pass;
}

// Returns the total of the king pass's rewards: gold, diamonds, and the two most frequent items.
Goods kingTotal(int64_t season) {
    constexpr int64_t kTimes = kMaxLevel / 10;
    Goods total{.gold = kKingTenLevels.gold * kTimes, .diamonds = kKingTenLevels.diamonds * kTimes};
    for (int item : {kPieces, kCoin})
        total.props.push_back({item, std::ranges::find(kKingTenLevels.props, item, &Prop::id)->num * kTimes});
    return ofSeason(season, total);
}

Json config(Call& call) {
    const Json& pass = passOf(call).set("told", seasonNow(call));
    const int64_t begin = gameDay(call.server.now()) / kSeasonDays * kSeasonDays * kDaySeconds - kChinaOffsetSeconds;
    const int64_t season = pass["season"].integer();
    const int skin = skinOf(season);
    return {{"switch", true},
            {"stage", pass["season"]},
            {"isTrial", false},
            {"beginTime", begin},
            {"endTime", begin + kSeasonDays * kDaySeconds - 1},
            {"level", pass["level"]},
            {"integral", pass["points"]},
            {"upgradeCost", kPointsPerLevel},
            {"maxLv", kMaxLevel},
            {"isBuy", pass["king"].flag() ? 1 : 0},
            {"buyKingSwitch", 1},
            {"purchaseLevelOpen", 1},
            {"oneClickFinish", 1},
            {"upgradeLevel", kKingLevels},
            {"kExperienceAdd", 50},
            {"coin", propCount(call.account, kCoin)},
            {"leftRewardPropId", skin},
            {"rewardShowType", pass["look"].integer(kNewLook)},
            {"suitRewardText", "立即获得"},
            {"suitRewardProp",
             contentOf({.props = {pass["king"].flag() ? Prop{skin, 1} : skinOrPieces(call.account, skin)}})},
            {"rareRewardText", "升级再得"},
            {"rareRewardProp", contentOf(kingTotal(season))}};
}

// Returns a handler that refuses the request if the game still shows the last season.
std::function<Json(Call&)> ifSameSeason(Json (*answer)(Call&)) {
    return [answer](Call& call) {
        const int64_t known = call.account["pass"]["told"].integer();
        if (known && known != seasonNow(call)) return refused(kSeasonChanged, kNextSeason);
        return answer(call);
    };
}

Json levels(Call& call) {
    const Json& pass = passOf(call);
    std::vector<Json> base, king;  // the rewards repeat every ten levels
    for (int level = 10; level < 20; ++level) {
        base.push_back(contentOf(rewardOf(pass["season"].integer(), false, level)));
        king.push_back(contentOf(rewardOf(pass["season"].integer(), true, level)));
    }
    Json list = Json::list();
    for (int level = 1; level <= kMaxLevel; ++level)
        list.push({{"lv", level},
                   {"isAdvanced", level % 10 == 0 ? 1 : 0},
                   {"cReward", base[size_t(level % 10)]},
                   {"kReward", king[size_t(level % 10)]},
                   {"cReceive", int(statusOf(pass, false, level))},
                   {"kReceive", int(statusOf(pass, true, level))}});
    return ok({{"lv", pass["level"]}, {"list", std::move(list)}});
}

Json claimLevels(Call& call) {
    enum Rows { both, base, royal };  // the rewards to claim
    Json& pass = passOf(call);
    const int64_t rows = call.params["getType"].integer();
    Goods won;
    for (const int64_t level : numbersIn(call.params["lvStr"].text())) {
        for (bool king : {false, true}) {
            if (rows == (king ? base : royal) || level < 1 || statusOf(pass, king, level) != claimable) continue;
            won += rewardOf(pass["season"].integer(), king, level);
            pass.ensure(king ? "royal" : "base").push(level);
        }
    }
    if (!won.gold && !won.diamonds && won.props.empty()) return refused(kRefused, "现在还没有可以领取的奖励");
    return ok(reward(call, won));
}

Json buyLevels(Call& call) {
    Json& pass = passOf(call);
    const int64_t count = call.params["gradeNum"].integer(), level = pass["level"].integer();
    if (level == kMaxLevel) return refused(kRefused, "已经是最高等级啦");
    if (count < 1 || count > kMaxLevel - level) return refused(kRefused, "等级不正确");
    if (std::string why = charge(call.account, {.diamonds = count * kLevelPrice}); !why.empty())
        return refused(kRefused, why);
    pass.set("level", level + count);
    return ok({{"stage", pass["season"]},
               {"level", level + count},
               {"integral", pass["points"]},
               {"upgradeCost", kPointsPerLevel},
               {"costDiamonds", count * kLevelPrice}});
}

Json tasks(Call& call) {
    const Json& pass = passOf(call);
    Json list = Json::list();
    for (const Json& task : pass["tasks"]) list.push(taskRow(call, task));
    return ok({{"stage", pass["season"]}, {"list", list}, {"changeTaskCost", pass["changes"].integer() * kChangeCost}});
}

Json payTask(Call& call, Json& task) {
    Json& pass = call.account.ensure("pass");
    const int64_t points = addPoints(pass, task);
    return ok({{"stage", pass["season"]},
               {"add", points},
               {"lv", pass["level"]},
               {"integral", pass["points"]},
               {"upgradeCost", kPointsPerLevel},
               {"dressInfo", Json::object()}});
}
Json claimTask(Call& call) {
    Json* task = passOf(call).ensure("tasks").find("id", call.params["taskId"].integer());
    if (!task || taskRow(call, *task)["state"].integer() != finished) return refused(kRefused, "任务还没有完成");
    return payTask(call, *task);
}
Json finishTask(Call& call) {
    Json& pass = passOf(call);
    Json* task = pass.ensure("tasks").find("id", call.params["taskId"].integer());
    if (!task || taskRow(call, *task)["state"].integer() != unfinished) return refused(kRefused, "任务已经完成");
    if (pass["level"].integer() == kMaxLevel) return refused(kRefused, "已经是最高等级啦");
    if (std::string why = charge(call.account, {.diamonds = kFinishCost}); !why.empty()) return refused(kRefused, why);
    return payTask(call, *task);
}
Json changeTask(Call& call) {
    Json& pass = passOf(call);
    Json* task = pass.ensure("tasks").find("id", call.params["taskId"].integer());
    const Task* replacement = task ? replacementTask(call.account, *task) : nullptr;
    if (!replacement) return refused(kRefused, "今天没有别的任务可换啦");
    const int64_t price = pass["changes"].integer() * kChangeCost;
    if (!call.isUpToDate("price", price)) return outOfDate();
    if (std::string why = charge(call.account, {.diamonds = price}); !why.empty()) return refused(kRefused, why);
    pass.ensure("dropped").push((*task)["id"]);
    *task = {{"id", replacement->id}, {"from", call.account.at(replacement->counter).integer()}, {"state", 0}};
    pass.addTo("changes", 1);
    return ok({{"stage", pass["season"]},
               {"taskInfo", taskRow(call, *task)},
               {"nextChangeCost", pass["changes"].integer() * kChangeCost}});
}

// --- The shop for pass coins

struct ShopItem {
    ShopItem(const Json& row, const Json& account)
        : goods(goodsOf(row, account)),
          item(itemsOf(goods)[0]),
          cost(row["coins"].integer(worthOf(goods))),
          limit(row["most"].integer()),
          level(row["level"].integer()),
          royal(row["king"].flag()) {}
    static Goods goodsOf(const Json& row, const Json& account) {
        Goods goods = ofSeason(account["pass"]["season"].integer(), goodsIn(row["goods"].text()));
        for (Prop& prop : goods.props)
            if (prop.id == kThemedPieces) prop.id = Skins::pieceItemOf(nextThemed(account));
        return goods;
    }
    static int nextThemed(const Json& account) {  // the first one that the player lacks
        const Json& skins = Economy::at("pass.themed");
        const auto next =
            std::ranges::find_if(skins, [&](const Json& skin) { return !hasAlready(account, int(skin.integer())); });
        return int((next == skins.end() ? skins[0] : *next).integer());
    }

    Goods goods;
    Json item;  // {id, num}
    int64_t cost, limit, level;
    bool royal;
};
// The game knows the offers by their position, so new ones must go to the end of the list.
std::vector<ShopItem> shopItems(const Json& account) {
    std::vector<ShopItem> offers;
    for (const Json& row : Economy::at("pass.shop")) offers.emplace_back(row, account);
    return offers;
}
// Returns how often the player has made an exchange. Skins that the player has count as sold out, and so do pieces of
// skins that the player no longer needs. Useless effects and pendants can still be exchanged: they become gold, and the
// game asks first.
int64_t exchangedCount(Call& call, const Json& pass, const ShopItem& offer, const std::string& id) {
    const int item = int(offer.item["id"].integer()), kind = Skins::kindOf(item);
    if ((kind == Skins::snake || kind == Skins::skinPieces) && !isOfUse(call.account, item)) return offer.limit;
    return pass["exchanged"][id].integer();
}

Json goods(Call& call) {
    const Json& pass = passOf(call);
    Json list = Json::list();
    for (const ShopItem& offer : shopItems(call.account)) {
        const int id = int(list.size()) + 1;
        list.push({{"id", id},
                   {"propId", offer.item["id"]},
                   {"propNum", offer.item["num"]},
                   {"costCoin", offer.cost},
                   {"limit", offer.limit},
                   {"exchanged", exchangedCount(call, pass, offer, std::to_string(id))},
                   {"unlockType", offer.royal ? 2 : 1},
                   {"unlockLv", offer.level},
                   {"own", int(!isOfUse(call.account, int(offer.item["id"].integer())))}});
    }
    return ok({{"stage", pass["season"]}, {"coin", propCount(call.account, kCoin)}, {"list", list}});
}
Json exchange(Call& call) {
    Json& pass = passOf(call);
    const int64_t id = call.params["exchangeId"].integer();
    const std::vector<ShopItem> offers = shopItems(call.account);
    if (id < 1 || id > int64_t(offers.size())) return refused(kRefused, "商品不存在");
    const ShopItem& offer = offers[size_t(id - 1)];
    const std::string key = std::to_string(id);
    if (pass["level"].integer() < offer.level || (offer.royal && !pass["king"].flag()))
        return refused(kRefused, "暂未解锁");
    if (offer.limit && exchangedCount(call, pass, offer, key) >= offer.limit) return refused(kRefused, "已达上限");
    if (!charge(call.account, {.props = {{kCoin, offer.cost}}}).empty()) return refused(kRefused, "通行证币不足");
    pass.ensure("exchanged").addTo(key, 1);
    return ok(Skins::presentNewSkin(reward(call, offer.goods)));
}

Json redDots(Call& call) {
    const Json& pass = passOf(call);
    bool hasReward = pass["level"].integer() < kMaxLevel && std::ranges::any_of(pass["tasks"], [&](const Json& task) {
                         return taskRow(call, task)["state"].integer() == finished;
                     });
    for (int64_t level = 1; level <= pass["level"].integer() && !hasReward; ++level)
        hasReward = statusOf(pass, false, level) == claimable || statusOf(pass, true, level) == claimable;
    return Json::list({hasReward});
}

Feature pass("pass", [](Handlers& on) {
    addProduct({.id = kKing,
                .name = "王者通行证",
                .price = int(kKingPrice),
                .give =
                    [](Call& call) {
                        Json& pass = passOf(call);
                        pass.set("king", true)
                            .set("level", std::min<int64_t>(kMaxLevel, pass["level"].integer() + kKingLevels));
                        grantPurchase(call, {}, skinOf(pass["season"].integer()));
                    },
                .refusalReason =
                    [](Call& call) {
                        const Json &pass = passOf(call), &offeredSeason = call.params["expandData"]["stage"];
                        if (offeredSeason.isSet() && offeredSeason.text() != pass["season"].text()) return kNextSeason;
                        return pass["king"].flag() ? "你已经是王者啦" : "";
                    }});
    addShopList(5, [](Call&) {
        return Json::list({Json{{"id", kKing}, {"name", "王者通行证"}, {"price", kKingPrice}, {"index", 0}}});
    });
    on.link("txz_get_info", [](Call& call) { return ok(config(call)); });
    on.link("txz_levelreward_list", ifSameSeason(levels));
    on.link("txz_level_reward", ifSameSeason(claimLevels));
    on.link("txz_purchase_level", ifSameSeason(buyLevels));
    on.link("txz_task_list", ifSameSeason(tasks));
    on.link("txz_task_reward", ifSameSeason(claimTask));
    on.link("txz_finish_task", ifSameSeason(finishTask));
    on.link("txz_refresh_task", ifSameSeason(changeTask));
    on.link("txz_exchange_list", ifSameSeason(goods));
    on.link("txz_exchange", ifSameSeason(exchange));
    on.migrate(moveCoinsToBag);
    on.userInfo("passCheckConfig", config);
    on.periodEnd([](Call& call) { passOf(call); });
    on.activityRedDots("6", redDots);
});
}  // namespace
