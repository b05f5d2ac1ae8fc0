#include "src/features/shop/SeasonPass.h"

#include "engine/scene/Events.h"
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
constexpr int kSeasonChanged = -4000, kSeasonOver = -4001;
constexpr const char* kEntrance = "PassEntrance";
constexpr double kRetrySeconds = 3;

bool seasonChanges = false;  // the next one has not been heard of yet
PD::ResetAtLogin resetState([] {
    seasonChanges = false;
    PD::passCheckConfig = {};
    PD::passLvrewardList = PD::passTaskList = {};
    PD::unlockLvNode.clear();
    PD::unlockWzLvNode.clear();
});

PD::LoginPart parts[] = {{"passCheckConfig",
                          [](const Json& data) {
                              PD::setPassCheckConfig(data["passCheckConfig"]);
                              for (const char* shown : {TM::UPDATE_TXZ_LEVEL, TM::UPDATE_TXZ_COIN})
                                  Events::dispatch(shown);
                          }},
                         {"txz_levelreward_list", [](const Json&) { AM::getLevelrewardList(); }}};

// Where the hall has the entrance of the pass; null outside the hall.
Node* entrancePlace() {
    Node* hall = MainScene::panel(MainScene::hall);
    return hall ? hall->find("possPortNode") : nullptr;  // may be absent
}

void showNextSeason() {
    seasonChanges = false;
    Node* place = entrancePlace();
    if (!place) return;
    if (Node* old = place->child(kEntrance)) old->remove();
    if (!PD::passCheckConfig.onoff) return;
    TipMg::showTip(LG::newSaijiOpen);
    Ref<BaseGame> entrance = Panels::create(kEntrance);
    if (!entrance) return;
    entrance->setName(kEntrance);
    place->addChild(entrance);
}
}  // namespace

bool PD::isPassComplete() { return passCheckConfig.maxLv > 0 && passCheckConfig.level >= passCheckConfig.maxLv; }

void PD::setPassCheckConfig(const Json& data) {
    PassCheckConfig& pass = passCheckConfig;
    if (!data.isSet()) return;
    pass.onoff = data["switch"].flag();
    if (!pass.onoff) return;
    auto number = [&](const char* name, int otherwise) { return int(data[name].integer(otherwise)); };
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
bool isOtherSeason(const Reply& reply) {
    const Json& stage = reply.data()["stage"];
    return reply["code"].integer() == kSeasonChanged ||
           (reply.ok() && stage.exists() && stage.integer() != PD::passCheckConfig.stage);
}

void checkPassPortConfig(std::function<void()> callBack) {
    Machine::requestMsg("txz_get_info", Json::object(),
                        [callBack = std::move(callBack)](const Reply& reply) {
                            auto again = [callBack, login = PD::loginNumber] {
                                if (login == PD::loginNumber) checkPassPortConfig(callBack);
                            };
                            if (!reply.ok()) return void(SchedulerUtils::scheduleOnce(again, kRetrySeconds));
                            const bool sold = PD::passCheckConfig.buyKingSwitch;
                            PD::setPassCheckConfig(reply.data());
                            PD::passCheckConfig.buyKingSwitch = sold;  // only the login tells
                            if (callBack) callBack();
                        },
                        {.withAnimi = false, .forceCallBack = true});  // also when a match has begun meanwhile
}

void refreshPassPort() {
    checkPassPortConfig([season = PD::passCheckConfig.stage] {
        if (PD::passCheckConfig.stage != season) return nextPassPort();  // the one on the screen is over
        for (const char* news : {TM::UPDATE_TXZ_KING, TM::UPDATE_TXZ_LEVEL, TM::UPDATE_TXZ_COIN})
            Events::dispatch(news);
    });
}

void nextPassPort() {
    if (std::exchange(seasonChanges, true)) return;
    Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
    PD::passLvrewardList = PD::passTaskList = {};  // nothing of the last season is shown in the next
    PD::unlockLvNode.clear();
    PD::unlockWzLvNode.clear();
    checkPassPortConfig(showNextSeason);
}

void openBuyPassportPanel(Node* parent) {
    if (!parent) return;
    if (!PD::passCheckConfig.buyKingSwitch) return TipMg::showTip(LG::powerWillOpen);
    Panels::open("BuyPassPort", {}, parent);
}

void getLevelrewardList(std::function<void()> callBack) {
    Machine::requestMsg("txz_levelreward_list", Json::object(),
                        [callBack = std::move(callBack)](const Reply& reply) {
                            if (reply["code"].integer() == kSeasonOver) Events::dispatch(TM::UPDATE_TXZ_TIMEEND);
                            if (isOtherSeason(reply) && PD::passCheckConfig.onoff) return nextPassPort();
                            if (!reply.ok()) return;
                            PD::passLvrewardList = reply.data();
                            PD::passCheckConfig.level = int(reply.data()["lv"].integer(PD::passCheckConfig.level));
                            if (callBack) callBack();
                        },
                        {.withAnimi = false});
}
}  // namespace AM
