/*
 * Holds the conversations of one account in memory and keeps the private ones on disk as well. A
 * message enters through `updateChatTargetData`, which loads the conversation if needed, then
 * either updates a known envelope or stores a new entry, and at last dispatches an event for the
 * screens. For a private conversation each change goes both to `chatContentData` and to its
 * ChatPages, which have their own copies. All of this depends on `folder`: while it is empty,
 * before the login part has run, messages are dropped and lists aren't written.
 */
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
constexpr int64_t kTimeMarkGap = 300;  // seconds without a message before a time mark

std::map<std::string, bool> online;
std::vector<int64_t> greeted;            // join times of greeted family members, latest first
// Being in this map marks a conversation as loaded. `store` and `updateEnvelope` use `at`, which
// throws for a missing partner, so `loadChatTargetBaseData` has to come before them.
std::map<std::string, ChatPages> pages;  // of private conversations, by partner
std::string folder;                      // empty before the login

constexpr const char* kBlackListFile = "blackList.json";
constexpr const char* kGreetedFile = "familySayHelloFileName.json";
constexpr const char* kPartnersFile = "4/privateChatList.json";

std::string folderOf(const std::string& partner) { return folder + "4/" + partner + "/"; }

std::vector<std::string> readList(const char* file) {
    std::vector<std::string> values;
    for (const Json& value : Files::readJson(folder + file)) values.push_back(value.text());
    return values;
}

// Without a folder the bare file name would be used as the path, so nothing is written then.
void writeList(const char* file, const Json& list) {
    if (!folder.empty()) Files::write(folder + file, list.dump());
}

// `pages` and `chatContentData` must be cleared together: a partner left in `pages` would count as
// loaded, and the earlier entries would not be read again. The empty folder makes `isReady` false
// until the login part sets it.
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
    // The account's id becomes a folder name. If it can't be one, the folder stays empty and the
    // chat isn't ready for this login.
    if (!ChatHistory::isPartner(PD::user.accid)) return;
    folder = Files::writablePath() + "chat/" + PD::user.accid + "/";
    Files::makeFolder(folder + "4");
    // The envelope states are needed before any page is read, because `readPage` compares each
    // entry with them.
    ChatHistory::openRedEnvelopeFiles(folder);
    ChatHistory::blackList = readList(kBlackListFile);
    for (const Json& time : Files::readJson(folder + kGreetedFile)) greeted.push_back(time.integer());
    ChatHistory::privateChatList = readList(kPartnersFile);
    // The ids come from a file and each names a folder, so they pass the same check as ids from
    // the network.
    std::erase_if(ChatHistory::privateChatList, [](const std::string& id) { return !ChatHistory::isPartner(id); });
});

void dispatchChat(const std::string& event, int channel, const std::string& id, Json params = Json::object()) {
    Events::dispatch(event, params.set("chatGroupType", channel).set("id", id));
}

// Returns false for entries that don't count as new messages.
bool countUnread(ChatHistory::Unread& unread, const ChatEntry& entry) {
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
        // These count as unread but leave the preview of the message before them.
        case Type::Family_Invite:
        case Type::Family_created:
            break;
        // Time marks and system tips end up here, so they raise no count.
        default:
            return false;
    }
    ++unread.count;
    return true;
}

// Reads the next earlier page. Its envelopes may have been taken since it was written.
std::vector<ChatEntry> readPage(ChatPages& conversationPages, const std::string& partner) {
    std::vector<ChatEntry> entries = conversationPages.loadPrevious();
    for (ChatEntry& entry : entries) {
        // The higher state wins. A page that says open (0) with a stored allTaken (2) gives 2, and
        // a page that says expired (3) without a stored row stays at 3.
        entry.over = std::max(entry.over, ChatHistory::checkRedEnvelopeState(entry.redEnvelopeId));
        if (entry.sendUser.isObject()) ChatHistory::updateChatPlayerInfo(ChatPlayer(entry.sendUser));
        // Comes after `over` is settled, because envelopes that aren't open any more must not be
        // queued.
        ChatHistory::recordNewRedEnvelope(Group::Private, partner, entry);
    }
    return entries;
}

// After an entry at 1000, one at 1299 gets no mark and one at 1300 does. The very first entry gets
// a mark only in a private conversation without pages.
bool needsTimeMark(int channel, const std::string& id, const std::vector<ChatEntry>& entries, const ChatEntry& next) {
    if (channel == Group::Notice) return false;
    if (entries.empty()) return channel == Group::Private && pages.at(id).empty();
    return next.time - entries.back().time >= kTimeMarkGap;
}

// Returns false if the entry is hidden at present. A private one is still stored.
bool store(int channel, const std::string& id, const ChatEntry& entry) {
    const bool visible = PM.redpacketFeedbackStatus || entry.content != LG::chat::defaultBackTip;
    ChatHistory::Conversation& conversation = ChatHistory::chatContentData[{channel, id}];
    std::vector<ChatEntry> newEntries;
    if (visible && needsTimeMark(channel, id, conversation.entries, entry))
        newEntries.push_back({.msgType = Type::Time, .time = entry.time});
    newEntries.push_back(entry);
    // A hidden entry goes to the pages without a time mark and doesn't reach the list in memory,
    // the queue or the unread count.
    if (channel == Group::Private) pages.at(id).add(newEntries);
    if (!visible) return false;
    conversation.entries.insert(conversation.entries.end(), newEntries.begin(), newEntries.end());
    // The entry must be in the list by now: the queue's event may lead a listener to
    // `nextRedEnvelope`, which looks for it there.
    ChatHistory::recordNewRedEnvelope(channel, id, entry);
    if (countUnread(conversation.unread, entry)) dispatchChat(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, channel, id);
    return true;
}

// Returns false if the conversation doesn't have this envelope.
bool updateEnvelope(int channel, const std::string& id, const ChatEntry& envelope, bool mayUpdate) {
    auto& entries = ChatHistory::chatContentData[{channel, id}].entries;
    auto known = std::ranges::find_if(entries, [&](const ChatEntry& one) {
        return one.msgType == Type::RedEnvelope && one.redEnvelopeId == envelope.redEnvelopeId;
    });
    if (known == entries.end()) return false;
    // Without permission to update, the envelope still counts as known, so a repeated message
    // doesn't add a second entry.
    if (mayUpdate) {
        known->update(envelope);
        if (channel == Group::Private) pages.at(id).update(*known);
    }
    return true;
}
}  // namespace

namespace ChatHistory {
// Turns an index into a channel: with the default ids, "server_1_1" at index 1 gives 2, which is
// Group::Server.
int channelOf(const std::string& id) {
    if (id.empty()) return 0;
    auto found = std::ranges::find(chatId, id);
    return found == chatId.end() ? 0 : int(found - chatId.begin()) + 1;
}

// --- Conversations

bool isReady() { return !folder.empty(); }

void loadChatTargetBaseData(int channel, const std::string& id) {
    if (channel != Group::Private || !isReady() || !isPartner(id) || pages.contains(id)) return;
    // The pages must be in the map before the loop below, where `loadChatTargetPrePageData` looks
    // them up. References into a std::map stay valid when other elements are added.
    ChatPages& conversationPages = pages.emplace(id, folderOf(id)).first->second;
    std::vector<ChatEntry>& entries = chatContentData[{channel, id}].entries;
    // If the last page can't be read, the loop still tries the one before it.
    entries = readPage(conversationPages, id);
    // The last page may hold a single entry, so earlier pages are put in front until there is a
    // full page's worth. A page that yields nothing ends the loop.
    while (entries.size() < ChatPages::kEntries)
        if (loadChatTargetPrePageData(channel, id) == 0) break;
}

// The result 0 can mean that the conversation isn't loaded, that there is no earlier page, or that
// the page had no readable entries.
int loadChatTargetPrePageData(int channel, const std::string& id) {
    auto found = pages.find(id);
    if (channel != Group::Private || found == pages.end()) return 0;
    const std::vector<ChatEntry> earlier = readPage(found->second, id);
    std::vector<ChatEntry>& entries = chatContentData[{channel, id}].entries;
    entries.insert(entries.begin(), earlier.begin(), earlier.end());
    return int(earlier.size());
}

void removeChatTarget(int channel, const std::string& id) {
    // The count has to be cleared while the conversation exists. After the erasure no event would
    // be sent, and screens would keep showing the old count.
    removeAllNewMessageCountData(channel, id);
    chatContentData.erase({channel, id});
    // Other channels have nothing on disk. The check of the id also protects the folder deletion
    // below, since the id is part of that path.
    if (channel != Group::Private || !isReady() || !isPartner(id)) return;
    removeAllRedEnvelopeById(channel, id);
    // A later message from this partner then creates new ChatPages, which find no files and begin
    // with page 1.
    pages.erase(id);
    Files::removeFolder(folderOf(id));
    if (privateCurChatId == id) privateCurChatId = chatDefaultId;
    std::erase(privateChatList, id);
    writeList(kPartnersFile, privateChatList);
    Events::dispatch(TM::UPDATE_CHAT_PRIVATE_LIST, Json::object());
}

void removeAllNewMessageCountData(int channel, const std::string& id) {
    auto conversation = chatContentData.find({channel, id});
    if (conversation == chatContentData.end() || conversation->second.unread.count == 0) return;
    conversation->second.unread = {};  // before the event: its listeners may clear it, too
    dispatchChat(TM::UPDATE_CHAT_NEW_MESSAGE_COUNT, channel, id);
}

bool checkChatDataExisted(int channel, const std::string& id, const ChatEntry& entry) {
    // Loading first lets a private entry be compared with those on disk. Pages that haven't been
    // loaded yet aren't searched.
    loadChatTargetBaseData(channel, id);
    auto conversation = chatContentData.find({channel, id});
    return conversation != chatContentData.end() &&
           std::ranges::any_of(conversation->second.entries, [&](const ChatEntry& one) {
               return one.msgType == entry.msgType && one.id == entry.id && one.time == entry.time;
           });
}

void updateChatTargetData(int channel, const std::string& id, ChatEntry entry, bool mayUpdateEnvelope) {
    if (!isReady() || (channel == Group::Private && !isPartner(id))) return;
    // Has to come before `updateEnvelope` and `store`, which expect the partner's pages to exist.
    loadChatTargetBaseData(channel, id);
    const bool isEnvelope = entry.msgType == Type::RedEnvelope;
    // Reports an envelope from the partner even if the conversation already has it. Repeats are
    // filtered out in `confirmRedEnvelope`.
    if (isEnvelope && channel == Group::Private && entry.senderId != PD::user.accid)
        confirmRedEnvelope(entry.redEnvelopeId);
    const bool isKnown = isEnvelope && updateEnvelope(channel, id, entry, mayUpdateEnvelope);
    if (!isKnown && !store(channel, id, entry)) return;
    // The id tells listeners which row to redraw, while -1 stands for an added entry.
    dispatchChat(TM::UPDATE_CHAT_NEW_MESSAGE, channel, id,
                 {{"updateRedEnvelopeId", isKnown ? Json(entry.redEnvelopeId) : -1}});
}

// --- Partners

bool isPartner(const std::string& accid) {
    // `chatDefaultId` means that no partner is chosen, so it can't be a partner itself. The id is
    // used in paths, where a colon has a special meaning on Windows.
    return accid != chatDefaultId && Files::isPlainName(accid) && accid.find(':') == accid.npos;
}

void setPrivateCurChatId(const std::string& accid) {
    if (!accid.empty()) privateCurChatId = accid;
}

void updatePrivateChatList(const std::string& accid) {
    if (accid == PD::user.accid || !isPartner(accid)) return;
    auto found = std::ranges::find(privateChatList, accid);
    // Positions count from 1, and -1 means new. In the list a, b, c a message from b gives 2 and
    // the order b, a, c. It is worked out before `erase`, which makes `found` invalid.
    const int oldPosition = found == privateChatList.end() ? -1 : int(found - privateChatList.begin()) + 1;
    if (oldPosition > 0) privateChatList.erase(found);
    privateChatList.insert(privateChatList.begin(), accid);
    // A partner who was already in front leaves the order unchanged, so the file needn't be
    // written.
    if (oldPosition != 1) writeList(kPartnersFile, privateChatList);
    Events::dispatch(TM::UPDATE_CHAT_PRIVATE_LIST, Json{{"preIndex", oldPosition}});
}

bool updateOnlineState(const std::string& accid, bool isOnline) {
    // `try_emplace` keeps an existing value, so the old state can still be compared. The first
    // report about a player counts as new even if it says offline.
    auto [state, isNew] = online.try_emplace(accid, isOnline);
    const bool changed = state->second != isOnline;
    state->second = isOnline;
    return isNew || changed;
}

bool checkOnline(const std::string& accid) {
    auto found = online.find(accid);
    return found != online.end() && found->second;
}

// --- Blacklist and greetings

bool checkIsInBlackList(const std::string& accid) { return std::ranges::find(blackList, accid) != blackList.end(); }

void addToBlackList(const std::string& accid) {
    if (checkIsInBlackList(accid)) return;
    blackList.push_back(accid);
    writeList(kBlackListFile, blackList);
}

void removeFromBlackList(const std::string& accid) {
    if (std::erase(blackList, accid) > 0) writeList(kBlackListFile, blackList);
}

// Tells how things were before the call: the first call with `greet` records the time and returns
// false, and the next one returns true.
bool checkFamilySayHello(int64_t time, bool greet) {
    if (std::ranges::find(greeted, time) != greeted.end()) return true;
    if (!greet) return false;
    greeted.insert(greeted.begin(), time);
    writeList(kGreetedFile, greeted);
    return false;
}
}  // namespace ChatHistory
