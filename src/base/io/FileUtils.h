#pragma once
// Functions for paths, and lists of files. To read and write files, use Files (engine/io/Files.h).

#include <string>
#include <vector>

#include "engine/draw/Pictures.h"

namespace FileUtils {
// These two cut at the last dot, even if it belongs to a folder.
std::string removeFileSuffix(const std::string& filename);  // a/b/c.txt: a/b/c
std::string getFileBaseName(const std::string& filePath);   // a/b/c.txt: c
// a/b/c.txt: a/b/. A path without a dot counts as a folder and is returned as it is.
std::string getFileDirectory(const std::string& filePath);
bool createDirectory(const std::string& filePath);       // creates the file's folder
std::string fullPathForDir(const std::string& dirPath);  // looks in all search paths; empty if there is none

// All files in a folder and its subfolders. A subfolder whose name doesn't end in a letter, a digit, "_", "+" or "-" is
// listed without its files.
std::vector<std::string> listFilesRecursively(const std::string& dirPath);
std::vector<std::string> listDirRecursively(const std::string& dirPath);  // the folders of these files

bool replaceFileString(const std::string& filePath, const std::string& oldStr, const std::string& newStr);
std::vector<std::string> parseAtlasPngFiles(const std::string& filePath);  // the .png files that an atlas names
// The last change of the file or its attributes, in seconds since 1970. 0 if unknown. Needs an absolute path.
int64_t getFileLastModifyTime(const std::string& filePath);

// Whether a loaded texture sheet has this picture.
inline bool judgeIsInPlist(const std::string& name) { return Pictures::isFrameLoaded(name); }
}  // namespace FileUtils
