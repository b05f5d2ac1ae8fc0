// Tests the shop for revive cards. Even if replies are late or lost, or the player taps again, the game must show what
// the server has in its account.
#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/bag/Bag.h"
#include "tests/logged_in.h"
#include "tests/toast.h"

namespace {
// Each test begins logged in, with the panel open and the request counter emptied. The tests then
// compare two views of the same wealth: shownBalance() reads what the client holds,
// accountBalance() reads what the server has stored. A purchase is right when both have moved by
// the same amount.
class ReviveShop : public LoggedIn {
protected:
    ReviveShop() { open(); }
    void open() {
        Panels::open("revivePanel");
        driver.wait(1);
        // countSent() returns what was sent since its previous call, so this call drops the
        // requests of the login and of opening the panel.
        countSent();
    }
    // Finds the cancel button, not the panel itself. The tests that remove the panel go two
    // parents up from here, so a change in the nesting of the button breaks them.
    Node* shop() { return MainScene::root()->find("btn_cancel"); }
    struct Balance {
        double diamonds, cards;
        bool operator==(const Balance&) const = default;
        // GoogleTest finds this function through the argument's type and uses it in failure
        // messages, which would otherwise show raw bytes.
        friend void PrintTo(const Balance& balance, std::ostream* out) {
            *out << balance.diamonds << " diamonds, " << balance.cards << " cards";
        }
    };
    Balance shownBalance() { return {PD::user.diamond, double(BD::GetBackpackCountByItemId(TM::ID_REVIVECARD))}; }
    // The bag is keyed by item id as text, hence the to_string.
    Balance accountBalance() {
        const Json mine = account();
        return {mine["wallet"]["diamonds"].number(), mine["bag"][std::to_string(TM::ID_REVIVECARD)].number()};
    }
};

// In each case the player taps three times while one request is open. One request may leave the
// client, and both balances must change by one purchase.
TEST_F(ReviveShop, ChargesAndGrantsOnce) {
    const Json& offers = Economy::at("reviveCards");
    const double price = offers[1]["diamonds"].number();
    // The table counts offers from 0 but the buttons count from 1: offers[1] is the offer behind
    // "offer_2", and cards(0) belongs to "offer_1".
    const auto cards = [&](int offer) { return double(goodsIn(offers[offer]["goods"].text()).props[0].num); };
    struct {
        const char *name, *button, *link;
        Json reply;  // replaces the server's reply
        bool closes;
        Balance change;
    } cases[] = {
        {"diamonds, late", "offer_2/btn_diamond", "exchange", {}, false, {-price, cards(1)}},
        {"diamonds, the screen closed", "offer_2/btn_diamond", "exchange", {}, true, {-price, cards(1)}},
        {"diamonds, the reply lost", "offer_2/btn_diamond", "exchange", {{"code", -1}}, false, {-price, cards(1)}},
        {"an ad", "offer_1/btn_ad", "seeAdGetReward", {}, false, {0, cards(0)}}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.name);
        // The cases share one account, so the starting balance is read anew for each of them.
        const Balance before = accountBalance();
        ASSERT_EQ(shownBalance(), before);
        // The delay keeps the request open during the further taps and, in the second case, while
        // the panel is removed. An empty reply leaves the server's own answer in place.
        app.script(testCase.link, {ServerScript::Action::delay, testCase.reply, 2, 1});
        // A replaced reply means that the server's own reply got lost after it had changed the account.
        change([&](Json& account) {
            // Without a replaced reply the server books the purchase itself. Booking it here as
            // well would count it twice.
            if (!testCase.reply.exists()) return;
            account.ensure("wallet").addTo("diamonds", testCase.change.diamonds);
            account.ensure("bag").addTo(std::to_string(TM::ID_REVIVECARD), testCase.change.cards);
        });
        EXPECT_TRUE(driver.tap(testCase.button)) << driver.why();
        driver.wait(0.7);
        // The results of these two taps are ignored, because it doesn't matter whether a tap is
        // blocked or just has no effect. The count of requests below decides.
        driver.tap(testCase.button);
        driver.tap("offer_3/btn_diamond");
        driver.wait(0.5);
        if (testCase.closes) shop()->parent()->parent()->remove();
        // Long enough for the late reply and, if the reply was lost, for the client to catch up
        // with the account.
        driver.wait(20);
        EXPECT_EQ(countSent()[std::string("link ") + testCase.link], 1);
        EXPECT_EQ(accountBalance(),
                  (Balance{before.diamonds + testCase.change.diamonds, before.cards + testCase.change.cards}));
        EXPECT_EQ(shownBalance(), accountBalance());
        // An open reward popup would cover the buttons that the next case has to tap.
        if (driver.shown("rewardPanel3")) driver.tap("sureBtn");
        driver.wait(1);
        if (testCase.closes) open();
    }
}

// Compares the two balances just with each other, so the test does not depend on how many cards
// the offer contains.
TEST_F(ReviveShop, SellsCardsForMoney) {
    playAll({"tap offer_4/btn_money", "wait 1", "tap GreenBtn", toast(LG::buySuccess).c_str(), "wait 1"});
    EXPECT_EQ(shownBalance(), accountBalance());
}

TEST_F(ReviveShop, OpensTheDiamondShopIfDiamondsAreMissing) {
    // One diamond less than the price is the nearest amount that must fail. It is set in the
    // client alone, so the client has to notice the lack before it sends an exchange.
    PD::setDiamond(Economy::at("reviveCards")[1]["diamonds"].number() - 1);
    EXPECT_TRUE(driver.tap("offer_2/btn_diamond")) << driver.why();
    driver.wait(1);
    EXPECT_TRUE(driver.shown("ShopPanel"));
    EXPECT_EQ(countSent()["link exchange"], 0);
}

// Offers that are still available come first. When the waiting time of an offer is over, the shop loads the offers
// again.
TEST_F(ReviveShop, SortsAndReloadsTheOffers) {
    // The constructor has already opened the panel with the server's normal offers. It must go, so
    // that the scripted ones are loaded when the panel opens again.
    shop()->parent()->parent()->remove();
    app.runOnServer([](LocalServer& server) {
        server.script("getConf", {ServerScript::Action::reply, Json::parse(R"({"code": 0, "data": {
            "a": {"id": 1, "isOpen": "1", "type": 2, "limit": "5", "exchangeNum": 5, "cost": 90, "reward": "45001,10"},
            "b": {"id": 2, "isOpen": "1", "type": 1, "limit": "-1", "exchangeTime": 65, "reward": "45001,1"},
            "c": {"id": 3, "isOpen": "0", "type": 1, "limit": "-1"},
            "d": {"id": 4, "isOpen": "1", "type": 1, "limit": "3", "exchangeTime": 1, "reward": ""}}})"),
                                  0, 1});
    });
    Panels::open("revivePanel");
    driver.wait(0.5);
    auto text = [&](const char* offer, const char* name) {
        // The offers use the same names for their texts, so the search starts at the node of one
        // offer.
        return ByName(MainScene::root()->find(offer)).node<Text>(name)->text();
    };
    EXPECT_EQ(text("offer_2", "noteText"), "00:01:03后可领取");
    EXPECT_EQ(text("offer_1", "noteText"), "今日已兑换完");
    EXPECT_EQ(text("offer_4", "left"), "今日可领取 3");
    EXPECT_TRUE(driver.shown("offer_4/btn_ad"));
    EXPECT_FALSE(MainScene::root()->find("offer_3"));
    // Offer 4 can be taken now and offer 1 is used up (5 of 5), so 4 stands to the left of 1
    // although its id is higher.
    EXPECT_LT(MainScene::root()->find("offer_4")->x(), MainScene::root()->find("offer_1")->x());
    countSent();
    // The countdown showed 63 seconds at 0.5 s, so it ends about 63.5 s after opening. At 62 s
    // nothing may have been requested yet; 1.5 s later there must be exactly one request.
    driver.wait(61.5);
    EXPECT_EQ(countSent()["link getConf"], 0);
    driver.wait(1.5);
    EXPECT_EQ(countSent()["link getConf"], 1);
}
}  // namespace
