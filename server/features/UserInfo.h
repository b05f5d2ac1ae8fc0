#pragma once
// The request "userInfo". The game sends it at login, and whenever it loads the account again.

#include "server/LocalServer.h"

// Returns false if the game only reloads the account, whatever the player is doing. Things that are sent once, or that
// start again with the program, are for logins only.
inline bool isLogin(const Call& call) { return !call.params["afresh"].flag(); }
