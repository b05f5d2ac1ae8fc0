/*
 * Carries a finished solo match from its ad to its reward. onEnter() either requests the ad or
 * marks the panel as ready, and a repeating check then calls open() once, which lets the derived
 * screen build itself. Replies to the first report, the retries and the background loop meet in
 * applySettlement(), where the first success credits the reward. From then on, clickDouble() can
 * claim more, guarded by `settled_`, `claiming_` and `claimed_`. Callbacks that credit something
 * hold a Ref to the panel, so they still work after the screen has closed.
 */
#include "src/screens/finish/ResultsPanel.h"

#include "engine/scene/Action.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/player/Events.h"
#include "src/player/MatchStart.h"
#include "src/player/User.h"
#include "src/screens/finish/Texts.h"

namespace {
constexpr double kCheckSeconds = 0.2, kLeaveSeconds = 0.01, kRetrySeconds = 0.5, kToastDelaySeconds = 0.5;
constexpr double kTimeoutSeconds = 15;  // how long the player waits at most for an ad or the server
constexpr int kRetries = 5;
constexpr double kTipX = 325, kRecordTipY = 616;

int storedNumber(const std::string& key, int defaultValue) {
    return int(Json(AM::getLocalData(key, defaultValue)).integer(defaultValue));
}
bool hasFeedAd() { return !PM.isChannel("tiktok"); }
void sendToPhone(const char* link, const Json& params = {}) {
    Machine::requestMsg(link, params, {}, {.withAnimi = false});
}
}  // namespace

// `match_` is a copy, so late reports still name this match when `PD::matchName` has changed.
// `row` is kept by reference and must outlive the panel.
ResultsPanel::ResultsPanel(const ResultsRow& row, const Json& finish)
    : row_(row), finish_(finish), match_(PD::matchName) {
    listen(TM::UPDATE_HIDEFEEDAD, [this](const Event& event) {
        if (event.value.text() == "true") setHideFeedAd(true);
        else if (event.value.text() == "false") setHideFeedAd(false);
    });
    onBackground([this] {
        if (Loop::isClosing()) reportOnQuit();
    });
    // The ad's reply and its timeout can both set `readyToOpen_`. `built_` keeps the screen from
    // being built twice.
    every(kCheckSeconds, [this](double) {
        if (!readyToOpen_ || built_) return;
        built_ = true;
        open();
    });
}

// --- The ad before the results

void ResultsPanel::onEnter() {
    report_ = withMatchId(settlementParams());
    // Stored before the ad starts, so that the match isn't lost if the game ends during it.
    if (hasSettlement()) storedResult_ = AM::storeResult(row_.settleLink, report_);
    if (row_.lastSeeAdFreeTime) row_.lastSeeAdFreeTime->reset();
    if (row_.preloadsFirst) AM::preloadAd(row_.doubleAd);
    if (!canShowAd() || Loop::isClosing()) {
        readyToOpen_ = true;
        return;
    }
    const std::string countKey = row_.countKey + PD::user.accid;
    // The zero of a new day must be written before the count is read below. If no day is stored
    // yet, 0_0_0 stands in, which matches no real day.
    if (auto [same, today] = AM::isSameDay(AM::getLocalData(row_.dayKey, "0_0_0")); !same) {
        AM::saveLocalData(countKey, 0);
        AM::saveLocalData(row_.dayKey, today);
    }
    // An ad sets `interval` to 1, and a match that gets here without one adds 1. With
    // `row_.ad.interval` = 3, the two matches after an ad find 1 and 2 and show none, and the
    // third finds 3 and may show one.
    const int interval = storedNumber(row_.intervalKey, 1), count = storedNumber(countKey, 0);
    const bool isNewPlayer = row_.novice.isNew == 1 && row_.ad.new_no_ad > row_.novice.totalPlay;
    const bool isAdDue = !isNewPlayer && count < row_.ad.daily_limit && interval >= row_.ad.interval &&
                         finish_["gameTime"].number() >= row_.ad.time && !PM.specialAdvSkip && AM::isQPADPlatform();
    if (isAdDue) {
        // Both numbers are saved before the request, so an ad that fails or times out still
        // counts.
        AM::saveLocalData(countKey, count + 1);
        AM::saveLocalData(row_.intervalKey, 1);
        requestFullAd();
    } else {
        AM::saveLocalData(row_.intervalKey, interval + 1);
        readyToOpen_ = true;
        wallpaper_ = row_.wallpaper && Machine::IsAndroid() && row_.ad.close_wallpaper == 0;
    }
}

// Opens the results after the ad, or after a timeout. Game time is paused while an ad covers the game, so the timeout
// can't interrupt it.
void ResultsPanel::requestFullAd() {
    after(kTimeoutSeconds, [this] { readyToOpen_ = true; });
    Machine::requestMsg("settle_QPAD", {{"gameType", row_.fullAd}},
                        ifValid(this, [this](const Reply&) { readyToOpen_ = true; }));
}

void ResultsPanel::open() {
    AM::playMusicWhileOpen(this, "rest");
    if (!row_.preloadsFirst) AM::preloadAd(row_.doubleAd);
    build();
    track(Moment::shown);
}

// --- Settlement

bool ResultsPanel::isSettledBy(const Reply& reply) const { return reply.ok(); }

void ResultsPanel::settle() {
    // `retries_` is 0 on the first attempt only, so one timer covers all attempts. When it ends,
    // btn_close appears even after a success, but btn_again_nonet needs a failure.
    // onSettleFailed() may already have run after the last retry, so overrides must bear a second
    // call.
    if (retries_ == 0) {
        after(kTimeoutSeconds, [this] {
            if (!settled_) onSettleFailed();
            showExits(!settled_);
        });
    }
    auto onReply = [panel = Ref<ResultsPanel>(this)](const Reply& reply) {
        if (panel->isSettledBy(reply)) panel->applySettlement(reply);
        else if (!panel->settled_) panel->settleAgain();
    };
    // Only the first attempt shows a loading overlay. Later ones must not cover the buttons that leave.
    Machine::requestMsg(row_.settleLink, report_, onReply, {.withAnimi = retries_ == 0, .changesAccount = true});
}

// Credits the reward, and shows it if the screen is still open.
void ResultsPanel::applySettlement(const Reply& reply) {
    // Several reports of the same match can succeed, for example a slow one and its retry. The
    // first success passes, which keeps the reward from being credited twice.
    if (settled_) return;
    settled_ = true;
    AM::removeResult(storedResult_);
    creditSettlement(reply);
    // Crediting needs no screen, but the steps in here touch its nodes. A late success also hides
    // btn_again_nonet, which the timeout may have shown.
    if (isValid()) {
        setVisible("btn_again_nonet", false);
        onSettled(reply);
        if (wallpaper_) after(kCheckSeconds, [] { sendToPhone("checkWallpaper"); });
    }
    AM::checkFuncLockState();
}

void ResultsPanel::settleAgain() {
    if (!isValid()) return;  // onExit() reports the match in the background
    ++retries_;
    // Up to five retries follow, each half a second after the last failure, which makes six
    // attempts in all. After the sixth, the background loop takes over, and its success still
    // reaches applySettlement().
    if (retries_ <= kRetries) {
        after(kRetrySeconds, [this] { settle(); });
        return;
    }
    toast(LG::finishData::sendDataFailed);
    onSettleFailed();
    showExits(true);
    settleInBackground();
}

// Reports the match until the server answers, however long it takes. Called when the player has seen the failure, or
// when the screen closes.
void ResultsPanel::settleInBackground() {
    // Both the last failed retry and onExit() can get here. The flag keeps a second loop from
    // starting.
    if (inBackground_) return;
    inBackground_ = true;
    AM::resendResult(row_.settleLink, report_,
                     [panel = Ref<ResultsPanel>(this)](const Reply& reply) { panel->applySettlement(reply); });
}

// Reports the match once more when the game closes. If the server has settled it already, it only repeats its reply. The
// next login reports it again, because the game doesn't wait for this reply.
void ResultsPanel::reportOnQuit() {
    if (!settled_ && hasSettlement())
        Machine::requestMsg(row_.settleLink, report_, {}, {.withAnimi = false, .changesAccount = true});
}

void ResultsPanel::toast(const std::string& text) const {
    if (row_.toastsAtOnce) TipMg::showTip(text);
    else TipMg::showTip(text, {.posx = kTipX});
}

void ResultsPanel::showExits(bool failed) {
    setVisible("btn_close", true);
    if (failed) setVisible("btn_again_nonet", true);
}

// --- A larger reward for an ad

void ResultsPanel::clickDouble(ClaimKind kind) {
    AM::playSound(TM::CLICK_BUT);
    if (!canClaim()) return;
    claiming_ = true;  // until the ad has failed, or the claim has been answered
    // A player whose claim got no reply doesn't have to watch the ad again. This path also skips
    // setHideFeedAd(true), because onAdEnded(), which undoes it, won't run.
    if (adSeen_ || claimsWithoutAd()) return requestClaim();
    track(Moment::claimTapped, kind);
    setHideFeedAd(true);
    Machine::requestMsg("AD", {{"gameType", row_.doubleAd}},
                        ifValid(this, [this, kind](const Reply& reply) { onAdEnded(reply, kind); }));
}

void ResultsPanel::onAdEnded(const Reply& reply, ClaimKind kind) {
    // After a watched ad, `claiming_` stays true until requestClaim() has its answer. After a
    // failed one it is cleared, so that the player can try again.
    if (reply.done()) {
        track(Moment::adWatched, kind);
        requestClaim();
    } else {
        claiming_ = false;
        after(row_.toastsAtOnce ? 0 : kToastDelaySeconds, [this, reason = reply.message()] { toast(reason); });
    }
    setHideFeedAd(false);
}

// Credits the reward even if the screen has closed. If no reply comes, the server may still have granted it. So the
// request is repeated, and the server grants the reward only once.
void ResultsPanel::requestClaim(int attempts) {
    auto onReply = [panel = Ref<ResultsPanel>(this), attempts](const Reply& reply) {
        // If the first request gets no reply, it is sent again with `attempts` = 1. If that one
        // gets none either, `adSeen_` stays true and the next tap claims at once. A refusal clears
        // it, so the next tap needs a new ad, unless claimsWithoutAd() says otherwise.
        panel->adSeen_ = reply.unanswered();
        if (panel->adSeen_ && attempts > 1 && panel->isValid()) return panel->requestClaim(attempts - 1);
        panel->claiming_ = false;
        if (reply.ok()) {
            panel->claimed_ = true;
            panel->creditClaim(reply);
        }
        if (!panel->isValid()) return;
        if (reply.ok()) panel->onClaimed(reply);
        else panel->toast(reply.message());
    };
    Machine::requestMsg(row_.claimLink, withMatchId(claimParams()), onReply, {.changesAccount = true});
}

// --- The ad beside the results

void ResultsPanel::requestFeedAd(Vec2 corner) {
    const Size gap = Stage::marginBeyondDesign(), screen = Stage::size();
    if (Node* frame = node("img_feed")) {
        frame->setVisible(!hasFeedAd());
        // The margin goes into the size in full and into the position by half. With the anchor in
        // the middle, the left edge stays at 900 - 333 = 567 and the top at 315 + 270 = 585, so
        // the frame grows to the right and downwards.
        frame->setSize({666 + gap.width, 540 + gap.height});
        frame->setPosition({900 + gap.width / 2, 315 - gap.height / 2});
    }
    if (!hasFeedAd()) return;
    PM.forceNoShowNet = true;
    // The phone gets fractions of the screen. The scene's y grows upwards, so `fy` is turned round
    // to count from the top: on a screen 750 high without margins, 584 becomes 1 - 584 / 750 =
    // 0.22.
    sendToPhone("settle_feedAD", {{"gameType", row_.feedAd},
                                  {"fx", (corner.x + gap.width / 2) / screen.width},
                                  {"fy", 1 - (corner.y + gap.height) / screen.height},
                                  {"fw", (666 + gap.width) / screen.width},
                                  {"fh", (540 + gap.height) / screen.height}});
    Events::dispatch(TM::UPDATE_REMOVE_DIALOGWIFI);
}

void ResultsPanel::setHideFeedAd(bool hide) {
    if (row_.feedAd.empty()) return;
    // If two windows hide the ad, the count is 2. The first false then sends nothing, and the
    // second reaches 0 and shows the ad. Stopping at 0 keeps a surplus false from cancelling a
    // later true.
    feedHideCount_ = std::max(0, feedHideCount_ + (hide ? 1 : -1));
    if ((hide || feedHideCount_ == 0) && hasFeedAd())
        sendToPhone("settle_hideFeedAd", {{"hide", hide ? "true" : "false"}});
}

void ResultsPanel::setHideADUI(const Json& data) {
    // A missing `video` counts as 1, so the claim stays unless the data says 0 or ads are off.
    if (PM.advOpen && data["cur_reward"]["video"].integer(1) != 0) return;
    const bool lucky = PM.advOpen && data["luck_reward"].flag();
    for (const std::string path : {"card/rect3/", "card/rect4/"}) {
        setVisible(path + "btn_double", false);
        if (lucky) continue;
        for (const char* name : {"btn_lucky", "bubble"}) setVisible(path + name, false);
    }
    if (!lucky) showLargeAgainButton();
}

void ResultsPanel::showLargeAgainButton() {
    setVisible("btn_again", false);
    setVisible("btn_again2", true);
}

// --- Buttons

void ResultsPanel::wireExits() {
    onTap("btn_close", [this] {
        track(Moment::closed);
        leave(false);
    });
    for (const char* name : {"btn_again", "btn_again2", "btn_again_nonet"}) {
        onTap(name, [this] {
            track(Moment::again);
            if (row_.reportsPlayAgain) PD::fightAgain = true;
            leave(true);
        });
    }
    setVisible("btn_close", false);
    setVisible("btn_again_nonet", false);
}

void ResultsPanel::leave(bool again) {
    after(kLeaveSeconds, [again] {
        if (again) PM.clearFightMode = false;
        MainScene::gotoScene(MainScene::hall);
    });
}

void ResultsPanel::wireRecording() {
    const bool recorded = finish_["haveDoneLuping"].flag();
    setVisible("btn_record", recorded);
    if (!recorded) return;
    auto button = node("btn_record");
    if (!button) return;
    button->run(Act::forever(Act::sequence({Act::scaleTo(0.4, 1.1), Act::scaleTo(0.8, 0.9), Act::scaleTo(0.4, 1)})));
    auto trackRecording = [id = row_.recordButton](const std::string& type) {
        if (id) Machine::trackPage(id, type);
    };
    trackRecording(GPD::TYPE_SHOW);
    onTap("btn_record", [this, trackRecording] {
        trackRecording(GPD::TYPE_CLICK);
        const bool hidesAd = Machine::IsAndroid() && hasFeedAd();
        if (hidesAd) sendToPhone("settle_hideFeedAd", {{"hide", "true"}});
        Machine::requestMsg("saveRecordScreen", {{"activityId", GPD::ID(row_.recordActivity)}},
                            [hidesAd](const Reply&) {
                                if (hidesAd) sendToPhone("settle_hideFeedAd", {{"hide", "false"}});
                            });
    });
}

// Must run after wireRecording(), which decides whether the button is visible. The number saved at
// the end keeps the tip from appearing again.
void ResultsPanel::checkRecordingTip() {
    auto button = node("btn_record");
    if (!button || !button->visible() || AM::getLocalData(row_.recordTipKey, "0") != "0") return;
    TipMg::showTip(LG::finishData::lupingtip, {.posy = kRecordTipY});
    AM::saveLocalData(row_.recordTipKey, 1);
}

void ResultsPanel::wireMoreFun() {
    const bool isOffered = PM.isChannel("oppo");
    setVisible("btn_morefun", isOffered);
    if (!isOffered) return;
    auto button = node("btn_morefun");
    if (!button) return;
    // The button starts 121 higher, so that the drop ends at its place in the layout. The turns
    // add up to 0: 20 - 40 + 30 - 10.
    button->setY(button->y() + 121);
    button->run(Act::sequence({Act::moveBy(0.2, {0, -121}), Act::rotateBy(0.1, 20), Act::rotateBy(0.2, -40),
                               Act::rotateBy(0.15, 30), Act::rotateBy(0.1, -10)}));
    onTap(
        "btn_morefun", [] { sendToPhone("jumpLeisure"); }, 0.5);
}

void ResultsPanel::track(Moment moment, ClaimKind kind) const {
    // A watched ad appends a digit to the code: a lucky claim by a VIP is 301 when tapped and 3012
    // after the ad.
    const std::string claimCode = kind == doubled ? "201" : "301";
    switch (moment) {
        case Moment::shown:
            return Machine::trackPage(row_.page, GPD::TYPE_SHOW);
        case Moment::closed:
            return Machine::trackPage(row_.page, GPD::TYPE_CLOSE);
        case Moment::again:
            return Machine::trackPage(row_.page, GPD::TYPE_CLICK, "999");
        case Moment::claimTapped:
            return Machine::trackPage(row_.page, GPD::TYPE_CLICK, claimCode);
        case Moment::adWatched:
            return Machine::trackPage(row_.page, GPD::TYPE_CLICK, claimCode + (PD::user.isVip ? "2" : "1"));
    }
}

void ResultsPanel::onExit() {
    // settleAgain() gives up once the screen has closed, so the background loop has to take over
    // an unsettled match here.
    if (!settled_ && hasSettlement()) settleInBackground();
    PM.isFinishPanelToHall = true;
    if (hasFeedAd()) sendToPhone("settle_removeFeedAd");
}
