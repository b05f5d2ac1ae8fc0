// Tests the boards, on which players and residents are ranked together.

#include <set>

#include "server/Players.h"
#include "tests/disk.h"
#include "tests/timed_server.h"

namespace {
// Checks that the boards give the same order, places and values whichever way they are read, and
// that their periods start over as the clock moves. Scores enter through addScore or a settled
// match and are read back with standings, placeOf and scoreOf. Tests move time by adding to now,
// and the restart test swaps the fixture's server for one on a file.
struct PlayerStandings : TimedServer {};
}  // namespace

TEST_F(PlayerStandings, BoardsHaveDifferentLeaders) {
    std::map<std::string, int> boardsByLeader;
    for (const char* board :
         {"endless", "survival", "charm", "guard", "dress", "teamStars", "blackHole", "petMetres", "melee0", "baping"})
        ++boardsByLeader[standings(*server, board)[0].accid];
    // Ten boards with at most two to a leader means at least five different leaders.
    for (const auto& [accid, boards] : boardsByLeader) EXPECT_LE(boards, 2) << accid;
}

TEST_F(PlayerStandings, DayBoardGrowsAndRestartsAtMidnight) {
    auto sum = [&](Period period) {
        int64_t total = 0;
        const Standings board = standings(*server, "endless", period);
        for (int64_t i = 0; i < board.size(); ++i) total += board[i].value;
        return total;
    };
    const int64_t evening = sum(Period::day);
    now += 2 * kHour;
    EXPECT_GT(sum(Period::day), evening);
    EXPECT_GE(sum(Period::week), sum(Period::day));
    now += 2 * kHour;  // midnight
    EXPECT_LT(sum(Period::day), evening / 10);
    // From midnight to the evening hour at which the test began, so the day's board has filled
    // again; steps of 24 hours keep that hour.
    now += 20 * kHour;
    std::set<std::string> leaders;
    for (int day = 0; day < 5; ++day, now += 24 * kHour)
        leaders.insert(standings(*server, "endless", Period::day)[0].accid);
    EXPECT_GT(leaders.size(), 1u);
}

TEST_F(PlayerStandings, PlayersAreRankedAmongResidents) {
    ask("fight_start");
    now += 2 * kMinute;
    ask("settleWJ", {{"len", 12000}, {"addedLen", 12000}, {"kill", 3}, {"rank", 1}});
    for (Period period : {Period::day, Period::week, Period::month, Period::all})
        EXPECT_EQ(scoreOf(*server, "me", "endless", period), 12000);
    const Standings today = standings(*server, "endless", Period::day);
    // Places count from 1; 0 means not on the board, as the next day shows.
    const int64_t place = today.placeOf("me");
    ASSERT_GT(place, 0);
    EXPECT_LE(place, 10);
    now += kDay;
    EXPECT_EQ(standings(*server, "endless", Period::day).placeOf("me"), 0);
    EXPECT_GT(standings(*server, "endless").placeOf("me"), 0);
    EXPECT_EQ(ask("userInfo", {}, "me")["nickname"],
              ask("get_user_info", {{"userIds", "me"}}, "you")["userList"][0]["nickname"]);
}

TEST_F(PlayerStandings, ResidentsAreListedOnceAfterARestart) {
    const WritableTempFolder folder;
    file = folder.path + "accounts.db";
    server = open();
    const std::string resident = Resident{31}.accid();
    addScore(server->account(resident), "charm", 1314, now);
    ask("userInfo");  // saves the account
    // The old server must be gone first: in server = open() alone, the new one would open the file
    // while the old still held it.
    server.reset();
    server = open();
    const Standings today = standings(*server, "charm", Period::day);
    int found = 0;
    for (int64_t i = 0; i < today.size(); ++i) found += today[i].accid == resident;
    EXPECT_EQ(found, 1);
    EXPECT_GE(scoreOf(*server, resident, "charm", Period::day), 1314);
    // The folder goes at the end of the test, before the fixture's server would, so the file is
    // closed here.
    server.reset();
}

TEST_F(PlayerStandings, PlacesAndScoresAgree) {
    // Players 4 and 5 both get 900 * 2 = 1800, while player 3 gets 60000 / 4 = 15000.
    for (int i = 0; i < 60; ++i)  // some have the same score, and some that of a resident
        addScore(server->account("player" + std::to_string(i)), "endless", i % 3 ? 900 * (i / 2) : 60000 / (i + 1),
                 now);
    const Standings all = standings(*server, "endless");
    ASSERT_GT(all.size(), kResidents + 50);
    for (int64_t i = 0; i < all.size(); ++i) {
        EXPECT_EQ(all.placeOf(all[i].accid), i + 1);
        EXPECT_GE(all[std::max<int64_t>(0, i - 1)].value, all[i].value);
        EXPECT_EQ(scoreOf(*server, all[i].accid, "endless"), all[i].value);
    }
}
