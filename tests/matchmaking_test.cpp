// Tests how the server brings players together for a match, and the seasons of the black hole.
#include <gmock/gmock.h>

#include <numeric>
#include <set>

#include "server/features/Locks.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "server/features/Teams.h"
#include "server/features/Tiers.h"
#include "tests/disk.h"
#include "tests/timed_server.h"

namespace {
// Online statuses (Teams.h)
constexpr int kOffline = 0, kIdle = 1, kPlaying = 3;

struct Matchmaking : TimedServer {
    // Plays a ranked match to its end, and returns its room.
    Json playRanked(TestClient& client, int stars) {
        // The stars are stored before the search starts, because the room is expected to be filled
        // with players near the tier these stars stand for.
        server->account("me").ensure("rank").set("stars", stars);
        client.send(Messages::Matching, {{"gameModel", "rank"}});
        advance(10'000);
        // The search has to be over within the ten seconds, with the room as the newest message.
        // The next line takes that message's body, so any later message would be mistaken for the
        // room.
        EXPECT_EQ(client.messages.back().first, int(Messages::CreateRoom));
        const Json room = client.messages.back().second;
        // No game runs in the test, so the result is scheduled directly, with the room's id and
        // first place. The second that follows lets it arrive before the caller goes on, for
        // example to the next search.
        server->schedule("me", kSettleMatchLink, {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 1}});
        advance(1000);
        return room;
    }
};
struct BlackHoleSeason : TimedServer {};

// Returns the body of the newest message with this id, or an empty Json if there was none, which
// callers can test with exists(). It searches everything received so far, so the result can stem
// from an earlier step of a test.
Json lastMessage(const TestClient& client, int message) {
    Json found;
    for (const auto& [id, body] : client.messages)
        if (id == message) found = body;
    return found;
}
}  // namespace

// Each round starts a match and leaves it, then asks for the penalty before and after confirming
// it. The first round goes from 10 stars to 7, and the two calls of seeAdRunPunishment bring it to
// 9. The second goes from 9 to 6 and back to 8.
TEST_F(BlackHoleSeason, LeavingAMatchEarlyCostsStarsOnce) {
    ask("devour_info");
    auto currentStars = [&] { return server->account("me")["blackHole"]["stars"].integer(); };
    server->account("me").ensure("blackHole").set("stars", 10);
    TestClient me(*server, Channel::game);
    me.logIn("me");
    for (const bool reportedFirst : {true, false}) {
        const int64_t starsBefore = currentStars();
        server->account("me").set("room", {{"model", "devour"}});
        me.send(Messages::JoInRoom);
        // The stored room had just a model, so the report can be built only after JoInRoom, when
        // the room's id is read from the account.
        const Json report{{"fightModel", 11}, {"status", "2"}, {"roomId", server->account("me")["room"]["id"]}};
        // In the first round the game's report comes both before and after the penalty is settled,
        // in the second only after it. Neither order may charge the player twice.
        if (reportedFirst) ask("game_log", report);
        EXPECT_EQ(ask("blackHoleEscapeSettle"), Json::list({{{"runStar", -2}, {"addStar", -3}}}));
        ask("game_log", report);
        EXPECT_EQ(ask("devour_info")["isEscapee"], 1);
        EXPECT_EQ(ask("blackHoleEscapeSettle")[0]["runStar"], -2);  // the first reply was lost
        // This confirms that the player has seen the penalty. Until then the server repeats the
        // same answer; afterwards runStar is 0 and the player no longer counts as an escapee.
        ask("blackHoleEscapeSettle", {{"told", 1}});
        EXPECT_EQ(ask("devour_info")["isEscapee"], 0);
        EXPECT_EQ(ask("blackHoleEscapeSettle")[0]["runStar"], 0);
        // The penalty was asked for several times and the match reported up to twice, yet just 3
        // stars are gone.
        EXPECT_EQ(currentStars(), starsBefore - 3);
        ask("seeAdRunPunishment");
        ask("seeAdRunPunishment");
        EXPECT_EQ(currentStars(), starsBefore - 1);
    }
    EXPECT_EQ(ask("devour_info").at("activityInfo.conf.base.seeNum"), 2);

    // This season has ended, so the penalty is taken from the stars of the new one.
    server->account("me").ensure("blackHole").set("stars", 46).set("season", 1);
    server->account("me").set("room", {{"model", "devour"}});
    me.send(Messages::JoInRoom);
    ask("blackHoleEscapeSettle");
    // The 46 stars of the old season turn into 28 in the new one, and the penalty comes off after
    // that: 28 - 3 = 25.
    EXPECT_EQ(currentStars(), 28 - 3);
    // In EachSeasonIsPaidOnce the same stars and season do bring lastSeasonInfo. Here a penalty is
    // still waiting to be confirmed.
    EXPECT_FALSE(ask("devour_info").has("lastSeasonInfo"));

    // The player leaves another match, but hasn't seen this penalty yet.
    server->account("me").set("room", {{"model", "devour"}});
    me.send(Messages::JoInRoom);
    ask("blackHoleEscapeSettle");
    EXPECT_FALSE(isInMatch(*server, "me"));
    // The unconfirmed penalty must not be taken for the one of this second match. Both count,
    // which leaves 28 - 6 = 22 stars.
    EXPECT_EQ(currentStars(), 28 - 2 * 3);
}

// The game repeats this report until the server answers. Meanwhile, the player may have begun the next match.
TEST_F(BlackHoleSeason, ALateReportThatThePenaltyWasSeenDoesNotEndTheNextMatch) {
    server->account("me").ensure("blackHole").set("stars", 10);
    TestClient me(*server, Channel::game);
    me.logIn("me");
    server->account("me").set("room", {{"model", "devour"}});
    me.send(Messages::JoInRoom);
    // No penalty was settled for this match, so there is nothing to confirm. The same request
    // without "told" would end the match and cost 3 stars.
    ask("blackHoleEscapeSettle", {{"told", 1}});
    EXPECT_TRUE(isInMatch(*server, "me"));
    EXPECT_EQ(server->account("me")["blackHole"]["stars"], 10);
}

TEST_F(BlackHoleSeason, EachSeasonIsPaidOnce) {
    ask("devour_info");
    // This replaces the whole record, so nothing that the first request stored there can affect
    // the change of season.
    server->account("me").set("blackHole", {{"stars", 46}, {"season", 1}});
    const Json result = ask("devour_info")["lastSeasonInfo"];
    // Asking for the result doesn't use it up: the hall gets the same one as devour_info, and the
    // reward can still be collected afterwards.
    EXPECT_EQ(ask("refresh_hall")["blackHoleMatchSettle"], result);
    EXPECT_EQ(result["rankId"], 30113);
    EXPECT_EQ(result["newSeason"]["rankId"], 30110);
    EXPECT_EQ(ask("devour_receiveLastSeasonReward")["gold"], result["reward"]["gold"]);
    // The second request gets an empty answer instead of another reward. Collecting it also
    // removes lastSeasonInfo from the next devour_info.
    EXPECT_TRUE(ask("devour_receiveLastSeasonReward").empty());
    const Json season = ask("devour_info");
    EXPECT_FALSE(season.has("lastSeasonInfo"));
    EXPECT_EQ(season["seasonInfo"]["id"], 30110);
    // The star is counted within the rank: 46 old stars become 28 in total, which is shown as star
    // 1 of rank 30110.
    EXPECT_EQ(season["seasonInfo"]["star"], 1);
}

// Until the guide match is over, a game that asks for a room gets one for the guide, which it plays without the server.
TEST_F(Matchmaking, NewPlayersBeginTheBlackHoleWithItsGuide) {
    constexpr int kGuideMap = 13;
    const std::string function = std::to_string(FunctionId::blackHole);
    TestClient me(*server, Channel::game);
    me.logIn("me");
    ask("userInfo");
    server->account("me").ensure("history").set("matches", 10);
    playRanked(me, 1);
    advance(2 * kMinute);
    ask("refresh_hall");  // the game is back in the hall
    ask("guide_unlock_status", {{"moduleIds", function}});
    // The states are run through in this order, with open at the end, because it is the one that
    // puts the player into a match on the server. The earlier ones must leave them outside.
    for (const auto state : {LockState::unlocked, LockState::introduced, LockState::visited, LockState::open}) {
        SCOPED_TRACE(int(state));
        const bool guideOver = state == LockState::open;
        ask("guide_set_status", {{"moduleId", function}, {"status", int(state)}});
        me.send(Messages::JoInRoom);
        EXPECT_EQ(isInMatch(*server, "me"), guideOver);
        EXPECT_EQ(lastMessage(me, Messages::CreateRoom)["mapId"] == kGuideMap, !guideOver);
    }
}

// Two players and a resident play in a room for forty, and return to their team.
TEST_F(Matchmaking, TeamStaysTogetherInTheBlackHole) {
    TestClient me(*server, Channel::game), mate(*server, Channel::game);
    me.logIn("me");
    mate.logIn("mate");
    auto invite = [&](const std::string& accid) {
        me.send(Messages::Invitation,
                {{"accid", accid}, {"gameModel", "devour"}, {"invitationUser", {{"accid", "me"}}}});
    };
    invite("mate");
    // The message says that the other player hasn't unlocked the black hole yet. An account with
    // an empty "locks" record, as set below, can be invited.
    EXPECT_EQ(lastMessage(me, Messages::SYSTEM_ERROR)["info"], "对方还没有解锁黑洞大战");
    EXPECT_FALSE(lastMessage(mate, Messages::BeInvitation).exists());
    server->account("mate").set("locks", Json::object());
    invite("mate");
    const Json team = lastMessage(mate, Messages::BeInvitation)["teamId"];
    // Whether a resident is picked depends on the team's id, so the search has to wait until the
    // first invitation has created the team. The resident must also be idle.
    const Resident resident = findResident([&](const Resident& one) {
        return onlineStatusOf(*server, one.accid()) == kIdle && one.pick("joins " + team.text(), 4);
    });
    invite(resident.accid());  // before anybody has joined the team
    mate.send(Messages::InvitedOperation,
              {{"isAgree", true}, {"teamId", team}, {"gameModel", "devour"}, {"beInvitiedUser", {{"accid", "mate"}}}});
    // The resident takes some seconds to answer, so theirs is the last JoinTeam that the mate
    // receives. The rest of the test needs this team of three.
    advance(8000);
    ASSERT_EQ(lastMessage(mate, Messages::JoinTeam)["beInvitiedUser"]["accid"], resident.accid());

    me.send(Messages::Matching, {{"gameModel", "devour"}});
    EXPECT_TRUE(lastMessage(mate, Messages::Matching)["isMatching"].flag());
    mate.send(Messages::CancleMatching);  // cancels for both
    EXPECT_EQ(lastMessage(me, Messages::CancleMatching)["accid"], "mate");
    EXPECT_FALSE(isSearching(*server, "me"));
    me.send(Messages::Matching, {{"gameModel", "devour"}});
    advance(3000);
    // Three seconds into the search there is no room yet. The total counts the three team members,
    // while the list of avatars already has all 40 entries.
    const Json info = ask("devour_getRoomInfo", Json::object(), "mate");
    EXPECT_EQ(info["totalPlayer"], 3);
    EXPECT_EQ(info["avatarUrlList"].size(), 40);
    advance(8000);
    const Json room = lastMessage(me, Messages::CreateRoom);
    EXPECT_EQ(lastMessage(mate, Messages::CreateRoom)["roomId"], room["roomId"]);
    // The set drops duplicates, so a size of 40 also shows that nobody has two seats.
    std::set<std::string> players;
    for (const Json& player : room["battle"]) players.insert(player["accid"].text());
    EXPECT_EQ(players.size(), 40);
    for (const char* accid : {"me", "mate"}) {
        EXPECT_TRUE(players.contains(accid));
        EXPECT_EQ(onlineStatusOf(*server, accid), kPlaying);
    }
    EXPECT_TRUE(players.contains(resident.accid()));

    // Only the owner's match is settled here. The mate's result follows after they have left the
    // team.
    server->schedule("me", kSettleMatchLink,
                     {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 2}, {"stars", 3}, {"kill", 4}});
    advance(1000);
    EXPECT_EQ(ask("devour_info")["seasonInfo"]["star"], 3);
    EXPECT_EQ(ask("devour_recent_list")["list"].size(), 20);
    advance(15000);
    // the resident is back, so the owner can start again
    EXPECT_EQ(lastMessage(me, Messages::UpdateTeamUserState)["accid"], resident.accid());

    mate.send(Messages::LeaveTeam);  // the match counts as played together, whoever leaves first
    server->schedule("mate", kSettleMatchLink, {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 9}});
    advance(1000);
    EXPECT_EQ(server->readAccount("mate")["blackHole"]["tasks"]["together"], 1);
}

TEST_F(Matchmaking, RankedMatchesAreAmongEqualsAndVary) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    std::map<std::string, Json> tierOnBoard;
    // The pages of the board must cover the residents met below. For an accid that isn't on them,
    // the lookup in tierOnBoard gives an empty Json, which the seat's rank is then compared with.
    for (int page = 1; page <= 7; ++page) {
        const Json rows = ask("team_national_rank", {{"page_num", page}})["rank_list"];
        for (const Json& row : rows) tierOnBoard[row["accid"].text()] = row["dan_id"];
    }
    for (const int stars : {2, 26, 56}) {
        SCOPED_TRACE(stars);
        std::set<std::string> lastOthers;
        // The second match is compared with the first, of which at most 2 of the 14 others may
        // return. In the first match lastOthers is still empty, so metAgain stays 0.
        for (int match = 0; match < 2; ++match) {
            std::set<std::string> others;
            int64_t tierDistance = 0;
            int metAgain = 0;
            const Json room = playRanked(me, stars);
            for (const Json& seat : room["battle"]) {
                const std::string accid = seat["accid"].text();
                if (accid == "me") continue;
                others.insert(accid);
                metAgain += lastOthers.contains(accid);
                tierDistance += std::abs(seat["rankId"].integer() - tierOf(stars)["id"].integer());
                EXPECT_EQ(seat["rankId"], tierOnBoard[accid]);
                EXPECT_EQ(seat["rankId"], ask("centIndex", {{"_accid", accid}})["ranInfo"]["id"]);
            }
            EXPECT_EQ(others.size(), 14u);
            // On average, the 14 others must be less than 3 tiers away from the player. The
            // distances count in both directions, so stronger and weaker players can't cancel each
            // other out.
            EXPECT_LT(tierDistance, 3 * 14);
            EXPECT_LE(metAgain, 2);
            lastOthers = others;
        }
    }
}

// The server has cancelled the match, because no game joined it in time. The player hasn't played the guide of the black
// hole yet.
TEST_F(Matchmaking, ReplacesALostRoomByOneForTheSameMode) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    for (const char* mode : {"devour", "rank"}) {
        SCOPED_TRACE(mode);
        me.send(Messages::Matching, {{"gameModel", mode}});
        advance(12'000);
        me.logIn("me");
        ask("refresh_hall");
        // The player logs in again but doesn't join the room, so it is gone after these two
        // minutes. The check below makes sure that JoInRoom really has to replace it.
        advance(2 * kMinute);
        ASSERT_FALSE(server->account("me").has("room"));
        me.send(Messages::JoInRoom);
        // For a new player the same message can also bring a guide room, which leaves isInMatch
        // false. After a lost match it must bring a real one, even for the black hole.
        EXPECT_TRUE(isInMatch(*server, "me"));
        EXPECT_EQ(server->account("me")["room"]["model"], mode);
    }
}

// Also holds for the best players, for whom few residents are good enough.
TEST_F(Matchmaking, RankedTeamsAreEquallyStrong) {
    constexpr int kSearches = 15, kSeats = 5;
    constexpr double kMaxDifference = 1.5;  // between the average tiers of two teams; a metal has three tiers
    const std::array players{"me", "mate", "other"};
    TestClient me(*server, Channel::game), mate(*server, Channel::game), other(*server, Channel::game);
    me.logIn("me");
    mate.logIn("mate");
    other.logIn("other");
    server->account("mate").set("locks", Json::object());
    me.send(Messages::Invitation, {{"accid", "mate"}, {"gameModel", "rank"}});
    mate.send(Messages::InvitedOperation,
              {{"isAgree", true}, {"teamId", lastMessage(mate, Messages::BeInvitation)["teamId"]}});
    for (const int stars : {5, 86, 130}) {
        for (int search = 0; search < kSearches; ++search) {
            SCOPED_TRACE(std::to_string(stars) + " stars, search " + std::to_string(search));
            // The stars are set again before each search, so that the results of earlier matches
            // don't move the players to another tier.
            for (const char* accid : players) server->account(accid).ensure("rank").set("stars", stars);
            // The mate doesn't search, because the owner's search covers the team. The third
            // player searches alone, and must end up in a different team of the same room.
            for (TestClient* client : {&me, &other}) client->send(Messages::Matching, {{"gameModel", "rank"}});
            advance(12'000);
            const Json room = lastMessage(me, Messages::CreateRoom);
            std::map<std::string, int64_t> teamOf;
            std::map<int64_t, std::vector<double>> tiers;  // by team
            for (const Json& seat : room["battle"]) {
                teamOf[seat["accid"].text()] = seat["teamId"].integer();
                tiers[seat["teamId"].integer()].push_back(seat["rankId"].number());
            }
            EXPECT_EQ(teamOf.size(), 3 * kSeats);
            EXPECT_EQ(teamOf["me"], teamOf["mate"]);
            EXPECT_NE(teamOf["me"], teamOf["other"]);
            std::vector<double> averages;
            for (const auto& [team, members] : tiers) {
                EXPECT_EQ(members.size(), kSeats);
                averages.push_back(std::accumulate(members.begin(), members.end(), 0.) / kSeats);
            }
            // With five seats, the rank sums of two teams may differ by 7, which is 1.4 on
            // average, but not by 8, which is 1.6.
            EXPECT_LT(std::ranges::max(averages) - std::ranges::min(averages), kMaxDifference);
            // All three must have finished their match before the next round lets them search
            // again.
            for (const char* accid : players)
                server->schedule(accid, kSettleMatchLink, {{"roomId", room["roomId"]}, {"status", "1"}, {"place", 1}});
            advance(1000);
        }
    }
}

TEST_F(Matchmaking, RecentPlayersCanBeInvitedForFifteenMinutes) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    const Json room = playRanked(me, 120);
    std::vector<std::string> others;
    // Keeps the residents who by their own schedule are offline 16 minutes from now. If they are
    // idle after 14 minutes, and offline after 16, that comes from the recent match.
    for (const Json& seat : room["battle"])
        if (const Resident resident = Resident::byId(seat["accid"].text());
            resident && !resident.isOnline(now + 16 * kMinute))
            others.push_back(resident.accid());
    ASSERT_FALSE(others.empty());
    advance(14 * kMinute);
    for (const std::string& accid : others) {
        EXPECT_EQ(onlineStatusOf(*server, accid), kIdle);
        me.send(Messages::Invitation, {{"accid", accid}, {"gameModel", "rank"}});
        // An accepted invitation is answered with the same message id, so the last message tells
        // that the server didn't refuse it.
        EXPECT_EQ(me.messages.back().first, int(Messages::Invitation));
    }
    advance(2 * kMinute);
    for (const std::string& accid : others) EXPECT_EQ(onlineStatusOf(*server, accid), kOffline);
    EXPECT_GT(partyOf(*server, "me").size(), 1u);  // some have accepted
}

TEST_F(Matchmaking, SearchContinuesAfterAServerRestart) {
    const WritableTempFolder folder;
    file = folder.path + "accounts.db";
    // These are the values of "state" in the message that a login brings.
    enum { idle = 1, searching };
    for (const int status : {searching, idle}) {
        server.reset();
        server = open();
        {
            // The client refers to the server, so this block ends its life before the server is
            // destroyed.
            TestClient me(*server, Channel::game);
            me.logIn("me");
            ask("userInfo");
            me.send(Messages::Matching, {{"gameModel", "rank"}});
        }
        // as an old server stored it
        if (status == idle) server->shared("matching").ensure("rank").ensure("me").erase("until");
        server.reset();
        // Timers of the old server must not fire after it is gone. The new one has to continue the
        // search from what the file holds.
        timers.clear();
        server = open();
        advance(1000);
        TestClient me(*server, Channel::game);
        me.logIn("me");
        EXPECT_EQ(me.messages.back().second["state"], status);
        // In the other round nothing is sent, so the room must come from the search that was
        // stored before the restart.
        if (status == idle) me.send(Messages::Matching, {{"gameModel", "rank"}});
        advance(12'000);
        EXPECT_THAT(me.messageIds(), testing::Contains(int(Messages::CreateRoom)));
        // Without this, the next round would begin with a player who still has a room.
        server->account("me").erase("room");
    }
    // The server belongs to the fixture and would outlive the folder, so it is closed before the
    // folder is deleted.
    server.reset();
}

// After a login, the game has no window for a search for the black hole. It shows other searches in their rooms.
TEST_F(Matchmaking, LoginCancelsOnlySearchesForTheBlackHole) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    for (const char* model : {"devour", "rank"}) {
        me.send(Messages::Matching, {{"gameModel", model}});
        // With "afresh" the request doesn't count as a login, so both searches survive it. The
        // plain request below does count.
        ask("userInfo", {{"afresh", true}});
        EXPECT_TRUE(isSearching(*server, "me")) << model;
        ask("userInfo");
        EXPECT_EQ(isSearching(*server, "me"), model == std::string("rank"));
    }
}

// The server's machine was asleep, or the player's account was deleted.
TEST_F(Matchmaking, UnsuccessfulSearchIsGivenUp) {
    TestClient me(*server, Channel::game);
    me.logIn("me");
    me.send(Messages::Matching, {{"gameModel", "rank"}});
    // Unlike advance(), this moves the clock without running timers, as if the machine had slept.
    // The server then finds a search that is five minutes old.
    now += 5 * kMinute;
    advance(1000);
    EXPECT_EQ(me.messages.back().first, int(Messages::CancleMatching));
    // Clears the earlier cancellation, so that the check below sees nothing but the answer to the
    // repeated one.
    me.messages.clear();
    me.send(Messages::CancleMatching, Json::object());  // the game missed that the search has ended
    EXPECT_THAT(me.messageIds(), testing::ElementsAre(int(Messages::CancleMatching)));
    {
        TestClient stranger(*server, Channel::game);
        stranger.logIn("stranger");
        stranger.send(Messages::Matching, {{"gameModel", "rank"}});
    }
    server->deleteAccount("stranger");
    advance(2 * kMinute);
    // Ending the search of a deleted player must not create the account again, nor leave an entry
    // in the stored searches.
    EXPECT_FALSE(server->hasPlayer("stranger"));
    EXPECT_TRUE(server->sharedRecord("matching")["rank"].empty());
}
