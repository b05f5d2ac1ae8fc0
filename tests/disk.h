#pragma once
// A folder of its own for a test, and a disk that is full.

#include <sys/resource.h>
#include <csignal>
#include <cstdlib>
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
