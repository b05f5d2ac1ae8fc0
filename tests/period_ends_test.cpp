// Tests that rewards that a player has earned but not claimed come by mail when their day, round or season ends.

#include "match/Mode.h"
#include "server/Economy.h"
#include "server/features/Activities.h"
#include "server/features/Families.h"
#include "server/features/Mail.h"
#include "server/features/Matches.h"
#include "server/Players.h"
#include "tests/server_fixture.h"

namespace {
// Plays through the ends of periods on one test server: each test writes progress straight into
// accounts, moves the shared clock `now` forward, sends requests as the game would, and checks
// what the server did on its own. Nothing runs at midnight by itself here, so the first request
// after the clock moves has to notice the ended period. Accounts have to exist before their values
// are written, which is why the tests begin with requests such as `userInfo`. `mailedGoods` turns
// a player's mail into a short text that the tables of expected goods can be compared with, and it
// sends a request too, so it can itself be the one that settles a period.
struct PeriodEnds : ServerFixture {
    // Returns what the unclaimed mail with this title contains: "gold diamonds item,count;item,count;". "" if there is
    // none.
    std::string mailedGoods(const std::string& title, const std::string& accid = "100001") {
        // This request is sent to the server like one from the game, so calling the method right
        // after a change of `now` also tests that opening the mailbox settles what has ended.
        const Json list = ask("mail_index", Json::object(), accid)["data"]["list"];
        std::string goods;
        for (const Json& mail : list) {
            // A mail with status 2 is skipped, as its goods have been claimed.
            if (mail["title"] != title || mail["view_status"] == 2) continue;
            // The text of a mail has at least its two amounts and spaces, so it is not empty once
            // one was found. A second unclaimed mail with the title gives "twice", which equals no
            // expected goods, so a reward paid double fails the comparison.
            if (!goods.empty()) return "twice";
            EXPECT_NE(mail["content"], "");
            // Both amounts are written even if they are 0, each followed by a space. A mail with
            // 800 gold, no diamonds and five of item 45019 gives "800 0 45019,5;".
            goods = mail["gold"].text() + " " + mail["diamonds"].text() + " ";
            for (const Json& prop : mail["prop"]) goods += prop["id"].text() + "," + prop["num"].text() + ";";
        }
        return goods;
    }
    // Makes the player a member on both sides, in the shared record of family 1 and in the
    // account. The two must agree, as the family rewards in the table depend on this membership.
    void joinFamily() {
        ask("familyRankList");
        server.shared("family 1").ensure("members").set("100001", 4);
        set("familyId", "1");
        set("family.joined", true);
    }
};

// One row of the table below: what the player has done in a period, and the one mail that must
// follow from it.
struct UnclaimedReward {
    const char* title;  // of the mail
    int start, days;    // the period begins after `start` days and lasts for `days`
    // Paths in the account with the values to write there, in this order. They hold both the
    // progress and the claims that the player has already made.
    std::vector<std::pair<const char*, Json>> record;
    // Compared with the result of `mailedGoods`, so "" means that no such mail may come.
    std::string goods;
};

// Returns these amounts from economy.json together, in the form of `mailedGoods`. Some of them are only gold.
std::string goodsAt(std::initializer_list<const char*> paths) {
    // Several steps of a reward come in one mail, so their amounts are added before the text is
    // made.
    Goods sum;
    for (const char* path : paths) {
        const Json& amount = Economy::at(path);
        // A text in the file lists goods of several kinds and has to be parsed, while a plain
        // number is an amount of gold.
        sum += amount.isText() ? goodsIn(amount.text()) : Goods{.gold = amount.integer()};
    }
    // The spaces and semicolons must be the same as in `mailedGoods`, including the space after
    // the diamonds when there are no items.
    std::string goods = std::to_string(sum.gold) + " " + std::to_string(sum.diamonds) + " ";
    for (const Prop& prop : sum.props) goods += std::to_string(prop.id) + "," + std::to_string(prop.num) + ";";
    return goods;
}

constexpr int kWeek = 2921;  // the week in which the tests begin
// Rows with the same title often differ by a claim made before the period ended, which must be
// missing from the mail. With `hunt.value` 12 the mail has 800 gold, but 500 if chest 4 is already
// open. The rows don't depend on each other, since each starts with a new account at its own time.
const UnclaimedReward kUnclaimedRewards[] = {
    {"赛季通行证奖励", 0, 60, {{"pass.level", 2}, {"pass.king", true}, {"pass.base", Json::list({1})}}, "3700 10 "},
    {"赛季通行证奖励", 0, 60, {{"bag.45015", 12}}, "1200 0 "},  // coins that were not spent
    {"长度宝箱奖励",
     0,
     1,
     {{"dayTotals.endless.total", 6000},
      {"dayTotals.endless.plain", Json::list({1000})},
      {"dayTotals.survival.total", 500}},
     goodsAt({"lengthChests.endless.1.gold", "lengthChests.endless.2.gold", "lengthChests.survival.0.gold"})},
    {"升星福利奖励", 0, 1, {{"starWelfare.day.stars", 3}}, goodsAt({"stars.day.0.plain", "stars.day.1.plain"})},
    {"升星福利奖励",
     0,
     31,
     {{"starWelfare.season.stars", 25}, {"starWelfare.season.plain", Json::list({10})}},
     goodsAt({"stars.season.1.plain"})},
    {"占卜屋奖励", 0, 1, {{"divination.today.endless", 1}}, "0 0 45005,1;"},
    // The player has not unlocked the house yet.
    {"占卜屋奖励", 0, 1, {{"divination.today.endless", 1}, {"locks.19", 0}}, ""},
    {"占卜屋奖励",
     0,
     1,
     {{"divination.today.endless", 1}, {"divination.today.teams", 1}, {"divination.today.claimed", Json::list({1})}},
     "0 0 45005,1;"},
    {"寻宝奖励", 0, 14, {{"hunt.value", 12}}, "800 0 45019,5;"},  // without the chest that needs an ad
    {"寻宝奖励", 0, 14, {{"hunt.value", 12}, {"hunt.opened", Json::list({4})}}, "500 0 45019,5;"},
    {"月满中秋奖励",  // without what needs an ad
     266,
     16,
     {{"endless.played", 3}, {"progress.signedTwice", 1}},
     "0 0 1005,8;"},
    {"月满中秋奖励", 266, 16, {{"endless.played", 3}, {"festival.claimed", Json::list({"1-1"})}}, "0 0 1005,4;"},
    {"七日狂欢奖励", 0, 1, {{"history.days", 14}, {"endless.played", 3}}, "1000 0 "},
    {"七日狂欢奖励",
     0,
     1,
     {{"history.days", 14}, {"endless.played", 3}, {"endless.best", 800}, {"sign.days", 1}},
     "2000 30 45001,1;"},
    {"七日狂欢奖励",
     0,
     1,
     {{"history.days", 14}, {"endless.played", 30}, {"sevenDays.stages.0", {{"tasks", Json::list({"endless_play"})}}}},
     "0 0 45001,1;"},
    {"家族任务奖励", 0, 1, {{"familyTasks.day.matches", 3}}, goodsAt({"family.task.day"})},
    {"家族任务奖励",
     0,
     1,
     {{"familyTasks.day.matches", 3}, {"familyTasks.day.kills", 5}, {"familyTasks.day.paid", Json::list({101})}},
     goodsAt({"family.task.day"})},
    {"家族宝箱奖励",
     0,
     7,
     {{"family.activity", 100}},
     goodsAt({"family.boxes.0", "family.boxes.1", "family.boxes.2", "family.boxes.3", "family.boxes.4"})},
    {"家族宝箱奖励",
     0,
     7,
     {{"family.activity", 100}, {"family.boxes.claimed", Json::list({5})}},
     goodsAt({"family.boxes.0", "family.boxes.1", "family.boxes.2", "family.boxes.3"})},
    {"总动员里程碑奖励",
     0,
     7,
     {{"familyEvent", {{"week", kWeek}, {"score", 130}, {"claimed", Json::list({"player1"})}}}},
     "1100 70 64,100;45002,3;"},
    {"总动员里程碑奖励",  // a player who has left the family gets nothing
     0,
     7,
     {{"familyEvent", {{"week", kWeek}, {"score", 130}, {"left", kWeek}}}},
     ""},
    {"总动员个人奖励", 0, 7, {{"familyEvent", {{"week", kWeek}, {"score", 5000}}}}, "0 50 64,150;"},
    {"总动员家族奖励", 0, 7, {{"familyEvent", {{"week", kWeek}, {"score", 5000}}}}, "0 60 64,200;"},
    {"家族赛季奖励",
     0,
     31,
     {{"family.season", {{"month", 2025 * 12 + 11}, {"family", "1"}, {"work", 300}}}},
     "0 120 64,1000;45023,6;"},
    // Events of the activity centre
    {"每日消费奖励", 28, 1, {{"spentDiamonds", 150}}, "1500 0 45001,1;"},
    {"累计消费奖励", 0, 14, {{"spentDiamonds", 200}}, "1000 0 45001,1;"},
    {"每日消费奖励", 28, 1, {{"spentDiamonds", 150}, {"events.8.taken", Json::list({50})}}, "1000 0 45001,1;"},
    {"累计消费奖励", 0, 14, {{"spentDiamonds", 600}, {"events.9.taken", Json::list({200})}}, "0 0 45002,2;"},
    {"活动币换金币", 0, 14, {{"events.1.tasks.matches", 3}}, "200 0 "},
    {"活动币换金币",
     0,
     14,
     {{"events.1.tasks", {{"matches", 3}, {"kills", 10}}}, {"events.1.done", Json::list({1})}},
     "200 0 "},
    {"霓裳盛典奖励", 14, 14, {{"recharge.total", 30}}, "8000 0 45023,4;"},
    {"霓裳盛典奖励", 14, 14, {{"recharge.total", 30}, {"events.17.claimed.paid", Json::list({6})}}, "6000 0 45023,3;"},
    {"霓裳任务奖励", 14, 14, {{"progress.advanced", 5}}, "1000 0 45023,3;"},
    {"霓裳任务奖励", 14, 14, {{"progress.advanced", 5}, {"events.18.claimed", Json::list({1})}}, "0 0 45023,3;"},
    {"糖果换金币", 35, 14, {{"history.matches", 5}}, "700 0 "},
    {"玩无尽抽奖奖励", 7, 1, {{"endless.played", 1}}, "0 0 62,1;"},
    {"糖果换金币", 35, 14, {{"history.matches", 5}, {"events.11.claimed", Json::list({1})}}, "400 0 "},
    {"玩无尽抽奖奖励", 7, 1, {{"endless.played", 9}, {"events.26.claimed", 1}}, "0 0 62,1;"},
    {"宝石换金币", 42, 14, {{"bag.56", 2}, {"bag.57", 3}}, "1140 0 "},
    {"时光币换金币", 28, 14, {{"bag.51", 3}}, "300 0 "},
    {"龙币换金币", 14, 14, {{"bag.50", 3}}, "600 0 "},
    {"奖票换金币", 7, 7, {{"bag.60", 2}, {"bag.61", 3}}, "2300 0 "},
};

// Runs each row twice, once with a request directly after the period and once after three periods.
// The expected goods are the same in both runs: a long absence must neither lose the reward nor
// multiply it.
TEST_F(PeriodEnds, UnclaimedRewardsComeByMail) {
    // These scores are stored with the week and month in which the tests begin. A month is the
    // year times 12 plus the month counted from 0, so 2025 * 12 + 11 = 24311 is December.
    writableFamily(server, "1")  // the best family, whatever residents do
        .set("event", {{"week", kWeek}, {"score", 1'000'000}})
        .set("season", {{"month", 2025 * 12 + 11}, {"work", 1'000'000}});
    for (const UnclaimedReward& row : kUnclaimedRewards)
        for (int periods : {1, 3}) {
            SCOPED_TRACE(row.title + std::to_string(periods));
            // Kept so that the clock can be set back after the row. Otherwise `start` would count
            // from the end of the previous row, and the numbers of the week and month in the
            // records would no longer fit.
            const int64_t before = now;
            // The clock moves before the account is created again, so that the new account begins
            // inside the period of the row and has no older periods to settle.
            now += row.start * kDay;
            // Removes the mail, claims and progress that the previous row left, which could
            // otherwise hide or double a reward.
            server.deleteAccount("100001");
            ask("userInfo");
            ask("refresh_hall");
            joinFamily();
            // The values are written after the first requests, into an account that has already
            // been set up for the current period.
            for (const auto& [path, value] : row.record) set(path, value);
            ask("refresh_hall");
            // The period is still running, so a request must not pay the reward early.
            EXPECT_EQ(mailedGoods(row.title), "");
            // Moves by whole periods. A row with start 14 and 14 days is checked on day 28 in the
            // first run, and on day 56 in the second.
            now += periods * row.days * kDay;
            // The flag is expected even in rows without goods, so it tells that some mail is
            // waiting, not that this reward has come.
            if (periods == 1) EXPECT_EQ(ask("mail_tips")["data"]["mail_tips"], true);  // the hall has stayed open
            else EXPECT_EQ(ask("userInfo")["data"]["mail_tips"], true);
            EXPECT_EQ(mailedGoods(row.title), row.goods);
            // Repeats the requests that settle a period. If they paid again, the result would be
            // "twice".
            ask("userInfo");
            ask("refresh_hall");
            EXPECT_EQ(mailedGoods(row.title), row.goods);
            now = before;
        }
}

// Four players are ahead of all residents and follow each other on the board.
TEST_F(PeriodEnds, EachPlaceOnABoardGetsItsOwnPrize) {
    // Makes the function that a row uses to set a score. It reads `now` when it is called, not
    // when the table is built, so the score counts for the period that the clock has reached by
    // then.
    const auto addsScoreTo = [this](const char* board) {
        return [this, board](Json& account, int64_t value) { addScore(account, board, value, now); };
    };
    // The order of the rows matters, since the clock is not set back: they begin on days 0, 7, 8,
    // 9 and 16. `goods` holds the prizes for places 1 to 4.
    const struct {
        const char* title;
        int days;
        std::function<void(Json& account, int64_t value)> setScore;
        std::array<const char*, 4> goods;
    } boards[] = {
        // The prizes for the day and for the week.
        {"排行榜奖励", 7, addsScoreTo("survival"), {"8000 120 ", "4000 80 ", "4000 80 ", "2400 40 "}},
        {"排行榜奖励", 1, addsScoreTo("melee2"), {"800 0 45001,2;", "500 0 45001,1;", "500 0 45001,1;", "300 0 "}},
        {"排行榜奖励", 1, addsScoreTo("charm"), {"1000 0 45011,2;", "600 0 45011,1;", "600 0 45011,1;", "400 0 "}},
        {"总动员个人奖励",
         7,
         [this](Json& account, int64_t value) {
             // This score is not added through `addScore`. It is written with the number of its
             // week, which must be taken from the clock because a week and more has passed since
             // the test began.
             account.ensure("familyEvent").set("week", periodAt(Period::week, now)).set("score", value);
         },
         {"0 50 64,150;", "0 40 64,120;", "0 30 64,100;", "0 15 64,60;"}},
        {"排行榜奖励", 31, addsScoreTo("guard"), {"12000 0 45001,6;", "7200 0 45001,3;", "7200 0 45001,3;", "4800 0 "}},
    };
    const std::string players[] = {"100001", "100002", "100003", "100004"};
    // The accounts must exist before the loop below writes scores into them.
    for (const std::string& accid : players) ask("userInfo", Json::object(), accid);
    for (const auto& board : boards) {
        // The scores fall by one from player to player, 10,000,000, then 9,999,999 and so on, so
        // player i has place i + 1 without a tie.
        for (int i = 0; i < 4; ++i) board.setScore(account(players[i]), 10'000'000 - i);
        now += board.days * kDay;
        // A second loop, because the four scores must be on the board before the first request
        // after the period settles the places.
        for (int i = 0; i < 4; ++i) {
            ask("userInfo", Json::object(), players[i]);
            EXPECT_EQ(mailedGoods(board.title, players[i]), board.goods[size_t(i)]) << board.title << i;
            // Several rows expect the same title. A mail left from an earlier row would make the
            // next result "twice".
            account(players[i]).erase("mails");
        }
    }
}

TEST_F(PeriodEnds, EachStepOfInvitedFriendsIsRewardedOnce) {
    Json friends = Json::list();
    // The list of friends grows from 4 to 5, 9 and 10. Only the counts 5 and 10 reach a step, and
    // at 10 the mail must hold the goods of the new step without the 2000 gold already paid for
    // the first.
    for (const auto& [count, goods] : {std::pair{4, ""}, {5, "2000 20 "}, {9, ""}, {10, "3000 30 45002,1;"}}) {
        while (int(friends.size()) < count) friends.push(std::to_string(friends.size()));
        ask("invite_activity");
        // The old mails are removed so that each pass sees only new ones. What has been paid must
        // therefore be remembered elsewhere than in the mailbox.
        account().set("mails", Json::list()).ensure("invitations").set("friends", friends);
        // Both requests follow the same change, and together they may send one mail at most.
        for (const char* link : {"invite_activity", "refresh_hall"}) ask(link);
        EXPECT_EQ(mailedGoods("邀请好友奖励"), goods) << count;
    }
    // The invited friends count for one month, so after 31 days the ten have become 0.
    now += 31 * kDay;
    EXPECT_EQ(ask("invite_activity")["data"]["rewardInfo"]["inviteNum"], 0);
}

TEST_F(PeriodEnds, RoomMatchesArePaidByMail) {
    // The goods depend on the mode, the place and `mvp`. In the team mode, for example, first
    // place brings 700 gold, and 850 with `mvp`.
    const struct {
        const char *title, *model;
        int mode, place;
        bool mvp;
        const char* goods;
    } matches[] = {{"组队排位奖金", "rank", arena::team, 1, false, "700 2 "},
                   {"组队排位奖金", "rank", arena::team, 1, true, "850 2 "},
                   {"组队排位奖金", "rank", arena::team, 2, false, "350 0 "},
                   {"黑洞大战奖金", "devour", arena::devour, 1, false, "900 3 "},
                   {"黑洞大战奖金", "devour", arena::devour, 3, false, "750 2 "},
                   {"黑洞大战奖金", "devour", arena::devour, 4, false, "600 1 "},
                   {"黑洞大战奖金", "devour", arena::devour, 40, false, "400 0 "}};
    for (const auto& match : matches) {
        // The room is written again for each match. Its id is the same as `roomId` in the log, and
        // its model belongs to the mode of the row.
        account().set("mails", Json::list()).set("room", {{"id", 7}, {"model", match.model}});
        const Json log{
            {"roomId", 7}, {"status", "1"}, {"fightModel", match.mode}, {"place", match.place}, {"mvp", match.mvp}};
        // The result of the match arrives twice, as it may when several sources report it. The
        // prize must be paid for the first one only.
        for (int i = 0; i < 2; ++i) server.schedule("100001", kSettleMatchLink, log);
        EXPECT_EQ(mailedGoods(match.title), match.goods) << match.model << match.place;
    }
}

// The player pays on two of three days, and claims only the reward of the first day.
TEST_F(PeriodEnds, UnclaimedPaymentRewardsComeByMail) {
    now += 42 * kDay;  // the event begins
    ask("userInfo");
    const int64_t eventId = 20000 + 2932;  // 10,000 times the event's type, plus its first week
    // The clock moves in the loop's header, so it also moves on the days that end with `continue`.
    // After the loop it is the fourth day.
    for (int day = 0; day < 3; ++day, now += kDay) {
        ask("refresh_hall");
        if (day == 1) continue;
        // The orders have the different ids 0 and 2, so the second payment is not a repetition of
        // the first.
        EXPECT_EQ(ask("pay", {{"productId", 1}, {"orderId", day}})["code"], 0);
        if (day > 0) continue;
        EXPECT_EQ(ask("cumulative_recharge_reward", {{"actId", eventId}, {"amount", 6}})["code"], 0);
    }
    // The day of the second payment has just ended, so its unclaimed reward comes now. The claimed
    // reward of the first day must not be added to it.
    ask("refresh_hall");
    EXPECT_EQ(mailedGoods("每日累充奖励"), "1000 5 ");
    // 3 + 10 days after the event's start, which is the last day if a round lasts 14 days.
    now += 10 * kDay;
    EXPECT_EQ(ask("pay", {{"productId", 4}, {"orderId", "last"}})["code"], 0);  // on the round's last day
    // No request is sent between the last payment and this moment, so the login has to settle a
    // round that ended long ago.
    now += 30 * kDay;
    ask("userInfo");
    EXPECT_EQ(mailedGoods("每日累充奖励"), "2000 100 45001,2;45002,2;");
}

// A mail can't contain the farm's food value and the points of the carnival. The server adds them directly, the points
// for the day on which they were won.
TEST_F(PeriodEnds, PointsAndFoodValueAreAddedDirectly) {
    ask("userInfo");
    ask("pig_getInfo");
    ask("carnival_index");
    set("farm.today.tasks.3", 20);
    set("endless.played", 1);
    // Read before the clock moves, since the test checks by how much the value grows.
    const int64_t value = account()["farm"]["foodValue"].integer();
    now += 40 * kDay;
    ask("userInfo");
    ask("pig_getInfo");
    // The other 20 come from the farm's unclaimed tasks.
    EXPECT_EQ(account()["farm"]["foodValue"].integer(), value + 30);  // including 10 for the visit
    // The entry is a pair of the month and the points in it. The clock is already in a later
    // month, but the points must stay with the one in which they were won.
    const Json points = account()["scores"]["carnival"]["month"];
    EXPECT_EQ(points[1], 20);
    EXPECT_EQ(points[0], 2025 * 12 + 11);  // December
}

// The box contains a skin that the player doesn't have, even a month later.
TEST_F(PeriodEnds, AnUnopenedSkinBoxComesByMail) {
    ask("userInfo");
    const Json days = ask("novice_task")["data"]["list"];
    // Looks for the first day whose box contains a skin, so the test doesn't depend on the day on
    // which the configuration puts it.
    int stage = 0;
    while (!days[stage]["box"]["draw_skin"].flag()) ++stage;
    Json tasks = Json::list();
    // Takes the keys from the server's own list and marks each task of that day as done, since the
    // box needs them.
    for (const Json& task : days[stage]["task"]) tasks.push(task["key"]);
    set("sevenDays.stages." + std::to_string(stage) + ".tasks", tasks);
    set("history.days", 14);
    now += 30 * kDay;
    ask("userInfo");
    // The newest mail is first in the list.
    const Json mail = ask("mail_index")["data"]["list"][0];
    EXPECT_EQ(mail["title"], "七日狂欢奖励");
    // The mail already names a certain skin, although the box draws one. The owned skins are read
    // before the claim to show that it is a new one.
    const Json skin = mail["prop"][0]["id"], before = account()["skins"]["owned"];
    EXPECT_FALSE(before.contains(skin));
    ask("mail_receive_rewards", {{"mail_Key", mail["key"]}});
    EXPECT_TRUE(account()["skins"]["owned"].contains(skin));
}

// In both modes with seasons, the prize for the place is also paid if the player claims the season's reward first, from
// the lobby of the mode.
TEST_F(PeriodEnds, SeasonPlacesAndFinishedTasksArePaid) {
    // Also covers how the claims of the two modes stay apart, and that a second claim of the same
    // reward is refused.
    ask("userInfo");
    ask("refresh_hall");
    account().ensure("rank").set("stars", 140);
    // Without matches in the season there would be no season rewards, as
    // PlayersWithoutAMatchGetNoSeasonRewards shows.
    account().ensure("progress").set("teamMatches", 3);
    account().ensure("blackHole").set("stars", 150).set("tasks", {{"matches", 10}, {"kills", 3}});
    now += 10 * kDay;  // into January
    // The lobby must announce the same amount that the claim in the next line pays.
    EXPECT_EQ(ask("devour_info")["data"]["lastSeasonInfo"]["reward"]["diamonds"], 60);
    EXPECT_EQ(ask("devour_receiveLastSeasonReward")["data"]["diamonds"], 60);
    EXPECT_EQ(ask("receive_season_reward")["code"], 0);
    EXPECT_NE(mailedGoods("排位赛季榜奖励"), "");
    EXPECT_NE(mailedGoods("黑洞赛季榜奖励"), "");
    EXPECT_EQ(mailedGoods("黑洞任务奖励"), "800 10 45001,1;");
    // 311 is the answer when no season reward is left to claim.
    EXPECT_EQ(ask("receive_season_reward")["code"], 311);
    // Read after the first season's end has lowered the stars, so that the check below sees the
    // effect of the next one alone.
    const int64_t stars = account()["rank"]["stars"].integer();
    now += 31 * kDay;  // nothing is shown for a season without a match
    EXPECT_TRUE(ask("refresh_hall")["data"]["matchSettle"].empty());
    EXPECT_LT(account()["rank"]["stars"].integer(), stars);
}

// The player goes on playing after the end of the month, before any window has shown the result. The end of the old
// season must not take stars of the new one.
TEST_F(PeriodEnds, StarsWonAfterTheSeasonsEndStay) {
    // Settles a won match that brings one star. The room has to be set each time, with the id that
    // the log names.
    auto win = [this](const char* model, int mode) {
        account().set("room", {{"id", 7}, {"model", model}});
        const Json log{{"roomId", 7}, {"status", "1"}, {"fightModel", mode}, {"place", 1}, {"stars", 1}};
        server.schedule("100001", kSettleMatchLink, log);
    };
    auto winBoth = [&] {
        win("rank", arena::team);
        win("devour", arena::devour);
    };
    auto stars = [this] {
        return std::pair(int(account()["rank"]["stars"].integer()), int(account()["blackHole"]["stars"].integer()));
    };
    ask("userInfo");
    ask("refresh_hall");
    // One win makes 20 of the 19 stars, an even start for the numbers after the season's end.
    account().ensure("rank").set("stars", 19);
    account().ensure("blackHole").set("stars", 19);
    winBoth();
    EXPECT_EQ(stars(), std::pair(20, 20));
    now += 10 * kDay;  // into January
    // The first win in January must first end the old season, which turns 20 stars into 10, and
    // then add its star: 11. The second win finds the season already ended and gives 12. The
    // season's reward must not be mailed again with it.
    for (int won : {1, 2}) {
        winBoth();
        EXPECT_EQ(stars(), std::pair(10 + won, 10 + won));
        EXPECT_EQ(mailedGoods("排位赛季奖励"), "1500 20 ");
        EXPECT_EQ(mailedGoods("黑洞赛季奖励"), "1500 20 45001,2;");
    }
    // The old season must also be in the history of both modes, whose seasons have different
    // numbers.
    for (const char* page : {"team_pattern", "devour_pattern"})
        EXPECT_EQ(ask(page)["data"]["historySeason"][0]["season"], page[0] == 't' ? 3 : 2) << page;
    const Json hall = ask("refresh_hall")["data"];
    // The reward has already come by mail, so the hall has no result to show, and the claims below
    // must neither pay again nor lower the stars again.
    EXPECT_TRUE(hall["matchSettle"].empty());
    EXPECT_TRUE(hall["blackHoleMatchSettle"].empty());
    EXPECT_EQ(ask("receive_season_reward")["code"], 311);
    EXPECT_EQ(ask("devour_receiveLastSeasonReward")["code"], 311);
    EXPECT_EQ(stars(), std::pair(12, 12));

    // The ends of several seasons are settled by one request. They take the 12 stars down to 1,
    // and the win makes 2 of it.
    now += 90 * kDay;  // three seasons later, without a restart of the game
    winBoth();
    EXPECT_EQ(stars(), std::pair(2, 2));
}

// The player reaches 30 stars with the last match of a season, and plays the next match without opening the hall.
TEST_F(PeriodEnds, AwardsForTheStarsOfASeasonStay) {
    constexpr int kGoldTitle = 42007, kLaurelFrame = 41009;
    auto win = [this] {
        account().set("room", {{"id", 7}, {"model", "rank"}});
        const Json result{{"roomId", 7}, {"status", "1"}, {"fightModel", int(arena::team)}, {"place", 1}, {"stars", 1}};
        server.schedule("100001", kSettleMatchLink, result);
    };
    // The list also has rows for items that the player lacks, so finding the id is not enough.
    auto owns = [this](const char* link, int id) {
        const Json list = ask(link)["data"]["list"];
        return std::ranges::any_of(list, [&](const Json& row) { return row["id"] == id && row["owned"] == 1; });
    };
    ask("userInfo");
    ask("refresh_hall");
    // The titles are emptied, so that the one found at the end must have been awarded in this
    // test. 29 stars are one short of the goal.
    account().set("titles", Json::object()).ensure("rank").set("stars", 29);
    win();
    now += 10 * kDay;  // into January
    // This win both ends December and starts January. The awards for 30 stars must be given before
    // the stars are lowered, or they would be lost.
    win();
    EXPECT_LT(account()["rank"]["stars"].integer(), 15);  // neither 30 stars nor the gold tier
    EXPECT_TRUE(owns("titleList", kGoldTitle));
    EXPECT_TRUE(owns("headBoxList", kLaurelFrame));
}

// An older server added the first stars of January to those of December.
TEST_F(PeriodEnds, StarsThatAnOlderServerAddedToTheLastSeasonStay) {
    ask("userInfo");
    ask("refresh_hall");
    account().ensure("rank").set("stars", 23);
    account().ensure("progress").set("teamMatches", 8);
    now += 10 * kDay;  // into January
    ask("refresh_hall");
    set("starWelfare.season.stars", 3);
    // Three of the 23 stars were won in January, as the line above records. Only the other 20
    // belong to the ended season and become 10, then the three are added again: 13.
    EXPECT_EQ(ask("receive_season_reward")["code"], 0);
    EXPECT_EQ(account()["rank"]["stars"], 10 + 3);
}

// The prize must wait for the week's end, although the player is already first on the board.
TEST_F(PeriodEnds, TheBestPayerOfAWeekGetsAPrize) {
    now += 42 * kDay;
    ask("userInfo");
    EXPECT_EQ(ask("pay", {{"productId", 8}})["code"], 0);
    EXPECT_EQ(ask("recharge_rank_rank")["data"]["rank"], 1);
    EXPECT_EQ(mailedGoods("充值排行奖励"), "");
    now += 7 * kDay;
    // Reading the mailbox is the first request of the new week, so it alone must bring the prize.
    EXPECT_EQ(mailedGoods("充值排行奖励"), "0 0 2007,1;47531,7;");
}

TEST_F(PeriodEnds, PlayersWithoutAMatchGetNoSeasonRewards) {
    ask("userInfo");
    ask("refresh_hall");
    // Goes past the end of a month. The login and the opened hall of the old month must not count
    // as a match.
    now += 35 * kDay;
    const Json hall = ask("refresh_hall")["data"];
    EXPECT_TRUE(hall["matchSettle"].empty());
    EXPECT_TRUE(hall["blackHoleMatchSettle"].empty());
    for (const char* title : {"排位赛季榜奖励", "黑洞赛季榜奖励", "黑洞任务奖励"})
        EXPECT_EQ(mailedGoods(title), "") << title;
}

// A player has places on three boards on one day. While the player is away, gifts bring a place on each of the next
// days.
TEST_F(PeriodEnds, AllPlacesOfADayComeInOneMail) {
    ask("userInfo");
    ask("userInfo", Json::object(), "100002");
    // The second player pays for the gifts, so the places of the first one come without a request
    // of his own.
    account("100002").ensure("wallet").set("diamonds", 100'000);
    for (const char* board : {"survival", "charm", "guard"}) addScore(account(), board, 50000, now);
    for (int day = 0; day < 3; ++day) {
        // The clock moves before each gift, so the gifts fall on the three days after the day of
        // the scores.
        now += kDay;
        EXPECT_EQ(ask("sendGift", {{"propId", 40005}, {"propNum", 20}, {"toAccid", "100001"}}, "100002")["code"], 0);
    }
    // Ends the day of the last gift, so that its place can be settled, too.
    now += kDay;
    std::vector<std::string> contents;
    const Json list = ask("mail_index")["data"]["list"];
    for (const Json& mail : list)
        if (mail["title"] == "排行榜奖励") contents.push_back(mail["content"].text());
    // One mail for the first day, with three places, and one for each of the three days with
    // gifts.
    ASSERT_EQ(contents.size(), 4u);
    // The list begins with the newest mail, so the last one belongs to the first day and must name
    // its three boards.
    for (const char* board : {"生存日榜", "魅力日榜", "守护日榜"})
        EXPECT_NE(contents.back().find(board), std::string::npos);
}

TEST_F(PeriodEnds, TitlesAndFramesForPlacesNeedNoClaim) {
    ask("userInfo");
    addScore(account(), "endless", 5'000'000, now);
    addScore(account(), "charm", 5'000'000, now);
    account().ensure("rank").set("stars", 60);
    account().ensure("progress").set("teamMatches", 3);
    ask("refresh_hall");
    // Returns for how many seconds the player still has an item. -1: forever; -2: the item is not on the list.
    auto secondsLeft = [this](const char* link, int id) {
        const Json list = ask(link)["data"]["list"];
        for (const Json& row : list)
            if (row["id"] == id) return row[row.has("validity") ? "validity" : "surplus_time"].integer();
        return int64_t(-2);
    };
    constexpr int kGold = 42007, kEndless = 42008, kCharm = 42151, kLaurel = 41009;
    // The place is not settled yet, so the title has no time left, the same value as after its
    // end.
    EXPECT_EQ(secondsLeft("titleList", kEndless), 0);
    now += 10 * kDay;  // another month, too
    ask("refresh_hall");
    EXPECT_EQ(ask("receive_season_reward")["code"], 0);
    // Six days after the hall was opened, one day remains of the awards for places. Those for
    // stars stay forever.
    now += 6 * kDay;
    for (int id : {kEndless, kCharm}) EXPECT_EQ(secondsLeft("titleList", id), 24 * 3600) << id;
    EXPECT_EQ(secondsLeft("titleList", kGold), -1);
    EXPECT_EQ(secondsLeft("headBoxList", kLaurel), -1);  // for its stars
    EXPECT_EQ(secondsLeft("head_portrait_list", 43011), 24 * 3600);
    now += kDay;
    EXPECT_EQ(secondsLeft("titleList", kEndless), 0);
}

// The first ten places of the endless mode and the first three in charm get a title.
TEST_F(PeriodEnds, OnlyTheBestOfAWeekGetTitles) {
    std::vector<std::string> players;
    // Twelve players with scores that fall by one, so that both boards have players just behind
    // the last place with a title.
    for (int i = 0; i < 12; ++i) {
        players.push_back("player" + std::to_string(i));
        ask("userInfo", Json::object(), players.back());
        for (const char* board : {"endless", "charm"}) addScore(account(players.back()), board, 9'000'000 - i, now);
    }
    now += 7 * kDay;
    std::string endless, charm;
    for (const std::string& player : players) {
        ask("userInfo", Json::object(), player);
        Json titles = ask("titleList", Json::object(), player)["data"]["list"];
        // Adds one digit for each player in the order of their places, 1 if the title is owned.
        // Ten ones and two zeros then show exactly where the titles end.
        endless += titles.find("id", 42008)->at("owned").text();
        charm += titles.find("id", 42151)->at("owned").text();
    }
    EXPECT_EQ(endless, "111111111100");
    EXPECT_EQ(charm, "111000000000");
}

TEST_F(PeriodEnds, SpendingAfterMidnightCountsForTheNewDay) {
    ask("userInfo");
    ask("refresh_hall");
    // Without this item the revival has to be paid with diamonds, which the test needs.
    account().ensure("bag").erase("45001");
    account().ensure("wallet").set("diamonds", 100);
    now += kDay;
    // This payment is the first request of the new day, so the day must change before the diamonds
    // are counted, not after.
    const Json paid = ask("fight_resurrection", {{"type", 1}});
    ask("refresh_hall");
    Call call = callOnBehalfOf(server, "100001");
    EXPECT_EQ(spendingBetween(call, now, now + kDay).spentDiamonds, 100 - wallet("diamonds"));
    // If the request failed, both sides of the check above would be 0 and it would pass, so this
    // line proves that something was spent.
    EXPECT_LT(wallet("diamonds"), 100) << paid.dump();
}

TEST_F(PeriodEnds, TasksOfADrawCanBeClaimedEachDay) {
    now += 7 * kDay;  // the draw begins
    for (int day : {1, 2}) {
        ask("userInfo");
        // In `actId`, 26 is the event's type, and 2927 its first week.
        const auto claim = [&] { return ask("jlottery_receiveTaskRewards", {{"actId", 262927}})["code"]; };
        // On the second day the 50 matches of the first are still in the total, but they must not
        // pay again.
        EXPECT_EQ(claim(), 301) << day;  // yesterday's matches don't count
        set("endless.played", 50 * day);
        // The 50 new matches of the day allow two claims, and the third is refused.
        for (int code : {0, 0, 301}) EXPECT_EQ(claim(), code) << day;
        now += kDay;
    }
}

// The mailbox holds 200 mails. Beyond that, mails without goods go first, and the goods of the
// others must not be lost.
TEST_F(PeriodEnds, AFullMailboxDropsNewsBeforeRewards) {
    ask("mail_index");
    // Removes the mail of a new player, so that the numbers below count only what the test sends.
    account().set("mails", Json::list());
    Call call = callOnBehalfOf(server, "100001");
    for (int i = 0; i < 201; ++i) sendMail(call, "gift", "", {.gold = 10, .props = {{45001, 1}}});
    sendMail(call, "news", "", {});
    sendMail(call, "gift", "", {.gold = 10, .props = {{45001, 1}}});
    const Json list = ask("mail_index")["data"]["list"];
    int64_t gold = 0, cards = 0;
    for (const Json& mail : list) {
        EXPECT_EQ(mail["title"], "gift");
        gold += mail["gold"].integer();
        for (const Json& prop : mail["prop"]) cards += prop["num"].integer();
    }
    EXPECT_EQ(list.size(), 200u);
    // 202 gifts were sent but 200 mails remain, so the goods of the other two must have been moved
    // into mails that stay: 2020 gold and 202 cards.
    EXPECT_EQ(gold, 202 * 10);
    EXPECT_EQ(cards, 202);
}

TEST_F(PeriodEnds, ExpiredMailIsDeletedOnceItsGoodsAreClaimed) {
    ask("userInfo");
    const size_t count = ask("mail_index")["data"]["list"].size();
    const Json first = ask("mail_index")["data"]["list"][0]["key"];
    EXPECT_NE(ask("mail_delete", {{"mail_Key", first}})["code"], 0);  // its goods would be lost
    // The first claim succeeds. The second must fail, or the goods could be taken repeatedly.
    for (const bool again : {false, true})
        EXPECT_EQ(ask("mail_receive_rewards", {{"mail_Key", first}})["code"] != 0, again);
    now += 20 * kDay;
    // After 20 days the claimed mail is still in the list.
    EXPECT_EQ(ask("mail_index")["data"]["list"].size(), count);
    now += 15 * kDay;
    const Json remaining = ask("mail_index")["data"]["list"];
    // Makes sure that the loop below has something to check, since an empty list would pass it.
    EXPECT_GT(remaining.size(), 0u);
    // After 35 days the claimed mail is gone, while mails whose goods are still waiting are kept.
    for (const Json& mail : remaining) EXPECT_TRUE(mail["mail_type"] == 1 && mail["view_status"] != 2);
}
}  // namespace
