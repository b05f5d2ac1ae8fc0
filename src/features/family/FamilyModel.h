#pragma once
// FM::FamilyModel: what the game knows of families. The services write it and tell the screens, which read it afresh each
// time: every connection of the game server begins a new one.

#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "src/features/family/FamilyEvent.h"
#include "src/features/family/FamilyRecords.h"

// Somebody who can be invited.
struct FamilyGuest {
    explicit FamilyGuest(const Json& record);
    std::string accid, nickname, figureUrl;
    int64_t pic = 0;  // the head frame
    int dressUpLv = 1;
    bool invited = false, offline = false;
};

namespace FM {
struct FastApply {  // one application to many families
    explicit FastApply(const Json& record);
    enum : int { nobody = 2 };  // no family to apply to
    int fastApplyStatus = nobody;
    int64_t nextAvailableTs = 0;  // in milliseconds
    std::string fastJoinText;
    std::vector<ItemVO> firstTimeRewards;
};

struct Founding {
    std::string name;
    StyleIds styles{};
};

class Model {
public:
    // --- Families to choose from
    static constexpr int kPageSize = 20;
    void decodeFamilyListResp(const Json& reply);
    void decodeCheckFamily(const Json& families);  // what a search has found takes the place of the list
    static const std::vector<FamilyInfoVO>& getCheckFamilyDic() { return families_; }
    void updateFamilyStatus(const std::string& familyIndex, int joinReplyStatus);
    std::optional<int> nextPage() const;
    int64_t getNextJoinFamilyCD() const { return nextJoin_; }
    void onFastJoin(const Json& reply);
    std::optional<FastApply> fastApply;

    // --- Founding one
    static inline Founding founding;  // as chosen in the first step
    static int64_t createCost();      // in diamonds

    // --- The player's own
    void decodeMyFamily(const Json& reply);
    MySelfFamilyVo* getMyFamilyVo() { return own_ ? &*own_ : nullptr; }  // null: none, or not told yet
    void clearMyFamilyVo();
    int getMyFamilyPos() const;
    static const FamilyLevelConfigVO* getFamilyLevelConfig(int level);
    static void decodeFamilyLevelConfig(const Json& record);
    std::vector<FamilyTaskVO> tasks;  // of the tab last asked for

    // --- Its event
    FamilyZdyActivityInfoVO zdyActivityInfo;
    FamilyZdyMilestoneInfoVO zdyMilestoneInfo;
    void onTaskFinished(const Json& task);
    void showTaskFinished();  // in the hall, one after the other

    void reset();  // with each connection

    // --- The player was let in
    void setNeedShowApplyAgreePopup(const Json& firstJoinRewards);
    void showApplySuccess();
    const Json& getFirstJoinRewards() const { return firstJoinRewards_; }
    static bool hasFirstJoinRewards();  // the guide through the family has still to be finished

    // --- Invitations
    void resetInviteData();
    void requestInviteList(const std::string& batchNo = {});
    void requestInvite(const std::string& accid);
    void inviteAll();
    void onGetFriendData(const Json& body);
    void onFamilyInviteSuccess(const Json& body);
    std::vector<FamilyGuest> friendList;
    std::optional<std::string> batchNo_next;
    int64_t familyInviteAllTs = 0;  // in seconds
    std::vector<ItemVO> familyInviteAllCosts;

private:
    static inline std::vector<FamilyInfoVO> families_;
    static inline std::map<int, FamilyLevelConfigVO> levels_;
    int64_t nextJoin_ = 0;      // when the player may join one again, in milliseconds
    int page_ = 0, pages_ = 0;  // of the list's last reply

    std::optional<MySelfFamilyVo> own_;
    std::vector<Json> finished_;
    bool justAdmitted_ = false;
    Json firstJoinRewards_ = Json::list();

    bool firstInvitePage_ = false;
    std::set<std::string> beingInvited_;
    std::vector<ItemVO> inviteCost_;  // of the invitation that is on its way
};
inline Model FamilyModel;

void clearFamilyCacheData();  // the player is in no family any more
bool familyCD();              // who has left a family waits before joining one, and is told how long

// Takes diamonds and gold off what the player holds; the server tells of all else.
void deductCost(const std::vector<ItemVO>& cost);
}  // namespace FM
