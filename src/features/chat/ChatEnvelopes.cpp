/*
 * Follows red envelopes from their arrival until they are taken or expire. A state is held twice:
 * as `over` in the chat entry, and as a row of `states`, which goes to disk and brings entries
 * from older pages up to date. Open envelopes wait in `unopened`, where they are counted and
 * fetched until one of the remove functions takes them out. Envelopes that friends sent meanwhile
 * enter through ChatHistory::updateChatTargetData, like any other message, and state replies enter
 * through `applyStates`. `openRedEnvelopeFiles` must run before the first page of a conversation
 * is read.
 */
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

constexpr const char* kStatesFile = "redEnvelopeState.json";
constexpr const char* kConfirmedFile = "redEnvelopeConfirm.json";
constexpr int64_t kRecheckSeconds = 3600, kRetrySeconds = 10;
constexpr size_t kMaxIdsPerRequest = 200;  // the server ignores any further ids

std::string folder;                  // empty before the login
Json states;                         // rows of `id` and `state`, without open envelopes
std::vector<std::string> confirmed;  // private envelopes whose arrival was reported, latest first
// Ids stand in the order in which they were recorded, so those from an earlier page that is loaded
// later come after newer ones.
std::map<ChatHistory::ConversationKey, std::vector<std::string>> unopened;  // ids by conversation
std::optional<int64_t> lastStateRequest;

// The lists have to go together with the folder. `openRedEnvelopeFiles` appends to them, so rows
// left from one account would end up in the files of the next.
PD::ResetAtLogin resetState([] {
    folder.clear();
    states = Json::list();
    confirmed.clear();
    unopened.clear();
    lastStateRequest.reset();
});

void notifyChanged(const ChatHistory::ConversationKey& conversation) {
    Events::dispatch(TM::UPDATE_CHAT_NEW_REDENVELOPE_STATE,
                     Json{{"chatGroupType", conversation.first}, {"id", conversation.second}});
}

bool isEnvelope(const ChatEntry& entry, const std::string& id) {
    return entry.msgType == Type::RedEnvelope && entry.redEnvelopeId == id;
}

// Adds an envelope that a friend sent while the player was away. The field `content` holds the greeting, the envelope's
// id, and the sender's profile as JSON text.
void storePending(const Json& pending) {
    const Json profile = Json::parse(native().reSaveJsonData(pending["content"][2].text()));
    const std::string sender = profile["accid"].text(), envelopeId = pending["content"][1].text();
    // The sender's id will name a folder. An envelope from an unusable id is dropped without a
    // report to the server.
    if (!ChatHistory::isPartner(sender)) return;
    // An envelope from a blocked sender is reported as arrived, but gets no entry in the chat.
    if (ChatHistory::checkIsInBlackList(sender)) return ChatHistory::confirmRedEnvelope(envelopeId, true);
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
    // The card and the partner's place in the list are set before the entry is added, because
    // adding it dispatches an event whose listeners may look them up.
    ChatHistory::updateChatPlayerInfo(ChatPlayer(card));
    ChatHistory::updatePrivateChatList(sender);
    // `over` takes the stored state, so an envelope that was already grabbed (1) isn't queued as
    // unopened again. The last argument updates an entry that the conversation already has.
    ChatHistory::updateChatTargetData(Group::Private, sender,
                                      {.msgType = int(pending["bizId"].integer()),
                                       .id = sender,
                                       .time = Clock::seconds(),
                                       .tip = pending["content"][0].text(),
                                       .redEnvelopeId = envelopeId,
                                       .senderId = sender,
                                       .over = ChatHistory::checkRedEnvelopeState(envelopeId),
                                       .sendUser = card},
                                      true);
    // The server still lists this envelope, so it is reported even if `confirmed` has its id,
    // which would stop the report made while adding the entry.
    ChatHistory::confirmRedEnvelope(envelopeId, true);
}

// Applies one state per frame, because each one redraws a row.
void applyStates(std::vector<std::string> envelopeIds, const Json& rows, int loginNumber) {
    // Ends the chain of frames when the ids are used up, or when another login has begun since the
    // reply, whose states would otherwise reach the new account.
    if (envelopeIds.empty() || loginNumber != PD::loginNumber) return;
    // With the ids a and b and a reply that lists just a as open, a stays in the queue. In the
    // next frame b becomes expired and leaves it.
    int state = State::expired;  // if the server doesn't list it
    for (const Json& row : rows)
        if (row["itemId"].text() == envelopeIds.front()) state = int(row["state"].integer());
    if (state != State::open) {
        ChatHistory::setRedEnvelopeState(Group::Server, ChatHistory::chatDefaultId, envelopeIds.front(), state);
        ChatHistory::removeNewRedEnvelope(Group::Server, ChatHistory::chatDefaultId, envelopeIds.front());
    }
    envelopeIds.erase(envelopeIds.begin());
    // The callback holds its own copy of the shortened list, so 200 ids are spread over 200
    // frames.
    SchedulerUtils::runWithNextFrame([envelopeIds, rows, loginNumber] { applyStates(envelopeIds, rows, loginNumber); });
}
}  // namespace

namespace ChatHistory {
void openRedEnvelopeFiles(const std::string& accountFolder) {
    folder = accountFolder;
    for (const Json& row : Files::readJson(folder + kStatesFile)) states.push(row);
    for (const Json& id : Files::readJson(folder + kConfirmedFile)) confirmed.push_back(id.text());
}

// --- States

int checkRedEnvelopeState(const std::string& envelopeId) {
    // `readPage` asks for entries of every type, and those without an envelope have no id. The
    // answer `open` is the lowest state, so it leaves their `over` as it is.
    if (envelopeId.empty()) return State::open;
    for (const Json& row : states)
        if (row["id"] == Json(envelopeId)) return int(row["state"].integer());
    return State::open;
}

// Keeps one row for each id and rewrites the whole file. Without a folder the change stays in
// memory.
void updateRedEnvelopeStateListToFile(const std::string& envelopeId, int state) {
    if (Json* row = states.find("id", envelopeId)) row->set("state", state);
    else states.push({{"id", envelopeId}, {"state", state}});
    if (!folder.empty()) Files::write(folder + kStatesFile, states.dump());
}

// The page file of a private conversation isn't touched here. It keeps the old `over`, which
// `readPage` raises to the state stored in `states` when the page is read again.
void setRedEnvelopeState(int channel, const std::string& id, const std::string& envelopeId, int state) {
    for (ChatEntry& entry : chatContentData[{channel, id}].entries)
        if (isEnvelope(entry, envelopeId)) entry.over = state;
    updateRedEnvelopeStateListToFile(envelopeId, state);
    Events::dispatch(TM::UPDATE_CHAT_NEW_MESSAGE,
                     Json{{"chatGroupType", channel}, {"id", id}, {"updateRedEnvelopeId", envelopeId}});
}

// --- Unopened envelopes

void recordNewRedEnvelope(int channel, const std::string& id, const ChatEntry& entry) {
    if (entry.msgType != Type::RedEnvelope || entry.over != State::open) return;
    // In a private conversation the player's own envelope is meant for the partner. In the other
    // channels it is queued like everybody else's.
    if (channel == Group::Private && entry.id == PD::user.accid) return;
    std::vector<std::string>& ids = unopened[{channel, id}];
    if (std::ranges::find(ids, entry.redEnvelopeId) != ids.end()) return;
    ids.push_back(entry.redEnvelopeId);
    notifyChanged({channel, id});
}

// With two ids queued for one partner and one for another, an empty `id` gives 3 for the private
// channel.
int getNewRedEnvelopeCount(int channel, const std::string& id) {
    size_t count = 0;
    for (const auto& [conversation, ids] : unopened)
        if (conversation.first == channel && (id.empty() || conversation.second == id)) count += ids.size();
    return int(count);
}

// The pointer leads into the conversation's entries, so it holds only until entries are added to
// or removed from them.
const ChatEntry* nextRedEnvelope(int channel, const std::string& id) {
    const std::vector<std::string>& ids = unopened[{channel, id}];
    if (ids.empty()) return nullptr;
    const std::vector<ChatEntry>& entries = chatContentData[{channel, id}].entries;
    auto found = std::ranges::find_if(entries, [&](const ChatEntry& entry) { return isEnvelope(entry, ids.front()); });
    return found == entries.end() ? nullptr : &*found;
}

void removeNewRedEnvelope(int channel, const std::string& id, const std::string& envelopeId) {
    if (std::erase(unopened[{channel, id}], envelopeId) > 0) notifyChanged({channel, id});
}

// Drops the queue but leaves the rows in `states`, so envelopes that were taken stay known as
// taken.
void removeAllRedEnvelopeById(int channel, const std::string& id) {
    if (unopened.erase({channel, id}) > 0) notifyChanged({channel, id});
}

// --- Requests to the server

void confirmRedEnvelope(const std::string& envelopeId, bool reportAgain) {
    if (!reportAgain && std::ranges::find(confirmed, envelopeId) != confirmed.end()) return;
    Machine::requestMsg("chat_rece", {{"orderId", envelopeId}},
                        [envelopeId](const Reply& reply) {
                            // A failed report isn't recorded, so the next call sends it again. The
                            // list is searched once more because two requests for the same id may
                            // have been under way.
                            if (!reply.ok() || std::ranges::find(confirmed, envelopeId) != confirmed.end()) return;
                            confirmed.insert(confirmed.begin(), envelopeId);
                            if (!folder.empty()) Files::write(folder + kConfirmedFile, Json(confirmed).dump());
                        },
                        {.withAnimi = false, .forceCallBack = true});
}

void reqNeedCheckRedEnvelopeConfirmList() {
    Machine::requestMsg("chat_package_list", {},
                        [](const Reply& reply) {
                            // The reply may come when no account's folder is set. Then
                            // `updateChatTargetData` would drop the entries, while `storePending`
                            // would still report them as arrived.
                            if (!reply.ok() || !isReady()) return;
                            for (const Json& pending : reply.data()["list"]) storePending(pending);
                        },
                        {.withAnimi = false, .forceCallBack = true});
}

void checkServerRedEnveloperState() {
    const int64_t now = Clock::seconds();
    // The clock may have been set back.
    if (lastStateRequest && std::abs(now - *lastStateRequest) < kRecheckSeconds) return;
    const bool isFirst = !lastStateRequest;
    lastStateRequest = now;
    const std::vector<std::string>& openIds = unopened[{Group::Server, chatDefaultId}];
    if (openIds.empty()) return;
    // The reply decides about these ids alone. `applyStates` takes an id that the reply lacks as
    // expired, so ids beyond the limit must not be in here.
    std::vector<std::string> requested;
    Json list = Json::list();
    // Goes through the entries instead of the queue, because the request also needs each sender.
    // The oldest entries come first.
    for (const ChatEntry& entry : chatContentData[{Group::Server, chatDefaultId}].entries) {
        if (requested.size() == kMaxIdsPerRequest) break;  // the others follow later
        if (std::ranges::find(openIds, entry.redEnvelopeId) == openIds.end()) continue;
        requested.push_back(entry.redEnvelopeId);
        list.push({{"sender", entry.id}, {"itemId", entry.redEnvelopeId}});
    }
    Machine::requestMsg("chat_red_envelopes_status", {{"verifyList", list.dump()}},
                        [requested](const Reply& reply) {
                            // After a failure at 10000 the time becomes 10000 - 3590 = 6410, so
                            // the next request may go out from 10010 on. The time is empty if a
                            // login reset it in the meantime.
                            if (reply.ok() && reply.data()["list"].isList())
                                applyStates(requested, reply.data()["list"], PD::loginNumber);
                            else if (lastStateRequest)
                                // Ask again soon: the connection may just be coming back.
                                *lastStateRequest -= kRecheckSeconds - kRetrySeconds;
                        },
                        // A later overlay would cover the hall while it is in use.
                        {.withAnimi = isFirst, .forceCallBack = true});
}
}  // namespace ChatHistory
