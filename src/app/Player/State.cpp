/*
 * Counts watched ads by account and day, in memory and in local storage. Loading restores the
 * count, and adding raises and saves it.
 */
#include "src/app/Player/State.h"

#include "engine/base/Clock.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/AM/Events.h"

namespace {
std::string dayKey() { return "watch_ad_times_day_" + PD::user.accid; }
std::string timesKey() { return "watch_ad_times_" + PD::user.accid; }

PD::Topic topic([] {
    PD::todayWatchAd = {};
    PD::actCoinPicture.clear();
    PD::actCoinName.clear();
    PD::bagGiftData.clear();
});
}  // namespace

namespace PD {
void loadWatchAdTimes() {
    const int today = Clock::local().day, stored = int(Json(AM::getLocalData(dayKey(), "-1")).integer(-1));
    // A count saved on another day is dropped: stored day 4 and today 5 give {5, 0}.
    todayWatchAd = {today, stored == today ? int(Json(AM::getLocalData(timesKey(), "0")).integer()) : 0};
    if (stored != today) AM::saveLocalData("pop_vip_" + user.accid, "0");
}

void addWatchAdTime() {
    const int today = Clock::local().day;
    // If the day changes while the game runs, the count begins again at 1.
    todayWatchAd = {today, todayWatchAd.day == today ? todayWatchAd.times + 1 : 1};
    AM::saveLocalData(dayKey(), today);
    AM::saveLocalData(timesKey(), todayWatchAd.times);
}
}  // namespace PD
