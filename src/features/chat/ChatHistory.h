#pragma once
// The chat of the logged-in account: channels, conversations, partners and the blacklist. MainAssistChat.cpp adds each
// received message. The chat's screens read the data and follow its events.
//
// A conversation has a channel and an id. The id is the partner's account in the private channel and `chatDefaultId` in
// all others. Private conversations and the lists of partners are kept on disk for each account. Other conversations
// last until the next login. Players' cards are in ChatCards.h, red envelopes in ChatEnvelopes.h.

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
// Channels to use if the login's reply lists none, in the server's order.
inline const std::vector<std::string> chatDefaultChannelIds{"area_1", "server_1_1", "friend_0", "family_0"};

inline std::vector<std::string> chatId;  // the server's id of each channel, at index channel - 1
int channelOf(const std::string& id);    // 0 for an unknown id

// --- Conversations
struct Unread {
    int count = 0;
    std::string content;   // preview of the latest message
    int lastUseCount = 0;  // `count` when the chat window last updated the family's red dot
};
struct Conversation {
    std::vector<ChatEntry> entries;  // oldest first, with time marks between them
    Unread unread;
};
using ConversationKey = std::pair<int, std::string>;  // channel and id
inline std::map<ConversationKey, Conversation> chatContentData;

// True after the login's reply, which tells whose chat this is. Earlier messages are dropped.
bool isReady();
void loadChatTargetBaseData(int channel, const std::string& id);    // reads the latest entries, once
int loadChatTargetPrePageData(int channel, const std::string& id);  // reads earlier entries; returns how many
void removeChatTarget(int channel, const std::string& id);          // also deletes its files
void removeAllNewMessageCountData(int channel, const std::string& id);

// Returns whether the conversation has an entry with the same sender, type and time.
bool checkChatDataExisted(int channel, const std::string& id, const ChatEntry& entry);
// Adds an entry. A red envelope that the conversation already has is updated instead, if `mayUpdateEnvelope` is set.
void updateChatTargetData(int channel, const std::string& id, ChatEntry entry, bool mayUpdateEnvelope = false);

// --- Partners
inline std::vector<std::string> privateChatList;  // latest first
inline std::string privateCurChatId = chatDefaultId;
// Returns whether the id can be a partner's. It comes from other players, and names a folder on disk.
bool isPartner(const std::string& accid);
void updatePrivateChatList(const std::string& accid);  // moves or adds a partner to the front
void setPrivateCurChatId(const std::string& accid);
bool updateOnlineState(const std::string& accid, bool online);  // returns whether the state is new
bool checkOnline(const std::string& accid);

inline std::set<std::string> canChat;       // partners whose game is new enough to chat
inline std::vector<std::string> blackList;  // oldest first
void addToBlackList(const std::string& accid);
void removeFromBlackList(const std::string& accid);
bool checkIsInBlackList(const std::string& accid);

// Returns whether the player has greeted the members who joined the family at this time. `greet` records a greeting.
bool checkFamilySayHello(int64_t time, bool greet = false);
}  // namespace ChatHistory
