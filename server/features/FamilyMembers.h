#pragma once
// The members of a family, their positions and rights, and how one comes and goes. For the features of families.

#include "server/features/Families.h"

namespace FamilyPosition {
enum : int { leader = 1, deputy, elder, member };
}
namespace FamilyNews {  // what a player's game is told
enum : int { letIn = 1, kickedOut, positionChanged, mayApprove, mayNotApprove, mayDismiss, mayNotDismiss };
}
inline constexpr int kFamilyNameLength = 7, kFamilyNoticeLength = 60;  // characters at most
inline constexpr int kHoursBetweenFamilies = 2;

const Json& familyLevels();
int64_t limitOf(const Json& family, const char* what);  // "deputies", "elders", "members"
int initialFamilyOf(const Resident& who);  // the family that a resident has been in from the start; 0: none
Json newFamily(const std::string& name, const std::string& notice, const Json& styles);

int positionOf(const Json& family, const std::string& accid);  // 0: not a member
std::string leaderOf(const Json& family);
int64_t countOf(const Json& family, int position);
bool isFull(const Json& family);
bool canApprove(const Json& family, const std::string& accid);
bool canDismiss(const Json& family, const std::string& accid, const std::string& target);
void requireLeader(Call& call);

void enterFamily(Call& call, const std::string& accid, const std::string& id,
                 bool tells);  // tells: others have let them in
// Which family they are in. False: nobody hears it.
bool sendFamilyJoined(Call& call, const std::string& accid, const Json& firstJoinRewards);
void askResidentLeader(Call& call, const std::string& id, const std::string& accid);  // whether this one may come in
void makeLeader(Call& call, const std::string& accid);  // of the caller's family; who has led it is a member then
void leaveFamily(Call& call, const std::string& accid, bool byOthers);
void sendFamilyChange(Call& call, const Json& family, const std::string& about);  // all who are there ask for it again
void updateRequestsDot(Call& call, const Json& family);
void forgetRequest(Json& family, const std::string& accid);

Json familyInfo(Call& call, const FamilyScore& place, int64_t rank);  // as all screens take it
void setRights(Call& call, Json& family);                             // as the caller asks
Json chosenStyles(const Json& styles);
Json familyStyles(const Json& family, const char* const (&types)[3]);  // as {type, val}, with these names of the types
std::string familyNameIn(Call& call);                                  // that the caller wishes
std::string familyNameProblem(Call& call, const std::string& name);    // "" for a good one
bool hasUnwantedWord(const std::string& text);
size_t characterCount(const std::string& text);  // in characters
