#pragma once
// Sends the family's requests to the game server, and stores the replies in FM::FamilyModel. If the server refuses a
// request, no handler is called, and the player sees the server's message.

#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/features/family/Family.h"

// The conditions for joining a family, and the rights of its positions.
struct FamilyRights {
    bool isAgree = false;  // new members need an approval
    bool deputyApproves = false, elderApproves = false;
    bool deputyDismissesElders = false, deputyDismissesMembers = false, elderDismissesMembers = false;
    int64_t dressLv = 0;  // dress level needed to join

    Json toJson() const;
    std::string analyticsCode() const;  // `isAgree`, then the position and state of each right
};

class FamilyZdyActivityInfoVO;
// Schedules a request for the event's data at the start of its next phase. It replaces an earlier one.
void planZdyRequest(const FamilyZdyActivityInfoVO& event);

namespace FM {
void init();                            // called at each connection of the game server
void enterZdy(Node* parent = nullptr);  // opens the event, or tells the player why it can't
}  // namespace FM

namespace FamilyService {
// Finding, joining and creating a family
void c2sFamilyList(int pageNum, std::optional<bool> isInit = {});
bool tryRequestNextPage();  // false if there is none
void c2sFamilySearch(const std::string& keywords, const std::string& familyIndex = {});
void c2sJoinFamily(const std::string& familyIndex);
void c2sFastApplyFamily();
void c2sFamilyNamePrecheck(const std::string& name);
void c2sCreaterFamily(const std::string& name, const FM::StyleIds& styles, const FamilyRights& rights);

// The player's own family
void c2sFamilyMyFamily();
void c2sFamilyLevelConfig(int level);
void c2sFamilyRename(const std::string& name);
void c2sFamilyStyle(const FM::StyleIds& styles);
void c2sFamilyNotice(const std::string& content);
void c2sFamilyPosSetting(const FamilyRights& rights);
void c2sFamilyJoinList();
void c2sFamilyReplyReq(bool allow, const std::string& targetAccid);  // "": all applications
void c2sFamilyPositionSet(const std::string& targetAccid, int position);
void c2sFamilyAbdicate(const std::string& targetAccid);
void c2sFamilyKickOut(const std::string& targetAccid);
void c2sFamilyQuit();
void c2sFamilyDissLve();
void c2sFamilyActBoxStatus();
void c2sFamilyActBoxRecv(int boxIdx);  // from 1
void c2sFamilyRankRewards();

// Family tasks
void c2sFamilyTaskList(int taskType);
void c2sFamilyReveiveRewards(int64_t taskId, int recvType);

// The families' event
void c2sFamilyActivityInfo();  // the phases; when they arrive, the tasks and scores are requested
void c2sFamilyMilestone();
void c2sFamilyMilestoneRecv(int64_t level, int type);  // type 1: the family's reward, 2: the player's; level -1: all
void c2sFamilyTaskAccepted(const Json& uniqueId);
void c2sFamilyTaskAbandon(const Json& uniqueId);
void c2sFamilyTaskRefresh(const Json& uniqueId);
void c2sFamilyIncrTaskAcceptTimes();
void c2sFamilyActivityPersonalRank();
void c2sFamilyActivityPublicRank(int season);
void c2sFamilyRankRewardConf(int type);
void c2sFamilyTotemList();

void finishGuide(int step);  // reports a step of the new member's guide to analytics
}  // namespace FamilyService
