#pragma once
// Remembers the residents who have just played a match with a player. They count as online for a while, so that the
// player can invite them.

#include <cstdint>
#include <map>
#include <string>

class LocalServer;

struct OnlineAfterMatch {
    explicit OnlineAfterMatch(LocalServer&) {}
    bool has(const std::string& resident, int64_t steadyNow) const {
        const auto found = until.find(resident);
        return found != until.end() && steadyNow < found->second;
    }
    std::map<std::string, int64_t> until = {};  // by resident; in the time of LocalServer::steadyNow
};
