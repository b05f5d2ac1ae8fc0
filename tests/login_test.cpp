// Tests the login: from the phone's account to connected servers, and what the player can do if a step fails.

#include <gmock/gmock.h>

#include "engine/base/Clock.h"
#include "engine/scene/Stage.h"
#include "native/Messages.h"
#include "native/NativeLayer.h"
#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/features/payment/PayManage.h"
#include "src/parts/requests/IdempotentRequest.h"
#include "src/parts/requests/Machine.h"
#include "src/player/User.h"
#include "tests/harness.h"

namespace {
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using Action = ServerScript::Action;

constexpr const char* kGateway = "getGameServer";
// The beginning of the line that app.sent() lists when the game logs in at the game server.
// Compare it as a prefix, because the parameters follow.
const std::string kServerLogin = "game " + std::to_string(Messages::LoginIn);

// Holds the game as a member and doesn't start it, so that a test can set scripts or options of
// the phone before the login begins. Tests that need a finished login call start() first.
struct Login : testing::Test {
    PlayedGame game;
    void start() {
        game.start();
        ASSERT_TRUE(game.reach("hall"));
    }
    // Returns the names of the requested links in the order of sending, with repetitions. It takes
    // the lines out of app.sent(), so a second call sees just what was sent in between.
    std::vector<std::string> links() {
        std::vector<std::string> found;
        for (const std::string& line : game.app.sent()) {
            // For "link userInfo {}" the next space is at 13, and 13 - 5 = 8 characters give
            // "userInfo". Without another space, the length becomes huge and substr() stops at the
            // end of the line.
            if (line.rfind("link ", 0) == 0) found.push_back(line.substr(5, line.find(' ', 5) - 5));
        }
        return found;
    }
};

TEST_F(Login, NewAccountReachesTheHall) {
    game.start();
    std::string states;
    // Looks at the state every 0.02 seconds and notes it when it differs from the last one. The
    // limit of 100 characters ends the loop if the states keep changing without leading to the
    // hall.
    for (std::string last; last != "hall" && states.size() < 100; game.driver.wait(0.02)) {
        if (game.app.state() == last) continue;
        last = game.app.state();
        states += last + " ";
    }
    EXPECT_EQ(states, "welcome login hall ");
    EXPECT_EQ(PD::user.accid, "100001");
    EXPECT_EQ(PD::user.coin, 20000);
    EXPECT_EQ(PD::user.nick, "小蛇0001");
    EXPECT_TRUE(PD::user.oldPlayer);
    EXPECT_TRUE(PM.basePackage && PM.isColor && PM.advOpen && PM.userReleaseLink);
    EXPECT_FALSE(PM.lupingOpen);  // this phone can't record the screen
}

TEST_F(Login, SendsAllRequestsOfTheLoginInOrder) {
    start();
    std::vector<std::string> sent = links();
    // Gives the first position of a link, or sent.size() if it is missing. No position is greater
    // than that, so the comparison of a missing link with its successor fails.
    auto positionOf = [&](const char* link) { return std::find(sent.begin(), sent.end(), link) - sent.begin(); };
    const char* order[] = {"cloudControlSwitch", "userInfo",        "manghe_main",   "friendAttentionList",
                           "mail_index",         "headBoxList",     "colorful_list", "shopList",
                           "special_gift_bag",   "fight_ai_config", "fight_list",    "bigFight_config"};
    for (size_t i = 1; i < std::size(order); ++i) EXPECT_LT(positionOf(order[i - 1]), positionOf(order[i])) << order[i];
    // This link must be sent, but its place in the order is free.
    EXPECT_LT(positionOf("log_match"), ptrdiff_t(sent.size()));
}

// Each step can fail in several ways. The player reads the reason, and one tap continues the login when the fault is
// over.
TEST(LoginFaults, ContinuesAfterEachFault) {
    // The refusal carries a message for the player. The nonsense reports success with code 0, but
    // its data are no object, so checking the code alone would not detect it.
    const Json refusal{{"code", 7}, {"message", "账号异常"}}, nonsense{{"code", 0}, {"data", false}};
    const std::pair<std::string, ServerScript> faults[] = {
        {"checkIsRelease", {.action = Action::drop}},
        {"userInfo", {.action = Action::fail}},
        {"userInfo", {.action = Action::drop}},
        {"userInfo", {.action = Action::reply, .body = nonsense}},
        {"userInfo", {.action = Action::reply, .body = refusal}},
        {"fight_ai_config", {.action = Action::reply, .body = refusal}},
        {"fight_ai_config", {.action = Action::drop}},
        {"bigFight_config", {.action = Action::fail}},
        {kGateway, {.action = Action::fail}},
        {kGateway, {.action = Action::drop}},
        {kGateway, {.action = Action::reply, .body = nonsense}},
        {kGateway, {.action = Action::reply, .body = {{"code", 1}}}},
        {"#" + std::to_string(Messages::LoginIn), {.action = Action::drop}},
    };
    for (const auto& [link, fault] : faults) {
        SCOPED_TRACE(link + " " + std::to_string(int(fault.action)) + " " + fault.body.dump());
        // Each fault gets a fresh game, so nothing that an earlier fault has loaded can help a
        // later login.
        PlayedGame game;
        game.start();
        ASSERT_TRUE(game.reach("login"));
        game.app.script(link, fault);
        // A dropped request gets no answer, and the game notices this only by its own timeout.
        // Hence the long limit of 45 seconds.
        ASSERT_TRUE(game.driver.waitFor("btn_qd", 45));
        EXPECT_EQ(game.app.state(), "login");
        // Must come before the tap, which sends the failed request again.
        game.app.clearScripts();
        ASSERT_TRUE(game.driver.tap("btn_qd")) << game.driver.why();
        EXPECT_TRUE(game.reach("hall"));
        EXPECT_FALSE(game.driver.shown("DialogPanel"));
    }
}

TEST_F(Login, StoresALateReplyOnce) {
    game.start();
    ASSERT_TRUE(game.reach("login"));
    // The script applies to one request. If the game gave up waiting and asked again, the second
    // request would be answered at once, and both replies would arrive.
    game.app.script("userInfo", {.action = Action::delay, .seconds = 12, .times = 1});
    ASSERT_TRUE(game.reach("hall"));
    std::vector<std::string> sent = links();
    EXPECT_EQ(std::count(sent.begin(), sent.end(), "userInfo"), 1);
    // mail_index is requested after userInfo has been answered, so a second one would show that
    // the reply was processed twice.
    EXPECT_EQ(std::count(sent.begin(), sent.end(), "mail_index"), 1);
}

// The phone has changed to another account after the refusal, and only this one is logged in.
TEST_F(Login, RefusalDoesNotLogOutTheNextAccount) {
    game.start();
    ASSERT_TRUE(game.reach("login"));
    // The two scripts are used up in turn: the first userInfo is refused at once, and the second
    // is answered after 5 seconds. This leaves time to push the new login while the second request
    // is still open.
    game.app.script("userInfo", {Action::reply, {{"code", 7}, {"message", "账号异常"}}, 0, 1});
    game.app.script("userInfo", {Action::delay, {}, 5, 1});
    ASSERT_TRUE(game.driver.waitFor("btn_qd"));
    ASSERT_TRUE(game.driver.tap("btn_qd")) << game.driver.why();
    game.app.push("login", {});
    EXPECT_TRUE(game.reach("hall"));
    // A logout caused by the old refusal would hit the account that has just been logged in.
    EXPECT_FALSE(game.app.takeSent("phone logout*"));
}

TEST_F(Login, ShowsTheGatewaysError) {
    game.start();
    ASSERT_TRUE(game.reach("login"));
    const std::pair<Json, const char*> errors[] = {
        {{{"code", 1}}, "获取服务器失败*"}, {{{"code", 2}}, "网络连接失败*"}, {{{"code", 9}}, "服务器开小差了*"}};
    for (const auto& [reply, text] : errors) {
        // The script is good for one request. The tap at the end of a round makes the game ask the
        // gateway again, and that request meets the script of the next round.
        game.app.script(kGateway, {.action = Action::reply, .body = reply, .times = 1});
        ASSERT_TRUE(game.driver.waitFor("btn_qd"));
        EXPECT_EQ(game.play(std::string("expect text DialogPanel *") + text), "");
        // After the last code no further round follows, so its dialog stays open.
        if (reply["code"] != 9) game.driver.tap("btn_qd");
    }
}

// If the servers can't be reached, the game tries again by itself, and then asks the player.
TEST(LoginFaults, AsksThePlayerIfTheServersCannotBeReached) {
    // The gateway answers properly, but with ports at which no server of the test listens. So the
    // fault shows up when connecting, not when asking for the address.
    const Json nowhere{{"ip", "127.0.0.1"}, {"port", 1}, {"chat", {{"ip", "127.0.0.1"}, {"port", 2}}}};
    for (const char* answer : {"btn_login", "btn_connect"}) {
        SCOPED_TRACE(answer);
        PlayedGame game;
        game.app.script(kGateway, {.action = Action::reply, .body = ok(nowhere)});
        game.start();
        ASSERT_TRUE(game.driver.waitFor("btn_login", 45));
        game.app.clearScripts();
        const bool connects = std::string(answer) == "btn_connect";
        // btn_connect uses the address that the game has stored, which is still the wrong one, so
        // the test replaces it. btn_login asks the gateway again and gets the right address by
        // itself.
        if (connects) PM.serverPort = {"127.0.0.1", game.app.address().game};
        ASSERT_TRUE(game.driver.tap(answer)) << game.driver.why();
        EXPECT_TRUE(game.reach("hall"));
    }
}

TEST_F(Login, WithoutAnAccountATapOpensThePhonesLogin) {
    game.start();
    // The reply names no account and mentions only the sound effects. The missing setting for
    // music counts as off, which is why 0 is expected for music and 1 for effects.
    game.app.script("checkIsRelease", {.action = Action::reply, .body = {{"pkgname", ""}, {"isPlayEffect", true}}});
    ASSERT_TRUE(game.reach("login"));
    EXPECT_EQ(game.play("expect text status *点击屏幕登录"), "");
    // The phone's settings already apply: no music, but sound effects.
    EXPECT_TRUE(game.app.takeSent("native " + std::to_string(NativeCommand::setMusic) + " 0"));
    EXPECT_TRUE(game.app.takeSent("native " + std::to_string(NativeCommand::setEffect) + " 1"));
    game.app.clearScripts();
    // There is no button to tap in this state: a tap in the middle of the screen is enough.
    game.driver.tapAt(Stage::centre());
    EXPECT_TRUE(game.reach("hall"));
}

TEST_F(Login, SecondLoginResetsThePlayerButKeepsTheMatchSettings) {
    start();
    // Discards the requests of the first login. Otherwise fight_ai_config would be found below,
    // although the second login doesn't send it.
    game.app.sent();
    // These values differ from those after a login, so the checks below show that the login has
    // reset them. The settings that stay are those loaded with fight_ai_config, not the chosen
    // fightMode.
    PD::setCoin(5);
    PM.fightMode = fightMode_team;
    game.app.phone().setVisitor(true);
    ASSERT_EQ(game.play("push login {}"), "");
    // The game is still in the hall after the push. Waiting for the login first makes sure that
    // the next line means the new hall.
    ASSERT_TRUE(game.reach("login"));
    ASSERT_TRUE(game.reach("hall"));
    std::vector<std::string> sent = links();
    EXPECT_THAT(sent, Contains("userInfo"));
    EXPECT_THAT(sent, Not(Contains("fight_ai_config")));
    EXPECT_EQ(PD::user.coin, 20000);
    EXPECT_EQ(PM.fightMode, fightMode_no);
    EXPECT_TRUE(PD::isVisitor);
}

// The server has accepted the first account, and the hall is about to open.
TEST(LoginVariants, AccountCanChangeAtTheLastMoment) {
    // Tries moments from 0 in steps of 0.05 seconds, because the new login can meet the game
    // before, during or after the change to the hall.
    for (double moment = 0; moment < 0.3; moment += 0.05) {
        SCOPED_TRACE(moment);
        PlayedGame game;
        game.start();
        ASSERT_TRUE(game.driver.waitUntil([&] { return game.app.takeSent(kServerLogin); }));
        game.driver.wait(moment);
        game.app.push("login", {});
        // Gives the new login time to begin, so that the hall of the first login isn't taken for
        // the second.
        game.driver.wait(1);
        ASSERT_TRUE(game.reach("hall"));
        EXPECT_EQ(PD::user.accid, "100001");
    }
}

// A button of this dialog connects to the server. During the next login, it would do so without an account.
TEST_F(Login, ClosesTheDialogsOfTheLastLogin) {
    start();
    // Sets the counter of reconnections ahead, so that the test gets the dialog after one
    // disconnection.
    PM.resetConnectNum = 2;
    game.app.runOnServer([](LocalServer& server) { server.disconnectAll(Channel::game); });
    ASSERT_TRUE(game.driver.waitFor("btn_connect"));
    game.app.sent();
    game.app.push("login", {});
    ASSERT_TRUE(game.reach("login"));
    EXPECT_FALSE(game.driver.shown("btn_connect"));
    ASSERT_TRUE(game.reach("hall"));
    // Leaves time for a second login at the server, which a leftover of the old connection could
    // still send. Exactly one is allowed.
    game.driver.wait(3);
    std::vector<std::string> sent = game.app.sent();
    EXPECT_EQ(std::ranges::count_if(sent, [](const std::string& line) { return line.starts_with(kServerLogin); }), 1);
}

TEST(LoginVariants, EachPlatformReachesTheHall) {
    for (Platform platform : {Platform::ios, Platform::windows}) {
        SCOPED_TRACE(int(platform));
        PlayedGame game({.platform = platform});
        game.start();
        ASSERT_TRUE(game.reach("hall"));
        EXPECT_EQ(PM.isChannel("ios"), platform == Platform::ios);
        EXPECT_TRUE(PM.basePackage);
        Machine::requestMsg("logout");  // leads back to the login on every platform
        // The login must be seen before the hall, because the game is in the hall when the logout
        // is requested.
        EXPECT_TRUE(game.reach("login"));
        EXPECT_TRUE(game.reach("hall"));
    }
}

// The desktop app sends the parameters of a request as text. The server must still recognise the one that marks a
// reload.
TEST(LoginVariants, ReloadingTheAccountIsNotALogin) {
    PlayedGame game({.platform = Platform::windows});
    game.start();
    ASSERT_TRUE(game.reach("hall"));
    // Starts a match, so that the account is reloaded while the game is waiting for it. The panel
    // expected below shows that the match has gone on in spite of the reload.
    game.playAll({"open DevourPanel", "wait 1.5", "tap DevourPanel/btn_start", "wait 1"});
    PD::reloadAccount();
    EXPECT_TRUE(game.driver.waitFor("SkipPanel_11", 20));
}

TEST(LoginVariants, PackageDeterminesTheSalesChannel) {
    PlayedGame game;
    // The package has to be set before the start, since the login derives the channel and its
    // switches from it.
    game.app.phone().options().package = "com.Quendel.morvaneyy";
    game.start();
    ASSERT_TRUE(game.reach("login"));
    EXPECT_FALSE(game.driver.shown("logo"));
    ASSERT_TRUE(game.reach("hall"));
    EXPECT_TRUE(PM.isChannel("youyi"));
    EXPECT_FALSE(PM.basePackage || PM.isColor || PM.lupingOpen);
}

// The device's clock may be wrong, so the server's clock decides when something expires.
TEST_F(Login, PortraitFrameExpiresByTheServersClock) {
    // The device is one hour ahead of the server. By the server's clock the frame is valid for 5
    // more seconds, but by the device's clock it expired 3595 seconds ago. picFrameTime is in
    // seconds and timestamp in milliseconds, hence the factor 1000.
    const int64_t ahead = 3600;
    game.start();
    game.app.script("userInfo", {.action = Action::reply,
                                 .body = ok({{"picFrameId", 41007},
                                             {"picFrameTime", Clock::seconds() - ahead + 5},
                                             {"timestamp", Clock::millis() - ahead * 1000}})});
    ASSERT_TRUE(game.reach("hall"));
    // With the device's clock, the frame would already be gone here. After 6 more seconds it has
    // expired by the server's clock too.
    EXPECT_EQ(PD::user.picFrameId, 41007);
    game.driver.wait(6);
    EXPECT_EQ(PD::user.picFrameId, PM.defaultPicFrameId);
}

TEST_F(Login, ReadsMessagesInBinaryForm) {
    start();
    const std::string error("\x08\x90\x03\x12\x06\xe6\x9c\xaa\xe5\xbc\x80", 11);  // code 400, info 未开
    game.app.runOnServer([&](LocalServer& server) {
        // The kind tells the game how to read the body. The text in the scene proves that this
        // form leads to the same display of errors as the other one.
        server.pushBytes(Channel::game, Messages::SYSTEM_ERROR, int(Messages::BodyKind::protocolBuffer), error);
    });
    EXPECT_EQ(game.play("expect text MainScene *未开*"), "");
}

// The numbers are those of Messages::ChangeUserParams and of NativeCommand: voiceVadNotify, disConnect, connectSocket.
TEST_F(Login, HandlesThePhonesNotices) {
    start();
    game.driver.wait(1);
    game.app.sent();
    // Most notices are followed by what the game must send in response. The empty nickname is left
    // out of message 1005, and the name stays as it was. adtype arrives as text and leaves as a
    // number, while the price stays text. The last notice is unknown and must do no harm.
    game.playAll({R"(push updateAccount {"nickname": "", "figureurl": "http://a/b.png"})",
                  R"(expect sent game 1005 {"headUrl":"http://a/b.png"})", R"(push updatePolling {})",
                  "expect sent link cloudControlSwitch",
                  R"(push ecpmLevel {"gametype": "vidfh", "biddingprice": "12", "adtype": "3"})",
                  R"(expect sent link save_ad_value*"biddingPrice":"12","adType":3)", R"(push vad 7)",
                  R"(expect sent native 15002 {"data":7})", R"(push networkChange {})", "expect sent native 12002",
                  "expect sent native 12001", R"(push bindAccount {"isVisitor": true})",
                  R"(push pushJumpInfo {"page": 3})", R"(expect sent link errorlog*"type":100,"subtype":100)",
                  R"(push nobodyKnows {})"});
    EXPECT_TRUE(PD::isVisitor);
    EXPECT_EQ(PD::user.headUrl, "http://a/b.png");
    EXPECT_EQ(PD::user.nick, "小蛇0001");
}

TEST_F(Login, VisitorBindsAnAccountBeforeAPayment) {
    start();
    std::vector<int64_t> results;
    PMG::doLastPay();  // nothing to repeat
    // A payment without an item must not call back: a 99 in the results would show that it did.
    PMG::pay({}, [&](const Reply&) { results.push_back(99); });
    game.app.phone().setVisitor(true);
    // The callback runs twice for this one payment. The visitor first gets -2, and 0 follows when
    // the payment has gone through after all.
    PMG::pay({.id = 1, .name = "钻石", .price = "6"},
             [&](const Reply& reply) { results.push_back(reply["result"].integer(7)); });
    game.driver.wait(1);
    EXPECT_THAT(results, testing::ElementsAre(-2, 0));
    EXPECT_TRUE(game.app.takeSent("link vvipInfo"));
}

TEST_F(Login, CreditsAPaymentOnAnyScreenButNotAfterANewLogin) {
    start();
    int paymentCount = 0;
    // The reply takes 3 seconds, so each wait of 5 outlasts it. What happens before the wait falls
    // between the request and its reply.
    game.app.script("pay", {.action = Action::delay, .seconds = 3});
    // done() adds 1 when the reply reports success, so a failed payment would leave the count
    // unchanged.
    PMG::pay({.id = 1, .name = "钻石", .price = "6"}, [&](const Reply& reply) { paymentCount += reply.done(); });
    MainScene::gotoScene(MainScene::skip);
    game.driver.wait(5);
    EXPECT_EQ(paymentCount, 1);
    PMG::pay({.id = 1, .name = "钻石", .price = "6"}, [&](const Reply& reply) { paymentCount += reply.done(); });
    // The second payment is still open at this point. Its late reply must not call back, or the
    // amount would be added to a balance that contains it.
    PD::init();  // a new login, whose balance already includes the payment
    game.driver.wait(5);
    EXPECT_EQ(paymentCount, 1);
}

TEST_F(Login, OnlyTheBasePackageAsksHowToPay) {
    start();
    std::string chosen;
    // Each callback appends its name, so the final string shows both which ones ran and in what
    // order.
    PMG::PayTypes types{.channel = [&] { chosen += "channel "; },
                        .closed = [&] { chosen += "closed "; },
                        .weChat = [&] { chosen += "weChat "; },
                        .blue = [&] { chosen += "blue "; }};
    for (const char* button : {"GreenBtn", "BlueBtn", "close2"}) {
        PMG::openPayTypeCsb(MainScene::root(), Stage::centre(), types);
        game.driver.wait(1);
        ASSERT_TRUE(game.driver.tap(button)) << game.driver.why();
        // A choice also closes the dialog. Otherwise the next round could tap a button of the old
        // one.
        EXPECT_FALSE(game.driver.shown(button));
    }
    // With another package no dialog opens: the channel's callback runs within the call, which is
    // why neither a wait nor a tap follows.
    PM.phoneType = Parameters::package("huawei");
    PMG::openPayTypeCsb(MainScene::root(), Stage::centre(), types);
    EXPECT_EQ(chosen, "weChat blue closed channel ");
}
}  // namespace
