#include "src/features/modes/Hall.h"

#include "engine/base/Clock.h"
#include "engine/io/Storage.h"
#include "engine/scene/Events.h"
#include "native/Messages.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/features/modes/TrialSkin.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/FightConfig.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Given.h"
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/User.h"

namespace {
using Func = PD::funcEnums;
using State = PD::funcLockStateEnums;
constexpr double kLobbyDelaySeconds = 0.1;

Node* hall() { return MainScene::panel(MainScene::hall); }
Node* findPanel(const char* panel) { return hall() ? Panels::layer()->child(panel) : nullptr; }

// A state of the hall. It ends when the player leaves the hall, or if no reply comes in time.
struct TimedState {
    Weak<Node> startedIn;
    int64_t until = 0;
    bool isActive() const { return hall() && startedIn.get() == hall() && Clock::seconds() < until; }
} leaving;           // a solo match is being prepared; ignores further taps on these modes
TimedState passing;  // another match or a lobby is being prepared; taps still work
TimedState loading;  // the hall is loading the player's data
TimedState newTimedState() { return {Weak<Node>(hall()), Clock::seconds() + int64_t(kReplyTimeoutSeconds)}; }

// The modes open their screens in the hall's layer, where windows on the root view would cover them.
void closeWindows() { MainScene::closeWindows(); }

void startLeaving() {
    closeWindows();
    leaving = newTimedState();
}
void stopLeaving() {
    leaving = {};
    AM::showNextPop();  // the pop-ups have waited for this
}

void goToMatch(FightMode mode, int feature) {
    if (!hall() || !Hall::isPreparingSoloMatch()) return;
    if (PD::getFuncState(feature) < State::End) PD::setFuncState(feature, State::End);
    PM.fightMode = mode;
    MainScene::switchLater(MainScene::skip);
}

// --- Endless mode
void startEndless(bool trial, std::function<void()> storeTrial) {
    startLeaving();
    auto onAllowed = [storeTrial = std::move(storeTrial)] {
        storeTrial();
        goToMatch(fightMode_dj, Func::GameEndless);
    };
    AM::endlessUseSYSkin(trial, std::move(onAllowed), stopLeaving);
}

// --- Survival
void startSurvival() { goToMatch(fightMode_survival, Func::GameSurvive); }

void surviveWithoutTrial(const Json& offer) {
    startLeaving();
    PD::setSkinLevel(int(offer["skinLv"].integer()));
    AM::surviveUseSYSkin(false, startSurvival, stopLeaving);
}

void surviveWithTrial(const Json& trial) {
    startLeaving();
    TrialSkin::useInNextMatch(PD::model_before::survival, trial);
    PD::gameHelmetNum = int(trial["helmetNum"].integer());
    const int packs = int(trial["skillPackNum"].integer());
    // If the number is odd, the last pack is of a random kind.
    const int extraFireBall = packs % 2 ? Random::between(0, 1) : 0;
    PD::gameFireBallNum = packs / 2 + extraFireBall;
    PD::gameBombNum = packs - PD::gameFireBallNum;
    startSurvival();
}

void offerSurvival(const Reply& reply) {
    TrialSkin::useNone();
    PD::gameHelmetNum = PD::gameFireBallNum = PD::gameBombNum = 0;
    Json offer = PD::given::object(reply.data());
    PD::gamemMatchId = offer["matchId"];
    if (!reply.ok()) {
        TipMg::showTip(reply.message());
        if (!reply.unanswered()) return stopLeaving();
        startLeaving();  // the match begins even if the server doesn't answer
        return AM::surviveUseSYSkin(false, startSurvival, stopLeaving);
    }
    if (const Json trial = TrialSkin::savedTrial(PD::model_before::survival); trial.exists()) {
        startLeaving();
        return AM::surviveUseSYSkin(
            true, [trial] { surviveWithTrial(trial); }, stopLeaving);
    }
    if (offer["trialSkinId"].integer() == 0) offer.set("trialSkinId", offer["skinId"]);
    const bool onTrial = offer["isTrialPopup"].integer() == 1 && TrialSkin::hasOffer(offer);
    auto onDecided = [offer](const Json& trial) {
        if (trial.isSet()) surviveWithTrial(trial);
        else surviveWithoutTrial(offer);
    };
    if (onTrial && Panels::openForDecision("SurviveSkinSYPanel", offer, onDecided)) stopLeaving();
    else surviveWithoutTrial(offer);
}

// --- Ranked teams
void openRoom(const Hall::GroupPara& para) {
    Hall::setPassingThrough(false);
    closeWindows();
    Node* room = findPanel("GroupPanel");
    if (!room) room = Panels::open("GroupPanel", {{"ispopmatch", para.ispopmatch}});
    else if (para.ispopmatch) Events::dispatch(TM::openMathingTimeCount);
    if (room && para.callback) para.callback();
}

// Also leaves the team, so that its members don't wait for this player.
void failOpening(const std::string& reason) {
    Hall::setPassingThrough(false);
    TipMg::showTip(reason);
    if (PD::teamInfo.isInTeam)
        SocketClient::sendData({.key = Messages::LeaveTeam, .value = {{"accid", PD::user.accid}}, .noLoad = true});
}

void loadTierRewards(const Hall::GroupPara& para) {
    Machine::requestMsg("get_match_reward", {}, ifValid(hall(), [para](const Reply& reply) {
                            if (!reply.ok()) return failOpening(LG::saijiInfoGetFailed);
                            PD::matchStage = int(reply.data()["matchStage"].integer());
                            PD::setHonorReward(reply.data()["rankAward"]);
                            openRoom(para);
                        }));
}

void onSeasonReply(const Hall::GroupPara& para, const Reply& reply) {
    if (!reply.ok()) return failOpening(reply.message());
    if (!reply.data()["switch"].flag()) {
        PD::HonorReward.clear();
        return failOpening(LG::saijiInSettle);
    }
    if (PD::HonorReward.empty()) loadTierRewards(para);
    else openRoom(para);
}

// --- The black hole
void openLobby(const Hall::DevourPara& para) {
    closeWindows();
    if (!findPanel("DevourPanel")) {
        Panels::open("DevourPanel",
                     {{"isReconnect", para.isReconnect}, {"isEscapee", para.isEscapee}, {"backTeam", para.backTeam}});
    } else if (para.isReconnect) {  // like a new lobby, returns to the running match
        PM.fightMode = fightMode_devour;
        MainScene::switchLater(MainScene::skip);
    } else {
        Events::dispatch(TM::devourEnterTeam, para.backTeam);
    }
}
}  // namespace

namespace Hall {
bool isPreparingSoloMatch() { return leaving.isActive(); }

bool isButtonLock(int id, bool noTip) {
    if (PD::getFuncState(id) != State::Locked) return false;
    if (!noTip) TipMg::showTip(PD::getFuncLockTip(id));
    return true;
}

bool mayEnter(int id) {
    if (PD::getFuncState(id) >= State::FirstIn) return true;
    const std::string tip = PD::getFuncLockTip(id);
    if (!tip.empty()) TipMg::showTip(tip);  // without a tip, the feature is unlocked and its guide follows
    return false;
}

void enterEndlessGame() {
    if (!hall() || isPreparingSoloMatch() || isButtonLock(Func::GameEndless)) return;
    startLeaving();
    const TrialSkin trialSkin{.model = PD::model_before::fight, .start = startEndless, .onStay = stopLeaving};
    auto onFailure = [](const std::string& message) {
        stopLeaving();
        TipMg::showTip(message);
    };
    AM::reqAiConfig([trialSkin] { trialSkin.offer(); }, onFailure);
}

void enterSurviveGame() {
    if (!hall() || isPreparingSoloMatch() || isButtonLock(Func::GameSurvive)) return;
    startLeaving();
    // The first match is the tutorial. The player takes nothing on trial into it.
    if (Storage::flag("firstSuvival_" + PD::user.accid, true)) {
        TrialSkin::useNone();
        return startSurvival();
    }
    Machine::requestMsg("surviveSkinShiyong", {}, offerSurvival);
}

void enterScuffleGame() {
    if (!hall() || isButtonLock(Func::GameDld)) return;
    closeWindows();
    Panels::open("ScuffleDifficultyPanel");
}

void openGroupPanel(GroupPara para) {
    if (!hall()) return;
    if (findPanel("GroupPanel")) return openRoom(para);
    setPassingThrough(true);
    Machine::requestMsg("match_get", {}, ifValid(hall(), [para](const Reply& reply) { onSeasonReply(para, reply); }));
}

void openDevourPanel(DevourPara para) {
    if (!hall()) return;
    if (findPanel("DevourPanel")) return openLobby(para);
    setPassingThrough(true);
    hall()->after(kLobbyDelaySeconds, [para] { openLobby(para); });
}

bool isPassingThrough() {
    // Being in a black-hole lobby doesn't count, although the lobby also sets `fightMode`.
    const bool playsAgain = PM.fightMode != fightMode_no && PM.fightMode != fightMode_devour;
    if (!hall() || !(playsAgain || isPreparingSoloMatch() || passing.isActive())) return false;
    // Windows without children are invisible: they still wait for their data.
    return std::ranges::all_of(Panels::layer()->children(),
                               [](const Ref<Node>& window) { return window->children().empty(); });
}
void setPassingThrough(bool on) { passing = on ? newTimedState() : TimedState{}; }

bool isLoading() { return loading.isActive(); }
void setLoading(bool on) { loading = on ? newTimedState() : TimedState{}; }

void enterFoodActivity() {
    if (!hall()) return;
    if (PD::pigOpenState.status == PD::PigOpenState::notStarted) return TipMg::showTip(LG::activeNotStart);
    if (PD::pigOpenState.status == PD::PigOpenState::ended) return TipMg::showTip(LG::activeAlreadyEnd);
    if (!isButtonLock(Func::ActFood) && !findPanel("PigSkipPanel") && !findPanel("PigPanel"))
        Panels::open("PigSkipPanel");
}

void openSignPanel() {
    if (hall() && !findPanel("SignPanel")) Panels::open("SignPanel");
}
}  // namespace Hall
