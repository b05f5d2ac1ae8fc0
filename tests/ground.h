/*
 * Lets a test drive a LocalServer by hand inside its own process. Ground hands out options whose
 * clock, timers and log lead back into its own fields, and pass() moves that clock and runs the
 * timers that fall due. ask() gives one HTTP request directly to the server's handler, and link()
 * builds on it for JSON calls. The options keep a pointer to their Ground, so it must outlive the
 * server and stay where it is.
 */
#pragma once
// A server in process that keeps its accounts in a file, and what one asks it by hand.

#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "server/LocalServer.h"
#include "tests/visitor.h"

// With a clock that the test moves.
struct Ground {
    int64_t now = 1'766'400'000'000;
    // Keyed by the due time in milliseconds. Timers with the same key run in the order in which
    // they were added.
    std::multimap<int64_t, std::function<void()>> waiting;
    std::vector<std::string> log;

    ServerOptions options(const std::string& accounts = {}, const std::string& packs = {}) {
        ServerOptions options;
        options.accountFile = accounts;
        options.packFolder = packs;
        options.nowMillis = [this] { return now; };
        options.later = [this](double seconds, std::function<void()> fn) {
            waiting.emplace(now + int64_t(seconds * 1000), std::move(fn));
        };
        options.log = [this](const std::string& line) { log.push_back(line); };
        options.httpPort = 9700;
        options.gamePort = 9701;
        options.chatPort = 9702;
        return options;
    }
    void pass(double seconds) {
        int64_t end = now + int64_t(seconds * 1000);
        while (!waiting.empty() && waiting.begin()->first <= end) {
            now = waiting.begin()->first;
            // The callback is taken out before it runs, because it may add timers itself. Those
            // that fall due before `end` still run in this pass.
            auto fn = std::move(waiting.begin()->second);
            waiting.erase(waiting.begin());
            fn();
        }
        now = end;
    }
};

inline WebReply ask(LocalServer& server, const std::string& method, const std::string& target,
                    const std::string& body = {}) {
    // Status 0 remains if the handler hasn't replied when handleHttp returns.
    WebReply answer{0, "", ""};
    server.handleHttp(method, target, body, [&](WebReply given) {
        answer = std::move(given);
        answer.body = answer.bytes();
    });
    return answer;
}

inline Json link(LocalServer& server, const std::string& name, Json params = Json::object(),
                 const Json& who = identity("a")) {
    params.set("publicParams", who);
    return Json::parse(ask(server, "POST", "/link/" + name, params.dump()).body);
}

struct Folder {
    std::filesystem::path path = std::filesystem::temp_directory_path() / ("server_test_" + std::to_string(getpid()));
    Folder() { std::filesystem::create_directories(path); }
    ~Folder() { std::filesystem::remove_all(path); }
    std::string file(const std::string& name) const { return (path / name).string(); }
    void write(const std::string& name, const std::string& text) const {
        std::filesystem::create_directories((path / name).parent_path());
        std::ofstream(path / name, std::ios::binary) << text;
    }
};
