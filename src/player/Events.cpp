/*
 * Stores small settings as texts on the device and builds the keys and day stamps that go with
 * them. Both forms of the day come from PD::gameTime() but can't be exchanged: isSameDay()
 * compares unpadded numbers joined by underscores, isToday() the padded parts of a JSON object.
 */
#include "src/player/Events.h"

#include "engine/io/Storage.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"

namespace AM {
void saveLocalData(const std::string& key, const Json& value) {
    if (key.empty() || !value.exists() || value.isNull()) return;
    // Texts and numbers are stored bare, so a text gets no JSON quotes; other values are stored as
    // JSON.
    Storage::setText(key, value.isText() || value.isNumber() ? value.text() : value.dump());
}

std::string getLocalData(const std::string& key, const Json& defaultValue) {
    return Storage::text(key, defaultValue.text());
}

// Name "shop", player "12" and server 3 give "shop12_3".
std::string serverKey(const std::string& name) { return name + PD::lastKnownPlayer() + "_" + std::to_string(serverId); }

// Stores nothing: the caller has to save the second value for its next comparison.
std::pair<bool, std::string> isSameDay(const std::string& stamp) {
    const LocalTime now = PD::gameTime();
    std::string today = std::to_string(now.year) + "_" + std::to_string(now.month) + "_" + std::to_string(now.day);
    return {stamp == today, today};
}

std::string today() {
    const LocalTime now = PD::gameTime();
    auto two = [](int number) { return (number < 10 ? "0" : "") + std::to_string(number); };
    return Json{{"year", std::to_string(now.year)}, {"month", two(now.month)}, {"day", two(now.day)}}.dump();
}

bool isToday(const std::string& date) {
    const Json asked = Json::parse(date), now = Json::parse(today());
    for (const char* part : {"year", "month", "day"}) {
        if (asked[part].text() != now[part].text()) return false;
    }
    return true;
}
}  // namespace AM
