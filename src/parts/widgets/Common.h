#pragma once
// Small functions: the click guard, text files, and the icons of ads.

#include <functional>
#include <optional>
#include <string>

class Node;

namespace AM {
// Blocks double taps: returns false while taps are blocked, otherwise blocks them for `time` seconds.
bool getButtonState(double time = 0.5);

// Paths are below the game's writable folder. Missing folders are created, also for reading. If writing fails, the old
// file remains.
bool createDirs(const std::string& dirPath);
void removeDirs(const std::string& dirPath);
bool writeStringToFile(const std::string& content, const std::string& dirPath, const std::string& fileName);
// Returns "" if the file is missing, and nothing if the path is invalid.
std::optional<std::string> readStringFromFile(const std::string& dirPath, const std::string& fileName);

// For VIP players, who needn't watch ads, changes the ad icon and calls `vip`. For others, only calls `others`.
void checkAdState(Node* icon, std::function<void(Node*)> vip = {}, std::function<void()> others = {});
bool checkBtnCanClick(Node* list, Node* btn);  // false if the button is scrolled out of its list
}  // namespace AM
