#pragma once
// Chat messages and red envelopes from other features, and what residents say.

#include <string>

#include "server/LocalServer.h"

inline constexpr const char* kBroadcastChannel = "area_1";
inline constexpr const char* kServerChannel = "server_1_1";
inline constexpr const char* kFriendsChannel = "friend_0";
std::string familyChannel(const std::string& family);
// Returns whether the player gets the messages of a channel that several players share.
bool isOnChannel(LocalServer& server, const std::string& accid, const std::string& channel);
// Sends a message to all players on a shared channel, or to the friend `to`. `kind` is the message's number as text.
void sendChatMessage(LocalServer& server, const std::string& channel, const std::string& sender,
                     const std::string& kind, const Json& content, const std::string& to = {});
// Sends a grey line that only this player sees.
void sendSystemTip(LocalServer& server, const std::string& accid, const std::string& channel, const std::string& text);

enum class Eviction { oldest, busiestSender };  // `busiestSender` drops the oldest item of the sender who has the most
// Adds an item to a list for a player who is offline. The list keeps the last 50 items from players whom the owner
// follows, and the last 50 from all others. So strangers can't push out a friend's message. `sender` is the path of the
// sender's id in an item.
void addToInbox(Json& account, const char* list, const Json& item, const char* sender,
                Eviction eviction = Eviction::oldest);
constexpr int kPublicMessageLimit = 4;  // messages to everybody, or envelopes, that a player may send in ten seconds
constexpr int64_t kTenSecondsMillis = 10'000;

int64_t bubbleOf(Call& call);         // the caller's bubble; the usual one if the chosen one has expired
void sendMissedMessages(Call& call);  // sends what friends wrote while the caller was offline
Json titleOf(LocalServer& server, const Resident& who);  // a resident's title beside the name; {} if there is none

// --- What residents say. The lines are in talk.json.

// Returns a line from the list at this path in talk.json. Each line comes once before one is repeated.
std::string nextTalkLine(LocalServer& server, const std::string& list);
// Lets a resident write a text after some seconds.
void sayAsResident(LocalServer& server, const std::string& resident, double seconds, const std::string& channel,
                   const std::string& text, const std::string& to = {});
// Returns whether two or more players are online. Then residents leave the broadcast channel to them and write only to
// their friends, because each message lights the chat's red dot, which should announce friends.
bool hasSeveralPlayers(LocalServer& server);
std::string pickOnlinePlayer(Call& call);  // a random one, for a resident's action; "" if nobody is online
// Returns a random resident who is online and on the channel, or "".
std::string pickOnlineResident(LocalServer& server, const std::string& channel);
// Lets a resident answer what the caller wrote on a shared channel.
void letResidentAnswer(Call& call, const std::string& channel, const std::string& kind, const std::string& text);

// --- Red envelopes

struct RedEnvelope {
    std::string id, sender;
    int64_t diamonds = 0, shares = 1;
    std::string wish;
    std::string channel = kServerChannel, to;  // `to` is the friend who may take it, on the friends' channel
    bool bought = false;                       // with money: the sender gets back what nobody takes
};
void giveEnvelope(LocalServer& server, const RedEnvelope& envelope);
void giveEnvelope(LocalServer& server, const std::string& resident);  // to the whole server
