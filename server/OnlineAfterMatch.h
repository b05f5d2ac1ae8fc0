#pragma once
// Residents who have just played with somebody. They count as online for a while, so that they can be invited.

#include <cstdint>
#include <map>
#include <string>

class LocalServer;

struct OnlineAfterMatch {
    explicit OnlineAfterMatch(LocalServer&) {}
    bool has(const std::string& resident, int64_t steady) const {
        const auto found = until.find(resident);
        return found != until.end() && steady < found->second;
    }
    std::map<std::string, int64_t> until = {};  // by resident, in the server's steady time
};
