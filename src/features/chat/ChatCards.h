#pragma once
// Holds the newest card of each player in the chat. A card has the name, picture, title and more, as shown beside each
// message.

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "engine/io/Json.h"

namespace ChatHistory {
inline constexpr int defaultTalkBoxId = 47000;    // the plain speech bubble
inline constexpr int defaultChatTitleID = 48000;  // no title; real titles have higher ids
}  // namespace ChatHistory

struct ChatTitle {
    ChatTitle() = default;
    explicit ChatTitle(const Json& row);
    int64_t id = ChatHistory::defaultChatTitleID;
    std::string friendUid, friendNickName;
    // Set only in the player's own list of titles:
    std::string name, getWay;
    bool owned = false, inuse = false;
    int64_t endTime = -1;  // server time in seconds; -1: never
    int64_t dressNum = 0;  // added to the dress value
};

struct ChatPlayer {
    ChatPlayer() = default;
    explicit ChatPlayer(const Json& card);   // `card`: a message's field `sendUser`
    void applyProfile(const Json& profile);  // `profile`: from a red envelope
    std::string accid, nickname, headUrl, groupName;
    int headFrame = 0, dressLv = 1, talkboxId = 0, sex = 1, groupRole = 0;
    double charmVal = 0;
    int64_t updateTime = 0;
    ChatTitle chatTitleData;
    int viptqLevel = 0;
};

namespace ChatHistory {
// Stores the card if it is newer than the known one, or if `force` is set. Requests a card that has no name.
void updateChatPlayerInfo(ChatPlayer player, bool force = false);
bool knowsPlayer(const std::string& accid);
// Returns a placeholder for an unknown player. GET_PLAYER_INFO_SUCCESS is dispatched when the real card arrives.
const ChatPlayer& getPlayerInfo(const std::string& accid);

// --- The player's own card
Json getSelfInfo();     // sent with each message
void updateSelfInfo();  // stores it again after a change

inline int curTalkBoxId = defaultTalkBoxId;
void setChatbubble(std::optional<int> id);

inline std::vector<ChatTitle> chatTitleData;  // all titles, owned or not; empty until loaded
inline ChatTitle curChatTitleData;            // the title that the player wears
// Loads `chatTitleData`, and retries a few times. `onLoaded` is called only if it succeeds.
void reqChatAppellationList(std::function<void()> onLoaded = {});
// Wears the title, and sends the new card to the open conversation.
void setChatTitleId(int64_t id);
}  // namespace ChatHistory
