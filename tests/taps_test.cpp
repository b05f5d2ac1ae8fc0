// Whatever a player taps, something answers: a window, a match, a page of the phone, or a line that says why not.

#include "driver/Finder.h"
#include "server/Calendar.h"
#include "src/features/family/Family.h"
#include "src/player/HallState.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"

namespace {
class TapsTest : public LoggedIn {
protected:
    HallPanel& hall() { return *HallPanel::current(); }

    // The hall as it is with nothing over it.
    void tidy() {
        driver.wait(1.5);  // what is still on its way
        house.runOnServer([](LocalServer& server) { server.clearScripts(); });
        if (house.state() != "hall") {
            EXPECT_TRUE(driver.waitUntil([] { return MainScene::status != MainScene::skip; }));
            PM.clearFightMode = true;
            MainScene::gotoScene(MainScene::hall);
            driver.wait(2);
        }
        hall().pops.canDoPopLogic = false;
        for (Node* place : {Panels::layer(), static_cast<Node*>(MainScene::root())}) {
            const std::vector<Ref<Node>> open = place->children();
            for (const Ref<Node>& window : open)
                if (window.get() != &hall()) window->remove();
        }
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows) hall().bg.setVisible(row.node, true);
        hall().sortBtns();
        driver.wait(1);
        house.sent();
    }
    bool answered() {
        return house.state() != "hall" || !Panels::layer()->children().empty() || driver.shown("TipPanel") ||
               driver.shown("DialogPanel") || house.takeSent("phone goToSetting") ||
               house.takeSent("phone bind_Account") || MainScene::root()->children().size() > 1;
    }
};

TEST_F(TapsTest, EverythingInTheHallAnswers) {
    PD::specialGiftBagData = {{"id", 1}};
    tidy();
    std::vector<std::string> names;
    for (Node* node : Finder::touchables())
        if (node->isPartOf(&hall()) && Finder::tapPoint(*node)) names.push_back(Finder::path(*node));
    EXPECT_GE(names.size(), 33u);
    for (const std::string& name : names) {
        EXPECT_TRUE(driver.tap(name)) << driver.why();
        EXPECT_TRUE(driver.waitUntil([this] { return answered(); }, 1.5)) << name << " says nothing";
        tidy();
    }
}

TEST_F(TapsTest, ADoubleClickOnTheMeleeBeginsNoMatchThatNobodyChose) {
    change([](Json& account) { account.ensure("melee").set("won", 1); });
    for (double later : {0.05, 0.2, 0.35}) {
        tidy();
        const Node& way = *driver.node("modeDld");
        const Vec2 there = way.worldPoint({way.width() / 2, way.height() / 2});
        driver.tapAt(there);
        driver.wait(later);
        driver.tapAt(there);
        driver.wait(2);
        EXPECT_EQ(house.state(), "hall") << later;
        EXPECT_TRUE(driver.shown("ScuffleDifficultyPanel"));
    }
    tap("go");
    EXPECT_TRUE(driver.waitUntil([this] { return house.state() != "hall"; }));
}

// The next task moves up, and its way into a match lies where the claim was.
TEST_F(TapsTest, ADoubleTapOnAClaimBeginsNoMatch) {
    struct Place {
        const char *panel, *way, *list, *claim;
    };
    for (const Place& place : {Place{"snakeCarnival", "Button_tab_4", "snakeCarnivalTask", "item_3/Button_lingqu"},
                               Place{"LuckHousePanel", "Image_coinBg", "LHTaskPanel", "task_1/Button_get"}}) {
        Vec2 there;
        for (double later : {0.3, 0.6, 0.9}) {
            SCOPED_TRACE(place.list + std::string(", after ") + std::to_string(later));
            tidy();
            change([](Json& account) {
                const Json today{{"day", gameDay(Clock::millis())}, {"from", {{"1", -1}}}, {"endless", 1}};
                account.set("carnival", today).ensure("divination").set("today", today);
            });
            Panels::open(place.panel);
            driver.wait(1.5);
            tap(place.way);
            driver.wait(1.5);
            ASSERT_TRUE(driver.shown(place.claim));
            there = Finder::middle(*driver.node(place.claim));
            driver.tapAt(there);
            driver.wait(later);
            driver.tapAt(there);
            driver.wait(1.5);
            EXPECT_EQ(house.state(), "hall");
            EXPECT_TRUE(driver.shown(place.list));
        }
        driver.tapAt(there);  // who means it isn't held up
        EXPECT_TRUE(driver.waitUntil([this] { return house.state() != "hall"; }));
    }
}

TEST_F(TapsTest, ADoubleClickReadsWhatAPrizeIsAndBuysNothingAsItCloses) {
    tidy();
    Panels::open("LuckyXunbaoPanel");
    driver.wait(2);
    ASSERT_TRUE(driver.shown("btn_buy_1"));
    const Vec2 prize = Finder::middle(*driver.node("big_small_item_3")),
               buy = Finder::middle(*driver.node("btn_buy_1"));
    auto doubleClick = [this](Vec2 there) {
        driver.tapAt(there);
        driver.wait(0.15);
        driver.tapAt(there);
        driver.wait(0.5);
    };
    doubleClick(prize);
    EXPECT_TRUE(driver.shown("awardDetail"));
    house.sent();
    doubleClick(buy);
    EXPECT_FALSE(driver.shown("awardDetail"));
    EXPECT_FALSE(house.takeSent("luck_lottery_lottery"));
    driver.tapAt(buy);  // who means it isn't held up for long
    driver.wait(0.5);
    EXPECT_TRUE(house.takeSent("luck_lottery_lottery"));
}

// So that a finger that trembles buys once.
TEST_F(TapsTest, AButtonWithAPriceInMoneyIsKnownToCost) {
    tidy();
    for (const auto& [panel, buys, closes] :
         {std::tuple{"ShopPanel", "pack_3/buyBtn", "close"}, {"BuyPassPort", "buyBtn", "btn_close"}}) {
        SCOPED_TRACE(panel);
        BaseGame* window = Panels::open(panel);
        ASSERT_TRUE(window);
        driver.wait(1.5);
        Node *button = window->find(buys), *way = window->find(closes);
        ASSERT_TRUE(button && way);
        EXPECT_TRUE(window->isCostly(*button));
        EXPECT_FALSE(window->isCostly(*way));
        window->remove();
    }
}

TEST_F(TapsTest, WhatIsStillToComeSaysSoAndCallsNobody) {
    EXPECT_EQ(Panels::open("NeverBuiltPanel"), nullptr);
    driver.wait(0.1);
    EXPECT_EQ(driver.text("TipPanel"), "敬请期待");
    tidy();
    EXPECT_EQ(Panels::create("NeverBuiltPanel"), nullptr);  // nobody has asked
    driver.wait(0.1);
    EXPECT_FALSE(driver.shown("TipPanel"));

    auto lightAll = [&] {
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows) hall().showDot(row.node, true);
        for (int tag = ButtonBar::family; tag <= ButtonBar::manghe; ++tag)
            hall().bar.setRBBtnRedPoingVisible(tag, true);
    };
    lightAll();
    int calling = 0;
    auto check = [&](const Entrance& row, const char* button) {
        const ByName parts = hall().button(button);
        for (const char* mark : {"redpoint", "Image_newState", "Image_new"}) {
            Node* dot = parts.maybe(mark);
            if (dot && dot->visible()) ++calling;
            EXPECT_TRUE(!row.panel || Panels::has(row.panel) || !dot || !dot->visible()) << button;
        }
    };
    for (const auto* rows : {&kEntrances, &kCornerEntrances})
        for (const Entrance& row : *rows) check(row, row.node);
    for (const BarEntrance& row : kBarEntrances) check(row.way, row.name);
    EXPECT_GE(calling, 3);  // those with a screen do: the mail, the bag, the sign-in
}
}  // namespace
