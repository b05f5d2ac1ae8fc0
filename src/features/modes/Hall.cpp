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
#include "src/player/HallState.h"
#include "src/player/Honor.h"
#include "src/player/User.h"

namespace {
using Func = PD::funcEnums;
using State = PD::funcLockStateEnums;
constexpr double kLobbyDelay = 0.1;

Node* hall() { return MainScene::panel(MainScene::hall); }
Node* findPanel(const char* panel) { return hall() ? Panels::layer()->child(panel) : nullptr; }

// From the tap until the match begins or the player has read why it does not, further taps are in vain.
struct TimedState {
    Weak<Node> from;
    int64_t until = 0;
    bool isActive() const { return hall() && from.get() == hall() && Clock::seconds() < until; }
} leaving;
TimedState passing;  // the way to a match that takes taps all the same
TimedState loading;  // what the hall shows of the player, as it opens
TimedState newTimedState() { return {Weak<Node>(hall()), Clock::seconds() + int64_t(kReplyTimeoutSeconds)}; }

// The way into a mode opens on the hall's layer, so nothing may lie above that.
void closeWindows() { MainScene::closeWindows(); }

void startLeaving() {
    closeWindows();
    leaving = newTimedState();
}
void stopLeaving() {
    leaving = {};
    AM::showNextPop();  // which has waited for it
}

void goToMatch(FightMode mode, int function) {
    if (!hall() || !Hall::isLeaving()) return;
    if (PD::getFuncState(function) < State::End) PD::setFuncState(function, State::End);
    PM.fightMode = mode;
    MainScene::switchLater(MainScene::skip);
}

// --- Survival
void startSurvival() { goToMatch(fightMode_survival, Func::GameSurvive); }

void surviveWithoutTrial(const Json& offered) {
    startLeaving();
    PD::setSkinLevel(int(offered["skinLv"].integer()));
    AM::surviveUseSYSkin(false, startSurvival, stopLeaving);
}

void surviveWithTrial(const Json& taken) {
    startLeaving();
    TrialSkin::useInNextMatch(PD::model_before::survival, taken);
    PD::gameHelmetNum = int(taken["helmetNum"].integer());
    const int packs = int(taken["skillPackNum"].integer());
    const int more = packs % 2 ? Random::between(0, 1) : 0;  // of an odd number, one kind gets the last
    PD::gameFireBallNum = packs / 2 + more;
    PD::gameBombNum = packs - PD::gameFireBallNum;
    startSurvival();
}

void offerSurvival(const Reply& reply) {
    TrialSkin::useNone();
    PD::gameHelmetNum = PD::gameFireBallNum = PD::gameBombNum = 0;
    Json offered = reply.data();
    PD::gamemMatchId = offered["matchId"];
    if (!reply.ok()) {
        TipMg::showTip(reply.message());
        if (!reply.unanswered()) return stopLeaving();
        startLeaving();  // silence is no reason not to play
        return AM::surviveUseSYSkin(false, startSurvival, stopLeaving);
    }
    if (const Json trial = TrialSkin::savedTrial(PD::model_before::survival); trial.exists()) {
        startLeaving();
        return AM::surviveUseSYSkin(
            true, [trial] { surviveWithTrial(trial); }, stopLeaving);
    }
    if (offered["trialSkinId"].integer() == 0) offered.set("trialSkinId", offered["skinId"]);
    const bool onTrial = offered["isTrialPopup"].integer() == 1 && TrialSkin::worthAsking(offered);
    auto decided = [offered](const Json& taken) {
        taken.isSet() ? surviveWithTrial(taken) : surviveWithoutTrial(offered);
    };
    if (onTrial && Panels::openForDecision("SurviveSkinSYPanel", offered, decided)) stopLeaving();
    else surviveWithoutTrial(offered);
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

// Whose mates would wait in vain leaves them.
void failOpening(const std::string& why) {
    Hall::setPassingThrough(false);
    TipMg::showTip(why);
    if (PD::teamInfo.isInTeam)
        SocketClient::sendData({.key = Messages::LeaveTeam, .value = {{"accid", PD::user.accid}}, .noLoad = true});
}

// What the season's end brings is shown in the room.
void loadSeason(const Hall::GroupPara& para) {
    Machine::requestMsg("get_match_reward", {}, ifValid(hall(), [para](const Reply& reply) {
                            if (!reply.ok()) return failOpening(LG::saijiInfoGetFailed);
                            PD::matchStage = int(reply.data()["matchStage"].integer());
                            PD::setHonorReward(reply.data()["rankAward"]);
                            openRoom(para);
                        }));
}

void season(const Hall::GroupPara& para, const Reply& reply) {
    if (!reply.ok()) return failOpening(reply.message());
    if (!reply.data()["switch"].flag()) {
        PD::HonorReward.clear();
        return failOpening(LG::saijiInSettle);
    }
    PD::HonorReward.empty() ? loadSeason(para) : openRoom(para);
}

// --- The black hole
void openLobby(const Hall::DevourPara& para) {
    closeWindows();
    if (!findPanel("DevourPanel")) {
        Panels::open("DevourPanel",
                     {{"isReconnect", para.isReconnect}, {"isEscapee", para.isEscapee}, {"backTeam", para.backTeam}});
    } else if (para.isReconnect) {  // as a new lobby would: back into the match
        PM.fightMode = fightMode_devour;
        MainScene::switchLater(MainScene::skip);
    } else {
        Events::dispatch(TM::devourEnterTeam, para.backTeam);
    }
}
}  // namespace

namespace Hall {
bool isLeaving() { return leaving.isActive(); }

bool isButtonLock(int id, bool noTip) {
    if (PD::getFuncState(id) != State::Locked) return false;
    if (!noTip) TipMg::showTip(PD::getFuncLockTip(id));
    return true;
}

bool mayEnter(int id) {
    if (PD::getFuncState(id) >= State::FirstIn) return true;
    const std::string tip = PD::getFuncLockTip(id);
    if (!tip.empty()) TipMg::showTip(tip);  // else nothing is missing, and the guide is about to come
    return false;
}

void enterEndlessGame() {
    if (!hall() || isLeaving() || isButtonLock(Func::GameEndless)) return;
    startLeaving();
    const TrialSkin road{.model = PD::model_before::fight,
                         .start =
                             [](bool trial, std::function<void()> store) {
                                 startLeaving();
                                 AM::endlessUseSYSkin(
                                     trial,
                                     [store = std::move(store)] {
                                         store();
                                         goToMatch(fightMode_dj, Func::GameEndless);
                                     },
                                     stopLeaving);
                             },
                         .onStay = stopLeaving};
    AM::reqAiConfig([road] { road.offer(); },
                    [](const std::string& message) {
                        stopLeaving();
                        TipMg::showTip(message);
                    });
}

void enterSurviveGame() {
    if (!hall() || isLeaving() || isButtonLock(Func::GameSurvive)) return;
    startLeaving();
    // The first match runs with the guide, and takes nothing along.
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
    Machine::requestMsg("match_get", {}, ifValid(hall(), [para](const Reply& reply) { season(para, reply); }));
}

void openDevourPanel(DevourPara para) {
    if (!hall()) return;
    if (findPanel("DevourPanel")) return openLobby(para);
    setPassingThrough(true);
    hall()->after(kLobbyDelay, [para] { openLobby(para); });
}

bool isPassingThrough() {
    const bool again = PM.fightMode != fightMode_no && PM.fightMode != fightMode_devour;  // a lobby leaves that behind
    if (!hall() || !(again || isLeaving() || passing.isActive())) return false;
    // Some windows show nothing until they are answered.
    return std::ranges::all_of(Panels::layer()->children(),
                               [](const Ref<Node>& window) { return window->children().empty(); });
}
void setPassingThrough(bool asks) { passing = asks ? newTimedState() : TimedState{}; }

bool isLoading() { return loading.isActive(); }
void setLoading(bool asks) { loading = asks ? newTimedState() : TimedState{}; }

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
