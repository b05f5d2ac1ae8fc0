#pragma once
// The native layer as the game sees it. The game calls it with commands, and it calls the game through
// `NativeCallbacks`. Notices and messages reach the game on a later tick, in order, and never during a command. Only
// its questions are asked at once.
//
// A command is a number with a text. The numbers from 12001 are for the app, from 13001 for the chat socket, from 14001
// for the fight socket, from 15001 for voice, and from 20001 for the download of packs. Any other number is a message
// to a server, and is sent on its connection.

#include <functional>
#include <string>

#include "engine/io/Json.h"

namespace NativeCommand {
enum : int {
    connectSocket = 12001,  // also a notice: the socket is connected
    disConnect,
    checkSocket,
    resetConnect,  // only a notice: the connection was lost
    enterFight,
    guideNextStep,
    syncFrameIndex,
    fuhuoFailed,
    reConnectGame,
    playAudio,
    playMusic,
    setMusic,
    setEffect,
    recordLogPath,
    recordLog,
    DbpRankFinish,
    startLupingCallback,
    updateEndlessFuhuoAdd,
    surviveAdTime,
    updateEndlessFuhuoTime,
    richtextClickHref,
    stringFilter,
    HeartAverage,
    setVibrator,
    // "ask": a dialog asks the player, and the match waits; "stay", "go": the answer; "close": the game is closing
    leaveFight,
    connectChatSocket = 13001,
    disChatConnect,
    checkChatSocket,
    resetChatConnect,
    connectFightSocket = 14001,
    disFightConnect,
    checkFightSocket,
    resetFightConnect,
    voiceEventToNative = 15001,
    voiceVadNotify,
    downloadFile = 20001,
    downloadFileInfo,  // only a notice: the progress
};
}  // namespace NativeCommand

inline constexpr const char* kComputerAccount = "AI";  // the account of all computer players in the results of a match

// The functions of the game that the native layer calls.
struct NativeCallbacks {
    std::function<void(int key, const std::string& value)> onNativeEvent;
    std::function<int64_t(int key, const std::string& value)> onNativeQueryInt;
    std::function<std::string(int key, const std::string& value)> onNativeQueryText;
    std::function<void(int key, int messageId, const std::string& json)> onNativeNet;
    std::function<void(int messageId, const std::string& bytes)> onNativeNetBuffer;
    std::function<void(int key, const std::string& json)> onNativePack;
};

class NativeLayer {
public:
    virtual ~NativeLayer() = default;
    virtual void bind(NativeCallbacks callbacks) = 0;

    virtual Json call(int id, const std::string& text) = 0;  // returns true, false, a text, or an absent value

    // Repairs a server's reply that isn't valid JSON (native/JsonRepair.h).
    virtual std::string reSaveJsonData(const std::string& reply) = 0;
    // Unpacks a resource pack (native/Packs.h). May run in any thread.
    virtual bool unzip(const std::string& zip, const std::string& folder) = 0;
    virtual std::string getTime() = 0;
};

NativeLayer& native();  // the layer in use
void useNative(NativeLayer* layer);
