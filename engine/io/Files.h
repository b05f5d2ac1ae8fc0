#pragma once
// Whole files, read and written. A write goes to a temporary file, is checked and renamed; a failure leaves the old file.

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
void addSearchPath(std::string folder, bool first = false);  // a folder that is there already moves
int searchPathChanges();  // counts them: whoever remembers what a name stood for compares it and looks again

// The file behind a name: an absolute path as it is, else below the search paths, then below the writable path. "" if there is none.
std::string fullPath(std::string_view name);
bool exists(std::string_view name);
bool isFile(std::string_view path);
bool isFolder(std::string_view path);

std::optional<std::string> read(std::string_view name);  // text or bytes
Json readJson(
    std::string_view name);  // absent when there is none or it is malformed; the latter is told with file and line
// What the game itself keeps: an object. Absent when there is none. One that can't be read is told, and stays for somebody who
// can mend it: as PATH.broken, and beside earlier ones as PATH.broken2, PATH.broken3 ...
Json readSaved(const std::string& path);
bool write(const std::string& path, std::string_view content);
bool append(const std::string& path, std::string_view content);
bool makeFolder(const std::string& path);  // with its parents
bool removeFile(const std::string& path);
bool removeFolder(const std::string& path);                // with all in it
std::vector<std::string> list(const std::string& folder);  // names, sorted; folders end in "/"
int64_t size(std::string_view name);                       // -1 when there is none

// Names from outside. A plain one has no separator, no "..", nothing unprintable; a relative one has no "..", root or drive.
bool isPlainName(std::string_view name);
bool isSafeRelative(std::string_view path);
void reset();
}  // namespace Files

// The digest in lower-case hex.
std::string md5(std::string_view bytes);
