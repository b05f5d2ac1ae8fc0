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

#include "engine/base/FileOwner.h"
#include "server/Residents.h"

namespace {
constexpr size_t kLongestId = 64;
constexpr size_t kMostGuests = 1000;
constexpr size_t kMostLoaded = 1000;     // records in memory beside those of who is online
constexpr size_t kWrittenAtOnce = 1000;  // records that are taken over
constexpr const char* kOwner = "owner";  // the record's field with the digest of its token
constexpr const char* kShared = "";      // no player is called so

constinit const Json kNothing;

bool isValidRecord(const Store::Name& name, const Json& record) {
    return name.first == kShared ? record.exists() : record.isObject();
}

std::vector<void (*)(Json&)>& migrations() {
    static std::vector<void (*)(Json&)> all;
    return all;
}

// A first start leaves an empty file on a full disk. One with something in a log beside it has been more than that.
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

// A new file is closed by now, and what it had no room for is still in its log.
void requireNoLog(const std::string& made) {
    if (std::filesystem::exists(made + "-wal")) throw std::runtime_error(made + " cannot be written");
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

Migration::Migration(void (*bringOver)(Json& record)) { migrations().push_back(bringOver); }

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
    std::string aside = file + ".new";
    int out = ::open(aside.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (out < 0) return false;
    FileOwner::inheritFromFolder(aside);
    bool good = writeAll(out, bytes) && ::fsync(out) == 0;
    good = ::close(out) == 0 && good;
    if (good && ::rename(aside.c_str(), file.c_str()) == 0) return true;
    ::unlink(aside.c_str());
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
    const auto open = [&lock] { return ::open(lock.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600); };
    lock_ = open();
    if (lock_ < 0 && errno == EACCES && ::unlink(lock.c_str()) == 0) lock_ = open();  // it was another's, and is empty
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
        players_.clear(), shared_.clear(), lists_.clear();
        rescue();
        store_ = std::make_unique<Store>(file_);
        read();
    }
}

// By `made`; by nothing when it is "". The file itself stays for somebody who can read more of it, also when there is one from
// before.
void Accounts::replaceDamagedFile(const std::string& made) {
    if (made.empty() && !options_.resetIfUnreadable)
        throw std::runtime_error("nothing of " + file_ +
                                 " can be read as accounts. Take its -wal away, and then put a copy of before in its "
                                 "place, or take it away, too, to begin anew");
    std::string aside = file_ + ".broken";
    for (int i = 2; std::filesystem::exists(aside); ++i) aside = file_ + ".broken" + std::to_string(i);
    std::error_code failed;
    std::filesystem::create_hard_link(file_, aside, failed);
    if (failed) std::filesystem::rename(file_, aside);
    std::filesystem::rename(file_ + "-wal", aside + "-wal", failed);
    if (made.empty()) std::filesystem::remove(file_);
    else std::filesystem::rename(made, file_);
    options_.log("the damaged " + file_ + " is kept as " + aside);
}

// Takes over each record that can still be read. The log may be a later file's, beside which a copy of before was put back:
// together, half a record of each may read like a whole one. So what the file has by itself is written over that, and then
// what the log has by itself. Both stay as they are until all is done: the disk may be full.
void Accounts::rescue() {
    const std::string made = file_ + ".new", both = file_ + ".both";
    removeWithLog(made), removeWithLog(both);
    std::set<Store::Name> taken;
    Store::Lost lost;
    {
        Store store(made);
        std::vector<Store::Entry> some;
        const auto write = [&] {
            if (!store.write(std::exchange(some, {}))) throw std::runtime_error(made + " cannot be written");
        };
        const auto readAll = [&](const std::string& file) {
            const Store::Lost missing = Store::rescue(file, [&](const Store::Name& name, std::string text) {
                if (!isValidRecord(name, Json::parse(text))) return false;
                taken.insert(name);
                some.push_back({name, std::move(text)});
                if (some.size() == kWrittenAtOnce) write();
                return true;
            });
            write();
            return missing;
        };
        const auto readLog = [&](bool alone) {
            for (const char* part : {"", "-wal"}) std::filesystem::copy_file(file_ + part, both + part);
            if (alone) {  // beside nothing but zeros
                std::filesystem::resize_file(both, 0);
                std::filesystem::resize_file(both, std::filesystem::file_size(file_));
            }
            Store::checkpointFile(both);
            const Store::Lost missing = readAll(both);
            removeWithLog(both);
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
    std::erase_if(lost.names, [&](const Store::Name& name) { return taken.contains(name); });
    if (taken.empty()) removeWithLog(made);
    else requireNoLog(made);
    replaceDamagedFile(taken.empty() ? "" : made);
    std::string told =
        std::to_string(taken.size()) + " records are taken over, " + std::to_string(lost.names.size()) + " are lost";
    for (const auto& [accid, name] : lost.names) told += (&accid == &lost.names[0].first ? ": " : ", ") + accid + name;
    options_.log(told + (lost.hasUnnamed ? "; perhaps others, too, whose names cannot be read either" : ""));
}

// Earlier servers wrote one text of all records, and beside it a journal with a line for each change.
void Accounts::migrateOldFile() {
    std::map<Store::Name, std::string> all;
    const auto take = [&all](const Json& saved) {
        for (const auto& [accid, record] : saved.members()) {
            if (accid == kShared)
                for (const auto& [name, value] : record.members())
                    all[{kShared, name}] = value.isNull() ? "" : value.dump();
            else all[{accid, ""}] = record.isObject() ? record.dump() : "";
        }
    };
    std::string text;
    readFile(file_, text);
    const Json saved = Json::parse(text);
    if (!saved.isObject()) return rescue();
    take(saved);
    const std::string journal = file_ + ".journal", made = file_ + ".new";
    std::ifstream lines(journal, std::ios::binary);
    for (std::string line; std::getline(lines, line);)
        take(Json::parse(line));  // the last one may have been cut off by a crash, before it was answered
    std::vector<Store::Entry> entries;
    for (auto& [name, record] : all) entries.push_back({name, std::move(record)});
    removeWithLog(made);
    if (!Store(made).write(entries)) throw std::runtime_error(made + " cannot be written");
    requireNoLog(made);
    std::error_code ignored;
    std::filesystem::create_hard_link(file_, file_ + ".before", ignored);
    std::filesystem::rename(made, file_);
    std::filesystem::remove(journal, ignored);
}

void Accounts::read() {
    store_->each([this](const Store::Name& place, const std::string& text) {
        const auto& [accid, name] = place;
        Json record = Json::parse(text);
        if (!isValidRecord(place, record)) throw Store::Damage(file_ + " is damaged: the record of " + accid + name);
        const size_t written = std::hash<std::string>()(text);
        if (accid == kShared) {
            shared_[name] = {std::move(record), written};
        } else {
            Player& player = players_[accid];
            player.permanent = true;
            player.savedDigest = written;
            updateLists(accid, record.set("accid", accid));  // what has changed of a resident lacks it
        }
    });
}

Json Accounts::newAccount(const std::string& accid) const {
    Json record = Json::object();
    record.set("accid", accid);
    options_.fill(record);
    return record;
}

Json& Accounts::get(const std::string& accid) {
    touch(accid);
    return getWithoutTouch(accid);
}

const Json& Accounts::readAccount(const std::string& accid) {
    const auto found = players_.find(accid);
    if (found != players_.end() && found->second.record.exists()) return found->second.record;
    return found != players_.end() || Resident::byId(accid) ? getWithoutTouch(accid) : kNothing;
}

// What a saved record lacks of a fresh one is filled in, so that it can play what was built since.
Json& Accounts::getWithoutTouch(const std::string& accid) {
    Player& player = players_[accid];
    if (player.record.exists()) return player.record;
    Json made = newAccount(accid);
    Json record = player.savedDigest ? Json::parse(store_->read({accid, ""})) : made;
    if (!record.isObject()) throw std::runtime_error("the record of " + accid + " cannot be read");
    player.record = std::move(record);
    for (const auto& [part, value] : made.members())
        if (!player.record.has(part)) player.record.set(part, value);
    if (Resident::byId(accid)) player.original = std::move(made);
    if (player.savedDigest) {
        for (auto bringOver : migrations()) bringOver(player.record);
        loaded_.push_back(accid);
    }
    return player.record;
}

Json& Accounts::shared(const std::string& name) {
    touched_.insert({kShared, name});
    return shared_[name].record;
}

const Json& Accounts::sharedRecord(const std::string& name) const {
    const auto found = shared_.find(name);
    return found == shared_.end() ? kNothing : found->second.record;
}

std::vector<std::string> Accounts::sharedNames(const std::string& start) const {
    std::vector<std::string> names;
    for (auto one = shared_.lower_bound(start); one != shared_.end() && one->first.starts_with(start); ++one)
        if (one->second.record.exists()) names.push_back(one->first);
    return names;
}

void Accounts::deleteAccount(const std::string& accid) {
    const auto found = players_.find(accid);
    if (found == players_.end()) return;
    updateLists(accid, Json());
    touched_.insert({accid, ""});
    players_.erase(found);
}

// --- Lists

// Each list once: two days that a wrong clock has made one have both put the player there.
Accounts::ListEntries Accounts::withoutDuplicates(ListEntries all) {
    std::ranges::sort(all, std::greater());
    const auto same = [](const auto& one, const auto& next) { return one.first == next.first; };
    all.erase(std::unique(all.begin(), all.end(), same), all.end());
    return all;
}

void Accounts::updateLists(const std::string& accid, const Json& record) {
    ListEntries& kept = players_.at(accid).lists;
    ListEntries made;
    const auto enter = [&](const std::string& list, int64_t value) {
        made.emplace_back(&*lists_.try_emplace(list).first, value);
    };
    if (record.has(kOwner)) enter(kOwner + (" " + record[kOwner].text()), 0);
    if (record.exists()) options_.enterLists(record, enter);
    if (made == kept) return;
    const ListEntries before = withoutDuplicates(std::exchange(kept, made)), now = withoutDuplicates(std::move(made));
    ListEntries come, gone;
    std::ranges::set_difference(now, before, std::back_inserter(come), std::greater());
    std::ranges::set_difference(before, now, std::back_inserter(gone), std::greater());
    for (const auto& [entry, value] : come) entry->second.enter({accid, value});
    for (const auto& [entry, value] : gone) {
        entry->second.leave({accid, value});
        if (entry->second.size() == 0) lists_.erase(std::string(entry->first));
    }
}

const Ranking& Accounts::rankedList(const std::string& name) {
    static const Ranking kNobody;
    for (const auto& [accid, shared] : touched_)  // what is under way counts already
        if (const auto found = players_.find(accid); found != players_.end()) updateLists(accid, found->second.record);
    const auto found = lists_.find(name);
    return found == lists_.end() ? kNobody : found->second;
}

int64_t Accounts::valueOnList(const std::string& name, const std::string& accid) {
    const Ranking& all = rankedList(name);
    const auto found = players_.find(accid);
    int64_t most = 0;
    if (found == players_.end()) return most;
    for (const auto& [entry, value] : found->second.lists)
        if (&entry->second == &all) most = std::max(most, value);
    return most;
}

// --- Who is who

bool Accounts::isPermanent(const std::string& accid) const {
    const auto found = players_.find(accid);
    return found != players_.end() && found->second.permanent;
}

void Accounts::makePermanent(const std::string& accid) {
    Player& player = players_.at(accid);
    if (!std::exchange(player.permanent, true)) loaded_.push_back(accid);
}

bool Accounts::authenticate(const std::string& accid, const std::string& token) {
    if (accid.empty() || accid.size() > kLongestId || token.empty() || Resident::byId(accid)) return false;
    if (!has(accid)) {
        guests_.push_back(accid);
        if (guests_.size() > kMostGuests) {
            const std::string first = guests_.front();
            guests_.pop_front();
            if (options_.isOnline(first)) guests_.push_back(first);
            else if (!isPermanent(first)) deleteAccount(first);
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

// Returns the text to store: a player's whole record, or what has changed of a resident's. Empty if nothing is to be kept.
std::string Accounts::recordToSave(const Store::Name& place) const {
    const auto textOf = [](const Json& record) { return record.exists() ? record.dump() : ""; };
    const auto& [accid, name] = place;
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
    if (rollBackPending_) return rollBack(), false;
    std::vector<Store::Entry> changed;
    std::vector<std::pair<size_t*, size_t>> digests;
    for (const Store::Name& place : touched_) {
        const auto& [accid, name] = place;
        const auto player = players_.find(accid);
        if (player != players_.end()) updateLists(accid, player->second.record);
        if (!store_) continue;
        std::string text = recordToSave(place);
        const size_t digest = text.empty() ? 0 : std::hash<std::string>()(text);
        if (accid == kShared || player != players_.end()) {
            size_t& written = accid == kShared ? shared_[name].savedDigest : player->second.savedDigest;
            if (written == digest) continue;
            digests.emplace_back(&written, digest);
        }
        changed.push_back({place, std::move(text)});
    }
    if (!changed.empty()) {
        const bool good = store_->write(changed);
        if (!good && lastCommitOk_) options_.log(file_ + " cannot be written; what would change it is refused");
        lastCommitOk_ = good;
        if (!good) return false;
    }
    for (const auto& [written, digest] : digests) *written = digest;
    for (const auto& [accid, name] : touched_)
        if (accid == kShared && !shared_[name].record.exists()) shared_.erase(name);
    touched_.clear();
    return true;
}

void Accounts::rollBack() {
    if (!store_) return;
    try {
        for (; !touched_.empty(); touched_.erase(touched_.begin())) {
            const auto [accid, name] = *touched_.begin();
            const std::string text = store_->read({accid, name});
            if (accid == kShared) {
                shared_[name].record = Json::parse(text);
            } else if (Player& player = players_[accid]; text.empty() && !Resident::byId(accid)) {
                player.permanent = false;
            } else {
                player.permanent = true;
                player.savedDigest = text.empty() ? 0 : std::hash<std::string>()(text);
                player.record = {};
                updateLists(accid, getWithoutTouch(accid));
            }
        }
        rollBackPending_ = false;
    } catch (const std::exception& e) {
        if (!std::exchange(rollBackPending_, true))
            options_.log(std::string(e.what()) + "; until it can, nothing is answered");
    }
}

bool Accounts::ensureConsistent() {
    if (rollBackPending_) rollBack();
    return !rollBackPending_;
}

bool Accounts::checkpoint() {
    if (!store_) return true;
    for (size_t left = loaded_.size(); left > 0 && loaded_.size() > kMostLoaded; --left) {
        const std::string accid = std::move(loaded_.front());
        loaded_.pop_front();
        const auto found = players_.find(accid);
        if (found == players_.end()) continue;
        if (options_.isOnline(accid) || touched_.contains({accid, ""})) loaded_.push_back(accid);
        else found->second.record = {};
    }
    try {
        const bool done = store_->checkpoint();
        lastCheckpointOk_ = lastCheckpointOk_ || done;
        return done;
    } catch (const std::exception& e) {
        if (std::exchange(lastCheckpointOk_, false))
            options_.log("what is written cannot be moved into " + file_ + " and piles up beside it: " + e.what());
        return false;
    }
}

bool Accounts::saveAll() {
    for (const auto& [accid, player] : players_)
        if (player.record.exists()) touched_.insert({accid, ""});
    for (const auto& [name, common] : shared_) touched_.insert({kShared, name});
    return commit();
}
