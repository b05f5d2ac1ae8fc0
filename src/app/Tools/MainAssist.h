#pragma once
// MainAssist: the app-wide hub. It hears the server messages that no single screen owns, counts down what runs out, and
// keeps the last error of each request.

#include <string>

namespace MainAssist {
void listenMsg();   // binds the handlers to the root view, once a run
void loginSpine();  // fills the cache of the login animation, at the first call of the run

// Countdowns on the root view; calling again starts them afresh.
void checkVipLeftTime();
void checkHeadTime();
void checkHeadBoxLeftTime();
void checkBagGiftLeftTime();

// The fight server's login: first the map configuration where the mode needs one.
void GetDevourConf();
void listenFightServer();

// Runs at each connection of the game server, the first one and every reconnect: what a service must ask for afresh.
// Low `order` first.
struct OnGameConnected {
    OnGameConnected(int order, void (*fn)());
};
void gameConnected();

void leftDevour();  // out of a running black-hole match, back in the hall

void setRequestError(int messageId, const std::string& text);
std::string getRequestError(int messageId);
void deleteRequestError(int messageId);
}  // namespace MainAssist
