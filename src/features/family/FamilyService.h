#pragma once
// FamilyService: what the game asks the game server about families, and what becomes of the answers. A refusal reaches no
// handler here; the player reads the server's words.

#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/features/family/Family.h"

// Who may join a family, and who may do what in it.
struct FamilyRights {
    bool isAgree = false;  // who wants to join waits for approval
    bool deputyApproves = false, elderApproves = false;
    bool deputyDismissesElders = false, deputyDismissesMembers = false, elderDismissesMembers = false;
    int64_t dressLv = 0;  // needed to join

    Json toJson() const;
    std::string analyticsCode() const;  // for analytics: the mode, then each right's position and state
};

class FamilyZdyActivityInfoVO;
// Asks for the event again when its next phase has begun. One such request is planned at most, whatever record it
// belongs to.
void planZdyRequest(const FamilyZdyActivityInfoVO& event);

namespace FM {
void init();                            // at each connection of the game server
void enterZdy(Node* parent = nullptr);  // the event, or why not
}  // namespace FM

namespace FamilyService {
// Finding, joining, founding
void c2sFamilyList(int pageNum, std::optional<bool> isInit = {});
bool tryRequestNextPage();  // false: there is none
void c2sFamilySearch(const std::string& keywords, const std::string& familyIndex = {});
void c2sJoinFamily(const std::string& familyIndex);
void c2sFastApplyFamily();
void c2sFamilyNamePrecheck(const std::string& name);
void c2sCreaterFamily(const std::string& name, const FM::StyleIds& styles, const FamilyRights& rights);

// The player's own
void c2sFamilyMyFamily();
void c2sFamilyLevelConfig(int level);
void c2sFamilyRename(const std::string& name);
void c2sFamilyStyle(const FM::StyleIds& styles);
void c2sFamilyNotice(const std::string& content);
void c2sFamilyPosSetting(const FamilyRights& rights);
void c2sFamilyJoinList();
void c2sFamilyReplyReq(bool allow, const std::string& targetAccid);  // "": to all
void c2sFamilyPositionSet(const std::string& targetAccid, int position);
void c2sFamilyAbdicate(const std::string& targetAccid);
void c2sFamilyKickOut(const std::string& targetAccid);
void c2sFamilyQuit();
void c2sFamilyDissLve();
void c2sFamilyActBoxStatus();
void c2sFamilyActBoxRecv(int boxIdx);  // from 1
void c2sFamilyRankRewards();

// Its tasks
void c2sFamilyTaskList(int taskType);
void c2sFamilyReveiveRewards(int64_t taskId, int recvType);

// Its event
void c2sFamilyActivityInfo();  // the phases, and after them all else
void c2sFamilyMilestone();
void c2sFamilyMilestoneRecv(int64_t level, int type);  // 1: the family's, 2: the player's; level -1: all
void c2sFamilyTaskAccepted(const Json& uniqueId);
void c2sFamilyTaskAbandon(const Json& uniqueId);
void c2sFamilyTaskRefresh(const Json& uniqueId);
void c2sFamilyIncrTaskAcceptTimes();
void c2sFamilyActivityPersonalRank();
void c2sFamilyActivityPublicRank(int season);
void c2sFamilyRankRewardConf(int type);
void c2sFamilyTotemList();

void finishGuide(int step);  // of the guide for those who have just joined
}  // namespace FamilyService
