#include "src/screens/hall/Entrances.h"

#include "engine/io/Storage.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/settings/Version.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/family/Family.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/Treasure.h"
#include "src/features/start/Switches.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/player/PopUps.h"
#include "src/player/User.h"
#include "src/screens/hall/ButtonBar.h"
#include "src/screens/hall/HallPanel.h"

namespace {
using Func = PD::funcEnums;
constexpr int kFollowGuide = 2, kFamilyPage = 1630001;
constexpr int kBindsOnAndroid = 180, kBindsOnIos = 181;  // client versions
constexpr int kDay7Activity = 1, kDay7Looks = 3;

bool never() { return false; }

// The offer may have run out while the hall was open.
void openExclusiveOffer(HallPanel& hall) {
    if (PD::specialGiftBagData.given()) {
        Machine::pageDot(1601101, GPD::TYPE_CLICK);
        Panels::open("ExclusiveOffer");
        return;
    }
    hall.bg.setVisible("btn_exclusiveOffer", false);
    hall.sortBtns();
}

void bindAccount(HallPanel&) { Machine::requestMsg("bind_Account", {}, {}, {.withAnimi = false}); }

void openFollowing(HallPanel&) {
    Panels::open("ConcernWXPanel");
    if (std::exchange(PD::concernWXData.isGuide, true)) return;
    AM::setGuideState(kFollowGuide);
    Events::dispatch(TM::UPDATE_CONCERN_WX, "");
}

void openSettings(HallPanel&) {
    Machine::requestEvent("goToSetting", {{"killEffectType", PD::user.killEffectType}}, TM::UPDATE_USER_INFO,
                          {.withAnimi = false});
}

void openBag(HallPanel& hall) {
    hall.bagSeen = true;
    hall.showDot("btn_bag", false);
    Panels::open("backPackPanel");
}

// The tap counts for a locked family, too.
void openFamily(HallPanel& hall) {
    const bool locked = Hall::isButtonLock(Func::FAMILY);
    Machine::pageDot(kFamilyPage, GPD::TYPE_CLICK, locked ? "2" : "1");
    if (locked) return;
    if (Node* mark = hall.bar.getRBBtnBytag(ButtonBar::family)->find("Image_new")) mark->setVisible(false);
    FM::tryOpenFamily({.fromHall = true});
}
}  // namespace

int day7Variant() {
    const int64_t popup = PD::checkHavePopWithActive(kDay7Activity);
    return popup >= 1 && popup <= kDay7Looks ? int(popup) : 1;
}

bool newPeopleRedPoint() { return !AM::isToday(Storage::text("newPeople_dot")); }

bool mayBindAccount() {
    const int version = int(Json(MainConfig::gameVersion).integer());
    const bool phone = shell().platform() == Platform::ios ? version >= kBindsOnIos
                                                           : PM.onChannel("androidbase") && version >= kBindsOnAndroid;
    return phone && PD::isVisitor;
}

const std::vector<Entrance> kEntrances{
    {.node = "btn_shouchong",
     .panel = "FirstRechange",
     .lock = Func::ActFirstRcharge,
     .guarded = true,
     .shown = [] { return PD::switches.first_rechange; }},
    {.node = "btn_sign", .lock = Func::ActSign, .shown = never, .open = [](HallPanel&) { Hall::openSignPanel(); }},
    {.node = "btn_zhanbu", .panel = "LuckHousePanel", .lock = Func::ActLockHouse, .dot = 1530001, .shown = never},
    {.node = "btn_addstar",
     .panel = "AddstarAward",
     .lock = Func::ActStarWelfare,
     .shown = [] { return PD::addStarOpen; }},
    {.node = "btn_vipFreeAd",
     .panel = "VipFreeAdPanel",
     .lock = Func::ActVip,
     .dot = 1600000,
     .shown = [] { return PD::showVipEntrance.flag(); }},
    {.node = "btn_exchangeItem",
     .panel = "snakeCarnival",
     .lock = Func::ActSnakeCarnival,
     .dot = 1600200,
     .shown = [] { return PD::carnival.state != Carnival::closed; }},
    {.node = "btn_limitSkinLottery", .panel = "LimitedSkinLotteryPanel", .lock = Func::ActLimitSkinLottery},
    {.node = "btn_xunbao",
     .panel = "XunbaoPanel",
     .lock = Func::ActXunbao,
     .dot = 1600701,
     .shown = [] { return PD::treasureData.baseData["switch"].flag(); }},
    {.node = "btn_luckyXunbao", .panel = "LuckyXunbaoPanel", .shown = [] { return PD::luckLotteryConfig.status == 1; }},
    {.node = "btn_family_zdy",
     .panel = "FamilyZdyEnterPanel",
     .dot = 1630037,
     .shown = never,
     .open = FamilyEventEntrance::enter},
    {.node = "btn_newPeopleReward",
     .panel = "NewPeopleRewardPanel",
     .dot = 1602001,
     .shown = [] { return PD::newUserBagOpen && PD::newBagStatusOpen; }},
    {.node = "btn_lenghtAct", .panel = "LengthRewardPanel", .shown = never, .para = [] { return PD::lengthActData; }},
    {.node = "btn_bindAccount", .shown = mayBindAccount, .open = bindAccount},
    {.node = "btn_exclusiveOffer",
     .panel = "ExclusiveOffer",
     .shown = [] { return PD::specialGiftBagData.given(); },
     .open = openExclusiveOffer},
    {.node = "btn_moreGame", .panel = "MoreGamePanel", .dot = 1601200},
    {.node = "btn_invite", .panel = "InvitePanel", .dot = 1601700},
    {.node = "btn_oneYuan", .panel = "oneYuanRecharge", .dot = 1602900},
    {.node = "btn_7day",
     .panel = "Day7HappyPanel",
     .lock = Func::ActDay7Happy,
     .dot = 1510001,
     .guarded = true,
     .para =
         [] {
             return Json{{"popupId", day7Variant()}};
         }},
    {.node = "btn_moonActivity", .panel = "MoonActivityPanel", .lock = Func::ActMidAutumnFestival, .guarded = true},
    {.node = "btn_reviveCard", .panel = "revivePanel"},
};

const std::vector<Entrance> kCorners{
    {.node = "funcUp/diamond", .panel = "ShopPanel"},
    {.node = "funcUp/coin",
     .lock = Func::ActActiveCenter,
     .open =
         [](HallPanel&) {
             Machine::pageDot(1200401, GPD::TYPE_CLICK, "1");
             Panels::open("ActCenterPanel", {{"selType", -1}});
         }},
    {.node = "funcUp/btn_gzyl", .panel = "ConcernWXPanel", .open = openFollowing},
    {.node = "funcUp/btn_vipPrivilege", .panel = "VipPrivilegePanel", .dot = 1601401},
    {.node = "btn_friend", .panel = "FriendsPanel", .dot = 1200801},
    {.node = "btn_mail", .panel = "MailPanel"},
    {.node = "btn_set", .dot = 1200000, .guarded = true, .open = openSettings},
    {.node = "btn_bag", .dot = 1640001, .open = openBag},
    {.node = "skin/btn_change_skin", .panel = "SkinShop", .dot = 1200101},
};

const std::vector<BarEntrance> kBarEntrances{
    {ButtonBar::family,
     "btn_family",
     "家族",
     "spine/hall/icon_jiazu",
     {.panel = "ApplyFamilyPanel", .open = openFamily}},
    {ButtonBar::socialContact, "btn_social", "社交", "spine/hall/icon_shejiao", {.panel = "SocialContactPanel"}},
    {ButtonBar::soulSnake,
     "btn_soulSnake",
     "灵宠",
     "spine/hall/icon_lingchong",
     {.panel = "SoulSnakePanel", .lock = Func::ActSoulSnake}},
    {ButtonBar::rank, "btn_rank", "排行榜", "spine/hall/icon_paihang", {.panel = "RankPanel", .lock = Func::ActRank}},
    {ButtonBar::activeCenter,
     "btn_actCenter",
     "活动中心",
     "spine/hall/icon_huodong",
     {.panel = "ActCenterPanel", .lock = Func::ActActiveCenter}},
    {ButtonBar::manghe,
     "btn_manghe",
     "盲盒",
     "spine/hall/icon_manghe",
     {.panel = "ManghePanel", .lock = Func::ActManghe, .dot = 1200201}},
};
