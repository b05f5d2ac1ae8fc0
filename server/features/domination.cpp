// Screen domination and the pipe: won or lost, and an advert doubles what that brings. Who loses is paid for the time that it
// took, up to two minutes.

#include <algorithm>

#include "server/Economy.h"
#include "server/features/History.h"
#include "server/features/Ranks.h"
#include "server/features/Revivals.h"
#include "server/World.h"

namespace {
constexpr int kNoMorePay = -6008;
constexpr int kRevivals = 5;
constexpr int64_t kWhole = 120;  // seconds
const int64_t kMoreWhenWon = Economy::amount("match.domination.wonAdvert"),
              kMoreWhenLost = Economy::amount("match.domination.lostAdvert");

Json& matchOf(Call& call) { return call.account.put("domination").put("match"); }

Json start(Call& call) {
    Json& domination = call.account.put("domination");
    const int64_t room = domination.add("rooms", 1)["rooms"].integer();
    domination.set("match",
                   {{"roomId", room}, {"model", call.params["model"]}, {"started", call.server.now()}, {"revives", 0}});
    return ok({{"roomId", room}});
}

const char* boardOf(const Json& model) { return model == "baping" ? "baping" : "pipeline"; }

Json rules(Call& call) {
    return ok(
        {{"conf",
          {{"base", {{"notDead", 3}}},
           {"rank", rankRewards(boardOf(call.params["model"]))},
           {"reward", {{"success", {{"extraDiamond", kMoreWhenWon}}}, {"fail", {{"extraDiamond", kMoreWhenLost}}}}}}}});
}

Goods paidFor(bool won, int64_t seconds) {
    if (won) return Economy::goods("match.domination.won");
    Goods goods = Economy::goods("match.domination.lost");
    goods.gold = goods.gold * std::min(seconds, kWhole) / kWhole;
    return goods;
}

int64_t moreDiamonds(bool won, int64_t seconds) {  // with the advert
    return won ? kMoreWhenWon : kMoreWhenLost * std::min(seconds, kWhole) / kWhole;
}

// The game sends a settlement again when it heard no answer.
Json settle(Call& call) {
    Json& match = matchOf(call);
    const Json result = Json::list({call.params["len"], call.params["kill"], call.params["isWin"]});
    if (match["result"] == result) return match["settled"];
    const int64_t now = call.server.now();
    const Played time = takePlayed(call, match);
    if (!time.begun()) return refused(kNoMorePay, "没有进行中的对局");
    const bool won = call.params["isWin"].integer() == 1, paid = stillPaid(call);
    countMatch(call);
    addPaid(call);
    const int64_t seconds = time.seconds;
    if (won && time.allows(boardOf(match["model"]), seconds))
        score(call.account, boardOf(match["model"]), speedOf(seconds), now);
    Json told = paid ? reward(call, paidFor(won, seconds)) : Json::object();
    told.set("gameTime", seconds).set("extraDiamond", moreDiamonds(won, seconds));
    Json answer = paid ? ok(told) : refused(kNoMorePay, "今日奖励次数已达上限");
    answer.set("data", told);
    match.set("result", result).set("settled", answer).set("won", won).set("claimed", !paid);
    return answer;
}

// What the match has brought in all: that twice, and some diamonds. The first part is paid already.
Json doubled(Call& call) {
    const Json& match = matchOf(call);
    const bool won = match["won"] == true;
    const Json paid = match["settled"]["data"];
    const int64_t seconds = paid["gameTime"].integer();
    Goods more = paidFor(won, seconds);
    more.diamonds += moreDiamonds(won, seconds);
    Json told = reward(call, more);
    told.set("gold", told["gold"].integer() + paid["gold"].integer());
    told.set("diamonds", told["diamonds"].integer() + paid["diamonds"].integer());
    return told;
}

Feature domination("domination", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("domination", {{"rooms", 0}, {"match", Json::object()}}); });
    on.link("more_model_start", start);
    on.link("baping_fight_activityInfo", rules);
    on.link("fight_ai_config_bp", [](Call&) { return ok(); });
    // As each match begins; one that is played again stays in its room.
    on.link("more_model_resurrection_popup", [](Call& call) {
        Json& match = matchOf(call);
        match = {{"roomId", match["roomId"]},
                 {"model", call.params["model"]},
                 {"started", call.server.now()},
                 {"revives", 0}};
        return reviveCost(kRevivals, match);
    });
    on.link("more_model_resurrection", [](Call& call) { return payRevival(call, matchOf(call), kRevivals); });
    on.link("more_model_settle", settle);
    on.link("more_model_adSettle",
            [](Call& call) { return claimMore(call, matchOf(call), [&] { return doubled(call); }); });
});
}  // namespace
