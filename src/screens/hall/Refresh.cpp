#include "src/screens/hall/Refresh.h"

#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/Routing.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/Treasure.h"
#include "src/features/start/Switches.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/clock/GameDay.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/Lists.h"
#include "src/player/PopUps.h"
#include "src/player/RealName.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/Texts.h"
#include "src/screens/sign/SignDataMg.h"

namespace {
using Func = PD::funcEnums;
constexpr double kRetrySeconds = 3;
constexpr double kRoutingSeconds = 0.1;
constexpr int kOn = 1;

bool isOn(const Json& value) { return value.integer() == kOn; }
bool isZero(const Json& value) { return value.exists() && !value.isNull() && value.integer(-1) == 0; }
bool hasFields(const Json& record) { return record.isObject() && record.size() > 0; }
std::string dayOfMonth() { return std::to_string(PD::gameTime().day); }

// What the server calls the player for: for something to take, or, where it says so, for an advert alone.
struct Reminder {
    Reminder(const Json& told, const Json& forAdvert)
        : showsDot(told.flag() && (PM.advOpen || !forAdvert.flag())), opensWindow(told.flag() && !forAdvert.flag()) {}
    bool showsDot;     // a red dot
    bool opensWindow;  // a window may open by itself
};

// A poster that stays due until it has been shown; "0" stands for due.
bool isPosterDue(const std::string& key, bool asked) {
    const std::string own = key + PD::user.accid;
    const bool due = AM::getLocalData(own, "1") == "0" || asked;
    if (due) AM::saveLocalData(own, "0");
    return due;
}
// The same, in the registry of named ones.
bool isNamedPosterDue(const std::string& name, bool asked) {
    const bool due = asked || PD::needShowPop(name);
    if (due) PD::recordNeedShowPop(name, true);
    return due;
}

void queueUnlessLocked(HallPanel& hall, int pop, int function) {
    if (!Hall::isButtonLock(function, true)) hall.pops.addPopQueueLayer(pop);
}

// --- What the hall shows of the player
void blackHoleSeason(HallPanel& hall, const Json& data) {
    const Json& settled = data["blackHoleMatchSettle"]["newSeason"]["seasonId"];
    hall.showBlackHoleSeason(settled.isSet() ? settled : data["blackHole"]["seasonId"]);
}

void tier(HallPanel& hall, const Json&) {
    hall.showSeason();
    constexpr int kFew = 3, kMany = 5;
    const HonorTier& tier = PD::getHonorInfoById(PD::getRankId());
    const int stars = PD::user.star;
    hall.bg.setPicture("head/rank/icon", tier.icon_name);
    hall.bg.setText("head/rank/tier", tier.name);
    hall.bg.setVisible("head/rank/star_3", tier.star == kFew);
    hall.bg.setVisible("head/rank/star_5", tier.star == kMany);
    hall.bg.setVisible("head/rank/star_n", tier.star != kFew && tier.star != kMany);
    hall.bg.setText("head/rank/star_n/num", "x" + std::to_string(stars));
    if (tier.star == kFew || tier.star == kMany) {
        for (int i = 1; i <= tier.star; ++i) {
            const std::string star = "head/rank/star_" + std::to_string(tier.star) + "/star_" + std::to_string(i);
            hall.bg.setPicture(star, i <= stars ? "group/star_53.png" : "group/star_53h.png");
        }
    }
    hall.bg.setVisible("head/rank", true);
}

std::string bestScoreText(const Json& value) {
    return LG::hightestScore + AM::formatValue(value.number(), {.sign = LG::palyerDataTip::yi, .digit = 2});
}

void bestScores(HallPanel& hall, const Json& data) {
    const Json& scores = data["hall_rank_info"];
    hall.button("modeWj").setText("num", bestScoreText(scores["endless"]));
    for (const char* card : {"modeSc", "modeSc_big"})
        hall.button(card).setText("num", bestScoreText(scores["survival"]));
    hall.button("modeSc").setVisible("num", false);
}

// --- Entrances, their red dots, and the windows that are due, in the order in which they are decided
void treasure(HallPanel&, const Json& data) { PD::setTreasureBaseData(data["treasure"]); }

void carnival(HallPanel&, const Json& data) {
    Events::dispatch(TM::UPDATE_SANKE_CARNIVAL_REDPOINT, data["carnivalTips"].flag());
    PD::activityTips = data["carnivalSeasonTips"];
    PD::setActivityData(data["carnivalSeason"]);
    Events::dispatch(TM::UPDATE_ACTCENTER, PD::activityRedpoint());
    Events::dispatch(TM::UPDATE_TXZENTER_REDPOINT);
}

// The server's general switch decides, not the one in this answer.
void divination(HallPanel& hall, const Json& data) {
    const Json& act = data["divinationAct"];
    const bool open = act.isSet() && PD::zhanbuActiveOpen;
    hall.bg.setVisible("btn_zhanbu", open);
    if (!open) return;
    PD::divinationStage = act["stage"];
    Events::dispatch(TM::UPDATE_DIVINATION_RED_POINT, Reminder(act["tips"], act["forAdvert"]).showsDot);
    if (Hall::isButtonLock(Func::ActLockHouse, true)) return;
    if (isZero(act["popup"])) AM::saveLocalData("luckHousePop", "1");
    if (AM::getLocalData("luckHousePop") == "1") hall.pops.addPopQueueLayer(Pop::LuckHouse);
}

void seasonRewards(HallPanel& hall, const Json& data) {
    if (hasFields(data["matchSettle"])) hall.pops.addPopQueueLayer(Pop::SaijiReward, data["matchSettle"]);
    if (hasFields(data["blackHoleMatchSettle"]))
        hall.pops.addPopQueueLayer(Pop::DevourSaijiReward, data["blackHoleMatchSettle"]);
}

void blindBox(HallPanel& hall, const Json& data) {
    hall.bar.setRBBtnRedPoingVisible(ButtonBar::manghe,
                                     Reminder(data["lotteryTips"], data["lotteryForAdvert"]).showsDot);
}

void dailyLength(HallPanel& hall, const Json& data) {
    const Reminder endless(data["endlessDailyReward"], data["endlessForAdvert"]);
    const Reminder live(data["liveDailyReward"], data["liveForAdvert"]);
    hall.setDailyRewards(endless.showsDot, live.showsDot);
    if ((!endless.opensWindow && !live.opensWindow) || std::exchange(hall.haveShowPopAward, true)) return;
    hall.pops.addPopQueueLayer(Pop::TotalLenAward,
                               {{"endlessState", int(endless.opensWindow)}, {"surviveState", int(live.opensWindow)}});
}

void firstRecharge(HallPanel& hall, const Json& data) {
    if (PD::switches.first_rechange && isZero(data["firGiftPopup"])) hall.pops.addPopQueueLayer(Pop::FirstRechange);
}

void sevenDays(HallPanel& hall, const Json& data) {
    const Json& event = data["noviceRemain"];
    PD::day7Icon = {event["switch"].flag(), event["tips"].flag()};
    hall.showDay7();
    if (PD::day7Icon.onoff && isNamedPosterDue("Day7Happy", isZero(event["dailyPopup"])))
        queueUnlessLocked(hall, Pop::Day7Happy, Func::ActDay7Happy);
}

void starWelfare(HallPanel& hall, const Json& data) { hall.showDot("btn_addstar", isOn(data["star_status"])); }

void wishPool(HallPanel& hall, const Json& data) {
    const Json& pool = data["skin_lottery"];
    PD::limitedSkinLotteryOpenState = int(pool["status"].integer());
    const bool open = isOn(pool["status"]);
    hall.bg.setVisible("btn_limitSkinLottery", open);
    if (!open) return;
    if (PD::secondsUntil(PD::limitedSkinLotteryMainData["ends"].integer()) == 0) AM::getLimitedSkinLotteryData();
    if (isNamedPosterDue("LimitedSkinLottery", isOn(pool["show"])))
        queueUnlessLocked(hall, Pop::LimitedSkinLottery, Func::ActLimitSkinLottery);
}

void lengthActivity(HallPanel& hall, const Json& data) {
    PD::setLengthActData(data["lengthAct"]);
    hall.bg.setVisible("btn_lenghtAct", isOn(PD::lengthActData["status"]));
}

void skinHouse(HallPanel&, const Json& data) {
    PD::setSkinTips(data["skinTips"]);
    Events::dispatch(TM::UPDATE_SKINSHOP);
}

void following(HallPanel&, const Json& data) {
    PD::ConcernWX& account = PD::concernWXData;
    account.isGuide = data["wxGiftBag"]["isGuide"].flag(account.isGuide);
    account.isReceive = data["wxGiftBag"]["isReceive"].flag(account.isReceive);
    Events::dispatch(TM::UPDATE_CONCERN_WX);
}

void vipLevel(HallPanel&, const Json& data) {
    PD::VIPConfigInfo = data["vvip"];
    Events::dispatch(TM::UPDATE_VIP_PRIVILEGE);
}

void foodPoster(HallPanel& hall, const Json& data) {
    const bool runs = PD::pigOpenState.status == PD::PigOpenState::running && PM.advOpen;
    if (isPosterDue("fineFoodPopup_", isZero(data["fineFoodPopup"])) && runs)
        queueUnlessLocked(hall, Pop::PigNotice, Func::ActFood);
}

void moonPalace(HallPanel& hall, const Json& data) {
    const Json& event = data["zqAct"];
    PD::moonActIcon = {event["switch"].flag(), event["tips"].flag()};
    Events::dispatch(TM::UPDATE_MOONACTIVITY_RED_POINT);
    if (PD::moonActIcon.onoff && isPosterDue("moonActPopup_", isZero(event["dailyPopup"])))
        queueUnlessLocked(hall, Pop::MoonNotice, Func::ActMidAutumnFestival);
}

void activityCentre(HallPanel& hall, const Json& data) {
    if (isOn(data["act_popup_show"])) queueUnlessLocked(hall, Pop::ActivityNotice, Func::ActActiveCenter);
}

void rankRewards(HallPanel& hall, const Json&) {
    const PD::RankRewards& endless = PD::WJRankRewad;
    for (const auto& [held, pop] : {std::pair{&endless.month, Pop::RankAwardY},
                                    {&endless.week, Pop::RankAwardZ},
                                    {&endless.daily, Pop::RankAwardR},
                                    {&PD::carnival.reward, Pop::RankAwardSC}})
        if (hasFields(*held)) hall.pops.addPopQueueLayer(pop);
}

// After the first, the third and the fifth advert of a day the hall offers to be rid of them.
void offerVip(HallPanel& hall) {
    const int watched = PD::todayWatchAd.times;
    const int shown = int(Json(AM::getLocalData("pop_vip_" + PD::user.accid, "0")).integer());
    for (int after : {5, 3, 1}) {
        if (watched >= after && shown < after) return hall.pops.addPopQueueLayer(Pop::VipMain);
    }
}

void vipReminders(HallPanel& hall, const Json& data) {
    enum { runsOut = 1, isOver = 2 };
    if (!PD::showVipEntrance.flag()) return;
    const std::string today = dayOfMonth();
    const bool over = AM::getLocalData("vip_expire_popup_" + PD::user.accid) == today;
    const bool ending = !over && AM::getLocalData("vip_popup_type_" + PD::user.accid) == today;
    if (over || ending) hall.pops.addPopQueueLayer(Pop::VipTimeEnd, over ? isOver : runsOut);
    Events::dispatch(TM::UPDATE_VIP_GET_AWARD, data["vipRewardTips"].flag());
    if (ending || PD::user.isVip) return;
    if (AM::getLocalData("enter_vip_" + PD::user.accid, "0") != today) Events::dispatch(TM::UPDATE_VIP_ENTER, true);
    offerVip(hall);
}

void mail(HallPanel&, const Json& data) {
    if (data["mail_tips"].flag()) Events::dispatch(TM::UPDATE_MAIL_RED_POINT, true);
}

void soulSnake(HallPanel&, const Json& data) {
    if (data["snake_feed"].isSet())
        Events::dispatch(TM::UPDATE_SOULSNAKE_AWARD_TIMES, isOn(data["snake_feed"]["tips"]));
}

void social(HallPanel&, const Json& data) {
    PD::socialAchievementTips = data["socialAchievementTips"].flag();
    PD::friendRelationApplyTips = data["friendRelationApplyTips"].flag();
    Events::dispatch(TM::UPDATE_SJ_TIMES);
}

void exclusiveOffer(HallPanel& hall, const Json&) {
    if (PD::checkAutoPopPanel("special_gift_bag")) hall.pops.addPopQueueLayer(Pop::ExclusiveOffer);
}

// By what the last answer said of the draw; this one's is stored below.
void luckyPoster(HallPanel& hall, const Json&) {
    const std::string kDay = "POP_LUCKYXUNBAO";
    if (PD::luckLotteryConfig.popupStatus != kOn || AM::isToday(AM::getLocalData(kDay))) return;
    AM::saveLocalData(kDay, AM::today());
    hall.pops.addPopQueueLayer(Pop::LuckyXunbao);
}

void invitation(HallPanel& hall, const Json&) {
    hall.bg.setVisible("btn_invite", PM.inviteShowYunkong && PM.inviteStatusPhp);
}

void oneYuan(HallPanel& hall, const Json& data) {
    const Json& offer = data["yi_yuan"];
    const bool open = isOn(offer["status"]) && PD::oneRecharge;
    hall.bg.setVisible("btn_oneYuan", open);
    if (!open) return;
    hall.showDot("btn_oneYuan", isOn(offer["tips"]));
    if (offer["popup"].isSet()) hall.pops.addPopQueueLayer(Pop::OneRechange);
    hall.showOneYuanTime(offer["unlock"].isSet() ? std::nullopt
                                                 : std::optional(PD::deadlineIn(offer["surplus"].integer())));
}

void luckyDraw(HallPanel& hall, const Json& data) {
    PD::setLuckLotteryConfig(data["luckLottery"]);
    hall.bg.setVisible("btn_luckyXunbao", PD::luckLotteryConfig.status == kOn);
}

void tracking(HallPanel& hall, const Json&) {
    const Json& asked = PM.tracking.trackingRequestData;
    if (asked["show"].flag()) hall.pops.addPopQueueLayer(Pop::Permission, asked);
}

using Step = void (*)(HallPanel& hall, const Json& data);
constexpr Step kSteps[] = {
    blackHoleSeason, tier,          bestScores, treasure,       carnival,    divination,     seasonRewards, blindBox,
    dailyLength,     firstRecharge, sevenDays,  starWelfare,    wishPool,    lengthActivity, skinHouse,     following,
    vipLevel,        foodPoster,    moonPalace, activityCentre, rankRewards, vipReminders,   soulSnake,     social,
    exclusiveOffer,  luckyPoster,   invitation, oneYuan,        luckyDraw,   tracking,       mail};

// The server tells each until the next request names it.
std::string seenRewardsKey() { return "rankSeen_" + PD::user.accid; }

// Booked now, and shown when the hall comes to it. The login has counted what was won before it.
void creditRankRewards(const Json& rewards) {
    Json seen = Json::parse(AM::getLocalData(seenRewardsKey(), "{}"));
    auto book = [&](Json& held, const char* period) {
        const Json& of = rewards[period]["of"];
        if (!hasFields(rewards[period]) || (of.exists() && of == seen[period])) return;
        if (of.exists()) AM::saveLocalData(seenRewardsKey(), seen.set(period, of).dump());
        held = rewards[period];
        AM::setAwardData(held, !PM.isFirstToHall);
        BD::scheduleReload();  // one that is on its way may know of it, or not
    };
    book(PD::WJRankRewad.month, "month");
    book(PD::WJRankRewad.week, "week");
    book(PD::WJRankRewad.daily, "daily");
}

// Nobody knows yet whether the next match is the player's first.
PD::ResetAtLogin unknown([] { PD::user.endlessPlayCount = -1; });

// What belongs to the player, also when the hall has been left meanwhile.
void storeForPlayer(const Json& data) {
    PD::setHasNewFans(isOn(data["new_fans"]));
    PD::user.topScoreInDJ = data["endlessMaxLen"].number();
    PD::user.topScoreInSC = data["liveMaxScore"].number();
    PD::user.endlessPlayCount = int(data["endless_play"].integer());
    PD::updatePigOpenState(data["food"]);
    PD::setNewHeadId(int(data["newAvatarTips"].integer()));
    PM.inviteStatusPhp = isOn(data["inviteActivity"]["status"]);
    creditRankRewards(data["endless_rank_rewad"]);
    PD::matchStage = int(data["matchStage"].integer(PD::matchStage));  // a season may have ended since the login
    const Json &rank = data["match"]["rank"], &season = data["blackHole"];
    if (!rank.isSet()) return;
    PD::setRank(int(rank["id"].integer()), int(rank["star"].integer()));
    PD::user.seasonSwitch = season["switch"].flag();
    PD::user.season_startTime = season["startTime"].integer();
    PD::user.season_endTime = season["endTime"].integer();
}
}  // namespace

void Refresh::refushHall() {
    const bool told = PD::user.endlessPlayCount >= 0;  // since the login
    if (told) hall_.button("modeWj").setText("num", bestScoreText(PD::user.topScoreInDJ));
    request(true);
}

void Refresh::blockTouches(bool on) {
    hall_.blockTouches(on);
    Hall::setLoading(on);
}

// The player waits for the first try alone; further ones go on beside the play.
void Refresh::request(bool shielded) {
    if (shielded) blockTouches(true);
    hall_.after(0, [this, shielded] {
        PD::setHasShareReward(false, {});
        auto lost = std::make_shared<bool>(false);
        const int patience = hall_.after(kReplyTimeoutSeconds, [=, this] {
            *lost = true;
            retry(0, shielded);
        });
        auto answered = [=, this, hall = Weak<Node>(&hall_)](const Reply& reply) {
            if (reply.ok()) storeForPlayer(reply.data());
            if (!isValid(hall) || *lost) return;
            hall_.cancel(patience);
            if (!reply.ok()) return retry(kRetrySeconds, shielded);
            if (shielded) blockTouches(false);
            applyReply(reply.data());
        };
        const Json seen = Json::parse(AM::getLocalData(seenRewardsKey(), "{}"));
        Machine::requestMsg("refresh_hall", {{"rankSeen", seen}}, answered,
                            {.withAnimi = shielded, .forceCallBack = true});
    });
}

void Refresh::retry(double later, bool shielded) {
    if (shielded) blockTouches(false);
    hall_.after(later, [this] { request(false); });
}

void Refresh::applyReply(const Json& data) {
    for (Step step : kSteps) step(hall_, data);
    hall_.sortBtns();
    AM::showNextPop();
}

void Refresh::showTier() { tier(hall_, {}); }

void Refresh::updateSignState() {
    if (!PD::state.sign_pop && PD::switches.sign && SignDataMg::open()) hall_.pops.addPopQueueLayer(Pop::Sign);
    hall_.bg.setVisible("btn_sign", PD::switches.sign);
    hall_.showDot("btn_sign", SignDataMg::hasRedDot());
    hall_.sortBtns();
}

// Into the next match, or the hall's windows may open.
void Refresh::finishRouting() {
    AM::realNameCallBack();
    hall_.after(kRoutingSeconds, [this] {
        hall_.pops.awaitsRouting = false;
        AM::showNextPop();
    });
}

void Refresh::requestReadName() {
    const SalesChannel* channel = Parameters::channel(PM.phoneType);
    if (channel && channel->noRealName) return finishRouting();
    hall_.pops.awaitsRouting = true;
    Machine::requestMsg("getIdentifyInfo", {}, ifValid(&hall_, [this](const Reply& reply) {
                            constexpr int kNotVerified = 0, kMinorAsked = 3, kAdultAsked = 4;
                            if (!reply.ok()) return finishRouting();
                            const int status = int(reply.data()["status"].integer(PD::ReadNameInfo::kUnknown));
                            PD::readNameInfo.status = status;
                            if (status != kNotVerified && status != kMinorAsked && status != kAdultAsked)
                                return finishRouting();
                            hall_.pops.awaitsRouting = false;
                            hall_.pops.addPopQueueLayer(Pop::RealName);
                            AM::showNextPop();
                        }));
}
