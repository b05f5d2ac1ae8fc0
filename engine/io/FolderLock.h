#pragma once
// Locks a folder while one of its files is read, changed and written, because two windows of the game may share the
// user's files:
//
//     const FolderLock lock(file);
//
// The lock is released at the end of the block. It holds for the whole folder, so don't lock a second file of that
// folder meanwhile.

#include <string>

class FolderLock {
public:
    explicit FolderLock(const std::string& file);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;

private:
    int folder_ = -1;
};
