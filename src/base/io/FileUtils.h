#pragma once
// Path rules, listings and a few questions about files, on top of Files, which reads and writes them.

#include <string>
#include <vector>

#include "engine/draw/Pictures.h"

namespace FileUtils {
// The last dot and the last slash count, wherever they stand.
std::string removeFileSuffix(const std::string& filename);  // a/b/c.txt: a/b/c
std::string getFileBaseName(const std::string& filePath);   // a/b/c.txt: c
// a/b/c.txt: a/b/. A path without any dot is a folder itself; "" for a bare file name.
std::string getFileDirectory(const std::string& filePath);
bool createDirectory(const std::string& filePath);       // the one that the file stands in
std::string fullPathForDir(const std::string& dirPath);  // through the search paths; "" when there is none

// Everything below a folder. A folder named in other than letters, digits, "_", "+" and "-" at its end is listed
// itself, without what it holds.
std::vector<std::string> listFilesRecursively(const std::string& dirPath);
std::vector<std::string> listDirRecursively(const std::string& dirPath);  // the folders of these files

bool replaceFileString(const std::string& filePath, const std::string& oldStr, const std::string& newStr);
std::vector<std::string> parseAtlasPngFiles(const std::string& filePath);  // the pages that an atlas text names
int64_t getFileLastModifyTime(const std::string& filePath);  // of an absolute path, in seconds; 0: unknown

inline bool judgeIsInPlist(const std::string& name) { return Pictures::frameLoaded(name); }  // in a loaded sheet
}  // namespace FileUtils
