#pragma once
// Small things of the library that stand alone: the click guard, texts in files, ad marks.

#include <functional>
#include <optional>
#include <string>

class Node;

namespace AM {
bool getButtonState(double time = 0.5);  // true: the tap may go ahead, and others are dropped for so long

// Below the writable path. Missing folders are made on the way; a failed write leaves the old file.
bool createDirs(const std::string& dirPath);
void removeDirs(const std::string& dirPath);
bool writeStringToFile(const std::string& content, const std::string& dirPath, const std::string& fileName);
std::optional<std::string> readStringFromFile(const std::string& dirPath,
                                              const std::string& fileName);  // "" for a missing file

// The ad mark of a button: VIP players see that they need none (`vip`), all others the mark (`others`).
void checkAdState(Node* icon, std::function<void(Node*)> vip = {}, std::function<void()> others = {});
bool checkBtnCanClick(Node* list, Node* btn);  // false for one that is scrolled out of its list
}  // namespace AM
