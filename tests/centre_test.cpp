// The activity centre as a player uses it: which events have a tab and in which order, red dots, events that end, and that
// each purchase and claim is the same in the game and at the server.

#include <algorithm>
#include <set>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/activityCenter/ActPage.h"
#include "tests/asked_server.h"
#include "tests/logged_in.h"

namespace {
// Most tests put scripted lists in place of the server's, open the centre and read its tabs. Those
// about purchases use the server's own answers as well and end with expectSame(), which compares
// the game's money with the account.
class CentreTest : public LoggedIn {
protected:
    CentreTest() { PM.phoneType = Parameters::package("huawei"); }
    // A later answer for the same link takes the place of the earlier one, so a test can change
    // what the server says while the centre is open.
    void answer(const char* link, const Json& reply) {
        house.runOnServer(
            [&](LocalServer& server) { server.script(link, {.action = ServerScript::Action::reply, .body = reply}); });
    }
    // These activities run, by kind; those below 0 are listed but off. Their pages stay empty.
    void list(std::vector<int> types) {
        for (const char* page :
             {"activityzx_exchange2", "activityzx_sign2", "activityzx_task2", "cumulative_recharge_page"})
            answer(page, {{"code", 1}});
        Json all = Json::list();
        // The sign only turns an event on or off. Kind 8 gets the id 108 and the title 活动8; -8
        // gets the same, but switched off. Tests below rely on these ids.
        for (int type : types)
            all.push({{"activity_id", 100 + std::abs(type)},
                      {"actType", std::abs(type)},
                      {"title", "活动" + std::to_string(std::abs(type))},
                      {"switch", type > 0}});
        answer("activity_activity_list", {{"code", 0}, {"data", {{"temporaryActivities", all}}}});
        PD::activityData.onoff = false;  // nor has the player an event of their own
    }
    // Removes the centre that may be open, so that tabs are never counted in two of them.
    void open(const Json& para = {}) {
        if (centre()) centre()->remove();
        Panels::open("ActCenterPanel", para);
        driver.wait(1);
    }
    // Null when no centre is open. Don't keep the pointer beyond the removal of the panel.
    Node* centre() { return MainScene::root()->find("ActCenterPanel").get(); }
    std::vector<std::string> titles() {
        std::vector<std::string> found;
        // The tabs are numbered from 1 without a gap, so the first number that isn't found ends
        // the list.
        for (int i = 1; Node* tab = MainScene::root()->find("scroll_left/tab_" + std::to_string(i)); ++i)
            found.push_back(tab->find<Text>("dian/name")->text());
        return found;
    }
    int chosen() {
        for (int i = 1; Node* tab = MainScene::root()->find("scroll_left/tab_" + std::to_string(i)); ++i)
            if (tab->child("sel")->visible()) return i;
        // No tab is number 0, so this fails any comparison with an expected tab.
        return 0;
    }
    // Compares numbers that were booked separately: the game adds and subtracts by the replies,
    // the server in its account. A price that was counted twice or forgotten on one side shows up
    // here.
    void expectSame() {
        EXPECT_EQ(PD::user.diamond, account()["wallet"]["diamonds"].number());
        EXPECT_EQ(PD::user.coin, account()["wallet"]["gold"].number());
    }
    // Prizes may come in several panels, one after the other, so it confirms until no button is
    // left. It does nothing if there is none.
    void seePrizes() {
        driver.wait(2);
        while (driver.shown("sureBtn")) tap("sureBtn"), driver.wait(1);
    }
};

TEST_F(CentreTest, TabsStandAsTheServerListsTheEvents) {
    // These two stand behind the server's events and are there even when its list is empty.
    const std::string garden = "伊甸园", dress = "装扮奖励", shop = "时光商店";
    const struct {
        std::vector<int> types;
        std::vector<std::string> tabs;
    } kCases[] = {
        {{}, {garden, dress}},
        {{1, 16}, {"活动1", "活动16", garden, dress}},
        {{13, 8, 15}, {"活动8", shop, garden, dress}},  // one tab, where the last of its shops stands
        {{12, -8, 21, 99}, {"活动21", garden, dress}},  // packs have no tab; what is off or unknown neither
    };
    for (const auto& one : kCases) {
        list(one.types);
        open();
        EXPECT_EQ(titles(), one.tabs);
        EXPECT_EQ(chosen(), 1);
    }
    EXPECT_FALSE(PD::getActivityByTypeData2(12)->onoff);
}

TEST_F(CentreTest, AnEventThatThisVersionDoesNotKnowSaysSo) {
    // Kind 6 gets a tab, but there is no page for it, so a note stands in its place. The first
    // tab, which is known, must not show the note.
    list({8, 6});
    open();
    EXPECT_FALSE(driver.shown("empty"));
    tap("scroll_left/tab_2/touch");
    EXPECT_TRUE(driver.shown("empty"));
}

TEST_F(CentreTest, TheEventThatWasAskedForIsChosenWhereItRuns) {
    list({8, 21, 25, 22});
    // The four listed events come first, so the garden (-1) is tab 5 and the dress rewards (0) are
    // tab 6. Kind 16 isn't listed, and the centre falls back to the first tab.
    for (auto [type, tab] : {std::pair{-1, 5}, {0, 6}, {21, 2}, {25, 3}, {16, 1}, {22, 1}}) {
        open({{"selType", type}});
        EXPECT_EQ(chosen(), tab) << type;
    }
}

TEST_F(CentreTest, TheOpenTabStaysInSightWhenTheTabsComeAfresh) {
    // Seven events and the two fixed tabs make nine, more than fit on the screen at once. The
    // dress rewards are the ninth.
    list({2, 3, 4, 5, 8, 9, 21});
    open({{"selType", 0}});
    EXPECT_EQ(play("tap scroll_left/tab_9/touch"), "");
    Events::dispatch(TM::NEW_DAY);
    driver.wait(1);
    EXPECT_EQ(chosen(), 9);
    // The tap succeeds only if the tab is in sight, so it also checks that the list has been
    // scrolled to the chosen tab again.
    EXPECT_EQ(play("tap scroll_left/tab_9/touch"), "");
    // The player moves on to the garden, tab 8. When the tabs are made anew, this choice counts
    // and not the selType with which the centre was opened.
    EXPECT_EQ(play("tap scroll_left/tab_8/touch"), "");
    Events::dispatch(TM::NEW_DAY);
    driver.wait(1);
    EXPECT_EQ(titles().at(size_t(chosen()) - 1), "伊甸园") << "not the one that it was opened for";
}

TEST_F(CentreTest, AnEventThatHasEndedLosesItsTab) {
    list({8, 9});
    // Has to come after list(), which gives this link an empty page. Both events ask it, so both
    // turn out to have ended.
    answer("cumulative_recharge_page", {{"code", -4001}, {"message", "活动已结束"}});
    open();
    driver.wait(2);  // one after the other: the next event is chosen, and has ended, too
    // The garden and the dress rewards remain, and the first of them is chosen.
    EXPECT_EQ(titles().size(), 2u);
    EXPECT_EQ(chosen(), 1);
}

TEST_F(CentreTest, APageWhoseListDidNotComeAsksAgainWhenThePlayerWants) {
    play("fail edenParkMain");
    open({{"selType", -1}});
    driver.wait(1);
    // The button belongs to the loaded page. Its absence shows that the page waits for its list.
    EXPECT_FALSE(driver.shown("btn_ten"));
    play("clear");
    tap("again/btn_go");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("btn_ten"));
    EXPECT_FALSE(driver.shown("again"));

    // A button that asks in its stead takes the offer away, too.
    play("account allEvents true");
    play("fail time_shop_index");
    open({{"selType", 21}});
    driver.wait(1);
    EXPECT_TRUE(driver.shown("again"));
    play("clear");
    // The page's own button loads the list here, not the one in the offer to try again.
    tap("refresh");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("TimeCabinPanel/cell_0"));
    EXPECT_FALSE(driver.shown("again"));
}

TEST_F(CentreTest, ComesWithItsFirstPageOrAfterHalfASecond) {
    constexpr int kSeen = 255;
    // Both requests fail at once, answer within the half second, or answer long after it.
    for (const auto& [answer, late] : {std::pair{"fail ", ""}, {"delay ", " 0.2"}, {"delay ", " 3"}}) {
        SCOPED_TRACE(std::string(answer) + late);
        if (centre()) centre()->remove();
        for (const char* link : {"limited_activity_tips", "activity_activity_list"})
            ASSERT_EQ(play(std::string(answer) + link + late), "");
        Panels::open("ActCenterPanel");
        // A reference into the open panel, valid because the centre isn't removed until the next
        // round.
        const Node& view = *centre()->children().front();
        // Looks every 0.05 seconds: as long as there are no tabs, the view has to be invisible. An
        // empty frame would be seen for a moment otherwise.
        for (double seconds = 0; seconds < 0.5; seconds += 0.05, driver.wait(0.05))
            EXPECT_TRUE(view.opacity() == 0 || !titles().empty()) << seconds;
        // 0.5 + 0.3 = 0.8 seconds after opening, the view must be visible, even if the answers
        // take 3 seconds.
        driver.wait(0.3);
        EXPECT_EQ(view.opacity(), kSeen);
        driver.wait(3);
        // By now the late answers have come. After a failure there are tabs as well, since some
        // don't depend on the server's list.
        EXPECT_FALSE(titles().empty());
        EXPECT_EQ(view.opacity(), kSeen);
    }
}

TEST_F(CentreTest, DotsReachTheTabsAndTheHallAndStayWhenItCloses) {
    list({2, 8, 17, 9});
    // The keys are the ids from list(): 108 is the second tab, 117 the third and 109 the fourth.
    // One true among several is enough for a dot, so 117 has one and 109 has none. The first tab,
    // 102, isn't mentioned.
    const Json each{
        {"108", Json::list({true})}, {"109", Json::list({false})}, {"117", Json::list({false, true, false})}};
    answer("limited_activity_tips", {{"data", {{"carnivalSeasonTips", {{"6", Json::list({true})}, {"5", each}}}}}});
    // Starts as true, so the false that is expected below can only come from an event.
    bool hall = true;
    Events::listen(MainScene::root(), TM::UPDATE_ACTCENTER, [&](const Event& event) { hall = event.value.flag(); });
    open();
    EXPECT_TRUE(driver.shown("scroll_left/tab_2/redpoint"));  // of what was spent: it lights its tab only
    EXPECT_TRUE(driver.shown("scroll_left/tab_3/redpoint"));  // something waits behind one of its own tabs
    for (const char* without : {"tab_1", "tab_4"})
        EXPECT_FALSE(driver.shown(std::string("scroll_left/") + without + "/redpoint"));
    EXPECT_FALSE(hall);
    Events::dispatch(TM::UPDATE_ACTCENTER_REDPOINT, Json{{"index", 4}, {"show", true}});
    EXPECT_TRUE(driver.shown("scroll_left/tab_1/redpoint"));
    EXPECT_TRUE(hall);
    tap("closeBtn");
    driver.wait(0.1);
    // The dot that was lit by the event is kept under the id of its activity, so it is still known
    // after the centre has closed.
    EXPECT_TRUE(PD::activityTips["5"]["102"][0].flag());
    EXPECT_FALSE(PD::activityTips.has("2"));
    EXPECT_TRUE(PD::activityTips["6"][0].flag());  // the season pass's own
}

// The limited-time event may also be the player's own, told at login: then its links have no 2, and name no activity.
TEST_F(CentreTest, APlayersOwnEventStandsFirstUntilItEnds) {
    list({8});
    // Has to follow list(), which switches the player's own event off.
    PD::setActivityData({{"switch", true},
                         {"title", "小蛇集市"},
                         {"actId", 7},
                         {"coinName", "雪花币"},
                         {"startTime", "12月20日"},
                         {"endTime", "12月31日"}});
    open();
    EXPECT_EQ(titles(), (std::vector<std::string>{"小蛇集市", "活动8", "伊甸园", "装扮奖励"}));
    EXPECT_EQ(play("expect text TimeActivityPanel/time *12月20日~12月31日"), "");
    tap("TimeActivityPanel/tab_2");
    driver.wait(1);
    // Empties the record of what was sent, so that the count below covers nothing but this tap.
    house.sent();
    tap("cell_0/wcBtn");
    driver.wait(1);
    const auto sent = house.sent();
    EXPECT_EQ(std::ranges::count_if(sent,
                                    [](const std::string& line) {
                                        // The blank after the name matters: it keeps out the link
                                        // of the same name with a 2 at its end, which the listed
                                        // events use.
                                        return line.starts_with("link activityzx_sign_get ") &&
                                               line.find("actId") == std::string::npos;
                                    }),
              1);
    seePrizes();
    // Both links of the event now say that it has ended. The next change of its tab finds out, and
    // four tabs become three.
    answer("activityzx_task", {{"code", -4001}, {"message", "活动已结束"}});
    answer("activityzx_exchange", {{"code", -4001}, {"message", "活动已结束"}});
    tap("TimeActivityPanel/tab_1");
    driver.wait(2);
    EXPECT_EQ(titles().size(), 3u);
    list({1, 8});  // the server's list goes before it
    // list() has just switched it off, so it is turned on again before the centre opens.
    PD::activityData.onoff = true;
    open();
    EXPECT_EQ(titles()[0], "活动1");
}

TEST_F(CentreTest, TheAppleTreePaysWhatTheServerBooks) {
    open({{"selType", -1}});
    for (const char* button : {"btn_free", "btn_ten", "btn_one"}) {
        tap(button);
        driver.wait(3);
        tap("AwardPanel/btn_close");
        driver.wait(0.7);
        // The prizes have been added and the price has been paid by now, in the game and in the
        // account.
        expectSame();
        EXPECT_EQ(driver.text("EdenParkPanel/coin"), PD::user.coin_str);
    }
    // It is credited all the same when its page has gone.
    tap("btn_one");
    // Long enough to send the request, but too short for its reply, which then arrives without a
    // page.
    driver.wait(0.02);
    MainScene::root()->find("ActCenterPanel")->remove();
    driver.wait(2);
    expectSame();
}

TEST_F(CentreTest, TheTimeShopSellsPiecesUntilTheyAreEnough) {
    list({13});
    const int64_t id = 113;
    // 7 of 10 pieces are owned, so 3 can still be bought, at 5 diamonds each: 15 is the highest
    // price that may appear.
    Json ware{{"gid", 1},         {"id", 2},   {"sellType", 0}, {"debris", 1002}, {"debrisOwn", 7},
              {"unlockNeed", 10}, {"type", 1}, {"price", 5},    {"dressNum", 60}};
    // Reads the ware by reference. After each change of the ware it has to be called again, as the
    // script holds the earlier state.
    auto shelve = [&] { answer("activity_store_list", {{"code", 0}, {"data", {{"list", Json::list({ware})}}}}); };
    shelve();
    const Json pieces{{"code", 0},
                      {"data", {{"gold", 0}, {"diamonds", 0}, {"prop", Json::list({{{"id", 1002}, {"num", 3}}})}}}};
    open();
    tap("TimeShopPanel/cell_0/touch");
    driver.wait(1);
    // 99 is cut to the 3 pieces that are missing. The taps on the button below must stop at the
    // same limit.
    EXPECT_EQ(play("type count/number 99"), "");
    EXPECT_EQ(play("expect text btn_buy/price 15"), "");  // before the tap that buys
    for (int i = 0; i < 5; ++i) tap("count/more");
    EXPECT_EQ(play("expect text btn_buy/price 15"), "");
    const double before = PD::user.diamond;
    // A refusal takes no diamonds and closes nothing, so the player can try again with the same
    // number.
    answer("activity_store_buy", {{"code", 7}, {"message", "稍后再试"}});
    tap("TimeShopBuyDetailPanel/btn_buy");
    driver.wait(1);
    EXPECT_EQ(play("expect text btn_buy/price 15"), "");  // what was chosen stays
    EXPECT_EQ(PD::user.diamond, before);
    answer("activity_store_buy", pieces);
    house.sent();
    tap("TimeShopBuyDetailPanel/btn_buy");
    // Changed between the tap and the reply, because the shop loads its list again after the
    // purchase and has to find 10 pieces by then.
    ware.set("debrisOwn", 10);
    shelve();
    EXPECT_EQ(play("expect sent activity_store_buy*\"actId\":" + std::to_string(id) + "*\"num\":3"), "");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("TimeShopBuyDetailPanel"));  // until the prize has been looked at
    seePrizes();
    // The reply tells the pieces but a change of 0 diamonds, so the game takes off the price of 3
    // × 5 itself, and once.
    EXPECT_EQ(PD::user.diamond, before - 15);
    EXPECT_FALSE(driver.shown("TimeShopBuyDetailPanel"));
    tap("TimeShopPanel/cell_0/touch");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("TimeShopBuyDetailPanel"));  // only a word that there are enough
}

TEST_F(CentreTest, TheTimeShopShowsWhatIsSoldWhenAnAnswerGetsLost) {
    list({13, 14});
    Json ware{{"gid", 1}, {"id", 2}, {"sellType", 1}, {"status", 0}, {"type", 1}, {"price", 5}};
    auto shelve = [&] { answer("activity_store_list", {{"code", 0}, {"data", {{"list", Json::list({ware})}}}}); };
    shelve();
    open();
    EXPECT_TRUE(driver.shown("tabItem_3"));
    EXPECT_FALSE(driver.shown("tabItem_4"));  // pendants aren't sold now
    tap("TimeShopPanel/cell_0/touch");
    driver.wait(1);
    // The script for the list doesn't know of the purchase. Setting the status to 1 below plays
    // the part of a server that has sold the ware.
    play("lose activity_store_buy");
    tap("TimeShopBuyDetailPanel/btn_buy");
    ware.set("status", 1);
    shelve();
    // Time enough for the game to give up on the answer and load the list, from which it learns
    // that the ware is sold.
    driver.wait(20);
    EXPECT_FALSE(driver.shown("TimeShopBuyDetailPanel"));
    EXPECT_TRUE(driver.shown("TimeShopPanel/cell_0/taken"));
    // The list of the other shop fails. An empty page is right then: wares left from the first
    // shop would be bought from the wrong one.
    play("fail activity_store_list");
    tap("tabItem_3");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("TimeShopPanel/cell_0"));  // those were the other shop's
}

TEST_F(CentreTest, AfterALostAnswerNoOtherWareOfANightMarketComesUnderTheFinger) {
    playAll({"account allEvents true", "account wallet.diamonds 5000"});
    // The link whose answer gets lost, and the stall and button that send it. Payments in diamonds
    // and in money go different ways, so both are tried.
    struct {
        int market;
        const char *link, *stall, *button;
    } cases[] = {{19, "ni_activity_shop_buy", "cell_0", "btn_diamonds"},
                 {19, "pay", "cell_1", "btn_money"},  // today's lamp stands at the end by now
                 {20, "history_black_shop_buy", "cell_0", "btn_diamonds"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.link);
        house.runOnServer([&](LocalServer& server) {
            server.script(one.link, {ServerScript::Action::lose, {}, 0, -1});
        });
        open({{"selType", one.market}});
        driver.wait(1);
        // The title is noted before the tap. Afterwards the same ware must stand there, marked as
        // sold out. If the stalls were sorted anew, a second tap would buy something else.
        const std::string stall = one.stall, ware = driver.text(stall + "/title");
        tap(stall + "/" + one.button);
        driver.wait(10);
        EXPECT_EQ(driver.text(stall + "/title"), ware);
        EXPECT_TRUE(driver.shown(stall + "/soldOut"));
    }
}

TEST_F(CentreTest, AnAnswerOfANightMarketThatComesAgainCountsNothingMore) {
    // The first purchase was booked, but its answer was lost. The second tap gets the answer to
    // that same purchase, so the limit stands at 1 of 2 and not at 2.
    playAll({"account allEvents true", R"(open ActCenterPanel {"selType": 19})", "wait 1", "lose ni_activity_shop_buy",
             "tap cell_3/btn_diamonds", "wait 10", "clear", "tap cell_3/btn_diamonds"});
    driver.wait(0.3);
    EXPECT_EQ(driver.text("cell_3/limit/count"), "1/2");
}

TEST_F(CentreTest, BlueKeysThatWereBoughtAreShownWithoutAnotherLoad) {
    playAll({"account allEvents true", "account recharge.total 598", "account wallet.diamonds 5000",
             R"(open ActCenterPanel {"selType": 23})", "wait 2", "tap corner/blue/btn_add", "wait 1"});
    // Empties the record, so that a load counted below must have come after the purchase.
    sent();
    tap("buyBtn");
    seePrizes();
    EXPECT_EQ(driver.text("corner/blue/count"), "1");
    // An answered purchase tells enough to show the new number, so the page must not be loaded
    // again for it.
    EXPECT_EQ(sent()["link space_time_box"], 0);
    ASSERT_EQ(play("lose space_time_box_exchange"), "");
    tap("buyBtn");
    driver.wait(20);
    EXPECT_EQ(driver.text("corner/blue/count"), "2");  // nobody has said so: it asks
    expectSame();
}

TEST_F(CentreTest, TimeCoinsThatWerePaidForAreThereWhenTheAnswerGetsLost) {
    change([](Json& account) { account.set("allEvents", true); });
    // No reply to the payment arrives, so the coins that are shown have to come from asking the
    // server afterwards.
    house.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::lose, {}, 0, -1}); });
    open({{"selType", 21}});
    tap("corner/coin/btn_add");
    driver.wait(1);
    tap("item1/buyBtn");
    driver.wait(5);
    EXPECT_EQ(play("expect text corner/coin/count 65"), "");
}

// The phone still has that order and asks for no money again; what it brings is in the record already.
TEST_F(CentreTest, WhatWasPaidWithoutAnAnswerIsCountedOnceWhenItIsBoughtAgain) {
    change([](Json& account) { account.set("allEvents", true); });
    house.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::lose, {}, 0, 3}); });
    open({{"selType", 20}});
    driver.wait(1);
    // The first purchase ends without an answer, the second with one. After both, the game's sums
    // must equal the account's, so nothing from the first may be added again.
    for (int i = 0; i < 2; ++i) {
        tap("cell_3/btn_money");
        driver.wait(6);
        expectSame();
    }
}

TEST_F(CentreTest, TheNightMarketStaysAtTheChosenPack) {
    // The packs share one id and differ by their skin, so the page can't tell by the id which one
    // was chosen.
    auto sell = [this](std::vector<int> skins) {
        Json packs = Json::list();
        for (int skin : skins) packs.push({{"id", 511}, {"price", 68}, {"prop", Json::list({{{"id", skin}}})}});
        answer("Skin_black_getActInfo", {{"code", 0}, {"data", {{"shop", packs}}}});
    };
    auto buy = [this] {
        tap("btn_buy");
        driver.wait(3);
        seePrizes();
    };
    sell({3, 14, 213});
    playAll(
        {"account allEvents true", R"(open ActCenterPanel {"selType": 25})", "wait 2", "tap skinSel/3/no", "fail pay"});
    // This payment fails, and the third pack must stay chosen.
    buy();
    EXPECT_TRUE(driver.shown("skinSel/3/have"));
    play("clear");
    // Offers one pack less before the purchase, because the page loads the packs again once it is
    // paid. The third place no longer exists, so the choice moves to the second.
    sell({3, 14});
    buy();
    EXPECT_TRUE(driver.shown("skinSel/2/have"));
    // With no pack left, the page says so and takes away the skin and the button, which would have
    // nothing to sell.
    sell({});
    buy();
    EXPECT_TRUE(driver.shown("SkinblackPanel/empty"));
    EXPECT_FALSE(driver.shown("SkinblackPanel/skin") || driver.shown("btn_buy"));
}

TEST_F(CentreTest, WhatIsPaidAndSpentClimbsTheLaddersOnce) {
    change([](Json& account) {
        account.set("allEvents", true);
        account.ensure("recharge")
            .ensure("days")
            .ensure(std::to_string((Clock::millis() + 8 * 3600'000) / 86400'000))
            .set("all", 30)
            .set("most", 18);
    });
    // Opens the centre first, since that loads the activities and their ids. If the kind isn't
    // there, the list stays empty and the comparison fails instead of the test crashing.
    auto ladder = [&](int type) {
        Json states = Json::list();
        open();
        const Activity* activity = PD::getActivityByTypeData2(type);
        if (!activity) return states;
        Json page;
        Machine::requestMsg("cumulative_recharge_page", {{"actId", activity->activity_id}},
                            [&](const Reply& reply) { page = reply.data(); });
        driver.wait(1);
        for (const Json& row : page["list"]) states.push(row["state"]);
        return states;
    };
    // 2 is a step that can be claimed, 1 one that has been claimed, and 0 one that isn't reached.
    // The 30 paid in the day reach the steps of 6 and 30; the largest single payment, 18, reaches
    // just the first step of the other ladder.
    EXPECT_EQ(ladder(2), Json::list({2, 2, 0, 0}));  // 6 and 30 of one day
    EXPECT_EQ(ladder(4), Json::list({2, 0, 0}));     // the largest was 18
    const int64_t id = PD::getActivityByTypeData2(2)->activity_id;
    int paid = 0;
    // Claims the step of 6 twice. One claim succeeds, and afterwards the state of that step goes
    // from 2 to 1 while the others stay.
    for (int i = 0; i < 2; ++i) {
        Machine::requestMsg("cumulative_recharge_reward", {{"actId", id}, {"amount", 6}},
                            [&](const Reply& reply) { paid += reply.ok(); });
        driver.wait(1);
    }
    EXPECT_EQ(paid, 1);
    EXPECT_EQ(ladder(2), Json::list({1, 2, 0, 0}));
}

TEST_F(CentreTest, WhatIsLeftOfARoundIsPaidWhenTheNextBegins) {
    // Noted beforehand, since the account may have letters already; only the difference counts.
    const size_t letters = account()["mails"].size();
    change([](Json& mine) {
        // What a player has left of two kinds of event coins when their rounds are over.
        mine.ensure("wallet").set("coin", 20);
        mine.ensure("bag").set("51", 30);
        mine.ensure("events").set("1", {{"id", 1}, {"signed", 9}}).set("21", {{"id", 1}});
        // The round ended a day ago, with enough points for the first place, so its prize is due
        // at the next login.
        mine.ensure("events").set("22", {{"id", 1}, {"score", 99999}, {"until", Clock::millis() - 86400'000}});
    });
    // The second login must find the same numbers: the coins are gone and the letters stay at
    // three more, so nothing is paid twice.
    for (int i = 0; i < 2; ++i) {
        Machine::requestMsg("userInfo", {});
        driver.wait(1);
        EXPECT_EQ(account()["wallet"]["coin"].integer(), 0);
        EXPECT_EQ(account()["bag"]["51"].integer(), 0);
        EXPECT_EQ(account()["mails"].size(), letters + 3);  // both coins as gold, and the first place of the ranking
    }
    // The 9 days signed belonged to the earlier round, and the new one doesn't take them over.
    EXPECT_NE(account()["events"]["1"]["signed"].integer(), 9);
}

struct CentreCalendar : AskedServer {
    // Counts the events as a player sees them in the centre. The three kinds of shop from 13 to 15
    // share a tab and become one number that no kind uses. The limited-time event isn't in this
    // list but comes with the login, and counts as kind 1.
    std::set<int64_t> running() {
        std::set<int64_t> types;
        const Json reply = ask("activity_activity_list");
        for (const Json& event : reply["data"]["temporaryActivities"]) {
            const int64_t type = event["actType"].integer();
            types.insert(type >= 13 && type <= 15 ? 10000 : type);  // one tab
        }
        if (ask("userInfo")["data"]["carnivalSeason"]["switch"].flag()) types.insert(1);
        return types;
    }
};
TEST_F(CentreCalendar, AFewEventsRunAtATimeAndEachWeekBringsNewOnes) {
    ask("userInfo");
    std::set<int64_t> before, all;
    for (int week = 0; week < 8; ++week, now += 7 * kDay) {
        const auto types = running();
        EXPECT_GE(types.size(), 5u) << week;
        EXPECT_LE(types.size(), 6u) << week;
        // At least one kind of this week wasn't there the week before. std::includes needs sorted
        // ranges, which sets are.
        EXPECT_FALSE(std::ranges::includes(before, types)) << week;
        all.insert(types.begin(), types.end());
        before = types;
        // Turns the account into that of a new player for a moment. Newcomers may see fewer
        // events, but not none; after 14 days they see what a veteran sees. The last line of the
        // loop restores the veteran for the next week.
        account().set("veteran", false).ensure("history").set("days", 1);
        EXPECT_FALSE(running().empty()) << week;  // on anybody's first day
        account().ensure("history").set("days", 14);
        EXPECT_EQ(running(), types) << week;  // by then nobody misses any
        account().set("veteran", true);
    }
    // Over the eight weeks, each kind in the rotation has had its turn, with the shops counted as
    // one.
    EXPECT_EQ(all.size(), 21u);
}

// No resident ever makes anybody pay more than the smallest pack.
TEST_F(CentreCalendar, TwoWhoBuyTheSmallestPackHaveThePlacesThatTheBoardShowsUntilTheWeekEnds) {
    const std::string first = "100001", second = "100002";
    constexpr int kSmallestPack = 1;
    // The ranking doesn't run in each week, so it goes on week by week until the server answers
    // with 0, eight times at most.
    for (int week = 0; week < 8 && ask("recharge_rank_rank")["code"] != 0; ++week) now += 7 * kDay;
    // The first player buys two packs and the second one, so their places are certain. The order
    // ids differ, because a repeated one would count as the same purchase.
    for (const auto& [who, order] : {std::pair{first, "1"}, {first, "2"}, {second, "3"}})
        ask("pay", {{"productId", kSmallestPack}, {"orderId", order}}, who);
    const Json board = ask("recharge_rank_rank", Json::object(), second)["data"];
    EXPECT_EQ(board["rank"], 2);
    // The second entry is the player's own score, so no resident stands between the two or above
    // them.
    EXPECT_EQ(board["list"][1]["score"], board["score"]);
    now += 7 * kDay;
    for (const std::string& who : {first, second}) {
        // Asking for the events after the week has ended is what settles the ranking, so it comes
        // before looking at the letters.
        ask("activity_activity_list", Json::object(), who);
        const std::string letters = ask("mail_index", Json::object(), who).dump();
        EXPECT_NE(letters.find(who == first ? "上周你排在第1名" : "上周你排在第2名"), std::string::npos) << letters;
    }
}
}  // namespace
