#pragma once
// The chat, for features that have something to say there.

#include <string>

#include "server/LocalServer.h"

inline constexpr const char* kBroadcastChannel = "area_1";
inline constexpr const char* kServerChannel = "server_1_1";
inline constexpr const char* kFriendsChannel = "friend_0";
std::string familyChannel(const std::string& family);
bool isOnChannel(LocalServer& server, const std::string& accid, const std::string& channel);  // a shared one
// From `sender` to all on a shared channel, or to one friend. `kind`: the message's number, as text.
void sendChatMessage(LocalServer& server, const std::string& channel, const std::string& sender,
                     const std::string& kind, const Json& content, const std::string& to = {});
// A grey line that only this player sees.
void sendSystemTip(LocalServer& server, const std::string& accid, const std::string& channel, const std::string& text);

// To the one whom it finds away. Of all that waits there, the last fifty from those whom the player follows stay, and the
// last fifty of all others: strangers push out no word of a friend. `sender`: the path to the id, in an item.
enum class Eviction { oldest, busiestSender };  // `busiestSender`: the oldest of the sender who has most there
void addToInbox(Json& account, const char* list, const Json& item, const char* sender,
                Eviction goes = Eviction::oldest);
constexpr int kPublicMessageLimit = 4;  // messages to everybody, and envelopes, in ten seconds
constexpr int64_t kTenSeconds = 10'000;

int64_t bubbleOf(Call& call);                            // that the caller wears, while it lasts
void sendMissedMessages(Call& call);                     // what friends wrote while the caller was away
Json titleOf(LocalServer& server, const Resident& who);  // that a resident wears beside the name; {}: none

// --- What residents say. The lines are in talk.json.

// One of these lines; each comes once before one comes again.
std::string nextTalkLine(LocalServer& server, const std::string& lines);
// A resident writes it, so many seconds from now.
void sayAsResident(LocalServer& server, const std::string& resident, double after, const std::string& channel,
                   const std::string& text, const std::string& to = {});
// Two players or more are there. Then residents leave the broadcasts alone, and write to none of them but their friends: each
// such line lights the chat's red dot, which shall tell of a friend's message.
bool hasSeveralPlayers(LocalServer& server);
std::string pickOnlinePlayer(Call& call);  // one who is there, for a resident; "": nobody
std::string pickOnlineResident(LocalServer& server,
                               const std::string& channel);  // a resident who is online; "": nobody
void letResidentAnswer(Call& call, const std::string& channel, const std::string& kind,
                       const std::string& text);  // what the caller said

// --- Red envelopes

struct RedEnvelope {
    std::string id, sender;
    int64_t diamonds = 0, shares = 1;
    std::string wish;
    std::string channel = kServerChannel, to;  // `to`: the one who may take it, among friends
    bool bought = false;                       // with money: what nobody takes of it comes back
};
void giveEnvelope(LocalServer& server, const RedEnvelope& envelope);
void giveEnvelope(LocalServer& server, const std::string& resident);  // to the whole server
