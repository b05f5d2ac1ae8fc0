#pragma once
// The posters of events, which the hall opens by itself. They take turns, one each day, so that a player has few
// windows to close after a login.
//
// Players see no posters in their first week. Accounts of experienced players, as in tests, see none at all. For them,
// `account posters true` in a play script turns the posters on, and `account posters "bag"` makes every day that
// poster's day.
//
//     Poster poster("moon", Poster::moonPalace, [](Call& call) { return isRunning(call); });
//
//     {"dailyPopup", poster.shouldPopUp(call) ? 0 : 1}

#include "server/LocalServer.h"

class Poster {
public:
    // `name` gives the poster its place in the order (Posters.cpp). `lock`: the function that the player must have
    // unlocked, or 0.
    Poster(const char* name, int lock, bool (*due)(Call& call));
    Poster(const Poster&) = delete;
    bool isDueToday(Call& call) const;   // whether it is this poster's day
    bool shouldPopUp(Call& call) const;  // the same, but true only once a day
    enum Function { firstRecharge = 5, moonPalace = 13, activityCentre = 17, divination = 19 };

private:
    friend struct PosterQueue;
    const char* name_;
    int place_, lock_;
    bool (*due_)(Call& call);
};
