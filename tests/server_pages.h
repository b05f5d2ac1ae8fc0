#pragma once
// Helpers for tests of the servers' features: short forms of requests, replies and changes to an account.

#include "server/Economy.h"
#include "tests/server_fixture.h"

// Reasons that many refusals give.
constexpr const char *kUsedUp = "今日次数已用完", *kTooFewDiamonds = "钻石不足", *kTaken = "奖励已领取",
                     *kNotDue = "现在还不能领取";

struct ServerPages : ServerFixture {
    // Returns a value as text: "7", "true".
    static std::string read(const Json& value) { return value.isBool() ? value.dump() : value.text(); }
    // Returns these fields of each row in a short form: "1 0, 2 1".
    static std::string fieldsOf(const Json& rows, std::initializer_list<const char*> fields) {
        std::string all;
        for (const Json& row : rows) {
            if (!all.empty()) all += ", ";
            for (const char* field : fields) all += (field == *fields.begin() ? "" : " ") + read(row.at(field));
        }
        return all;
    }
    static Json rowOf(Json rows, const char* field, const Json& is) {
        const Json* found = rows.find(field, is);
        return found ? *found : Json();
    }
    Json data(const std::string& link, Json params = Json::object()) { return ask(link, std::move(params))["data"]; }
    std::string fieldsOfList(const char* link, std::initializer_list<const char*> fields,
                             Json params = Json::object()) {
        return fieldsOf(data(link, std::move(params))["list"], fields);
    }
    // Returns "" if the server accepts the request, and otherwise the message for the player.
    std::string refusal(const char* link, Json params = Json::object()) {
        const Json answer = ask(link, std::move(params));
        return answer["code"] == 0 ? "" : answer["message"].text();
    }
    void setItem(const char* item, int64_t num) { account().ensure("bag").set(item, num); }
    int64_t totalPaid() { return account()["recharge"]["total"].integer(); }  // yuan
    // Spends at least so many diamonds at the wish pool, and returns how many.
    int64_t spend(int64_t diamonds) {
        int64_t spent = 0;
        for (const int64_t price = Economy::amount("wishPool.one"); spent < diamonds; spent += price)
            EXPECT_EQ(refusal("skin_lottery_lottery", {{"type", 1}}), "");
        return spent;
    }
    void setSkins(std::initializer_list<Json> skins) { account().ensure("skins").set("owned", Json::list(skins)); }
    Json playEndless(int length, int kills, int place = 1) {
        ask("fight_start");
        now += 10 * 60'000;
        return ask("settleWJ", {{"len", length}, {"addedLen", length}, {"kill", kills}, {"rank", place}});
    }
};
