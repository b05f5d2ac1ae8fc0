#pragma once
// MainAssist: the hub. Features register functions here that work for the whole run, whatever screen is open: they
// handle messages, and send requests when a connection opens. The hub also keeps the last error of each request.

#include <string>
#include <vector>

namespace MainAssist {
void loginSpine();  // loads the animation of the login screen into the cache

// A feature's service. `listenMsg` listens to messages on the root view (MessageHandlers.h). Define the service beside
// the feature's code:
//
//     static MainAssist::Service family("FamilyService", [] {
//         registerHandlers({{Messages::FAMILY_LIST, showFamilies}});
//     });
struct Service {
    Service(const char* name, void (*listenMsg)());
    static std::vector<std::string> names();
};
void listenMsg();  // starts all services, once a run

// Runs `fn` each time after the game server has been connected, also after a lost connection. Use it to load what may
// have changed. Functions with a low `order` run first.
struct OnGameConnected {
    OnGameConnected(int order, void (*fn)());
};
void runGameConnected();
// Runs `fn` each time after the match server has been connected. There is only one such function: it logs the player
// in.
struct OnFightConnected {
    explicit OnFightConnected(void (*fn)());
};
void runFightConnected();

// The text of the server's last error about a message. It is deleted when the next reply to that message has been
// handled.
void setRequestError(int messageId, const std::string& text);
std::string getRequestError(int messageId);
void deleteRequestError(int messageId);
}  // namespace MainAssist
