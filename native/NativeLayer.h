#pragma once
// The game's native layer as the game sees it: one command entry, and the calls it makes into the game. Those never
// come inside a command; they wait for a later tick, in order.
//
// Commands are numbers with a text: 12001.. for the app, 13001.. the chat socket, 14001.. the fight socket, 20001 pack
// downloads. Every other number is a server message and goes out on the connection that it belongs to.

#include <functional>
#include <string>

#include "engine/io/Json.h"

namespace NativeCommand {
enum : int {
    connectSocket = 12001,  // also the notice that it is connected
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
    leaveFight,  // "ask": the match waits for the player's answer; "stay", "go", "close": with the game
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
    downloadFileInfo,  // only a notice
};
}  // namespace NativeCommand

inline constexpr const char* kComputerAccount = "AI";  // of all computer players, as a match tells of them

// What the game answers to.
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

    virtual Json call(int id, const std::string& text) = 0;  // true, false, a text, or absent

    virtual std::string reSaveJsonData(
        const std::string& reply) = 0;  // the reply text made fit for decoding; valid JSON unchanged
    virtual bool unzip(const std::string& zip,
                       const std::string& folder) = 0;  // refuses absolute names, ".." and links
    virtual std::string getTime() = 0;
};

NativeLayer& native();  // the one in use
void useNative(NativeLayer* layer);
