#pragma once
// What the player says in the chat, and when they may.

#include <functional>
#include <string>

#include "src/player/ChatEntry.h"

namespace ChatHistory {
bool isConnected();
bool checkConnected();  // else nothing can be said, and the player reads so
// The server sends it back to all who hear it, the player included: only then it shows.
void sendData(int channel, const std::string& id, const ChatEntry& entry);
// A broadcast whose bugle this player has given: it goes out once, whatever becomes of the line meanwhile.
void sendBroadcast(const std::string& player, const std::string& text);
// Whether the partner's program is new enough to chat. The server is asked once.
void checkCanChat(const std::string& accid, std::function<void(bool)> answer);

inline int redEnvelopeMaxSplitNum = 1;  // shares at most
inline int massDressUpLv = 1;           // the dress level that one needs to speak to the whole server ...
inline int sendDJS = 30;                // ... and the seconds between two messages there
inline int sendChatDJSTime = 0;         // that are left of them
void setSendChatDJSTime(int seconds);
}  // namespace ChatHistory
