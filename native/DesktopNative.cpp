/*
 * Turns a numbered call from the game into an answer, an action such as a sound or a download, an
 * arena command, or a message on one of three server connections. In the other direction, the
 * arena may take a server's message first, and the rest reaches the bound callbacks. The state
 * sits in a shared Impl, so that work waiting in the loop can hold it weakly and do nothing once
 * the layer is gone. `useNative` must come before `native()`, since the global pointer starts as
 * null.
 */
#include "native/DesktopNative.h"

#include "engine/base/Guard.h"
#include "engine/base/Log.h"
#include "engine/scene/Loop.h"
#include "engine/sound/Sound.h"
#include "engine/text/RichText.h"
#include "native/FileLog.h"
#include "native/JsonRepair.h"
#include "native/Packs.h"
#include "native/ServerConnection.h"
#include "native/TextFilter.h"

using namespace NativeCommand;

namespace {
constexpr int kNetResponse = 6;  // the key with which messages reach the game
NativeLayer* activeLayer = nullptr;

// No message has a number in these ranges.
bool isCommand(int id) { return (id > 12000 && id < 16000) || (id > 20000 && id < 20100); }

// The constructor gives these numbers a handler that passes them to the arena. A match command
// missing here would end in the warning about unknown commands, even if the arena knows it.
constexpr int kMatchCommands[] = {leaveFight,
                                  enterFight,
                                  guideNextStep,
                                  syncFrameIndex,
                                  fuhuoFailed,
                                  reConnectGame,
                                  DbpRankFinish,
                                  startLupingCallback,
                                  updateEndlessFuhuoAdd,
                                  surviveAdTime,
                                  updateEndlessFuhuoTime,
                                  HeartAverage,
                                  voiceEventToNative,
                                  voiceVadNotify};

void connect(ServerConnection& connection, const Json& address) {
    connection.connect(address["ip"].text(), int(address["port"].integer()));
}
}  // namespace

NativeLayer& native() { return *activeLayer; }
void useNative(NativeLayer* layer) { activeLayer = layer; }

struct DesktopNative::Impl : std::enable_shared_from_this<Impl> {
    // `firstCommand` is the first of four numbers in a row: connect, disconnect, check, and the notice of a lost
    // connection.
    struct Server {
        const char* name;
        int firstCommand;
        ServerConnection connection;
    };

    // `servers` is the first member, so its connections are built before `commands` and
    // `callbacks` exist. makeConnection may store `this` for later, but must not use those members
    // while it runs.
    explicit Impl(const WireMaker& wires)
        : servers{{{"game", connectSocket, makeConnection(wires, connectSocket)},
                   {"chat", connectChatSocket, makeConnection(wires, connectChatSocket)},
                   {"fight", connectFightSocket, makeConnection(wires, connectFightSocket)}}} {
        // The references stay valid because the array is part of the Impl on the heap. The check
        // number gets no handler, as handlers return nothing: for chat, 13001 and 13002 are
        // registered here, and `call` answers 13003 itself.
        for (Server& server : servers) {
            commands[server.firstCommand] = [&server](const std::string& address) {
                connect(server.connection, Json::parse(address));
            };
            commands[server.firstCommand + 1] = [&server](const std::string&) { server.connection.disconnect(); };
        }
        commands[playAudio] = [](const std::string& file) { Sound::playEffect(file); };
        commands[playMusic] = [](const std::string& file) { Sound::playMusic(file); };
        commands[setMusic] = [](const std::string& on) { Sound::setMusicOn(on == "1"); };
        commands[setEffect] = [](const std::string& on) { Sound::setEffectsOn(on == "1"); };
        commands[setVibrator] = [this](const std::string& on) { vibration = on == "1"; };
        commands[richtextClickHref] = [](const std::string& on) { RichText::setLinksActive(on == "1"); };
        commands[recordLogPath] = [this](const std::string& settings) { fileLog.setUp(Json::parse(settings)); };
        commands[recordLog] = [this](const std::string& text) { fileLog.add(text); };
        commands[downloadFile] = [this](const std::string& order) { downloadPack(Json::parse(order)); };
        for (const int id : kMatchCommands) {
            commands[id] = [this, id](const std::string& text) {
                if (arena) arena->command(id, text);
            };
        }
    }

    // For the fight socket, a new connection is reported as 14001 and a lost one as 14001 + 3 =
    // 14004, which is resetFightConnect.
    ServerConnection makeConnection(const WireMaker& wires, int command) {
        return ServerConnection(
            wires,
            {.changed = [this, command](bool connected) { forwardEvent(connected ? command : command + 3, ""); },
             .received = [this](int id, auto kind, const std::string& body) { forwardMessage(id, kind, body); }});
    }

    // Calls one of the game's callbacks if it is set. The callback may bind new callbacks, so the old ones must live
    // until it returns.
    template <class Callback, class... Args>
    void callGame(Callback NativeCallbacks::*callback, const Args&... args) {
        const auto bound = callbacks;
        if ((*bound).*callback) guarded("native notice", [&] { ((*bound).*callback)(args...); });
    }

    void forwardEvent(int key, const std::string& value) {
        // Pack progress has its own callback, so a `notify` with this key ends up there too.
        callGame(key == downloadFileInfo ? &NativeCallbacks::onNativePack : &NativeCallbacks::onNativeEvent, key,
                 value);
    }

    void forwardMessage(int id, Messages::BodyKind kind, const std::string& body) {
        // The arena learns of the room, but the message still goes on to the game. A fight message
        // stops here if the arena handles it.
        if (arena && id == Messages::CreateRoom && kind == Messages::BodyKind::json) arena->onRoomCreated(body);
        if (arena && Messages::isFight(id) && arena->handleMessage(id, body)) return;
        if (kind == Messages::BodyKind::protocolBuffer) callGame(&NativeCallbacks::onNativeNetBuffer, id, body);
        else callGame(&NativeCallbacks::onNativeNet, kNetResponse, id, body);
    }

    Server& serverOf(int message) {
        // These names follow the order in the constructor and must change with it. Message 3002
        // goes to chat, 2100 to fight, and 1001, which is in neither group, to game.
        auto& [game, chat, fight] = servers;
        if (Messages::isChat(message)) return chat;
        return Messages::isFight(message) ? fight : game;
    }

    void downloadPack(const Json& order) {
        Packs::download(order, [weakBody = weak_from_this()](const Json& notice) {
            if (const auto body = weakBody.lock()) body->forwardEvent(downloadFileInfo, notice.dump());
        });
    }

    Json filterText(const std::string& request) {
        if (!textFilter) textFilter = TextFilter::fromTable();
        const Json json = Json::parse(request);
        // The request may be a bare text or an object: both hi and {"str":"hi"} have hi filtered.
        // Other JSON, such as [1], is filtered as plain text.
        return textFilter->filtered(json.isObject() ? json["str"].text() : request);
    }

    std::array<Server, 3> servers;
    std::unordered_map<int, std::function<void(const std::string&)>> commands;
    // Starts as an empty set, so it can be read without a null check. `bind` swaps in a new set
    // instead of altering the old one, which lets callGame hold on to the old one during a
    // callback.
    std::shared_ptr<const NativeCallbacks> callbacks = std::make_shared<NativeCallbacks>();
    // Not owned. Call `useArena` with null before the arena dies, since the handlers test only for
    // null.
    Arena* arena = nullptr;
    FileLog fileLog;
    std::optional<TextFilter> textFilter;  // loaded for the first text
    bool vibration = true;
};

DesktopNative::DesktopNative(WireMaker wires) : impl_(std::make_shared<Impl>(wires)) {}
DesktopNative::~DesktopNative() = default;

void DesktopNative::bind(NativeCallbacks callbacks) {
    impl_->callbacks = std::make_shared<NativeCallbacks>(std::move(callbacks));
}

Json DesktopNative::call(int id, const std::string& text) {
    for (Impl::Server& server : impl_->servers) {
        // Answered before the observer is told, which keeps these questions out of its lines.
        if (id == server.firstCommand + 2) return server.connection.isConnected();
    }
    Impl::Server& server = impl_->serverOf(id);
    if (observer) {
        std::string line = isCommand(id) ? "native " : std::string(server.name) + " ";
        line += std::to_string(id);
        if (!text.empty()) line += " " + Log::masked(text);
        observer(line);
    }
    if (!isCommand(id)) return server.connection.send(id, text);
    if (id == stringFilter) return impl_->filterText(text);
    const auto command = impl_->commands.find(id);
    if (command == impl_->commands.end()) {
        Log::warnOnce("native " + std::to_string(id), "unknown native command " + std::to_string(id));
        return {};
    }
    command->second(text);
    // Says that a handler was found, not that it had an effect: a match command without an arena
    // also gives true.
    return true;
}

std::string DesktopNative::reSaveJsonData(const std::string& reply) { return repairedJson(reply); }
// Reports its progress like that of a download.
bool DesktopNative::unzip(const std::string& zip, const std::string& folder) {
    // This may run in any thread, so progress is posted to the loop, and the Impl is locked there.
    // A share of 0.456 becomes 45 percent, as the fraction is cut off.
    return Packs::unzip(zip, folder, [weakBody = std::weak_ptr(impl_)](double share) {
        Loop::post([weakBody, share] {
            const Json notice{{"status", Packs::running}, {"percent", int(share * 100)}};
            if (const auto body = weakBody.lock()) body->forwardEvent(downloadFileInfo, notice.dump());
        });
    });
}
std::string DesktopNative::getTime() { return logTime(); }

void DesktopNative::notify(int key, std::string value, std::function<bool()> wanted) {
    Loop::post([weakBody = std::weak_ptr(impl_), key, value = std::move(value), wanted = std::move(wanted)] {
        // Both tests wait for the tick itself, because the layer or the need for the notice may be
        // gone by then.
        const auto body = weakBody.lock();
        if (body && (!wanted || wanted())) body->forwardEvent(key, value);
    });
}

int64_t DesktopNative::askNumber(int key, const std::string& value) {
    // Stays 0 if the game has bound no function for numbers. `askText` gives an empty text in the
    // same case.
    int64_t answer = 0;
    const auto& ask = impl_->callbacks->onNativeQueryInt;
    if (ask) guarded("native question", [&] { answer = ask(key, value); });
    return answer;
}

std::string DesktopNative::askText(int key, const std::string& value) {
    std::string answer;
    const auto& ask = impl_->callbacks->onNativeQueryText;
    if (ask) guarded("native question", [&] { answer = ask(key, value); });
    return answer;
}

void DesktopNative::send(int messageId, const std::string& body) {
    impl_->serverOf(messageId).connection.send(messageId, body);
}
bool DesktopNative::isVibrationOn() const { return impl_->vibration; }
void DesktopNative::useArena(Arena* arena) { impl_->arena = arena; }
