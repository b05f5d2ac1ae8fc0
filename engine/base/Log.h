#pragma once
// Writes log lines, and masks the secrets in them.

#include <functional>
#include <string>
#include <string_view>

namespace Log {
void info(std::string_view text);
void warn(std::string_view text);                            // for a fault after which the game continues
void warnOnce(std::string_view key, std::string_view text);  // logs only the first warning with this key in a run
// Empties this file and writes all lines to it. The console then gets only warnings. "" ends this.
void toFile(const std::string& file);
// Sets a function that receives all lines, instead of the file and the console. An empty function ends this.
void setSink(std::function<void(std::string_view line)>);
int warningCount();  // number of warnings since the start; for tests and play scripts
void reset();        // resets `warningCount` and `warnOnce`

// Replaces the values of secret fields by "***", also in nested JSON, in JSON inside texts, and in addresses
// ("lt=...&"). `extraKeys` are the names of more secret fields, separated by spaces.
std::string masked(std::string_view text, std::string_view extraKeys = {});
}  // namespace Log
