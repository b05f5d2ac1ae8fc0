#pragma once
// Console lines. Everything that is printed goes through here, with secrets masked.

#include <functional>
#include <string>
#include <string_view>

namespace Log {
void info(std::string_view text);
void warn(std::string_view text);                            // something is wrong, and the game goes on
void warnOnce(std::string_view key, std::string_view text);  // the same, told once a run for each key
void toFile(const std::string& file);  // all lines go there, begun anew, and only warnings to the console; "": no more
void setSink(std::function<void(std::string_view line)>);  // where lines go; empty: standard error
int warnings();                                            // how many since start; the checks ask
void reset();

// The texts of secret fields become "***", also in nested JSON, JSON inside texts, and addresses ("lt=...&").
// `extraKeys`: further field names, separated by blanks, for the request at hand.
std::string masked(std::string_view text, std::string_view extraKeys = {});
}  // namespace Log
