/*
 * Passes files and folders that root has created to the owner of the folder around them.
 * `makeFolder` calls itself for missing parents and changes the owner after each creation, so
 * ownership spreads from the nearest existing folder down to the new one.
 */
#include "engine/base/Owner.h"

#include <sys/stat.h>
#include <unistd.h>

#include <filesystem>

namespace fs = std::filesystem;

namespace Owner {
void takeFromFolder(const std::string& path) {
    struct stat made {};
    if (::geteuid() != 0 || ::lstat(path.c_str(), &made) != 0 || made.st_uid != 0) return;
    const std::string folder = fs::path(path).parent_path().string();
    struct stat about {};
    if (::stat(folder.empty() ? "." : folder.c_str(), &about) != 0) return;
    [[maybe_unused]] const int left = ::lchown(path.c_str(), about.st_uid, about.st_gid);
}

bool makeFolder(const std::string& path) {
    std::error_code failed;
    const fs::file_status there = fs::status(path, failed);
    if (there.type() != fs::file_type::not_found) return fs::is_directory(there);
    const fs::path above = fs::path(path).parent_path();
    if (!above.empty() && !makeFolder(above.string())) return false;
    // True only if this call created the folder, so one that appeared in the meantime keeps its
    // owner.
    if (fs::create_directory(path, failed)) takeFromFolder(path);
    return fs::is_directory(path, failed);
}
}  // namespace Owner
