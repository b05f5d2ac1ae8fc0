// Small things that a login tells of the player: the season, kill sounds, refused invitations, the store's rating.

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"

namespace {
const Goods kRated = Economy::goods("rating.goods");

// Once a day, a few times in all, and never again who has rated the game.
Json rating(Call& call) {
    const Json& own = call.account["rating"];
    const int64_t left = Economy::amount("rating.questions") - own["asked"].integer();
    return {{"show", int(!own["rated"].flag())},
            {"prop_num", int(left > 0 && own["day"].integer() != gameDay(call.server.now()))},
            {"trigger_num", left},
            {"recharge_switch", 1},
            {"recharge_param", Json::list({1, 2, 3, 4, 5, 6})},
            {"ni_switch", 1},
            {"skin_switch", 1},
            {"skin_param", 5},
            {"endless_switch", 1},
            {"endless_param", 5000},
            {"code_switch", 1},
            {"code_param", 1},
            {"comment_reward", kRated.props[0].id},
            {"five_star_gift", kRated.props[1].id}};
}

Json rated(Call& call) {
    Json& own = call.account.ensure("rating");
    if (!own["rated"].flag()) sendMail(call, "好评礼物", "谢谢你的好评，这份心意请收下！", kRated);
    own.set("rated", true);
    return ok();
}

UserInfoPart parts[] = {
    {"matchStage", [](Call& call) { return Json(rankedSeason(call.server.now())); }},
    {"kill_audio",
     [](Call&) {
         return Json{{"type", 1}};
     }},
    {"match_shield", [](Call& call) { return call.account["shield"]; }},
    {"evaluate", rating},
};

Feature player("player", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("shield", {{"all", 0}, {"no_friend", 0}}); });
    on.link("propSave", [](Call& call) {
        call.account.ensure("rating").addTo("asked", 1).set("day", gameDay(call.server.now()));
        return ok();
    });
    on.link("evaluate_save", rated);
});
}  // namespace
