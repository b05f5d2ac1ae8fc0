#pragma once
// Lists everything for which a feature of the server can register a handler. Each feature does this in one block, near
// the end of its file in server/features/:
//
//     Feature sign("sign", [](Handlers& on) {
//         on.link("sign_index", [](Call& call) { return ok({{"days", call.account["sign"]["days"].integer()}}); });
//         on.message(1105, [](Call& call) { call.answer(1105, {{"code", 0}}); });
//         on.hall("signTips", [](Call& call) { return Json(canSign(call)); });
//     });
//
// To use this, include LocalServer.h, which includes this header and defines `Call`.
//
// The residents (Residents.h) are computer players with accounts like everybody else. A feature defines in its own file
// what they have, how they react to messages, and what they do by themselves. Like a player's game, they use links and
// messages, in game time:
//
//     on.newResident([](Json& account, const Resident& who) { account.set("motto", kMottos[who.pick("motto", 20)]); });
//     on.residentMessage(Messages::BeInvitation, [](Call& call) {
//         call.server.scheduleResident(call.accid, 3, "#1023", {{"teamId", call.params["teamId"]}, {"isAgree", true}});
//     });
//     on.residentHabit(40, [](Call& call) { say(call, kLines); });  // every 40 seconds or so, a resident who is online
//
// Some things are registered in other ways:
// - Products and the shop's lists: call `addProduct` and `addShopList` (Products.h) in the feature's block.
// - Events of the activity centre, posters in the hall, and boards with seasons: define a global `CentreEvent`
//   (features/Activities.h), `Poster` (features/Posters.h) or `SeasonBoard` (Residents.h).

#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

#include "engine/io/Json.h"
#include "server/HandlerLists.h"
#include "server/Ranking.h"

class LocalServer;
struct Call;
struct MatchResult;
struct Resident;
enum class Period;

// The handlers of all features. Call a member to register a handler: `on.link(name, handler)`. Use
// `LocalServer::handlers` to read them.
struct Handlers {
    // ---- Requests of the game

    // Returns the reply to a link.
    HandlerMap<std::string, std::function<Json(Call&)>> link;
    // Handles a message, by its number.
    HandlerMap<int, std::function<void(Call&)>> message;
    // Returns the reply to a request in the message RAW_BIZ_REQ, by the name in its field `biz`. `request` is the JSON
    // in its field `body`.
    HandlerMap<std::string, std::function<Json(Call&, const Json& request)>> business;

    // ---- Fields of replies to which several features contribute: `on.hall(field, handler)`. The handler returns the
    // field's value. The server calls the handlers of a reply in the order of the fields' names.

    // The reply to "userInfo", which the game requests at login.
    HandlerMap<std::string, std::function<Json(Call&)>> userInfo;
    // The reply to "refresh_hall", which the game requests each time the hall opens.
    HandlerMap<std::string, std::function<Json(Call&)>> hall;
    // The reply to "limited_activity_tips", which also contains the red dots of activities.
    HandlerMap<std::string, std::function<Json(Call&)>> activityTips;
    // The red dots of all activities, which are the field "carnivalSeasonTips" of the replies "refresh_hall" and
    // "limited_activity_tips". The handler returns a list of flags. The activity has a red dot if one of them is true.
    HandlerMap<std::string, std::function<Json(Call&)>> activityRedDots;
    // The state of the food farm, which is part of many replies.
    HandlerMap<std::string, std::function<Json(Call&)>> farm;

    // ---- Accounts

    // Fills this feature's part of a new account.
    HandlerList<std::function<void(Json& account)>> newAccount;
    // Converts older data of this feature when an account is loaded from the file. The handler must leave current data
    // as it is. It sees only the account. A conversion that also needs the time, for example, is done where the data is
    // used.
    HandlerList<std::function<void(Json& account)>> migrate;
    // Enters an account on ranked lists, which `LocalServer::rankedList` returns by their names.
    HandlerList<std::function<void(const Json& account, const EnterList& enter)>> enterLists;

    // ---- Events. All handlers are called, in the order of the features' names. If one needs the result of another, it
    // must call that feature's function itself, as the end of a ranked season does for titles (features/seasons.cpp).

    // Called for each match that counts, with its result (features/History.h).
    HandlerList<std::function<void(Call&, const MatchResult& match)>> match;
    // Called after each recorded payment.
    HandlerList<std::function<void(Call&)>> payment;
    // Ends the player's day, round or season (features/PeriodEnds.h). Called often, for example at each login and when
    // the hall or the mail opens, so the handler must do nothing while the player's period still runs.
    HandlerList<std::function<void(Call&)>> periodEnd;
    // Ends a period that all players share. Called once, before any account begins the next period, so all accounts
    // still have their scores. The field `numberField` of the shared record `recordName` holds the number of the current
    // period. `last` is the last moment of the ended period.
    //     on.sharedPeriodEnd(recordName, numberField, Period::week, handler);
    HandlerList<std::string, std::string, Period, std::function<void(LocalServer&, int64_t last)>> sharedPeriodEnd;
    // Called when a player returns after the end of a week, once for each board on which they scored, with their place.
    HandlerList<std::function<void(Call&, std::string_view board, int64_t place)>> weeklyPlace;
    // Called when a player has lost the last connection to the game server.
    HandlerList<std::function<void(Call&)>> disconnect;

    // ---- Residents

    // Fills the part of a resident's account that differs from a player's. Runs after `newAccount`. The result must not
    // depend on the time.
    HandlerList<std::function<void(Json& account, const Resident& who)>> newResident;
    // Fills what depends on the rest of a resident's account. Runs after the `newResident` handlers of all features.
    HandlerList<std::function<void(Json& account, const Resident& who)>> finishResident;
    // Called a moment after a resident was sent this message.
    HandlerList<int, std::function<void(Call&)>> residentMessage;
    // Called about once in this number of seconds, for a random resident who is online, while a player is connected.
    HandlerList<double, std::function<void(Call&)>> residentHabit;
};

// Registers a feature. Its name must be unique. The server calls `fill` at its start, in the order of the features'
// names, so that the order of handlers doesn't depend on how the files were linked.
class Feature {
public:
    Feature(const char* name, std::function<void(Handlers&)> fill);
};
