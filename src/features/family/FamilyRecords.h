#pragma once
// Records about families, as the game server sends them. `decode` returns nothing for an invalid record, and lists
// leave it out.

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "src/features/family/Family.h"
#include "src/parts/bag/ItemVO.h"

// Returns the valid records of a list, in its order.
template <class Record>
std::vector<Record> decodeAll(const Json& list) {
    std::vector<Record> records;
    for (const Json& entry : list)
        if (auto record = Record::decode(entry)) records.push_back(std::move(*record));
    return records;
}

struct BuffAttrbuteVO {
    static std::optional<BuffAttrbuteVO> decode(const Json& record);
    int64_t id = 0;
    Json value;  // as sent
    std::string name() const;
    bool isPercent() const;  // whether the value is shown in percent
};

struct FamilyBuffVO {
    static std::optional<FamilyBuffVO> decode(const Json& record);
    int64_t seasonId = 0, expireTime = 0;  // expireTime: server time in milliseconds
    std::string describe, icon;
    std::vector<BuffAttrbuteVO> buffs;  // the last one of each attribute
};

struct FamilyInfoVO {
    static std::optional<FamilyInfoVO> decode(const Json& record);

    std::string familyIndex, familyName, leaderAccid, leaderNickname, notice;
    int rankId = 0, familyGrade = 0, memberNum = 0, maxMemberNum = 0;
    FM::StyleIds styles{};
    bool isAgree = false;  // new members need an approval
    int64_t activationWeekly = 0, totalExp = 0, currExp = 0, maxExp = 0;
    enum Status : int { none, applied, joined };
    int status = none;  // of the player's application
    bool dissolution = false;
    std::optional<FamilyBuffVO> seasonBuff, levelBuff;
    int deputyNum = 0, maxDeputyNum = 0, elderNum = 0, maxElderNum = 0;
    int dressUpRequired = 0;    // dress level needed to join
    int64_t seasonGroupId = 0;  // above 0: the family takes part in the event

    bool isFull() const { return memberNum >= maxMemberNum; }
    void updateFamilyStatus(int joinReplyStatus);
    // Rights by position. The lists don't contain the leader, who has all rights.
    bool getFamilyJoinPermission(int pos) const { return hasRight(mayApprove_, pos); }
    bool getFamilyDismissPermissionByTarget(int pos, int target) const {
        return pos >= 0 && pos < kPositions && hasRight(mayDismiss_[size_t(pos)], target);
    }

private:
    static constexpr int kPositions = 5;
    using ByPosition = std::array<bool, kPositions>;
    static bool hasRight(const ByPosition& rights, int pos) {
        return pos >= 0 && pos < kPositions && rights[size_t(pos)];
    }
    static ByPosition rightsOf(const Json& list);
    ByPosition mayApprove_{};
    std::array<ByPosition, kPositions> mayDismiss_{};
};

struct FamilyMemberVO {
    static std::optional<FamilyMemberVO> decode(const Json& record);
    std::string accid, nickname, portrait;
    int rankId = 0, dressLv = 1, position = 0;
    int64_t avatarFrame = 0, activationDaily = 0, activationWeekly = 0;
    bool isOnline = false;
    bool isPlayer() const;
    const char* positionName() const;
};

struct FamilyJoinVO {  // an application to the family
    static std::optional<FamilyJoinVO> decode(const Json& record);
    std::string accid, nickName, headPic;
    int dressUpLv = 0, endLessNum = 0, matchRank = 0, blackHoleRank = 0;
};

struct FamilyLevelConfigVO {  // limits and bonuses of a family level
    static std::optional<FamilyLevelConfigVO> decode(const Json& record);
    int level = 0, deputyNum = 0, elderNum = 0, allMember = 0;
    int64_t needExp = 0;
    std::vector<BuffAttrbuteVO> buffAdd;
};

struct FanilyActivationInfoVo {  // a reward box for the family's activity of the week
    static std::optional<FanilyActivationInfoVo> decode(const Json& record);
    int64_t target = 0;
    enum Status : int { closed, locked, open, claimed };
    int status = closed;  // locked: earned by others, without the player's help
    std::vector<ItemVO> items;
};

struct FamilyTaskVO {
    static std::optional<FamilyTaskVO> decode(const Json& record);
    int64_t taskId = 0, current = 0, target = 0;
    int taskType = 0, status = 0;
    int advancedRecvStatus = FM::Task_Advanced_Status::REWARD;
    std::string desc;
    Json linkType;
    std::vector<ItemVO> rewards, advertisementRewards;
};

// A reward for a rank in the family season.
struct FamilyRankRewardVO {
    static std::optional<FamilyRankRewardVO> decode(const Json& record);
    enum : int { normal = 1, season, leader };  // tag
    enum : int { item = 1, buff };              // type
    int tag = 0, type = 0;
    int64_t itemId = 0, itemNum = 0;
    std::string buffIcon, buffDesc;
};

// The player's own family.
struct MySelfFamilyVo {
    void decode(const Json& reply);

    FamilyInfoVO family;
    std::vector<FanilyActivationInfoVo> boxes;
    std::vector<ItemVO> renameCost;  // of the next change of the name
    int renameTimes = 0;
    std::vector<FamilyMemberVO> members;
    std::string firstAccessTips;

    const FamilyMemberVO* member(const std::string& accid) const;  // null if there is none
    const FamilyMemberVO* self() const;
    std::vector<FamilyMemberVO> others() const;
};
