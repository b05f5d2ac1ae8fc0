#pragma once
// Holds the game's data about families. FamilyService writes it and dispatches events. It is reset each time the game
// server is connected, so screens keep no references.

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "src/features/family/FamilyEvent.h"
#include "src/features/family/FamilyRecords.h"

// A player who can be invited to the family.
struct FamilyGuest {
    explicit FamilyGuest(const Json& record);
    std::string accid, nickname, figureUrl;
    int64_t pic = 0;  // the avatar's frame
    int dressUpLv = 1;
    bool invited = false, offline = false;
};

namespace FM {
struct FastApply {  // one tap that applies to many families
    explicit FastApply(const Json& record);
    enum : int { noFamily = 2 };  // no family accepts applications
    int fastApplyStatus = noFamily;
    int64_t nextAvailableTs = 0;  // server time in milliseconds
    std::string fastJoinText;
    std::vector<ItemVO> firstTimeRewards;
};

// A family that the player is creating.
struct NewFamily {
    std::string name;
    StyleIds styles{};
};

class Model {
public:
    // --- Families to choose from
    static constexpr int kPageSize = 20;
    void decodeFamilyListResp(const Json& reply);
    void decodeCheckFamily(const Json& families);  // a search result replaces the list
    static const std::vector<FamilyInfoVO>& getCheckFamilyDic() { return families_; }
    void updateFamilyStatus(const std::string& familyIndex, int joinReplyStatus);
    std::optional<int> nextPage() const;
    int64_t getNextJoinFamilyCD() const { return nextJoinMillis_; }
    void onFastJoin(const Json& reply);
    std::optional<FastApply> fastApply;

    // --- Creating a family
    static inline NewFamily newFamily;  // as chosen in the first step
    static int64_t createCost();        // in diamonds

    // --- The player's own family
    void decodeMyFamily(const Json& reply);
    // Null: no family, or not loaded yet.
    MySelfFamilyVo* getMyFamilyVo() { return ownFamily_ ? &*ownFamily_ : nullptr; }
    void clearMyFamilyVo();
    int getMyFamilyPos() const;
    static const FamilyLevelConfigVO* getFamilyLevelConfig(int level);
    static void decodeFamilyLevelConfig(const Json& record);
    std::vector<FamilyTaskVO> tasks;  // of the last requested tab

    // --- The families' event
    FamilyZdyActivityInfoVO zdyActivityInfo;
    FamilyZdyMilestoneInfoVO zdyMilestoneInfo;
    void onTaskFinished(const Json& task);
    void showTaskFinished();  // one after the other, in the hall

    void reset();  // called at each connection

    // --- Welcome after joining
    void setNeedShowApplyAgreePopup(const Json& firstJoinRewards);
    void showApplySuccess();
    const Json& getFirstJoinRewards() const { return firstJoinRewards_; }
    static bool hasFirstJoinRewards();  // true until a new member has finished the guide

    // --- Invitations
    void resetInviteData();
    void requestInviteList(const std::string& batchNo = {});
    void requestInvite(const std::string& accid);
    void inviteAll();
    void onGetFriendData(const Json& body);
    void onFamilyInviteSuccess(const Json& body);
    std::vector<FamilyGuest> friendList;
    std::optional<std::string> batchNo_next;
    int64_t familyInviteAllTs = 0;  // server time in seconds, when all can be invited again
    std::vector<ItemVO> familyInviteAllCosts;

private:
    static inline std::vector<FamilyInfoVO> families_;
    static inline std::map<int, FamilyLevelConfigVO> levels_;
    int64_t nextJoinMillis_ = 0;           // when the player may join a family again
    int currentPage_ = 0, pageCount_ = 0;  // of the last reply

    std::optional<MySelfFamilyVo> ownFamily_;
    std::vector<Json> finishedTasks_;
    bool justAdmitted_ = false;
    Json firstJoinRewards_ = Json::list();

    bool awaitsFirstInvitePage_ = false;
    std::set<std::string> beingInvited_;
    std::vector<ItemVO> inviteCost_;  // of the pending invitation
};
inline Model FamilyModel;

void clearFamilyCacheData();  // called when the player is no longer in a family
// Returns whether the player must wait before joining another family, and shows how long.
bool familyCD();

// Subtracts diamonds and gold from what the player holds.
void deductCost(const std::vector<ItemVO>& cost);
}  // namespace FM
