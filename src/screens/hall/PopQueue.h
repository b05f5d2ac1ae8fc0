#pragma once
// The windows that the hall opens by itself: unlock guides, daily posters, rewards, reminders. They wait here in the
// order of their kinds until no other window is open. `AM::showNextPop` opens the next one at once, and most of them
// call it when they close. What the server pushes is another queue: PopupService.

#include <vector>

#include "engine/io/Json.h"

class HallPanel;

struct Pop {
    enum Kind : int {
        RealName = 1,
        WujinOpen,  // a mode has been unlocked: its guide
        ZuiduiOpen,
        SurviveOpen,
        FoodOpen,
        Permission,
        TotalLenAward,
        Sign,
        FirstRechange,
        Day7Happy,
        PigNotice,
        MoonNotice,
        NishangTurntable,
        NewYear,
        NishangLCLX,
        LimitedSkinLottery,
        LuckyXunbao,
        LuckHouse,
        SaijiReward,
        RankAwardY,
        RankAwardZ,
        RankAwardR,
        RankAwardSC,
        VipTimeEnd,
        VipMain,
        ExclusiveOffer,
        OneRechange,
        ActivityNotice,
        MoneyPoster,
        DevourSaijiReward,
    };
    int kind;
    Json data;
};

class PopQueue {
public:
    explicit PopQueue(HallPanel& hall) : hall_(hall) {}
    // One of a kind; the latest holds. Most are kept from new players in their first days.
    void addPopQueueLayer(int kind, Json data = {});
    void removePopQueueLayer(int kind);
    void checkMoneyPoster();
    void showNext();  // unless a window is open
    void showNextIfReady() {
        if (isReady_) showNext();
    }
    bool empty() const { return pops_.empty(); }
    const std::vector<Pop>& pending() const { return pops_; }

    bool canDoPopLogic = true;   // false: the new player's guide goes first
    bool awaitsRouting = false;  // the player may be on the way into the next match

private:
    HallPanel& hall_;
    bool isReady_ = false;  // the hall knows what is due
    std::vector<Pop> pops_;
};
