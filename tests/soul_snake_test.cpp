// Tests the pet snake: its food, the rewards for its levels, and that the game always shows what the server has stored.

#include "src/base/hub/TagMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/player/Lists.h"
#include "tests/logged_in.h"

namespace {
class SoulSnake : public LoggedIn {
protected:
    // `foods`: how many of each of the four foods the player has.
    void open(const std::vector<int>& foods, int metres = 0) {
        // Edits the account on the server. The game learns of it through the two requests below,
        // which need their answers before the panel opens, hence the wait.
        change([&](Json& account) {
            for (int i = 0; i < int(foods.size()); ++i)
                account.ensure("bag").set(std::to_string(TM::ID_SNAKE_FOOD_FIRST + i), foods[size_t(i)]);
            account.ensure("soulSnake").set("metres", metres).set("more", 0);
        });
        AM::getSoulSnakeData();
        AM::getSoulSnakeLevelAwardData();
        driver.wait(1);
        Panels::open("SoulSnakePanel");
        driver.wait(1);
        // Forgets the requests made so far, so that countSent() in a test counts from here.
        app.sent();
    }
    // Fails the test if the button can't be tapped. Where a tap may have no effect, a test calls
    // driver.tap() directly and ignores its result.
    void tap(const std::string& button) {
        EXPECT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(1);
    }
    static std::string shownFoods() {
        std::string counts;
        for (const Json& food : PD::soulSnakeData["foods"]) counts += food["num"].text() + " ";
        return counts;
    }
    std::string storedFoods() {
        std::string counts;
        const Json bag = account()["bag"];
        // A food that is missing from the bag counts as 0. The format, with a space after each
        // number, matches shownFoods(), so that the two texts can be compared.
        for (int id = TM::ID_SNAKE_FOOD_FIRST; id <= TM::ID_SNAKE_FOOD_LAST; ++id)
            counts += bag[std::to_string(id)].text("0") + " ";
        return counts;
    }
    static double length() { return PD::soulSnakeData["snakeInfo"]["len"].number(); }
    // Writes one character per cell, x for a marked one: `-x--` means that the second food is
    // chosen.
    std::string chosen() {
        std::string marks;
        for (int i = 0; i < 4; ++i) marks += driver.shown("cell_" + std::to_string(i) + "/mark") ? "x" : "-";
        return marks;
    }
};

TEST_F(SoulSnake, EatsOneFoodOrAll) {
    open({0, 1, 2, 0});
    EXPECT_EQ(chosen(), "-x--");
    tap("btn_feed");
    EXPECT_EQ(shownFoods(), "0 0 2 0 ");
    EXPECT_EQ(chosen(), "--x-");  // the next food that the player has
    EXPECT_EQ(length(), 80);
    tap("cell_0");
    tap("btn_feed");
    EXPECT_EQ(driver.text("TipPanel"), "这种吃完了，换一种吧");
    tap("btn_feedAll");
    EXPECT_EQ(shownFoods(), storedFoods());
    // The two pieces of the third food give 200 each. They were eaten although the empty cell_0
    // was chosen, so btn_feedAll isn't limited to the chosen food.
    EXPECT_EQ(length(), 80 + 400);
    EXPECT_EQ(chosen(), "----");
    // Three taps on the feed buttons make two requests: the one with the empty cell_0 chosen
    // showed a tip and sent nothing.
    EXPECT_EQ(countSent()["link snake_feed_feed"], 2);
}

TEST_F(SoulSnake, ShowsOnlyTheLatestGain) {
    open({2, 0, 0, 0});
    for (const char* expected : {"40 +40厘米", "80 +40厘米"}) {
        EXPECT_TRUE(driver.tap("btn_feed")) << driver.why();
        driver.wait(0.3);
        EXPECT_EQ(driver.text("SoulSnakePanel/length"), expected);
    }
}

TEST_F(SoulSnake, ShowsAGuideOnTheFirstVisit) {
    PD::setFuncState(PD::funcEnums::ActSoulSnake, PD::funcLockStateEnums::Guide);
    open({1, 0, 0, 0});
    EXPECT_EQ(play("expect text FirstInGuidePanel *把好吃的都喂给它吧！*"), "");
    EXPECT_EQ(PD::getFuncState(PD::funcEnums::ActSoulSnake), PD::funcLockStateEnums::End);
    tap("btn_feedAll");
    EXPECT_FALSE(driver.shown("FirstInGuidePanel"));
    EXPECT_EQ(length(), 40);
    tap("SoulSnakePanel/btn_close");
    Panels::open("SoulSnakePanel");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FirstInGuidePanel"));
}

TEST_F(SoulSnake, IsFedOnceIfTheReplyIsLate) {
    open({5, 0, 0, 0});
    // Both rounds use the same pet: 5 pieces become 4, then 3. The further taps come 0.2 seconds
    // after the first, while its reply is held back for 2 seconds, and must not feed again.
    for (bool closes : {false, true}) {
        SCOPED_TRACE(closes);
        playAll({"delay snake_feed_feed 2"});
        EXPECT_TRUE(driver.tap("btn_feed")) << driver.why();
        driver.wait(0.2);
        driver.tap("btn_feed");
        driver.tap("btn_feedAll");
        // Takes the panel away at once by removing the node two levels above its button, so that
        // the reply arrives when the panel is gone.
        if (closes) Panels::layer()->child("SoulSnakePanel")->find("btn_close")->parent()->parent()->remove();
        driver.wait(4);
        playAll({"clear"});
        AM::getSoulSnakeData();
        driver.wait(1);
        EXPECT_EQ(shownFoods(), closes ? "3 0 0 0 " : "4 0 0 0 ");
        EXPECT_EQ(shownFoods(), storedFoods());
    }
}

TEST_F(SoulSnake, ShowsDataThatArriveLater) {
    open({0, 0, 0, 0});
    change([](Json& account) { account.ensure("bag").set("45020", 3); });
    EXPECT_TRUE(driver.tap("SoulSnakePanel/btn_close")) << driver.why();  // closing it loads the pet's record again
    Panels::open("SoulSnakePanel");
    driver.wait(1);
    EXPECT_EQ(chosen(), "-x--");
    tap("btn_feed");
    EXPECT_EQ(shownFoods(), "0 2 0 0 ");
}

TEST_F(SoulSnake, OffersFoodForAdsIfNoneIsLeft) {
    open({0, 0, 0, 0});
    tap("btn_feed");
    ASSERT_TRUE(driver.shown("SoulSnakeGetFoodPanel"));
    for (int i = 1; i <= 3; ++i) {
        tap("cell_0/btn_claim");
        driver.waitFor("sureBtn");
        tap("sureBtn");
        EXPECT_EQ(driver.text("SoulSnakeGetFoodPanel/title"), "看视频，领一份小点心(" + std::to_string(i) + "/3)");
    }
    EXPECT_FALSE(driver.shown("cell_0/btn_claim"));
    EXPECT_TRUE(driver.shown("cell_0/done"));
    EXPECT_EQ(shownFoods(), "6 3 0 0 ");
    EXPECT_EQ(shownFoods(), storedFoods());
    tap("SoulSnakeGetFoodPanel/btn_close");
    EXPECT_EQ(chosen(), "x---");
    tap("btn_feedAll");
    // The tap before has eaten what was left, so this one opens the offer again, where the three
    // claims are still counted.
    tap("btn_feedAll");
    EXPECT_EQ(driver.text("SoulSnakeGetFoodPanel/title"), "看视频，领一份小点心(3/3)");
}

TEST_F(SoulSnake, PaysEachLevelRewardOnce) {
    open({0, 0, 0, 1});
    EXPECT_FALSE(driver.shown("btn_award/dot"));
    tap("btn_feed");  // gives 200 experience points; three levels need 40 + 62 + 84
    driver.wait(1);
    // The three levels cost 40 + 62 + 84 = 186, which is within the 200 points, so the pet rises
    // from level 1 to 4.
    EXPECT_EQ(driver.text("SoulSnakePanel/level"), "LV.4");
    EXPECT_TRUE(driver.shown("btn_award/dot"));
    tap("btn_award");
    const double gold = PD::user.coin, diamonds = PD::user.diamond;
    auto claim = [&](const std::string& button) {
        tap(button);
        driver.waitFor("sureBtn");
        tap("sureBtn");
    };
    claim("cell_0/btn_claim");  // for level 2, which then moves behind levels 3 and 4
    EXPECT_EQ(PD::user.coin, gold + 200);
    claim("cell_0/btn_ad");
    EXPECT_EQ(PD::user.diamond, diamonds + 2);
    EXPECT_EQ(shownFoods(), "0 4 0 0 ");
    claim("cell_0/btn_ad");
    EXPECT_EQ(PD::user.coin, gold + 600);
    EXPECT_FALSE(driver.shown("cell_0/btn_claim"));
    // Levels 3 and 4 are done, so cell_0 holds level 2 again, with its ad reward still open. After
    // that, a level that the pet hasn't reached comes first.
    claim("cell_0/btn_ad");
    EXPECT_TRUE(driver.shown("cell_0/ahead"));
    tap("SoulSnakeLevelAwardPanel/btn_close");
    EXPECT_FALSE(driver.shown("btn_award/dot"));

    const Json refusedClaims[] = {
        {{"type", 0}, {"lv", 2}}, {{"type", 2}, {"lv", 3}}, {{"type", 0}, {"lv", 5}}, {{"type", 0}, {"lv", 1}}};
    // Goes past the panel and asks the server directly. Level 2 has been paid already, for
    // example, and level 5 is above the pet's level 4, so the server itself must refuse.
    for (const Json& params : refusedClaims) Machine::requestMsg("snake_feed_reward", params);
    driver.wait(2);
    EXPECT_EQ(account()["wallet"]["gold"].number(), PD::user.coin);
}
}  // namespace
