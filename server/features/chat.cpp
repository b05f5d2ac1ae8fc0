// The chat. A message goes to all players on its channel, and players who join later get the latest ones.

#include <algorithm>

#include "native/Messages.h"
#include "server/features/Chat.h"
#include "server/features/FamilyMembers.h"
#include "server/features/RateLimits.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Requests.h"

namespace {
constexpr const char* kText = "1001";
constexpr const char* kEmoji = "1003";
constexpr const char* kLargeEmoji = "1004";
constexpr const char* kNewCard = "1007";  // the player's name, picture or the like has changed
constexpr const char* kEmojiWithText = "1009";
constexpr const char* kEnvelope = "1005";  // the game requests missed envelopes by itself
// The kinds of messages that players may send. Only the server sends other kinds.
constexpr const char* kPlayerKinds[] = {kText, kEmoji, kLargeEmoji, kNewCard, kEmojiWithText};
constexpr int kRepeated = 3;                                 // `bizId` of a message that the game may already have
constexpr size_t kMaxMessages = 50, kMaxContentBytes = 400;  // messages kept for a channel; bytes of one message
constexpr size_t kMaxCardBytes = 500;                        // bytes of the field `groupName`
// How many messages a player may send in ten seconds. Each gift of a combo is a message to a friend.
constexpr int kMessageLimit = 10, kFriendMessageLimit = 60;
constexpr int64_t kSecond = 1000, kInitialGapSeconds = 400;  // between the messages that fill a new channel

// Returns the sender's data as the chat shows it. The title comes from the player's own game. Only the family's channel
// shows the position in the family.
Json cardFor(LocalServer& server, const std::string& accid, const std::string& channel) {
    const Json card = publicDataOf(server, accid);
    const Json& account = server.readAccount(accid);
    const std::string family = familyIdOf(account);
    const bool inFamilyChannel = !family.empty() && channel == familyChannel(family);
    const Json& reported = account["chatCard"];
    return {{"accid", accid},
            {"nickname", card["nickname"]},
            {"headUrl", card["figure_url"]},
            {"headFrame", card["picFrameId"]},
            {"dressLv", card["dress_lv"]},
            {"sex", card["sex"]},
            {"talkboxId", reported["talkboxId"].integer()},
            {"charmVal", account["user"]["charm_value"].integer()},
            {"groupName", reported["groupName"].text(Json{{"viptqLevel", vipLevel(account)},
                                                          {"chatTitleData", titleOf(server, Resident::byId(accid))}}
                                                         .dump())},
            {"groupRole", inFamilyChannel ? positionOf(readFamily(server, family), accid) : 0}};
}

bool isForEverybody(const std::string& channel) { return channel == kServerChannel || channel == kBroadcastChannel; }
std::string recordNameOf(const std::string& channel) { return "chat " + channel; }

void storeMessage(LocalServer& server, const std::string& channel, const Json& message) {
    Json& messages = server.shared(recordNameOf(channel));
    messages.push(message);
    while (messages.size() > kMaxMessages) messages.erase(0);
}

Json messageOf(LocalServer& server, const std::string& channel, const std::string& sender, const std::string& kind,
               const Json& content, int64_t time) {
    return {{"bizId", std::stoi(kind)},
            {"chatId", channel},
            {"msgId", kind},
            {"time", time},
            {"sendUser", cardFor(server, sender, channel)},
            {"content", content}};
}

void deliverToChannel(LocalServer& server, const std::string& channel, const Json& message) {
    if (message["msgId"].text() != kNewCard) storeMessage(server, channel, message);
    if (isForEverybody(channel)) return server.broadcast(Channel::chat, Messages::GetChatMsg, message);
    std::vector<std::string> players = server.connectedPlayers(Channel::chat);
    std::erase_if(players, [&](const std::string& accid) { return !isOnChannel(server, accid, channel); });
    server.sendMessage(Channel::chat, players, Messages::GetChatMsg, message);
}

// --- Messages of players and residents

// A resident who wrote to a player looks online to them for an hour, so that they can answer.
constexpr int64_t kReplyWaitMillis = 3'600'000;
const char* const kWroteAt = "wroteAt";  // field of an account: when each resident wrote last

bool isAwaitingReply(const Json& player, const std::string& resident, int64_t now) {
    return cooldownEnd(player[kWroteAt][resident].integer() + kReplyWaitMillis, now, kReplyWaitMillis) > now;
}
void noteResidentWrote(Json& player, const std::string& resident, int64_t now) {
    Json waiting = Json::object();
    for (const auto& [writer, at] : player[kWroteAt].members())
        if (isAwaitingReply(player, writer, now)) waiting.set(writer, at);
    player.set(kWroteAt, waiting.set(resident, now));
}

// The game recognises repeated messages by sender and second, so each message of a sender gets its own second. After a
// combo of gifts, that may be in the future (`chatAhead`).
void storeMissedMessage(Json& account, Json message) {
    const std::string sender = message["sendUser"]["accid"].text();
    int64_t last = account["chatAhead"][sender].integer();
    for (const Json& earlier : account["missedChat"])
        if (earlier["sendUser"]["accid"] == sender) last = std::max(last, earlier["time"].integer());
    message.set("time", std::max(message["time"].integer(), last + 1));
    addToInbox(account, "missedChat", message.set("bizId", kRepeated), "sendUser.accid", Eviction::busiestSender);
}

void sendPrivateMessage(LocalServer& server, const std::string& sender, const std::string& to, Json message) {
    if (to == sender || !server.hasPlayer(to)) return;
    message.set("receiveUser", cardFor(server, to, kFriendsChannel));
    if (Resident::byId(sender) && !Resident::byId(to)) noteResidentWrote(server.account(to), sender, server.now());
    server.sendMessage(Channel::chat, sender, Messages::GetChatMsg, message);
    const bool delivered = server.sendMessage(Channel::chat, to, Messages::GetChatMsg, message);
    if (!delivered && !Resident::byId(to) && message["msgId"] != kEnvelope)
        storeMissedMessage(server.account(to), message);
}

bool canSendMessage(Call& call, const std::string& channel, bool paid) {
    if (paid) return true;
    if (channel == kFriendsChannel)
        return withinRateLimit(call, "chat with friends", kFriendMessageLimit, kTenSecondsMillis);
    return withinRateLimit(call, "chat", kMessageLimit, kTenSecondsMillis) &&
           (!isForEverybody(channel) || withinRateLimit(call, "aloud", kPublicMessageLimit, kTenSecondsMillis));
}

// Sends the text back, because the game has already cleared the input field.
void returnUnsentText(Call& call, const std::string& channel, const std::string& kind) {
    const std::string text = kind == kText ? call.params["content"][0].text() : "[表情]";
    if (kind != kNewCard && text.size() <= kMaxContentBytes)
        sendSystemTip(call.server, call.accid, channel, "说得太快啦，这句没发出去：" + text);
}

void handleMessage(Call& call) {
    const std::string channel = call.params["chatId"].text(), kind = call.params["msgId"].text();
    if (std::ranges::find(kPlayerKinds, kind) == std::end(kPlayerKinds)) return;
    const bool isBroadcast = channel == kBroadcastChannel && kind != kNewCard && !Resident::byId(call.accid);
    // A used bugle pays for one broadcast.
    const bool paid = isBroadcast && call.account["shouts"]["paid"].integer() > 0;
    if (!canSendMessage(call, channel, paid)) return returnUnsentText(call, channel, kind);
    Json content = Json::list();
    for (const Json& part : call.params["content"]) content.push(part.text());
    if (content.dump().size() > kMaxContentBytes) return;
    if (const Json& card = call.params["sendUser"]; card.isObject() && card["groupName"].text().size() <= kMaxCardBytes)
        call.account.set("chatCard", {{"talkboxId", bubbleOf(call)}, {"groupName", card["groupName"].text()}});
    if (isBroadcast && !paid) return;
    if (paid) call.account.ensure("shouts").addTo("paid", -1);
    const Json message = messageOf(call.server, channel, call.accid, kind, content, call.server.now() / kSecond);
    if (channel == kFriendsChannel)
        return sendPrivateMessage(call.server, call.accid, call.params["receiveUser"]["accid"].text(), message);
    if (!isOnChannel(call.server, call.accid, channel)) return;
    deliverToChannel(call.server, channel, message);
    if (channel == kBroadcastChannel || kind == kNewCard || Resident::byId(call.accid)) return;
    const bool hasEmojiAndText = kind == kEmojiWithText;  // residents answer its text
    letResidentAnswer(call, channel, hasEmojiAndText ? kText : kind, content[hasEmojiAndText ? 1 : 0].text());
}

// --- Joining a channel

// Adds messages as if residents had talked before.
void fillNewChannel(Call& call, const std::string& channel) {
    const bool isBroadcast = channel == kBroadcastChannel;
    if (!isBroadcast && channel != kServerChannel) return;
    const int64_t now = call.server.now() / kSecond;
    for (int left = isBroadcast ? 3 : 6; left > 0; --left)
        storeMessage(call.server, channel,
                     messageOf(call.server, channel, Resident{7 + 31 * left}.accid(), kText,
                               Json::list({nextTalkLine(call.server, isBroadcast ? "broadcast" : "world")}),
                               now - kInitialGapSeconds * left));
}

void joinChannel(Call& call) {
    const std::string channel = call.params["chatId"].text();
    call.answer(Messages::JoinChatChannel, {{"chatId", channel}, {"accid", call.accid}});
    if (!isOnChannel(call.server, call.accid, channel)) return;
    const bool first = call.server.sharedRecord(recordNameOf(channel)).empty();
    if (first) fillNewChannel(call, channel);
    const Json messages = call.server.sharedRecord(recordNameOf(channel));
    for (Json message : messages) call.answer(Messages::GetChatMsg, message.set("bizId", kRepeated));
    if (first && channel == kServerChannel) giveEnvelope(call.server, Resident{8}.accid());
}

void onlineStates(Call& call) {
    Json states = Json::list();
    for (const Json& id : call.params) {
        if (states.size() == kMaxIds) break;
        const bool online =
            call.server.isOnline(id.text()) || isAwaitingReply(call.account, id.text(), call.server.now());
        states.push({{"accid", id.text()}, {"online", online ? "1" : "0"}});
    }
    call.answer(Messages::OnlineStatus, states);
}

// Every game on this server is new enough to chat.
Json versions(Call& call) {
    Json list = Json::list();
    if (const std::string id = call.params["userIds"].text(); call.server.hasPlayer(id))
        list.push({{"accid", id}, {"canChat", 1}});
    return ok({{"userList", list}});
}

Feature chat("chat", [](Handlers& on) {
    on.link("get_user_version", versions);
    on.message(Messages::JoinChatChannel, joinChannel);
    on.message(Messages::SendChatMsg, handleMessage);
    on.message(Messages::OnlineStatus, onlineStates);
});
}  // namespace

void sendMissedMessages(Call& call) {
    const Json missed = call.account["missedChat"], previousAhead = call.account["chatAhead"];
    const int64_t now = call.server.now() / kSecond;
    // Times of delivered messages that are still in the future, by sender.
    Json ahead = Json::object();
    const auto note = [&](const std::string& sender, const Json& time) {
        if (time.integer() > now) ahead.set(sender, time);
    };
    for (const auto& [sender, time] : previousAhead.members()) note(sender, time);
    for (const Json& message : missed) {
        call.answer(Messages::GetChatMsg, message);
        note(message["sendUser"]["accid"].text(), message["time"]);
    }
    call.account.erase("missedChat");
    if (ahead.empty()) call.account.erase("chatAhead");
    else call.account.set("chatAhead", ahead);
}

void sendSystemTip(LocalServer& server, const std::string& accid, const std::string& channel, const std::string& text) {
    constexpr int kSystemTip = 0;
    server.sendMessage(
        Channel::chat, accid, Messages::GetChatMsg,
        {{"bizId", kSystemTip}, {"chatId", channel}, {"time", server.now() / kSecond}, {"bizMsg", text}});
}

void addToInbox(Json& account, const char* list, const Json& item, const char* sender, Eviction eviction) {
    Json& items = account.ensure(list).push(item);
    if (items.size() <= kMaxMessages) return;
    auto isFollowed = [&](const Json& one) { return account["follows"].contains(one.at(sender)); };
    const bool isNewFollowed = isFollowed(item);
    std::vector<int> sameGroup;
    for (int i = 0; i < int(items.size()); ++i)
        if (isFollowed(items[i]) == isNewFollowed) sameGroup.push_back(i);
    if (sameGroup.size() <= kMaxMessages) return;
    std::map<std::string, int> countBySender;
    auto count = [&](int i) -> int& { return countBySender[items[i].at(sender).text()]; };
    if (eviction == Eviction::busiestSender)
        for (int i : sameGroup) ++count(i);
    // The first maximum is the oldest item.
    items.erase(*std::ranges::max_element(sameGroup, {}, count));
}

std::string familyChannel(const std::string& family) { return "group_" + family; }

bool isOnChannel(LocalServer& server, const std::string& accid, const std::string& channel) {
    if (isForEverybody(channel)) return true;
    const std::string family = familyIdOf(server.readAccount(accid));
    return !family.empty() && channel == familyChannel(family);
}

void sendChatMessage(LocalServer& server, const std::string& channel, const std::string& sender,
                     const std::string& kind, const Json& content, const std::string& to) {
    const Json message = messageOf(server, channel, sender, kind, content, server.now() / kSecond);
    if (to.empty()) deliverToChannel(server, channel, message);
    else sendPrivateMessage(server, sender, to, message);
}
