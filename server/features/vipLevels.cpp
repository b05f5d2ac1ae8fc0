// The VIP levels, which follow all that was ever paid: what each brings, a gift a day for the player's own level, and
// one for good for each that was reached.

#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/UserInfo.h"
#include "server/Products.h"
#include "server/Residents.h"

namespace {
constexpr int kNotDue = 301;
constexpr int kBonus = 200;                                 // in ten-thousandths, a level
constexpr int kEndless = 1, kSurvival = 2, kEnvelopes = 4;  // privileges
constexpr int kEnvelopesADay = 1, kLeastShares = 5;
enum Status { claimable, claimed, notYet };

int levels() { return int(Economy::at("vip.paid").size()); }
int64_t needed(int level) { return Economy::at("vip.paid")[level - 1].integer(); }  // yuan, of all that was paid
Goods dailyGift(int level) { return {.gold = Economy::amount("vip.dailyGold") * level}; }
Goods levelGift(int level) { return {.diamonds = Economy::amount("vip.onceDiamonds") * needed(level)}; }

int64_t envelopeOf(int level) {
    return Economy::amount("vip.envelope") + Economy::amount("vip.envelopeALevel") * level;
}
int64_t envelopesToday(const Json& account, int64_t now) {
    const Json& sent = account["vipEnvelopes"];
    return sent["day"].integer() == gameDay(now) ? sent["num"].integer() : 0;
}

Status dailyStatus(const Json& account, int level, int64_t now) {
    if (level != vipLevel(account)) return notYet;
    return account["vipGifts"]["day"].integer() == gameDay(now) ? claimed : claimable;
}
Status levelStatus(const Json& account, int level) {
    if (level > vipLevel(account)) return notYet;
    return account["vipGifts"]["levels"].contains(level) ? claimed : claimable;
}

Json row(int level) {
    const std::string bonus = std::to_string(kBonus * level / 100);
    return {
        {"lv", level},
        {"amount", needed(level)},
        {"desc",
         Json::list({"无尽模式长度加成[" + bonus + "%]", "生存模式长度加成[" + bonus + "%]",
                     "每日免费红包[" + std::to_string(kEnvelopesADay) + "个]", "每日礼包[1份]", "等级礼包[1份]"})},
        {"privilege",
         Json::list(
             {{{"type", kEndless}, {"value", kBonus * level}},
              {{"type", kSurvival}, {"value", kBonus * level}},
              {{"type", kEnvelopes},
               {"value", {{"num", kEnvelopesADay}, {"diamonds", envelopeOf(level)}, {"minSplitNum", kLeastShares}}}}})},
        {"dailyReward", itemsOf(dailyGift(level))},
        {"lvReward", itemsOf(levelGift(level))}};
}

Json vipLevels(const Json& account, int64_t now) {
    const int own = vipLevel(account);
    Json config = Json::list(), daily = Json::list(), once = Json::list();
    bool tips = false;
    for (int level = 1; level <= levels(); ++level) {
        const Status today = dailyStatus(account, level, now), ever = levelStatus(account, level);
        tips |= today == claimable || ever == claimable;
        config.push(row(level));
        daily.push({{"lv", level}, {"status", int(today)}});
        once.push({{"lv", level}, {"status", int(ever)}});
    }
    return {{"lv", own},
            {"amount", account["recharge"]["total"].integer()},
            {"isMaxLv", own == levels()},
            {"config", std::move(config)},
            {"dailyRewardLvs", std::move(daily)},
            {"lvRewardStatus", std::move(once)},
            {"redPackageNum", envelopesToday(account, now)},
            {"tips", tips}};
}

Json claimDaily(Call& call) {
    const int level = call.number("lv");
    if (level < 1 || dailyStatus(call.account, level, call.server.now()) != claimable)
        return refused(kNotDue, "现在还不能领取");
    call.account.ensure("vipGifts").set("day", gameDay(call.server.now()));
    return ok(reward(call, dailyGift(level)));
}
Json claimLevel(Call& call) {
    const int level = call.number("lv");
    if (level < 1 || levelStatus(call.account, level) != claimable) return refused(kNotDue, "现在还不能领取");
    call.account.ensure("vipGifts").ensure("levels").push(level);
    return ok(reward(call, levelGift(level)));
}

// A free red envelope a day, for the whole server.
Json sendEnvelope(Call& call) {
    const int level = vipLevel(call.account);
    const int64_t now = call.server.now(), sent = envelopesToday(call.account, now);
    if (level < 1 || sent >= kEnvelopesADay) return refused(kNotDue, "今天的免费红包已经发过了");
    if (call.params["splitNum"].integer() < kLeastShares)
        return refused(kNotDue, "红包至少分成" + std::to_string(kLeastShares) + "份");
    call.account.set("vipEnvelopes", {{"day", gameDay(now)}, {"num", sent + 1}});
    giveEnvelope(call.server, {.id = "vip" + call.accid + "-" + std::to_string(now),
                               .sender = call.accid,
                               .diamonds = envelopeOf(level),
                               .shares = call.params["splitNum"].integer(),
                               .wish = call.params["customText"].text()});
    return ok({{"num", sent + 1}});
}

HallPart progress("vvip", [](Call& call) { return vipLevels(call.account, call.server.now()); });

// One of three residents has paid, the more the better they are dressed.
void fillPayments(Json& account, const Resident& who) {
    constexpr int kPays = 3, kDressPerYuan = 40;
    if (who.pick("pays", kPays) == 0)
        account.ensure("recharge").set("total", who.allTimeScore("dress") / kDressPerYuan);
}

Feature feature("vipLevels", [](Handlers& on) {
    on.newResident(fillPayments);
    on.link("vvipInfo", [](Call& call) { return ok(vipLevels(call.account, call.server.now())); });
    on.link("vvipDailyreward", claimDaily);
    on.link("vvipLvreward", claimLevel);
    on.link("vvip_red_package", sendEnvelope);
});
}  // namespace

int vipLevel(const Json& account) {
    const int64_t paid = account["recharge"]["total"].integer();
    int level = 0;
    while (level < levels() && paid >= needed(level + 1)) ++level;
    return level;
}
