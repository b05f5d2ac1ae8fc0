#pragma once
// Keeps the scripts that change what the server does with requests (`ServerScript`), for tests and play scripts.

#include <deque>
#include <map>
#include <string>

#include "server/LocalServer.h"

class ServerScripts {
public:
    void add(const std::string& linkOrMessage, ServerScript script);
    void clear() { scripts_.clear(); }
    // Returns the script for this request, and counts the request. Without a script, returns one that changes nothing.
    ServerScript take(const std::string& linkOrMessage);

private:
    std::map<std::string, std::deque<ServerScript>> scripts_;  // those of one link or message run in order
};
