#pragma once
// MainAssist: the app-wide hub. Features register here what they hear from the servers whatever screen is open; it also
// keeps the last error of each request.

#include <string>
#include <vector>

namespace MainAssist {
void loginSpine();  // fills the cache of the login animation, at the first call of the run

// What a feature hears from the game server for the whole run, whatever screen is open: it binds its messages to the
// root view in `listenMsg` (MessageHandlers.h). A feature names its service once, beside its code:
//
//     static MainAssist::Service family("FamilyService", [] { hearTheFamily(); });
struct Service {
    Service(const char* name, void (*listenMsg)());
    static std::vector<std::string> names();
};
void listenMsg();  // binds them all, once a run

// Runs at each connection of the game server, the first one and every reconnect: what a service must ask for afresh.
// Low `order` first.
struct OnGameConnected {
    OnGameConnected(int order, void (*fn)());
};
void runGameConnected();
// The same for a match's own server: the login there.
struct OnFightConnected {
    explicit OnFightConnected(void (*fn)());
};
void runFightConnected();

void setRequestError(int messageId, const std::string& text);
std::string getRequestError(int messageId);
void deleteRequestError(int messageId);
}  // namespace MainAssist
