#include "engine/io/Storage.h"

#include <filesystem>

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "engine/io/Json.h"

namespace {
std::string file;
Json entries = Json::object();
bool onDisk = true;  // what is in memory is also in the file

bool flush() {
    onDisk = !file.empty() && Files::write(file, entries.dump(1));
    if (!onDisk && !file.empty()) Log::warn("cannot write the settings file " + file);
    return onDisk;
}

bool set(const std::string& key, Json value) {
    const Json& old = entries[key];
    if (onDisk && old.kind() == value.kind() && old == value) return true;
    entries.set(key, std::move(value));
    return flush();
}
}  // namespace

namespace Storage {
void open(const std::string& path) {
    reset();
    file = path;
    Files::makeFolder(std::filesystem::path(path).parent_path().string());
    if (Json stored = Files::readOwn(path); stored.exists()) entries = std::move(stored);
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
    flush();
}

void reset() {
    file.clear();
    entries = Json::object();
    onDisk = true;
}
}  // namespace Storage
