#include "src/features/chat/ChatHistory.h"

#include <algorithm>

#include "engine/io/Files.h"
#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatPages.h"
#include "src/features/chat/ChatTexts.h"
#include "src/player/Login.h"
#include "src/player/User.h"

namespace {
using Group = ChatHistory::chatGroupType;
using Type = ChatHistory::chatMsgType;
constexpr int64_t kTimeMark = 300;  // entries that are so many seconds apart get a time mark between them

std::map<std::string, bool> online;
std::vector<int64_t> greeted;            // by the time they came, the latest first
std::map<std::string, ChatPages> pages;  // of the private conversations that are loaded
std::string folder;                      // of the account; "" until it is known

constexpr const char* kBlackList = "blackList.json";
constexpr const char* kGreeted = "familySayHelloFileName.json";
constexpr const char* kPartners = "4/privateChatList.json";

std::string folderOf(const std::string& partner) { return folder + "4/" + partner + "/"; }

std::vector<std::string> readList(const char* file) {
    std::vector<std::string> all;
    for (const Json& one : Files::readJson(folder + file)) all.push_back(one.text());
    return all;
}

void writeList(const char* file, const Json& list) {
    if (!folder.empty()) Files::write(folder + file, list.dump());
}

PD::ResetAtLogin resetState([] {
    online.clear();
    greeted.clear();
    pages.clear();
    folder.clear();
    ChatHistory::chatId.clear();
    ChatHistory::chatContentData.clear();
    ChatHistory::privateChatList.clear();
    ChatHistory::privateCurChatId = ChatHistory::chatDefaultId;
    ChatHistory::canChat.clear();
    ChatHistory::blackList.clear();
});

PD::LoginPart part("chatHistory", [](const Json&) {
    if (!ChatHistory::isPartner(PD::user.accid)) return;
    folder = Files::writablePath() + "chat/" + PD::user.accid + "/";
    Files::makeFolder(folder + "4");
    ChatHistory::openRedEnvelopeFiles(folder);
    ChatHistory::blackList = readList(kBlackList);
    for (const Json& time : Files::readJson(folder + kGreeted)) greeted.push_back(time.integer());
    ChatHistory::privateChatList = readList(kPartners);
    std::erase_if(ChatHistory::privateChatList, [](const std::string& id) { return !ChatHistory::isPartner(id); });
});

void dispatchChat(const std::string& event, int channel, const std::string& id, Json more = Json::object()) {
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
        case Type::Family_Invite:
        case Type::Family_created:
            break;
        default:
            return false;
    }
    ++unread.count;
    return true;
}

// The page's envelopes may have been taken since it was written. Some bring their sender's card along.
std::vector<ChatEntry> readPage(ChatPages& from, const std::string& partner) {
    std::vector<ChatEntry> entries = from.loadPrevious();
    for (ChatEntry& one : entries) {
        one.over = std::max(one.over, ChatHistory::checkRedEnvelopeState(one.redEnvelopeId));
        if (one.sendUser.isObject()) ChatHistory::updateChatPlayerInfo(ChatPlayer(one.sendUser));
        ChatHistory::recordNewRedEnvelope(Group::Private, partner, one);
    }
    return entries;
}

bool needsTimeMark(int channel, const std::string& id, const std::vector<ChatEntry>& entries, const ChatEntry& next) {
    if (channel == Group::Notice) return false;
    if (entries.empty()) return channel == Group::Private && pages.at(id).empty();
    return next.time - entries.back().time >= kTimeMark;
}

// False for what is kept, but not shown now.
bool store(int channel, const std::string& id, const ChatEntry& entry) {
    const bool visible = PM.redpacketFeedbackStatus || entry.content != LG::chat::defaultBackTip;
    ChatHistory::Conversation& talk = ChatHistory::chatContentData[{channel, id}];
    std::vector<ChatEntry> news;
    if (visible && needsTimeMark(channel, id, talk.entries, entry))
        news.push_back({.msgType = Type::Time, .time = entry.time});
    news.push_back(entry);
    if (channel == Group::Private) pages.at(id).add(news);
    if (!visible) return false;
    talk.entries.insert(talk.entries.end(), news.begin(), news.end());
    ChatHistory::recordNewRedEnvelope(channel, id, entry);
    if (count(talk.unread, entry)) dispatchChat(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, channel, id);
    return true;
}

// False when the conversation has no such envelope.
bool updateEnvelope(int channel, const std::string& id, const ChatEntry& news, bool allowed) {
    auto& entries = ChatHistory::chatContentData[{channel, id}].entries;
    auto known = std::ranges::find_if(entries, [&](const ChatEntry& one) {
        return one.msgType == Type::RedEnvelope && one.redEnvelopeId == news.redEnvelopeId;
    });
    if (known == entries.end()) return false;
    if (allowed) {
        known->update(news);
        if (channel == Group::Private) pages.at(id).update(*known);
    }
    return true;
}
}  // namespace

namespace ChatHistory {
int channelOf(const std::string& id) {
    if (id.empty()) return 0;
    auto found = std::ranges::find(chatId, id);
    return found == chatId.end() ? 0 : int(found - chatId.begin()) + 1;
}

// --- Conversations

bool isReady() { return !folder.empty(); }

void loadChatTargetBaseData(int channel, const std::string& id) {
    if (channel != Group::Private || !isReady() || !isPartner(id) || pages.contains(id)) return;
    ChatPages& from = pages.emplace(id, folderOf(id)).first->second;
    std::vector<ChatEntry>& entries = chatContentData[{channel, id}].entries;
    entries = readPage(from, id);  // the last page may be one that can't be read
    while (entries.size() < ChatPages::kEntries && loadChatTargetPrePageData(channel, id) > 0) {
    }
}

int loadChatTargetPrePageData(int channel, const std::string& id) {
    auto from = pages.find(id);
    if (channel != Group::Private || from == pages.end()) return 0;
    const std::vector<ChatEntry> earlier = readPage(from->second, id);
    std::vector<ChatEntry>& entries = chatContentData[{channel, id}].entries;
    entries.insert(entries.begin(), earlier.begin(), earlier.end());
    return int(earlier.size());
}

void removeChatTarget(int channel, const std::string& id) {
    removeAllNewMessageCountData(channel, id);
    chatContentData.erase({channel, id});
    if (channel != Group::Private || !isReady() || !isPartner(id)) return;
    removeAllRedEnvelopeById(channel, id);
    pages.erase(id);
    Files::removeFolder(folderOf(id));
    if (privateCurChatId == id) privateCurChatId = chatDefaultId;
    std::erase(privateChatList, id);
    writeList(kPartners, privateChatList);
    Events::dispatch(TM::UPDATE_CHAT_PRIVATE_LIST, Json::object());
}

void removeAllNewMessageCountData(int channel, const std::string& id) {
    auto talk = chatContentData.find({channel, id});
    if (talk == chatContentData.end() || talk->second.unread.count == 0) return;
    talk->second.unread = {};  // first: who hears of it may clear it, too
    dispatchChat(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, channel, id);
}

bool checkChatDataExisted(int channel, const std::string& id, const ChatEntry& entry) {
    loadChatTargetBaseData(channel, id);
    auto talk = chatContentData.find({channel, id});
    return talk != chatContentData.end() && std::ranges::any_of(talk->second.entries, [&](const ChatEntry& one) {
               return one.msgType == entry.msgType && one.id == entry.id && one.time == entry.time;
           });
}

void updateChatTargetData(int channel, const std::string& id, ChatEntry entry, bool updateThere) {
    if (!isReady() || (channel == Group::Private && !isPartner(id))) return;
    loadChatTargetBaseData(channel, id);
    const bool envelope = entry.msgType == Type::RedEnvelope;
    if (envelope && channel == Group::Private && entry.senderId != PD::user.accid)
        confirmRedEnvelope(entry.redEnvelopeId);
    const bool known = envelope && updateEnvelope(channel, id, entry, updateThere);
    if (!known && !store(channel, id, entry)) return;
    dispatchChat(TM::UPDATE_CHAT_NEW_MESSAGE, channel, id,
                 {{"updateRedEnvelopeId", known ? Json(entry.redEnvelopeId) : -1}});
}

// --- Partners

bool isPartner(const std::string& accid) {
    return accid != chatDefaultId && Files::isPlainName(accid) && accid.find(':') == accid.npos;
}

void setPrivateCurChatId(const std::string& accid) {
    if (!accid.empty()) privateCurChatId = accid;
}

void updatePrivateChatList(const std::string& accid) {
    if (accid == PD::user.accid || !isPartner(accid)) return;
    auto found = std::ranges::find(privateChatList, accid);
    const int before = found == privateChatList.end() ? -1 : int(found - privateChatList.begin()) + 1;
    if (before > 0) privateChatList.erase(found);
    privateChatList.insert(privateChatList.begin(), accid);
    if (before != 1) writeList(kPartners, privateChatList);
    Events::dispatch(TM::UPDATE_CHAT_PRIVATE_LIST, Json{{"preIndex", before}});
}

bool updateOnlineState(const std::string& accid, bool isOnline) {
    auto [state, isNew] = online.try_emplace(accid, isOnline);
    return std::exchange(state->second, isOnline) != isOnline || isNew;
}

bool checkOnline(const std::string& accid) {
    auto found = online.find(accid);
    return found != online.end() && found->second;
}

// --- Who is not heard

bool checkIsInBlackList(const std::string& accid) { return std::ranges::find(blackList, accid) != blackList.end(); }

void addToBlackList(const std::string& accid) {
    if (checkIsInBlackList(accid)) return;
    blackList.push_back(accid);
    writeList(kBlackList, blackList);
}

void removeFromBlackList(const std::string& accid) {
    if (std::erase(blackList, accid) > 0) writeList(kBlackList, blackList);
}

bool checkFamilySayHello(int64_t time, bool greet) {
    if (std::ranges::find(greeted, time) != greeted.end()) return true;
    if (!greet) return false;
    greeted.insert(greeted.begin(), time);
    writeList(kGreeted, greeted);
    return false;
}
}  // namespace ChatHistory
