#pragma once
// The members of a family, their positions and rights, and how players join and leave. Only for the family features.

#include "server/features/Families.h"

namespace FamilyPosition {
enum : int { leader = 1, deputy, elder, member };
}
namespace FamilyNews {  // events that a player's game is told about
enum : int { admitted = 1, kickedOut, positionChanged, mayApprove, mayNotApprove, mayDismiss, mayNotDismiss };
}
inline constexpr int kFamilyNameLength = 7, kFamilyNoticeLength = 60;  // in characters
inline constexpr int kHoursBetweenFamilies = 2;

const Json& familyLevels();
int64_t limitOf(const Json& family, const char* what);  // `what`: "deputies", "elders" or "members"
int initialFamilyOf(const Resident& who);               // the number of the resident's first family, or 0
Json newFamily(const std::string& name, const std::string& notice, const Json& styles);

int positionOf(const Json& family, const std::string& accid);  // 0 for somebody who is not a member
std::string leaderOf(const Json& family);
int64_t countOf(const Json& family, int position);
bool isFull(const Json& family);
bool canApprove(const Json& family, const std::string& accid);
bool canDismiss(const Json& family, const std::string& accid, const std::string& target);
void requireLeader(Call& call);

// `admittedByOthers`: a member has accepted the player's request. Then the player's game is told.
void enterFamily(Call& call, const std::string& accid, const std::string& id, bool admittedByOthers);
// Tells a player's game which family it is in. Returns false if the game is offline.
bool sendFamilyJoined(Call& call, const std::string& accid, const Json& firstJoinRewards);
// Lets the family's leader answer a request to join, if the leader is a resident.
void askResidentLeader(Call& call, const std::string& id, const std::string& accid);
// Makes a member the leader of the caller's family. The old leader becomes an ordinary member.
void makeLeader(Call& call, const std::string& accid);
void leaveFamily(Call& call, const std::string& accid, bool wasDismissed);
// Tells the other members' games to load the family again. `about` is the member whose position they are told.
void sendFamilyChange(Call& call, const Json& family, const std::string& about);
void updateRequestsDot(Call& call, const Json& family);
void removeRequest(Json& family, const std::string& accid);

Json familyInfo(Call& call, const FamilyScore& familyScore, int64_t rank);  // the family as all screens show it
void setRights(Call& call, Json& family);                                   // sets what the caller's request contains
Json chosenStyles(const Json& styles);
// Returns a list of {type, val}. `types` are the names of the three types.
Json familyStyles(const Json& family, const char* const (&types)[3]);
std::string requestedFamilyName(Call& call);                         // the cleaned name in the caller's request
std::string familyNameProblem(Call& call, const std::string& name);  // the reason why the name can't be used, or ""
bool hasUnwantedWord(const std::string& text);
size_t characterCount(const std::string& text);
