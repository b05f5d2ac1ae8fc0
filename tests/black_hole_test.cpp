// Tests the way into a match of the black hole: the lobby, the team's room, and the screen on which players wait.

#include <gmock/gmock.h>

#include "src/base/hub/TagMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/player/Honor.h"
#include "src/screens/devour/EscapePenalty.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/toast.h"

namespace {
// Each test starts in the open lobby. The constructor then empties the log of sent requests, so
// that a test sees only what it has caused itself.
class BlackHole : public LoggedIn {
protected:
    BlackHole() {
        playAll({"open DevourPanel {}", "wait 1.5"});
        app.sent();
    }
    // Reads the number at the start of the text. A text that is empty or has no number there
    // counts as 0.
    int shownPlayers() { return std::atoi(driver.text("DevourRoomInfoPanel/count").c_str()); }
    static Json room() { return {{"roomId", 5}, {"fightroomip", "127.0.0.1"}, {"fightroomport", 7003}}; }
};
}  // namespace

// Follows a search from the start button until the app leaves the hall, and checks the waiting
// screen every 0.3 s. The number of players may stand still but must not fall, and the lamps must
// agree with it.
TEST_F(BlackHole, CountsToFortyPlayersAndOpensTheMatch) {
    for (const char* head : {"best_1/head", "best_2/head", "best_3/head"})
        EXPECT_THAT(picturesIn(driver.node(head)), testing::HasSubstr("avatar ")) << "of the season's best";
    playAll({"tap DevourPanel/btn_start", "wait 0.5"});
    int previous = 0;
    std::string train;
    while (app.state() == "hall") {
        const int now = shownPlayers();
        // The pictures are kept from each pass because the waiting screen may be gone when the
        // loop ends. The check for missing avatars below uses the last ones.
        train = picturesIn(driver.node("DevourRoomInfoPanel/train"));
        EXPECT_GE(now, previous);
        previous = now;
        int lamps = 0;  // one for each player
        if (const Node* ring = driver.node("DevourRoomInfoPanel/lamps"))
            for (const auto& lamp : ring->children()) lamps += lamp->visible();
        EXPECT_EQ(lamps, now);
        driver.wait(0.3);
        // Ends the test if no match opens, as the loop would otherwise run on. Comparing the texts
        // works because both have the form mm:ss, so \"00:09\" sorts before \"00:20\".
        ASSERT_LT(driver.text("DevourRoomInfoPanel/time"), "00:20");
    }
    EXPECT_EQ(previous, 40);
    EXPECT_THAT(train, testing::Not(testing::HasSubstr("hall/head_yuan"))) << "a player has no avatar";
    EXPECT_EQ(PM.fightMode, fightMode_devour);
    EXPECT_EQ(PD::userList.size(), 40);
}

// The match may be created a moment later.
TEST_F(BlackHole, TrainLeavesOnceWhenAllPlayersAreThere) {
    // Both replies carry all 40 avatars, and only totalPlayer differs. The expected count of 3
    // therefore has to come from totalPlayer and not from the length of the list.
    Json heads = Json::list();
    for (int i = 0; i < 40; ++i) heads.push({{"figure_url", ""}});
    const int64_t now = Clock::seconds();
    for (const int players : {3, 40}) {
        app.script("devour_getRoomInfo",
                   {.body = ok({{"now", now}, {"time", now - 9}, {"totalPlayer", players}, {"avatarUrlList", heads}})});
        // The screen opens with the first reply only. The reply with 40 players then replaces it,
        // and the open screen has to learn of it from its next request.
        if (players == 3) playAll({"open DevourRoomInfoPanel {}", "wait 2", "expect text DevourRoomInfoPanel/count 3"});
    }
    const double startX = driver.node("DevourRoomInfoPanel/train")->x();
    // The two seconds after the departure give a second one time to show. It would carry the train
    // beyond the 2800 checked below.
    playAll({"wait for DevourRoomInfoPanel/go 20", "expect no DevourRoomInfoPanel/counter", "wait 2"});
    EXPECT_NEAR(driver.node("DevourRoomInfoPanel/train")->x(), startX - 2800, 1) << "it leaves once";
}

TEST_F(BlackHole, LobbyShowsTheCurrentSeason) {
    // The first reply is a refusal: its message appears as a toast and the lobby doesn't stay
    // open. The second names season 7, so the dates must come from the entry with id 7 and not
    // from the first one. The task is done 9 times but needs 8, so it shows 8/8.
    playAll(
        {"tap DevourPanel/btn_close", "wait 0.5", R"(reply devour_info {"code":5,"message":"赛季还没开始"})",
         "open DevourPanel {}", "expect text TipPanel 赛季还没开始", "expect no DevourPanel",
         R"(reply devour_info {"code":0,"data":{"seasonId":7,"seasonInfo":{"id":30105,"star":1,"name":"小龙"},"taskList":)"
         R"([{"id":4,"des":"吃糖","pram":8,"done":9,"receive":0,"reward":[{"id":10001,"num":30}]}],"activityInfo":)"
         R"({"conf":{"cycle":[{"id":6,"beginTime":"1.1","endTime":"1.2"},{"id":7,"beginTime":"2.1","endTime":"2.2"}]}}}})",
         "open DevourPanel {}", "expect text DevourPanel/txt_season S7*", "expect text DevourPanel/txt_dates 2.1~2.2",
         "expect text DevourPanel/txt_dw 小龙", "expect text DevourPanel/txt_star 1/*",
         "expect text DevourPanel/task_1 吃糖 8/8 x30", "expect no DevourPanel/task_2"});
}

// The cancel and the creation of the match can cross on their way. The player is idle again when
// the room arrives, and yet the app must enter it, since the server already counts on this player.
TEST_F(BlackHole, OpensAMatchThatWasCreatedDespiteACancel) {
    playAll({"tap DevourPanel/btn_start", "wait 1", "tap btn_cancel", "wait 0.5", "expect no DevourRoomInfoPanel"});
    EXPECT_EQ(PD::user.matchstate, PD::MatchState::idle);
    sendFromServer(Messages::CreateRoom, room());
    driver.wait(0.2);
    EXPECT_EQ(app.state(), "skip");
    EXPECT_EQ(PM.fightMode, fightMode_devour);
}

// Here the room comes first. Neither a tap on the cancel button nor the server's cancel message,
// which names this very player, may bring the app back from the match.
TEST_F(BlackHole, IgnoresACancelAfterTheMatchWasCreated) {
    playAll({"tap DevourPanel/btn_start", "wait 1"});
    sendFromServer(Messages::CreateRoom, room());
    playAll({"try tap btn_cancel"});
    sendFromServer(Messages::CancleMatching, {{"accid", PD::user.accid}});
    driver.wait(0.6);
    EXPECT_EQ(app.state(), "skip");
}

// The server still knows the search after the connection is lost, so the waiting screen must come
// back by itself and lead to the match. The lobby of another mode must not open instead.
TEST_F(BlackHole, KeepsSearchingAfterALostConnection) {
    playAll({"tap DevourPanel/btn_start", "wait 1", "drop game", "wait 4", "wait for DevourRoomInfoPanel 1"});
    EXPECT_FALSE(driver.shown("GroupPanel"));
    EXPECT_TRUE(driver.waitFor("SkipPanel_11", 12));
}

TEST_F(BlackHole, OpensTheMatchThoughTheAccountIsReloaded) {
    // The account has progress in its tasks and one claimed reward. The reply to another claim
    // gets lost just before the search starts, so both overlap, and the match still has to be
    // reached within 80 s.
    playAll({"tap DevourPanel/btn_close", "wait 0.5",
             R"(account blackHole {"stars": 46, "season": 2, "tasks": {"kills": 22, "matches": 4, "together": 1},)"
             R"( "claimed": [3]})",
             "open DevourPanel {}", "wait 1.5", "lose devour_task_receive", "tap task_1/reward_2", "wait 0.3", "clear",
             "tap DevourPanel/btn_start"});
    EXPECT_TRUE(driver.waitUntil([this] { return app.state() == "fight"; }, 80));
}

TEST_F(BlackHole, StopsWaitingIfTheServerHasLostTheSearch) {
    playAll({"tap DevourPanel/btn_start", "wait 1"});
    // Emptying the shared record makes the server forget the search while the client still waits.
    // After the reconnection the client must notice this, close the waiting screen and let the
    // player start anew.
    app.runOnServer([](LocalServer& server) { server.shared("matching") = Json::object(); });
    playAll({"drop game", "wait 4", "expect no DevourRoomInfoPanel", "tap DevourPanel/btn_start", "wait 1"});
    EXPECT_TRUE(driver.shown("DevourRoomInfoPanel"));
}

TEST_F(BlackHole, OtherLobbiesStopWaitingAfterACancelOrALostSearch) {
    tap("DevourPanel/btn_close");
    // Runs four cases, two lobbies with two ways to end the search. All must end alike: the start
    // button is back, the matching display is gone and the player is idle.
    for (const std::string lobby : {"TowerPanel", "GroupPanel"}) {
        for (const bool isSearchLost : {false, true}) {
            SCOPED_TRACE(lobby + (isSearchLost ? " lost" : " cancelled"));
            EXPECT_EQ(play("open " + lobby + " {}"), "");
            driver.wait(1);
            tap(lobby + "/btn_start");
            EXPECT_TRUE(driver.waitFor(lobby + "/matching", 2));
            // The start button makes room for the matching display, so a second search can't be
            // started from it meanwhile.
            EXPECT_FALSE(driver.shown(lobby + "/btn_start"));
            driver.wait(1);
            if (isSearchLost) {
                app.runOnServer([](LocalServer& server) { server.shared("matching") = Json::object(); });
                playAll({"drop game", "wait 4"});
            } else {
                tap(lobby + "/btn_stop");
                driver.wait(0.5);
            }
            EXPECT_FALSE(driver.shown(lobby + "/matching"));
            EXPECT_TRUE(driver.shown(lobby + "/btn_start"));
            EXPECT_EQ(PD::user.matchstate, PD::MatchState::idle);
            // The next case opens a lobby itself, so this one has to be closed first.
            tap(lobby + "/btn_close");
            driver.wait(0.5);
        }
    }
}

// Closing the tower's lobby gives up the search for good. Unlike a cancelled search of the black
// hole, a room that arrives afterwards must not pull the player out of the hall.
TEST_F(BlackHole, StaysInTheHallIfTheTowerIsClosedWhileWaiting) {
    playAll({"tap DevourPanel/btn_close", "wait 0.5", "open TowerPanel {}", "wait 0.5", "tap TowerPanel/btn_start",
             "wait 0.5", "wait for TowerPanel/matching 1", "tap TowerPanel/btn_close", "wait 0.5"});
    sendFromServer(Messages::CreateRoom, room());
    driver.wait(0.5);
    EXPECT_EQ(app.state(), "hall");
}

TEST_F(BlackHole, TeamRoomShowsTheSearchOfTheTeam) {
    playAll({"tap DevourPanel/btn_team", "wait 1"});
    // The server reports a search to the team's members. It must show inside the team's room,
    // without the waiting screen that a single player gets.
    sendFromServer(Messages::Matching, {{"isMatching", true}, {"gameModel", "devour"}});
    const Node* lobby = MainScene::root()->find("DevourPanel");
    EXPECT_FALSE(lobby->child("DevourRoomInfoPanel"));
    EXPECT_TRUE(driver.shown("DevourMatchingPanel/btn_tip"));
    // The cancel names another player, and still it ends the search shown here, because the team
    // searches together.
    sendFromServer(Messages::CancleMatching, {{"accid", "somebody"}});
    playAll({"expect no btn_tip", toast(LG::matchCanceledTip).c_str()});

    // A player who joins a team of another mode leaves this room.
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO, "devour");
    EXPECT_TRUE(driver.shown("DevourMatchingPanel"));
    Events::dispatch(TM::UPDATE_REMOVE_USERINFO, "rank");
    playAll({"wait 0.1", "expect no DevourMatchingPanel", "expect no DevourPanel"});
}

TEST_F(BlackHole, LoadsMoreFriendsOnlyWhenTheListIsPulled) {
    playAll({R"(reply teamFriendsList {"code":0,"data":{"list":[{"accid":"7","nickname":"友","is_online":1}]}})",
             "tap DevourPanel/btn_team", "wait 1"});
    // Empties the log after the room has opened, so the two requests counted below fall within the
    // 15 seconds in which nobody touches the list. A list that loaded page after page by itself
    // would send more.
    app.sent();
    driver.wait(15);
    EXPECT_EQ(countSent()["link teamFriendsList"], 2);
    playAll({"tap tab_friends", "drag DevourMatchingPanel/list_friends 0 150", "wait 0.5"});
    EXPECT_GE(countSent()["link teamFriendsList"], 1);
}

TEST_F(BlackHole, ListsAvailableFriendsFirst) {
    // The server lists the offline friend first, so the expected order can only result from
    // sorting in the client. Both lists get the same reply.
    const Json away{{"accid", "7"}, {"nickname", "远"}, {"is_online", 0}, {"onlineStatus", 0}},
        idle{{"accid", "8"}, {"nickname", "近"}, {"is_online", 1}, {"onlineStatus", 1}};
    for (const char* link : {"teamFriendsList", "devour_recent_list"})
        app.script(link, {.body = ok({{"list", Json::list({away, idle})}})});
    tap("DevourPanel/btn_team");
    driver.wait(1);
    for (const std::string list : {"friends", "recent"}) {
        tap("tab_" + list);
        driver.wait(8);
        EXPECT_TRUE(App::matchesPattern("近*远*", driver.text("DevourMatchingPanel/list_" + list)));
    }
    // One friend comes online while the other goes offline.
    const Json now = Json::list({{{"accid", "7"}, {"status", 1}}, {{"accid", "8"}, {"status", 0}}});
    app.script("get_online_status", {.body = ok({{"list", now}})});
    for (const std::string list : {"friends", "recent"}) {
        tap("tab_" + list);
        EXPECT_TRUE(driver.waitUntil(
            [&] { return App::matchesPattern("远*近*", driver.text("DevourMatchingPanel/list_" + list)); }, 9));
    }
    tap("list_recent/btn_invite");
    driver.wait(0.2);
    // Friend 7 has moved to the first row, so the invitation must carry this id. A button still
    // bound to the old row would invite 8.
    EXPECT_TRUE(app.takeSent("game " + std::to_string(Messages::Invitation) + " {\"accid\":\"7\""));
}

// The player may accept while the lobby is still loading. No second lobby opens.
TEST_F(BlackHole, OpensTheTeamRoomOnceForAnInvitation) {
    // The first round sends the invitation to a loaded lobby. The second opens the lobby with its
    // data delayed by 1 s and sends it after 0.3 s, while the lobby still loads.
    for (const bool isLoading : {false, true}) {
        if (isLoading)
            playAll(
                {"tap DevourPanel/btn_close", "wait 0.5", "delay devour_info 1", "open DevourPanel {}", "wait 0.3"});
        // The event comes twice in a row, before the first room could have finished opening. The
        // count of the lobby's children must still be 1.
        Events::dispatch(TM::devourEnterTeam, 1);
        Events::dispatch(TM::devourEnterTeam, 1);
        driver.wait(2);
        int rooms = 0;
        for (const auto& child : MainScene::root()->find("DevourPanel")->children())
            rooms += child->name() == "DevourMatchingPanel";
        EXPECT_EQ(rooms, 1) << isLoading;
        if (!isLoading) playAll({"tap DevourMatchingPanel/btn_close", "wait 0.5"});
    }
}

TEST_F(BlackHole, ForgetsThePenaltyOncePointsAreRestored) {
    playAll({R"(reply seeAdRunPunishment {"code":0})"});
    PD::devourPenalty = 3;
    // Restoring works without a window and without further data. The scripted reply with code 0 is
    // enough to clear the penalty.
    EscapePenalty::restore(nullptr, {});
    driver.wait(1);
    EXPECT_EQ(PD::devourPenalty, 0);
}

TEST_F(BlackHole, RestoresPointsOnlyAfterAWatchedAd) {
    // The run costs 2 points and 3 more can be won, which gives the 3 and the 2 in the window's
    // text. The penalty stays at 2 until an ad has been watched.
    app.script("blackHoleEscapeSettle", {.body = ok(Json::list({{{"runStar", -2}, {"addStar", -3}}}))});
    app.script("seeAdRunPunishment", {.body = ok(Json::object())});
    // The ad fails once. Cancelling in the first round shows no ad, so the failure hits the second
    // round, and the third gets an ad that works.
    app.script("AD", {.action = ServerScript::Action::fail, .times = 1});
    for (const auto& [button, isRestored] :
         {std::pair("btn_cancel", false), {"btn_confirm", false}, {"btn_confirm", true}}) {
        // Opening the lobby as an escapee settles the penalty anew, so each round begins with the
        // same window.
        playAll({"tap DevourPanel/btn_close", "wait 0.5", R"(open DevourPanel {"isEscapee": true})",
                 "expect text DevourDecreasePanel *3*2*", "wait 1"});
        tap(std::string("DevourDecreasePanel/") + button);
        driver.wait(2);
        EXPECT_EQ(app.takeSent("link seeAdRunPunishment"), isRestored) << button;
        EXPECT_EQ(PD::devourPenalty, isRestored ? 0 : 2);
    }
    // With 2 of 2 ads seen, there is nothing to offer. A plain message about the 2 lost points
    // takes the place of the window with the two buttons.
    EscapePenalty::settle(MainScene::root(), {.seen = 2, .limit = 2}, [] {});  // no ads are left today
    playAll({"expect text DialogPanel *扣除2积分*", "expect no DevourDecreasePanel"});
}
