#pragma once
// Functions for the screens of ranked teams and of the black hole: they send a room's messages to the server, and start
// its match.
//
//     Rooms::send(Messages::Matching, Rooms::matchingFields(Rooms::ranked), "发送匹配");
//     listen(TM::getID(Messages::CreateRoom),
//            [](const Event& e) { Rooms::enterMatch(Rooms::readMessage(e), fightMode_team); });

#include <string>

#include "native/Messages.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/players/PlayerRow.h"

class Event;

namespace Rooms {
struct Model {
    const std::string& name;  // `gameModel` in messages
    FightMode fightMode;
    bool blackHole;
};
extern const Model ranked, blackHole;
const Model& modelOf(std::string_view name);  // `ranked` for an unknown name

int ownTier(const Model& model);
AM::Tier tier(const Model& model, int64_t id);  // empty for an unknown id
Json ownRecord(const Model& model);             // the player, as in team messages
void joinOwnTeam(const Model& model);           // adds the player to the members, for a room without a team

void send(int message, const Json& body, const char* tip);  // without a loading overlay
Json matchingFields(const Model& model);                    // of a request for a match

// the screen that was open when the match was created; reported with the connection
enum class MatchSource : uint8_t { room = 1, loading };
void storeMatch(const Json& created, FightMode mode, MatchSource from);  // the match that the server has created
void enterMatch(const Json& created, FightMode mode);                    // stores the match and starts it

void ignoreAwaitedMatch();   // if a match is created now, the hall doesn't enter it
void forgetConfiguration();  // the black hole's maps will be loaded again before the next match

Json readMessage(const Event& event);  // a socket message
// whether the server's reply to a login says that the player is neither matching nor in a match
bool isIdle(const Event& login);
}  // namespace Rooms
