#pragma once
// The phone's own notices: another account, another network, an edited profile, a purchase to repeat ...

#include <functional>

class BaseGame;

namespace AM {
void regCommonFunc();  // opens the channel, once a run
void loginAgain();     // somebody else plays now: back to the login, or from its beginning
void connectAgain();   // on all lines, also where the old ones seem to stand
// The line is gone, and does not come back by itself: does the player log in anew, or `connect`?
BaseGame* askToConnect(std::function<void()> connect);
}  // namespace AM
