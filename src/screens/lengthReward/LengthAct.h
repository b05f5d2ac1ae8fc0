#pragma once
// The length event. It has a wave of rewards for each day on which the player logs in. Each reward needs a certain
// total length.

#include <functional>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/windows/BaseGame.h"

struct LengthReward {
    enum Status { unmet, claimable, claimed };
    Json id;
    int wave = 0;  // from 1
    int64_t propId = 0;
    // `length` is the total that the reward needs, `dressNum` its dress value.
    double num = 0, length = 0, dressNum = 0;
    int status = unmet;
    int adNeed = 0, adNum = 0;  // ads that the player must watch before the claim, and has watched

    std::string title() const;  // "复活卡*2"
    // shows it in one of the two nodes, and hides the other
    void show(CheckedPtr<Node> icon, CheckedPtr<Node> skin, double size, bool moving) const;
};

// `act` is the event's record from the server: {status, loginDays, rewards: [{day, list}]}.
namespace LengthAct {
std::vector<LengthReward> rewards(const Json& act);       // of all waves, in their order
void storeReward(Json& act, const LengthReward& reward);  // only its status and its watched ads

// Returns the window that claims a reward. It calls `onChanged` after each counted ad, and when the player has claimed
// the reward and closed its popup.
Ref<BaseGame> claimPanel(const LengthReward& reward, std::function<void(const LengthReward&)> onChanged);
}  // namespace LengthAct
