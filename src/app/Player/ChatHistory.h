#pragma once
// ChatHistory: the chat as the logged-in account sees it: channels, conversations, partners. The app-wide hub feeds it
// every received message; the chat's screens read it and follow its events.
//
// A conversation belongs to a channel and an id: the partner's account id in the private channel, `chatDefaultId` in
// all others.

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

#include "engine/io/Json.h"

struct ChatEntry {
    int msgType = 0;
    std::string id;  // the sender's account
    int64_t time = 0;
    int pos = 0;  // the sender's place in the family
    std::string content;
    int64_t animiId = 0;
    std::string tip, redEnvelopeId, senderId;  // of a red envelope ...
    int over = 0;                              // ... 0 open, 1 grabbed by me, 2 all taken, 3 expired
    std::string title, familyIdx, familyName;  // of a family's invitation
    Json styles;
};

struct ChatPlayer {
    ChatPlayer() = default;
    explicit ChatPlayer(const Json& card);  // as messages carry it
    void takeProfile(const Json& profile);  // of a red envelope's sender
    std::string accid, nickname, headUrl, groupName;
    int headFrame = 0, dressLv = 1, talkboxId = 0, sex = 1, groupRole = 0;
    double charmVal = 0;
    int64_t updateTime = 0;
    Json chatTitleData;  // `id`, `friendUid`, `friendNickName`
    int viptqLevel = 0;
};

namespace ChatHistory {
struct chatGroupType {
    enum : int { Notice = 1, Server, Family, Private, Team };
};
struct chatMsgType {
    enum : int {
        SysTip = 0,
        Text = 1001,
        Image,
        Emogi,
        Expression,
        RedEnvelope,
        Time,
        UpdateUserInfo,
        JoinFamilySuccess,
        Emogi_Text,
        Family_Invite,
        Family_created,
    };
};
inline const std::string chatDefaultId = "1";
inline const std::string sysMsgAccid = "dozov-adurido";
inline const std::vector<std::string> chatDefaultChannelIds{"area_1", "server_1_1", "friend_0",
                                                            "family_0"};  // as the server orders them

inline std::vector<std::string> chatId;  // by channel, from 1: the first stands at 0
int channelOf(const std::string& id);    // 0 for one that is not ours

// --- Conversations
struct Unread {
    int count = 0;
    std::string content;  // a preview of the last one
};
struct Conversation {
    std::vector<ChatEntry> entries;  // oldest first; time marks among them
    Unread unread;
};
using Key = std::pair<int, std::string>;  // channel and id
inline std::map<Key, Conversation> chatContentData;

bool checkChatDataExisted(int channel, const std::string& id, const ChatEntry& entry);
// Adds it. A red envelope that is there already is brought up to date instead, where `updateEnvelope` allows it.
void updateChatTargetData(int channel, const std::string& id, ChatEntry entry, bool updateEnvelope = false);
int checkRedEnvelopeState(const std::string& envelopeId);
void reqNeedCheckRedEnvelopeConfirmList();  // private red envelopes that arrived while the player was away

// --- Players
void updateChatPlayerInfo(ChatPlayer player, bool force = false);  // the newer one stays; the server names the nameless
const ChatPlayer* getPlayerInfo(const std::string& accid);         // null for a stranger

inline std::vector<std::string> privateChatList;  // partners, the latest first
inline std::string privateCurChatId = chatDefaultId;
void updatePrivateChatList(const std::string& accid);           // to the front
bool updateOnlineState(const std::string& accid, bool online);  // whether that is news
bool checkOnline(const std::string& accid);

inline std::set<std::string> canChat;  // partners whose program is known to be new enough
inline std::set<std::string> blackList;
}  // namespace ChatHistory
