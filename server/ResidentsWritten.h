#pragma once
// How often somebody has got a resident's record to write into it. While it stays the same, so do their records.

#include <cstdint>

class LocalServer;

struct ResidentsWritten {
    explicit ResidentsWritten(LocalServer&) {}
    int64_t times = 0;
};
