// The chat: what is said on a channel goes to all who are on it, and whoever comes later reads the latest of it.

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
constexpr const char* kNewCard = "1007";
constexpr const char* kFaceWithText = "1009";
constexpr const char* kEnvelope = "1005";  // asked for by the game itself
// What players may send themselves: a text, a face, an expression, a new card, a face with a text. All else is the servers' to tell.
constexpr const char* kSayable[] = {kText, "1003", "1004", kNewCard, kFaceWithText};
constexpr int kSentAgain = 3;
constexpr size_t kMaxMessages = 50, kLongest = 400;  // messages of a channel; all of one, in bytes
constexpr size_t kLongestCard = 500;                 // of what a player adds to the own card
constexpr int kMessageLimit = 10,
              kFriendMessageLimit = 60;  // messages in ten seconds; each gift of a combo writes one to a friend
constexpr int64_t kSecond = 1000, kInitialGapSeconds = 400;  // the talk that a new world begins with, in seconds

// The title is as the player's game told it last. At home one is known by the place in the family.
Json cardFor(LocalServer& server, const std::string& accid, const std::string& channel) {
    const Json card = cardOf(server, accid);
    const Json& account = server.readAccount(accid);
    const std::string family = familyIdOf(account);
    const bool home = !family.empty() && channel == familyChannel(family);
    const Json& told = account["chatCard"];
    return {{"accid", accid},
            {"nickname", card["nickname"]},
            {"headUrl", card["figure_url"]},
            {"headFrame", card["picFrameId"]},
            {"dressLv", card["dress_lv"]},
            {"sex", card["sex"]},
            {"talkboxId", told["talkboxId"].integer()},
            {"charmVal", account["user"]["charm_value"].integer()},
            {"groupName", told["groupName"].text(Json{{"viptqLevel", vipLevel(account)},
                                                      {"chatTitleData", titleOf(server, Resident::byId(accid))}}
                                                     .dump())},
            {"groupRole", home ? positionOf(readFamily(server, family), accid) : 0}};
}

bool isForEverybody(const std::string& channel) { return channel == kServerChannel || channel == kBroadcastChannel; }
std::string recordNameOf(const std::string& channel) { return "chat " + channel; }  // the shared record

void storeMessage(LocalServer& server, const std::string& channel, const Json& message) {
    Json& talk = server.shared(recordNameOf(channel));
    talk.push(message);
    while (talk.size() > kMaxMessages) talk.erase(0);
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
    std::vector<std::string> there = server.connectedPlayers(Channel::chat);
    std::erase_if(there, [&](const std::string& one) { return !isOnChannel(server, one, channel); });
    server.sendMessage(Channel::chat, there, Messages::GetChatMsg, message);
}

// --- What players and residents say

// A resident who wrote to a player waits for the answer: so long they are there for this player, whatever others see.
constexpr int64_t kReplyWaitMillis = 3'600'000;
const char* const kWroteAt = "wroteAt";  // in the player's record, by who wrote

bool isAwaitingReply(const Json& player, const std::string& resident, int64_t now) {
    return cooldownEnd(player[kWroteAt][resident].integer() + kReplyWaitMillis, now, kReplyWaitMillis) > now;
}
void noteWriter(Json& player, const std::string& resident, int64_t now) {
    Json waiting = Json::object();
    for (const auto& [who, at] : player[kWroteAt].members())
        if (isAwaitingReply(player, who, now)) waiting.set(who, at);
    player.set(kWroteAt, waiting.set(resident, now));
}

// Who is away reads it later. The game knows what it has already by its sender and second, so each line gets a second of its
// own: after a combo of gifts one that is still to come ("ahead").
void storeMissedMessage(Json& account, Json message) {
    const std::string sender = message["sendUser"]["accid"].text();
    int64_t last = account["chatAhead"][sender].integer();
    for (const Json& one : account["missedChat"])
        if (one["sendUser"]["accid"] == sender) last = std::max(last, one["time"].integer());
    message.set("time", std::max(message["time"].integer(), last + 1));
    addToInbox(account, "missedChat", message.set("bizId", kSentAgain), "sendUser.accid", Eviction::busiestSender);
}

void sendPrivateMessage(LocalServer& server, const std::string& sender, const std::string& to, Json message) {
    if (to == sender || !server.knows(to)) return;
    message.set("receiveUser", cardFor(server, to, kFriendsChannel));
    if (Resident::byId(sender) && !Resident::byId(to)) noteWriter(server.account(to), sender, server.now());
    server.sendMessage(Channel::chat, sender, Messages::GetChatMsg, message);
    const bool heard = server.sendMessage(Channel::chat, to, Messages::GetChatMsg, message);
    if (!heard && !Resident::byId(to) && message["msgId"] != kEnvelope) storeMissedMessage(server.account(to), message);
}

bool canSendMessage(Call& call, const std::string& channel, bool paid) {
    if (paid) return true;
    if (channel == kFriendsChannel) return withinRateLimit(call, "chat with friends", kFriendMessageLimit, kTenSeconds);
    return withinRateLimit(call, "chat", kMessageLimit, kTenSeconds) &&
           (!isForEverybody(channel) || withinRateLimit(call, "aloud", kPublicMessageLimit, kTenSeconds));
}

// The writer's field is empty by now.
void returnUnsentText(Call& call, const std::string& channel, const std::string& kind) {
    const std::string text = kind == kText ? call.params["content"][0].text() : "[表情]";
    if (kind != kNewCard && text.size() <= kLongest)
        sendSystemTip(call.server, call.accid, channel, "说得太快啦，这句没发出去：" + text);
}

void handleMessage(Call& call) {
    const std::string channel = call.params["chatId"].text(), kind = call.params["msgId"].text();
    if (std::ranges::find(kSayable, kind) == std::end(kSayable)) return;
    const bool shouts = channel == kBroadcastChannel && kind != kNewCard && !Resident::byId(call.accid);
    const bool paid = shouts && call.account["shouts"]["paid"].integer() > 0;  // a used bugle is good for one of them
    if (!canSendMessage(call, channel, paid)) return returnUnsentText(call, channel, kind);
    Json content = Json::list();
    for (const Json& part : call.params["content"]) content.push(part.text());
    if (content.dump().size() > kLongest) return;
    if (const Json& card = call.params["sendUser"]; card.isObject() && card["groupName"].text().size() <= kLongestCard)
        call.account.set("chatCard", {{"talkboxId", bubbleOf(call)}, {"groupName", card["groupName"].text()}});
    if (shouts && !paid) return;
    if (paid) call.account.ensure("shouts").addTo("paid", -1);
    const Json message = messageOf(call.server, channel, call.accid, kind, content, call.server.now() / kSecond);
    if (channel == kFriendsChannel)
        return sendPrivateMessage(call.server, call.accid, call.params["receiveUser"]["accid"].text(), message);
    if (!isOnChannel(call.server, call.accid, channel)) return;
    deliverToChannel(call.server, channel, message);
    if (channel == kBroadcastChannel || kind == kNewCard || Resident::byId(call.accid)) return;
    const bool both = kind == kFaceWithText;  // then the text is what counts
    letResidentAnswer(call, channel, both ? kText : kind, content[both ? 1 : 0].text());
}

// --- Who comes to a channel

// What was said before the first player came.
void beginTalk(Call& call, const std::string& channel) {
    const bool shouts = channel == kBroadcastChannel;
    if (!shouts && channel != kServerChannel) return;
    const int64_t now = call.server.now() / kSecond;
    for (int left = shouts ? 3 : 6; left > 0; --left)
        storeMessage(call.server, channel,
                     messageOf(call.server, channel, Resident{7 + 31 * left}.accid(), kText,
                               Json::list({nextTalkLine(call.server, shouts ? "broadcast" : "world")}),
                               now - kInitialGapSeconds * left));
}

void joinChannel(Call& call) {
    const std::string channel = call.params["chatId"].text();
    call.answer(Messages::JoinChatChannel, {{"chatId", channel}, {"accid", call.accid}});
    if (!isOnChannel(call.server, call.accid, channel)) return;
    const bool first = call.server.sharedRecord(recordNameOf(channel)).empty();
    if (first) beginTalk(call, channel);
    const Json talk = call.server.sharedRecord(recordNameOf(channel));
    for (Json message : talk) call.answer(Messages::GetChatMsg, message.set("bizId", kSentAgain));
    if (first && channel == kServerChannel) giveEnvelope(call.server, Resident{8}.accid());
}

void onlineStates(Call& call) {
    Json states = Json::list();
    for (const Json& id : call.params) {
        if (states.size() == kMaxIds) break;
        const bool there =
            call.server.isOnline(id.text()) || isAwaitingReply(call.account, id.text(), call.server.now());
        states.push({{"accid", id.text()}, {"online", there ? "1" : "0"}});
    }
    call.answer(Messages::OnlineStatus, states);
}

// Everybody's game here is new enough to chat.
Json versions(Call& call) {
    Json list = Json::list();
    if (const std::string id = call.params["userIds"].text(); call.server.knows(id))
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
    const Json missed = call.account["missedChat"], before = call.account["chatAhead"];
    const int64_t now = call.server.now() / kSecond;
    Json ahead = Json::object();
    const auto note = [&](const std::string& sender, const Json& time) {
        if (time.integer() > now) ahead.set(sender, time);
    };
    for (const auto& [sender, time] : before.members()) note(sender, time);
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

void addToInbox(Json& account, const char* list, const Json& item, const char* sender, Eviction goes) {
    Json& all = account.ensure(list).push(item);
    if (all.size() <= kMaxMessages) return;
    auto known = [&](const Json& one) { return account["follows"].contains(one.at(sender)); };
    const bool newest = known(item);
    std::vector<int> alike;
    for (int i = 0; i < int(all.size()); ++i)
        if (known(all[i]) == newest) alike.push_back(i);
    if (alike.size() <= kMaxMessages) return;
    std::map<std::string, int> times;
    auto count = [&](int i) -> int& { return times[all[i].at(sender).text()]; };
    if (goes == Eviction::busiestSender)
        for (int i : alike) ++count(i);
    all.erase(*std::ranges::max_element(alike, {}, count));  // the first of them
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
    to.empty() ? deliverToChannel(server, channel, message) : sendPrivateMessage(server, sender, to, message);
}
