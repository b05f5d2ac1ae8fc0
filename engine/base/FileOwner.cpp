/*
 * Passes what root has created to the owner of the enclosing folder, and tells a file closed by
 * its permissions from one that is absent. `makeFolder` creates the outermost missing parent
 * first, so a new folder takes over the owner that its parent has just received.
 */
#include "engine/base/FileOwner.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <stdexcept>

namespace fs = std::filesystem;

namespace FileOwner {
void inheritFromFolder(const std::string& path) {
    struct stat file {};
    if (::geteuid() != 0 || ::lstat(path.c_str(), &file) != 0 || file.st_uid != 0) return;
    const std::string folder = fs::path(path).parent_path().string();
    struct stat folderInfo {};
    if (::stat(folder.empty() ? "." : folder.c_str(), &folderInfo) != 0) return;
    [[maybe_unused]] const int ignored = ::lchown(path.c_str(), folderInfo.st_uid, folderInfo.st_gid);
}

bool makeFolder(const std::string& path) {
    std::error_code failed;
    const fs::file_status status = fs::status(path, failed);
    // A file that already has this name gives false and is left alone.
    if (status.type() != fs::file_type::not_found) return fs::is_directory(status);
    const fs::path parent = fs::path(path).parent_path();
    if (!parent.empty() && !makeFolder(parent.string())) return false;
    if (fs::create_directory(path, failed)) inheritFromFolder(path);
    return fs::is_directory(path, failed);
}

void requireAccess(const std::string& path) {
    // Without O_NONBLOCK, opening a named pipe would wait until something writes to it.
    const int file = ::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_CLOEXEC);
    if (file >= 0) ::close(file);
    else if (errno == EACCES || errno == EPERM)
        throw std::runtime_error(path + " cannot be opened: " + std::strerror(errno));
}
}  // namespace FileOwner
