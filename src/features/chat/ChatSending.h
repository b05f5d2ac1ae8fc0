#pragma once
// Sends the player's chat messages and checks whether the player may write.

#include <functional>
#include <string>

#include "src/player/ChatEntry.h"

namespace ChatHistory {
bool isConnected();
bool checkConnected();  // if not, also tells the player
// The message appears when the server returns it to everybody on the channel. A red envelope is only added to the
// conversation, because its payment has already sent it.
void sendData(int channel, const std::string& id, const ChatEntry& entry);
// Sends a broadcast that `player` has paid for. It appears once, even if the connection breaks.
void sendBroadcast(const std::string& player, const std::string& text);
// Tells `callback` whether the partner's game is new enough to chat.
void checkCanChat(const std::string& accid, std::function<void(bool)> callback);

inline int redEnvelopeMaxSplitNum = 1;  // most shares of a red envelope
inline int massDressUpLv = 1;           // dress level needed to write to everybody
inline int sendDJS = 30;                // seconds between two messages to everybody
inline int sendChatDJSTime = 0;         // seconds until the next one is allowed
void setSendChatDJSTime(int seconds);
}  // namespace ChatHistory
