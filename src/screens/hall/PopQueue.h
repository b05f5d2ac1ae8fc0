#pragma once
// The windows that the hall opens by itself: guides of unlocked modes, daily posters, rewards, reminders. They wait
// here in the order of `Pop::Kind` until no other window is open. `AM::showNextPop` asks for the next one. Most of
// these windows call it when they close. The server has its own queue: PopupService.

#include <vector>

#include "engine/io/Json.h"

class HallPanel;

struct Pop {
    enum Kind : int {
        RealName = 1,
        WujinOpen,  // unlocks a mode and opens its guide, like the next three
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
        SaijiReward,  // the end of a season of ranked teams
        RankAwardY,   // monthly reward of the endless ranking
        RankAwardZ,   // weekly reward of the endless ranking
        RankAwardR,   // daily reward of the endless ranking
        RankAwardSC,  // reward of the carnival's ranking
        VipTimeEnd,
        VipMain,
        ExclusiveOffer,
        OneRechange,
        ActivityNotice,
        MoneyPoster,        // poster for the cash activities
        DevourSaijiReward,  // the end of a black-hole season
    };
    int kind;
    Json data;
};

class PopQueue {
public:
    explicit PopQueue(HallPanel& hall) : hall_(hall) {}
    // Replaces an entry of the same kind. Ignores most kinds in a new player's first session.
    void addPopQueueLayer(int kind, Json data = {});
    void removePopQueueLayer(int kind);
    void checkMoneyPoster();
    void showNext();  // does nothing while a window is open
    void showNextIfReady() {
        if (isReady_) showNext();
    }
    bool empty() const { return pops_.empty(); }
    const std::vector<Pop>& pending() const { return pops_; }

    bool canDoPopLogic = true;   // false while the new player's guide is open
    bool awaitsRouting = false;  // whether the player may still be sent on to a match

private:
    HallPanel& hall_;
    bool isReady_ = false;  // whether `showNext` has been called in this hall
    std::vector<Pop> pops_;
};
