#include "engine/io/Turn.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <filesystem>
#include <thread>

namespace {
constexpr int kPatience = 5000;  // milliseconds
}

// Where a folder can't be locked, each writes as it comes, and so does who has waited long enough: the other may be stopped,
// with its turn in hand.
Turn::Turn(const std::string& file) {
    if (file.empty()) return;
    folder_ = ::open(std::filesystem::path(file).parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    const auto taken = [this] { return ::flock(folder_, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; };
    for (int tries = 0; folder_ >= 0 && tries < kPatience && taken(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

Turn::~Turn() {
    if (folder_ >= 0) ::close(folder_);
}
