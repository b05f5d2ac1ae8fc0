/*
 * Copies the season pass record of a login into the one shared configuration. The login part only
 * picks the record out and hands it to the setter, which does the merging. The topic empties the
 * configuration together with the lists and nodes kept beside it.
 */
#include "src/app/Player/SeasonPass.h"

#include "src/app/Player/Login.h"
#include "src/app/Player/User.h"

namespace {
PD::Topic topic([] {
    PD::passCheckConfig = {};
    PD::passLvrewardList = PD::passTaskList = {};
    PD::unlockLvNode.clear();
    PD::unlockWzLvNode.clear();
});

PD::LoginPart part("passCheckConfig", [](const Json& data) { PD::setPassCheckConfig(data["passCheckConfig"]); });
}  // namespace

void PD::setPassCheckConfig(const Json& data) {
    PassCheckConfig& pass = passCheckConfig;
    if (!data.given()) return;
    pass.onoff = data["switch"].flag();
    // A pass that is switched off keeps its other fields from before, so readers have to look at
    // `onoff` first.
    if (!pass.onoff) return;
    // What the record lacks falls back to the value already held: with `level` 7 stored and no
    // `level` sent, it stays 7.
    auto number = [&](const char* name, int otherwise) { return int(data[name].integer(otherwise)); };
    pass.oneClickFinish = number("oneClickFinish", pass.oneClickFinish);
    pass.upgradeLevel = number("upgradeLevel", pass.upgradeLevel);
    pass.kExperienceAdd = number("kExperienceAdd", pass.kExperienceAdd);
    pass.level = number("level", pass.level);
    pass.integral = data["integral"].number(pass.integral);
    pass.upgradeCost = data["upgradeCost"].number(pass.upgradeCost);
    pass.maxLv = number("maxLv", pass.maxLv);
    // Read without the old value as fallback, unlike the numbers, so a partial record does not
    // preserve it.
    pass.isBuy = data["isBuy"].flag();
    pass.suitRewardText = data["suitRewardText"].text();
    pass.suitRewardProp = data["suitRewardProp"];
    pass.rareRewardText = data["rareRewardText"].text();
    pass.rareRewardProp = data["rareRewardProp"];
    pass.purchaseLevelOpen = data["purchaseLevelOpen"].flag();
    pass.beginTime = data["beginTime"].integer(pass.beginTime);
    pass.endTime = data["endTime"].integer(pass.endTime);
    pass.isTrial = data["isTrial"].flag();
    pass.leftRewardPropId = data["leftRewardPropId"].integer(pass.leftRewardPropId);
    pass.stage = number("stage", pass.stage);
    pass.buyKingSwitch = data["buyKingSwitch"].flag(pass.buyKingSwitch);
    pass.rewardShowType = number("rewardShowType", pass.rewardShowType);
}
