#pragma once
// Rooms of several players: what the screens of ranked teams and of the black hole share in what they tell the server,
// and how they follow its word into a match.
//
//     Rooms::send(Messages::Matching, Rooms::startFields(Rooms::ranked), "发送匹配");
//     listen(TM::getID(Messages::CreateRoom), [](const Event& e) { Rooms::enter(Rooms::read(e), fightMode_team); });

#include <string>

#include "native/Messages.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/players/PlayerRow.h"

class Event;

namespace Rooms {
struct Model {
    const std::string& name;  // `gameModel`
    FightMode fight;
    bool blackHole;
};
extern const Model ranked, blackHole;
const Model& modelOf(std::string_view name);  // what is not named is ranked

int ownTier(const Model& model);
AM::Tier tier(const Model& model, int64_t id);  // empty for an unknown one
Json ownRecord(const Model& model);             // the player, as team messages carry one
void joinOwnTeam(const Model& model);           // who is in no team is the first of the list

void send(int message, const Json& body, const char* tip);  // nothing waits for it
Json matchingFields(const Model& model);                    // of a request to be matched

enum class From : uint8_t { room = 1, loading };
void store(const Json& created, FightMode mode, From from);  // the match's room, as the server has made it
void enter(const Json& created, FightMode mode);             // stores it, and goes there

void ignoreAwaitedMatch();   // a match that is made now is not entered from the hall
void forgetConfiguration();  // the black hole's maps are asked for again before the next match

Json read(const Event& event);    // a socket message
bool isIdle(const Event& login);  // the server has answered a login: the player waits for nothing, and plays nowhere
}  // namespace Rooms
