#pragma once
// PD: which windows the hall still has to open by itself. What the server pushes is another queue: PopupService.

#include <cstdint>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace PD {
// Which pop-up an activity has.
struct PopConfig {
    int64_t actId = 0, popupId = 0;
};
inline std::vector<PopConfig> popupConfig;
void setPopConfig(const Json& list);
int64_t checkHavePopWithActive(int64_t actId);  // -1: none

// Named ones that are still due, whatever the day: "Day7Happy", "LimitedSkinLottery". Kept for each account.
void recordNeedShowPop(const std::string& name, bool show);
bool needShowPop(const std::string& name);

// Those of the day of the login, each shown once: "special_gift_bag". Kept for each account.
struct AutoPop {
    std::string id;
    bool alreadyShow = false;
};
inline std::vector<AutoPop> autoPopPanels;
void loadAutoPopPanel();
void addAutoPopPanel(const std::string& name);
void removeAutoPopPanel(const std::string& name);  // it was shown, or has nothing to show
bool checkAutoPopPanel(const std::string& name);   // it is due

inline bool isMoneyPoster = true;  // the cash activities' poster may open
}  // namespace PD
