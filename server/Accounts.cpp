#include "server/Accounts.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <sys/file.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <utility>

#include "engine/base/FileOwner.h"
#include "server/Residents.h"

namespace {
constexpr size_t kMaxIdLength = 64;
constexpr size_t kMaxGuests = 1000;
constexpr size_t kMaxLoaded = 1000;        // besides those of players who are online
constexpr size_t kRescueBatchSize = 1000;  // records per transaction when a file is rescued
constexpr const char* kOwner = "owner";    // field of an account with the hash of its token
constexpr const char* kShared = "";        // in place of an accid
constexpr size_t kOutdated = 1;            // a digest that differs from that of every record

constinit const Json kNothing;

bool isValidRecord(const Store::Name& name, const Json& record) {
    return name.first == kShared ? record.exists() : record.isObject();
}

// Returns whether the file has never held data. A first start with a full disk leaves an empty file. If there is data
// in a log beside it, the file has been in use.
bool neverUsed(const std::string& file) {
    const auto empty = [&](const char* part) {
        std::error_code missing;
        const auto size = std::filesystem::file_size(file + part, missing);
        return missing || size == 0;
    };
    return empty("") && empty("-wal") && empty(".journal");
}

void removeWithLog(const std::string& file) {
    std::error_code ignored;
    for (const char* part : {"", "-wal", "-shm"}) std::filesystem::remove(file + part, ignored);
}

// Throws if the database `newFile` still has a log after it was closed. Then the disk is full.
void requireNoLog(const std::string& newFile) {
    if (std::filesystem::exists(newFile + "-wal")) throw std::runtime_error(newFile + " cannot be written");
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

std::string sha256(std::string_view text) {
    static const std::unique_ptr<EVP_MD, decltype(&EVP_MD_free)> kind{EVP_MD_fetch(nullptr, "SHA256", nullptr),
                                                                      EVP_MD_free};
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned int size = 0;
    if (!EVP_Digest(text.data(), text.size(), digest, &size, kind.get(), nullptr))
        throw std::runtime_error("no digest can be made");
    std::string hex;
    for (unsigned int i = 0; i < size; ++i) {
        hex += "0123456789abcdef"[digest[i] >> 4];
        hex += "0123456789abcdef"[digest[i] & 15];
    }
    return hex;
}

bool writeFileAtomically(const std::string& file, std::string_view bytes) {
    FileOwner::makeFolder(std::filesystem::path(file).parent_path().string());
    std::string temporary = file + ".new";
    int out = ::open(temporary.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (out < 0) return false;
    FileOwner::inheritFromFolder(temporary);
    bool written = writeAll(out, bytes) && ::fsync(out) == 0;
    written = ::close(out) == 0 && written;
    if (written && ::rename(temporary.c_str(), file.c_str()) == 0) return true;
    ::unlink(temporary.c_str());
    return false;
}

bool readFile(const std::string& file, std::string& bytes) {
    std::ifstream in(file, std::ios::binary);
    if (!in || !std::filesystem::is_regular_file(file)) return false;
    bytes.assign(std::istreambuf_iterator<char>(in), {});
    return !in.bad();
}

Accounts::~Accounts() {
    if (lock_ >= 0) ::close(lock_);
}

void Accounts::lock() {
    FileOwner::makeFolder(std::filesystem::path(file_).parent_path().string());
    const std::string lock = file_ + ".lock";
    const auto openLock = [&lock] { return ::open(lock.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600); };
    lock_ = openLock();
    // The file may belong to another user. It is empty, so it can be replaced.
    if (lock_ < 0 && errno == EACCES && ::unlink(lock.c_str()) == 0) lock_ = openLock();
    if (lock_ >= 0) FileOwner::inheritFromFolder(lock);
    if (lock_ >= 0 && ::flock(lock_, LOCK_EX | LOCK_NB) != 0)
        throw AccountsInUse(file_ + " is in use by another server");
}

void Accounts::load() {
    if (file_.empty()) return;
    for (const char* part : {"", "-wal", "-shm", ".journal"}) FileOwner::requireAccess(file_ + part);
    lock();
    if (std::filesystem::exists(file_) && !Store::isStore(file_) && !neverUsed(file_)) migrateOldFile();
    try {
        store_ = std::make_unique<Store>(file_);
        read();
    } catch (const Store::Damage& damage) {
        options_.log(damage.what());
        if (store_) store_->skipCheckpointOnClose();
        store_.reset();
        players_.clear();
        shared_.clear();
        lists_.clear();
        rescue();
        store_ = std::make_unique<Store>(file_);
        read();
    }
}

// Moves the damaged file aside and puts `newFile` in its place, or nothing if `newFile` is "". The damaged file is
// kept, because somebody may be able to read more of it.
void Accounts::replaceDamagedFile(const std::string& newFile) {
    if (newFile.empty() && !options_.resetIfUnreadable)
        throw std::runtime_error(file_ + " has no readable accounts. To restore a backup, delete " + file_ +
                                 "-wal and replace the file. To start without accounts, delete both files.");
    std::string aside = file_ + ".broken";
    for (int i = 2; std::filesystem::exists(aside); ++i) aside = file_ + ".broken" + std::to_string(i);
    std::error_code failed;
    std::filesystem::create_hard_link(file_, aside, failed);
    if (failed) std::filesystem::rename(file_, aside);
    std::filesystem::rename(file_ + "-wal", aside + "-wal", failed);
    if (newFile.empty()) std::filesystem::remove(file_);
    else std::filesystem::rename(newFile, file_);
    options_.log("the damaged " + file_ + " is kept as " + aside);
}

// Copies all records that can still be read into a new file. The log may belong to a later file, if the user has put an
// old copy back beside it. If the two are read together, half a record of each can then look like a whole one. So the
// records are read from both together, then from the file alone, and then from the log alone. Records that are read
// later replace earlier ones. All old files stay until the new one is complete, because the disk may be full.
void Accounts::rescue() {
    const std::string newFile = file_ + ".new", copy = file_ + ".both";
    removeWithLog(newFile);
    removeWithLog(copy);
    std::set<Store::Name> rescued;
    Store::Lost lost;
    {
        Store store(newFile);
        std::vector<Store::Entry> batch;
        const auto writeBatch = [&] {
            if (!store.write(std::exchange(batch, {}))) throw std::runtime_error(newFile + " cannot be written");
        };
        const auto readAll = [&](const std::string& file) {
            const Store::Lost missing = Store::rescue(file, [&](const Store::Name& name, std::string text) {
                if (!isValidRecord(name, Json::parse(text))) return false;
                rescued.insert(name);
                batch.push_back({name, std::move(text)});
                if (batch.size() == kRescueBatchSize) writeBatch();
                return true;
            });
            writeBatch();
            return missing;
        };
        const auto readLog = [&](bool alone) {
            for (const char* part : {"", "-wal"}) std::filesystem::copy_file(file_ + part, copy + part);
            if (alone) {  // a file of zeros, so that only the log counts
                std::filesystem::resize_file(copy, 0);
                std::filesystem::resize_file(copy, std::filesystem::file_size(file_));
            }
            Store::checkpointFile(copy);
            const Store::Lost missing = readAll(copy);
            removeWithLog(copy);
            return missing;
        };
        if (std::filesystem::exists(file_ + "-wal")) {
            lost = readLog(false);
            readAll(file_);
            readLog(true);
        } else {
            lost = readAll(file_);
        }
    }
    std::erase_if(lost.names, [&](const Store::Name& name) { return rescued.contains(name); });
    if (rescued.empty()) removeWithLog(newFile);
    else requireNoLog(newFile);
    replaceDamagedFile(rescued.empty() ? "" : newFile);
    std::string report =
        std::to_string(rescued.size()) + " records are rescued, " + std::to_string(lost.names.size()) + " are lost";
    for (const auto& [accid, name] : lost.names)
        report += (&accid == &lost.names[0].first ? ": " : ", ") + accid + name;
    options_.log(report + (lost.hasUnnamed ? "; there may be more, whose names cannot be read" : ""));
}

// Converts the file of an earlier server: a JSON text with all records, and a journal with a line for each change.
void Accounts::migrateOldFile() {
    std::map<Store::Name, std::string> records;
    const auto readRecords = [&records](const Json& saved) {
        for (const auto& [accid, record] : saved.members()) {
            if (accid == kShared)
                for (const auto& [name, value] : record.members())
                    records[{kShared, name}] = value.isNull() ? "" : value.dump();
            else records[{accid, ""}] = record.isObject() ? record.dump() : "";
        }
    };
    std::string text;
    readFile(file_, text);
    const Json saved = Json::parse(text);
    if (!saved.isObject()) return rescue();
    readRecords(saved);
    const std::string journal = file_ + ".journal", newFile = file_ + ".new";
    std::ifstream lines(journal, std::ios::binary);
    for (std::string line; std::getline(lines, line);)
        readRecords(Json::parse(line));  // a crash may have cut off the last line, which was never confirmed
    std::vector<Store::Entry> entries;
    for (auto& [name, record] : records) entries.push_back({name, std::move(record)});
    removeWithLog(newFile);
    if (!Store(newFile).write(entries)) throw std::runtime_error(newFile + " cannot be written");
    requireNoLog(newFile);
    std::error_code ignored;
    std::filesystem::create_hard_link(file_, file_ + ".before", ignored);
    std::filesystem::rename(newFile, file_);
    std::filesystem::remove(journal, ignored);
}

void Accounts::read() {
    store_->each([this](const Store::Name& recordName, const std::string& text) {
        const auto& [accid, name] = recordName;
        Json record = Json::parse(text);
        if (!isValidRecord(recordName, record))
            throw Store::Damage(file_ + " is damaged: the record of " + accid + name);
        const size_t digest = std::hash<std::string>()(text);
        if (accid == kShared) {
            shared_[name] = {std::move(record), digest};
        } else {
            Player& player = players_[accid];
            player.permanent = true;
            player.savedDigest = digest;
            // Only a resident's differences are saved, without `accid`.
            updateLists(accid, record.set("accid", accid));
        }
    });
}

Json Accounts::newAccount(const std::string& accid) const {
    Json record = Json::object();
    record.set("accid", accid);
    options_.fill(record);
    return record;
}

void Accounts::touch(const std::string& accid) {
    touched_.insert({accid, ""});
    if (Resident::byId(accid)) ++residentWriteCount_;
}

Json& Accounts::get(const std::string& accid) {
    if (savepoint_ && !has(accid) && !Resident::byId(accid)) savepoint_->newAccounts_.insert(accid);
    Json& record = getWithoutTouch(accid);
    touch(accid);  // only now, because `commit` would delete a touched account that could not be loaded
    if (savepoint_) savepoint_->watch(accid);
    return record;
}

const Json& Accounts::readAccount(const std::string& accid) {
    const auto found = players_.find(accid);
    if (found != players_.end() && found->second.record.exists()) return found->second.record;
    return found != players_.end() || Resident::byId(accid) ? getWithoutTouch(accid) : kNothing;
}

// Loads the account if it is not in memory. Adds the parts that a new account has and this one lacks, because features
// may have been built since it was saved.
Json& Accounts::getWithoutTouch(const std::string& accid) {
    const auto found = players_.find(accid);
    if (found != players_.end() && found->second.record.exists()) return found->second.record;
    const bool isSaved = found != players_.end() && found->second.savedDigest;
    Json fresh = newAccount(accid);
    Json record = isSaved ? Json::parse(store_->read({accid, ""})) : fresh;
    if (!record.isObject()) throw Store::Failure("the record of " + accid + " cannot be read");
    for (const auto& [part, value] : fresh.members())
        if (!record.has(part)) record.set(part, value);
    if (isSaved) {
        options_.migrate(record);
        loaded_.push_back(accid);
    }
    const bool isNew = found == players_.end();
    Player& player = players_[accid];
    // A deleted account with this id is still in the file. `commit` must replace or delete its record.
    if (isNew && touched_.contains({accid, ""})) player.savedDigest = kOutdated;
    player.record = std::move(record);
    if (Resident::byId(accid)) player.original = std::move(fresh);
    return player.record;
}

Json& Accounts::shared(const std::string& name) {
    Json& record = shared_[name].record;
    if (savepoint_) savepoint_->watchShared(name, record);
    touched_.insert({kShared, name});
    return record;
}

const Json& Accounts::sharedRecord(const std::string& name) const {
    const auto found = shared_.find(name);
    return found == shared_.end() ? kNothing : found->second.record;
}

std::vector<std::string> Accounts::sharedNames(const std::string& prefix) const {
    std::vector<std::string> names;
    for (auto record = shared_.lower_bound(prefix); record != shared_.end() && record->first.starts_with(prefix);
         ++record)
        if (record->second.record.exists()) names.push_back(record->first);
    return names;
}

void Accounts::deleteAccount(const std::string& accid) {
    const auto found = players_.find(accid);
    if (found == players_.end()) return;
    updateLists(accid, Json());
    if (found->second.savedDigest) touched_.insert({accid, ""});
    else touched_.erase({accid, ""});  // `commit` would delete what isn't in the file
    players_.erase(found);
}

// --- Lists

// Removes repeated lists. An account can be on a list twice if a wrong clock has made two days the same.
Accounts::ListEntries Accounts::withoutDuplicates(ListEntries entries) {
    std::ranges::sort(entries, std::greater());
    const auto same = [](const auto& entry, const auto& next) { return entry.first == next.first; };
    entries.erase(std::unique(entries.begin(), entries.end(), same), entries.end());
    return entries;
}

void Accounts::updateLists(const std::string& accid, const Json& record) {
    ListEntries& entries = players_.at(accid).lists;
    ListEntries updated;
    const auto enter = [&](const std::string& list, int64_t value) {
        updated.emplace_back(&*lists_.try_emplace(list).first, value);
    };
    if (record.has(kOwner)) enter(kOwner + (" " + record[kOwner].text()), 0);
    if (record.exists()) options_.enterLists(record, enter);
    if (updated == entries) return;
    const ListEntries before = withoutDuplicates(entries), now = withoutDuplicates(updated);
    entries = std::move(updated);
    ListEntries added, removed;
    std::ranges::set_difference(now, before, std::back_inserter(added), std::greater());
    std::ranges::set_difference(before, now, std::back_inserter(removed), std::greater());
    for (const auto& [entry, value] : added) entry->second.enter({accid, value});
    for (const auto& [entry, value] : removed) {
        entry->second.leave({accid, value});
        if (entry->second.size() == 0) lists_.erase(std::string(entry->first));
    }
}

const Ranking& Accounts::rankedList(const std::string& name) {
    static const Ranking kNobody;
    for (const auto& [accid, shared] : touched_)  // includes changes that are not committed yet
        if (const auto found = players_.find(accid); found != players_.end()) updateLists(accid, found->second.record);
    const auto found = lists_.find(name);
    return found == lists_.end() ? kNobody : found->second;
}

int64_t Accounts::valueOnList(const std::string& name, const std::string& accid) {
    const Ranking& list = rankedList(name);
    const auto found = players_.find(accid);
    int64_t highest = 0;
    if (found == players_.end()) return highest;
    for (const auto& [entry, value] : found->second.lists)
        if (&entry->second == &list) highest = std::max(highest, value);
    return highest;
}

// --- Logins

bool Accounts::isPermanent(const std::string& accid) const {
    const auto found = players_.find(accid);
    return found != players_.end() && found->second.permanent;
}

void Accounts::makePermanent(const std::string& accid) {
    Player& player = players_.at(accid);
    if (player.permanent) return;
    player.permanent = true;
    loaded_.push_back(accid);
}

bool Accounts::authenticate(const std::string& accid, const std::string& token) {
    if (accid.empty() || accid.size() > kMaxIdLength || token.empty() || Resident::byId(accid)) return false;
    if (!has(accid)) {
        guests_.push_back(accid);
        if (guests_.size() > kMaxGuests) {
            const std::string oldest = guests_.front();
            guests_.pop_front();
            if (options_.isOnline(oldest)) guests_.push_back(oldest);
            else if (!isPermanent(oldest)) deleteAccount(oldest);
        }
    }
    const std::string digest = sha256(token);
    if (const Json& owner = getWithoutTouch(accid)[kOwner]; owner.exists()) return owner == digest;
    get(accid).set(kOwner, digest);
    return true;
}

std::string Accounts::accidOfToken(const std::string& token) {
    const Ranking& owners = rankedList(kOwner + (" " + sha256(token)));
    return token.empty() || owners.size() == 0 ? "" : owners[0].accid;
}

// --- The file

// Returns the text to save: a player's whole account, or the parts in which a resident's differs from the initial one.
// Returns "" if nothing is to be saved.
std::string Accounts::recordToSave(const Store::Name& recordName) const {
    const auto textOf = [](const Json& record) { return record.exists() ? record.dump() : ""; };
    const auto& [accid, name] = recordName;
    if (accid == kShared) return textOf(sharedRecord(name));
    const auto found = players_.find(accid);
    if (found == players_.end()) return "";
    const Player& player = found->second;
    if (!player.original.exists()) return player.permanent ? textOf(player.record) : "";
    Json changed;
    for (const auto& [part, value] : player.record.members())
        if (!(value == player.original[part])) changed.set(part, value);
    return textOf(changed);
}

bool Accounts::commit() {
    std::vector<Store::Entry> changed;
    std::vector<std::pair<size_t*, size_t>> digests;
    for (const Store::Name& recordName : touched_) {
        const auto& [accid, name] = recordName;
        const auto player = players_.find(accid);
        if (player != players_.end()) updateLists(accid, player->second.record);
        if (!store_) continue;
        std::string text = recordToSave(recordName);
        const size_t digest = text.empty() ? 0 : std::hash<std::string>()(text);
        if (accid == kShared || player != players_.end()) {
            size_t& written = accid == kShared ? shared_[name].savedDigest : player->second.savedDigest;
            if (written == digest) continue;
            digests.emplace_back(&written, digest);
        }
        changed.push_back({recordName, std::move(text)});
    }
    if (!changed.empty()) {
        const bool good = store_->write(changed);
        if (!good && lastCommitOk_) options_.log(file_ + " cannot be written; all changes are refused");
        lastCommitOk_ = good;
        if (!good) return false;
    }
    for (const auto& [written, digest] : digests) *written = digest;
    for (const auto& [accid, name] : touched_)
        if (accid == kShared && !shared_[name].record.exists()) shared_.erase(name);
    touched_.clear();
    return true;
}

bool Accounts::checkpoint() {
    if (!store_) return true;
    for (size_t left = loaded_.size(); left > 0 && loaded_.size() > kMaxLoaded; --left) {
        const std::string accid = std::move(loaded_.front());
        loaded_.pop_front();
        const auto found = players_.find(accid);
        if (found == players_.end() || !found->second.savedDigest) continue;  // only in memory
        if (options_.isOnline(accid) || touched_.contains({accid, ""})) loaded_.push_back(accid);
        else found->second.record = {};
    }
    try {
        const bool done = store_->checkpoint();
        lastCheckpointOk_ = lastCheckpointOk_ || done;
        return done;
    } catch (const std::exception& e) {
        const bool isFirstFailure = lastCheckpointOk_;
        lastCheckpointOk_ = false;
        if (isFirstFailure)
            options_.log("the log of " + file_ + " cannot be moved into it and keeps growing: " + e.what());
        return false;
    }
}

bool Accounts::saveAll() {
    for (const auto& [accid, player] : players_)
        if (player.record.exists()) touched_.insert({accid, ""});
    for (const auto& [name, common] : shared_) touched_.insert({kShared, name});
    return commit();
}

// --- Savepoints

const Undo& Accounts::watch(const std::string& accid) { return savepoint_->watch(accid); }

void Accounts::whenUndone(std::function<void()> fn) {
    if (savepoint_) whenUndone_.push_back(std::move(fn));
}

Accounts::Savepoint::WatchedAccount::WatchedAccount(Accounts& accounts, const std::string& accid, Player& player)
    : undo(player.record, [&accounts, accid] { accounts.touch(accid); }), wasPermanent(player.permanent) {}

// The caller may have references to the records that the outer savepoint watches.
Accounts::Savepoint::Savepoint(Accounts& accounts)
    : owner_(accounts),
      outer_(accounts.savepoint_),
      residentWritesBefore_(accounts.residentWriteCount_),
      touchedBefore_(outer_ ? std::set<Store::Name>() : accounts.touched_) {
    owner_.savepoint_ = this;
    if (!outer_) return;
    for (const auto& [accid, account] : outer_->accounts_) watch(accid);
    for (const auto& [name, record] : outer_->sharedRecords_) watchShared(name, owner_.sharedRecord(name));
}

Accounts::Savepoint::~Savepoint() {
    // Values may have been cached while a resident's account was still being written.
    if (owner_.residentWriteCount_ != residentWritesBefore_) ++owner_.residentWriteCount_;
    owner_.savepoint_ = outer_;
    if (!outer_) {
        owner_.whenUndone_.clear();
        return;
    }
    outer_->accounts_.merge(accounts_);
    outer_->newAccounts_.merge(newAccounts_);
    outer_->sharedRecords_.merge(sharedRecords_);
}

const Undo& Accounts::Savepoint::watch(const std::string& accid) {
    return accounts_.try_emplace(accid, owner_, accid, owner_.players_.at(accid)).first->second.undo;
}

void Accounts::Savepoint::rollBack() {
    for (auto& [accid, account] : accounts_) {
        Player& player = owner_.players_.at(accid);
        account.undo.rollBack();
        player.permanent = account.wasPermanent;
        if (owner_.touched_.contains({accid, ""})) owner_.updateLists(accid, player.record);
    }
    for (const std::string& accid : std::exchange(newAccounts_, {})) {
        accounts_.erase(accid);
        owner_.deleteAccount(accid);
    }
    for (const auto& [name, original] : sharedRecords_)
        if (Json& record = owner_.shared_[name].record; !Undo::areIdentical(record, original)) record = original;
    // The outer savepoint's references are still in use, so their records stay touched.
    if (!outer_) owner_.touched_ = touchedBefore_;
    for (const auto& correct : owner_.whenUndone_) correct();
}
