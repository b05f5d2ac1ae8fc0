/*
 * Keeps the settings in memory as one JSON object and tries to write each change to the file at
 * once. Getters read `entries` alone; setters and `erase` note the changed key in `unwritten` and
 * call `flush`, which merges those keys into the file's present content. Call `open` first:
 * without a file, changes stay in memory and setters return false.
 */
#include "engine/io/Storage.h"

#include <filesystem>
#include <set>

#include "engine/base/FileOwner.h"
#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/FolderLock.h"
#include "engine/io/Json.h"

namespace {
std::string file;
Json entries = Json::object();
std::set<std::string> unwritten;  // keys that have changed here since the file was last written

// Writes the changed keys. Other keys in the file may have been changed by another window: they stay, and this window
// reads them at its next start or in `refresh`.
bool flush() {
    if (file.empty()) return false;
    // Held from the read to the write, so that another window's change can't fall between them and
    // be lost.
    const FolderLock lock(file);
    Json saved = Files::readSaved(file);
    if (!saved.exists()) saved = entries;
    for (const std::string& key : unwritten) {
        // A changed key that is gone from `entries` was erased here, so it is erased in the file
        // too.
        if (entries.has(key)) saved.set(key, entries[key]);
        else saved.erase(key);
    }
    if (!Files::write(file, saved.dump(1))) {
        Log::warn("cannot write the settings file " + file);
        return false;
    }
    unwritten.clear();
    return true;
}

bool set(const std::string& key, Json value) {
    const Json& old = entries[key];
    // After a failed write, `unwritten` isn't empty, so even setting an equal value tries the file
    // again.
    if (unwritten.empty() && old.kind() == value.kind() && old == value) return true;
    entries.set(key, std::move(value));
    unwritten.insert(key);
    return flush();
}
}  // namespace

namespace Storage {
void open(const std::string& path) {
    reset();
    FileOwner::requireAccess(path);
    file = path;
    Files::makeFolder(std::filesystem::path(path).parent_path().string());
    if (Json stored = Files::readSaved(path); stored.exists()) entries = std::move(stored);
}

bool has(const std::string& key) { return entries.has(key); }
std::string text(const std::string& key, const std::string& otherwise) { return entries[key].text(otherwise); }
bool flag(const std::string& key, bool otherwise) { return entries[key].flag(otherwise); }
int64_t integer(const std::string& key, int64_t otherwise) { return entries[key].integer(otherwise); }
double number(const std::string& key, double otherwise) { return entries[key].number(otherwise); }
bool setText(const std::string& key, const std::string& value) { return set(key, value); }
bool setFlag(const std::string& key, bool value) { return set(key, value); }
bool setInteger(const std::string& key, int64_t value) { return set(key, value); }
bool setNumber(const std::string& key, double value) { return set(key, value); }

void erase(const std::string& key) {
    if (!entries.has(key)) return;
    entries.erase(key);
    unwritten.insert(key);
    flush();
}

void refresh(const std::string& key) {
    // A change that couldn't be written yet is newer than the file, so it is kept.
    if (file.empty() || unwritten.contains(key)) return;
    const Json saved = Files::readSaved(file);
    if (saved.has(key)) entries.set(key, saved[key]);
    else if (saved.exists()) entries.erase(key);
}

void reset() {
    file.clear();
    entries = Json::object();
    unwritten.clear();
}
}  // namespace Storage
