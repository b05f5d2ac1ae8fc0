/*
 * Stores a private conversation as numbered page files, of which page 1 is the oldest.
 * ChatEntry::record and ChatEntry::of turn an entry into JSON and back. Reading goes backwards
 * from the last page through `loadPrevious`, and `add` continues at the end. Both fill `pages_`,
 * the copy in memory from which `write` rewrites whole files, so a page that couldn't be read
 * isn't written over.
 */
#include "src/features/chat/ChatPages.h"

#include <algorithm>

#include "engine/io/Files.h"

namespace {
using Type = ChatHistory::chatMsgType;
constexpr std::string_view kPagePrefix = "content_";

// Returns 0 if the file isn't a page.
int pageNumber(const std::string& name) {
    if (!name.starts_with(kPagePrefix)) return 0;
    const int page = int(Json(name.substr(kPagePrefix.size(), name.find('.') - kPagePrefix.size())).integer());
    // The name is built again from the number and compared, so "content_07.json" gives 0, because
    // page 7 is called "content_7.json".
    return name == std::string(kPagePrefix) + std::to_string(page) + ".json" ? page : 0;
}
}  // namespace

// --- An entry

void ChatEntry::update(const ChatEntry& newer) {
    tip = newer.tip;
    time = newer.time;
    // A state can only rise: a late message that says open (0) doesn't undo grabbed (1).
    over = std::max(over, newer.over);
}

// Writes just the fields that the entry's type uses. A field added here must also be read in `of`,
// or it is lost on loading.
Json ChatEntry::record() const {
    Json fields{{"msgType", msgType}, {"time", time}};
    if (msgType == Type::Time) return fields;
    fields.set("id", id);
    if (msgType != Type::SysTip) fields.set("pos", pos);
    switch (msgType) {
        case Type::Emogi_Text:
            fields.set("content", content);
            [[fallthrough]];
        case Type::Emogi:
        case Type::Expression:
            return fields.set("animiId", animiId);
        case Type::Image:
            return fields.set("imagePath", imagePath);
        case Type::RedEnvelope:
            if (sendUser.isObject()) fields.set("sendUser", sendUser);
            return fields.set("tip", tip)
                .set("redEnvelopeId", redEnvelopeId)
                .set("senderId", senderId)
                .set("over", over);
        case Type::Family_Invite:
        case Type::Family_created:
            fields.set("title", title).set("styles", styles).set("familyIdx", familyIdx).set("familyName", familyName);
            [[fallthrough]];
        default:
            return fields.set("content", content);
    }
}

ChatEntry ChatEntry::of(const Json& record) {
    return {.msgType = int(record["msgType"].integer()),
            .id = record["id"].text(),
            .time = record["time"].integer(),
            .pos = int(record["pos"].integer()),
            .content = record["content"].text(),
            .animiId = record["animiId"].integer(),
            .tip = record["tip"].text(),
            .redEnvelopeId = record["redEnvelopeId"].text(),
            .senderId = record["senderId"].text(),
            .over = int(record["over"].integer()),
            .sendUser = record["sendUser"],
            .imagePath = record["imagePath"].text(),
            .title = record["title"].text(),
            .familyIdx = record["familyIdx"].text(),
            .familyName = record["familyName"].text(),
            .styles = record["styles"]};
}

// --- Pages

ChatPages::ChatPages(std::string folder) : folder_(std::move(folder)) {
    // The numbers come from the file names, not from base.json. With pages 1 to 3, `last_` is 3
    // and `lowest_` is 4, so the first `loadPrevious` reads page 3.
    for (const std::string& name : Files::list(folder_)) last_ = std::max(last_, pageNumber(name));
    lowest_ = last_ + 1;
}

std::string ChatPages::file(int page) const {
    return folder_ + std::string(kPagePrefix) + std::to_string(page) + ".json";
}

std::vector<ChatEntry> ChatPages::loadPrevious() {
    if (atTop()) return {};
    std::vector<ChatEntry> entries;
    // `lowest_` moves on even if the file can't be read, so the next call tries the page before
    // it.
    for (const Json& record : Files::readJson(file(--lowest_))) entries.push_back(ChatEntry::of(record));
    if (!entries.empty()) pages_[lowest_] = entries;  // so that `add` never overwrites an unreadable page
    return entries;
}

// Needs at least one entry. With none, `firstChanged` would stay 0 and the last loop would ask for
// page 0, which doesn't exist.
void ChatPages::add(const std::vector<ChatEntry>& entries) {
    const int oldLast = last_;
    int firstChanged = 0;  // 0: none yet
    for (const ChatEntry& entry : entries) {
        auto page = pages_.find(last_);
        // A new page begins when the last one is full or isn't in memory. If page 3 couldn't be
        // read, the entry goes to page 4.
        if (page == pages_.end() || page->second.size() >= kEntries) page = pages_.try_emplace(++last_).first;
        page->second.push_back(entry);
        if (firstChanged == 0) firstChanged = last_;
    }
    if (oldLast == 0) Files::makeFolder(folder_);
    if (last_ != oldLast) Files::write(folder_ + "base.json", Json{{"fileCount", last_}}.dump());
    // If page 3 has room for one of two entries, the second goes to page 4 and both files are
    // written.
    for (int page = firstChanged; page <= last_; ++page) write(page);
}

// Searches the pages in memory only and stops at the first match, so one file is rewritten.
void ChatPages::update(const ChatEntry& envelope) {
    for (auto& [page, entries] : pages_) {
        auto found = std::ranges::find_if(entries, [&](const ChatEntry& entry) {
            return entry.msgType == Type::RedEnvelope && entry.redEnvelopeId == envelope.redEnvelopeId;
        });
        if (found == entries.end()) continue;
        found->update(envelope);
        return write(page);
    }
}

void ChatPages::write(int page) const {
    Json records = Json::list();
    // `at` throws for a page that isn't in memory, so callers pass numbers that they took from
    // `pages_` or have just added.
    for (const ChatEntry& entry : pages_.at(page)) records.push(entry.record());
    Files::write(file(page), records.dump());
}
