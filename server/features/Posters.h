#pragma once
// The posters of events, which the hall opens by itself. They take turns, one each day, so that a player has few
// windows to close after a login.
//
// Players see no posters in their first week. Accounts of experienced players, as in tests, see none at all. For them,
// `account posters true` in a play script turns the posters on, and `account posters "bag"` makes every day that
// poster's day.
//
//     Poster poster("moon", FunctionId::moonPalace, [](Call& call) { return isRunning(call); });
//
//     {"dailyPopup", poster.shouldPopUp(call) ? 0 : 1}

#include "server/features/Locks.h"

class Poster {
public:
    // `name` gives the poster its place in the order (Posters.cpp). `function`: the one that the player must have
    // unlocked (`FunctionId`), or 0.
    Poster(const char* name, int function, bool (*due)(Call& call));
    Poster(const Poster&) = delete;
    static bool areShownTo(const Json& account);
    bool isDueToday(Call& call) const;   // whether it is this poster's day
    bool shouldPopUp(Call& call) const;  // the same, but true only once a day

private:
    friend struct PosterQueue;
    const char* name_;
    int place_, function_;
    bool (*due_)(Call& call);
};
