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

void setRequestError(int messageId, const std::string& text);
std::string getRequestError(int messageId);
void deleteRequestError(int messageId);
}  // namespace MainAssist
