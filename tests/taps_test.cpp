// Tests that each tap in the hall has a visible effect, and that a second tap by mistake costs nothing.

#include "driver/Finder.h"
#include "server/Calendar.h"
#include "src/features/family/Family.h"
#include "src/player/HallState.h"
#include "src/screens/hall/Entrances.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"

namespace {
// Taps the hall's buttons and some windows through the driver, as a player would, and checks the
// app's state, the windows shown and the messages sent. resetHall() brings the app back to an
// uncovered hall, and the tests call it before a round of taps so that traces of the last round
// don't count. hasEffect() then tells whether a tap led to anything visible. The tests with double
// taps send both to the same point with a short pause, and two of them end with a later tap that
// must work. The last test covers entrances whose screen doesn't exist.
class TapsTest : public LoggedIn {
protected:
    HallPanel& hall() { return *HallPanel::current(); }

    // Closes everything that covers the hall, and shows all its buttons.
    void resetHall() {
        driver.wait(1.5);  // for requests that have not been answered yet
        // Scripted server replies of a test would otherwise still apply after the reset.
        app.runOnServer([](LocalServer& server) { server.clearScripts(); });
        if (app.state() != "hall") {
            // A change of scene that is still under way has to end before the next one is started.
            EXPECT_TRUE(driver.waitUntil([] { return MainScene::status != MainScene::skip; }));
            PM.clearFightMode = true;
            MainScene::gotoScene(MainScene::hall);
            driver.wait(2);
        }
        hall().pops.canDoPopLogic = false;
        for (Node* place : {Panels::layer(), static_cast<Node*>(MainScene::root())}) {
            // A copy of the list, because remove() changes the children while the loop runs. The
            // references also keep the windows alive until then.
            const std::vector<Ref<Node>> open = place->children();
            for (const Ref<Node>& window : open)
                if (window.get() != &hall()) window->remove();
        }
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows) hall().bg.setVisible(row.node, true);
        // The buttons are arranged again, since the lines above may have shown some that were
        // hidden.
        hall().sortBtns();
        driver.wait(1);
        // Empties the record of sent messages, so that a later takeSent() finds only what the next
        // tap has sent.
        app.sent();
    }
    // One sign is enough. After a reset the hall is the root's single child, so a second child
    // counts as an effect. takeSent() removes the message it finds, so a second call can give
    // another result.
    bool hasEffect() {
        return app.state() != "hall" || !Panels::layer()->children().empty() || driver.shown("TipPanel") ||
               driver.shown("DialogPanel") || app.takeSent("phone goToSetting") || app.takeSent("phone bind_Account") ||
               MainScene::root()->children().size() > 1;
    }
};

TEST_F(TapsTest, EachTapInTheHallHasAnEffect) {
    PD::specialGiftBagData = {{"id", 1}};
    resetHall();
    // Paths are kept instead of nodes, because resetHall() may load the hall anew and the old
    // nodes would be gone.
    std::vector<std::string> names;
    for (Node* node : Finder::touchables())
        if (node->isPartOf(&hall()) && Finder::tapPoint(*node)) names.push_back(Finder::path(*node));
    // Keeps the loop below from passing just because few buttons were found.
    EXPECT_GE(names.size(), 33u);
    for (const std::string& name : names) {
        EXPECT_TRUE(driver.tap(name)) << driver.why();
        EXPECT_TRUE(driver.waitUntil([this] { return hasEffect(); }, 1.5)) << name << " has no effect";
        resetHall();
    }
}

TEST_F(TapsTest, ADoubleClickOnTheMeleeStartsNoMatch) {
    change([](Json& account) { account.ensure("melee").set("won", 1); });
    for (double seconds : {0.05, 0.2, 0.35}) {
        resetHall();
        const Node& button = *driver.node("modeDld");
        // The point is computed before the first tap. The second tap goes to the same place, even
        // though the difficulty panel may cover the button by then.
        const Vec2 point = button.worldPoint({button.width() / 2, button.height() / 2});
        driver.tapAt(point);
        driver.wait(seconds);
        driver.tapAt(point);
        driver.wait(2);
        EXPECT_EQ(app.state(), "hall") << seconds;
        EXPECT_TRUE(driver.shown("ScuffleDifficultyPanel"));
    }
    // A single tap on the panel's own button does start the match.
    tap("go");
    EXPECT_TRUE(driver.waitUntil([this] { return app.state() != "hall"; }));
}

// The next task moves up. Its button starts a match, and is now where the claim button was.
TEST_F(TapsTest, ADoubleTapOnAClaimStartsNoMatch) {
    struct Case {
        const char *panel, *tab, *list, *claim;
    };
    for (const Case& testCase : {Case{"snakeCarnival", "Button_tab_4", "snakeCarnivalTask", "item_3/Button_lingqu"},
                                 Case{"LuckHousePanel", "Image_coinBg", "LHTaskPanel", "task_1/Button_get"}}) {
        // Declared outside the loop over the pauses, because the tap after that loop uses the
        // point of its last round.
        Vec2 point;
        for (double seconds : {0.3, 0.6, 0.9}) {
            SCOPED_TRACE(testCase.list + std::string(", after ") + std::to_string(seconds));
            resetHall();
            // The progress is set again in each round, because the last round has claimed the
            // prize.
            change([](Json& account) {
                const Json today{{"day", gameDay(Clock::millis())}, {"from", {{"1", -1}}}, {"endless", 1}};
                account.set("carnival", today).ensure("divination").set("today", today);
            });
            Panels::open(testCase.panel);
            driver.wait(1.5);
            tap(testCase.tab);
            driver.wait(1.5);
            ASSERT_TRUE(driver.shown(testCase.claim));
            // Kept from before the claim, since the second tap must hit this place and not
            // wherever the button has moved.
            point = Finder::middle(*driver.node(testCase.claim));
            driver.tapAt(point);
            driver.wait(seconds);
            driver.tapAt(point);
            driver.wait(1.5);
            EXPECT_EQ(app.state(), "hall");
            EXPECT_TRUE(driver.shown(testCase.list));
        }
        driver.tapAt(point);  // a tap after a pause does start the match
        EXPECT_TRUE(driver.waitUntil([this] { return app.state() != "hall"; }));
    }
}

TEST_F(TapsTest, ADoubleClickOnAPrizeBuysNothing) {
    resetHall();
    Panels::open("LuckyXunbaoPanel");
    driver.wait(2);
    ASSERT_TRUE(driver.shown("btn_buy_1"));
    // Both points are read while no window covers the prizes.
    const Vec2 prize = Finder::middle(*driver.node("big_small_item_3")),
               buy = Finder::middle(*driver.node("btn_buy_1"));
    auto doubleClick = [this](Vec2 point) {
        driver.tapAt(point);
        driver.wait(0.15);
        driver.tapAt(point);
        driver.wait(0.5);
    };
    // The first tap opens the details, and the second must not close them again.
    doubleClick(prize);
    EXPECT_TRUE(driver.shown("awardDetail"));
    app.sent();
    // With the details open, the two taps close them but don't reach the purchase.
    doubleClick(buy);
    EXPECT_FALSE(driver.shown("awardDetail"));
    EXPECT_FALSE(app.takeSent("luck_lottery_lottery"));
    driver.tapAt(buy);  // a tap after a pause does buy
    driver.wait(0.5);
    EXPECT_TRUE(app.takeSent("luck_lottery_lottery"));
}

// The rule against accidental taps depends on this (TapWindow.h).
TEST_F(TapsTest, PricesInMoneyCountAsCostly) {
    resetHall();
    for (const auto& [panel, buyName, closeName] :
         {std::tuple{"ShopPanel", "pack_3/buyBtn", "close"}, {"BuyPassPort", "buyBtn", "btn_close"}}) {
        SCOPED_TRACE(panel);
        BaseGame* window = Panels::open(panel);
        ASSERT_TRUE(window);
        driver.wait(1.5);
        // The names are searched inside this window, as other windows may use the same ones.
        Node *buyButton = window->find(buyName), *closeButton = window->find(closeName);
        ASSERT_TRUE(buyButton && closeButton);
        // The close button is the counterexample: a rule that counts everything as costly would
        // fail here.
        EXPECT_TRUE(window->isCostly(*buyButton));
        EXPECT_FALSE(window->isCostly(*closeButton));
        window->remove();
    }
}

TEST_F(TapsTest, MissingScreensShowAToastAndNoRedDots) {
    EXPECT_EQ(Panels::open("NeverBuiltPanel"), nullptr);
    driver.wait(0.1);
    EXPECT_EQ(driver.text("TipPanel"), "敬请期待");
    // Also removes the toast, which would spoil the check of create().
    resetHall();
    EXPECT_EQ(Panels::create("NeverBuiltPanel"), nullptr);  // only `open` shows the toast
    driver.wait(0.1);
    EXPECT_FALSE(driver.shown("TipPanel"));

    // Asks for a dot at every entrance in the tables and the bar, so a dot that stays hidden was
    // held back by the hall.
    auto showAllDots = [&] {
        for (const auto* rows : {&kEntrances, &kCornerEntrances})
            for (const Entrance& row : *rows) hall().showDot(row.node, true);
        // The tags are counted through as consecutive numbers, both ends included.
        for (int tag = ButtonBar::family; tag <= ButtonBar::manghe; ++tag)
            hall().bar.setRBBtnRedPoingVisible(tag, true);
    };
    showAllDots();
    int visibleDots = 0;
    // A button may lack some of the three dots, and maybe() then gives null. The check fails only
    // for a visible dot whose entrance names a panel that doesn't exist.
    auto check = [&](const Entrance& row, const char* button) {
        const ByName parts = hall().button(button);
        for (const char* dotName : {"redpoint", "Image_newState", "Image_new"}) {
            Node* dot = parts.maybe(dotName);
            if (dot && dot->visible()) ++visibleDots;
            EXPECT_TRUE(!row.panel || Panels::has(row.panel) || !dot || !dot->visible()) << button;
        }
    };
    for (const auto* rows : {&kEntrances, &kCornerEntrances})
        for (const Entrance& row : *rows) check(row, row.node);
    for (const BarEntrance& row : kBarEntrances) check(row.entrance, row.name);
    // Without this minimum the test would also pass if no dot could be shown at all.
    EXPECT_GE(visibleDots, 3);  // entrances with a screen show their dots: the mail, the bag, the sign-in
}
}  // namespace
