// What a window shows comes from the server. Here it doesn't come, for each window that there is.

#include <set>

#include "engine/text/Text.h"
#include "server/Residents.h"
#include "src/base/tables/ReqMg.h"
#include "src/parts/requests/Requests.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "tests/logged_in.h"

namespace {
// These tests withhold, delay or reroute answers from the server, and check that a window then
// offers a card called "again" whose button loads what is missing. Most follow one path: open a
// window and note its words, log in again so that known data is gone, make the answer fail, open
// it once more, retry and compare. The order matters: failures have to be scripted before the
// window opens, and cleared before the retry, or the retry fails as well. The helpers read the
// visible words under the hall's pop-up node and the log of sent requests, which each reading
// empties.
struct FirstLoad : LoggedIn {
    // All that the window says, but for numbers, which move.
    static void read(const Node& node, std::multiset<std::string>& words) {
        // Returning here leaves out the children too, so a visible label inside a hidden parent
        // isn't counted.
        if (!node.visible()) return;
        const auto* text = dynamic_cast<const Text*>(&node);
        // A text with a digit anywhere is dropped, such as "×2" or a countdown, because it may
        // differ between two openings. An empty text has no digit and is kept as a word.
        if (text && text->text().find_first_of("0123456789") == std::string::npos) words.insert(text->text());
        for (const auto& child : node.children()) read(*child, words);
    }
    Node* windows() { return MainScene::panel(MainScene::hall)->child("popPanel"); }
    std::multiset<std::string> words() {
        std::multiset<std::string> all;
        for (const auto& window : windows()->children()) read(*window, all);
        return all;
    }
    // Everything is there again, but for residents, who come and go.
    static void expectAgain(const std::multiset<std::string>& whole, const std::multiset<std::string>& now) {
        // A nickname seen in the first opening may be gone in the second, so a missing word is
        // forgiven if it is the nickname of a resident. The check goes one way and ignores counts:
        // new words in the second opening are fine, and a word that was there twice need only be
        // there once.
        std::set<std::string> residents;
        for (Resident who{1}; who.number <= kResidents; ++who.number) residents.insert(who.nickname());
        for (const std::string& word : whole) EXPECT_TRUE(now.contains(word) || residents.contains(word)) << word;
    }
    void close() {
        // Three rounds with a pause also remove windows that open shortly after others are taken
        // away.
        for (int i = 0; i < 3; ++i) windows()->removeChildren(), driver.wait(0.3);
    }
    // What it has asked the servers for.
    std::set<std::string> asked() {
        // Names come back in the form that scripting a failure takes: a link by its name, a game
        // message as "#" and its number, so a line "game 1119 ..." gives "#1119". Links without an
        // address in the table are left out, and so is game message 1. Call this once for each
        // stretch of play, since the log is empty afterwards.
        std::set<std::string> names;
        for (const std::string& line : house.sent()) {
            std::istringstream parts(line);
            std::string kind, name;
            parts >> kind >> name;
            const LinkRow* link = kind == "link" ? ReqMg::getPlatformCallData(name) : nullptr;
            if (link && !link->url.empty()) names.insert(name);
            if (kind == "game" && name != "1") names.insert("#" + name);
        }
        return names;
    }
};
}  // namespace

TEST_F(FirstLoad, EachWindowThatMissesItOffersToAskAgainAndThenShowsAll) {
    // No windows, those that say in their own way what is missing, and what takes turns or comes once.
    const std::set<std::string> others{"Arena",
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
        // The list above holds exact names, while these two prefixes leave out whole groups of
        // windows.
        if (others.contains(name) || name.starts_with("Skip") || name.starts_with("Finish")) continue;
        close();
        // Throws away what was sent before, so that asked() below names only the requests of this
        // opening.
        house.sent();
        // A window that can't be opened this way answers with an error text and is skipped, not
        // counted as a failure.
        if (!play("open " + name).empty()) continue;
        driver.wait(2.5);
        const auto& open = windows()->children();
        if (!open.empty() && dynamic_cast<ActPage*>(open.front().get())) continue;  // the activity centre has its own
        const auto whole = words();
        const auto links = asked();
        close();
        // Without a request there is nothing to withhold, and without words there is nothing to
        // compare.
        if (links.empty() || whole.empty()) continue;
        play("push login {}");  // what it knows by now is forgotten
        driver.wait(1);
        // The failures are scripted only after the hall is back, so the login itself still gets
        // its normal answers.
        ASSERT_TRUE(reach("hall")) << name;
        driver.wait(2);
        close();
        for (const std::string& link : links) house.script(link, {.action = ServerScript::Action::fail});
        play("open " + name);
        driver.wait(2.5);
        const auto without = words();
        house.clearScripts();
        // Repeated words count each time: with A, A, B before and only B now, two are missing.
        const auto missing =
            std::ranges::count_if(whole, [&](const std::string& word) { return !without.contains(word); });
        if (missing == 0 || without.empty()) continue;  // it needs none of them, or has closed
        EXPECT_TRUE(without.contains("这里还没有加载出来")) << name;
        // A window can have more than one card to retry. The limit of three taps keeps a card that
        // never goes away from looping forever; the comparison below then reports the missing
        // words.
        for (int cards = 0; driver.shown("again") && cards < 3; ++cards) play("tap again/btn_go"), driver.wait(2);
        // expectAgain prints only the missing word, so the trace adds which window it belongs to.
        SCOPED_TRACE(name);
        expectAgain(whole, words());
    }
}

// The same for what is opened in its season, by another window, on another tab or by what the player has.
TEST_F(FirstLoad, SoDoesWhatOthersOpen) {
    // Each case names the one request that will fail and the lines that lead to the place where
    // its answer is shown.
    const struct {
        const char* link;
        std::vector<const char*> way;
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
    // This runs once, and all cases then share the account it leaves, including the followed
    // account and the family joined here.
    playAll({festival, "wait 5", "account allEvents true", R"(account follows ["200002"])",
             R"(neighbour attentionTarget {"oid":"ME"})", "open ApplyFamilyPanel", "wait 1", "type input 慢吞吞",
             "key return", "wait 1", "tap btn_join", "wait 1", "tap ApplyFamilySuccess/btn_ok", "wait 1", "tap sureBtn",
             "wait 1"});
    for (const auto& one : cases) {
        SCOPED_TRACE(one.link);
        // An ASSERT in here leaves only the lambda, not the test, so the case goes on after a line
        // that failed.
        auto open = [&] {
            close();
            ASSERT_EQ(play(festival), "");  // the same minute: others come and go
            for (const char* line : one.way) ASSERT_EQ(play(line), "") << line;
            // A name that starts with "#" is a game message, so "#1119" waits 17 seconds and
            // "rank_reward" waits 2.
            driver.wait(*one.link == '#' ? 17 : 2);  // seconds in which a message may be answered
        };
        open();
        const auto whole = words();
        // A card at this point would mean that the words just noted are not the whole content.
        EXPECT_FALSE(driver.shown("again"));
        // Here the failure is set before the new login, so that data which the login itself asks
        // for is missing too.
        ASSERT_EQ(play("fail " + std::string(one.link)), "");
        play("push login {}");
        driver.wait(1);
        ASSERT_TRUE(reach("hall"));
        driver.wait(2);
        open();
        EXPECT_TRUE(driver.shown("again"));
        house.clearScripts();
        EXPECT_EQ(play("tap again/btn_go"), "");
        driver.wait(2);
        EXPECT_FALSE(driver.shown("again"));
        expectAgain(whole, words());
    }
}

// What is there already stays in view when a later load fails, and what fills the place takes the card away.
TEST_F(FirstLoad, NoCardLiesOverWhatIsKnown) {
    // Each case is a script that ends by expecting the content itself. The first two load data,
    // then let a later load fail. The last two let the first load fail and fill the place by other
    // means: a search, or midnight, which passes two seconds after the clock is set to 23:59:58.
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
        close();
        for (const char* line : lines) ASSERT_EQ(play(line), "") << line;
        EXPECT_FALSE(driver.shown("again")) << lines.front();
        house.clearScripts();
    }
}

TEST_F(FirstLoad, WhatComesAnotherWayTakesTheCardAway) {
    playAll({"fail snake_feed_index", "push login {}", "wait 5", "open SoulSnakePanel", "wait 2",
             "expect text again *重新加载*", "clear"});
    // This asks for the data directly, not by the card's button. The card has to go when the
    // answer arrives, whoever asked.
    AM::getSoulSnakeData();
    driver.wait(1);
    EXPECT_FALSE(driver.shown("again"));
}

TEST_F(FirstLoad, AListThatIsKnownToBeEmptySaysSo) {
    // The login loads both lists as empty, and only then do they start to fail. So the windows
    // open with a known, empty list and a failed newer load, which must not look like a list that
    // never came.
    playAll({R"(reply friendFansList {"code": 0, "data": {"list": []}})",
             R"(reply mail_index {"code": 0, "data": {"list": []}})", "push login {}", "wait 5", "fail friendFansList",
             "fail mail_index", R"(open FriendsPanel {"tab": 2})", "wait 2"});
    EXPECT_TRUE(driver.shown("Panel_2/Image_nullList"));
    EXPECT_FALSE(driver.shown("again"));
    close();
    // The mail request still fails here, as the scripts haven't been cleared.
    playAll({"open MailPanel", "wait 2"});
    EXPECT_FALSE(driver.shown("again"));
}

TEST_F(FirstLoad, WhatOnlyMissesAButtonsWordsAsksForThemByThatButton) {
    // There is no card in this case. The button whose name is missing loads it when tapped, once
    // the failure is cleared.
    playAll({"fail skinThemeList", "push login {}", "wait 5", R"(open SkinShop {"tab": 4})", "wait 1", "clear",
             "tap btn_theme", "wait 1", "expect text btn_theme/name 甜品小镇"});
    playAll({"fail shopList", "push login {}", "wait 5", "open BuyPassPort", "wait 1", "expect text price 重新加载",
             "clear", "tap buyBtn", "wait 1", "expect text price ￥*"});
}

TEST_F(FirstLoad, TheShopsBalanceComesWithItsShelves) {
    // A single tap has to bring both the goods and the balance of 777.
    playAll({"account wallet.colorful 777", "fail colorful_list", "push login {}", "wait 5", "open ShopPanel", "wait 1",
             "clear", "tap 重新加载", "wait 1", "expect text ShopPanel *可换777钻石 777 *"});
}

TEST_F(FirstLoad, EachOfTwoWindowsOneOverTheOtherHasItsOwnCard) {
    for (const char* line :
         {"fail #1401", "fail #1470", "open ApplyFamilyPanel", "wait 17", "open FamilyTaskPanel", "wait 17"})
        EXPECT_EQ(play(line), "");
    EXPECT_EQ(play("expect text FamilyTaskPanel *这里还没有加载出来*"), "");
    // Closing the upper window must leave the card of the lower one in place, because its own
    // message has failed too.
    EXPECT_EQ(play("tap FamilyTaskPanel/btn_close"), "");
    EXPECT_EQ(play("expect text ApplyFamilyPanel *这里还没有加载出来*"), "");
}

TEST_F(FirstLoad, AnAnswerThatComesAfterTheCardTakesItAway) {
    // The answer takes 20 seconds. After 17 the card is up, and after 5 more, at about 22, the
    // answer has come and the goods replace the card without a tap.
    for (const char* line : {"delay #1472 20", "open ItemShopPanel", "wait 17"}) EXPECT_EQ(play(line), "");
    EXPECT_EQ(play("expect text ItemShopPanel *这里还没有加载出来*"), "");
    driver.wait(5);
    EXPECT_EQ(play("expect no again"), "");
    EXPECT_EQ(play("expect text ItemShopPanel *喇叭*"), "");
}
