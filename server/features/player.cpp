// Small things that a login tells of the player: the season, kill sounds, refused invitations, the store's rating.

#include "server/features/Tiers.h"
#include "server/features/UserInfo.h"
#include "server/Money.h"

namespace {
// Each entry pairs a key with a function that runs for a call and returns the key's value. The
// season follows the server's clock and `match_shield` the account, while the other two entries
// give the same answer to all players.
UserInfoPart parts[] = {
    {"matchStage", [](Call& call) { return Json(rankedSeason(call.server.now())); }},
    {"kill_audio",
     [](Call&) {
         return Json{{"type", 1}};
     }},
    {"match_shield", [](Call& call) { return call.account["shield"]; }},
    {"evaluate",
     [](Call&) {
         return Json{{"show", 1},
                        {"prop_num", 1},
                        {"trigger_num", 3},
                        {"recharge_switch", 1},
                        {"recharge_param", Json::list({1, 2, 3, 4, 5, 6})},
                        {"ni_switch", 1},
                        {"skin_switch", 1},
                        {"skin_param", 5},
                        {"endless_switch", 1},
                        {"endless_param", 5000},
                        {"code_switch", 1},
                        {"code_param", 1},
                        {"comment_reward", ItemId::reviveCard},
                        {"five_star_gift", ItemId::ticket}};
     }},
};

// A new account starts with both fields at 0, so `match_shield` has an object to send before
// anything has changed them.
Feature player("player", [](Replies& on) {
    on.newAccount([](Json& account) { account.set("shield", {{"all", 0}, {"no_friend", 0}}); });
});
}  // namespace
