// Decides when the game may ask the player to rate it in the store, and rewards the rating. Also adds small parts to a
// login's reply: the season, kill sounds, refused invitations.

#include "server/Calendar.h"
#include "server/Economy.h"
#include "server/features/Mail.h"
#include "server/features/Tiers.h"

namespace {
const Goods kRatingGift = Economy::goods("rating.goods");

// The game may ask once a day and a few times in all, but not after the player has rated it.
Json ratingSettings(Call& call) {
    const Json& record = call.account["rating"];
    const int64_t questionsLeft = Economy::amount("rating.questions") - record["asked"].integer();
    return {{"show", int(!record["rated"].flag())},
            {"prop_num", int(questionsLeft > 0 && record["day"].integer() != gameDay(call.server.now()))},
            {"trigger_num", questionsLeft},
            {"recharge_switch", 1},
            {"recharge_param", Json::list({1, 2, 3, 4, 5, 6})},
            {"ni_switch", 1},
            {"skin_switch", 1},
            {"skin_param", 5},
            {"endless_switch", 1},
            {"endless_param", 5000},
            {"code_switch", 1},
            {"code_param", 1},
            {"comment_reward", kRatingGift.props[0].id},
            {"five_star_gift", kRatingGift.props[1].id}};
}

Json saveRating(Call& call) {
    Json& record = call.account.ensure("rating");
    if (!record["rated"].flag()) sendMail(call, "好评礼物", "谢谢你的好评，这份心意请收下！", kRatingGift);
    record.set("rated", true);
    return ok();
}

Feature player("player", [](Handlers& on) {
    on.newAccount([](Json& account) { account.set("shield", {{"all", 0}, {"no_friend", 0}}); });
    on.link("propSave", [](Call& call) {  // the game has asked
        call.account.ensure("rating").addTo("asked", 1).set("day", gameDay(call.server.now()));
        return ok();
    });
    on.link("evaluate_save", saveRating);
    on.userInfo("matchStage", [](Call& call) { return Json(rankedSeason(call.server.now())); });
    on.userInfo("kill_audio", [](Call&) { return Json{{"type", 1}}; });
    on.userInfo("match_shield", [](Call& call) { return call.account["shield"]; });
    on.userInfo("evaluate", ratingSettings);
});
}  // namespace
