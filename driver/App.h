#pragma once
// The whole program: the engine, the native layer, the phone and the local servers, connected with each other. main.cpp
// creates it in a window, tests and play scripts headless, in game time. `startGame` (src/Game.h) then starts the game
// in it.

#include <deque>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "engine/Engine.h"
#include "native/arena/NativeArena.h"
#include "native/DesktopNative.h"
#include "server/LocalServer.h"
#include "shell/DesktopShell.h"

struct AppOptions {
    EngineOptions engine;
    Platform platform = Platform::android;
    std::string package;      // of a sales channel; "": the base package
    std::string server;       // "host:port" of another server; "": starts its own
    bool scripted = false;    // for play scripts: the player is experienced, and payments always succeed
    std::string accountFile;  // of the local server; "": the player's own, or headless a temporary one
};

class App {
public:
    explicit App(AppOptions options = {});
    ~App();

    Engine& engine();
    // The servers' host and ports. A server chosen with `AppOptions::server` uses three ports in a row.
    struct Address {
        std::string host;
        int http = 0, game = 0, chat = 0;
    };
    Address address() const;
    // Calls `fn` with the local server and waits until it has finished. Returns false if the game plays on another
    // server.
    bool runOnServer(const std::function<void(LocalServer&)>& fn);
    DesktopShell& phone();
    DesktopNative& nativeLayer();
    NativeArena& arena();

    // Changes how the server or the phone answers from now on. `name` is a link, a message ("#1005") or an action of
    // the phone. Returns false for links and messages if the game plays on another server.
    bool script(const std::string& name, const ServerScript& script);
    void clearScripts();
    // Sends the game a message from the server (`id` is its number) or a notice of the phone (`id` is its name).
    bool push(const std::string& id, const Json& body);
    // Sends a message (`id` is its number) or a link (`id` is its name) to the server on behalf of another player. "ME"
    // in the body becomes this player's id.
    bool actAsNeighbour(const std::string& id, const Json& body);

    // Returns what the game has sent since the last call, one line each, in order: links with their parameters,
    // messages, native commands and analytics events.
    std::vector<std::string> sent();
    // Removes the first of these lines that contains the pattern. Returns false if there is none.
    bool takeSent(std::string_view pattern);
    void recordSent(std::string line);
    static bool matchesPattern(std::string_view pattern, std::string_view text);  // "*" matches any text

    // Functions that the game provides for the driver.
    struct GameHooks {
        std::function<std::string()> state;  // the name of the game's state, such as "hall"
        std::function<bool(const std::string& panel, const std::string& json)> openPanel;  // opens a panel by its name
        // Compares what the player sees with the server's account. Returns "" or the difference, such as "100 coins
        // shown, 90 held". Call it only when no request is pending.
        std::function<std::string()> check;
    };
    GameHooks game;
    std::string state() const { return game.state ? game.state() : ""; }

private:
    struct Impl;
    std::unique_ptr<Impl> impl_;
};
