#include "server/Store.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstring>
#include <fstream>
#include <map>
#include <set>
#include <stdexcept>
#include <utility>

#include "engine/base/FileOwner.h"

namespace {
constexpr int kBusyMillis = 2000, kCheckpointBusyMillis = 100;  // milliseconds; while the mover waits, nobody can write
constexpr int kLongestLog = 1000;                               // pages of 4 KB; then it begins anew
constexpr int kMaxBlockedPages = 4 * kLongestLog;  // it could not: a slow disk, or another program that reads

std::unique_ptr<sqlite3, int (*)(sqlite3*)> openDatabase(const std::string& file) {
    sqlite3* data = nullptr;
    const int result = sqlite3_open_v2(file.c_str(), &data, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> owned(data, sqlite3_close);
    if (result != SQLITE_OK) throw std::runtime_error(file + " cannot be opened: " + sqlite3_errstr(result));
    sqlite3_busy_timeout(data, kBusyMillis);
    return owned;
}

// For nobody else to read. What is there is not touched. The log beside it always belongs to the same owner.
const std::string& createPrivateFile(const std::string& file) {
    const int own = ::open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (own < 0) return file;
    ::close(own);
    FileOwner::inheritFromFolder(file);
    return file;
}

void bind(sqlite3_stmt* to, int at, const std::string& text) {
    sqlite3_bind_text(to, at, text.data(), int(text.size()), SQLITE_STATIC);
}
std::string textIn(sqlite3_stmt* row, int at) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(row, at));
    return text ? std::string(text, size_t(sqlite3_column_bytes(row, at))) : "";
}
}  // namespace

bool Store::isStore(const std::string& file) {
    char head[16] = {};
    std::ifstream(file, std::ios::binary).read(head, sizeof head);
    return std::memcmp(head, "SQLite format 3", sizeof head) == 0;
}

namespace {
// Reads the file as it lies there, page by page, and not by the trees that lead to them: a damaged one takes nothing with it
// that stands elsewhere. Its format never changes (sqlite.org/fileformat.html).
class Rescue {
public:
    using Name = Store::Name;
    using Take = std::function<bool(const Name&, std::string)>;

    Rescue(const std::string& file, Take take) : in_(file, std::ios::binary), take_(std::move(take)) {}

    // A page of records has their names, too; others have all names, to be found by.
    Store::Lost rescueAll() {
        std::set<Name> names;
        std::string page;
        for (uint32_t number = 2; !(page = pageAt(number)).empty(); ++number) {
            const int kind = int(numberIn(page, 0, 1));
            if (kind != kTableLeaf && kind != kIndexLeaf && kind != kIndexInterior) continue;
            const size_t count = numberIn(page, 3, 2), first = kind == kIndexInterior ? 12 : 8;
            for (size_t i = 0; i < count && first + 2 * i < page.size(); ++i) {
                std::string_view cell = page;
                cell.remove_prefix(
                    std::min(numberIn(page, first + 2 * i, 2) + (kind == kIndexInterior ? 4 : 0), kPage));
                int64_t row = 0;
                std::vector<std::string> texts = textsOf(cell, kind == kTableLeaf ? &row : nullptr);
                if (texts.size() != 3) continue;
                Name name{std::move(texts[0]), std::move(texts[1])};
                if (kind != kTableLeaf) names.insert(std::move(name));
                else if (const auto known = taken_.find(name); known != taken_.end() && known->second > row) continue;
                else if (take_(name, std::move(texts[2]))) taken_[std::move(name)] = row;
            }
        }
        Store::Lost lost;
        for (const Name& name : names)
            if (!taken_.contains(name)) lost.names.push_back(name);
        lost.hasUnnamed = names.size() < taken_.size() + lost.names.size();  // some names are lost, too
        return lost;
    }

private:
    enum { kIndexInterior = 2, kIndexLeaf = 10, kTableLeaf = 13 };
    static constexpr size_t kPage = 4096, kLargest = 1 << 30;

    std::string pageAt(uint32_t number) {
        std::string page(kPage, '\0');
        in_.clear();
        in_.seekg(std::streamoff(number - 1) * std::streamoff(kPage));
        in_.read(page.data(), kPage);
        return number > 0 && in_.gcount() > 0 ? page : "";
    }

    static size_t numberIn(std::string_view bytes, size_t at, size_t size) {
        size_t number = 0;
        for (size_t i = at; i < at + size && i < bytes.size(); ++i) number = number << 8 | uint8_t(bytes[i]);
        return number;
    }
    // Seven bits a byte, and a ninth one has eight.
    static size_t takeVarint(std::string_view& bytes) {
        size_t number = 0;
        for (int i = 1; !bytes.empty(); ++i) {
            const uint8_t byte = uint8_t(bytes.front());
            bytes.remove_prefix(1);
            if (i == 9) return number << 8 | byte;
            number = number << 7 | (byte & 0x7f);
            if (byte < 0x80) break;
        }
        return number;
    }

    // The fields of a record that begins here; "" for what is no text. None: it is damaged.
    std::vector<std::string> textsOf(std::string_view cell, int64_t* row) {
        constexpr size_t kLeast = (kPage - 12) * 32 / 255 - 23, kMostOfNames = (kPage - 12) * 64 / 255 - 23;
        const size_t size = takeVarint(cell), most = row ? kPage - 35 : kMostOfNames;
        if (row) *row = int64_t(takeVarint(cell));
        size_t here = size;
        if (size > most)
            here = kLeast + (size - kLeast) % (kPage - 4);  // the rest is on other pages, one after the other
        if (here > most && size > most) here = kLeast;
        if (size > kLargest || cell.size() < here) return {};
        std::string all(cell.substr(0, here));
        for (size_t next = numberIn(cell, here, 4); all.size() < size;) {
            const std::string page = pageAt(uint32_t(next));
            if (page.empty()) return {};
            all.append(page, 4, size - all.size());
            next = numberIn(page, 0, 4);
        }
        std::string_view kinds = all;
        size_t at = takeVarint(kinds);
        const size_t before = all.size() - kinds.size();
        if (at < before || at > all.size()) return {};
        kinds = kinds.substr(0, at - before);
        std::vector<std::string> texts;
        while (!kinds.empty()) {
            constexpr size_t kSizes[] = {0, 1, 2, 3, 4, 6, 8, 8, 0, 0, 0, 0};
            const size_t kind = takeVarint(kinds), length = kind < 12 ? kSizes[kind] : (kind - 12) / 2;
            if (length > all.size() - at) return {};
            texts.push_back(kind > 12 && kind % 2 ? all.substr(at, length) : "");
            at += length;
        }
        return at == all.size() ? texts : std::vector<std::string>();
    }

    std::ifstream in_;
    Take take_;
    std::map<Name, int64_t> taken_;  // with the number of its row: of two, the later one holds
};
}  // namespace

Store::Lost Store::rescue(const std::string& file, std::function<bool(const Name&, std::string)> take) {
    return Rescue(file, std::move(take)).rescueAll();
}

Store::Store(std::string file)
    : file_(std::move(file)),
      data_(openDatabase(createPrivateFile(file_))),
      checkpointer_(openDatabase(file_)),
      read_(nullptr, sqlite3_finalize),
      put_(nullptr, sqlite3_finalize),
      erase_(nullptr, sqlite3_finalize) {
    const bool good = run("pragma journal_mode = wal") && run("pragma synchronous = normal") &&
                      run("pragma secure_delete = on") &&  // `Rescue` must not find what was written over
                      run("create table if not exists records (accid text, name text, record text, "
                          "primary key (accid, name))");
    const std::string why = file_ + " cannot be used: " + sqlite3_errmsg(data_.get());
    if (const int code = sqlite3_errcode(data_.get()); !good && (code == SQLITE_NOTADB || code == SQLITE_CORRUPT)) {
        skipCheckpointOnClose();
        throw Damage(why);
    }
    if (!good) throw std::runtime_error(why);
    read_ = prepare("select record from records where accid = ? and name = ?");
    put_ = prepare(
        "insert into records values (?, ?, ?) on conflict (accid, name) do update set record = excluded.record");
    erase_ = prepare("delete from records where accid = ? and name = ?");
    const auto grown = [](void* log, sqlite3*, const char*, int pages) {
        return *static_cast<int*>(log) = pages, SQLITE_OK;
    };
    sqlite3_wal_hook(data_.get(), grown, &logPages_);  // in place of moving all at once, while everybody waits
    sqlite3_busy_timeout(checkpointer_.get(), kCheckpointBusyMillis);
    // It learns of the log by reading, and moves nothing before.
    sqlite3_exec(checkpointer_.get(), "select 1 from records limit 1", nullptr, nullptr, nullptr);
}

Store::~Store() {
    if (runningCheckpoint_.valid()) runningCheckpoint_.wait();
}

void Store::skipCheckpointOnClose() { sqlite3_db_config(data_.get(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr); }

void Store::checkpointFile(const std::string& file) {
    const Connection last = openDatabase(file);  // whose end does it, also when nothing can be read
    sqlite3_exec(last.get(), "select 1 from records limit 1", nullptr, nullptr, nullptr);
}

Store::Statement Store::prepare(const char* sql) {
    sqlite3_stmt* made = nullptr;
    if (sqlite3_prepare_v2(data_.get(), sql, -1, &made, nullptr) != SQLITE_OK)
        throw std::runtime_error(file_ + " cannot be read: " + sqlite3_errmsg(data_.get()));
    return {made, sqlite3_finalize};
}

bool Store::run(const char* sql) { return sqlite3_exec(data_.get(), sql, nullptr, nullptr, nullptr) == SQLITE_OK; }

void Store::each(const std::function<void(const Name&, std::string)>& take) {
    const Statement all = prepare("select accid, name, record from records");
    int64_t count = 0;
    int result;
    for (; (result = sqlite3_step(all.get())) == SQLITE_ROW; ++count)
        take({textIn(all.get(), 0), textIn(all.get(), 1)}, textIn(all.get(), 2));
    if (result != SQLITE_DONE) throw Damage(file_ + " is damaged: " + sqlite3_errstr(result));
    // The names have a tree of their own, which nobody has looked at so far.
    const Statement names = prepare("select count(*) from records indexed by sqlite_autoindex_records_1");
    result = sqlite3_step(names.get());
    if (result != SQLITE_ROW || sqlite3_column_int64(names.get(), 0) != count)
        throw Damage(file_ + " is damaged: the names of its records are not those that it has");
}

std::string Store::read(const Name& name) {
    bind(read_.get(), 1, name.first);
    bind(read_.get(), 2, name.second);
    const int result = sqlite3_step(read_.get());
    const std::string text = result == SQLITE_ROW ? textIn(read_.get(), 0) : "";
    sqlite3_reset(read_.get());
    if (result != SQLITE_DONE && text.empty())
        throw std::runtime_error(file_ + " cannot be read: " + sqlite3_errstr(result));
    return text;
}

bool Store::write(const std::vector<Entry>& entries) {
    checkpointed_ = false;
    bool good = run("begin immediate");
    for (const auto& [name, text] : entries) {
        if (!good) break;
        sqlite3_stmt* with = text.empty() ? erase_.get() : put_.get();
        bind(with, 1, name.first);
        bind(with, 2, name.second);
        if (!text.empty()) bind(with, 3, text);
        good = sqlite3_step(with) == SQLITE_DONE;
        sqlite3_reset(with);
    }
    good = good && run("commit");
    if (!good) run("rollback");
    if (logPages_ > lastCheckpoint_.blockedPages + kLongestLog) {
        if (logPages_ > kMaxBlockedPages && lastCheckpoint_.blockedPages == 0 && runningCheckpoint_.valid())
            runningCheckpoint_.wait();  // the disk is slower than we are
        advanceCheckpoint();
    }
    return good;
}

bool Store::checkpoint() {
    advanceCheckpoint();
    if (!lastCheckpoint_.failure.empty()) throw std::runtime_error(std::exchange(lastCheckpoint_.failure, ""));
    return checkpointed_ && !runningCheckpoint_.valid();
}

void Store::advanceCheckpoint() {
    using namespace std::chrono_literals;
    if (runningCheckpoint_.valid()) {
        if (runningCheckpoint_.wait_for(0s) != std::future_status::ready) return;
        lastCheckpoint_ = runningCheckpoint_.get();
        checkpointed_ = checkpointed_ && lastCheckpoint_.complete;
    }
    if (!std::exchange(checkpointed_, true))
        runningCheckpoint_ = std::async(std::launch::async, [this] { return runCheckpoint(); });
}

// Under unbroken load something is always written meanwhile, so a log that has become long is ended: writing waits until
// the little that is left has been moved. That isn't tried again and again while another program reads.
Store::CheckpointResult Store::runCheckpoint() const {
    int pages = 0, moved = 0;
    const auto move = [&](int how) {
        return sqlite3_wal_checkpoint_v2(checkpointer_.get(), nullptr, how, &pages, &moved);
    };
    int result = move(SQLITE_CHECKPOINT_PASSIVE);
    const int log = pages;
    const bool all = moved == pages, tooLong = log > lastCheckpoint_.blockedPages + kLongestLog;
    if (result == SQLITE_OK && all && tooLong) result = move(SQLITE_CHECKPOINT_TRUNCATE);
    if (result != SQLITE_OK && result != SQLITE_BUSY)
        return {.complete = false, .failure = sqlite3_errmsg(checkpointer_.get())};
    const int heldUp = !tooLong ? std::min(log, lastCheckpoint_.blockedPages) : all && result == SQLITE_OK ? 0 : log;
    return {.complete = all,
            .blockedPages = heldUp,
            .failure = heldUp > kMaxBlockedPages ? "another program has been reading it for too long" : ""};
}
