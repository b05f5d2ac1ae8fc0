#pragma once
// Stores the windows that the hall still has to open by itself. The server's own queue of windows is in PopupService.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
// The window that belongs to an activity.
struct PopConfig {
    int64_t actId = 0, popupId = 0;
};
inline std::vector<PopConfig> popupConfig;
void setPopConfig(const Json& list);
int64_t checkHavePopWithActive(int64_t actId);  // -1: none

// Windows that stay due until they have been shown: "Day7Happy", "LimitedSkinLottery". Stored for each account.
void recordNeedShowPop(const std::string& name, bool show);
bool needShowPop(const std::string& name);

// Windows that are shown once on the day of the login: "special_gift_bag". Stored for each account.
struct AutoPop {
    std::string id;
    bool alreadyShow = false;
};
inline std::vector<AutoPop> autoPopPanels;
void loadAutoPopPanel();
void addAutoPopPanel(const std::string& name);
void removeAutoPopPanel(const std::string& name);  // marks it as shown
bool checkAutoPopPanel(const std::string& name);   // whether it is still due

inline bool isMoneyPoster = true;  // whether the poster for the cash activities may open
}  // namespace PD
