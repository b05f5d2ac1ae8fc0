// Themed events: what the server grants, charges and refuses over their days, and that a prize is booked once whatever
// becomes of its screen.
#include <chrono>

#include "engine/base/Clock.h"
#include "engine/widgets/Widgets.h"
#include "server/Economy.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "tests/asked_server.h"
#include "tests/logged_in.h"

namespace {
// What a link answers while its event isn't running. The tests tell it apart from other refusals,
// so that a claim refused for its limit isn't mistaken for one made at the wrong time.
constexpr int kOver = -4001;
constexpr const char *kThemed = "2026-01-05 10:00:00",
                     *kNewYear = "2026-02-03 10:00:00";  // while it runs, and the chest of sweets

// Speaks to the server without a screen where it can: `set` and `held` write and read the server's
// account, `ask` and `code` send a request as the client would, and `travel` moves the clock to
// the event under test.
class EventsTest : public LoggedIn {
protected:
    // A command that works returns an empty text. A failed one is reported here, but the test goes
    // on.
    void set(const std::string& path, const std::string& value) {
        EXPECT_EQ(play("account " + path + " " + value), "");
    }
    // This is the server's own figure. The client keeps another in PD::user, and some tests
    // compare the two.
    int64_t held(const std::string& path) { return account().at(path).integer(); }
    // The reply comes through a callback while the driver waits. That callback writes to a local
    // variable, so the answer has to arrive within this second; otherwise an empty Json is
    // returned.
    Json ask(const std::string& link, const Json& params = Json::object()) {
        Json got;
        Machine::requestMsg(link, params, [&](const Reply& reply) { got = reply.json; });
        driver.wait(1);
        return got;
    }
    int64_t code(const std::string& link, const Json& params = Json::object()) {
        return ask(link, params)["code"].integer();
    }
    // A failed ASSERT leaves only this helper and not the test that called it. The two seconds let
    // the screens react to the new time, and a SignPanel found open afterwards is removed so that
    // it isn't in the way of later taps.
    void travel(const char* time) {
        ASSERT_TRUE(Clock::set(time));
        driver.wait(2);
        if (Node* sign = MainScene::root()->find("SignPanel")) sign->remove();
    }
};
}  // namespace

TEST_F(EventsTest, TheFestivalOpensNightAfterNightAndPaysEachTaskOnce) {
    // In spite of its name, `is_lock` is 1 for a night that is open, so the sum is the number of
    // open nights.
    auto unlocked = [&] {
        int open = 0;
        const Json nights = ask("zq_task")["data"]["list"];
        for (const Json& night : nights) open += int(night["is_lock"].integer());
        return open;
    };
    // The first belongs to the first night, the second to the sixth, which is still shut at the
    // start, and the third names a key that the first stage doesn't have.
    const Json login{{"stage", "1"}, {"key", "1-1"}}, later{{"stage", "6"}, {"key", "6-1"}},
        unknown{{"stage", "1"}, {"key", "9-9"}};
    travel("2026-12-14 10:00:00");
    EXPECT_EQ(code("zq_task"), kOver) << "there is one Mid-Autumn a year";
    // The full moon of 2027 is on 15 September and the festival begins twelve days earlier, on the
    // 3rd. This is its second day, with one night open.
    travel("2027-09-04 10:00:00");
    EXPECT_EQ(unlocked(), 1);
    const int64_t pieces = held("bag.1005");
    EXPECT_EQ(code("zq_task_reward", login), 0);
    EXPECT_NE(code("zq_task_reward", login), 0);
    EXPECT_NE(code("zq_task_reward", later), 0);
    EXPECT_NE(code("zq_task_reward", unknown), 0);
    // Four pieces for the one claim that was granted. The repeated, the early and the unknown one
    // have added nothing.
    EXPECT_EQ(held("bag.1005"), pieces + 4);
    set("festival.ahead", "7");
    // Seven days ahead it is 11 September, the ninth day, when the fourth night opens. With 20 it
    // is the 24th, six days after the end.
    EXPECT_EQ(unlocked(), 4);
    set("festival.ahead", "20");
    EXPECT_EQ(code("zq_task"), kOver);
    EXPECT_EQ(code("zq_task_reward", later), kOver);
    set("festival.ahead", "384");  // the next year's begins afresh
    // 384 days after 4 September 2027 is 22 September 2028, the second day of that year's
    // festival, as its moon is full on 3 October. The claim of the year before must not count any
    // more.
    EXPECT_EQ(code("zq_task_reward", login), 0);
}

// From the third day of the eighth month to its eighteenth. The last night opens when the moon is full.
struct Festivals : AskedServer {
    // Gives 0 when the festival isn't on, by which the test of the years skips the days around it.
    int open() {
        const Json nights = ask("zq_task")["data"]["list"];
        return int(std::ranges::count(nights, Json(1), [](const Json& night) { return night["is_lock"]; }));
    }
};
TEST_F(Festivals, ComeWithTheMoonOfEachYear) {
    using namespace std::chrono;
    // One date for each year from 2025 to 2060, written as month times 100 plus day: 1006 is split
    // into 10 and 6 below.
    constexpr int kFull[] = {1006, 925, 915,  1003, 922, 912, 1001, 919,  908, 927,  916,  1004,  // 6 October 2025 ...
                             924,  913, 1002, 920,  910, 928, 917,  1005, 925, 915,  1004, 922,
                             911,  930, 919,  907,  926, 916, 1005, 924,  913, 1002, 921,  909};
    year year{2025};
    for (int full : kFull) {
        const auto fullMoon = sys_days{year / (full / 100) / (full % 100)};
        std::string nights;
        // The earliest full moon here is 7 September, so the first opening is on 26 August. The
        // latest is 6 October, with its end on the 9th. The range leaves room on both sides, so a
        // festival that is too long shows as well.
        for (auto day = sys_days{year / August / 20}; day < sys_days{year / November / 1}; day += days{1}) {
            // A whole number of days since 1970 is midnight in UTC, which falls on the same date
            // at the server.
            now = day.time_since_epoch().count() * kDay;  // eight in the morning
            const int opened = open();
            if (opened) nights += std::to_string(opened);
            // All six nights are open on the day of the full moon and the three days after it, and
            // on no other day: in 2025 from 6 to 9 October.
            EXPECT_EQ(opened == 6, day >= fullMoon && day <= fullMoon + days{3}) << full << " of " << int(year);
        }
        // One digit for each of the sixteen days: the first two nights last three days each, the
        // next three two days each, and the sixth four.
        EXPECT_EQ(nights, "1112223344556666") << int(year);
        ++year;
    }
}

// An older server counted the days from another one on, and has ended it already.
TEST_F(Festivals, AreOverOnceWhatTheyLeftHasComeByLetter) {
    now = 1'821'225'600'000;  // 18 September 2027, the last day
    EXPECT_EQ(open(), 6);
    // The flag outweighs the calendar: the same day that has just shown six open nights now counts
    // as over.
    account().ensure("festival").set("ended", true);
    EXPECT_EQ(ask("zq_task")["code"], kOver);
}

TEST_F(EventsTest, TheNewYearIsCelebratedOnceAYear) {
    travel(kNewYear);
    EXPECT_EQ(code("newYear_dailyFree"), 0);
    travel("2026-03-31 10:00:00");  // eight weeks later
    EXPECT_EQ(code("newYear_dailyFree"), kOver);
}

TEST_F(EventsTest, TheWheelBringsItsPrizesInOrderAndWithoutCoinsLeadsToMore) {
    travel(kThemed);
    set("bag.50", "20");
    // The three requests run in the order of their declarations. With 20 coins the first costs 5
    // and the second 10; the third finds 5 left, is refused and takes nothing.
    const Json first = ask("ni_skin_lottery_lottery")["data"], second = ask("ni_skin_lottery_lottery")["data"],
               third = ask("ni_skin_lottery_lottery")["data"];
    EXPECT_EQ(first["cost"].integer(), 5);
    EXPECT_EQ(second["cost"].integer(), 10);
    EXPECT_FALSE(third["success"].flag());
    EXPECT_EQ(third["status"].integer(), 2);  // free coins wait among the packs
    EXPECT_EQ(held("bag.50"), 5);
    EXPECT_EQ(code("ni_skin_lottery_free_coin"), 0);
    EXPECT_NE(code("ni_skin_lottery_free_coin"), 0);
    // Once the free coins are taken, a draw without enough coins reports status 1 instead of 2.
    EXPECT_EQ(ask("ni_skin_lottery_lottery")["data"]["status"].integer(), 1);

    const int64_t diamonds = held("wallet.diamonds");
    // None of these may change the account. The sums below count only the exchange of two, at 30
    // diamonds each.
    for (int64_t wrong : {0, -3, 61, 60}) EXPECT_NE(code("ni_skin_lottery_exchange", {{"times", wrong}}), 0) << wrong;
    EXPECT_EQ(code("ni_skin_lottery_exchange", {{"times", 2}}), 0);
    // So large a number has to be refused before it is multiplied by the price or added to the two
    // already used, as either would overflow.
    EXPECT_NE(code("ni_skin_lottery_exchange", {{"times", INT64_MAX}}), 0);
    EXPECT_EQ(held("wallet.diamonds"), diamonds - 60);
    EXPECT_EQ(held("bag.50"), 28);

    set("bag.50", "5000");
    // Two of the ten prizes are gone, so eight draws empty the wheel and a ninth is refused in
    // spite of the coins left. These eight cost 835, all ten together 850.
    for (int left = 8; left > 0; --left) EXPECT_TRUE(ask("ni_skin_lottery_lottery")["data"]["success"].flag());
    EXPECT_NE(code("ni_skin_lottery_lottery"), 0);
    EXPECT_EQ(held("bag.50"), 5000 - 835);
    EXPECT_TRUE(ask("ni_skin_lottery_index", {{"actId", 7}})["code"] == kOver);  // of another round
}

TEST_F(EventsTest, APrizeIsBookedAlsoWhenItsPageHasGone) {
    // Removes the page right after the tap, while the draw is still under way. Three seconds later
    // the client's gold and diamonds must equal the server's, though the page that asked for them
    // no longer exists.
    auto drawAndLeave = [&](int type, const char* button) {
        SCOPED_TRACE(button);
        Panels::open("ActCenterPanel", {{"selType", type}});
        driver.wait(2);
        tap(button);
        MainScene::root()->find("ActCenterPanel")->remove();
        driver.wait(3);
        EXPECT_EQ(PD::user.coin, double(held("wallet.gold")));
        EXPECT_EQ(PD::user.diamond, double(held("wallet.diamonds")));
    };
    travel(kThemed);
    set("bag.50", "5");
    // The five coins pay for just the first draw, whose prize is 800 gold.
    const double gold = PD::user.coin;
    drawAndLeave(16, "btn_draw");
    EXPECT_EQ(PD::user.coin, gold + 800);

    travel(kNewYear);
    // The price is read from the rules, so the bag holds exactly one draw of ten even if they
    // change.
    const int64_t price = Economy::amount("newYear.ten");
    set("bag.56", std::to_string(price));
    drawAndLeave(24, "btn_ten");
    EXPECT_LT(held("bag.56"), price);
}

TEST_F(EventsTest, WhatWasTakenWithoutAnAnswerIsNotOfferedAgain) {
    // Each row names the day, the page, the button that opens its window, the link whose answer
    // gets lost, the button that uses this link, and the text that must show the use afterwards.
    const struct {
        const char* when;
        int type;
        const char *opens, *link, *takes, *tells, *text;
    } pops[] = {
        {kThemed, 16, "btn_deal", "ni_skin_lottery_free_coin", "btn_free", "pack_1/limit", "今日限购1/1"},
        {kThemed, 16, "corner/coin", "ni_skin_lottery_exchange", "btn_buy", "bg/times", "1/60"},
        {kNewYear, 24, "btn_gift", "newYear_dailyFree", "btn_free", "cell_0/limit", "今日限购: 1/1"},
        {kNewYear, 24, "btn_market", "newYear_exchangeReward", "cell_3/btn_swap", "cell_3/limit", "今日限购: 1/5"},
    };
    for (const auto& pop : pops) {
        SCOPED_TRACE(pop.link);
        travel(pop.when);
        set("bag.57", "10");
        Panels::open("ActCenterPanel", {{"selType", pop.type}});
        driver.wait(2);
        tap(pop.opens);
        driver.wait(1);
        EXPECT_EQ(play(std::string("lose ") + pop.link), "");
        tap(pop.takes);
        // The server has booked the request, but the page hasn't heard of it. By the end of this
        // wait it must have found out by itself and count the use.
        driver.wait(15);
        EXPECT_EQ(play("clear"), "");
        EXPECT_EQ(play(std::string("expect text ") + pop.tells + " " + pop.text), "");
        MainScene::root()->find("ActCenterPanel")->remove();
    }
}

TEST_F(EventsTest, LaddersTasksAndMarketsKeepToTheirLimits) {
    struct {
        const char* link;
        Json params;
    } unmet[] = {{"recharge_reward", {{"amount", 6}}},       {"consume_reward", {{"amount", 100}}},
                 {"ni_activity_sign_reward", {{"day", 3}}},  {"ni_activity_sign_reward", {{"day", 2}}},
                 {"upgrade_act_reward", {{"taskId", 1}}},    {"ni_activity_shop_buy", {{"cloudId", 3}}},
                 {"ni_activity_shop_buy", {{"cloudId", 99}}}},
      wrong[] = {{"treasure_box_task_get", {{"taskId", 4}}},
                 {"treasure_box_exchange_get", {{"exchangeId", "1"}}},
                 {"newYear_exchangeReward", {{"id", 2013}}},
                 {"newYear_exchange", {{"num", 0}}},
                 {"newYear_exchange", {{"num", 1844674407370955162}}},  // tenfold it is 4 once more
                 {"newYear_lottery", {{"num", 5}}}};
    // Any refusal but kOver will do. That one would mean that the event wasn't running, and the
    // limit would not have been tested at all.
    auto refuses = [&](const auto& one) {
        const int64_t said = code(one.link, one.params);
        EXPECT_TRUE(said != 0 && said != kOver) << one.link << one.params.dump();
    };
    travel(kThemed);
    for (const auto& one : unmet) refuses(one);

    const Json daily{{"cloudId", 1}};
    EXPECT_EQ(code("ni_activity_shop_buy", daily), 0);
    EXPECT_NE(code("ni_activity_shop_buy", daily), 0);
    EXPECT_EQ(code("ni_activity_sign_reward", {{"day", 1}}), 0);
    EXPECT_NE(code("ni_activity_sign_reward", {{"day", 1}}), 0);
    EXPECT_EQ(code("newYearInfo"), kOver);
    // Only 22 hours after the first purchase, but on the next date: the daily goods come back with
    // the day, not after 24 hours.
    ASSERT_TRUE(Clock::set("2026-01-06 08:00:00"));
    EXPECT_EQ(code("ni_activity_shop_buy", daily), 0);

    travel(kNewYear);
    for (const char* link : {"ni_activity_shop", "ni_skin_lottery_index", "upgrade_task", "recharge_list"})
        EXPECT_EQ(code(link), kOver) << link;
    for (const auto& one : wrong) refuses(one);
    EXPECT_EQ(code("newYear_dailyFree"), 0);
    EXPECT_NE(code("newYear_dailyFree"), 0);
}

TEST(EventPrices, NoStallAsksForMoreThanItsGoodsAreWorth) {
    for (const auto& [market, stalls] : Economy::at("blackMarkets").members())
        for (const Json& stall : stalls) {
            // The yuan are turned into diamonds, so a stall can ask for either or both and still
            // be compared with the worth of its goods.
            const int64_t price =
                stall["diamonds"].integer() + stall["yuan"].integer() * Economy::amount("diamondsAYuan");
            EXPECT_LE(price, worthOf(goodsIn(stall["goods"].text()))) << market << " " << stall["title"].text();
        }
}

// Ten at once, as in the other draws: better than buying the same, but not so much that nobody would buy.
TEST(EventPrices, FireworksBringAboutWhatTheyCost) {
    const Json& rules = Economy::at("newYear");
    const std::vector<int64_t> inside = numbersIn(rules["inside"].text());  // item, number, weight
    double worth = 0, weight = 0;
    // The list is flat, three numbers to a prize. An item worth 10 that comes twice with weight 3
    // adds 60 to the worth and 3 to the weight; the quotient is the average of one draw.
    for (size_t i = 0; i + 2 < inside.size(); i += 3) {
        worth += double(worthOf({.props = {{int(inside[i]), inside[i + 1]}}}) * inside[i + 2]);
        weight += double(inside[i + 2]);
    }
    // A tenth of the price of ten draws, in items, times the diamonds that one item costs.
    const double diamonds =
        rules["ten"].number() / 10 * rules["gem"]["diamonds"].number() / rules["gem"]["num"].number();
    // Accepts from 1.0 to 1.9 times the price.
    EXPECT_NEAR(worth / weight / diamonds, 1.45, 0.45);
}

// The last of six rows, first as the page opens, then after a look into the box. A swap moves nothing.
TEST_F(EventsTest, TheChestOfSweetsShowsWhatCanBeTaken) {
    travel(kNewYear);
    // Its answer isn't used. The request comes before the account command below, which writes into
    // the same event's record.
    code("treasure_box_exchange_list");
    playAll(
        {"account events.11.props.101 5", "open ActCenterPanel", "wait 2", "tap scroll_left/tab_2/touch", "wait 1"});
    ASSERT_TRUE(driver.shown("cell_5"));
    const double before = driver.node("cell_5")->worldPoint({}).y;
    playAll({"tap cell_5/btn_swap", "wait 2", "tap sureBtn", "wait 1"});
    EXPECT_EQ(driver.node("cell_5")->worldPoint({}).y, before);
    playAll({"drag list_1 0 -600", "wait 1", "account events.11.props.101 5", "tap btn_box", "wait 1", "tap btn_back",
             "wait 1", "tap cell_5/btn_swap", "wait 2", "expect sums"});
    // The second swap is already booked while its award is still on the screen. The rows count
    // from 0 and the swaps from 1, so cell_5 is swap 6.
    EXPECT_EQ(held("events.11.swaps.6"), 2);

    auto pictured = [this](const char* icon) { return !dynamic_cast<Image&>(*driver.node(icon)).picture().empty(); };
    EXPECT_TRUE(pictured("cell_5/sweet"));
    playAll({"tap sureBtn", "wait 1", "tap btn_box", "wait 1", "tap btn_one", "wait 4"});
    for (const char* icon : {"box/sweet_1/icon", "MengsheAward/sweet_1/icon"}) EXPECT_TRUE(pictured(icon)) << icon;
}

TEST_F(EventsTest, TheRarestSweetComesAfterTwentyBoxesAtTheLatest) {
    travel(kNewYear);
    set("wallet.diamonds", "5000");
    // Each request of type 2 opens ten boxes. Two of them make the twenty within which sweet 103
    // must come, six times in a row.
    for (int i = 0; i < 6; ++i) {
        int64_t rare = 0;
        for (int half = 0; half < 2; ++half) {
            const Json won = ask("treasure_chest_lottery", {{"type", 2}})["data"]["rewards"];
            for (const Json& sweet : won) rare += sweet["id"].integer() == 103;
        }
        EXPECT_GE(rare, 1);
    }
    EXPECT_EQ(held("wallet.diamonds"), 5000 - 120 * 5);
    for (int i = 0; i < 8; ++i) EXPECT_EQ(code("treasure_chest_lottery", {{"type", 2}}), 0);
    EXPECT_NE(code("treasure_chest_lottery", {{"type", 1}}), 0);  // two hundred boxes, and no more

    // The promise needs twenty more boxes of the two hundred. After 180 it can still be kept, at
    // the last box; after 181 only 19 are left, so the hint must go.
    for (const auto& [opened, comesTrue] : {std::pair{"180", true}, {"181", false}}) {
        set("events.11.opened", opened);
        set("events.11.sinceRare", "0");
        playAll({"open ActCenterPanel", "wait 2", "tap scroll_left/tab_2/touch", "wait 2", "tap btn_box", "wait 1"});
        EXPECT_EQ(driver.shown("box/hint"), comesTrue) << opened;
        MainScene::root()->find("ActCenterPanel")->remove();
    }
}
