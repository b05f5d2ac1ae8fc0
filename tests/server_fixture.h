#pragma once
// Tests the servers without a game. Sends links like the game does. The time changes only when a test changes it.

#include <gtest/gtest.h>

#include "server/LocalServer.h"

struct ServerFixture : testing::Test {
    static constexpr int64_t kDay = 24 * 3600'000;
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};

    Json ask(const std::string& link, Json params = Json::object(), const std::string& accid = "100001") {
        params.set("publicParams", {{"ttaccid", accid}, {"login_token", accid}});
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    Json& account(const std::string& accid = "100001") { return server.account(accid); }
    // Sets a field of the first player's account, such as "pass.level".
    void set(const std::string& path, Json value) {
        Json* at = &account();
        for (size_t from = 0, dot; (dot = path.find('.', from)) != path.npos; from = dot + 1)
            at = &at->ensure(path.substr(from, dot - from));
        at->set(path.substr(path.rfind('.') + 1), std::move(value));
    }
    int64_t wallet(const char* what) { return account()["wallet"][what].integer(); }
    int64_t itemCount(int item) { return account()["bag"][std::to_string(item)].integer(); }
};
