/*
 * Takes paths apart as plain text, and asks Files or stat about what is on the disk.
 * getFileDirectory tells a file from a folder just by a dot in the path, and createDirectory,
 * fullPathForDir and listDirRecursively build on that rule. Failures come back as an empty result,
 * false or 0, but getFileLastModifyTime throws for a relative path.
 */
#include "src/base/io/FileUtils.h"

#include <sys/stat.h>

#include <algorithm>
#include <stdexcept>

#include "engine/base/Log.h"
#include "engine/io/Files.h"
#include "src/base/texts/Text.h"

namespace {
bool isNameCharacter(char c) {
    return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || c == '+' ||
           c == '-';
}
}  // namespace

namespace FileUtils {
std::string removeFileSuffix(const std::string& filename) { return filename.substr(0, filename.rfind('.')); }

// The folder is cut off first, so a dot in it doesn't matter here: a.b/c gives c. Without a slash,
// npos + 1 wraps to 0 and the whole name is kept.
std::string getFileBaseName(const std::string& filePath) {
    return removeFileSuffix(filePath.substr(filePath.rfind('/') + 1));
}

std::string getFileDirectory(const std::string& filePath) {
    if (filePath.find('.') == filePath.npos) return filePath;
    // A trailing "../" or "./" is cut off, not resolved: a/b/../ gives a/b/.
    if (filePath.ends_with("../")) return filePath.substr(0, filePath.size() - 3);
    if (filePath.ends_with("./")) return filePath.substr(0, filePath.size() - 2);
    return filePath.substr(0, filePath.rfind('/') + 1);
}

bool createDirectory(const std::string& filePath) {
    std::string folder = getFileDirectory(filePath);
    // A bare name such as c.txt has an empty folder, so nothing is created and the result is
    // false.
    return !folder.empty() && Files::makeFolder(folder);
}

std::string fullPathForDir(const std::string& dirPath) {
    std::string file = Files::fullPath(dirPath);
    if (!file.empty()) return getFileDirectory(file);
    // The search path and dirPath are joined without a slash between them, so one of them has to
    // supply it.
    for (const std::string& folder : Files::searchPaths()) {
        if (Files::isFolder(folder + dirPath)) return folder + dirPath;
    }
    return {};
}

std::vector<std::string> listFilesRecursively(const std::string& dirPath) {
    std::vector<std::string> files;
    if (dirPath.empty() || !Files::isFolder(dirPath)) return files;
    std::string folder = dirPath.ends_with('/') ? dirPath : dirPath + "/";
    for (const std::string& name : Files::list(dirPath)) {
        // Folders are recognised by their trailing slash. Entries such as "./" and "../" fail the
        // name test, which keeps the recursion from entering the same folder again or climbing to
        // its parent.
        if (name.size() > 1 && name.ends_with('/') && isNameCharacter(name[name.size() - 2])) {
            std::vector<std::string> inner = listFilesRecursively(folder + name);
            files.insert(files.end(), inner.begin(), inner.end());
        } else {
            files.push_back(folder + name);
        }
    }
    return files;
}

std::vector<std::string> listDirRecursively(const std::string& dirPath) {
    std::vector<std::string> folders;
    for (const std::string& file : listFilesRecursively(dirPath)) {
        std::string folder = getFileDirectory(file);
        if (!folder.empty() && std::find(folders.begin(), folders.end(), folder) == folders.end()) {
            folders.push_back(folder);
        }
    }
    return folders;
}

bool replaceFileString(const std::string& filePath, const std::string& oldStr, const std::string& newStr) {
    std::string path = Files::fullPath(filePath);
    std::optional<std::string> text = path.empty() ? std::nullopt : Files::read(path);
    if (!text) return false;
    if (Files::write(path, AM::replaceStr(*text, oldStr, newStr))) return true;
    Log::warn("FileUtils.replaceFileString failed:" + filePath);
    return false;
}

std::vector<std::string> parseAtlasPngFiles(const std::string& filePath) {
    constexpr std::string_view kEnding = ".png";
    std::string text = Files::read(filePath).value_or("");
    std::vector<std::string> pages;
    // `end` is where the previous name stopped, and the walk backwards can't pass it: "a.pngb.png"
    // gives a.png and b.png. A slash stops the walk too, so ui/a.png gives a.png. A bare ".png" is
    // skipped.
    for (size_t at = 0, end = 0; (at = text.find(kEnding, end)) != text.npos;) {
        size_t from = at;
        while (from > end && (isNameCharacter(text[from - 1]) || text[from - 1] == '.')) --from;
        end = at + kEnding.size();
        if (from < at) pages.push_back(text.substr(from, end - from));
    }
    return pages;
}

int64_t getFileLastModifyTime(const std::string& filePath) {
    // An empty path passes this check, but stat fails on it, so it ends with the warning and 0.
    if (!filePath.empty() && filePath[0] != '/') throw std::invalid_argument(filePath + " is not absolutePath");
    struct stat about {};
    if (stat(filePath.c_str(), &about) == 0) return about.st_ctime;
    Log::warn("getFileLastModifyTime failed:" + filePath);
    return 0;
}
}  // namespace FileUtils
