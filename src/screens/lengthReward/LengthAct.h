#pragma once
// The length event: waves of rewards, one wave for each day of login, each reward to be had from a length on.
// This is what its screens read of it.

#include <functional>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/windows/BaseGame.h"

struct LengthReward {
    enum Status { unmet, claimable, claimed };
    Json id;
    int wave = 0;  // from 1
    int64_t propId = 0;
    double num = 0, length = 0, dressNum = 0;
    int status = unmet;
    int adNeed = 0, adNum = 0;  // adverts: to be watched before the claim, watched so far

    std::string title() const;                                          // "复活卡*2"
    void show(Node* icon, Node* skin, double size, bool moving) const;  // one of the two, whatever it is
};

// An event record, as the server tells it: {status, loginDays, rewards: [{day, list}]}.
namespace LengthAct {
std::vector<LengthReward> rewards(const Json& act);       // of all waves, in their order
void storeReward(Json& act, const LengthReward& reward);  // its status and its adverts

// The window that claims one of them. `changed` hears of each advert that was counted, and of the claim once the player
// has seen what it brought.
Ref<BaseGame> claimPanel(const LengthReward& reward, std::function<void(const LengthReward&)> changed);
}  // namespace LengthAct
