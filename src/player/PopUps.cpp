/*
 * Decides which windows the hall still has to open, from the login reply and from flags that the
 * device keeps for each account. A login resets the values in memory, then fills the activity
 * table and the day's list. Changes to the day's list are saved at once, so a window shown before
 * a restart isn't due again on the same day.
 */
#include "src/player/PopUps.h"

#include <algorithm>

#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
PD::ResetAtLogin resetState([] {
    PD::popupConfig.clear();
    PD::autoPopPanels.clear();
    PD::isMoneyPoster = true;
});

PD::LoginPart parts[] = {
    {"popupConfig", [](const Json& data) { PD::setPopConfig(data["popupConfig"]); }},
    {"autoPopPanel", [](const Json&) { PD::loadAutoPopPanel(); }},
};

std::string dueKey(const std::string& name) { return "popupEnum_" + name + "_" + PD::user.accid; }
std::string dayKey() { return "pop_panel_" + PD::user.accid; }
std::string registryKey() { return "pop_panel_data_" + PD::user.accid; }

void save() {
    std::string list;  // an empty one, too, is written as a list
    for (const PD::AutoPop& one : PD::autoPopPanels)
        list += (list.empty() ? "" : ",") + Json{{"id", one.id}, {"alreadyShow", one.alreadyShow}}.dump();
    AM::saveLocalData(registryKey(), "[" + list + "]");
}
}  // namespace

namespace PD {
void setPopConfig(const Json& list) {
    popupConfig.clear();
    for (const Json& row : list) popupConfig.push_back({row["actId"].integer(), row["popupId"].integer()});
}

int64_t checkHavePopWithActive(int64_t actId) {
    auto found = std::ranges::find(popupConfig, actId, &PopConfig::actId);
    return found == popupConfig.end() ? -1 : found->popupId;
}

void recordNeedShowPop(const std::string& name, bool show) { AM::saveLocalData(dueKey(name), show ? "1" : "0"); }
bool needShowPop(const std::string& name) { return AM::getLocalData(dueKey(name), "0") == "1"; }

// Has to run before windows are added, since it clears the list; "special_gift_bag" comes after
// "autoPopPanel" in the login's order. If the stored day isn't today, an empty list replaces the
// saved one.
void loadAutoPopPanel() {
    const std::string day = std::to_string(gameTime().day);
    autoPopPanels.clear();
    if (AM::getLocalData(dayKey(), "0") != day) {
        AM::saveLocalData(dayKey(), day);
        return save();
    }
    for (const Json& row : Json::parse(AM::getLocalData(registryKey(), "[]")))
        autoPopPanels.push_back({row["id"].text(), row["alreadyShow"].flag()});
}

void addAutoPopPanel(const std::string& name) {
    if (std::ranges::find(autoPopPanels, name, &AutoPop::id) != autoPopPanels.end()) return;
    autoPopPanels.push_back({.id = name});
    save();
}

// Keeps the entry with its flag set. If it were erased, addAutoPopPanel wouldn't find the name and
// would make the window due again.
void removeAutoPopPanel(const std::string& name) {
    auto found = std::ranges::find(autoPopPanels, name, &AutoPop::id);
    // The exchange sets the flag and returns its old value, so only the first call saves.
    if (found == autoPopPanels.end() || std::exchange(found->alreadyShow, true)) return;
    save();
}

bool checkAutoPopPanel(const std::string& name) {
    auto found = std::ranges::find(autoPopPanels, name, &AutoPop::id);
    return found != autoPopPanels.end() && !found->alreadyShow;
}
}  // namespace PD
