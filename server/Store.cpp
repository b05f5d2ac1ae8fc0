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
constexpr int kBusyMillis = 2000, kCheckpointBusyMillis = 100;  // while a checkpoint waits, nobody can write
constexpr int kLongestLog = 1000;                               // pages of 4 KB; a longer log is emptied
// If the log becomes longer than this, writes wait for the running checkpoint. If another program keeps reading the
// log, the checkpoint fails instead.
constexpr int kMaxBlockedPages = 4 * kLongestLog;

std::unique_ptr<sqlite3, int (*)(sqlite3*)> openDatabase(const std::string& file) {
    sqlite3* database = nullptr;
    const int result = sqlite3_open_v2(file.c_str(), &database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> owned(database, sqlite3_close);
    if (result != SQLITE_OK) throw std::runtime_error(file + " cannot be opened: " + sqlite3_errstr(result));
    sqlite3_busy_timeout(database, kBusyMillis);
    return owned;
}

// Creates the file so that only its owner can read it. Leaves an existing file as it is. The log gets the same owner.
const std::string& createPrivateFile(const std::string& file) {
    const int created = ::open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    if (created < 0) return file;
    ::close(created);
    FileOwner::inheritFromFolder(file);
    return file;
}

void bind(sqlite3_stmt* statement, int index, const std::string& text) {
    sqlite3_bind_text(statement, index, text.data(), int(text.size()), SQLITE_STATIC);
}
std::string textIn(sqlite3_stmt* row, int column) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(row, column));
    return text ? std::string(text, size_t(sqlite3_column_bytes(row, column))) : "";
}
}  // namespace

bool Store::isStore(const std::string& file) {
    char head[16] = {};
    std::ifstream(file, std::ios::binary).read(head, sizeof head);
    return std::memcmp(head, "SQLite format 3", sizeof head) == 0;
}

namespace {
// Reads a damaged file page by page, without the trees that lead to the pages. So a damaged page affects only its own
// records. The file format never changes (sqlite.org/fileformat.html).
class Rescue {
public:
    using Name = Store::Name;
    using Take = std::function<bool(const Name&, std::string)>;

    Rescue(const std::string& file, Take take) : in_(file, std::ios::binary), take_(std::move(take)) {}

    // The pages of the table contain the records with their names. The pages of the index contain all names once more.
    // So a name that is only in the index belongs to a lost record.
    Store::Lost rescueAll() {
        std::set<Name> names;
        std::string page;
        for (uint32_t number = 2; !(page = pageAt(number)).empty(); ++number) {
            const int kind = int(numberIn(page, 0, 1));
            if (kind != kTableLeaf && kind != kIndexLeaf && kind != kIndexInterior) continue;
            const size_t count = numberIn(page, 3, 2), firstCell = kind == kIndexInterior ? 12 : 8;
            for (size_t i = 0; i < count && firstCell + 2 * i < page.size(); ++i) {
                std::string_view cell = page;
                cell.remove_prefix(
                    std::min(numberIn(page, firstCell + 2 * i, 2) + (kind == kIndexInterior ? 4 : 0), kPageSize));
                int64_t row = 0;
                std::vector<std::string> fields = textsOf(cell, kind == kTableLeaf ? &row : nullptr);
                if (fields.size() != 3) continue;
                Name name{std::move(fields[0]), std::move(fields[1])};
                if (kind != kTableLeaf) names.insert(std::move(name));
                else if (const auto earlier = taken_.find(name); earlier != taken_.end() && earlier->second > row)
                    continue;
                else if (take_(name, std::move(fields[2]))) taken_[std::move(name)] = row;
            }
        }
        Store::Lost lost;
        for (const Name& name : names)
            if (!taken_.contains(name)) lost.names.push_back(name);
        lost.hasUnnamed = names.size() < taken_.size() + lost.names.size();  // then the index is damaged, too
        return lost;
    }

private:
    enum { kIndexInterior = 2, kIndexLeaf = 10, kTableLeaf = 13 };
    static constexpr size_t kPageSize = 4096, kLargest = 1 << 30;

    std::string pageAt(uint32_t number) {
        std::string page(kPageSize, '\0');
        in_.clear();
        in_.seekg(std::streamoff(number - 1) * std::streamoff(kPageSize));
        in_.read(page.data(), kPageSize);
        return number > 0 && in_.gcount() > 0 ? page : "";
    }

    static size_t numberIn(std::string_view bytes, size_t at, size_t size) {
        size_t number = 0;
        for (size_t i = at; i < at + size && i < bytes.size(); ++i) number = number << 8 | uint8_t(bytes[i]);
        return number;
    }
    // Reads a number of variable length: seven bits from each byte, and eight from a ninth one.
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

    // Returns the fields of the record that begins here, with "" for those that are no text. Returns none if the record
    // is damaged. Fills `row` with the row's number. For a record of the index, `row` is null.
    std::vector<std::string> textsOf(std::string_view cell, int64_t* row) {
        constexpr size_t kMinSize = (kPageSize - 12) * 32 / 255 - 23, kMaxIndexSize = (kPageSize - 12) * 64 / 255 - 23;
        const size_t size = takeVarint(cell), maxSize = row ? kPageSize - 35 : kMaxIndexSize;
        if (row) *row = int64_t(takeVarint(cell));
        size_t sizeOnPage = size;
        // The rest of a long record is on other pages, each of which names the next.
        if (size > maxSize) sizeOnPage = kMinSize + (size - kMinSize) % (kPageSize - 4);
        if (sizeOnPage > maxSize && size > maxSize) sizeOnPage = kMinSize;
        if (size > kLargest || cell.size() < sizeOnPage) return {};
        std::string record(cell.substr(0, sizeOnPage));
        for (size_t nextPage = numberIn(cell, sizeOnPage, 4); record.size() < size;) {
            const std::string page = pageAt(uint32_t(nextPage));
            if (page.empty()) return {};
            record.append(page, 4, size - record.size());
            nextPage = numberIn(page, 0, 4);
        }
        std::string_view types = record;
        size_t at = takeVarint(types);
        const size_t typesStart = record.size() - types.size();
        if (at < typesStart || at > record.size()) return {};
        types = types.substr(0, at - typesStart);
        std::vector<std::string> texts;
        while (!types.empty()) {
            constexpr size_t kSizes[] = {0, 1, 2, 3, 4, 6, 8, 8, 0, 0, 0, 0};
            const size_t type = takeVarint(types), length = type < 12 ? kSizes[type] : (type - 12) / 2;
            if (length > record.size() - at) return {};
            texts.push_back(type > 12 && type % 2 ? record.substr(at, length) : "");
            at += length;
        }
        return at == record.size() ? texts : std::vector<std::string>();
    }

    std::ifstream in_;
    Take take_;
    // The rescued records with their row numbers. If two have the same name, the one with the higher number counts.
    std::map<Name, int64_t> taken_;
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
                      run("pragma secure_delete = on") &&  // so that `Rescue` doesn't find overwritten data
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
    const auto noteLogSize = [](void* log, sqlite3*, const char*, int pages) {
        *static_cast<int*>(log) = pages;
        return SQLITE_OK;
    };
    // Replaces SQLite's own checkpoints, during which everybody would have to wait.
    sqlite3_wal_hook(data_.get(), noteLogSize, &logPages_);
    sqlite3_busy_timeout(checkpointer_.get(), kCheckpointBusyMillis);
    // A connection learns of the log only when it reads. Without that, its checkpoints would do nothing.
    sqlite3_exec(checkpointer_.get(), "select 1 from records limit 1", nullptr, nullptr, nullptr);
}

Store::~Store() {
    if (runningCheckpoint_.valid()) runningCheckpoint_.wait();
}

void Store::skipCheckpointOnClose() { sqlite3_db_config(data_.get(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr); }

void Store::checkpointFile(const std::string& file) {
    // Closing the last connection moves the log, even if nothing can be read.
    const Connection database = openDatabase(file);
    sqlite3_exec(database.get(), "select 1 from records limit 1", nullptr, nullptr, nullptr);
}

Store::Statement Store::prepare(const char* sql) {
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(data_.get(), sql, -1, &statement, nullptr) != SQLITE_OK)
        throw std::runtime_error(file_ + " cannot be read: " + sqlite3_errmsg(data_.get()));
    return {statement, sqlite3_finalize};
}

bool Store::run(const char* sql) { return sqlite3_exec(data_.get(), sql, nullptr, nullptr, nullptr) == SQLITE_OK; }

void Store::each(const std::function<void(const Name&, std::string)>& take) {
    const Statement records = prepare("select accid, name, record from records");
    int64_t count = 0;
    int result;
    for (; (result = sqlite3_step(records.get())) == SQLITE_ROW; ++count)
        take({textIn(records.get(), 0), textIn(records.get(), 1)}, textIn(records.get(), 2));
    if (result != SQLITE_DONE) throw Damage(file_ + " is damaged: " + sqlite3_errstr(result));
    // The names are also in an index, which has not been read so far. It must have as many entries as the table.
    const Statement names = prepare("select count(*) from records indexed by sqlite_autoindex_records_1");
    result = sqlite3_step(names.get());
    if (result != SQLITE_ROW || sqlite3_column_int64(names.get(), 0) != count)
        throw Damage(file_ + " is damaged: the index of its records is incomplete");
}

std::string Store::read(const Name& name) {
    bind(read_.get(), 1, name.first);
    bind(read_.get(), 2, name.second);
    const int result = sqlite3_step(read_.get());
    const std::string text = result == SQLITE_ROW ? textIn(read_.get(), 0) : "";
    sqlite3_reset(read_.get());
    if (result != SQLITE_DONE && text.empty()) throw Failure(file_ + " cannot be read: " + sqlite3_errstr(result));
    return text;
}

bool Store::write(const std::vector<Entry>& entries) {
    checkpointed_ = false;
    bool good = run("begin immediate");
    for (const auto& [name, text] : entries) {
        if (!good) break;
        sqlite3_stmt* statement = text.empty() ? erase_.get() : put_.get();
        bind(statement, 1, name.first);
        bind(statement, 2, name.second);
        if (!text.empty()) bind(statement, 3, text);
        good = sqlite3_step(statement) == SQLITE_DONE;
        sqlite3_reset(statement);
    }
    good = good && run("commit");
    if (!good) run("rollback");
    if (logPages_ > lastCheckpoint_.blockedPages + kLongestLog) {
        if (logPages_ > kMaxBlockedPages && lastCheckpoint_.blockedPages == 0 && runningCheckpoint_.valid())
            runningCheckpoint_.wait();
        try {
            advanceCheckpoint();
        } catch (const std::exception&) {  // the entries don't depend on it, and `checkpoint` tries again
        }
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
    if (checkpointed_) return;
    runningCheckpoint_ = std::async(std::launch::async, [this] { return runCheckpoint(); });  // throws without a thread
    checkpointed_ = true;
}

// Under constant load, new data arrives during every checkpoint, so the log would never become empty. If it has become
// long, the second call empties it: writers wait until the last few pages have been moved. This is not repeated while
// another program reads the log.
Store::CheckpointResult Store::runCheckpoint() const {
    int pages = 0, movedPages = 0;
    const auto checkpoint = [&](int mode) {
        return sqlite3_wal_checkpoint_v2(checkpointer_.get(), nullptr, mode, &pages, &movedPages);
    };
    int result = checkpoint(SQLITE_CHECKPOINT_PASSIVE);
    const int logPages = pages;
    const bool complete = movedPages == pages, tooLong = logPages > lastCheckpoint_.blockedPages + kLongestLog;
    if (result == SQLITE_OK && complete && tooLong) result = checkpoint(SQLITE_CHECKPOINT_TRUNCATE);
    if (result != SQLITE_OK && result != SQLITE_BUSY)
        return {.complete = false, .failure = sqlite3_errmsg(checkpointer_.get())};
    int blockedPages = logPages;
    if (!tooLong) blockedPages = std::min(logPages, lastCheckpoint_.blockedPages);
    else if (complete && result == SQLITE_OK) blockedPages = 0;
    return {.complete = complete,
            .blockedPages = blockedPages,
            .failure = blockedPages > kMaxBlockedPages ? "another program has been reading it for too long" : ""};
}
