#pragma once
// One message of a conversation, and the record in which it is stored.

#include <cstdint>
#include <string>

#include "engine/io/Json.h"

namespace ChatHistory {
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
inline const std::string sysMsgAccid = "dozov-adurido";  // the sender of system messages
}  // namespace ChatHistory

struct ChatEntry {
    int msgType = 0;
    std::string id;  // the sender's account id
    int64_t time = 0;
    int pos = 0;  // the sender's rank in the family
    std::string content;
    int64_t animiId = 0;
    // A red envelope:
    std::string tip, redEnvelopeId, senderId;
    int over = 0;           // 0: not opened, 1: opened by the player, 2: empty, 3: expired
    Json sendUser;          // the sender's profile, if the envelope was sent while the player was offline
    std::string imagePath;  // for a picture
    std::string title, familyIdx, familyName;  // for an invitation to a family
    Json styles;

    // Updates a red envelope. One that was opened or has expired never opens again.
    void update(const ChatEntry& news);
    Json record() const;
    static ChatEntry of(const Json& record);
};
