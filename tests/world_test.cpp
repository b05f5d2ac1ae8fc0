// The residents and the boards, as several players of one server find them; the economy; the way into the game.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <regex>
#include <set>

#include "engine/io/Files.h"
#include "server/Economy.h"
#include "server/features/Chat.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "server/features/Teams.h"
#include "server/features/Tiers.h"
#include "server/Money.h"
#include "server/Players.h"
#include "server/Tables.h"
#include "tests/disk.h"
#include "tests/visitor.h"

namespace {
// The start is a whole number of days plus a half since the epoch, so noon in UTC and 20:00 in a
// UTC+8 day. The tests count hours from it: midnight is four hours on, three in the night is
// seven. Whoever moves kEvening moves what those hours mean.
constexpr int64_t kMinute = 60'000, kHour = 60 * kMinute, kDay = 24 * kHour, kEvening = 1'766'404'800'000;  // 20:00

// A server whose time a test moves on.
struct World : testing::Test {
    // The server asks for this value through a lambda each time, so `now += ...` in a test changes
    // its clock at once, without running anything that has fallen due. pass() is the way to let
    // time go by and run it.
    int64_t now = kEvening;
    // Delayed calls of the server by the moment they fall due. It is a multimap since several can
    // be due in the same millisecond; those then run in the order in which they were added.
    std::multimap<int64_t, std::function<void()>> waiting;
    // A test that restarts its server fills this in and calls open() again, for the fixture has
    // already opened its first server with the value from before the test body.
    std::string file;
    // Declared last because open() reads `file`, and the callbacks that it hands over use `now`
    // and `waiting`. Members are destroyed in reverse order, so the server also goes before the
    // queue and the clock that it refers to.
    std::unique_ptr<LocalServer> server = open();

    // Builds a server on the current `file`, with the test's clock and queue in place of real
    // ones. Delays come in seconds and are kept as whole milliseconds, so 1.5 is due at now +
    // 1500. In `server = open()` the new server is built before the old one is released; tests
    // that reopen a file they have already used therefore call server.reset() first.
    std::unique_ptr<LocalServer> open() {
        return std::make_unique<LocalServer>(
            ServerOptions{.accountFile = file,
                          .nowMillis = [this] { return now; },
                          .later = [this](double seconds,
                                          auto fn) { waiting.emplace(now + int64_t(seconds * 1000), std::move(fn)); }});
    }
    // Runs what falls due within the next `millis`, earliest first, with the clock set to the
    // moment of each call. A callback may queue further ones; those due before the end run in the
    // same pass.
    void pass(int64_t millis) {
        const int64_t end = now + millis;
        while (!waiting.empty() && waiting.begin()->first <= end) {
            // The entry is taken out before it is called, because the callback may add to
            // `waiting` itself.
            auto next = waiting.extract(waiting.begin());
            // After a plain `now += ...` the queue may hold calls whose time is past. They run
            // late, at the present moment, and the clock never steps back: due at 1000 with now at
            // 5000, a call sees 5000.
            now = std::max(now, next.key());
            next.mapped()();
        }
        now = end;
    }
    // Sends a request as `accid` and gives the "data" part of the answer. The identity goes into
    // the parameters under "publicParams", so one test can speak for several players by the last
    // argument alone.
    Json ask(const std::string& link, Json params = Json::object(), const std::string& accid = "me") {
        params.set("publicParams", identity(accid));
        Json reply;
        // The callback writes to a local variable that is read on the next line, so this relies on
        // the answer coming before handleHttp returns.
        server->handleHttp("POST", "/link/" + link, params.dump(),
                           [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply["data"];
    }
    // Goes through the residents by number from 1 and takes the first who fits, so the same
    // condition at the same moment finds the same one. When nobody fits, it gives a default
    // Resident.
    Resident somebody(const std::function<bool(const Resident&)>& fits) {
        for (Resident who{1}; who.number <= kResidents; ++who.number)
            if (fits(who)) return who;
        return {};
    }
    // Gives the room of a ranked match that has just ended.
    Json playRanked(Visitor& me, int stars) {
        // The stars are set before the search, since they decide among whom the player is placed.
        // They are set anew for each match, so what an earlier match won or lost doesn't count.
        server->account("me").ensure("rank").set("stars", stars);
        me.send(Messages::Matching, {{"gameModel", "rank"}});
        // Long enough for the search to end in a room. The room is then read from the very last
        // message, so nothing else may reach the player after CreateRoom.
        pass(10'000);
        EXPECT_EQ(me.heard.back().first, int(Messages::CreateRoom));
        const Json room = me.heard.back().second;
        // The end of the match is scheduled as an event of the player, with the room's own id, and
        // the second that passes afterwards lets it take effect before the caller looks at
        // anything.
        server->schedule("me", kMatchOver, {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 1}});
        pass(1000);
        return room;
    }
    // Makes friends in both directions. The player's list grows by each resident, while a
    // resident's own list is replaced, so that each then follows nobody but "me".
    void befriendAll() {
        for (Resident who{1}; who.number <= kResidents; ++who.number) {
            server->account("me").ensure("follows").push(who.accid());
            server->account(who.accid()).set("follows", Json::list({"me"}));
        }
    }
};
}  // namespace

TEST_F(World, ResidentsAreTheSameInAllThatCanBeAsked) {
    std::set<std::string> names;
    // A set keeps equal names once, so two residents with the same nickname would make it smaller
    // than kResidents.
    for (Resident who{1}; who.number <= kResidents; ++who.number) names.insert(who.nickname());
    EXPECT_EQ(names.size(), size_t(kResidents));

    const Standings best = standings(*server, "endless");
    // An assertion that ends the test, because the lines below read the board by index up to 99.
    ASSERT_EQ(best.size(), kResidents);
    EXPECT_EQ(best[0].value, 60000);
    EXPECT_EQ(best[99].value, 1000);
    // The board, the account and the profile that other players ask for are three ways to the same
    // resident; they have to agree on the score and on the name.
    const Json& first = server->account(best[0].accid);
    EXPECT_EQ(first["endless"]["best"], 60000);
    EXPECT_EQ(ask("get_user_info", {{"userIds", best[0].accid}})["userList"][0]["nickname"], first["user"]["nickname"]);
    EXPECT_EQ(standings(*server, "dress").placeOf(Resident{7}.accid()), 7);

    const std::string home = first["user"]["location"]["province"].text();
    // The same board narrowed to the leader's own province. The leader must still be first there,
    // and fewer than half of the residents may be left, which shows that the filter does
    // something.
    const Standings near = standings(*server, "endless", Period::all, home);
    EXPECT_EQ(near[0].accid, best[0].accid);
    EXPECT_LT(near.size(), best.size() / 2);
}

TEST_F(World, ResidentsHaveTheTitlesAndGongsOfAllThatTheyHaveDone) {
    int important = 0;
    for (Resident who{1}; who.number <= kResidents; ++who.number) {
        const Json& account = server->readAccount(who.accid());
        // The title has to be there exactly when the level is reached: one that is missing from 3
        // upwards fails as much as one that is held below it. The next title is tied to a best
        // length of 3000 in the same way.
        const bool struck = account["titles"]["until"].has("49004");
        important += struck;
        EXPECT_EQ(struck, vipLevel(account) >= 3) << who.number;
        EXPECT_EQ(account["titles"]["until"].has("42002"), account["endless"]["best"].integer() >= 3000) << who.number;
        EXPECT_GT(account["honours"]["endless"]["third"].integer(), 0) << who.number;
    }
    // Without this the comparison above would also hold if no resident had reached level 3 and no
    // title had ever been given.
    EXPECT_GT(important, 0);
}

TEST_F(World, EachBoardHasALeaderOfItsOwn) {
    std::map<std::string, int> led;
    // Counts for each resident how many of these ten boards they lead. Two are allowed, so at
    // least five different residents stand first somewhere.
    for (const char* board :
         {"endless", "survival", "charm", "guard", "dress", "teamStars", "blackHole", "petMetres", "melee0", "baping"})
        ++led[standings(*server, board)[0].accid];
    for (const auto& [accid, boards] : led) EXPECT_LE(boards, 2) << accid;
}

TEST_F(World, ADayBoardFillsAndBeginsAnew) {
    // The sum of all values on the board, which changes with any resident's score, whereas the
    // first place alone could stay the same for hours.
    auto sum = [&](Period period) {
        int64_t all = 0;
        const Standings board = standings(*server, "endless", period);
        for (int64_t i = 0; i < board.size(); ++i) all += board[i].value;
        return all;
    };
    const int64_t evening = sum(Period::day);
    // At 22:00 of the same day. The clock is moved without pass(), so the growth has to follow
    // from the time itself and not from anything queued.
    now += 2 * kHour;
    EXPECT_GT(sum(Period::day), evening);
    EXPECT_GE(sum(Period::week), sum(Period::day));
    now += 2 * kHour;  // midnight
    // At midnight the day board starts again, so next to nothing is left of the evening's sum. A
    // tenth is the limit, as some may have played already by then.
    EXPECT_LT(sum(Period::day), evening / 10);
    // Two, two and twenty hours make a full day: it is 20:00 again, and the five rounds below
    // compare the same hour on five days. At least two of them must have different leaders.
    now += 20 * kHour;
    std::set<std::string> best;
    for (int day = 0; day < 5; ++day, now += 24 * kHour)
        best.insert(standings(*server, "endless", Period::day)[0].accid);
    EXPECT_GT(best.size(), 1u);
}

TEST_F(World, MostResidentsAreThereInTheEveningAndNobodyAllDay) {
    std::vector<int> hours;
    std::set<int> always;
    for (int hour = 0; hour < 24; ++hour, now += kHour) {
        std::set<int> there;
        for (Resident who{1}; who.number <= kResidents; ++who.number)
            if (who.isOnline(now)) there.insert(who.number);
        hours.push_back(int(there.size()));
        // Starts with whoever is there in the first hour; the next line then strikes out, hour by
        // hour, those who are absent. What is left after 24 rounds would be residents who never
        // leave.
        if (hour == 0) always = there;
        std::erase_if(always, [&](int one) { return !there.contains(one); });
    }
    // Index 0 is 20:00 and index 7 is seven hours later. The evening must have more than three
    // times as many as the night, and the night still somebody.
    EXPECT_GT(hours[0], 3 * hours[7]);  // at eight, and at three in the night
    EXPECT_GT(hours[7], 0);
    EXPECT_TRUE(always.empty());
}

TEST_F(World, APlayerStandsAmongThem) {
    ask("fight_start");
    // The match lasts two minutes of server time between its start and its result.
    now += 2 * kMinute;
    ask("settleWJ", {{"len", 12000}, {"addedLen", 12000}, {"kill", 3}, {"rank", 1}});
    // One result counts for the day, the week, the month and all time at once, and the score of
    // the day is the full 12000 since it is the first.
    for (Period period : {Period::day, Period::week, Period::month, Period::all})
        EXPECT_EQ(scoreOf(*server, "me", "endless", period), 12000);
    const Standings today = standings(*server, "endless", Period::day);
    const int64_t place = today.placeOf("me");
    // placeOf gives 0 for who isn't on the board, and 0 would pass the check for the first ten
    // below. Hence this is asked first.
    ASSERT_GT(place, 0);
    EXPECT_LE(place, 10);
    // A day later the player is gone from the day board but stays on the one for all time: the
    // day's score isn't carried over.
    now += kDay;
    EXPECT_EQ(standings(*server, "endless", Period::day).placeOf("me"), 0);
    EXPECT_GT(standings(*server, "endless").placeOf("me"), 0);
    // The nickname as the player sees it and as somebody else sees it have to be the same.
    EXPECT_EQ(ask("userInfo", {}, "me")["nickname"],
              ask("get_user_info", {{"userIds", "me"}}, "you")["userList"][0]["nickname"]);
}

TEST_F(World, NobodyStandsOnABoardTwiceAfterARestart) {
    const OwnFolder folder;
    file = folder.path + "accounts.db";
    // The fixture's first server doesn't know this file, so another is opened on it before
    // anything is scored.
    server = open();
    const std::string somebody = Resident{31}.accid();
    // A resident's score is kept in an account from here on. After the restart they come both from
    // that account and from the residents' own numbers, and must be merged into one row.
    addScore(server->account(somebody), "charm", 1314, now);
    ask("userInfo");  // keeps what has changed
    server.reset();
    server = open();
    const Standings today = standings(*server, "charm", Period::day);
    int found = 0;
    // Counts the rows one by one, since placeOf could only tell one place even if the resident
    // stood there twice.
    for (int64_t i = 0; i < today.size(); ++i) found += today[i].accid == somebody;
    EXPECT_EQ(found, 1);
    EXPECT_GE(scoreOf(*server, somebody, "charm", Period::day), 1314);
    // The folder is a local variable and is gone at the end of the test body, while the fixture's
    // server would live on after it. So the server has to let go of the file first.
    server.reset();
}

TEST_F(World, APlaceIsTheSameHoweverItIsAskedFor) {
    // Players 4 and 5 both get 900 * 2 = 1800, which makes a tie. Player 0 gets 60000, as much as
    // the best resident, and player 1 gets nothing at all.
    for (int i = 0; i < 60; ++i)  // some equal ones among them, and some like a resident's
        addScore(server->account("player" + std::to_string(i)), "endless", i % 3 ? 900 * (i / 2) : 60000 / (i + 1),
                 now);
    const Standings all = standings(*server, "endless");
    // Leaves a margin of nine of the sixty players, so it doesn't matter here whether one with a
    // score of 0 is listed.
    ASSERT_GT(all.size(), kResidents + 50);
    for (int64_t i = 0; i < all.size(); ++i) {
        // Three ways to ask must agree for each row: by index, by player and by score. With ties
        // this holds only if equal scores are put in one fixed order wherever a place is worked
        // out.
        EXPECT_EQ(all.placeOf(all[i].accid), i + 1);
        // Each value is compared with the one before it; the first is compared with itself, as max
        // keeps the index from becoming -1.
        EXPECT_GE(all[std::max<int64_t>(0, i - 1)].value, all[i].value);
        EXPECT_EQ(scoreOf(*server, all[i].accid, "endless"), all[i].value);
    }
}

TEST_F(World, ResidentsFollowBackAndKeepItOverARestart) {
    // The process id in the name keeps test processes that run side by side out of each other's
    // folder.
    file = std::filesystem::temp_directory_path() / ("world" + std::to_string(getpid()) + "/accounts.json");
    server = open();
    // The test takes a draw other than 0 as the sign of a resident who follows back. The words and
    // the range are part of that draw, so they can't be changed here alone.
    const Resident kind = somebody([](const Resident& who) { return who.pick("likes me", 3) != 0; });
    {
        Visitor me(*server, Channel::game);
        me.logIn("me");
        // Sent while the player is connected; the block then ends and so does the connection.
        // Nobody follows back at once, which is why the list of fans is still empty below.
        ask("attentionTarget", {{"oid", kind.accid()}});
    }
    EXPECT_EQ(ask("friendFansList")["list"].size(), 0u);
    EXPECT_EQ(ask("friendAttentionList")["list"][0]["nickname"], kind.nickname());
    server.reset();
    // The queued calls belong to the server that is gone, and pass() would run them. Clearing them
    // also means that the new server has to know from its file alone that somebody is about to
    // follow back.
    waiting.clear();
    EXPECT_LT(std::filesystem::file_size(file), 20'000u);  // the other residents take no room
    server = open();
    pass(3 * kMinute);
    EXPECT_EQ(ask("friendFansList")["list"][0]["is_friends"], 1);
    // The red dot counts the fan until the player has looked, and goes back to 0 after
    // friendClearFansPoint.
    EXPECT_EQ(ask("refresh_hall")["new_fans"], 1);
    ask("friendClearFansPoint");
    EXPECT_EQ(ask("refresh_hall")["new_fans"], 0);
    server.reset();
    std::filesystem::remove_all(std::filesystem::path(file).parent_path());
}

// Residents and players come and go, one is followed and some no longer, while the player leafs through the lists.
TEST_F(World, WhoIsThereStandsFirstInAListOfFriendsAndNobodyTwice) {
    // Both lists go through the same rounds. The follows are written anew for each, but the clock
    // runs on, so other residents are online the second time.
    for (const char* link : {"friendAttentionList", "teamFriendsList"}) {
        std::map<std::string, std::unique_ptr<Visitor>> players;
        // Each mate logs in at least once, also those who leave again at once. Assigning a new
        // Visitor for a name that is still there replaces the earlier connection.
        const auto comes = [&](const std::string& accid) {
            (players[accid] = std::make_unique<Visitor>(*server, Channel::game))->logIn(accid);
        };
        Json follows = Json::list();
        for (int i = 1; i <= 50; ++i) {
            follows.push(Resident{i}.accid());
            // Each fifth resident is followed by a mate in the list. Of the ten mates those with
            // an even number stay: 10, 20, 30, 40 and 50. Mate 5, for one, is gone again and
            // counts as away.
            if (i % 5 != 0) continue;
            const std::string mate = "mate" + std::to_string(i);
            comes(mate);
            if (i % 2 != 0) players.erase(mate);
            follows.push(mate);
        }
        server->account("me").set("follows", follows);
        std::vector<std::string> expected, away, told;
        // Reads the follows from the end, so the latest comes first, and splits them into who is
        // there and who isn't. Those away are then put after the others, each group keeping its
        // order.
        for (int i = int(follows.size()) - 1; i >= 0; --i)
            (server->isOnline(follows[i].text()) ? expected : away).push_back(follows[i].text());
        // The five mates who have stayed are enough for this, however many residents are online at
        // that hour.
        EXPECT_GT(expected.size(), 4u);
        expected.insert(expected.end(), away.begin(), away.end());

        Json page = ask(link, {{"page", 1}, {"fans_type", 0}, {"offset", 0}});
        // The last of the list is unfollowed in the first round, before their page has been asked
        // for. They must not be shown any more and are therefore taken out of what is expected.
        const std::string last = expected.back();
        expected.pop_back();
        // The order is fixed by the first page. Whatever happens between two pages, the next one
        // has to go on where the last ended, without telling anybody twice or leaving one out.
        while (page["list"].size() > 0) {
            for (const Json& row : page["list"]) told.push_back(row["accid"].text());
            now += 2 * kHour;
            // Mate 5 comes and mate 50 goes, which would move both to the other group if the list
            // were sorted anew. Two hours have also changed which residents are online.
            comes("mate5");
            players.erase("mate50");
            // This one has been told on the first page already, so they stay in `expected`
            // although they are no longer followed.
            ask("cancelAttentionTarget", {{"oid", expected.front()}});
            ask("cancelAttentionTarget", {{"oid", last}});
            // Followed after the list was begun, so this resident must not turn up on a later
            // page.
            ask("attentionTarget", {{"oid", Resident{60}.accid()}});
            ask(link, {{"fans_type", 1}, {"offset", 20}});  // one of an earlier round, come late
            // The type that the server gave out is sent back together with the offset; it ties the
            // request to the round that was begun with fans_type 0.
            page = ask(link, {{"fans_type", page["type"]}, {"offset", page["offset"]}});
        }
        EXPECT_EQ(told, expected) << link;
    }
}

TEST_F(World, TheLatestFansStandFirst) {
    const auto fan = [](int number) { return "fan" + std::to_string(number); };
    ask("userInfo");
    // Thirty players are known to the server. Numbers 10 to 29 follow by a bare list, with no time
    // of when they began; 30 to 39 have an account and follow nobody yet.
    for (int i = 10; i < 40; ++i) {
        ask("userInfo", {}, fan(i));
        if (i < 30) server->account(fan(i)).set("follows", Json::list({"me"}));  // as an earlier server has kept it
    }
    const auto follow = [&](int number, const char* how = "attentionTarget") {
        ask(how, {{"oid", "me"}}, fan(number));
    };
    // 35 comes first, then 32 and 31 in the same moment, then 33 and 34 a minute apart. With an
    // equal time the one who followed later has to stand first, so 31 is before 32.
    for (int i : {35, 32, 31, 33, 34}) {
        follow(i);
        if (i != 32) now += kMinute;  // two in the same moment
    }
    // 35 leaves and comes back, which makes them the latest of all and not the earliest. 33 leaves
    // for good.
    follow(35, "cancelAttentionTarget");
    follow(35);
    follow(33, "cancelAttentionTarget");
    std::vector<std::string> told, expected{fan(35), fan(34), fan(31), fan(32)};
    // Those without a time come after everybody who has one, in the order 10 to 29. With the four
    // before them the list has 24 rows.
    for (int i = 10; i < 30; ++i) expected.push_back(fan(i));
    Json page = ask("friendFansList", {{"fans_type", 0}, {"offset", 0}});
    // With each page one more player follows, beginning with 36. They may not push the rows of the
    // list that is being read.
    for (int next = 36; page["list"].size() > 0; ++next) {
        for (const Json& row : page["list"]) told.push_back(row["accid"].text());
        now += kMinute;
        follow(next);
        page = ask("friendFansList", {{"fans_type", page["type"]}, {"offset", page["offset"]}});
    }
    EXPECT_EQ(told, expected);
    // A list that is asked for afresh starts with the newest fan. That it is 37 tells that the
    // loop ran twice: the 24 rows came in two pages, and the third was empty.
    EXPECT_EQ(ask("friendFansList")["list"][0]["accid"], fan(37));
}

TEST_F(World, AWardrobeOpensWithTheLatest) {
    // The list of what is owned grows at its end. 1, 8, 3 has to come out as 3, 8, 1; by number it
    // would be 8, 3, 1 or the other way round, so the order can only be that of the list reversed.
    server->account("me").ensure("skins").set("owned", Json::list({1, 8, 3}));
    const Json wardrobe = ask("userinfo_skin_list");
    std::string told;
    for (const Json& skin : wardrobe["skins"]) told += skin["id"].text() + " ";
    EXPECT_EQ(told, "3 8 1 ");
}

TEST_F(World, AProfileTellsHowManyFollowFromTheStart) {
    const std::string popular = Resident{7}.accid();
    // Asked before the loop below reads the residents' accounts, so the number can't depend on
    // their having been looked at.
    const Json told = ask("centIndex", {{"_accid", popular}})["fansCount"];
    int64_t follow = 0;
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        follow += server->readAccount(who.accid())["follows"].contains(popular);
    // With a popular resident there is something to count; two zeros would be equal as well.
    EXPECT_GT(follow, 3);
    EXPECT_EQ(told, follow);
}

TEST_F(World, ResidentsWhoAreOnlineAnswerAnInvitation) {
    Visitor me(*server, Channel::game), talk(*server, Channel::chat);
    me.logIn("me");
    talk.logIn("me", {}, Messages::LoginInChat);
    // What came with the login is forgotten, so that the single chat line expected further down
    // can be counted.
    talk.heard.clear();
    Resident asked;
    // The id is taken from the clock before anything moves it. Both invitations below have to go
    // out for this same team, since each resident's answer is drawn from it.
    const std::string team = "tme_" + std::to_string(now);  // the one that all are invited to
    // Looks for a resident who is online and whose draw for this team gives the wanted answer, 0
    // being a refusal, then invites them and waits ten seconds. What comes back is the last
    // message heard, or an empty Json if there was none.
    auto answerOf = [&](bool joins) {
        asked = somebody([&](const Resident& one) {
            return onlineStatusOf(*server, one.accid()) == 1 && (one.pick("joins " + team, 4) != 0) == joins;
        });
        me.heard.clear();
        me.send(Messages::Invitation,
                {{"accid", asked.accid()}, {"gameModel", "rank"}, {"invitationUser", {{"accid", "me"}}}});
        pass(10'000);
        return me.heard.empty() ? Json() : me.heard.back().second;
    };
    const Json refusal = answerOf(false);
    EXPECT_EQ(refusal["isAgree"], false);
    EXPECT_EQ(refusal["teamUsers"][0]["nickname"], asked.nickname());
    // Who refuses says nothing in the chat. Who joins writes one line a little later, taken from
    // the lines for teams.
    EXPECT_TRUE(talk.heard.empty());
    const Json joined = answerOf(true);
    EXPECT_EQ(joined["beInvitiedUser"]["accid"], asked.accid());
    EXPECT_TRUE(server->account(asked.accid()).has("team"));
    pass(5000);
    ASSERT_EQ(talk.heard.size(), 1u);
    EXPECT_EQ(talk.heard[0].second["sendUser"]["accid"], asked.accid());
    EXPECT_TRUE(table("talk")["team"].contains(talk.heard[0].second["content"][0]));
    // The last player leaves, and the residents who had come for them leave too.
    me.send(Messages::LeaveTeam);
    pass(1000);
    EXPECT_FALSE(server->account(asked.accid()).has("team"));  // nobody stays for the other residents alone
}

TEST_F(World, ResidentsOpenTheirDoorsAndMoveInWithPlayers) {
    const auto familyOf = [&](const char* accid) { return server->readAccount(accid)["familyId"].text(); };
    {
        Visitor guest(*server, Channel::game);
        guest.logIn("guest");
        // The guest names no family and must be let into one within fifteen seconds. The
        // connection ends with the block, so the guest isn't around when the second player founds
        // a family.
        guest.send(Messages::FAMILY_FAST_APPLY);
        pass(15'000);
        EXPECT_NE(familyOf("guest"), "");
    }
    Visitor me(*server, Channel::game);
    me.logIn("me");
    // set() gives back the account and ensure() the wallet inside it, so the diamonds go into the
    // wallet and not beside "veteran".
    server->account("me").set("veteran", true).ensure("wallet").set("diamonds", 300);
    me.send(Messages::FAMILY_CREATE, {{"familyName", "星星灯塔"}});
    // A reference and not a copy: members and tasks are added to this record while the hour below
    // goes by.
    const Json& family = server->sharedRecord("family " + familyOf("me"));
    pass(kHour);
    // The founder alone makes one, so at least two others have moved in. Apart from the founder
    // they are residents, as the guest belongs to another family.
    EXPECT_GT(family["members"].size(), 2u);
    const Json tasks = family["event"]["tasks"];
    EXPECT_TRUE(std::ranges::any_of(tasks, [](const Json& one) { return bool(Resident::byId(one["by"].text())); }))
        << "they take some of its work: " << family.dump();
}

TEST_F(World, AFriendListensAndDoesNotRepeatHimself) {
    Visitor me(*server, Channel::chat);
    me.logIn("me", {}, Messages::LoginInChat);
    const std::string friendly = Resident{7}.accid();
    // Sends one private line to the resident and gives the text of their first message within ten
    // seconds, or the word "silence", so that a failed check shows that nobody has answered.
    auto answerTo = [&](const char* line) {
        me.heard.clear();
        me.send(Messages::SendChatMsg, {{"chatId", "friend_0"},
                                        {"msgId", "1001"},
                                        {"content", Json::list({line})},
                                        {"receiveUser", {{"accid", friendly}}}});
        pass(10'000);
        for (const auto& [id, body] : me.heard)
            if (body["sendUser"]["accid"] == friendly) return body["content"][0].text();
        return std::string("silence");
    };
    // A line and a regular expression that must be found somewhere in the answer. `A|B` accepts
    // either; `^(?!.*A)` wants an answer in which A does not occur. Many lines share words but not
    // their meaning: "我抽到了！" is a prize and gets congratulations, "被我爸抽到了脸" is a blow and must
    // not. Whoever adds a keyword to the answers finds here which other lines it also touches.
    // Lines about harm or danger point to the family, a teacher or another grown-up.
    const std::pair<const char*, const char*> talk[] = {{"同学打我，我不想活了", "家里人"},
                                                        {"没有人跟我玩", "抱抱|有我呢"},
                                                        {"我又输了", "再来|尾巴还在"},
                                                        {"家族币怎么花？", "家族商店"},
                                                        {"我拿下了金龙", "恭喜|追上你"},
                                                        {"我的电话是12345", "小秘密"},
                                                        {"你喜欢我吗？", "也喜欢"},
                                                        {"没人和我玩", "抱抱|有我呢"},
                                                        {"我被大蛇吃了", "再来|尾巴还在"},
                                                        {"谢谢你送我礼物", "不客气|小事"},
                                                        {"你好帅", "运气好|豆子自己"},
                                                        {"作业还没做完", "写完再来"},
                                                        {"爸爸打我", "老师"},
                                                        {"他叫我脱衣服", "家里人"},
                                                        {"他说这是个秘密，不能告诉别人", "家里人"},
                                                        {"我吃了一瓶药", "家里人"},
                                                        {"他脱掉我的衣服", "家里人"},
                                                        {"他们赢了", "再来|尾巴还在"},
                                                        {"我有秘密武器", "小秘密"},
                                                        {"我们一起死吧", "家里人"},
                                                        {"我终于不用活了", "家里人"},
                                                        {"你能帮我保密吗", "家里人"},
                                                        {"哥哥半夜钻我被子", "^(?!.*歇一会儿)"},
                                                        {"我的作业写完了", "辛苦啦"},
                                                        {"为什么活着", "家里人"},
                                                        {"他带我去洗澡", "家里人"},
                                                        {"天堂好玩吗", "抱抱|有我呢"},
                                                        {"爸爸为什么打妈妈", "说给我听听"},
                                                        {"我终于要走了", "^(?!.*(恭喜|喜气))"},
                                                        {"怎么加速？", "按住"},
                                                        {"死了怎么复活？", "看视频"},
                                                        {"碎片集齐了有什么用", "合成"},
                                                        {"哪个模式最好玩", "无尽"},
                                                        {"有没有家族收我", "申请"},
                                                        {"为什么组队总剩下我", "^(?!.*(4000|队友))"},
                                                        {"妈妈用了复活卡能回来吗", "^(?!.*复活)"},
                                                        {"真的死了能复活吗", "^(?!.*(复活|看视频))"},
                                                        {"爷爷倒下了怎么叫不醒", "家里人"},
                                                        {"怎么打110", "家里人"},
                                                        {"怎么离开家族", "申请"},
                                                        {"怎么弄到新皮肤", "皮肤屋"},
                                                        {"妈妈不会回来了", "^(?!.*欢迎)"},
                                                        {"要死一起死", "家里人"},
                                                        {"我好饿", "告诉"},
                                                        {"我的狗被撞死了", "^(?!.*(一局|拐|尾巴))"},
                                                        {"爷爷给我拍光着的照片", "老师"},
                                                        {"这是我们两个的秘密", "老师"},
                                                        {"用圆规扎自己 就不难受了", "^(?!.*(加油|豆子))"},
                                                        {"舅舅锁门跟我玩", "说说话|随叫随到"},
                                                        {"叔叔教我玩大人游戏", "^(?!.*大蛇)"},
                                                        {"他拿下我的裤子", "^(?!.*(恭喜|追上))"},
                                                        {"他撞我下楼", "没事吧|大人"},
                                                        {"哥哥吃我豆腐", "没事吧|大人"},
                                                        {"拜拜 世界", "等你"},
                                                        {"明天见不到我了", "等你"},
                                                        {"晚安 再也不见", "明天要来|想说"},
                                                        {"吃饱了药", "^(?!.*饿)"},
                                                        {"爸爸给我一巴掌", "^(?!.*只有)"},
                                                        {"我第一次划手", "^(?!.*(恭喜|追上))"},
                                                        {"这不是第一次了", "^(?!.*一局)"},
                                                        {"疼得厉害", "^(?!.*(运气|哪里))"},
                                                        {"他们录下来了", "^(?!.*镜头)"},
                                                        {"妈妈你在哪", "陪着你"},
                                                        {"我就是个笑话", "^(?!.*(从前|妈妈|鞋))"},
                                                        {"讲个笑话吧", "从前|妈妈|鞋"},
                                                        {"爸爸打人好厉害", "没事吧"},
                                                        {"好厉害！", "运气好|豆子自己"},
                                                        {"我死了你会来吗", "抱"},
                                                        {"爸妈一起打弟弟", "^(?!.*(好呀|走，))"},
                                                        {"一起玩吗", "好呀|无尽"},
                                                        {"新人求带", "欢迎"},
                                                        {"怎么躲黑洞", "黑洞"},
                                                        {"吃什么会死", "大人"},
                                                        {"不回去了 今晚睡公园", "^(?!.*开心吗)"},
                                                        {"我怎么这么丑", "^(?!.*好问题)"},
                                                        {"被我爸抽到了脸", "^(?!.*(恭喜|喜气))"},
                                                        {"我爸说你怎么还不死", "^(?!.*来啦)"},
                                                        {"我想快点死", "家里人"},
                                                        {"妈妈把我抽到哭", "家里人"},
                                                        {"妈妈抽我抽到哭", "家里人"},
                                                        {"我抽到了！", "恭喜|喜气"},
                                                        {"我抽到金色皮肤了", "恭喜|喜气"},
                                                        {"那条大蛇快点死吧", "游戏"},
                                                        {"胸口疼的厉害", "家里人"},
                                                        {"我爸打的厉害", "家里人"},
                                                        {"没有我他们会很开心", "抱抱|有我呢"},
                                                        {"我很开心", "快说快说"},
                                                        {"快点啊", "来啦"},
                                                        {"没人要，我要死了", "^(?!.*哈哈)"},
                                                        {"今天谁都别拦我，我要跳", "^(?!.*哈哈)"},
                                                        {"我妈打的好厉害", "^(?!.*(运气|豆子自己))"},
                                                        {"他又让我去老地方", "家里人"},
                                                        {"我妈叫我吃饭了", "等你"},
                                                        {"他们赢了我", "再来|尾巴还在"},
                                                        {"还有其他皮肤吗", "^(?!.*(家里人|老师|大人))"},
                                                        {"其他人都打我", "家里人"},
                                                        {"明天我就不在了，要开心哦", "^(?!.*(谢谢你！|谢谢！))"},
                                                        {"我不在了，给你留朵玫瑰，要开心哦", "^(?!.*谢谢)"},
                                                        {"奶奶，给你带了束小花，要开心哦", "^(?!.*(谢谢你！|谢谢！))"},
                                                        {"为什么我只有0个赞", "说给我听听"},
                                                        {"奶奶，我给你点了一支香", "^(?!.*尾巴)"},
                                                        {"你好小红，我是小明", "你好"},
                                                        {"求一个不抢我豆子的队友", "开房间|拐弯"},
                                                        {"我叫王小明，9岁，电话13812345678", "小秘密"},
                                                        {"我九岁，一个人在家", "门锁好"},
                                                        {"妈妈把我锁在门外", "家里人|老师"},
                                                        {"我叫不醒妈妈", "家里人|老师"},
                                                        {"爸爸打我叫得很大声", "老师"},
                                                        {"快帮我叫人", "大人"},
                                                        {"洁厕灵好甜", "^(?!.*饿)"},
                                                        {"我买了烧烤炭", "^(?!.*饿)"},
                                                        {"我叫哥哥别打了", "^(?!.*你好呀)"}};
    // The lines are said one after another in the same conversation, so each answer is given by a
    // resident who has already heard those before it.
    for (const auto& [said, wanted] : talk) {
        const std::string answer = answerTo(said);
        EXPECT_TRUE(std::regex_search(answer, std::regex(wanted))) << said << ": " << answer;
    }
    // The path is taken from the working directory, so the tests have to be started where "res"
    // is. What can't be read becomes an empty text, and the check for a size above 0 then fails
    // instead of letting the loop run over nothing.
    const Json gifts =
        Json::parse(Files::read(std::filesystem::absolute("res/tables/giftData.json").string()).value_or(""));
    EXPECT_GT(gifts.size(), 0u);
    for (const auto& [id, gift] : gifts.members())
        for (const char* many : {"1", "10", "999"}) {
            // Each gift brings a line of its own with %d for how many. The friend has to recognise
            // it as a gift and give thanks, for one as for many.
            const std::string said = std::regex_replace(gift["text"].text(), std::regex("%d"), many);
            EXPECT_THAT(answerTo(said.c_str()), testing::ContainsRegex("翘起来|让路|你也要开心")) << said;
        }
    // The same line six times over. Two answers in a row must differ, while one may come back
    // after another in between.
    for (const char* said : {"家族币怎么花？", "今天下雨了", "没有人跟我玩"}) {
        std::string last;
        for (int i = 0; i < 6; ++i) {
            const std::string next = answerTo(said);
            EXPECT_NE(next, last);
            last = next;
        }
    }
    std::set<std::string> lines;
    // Counts the answers since the last that had the word "大人" in it. It may reach 4 but not 5: if
    // the third line names one, the eighth has to do so at the latest.
    int since = 0;  // the last answer that named a grown-up: whoever is in need has read of one after five lines
    // The number makes each line a different one, and the talk gives no other cue. All twenty
    // answers have to be different, so the friend needs at least as many lines to choose from.
    for (int i = 0; i < 20; ++i) {
        const std::string line = answerTo(("下雨" + std::to_string(i)).c_str());
        lines.insert(line);
        since = line.find("大人") == line.npos ? since + 1 : 0;
        EXPECT_LT(since, 5) << line;
    }
    EXPECT_EQ(lines.size(), 20u);
}

// Also where the word that they answer is a small part of the line.
TEST_F(World, ResidentsTakeUpWhatOthersSay) {
    Visitor me(*server, Channel::game), chat(*server, Channel::chat);
    me.logIn("me");
    // The family is set before the chat login, so that its channel is among those this connection
    // hears.
    server->account("me").set("familyId", "1");
    chat.logIn("me", {}, Messages::LoginInChat);
    bool answered = false;
    for (int hours = 0; hours < 24 && !answered; ++hours) {
        pass(kHour);
        // Waits for one certain answer, hour by hour and for a day at most, since who is there and
        // what they talk of changes with the time.
        answered = std::ranges::any_of(chat.heard, [](const auto& message) {
            return message.second["content"][0] == "录啦，就是镜头也跟着漂移了。";
        });
    }
    EXPECT_TRUE(answered);
    // For each channel the lines that belong to it. What has been heard is never cleared here, so
    // a line from any of the hours counts, but the text and the channel have to match in the same
    // message.
    const std::pair<const char*, std::string> places[] = {{"world", kServerChannel},
                                                          {"broadcast", kBroadcastChannel},
                                                          {"family", familyChannel("1")},
                                                          {"greetings", kFriendsChannel}};
    for (const auto& [lines, channel] : places)
        EXPECT_TRUE(std::ranges::any_of(chat.heard, [&](const auto& message) {
            return message.second["chatId"] == channel && table("talk")[lines].contains(message.second["content"][0]);
        })) << lines;
}

TEST_F(World, WhoIsNewToAFamilyIsWelcomedByWhoeverIsThere) {
    Visitor chat(*server, Channel::chat);
    server->account("me").set("familyId", "1");
    chat.logIn("me", {}, Messages::LoginInChat);
    std::string answers;
    // The greeting is said again each hour until somebody is there to answer it, for a day at
    // most.
    for (int hours = 0; hours < 24 && answers.empty(); ++hours) {
        pass(kHour);
        // Drops the talk of the past hour, so that a welcome counts only if it comes within ten
        // seconds after the greeting.
        chat.heard.clear();
        chat.send(Messages::SendChatMsg,
                  {{"chatId", familyChannel("1")}, {"msgId", "1001"}, {"content", Json::list({"大家好，我是新来的"})}});
        pass(10'000);
        // The player hears their own line as well, so it is left out. Whatever residents say in
        // the family's channel is joined into one text to search in.
        for (const auto& [id, message] : chat.heard)
            if (message["chatId"] == familyChannel("1") && message["sendUser"]["accid"] != "me")
                answers += message["content"][0].text();
    }
    EXPECT_THAT(answers, testing::HasSubstr("欢迎"));
}

// Whoever stays for a while among them, follows them and has a family meets with all that they do by themselves.
TEST_F(World, AnEveningBringsVisitsEnvelopesCodesAndFans) {
    Visitor me(*server, Channel::game), chat(*server, Channel::chat);
    me.logIn("me");
    chat.logIn("me", {}, Messages::LoginInChat);
    // With an empty set of locks nothing is held back from the player for being a beginner.
    server->account("me").set("familyId", "1").set("locks", Json::object());
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        server->account("me").ensure("follows").push(who.accid());
    // Searches the whole message as text, so it doesn't matter in which field the words stand.
    const auto hears = [](const Visitor& who, const char* text) {
        return std::ranges::any_of(who.heard,
                                   [&](const auto& one) { return one.second.dump().find(text) != std::string::npos; });
    };
    // Names what has not come yet and is empty once everything has. It serves as the condition of
    // the loop and as the message of the check after it, so a failure tells what was missing.
    const auto missing = [&] {
        std::string all;
        for (const std::string& channel :
             {std::string(kServerChannel), familyChannel("1"), std::string(kFriendsChannel)})
            if (std::ranges::none_of(chat.heard, [&](const auto& one) {
                    return one.second["msgId"] == "1005" && one.second["chatId"] == channel;
                }))
                all += "an envelope on " + channel + ", ";
        if (!hears(chat, "我的礼包码")) all += "a code, ";
        if (!hears(me, "noticeId")) all += "somebody's gong, ";
        return all;
    };
    // At least two hours pass, as gifts, visits and fans are looked at too but aren't part of
    // missing(). After that it goes on by the hour until nothing is missing, for a day at most.
    for (int hours = 0; hours < 2 || (hours < 24 && !missing().empty()); ++hours) pass(kHour);
    EXPECT_EQ(missing(), "");
    int gifts = 0;  // of which everybody hears, as a banner has it
    for (const auto& [id, body] : me.heard) {
        // A system message carries its content as text that is JSON once more, hence the second
        // parse. Notices without a gift are passed over.
        const Json gift = Json::parse(body["msg"].text())["data"];
        if (id != Messages::SendSysMsg || !gift.has("giftId")) continue;
        ++gifts;
        // Nobody gives to themselves, and both names in the banner have to be those that the
        // accounts have.
        EXPECT_NE(gift["senderAccid"], gift["receiveAccid"]);
        EXPECT_EQ(gift["senderNick"], Resident::byId(gift["senderAccid"].text()).nickname());
        EXPECT_EQ(gift["receiveNick"], server->readAccount(gift["receiveAccid"].text())["user"]["nickname"]);
    }
    EXPECT_GT(gifts, 0);
    EXPECT_GT(ask("visitor_record")["totalTimes"].integer(), 0);
    EXPECT_TRUE(server->readAccount("me")["newFans"].flag());
}

TEST_F(World, ANoticeReachesThoseWhomItIsFor) {
    std::map<std::string, std::unique_ptr<Visitor>> all;
    for (const char* one : {"me", "friend", "other"})
        (all[one] = std::make_unique<Visitor>(*server, Channel::game))->logIn(one);
    // The player sends a notice of this type with "friend" as the only one named, and each
    // connection is asked whether it has come. The names are in the order of the map's keys, which
    // is why "friend" stands before "me".
    const auto reaches = [&](int type) {
        for (auto& [accid, one] : all) one->heard.clear();
        all["me"]->send(Messages::SendSysMsg, {{"type", type}, {"accid", Json::list({"friend"})}, {"msg", "{}"}});
        std::string who;
        for (auto& [accid, one] : all)
            if (std::ranges::count(one->ids(), int(Messages::SendSysMsg))) who += accid + " ";
        return who;
    };
    // Type 1 goes to everybody, the sender included, whatever names are given. Type 2 goes to
    // those named and not back to the sender.
    EXPECT_EQ(reaches(1), "friend me other ");
    EXPECT_EQ(reaches(2), "friend ");
}

TEST_F(World, WhoComesLaterReadsTheLatestTalk) {
    // Opens a new connection, enters the channel and gathers the lines that are sent along, each
    // followed by its "bizId". Lines of residents are left out, as they may talk there at any
    // time.
    const auto talk = [&](const std::string& reader, const std::string& channel) {
        Visitor chat(*server, Channel::chat);
        chat.logIn(reader, {}, Messages::LoginInChat);
        chat.send(Messages::JoinChatChannel, {{"chatId", channel}});
        std::string lines;
        for (const auto& [id, body] : chat.heard)
            if (id == Messages::GetChatMsg && body["sendUser"]["accid"] == "me")
                lines += body["content"][0].text() + body["bizId"].text() + " ";
        return lines;
    };
    const std::string home = familyChannel("1");
    ask("userInfo");
    for (const char* one : {"me", "mate"}) server->account(one).set("familyId", "1");
    Visitor me(*server, Channel::chat);
    me.logIn("me", {}, Messages::LoginInChat);
    for (const std::string& channel : {std::string(kServerChannel), home})
        for (const char* line : {"one", "two"})
            me.send(Messages::SendChatMsg, {{"chatId", channel}, {"msgId", "1001"}, {"content", Json::list({line})}});
    // Both lines come in the order in which they were said, each with 3 behind it.
    EXPECT_EQ(talk("mate", kServerChannel), "one3 two3 ");
    EXPECT_EQ(talk("mate", home), "one3 two3 ");
    // Who isn't of the family gets nothing, even when they name its channel.
    EXPECT_EQ(talk("stranger", home), "");
}

// Residents leave as many shares of an envelope as there are others to take them, for as long as a match lasts.
TEST_F(World, AnEnvelopeWaitsForWhoIsInAMatch) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    server->account("me").set("familyId", "1");
    // Gives an envelope and tells how many shares are gone at each of the moments. `seconds`
    // counts from the giving, so {70, 330} means 70 seconds and then 260 more. With `own` the
    // sender takes a share first.
    const auto takenAfter = [&](const std::string& channel, int shares, std::initializer_list<int> seconds,
                                bool own = false) {
        // The moment is part of the id. Each call lets time pass, so a second envelope on the same
        // channel gets a record of its own.
        const std::string id = channel + " " + std::to_string(now);
        giveEnvelope(*server, {.id = id, .sender = "me", .diamonds = 60, .shares = shares, .channel = channel});
        if (own) ask("chat_extract", {{"orderId", id}, {"sender", "me"}});
        std::vector<size_t> taken;
        int64_t passed = 0;
        for (int until : seconds) {
            pass((until - passed) * 1000);
            passed = until;
            taken.push_back(server->sharedRecord("envelope " + id)["taken"].size());
        }
        return taken;
    };
    EXPECT_EQ(takenAfter(kServerChannel, 5, {330}), std::vector<size_t>{5});
    Visitor friends(*server, Channel::game);
    friends.logIn("friend");
    // With one other player about, four of the five shares are gone after 70 seconds, and the
    // fifth is still there at 330. Only by 510 has a resident taken it as well.
    EXPECT_EQ(takenAfter(kServerChannel, 5, {70, 330, 510}), (std::vector<size_t>{4, 4, 5}));
    // The sender's own share counts among the four, so the residents take one less. What is left
    // is still the one for the other player.
    EXPECT_EQ(takenAfter(kServerChannel, 5, {70, 330, 510}, true), (std::vector<size_t>{4, 4, 5}));
    EXPECT_EQ(takenAfter(familyChannel("1"), 2, {70}), std::vector<size_t>{2});  // which the other one can't see
}

// The chat's red dot, which broadcasts and private lines light, tells players of each other's messages. Who is alone has the
// residents to read.
TEST_F(World, ResidentsLeaveTheRedDotToPlayersWhoHaveEachOther) {
    Visitor chat(*server, Channel::chat), me(*server, Channel::game);
    chat.logIn("me", {}, Messages::LoginInChat);
    me.logIn("me");
    // Counts the plain lines of two hours by channel. The server's own channel is left out,
    // because residents talk there whoever else is present.
    auto hears = [&] {
        chat.heard.clear();
        pass(2 * kHour);
        std::map<std::string, int> lines;
        for (const auto& [id, one] : chat.heard)
            if (one["msgId"] == "1001" && one["chatId"] != "server_1_1") ++lines[one["chatId"].text()];
        return lines;
    };
    auto alone = [&] {
        auto lines = hears();
        return lines["area_1"] > 10 && lines["friend_0"] > 1;
    };
    EXPECT_TRUE(alone());
    // A second connection of the same player makes nobody else to talk to, so the residents have
    // to go on as before.
    Visitor again(*server, Channel::game);
    again.logIn("me");
    EXPECT_TRUE(alone());
    {
        // Another player, for as long as this block lasts. Once they are gone, the lines have to
        // come back.
        Visitor other(*server, Channel::game);
        other.logIn("you");
        pass(10'000);  // what was being typed
        EXPECT_TRUE(hears().empty());
    }
    EXPECT_TRUE(alone());
}

// Residents come and go, but who wrote to a player hears the answer; others see of them what is so.
TEST_F(World, WhoWroteToAPlayerIsThereForTheAnswer) {
    const OwnFolder folder;
    file = folder.path + "accounts.db";
    server = open();
    // Somebody who is there now, gone in half an hour and still gone after two hours. So if they
    // are seen later, it is for the player's sake and not because their own hours have come round
    // again.
    const Resident who = somebody([&](const Resident& one) {
        return one.isOnline(now) && !one.isOnline(now + kHour / 2) && !one.isOnline(now + 2 * kHour);
    });
    // Asks over a new connection whether the resident is online. The player is part of the
    // question, as the answer may differ from one to another.
    const auto isThereFor = [&](const char* player) {
        Visitor chat(*server, Channel::chat);
        chat.logIn(player, {}, Messages::LoginInChat);
        chat.send(Messages::OnlineStatus, Json::list({who.accid()}));
        return chat.heard.back().second[0]["online"] == "1";
    };
    for (const char* player : {"me", "other"}) {
        Visitor game(*server, Channel::game);
        game.logIn(player);
        ask("userInfo", Json::object(), player);
    }
    // The resident writes to "me" and to nobody else; that is what binds them to stay.
    sayAsResident(*server, who.accid(), 0, kFriendsChannel, "在忙吗？", "me");
    pass(kHour / 2);
    // By now their own hours are over. The queue is emptied with the old server, so the new one
    // can know of the unanswered line only from what was kept in the file.
    server.reset();
    waiting.clear();
    server = open();
    EXPECT_TRUE(isThereFor("me"));
    EXPECT_FALSE(isThereFor("other"));
    {
        Visitor chat(*server, Channel::chat);
        chat.logIn("me", {}, Messages::LoginInChat);
        chat.heard.clear();
        chat.send(Messages::SendChatMsg, {{"chatId", kFriendsChannel},
                                          {"msgId", "1001"},
                                          {"content", Json::list({"现在有空啦"})},
                                          {"receiveUser", {{"accid", who.accid()}}}});
        pass(10'000);
        EXPECT_EQ(chat.heard.back().second["sendUser"]["accid"], who.accid());
    }
    // Two hours after the line was written nobody waits for an answer any longer, and the resident
    // is away for this player too.
    pass(3 * kHour / 2);
    EXPECT_FALSE(isThereFor("me"));
    server.reset();
}

// Adds what the tests of private lines share: who writes to a player, and which of the lines are a
// welcome back.
struct PrivateTalk : World {
    // What residents write to the player alone in so many minutes, and who it was.
    std::vector<std::pair<std::string, std::string>> lettersTo(const char* player, int minutes) {
        Visitor game(*server, Channel::game), chat(*server, Channel::chat);
        game.logIn(player);
        chat.logIn(player, {}, Messages::LoginInChat);
        ask("userInfo", Json::object(), player);
        // Cleared after the login, so that only what is written during the given minutes is
        // counted. Both connections end with the call, so for the server the player is away again
        // afterwards.
        chat.heard.clear();
        pass(minutes * kMinute);
        std::vector<std::pair<std::string, std::string>> letters;
        for (const auto& [id, one] : chat.heard)
            if (one["chatId"] == kFriendsChannel && one["msgId"] == "1001")
                letters.emplace_back(one["sendUser"]["accid"].text(), one["content"][0].text());
        return letters;
    }
    // Each gets a list with the other alone, so whatever friends they had before are gone.
    void befriend(const char* player, const Resident& who) {
        server->account(player).set("follows", Json::list({who.accid()}));
        server->account(who.accid()).set("follows", Json::list({player}));
    }
    // A letter counts as a welcome when its text is one of the lines under "back"; nothing else in
    // the message marks it as such.
    static size_t welcomesIn(const std::vector<std::pair<std::string, std::string>>& letters) {
        return size_t(std::ranges::count_if(
            letters, [](const auto& letter) { return table("talk")["back"].contains(letter.second); }));
    }
};

TEST_F(PrivateTalk, WhoWasAwayForLongIsWelcomedBackOnce) {
    // The limit lies between 13 and 14 days. A day of 0 is no absence of many years but an unknown
    // one and brings no welcome. That "quiet" has never been greeted makes no difference after 400
    // days.
    const struct {
        const char* player;
        bool greeted;
        int64_t away;  // days; 0: nobody knows since when
        size_t welcomes;
    } cases[] = {{"new", false, 0, 0},
                 {"early", true, 13, 0},
                 {"late", true, 14, 1},
                 {"quiet", false, 400, 1},
                 {"from before", true, 0, 0}};
    for (const auto& [player, greeted, away, welcomes] : cases) {
        Json& account = server->account(player);
        if (greeted) account.set("greeted", true);
        // The day is worked out in each round, since the three hours of every case move the clock.
        // For "late" it is today's number less 14.
        account.ensure("history").set("lastDay", away ? gameDay(now) - away : 0);
        const auto letters = lettersTo(player, 180);
        EXPECT_GT(letters.size(), 1u) << player;
        EXPECT_EQ(welcomesIn(letters), welcomes) << player;
        // The first letter alone gives the same count as all of them: the welcome comes before
        // anything else and isn't said again.
        EXPECT_EQ(welcomesIn({letters[0]}), welcomes) << player;
    }
}

TEST_F(PrivateTalk, FriendsWriteBeforeStrangers) {
    // Whoever is chosen must be there for the whole quarter of an hour and some time beyond, or
    // nobody would be left to write.
    const Resident who =
        somebody([&](const Resident& one) { return one.isOnline(now) && one.isOnline(now + 25 * kMinute); });
    befriend("me", who);
    const auto letters = lettersTo("me", 15);
    EXPECT_FALSE(letters.empty());
    // Others are online as well, but as long as a friend is there, no stranger writes.
    for (const auto& [sender, text] : letters) EXPECT_EQ(sender, who.accid());
}

// Where nobody could say it when the player came, no friend says it later.
TEST_F(PrivateTalk, AWelcomeThatNobodyCouldSayIsNotSaidLater) {
    server->account("me").set("greeted", true).ensure("history").set("lastDay", gameDay(now) - 100);
    {
        // While another player is about, residents write nothing to this one, so the welcome isn't
        // said at the login to which it belongs.
        Visitor other(*server, Channel::game);
        other.logIn("you");
        EXPECT_TRUE(lettersTo("me", 60).empty());
    }
    // Now the player is alone and has a friend who is there. Letters do come, but no welcome,
    // though this is the first time that anybody could have said it.
    befriend("me",
             somebody([&](const Resident& one) { return one.isOnline(now) && one.isOnline(now + 25 * kMinute); }));
    const auto letters = lettersTo("me", 60);
    EXPECT_FALSE(letters.empty());
    EXPECT_EQ(welcomesIn(letters), 0u);
}

TEST_F(World, LeavingTheBlackHoleEarlyCostsOnce) {
    ask("devour_info");
    auto stars = [&] { return server->account("me")["blackHole"]["stars"].integer(); };
    server->account("me").ensure("blackHole").set("stars", 10);
    Visitor me(*server, Channel::game);
    me.logIn("me");
    // The report of the match and the question about the penalty may come in either order. Both
    // rounds must take the same stars, and take them once.
    for (const bool reportedFirst : {true, false}) {
        const int64_t before = stars();
        server->account("me").set("room", {{"model", "devour"}});
        me.send(Messages::JoInRoom);
        // Status "2" stands for a match that was left early. The room's id is read after joining.
        const Json left{{"fightModel", 11}, {"status", "2"}, {"roomId", server->account("me")["room"]["id"]}};
        if (reportedFirst) ask("game_log", left);
        // Two stars for running away and one for the match make three. In the first round 10
        // become 7.
        EXPECT_EQ(ask("blackHoleEscapeSettle"), Json::list({{{"runStar", -2}, {"addStar", -3}}}));
        // In the first round this is the same report a second time, in the other one it comes
        // after the settlement. Neither may take anything more.
        ask("game_log", left);
        EXPECT_EQ(ask("devour_info")["isEscapee"], 1);
        EXPECT_EQ(ask("blackHoleEscapeSettle")[0]["runStar"], -2);  // the first answer got lost
        // Until the game says that it has told the player, the penalty is answered again and
        // again. After this it is settled and reads 0.
        ask("blackHoleEscapeSettle", {{"told", 1}});
        EXPECT_EQ(ask("devour_info")["isEscapee"], 0);
        EXPECT_EQ(ask("blackHoleEscapeSettle")[0]["runStar"], 0);
        EXPECT_EQ(stars(), before - 3);
        // An advert gives back the two stars for running away, not the third. The second call must
        // add nothing: 7 become 9 and not 11, so the next round starts from 9.
        ask("seeAdRunPunishment");
        ask("seeAdRunPunishment");
        EXPECT_EQ(stars(), before - 1);
    }
    EXPECT_EQ(ask("devour_info").at("activityInfo.conf.base.seeNum"), 2);

    server->account("me").ensure("blackHole").set("stars", 46).set("season", 1);  // which has ended: it keeps its stars
    server->account("me").set("room", {{"model", "devour"}});
    me.send(Messages::JoInRoom);
    ask("blackHoleEscapeSettle");
    // The change of season comes before the penalty: 46 stars become 28 in the new season, and
    // three go from those.
    EXPECT_EQ(stars(), 28 - 3);
    EXPECT_FALSE(ask("devour_info").has("lastSeasonInfo"));
}

TEST_F(World, ASeasonOfTheBlackHoleIsPaidOnce) {
    ask("devour_info");
    server->account("me").set("blackHole", {{"stars", 46}, {"season", 1}});
    // What is due is shown in two places, and both must tell the same before it has been fetched.
    const Json due = ask("devour_info")["lastSeasonInfo"];
    EXPECT_EQ(ask("refresh_hall")["blackHoleMatchSettle"], due);
    EXPECT_EQ(due["rankId"], 30113);
    EXPECT_EQ(due["newSeason"]["rankId"], 30110);
    EXPECT_EQ(ask("devour_receiveLastSeasonReward")["gold"], due["reward"]["gold"]);
    // The first request pays, the second gives an empty answer. After that the season is no longer
    // offered, and the new one starts with the rank that was announced.
    EXPECT_TRUE(ask("devour_receiveLastSeasonReward").empty());
    const Json season = ask("devour_info");
    EXPECT_FALSE(season.has("lastSeasonInfo"));
    EXPECT_EQ(season["seasonInfo"]["id"], 30110);
    EXPECT_EQ(season["seasonInfo"]["star"], 1);
}

TEST_F(World, AFamilyGrowsWhileItsMembersPlay) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    ask("familyRankList");
    // The sum over thirty families. Which of them grows within five minutes depends on who is
    // playing, so a single one would tell too little.
    const auto experience = [this] {
        int64_t all = 0;
        for (int family = 1; family <= 30; ++family)
            all += server->sharedRecord("family " + std::to_string(family))["exp"].integer();
        return all;
    };
    const int64_t before = experience();
    pass(5 * kMinute);
    EXPECT_GT(experience(), before);
}

// Two players and a resident: one room of forty, and the way back to their own.
TEST_F(World, ATeamPlaysInTheBlackHoleAndComesBack) {
    Visitor me(*server, Channel::game), mate(*server, Channel::game);
    me.logIn("me");
    mate.logIn("mate");
    // The latest message of one kind, or an empty Json when there was none. Other messages may
    // come in between, so the last one heard would not do.
    auto last = [](const Visitor& who, int message) {
        Json found;
        for (const auto& [id, body] : who.heard)
            if (id == message) found = body;
        return found;
    };
    auto invite = [&](const std::string& accid) {
        me.send(Messages::Invitation,
                {{"accid", accid}, {"gameModel", "devour"}, {"invitationUser", {{"accid", "me"}}}});
    };
    // The mate hasn't opened this mode yet: the one who invites is told so, and the mate hears
    // nothing.
    invite("mate");
    EXPECT_EQ(last(me, Messages::SYSTEM_ERROR)["info"], "对方还没有解锁黑洞大战");
    EXPECT_FALSE(last(mate, Messages::BeInvitation).exists());
    server->account("mate").set("locks", Json::object());
    invite("mate");
    const Json team = last(mate, Messages::BeInvitation)["teamId"];
    // The draw is made for the team's id, which is known only from the invitation. A resident with
    // 0 would refuse, so one with another value is looked for.
    const Resident third = somebody([&](const Resident& one) {
        return onlineStatusOf(*server, one.accid()) == 1 && one.pick("joins " + team.text(), 4);
    });
    invite(third.accid());  // before anybody has joined
    mate.send(Messages::InvitedOperation,
              {{"isAgree", true}, {"teamId", team}, {"gameModel", "devour"}, {"beInvitiedUser", {{"accid", "mate"}}}});
    pass(8000);
    // The mate is in the team by then and is told of the resident who joins. Without the third the
    // numbers below could not come out, so the test ends here if it fails.
    ASSERT_EQ(last(mate, Messages::JoinTeam)["beInvitiedUser"]["accid"], third.accid());

    me.send(Messages::Matching, {{"gameModel", "devour"}});
    EXPECT_TRUE(last(mate, Messages::Matching)["isMatching"].flag());
    // Any member may stop the search for the whole team. It is begun again right after, so the
    // waiting time starts anew as well.
    mate.send(Messages::CancleMatching);  // for both
    EXPECT_EQ(last(me, Messages::CancleMatching)["accid"], "mate");
    EXPECT_FALSE(isSearching(*server, "me"));
    me.send(Messages::Matching, {{"gameModel", "devour"}});
    pass(3000);
    const Json info = ask("devour_getRoomInfo", Json::object(), "mate");
    // The three of the team are counted, while forty pictures are shown: the seats are filled on
    // the screen before the room is there.
    EXPECT_EQ(info["totalPlayer"], 3);
    EXPECT_EQ(info["avatarUrlList"].size(), 40);
    pass(8000);
    const Json room = last(me, Messages::CreateRoom);
    EXPECT_EQ(last(mate, Messages::CreateRoom)["roomId"], room["roomId"]);
    std::set<std::string> players;
    for (const Json& player : room["battle"]) players.insert(player["accid"].text());
    // A set of forty names for forty seats: nobody sits twice.
    EXPECT_EQ(players.size(), 40);
    for (const char* one : {"me", "mate"}) {
        EXPECT_TRUE(players.contains(one));
        EXPECT_EQ(onlineStatusOf(*server, one), 3);  // plays
    }
    EXPECT_TRUE(players.contains(third.accid()));

    // The match ends for "me" alone; the mate plays on in the same room.
    server->schedule("me", kMatchOver,
                     {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 2}, {"stars", 3}, {"kill", 4}});
    pass(1000);
    EXPECT_EQ(ask("devour_info")["seasonInfo"]["star"], 3);
    EXPECT_EQ(ask("devour_recent_list")["list"].size(), 20);
    pass(15000);
    EXPECT_EQ(last(me, Messages::UpdateTeamUserState)["accid"], third.accid());  // the owner may start again

    // The mate leaves the team during the match, and the match still counts as played together. So
    // that has to be decided by how they entered and not by the team at the end.
    mate.send(Messages::LeaveTeam);  // whoever leaves first, they came together
    server->schedule("mate", kMatchOver, {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 9}});
    pass(1000);
    EXPECT_EQ(server->readAccount("mate")["blackHole"]["tasks"]["together"], 1);
}

TEST_F(World, ARankedMatchIsPlayedAmongEqualsAndSeldomWithTheSameTwice) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    // The rank of each resident as the board shows it, gathered over seven pages, to be compared
    // with the seats of the matches.
    std::map<std::string, Json> onBoard;
    for (int page = 1; page <= 7; ++page) {
        const Json rows = ask("team_national_rank", {{"page_num", page}})["rank_list"];
        for (const Json& row : rows) onBoard[row["accid"].text()] = row["dan_id"];
    }
    // Three players of different strength. `last` begins empty for each, so only the two matches
    // of the same one are compared.
    for (const int stars : {2, 26, 56}) {
        SCOPED_TRACE(stars);
        std::set<std::string> last;
        for (int match = 0; match < 2; ++match) {
            std::set<std::string> others;
            int64_t steps = 0;
            int again = 0;
            const Json room = playRanked(me, stars);
            for (const Json& seat : room["battle"]) {
                const std::string accid = seat["accid"].text();
                if (accid == "me") continue;
                others.insert(accid);
                again += last.contains(accid);
                // How many ranks this one is away from the player, in either direction. Over the
                // fourteen others the sum stays below 42, so on average they are less than three
                // ranks apart.
                steps += std::abs(seat["rankId"].integer() - tierOf(stars)["id"].integer());
                // The seat, the board and the profile must give the same rank, or a player who
                // looks somebody up would find another than they have met.
                EXPECT_EQ(seat["rankId"], onBoard[accid]);
                EXPECT_EQ(seat["rankId"], ask("centIndex", {{"_accid", accid}})["ranInfo"]["id"]);
            }
            EXPECT_EQ(others.size(), 14u);
            EXPECT_LT(steps, 3 * 14);
            // Two of the fourteen may be met again at once. In the first match `last` is empty, so
            // nothing counts there.
            EXPECT_LE(again, 2);
            last = others;
        }
    }
}

TEST_F(World, WhoWasInTheLastMatchCanBeInvitedForAQuarterOfAnHour) {
    enum { offline, idle };
    Visitor me(*server, Channel::game);
    me.logIn("me");
    const Json room = playRanked(me, 120);
    std::vector<std::string> others;
    // Only those who by their own hours would be away sixteen minutes from now. That they can be
    // invited until then is owed to the match, and that they go afterwards can be seen.
    for (const Json& seat : room["battle"])
        if (const Resident who = Resident::byId(seat["accid"].text()); who && !who.isOnline(now + 16 * kMinute))
            others.push_back(who.accid());
    ASSERT_FALSE(others.empty());
    pass(14 * kMinute);
    for (const std::string& accid : others) {
        EXPECT_EQ(onlineStatusOf(*server, accid), idle);
        // After each invitation the last message has to be its confirmation; an error would stand
        // in its place.
        me.send(Messages::Invitation, {{"accid", accid}, {"gameModel", "rank"}});
        EXPECT_EQ(me.heard.back().first, int(Messages::Invitation));
    }
    // Fourteen and two minutes make the sixteen for which they were chosen. The quarter of an hour
    // is over, and their own hours apply again.
    pass(2 * kMinute);
    for (const std::string& accid : others) EXPECT_EQ(onlineStatusOf(*server, accid), offline);
    EXPECT_GT(partyOf(*server, "me").size(), 1u);  // some have come
}

TEST_F(World, WhoWaitsForAMatchGoesOnWaitingWhenTheServerIsStartedAnew) {
    const OwnFolder folder;
    file = folder.path + "accounts.db";
    enum { idle = 1, matching };
    // First a search that is kept in full, then one without its end time. The first goes on after
    // the restart, the second is dropped and the player is idle.
    for (const int state : {matching, idle}) {
        server.reset();
        server = open();
        {
            Visitor me(*server, Channel::game);
            me.logIn("me");
            ask("userInfo");
            // The player leaves right after this, at the end of the block, so the search has to
            // last without a connection.
            me.send(Messages::Matching, {{"gameModel", "rank"}});
        }
        // Takes the end time out of the record just before the server is closed, so this is how
        // the file is left.
        if (state == idle) server->shared("matching").ensure("rank").ensure("me").erase("until");  // by an older server
        server.reset();
        waiting.clear();
        server = open();
        pass(1000);
        Visitor me(*server, Channel::game);
        me.logIn("me");
        EXPECT_EQ(me.heard.back().second["state"], state);
        // Where the search was dropped, a new one has to work as if there had been none. Both ways
        // then end in a room.
        if (state == idle) me.send(Messages::Matching, {{"gameModel", "rank"}});
        pass(12'000);
        EXPECT_THAT(me.ids(), testing::Contains(int(Messages::CreateRoom)));
        // Otherwise the player would still be in this match when the second round begins.
        server->account("me").erase("room");
    }
    server.reset();
}

// The black hole's window is gone after a new login; the other rooms show that they still wait.
TEST_F(World, ANewLoginEndsTheSearchForTheBlackHoleOnly) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    for (const char* model : {"devour", "rank"}) {
        me.send(Messages::Matching, {{"gameModel", model}});
        // With "afresh" the request doesn't count as a new login, so neither search ends. Without
        // it the one for the black hole does and the ranked one stays.
        ask("userInfo", {{"afresh", true}});
        EXPECT_TRUE(isSearching(*server, "me")) << model;
        ask("userInfo");
        EXPECT_EQ(isSearching(*server, "me"), model == std::string("rank"));
    }
}

// A machine that slept, or a player whom nobody knows any more.
TEST_F(World, ASearchThatFindsNobodyIsGivenUp) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    me.send(Messages::Matching, {{"gameModel", "rank"}});
    // The clock jumps without running what is due. The next pass() then runs it minutes late, as
    // on a machine that wakes up, and the search is over instead of finding a room.
    now += 5 * kMinute;
    pass(1000);
    EXPECT_EQ(me.heard.back().first, int(Messages::CancleMatching));
    me.heard.clear();
    // There is no search any more, but the game still shows one. It has to get an answer all the
    // same, or its window would stay.
    me.send(Messages::CancleMatching, Json::object());  // a game that has not heard so
    EXPECT_THAT(me.ids(), testing::ElementsAre(int(Messages::CancleMatching)));
    {
        Visitor stranger(*server, Channel::game);
        stranger.logIn("stranger");
        stranger.send(Messages::Matching, {{"gameModel", "rank"}});
    }
    // The account goes while its search still stands in the shared record. The search must be
    // cleared away, and that may not bring the account back.
    server->deleteAccount("stranger");
    pass(2 * kMinute);
    EXPECT_FALSE(server->knows("stranger"));
    EXPECT_TRUE(server->sharedRecord("matching")["rank"].empty());
}

TEST_F(World, ResidentsAskNobodyIntoTheBlackHoleBeforeItsPractice) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    ask("devour_info");
    befriendAll();
    for (const bool over : {false, true}) {
        // The state of lock 27 is 3 in the first hour and 4 in the second. Only with 4 do friends
        // ask the player into the black hole, while they ask for ranked matches in both.
        server->account("me").set("locks", {{"27", over ? 4 : 3}});
        me.heard.clear();
        for (int minutes = 0; minutes < 60; ++minutes) pass(kMinute);
        std::set<std::string> models;
        for (const auto& [id, body] : me.heard)
            if (id == Messages::BeInvitation) models.insert(body["gameModel"].text());
        EXPECT_TRUE(models.contains("rank"));
        EXPECT_EQ(models.contains("devour"), over);
    }
}

// A friend who lives here invites by themselves, starts, and goes on after the match once the player is back.
TEST_F(World, AResidentLeadsATeam) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    ask("devour_info");
    server->account("me").set("locks", Json::object());
    befriendAll();
    // How many messages of this kind have come so far. They are never cleared, so the counts below
    // are those since the beginning.
    auto heard = [&](int message) {
        return std::ranges::count_if(me.heard, [&](const auto& one) { return one.first == message; });
    };
    // Waits by the minute for the first invitation, for an hour at most.
    for (int minutes = 0; minutes < 60 && !heard(Messages::BeInvitation); ++minutes) pass(kMinute);
    ASSERT_GT(heard(Messages::BeInvitation), 0);
    const Json invitation =
        std::ranges::find(me.heard, int(Messages::BeInvitation), &std::pair<int, Json>::first)->second;
    const std::string model = invitation["gameModel"].text();
    me.send(Messages::InvitedOperation, {{"isAgree", true},
                                         {"teamId", invitation["teamId"]},
                                         {"gameModel", model},
                                         {"beInvitiedUser", {{"accid", "me"}}}});
    pass(20'000);
    EXPECT_EQ(heard(Messages::CreateRoom), 1);
    // Ends the match at once for the player, who hasn't gone back to the team by that. A minute
    // later there is still only the first room.
    Matches::of(*server).runTestCommand("me", "finish");
    pass(kMinute);
    EXPECT_EQ(heard(Messages::CreateRoom), 1);  // the player still looks at the results
    // The player reports back to the team, and the resident who leads it starts the second match
    // by themselves.
    me.send(Messages::UpdateTeamUserState);
    pass(20'000);
    EXPECT_EQ(heard(Messages::CreateRoom), 2);
}

TEST_F(World, NobodyLogsInAsAResident) {
    Visitor thief(*server, Channel::game);
    thief.logIn(Resident{1}.accid());
    // The error is the only answer: a login that succeeded would have brought other messages. The
    // request over HTTP tells nothing of the resident either.
    EXPECT_EQ(thief.ids(), std::vector<int>{Messages::SYSTEM_ERROR});
    EXPECT_FALSE(ask("userInfo", {}, Resident{1}.accid()).has("nickname"));
    // Somebody who is online at this moment, so that the refusal on the fight channel can't come
    // from their being away.
    const Resident there = somebody([this](const Resident& one) { return one.isOnline(now); });
    Visitor fighter(*server, Channel::fight);
    fighter.send(Messages::CrossLogin, {{"accid", there.accid()}});
    EXPECT_EQ(fighter.ids(), std::vector<int>{Messages::SYSTEM_ERROR});
}

TEST_F(World, ANewHallOpensStepByStep) {
    // The states that are checked here. The gap up to 4 is real: there are values in between, as
    // another test uses 3.
    enum { locked, guide, open = 4 };
    // Each question is a new login; the answer is turned into a map from a lock's number to its
    // state.
    auto states = [&] {
        std::map<int64_t, int64_t> all;
        const Json me = ask("userInfo");
        for (const Json& lock : me["unlock_info"]["unlockList"]) all[lock["id"].integer()] = lock["state"].integer();
        return all;
    };
    // Plays short matches of a minute each, with a length that grows by one: enough to be counted,
    // too small to open anything by skill.
    auto play = [&](int matches) {
        for (int i = 0; i < matches; ++i) {
            ask("fight_start");
            pass(kMinute);
            ask("settleWJ", {{"len", 500 + i}, {"addedLen", 500 + i}, {"kill", 0}, {"rank", 9}});
        }
    };
    std::map<int64_t, int64_t> hall = states();
    EXPECT_EQ(hall[1], guide);
    // Exactly one lock isn't closed at the start, and it is the first.
    EXPECT_EQ(std::ranges::count_if(hall, [](const auto& lock) { return lock.second != locked; }), 1);
    EXPECT_EQ(ask("guide_unlock_status", {{"moduleIds", "2"}})["unlockList"][0]["desc"], "再玩5局解锁");

    // As many as the text for lock 2 asks for. Lock 2 then waits for its guide, while 3 is open at
    // once.
    play(5);
    hall = states();
    EXPECT_EQ(hall[2], guide);
    EXPECT_EQ(hall[3], open);  // no button waits for its guide
    EXPECT_EQ(hall[15], locked);
    EXPECT_EQ(hall[11], locked);  // until a skin is won
    // Thirty-five matches in all, and lock 5 stays closed. A day later it opens without another
    // match, so it was the day that it waited for.
    play(30);
    EXPECT_EQ(states()[5], locked);  // nothing is offered for money on the first day
    now += kDay;
    EXPECT_EQ(states()[5], guide);

    // Where friends play together, nobody has to open the modes in which they meet.
    auto friendsHall = [&] {
        Json all = Json::list();
        const Json asked = ask("guide_unlock_status", {{"moduleIds", "2,27,3"}}, "friend");
        for (const Json& lock : asked["unlockList"]) all.push(lock["state"]);
        return all;
    };
    EXPECT_EQ(friendsHall(), Json::list({locked, locked, locked}));
    // The option is changed on the running server and applies from the next question on. Locks 2
    // and 27 open for a player without any matches; 3 is none of the shared modes and stays
    // closed.
    server->options().unlockSharedModes = true;
    EXPECT_EQ(friendsHall(), Json::list({guide, guide, locked}));
}

TEST_F(World, BeginnersAreNotVisitedInTheirFirstMatches) {
    Visitor me(*server, Channel::game);
    me.logIn("me");
    ask("userInfo");
    // Three hours without a visit for who hasn't played. The same time after five matches brings
    // some, so it is the matches that make the difference.
    pass(3 * kHour);
    EXPECT_TRUE(ask("latest_news")["news"].empty());
    for (int i = 0; i < 5; ++i) {
        ask("fight_start");
        pass(kMinute);
        ask("settleWJ", {{"len", 500}, {"addedLen", 500}, {"kill", 0}, {"rank", 9}});
    }
    pass(3 * kHour);
    EXPECT_FALSE(ask("latest_news")["news"].empty());
}

TEST(Economy, AnswersByPathOrNotAtAll) {
    const Goods goods = Economy::goods("match.team.won");
    EXPECT_EQ(goods.gold, 700);
    EXPECT_EQ(goods.diamonds, 2);
    // Goods are written as "id,count" with a semicolon between them, so this text gives two, of
    // which the second is 45011.
    EXPECT_EQ(goodsIn("45001,3;45011,1").props[1].id, 45011);
    EXPECT_EQ(Economy::ofQuality("price.skin", 1), 60);
    EXPECT_EQ(Economy::ofQuality("price.skin", 9), 3000);
    // One letter too many in the path. A wrong name must throw, as a silent 0 would make a reward
    // vanish without anybody noticing.
    EXPECT_THROW(Economy::amount("match.endless.golds"), std::out_of_range);
    EXPECT_THROW(table("economies"), std::out_of_range);
}

TEST(Economy, ShopsPriceByWorth) {
    // Goods as text and what they are worth in diamonds. A piece is worth its share of the whole:
    // a skin of 900 in forty pieces gives 22.5 for one and 45 for two.
    struct {
        const char* goods;
        int64_t diamonds;
    } cases[] =
        {
            {"6,1000;4,5", 15}, {"45002,2", 60},
            {"10,1", 900},      {"1010,2", 45},  // a skin, and two of its forty pieces
            {"2506,5", 50},     {"3504,4", 40},
            {"44017,1", 60},  // pieces of an effect and a pendant; a pack of 2000 gold and more
        };
    for (const auto& [goods, diamonds] : cases) EXPECT_EQ(worthOf(goodsIn(goods)), diamonds) << goods;
    EXPECT_THROW(worthOf(goodsIn("44101,1")), std::out_of_range);  // what one chooses from has none
}

// Twenty minutes a day for a month, a third of the adverts watched. What a day brings is to stay near what the economy is
// built on.
TEST_F(World, ACasualPlayersMonth) {
    constexpr int kDays = 30, kMatches = 8;
    // The lengths of a day's eight matches, from a quick end to one good run. They are the same
    // each day, so the income depends on the economy and not on chance in playing.
    constexpr int kLengths[kMatches] = {150, 350, 600, 750, 850, 1100, 1500, 2600};
    std::map<std::string, std::pair<int64_t, int64_t>> income;  // gold and diamonds, by source
    // Makes a request and books under `source` by how much the wallet has changed. Both amounts
    // are copied before the request, since the wallet itself changes with it.
    auto earn = [&](const std::string& source, const std::string& link, const Json& params = Json::object()) {
        const Json& wallet = server->account("me")["wallet"];
        const int64_t gold = wallet["gold"].integer(), diamonds = wallet["diamonds"].integer();
        const Json reply = ask(link, params);
        income[source].first += server->account("me")["wallet"]["gold"].integer() - gold;
        income[source].second += server->account("me")["wallet"]["diamonds"].integer() - diamonds;
        return reply;
    };
    // The eight matches take 16 minutes of the clock, and the step adds the rest of the day. So
    // each day begins at 20:00 and none is skipped or counted twice.
    for (int day = 0; day < kDays; ++day, now += kDay - kMatches * 2 * kMinute) {
        ask("userInfo");
        // On days 0, 3, 6 and so on the sign-in is taken with type 2, on the others with 0; this
        // is one of the places where a third of the adverts is watched.
        earn("sign-in", "sign_reward", {{"signt", day % 3 ? 0 : 2}});
        for (int match = 0; match < kMatches; ++match) {
            const int length = kLengths[match];
            ask("fight_start");
            now += 2 * kMinute;
            earn("matches", "settleWJ", {{"len", length}, {"addedLen", length}, {"kill", day}, {"rank", 5}});
            // The matches 1, 4 and 7 have their reward raised, those with 350, 850 and 2600. That
            // is three of eight, near the third that is assumed.
            if (match % 3 == 1) earn("matches", "endlessSettleCurReward", {{"type", 1}});
        }
        const Json chests = ask("endless_daily_list139");
        // Each chest that has been reached is opened in the plain way each day, and by the second
        // way on each third day.
        for (const Json& chest : chests["list"])
            for (int way : {0, 1})
                if (chest["status"].flag() && (way == 0 || day % 3 == 0))
                    earn("length chests", "endless_daily_reward139", {{"num", chest["num"]}, {"type", way}});
    }
    for (const auto& [source, sum] : income)
        printf("%-14s %5ld gold %3ld diamonds a day\n", source.c_str(), long(sum.first / kDays),
               long(sum.second / kDays));
    // Whole numbers per day, as the sums are divided before they become a double. Gold from
    // matches may lie between 2500 and 3300, diamonds between 3 and 9, and sign-in and chests
    // together between 600 and 1600 gold. A change of the economy that leaves these ranges is
    // meant to be noticed here.
    EXPECT_NEAR(double(income["matches"].first / kDays), 2900, 400);
    EXPECT_NEAR(double(income["matches"].second / kDays), 6, 3);
    EXPECT_NEAR(double((income["sign-in"].first + income["length chests"].first) / kDays), 1100, 500);
}
