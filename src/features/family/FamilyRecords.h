#pragma once
// What the game server tells about families: one struct a record, filled at the border. `decode` gives none for a record
// that makes no sense; lists leave those out.

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "src/features/family/Family.h"
#include "src/parts/bag/ItemVO.h"

// The records of a list that decode, in its order.
template <class Record>
std::vector<Record> decodeAll(const Json& list) {
    std::vector<Record> records;
    for (const Json& one : list)
        if (auto record = Record::decode(one)) records.push_back(std::move(*record));
    return records;
}

struct BuffAttrbuteVO {
    static std::optional<BuffAttrbuteVO> decode(const Json& record);
    int64_t id = 0;
    Json value;  // as sent
    std::string name() const;
    bool percent() const;  // how the value is shown
};

struct FamilyBuffVO {
    static std::optional<FamilyBuffVO> decode(const Json& record);
    int64_t seasonId = 0, expireTime = 0;  // in milliseconds
    std::string describe, icon;
    std::vector<BuffAttrbuteVO> buffs;  // one an attribute: the last that came
};

struct FamilyInfoVO {
    static std::optional<FamilyInfoVO> decode(const Json& record);

    std::string familyIndex, familyName, leaderAccid, leaderNickname, notice;
    int rankId = 0, familyGrade = 0, memberNum = 0, maxMemberNum = 0;
    FM::StyleIds styles{};
    bool isAgree = false;  // who wants to join waits for approval
    int64_t activationWeekly = 0, totalExp = 0, currExp = 0, maxExp = 0;
    enum Status : int { none, applied, joined };
    int status = none;  // of the player's application
    bool dissolution = false;
    std::optional<FamilyBuffVO> seasonBuff, levelBuff;
    int deputyNum = 0, maxDeputyNum = 0, elderNum = 0, maxElderNum = 0;
    int dressUpRequired = 0;    // the dress level that a player needs to join
    int64_t seasonGroupId = 0;  // above 0: it takes part in the event

    bool full() const { return memberNum >= maxMemberNum; }
    void updateFamilyStatus(int joinReplyStatus);
    // By position; the leader's rights are in no list.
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
    bool own() const;
    const char* positionName() const;
};

struct FamilyJoinVO {  // a request to join
    static std::optional<FamilyJoinVO> decode(const Json& record);
    std::string accid, nickName, headPic;
    int dressUpLv = 0, endLessNum = 0, matchRank = 0, blackHoleRank = 0;
};

struct FamilyLevelConfigVO {  // what a level brings
    static std::optional<FamilyLevelConfigVO> decode(const Json& record);
    int level = 0, deputyNum = 0, elderNum = 0, allMember = 0;
    int64_t needExp = 0;
    std::vector<BuffAttrbuteVO> buffAdd;
};

struct FanilyActivationInfoVo {  // a box for the week's activity
    static std::optional<FanilyActivationInfoVo> decode(const Json& record);
    int64_t target = 0;
    enum Status : int { closed, locked, open, claimed };
    int status = closed;  // locked: the player has done nothing for it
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

// What a place on the season's board brings.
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
    std::vector<ItemVO> renameCost;  // of the next renaming
    int renameTimes = 0;
    std::vector<FamilyMemberVO> members;
    std::string firstAccessTips;

    const FamilyMemberVO* member(const std::string& accid) const;  // null when there is none
    const FamilyMemberVO* self() const;
    std::vector<FamilyMemberVO> others() const;
};
