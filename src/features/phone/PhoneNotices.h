#pragma once
// The phone's own notices: another account, another network, an edited profile, a purchase to repeat ...

namespace AM {
void regCommonFunc();  // opens the channel, once a run
void loginAgain();     // somebody else plays now: back to the login, or from its beginning
void reconnectAll();   // on all lines, also where the old ones seem to stand
}  // namespace AM
