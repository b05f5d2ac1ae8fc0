// Tests the themed events: what the server grants, charges and refuses on their days, and that the game credits each
// prize once, even if the screen has closed.

#include <chrono>

#include "engine/base/Clock.h"
#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "server/Economy.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/activityCenter/ActPage.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"

namespace {
// The wheel, the shop and the sign-in rewards run at this time, and the new year's event at the
// next one. Each group is refused with eventOver at the other's time, so a test must set the time
// that fits its links.
constexpr const char* kThemedSkinsTime = "2026-01-05 10:00:00";
constexpr const char* kNewYearTime = "2026-02-03 10:00:00";  // the cute snakes' treasure box runs, too
constexpr const char *kEventCoins = "bag.50", *kGreenGems = "bag.56", *kClovers = "bag.57";  // in the account

class ThemedEvents : public LoggedIn {
protected:
    // Changes the server's account through the script command, behind the game's back: a page that
    // is already open keeps its old numbers until it asks again. An empty text from play means
    // that the step succeeded.
    void setAccount(const std::string& path, const std::string& value) {
        EXPECT_EQ(play("account " + path + " " + value), "");
    }
    int64_t accountValue(const std::string& path) { return account().at(path).integer(); }
    // Sends a request as the game does and returns its reply. The callback writes into a local
    // variable, so the reply has to arrive during the wait. Without a reply, the result is an
    // empty Json.
    Json request(const std::string& link, const Json& params = Json::object()) {
        Json json;
        Machine::requestMsg(link, params, [&](const Reply& reply) { json = reply.json; });
        driver.wait(1);
        return json;
    }
    // Zero means that the server granted the request. Refusals have other codes, of which
    // eventOver is the one for events that aren't running.
    int64_t replyCode(const std::string& link, const Json& params = Json::object()) {
        return request(link, params)["code"].integer();
    }
    // Call this before opening a page. The wait gives the game time to react to the new date, and
    // a SignPanel that has appeared by then is removed. The assertion leaves just this function if
    // the time can't be set; the calling test goes on.
    void setTime(const char* time) {
        ASSERT_TRUE(Clock::setLocalTime(time));
        driver.wait(2);
        if (Node* sign = MainScene::root()->find("SignPanel")) sign->remove();
    }
};
}  // namespace

TEST_F(ThemedEvents, FestivalOpensItsNightsInTurnAndPaysEachTaskOnce) {
    // Despite its name, is_lock is 1 for a night that is open, so the sum is the number of open
    // nights.
    auto unlockedNights = [&] {
        int count = 0;
        const Json nights = request("zq_task")["data"]["list"];
        for (const Json& night : nights) count += int(night["is_lock"].integer());
        return count;
    };
    const Json firstNight{{"stage", "1"}, {"key", "1-1"}}, lastNight{{"stage", "6"}, {"key", "6-1"}},
        unknownTask{{"stage", "1"}, {"key", "9-9"}};
    setTime("2026-12-14 10:00:00");
    EXPECT_EQ(replyCode("zq_task"), ReplyCode::eventOver) << "the festival runs once a year";
    setTime("2027-09-04 10:00:00");
    EXPECT_EQ(unlockedNights(), 1);
    // The four claims below raise the number of pieces by 4 in all, the prize of one task. The
    // repeated claim, the night that isn't open yet and the unknown key must be refused without
    // paying anything.
    const int64_t pieces = accountValue("bag.1005");
    EXPECT_EQ(replyCode("zq_task_reward", firstNight), 0);
    EXPECT_NE(replyCode("zq_task_reward", firstNight), 0);
    EXPECT_NE(replyCode("zq_task_reward", lastNight), 0);
    EXPECT_NE(replyCode("zq_task_reward", unknownTask), 0);
    EXPECT_EQ(accountValue("bag.1005"), pieces + 4);
    // The value is a number of days added to the date. Seven days after 4 September 2027 is the
    // 11th, the festival's ninth day, with four nights open.
    setAccount("festival.ahead", "7");
    EXPECT_EQ(unlockedNights(), 4);
    // Twenty days ahead is 24 September, after the last day on the 18th. A prize that was never
    // claimed is then refused as well.
    setAccount("festival.ahead", "20");
    EXPECT_EQ(replyCode("zq_task"), ReplyCode::eventOver);
    EXPECT_EQ(replyCode("zq_task_reward", lastNight), ReplyCode::eventOver);
    setAccount("festival.ahead", "384");  // the next year's festival
    // From 4 September 2027, 384 days lead to 22 September 2028, the second day of that festival.
    // The same task pays again, so the claims of one year must not block those of the next.
    EXPECT_EQ(replyCode("zq_task_reward", firstNight), 0);
}

// The festival lasts from the 3rd to the 18th day of the eighth lunar month. Its last night opens at the full moon.
struct FestivalCalendar : ServerFixture {
    // Counts the nights marked 1. Outside the festival the reply has no such nights, and the
    // result is 0.
    int openNights() {
        const Json nights = ask("zq_task")["data"]["list"];
        return int(std::ranges::count(nights, Json(1), [](const Json& night) { return night["is_lock"]; }));
    }
};
TEST_F(FestivalCalendar, FollowsTheMoonOfEachYear) {
    using namespace std::chrono;
    // Month and day, from 6 October 2025 on.
    constexpr int kFullMoons[] = {1006, 925, 915,  1003, 922, 912, 1001, 919,  908, 927,  916,  1004,
                                  924,  913, 1002, 920,  910, 928, 917,  1005, 925, 915,  1004, 922,
                                  911,  930, 919,  907,  926, 916, 1005, 924,  913, 1002, 921,  909};
    year year{2025};
    // The table has one full moon a year, in order, so the year advances by one with each entry.
    // 1006 is split into month 10 and day 6.
    for (int full : kFullMoons) {
        const auto fullMoon = sys_days{year / (full / 100) / (full % 100)};
        std::string nights;
        // The range is wide enough for all years of the table. The festival begins twelve days
        // before the full moon and ends three days after it, so the earliest start is 26 August,
        // for a full moon on 7 September, and the latest end is 9 October, for one on 6 October.
        for (auto day = sys_days{year / August / 20}; day < sys_days{year / November / 1}; day += days{1}) {
            now = day.time_since_epoch().count() * kDay;  // eight in the morning on the server
            const int opened = openNights();
            if (opened) nights += std::to_string(opened);
            // The check runs on closed days, too, so it also catches a sixth night that opens
            // before the full moon or stays open after the third day.
            EXPECT_EQ(opened == 6, day >= fullMoon && day <= fullMoon + days{3}) << full << " of " << int(year);
        }
        // There is one digit for each of the sixteen open days: three days with one night, three
        // with two, two each with three, four and five, and four with all six.
        EXPECT_EQ(nights, "1112223344556666") << int(year);
        ++year;
    }
}

// An older server began to count the days on another day, and has already ended this festival.
TEST_F(FestivalCalendar, StaysClosedIfAnOlderServerHasEndedIt) {
    now = 1'821'225'600'000;  // 18 September 2027, the last day
    // This shows that the festival would still be open at this moment, so the refusal below is due
    // to the mark set in between.
    EXPECT_EQ(openNights(), 6);
    account().ensure("festival").set("ended", true);
    EXPECT_EQ(ask("zq_task")["code"], ReplyCode::eventOver);
}

TEST_F(ThemedEvents, NewYearEventRunsOnceAYear) {
    setTime(kNewYearTime);
    EXPECT_EQ(replyCode("newYear_dailyFree"), 0);
    // An event that came back every one, two, four or eight weeks would be running again on this
    // day.
    setTime("2026-03-31 10:00:00");  // eight weeks later
    EXPECT_EQ(replyCode("newYear_dailyFree"), ReplyCode::eventOver);
}

TEST_F(ThemedEvents, LuckyWheelChargesCoinsAndTellsWhereToGetMore) {
    setTime(kThemedSkinsTime);
    setAccount(kEventCoins, "20");
    // The three draws are made in the order written, since one declaration initialises its
    // variables from left to right. Of the 20 coins, the draws take 5 and 10. The last 5 don't pay
    // for the third, which must leave them untouched.
    const Json first = request("ni_skin_lottery_lottery")["data"], second = request("ni_skin_lottery_lottery")["data"],
               third = request("ni_skin_lottery_lottery")["data"];
    EXPECT_EQ(first["cost"].integer(), 5);
    EXPECT_EQ(second["cost"].integer(), 10);
    EXPECT_FALSE(third["success"].flag());
    EXPECT_EQ(third["status"].integer(), 2);  // the player can still claim free coins
    EXPECT_EQ(accountValue(kEventCoins), 5);
    EXPECT_EQ(replyCode("ni_skin_lottery_free_coin"), 0);
    EXPECT_NE(replyCode("ni_skin_lottery_free_coin"), 0);
    // Once the free coins are claimed, the status changes from 2 to 1, though the draw fails for
    // the same lack of coins.
    EXPECT_EQ(request("ni_skin_lottery_lottery")["data"]["status"].integer(), 1);

    const int64_t diamonds = accountValue("wallet.diamonds");
    // None of these numbers may change the balance, which is compared after the valid exchange. 61
    // is above the limit of 60, and 60 exchanges would cost 1800 diamonds at 30 each.
    for (int64_t wrong : {0, -3, 61, 60})
        EXPECT_NE(replyCode("ni_skin_lottery_exchange", {{"times", wrong}}), 0) << wrong;
    EXPECT_EQ(replyCode("ni_skin_lottery_exchange", {{"times", 2}}), 0);
    // Adding this number to the two exchanges already made, or multiplying it by the price, would
    // overflow. It has to be refused before such a sum.
    EXPECT_NE(replyCode("ni_skin_lottery_exchange", {{"times", INT64_MAX}}), 0);
    EXPECT_EQ(accountValue("wallet.diamonds"), diamonds - 60);
    EXPECT_EQ(accountValue(kEventCoins), 28);

    setAccount(kEventCoins, "5000");
    // A round has ten draws, and two were paid above. These eight cost 835 coins together, and the
    // refused eleventh must cost nothing.
    for (int left = 8; left > 0; --left) EXPECT_TRUE(request("ni_skin_lottery_lottery")["data"]["success"].flag());
    EXPECT_NE(replyCode("ni_skin_lottery_lottery"), 0);
    EXPECT_EQ(accountValue(kEventCoins), 5000 - 835);
    // an activity id of another round
    EXPECT_TRUE(request("ni_skin_lottery_index", {{"actId", 7}})["code"] == ReplyCode::eventOver);
}

TEST_F(ThemedEvents, CreditsPrizesEvenIfTheirPageHasClosed) {
    // Removes the page right after the tap, without giving the reply time to arrive. The game's
    // balances must still match the server's afterwards, so the prize has to be credited by the
    // request's handler and not by the page.
    auto drawAndLeave = [&](int type, const char* button) {
        SCOPED_TRACE(button);
        Panels::open("ActCenterPanel", {{"selType", type}});
        driver.wait(2);
        tap(button);
        MainScene::root()->find("ActCenterPanel")->remove();
        driver.wait(3);
        EXPECT_EQ(PD::user.coin, double(accountValue("wallet.gold")));
        EXPECT_EQ(PD::user.diamond, double(accountValue("wallet.diamonds")));
    };
    setTime(kThemedSkinsTime);
    // Five coins pay for exactly one draw, the first of the round.
    setAccount(kEventCoins, "5");
    const double gold = PD::user.coin;
    drawAndLeave(ActKind::turntable, "btn_draw");
    EXPECT_EQ(PD::user.coin, gold + 800);

    setTime(kNewYearTime);
    const int64_t price = Economy::amount("newYear.ten");
    setAccount(kGreenGems, std::to_string(price));
    drawAndLeave(ActKind::newYear, "btn_ten");
    // A smaller number of gems proves that the server made the draws. Otherwise the equal balances
    // in drawAndLeave would prove nothing.
    EXPECT_LT(accountValue(kGreenGems), price);
}

TEST_F(ThemedEvents, ShowsClaimsWhoseReplyWasLost) {
    // Each row names the time and page to open, the button of the popup, the request whose reply
    // gets lost, the button that sends it, and the text that must then show the claim as used.
    const struct {
        const char* time;
        int type;
        const char *openButton, *link, *claimButton, *textNode, *text;
    } popups[] = {
        {kThemedSkinsTime, ActKind::turntable, "btn_deal", "ni_skin_lottery_free_coin", "btn_free", "pack_1/limit",
         "今日限购1/1"},
        {kThemedSkinsTime, ActKind::turntable, "corner/coin", "ni_skin_lottery_exchange", "btn_buy", "bg/times",
         "1/60"},
        {kNewYearTime, ActKind::newYear, "btn_gift", "newYear_dailyFree", "btn_free", "cell_0/limit", "今日限购: 1/1"},
        {kNewYearTime, ActKind::newYear, "btn_market", "newYear_exchangeReward", "cell_3/btn_swap", "cell_3/limit",
         "今日限购: 1/5"},
    };
    for (const auto& popup : popups) {
        SCOPED_TRACE(popup.link);
        setTime(popup.time);
        // The last popup's exchange is paid with these. Setting them for the other rows changes
        // nothing that is checked.
        setAccount(kClovers, "10");
        Panels::open("ActCenterPanel", {{"selType", popup.type}});
        driver.wait(2);
        tap(popup.openButton);
        driver.wait(1);
        // The server still carries out the claim, but the game doesn't hear of it. The popup can
        // show 1/1 only if it asks for the state again.
        EXPECT_EQ(play(std::string("lose ") + popup.link), "");
        tap(popup.claimButton);
        // This leaves time for the request to be given up and for the popup to load the new state.
        driver.wait(15);
        EXPECT_EQ(play("clear"), "");
        EXPECT_EQ(play(std::string("expect text ") + popup.textNode + " " + popup.text), "");
        MainScene::root()->find("ActCenterPanel")->remove();
    }
}

TEST_F(ThemedEvents, RefusesRewardsThatAreNotReachedAndLimitsThatAreExceeded) {
    // The first list is sent while the themed skins run and the second during the new year's
    // event, so that the refusals come from the rewards' own rules.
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
                 {"newYear_exchange", {{"num", 1844674407370955162}}},  // times ten, this number overflows to 4
                 {"newYear_lottery", {{"num", 5}}}};
    // An event that isn't running would refuse these requests, too. Excluding eventOver keeps a
    // test at the wrong time from passing.
    auto expectRefused = [&](const auto& test) {
        const int64_t result = replyCode(test.link, test.params);
        EXPECT_TRUE(result != 0 && result != ReplyCode::eventOver) << test.link << test.params.dump();
    };
    setTime(kThemedSkinsTime);
    for (const auto& test : unmet) expectRefused(test);

    const Json daily{{"cloudId", 1}};
    EXPECT_EQ(replyCode("ni_activity_shop_buy", daily), 0);
    EXPECT_NE(replyCode("ni_activity_shop_buy", daily), 0);
    EXPECT_EQ(replyCode("ni_activity_sign_reward", {{"day", 1}}), 0);
    EXPECT_NE(replyCode("ni_activity_sign_reward", {{"day", 1}}), 0);
    EXPECT_EQ(replyCode("newYearInfo"), ReplyCode::eventOver);
    // Just 22 hours have passed, but the date is new. The daily limit follows the calendar day,
    // not a span of 24 hours.
    ASSERT_TRUE(Clock::setLocalTime("2026-01-06 08:00:00"));
    EXPECT_EQ(replyCode("ni_activity_shop_buy", daily), 0);

    setTime(kNewYearTime);
    for (const char* link : {"ni_activity_shop", "ni_skin_lottery_index", "upgrade_task", "recharge_list"})
        EXPECT_EQ(replyCode(link), ReplyCode::eventOver) << link;
    for (const auto& test : wrong) expectRefused(test);
    EXPECT_EQ(replyCode("newYear_dailyFree"), 0);
    EXPECT_NE(replyCode("newYear_dailyFree"), 0);
}

TEST(EventPrices, NoStallCostsMoreThanItsItemsAreWorth) {
    for (const auto& [market, stalls] : Economy::at("blackMarkets").members())
        for (const Json& stall : stalls) {
            // A stall may ask for diamonds, yuan or both, so the yuan are converted and added
            // before the comparison with the goods' worth in diamonds.
            const int64_t price =
                stall["diamonds"].integer() + stall["yuan"].integer() * Economy::amount("diamondsAYuan");
            EXPECT_LE(price, worthOf(goodsIn(stall["goods"].text()))) << market << " " << stall["title"].text();
        }
}

// With ten draws at once, the prizes are worth more than the gems, as in other draws, but not so much that nobody would
// buy the items themselves.
TEST(EventPrices, FireworksAreWorthTheirPrice) {
    const Json& rules = Economy::at("newYear");
    const std::vector<int64_t> prizes = numbersIn(rules["inside"].text());  // item, number, weight
    double worth = 0, weight = 0;
    // Computes the average worth of a draw: each prize's worth times its weight, divided by the
    // sum of the weights. The condition i + 2 keeps the loop from reading past an incomplete group
    // of three.
    for (size_t i = 0; i + 2 < prizes.size(); i += 3) {
        worth += double(worthOf({.props = {{int(prizes[i]), prizes[i + 1]}}}) * prizes[i + 2]);
        weight += double(prizes[i + 2]);
    }
    // The price of ten draws is divided by ten and converted from gems to diamonds. If ten draws
    // cost 90 gems and 50 gems cost 100 diamonds, a draw would cost 18.
    const double diamonds =
        rules["ten"].number() / 10 * rules["gem"]["diamonds"].number() / rules["gem"]["num"].number();
    // The ratio may lie between 1.0 and 1.9.
    EXPECT_NEAR(worth / weight / diamonds, 1.45, 0.45);
}

// The exchange is the last of six rows. The list scrolls to it when the page opens, and after a look at the box, but
// not after an exchange.
TEST_F(ThemedEvents, TreasureBoxScrollsToTheFirstAvailableExchange) {
    setTime(kNewYearTime);
    replyCode("treasure_box_exchange_list");
    playAll(
        {"account events.11.props.101 5", "open ActCenterPanel", "wait 2", "tap scroll_left/tab_2/touch", "wait 1"});
    // Cells count from zero, so this is the sixth row. Nothing has dragged the list yet, so the
    // row is visible because the page scrolled to it.
    ASSERT_TRUE(driver.shown("cell_5"));
    // The row's height is compared exactly before and after the exchange, since the list must not
    // move at all under the player's finger.
    const double before = driver.node("cell_5")->worldPoint({}).y;
    playAll({"tap cell_5/btn_swap", "wait 2", "tap sureBtn", "wait 1"});
    EXPECT_EQ(driver.node("cell_5")->worldPoint({}).y, before);
    // The list is dragged away first, so the tap on cell_5 works only if coming back from the box
    // scrolls to the row again. The props are refilled to pay for the second exchange.
    playAll({"drag list_1 0 -600", "wait 1", "account events.11.props.101 5", "tap btn_box", "wait 1", "tap btn_back",
             "wait 1", "tap cell_5/btn_swap", "wait 2", "expect sums"});
    EXPECT_EQ(accountValue("events.11.swaps.6"), 2);

    // The cast to a reference throws if the node isn't an image, so a wrong name can't pass for a
    // picture.
    auto hasPicture = [this](const char* icon) { return !dynamic_cast<Image&>(*driver.node(icon)).picture().empty(); };
    EXPECT_TRUE(hasPicture("cell_5/sweet"));
    playAll({"tap sureBtn", "wait 1", "tap btn_box", "wait 1", "tap btn_one", "wait 4"});
    for (const char* icon : {"box/sweet_1/icon", "MengsheAward/sweet_1/icon"}) EXPECT_TRUE(hasPicture(icon)) << icon;
}

TEST_F(ThemedEvents, EveryTwentyTreasureBoxesHaveARareSweet) {
    setTime(kNewYearTime);
    setAccount("wallet.diamonds", "5000");
    // A request of type 2 opens ten boxes, so one pass covers twenty. These twelve requests and
    // the eight below open all two hundred boxes of a round.
    for (int i = 0; i < 6; ++i) {
        int64_t rare = 0;
        for (int half = 0; half < 2; ++half) {
            const Json won = request("treasure_chest_lottery", {{"type", 2}})["data"]["rewards"];
            // Sweet 103 is the rare one. The comparison adds one or zero. The count starts anew
            // with each twenty boxes, so a lucky pass can't make up for a pass without one.
            for (const Json& sweet : won) rare += sweet["id"].integer() == 103;
        }
        EXPECT_GE(rare, 1);
    }
    EXPECT_EQ(accountValue("wallet.diamonds"), 5000 - 120 * 5);
    for (int i = 0; i < 8; ++i) EXPECT_EQ(replyCode("treasure_chest_lottery", {{"type", 2}}), 0);
    EXPECT_NE(replyCode("treasure_chest_lottery", {{"type", 1}}), 0);  // a round has two hundred boxes

    // After 180 boxes, twenty are left, just enough for the promise of a rare sweet. After 181
    // there are nineteen, and the hint must go.
    for (const auto& [opened, showsHint] : {std::pair{"180", true}, {"181", false}}) {
        setAccount("events.11.opened", opened);
        setAccount("events.11.sinceRare", "0");
        playAll({"open ActCenterPanel", "wait 2", "tap scroll_left/tab_2/touch", "wait 2", "tap btn_box", "wait 1"});
        EXPECT_EQ(driver.shown("box/hint"), showsHint) << opened;
        MainScene::root()->find("ActCenterPanel")->remove();
    }
}
