#pragma once
// Posters of events, which the hall opens by itself. They take turns, one a day, so that a player has few windows to close
// after a login. Nobody meets one in the first week, and who has been here for a while, as in tests, only when
// `account posters true` says so; `account posters "bag"` keeps to one.
//
//     Poster poster("moon", Poster::moonPalace, [](Call& call) { return runs(call); });
//
//     {"dailyPopup", poster.once(call) ? 0 : 1}

#include "server/LocalServer.h"

class Poster {
public:
    // Which comes before which stands in Posters.cpp, by their names. `lock`: the function that must be open, 0 for none.
    Poster(const char* name, int lock, bool (*due)(Call& call));
    Poster(const Poster&) = delete;
    bool isDueToday(Call& call) const;   // it is this one's day
    bool shouldPopUp(Call& call) const;  // the same, when it is first asked today
    enum Function { firstRecharge = 5, moonPalace = 13, activityCentre = 17, divination = 19 };

private:
    friend struct FairQueue;
    const char* name_;
    int place_, lock_;
    bool (*due_)(Call& call);
};
