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

namespace {
constexpr int kPatience = 2000, kMoversPatience = 100;  // milliseconds; while the mover waits, nobody can write
constexpr int kLongestLog = 1000;                       // pages of 4 KB; then it begins anew
constexpr int kHeldUp = 4 * kLongestLog;                // it could not: a slow disk, or another program that reads

std::unique_ptr<sqlite3, int (*)(sqlite3*)> opened(const std::string& file) {
    sqlite3* data = nullptr;
    const int result = sqlite3_open_v2(file.c_str(), &data, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> owned(data, sqlite3_close);
    if (result != SQLITE_OK) throw std::runtime_error(file + " cannot be opened: " + sqlite3_errstr(result));
    sqlite3_busy_timeout(data, kPatience);
    return owned;
}

// For nobody else to read. What is there is not touched.
const std::string& made(const std::string& file) {
    if (const int own = ::open(file.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600); own >= 0) ::close(own);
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

bool Store::is(const std::string& file) {
    char head[16] = {};
    std::ifstream(file, std::ios::binary).read(head, sizeof head);
    return std::memcmp(head, "SQLite format 3", sizeof head) == 0;
}

namespace {
// The records lie in one tree, by number, and their names with these numbers in another. What is damaged in one of them is
// gone round there and, as far as it goes, made up for by the other.
class Rescue {
public:
    using Name = Store::Name;
    using Take = std::function<bool(const Name&, std::string)>;

    Rescue(const std::string& file, Take take) : data_(opened(file)), take_(std::move(take)) {
        sqlite3_db_config(data_.get(), SQLITE_DBCONFIG_NO_CKPT_ON_CLOSE, 1, nullptr);  // the file stays as it is
        // Also one that is cut short. That all is one reading saves the looking for locks each time.
        sqlite3_exec(data_.get(), "pragma writable_schema = on; begin", nullptr, nullptr, nullptr);
        rows_ = prepare("select rowid, accid, name, record from records where rowid between ? and ? order by rowid");
        names_ = prepare(
            "select accid, name, rowid from records indexed by sqlite_autoindex_records_1 "
            "where (accid, name) > (?, ?) order by accid, name");
    }

    Store::Lost all() {
        if (!rows_ || !names_) return {.others = true};
        int64_t last = 0;
        for (const auto& [name, row] : named()) last = std::max(last, row);
        size_t before = 0;
        for (int64_t from = 0; from <= last || taken_.size() > before; from += kAtOnce) {
            before = taken_.size();
            take(from, from + kAtOnce - 1);
        }
        Store::Lost lost;
        for (const auto& [name, row] : named()) {
            if (!taken_.contains(name)) take(row, row);
            if (!taken_.contains(name)) lost.names.push_back(name);
        }
        lost.others = gaps_;
        return lost;
    }

private:
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;
    static constexpr int64_t kAtOnce = 100'000;

    Statement prepare(const char* sql) {
        sqlite3_stmt* made = nullptr;
        sqlite3_prepare_v2(data_.get(), sql, -1, &made, nullptr);
        return {made, sqlite3_finalize};
    }

    // Halves what is left, again and again, until the damage lies between two records.
    void take(int64_t from, int64_t to) {
        while (from <= to) {
            sqlite3_bind_int64(rows_.get(), 1, from);
            sqlite3_bind_int64(rows_.get(), 2, to);
            int result;
            while ((result = sqlite3_step(rows_.get())) == SQLITE_ROW) {
                const int64_t row = sqlite3_column_int64(rows_.get(), 0);
                if (row < from || row > to) break;  // nonsense
                from = row + 1;
                const Name name{textIn(rows_.get(), 1), textIn(rows_.get(), 2)};
                if (!taken_.contains(name) && take_(name, textIn(rows_.get(), 3))) taken_.insert(name);
            }
            sqlite3_reset(rows_.get());
            if (result == SQLITE_DONE || from >= to) return;
            const int64_t middle = from + (to - from) / 2;
            take(from, middle);
            from = middle + 1;
        }
    }

    // Behind a damage it goes on at the next name that is known from the records.
    std::map<Name, int64_t> named() {
        std::map<Name, int64_t> found;
        gaps_ = false;
        for (Name last;;) {
            const Name after = last;
            bind(names_.get(), 1, after.first);
            bind(names_.get(), 2, after.second);
            int result;
            while ((result = sqlite3_step(names_.get())) == SQLITE_ROW) {
                const Name name{textIn(names_.get(), 0), textIn(names_.get(), 1)};
                if (name <= last) break;  // nonsense
                found[last = name] = sqlite3_column_int64(names_.get(), 2);
            }
            sqlite3_reset(names_.get());
            if (result == SQLITE_DONE) return found;
            gaps_ = true;
            const auto next = taken_.upper_bound(last);
            if (next == taken_.end()) return found;
            last = *next;
        }
    }

    std::unique_ptr<sqlite3, int (*)(sqlite3*)> data_;
    Take take_;
    Statement rows_{nullptr, sqlite3_finalize}, names_{nullptr, sqlite3_finalize};
    std::set<Name> taken_;
    bool gaps_ = false;  // among the names
};
}  // namespace

Store::Lost Store::rescue(const std::string& file, std::function<bool(const Name&, std::string)> take) {
    return Rescue(file, std::move(take)).all();
}

Store::Store(std::string file)
    : file_(std::move(file)),
      data_(opened(made(file_))),
      mover_(opened(file_)),
      read_(nullptr, sqlite3_finalize),
      put_(nullptr, sqlite3_finalize),
      erase_(nullptr, sqlite3_finalize) {
    const bool good = run("pragma journal_mode = wal") && run("pragma synchronous = normal") &&
                      run("create table if not exists records (accid text, name text, record text, "
                          "primary key (accid, name))");
    const std::string why = file_ + " cannot be used: " + sqlite3_errmsg(data_.get());
    if (const int code = sqlite3_errcode(data_.get()); !good && (code == SQLITE_NOTADB || code == SQLITE_CORRUPT))
        throw Damage(why);
    if (!good) throw std::runtime_error(why);
    read_ = prepare("select record from records where accid = ? and name = ?");
    put_ = prepare(
        "insert into records values (?, ?, ?) on conflict (accid, name) do update set record = excluded.record");
    erase_ = prepare("delete from records where accid = ? and name = ?");
    const auto grown = [](void* log, sqlite3*, const char*, int pages) {
        return *static_cast<int*>(log) = pages, SQLITE_OK;
    };
    sqlite3_wal_hook(data_.get(), grown, &log_);  // in place of moving all at once, while everybody waits
    sqlite3_busy_timeout(mover_.get(), kMoversPatience);
    // It learns of the log by reading, and moves nothing before.
    sqlite3_exec(mover_.get(), "select 1 from records limit 1", nullptr, nullptr, nullptr);
}

Store::~Store() {
    if (moving_.valid()) moving_.wait();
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
    moved_ = false;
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
    if (log_ > last_.heldUp + kLongestLog) {
        if (log_ > kHeldUp && last_.heldUp == 0 && moving_.valid()) moving_.wait();  // the disk is slower than we are
        goOn();
    }
    return good;
}

bool Store::settle() {
    goOn();
    if (!last_.failure.empty()) throw std::runtime_error(std::exchange(last_.failure, ""));
    return moved_ && !moving_.valid();
}

void Store::goOn() {
    using namespace std::chrono_literals;
    if (moving_.valid()) {
        if (moving_.wait_for(0s) != std::future_status::ready) return;
        last_ = moving_.get();
        moved_ = moved_ && last_.all;
    }
    if (!std::exchange(moved_, true)) moving_ = std::async(std::launch::async, [this] { return moveIn(); });
}

// Under unbroken load something is always written meanwhile, so a log that has become long is ended: writing waits until
// the little that is left has been moved. That isn't tried again and again while another program reads.
Store::Moved Store::moveIn() const {
    int pages = 0, moved = 0;
    const auto move = [&](int how) { return sqlite3_wal_checkpoint_v2(mover_.get(), nullptr, how, &pages, &moved); };
    int result = move(SQLITE_CHECKPOINT_PASSIVE);
    const int log = pages;
    const bool all = moved == pages, tooLong = log > last_.heldUp + kLongestLog;
    if (result == SQLITE_OK && all && tooLong) result = move(SQLITE_CHECKPOINT_TRUNCATE);
    if (result != SQLITE_OK && result != SQLITE_BUSY) return {.all = false, .failure = sqlite3_errmsg(mover_.get())};
    const int heldUp = !tooLong ? std::min(log, last_.heldUp) : all && result == SQLITE_OK ? 0 : log;
    return {.all = all,
            .heldUp = heldUp,
            .failure = heldUp > kHeldUp ? "another program has been reading it for too long" : ""};
}
