#include "src/features/chat/ChatEnvelopes.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

#include "engine/base/Clock.h"
#include "engine/io/Files.h"
#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/base/hub/SchedulerUtils.h"
#include "src/base/hub/TagMg.h"
#include "src/features/chat/ChatHistory.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
using State = ChatHistory::EnvelopeState;

constexpr const char* kStates = "redEnvelopeState.json";
constexpr const char* kConfirmed = "redEnvelopeConfirm.json";
constexpr int64_t kRecheckSeconds = 3600, kRetrySeconds = 10;  // seconds
constexpr size_t kMostAsked = 200;                             // at once: the server answers no more

std::string folder;                  // of the account; "" until it is known
Json states;                         // `id` and `state` of those that are known not to be open
std::vector<std::string> confirmed;  // private ones whose arrival the server knows of, the latest first
std::map<ChatHistory::Key, std::vector<std::string>> unopened;
std::optional<int64_t> askedAt;  // since the login, which of them are still open

PD::ResetAtLogin resetState([] {
    folder.clear();
    states = Json::list();
    confirmed.clear();
    unopened.clear();
    askedAt.reset();
});

void notifyChanged(const ChatHistory::Key& talk) {
    Events::dispatch(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE, Json{{"chatGroupType", talk.first}, {"id", talk.second}});
}

bool isEnvelope(const ChatEntry& entry, const std::string& id) {
    return entry.msgType == Type::RedEnvelope && entry.redEnvelopeId == id;
}

// `content`: its blessing, its id, and the sender's profile as JSON text.
void takePending(const Json& pending) {
    const Json profile = Json::parse(native().reSaveJsonData(pending["content"][2].text()));
    const std::string sender = profile["accid"].text(), envelope = pending["content"][1].text();
    if (!ChatHistory::isPartner(sender)) return;
    if (ChatHistory::checkIsInBlackList(sender)) return ChatHistory::confirmRedEnvelope(envelope, true);
    const Json card{{"accid", sender},
                    {"nickname", profile["nickname"]},
                    {"headUrl", profile["figure_url"]},
                    {"headFrame", profile["picFrameId"]},
                    {"dressLv", profile["dress_lv"]},
                    {"talkboxId", profile["chat_bubble"]},
                    {"sex", profile["sex"]},
                    {"charmVal", profile["charm_value"]},
                    {"groupName", ""},
                    {"updateTime", Clock::seconds()}};
    ChatHistory::updateChatPlayerInfo(ChatPlayer(card));
    ChatHistory::updatePrivateChatList(sender);
    ChatHistory::updateChatTargetData(Group::Private, sender,
                                      {.msgType = int(pending["bizId"].integer()),
                                       .id = sender,
                                       .time = Clock::seconds(),
                                       .tip = pending["content"][0].text(),
                                       .redEnvelopeId = envelope,
                                       .senderId = sender,
                                       .over = ChatHistory::checkRedEnvelopeState(envelope),
                                       .sendUser = card},
                                      true);
    ChatHistory::confirmRedEnvelope(envelope, true);
}

// One a frame: each redraws its row.
void takeStates(std::vector<std::string> asked, const Json& known, int login) {
    if (asked.empty() || login != PD::loginNumber) return;
    int state = State::expired;  // of those that the server has forgotten
    for (const Json& one : known)
        if (one["itemId"].text() == asked.front()) state = int(one["state"].integer());
    if (state != State::open) {
        ChatHistory::setRedEnvelopeState(Group::Server, ChatHistory::chatDefaultId, asked.front(), state);
        ChatHistory::removeNewRedEnvelope(Group::Server, ChatHistory::chatDefaultId, asked.front());
    }
    asked.erase(asked.begin());
    SchedulerUtils::runWithNextFrame([asked, known, login] { takeStates(asked, known, login); });
}
}  // namespace

namespace ChatHistory {
void openRedEnvelopeFiles(const std::string& accountFolder) {
    folder = accountFolder;
    for (const Json& one : Files::readJson(folder + kStates)) states.push(one);
    for (const Json& one : Files::readJson(folder + kConfirmed)) confirmed.push_back(one.text());
}

// --- States

int checkRedEnvelopeState(const std::string& envelopeId) {
    if (envelopeId.empty()) return State::open;
    for (const Json& one : states)
        if (one["id"] == Json(envelopeId)) return int(one["state"].integer());
    return State::open;
}

void updateRedEnvelopeStateListToFile(const std::string& envelopeId, int state) {
    if (Json* known = states.find("id", envelopeId)) known->set("state", state);
    else states.push({{"id", envelopeId}, {"state", state}});
    if (!folder.empty()) Files::write(folder + kStates, states.dump());
}

void setRedEnvelopeState(int channel, const std::string& id, const std::string& envelopeId, int state) {
    for (ChatEntry& one : chatContentData[{channel, id}].entries)
        if (isEnvelope(one, envelopeId)) one.over = state;
    updateRedEnvelopeStateListToFile(envelopeId, state);
    Events::dispatch(TM::UPDATE_CHAT_NEW_MESSAGE,
                     Json{{"chatGroupType", channel}, {"id", id}, {"updateRedEnvelopeId", envelopeId}});
}

// --- Those that wait

void recordNewRedEnvelope(int channel, const std::string& id, const ChatEntry& entry) {
    if (entry.msgType != Type::RedEnvelope || entry.over != State::open) return;
    if (channel == Group::Private && entry.id == PD::user.accid) return;
    std::vector<std::string>& all = unopened[{channel, id}];
    if (std::ranges::find(all, entry.redEnvelopeId) != all.end()) return;
    all.push_back(entry.redEnvelopeId);
    notifyChanged({channel, id});
}

int getNewRedEnvelopeCount(int channel, const std::string& id) {
    size_t count = 0;
    for (const auto& [talk, all] : unopened)
        if (talk.first == channel && (id.empty() || talk.second == id)) count += all.size();
    return int(count);
}

const ChatEntry* nextRedEnvelope(int channel, const std::string& id) {
    const std::vector<std::string>& all = unopened[{channel, id}];
    if (all.empty()) return nullptr;
    const std::vector<ChatEntry>& entries = chatContentData[{channel, id}].entries;
    auto found = std::ranges::find_if(entries, [&](const ChatEntry& one) { return isEnvelope(one, all.front()); });
    return found == entries.end() ? nullptr : &*found;
}

void removeNewRedEnvelope(int channel, const std::string& id, const std::string& envelopeId) {
    if (std::erase(unopened[{channel, id}], envelopeId) > 0) notifyChanged({channel, id});
}

void removeAllRedEnvelopeById(int channel, const std::string& id) {
    if (unopened.erase({channel, id}) > 0) notifyChanged({channel, id});
}

// --- What the server knows

void confirmRedEnvelope(const std::string& envelopeId, bool again) {
    if (!again && std::ranges::find(confirmed, envelopeId) != confirmed.end()) return;
    Machine::requestMsg("chat_rece", {{"orderId", envelopeId}},
                        [envelopeId](const Reply& reply) {
                            if (!reply.ok() || std::ranges::find(confirmed, envelopeId) != confirmed.end()) return;
                            confirmed.insert(confirmed.begin(), envelopeId);
                            if (!folder.empty()) Files::write(folder + kConfirmed, Json(confirmed).dump());
                        },
                        {.withAnimi = false, .forceCallBack = true});
}

void reqNeedCheckRedEnvelopeConfirmList() {
    Machine::requestMsg("chat_package_list", {},
                        [](const Reply& reply) {
                            if (!reply.ok() || !isReady()) return;
                            for (const Json& pending : reply.data()["list"]) takePending(pending);
                        },
                        {.withAnimi = false, .forceCallBack = true});
}

void checkServerRedEnveloperState() {
    const int64_t now = Clock::seconds();
    if (askedAt && std::abs(now - *askedAt) < kRecheckSeconds) return;  // the clock may have been set back, too
    const bool first = !std::exchange(askedAt, now);
    const std::vector<std::string>& all = unopened[{Group::Server, chatDefaultId}];
    if (all.empty()) return;
    std::vector<std::string> asked;
    Json list = Json::list();
    for (const ChatEntry& one : chatContentData[{Group::Server, chatDefaultId}].entries) {
        if (asked.size() == kMostAsked) break;  // the later ones have their turn when these are over
        if (std::ranges::find(all, one.redEnvelopeId) == all.end()) continue;
        asked.push_back(one.redEnvelopeId);
        list.push({{"sender", one.id}, {"itemId", one.redEnvelopeId}});
    }
    Machine::requestMsg("chat_red_envelopes_status", {{"verifyList", list.dump()}},
                        [asked](const Reply& reply) {
                            if (reply.ok() && reply.data()["list"].isList())
                                takeStates(asked, reply.data()["list"], PD::loginNumber);
                            else if (askedAt)
                                *askedAt -= kRecheckSeconds - kRetrySeconds;  // the line may only be coming back
                        },
                        {.withAnimi = first, .forceCallBack = true});  // later ones would cover a hall that is in use
}
}  // namespace ChatHistory
