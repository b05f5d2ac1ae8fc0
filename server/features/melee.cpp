// Melee: three difficulties, each opened by a win in the one before; a win is paid, and the best time is kept.

#include "server/Economy.h"
#include "server/features/Revivals.h"
#include "server/features/SoloMatches.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Residents.h"

namespace {
constexpr const char* kMode = "melee";
constexpr int kNoMorePay = -6008, kUnknown = -1002;
const int64_t kPaidADay = Economy::amount("match.melee.paidADay");

struct Difficulty {
    int target, revivals, seconds;         // kills; the time to beat
    Resident holder;                       // who has left it
    const char *tempers, *reinforcements;  // of the crowd: timid 1, greedy 2, hunters 3
};
constexpr Difficulty kDifficulties[] = {{10, 5, 68, {12}, "1,30;2,70", ""},
                                        {25, 6, 122, {27}, "1,10;2,60;3,30", ""},
                                        {50, 6, 196, {41}, "2,40;3,60", "25,4"}};

const Difficulty* difficultyOf(const Json& number) {
    const int64_t gear = number.integer(-1);
    return gear >= 0 && gear < int64_t(std::size(kDifficulties)) ? &kDifficulties[gear] : nullptr;
}
const Json& rewardOf(const Json& gear) { return Economy::at("match.melee.won")[int(gear.integer())]; }
const Json& extraOf(const Json& gear) {
    return Economy::at("match.melee.advert")[int(gear.integer())];
}  // what an advert adds

int revivalsOf(Call& call) {
    const Difficulty* gear = difficultyOf(call.params["gear"]);
    return (gear ? gear : kDifficulties)->revivals;
}

// Of the rewards of a day.
int64_t takenToday(Call& call) {
    Json& melee = call.account.ensure("melee");
    const int64_t today = gameDay(call.server.now());
    if (melee["day"].integer() != today) melee.set("day", today).set("taken", 0);
    return melee["taken"].integer();
}

Json configuration(Call&) {
    Json rows = Json::list();
    for (const Difficulty& gear : kDifficulties) {
        const int64_t number = &gear - kDifficulties;
        rows.push({{"gear", number},
                   {"target", gear.target},
                   {"rewardLimit", kPaidADay},
                   {"reward", rewardOf(number)},
                   {"levelConfig", gear.tempers},
                   {"aiAutoAddConf", gear.reinforcements},
                   {"adExtraReward", extraOf(number)},
                   {"uiCloud", ""},
                   {"settleAd", 1}});
    }
    return ok(rows);
}

Json activity(Call& call) {
    Json rows = Json::list();
    const int64_t won = call.account["melee"]["won"].integer();
    for (const Difficulty& gear : kDifficulties) {
        const int64_t number = &gear - kDifficulties;
        const Json best = call.server.sharedRecord("melee")["best"][std::to_string(number)];
        rows.push({{"gear", number},
                   {"unlock", number <= won},
                   {"bestScore", best["seconds"].integer(gear.seconds)},
                   {"nickname", best.exists() ? best["nickname"] : Json(gear.holder.nickname())}});
    }
    return ok({{"rewardNum", takenToday(call)}, {"activityInfo", rows}});
}

Json room(Call& call) {
    Json ids = Json::list();
    for (int64_t id = 1; id <= std::clamp<int64_t>(call.params["aiNum"].integer(), 1, 60); ++id) ids.push(id);
    const Json number = call.account.ensure("melee").addTo("rooms", 1)["rooms"];
    SoloMatches::begin(call, kMode).set("roomId", number);
    return ok({{"roomId", number}, {"aiIds", ids}});
}

// The match that the game speaks of, counted once, by the first word of how it ended: a win opens the next difficulty.
Json* endedMatch(Call& call) {
    const Json& told = call.params;
    Json* match = SoloMatches::find(call, kMode);
    if (!match || (match->has("roomId") && (*match)["roomId"] != told["roomId"])) return nullptr;
    if (match->has("won")) return match;
    const MatchResult played = SoloMatches::plausibleResult(
        call, *match, {.mode = arena::melee, .seconds = told["gameTime"].integer(), .kills = told["score"].integer()});
    countMatch(call, played);
    Json& melee = call.account.ensure("melee");
    const int64_t number = told["gear"].integer();
    const Difficulty* gear = difficultyOf(told["gear"]);
    const bool won = gear && number <= melee["won"].integer() && played.credible && played.kills >= gear->target;
    match->set("won", won).set("gear", number);
    if (!won) return match;
    melee.set("won", std::max(melee["won"].integer(), number + 1));
    const std::string board = std::to_string(number);
    addScore(call.account, "melee" + board, speedOf(played.seconds), call.server.now());
    Json& best = call.server.shared("melee").ensure("best");
    if (played.seconds < best[board]["seconds"].integer(gear->seconds))
        best.set(board, {{"seconds", played.seconds}, {"nickname", call.account["user"]["nickname"]}});
    return match;
}

Json settle(Call& call) {
    Json* match = endedMatch(call);
    if (!match || (*match)["won"] != true) return refused(kUnknown, "本局没有奖励");
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    const bool paid = takenToday(call) < kPaidADay && hasPaidMatchLeft(call);
    Json told = paid ? reward(call, goodsIn(rewardOf((*match)["gear"]).text())) : Json::object();
    if (paid) {
        call.account.ensure("melee").addTo("taken", 1);
        countPaidMatch(call);
    }
    told.set("gameTime", call.params["gameTime"].number());
    Json answer = paid ? ok(told) : refused(kNoMorePay, "今日奖励次数已达上限");
    answer.set("data", told);
    match->set("settled", answer).set("claimed", !paid);
    return answer;
}

// The same again, and some diamonds.
Json grantAdReward(Call& call, const Json& match) {
    const Json& gear = match["gear"];
    Goods goods = goodsIn(rewardOf(gear).text());
    goods.diamonds = goodsIn(extraOf(gear).text()).diamonds;
    return reward(call, goods);
}

Feature melee("melee", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("melee", {{"won", 0}, {"rooms", 0}}); });
    on.link("big_fight_basicConf", configuration);
    on.link("bigFight_config", [](Call&) { return ok(); });
    on.link("big_fight_activityInfo", activity);
    on.link("big_fight_roomId", room);
    on.link("big_fight_resurrection_popup",
            [](Call& call) { return reviveCost(revivalsOf(call), SoloMatches::beginOrContinue(call, kMode)); });
    on.link("big_fight_resurrection", [](Call& call) { return payRevival(call, kMode, revivalsOf(call)); });
    on.link("big_fight_settleInfo", [](Call& call) {  // each match ends with this, won or lost
        endedMatch(call);
        return ok();
    });
    on.link("big_fight_settle", settle);
    on.link("big_fight_adSettle", [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
});
}  // namespace
