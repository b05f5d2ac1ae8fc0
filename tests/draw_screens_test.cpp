// Tests the draws. These are lotteries, in which the player wins a random prize:
//
//     ManghePanel               blind boxes
//     LuckyXunbaoPanel          lucky draw at the lighthouse
//     LimitedSkinLotteryPanel   wish pool
//     XunbaoPanel               treasure hunt
//     SkinLotteryPanel          skin box of the first seven days, opened by watching an ad
//
// The animations must stop at the prize from the server's reply, and no prize may be lost when a screen closes.
#include "driver/Finder.h"
#include "server/Economy.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/shop/Draws.h"
#include "src/features/shop/LuckLottery.h"
#include "src/features/shop/Treasure.h"
#include "src/parts/widgets/PrizeWheel.h"
#include "src/player/Events.h"
#include "src/player/PopUps.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/hall/PopQueue.h"
#include "tests/logged_in.h"

namespace {
// Taps through the draw screens while the server's replies are scripted, delayed, lost or refused,
// and compares what the screens show with the player's data in PD. Most tests follow one order:
// set the reply, open the panel, wait until it has loaded, tap, then wait for the prize popup.
// "clear" takes back the special replies before normal ones are needed again, and app.sent()
// forgets earlier requests before a test looks for new ones. Where a test loops over screens or
// prizes, the old screen has to be gone before the next pass.
struct DrawScreens : LoggedIn {
    bool shown(const std::string& name) { return driver.shown(name); }
    // A failed tap reports the driver's reason, but the test goes on.
    void tap(const std::string& name) { EXPECT_TRUE(driver.tap(name)) << driver.why(); }
    // Popups can follow one another, so this confirms them until no button is left, with a second
    // for the next one to appear.
    void closeRewards() {
        while (shown("sureBtn")) {
            tap("sureBtn");
            driver.wait(1);
        }
    }
    // A whole number, so that std::to_string gives the text on the screen, without decimals.
    int64_t diamonds() { return int64_t(PD::user.diamond); }
    // Returns a draw's reply with one bugle as the prize. `fields` are added to its data.
    static std::string prize(const std::string& fields) {
        // `fields` stands right behind the closed "dressInfo" object, so it must begin with a
        // comma, as in ,"idx":0.
        return R"({"code":0,"data":{"prop":[{"id":45011,"num":1}],"dressInfo":{})" + fields + "}}";
    }
};
}  // namespace

TEST_F(DrawScreens, CreditsADrawAfterItsScreenHasClosed) {
    // The last number is the price in diamonds. The treasure hunt costs none here.
    for (auto [panel, button, link, price] : {std::tuple{"LuckyXunbaoPanel", "btn_buy_1", "luck_lottery_lottery", 30},
                                              {"LimitedSkinLotteryPanel", "Button_chou1", "skin_lottery_lottery", 30},
                                              {"XunbaoPanel", "Button_chou", "treasure_lottery", 0}}) {
        BaseGame* screen = Panels::open(panel);
        driver.wait(1.5);
        const int64_t before = diamonds();
        // The reply takes 2 seconds and the screen goes after 1, so the prize arrives when its
        // screen no longer exists.
        EXPECT_EQ(play("delay " + std::string(link) + " 2"), "");
        tap(button);
        driver.wait(1);
        screen->remove();
        driver.wait(3);
        // The draw may cost at most its price. The next check adds that a paid draw did change the
        // diamonds and the free one didn't.
        EXPECT_GE(diamonds(), before - price);
        EXPECT_EQ(diamonds() == before, price == 0) << panel;
        EXPECT_EQ(play("expect sums"), "") << panel;
        // The prize is credited without a popup, since the screen was removed and not closed by
        // the player.
        EXPECT_FALSE(shown("rewardPanel3"));
        EXPECT_EQ(play("clear"), "");
    }
}

// Unlike the test above, this one calls close() while the animation is running, and the popup must
// then come at once over the hall.
TEST_F(DrawScreens, ShowsThePrizeOverTheHallIfTheScreenClosesEarly) {
    for (auto [panel, button] : {std::tuple{"LuckyXunbaoPanel", "btn_buy_1"}, {"XunbaoPanel", "Button_chou"}}) {
        BaseGame* screen = Panels::open(panel);
        driver.wait(1.5);
        tap(button);
        driver.wait(0.8);
        // Shows that the animation hasn't ended yet. Otherwise the popup below would prove nothing
        // about closing early.
        EXPECT_FALSE(shown("rewardPanel3")) << panel;
        screen->close();
        ASSERT_TRUE(driver.waitFor("rewardPanel3", 2)) << panel;
        driver.wait(2);
        closeRewards();
        EXPECT_EQ(play("expect sums"), "") << panel;
    }
}

TEST_F(DrawScreens, DoesNotDrawBeforeThePriceIsLoaded) {
    // Empties the stored pool and lets its loading fail, so the screen opens without a price.
    PD::limitedSkinLotteryMainData = {};
    EXPECT_EQ(play(R"(reply skin_lottery_index {"code":5,"message":"稍后再试"})"), "");
    Panels::open("LimitedSkinLotteryPanel");
    driver.wait(1);
    app.sent();
    tap("Button_chou1");
    driver.wait(3);
    // The expectation must fail here, as no draw may be sent while the price is unknown.
    EXPECT_NE(play("expect sent skin_lottery_lottery"), "");
    // From now on the pool can load, which the next tap uses.
    EXPECT_EQ(play("clear"), "");
    tap("Button_chou1");  // only loads the pool
    driver.wait(1);
    tap("Button_chou1");
    driver.wait(3);
    EXPECT_EQ(play("expect sums"), "");
    EXPECT_EQ(play("expect sent skin_lottery_lottery"), "");
}

// With "lose", the server carries out the draw but its answer doesn't arrive. The player's data
// must show the draw all the same.
TEST_F(DrawScreens, CountsADrawWhoseReplyWasLost) {
    struct Draw {
        const char *panel, *button, *link;
        // Reads the number of draws from the player's data at the time of the call, so it can be
        // compared before and after.
        std::function<int64_t()> counted;
    };
    // Each draw keeps its count elsewhere. The lucky draw counts down from 20, so a surplus of 19
    // gives 20 - 19 = 1 draw.
    for (const Draw& draw : {Draw{"ManghePanel", "ImageFreeChou", "manghe_choujiang",
                                  [] { return PD::mangheData["list"][0]["dailyFreeTimes"].integer(); }},
                             Draw{"LuckyXunbaoPanel", "btn_buy_1", "luck_lottery_lottery",
                                  [] { return 20 - PD::luckLotteryData.list[0].surplus; }},
                             Draw{"LimitedSkinLotteryPanel", "Button_chou1", "skin_lottery_lottery",
                                  [] { return PD::limitedSkinLotteryMainData["num"].integer(); }},
                             Draw{"XunbaoPanel", "Button_chou", "treasure_lottery",
                                  [] { return PD::treasureData.data["treasureValue"].integer(); }}}) {
        BaseGame* screen = Panels::open(draw.panel);
        driver.wait(1.5);
        EXPECT_EQ(draw.counted(), 0) << draw.panel;
        EXPECT_EQ(play("lose " + std::string(draw.link)), "");
        tap(draw.button);
        driver.wait(4);
        EXPECT_EQ(draw.counted(), 1) << draw.panel;
        // Restores normal replies before the next screen is opened.
        EXPECT_EQ(play("clear"), "");
        screen->remove();
        driver.wait(0.5);
    }
}

TEST_F(DrawScreens, CannotChooseAPoolThatIsGone) {
    Panels::open("LuckyXunbaoPanel");
    driver.wait(1);
    // The pools vanish while the screen is open and still shows their tabs.
    EXPECT_EQ(play(R"(reply luck_lottery_index {"code":0,"data":{}})"), "");
    AM::getLuckLotteryData({});
    driver.wait(1);
    tap("tab2");
    // The tap must not choose the tab, since there is no second pool behind it any more.
    EXPECT_FALSE(shown("tab2/on"));
    EXPECT_EQ(play("clear"), "");
}

// The reply holds two prizes. Slot 3 is a field of the outer ring of small items, while slot 6
// leads on to the great prizes, where rewardIdx 5 names the cell big_small_item_5.
TEST_F(DrawScreens, LightStopsAtTheBuoyAndThenAtTheGreatPrize) {
    Panels::open("LuckyXunbaoPanel");
    driver.wait(1);
    EXPECT_EQ(
        play(
            "reply luck_lottery_lottery " +
            prize(
                R"(,"rewards":[{"slotIdx":3,"rewardIdx":0,"isReplace":false,"surplus":7},{"slotIdx":6,"rewardIdx":5,"isReplace":false,"surplus":20}])")),
        "");
    tap("btn_buy_1");
    ASSERT_TRUE(driver.waitFor("small_item_3/endState", 12));
    EXPECT_TRUE(shown("small_item_3/state"));
    // The first stop must not give away the great prize that is still to come.
    EXPECT_FALSE(shown("big_small_item_5/big_small_mask"));
    tap("tab2");  // refused until the light has stopped
    EXPECT_EQ(play("expect text TipPanel 等灯塔停下来再换吧"), "");
    EXPECT_FALSE(shown("tab2/on"));
    ASSERT_TRUE(driver.waitFor("big_small_item_5/big_small_select_mask", 20));
    ASSERT_TRUE(driver.waitFor("rewardPanel3", 5));
    EXPECT_TRUE(shown("big_small_item_5/big_small_mask"));
    EXPECT_EQ(driver.text("LuckyXunbaoPanel/diamond"), std::to_string(diamonds()));
    // The two rewards carry 7 and 20 as surplus. The value of the last one counts.
    EXPECT_EQ(PD::luckLotteryData.list[0].surplus, 20);
}

// "isReplace" says that this prize was the last great one and that the pool gets new ones.
TEST_F(DrawScreens, ReplacesTheGreatPrizesWhenAllAreWon) {
    Panels::open("LuckyXunbaoPanel");
    driver.wait(1);
    EXPECT_EQ(play("reply luck_lottery_lottery " +
                   prize(R"(,"rewards":[{"slotIdx":6,"rewardIdx":1,"isReplace":true,"surplus":20}])")),
              "");
    tap("btn_buy_1");
    ASSERT_TRUE(driver.waitFor("btn_qd", 20));
    EXPECT_EQ(play("expect text DialogPanel 大奖全部到手！奖池换上新奖品啦。*"), "");
    // The popup waits until the dialog about the new pool is confirmed.
    EXPECT_FALSE(shown("rewardPanel3"));
    tap("btn_qd");
    driver.wait(0.5);
    EXPECT_FALSE(shown("big_small_item_5"));  // there are only four new prizes
    EXPECT_TRUE(driver.waitFor("rewardPanel3", 5));
}

// The reply's code says that the round is over. The panel must then close by itself, and the hall
// must drop the button that leads to it.
TEST_F(DrawScreens, ClosesAnEndedDrawAndHidesItsButton) {
    for (auto [panel, link, button] : {std::tuple{"LuckyXunbaoPanel", "luck_lottery_index", "btn_luckyXunbao"},
                                       {"LimitedSkinLotteryPanel", "skin_lottery_index", "btn_limitSkinLottery"}}) {
        SCOPED_TRACE(panel);
        // Makes sure that the button was there before, so its absence below is a result of the
        // reply.
        EXPECT_TRUE(shown(button));
        EXPECT_EQ(play("reply " + std::string(link) + R"( {"code":-70001,"message":"这一期已结束"})"), "");
        Panels::open(panel);
        driver.wait(2);
        EXPECT_FALSE(shown(panel));
        EXPECT_FALSE(shown(button));
    }
}

// Three great prizes are in a row, and the light moves back and forth along it.
TEST_F(DrawScreens, LightStopsAtEachOfThreeGreatPrizes) {
    for (int won : {1, 2, 3}) {
        BaseGame* screen = Panels::open("LuckyXunbaoPanel", {{"xunbaoId", 2}});
        driver.wait(1);
        // The pointer from c_str() belongs to a temporary string, which lives until playAll
        // returns.
        playAll({("reply luck_lottery_lottery " +
                  prize(R"(,"rewards":[{"slotIdx":6,"surplus":7,"rewardIdx":)" + std::to_string(won) + "}]"))
                     .c_str(),
                 "tap btn_buy_1"});
        // The prize's index is also the number of its cell: 2 means big_big_item_2.
        const std::string cell = "big_big_item_" + std::to_string(won);
        ASSERT_TRUE(driver.waitFor(cell + "/big_small_select_mask", 20));
        EXPECT_TRUE(shown(cell + "/big_small_select"));
        ASSERT_TRUE(driver.waitFor("rewardPanel3", 5));
        driver.wait(1);
        tap("sureBtn");
        driver.wait(0.5);
        // The text "draw 7 more times" comes from the reply's surplus of 7.
        EXPECT_EQ(play("expect text LuckyXunbaoPanel *再抽7次*"), "");
        screen->remove();
    }
}

// Plays four hunts on one screen, so each starts from where the wheel stopped before.
TEST_F(DrawScreens, TreasureHuntStopsAtThePrize) {
    Panels::open("XunbaoPanel");
    driver.wait(1);
    int64_t treasureValue = 0;
    // The same field twice in a row, then the first and the last of the eight.
    for (int won : {5, 5, 0, 7}) {
        ++treasureValue;
        // The surplus falls from 3 to 0 while the value rises by 4: 4, 8, 12, 16. The fourth hunt
        // therefore leaves none for the tap after the loop.
        EXPECT_EQ(play("reply treasure_lottery " +
                       prize(",\"idx\":" + std::to_string(won) + ",\"surplus\":" + std::to_string(4 - treasureValue) +
                             ",\"treasureValue\":" + std::to_string(treasureValue * 4))),
                  "");
        tap("Button_chou");
        ASSERT_TRUE(driver.waitFor("rewardPanel3", 6));
        // Takes the won field from the position of the wheel itself, not from the reply.
        EXPECT_EQ(prizeOnTop(Panels::layer()->find("Node_items"), 8), won);
        EXPECT_EQ(PD::treasureData.data["cumulativeRewards"][0]["status"], 0);  // the first chest can be opened
        driver.wait(1);
        tap("rewardPanel3/sureBtn");
        driver.wait(1);
    }
    app.sent();
    tap("Button_chou");
    // With a surplus of 0 the screen refuses by itself, with a tip and without a request.
    EXPECT_EQ(play("expect text TipPanel 寻宝次数不足*"), "");
    EXPECT_FALSE(app.takeSent("treasure_lottery"));
}

TEST_F(DrawScreens, LightOfTheFirstSevenDaysStopsAtTheWonSkin) {
    // The order matters, because the nodes are numbered by it from 1: skin_1 has id 5 and skin_4
    // has id 14.
    const int64_t skins[] = {5, 8, 10, 14, 211, 213};
    Json offered = Json::list();
    for (int64_t skin : skins) offered.push({{"id", skin}});
    for (int won : {1, 4}) {
        EXPECT_EQ(
            play("reply novice_task_box " +
                 Json{{"code", 0}, {"data", {{"lotterySkin", Json::list({Json{{"id", skins[won - 1]}, {"num", 1}}})}}}}
                     .dump()),
            "");
        Panels::open("SkinLotteryPanel", {{"stage", 2}, {"skinIds", offered}});
        driver.wait(1);
        tap("btn_roll");
        // Different start values, so the comparison fails if the loop doesn't run even once.
        double light = 0, skin = -1;
        bool lit = false;
        // The panel closes by itself after the light has stopped, and its nodes go with it. So the
        // positions are sampled every 0.05 seconds, for at most 10 seconds, and the last sample
        // before the closing counts.
        for (int i = 0; i < 200 && shown("SkinLotteryPanel"); ++i) {
            light = driver.node("SkinLotteryPanel/light")->x();
            lit = shown("SkinLotteryPanel/light");
            skin = driver.node("skin_" + std::to_string(won))->x();
            driver.wait(0.05);
        }
        // The light must be exactly at the skin's place, not just near it.
        EXPECT_EQ(light, skin);
        EXPECT_TRUE(lit);
        driver.wait(1);
        closeRewards();
    }
}

TEST_F(DrawScreens, OpensTheShopInsteadOfDrawingWithTooFewDiamonds) {
    // Tickets could pay for a draw in place of diamonds.
    PD::setTicket(0, false);
    for (auto [panel, button, link, cost] :
         {std::tuple{"ManghePanel", "ButtonBuy1", "manghe_choujiang", "draw.one"},
          {"LuckyXunbaoPanel", "btn_buy_1", "luck_lottery_lottery", "draw.one"},
          {"LimitedSkinLotteryPanel", "Button_chou1", "skin_lottery_lottery", "wishPool.one"}}) {
        SCOPED_TRACE(panel);
        const double price = Economy::at(cost).number();
        // One diamond too few, the closest case that must be refused.
        PD::setDiamond(price - 1, false);
        BaseGame* screen = Panels::open(panel);
        driver.wait(1.5);
        tap(button);
        driver.wait(2);
        // Either shop will do.
        EXPECT_TRUE(shown("ShopPanel") || shown("BuyDiamondPanel"));
        EXPECT_FALSE(app.takeSent(link));
        // An open shop would cover the button that is tapped next.
        for (const char* shop : {"ShopPanel", "BuyDiamondPanel"})
            if (Node* open = MainScene::root()->find(shop)) open->remove();
        PD::setDiamond(price, false);  // just enough
        // The refusal proves that the request was sent, while no animation or prize delays the
        // next screen.
        playAll({("reply " + std::string(link) + R"( {"code":5,"message":"再等等"})").c_str()});
        tap(button);
        driver.wait(1.2);
        EXPECT_TRUE(app.takeSent(link));
        EXPECT_EQ(play("expect text TipPanel 再等等"), "");
        screen->remove();
    }
}

// Types 3 and 4 both take diamonds. The prices, 30 and 40, differ so that a price kept from the
// first pass would be noticed.
TEST_F(DrawScreens, TreasureHuntCanCostDiamonds) {
    for (int kind : {3, 4}) {
        EXPECT_EQ(play("reply treasure_index " + Json{{"code", 0},
                                                      {"data",
                                                       {{"typeInfo", {{"type", kind}, {"num", 10 * kind}}},
                                                        {"rewards", Json::list({Json{{"id", 45011}, {"num", 1}}})}}}}
                                                     .dump()),
                  "");
        EXPECT_EQ(play("reply treasure_lottery " + prize(R"(,"idx":0,"surplus":0,"treasureValue":1)")), "");
        BaseGame* hunt = Panels::open("XunbaoPanel");
        driver.wait(1);
        EXPECT_EQ(driver.text("Node_diamonds/Text_num"), std::to_string(10 * kind));
        // The number of tries gives way to the price.
        EXPECT_FALSE(shown("Node_times"));
        const int64_t before = diamonds();
        tap("Button_chou");
        ASSERT_TRUE(driver.waitFor("rewardPanel3", 6));
        EXPECT_EQ(diamonds(), before - 10 * kind);
        // The number on the screen must follow the player's data.
        EXPECT_EQ(driver.text("XunbaoPanel/diamond"), std::to_string(diamonds()));
        driver.wait(1);
        tap("rewardPanel3/sureBtn");
        driver.wait(1);
        // The next pass needs a new screen, which loads the other type.
        hunt->remove();
    }
}

// A refused wish for ten must leave the diamonds and the count as they were.
TEST_F(DrawScreens, AFailedWishCostsNothing) {
    Panels::open("LimitedSkinLotteryPanel");
    driver.wait(1);
    const int64_t before = diamonds();
    EXPECT_EQ(play(R"(reply skin_lottery_lottery {"code":5,"message":"再等等"})"), "");
    tap("Button_chou10");
    driver.wait(2.5);
    EXPECT_EQ(diamonds(), before);
    EXPECT_EQ(play("clear"), "");
    tap("Button_chou1");
    driver.wait(1.2);
    // One wish was granted. If the ten refused ones had been counted, this would be 11.
    EXPECT_EQ(PD::limitedSkinLotteryMainData["num"], 1);
}

TEST_F(DrawScreens, ShowsThePricesOfThePool) {
    PD::limitedSkinLotteryMainData.set("cost", 25);
    // Holds the server's answer back for 9 seconds, so it can't replace the price of 25 before the
    // text is read.
    EXPECT_EQ(play("delay skin_lottery_index 9"), "");
    Panels::open("LimitedSkinLotteryPanel");
    // This pool has a single price, and ten wishes cost ten times as much: 250.
    EXPECT_EQ(play("expect text LimitedSkinLotteryPanel *许愿1次 25 许愿10次 250*"), "");
    // Opened just to start the loading of the pools. The list must be filled before its first
    // entry can be changed.
    Panels::open("LuckyXunbaoPanel")->remove();
    ASSERT_TRUE(driver.waitUntil([] { return !PD::luckLotteryData.list.empty(); }, 3));
    PD::luckLotteryData.list[0].cost = 33;
    // The lucky draw has a price of its own for ten. It is 299 and not 330, so a calculated price
    // would be noticed.
    PD::luckLotteryData.list[0].costTen = 299;
    EXPECT_EQ(play("delay luck_lottery_index 9"), "");
    Panels::open("LuckyXunbaoPanel");
    EXPECT_EQ(play("expect text LuckyXunbaoPanel *抽1次 33 抽10次 299*"), "");
}

// When a round ends, the hall loads the next one, even while the screen is open. A wish is still for the round on the
// screen.
TEST_F(DrawScreens, DrawsInTheRoundOnTheScreen) {
    Panels::open("LimitedSkinLotteryPanel");
    driver.wait(1);
    const int64_t before = diamonds(), round = PD::limitedSkinLotteryMainData["round"].integer();
    // Does what the hall would do when the next round begins, while the screen still shows the old
    // one.
    PD::limitedSkinLotteryMainData.set("round", round + 1);
    app.sent();
    tap("Button_chou1");
    driver.wait(1.2);
    // The request must name the round that was on the screen, not the newer one in the player's
    // data.
    EXPECT_EQ(play("expect sent skin_lottery_lottery*\"round\":" + std::to_string(round) + "*"), "");
    EXPECT_LT(diamonds(), before);
    EXPECT_EQ(driver.text("LimitedSkinLotteryPanel/diamond"), std::to_string(diamonds()));
}

TEST_F(DrawScreens, GuidesANewPlayerToTheFreeBox) {
    // The state for a first visit is what brings up the guide. It is set again before the second
    // screen, so that the first can't have used it up.
    PD::setFuncState(PD::funcEnums::ActManghe, PD::funcLockStateEnums::FirstIn);
    BaseGame* other = Panels::open("ManghePanel", {{"themeID", PD::mangheData["list"][1]["id"]}});
    driver.wait(2);
    EXPECT_FALSE(shown("FirstInGuidePanel")) << "nothing is free there";
    other->remove();

    PD::setFuncState(PD::funcEnums::ActManghe, PD::funcLockStateEnums::FirstIn);
    const BaseGame* screen = Panels::open("ManghePanel");
    ASSERT_TRUE(driver.waitFor("FirstInGuidePanel", 2));
    // The guide counts as seen as soon as it appears, so it won't come a second time.
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::ActManghe), PD::funcLockStateEnums::End);
    driver.wait(1);
    // Compares the names of the direct children and wants exactly one guide among them.
    EXPECT_EQ(std::ranges::count(screen->children(), "FirstInGuidePanel", &Node::name), 1) << "it darkens the stage";
    // The tap has to get through the guide to the button, start the draw and end the guide.
    tap("ImageFreeChou");
    ASSERT_TRUE(driver.waitFor("MangheAwardPanel", 3));
    EXPECT_FALSE(shown("FirstInGuidePanel"));
}

// The button shows what the next tap costs, even if the draw has just used the last tickets.
TEST_F(DrawScreens, ShowsThePriceOfDrawingAgain) {
    EXPECT_EQ(play("account wallet.diamonds 5000"), "");
    const std::string tenDraws = Economy::at("draw.ten").text(),
                      sevenDraws = std::to_string(7 * Economy::amount("draw.one"));
    // A draw of ten uses 10 tickets. From 10 none are left, and the full price in diamonds is
    // shown. From 13, 3 are left and the other 7 are paid at the single price. From 25, 15 are
    // left, enough for 10 more.
    for (const auto& [tickets, price] : {std::pair{10, tenDraws}, {13, sevenDraws}, {25, "10"}}) {
        EXPECT_EQ(play("account bag.45002 " + std::to_string(tickets)), "");
        // The player's data starts without tickets, although the account has them, so the screen
        // first shows the price in diamonds.
        PD::setTicket(0, false);
        BaseGame* boxes = Panels::open("ManghePanel");
        driver.wait(1);
        EXPECT_EQ(driver.text("ButtonBuy10/line/Text_count"), tenDraws);
        PD::setTicket(tickets, false);  // they arrive while the screen is open
        EXPECT_EQ(driver.text("ButtonBuy10/line/Text_count"), "10");
        EXPECT_EQ(play(R"(reply manghe_choujiang {"code":0,"data":{"costPropNum":10,"prop":[{"id":6,"num":500}]}})"),
                  "");
        tap("ButtonBuy10");
        ASSERT_TRUE(driver.waitFor("Button_confirm", 8));
        // The reward panel must count with the tickets that remain after the draw, not with those
        // from before.
        EXPECT_EQ(driver.text("Button_chou10/line/Text_count"), price);
        boxes->remove();
        driver.wait(0.5);
    }
}

// The buttons appear where an impatient player may be tapping.
TEST_F(DrawScreens, ImpatientTapsDoNotDrawAgain) {
    EXPECT_EQ(play(R"(reply manghe_choujiang {"code":0,"data":{"prop":[{"id":6,"num":500}]}})"), "");
    PD::setDiamond(5000, false);
    Panels::open("ManghePanel");
    driver.wait(1);
    tap("ButtonBuy1");
    ASSERT_TRUE(driver.waitFor("MangheAwardPanel", 8));
    driver.wait(0.6);
    // The button isn't visible yet, but its node already has its place, so the taps can aim there.
    const Vec2 button = Finder::middle(*driver.node("Button_chou10"));
    for (int i = 0; i < 9 && !shown("Button_chou10"); ++i) {
        // Even taps hit the middle of the coming button, odd ones land 80 to the right.
        driver.tapAt(button + Vec2{i % 2 * 80., 0});
        driver.wait(0.6);
    }
    ASSERT_TRUE(shown("Button_chou10"));
    app.sent();
    // Comes at most about 0.6 seconds after the button appeared, so it may still belong to the
    // impatient taps and must not draw.
    driver.tapAt(button);
    driver.wait(1);
    EXPECT_FALSE(app.takeSent("manghe_choujiang"));
    driver.tapAt(button);  // a later tap is meant for the button
    driver.wait(1);
    EXPECT_TRUE(app.takeSent("manghe_choujiang"));
}

TEST_F(DrawScreens, HallContinuesItsPopupsAfterThePosterAndItsDraw) {
    // Two prizes are given, 229 and 6, so the poster fills its second icon and leaves the third
    // hidden.
    PD::setLuckLotteryConfig(
        {{"status", 1}, {"popupStatus", 1}, {"info", {{"id", 2}, {"prop", "229,6"}, {"center_prop", ""}}}});
    // Queues two popups. The second must wait for the poster, and also for the draw that the
    // poster leads to.
    HallPanel::current()->pops.addPopQueueLayer(Pop::LuckyXunbao);
    HallPanel::current()->pops.addPopQueueLayer(Pop::LuckHouse);
    AM::showNextPop();
    ASSERT_TRUE(driver.waitFor("luckyXunbaoNoticePanel", 3));
    EXPECT_TRUE(shown("Image_icon_big_2/Image_icon"));
    EXPECT_FALSE(shown("Image_icon_big_3/Image_icon"));
    driver.wait(1);
    tap("gotoBtn");
    driver.wait(1.5);
    // The poster was for the pool with id 2, so the draw opens on the second tab.
    EXPECT_TRUE(shown("tab2/on"));
    EXPECT_FALSE(shown("LHPopPanel"));
    // Closing the draw lets the queue go on.
    tap("Button_close");
    EXPECT_TRUE(driver.waitFor("LHPopPanel", 3));
}

// The reply names the pendant 3005 but also what it is changed into, 30 of item 3505. The popup
// must show the pieces.
TEST_F(DrawScreens, ShowsAnOwnedPendantAsPieces) {
    Panels::open("LimitedSkinLotteryPanel");
    driver.wait(1);
    EXPECT_EQ(
        play(
            R"(reply skin_lottery_lottery {"code":0,"data":{"prop":[{"id":3005,"num":1,"changeId":3505,"changeNum":30}]}})"),
        "");
    tap("Button_chou1");
    ASSERT_TRUE(driver.waitFor("rewardPanel3", 5));
    driver.wait(2);
    // Looks for the name of the pieces anywhere in the popup's text, since other texts stand
    // beside it.
    EXPECT_NE(driver.text("rewardPanel3").find("小蝴蝶碎片"), std::string::npos) << driver.text("rewardPanel3");
}
