#pragma once
// ChatHistory: what the chat shows of a player beside each message, one card an account, the newest that is known. And what
// others see of the player there: the bubble, and the title shared with a friend.

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace ChatHistory {
inline constexpr int defaultTalkBoxId = 47000;
inline constexpr int defaultChatTitleID = 48000;  // no title; those that show are above it
}  // namespace ChatHistory

struct ChatTitle {
    ChatTitle() = default;
    explicit ChatTitle(const Json& row);
    int64_t id = ChatHistory::defaultChatTitleID;
    std::string friendUid, friendNickName;
    // Of the player's own list:
    std::string name, getWay;
    bool owned = false, inuse = false;
    int64_t endTime = -1;  // by the server's clock; -1: never
    int64_t dressNum = 0;  // what it adds to the dress value
};

struct ChatPlayer {
    ChatPlayer() = default;
    explicit ChatPlayer(const Json& card);  // as messages carry it
    void takeProfile(const Json& profile);  // of a red envelope's sender
    std::string accid, nickname, headUrl, groupName;
    int headFrame = 0, dressLv = 1, talkboxId = 0, sex = 1, groupRole = 0;
    double charmVal = 0;
    int64_t updateTime = 0;
    ChatTitle chatTitleData;
    int viptqLevel = 0;
};

namespace ChatHistory {
void updateChatPlayerInfo(ChatPlayer player, bool force = false);  // the newer one stays; the server names the nameless
bool knowsPlayer(const std::string& accid);
// A stranger has a card, too, until the server has told who it is: then GET_PLAYER_INFO_SUCCESS comes.
const ChatPlayer& getPlayerInfo(const std::string& accid);

// --- The player's own
Json getSelfInfo();     // the card that goes with each message
void updateSelfInfo();  // after a change of it

inline int curTalkBoxId = defaultTalkBoxId;
void setChatbubble(std::optional<int> id);

inline std::vector<ChatTitle> chatTitleData;  // all that there are; empty until loaded
inline ChatTitle curChatTitleData;            // the one that is shown
// `loaded` comes once the list is there. A failure is tried again some times.
void reqChatAppellationList(std::function<void()> loaded = {});
void setChatTitleId(int64_t id);  // shows it, and tells those who hear the open conversation
}  // namespace ChatHistory
