#pragma once
// A folder of its own for a test, a disk that is full, and a file that is somebody else's.

#include <sys/prctl.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>
#include <csignal>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "engine/io/Files.h"

class OwnFolder {
public:
    OwnFolder() {
        char name[] = "/tmp/snake-test-XXXXXX";
        path = std::string(mkdtemp(name)) + "/";
        Files::setWritablePath(path);
    }
    ~OwnFolder() {
        Files::reset();
        Files::removeFolder(path);
    }
    std::string path;
};

// While it lives, no file can grow beyond `bytes`.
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

// While it lives, nobody may open the file. Root always may, so who runs the tests as root is another meanwhile, whose the
// folder is with all in it.
class ClosedFile {
public:
    explicit ClosedFile(std::string file) : file_(std::move(file)) {
        chmod(file_.c_str(), 0);
        if (!root_) return;
        constexpr uid_t kSomebody = 12345;
        const std::filesystem::path folder = std::filesystem::path(file_).parent_path();
        bool given = chown(folder.c_str(), kSomebody, gid_t(-1)) == 0;
        for (const auto& one : std::filesystem::directory_iterator(folder))
            given = chown(one.path().c_str(), kSomebody, gid_t(-1)) == 0 && given;
        if (!given || seteuid(kSomebody) != 0) std::abort();
    }
    ~ClosedFile() {
        if (root_ && seteuid(0) != 0) std::abort();
        if (root_) prctl(PR_SET_DUMPABLE, 1);  // the search for leaks asks for it, and it ends with a change of user
        chmod(file_.c_str(), 0600);
    }

private:
    const bool root_ = geteuid() == 0;
    std::string file_;
};
