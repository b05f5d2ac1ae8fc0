#include "engine/io/FolderLock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

namespace {
constexpr int kMaxWaitMillis = 5000;
}

// Returns without the lock if the folder can't be locked, or after five seconds: another window may have been stopped
// while it held the lock.
FolderLock::FolderLock(const std::string& file) {
    if (file.empty()) return;
    folder_ = ::open(std::filesystem::path(file).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const auto isLockedByOther = [this] { return ::flock(folder_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
    for (int tries = 0; folder_ >= 0 && tries < kMaxWaitMillis && isLockedByOther(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

FolderLock::~FolderLock() {
    if (folder_ >= 0) ::close(folder_);
}
