/*
 * Ties each button of the hall to its conditions and to what a tap does, in three constant tables:
 * the columns at the right, the fixed corners and the bar. Entries are plain data with plain
 * function pointers, so their lambdas capture nothing and read the player's state from PD when
 * called. The handlers above the tables serve entries that need more than opening a window; they
 * get the HallPanel to change its buttons. After the hall has been built, events handled in
 * HallPanel::listenMsg take over the visibility of many of these buttons.
 */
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
constexpr int kFollowGuide = 2, kFamilyPage = 1630001, kOfferPage = 1601101, kGoldPage = 1200401;
constexpr int kAndroidBindVersion = 180, kIosBindVersion = 181;  // the first app versions that can bind an account
// Popup ids from 1 to `kDay7Looks` have a look of their own; day7Variant falls back to the first
// look for other ids.
constexpr int kDay7Activity = 1, kDay7Looks = 3;

// Makes an entrance start hidden, whatever the layout says; a null `isShown` would keep the
// layout's state. Such a button needs other code to show it later, as FamilyEventEntrance::show
// does for `btn_family_zdy`.
bool never() { return false; }

// The offer may have expired since the hall was opened.
void openExclusiveOffer(HallPanel& hall) {
    // The tap is counted here and not through `trackedPage`, so that a tap on an expired offer
    // isn't counted.
    if (PD::specialGiftBagData.isSet()) {
        Machine::trackPage(kOfferPage, GPD::TYPE_CLICK);
        Panels::open("ExclusiveOffer");
        return;
    }
    // The expired offer opens no window. Its button disappears, and sorting rearranges the buttons
    // that are left.
    hall.bg.setVisible("btn_exclusiveOffer", false);
    hall.sortBtns();
}

// Leaves the button as it is. HallPanel evaluates canBindAccount again when TM::UPDATE_BINDACCOUNT
// arrives.
void bindAccount(HallPanel&) { Machine::requestMsg("bind_Account", {}, {}, {.withAnimi = false}); }

// The window opens on every tap, but the guide state is only reported while `isGuide` is false.
// The flag is set before the event is dispatched, so that listeners already read the new value.
void openFollowing(HallPanel&) {
    Panels::open("ConcernWXPanel");
    if (PD::concernWXData.isGuide) return;
    PD::concernWXData.isGuide = true;
    AM::setGuideState(kFollowGuide);
    Events::dispatch(TM::UPDATE_CONCERN_WX, "");
}

// The answer comes back as the event TM::UPDATE_USER_INFO, which HallPanel hands to applySettings.
// The current kill effect is sent along, and the answer may contain a new one.
void openSettings(HallPanel&) {
    Machine::requestEvent("goToSetting", {{"killEffectType", PD::user.killEffectType}}, TM::UPDATE_USER_INFO,
                          {.withAnimi = false});
}

void openBag(HallPanel& hall) {
    hall.bagSeen = true;
    hall.showDot("btn_bag", false);
    Panels::open("backPackPanel");
}

// Analytics counts the tap even if the family is still locked.
void openFamily(HallPanel& hall) {
    // The family's entry in kBarEntrances has no `lock`, so the check is made here. Its result
    // goes into the count: "2" for a locked family, "1" for an open one.
    const bool locked = Hall::isButtonLock(Func::FAMILY);
    Machine::trackPage(kFamilyPage, GPD::TYPE_CLICK, locked ? "2" : "1");
    if (locked) return;
    // Only a tap on the family button leads here, so the bar has that button; the mark inside it
    // may be absent.
    if (Node* mark = hall.bar.getRBBtnBytag(ButtonBar::family)->find("Image_new")) mark->setVisible(false);
    FM::tryOpenFamily({.fromHall = true});
}
}  // namespace

// Ids 1, 2 and 3 are returned unchanged, while 0 or 4 gives 1. The range is checked on the 64-bit
// value, before the cast, so a huge id can't be cut down to a wrong look.
int day7Variant() {
    const int64_t popup = PD::checkHavePopWithActive(kDay7Activity);
    return popup >= 1 && popup <= kDay7Looks ? int(popup) : 1;
}

bool hasUnseenNewcomerPacks() { return !AM::isToday(Storage::text("newPeople_dot")); }

// The channel matters only off iOS, and a desktop has to pass the same channel test as Android.
// For example, version 180 is enough on the channel "androidbase", but iOS needs 181.
bool canBindAccount() {
    const int version = int(Json(MainConfig::gameVersion).integer());
    const bool phone = shell().platform() == Platform::ios
                           ? version >= kIosBindVersion
                           : PM.isChannel("androidbase") && version >= kAndroidBindVersion;
    return phone && PD::isVisitor;
}

// The conditions of several entries, such as `btn_xunbao` and `btn_bindAccount`, are repeated in
// HallPanel::listenMsg for later updates. Change both places together, or a button will follow one
// rule when the hall is built and another after an event. The node names are repeated there too,
// for the red dots.
const std::vector<Entrance> kEntrances{
    {.node = "btn_shouchong",
     .panel = "FirstRechange",
     .lock = Func::ActFirstRcharge,
     .limitsTaps = true,
     .isShown = [] { return PD::switches.first_rechange; }},
    {.node = "btn_sign", .lock = Func::ActSign, .isShown = never, .open = [](HallPanel&) { Hall::openSignPanel(); }},
    {.node = "btn_zhanbu",
     .panel = "LuckHousePanel",
     .lock = Func::ActLockHouse,
     .trackedPage = 1530001,
     .isShown = never},
    {.node = "btn_addstar",
     .panel = "AddstarAward",
     .lock = Func::ActStarWelfare,
     .isShown = [] { return PD::addStarOpen; }},
    {.node = "btn_vipFreeAd",
     .panel = "VipFreeAdPanel",
     .lock = Func::ActVip,
     .trackedPage = 1600000,
     .isShown = [] { return PD::showVipEntrance.flag(); }},
    {.node = "btn_exchangeItem",
     .panel = "snakeCarnival",
     .lock = Func::ActSnakeCarnival,
     .trackedPage = 1600200,
     .isShown = [] { return PD::carnival.state != Carnival::closed; }},
    {.node = "btn_limitSkinLottery", .panel = "LimitedSkinLotteryPanel", .lock = Func::ActLimitSkinLottery},
    {.node = "btn_xunbao",
     .panel = "XunbaoPanel",
     .lock = Func::ActXunbao,
     .trackedPage = 1600701,
     .isShown = [] { return PD::treasureData.baseData["switch"].flag(); }},
    {.node = "btn_luckyXunbao",
     .panel = "LuckyXunbaoPanel",
     .isShown = [] { return PD::luckLotteryConfig.status == 1; }},
    {.node = "btn_family_zdy",
     .panel = "FamilyZdyEnterPanel",
     .trackedPage = 1630037,
     .isShown = never,
     .open = FamilyEventEntrance::enter},
    {.node = "btn_newPeopleReward",
     .panel = "NewPeopleRewardPanel",
     .trackedPage = 1602001,
     .isShown = [] { return PD::newUserBagOpen && PD::newBagStatusOpen; }},
    {.node = "btn_lenghtAct", .panel = "LengthRewardPanel", .isShown = never, .para = [] { return PD::lengthActData; }},
    {.node = "btn_bindAccount", .isShown = canBindAccount, .open = bindAccount},
    {.node = "btn_exclusiveOffer",
     .panel = "ExclusiveOffer",
     .isShown = [] { return PD::specialGiftBagData.isSet(); },
     .open = openExclusiveOffer},
    {.node = "btn_moreGame", .panel = "MoreGamePanel", .trackedPage = 1601200},
    {.node = "btn_invite", .panel = "InvitePanel", .trackedPage = 1601700},
    {.node = "btn_oneYuan", .panel = "oneYuanRecharge", .trackedPage = 1602900},
    {.node = "btn_7day",
     .panel = "Day7HappyPanel",
     .lock = Func::ActDay7Happy,
     .trackedPage = 1510001,
     .limitsTaps = true,
     .para =
         [] {
             // Computed by a function because the table is built before the player's pop-ups are
             // known; the window gets a number from 1 to 3.
             return Json{{"popupId", day7Variant()}};
         }},
    {.node = "btn_moonActivity", .panel = "MoonActivityPanel", .lock = Func::ActMidAutumnFestival, .limitsTaps = true},
    {.node = "btn_reviveCard", .panel = "revivePanel"},
};

// Some names are paths, such as `funcUp/coin`, because those buttons are nested in a group of the
// layout.
const std::vector<Entrance> kCornerEntrances{
    {.node = "funcUp/diamond", .panel = "ShopPanel"},
    {.node = "funcUp/coin",
     .lock = Func::ActActiveCenter,
     .open =
         [](HallPanel&) {
             // Counted by hand because `trackedPage` holds just a page, and this count also
             // carries the value "1".
             Machine::trackPage(kGoldPage, GPD::TYPE_CLICK, "1");
             // The key `selType` is the one in which EventPoster::activityPageOpener passes an
             // event's type; -1 is passed here in place of such a type.
             Panels::open("ActCenterPanel", {{"selType", -1}});
         }},
    {.node = "funcUp/btn_gzyl", .panel = "ConcernWXPanel", .open = openFollowing},
    {.node = "funcUp/btn_vipPrivilege", .panel = "VipPrivilegePanel", .trackedPage = 1601401},
    {.node = "btn_friend", .panel = "FriendsPanel", .trackedPage = 1200801},
    {.node = "btn_mail", .panel = "MailPanel"},
    {.node = "btn_set", .trackedPage = 1200000, .limitsTaps = true, .open = openSettings},
    {.node = "btn_bag", .trackedPage = 1640001, .open = openBag},
    {.node = "skin/btn_change_skin", .panel = "SkinShop", .trackedPage = 1200101},
};

// The tag decides a button's place in the bar and is also how HallPanel addresses its red dot, so
// a new entry needs its own tag. The event of the first seven days isn't listed here: its button
// is `btn_7day` in kEntrances.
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
     {.panel = "ManghePanel", .lock = Func::ActManghe, .trackedPage = 1200201}},
};
