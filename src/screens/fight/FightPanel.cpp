/*
 * Runs the screen around a match. On entering, it clears away what earlier screens left, sends the
 * start fields to the native arena and does what the mode needs. From then on it reacts to calls
 * that carry JSON text: a death opens a revive offer after a short delay, guide steps go to the
 * guide, and the end opens the results. Once `finished_` is set, no offer, question about leaving
 * or second results screen opens. onExit() resets the shared match state in PM and PD, so code
 * that needs the mode must run before that.
 */
#include "src/screens/fight/FightPanel.h"

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/draw/Pictures.h"
#include "engine/io/Storage.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "native/NativeLayer.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/ReviveCostRequests.h"
#include "src/features/modes/Team.h"
#include "src/features/modes/TrialSkin.h"
#include "src/features/phone/PhoneNotices.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/connection/WifiNode.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/RetryDialog.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/fight/FightStart.h"
#include "src/screens/fight/GuidePanel.h"
#include "src/screens/fight/MatchLog.h"
#include "src/screens/fight/Texts.h"

namespace {
constexpr double kOfferDelaySeconds = 0.5, kGuidedReviveDelaySeconds = 0.4;
constexpr int kVoiceVolume = 130;
constexpr int kBlackHolePage = 1650003, kMeleePage = 1608003;  // in analytics
// how long the dialog about the connection stays away after the player has chosen to reconnect
constexpr int kConnectSeconds = 10;

// Survival is in neither group: it counts as a solo match, but neither its start nor the time of a
// death is recorded.
bool isRoom(FightMode mode) { return mode == fightMode_team || mode == fightMode_devour; }
bool isTimed(FightMode mode) { return mode == fightMode_dj || mode == fightMode_melee || mode == fightMode_baping; }

void preloadFeedAd(const std::string& placement) {
    Machine::requestMsg("preloadFeedAD", {{"gameType", placement}}, {}, {.withAnimi = false});
}

// Returns whether the survival match begins with the tutorial: if it is the account's first one on this device, or if
// the player has asked for the tutorial.
bool beginSurvivalGuide() {
    // The key contains the account's id, so a second account on the same device gets its own first
    // match. A flag that was never stored counts as true.
    const std::string key = "firstSuvival_" + PD::user.accid;
    const bool first = Storage::flag(key, true);
    if (first) Storage::setFlag(key, false);
    const bool showsGuide = first || PD::forceEnterSurverGuide;
    // The state tells the causes apart: 1 for a first match, 2 for a requested tutorial, 0 for
    // none. If both apply, the first match wins. The request is cleared in either case, so it
    // serves one match.
    PD::enterSurverGuideState = 0;
    if (first) PD::enterSurverGuideState = 1;
    else if (PD::forceEnterSurverGuide) PD::enterSurverGuideState = 2;
    PD::forceEnterSurverGuide = false;
    return showsGuide;
}
}  // namespace

FightPanel::FightPanel() {
    setName("FightPanel");
    FightLog::initGameLog();
    // If the game is closed, a match in a room continues. A solo match ends, and its result so far counts.
    if (isRoom(PM.fightMode)) listen(TM::UPDATE_WIFI, [] { FightLog::recordNetDelayTime(); });
    else listen("APP_CLOSE_EVENT", [] { native().call(NativeCommand::leaveFight, "close"); });
}

void FightPanel::onEnter() {
    prepare();
    startArena();
}

void FightPanel::prepare() {
    Pictures::unloadUnused();  // the login screen's pictures are large
    Machine::multipleTouchEnabled(true);
    AM::playMusic("sound/bgfight.mp3", true, true);
    // Both showFinish() and onExit() clear this, so it also ends when the player leaves without
    // results.
    PM.forceNoShowNet = true;
    Connection::dropAllOverlays();  // one from the loading screen would keep the player from steering
    PD::clearTeamReadyState();
    Machine::requestMsg("removeRecordScreenCache", {}, {}, {.withAnimi = false});
    Events::dispatch(TM::UPDATE_CHAT_CLOSE_CHAT);
}

void FightPanel::startArena() {
    const FightMode mode = PM.fightMode;
    if (mode == fightMode_devour) {
        Machine::requestMsg("playbackSignalVolume", {{"volume", kVoiceVolume}}, {}, {.withAnimi = false});
        Machine::uploadDot(GPD::ID(kBlackHolePage), GPD::ENTRYTYPE_PAGE, {}, {}, PD::map["mapID"].text(),
                           GPD::TYPE_SHOW);
    }
    if (isTimed(mode)) fightTime1 = Clock::seconds();
    // The mode must be tested first: beginSurvivalGuide() uses up the first-match flag and the
    // request, which a match in another mode would otherwise waste.
    const bool openGuide = mode == fightMode_survival && beginSurvivalGuide();
    native().call(NativeCommand::enterFight, fightStartFields(mode, openGuide).dump());
    if (!isRoom(mode)) TrialSkin::markUsed();

    switch (mode) {
        case fightMode_team:
            showWifi();
            break;
        case fightMode_devour:
            // With the guide due, the match starts without the connection widget, and a new match
            // name is reported instead.
            if (!PD::isGuideDue_hd()) return showWifi();
            PD::renewMatchName();
            PD::reportMatchStart();
            break;
        case fightMode_dj:
            preloadFeedAd(TM::AD_VIDJSXXL);
            break;
        case fightMode_melee:
            Machine::uploadDot(GPD::ID(kMeleePage), GPD::ENTRYTYPE_PAGE, {}, {}, {}, GPD::TYPE_SHOW);
            break;
        case fightMode_survival:
            AM::requestSurviveResurrCousume();
            preloadFeedAd(TM::AD_VIDSCJSXXL);
            break;
        case fightMode_baping:
            preloadFeedAd(PM.baping_mode == BapingMode::domination ? TM::AD_bpbigend : TM::AD_gdbidend);
            break;
        default:
            break;
    }
}

void FightPanel::showWifi() {
    // The position is the design position plus twice the margin. With a margin of 20 by 0, the
    // widget sits at (970, 700).
    const Size gap = Stage::marginBeyondDesign();
    WifiNode::create(
        {.parent = find("ArenaView/widgetHost"), .pos = {930 + 2 * gap.width, 700 + 2 * gap.height}, .showTime = true});
}

// An empty `value` withdraws the offer. Otherwise the conditions are checked again when the delay
// is over, because the match may have ended or another offer may have opened in the meantime.
void FightPanel::showFuHuo(const std::string& value) {
    if (finished_) return;
    if (value.empty()) return cancelReviveOffer();
    offerTimer_ = after(kOfferDelaySeconds, [this, value] {
        if (!finished_ && !child("FuhuoPanel")) offerRevive(Json::parse(value));
    });
}

void FightPanel::offerRevive(const Json& offer) {
    if (!offer.isObject()) return;
    // Removing the question also runs its exit handler in askToLeave(), so the arena gets its
    // "stay".
    if (::isValid(question_)) question_->remove();
    static const std::map<FightMode, const char*> panelNames = {
        {fightMode_team, "FuhuoPanel1"},     {fightMode_devour, "FuhuoPanel11"}, {fightMode_dj, "FuhuoPanel3"},
        {fightMode_survival, "FuhuoPanel4"}, {fightMode_melee, "FuhuoPanel6"},   {fightMode_baping, "FuhuoPanel8"}};
    auto panelName = panelNames.find(PM.fightMode);
    if (panelName == panelNames.end()) return;
    // The arena's own time of death is preferred, since the offer opens later than the death.
    // Without it, the current time stands in.
    if (isTimed(PM.fightMode)) fightTime2 = offer["fell"].integer(Clock::seconds());
    Ref<BaseGame> offerPanel = Panels::create(panelName->second, offer);
    if (!offerPanel) return Events::dispatch(TM::UPDATE_FINISH);  // there is no such screen, so the match ends
    // Each mode's offer gets this same name, whichever screen it is. That is how
    // child("FuhuoPanel") finds it when an offer must be closed, or when a second one or the
    // question about leaving must not open.
    offerPanel->setName("FuhuoPanel");
    addChild(offerPanel);
}

// Closes the revive offer, or prevents one that is about to open.
void FightPanel::cancelReviveOffer() {
    // Both delays must be stopped as well as the open offer, or an offer could still appear after
    // this call.
    cancel(offerTimer_);
    cancel(guidedReviveTimer_);
    if (Node* offerPanel = child("FuhuoPanel")) offerPanel->remove();
}

void FightPanel::showFinish(const std::string& value) {
    if (finished_) return Log::info("the match is over already");
    // Set before anything else, so that a repeated call or a late request for an offer returns
    // early.
    finished_ = true;
    cancelReviveOffer();  // it would cover the results
    if (::isValid(question_)) question_->remove();
    PM.forceNoShowNet = false;

    const Json result = Json::parse(value);
    if (PM.fightMode == fightMode_melee) {
        Machine::errorLog("fight melee showFinish roomId:" + PD::dldChangedData["roomId"].text() + "  fightTime " +
                              (fightTime1 ? std::to_string(fightTime1) : ""),
                          "100010", "fight_log", value);
    }
    // The team mode has no number in its screen's name, while the others append theirs: a mode
    // with the number 3 would open "FinishPanel3".
    const std::string panel =
        PM.fightMode == fightMode_team ? "FinishPanel" : "FinishPanel" + std::to_string(PM.fightMode);
    Ref<BaseGame> results = result.isObject() ? Panels::create(panel, result) : nullptr;
    // Unreadable results and a missing screen end the same way: the text is logged and the player
    // returns to the hall instead of being stuck in a finished match.
    if (!results) {
        Machine::errorLog("no results for " + panel, {}, "fight_log", value);
        return MainScene::switchLater(MainScene::hall);
    }
    addChild(results);
}

// An open guide gets each step. Without one, only the intro step opens it, and other steps are
// dropped. A report without a step counts as -1.
void FightPanel::doGuideLogic(const std::string& value) {
    const Json report = Json::parse(value);
    const int step = int(report["step"].integer(-1));
    if (auto guide = child<GuidePanel>("GuidePanel")) guide->setCurStep(step, report);
    else if (step == GuidePanel::intro) addChild(make<GuidePanel>());
}

void FightPanel::doGuideLogic_hd() {
    if (!child("GuidePanel_HD")) addChild(make<GuidePanel_HD>());
}

// Builds the offer in the form that FuhuoPanel1 reads. If the player caused the death, a hint
// takes the place of the killer's name. The `guide` field makes the panel answer with an event
// instead of reviving through the server.
void FightPanel::doGuideFuhuo(const std::string& value) {
    const Json death = Json::parse(value);
    if (finished_ || !death.isObject()) return;
    const bool isOwnFault = death["isSelf"].flag();
    const Json offer = {{"killName", isOwnFault ? Json(LG::fightData::tip) : death["name"]},
                        {"len", death["length"]},
                        {"isOwn", isOwnFault},
                        {"guide", true}};
    guidedReviveTimer_ = after(kGuidedReviveDelaySeconds, [this, offer] {
        Ref<BaseGame> offerPanel = Panels::create("FuhuoPanel1", offer);
        // This is the event that a tap on the guided offer sends, so the guide can go on without
        // the screen.
        if (!offerPanel) return Events::dispatch(TM::UPDATE_FUHUO);
        offerPanel->setName("FuhuoPanel");
        offerPanel->setTag(10);
        if (Node* guide = child("GuidePanel")) {  // its hint would overlap the offer's title
            // The guide may be removed while the offer is open, so the handler that shows it again
            // runs only if it still exists.
            guide->setVisible(false);
            offerPanel->whenExited(ifValid(guide, [guide] { guide->setVisible(true); }));
        }
        addChild(offerPanel, 0);
    });
}

// Asks whether the player wants to leave. A solo match is paused until the answer. A revive offer has its own button to
// end the match, so this asks nothing while one is open.
void FightPanel::askToLeave() {
    if (finished_ || ::isValid(question_) || child("FuhuoPanel")) return;
    auto notifyArena = [](const char* event) { native().call(NativeCommand::leaveFight, event); };
    // For a solo match this starts the pause, so each path from here on must send "stay" or "go".
    notifyArena("ask");
    BaseGame* question = DialogMg::showDialog(
        PM.fightMode == fightMode_devour ? LG::fightData::fleeQuestion : LG::fightData::leaveQuestion,
        {.showType = DialogMg::custom,
         .func2 = [=] { notifyArena("go"); },
         .cofirmText = LG::fightData::stayButton,
         .cancelText = LG::fightData::leaveButton});
    // Without a dialog no answer can come, so the pause is lifted at once.
    if (!question) return notifyArena("stay");
    question_ = Weak<Node>(question);
    // Marks the button for staying as the one that dismisses the dialog, so that dismissing it by
    // key doesn't end the match.
    ByName(question).node("Button_confirm")->setTag(KeyNavigation::dismissButton);
    // Tied to the exit rather than to the button, so it also covers a dialog that a revive offer
    // or the results remove.
    question->whenExited([=] { notifyArena("stay"); });
}

// The connection is also restored without the player's help, which closes the dialog. If the player has just chosen to
// reconnect, the dialog doesn't open again at once.
void FightPanel::askAboutConnection(bool gone) {
    if (!gone && ::isValid(connectQuestion_)) connectQuestion_->remove();
    // If the player chose to reconnect at second 100, calls up to second 109 are ignored, and one
    // at 110 can ask again. `connectingSince_` starts at 0, so the first loss is not held back.
    if (!gone || ::isValid(connectQuestion_) || Clock::seconds() - connectingSince_ < kConnectSeconds) return;
    connectQuestion_ = Weak<Node>(AM::askToConnect(ifValid(this, [this] {
        // Noted before the reconnection starts, so that a loss reported during it already falls
        // into the quiet time.
        connectingSince_ = Clock::seconds();
        AM::reconnectAll();
        SocketFightClient::connect();
    })));
}

void FightPanel::reGetGameData() {
    // the arena ends an open dress contest itself, so its screen mustn't report the end
    Events::dispatch("dbpRankStop");
    native().call(NativeCommand::reConnectGame, "");
}

void FightPanel::sendNativeGameLog(const std::string& value) { FightLog::sendNativeGameLog(value); }

void FightPanel::onExit() {
    askAboutConnection(false);
    PD::setRoomID({});
    if (PM.fightMode == fightMode_dj || PM.fightMode == fightMode_survival || PM.fightMode == fightMode_melee) {
        SocketClient::sendData({.key = Messages::BattleSettleSingle, .tip = "请求游戏状态-离开游戏", .noLoad = true});
    }
    // This and the test above need the mode, so they must come before it is reset below.
    if (isRoom(PM.fightMode)) SocketFightClient::disConnect();
    PM.forceNoShowNet = false;
    // A false `clearFightMode` keeps the mode through one exit. It is set back to true right
    // after, so the next exit clears the mode again.
    if (PM.clearFightMode) PM.fightMode = fightMode_no;
    PM.clearFightMode = true;
    PD::user.reConnect = false;
    PD::setnewPlayerState(false);
    PD::user.surviveReviveDiamond.reset();
}

// Registers the state with a factory, so entering it creates a new panel and fields such as
// `finished_` start afresh.
static MainScene::StatePanel fight(MainScene::fight, [] { return Ref<Node>(make<FightPanel>()); });
