// Tests how scripts and tests find and tap nodes, play scripts, and the monkey.
#include "driver/Driver.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "driver/Finder.h"
#include "driver/Monkey.h"
#include "engine/base/Guard.h"
#include "engine/scene/Stage.h"
#include "engine/text/TextField.h"
#include "engine/widgets/Widgets.h"

using testing::HasSubstr;

namespace {
// Builds a small shop in a headless app and drives it the way scripts do: by name through `tap`,
// by line through `play`, by whole script through `playAll`, and through the monkey. The buttons
// record their positions in `tapped`, so a test can tell which one was hit. `ShopPanel` adds
// nothing to `Node`; its type name serves in paths such as `ShopPanel/btn_buy`.
class ShopPanel : public Node {};

// A scene with several buttons, some of which can't be tapped.
class DriverTest : public testing::Test {
protected:
    DriverTest() {
        auto scene = make<Node>();
        scene->setAnchor({0, 0});
        scene->setSize(Stage::size());
        Node* hiddenPanel = scene->add<Node>();
        hiddenPanel->setVisible(false);
        // This hidden button comes first in the tree, so a search that took the first match would
        // find it instead of those in the shop.
        button(hiddenPanel, "btn_buy", {100, 100});
        shop = scene->add<ShopPanel>();
        shop->setAnchor({0, 0});
        shop->setSize(Stage::size());
        button(shop, "btn_buy", {300, 300});
        button(shop, "btn_buy", {600, 300});
        button(shop, "btn_off", {300, 500})->setEnabled(false);
        button(shop, "btn_gone", {600, 500})->setVisible(false);
        button(shop, "btn_far", {5000, 500});
        button(shop, "btn_under", {900, 500});
        shop->add<Text>("购买等级")->setName("title");
        auto* cover = shop->add<Panel>(Size{300, 300});
        cover->setName("cover");
        cover->setPosition({900, 500});
        // Even an empty handler makes the cover take touches, so it blocks `btn_under`, which was
        // added earlier at the same position.
        cover->onClick([] {});
        Stage::run(scene);
        driver.wait(0.1);
    }
    Node* button(Node* parent, const std::string& name, Vec2 position) {
        auto* button = parent->add<Panel>(Size{100, 60});
        button->setName(name);
        button->setPosition(position);
        button->onClick([this, button] { tapped.push_back(button->position()); });
        return button;
    }
    // Returns an empty string on success, else the reason for the failure.
    std::string play(const std::string& line) { return driver.play(line, out); }

    // `driver` is built from `app`, so `app` has to be declared first.
    App app{{.engine = {.headless = true}}};
    Driver driver{app};
    Node* shop = nullptr;
    std::vector<Vec2> tapped;
    std::ostringstream out;
};

TEST_F(DriverTest, NamesPreferVisibleNodes) {
    EXPECT_TRUE(driver.tap("btn_buy"));
    EXPECT_TRUE(driver.tap("btn_buy#2"));
    EXPECT_TRUE(driver.tap("ShopPanel/btn_buy"));
    EXPECT_EQ(tapped, (std::vector<Vec2>{{300, 300}, {600, 300}, {300, 300}}));
    // Only three nodes have this name, the hidden one included.
    EXPECT_FALSE(driver.tap("btn_buy#4"));
    // A text can stand for the panel that contains it, but only the whole text: "购买" alone doesn't
    // match. The name of a node doesn't work like this: `cover` is a sibling of the buttons and
    // holds none.
    EXPECT_TRUE(driver.tap("购买等级/btn_buy#2"));
    EXPECT_EQ(tapped.back(), Vec2(600, 300));
    EXPECT_FALSE(driver.tap("购买/btn_buy"));
    shop->add<Text>("30天卡");
    EXPECT_TRUE(driver.tap("30天卡/btn_buy"));
    EXPECT_FALSE(driver.tap("cover/btn_buy"));
}

TEST_F(DriverTest, FailedTapsGiveTheReason) {
    struct Case {
        const char *name, *why;
    };
    for (auto [name, why] : {Case{"btn_off", "it is disabled"},
                             {"btn_gone", "it is hidden"},
                             {"btn_far", "outside the screen"},
                             {"btn_under", "'ShopPanel/cover' covers it"},
                             {"btn_buj", "similar: btn_buy"},
                             {"title", "it accepts no touches"}}) {
        EXPECT_FALSE(driver.tap(name)) << name;
        EXPECT_THAT(driver.why(), HasSubstr(why)) << name;
    }
    EXPECT_TRUE(tapped.empty());
}

TEST_F(DriverTest, TreeShowsWhatCanBeTapped) {
    std::istringstream tree(driver.tree("ShopPanel"));
    std::map<std::string, std::string> lines;
    // The body reads the first word into `name`, and only then does the loop's last part store the
    // line. `emplace` keeps the first line of each name, so `btn_buy` is the one at 300,300, not
    // the one at 600,300.
    for (std::string line, name; std::getline(tree, line); lines.emplace(name, line)) std::istringstream(line) >> name;
    EXPECT_THAT(lines["btn_buy"], testing::MatchesRegex("  btn_buy +Panel +300,300 +100x60 +touch"));
    EXPECT_THAT(lines["btn_under"], HasSubstr("'ShopPanel/cover' covers it"));
    EXPECT_THAT(lines["btn_off"], HasSubstr("disabled"));
    EXPECT_THAT(lines["title"], HasSubstr("\"购买等级\""));
}

TEST_F(DriverTest, ScriptsStopAtTheFirstFailedLine) {
    std::istringstream script(
        "# buys\n"
        "tap btn_buy\n"
        "expect text title 购买*\n"
        "expect text title \"背包\"\n"
        "tap btn_buy\n");
    EXPECT_EQ(driver.playAll(script, "shop.play", out), 1);
    EXPECT_EQ(out.str(), "shop.play:4: expect text title \"背包\"\n    expected \"背包\", seen \"购买等级\"\n");
    EXPECT_EQ(tapped.size(), 1u);
}

TEST_F(DriverTest, IgnoresHiddenTexts) {
    shop->find("title")->setVisible(false);
    EXPECT_THAT(play("expect text title 购买等级"), HasSubstr("'title' is hidden"));
}

TEST_F(DriverTest, ReportsTheLastTextOfARemovedNode) {
    Node* title = shop->find("title");
    // The line keeps looking for the text for more than a second, so the node goes away meanwhile.
    // The message must still give the text seen before.
    shop->after(1, [title] { title->remove(); });
    EXPECT_EQ(play("expect text title 背包"), "expected \"背包\", seen \"购买等级\", which has disappeared");
}

TEST_F(DriverTest, LinesWaitForNodesToAppear) {
    Node* button = shop->find("btn_gone");
    shop->after(1, [button] { button->setVisible(true); });
    EXPECT_EQ(play("tap btn_gone"), "");
    EXPECT_EQ(tapped.size(), 1u);
    EXPECT_THAT(play("wait for btn_never 1"), HasSubstr("there is no 'btn_never'"));
}

TEST_F(DriverTest, RejectsMalformedLines) {
    for (const char* line : {"jump",
                             "tap",
                             "drag btn_buy 1",
                             "drag btn_buy a b",
                             "wait",
                             "wait for",
                             "expect",
                             "expect text title",
                             "expect what ever",
                             "reply link {",
                             "push 1 {",
                             "drop all",
                             "clock soon",
                             "key any",
                             "type btn_buy x",
                             "tap 1,",
                             "hold btn_buy nan",
                             "shot /proc/none/a.png",
                             "open Nothing",
                             "text nothing",
                             "tree nothing"}) {
        EXPECT_NE(play(line), "") << line;
    }
    for (const char* line : {"", "   ", "  # nothing", "help", "clock \"2026-12-22 23:59:58\""})
        EXPECT_EQ(play(line), "") << line;
}

TEST_F(DriverTest, MonkeyFindsExceptionsAndItsLinesRepeatThem) {
    std::string lines;
    Monkey monkey(app, 7);
    // Runs before a line is played, so the line that throws is recorded too.
    monkey.beforeLine = [&](const std::string& line) { lines += line + "\n"; };
    EXPECT_EQ(monkey.play(60), "");
    EXPECT_FALSE(tapped.empty());

    shop->find("btn_buy")->onClick([] { throw std::runtime_error("sold out"); });
    lines.clear();
    EXPECT_THAT(monkey.play(600), HasSubstr("threw an exception"));
    int before = failureCount();
    std::istringstream recordedLines(lines);
    driver.playAll(recordedLines, "again", out);
    // Replaying must raise the number of failures again, or the recorded lines don't lead to the
    // exception.
    EXPECT_GT(failureCount(), before);
}

TEST_F(DriverTest, MonkeyUsesTheGamesCheck) {
    Monkey monkey(app, 1);
    // An empty string means that all is well. The monkey has to hit buttons four times within its
    // limit, and then returns the text unchanged.
    app.game.check = [&] { return tapped.size() > 3 ? "the sums differ" : ""; };
    EXPECT_EQ(monkey.play(3600), "the sums differ");
}
}  // namespace
