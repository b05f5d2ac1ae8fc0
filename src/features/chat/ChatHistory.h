#pragma once
// ChatHistory: the chat as the logged-in account sees it: channels, conversations, partners. The app-wide hub feeds it
// every received message; the chat's screens read it and follow its events.
//
// A conversation belongs to a channel and an id: the partner's account id in the private channel, `chatDefaultId` in
// all others. Private conversations are kept on disk for each account, and so are the lists that belong to them; the
// other channels live until the next login. Players' cards are in ChatCards.h, red envelopes in ChatEnvelopes.h.

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "src/features/chat/ChatCards.h"
#include "src/player/ChatEntry.h"

namespace ChatHistory {
struct chatGroupType {
    enum : int { Notice = 1, Server, Family, Private, Team };
};
inline const std::string chatDefaultId = "1";
inline const std::vector<std::string> chatDefaultChannelIds{"area_1", "server_1_1", "friend_0",
                                                            "family_0"};  // as the server orders them

inline std::vector<std::string> chatId;  // by channel, from 1: the first stands at 0
int channelOf(const std::string& id);    // 0 for one that is not ours

// --- Conversations
struct Unread {
    int count = 0;
    std::string content;   // a preview of the last one
    int lastUseCount = 0;  // how many the chat's window has told of
};
struct Conversation {
    std::vector<ChatEntry> entries;  // oldest first; time marks among them
    Unread unread;
};
using Key = std::pair<int, std::string>;  // channel and id
inline std::map<Key, Conversation> chatContentData;

// From the login's reply on: whose chat this is. What comes earlier is left to the server to offer again.
bool isReady();
void loadChatTargetBaseData(int channel, const std::string& id);    // once; the latest entries
int loadChatTargetPrePageData(int channel, const std::string& id);  // how many earlier ones came in front
void removeChatTarget(int channel, const std::string& id);          // for good, with its files
void removeAllNewMessageCountData(int channel, const std::string& id);

bool checkChatDataExisted(int channel, const std::string& id, const ChatEntry& entry);
// Adds it. A red envelope that is there already is brought up to date instead, where `updateEnvelope` allows it.
void updateChatTargetData(int channel, const std::string& id, ChatEntry entry, bool updateEnvelope = false);

// --- Partners
inline std::vector<std::string> privateChatList;  // partners, the latest first
inline std::string privateCurChatId = chatDefaultId;
bool isPartner(const std::string& accid);  // one can talk with: the id names a folder, and comes from outside
void updatePrivateChatList(const std::string& accid);  // to the front
void setPrivateCurChatId(const std::string& accid);
bool updateOnlineState(const std::string& accid, bool online);  // whether that is news
bool checkOnline(const std::string& accid);

inline std::set<std::string> canChat;       // partners whose program is known to be new enough
inline std::vector<std::string> blackList;  // the latest last
void addToBlackList(const std::string& accid);
void removeFromBlackList(const std::string& accid);
bool checkIsInBlackList(const std::string& accid);

// Whether the player has greeted those who joined the family at this time. `greet`: they have, from now on.
bool checkFamilySayHello(int64_t time, bool greet = false);
}  // namespace ChatHistory
