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
int countdown = 0;
std::set<std::string> tooOld;  // friends whose program can't chat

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

// --- A broadcast that is paid

constexpr double kReconnectSeconds = 1, kConfirmSeconds = 10;  // a dead one has been noticed by then

int loginCount = 0;  // to the chat server so far
MainAssist::Service service("Broadcasts", [] {
    registerHandlers({{Messages::LoginInChat, [](const Json&) { ++loginCount; }}});
});

const std::vector<ChatEntry>& latest() {
    return ChatHistory::chatContentData[{Group::Notice, ChatHistory::chatDefaultId}].entries;
}

// It waits for the line, also over a new login, but nobody else says it. When the line breaks with it, it goes out once
// more, unless the server has it among the latest.
struct Broadcast {
    std::string player, text;
    int64_t paidAt = latest().empty() ? 0 : latest().back().time;  // the game's own clock may be ahead
    int line = 0;                                                  // that it went out on
    int up = 0;                                                    // that was there the last time

    void send() {
        if (PD::user.accid == player && ChatHistory::isConnected()) {
            if (line == loginCount || (line && isKnown())) return;
            if (!line || up == loginCount) {  // else the latest are still on their way
                ChatHistory::sendData(Group::Notice, ChatHistory::chatDefaultId,
                                      {.msgType = Type::Text, .content = text});
                line = loginCount;
            }
            up = loginCount;
        }
        SchedulerUtils::scheduleOnce([next = *this]() mutable { next.send(); },
                                     line ? kConfirmSeconds : kReconnectSeconds);
    }

private:
    bool isKnown() const {
        return std::ranges::any_of(latest(), [this](const ChatEntry& one) {
            return one.id == player && one.content == text && one.time > paidAt;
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

void checkCanChat(const std::string& accid, std::function<void(bool)> answer) {
    if (canChat.contains(accid) || !SET::checkChatVersion) return answer(true);
    if (tooOld.contains(accid)) return answer(false);
    Machine::requestMsg("get_user_version", {{"userIds", accid}},
                        [accid, answer = std::move(answer)](const Reply& reply) {
                            const Json& first = reply.data()["userList"][0];
                            const bool may = !reply.ok() || !first.exists() || first["canChat"].integer() == 1;
                            if (reply.ok() && first.exists()) (may ? canChat : tooOld).insert(accid);
                            answer(may);
                        });
}

// On the root view: it goes on while the chat is closed.
void setSendChatDJSTime(int seconds) {
    Node* root = MainScene::root();
    if (seconds <= 0 || !root) return;
    sendChatDJSTime = seconds;
    if (countdown) root->cancel(countdown);
    countdown = root->every(1, [root](double) {
        if (--sendChatDJSTime > 0) return;
        sendChatDJSTime = 0;
        root->cancel(std::exchange(countdown, 0));
    });
}
}  // namespace ChatHistory
