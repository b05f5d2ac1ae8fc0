#pragma once
// 总动员, the families' event, as the game server describes it: phases, tasks, scores and milestones.

#include <optional>
#include <string>
#include <vector>

#include "src/features/family/FamilyRecords.h"

// A price in diamonds. Empty if no more can be bought.
using DiamondPrice = std::optional<int64_t>;

struct FamilyZdyTaskVO {
    static std::optional<FamilyZdyTaskVO> decode(const Json& record);
    Json uniqueId;
    int64_t taskId = 0, score = 0, current = 0, target = 0;
    int type = 0, status = 0, taskQuality = 0, clothingGrade = 0;
    int64_t scoreRatio = 0;               // 10000 is 100 %
    int64_t taskTime = 0, refreshCd = 0;  // seconds to finish the task, and until a new one replaces it
    int64_t refreshCdTime = 0;            // server time in milliseconds when the new task comes
    std::string taskIcon, desc;
    Json linkAddress;
    struct Acceptor {
        std::string accid, portrait;
        int64_t avatarFrame = 0, acceptTime = 0;
    };
    std::optional<Acceptor> acceptor;

    bool isExclusive() const { return type == FM::Zdy_Task_Type::EXCLUSIVE; }
    bool isAcceptedByPlayer() const;  // whether the player has accepted it
    bool isRefreshing() const;
    std::string getScoreRatioStr() const;  // such as "150%"; "" up to 100 %
    double percent() const;
};

struct FamilyZdyInfo {  // the event's scores, counters and prices; `Jf` means points
    explicit FamilyZdyInfo(const Json& reply);
    int rank = 1;  // the family's tier
    int64_t familyJf = 0, familyJfRank = 0, myJf = 0, personalJfRank = 0;
    int64_t acceptTimes = 0, acceptTotalTimes = 0;
    DiamondPrice acceptCost;
    struct Refreshes {
        int64_t used = 0, total = 0;
        DiamondPrice cost;
        int64_t left() const { return total - used; }
    };
    Refreshes common, personal;
    const Refreshes& refreshesOf(const FamilyZdyTaskVO& task) const { return task.isExclusive() ? personal : common; }
    bool pubRefreshEnabled = false;
    struct Gear {  // a tier of the families
        int rank = 0;
        std::string rankName;
        int64_t riseCondition = 0;
        bool isOpen = false;
        std::vector<BuffAttrbuteVO> totem;
    };
    std::vector<Gear> gears;
    struct RecTask {  // the task that the player has accepted
        std::string taskIcon;
        int64_t current = 0, target = 0;
    };
    std::optional<RecTask> recTask;
};

class FamilyZdyActivityInfoVO {
public:
    bool decodeBase(const Json& reply);  // returns whether there are phases in the reply
    void decode(const Json& reply);
    void resetZdyData() { data.reset(); }

    bool hasQualification = false;
    std::string denyMessage;
    int getActiveTotemNum() const { return activeTotems_; }
    const std::string& getFamilyIndex() const { return familyIndex_; }  // "": none

    // Server time in seconds; 0: unknown.
    int64_t showTime = 0, startTime = 0, endTime = 0, closeTime = 0, nextTime = 0;
    bool isOver() const;           // true before the start, too
    bool showEnter() const;        // the entrances are open
    bool showEnter_guide() const;  // the event is running

    std::optional<FamilyZdyInfo> data;
    std::vector<FamilyZdyTaskVO> tasks;
    const FamilyZdyTaskVO* getTaskByIndex(const Json& uniqueId) const;
    bool alreadyRecv() const;  // the player has accepted a task
    void updateTask(const Json& task);
    void updateTaskProgress(const Json& task);
    void replaceTask(const Json& oldUniqueId, const Json& task);
    void updateAcceptTimes(const Json& reply);

private:
    FamilyZdyTaskVO* find(const Json& uniqueId);
    int activeTotems_ = 0;
    std::string familyIndex_;
};

struct FamilyZdyMilestoneVO {
    static std::optional<FamilyZdyMilestoneVO> decode(const Json& record);
    int64_t level = 0, familyScore = 0, personalScore = 0;
    int familyStatus = 0, personalStatus = 0;
    std::vector<ItemVO> familyRewards, personalRewards;
};

struct FamilyZdyMilestoneInfoVO {
    void decode(const Json& reply);
    std::vector<FamilyZdyMilestoneVO> milestones;
    int64_t familyScore = 0, personalScore = 0, myLevel = 0;
    std::optional<int64_t> nextNeedScore;  // 0: all are reached; empty: not loaded
    bool hasReward = false;
};
