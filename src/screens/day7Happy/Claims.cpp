/*
 * Turns the server's reward data for a task or a box into rows for display, then shows them.
 * creditTask and creditBox both start from creditReward, which stores the goods and dress changes,
 * and afterwards they adjust just the rows. The caller hands the resulting Reward to show(), which
 * runs the postponed dress display once the player confirms.
 */
#include "src/screens/day7Happy/Claims.h"

#include <algorithm>

#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/hall/HallPanel.h"

namespace {
constexpr int kBlindBoxTheme = 1006;

Day7::Reward creditReward(const Json& data) {
    return {
        .rows = AM::setAwardData(data, true),
        .hasTickets = std::ranges::any_of(data["prop"], [](const Json& prop) { return prop["id"] == TM::ID_TICKET; }),
        .showDressValue = UpDressMg::storeAndShowLater(data["dressInfo"])};
}

bool isKind(const Json& grant, int kind) {
    const Item* item = GD::items[grant["id"].integer()];
    return item && item->itemTpye == kind;
}
}  // namespace

namespace Day7 {
Reward creditTask(const Json& data) {
    Reward reward = creditReward(data);
    // The first element of a row is its kind. Rows of other kinds are dropped from the display
    // after the data has been processed.
    std::erase_if(reward.rows, [](const RewardRow& row) {
        const int64_t kind = row[0].integer();
        return kind != TM::HEART_DIAMOND && kind != TM::HEART_COIN && kind != TM::PROP_TYPE && kind != TM::DEBRIS_TYPE;
    });
    return reward;
}

Reward creditBox(const Json& data) {
    Reward reward = creditReward(data);
    // Keeps the first two rows and rebuilds the others from the data below.
    reward.rows.resize(2);  // gold and diamonds
    for (const Json& prop : data["prop"]) reward.rows.push_back(Json::list({TM::PROP_TYPE, prop["id"], prop["num"]}));
    for (const Json& grant : data["lotterySkin"]) {
        if (isKind(grant, BD::SKIN_FIGHT)) {
            // A positive `changeId` means the skin was exchanged for pieces: with a `changeNum` of
            // 20 the row shows 20 pieces. Otherwise the skin itself is shown.
            const bool owned = grant["changeId"].integer() > 0;
            reward.rows.push_back(owned ? Json::list({TM::DEBRIS_TYPE, grant["changeId"], grant["changeNum"]})
                                        : Json::list({TM::SKIN_TYPE, grant["id"], 0}));
        } else if (isKind(grant, BD::SKIN_FIGHT_DEBRIS)) {
            reward.rows.push_back(Json::list({TM::DEBRIS_TYPE, grant["id"], grant["num"], grant["ownSkin"],
                                              grant["afterNum"], grant["comDebrisNeed"]}));
        }
    }
    AM::reqSkintipsInfo();
    return reward;
}

void show(const Reward& reward, std::function<bool()> canOpenBlindBoxes) {
    // The callback outlives this call, so it owns copies of both arguments.
    auto onConfirmed = [reward, canOpenBlindBoxes = std::move(canOpenBlindBoxes)] {
        reward.showDressValue();
        // Evaluated at confirmation, when the hall may have closed. An empty canOpenBlindBoxes
        // counts as consent.
        if (reward.hasTickets && HallPanel::current() && (!canOpenBlindBoxes || canOpenBlindBoxes()))
            Panels::open("ManghePanel", {{"themeID", kBlindBoxTheme}});
    };
    RewardMg::showReward(reward.rows, {.frame = RewardMg::grid, .callback = onConfirmed});
}
}  // namespace Day7
