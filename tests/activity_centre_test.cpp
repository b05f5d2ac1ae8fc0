// Tests the activity centre: its tabs and red dots, activities that end, and that the game's and the server's account
// agree after each purchase and claim.

#include <algorithm>
#include <set>

#include "engine/widgets/Widgets.h"
#include "native/Messages.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/screens/activityCenter/ActPage.h"
#include "tests/logged_in.h"
#include "tests/server_fixture.h"

namespace {
// Drives the activity centre through taps and virtual waiting, while the local server answers its
// requests. Most tests first fix what the server says, either with scripted replies or by changing
// the account, then open the panel, wait for the replies and look at the screen, the player's data
// in PD, or the server's account. The order matters, because the panel reads the list of
// activities when it opens: a reply scripted later only affects later requests. At the end, a
// second fixture without the game asks the server directly and moves its clock by weeks, to check
// which activities run and how rankings end.
class ActivityCentre : public LoggedIn {
protected:
    ActivityCentre() { PM.phoneType = Parameters::package("huawei"); }
    // Replaces the server's answer to one link with a fixed body. Tests call it again for the same
    // link when the server's state is supposed to have changed, for example after a purchase.
    void scriptReply(const char* link, const Json& reply) {
        app.runOnServer(
            [&](LocalServer& server) { server.script(link, {.action = ServerScript::Action::reply, .body = reply}); });
    }
    // Makes the server run activities of these kinds. For those below 0, it lists them as closed. Their pages get no
    // data.
    void runActivities(std::vector<int> types) {
        // These links get an error code, so that a test about tabs doesn't depend on what a page
        // contains. A test that needs another answer from one of them must script it after calling
        // runActivities(), as the one for ended activities does.
        for (const char* page :
             {"activityzx_exchange2", "activityzx_sign2", "activityzx_task2", "cumulative_recharge_page"})
            scriptReply(page, {{"code", 1}});
        Json activities = Json::list();
        // The id is 100 plus the kind, and tests rely on this: kind 13 gets the id 113. The entry
        // for -8 has the id 108 and the kind 8, but its switch is off.
        for (int type : types)
            activities.push({{"activity_id", 100 + std::abs(type)},
                             {"actType", std::abs(type)},
                             {"title", "活动" + std::to_string(std::abs(type))},
                             {"switch", type > 0}});
        scriptReply("activity_activity_list", {{"code", 0}, {"data", {{"temporaryActivities", activities}}}});
        // Must be set again after this call if a test wants the player's own event.
        PD::activityData.onoff = false;  // the player has no event of his own either
    }
    void open(const Json& para = {}) {
        // An open centre is removed first, so that the lookups by name below find the new panel
        // and its tabs are built from the current list.
        if (centre()) centre()->remove();
        Panels::open("ActCenterPanel", para);
        driver.wait(1);
    }
    // Null while the panel is closed, which open() uses to tell whether there is something to
    // remove.
    Node* centre() { return MainScene::root()->find("ActCenterPanel").get(); }
    std::vector<std::string> tabTitles() {
        std::vector<std::string> titles;
        // The tabs are numbered from 1 without gaps, so the first number that isn't found ends the
        // loop. With no tabs at all, the result is empty.
        for (int i = 1; Node* tab = MainScene::root()->find("scroll_left/tab_" + std::to_string(i)); ++i)
            titles.push_back(tab->find<Text>("dian/name")->text());
        return titles;
    }
    // Returns the number of the first tab whose selection mark is visible, counted from 1 like the
    // node names, or 0 if there is none.
    int chosenTab() {
        for (int i = 1; Node* tab = MainScene::root()->find("scroll_left/tab_" + std::to_string(i)); ++i)
            if (tab->child("sel")->visible()) return i;
        return 0;
    }
    // The game and the account use different names: the game's coin is the account's gold. The
    // wallet's own entry "coin" is something else and isn't compared here.
    void expectSameBalance() {
        EXPECT_EQ(PD::user.diamond, account()["wallet"]["diamonds"].number());
        EXPECT_EQ(PD::user.coin, account()["wallet"]["gold"].number());
    }
    // One claim can show several reward windows in a row, so this confirms them until no button is
    // left. The first wait gives the reply and the window time to appear.
    void closeRewards() {
        driver.wait(2);
        while (driver.shown("sureBtn")) {
            tap("sureBtn");
            driver.wait(1);
        }
    }
};

TEST_F(ActivityCentre, ListsTabsInTheServersOrder) {
    const std::string goldDraw = "伊甸园", dress = "装扮奖励", timeShop = "时光商店";
    const struct {
        std::vector<int> types;
        std::vector<std::string> tabs;
    } kCases[] = {
        {{}, {goldDraw, dress}},
        {{1, 16}, {"活动1", "活动16", goldDraw, dress}},
        // The time shop has a single tab, in the place of its last kind.
        {{13, 8, 15}, {"活动8", timeShop, goldDraw, dress}},
        {{12, -8, 21, 99}, {"活动21", goldDraw, dress}},  // no tab for packs, closed activities and unknown kinds
    };
    // Each case replaces the whole list and opens a new panel, so no tabs are left over from the
    // case before. Without a requested kind, the first tab must be the chosen one.
    for (const auto& test : kCases) {
        runActivities(test.types);
        open();
        EXPECT_EQ(tabTitles(), test.tabs);
        EXPECT_EQ(chosenTab(), 1);
    }
    // The list of the last case still applies. The server has switched the packs on there, but the
    // game must keep the entry and turn it off. The entry has to exist, as the pointer is used
    // directly.
    EXPECT_FALSE(PD::getActivityByTypeData2(ActKind::timePacks)->onoff);
}

TEST_F(ActivityCentre, ShowsAHintForActivitiesWithoutAPage) {
    runActivities({ActKind::costDaily, 6});  // 6 has no page
    open();
    EXPECT_FALSE(driver.shown("empty"));
    // The hint must be hidden on the first tab, which has a page, and appear only with the choice
    // of the second.
    tap("scroll_left/tab_2/touch");
    EXPECT_TRUE(driver.shown("empty"));
}

TEST_F(ActivityCentre, OpensAtTheRequestedActivity) {
    // The four running kinds take the tabs 1 to 4, so the gold draw follows as tab 5 and the dress
    // value as tab 6. The ranking does have a tab, the fourth, but a request for it falls back to
    // tab 1, just as one for a kind that isn't running.
    runActivities({ActKind::costDaily, ActKind::timeCabin, ActKind::skinBlack, ActKind::rankCloud});
    // Not running: the turntable. Never chosen: the ranking.
    for (auto [type, tab] : {std::pair{ActKind::goldDraw, 5},
                             {ActKind::dressValue, 6},
                             {ActKind::timeCabin, 2},
                             {ActKind::skinBlack, 3},
                             {ActKind::turntable, 1},
                             {ActKind::rankCloud, 1}}) {
        open({{"selType", type}});
        EXPECT_EQ(chosenTab(), tab) << type;
    }
}

TEST_F(ActivityCentre, KeepsTheOpenTabInViewWhenTheTabsAreRebuilt) {
    // With seven running activities before them, the last two tabs lie far down the list. The taps
    // on them therefore also check that the list has scrolled to the open tab.
    runActivities({2, 3, 4, 5, 8, 9, 21});  // the gold draw has tab 8, the dress value tab 9
    open({{"selType", ActKind::dressValue}});
    EXPECT_EQ(play("tap scroll_left/tab_9/touch"), "");
    Events::dispatch(TM::NEW_DAY);
    driver.wait(1);
    EXPECT_EQ(chosenTab(), 9);
    EXPECT_EQ(play("tap scroll_left/tab_9/touch"), "");
    EXPECT_EQ(play("tap scroll_left/tab_8/touch"), "");
    // The panel was opened with a request for the dress value, and the player has since tapped the
    // gold draw. The second rebuild must follow his choice and not go back to the request.
    Events::dispatch(TM::NEW_DAY);
    driver.wait(1);
    // Tab numbers start at 1 and the titles at 0, hence the subtraction. If no tab were chosen,
    // the index would wrap around to a huge number and at() would throw.
    EXPECT_EQ(tabTitles().at(size_t(chosenTab()) - 1), "伊甸园") << "the player has chosen this tab";
}

TEST_F(ActivityCentre, RemovesTheTabsOfEndedActivities) {
    runActivities({ActKind::costDaily, ActKind::costAll});
    // Comes after runActivities(), which has given the same link another answer. Both activities
    // load their page from this link, so both turn out to have ended.
    scriptReply("cumulative_recharge_page", {{"code", ReplyCode::eventOver}, {"message", "活动已结束"}});
    open();
    driver.wait(2);  // after the first page, the next one opens, whose activity has ended, too
    // Of the four tabs, only the gold draw and the dress value are left, and the first of them is
    // chosen.
    EXPECT_EQ(tabTitles().size(), 2u);
    EXPECT_EQ(chosenTab(), 1);
}

TEST_F(ActivityCentre, OffersToLoadAPageAgainAfterAFailure) {
    // The fault stays in force until "clear", so the page can't recover by itself before the check
    // for the missing button.
    play("fail edenParkMain");
    open({{"selType", ActKind::goldDraw}});
    driver.wait(1);
    EXPECT_FALSE(driver.shown("btn_ten"));
    play("clear");
    tap("again/btn_go");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("btn_ten"));
    EXPECT_FALSE(driver.shown("again"));

    // A page's own button can load the data, too.
    play("account allEvents true");
    play("fail time_shop_index");
    open({{"selType", ActKind::timeCabin}});
    driver.wait(1);
    EXPECT_TRUE(driver.shown("again"));
    play("clear");
    // This is the page's own button and not the one in the hint. The hint must vanish all the same
    // once the data is there.
    tap("refresh");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("TimeCabinPanel/cell_0"));
    EXPECT_FALSE(driver.shown("again"));
}

TEST_F(ActivityCentre, AppearsWithItsTabsOrAfterHalfASecond) {
    constexpr int kOpaque = 255;
    // The two requests fail, arrive after 0.2 seconds, which is within the half second, or after 3
    // seconds, which is far beyond it. The parts are joined to a command such as "delay
    // limited_activity_tips 0.2".
    for (const auto& [fault, delay] : {std::pair{"fail ", ""}, {"delay ", " 0.2"}, {"delay ", " 3"}}) {
        SCOPED_TRACE(std::string(fault) + delay);
        if (centre()) centre()->remove();
        for (const char* link : {"limited_activity_tips", "activity_activity_list"})
            ASSERT_EQ(play(std::string(fault) + link + delay), "");
        Panels::open("ActCenterPanel");
        // The opacity is read from the panel's first child, which is the part that fades in, not
        // from the panel itself.
        const Node& view = *centre()->children().front();
        // Checks in small steps that the player never sees a centre without tabs during the first
        // half second: it is either fully transparent or already has them.
        for (double seconds = 0; seconds < 0.5; seconds += 0.05, driver.wait(0.05))
            EXPECT_TRUE(view.opacity() == 0 || !tabTitles().empty()) << seconds;
        // By now the half second is over, so the centre must be visible even in the case whose
        // replies take 3 seconds.
        driver.wait(0.3);
        EXPECT_EQ(view.opacity(), kOpaque);
        // Long enough for the slowest replies. Tabs must exist in the end in each case, and their
        // late arrival must not hide the centre again.
        driver.wait(3);
        EXPECT_FALSE(tabTitles().empty());
        EXPECT_EQ(view.opacity(), kOpaque);
    }
}

TEST_F(ActivityCentre, SharesItsRedDotsWithTheHall) {
    runActivities({ActKind::payDaily, ActKind::costDaily, ActKind::rewardLadders, ActKind::costAll});
    // The keys are activity ids, 100 plus the kind, and each list has one flag for each of the
    // page's own tabs. A single true is enough: 117 has false, true, false and still gets its dot.
    const Json dots{
        {"108", Json::list({true})}, {"109", Json::list({false})}, {"117", Json::list({false, true, false})}};
    scriptReply("limited_activity_tips",
                {{"data", {{"carnivalSeasonTips", {{"6", Json::list({true})}, {"5", dots}}}}}});
    // Starts as true, so that the check for false below fails if the centre sends no event at all.
    bool hallDot = true;
    Events::listen(MainScene::root(), TM::UPDATE_ACTCENTER, [&](const Event& event) { hallDot = event.value.flag(); });
    open();
    EXPECT_TRUE(driver.shown("scroll_left/tab_2/redpoint"));  // for spending; the hall doesn't show this dot
    EXPECT_TRUE(driver.shown("scroll_left/tab_3/redpoint"));  // for one of the page's own tabs
    for (const char* tab : {"tab_1", "tab_4"})
        EXPECT_FALSE(driver.shown(std::string("scroll_left/") + tab + "/redpoint"));
    EXPECT_FALSE(hallDot);
    // A page reports its dot with this event. Here it lights the first tab, that of the daily
    // recharge, and this time the hall has to show it, too.
    Events::dispatch(TM::UPDATE_ACTCENTER_REDPOINT, Json{{"index", 4}, {"show", true}});
    EXPECT_TRUE(driver.shown("scroll_left/tab_1/redpoint"));
    EXPECT_TRUE(hallDot);
    tap("closeBtn");
    driver.wait(0.1);
    // After closing, the dot must remain in the shared data, filed under the activity's id 102 in
    // group 5. No entry under the bare kind, 2, may appear.
    EXPECT_TRUE(PD::activityTips["5"]["102"][0].flag());
    EXPECT_FALSE(PD::activityTips.has("2"));
    EXPECT_TRUE(PD::activityTips["6"][0].flag());  // the dot of the season pass is kept
}

// The limited-time event may also be the player's own, which the server sends at the login. It has other links, without
// a 2, and their requests name no activity.
TEST_F(ActivityCentre, ListsThePlayersOwnEventFirstUntilItEnds) {
    runActivities({ActKind::costDaily});
    // Comes after runActivities(), which switches the player's own event off.
    PD::setActivityData({{"switch", true},
                         {"title", "小蛇集市"},
                         {"actId", 7},
                         {"coinName", "雪花币"},
                         {"startTime", "12月20日"},
                         {"endTime", "12月31日"}});
    open();
    EXPECT_EQ(tabTitles(), (std::vector<std::string>{"小蛇集市", "活动8", "伊甸园", "装扮奖励"}));
    EXPECT_EQ(play("expect text TimeActivityPanel/time *12月20日~12月31日"), "");
    tap("TimeActivityPanel/tab_2");
    driver.wait(1);
    // Drops the lines sent so far, so that the count below covers only the claim.
    app.sent();
    tap("cell_0/wcBtn");
    driver.wait(1);
    const auto sent = app.sent();
    EXPECT_EQ(std::ranges::count_if(sent,
                                    [](const std::string& line) {
                                        // The space after the link excludes longer names that
                                        // begin the same way, such as one with a 2 at the end.
                                        return line.starts_with("link activityzx_sign_get ") &&
                                               line.find("actId") == std::string::npos;
                                    }),
              1);
    closeRewards();
    // Both links have to report the end before the tap, because the tap makes the page load its
    // data again. Only then may the event's tab disappear, leaving three of the four.
    scriptReply("activityzx_task", {{"code", ReplyCode::eventOver}, {"message", "活动已结束"}});
    scriptReply("activityzx_exchange", {{"code", ReplyCode::eventOver}, {"message", "活动已结束"}});
    tap("TimeActivityPanel/tab_1");
    driver.wait(2);
    EXPECT_EQ(tabTitles().size(), 3u);
    runActivities({ActKind::limited, ActKind::costDaily});  // an event in the server's list replaces it
    // runActivities() has just switched the player's own event off. It is switched on again so
    // that both events exist, and the one from the server's list must win the first place.
    PD::activityData.onoff = true;
    open();
    EXPECT_EQ(tabTitles()[0], "活动1");
}

TEST_F(ActivityCentre, GoldDrawPaysTheSameInTheGameAndOnTheServer) {
    open({{"selType", ActKind::goldDraw}});
    // The draws run one after another on the same page, so a wrong amount from one of them would
    // also show in the comparisons after the next.
    for (const char* button : {"btn_free", "btn_ten", "btn_one"}) {
        tap(button);
        driver.wait(3);
        tap("AwardPanel/btn_close");
        driver.wait(0.7);
        expectSameBalance();
        EXPECT_EQ(driver.text("EdenParkPanel/coin"), PD::user.coin_str);
    }
    // The gold is credited even if the page has closed.
    tap("btn_one");
    // Just long enough to send the request. The panel is removed while the reply is still on its
    // way.
    driver.wait(0.02);
    MainScene::root()->find("ActCenterPanel")->remove();
    driver.wait(2);
    expectSameBalance();
}

TEST_F(ActivityCentre, TimeShopSellsPiecesUntilTheSetIsComplete) {
    runActivities({ActKind::timeSkins});
    // The id that runActivities() gives to the time skins, 100 plus their kind 13.
    const int64_t activityId = 113;
    // The player has 7 of the 10 pieces needed, so 3 are missing. At 5 diamonds each, they cost
    // 15, the price expected throughout this test.
    Json offer{{"gid", 1},         {"id", 2},   {"sellType", 0}, {"debris", 1002}, {"debrisOwn", 7},
               {"unlockNeed", 10}, {"type", 1}, {"price", 5},    {"dressNum", 60}};
    // Sends the offer as it is at the time of the call. After each change to the offer it must be
    // called again, or the server keeps listing the old state.
    auto updateOffer = [&] {
        scriptReply("activity_store_list", {{"code", 0}, {"data", {{"list", Json::list({offer})}}}});
    };
    updateOffer();
    const Json pieces{{"code", 0},
                      {"data", {{"gold", 0}, {"diamonds", 0}, {"prop", Json::list({{{"id", 1002}, {"num", 3}}})}}}};
    open();
    tap("TimeShopPanel/cell_0/touch");
    driver.wait(1);
    EXPECT_EQ(play("type count/number 99"), "");
    EXPECT_EQ(play("expect text btn_buy/price 15"), "");  // limited to the 3 missing pieces as soon as it is typed
    // The button for more must respect the same limit as typing: five taps at the number 3 leave
    // it at 3.
    for (int i = 0; i < 5; ++i) tap("count/more");
    EXPECT_EQ(play("expect text btn_buy/price 15"), "");
    const double before = PD::user.diamond;
    // A refused purchase must cost nothing and leave the window open for another attempt.
    scriptReply("activity_store_buy", {{"code", 7}, {"message", "稍后再试"}});
    tap("TimeShopBuyDetailPanel/btn_buy");
    driver.wait(1);
    EXPECT_EQ(play("expect text btn_buy/price 15"), "");  // the chosen number stays
    EXPECT_EQ(PD::user.diamond, before);
    scriptReply("activity_store_buy", pieces);
    app.sent();
    tap("TimeShopBuyDetailPanel/btn_buy");
    // The server now lists the set as complete, 7 + 3 = 10. This happens before the reply is
    // awaited, so that the page finds the new number when it loads the offers again.
    offer.set("debrisOwn", 10);
    updateOffer();
    EXPECT_EQ(play("expect sent activity_store_buy*\"actId\":" + std::to_string(activityId) + "*\"num\":3"), "");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("TimeShopBuyDetailPanel"));  // until the player has closed the reward
    closeRewards();
    // Exactly one purchase of 3 pieces for 5 diamonds each is taken off, although the button was
    // tapped twice, since the first attempt was refused.
    EXPECT_EQ(PD::user.diamond, before - 15);
    EXPECT_FALSE(driver.shown("TimeShopBuyDetailPanel"));
    tap("TimeShopPanel/cell_0/touch");
    driver.wait(0.5);
    EXPECT_FALSE(driver.shown("TimeShopBuyDetailPanel"));  // only a toast: the set is complete
}

TEST_F(ActivityCentre, TimeShopReloadsAfterALostReply) {
    runActivities({ActKind::timeSkins, ActKind::timeEffects});
    // This offer is sold as a whole and not in pieces, so its status tells whether the player has
    // it: 0 before the purchase and 1 after it.
    Json offer{{"gid", 1}, {"id", 2}, {"sellType", 1}, {"status", 0}, {"type", 1}, {"price", 5}};
    auto updateOffer = [&] {
        scriptReply("activity_store_list", {{"code", 0}, {"data", {{"list", Json::list({offer})}}}});
    };
    updateOffer();
    open();
    EXPECT_TRUE(driver.shown("tabItem_3"));
    EXPECT_FALSE(driver.shown("tabItem_4"));  // the shop for pendants isn't running
    tap("TimeShopPanel/cell_0/touch");
    driver.wait(1);
    // The server gets the request but its reply never arrives, so the game can't know whether the
    // purchase worked. Only loading the offers again can tell.
    play("lose activity_store_buy");
    tap("TimeShopBuyDetailPanel/btn_buy");
    offer.set("status", 1);
    updateOffer();
    // Leaves time for the game to give up waiting for the reply and to load the list, which by now
    // shows the offer as bought.
    driver.wait(20);
    EXPECT_FALSE(driver.shown("TimeShopBuyDetailPanel"));
    EXPECT_TRUE(driver.shown("TimeShopPanel/cell_0/taken"));
    // With the list of the second shop failing, there is nothing new to draw. The old cells must
    // go nevertheless, or the player could buy from the wrong shop.
    play("fail activity_store_list");
    tap("tabItem_3");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("TimeShopPanel/cell_0"));  // the offers of the first shop disappear
}

TEST_F(ActivityCentre, NightMarketsKeepTheirOrderAfterALostReply) {
    playAll({"account allEvents true", "account wallet.diamonds 5000"});
    struct {
        int market;
        const char *link, *stall, *button;
    } cases[] = {{ActKind::themedShop, "ni_activity_shop_buy", "cell_0", "btn_diamonds"},
                 {ActKind::themedShop, "pay", "cell_1", "btn_money"},  // the first stall is now at the end
                 {ActKind::timeBlackShop, "history_black_shop_buy", "cell_0", "btn_diamonds"}};
    // The first two cases use the same market, and the purchase of the first is still in the
    // account when the second begins.
    for (const auto& test : cases) {
        SCOPED_TRACE(test.link);
        app.runOnServer([&](LocalServer& server) {
            server.script(test.link, {ServerScript::Action::lose, {}, 0, -1});
        });
        open({{"selType", test.market}});
        driver.wait(1);
        // The title is noted before the purchase. Comparing it afterwards shows that the sold-out
        // stall has stayed in its place while the page was open, instead of moving to the end as
        // it does on the next opening.
        const std::string stall = test.stall, title = driver.text(stall + "/title");
        tap(stall + "/" + test.button);
        driver.wait(10);
        EXPECT_EQ(driver.text(stall + "/title"), title);
        EXPECT_TRUE(driver.shown(stall + "/soldOut"));
    }
}

TEST_F(ActivityCentre, NightMarketCountsARepeatedReplyOnce) {
    // The first tap buys the item, but its reply is lost. The tap after "clear" gets the answer to
    // that same purchase again, so the count must be 1 of 2 and not 2 of 2.
    playAll({"account allEvents true", R"(open ActCenterPanel {"selType": 19})", "wait 1", "lose ni_activity_shop_buy",
             "tap cell_3/btn_diamonds", "wait 10", "clear", "tap cell_3/btn_diamonds"});
    driver.wait(0.3);
    EXPECT_EQ(driver.text("cell_3/limit/count"), "1/2");
}

TEST_F(ActivityCentre, ShowsBoughtBlueKeysWithoutLoadingThePageAgain) {
    playAll({"account allEvents true", "account recharge.total 598", "account wallet.diamonds 5000",
             R"(open ActCenterPanel {"selType": 23})", "wait 2", "tap corner/blue/btn_add", "wait 1"});
    // Starts a new count, so that the requests from opening the page don't appear in the check
    // below.
    countSent();
    tap("buyBtn");
    closeRewards();
    EXPECT_EQ(driver.text("corner/blue/count"), "1");
    // The new number must come from the reply to the purchase alone, without another request for
    // the page.
    EXPECT_EQ(countSent()["link space_time_box"], 0);
    ASSERT_EQ(play("lose space_time_box_exchange"), "");
    tap("buyBtn");
    driver.wait(20);
    EXPECT_EQ(driver.text("corner/blue/count"), "2");  // after a lost reply, the page loads the number
    expectSameBalance();
}

TEST_F(ActivityCentre, ShowsPaidTimeCoinsAfterALostReply) {
    change([](Json& account) { account.set("allEvents", true); });
    // The payment itself reaches the server. The coins must appear on the page although the game
    // gets no reply to it.
    app.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::lose, {}, 0, -1}); });
    open({{"selType", ActKind::timeCabin}});
    tap("corner/coin/btn_add");
    driver.wait(1);
    tap("item1/buyBtn");
    driver.wait(5);
    EXPECT_EQ(play("expect text corner/coin/count 65"), "");
}

// The phone still has the first order, and doesn't take money again. The account already contains the goods.
TEST_F(ActivityCentre, CountsGoodsOnceIfThePurchaseIsRepeatedAfterALostReply) {
    change([](Json& account) { account.set("allEvents", true); });
    app.runOnServer([](LocalServer& server) { server.script("pay", {ServerScript::Action::lose, {}, 0, 3}); });
    open({{"selType", ActKind::timeBlackShop}});
    driver.wait(1);
    // The second round taps the same offer again. The balance is compared after each round, as
    // goods counted twice in the game would only show after the repetition.
    for (int i = 0; i < 2; ++i) {
        tap("cell_3/btn_money");
        driver.wait(6);
        expectSameBalance();
    }
}

TEST_F(ActivityCentre, SkinMarketKeepsTheChosenPack) {
    // All packs share the id and the price and differ only in their skin, so the id alone can't
    // tell which of them was chosen.
    auto sell = [this](std::vector<int> skins) {
        Json packs = Json::list();
        for (int skin : skins) packs.push({{"id", 511}, {"price", 68}, {"prop", Json::list({{{"id", skin}}})}});
        scriptReply("Skin_black_getActInfo", {{"code", 0}, {"data", {{"shop", packs}}}});
    };
    auto buy = [this] {
        tap("btn_buy");
        driver.wait(3);
        closeRewards();
    };
    sell({3, 14, 213});
    // The third pack is chosen, and the payment for it fails. The choice must then still be on the
    // third.
    playAll(
        {"account allEvents true", R"(open ActCenterPanel {"selType": 25})", "wait 2", "tap skinSel/3/no", "fail pay"});
    buy();
    EXPECT_TRUE(driver.shown("skinSel/3/have"));
    play("clear");
    // The list shrinks to two packs before the next purchase, so the third position no longer
    // exists and the choice must move to the second, now the last.
    sell({3, 14});
    buy();
    EXPECT_TRUE(driver.shown("skinSel/2/have"));
    // With nothing left to sell, the page must show its hint and hide both the skin and the
    // button.
    sell({});
    buy();
    EXPECT_TRUE(driver.shown("SkinblackPanel/empty"));
    EXPECT_FALSE(driver.shown("SkinblackPanel/skin") || driver.shown("btn_buy"));
}

TEST_F(ActivityCentre, PaysEachRechargeRewardOnce) {
    // The recharges are filed under the number of the day in UTC+8. At 17:00 UTC, adding 8 hours
    // passes midnight, so the payment already belongs to the next day.
    change([](Json& account) {
        account.set("allEvents", true);
        account.ensure("recharge")
            .ensure("days")
            .ensure(std::to_string((Clock::millis() + 8 * 3600'000) / 86400'000))  // today
            .set("all", 30)
            .set("most", 18);
    });
    // Opens the centre to bring the game's list of activities up to date, then requests the page
    // itself and collects the state of each step. The result is empty if the kind isn't running.
    // In the states, 0 is a step not reached, 2 one that can be claimed and 1 one already claimed.
    auto stepStates = [&](int type) {
        Json states = Json::list();
        open();
        const Activity* activity = PD::getActivityByTypeData2(type);
        if (!activity) return states;
        Json data;
        Machine::requestMsg("cumulative_recharge_page", {{"actId", activity->activity_id}},
                            [&](const Reply& reply) { data = reply.data(); });
        // The callback writes to a local variable, so the reply has to arrive during this wait,
        // before the function returns.
        driver.wait(1);
        for (const Json& row : data["list"]) states.push(row["state"]);
        return states;
    };
    // The player has paid 30 yuan today, which reaches the steps 6 and 30. The largest payment was 18.
    EXPECT_EQ(stepStates(ActKind::payDaily), Json::list({2, 2, 0, 0}));
    // This kind counts the largest single payment and not the sum, so 18 reaches only the first
    // step although 30 were paid in all.
    EXPECT_EQ(stepStates(ActKind::payOnceDaily), Json::list({2, 0, 0}));
    const int64_t id = PD::getActivityByTypeData2(ActKind::payDaily)->activity_id;
    int paid = 0;
    // Claims the step of 6 yuan twice. Only one claim may succeed, and afterwards that step alone
    // changes from 2 to 1, while the step of 30 can still be claimed.
    for (int i = 0; i < 2; ++i) {
        Machine::requestMsg("cumulative_recharge_reward", {{"actId", id}, {"amount", 6}},
                            [&](const Reply& reply) { paid += reply.ok(); });
        driver.wait(1);
    }
    EXPECT_EQ(paid, 1);
    EXPECT_EQ(stepStates(ActKind::payDaily), Json::list({1, 2, 0, 0}));
}

TEST_F(ActivityCentre, SettlesTheLastRoundWhenTheNextBegins) {
    const size_t mailCount = account()["mails"].size();
    // Gives the player coins and progress from rounds that are over, and a ranking score whose
    // week ended a day ago.
    change([](Json& record) {
        record.ensure("wallet").set("coin", 20);
        record.ensure("bag").set("51", 30);
        record.ensure("events").set("1", {{"id", 1}, {"signed", 9}}).set("21", {{"id", 1}});
        record.ensure("events").set("22", {{"id", 1}, {"score", 99999}, {"until", Clock::millis() - 86400'000}});
    });
    // The first request settles the old rounds. The second must find nothing more to settle: the
    // coins stay at 0 and there are still exactly three new mails.
    for (int i = 0; i < 2; ++i) {
        Machine::requestMsg("userInfo", {});
        driver.wait(1);
        EXPECT_EQ(account()["wallet"]["coin"].integer(), 0);
        EXPECT_EQ(account()["bag"]["51"].integer(), 0);
        // Gold for both kinds of coins, and the prize for the first place of the ranking.
        EXPECT_EQ(account()["mails"].size(), mailCount + 3);
    }
    // The progress of the old round must not carry over into the new one.
    EXPECT_NE(account()["events"]["1"]["signed"].integer(), 9);
}

struct ActivityCalendar : ServerFixture {
    // Collects the kinds that run at the server's present time. The kinds sold in the time shop
    // count as one, so 13 and 15 together add a single entry, and the player's own event from the
    // login data counts as kind 1.
    std::set<int64_t> running() {
        std::set<int64_t> types;
        const Json activities = ask("activity_activity_list");
        for (const Json& event : activities["data"]["temporaryActivities"]) {
            const int64_t type = event["actType"].integer();
            const bool inTimeShop = type >= ActKind::timeSkins && type <= ActKind::timePendants;
            types.insert(inTimeShop ? int64_t(ActKind::timeShop) : type);
        }
        if (ask("userInfo")["data"]["carnivalSeason"]["switch"].flag()) types.insert(1);
        return types;
    }
};
TEST_F(ActivityCalendar, RunsAFewActivitiesAndChangesThemEachWeek) {
    ask("userInfo");
    std::set<int64_t> before, seen;
    for (int week = 0; week < 8; ++week, now += 7 * kDay) {
        const auto types = running();
        EXPECT_GE(types.size(), 5u) << week;
        EXPECT_LE(types.size(), 6u) << week;
        // This week must bring at least one kind that last week didn't have. In the first week,
        // the set before is empty, so the check passes.
        EXPECT_FALSE(std::ranges::includes(before, types)) << week;
        seen.insert(types.begin(), types.end());
        before = types;
        // The same week is now seen by a newcomer. He may have fewer activities, but not none.
        account().set("veteran", false).ensure("history").set("days", 1);
        EXPECT_FALSE(running().empty()) << week;  // on a newcomer's first day
        account().ensure("history").set("days", 14);
        EXPECT_EQ(running(), types) << week;  // after two weeks, he has all activities
        account().set("veteran", true);
    }
    // Over the eight weeks, each of the 21 kinds must have had its turn.
    EXPECT_EQ(seen.size(), 21u);
}

// Computer players never recharge so much that a player needs more than the smallest pack for a place before them.
TEST_F(ActivityCalendar, RanksPlayersByTheirRechargesUntilTheWeekEnds) {
    const std::string first = "100001", second = "100002";
    constexpr int kSmallestPack = 1;
    // The ranking doesn't run every week, so this moves on to the first week in which it answers
    // without an error.
    for (int week = 0; week < 8 && ask("recharge_rank_rank")["code"] != 0; ++week) now += 7 * kDay;
    for (const auto& [player, order] : {std::pair{first, "1"}, {first, "2"}, {second, "3"}})
        ask("pay", {{"productId", kSmallestPack}, {"orderId", order}}, player);
    const Json board = ask("recharge_rank_rank", Json::object(), second)["data"];
    EXPECT_EQ(board["rank"], 2);
    // The list starts at 0, so the entry for the second place has the index 1. Its score must be
    // the player's own.
    EXPECT_EQ(board["list"][1]["score"], board["score"]);
    // Once the week is over, each player requests the activities before his mails, and the mail
    // must name his own place, first or second.
    now += 7 * kDay;
    for (const std::string& player : {first, second}) {
        ask("activity_activity_list", Json::object(), player);
        const std::string mails = ask("mail_index", Json::object(), player).dump();
        EXPECT_NE(mails.find(player == first ? "上周你排在第1名" : "上周你排在第2名"), std::string::npos) << mails;
    }
}
}  // namespace
