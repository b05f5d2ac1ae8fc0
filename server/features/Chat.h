#pragma once
// Chat messages and red envelopes from other features, and what residents say.

#include <string>

#include "server/LocalServer.h"

inline constexpr const char* kBroadcastChannel = "area_1";
inline constexpr const char* kServerChannel = "server_1_1";
inline constexpr const char* kFriendsChannel = "friend_0";
std::string familyChannel(const std::string& family);
// Returns whether the player gets the messages of a shared channel.
bool isOnChannel(LocalServer& server, const std::string& accid, const std::string& channel);
// Sends a message to a shared channel, or to the friend `to`. `kind` is the message's number.
void sendChatMessage(LocalServer& server, const std::string& channel, const std::string& sender,
                     const std::string& kind, const Json& content, const std::string& to = {});
// Sends a grey line that only this player sees.
void sendSystemTip(LocalServer& server, const std::string& accid, const std::string& channel, const std::string& text);

// Selects the item that a full list drops: the oldest one, or the oldest one of the sender with the most items.
enum class Eviction { oldest, busiestSender };
// Adds an item for a player who is offline. The list keeps 50 items from players whom the owner follows, and 50 from
// others, so that strangers can't push out a friend's message. `sender` is the path of the sender's id in an item.
void addToInbox(Json& account, const char* list, const Json& item, const char* sender,
                Eviction eviction = Eviction::oldest);

// How many messages to everybody, and how many envelopes, a player may send in ten seconds.
constexpr int kPublicMessageLimit = 4;
constexpr int64_t kTenSecondsMillis = 10'000;

int64_t bubbleOf(Call& call);  // the caller's chat bubble; the usual one if the chosen one has expired
void sendMissedMessages(Call& call);
Json titleOf(LocalServer& server, const Resident& who);  // shown in the chat; {} if there is none

// --- What residents say. The lines are in talk.json.

// Returns a line from a list in talk.json. Each line comes once before one is repeated.
std::string nextTalkLine(LocalServer& server, const std::string& list);
void sayAsResident(LocalServer& server, const std::string& resident, double seconds, const std::string& channel,
                   const std::string& text, const std::string& to = {});
// Returns true if several players are online. Residents then leave the broadcasts to the players and write only to
// friends, because each message lights the red dot.
bool hasSeveralPlayers(LocalServer& server);
std::string pickOnlinePlayer(Call& call);  // "" if nobody is online
// Returns a resident who is online and gets the messages of this channel, or "" if there is none.
std::string pickOnlineResident(LocalServer& server, const std::string& channel);
// Lets a resident answer a player's message on a shared channel. `kind` is the message's number.
void letResidentAnswer(Call& call, const std::string& channel, const std::string& kind, const std::string& text);

// --- Red envelopes

struct RedEnvelope {
    std::string id, sender;
    int64_t diamonds = 0, shares = 1;
    std::string wish;
    std::string channel = kServerChannel, to;  // `to`: a friend, who alone may take it
    bool bought = false;                       // paid with money, so the sender gets the remaining diamonds back
};
void giveEnvelope(LocalServer& server, const RedEnvelope& envelope);
void giveEnvelope(LocalServer& server, const std::string& resident);  // from a resident, to the whole server
