#pragma once
// Stores small settings that survive a restart, each under a text key. Each change is saved at once. Settings that
// another window of the game has saved in the meantime are kept.

#include <cstdint>
#include <string>

namespace Storage {
// Loads the settings. A damaged file is renamed to FILE.broken, and the settings start empty. Throws if this user has
// no permission to open the file.
void open(const std::string& file);
bool has(const std::string& key);  // also true for an empty text
std::string text(const std::string& key, const std::string& otherwise = "");
bool flag(const std::string& key, bool otherwise = false);
int64_t integer(const std::string& key, int64_t otherwise = 0);
double number(const std::string& key, double otherwise = 0);
bool setText(const std::string& key, const std::string& value);  // false if the value is kept for this run only
bool setFlag(const std::string& key, bool value);
bool setInteger(const std::string& key, int64_t value);
bool setNumber(const std::string& key, double value);
void erase(const std::string& key);
void refresh(const std::string& key);  // loads this setting again, because another window may have changed it
void reset();                          // forgets all settings; the file stays
}  // namespace Storage
