// Tests windows whose data can't be loaded from the server: they offer to try again.

#include <set>

#include "engine/text/Text.h"
#include "server/Residents.h"
#include "src/base/tables/ReqMg.h"
#include "src/parts/requests/Requests.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "tests/logged_in.h"

namespace {
// Compares what a window shows with and without its data. Tests record the visible texts, let the
// game log in again so that it loads anew, make requests fail, and look for the node "again", the
// card that offers the retry. The scripted faults must be cleared before the tap on btn_go, or the
// retry would fail like the first attempt.
struct LoadWithRetry : LoggedIn {
    // Collects the visible texts, except those with numbers, which may change.
    static void collectTexts(const Node& node, std::multiset<std::string>& texts) {
        // A hidden node ends the descent here, so its children are left out even if they are
        // visible themselves.
        if (!node.visible()) return;
        const auto* text = dynamic_cast<const Text*>(&node);
        // A text like "Level 12" is dropped as a whole, not just its digits. An empty text has no
        // digit and is collected.
        if (text && text->text().find_first_of("0123456789") == std::string::npos) texts.insert(text->text());
        for (const auto& child : node.children()) collectTexts(*child, texts);
    }
    Node* windows() { return MainScene::panel(MainScene::hall)->child("popPanel"); }
    // Walks through all windows that are open, so the result mixes their texts. Call
    // closeWindows() before opening the window under test, or the texts of an older one are
    // recorded too.
    std::multiset<std::string> shownTexts() {
        std::multiset<std::string> texts;
        for (const auto& window : windows()->children()) collectTexts(*window, texts);
        return texts;
    }
    // Expects that all texts are shown again. Residents may come and go.
    static void expectTextsAgain(const std::multiset<std::string>& expected, const std::multiset<std::string>& shown) {
        // A resident's nickname may be missing in the second view, because another resident can
        // stand there by then. So the nicknames of all residents, numbers 1 to kResidents, are
        // excused below.
        std::set<std::string> residents;
        for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
            residents.insert(resident.nickname());
        // Checks presence, not number: a text that was recorded twice passes if it is shown once.
        // Additional texts in the new view are no failure.
        for (const std::string& text : expected) EXPECT_TRUE(shown.contains(text) || residents.contains(text)) << text;
    }
    void closeWindows() {
        // Closing a window can make the game open another one. A window that appears during a wait
        // is removed in the next round.
        for (int i = 0; i < 3; ++i) {
            windows()->removeChildren();
            driver.wait(0.3);
        }
    }
    // Returns the links and messages that the game has sent since the last call.
    std::set<std::string> takeRequests() {
        // The names have the form that app.script() takes as its key, so a test can pass them on
        // to make the same requests fail. Being a set, it holds a repeated request once.
        std::set<std::string> names;
        for (const std::string& line : app.sent()) {
            std::istringstream parts(line);
            std::string kind, name;
            parts >> kind >> name;
            // Lines of other kinds, such as "native", leave this null and are ignored.
            const LinkRow* link = kind == "link" ? ReqMg::getPlatformCallData(name) : nullptr;
            if (link && !link->url.empty()) names.insert(name);
            // Messages to the game server get a # in front: "game 1119 {}" becomes "#1119", which
            // can't be confused with the name of a link.
            if (kind == "game" && name != "1") names.insert("#" + name);
        }
        return names;
    }
};
}  // namespace

// Opens each window twice: first with its data, to learn its texts and requests, then after a new
// login with exactly these requests failing. A window that can't be tested this way is passed over
// with continue, so a new window is covered without being listed here.
TEST_F(LoadWithRetry, EveryWindowOffersARetryAndThenShowsEverything) {
    // These are no windows, report missing data in their own way, or show something else each time.
    const std::set<std::string> skipped{"Arena",
                                        "Classic",
                                        "Gallery",
                                        "DevourMatchingPanel",
                                        "FourHallPanel",
                                        "LimitedSkinLotteryPanel",
                                        "NewYearNoticePanel",
                                        "VipFreeAdPanel",
                                        "snakeCarnivalLogistics"};
    ASSERT_EQ(play("account allEvents true"), "");
    for (const std::string& name : Panels::names()) {
        if (skipped.contains(name) || name.starts_with("Skip") || name.starts_with("Finish")) continue;
        closeWindows();
        // Discards what was sent so far, so that takeRequests() below returns what was sent from
        // the opening on.
        app.sent();
        // play() returns an empty string on success. A window that can't be opened by its name
        // alone is passed over.
        if (!play("open " + name).empty()) continue;
        driver.wait(2.5);
        const auto& open = windows()->children();
        if (!open.empty() && dynamic_cast<ActPage*>(open.front().get())) continue;  // its pages show their own card
        const auto expected = shownTexts();
        const auto requests = takeRequests();
        closeWindows();
        // Without a request nothing can fail, and without texts nothing can be compared.
        if (requests.empty() || expected.empty()) continue;
        play("push login {}");  // makes the game forget the data that it has loaded
        driver.wait(1);
        ASSERT_TRUE(reach("hall")) << name;
        driver.wait(2);
        closeWindows();
        // The faults begin after the login, which needs some of the same requests to reach the
        // hall. Data that the login has already loaded again don't fail here, and the check for
        // missing texts below sorts such windows out.
        for (const std::string& request : requests) app.script(request, {.action = ServerScript::Action::fail});
        play("open " + name);
        driver.wait(2.5);
        const auto afterFailure = shownTexts();
        app.clearScripts();
        // Counts the recorded texts that the failure has removed. Zero means that the window looks
        // complete without these requests.
        const auto missing =
            std::ranges::count_if(expected, [&](const std::string& text) { return !afterFailure.contains(text); });
        if (missing == 0 || afterFailure.empty()) continue;  // the window doesn't need these data, or has closed
        EXPECT_TRUE(afterFailure.contains("这里还没有加载出来")) << name;
        // A window can have several cards, and a tap reloads the part of one. The limit of three
        // ends the loop if a card doesn't go away.
        for (int cards = 0; driver.shown("again") && cards < 3; ++cards) {
            play("tap again/btn_go");
            driver.wait(2);
        }
        SCOPED_TRACE(name);
        expectTextsAgain(expected, shownTexts());
    }
}

// The same for windows that only open from another window, on another tab, or in certain seasons.
TEST_F(LoadWithRetry, WindowsBehindOthersOfferARetry) {
    // The steps lead to the window, and the link is the one request that fails on the way. A link
    // that starts with # is a message to the game server.
    const struct {
        const char* link;
        std::vector<const char*> steps;
    } cases[] = {
        {"achievement_task_list", {"open SocialContactPanel", "wait 1", "tap SocialContactPanel/tab_5"}},
        {"establish_relation_popup", {"open SocialContactPanel", "wait 1", "tap bar/tab2", "wait 1", "tap btn_build"}},
        {"rank_reward", {R"(open RankPanel {"board": 5})", "wait 1", "tap whBtn"}},
        {"txz_levelreward_list", {"open TXZBuyLevel"}},
        {"snake_feed_food_access", {"open SoulSnakePanel", "wait 1", "tap btn_feed"}},
        {"time_coins", {R"(open ActCenterPanel {"selType": 21})", "wait 1", "tap corner/coin"}},
        {"time_shop_stock", {R"(open ActCenterPanel {"selType": 21})", "wait 1", "tap cell_2/touch"}},
        {"#1119", {"open FamilyInvitePanel"}},
        {"head_portrait_list", {"open ChangeHeadPanel"}},
        {"headBoxList", {R"(open ChangeHeadPanel {"tab": 2})"}},
        {"zq_task", {"open MoonActivityPanel"}}};
    const char* festival = R"(clock "2026-09-14 10:00:00")";
    // Runs once for all cases, which build on the state it leaves behind. The clock is set first,
    // because the steps that follow depend on the date.
    playAll({festival, "wait 5", "account allEvents true", R"(account follows ["200002"])",
             R"(neighbour attentionTarget {"oid":"ME"})", "open ApplyFamilyPanel", "wait 1", "type input 慢吞吞",
             "key return", "wait 1", "tap btn_join", "wait 1", "tap ApplyFamilySuccess/btn_ok", "wait 1", "tap sureBtn",
             "wait 1"});
    for (const auto& c : cases) {
        SCOPED_TRACE(c.link);
        // An ASSERT in a lambda leaves the lambda, not the test. After a failed step the remaining
        // steps are skipped, but the checks below still run.
        auto open = [&] {
            closeWindows();
            ASSERT_EQ(play(festival), "");  // at the same time as before, when the same residents are there
            for (const char* step : c.steps) ASSERT_EQ(play(step), "") << step;
            driver.wait(*c.link == '#' ? 17 : 2);  // longer than the timeout of messages, which begin with #
        };
        open();
        const auto expected = shownTexts();
        EXPECT_FALSE(driver.shown("again"));
        // Here the fault is set before the login, unlike in the test above. The login itself
        // requests some of these links, for example headBoxList, and would otherwise load the data
        // before the window opens.
        ASSERT_EQ(play("fail " + std::string(c.link)), "");
        play("push login {}");
        driver.wait(1);
        ASSERT_TRUE(reach("hall"));
        driver.wait(2);
        open();
        EXPECT_TRUE(driver.shown("again"));
        app.clearScripts();
        EXPECT_EQ(play("tap again/btn_go"), "");
        driver.wait(2);
        EXPECT_FALSE(driver.shown("again"));
        expectTextsAgain(expected, shownTexts());
    }
}

// If later requests fail, loaded data stay in view. If the data arrive in another way, the card disappears.
TEST_F(LoadWithRetry, ShowsNoCardOverLoadedData) {
    // The cases run one after another in the same game. In the third one #1401 keeps failing, and
    // the search for a name brings the data instead. In the last one the clock passes midnight two
    // seconds into the wait of 40.
    const std::vector<const char*> cases[] = {
        {"open LuckyXunbaoPanel", "wait 1", "tap Button_close", "fail luck_lottery_index", "open LuckyXunbaoPanel",
         "wait 2", "expect text LuckyXunbaoPanel *再抽*"},
        {R"(reply ucenter_friend_select {"code": 0, "data": {"list": [{"accid": "200002", "nickname": "小蛇0002"}]}})",
         "open UserInfoPanel", "wait 1", "tap UserInfoPanel/tab_5", "wait 1", "tap Image_player_4", "wait 1",
         R"(reply ucenter_set_location {"code": 0})", "fail ucenter_friends", "tap showBtn", "wait 1",
         "expect sent ucenter_friends"},
        {"fail #1401", "open ApplyFamilyPanel", "wait 17", "expect text again *重新加载*", "type input 慢吞吞",
         "key return", "wait 1", "expect text ApplyFamilyPanel *慢吞吞一家*"},
        {"fail skin_lottery_index", "push login {}", "wait 5", "open LimitedSkinLotteryPanel", "wait 1",
         "expect text again *重新加载*", "clear", R"(clock "2026-12-22 23:59:58")", "wait 40",
         "expect text LimitedSkinLotteryPanel *必得*"}};
    for (const auto& lines : cases) {
        closeWindows();
        for (const char* line : lines) ASSERT_EQ(play(line), "") << line;
        EXPECT_FALSE(driver.shown("again")) << lines.front();
        app.clearScripts();
    }
}

TEST_F(LoadWithRetry, RemovesTheCardIfTheDataArriveInAnotherWay) {
    playAll({"fail snake_feed_index", "push login {}", "wait 5", "open SoulSnakePanel", "wait 2",
             "expect text again *重新加载*", "clear"});
    // Requests the data directly, without a tap on the card, which has to notice the arrival by
    // itself.
    AM::getSoulSnakeData();
    driver.wait(1);
    EXPECT_FALSE(driver.shown("again"));
}

TEST_F(LoadWithRetry, ShowsThatALoadedListIsEmpty) {
    // The order matters: the login gets the empty lists, and the requests fail only afterwards. An
    // empty list that was loaded must not look like one that is missing.
    playAll({R"(reply friendFansList {"code": 0, "data": {"list": []}})",
             R"(reply mail_index {"code": 0, "data": {"list": []}})", "push login {}", "wait 5", "fail friendFansList",
             "fail mail_index", R"(open FriendsPanel {"tab": 2})", "wait 2"});
    EXPECT_TRUE(driver.shown("Panel_2/Image_nullList"));
    EXPECT_FALSE(driver.shown("again"));
    closeWindows();
    playAll({"open MailPanel", "wait 2"});
    EXPECT_FALSE(driver.shown("again"));
}

TEST_F(LoadWithRetry, LoadsTheTextOfAButtonWhenItIsTapped) {
    // The fault is over before the tap, so the tap on the button has to start the request. In the
    // second part, the label of the price itself offers the retry.
    playAll({"fail skinThemeList", "push login {}", "wait 5", R"(open SkinShop {"tab": 4})", "wait 1", "clear",
             "tap btn_theme", "wait 1", "expect text btn_theme/name 甜品小镇"});
    playAll({"fail shopList", "push login {}", "wait 5", "open BuyPassPort", "wait 1", "expect text price 重新加载",
             "clear", "tap buyBtn", "wait 1", "expect text price ￥*"});
}

TEST_F(LoadWithRetry, LoadsTheShopsBalanceTogetherWithItsGoods) {
    // 777 is an unusual balance, so finding it twice in the text proves that it was loaded and
    // isn't a default value.
    playAll({"account wallet.colorful 777", "fail colorful_list", "push login {}", "wait 5", "open ShopPanel", "wait 1",
             "clear", "tap 重新加载", "wait 1", "expect text ShopPanel *可换777钻石 777 *"});
}

TEST_F(LoadWithRetry, ShowsOneCardInEachOfTwoWindows) {
    // Both waits of 17 seconds outlast the timeout of messages. The second window covers the
    // first, so its card is checked first and the window closed before the card below is looked
    // for.
    for (const char* line :
         {"fail #1401", "fail #1470", "open ApplyFamilyPanel", "wait 17", "open FamilyTaskPanel", "wait 17"})
        EXPECT_EQ(play(line), "");
    EXPECT_EQ(play("expect text FamilyTaskPanel *这里还没有加载出来*"), "");
    EXPECT_EQ(play("tap FamilyTaskPanel/btn_close"), "");
    EXPECT_EQ(play("expect text ApplyFamilyPanel *这里还没有加载出来*"), "");
}

TEST_F(LoadWithRetry, RemovesTheCardWhenALateAnswerArrives) {
    // The answer comes after 20 seconds, later than the timeout. At 17 seconds the card is there,
    // and at 17 + 5 = 22 the answer has replaced it without a tap.
    for (const char* line : {"delay #1472 20", "open ItemShopPanel", "wait 17"}) EXPECT_EQ(play(line), "");
    EXPECT_EQ(play("expect text ItemShopPanel *这里还没有加载出来*"), "");
    driver.wait(5);
    EXPECT_EQ(play("expect no again"), "");
    EXPECT_EQ(play("expect text ItemShopPanel *喇叭*"), "");
}
