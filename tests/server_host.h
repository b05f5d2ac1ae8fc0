#pragma once
// Runs a server inside a test, with a clock that the test controls, and sends it requests.

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "server/LocalServer.h"
#include "tests/test_client.h"

// Provides the options of a server: its files, its clock and its log.
struct ServerHost {
    int64_t now = 1'766'400'000'000;
    std::multimap<int64_t, std::function<void()>> timers;
    std::vector<std::string> log;

    ServerOptions options(const std::string& accounts = {}, const std::string& packs = {}) {
        ServerOptions options;
        options.accountFile = accounts;
        options.packFolder = packs;
        options.nowMillis = [this] { return now; };
        options.later = [this](double seconds, std::function<void()> fn) {
            timers.emplace(now + int64_t(seconds * 1000), std::move(fn));
        };
        options.log = [this](const std::string& line) { log.push_back(line); };
        options.httpPort = 9700;
        options.gamePort = 9701;
        options.chatPort = 9702;
        return options;
    }
    // Moves the clock on and runs the timers that end in the meantime.
    void advance(double seconds) {
        int64_t end = now + int64_t(seconds * 1000);
        while (!timers.empty() && timers.begin()->first <= end) {
            now = timers.begin()->first;
            auto fn = std::move(timers.begin()->second);
            timers.erase(timers.begin());
            fn();
        }
        now = end;
    }
};

inline WebReply request(LocalServer& server, const std::string& method, const std::string& target,
                        const std::string& body = {}) {
    WebReply reply{0, "", ""};
    server.handleHttp(method, target, body, [&](WebReply answer) {
        reply = std::move(answer);
        reply.body = reply.bytes();
    });
    return reply;
}

// Calls a link as the game does.
inline Json callLink(LocalServer& server, const std::string& name, Json params = Json::object(),
                     const Json& player = identity("a")) {
    params.set("publicParams", player);
    return Json::parse(request(server, "POST", "/link/" + name, params.dump()).body);
}

// A temporary folder, which is removed at the end.
struct TempFolder {
    std::filesystem::path path = std::filesystem::temp_directory_path() / ("server_test_" + std::to_string(getpid()));
    TempFolder() { std::filesystem::create_directories(path); }
    ~TempFolder() { std::filesystem::remove_all(path); }
    std::string file(const std::string& name) const { return (path / name).string(); }
    void write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories((path / name).parent_path());
        std::ofstream(path / name, std::ios::binary) << text;
    }
};
