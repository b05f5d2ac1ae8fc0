// What was earned and not claimed when its day, round or season ended comes by letter, whoever was there or away meanwhile.

#include "server/Requests.h"
#include "tests/asked_server.h"

namespace {
struct Letters : AskedServer {
    // What the unclaimed letter of this title holds: "gold diamonds item,count;item,count"; "" when there is none.
    std::string letter(const std::string& title) {
        const Json list = ask("mail_index")["data"]["list"];
        std::string held;
        for (const Json& mail : list) {
            if (mail["title"] != title || mail["view_status"] == 2) continue;
            if (!held.empty()) return "twice";
            held = mail["gold"].text() + " " + mail["diamonds"].text() + " ";
            for (const Json& prop : mail["prop"]) held += prop["id"].text() + "," + prop["num"].text() + ";";
        }
        return held;
    }
    void set(const std::string& path, Json value) {
        Json* at = &account();
        for (size_t from = 0, dot; (dot = path.find('.', from)) != path.npos; from = dot + 1)
            at = &at->put(path.substr(from, dot - from));
        at->set(path.substr(path.rfind('.') + 1), std::move(value));
    }
};

struct Earned {
    const char* title;  // of the letter
    int days;           // until it comes
    std::vector<std::pair<const char*, Json>> record;
    const char* held;
};

const Earned kEarned[] = {
    {"赛季通行证奖励", 60, {{"pass.level", 3}, {"pass.king", true}, {"pass.base", Json::list({1})}}, "4000 20 1225,1;"},
    {"长度宝箱奖励",
     1,
     {{"dayTotals.endless.total", 6000},
      {"dayTotals.endless.plain", Json::list({1000})},
      {"dayTotals.survival.total", 500}},
     "600 0 "},
    {"升星福利奖励", 1, {{"starWelfare.day.stars", 3}}, "250 1 "},
    {"升星福利奖励", 31, {{"starWelfare.season.stars", 25}, {"starWelfare.season.plain", Json::list({10})}}, "800 5 "},
};

TEST_F(Letters, BringWhatWasEarnedAndNotClaimed) {
    for (const Earned& row : kEarned)
        for (int periods : {1, 4}) {
            SCOPED_TRACE(row.title + std::to_string(periods));
            server.forget("100001");
            ask("userInfo");
            ask("refresh_hall");
            for (const auto& [path, value] : row.record) set(path, value);
            ask("refresh_hall");
            EXPECT_EQ(letter(row.title), "");
            now += periods * row.days * kDay;
            if (periods == 1) EXPECT_EQ(ask("mail_tips")["data"]["mail_tips"], true);  // the hall has stayed open
            else EXPECT_EQ(ask("userInfo")["data"]["mail_tips"], true);
            EXPECT_EQ(letter(row.title), row.held);
            ask("refresh_hall");
            now += row.days * kDay;
            ask("userInfo");
            EXPECT_EQ(letter(row.title), row.held);
        }
}
}  // namespace
