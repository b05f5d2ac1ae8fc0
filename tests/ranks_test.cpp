// Tests the server's rank boards: the player's own row and place, and the rewards for places.
#include <gtest/gtest.h>

#include "server/features/Tiers.h"
#include "server/Players.h"
#include "tests/test_client.h"

namespace {
// Runs a server inside the test process, feeds it HTTP requests through handleHttp and checks its
// rank boards and their rewards. The server takes its time from the field now, so a test ends a
// day or a season by changing that number. Delayed tasks are dropped, because later does nothing.
// Scores and stars are written straight into the server with addScore or account, and then read
// back through links such as daily_rank, mail_index and refresh_hall, as the player "me". Where a
// test checks rewards, a second login shows that nothing is paid twice.
struct RankBoards : testing::Test {
    // Has to stay above server: members are initialised in this order, and the server's clock
    // reads this field. It is noon in UTC, so 8 p.m. at UTC+8, and adding whole days keeps the
    // hour.
    int64_t now = 1'766'404'800'000;  // 8 p.m.
    LocalServer server{ServerOptions{.nowMillis = [this] { return now; }, .later = [](double, auto) {}}};
    Json ask(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity("me"));
        Json reply;
        // The reply must arrive before handleHttp returns, since the callback writes into a local
        // variable by reference.
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply httpReply) { reply = Json::parse(httpReply.body); });
        return reply;
    }
    // Reads all pages and returns the player's row; absent if no page has it.
    Json ownRow(const std::string& link, const char* list, Json params) {
        Json own;
        // Ends at the first page without rows, so a link that ignored page_num would keep this
        // loop running for ever.
        for (int page = 1;; ++page) {
            params.set("page_num", page);
            const Json reply = ask(link, params);
            if (reply["data"][list].size() == 0) return own;
            for (const Json& row : reply["data"][list])
                if (row["accid"] == "me") own = row;
        }
    }
};

TEST_F(RankBoards, OwnPlaceMatchesTheList) {
    ask("userInfo");
    // The second score is higher and falls on the same day, so it must replace the first as the
    // best one: max_len goes from 900 to 12000.
    for (int length : {900, 12000}) {
        addScore(server.account("me"), "endless", length, server.now());
        const Json own = ownRow("daily_rank", "rank", {{"is_province", 0}});
        const Json first = ask("daily_rank", {{"page_num", 1}, {"is_province", 0}})["data"];
        EXPECT_EQ(own["len"], length);
        // The place in the head of page 1 and the place in the player's own row must agree, even
        // if that row is on a later page.
        EXPECT_EQ(own["rank"], first["cur_rank"]);
        EXPECT_EQ(first["max_len"], length);
    }
    EXPECT_GT(ask("daily_rank", {{"page_num", 1}})["data"]["cur_reward"]["gold"].integer(), 0);
}

TEST_F(RankBoards, PlayersCanChangeTheirProvince) {
    ask("userInfo");
    addScore(server.account("me"), "charm", 500, server.now());
    const Json params{{"list_type", 1}, {"rank_type", "total"}, {"is_province", 1}};
    EXPECT_EQ(ask("meili_shouhu_rank", params)["data"]["province"], "上海");  // by default
    EXPECT_EQ(ownRow("meili_shouhu_rank", "rank", params)["val"], 500);
    EXPECT_EQ(ask("change_location", {{"new_province", "火星"}})["code"], 404);
    // The score moves with the player: after each change, the board of the new province has the
    // same 500 points.
    for (const char* province : {"西藏", "广东"}) {
        EXPECT_EQ(ask("change_location", {{"new_province", province}})["code"], 0);
        EXPECT_EQ(ask("meili_shouhu_rank", params)["data"]["province"], province);
        EXPECT_EQ(ownRow("meili_shouhu_rank", "rank", params)["val"], 500);
    }
    EXPECT_EQ(ask("userInfo")["data"]["location"]["province"], "");  // the profile has its own address
}

TEST_F(RankBoards, PlacesOfADayArePaidInOneMail) {
    ask("userInfo");
    for (const char* board : {"survival", "charm"}) addScore(server.account("me"), board, 500'000, now);
    auto mailCount = [&] {  // one mail has the rewards of both boards
        int count = 0;
        const Json list = ask("mail_index");
        for (const Json& mail : list["data"]["list"])
            count += mail["title"] == "排行榜奖励" && mail["gold"] == 2000 + 1000 && mail["diamonds"] == 30;
        return count;
    };
    // The day isn't over yet, so this login must not pay anything.
    ask("userInfo");
    EXPECT_EQ(mailCount(), 0);
    now += 86'400'000;
    // The first login after midnight sends the mail, and the second must not send another. Two
    // mails of 2000 and 1000 gold would fail too, as the count asks for 3000 in one.
    for (int login : {1, 2}) {
        ask("userInfo");
        EXPECT_EQ(mailCount(), 1) << "after login " << login;
    }
}

TEST_F(RankBoards, EndlessRewardIsShownUntilTheGameConfirmsIt) {
    ask("userInfo");
    addScore(server.account("me"), "endless", 50000, now);
    // Read before the day ends, so this balance doesn't include the reward. The first login of the
    // next day adds 2000 gold at once; the hall only shows it afterwards.
    const int64_t before = ask("userInfo")["data"]["gold"].integer();
    now += 86'400'000;
    EXPECT_EQ(ask("userInfo")["data"]["gold"], before + 2000);
    Json seen = Json::object();
    for (int isLost : {1, 0}) {  // the first reply is lost
        const Json reward = ask("refresh_hall", {{"rankSeen", seen}})["data"]["endless_rank_rewad"]["daily"];
        EXPECT_EQ(reward["gold"], 2000);
        // In the first pass seen stays empty, so the second request is the same as the first and
        // must get the reward again. Only then does seen name the day that the reward is for,
        // which confirms it.
        if (!isLost) seen.set("daily", reward["of"]);
    }
    EXPECT_FALSE(ask("refresh_hall", {{"rankSeen", seen}})["data"]["endless_rank_rewad"].isSet());
    EXPECT_FALSE(server.readAccount("me").has("rankWon"));
    // The reward was shown twice but paid once.
    EXPECT_EQ(ask("userInfo")["data"]["gold"], before + 2000);
}

// A player may leave the game open in the evening, and continue with a match on the next day.
TEST_F(RankBoards, PaysForTheLastDayEvenIfAMatchIsPlayedFirst) {
    ask("userInfo");
    for (const char* board : {"endless", "survival"}) addScore(server.account("me"), board, 50000, now);
    now += 86'400'000;
    // No login comes between the days, so the new score of 105 arrives while the place for 50000
    // is still unpaid. It must not overwrite what the payment needs.
    for (const char* board : {"endless", "survival"}) addScore(server.account("me"), board, 105, now);
    EXPECT_EQ(ask("refresh_hall")["data"]["endless_rank_rewad"]["daily"]["gold"], 2000);
    int mailCount = 0;
    const Json list = ask("mail_index");
    for (const Json& mail : list["data"]["list"]) mailCount += mail["title"] == "排行榜奖励";
    EXPECT_EQ(mailCount, 1);
    // The new day begins from its own match: 105, neither 50000 nor the sum.
    EXPECT_EQ(scoreOf(server, "me", "endless", Period::day), 105);
}

TEST_F(RankBoards, PlaceOfASeasonIsPaidOnceByMail) {
    ask("userInfo");
    // The clock stands still in this test. The login itself must notice that the stored season 2
    // is over and pay for its 900 stars.
    server.account("me").ensure("rank").set("stars", 900).set("season", 2);
    for (int login : {1, 2}) {
        ask("userInfo");
        int mailCount = 0;
        const Json list = ask("mail_index");
        for (const Json& mail : list["data"]["list"])
            mailCount += mail["title"] == "排位赛季榜奖励" && mail["gold"] == 5000;
        EXPECT_EQ(mailCount, 1) << "after login " << login;
    }
}

// When the place is paid, residents have already begun the next season with fewer stars.
TEST_F(RankBoards, PlaceOfASeasonIsTheOneAtItsEnd) {
    ask("userInfo");
    ask("refresh_hall");
    server.account("me").ensure("rank").set("stars", 62);
    server.account("better").ensure("rank").set("stars", 63);
    // The last millisecond of the month. The place is taken here, while "better" is still one star
    // ahead, 63 to 62.
    now = periodEnd(Period::month, now) - 1;
    const int64_t place = standings(server, "teamStars").placeOf("me");
    now += 5 * 86'400'000;
    // Makes sure that the place has changed by now. Otherwise the test couldn't tell the place at
    // the end of the season from the current one.
    EXPECT_LT(standings(server, "teamStars").placeOf("me"), place);
    for (int login : {1, 2}) {
        ask("userInfo");
        std::string mailText;
        const Json list = ask("mail_index");
        for (const Json& mail : list["data"]["list"])
            if (mail["title"] == "排位赛季榜奖励") mailText += mail["content"].text();
        EXPECT_TRUE(mailText.ends_with("：第" + std::to_string(place) + "名")) << mailText;
        // The texts of all matching mails are joined, so a second mail would repeat this word, and
        // the first and last positions would differ.
        EXPECT_EQ(mailText.find("名次"), mailText.rfind("名次")) << "after login " << login;
    }
    // Now "better" is behind the player's 62 stars. A history computed from today's stars would
    // show another place than the one that was paid.
    server.account("better").ensure("rank").set("stars", 42);  // has already begun the new season
    EXPECT_EQ(ask("receive_season_reward")["code"], 0);
    EXPECT_EQ(ask("team_pattern")["data"]["historySeason"][0]["rank"], place);
}

TEST_F(RankBoards, DeletedAccountsHaveTheFirstStar) {
    // No test data exists for these two ids, so the lookup must fall back to the tier of one star.
    for (const char* accid : {"stranger", "2000999"}) EXPECT_EQ(tierOf(server, accid), tierOf(1)) << accid;
}

TEST_F(RankBoards, ResidentsBeginSeasonsByThePlayersRules) {
    for (const auto& [board, starsAfter] :
         {std::pair{"teamStars", &starsAfterSeason}, {"blackHole", &blackHoleStarsAfterSeason}}) {
        SCOPED_TRACE(board);
        std::set<int64_t> leaders;
        for (int64_t month = periodAt(Period::month, now), last = month + 12; month < last; ++month) {
            // The last moment of the month before. One millisecond later the new season has begun,
            // so endStars and start lie on the two sides of the change.
            const int64_t lastEnd = lastMomentOf(Period::month, month - 1);
            const std::vector<int64_t> endStars = simulatedScores(board, Period::all, lastEnd),
                                       start = simulatedScores(board, Period::all, lastEnd + 1),
                                       end = simulatedScores(board, Period::all, lastMomentOf(Period::month, month));
            int climbed = 0;
            for (size_t i = 0; i < kResidents; ++i) {
                EXPECT_EQ(start[i], starsAfter(endStars[i])) << "resident " << i + 1;
                climbed += end[i] > start[i];
            }
            // More than half of the residents must finish the month with more stars than they
            // began it with.
            EXPECT_GT(climbed, kResidents / 2);
            // Stores the index of the month's leader. Over twelve months the set must hold at
            // least three different residents, so that the same one doesn't always win.
            leaders.insert(std::ranges::max_element(end) - end.begin());
        }
        EXPECT_GT(leaders.size(), 2u);
    }
}

TEST_F(RankBoards, EachBoardShowsItsOwnScoresBestFirst) {
    ask("userInfo");
    // Each board gets a score of its own, so a link that reads the wrong board shows a wrong
    // number.
    const struct {
        const char *board, *link;
        Json boardParams;
        int score;  // points, or seconds on boards of times
    } cases[] = {{"charm", "meili_shouhu_rank", {{"list_type", 1}}, 900'001},
                 {"guard", "meili_shouhu_rank", {{"list_type", 2}}, 900'002},
                 {"survival", "meili_shouhu_rank", {{"list_type", 3}}, 900'003},
                 {"melee0", "big_fight_rankInfo", {{"gear", 0}}, 20},
                 {"melee1", "big_fight_rankInfo", {{"gear", 1}}, 21},
                 {"melee2", "big_fight_rankInfo", {{"gear", 2}}, 22},
                 {"baping", "baping_fight_rankInfo", {{"model", "baping"}}, 23},
                 {"pipeline", "baping_fight_rankInfo", {{"model", "pipeline"}}, 24}};
    // Separates the two sorts of scores by size: 20 to 24 are seconds, 900'001 to 900'003 are
    // points.
    const auto isTimed = [](const auto& row) { return row.score < 100; };
    // Fills all boards before the first is read, so that mixed-up boards can be noticed. Seconds
    // pass through speedOf before they are stored, and must come back as the same seconds.
    for (const auto& row : cases)
        addScore(server.account("me"), row.board, isTimed(row) ? speedOf(row.score) : row.score, server.now());
    for (const auto& row : cases) {
        SCOPED_TRACE(row.board);
        Json params = row.boardParams;
        const Json data = ask(row.link, params.set("type", "daily").set("rank_type", "daily"))["data"];
        const char* field = isTimed(row) ? "gameTime" : "val";
        EXPECT_EQ(data["rank"][0]["accid"], "me");
        EXPECT_EQ(data["rank"][0][field], row.score);
        EXPECT_EQ(data[isTimed(row) ? "cur_gameTime" : "max_val"], row.score);
        // The second row must be worse. On a board of times that means a larger number, such as
        // more than 20 seconds; on a board of points it must not exceed the first.
        EXPECT_EQ(data["rank"][1][field].integer() > row.score, isTimed(row));
    }
}
}  // namespace
