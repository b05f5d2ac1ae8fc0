// Tests the offers for money, the VIP levels and the ad-free time. After each purchase, the game and the server must
// agree on what the player has.
#include <cmath>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/features/start/Switches.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/VipInfo.h"
#include "src/player/clock/GameDay.h"
#include "src/player/HallState.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"

namespace {
// gtest builds a new fixture for each test, so no test sees the panels or purchases tracked by
// another one's object. The helpers add fixed waits to the driver, and wallet() gives the server's
// side for comparison with the game's PD values.
class OffersTest : public LoggedIn {
protected:
    // Runs before the test body. A test for another channel sets PM.phoneType again, and must do
    // so before it opens a panel.
    OffersTest() { PM.phoneType = Parameters::package("huawei"); }
    // A failed tap is reported with the driver's reason, but the test goes on. Where a button may
    // rightly be missing, the tests call driver.tap directly instead.
    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << name << ": " << driver.why(); }
    void open(const std::string& panel) {
        Panels::open(panel);
        driver.wait(1.5);
    }
    // Gives null when no such node exists. Several tests use that as proof that a window has
    // closed, while those that use the result at once need the window to be open.
    Node* find(const std::string& name) { return MainScene::root()->find(name); }
    // Confirming one reward can bring up the next, so it taps until no confirm button is left, and
    // does nothing if none is shown. The wait after each tap can be shortened by tests that must
    // act before a delayed reply.
    void confirmRewards(double seconds = 1) {
        while (driver.shown("sureBtn")) {
            tap("sureBtn");
            driver.wait(seconds);
        }
    }
    // Takes the panels away without their close buttons, last one first, and reads the list anew
    // after each removal.
    static void removePanels() {
        while (!Panels::layer()->children().empty()) Panels::layer()->children().back()->remove();
    }
    // Asks for the account on each call, so call it after the wait that follows a purchase and not
    // before.
    Json wallet() { return account()["wallet"]; }
};

TEST_F(OffersTest, PurchasesAreCreditedEvenIfTheScreenCloses) {
    // `node` is the name under which the open window is found and removed. An empty `opensWith`
    // means that nothing has to be tapped before buying.
    struct {
        const char *panel, *node, *opensWith, *buyButton;
        int price;
    } cases[] = {{"FirstRechange", "FirstRechangePanel", "skin_2/label", "btn_cz", 6},
                 {"NewPeopleRewardPanel", "NewPeopleRewardPanel", "", "left_bag/canBuyBtn", 6},
                 {"NewPeopleRewardPanel", "NewPeopleRewardPanel", "", "right_bag/canBuyBtn", 18},
                 {"ExclusiveOffer", "ExclusiveOfferPanel", "", "Button_buy", 30},
                 {"VipFreeAdPanel", "VipFreeAdPanel", "", "Button_buy7Day", 10}};
    // On this channel, mode 3 offers Button_buy7Day as a subscription that can be bought (see the
    // table in AdFreePacksDependOnChannelAndSubscription). The check for priceType 2 at the end
    // relies on it.
    PD::user.vipPanelBuyWeekType = 3;
    change([](Json& account) { account.set("posters", "bag"); });
    bool closesEarly = false;
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.panel + std::string(testCase.buyButton));
        open(testCase.panel);
        if (*testCase.opensWith) tap(testCase.opensWith);
        if (testCase.panel == std::string("VipFreeAdPanel")) tap("Image_day_1/term/btn_normal");
        driver.wait(1);
        const double before = PD::user.diamond;
        tap(testCase.buyButton);
        // The cases take turns: the first, third and fifth leave the window open for 2 seconds,
        // while the second and fourth remove it after 0.15 seconds, when the purchase has only
        // just begun.
        driver.wait(closesEarly ? 0.15 : 2);
        // The window may have closed by itself, so it is looked up before it is removed.
        if (closesEarly && find(testCase.node)) find(testCase.node)->remove();
        driver.wait(2);
        EXPECT_GT(PD::user.diamond, before);
        // An increase alone would also pass with a wrong amount. Comparing with the server's
        // wallet shows that the game credited exactly what the server did.
        EXPECT_EQ(PD::user.diamond, wallet()["diamonds"].number());
        EXPECT_EQ(PD::user.coin, wallet()["gold"].number());
        confirmRewards();
        driver.wait(6);  // the game celebrates a new dress level
        while (Node* window = find(testCase.node)) window->remove();
        closesEarly = !closesEarly;
    }
    EXPECT_TRUE(app.takeSent("phone pay*\"priceType\":2"));  // the last purchase is a subscription
    // 7 days are 604800 seconds. The tolerance of 60 covers the seconds that the test itself has
    // waited since the purchase.
    EXPECT_NEAR(double(PD::secondsUntil(PD::user.vipEndTime)), 7 * 86400, 60);
    EXPECT_FALSE(PD::switches.first_rechange);
    EXPECT_FALSE(PD::newBagStatusOpen);
}

TEST_F(OffersTest, AnOfferOpensByItselfOnceOnItsDay) {
    // Only the first element names std::pair. The element type is deduced from it, and the second
    // one is converted to that type.
    for (const auto& [poster, window] : {std::pair{"first", "FirstRechangePanel"}, {"ride", "oneYuanRecharge"}}) {
        SCOPED_TRACE(poster);
        // Clearing `asked` lets the new poster count as not yet shown. Otherwise the first
        // poster's turn could keep the second from opening.
        change([poster = poster](Json& account) {
            account.set("posters", poster).ensure("posterTurns").set("asked", false);
        });
        // The same refresh runs twice. It must open the window the first time, and must not do so
        // again after the window has been removed.
        for (bool first : {true, false}) {
            removePanels();
            HallPanel::current()->refushHall();
            driver.wait(2);
            EXPECT_EQ(find(window) != nullptr, first);
        }
    }
}

TEST_F(OffersTest, OneYuanUnlocksTheSecondRowAndOneTapClaimsAll) {
    // The red dot checked below is a child of this entrance, so the entrance must be visible
    // before the purchase.
    HallPanel::setEntrance("btn_oneYuan", true, false);
    open("oneYuanRecharge");
    tap("oneYuanRecharge/btn_cz");
    driver.wait(1.5);
    EXPECT_FALSE(driver.shown("oneYuanRecharge/btn_cz"));
    EXPECT_TRUE(driver.shown("btn_oneYuan/redpoint"));
    const double before = PD::user.coin;
    // One tap must both pay out and use up what can be claimed: the coins rise to the server's
    // sum, the button is disabled, and the dot is gone once the window closes.
    tap("btn_lq");
    driver.wait(2);
    EXPECT_GT(PD::user.coin, before);
    EXPECT_EQ(PD::user.coin, wallet()["gold"].number());
    confirmRewards();
    EXPECT_FALSE(find("btn_lq")->enabled());
    tap("oneYuanRecharge/btn_close");
    EXPECT_FALSE(driver.shown("btn_oneYuan/redpoint"));
}

TEST_F(OffersTest, TheOneYuanTrainShowsTodaysWagon) {
    Json offer;
    // The server's own reply serves as the template, so that only the day has to be changed. The
    // callback fills a local variable, which may be read only after the wait.
    Machine::requestMsg("yi_yuan_index", {}, [&](const Reply& reply) { offer = reply.json; });
    driver.wait(1);
    const int days = int(offer["data"]["rewards"].size());
    // Tries the first, a middle and the last wagon. With 7 rewards, for example, the days are 1, 7
    // / 2 + 1 = 4 and 7.
    for (int day : {1, days / 2 + 1, days}) {
        SCOPED_TRACE(day);
        offer.ensure("data").set("day", day);
        // The changed reply is used once, for the request that the next line causes, so each round
        // needs its own script.
        app.script("yi_yuan_index", {.body = offer, .times = 1});
        open("oneYuanRecharge");
        Node* train = driver.node("oneYuanRecharge/xbg2");
        const Node* today = nullptr;
        // A std::function rather than auto, because the lambda calls itself by name for each
        // child. Today's wagon is recognised by its picture.
        std::function<void(Node&)> search = [&](Node& node) {
            const auto* wagon = dynamic_cast<Image*>(&node);
            if (wagon && wagon->picture() == "oneyuan/wagon-today") today = wagon;
            for (const Ref<Node>& child : node.children()) search(*child);
        };
        search(*train);
        ASSERT_TRUE(today);
        // Takes the middle of the wagon's width to world coordinates and back into those of the
        // train. This way any scrolling in between is counted, and x lies between 0 and the
        // train's width only if the wagon is in view.
        const double x = train->localPoint(today->worldPoint({today->width() / 2, 0})).x;
        EXPECT_TRUE(x > 0 && x < train->width()) << x;
        tap("oneYuanRecharge/btn_close");
        driver.wait(0.5);
    }
}

TEST_F(OffersTest, ReloadingDoesntDuplicateRows) {
    for (const char* panel :
         {"VipFreeAdPanel", "oneYuanRecharge", "NewPeopleRewardPanel", "AttributeAcquire", "SoulSnakeGetFoodPanel"}) {
        open(panel);
        const std::string before = driver.text(panel);
        // Called for its effect, not its result: the requests made while opening the panel must
        // not satisfy the wait for a new one below.
        app.sent();
        // The new day makes the open panel load its data again. If the rows were added to the old
        // ones instead of replacing them, the panel's text would grow and differ from `before`.
        Events::dispatch(TM::NEW_DAY);
        EXPECT_TRUE(driver.waitUntil([this] { return app.takeSent("link *"); }, 60)) << panel;
        driver.wait(1);
        EXPECT_EQ(driver.text(panel), before);
        removePanels();
    }
}

TEST_F(OffersTest, PacksForNewPlayersShowAllTheirItems) {
    open("NewPeopleRewardPanel");
    for (const char* nest : {"left_bag", "right_bag"}) {
        // The items are children of the list's content node, which can be larger than the list.
        // Each item's origin is therefore checked against the visible area of the list itself.
        Node* list = find(nest)->find("itemList");
        for (const Ref<Node>& item : list->contentNode()->children())
            EXPECT_TRUE(list->containsPoint(item->worldPoint({0, 0}))) << nest;
    }
}

TEST_F(OffersTest, ATapOnAnItemShowsWhatItIs) {
    playAll({"account posters \"bag\"", "account recharge.total 70"});
    // `first` and `next` are whole commands for play(), while `item` and `name` are completed
    // below: "left_bag/cell" becomes "tap left_bag/cell". The star in `name` leaves the amount
    // open.
    const struct {
        const char *first, *next, *item, *name;
    } cases[] = {
        {"open ExclusiveOffer", "", "ExclusiveOfferPanel/Image_item", "金币 *"},
        {"open FashionPanel", "tap getJLBtn", "447,477", "金币 *"},
        {"open VipPrivilegePanel", "", "scroll_lev/Image_iconBase", "钻石 *"},
        {"open NewPeopleRewardPanel", "", "left_bag/cell", "复活卡 *"},
        {"open ItemShopPanel", "", "ItemShopPanel/奖券/Panel_touch", "奖券 *"},
        {"open VipFreeAdPanel", "", "gifts/giftEveryDayBase", "金币 *"},
        {R"(open ExchangeCodePreview {"exchangeCode": "x", "data": {"expireAt": -1, "remain": -1, "props": "45002,3"}})",
         "", "ExchangeCodePreview/item", "奖券 *"},
        {R"(open NewLiveGiftPanel {"exchangeCode": "x", "data": {"expireAt": 90, "remain": 5, "props": "45002,3"}})",
         "", "NewLiveGiftPanel/Item_Base", "奖券 *"}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.first);
        // play() answers with an empty string when the command has worked, so a failure shows its
        // message in the test's output.
        EXPECT_EQ(play(testCase.first), "");
        driver.wait(1);
        if (*testCase.next) {
            EXPECT_EQ(play(testCase.next), "");
            driver.wait(1);
        }
        EXPECT_EQ(play(std::string("tap ") + testCase.item), "");
        EXPECT_EQ(play(std::string("expect text awardDetail ") + testCase.name), "");
        // The detail box can outlast the panel that it belongs to, so it is closed separately.
        // Otherwise the next case could read the text of the old box.
        removePanels();
        if (driver.shown("awardDetail")) tap("awardDetail/touch");
        driver.wait(0.5);
    }
}

TEST_F(OffersTest, AVipLevelGivesEachGiftOnce) {
    // The level follows from the sum paid so far: 70 gives VIP4. It is set on the server before
    // the panel opens, since the panel shows what it loads then.
    change([](Json& account) { account.ensure("recharge").set("total", 70); });
    open("VipPrivilegePanel");
    EXPECT_EQ(driver.text("vipLevel"), "VIP4");
    for (const char* gift : {"Button_mrLingqu", "Button_levLingqu"}) {
        tap(gift);
        driver.wait(1.5);
        confirmRewards();
        EXPECT_FALSE(driver.shown(gift));
    }
    EXPECT_EQ(PD::user.coin, wallet()["gold"].number());
    EXPECT_EQ(PD::user.diamond, wallet()["diamonds"].number());
    EXPECT_TRUE(PD::VIPConfigInfo["tips"].flag());  // the gifts of the lower levels
    // One level lower, the gift of that level is still waiting, but Button_mrLingqu is disabled:
    // its gift was claimed above and isn't given again for another level.
    tap("Button_left");
    EXPECT_TRUE(driver.shown("Button_levLingqu"));
    EXPECT_FALSE(find("Button_mrLingqu")->enabled());
}

TEST_F(OffersTest, AdFreePacksDependOnChannelAndSubscription) {
    // `subscription` and `once` tell whether Button_buy7Day and Button_buy7Day_add are shown;
    // `enabled` is for the former and is checked even when it is hidden. In mode 5 on huawei, a
    // subscriber sees only the single purchase and others only the subscription. Mode 4 sells
    // single purchases on huawei, but a subscription on vivo.
    struct {
        const char* channel;
        int mode, subscribed;
        bool subscription, once, enabled;
    } cases[] = {{"huawei", 1, 0, true, false, true}, {"huawei", 2, 0, true, true, false},
                 {"huawei", 3, 0, true, true, true},  {"huawei", 3, 1, true, true, false},
                 {"huawei", 4, 0, false, true, true}, {"huawei", 5, 0, true, false, true},
                 {"huawei", 5, 1, false, true, true}, {"huawei", 0, 0, false, true, true},
                 {"vivo", 4, 0, true, false, true},   {"androidbase", 4, 0, false, true, true}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.channel + std::to_string(testCase.mode) + std::to_string(testCase.subscribed));
        PM.phoneType = Parameters::package(testCase.channel);
        PD::user.vipPanelBuyWeekType = testCase.mode;
        change([&](Json& account) {
            Json& vip = account.ensure("vip");
            // 241 is the weekly subscription, the one that ASubscriptionRenewsItselfOnItsLastDay
            // extends by 7 days. The list is also written when empty, to undo the previous case.
            vip.set("subscribed", testCase.subscribed ? Json::list({241}) : Json::list()).set("until", -1);
        });
        open("VipFreeAdPanel");
        EXPECT_EQ(driver.shown("Button_buy7Day"), testCase.subscription);
        EXPECT_EQ(driver.shown("Button_buy7Day_add"), testCase.once);
        EXPECT_EQ(find("Button_buy7Day")->enabled(), testCase.enabled);
        // A subscriber may also have no subscription button, as in mode 5. Then there is no label
        // to check.
        if (testCase.subscribed && testCase.subscription) {
            EXPECT_EQ(driver.text("Button_buy7Day/Text_cost"), "已订阅");
        }
        // The notes tell the two buttons apart, so they are checked where both are shown.
        if (testCase.subscription && testCase.once) {
            EXPECT_EQ(driver.text("Button_buy7Day/note"), "自动续费");
            EXPECT_EQ(driver.text("Button_buy7Day_add/note"), "一次购买");
        }
        // The box for consent goes with a subscription on huawei only: vivo sells one in mode 4
        // without it.
        EXPECT_EQ(driver.shown("Image_day_1/term"), testCase.channel == std::string("huawei") && testCase.subscription);
        tap("VipFreeAdPanel/Button_close");
    }
}

TEST_F(OffersTest, TheAdFreeScreensShowTheTimeLeftAndTheTerms) {
    // The commands run in order. While privilege_goods fails, the button offers to refresh the
    // price. After "clear", the tap on it loads the price, so that it then reads 12 yuan.
    playAll({R"(open VipFreeAdOverPanel {"kind": 1})",
             "expect text VipFreeAdOverPanel 你的特权即将到期，包括免广告和每日礼包。*", "wait 0.5",
             "tap VipFreeAdOverPanel/Button_cancel", "fail privilege_goods", "open VipFreeAdPanel", "wait 1",
             "expect text Button_buy7Day_add 刷新价格*", "clear", "tap Button_buy7Day_add",
             "expect text Button_buy7Day_add 12元购买*", "tap Button_help",
             "expect text DialogPanel 订阅说明 订阅会在到期前24小时内自动续费。*"});
    // The tap on the button without a price must only have loaded the price, not started a
    // payment.
    EXPECT_FALSE(app.takeSent("phone pay"));
    // -1 stands for time without end, as the expected text says.
    PD::setVipTime(-1);
    driver.wait(1.5);
    EXPECT_EQ(driver.text("Node_tipBg"), "永久免广告");
    MainScene::closeWindows();
    // The server's end is in milliseconds and the game's countdown in seconds, both 5 seconds
    // ahead. Opening takes 1.5 seconds, so the gift can still be claimed. After 5 more the time is
    // over, and the open panel must notice it by itself.
    change([](Json& account) { account.ensure("vip").set("until", Clock::millis() + 5000); });
    PD::setVipTime(5);
    open("VipFreeAdPanel");
    EXPECT_TRUE(driver.shown("Button_get"));
    driver.wait(5);
    EXPECT_FALSE(driver.shown("Button_get"));
    EXPECT_EQ(driver.text("Node_tipBg"), "暂无\n免广告特权");
}

TEST_F(OffersTest, ASubscriptionNeedsConsentToItsOwnTerms) {
    PD::user.vipPanelBuyWeekType = PD::user.vipPanelBuyMonthType = 1;
    open("VipFreeAdPanel");
    tap("Image_day_1/term/txt_link");
    EXPECT_EQ(play("expect text DialogPanel *自动续费条款*"), "");
    driver.wait(0.5);
    tap("DialogPanel/btn_close");
    driver.wait(1);
    app.sent();
    // Three ways to lack consent for the weekly pack: no tick at all, a tick that is taken back,
    // and a tick for the other pack only.
    const std::vector<std::string> ticks[] = {
        {}, {"Image_day_1/term/btn_normal", "Image_day_1/term/btn_select"}, {"Image_day_2/term/btn_normal"}};
    for (const auto& taps : ticks) {
        for (const std::string& box : taps) {
            tap(box);
            // A box consists of two pictures, one for each state. Tapping the one that is shown
            // must replace it with the other.
            EXPECT_FALSE(driver.shown(box));
        }
        tap("Button_buy7Day");
        EXPECT_EQ(play("expect text TipPanel 请先同意自动续费条款"), "");
        // Gives the tip time to go, since the next round expects the same text and could otherwise
        // match the old one.
        driver.wait(3);
    }
    EXPECT_FALSE(app.takeSent("phone pay"));
    // The last round has left the box of the second pack ticked. That consent is enough for this
    // pack, though it was refused for the weekly one.
    tap("Button_buy30Day");
    driver.wait(1);
    EXPECT_TRUE(app.takeSent("phone pay"));
}

TEST_F(OffersTest, TheAdFreeScreenAcceptsAnyNumberOfPacks) {
    PD::user.vipPanelBuyWeekType = PD::user.vipPanelBuyMonthType = 3;
    for (int packs : {0, 1, 4, 5, 100}) {
        SCOPED_TRACE(packs);
        Json list = Json::list();
        // Each price equals its position, so the text shows which pack a button took.
        // Button_buy30Day_add takes the fourth: it starts with "4" for 4, 5 or 100 packs, and for
        // 0 or 1 it has no such price and must not start a payment.
        for (int i = 1; i <= packs; ++i) list.push({{"id", i}, {"price", i}});
        app.runOnServer([&](LocalServer& server) {
            server.script("privilege_goods",
                          {.action = ServerScript::Action::reply, .body = ok({{"list", list}}), .times = 1});
        });
        open("VipFreeAdPanel");
        EXPECT_EQ(driver.text("Button_buy30Day_add/Text_cost").starts_with("4"), packs >= 4);
        tap("Button_buy30Day_add");
        EXPECT_EQ(app.takeSent("phone pay*"), packs >= 4);
        MainScene::closeWindows();
    }
    // A text instead of a list, a list whose entries aren't packs, and an object instead of a
    // list. The screen only has to open and close again with them.
    for (const char* invalid : {R"("no")", R"([7,null,{},"x",[]])", R"({"a":1,"b":2,"c":3,"d":4,"e":5})"}) {
        EXPECT_EQ(play(std::string(R"(reply privilege_goods {"code":0,"data":{"list":)") + invalid + "}}"), "");
        open("VipFreeAdPanel");
        tap("VipFreeAdPanel/Button_close");
    }
}

// Only subscriptions are cheaper than before.
TEST_F(OffersTest, TheFormerPriceIsShownOnlyForADiscount) {
    // `price` and `former` are nodes below the button, such as "Button_buy7Day/Text_cost" and
    // "Button_buy7Day/Text_yuanjia".
    struct {
        const char *panel, *button, *price, *former;
        bool isDiscount;
    } cases[] = {{"VipFreeAdPanel", "Button_buy7Day", "Text_cost", "Text_yuanjia", true},
                 {"VipFreeAdPanel", "Button_buy7Day_add", "Text_cost", "Text_yuanjia", false},
                 {"VipFreeAdPanel", "Button_buy30Day", "Text_cost", "Text_yuanjia", true},
                 {"VipFreeAdPanel", "Button_buy30Day_add", "Text_cost", "Text_yuanjia", false},
                 {"NewPeopleRewardPanel", "left_bag/canBuyBtn", "buyMoney", "buyMoney1", false},
                 {"BuyPassPort", "buyBtn", "price", "oriPrice", false}};
    // Mode 3 shows the subscription and the single purchase side by side, so both can be checked
    // on one screen.
    PD::user.vipPanelBuyWeekType = PD::user.vipPanelBuyMonthType = 3;
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.button);
        open(testCase.panel);
        const std::string button = testCase.button + std::string("/");
        EXPECT_TRUE(driver.shown(button + testCase.price));
        EXPECT_EQ(driver.shown(button + testCase.former), testCase.isDiscount);
        if (testCase.isDiscount) {
            // The former price of the weekly subscription, 12 yuan, is what the single purchase
            // costs. The subscription itself costs 10.
            EXPECT_EQ(driver.text(button + testCase.former),
                      testCase.button == std::string("Button_buy7Day") ? "原价12元" : "原价30元");
        }
        MainScene::closeWindows();
    }
}

TEST_F(OffersTest, ThePhoneAndTheMatchLearnHowTheAdFreeScreenClosed) {
    // Passed to the panel as its openType, so the values matter: 2 and 3.
    enum { afterAd = 2, whileReviving };
    // `results` holds the phone's answers to the payments, where 0 means paid. `reported` is the
    // number at the end of the message to the phone, and `revivals` counts the vipBought events.
    struct {
        const char* what;
        int opened;
        std::vector<int> results;  // one for each purchase
        const char* reported;
        int revivals;
    } cases[] = {{"nothing bought", afterAd, {}, "2", 0},
                 {"paid, then cancelled", afterAd, {0, 1}, "2", 0},
                 {"subscribed already", afterAd, {-3}, "2", 0},
                 {"while reviving", whileReviving, {0}, "1", 1}};
    PM.phoneType = Parameters::package("vivo");
    int revivals = 0;
    // Registered once, outside the loop, so that an event is counted once. The counter is set back
    // for each case instead.
    Events::listen(MainScene::root(), "vipBought", [&](const Event&) { ++revivals; });
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.what);
        revivals = 0;
        Panels::open("VipFreeAdPanel", {{"openType", testCase.opened}});
        driver.wait(1.5);
        app.sent();
        for (int result : testCase.results) {
            app.phone().script("pay", {.body = {{"result", result}}, .times = 1});
            tap("Button_buy7Day");
            driver.wait(2);
            EXPECT_TRUE(app.takeSent(testCase.opened == afterAd ? "phone pay*\"fromAdv\":true"
                                                                : "phone pay*\"fromAdv\":false"));
            confirmRewards();
        }
        // After an ad, the screen stays open even when something was bought, and the player closes
        // it. While reviving, the purchase itself must close it, so nothing is tapped.
        if (testCase.opened == afterAd) tap("VipFreeAdPanel/Button_close");
        driver.wait(0.5);
        EXPECT_FALSE(find("VipFreeAdPanel"));
        EXPECT_TRUE(app.takeSent(std::string("*buyVipFinishCallback*") + testCase.reported + "}"));
        EXPECT_EQ(revivals, testCase.revivals);
    }
}

// More days don't bring a second gift on the same day.
TEST_F(OffersTest, TheAdFreeEntranceHasADotUntilTheGiftIsClaimed) {
    // The order matters: the gift can be claimed only during ad-free time, and the second round
    // has that from the purchase in the first. It then claims before buying more days, which must
    // not bring the dot back.
    for (bool claimed : {false, true}) {
        open("VipFreeAdPanel");
        if (claimed) {
            tap("Button_get");
            driver.wait(2);
            tap("sureBtn");
            driver.wait(1);
        }
        tap("Button_buy30Day_add");
        driver.wait(2);
        MainScene::closeWindows();
        EXPECT_EQ(driver.shown("btn_vipFreeAd/redpoint"), !claimed);
    }
}

TEST_F(OffersTest, WeChatSellsNoSubscriptions) {
    PM.phoneType = Parameters::package("androidbase");
    open("VipFreeAdPanel");
    int yuan = 0;
    // The two buttons are ways to pay for the same pack. The green one buys it once, so nothing is
    // subscribed and it can be bought again; the blue one subscribes, which disables the button.
    for (auto [button, canBuyAgain] : {std::pair{"GreenBtn", true}, {"BlueBtn", false}}) {
        SCOPED_TRACE(button);
        tap("Button_buy30Day");
        driver.wait(1);
        tap(button);
        driver.wait(3);
        // The expected sum grows as it is compared, to 25 and then 50. That works because
        // EXPECT_EQ evaluates its arguments once.
        EXPECT_EQ(account()["recharge"]["total"], yuan += 25);  // the price on the button
        confirmRewards();
        EXPECT_EQ(find("Button_buy30Day")->enabled(), canBuyAgain);
        EXPECT_EQ(account()["vip"]["subscribed"].empty(), canBuyAgain);
    }
}

TEST_F(OffersTest, AdFreeTimeRunsWhileTheAppIsInTheBackground) {
    PM.phoneType = Parameters::package("vivo");
    open("VipFreeAdPanel");
    tap("Button_buy7Day");
    // Goes on as soon as the server has recorded the purchase, so that the game can be sent to the
    // background before it has credited the time.
    EXPECT_TRUE(driver.waitUntil([this] { return account()["vip"]["until"].integer() > 0; }, 2));
    // Must be set before the app returns, so that the game's first question about its time fails
    // and it has to recover from that.
    app.script("center_vip_info", {.action = ServerScript::Action::fail, .times = 1});
    driver.background(2048);  // paid, but not yet credited
    driver.wait(8);
    EXPECT_GT(PD::secondsUntil(PD::user.vipEndTime), 0);
    EXPECT_EQ(play("expect sums"), "");

    AM::askVipTime();
    driver.background(4096);  // the reply may have been sent before or after this time
    driver.wait(2);
    EXPECT_EQ(play("expect sums"), "");
}

TEST_F(OffersTest, AnExpiredSubscriptionCanBeBoughtAgain) {
    PM.phoneType = Parameters::package("vivo");  // sells nothing else
    for (int time : {1, 2}) {
        SCOPED_TRACE(time);
        open("VipFreeAdPanel");
        tap("Button_buy7Day");
        driver.wait(3);
        confirmRewards();
        driver.wait(5);
        if (Node* window = find("VipFreeAdPanel")) window->remove();
        // After the first round the end is set to 1, one millisecond after the epoch and so long
        // past. A larger value in the second round proves that the purchase has replaced it.
        EXPECT_GT(account()["vip"]["until"].integer(), 1);
        change([](Json& account) { account.ensure("vip").set("until", 1); });
    }
}

TEST_F(OffersTest, ASubscriptionRenewsItselfOnItsLastDay) {
    struct {
        const char* what;
        double hoursLeft;
        int renewed;
    } cases[] = {{"days left", 72, 0}, {"its last day", 5, 1}, {"over since last night", -5, 1}};
    // Repeats the request of a login without restarting the game. The reply is written to a local
    // variable, so the wait has to cover its arrival.
    auto login = [this] {
        Json info;
        Machine::requestMsg("userInfo", {}, [&](const Reply& reply) { info = reply.data(); });
        driver.wait(1);
        return info;
    };
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.what);
        int64_t paid = 0;
        change([&](Json& account) {
            account.ensure("vip")
                .set("subscribed", Json::list({241}))
                .set("until", Clock::millis() + int64_t(testCase.hoursLeft * 3600'000));
            // Read before the first login, so that the price of a renewal shows up as the
            // difference.
            paid = account["recharge"]["total"].integer();
        });
        for (int again : {0, 1}) {  // the second login doesn't renew it again
            SCOPED_TRACE(again);
            const Json info = login();
            // With 5 hours left, a renewal gives 7 days and 5 hours, or 622800 seconds: the rest
            // is kept. Five hours after the end it gives 7 full days from now, since max() turns
            // the negative rest into 0. With 72 hours left, it stays at 3 days.
            const double days = testCase.renewed * 7 + std::max(0.0, testCase.hoursLeft) / 24;
            EXPECT_NEAR(info["vip_surplus_time"].number(), days * 86400, 60);
            // Neither notice may appear, as a renewed subscription doesn't end.
            EXPECT_EQ(info["vip_expire_popup"].integer() + info["vip_popup_type"].integer(), 0);
        }
        // Compared after both logins: one renewal costs 10, and a second one would make it 20.
        EXPECT_EQ(account()["recharge"]["total"].integer(), paid + testCase.renewed * 10);
    }
}

TEST_F(OffersTest, ASubscriptionIsNotRenewedAWeekAfterItsEnd) {
    constexpr int64_t kDay = 24 * 3600'000;
    // A negative number of days puts the end into the past.
    auto subscribe = [this](int64_t days) {
        change([&](Json& account) {
            account.ensure("vip").set("subscribed", Json::list({242})).set("until", Clock::millis() + days * kDay);
        });
    };
    subscribe(-30);
    const int64_t paid = account()["recharge"]["total"].integer();
    HallPanel::current()->refushHall();
    driver.wait(1);
    EXPECT_EQ(account()["recharge"]["total"].integer(), paid);
    // Three days after the end, the renewal is still made. `paid` can serve for both comparisons
    // because the first refresh has charged nothing.
    subscribe(-3);
    HallPanel::current()->refushHall();
    driver.wait(1);
    EXPECT_GT(account()["recharge"]["total"].integer(), paid);
}

TEST_F(OffersTest, ALoginTellsOnceThatTheAdFreeTimeEnds) {
    struct {
        const char* what;
        double hoursLeft;
        int ends, over;
    } cases[] = {{"days left", 72, 0, 0}, {"ends today", 5, 1, 0}, {"over since last night", -5, 0, 1}};
    for (const auto& testCase : cases) {
        SCOPED_TRACE(testCase.what);
        // Only the end is set and no subscription, as a renewal would prevent both notices.
        change([&](Json& account) {
            account.ensure("vip").set("until", Clock::millis() + int64_t(testCase.hoursLeft * 3600'000));
        });
        for (int first : {1, 0}) {  // the second login tells nothing
            Json info;
            Machine::requestMsg("userInfo", {}, [&](const Reply& reply) { info = reply.data(); });
            driver.wait(1);
            // Without a reply, the zeros expected below could pass without having been tested.
            ASSERT_TRUE(info.exists());
            // The product expects the notice at the first login only: 1 * 1 = 1, then 0 * 1 = 0.
            // The time that ends today and the time that is over are told in different fields.
            EXPECT_EQ(info["vip_popup_type"].integer(), first * testCase.ends);
            EXPECT_EQ(info["vip_expire_popup"].integer(), first * testCase.over);
        }
    }
}

TEST_F(OffersTest, TheFirstRechargeShowsOnlyTheSkinsInTheReply) {
    app.script("first_rechange",
               {.body = Json::parse(
                    R"({"code":0,"data":{"list":[{"id":201,"price":6,"diamonds":90,"prop":[{"id":99999}]}]}})")});
    open("FirstRechange");
    EXPECT_TRUE(driver.shown("skin_1"));
    EXPECT_EQ(driver.text("skin_1/skin_name2"), "");  // the game doesn't know this skin
    EXPECT_FALSE(driver.shown("skin_2"));
    MainScene::closeWindows();
    // With no pack to sell, the player gets a message that loading has failed.
    app.script("first_rechange", {.body = Json::parse(R"({"code":0,"data":{"list":[]}})")});
    open("FirstRechange");
    EXPECT_EQ(driver.text("TipPanel"), "数据加载失败，请稍后再试");
}

TEST_F(OffersTest, TheFirstRechargeCantBePaidAgainBeforeTheReply) {
    // Owning skin 10 marks the first choice as owned, so the test buys the second.
    EXPECT_EQ(play("account skins.owned [1,10]"), "");
    open("FirstRechange");
    EXPECT_TRUE(driver.shown("skin_1/img_has"));
    EXPECT_FALSE(driver.shown("skin_2/img_has"));
    tap("skin_2");
    tap("btn_cz");
    driver.wait(2);
    app.runOnServer([](LocalServer& server) {
        server.script("first_gift_callback", {ServerScript::Action::delay, {}, 3, 1});
    });
    app.sent();
    // The shorter wait makes sure that the next tap falls into the time in which the reply is held
    // back.
    confirmRewards(0.5);
    // The button may be locked or gone, so the tap is allowed to fail. What counts is that no
    // second payment starts.
    driver.tap("btn_cz");
    driver.wait(1);
    EXPECT_FALSE(app.takeSent("phone pay"));
}

TEST_F(OffersTest, TheFirstRechargeRaisesTheDressValueEvenIfItsWindowCloses) {
    open("FirstRechange");
    playAll({"tap skin_2", "tap btn_cz", "wait 2", "delay first_gift_callback 1"});
    // Read after the payment but before the reward is confirmed, as the value rises only with the
    // delayed reply.
    const double before = PD::user.dressVal;
    confirmRewards(0.5);
    removePanels();
    driver.wait(2);
    EXPECT_GT(PD::user.dressVal, before);
    EXPECT_EQ(play("expect sums"), "");
}

TEST_F(OffersTest, ABoughtPackStaysSoldIfReloadingFails) {
    // Set by hand, so that the check at the end shows that the purchases have cleared it.
    PD::newBagStatusOpen = true;
    open("NewPeopleRewardPanel");
    // Comes after opening, which needs the list. From then on the game can't learn from the server
    // that a pack is sold and must remember it itself.
    app.runOnServer([](LocalServer& server) {
        server.script("new_user_bag", {ServerScript::Action::fail, {}, 0, -1});
    });
    for (const char* nest : {"left_bag", "right_bag"}) {
        SCOPED_TRACE(nest);
        tap(nest + std::string("/canBuyBtn"));
        driver.wait(2);
        confirmRewards();
        driver.wait(6);
        EXPECT_FALSE(driver.shown(nest + std::string("/canBuyBtn")));
    }
    EXPECT_FALSE(PD::newBagStatusOpen);
}

TEST_F(OffersTest, APurchaseWithoutAReplyIsNotSoldAgain) {
    PM.phoneType = Parameters::package("vivo");
    for (const auto& [panel, buyButton] : {std::pair{"FirstRechange", "btn_cz"},
                                           {"NewPeopleRewardPanel", "left_bag/canBuyBtn"},
                                           {"oneYuanRecharge", "oneYuanRecharge/btn_cz"},
                                           {"VipFreeAdPanel", "Button_buy7Day"}}) {
        SCOPED_TRACE(panel);
        open(panel);
        // Only the first panel has skins to choose from, so the tap may fail for the others.
        driver.tap("FirstRechangePanel/skin_1");
        app.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::lose, {}, 0, 3}); });
        tap(buyButton);
        driver.wait(4);
        // Ad-free time can be bought again, so its button may stay. For this panel, the time
        // itself proves the purchase.
        if (panel == std::string("VipFreeAdPanel")) EXPECT_TRUE(PD::user.isVip);
        else EXPECT_FALSE(driver.shown(buyButton));
        EXPECT_EQ(PD::user.diamond, wallet()["diamonds"].number());
        removePanels();
    }
}

// With a weak connection, the phone repeats the payment by itself. It tells the game when the server has confirmed it.
TEST_F(OffersTest, ALatePurchaseIsCreditedAfterItsScreenHasClosed) {
    PM.phoneType = Parameters::package("vivo");
    // Lets the payment fail three times and closes the screen while it is still being confirmed.
    // The long wait leaves time for the phone to repeat it, so the credit has to arrive without
    // the screen.
    auto buyAndLeave = [this](const char* panel, const char* buyButton) {
        open(panel);
        app.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::fail, {}, 0, 3}); });
        tap(buyButton);
        EXPECT_EQ(play("expect text TipPanel 正在确认支付"), "");
        Panels::layer()->removeChildren();
        driver.wait(22);
    };
    buyAndLeave("VipFreeAdPanel", "Button_buy7Day");
    EXPECT_TRUE(PD::user.isVip);

    // Ends the test if the lock isn't shown, because its absence after the purchase would then
    // prove nothing.
    ASSERT_TRUE(driver.shown("PassEntrance/unLockKing"));
    const std::string level = driver.text("PassEntrance/lvCount");
    buyAndLeave("BuyPassPort", "buyBtn");
    EXPECT_FALSE(driver.shown("PassEntrance/unLockKing"));
    EXPECT_NE(driver.text("PassEntrance/lvCount"), level);  // the purchase also brings levels
    EXPECT_EQ(play("expect sums"), "");

    EXPECT_EQ(play("account pass.ahead 1"), "");
    app.sent();
    EXPECT_EQ(play("push paid {}"), "");
    driver.wait(3);
    EXPECT_TRUE(app.takeSent("link txz_task_list")) << "the hall shows the tasks of a season that is over";
}

TEST_F(OffersTest, BuyingAPackWithoutItemsEndsTheOffer) {
    // The pack has no list of items at all, and it is the only one, so nothing is left to sell
    // after the purchase.
    app.script("new_user_bag",
               {.body = Json::parse(R"({"code":0,"data":{"list":[{"id":211,"price":6,"canBuy":true}]}})")});
    open("NewPeopleRewardPanel");
    tap("left_bag/canBuyBtn");
    driver.wait(2);
    EXPECT_FALSE(find("NewPeopleRewardPanel"));
}

TEST_F(OffersTest, AClaimDoesntShowAHiddenEntrance) {
    // A claim also updates the red dot of the entrance, as the test of the second row shows. Doing
    // so must not make a hidden entrance visible.
    HallPanel::setEntrance("btn_oneYuan", false, false);
    open("oneYuanRecharge");
    tap("btn_lq");
    driver.wait(2);
    EXPECT_FALSE(driver.shown("btn_oneYuan"));
}

TEST_F(OffersTest, AChestThatComesByMailHasNoOpenButton) {
    PM.phoneType = Parameters::package("vivo");
    open("VipFreeAdPanel");
    tap("Button_buy30Day");
    driver.wait(3);
    // The first check proves that the reward window is open; without it, the missing open button
    // would mean nothing.
    EXPECT_TRUE(driver.shown("sureBtn"));
    EXPECT_FALSE(driver.shown("openBtn"));
}
}  // namespace
