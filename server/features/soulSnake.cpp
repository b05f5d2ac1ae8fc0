// The pet snake. It grows by eating food that players get from matches, levels and ads. Each of its levels has a
// reward, and a second one for watching an ad. economy.json says how fast it grows.
// `account soulSnake.metres 246` in a play script sets its length.

#include "server/features/SoulSnake.h"

#include <algorithm>

#include "server/Bag.h"
#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/Products.h"

namespace {
// Turns food into length, and length into a level, a skin and rewards. The account stores the
// length, the claimed levels and the day's count of ads, while level, experience and stage are
// worked out by `petOf` whenever they are needed. A change to the growth numbers therefore also
// changes the levels of existing pets. `feed` takes food from the bag and writes the new length,
// and `claim` pays for levels reached, which `statusOf` compares with the lists `taken` and
// `takenForAdvert`.
constexpr int kNotDue = 301, kNoFood = 402, kNoMore = 404;  // error codes
constexpr int kFoods[] = {45019, 45020, 45021, 45022};      // items
constexpr int64_t kMetre = 100, kInitialLength = 40;        // lengths are in hundredths of a metre

struct Stage {
    int64_t level;  // the first one with this skin
    int skin;
};
// Must ascend by `level` and begin with level 1, because `petOf` searches from the end and takes
// the first stage if no later one fits.
constexpr Stage kStages[] = {{1, 1}, {6, 2}, {16, 10}, {31, 13}, {51, 224}};

// Read once when the program starts, so `Economy` has to answer before any request comes in, and
// later changes to these numbers are not seen here.
const int64_t kLengthPerWorth = Economy::amount("soulSnake.lengthPerWorth"),
              kLengthPerExp = Economy::amount("soulSnake.lengthPerExp"),
              kFirstLevelExp = Economy::amount("soulSnake.firstLevel"),
              kMoreExpPerLevel = Economy::amount("soulSnake.eachLevelMore"),
              kAdsADay = Economy::amount("soulSnake.videosADay"),
              kLastRewardedLevel = Economy::amount("soulSnake.lastReward");
// These are references, so the lists inside `Economy` must stay in place while the program runs.
const Json &kRewards = Economy::at("soulSnake.rewards"), &kAdRewards = Economy::at("soulSnake.forAdvert");

// 246 metres and 40 more give 246 * 100 + 40 = 24640.
int64_t lengthOf(const Json& account) {
    return account["soulSnake"]["metres"].integer() * kMetre + account["soulSnake"]["more"].integer();
}

Json foods(const Json& account) {
    Json list = Json::list();
    for (int food : kFoods) list.push({{"id", food}, {"num", propCount(account, food)}});
    return list;
}

Json index(Call& call) { return ok({{"snakeInfo", petOf(call.account)}, {"foods", foods(call.account)}}); }

// Feeds `num` pieces of the food `id`, or all food that the player has if `type` is 1.
Json feed(Call& call) {
    Goods eaten;
    // `id` and `num` apply to the one food that matches, and a missing `num` means 1. Numbers
    // below 1 are left out, so a request can't feed a negative amount.
    for (int food : kFoods) {
        const int64_t owned = propCount(call.account, food),
                      wanted = call.params["id"] == food ? call.params["num"].integer(1) : 0;
        const int64_t num = call.params["type"].integer() == 1 ? owned : wanted;
        if (num > 0) eaten.props.push_back({food, num});
    }
    if (eaten.props.empty() || !charge(call.account, eaten).empty()) return refused(kNoFood, "食物不够了");
    // Adds in hundredths of a metre before splitting again, which keeps `more` below 100: 24640
    // plus 80 gives 24720, stored as 247 and 20.
    const int64_t length = lengthOf(call.account) + worthOf(eaten) * kLengthPerWorth;
    call.account.ensure("soulSnake").set("metres", length / kMetre).set("more", length % kMetre);
    return ok({{"snakeInfo", petOf(call.account)}});
}

// --- Sources of food

int64_t adsToday(Call& call) {
    // The count belongs to the stored day and reads as 0 on another day, so nothing has to reset
    // it.
    const Json& ads = call.account["soulSnake"]["videos"];
    return ads["day"].integer() == gameDay(call.server.now()) ? ads["times"].integer() : 0;
}

// Lists the sources of food. The one that leads to no screen is watching an ad.
Json sources(Call& call) {
    Json list = Json::list();
    for (const Json& source : Economy::at("soulSnake.sources")) {
        Json row{{"jumpType", source["leadsTo"].text("0")}, {"title", source["text"]}};
        if (!source.has("leadsTo")) row.set("times", adsToday(call)).set("maxNum", kAdsADay);
        list.push(row);
    }
    return ok({{"list", list}});
}

Json watchAd(Call& call) {
    const int64_t times = adsToday(call) + 1;
    if (times > kAdsADay) return refused(kNoMore, "今日次数已用完");
    // Replaces day and count together, which also drops the count of an earlier day.
    call.account.ensure("soulSnake").set("videos", {{"day", gameDay(call.server.now())}, {"times", times}});
    return ok(reward(call, Economy::goods("soulSnake.video")).set("videoTimes", times));
}

// --- Rewards of the levels, from the second level on

// Returns a level's reward. The list of rewards repeats.
Goods rewardAt(const Json& rewards, int64_t level) {
    // Level 2 has the first reward, at index 0. In a list of 10, level 12 gets (12 - 2) % 10 = 0,
    // the first one again. The level must be at least 2 and the list must not be empty.
    return goodsIn(rewards[int((level - 2) % int64_t(rewards.size()))].text());
}

enum Status { ahead = -1, claimable, claimed };  // of a reward
// The level comes from the current length, so a reward becomes claimable as soon as the pet is
// long enough.
Status statusOf(const Json& account, const char* claimedField, int64_t level) {
    if (level > petOf(account)["lv"].integer()) return ahead;
    return account["soulSnake"][claimedField].contains(level) ? claimed : claimable;
}

Json levelRewards(Call& call) {
    Json list = Json::list();
    for (int64_t level = 2; level <= kLastRewardedLevel; ++level)
        list.push({{"lv", level},
                   {"reward", itemsOf(rewardAt(kRewards, level))},
                   {"bigReward", itemsOf(rewardAt(kAdRewards, level))},
                   {"rewardStatus", int(statusOf(call.account, "taken", level))},
                   {"bigRewardStatus", int(statusOf(call.account, "takenForAdvert", level))}});
    return ok({{"lvRewards", list}});
}

Json claim(Call& call) {
    enum Type { plain, forAd, both };
    // A missing `type` becomes -1, because 0 would ask for the plain reward.
    const int64_t level = call.params["lv"].integer(), type = call.params["type"].integer(-1);
    Goods won;
    // Marks the level as claimed and adds its reward to `won`. With `both`, a reward that was
    // claimed before is skipped and the other one is still paid; the sum goes out in a single
    // `reward` call.
    auto claimReward = [&](const char* claimedField, const Json& rewards) {
        if (level < 2 || level > kLastRewardedLevel || statusOf(call.account, claimedField, level) != claimable) return;
        Json& levels = call.account.ensure("soulSnake").ensure(claimedField);
        if (!levels.isList()) levels = Json::list();
        levels.push(level);
        const Goods goods = rewardAt(rewards, level);
        won.gold += goods.gold;
        won.diamonds += goods.diamonds;
        won.props.insert(won.props.end(), goods.props.begin(), goods.props.end());
    };
    if (type == plain || type == both) claimReward("taken", kRewards);
    if (type == forAd || type == both) claimReward("takenForAdvert", kAdRewards);
    if (!won.gold && !won.diamonds && won.props.empty()) return refused(kNotDue, "现在还没有可以领取的奖励");
    return ok(reward(call, won));
}

Json redDot(Call& call) {
    bool hasReward = false;
    // Starts no higher than the last rewarded level, since `claim` refuses those beyond it and the
    // dot could not be cleared. It stops at the first level with something to claim.
    for (int64_t level = std::min(kLastRewardedLevel, petOf(call.account)["lv"].integer()); level > 1 && !hasReward;
         --level)
        for (const char* claimedField : {"taken", "takenForAdvert"})
            hasReward |= statusOf(call.account, claimedField, level) == claimable;
    return Json{{"tips", int(hasReward)}};
}

Feature soulSnake("soulSnake", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("soulSnake", {{"metres", 0}, {"more", kInitialLength}}); });
    on.link("snake_feed_index", index);
    on.link("snake_feed_feed", feed);
    on.link("snake_feed_food_access", sources);
    on.link("snake_feed_video_food", watchAd);
    on.link("snake_feed_lv_reward_list", levelRewards);
    on.link("snake_feed_reward", claim);
    on.hall("snake_feed", redDot);
});
}  // namespace

Json petOf(const Json& account) {
    const int64_t length = lengthOf(account);
    // Each level takes its share of the experience, and what is left counts towards the next. If
    // the first level took 10 and each further one 5 more, 27 would leave 17 at level 2 and 2 at
    // level 3, with 20 needed next. The amounts must be positive for the loop to end.
    int64_t exp = length / kLengthPerExp, level = 1, need = kFirstLevelExp;
    for (; exp >= need; need += kMoreExpPerLevel, ++level) exp -= need;
    // `stage` counts from 1. For level 20 the search goes from 5 down to 3, whose first level is
    // 16, and gives skin 10.
    int stage = int(std::size(kStages));
    while (stage > 1 && kStages[stage - 1].level > level) --stage;
    return {{"lv", level},   {"len", length}, {"curExp", exp}, {"expValue", need}, {"skinId", kStages[stage - 1].skin},
            {"stage", stage}};
}
