// The server's rank boards: one world of players, in which the own row and the place in the list agree.
#include <gtest/gtest.h>

#include "server/features/Tiers.h"
#include "server/Players.h"
#include "tests/visitor.h"

namespace {
struct RankBoards : testing::Test {
    int64_t now = 1'766'404'800'000;  // in the evening
    LocalServer server{ServerOptions{.nowMillis = [this] { return now; }, .later = [](double, auto) {}}};
    Json ask(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity("me"));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    // Page by page to the end; the player's row, when it is there.
    Json ownRow(const std::string& link, const char* list, Json params) {
        Json own;
        for (int page = 1;; ++page) {
            params.set("page_num", page);
            const Json reply = ask(link, params);
            if (reply["data"][list].size() == 0) return own;
            for (const Json& row : reply["data"][list])
                if (row["accid"] == "me") own = row;
        }
    }
};

TEST_F(RankBoards, TheOwnPlaceIsThatInTheList) {
    ask("userInfo");
    for (int length : {900, 12000}) {
        addScore(server.account("me"), "endless", length, server.now());
        const Json own = ownRow("daily_rank", "rank", {{"is_province", 0}});
        const Json first = ask("daily_rank", {{"page_num", 1}, {"is_province", 0}})["data"];
        EXPECT_EQ(own["len"], length);
        EXPECT_EQ(own["rank"], first["cur_rank"]);
        EXPECT_EQ(first["max_len"], length);
    }
    EXPECT_GT(ask("daily_rank", {{"page_num", 1}})["data"]["cur_reward"]["gold"].integer(), 0);
}

TEST_F(RankBoards, WhoMovesIsRankedThere) {
    ask("userInfo");
    addScore(server.account("me"), "charm", 500, server.now());
    const Json params{{"list_type", 1}, {"rank_type", "total"}, {"is_province", 1}};
    EXPECT_EQ(ask("meili_shouhu_rank", params)["data"]["province"], "上海");  // for who hasn't told a place
    EXPECT_EQ(ownRow("meili_shouhu_rank", "rank", params)["val"], 500);
    EXPECT_EQ(ask("change_location", {{"new_province", "火星"}})["code"], 404);
    for (const char* province : {"西藏", "广东"}) {
        EXPECT_EQ(ask("change_location", {{"new_province", province}})["code"], 0);
        EXPECT_EQ(ask("meili_shouhu_rank", params)["data"]["province"], province);
        EXPECT_EQ(ownRow("meili_shouhu_rank", "rank", params)["val"], 500);
    }
    EXPECT_EQ(ask("userInfo")["data"]["location"]["province"], "");  // the profile's address is another matter
}

TEST_F(RankBoards, ADaysPlaceIsPaidOnceByMail) {
    ask("userInfo");
    for (const char* board : {"survival", "charm"}) addScore(server.account("me"), board, 500'000, now);
    auto letters = [&] {  // what both places bring lies in one
        int count = 0;
        const Json list = ask("mail_index");
        for (const Json& mail : list["data"]["list"])
            count += mail["title"] == "排行榜奖励" && mail["gold"] == 2000 + 1000 && mail["diamonds"] == 30;
        return count;
    };
    ask("userInfo");
    EXPECT_EQ(letters(), 0);
    now += 86'400'000;
    for (int login : {1, 2}) {
        ask("userInfo");
        EXPECT_EQ(letters(), 1) << "after login " << login;
    }
}

TEST_F(RankBoards, AnEndlessPlaceIsToldOnceInTheHall) {
    ask("userInfo");
    addScore(server.account("me"), "endless", 50000, now);
    const int64_t before = ask("userInfo")["data"]["gold"].integer();
    now += 86'400'000;
    EXPECT_EQ(ask("userInfo")["data"]["gold"], before + 2000);
    Json seen = Json::object();
    for (int lost : {1, 0}) {  // the first answer never comes
        const Json told = ask("refresh_hall", {{"rankSeen", seen}})["data"]["endless_rank_rewad"]["daily"];
        EXPECT_EQ(told["gold"], 2000);
        if (!lost) seen.set("daily", told["of"]);
    }
    EXPECT_FALSE(ask("refresh_hall", {{"rankSeen", seen}})["data"]["endless_rank_rewad"].isSet());
    EXPECT_FALSE(server.readAccount("me").has("rankWon"));
    EXPECT_EQ(ask("userInfo")["data"]["gold"], before + 2000);
}

// A phone may be put away in the evening, and taken up in a match.
TEST_F(RankBoards, WhoPlaysOnPastMidnightIsPaidForTheDayBefore) {
    ask("userInfo");
    for (const char* board : {"endless", "survival"}) addScore(server.account("me"), board, 50000, now);
    now += 86'400'000;
    for (const char* board : {"endless", "survival"}) addScore(server.account("me"), board, 105, now);
    EXPECT_EQ(ask("refresh_hall")["data"]["endless_rank_rewad"]["daily"]["gold"], 2000);
    int letters = 0;
    const Json list = ask("mail_index");
    for (const Json& mail : list["data"]["list"]) letters += mail["title"] == "排行榜奖励";
    EXPECT_EQ(letters, 1);
    EXPECT_EQ(scoreOf(server, "me", "endless", Period::day), 105);
}

TEST_F(RankBoards, ASeasonsPlaceIsPaidOnceByMail) {
    ask("userInfo");
    server.account("me").ensure("rank").set("stars", 900).set("season", 2);
    for (int login : {1, 2}) {
        ask("userInfo");
        int letters = 0;
        const Json list = ask("mail_index");
        for (const Json& mail : list["data"]["list"])
            letters += mail["title"] == "排位赛季榜奖励" && mail["gold"] == 5000;
        EXPECT_EQ(letters, 1) << "after login " << login;
    }
}

// By then, the residents have begun the next season with fewer stars.
TEST_F(RankBoards, ASeasonsPlaceIsThatOfItsEndHoweverLateItIsPaid) {
    ask("userInfo");
    ask("refresh_hall");
    server.account("me").ensure("rank").set("stars", 62);
    server.account("better").ensure("rank").set("stars", 63);
    now = periodEnd(Period::month, now) - 1;
    const int64_t place = standings(server, "teamStars").placeOf("me");
    now += 5 * 86'400'000;
    EXPECT_LT(standings(server, "teamStars").placeOf("me"), place);
    for (int login : {1, 2}) {
        ask("userInfo");
        std::string letters;
        const Json list = ask("mail_index");
        for (const Json& mail : list["data"]["list"])
            if (mail["title"] == "排位赛季榜奖励") letters += mail["content"].text();
        EXPECT_TRUE(letters.ends_with("：第" + std::to_string(place) + "名")) << letters;
        EXPECT_EQ(letters.find("名次"), letters.rfind("名次")) << "after login " << login;
    }
    server.account("better").ensure("rank").set("stars", 42);  // has begun the new season first
    EXPECT_EQ(ask("receive_season_reward")["code"], 0);
    EXPECT_EQ(ask("team_pattern")["data"]["historySeason"][0]["rank"], place);
}

TEST_F(RankBoards, AnAccountThatNoLongerExistsHasTheFirstStar) {
    for (const char* accid : {"stranger", "2000999"}) EXPECT_EQ(tierOf(server, accid), tierOf(1)) << accid;
}

TEST_F(RankBoards, ResidentsPlayEachSeasonByThePlayersRules) {
    for (const auto& [board, starsAfter] :
         {std::pair{"teamStars", &starsAfterSeason}, {"blackHole", &blackHoleStarsAfterSeason}}) {
        SCOPED_TRACE(board);
        std::set<int64_t> leaders;
        for (int64_t month = periodAt(Period::month, now), last = month + 12; month < last; ++month) {
            const int64_t before = lastMomentOf(Period::month, month - 1);
            const std::vector<int64_t> left = simulatedScores(board, Period::all, before),
                                       start = simulatedScores(board, Period::all, before + 1),
                                       end = simulatedScores(board, Period::all, lastMomentOf(Period::month, month));
            int climbed = 0;
            for (size_t i = 0; i < kResidents; ++i) {
                EXPECT_EQ(start[i], starsAfter(left[i])) << "resident " << i + 1;
                climbed += end[i] > start[i];
            }
            EXPECT_GT(climbed, kResidents / 2);
            leaders.insert(std::ranges::max_element(end) - end.begin());
        }
        EXPECT_GT(leaders.size(), 2u);
    }
}

TEST_F(RankBoards, EachShowsWhatWasDoneForItTheBestFirst) {
    ask("userInfo");
    const struct {
        const char *board, *link;
        Json which;
        int done;  // points, or seconds
    } cases[] = {{"charm", "meili_shouhu_rank", {{"list_type", 1}}, 900'001},
                 {"guard", "meili_shouhu_rank", {{"list_type", 2}}, 900'002},
                 {"survival", "meili_shouhu_rank", {{"list_type", 3}}, 900'003},
                 {"melee0", "big_fight_rankInfo", {{"gear", 0}}, 20},
                 {"melee1", "big_fight_rankInfo", {{"gear", 1}}, 21},
                 {"melee2", "big_fight_rankInfo", {{"gear", 2}}, 22},
                 {"baping", "baping_fight_rankInfo", {{"model", "baping"}}, 23},
                 {"pipeline", "baping_fight_rankInfo", {{"model", "pipeline"}}, 24}};
    const auto timed = [](const auto& one) { return one.done < 100; };
    for (const auto& one : cases)
        addScore(server.account("me"), one.board, timed(one) ? speedOf(one.done) : one.done, server.now());
    for (const auto& one : cases) {
        SCOPED_TRACE(one.board);
        Json params = one.which;
        const Json data = ask(one.link, params.set("type", "daily").set("rank_type", "daily"))["data"];
        const char* field = timed(one) ? "gameTime" : "val";
        EXPECT_EQ(data["rank"][0]["accid"], "me");
        EXPECT_EQ(data["rank"][0][field], one.done);
        EXPECT_EQ(data[timed(one) ? "cur_gameTime" : "max_val"], one.done);
        EXPECT_EQ(data["rank"][1][field].integer() > one.done, timed(one));
    }
}
}  // namespace
