/*
 * Counts the ads watched today and looks up the item prices from the login reply. The count is
 * kept in memory and on the device, and is valid only together with its day.
 */
#include "src/player/State.h"

#include <algorithm>

#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
std::string dayKey() { return "watch_ad_times_day_" + PD::user.accid; }
std::string timesKey() { return "watch_ad_times_" + PD::user.accid; }

PD::ResetAtLogin resetState([] {
    PD::todayWatchAd = {};
    PD::bagGiftData.clear();
    PD::propPriceConfig.clear();
    PD::devour_resurrection_data = {};
});

PD::LoginPart parts[] = {
    {"watchAdTimes", [](const Json&) { PD::loadWatchAdTimes(); }},
    {"propPriceConfig", [](const Json& data) { PD::setPropPriceConfig(data["propPriceConfig"]); }},
};
}  // namespace

namespace PD {
void loadWatchAdTimes() {
    const int today = PD::gameTime().day, stored = int(Json(AM::getLocalData(dayKey(), "-1")).integer(-1));
    todayWatchAd = {today, stored == today ? int(Json(AM::getLocalData(timesKey(), "0")).integer()) : 0};
    // Only addWatchAdTime stores the day, so this runs at each login until the day's first ad.
    if (stored != today) AM::saveLocalData("pop_vip_" + user.accid, "0");
}

void addWatchAdTime() {
    const int today = PD::gameTime().day;
    // Midnight may have passed since the login: with {14, 3} in memory, an ad on day 15 gives {15,
    // 1}.
    todayWatchAd = {today, todayWatchAd.day == today ? todayWatchAd.times + 1 : 1};
    AM::saveLocalData(dayKey(), today);
    AM::saveLocalData(timesKey(), todayWatchAd.times);
}

void setPropPriceConfig(const Json& list) {
    // An absent list keeps the old prices; an empty one clears them.
    if (!list.isSet()) return;
    propPriceConfig.clear();
    for (const Json& row : list)
        propPriceConfig.push_back({row["id"].integer(), int(row["type"].integer()), row["val"].number()});
}

// Returns a copy, which outlives a change of the list.
std::optional<PropPrice> getPropPriceConfig(int64_t id) {
    auto found = std::ranges::find(propPriceConfig, id, &PropPrice::id);
    return found == propPriceConfig.end() ? std::nullopt : std::optional(*found);
}

void setDevourRevive(const Json& data) { devour_resurrection_data = data; }
}  // namespace PD
