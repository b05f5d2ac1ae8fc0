/*
 * Keeps the season pass in step with the server and moves the game on to the next season. Login
 * data and later checks both pass through setPassCheckConfig, which merges them into
 * PD::passCheckConfig. When a check or the level rewards reveal another season, nextPassPort
 * clears the old lists, loads the new season and has showNextSeason replace the entrance in the
 * hall. A failed check is repeated until it succeeds or another login takes place; the level
 * rewards are asked for once per call.
 */
#include "src/features/shop/SeasonPass.h"

#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Login.h"
#include "src/player/PlayerTexts.h"
#include "src/player/User.h"

namespace {
constexpr int kSeasonChanged = -4000;
constexpr const char* kEntrance = "PassEntrance";
constexpr double kRetrySeconds = 3;

// True from nextPassPort until showNextSeason, so that several replies that report the same change
// start one switch. The reset at login must clear it too, because a new login drops the pending
// retry that would have led to showNextSeason.
bool isLoadingNextSeason = false;
PD::ResetAtLogin resetState([] {
    isLoadingNextSeason = false;
    PD::passCheckConfig = {};
    PD::passLvrewardList = PD::passTaskList = {};
    PD::unlockLvNode.clear();
    PD::unlockWzLvNode.clear();
});

PD::LoginPart parts[] = {{"passCheckConfig",
                          [](const Json& data) {
                              PD::setPassCheckConfig(data["passCheckConfig"]);
                              for (const char* event : {TM::UPDATE_TXZ_LEVEL, TM::UPDATE_TXZ_COIN})
                                  Events::dispatch(event);
                          }},
                         {"txz_levelreward_list", [](const Json&) { AM::getLevelrewardList(); }}};

// Returns the node for the entrance of the pass in the hall, or null outside of the hall.
Node* entrancePlace() {
    Node* hall = MainScene::panel(MainScene::hall);
    return hall ? hall->find("possPortNode") : nullptr;  // some layouts have none
}

void showNextSeason() {
    // Cleared before the early returns; outside of the hall, the flag would otherwise block every
    // later change of season.
    isLoadingNextSeason = false;
    Node* place = entrancePlace();
    if (!place) return;
    // The old entrance goes even if no new season is running.
    if (Node* old = place->child(kEntrance)) old->remove();
    if (!PD::passCheckConfig.onoff) return;
    TipMg::showTip(LG::newSaijiOpen);
    Ref<BaseGame> entrance = Panels::create(kEntrance);
    if (!entrance) return;
    entrance->setName(kEntrance);
    place->addChild(entrance);
}

void retryPassPortConfig(const std::function<void()>& callBack) {
    // Compares the login number when the timer fires, so that a retry for an earlier login ends
    // here with its callback.
    auto retry = [callBack, login = PD::loginNumber] {
        if (login == PD::loginNumber) AM::checkPassPortConfig(callBack);
    };
    SchedulerUtils::scheduleOnce(retry, kRetrySeconds);
}
}  // namespace

// Without the first test, a last level of 0 would make every player complete.
bool PD::isPassComplete() { return passCheckConfig.maxLv > 0 && passCheckConfig.level >= passCheckConfig.maxLv; }

// Unset data changes nothing, and a season that is switched off changes only `onoff`.
void PD::setPassCheckConfig(const Json& data) {
    PassCheckConfig& pass = passCheckConfig;
    if (!data.isSet()) return;
    pass.onoff = data["switch"].flag();
    if (!pass.onoff) return;
    // Falls back to the current value, so a shorter reply keeps the numbers already known. Fields
    // read below without a fallback, such as `isBuy` and the texts, don't keep theirs.
    auto number = [&](const char* name, int fallback) { return int(data[name].integer(fallback)); };
    pass.oneClickFinish = number("oneClickFinish", pass.oneClickFinish);
    pass.upgradeLevel = number("upgradeLevel", pass.upgradeLevel);
    pass.kExperienceAdd = number("kExperienceAdd", pass.kExperienceAdd);
    pass.level = number("level", pass.level);
    pass.integral = data["integral"].number(pass.integral);
    pass.upgradeCost = data["upgradeCost"].number(pass.upgradeCost);
    pass.maxLv = number("maxLv", pass.maxLv);
    pass.coin = data["coin"].number(pass.coin);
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

namespace AM {
// Accepts two signs: the error code for a changed season, or a successful reply that names another
// stage. With stage 5 stored, a reply with stage 6 returns true; a successful reply without a
// stage doesn't count as a change.
bool isOtherSeason(const Reply& reply) {
    const Json& stage = reply.data()["stage"];
    return reply["code"].integer() == kSeasonChanged ||
           (reply.ok() && stage.exists() && stage.integer() != PD::passCheckConfig.stage);
}

void checkPassPortConfig(std::function<void()> callBack) {
    auto onReply = [callBack = std::move(callBack)](const Reply& reply) {
        if (!reply.ok()) return retryPassPortConfig(callBack);
        // Read before the new data is merged, since setPassCheckConfig may overwrite it.
        const bool isKingForSale = PD::passCheckConfig.buyKingSwitch;
        PD::setPassCheckConfig(reply.data());
        PD::passCheckConfig.buyKingSwitch = isKingForSale;  // only the login sends this field
        if (callBack) callBack();
    };
    // The reply also counts if a match has begun meanwhile.
    Machine::requestMsg("txz_get_info", Json::object(), onReply, {.withAnimi = false, .forceCallBack = true});
}

void refreshPassPort() {
    // Captures the season before the request, because the callback runs when passCheckConfig
    // already holds the new one.
    checkPassPortConfig([season = PD::passCheckConfig.stage] {
        if (PD::passCheckConfig.stage != season) return nextPassPort();  // the season on the screen is over
        for (const char* event : {TM::UPDATE_TXZ_KING, TM::UPDATE_TXZ_LEVEL, TM::UPDATE_TXZ_COIN})
            Events::dispatch(event);
    });
}

void nextPassPort() {
    if (isLoadingNextSeason) return;
    // Set before the event, so that a listener that calls nextPassPort again returns at once.
    isLoadingNextSeason = true;
    Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
    PD::passLvrewardList = PD::passTaskList = {};  // the next season must not show data of the last one
    PD::unlockLvNode.clear();
    PD::unlockWzLvNode.clear();
    // The callback runs after a successful load, so the flag stays set through all retries.
    checkPassPortConfig(showNextSeason);
}

void openBuyPassportPanel(Node* parent) {
    if (!parent) return;
    if (!PD::passCheckConfig.buyKingSwitch) return TipMg::showTip(LG::powerWillOpen);
    Panels::open("BuyPassPort", {}, parent);
}

// A failed reply leaves the stored list alone and doesn't call `callBack`. Neither does a change
// of season, which hands over to nextPassPort.
void getLevelrewardList(std::function<void()> callBack) {
    Machine::requestMsg("txz_levelreward_list", Json::object(),
                        [callBack = std::move(callBack)](const Reply& reply) {
                            if (reply["code"].integer() == ReplyCode::eventOver)
                                Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
                            // Checked before the test for success, because the code for a changed
                            // season may come with a failed reply.
                            if (isOtherSeason(reply) && PD::passCheckConfig.onoff) return nextPassPort();
                            if (!reply.ok()) return;
                            PD::passLvrewardList = reply.data();
                            // The reply also brings the player's level, which must match the
                            // rewards shown; without `lv` the known level stays.
                            PD::passCheckConfig.level = int(reply.data()["lv"].integer(PD::passCheckConfig.level));
                            if (callBack) callBack();
                        },
                        {.withAnimi = false});
}
}  // namespace AM
