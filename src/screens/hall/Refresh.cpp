/*
 * Fetches the hall's data from the server and spreads it over the player's state, the hall's nodes
 * and the queue of pop-ups. `refushHall` starts a request; its reply first goes to
 * `storeForPlayer`, then `applyReply` runs the steps of `kSteps`, which read both the reply and
 * the state just stored. The steps only queue windows, and the queue is started after the last
 * one. A failed or late reply leads to another attempt in the background. The sign-in state and
 * the real-name check run apart from this and share the same queue.
 */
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
#include "src/player/Given.h"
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
// In the popup fields, 0 is the request to show a window. A missing or null field must not count
// as 0, or each reply without the field would queue the window.
bool isZero(const Json& value) { return value.exists() && !value.isNull() && value.integer(-1) == 0; }
bool hasFields(const Json& record) { return record.isObject() && record.size() > 0; }
std::string dayOfMonth() { return std::to_string(PD::gameTime().day); }

// A reward that needs an ad gets only a red dot, and only if there are ads.
struct Reminder {
    // For a due reward that needs an ad, the dot shows if ads are available and the window stays
    // closed. Without the need for an ad, both are true. If nothing is due, both are false.
    Reminder(const Json& isDue, const Json& needsAd)
        : showsDot(isDue.flag() && (PM.advOpen || !needsAd.flag())), opensWindow(isDue.flag() && !needsAd.flag()) {}
    bool showsDot;
    bool opensWindow;
};

// A poster stays due from the server's request until it has been shown. Meanwhile, the device stores "0" for it.
bool isPosterDue(const std::string& key, bool requested) {
    const std::string accountKey = key + PD::user.accid;
    // With nothing stored, the default "1" means not due. Once the server has asked, the stored
    // "0" keeps the poster due in later replies that don't ask again, also after a restart.
    const bool due = AM::getLocalData(accountKey, "1") == "0" || requested;
    if (due) AM::saveLocalData(accountKey, "0");
    return due;
}
// The same for posters that PopUps.h registers by name.
bool isNamedPosterDue(const std::string& name, bool requested) {
    // The openers in PopQueue.cpp end this state with `recordNeedShowPop(name, false)`.
    const bool due = requested || PD::needShowPop(name);
    if (due) PD::recordNeedShowPop(name, true);
    return due;
}

void queueUnlessLocked(HallPanel& hall, int pop, int feature) {
    // A locked feature keeps its poster out of the queue, but the due mark stored before this call
    // remains. The poster can thus appear at a refresh after the unlocking.
    if (!Hall::isButtonLock(feature, true)) hall.pops.addPopQueueLayer(pop);
}

// --- Scores and rank
void showBlackHoleSeason(HallPanel& hall, const Json& data) {
    // When a season has just been settled, the new season's number in the settlement takes
    // precedence over the general one.
    const Json& settled = data["blackHoleMatchSettle"]["newSeason"]["seasonId"];
    hall.showBlackHoleSeason(settled.isSet() ? settled : data["blackHole"]["seasonId"]);
}

// Reads the stored rank, not the reply, so `showTier` can call it with an empty one. In a refresh,
// `storeForPlayer` has updated the rank before.
void showRank(HallPanel& hall, const Json&) {
    hall.showSeason();
    // The layout has rows of three and of five stars. For other tiers, it shows their number.
    constexpr int kShortRow = 3, kLongRow = 5;
    const HonorTier& tier = PD::getHonorInfoById(PD::getRankId());
    const int stars = PD::user.star;
    hall.bg.setPicture("head/rank/icon", tier.icon_name);
    hall.bg.setText("head/rank/tier", tier.name);
    hall.bg.setVisible("head/rank/star_3", tier.star == kShortRow);
    hall.bg.setVisible("head/rank/star_5", tier.star == kLongRow);
    hall.bg.setVisible("head/rank/star_n", tier.star != kShortRow && tier.star != kLongRow);
    hall.bg.setText("head/rank/star_n/num", "x" + std::to_string(stars));
    if (tier.star == kShortRow || tier.star == kLongRow) {
        // Lights the stars from the left. In a tier of 5 with 2 stars, star_1 and star_2 get the
        // bright picture and star_3 to star_5 the other one.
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

void showBestScores(HallPanel& hall, const Json& data) {
    const Json& scores = data["hall_rank_info"];
    hall.button("modeWj").setText("num", bestScoreText(scores["endless"]));
    // Both survival cards get the text, then the number is hidden on `modeSc`, so it can be seen
    // on `modeSc_big` alone.
    for (const char* card : {"modeSc", "modeSc_big"})
        hall.button(card).setText("num", bestScoreText(scores["survival"]));
    hall.button("modeSc").setVisible("num", false);
}

// --- Entrances, their red dots, and the windows that are due
void storeTreasure(HallPanel&, const Json& data) { PD::setTreasureBaseData(data["treasure"]); }

void updateCarnival(HallPanel&, const Json& data) {
    Events::dispatch(TM::UPDATE_SANKE_CARNIVAL_REDPOINT, data["carnivalTips"].flag());
    // The tips and the season are stored before the activity centre's events go out, so the
    // listeners find the data of this reply.
    PD::activityTips = PD::given::object(data["carnivalSeasonTips"]);
    PD::setActivityData(data["carnivalSeason"]);
    Events::dispatch(TM::UPDATE_ACTCENTER, PD::activityRedpoint());
    Events::dispatch(TM::UPDATE_TXZENTER_REDPOINT);
}

// The server's switch for all players decides whether the house is open, not this reply.
void updateDivination(HallPanel& hall, const Json& data) {
    const Json& act = data["divinationAct"];
    const bool open = act.isSet() && PD::zhanbuActiveOpen;
    hall.bg.setVisible("btn_zhanbu", open);
    if (!open) return;
    PD::divinationStage = act["stage"];
    Events::dispatch(TM::UPDATE_DIVINATION_RED_POINT, Reminder(act["tips"], act["forAdvert"]).showsDot);
    // The lock holds back the window alone. The entrance and its red dot have been updated by now.
    if (Hall::isButtonLock(Func::ActLockHouse, true)) return;
    // Remembers the request on the device, because the server may not repeat it. The opener of
    // LuckHouse clears it.
    if (isZero(act["popup"])) AM::saveLocalData("luckHousePop", "1");
    if (AM::getLocalData("luckHousePop") == "1") hall.pops.addPopQueueLayer(Pop::LuckHouse);
}

void queueSeasonRewards(HallPanel& hall, const Json& data) {
    // The settlement itself travels as the entry's data and ends up in the season panel, so
    // nothing has to be stored for it.
    if (hasFields(data["matchSettle"])) hall.pops.addPopQueueLayer(Pop::SaijiReward, data["matchSettle"]);
    if (hasFields(data["blackHoleMatchSettle"]))
        hall.pops.addPopQueueLayer(Pop::DevourSaijiReward, data["blackHoleMatchSettle"]);
}

void updateBlindBox(HallPanel& hall, const Json& data) {
    hall.bar.setRBBtnRedPoingVisible(ButtonBar::manghe,
                                     Reminder(data["lotteryTips"], data["lotteryForAdvert"]).showsDot);
}

void updateDailyLength(HallPanel& hall, const Json& data) {
    const Reminder endless(data["endlessDailyReward"], data["endlessForAdvert"]);
    const Reminder live(data["liveDailyReward"], data["liveForAdvert"]);
    hall.setDailyRewards(endless.showsDot, live.showsDot);
    // The window is queued at most once for this hall, while the red dots follow each reply. One
    // window covers both modes, and its data says which of them has a reward.
    if (hall.haveShowPopAward || (!endless.opensWindow && !live.opensWindow)) return;
    hall.haveShowPopAward = true;
    hall.pops.addPopQueueLayer(Pop::TotalLenAward,
                               {{"endlessState", int(endless.opensWindow)}, {"surviveState", int(live.opensWindow)}});
}

void queueFirstRecharge(HallPanel& hall, const Json& data) {
    if (PD::switches.first_rechange && isZero(data["firGiftPopup"])) hall.pops.addPopQueueLayer(Pop::FirstRechange);
}

void updateSevenDays(HallPanel& hall, const Json& data) {
    const Json& event = data["noviceRemain"];
    PD::day7Icon = {event["switch"].flag(), event["tips"].flag()};
    hall.showDay7();
    // The switch is tested first, so a request that comes while the event is off isn't recorded as
    // due.
    if (PD::day7Icon.onoff && isNamedPosterDue("Day7Happy", isZero(event["dailyPopup"])))
        queueUnlessLocked(hall, Pop::Day7Happy, Func::ActDay7Happy);
}

void updateStarWelfare(HallPanel& hall, const Json& data) { hall.showDot("btn_addstar", isOn(data["star_status"])); }

void updateWishPool(HallPanel& hall, const Json& data) {
    const Json& pool = data["skin_lottery"];
    PD::limitedSkinLotteryOpenState = int(pool["status"].integer());
    const bool open = isOn(pool["status"]);
    hall.bg.setVisible("btn_limitSkinLottery", open);
    if (!open) return;
    // If no time is left until the stored end, the stored details are out of date and are
    // requested again.
    if (PD::secondsUntil(PD::limitedSkinLotteryMainData["ends"].integer()) == 0) AM::getLimitedSkinLotteryData();
    if (isNamedPosterDue("LimitedSkinLottery", isOn(pool["show"])))
        queueUnlessLocked(hall, Pop::LimitedSkinLottery, Func::ActLimitSkinLottery);
}

void updateLengthEvent(HallPanel& hall, const Json& data) {
    PD::setLengthActData(data["lengthAct"]);
    hall.bg.setVisible("btn_lenghtAct", isOn(PD::lengthActData["status"]));
}

void updateSkinHouse(HallPanel&, const Json& data) {
    PD::setSkinTips(data["skinTips"]);
    Events::dispatch(TM::UPDATE_SKINSHOP);
}

void updateFollowing(HallPanel&, const Json& data) {
    PD::ConcernWX& account = PD::concernWXData;
    // The old value serves as the default, so a reply without these fields doesn't reset what is
    // known about the account.
    account.isGuide = data["wxGiftBag"]["isGuide"].flag(account.isGuide);
    account.isReceive = data["wxGiftBag"]["isReceive"].flag(account.isReceive);
    Events::dispatch(TM::UPDATE_CONCERN_WX);
}

void updateVipLevel(HallPanel&, const Json& data) {
    PD::VIPConfigInfo = PD::given::object(data["vvip"]);
    Events::dispatch(TM::UPDATE_VIP_PRIVILEGE);
}

void queueFarmPoster(HallPanel& hall, const Json& data) {
    const bool runs = PD::pigOpenState.status == PD::PigOpenState::running && PM.advOpen;
    // The due check comes first on purpose of order: it records the server's request even if the
    // farm is closed or there are no ads. The poster can then appear once both conditions hold.
    if (isPosterDue("fineFoodPopup_", isZero(data["fineFoodPopup"])) && runs)
        queueUnlessLocked(hall, Pop::PigNotice, Func::ActFood);
}

void updateMoonPalace(HallPanel& hall, const Json& data) {
    const Json& event = data["zqAct"];
    PD::moonActIcon = {event["switch"].flag(), event["tips"].flag()};
    Events::dispatch(TM::UPDATE_MOONACTIVITY_RED_POINT);
    if (PD::moonActIcon.onoff && isPosterDue("moonActPopup_", isZero(event["dailyPopup"])))
        queueUnlessLocked(hall, Pop::MoonNotice, Func::ActMidAutumnFestival);
}

void queueActivityNotice(HallPanel& hall, const Json& data) {
    if (isOn(data["act_popup_show"])) queueUnlessLocked(hall, Pop::ActivityNotice, Func::ActActiveCenter);
}

// Works from the rewards that `creditRankRewards` stored, not from the reply. A reward that
// arrived while the hall was being left is still there and gets queued at the next refresh. A
// second entry of the same kind replaces the first.
void queueRankRewards(HallPanel& hall, const Json&) {
    const PD::RankRewards& endless = PD::WJRankRewad;
    for (const auto& [reward, pop] : {std::pair{&endless.month, Pop::RankAwardY},
                                      {&endless.week, Pop::RankAwardZ},
                                      {&endless.daily, Pop::RankAwardR},
                                      {&PD::carnival.reward, Pop::RankAwardSC}})
        if (hasFields(*reward)) hall.pops.addPopQueueLayer(pop);
}

// Offers VIP after the first, the third and the fifth ad of a day.
void offerVip(HallPanel& hall) {
    const int watched = PD::todayWatchAd.times;
    const int shown = int(Json(AM::getLocalData("pop_vip_" + PD::user.accid, "0")).integer());
    // The highest step comes first, so several steps passed at once give one offer. With 4 ads
    // watched and an offer stored at 1, step 5 fails because 4 < 5, and step 3 queues the window.
    // Once 4 is stored, nothing follows until the fifth ad.
    for (int adCount : {5, 3, 1}) {
        if (watched >= adCount && shown < adCount) return hall.pops.addPopQueueLayer(Pop::VipMain);
    }
}

void updateVip(HallPanel& hall, const Json& data) {
    enum { expiring = 1, expired = 2 };
    if (!PD::showVipEntrance.flag()) return;
    const std::string today = dayOfMonth();
    const bool hasEnded = AM::getLocalData("vip_expire_popup_" + PD::user.accid) == today;
    // The end of the VIP time outranks the warning before it, so the reminder gets a single
    // `kind`.
    const bool endsSoon = !hasEnded && AM::getLocalData("vip_popup_type_" + PD::user.accid) == today;
    if (hasEnded || endsSoon) hall.pops.addPopQueueLayer(Pop::VipTimeEnd, hasEnded ? expired : expiring);
    Events::dispatch(TM::UPDATE_VIP_GET_AWARD, data["vipRewardTips"].flag());
    // Neither a member nor a player who has just been warned gets the general offer.
    if (endsSoon || PD::user.isVip) return;
    if (AM::getLocalData("enter_vip_" + PD::user.accid, "0") != today) Events::dispatch(TM::UPDATE_VIP_ENTER, true);
    offerVip(hall);
}

void updateMail(HallPanel&, const Json& data) {
    // Can only switch the dot on. A reply without new mail leaves the dot as it is.
    if (data["mail_tips"].flag()) Events::dispatch(TM::UPDATE_MAIL_RED_POINT, true);
}

void updateSoulSnake(HallPanel&, const Json& data) {
    if (data["snake_feed"].isSet())
        Events::dispatch(TM::UPDATE_SOULSNAKE_AWARD_TIMES, isOn(data["snake_feed"]["tips"]));
}

void updateRelations(HallPanel&, const Json& data) {
    PD::socialAchievementTips = data["socialAchievementTips"].flag();
    PD::friendRelationApplyTips = data["friendRelationApplyTips"].flag();
    Events::dispatch(TM::UPDATE_SJ_TIMES);
}

void queueExclusiveOffer(HallPanel& hall, const Json&) {
    // Queues without looking at the offer's data. The opener checks the registration again, and
    // also whether the data has arrived.
    if (PD::checkAutoPopPanel("special_gift_bag")) hall.pops.addPopQueueLayer(Pop::ExclusiveOffer);
}

// Uses the settings from the previous reply. `updateLuckyDraw` stores the new ones later.
void queueLuckyDrawPoster(HallPanel& hall, const Json&) {
    const std::string kDay = "POP_LUCKYXUNBAO";
    if (PD::luckLotteryConfig.popupStatus != kOn || AM::isToday(AM::getLocalData(kDay))) return;
    // The day is stored when the poster is queued, not when it is shown, so further refreshes on
    // the same day don't queue it again.
    AM::saveLocalData(kDay, AM::today());
    hall.pops.addPopQueueLayer(Pop::LuckyXunbao);
}

void updateInvitation(HallPanel& hall, const Json&) {
    // Two sources must agree: a setting of the app and the status that `storeForPlayer` took from
    // this reply.
    hall.bg.setVisible("btn_invite", PM.inviteShowYunkong && PM.inviteStatusPhp);
}

void updateOneYuanOffer(HallPanel& hall, const Json& data) {
    const Json& offer = data["yi_yuan"];
    const bool open = isOn(offer["status"]) && PD::oneRecharge;
    hall.bg.setVisible("btn_oneYuan", open);
    if (!open) return;
    hall.showDot("btn_oneYuan", isOn(offer["tips"]));
    if (offer["popup"].isSet()) hall.pops.addPopQueueLayer(Pop::OneRechange);
    // An offer that is already unlocked has no countdown. Otherwise the remaining time becomes a
    // fixed deadline, which doesn't shift while the hall stays open.
    hall.showOneYuanTime(offer["unlock"].isSet() ? std::nullopt
                                                 : std::optional(PD::deadlineIn(offer["surplus"].integer())));
}

void updateLuckyDraw(HallPanel& hall, const Json& data) {
    PD::setLuckLotteryConfig(data["luckLottery"]);
    hall.bg.setVisible("btn_luckyXunbao", PD::luckLotteryConfig.status == kOn);
}

void queueTrackingQuestion(HallPanel& hall, const Json&) {
    const Json& question = PM.tracking.trackingRequestData;
    // The question travels with the entry, and `showPermission` hands it to the panel.
    if (question["show"].flag()) hall.pops.addPopQueueLayer(Pop::Permission, question);
}

// Each step handles a part of the reply, in this order.
using Step = void (*)(HallPanel& hall, const Json& data);
// The order doesn't decide which window opens first, because the queue sorts by kind. It matters
// where a step uses what another one stores, as with the two steps for the lucky draw.
constexpr Step kSteps[] = {showBlackHoleSeason, showRank,
                           showBestScores,      storeTreasure,
                           updateCarnival,      updateDivination,
                           queueSeasonRewards,  updateBlindBox,
                           updateDailyLength,   queueFirstRecharge,
                           updateSevenDays,     updateStarWelfare,
                           updateWishPool,      updateLengthEvent,
                           updateSkinHouse,     updateFollowing,
                           updateVipLevel,      queueFarmPoster,
                           updateMoonPalace,    queueActivityNotice,
                           queueRankRewards,    updateVip,
                           updateSoulSnake,     updateRelations,
                           queueExclusiveOffer, queueLuckyDrawPoster,
                           updateInvitation,    updateOneYuanOffer,
                           updateLuckyDraw,     queueTrackingQuestion,
                           updateMail};

// Key of the ranking rewards that were credited. The server sends a reward until a request names it.
std::string seenRewardsKey() { return AM::serverKey("rankSeen_"); }

// Credits the rewards now. The hall shows them later. After a login, the balance already includes them.
void creditRankRewards(const Json& rewards) {
    // Holds one round for each period, so a new weekly reward doesn't affect the monthly or daily
    // record.
    Json seen = PD::given::object(Json::parse(AM::getLocalData(seenRewardsKey(), "{}")));
    auto credit = [&](Json& pending, const char* period) {
        const Json& round = rewards[period]["of"];
        // Skips a round that was credited before, for example when a reply is repeated because the
        // request that names the round hasn't reached the server. A reward without a round can't
        // be recognized and is credited each time it comes.
        if (!hasFields(rewards[period]) || (round.exists() && round == seen[period])) return;
        // `set` also updates `seen` itself, so the next period is saved together with this one
        // instead of overwriting it.
        if (round.exists()) AM::saveLocalData(seenRewardsKey(), seen.set(period, round).dump());
        pending = rewards[period];
        // The second argument says whether to add the reward to the balance. It is false on the
        // first visit after a login, when the balance has it already. `pending` is filled in both
        // cases, so the window is shown either way.
        AM::setAwardData(pending, !PM.isFirstToHall);
        BD::scheduleReload();  // a load that is already running may or may not include the reward
    };
    credit(PD::WJRankRewad.month, "month");
    credit(PD::WJRankRewad.week, "week");
    credit(PD::WJRankRewad.daily, "daily");
}

// After a login, the number of endless matches is unknown until the first reply.
PD::ResetAtLogin resetPlayCount([] { PD::user.endlessPlayCount = -1; });

// Stores the player's data. Also called if the hall has been left meanwhile.
void storeForPlayer(const Json& data) {
    PD::setHasNewFans(isOn(data["new_fans"]));
    PD::user.topScoreInDJ = data["endlessMaxLen"].number();
    PD::user.topScoreInSC = data["liveMaxScore"].number();
    PD::user.endlessPlayCount = int(data["endless_play"].integer());
    PD::updatePigOpenState(data["food"]);
    PD::setNewHeadId(int(data["newAvatarTips"].integer()));
    PM.inviteStatusPhp = isOn(data["inviteActivity"]["status"]);
    // Must run before the steps, because `queueRankRewards` looks at the rewards stored here.
    creditRankRewards(data["endless_rank_rewad"]);
    PD::matchStage = int(data["matchStage"].integer(PD::matchStage));  // a season may have ended since the login
    const Json &rank = data["match"]["rank"], &season = data["blackHole"];
    // Without a rank in the reply, the stored rank and season times stay as they were.
    if (!rank.isSet()) return;
    PD::setRank(int(rank["id"].integer()), int(rank["star"].integer()));
    PD::user.seasonSwitch = season["switch"].flag();
    PD::user.season_startTime = season["startTime"].integer();
    PD::user.season_endTime = season["endTime"].integer();
}
}  // namespace

void Refresh::refushHall() {
    const bool isBestScoreKnown = PD::user.endlessPlayCount >= 0;  // by a reply since the login
    // Shows the stored score at once, so the card isn't without it until the reply comes.
    if (isBestScoreKnown) hall_.button("modeWj").setText("num", bestScoreText(PD::user.topScoreInDJ));
    request(true);
}

// Changes the hall's touch block and the general loading state together, so each call with true
// needs a later one with false. The reply and `retry` see to that.
void Refresh::blockTouches(bool on) {
    hall_.blockTouches(on);
    Hall::setLoading(on);
}

// Only the first attempt blocks the hall. Further ones run in the background.
void Refresh::request(bool blocksHall) {
    if (blocksHall) blockTouches(true);
    hall_.after(0, [this, blocksHall] { sendRequest(blocksHall); });
}

void Refresh::sendRequest(bool blocksHall) {
    PD::setHasShareReward(false, {});
    // The flag is shared by the timer and the reply's callback. Both copy their captures, so a
    // plain bool would leave the reply with its old value.
    auto hasTimedOut = std::make_shared<bool>(false);
    const int timeoutTimer = hall_.after(kReplyTimeoutSeconds, [=, this] {
        *hasTimedOut = true;
        retry(0, blocksHall);
    });
    auto onReply = [=, this, hall = Weak<Node>(&hall_)](const Reply& reply) {
        // The order matters. The data is stored even if the reply is late or the hall is gone,
        // since a reward in it must not be lost. Members may be used only after the check of
        // `hall`, because this object may be gone with it. A late reply stops there, as the timer
        // has already started another attempt.
        if (reply.ok()) storeForPlayer(reply.data());
        if (!isValid(hall) || *hasTimedOut) return;
        // Otherwise the timer would start a second request although this one was answered.
        hall_.cancel(timeoutTimer);
        // A failure can come back at once, so the next attempt waits 3 seconds. After a timeout
        // the wait has already happened, hence the delay of 0 there.
        if (!reply.ok()) return retry(kRetrySeconds, blocksHall);
        if (blocksHall) blockTouches(false);
        applyReply(reply.data());
    };
    // Names the credited rounds, which lets the server stop sending them. They are read again for
    // each attempt, since a late reply may have added some.
    const Json seen = Json::parse(AM::getLocalData(seenRewardsKey(), "{}"));
    Machine::requestMsg("refresh_hall", {{"rankSeen", seen}}, onReply,
                        {.withAnimi = blocksHall, .forceCallBack = true});
}

void Refresh::retry(double delaySeconds, bool blocksHall) {
    // Lifts the block before waiting, so the player can use the hall during the retries. These
    // pass false and so never block or unblock it.
    if (blocksHall) blockTouches(false);
    hall_.after(delaySeconds, [this] { request(false); });
}

void Refresh::applyReply(const Json& data) {
    // Runs all steps before the queue starts. If it started earlier, a window queued by an early
    // step could open ahead of one with a smaller kind from a later step.
    for (Step step : kSteps) step(hall_, data);
    // The steps have shown and hidden entrances, so the buttons are arranged after them.
    hall_.sortBtns();
    AM::showNextPop();
}

void Refresh::showTier() { showRank(hall_, {}); }

void Refresh::updateSignState() {
    // After the sign-in window has opened once, `sign_pop` keeps it from being queued again. The
    // entrance and its dot are updated regardless.
    if (!PD::state.sign_pop && PD::switches.sign && SignDataMg::isTodayUnclaimed())
        hall_.pops.addPopQueueLayer(Pop::Sign);
    hall_.bg.setVisible("btn_sign", PD::switches.sign);
    hall_.showDot("btn_sign", SignDataMg::hasRedDot());
    hall_.sortBtns();
}

// Sends the player on to a match, or lets the hall open its windows.
void Refresh::finishRouting() {
    AM::realNameCallBack();
    // The queue is released after a short delay, which leaves `realNameCallBack` time to send the
    // player on before a window opens.
    hall_.after(kRoutingSeconds, [this] {
        hall_.pops.awaitsRouting = false;
        AM::showNextPop();
    });
}

void Refresh::requestReadName() {
    const SalesChannel* channel = Parameters::channel(PM.phoneType);
    // A sales channel without the real-name check skips the request and goes straight to the
    // routing.
    if (channel && channel->noRealName) return finishRouting();
    // Holds the queue while the answer is on its way. Otherwise the reply to `refresh_hall` could
    // open windows for a player who is about to be sent to a match.
    hall_.pops.awaitsRouting = true;
    Machine::requestMsg("getIdentifyInfo", {}, ifValid(&hall_, [this](const Reply& reply) {
                            constexpr int kNotVerified = 0, kAdultPending = 3, kMinorPending = 4;
                            // A failed request doesn't hold the player up: the routing goes on
                            // without the form.
                            if (!reply.ok()) return finishRouting();
                            const int status = int(reply.data()["status"].integer(PD::ReadNameInfo::kUnknown));
                            PD::readNameInfo.status = status;
                            if (status != kNotVerified && status != kAdultPending && status != kMinorPending)
                                return finishRouting();
                            // In this branch nobody calls `finishRouting`, so the hold must be
                            // lifted here, or the form just queued would never open.
                            hall_.pops.awaitsRouting = false;
                            hall_.pops.addPopQueueLayer(Pop::RealName);
                            AM::showNextPop();
                        }));
}
