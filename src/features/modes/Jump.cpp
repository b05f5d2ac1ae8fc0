// Where tasks and skins lead.

#include <algorithm>

#include "src/base/hub/MainScene.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/tables/TaskKeys.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/Routing.h"
#include "src/features/shop/SeasonPass.h"
#include "src/features/start/Switches.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/HallState.h"
#include "src/player/Lists.h"

namespace {
using Func = PD::funcEnums;
enum Way {  // as `getWay` of a skin's row numbers them
    blindBox,
    lengthReward,
    moonPalace,
    seasonPass,
    wishPool,
    foodFarm,
    turntable,
    recharge,
    adFreeVip,
    chest,
    oneYuan,
    rankBoard,
    newYear,
    blackMarket,
    streamerCode,
    signIn,
    lengthActivity,
    events,
};
enum ActivityPage { themedTurntable = 16, themedRecharge = 17, newYearPage = 24, blackMarketPage = 25 };
constexpr int kBlindBoxTheme = 1008, kFans = 2, kGoldDraw = -1;
constexpr int kSurvivalTab = 2, kRunning = 1;
constexpr int kStreamerCode = 1616001;

bool inHall() { return MainScene::panel(MainScene::hall) != nullptr; }

// A window, where its activity runs.
void openIf(bool open, const char* panel, const Json& para = {}) {
    open ? void(Panels::open(panel, para)) : TipMg::showTip(LG::activityNotOpen);
}

void openActivity(int actType) {
    const Activity* activity = PD::getActivityByTypeData2(actType);
    openIf(activity && activity->onoff, "ActCenterPanel", {{"selType", actType}});
}

// 32: on board 7 the third scope and the second period. 41 to 43: the periods of board 8.
void openBoard(int code) {
    const int scope = code / 10, period = code % 10;
    if (scope >= 1 && scope <= 3 && (period == 1 || period == 2))
        Panels::open("RankPanel", {{"board", 7}, {"scope", scope}, {"period", period}});
    else if (scope == 4 && period >= 1 && period <= 3)
        Panels::open("RankPanel", {{"board", 8}, {"scope", 2}, {"period", period}});
}

// A skin of the wish pool's season lies in no box meanwhile.
bool isWished(int64_t skinId) {
    const Json& pool = PD::limitedSkinLotteryMainData;
    if (PD::limitedSkinLotteryOpenState != kRunning || PD::secondsUntil(pool["ends"].integer()) <= 0) return false;
    return std::ranges::any_of(pool["special_reward_setting"],
                               [&](const Json& prize) { return prize["id"].integer() == skinId; });
}

void openBlindBox(int64_t skinId) {
    if (isWished(skinId)) return void(Panels::open("LimitedSkinLotteryPanel"));
    const Item* item = GD::items[skinId];
    if (item && GD::skinClient[skinId] && item->theme > 0) Panels::open("ManghePanel", {{"themeID", item->theme}});
}

void openCodeInput() {
    if (!PD::showExchangeCodeBtn) return;
    Panels::open("ExchangeCodeInput");
    Machine::trackPage(kStreamerCode, GPD::TYPE_CLICK);
    TipMg::showTip(LG::getByCode);
}
}  // namespace

namespace AM {
void jumpPanel(const Json& type, Node* parentNode) {
    using Way = TaskKeys::commonJumpType;
    const int way = int(type.integer());
    if (way == Way::homePage) return openUserInfoPanel("");
    if (way == Way::recharge) {
        if (parentNode) Panels::open("ShopPanel", {}, parentNode);
        return;
    }
    if (!inHall()) return;
    switch (way) {
        case Way::endlessLength:
        case Way::endlessDouble:
        case Way::endlessRevive:
            return Hall::enterEndlessGame();
        case Way::surviveScore:
        case Way::surviveDouble:
        case Way::surviveRevive:
            return Hall::enterSurviveGame();
        case Way::team:
        case Way::teamMvp:
            if (Hall::mayEnter(Func::GameTeam)) Hall::openGroupPanel();
            return;
        case Way::manghe:
            Panels::open("ManghePanel", {{"themeID", kBlindBoxTheme}});
            return;
        case Way::anyManghe:
            Panels::open("ManghePanel");
            return;
        case Way::edenPark:
            Panels::open("ActCenterPanel", {{"selType", kGoldDraw}});
            return;
        case Way::melee:
            return Hall::enterScuffleGame();
        case Way::friends:
            Panels::open("FriendsPanel", {{"tab", kFans}});
            return;
        case Way::adventure:
            if (Hall::mayEnter(Func::DEVOUR)) Hall::openDevourPanel();
            return;
        case Way::signIn:
            return Hall::openSignPanel();
        case Way::food:
            return Hall::enterFoodActivity();
        case Way::skinHouse:
            Panels::open("SkinShop");
            return;
        default:  // 1 to 5: the boards of the world
            return;
    }
}

void jumpSkinDebrisPanel(int64_t skinId, int way) {
    if (!inHall()) return;
    const SkinClient* skin = skinId ? GD::skinClient[skinId] : nullptr;
    const int64_t pram = skin ? skin->fields["getwayPram"].integer() : 0;
    switch (skin ? int(skin->fields["getWay"].integer()) : way) {
        case blindBox:
            return openBlindBox(skinId);
        case lengthReward:
            Panels::open("LenRewardPanel", {{"defaultTagIndex", kSurvivalTab}});
            return;
        case moonPalace:
            return openIf(PD::moonActIcon.onoff, "MoonActivityPanel");
        case seasonPass: {
            constexpr int kExchange = 3;
            return openIf(PD::passCheckConfig.onoff, "PassPortPanel",
                          {{"selIndex", pram < 1 ? kExchange : pram}, {"isKingEnter", false}});
        }
        case wishPool:
            return openIf(PD::limitedSkinLotteryOpenState == kRunning, "LimitedSkinLotteryPanel");
        case foodFarm:
            return Hall::enterFoodActivity();
        case turntable:
            return openActivity(themedTurntable);
        case recharge:
            return openActivity(themedRecharge);
        case adFreeVip:
            Panels::open("VipFreeAdPanel");
            return;
        case chest:
            if (pram > 0) Panels::open("SkinSelectedChestPanel", {{"chestId", pram}, {"isShow", false}});
            return;
        case oneYuan:
            if (PD::oneRecharge) Panels::open("oneYuanRecharge");
            else TipMg::showTip(LG::oneYuanRecharge::overTip);
            return;
        case rankBoard:
            return openBoard(int(pram));
        case newYear:
            return openActivity(newYearPage);
        case blackMarket:
            return openActivity(blackMarketPage);
        case streamerCode:
            return openCodeInput();
        case signIn:
            return Hall::openSignPanel();
        case lengthActivity:
            return openIf(PD::lengthActData["rewards"].size() > 0, "LengthRewardPanel", PD::lengthActData);
        case events:
            return TipMg::showTip(LG::getByEvents);
        default:
            return;
    }
}
}  // namespace AM
