// Other players: teams that form and break up, and what the chat brings.

#include <gmock/gmock.h>

#include "driver/Finder.h"
#include "engine/io/Files.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Skeleton.h"
#include "engine/widgets/Widgets.h"
#include "native/arena/ArenaView.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/features/chat/ChatEnvelopes.h"
#include "src/features/chat/ChatHistory.h"
#include "src/features/chat/ChatPages.h"
#include "src/features/chat/ChatSending.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/features/modes/Team.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Login.h"
#include "src/screens/group/Rooms.h"
#include "src/screens/group/Texts.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/disk.h"
#include "tests/logged_in.h"
#include "tests/looks.h"
#include "tests/visitor.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
// The player's game, and a friend who plays elsewhere.
class TeamPlay : public LoggedIn {
protected:
    // Builds the friend through runOnServer, which hands over the LocalServer that a Visitor
    // needs. The nickname is set after the login, and roster() prints it from then on as 友.
    TeamPlay() {
        house.runOnServer([this](LocalServer& server) { other = std::make_unique<Visitor>(server, Channel::game); });
        other->logIn("friend");
        house.runOnServer([](LocalServer& server) { server.account("friend").ensure("user").set("nickname", "友"); });
        driver.wait(0.1);
    }
    // Messages of the friend, and of the player's own screens, which send them the same way.
    void theirs(int message, const Json& body) {
        // The server and the player's game need a moment to pass the message on. Callers check the
        // outcome right after the call, so the pause belongs here and not in each test.
        other->send(message, body);
        driver.wait(0.2);
    }
    void ours(int message, const Json& body) {
        SocketClient::sendData({.key = message, .value = body, .noLoad = true});
        driver.wait(0.2);
    }
    // Runs through the whole record without stopping, so a later message replaces an earlier one
    // with the same id. If none came, the result is an empty Json. The record grows during a test,
    // so an old answer can pass for a new one unless the test clears other->heard first.
    Json lastHeard(int message) const {
        Json last;
        for (auto& [id, body] : other->heard) {
            if (id == message) last = body;
        }
        return last;
    }
    // Writes the team as one string: the owner's id and a colon, or "-" without a team, then each
    // name, with "?" after one who isn't ready. An owner with an unready friend reads "<id>: 友?".
    // The names are listed even without a team, so "- 小蛇0001" is possible.
    std::string roster() const {
        std::string all = PD::teamInfo.isInTeam ? PD::teamInfo.teamOwner + ":" : "-";
        for (const TeamUser& one : PD::teamInfo.users) all += " " + one.nickname + (one.ready ? "" : "?");
        return all;
    }
    // The order matters: the friend learns the team's id from the BeInvitation that the player's
    // invitation causes, and must quote it in the answer.
    void friendJoins() {
        ours(Messages::Invitation, {{"accid", "friend"}, {"gameModel", "rank"}});
        theirs(Messages::InvitedOperation,
               {{"isAgree", true}, {"teamId", lastHeard(Messages::BeInvitation)["teamId"]}, {"gameModel", "rank"}});
    }
    static const std::string& me() { return PD::user.accid; }

    // Tests that end or replace this connection do it inside runOnServer, as the constructor does
    // when it makes it.
    std::unique_ptr<Visitor> other;
};

// Walks a team through its whole life from the owner's side and compares the roster after each
// step.
TEST_F(TeamPlay, AFriendJoinsGetsReadyAndLeaves) {
    friendJoins();
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("邀请已发送"));
    EXPECT_EQ(roster(), me() + ": 友");
    EXPECT_EQ(lastHeard(Messages::InvitedOperation)["ownerId"], me());
    // The friend's copy of the list counts both players, while the owner's roster above names just
    // the friend.
    EXPECT_EQ(lastHeard(Messages::InvitedOperation)["teamUsers"].size(), 2u);
    // Clears the ready marks on the player's side alone. The friend's UpdateTeamUserState then has
    // to bring the mark back.
    PD::clearTeamReadyState();
    EXPECT_EQ(roster(), me() + ": 友?");
    theirs(Messages::UpdateTeamUserState, Json::object());
    EXPECT_EQ(roster(), me() + ": 友");
    theirs(Messages::LeaveTeam, {{"accid", "friend"}});
    EXPECT_EQ(roster(), me() + ":");
    ours(Messages::LeaveTeam, {{"accid", me()}});
    EXPECT_EQ(roster(), "-");
    ours(Messages::LeaveTeam, {{"accid", me()}});  // its echo means nothing
    EXPECT_EQ(roster(), "-");
}

// The cross of the results leaves the team, the other way, which Esc takes, leads back to its room.
TEST_F(TeamPlay, AfterAMatchOneStaysTogetherOrNot) {
    // Two modes times two ways out make four rounds, each with a fresh team and its own results
    // panel. The room is the one that must open again when the player stays.
    for (const auto& [model, results, room] :
         {std::tuple{"rank", "FinishPanel", "GroupPanel"}, {"devour", "FinishPanel11", "DevourMatchingPanel"}}) {
        for (const bool stays : {true, false}) {
            SCOPED_TRACE(std::string(results) + (stays ? " stays" : " leaves"));
            ours(Messages::Invitation, {{"accid", "friend"}, {"gameModel", model}});
            theirs(Messages::InvitedOperation,
                   {{"isAgree", true}, {"teamId", lastHeard(Messages::BeInvitation)["teamId"]}, {"gameModel", model}});
            // Leaves the hall first, so that the room seen later was opened by the way back and
            // not left over from before.
            MainScene::gotoScene(MainScene::mini);
            const Json own{{"accid", me()}, {"length", 9}, {"weight", 9}};
            // The results panel takes its data as JSON text in the open command: matchList is a
            // list of teams, each a list of players, and here both levels hold just the player.
            const Json finish{{"matchList", Json::list({Json::list({own})})}, {"data", Json::list({own})}};
            EXPECT_EQ(play(std::string("open ") + results + " " + finish.dump()), "");
            playAll({"wait 1", "tap 667,30", "wait 1", "try tap 667,30", "wait 1"});
            // Checked before the choice is made: if the team were already gone here, the check
            // after the cross would prove nothing.
            EXPECT_TRUE(PD::teamInfo.isInTeam);
            stays ? playAll({"key back"}) : tap("btn_close");
            driver.wait(2);
            if (stays) playAll({(std::string("wait for ") + room).c_str()});
            EXPECT_EQ(PD::teamInfo.isInTeam, stays);
            // Brings every round to the same end, without a team. After the cross the player has
            // left already, and a second leaving changes nothing.
            ours(Messages::LeaveTeam, {{"accid", me()}, {"gameModel", model}});
        }
    }
}

// Only the captain has a button. When the captain leaves, it is the guest's.
TEST_F(TeamPlay, AGuestReadsForWhomToWait) {
    // Only the first element spells out its type. The braces after it are converted to that same
    // pair of strings.
    for (const auto& [model, screen] : {std::pair("rank", "GroupPanel/"), {"devour", "DevourMatchingPanel/"}}) {
        SCOPED_TRACE(model);
        // Puts the screen's name before the node's, so that a node of the same name on another
        // panel can't satisfy the check.
        auto shows = [&](const char* name) { return driver.shown(std::string(screen) + name); };
        theirs(Messages::Invitation, {{"accid", me()}, {"gameModel", model}});
        playAll({"wait for btn_accept", "wait 1", "tap btn_accept", "wait 2"});
        EXPECT_TRUE(shows("waits") && !shows("btn_start"));
        // The friend owns this team, so a search begun or cancelled over there has to show here:
        // the waiting text goes during the search and returns after it.
        theirs(Messages::Matching, {{"gameModel", model}});
        EXPECT_FALSE(shows("waits"));
        theirs(Messages::CancleMatching, {{"gameModel", model}});
        EXPECT_TRUE(shows("waits"));
        theirs(Messages::LeaveTeam, {{"accid", "friend"}, {"gameModel", model}});
        EXPECT_TRUE(!shows("waits") && shows("btn_start"));
        // Closing the room asks for confirmation, hence the second tap on btn_ok. Without it the
        // next mode would begin with this room still open.
        playAll({"wait 1", (std::string("tap ") + screen + "btn_close").c_str(), "wait 1", "tap btn_ok", "wait 2"});
    }
}

TEST_F(TeamPlay, AMatchWaitsForTheMatesAndForTheSeason) {
    playAll({"tap modeZd", "wait 2"});
    friendJoins();
    // The friend is last in the list, behind the player. The skin is changed in place, so the
    // event below is needed to have the room drawn again.
    PD::teamInfo.users.back().skinId = 16;  // each wears their own in the boat
    Events::dispatch(TM::UPDATE_TEAM_INFO);
    for (const char* seat : {"seat_1/head", "seat_2/head"})
        EXPECT_THAT(looks(driver.node(seat)), HasSubstr("avatar ")) << "without a face";
    // The player must sit in the first place with their own skin and the friend in the second with
    // 16, so that a room drawing everybody in the player's skin would fail.
    for (const auto& [place, skin] : {std::pair("crew_1", PD::user.skinID), {"crew_2", 16}}) {
        // The picture is the last child of the skin node, and its file name ends in the skin's
        // number, "_16.png" for the friend.
        const auto* face = dynamic_cast<Image*>(driver.node(std::string(place) + "/skin")->children().back().get());
        ASSERT_TRUE(face);
        EXPECT_THAT(face->picture(), testing::EndsWith("_" + std::to_string(skin) + ".png"));
    }
    playAll({"expect no seat_1/btn_kick", "wait for seat_2/btn_kick"});
    // The start of the text under which the house records a sent message: the channel, then the
    // message's number.
    const std::string matching = "game " + std::to_string(Messages::Matching);
    // First obstacle: a mate who isn't ready. The tap on start must bring the notice and send no
    // Matching at all.
    PD::clearTeamReadyState();
    playAll({"tap btn_start", "expect text GroupTipPanel 队友还在结算中*", "wait 1.5"});
    EXPECT_FALSE(house.takeSent(matching));
    theirs(Messages::UpdateTeamUserState, Json::object());
    // Second obstacle: everyone is ready again, but the scripted answer to match_get has its
    // switch off. Again nothing is sent, and this time the room closes as well.
    playAll({R"(reply match_get {"code":0,"data":{"switch":false}})", "tap btn_start", "wait 1"});
    EXPECT_FALSE(house.takeSent(matching));
    playAll({"expect text TipPanel 等待下赛季开启*", "expect no GroupPanel"});
}

TEST_F(TeamPlay, TheRulesAreTurnedPageByPage) {
    playAll({"open MatchRule {}", "wait 0.5"});
    // Each pair is a drag and the page it must end on, starting from page 1. A drag of -100 is too
    // short to turn from page 2, a further -400 on page 4 stays there, and so does a last 400 on
    // page 1.
    for (const auto& [by, page] :
         {std::pair(-400, 2), {-100, 2}, {-400, 3}, {-400, 4}, {-400, 4}, {400, 3}, {400, 2}, {400, 1}, {400, 1}}) {
        EXPECT_TRUE(driver.drag("pages", {double(by), 0}));
        driver.wait(0.3);
        // Looks at all four bars each time, since lighting the new one is not enough: the one
        // before must go dark.
        for (int each = 1; each <= 4; ++each)
            EXPECT_EQ(looks(driver.node("bar_" + std::to_string(each))).starts_with("group/rule/zise"), each == page)
                << by;
        // The page reached must rest exactly in the middle of the strip, not somewhere along the
        // drag.
        EXPECT_EQ(driver.node("page_" + std::to_string(page))->x(), driver.node("pages")->width() / 2);
    }
}

// Once, and its tap begins the search.
TEST_F(TeamPlay, WhoComesForTheFirstTimeIsShownWhereToBegin) {
    using State = PD::funcLockStateEnums;
    // The guide appears in the state FirstIn. DonotNotify sets that state without announcing the
    // change.
    PD::setFuncState(PD::funcEnums::GameTeam, State::FirstIn, {.notify = PD::funcLockNotifyEnums::DonotNotify});
    playAll({"open GroupPanel {}", "expect text FirstInGuidePanel 点这里，*开始第一场组队排位*", "wait 1",
             "tap FirstInGuidePanel/btn_start", "wait 1", "wait for GroupPanel/matching 1",
             "expect no FirstInGuidePanel"});
    // The tap on the guide ends that state, which is why the room opened a second time below shows
    // no guide.
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::GameTeam), State::End);
    playAll({"tap GroupPanel/btn_stop", "tap GroupPanel/btn_close", "open GroupPanel {}", "wait 1",
             "expect no FirstInGuidePanel"});
}

// Who can come stands first, and has a button; but nobody is asked aboard who is there.
TEST_F(TeamPlay, WhoIsIdleCanBeInvited) {
    friendJoins();
    // Set before the messages go out, because the invitation and the start of the search must both
    // carry these two numbers, in the order written in dress.
    PD::user.skinID = 7, PD::user.fightSkin = 2003;  // others see the player in these
    const std::string dress = R"("skinId":7,"killSkinId":2003,)";
    Json met = Json::list();
    // The statuses come in a different order from the expected rows 100, 1, 4, 3, 0, so a list
    // left unsorted would fail. Status 4 gets the friend's own id, as the one who is already in
    // the team.
    for (const int status : {0, 3, 1, 4, 100})
        met.push({{"accid", status == 4 ? "friend" : std::to_string(900 + status)},
                  {"nickname", "客" + std::to_string(status)},
                  {"danId", status == 3 ? 30107 : 30104},
                  {"figure_url", "{host}/avatar/3.png"},
                  {"evaluate_type", status == 1 ? 1 : 0},
                  {"onlineStatus", status}});
    house.script("recent_list", {.body = ok({{"list", met}})});
    // Everybody but the one with status 0 counts as online, which makes 4 of 5.
    playAll({"open GroupPanel {}", "wait 1", "tap tab_recent", "expect text online_count 4/5"});
    int row = 0;
    // The rows from top to bottom: status, tier and the pictures expected after the face. The tier
    // follows danId: 30107 shows as 黄金Ⅲ with dw_103, 30104 as 白银Ⅲ with dw_102.
    for (const auto& [status, tier, shown] : {std::tuple{100, "白银Ⅲ", "dw_102.png group/txt_manglu.png"},
                                              {1, "白银Ⅲ", "dw_102.png group/flag_dymvp.png group/txt_online.png"},
                                              {4, "白银Ⅲ", "dw_102.png group/txt_inroom.png"},
                                              {3, "黄金Ⅲ", "dw_103.png group/online_game.png"},
                                              {0, "白银Ⅲ", "dw_102.png group/txt_offline.png"}}) {
        const std::string cell = "list_recent/cell_" + std::to_string(row++);
        EXPECT_THAT(driver.text(cell), HasSubstr("客" + std::to_string(status)));
        EXPECT_THAT(driver.text(cell), HasSubstr(tier));
        expectSeen(cell, std::string("avatar 3 * ") + shown + " ", looks(driver.node(cell)));
        // Status 4 has a button too, although that player sits in this very team. The tap further
        // down shows what comes of it.
        EXPECT_EQ(driver.shown(cell + "/btn_invite"), status == 1 || status == 4) << status;
    }
    // Empties the record of sent messages, so that the checks below see just what the taps cause.
    house.sent();
    // Row 2 is status 4, the friend. The game answers with a tip by itself and sends no
    // invitation.
    playAll({"tap list_recent/cell_2/btn_invite", "expect text TipPanel 对方已经在队伍中了*"});
    EXPECT_FALSE(house.takeSent("game " + std::to_string(Messages::Invitation)));
    playAll({"wait 2", "tap list_recent/cell_1/btn_invite", "wait 0.2"});  // there is still room for others
    // Row 1 is the player with status 1, whose id was made as 900 + 1.
    EXPECT_TRUE(house.takeSent("game " + std::to_string(Messages::Invitation) + " {\"accid\":\"901\"*" + dress));
    playAll({"tap btn_start", "wait 0.5"});
    EXPECT_TRUE(house.takeSent("game " + std::to_string(Messages::Matching) + " {" + dress));
}

// The next one moves up into the seat.
TEST_F(TeamPlay, ADoubleTapOnTheCrossSendsOneAway) {
    // A second friend, so that somebody is left to move up when one is sent away. The two take
    // turns as other, because theirs() and lastHeard() work on that one.
    std::unique_ptr<Visitor> next;
    house.runOnServer([&](LocalServer& server) { next = std::make_unique<Visitor>(server, Channel::game); });
    next->logIn("third");
    tap("modeZd");
    driver.wait(1);
    friendJoins();
    // The number is the pause between the two taps. Whoever is invited in a round was sent away in
    // the one before: the friend goes first, then the third, so that the friend can come back, and
    // so on.
    for (const auto& [who, later] : {std::pair{"third", 0.3}, {"friend", 0.6}, {"third", 0.9}}) {
        std::swap(other, next);
        ours(Messages::Invitation, {{"accid", who}, {"gameModel", "rank"}});
        theirs(Messages::InvitedOperation,
               {{"isAgree", true}, {"teamId", lastHeard(Messages::BeInvitation)["teamId"]}, {"gameModel", "rank"}});
        driver.wait(1);
        // The room is open, so the player is in the list as well: three with both mates, two after
        // the kick.
        ASSERT_EQ(PD::teamInfo.users.size(), 3u);
        // Taken once, before the first tap. The second tap hits the same spot even if the next
        // mate has moved into that seat by then, and must not send that one away too.
        const Vec2 cross = Finder::middle(*driver.node("seat_2/btn_kick"));
        driver.tapAt(cross);
        driver.wait(later);
        driver.tapAt(cross);
        driver.wait(1);
        EXPECT_EQ(PD::teamInfo.users.size(), 2u) << later;
    }
}

TEST_F(TeamPlay, TheOwnerGoesOrSendsAway) {
    friendJoins();
    // The friend is a guest in this team, so the request must leave the roster as it was.
    theirs(Messages::Kickout, {{"accid", me()}});  // only the owner may
    EXPECT_EQ(roster(), me() + ": 友");
    ours(Messages::Kickout, {{"accid", "friend"}});
    EXPECT_EQ(roster(), me() + ":");
    EXPECT_EQ(lastHeard(Messages::Kickout)["success"], true);

    // Now the roles are turned round: the friend owns the team, and the player is the guest who
    // can be sent away.
    other->send(Messages::Invitation, {{"accid", me()}, {"gameModel", "devour"}});
    driver.wait(0.2);
    ASSERT_TRUE(driver.tap("btn_accept")) << driver.why();
    driver.wait(0.5);
    EXPECT_EQ(roster(), "friend: 友 小蛇0001");
    // Counts the events on the scene's root. One kick must be told once, since a second one could
    // bring a second notice.
    int out = 0;
    Events::listen(MainScene::root(), TM::UPDATE_TEAM_KICKOUT, [&](const Event&) { ++out; });
    theirs(Messages::Kickout, {{"accid", me()}});
    // The team is gone, but the player's own name is still in the list, because the room had put
    // it there.
    EXPECT_EQ(roster(), "- 小蛇0001");
    EXPECT_EQ(out, 1);
    EXPECT_FALSE(driver.shown("DevourMatchingPanel"));
    EXPECT_TRUE(driver.tap("Button_know")) << driver.why();
    driver.wait(0.2);
    EXPECT_FALSE(driver.shown("GroupTipPanel"));
}

TEST_F(TeamPlay, WhoWantsNoInvitationsGetsNone) {
    const Json invitation{{"accid", me()}};
    // The friend follows the player but isn't followed back. That is not enough to get past the
    // shield "no_friend".
    house.runOnServer([](LocalServer& server) { server.account("friend").set("follows", Json::list({me()})); });
    for (const char* shield : {"all", "no_friend"}) {
        change([&](Json& account) { account.set("shield", {{shield, 1}}); });
        // Both rounds expect the same code 31. Without clearing, the second could pass on the
        // answer to the first.
        other->heard.clear();
        theirs(Messages::Invitation, invitation);
        EXPECT_EQ(lastHeard(Messages::SYSTEM_ERROR)["code"], 31) << shield;
    }
    // The shield "no_friend" from the last round is still set. Now that each follows the other,
    // the invitation gets through in spite of it.
    change([](Json& account) { account.set("follows", Json::list({"friend"})); });
    theirs(Messages::Invitation, invitation);
    EXPECT_TRUE(driver.shown("GroupInvitePanel"));
}

// Entering the match scene must do two things: take the question off the screen and answer no, so
// that the friend isn't left waiting.
TEST_F(TeamPlay, AnInvitationIsRefusedByTheMatchThatBegins) {
    theirs(Messages::Invitation, {{"accid", me()}, {"invitationUser", {{"accid", "friend"}, {"nickname", "友"}}}});
    MainScene::gotoScene(MainScene::mini);
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("GroupInvitePanel"));
    EXPECT_EQ(lastHeard(Messages::InvitedOperation)["isAgree"], false);
}

TEST_F(TeamPlay, EachInvitationWaitsForItsOwnAnswer) {
    theirs(Messages::Invitation, {{"accid", me()}});
    // Sent to the player as though by the server, because there is no real third player here. It
    // comes second and lies on top of the friend's invitation.
    tell(Messages::BeInvitation, {{"teamId", "t2"}, {"invitationUser", {{"accid", "third"}, {"nickname", "三"}}}});
    Hall::openGroupPanel();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("GroupPanel"));
    EXPECT_THAT(driver.text("GroupInvitePanel"), HasSubstr("三"));
    house.sent();
    ASSERT_TRUE(driver.tap("GroupInvitePanel/btn_close")) << driver.why();
    // Closing the upper question sends no answer at that moment, neither for it nor for the one
    // below.
    EXPECT_FALSE(house.takeSent("\"isAgree\""));
    driver.wait(0.5);
    ASSERT_TRUE(driver.tap("GroupInvitePanel/btn_accept")) << driver.why();
    driver.wait(1);
    // The friend as owner proves that the accepting tap answered the older invitation with its own
    // team id, not with "t2".
    EXPECT_EQ(roster(), "friend: 友 小蛇0001");
}

TEST_F(TeamPlay, AnInvitationThatNobodyAnswersIsRefused) {
    // With the shield ticked, a tap on accept must not take the player into a team, so the
    // question is still there. The second tap unticks it, and after 15 more seconds the question
    // goes by itself.
    theirs(Messages::Invitation, {{"accid", me()}});
    // Who wants no more of them for a while doesn't accept this one.
    playAll({"wait for GroupInvitePanel", "wait 1", "tap btn_shield", "try tap btn_accept", "wait 1",
             "wait for GroupInvitePanel", "tap btn_shield", "wait 15", "expect no GroupInvitePanel"});
    // The answer sent on running out is a refusal, and with the shield unticked it carries 0
    // seconds.
    EXPECT_TRUE(house.takeSent("\"isAgree\":false*\"seconds\":0"));
}

// Two mates ask, and before them somebody else, who still waits for an answer.
TEST_F(TeamPlay, WhoIsAboardIsNotAskedAboardAgain) {
    for (const char* model : {"rank", "devour"}) {
        // Brings an invitation without a real sender. The team and the name vary while the
        // sender's id stays "third", so the panels can be told apart by the name alone.
        const auto ask = [&](const Json& team, const char* who) {
            tell(Messages::BeInvitation,
                 {{"teamId", team}, {"gameModel", model}, {"invitationUser", {{"accid", "third"}, {"nickname", who}}}});
        };
        // Three questions lie on each other: 三 from another team, then the friend's, then 四 for
        // the same team as the friend's. The friend's id is known from what the server sent back
        // for the invitation.
        ask("elsewhere", "三");
        theirs(Messages::Invitation, {{"accid", me()}, {"gameModel", model}});
        ask(lastHeard(Messages::Invitation)["teamId"], "四");
        driver.wait(1);
        house.sent();
        playAll({"tap GroupInvitePanel/btn_accept", "wait 1"});
        EXPECT_EQ(roster(), "friend: 友 小蛇0001");
        ask(PD::teamInfo.teamId, "五");  // too late
        // 五 asked for the team that the player is already in, so it isn't shown, and neither is
        // the friend's question any more. What remains is 三, whose team is another one.
        EXPECT_EQ(driver.text("GroupInvitePanel/txt_nickname"), "三");
        EXPECT_EQ(driver.text("GroupInvitePanel/txt_mode"),
                  *model == 'r' ? LG::GroupInvite::team : LG::GroupInvite::devour);
        // One answer for two questions from the same team. A refusal sent for the second would
        // contradict the yes.
        EXPECT_EQ(sent()["game " + std::to_string(Messages::InvitedOperation)], 1);
        playAll({"expect text seat_1 友 *", "expect text seat_2 小蛇0001 *", "expect no seat_1/btn_kick"});
        ours(Messages::LeaveTeam, {{"accid", me()}});
        playAll({"expect text seat_1 小蛇0001 *", "expect text seat_2 虚位以待"});
        // Leaving the team does not take the other team's question away. It still waits for an
        // answer.
        EXPECT_TRUE(driver.shown("GroupInvitePanel"));
        // Time for the question of 三 to run out, so that the next mode starts without one.
        driver.wait(20);
    }
}

TEST_F(TeamPlay, AnInvitationOutlivesALookAtTheHall) {
    theirs(Messages::Invitation, {{"accid", me()}});
    // A fresh look at the hall's data while the question is open. The question must survive it and
    // still be able to lead into the team.
    Machine::requestMsg("refresh_hall", {});
    driver.wait(0.5);
    ASSERT_TRUE(driver.tap("btn_accept")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(roster(), "friend: 友 小蛇0001");
}

TEST_F(TeamPlay, AnInvitationIsRefusedOnceAMatchBegins) {
    theirs(Messages::Invitation, {{"accid", me()}, {"invitationUser", {{"accid", "friend"}, {"nickname", "友"}}}});
    ASSERT_TRUE(driver.shown("GroupInvitePanel"));
    house.sent();
    // Here the match begins by way of the skip scene, and the refusal is looked for among the
    // messages that the player's game sends.
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::skip);
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("GroupInvitePanel"));
    EXPECT_TRUE(house.takeSent("\"isAgree\":false"));
}

// A mate who can't come into the room isn't awaited there, and who waits for the owner's start is told so.
TEST_F(TeamPlay, WhoAcceptsIsInTheRoomOrInNoTeam) {
    theirs(Messages::Invitation, {{"accid", me()}});
    // The accepting works but the room can't be opened, as its request fails. The player must then
    // leave the team again, and the friend must hear of it, or would wait for somebody who never
    // appears.
    playAll({"fail match_get", "tap btn_accept", "wait 1"});
    EXPECT_EQ(roster(), "-");
    EXPECT_EQ(lastHeard(Messages::LeaveTeam)["accid"], me());
    playAll({"clear", "wait 20"});
    theirs(Messages::Invitation, {{"accid", me()}});
    playAll({"tap btn_accept", "wait for GroupPanel"});
    EXPECT_EQ(roster(), "friend: 友 小蛇0001");
    // Sent by a guest, who may not begin the search. The answer is a tip to wait for the captain.
    ours(Messages::Matching, {{"gameModel", "rank"}});
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("等队长开始吧"));
}

// Both ask, and both say yes: that is one team, of whoever was answered first.
TEST_F(TeamPlay, InvitationsThatCrossMakeOneTeam) {
    // The friend's question stays open on the player's screen while the player's own invitation is
    // accepted. By the time of the tap on accept, the player already owns a team with the friend
    // in it.
    theirs(Messages::Invitation, {{"accid", me()}, {"gameModel", "rank"}});
    friendJoins();
    playAll({"wait 4", "tap btn_accept", "wait 0.5"});
    EXPECT_THAT(driver.text("TipPanel"), testing::Not(HasSubstr("对方正忙")));
    EXPECT_EQ(roster(), me() + ": 友");
    EXPECT_EQ(lastHeard(Messages::InvitedOperation)["teamUsers"].size(), 2u);
    // Only an owner can send somebody away, so this success shows that the server also takes the
    // player for the owner and not just the player's own screen.
    ours(Messages::Kickout, {{"accid", "friend"}});
    EXPECT_EQ(lastHeard(Messages::Kickout)["success"], true);
}

// Two mates ask the same friend, whose game answers the second question by itself once the first has led aboard.
TEST_F(TeamPlay, WhoCameAboardHasRefusedNobody) {
    friendJoins();
    std::unique_ptr<Visitor> third;
    house.runOnServer([&](LocalServer& server) { third = std::make_unique<Visitor>(server, Channel::game); });
    third->logIn("third");
    ours(Messages::Invitation, {{"accid", "third"}, {"gameModel", "rank"}});
    theirs(Messages::Invitation, {{"accid", "third"}, {"gameModel", "rank"}});
    // Both invitations are for one team, so the third can quote the id from the friend's for
    // either answer.
    const Json team = lastHeard(Messages::Invitation)["teamId"];
    // First yes, then no, for the same team. The no must neither take the third out again nor be
    // told to the mates as a refusal.
    for (const bool comes : {true, false})
        third->send(Messages::InvitedOperation, {{"isAgree", comes}, {"teamId", team}, {"gameModel", "rank"}});
    driver.wait(0.5);
    // The friend and the third. No room is open here, so the player isn't in this list.
    EXPECT_EQ(PD::teamInfo.users.size(), 2u);
    EXPECT_FALSE(driver.shown("GroupTipPanel"));
    EXPECT_EQ(lastHeard(Messages::InvitedOperation)["isAgree"], true);
}

TEST_F(TeamPlay, NobodyIsMatchedWhoHasLeft) {
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1"});
    // The search was begun by the player alone. A mate who comes aboard ends it, and it has to be
    // started again for the new team.
    friendJoins();  // the team has changed: its owner starts anew
    EXPECT_FALSE(driver.shown("GroupPanel/matching"));
    playAll({"wait 4", "tap GroupPanel/btn_start", "wait 1", "expect text GroupPanel/matching *00:01*"});
    // The opposite change: a mate who leaves in mid-search ends it too, and the tip names who it
    // was.
    theirs(Messages::LeaveTeam, {{"accid", "friend"}});
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("友 取消了匹配"));
    EXPECT_FALSE(driver.shown("GroupPanel/matching"));

    playAll({"tap GroupPanel/btn_start", "wait 1", "tap btn_stop", "expect text TipPanel 您取消了匹配"});
    playAll({"tap GroupPanel/btn_close", "wait 0.5", "tap GroupExitPanel/btn_close", "wait 1"});  // stays all the same
    // Leaving in mid-search has to cancel it. The 12 seconds are as long as another test here
    // allows for a match to be found, so one that was still being sought would show up.
    playAll({"tap GroupPanel/btn_start", "wait 1", "tap GroupPanel/btn_close", "wait 0.5", "tap GroupExitPanel/btn_ok",
             "wait 12"});
    EXPECT_EQ(house.state(), "hall");
    EXPECT_EQ(PD::user.matchstate, 1);
    // An empty Json means that no CreateRoom ever came.
    EXPECT_EQ(lastHeard(Messages::CreateRoom), Json());
}

TEST_F(TeamPlay, WhoIsInAMatchIsNotAskedAndLeavesItForATeam) {
    Rooms::ignoreAwaitedMatch();
    // From here the server counts the player as being in a match and answers invitations with code
    // 25.
    ours(Messages::JoInRoom, Json::object());
    const Json invitation{{"accid", me()}};
    theirs(Messages::Invitation, invitation);
    EXPECT_EQ(lastHeard(Messages::SYSTEM_ERROR)["code"], 25);
    EXPECT_FALSE(driver.shown("GroupInvitePanel"));
    other->heard.clear();
    // Takes the player out on the server's side, so that the next 25 can come only from the match
    // played alone.
    house.runOnServer([&](LocalServer& server) { Matches::of(server).leave(me()); });
    ours(Messages::BattleStartSingle, Json::object());
    theirs(Messages::Invitation, invitation);
    EXPECT_EQ(lastHeard(Messages::SYSTEM_ERROR)["code"], 25);
    ours(Messages::BattleSettleSingle, Json::object());
    other->heard.clear();
    theirs(Messages::Invitation, invitation);
    EXPECT_EQ(lastHeard(Messages::SYSTEM_ERROR)["code"], 25);  // at the results nobody would see it
    // The settled match still counts as one until the hall has been asked for again. After that,
    // invitations arrive.
    HallPanel::current()->refushHall();
    driver.wait(0.5);
    theirs(Messages::Invitation, invitation);
    // The player enters a match with the question still open. Accepting must take the player out
    // of that match, which the last line asks the server about.
    ours(Messages::JoInRoom, Json::object());
    playAll({"tap btn_accept", "wait 1"});
    house.runOnServer([&](LocalServer& server) { EXPECT_FALSE(isInMatch(server, me())); });
}

// Also for whose program ends in the match. The practice is the first match that one plays alone, and begins when asked for.
TEST_F(TeamPlay, WhoHasFriendsPlaysWithThemAndPractisesLater) {
    using Lock = PD::funcLockStateEnums;
    constexpr int kBlackHole = PD::funcEnums::DEVOUR;
    // The lock is kept twice, in the account on the server and in the running game, and both must
    // say that this is the first time.
    change([](Json& account) { account.ensure("locks").set("27", int(Lock::FirstIn)); });
    PD::setFuncState(kBlackHole, Lock::FirstIn, {.notify = PD::funcLockNotifyEnums::DonotNotify});
    const Json invitation{{"accid", me()}, {"gameModel", "devour"}};
    theirs(Messages::Invitation, invitation);
    playAll({"tap btn_accept", "wait for DevourMatchingPanel", "wait 1"});
    // The friend begins the match as owner. It has no btn_skip, which is the mark of the practice,
    // although the player has never played this mode.
    theirs(Messages::Matching, {{"gameModel", "devour"}});
    playAll({"wait for btn_leave 60", "expect no btn_skip"});
    const Json room = lastHeard(Messages::CreateRoom)["roomId"];
    // Going to the hall and connecting anew stands for a program that was ended and started again.
    // It must lead back into the same match, which the room's number proves.
    MainScene::gotoScene(MainScene::hall);
    SocketClient::disConnect();
    SocketClient::connect();
    playAll({"wait for btn_leave 60", "expect no btn_skip"});
    EXPECT_EQ(Json(PD::user.roomId), room);
    // The friend leaves while the match runs. It still has to count as one played together, which
    // the task in the account shows after the end.
    theirs(Messages::LeaveTeam, {{"accid", "friend"}});
    playAll({"wait 9", "native finish", "wait 4", "tap 667,30", "wait 2", "tap btn_back",
             "wait for DevourMatchingPanel", "wait 3", "expect state hall"});
    EXPECT_EQ(account().at("blackHole.tasks.together"), 1);

    // Now the player is alone, and the practice put off until now begins, with its btn_skip.
    playAll({"tap DevourMatchingPanel/btn_start", "wait for btn_skip", "expect state fight"});
    // The practice is played without the friend, so no snake may bear that name.
    for (const arena::Snake& snake : Stage::scene()->find<ArenaView>("ArenaView")->match().world().snakes())
        EXPECT_NE(snake.name, "友");
    theirs(Messages::Invitation, invitation);
    EXPECT_EQ(lastHeard(Messages::SYSTEM_ERROR)["code"], 25);
}

TEST_F(TeamPlay, NobodyComesAboardOnceTheMatchHasBegun) {
    theirs(Messages::Invitation, {{"accid", me()}});
    // The friend enters a match after asking. The question is still on the player's screen, but
    // accepting it leads neither into a team nor into a room.
    theirs(Messages::JoInRoom, Json::object());
    playAll({"tap btn_accept", "wait 1"});
    EXPECT_EQ(roster(), "-");
    EXPECT_THAT(driver.text("TipPanel"), HasSubstr("已经开局"));
    EXPECT_FALSE(driver.shown("GroupPanel"));
}

TEST_F(TeamPlay, TheBestOfAMatchStandOutAmongThoseWhomOneMet) {
    house.runOnServer([&](LocalServer& server) {
        Json battle = Json::list();
        for (const char* who : {me().c_str(), "100301", "100302", "100303", "100304"})
            battle.push({{"accid", who}, {"teamId", battle.size() < 3 ? 1 : 2}});
        server.account(me()).set("room", {{"id", 7}, {"model", "rank"}, {"battle", battle}});
        // Lets the server end the match with one of the best in each team: 100302 beside the
        // player, 100303 on the other side.
        server.schedule(me(), kMatchOver,
                        {{"roomId", 7}, {"status", "1"}, {"place", 1}, {"best", Json::list({"100302", "100303"})}});
    });
    driver.wait(0.5);
    std::string kinds;
    const Json mine = account();
    for (const Json& one : mine["met"]["rank"]) kinds += one["evaluate_type"].text();
    EXPECT_EQ(mine["mails"][0]["gold"], 700);
    // Five took part but there are four digits, because the player isn't among those met. The two
    // in the middle are the best and carry 1 and 2, the others 3 and 4.
    EXPECT_EQ(kinds, "3124");
}

TEST_F(TeamPlay, AFriendWhoseConnectionIsLostLeavesTheTeam) {
    friendJoins();
    // Ends the connection without a LeaveTeam, so the server has to notice the loss and tell the
    // owner itself.
    house.runOnServer([this](LocalServer&) { other.reset(); });
    driver.wait(0.2);
    EXPECT_EQ(roster(), me() + ":");
}

TEST_F(TeamPlay, ALostConnectionLeavesTheTeam) {
    friendJoins();
    // This time the player's own connection breaks. The game must connect again by itself, and the
    // team from before must not still be on its screen.
    drop(Channel::game);
    house.runOnServer([this](LocalServer& server) { other = std::make_unique<Visitor>(server, Channel::game); });
    other->logIn("friend");
    driver.wait(3);
    EXPECT_EQ(roster(), "-");
    EXPECT_TRUE(connected());
}

TEST_F(TeamPlay, WhoWaitsForARankedMatchGoesOnWaitingAfterALostConnection) {
    // The connection breaks during the search. The search must go on afterwards and still lead to
    // a match within the 12 seconds below.
    playAll({"open GroupPanel {}", "wait 1.5", "tap GroupPanel/btn_start", "wait 1", "drop game", "wait 2.5"});
    EXPECT_TRUE(driver.shown("GroupPanel/matching"));
    EXPECT_TRUE(driver.waitFor("SkipPanel_1", 12));
    EXPECT_EQ(PM.fightMode, fightMode_team);
    driver.wait(1.5);
    EXPECT_TRUE(driver.text("bg_2").starts_with(PD::user.nick));  // in the middle, and first of the own boat
    // The kind of row expected for each place in the three boats: the player first in the middle
    // one, four mates after, strangers in the others.
    for (const auto& [boat, rows] : {std::pair("bg_1", "other other other other other "),
                                     {"bg_2", "me mid mid mid mid "},
                                     {"bg_3", "other other other other other "}}) {
        std::istringstream pictures(looks(driver.node(boat)));
        std::string shown, picture;
        while (pictures >> picture) {
            EXPECT_NE(picture, "hall/head_yuan") << "somebody has no face";
            // The prefix is 13 characters long, so "skip1_cellbg_mid.png" gives "mid", the part
            // between the prefix and the dot.
            if (picture.starts_with("skip1_cellbg_")) shown += picture.substr(13, picture.find('.') - 13) + " ";
        }
        EXPECT_EQ(shown, rows) << boat;
    }
}

// Its room was closed by something else meanwhile.
TEST_F(TeamPlay, AMatchBeginsAlsoWithoutItsRoom) {
    for (const char* model : {"rank", "devour"}) {
        // The round before ended in the skip scene, so each one has to begin in the hall again.
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        // CreateRoom names no mode, so the fight mode checked below has to come from this message,
        // even with no room open.
        tell(Messages::Matching, {{"isMatching", true}, {"gameModel", model}});
        tell(Messages::CreateRoom, {{"roomId", 5}, {"fightroomip", "127.0.0.1"}, {"fightroomport", 7003}});
        driver.wait(0.2);
        EXPECT_EQ(house.state(), "skip");
        EXPECT_EQ(PM.fightMode, *model == 'r' ? fightMode_team : fightMode_devour);
    }
}

TEST_F(TeamPlay, InvitationsAreRefused) {
    const Json invitation{{"accid", me()}};
    // The refusal's length decides the code for the next invitation: 0 seconds gives 30, and 300
    // seconds gives 29.
    for (const auto& [seconds, code] : {std::pair{0, 30}, {300, 29}}) {
        theirs(Messages::Invitation, invitation);
        const Json team = lastHeard(Messages::Invitation)["teamId"];
        ours(Messages::InvitedOperation, {{"isAgree", false}, {"teamId", team}, {"seconds", seconds}});
        EXPECT_EQ(lastHeard(Messages::InvitedOperation)["teamUsers"][0]["nickname"], PD::user.nick);
        theirs(Messages::Invitation, invitation);
        EXPECT_EQ(lastHeard(Messages::SYSTEM_ERROR)["code"], code);
        // The first invitation of the next round has to get through, so the refusal of this one
        // needs time to lapse.
        driver.wait(17);
    }

    // A refusal from somebody without a name must still read as a sentence, with 对方 in the name's
    // place.
    for (const char* who : {"友", ""}) {
        tell(Messages::InvitedOperation, {{"isAgree", false}, {"teamUsers", Json::list({Json{{"nickname", who}}})}});
        EXPECT_THAT(driver.text("GroupTipPanel"), HasSubstr(std::string(*who ? who : "对方") + "婉拒了您的邀请"));
        driver.wait(5);
    }
}

TEST_F(TeamPlay, AnInvitationAsksOnlyInTheHallAndOnceTeamsAreOpen) {
    struct Case {
        int lock;
        MainScene::State state;
        bool asks;
    };
    using State = PD::funcLockStateEnums;
    // The order of the cases matters. The third must find no question on the screen, though the
    // second has left one there, so going to the fight has to remove it.
    for (Case c : {Case{State::Guide, MainScene::hall, false},
                   {State::FirstIn, MainScene::hall, true},
                   {State::End, MainScene::fight, false},
                   {State::End, MainScene::hall, true}}) {
        PD::setFuncState(PD::funcEnums::GameTeam, c.lock, {.notify = PD::funcLockNotifyEnums::DonotNotify});
        MainScene::gotoScene(c.state);
        tell(Messages::BeInvitation,
             {{"teamId", "t1"},
              {"invitationUser",
               {{"accid", "friend"}, {"headUrl", "{host}/avatar/3.png"}, {"extraInfo", "{\"picFrameId\":41007}"}}}});
        ASSERT_EQ(driver.shown("GroupInvitePanel"), c.asks);
        if (!c.asks) continue;
        const auto* frame = dynamic_cast<Skeleton*>(driver.node("GroupInvitePanel/head/touxiangkuang"));
        ASSERT_TRUE(frame);
        EXPECT_EQ(frame->currentClip(), "animation7");
        EXPECT_EQ(driver.text("GroupInvitePanel/txt_mode"), LG::GroupInvite::team);
        driver.wait(0.5);
        EXPECT_THAT(looks(driver.node("GroupInvitePanel/head")), HasSubstr("avatar "));
    }
}

// --- Chat

class Chat : public LoggedIn {
protected:
    Chat() { ChatHistory::chatContentData.clear(); }  // what others have said before

    using Group = ChatHistory::chatGroupType;
    // A fixed time for all messages, so that the gaps between them, which decide about the time
    // marks, are exact.
    static constexpr int64_t kNow = 1'766'400'000;

    // A name is made up only if none was given. An empty one counts as given, which lets a test
    // send a player without a name.
    static Json from(const std::string& accid, Json more = Json::object()) {
        more.set("accid", accid);
        if (!more.has("nickname")) more.set("nickname", "玩家" + accid);
        return more;
    }
    // Fills in an ordinary text message and lets more replace any part of it, such as the time or
    // the kind.
    void hear(const std::string& channel, const Json& sender, const std::vector<Json>& content, const Json& more = {}) {
        Json message{{"chatId", channel}, {"bizId", 1},         {"msgId", "1001"},
                     {"time", kNow},      {"sendUser", sender}, {"content", content}};
        for (const auto& [key, value] : more.members()) message.set(key, value);
        tellChat(Messages::GetChatMsg, message);
    }
    static ChatHistory::Conversation& kept(int channel, const std::string& id = ChatHistory::chatDefaultId) {
        return ChatHistory::chatContentData[{channel, id}];
    }
    // "text|mark|text": what a conversation holds.
    static std::string talk(int channel, const std::string& id = ChatHistory::chatDefaultId) {
        // Content, tip and title are joined because the kinds of entry keep their words in
        // different fields. A time entry becomes "mark", whatever time it holds.
        std::string all;
        for (const ChatEntry& one : kept(channel, id).entries) {
            if (!all.empty()) all += "|";
            all += one.msgType == ChatHistory::chatMsgType::Time ? "mark" : one.content + one.tip + one.title;
        }
        return all;
    }
};

TEST_F(Chat, ChannelsAreOrderedAsTheStoreWantsThem) {
    struct Case {
        const char* ids;
        std::vector<std::string> expected;
    };
    // The ids must end up with the family third and friends last. Four come the other way round,
    // so C and D change places. With three, C belongs to friends and the family gets its default.
    // What is absent is filled from the defaults, and asking twice gives the same.
    const Case cases[] = {{R"({"chatId":["A","B","C","D"]})", {"A", "B", "D", "C"}},
                          {R"({"chatId":["A","B","C"]})", {"A", "B", "family_0", "C"}},
                          {R"({"chatId":["A","B"]})", {"A", "B", "family_0", "friend_0"}},
                          {"{}", {"area_1", "server_1_1", "family_0", "friend_0"}},
                          {"{}", {"area_1", "server_1_1", "family_0", "friend_0"}}};
    for (const Case& c : cases) {
        house.sent();
        tellChat(Messages::LoginInChat, Json::parse(c.ids));
        EXPECT_EQ(ChatHistory::chatId, c.expected);
        // Message 3002 must go out for the first three channels. The fourth, for friends, is never
        // asked for.
        for (size_t i = 0; i < 4; ++i)
            EXPECT_EQ(house.takeSent("chat 3002 *\"" + c.expected[i] + "\""), i < 3) << c.ids << i;
    }
    // Somebody else joining a family is no reason to change the player's own channel.
    tellChat(Messages::JoinChatChannel, {{"chatId", "group_7"}, {"accid", "somebody"}});
    EXPECT_EQ(ChatHistory::chatId[2], "family_0");
    for (const char* family : {"group_7", "group_8"}) {  // what one family has said is not for the next
        tellChat(Messages::JoinChatChannel, {{"chatId", family}, {"accid", PD::user.accid}});
        EXPECT_EQ(ChatHistory::chatId[2], family);
        EXPECT_EQ(talk(Group::Family), "");
        // Leaves something said in this family, so that the next round can show that it is gone.
        hear(family, from("7"), {"家人们"});
    }
}

TEST_F(Chat, MessagesFindTheirConversation) {
    hear("area_1", from("7"), {"喇叭"});
    hear("server_1_1", from("7"), {"大家好"});
    // 299 seconds after the first message there is no mark yet. The next message comes 300 seconds
    // after this one and gets one. Its empty msgId is still read as text.
    hear("server_1_1", from("7"), {"还在吗"}, {{"time", kNow + 299}});
    hear("server_1_1", from("7"), {"再见"}, {{"time", kNow + 599}, {"msgId", ""}});
    hear("friend_0", from("7"), {"悄悄话"});
    // Said by the player, so it belongs to the conversation with the receiver, 8, and not to one
    // with the player.
    hear("friend_0", from(PD::user.accid), {"收到"}, {{"receiveUser", {{"accid", "8"}}}});
    hear("family_0", from("7", {{"groupRole", 2}}), {"家人们"});
    hear("elsewhere", from("7"), {"丢失"});
    EXPECT_EQ(talk(Group::Notice), "喇叭");
    EXPECT_EQ(talk(Group::Server), "大家好|还在吗|mark|再见");
    EXPECT_EQ(talk(Group::Private, "7"), "mark|悄悄话");
    EXPECT_EQ(talk(Group::Private, "8"), "mark|收到");
    EXPECT_EQ(kept(Group::Family).entries.at(0).pos, 2);
    // The three messages count as unread, the mark between them doesn't.
    EXPECT_EQ(kept(Group::Server).unread.count, 3);
    // Writing to 8 allows a chat with them but doesn't put them into the list. Only 7, who wrote
    // to the player, stands there.
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("7"));
    EXPECT_THAT(ChatHistory::canChat, ElementsAre("7", "8"));
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "玩家7");
}

TEST_F(Chat, RepeatedAndUnwantedMessagesAreDropped) {
    // With bizId 3 the same message is kept once, however often it comes. The ordinary bizId 1 and
    // the tips with 0 below are not compared with what is there.
    for (int i = 0; i < 2; ++i) hear("server_1_1", from("7"), {"历史"}, {{"bizId", 3}});
    EXPECT_EQ(talk(Group::Server), "历史");
    hear("server_1_1", from("7"), {"新的"});  // an ordinary one is kept, whatever it looks like
    for (int i = 0; i < 2; ++i)
        tellChat(Messages::GetChatMsg, {{"chatId", "server_1_1"}, {"bizId", 0}, {"bizMsg", "提示"}, {"time", kNow}});
    EXPECT_EQ(talk(Group::Server), "历史|新的|提示|提示");

    ChatHistory::addToBlackList("9");
    for (const char* channel : {"area_1", "friend_0", "family_0"}) hear(channel, from("9"), {"讨厌"});
    // Three were sent, to three channels, and one is kept. The private list stays empty, so the
    // unwanted sender doesn't get a conversation there.
    EXPECT_EQ(talk(Group::Notice) + talk(Group::Private, "9") + talk(Group::Family), "讨厌");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre());
}

TEST_F(Chat, EachKindOfMessageIsRead) {
    hear("server_1_1", from("7"), {"12"}, {{"msgId", "1003"}});
    hear("server_1_1", from("7"), {"13", "笑"}, {{"msgId", "1009"}});
    // This kind leaves no entry, which is why three are expected from four messages.
    hear("server_1_1", from("7"), {"图"}, {{"msgId", "1002"}});
    hear("server_1_1", from("7"), {"来吧", "加入我们", "{\"color\":3}", "55", "龙族"}, {{"msgId", "1010"}});
    const auto& entries = kept(Group::Server).entries;
    ASSERT_EQ(entries.size(), 3u);
    EXPECT_EQ(entries[0].animiId, 12);
    EXPECT_EQ(entries[1].animiId, 13);
    EXPECT_EQ(entries[1].content, "笑");
    EXPECT_EQ(entries[2].styles["color"].integer(), 3);
    EXPECT_EQ(entries[2].familyIdx + entries[2].familyName, "55龙族");

    std::string shown;
    Events::listen(MainScene::root(), TM::UPDATE_CHAT_INFO_SHOW,
                   [&](const Event& event) { shown = event.value.text(); });
    // This kind changes the sender's card and adds nothing to the talk. Its time must be later
    // than the earlier messages', since a card of the same age doesn't replace the one that is
    // there.
    hear("server_1_1", from("7", {{"nickname", "新名字"}}), {""}, {{"msgId", "1007"}, {"time", kNow + 1}});
    EXPECT_EQ(shown, "7");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "新名字");
    EXPECT_EQ(entries.size(), 3u);
}

TEST_F(Chat, ARedEnvelopeIsOneEntry) {
    // The words, the envelope's id, and the giver's card as JSON inside a string. The sender is
    // given without a name, so the name and level must come from that card.
    const std::vector<Json> content{"恭喜", "e1", R"({"nickname":"土豪","figure_url":"","dress_lv":"9"})"};
    hear("friend_0", from("7", {{"nickname", ""}}), content, {{"msgId", "1005"}});
    // The same id again, so the words of the first entry are replaced. Although it comes 900
    // seconds later there is no second mark, and a card that can't be read leaves the old one
    // alone.
    hear("friend_0", from("7", {{"nickname", ""}}), {"更新", "e1", "{"}, {{"msgId", "1005"}, {"time", kNow + 900}});
    EXPECT_EQ(talk(Group::Private, "7"), "mark|更新");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "土豪");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").dressLv, 9);
    EXPECT_EQ(sent()["link chat_rece"], 1);  // the server knows that it arrived

    // Envelopes that the server still lists as not received. Of the three, one comes from 5, who
    // is put on the black list below, and one has a broken card and so no sender. Only the one
    // from 6 is taken in.
    house.script("chat_package_list", {.body = Json::parse(R"({"code":0,"data":{"list":[
        {"bizId":1005,"content":["早","e2","{\"accid\":\"6\",\"nickname\":\"友\"}"]},
        {"bizId":1005,"content":["嘿","e4","{\"accid\":\"5\"}"]},{"bizId":1005,"content":["坏","e3","{"]}]}})")});
    ChatHistory::addToBlackList("5");
    ChatHistory::reqNeedCheckRedEnvelopeConfirmList();
    driver.wait(0.5);
    EXPECT_EQ(talk(Group::Private, "6"), "mark|早");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("6", "7"));
}

TEST_F(Chat, TheNewerCardOfAPlayerStays) {
    // The last argument goes into groupName, which carries the title and the level as JSON.
    auto card = [](int64_t time, const std::string& name, const std::string& extras = "") {
        return ChatPlayer(Json{{"accid", "7"}, {"nickname", name}, {"updateTime", time}, {"groupName", extras}});
    };
    ChatHistory::updateChatPlayerInfo(card(100, "a", R"({"chatTitleData":{"id":48003},"viptqLevel":4})"));
    // Equal times don't replace, only a later one does.
    ChatHistory::updateChatPlayerInfo(card(100, "b"));
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "a");
    ChatHistory::updateChatPlayerInfo(card(101, "c"));  // title and level are kept
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "c");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").viptqLevel, 4);
    // The flag forces a card in although its time is older. This time the extras are there but
    // empty, so the level falls to 0 instead of being kept.
    ChatHistory::updateChatPlayerInfo(card(5, "d", "{}"), true);
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "d");
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").viptqLevel, 0);
    // Even a forced and newer card is ignored when it has no name.
    ChatHistory::updateChatPlayerInfo(card(500, ""), true);
    EXPECT_EQ(ChatHistory::getPlayerInfo("7").nickname, "d");

    std::string accid;  // of a player whom the server knows, and asks only once about
    house.runOnServer([&](LocalServer& server) { accid = server.account("100777")["accid"].text(); });
    house.sent();  // the nameless card may have been asked about, too
    for (int i = 0; i < 2; ++i) hear("server_1_1", from(accid, {{"nickname", ""}}), {"嗨"});
    EXPECT_EQ(sent()["game " + std::to_string(Messages::RAW_BIZ_REQ)], 1);
    driver.wait(0.2);
    ASSERT_TRUE(ChatHistory::knowsPlayer(accid));
    EXPECT_FALSE(ChatHistory::getPlayerInfo(accid).nickname.empty());
}

// Who asks for the titles hears of them although the first requests fail, and not when another login has begun.
TEST_F(Chat, TheTitlesAreAskedForSomeTimes) {
    int loaded = 0;
    auto ask = [&](int failures) {
        // Refuses the given number of requests, after which the usual answer comes. Five refusals
        // still let the sixth request succeed, and six use up all the tries, so the callback isn't
        // called.
        house.script("chat_appellation_list", {.body = refused(500, "忙"), .times = failures});
        ChatHistory::reqChatAppellationList([&] { ++loaded; });
    };
    ask(5);
    driver.wait(2);
    EXPECT_EQ(loaded, 1);
    ask(6);
    driver.wait(2);
    EXPECT_EQ(loaded, 1);
    ask(1);
    // The login changes after the first request is out. Its failure must then lead to no further
    // one, hence the single request in the sum of 6 + 6 + 1.
    ++PD::loginNumber;
    driver.wait(2);
    EXPECT_EQ(loaded, 1);
    EXPECT_EQ(sent()["link chat_appellation_list"], 6 + 6 + 1);
}

// One without a picture can't be chosen; the chosen one goes with all that the player says.
TEST_F(Chat, ATitleIsPartOfTheOwnCard) {
    house.script(
        "chat_appellation_list",
        {.body = ok({{"list", Json::list({{{"id", 48001}, {"owned", 1}, {"inuse", 0}},
                                          {{"id", 48002}, {"owned", 1}, {"inuse", 1}, {"friendNickName", "小七"}},
                                          {{"id", 48999}, {"owned", 1}, {"inuse", 0}}})}})});
    ChatHistory::reqChatAppellationList();
    driver.wait(1);
    EXPECT_EQ(ChatHistory::chatTitleData.size(), 2u);
    EXPECT_EQ(ChatHistory::getPlayerInfo(PD::user.accid).chatTitleData.friendNickName, "小七");
    int told = 0;
    Events::listen(MainScene::root(), TM::UPDATE_CHAT_SEND_MSG, [&](const Event& event) {
        told += event.value["msgType"].integer() == ChatHistory::chatMsgType::UpdateUserInfo;
    });
    // 48999 has no picture and was left out of the list, so choosing it sends nothing. Only the
    // next choice is told to the others.
    ChatHistory::setChatTitleId(48999);
    ChatHistory::setChatTitleId(48001);
    EXPECT_EQ(told, 1);
    ChatHistory::sendData(Group::Server, ChatHistory::chatDefaultId,
                          {.msgType = ChatHistory::chatMsgType::Text, .content = "看"});
    EXPECT_TRUE(house.takeSent("chat 3003*48001*"));

    driver.wait(1);  // of two changes within a second the first stays
    // Now no title is in use, so the card has to fall back to the id of an empty title.
    house.script("chat_appellation_list", {.body = ok({{"list", Json::list({{{"id", 48001}, {"inuse", 0}}})}})});
    ChatHistory::reqChatAppellationList();  // its friend is one no more
    driver.wait(1);
    EXPECT_EQ(ChatHistory::getPlayerInfo(PD::user.accid).chatTitleData.id, ChatTitle().id);
}

// A stranger has a card at once, and the server is asked who it is, once.
TEST_F(Chat, AStrangerIsAskedAbout) {
    house.runOnServer([](LocalServer& server) { server.account("100778"); });
    house.sent();
    for (int i = 0; i < 2; ++i) EXPECT_FALSE(ChatHistory::getPlayerInfo("100778").nickname.empty());
    EXPECT_FALSE(ChatHistory::knowsPlayer("100778"));
    driver.wait(0.5);
    EXPECT_TRUE(ChatHistory::knowsPlayer("100778"));
    EXPECT_EQ(sent()["game " + std::to_string(Messages::RAW_BIZ_REQ)], 1);
}

TEST_F(Chat, FriendsWhoAreOnlineComeFirst) {
    int told = 0;
    for (const char* one : {"11", "12", "13"}) ChatHistory::updatePrivateChatList(one);
    Events::listen(MainScene::root(), TM::UPDATE_CHAT_PRIVATE_LIST,
                   [&](const Event& event) { told += event.value["skipPos"].flag(); });
    // 11 is online, 12 is not, and 13 isn't mentioned. The unmentioned one ends up between the
    // two.
    const Json states = Json::list({{{"accid", "11"}, {"online", "1"}}, {{"accid", "12"}, {"online", "0"}}});
    for (int i = 0; i < 2; ++i) tellChat(Messages::OnlineStatus, states);
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("11", "13", "12"));
    // The same states came twice. The second time the order doesn't change, so the list isn't
    // announced again.
    EXPECT_EQ(told, 1);
}

// --- What is kept

class ChatKept : public Chat {
protected:
    void say(const std::string& accid, const std::string& text, int64_t time, const Json& more = {}) {
        Json all{{"time", time}};
        for (const auto& [key, value] : more.members()) all.set(key, value);
        hear("friend_0", from(accid), {text}, all);
    }
    // The channels are set by hand, since no chat server answers this login, and messages find
    // their conversation by these ids.
    static void enter(const std::string& accid) {  // as a new login does
        PD::init();
        PD::setAccid(accid);
        PD::applyLogin(Json::object());
        ChatHistory::chatId = {"area_1", "server_1_1", "family_0", "friend_0"};
    }
    static std::string folder(const std::string& accid) { return Files::writablePath() + "chat/" + accid + "/"; }
    // Loads the last page from the disk before reading, so the result shows what was kept and not
    // what was still in memory.
    static std::string reopened(const std::string& partner) {
        ChatHistory::loadChatTargetBaseData(Group::Private, partner);
        return talk(Group::Private, partner);
    }
    // A copy taken at the start, because enter() changes the current account and the tests want to
    // come back to this one.
    const std::string me = PD::user.accid;
};

TEST_F(ChatKept, ConversationsAndListsBelongToTheirAccount) {
    say("7", "早", kNow);
    say("8", "好", kNow);
    // 300 seconds later, so a second mark must be kept too. As the latest to speak, 7 stands
    // before 8 in the list.
    say("7", "晚", kNow + 300);
    hear("server_1_1", from("7"), {"大家"});
    ChatHistory::addToBlackList("9");
    enter("another");
    EXPECT_EQ(reopened("7"), "");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre());
    EXPECT_FALSE(ChatHistory::checkIsInBlackList("9"));
    enter(me);
    EXPECT_EQ(reopened("7"), "mark|早|mark|晚");
    // Only private talk is read back. What was said on the server's channel is gone after a new
    // login.
    EXPECT_EQ(talk(Group::Server), "");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("7", "8"));
    EXPECT_TRUE(ChatHistory::checkIsInBlackList("9"));

    // Must remove the talk and the place in the list on the disk as well, which is why the account
    // is entered again before looking.
    ChatHistory::removeChatTarget(Group::Private, "7");
    enter(me);
    EXPECT_EQ(reopened("7") + reopened("8"), "mark|好");
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("8"));
    ChatHistory::removeChatTarget(Group::Private, "8");
    say("8", "又来了", kNow + 600);  // nothing of the old talk comes back with it
    enter(me);
    EXPECT_EQ(reopened("8"), "mark|又来了");
}

TEST_F(ChatKept, NoAccountIdLeadsOutOfItsFolder) {
    say("7", "早", kNow);
    // The id becomes the name of a folder. One such as "" or ".." would make the removal reach the
    // folders above, and with them the talk with 7, so these ids must neither be written nor
    // removed.
    for (const char* id : {"", "1", ".", "..", "../..", "a/b", "a\\b", "c:"}) {
        say(id, "坏", kNow);
        ChatHistory::removeChatTarget(Group::Private, id);
    }
    EXPECT_THAT(ChatHistory::privateChatList, ElementsAre("7"));
    EXPECT_THAT(Files::list(folder(me) + "4/"), ElementsAre("7/", "privateChatList.json"));
    EXPECT_TRUE(Files::isFile(folder(me) + "4/7/content_1.json"));
}

TEST_F(ChatKept, AnEnvelopeStaysTaken) {
    for (const char* id : {"e0", "e1"}) hear("friend_0", from("7"), {"恭喜", id, "{}"}, {{"msgId", "1005"}});
    // Marks just one of the two as taken, so that the loop below sees both states.
    ChatHistory::updateRedEnvelopeStateListToFile("e1", 1);
    enter(me);
    reopened("7");
    for (const ChatEntry& one : kept(Group::Private, "7").entries) EXPECT_EQ(one.over, one.redEnvelopeId == "e1");
    EXPECT_EQ(kept(Group::Private, "7").entries.back().redEnvelopeId, "e1");

    // The repeated envelope replaces the words of its entry in the file too, though nothing of
    // that conversation had been loaded again by the new login's screens.
    hear("friend_0", from("7"), {"发财", "e1", "{}"}, {{"msgId", "1005"}});  // told once more
    enter(me);
    EXPECT_EQ(reopened("7"), "mark|恭喜|发财");
}

TEST(ChatPages, GrowAndAreReadBackwards) {
    OwnFolder disk;
    const std::string folder = disk.path + "7/";
    // The numbers serve as time and as text. The signs before them would break a file that is
    // written without escaping.
    auto add = [&](ChatPages& pages, int from, int count) {
        for (int i = from; i < from + count; ++i)
            pages.add({{.msgType = ChatHistory::chatMsgType::Text,
                        .id = "7",
                        .time = i,
                        .content = "<&\"" + std::to_string(i)}});
    };
    {
        ChatPages pages(folder);
        EXPECT_TRUE(pages.empty());
        // A page holds 50 entries, so 103 make pages of 50, 50 and 3. The block ends here so that
        // the next object starts from the files alone.
        add(pages, 0, 103);
    }
    ChatPages again(folder);
    EXPECT_EQ(again.loadPrevious().size(), 3u);
    // Adding while reading backwards must not move the place reached: the next page still begins
    // with entry 50.
    add(again, 103, 1);  // the last page grows on
    EXPECT_EQ(again.loadPrevious().front().content, "<&\"50");
    EXPECT_EQ(again.loadPrevious().size(), 50u);
    EXPECT_TRUE(again.atTop());

    // Without its count, and with a last page that can't be read, nothing that is there is overwritten.
    Files::removeFile(folder + "base.json");
    Files::write(folder + "content_3.json", "[{\"id");
    // Without the stored count, the pages have to be found from the files themselves. The
    // unreadable third one comes back empty, and reading goes on to the second.
    ChatPages damaged(folder);
    EXPECT_TRUE(damaged.loadPrevious().empty());
    EXPECT_EQ(damaged.loadPrevious().size(), 50u);
    // The new entry must go into a fourth page, since writing to the third would destroy what is
    // left in it. The stored count is then right again with 4.
    add(damaged, 200, 1);
    EXPECT_EQ(Files::read(folder + "content_3.json"), "[{\"id");
    EXPECT_EQ(ChatPages(folder).loadPrevious().front().time, 200);
    EXPECT_EQ(Files::readJson(folder + "base.json")["fileCount"].integer(), 4);
}

// Who said what, and what became of an envelope.
TEST(ChatPages, EachKindComesBackAsItWas) {
    using Type = ChatHistory::chatMsgType;
    OwnFolder disk;
    const std::string folder = disk.path + "7/";
    // One entry of each kind, with just the fields that the kind uses. A field that the file
    // leaves out for its kind would come back empty and show up in the comparison.
    const std::vector<ChatEntry> said{
        {.msgType = Type::Time, .time = 1},
        {.msgType = Type::Text, .id = "7", .time = 2, .pos = 1, .content = "你好"},
        {.msgType = Type::SysTip, .id = "7", .time = 3, .content = "提示"},
        {.msgType = Type::Emogi, .id = "8", .time = 4, .pos = 2, .animiId = 5},
        {.msgType = Type::Emogi_Text, .id = "8", .time = 5, .pos = 2, .content = "哈", .animiId = 6},
        {.msgType = Type::Expression, .id = "8", .time = 6, .pos = 2, .animiId = 7},
        {.msgType = Type::Image, .id = "8", .time = 7, .pos = 1, .imagePath = "a.png"},
        {.msgType = Type::RedEnvelope,
         .id = "8",
         .time = 8,
         .pos = 1,
         .tip = "恭喜",
         .redEnvelopeId = "r1",
         .senderId = "9",
         .over = 1,
         .sendUser = {{"nickname", "阿呆"}}},
        {.msgType = Type::Family_Invite,
         .id = "8",
         .time = 9,
         .pos = 1,
         .content = "来吧",
         .title = "邀请",
         .familyIdx = "f1",
         .familyName = "小蛇家",
         .styles = Json::list({1, 2})}};
    ChatPages(folder).add(said);
    // Puts every field into one text, so that a single comparison covers them all and a failure
    // shows which one differs.
    auto told = [](const ChatEntry& one) {
        return Json::list({one.msgType, one.id, one.time, one.pos, one.content, one.animiId, one.tip, one.redEnvelopeId,
                           one.senderId, one.over, one.sendUser, one.imagePath, one.title, one.familyIdx,
                           one.familyName, one.styles})
            .dump();
    };
    const std::vector<ChatEntry> read = ChatPages(folder).loadPrevious();
    // Must stop the test if it fails, because the loop below uses the same index for both lists.
    ASSERT_EQ(read.size(), said.size());
    for (size_t i = 0; i < said.size(); ++i) EXPECT_EQ(told(read[i]), told(said[i]));
}
}  // namespace
