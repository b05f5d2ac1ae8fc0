#pragma once
// The whole program, wired: engine, native layer, phone shell and local servers. main.cpp runs one in a window; a test or a play
// script makes one of its own, headless, in game time. The game itself is started by `start`.

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "engine/Engine.h"
#include "native/NativeLayer.h"
#include "server/LocalServer.h"
#include "shell/PhoneShell.h"

struct HouseOptions {
    EngineOptions engine;
    Platform platform = Platform::android;
    std::string server;       // "host:port" of a server elsewhere; "": its own
    std::string accountFile;  // "": the accounts live as long as the house
};

class House {
public:
    explicit House(HouseOptions options = {});
    ~House();

    Engine& engine();
    void server(const std::function<void(LocalServer&)>& fn);  // wherever it runs
    class DesktopShell& phone();
    class DesktopNative& nativeLayer();

    // What left the game since it was last asked, one a line and in order: links with parameters, messages, commands, dots.
    std::vector<std::string> sent();
    void note(std::string line);

    // What the game tells the driver about itself: the name of its state, how a panel is opened by name, its warnings.
    struct GameHooks {
        std::function<std::string()> state;
        std::function<bool(const std::string& panel, const std::string& json)> open;
    };
    GameHooks game;

private:
    struct Body;
    std::unique_ptr<Body> body_;
};
