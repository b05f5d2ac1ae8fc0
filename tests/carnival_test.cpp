// Tests the carnival: exchanges are paid and granted once, orders travel in game time, the ranking is paid when a
// month's points have ended, and addresses stay private.
#include "engine/base/Log.h"
#include "engine/io/Storage.h"
#include "server/Economy.h"
#include "server/Money.h"
#include "server/Players.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/Setting.h"
#include "src/base/texts/Text.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/snakeCarnival/Texts.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"
#include "tests/toast.h"

namespace {
// In milliseconds, like Clock::millis(). The time of an order is in seconds, so a test that shifts
// it has to divide by 1000.
constexpr int64_t kHour = 3600'000;
// The bag of an account is keyed by the id of the item as a text, hence the conversion.
const std::string kCoin = std::to_string(TM::ID_HAPPYCOIN);

// The tests tap and read through the driver, and compare what the game believes (PD::user and the
// shown texts) with what the server has booked (account()). Where a screen would hide a request or
// not offer it at all, ask() sends it directly.
class CarnivalTest : public LoggedIn {
protected:
    // Goes past the screens, so an open page doesn't hear of the answer until it loads again. The
    // callback writes into a local variable, so the reply has to come within this second: don't
    // use it for a link that the test has delayed for longer.
    Json ask(const std::string& link, const Json& params = Json::object()) {
        Json answer;
        Machine::requestMsg(link, params, [&](const Reply& reply) { answer = reply.json; });
        driver.wait(1);
        return answer;
    }
    // Sets the number at the server. Call it before open(), so that the shop loads this number.
    void setCoins(int coins) {
        change([&](Json& account) { account.ensure("bag").set(kCoin, coins); });
    }
    // Expects the panel to start with tab 1, so 1 needs no tap. The tests use 2 for the ranking, 3
    // for the shop, 4 for the tasks, 5 for the wishes and 6 for the orders. The first wait lets
    // the tabs appear before one is tapped.
    void open(int tab) {
        Panels::open("snakeCarnival");
        driver.wait(1);
        if (tab > 1) tap("Button_tab_" + std::to_string(tab));
        driver.wait(1);
    }
    // Needs the address form to be open. Name and street are fixed and the phone number varies, so
    // a test can tell by the number which of two addresses has arrived. It doesn't wait for the
    // reply: callers do, or remove the form before it comes.
    void fillInAddress(const std::string& phone) {
        tap("Panel_shengming");
        EXPECT_EQ(play("type TextField_name 小蛇"), "");
        EXPECT_EQ(play("type TextField_phoneNum " + phone), "");
        EXPECT_EQ(play("type TextField_address 蛇蛇市荷塘区月亮路8号"), "");
        tap("snakeCarnivalModifyAddr/btn_confirm");
    }
};

// Three attempts at the same offer: one is cancelled, one is refused, and one is accepted after
// the window has gone. Together they may cost the 60 diamonds just once.
TEST_F(CarnivalTest, ChargesAnExchangeOnceIfTheWindowIsClosed) {
    setCoins(100);
    open(3);
    const double diamonds = PD::user.diamond;
    tap("item_8");
    playAll({"wait 1", "key back", "wait 1", "expect no DialogPanel"});
    // The scripted refusal must leave the diamonds alone. The last step, clear, removes the
    // script, so that the next attempt reaches the server's own answer.
    playAll({R"(reply carnival_orderExchange {"code": 7, "message": "刚刚换完啦"})", "tap item_8", "tap Button_confirm",
             "expect text TipPanel 刚刚换完啦", "wait 1", "clear"});
    EXPECT_EQ(PD::user.diamond, diamonds);
    EXPECT_EQ(play("delay carnival_orderExchange 1"), "");
    tap("item_8");
    tap("Button_confirm");
    // Half of the one second by which the reply is delayed, so the exchange is still pending at
    // the next tap.
    driver.wait(0.5);
    EXPECT_FALSE(driver.tap("item_7"));  // the other offers are disabled meanwhile
    // The shop is a page within the window. Three parents up is the node whose removal takes the
    // whole window away, so the reply finds no screen that could book it.
    MainScene::root()->find("snakeCarnivalShop")->parent()->parent()->parent()->remove();
    driver.wait(2);
    EXPECT_EQ(PD::user.diamond, diamonds - 60);
    // The same difference at the server. If the game booked the price when the reply came and
    // again elsewhere, these two lines would disagree.
    EXPECT_EQ(account()["wallet"]["diamonds"].number(), diamonds - 60);
    // The price of this offer is in diamonds, so the coins stay as they were.
    EXPECT_EQ(account()["bag"][kCoin].integer(), 100);
}

TEST_F(CarnivalTest, OffersOnlySkinsThatThePlayerLacks) {
    setCoins(1000);
    // Given before the shop opens, because the list of offers is loaded then.
    change([](Json& account) { giveSkin(account, 14); });
    open(3);
    const std::string before = driver.text("snakeCarnivalShop");
    EXPECT_TRUE(App::matchesPattern("*泡澡小鸭皮肤*180*", before)) << before;
    EXPECT_FALSE(App::matchesPattern("*西瓜冰沙皮肤*", before));
    tap("item_6");
    tap("Button_confirm");
    driver.wait(1);
    EXPECT_TRUE(account()["skins"]["owned"].contains(213));
    EXPECT_EQ(PD::user.dressVal, account()["user"]["dress_val"].number());
    EXPECT_FALSE(App::matchesPattern("*泡澡小鸭皮肤*", driver.text("snakeCarnivalShop")));
    // The shop no longer shows the skin, so the request goes directly. The server has to refuse a
    // skin that is owned already: 1000 - 180 = 820 coins remain, and a second charge would leave
    // 640.
    EXPECT_NE(ask("carnival_orderExchange", {{"propId", 213}})["code"].integer(), 0);
    EXPECT_EQ(account()["bag"][kCoin].integer(), 820);
}

TEST_F(CarnivalTest, ShowsTheRewardIfTheReplyHasOnlyThePrice) {
    setCoins(100);
    open(3);
    const double diamonds = PD::user.diamond;
    // The reply names no reward, so the text in the reward panel has to come from the offer
    // itself. The 60 is taken from the diamonds, although the field is called costCoin.
    EXPECT_EQ(play(R"(reply carnival_orderExchange {"code": 0, "data": {"costCoin": 60}})"), "");
    tap("item_8");
    tap("Button_confirm");
    driver.wait(1);
    EXPECT_EQ(PD::user.diamond, diamonds - 60);
    EXPECT_TRUE(App::matchesPattern("*惊喜礼包*", driver.text("rewardPanel3")));
}

TEST_F(CarnivalTest, OpensTheTasksIfThereAreTooFewCoins) {
    setCoins(29);
    open(3);
    // Scrolls the list, so that item_11 can be tapped.
    EXPECT_EQ(play("drag item_5 0 400"), "");
    driver.wait(1);
    tap("item_11");
    tap("Button_confirm");
    EXPECT_EQ(play("expect text TipPanel 欢乐币不足"), "");
    // The tip comes first and the change to the tasks follows, so the page is looked for after a
    // pause.
    driver.wait(2);
    EXPECT_TRUE(driver.shown("snakeCarnivalTask"));
    EXPECT_EQ(account()["bag"][kCoin].integer(), 29);
}

TEST_F(CarnivalTest, StartsTheMatchOfATask) {
    // Pairs of a row in the task list and the mode of the match that its button must start.
    for (auto [task, mode] : {std::pair{"item_3", fightMode_dj}, {"item_6", fightMode_survival}}) {
        open(4);
        // The lower row has to be scrolled into sight first, since a tap needs a place on the
        // screen.
        if (mode == fightMode_survival) playAll({"drag snakeCarnivalTask/item_4 0 150", "wait 1"});
        tap("snakeCarnivalTask/" + std::string(task) + "/Button_join");
        driver.wait(3);
        EXPECT_EQ(PM.fightMode, mode);
        // Leaves the match, so that the next round can open the carnival from the hall again.
        MainScene::gotoScene(MainScene::hall);
        driver.wait(2);
    }
}

TEST_F(CarnivalTest, LoadsAFailedListAgainWhenItsTabIsChosen) {
    EXPECT_EQ(play("fail carnival_carnivalWallet"), "");
    EXPECT_EQ(play("open snakeCarnivalCoinHistory"), "");
    driver.wait(1);
    // Takes out the requests sent so far, the failed one included. Otherwise the check at the end
    // could find an old request and pass without a new one.
    while (app.takeSent("carnival_carnivalWallet")) {
    }
    EXPECT_EQ(play("clear"), "");
    tap("tab_2");
    driver.wait(1);
    // Going to the other tab and back is what asks again. The request must carry type 1, the list
    // that failed, and not that of the tab in between.
    tap("tab_1");
    EXPECT_TRUE(app.takeSent(R"(carnival_carnivalWallet*"type":1)"));
}

TEST_F(CarnivalTest, LoadsOlderCoinsWhenThePlayerScrolls) {
    change([](Json& account) {
        Json& coins = account.ensure("carnival").ensure("wallet");
        // The entry with 1 coin is also the oldest. The pattern below ends in "+1" without a star,
        // so neither +10 nor +11 fits: it matches when the oldest entry stands last, after the
        // older pages have been loaded.
        for (int i = 1; i <= 45; ++i) coins.push({{"coin", i}, {"source", "任务"}, {"addtime", i}});
    });
    playAll({"open snakeCarnivalCoinHistory", "wait 1"});
    // One drag after the other with a pause, since older entries are loaded while the player
    // scrolls and need time to arrive.
    for (int i = 0; i < 6; ++i) playAll({"drag page_1 0 500", "wait 1"});
    EXPECT_EQ(play("expect text page_1 *任务 +1"), "");
}

// An order is reviewed for two hours, in which the player may change the address. Then the parcel travels for two days.
// The server accepts made-up phone numbers.
TEST_F(CarnivalTest, DeliversAParcelInGameTime) {
    // The exchange costs 3600 coins, so 2400 are left below.
    setCoins(6000);
    open(3);
    tap("item_2");
    tap("Button_confirm");
    driver.wait(1);
    fillInAddress("123");
    driver.wait(1);
    EXPECT_EQ(account()["bag"][kCoin].integer(), 2400);
    // The player can exchange it only once a month.
    EXPECT_FALSE(App::matchesPattern("*小熊玩偶*", driver.text("snakeCarnivalShop")));
    const Json id = account()["carnival"]["orders"][0]["id"];
    // Makes the order older instead of moving the clock, so nothing else in the account ages. The
    // steps add up: 1 hour is within the review, 1 + 21 = 22 is on the way, and 22 + 30 = 52 is
    // past the 2 + 48 = 50 hours at which the parcel has arrived.
    auto letHoursPass = [&](int64_t hours) {
        change([&](Json& account) {
            account.ensure("carnival").ensure("orders").item(0).addTo("time", -hours * kHour / 1000);
        });
    };
    auto ordersOfType = [&](int type) {
        return ask("carnival_exchangeList", {{"type", type}, {"page", 1}, {"pageSize", 20}})["data"]["list"];
    };
    // Status 0 is in review, 1 on its way and 5 received. The server derives the first two from
    // the age of the order, so asking again is enough to see a change.
    EXPECT_EQ(ordersOfType(2)[0]["status"].integer(), 0);
    // There is nothing to track before the parcel has been sent, which the server tells with 211.
    EXPECT_EQ(ask("carnival_getLogistics", {{"order_id", id}})["code"].integer(), 211);
    letHoursPass(1);
    const Json address{{"order_id", id}, {"mobile", "1"}, {"real_name", "小蛇"}, {"address", "月亮"}};
    // A name of blanks counts as missing. The address is copied first, so that the valid one stays
    // as it is for the next requests.
    EXPECT_EQ(ask("carnival_editInfo", Json(address).set("real_name", " "))["code"].integer(), 101);
    EXPECT_EQ(ask("carnival_editInfo", address)["code"].integer(), 0);
    // Changing the address neither ends the review nor refuses the order.
    EXPECT_EQ(ordersOfType(2)[0]["status"].integer(), 0);
    letHoursPass(21);
    EXPECT_EQ(ordersOfType(2)[0]["status"].integer(), 1);
    // The review has ended, so the address is fixed. The next line gets the same code for the
    // opposite reason: the parcel can't be confirmed before it has arrived.
    EXPECT_EQ(ask("carnival_editInfo", address)["code"].integer(), 203);
    EXPECT_EQ(ask("carnival_confirmReceipt", {{"order_id", id}})["code"].integer(), 203);
    const Json logistics = ask("carnival_getLogistics", {{"order_id", id}})["data"];
    EXPECT_EQ(logistics["logistics_info"].size(), 2U);
    EXPECT_EQ(logistics["status_detail"], "TRANSPORT");
    // The newest entry comes first. The times are compared as texts, which works as long as their
    // format sorts in the order of time.
    EXPECT_GT(logistics["logistics_info"][0]["datetime"].text(), logistics["logistics_info"][1]["datetime"].text());
    letHoursPass(30);
    EXPECT_EQ(ask("carnival_confirmReceipt", {{"order_id", id}})["code"].integer(), 0);
    EXPECT_EQ(ordersOfType(1)[0]["status"].integer(), 5);
}

// The list shows the address to which the parcel really goes. The form may have been closed before the reply, or the
// parcel may have left before the change.
TEST_F(CarnivalTest, ShowsTheRealAddressOfAParcel) {
    // Puts the order straight into the account, which spares the exchange. It has no status: being
    // made now, it counts as in review.
    change([&](Json& account) {
        account.ensure("carnival")
            .ensure("orders")
            .push({{"id", 7},
                   {"tradeName", "小熊玩偶"},
                   {"time", Clock::millis() / 1000},
                   {"real_name", "小蛇"},
                   {"mobile", "13800000000"},
                   {"address", "荷塘区柳树街1号"}});
    });
    open(6);
    EXPECT_EQ(play("delay carnival_editInfo 1"), "");
    tap("btn_edit");
    driver.wait(1);
    fillInAddress("13800000000");
    // Less than the delay of one second, so the form goes while its request is under way. The list
    // behind it must still take over the new street from the reply.
    driver.wait(0.2);
    MainScene::root()->find("snakeCarnivalModifyAddr")->remove();
    driver.wait(2);
    EXPECT_EQ(play("expect text snakeCarnivalOrderHistory *审核中*月亮路8号*"), "");

    // Three hours are past the review of two, but the open list hasn't been told and still offers
    // the button. That is how a change can come too late.
    change([](Json& account) { account.ensure("carnival").ensure("orders").item(0).addTo("time", -3 * kHour / 1000); });
    tap("btn_edit");
    driver.wait(1);
    // Another number than before, so that the check below can tell the refused address from the
    // one that holds.
    fillInAddress("13900000000");
    EXPECT_EQ(play(toast(LG::ordertip::jlbxxxg)), "");
    driver.wait(2);
    tap("snakeCarnivalModifyAddr/btn_close");
    // After the refusal the list has to show the order as it now stands: on its way, with the
    // earlier number and without the button.
    EXPECT_EQ(play("expect text snakeCarnivalOrderHistory *发货中*13800000000*"), "");
    EXPECT_FALSE(driver.shown("btn_edit"));

    // Three codes have a text of their own. Code 7 stands in for the rest, which share a general
    // one.
    for (const auto& [reply, expectation] :
         {std::pair{R"(reply carnival_getLogistics {"code": 202})", "expect text TipPanel 没有找到这个订单"},
          {R"(reply carnival_getLogistics {"code": 211})", "expect text TipPanel 包裹还没有寄出"},
          {R"(reply carnival_getLogistics {"code": 210})", "expect text TipPanel 快递公司还没有消息*"},
          {R"(reply carnival_getLogistics {"code": 7})", "expect text TipPanel 物流查询失败*"}})
        playAll({"wait 3", reply, "tap btn_logistics", expectation, "tap snakeCarnivalLogistics/btn_close"});
}

// One order is on its way. One was rejected because of a wrong address, which the player may correct. One has been
// received.
TEST_F(CarnivalTest, ShowsTheStateOfEachOrder) {
    Json orders = Json::list();
    for (int status : {1, 4, 5})
        orders.push({{"id", status}, {"status", status}, {"is_edit", 1}, {"tradeName", "好物"}});
    app.runOnServer([&](LocalServer& server) {
        // The script answers whatever type is asked for, so both tabs get the same three orders.
        server.script("carnival_exchangeList", {.action = ServerScript::Action::reply, .body = ok({{"list", orders}})});
    });
    open(6);
    playAll({"expect text page_1 好物 发货中 *确认收货 好物 已拒绝 *好物 已拒绝 *",
             "tap snakeCarnivalOrderHistory/tab_2",
             "expect text page_2 好物 收货人*好物 已拒绝 *修改地址 好物 已完成 *"});
}

// The coins are changed at the server behind the game's back, to imitate a charge of which no
// reply tells. After the failure the game can't know whether it has paid, so it has to load the
// number instead of keeping 200.
TEST_F(CarnivalTest, LoadsTheCoinsAgainAfterALostReply) {
    setCoins(200);
    open(3);
    app.runOnServer([](LocalServer& server) {
        // Fails one time, so that the requests that follow can get through.
        server.script("carnival_orderExchange", {.action = ServerScript::Action::fail, .times = 1});
    });
    setCoins(130);  // the server has charged 70 coins, but its reply is lost
    tap("item_6");
    tap("Button_confirm");
    driver.wait(1);
    EXPECT_EQ(driver.text("Text_myHpGold"), "130");
}

// An offer whose exchange got no answer keeps its place. Otherwise, the player's next tap would hit another offer and
// pay for that.
TEST_F(CarnivalTest, KeepsAnUnansweredOfferInItsPlace) {
    setCoins(3780);  // just enough for both
    open(3);
    // With "lose", the server carries out the exchange and the answer is dropped, unlike "fail".
    // So both offers are paid here, while the game hears of neither.
    playAll({"lose carnival_orderExchange", "tap item_6", "tap Button_confirm", "wait 1", "tap item_2",
             "tap Button_confirm", "wait 1"});
    fillInAddress("123");
    // Both offers have been paid, as the 0 coins show, and still stand where they were tapped. The
    // clear lets later answers through.
    playAll({"wait 5", "clear", "expect text item_6 *泡澡小鸭皮肤*180*", "expect text item_2 *小熊玩偶*",
             "expect text Text_myHpGold 0"});
    const double diamonds = PD::user.diamond;
    // An exchange that does get its answer in between must not move the two unanswered offers
    // either.
    playAll({"tap item_8", "tap Button_confirm", "wait 1", "expect text rewardPanel3 *惊喜礼包*", "key back"});
    // The back key may have closed the panel already, hence the check. If it were left, it would
    // lie over the next taps.
    if (Node* award = MainScene::root()->find("rewardPanel3")) award->remove();
    EXPECT_EQ(PD::user.diamond, diamonds - 60);

    // With 0 coins left, both exchanges are repeated and must succeed, because the server charged
    // them the first time. The form needs no typing now, as it remembers the address. Once item_2
    // has its answer and leaves the list, the skin moves up from item_6 to item_5.
    playAll({"tap Button_tab_4", "tap Button_tab_3", "tap item_2", "tap Button_confirm", "wait 1",
             "tap snakeCarnivalModifyAddr/Panel_shengming", "tap snakeCarnivalModifyAddr/btn_confirm",
             toast(LG::carnival::changeItemSuccessTip).c_str(), "wait 3", "expect text item_5 *泡澡小鸭皮肤*",
             "tap item_5", "tap Button_confirm", "wait 0.5", "expect text GetSkinPanel *泡澡小鸭*",
             "expect text Text_myHpGold 0"});
    playAll({"wait 4", "expect text Text_myHpGold 0", "expect sums"});
    EXPECT_FALSE(App::matchesPattern("*泡澡小鸭皮肤*", driver.text("snakeCarnivalShop")));
    // 3780 - 180 - 3600 = 0, and one order for the parcel: the repeated requests have neither
    // charged nor ordered again.
    EXPECT_EQ(account()["bag"][kCoin].integer(), 0);
    EXPECT_EQ(account()["carnival"]["orders"].size(), 1u);
}

TEST_F(CarnivalTest, KeepsAddressesPrivate) {
    setCoins(6000);
    std::string log;
    // The sink writes into a local variable, so it has to be taken off again before the test ends.
    Log::setSink([&](std::string_view line) { log += line; });
    SET::SHOW_LOG = true;
    open(3);
    tap("item_2");
    tap("Button_confirm");
    driver.wait(1);
    fillInAddress("13812345678");
    driver.wait(1);
    tap("Button_tab_6");
    driver.wait(1);
    // The players themselves do see their full number. It is the log that must not hold it.
    EXPECT_EQ(play("expect text snakeCarnivalOrderHistory *13812345678*"), "");
    SET::SHOW_LOG = false;
    Log::setSink({});
    // Shows that the exchange was logged at all. Without this, an empty log would pass the next
    // check, too.
    EXPECT_TRUE(App::matchesPattern("*<carnival_orderExchange> send data:*", log));
    for (const char* secret : {"13812345678", "月亮路"}) EXPECT_EQ(log.find(secret), std::string::npos) << secret;
    // The key contains the account's id, so two accounts on one phone don't fill in each other's
    // address.
    const std::string key = "carnival_addr_" + PD::user.accid;
    EXPECT_EQ(Json::parse(Storage::text(key))["phone"].text(), "13812345678");
}

TEST_F(CarnivalTest, ClaimsPointsOnceAndShowsThemInTheRanking) {
    open(2);
    EXPECT_EQ(driver.text("Image_myRankBg/txt_score"), "0");
    // Completes the first task at the server, without playing a match.
    change([](Json& account) { account.ensure("endless").addTo("played", 1); });
    EXPECT_EQ(ask("carnival_taskReward", {{"taskId", 1}})["data"]["addScore"].integer(), 20);
    // The claim didn't go through the page, so another tab is chosen and then the ranking again,
    // to make it load the new score.
    tap("Button_tab_4");
    tap("Button_tab_2");
    driver.wait(1);
    EXPECT_EQ(driver.text("Image_myRankBg/txt_score"), "20");
    // The first task has been claimed and the sixth isn't done. Both claims are refused, and the
    // score stays at 20.
    EXPECT_NE(ask("carnival_taskReward", {{"taskId", 1}})["code"].integer(), 0);
    EXPECT_NE(ask("carnival_taskReward", {{"taskId", 6}})["code"].integer(), 0);
    EXPECT_EQ(ask("carnival_reakPage")["data"]["selfScore"].integer(), 20);
}

// The first place also wins the grand prize. The server pays the prizes once, at the first login after the points have
// ended.
TEST_F(CarnivalTest, PaysTheRankingWhenThePointsHaveEnded) {
    change([](Json& account) {
        // Enough points for the first place. They have to be added while the points still count,
        // before phase 2 ends them.
        addScore(account, "carnival", 1'000'000, Clock::millis());
        account.ensure("carnival").set("phase", 2);
        // Leaves the player without the grand prize, so that it can be won as a skin.
        account.ensure("skins").set("owned", Json::list({1}));
    });
    const Json reward = ask("userInfo")["data"]["carnival"]["reward"];
    // Two prizes: the 5000 coins of the first place and the skin.
    EXPECT_EQ(reward["prop"].size(), 2U) << reward.dump();
    EXPECT_EQ(account()["bag"][kCoin].integer(), 5000);
    EXPECT_TRUE(account()["skins"]["owned"].contains(16));
    // A second login brings no reward, so the prizes can't be collected twice.
    EXPECT_EQ(ask("userInfo")["data"]["carnival"]["reward"].size(), 0U);
    EXPECT_EQ(ask("carnival_carnivalWallet", {{"type", 1}, {"page", 1}})["data"]["list"][0]["coin"].integer(), 5000);
    // The ranking can still be read after it has been paid, with the player's points in it.
    const Json places = ask("carnival_reakPage")["data"]["rankList"];
    EXPECT_EQ(places[0]["score"], 1'000'000);
    EXPECT_LT(places[1]["score"].integer(), 1'000'000);
}

// A player may log in weeks later, perhaps after a month in which he won no points.
struct CarnivalMonths : ServerFixture, testing::WithParamInterface<int> {};
// The second absence is 31 days longer than the first, so it takes in one more month, without
// points.
INSTANTIATE_TEST_SUITE_P(Away, CarnivalMonths, testing::Values(17, 48));
TEST_P(CarnivalMonths, AreAllPaidAtALaterLogin) {
    addScore(account(), "carnival", 1'000'000, now);
    // Has to lead into the next month. If both scores fell into the same one, there would be a
    // single prize of 5000 instead of two.
    now += 20 * kDay;
    addScore(account(), "carnival", 1'000'000, now);
    now += GetParam() * kDay;
    ask("userInfo", {{"afresh", true}});
    // The logins pay one month at a time: 5000, then 5000 more, and a third login adds nothing.
    for (int coins : {5000, 10'000, 10'000}) {
        ask("userInfo");
        EXPECT_EQ(itemCount(TM::ID_HAPPYCOIN), coins);
    }
}

TEST_F(CarnivalTest, ShowsExchangeNoticesOneAfterTheOther) {
    open(1);
    auto strip = driver.node("noticeBg");
    EXPECT_EQ(strip->children().size(), 1u);
    const std::string first = driver.text("noticeBg");
    // Stops the test if no second notice comes, since the next lines read the second child.
    ASSERT_TRUE(driver.waitUntil([&] { return strip->children().size() == 2; }, 20));
    // The first notice ends to the left of where the second begins, so they don't overlap while
    // both move through the strip.
    EXPECT_LT(strip->children()[0]->box().right(), strip->children()[1]->box().x);
    EXPECT_TRUE(App::matchesPattern(first + " 恭喜 * 兑换了 *", driver.text("noticeBg"))) << driver.text("noticeBg");
}

TEST_F(CarnivalTest, AddsAWishToTheTotal) {
    open(5);
    // Reads the number from the shown text, so what the player sees is compared, not a value in
    // memory.
    const auto shownWishes = [this] { return Json(driver.text("snakeCarnivalWish/item_2/Text_count")).integer(); };
    const int64_t before = shownWishes();
    tap("snakeCarnivalWish/item_2");
    driver.wait(1);
    EXPECT_EQ(shownWishes(), before + 1);
    // The server counts its list from 0, so item_2 is entry 1 there.
    EXPECT_EQ(ask("carnival_treviFountain")["data"]["wishGoods"][1]["totalWish"], before + 1);
}

TEST_F(CarnivalTest, CountsOnlyAcceptedWishes) {
    open(5);
    // Taken from the economy's settings, so the test still holds when the number of daily wishes
    // changes. The texts below read it by reference and follow each decrease; at 0 they change to
    // another sentence.
    int64_t left = Economy::amount("carnival.wishes");
    const auto expectedText = [&] {
        return AM::formatText(left ? LG::carnival::wishNumberTip : LG::carnival::haveNoWishTimes, {left});
    };
    // A refused wish must not use up one of the day's, so the text stays as it was.
    playAll({R"(reply carnival_makeWish {"code": 7, "message": "许愿池满了"})", "tap item_2", "wait 1", "clear"});
    EXPECT_EQ(driver.text("Text_todayTimes"), expectedText());
    while (left) {
        // The last wish goes to another item, which shows that the day's limit is shared by the
        // items.
        tap(left == 1 ? "item_7" : "item_2");
        driver.wait(1);
        --left;
        EXPECT_EQ(driver.text("Text_todayTimes"), expectedText());
    }
    EXPECT_FALSE(driver.shown("Button_tab_5/Image_redPoint"));
}

TEST_F(CarnivalTest, ClosesRankingAndTasksWhenThePointsHaveEnded) {
    open(1);
    EXPECT_TRUE(driver.shown("Button_tab_5/Image_redPoint"));  // the player has wishes left
    change([](Json& account) { account.ensure("carnival").set("phase", 2); });
    // The phase was changed at the server alone. A new day makes the open window load it.
    Events::dispatch(TM::NEW_DAY);
    driver.wait(1);
    for (const char* dot : {"Button_tab_5/Image_redPoint", "btn_exchangeItem/redpoint"})
        EXPECT_FALSE(driver.shown(dot)) << dot;
    // The window opened at its first tab; now that the points have ended, the shop is shown in its
    // stead.
    EXPECT_TRUE(driver.shown("snakeCarnivalShop"));
    for (const char* tab : {"Button_tab_2", "Button_tab_4"}) {
        tap(tab);
        EXPECT_EQ(play("expect text TipPanel 积分赛已结束*"), "");
        EXPECT_TRUE(driver.shown("snakeCarnivalShop"));
        // Lets the tip go, so that the one for the second tab is its own.
        driver.wait(3);
    }
}

// The server lists six places, but only four players. The ranges of the rewards come in any order, and some as texts.
TEST_F(CarnivalTest, ShowsRewardRangesInAnyOrderAndPlacesWithoutPlayers) {
    const Json player{{"accid", "7"}, {"nickname", "芋圆波波"}, {"score", 70}};
    // Place 5, the player's own, lies in the range from 4 to 5 and wins 8 coins. It must be found
    // although that range comes first and its limits are texts.
    const Json rewards = Json::list({Json{{"rank", Json::list({"4", "5"})}, {"carnivalCoin", 8}},
                                     Json{{"rank", Json::list({"6", "1000000000"})}, {"carnivalCoin", 5}},
                                     Json{{"rank", Json::list({2, 3})}, {"carnivalCoin", 30}}});
    app.runOnServer([&](LocalServer& server) {
        server.script("carnival_reakPage", {.action = ServerScript::Action::reply,
                                            .body = ok({{"totalNum", 6},
                                                        {"curRank", 5},
                                                        {"selfScore", 65},
                                                        {"rewardList", rewards},
                                                        {"rankList", Json::list({player, player, player, player})}})});
    });
    open(2);
    // Place 6 has no player but keeps its reward of 5, with a dash for the score. It is the last
    // of six, so the list has no further cell.
    playAll({"expect text Node_rank_1 *虚位以待*", "expect text Node_rank_2 *芋圆波波*30*",
             "expect text ListView_rank *芋圆波波*70*8*", "expect text ListView_rank *6*虚位以待*-*5*",
             "expect no ListView_rank/cell_3", "expect text Image_myRankBg 5 *65 8"});
}
}  // namespace
