// Tests the end of a season of ranked teams or of the black hole: its results, its rewards, and the next season.
#include "engine/base/Clock.h"
#include "engine/text/Text.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/features/modes/FuncLocks.h"
#include "src/player/Honor.h"
#include "src/screens/finish/TierStars.h"
#include "src/screens/group/Texts.h"
#include "src/screens/hall/HallPanel.h"
#include "tests/logged_in.h"
#include "tests/looks.h"

namespace {
// Plays the end of a season through the game's panels and checks what the player sees and gets.
// The results come up either because the account's last season is older than the game's, or
// directly through open() with a notice made by the test. A tap on the panel leads from the old
// tier to the new one, and the continue button then closes it, so the tests tap in that order and
// wait after each step. The balances read when the fixture is built are the base for the checks of
// credited coins and diamonds.
class SeasonEnd : public LoggedIn {
protected:
    // Game type 1 brings the results of ranked teams, and 2 those of the black hole. The 1.5
    // seconds spent here count towards the delay of a scripted reply.
    void open(int gameType, const Json& season) {
        Panels::open("MatchSettle", {{"gameType", gameType}, {"data", season}});
        driver.wait(1.5);
    }
    void tap(const std::string& button) {
        EXPECT_TRUE(driver.tap(button)) << driver.why();
        driver.wait(1);
    }
    // Returns how many stars are lit, or -1 if the panel doesn't show a tier with `full` stars.
    int litStars(const std::string& panel, int full) {
        // A row is named after its number of stars, and the stars in it count from 1: the three of
        // GroupPanel are GroupPanel/star_3/star_1 to star_3. A picture that ends with h.png is an
        // unlit star, so the others are counted.
        const std::string row = panel + "/star_" + std::to_string(full);
        if (!driver.shown(row)) return -1;
        int lit = 0;
        for (int i = 1; i <= full; ++i)
            lit += !dynamic_cast<Image*>(driver.node(row + "/star_" + std::to_string(i)))->picture().ends_with("h.png");
        return lit;
    }
    double coins = PD::user.coin, diamonds = PD::user.diamond;
};
}  // namespace

TEST_F(SeasonEnd, CreditsTheRewardOnceAndLeadsToTheTeams) {
    playAll({R"(account rank {"stars": 20, "season": 1})"});  // hasn't played since season 1
    PD::matchStage = 2;                                       // the game still knows season 2, which has ended
    HallPanel::current()->refushHall();
    driver.wait(1);
    AM::showNextPop();
    ASSERT_TRUE(driver.waitFor("MatchSettlePanel"));
    driver.wait(1.5);
    EXPECT_EQ(driver.text("season"), "s1");
    EXPECT_TRUE(driver.text("title").starts_with(LG::season::rankedTeams));
    EXPECT_EQ(driver.text("tier"), "黄金Ⅲ");
    EXPECT_TRUE(driver.shown("earned"));
    EXPECT_EQ(PD::user.coin, coins + 1500);
    EXPECT_EQ(PD::user.diamond, diamonds + 20);
    driver.tapAt({200, 300});
    driver.wait(1);
    EXPECT_EQ(driver.text("tier"), "白银Ⅲ");
    EXPECT_TRUE(driver.shown("star_3"));
    tap("btn_continue");
    EXPECT_FALSE(driver.shown("btn_continue"));
    EXPECT_TRUE(driver.shown("GroupPanel"));
    EXPECT_EQ(litStars("GroupPanel", 3), 1);
    // Kept for the comparison after the next refresh of the hall, which must leave tier and stars
    // as the results panel has set them.
    const int tier = PD::getRankId();
    EXPECT_EQ(driver.text("HallPanel/head/rank/tier"), "白银Ⅲ");
    HallPanel::current()->refushHall();
    driver.wait(1);
    EXPECT_EQ(std::pair(PD::getRankId(), PD::user.star), std::pair(tier, 1)) << "the server has other values";

    open(1, {{"lastDanId", 30107}, {"gold", 1500}});  // an outdated notice, whose reward was already paid
    EXPECT_EQ(driver.text("season"), "s2");           // the season comes from the game, as the notice doesn't name it
    // Still 1500 more than at the start and not 3000, although this notice names 1500 coins too.
    EXPECT_EQ(PD::user.coin, coins + 1500);
}

TEST_F(SeasonEnd, LeadsBackToTheHallIfTeamsAreLocked) {
    PD::setFuncState(PD::funcEnums::GameTeam, PD::funcLockStateEnums::Guide);
    open(1, {{"lastDanId", 30101}});
    driver.tapAt({200, 300});
    driver.wait(1);
    tap("btn_continue");
    // Adds to the second that tap() waits, so that a group panel which opens late is still noticed
    // below.
    driver.wait(1);
    EXPECT_FALSE(driver.shown("btn_continue"));
    EXPECT_FALSE(driver.shown("GroupPanel"));
}

// If the reply comes during a match, the reward is credited without the popups.
TEST_F(SeasonEnd, ShowsTheNewDressValueOnlyInTheHall) {
    constexpr double kReplySeconds = 3;
    // Both rounds add 5, so the value grows from 405 to 410. As the values differ, the second
    // round can't pass with what the first one left behind.
    for (const bool inHall : {true, false}) {
        const int dressValue = inHall ? 405 : 410;
        const Json dressInfo{{"add_dress", 5}, {"dress_lv", 4}, {"dress_val", dressValue}};
        app.script("receive_season_reward", {.action = ServerScript::Action::delay,
                                             .body = ok({{"gold", 70}, {"dressInfo", dressInfo}}),
                                             .seconds = kReplySeconds});
        open(1, {{"lastDanId", 30101}});
        PM.fightMode = fightMode_dj;
        if (!inHall) MainScene::switchLater(MainScene::skip);
        // open() has used 1.5 of the 3 seconds, and these 2 make it 3.5. So the reply comes after
        // the switch of the scene and half a second before the checks.
        driver.wait(kReplySeconds - 1);
        EXPECT_EQ(driver.shown("UpDressPanel"), inHall);
        EXPECT_EQ(PD::user.dressVal, dressValue);
        // Without this, an UpDressPanel of the first round could still be there in the second,
        // where it must not be shown.
        MainScene::closeWindows();
    }
    EXPECT_EQ(PD::user.coin, coins + 2 * 70);
}

// The results recognise the highest tiers by their ids, and the rooms by how many stars they have.
TEST_F(SeasonEnd, OnlyTheHighestTiersHaveMoreThanFiveStars) {
    for (const HonorTier& tier : PD::Honor) EXPECT_EQ(isKingTier(tier.id), tier.star > 5) << tier.name;
    // The loop alone would also pass if no tier had more than five stars and isKingTier() refused
    // them all.
    EXPECT_TRUE(isKingTier(PD::Honor.back().id));
}

TEST_F(SeasonEnd, OfTheBlackHoleLeadsBackToItsLobby) {
    playAll({R"(reply devour_receiveLastSeasonReward {"code":0,"data":{"gold":70}})"});
    open(2, {{"lastSeasonId", 4}, {"rankId", 1}, {"reward", Json::object()}});  // with an unknown tier
    EXPECT_EQ(driver.text("season"), "s4");
    EXPECT_TRUE(driver.text("title").starts_with(LG::season::blackHole));
    EXPECT_TRUE(driver.shown("nothing"));
    // The reward in the notice is empty, so these 70 coins come from the reply scripted above.
    EXPECT_EQ(PD::user.coin, coins + 70);
    driver.tapAt({200, 300});
    driver.wait(1);
    app.sent();
    tap("btn_continue");
    EXPECT_EQ(countSent()["link match_get"], 0);  // the room of ranked teams doesn't open
}

TEST_F(SeasonEnd, OfTheBlackHoleIsShownOnceInHallAndLobby) {
    playAll({R"(account blackHole {"stars": 20, "season": 1})", "open DevourPanel {}"});
    // The lobby is already open when the hall refreshes, so both could show the results. One
    // reward makes 1500 coins, and a second one would make 3000.
    HallPanel::current()->refushHall();
    playAll({"wait 2.5", "wait for MatchSettle 1", "tap 200,300", "wait 1", "tap btn_continue", "wait 1"});
    EXPECT_EQ(PD::user.coin, coins + 1500);
    playAll({"expect sums"});                               // the game has the same items as the server
    EXPECT_EQ(driver.text("DevourPanel/txt_star"), "1/3");  // of the new season
    playAll({"tap DevourPanel/btn_close", "wait 2", "expect no MatchSettlePanel"});
}

TEST_F(SeasonEnd, ListsTheRewardsOfAllTiers) {
    // Looks the list up anew on each call, because the two panels below each have their own. It is
    // null while no such list is shown.
    auto rewards = [] { return dynamic_cast<ListView*>(Panels::layer()->find("rewards").get()); };
    Panels::open("MatchAwardPanel", {{"rank", {{"id", 30105}}}, {"endTime", Clock::seconds() + 3600}});
    driver.wait(0.5);
    // The season ends in one hour, and a started day counts as a whole one.
    EXPECT_EQ(driver.text("days"), "1");
    EXPECT_EQ(driver.text("reached"), "白银Ⅱ");
    EXPECT_EQ(driver.text("next"), "青铜Ⅲ");
    EXPECT_EQ(litStars("MatchAwardPanel", PD::getHonorInfoById(30105).star), PD::user.star);
    ASSERT_TRUE(rewards());
    EXPECT_EQ(rewards()->count(), 25);
    for (int row : {0, 1, 24})  // only the row of the player's tier is marked
        EXPECT_EQ(picturesIn(rewards()->row(row)).find("cellbg_current") != std::string::npos, row == 0) << row;
    // The list must open 556 away from its lowest offset, not at that end.
    EXPECT_EQ(rewards()->offset().y, rewards()->minOffset().y + 4 * 136 + 6 * 2);
    // Items of one tier stand side by side, each at its own x. Items left over from another tier
    // would repeat an x, and the set would be smaller than the list.
    std::vector<double> positions;
    for (const Ref<Node>& part : rewards()->row(24)->children())
        if (part->find("num")) positions.push_back(part->x());
    EXPECT_FALSE(positions.empty());
    EXPECT_EQ(std::set(positions.begin(), positions.end()).size(), positions.size())
        << "items of another tier are below";
    tap("btn_close");

    // The numbers are strings here. Diamonds come first, the zero gold gets no item, and each pair
    // in propStr gives one, hence x5, x1 and x3 below.
    const Json row{{"rank", "30103"}, {"diamonds", "5"}, {"gold", "0"}, {"propStr", "45001-1,45002-3"}};
    const Json cycle{{"id", "2"}, {"remainingDays", 9}, {"rankAward", Json::list({row})}};
    Panels::open("DevourMatchAwardPanel", {{"seasonId", 2},
                                           {"seasonInfo", {{"id", 30103}, {"name", "蛋仔Ⅰ"}}},
                                           {"activityInfo", {{"conf", {{"cycle", Json::list({cycle})}}}}}});
    driver.wait(0.5);
    EXPECT_EQ(driver.text("days"), "9");
    ASSERT_TRUE(rewards());
    ASSERT_EQ(rewards()->count(), 1);
    std::vector<std::string> counts;
    for (const Ref<Node>& part : rewards()->row(0)->children())
        if (auto num = part->find<Text>("num"); num.get()) counts.push_back(num->text());
    EXPECT_THAT(counts, testing::ElementsAre("x5", "x1", "x3"));
}
