#pragma once
// Small settings that outlive the run: text, flags, whole and decimal numbers under text keys. Written to disk at each change,
// beside what another window has written there.

#include <cstdint>
#include <string>

namespace Storage {
// A damaged one is kept beside as ".broken", and the store starts empty. Throws when it may not be opened.
void open(const std::string& file);
bool has(const std::string& key);  // absent differs from ""
std::string text(const std::string& key, const std::string& otherwise = "");
bool flag(const std::string& key, bool otherwise = false);
int64_t integer(const std::string& key, int64_t otherwise = 0);
double number(const std::string& key, double otherwise = 0);
bool setText(const std::string& key, const std::string& value);  // false: kept for this run, but not on disk
bool setFlag(const std::string& key, bool value);
bool setInteger(const std::string& key, int64_t value);
bool setNumber(const std::string& key, double value);
void erase(const std::string& key);
void reset();
}  // namespace Storage
