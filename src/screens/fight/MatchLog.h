#pragma once
// FightLog: the record of each match, uploaded once. What cannot be sent waits in storage and is tried again, one
// record at a time, across screens, logins and runs.

#include <string>

namespace FightLog {
void init();                                         // after a login: takes up the account's queue
void initGameLog();                                  // a match begins
void recordNetDelayTime();                           // room matches: the delay of the last heartbeat
void sendNativeGameLog(const std::string& content);  // the arena's record of the match that ends
}  // namespace FightLog
