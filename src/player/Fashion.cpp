/*
 * Stores the dress level, the dress value and the levels at which the icon changes, and turns a
 * level into an icon number. That number is lowered until its picture is loaded, so a level beyond
 * the loaded pictures still gets an icon.
 */
#include "src/player/Fashion.h"

#include <algorithm>

#include "engine/draw/Pictures.h"
#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/player/Given.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int kMaxNumber = 99;  // limits the search, since the level may come from another player

// Without a list the result is nullopt, and setFashionData() keeps the stored levels.
std::optional<std::vector<int>> levels(const Json& list) {
    if (!list.isSet()) return {};
    std::vector<int> result;
    for (const Json& row : list) result.push_back(int(row.integer()));
    return result;
}

PD::LoginPart part("dress_lv", [](const Json& data) {
    PD::setFashionData(PD::given::integer(data["dress_lv"]), PD::given::number(data["dress_val"]),
                       levels(data["newIconLv"]));
    Events::dispatch(TM::UPDATE_FASHION_LEVEL);
});
}  // namespace

namespace PD {
void setFashionData(std::optional<int> dressLv, std::optional<double> dressVal,
                    std::optional<std::vector<int>> newIconLv) {
    if (dressLv) user.dressLv = *dressLv;
    if (dressVal) user.dressVal = *dressVal;
    if (newIconLv) user.newIconLv = *newIconLv;
}

int getFashionIcon(std::optional<int> lv) {
    if (!lv) return 1;
    const auto& steps = user.newIconLv;  // ascending; each of these levels begins a new icon
    // upper_bound() counts the steps up to and including `lv`: with steps 5 and 10, level 4 gives
    // icon 1, level 5 gives 2 and level 10 gives 3.
    const int icon = 1 + int(std::ranges::upper_bound(steps, *lv) - steps.begin());
    return highestPicture("fashionIcon", icon);
}

// If 5 is asked for and only 1 to 3 are loaded, the result is 3. Number 1 is returned untested,
// and 0 or less becomes 1.
int highestPicture(const std::string& stem, int number) {
    number = std::min(number, kMaxNumber);
    while (number > 1 && !Pictures::isFrameLoaded(stem + std::to_string(number) + ".png")) --number;
    return std::max(1, number);
}
}  // namespace PD
