#include "src/features/chat/ChatSending.h"

#include <algorithm>
#include <set>

#include "engine/base/Clock.h"
#include "native/Messages.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/MessageHandlers.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/settings/Setting.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatTexts.h"
#include "src/features/family/FamilyModel.h"
#include "src/parts/connection/SocketClient.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
int countdownTimer = 0;
std::set<std::string> tooOld;  // partners whose game is too old to chat

PD::ResetAtLogin resetState([] {
    tooOld.clear();
    ChatHistory::massDressUpLv = 1;
    ChatHistory::redEnvelopeMaxSplitNum = 1;
    ChatHistory::sendDJS = 30;
    ChatHistory::sendChatDJSTime = 0;
});
PD::LoginPart part("redEnvelopes", [](const Json& data) {
    const Json& limits = data["redEnvelopes"];
    ChatHistory::massDressUpLv = int(limits["massDressUpLv"].integer(ChatHistory::massDressUpLv));
    ChatHistory::sendDJS = int(limits["groupMsgInterval"].integer(ChatHistory::sendDJS));
    ChatHistory::redEnvelopeMaxSplitNum = int(limits["maxSplitNum"].integer(1));
});

Json contentOf(const ChatEntry& entry) {
    switch (entry.msgType) {
        case Type::Text:
            return Json::list({entry.content});
        case Type::Emogi:
        case Type::Expression:
            return Json::list({std::to_string(entry.animiId)});
        case Type::Emogi_Text:
            return Json::list({std::to_string(entry.animiId), entry.content});
        default:
            return Json::list({""});
    }
}

// --- Paid broadcasts

// After kConfirmSeconds, the game has noticed a dead connection.
constexpr double kReconnectSeconds = 1, kConfirmSeconds = 10;

int loginCount = 0;
MainAssist::Service service("Broadcasts", [] {
    registerHandlers({{Messages::LoginInChat, [](const Json&) { ++loginCount; }}});
});

const std::vector<ChatEntry>& latestBroadcasts() {
    return ChatHistory::chatContentData[{Group::Notice, ChatHistory::chatDefaultId}].entries;
}

// Sends a broadcast once the chat is connected, also after another login of the same player. If the connection breaks
// soon afterwards, sends it again, unless the server lists it.
struct Broadcast {
    std::string player, text;
    // Time of the latest broadcast before this one, because the game's own clock may be ahead.
    int64_t paidAt = latestBroadcasts().empty() ? 0 : latestBroadcasts().back().time;
    int sentAtLogin = 0;     // `loginCount` when it was sent; 0: not sent yet
    int checkedAtLogin = 0;  // `loginCount` at the previous check

    void send() {
        if (PD::user.accid == player && ChatHistory::isConnected()) {
            if (sentAtLogin == loginCount || (sentAtLogin && isKnown())) return;
            // After a reconnect, wait for one more round: isKnown() needs the latest broadcasts, which the server sends
            // first.
            if (!sentAtLogin || checkedAtLogin == loginCount) {
                ChatHistory::sendData(Group::Notice, ChatHistory::chatDefaultId,
                                      {.msgType = Type::Text, .content = text});
                sentAtLogin = loginCount;
            }
            checkedAtLogin = loginCount;
        }
        SchedulerUtils::scheduleOnce([next = *this]() mutable { next.send(); },
                                     sentAtLogin ? kConfirmSeconds : kReconnectSeconds);
    }

private:
    bool isKnown() const {
        return std::ranges::any_of(latestBroadcasts(), [this](const ChatEntry& entry) {
            return entry.id == player && entry.content == text && entry.time > paidAt;
        });
    }
};
}  // namespace

namespace ChatHistory {
bool isConnected() { return SocketChatClient::checkSocket() && !chatId.empty(); }

bool checkConnected() {
    if (isConnected()) return true;
    TipMg::showTip(LG::chat::notConnected);
    return false;
}

void sendData(int channel, const std::string& id, const ChatEntry& entry) {
    if (channel == Group::Private && checkIsInBlackList(id)) return TipMg::showTip(LG::chat::blackTip);
    if (entry.msgType == Type::RedEnvelope) return updateChatTargetData(channel, id, entry);
    if (size_t(channel) > chatId.size() || chatId[size_t(channel) - 1].empty()) return;  // not logged in yet
    Json card = getSelfInfo();
    card.erase("updateTime");
    card.set("groupRole", channel == Group::Family ? FM::FamilyModel.getMyFamilyPos() : 0);
    Json message{
        {"bizId", entry.msgType},   {"chatId", chatId[size_t(channel) - 1]}, {"msgId", std::to_string(entry.msgType)},
        {"time", Clock::seconds()}, {"content", contentOf(entry)},           {"itemIndex", Json::list({0})},
        {"sendUser", card}};
    if (channel == Group::Private) message.set("receiveUser", {{"accid", id}});
    SocketChatClient::sendData({.key = Messages::SendChatMsg,
                                .value = message,
                                .tip = std::to_string(channel) + "_" + std::to_string(entry.msgType),
                                .noLoad = true});
}

void sendBroadcast(const std::string& player, const std::string& text) { Broadcast{player, text}.send(); }

void checkCanChat(const std::string& accid, std::function<void(bool)> callback) {
    if (canChat.contains(accid) || !SET::checkChatVersion) return callback(true);
    if (tooOld.contains(accid)) return callback(false);
    Machine::requestMsg(
        "get_user_version", {{"userIds", accid}}, [accid, callback = std::move(callback)](const Reply& reply) {
            const Json& version = reply.data()["userList"][0];
            const bool canChatNow = !reply.ok() || !version.exists() || version["canChat"].integer() == 1;
            if (reply.ok() && version.exists()) (canChatNow ? canChat : tooOld).insert(accid);
            callback(canChatNow);
        });
}

// The timer belongs to the root view, so it continues while the chat is closed.
void setSendChatDJSTime(int seconds) {
    Node* root = MainScene::root();
    if (seconds <= 0 || !root) return;
    sendChatDJSTime = seconds;
    if (countdownTimer) root->cancel(countdownTimer);
    countdownTimer = root->every(1, [root](double) {
        if (--sendChatDJSTime > 0) return;
        sendChatDJSTime = 0;
        root->cancel(countdownTimer);
        countdownTimer = 0;
    });
}
}  // namespace ChatHistory
