// Handles the messages of the chat server and stores them in ChatHistory.

#include <algorithm>

#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/Log.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatHistory.h"
#include "src/parts/connection/SocketClient.h"
#include "src/player/User.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
// Unscoped, so that the values compare directly with the integers read from a message.
enum BizId { systemTip = 0, sentAgain = 3 };  // values of the field `bizId`
constexpr const char* kNoFamily = "family_0";
constexpr const char* kNoFriends = "friend_0";

// --- Channels

// The server lists the friends' channel before the family's. ChatHistory has the opposite order.
std::vector<std::string> channelIdsFrom(const Json& reply) {
    std::vector<std::string> ids;
    for (const Json& id : reply["chatId"]) ids.push_back(id.text());
    // After this function the list has entries even if the reply had none. That matters because
    // isConnected() takes an empty `chatId` for "not logged in".
    if (ids.empty()) ids = ChatHistory::chatDefaultChannelIds;
    // Both ids are copied before the list is changed, because the writes below go to the same two
    // places. {"a", "b", "friend_7", "group_3"} becomes {"a", "b", "group_3", "friend_7"}. With
    // three ids, the family's place gets "family_0".
    const std::string friends = ids.size() > 2 ? ids[2] : kNoFriends, family = ids.size() > 3 ? ids[3] : kNoFamily;
    // Only ever lengthens the list, so that a short reply still has a place for both writes and
    // extra ids are kept.
    ids.resize(std::max<size_t>(ids.size(), Group::Private));
    ids[Group::Family - 1] = family;
    ids[Group::Private - 1] = friends;
    return ids;
}

// Stores the ids first, because sendData() in ChatSending.cpp and channelOf() depend on them. Then
// it joins the channels and starts the heartbeat, which the watchdog had stopped if it caused this
// new connection.
void onLoggedIn(const Json& reply) {
    ChatHistory::chatId = channelIdsFrom(reply);
    // Leaves out the last id. In a list of four that is the friends' channel, so the first three
    // are joined.
    for (size_t i = 0; i + 1 < ChatHistory::chatId.size(); ++i) {
        // An empty id keeps its place in the list, since the position is the channel's number
        // minus one. ChatHistory::sendData() drops messages to such a channel.
        if (ChatHistory::chatId[i].empty()) continue;
        SocketChatClient::sendData({.key = Messages::JoinChatChannel,
                                    .value = {{"chatId", ChatHistory::chatId[i]}, {"accid", PD::user.accid}},
                                    .tip = "请求加入频道"});
    }
    SocketChatClient::startHeartPing();
    ChatHistory::reqNeedCheckRedEnvelopeConfirmList();
}

// Reacts when the player enters a family channel that isn't in `chatId` yet, for example after
// joining a family during the session. The answers to the joins sent by onLoggedIn() change
// nothing here, because channelOf() already finds their ids. The size check protects the write to
// the family's place.
void onChannelJoined(const Json& reply) {
    const std::string id = reply["chatId"].text();
    const bool ownFamily = id.find("group_") != id.npos && reply["accid"].text() == PD::user.accid;
    if (!ownFamily || ChatHistory::channelOf(id) != 0 || ChatHistory::chatId.size() < Group::Family) return;
    ChatHistory::chatId[Group::Family - 1] = id;
    // The conversation holds messages of the previous family.
    ChatHistory::removeChatTarget(Group::Family, ChatHistory::chatDefaultId);
    Events::dispatch(
        TM::UPDATE_CHAT_NEW_MESSAGE,
        Json{{"chatGroupType", Group::Family}, {"id", ChatHistory::chatDefaultId}, {"updateRedEnvelopeId", -1}});
}

// --- Messages

// Replaces control characters by spaces, so that another player's text stays on one line.
std::string toSingleLine(const Json& text) {
    std::string line = text.text();
    // The parameter has to be unsigned. Where char is signed, the bytes of a Chinese character are
    // negative and would count as smaller than a space. "a\nb" becomes "a b", and the length stays
    // the same.
    std::ranges::replace_if(
        line, [](unsigned char c) { return c < ' ' || c == 0x7F; }, ' ');
    return line;
}

void addTip(int channel, const Json& message) {
    // A tip doesn't say which conversation it belongs to. On the private channel it goes to the
    // current partner, and it is dropped if there is none.
    const std::string& partner = channel == Group::Private ? ChatHistory::privateCurChatId : ChatHistory::chatDefaultId;
    if (channel == Group::Private && !ChatHistory::isPartner(partner)) return AM::printLog("系统提示没有聊天对象");
    ChatHistory::updateChatTargetData(channel, partner,
                                      {.msgType = Type::SysTip,
                                       .id = PD::user.accid,
                                       .time = message["time"].integer(),
                                       .content = toSingleLine(message["bizMsg"])});
}

// A red envelope contains its sender's profile, which completes a card that came without a name.
void readEnvelope(ChatEntry& entry, ChatPlayer& sender, const Json& content) {
    entry.tip = toSingleLine(content[0]);
    entry.redEnvelopeId = content[1].text();
    entry.senderId = sender.accid;
    entry.over = ChatHistory::checkRedEnvelopeState(entry.redEnvelopeId);
    // Has to be read before applyProfile(), which may fill in the name.
    const bool hadNoName = sender.nickname.empty();
    const Json profile = Json::parse(native().reSaveJsonData(content[2].text()));
    if (profile.isObject()) sender.applyProfile(profile);
    // addMessage() stored the sender before the profile was read, so a completed card is stored
    // once more. A sender who already had a name keeps the stored card, except for the system's
    // account.
    if (hadNoName || sender.accid == ChatHistory::sysMsgAccid) ChatHistory::updateChatPlayerInfo(sender, true);
}

// The fields are found by their position in `content`. The badge is JSON inside a string, so it is
// parsed separately. Outside the private channel the receiver is ignored, because there is no
// partner to list.
void readInvitation(ChatEntry& entry, int channel, const Json& message) {
    const Json& content = message["content"];
    entry.title = toSingleLine(content[0]);
    entry.content = toSingleLine(content[1]);
    entry.styles = Json::parse(content[2].text());
    entry.familyIdx = content[3].text();
    entry.familyName = toSingleLine(content[4]);
    const ChatPlayer receiver(message["receiveUser"]);
    if (channel != Group::Private || receiver.accid.empty()) return;
    ChatHistory::updatePrivateChatList(receiver.accid);  // lists a new partner whom the player has invited
    ChatHistory::updateChatPlayerInfo(receiver);
}

// Returns false for types that aren't stored as messages.
bool readContent(ChatEntry& entry, ChatPlayer& sender, int channel, const Json& message) {
    const Json& content = message["content"];
    switch (entry.msgType) {
        case Type::Text:
        case Type::JoinFamilySuccess:
            entry.content = toSingleLine(content[0]);
            return true;
        case Type::Emogi:
        case Type::Expression:
            entry.animiId = content[0].integer();
            return true;
        case Type::Emogi_Text:
            entry.animiId = content[0].integer();
            entry.content = toSingleLine(content[1]);
            return true;
        case Type::RedEnvelope:
            readEnvelope(entry, sender, content);
            return !entry.redEnvelopeId.empty();  // without an id nobody could open it
        case Type::Family_Invite:
        case Type::Family_created:
            readInvitation(entry, channel, message);
            return true;
        // No entry is needed: addMessage() has already stored the new card, so the screens only
        // have to be told whose card it was.
        case Type::UpdateUserInfo:
            Events::dispatch(TM::UPDATE_CHAT_INFO_SHOW, sender.accid);
            return false;
        default:
            return false;
    }
}

// Stores one player's message. The sender's card is saved first and stays saved even if the
// message is then dropped as a duplicate, as an unknown type or because of the blacklist. Each
// check returns early, so the conversation changes only in the last line.
void addMessage(int channel, const Json& message) {
    if (!message["content"].isSet()) return AM::printLog("聊天内容数据为空");
    ChatPlayer sender(message["sendUser"]);
    if (sender.accid.empty()) return AM::printLog("聊天没有发送者");
    // sendData() removes `updateTime` from the card it sends, so the message's own time dates the
    // card.
    sender.updateTime = message["time"].integer();
    ChatHistory::updateChatPlayerInfo(sender);

    std::string conversationId = ChatHistory::chatDefaultId;
    if (channel == Group::Private) {
        // A private conversation is stored under the other person's id, and the server also
        // returns the player's own messages. If player 7 writes to 9, the receiver 9 is taken.
        // When 9 answers, the sender 9 is taken, so both land in one conversation.
        conversationId = sender.accid == PD::user.accid ? message["receiveUser"]["accid"].text() : sender.accid;
        if (!ChatHistory::isPartner(conversationId)) return AM::printLog("聊天没有接收者");
        // A private message proves that this partner can chat, so checkCanChat() needs no request
        // for them.
        ChatHistory::canChat.insert(conversationId);
    }
    const std::string type = message["msgId"].text();
    // `msgId` arrives as text, such as "3", and is converted to a number. Without one, the message
    // counts as plain text.
    ChatEntry entry{.msgType = type.empty() ? int(Type::Text) : int(Json(type).integer()),
                    .id = sender.accid,
                    .time = message["time"].integer()};
    if (!readContent(entry, sender, channel, message)) return;
    // Runs after readContent(), because the comparison needs the filled entry. Messages without
    // the mark `sentAgain` are added unchecked, so the same text can be written twice.
    if (message["bizId"].integer() == sentAgain && ChatHistory::checkChatDataExisted(channel, conversationId, entry))
        return AM::printLog("消息已经存在了，忽略添加消息");
    // The family channel is exempt: members see each other's messages despite the blacklist.
    if (channel != Group::Family && ChatHistory::checkIsInBlackList(sender.accid))
        return AM::printLog("该玩家在自己的黑名单中，不接收该玩家的信息");
    if (channel == Group::Private) ChatHistory::updatePrivateChatList(sender.accid);
    if (channel == Group::Family) entry.pos = sender.groupRole;
    ChatHistory::updateChatTargetData(channel, conversationId, std::move(entry), true);
}

// Channel 0 means that the id isn't in `chatId`, so there is no conversation for the message.
void onMessage(const Json& message) {
    const int channel = ChatHistory::channelOf(message["chatId"].text());
    if (channel == 0 || !ChatHistory::isReady()) return;
    // A missing `bizId` is read as -1. The value 0 would turn an ordinary message into a system
    // tip.
    if (message["bizId"].integer(-1) == systemTip) addTip(channel, message);
    else addMessage(channel, message);
}

void onOnlineStates(const Json& states) {
    bool changed = false;
    for (const Json& state : states) {
        // The update is called for each state, also after the first change, because it stores the
        // state as well as reporting a change.
        if (ChatHistory::updateOnlineState(state["accid"].text(), state["online"].text() == "1")) changed = true;
    }
    if (!changed) return;
    std::vector<std::string>& partners = ChatHistory::privateChatList;
    // Moves partners who are online to the front and keeps the order within both groups. If only B
    // and D of A, B, C, D are online, the list becomes B, D, A, C.
    std::stable_partition(partners.begin(), partners.end(), ChatHistory::checkOnline);
    Events::dispatch(TM::UPDATE_CHAT_PRIVATE_LIST, Json{{"skipPos", true}});
}

// ChatSending.cpp also registers for LoginInChat, to count the logins for its broadcasts.
MainAssist::Service service("MainAssistChat", [] {
    registerHandlers({{Messages::LoginInChat, onLoggedIn},
                      {Messages::JoinChatChannel, onChannelJoined},
                      {Messages::ERRORMSG, [](const Json&) {}, "聊天解析错误"},
                      {Messages::GetChatMsg, onMessage},
                      {Messages::OnlineStatus, onOnlineStates}});
});
}  // namespace
