#pragma once
// One message of a conversation, and how it is stored.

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
inline const std::string sysMsgAccid = "dozov-adurido";  // the sender of what the system says
}  // namespace ChatHistory

struct ChatEntry {
    int msgType = 0;
    std::string id;  // the sender's account
    int64_t time = 0;
    int pos = 0;  // the sender's place in the family
    std::string content;
    int64_t animiId = 0;
    std::string tip, redEnvelopeId, senderId;  // of a red envelope ...
    int over = 0;                              // ... 0 open, 1 grabbed by me, 2 all taken, 3 expired
    Json sendUser;                             // ... that came while the player was away: the sender's card
    std::string imagePath;                     // of a picture
    std::string title, familyIdx, familyName;  // of a family's invitation
    Json styles;

    // Takes the news of the same envelope; what was taken or has expired never opens again.
    void update(const ChatEntry& news);
    Json record() const;
    static ChatEntry of(const Json& record);
};
