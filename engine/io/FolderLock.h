#pragma once
// Two windows of the game share the user's files. Who changes one reads it, adds to it and writes it in a turn of his own:
//
//     const Turn turn(file);
//
// It ends with the block. Turns belong to a folder, so none has another inside it.

#include <string>

class FolderLock {
public:
    explicit FolderLock(const std::string& file);
    ~FolderLock();
    FolderLock(const FolderLock&) = delete;

private:
    int folder_ = -1;
};
