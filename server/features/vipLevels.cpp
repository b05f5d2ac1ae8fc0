// The VIP levels, which follow from the total of a player's payments. Each reached level pays a gift once, and the
// current level also pays a gift each day.

#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
constexpr int kNotDue = 301;                                // error code
constexpr int kBonus = 200;                                 // hundredths of a percent, for each level
constexpr int kEndless = 1, kSurvival = 2, kEnvelopes = 4;  // kinds of privileges in the game
constexpr int kEnvelopesADay = 1, kMinShares = 5;
// Sent to the game as 0, 1 and 2, so the order matters.
enum Status { claimable, claimed, notYet };

// Levels count from 1, while the list counts from 0: the first entry belongs to level 1. Level 0
// means that no level is reached, and it has no entry.
int levels() { return int(Economy::at("vip.paid").size()); }
// Returns the total of the payments that a level needs, in yuan.
int64_t yuanNeeded(int level) { return Economy::at("vip.paid")[level - 1].integer(); }
Goods dailyGift(int level) { return {.gold = Economy::amount("vip.dailyGold") * level}; }
// Grows with the payments that the level needs, not with its number. The daily gift, in contrast,
// is a fixed sum of gold times the level.
Goods levelGift(int level) { return {.diamonds = Economy::amount("vip.onceDiamonds") * yuanNeeded(level)}; }

int64_t envelopeDiamonds(int level) {
    return Economy::amount("vip.envelope") + Economy::amount("vip.envelopeALevel") * level;
}
// The count is valid only with the day stored beside it. A count from another day reads as 0, so
// nothing has to reset it at the change of day.
int64_t envelopesToday(const Json& account, int64_t now) {
    const Json& sent = account["vipEnvelopes"];
    return sent["day"].integer() == gameDay(now) ? sent["num"].integer() : 0;
}

// Only the current level has a daily gift, so lower levels are `notYet` too. The stored day isn't
// tied to a level: after a claim, a player who rises on the same day finds the new level's gift
// claimed as well.
Status dailyStatus(const Json& account, int level, int64_t now) {
    if (level != vipLevel(account)) return notYet;
    return account["vipGifts"]["day"].integer() == gameDay(now) ? claimed : claimable;
}
// Gifts of lower levels stay claimable after a rise, because each claimed level is noted by its
// number. A player who goes from level 1 to 4 at once can claim all those in between.
Status levelStatus(const Json& account, int level) {
    if (level > vipLevel(account)) return notYet;
    return account["vipGifts"]["levels"].contains(level) ? claimed : claimable;
}

Json levelRow(int level) {
    // The text shows whole percents, while `privilege` below carries hundredths. For level 3 these
    // are 6 and 600.
    const std::string bonus = std::to_string(kBonus * level / 100);
    return {{"lv", level},
            {"amount", yuanNeeded(level)},
            {"desc",
             Json::list({"无尽模式长度加成[" + bonus + "%]", "生存模式长度加成[" + bonus + "%]",
                         "每日免费红包[" + std::to_string(kEnvelopesADay) + "个]", "每日礼包[1份]", "等级礼包[1份]"})},
            {"privilege",
             Json::list(
                 {{{"type", kEndless}, {"value", kBonus * level}},
                  {{"type", kSurvival}, {"value", kBonus * level}},
                  {{"type", kEnvelopes},
                   {"value",
                    {{"num", kEnvelopesADay}, {"diamonds", envelopeDiamonds(level)}, {"minSplitNum", kMinShares}}}}})},
            {"dailyReward", itemsOf(dailyGift(level))},
            {"lvReward", itemsOf(levelGift(level))}};
}

// Both the VIP page and the hall get this reply. It only reads the account, so asking for it
// claims nothing.
Json vipLevels(const Json& account, int64_t now) {
    const int ownLevel = vipLevel(account);
    Json config = Json::list(), dailyGifts = Json::list(), levelGifts = Json::list();
    bool hasGift = false;
    for (int level = 1; level <= levels(); ++level) {
        const Status dailyState = dailyStatus(account, level, now), levelState = levelStatus(account, level);
        // One claimable gift of either kind at any level is enough to set `tips`.
        hasGift |= dailyState == claimable || levelState == claimable;
        config.push(levelRow(level));
        dailyGifts.push({{"lv", level}, {"status", int(dailyState)}});
        levelGifts.push({{"lv", level}, {"status", int(levelState)}});
    }
    return {{"lv", ownLevel},
            {"amount", account["recharge"]["total"].integer()},
            {"isMaxLv", ownLevel == levels()},
            {"config", std::move(config)},
            {"dailyRewardLvs", std::move(dailyGifts)},
            {"lvRewardStatus", std::move(levelGifts)},
            {"redPackageNum", envelopesToday(account, now)},
            {"tips", hasGift}};
}

Json claimDaily(Call& call) {
    const int level = call.number("lv");
    // Without the check for 1, a player who has no level yet could claim for level 0, as it equals
    // the own level in `dailyStatus`.
    if (level < 1 || dailyStatus(call.account, level, call.server.now()) != claimable)
        return refused(kNotDue, "现在还不能领取");
    // The stored day is what makes `dailyStatus` return `claimed` until the next day.
    call.account.ensure("vipGifts").set("day", gameDay(call.server.now()));
    return ok(reward(call, dailyGift(level)));
}
Json claimLevel(Call& call) {
    const int level = call.number("lv");
    // Level 0 would pass `levelStatus`, and `yuanNeeded` would then read before the start of the
    // list. Numbers above the highest level are refused there, since `vipLevel` stops at
    // `levels()`.
    if (level < 1 || levelStatus(call.account, level) != claimable) return refused(kNotDue, "现在还不能领取");
    call.account.ensure("vipGifts").ensure("levels").push(level);
    return ok(reward(call, levelGift(level)));
}

// Sends the player's free red envelope of the day to the whole server.
Json sendEnvelope(Call& call) {
    const int level = vipLevel(call.account);
    const int64_t now = call.server.now(), sent = envelopesToday(call.account, now);
    // Players without a level have no free envelope and get the same refusal as those who have
    // sent theirs.
    if (level < 1 || sent >= kEnvelopesADay) return refused(kNotDue, "今天的免费红包已经发过了");
    if (call.params["splitNum"].integer() < kMinShares)
        return refused(kNotDue, "红包至少分成" + std::to_string(kMinShares) + "份");
    // Replaces the whole record, so a count from an earlier day disappears. `sent` is already 0 in
    // that case, and the new count is 1.
    call.account.set("vipEnvelopes", {{"day", gameDay(now)}, {"num", sent + 1}});
    // The sender and the time in the id keep envelopes of different players and days apart. The
    // diamonds come from the level's privilege, and nothing is charged to the sender.
    giveEnvelope(call.server, {.id = "vip" + call.accid + "-" + std::to_string(now),
                               .sender = call.accid,
                               .diamonds = envelopeDiamonds(level),
                               .shares = call.params["splitNum"].integer(),
                               .wish = call.params["customText"].text()});
    return ok({{"num", sent + 1}});
}

// Lets one of three residents have paid before, more for a higher dress value.
void fillPayments(Json& account, const Resident& resident) {
    // A dress score of 4000 gives 4000 / 40 = 100 yuan. The resident's VIP level then follows from
    // this total, as it does for players.
    constexpr int kOneIn = 3, kDressPerYuan = 40;
    if (resident.pick("pays", kOneIn) == 0)
        account.ensure("recharge").set("total", resident.allTimeScore("dress") / kDressPerYuan);
}

Feature feature("vipLevels", [](Handlers& on) {
    on.newResident(fillPayments);
    on.link("vvipInfo", [](Call& call) { return ok(vipLevels(call.account, call.server.now())); });
    on.link("vvipDailyreward", claimDaily);
    on.link("vvipLvreward", claimLevel);
    on.link("vvip_red_package", sendEnvelope);
    on.hall("vvip", [](Call& call) { return vipLevels(call.account, call.server.now()); });
});
}  // namespace

// Climbs until a level needs more than was paid, so `vip.paid` must be in rising order. With 6, 30
// and 98 yuan, a total of 50 gives level 2. The first condition keeps `yuanNeeded` from reading
// past the last level.
int vipLevel(const Json& account) {
    const int64_t paid = account["recharge"]["total"].integer();
    int level = 0;
    while (level < levels() && paid >= yuanNeeded(level + 1)) ++level;
    return level;
}
