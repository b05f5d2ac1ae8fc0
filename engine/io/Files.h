#pragma once
// Reads and writes whole files. `write` replaces a file only when all new content is on the disk.

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/io/Json.h"

namespace Files {
const std::string& writablePath();  // ends in "/"
void setWritablePath(std::string folder);
const std::vector<std::string>& searchPaths();
void setSearchPaths(std::vector<std::string> folders);
void addSearchPath(std::string folder, bool first = false);  // moves a folder that is already in the list
// Returns how often the search paths have changed. After a change, look up remembered files again.
int searchPathChanges();

// Returns the path of an existing file, or "". Names that aren't absolute are looked up in the search paths, then in
// the writable path.
std::string fullPath(std::string_view name);
bool exists(std::string_view name);
bool isFile(std::string_view path);
bool isFolder(std::string_view path);

std::optional<std::string> read(std::string_view name);  // null if the file can't be read
// Absent if there is no such file. If the file is malformed, this logs its path and line, and reads the next file of
// the same name in the search paths.
Json readJson(std::string_view name);
// Reads a JSON object that the game itself has saved. Absent if there is no such file. A damaged file is logged and
// renamed to PATH.broken, PATH.broken2 ..., so that somebody can repair it.
Json readSaved(const std::string& path);
bool write(const std::string& path, std::string_view content);
bool append(const std::string& path, std::string_view content);
bool makeFolder(const std::string& path);  // also creates its parents
bool removeFile(const std::string& path);
bool removeFolder(const std::string& path);                // with its content
std::vector<std::string> list(const std::string& folder);  // sorted names; those of folders end in "/"
int64_t size(std::string_view name);                       // in bytes; -1 if there is no such file

// Check names that come from outside. A plain name has no separators and no unprintable characters, and isn't "." or
// "..". A safe relative path consists of plain names, and has no root or drive.
bool isPlainName(std::string_view name);
bool isSafeRelative(std::string_view path);
void reset();  // removes all search paths; the writable path is then the current folder
}  // namespace Files

// Returns the MD5 digest in lower-case hex.
std::string md5(std::string_view bytes);
