#pragma once
// A server without a game, for tests. Its time passes only when a test lets it pass.

#include <gtest/gtest.h>

#include "server/Residents.h"
#include "tests/test_client.h"

constexpr int64_t kMinute = 60'000, kHour = 60 * kMinute, kDay = 24 * kHour;

struct TimedServer : testing::Test {
    int64_t now = 1'766'404'800'000;  // 8 p.m. in China
    std::multimap<int64_t, std::function<void()>> timers;
    std::string file;  // with the accounts; "": in memory only
    std::unique_ptr<LocalServer> server = open();

    std::unique_ptr<LocalServer> open() {
        return std::make_unique<LocalServer>(
            ServerOptions{.accountFile = file,
                          .nowMillis = [this] { return now; },
                          .later = [this](double seconds,
                                          auto fn) { timers.emplace(now + int64_t(seconds * 1000), std::move(fn)); }});
    }
    // Lets time pass, and runs the timers that are due.
    void advance(int64_t millis) {
        const int64_t end = now + millis;
        while (!timers.empty() && timers.begin()->first <= end) {
            auto timer = timers.extract(timers.begin());
            now = std::max(now, timer.key());
            timer.mapped()();
        }
        now = end;
    }
    Json ask(const std::string& link, Json params = Json::object(), const std::string& accid = "me") {
        params.set("publicParams", identity(accid));
        Json reply;
        server->handleHttp("POST", "/link/" + link, params.dump(),
                           [&](WebReply httpReply) { reply = Json::parse(httpReply.body); });
        return reply["data"];
    }
    // Returns the first resident for whom `matches` returns true.
    Resident findResident(const std::function<bool(const Resident&)>& matches) {
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
            if (matches(resident)) return resident;
        return {};
    }
};
