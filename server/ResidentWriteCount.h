#pragma once
// Counts how often the accounts of residents were opened for writing. While the count stays the same, so do the
// accounts, and values computed from them can be cached.

#include <cstdint>

class LocalServer;

struct ResidentWriteCount {
    explicit ResidentWriteCount(LocalServer&) {}
    int64_t count = 0;
};
