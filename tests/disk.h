#pragma once
// Prepares folders and files for tests: a temporary folder, a full disk, and a file that can't be opened.

#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "engine/io/Files.h"

// A temporary folder, into which the game saves its files during the object's lifetime.
class WritableTempFolder {
public:
    WritableTempFolder() {
        char name[] = "/tmp/snake-test-XXXXXX";
        path = std::string(mkdtemp(name)) + "/";
        Files::setWritablePath(path);
    }
    ~WritableTempFolder() {
        Files::reset();
        Files::removeFolder(path);
    }
    std::string path;
};

// During its lifetime, no file can grow beyond `bytes`.
class FullDisk {
public:
    explicit FullDisk(rlim_t bytes) : signal_(std::signal(SIGXFSZ, SIG_IGN)) {
        getrlimit(RLIMIT_FSIZE, &before_);
        const rlimit limit{bytes, before_.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &before_);
        std::signal(SIGXFSZ, signal_);
    }

private:
    rlimit before_{};
    void (*signal_)(int);
};

// During its lifetime, the file can't be opened. Root could still open it. So if root runs the tests, the process
// becomes another user, who then owns the folder and all files in it.
class UnreadableFile {
public:
    explicit UnreadableFile(std::string file) : file_(std::move(file)) {
        chmod(file_.c_str(), 0);
        if (!root_) return;
        constexpr uid_t kOtherUser = 12345;
        const std::filesystem::path folder = std::filesystem::path(file_).parent_path();
        bool given = chown(folder.c_str(), kOtherUser, gid_t(-1)) == 0;
        for (const auto& entry : std::filesystem::directory_iterator(folder))
            given = chown(entry.path().c_str(), kOtherUser, gid_t(-1)) == 0 && given;
        if (!given || seteuid(kOtherUser) != 0) std::abort();
    }
    ~UnreadableFile() {
        if (root_ && seteuid(0) != 0) std::abort();
        if (root_) prctl(PR_SET_DUMPABLE, 1);  // a change of user clears this flag, and the leak sanitizer needs it
        chmod(file_.c_str(), 0600);
    }

private:
    const bool root_ = geteuid() == 0;
    std::string file_;
};
