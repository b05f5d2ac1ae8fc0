/*
 * Receives the calls of the native layer and spreads them over the game. bindNativeBridge hands
 * over the functions, after which notices arrive as a number with a text and are looked up in the
 * table of noticeHandlers. Notices about a match mostly go to FightOverlay::current(), which is
 * null outside a match, so late ones are dropped. Queries are answered directly from the player's
 * data and the tables. Socket messages come as text or as Protobuf bytes and leave as events named
 * by their message id.
 */
#include "src/features/phone/NativeBridge.h"

#include <unordered_map>

#include "engine/base/Clock.h"
#include "engine/base/Log.h"
#include "engine/scene/Action.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/FightLog.h"
#include "src/base/io/Log.h"
#include "src/base/io/ProtobufUtils.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/FightOverlay.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/Team.h"
#include "src/features/start/MainConfig.h"
#include "src/parts/connection/Connection.h"
#include "src/parts/connection/Handlers.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/parts/windows/Permission.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"

namespace {
using Key = TM::NativeEventKey;
constexpr double kSkippedContestDelay = 0.1, kRecordingToastDelay = 0.3;
constexpr int kNameWidth = 12;
constexpr int kSkipped = 1;  // the player's choice about a guide

// The wait runs as an action of the node. Without a node, `fn` is never called.
void runLater(Node* node, double seconds, std::function<void()> fn) {
    if (node) node->run(Act::sequence({Act::wait(seconds), Act::call(std::move(fn))}));
}

// Requests an action of the phone, without overlay, log or callback.
void callPhone(const char* action, const Json& params = {}) {
    Machine::requestMsg(action, params, {}, {.withAnimi = false, .withLog = false});
}

// Shows the dress contest before a match. The arena waits until it has ended.
void startDressContest(const std::string&) {
    Node* fight = MainScene::panel(MainScene::fight);
    if (!fight) return;
    // The arena stays blocked until it gets this command, so each path below that finds a fight
    // panel must lead to it.
    auto endContest = [] { native().call(NativeCommand::DbpRankFinish, ""); };
    Ref<BaseGame> contest;
    // No contest after a reconnection or in endless mode. `contest` also stays empty if the panel
    // can't be created, and is then treated as skipped.
    if (!PD::user.reConnect && PM.fightMode != fightMode_endless) contest = Panels::create("DbpRank");
    if (!contest) return runLater(fight, kSkippedContestDelay, endContest);
    contest->setName("dbpRank");
    contest->setTag(2);
    // Listens before the panel is added, so that an early end can't be missed.
    Events::listen(contest, "dbpRankFinish", [endContest](const Event&) { endContest(); });
    fight->addChild(contest, 2);
}

// Fields that the phone leaves out are written as "nil". With the value "room" and a reply that
// has only memoryUsage 512 and memoryTotal 4096, the log reads "room ->> memory:512/4096 cpu:nil
// gpu:nil".
void reportMemory(const std::string& value) {
    Machine::requestMsg("sendMemoryUsage", {}, [value](Reply reply) {
        auto field = [&](const char* name) { return reply[name].text("nil"); };
        Machine::getScriptLog(
            AM::formatText("%s ->> memory:%s/%s cpu:%s gpu:%s",
                           {value, field("memoryUsage"), field("memoryTotal"), field("cpuUsage"), field("gpu")}),
            "native_postErrorLog");
    });
}

// The native layer learns of the recording here, after the phone's reply and the toast delay, not
// when it asks for it.
void onRecordingStarted() {
    TipMg::showTip(LG::lupingStart);
    native().call(NativeCommand::startLupingCallback, "");
}

void startRecording(const std::string&) {
    AM::printLog("请求开始录屏");
    Machine::requestMsg("startRecordScreen", {},
                        [](Reply) {
                            AM::printLog("开始录屏");
                            runLater(MainScene::root(), kRecordingToastDelay, onRecordingStarted);
                        },
                        {.withAnimi = false});
}

void stopRecording(const std::string&) {
    AM::printLog("请求停止录屏");
    // The stop request waits together with the toast, so the recording goes on for 0.3 seconds
    // after the native layer asked to end it.
    runLater(MainScene::root(), kRecordingToastDelay, [] {
        TipMg::showTip(LG::lupingEnd);
        Machine::requestMsg("stopRecordScreen", {}, {}, {.withAnimi = false});
    });
}

// Role 1 speaks and role 2, set in handleVoice, only listens. The native layer is told only if the
// phone has accepted the change.
void becomeSpeaker() {
    Machine::requestMsg("setClientRole", {{"client", 1}}, [](Reply reply) {
        if (reply.ok()) native().call(NativeCommand::voiceEventToNative, Json{{"type", 1}}.dump());
    });
}

// Speaking needs the microphone, so the role changes only through the callback of the permission
// check. The Android permissions are passed as one list separated by commas.
void startSpeaking() {
    constexpr const char* kPermissions =
        "android.permission.READ_EXTERNAL_STORAGE,android.permission.WRITE_EXTERNAL_STORAGE,android.permission.RECORD_"
        "AUDIO";
    AM::hasPermission(AM::Permission::microphone, kPermissions, becomeSpeaker);
}

void handleVoice(const std::string& value) {
    // Values of `optType`, counted from 1: leave is 2 and mute is 5. Other numbers do nothing.
    enum { join = 1, leave, speak, listen, mute };
    const Json request = Json::parse(value);
    switch (request["optType"].integer()) {
        case join:
            return callPhone(
                "joinVoiceCall",
                {{"token", request["token"]}, {"channelId", request["channelId"]}, {"uid", request["uid"]}});
        case leave:
            return callPhone("leaveVoiceCall");
        case speak:
            return startSpeaking();
        case listen:
            return callPhone("setClientRole", {{"client", 2}});
        case mute:
            return callPhone("muteRoomAudio", {{"mute", request["mute"]}});
        default:
            return;
    }
}

// Passes a notice to the fight overlay. Outside a match there is none.
template <void (FightOverlay::*act)(const std::string&)>
void forwardToFight(const std::string& value) {
    // The method is a template argument and not a captured value, so each instance is a plain
    // function and fits into the table of NoticeHandler pointers.
    if (FightOverlay* fight = FightOverlay::current()) (fight->*act)(value);
}

// Disconnects first. Otherwise, the game would reconnect for ever when the room's server closes the connection.
void onMatchOver(const std::string& result) {
    SocketFightClient::disConnect();
    forwardToFight<&FightOverlay::showFinish>(result);
}

// Called in the hall after the player has left a running black-hole match.
void openDevourLobby() {
    // A player who is still in a team must leave it on the server too; going to the hall doesn't
    // do that by itself.
    if (PD::teamInfo.isInTeam) {
        SocketClient::sendData({.key = Messages::LeaveTeam,
                                .value = {{"gameModel", PD::form_team_model::devour}, {"accid", PD::user.accid}},
                                .tip = "[黑洞]请求离开房间",
                                .noLoad = true});
    }
    Hall::openDevourPanel({.isEscapee = true});
}

void leaveDevour(const std::string& value) {
    const Json isTimeOver = Json::parse(value)["isTimeOver"];
    // Only the number 0 means that the player left early. {"isTimeOver":0} leads to the hall,
    // while {"isTimeOver":1}, {} and unreadable text count as a finished match. The type is
    // checked first, because a missing value must not pass for 0.
    if (!isTimeOver.isNumber() || isTimeOver.integer() != 0) return onMatchOver(value);
    // The lobby is passed as a callback, since its panel belongs to the hall and can open only
    // after the switch.
    MainScene::switchLater(MainScene::hall, 0, openDevourLobby);
}

void reportKill(const std::string& value) {
    const Json kill = Json::parse(value);
    // Unreadable text gives no object and would send a report without content.
    if (!kill.isObject()) return;
    callPhone("big_fight_aiKillLog",
              {{"gear", kill["difficulty"]}, {"roomId", kill["roomId"]}, {"aiId", kill["aiId"]}});
}

void uploadDot(const std::string& value) {
    const Json dot = Json::parse(value);
    Machine::uploadDot(dot["actentryid"].text(), dot["entrytype"].text(), dot["actid"].text(), dot["subactid"].text(),
                       dot["materialid"].text(), dot["ptype"].text());
}

// The unused parameter gives it the signature of the table; skipDevourGuide also calls it
// directly.
void endDevourGuide(const std::string&) {
    if (FightOverlay* fight = FightOverlay::current()) fight->doGuideLogic_hd();
}

void skipDevourGuide(const std::string&) {
    Ref<BaseGame> question = Panels::create("GuideJumpOverPanel", {{"step", 1}});
    // If the question can't be shown, the guide simply goes on.
    if (!question || !MainScene::root()) return;
    question->whenDecided([](const Json& state) {
        // Any other decision leaves the guide running.
        if (state.integer() == kSkipped) endDevourGuide({});
    });
    MainScene::root()->addChild(question, TM::tier::popup);
}

using NoticeHandler = void (*)(const std::string&);
// Built at the first call. The handlers are plain function pointers, so the lambdas can't capture
// anything and must look up the current match themselves. Key and NativeCommand share this table,
// so their numbers must differ: of two equal keys, the map keeps only one.
const std::unordered_map<int, NoticeHandler>& noticeHandlers() {
    static const std::unordered_map<int, NoticeHandler> handlers = {
        {Key::showFuHuo, forwardToFight<&FightOverlay::showFuHuo>},
        {Key::showFinish, onMatchOver},
        {Key::gameLog, forwardToFight<&FightOverlay::sendNativeGameLog>},
        {Key::playerGuide, forwardToFight<&FightOverlay::doGuideLogic>},
        {Key::guideFuhuo, forwardToFight<&FightOverlay::doGuideFuhuo>},
        {Key::showVibrate,
         [](const std::string&) {
             // Vibration needs both a running match and the player's setting.
             if (FightOverlay::current() && PM.isPlayVibrate) callPhone("showVibrator");
         }},
        {Key::VibratorOneShot,
         [](const std::string& strength) {
             // The strength arrives as text, but the phone gets it as a number.
             if (FightOverlay::current() && PM.isPlayVibrate)
                 callPhone("VibratorOneShot", {{"strength", Json(strength).number()}});
         }},
        {Key::dldKillLog,
         [](const std::string& value) {
             if (FightOverlay::current()) reportKill(value);
         }},
        {Key::showHdGuideFinish, endDevourGuide},
        {Key::devour_skip, skipDevourGuide},
        {Key::leaveAsked,
         [](const std::string&) {
             if (FightOverlay* fight = FightOverlay::current()) fight->askToLeave();
         }},
        // `millis`: for how long the match server has sent nothing. The signal icon shows this like a slow heartbeat.
        {Key::silent, [](const std::string& millis) { Events::dispatch(TM::getID(Messages::HeartBeat2), millis); }},
        {Key::connectionGone,
         [](const std::string& gone) {
             // Any text counts as true, even "0"; only an empty one means false.
             if (FightOverlay* fight = FightOverlay::current()) fight->askAboutConnection(!gone.empty());
         }},
        {Key::showTip,
         [](const std::string& text) {
             if (PM.autoConnect) TipMg::showTip(text);  // otherwise a dialog explains the lost connection
         }},
        {Key::gotoHall, [](const std::string&) { MainScene::gotoScene(MainScene::hall); }},
        {Key::DbpRank, startDressContest},
        {Key::postErrorLog, [](const std::string& text) { Machine::getScriptLog(text, "native_postErrorLog"); }},
        {Key::upload_cpu_memory_info, reportMemory},
        {Key::startLuping, startRecording},
        {Key::stopLuping, stopRecording},
        {Key::uploadDot, uploadDot},
        {Key::voiceOpt, handleVoice},
        {Key::devour_exitRoot, leaveDevour},
        {NativeCommand::connectSocket, [](const std::string&) { connectSuccess(); }},
        {NativeCommand::connectChatSocket, [](const std::string&) { connectChatSuccess(); }},
        {NativeCommand::connectFightSocket, [](const std::string&) { connectFightSuccess(); }},
        {NativeCommand::resetConnect, [](const std::string&) { resetConnect(); }},
        {NativeCommand::resetChatConnect, [](const std::string&) { resetChatConnect(); }},
        {NativeCommand::resetFightConnect, [](const std::string&) { resetFightConnect(); }},
    };
    return handlers;
}

// These messages answer no request of the player, so they don't remove a loading overlay.
bool isUnrequested(int id) {
    // A new message that the server sends unasked must be added here. Otherwise onNativeNet would
    // treat it as an answer and drop the overlay for it.
    switch (id) {
        case Messages::HeartBeat:
        case Messages::HeartBeat2:
        case Messages::ChatHeartbeat:
        case Messages::GetChatMsg:
        case Messages::OnlineStatus:
            return true;
        default:
            return false;
    }
}
}  // namespace

void onNativeEvent(int key, const std::string& value) {
    auto found = noticeHandlers().find(key);
    if (found != noticeHandlers().end()) found->second(value);
}

int64_t onNativeQueryInt(int key, const std::string&) {
    switch (key) {
        case Key::checkVipState:
            return PD::secondsUntil(PD::user.vipEndTime);
        case Key::vipRatio: {
            // The row is looked up by VIP level. A level without a row, or a row without a ratio,
            // gives 100.
            const PlainRow* level = GD::vipRebirth[PD::VIPConfigInfo["lv"].integer()];
            return level ? (*level)["ratio"].integer(100) : 100;
        }
        default:
            // Unknown keys get a neutral answer, because the native layer needs a value in any
            // case. onNativeQueryText does the same with "0".
            return 0;
    }
}

std::string onNativeQueryText(int key, const std::string& value) {
    if (key == Key::getTimeMill) return std::to_string(Clock::seconds());
    if (key != Key::fmtByteStr) return "0";
    const Json request = Json::parse(value);
    const std::string text = request["str"].text();
    // Without a byteCount the width is -1, which stands for the 12 of kNameWidth; a byteCount of 8
    // is used as it is.
    int width = int(request["byteCount"].integer(-1));
    // An empty text is returned unchanged, without being formatted to the width.
    return text.empty() ? text : AM::fmtStrByte(text, width == -1 ? kNameWidth : width);
}

void onNativeNet(int key, int messageId, const std::string& text) {
    if (key != Key::netResponse) return;
    // Records the length of the message, not its content.
    FightLog::recordFileLog({{"tip", "收到消息"},
                             {"isArray", true},
                             {"words", Json::list({"消息ID", messageId, "总长度", int64_t(text.size())})}});
    // Listeners handle the message first, and only then is the request closed: its error record
    // goes, then the overlay, then the request itself. A heartbeat skips just the overlay step.
    Events::dispatch(TM::getID(messageId), text);
    MainAssist::deleteRequestError(messageId);
    if (!isUnrequested(messageId)) Connection::dropOverlayFor(messageId);
    Connection::finishRequest(messageId, true);
}

void onNativeNetBuffer(int messageId, const std::string& bytes) {
    const std::string name = ProtobufUtils::getRespProtocol(messageId);
    // An id without a known Protobuf type is dropped, as are bytes that don't decode to an object.
    if (name.empty()) return;
    const Json record = ProtobufUtils::decode(name, bytes);
    if (!record.isObject()) return;
    Log::info(record.dump());
    // Sent as JSON text, so that listeners get a string, as they do from onNativeNet. No request
    // is closed here.
    Events::dispatch(TM::getID(messageId), record.dump());
}

void bindNativeBridge() {
    // C++ requires these names in the order in which the struct declares them.
    native().bind({.onNativeEvent = onNativeEvent,
                   .onNativeQueryInt = onNativeQueryInt,
                   .onNativeQueryText = onNativeQueryText,
                   .onNativeNet = onNativeNet,
                   .onNativeNetBuffer = onNativeNetBuffer,
                   .onNativePack = MainConfig::onNativePack});
}
