/*
 * Keeps the chat's conversations, unread counts and players, and sends events when they change. An
 * entry comes in through updateChatTargetData, which brings a known red envelope up to date or
 * stores the entry, with a time mark where one is due, and then tells the screens. Red envelopes
 * that the server lists as pending take the same way, after their sender has been entered as a
 * player and a chat partner. A player without a name is not stored but asked for. All of this
 * lives in maps shared by the functions here and in the header, which the topic empties together.
 */
#include "src/app/Player/ChatHistory.h"

#include <algorithm>

#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "native/NativeLayer.h"
#include "src/app/Net/SystemService.h"
#include "src/app/Player/ChatTexts.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/ParMg.h"
#include "src/app/Tools/TagMg.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr int64_t kTimeMark = 300;  // entries that are so many seconds apart get a time mark between them

std::map<std::string, ChatPlayer> players;
std::map<std::string, bool> online;
std::map<std::string, int> envelopes;  // their states, as far as known
std::set<std::string> confirmed;       // private ones whose arrival the server knows of

// The maps of this file and the lists of the header go together, so that neither refers to what
// the other has lost. New state that belongs to an account has to be cleared here too.
PD::Topic topic([] {
    players.clear();
    online.clear();
    envelopes.clear();
    confirmed.clear();
    ChatHistory::chatId.clear();
    ChatHistory::chatContentData.clear();
    ChatHistory::privateChatList.clear();
    ChatHistory::privateCurChatId = ChatHistory::chatDefaultId;
    ChatHistory::canChat.clear();
    ChatHistory::blackList.clear();
});

// `more` is taken by value, so the channel and the id are added to a copy of what the caller
// passed.
void tell(const std::string& event, int channel, const std::string& id, Json more = Json::object()) {
    Events::dispatch(event, more.set("chatGroupType", channel).set("id", id));
}

// False for what is not counted as a new message.
bool count(ChatHistory::Unread& unread, const ChatEntry& entry) {
    switch (entry.msgType) {
        case Type::Text:
            unread.content = entry.content;
            break;
        case Type::Image:
            unread.content = LG::chat::image;
            break;
        case Type::Emogi:
        case Type::Expression:
            unread.content = LG::chat::expression;
            break;
        case Type::RedEnvelope:
            unread.content = LG::chat::redenvelope;
            break;
        // These count as new but leave the preview as it was: after a text "hi" and an invitation
        // the count is 2 and the preview still "hi".
        case Type::Family_Invite:
        case Type::Family_created:
            break;
        default:
            return false;
    }
    ++unread.count;
    return true;
}

bool needsTimeMark(int channel, const std::vector<ChatEntry>& entries, const ChatEntry& next) {
    if (channel == Group::Notice) return false;
    // In an empty conversation only the private channel starts with a mark. Otherwise the gap to
    // the last entry decides: after one at 1000, an entry at 1299 gets no mark and one at 1300
    // does.
    return entries.empty() ? channel == Group::Private : next.time - entries.back().time >= kTimeMark;
}

void store(int channel, const std::string& id, const ChatEntry& entry) {
    // Drops the standard thanks for a red envelope while that setting is off: no entry, no time
    // mark and no unread count.
    if (!PM.redpacketFeedbackStatus && entry.content == LG::chat::defaultBackTip) return;
    ChatHistory::Conversation& talk = ChatHistory::chatContentData[{channel, id}];
    // The mark goes in before its entry and bears the same time. The last element is thus again a
    // real entry, and the next gap is measured from that.
    if (needsTimeMark(channel, talk.entries, entry))
        talk.entries.push_back({.msgType = Type::Time, .time = entry.time});
    talk.entries.push_back(entry);
    if (count(talk.unread, entry)) tell(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, channel, id);
}

// False when the conversation has no such envelope.
bool updateEnvelope(std::vector<ChatEntry>& entries, const ChatEntry& news, bool allowed) {
    auto known = std::ranges::find_if(entries, [&](const ChatEntry& one) {
        return one.msgType == Type::RedEnvelope && one.redEnvelopeId == news.redEnvelopeId;
    });
    if (known == entries.end()) return false;
    // An envelope that is found but may not be changed still returns true; otherwise the caller
    // would store it a second time.
    if (allowed) {
        known->tip = news.tip;
        known->time = news.time;
        // The state only rises: one grabbed (1) stays 1 when late news still says open (0), and
        // becomes 3 when the news says expired.
        known->over = std::max(known->over, news.over);
    }
    return true;
}

// Once a run for each player; the answer comes through the system service.
void askFor(const std::string& accid) {
    static std::set<std::string> asked;
    // The insertion comes last, so an empty id or the player's own is never put into the set. It
    // also marks the player as asked before any answer has come.
    if (accid.empty() || accid == PD::user.accid || !asked.insert(accid).second) return;
    SystemService::c2sSendCommonMsg(SystemService::BizId::COMMON_QUERY_USER,
                                    Json{{"userIds", Json::list({accid})}}.dump());
}

void confirmEnvelope(const std::string& id, bool again = false) {
    // An id gets into `confirmed` only by a good reply, so after a failed request the next arrival
    // of the same envelope confirms it again.
    if (!again && confirmed.contains(id)) return;
    Machine::requestMsg("chat_rece", {{"orderId", id}},
                        [id](Reply reply) {
                            if (reply.ok()) confirmed.insert(id);
                        },
                        {.withAnimi = false, .forceCallBack = true});
}

// `content`: its blessing, its id, and the sender's profile as JSON text.
void takePending(const Json& pending) {
    const Json profile = Json::parse(native().reSaveJsonData(pending["content"][2].text()));
    const std::string sender = profile["accid"].text(), envelope = pending["content"][1].text();
    // Without a sender there is no conversation to put it in; the envelope is then neither stored
    // nor confirmed.
    if (sender.empty()) return;
    ChatPlayer player;
    player.accid = sender;
    player.takeProfile(profile);
    player.updateTime = Clock::seconds();
    // The player and the place in the list come before the entry, so that screens that hear of the
    // new message can already look up who sent it.
    ChatHistory::updateChatPlayerInfo(player);
    ChatHistory::updatePrivateChatList(sender);
    ChatHistory::updateChatTargetData(Group::Private, sender,
                                      {.msgType = int(pending["bizId"].integer()),
                                       .id = sender,
                                       .time = Clock::seconds(),
                                       .tip = pending["content"][0].text(),
                                       .redEnvelopeId = envelope,
                                       .senderId = sender,
                                       .over = ChatHistory::checkRedEnvelopeState(envelope)},
                                      true);
    // The server still lists this envelope as pending, so the confirmation is sent even when
    // `confirmed` already holds it.
    confirmEnvelope(envelope, true);
}
}  // namespace

ChatPlayer::ChatPlayer(const Json& card)
    : accid(card["accid"].text()),
      nickname(card["nickname"].text()),
      headUrl(card["headUrl"].text()),
      groupName(card["groupName"].text()),
      headFrame(int(card["headFrame"].integer())),
      dressLv(int(card["dressLv"].integer(1))),
      talkboxId(int(card["talkboxId"].integer())),
      sex(int(card["sex"].integer(1))),
      groupRole(int(card["groupRole"].integer())),
      charmVal(card["charmVal"].number()),
      updateTime(card["updateTime"].integer()) {}

// Leaves the account id, the group name and the update time alone; the caller sets what it needs
// of them, as takePending does.
void ChatPlayer::takeProfile(const Json& profile) {
    nickname = profile["nickname"].text();
    headUrl = profile["figure_url"].text();
    headFrame = int(profile["picFrameId"].integer());
    dressLv = int(profile["dress_lv"].integer(1));
    talkboxId = int(profile["chat_bubble"].integer());
    sex = int(profile["sex"].integer(1));
    charmVal = profile["charm_value"].number();
}

namespace ChatHistory {
// Positions are turned into channel numbers by adding one: an id at index 2 is channel 3, Family.
// That leaves 0 free for "not found".
int channelOf(const std::string& id) {
    auto found = std::ranges::find(chatId, id);
    return found == chatId.end() ? 0 : int(found - chatId.begin()) + 1;
}

// --- Conversations

bool checkChatDataExisted(int channel, const std::string& id, const ChatEntry& entry) {
    // Entries have no number of their own, so type, sender and time together stand for sameness;
    // the content is not compared.
    auto talk = chatContentData.find({channel, id});
    return talk != chatContentData.end() && std::ranges::any_of(talk->second.entries, [&](const ChatEntry& one) {
               return one.msgType == entry.msgType && one.id == entry.id && one.time == entry.time;
           });
}

void updateChatTargetData(int channel, const std::string& id, ChatEntry entry, bool updateThere) {
    const bool envelope = entry.msgType == Type::RedEnvelope;
    // Confirmed before the search for a known envelope, so a repeated delivery is confirmed too if
    // the first attempt failed. The player's own envelopes need none.
    if (envelope && channel == Group::Private && entry.senderId != PD::user.accid) confirmEnvelope(entry.redEnvelopeId);
    const bool known = envelope && updateEnvelope(chatContentData[{channel, id}].entries, entry, updateThere);
    if (!known) store(channel, id, entry);
    // A known envelope's id tells the screens to refresh that one; -1 means that it was not an
    // update of an existing envelope.
    tell(TM::UPDATE_CHAT_NEW_MESSAGE, channel, id, {{"updateRedEnvelopeId", known ? Json(entry.redEnvelopeId) : -1}});
}

int checkRedEnvelopeState(const std::string& envelopeId) {
    auto found = envelopes.find(envelopeId);
    return found == envelopes.end() ? 0 : found->second;
}

void reqNeedCheckRedEnvelopeConfirmList() {
    Machine::requestMsg("chat_package_list", {},
                        [](Reply reply) {
                            if (!reply.ok()) return;
                            for (const Json& pending : reply.data()["list"]) takePending(pending);
                        },
                        {.withAnimi = false, .forceCallBack = true});
}

// --- Players

void updateChatPlayerInfo(ChatPlayer player, bool force) {
    // A nameless player is not stored, so whatever is known of the account stays as it is until
    // the answer comes.
    if (player.nickname.empty()) return askFor(player.accid);
    auto known = players.find(player.accid);
    const bool stranger = known == players.end();
    // An equal time counts as old: with 500 stored, 500 is dropped and 501 taken, unless the
    // caller forces it.
    if (!stranger && !force && player.updateTime <= known->second.updateTime) return;
    // The group name may carry a JSON object with the title and the VIP level. When it does not,
    // the values known so far are carried over, since the whole record is replaced below.
    const Json extras = Json::parse(player.groupName);
    if (extras.isObject()) {
        player.chatTitleData = extras["chatTitleData"];
        player.viptqLevel = int(extras["viptqLevel"].integer());
    } else if (!stranger) {
        player.chatTitleData = known->second.chatTitleData;
        player.viptqLevel = known->second.viptqLevel;
    }
    // std::move only casts here; the key is looked up before the assignment takes the strings out
    // of `player`.
    players[player.accid] = std::move(player);
}

// The pointer survives the adding of other players, since map nodes do not move. A later update
// overwrites the object behind it, and the topic's clearing ends it, so it is not for keeping.
const ChatPlayer* getPlayerInfo(const std::string& accid) {
    auto found = players.find(accid);
    return found == players.end() ? nullptr : &found->second;
}

void updatePrivateChatList(const std::string& accid) {
    if (accid == PD::user.accid) return;
    auto found = std::ranges::find(privateChatList, accid);
    // The old place, counted from 1, has to be taken before erasing makes the iterator invalid.
    // The third partner gives 3, a new one -1.
    const int before = found == privateChatList.end() ? -1 : int(found - privateChatList.begin()) + 1;
    if (before > 0) privateChatList.erase(found);
    privateChatList.insert(privateChatList.begin(), accid);
    Events::dispatch(TM::UPDATE_CHAT_PRIVATE_LIST, Json{{"preIndex", before}});
}

bool updateOnlineState(const std::string& accid, bool isOnline) {
    auto [state, isNew] = online.try_emplace(accid, isOnline);
    // The exchange stands first so that the new state is stored in either case. A first report is
    // news even when it says offline, though checkOnline answered false before it, too.
    return std::exchange(state->second, isOnline) != isOnline || isNew;
}

bool checkOnline(const std::string& accid) {
    auto found = online.find(accid);
    return found != online.end() && found->second;
}
}  // namespace ChatHistory
