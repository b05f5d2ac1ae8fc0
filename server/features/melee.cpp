// The melee mode has three difficulties. A win unlocks the next one and is paid, and the best time of all players is
// kept.

#include "native/Messages.h"
#include "server/Economy.h"
#include "server/features/Revivals.h"
#include "server/features/SoloMatches.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Residents.h"

namespace {
// Runs the melee matches from the room to the reward. `room` begins a match, `endedMatch` judges
// its result once and unlocks the next difficulty, and `settle` pays a win within the daily
// limits. Both the report at the end of a match and `settle` call `endedMatch`, so either may come
// first; marks in the match record keep a repeated request from counting or paying twice. The
// account holds its progress and paid wins, while the best times are shared by all players.
constexpr const char* kMode = "melee";
constexpr int kUnknown = -1002;  // error code
const int64_t kPaidADay = Economy::amount("match.melee.paidADay");

struct Difficulty {
    int target;                  // kills to win
    int revivals, seconds;       // `seconds`: the record to beat
    Resident holder;             // the resident who holds the record until a player beats it
    const char* tempers;         // of the computer snakes: "1,30;2,60;3,10" are 30 % timid, 60 % greedy, 10 % hunters
    const char* reinforcements;  // "25,4": 4 more snakes after 25 kills
};
// The index is the number that the game sends as `gear`, and it also selects the entries in the
// reward lists, so the order must match there. The last row, for example, needs 50 kills, allows 6
// revivals and has a record of 196 seconds.
constexpr Difficulty kDifficulties[] = {{10, 5, 68, {12}, "1,30;2,70", ""},
                                        {25, 6, 122, {27}, "1,10;2,60;3,30", ""},
                                        {50, 6, 196, {41}, "2,40;3,60", "25,4"}};

const Difficulty* difficultyOf(const Json& number) {
    // A missing number becomes -1, so it yields null instead of the first difficulty. With three
    // rows, 0 to 2 are valid.
    const int64_t index = number.integer(-1);
    return index >= 0 && index < int64_t(std::size(kDifficulties)) ? &kDifficulties[index] : nullptr;
}
// Does not check the range. Callers pass an index of `kDifficulties` or the number of a won match,
// which `endedMatch` has checked.
const Json& rewardOf(const Json& number) { return Economy::at("match.melee.won")[int(number.integer())]; }
// Returns what an ad adds to the reward.
const Json& extraOf(const Json& number) { return Economy::at("match.melee.advert")[int(number.integer())]; }

int revivalsOf(Call& call) {
    const Difficulty* difficulty = difficultyOf(call.params["gear"]);
    // An unknown difficulty gets the revivals of the first one, which are 5.
    return (difficulty ? difficulty : kDifficulties)->revivals;
}

// Returns how many wins were paid today.
int64_t paidToday(Call& call) {
    Json& melee = call.account.ensure("melee");
    const int64_t today = gameDay(call.server.now());
    // The first call on a new day resets the count. It must therefore run before `taken` is
    // increased, as `settle` does, or the win would be added to an earlier day's count.
    if (melee["day"].integer() != today) melee.set("day", today).set("taken", 0);
    return melee["taken"].integer();
}

Json configuration(Call&) {
    Json rows = Json::list();
    for (const Difficulty& difficulty : kDifficulties) {
        const int64_t number = &difficulty - kDifficulties;
        rows.push({{"gear", number},
                   {"target", difficulty.target},
                   {"rewardLimit", kPaidADay},
                   {"reward", rewardOf(number)},
                   {"levelConfig", difficulty.tempers},
                   {"aiAutoAddConf", difficulty.reinforcements},
                   {"adExtraReward", extraOf(number)},
                   {"uiCloud", ""},
                   {"settleAd", 1}});
    }
    return ok(rows);
}

Json activity(Call& call) {
    Json rows = Json::list();
    // `won` is the highest unlocked number, not a count of wins. At 0 only the first difficulty is
    // open; at 1, the first two.
    const int64_t won = call.account["melee"]["won"].integer();
    for (const Difficulty& difficulty : kDifficulties) {
        const int64_t number = &difficulty - kDifficulties;
        const Json record = call.server.sharedRecord("melee")["best"][std::to_string(number)];
        rows.push({{"gear", number},
                   {"unlock", number <= won},
                   {"bestScore", record["seconds"].integer(difficulty.seconds)},
                   {"nickname", record.exists() ? record["nickname"] : Json(difficulty.holder.nickname())}});
    }
    return ok({{"rewardNum", paidToday(call)}, {"activityInfo", rows}});
}

Json room(Call& call) {
    Json ids = Json::list();
    // The number of computer snakes is limited to 1 to 60: a request for 80 gets the ids 1 to 60,
    // and a request for 0 gets the id 1.
    for (int64_t id = 1; id <= std::clamp<int64_t>(call.params["aiNum"].integer(), 1, 60); ++id) ids.push(id);
    const Json number = call.account.ensure("melee").addTo("rooms", 1)["rooms"];
    // The match remembers its room number, so that `endedMatch` can reject a report about another
    // room.
    SoloMatches::begin(call, kMode).set("roomId", number);
    return ok({{"roomId", number}, {"aiIds", ids}});
}

// Returns the request's match; null if there is none. At the first report, counts the match: a win unlocks the next
// difficulty.
Json* endedMatch(Call& call) {
    const Json& report = call.params;
    Json* match = SoloMatches::find(call, kMode);
    if (!match || (match->has("roomId") && (*match)["roomId"] != report["roomId"])) return nullptr;
    // The entry `won` exists as soon as a match was judged, also for a loss. Later calls return
    // here, so the match is not counted again and a second report cannot change its result.
    if (match->has("won")) return match;
    const MatchResult result = SoloMatches::plausibleResult(
        call, *match,
        {.mode = arena::melee, .seconds = report["gameTime"].integer(), .kills = report["score"].integer()});
    countMatch(call, result);
    Json& melee = call.account.ensure("melee");
    const int64_t number = report["gear"].integer();
    const Difficulty* difficulty = difficultyOf(report["gear"]);
    // The difficulty must already be unlocked. With `won` at 1, difficulty 1 can be won with 25
    // kills, but difficulty 2 cannot be won at all. The kills come from the checked result, not
    // directly from the report.
    const bool won =
        difficulty && number <= melee["won"].integer() && result.credible && result.kills >= difficulty->target;
    match->set("won", won).set("gear", number);
    if (!won) return match;
    // Winning an easier difficulty again takes nothing away: with `won` at 2, a win at 0 gives
    // max(2, 1) = 2.
    melee.set("won", std::max(melee["won"].integer(), number + 1));
    const std::string board = std::to_string(number);
    addScore(call.account, "melee" + board, speedOf(result.seconds), call.server.now());
    Json& records = call.server.shared("melee").ensure("best");
    // Until a player has a record, the resident's time counts. In the first difficulty, 67 seconds
    // beat the 68, while an equal time leaves the holder in place.
    if (result.seconds < records[board]["seconds"].integer(difficulty->seconds))
        records.set(board, {{"seconds", result.seconds}, {"nickname", call.account["user"]["nickname"]}});
    return match;
}

Json settle(Call& call) {
    Json* match = endedMatch(call);
    if (!match || (*match)["won"] != true) return refused(kUnknown, "本局没有奖励");
    // A repeated request gets the stored reply, without another payment.
    if (match->has("settled")) return SoloMatches::asRepeated((*match)["settled"]);
    // Two limits apply, the one of this mode and the one that `hasPaidMatchLeft` checks. A paid
    // win counts towards both.
    const bool paid = paidToday(call) < kPaidADay && hasPaidMatchLeft(call);
    Json data = paid ? reward(call, goodsIn(rewardOf((*match)["gear"]).text())) : Json::object();
    if (paid) {
        call.account.ensure("melee").addTo("taken", 1);
        countPaidMatch(call);
    }
    data.set("gameTime", call.params["gameTime"].number());
    Json reply = paid ? ok(data) : refused(ReplyCode::matchNotPaid, "今日奖励次数已达上限");
    // The refusal carries the data as well, so the game gets the time of the match even when
    // nothing is paid.
    reply.set("data", data);
    match->set("settled", reply).set("claimed", !paid);
    return reply;
}

// Pays the reward once more after an ad, with additional diamonds.
Json grantAdReward(Call& call, const Json& match) {
    const Json& number = match["gear"];
    Goods goods = goodsIn(rewardOf(number).text());
    goods.diamonds = goodsIn(extraOf(number).text()).diamonds;
    return reward(call, goods);
}

Feature melee("melee", [](Handlers& on) {
    // With `won` at 0, a new account starts with only the first difficulty unlocked.
    on.newAccount([](Json& account) { account.set("melee", {{"won", 0}, {"rooms", 0}}); });
    on.link("big_fight_basicConf", configuration);
    on.link("bigFight_config", [](Call&) { return ok(); });
    on.link("big_fight_activityInfo", activity);
    on.link("big_fight_roomId", room);
    on.link("big_fight_resurrection_popup",
            [](Call& call) { return reviveCost(revivalsOf(call), SoloMatches::beginOrContinue(call, kMode)); });
    on.link("big_fight_resurrection", [](Call& call) { return payRevival(call, kMode, revivalsOf(call)); });
    on.link("big_fight_settleInfo", [](Call& call) {  // the game sends this at the end of each match, won or lost
        // Only the effect matters here: the result is stored in the match, and a later `settle`
        // finds it there and pays.
        endedMatch(call);
        return ok();
    });
    on.link("big_fight_settle", settle);
    on.link("big_fight_adSettle", [](Call& call) { return SoloMatches::claimAdReward(call, kMode, grantAdReward); });
});
}  // namespace
