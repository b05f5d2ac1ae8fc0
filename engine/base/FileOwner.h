#pragma once
// Who starts the game by `sudo` for once must not lose his own files to root. So what is made belongs to the owner of the
// folder in which it lies. Only root can give it away; where it can't be given, it stays as it is.

#include <string>

namespace FileOwner {
inline constexpr const char* kDataFolder = "snake-battle";  // of the game and its server, among the user's data
// Of what root has just made; a link itself, not what it leads to. What is another's already stays his.
void inheritFromFolder(const std::string& path);
bool makeFolder(const std::string& path);  // with its parents; also yes when it is there
// What `sudo` has put back may be root's, and nobody begins anew over it as if it were damaged: throws, and says why, when a
// file that is there may not be opened. All else that may be wrong with it is for its reader to find.
void requireAccess(const std::string& path);
}  // namespace FileOwner
