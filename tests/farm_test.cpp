// The food farm: its rules on the device, and what the server takes over, grants and refuses.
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
#include "src/screens/pig/PigTool.h"
#include "tests/ground.h"
#include "tests/logged_in.h"

namespace {
// Three dishes' worth of rules; what a case is about it sets itself.
Json row(Json more = Json::object()) {
    Json row{{"getCoinSpeed", 10},         {"salePrice", 50},        {"buyPrice", 100},
             {"addCoefficient", 1500},     {"buyFoodRange", "1"},    {"matchTrigerLvUpRange", "0,2"},
             {"maxLvFoodRefreshTimes", 2}, {"juniorBoxOpenFood", 1}, {"unlockReward", 40}};
    for (const auto& [name, value] : more.members()) row.set(name, value);
    return row;
}

class FarmRules : public ScreenTest {
protected:
    FarmRules() { begin(); }
    // A farm of six grades, its level at `level`.
    void begin(const Json& levelRow = Json::object(), int level = 1) {
        Json table = Json::object();
        for (int grade = 1; grade <= 6; ++grade) table.set(std::to_string(grade), row(levelRow));
        GD::foodSundry.fill(table);
        PigData::init();
        PigData::maxCurGrade = level;
        PigData::guideIsOver = true;
        PigData::initData();
        PigData::offerRandomDish();
    }
    void lay(std::initializer_list<int> grades) {
        int index = 0;
        for (int grade : grades) PigData::pigDatas[size_t(++index)].grade = grade;
        PigData::calculateOutputPerSecond();
    }
    std::vector<Json> heard(const char* event, const std::function<void()>& during) {
        std::vector<Json> all;
        const int listener = Events::listen(root, event, [&](const Event& e) { all.push_back(e.value); });
        during();
        Events::removeListener(listener);
        return all;
    }
};
}  // namespace

TEST_F(FarmRules, LargeNumbersKeepFourToSevenDigits) {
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
    EXPECT_EQ(PigTool::getRPScoreShow(1e84), "1,000,000z");
    EXPECT_EQ(PigTool::getRPScoreShow(5e84), "5,000ba");
}

TEST_F(FarmRules, GoldComesEveryThirdSecondAndEachSecondThreefoldInASpeedUp) {
    lay({1, 2});
    driver.wait(2.5);
    EXPECT_EQ(PigData::money, 0);
    driver.wait(1);
    EXPECT_EQ(PigData::money, 60);

    PigData::setSpeedUp(true, 2, true);
    driver.wait(3);  // the board is closed: its time stands still
    EXPECT_EQ(PigData::money, 120);
    EXPECT_EQ(PigData::speedUpData.leftTime, 2);
    PigData::inHome = true;
    driver.wait(1);
    EXPECT_EQ(PigData::money, 180);
    const auto ended = heard(TM::UPDATE_PIG_SPEED_UP, [&] { driver.wait(1); });
    EXPECT_EQ(PigData::money, 240);
    ASSERT_EQ(ended.size(), 1u);
    EXPECT_FALSE(PigData::speedUpData.isInSpeedUp);

    PigData::allBuyData.buyByAdEnable = false;
    PigData::allBuyData.buyByAdCDTime = PD::deadlineIn(500);
    PigData::setAutoHc(true, 30, true);
    Clock::advance(490);  // in the background
    driver.wait(1);
    EXPECT_EQ(PigData::money, 240);
    EXPECT_EQ(PigData::autoHcData.leftTime, 30);
    EXPECT_FALSE(PigData::allBuyData.buyByAdEnable);
    Clock::advance(10);
    driver.wait(1);
    EXPECT_TRUE(PigData::allBuyData.buyByAdEnable);
}

TEST_F(FarmRules, GoldStopsAtItsLimit) {
    begin({{"getCoinSpeed", INT64_MAX / 4}});
    lay({1, 2});
    EXPECT_EQ(PigData::goldIn(3600), INT64_MAX);
    for (int i = 0; i < 2; ++i) PigData::setMoney(PigData::goldIn(3600), true);
    EXPECT_EQ(PigData::money, INT64_MAX);
}

TEST_F(FarmRules, ABoostIsBegunOrExtended) {
    const auto told = heard(TM::UPDATE_PIG_SPEED_UP, [] {
        PigData::setSpeedUp(true, 30, true);
        PigData::setSpeedUp(true, 60, true);
    });
    ASSERT_EQ(told.size(), 2u);
    EXPECT_TRUE(told[0]["newGet"].flag());
    EXPECT_FALSE(told[1]["newGet"].flag());
    EXPECT_EQ(told[1]["addTime"].integer(), 60);
    EXPECT_EQ(PigData::speedUpData.leftTime, 90);
}

TEST_F(FarmRules, PricesRiseWithEachPurchaseAndStayWhole) {
    PigData::addBuyCount(1, 2);
    EXPECT_EQ(PigData::getGoodBuyPrice(1), 132);
    EXPECT_EQ(PigData::getGoodBuyPrice(2), 100);
    begin({{"addCoefficient", 1300}});
    PigData::addBuyCount(1);
    EXPECT_EQ(PigData::getGoodBuyPrice(1), 113);
    PigData::addBuyCount(1, 100'000);
    EXPECT_GT(PigData::getGoodBuyPrice(1), 0);  // beyond all numbers: never free
}

TEST_F(FarmRules, ALevelIsTheBestDishAndBeginsTheOffersAnew) {
    begin({{"buyFoodRange", "0,1,2"}});
    int rises = 0;
    const int listener = Events::listen(root, TM::UPDATE_PIG_LEVEL_UP, [&](const Event&) { ++rises; });
    PigData::updateItemData(3, 3);
    EXPECT_EQ(rises, 1);  // two grades at once
    EXPECT_EQ(PigData::maxCurGrade, 3);
    EXPECT_EQ(PigData::homeBuyData.staticLevel, 2);  // the last of the range once, then one of it twice
    PigData::buyFood();
    const int fixed = PigData::homeBuyData.staticLevel;
    PigData::buyFood();
    EXPECT_EQ(PigData::homeBuyData.staticLevel, fixed);
    PigData::updateItemData(4, 99);
    EXPECT_EQ(PigData::pigDatas[4].grade, 6);
    EXPECT_EQ(rises, 2);
    Events::removeListener(listener);

    begin({}, 3);
    lay({1, 1, 1, PigData::boxNormal});
    EXPECT_DOUBLE_EQ(PigData::getExpProgress(), 0.37);
    lay({3, 2, 2, 0});
    EXPECT_DOUBLE_EQ(PigData::getExpProgress(), 1);
}

TEST_F(FarmRules, EachSoManyPurchasesAndMergesOfferABetterDish) {
    begin({{"buyTimesTrigerLvUp", 3}, {"matchTimesTrigerLvUp", 2}, {"TrigerLvUpMaxNum", 2}});
    auto run = [](bool (*check)(int), int grade, int times) {
        std::string hits;
        for (int i = 0; i < times; ++i) hits += check(grade) ? 'x' : '.';
        return hits;
    };
    EXPECT_EQ(run(PigData::checkBuyLevel, 1, 7), "..x..x.");
    EXPECT_EQ(run(PigData::checkBuyLevel, 2, 7), ".......");  // out of the range
    EXPECT_EQ(run(PigData::checkHcLevel, 2, 8), ".x.x....");  // twice a day
    PigData::homeBuyData.curInRangeBuyTimes = 9;              // kept from another level
    EXPECT_EQ(run(PigData::checkBuyLevel, 1, 1), "x");
    PigData::guideIsOver = false;
    EXPECT_EQ(run(PigData::checkBuyLevel, 1, 6), "......");
}

TEST_F(FarmRules, BoxesWaitInOrderAndSixAtMost) {
    using namespace PigData;
    boxData.boxFoodDropLeftTimes = 1;
    for (int box : {boxFood, boxFood, boxNormal, boxHigh}) recordWaitDropBox(box);
    EXPECT_EQ(boxData.waitDropList, (std::vector<int>{boxNormal, boxHigh, boxFood}));
    for (int i = 0; i < 5; ++i) recordWaitDropBox(boxNormal);
    EXPECT_EQ(boxData.waitDropList.size(), 6u);

    addDropBox(2, 2);
    addDropBox(4, 1);
    EXPECT_EQ(getMaxLevelDropBox(), 4);
    buyFood();  // one of the highest is used
    EXPECT_EQ(getMaxLevelDropBox(), 2);
    EXPECT_EQ(getDropBoxCount(), 2);
}

TEST_F(FarmRules, ADamagedTableIsNeverSent) {
    EXPECT_TRUE(PigData::getCommonData().exists());
    PigData::maxCurGrade = 2;
    EXPECT_FALSE(PigData::getCommonData().exists());
    PigData::updateItemData(1, PigData::boxNormal);
    PigData::updateItemData(2, PigData::boxShowNormal, false, 2);
    PigData::updateItemData(3, PigData::boxHigh);
    EXPECT_EQ(PigData::getCommonData()["site"].text(), "[1,2,-2,0,0,0,0,0,0,0,0,0]");
}

// --- At the server

namespace {
struct Farm : testing::Test {
    int64_t now = 1'766'400'000'000;
    LocalServer server{{.veterans = true, .nowMillis = [this] { return now; }}};

    Json ask(const std::string& link, Json params = Json::object()) {
        params.set("publicParams", identity("100001"));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](WebReply answer) { reply = Json::parse(answer.body); });
        return reply;
    }
    static Json table(const std::string& site, int64_t gold) {
        return {{"gold", gold}, {"site", site}, {"buy_times", "[]"}, {"junior_box", "[]"}};
    }
    static constexpr const char* kSite = "[8,0,0,0,0,0,0,0,0,0,0,0]";
};
}  // namespace

TEST_F(Farm, LeftForAWeekItHasEarnedTwoHoursAndANewDay) {
    ask("pig_getInfo");
    const int64_t gold = ask("pig_getInfo")["data"]["gold"].integer();
    ask("speedTime", {{"type", 0}});
    EXPECT_EQ(ask("pig_getInfo")["data"]["speed_time"]["food_value"].integer(), 1);
    now += 7 * 24 * 3600'000LL;
    const Json week = ask("pig_getInfo")["data"];
    EXPECT_EQ(week["offline"]["gold_offline"].integer(), 3544 * 7200);
    EXPECT_EQ(week["gold"].integer(), gold + 3544 * 7200);
    EXPECT_EQ(week["speed_time"]["food_value"].integer(), 0);
    EXPECT_EQ(week["speed_time"]["surplus"].integer(), 60);  // it stands still
    EXPECT_EQ(week["food_value_drop"]["surplus_times"].integer(), 6);
    EXPECT_EQ(ask("offlineGoldMulti")["data"]["golds"].integer(), 3544 * 7200);
    EXPECT_NE(ask("offlineGoldMulti")["code"].integer(), 0);  // once
    EXPECT_EQ(ask("pig_getInfo")["data"]["offline"]["offline_remind"].integer(), 0);
}

// Who doesn't want the night's gold twice may want that of a short absence.
TEST_F(Farm, AnAdvertBringsWhatItsWindowShows) {
    const auto afterSeconds = [this](int64_t seconds) {
        now += seconds * 1000;
        return ask("pig_getInfo")["data"]["offline"]["gold_offline"].integer();
    };
    afterSeconds(0);
    const int64_t night = afterSeconds(8 * 3600), aMoment = 2000 * 90;
    for (int seconds : {10, 90}) EXPECT_EQ(afterSeconds(seconds), night);  // that answer may have got lost
    ask("setInfo", table(kSite, 0));
    EXPECT_EQ(afterSeconds(90), aMoment);
    EXPECT_NE(ask("offlineGoldMulti", {{"gold", -aMoment}})["code"], 0);
    EXPECT_EQ(ask("offlineGoldMulti", {{"gold", aMoment}})["data"]["golds"], aMoment);
    EXPECT_NE(ask("offlineGoldMulti", {{"gold", night}})["code"], 0);
    EXPECT_EQ(afterSeconds(10), 0);
}

TEST_F(Farm, TheGoldOfAnAbsenceStaysWhenTheReportBeforeItComesLater) {
    ask("pig_getInfo");
    const Json left = table(kSite, 900'000).set("at", now / 1000);
    now += 3600'000;
    ask("offlineGold", Json(left).set("until", now / 1000));
    ask("setInfo", Json(left).set("at", left["at"].text()));  // a form has no numbers
    EXPECT_EQ(ask("pig_getInfo")["data"]["gold"].integer(), 900'000 + 2000 * 3600);
}

// Short ones become long in the file, and each change writes the whole record.
TEST(FarmRecord, KeepsNumbersWhateverIsSentAndWhateverItHeld) {
    Json much = Json::list();
    for (int i = 0; i < 1000; ++i) much.push(1e308);
    Json site = Json::parse("[1,0,0,0,0,0,0,0,0,0,0]");
    site.push(much);
    Ground ground;
    Folder folder;
    const auto size = [](LocalServer& server) { return server.account("a")["farm"].dump().size(); };
    for (const bool held : {false, true}) {
        LocalServer server(ground.options(folder.file("accounts.db")));
        Visitor player(server, Channel::game);
        player.logIn("a");
        EXPECT_LT(size(server), 2000U);
        EXPECT_EQ(link(server, "setInfo", {{"gold", 5}, {"site", site.dump()}})["code"], 0);
        ground.pass(3600);
        EXPECT_GT(link(server, "offlineGold", {{"at", much}})["data"]["gold_offline"].integer(), 0);
        EXPECT_LT(size(server), 2000U);
        if (held) continue;
        server.account("a").ensure("farm").set("leftAt", much).set("site", site);  // as earlier versions did
        link(server, "pig_log");
    }
}

TEST_F(Farm, TheAccountOfTheGameIsTakenAsFarAsItCanBeTrue) {
    ask("pig_getInfo");
    EXPECT_EQ(ask("setInfo", table(kSite, 900'000))["code"].integer(), 0);
    EXPECT_EQ(ask("pig_getInfo")["data"]["gold"].integer(), 900'000);
    ask("setInfo", table(kSite, INT64_MAX));
    EXPECT_LT(ask("pig_getInfo")["data"]["gold"].integer(), 100'000'000);
    EXPECT_NE(ask("setInfo", table("[40,0,0,0,0,0,0,0,0,0,0,0]", 5))["code"].integer(), 0);
    EXPECT_NE(ask("setInfo", table("[1]", 5))["code"].integer(), 0);
    EXPECT_NE(ask("setInfo", table("[8,-7,0,0,0,0,0,0,0,0,0,0]", 5))["code"].integer(), 0);
    EXPECT_NE(ask("upgrade", table(kSite, 5).set("level", 9))["code"].integer(), 0);  // that dish is not there

    ask("setInfo", table(kSite, 5).set("buy_times", "[7,3]").set("junior_box", "[[39,5],[5,2],[4,-3],[4,1000000]]"));
    ask("setInfo", table(kSite, 5).set("buy_times", "[1]").set("junior_box", "[[5,2],[39,1]]"));  // prices never fall
    const Json kept = ask("pig_getInfo")["data"];
    EXPECT_EQ(kept["buy_times"][0].integer(), 7);
    EXPECT_EQ(kept["buy_times"][1].integer(), 3);
    EXPECT_EQ(kept["junior_box"].dump(), "[[5,2]]");

    ask("superBox", {{"type", 0}});  // three boxes, which this report knows of or not
    for (auto [heard, boxes] : {std::pair{R"({"5":3})", 0}, {R"({"5":0})", 3}, {R"({"5":-9223372036854775808})", 3}}) {
        ask("setInfo", table(kSite, 5).set("heard", heard));
        EXPECT_EQ(ask("pig_getInfo")["data"]["junior_box"][0][1].integer(), boxes) << heard;
    }

    const std::string far = "[14,0,0,0,0,0,0,0,0,0,0,0]";
    EXPECT_NE(ask("setInfo", table(far, 5))["code"].integer(), 0);
    now += 10 * 60'000;  // but nobody could be reached for a while
    EXPECT_EQ(ask("setInfo", table(far, 5))["code"].integer(), 0);
}

TEST_F(Farm, TheEndOfTheGuideIsPaidAlsoWhenItsOwnRequestGotLost) {
    server.account("100001").ensure("farm").set("guided", false).set("foodValue", 0);
    EXPECT_EQ(ask("pig_getInfo", {{"atTable", 1}})["data"]["food_value"], 0);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(ask("pig_getInfo")["data"]["food_value"], 100);
    EXPECT_EQ(ask("guide_reward")["data"]["foodValue"], 100);
    EXPECT_EQ(ask("pig_getInfo")["data"]["food_value"], 100);

    server.account("100001")
        .ensure("farm")
        .set("guided", false)
        .set("step", 14);  // and the report of the last step, too
    EXPECT_EQ(ask("guide_reward", {{"step", 15}})["data"]["foodValue"], 100);

    server.account("100001").ensure("farm").set("guided", false).set("step", 3);
    EXPECT_EQ(ask("guide_reward", {{"step", 4}})["message"], "先跟着小蛇走完这一程吧");
}

TEST_F(Farm, ReportsThatNobodyHeardTheAnswersToCountOnceEachHoweverManyThereAre) {
    for (int round = 0; round < 3; ++round)
        for (int i = 0; i < 40; ++i) ask("set_daily_task", {{"id", 3}, {"requestId", "merge " + std::to_string(i)}});
    EXPECT_EQ(server.account("100001")["farm"]["today"]["tasks"]["3"], 40);
}

TEST_F(Farm, AClockThatIsPutBackDelaysNothingForLong) {
    ask("pig_getInfo");
    ask("storeVideoBuy", {{"lv", 4}});
    ask("foodValueReceive");
    ask("foodValueDrop");
    for (const char* best : {"[9,0,0,0,0,0,0,0,0,0,0,0]", "[10,0,0,0,0,0,0,0,0,0,0,0]", "[11,0,0,0,0,0,0,0,0,0,0,0]"}) {
        EXPECT_EQ(ask("setInfo", table(best, 5))["code"].integer(), 0);
        now -= 10 * 24 * 3600'000LL;
    }
    const Json data = ask("pig_getInfo")["data"];
    EXPECT_EQ(data["store"]["video_buy_cd"].integer(), 0);
    EXPECT_EQ(data["video_food_value"]["cd"].integer(), 0);
    EXPECT_LE(data["food_value_drop"]["recover_time"].integer(), 1800);
    EXPECT_EQ(data["offline"]["gold_offline"].integer(), 0);
}

TEST_F(Farm, ALevelPaysOnceAlsoWhenItsAnswerWasLost) {
    const int64_t before = ask("pig_getInfo")["data"]["food_value"].integer();
    const Json rise = table("[9,0,0,0,0,0,0,0,0,0,0,0]", 5).set("level", 9);
    EXPECT_EQ(ask("upgrade", rise)["data"]["food_value"].integer(), 180);
    EXPECT_EQ(ask("upgrade", rise)["data"]["food_value"].integer(), 180);
    EXPECT_EQ(ask("upgradeMultiple")["data"]["food_value"].integer(), 180);
    EXPECT_NE(ask("upgradeMultiple")["code"].integer(), 0);
    EXPECT_EQ(ask("pig_getInfo")["data"]["food_value"].integer(), before + 360);

    const Json both = table("[11,0,0,0,0,0,0,0,0,0,0,0]", 5);  // the later report comes first
    EXPECT_EQ(ask("upgrade", Json(both).set("level", 11))["data"]["food_value"].integer(), 200 + 220);
    EXPECT_EQ(ask("upgrade", Json(both).set("level", 10))["data"]["food_value"].integer(), 0);
}

TEST_F(Farm, WhatIsBoughtOrOpenedIsPaidAndCounted) {
    ask("pig_getInfo");
    const int64_t dish = 26, box = Economy::amount("farm.superBox.price"), had = dish + 2 * box - 1;
    server.account("100001").ensure("farm").set("foodValue", had);
    EXPECT_NE(ask("storeFoodValueBuy", {{"lv", 8}})["code"].integer(), 0);  // not for sale
    EXPECT_EQ(ask("storeFoodValueBuy", {{"lv", 6}})["data"]["cost"].integer(), dish);
    EXPECT_EQ(ask("superBox", {{"type", 0}})["data"]["boxs"].dump(), "[[5,3]]");
    EXPECT_NE(ask("superBox", {{"type", 0}})["code"].integer(), 0);  // one too few is left
    for (const char* link : {"superBox", "speedTime"}) EXPECT_EQ(ask(link, {{"type", 1}})["data"]["cost"], 0) << link;
    EXPECT_EQ(ask("storeVideoBuy", {{"lv", 4}})["data"]["surplus_num"].integer(), 4);
    EXPECT_NE(ask("storeVideoBuy", {{"lv", 4}})["code"].integer(), 0);  // it pauses

    EXPECT_EQ(ask("foodValueDropReward")["data"]["food_value"].integer(), 13);  // the one on the table
    EXPECT_EQ(ask("foodValueDropReward")["code"].integer(), -10010);
    EXPECT_EQ(ask("foodValueDrop")["data"]["surplus_times"].integer(), 5);
    EXPECT_EQ(ask("foodValueDropReward")["data"]["food_value"].integer(), 13);
    EXPECT_EQ(ask("foodValueDropMultiple")["data"]["food_value"].integer(), 13);
    EXPECT_NE(ask("foodValueDropMultiple")["code"].integer(), 0);
    EXPECT_EQ(ask("pig_getInfo")["data"]["food_value"].integer(), had - dish - box + 13 + 26);
}

TEST_F(Farm, EachDayBringsSoManyOfEachAndThenSaysSo) {
    const Json& boxes = Economy::at("farm.superBox");
    const struct {
        const char* link;
        Json params;
        int64_t most, pause;
        const char *group, *used;  // where the account tells of it
    } rows[] = {{"storeFoodValueBuy", {{"lv", 6}}, 5, 0, "store", "fv_buy_num"},
                {"storeVideoBuy", {{"lv", 4}}, 5, 300, "store", "video_buy_num"},
                {"foodValueReceive", Json::object(), 5, 600, "video_food_value", "received"},
                {"superBox", {{"type", 0}}, boxes["aDay"].integer(), 0, "super_box", "foodvalue_num"},
                {"superBox", {{"type", 1}}, boxes["adsADay"].integer(), 0, "super_box", "video_num"},
                {"speedTime", {{"type", 0}}, 5, 0, "speed_time", "food_value"},
                {"speedTime", {{"type", 1}}, 5, 0, "speed_time", "video"},
                {"autoMerge", Json::object(), 5, 0, "auto_merge", "times"}};
    ask("pig_getInfo");
    server.account("100001").ensure("farm").set("foodValue", 1000);
    for (const auto& row : rows) {
        SCOPED_TRACE(row.link + row.params.dump());
        for (int i = 0; i < row.most; ++i) {
            if (i && row.pause) {
                EXPECT_EQ(ask(row.link, row.params)["message"], "还要等一会儿");
            }
            now += row.pause * 1000;
            EXPECT_EQ(ask(row.link, row.params)["code"], 0);
        }
        now += row.pause * 1000;
        EXPECT_EQ(ask(row.link, row.params)["message"], "今日次数已用完");
        EXPECT_EQ(ask("pig_getInfo")["data"][row.group][row.used], row.most);
    }
    const Json data = ask("pig_getInfo")["data"];
    EXPECT_EQ(data["food_value"], 1000 - 5 * 26 + 5 * 26 - boxes["aDay"].integer() * boxes["price"].integer() - 5 * 20);
    EXPECT_EQ(data["speed_time"]["surplus"], 5 * 60 + 5 * 120);
    EXPECT_EQ(data["auto_merge"]["surplus"], 5 * 120);
    std::map<int64_t, int64_t> dishes;
    for (const Json& some : data["junior_box"]) dishes[some[0].integer()] += some[1].integer();
    const int64_t opened = boxes["aDay"].integer() + boxes["adsADay"].integer();
    EXPECT_EQ(dishes, (std::map<int64_t, int64_t>{{4, 5}, {5, opened * boxes["boxes"].integer()}, {6, 5}}));

    for (int i = 1; i <= 2; ++i) EXPECT_EQ(ask("foodMergeFreeUpgrade")["data"]["free_num"], i);
    for (int i = 0; i < 6; ++i) EXPECT_EQ(ask("foodValueDrop")["data"]["surplus_times"], 5 - i);
    EXPECT_EQ(ask("foodValueDrop")["message"], "今天的美食罐都送完了");
    now += 1800'000;  // one comes back
    EXPECT_EQ(ask("foodValueDrop")["code"], 0);
    now += 24 * 3600'000;
    for (const auto& row : rows) {
        EXPECT_EQ(ask("pig_getInfo")["data"][row.group][row.used], 0) << row.used;
        EXPECT_EQ(ask(row.link, row.params)["code"], 0) << row.link;
    }
}

// --- On the board

namespace {
class FarmBoard : public LoggedIn {
protected:
    // The farm as the server has it; what is not named stays.
    void enter(const Json& farm) {
        change([&](Json& account) {
            Json& record = account.ensure("farm");
            for (const auto& [name, value] : farm.members()) record.set(name, value);
        });
        Panels::open("PigSkipPanel");
        ASSERT_TRUE(driver.waitUntil([] { return PigData::homePanel != nullptr; }, 20));
        driver.wait(0.1);
        house.sent();
    }
    static Vec2 plate(int index) { return Vec2{667, 375} + PigTable::getPosByIndex(index); }
    void drag(int from, Vec2 to) {
        const Vec2 at = plate(from);
        driver.drag(std::to_string(int(at.x)) + "," + std::to_string(int(at.y)), to - at, 0.3);
        driver.wait(0.7);
    }
    static std::string site() { return PigData::getCommonData()["site"].text(); }
    std::string shown() {  // the same, as it looks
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
    std::string lit() {  // the plates whose dish is marked as like the one that is held
        std::string all;
        for (const Ref<Node>& view : driver.node("PigPanel/pigs")->children())
            if (auto light = view->find<Image>("iconAdd"); light && light->visibleInTree())
                all += std::to_string(view->tag()) + ": " + light->picture() + " ";
        return all;
    }
    std::string picture(const std::string& name) { return dynamic_cast<Image&>(*driver.node(name)).picture(); }
    int asked(const std::string& link) { return sent()["link " + link]; }
    // The lid of a laptop is shut: the game hears of it when it wakes, as from the engine.
    static void sleep(double seconds) {
        Clock::advance(seconds);
        Loop::enterBackground(seconds);
        Loop::enterForeground();
    }
};
}  // namespace

TEST_F(FarmBoard, DishesAreMovedMergedAndSold) {
    enter({{"site", Json::list({2, 2, 3, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"gold", 0}});
    driver.touch(plate(1), TouchPhase::began);
    driver.touch(plate(1) + Vec2{9, 9}, TouchPhase::moved);
    driver.wait(0.1);
    EXPECT_EQ(lit(), "2: pig_2.png ");
    driver.touch(plate(1), TouchPhase::ended);
    drag(3, plate(5));
    EXPECT_EQ(site(), "[2,2,0,0,3,0,0,0,0,0,0,8]");
    drag(1, plate(5));                // another dish: it goes back
    drag(1, plate(1) + Vec2{98, 0});  // between two plates
    EXPECT_EQ(site(), "[2,2,0,0,3,0,0,0,0,0,0,8]");
    EXPECT_EQ(shown(), site());
    EXPECT_FALSE(driver.shown("iconAdd"));  // what marks its likes while a dish is dragged
    EXPECT_EQ(driver.node("pigs/best")->position(), PigTable::getPosByIndex(12));
    drag(1, plate(2));
    EXPECT_EQ(site(), "[0,3,0,0,3,0,0,0,0,0,0,8]");
    PigData::stopTick();  // nothing is earned meanwhile
    const int64_t before = PigData::money;
    drag(2, {1230, 60});
    EXPECT_EQ(site(), "[0,0,0,0,3,0,0,0,0,0,0,8]");
    const int64_t price = dishRow(3)["salePrice"].integer();
    EXPECT_EQ(PigData::money, before + price);
    EXPECT_EQ(play("expect text PigPanel/top *+" + PigTool::getRPScoreShow(price) + "*"), "");
    PigData::checkTick();
    EXPECT_EQ(asked("setInfo"), 0);
    for (const PigData::Cell& cell : PigData::pigDatas) EXPECT_EQ(cell.status, PigData::isFree);
    PigData::maxGrade = 8;
    PigData::updateItemData(1, 8);
    drag(1, plate(12));  // nothing is above them
    EXPECT_EQ(site(), "[8,0,0,0,3,0,0,0,0,0,0,8]");

    driver.tap("btn_close");
    driver.wait(0.5);
    EXPECT_EQ(asked("setInfo"), 1);
    EXPECT_EQ(PigData::homePanel, nullptr);
    const int64_t left = PigData::money, earns = PigData::outputPerSecond;
    driver.wait(5);  // time stands still
    EXPECT_EQ(PigData::money, left);

    Clock::advance(3600);  // but the server's
    enter({});
    EXPECT_NEAR(double(PigData::money), double(left + 3600 * earns), 60.0 * double(earns));
    driver.wait(1.5);
    EXPECT_TRUE(driver.shown("PigOfflineGetPanel"));
}

TEST_F(FarmBoard, ABetterDishIsOfferedForAnAdvertAndTheOrdersCountAllThree) {
    enter({{"site", Json::list({3, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})},
           {"gold", 10'000'000},
           {"freeMerge", 11},
           {"freeBuy", 14}});
    change([&](Json& account) { account.ensure("farm").ensure("today").set("tasks", Json::object()); });
    drag(1, plate(2));
    EXPECT_EQ(driver.text("PigFreeLevelUpPanel/ordinary/dish"), "4");
    EXPECT_EQ(driver.text("PigFreeLevelUpPanel/offered/dish"), "6");
    EXPECT_EQ(picture("offered/dish/icon"), "pig_6.png");
    tap("PigFreeLevelUpPanel/btn_get");
    driver.wait(4);
    EXPECT_EQ(site(), "[0,6,0,0,0,0,0,0,0,0,0,8]");
    const int64_t left = PigData::money - PigData::getGoodBuyPrice(PigData::homeBuyData.staticLevel);
    tap("btn_buy");
    driver.wait(1);
    tap("PigFreeLevelUpPanel/btn_get");
    driver.wait(4);
    EXPECT_GE(PigData::money, left);  // the better one costs no more
    EXPECT_EQ(site(), "[6,6,0,0,0,0,0,0,0,0,0,8]");
    constexpr const char *kMerged = "3", *kBought = "4", *kWatched = "8";
    const Json done = account()["farm"]["today"]["tasks"];
    EXPECT_EQ(done[kMerged], 1);
    EXPECT_EQ(done[kBought], 1);
    EXPECT_EQ(done[kWatched], 2);
    for (int index : {3, 4}) PigData::updateItemData(index, 3);
    PigData::hcData.curInRangeHcTimes = 11;
    drag(3, plate(4));
    tap("PigFreeLevelUpPanel/btn_close");  // no, thank you
    driver.wait(1);
    EXPECT_EQ(site(), "[6,6,0,4,0,0,0,0,0,0,0,8]");
}

// The server says on the way in how many are still owed of each.
TEST_F(FarmBoard, AnOrderCountsAlsoWhenTheOtherIsDone) {
    for (const auto& [done, owed, before] : {std::tuple{"4", "3", 19}, {"3", "4", 9}}) {  // one is left to do
        SCOPED_TRACE(owed);
        change([&](Json& account) {
            Json& farm = account.ensure("farm");
            farm.set("freeValueAt", Clock::millis() / 1000 + 300)
                .ensure("today")
                .ensure("tasks")
                .set(done, 20)
                .set(owed, before);
        });
        enter({{"site", Json::list({1, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"gold", 10'000'000}});
        EXPECT_TRUE(driver.shown("Text_cd"));  // of the free food value
        play("fail setInfo");
        tap("btn_buy");
        driver.wait(0.5);
        drag(1, plate(2));
        const std::string table = site();
        tap("PigPanel/btn_close");
        driver.wait(0.5);
        play("clear");
        EXPECT_EQ(account()["farm"]["today"]["tasks"][owed], before + 1);
        enter({});  // the last report had got lost
        EXPECT_EQ(site(), table);
        tap("PigPanel/btn_close");
        driver.wait(0.5);
    }
}

TEST_F(FarmBoard, MergingByItselfTakesTheLowestPairThenABox) {
    enter({{"site", Json::list({2, 1, 2, 0, 1, 0, 0, 0, 1, 0, 0, 8})}, {"mergeLeft", 60}});
    driver.wait(1.7);
    EXPECT_EQ(site(), "[2,0,2,0,2,0,0,0,1,0,0,8]");
    Ref<Node> window = make<Node>();
    PigData::homePanel->popPanel()->addChild(window);  // nothing moves below a window, and its time stands still
    driver.wait(0.1);
    const int64_t left = PigData::autoHcData.leftTime;
    driver.wait(3);
    EXPECT_EQ(site(), "[2,0,2,0,2,0,0,0,1,0,0,8]");
    EXPECT_EQ(PigData::autoHcData.leftTime, left);
    window->remove();
    driver.wait(4);
    EXPECT_EQ(site(), "[0,0,3,0,2,0,0,0,1,0,0,8]");
    PigData::updateItemData(4, PigData::boxNormal);
    driver.wait(2);
    PigData::setAutoHc(true, 1);
    EXPECT_TRUE(driver.shown("btn_autoHc/time"));
    driver.wait(1.5);
    EXPECT_FALSE(driver.shown("btn_autoHc/time"));
    EXPECT_EQ(site(), "[0,0,0,4,2,0,0,0,1,0,0,8]");  // it held a dish like the third
}

TEST_F(FarmBoard, ADishIsBoughtForAFreePlateAndEnoughGold) {
    enter({{"site", Json::list({1, 2, 3, 4, 5, 6, 7, 1, 2, 3, 4, 8})}, {"gold", 10'000'000}});
    driver.tap("btn_buy");
    EXPECT_EQ(PigData::getCommonData()["buy_times"].text().find_first_not_of("[0,]"), std::string::npos);
    PigData::updateItemData(6, 0);
    PigData::setMoney(5);
    driver.tap("btn_buy");
    EXPECT_EQ(play("expect text TipPanel 铜钱不足"), "");
    EXPECT_EQ(PigData::pigDatas[6].grade, 0);

    const int grade = PigData::homeBuyData.staticLevel;
    const int64_t price = PigData::getGoodBuyPrice(grade);
    PigData::setMoney(price);
    driver.tap("btn_buy");
    EXPECT_EQ(PigData::pigDatas[6].grade, grade);
    EXPECT_LT(PigData::money, price);
    EXPECT_GT(PigData::getGoodBuyPrice(grade), price);

    PigData::updateItemData(6, 0);  // a box on the button costs nothing, and opens by itself
    PigData::addDropBox(5, 1);
    driver.tap("btn_buy");
    EXPECT_EQ(PigData::pigDatas[6].grade, PigData::boxShowNormal);
    EXPECT_EQ(PigData::getDropBoxCount(), 0);
    driver.wait(2);
    EXPECT_EQ(PigData::pigDatas[6].grade, 5);
}

TEST_F(FarmBoard, TheStateIsHandedBackEach121Seconds) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    driver.wait(119);
    EXPECT_EQ(asked("setInfo"), 0);
    driver.wait(3);
    EXPECT_EQ(asked("setInfo"), 1);
    driver.wait(118);
    EXPECT_EQ(asked("setInfo"), 0);
    driver.wait(3);
    EXPECT_EQ(asked("setInfo"), 1);
}

TEST_F(FarmBoard, ALevelIsReportedUntilTheServerTakesIt) {
    enter({{"site", Json::list({8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    play(R"(reply upgrade {"code":-1,"message":"busy"})");
    drag(1, plate(2));
    driver.wait(4.5);
    EXPECT_GE(asked("upgrade"), 3);
    play("clear");
    driver.wait(3);
    EXPECT_EQ(PigData::maxCurGrade, 9);
    EXPECT_EQ(account()["farm"]["level"].integer(), 9);
}

// The way in reports a level that the server doesn't know of yet. It goes on also when that gets lost once more.
TEST_F(FarmBoard, ALevelThatIsLostTwiceKeepsNobodyOut) {
    play("fail upgrade");
    enter({{"site", Json::list({9, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"level", 8}});
    EXPECT_EQ(account()["farm"]["level"], 8);
}

TEST_F(FarmBoard, ANewLevelIsCelebratedPaidAndOpensItsFeature) {
    enter({{"site", Json::list({3, 2, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"level", 3}, {"foodValue", 0}, {"rises", {}}});
    // Nothing leads to what isn't open yet.
    playAll({"tap Button_help", "wait 0.5", "expect text PigHelpPanel/item_1 *前往", "expect no item_2/btn_go",
             "expect no item_3/btn_go", "tap PigHelpPanel/btn_close", "wait 0.5", "tap Button_task", "wait 1",
             "expect text task_5 转1次幸运转盘 0/1 15", "tap PigTaskPanel/btn_close", "wait 0.5"});
    int64_t value = 0;
    for (const auto& [level, button, name] : {std::tuple{4, "Button_map", "tujian"},
                                              {5, "Button_zhuanpan", "lunpan"},
                                              {6, "Button_freeFoodValue", "getmeishi"}}) {
        SCOPED_TRACE(level);
        EXPECT_FALSE(driver.shown(button));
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
        if (level == 4) {  // it completes a stage
            EXPECT_TRUE(driver.shown("foodItem_2/btn_get"));
            EXPECT_FALSE(driver.shown("foodItem_3/btn_get"));
        }
        PigData::homePanel->popPanel()->removeChildren();
    }
    EXPECT_EQ(driver.text("Text_level"), "Lv.6");
    PigData::maxCurGrade = PigData::maxGrade;  // above which there is nothing to reach
    PigData::updateItemData(2, 1);
    EXPECT_FALSE(driver.shown("Text_progressTip"));
}

TEST_F(FarmBoard, AJarIsDoubledForAnAdvertAndASmallBoxOpensByItself) {
    enter({{"site", Json::list({-1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}, {"foodValue", 0}, {"jars", 1}});
    driver.tapAt(plate(1));
    driver.wait(1);
    tap("PigGetFoodValuePanel/btn_double");
    driver.wait(4);
    EXPECT_EQ(PigData::foodMoney, 2 * (5 + 8));
    PigData::updateItemData(3, PigData::boxNormal);
    driver.wait(11);
    EXPECT_EQ(PigData::pigDatas[3].grade, 3);
}

TEST_F(FarmBoard, BoxesFallAlsoForWhoGoesAwayAtOnce) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    driver.background(3600);
    driver.wait(8);
    EXPECT_GE(std::ranges::count_if(PigData::pigDatas, [](const PigData::Cell& cell) { return cell.grade < 0; }), 5);
}

TEST_F(FarmBoard, ABoxWithoutAnIntervalDoesNotFall) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    PigData::boxData.boxFoodDropEveryTime = 0;
    PigData::boxData.boxFoodDropLeftTimes = 5;
    driver.wait(4);
    EXPECT_EQ(asked("foodValueDrop"), 0);
}

TEST_F(FarmBoard, LevelsReachedWhileNobodyAnswersPayOnceEach) {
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

TEST_F(FarmBoard, WhatWasPaidForComesAlsoWhenItsAnswerIsLost) {
    const int64_t both = Economy::amount("farm.superBox.price") + 20;
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})},
           {"foodValue", both + 40},
           {"boxes", Json::list({Json::list({4, 1})})}});
    for (const char* line :
         {"lose superBox", "lose speedTime", "fail pig_getInfo", "tap Button_superBox", "wait 1", "tap btn_food",
          "wait 1", "tap PigOpenSuperLevelPanel/btn_close", "tap btn_speedUp", "wait 1", "tap btn_food", "wait 3"})
        play(line);
    EXPECT_EQ(PigData::foodMoney, both + 40);
    for (const char* again : {"clear", "wait 3", "tap btn_food", "wait 1", "tap Button_superBox", "wait 1",
                              "tap btn_food", "wait 3"}) {  // it is told once more, and comes once
        play(again);
        if (std::string(again) != "wait 3") continue;
        EXPECT_EQ(PigData::foodMoney, 40);
        EXPECT_EQ(PigData::homeBuyData.handDropBoxData, (std::map<int, int>{{4, 1}, {5, 3}}));
        EXPECT_NEAR(double(PigData::speedUpData.leftTime), 50, 10);
    }
}

TEST_F(FarmBoard, AReportThatKnowsOfNoAnswerYetTakesNothingBack) {
    for (const char* line : {"delay superBox 6", "delay superBox 40"}) {  // late, and never heard
        SCOPED_TRACE(line);
        enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})},
               {"foodValue", 100},
               {"boxes", Json::list({Json::list({4, 1})})},
               {"speedLeft", 0},
               {"today", Json::object()}});
        const std::map<int, int> boxes{{4, 1}, {5, 3}};
        for (const char* tap : {line, "delay speedTime 6", "tap Button_superBox", "wait 1", "tap btn_food"}) play(tap);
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
        enter({});
        EXPECT_EQ(PigData::homeBuyData.handDropBoxData, boxes);
        EXPECT_NEAR(double(PigData::speedUpData.leftTime), double(left), 3);
        driver.tap("PigPanel/btn_close");
        driver.wait(1);
    }
}

TEST_F(FarmBoard, AnAbsenceIsDoubledAlsoWhenNobodyHearsOfIt) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"gold", 0}});
    driver.background(7200);
    driver.wait(1);
    const int64_t once = PigData::money;
    for (const char* line : {"lose offlineGoldMulti", "tap PigOfflineGetPanel/btn_get", "wait 4", "clear"}) play(line);
    driver.tap("PigOfflineGetPanel/btn_close");
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    EXPECT_GT(account()["farm"]["gold"].integer(), 1.9 * double(once));
}

// Its advert is an absence, too, where it stays open for long. The first one isn't watched to its end.
TEST_F(FarmBoard, AnAbsenceIsDoubledHoweverLongItsAdvertStaysOpen) {
    using What = PhoneScript::Behavior;
    for (const auto& [away, advert] : {std::pair{7200, 0}, {7200, 70}, {300, 900}}) {
        SCOPED_TRACE(advert);
        enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}, {"gold", 0}, {"awayGold", 0}});
        const int64_t speed = PigData::outputPerSecond;
        driver.background(away);
        driver.wait(1);
        house.sent();
        for (What what : {What::refuse, What::delay}) {
            house.phone().script("AD", {.behavior = what, .seconds = double(advert), .times = 1});
            EXPECT_TRUE(driver.tap("PigOfflineGetPanel/btn_get")) << driver.why();
            driver.wait(3);
        }
        EXPECT_EQ(driver.node("PigOfflineGetPanel"), nullptr);
        EXPECT_EQ(asked("offlineGoldMulti"), 1);
        const int doubled = std::max(away, advert);
        EXPECT_NEAR(double(PigData::money), double(speed) * (away + 2 * advert + doubled), double(speed) * 20);
        driver.tap("PigPanel/btn_close");
        driver.wait(1);
        EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money);
    }
}

TEST_F(FarmBoard, ARewardThatIsStillToBeTakenCountsOnce) {
    enter({{"site", Json::list({8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 5}});
    const auto askAfresh = [this] {
        PigData::reloadFarm();
        driver.wait(1);
    };
    play("lose upgrade");
    drag(1, plate(2));
    askAfresh();
    play("clear");  // reported again, it is answered
    driver.wait(5);
    EXPECT_EQ(PigData::foodMoney, 5);
    askAfresh();
    EXPECT_EQ(PigData::foodMoney, 5);
    for (const char* button : {"PigLevelUpPanel/btn_get", "PigGetFoodValuePanel/btn_get"}) {
        EXPECT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(0.7);
        askAfresh();
    }
    EXPECT_EQ(PigData::foodMoney, 5 + 180);
}

TEST_F(FarmBoard, AnAdvertThatIsLeftDoublesNothingAndTheTableGoesOn) {
    enter({{"site", Json::list({8, 8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 5}});
    play(R"(reply AD {"result":-1,"message":"广告未看完"})");
    drag(1, plate(2));
    driver.wait(4);
    EXPECT_TRUE(driver.tap("PigLevelUpPanel/btn_get")) << driver.why();
    driver.wait(0.7);
    EXPECT_TRUE(driver.tap("btn_double")) << driver.why();
    driver.wait(1.5);
    EXPECT_EQ(PigData::foodMoney, 5 + 180);  // what the server has granted
    EXPECT_FALSE(PigData::leaveHome);
}

TEST_F(FarmBoard, TheHallsWindowsWaitUntilItIsLeft) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    HallPanel::current()->pops.addPopQueueLayer(Pop::MoonNotice);
    AM::showNextPop();
    driver.wait(1);
    EXPECT_EQ(driver.node("MoonNoticePanel"), nullptr);
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    EXPECT_NE(driver.node("MoonNoticePanel"), nullptr);
}

TEST_F(FarmBoard, AMatchThatBeginsOverItTakesNothingFromTheTable) {
    enter({{"site", Json::list({7, 0, 7, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    drag(1, plate(5));
    MainScene::switchLater(MainScene::skip);  // as after an invitation
    driver.wait(0.5);
    EXPECT_EQ(account()["farm"]["site"].dump(), "[0,0,7,0,7,0,0,0,0,0,0,8]");
}

TEST_F(FarmBoard, ANewDayBringsItsBoostsAndOrdersToAnOpenTable) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    const int boosts = PigData::speedUpData.foodLeftTimes, dishes = PigData::taskData.buyFoodLeftTimes;
    ASSERT_GT(std::min(boosts, dishes), 0);
    auto stay = [&] { Clock::advance(60), driver.wait(60); };
    auto minimise = [&] { driver.background(9 * 3600); };
    for (const std::function<void()>& passMidnight : {std::function<void()>(stay), std::function<void()>(minimise)}) {
        change([&](Json& account) {
            Json& today = account.ensure("farm").ensure("today");
            today.set("speedUps", boosts).ensure("tasks").set("4", dishes);
        });
        PigData::reloadFarm();
        driver.wait(1);
        EXPECT_EQ(PigData::speedUpData.foodLeftTimes + PigData::taskData.buyFoodLeftTimes, 0);
        Clock::advance(double(86400 - (PD::getServerTime_Sec() + 8 * 3600) % 86400 - 60));
        driver.wait(1);
        passMidnight();
        driver.wait(3);
        EXPECT_EQ(PigData::speedUpData.foodLeftTimes, boosts);
        EXPECT_EQ(PigData::taskData.buyFoodLeftTimes, dishes);
    }
}

// Whichever way the player goes, and whoever hears of it at once: the table stays, and its dishes have earned meanwhile.
TEST_F(FarmBoard, WhoGoesAwayFindsTheTableAsItWasLeft) {
    constexpr int kAway = 3600;
    auto leave = [&] {
        driver.tap("btn_close");
        driver.wait(1);
        Clock::advance(kAway);
    };
    auto minimise = [&] { driver.background(kAway); };
    for (const auto& [way, away] : std::map<std::string, std::function<void()>>{
             {"close", leave}, {"minimise", minimise}, {"sleep", [] { sleep(kAway); }}})
        for (const char* line : {"", "fail setInfo", "lose setInfo", "fail offlineGold", "lose offlineGold"}) {
            SCOPED_TRACE(way + " " + line);
            enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}, {"gold", 10'000'000}, {"freeBuy", 0}});
            driver.wait(30);
            drag(1, plate(3));
            driver.tap("btn_buy");
            const std::string table = site();
            const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
            if (*line) play(line);
            away();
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

// Whatever gets lost, no second is paid twice or not at all, but what is too short or too long for an absence.
TEST_F(FarmBoard, AbsencesInAnyOrderArePaidToTheSecond) {
    constexpr double kShort = 11, kLong = 3 * 3600, kPaid = 2 * 3600;
    constexpr int kAbsences = 6;  // each rounded to a second
    constexpr int kLump = 3;      // seconds of gold that come together; who leaves before that goes without
    const auto any = [](const auto& of) { return of[size_t(Random::between(0, int(std::size(of)) - 1))]; };
    const auto leave = [&] {
        ASSERT_TRUE(driver.waitUntil(
            [&] {
                PigData::homePanel->popPanel()->removeChildren();
                return driver.tap("PigPanel/btn_close");
            },
            5));
        driver.wait(1);
    };
    Random::seed(57);
    for (int game = 0; game < 10; ++game) {
        enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}, {"gold", 10'000'000}});
        const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
        const double from = Clock::now();
        double unpaid = 0;
        int lumps = 1;
        std::string story;
        for (int i = 0; i < kAbsences; ++i) {
            const double seconds = any(std::array{kShort, 300.0, 3600.0, kLong});
            const int way = Random::between(0, seconds == kShort || seconds == kLong ? 1 : 2);
            const char* trouble =
                any(std::array{"clear", "fail setInfo", "lose setInfo", "fail offlineGold", "lose offlineGold"});
            story += std::array{"sleep ", "minimise ", "close "}[size_t(way)] + std::to_string(int(seconds)) + ", " +
                     trouble + "; ";
            play(trouble);
            if (way == 0) sleep(seconds);
            if (way == 1) driver.background(seconds);
            if (way == 2) {
                leave();
                play("clear");
                driver.wait(10);
                Clock::advance(seconds);
                enter({});
                ++lumps;
            }
            unpaid += seconds == kShort ? kShort : std::max(0.0, seconds - kPaid);
            driver.wait(Random::unit() * 3);
        }
        play("clear");
        driver.wait(20);
        EXPECT_NEAR(double(PigData::money - gold) / double(speed), Clock::now() - from - unpaid,
                    kAbsences + lumps * kLump)
            << story;
        leave();
        EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money) << story;
    }
}

// The closing game goes to the background once more, but the player left long before.
TEST_F(FarmBoard, WhoseWindowIsClosedWhileItIsMinimisedIsPaidForThatTimeToo) {
    constexpr int kAway = 3600;
    enter({{"site", Json::list({7, 1, 7, 2, 3, 4, 5, 6, 2, 3, 4, 8})}});
    const int64_t speed = PigData::outputPerSecond, gold = PigData::money;
    for (int i = 0; i < 2; ++i) {
        Loop::enterForeground();  // for a glance, too short for an answer
        Loop::enterBackground();
        Clock::advance(kAway);
    }
    house.engine().quit();
    house.engine().run();
    Loop::enterForeground();  // as a program does that is started again
    house.engine().tick(300);
    EXPECT_NEAR(double(PigData::money), double(gold + speed * 2 * kAway), double(speed) * 20);
}

TEST_F(FarmBoard, AbsencesThatNobodyAnswersForArePaidOnceEachWhereverThePlayerIsByThen) {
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
    play("push login {}");  // the same player
    driver.wait(15);
    play("clear");
    driver.wait(10);
    const int64_t earned = account()["farm"]["gold"].integer() - gold;
    EXPECT_GE(earned, 2 * 3600 * speed);
    EXPECT_LT(earned, 3 * 3600 * speed);  // with the dishes of the boxes that fell
}

TEST_F(FarmBoard, AnAbsenceThatIsRefusedAfterSilenceKeepsNothingElseWaiting) {
    enter({{"site", Json::list({7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    play("fail offlineGold");
    driver.background(3600);
    driver.wait(4);
    play(R"(reply offlineGold {"code":7,"message":"没有收益"})");
    driver.wait(5);
    play("clear");
    driver.tap("PigPanel/btn_close");
    driver.wait(1);
    EXPECT_EQ(account()["farm"]["gold"].integer(), PigData::money);
    enter({});
    EXPECT_NE(PigData::homePanel, nullptr);
}

TEST_F(FarmBoard, ItMayCloseWhileADishIsDragged) {
    enter({{"site", Json::list({1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
    const Vec2 at = plate(1);
    EXPECT_FALSE(driver.shown("btn_shop/icon"));
    driver.touch(at, TouchPhase::began);
    driver.touch(at + Vec2{60, -40}, TouchPhase::moved);
    EXPECT_TRUE(driver.shown("btn_shop/icon"));  // it buys what is dropped there
    EXPECT_EQ(site(), "[1,0,0,0,0,0,0,0,0,0,0,8]");
    PigData::homePanel->close();
    driver.touch(at + Vec2{200, -40}, TouchPhase::moved);
    driver.touch(at + Vec2{200, -40}, TouchPhase::ended);
    driver.wait(1);
    EXPECT_EQ(PigData::homePanel, nullptr);
}

TEST_F(FarmBoard, LevelsThatWereNeverReportedAreReportedOnTheWayIn) {
    PD::setFuncState(PD::funcEnums::ActFood, PD::funcLockStateEnums::FirstIn);
    enter({{"site", Json::list({10, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}, {"foodValue", 0}});
    EXPECT_EQ(PigData::maxCurGrade, 10);
    EXPECT_EQ(PigData::foodMoney, 180 + 200);
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::ActFood), PD::funcLockStateEnums::End);  // the hall points there no more
}

TEST_F(FarmBoard, AFarmWithoutGoldInItsAnswerIsAskedForTenTimes) {
    play(R"(reply pig_getInfo {"code":0,"data":{"level":1}})");
    Panels::open("PigSkipPanel");
    EXPECT_TRUE(driver.waitFor("TipPanel", 20));
    EXPECT_EQ(play("expect text TipPanel 数据加载失败，请稍后再试"), "");
    driver.wait(2);
    EXPECT_EQ(asked("pig_getInfo"), 10);
    EXPECT_EQ(driver.node("PigSkipPanel"), nullptr);
}

TEST_F(FarmBoard, TheGuideLeadsFromTheFirstDishToTheExchange) {
    enter({{"level", 1}, {"gold", 300}, {"foodValue", 0}, {"step", 0}, {"guided", false}, {"site", Json::list()}});
    auto tap = [&](const char* name) {
        ASSERT_TRUE(driver.waitFor(name, 5)) << name;
        driver.wait(1);
        EXPECT_TRUE(driver.tap(name)) << driver.why();
        driver.wait(0.5);
    };
    const char *buy = "GameGuidePanel/btn_buy", *take = "GameGuidePanel/btn_get";
    const auto says = [&](const char* what) { EXPECT_EQ(play(std::string("expect text ") + what), ""); };
    says("GameGuidePanel *再买2道菜*");
    tap(buy);
    says("GameGuidePanel *再买1道菜*");
    tap(buy);
    says("GameGuidePanel *拖到一起*");
    drag(1, plate(6));  // not onto the other: both stay
    EXPECT_EQ(site(), "[1,1,0,0,0,0,0,0,0,0,0,0]");
    drag(1, plate(2));
    for (const char* next : {take, take, buy, buy}) tap(next);
    drag(1, plate(3));
    driver.wait(0.5);
    drag(2, plate(3));
    for (const char* next :
         {take, take, "GameGuidePanel/Button_exchange", "GameGuidePanel/know", "GameGuidePanel/btn_close"})
        tap(next);
    EXPECT_EQ(site(), "[0,0,3,0,0,0,0,0,0,0,0,0]");
    EXPECT_EQ(PigData::foodMoney, 40 + 60);
    says("PigGuidePanel *送你100美食值*");
    tap("PigGuidePanel/btn_get");
    EXPECT_TRUE(PigData::guideIsOver);
    EXPECT_EQ(account()["farm"]["foodValue"].integer(), PigData::foodMoney);
}

TEST_F(FarmBoard, AGuideThatWasLeftGoesOnWithItsDishesOnTheTable) {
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
        if (resumed < 15) PigGuideManager::placeDishes(resumed);
        EXPECT_EQ(site().substr(0, 6), table) << reported;
    }
}

TEST_F(FarmBoard, TheEndOfTheEventClosesItOnce) {
    enter({{"site", Json::list({8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0})}});
    PD::updatePigOpenState(PD::PigOpenState::ended);
    PD::updatePigOpenState(PD::PigOpenState::ended);
    driver.wait(1);
    EXPECT_TRUE(driver.tap("btn_qd")) << driver.why();
    driver.wait(1);
    EXPECT_EQ(PigData::homePanel, nullptr);
    EXPECT_EQ(asked("setInfo"), 0);
}

TEST_F(FarmBoard, TheLastReportGoesAgainAlsoWhenAnEarlierOneIsAnsweredLate) {
    for (const bool earlier : {false, true}) {
        SCOPED_TRACE(earlier);
        enter({{"site", Json::list({7, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 8})}});
        if (earlier) {
            house.script("setInfo", {.action = ServerScript::Action::delay, .seconds = 3, .times = 1});
            PigData::homePanel->syncDataToServer(true);
        }
        drag(1, plate(3));
        play("fail setInfo");
        tap("PigPanel/btn_close");
        driver.wait(4);
        play("clear");
        driver.wait(10);
        EXPECT_EQ(account()["farm"]["site"].dump(), "[0,0,7,0,0,0,0,0,0,0,0,8]");
    }
}

// Taps, drags and lost answers by chance. In the end no plate is held for ever, and the food value is the server's.
TEST_F(FarmBoard, WhateverIsTappedAndLostTheAccountsAgree) {
    const char* const kLost[] = {"upgrade",           "superBox",
                                 "speedTime",         "autoMerge",
                                 "fine_food_turn",    "foodValueDrop",
                                 "storeVideoBuy",     "foodValueDropReward",
                                 "storeFoodValueBuy", "setInfo",
                                 "foodValueReceive",  "foodValueDropMultiple",
                                 "pig_exchange",      "AD",
                                 "pig_task_reward",   "pig_handbook_receive",
                                 "upgradeMultiple"};
    const auto any = [](const auto& of) { return of[size_t(Random::between(0, int(std::size(of)) - 1))]; };
    const auto tapAny = [&](bool (*wanted)(const std::string& path)) {
        std::vector<Node*> nodes = Finder::touchables();
        std::erase_if(nodes, [&](const Node* node) {
            const std::string path = Finder::path(*node);
            return !Finder::tapPoint(*node) || path == "PigPanel/btn_close" || !wanted(path);
        });
        if (!nodes.empty()) driver.tapAt(*Finder::tapPoint(*any(nodes)));
    };
    for (int round = 0; round < 8; ++round) {
        const int level = any(std::array{3, 8, 15, 23, 39});
        Json site = Json::list({level});
        while (site.size() < 12)
            site.push(any(std::array{level, level - 1, level - 2, 0, int(PigData::boxFood), int(PigData::boxHigh)}));
        enter({{"site", site},
               {"level", level},
               {"foodValue", 700},
               {"gold", 1LL << (10 + level)},
               {"jars", 9},
               {"today", Json::object()}});
        for (int i = 0; i < 60; ++i) {
            const int what = Random::between(0, 9);
            if (what < 5) tapAny([](const std::string& path) { return path.find("btn_go") == std::string::npos; });
            else if (what < 8) drag(Random::between(1, 12), plate(Random::between(1, 12)));
            else if (what < 9) play(std::string("lose ") + any(kLost));
            else driver.wait(Random::unit() * 3);
        }
        play("clear");
        PigData::setAutoHc(false);
        for (int i = 0; i < 20 || PigData::leaveHome; ++i) {
            ASSERT_LT(i, 60) << round << driver.tree();
            tapAny([](const std::string& path) {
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
