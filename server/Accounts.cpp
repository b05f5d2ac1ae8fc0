#include "server/Accounts.h"

#include <fcntl.h>
#include <openssl/sha.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "server/Residents.h"

namespace {
constexpr size_t kLongestId = 64;
constexpr size_t kMostGuests = 1000;
constexpr size_t kSmallJournal = 64 * 1024;  // not worth folding in
constexpr const char* kOwner = "owner";      // the record's field with the digest of its token
constexpr const char* kShared = "";          // what belongs to nobody stands in the file where no player can

constinit const Json kNothing;

std::vector<void (*)(Json&)>& bringOvers() {
    static std::vector<void (*)(Json&)> all;
    return all;
}

bool writeAll(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        ssize_t n = ::write(file, bytes.data(), bytes.size());
        if (n <= 0) return false;
        bytes.remove_prefix(size_t(n));
    }
    return true;
}
}  // namespace

KeptBefore::KeptBefore(void (*bringOver)(Json& record)) { bringOvers().push_back(bringOver); }

std::string sha256(std::string_view text) {
    unsigned char digest[SHA256_DIGEST_LENGTH];
    SHA256(reinterpret_cast<const unsigned char*>(text.data()), text.size(), digest);
    std::string hex;
    char two[3];
    for (unsigned char byte : digest) {
        std::snprintf(two, sizeof two, "%02x", byte);
        hex += two;
    }
    return hex;
}

bool writeWhole(const std::string& file, std::string_view bytes) {
    std::error_code ignored;
    auto folder = std::filesystem::path(file).parent_path();
    if (!folder.empty()) std::filesystem::create_directories(folder, ignored);
    std::string aside = file + ".new";
    int out = ::open(aside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (out < 0) return false;
    bool good = writeAll(out, bytes) && ::fsync(out) == 0;
    good = ::close(out) == 0 && good;
    if (good && ::rename(aside.c_str(), file.c_str()) == 0) return true;
    ::unlink(aside.c_str());
    return false;
}

bool readWhole(const std::string& file, std::string& bytes) {
    std::ifstream in(file, std::ios::binary);
    if (!in || !std::filesystem::is_regular_file(file)) return false;
    bytes.assign(std::istreambuf_iterator<char>(in), {});
    return !in.bad();
}

Accounts::Accounts(std::string file, Log log, std::function<void(Json&)> fill,
                   std::function<bool(const std::string&)> online)
    : file_(std::move(file)), log_(std::move(log)), fill_(std::move(fill)), online_(std::move(online)) {}

Accounts::~Accounts() {
    if (journal_ >= 0) ::close(journal_);
    if (lock_ >= 0) ::close(lock_);
}

// Two servers that save the same file would each undo what the other has booked.
bool Accounts::lock() {
    std::error_code ignored;
    auto folder = std::filesystem::path(file_).parent_path();
    if (!folder.empty()) std::filesystem::create_directories(folder, ignored);
    lock_ = ::open((file_ + ".lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    if (lock_ < 0 || ::flock(lock_, LOCK_EX | LOCK_NB) == 0) return true;
    log_(file_ + " is in use by another server; accounts are not saved here");
    return false;
}

void Accounts::load() {
    if (!file_.empty() && !lock()) file_.clear();
    if (file_.empty()) return;
    std::string text;
    if (readWhole(file_, text)) {
        const Json all = Json::parse(text);
        if (all.isObject()) {
            take(all);
            fileSize_ = text.size();
        } else {
            std::error_code failed;
            std::filesystem::rename(file_, file_ + ".broken", failed);
            log_(file_ + " cannot be read as accounts; it is kept as " + file_ + ".broken");
        }
    }
    const std::string journal = file_ + ".journal";
    std::ifstream lines(journal, std::ios::binary);
    for (std::string line; std::getline(lines, line);)
        take(Json::parse(line));  // the last one may have been cut off by a crash, before it was answered
    journal_ = ::open(journal.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    if (const off_t size = ::lseek(journal_, 0, SEEK_END); size > 0) journalSize_ = size_t(size);

    for (auto& [accid, record] : records_) {
        const Json whole = fresh(accid);
        for (const auto& [part, value] : whole.members())
            if (!record.has(part)) record.set(part, value.apart());
        for (auto bringOver : bringOvers()) bringOver(record);
        if (Resident::byId(accid)) made_[accid] = whole;
        else keep(accid);
    }
    if (journalSize_ > 0) fold();
}

// The file, or a line of the journal: records as they were then, null for one that was forgotten.
void Accounts::take(const Json& saved) {
    const auto digest = [](const Json& value) { return std::hash<std::string>()(value.dump()); };
    for (const auto& [accid, record] : saved.members()) {
        if (accid == kShared) {
            for (const auto& [name, value] : record.members()) {
                shared_[name] = value.isNull() ? Json() : value;
                written_[{kShared, name}] = digest(value);
            }
        } else if (record.isObject()) {
            records_[accid] = record;
            written_[{accid, ""}] = digest(record);
        } else {
            records_.erase(accid);
            written_.erase({accid, ""});
        }
    }
}

Json Accounts::fresh(const std::string& accid) const {
    Json record = Json::object();
    record.set("accid", accid);
    fill_(record);
    return record;
}

Json& Accounts::get(const std::string& accid) {
    touch({accid, ""});
    return held(accid);
}

const Json& Accounts::look(const std::string& accid) {
    return has(accid) || Resident::byId(accid) ? held(accid) : kNothing;
}

Json& Accounts::held(const std::string& accid) {
    auto found = records_.find(accid);
    if (found != records_.end()) return found->second;
    Json& record = records_[accid] = fresh(accid);
    if (Resident::byId(accid)) made_[accid] = record.apart();
    return record;
}

Json& Accounts::shared(const std::string& name) {
    touch({kShared, name});
    return shared_[name];
}

const Json& Accounts::lookShared(const std::string& name) const {
    const auto found = shared_.find(name);
    return found == shared_.end() ? kNothing : found->second;
}

void Accounts::forget(const std::string& accid) {
    touch({accid, ""});
    records_.erase(accid);
    made_.erase(accid);
    kept_.erase(accid);
}

// All of a player's record. Of a resident's the parts that have changed. Absent when nothing is to be kept.
Json Accounts::toKeep(const Place& place) const {
    const auto& [accid, name] = place;
    const auto& from = accid == kShared ? shared_ : records_;
    const auto found = from.find(accid == kShared ? name : accid);
    if (found == from.end()) return {};
    const auto made = made_.find(accid);
    if (made == made_.end()) return accid == kShared || keeps(accid) ? found->second : Json();
    Json changed;
    for (const auto& [part, value] : found->second.members())
        if (!(value == made->second[part])) changed.set(part, value);
    return changed;
}

std::vector<std::string> Accounts::ids() const {
    std::vector<std::string> ids;
    for (auto& [accid, record] : records_) ids.push_back(accid);
    return ids;
}

bool Accounts::owns(const std::string& accid, const std::string& token) {
    if (accid.empty() || accid.size() > kLongestId || token.empty() || Resident::byId(accid)) return false;
    if (!has(accid)) {
        guests_.push_back(accid);
        if (guests_.size() > kMostGuests) {
            const std::string first = guests_.front();
            guests_.pop_front();
            if (online_(first)) guests_.push_back(first);
            else if (!keeps(first)) forget(first);
        }
    }
    std::string digest = sha256(token);
    Json& record = get(accid);
    if (!record.has(kOwner)) record.set(kOwner, digest);
    return record[kOwner] == digest;
}

std::string Accounts::ownerOf(const std::string& token) const {
    if (token.empty()) return {};
    std::string digest = sha256(token);
    for (auto& [accid, record] : records_)
        if (record[kOwner] == digest) return accid;
    return {};
}

bool Accounts::book() {
    if (file_.empty()) return true;
    Json changed;
    std::map<Place, size_t> digests;
    for (const Place& place : touched_) {
        const auto& [accid, name] = place;
        const Json value = toKeep(place);
        const size_t digest = value.exists() ? std::hash<std::string>()(value.dump()) : 0;
        const auto before = written_.find(place);
        if (digest == (before == written_.end() ? 0 : before->second)) continue;
        digests[place] = digest;
        const Json kept = value.exists() ? value : Json(nullptr);
        if (accid == kShared) changed.put(kShared).set(name, kept);
        else changed.set(accid, kept);
    }
    if (changed.exists() && !append("\n" + changed.dump())) {
        log_(file_ + " could not be written; the old state stays there");
        return false;
    }
    for (const auto& [place, digest] : digests) written_[place] = digest;
    touched_.clear();
    if (journalSize_ > (fileSize_ == 0 ? 0 : std::max(kSmallJournal, fileSize_))) fold();
    return true;
}

// One line for all that changed together: a crash leaves both sides of a gift, or none.
bool Accounts::append(const std::string& line) {
    if (!writeAll(journal_, line)) {
        if (::ftruncate(journal_, off_t(journalSize_)) != 0) log_(file_ + ".journal ends in half a line");
        return false;
    }
    journalSize_ += line.size();
    return true;
}

void Accounts::settle() {
    if (journal_ >= 0) ::fdatasync(journal_);
}

// The journal is complete here. So a crash after the first step only reads the same again.
void Accounts::fold() {
    Json all = Json::object();
    for (const auto& [accid, record] : records_)
        if (Json kept = toKeep({accid, ""}); kept.exists()) all.set(accid, std::move(kept));
    for (const auto& [name, record] : shared_)
        if (record.exists()) all.put(kShared).set(name, record);
    const std::string text = all.dump(1);
    if (!writeWhole(file_, text)) return log_(file_ + " could not be written; its journal grows on");
    fileSize_ = text.size();
    if (::ftruncate(journal_, 0) == 0) journalSize_ = 0;
}

bool Accounts::saveAll() {
    if (file_.empty()) return true;
    for (const auto& [accid, record] : records_) touch({accid, ""});
    for (const auto& [name, record] : shared_) touch({kShared, name});
    const bool good = book();
    settle();
    return good;
}
