#pragma once
// The members of a family: positions, rights, joining and leaving. For the family features only.

#include "server/features/Families.h"

namespace FamilyPosition {
enum : int { leader = 1, deputy, elder, member };
}
namespace FamilyNews {  // changes that the server reports to a player's game
enum : int { admitted = 1, kickedOut, positionChanged, mayApprove, mayNotApprove, mayDismiss, mayNotDismiss };
}
inline constexpr int kFamilyNameLength = 7, kFamilyNoticeLength = 60;  // in characters
inline constexpr int kHoursBetweenFamilies = 2;

const Json& familyLevels();
int64_t limitOf(const Json& family, const char* what);  // "deputies", "elders" or "members"
int initialFamilyOf(const Resident& who);               // the number of the resident's first family; 0: none
Json newFamily(const std::string& name, const std::string& notice, const Json& styles);

int positionOf(const Json& family, const std::string& accid);  // 0 if the player isn't a member
std::string leaderOf(const Json& family);
int64_t countOf(const Json& family, int position);
bool isFull(const Json& family);
bool canApprove(const Json& family, const std::string& accid);
bool canDismiss(const Json& family, const std::string& accid, const std::string& target);
void requireLeader(Call& call);

// Does nothing but remove the request if the player has a family. `admittedByOthers`: a member has accepted the request,
// so the player's game must be notified.
void enterFamily(Call& call, const std::string& accid, const std::string& id, bool admittedByOthers);
// Returns false if the game is offline.
bool sendFamilyJoined(Call& call, const std::string& accid, const Json& firstJoinRewards);
// Lets a resident who leads the family answer a request to join. Does nothing if the leader is a player.
void askResidentLeader(Call& call, const std::string& id, const std::string& accid);
// The old leader becomes an ordinary member.
void makeLeader(Call& call, const std::string& accid);
void leaveFamily(Call& call, const std::string& accid, bool wasDismissed);
// Lets the other members' games load the family again. `about`: the member whom the change concerns.
void sendFamilyChange(Call& call, const Json& family, const std::string& about);
void updateRequestsDot(Call& call, const Json& family);
void removeRequest(Json& family, const std::string& accid);

Json familyInfo(Call& call, const FamilyScore& familyScore, int64_t rank);
void setRights(Call& call, Json& family);  // as the caller requests
Json chosenStyles(const Json& styles);
// Returns a list of {type, val}.
Json familyStyles(const Json& family, const char* const (&types)[3]);
std::string requestedFamilyName(Call& call);
std::string familyNameProblem(Call& call, const std::string& name);  // "" if it is good
bool hasUnwantedWord(const std::string& text);
size_t characterCount(const std::string& text);
