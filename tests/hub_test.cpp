// Tests how the game handles messages that can come at any time, whatever screen is open: errors, login replies,
// switches.

#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "src/base/hub/MainAssist.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/NextMatch.h"
#include "src/features/modes/Team.h"
#include "src/features/rewards/Award.h"
#include "src/features/start/Switches.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/MainAssistCountdowns.h"
#include "src/parts/requests/VipInfo.h"
#include "src/parts/windows/ModuleMgr.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/State.h"
#include "tests/logged_in.h"

using testing::HasSubstr;

namespace {
// Serves as the cmdIndex of each error sent here, so the tests can look the error up again with
// getRequestError() and answer the same number with a reply.
constexpr int kSomeMessage = 1234;

// Each test begins with a player who is logged in. It injects messages as if they came from the
// server, or dispatches them straight to the listeners, lets the clock run with driver.wait(), and
// then compares open panels, app.state() and the game's data in PD and PM.
class Hub : public LoggedIn {
protected:
    // cmdIndex ties the error to a request: MainAssist::getRequestError(kSomeMessage) later
    // returns the info given here.
    void sendError(int code, const std::string& info = "") {
        sendFromServer(Messages::SYSTEM_ERROR, {{"code", code}, {"info", info}, {"cmdIndex", kSomeMessage}});
    }
    // Gives the panel's name, a space and its text, so one pattern such as "TipPanel*正忙*" checks
    // both the kind of panel and the message. The order of the names matters: with a DialogPanel
    // and a TipPanel open, only the DialogPanel is reported. The result is empty only if none of
    // the three is shown.
    std::string shownDialog() {
        for (const char* panel : {"DialogPanel", "GroupTipPanel", "TipPanel"}) {
            if (driver.shown(panel)) return std::string(panel) + " " + driver.text(panel);
        }
        return "";
    }
    // All three conditions must hold at the same moment, within 20 seconds. The state alone isn't
    // enough, because it can still be "hall" while the connection is down and the game is about to
    // reconnect.
    bool isBackInHall() {
        return driver.waitUntil([&] { return app.state() == "hall" && isConnected() && !hasLoadingOverlay(); }, 20);
    }
};

// --- Errors

TEST_F(Hub, EveryErrorLeadsBackToTheHall) {
    // What follows the tap on the dialog's button: logsIn passes through the login state before
    // the hall, hall doesn't. With stays there is nothing to tap.
    enum After { stays, hall, logsIn };
    struct Case {
        int code;
        const char* shown;
        After after;
    };
    // Each pattern starts with the panel that must appear; an empty one demands that none does.
    // The generic codes lie around a limit: 399 shows nothing, while 400 and 5000 show the
    // server's own text in a tip. 1236 and 1249 are silent although they are above 400, and so are
    // 0 and the unknown -77.
    const Case cases[] = {{-4, "DialogPanel*登录信息有误*", logsIn},
                          {-2, "DialogPanel*其他设备*", logsIn},
                          {1, "DialogPanel*说明*", logsIn},
                          {4, "DialogPanel*房间*", hall},
                          {5, "DialogPanel*不在该房间*", hall},
                          {7, "DialogPanel*不存在*", hall},
                          {8, "TipPanel*重新连接*", stays},
                          {12, "DialogPanel*重新登录*", logsIn},
                          {19, "DialogPanel*复活次数*", logsIn},
                          {20, "TipPanel*账号信息为空*", stays},
                          {21, "TipPanel*该玩家不存在*", stays},
                          {22, "TipPanel*正忙*", stays},
                          {25, "TipPanel*对方正忙*", stays},
                          {28, "TipPanel*队伍已满*", stays},
                          {29, "TipPanel*拒绝了你的邀请*", stays},
                          {30, "TipPanel*太频繁*", stays},
                          {31, "GroupTipPanel*暂不接受邀请*", stays},
                          {0, "", stays},
                          {399, "", stays},
                          {400, "TipPanel*说明*", stays},
                          {1236, "", stays},
                          {1249, "", stays},
                          {5000, "TipPanel*说明*", stays},
                          {-77, "", stays}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.code);
        // The cases share one player, so a room left over from one of them mustn't influence the
        // next.
        PD::user.roomId = 0;
        sendError(c.code, "说明");
        EXPECT_TRUE(App::matchesPattern(c.shown, shownDialog())) << shownDialog();
        // The text is kept for silent codes as well, so a caller can still ask why its request
        // failed.
        EXPECT_EQ(MainAssist::getRequestError(kSomeMessage), "说明");
        if (c.after != stays) driver.tap("btn_qd");
        // Checks both directions: the login state must appear within a second for logsIn, and must
        // not appear in that second for the other cases.
        EXPECT_EQ(driver.waitUntil([&] { return app.state() == "login"; }, 1), c.after == logsIn);
        EXPECT_TRUE(isBackInHall());
        // Gives tips the time to vanish. Otherwise the next case could find the panel of this one.
        driver.wait(5);
        EXPECT_EQ(shownDialog(), "");
    }
}

TEST_F(Hub, ErrorsInAMatchOrDuringTheLoginLeadToTheHall) {
    // In the hall, code 12 opens a dialog. During a fight the same code must not cover the match
    // with one.
    MainScene::gotoScene(MainScene::fight);
    sendError(12);
    EXPECT_EQ(shownDialog(), "");
    // Error 7 must reset the room from 9 to 0 as soon as it arrives, before the player confirms
    // the dialog.
    PD::setRoomID(9);
    sendError(7);
    EXPECT_EQ(PD::user.roomId, 0);
    EXPECT_TRUE(driver.tap("btn_qd"));
    EXPECT_TRUE(isBackInHall());

    for (int code : {-2, 1, 19}) {
        SCOPED_TRACE(code);
        MainScene::gotoScene(MainScene::login);
        // The connection must exist before the error is sent, since the error has to reach the
        // game while it is still logging in.
        EXPECT_TRUE(driver.waitUntil([&] { return SocketClient::checkSocket(); }));
        sendError(code);
        driver.wait(1);
        EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
        EXPECT_TRUE(isBackInHall());
    }
}

TEST_F(Hub, FailedLogoutStillLeadsToTheLogin) {
    // The order matters: the first pass uses the hall in which the fixture starts. The second
    // finds the game in the hall again and has to move it to the login first.
    for (const char* state : {"hall", "login"}) {
        SCOPED_TRACE(state);
        if (state != app.state()) MainScene::gotoScene(MainScene::login);
        EXPECT_TRUE(driver.waitUntil([&] { return SocketClient::checkSocket(); }));
        // Has to be set before the error, so that a logout request caused by the dialog meets a
        // server that lets it fail.
        app.script("logout", {.action = ServerScript::Action::fail});
        sendError(-2);
        driver.wait(1);
        EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
        // Leaves time for the failed logout. With the wait in isBackInHall(), the game has about
        // 40 seconds to get through the login.
        driver.wait(20);
        EXPECT_TRUE(isBackInHall());
    }
}

// Two equal errors may open one dialog only, so a second panel, which the driver would find as
// "DialogPanel#2", must not exist. DialogMg::isDialog tells whether that dialog is open.
TEST_F(Hub, ShowsAnExpiredLoginOnce) {
    sendError(1, "过期");
    sendError(1, "过期");
    EXPECT_TRUE(DialogMg::isDialog);
    EXPECT_FALSE(driver.shown("DialogPanel#2"));
    MainScene::gotoScene(MainScene::skip);  // the dialog works in this state, too
    EXPECT_TRUE(driver.tap("btn_qd"));
    EXPECT_FALSE(DialogMg::isDialog);
    EXPECT_TRUE(isBackInHall());
    // Once the dialog has been confirmed, the same error must open a new one. If isDialog stayed
    // set, the player would never hear of a later expiry.
    sendError(1, "过期");
    EXPECT_TRUE(driver.shown("DialogPanel"));
}

// Opens one window of many kinds and then changes the state once. Only the dialog with anyState
// and the tip may survive. The numbers after # count the dialogs in the order in which they are
// opened here: #2 is "stays", #3 is the network dialog.
TEST_F(Hub, ChangeOfStateClosesWindows) {
    std::string calls;
    Ref<BaseGame> question = make<BaseGame>();
    // A window closed by the change of state must still report to its caller, with a value that
    // doesn't exist, so that nobody waits for a decision forever. The func of the dialog "gone"
    // must not run, as closing isn't confirming; it would add "func" to calls.
    question->whenDecided([&](const Json& decision) { calls += decision.exists() ? "yes" : "nothing"; });
    MainScene::root()->addChild(question);
    DialogMg::showDialog("gone", {.func = [&] { calls += "func"; }});
    DialogMg::showDialog("stays", {.showType = DialogMg::okOnly, .anyState = true});
    DialogMg::showDialog("", {.showType = DialogMg::network});
    AM::openUserInfoPanel("friend");
    AM::showCommonAward({{"gold", 5}});
    TipMg::showTip("line");
    // The windows have to be open before the state changes, or the test would show nothing about
    // closing them.
    driver.wait(0.5);
    MainScene::gotoScene(MainScene::mini);
    EXPECT_EQ(calls, "nothing");
    EXPECT_FALSE(driver.shown("UserInfoPanel") || driver.shown("rewardPanel3") || driver.shown("DialogPanel#3"));
    EXPECT_TRUE(driver.shown("DialogPanel#2") && driver.shown("TipPanel"));
}

TEST_F(Hub, KeepsAnErrorUntilTheNextReply) {
    std::string errorDuringReply;
    // Reads the error from inside the reply's own listener. It must still be there at this point
    // and be gone after the dispatch, so the game may clear it only when the listeners have run.
    Events::listen(MainScene::root(), TM::getID(kSomeMessage),
                   [&](const Event&) { errorDuringReply = MainAssist::getRequestError(kSomeMessage); });
    sendError(400, "first");
    // Replaces "first", though code 1236 shows no panel: the newest error counts, not the newest
    // visible one.
    sendError(1236, "second");
    sendFromServer(kSomeMessage, Json::object());
    EXPECT_EQ(errorDuringReply, "second");
    EXPECT_EQ(MainAssist::getRequestError(kSomeMessage), "");
}

TEST_F(Hub, SyncsFramesAfterAnAdInAMatch) {
    // countSent() uses the channel and the command as its key, for example "native 5", "game 12"
    // or "link cloudControlSwitch".
    const std::string syncFrames = "native " + std::to_string(NativeCommand::syncFrameIndex);
    constexpr const char *kAdWatched = "1301", *kRevived = "1113";
    Json adEvent;
    Events::listen(MainScene::root(), TM::UPDATE_FHADV, [&](const Event& event) { adEvent = event.value; });
    // Code 0 isn't a failure here; the info carries a signal. A revival without an ad before it
    // must not sync the frames. After kAdWatched has set PM.inAdState, the same signal clears the
    // flag and sends exactly one sync.
    sendError(0, kRevived);
    EXPECT_EQ(countSent()[syncFrames], 0);
    sendError(0, kAdWatched);
    EXPECT_TRUE(PM.inAdState);
    EXPECT_EQ(adEvent["info"].text(), kAdWatched);
    sendError(0, kRevived);
    EXPECT_FALSE(PM.inAdState);
    EXPECT_EQ(countSent()[syncFrames], 1);
}

// --- The login reply

TEST_F(Hub, LoginOpensTheHallOrTheFirstMatch) {
    struct Case {
        const char* description;
        const char* user;
        const char* switches;
        const char* state;
    };
    // A new player goes to the first match, state "skip", unless the switches say "0" for
    // popup_type. If the switches can't be loaded, the new player gets the match as well. A known
    // player lands in the hall even with popup_type 1.
    const Case cases[] = {
        {"a known player", R"({"is_new":false})", R"({"real_name_popup":{"popup_type":1}})", "hall"},
        {"a new one", R"({"is_new":true})", R"({"real_name_popup":{"popup_type":1}})", "skip"},
        {"a new one who needs no identity", R"({"is_new":true})", R"({"real_name_popup":{"popup_type":"0"}})", "hall"},
        {"a new one without switches", R"({"is_new":true})", R"({"code":-1,"message":"没有网络"})", "skip"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.description);
        change([&](Json& account) {
            const Json user = Json::parse(c.user);
            // Overwrites only the keys named in the case, so the rest of the account stays usable
            // for the login.
            for (const auto& [key, value] : user.members()) account.ensure("user").set(key, value);
        });
        // The reply must be in place before the login starts, because the choice between hall and
        // match depends on it.
        app.script("cloudControlSwitch", {.body = Json::parse(c.switches)});
        MainScene::gotoScene(MainScene::login);
        EXPECT_TRUE(driver.waitUntil([&] { return app.state() != "login"; }, 20));
        EXPECT_EQ(app.state(), c.state);
        // The mode has to agree with the state in both directions: fightMode_dj in "skip", and any
        // other mode in the hall.
        EXPECT_EQ(PM.fightMode == fightMode_dj, app.state() == "skip");
        app.clearScripts();
    }
}

TEST_F(Hub, ReconnectsAfterAMalformedLoginReply) {
    // Sends raw bytes because sendFromServer() takes a Json value and so couldn't produce a body
    // that breaks off in the middle.
    app.runOnServer([](LocalServer& server) {
        server.pushBytes(Channel::game, Messages::LoginIn, int(Messages::BodyKind::json), "{\"roomId\":");
    });
    driver.wait(0.5);
    // The game must drop the connection on its own and then recover without any tap by the player.
    EXPECT_FALSE(SocketClient::checkSocket());
    EXPECT_TRUE(isBackInHall());
}

TEST_F(Hub, ReconnectResumesAMatch) {
    struct Case {
        const char* reply;
        const char* state;
        FightMode mode;
    };
    // A match is resumed only with a room and state 3: mode 1 gives the team match, mode 5 the
    // devour one. Room 7 with state 2 leads to the hall, and so does room 0. The last case carries
    // JSON inside a string, with the count as the text "12".
    for (Case c : {Case{R"({"roomId":7,"mode":1,"state":3})", "skip", fightMode_team},
                   {R"({"roomId":7,"mode":2,"state":2})", "hall", fightMode_no},
                   {R"({"roomId":7,"mode":5,"state":3})", "skip", fightMode_devour},
                   {R"({"roomId":0,"state":1,"jsonStr":"{\"data\":{\"extraInfo\":{\"totalMatchTimes\":\"12\"}}}"})",
                    "hall", fightMode_no}}) {
        SCOPED_TRACE(c.reply);
        MainScene::gotoScene(MainScene::hall);
        // Leaves traces of an earlier team and no mode, so that the expectations below can only be
        // met if the login reply itself clears the team and sets the mode.
        PM.fightMode = fightMode_no;
        PM.intoGroup = true;
        PD::setTeamInfo("somebody");
        sendFromServer(Messages::LoginIn, Json::parse(c.reply));
        driver.wait(0.2);  // the black-hole lobby opens the match
        EXPECT_EQ(app.state(), c.state);
        EXPECT_EQ(PM.fightMode, c.mode);
        EXPECT_FALSE(PM.intoGroup || PD::teamInfo.isInTeam);
    }
    // Only the last case has a totalMatchTimes. The text "12" must have become a number.
    EXPECT_EQ(PD::user.teamTotalMatchTimes, 12);
}

TEST_F(Hub, GongAnnouncesItsOwnerAtLogin) {
    struct Case {
        User::Gong gong;
        int times;
    };
    const std::string notice = "game " + std::to_string(Messages::SendSysMsg);
    // The notice goes out once if the gong has an id other than 0 and is set to show; if either is
    // missing, it isn't sent.
    for (const Case& c :
         {Case{{.id = 3, .show = true}, 1}, {{.id = 3, .show = false}, 0}, {{.id = 0, .show = true}, 0}}) {
        MainScene::status = MainScene::login;  // as if the login had just ended
        PD::user.gongData = c.gong;
        // Called for its side effect: it starts a new count, so messages sent earlier don't
        // disturb the exact number expected below.
        countSent();
        app.runOnServer([](LocalServer& server) { server.pushToAll(Messages::LoginIn, {{"roomId", 0}}); });
        driver.wait(0.5);
        EXPECT_EQ(countSent()[notice], c.times) << c.gong.id;
        EXPECT_EQ(app.state(), "hall");
    }
}

// --- Time

TEST_F(Hub, VipAndGiftsExpireInTheBackground) {
    PD::bagGiftData.clear();
    // About 31 seconds later, the gift with 20 seconds has run out and the one with 100 hasn't.
    // Two gifts must be left, so the deadline made from -1 doesn't count as expired.
    for (int left : {100, 20, -1}) PD::bagGiftData.push_back({{"endTime", PD::deadlineIn(left)}});
    MainAssist::checkBagGiftLeftTime();
    PD::setVipTime(50);
    // Time spent in the background counts: 50 - 30 leaves 20 seconds.
    driver.background(30);
    EXPECT_EQ(PD::secondsUntil(PD::user.vipEndTime), 20);
    driver.wait(1.1);
    EXPECT_EQ(PD::bagGiftData.size(), 2u);
    driver.background(30);
    // More than the remaining time has passed, yet the result stops at 0 instead of turning
    // negative.
    EXPECT_EQ(PD::secondsUntil(PD::user.vipEndTime), 0);
    // The flag is still set directly after the return. The countdown clears it with its next step,
    // which the wait of 1.1 seconds includes.
    EXPECT_TRUE(PD::user.isVip);
    driver.wait(1.1);
    EXPECT_FALSE(PD::user.isVip);
}

// --- Switches

TEST_F(Hub, AppliesSwitches) {
    struct Case {
        const char* reply;
        std::function<Json()> value;
        Json expected;
    };
    // The cases store functions rather than values, because each setting has to be read after its
    // reply was applied.
    const auto share = [] { return Json(PD::shareOpen); };
    const auto newcomerPacks = [] { return Json(PD::newUserBagOpen); };
    const auto invite = [] { return Json(PM.inviteShowYunkong); };
    // -9 stands for a missing value and keeps it apart from 0, which is a valid result.
    const auto popup = [] { return Json(PD::user.realName_popup.value_or(-9)); };
    const auto ai = [] { return Json::list({PM.new_AI, PM.divide_ratio}); };
    const auto games = [] { return Json(PD::moreGameData.exists()); };
    const auto track = [] { return Json(PM.tracking.trackingAuthorizedStatus); };
    // The order of the cases is part of the test, because each starts with what the previous ones
    // left. An empty reply keeps some settings, such as shareOpen and the tracking status, but
    // resets others, such as the invitation, the popup and the other games. For new_AI it does
    // both: the version returns to "0" while the ratio stays 70; only a new_AI object without a
    // ratio gives 50.
    const Case cases[] = {
        {R"({"share_info":{"close_status":1}})", share, false},
        {R"({"share_info":{}})", share, false},  // no value: stays as it was
        {R"({})", share, false},
        {R"({"share_info":{"close_status":0}})", share, true},
        {R"({"share_info":{"close_status":"0"}})", share, false},  // only the number counts, not the text
        {R"({"new_user_bag_switch":{"button_show":"1"}})", newcomerPacks, true},
        {R"({"new_user_bag_switch":null})", newcomerPacks, true},
        {R"({"new_user_bag_switch":{"button_show":true}})", newcomerPacks, false},
        {R"({"invite_activity":{"show":"1"}})", invite, true},
        {R"({"invite_activity":{"show":1}})", invite, false},
        {R"({"invite_activity":{"show":"1"}})", invite, true},
        {R"({})", invite, false},
        {R"({"real_name_popup":{"popup_type":"2"}})", popup, 2},
        {R"({"real_name_popup":{"popup_type":"x"}})", popup, 0},
        {R"({"real_name_popup":{"popup_type":2}})", popup, 2},
        {R"({})", popup, 0},
        {R"({"new_AI":{"new_AI":"1","divide_ratio":"70"}})", ai, Json::list({"1", 70})},
        {R"({})", ai, Json::list({"0", 70})},
        {R"({"new_AI":{"new_AI":2}})", ai, Json::list({2, 50})},
        {R"({"more_games":{"show_status":"1","games":[{"icon":""}]}})", games, true},
        {R"({})", games, false},
        {R"({"auth_tracker_activity":"1"})", track, true},
        {R"({})", track, true},
        {R"({"auth_tracker_activity":3})", track, false},
    };
    for (const Case& c : cases) {
        Events::dispatch(TM::UPDATE_CLOUD, c.reply);
        // Comparing the dumps keeps types apart: the text "1" and the number 1 would differ here.
        EXPECT_EQ(c.value().dump(), c.expected.dump()) << c.reply;
    }
    // Must be true at the end, although the last case has switched trackingAuthorizedStatus off.
    EXPECT_TRUE(PM.tracking.audit_trackingAuthorizedStatus);
}

TEST_F(Hub, RequestsSwitchesUntilTheyCome) {
    // An empty reply, one that breaks off and an error reply all count as no switches and must
    // lead to a new request.
    for (const char* nothing : {"", "{\"share", R"({"code":-1,"message":"没有网络"})"}) {
        countSent();
        Events::dispatch(TM::UPDATE_CLOUD, nothing);
        Events::dispatch(TM::UPDATE_CLOUD, nothing);  // as after a second attempt to log in
        Events::dispatch(TM::UPDATE_BIGFIGHTBASICCONF, nothing);
        driver.wait(2.9);
        // The next request is due about 3 seconds after the failure: none after 2.9 seconds, one
        // after 3.2. Two failed replies for the switches must not start two timers, hence exactly
        // 1 below.
        EXPECT_EQ(countSent()["link cloudControlSwitch"], 0) << nothing;
        driver.wait(0.3);
        auto requests = countSent();
        EXPECT_EQ(requests["link cloudControlSwitch"], 1);
        EXPECT_EQ(requests["link big_fight_basicConf"], 1);
    }
    // Removes older rules, so that the target 73 for gear 2 can only come from the reply below.
    PD::big_fight.clear();
    playAll({"open ScuffleDifficultyPanel", "wait 1"});  // the melee's rules come while its screen is open
    Events::dispatch(TM::UPDATE_BIGFIGHTBASICCONF, R"({"code":0,"data":[{"gear":2,"target":73}]})");
    EXPECT_EQ(PD::big_fight.at(2).target, 73);
    // play() returns an empty string on success. The open screen must show the new target without
    // being opened again.
    EXPECT_EQ(play("expect text ScuffleDifficultyPanel *73*"), "");
}

TEST_F(Hub, SplitsAccountsBetweenOldAndNewComputerPlayers) {
    struct Case {
        Json version;
        double ratio;
        const char* accid;
        bool isNew;
    };
    // Version "0" never selects the new computer players, even with a ratio of 100, and "2" does
    // so even with 0. With "1", account and ratio decide together: at 50, account 106 gets the new
    // ones and 107 doesn't; at 55, 107 gets them, too. Negative and zero ratios are covered
    // because they give different results for account 102.
    for (const Case& c : {Case{"0", 100, "2", false},
                          {"2", 0, "2", true},
                          {0, 100, "2", true},  // the number isn't the text "0"
                          {"1", 50, "106", true},
                          {"1", 50, "107", false},
                          {"1", 55, "107", true},
                          {"1", -50, "102", true},
                          {"1", 0, "102", false}}) {
        PM.new_AI = c.version;
        PM.divide_ratio = c.ratio;
        // Comes before the dispatch, since PM.newAI is checked right after it and depends on the
        // account.
        PD::setAccid(c.accid);
        Events::dispatch(TM::UPDATE_CLOUD,
                         Json{{"new_AI", Json{{"new_AI", c.version}, {"divide_ratio", c.ratio}}}}.dump());
        EXPECT_EQ(PM.newAI, c.isNew) << c.version.dump() << " " << c.ratio << " " << c.accid;
    }
}

// --- Modules and services

TEST_F(Hub, StartsTheOtherServicesIfOneFails) {
    // Static, so that the lambdas can use them without a capture.
    static int attempts = 0, starts = 0;
    MainAssist::Service broken("0", [] {
        // Constructing a Service is enough to have listenMsg() run it. The exception must end
        // inside listenMsg(): if it got out, the test would fail.
        if (++attempts == 1) throw std::runtime_error("not today");
    });
    MainAssist::Service working("1", [] { ++starts; });
    MainAssist::listenMsg();
    EXPECT_EQ(attempts, 1);
    EXPECT_EQ(starts, 1);
}

// Has no content, as the test only needs a window that can be created and found by name.
class TestWindow : public BaseGame {};

// A number opens something only if it was registered, and registering takes two steps: the Entry
// makes the window known by name, registModule() links 77 to that name. Before the second step,
// tryOpenModule() does nothing.
TEST_F(Hub, OpensPanelsByTheirModuleNumber) {
    Panels::Entry entry("HubTestWindow", [](const Json&) { return make<TestWindow>(); });
    EXPECT_TRUE(ModuleMgr::isAddPanelModule(ModuleId::MainHall).open);
    EXPECT_FALSE(ModuleMgr::isAddPanelModule(77).open);
    ModuleMgr::tryOpenModule(77, "a");
    EXPECT_FALSE(driver.shown("HubTestWindow"));
    ModuleMgr::registModule(77, "HubTestWindow");
    ModuleMgr::tryOpenModule(77, "a");
    ModuleMgr::tryOpenModule(77, "b");
    EXPECT_TRUE(ModuleMgr::isAddPanelModule(77).open);
    // After two openings, the id of the first one is reported.
    EXPECT_EQ(ModuleMgr::isAddPanelModule(77).popupUniqId.text(), "a");
    // Forgets the registration of 77. Two windows were opened before, so a third would be found as
    // #3.
    ModuleMgr::init();
    ModuleMgr::tryOpenModule(77, "c");
    EXPECT_FALSE(driver.shown("HubTestWindow#3"));
}

// --- Malformed messages

TEST_F(Hub, IgnoresMalformedMessages) {
    const std::vector<int> messages{Messages::HeartBeat,
                                    Messages::SYSTEM_ERROR,
                                    Messages::JoinTeam,
                                    Messages::LeaveTeam,
                                    Messages::Invitation,
                                    Messages::BeInvitation,
                                    Messages::InvitedOperation,
                                    Messages::Kickout,
                                    Messages::UpdateTeamUserState,
                                    Messages::SendSysMsg,
                                    Messages::GetDataInfo,
                                    Messages::CrossLogin,
                                    Messages::JoinChatChannel,
                                    Messages::GetChatMsg,
                                    Messages::OnlineStatus,
                                    Messages::ERRORMSG,
                                    Messages::ChatHeartbeat,
                                    Messages::LoginInChat,
                                    Messages::GAME_PUSH_INVENTORY_CHG};
    // Ranges from broken JSON to objects with familiar keys and wrong types. Bodies made for one
    // message go to the others as well, because a handler can't rely on getting its own fields.
    const std::vector<std::string> bodies{
        "",
        "{",
        "null",
        "5",
        "\"text\"",
        "[]",
        "{}",
        "[null,[],{\"accid\":{}}]",
        R"({"code":"x","info":{},"cmdIndex":[]})",
        R"({"isAgree":true,"gameModel":"devour","teamUsers":"none","beInvitiedUser":7,"ownerId":{}})",
        R"({"isAgree":false,"teamUsers":{}})",
        R"({"success":"yes","accid":[1]})",
        R"({"type":1,"msg":"{\"type\":2,\"data\":[]}"})",
        R"({"type":2,"msg":"{"})",
        R"({"chatId":"server_1_1","bizId":1,"msgId":"1005","content":["only one"],"sendUser":{"accid":"7"}})",
        R"({"chatId":"friend_0","bizId":1,"msgId":"1010","content":{},"sendUser":{"accid":"7","nickname":"n"}})",
        R"({"chatId":"friend_0","bizId":1,"msgId":"x","content":[],"sendUser":[]})",
        R"({"chatId":[{},null],"accid":5})",
        R"({"mapid":"../../1","mapversion":"..","state":"2","roomId":{}})"};
    for (int message : messages) {
        for (const std::string& body : bodies) {
            if (message == Messages::SYSTEM_ERROR && body.empty()) continue;
            // Goes directly to the listeners, past the connection, so a broken body can't simply
            // end in a reconnect before a handler sees it.
            Events::dispatch(TM::getID(message), body);
        }
        // Lets work that handlers have put off run before the next message, so a failure shows up
        // near its cause.
        driver.wait(0.1);
    }
    driver.wait(20);
    // Some body may have opened a window with this button, which has to be closed before the game
    // counts as being back in the hall.
    if (driver.shown("Button_know")) driver.tap("Button_know");
    EXPECT_TRUE(isBackInHall()) << app.state();
    EXPECT_EQ(shownDialog(), "");
}
}  // namespace
