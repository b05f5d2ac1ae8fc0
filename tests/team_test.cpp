// Tests teams: invitations, the team's room, matching, and what happens to the team around a match.

#include <gmock/gmock.h>

#include "driver/Finder.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "native/arena/ArenaView.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/Team.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/group/Rooms.h"
#include "src/screens/group/Texts.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/test_client.h"

using testing::HasSubstr;

namespace {
// Plays teams with two clients on one local server: the app under test and a bare client that is
// logged in as "friend". Tests send messages for either side, wait briefly, and compare the team
// in the app, the screens and the last message the friend received. letFriendJoin() is the usual
// start for a team owned by the player; for the opposite case the friend sends the invitation and
// the player taps the accept button. Some tests send messages straight from the server or script
// its replies, to reach orders of events that two clients can't easily produce. The last two codes
// count on from 29, so they are 30 and 31.
enum ErrorCode { notIdle = 25, refusedLately = 29, tooManyInvitations, shieldedByPlayer };  // of invitations

// The player's game, and a friend who is connected to the same server.
class TeamPlay : public LoggedIn {
protected:
    TeamPlay() {
        // The client is created through runOnServer() because it needs the server object. It
        // replaces the friend's screens, so it answers nothing by itself.
        app.runOnServer(
            [this](LocalServer& server) { friendClient = std::make_unique<TestClient>(server, Channel::game); });
        friendClient->logIn("friend");
        app.runOnServer([](LocalServer& server) { server.account("friend").ensure("user").set("nickname", "友"); });
        driver.wait(0.1);
    }
    // These two send messages to the server as the friend's and the player's screens do.
    void sendAsFriend(int message, const Json& body) {
        friendClient->send(message, body);
        // Messages take a moment to pass through the server. Without the wait, a test would
        // compare the state from before the message.
        driver.wait(0.2);
    }
    void sendAsPlayer(int message, const Json& body) {
        // Goes through the app's own connection, so the reply reaches the same handlers as after a
        // tap.
        SocketClient::sendData({.key = message, .value = body, .noLoad = true});
        driver.wait(0.2);
    }
    // Goes through the whole record and keeps the last match, or an empty value if there is none.
    // An old message can thus pass for a new one, so some tests clear the record first.
    Json lastReceived(int message) const {
        Json last;
        for (auto& [id, body] : friendClient->messages) {
            if (id == message) last = body;
        }
        return last;
    }
    // "OWNER: MEMBERS", where "?" marks a member who hasn't returned from the last match; "-" without a team.
    std::string teamText() const {
        std::string text = PD::teamInfo.isInTeam ? PD::teamInfo.teamOwner + ":" : "-";
        for (const TeamUser& user : PD::teamInfo.users) text += " " + user.nickname + (user.ready ? "" : "?");
        return text;
    }
    void letFriendJoin() {
        sendAsPlayer(Messages::Invitation, {{"accid", "friend"}, {"gameModel", "rank"}});
        // The friend can answer only after the invitation has arrived, because the team's id is
        // taken from it. The wait in sendAsPlayer() sees to that order.
        sendAsFriend(
            Messages::InvitedOperation,
            {{"isAgree", true}, {"teamId", lastReceived(Messages::BeInvitation)["teamId"]}, {"gameModel", "rank"}});
    }
    // Read anew on each call, so it follows a login as another player.
    static const std::string& me() { return PD::user.accid; }

    // Destroying the client ends its connection, which one test uses to make the friend vanish.
    std::unique_ptr<TestClient> friendClient;
};

TEST_F(TeamPlay, AFriendJoinsGetsReadyAndLeaves) {
    letFriendJoin();
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("邀请已发送"));
    // While the room isn't open, the owner's own entry is missing from the app's list. The
    // server's reply below counts both players.
    EXPECT_EQ(teamText(), me() + ": 友");
    EXPECT_EQ(lastReceived(Messages::InvitedOperation)["ownerId"], me());
    EXPECT_EQ(lastReceived(Messages::InvitedOperation)["teamUsers"].size(), 2u);
    // Marks the friend as still absent after a match. The friend's own message takes the mark away
    // again.
    PD::clearTeamReadyState();
    EXPECT_EQ(teamText(), me() + ": 友?");
    sendAsFriend(Messages::UpdateTeamUserState, Json::object());
    EXPECT_EQ(teamText(), me() + ": 友");
    sendAsFriend(Messages::LeaveTeam, {{"accid", "friend"}});
    EXPECT_EQ(teamText(), me() + ":");
    sendAsPlayer(Messages::LeaveTeam, {{"accid", me()}});
    EXPECT_EQ(teamText(), "-");
    sendAsPlayer(Messages::LeaveTeam, {{"accid", me()}});  // the server's reply changes nothing
    EXPECT_EQ(teamText(), "-");
}

// The close button of the results leaves the team. The Esc key leads back to its room.
TEST_F(TeamPlay, TheResultsLeadBackToTheRoomOrOutOfTheTeam) {
    for (const auto& [model, results, room] :
         {std::tuple{"rank", "FinishPanel", "GroupPanel"}, {"devour", "FinishPanel11", "DevourMatchingPanel"}}) {
        for (const bool stays : {true, false}) {
            SCOPED_TRACE(std::string(results) + (stays ? " stays" : " leaves"));
            sendAsPlayer(Messages::Invitation, {{"accid", "friend"}, {"gameModel", model}});
            sendAsFriend(
                Messages::InvitedOperation,
                {{"isAgree", true}, {"teamId", lastReceived(Messages::BeInvitation)["teamId"]}, {"gameModel", model}});
            MainScene::gotoScene(MainScene::mini);
            const Json own{{"accid", me()}, {"length", 9}, {"weight", 9}};
            // The results get a match with a single team, which holds just the player.
            const Json finish{{"matchList", Json::list({Json::list({own})})}, {"data", Json::list({own})}};
            EXPECT_EQ(play(std::string("open ") + results + " " + finish.dump()), "");
            // The second tap is merely tried, as the first may already have led past the screen it
            // is meant for.
            playAll({"wait 1", "tap 667,30", "wait 1", "try tap 667,30", "wait 1"});
            // Opening the results must not end the team in either round. The next step makes the
            // difference.
            EXPECT_TRUE(PD::teamInfo.isInTeam);
            if (stays) playAll({"key back"});
            else tap("btn_close");
            driver.wait(2);
            if (stays) playAll({(std::string("wait for ") + room).c_str()});
            EXPECT_EQ(PD::teamInfo.isInTeam, stays);
            // Ends the team for the next round. In the round that has already left, this changes
            // nothing, as the test above shows.
            sendAsPlayer(Messages::LeaveTeam, {{"accid", me()}, {"gameModel", model}});
        }
    }
}

// Only the owner has a start button. When the owner leaves, the other member gets it.
TEST_F(TeamPlay, AMemberSeesThatTheOwnerMustStart) {
    for (const auto& [model, screen] : {std::pair("rank", "GroupPanel/"), {"devour", "DevourMatchingPanel/"}}) {
        SCOPED_TRACE(model);
        // The room's name goes in front, so that only the screen of the current mode is searched.
        auto shows = [&](const char* name) { return driver.shown(std::string(screen) + name); };
        // The friend invites and thus owns the team, and the player becomes the member.
        sendAsFriend(Messages::Invitation, {{"accid", me()}, {"gameModel", model}});
        playAll({"wait for btn_accept", "wait 1", "tap btn_accept", "wait 2"});
        EXPECT_TRUE(shows("waits") && !shows("btn_start"));
        // During the search the hint to wait for the owner makes no sense. It returns when the
        // owner cancels.
        sendAsFriend(Messages::Matching, {{"gameModel", model}});
        EXPECT_FALSE(shows("waits"));
        sendAsFriend(Messages::CancleMatching, {{"gameModel", model}});
        EXPECT_TRUE(shows("waits"));
        sendAsFriend(Messages::LeaveTeam, {{"accid", "friend"}, {"gameModel", model}});
        EXPECT_TRUE(!shows("waits") && shows("btn_start"));
        // Closing the room asks for confirmation. The second tap gives it, so the next mode starts
        // without a team.
        playAll({"wait 1", (std::string("tap ") + screen + "btn_close").c_str(), "wait 1", "tap btn_ok", "wait 2"});
    }
}

TEST_F(TeamPlay, StartsOnlyWithAllMembersAndAnOpenSeason) {
    playAll({"tap modeZd", "wait 2"});
    letFriendJoin();
    // Changed directly in the app's data, so the event below is needed to make the room draw the
    // new skin.
    PD::teamInfo.users.back().skinId = 16;  // each member's own skin is in the boat
    Events::dispatch(TM::UPDATE_TEAM_INFO);
    for (const char* seat : {"seat_1/head", "seat_2/head"})
        EXPECT_THAT(picturesIn(driver.node(seat)), HasSubstr("avatar ")) << "without an avatar";
    for (const auto& [seat, skin] : {std::pair("crew_1", PD::user.skinID), {"crew_2", 16}}) {
        // The last child is the topmost picture of the skin's node.
        const auto* face = dynamic_cast<Image*>(driver.node(std::string(seat) + "/skin")->children().back().get());
        ASSERT_TRUE(face);
        EXPECT_THAT(face->picture(), testing::EndsWith("_" + std::to_string(skin) + ".png"));
    }
    // The player owns the team and sits in seat 1, so just the other seat offers the removal.
    playAll({"expect no seat_1/btn_kick", "wait for seat_2/btn_kick"});
    // The form in which the app records a message to the game server: the channel and then the
    // number.
    const std::string matching = "game " + std::to_string(Messages::Matching);
    // With an absent member, the tap gives a hint and sends nothing.
    PD::clearTeamReadyState();
    playAll({"tap btn_start", "expect text GroupTipPanel 队友还在结算中*", "wait 1.5"});
    EXPECT_FALSE(app.takeSent(matching));
    sendAsFriend(Messages::UpdateTeamUserState, Json::object());
    // Now the members are ready, so only the closed season is left to stop the start. The room
    // closes as well.
    playAll({R"(reply match_get {"code":0,"data":{"switch":false}})", "tap btn_start", "wait 1"});
    EXPECT_FALSE(app.takeSent(matching));
    playAll({"expect text TipPanel 等待下赛季开启*", "expect no GroupPanel"});
}

TEST_F(TeamPlay, SwipesTurnThePagesOfTheRules) {
    playAll({"open MatchRule {}", "wait 0.5"});
    // The drag of 100 is too short and leaves page 2 in place. At page 4 and at page 1, a further
    // drag in the same direction changes nothing.
    for (const auto& [distance, page] :
         {std::pair(-400, 2), {-100, 2}, {-400, 3}, {-400, 4}, {-400, 4}, {400, 3}, {400, 2}, {400, 1}, {400, 1}}) {
        EXPECT_TRUE(driver.drag("pages", {double(distance), 0}));
        driver.wait(0.3);
        // Exactly one of the four bars may have the highlighted picture, the one of the current
        // page.
        for (int i = 1; i <= 4; ++i)
            EXPECT_EQ(picturesIn(driver.node("bar_" + std::to_string(i))).starts_with("group/rule/zise"), i == page)
                << distance;
        // The current page must have come to rest in the middle and not somewhere on its way.
        EXPECT_EQ(driver.node("page_" + std::to_string(page))->x(), driver.node("pages")->width() / 2);
    }
}

// The guide appears once. A tap on it starts the matching.
TEST_F(TeamPlay, TheFirstVisitShowsTheStartButton) {
    using State = PD::funcLockStateEnums;
    PD::setFuncState(PD::funcEnums::GameTeam, State::FirstIn, {.notify = PD::funcLockNotifyEnums::DonotNotify});
    playAll({"open GroupPanel {}", "expect text FirstInGuidePanel 点这里，*开始第一场组队排位*", "wait 1",
             "tap FirstInGuidePanel/btn_start", "wait 1", "wait for GroupPanel/matching 1",
             "expect no FirstInGuidePanel"});
    // The tap on the start button has ended the guide for good, so opening the room again shows
    // none.
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::GameTeam), State::End);
    playAll({"tap GroupPanel/btn_stop", "tap GroupPanel/btn_close", "open GroupPanel {}", "wait 1",
             "expect no FirstInGuidePanel"});
}

// Only idle players and those in a room can be invited, but not the members of the own team.
TEST_F(TeamPlay, ListsWhoCanBeInvited) {
    letFriendJoin();
    PD::user.skinID = 7;  // the skins that others see
    PD::user.fightSkin = 2003;
    // Part of the expected message text, so the order of the keys matters here.
    const std::string ownSkins = R"("skinId":7,"killSkinId":2003,)";
    Json recentPlayers = Json::list();
    // Sent in an order unlike the expected one, so the order of the rows below is the work of the
    // screen. The accid is 900 plus the status, but status 4 stands for the friend who is already
    // in the team.
    for (const int status : {0, 3, 1, 4, 100})
        recentPlayers.push({{"accid", status == 4 ? "friend" : std::to_string(900 + status)},
                            {"nickname", "客" + std::to_string(status)},
                            {"danId", status == 3 ? 30107 : 30104},
                            {"figure_url", "{host}/avatar/3.png"},
                            {"evaluate_type", status == 1 ? 1 : 0},
                            {"onlineStatus", status}});
    app.script("recent_list", {.body = ok({{"list", recentPlayers}})});
    // Four of five count as online, as only status 0 is offline.
    playAll({"open GroupPanel {}", "wait 1", "tap tab_recent", "expect text online_count 4/5"});
    int row = 0;
    // The rows as they must appear: status 100 first, then 1, 4, 3 and 0. Each has its tier and
    // its pictures in drawing order.
    for (const auto& [status, tier, pictures] : {std::tuple{100, "白银Ⅲ", "dw_102.png group/txt_manglu.png"},
                                                 {1, "白银Ⅲ", "dw_102.png group/flag_dymvp.png group/txt_online.png"},
                                                 {4, "白银Ⅲ", "dw_102.png group/txt_inroom.png"},
                                                 {3, "黄金Ⅲ", "dw_103.png group/online_game.png"},
                                                 {0, "白银Ⅲ", "dw_102.png group/txt_offline.png"}}) {
        const std::string cell = "list_recent/cell_" + std::to_string(row++);
        EXPECT_THAT(driver.text(cell), HasSubstr("客" + std::to_string(status)));
        EXPECT_THAT(driver.text(cell), HasSubstr(tier));
        expectMatch(cell, std::string("avatar 3 * ") + pictures + " ", picturesIn(driver.node(cell)));
        // The friend's row has a button too, although the friend is in the team already. The tap
        // below shows that it leads to a hint instead of a message.
        EXPECT_EQ(driver.shown(cell + "/btn_invite"), status == 1 || status == 4) << status;
    }
    app.sent();
    playAll({"tap list_recent/cell_2/btn_invite", "expect text TipPanel 对方已经在队伍中了*"});
    EXPECT_FALSE(app.takeSent("game " + std::to_string(Messages::Invitation)));
    playAll({"wait 2", "tap list_recent/cell_1/btn_invite", "wait 0.2"});  // the team still has free seats
    // Row 1 has status 1, hence the accid 901. The player's own skins must go along with the
    // invitation.
    EXPECT_TRUE(app.takeSent("game " + std::to_string(Messages::Invitation) + " {\"accid\":\"901\"*" + ownSkins));
    playAll({"tap btn_start", "wait 0.5"});
    // The start of the matching carries the same skins.
    EXPECT_TRUE(app.takeSent("game " + std::to_string(Messages::Matching) + " {" + ownSkins));
}

// After the first tap, the next member moves into the seat.
TEST_F(TeamPlay, ADoubleTapRemovesOnlyOneMember) {
    std::unique_ptr<TestClient> thirdClient;
    app.runOnServer([&](LocalServer& server) { thirdClient = std::make_unique<TestClient>(server, Channel::game); });
    thirdClient->logIn("third");
    tap("modeZd");
    driver.wait(1);
    letFriendJoin();
    // The two clients take turns. In the first round "third" joins behind the friend, and the tap
    // on seat 2 removes the friend. In the second the friend comes back behind "third", who is
    // then removed, and so on.
    for (const auto& [accid, seconds] : {std::pair{"third", 0.3}, {"friend", 0.6}, {"third", 0.9}}) {
        // sendAsFriend() and lastReceived() use friendClient, so the one who joins has to be in
        // that variable.
        std::swap(friendClient, thirdClient);
        sendAsPlayer(Messages::Invitation, {{"accid", accid}, {"gameModel", "rank"}});
        sendAsFriend(
            Messages::InvitedOperation,
            {{"isAgree", true}, {"teamId", lastReceived(Messages::BeInvitation)["teamId"]}, {"gameModel", "rank"}});
        driver.wait(1);
        // With the room open, the player counts too: the player, the one in seat 2 and the one who
        // has just joined.
        ASSERT_EQ(PD::teamInfo.users.size(), 3u);
        const Vec2 button = Finder::middle(*driver.node("seat_2/btn_kick"));
        driver.tapAt(button);
        driver.wait(seconds);
        driver.tapAt(button);
        driver.wait(1);
        // Two must be left. One would mean that the second tap has removed the member who moved
        // up.
        EXPECT_EQ(PD::teamInfo.users.size(), 2u) << seconds;
    }
}

TEST_F(TeamPlay, OnlyTheOwnerCanRemoveMembers) {
    letFriendJoin();
    sendAsFriend(Messages::Kickout, {{"accid", me()}});  // refused, because only the owner may do it
    EXPECT_EQ(teamText(), me() + ": 友");
    sendAsPlayer(Messages::Kickout, {{"accid", "friend"}});
    EXPECT_EQ(teamText(), me() + ":");
    // The reply to the owner's removal also reaches the removed friend.
    EXPECT_EQ(lastReceived(Messages::Kickout)["success"], true);

    friendClient->send(Messages::Invitation, {{"accid", me()}, {"gameModel", "devour"}});
    driver.wait(0.2);
    ASSERT_TRUE(driver.tap("btn_accept")) << driver.why();
    driver.wait(0.5);
    // As a member of the friend's team, the player sees both names, the owner's first.
    EXPECT_EQ(teamText(), "friend: 友 小蛇0001");
    int removals = 0;
    Events::listen(MainScene::root(), TM::UPDATE_TEAM_KICKOUT, [&](const Event&) { ++removals; });
    sendAsFriend(Messages::Kickout, {{"accid", me()}});
    // The team is gone, but the player's own entry is still in the list, hence the name after the
    // dash.
    EXPECT_EQ(teamText(), "- 小蛇0001");
    // The event must come once, so that its listeners don't handle the same removal twice.
    EXPECT_EQ(removals, 1);
    EXPECT_FALSE(driver.shown("DevourMatchingPanel"));
    EXPECT_TRUE(driver.tap("Button_know")) << driver.why();
    driver.wait(0.2);
    EXPECT_FALSE(driver.shown("GroupTipPanel"));
}

TEST_F(TeamPlay, InvitationsCanBeBlocked) {
    const Json invitation{{"accid", me()}};
    // The friend follows the player but isn't followed back, which isn't yet enough to count as a
    // friend.
    app.runOnServer([](LocalServer& server) { server.account("friend").set("follows", Json::list({me()})); });
    for (const char* shield : {"all", "no_friend"}) {
        change([&](Json& account) { account.set("shield", {{shield, 1}}); });
        // Otherwise the error of the round before could be taken for this one's.
        friendClient->messages.clear();
        sendAsFriend(Messages::Invitation, invitation);
        EXPECT_EQ(lastReceived(Messages::SYSTEM_ERROR)["code"], shieldedByPlayer) << shield;
    }
    // Now both follow each other. The shield "no_friend" is still set, but it lets friends
    // through.
    change([](Json& account) { account.set("follows", Json::list({"friend"})); });
    sendAsFriend(Messages::Invitation, invitation);
    EXPECT_TRUE(driver.shown("GroupInvitePanel"));
}

TEST_F(TeamPlay, TheClassicModeRefusesAnInvitation) {
    sendAsFriend(Messages::Invitation,
                 {{"accid", me()}, {"invitationUser", {{"accid", "friend"}, {"nickname", "友"}}}});
    // The invitation is still open at this point. Leaving the hall closes it and sends the refusal
    // without a tap.
    MainScene::gotoScene(MainScene::mini);
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("GroupInvitePanel"));
    EXPECT_EQ(lastReceived(Messages::InvitedOperation)["isAgree"], false);
}

TEST_F(TeamPlay, EachInvitationIsAnsweredSeparately) {
    sendAsFriend(Messages::Invitation, {{"accid", me()}});
    // The second invitation comes from the server directly, so there is no real team behind "t2".
    sendFromServer(Messages::BeInvitation,
                   {{"teamId", "t2"}, {"invitationUser", {{"accid", "third"}, {"nickname", "三"}}}});
    Hall::openGroupPanel();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("GroupPanel"));
    // The newer invitation lies on top of the friend's.
    EXPECT_THAT(driver.text("GroupInvitePanel"), HasSubstr("三"));
    app.sent();
    // Closes the upper one. No answer is sent at this moment, and the friend's invitation below
    // must still be open.
    ASSERT_TRUE(driver.tap("GroupInvitePanel/btn_close")) << driver.why();
    EXPECT_FALSE(app.takeSent("\"isAgree\""));
    driver.wait(0.5);
    ASSERT_TRUE(driver.tap("GroupInvitePanel/btn_accept")) << driver.why();
    driver.wait(1);
    // The team is the friend's, so the accepted answer belonged to the older invitation and not to
    // the closed one.
    EXPECT_EQ(teamText(), "friend: 友 小蛇0001");
}

TEST_F(TeamPlay, AnInvitationIsRefusedAfterAWhile) {
    sendAsFriend(Messages::Invitation, {{"accid", me()}});
    // It can't be accepted while the box against further invitations is ticked.
    playAll({"wait for GroupInvitePanel", "wait 1", "tap btn_shield", "try tap btn_accept", "wait 1",
             "wait for GroupInvitePanel", "tap btn_shield", "wait 15", "expect no GroupInvitePanel"});
    // Time has run out without a tap, and the refusal is sent with 0 seconds because the box was
    // unticked again.
    EXPECT_TRUE(app.takeSent("\"isAgree\":false*\"seconds\":0"));
}

// Two members of a team invite the player. An earlier invitation into another team stays open.
TEST_F(TeamPlay, AcceptingClosesOtherInvitationsIntoTheSameTeam) {
    for (const char* model : {"rank", "devour"}) {
        const auto invite = [&](const Json& team, const char* nickname) {
            sendFromServer(Messages::BeInvitation, {{"teamId", team},
                                                    {"gameModel", model},
                                                    {"invitationUser", {{"accid", "third"}, {"nickname", nickname}}}});
        };
        // Three invitations are opened: one into another team, then two into the friend's team.
        invite("elsewhere", "三");
        sendAsFriend(Messages::Invitation, {{"accid", me()}, {"gameModel", model}});
        // The id comes from the reply to the friend's invitation, so this one leads into the same
        // team.
        invite(lastReceived(Messages::Invitation)["teamId"], "四");
        driver.wait(1);
        app.sent();
        playAll({"tap GroupInvitePanel/btn_accept", "wait 1"});
        EXPECT_EQ(teamText(), "friend: 友 小蛇0001");
        // An invitation into the player's own team must not open a window. The one into the other
        // team stays on top.
        invite(PD::teamInfo.teamId, "五");  // the player is already in this team
        EXPECT_EQ(driver.text("GroupInvitePanel/txt_nickname"), "三");
        EXPECT_EQ(driver.text("GroupInvitePanel/txt_mode"),
                  *model == 'r' ? LG::GroupInvite::team : LG::GroupInvite::devour);
        // One answer in total: the closed duplicate must not send a refusal to the team just
        // joined.
        EXPECT_EQ(countSent()["game " + std::to_string(Messages::InvitedOperation)], 1);
        playAll({"expect text seat_1 友 *", "expect text seat_2 小蛇0001 *", "expect no seat_1/btn_kick"});
        // Alone again, the player moves from seat 2 to seat 1, and the other seat is free.
        sendAsPlayer(Messages::LeaveTeam, {{"accid", me()}});
        playAll({"expect text seat_1 小蛇0001 *", "expect text seat_2 虚位以待"});
        EXPECT_TRUE(driver.shown("GroupInvitePanel"));
        // Lets the remaining invitation run out, so that it can't cover those of the next mode.
        driver.wait(20);
    }
}

TEST_F(TeamPlay, AnInvitationStaysWhileTheHallIsReloaded) {
    sendAsFriend(Messages::Invitation, {{"accid", me()}});
    // Loads the hall anew beneath the open window. The button must still work afterwards.
    Machine::requestMsg("refresh_hall", {});
    driver.wait(0.5);
    ASSERT_TRUE(driver.tap("btn_accept")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(teamText(), "friend: 友 小蛇0001");
}

TEST_F(TeamPlay, AMatchRefusesAnInvitation) {
    sendAsFriend(Messages::Invitation,
                 {{"accid", me()}, {"invitationUser", {{"accid", "friend"}, {"nickname", "友"}}}});
    ASSERT_TRUE(driver.shown("GroupInvitePanel"));
    app.sent();
    PM.fightMode = fightMode_dj;
    // The match begins while the invitation is open. The window closes, and the friend gets a
    // refusal instead of waiting for an answer.
    MainScene::gotoScene(MainScene::skip);
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("GroupInvitePanel"));
    EXPECT_TRUE(app.takeSent("\"isAgree\":false"));
}

// If the room can't open, the player leaves the team. In the room, only the owner can start the matching.
TEST_F(TeamPlay, LeavesTheTeamIfItsRoomCannotOpen) {
    sendAsFriend(Messages::Invitation, {{"accid", me()}});
    // The room needs the reply to this request, so the failure keeps it closed after the player
    // has joined on the server.
    playAll({"fail match_get", "tap btn_accept", "wait 1"});
    EXPECT_EQ(teamText(), "-");
    // The friend must hear of it too, or the team would keep a member without a room.
    EXPECT_EQ(lastReceived(Messages::LeaveTeam)["accid"], me());
    // A new invitation shortly after the last one would be refused by the server, so some time has
    // to pass.
    playAll({"clear", "wait 20"});
    sendAsFriend(Messages::Invitation, {{"accid", me()}});
    playAll({"tap btn_accept", "wait for GroupPanel"});
    EXPECT_EQ(teamText(), "friend: 友 小蛇0001");
    // Sent past the screen, which offers a member no start button. This shows that the server
    // refuses it as well.
    sendAsPlayer(Messages::Matching, {{"gameModel", "rank"}});
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("等队长开始吧"));
}

// Both players invite each other and accept. The first reply decides whose team it is.
TEST_F(TeamPlay, MutualInvitationsMakeOneTeam) {
    sendAsFriend(Messages::Invitation, {{"accid", me()}, {"gameModel", "rank"}});
    // The friend accepts first, so the friend joins the player's team while the friend's own
    // invitation is still open.
    letFriendJoin();
    // The player's late answer must neither move anyone nor show an error.
    playAll({"wait 4", "tap btn_accept", "wait 0.5"});
    EXPECT_THAT(driver.text("TipPanel"), testing::Not(HasSubstr("对方正忙")));
    EXPECT_EQ(teamText(), me() + ": 友");
    EXPECT_EQ(lastReceived(Messages::InvitedOperation)["teamUsers"].size(), 2u);
    // The server agrees on the owner: only then does it let the player remove the friend.
    sendAsPlayer(Messages::Kickout, {{"accid", "friend"}});
    EXPECT_EQ(lastReceived(Messages::Kickout)["success"], true);
}

// Two members invite the same player, who accepts one invitation and refuses the other.
TEST_F(TeamPlay, AMemberHasRefusedNobody) {
    letFriendJoin();
    std::unique_ptr<TestClient> third;
    app.runOnServer([&](LocalServer& server) { third = std::make_unique<TestClient>(server, Channel::game); });
    third->logIn("third");
    sendAsPlayer(Messages::Invitation, {{"accid", "third"}, {"gameModel", "rank"}});
    sendAsFriend(Messages::Invitation, {{"accid", "third"}, {"gameModel", "rank"}});
    // Both invitations lead into this team, so one id serves for both answers.
    const Json team = lastReceived(Messages::Invitation)["teamId"];
    // The refusal arrives when "third" is already a member, so nobody is told of it.
    for (const bool accepts : {true, false})
        third->send(Messages::InvitedOperation, {{"isAgree", accepts}, {"teamId", team}, {"gameModel", "rank"}});
    driver.wait(0.5);
    // The player isn't in this list while the room is closed, so these two are the friend and
    // "third".
    EXPECT_EQ(PD::teamInfo.users.size(), 2u);
    EXPECT_FALSE(driver.shown("GroupTipPanel"));
    EXPECT_EQ(lastReceived(Messages::InvitedOperation)["isAgree"], true);
}

TEST_F(TeamPlay, MatchingStopsWhenTheTeamChanges) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1"});
    // The search was started for a single player, and the new member makes it invalid.
    letFriendJoin();  // the owner must start again
    EXPECT_FALSE(driver.shown("GroupPanel/matching"));
    // The clock shows one second, so the new search counts from its own start.
    playAll({"wait 4", "tap GroupPanel/btn_start", "wait 1", "expect text GroupPanel/matching *00:01*"});
    sendAsFriend(Messages::LeaveTeam, {{"accid", "friend"}});
    // The hint names the member whose leaving has ended the search.
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("友 取消了匹配"));
    EXPECT_FALSE(driver.shown("GroupPanel/matching"));

    playAll({"tap GroupPanel/btn_start", "wait 1", "tap btn_stop", "expect text TipPanel 您取消了匹配"});
    // the player stays in the team
    playAll({"tap GroupPanel/btn_close", "wait 0.5", "tap GroupExitPanel/btn_close", "wait 1"});
    // This time the player confirms in the middle of a search. The wait is long enough for a match
    // to begin if the search went on.
    playAll({"tap GroupPanel/btn_start", "wait 1", "tap GroupPanel/btn_close", "wait 0.5", "tap GroupExitPanel/btn_ok",
             "wait 12"});
    EXPECT_EQ(app.state(), "hall");
    EXPECT_EQ(PD::user.matchstate, PD::MatchState::idle);
    EXPECT_EQ(lastReceived(Messages::CreateRoom), Json());
}

TEST_F(TeamPlay, PlayersInAMatchAreNotInvitedButMayLeaveItForATeam) {
    Rooms::ignoreAwaitedMatch();
    sendAsPlayer(Messages::JoInRoom, Json::object());
    const Json invitation{{"accid", me()}};
    sendAsFriend(Messages::Invitation, invitation);
    EXPECT_EQ(lastReceived(Messages::SYSTEM_ERROR)["code"], notIdle);
    EXPECT_FALSE(driver.shown("GroupInvitePanel"));
    // The same code is expected again, so the earlier error must not be left in the record.
    friendClient->messages.clear();
    // Takes the player out of the match on the server, so that the single game alone is the reason
    // for the next refusal.
    app.runOnServer([&](LocalServer& server) { Matches::of(server).leave(me()); });
    sendAsPlayer(Messages::BattleStartSingle, Json::object());
    sendAsFriend(Messages::Invitation, invitation);
    EXPECT_EQ(lastReceived(Messages::SYSTEM_ERROR)["code"], notIdle);
    sendAsPlayer(Messages::BattleSettleSingle, Json::object());
    friendClient->messages.clear();
    sendAsFriend(Messages::Invitation, invitation);
    EXPECT_EQ(lastReceived(Messages::SYSTEM_ERROR)["code"], notIdle);  // the results screen doesn't show invitations
    // The loaded hall makes the player idle again, and the next invitation gets through.
    HallPanel::current()->refushHall();
    driver.wait(0.5);
    sendAsFriend(Messages::Invitation, invitation);
    // The player enters a match while the invitation is open. Accepting it must take the player
    // out of that match.
    sendAsPlayer(Messages::JoInRoom, Json::object());
    playAll({"tap btn_accept", "wait 1"});
    app.runOnServer([&](LocalServer& server) { EXPECT_FALSE(isInMatch(server, me())); });
}

// A match in a team is no practice match, even after a new connection. The practice match is the first one that the
// player starts alone.
TEST_F(TeamPlay, ThePracticeMatchIsTheFirstOneAlone) {
    using Lock = PD::funcLockStateEnums;
    constexpr int kBlackHole = PD::funcEnums::DEVOUR;
    // The first visit is set up on both sides, in the account on the server and in the app, as the
    // practice match depends on it.
    change([](Json& account) { account.ensure("locks").set("27", int(Lock::FirstIn)); });
    PD::setFuncState(kBlackHole, Lock::FirstIn, {.notify = PD::funcLockNotifyEnums::DonotNotify});
    const Json invitation{{"accid", me()}, {"gameModel", "devour"}};
    sendAsFriend(Messages::Invitation, invitation);
    playAll({"tap btn_accept", "wait for DevourMatchingPanel", "wait 1"});
    sendAsFriend(Messages::Matching, {{"gameModel", "devour"}});
    // The skip button belongs to the practice match, so it must be missing in a match with the
    // team.
    playAll({"wait for btn_leave 60", "expect no btn_skip"});
    // Kept to tell later whether the app came back to the same match.
    const Json room = lastReceived(Messages::CreateRoom)["roomId"];
    // Going back to the hall and reconnecting makes the app learn of the running match from the
    // server.
    MainScene::gotoScene(MainScene::hall);
    SocketClient::disConnect();
    SocketClient::connect();
    playAll({"wait for btn_leave 60", "expect no btn_skip"});
    EXPECT_EQ(Json(PD::user.roomId), room);
    sendAsFriend(Messages::LeaveTeam, {{"accid", "friend"}});
    playAll({"wait 9", "native finish", "wait 4", "tap 667,30", "wait 2", "tap btn_back",
             "wait for DevourMatchingPanel", "wait 3", "expect state hall"});
    // The match counts as played together, although the friend left the team before its end.
    EXPECT_EQ(account().at("blackHole.tasks.together"), 1);

    // The first start alone does bring the practice match, so the team's match hasn't used it up.
    playAll({"tap DevourMatchingPanel/btn_start", "wait for btn_skip", "expect state fight"});
    // Nobody from the former team may appear in the practice match.
    for (const arena::Snake& snake : Stage::scene()->find<ArenaView>("ArenaView")->match().world().snakes())
        EXPECT_NE(snake.name, "友");
    sendAsFriend(Messages::Invitation, invitation);
    // For the server, the player is busy during the practice match too.
    EXPECT_EQ(lastReceived(Messages::SYSTEM_ERROR)["code"], notIdle);
}

TEST_F(TeamPlay, NobodyCanJoinOnceTheMatchHasBegun) {
    sendAsFriend(Messages::Invitation, {{"accid", me()}});
    // The owner enters a match after the invitation was sent. The answer comes too late, and the
    // player must end up without a team or a room.
    sendAsFriend(Messages::JoInRoom, Json::object());
    playAll({"tap btn_accept", "wait 1"});
    EXPECT_EQ(teamText(), "-");
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("已经开局"));
    EXPECT_FALSE(driver.shown("GroupPanel"));
}

TEST_F(TeamPlay, RecentPlayersAreListedWithTheirRoles) {
    app.runOnServer([&](LocalServer& server) {
        Json battle = Json::list();
        // The size is read before the entry is added, so the first three, the player among them,
        // form team 1 and the last two form team 2.
        for (const char* accid : {me().c_str(), "100301", "100302", "100303", "100304"})
            battle.push({{"accid", accid}, {"teamId", battle.size() < 3 ? 1 : 2}});
        server.account(me()).set("room", {{"id", 7}, {"model", "rank"}, {"battle", battle}});
        // The best players are 100302 from the player's own team and 100303 from the other one.
        server.schedule(me(), kSettleMatchLink,
                        {{"roomId", 7}, {"status", "1"}, {"place", 1}, {"best", Json::list({"100302", "100303"})}});
    });
    driver.wait(0.5);
    std::string roles;
    const Json mine = account();
    for (const Json& player : mine["met"]["rank"]) roles += player["evaluate_type"].text();
    EXPECT_EQ(mine["mails"][0]["gold"], 700);
    // Four digits for five participants, because the player isn't in the own list. Each role
    // differs: the best and the other one of either team.
    EXPECT_EQ(roles, "3124");
}

TEST_F(TeamPlay, AFriendWhoseConnectionIsLostLeavesTheTeam) {
    letFriendJoin();
    // Destroys the client without a message about leaving, so the server has to notice the lost
    // connection itself.
    app.runOnServer([this](LocalServer&) { friendClient.reset(); });
    driver.wait(0.2);
    EXPECT_EQ(teamText(), me() + ":");
}

TEST_F(TeamPlay, ThePlayerLeavesTheTeamWhenTheConnectionIsLost) {
    letFriendJoin();
    disconnect(Channel::game);
    // The friend gets a new connection, and the old client is destroyed by the assignment. The
    // team must not come back with it.
    app.runOnServer(
        [this](LocalServer& server) { friendClient = std::make_unique<TestClient>(server, Channel::game); });
    friendClient->logIn("friend");
    driver.wait(3);
    EXPECT_EQ(teamText(), "-");
    // The app has reconnected by itself, so the missing team isn't just a sign of being offline.
    EXPECT_TRUE(isConnected());
}

TEST_F(TeamPlay, MatchingContinuesAfterALostConnection) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1", "drop game", "wait 2.5"});
    // The connection is back by now, and the search must still be shown as running.
    EXPECT_TRUE(driver.shown("GroupPanel/matching"));
    EXPECT_TRUE(driver.waitFor("SkipPanel_1", 12));
    EXPECT_EQ(PM.fightMode, fightMode_team);
    driver.wait(1.5);
    EXPECT_TRUE(driver.text("bg_2").starts_with(PD::user.nick));  // the first in the own boat, which is in the middle
    // Three boats of five. The player's cell and those of the four teammates have backgrounds of
    // their own.
    for (const auto& [boat, expected] : {std::pair("bg_1", "other other other other other "),
                                         {"bg_2", "me mid mid mid mid "},
                                         {"bg_3", "other other other other other "}}) {
        std::istringstream pictures(picturesIn(driver.node(boat)));
        std::string cells, picture;
        while (pictures >> picture) {
            EXPECT_NE(picture, "hall/head_yuan") << "a player has no avatar";
            // The prefix has 13 characters, so the text up to the dot is the kind of cell:
            // "skip1_cellbg_mid.png" gives "mid".
            if (picture.starts_with("skip1_cellbg_")) cells += picture.substr(13, picture.find('.') - 13) + " ";
        }
        EXPECT_EQ(cells, expected) << boat;
    }
}

// The server hears of it only after the next login.
TEST_F(TeamPlay, ASearchStaysEndedIfTheConnectionWasLost) {
    struct Case {
        std::string room;
        std::vector<const char*> end;
        // Cancelling keeps the room open, while leaving closes it. The end of the round checks
        // which of the two has happened.
        bool closesRoom = false;
        double replySeconds = 0;  // until the server answers the start of the search
    };
    // In the third case the reply takes 60 seconds, so the player leaves before the start of the
    // search was confirmed.
    for (const Case& c : {Case{"GroupPanel", {"tap GroupPanel/btn_stop"}},
                          {"GroupPanel", {"tap GroupPanel/btn_close"}, true},
                          {"GroupPanel", {"tap GroupPanel/btn_close"}, true, 60},
                          {"DevourPanel", {"tap btn_cancel"}},
                          {"DevourPanel", {"tap btn_cancel", "wait 0.5", "tap DevourPanel/btn_close"}, true}}) {
        SCOPED_TRACE(c.end.back());
        PM.resetConnectNum = 0;  // no dialog about the lost connection
        app.script("#" + std::to_string(Messages::Matching), {.seconds = c.replySeconds});
        EXPECT_EQ(play("open " + c.room + " {}"), "");
        driver.wait(1.5);
        tap(c.room + "/btn_start");
        driver.wait(1);
        // The connection has to break before the search is ended. Otherwise the server would hear
        // of the end at once.
        disconnect(Channel::game);
        // Later replies must come without delay again, or the new login could not finish the
        // search in time.
        app.clearScripts();
        driver.wait(0.1);
        for (const char* line : c.end) EXPECT_EQ(play(line), "");
        driver.wait(4);
        // The app itself looks idle in any case, so the server is asked whether it still searches.
        app.runOnServer([&](LocalServer& server) { EXPECT_FALSE(isSearching(server, me())); });
        EXPECT_FALSE(driver.shown("matching"));
        EXPECT_EQ(driver.shown(c.room), !c.closesRoom);
        // Time enough for a match to begin if a search were left over on the server.
        driver.wait(12);
        EXPECT_EQ(app.state(), "hall");
        if (!c.closesRoom) tap(c.room + "/btn_close");
        driver.wait(1);
    }
}

// At a login, the server first removes the player from a team whose broken connection it hasn't noticed.
TEST_F(TeamPlay, ASearchStaysEndedIfTheServerEndsTheTeamAtTheLogin) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1"});
    // Delays the reply to the login, so that another message can arrive before it.
    app.script("#" + std::to_string(Messages::LoginIn), {.seconds = 1});
    disconnect(Channel::game);
    // The search ends while there is no connection, so the app must remember to tell the server.
    tap("GroupPanel/btn_stop");
    ASSERT_TRUE(driver.waitUntil([this] { return isConnected(); }, 5));
    driver.wait(0.5);
    // Arrives between the new connection and the login's reply. It must not make the app forget
    // that the search has to be ended.
    sendFromServer(Messages::LeaveTeam, {{"accid", me()}, {"ownerId", ""}});
    driver.wait(2);
    app.runOnServer([&](LocalServer& server) { EXPECT_FALSE(isSearching(server, me())); });
}

// The player has left a team, which ends its search, and has joined another one. The message about the new search got
// lost with the connection.
TEST_F(TeamPlay, ASearchContinuesAlthoughThePlayerHasLeftAnotherTeam) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_close", "wait 1"});
    constexpr int kMatching = 2;
    // The next login reports a running search. The script applies once, so further logins get the
    // real reply.
    app.script("#" + std::to_string(Messages::LoginIn), {.body = {{"state", kMatching}}, .times = 1});
    app.sent();
    disconnect(Channel::game);
    driver.wait(4);
    // The app must not take the reported search for the one that ended with the old team, and so
    // must not cancel it.
    EXPECT_FALSE(app.takeSent("game " + std::to_string(Messages::CancleMatching)));
    EXPECT_TRUE(driver.shown("GroupPanel/matching"));
}

// The team's owner has started the new search. The server never got the message that ended the last one.
TEST_F(TeamPlay, ANewSearchContinuesAfterALostConnection) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1"});
    // The server ignores the end of the search, while the app believes that it was sent.
    app.script("#" + std::to_string(Messages::CancleMatching), {.action = ServerScript::Action::drop});
    tap("GroupPanel/btn_stop");
    // Stands for the new search. From here on the earlier end must not be repeated after a login.
    sendFromServer(Messages::Matching, {{"isMatching", true}});
    app.clearScripts();
    playAll({"drop game", "wait 3", "wait for GroupPanel/matching 1", "wait for SkipPanel_1 12"});
}

// The server got neither the end of the search nor the start of the next one, and continues the first search.
TEST_F(TeamPlay, ALostNewSearchContinuesTheLastOneOfItsMode) {
    for (const std::string next : {"DevourPanel", "GroupPanel"}) {
        playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1"});
        // Both messages get lost, so the server still runs the first search in the mode of
        // GroupPanel.
        for (int message : {Messages::LeaveTeam, Messages::Matching})
            app.script("#" + std::to_string(message), {.action = ServerScript::Action::drop});
        tap("GroupPanel/btn_close");
        EXPECT_EQ(play("open " + next + " {}"), "");
        driver.wait(1.5);
        tap(next + "/btn_start");
        // From here on the server hears the app again, so after the login it can still be told to
        // end the old search.
        app.clearScripts();
        disconnect(Channel::game);
        // In the same mode the old search serves for the new one and leads to a match. In the
        // other mode it must end, and no match may begin.
        EXPECT_EQ(driver.waitFor("SkipPanel_1", 12), next == "GroupPanel");
        if (next == "DevourPanel") tap("DevourPanel/btn_close");
    }
}

// The next player's search has begun on another device.
TEST_F(TeamPlay, ASearchContinuesAlthoughThePreviousPlayerHasEndedTheirs) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1"});
    // The friend's search runs on the server under another account, before the app has logged in
    // as the friend.
    sendAsFriend(Messages::Matching, {{"gameModel", "rank"}});
    disconnect(Channel::game);
    // The end of the first player's search waits for the next login, which will be the friend's.
    tap("GroupPanel/btn_stop");
    // The scripted identity makes the next login enter the friend's account on this device.
    EXPECT_EQ(play("reply checkIsRelease " + identity("friend").dump()), "");
    MainScene::gotoScene(MainScene::login);
    // The match begins, so the pending end wasn't applied to the friend's search.
    EXPECT_TRUE(driver.waitFor("SkipPanel_1", 15));
    EXPECT_EQ(me(), "friend");
}

TEST_F(TeamPlay, AMatchBeginsEvenIfItsRoomHasClosed) {
    for (const char* model : {"rank", "devour"}) {
        // The room is never opened here. Everything the app knows about the match comes from the
        // two messages below.
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        sendFromServer(Messages::Matching, {{"isMatching", true}, {"gameModel", model}});
        sendFromServer(Messages::CreateRoom, {{"roomId", 5}, {"fightroomip", "127.0.0.1"}, {"fightroomport", 7003}});
        driver.wait(0.2);
        EXPECT_EQ(app.state(), "skip");
        // The first letter tells "rank" from "devour". The fight mode must follow the mode given
        // in the first message.
        EXPECT_EQ(PM.fightMode, *model == 'r' ? fightMode_team : fightMode_devour);
    }
}

TEST_F(TeamPlay, ARefusalIsShownAndDelaysTheNextInvitation) {
    const Json invitation{{"accid", me()}};
    // A refusal with 0 seconds blocks nothing, and just the quick repetition is refused, with code
    // 30. With 300 seconds the refusal itself counts, with code 29.
    for (const auto& [seconds, code] : {std::pair{0, tooManyInvitations}, {300, refusedLately}}) {
        sendAsFriend(Messages::Invitation, invitation);
        const Json team = lastReceived(Messages::Invitation)["teamId"];
        sendAsPlayer(Messages::InvitedOperation, {{"isAgree", false}, {"teamId", team}, {"seconds", seconds}});
        // The friend's screen needs the name of the one who refused, and it comes as the first
        // entry of the list.
        EXPECT_EQ(lastReceived(Messages::InvitedOperation)["teamUsers"][0]["nickname"], PD::user.nick);
        sendAsFriend(Messages::Invitation, invitation);
        EXPECT_EQ(lastReceived(Messages::SYSTEM_ERROR)["code"], code);
        // Lets the limit on repeated invitations pass, so that the second round gets its own error
        // code.
        driver.wait(17);
    }

    // Without a nickname, the hint uses a general word for the other player instead of beginning
    // with a gap.
    for (const char* nickname : {"友", ""}) {
        sendFromServer(Messages::InvitedOperation,
                       {{"isAgree", false}, {"teamUsers", Json::list({Json{{"nickname", nickname}}})}});
        EXPECT_THAT(driver.text("GroupTipPanel"),
                    HasSubstr(std::string(*nickname ? nickname : "对方") + "婉拒了您的邀请"));
        // The hint has to be gone before the next one is checked.
        driver.wait(5);
    }
}

TEST_F(TeamPlay, InvitationsAppearOnlyInTheHallAndIfTeamsAreUnlocked) {
    struct Case {
        int lock;
        MainScene::State state;
        bool isShown;
    };
    using State = PD::funcLockStateEnums;
    // Two things are needed: the teams must be past the guide, and the player must be in the hall.
    // The first case lacks the one, the third the other.
    for (Case c : {Case{State::Guide, MainScene::hall, false},
                   {State::FirstIn, MainScene::hall, true},
                   {State::End, MainScene::fight, false},
                   {State::End, MainScene::hall, true}}) {
        PD::setFuncState(PD::funcEnums::GameTeam, c.lock, {.notify = PD::funcLockNotifyEnums::DonotNotify});
        MainScene::gotoScene(c.state);
        sendFromServer(
            Messages::BeInvitation,
            {{"teamId", "t1"},
             {"invitationUser",
              {{"accid", "friend"}, {"headUrl", "{host}/avatar/3.png"}, {"extraInfo", "{\"picFrameId\":41007}"}}}});
        // Stops the test on a mismatch, as the lines below look up parts of the window.
        ASSERT_EQ(driver.shown("GroupInvitePanel"), c.isShown);
        if (!c.isShown) continue;
        const auto* frame = dynamic_cast<Skeleton*>(driver.node("GroupInvitePanel/head/touxiangkuang"));
        ASSERT_TRUE(frame);
        // The frame's id arrives as JSON text inside the JSON message. The id 41007 selects the
        // clip "animation7".
        EXPECT_EQ(frame->currentClip(), "animation7");
        // The message names no mode, and the window then shows the text for the team mode.
        EXPECT_EQ(driver.text("GroupInvitePanel/txt_mode"), LG::GroupInvite::team);
        // The avatar isn't there at once, so its picture is checked after a pause.
        driver.wait(0.5);
        EXPECT_THAT(picturesIn(driver.node("GroupInvitePanel/head")), HasSubstr("avatar "));
    }
}
}  // namespace
