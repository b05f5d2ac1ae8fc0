// The pet snake eats what matches, levels and adverts bring, and grows. Each level pays twice: as it is, and once more for an
// advert. How fast it grows, and on what, economy.json says. `account soulSnake.metres 246` makes it so long.

#include "server/features/SoulSnake.h"

#include <algorithm>

#include "server/Bag.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"

namespace {
constexpr int kNotDue = 301, kNoFood = 402, kNoMore = 404;
constexpr int kFoods[] = {45019, 45020, 45021, 45022};
constexpr int64_t kMetre = 100, kNewborn = 40;  // lengths count in hundredths

struct Stage {
    int64_t level;  // from which on it looks so
    int skin;
};
constexpr Stage kStages[] = {{1, 1}, {6, 2}, {16, 10}, {31, 13}, {51, 224}};

const int64_t kPerWorth = Economy::amount("soulSnake.lengthPerWorth"),
              kPerExp = Economy::amount("soulSnake.lengthPerExp"),
              kFirstLevel = Economy::amount("soulSnake.firstLevel"),
              kEachLevel = Economy::amount("soulSnake.eachLevelMore"),
              kVideosADay = Economy::amount("soulSnake.videosADay"),
              kLastReward = Economy::amount("soulSnake.lastReward");
const Json &kRewards = Economy::at("soulSnake.rewards"), &kForAdvert = Economy::at("soulSnake.forAdvert");

int64_t lengthOf(const Json& account) {
    return account["soulSnake"]["metres"].integer() * kMetre + account["soulSnake"]["more"].integer();
}

Json foods(const Json& account) {
    Json list = Json::list();
    for (int food : kFoods) list.push({{"id", food}, {"num", propCount(account, food)}});
    return list;
}

Json index(Call& call) { return ok({{"snakeInfo", petOf(call.account)}, {"foods", foods(call.account)}}); }

// One of the food that is named, or all that there is.
Json feed(Call& call) {
    Goods eaten;
    for (int food : kFoods) {
        const int64_t held = propCount(call.account, food),
                      wanted = call.params["id"] == food ? call.params["num"].integer(1) : 0;
        const int64_t num = call.params["type"].integer() == 1 ? held : wanted;
        if (num > 0) eaten.props.push_back({food, num});
    }
    if (eaten.props.empty() || !charge(call.account, eaten).empty()) return refused(kNoFood, "食物不够了");
    const int64_t length = lengthOf(call.account) + worthOf(eaten) * kPerWorth;
    call.account.ensure("soulSnake").set("metres", length / kMetre).set("more", length % kMetre);
    return ok({{"snakeInfo", petOf(call.account)}});
}

// --- Where food comes from

int64_t videosToday(Call& call) {
    const Json& videos = call.account["soulSnake"]["videos"];
    return videos["day"].integer() == gameDay(call.server.now()) ? videos["times"].integer() : 0;
}

// One of them leads nowhere: its food is had for an advert.
Json sources(Call& call) {
    Json list = Json::list();
    for (const Json& source : Economy::at("soulSnake.sources")) {
        Json row{{"jumpType", source["leadsTo"].text("0")}, {"title", source["text"]}};
        if (!source.has("leadsTo")) row.set("times", videosToday(call)).set("maxNum", kVideosADay);
        list.push(row);
    }
    return ok({{"list", list}});
}

Json videoFood(Call& call) {
    const int64_t times = videosToday(call) + 1;
    if (times > kVideosADay) return refused(kNoMore, "今日次数已用完");
    call.account.ensure("soulSnake").set("videos", {{"day", gameDay(call.server.now())}, {"times", times}});
    return ok(reward(call, Economy::goods("soulSnake.video")).set("videoTimes", times));
}

// --- What the levels pay, from the second on

Goods goodsAt(const Json& turns, int64_t level) {
    return goodsIn(turns[int((level - 2) % int64_t(turns.size()))].text());
}

enum Status { ahead = -1, claimable, claimed };
Status statusOf(const Json& account, const char* taken, int64_t level) {
    if (level > petOf(account)["lv"].integer()) return ahead;
    return account["soulSnake"][taken].contains(level) ? claimed : claimable;
}

Json levelRewards(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kLastReward; ++level)
        list.push({{"lv", level},
                   {"reward", itemsOf(goodsAt(kRewards, level))},
                   {"bigReward", itemsOf(goodsAt(kForAdvert, level))},
                   {"rewardStatus", int(statusOf(call.account, "taken", level))},
                   {"bigRewardStatus", int(statusOf(call.account, "takenForAdvert", level))}});
    return ok({{"lvRewards", list}});
}

Json claim(Call& call) {
    enum Type { plain, forAdvert, both };
    const int64_t level = call.params["lv"].integer(), type = call.params["type"].integer(-1);
    Goods won;
    auto take = [&](const char* taken, const Json& turns) {
        if (level < 2 || level > kLastReward || statusOf(call.account, taken, level) != claimable) return;
        Json& levels = call.account.ensure("soulSnake").ensure(taken);
        if (!levels.isList()) levels = Json::list();
        levels.push(level);
        const Goods goods = goodsAt(turns, level);
        won.gold += goods.gold;
        won.diamonds += goods.diamonds;
        won.props.insert(won.props.end(), goods.props.begin(), goods.props.end());
    };
    if (type == plain || type == both) take("taken", kRewards);
    if (type == forAdvert || type == both) take("takenForAdvert", kForAdvert);
    if (!won.gold && !won.diamonds && won.props.empty()) return refused(kNotDue, "现在还没有可以领取的奖励");
    return ok(reward(call, won));
}

HallPart tips("snake_feed", [](Call& call) {
    bool pays = false;
    for (int64_t level = std::min(kLastReward, petOf(call.account)["lv"].integer()); level > 1 && !pays; --level)
        for (const char* taken : {"taken", "takenForAdvert"}) pays |= statusOf(call.account, taken, level) == claimable;
    return Json{{"tips", int(pays)}};
});

Feature soulSnake("soulSnake", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("soulSnake", {{"metres", 0}, {"more", kNewborn}}); });
    on.link("snake_feed_index", index);
    on.link("snake_feed_feed", feed);
    on.link("snake_feed_food_access", sources);
    on.link("snake_feed_video_food", videoFood);
    on.link("snake_feed_lv_reward_list", levelRewards);
    on.link("snake_feed_reward", claim);
});
}  // namespace

Json petOf(const Json& account) {
    const int64_t length = lengthOf(account);
    int64_t exp = length / kPerExp, level = 1, need = kFirstLevel;
    for (; exp >= need; need += kEachLevel, ++level) exp -= need;
    int stage = int(std::size(kStages));
    while (stage > 1 && kStages[stage - 1].level > level) --stage;
    return {{"lv", level},   {"len", length}, {"curExp", exp}, {"expValue", need}, {"skinId", kStages[stage - 1].skin},
            {"stage", stage}};
}
