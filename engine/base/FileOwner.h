#pragma once
// Gives new files to the owner of their folder. Without this, a player who once starts the game with `sudo` could not
// open his own files afterwards, since they would belong to root.

#include <string>

namespace FileOwner {
// Name of the folder in the user's data folder where the game and its server keep their files.
inline constexpr const char* kDataFolder = "snake-battle";
// Gives a file or folder that root has just created to the owner of its folder. For a symbolic link, this changes the
// link, not its target. Does nothing to files of other users.
void inheritFromFolder(const std::string& path);
bool makeFolder(const std::string& path);  // also creates its parents; true if the folder exists afterwards
// Throws if the file exists but this user has no permission to open it. After a start with `sudo`, a file may belong to
// root. It must not count as damaged, since damaged files are replaced. Ignores all other errors: the code that reads
// the file handles them.
void requireAccess(const std::string& path);
}  // namespace FileOwner
