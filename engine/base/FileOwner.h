#pragma once
// Gives new files to the owner of their folder. Without this, a player who once starts the game with `sudo` could not
// open his own files afterwards, since they would belong to root.

#include <string>

namespace FileOwner {
// The folder of the game and its server, in the user's data folder.
inline constexpr const char* kDataFolder = "snake-battle";
// Gives a file or folder that root has just created to the owner of its folder. For a symbolic link, this changes the
// link, not its target. Does nothing to files of other users.
void inheritFromFolder(const std::string& path);
bool makeFolder(const std::string& path);  // also creates its parents; true if the folder exists afterwards
// Throws if the file exists but this user has no permission to open it. Otherwise, a file that `sudo` has left to root
// would look damaged, and would be replaced. Ignores all other errors: the code that reads the file finds them.
void requireAccess(const std::string& path);
}  // namespace FileOwner
