#include "server/Accounts.h"

#include <fcntl.h>
#include <openssl/sha.h>
#include <sys/file.h>
#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "server/Residents.h"

namespace {
constexpr size_t kLongestId = 64;
constexpr const char* kOwner = "owner";  // the record's field with the digest of its token
constexpr const char* kShared = "";      // what belongs to nobody stands in the file where no player can

bool writeAll(int file, std::string_view bytes) {
    while (!bytes.empty()) {
        ssize_t n = ::write(file, bytes.data(), bytes.size());
        if (n <= 0) return false;
        bytes.remove_prefix(size_t(n));
    }
    return ::fsync(file) == 0;
}
}  // namespace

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
    bool good = writeAll(out, bytes);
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

Accounts::Accounts(std::string file, Log log, std::function<void(Json&)> fill)
    : file_(std::move(file)), log_(std::move(log)), fill_(std::move(fill)) {}

Accounts::~Accounts() {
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
    if (file_.empty() || !readWhole(file_, saved_)) return;
    Json all = Json::parse(saved_);
    if (!all.isObject()) {
        std::error_code failed;
        std::filesystem::rename(file_, file_ + ".broken", failed);
        log_(file_ + " cannot be read as accounts; it is kept as " + file_ + ".broken");
        saved_.clear();
        return;
    }
    for (const auto& [accid, saved] : all.members()) {
        if (!saved.isObject()) continue;
        if (accid == kShared) {
            for (const auto& [name, record] : saved.members()) shared_[name] = record;
            continue;
        }
        Json& record = records_[accid] = saved;
        const Json whole = fresh(accid);
        for (const auto& [part, value] : whole.members())
            if (!record.has(part)) record.set(part, value.apart());
        if (Resident::byId(accid)) made_[accid] = whole;
    }
}

Json Accounts::fresh(const std::string& accid) const {
    Json record = Json::object();
    record.set("accid", accid);
    fill_(record);
    return record;
}

Json& Accounts::get(const std::string& accid) {
    auto found = records_.find(accid);
    if (found != records_.end()) return found->second;
    Json& record = records_[accid] = fresh(accid);
    if (Resident::byId(accid)) made_[accid] = record.apart();
    return record;
}

// All of a player's record. Of a resident's the parts that have changed; absent when there are none.
Json Accounts::toKeep(const std::string& accid, const Json& record) const {
    auto made = made_.find(accid);
    if (made == made_.end()) return record;
    Json changed;
    for (const auto& [part, value] : record.members())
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

bool Accounts::save() {
    if (file_.empty()) return true;
    Json all = Json::object();
    for (auto& [accid, record] : records_)
        if (Json kept = toKeep(accid, record); kept.exists()) all.set(accid, std::move(kept));
    for (auto& [name, record] : shared_) all.put(kShared).set(name, record);
    std::string text = all.dump(1);
    if (text == saved_) return true;
    if (!writeWhole(file_, text)) {
        log_(file_ + " could not be written; the old file stays");
        return false;
    }
    saved_ = std::move(text);
    return true;
}
