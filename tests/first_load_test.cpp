// What a window shows comes from the server. Here it doesn't come, for each window that there is.

#include <set>

#include "engine/text/Text.h"
#include "src/app/Panel/activityCenter/ActPage.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/ReqMg.h"
#include "tests/logged_in.h"

namespace {
struct FirstLoad : LoggedIn {
    // All that the window says, but for numbers, which move.
    static void read(const Node& node, std::multiset<std::string>& words) {
        if (!node.visible()) return;
        const auto* text = dynamic_cast<const Text*>(&node);
        if (text && text->text().find_first_of("0123456789") == std::string::npos) words.insert(text->text());
        for (const auto& child : node.children()) read(*child, words);
    }
    Node* windows() { return MainScene::panel(MainScene::hall)->child("popPanel"); }
    std::multiset<std::string> words() {
        std::multiset<std::string> all;
        for (const auto& window : windows()->children()) read(*window, all);
        return all;
    }
    void close() {
        for (int i = 0; i < 3; ++i) windows()->removeChildren(), driver.wait(0.3);
    }
    // What it has asked the servers for.
    std::set<std::string> asked() {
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
        if (others.contains(name) || name.starts_with("Skip") || name.starts_with("Finish")) continue;
        close();
        house.sent();
        if (!play("open " + name).empty()) continue;
        driver.wait(2.5);
        const auto& open = windows()->children();
        if (!open.empty() && dynamic_cast<ActPage*>(open.front().get())) continue;  // the activity centre has its own
        const auto whole = words();
        const auto links = asked();
        close();
        if (links.empty() || whole.empty()) continue;
        play("push login {}");  // what it knows by now is forgotten
        driver.wait(1);
        ASSERT_TRUE(reach("hall")) << name;
        driver.wait(2);
        close();
        for (const std::string& link : links) house.script(link, {.what = Script::What::fail});
        play("open " + name);
        driver.wait(2.5);
        const auto without = words();
        house.clearScripts();
        const auto missing =
            std::ranges::count_if(whole, [&](const std::string& word) { return !without.contains(word); });
        if (missing == 0 || without.empty()) continue;  // it needs none of them, or has closed
        EXPECT_TRUE(without.contains("这里还没有加载出来")) << name;
        for (int cards = 0; driver.shown("again") && cards < 3; ++cards) play("tap again/btn_go"), driver.wait(2);
        const auto now = words();
        for (const std::string& word : whole) EXPECT_TRUE(now.contains(word)) << name << ": " << word;
    }
}

TEST_F(FirstLoad, EachOfTwoWindowsOneOverTheOtherHasItsOwnCard) {
    for (const char* line :
         {"fail #1401", "fail #1470", "open ApplyFamilyPanel", "wait 17", "open FamilyTaskPanel", "wait 17"})
        EXPECT_EQ(play(line), "");
    EXPECT_EQ(play("expect text FamilyTaskPanel *这里还没有加载出来*"), "");
    EXPECT_EQ(play("tap FamilyTaskPanel/btn_close"), "");
    EXPECT_EQ(play("expect text ApplyFamilyPanel *这里还没有加载出来*"), "");
}

TEST_F(FirstLoad, AnAnswerThatComesAfterTheCardTakesItAway) {
    for (const char* line : {"delay #1472 20", "open ItemShopPanel", "wait 17"}) EXPECT_EQ(play(line), "");
    EXPECT_EQ(play("expect text ItemShopPanel *这里还没有加载出来*"), "");
    driver.wait(5);
    EXPECT_EQ(play("expect no again"), "");
    EXPECT_EQ(play("expect text ItemShopPanel *喇叭*"), "");
}
