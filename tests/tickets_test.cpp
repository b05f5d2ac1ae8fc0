// Tests the ticket draws: a draw is credited once, tickets are exchanged by the round's rules, and no log contains the
// payee.
#include "engine/base/Log.h"
#include "src/base/settings/Setting.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "tests/harness.h"
#include "tests/looks.h"

namespace {
constexpr int kMatchDraw = 26, kFriendDraw = 27;  // activity types
// Items. The first pays for a draw, the others are exchanged.
constexpr const char *kFilmTicket = "62", *kDiamondTicket = "61", *kMoneyTicket = "60";

class TicketDraws : public testing::Test, protected PlayedGame {
protected:
    // The clock is set before the game starts, so that it finds the draws open from the beginning.
    // Reading app.sent() at the end takes the start-up messages out of the later count. EXPECT is
    // used since GoogleTest's ASSERT macros don't work in a constructor.
    TicketDraws() {
        Clock::setLocalTime("2026-12-04 10:00:00");  // the draws are running
        start();
        EXPECT_TRUE(reach("hall"));
        driver.wait(1);
        app.sent();
    }
    int drawRequests() {
        return int(std::ranges::count_if(
            app.sent(), [](const std::string& line) { return line.starts_with("link jlottery_raffle"); }));
    }
    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << name << ": " << driver.why(); }
    // Sets the number and doesn't add to it. The change is made on the server, so an open page
    // still shows the old number.
    void give(const std::string& item, int count) {
        change([&](Json& account) { account.ensure("bag").set(item, count); });
    }
    void open(int type) {
        Panels::open("ActCenterPanel", {{"selType", type}});
        driver.wait(2);
    }
    // Makes the server answer this link as scripted. With times set to 1, the next request is
    // handled normally again.
    void script(const std::string& link, ServerScript script) {
        app.runOnServer([&](LocalServer& server) { server.script(link, script); });
    }
};

TEST_F(TicketDraws, PaysADrawOnceAndStopsAtItsPrize) {
    give(kFilmTicket, 1);
    open(kMatchDraw);
    // The scripted reply replaces the server's own draw, so neither the free draw nor the ticket
    // is used up. Both are still there for the loop below.
    script("jlottery_raffle",
           {.action = ServerScript::Action::reply, .body = ok({{"index", 3}, {"diamonds", 50}}), .times = 1});
    const double diamonds = PD::user.diamond;
    tap("btn_draw");
    driver.wait(1);
    EXPECT_EQ(PD::user.diamond, diamonds + 50);  // credited when the reply arrives
    // The result of this tap is ignored on purpose: the button may refuse it. What counts is that
    // no second request is sent.
    driver.tap("btn_draw");                      // the wheel is still turning
    driver.wait(5);
    EXPECT_EQ(drawRequests(), 1);
    const Node* wheel = MainScene::root()->find("wheel");
    // The wheel has eight slots of 45 degrees. Index 3 counts from zero and gives 3 * 45 = 135
    // degrees, while the node's name counts from one: slot_4.
    EXPECT_NEAR(std::fmod(wheel->rotation(), 360), 135, 0.01);
    auto centre = [](const Node& node) { return node.worldPoint({node.width() / 2, node.height() / 2}); };
    // Comparing the centres shows that the slot really came to rest in line with the wheel's axis,
    // whichever way the wheel turned.
    const Vec2 offset = centre(*driver.node("slot_4")) - centre(*wheel);
    EXPECT_NEAR(offset.x, 0, 1) << "the prize is below the pointer";
    EXPECT_GT(offset.y, 100);
    EXPECT_TRUE(driver.shown("slot_4/lit"));
    EXPECT_FALSE(driver.shown("slot_3/lit"));
    tap("sureBtn");
    driver.wait(1);
    for (int ticketsLeft : {1, 0}) {  // after a free draw, and a paid one
        tap("btn_draw");
        driver.wait(7);
        // A draw may open more than one window with a button of this name, so all are closed
        // before the next draw.
        while (driver.shown("sureBtn")) {
            tap("sureBtn");
            driver.wait(1);
        }
        EXPECT_EQ(account()["bag"][kFilmTicket].integer(), ticketsLeft);
    }
    tap("btn_draw");
    EXPECT_EQ(play("expect text TipPanel 电影票不足"), "");
}

TEST_F(TicketDraws, ReloadsTheTicketsIfADrawGetsNoReply) {
    give(kFilmTicket, 3);
    open(kMatchDraw);
    // Three tickets and the free draw make four.
    EXPECT_EQ(play("expect text left_num 4"), "");
    script("jlottery_raffle", {.action = ServerScript::Action::fail, .times = 1});
    // Plays the part of a server that took a ticket before the connection failed. The page must
    // fetch the number again to show 3, the two tickets and the free draw.
    give(kFilmTicket, 2);  // only the reply is lost
    tap("btn_draw");
    EXPECT_EQ(play("expect text left_num 3"), "");
    tap("btn_draw");
    driver.wait(1);
    // The failed draw isn't repeated by itself, and the button works again afterwards: two taps,
    // two requests.
    EXPECT_EQ(drawRequests(), 2);
}

TEST_F(TicketDraws, CreditsAPrizeAfterThePageHasClosed) {
    open(kMatchDraw);
    script("jlottery_raffle",
           {.action = ServerScript::Action::reply, .body = ok({{"index", 1}, {"gold", 500}}), .times = 1});
    const double gold = PD::user.coin;
    tap("btn_draw");
    // The page is removed before the reply arrives, so the gold can't depend on the page or its
    // wheel.
    MainScene::root()->find("btn_draw")->parent()->parent()->remove();
    driver.wait(7);
    EXPECT_EQ(PD::user.coin, gold + 500);
}

TEST_F(TicketDraws, ShowsThePrizeOverTheHallIfThePageClosesEarly) {
    BaseGame* centre = Panels::open("ActCenterPanel", {{"selType", kMatchDraw}});
    driver.wait(2);
    tap("btn_draw");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("rewardPanel3"));  // the wheel is still turning
    // Unlike in the test above, the reply has had a second to arrive, and the page closes while
    // the wheel turns. The prize window must then open without waiting for the wheel.
    centre->close();
    EXPECT_TRUE(driver.waitFor("rewardPanel3", 2));
}

TEST_F(TicketDraws, LimitsExchangesByTicketsAndCount) {
    // 25 tickets are enough for the first gear, which takes 10, but not for the second.
    give(kDiamondTicket, 25);
    open(kMatchDraw);
    tap("btn_exchange");
    driver.wait(1);
    tap("gear_2");  // needs 30 tickets
    tap("MoneyExchangeDiamond/btn_confirm");
    EXPECT_EQ(play("expect text TipPanel 奖票不足*"), "");
    driver.wait(3);
    tap("gear_1");
    const double diamonds = PD::user.diamond;
    tap("MoneyExchangeDiamond/btn_confirm");
    driver.wait(3);
    EXPECT_EQ(PD::user.diamond, diamonds + 10);
    // The diamonds shown by the game must agree with the server's account, not just rise by the
    // expected number.
    EXPECT_EQ(account()["wallet"]["diamonds"].number(), PD::user.diamond);
    EXPECT_EQ(account()["bag"][kDiamondTicket].integer(), 15);
    tap("sureBtn");
    driver.wait(1);
    EXPECT_EQ(play("expect text gear_1 *剩余4次*"), "");
    // Uses up all five exchanges on the server while the window still offers four. The server has
    // to refuse the next one and leave the 15 tickets alone.
    change([](Json& account) { account.ensure("events").ensure("26").ensure("taken").set("10", 5); });
    tap("MoneyExchangeDiamond/btn_confirm");  // the window still shows the old count
    EXPECT_EQ(play("expect text TipPanel *次数用完啦"), "");
    playAll({"tap MoneyExchangeDiamond/btn_record", "wait 1"});
    EXPECT_EQ(picturesIn(driver.node("RecordDetail/record_1")), "kit/row prop_61.png prop_61.png ");
    EXPECT_EQ(account()["bag"][kDiamondTicket].integer(), 15);
}

TEST_F(TicketDraws, SaysThatNoExchangesAreLeft) {
    give(kDiamondTicket, 45);
    // Each gear has reached its own limit: five exchanges of 10 tickets, two of 30 and one of 60.
    // The 45 tickets are 75 percent of the 60 that the last gear needs. No gear is selected then,
    // so the button asks for one.
    playAll({R"(account events.26.taken {"10": 5, "30": 2, "60": 1})"});
    open(kMatchDraw);
    playAll({"tap btn_exchange", "wait 1",
             "expect text MoneyExchangeDiamond *60 剩余0次 75.00% 次数都用完啦，下期再来*",
             "tap MoneyExchangeDiamond/btn_confirm", "expect text TipPanel 先选一档吧"});
}

TEST_F(TicketDraws, ReloadsTheTicketsIfAnExchangeGetsNoReply) {
    give(kDiamondTicket, 25);
    open(kMatchDraw);
    tap("btn_exchange");
    driver.wait(1);
    script("withdraw", {.action = ServerScript::Action::fail, .times = 1});
    // Sets the 15 tickets that an exchange of 10 would leave. The window shows them only if it
    // loads the number again after the failure.
    give(kDiamondTicket, 15);  // only the reply is lost
    tap("MoneyExchangeDiamond/btn_confirm");
    EXPECT_EQ(play("expect text MoneyExchangeDiamond/owned 15"), "");
}

TEST_F(TicketDraws, NeverLogsTheNameAndAccountOfAPayment) {
    give(kMoneyTicket, 8);
    std::string log;
    // The sink refers to the local text, so it has to be taken away before the test ends.
    Log::setSink([&](std::string_view line) { log += line; });
    SET::SHOW_LOG = true;
    open(kFriendDraw);
    tap("btn_withdraw");
    driver.wait(1);
    tap("Button_confirm");
    driver.wait(1);
    tap("MoneyExchangeDiamond/btn_confirm");
    driver.wait(1);
    playAll({"type TextField_name 王小蛇", "type TextField_account 13812345678"});
    tap("MoneyWithdrawInput/btn_confirm");
    driver.wait(1);
    SET::SHOW_LOG = false;
    Log::setSink({});
    EXPECT_FALSE(driver.shown("MoneyWithdrawInput"));
    EXPECT_EQ(account()["bag"][kMoneyTicket].integer(), 7);
    // Proves that the request was logged at all. With an empty log, the searches below would
    // succeed without showing anything.
    EXPECT_TRUE(App::matchesPattern("*<withdraw> send data:*", log));
    for (const char* secret : {"王小蛇", "13812345678"}) {
        EXPECT_EQ(log.find(secret), std::string::npos) << secret;
        // The name and the account number must not be stored with the player's data either.
        EXPECT_EQ(account().dump().find(secret), std::string::npos) << secret;
    }
}

// Following the same player again doesn't count.
TEST_F(TicketDraws, CountsEachFollowedPlayerOnce) {
    change([](Json& account) { account.ensure("follows").push("2000017"); });
    open(kFriendDraw);
    // In the first pass, player 2000018 is new and counts. In the second, the same player is
    // dropped and followed again, which must not bring the claim button back.
    for (bool counts : {true, false}) {
        tap("btn_go");
        driver.wait(1);
        Machine::requestMsg("cancelAttentionTarget", {{"oid", counts ? "2000017" : "2000018"}});
        Machine::requestMsg("attentionTarget", {{"oid", "2000018"}});
        driver.wait(1);
        tap("FriendsPanel/btn_close");
        driver.wait(1);
        EXPECT_EQ(driver.shown("btn_claim"), counts);
        if (!counts) break;
        tap("btn_claim");
        driver.wait(3);
        tap("sureBtn");
        driver.wait(1);
    }
}

// The event ends while its page is open.
TEST_F(TicketDraws, RemovesADrawThatHasEnded) {
    open(kMatchDraw);
    // Without a number of times, the refusal isn't limited to one request. The page has to take
    // the draw away and stay usable, without an error.
    script("jlottery_raffle", {.action = ServerScript::Action::reply, .body = refused(-4001, "活动已结束")});
    tap("btn_draw");
    driver.wait(2);
    EXPECT_FALSE(driver.shown("title_play"));
    EXPECT_EQ(play("expect quiet"), "");
}
}  // namespace
