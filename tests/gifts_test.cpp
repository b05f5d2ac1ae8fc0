// Tests gifts on the profile: from the bag or paid, several in a row, and without enough money.
#include <gmock/gmock.h>

#include "engine/widgets/Widgets.h"
#include "server/Residents.h"
#include "src/base/hub/TagMg.h"
#include "src/features/shop/Catalogues.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Machine.h"
#include "src/player/State.h"
#include "tests/logged_in.h"
#include "tests/test_client.h"

namespace {
// The tests send gifts through the same event as the gift picker, or by tapping the picker itself,
// and compare three places: the account on the server, the money and bag that the game holds, and
// what the windows show. The helpers set or read both sides, because a change made on the server
// isn't seen by the game until it loads the data again. Sending is asynchronous, so each check
// needs a wait after the event. Several tests depend on exact timing, since a combo lasts three
// seconds and gifts can expire.
constexpr int kLike = 40000, kLollipop = 40001, kIceCream = 40003, kCake = 40004,
              kTitleBox = 40101;  // prices: 500 gold, 500 gold, 10 diamonds, 60 diamonds, not for sale
// The code with which a scripted server refuses a gift that follows too soon.
constexpr int kTooFast = -1011;

struct Gifts : LoggedIn {
    const std::string other = Resident{7}.accid();
    void openProfile(const std::string& accid) {
        AM::openUserInfoPanel(accid);
        driver.wait(1);
    }
    // Sends a gift as the gift picker does.
    void send(int id, int num, int costType = 2, int price = 500) {
        // A costType of 1 pays in diamonds, 2 in gold, and 3 marks a gift that is not for sale.
        // The price in "pram" is for one piece, so three ice creams at 10 cost 30 diamonds.
        Events::dispatch(
            TM::UPDATE_SEND_GIFT,
            Json{{"id", id}, {"num", num}, {"costType", costType}, {"pram", price}, {"from", 1}, {"accid", other}});
    }
    // Checks the money on the server and in the game.
    void expectMoney(int64_t gold, int64_t diamonds) {
        EXPECT_EQ(account()["wallet"]["gold"], gold);
        EXPECT_EQ(account()["wallet"]["diamonds"], diamonds);
        EXPECT_EQ(PD::user.coin, double(gold));
        EXPECT_EQ(PD::user.diamond, double(diamonds));
    }
    // Sets both sides at once. If only the server were changed, the game would go on deciding with
    // the old amounts.
    void setMoney(int64_t gold, int64_t diamonds) {
        change([&](Json& account) { account.ensure("wallet").set("gold", gold).set("diamonds", diamonds); });
        PD::setCoin(double(gold));
        PD::setDiamond(double(diamonds));
    }
    // One gift can have several entries, for example two that expire and five that don't, so their
    // numbers are added up. This is the game's view of the bag, not the server's.
    int inBag(int id) {
        int64_t num = 0;
        for (const Json& entry : PD::bagGiftData)
            if (entry["id"] == id) num += entry["num"].integer();
        return int(num);
    }
    int charmOf(const std::string& accid) {
        int charm = 0;
        // The account belongs to the server, so it is read inside runOnServer. The result is used
        // right after the call, which relies on the lambda having finished by then.
        app.runOnServer(
            [&](LocalServer& server) { charm = int(server.account(accid)["user"]["charm_value"].integer()); });
        return charm;
    }
};

TEST_F(Gifts, OpensAShopIfTheMoneyIsShort) {
    openProfile(other);
    // Each amount is one short: a like costs 500 gold, and three ice creams cost 30 diamonds.
    setMoney(499, 29);
    const int lollipops = inBag(kLollipop), charm = charmOf(other);
    // Starts the count of sent requests afresh, so that the zero below covers only the gifts of
    // this test.
    countSent();
    send(kLike, 1);
    send(kLike, 1);
    // One more than the bag holds, so one piece would have to be bought for 500 gold. The gift is
    // refused as a whole and the bag's own pieces stay.
    send(kLollipop, lollipops + 1);
    send(kIceCream, 3, 1, 10);
    driver.wait(3);
    EXPECT_EQ(countSent()["link sendGift"], 0);
    EXPECT_FALSE(driver.shown("SendGiftPanel"));
    expectMoney(499, 29);
    EXPECT_TRUE(driver.shown("ActCenterPanel"));  // a way to get gold
    // Of the four refused gifts only the lack of gold has opened a shop so far. The same ice
    // creams sent again later open the one for diamonds.
    EXPECT_FALSE(driver.shown("BuyDiamondPanel"));
    EXPECT_EQ(charmOf(other), charm);
    send(kIceCream, 3, 1, 10);
    driver.wait(1.5);
    EXPECT_TRUE(driver.shown("BuyDiamondPanel"));
    for (const char* shop : {"BuyDiamondPanel", "ActCenterPanel"}) driver.node(shop)->remove();

    // A gift that is not for sale can only come from the bag.
    send(kTitleBox, 1, 3, 0);
    driver.wait(1);
    EXPECT_EQ(countSent()["link sendGift"], 0);
    change([](Json& account) { account.ensure("bag").set(std::to_string(kTitleBox), 1); });
    // The game learns of the box added on the server only by asking for the bag again.
    AM::getBagGiftList();
    driver.wait(0.5);
    send(kTitleBox, 1, 3, 0);
    driver.wait(1);
    EXPECT_EQ(inBag(kTitleBox), 0);
    expectMoney(499, 29);
    // With one more gold, the player can buy the last lollipop. Those in the bag cost nothing.
    setMoney(500, 29);
    // The bag covers all but one piece, and that one takes the gold from 500 to 0.
    send(kLollipop, lollipops + 1);
    driver.wait(1);
    expectMoney(0, 29);
    EXPECT_EQ(inBag(kLollipop), 0);
}

TEST_F(Gifts, KeepsTheComboAfterSendingTooFast) {
    openProfile(other);
    setMoney(5000, 0);
    send(kLike, 1);
    send(kLike, 1);  // too fast
    driver.wait(0.5);
    // Only one of the two likes is paid: 5000 - 500 = 4500.
    expectMoney(4500, 0);
    EXPECT_EQ(driver.text("Text_lianji"), "×1");
    driver.wait(2);
    app.script("sendGift", {.body = {{"code", kTooFast}, {"message", "太快"}}});
    ASSERT_TRUE(driver.tap("giveGiftBtn")) << driver.why();
    // The next tap comes about 4.5 seconds after the first gift, longer than a combo lasts. It
    // still counts as a combo because the refused tap at 2.5 seconds has started the time again.
    driver.wait(2);  // the combo's three seconds have started again
    app.clearScripts();
    ASSERT_TRUE(driver.tap("giveGiftBtn")) << driver.why();
    driver.wait(0.5);
    expectMoney(4000, 0);
    // The refused tap neither costs gold nor raises the count, so this is the second gift and not
    // the third.
    EXPECT_EQ(driver.text("Text_lianji"), "×2");
    driver.wait(6);
    EXPECT_TRUE(driver.shown("SendGiftPanel"));  // opens after the combo
}

TEST_F(Gifts, SendsExpiringGiftsFirst) {
    change([](Json& account) {
        const int64_t now = Clock::millis() / 1000;
        // The limits are in seconds of the game's clock. The ice creams run out during this test's
        // first waits, while the two lollipops last long enough to be sent.
        account.set("timedItems", Json::list({{{"id", kLollipop}, {"num", 2}, {"limit", now + 40}},
                                              {{"id", kIceCream}, {"num", 4}, {"limit", now + 6}}}));
        account.ensure("bag").set(std::to_string(kLollipop), 5);
    });
    AM::getBagGiftList();
    openProfile(other);
    // Two that expire and five that don't.
    EXPECT_EQ(inBag(kLollipop), 7);
    EXPECT_EQ(inBag(kIceCream), 4);
    ASSERT_TRUE(driver.tap("giveGiftBtn")) << driver.why();
    driver.wait(0.5);
    ASSERT_TRUE(driver.tap("SendGiftPanel/tab_2")) << driver.why();
    driver.wait(6);
    EXPECT_EQ(inBag(kIceCream), 0);  // expired while the picker is open
    EXPECT_EQ(driver.text("SendGiftPanel").find("冰淇淋"), std::string::npos);
    ASSERT_TRUE(driver.tap("SendGiftPanel/btn_close")) << driver.why();
    const double gold = PD::user.coin;
    send(kLollipop, 3);
    driver.wait(1);
    // Three of seven are sent: both expiring ones and one from the bag, which leaves 4 in the bag
    // and 0 in the timed entry.
    EXPECT_EQ(inBag(kLollipop), 4);
    EXPECT_EQ(account()["bag"][std::to_string(kLollipop)], 4);
    EXPECT_EQ(PD::user.coin, gold);
    EXPECT_EQ(account()["timedItems"][0]["num"], 0);
    // By now the lollipops' 40 seconds are over too. Had the lasting ones been sent first, only 5
    // - 3 = 2 would be left here.
    driver.wait(60);
    AM::getBagGiftList();
    driver.wait(1);
    EXPECT_EQ(inBag(kLollipop), 4);
}

TEST_F(Gifts, PutsExtraItemsIntoTheBag) {
    openProfile(other);
    const int lollipops = inBag(kLollipop);
    ASSERT_EQ(inBag(kIceCream), 0);
    const Json extra = Json::list({{{"id", kLollipop}, {"num", 2}}, {{"id", kIceCream}, {"num", 3}}});
    // The reply is scripted for one request and carries two kinds of extra items, one that the bag
    // may hold already and one that it doesn't. Numbers are added to what is there, not set.
    app.script("sendGift", {.body = {{"code", 0}, {"data", {{"propId", kLike}, {"prop", extra}}}}, .times = 1});
    send(kLike, 1);
    driver.wait(1);
    EXPECT_EQ(inBag(kLollipop), lollipops + 2);
    EXPECT_EQ(inBag(kIceCream), 3);
}

TEST_F(Gifts, ListsAGiftToOneselfAsReceivedAndGiven) {
    openProfile("");
    const int charm = charmOf(PD::user.accid);
    countSent();
    Events::dispatch(
        TM::UPDATE_SEND_GIFT,
        Json{{"id", kCake}, {"num", 2}, {"costType", 1}, {"pram", 60}, {"from", 1}, {"accid", PD::user.accid}});
    driver.wait(2);
    // Each cake brings 66 charm, so two bring 132, counted once even though giver and receiver are
    // the same.
    EXPECT_EQ(charmOf(PD::user.accid), charm + 2 * 66);
    EXPECT_EQ(driver.text("charmText"), std::to_string(charm + 2 * 66));
    EXPECT_EQ(countSent()["game " + std::to_string(Messages::SendSysMsg)], 0);  // no notice to other players
    ASSERT_TRUE(driver.tap("recodeBtn")) << driver.why();
    for (const char* tab : {"tab_1", "tab_2"}) {
        driver.tap(std::string("GiftHistoryPanel/") + tab);
        driver.wait(0.5);
        EXPECT_EQ(driver.text("GiftHistoryPanel/cell_0/num"), "×2") << tab;
        // Both tabs hold a single entry of two cakes, not two entries of one.
        EXPECT_FALSE(driver.shown("GiftHistoryPanel/cell_1")) << tab;
    }
}

// The receiver is a second client of the same server.
TEST_F(Gifts, NotifiesTheReceiver) {
    std::unique_ptr<TestClient> receiver;
    // The client works on the server object, so it is made inside runOnServer, and is destroyed
    // there as well at the end of the test.
    app.runOnServer([&](LocalServer& server) {
        receiver = std::make_unique<TestClient>(server, Channel::game);
        receiver->logIn("friend");
    });
    driver.wait(0.5);
    openProfile("friend");
    const int charm = charmOf("friend");
    Events::dispatch(TM::UPDATE_SEND_GIFT,
                     Json{{"id", kCake}, {"num", 1}, {"costType", 1}, {"pram", 60}, {"from", 1}, {"accid", "friend"}});
    driver.wait(2);
    EXPECT_GT(charmOf("friend"), charm);
    EXPECT_EQ(driver.text("charmText"), std::to_string(charmOf("friend")));
    int notices = 0;
    for (const auto& [id, body] : receiver->messages)
        if (id == Messages::SendSysMsg) notices += Json::parse(body["msg"].text())["data"]["giftId"] == kCake;
    EXPECT_EQ(notices, 1);
    app.runOnServer([&](LocalServer&) { receiver.reset(); });
}

// After a gift, the picker opens again, but not over another tab.
TEST_F(Gifts, ReopensThePickerOnlyOnItsTab) {
    for (int tab : {1, 3}) {
        openProfile(other);
        send(40005, 1, 1, 300);
        // The tab is changed while the combo is still running. The 8 seconds that follow are
        // enough for it to end and for the picker to open again.
        driver.wait(0.2);
        driver.tap("UserInfoPanel/tab_" + std::to_string(tab));
        driver.wait(8);
        EXPECT_EQ(driver.shown("SendGiftPanel"), tab == 1);
        Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
    }
}

// The typed number replaces the old one, wherever the player has tapped the field. It counts even if the player taps
// the button while still typing.
TEST_F(Gifts, SendsTheTypedNumber) {
    setMoney(100000, 0);
    openProfile(other);
    struct Case {
        const char* typed;
        int64_t sent;
        int plusTaps = 0;  // before the number is typed
    };
    // Zero and negative numbers become 1. In the last two cases the plus button has changed the
    // field before, so typing 7 must send 7 and not a number with old digits left in it.
    for (const Case& c : {Case{"5", 5}, {"0", 1}, {"-3", 1}, {"7", 7, 11}, {"12", 12, 10}}) {
        // Clears the receiver's list, so that each round finds exactly its own gift in it.
        app.runOnServer([&](LocalServer& server) { server.account(other).erase("gifts"); });
        ASSERT_TRUE(driver.tap("giveGiftBtn")) << driver.why();
        driver.wait(1);
        for (int i = 0; i < c.plusTaps; ++i) driver.tap("SendGiftPanel/btn_more");
        ASSERT_TRUE(driver.type("SendGiftPanel/number", c.typed)) << driver.why();
        // Nothing confirms the typed text before this tap, so the button itself has to take over
        // the number.
        ASSERT_TRUE(driver.tap("Button_send")) << driver.why();
        driver.wait(1);
        Json received;
        app.runOnServer([&](LocalServer& server) { received = server.account(other)["gifts"]["received"]; });
        ASSERT_EQ(received.size(), 1u) << c.typed;
        EXPECT_EQ(received[0]["propNum"], c.sent) << c.typed;
        Events::dispatch(TM::UPDATE_REMOVE_USERINFO);
        openProfile(other);
    }
}

TEST_F(Gifts, ShowsTheChosenGiftInTheSpotlight) {
    Panels::open("SendGiftPanel", {{"accid", other}});
    driver.wait(0.5);
    // The cast to a reference throws if the node is not an Image, which fails the test.
    auto picture = [this](const std::string& name) { return dynamic_cast<Image&>(*driver.node(name)).picture(); };
    // The first of the two cells costs gold and the other diamonds. A cell's number is also the
    // index of its gift in PD::giftData.
    for (const auto& [place, money] : {std::pair{1, "kit/icon-coin"}, {4, "kit/icon-diamond"}}) {
        const std::string cell = "SendGiftPanel/cell_" + std::to_string(place);
        ASSERT_TRUE(driver.tap(cell)) << driver.why();
        EXPECT_EQ(picture("SendGiftPanel/hero"), "gift-large_" + PD::giftData[size_t(place)]["id"].text());
        EXPECT_EQ(picture(cell + "/coin"), money);
    }
}
}  // namespace
