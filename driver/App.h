#pragma once
// The whole program, wired: engine, native layer, phone shell and local servers. main.cpp runs one in a window; a test
// or a play script makes one of its own, headless, in game time. The game itself is started by `startGame` (src/Game.h).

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
    std::string package;      // the build of one sales channel; "": the base package
    std::string server;       // "host:port" of a server elsewhere; "": its own
    bool scripted = false;    // a script plays: its purse is full, and all is open to it
    std::string accountFile;  // "": the user's own; headless the accounts live as long as the house
};

class App {
public:
    explicit App(AppOptions options = {});
    ~App();

    Engine& engine();
    // Where the game's servers are. Those elsewhere take the ports one after the other, as `snake-server` does.
    struct Address {
        std::string host;
        int http = 0, game = 0, chat = 0;
    };
    Address address() const;
    // Runs `fn` on the local server, wherever that lives; false when the server is elsewhere.
    bool runOnServer(const std::function<void(LocalServer&)>& fn);
    DesktopShell& phone();
    DesktopNative& nativeLayer();
    NativeArena& arena();

    // What a link, a socket message ("#1005") or an action of the phone answers from now on. False:
    // the server is elsewhere.
    bool script(const std::string& name, const ServerScript& script);
    void clearScripts();
    // A message from the server by its number, or a notice of the phone by its name.
    bool push(const std::string& id, const Json& body);
    // What another player of the same server does: a message by its number, or a link by its name. "ME" in the body is
    // this player's id.
    bool actAsNeighbour(const std::string& id, const Json& body);

    // What left the game since it was last asked, one a line and in order: links with parameters,
    // messages, commands, dots.
    std::vector<std::string> sent();
    bool takeSent(std::string_view pattern);  // the first of them that has the pattern in it; each is taken once
    void recordSent(std::string line);
    static bool matchesPattern(std::string_view pattern, std::string_view text);  // "*" stands for anything

    // What the game tells the driver about itself: the name of its state, how a panel is opened by name,
    // whether its sums are right.
    struct GameHooks {
        std::function<std::string()> state;
        std::function<bool(const std::string& panel, const std::string& json)> openPanel;
        // Asked by the monkey when all answers are in: empty, or what is wrong ("100 coins shown, 90 in the wallet").
        std::function<std::string()> check;
    };
    GameHooks game;
    std::string state() const { return game.state ? game.state() : ""; }

private:
    struct Body;
    std::unique_ptr<Body> body_;
};
