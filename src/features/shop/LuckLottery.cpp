/*
 * Turns the server's JSON for the lucky draw into typed data. The poster's configuration comes
 * with the login, while the round and its pools arrive through setLuckLotteryData. Both are
 * emptied at login, before new data can mix with that of another player.
 */
#include "src/features/shop/LuckLottery.h"

#include "src/player/clock/GameDay.h"
#include "src/player/Given.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
constexpr int kFirstPictures = 1, kNoCount = -1;

PD::ResetAtLogin resetState([] {
    PD::luckLotteryConfig = {};
    PD::luckLotteryData = {};
});

PD::LoginPart part("luckLottery", [](const Json& data) { PD::setLuckLotteryConfig(data["luckLottery"]); });

// A row without `surplus` gets -1, so its grand prize is never certain, and one without `tag` uses
// picture set 1.
LuckLotteryPool poolOf(const Json& row) {
    return {.id = row["id"].integer(),
            .surplus = int(row["surplus"].integer(kNoCount)),
            .tag = int(row["tag"].integer(kFirstPictures)),
            .centerProps = PD::given::itemIds(row["center_prop"]),
            .cost = row["cost"].number(),
            .costTen = row["costTen"].number(),
            .getAll = row["getAll"].flag(),
            .slots = row["slots"],
            .reward = row["reward"],
            .rewardReplace = row["rewardReplace"]};
}
}  // namespace

namespace PD {
void setLuckLotteryConfig(const Json& config) {
    if (!config.isSet()) return;
    luckLotteryConfig.status = int(config["status"].integer());
    luckLotteryConfig.popupStatus = int(config["popupStatus"].integer());
    // The status fields are already updated here, but the earlier poster stays as it is.
    if (luckLotteryConfig.popupStatus != 1) return;
    const Json& info = config["info"];
    luckLotteryConfig.popupData = {.text = info["text"].text(),
                                   .title = info["title"].text(),
                                   .id = info["id"].integer(),
                                   .props = given::itemIds(info["prop"]),
                                   .centerProps = given::itemIds(info["center_prop"])};
}

void setLuckLotteryData(const Json& data) {
    // Assigns a whole new value, which also empties `list`; otherwise a reload would append its
    // pools to the old ones.
    luckLotteryData = {
        .round = data["round"], .endTime = deadlineIn(data["surplusTime"].integer()), .name = data["name"].text()};
    for (const Json& row : data["list"]) luckLotteryData.list.push_back(poolOf(row));
}
}  // namespace PD
