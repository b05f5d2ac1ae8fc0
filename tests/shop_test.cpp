// Tests the purchases of diamonds, the exchange of colourful diamonds, and the shop for families.

#include "src/features/shop/Shop.h"
#include "engine/text/TextField.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/TagMg.h"
#include "src/screens/shop/ConfirmBoxes.h"
#include "tests/logged_in.h"

namespace {
// The purchases run through the game, the phone and the server. The tests therefore compare the
// balance that the game shows with the one in the server's account.
class ShopTest : public LoggedIn {
protected:
    ShopTest() { playOn("huawei"); }
    // Colourful diamonds exist on two of the channels. The old list is cleared before loading, so
    // that packs of the previous channel can't be mistaken for the new ones, and the log starts
    // empty.
    void playOn(const std::string& channel) {
        PM.phoneType = Parameters::package(channel);
        PM.isColor = PM.isChannel("androidbase") || PM.isChannel("tiktok");
        PD::shopListData = {};
        AM::getShopList();
        driver.wait(1);
        app.sent();
    }
    void openShop() {
        tap("funcUp/diamond");
        driver.wait(1);
        app.sent();
    }
    Node* shop() { return MainScene::root()->find("ShopPanel"); }
    // Copied while the fixture is built, because PD::init() resets the player in the game while
    // the server's account stays the same.
    const std::string accid = PD::user.accid;  // also after another login
    // Asks the server, not the game. The result is written into a local variable by reference,
    // which works because runOnServer has run the function when it returns.
    int64_t balance(const char* currency) {
        int64_t balance = 0;
        app.runOnServer([&](LocalServer& server) { balance = server.account(accid)["wallet"][currency].integer(); });
        return balance;
    }
};

TEST_F(ShopTest, CreditsAPaymentOnceEvenIfTheScreenHasClosed) {
    struct {
        const char* description;
        // Seconds from the tap; 0: the screen stays open.
        double closedAfter;
        bool relogs;
        bool cancelled;
        // The server answers after 2 seconds. A screen closed after 1 second misses the answer,
        // and one closed after 2.2 seconds goes away between the answer and the credit.
        double bought;  // packs that the game credits
    } cases[] = {{"the screen stays", 0, false, false, 1},
                 {"closed before the answer", 1, false, false, 1},
                 {"closed before it was credited", 2.2, false, false, 1},
                 {"cancelled", 0, false, true, 0},
                 {"another login meanwhile", 2.2, true, false, 0}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.description);
        openShop();
        const PD::DiamondPack pack = PD::diamondPacks()[0];
        const double before = PD::user.diamond;
        const int64_t serverBalance = balance("diamonds");
        // A cancelled payment is refused by the phone, so the server never delivers a pack. In the
        // other cases the delay makes room for closing the screen or logging in again.
        if (test.cancelled) app.phone().script("pay", {.behavior = PhoneScript::Behavior::refuse, .times = 1});
        else
            app.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::delay, {}, 2, 1}); });
        tap("pack_1/buyBtn");
        driver.tap("pack_2/buyBtn");  // ignored, because a purchase is in progress
        driver.wait(test.closedAfter);
        if (test.relogs) {
            // Imitates another login. The balance is set back to the same number, so that a credit
            // meant for the earlier login would show up as a difference.
            PD::init();
            PD::setDiamond(before);
        }
        if (test.closedAfter > 0) shop()->remove();
        driver.wait(4);
        EXPECT_EQ(PD::user.diamond, before + test.bought * pack.sum());
        // The server delivers each pack that was paid, also after another login. In that case its
        // balance grows while the game's stays.
        EXPECT_EQ(balance("diamonds"), serverBalance + (test.cancelled ? 0 : pack.sum()));
        // The reward window needs both a credit and an open shop. A purchase that ends after the
        // shop has closed is credited silently.
        EXPECT_EQ(driver.shown("rewardPanel3"), test.bought && test.closedAfter == 0);
        if (driver.shown("rewardPanel3")) tap("sureBtn");
        if (shop()) tap("ShopPanel/close");
    }
}

// A phone that sends every reply twice.
struct RepeatingPhone : PhoneShell {
    // Puts itself in front of the real phone for as long as it exists. The destructor gives the
    // real one back, so this object must be destroyed before that phone.
    explicit RepeatingPhone(PhoneShell& phone) : phone_(phone) { useShell(this); }
    ~RepeatingPhone() { useShell(&phone_); }
    Platform platform() const override { return phone_.platform(); }
    bool postMessage(const std::string& envelope, std::function<void(const std::string&)> reply) override {
        // The reply function is copied into the callback, because the answer comes after
        // postMessage has returned.
        return phone_.postMessage(envelope, [reply](const std::string& text) {
            reply(text);
            reply(text);
        });
    }
    void uploadDot(const std::string&, const std::string&, const std::string&, const std::string&, const std::string&,
                   const std::string&) override {}
    void multipleTouchEnabled(bool) override {}
    bool openURL(const std::string&) override { return false; }
    PhoneShell& phone_;
};
TEST_F(ShopTest, AppliesARepeatedReplyOnce) {
    openShop();
    // Installed after the shop has opened, so that the doubled replies meet just the purchase. If
    // the second one counted too, the balance would rise by two packs.
    RepeatingPhone phone(app.phone());
    const double before = PD::user.diamond;
    tap("pack_1/buyBtn");
    driver.wait(3);
    EXPECT_EQ(PD::user.diamond, before + PD::diamondPacks()[0].sum());
    EXPECT_EQ(PD::user.diamond, balance("diamonds"));
}

TEST_F(ShopTest, CreditsAGuestOnceAfterBindingAnAccount) {
    openShop();
    EXPECT_FALSE(driver.shown("colourful"));
    const double before = PD::user.diamond;
    // From here on the phone treats the player as a guest. One tap must still be enough: the
    // payment goes on after the binding, without a tip and without a second credit.
    app.phone().setVisitor(true);
    tap("pack_1/buyBtn");
    driver.wait(3);
    EXPECT_EQ(PD::user.diamond, before + PD::diamondPacks()[0].sum());
    EXPECT_FALSE(driver.shown("TipPanel"));
    app.sent();
    app.phone().push("rePay");  // there is nothing to repeat
    driver.wait(1);
    EXPECT_FALSE(app.takeSent("phone pay"));
}

TEST_F(ShopTest, OpensOnceAndShowsAllPacks) {
    Json list = Json::list();
    // Nine packs fill two rows and begin a third, so there are two shelves, and the last pack lies
    // below the visible part.
    for (int i = 0; i < 9; ++i) list.push({{"id", i + 1}, {"price", i + 1}, {"diamonds", 10}, {"index", i}});
    PD::shopListData = {{"list", list}};
    openShop();
    // The shop is already open, so this must neither send requests nor add a second window. A
    // single tap on close then leaves no shop behind.
    Panels::open("ShopPanel");
    EXPECT_EQ(app.sent().size(), 0u);
    tap("ShopPanel/close");
    EXPECT_FALSE(shop());
    openShop();
    Node* packs = shop()->find("packs");
    ASSERT_TRUE(packs);
    EXPECT_TRUE(packs->find("pack_9"));
    // The packs have names and the shelves don't, so counting the nameless children counts the
    // shelves.
    EXPECT_EQ(
        std::ranges::count_if(packs->contentNode()->children(), [](const Ref<Node>& n) { return n->name().empty(); }),
        2);  // one shelf below each full row
    // Scrolls the last row into view, since a tap can't reach a pack outside the visible part.
    EXPECT_EQ(play("drag packs 0 400"), "");
    EXPECT_TRUE(driver.tap("pack_9/buyBtn"));
}

TEST_F(ShopTest, SellsAndExchangesColourfulDiamonds) {
    playOn("androidbase");
    openShop();
    const double diamonds = PD::user.diamond, sum = PD::diamondPacks()[0].sum();
    tap("pack_1/buyBtn");
    driver.wait(1);
    tap("GreenBtn");
    driver.wait(2);
    EXPECT_TRUE(app.takeSent("phone pay*\"payType\":2"));
    EXPECT_EQ(PM.colorfulDiamonds, sum);
    EXPECT_EQ(balance("colorful"), sum);
    // The purchase fills the colourful balance alone. Ordinary diamonds come from the exchange
    // below.
    EXPECT_EQ(PD::user.diamond, diamonds);

    tap("btn_dh");
    driver.wait(1);
    EXPECT_TRUE(driver.hold("in/btn_add", 2));  // a long press is one step
    EXPECT_EQ(shop()->find<TextField>("in/tf")->text(), "2");
    struct {
        const char *typed, *button;
        double left;  // of 60 colourful diamonds
    } cases[] = {{"-5", "", 59}, {"3.7", "", 56}, {"", "btn_add", 54}, {"", "", 54}, {"900", "", 0}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.typed);
        shop()->find<TextField>("in/tf")->setText(test.typed);
        if (*test.button) tap(test.button);
        tap("ShopColorCashPanel/bg/btn_dh");
        driver.wait(1);
        EXPECT_EQ(PM.colorfulDiamonds, test.left);
        // Each colourful diamond becomes one ordinary diamond, so the two balances together stay
        // the same after each step.
        EXPECT_EQ(PD::user.diamond, diamonds + sum - test.left);
        EXPECT_EQ(balance("colorful"), test.left);
    }
    tap("ShopColorCashPanel/bg/btn_dh");  // none are left, and the server's refusal says so
    driver.wait(1);
    EXPECT_EQ(PM.colorfulDiamonds, 0);
    EXPECT_TRUE(driver.shown("TipPanel"));
}

TEST_F(ShopTest, ExchangesMissingDiamondsRightAfterThePurchase) {
    playOn("androidbase");
    const double diamonds = PD::user.diamond, sum = PD::diamondPacks()[1].sum();
    // Diamonds are exchanged in whole numbers, so a need of 61.5 is rounded up to 62. The rest of
    // the pack stays colourful.
    Panels::open("BuyDiamondPanel", {{"need", 61.5}});
    playAll({"wait 1", "tap BuyDiamondPanel/sureBtn", "wait 1", "tap GreenBtn", "wait 3"});
    EXPECT_EQ(PD::user.diamond, diamonds + 62);
    EXPECT_EQ(PM.colorfulDiamonds, sum - 62);
    EXPECT_EQ(balance("colorful"), sum - 62);
}

TEST_F(ShopTest, ShowsTheNewBalanceAfterALostReplyToAnExchange) {
    playOn("androidbase");
    app.runOnServer([&](LocalServer& server) { server.account(accid).ensure("wallet").set("colorful", 70); });
    // The 70 diamonds were written to the server directly, and the game learns of them by loading
    // the shop again.
    AM::getShopList();
    driver.wait(1);
    Panels::open("ShopColorCashPanel");
    // The server carries out the exchange but its reply is lost. After the long wait the request
    // has failed, and the window must show the server's 0 instead of the old 70.
    playAll({"wait 1", "tap btn_addall", "lose colorful_exchange", "tap ShopColorCashPanel/bg/btn_dh", "wait 40"});
    EXPECT_EQ(driver.text("ShopColorCashPanel/cz/v"), "0");
}

TEST_F(ShopTest, TheFamilyShopShowsPricesAndAvailability) {
    // The reduced price follows from the percentage: with 70 it is 30 * 70 / 100 = 21, and with
    // the default of 100 both prices are 30.
    const auto commodity = [](int item, const char* kind, int status, int bought, int discount = 100) {
        const auto price = [](int num) { return Json::list({{{"itemId", TM::ID_FAMILY_COIN}, {"itemNum", num}}}); };
        return Json{{"index", item},
                    {"status", status},
                    {"limitType", 1},
                    {"total", 3},
                    {"frequency", bought},
                    {"discount", discount},
                    {"cost", price(30)},
                    {"discountCost", price(30 * discount / 100)},
                    {"items", Json::list({{{"itemId", item}, {"itemNum", 1}, {"itemType", kind}}})}};
    };
    enum { normal = 1, soldOut, got };
    app.script("#" + std::to_string(Messages::ITEM_SHOP_LIST),
               {.body = {{"shopType", 1},
                         {"commodities", Json::list({commodity(TM::ID_TICKET, "OTHER", normal, 1),
                                                     commodity(TM::ID_TICKET, "OTHER", normal, 3),
                                                     commodity(41001, "AVATAR_FRAME", got, 0),
                                                     commodity(TM::ID_REVIVECARD, "OTHER", normal, 0, 70)})}}});
    for ([[maybe_unused]] int time : {1, 2}) Panels::open("ItemShopPanel");  // only one opens
    driver.wait(1);
    tap("ItemShopPanel/btn_close");
    EXPECT_FALSE(driver.shown("ItemShopPanel"));
    Panels::open("ItemShopPanel");
    driver.wait(1);
    // The coins arrive while the shop is open. 21 is exactly the reduced price and less than the
    // full one, so the taps below can tell which price counts.
    sendFromServer(Messages::GAME_PUSH_INVENTORY_CHG,
                   {{"items", Json::list({{{"itemId", TM::ID_FAMILY_COIN}, {"itemNum", 21}}})}});
    driver.wait(1);
    // The limit is 3 and one has been bought, so two remain. The next item still has the status
    // normal but has been bought three times, which is shown as sold out.
    EXPECT_EQ(driver.text("ItemShopPanel/cell_0"), "奖券 可购2次 30");
    EXPECT_EQ(driver.text("ItemShopPanel/cell_1"), "奖券 售罄");
    EXPECT_EQ(driver.text("ItemShopPanel/cell_2"), "星光头像框 已获得");
    EXPECT_EQ(driver.text("ItemShopPanel/cell_3"), "复活卡 可购3次 7折 21 30");
    const std::string purchases = "game " + std::to_string(Messages::ITEM_SHOP_BUY) + "*";
    tap("ItemShopPanel/cell_0/btn_buy");
    EXPECT_FALSE(app.takeSent(purchases));
    tap("ItemShopPanel/cell_3/btn_buy");  // enough for the reduced price
    EXPECT_TRUE(app.takeSent(purchases));
}

TEST_F(ShopTest, TheFamilyShopSellsAgainAfterARefusalAndALostConnection) {
    const std::string purchases = "game " + std::to_string(Messages::ITEM_SHOP_BUY) + "*";
    const std::string link = "#" + std::to_string(Messages::ITEM_SHOP_BUY);
    sendFromServer(Messages::GAME_PUSH_INVENTORY_CHG,
                   {{"items", Json::list({{{"itemId", TM::ID_FAMILY_COIN}, {"itemNum", 900}}})}});
    // The game has been told of 900 coins, but the account has none, so the server refuses the
    // purchase. After that the account is filled again.
    playAll({"account bag.64 0", "open ItemShopPanel", "wait 1", "tap 奖券/btn_buy", "wait 1", "expect no sureBtn",
             "account bag.64 900"});
    EXPECT_EQ(play("delay " + link + " 60"), "");
    app.sent();
    tap("奖券/btn_buy");
    EXPECT_TRUE(app.takeSent(purchases));
    // The delayed reply never comes because the connection is cut. The pending purchase has to end
    // with the connection, or this last tap would be ignored.
    playAll({"wait 1", "clear", "drop game", "wait 5", "tap 奖券/btn_buy", "wait for sureBtn"});
}

TEST_F(ShopTest, OpensIfThePlayerCannotPayForMissingItems) {
    int bought = 0, closed = 0;
    // The price equals the whole balance, so the first purchase is just possible. callBack reports
    // a purchase, callBack2 that the box was closed.
    MissingItems missing{
        .propId = TM::ID_TICKET, .payType = AM::Money::diamonds, .payNum = PD::user.diamond, .propNum = 2};
    missing.callBack = [&] { ++bought; };
    missing.callBack2 = [&] { ++closed; };
    auto* root = MainScene::root();
    root->add<PropUnEnouthPanel>(missing);
    EXPECT_EQ(driver.text("PropUnEnouthPanel"), "奖券不足，购买缺少的2个吗？ 600 道具不足");
    tap("sureBtn");
    driver.wait(1);
    EXPECT_EQ(bought, 1);
    EXPECT_TRUE(driver.shown("PropUnEnouthPanel"));  // the screen that opened the box must close it
    // Takes away one diamond, which leaves the player one short. The button now leads to the shop
    // and no longer calls callBack.
    PD::setDiamond(-1, true);
    tap("sureBtn");
    driver.wait(0.2);
    // The shop opens a little after the tap. Closing the box within that time has to stop it.
    tap("closeBtn");  // the shop doesn't open
    driver.wait(1);
    EXPECT_EQ(closed, 1);
    EXPECT_FALSE(shop());
    root->add<PropUnEnouthPanel>(missing);
    tap("sureBtn");
    driver.wait(1);
    EXPECT_TRUE(shop());
    EXPECT_EQ(bought, 1);
}

TEST_F(ShopTest, TheQuickPurchaseOffersTheSmallestSufficientPack) {
    struct {
        double need;
        const char *price, *diamonds;
        // A need of 0 gets the smallest pack. 61 is one more than the 60 of the first pack, so the
        // next one is offered. No pack covers 99999, so the largest appears without the note that
        // it is enough.
        bool enough;
    } cases[] = {{0, "￥6", "60zs", true}, {61, "￥18", "195zs", true}, {99999, "￥648", "7780zs", false}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.need);
        Panels::open("BuyDiamondPanel", {{"need", test.need}});
        driver.wait(1);
        EXPECT_EQ(driver.text("sureBtn/money"), test.price);
        EXPECT_EQ(driver.text("BuyDiamondPanel/diamond"), test.diamonds);
        EXPECT_EQ(driver.shown("enough"), test.enough);
        tap("BuyDiamondPanel/closeBtn");
    }
    const double before = PD::user.diamond;
    Panels::open("BuyDiamondPanel", {{"need", 61}});
    driver.wait(1);
    tap("BuyDiamondPanel/sureBtn");
    driver.wait(3);
    EXPECT_EQ(PD::user.diamond, before + PD::diamondPacks()[1].sum());
    EXPECT_EQ(PD::user.diamond, balance("diamonds"));
    tap("BuyDiamondPanel/closeBtn");
    // The player has 70 colourful diamonds, which can be exchanged only if they are enough.
    PM.isColor = true;
    PM.colorfulDiamonds = 70;
    // 71 is one more than the player has, so the purchase window stays. The need of 61 below is
    // covered and leads to the exchange, with the amount already filled in.
    Panels::open("BuyDiamondPanel", {{"need", 71}});
    driver.wait(1);
    tap("BuyDiamondPanel/closeBtn");
    Panels::open("BuyDiamondPanel", {{"need", 61}});
    driver.wait(1);
    EXPECT_FALSE(driver.shown("BuyDiamondPanel"));
    EXPECT_EQ(driver.text("ShopColorCashPanel/in/tf"), "61");
}
}  // namespace
