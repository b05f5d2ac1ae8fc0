/*
 * Resolves file names against an ordered list of folders and does the disk access behind them.
 * Lookups by name go through `fullPath`, which passes over files marked as damaged. `fallbackFor`
 * sets these marks, and a change of the search paths clears them. `readJson` relies on this to
 * step from a malformed file to the next one of the same name. Functions that write or remove take
 * their path as it is, without the lookup.
 */
#include "engine/io/Files.h"

#include <fcntl.h>
#include <openssl/evp.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <set>

#include "engine/base/FileOwner.h"
#include "engine/base/Log.h"
#include "engine/io/Fallback.h"
#include "engine/io/PictureHeader.h"

namespace fs = std::filesystem;

namespace {
std::string writableFolder = "./";
std::vector<std::string> searchFolders;
std::set<std::string, std::less<>> damagedFiles;  // they count as missing until the search paths change
int pathChanges = 0;

// Returns the absolute path of a folder, with "/" at its end. The paths of files in it are then absolute, too.
std::string absoluteFolder(const std::string& folder) {
    std::error_code failed;
    // The normal form gives a folder one spelling: in /home, both "a" and "b/../a/" become
    // "/home/a/". Finding duplicates and matching prefixes compare plain text and need this.
    const std::string absolute = fs::absolute(folder, failed).lexically_normal().string();
    return absolute.empty() || absolute.back() == '/' ? absolute : absolute + '/';
}

// `write` may take only part of the content, so this loops over the rest. A signal that interrupts
// the call isn't a failure. A result of 0 is one, since retrying could loop forever.
bool writeAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t written = ::write(file, content.data(), content.size());
        if (written < 0 && errno == EINTR) continue;
        if (written <= 0) return false;
        content.remove_prefix(size_t(written));
    }
    return true;
}

// Returns true if all content is on the disk. Only the owner may read the file, since it can contain login tokens.
bool writeFile(const std::string& path, std::string_view content, int flags) {
    const int file = ::open(path.c_str(), O_CREAT | O_WRONLY | O_CLOEXEC | flags, 0600);
    if (file < 0) return false;
    FileOwner::inheritFromFolder(path);
    const bool complete = writeAll(file, content) && ::fdatasync(file) == 0;
    // `close` comes first in the condition, so the file is closed even if writing failed. An error
    // from `close` also counts as a failure.
    return ::close(file) == 0 && complete;
}

// The cast matters where `char` is signed: the byte 0xC3 of a UTF-8 letter would be negative
// there, and so count as less than 0x20.
bool isUnprintable(char c) { return uint8_t(c) < 0x20 || c == 0x7F; }
}  // namespace

namespace Files {
const std::string& writablePath() { return writableFolder; }
void setWritablePath(std::string folder) { writableFolder = absoluteFolder(folder); }
const std::vector<std::string>& searchPaths() { return searchFolders; }
int searchPathChanges() { return pathChanges; }

void setSearchPaths(std::vector<std::string> folders) {
    searchFolders = std::move(folders);
    for (std::string& folder : searchFolders) folder = absoluteFolder(folder);
    damagedFiles.clear();
    ++pathChanges;
}

void addSearchPath(std::string folder, bool first) {
    folder = absoluteFolder(folder);
    // Erase before inserting, so that a known folder moves instead of appearing twice. This also
    // invalidates iterators, so the position is taken afterwards.
    std::erase(searchFolders, folder);
    searchFolders.insert(first ? searchFolders.begin() : searchFolders.end(), std::move(folder));
    damagedFiles.clear();
    ++pathChanges;
}

std::string fullPath(std::string_view name) {
    if (name.empty()) return {};
    // Absolute names skip the damage marks and the search folders.
    if (name.front() == '/') return isFile(name) ? std::string(name) : std::string();
    for (const std::string& folder : searchFolders) {
        std::string path = folder + std::string(name);
        if (isFile(path) && !damagedFiles.contains(path)) return path;
    }
    std::string path = writableFolder + std::string(name);
    return isFile(path) && !damagedFiles.contains(path) ? path : std::string();
}

// Marks the file first, so that `fullPath` passes over it and finds the next one. With x.json in
// folders A and B, a damaged A/x.json leads to B/x.json. If B/x.json is damaged too, the next call
// marks it as well and searches on.
std::string fallbackFor(const std::string& path) {
    for (const std::string& folder : searchFolders) {
        if (!path.starts_with(folder)) continue;
        damagedFiles.insert(path);
        const std::string replacement = fullPath(path.substr(folder.size()));
        if (replacement.empty()) break;
        Log::info(path + " counts as missing; " + replacement + " takes its place");
        return replacement;
    }
    // Without a replacement the mark is taken back, so the file still exists for lookups.
    damagedFiles.erase(path);
    return {};
}

bool exists(std::string_view name) { return !fullPath(name).empty(); }

bool isFile(std::string_view path) {
    std::error_code failed;
    return fs::is_regular_file(path, failed);
}

bool isFolder(std::string_view path) {
    std::error_code failed;
    return fs::is_directory(path, failed);
}

std::optional<std::string> read(std::string_view name) {
    const std::string path = fullPath(name);
    std::ifstream file(path, std::ios::binary);
    if (path.empty() || !file) return std::nullopt;
    static const bool showFiles = std::getenv("SHOW_FILES") != nullptr;
    if (showFiles) std::cerr << "read " << path << "\n";
    // Use the length of the open file: another window may replace the file on the disk meanwhile.
    const std::streamoff length = file.seekg(0, std::ios::end).tellg();
    file.seekg(0);
    // `tellg` returns -1 on failure, which becomes an empty buffer here instead of a huge size.
    std::string content(size_t(std::max<std::streamoff>(length, 0)), '\0');
    file.read(content.data(), std::streamsize(content.size()));
    if (file.bad()) return std::nullopt;
    // The file may have become shorter since its length was taken; this cuts off the unread zeros.
    content.resize(size_t(file.gcount()));
    return content;
}

Json readJson(std::string_view name) {
    const std::optional<std::string> text = read(name);
    if (!text) return {};
    int line = 0;
    Json json = Json::parse(*text, &line);
    if (json.exists()) return json;
    const std::string path = fullPath(name);
    const std::string position = path + ":" + std::to_string(line);
    Log::warnOnce(position, position + ": cannot be read from here on");
    const std::string replacement = fallbackFor(path);
    // The recursion ends because each further damaged file gets a mark, until no replacement is
    // left.
    return replacement.empty() ? json : readJson(replacement);
}

Json readSaved(const std::string& path) {
    std::error_code unknown;
    // Looks at a link itself, not at its target, so a link that leads nowhere also counts as
    // existing.
    const auto pathExists = [&](const std::string& name) { return fs::exists(fs::symlink_status(name, unknown)); };
    if (!pathExists(path)) return {};
    int line = 1;
    Json json = Json::parse(read(path).value_or(""), &line);
    // Valid JSON of another kind, such as an array, is treated as damaged too.
    if (json.isObject()) return json;
    std::string brokenPath = path + ".broken";
    // Searches for a free name, because `rename` would replace an earlier broken copy.
    for (int i = 2; pathExists(brokenPath); ++i) brokenPath = path + ".broken" + std::to_string(i);
    const bool isRenamed = ::rename(path.c_str(), brokenPath.c_str()) == 0;
    Log::warn(path + ":" + std::to_string(line) + ": cannot be read; the game starts without it" +
              (isRenamed ? ", and keeps it as " + brokenPath : ""));
    return {};
}

bool write(const std::string& path, std::string_view content) {
    // The name has the process id, since another window may write the same file.
    const std::string temporary = path + ".tmp" + std::to_string(::getpid());
    // The temporary file is in the same folder, so `rename` stays within one file system and swaps
    // the files in one step. Readers see either the old or the new content.
    if (writeFile(temporary, content, O_TRUNC) && ::rename(temporary.c_str(), path.c_str()) == 0) return true;
    ::unlink(temporary.c_str());
    return false;
}

// Writes in place, without a temporary file, so a failure can leave a part of the content at the
// end.
bool append(const std::string& path, std::string_view content) { return writeFile(path, content, O_APPEND); }

bool makeFolder(const std::string& path) { return FileOwner::makeFolder(path); }

bool removeFile(const std::string& path) {
    std::error_code failed;
    // `fs::remove` would also delete an empty folder, hence the check.
    return !isFolder(path) && fs::remove(path, failed);
}

bool removeFolder(const std::string& path) {
    std::error_code failed;
    // On an error `remove_all` returns the largest number, which is above 0, so `failed` must be
    // checked as well.
    return isFolder(path) && fs::remove_all(path, failed) > 0 && !failed;
}

std::vector<std::string> list(const std::string& folder) {
    std::vector<std::string> names;
    std::error_code failed;
    // `increment` reports errors through `failed`, where `++` would throw. An error ends the loop
    // and keeps the names found so far; a missing folder gives an empty list.
    for (fs::directory_iterator it(folder, failed), end; !failed && it != end; it.increment(failed)) {
        std::error_code unknown;
        names.push_back(it->path().filename().string() + (it->is_directory(unknown) ? "/" : ""));
    }
    std::sort(names.begin(), names.end());
    return names;
}

int64_t size(std::string_view name) {
    std::error_code failed;
    const std::string path = fullPath(name);
    const auto bytes = path.empty() ? 0 : fs::file_size(path, failed);
    return path.empty() || failed ? -1 : int64_t(bytes);
}

bool isPlainName(std::string_view name) {
    return !name.empty() && name != "." && name != ".." && name.find_first_of("/\\") == name.npos &&
           std::none_of(name.begin(), name.end(), isUnprintable);
}

bool isSafeRelative(std::string_view path) {
    const bool drive = path.size() > 1 && path[1] == ':';
    if (path.empty() || path.front() == '/' || drive) return false;
    // Checks part by part. "a//./b/" passes, since empty parts and "." are skipped; "a/../b" fails
    // at its second part.
    while (!path.empty()) {
        const size_t end = std::min(path.find('/'), path.size());
        const std::string_view part = path.substr(0, end);
        if (!part.empty() && part != "." && !isPlainName(part)) return false;
        // After the last part there is no "/" to skip, so the length is limited to what is left.
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return true;
}

void reset() {
    setWritablePath(".");
    // Also clears the damage marks and counts as a change of the search paths.
    setSearchPaths({});
}
}  // namespace Files

std::string md5(std::string_view bytes) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    EVP_Digest(bytes.data(), bytes.size(), digest, &length, EVP_md5(), nullptr);
    std::string text;
    for (unsigned i = 0; i < length; ++i) {
        // Each byte gives two digits, the high half first: 0xAF becomes "af".
        text += "0123456789abcdef"[digest[i] >> 4];
        text += "0123456789abcdef"[digest[i] & 15];
    }
    return text;
}
