#include "server/Store.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <chrono>
#include <cstring>
#include <fstream>
#include <stdexcept>

namespace {
constexpr int kPatience = 2000;      // milliseconds
constexpr int kLongestLog = 16'000;  // pages that wait beside the file; then nothing new is written until it has them

std::unique_ptr<sqlite3, int (*)(sqlite3*)> opened(const std::string& file) {
    sqlite3* data = nullptr;
    if (const int own = ::open(file.c_str(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600); own >= 0)
        ::close(own);  // for nobody else
    const int result = sqlite3_open_v2(file.c_str(), &data, SQLITE_OPEN_READWRITE | SQLITE_OPEN_CREATE, nullptr);
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> owned(data, sqlite3_close);
    if (result != SQLITE_OK) throw std::runtime_error(file + " cannot be opened: " + sqlite3_errstr(result));
    sqlite3_busy_timeout(data, kPatience);
    return owned;
}

// Moves what has been written into the file itself. How many pages it began with.
int movedIn(sqlite3* data) {
    int pages = 0, moved = 0;
    sqlite3_wal_checkpoint_v2(data, nullptr, SQLITE_CHECKPOINT_PASSIVE, &pages, &moved);
    return pages;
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

Store::Store(std::string file)
    : file_(std::move(file)),
      data_(opened(file_)),
      read_(nullptr, sqlite3_finalize),
      put_(nullptr, sqlite3_finalize),
      erase_(nullptr, sqlite3_finalize) {
    const bool good = run("pragma journal_mode = wal") && run("pragma synchronous = normal") &&
                      run("pragma wal_autocheckpoint = 0") &&
                      run("create table if not exists records (accid text, name text, record text, "
                          "primary key (accid, name))");
    const std::string why = file_ + " cannot be used: " + sqlite3_errmsg(data_.get());
    if (const int code = sqlite3_errcode(data_.get()); !good && (code == SQLITE_NOTADB || code == SQLITE_CORRUPT))
        throw Damage(why);
    if (!good) throw std::runtime_error(why);
    read_ = prepare("select record from records where accid = ? and name = ?");
    put_ = prepare("replace into records values (?, ?, ?)");
    erase_ = prepare("delete from records where accid = ? and name = ?");
}

Store::~Store() {
    if (settling_.valid()) settling_.wait();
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
    int result;
    while ((result = sqlite3_step(all.get())) == SQLITE_ROW)
        take({textIn(all.get(), 0), textIn(all.get(), 1)}, textIn(all.get(), 2));
    if (result != SQLITE_DONE) throw Damage(file_ + " is damaged: " + sqlite3_errmsg(data_.get()));
}

std::string Store::read(const Name& name) {
    bind(read_.get(), 1, name.first);
    bind(read_.get(), 2, name.second);
    const std::string text = sqlite3_step(read_.get()) == SQLITE_ROW ? textIn(read_.get(), 0) : "";
    sqlite3_reset(read_.get());
    return text;
}

bool Store::write(const std::vector<Entry>& entries) {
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
    if (good && run("commit")) return true;
    run("rollback");
    return false;
}

bool Store::settle() {
    using namespace std::chrono_literals;
    if (settling_.valid()) {
        if (settling_.wait_for(0s) != std::future_status::ready) return false;
        if (settling_.get() > kLongestLog) movedIn(data_.get());  // little is left; else the log would grow on for ever
    }
    settling_ = std::async(std::launch::async, [file = file_] {
        try {
            return movedIn(opened(file).get());
        } catch (const std::exception&) {
            return 0;  // the next writing tells
        }
    });
    return true;
}
