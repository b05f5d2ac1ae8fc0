// Opens the mode or window that a task or a skin refers to.

#include <algorithm>

#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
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
// The values count up from 0 in this order and are compared with plain integers from the table and
// from callers. Inserting a source in the middle would shift those after it, for example
// `seasonPass` from 3 to 4, and send skins to the wrong screen.
enum SkinSource {  // values of `getWay` in skinClient.json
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
// `openActivity` uses each value twice: to look up the activity, and as the `selType` of
// ActCenterPanel.
enum ActivityPage { themedTurntable = 16, themedRecharge = 17, newYearPage = 24, blackMarketPage = 25 };
// `kGoldDrawPage` goes to ActCenterPanel directly, without the check in `openActivity` that the
// activity is running.
constexpr int kBlindBoxTheme = 1008, kFansTab = 2, kGoldDrawPage = -1;
constexpr int kSurvivalTab = 2, kRunning = 1;
constexpr int kStreamerCodePage = 1616001;

bool inHall() { return MainScene::panel(MainScene::hall) != nullptr; }

// Opens a screen, or shows a toast if its event isn't running.
void openIf(bool isRunning, const char* panel, const Json& para = {}) {
    if (isRunning) Panels::open(panel, para);
    else TipMg::showTip(LG::activityNotOpen);
}

void openActivity(int actType) {
    const Activity* activity = PD::getActivityByTypeData2(actType);
    // The lookup may give null. That counts as not running, just like an activity that is switched
    // off, and leads to the toast.
    openIf(activity && activity->onoff, "ActCenterPanel", {{"selType", actType}});
}

// Opens a ranking. The first digit of `code` is a difficulty of the melee mode (1 to 3), or 4 for the pipe. The second
// digit is the ranking's period.
void openBoard(int code) {
    constexpr int kMeleeBoard = 7, kDominationBoard = 8;
    // 21 gives scope 2 and period 1, so the melee ranking of difficulty 2. 43 gives scope 4 and
    // period 3, so the pipe's ranking. 23 fits neither branch, because the melee rankings have
    // only periods 1 and 2, and nothing opens. The same goes for 0, which a skin without a
    // parameter passes.
    const int scope = code / 10, period = code % 10;
    if (scope >= 1 && scope <= 3 && (period == 1 || period == 2))
        Panels::open("RankPanel", {{"board", kMeleeBoard}, {"scope", scope}, {"period", period}});
    else if (scope == 4 && period >= 1 && period <= 3)
        Panels::open("RankPanel", {{"board", kDominationBoard}, {"scope", BapingMode::pipe}, {"period", period}});
}

// Returns whether the wish pool offers the skin at the moment. Blind boxes don't contain it then.
bool isInWishPool(int64_t skinId) {
    const Json& pool = PD::limitedSkinLotteryMainData;
    // The state is a stored value, so the end time is checked as well. A pool whose time has run
    // out doesn't count, even if its state still says that it is running.
    if (PD::limitedSkinLotteryOpenState != kRunning || PD::secondsUntil(pool["ends"].integer()) <= 0) return false;
    return std::ranges::any_of(pool["special_reward_setting"],
                               [&](const Json& prize) { return prize["id"].integer() == skinId; });
}

void openBlindBoxOrWishPool(int64_t skinId) {
    // The wish pool has to be asked first. While it offers the skin, the theme's blind box would
    // be the wrong place to look for it.
    if (isInWishPool(skinId)) {
        Panels::open("LimitedSkinLotteryPanel");
        return;
    }
    // The theme comes from the item, but the skin also needs a row in `skinClient`. If either is
    // missing, or the theme is 0, nothing opens.
    const Item* item = GD::items[skinId];
    if (item && GD::skinClient[skinId] && item->theme > 0) Panels::open("ManghePanel", {{"themeID", item->theme}});
}

void openCodeInput() {
    // Returns before the page is tracked, so that only visits that really open the input are
    // counted.
    if (!PD::showExchangeCodeBtn) return;
    Panels::open("ExchangeCodeInput");
    Machine::trackPage(kStreamerCodePage, GPD::TYPE_CLICK);
    TipMg::showTip(LG::getByCode);
}
}  // namespace

namespace AM {
// Profile and shop are handled first because they work on every screen. The other ways need the
// hall and are dropped without it. `parentNode` matters only for the shop, which isn't opened
// without one.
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
            // `enterEndlessGame`, `enterSurviveGame` and `enterScuffleGame` check the lock
            // themselves, so these cases need no check here.
            return Hall::enterEndlessGame();
        case Way::surviveScore:
        case Way::surviveDouble:
        case Way::surviveRevive:
            return Hall::enterSurviveGame();
        case Way::team:
        case Way::teamMvp:
            // `mayEnter` is stricter than the lock check of the solo modes: it also refuses a
            // feature in state `Guide`, which `isButtonLock` lets through.
            if (Hall::mayEnter(Func::GameTeam)) Hall::openGroupPanel();
            return;
        case Way::manghe:
            Panels::open("ManghePanel", {{"themeID", kBlindBoxTheme}});
            return;
        case Way::anyManghe:
            Panels::open("ManghePanel");
            return;
        case Way::edenPark:
            Panels::open("ActCenterPanel", {{"selType", kGoldDrawPage}});
            return;
        case Way::melee:
            return Hall::enterScuffleGame();
        case Way::friends:
            Panels::open("FriendsPanel", {{"tab", kFansTab}});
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
        default:  // the others are ranks to reach (1 to 5), for which there is no screen
            return;
    }
}

// The skin's own row decides where to go. `source` is used only if `skinId` is 0 or has no row.
// The parameter is 0 then, so the season pass opens at its default tab, while a chest or a ranking
// opens nothing.
void jumpSkinDebrisPanel(int64_t skinId, int source) {
    if (!inHall()) return;
    const SkinClient* skin = skinId ? GD::skinClient[skinId] : nullptr;
    const int64_t parameter = skin ? skin->fields["getwayPram"].integer() : 0;
    switch (skin ? int(skin->fields["getWay"].integer()) : source) {
        case blindBox:
            return openBlindBoxOrWishPool(skinId);
        case lengthReward:
            Panels::open("LenRewardPanel", {{"defaultTagIndex", kSurvivalTab}});
            return;
        case moonPalace:
            return openIf(PD::moonActIcon.onoff, "MoonActivityPanel");
        case seasonPass: {
            constexpr int kExchange = 3;
            // A parameter of 2 opens tab 2. A parameter of 0, also the value without a skin, opens
            // tab 3.
            return openIf(PD::passCheckConfig.onoff, "PassPortPanel",
                          {{"selIndex", parameter < 1 ? kExchange : parameter}, {"isKingEnter", false}});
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
            // The parameter is the chest's id. Without one there is no chest to show.
            if (parameter > 0) Panels::open("SkinSelectedChestPanel", {{"chestId", parameter}, {"isShow", false}});
            return;
        case oneYuan:
            if (PD::oneRecharge) Panels::open("oneYuanRecharge");
            else TipMg::showTip(LG::oneYuanRecharge::overTip);
            return;
        case rankBoard:
            return openBoard(int(parameter));
        case newYear:
            return openActivity(newYearPage);
        case blackMarket:
            return openActivity(blackMarketPage);
        case streamerCode:
            return openCodeInput();
        case signIn:
            return Hall::openSignPanel();
        case lengthActivity:
            // The list of rewards also tells whether the event is running: if it is empty, the
            // toast appears. Otherwise the panel gets the whole data, not just the rewards.
            return openIf(PD::lengthActData["rewards"].size() > 0, "LengthRewardPanel", PD::lengthActData);
        case events:
            return TipMg::showTip(LG::getByEvents);
        default:
            return;
    }
}
}  // namespace AM
