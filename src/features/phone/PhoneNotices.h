#pragma once
// Handles notices that the phone sends by itself, such as another account, another network or a late payment.

namespace AM {
void regCommonFunc();  // starts receiving the notices, once per run
void loginAgain();     // the account has changed: goes to the login or restarts it
void reconnectAll();   // also replaces connections that still seem to work
}  // namespace AM
