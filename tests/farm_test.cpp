// Tests the food farm: its rules, the server's side, and the board.
#include <gtest/gtest.h>

#include "driver/Finder.h"
#include "engine/base/Clock.h"
#include "engine/scene/Events.h"
#include "engine/scene/Loop.h"
#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "server/features/Farm.h"
#include "src/features/modes/FuncLocks.h"
#include "src/player/clock/GameDay.h"
#include "src/player/HallState.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigGuideManager.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "tests/logged_in.h"
#include "tests/server_host.h"

namespace {
// Returns a row of the table of dishes, with these fields changed.
Json row(Json fields = Json::object()) {
    // These defaults are the base of the numbers expected below: two dishes earn 10 + 10 = 20 gold
    // a second, and an addCoefficient of 1500 raises a price by 15 percent per purchase.
    Json row{{"getCoinSpeed", 10},         {"salePrice", 50},        {"buyPrice", 100},
             {"addCoefficient", 1500},     {"buyFoodRange", "1"},    {"matchTrigerLvUpRange", "0,2"},
             {"maxLvFoodRefreshTimes", 2}, {"juniorBoxOpenFood", 1}, {"unlockReward", 40}};
    // set() replaces a default of the same name and adds names that are not there yet, so a test
    // passes just the fields it is about, such as buyTimesTrigerLvUp, which has no default here.
    for (const auto& [name, value] : fields.members()) row.set(name, value);
    return row;
}

// Runs the rules on PigData itself, without a board or a server. The state is global, so the
// constructor restarts the farm for each test, and a test calls startFarm() again when it needs
// other rows or another level.
class FarmRules : public ScreenTest {
protected:
    // The calls in a test body come after this one, so a second startFarm() replaces both the
    // table and the state that was built from it.
    FarmRules() { startFarm(); }
    // Starts a farm with six grades of dishes.
    void startFarm(const Json& levelRow = Json::object(), int level = 1) {
        // The order matters: the table of dishes must be filled before PigData builds its state
        // from it, and the level must be set before initData() and the first offer use it.
        // guideIsOver is set because checkBuyLevel() makes no offers during the guide.
        Json table = Json::object();
        for (int grade = 1; grade <= 6; ++grade) table.set(std::to_string(grade), row(levelRow));
        GD::foodSundry.fill(table);
        PigData::init();
        PigData::maxCurGrade = level;
        PigData::guideIsOver = true;
        PigData::initData();
        PigData::offerRandomDish();
    }
    // Fills the plates from number 1 on and leaves those beyond the list as they are, so a test
    // passes 0 to clear a plate. It writes the grades directly, which bypasses updateItemData()
    // and its level-ups; therefore the income must be recalculated here.
    void placeDishes(std::initializer_list<int> grades) {
        int index = 0;
        for (int grade : grades) PigData::pigDatas[size_t(++index)].grade = grade;
        PigData::calculateOutputPerSecond();
    }
    // Returns the values of the events that the action causes, in their order. The listener holds
    // a reference to the local list, so it must be removed before this method returns.
    std::vector<Json> eventsDuring(const char* event, const std::function<void()>& action) {
        std::vector<Json> values;
        const int listener = Events::listen(root, event, [&](const Event& e) { values.push_back(e.value); });
        action();
        Events::removeListener(listener);
        return values;
    }
};
}  // namespace

// Amounts up to 1,000,000 are written in full. Larger ones are divided by 1000 until they are no
// longer above that, and each division moves one letter on: 1,000,001 becomes 1,000a, while
// 1,000,000,000 is exactly 1,000,000a. Fractions are cut off and negative amounts show 0. The
// value 10^18 + 1 has no exact double, so integers must be compared as integers; rounded, it would
// show 1,000,000 with the letter before e.
TEST_F(FarmRules, ShortensLargeNumbers) {
    for (auto [score, text] :
         std::initializer_list<std::pair<int64_t, const char*>>{{-5, "0"},
                                                                {0, "0"},
                                                                {999, "999"},
                                                                {1000, "1,000"},
                                                                {1'000'000, "1,000,000"},
                                                                {1'000'001, "1,000a"},
                                                                {2'500'000, "2,500a"},
                                                                {1'000'000'000, "1,000,000a"},
                                                                {1'000'000'001, "1,000b"},
                                                                {120'000'000'000, "120,000b"},
                                                                {1'000'000'000'000'000, "1,000,000c"},
                                                                {1'000'000'000'000'000'001, "1,000e"},
                                                                {INT64_MAX, "9,223e"}})
        EXPECT_EQ(PigTool::getRPScoreShow(score), text) << score;
    // Amounts beyond 64 bits are passed as doubles. The letter z stands for 26 divisions, so 1e84
    // / 1e78 = 1,000,000z; one more division gives 5e84 / 1e81 = 5,000 with ba, which follows z.
    EXPECT_EQ(PigTool::getRPScoreShow(1e84), "1,000,000z");
    EXPECT_EQ(PigTool::getRPScoreShow(5e84), "5,000ba");
}

// The two dishes earn 20 a second, paid as 60 every three seconds: nothing after 2.5 s, 60 after
// 3.5 s.
TEST_F(FarmRules, AddsGoldEveryThreeSecondsAndFasterInASpeedUp) {
    placeDishes({1, 2});
    driver.wait(2.5);
    EXPECT_EQ(PigData::money, 0);
    driver.wait(1);
    EXPECT_EQ(PigData::money, 60);

    // The boost lasts two seconds. While it runs, the 60 gold of a payout arrive every second
    // instead of every third, which is why 180 and 240 follow one second apart once inHome is set.
    PigData::setSpeedUp(true, 2, true);
    driver.wait(3);  // the board is closed, so the boost is paused
    EXPECT_EQ(PigData::money, 120);
    EXPECT_EQ(PigData::speedUpData.leftTime, 2);
    PigData::inHome = true;
    driver.wait(1);
    EXPECT_EQ(PigData::money, 180);
    // The second boosted second uses up the time. Its payout still counts, and the end is
    // announced by exactly one event.
    const auto ended = eventsDuring(TM::UPDATE_PIG_SPEED_UP, [&] { driver.wait(1); });
    EXPECT_EQ(PigData::money, 240);
    ASSERT_EQ(ended.size(), 1u);
    EXPECT_FALSE(PigData::speedUpData.isInSpeedUp);

    // The pause of the ad purchase is a deadline on the clock, unlike the boosts, which count
    // down. After 490 + 1 seconds the deadline of 500 is still ahead; after 10 + 1 more it has
    // passed.
    PigData::allBuyData.buyByAdEnable = false;
    PigData::allBuyData.buyByAdCDTime = PD::deadlineIn(500);
    PigData::setAutoHc(true, 30, true);
    // The clock jumps without any frames in between. The jump must neither be paid as income nor
    // be taken from the time of automatic merging, so the gold stays at 240 and leftTime at 30.
    Clock::advance(490);  // in the background
    driver.wait(1);
    EXPECT_EQ(PigData::money, 240);
    EXPECT_EQ(PigData::autoHcData.leftTime, 30);
    EXPECT_FALSE(PigData::allBuyData.buyByAdEnable);
    Clock::advance(10);
    driver.wait(1);
    EXPECT_TRUE(PigData::allBuyData.buyByAdEnable);
}

// Two dishes earn about INT64_MAX / 2 a second, which still fits. An hour of that does not, so
// goldIn() must stop at the largest number instead of wrapping to a negative one.
TEST_F(FarmRules, GoldDoesNotOverflow) {
    startFarm({{"getCoinSpeed", INT64_MAX / 4}});
    placeDishes({1, 2});
    EXPECT_EQ(PigData::goldIn(3600), INT64_MAX);
    // With true as the second argument, setMoney() adds to the gold instead of replacing it. The
    // first payout already reaches the limit, so the second one checks that the sum stops there,
    // too.
    for (int i = 0; i < 2; ++i) PigData::setMoney(PigData::goldIn(3600), true);
    EXPECT_EQ(PigData::money, INT64_MAX);
}

// A second boost adds its time to the running one, 30 + 60 = 90, instead of starting again. Both
// calls send an event; newGet tells a new boost from an extension, and addTime carries the added
// seconds rather than the total.
TEST_F(FarmRules, ExtendsARunningBoost) {
    const auto events = eventsDuring(TM::UPDATE_PIG_SPEED_UP, [] {
        PigData::setSpeedUp(true, 30, true);
        PigData::setSpeedUp(true, 60, true);
    });
    ASSERT_EQ(events.size(), 2u);
    EXPECT_TRUE(events[0]["newGet"].flag());
    EXPECT_FALSE(events[1]["newGet"].flag());
    EXPECT_EQ(events[1]["addTime"].integer(), 60);
    EXPECT_EQ(PigData::speedUpData.leftTime, 90);
}

TEST_F(FarmRules, PricesRiseWithEachPurchase) {
    PigData::addBuyCount(1, 2);
    EXPECT_EQ(PigData::getGoodBuyPrice(1), 132);
    EXPECT_EQ(PigData::getGoodBuyPrice(2), 100);
    // The restart also clears the purchase counts: one purchase at 13 percent gives 113.
    startFarm({{"addCoefficient", 1300}});
    PigData::addBuyCount(1);
    EXPECT_EQ(PigData::getGoodBuyPrice(1), 113);
    PigData::addBuyCount(1, 100'000);
    EXPECT_GT(PigData::getGoodBuyPrice(1), 0);  // also if it is too large for a number
}

// The level is the highest grade reached so far. A new dish that beats it raises it in one step,
// however many grades it skips, and the dish offered on the button is chosen anew.
TEST_F(FarmRules, ABetterDishRaisesTheLevelAndRestartsTheOffers) {
    startFarm({{"buyFoodRange", "0,1,2"}});
    int rises = 0;
    const int listener = Events::listen(root, TM::UPDATE_PIG_LEVEL_UP, [&](const Event&) { ++rises; });
    PigData::updateItemData(3, 3);
    EXPECT_EQ(rises, 1);  // although it skips a grade
    EXPECT_EQ(PigData::maxCurGrade, 3);
    // first the last grade of the range, then a random one for two purchases
    EXPECT_EQ(PigData::homeBuyData.staticLevel, 2);
    // The first purchase uses up the fixed offer and draws the random one. Its grade is not known
    // beforehand, so the test remembers it and checks that the next purchase leaves it in place.
    PigData::buyFood();
    const int fixed = PigData::homeBuyData.staticLevel;
    PigData::buyFood();
    EXPECT_EQ(PigData::homeBuyData.staticLevel, fixed);
    // A grade above the table is cut to its highest, here 6. The level rises from 3 to 6 with one
    // more event.
    PigData::updateItemData(4, 99);
    EXPECT_EQ(PigData::pigDatas[4].grade, 6);
    EXPECT_EQ(rises, 2);
    Events::removeListener(listener);

    // Progress is measured in dishes of grade 1, where each grade is worth two of the grade below.
    // At level 3 the next dish needs 8 of them: three make 3 / 8 = 0.375, cut to 0.37, and the box
    // adds nothing.
    startFarm({}, 3);
    placeDishes({1, 1, 1, PigData::boxNormal});
    EXPECT_DOUBLE_EQ(PigData::getExpProgress(), 0.37);
    // Here the worth is 4 + 2 + 2 = 8 of 8, so progress is 1. The 0 removes the box from plate 4.
    placeDishes({3, 2, 2, 0});
    EXPECT_DOUBLE_EQ(PigData::getExpProgress(), 1);
}

// An offer comes with every third purchase and every second merge of a suitable grade. The
// counters live in PigData and carry over from one call of countOffers to the next, so the order
// of the lines below matters.
TEST_F(FarmRules, OffersABetterDishAfterSomePurchasesAndMerges) {
    startFarm({{"buyTimesTrigerLvUp", 3}, {"matchTimesTrigerLvUp", 2}, {"TrigerLvUpMaxNum", 2}});
    // Writes one character per call, x for an offer and a dot for none, so that a failure shows at
    // which call the rhythm broke.
    auto countOffers = [](bool (*check)(int), int grade, int times) {
        std::string offers;
        for (int i = 0; i < times; ++i) offers += check(grade) ? 'x' : '.';
        return offers;
    };
    EXPECT_EQ(countOffers(PigData::checkBuyLevel, 1, 7), "..x..x.");
    EXPECT_EQ(countOffers(PigData::checkBuyLevel, 2, 7), ".......");  // not in the range
    EXPECT_EQ(countOffers(PigData::checkHcLevel, 2, 8), ".x.x....");  // at most two a day
    PigData::homeBuyData.curInRangeBuyTimes = 9;                      // from another level
    // The counter of 9 is already past the threshold of 3, so the check must be "at least" and not
    // "equal", or no offer would ever come. This is also the third offer for a purchase, so the
    // limit of two concerns the merges.
    EXPECT_EQ(countOffers(PigData::checkBuyLevel, 1, 1), "x");
    // During the guide there are no offers: six calls would otherwise contain two.
    PigData::guideIsOver = false;
    EXPECT_EQ(countOffers(PigData::checkBuyLevel, 1, 6), "......");
}

// Boxes that find no room wait in a queue of at most six. A food box goes behind the others,
// although it was recorded first.
TEST_F(FarmRules, QueuesUpToSixBoxesInOrder) {
    using namespace PigData;
    // One food box is left for today, so the second of the two recorded below must be dropped.
    boxData.boxFoodDropLeftTimes = 1;
    for (int box : {boxFood, boxFood, boxNormal, boxHigh}) recordWaitDropBox(box);
    EXPECT_EQ(boxData.waitDropList, (std::vector<int>{boxNormal, boxHigh, boxFood}));
    // Three boxes wait already, so five more would make eight; those beyond the sixth are
    // discarded.
    for (int i = 0; i < 5; ++i) recordWaitDropBox(boxNormal);
    EXPECT_EQ(boxData.waitDropList.size(), 6u);

    // These are the boxes on the purchase button, counted per grade: two of grade 2 and one of
    // grade 4. A purchase takes the one of grade 4 first, which leaves two boxes with 2 as the
    // highest grade.
    addDropBox(2, 2);
    addDropBox(4, 1);
    EXPECT_EQ(getMaxLevelDropBox(), 4);
    buyFood();  // uses a box of the highest grade
    EXPECT_EQ(getMaxLevelDropBox(), 2);
    EXPECT_EQ(getDropBoxCount(), 2);
}

// getCommonData() builds the report for the server, and returns a value that doesn't exist when
// the table contradicts the level. An empty table is plausible at level 1 but not at level 2,
// where a dish of that grade should be on it.
TEST_F(FarmRules, NeverReportsADamagedTable) {
    EXPECT_TRUE(PigData::getCommonData().exists());
    PigData::maxCurGrade = 2;
    EXPECT_FALSE(PigData::getCommonData().exists());
    // Boxes are reported in different ways: the normal one as a dish of grade 1, the one that is
    // just opening as the grade it was given, 2, and the high one as its own code, -2. The 2 makes
    // the table match the level again, so the report exists.
    PigData::updateItemData(1, PigData::boxNormal);
    PigData::updateItemData(2, PigData::boxShowNormal, false, 2);
    PigData::updateItemData(3, PigData::boxHigh);
    EXPECT_EQ(PigData::getCommonData()["site"].text(), "[1,2,-2,0,0,0,0,0,0,0,0,0]");
}

// --- The server

namespace {
// Talks to the server by its web requests alone, without a game. Each test has its own server and
// one player, and it moves time by changing now; nothing else advances the server's clock.
struct FarmServer : testing::Test {
    // Declared before the server because members are initialised in this order, and the server's
    // clock reads this one.
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};

    // Sends one request as player 100001 and returns the parsed reply. The reply is filled in by
    // the callback, so this relies on handleHttp() answering before it returns.
    Json request(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity("100001"));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    // The lists travel as text that contains JSON, not as JSON lists, and the server has to parse
    // them. Tests override or add fields with set().
    static Json report(const std::string& site, int64_t gold) {
        return {{"gold", gold}, {"site", site}, {"buy_times", "[]"}, {"junior_box", "[]"}};
    }
    // One dish of grade 8, which earns 2000 gold a second; the absences below are calculated with
    // that rate.
    static constexpr const char* kSite = "[8,0,0,0,0,0,0,0,0,0,0,0]";
};
}  // namespace

// Only two hours are paid, however long the absence: 3544 * 7200 = 25,516,800 gold. The first
// request starts the farm, so the gold of the second one is the base of the later sum.
TEST_F(FarmServer, AWeekAwayEarnsTwoHoursOfGold) {
    request("pig_getInfo");
    const int64_t gold = request("pig_getInfo")["data"]["gold"].integer();
    request("speedTime", {{"type", 0}});
    EXPECT_EQ(request("pig_getInfo")["data"]["speed_time"]["food_value"].integer(), 1);
    now += 7 * 24 * 3600'000LL;
    const Json week = request("pig_getInfo")["data"];
    EXPECT_EQ(week["offline"]["gold_offline"].integer(), 3544 * 7200);
    EXPECT_EQ(week["gold"].integer(), gold + 3544 * 7200);
    // The count of boosts bought today starts again with the new day, while the bought time of 60
    // seconds must survive it.
    EXPECT_EQ(week["speed_time"]["food_value"].integer(), 0);
    EXPECT_EQ(week["speed_time"]["surplus"].integer(), 60);  // a boost is paused meanwhile
    EXPECT_EQ(week["food_value_drop"]["surplus_times"].integer(), 6);
    EXPECT_EQ(request("offlineGoldMulti")["data"]["golds"].integer(), 3544 * 7200);
    EXPECT_NE(request("offlineGoldMulti")["code"].integer(), 0);  // only once
    EXPECT_EQ(request("pig_getInfo")["data"]["offline"]["offline_remind"].integer(), 0);
}

// A player who didn't double the gold of a night may still double that of a short absence.
TEST_F(FarmServer, AnAdDoublesTheAbsenceThatTheGameShows) {
    // Moves the clock and then loads the farm, which is the moment when the server settles an
    // absence.
    const auto afterSeconds = [this](int64_t seconds) {
        now += seconds * 1000;
        return request("pig_getInfo")["data"]["offline"]["gold_offline"].integer();
    };
    // Starts the farm, so that the night has a beginning to be measured from.
    afterSeconds(0);
    const int64_t night = afterSeconds(8 * 3600), shortAbsence = 2000 * 90;
    // the same amount, since the reply may have got lost
    for (int seconds : {10, 90}) EXPECT_EQ(afterSeconds(seconds), night);
    // A report shows that the game has received the gold. Only now may the next absence replace
    // the night: 90 seconds at 2000 make 180,000.
    request("setInfo", report(kSite, 0));
    EXPECT_EQ(afterSeconds(90), shortAbsence);
    // The request names the amount that the player sees, and the server doubles only that one. A
    // negative amount is refused, and so is that of the night, even after the right one has been
    // doubled.
    EXPECT_NE(request("offlineGoldMulti", {{"gold", -shortAbsence}})["code"], 0);
    EXPECT_EQ(request("offlineGoldMulti", {{"gold", shortAbsence}})["data"]["golds"], shortAbsence);
    EXPECT_NE(request("offlineGoldMulti", {{"gold", night}})["code"], 0);
    // Ten seconds are too short to count as an absence.
    EXPECT_EQ(afterSeconds(10), 0);
}

// The payout for the absence overtakes the report that was sent on leaving. That report carries
// the older gold of 900,000, which must not erase the payout; the time in "at" tells the server
// which came first. The result is 900,000 + 2000 * 3600 = 8,100,000.
TEST_F(FarmServer, ALateReportKeepsTheGoldOfTheAbsence) {
    request("pig_getInfo");
    const Json leavingReport = report(kSite, 900'000).set("at", now / 1000);
    now += 3600'000;
    request("offlineGold", Json(leavingReport).set("until", now / 1000));
    request("setInfo", Json(leavingReport).set("at", leavingReport["at"].text()));  // as text, like the game
    EXPECT_EQ(request("pig_getInfo")["data"]["gold"].integer(), 900'000 + 2000 * 3600);
}

// A number like 1e308 becomes long in the file, and each change writes the whole record.
TEST(FarmRecord, StoresOnlyNumbers) {
    Json hugeNumbers = Json::list();
    for (int i = 0; i < 1000; ++i) hugeNumbers.push(1e308);
    // Eleven grades and the long list make twelve entries, so the table has the right length and
    // only a check of the entries themselves can notice the list.
    Json site = Json::parse("[1,0,0,0,0,0,0,0,0,0,0]");
    site.push(hugeNumbers);
    ServerHost host;
    TempFolder folder;
    const auto recordSize = [](LocalServer& server) { return server.account("a")["farm"].dump().size(); };
    // The second pass opens the same file with a new server. The record saved there holds the
    // oversized fields planted at the end of the first pass, and must be small again once the
    // player has logged in.
    for (const bool hasOldRecord : {false, true}) {
        LocalServer server(host.options(folder.file("accounts.db")));
        TestClient player(server, Channel::game);
        player.logIn("a");
        EXPECT_LT(recordSize(server), 2000U);
        // The report is accepted, but the list inside the table must not be stored. Kept, its
        // thousand numbers would take far more than the 2000 characters allowed below.
        EXPECT_EQ(callLink(server, "setInfo", {{"gold", 5}, {"site", site.dump()}})["code"], 0);
        host.advance(3600);
        // A list is no time, so the server can't use "at" from this request. It still has to pay
        // the hour that has passed by its own clock.
        EXPECT_GT(callLink(server, "offlineGold", {{"at", hugeNumbers}})["data"]["gold_offline"].integer(), 0);
        EXPECT_LT(recordSize(server), 2000U);
        if (hasOldRecord) continue;
        server.account("a").ensure("farm").set("leftAt", hugeNumbers).set("site", site);  // as earlier versions did
        // A further request to the server before it closes, since the next pass reads the planted
        // fields from the file.
        callLink(server, "pig_log");
    }
}

// The server limits what a report can claim. Some reports are refused as a whole, others are
// accepted with the impossible parts cut or ignored, and the checks below rely on which is which.
TEST_F(FarmServer, RefusesImpossibleReports) {
    request("pig_getInfo");
    EXPECT_EQ(request("setInfo", report(kSite, 900'000))["code"].integer(), 0);
    EXPECT_EQ(request("pig_getInfo")["data"]["gold"].integer(), 900'000);
    // This report isn't refused; the gold is cut to what the player can have earned.
    request("setInfo", report(kSite, INT64_MAX));
    EXPECT_LT(request("pig_getInfo")["data"]["gold"].integer(), 100'000'000);
    // Three tables that are refused: a grade that is too high, a table that is too short, and a
    // negative code that stands for no box.
    EXPECT_NE(request("setInfo", report("[40,0,0,0,0,0,0,0,0,0,0,0]", 5))["code"].integer(), 0);
    EXPECT_NE(request("setInfo", report("[1]", 5))["code"].integer(), 0);
    EXPECT_NE(request("setInfo", report("[8,-7,0,0,0,0,0,0,0,0,0,0]", 5))["code"].integer(), 0);
    // A refused request must leave no trace, so the whole record is compared and not just the
    // level.
    const Json before = server.readAccount("100001")["farm"];
    EXPECT_NE(request("upgrade", report(kSite, 5).set("level", 9))["code"].integer(), 0);  // the table has no such dish
    EXPECT_EQ(server.readAccount("100001")["farm"], before);

    // Of these four stacks only [5,2] is plausible. The others name a grade far above the player's
    // level, a negative count and an absurdly large count, and are dropped without refusing the
    // report.
    request("setInfo",
            report(kSite, 5).set("buy_times", "[7,3]").set("junior_box", "[[39,5],[5,2],[4,-3],[4,1000000]]"));
    // purchases are never taken back
    request("setInfo", report(kSite, 5).set("buy_times", "[1]").set("junior_box", "[[5,2],[39,1]]"));
    const Json kept = request("pig_getInfo")["data"];
    EXPECT_EQ(kept["buy_times"][0].integer(), 7);
    EXPECT_EQ(kept["buy_times"][1].integer(), 3);
    EXPECT_EQ(kept["junior_box"].dump(), "[[5,2]]");

    request("superBox", {{"type", 0}});  // three boxes, which the next report knows or not
    // "heard" says how many boxes of a grade the game knows the server has granted; the server
    // adds the rest to the reported ones. The report lists none: with 3 heard, 0 remain, and with
    // 0 heard, 3 are added. The smallest 64-bit number would overflow if it were simply
    // subtracted, and counts as nothing heard.
    for (auto [heard, boxes] : {std::pair{R"({"5":3})", 0}, {R"({"5":0})", 3}, {R"({"5":-9223372036854775808})", 3}}) {
        request("setInfo", report(kSite, 5).set("heard", heard));
        EXPECT_EQ(request("pig_getInfo")["data"]["junior_box"][0][1].integer(), boxes) << heard;
    }

    // Grade 14 from a table with a single 8 is impossible at once, but not after ten minutes. The
    // limit depends on the time since the last accepted report, so a player who really merged that
    // much isn't locked out.
    const std::string tooGood = "[14,0,0,0,0,0,0,0,0,0,0,0]";
    EXPECT_NE(request("setInfo", report(tooGood, 5))["code"].integer(), 0);
    now += 10 * 60'000;  // enough time to make that dish
    EXPECT_EQ(request("setInfo", report(tooGood, 5))["code"].integer(), 0);
}

// Either of two requests can pay the guide's 100 food value: its own one, or loading the farm
// without "atTable". Whichever comes first pays, and the others must see that it is done.
TEST_F(FarmServer, PaysForTheGuideEvenIfItsRequestIsLost) {
    server.account("100001").ensure("farm").set("guided", false).set("foodValue", 0);
    EXPECT_EQ(request("pig_getInfo", {{"atTable", 1}})["data"]["food_value"], 0);
    // Loading pays the guide, and loading again doesn't add a second 100. The later guide_reward
    // is answered as usual but adds nothing either.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(request("pig_getInfo")["data"]["food_value"], 100);
    EXPECT_EQ(request("guide_reward")["data"]["foodValue"], 100);
    EXPECT_EQ(request("pig_getInfo")["data"]["food_value"], 100);

    server.account("100001")
        .ensure("farm")
        .set("guided", false)
        .set("step", 14);  // the report of the last step got lost, too
    EXPECT_EQ(request("guide_reward", {{"step", 15}})["data"]["foodValue"], 100);

    // Only the end of the guide pays. From step 14 the last step, 15, is accepted, but a player
    // who is at step 3 and claims step 4 is turned away with a message.
    server.account("100001").ensure("farm").set("guided", false).set("step", 3);
    EXPECT_EQ(request("guide_reward", {{"step", 4}})["message"], "先跟着小蛇走完这一程吧");
}

// The same forty ids arrive in three rounds, 120 requests in all, and count 40 times. Between an
// id and its repetition come 39 others, so remembering only the latest id would not be enough.
TEST_F(FarmServer, CountsRepeatedTaskReportsOnce) {
    for (int round = 0; round < 3; ++round)
        for (int i = 0; i < 40; ++i)
            request("set_daily_task", {{"id", mergeDishes}, {"requestId", "merge " + std::to_string(i)}});
    EXPECT_EQ(server.account("100001")["farm"]["today"]["tasks"][std::to_string(mergeDishes)], 40);
}

// Each turn of the loop puts the clock back ten days, so the stored times end up as much as thirty
// days in the future. Waiting times calculated from them must be cut to their normal length, or
// the player would wait for weeks.
TEST_F(FarmServer, PausesStayShortAfterTheClockIsPutBack) {
    request("pig_getInfo");
    request("storeVideoBuy", {{"lv", 4}});
    request("foodValueReceive");
    request("foodValueDrop");
    for (const char* site : {"[9,0,0,0,0,0,0,0,0,0,0,0]", "[10,0,0,0,0,0,0,0,0,0,0,0]", "[11,0,0,0,0,0,0,0,0,0,0,0]"}) {
        EXPECT_EQ(request("setInfo", report(site, 5))["code"].integer(), 0);
        now -= 10 * 24 * 3600'000LL;
    }
    const Json data = request("pig_getInfo")["data"];
    EXPECT_EQ(data["store"]["video_buy_cd"].integer(), 0);
    EXPECT_EQ(data["video_food_value"]["cd"].integer(), 0);
    // One jar comes back every 1800 seconds, so no remaining time may exceed that.
    EXPECT_LE(data["food_value_drop"]["recover_time"].integer(), 1800);
    EXPECT_EQ(data["offline"]["gold_offline"].integer(), 0);
}

// A level pays 20 food value times its number: 9 * 20 = 180. The repeated report gets the same
// reply, so that a game that missed the first one can still show it, but the sum rises once by 180
// and once more by the doubling.
TEST_F(FarmServer, ALevelReportedTwicePaysOnce) {
    const int64_t before = request("pig_getInfo")["data"]["food_value"].integer();
    const Json levelReport = report("[9,0,0,0,0,0,0,0,0,0,0,0]", 5).set("level", 9);
    EXPECT_EQ(request("upgrade", levelReport)["data"]["food_value"].integer(), 180);
    EXPECT_EQ(request("upgrade", levelReport)["data"]["food_value"].integer(), 180);
    EXPECT_EQ(request("upgradeMultiple")["data"]["food_value"].integer(), 180);
    EXPECT_NE(request("upgradeMultiple")["code"].integer(), 0);
    EXPECT_EQ(request("pig_getInfo")["data"]["food_value"].integer(), before + 360);

    // Level 11 arrives first and pays for the skipped level, too: 200 + 220. The late report of
    // level 10 then finds it paid and gets 0.
    const Json twoLevels = report("[11,0,0,0,0,0,0,0,0,0,0,0]", 5);  // reported in the wrong order
    EXPECT_EQ(request("upgrade", Json(twoLevels).set("level", 11))["data"]["food_value"].integer(), 200 + 220);
    EXPECT_EQ(request("upgrade", Json(twoLevels).set("level", 10))["data"]["food_value"].integer(), 0);
}

// The budget is chosen so that the dish and one box can be paid, and a second box is short by
// exactly one. This tests the comparison at its edge.
TEST_F(FarmServer, ChargesForPurchasesAndPaysForJars) {
    request("pig_getInfo");
    const int64_t dishPrice = 26, boxPrice = Economy::amount("farm.superBox.price"),
                  foodValue = dishPrice + 2 * boxPrice - 1;
    server.account("100001").ensure("farm").set("foodValue", foodValue);
    EXPECT_NE(request("storeFoodValueBuy", {{"lv", 8}})["code"].integer(), 0);  // not for sale
    EXPECT_EQ(request("storeFoodValueBuy", {{"lv", 6}})["data"]["cost"].integer(), dishPrice);
    EXPECT_EQ(request("superBox", {{"type", 0}})["data"]["boxs"].dump(), "[[5,3]]");
    EXPECT_NE(request("superBox", {{"type", 0}})["code"].integer(), 0);  // one food value is missing
    // Type 1 is the variant for an ad. It costs nothing, so it works although the food value
    // didn't suffice for type 0.
    for (const char* link : {"superBox", "speedTime"})
        EXPECT_EQ(request(link, {{"type", 1}})["data"]["cost"], 0) << link;
    EXPECT_EQ(request("storeVideoBuy", {{"lv", 4}})["data"]["surplus_num"].integer(), 4);
    EXPECT_NE(request("storeVideoBuy", {{"lv", 4}})["code"].integer(), 0);  // the next one is available later

    // the account starts with one jar
    EXPECT_EQ(request("foodValueDropReward")["data"]["food_value"].integer(), 13);
    // The only jar is used up. The next foodValueDrop brings a new one, which can then be opened
    // and doubled.
    EXPECT_EQ(request("foodValueDropReward")["code"].integer(), -10010);
    EXPECT_EQ(request("foodValueDrop")["data"]["surplus_times"].integer(), 5);
    EXPECT_EQ(request("foodValueDropReward")["data"]["food_value"].integer(), 13);
    EXPECT_EQ(request("foodValueDropMultiple")["data"]["food_value"].integer(), 13);
    EXPECT_NE(request("foodValueDropMultiple")["code"].integer(), 0);
    // The first jar brought 13 and the second 13 + 13 by doubling. The refused requests must not
    // have charged anything.
    EXPECT_EQ(request("pig_getInfo")["data"]["food_value"].integer(), foodValue - dishPrice - boxPrice + 13 + 26);
}

// One table drives the same check for eight kinds of purchase: up to the limit each request
// succeeds, the next one is refused, and the count that the game sees equals the limit. The prices
// are then added up over all of them.
TEST_F(FarmServer, LimitsPurchasesAndRewardsPerDay) {
    const Json& boxes = Economy::at("farm.superBox");
    const struct {
        const char* link;
        Json params;
        int64_t limit, pause;
        const char *group, *used;  // fields of "pig_getInfo" with the count
    } rows[] = {{"storeFoodValueBuy", {{"lv", 6}}, 5, 0, "store", "fv_buy_num"},
                {"storeVideoBuy", {{"lv", 4}}, 5, 300, "store", "video_buy_num"},
                {"foodValueReceive", Json::object(), 5, 600, "video_food_value", "received"},
                {"superBox", {{"type", 0}}, boxes["aDay"].integer(), 0, "super_box", "foodvalue_num"},
                {"superBox", {{"type", 1}}, boxes["adsADay"].integer(), 0, "super_box", "video_num"},
                {"speedTime", {{"type", 0}}, 5, 0, "speed_time", "food_value"},
                {"speedTime", {{"type", 1}}, 5, 0, "speed_time", "video"},
                {"autoMerge", Json::object(), 5, 0, "auto_merge", "times"}};
    request("pig_getInfo");
    server.account("100001").ensure("farm").set("foodValue", 1000);
    for (const auto& row : rows) {
        SCOPED_TRACE(row.link + row.params.dump());
        for (int i = 0; i < row.limit; ++i) {
            // The first purchase has nothing to wait for. Before each later one, a request that
            // comes too early must be refused, and must not count as used.
            if (i && row.pause) {
                EXPECT_EQ(request(row.link, row.params)["message"], "还要等一会儿");
            }
            // The pauses move the clock by 6 * 300 + 6 * 600 = 5400 seconds in all. They must not
            // reach the next day, since the counts would start again.
            now += row.pause * 1000;
            EXPECT_EQ(request(row.link, row.params)["code"], 0);
        }
        // The pause has to be over before the surplus request. Otherwise it would be refused for
        // coming too early, and the daily limit would stay untested.
        now += row.pause * 1000;
        EXPECT_EQ(request(row.link, row.params)["message"], "今日次数已用完");
        EXPECT_EQ(request("pig_getInfo")["data"][row.group][row.used], row.limit);
    }
    const Json data = request("pig_getInfo")["data"];
    // Five dishes cost 26 each and five gifts bring 26 each, so these cancel out. What remains is
    // the price of the boxes and five boosts at 20.
    EXPECT_EQ(data["food_value"], 1000 - 5 * 26 + 5 * 26 - boxes["aDay"].integer() * boxes["price"].integer() - 5 * 20);
    // A boost lasts 60 seconds when bought and 120 for an ad: 5 * 60 + 5 * 120 = 900. Unused time
    // adds up without a loss.
    EXPECT_EQ(data["speed_time"]["surplus"], 5 * 60 + 5 * 120);
    EXPECT_EQ(data["auto_merge"]["surplus"], 5 * 120);
    std::map<int64_t, int64_t> dishes;
    // Adds the stacks up by grade, since a grade may occur in more than one of them.
    for (const Json& boxStack : data["junior_box"]) dishes[boxStack[0].integer()] += boxStack[1].integer();
    const int64_t opened = boxes["aDay"].integer() + boxes["adsADay"].integer();
    EXPECT_EQ(dishes, (std::map<int64_t, int64_t>{{4, 5}, {5, opened * boxes["boxes"].integer()}, {6, 5}}));

    for (int i = 1; i <= 2; ++i) EXPECT_EQ(request("foodMergeFreeUpgrade")["data"]["free_num"], i);
    // Six jars are available, so the remaining number runs from 5 down to 0 and the seventh
    // request is refused.
    for (int i = 0; i < 6; ++i) EXPECT_EQ(request("foodValueDrop")["data"]["surplus_times"], 5 - i);
    EXPECT_EQ(request("foodValueDrop")["message"], "今天的美食罐都送完了");
    now += 1800'000;  // one jar is available again
    EXPECT_EQ(request("foodValueDrop")["code"], 0);
    // After a day each count must be back at 0, and the same purchase must work again.
    now += 24 * 3600'000;
    for (const auto& row : rows) {
        EXPECT_EQ(request("pig_getInfo")["data"][row.group][row.used], 0) << row.used;
        EXPECT_EQ(request(row.link, row.params)["code"], 0) << row.link;
    }
}

// --- The board

namespace {
// Plays the farm in the running game against a local server. The tests compare three views of it:
// the state in PigData, what the plates show, and the record in the account. play() also sets up
// faults, which stay until "clear": "fail" keeps a request from the server, while "lose" lets it
// be executed and drops the reply.
class FarmBoard : public LoggedIn {
protected:
    // Changes these fields of the farm's record on the server, and opens the farm.
    void enter(const Json& farm) {
        // Only the named fields change, so enter({}) opens the farm just as the last visit left
        // it. This has to happen before the panel opens, because the loading screen fetches the
        // record.
        change([&](Json& account) {
            Json& record = account.ensure("farm");
            for (const auto& [name, value] : farm.members()) record.set(name, value);
        });
        Panels::open("PigSkipPanel");
        ASSERT_TRUE(driver.waitUntil([] { return PigData::homePanel != nullptr; }, 20));
        driver.wait(0.1);
        // Reads the requests sent so far and drops them, so that timesSent() doesn't count those
        // of loading.
        app.sent();
    }
    // getPosByIndex() is relative to the middle of the table; touches need a position on the
    // screen.
    static Vec2 platePosition(int index) { return Vec2{667, 375} + PigTable::getPosByIndex(index); }
    // Drags the dish of a plate to any point, which needn't be a plate. The final wait lets the
    // dish arrive or merge, so that site() shows the result and not a state in between.
    void drag(int from, Vec2 to) {
        const Vec2 at = platePosition(from);
        driver.drag(std::to_string(int(at.x)) + "," + std::to_string(int(at.y)), to - at, 0.3);
        driver.wait(0.7);
    }
    // the grades on the plates, as they are reported
    static std::string site() { return PigData::getCommonData()["site"].text(); }
    // Reads the plates instead of the data, to catch a view that wasn't updated. The views are
    // found by their tag, as their order among the children needn't be that of the plates. A
    // picture that doesn't fit the number gives -1, which can't equal a reported dish.
    std::string shownSite() {  // the grades that the plates show
        Json grades = Json::list();
        for (int index = 1; index <= PigData::maxCount; ++index)
            for (const Ref<Node>& view : driver.node("PigPanel/pigs")->children()) {
                if (view->tag() != index) continue;
                const std::string grade = view->visible() ? view->find<Text>("num")->text() : "0";
                const std::string picture = view->find<Image>("icon")->picture();
                grades.push(grade == "0" || picture == "pig_" + grade + ".png" ? Json(grade).integer() : -1);
            }
        return grades.dump();
    }
    std::string highlighted() {  // the plates whose dish is marked as equal to the dragged one
        std::string plates;
        for (const Ref<Node>& view : driver.node("PigPanel/pigs")->children())
            if (auto light = view->find<Image>("iconAdd"); light && light->visibleInTree())
                plates += std::to_string(view->tag()) + ": " + light->picture() + " ";
        return plates;
    }
    std::string picture(const std::string& name) { return dynamic_cast<Image&>(*driver.node(name)).picture(); }
    // Counts since the previous call, not since the start of the test: asking twice in a row gives
    // 0 the second time. The reading of one link also uses up the counts of the others.
    int timesSent(const std::string& link) { return countSent()["link " + link]; }
    // Lets the computer sleep, as when a laptop is closed. The game learns of it only when it wakes up.
    static void sleep(double seconds) {
        // The clock jumps first and both notices follow without a frame between them. So the game
        // hears of leaving only when the absence is already over, unlike with driver.background().
        Clock::advance(seconds);
        Loop::enterBackground(seconds);
        Loop::enterForeground();
    }
};
}  // namespace

// One long game on a single table; each step starts from the table that the previous one left.
TEST_F(FarmBoard, MovesMergesAndSellsDishes) {
    enter({{"site", Json::list({2, 2, 3, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"gold", 0}});
    // Picks up a 2 and puts it back. Meanwhile the other 2, on plate 2, is the only one marked as
    // a partner.
    driver.touch(platePosition(1), TouchPhase::began);
    driver.touch(platePosition(1) + Vec2{9, 9}, TouchPhase::moved);
    driver.wait(0.1);
    EXPECT_EQ(highlighted(), "2: pig_2.png ");
    driver.touch(platePosition(1), TouchPhase::ended);
    drag(3, platePosition(5));
    EXPECT_EQ(site(), "[2,2,0,0,3,0,0,0,0,0,0,8]");
    drag(1, platePosition(5));                // onto a different dish: it returns
    drag(1, platePosition(1) + Vec2{98, 0});  // between two plates
    EXPECT_EQ(site(), "[2,2,0,0,3,0,0,0,0,0,0,8]");
    EXPECT_EQ(shownSite(), site());
    EXPECT_FALSE(driver.shown("iconAdd"));  // the mark of equal dishes
    EXPECT_EQ(driver.node("pigs/best")->position(), PigTable::getPosByIndex(12));
    // Merging leaves the better dish on the target plate and empties the source: 2 and 2 become a
    // 3 on plate 2.
    drag(1, platePosition(2));
    EXPECT_EQ(site(), "[0,3,0,0,3,0,0,0,0,0,0,8]");
    PigData::stopTick();  // so that no income is added
    const int64_t before = PigData::money;
    // This point is the shop, which buys the dish for its salePrice.
    drag(2, {1230, 60});
    EXPECT_EQ(site(), "[0,0,0,0,3,0,0,0,0,0,0,8]");
    const int64_t price = dishRow(3)["salePrice"].integer();
    EXPECT_EQ(PigData::money, before + price);
    EXPECT_EQ(play("expect text PigPanel/top *+" + PigTool::getRPScoreShow(price) + "*"), "");
    PigData::checkTick();
    // Moving, merging and selling send no report on their own; closing the farm sends exactly one.
    EXPECT_EQ(timesSent("setInfo"), 0);
    // A dish that is dragged or merged occupies its cell for a while. A cell that stays occupied
    // could no longer be used, so all must be free again.
    for (const PigData::Cell& cell : PigData::pigDatas) EXPECT_EQ(cell.status, PigData::isFree);
    PigData::maxGrade = 8;
    PigData::updateItemData(1, 8);
    drag(1, platePosition(12));  // there is no better dish
    EXPECT_EQ(site(), "[8,0,0,0,3,0,0,0,0,0,0,8]");

    driver.tap("btn_close");
    driver.wait(0.5);
    EXPECT_EQ(timesSent("setInfo"), 1);
    EXPECT_EQ(PigData::homePanel, nullptr);
    const int64_t gold = PigData::money, income = PigData::outputPerSecond;
    driver.wait(5);  // no income while the farm is closed
    EXPECT_EQ(PigData::money, gold);

    Clock::advance(3600);  // the server pays for the absence
    enter({});
    // The server has to pay the hour at the income that the last report implied. The tolerance is
    // one minute of income, for the time that opening and closing take.
    EXPECT_NEAR(double(PigData::money), double(gold + 3600 * income), 60.0 * double(income));
    driver.wait(1.5);
    EXPECT_TRUE(driver.shown("PigOfflineGetPanel"));
}

// The counters in the record stand just below the point where a better dish is offered, so one
// merge and one purchase are enough to trigger the window.
TEST_F(FarmBoard, OffersABetterDishForAnAdAndCountsTasks) {
    enter({{"site", Json::list({3, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})},
           {"gold", 10'000'000},
           {"freeMerge", 11},
           {"freeBuy", 14}});
    // Done after loading, so that the record counts just the tasks of this test.
    change([&](Json& account) { account.ensure("farm").ensure("today").set("tasks", Json::object()); });
    // Two 3s would make a 4; the ad turns it into a 6, two grades higher.
    drag(1, platePosition(2));
    EXPECT_EQ(driver.text("PigFreeLevelUpPanel/ordinary/dish"), "4");
    EXPECT_EQ(driver.text("PigFreeLevelUpPanel/offered/dish"), "6");
    EXPECT_EQ(picture("offered/dish/icon"), "pig_6.png");
    tap("PigFreeLevelUpPanel/btn_get");
    driver.wait(4);
    EXPECT_EQ(site(), "[0,6,0,0,0,0,0,0,0,0,0,8]");
    // Calculated before the purchase, since the price rises with it. The gold may end up higher
    // through income, which is why the check is "at least".
    const int64_t goldLeft = PigData::money - PigData::getGoodBuyPrice(PigData::homeBuyData.staticLevel);
    tap("btn_buy");
    driver.wait(1);
    tap("PigFreeLevelUpPanel/btn_get");
    driver.wait(4);
    EXPECT_GE(PigData::money, goldLeft);  // the price is still that of the ordinary dish
    EXPECT_EQ(site(), "[6,6,0,0,0,0,0,0,0,0,0,8]");
    const Json tasks = account()["farm"]["today"]["tasks"];
    EXPECT_EQ(tasks[std::to_string(mergeDishes)], 1);
    EXPECT_EQ(tasks[std::to_string(buyDishes)], 1);
    EXPECT_EQ(tasks[std::to_string(watchAds)], 2);
    for (int index : {3, 4}) PigData::updateItemData(index, 3);
    PigData::hcData.curInRangeHcTimes = 11;
    drag(3, platePosition(4));
    tap("PigFreeLevelUpPanel/btn_close");  // declines
    driver.wait(1);
    EXPECT_EQ(site(), "[6,6,0,4,0,0,0,0,0,0,0,8]");
}

// The reply to "pig_getInfo" says how many purchases and merges the tasks still need.
TEST_F(FarmBoard, CountsATaskEvenIfTheOtherIsDone) {
    // The tasks need 20 merges and 10 purchases. The finished one is set to 20, which satisfies
    // either, and the open one lacks a single step.
    for (const auto& [doneTask, openTask, before] :
         {std::tuple{buyDishes, mergeDishes, 19}, {mergeDishes, buyDishes, 9}}) {  // the open task needs one more
        SCOPED_TRACE(openTask);
        change([&](Json& account) {
            Json& farm = account.ensure("farm");
            farm.set("freeValueAt", Clock::millis() / 1000 + 300)
                .ensure("today")
                .ensure("tasks")
                .set(std::to_string(doneTask), 20)
                .set(std::to_string(openTask), before);
        });
        enter({{"site", Json::list({1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"gold", 10'000'000}});
        EXPECT_TRUE(driver.shown("Text_cd"));  // until the next free food value
        // From here the table exists only in the game. Reopening the farm loads the older record
        // from the server, so the game must bring its unsent report along for the table to come
        // back.
        play("fail setInfo");
        tap("btn_buy");
        driver.wait(0.5);
        drag(1, platePosition(2));
        const std::string table = site();
        tap("PigPanel/btn_close");
        driver.wait(0.5);
        play("clear");
        EXPECT_EQ(account()["farm"]["today"]["tasks"][std::to_string(openTask)], before + 1);
        enter({});  // the last report got lost
        EXPECT_EQ(site(), table);
        tap("PigPanel/btn_close");
        driver.wait(0.5);
    }
}

// Merging starts with the two lowest equal dishes: the 1s on plates 2 and 5 become a 2 on plate 5,
// although two 2s are also there. The next merge joins the 2s of plates 1 and 3.
TEST_F(FarmBoard, AutomaticMergingTakesTheLowestPairThenABox) {
    enter({{"site", Json::list({2, 1, 2, 0, 1, 0, 0, 0, 1, 0, 0, 8})}, {"mergeLeft", 60}});
    driver.wait(1.7);
    EXPECT_EQ(site(), "[2,0,2,0,2,0,0,0,1,0,0,8]");
    // An empty node is enough, as the game only looks at whether the layer of pop-ups has
    // children.
    Ref<Node> window = make<Node>();
    PigData::homePanel->popPanel()->addChild(window);  // a pop-up pauses the merging and its time
    driver.wait(0.1);
    const int64_t left = PigData::autoHcData.leftTime;
    driver.wait(3);
    EXPECT_EQ(site(), "[2,0,2,0,2,0,0,0,1,0,0,8]");
    EXPECT_EQ(PigData::autoHcData.leftTime, left);
    window->remove();
    driver.wait(4);
    EXPECT_EQ(site(), "[0,0,3,0,2,0,0,0,1,0,0,8]");
    // Without any pair left, automatic merging opens the box. Its dish of grade 3 then finds the 3
    // on plate 3, and together they become the 4 on plate 4.
    PigData::updateItemData(4, PigData::boxNormal);
    driver.wait(2);
    // Without the third argument the time is replaced and not extended, so merging ends after one
    // second.
    PigData::setAutoHc(true, 1);
    EXPECT_TRUE(driver.shown("btn_autoHc/time"));
    driver.wait(1.5);
    EXPECT_FALSE(driver.shown("btn_autoHc/time"));
    EXPECT_EQ(site(), "[0,0,0,4,2,0,0,0,1,0,0,8]");  // the box contained a dish of grade 3
}

TEST_F(FarmBoard, BuyingADishNeedsAFreePlateAndEnoughGold) {
    enter({{"site", Json::list({1, 2, 3, 4, 5, 6, 7, 1, 2, 3, 4, 8})}, {"gold", 10'000'000}});
    driver.tap("btn_buy");
    // The purchase counts must still be all zero: the text holds nothing but brackets, commas and
    // zeros. A count of 10 or more would show, too, through its other digits.
    EXPECT_EQ(PigData::getCommonData()["buy_times"].text().find_first_not_of("[0,]"), std::string::npos);
    PigData::updateItemData(6, 0);
    PigData::setMoney(5);
    driver.tap("btn_buy");
    EXPECT_EQ(play("expect text TipPanel 铜钱不足"), "");
    EXPECT_EQ(PigData::pigDatas[6].grade, 0);

    const int grade = PigData::homeBuyData.staticLevel;
    const int64_t price = PigData::getGoodBuyPrice(grade);
    // Exactly the price must be enough. Afterwards the gold is below the price and the next dish
    // of this grade costs more.
    PigData::setMoney(price);
    driver.tap("btn_buy");
    EXPECT_EQ(PigData::pigDatas[6].grade, grade);
    EXPECT_LT(PigData::money, price);
    EXPECT_GT(PigData::getGoodBuyPrice(grade), price);

    PigData::updateItemData(6, 0);  // a box on the button is free and opens by itself
    PigData::addDropBox(5, 1);
    driver.tap("btn_buy");
    // The box is taken off the button as soon as it lands on the plate, while its dish appears
    // only two seconds later. In between, the cell holds the code of an opening box.
    EXPECT_EQ(PigData::pigDatas[6].grade, PigData::boxShowNormal);
    EXPECT_EQ(PigData::getDropBoxCount(), 0);
    driver.wait(2);
    EXPECT_EQ(PigData::pigDatas[6].grade, 5);
}

// The reports are due 121 and 242 seconds after opening. Looking shortly before and after each one
// shows that the interval is neither shorter nor drifting.
TEST_F(FarmBoard, ReportsTheFarmEvery121Seconds) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    driver.wait(119);
    EXPECT_EQ(timesSent("setInfo"), 0);
    driver.wait(3);
    EXPECT_EQ(timesSent("setInfo"), 1);
    driver.wait(118);
    EXPECT_EQ(timesSent("setInfo"), 0);
    driver.wait(3);
    EXPECT_EQ(timesSent("setInfo"), 1);
}

// While the server is busy, the report of the new level is sent again and again. The level counts
// as reported only when a reply accepts it, so none is lost.
TEST_F(FarmBoard, ReportsALevelUntilTheServerAcceptsIt) {
    enter({{"site", Json::list({8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    play(R"(reply upgrade {"code":-1,"message":"busy"})");
    drag(1, platePosition(2));
    driver.wait(4.5);
    EXPECT_GE(timesSent("upgrade"), 3);
    play("clear");
    driver.wait(3);
    EXPECT_EQ(PigData::maxCurGrade, 9);
    EXPECT_EQ(account()["farm"]["level"].integer(), 9);
}

// The loading screen reports a level that the server doesn't know yet. The farm opens even if that report gets lost
// again.
TEST_F(FarmBoard, OpensEvenIfALevelCannotBeReported) {
    // The fault is set before the farm opens, because the loading screen already sends the report.
    // The dish of grade 9 and the stored level 8 are the contradiction that makes it do so.
    play("fail upgrade");
    enter({{"site", Json::list({9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"level", 8}});
    EXPECT_EQ(account()["farm"]["level"], 8);
}

TEST_F(FarmBoard, ANewLevelPaysAndUnlocksAFeature) {
    // Goes through levels 4 to 6, each of which unlocks one button. Before the level its button
    // must be missing; after it, the windows for the level, the food value and the new feature
    // follow one another, and then the button works.
    enter({{"site", Json::list({3, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"level", 3}, {"foodValue", 0}, {"rises", {}}});
    // No button leads to a locked feature.
    playAll({"tap Button_help", "wait 0.5", "expect text PigHelpPanel/item_1 *前往", "expect no item_2/btn_go",
             "expect no item_3/btn_go", "tap PigHelpPanel/btn_close", "wait 0.5", "tap Button_task", "wait 1",
             "expect text task_5 转1次幸运转盘 0/1 15", "tap PigTaskPanel/btn_close", "wait 0.5"});
    int64_t value = 0;
    for (const auto& [level, button, name] : {std::tuple{4, "Button_map", "tujian"},
                                              {5, "Button_zhuanpan", "lunpan"},
                                              {6, "Button_freeFoodValue", "getmeishi"}}) {
        SCOPED_TRACE(level);
        EXPECT_FALSE(driver.shown(button));
        // Still the state before the new level: the super box came with level 4, so its button
        // shows from the second round on.
        EXPECT_EQ(driver.shown("Button_superBox"), level > 4);
        PigData::updateItemData(1, level);
        driver.wait(4);
        EXPECT_EQ(driver.text("PigLevelUpPanel/tip"), GD::foodSundry[level]->name);
        EXPECT_EQ(driver.text("PigLevelUpPanel/foods"), std::to_string(level));
        EXPECT_EQ(picture("PigLevelUpPanel/food_2/icon"), "pig_" + std::to_string(level) + ".png");
        tap("PigLevelUpPanel/btn_get");
        driver.wait(1);
        const int64_t reward = GD::foodSundry[level]->unlockReward;
        EXPECT_EQ(driver.text("PigGetFoodValuePanel/count"), "+" + std::to_string(reward));
        // Level 5 takes the path with an ad and closes the last window by its button; the other
        // two levels take the plain path and touch the window. The sum in "value" therefore counts
        // that reward twice.
        const bool twice = level == 5;
        tap(twice ? "PigGetFoodValuePanel/btn_double" : "PigGetFoodValuePanel/btn_get");
        driver.wait(twice ? 4 : 1);
        value += reward * (1 + twice);
        EXPECT_EQ(driver.text("Text_foodValue"), std::to_string(value));
        EXPECT_EQ(picture("PigFeatureUnlockPanel/icon"), "pigUI_" + std::string(name) + "_icon.png");
        EXPECT_EQ(picture("PigFeatureUnlockPanel/name"), "pigUI_" + std::string(name) + "_text.png");
        tap(twice ? "PigFeatureUnlockPanel/btn_close" : "PigFeatureUnlockPanel/touch");
        driver.wait(1.5);
        EXPECT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(2.5);
        if (level == 4) {  // the new dish completes a stage
            EXPECT_TRUE(driver.shown("foodItem_2/btn_get"));
            EXPECT_FALSE(driver.shown("foodItem_3/btn_get"));
        }
        // Removes what is still open, so that it doesn't cover the plates and windows of the next
        // level.
        PigData::homePanel->popPanel()->removeChildren();
    }
    EXPECT_EQ(driver.text("Text_level"), "Lv.6");
    // At the highest level there is no next dish to show progress towards, and the tip must
    // disappear instead of looking up a grade beyond the table.
    PigData::maxCurGrade = PigData::maxGrade;  // there is no higher level
    PigData::updateItemData(2, 1);
    EXPECT_FALSE(driver.shown("Text_progressTip"));
}

// In the record -1 is a jar. At level 8 it holds 5 + 8 = 13 food value, so the ad makes it 26.
TEST_F(FarmBoard, AnAdDoublesAJarAndASmallBoxOpensByItself) {
    enter({{"site", Json::list({-1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"foodValue", 0}, {"jars", 1}});
    driver.tapAt(platePosition(1));
    driver.wait(1);
    tap("PigGetFoodValuePanel/btn_double");
    driver.wait(4);
    EXPECT_EQ(PigData::foodMoney, 2 * (5 + 8));
    // Nobody touches this box; it opens by itself within eleven seconds.
    PigData::updateItemData(3, PigData::boxNormal);
    driver.wait(11);
    EXPECT_EQ(PigData::pigDatas[3].grade, 3);
}

// The request that doubles a reward after an ad doesn't reach the server, or its reply gets lost. The game repeats it,
// also after the player has closed the window or the farm. Only the first reply may show the reward.
TEST_F(FarmBoard, AnAdDoublesARewardEvenIfItsRequestIsLost) {
    const auto closePanel = [this](const char* panel) {
        MainScene::root()->find<BaseGame>(panel)->close();
        driver.wait(1);
    };
    const auto openWindow = [this](const char* panel) {
        Panels::open(panel, {}, PigPopups::layer());
        driver.wait(2);
    };
    const auto openJar = [this] { driver.tapAt(platePosition(1)); };
    const auto reachLevel = [this] {
        PigData::updateItemData(2, 9);
        driver.wait(4);
        tap("PigLevelUpPanel/btn_get");
    };
    const auto finishTask = [&] {
        openWindow("PigTaskPanel");
        tap("task_2/btn_get");
    };
    const auto completeStage = [&] {
        openWindow("PigHandbookPanel");
        tap("foodItem_2/btn_get");
    };
    // The four ways to earn a reward that can be doubled, with the request that doubles it.
    // "window" names the panel that the reward came from, if there is one the player could close.
    const struct {
        std::function<void()> earn;
        const char *link, *window;
    } cases[] = {{openJar, "foodValueDropMultiple", nullptr},
                 {reachLevel, "upgradeMultiple", nullptr},
                 {finishTask, "pig_task_reward", "PigTaskPanel"},
                 {completeStage, "pig_handbook_receive", "PigHandbookPanel"}};
    for (const auto& [earn, link, window] : cases)
        for (const bool isExecuted : {false, true})
            for (const char* closed : {"", window, "PigPanel"}) {
                if (!closed) continue;
                SCOPED_TRACE(std::string(link) + (isExecuted ? " executed " : " lost ") + closed);
                // Resets everything that limits a reward to one time, such as the tasks of the day
                // and the handbook; otherwise only the first round could earn it.
                enter({{"site", Json::list({-1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})},
                       {"level", 8},
                       {"foodValue", 0},
                       {"jars", 1},
                       {"handbook", Json::object()},
                       {"today", Json::object()}});
                earn();
                driver.wait(1);
                // The text starts with a plus sign, which is cut off before it is read as a
                // number.
                const int64_t value = Json(driver.text("PigGetFoodValuePanel/count").substr(1)).integer();
                ASSERT_GT(value, 0);
                play((isExecuted ? "lose " : "fail ") + std::string(link));
                tap("PigGetFoodValuePanel/btn_double");
                driver.wait(3);
                EXPECT_EQ(PigData::foodMoney, isExecuted ? 2 * value : value);
                if (*closed) closePanel(closed);
                // Old tips must be gone before the fault ends. Any tip in the following eight
                // seconds would then come from the repeated request, which has to finish silently.
                ASSERT_TRUE(driver.waitUntil([this] { return !driver.shown("TipPanel"); }, 5));
                play("clear");
                EXPECT_FALSE(driver.waitUntil([this] { return driver.shown("TipPanel"); }, 8));
                if (!PigData::homePanel) enter({});
                EXPECT_EQ(PigData::foodMoney, 2 * value);
                EXPECT_EQ(account()["farm"]["foodValue"].integer(), 2 * value);
                closePanel("PigPanel");
            }
}

// The reply takes three seconds and the reload comes after one and a half. The reload already
// brings the doubled value, so the late reply must not add the reward again.
TEST_F(FarmBoard, AReloadBeforeTheReplyDoesNotCountADoubledRewardTwice) {
    enter({{"site", Json::list({-1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"jars", 1}});
    driver.tapAt(platePosition(1));
    playAll({"wait 1", "delay foodValueDropMultiple 3", "tap PigGetFoodValuePanel/btn_double", "wait 1.5"});
    PigData::reloadFarm();  // the server has already doubled the reward
    driver.wait(4);
    EXPECT_EQ(PigData::foodMoney, account()["farm"]["foodValue"].integer());
}

// For jars and levels, the server doubles the last reward. So the next reward waits until a lost request has been
// repeated.
TEST_F(FarmBoard, ALostRequestToDoubleARewardDoesNotDoubleTheNextOne) {
    const auto isOffered = [this] { return driver.shown("PigGetFoodValuePanel/btn_double"); };
    // Keeps tapping the jar until its window appears, because the game may ignore the tap while
    // the earlier request is still being repeated. The comma expression taps and then yields
    // false, so waitUntil() goes on.
    const auto openJar = [&](int number) {
        return driver.waitUntil([&] { return isOffered() || (driver.tapAt(platePosition(number)), false); }, 10);
    };
    const auto reachLevel = [&](int number) {
        PigData::updateItemData(2 + number, 8 + number);
        return driver.waitFor("PigLevelUpPanel/btn_get", 10) && driver.tap("PigLevelUpPanel/btn_get") &&
               driver.waitUntil(isOffered, 2);
    };
    const std::pair<std::function<bool(int)>, const char*> cases[] = {{openJar, "foodValueDropMultiple"},
                                                                      {reachLevel, "upgradeMultiple"}};
    for (const auto& [earn, link] : cases) {
        SCOPED_TRACE(link);
        enter({{"site", Json::list({-1, -1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})},
               {"level", 8},
               {"foodValue", 0},
               {"jars", 2}});
        // Only the first doubling meets the fault, as "clear" follows within the loop. The second
        // reward is then earned while the first doubling is still pending.
        play("fail " + std::string(link));
        int64_t earned = 0;
        for (int number : {1, 2}) {
            ASSERT_TRUE(earn(number));
            earned += 2 * Json(driver.text("PigGetFoodValuePanel/count").substr(1)).integer();
            tap("PigGetFoodValuePanel/btn_double");
            driver.wait(0.5);
            play("clear");
        }
        driver.wait(4);
        EXPECT_EQ(PigData::foodMoney, earned);
        EXPECT_EQ(account()["farm"]["foodValue"].integer(), earned);
        MainScene::root()->find<BaseGame>("PigPanel")->close();
        driver.wait(1);
    }
}

// Boxes keep falling during an absence. Eleven plates are free, and after the hour at least five
// of them must hold a box, which is any grade below 0.
TEST_F(FarmBoard, BoxesFallWhileThePlayerIsAway) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    driver.background(3600);
    driver.wait(8);
    EXPECT_GE(std::ranges::count_if(PigData::pigDatas, [](const PigData::Cell& cell) { return cell.grade < 0; }), 5);
}

// An interval of 0 means that no box falls. Taken literally, it would be over in every frame, and
// the five boxes left would be requested at once.
TEST_F(FarmBoard, ABoxWithoutAnIntervalDoesNotFall) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    PigData::boxData.boxFoodDropEveryTime = 0;
    PigData::boxData.boxFoodDropLeftTimes = 5;
    driver.wait(4);
    EXPECT_EQ(timesSent("foodValueDrop"), 0);
}

// Two levels follow each other before the server answers either. Each must get its own windows
// afterwards, one after the other, and pay its own reward: 180 + 200 = 380.
TEST_F(FarmBoard, LevelsReachedWithoutAServerPayOnceEach) {
    enter({{"site", Json::list({8, 8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 0}});
    play(R"(reply upgrade {"code":-1,"message":"busy"})");
    PigData::updateItemData(3, 9);
    PigData::updateItemData(3, 10);
    driver.wait(3);
    play("clear");
    driver.wait(3);
    for (int level : {9, 10}) {
        driver.wait(3.5);
        EXPECT_TRUE(driver.tap("PigLevelUpPanel/btn_get")) << level << driver.why();
        driver.wait(0.7);
        EXPECT_TRUE(driver.tap("PigGetFoodValuePanel/btn_get")) << level << driver.why();
        driver.wait(0.7);
    }
    EXPECT_EQ(PigData::foodMoney, 180 + 200);
    EXPECT_EQ(account()["farm"]["foodValue"].integer(), 380);
}

TEST_F(FarmBoard, PurchasesArriveEvenIfTheirRepliesAreLost) {
    // The price of one super box and one boost, which costs 20. With 40 more in the account, a
    // purchase that was counted twice or not at all shows in the rest.
    const int64_t prices = Economy::amount("farm.superBox.price") + 20;
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})},
           {"foodValue", prices + 40},
           {"boxes", Json::list({Json::list({4, 1})})}});
    // Reloading fails as well, so the game can't learn of the purchases from the record either; it
    // must repeat the requests. Until then it still shows the full food value.
    for (const char* line :
         {"lose superBox", "lose speedTime", "fail pig_getInfo", "tap Button_superBox", "wait 1", "tap btn_food",
          "wait 1", "tap PigOpenSuperLevelPanel/btn_close", "tap btn_speedUp", "wait 1", "tap btn_food", "wait 3"})
        play(line);
    EXPECT_EQ(PigData::foodMoney, prices + 40);
    // the repeated requests are answered, and count once
    for (const char* command :
         {"clear", "wait 3", "tap btn_food", "wait 1", "tap Button_superBox", "wait 1", "tap btn_food", "wait 3"}) {
        play(command);
        // The checks run at both waits of three seconds: once after the repetition, and again
        // after the buttons have been tapped once more.
        if (std::string(command) != "wait 3") continue;
        EXPECT_EQ(PigData::foodMoney, 40);
        EXPECT_EQ(PigData::homeBuyData.handDropBoxData, (std::map<int, int>{{4, 1}, {5, 3}}));
        EXPECT_NEAR(double(PigData::speedUpData.leftTime), 50, 10);
    }
}

TEST_F(FarmBoard, AReportBeforeTheReplyKeepsThePurchase) {
    for (const char* line : {"delay superBox 6", "delay superBox 40"}) {  // a late reply, and one that never arrives
        SCOPED_TRACE(line);
        enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})},
               {"foodValue", 100},
               {"boxes", Json::list({Json::list({4, 1})})},
               {"speedLeft", 0},
               {"today", Json::object()}});
        const std::map<int, int> boxes{{4, 1}, {5, 3}};
        for (const char* tap : {line, "delay speedTime 6", "tap Button_superBox", "wait 1", "tap btn_food"}) play(tap);
        // Going to the background sends a report while the purchase is still unanswered. That
        // report doesn't know the new boxes, and the server must not take it as proof that they
        // were used up.
        driver.background(5);
        driver.wait(40);
        EXPECT_EQ(PigData::homeBuyData.handDropBoxData, boxes);
        for (const char* tap :
             {"try tap PigOpenSuperLevelPanel/btn_close", "tap btn_speedUp", "wait 1", "tap btn_food"})
            play(tap);
        driver.background(5);
        driver.wait(10);
        play("clear");
        const int64_t left = PigData::speedUpData.leftTime;
        EXPECT_GT(left, 30);
        driver.tap("PigPanel/btn_close");
        driver.wait(1);
        // Loads the farm from the server again. Boxes and boost must be the same as in the game
        // before closing, apart from the few seconds that passed.
        enter({});
        EXPECT_EQ(PigData::homeBuyData.handDropBoxData, boxes);
        EXPECT_NEAR(double(PigData::speedUpData.leftTime), double(left), 3);
        driver.tap("PigPanel/btn_close");
        driver.wait(1);
    }
}

TEST_F(FarmBoard, AnAdDoublesTheAbsenceEvenIfTheReplyIsLost) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"gold", 0}});
    driver.background(7200);
    driver.wait(1);
    // The farm began with no gold, so this is almost entirely the payout for the absence. Doubled,
    // the account must come close to twice that amount.
    const int64_t gold = PigData::money;
    for (const char* line : {"lose offlineGoldMulti", "tap PigOfflineGetPanel/btn_get", "wait 4", "clear"}) play(line);
    driver.tap("PigOfflineGetPanel/btn_close");
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    EXPECT_GT(account()["farm"]["gold"].integer(), 1.9 * double(gold));
}

// An ad that stays open for long is an absence, too. The player doesn't watch the first ad to its end.
TEST_F(FarmBoard, AnAdDoublesTheAbsenceHoweverLongItStaysOpen) {
    using Behavior = PhoneScript::Behavior;
    // Pairs of the absence and the length of each ad. In the last one the ad is longer than the
    // absence that it was meant to double.
    for (const auto& [awaySeconds, adSeconds] : {std::pair{7200, 0}, {7200, 70}, {300, 900}}) {
        SCOPED_TRACE(adSeconds);
        // All twelve plates are taken, so no box can fall and the income stays the same
        // throughout.
        enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}, {"gold", 0}, {"awayGold", 0}});
        const int64_t speed = PigData::outputPerSecond;
        driver.background(awaySeconds);
        driver.wait(1);
        app.sent();
        // The first ad is broken off and doubles nothing, but the time it was open is still paid.
        // The second one succeeds.
        for (Behavior behavior : {Behavior::refuse, Behavior::delay}) {
            app.phone().script("AD", {.behavior = behavior, .seconds = double(adSeconds), .times = 1});
            EXPECT_TRUE(driver.tap("PigOfflineGetPanel/btn_get")) << driver.why();
            driver.wait(3);
        }
        EXPECT_EQ(driver.node("PigOfflineGetPanel"), nullptr);
        EXPECT_EQ(timesSent("offlineGoldMulti"), 1);
        const int doubled = std::max(awaySeconds, adSeconds);
        // Paid are the absence, both ads, and once more the longer of absence and ad. With 300 and
        // 900 seconds that is 300 + 2 * 900 + 900 = 3000 seconds of income.
        EXPECT_NEAR(double(PigData::money), double(speed) * (awaySeconds + 2 * adSeconds + doubled),
                    double(speed) * 20);
        driver.tap("PigPanel/btn_close");
        driver.wait(1);
        EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money);
    }
}

// The server books a level's reward when it is reported, but the game shows it only when the
// player collects it. A reload in between must not reveal the 180 early, or collecting would add
// them a second time.
TEST_F(FarmBoard, AReloadDoesNotCountAnUncollectedRewardTwice) {
    enter({{"site", Json::list({8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 5}});
    const auto reload = [this] {
        PigData::reloadFarm();
        driver.wait(1);
    };
    play("lose upgrade");
    drag(1, platePosition(2));
    reload();
    play("clear");  // now the repeated report is answered
    driver.wait(5);
    EXPECT_EQ(PigData::foodMoney, 5);
    reload();
    EXPECT_EQ(PigData::foodMoney, 5);
    for (const char* button : {"PigLevelUpPanel/btn_get", "PigGetFoodValuePanel/btn_get"}) {
        EXPECT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(0.7);
        reload();
    }
    EXPECT_EQ(PigData::foodMoney, 5 + 180);
}

// The food value of a level is granted when its window opens, and the ad only adds to it. A
// broken-off ad therefore leaves 5 + 180, and leaveHome must be false again afterwards.
TEST_F(FarmBoard, AnUnfinishedAdLeavesTheSingleReward) {
    enter({{"site", Json::list({8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 5}});
    play(R"(reply AD {"result":-1,"message":"广告未看完"})");
    drag(1, platePosition(2));
    driver.wait(4);
    EXPECT_TRUE(driver.tap("PigLevelUpPanel/btn_get")) << driver.why();
    driver.wait(0.7);
    EXPECT_TRUE(driver.tap("btn_double")) << driver.why();
    driver.wait(1.5);
    EXPECT_EQ(PigData::foodMoney, 5 + 180);  // the reward had already been granted
    EXPECT_FALSE(PigData::leaveHome);
}

// The pop-up stays in its queue while the farm is open. Closing the farm must show it without
// another call of showNextPop().
TEST_F(FarmBoard, PopupsOfTheHallWaitUntilTheFarmCloses) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    HallPanel::current()->pops.addPopQueueLayer(Pop::MoonNotice);
    AM::showNextPop();
    driver.wait(1);
    EXPECT_EQ(driver.node("MoonNoticePanel"), nullptr);
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    EXPECT_NE(driver.node("MoonNoticePanel"), nullptr);
}

// The scene changes without the close button being used, so the report must be sent on this way
// out, too.
TEST_F(FarmBoard, ReportsTheTableWhenAMatchBegins) {
    enter({{"site", Json::list({7, 0, 7, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    drag(1, platePosition(5));
    MainScene::switchLater(MainScene::skip);  // as after an invitation
    driver.wait(0.5);
    EXPECT_EQ(account()["farm"]["site"].dump(), "[0,0,7,0,7,0,0,0,0,0,0,8]");
}

TEST_F(FarmBoard, ANewDayRenewsBoostsAndTasksOfAnOpenFarm) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    const int boosts = PigData::speedUpData.foodLeftTimes, dishes = PigData::taskData.buyFoodLeftTimes;
    // With full counts of 0 the comparisons below would succeed without proving anything.
    ASSERT_GT(std::min(boosts, dishes), 0);
    auto stay = [&] {
        Clock::advance(60);
        driver.wait(60);
    };
    auto minimise = [&] { driver.background(9 * 3600); };
    for (const std::function<void()>& passMidnight : {std::function<void()>(stay), std::function<void()>(minimise)}) {
        // Uses up all boosts and completes the purchase task on the server; the reload then brings
        // this into the open farm.
        change([&](Json& account) {
            Json& today = account.ensure("farm").ensure("today");
            today.set("speedUps", boosts).ensure("tasks").set(std::to_string(buyDishes), dishes);
        });
        PigData::reloadFarm();
        driver.wait(1);
        EXPECT_EQ(PigData::speedUpData.foodLeftTimes + PigData::taskData.buyFoodLeftTimes, 0);
        // Moves the clock to one minute before midnight at UTC+8. At 20:00 there, 72,000 seconds
        // of the day have passed, and 86,400 - 72,000 - 60 = 14,340 remain to skip.
        Clock::advance(double(86400 - (PD::getServerTime_Sec() + 8 * 3600) % 86400 - 60));
        driver.wait(1);
        // One way passes midnight with the farm open, the other in the background for nine hours.
        // In both, the counts must be full again without the player doing anything.
        passMidnight();
        driver.wait(3);
        EXPECT_EQ(PigData::speedUpData.foodLeftTimes, boosts);
        EXPECT_EQ(PigData::taskData.buyFoodLeftTimes, dishes);
    }
}

// The table stays as it was, and its dishes earn gold during the absence, however the player leaves and whichever
// request gets lost.
TEST_F(FarmBoard, KeepsTheTableAndPaysForTheAbsence) {
    constexpr int kAway = 3600;
    auto leave = [&] {
        driver.tap("btn_close");
        driver.wait(1);
        Clock::advance(kAway);
    };
    auto minimise = [&] { driver.background(kAway); };
    // Three ways to leave are combined with five states of the network. Closing and minimising
    // give the game a chance to report first; with sleep it learns of the absence only afterwards.
    for (const auto& [way, goAway] : std::map<std::string, std::function<void()>>{
             {"close", leave}, {"minimise", minimise}, {"sleep", [] { sleep(kAway); }}})
        for (const char* fault : {"", "fail setInfo", "lose setInfo", "fail offlineGold", "lose offlineGold"}) {
            SCOPED_TRACE(way + " " + fault);
            // freeBuy is set to 0 so that the purchase below doesn't bring up the window with a
            // better dish. The merge frees plate 1 and the purchase fills it again, so no box can
            // fall and change the table.
            enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}, {"gold", 10'000'000}, {"freeBuy", 0}});
            driver.wait(30);
            drag(1, platePosition(3));
            driver.tap("btn_buy");
            const std::string table = site();
            const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
            // The fault starts only after the table has changed. The game therefore holds a table
            // that the server doesn't know when the player leaves.
            if (*fault) play(fault);
            goAway();
            driver.wait(5);
            play("clear");
            if (!PigData::homePanel) enter({});
            driver.wait(4);
            EXPECT_EQ(site(), table);
            EXPECT_NEAR(double(PigData::money), double(gold + speed * kAway), double(speed) * 20);
            driver.tap("PigOfflineGetPanel/btn_close");
            driver.tap("PigPanel/btn_close");
            driver.wait(1);
            EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money);
        }
}

// Each second is paid exactly once, whichever requests get lost. Too short absences and all time beyond two hours are
// not paid.
TEST_F(FarmBoard, PaysForRandomAbsencesToTheSecond) {
    constexpr double kShort = 11, kLong = 3 * 3600, kPaid = 2 * 3600;
    constexpr int kAbsences = 6;       // each rounded to a second
    constexpr int kPayoutSeconds = 3;  // gold is added every three seconds; closing the farm loses the rest
    const auto pickFrom = [](const auto& values) {
        return values[size_t(Random::between(0, int(std::size(values)) - 1))];
    };
    const auto leave = [&] {
        // Windows could cover the close button, so they are removed before each attempt.
        ASSERT_TRUE(driver.waitUntil(
            [&] {
                PigData::homePanel->popPanel()->removeChildren();
                return driver.tap("PigPanel/btn_close");
            },
            5));
        driver.wait(1);
    };
    // A fixed seed repeats the same ten games in every run, so a failure can be reproduced.
    Random::seed(57);
    for (int game = 0; game < 10; ++game) {
        // The table is full, so no box can fall. The income stays constant, and gold can be
        // converted back into seconds below.
        enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}, {"gold", 10'000'000}});
        const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
        const double from = Clock::now();
        double unpaid = 0;
        // Each closing may lose up to three seconds. The count starts at one for the seconds that
        // aren't paid out yet when the game ends.
        int closings = 1;
        std::string steps;
        for (int i = 0; i < kAbsences; ++i) {
            const double seconds = pickFrom(std::array{kShort, 300.0, 3600.0, kLong});
            // Closing is left out for the shortest and the longest absence. It takes some ten
            // seconds more, which would turn 11 unpaid seconds into a paid absence, or exceed the
            // two hours by more than "unpaid" assumes.
            const int way = Random::between(0, seconds == kShort || seconds == kLong ? 1 : 2);
            const char* fault =
                pickFrom(std::array{"clear", "fail setInfo", "lose setInfo", "fail offlineGold", "lose offlineGold"});
            steps += std::array{"sleep ", "minimise ", "close "}[size_t(way)] + std::to_string(int(seconds)) + ", " +
                     fault + "; ";
            play(fault);
            if (way == 0) sleep(seconds);
            if (way == 1) driver.background(seconds);
            if (way == 2) {
                leave();
                // The fault concerns only the report on leaving. The ten seconds give the game
                // time to repeat it before the clock jumps.
                play("clear");
                driver.wait(10);
                Clock::advance(seconds);
                enter({});
                ++closings;
            }
            // Eleven seconds aren't paid at all; of three hours, the one beyond the limit isn't.
            unpaid += seconds == kShort ? kShort : std::max(0.0, seconds - kPaid);
            // Varies how much of the three seconds between payouts has passed when the next
            // absence begins.
            driver.wait(Random::unit() * 3);
        }
        play("clear");
        driver.wait(20);
        // The gold divided by the income gives the paid seconds, which must equal the time that
        // passed minus the unpaid part.
        EXPECT_NEAR(double(PigData::money - gold) / double(speed), Clock::now() - from - unpaid,
                    kAbsences + closings * kPayoutSeconds)
            << steps;
        leave();
        EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money) << steps;
    }
}

// A game that is closed in the background reports once more that it enters the background, but the player left long
// before.
TEST_F(FarmBoard, PaysForTheAbsenceIfTheMinimisedGameIsClosed) {
    constexpr int kAway = 3600;
    enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}});
    const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
    // The game comes to the front and leaves again without a single frame, so nothing can be
    // answered in between. Both hours must still be paid in the end, 2 * 3600 seconds.
    for (int i = 0; i < 2; ++i) {
        Loop::enterForeground();  // too short for a reply
        Loop::enterBackground();
        Clock::advance(kAway);
    }
    app.engine().quit();
    app.engine().run();
    Loop::enterForeground();  // as when the program is started again
    app.engine().tick(300);
    EXPECT_NEAR(double(PigData::money), double(gold + speed * 2 * kAway), double(speed) * 20);
}

// Neither the table nor the payouts get through until the fault ends, so two absences are waiting
// at the same time. The new login must not discard them.
TEST_F(FarmBoard, PaysUnansweredAbsencesOnceEach) {
    enter({{"site", Json::list({7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
    play("fail setInfo");
    play("lose offlineGold");
    for (int i = 0; i < 2; ++i) {
        driver.background(3600);
        driver.wait(20);
    }
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    play("push login {}");  // a new login of the same player
    driver.wait(15);
    play("clear");
    driver.wait(10);
    const int64_t earned = account()["farm"]["gold"].integer() - gold;
    // Two hours are owed. Below three hours of income, neither of the absences can have been paid
    // twice.
    EXPECT_GE(earned, 2 * 3600 * speed);
    EXPECT_LT(earned, 3 * 3600 * speed);  // boxes with dishes fell, too
}

TEST_F(FarmBoard, ARefusedAbsenceDoesNotBlockReports) {
    enter({{"site", Json::list({7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    play("fail offlineGold");
    driver.background(3600);
    driver.wait(4);
    // The request is first lost and then clearly refused. A refusal must end the repetition; if
    // the game went on waiting for the payout, its reports would be held back and the closing
    // report would not arrive.
    play(R"(reply offlineGold {"code":7,"message":"没有收益"})");
    driver.wait(5);
    play("clear");
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money);
    enter({});
    EXPECT_NE(PigData::homePanel, nullptr);
}

TEST_F(FarmBoard, CanCloseWhileADishIsDragged) {
    enter({{"site", Json::list({1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    const Vec2 at = platePosition(1);
    EXPECT_FALSE(driver.shown("btn_shop/icon"));
    driver.touch(at, TouchPhase::began);
    driver.touch(at + Vec2{60, -40}, TouchPhase::moved);
    EXPECT_TRUE(driver.shown("btn_shop/icon"));  // the shop buys dishes that are dropped on it
    EXPECT_EQ(site(), "[1,0,0,0,0,0,0,0,0,0,0,8]");
    // The panel goes away while the finger still holds a dish. The two touches that follow must
    // not reach anything that belonged to it.
    PigData::homePanel->close();
    driver.touch(at + Vec2{200, -40}, TouchPhase::moved);
    driver.touch(at + Vec2{200, -40}, TouchPhase::ended);
    driver.wait(1);
    EXPECT_EQ(PigData::homePanel, nullptr);
}

// The table holds a 10 that the server's level doesn't match yet. Loading reports the missing
// levels and pays both at once, 180 + 200, without showing a window for each.
TEST_F(FarmBoard, ReportsMissedLevelsWhileLoading) {
    PD::setFuncState(PD::funcEnums::ActFood, PD::funcLockStateEnums::FirstIn);
    enter({{"site", Json::list({10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 0}});
    EXPECT_EQ(PigData::maxCurGrade, 10);
    EXPECT_EQ(PigData::foodMoney, 180 + 200);
    // the hall no longer points at the farm
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::ActFood), PD::funcLockStateEnums::End);
}

// The reply reports success but lacks most of the farm. The game treats it like a failed one, asks
// ten times in all, then shows a message and closes the loading screen.
TEST_F(FarmBoard, RequestsAnIncompleteFarmTenTimes) {
    play(R"(reply pig_getInfo {"code":0,"data":{"level":1}})");
    Panels::open("PigSkipPanel");
    EXPECT_TRUE(driver.waitFor("TipPanel", 20));
    EXPECT_EQ(play("expect text TipPanel 数据加载失败，请稍后再试"), "");
    driver.wait(2);
    EXPECT_EQ(timesSent("pig_getInfo"), 10);
    EXPECT_EQ(driver.node("PigSkipPanel"), nullptr);
}

// Plays the whole guide as a new player would. The guide's panel lies over the board, so the
// buttons are found beneath GameGuidePanel.
TEST_F(FarmBoard, TheGuideLeadsFromTheFirstDishToTheExchange) {
    enter({{"level", 1}, {"gold", 300}, {"foodValue", 0}, {"step", 0}, {"guided", false}, {"site", Json::list()}});
    auto tapWhenShown = [&](const char* name) {
        // A failed ASSERT leaves only this lambda. The test itself goes on, and the next steps
        // fail as well.
        ASSERT_TRUE(driver.waitFor(name, 5)) << name;
        driver.wait(1);
        EXPECT_TRUE(driver.tap(name)) << driver.why();
        driver.wait(0.5);
    };
    const char *buyButton = "GameGuidePanel/btn_buy", *getButton = "GameGuidePanel/btn_get";
    const auto expectText = [&](const char* expected) { EXPECT_EQ(play(std::string("expect text ") + expected), ""); };
    expectText("GameGuidePanel *再买2道菜*");
    tapWhenShown(buyButton);
    expectText("GameGuidePanel *再买1道菜*");
    tapWhenShown(buyButton);
    expectText("GameGuidePanel *拖到一起*");
    drag(1, platePosition(6));  // not onto the other dish: both stay
    EXPECT_EQ(site(), "[1,1,0,0,0,0,0,0,0,0,0,0]");
    drag(1, platePosition(2));
    for (const char* next : {getButton, getButton, buyButton, buyButton}) tapWhenShown(next);
    // The new dishes lie on plates 1 and 3, with the 2 from before on plate 2. The first drag
    // makes a 2 on plate 3, the second a 3.
    drag(1, platePosition(3));
    driver.wait(0.5);
    drag(2, platePosition(3));
    for (const char* next :
         {getButton, getButton, "GameGuidePanel/Button_exchange", "GameGuidePanel/know", "GameGuidePanel/btn_close"})
        tapWhenShown(next);
    EXPECT_EQ(site(), "[0,0,3,0,0,0,0,0,0,0,0,0]");
    // The rewards for levels 2 and 3, at 20 times the level each. The 100 for finishing the guide
    // come on top.
    EXPECT_EQ(PigData::foodMoney, 40 + 60);
    expectText("PigGuidePanel *送你100美食值*");
    tapWhenShown("PigGuidePanel/btn_get");
    EXPECT_TRUE(PigData::guideIsOver);
    EXPECT_EQ(account()["farm"]["foodValue"].integer(), PigData::foodMoney);
}

TEST_F(FarmBoard, ResumesTheGuideWithItsDishes) {
    // Each row holds the step that the server knows, the step at which the guide goes on, and the
    // start of the table. Some steps can't be entered directly, so the guide goes back, from 2 to
    // 1, or forward, from 4 to 5, and lays out the dishes that this step needs.
    for (auto [reported, resumed, table] :
         std::initializer_list<std::tuple<int, int, const char*>>{{0, 0, "[0,0,0"},
                                                                  {2, 1, "[1,0,0"},
                                                                  {3, 2, "[1,1,0"},
                                                                  {4, 5, "[2,0,0"},
                                                                  {8, 7, "[1,1,2"},
                                                                  {9, 8, "[2,2,0"},
                                                                  {12, 11, "[3,0,0"},
                                                                  {13, 14, "[3,0,0"},
                                                                  {15, 15, "[0,0,0"}}) {
        PigData::init();
        EXPECT_EQ(PigGuideManager::resumeStepFor(reported), resumed);
        // Step 15 is the end of the guide and needs no dishes, so the table must stay as init()
        // left it.
        if (resumed < 15) PigGuideManager::placeDishes(resumed);
        EXPECT_EQ(site().substr(0, 6), table) << reported;
    }
}

TEST_F(FarmBoard, ClosesOnceWhenTheEventEnds) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    // The end of the event is announced twice, but must bring up only one window. Closing the farm
    // then sends no report.
    PD::updatePigOpenState(PD::PigOpenState::ended);
    PD::updatePigOpenState(PD::PigOpenState::ended);
    driver.wait(1);
    EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(PigData::homePanel, nullptr);
    EXPECT_EQ(timesSent("setInfo"), 0);
}

TEST_F(FarmBoard, RepeatsTheLastReportDespiteALateEarlierReply) {
    for (const bool hasEarlierReport : {false, true}) {
        SCOPED_TRACE(hasEarlierReport);
        enter({{"site", Json::list({7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
        if (hasEarlierReport) {
            // The reply to this earlier report comes three seconds later, after the farm has
            // closed and its last report has failed. It must not be taken as the answer to the
            // last one, or the moved dish would be lost.
            app.script("setInfo", {.action = ServerScript::Action::delay, .seconds = 3, .times = 1});
            PigData::homePanel->syncDataToServer(true);
        }
        drag(1, platePosition(3));
        play("fail setInfo");
        tap("PigPanel/btn_close");
        driver.wait(4);
        play("clear");
        driver.wait(10);
        EXPECT_EQ(account()["farm"]["site"].dump(), "[0,0,7,0,0,0,0,0,0,0,0,8]");
    }
}

// Random taps, drags and lost replies. In the end, all plates are free, and game and server agree on the food value.
TEST_F(FarmBoard, AgreesWithTheServerAfterRandomTapsAndLostReplies) {
    const char* const kLinks[] = {"upgrade",           "superBox",
                                  "speedTime",         "autoMerge",
                                  "fine_food_turn",    "foodValueDrop",
                                  "storeVideoBuy",     "foodValueDropReward",
                                  "storeFoodValueBuy", "setInfo",
                                  "foodValueReceive",  "foodValueDropMultiple",
                                  "pig_exchange",      "AD",
                                  "pig_task_reward",   "pig_handbook_receive",
                                  "upgradeMultiple"};
    const auto pickFrom = [](const auto& values) {
        return values[size_t(Random::between(0, int(std::size(values)) - 1))];
    };
    // Taps a random control that the filter accepts. Controls without a free point are removed
    // first, so the dereferenced tap point exists; the farm's close button is left out, as the
    // round needs the farm to stay open.
    const auto tapRandom = [&](bool (*isWanted)(const std::string& path)) {
        std::vector<Node*> nodes = Finder::touchables();
        std::erase_if(nodes, [&](const Node* node) {
            const std::string path = Finder::path(*node);
            return !Finder::tapPoint(*node) || path == "PigPanel/btn_close" || !isWanted(path);
        });
        if (!nodes.empty()) driver.tapAt(*Finder::tapPoint(*pickFrom(nodes)));
    };
    for (int round = 0; round < 8; ++round) {
        const int level = pickFrom(std::array{3, 8, 15, 23, 39});
        // The first plate holds a dish of the level itself, without which the table would not fit
        // the level. The lowest level is 3, so level - 2 is still a real grade.
        Json site = Json::list({level});
        while (site.size() < 12)
            site.push(
                pickFrom(std::array{level, level - 1, level - 2, 0, int(PigData::boxFood), int(PigData::boxHigh)}));
        enter({{"site", site},
               {"level", level},
               {"foodValue", 700},
               {"gold", 1LL << (10 + level)},
               {"jars", 9},
               {"today", Json::object()}});
        for (int i = 0; i < 60; ++i) {
            // Of ten actions, five are taps, three are drags, one loses the replies of a random
            // request, and one lets some time pass.
            const int action = Random::between(0, 9);
            if (action < 5) tapRandom([](const std::string& path) { return path.find("btn_go") == std::string::npos; });
            else if (action < 8) drag(Random::between(1, 12), platePosition(Random::between(1, 12)));
            else if (action < 9) play(std::string("lose ") + pickFrom(kLinks));
            else driver.wait(Random::unit() * 3);
        }
        play("clear");
        // Automatic merging would keep occupying plates, so it ends before they are checked.
        PigData::setAutoHc(false);
        // Closes and collects whatever the random actions left open. This takes at least twenty
        // seconds, and longer while leaveHome is set; a game that still hasn't come to rest after
        // sixty fails the test.
        for (int i = 0; i < 20 || PigData::leaveHome; ++i) {
            ASSERT_LT(i, 60) << round << driver.tree();
            tapRandom([](const std::string& path) {
                return path.ends_with("btn_close") || path.ends_with("btn_get") || path.ends_with("sureBtn");
            });
            driver.wait(1);
        }
        for (const PigData::Cell& cell : PigData::pigDatas) EXPECT_EQ(cell.status, PigData::isFree) << round;
        EXPECT_EQ(account()["farm"]["foodValue"].integer(), PigData::foodMoney) << round;
        driver.tap("PigPanel/btn_close");
        driver.wait(1);
        Panels::layer()->removeChildren();
    }
}
