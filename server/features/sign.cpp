// The daily sign-in, whose seven days repeat. Money is paid once, or several times after an ad. The last day pays a
// skin, another one each week, or pieces of it if the player has it. In the first week, one day pays a kill effect
// instead of its money if the player doesn't have it.

#include <algorithm>

#include "server/Calendar.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Requests.h"

namespace {
constexpr int kAlreadyClaimed = 301;  // error code
enum Kind { coins = 1, diamonds, skin, killSkin };
enum Claimed { nothing, once, all };
// `signt` of a request: the reward without an ad, the rest of it after an ad, or all of it after an ad.
enum Way { plain, again, multiple };

struct Day {
    Kind kind;
    int value;  // an amount, or the item of a skin or kill effect
};
const std::vector<Goods> kWeek = [] {
    std::vector<Goods> week;
    for (const Json& day : Economy::at("sign.week")) week.push_back(goodsIn(day.text()));
    return week;
}();
const Json& kSkins = Economy::at("sign.skins");  // on the last day, one for each week
const int kDays = int(kWeek.size());
// The factor of the reward after an ad, and the number of pieces for a skin that the player has.
const int64_t kMultiple = Economy::amount("sign.times"), kPieces = Economy::amount("sign.piecesAgain");
bool isMoney(const Day& day) { return day.kind == coins || day.kind == diamonds; }

struct State {
    int today;        // from 0
    int64_t claimed;  // a value of `Claimed`
    int64_t week;     // from 0
};
State stateOf(Call& call) {
    const Json& sign = call.account["sign"];
    const bool claimedToday = sign["day"].integer() == gameDay(call.server.now());
    const int64_t claimed = claimedToday ? sign["claimed"].integer() : int64_t(nothing);
    const int64_t before = sign["days"].integer() - (claimed ? 1 : 0);
    return {int(before % kDays), claimed, before / kDays};
}

Day dayOf(Call& call, const State& state, int day) {
    const Goods& goods = kWeek[size_t(day)];
    auto isOffered = [&](const Prop& prop) {
        // after the claim, the day still shows the effect
        return state.week == 0 && (isOfUse(call.account, prop.id) || call.account["sign"]["effects"].contains(prop.id));
    };
    if (!goods.gold && !goods.diamonds) return {skin, int(kSkins[int(state.week % int64_t(kSkins.size()))].integer())};
    if (goods.props.empty() || !isOffered(goods.props[0]))
        return goods.gold ? Day{coins, int(goods.gold)} : Day{diamonds, int(goods.diamonds)};
    return {killSkin, goods.props[0].id};
}

Json index(Call& call) {
    const State state = stateOf(call);
    const Json& claimedDays = call.account["sign"]["week"];
    Json days = Json::list();
    for (int day = 0; day < kDays; ++day) {
        int64_t status = nothing;
        if (day == state.today) status = state.claimed;
        else if (day < state.today) status = claimedDays[std::to_string(day)].integer(all);
        const Day dayReward = dayOf(call, state, day);
        days.push({{"num", day + 1},
                   {"today", day == state.today ? 1 : 0},
                   {"status", status},
                   {"video", isMoney(dayReward) ? 1 : 0},
                   {"reward", Json::list({{{"type", int(dayReward.kind)}, {"val", dayReward.value}}})}});
    }
    return ok({{"status", 1}, {"today_status", state.claimed}, {"reward_multiple", kMultiple}, {"sign", days}});
}

void winSkin(Call& call, const Day& day, Json& won) {
    const int id = day.value;
    const bool owned = hasAlready(call.account, id);
    const Goods goods{.props = {owned ? Prop{Skins::pieceItemOf(id), kPieces} : Prop{id, 1}}};
    const Json given = reward(call.account, call.server.now(), goods)["prop"][0];
    if (given["changeId"].exists()) {  // the player needs no more pieces, so they became gold
        won.addTo("gold", given["changeNum"].integer());
        return;
    }
    won.ensure("skins").push({{"type", day.kind == skin ? 1 : 2},
                              {"skin_id", id},
                              {"first", owned ? 1 : 0},
                              {"reward", {{"debris", owned ? kPieces : 0}}}});
}

bool canClaim(const State& state, const Day& day, int64_t way) {
    if (way == plain) return state.claimed == nothing;
    if (way == multiple) return state.claimed == nothing && isMoney(day);
    return way == again && state.claimed == once && isMoney(day);
}

Json claim(Call& call) {
    const State state = stateOf(call);
    const Day day = dayOf(call, state, state.today);
    const int64_t way = call.params["signt"].integer(-1);
    if (!canClaim(state, day, way)) return refused(kAlreadyClaimed, "今天的奖励已经领过啦");

    Json& sign = call.account.ensure("sign");
    if (state.claimed == nothing) sign.addTo("days", 1);
    if (way != plain) call.account.ensure("progress").addTo("signedTwice", 1);
    sign.set("day", gameDay(call.server.now()));
    sign.set("claimed", int(way == plain && isMoney(day) ? once : all));
    // entries of the last week are replaced before they are shown
    sign.ensure("week").set(std::to_string(state.today), sign["claimed"]);
    if (day.kind == killSkin) sign.ensure("effects").push(day.value);

    int64_t factor = 1;
    if (way == multiple) factor = kMultiple;
    else if (way == again) factor = kMultiple - 1;
    const int64_t amount = day.value * factor;
    Json won = reward(call.account, call.server.now(),
                      {.gold = day.kind == coins ? amount : 0, .diamonds = day.kind == diamonds ? amount : 0});
    won.set("skins", Json::list());
    if (!isMoney(day)) winSkin(call, day, won);
    const Json dressGain = takeDressGain(call);
    return ok({{"reward", won}, {"dressInfo", dressGain.exists() ? dressGain : Json::object()}});
}

Feature sign("sign", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("sign", {{"day", 0}, {"days", 0}, {"claimed", 0}}); });
    on.link("sign_index", index);
    on.link("sign_reward", claim);
});
}  // namespace
