#pragma once
// A game whose player has logged in and is connected to all servers.

#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "tests/harness.h"

class LoggedIn : public testing::Test, protected PlayedGame {
protected:
    LoggedIn() {
        start();
        EXPECT_TRUE(reach("hall"));
        driver.wait(1);
        app.sent();
    }

    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << name << ": " << driver.why(); }
    bool hasLoadingOverlay() { return driver.shown("LoadPanel"); }
    bool isConnected() { return SocketClient::checkSocket() && SocketChatClient::checkSocket(); }
    void sendFromServer(int message, const Json& body) {  // from the game server
        app.runOnServer([&](LocalServer& server) { server.pushToAll(message, body); });
        driver.wait(0.1);
    }
    void sendFromChatServer(int message, const Json& body) {
        app.runOnServer([&](LocalServer& server) { server.sendMessage(Channel::chat, PD::user.accid, message, body); });
        driver.wait(0.1);
    }
    void disconnect(Channel channel) {
        app.runOnServer([&](LocalServer& server) { server.disconnectAll(channel); });
    }
    // Counts what the game has sent since the last call, by the kind and number or name: "game 1001", "native 12001",
    // "link userInfo".
    std::map<std::string, int> countSent() {
        std::map<std::string, int> times;
        for (const std::string& line : app.sent()) ++times[line.substr(0, line.find(' ', line.find(' ') + 1))];
        return times;
    }
};
