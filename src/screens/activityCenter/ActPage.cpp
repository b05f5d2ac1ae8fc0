/*
 * Holds the table of all kinds of activities and the common base of their pages. A page finds the
 * centre among its ancestors and uses it for pop-ups, blocked touches, the reload button and
 * cached data; most of this also works without a centre. Replies to requestData and refused claims
 * go through checkReply, which shows errors and, if the activity is over, marks it as ended and
 * lets the centre remove its tab.
 */
#include "src/screens/activityCenter/ActPage.h"

#include <algorithm>

#include "engine/scene/Stage.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/features/rewards/Award.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActCenterPanel.h"
#include "src/screens/activityCenter/Texts.h"

namespace {
// These pages stay open after their activity has ended, and still show their data.
constexpr int kKeptWhenEnded[] = {ActKind::goldDraw,   ActKind::dressValue,    ActKind::timeShop,  ActKind::timeCabin,
                                  ActKind::rankCloud,  ActKind::spaceTimeBox,  ActKind::skinBlack, ActKind::themedSkin,
                                  ActKind::themedShop, ActKind::timeBlackShop, ActKind::newYear};
// These pages close only if a claim fails because the activity has ended, not if loading does.
constexpr int kKeptUntilClaim[] = {ActKind::turntable, ActKind::rewardLadders};

// Each row gives the type, the red dot slot (0: no dot), the panel (empty: the centre shows its
// empty view), the analytics page (0: not reported) and the tab's icon. A kind without a row never
// gets a tab. Several kinds may share a panel, which learns its kind from "actType". Slots must
// not exceed the centre's kRedDotSlots.
constexpr ActKind kKinds[] = {
    {ActKind::goldDraw, 2, "EdenParkPanel", 1600403, "apple"},
    {ActKind::dressValue, 3, "DressAwardPanel", 1600402, "crown"},
    {ActKind::limited, 1, "TimeActivityPanel", 1600401, "snowman"},
    {ActKind::payDaily, 4, "TotalPayPanel", 1600405, "purse-today"},
    {ActKind::payAll, 5, "TotalPayPanel", 1600404, "purse"},
    {ActKind::payOnceDaily, 6, "TotalPayPanel", 1600407, "coin-today"},
    {ActKind::payOnce, 7, "TotalPayPanel", 1600406, "coin"},
    {6, 0, "", 0, "envelope"},
    {7, 0, "", 0, "map"},
    {ActKind::costDaily, 8, "TotalCostPanel", 1600409, "diamond-today"},
    {ActKind::costAll, 9, "TotalCostPanel", 1600408, "diamond"},
    {10, 0, "", 0, "gift"},
    {ActKind::mengshe, 10, "MengshePanel", 1600410, "gift"},
    {ActKind::timePacks, 0, "", 0, ""},
    {ActKind::timeSkins, 0, "", 0, ""},
    {ActKind::timeEffects, 0, "", 0, ""},
    {ActKind::timePendants, 0, "", 0, ""},
    {ActKind::turntable, 11, "NiChangTurntable", 1602201, "fan"},
    {ActKind::rewardLadders, 12, "NiChangLCLXPanel", 1602600, "lantern"},
    {ActKind::themedSkin, 13, "NiChangSkinPanel", 1602500, "dress"},
    {ActKind::themedShop, 14, "NiChangShopPanel", 1602400, "moon"},
    {ActKind::timeBlackShop, 15, "TimeBlackShopPanel", 0, "owl"},
    {ActKind::timeCabin, 0, "TimeCabinPanel", 1602700, "house"},
    {ActKind::rankCloud, 0, "RankCloudPanel", 1605000, "trophy"},
    {ActKind::spaceTimeBox, 0, "SpaceTimeBoxPanel", 0, "key"},
    {ActKind::newYear, 16, "actNewYear", 1611001, "firework"},
    {ActKind::skinBlack, 0, "SkinblackPanel", 1612001, "mask"},
    {ActKind::playGame, 17, "playGameAndAttentionToPlane", 1617001, "ticket"},
    {ActKind::follow, 18, "playGameAndAttentionToPlane", 1620001, "heart"},
    {ActKind::timeShop, 0, "TimeShopPanel", 0, "hourglass"},
};
}  // namespace

// Returns null for an unknown type. The pointer leads into a constant table, so it may be kept.
const ActKind* actKind(int type) {
    const auto* found = std::ranges::find(kKinds, type, &ActKind::type);
    return found == std::end(kKinds) ? nullptr : found;
}

ActPage::ActPage(const Json& para, BackKey backKey)
    : BaseGame(backKey),
      actType_(int(para["actType"].integer())),
      activityId_(para["activityid"].integer()),
      isListed_(para["fromList"].flag()) {
    // The second function tells whether the centre is blocking touches at the moment. Both run
    // later than the constructor, when the page has a parent and centre() can find something.
    onOutdated(
        [this] {
            if (visible()) reload();  // otherwise, it reloads when its tab is chosen
        },
        [this] { return centre() && centre()->isTouchBlocked(); });
}

// Searches upwards until a centre is found and remembers it. A failed search isn't remembered, so
// a call before the page has joined the scene does no harm to later ones. The remembered centre
// may have gone since, hence the check at the end.
ActCenterPanel* ActPage::centre() {
    for (Node* ancestor = parent(); ancestor && !centre_; ancestor = ancestor->parent())
        centre_ = dynamic_cast<ActCenterPanel*>(ancestor);
    return centre_ && centre_->isValid() ? centre_.get() : nullptr;
}

// Empty if the activity isn't known, so callers needn't check.
std::string ActPage::period(const char* separator) const {
    const Activity* activity = PD::getActivityData2(activityId_);
    return activity ? activity->startTime + separator + activity->endTime : "";
}

// The activity's period always comes first, before the parts that the page supplies.
void ActPage::showActivityRules(std::vector<RulesPart> parts) {
    parts.insert(parts.begin(), {LG::actCenter::rulesTime, period("-")});
    showRules(popups(), std::move(parts));
}

void ActPage::showDiamonds(const std::string& counter, std::function<void()> onTapped) {
    auto show = [this, counter] { setText(counter + "/count", PD::user.diamond_str); };
    // popups() is asked at the tap and not now, since the page may not yet be in the centre while
    // it is being built.
    auto openShop = [this, onTapped = std::move(onTapped)] {
        if (onTapped) onTapped();
        Panels::open("ShopPanel", {}, popups());
    };
    listen(TM::UPDATE_DIAMOND, show);
    show();
    for (const char* part : {"", "/btn_add"}) onTap(counter + part, openShop, 0.5);
}

// Goes through an event, so that the centre updates its tab, its stored dots and the hall
// together.
void ActPage::showDot(bool on) const {
    const ActKind* kind = actKind(actType_);
    if (kind && kind->redDotSlot)
        Events::dispatch(TM::UPDATE_ACTCENTER_REDPOINT, Json{{"index", kind->redDotSlot}, {"show", on}});
}

Node* ActPage::extendToBottom(const std::string& list) const {
    auto view = node(list);
    const double extra = Stage::marginBeyondDesign().height;
    // For a list anchored at its lower edge, the upper edge stays in place: with a margin of 40, y
    // = 50 and height 500 become 10 and 540, and both end at 550.
    view->setY(view->y() - extra);
    view->setSize({view->width(), view->height() + extra});
    return view.get();
}

Node* ActPage::popups() { return centre() ? centre()->popPanel() : this; }
void ActPage::blockTouches(bool on) {
    if (centre()) centre()->setTouchShow(on);
}
void ActPage::showReloadButton(bool on) {
    if (centre()) centre()->showReloadButton(this, on);
}
void ActPage::leaveCentre() {
    if (centre()) centre()->close();
    else close();
}
Json& ActPage::cachedData() {
    // Pages without an activity have the id -1 and use their type as the key.
    if (centre()) return centre()->cachedData(activityId_ > 0 ? activityId_ : actType_);
    // Without a centre nothing is kept: the object is emptied at each call, and all pages share
    // it, so the reference must not be held.
    static Json withoutCentre;
    withoutCentre = {};
    return withoutCentre;
}
Json* ActPage::redDotFlags() const {
    const std::string id = std::to_string(activityId_);
    // Checks first, because ensure would create an entry. The pointer is good only until the tips
    // are replaced, for example by a new answer or when the centre closes.
    return PD::activityTips["5"].has(id) ? &PD::activityTips.ensure("5").ensure(id) : nullptr;
}
void ActPage::openGoldDraw() { Events::dispatch(TM::UPDATE_ACTIVECENTER_GOTO_COINCHARGE); }

void ActPage::requestData(const std::string& link, Json params, std::function<void(const Json&)> onData,
                          bool withAnimi) {
    // The server gets the id only for activities of its list; addFrame has checked that.
    if (isListed_) params.set("actId", activityId_);
    Machine::requestMsg(link, std::move(params),
                        ifValid(this,
                                [this, onData = std::move(onData)](const Reply& reply) {
                                    if (checkReply(reply, true)) onData(reply.data());
                                }),
                        {.withAnimi = withAnimi && isBlank()});
}

void ActPage::claim(Node* button, const std::string& link, Json params, AM::ClaimAwardPara para) {
    if (isListed_) params.set("actId", activityId_);
    // Wraps the caller's handler. If the activity is over, the result is false and that handler
    // isn't asked; otherwise it decides, or true holds if there is none. checkReply may remove
    // this page, so afterwards only the reply and the captured handler are used.
    para.onRefused = [this, onRefused = std::move(para.onRefused)](const Reply& reply) {
        checkReply(reply);
        return reply["code"].integer() != ReplyCode::eventOver && (!onRefused || onRefused(reply));
    };
    AM::claimAward(button, link, std::move(params), std::move(para));
}

bool ActPage::checkReply(const Reply& reply, bool isLoad) {
    if (reply.ok()) {
        after(0, [this] {  // after the caller has filled the page
            if (!isBlank()) showReloadButton(false);
        });
        return true;
    }
    // A page that already shows data keeps them and gets only the message. The button appears just
    // where there would be nothing to see.
    showReloadButton(isBlank());
    TipMg::showTip(reply.message());
    const bool stays =
        std::ranges::count(kKeptWhenEnded, actType_) || (isLoad && std::ranges::count(kKeptUntilClaim, actType_));
    // If the activity is over, a payOnce page goes in any case, the turntable only after a failed
    // claim, and the gold draw never. Other errors leave every page open.
    if (reply["code"].integer() != ReplyCode::eventOver || stays) return false;
    // Must come before onActivityEnded, which rebuilds the tabs from the activities that are still
    // running. That call may remove this page, so nothing of it is used afterwards.
    markEnded();
    if (centre()) centre()->onActivityEnded(activityId_);
    return false;
}

// Only marks the activity. Its tab stays until the centre next rebuilds the list.
void ActPage::markEnded() { PD::setActivityData2End(activityId_); }
