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
constexpr double kLook = 0.2, kLeave = 0.01, kRetry = 0.5, kTold = 0.5;
constexpr double kPatience = 15;  // then the player goes on without the phone's or the server's answer
constexpr int kRetries = 5;
constexpr double kTipX = 325, kRecordTipY = 616;

int stored(const std::string& key, int otherwise) {
    return int(Json(AM::getLocalData(key, otherwise)).integer(otherwise));
}
bool hasFeedAd() { return !PM.onChannel("tiktok"); }
void tellPhone(const char* link, const Json& params = {}) {
    Machine::requestMsg(link, params, {}, {.withAnimi = false});
}
}  // namespace

ResultsPanel::ResultsPanel(const ResultsRow& row, const Json& finish)
    : row_(row), finish_(finish), match_(PD::matchName) {
    listen(TM::UPDATE_HIDEFEEDAD, [this](const Event& event) {
        if (event.value.text() == "true") setHideFeedAd(true);
        else if (event.value.text() == "false") setHideFeedAd(false);
    });
    onBackground([this] {
        if (Loop::closing()) tellAtLast();
    });
    every(kLook, [this](double) {
        if (gateEnded_ && !std::exchange(built_, true)) open();
    });
}

// --- The advert before the results

void ResultsPanel::onEnter() {
    report_ = named(settlement());
    if (row_.lastSeeAdFreeTime) row_.lastSeeAdFreeTime->reset();
    if (row_.preloadsFirst) AM::preloadAd(row_.doubleAd);
    if (!mayShowAd() || Loop::closing()) {
        gateEnded_ = true;
        return;
    }
    const std::string countKey = row_.countKey + PD::user.accid;
    if (auto [same, today] = AM::isSameDay(AM::getLocalData(row_.dayKey, "0_0_0")); !same) {
        AM::saveLocalData(countKey, 0);
        AM::saveLocalData(row_.dayKey, today);
    }
    const int interval = stored(row_.intervalKey, 1), count = stored(countKey, 0);
    const bool spared = row_.novice.isNew == 1 && row_.ad.new_no_ad > row_.novice.totalPlay;
    const bool due = !spared && count < row_.ad.daily_limit && interval >= row_.ad.interval &&
                     finish_["gameTime"].number() >= row_.ad.time && !PM.specialAdvSkip && AM::isQPADPlatform();
    if (due) {
        AM::saveLocalData(countKey, count + 1);
        AM::saveLocalData(row_.intervalKey, 1);
        askFullAd();
    } else {
        AM::saveLocalData(row_.intervalKey, interval + 1);
        gateEnded_ = true;
        wallpaper_ = row_.wallpaper && Machine::IsAndroid() && row_.ad.close_wallpaper == 0;
    }
}

// The results come in any case. An advert lies over the game, whose time stands still meanwhile.
void ResultsPanel::askFullAd() {
    after(kPatience, [this] { gateEnded_ = true; });
    Machine::requestMsg("settle_QPAD", {{"gameType", row_.fullAd}},
                        alive(this, [this](const Reply&) { gateEnded_ = true; }));
}

void ResultsPanel::open() {
    AM::placeMusic(this, "rest");
    if (!row_.preloadsFirst) AM::preloadAd(row_.doubleAd);
    build();
    dot(Moment::shown);
}

// --- Settlement

bool ResultsPanel::settles(const Reply& reply) const { return reply.ok(); }

void ResultsPanel::settle() {
    if (retries_ == 0) {
        after(kPatience, [this] {
            if (!settled_) unsettled();
            showExits(!settled_);
        });
    }
    auto answered = [panel = Ref<ResultsPanel>(this)](const Reply& reply) {
        if (panel->settles(reply)) panel->take(reply);
        else if (!panel->settled_) panel->settleAgain();
    };
    // Only the first try keeps the player waiting: the way out must be free in the end.
    Machine::requestMsg(row_.settleLink, report_, answered, {.withAnimi = retries_ == 0, .books = true});
}

// Booked in any case, and shown where it still can be.
void ResultsPanel::take(const Reply& reply) {
    if (std::exchange(settled_, true)) return;
    bookSettlement(reply);
    if (there()) {
        setVisible("btn_again_nonet", false);
        settled(reply);
        if (std::exchange(wallpaper_, false)) after(kLook, [] { tellPhone("checkWallpaper"); });
    }
    AM::checkFuncLockState();
}

void ResultsPanel::settleAgain() {
    if (!there()) return;  // it goes on behind
    if (retries_++ < kRetries) return void(after(kRetry, [this] { settle(); }));
    toast(LG::finishData::sendDataFailed);
    unsettled();
    showExits(true);
    settleBehind();
}

// The player has been told, or has gone, perhaps by a new login before there were results. The match is reported all the
// same, for as long as it takes.
void ResultsPanel::settleBehind() {
    if (std::exchange(behind_, true)) return;
    AM::insistBehind(row_.settleLink, report_,
                     [panel = Ref<ResultsPanel>(this)](const Reply& reply) { panel->take(reply); });
}

// Whoever has been told already repeats the answer.
void ResultsPanel::tellAtLast() {
    if (!settled_ && pays()) Machine::requestMsg(row_.settleLink, report_, {}, {.withAnimi = false, .books = true});
}

void ResultsPanel::toast(const std::string& words) const {
    if (row_.tellsAtOnce) TipMg::showTip(words);
    else TipMg::showTip(words, {.posx = kTipX});
}

void ResultsPanel::showExits(bool failed) {
    setVisible("btn_close", true);
    if (failed) setVisible("btn_again_nonet", true);
}

// --- More reward by advert

void ResultsPanel::clickDouble(ClaimKind kind) {
    AM::playSound(TM::CLICK_BUT);
    if (!mayClaim()) return;
    claiming_ = true;  // until the last answer, whatever the overlays do
    if (seen_ || claimsWithoutAd()) return requestClaim();
    dot(Moment::claimTapped, kind);
    setHideFeedAd(true);
    Machine::requestMsg("AD", {{"gameType", row_.doubleAd}}, alive(this, [this, kind](const Reply& reply) {
                            if (reply.done()) {
                                dot(Moment::adWatched, kind);
                                requestClaim();
                            } else {
                                claiming_ = false;
                                after(row_.tellsAtOnce ? 0 : kTold, [this, why = reply.message()] { toast(why); });
                            }
                            setHideFeedAd(false);
                        }));
}

// What the server grants is credited even when the screen has gone meanwhile. Without an answer it may have been granted
// all the same: so it is asked for again, and the server grants it once.
void ResultsPanel::requestClaim(int times) {
    auto answered = [panel = Ref<ResultsPanel>(this), times](const Reply& reply) {
        panel->seen_ = reply.unanswered();
        if (panel->seen_ && times > 1 && panel->there()) return panel->requestClaim(times - 1);
        panel->claiming_ = false;
        if (reply.ok()) {
            panel->claimed_ = true;
            panel->bookClaim(reply);
        }
        if (!panel->there()) return;
        if (reply.ok()) panel->claimed(reply);
        else panel->toast(reply.message());
    };
    Machine::requestMsg(row_.claimLink, named(claim()), answered, {.books = true});
}

// --- The feed advert beside the results

void ResultsPanel::askFeedAd(Vec2 corner) {
    const Size gap = Stage::gap(), screen = Stage::size();
    if (Node* place = node("img_feed")) {
        place->setVisible(!hasFeedAd());
        place->setSize({666 + gap.width, 540 + gap.height});
        place->setPosition({900 + gap.width / 2, 315 - gap.height / 2});
    }
    if (!hasFeedAd()) return;
    PM.forceNoShowNet = true;
    tellPhone("settle_feedAD", {{"gameType", row_.feedAd},
                                {"fx", (corner.x + gap.width / 2) / screen.width},
                                {"fy", 1 - (corner.y + gap.height) / screen.height},
                                {"fw", (666 + gap.width) / screen.width},
                                {"fh", (540 + gap.height) / screen.height}});
    Events::dispatch(TM::UPDATE_REMOVE_DIALOGWIFI);
}

void ResultsPanel::setHideFeedAd(bool hide) {
    if (row_.feedAd.empty()) return;
    feedHides_ = std::max(0, feedHides_ + (hide ? 1 : -1));
    if ((hide || feedHides_ == 0) && hasFeedAd()) tellPhone("settle_hideFeedAd", {{"hide", hide ? "true" : "false"}});
}

void ResultsPanel::setHideADUI(const Json& data) {
    if (PM.advOpen && data["cur_reward"]["video"].integer(1) != 0) return;
    const bool lucky = PM.advOpen && data["luck_reward"].flag();
    for (const std::string at : {"card/rect3/", "card/rect4/"}) {
        setVisible(at + "btn_double", false);
        if (lucky) continue;
        for (const char* claim : {"btn_lucky", "bubble"}) setVisible(at + claim, false);
    }
    if (!lucky) swapAgain();
}

void ResultsPanel::swapAgain() {
    setVisible("btn_again", false);
    setVisible("btn_again2", true);
}

// --- Buttons

void ResultsPanel::wireExits() {
    onTap("btn_close", [this] {
        dot(Moment::closed);
        leave(false);
    });
    for (const char* name : {"btn_again", "btn_again2", "btn_again_nonet"}) {
        onTap(name, [this] {
            dot(Moment::again);
            if (row_.tellsAgain) PD::fightAgain = true;
            leave(true);
        });
    }
    setVisible("btn_close", false);
    setVisible("btn_again_nonet", false);
}

void ResultsPanel::leave(bool again) {
    after(kLeave, [again] {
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
    auto dotRecord = [id = row_.recordButton](const std::string& type) {
        if (id) Machine::pageDot(id, type);
    };
    dotRecord(GPD::TYPE_SHOW);
    onTap("btn_record", [this, dotRecord] {
        dotRecord(GPD::TYPE_CLICK);
        const bool covers = Machine::IsAndroid() && hasFeedAd();
        if (covers) tellPhone("settle_hideFeedAd", {{"hide", "true"}});
        Machine::requestMsg("saveRecordScreen", {{"activityId", GPD::ID(row_.recordActivity)}}, [covers](const Reply&) {
            if (covers) tellPhone("settle_hideFeedAd", {{"hide", "false"}});
        });
    });
}

void ResultsPanel::checkRecordingTip() {
    auto button = node("btn_record");
    if (!button || !button->visible() || AM::getLocalData(row_.recordTipKey, "0") != "0") return;
    TipMg::showTip(LG::finishData::lupingtip, {.posy = kRecordTipY});
    AM::saveLocalData(row_.recordTipKey, 1);
}

void ResultsPanel::wireMoreFun() {
    const bool offered = PM.onChannel("oppo");
    setVisible("btn_morefun", offered);
    if (!offered) return;
    auto button = node("btn_morefun");
    if (!button) return;
    button->setY(button->y() + 121);
    button->run(Act::sequence({Act::moveBy(0.2, {0, -121}), Act::rotateBy(0.1, 20), Act::rotateBy(0.2, -40),
                               Act::rotateBy(0.15, 30), Act::rotateBy(0.1, -10)}));
    onTap(
        "btn_morefun", [] { tellPhone("jumpLeisure"); }, 0.5);
}

void ResultsPanel::dot(Moment moment, ClaimKind kind) const {
    const std::string claim = kind == doubled ? "201" : "301";
    switch (moment) {
        case Moment::shown:
            return Machine::pageDot(row_.page, GPD::TYPE_SHOW);
        case Moment::closed:
            return Machine::pageDot(row_.page, GPD::TYPE_CLOSE);
        case Moment::again:
            return Machine::pageDot(row_.page, GPD::TYPE_CLICK, "999");
        case Moment::claimTapped:
            return Machine::pageDot(row_.page, GPD::TYPE_CLICK, claim);
        case Moment::adWatched:
            return Machine::pageDot(row_.page, GPD::TYPE_CLICK, claim + (PD::user.isVip ? "2" : "1"));
    }
}

void ResultsPanel::onExit() {
    if (!settled_ && pays()) settleBehind();
    PM.isFinishPanelToHall = true;
    if (hasFeedAd()) tellPhone("settle_removeFeedAd");
}
