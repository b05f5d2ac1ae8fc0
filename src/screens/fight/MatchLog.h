#pragma once
// FightLog uploads the record of each match to the server. Unsent records are stored, and sent one at a time, even
// after a new login or a restart of the game.

#include <string>

namespace FightLog {
void init();                // call it after a login: sends the records that the account has in storage
void initGameLog();         // call it when a match begins
void recordNetDelayTime();  // stores the delay of the last heartbeat, for matches in rooms
void sendNativeGameLog(const std::string& content);  // `content`: the arena's record of the match that has ended
}  // namespace FightLog
