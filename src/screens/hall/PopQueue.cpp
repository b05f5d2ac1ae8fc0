/*
 * Holds the hall's pop-ups in a sorted list and opens them one after another. Code that finds
 * something to show calls `addPopQueueLayer`; `showNext` later takes the first entry and runs its
 * function from `kOpeners`. The result steers the queue: after false the next entry is asked for
 * at once, after true the queue waits until the opened window asks. An opener that returns true
 * without such a window would therefore stop the queue.
 */
#include "src/screens/hall/PopQueue.h"
#include "src/parts/bag/Bag.h"

#include <algorithm>
#include <map>
#include <set>

#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/phone/TrackingConsent.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/RewardPanel.h"
#include "src/features/rewards/UpDress.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"
#include "src/player/PopUps.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/Texts.h"

namespace {
using Func = PD::funcEnums;
enum ActivityPage { themedTurntable = 16, themedRecharge = 17, newYear = 24 };

// New players get only these in their first session.
const std::set<int> kForNewPlayersToo{Pop::RealName,    Pop::WujinOpen,   Pop::ZuiduiOpen,       Pop::SurviveOpen,
                                      Pop::FoodOpen,    Pop::Permission,  Pop::NishangTurntable, Pop::NishangLCLX,
                                      Pop::OneRechange, Pop::MoneyPoster, Pop::DevourSaijiReward};

// Opens a window of the queue. Returns false if there is nothing to show, so that the queue continues at once.
// Otherwise, the window calls AM::showNextPop when it closes.
using Opener = bool (*)(HallPanel& hall, const Json& data);

// A panel that isn't available gives false instead of an attempt to open it, so the queue moves
// on.
bool open(const char* panel, const Json& para = {}) { return Panels::has(panel) && Panels::open(panel, para); }

// The showing is counted after the window has opened, so a poster that failed to open isn't
// counted.
bool openPoster(const char* panel, int actType) {
    if (!open(panel)) return false;
    PD::setPopupTimesByType(actType, 1);
    return true;
}

// If `trackingStatus` is set, there is nothing to ask. Then the result depends on the reward: if
// it is still open, it is requested and true makes the queue wait; if it was already given, false
// lets the queue go on.
bool showPermission(HallPanel&, const Json& data) {
    const auto& tracking = PM.tracking;
    if (tracking.trackingStatus) {
        if (!tracking.trackingAuthorizedReward) AM::getTrackAuthorizedRewards();
        return !tracking.trackingAuthorizedReward;
    }
    // Here the question is still unanswered. A player who already has the reward gets the hint,
    // others get the panel with the question. If the panel can't be created, the empty reference
    // turns into false.
    const char* panel = tracking.trackingAuthorizedReward ? "trackingHintPanel" : "trackingPanel";
    Ref<BaseGame> question = Panels::create(panel, data);
    if (question) MainScene::root()->addChild(question);
    return question;
}

// Shared by two kinds of season: SaijiReward passes game type 1 and DevourSaijiReward passes 2.
// The panel is created and added by hand so that it can be given its own name in the layer.
bool openSeason(int gameType, const Json& settled) {
    Ref<BaseGame> season = Panels::create("MatchSettle", {{"gameType", gameType}, {"data", settled}, {"isJump", true}});
    if (!season) return false;
    season->setName("MatchSettlePanel");
    Panels::layer()->addChild(season);
    return true;
}

// The reward was credited when it arrived (Refresh.cpp).
bool showRankReward(Json& pending, const char* title) {
    // Empties the stored reward while taking it. Otherwise `queueRankRewards` would find it again
    // at the next refresh and show it a second time.
    const Json reward = std::exchange(pending, Json::object());
    return RewardMg::showReward(AM::setAwardData(reward, false),
                                {.node = Panels::layer(),
                                 .order = TM::tier::reward,
                                 .frame = RewardMg::grid,
                                 .callback = UpDressMg::storeAndShowLater(reward["dressInfo"]),
                                 .tipStr = title});
}

bool showCarnivalReward(HallPanel&, const Json&) {
    const Json reward = std::exchange(PD::carnival.reward, Json::object());
    BD::scheduleReload();  // the bag may have been loaded since, and include the reward already
    return AM::showCommonAward(reward, {.tipStr = LG::SCRankingReward});
}

// `kind`: 1: the ad-free time ends soon, 2: it has ended
bool remindOfVip(HallPanel& hall, const Json& kind) {
    if (!Panels::has("VipFreeAdOverPanel")) return false;
    // The answer may come after the hall is gone, and `ifValid` then drops it.
    return Panels::openForDecision("VipFreeAdOverPanel", {{"kind", kind}}, ifValid(&hall, [&hall](const Json& buys) {
                                       if (!buys.isSet()) return;
                                       // The VIP panel opens right here, so a queued VipMain would
                                       // show the same panel again.
                                       hall.pops.removePopQueueLayer(Pop::VipMain);
                                       Panels::open("VipFreeAdPanel");
                                   }));
}

bool openVip(HallPanel&, const Json&) {
    // Stores the number of ads watched today, which `offerVip` compares with its steps. After an
    // offer at 3 ads, the step of 3 is done and the next offer comes at 5.
    AM::saveLocalData("pop_vip_" + PD::user.accid, PD::todayWatchAd.times);
    return open("VipFreeAdPanel");
}

bool openExclusiveOffer(HallPanel&, const Json&) {
    static const std::string kName = "special_gift_bag";
    // The registration is removed after both checks. If the offer's data hasn't arrived yet, the
    // pop-up stays registered and a later refresh can queue it again.
    if (!PD::checkAutoPopPanel(kName) || !PD::specialGiftBagData.isSet()) return false;
    PD::removeAutoPopPanel(kName);
    return open("ExclusiveOffer");
}

bool openSign(HallPanel&, const Json&) {
    if (PD::state.sign_pop) return false;  // the player has already opened it
    // Set before opening, so that `Refresh::updateSignState` doesn't queue the window again, even
    // if it fails to open.
    PD::state.sign_pop = true;
    Hall::openSignPanel();
    return Panels::layer()->child("SignPanel");  // may be absent if it could not be opened
}

// `showNext` looks a kind up with `at`, which throws if there is no row. A new Pop::Kind therefore
// needs a row here before anything queues it.
const std::map<int, Opener> kOpeners{
    {Pop::RealName,
     [](HallPanel&, const Json&) {
         BaseGame* form = Panels::has("ReadNamePanel") ? Panels::open("ReadNamePanel") : nullptr;
         if (form) form->setOrder(TM::tier::loadjz);
         return form != nullptr;
     }},
    {Pop::WujinOpen, [](HallPanel& hall, const Json&) { return hall.locks.unlock(Func::GameEndless); }},
    {Pop::ZuiduiOpen, [](HallPanel& hall, const Json&) { return hall.locks.unlock(Func::GameTeam); }},
    {Pop::SurviveOpen, [](HallPanel& hall, const Json&) { return hall.locks.unlock(Func::DEVOUR); }},
    {Pop::FoodOpen, [](HallPanel& hall, const Json&) { return hall.locks.unlock(Func::ActFood); }},
    {Pop::Permission, showPermission},
    {Pop::TotalLenAward, [](HallPanel&, const Json& states) { return open("LenRewardPanel", states); }},
    {Pop::Sign, openSign},
    {Pop::FirstRechange, [](HallPanel&, const Json&) { return open("FirstRechange"); }},
    {Pop::Day7Happy,
     [](HallPanel&, const Json&) {
         // Ends the due state that `isNamedPosterDue` recorded. Without this, each refresh with
         // the event switched on would queue the poster again.
         PD::recordNeedShowPop("Day7Happy", false);
         return open("Day7NoticePanel", {{"popupId", day7Variant()}});
     }},
    {Pop::PigNotice,
     [](HallPanel&, const Json&) {
         const bool due = AM::getLocalData("fineFoodPopup_" + PD::user.accid) == "0";
         return due && open("PigNoticePanel");  // false if the player has visited the farm since
     }},
    {Pop::MoonNotice, [](HallPanel&, const Json&) { return open("MoonNoticePanel"); }},
    {Pop::NishangTurntable, [](HallPanel&, const Json&) { return openPoster("NiChangNoticePanel", themedTurntable); }},
    {Pop::NewYear, [](HallPanel&, const Json&) { return openPoster("NewYearNoticePanel", newYear); }},
    {Pop::NishangLCLX, [](HallPanel&, const Json&) { return openPoster("NiChangLclxNoticePanel", themedRecharge); }},
    {Pop::LimitedSkinLottery,
     [](HallPanel&, const Json&) {
         // Shows nothing, but clears the due mark, so that later replies don't queue this kind
         // until the server requests it again.
         PD::recordNeedShowPop("LimitedSkinLottery", false);
         return false;
     }},
    {Pop::LuckyXunbao, [](HallPanel&, const Json&) { return open("luckyXunbaoNoticePanel"); }},
    {Pop::LuckHouse,
     [](HallPanel&, const Json&) {
         // Clears the "1" that `updateDivination` stored, so that the next refresh doesn't queue
         // the window again on its own.
         AM::saveLocalData("luckHousePop", "");
         return open("LHPopPanel");
     }},
    {Pop::SaijiReward, [](HallPanel&, const Json& settled) { return openSeason(1, settled); }},
    {Pop::RankAwardY,
     [](HallPanel&, const Json&) { return showRankReward(PD::WJRankRewad.month, LG::hallTip::yuePMJL); }},
    {Pop::RankAwardZ,
     [](HallPanel&, const Json&) { return showRankReward(PD::WJRankRewad.week, LG::hallTip::zhouPMJL); }},
    {Pop::RankAwardR,
     [](HallPanel&, const Json&) { return showRankReward(PD::WJRankRewad.daily, LG::hallTip::riPMJL); }},
    {Pop::RankAwardSC, showCarnivalReward},
    {Pop::VipTimeEnd, remindOfVip},
    {Pop::VipMain, openVip},
    {Pop::ExclusiveOffer, openExclusiveOffer},
    {Pop::OneRechange, [](HallPanel&, const Json&) { return open("oneYuanRecharge"); }},
    {Pop::ActivityNotice, [](HallPanel&, const Json&) { return false; }},
    {Pop::MoneyPoster, [](HallPanel&, const Json&) { return open("moneyPoster"); }},
    {Pop::DevourSaijiReward, [](HallPanel&, const Json& settled) { return openSeason(2, settled); }},
};
}  // namespace

void PopQueue::addPopQueueLayer(int kind, Json data) {
    // A refused entry is dropped, not kept for later. Whoever wants it shown must add it again.
    if (!PD::user.canAutoShowPop && !kForNewPlayersToo.contains(kind)) return;
    // Removing first keeps at most one entry for each kind, with the latest data.
    removePopQueueLayer(kind);
    pops_.push_back({kind, std::move(data)});
    // Kinds are sorted by their number, so the order of the enum is the order of showing.
    // MoneyPoster has number 29 but gets position 0: added to RealName (1) and Sign (8), it comes
    // out first.
    auto position = [](const Pop& pop) { return pop.kind == Pop::MoneyPoster ? 0 : pop.kind; };  // before all others
    std::ranges::sort(pops_, {}, position);
}

void PopQueue::removePopQueueLayer(int kind) {
    std::erase_if(pops_, [kind](const Pop& pop) { return pop.kind == kind; });
}

void PopQueue::checkMoneyPoster() {
    const PD::MoneyPoster poster = PD::getMoneyPoster();
    // The general switch alone isn't enough: at least one of the two cash activities must be
    // available too.
    if (PD::isMoneyPoster && (poster.playGame || poster.follow)) addPopQueueLayer(Pop::MoneyPoster);
}

void PopQueue::showNext() {
    // Returning here leaves the queue untouched, so whoever clears one of these conditions must
    // ask again.
    if (!canDoPopLogic || awaitsRouting || Hall::isPreparingSoloMatch()) return;
    // Set only after the checks above, so `showNextIfReady` stays without effect until one call
    // has got past them.
    isReady_ = true;
    // The real-name form may open even while the hall is busy. Anything else waits until no
    // padlock is opening and the hall is idle.
    if (!pops_.empty() && pops_.front().kind != Pop::RealName && !hall_.locks.isIdle()) return;
    // Runs when the queue is empty or about to give out its last entry, before the return for an
    // empty queue.
    if (pops_.size() <= 1) ChatHistory::checkServerRedEnveloperState();
    if (pops_.empty()) return;
    // The entry leaves the queue before its opener runs, because an opener may lead to changes of
    // the queue. `next` keeps the data alive during the call.
    const Pop next = std::move(pops_.front());
    pops_.erase(pops_.begin());
    if (!kOpeners.at(next.kind)(hall_, next.data)) AM::showNextPop();
}
