// What one hears as the results of a match open, and what they show.

#include <gmock/gmock.h>

#include "native/NativeLayer.h"
#include "src/app/Player/Honor.h"
#include "src/app/Player/User.h"
#include "src/app/Tools/ParMg.h"
#include "tests/harness.h"

namespace {
using Sounds = std::vector<std::string>;

class Results : public ScreenTest {
protected:
    Results() {
        PM.isPlayEffect = true;
        PD::user.accid = "me";
        PD::user.topScoreInDJ = 500;
    }
    Sounds heard(const std::string& panel, const Json& finish, double seconds) {
        house.sent();
        EXPECT_EQ(play("open " + panel + " " + finish.dump()), "");
        driver.wait(seconds);
        root->removeChildren();
        driver.wait(2);
        return played();
    }
    Sounds played() {  // since that was last asked
        Sounds all;
        const std::string played = "native " + std::to_string(NativeCommand::playAudio) + " sound/";
        for (const std::string& line : house.sent()) {
            if (line.starts_with(played)) all.push_back(line.substr(played.size()));
        }
        return all;
    }
    static Json teams(const char* first, const char* second) {
        auto team = [](const char* accid) { return Json::list({{{"accid", accid}, {"length", 9}}}); };
        return {{"matchList", Json::list({team(first), team(second), team("AI")})}};
    }
    static Json hole(const char* first, const char* second) {
        return {{"data", Json::list({{{"accid", first}}, {{"accid", second}}})}};
    }
};
}  // namespace

TEST_F(Results, SoundLikeWhatTheMatchHasBrought) {
    struct Case {
        const char* panel;
        Json finish;
        Sounds sounds;
        double seconds = 3;
    };
    for (const Case& c : {Case{"FinishPanel", teams("me", "AI"), {"fight/first.mp3"}},
                          {"FinishPanel", teams("AI", "me"), {"chuxian.mp3"}},
                          {"FinishPanel11", hole("me", "AI"), {"chuxian.mp3", "fight/first.mp3"}},
                          {"FinishPanel11", hole("me", "AI"), {"chuxian.mp3"}, 0.4},  // left before the winner comes
                          {"FinishPanel11", hole("AI", "me"), {"chuxian.mp3"}},
                          {"FinishPanel3", {{"len", 900}}, {"arena/milestone.mp3"}},
                          {"FinishPanel3", {{"len", 300}}, {}},
                          {"FinishPanel8", {{"success", true}, {"area", 100}}, {"dld/dld_win.mp3"}},
                          {"FinishPanel8", {{"area", 40}}, {}}})
        EXPECT_EQ(heard(c.panel, c.finish, c.seconds), c.sounds) << c.panel << c.finish.dump() << c.seconds;
}

TEST_F(Results, OfTeamsShowTheNewTierAndEachTeamsPlayers) {
    const int risen = PD::kFirstTier + 1;
    PD::setHonor(Json::list(
        {{{"id", PD::kFirstTier}, {"name", "海螺"}, {"icon", 101}}, {{"id", risen}, {"name", "珍珠"}, {"icon", 102}}}));
    auto team = [risen](std::initializer_list<const char*> names) {
        Json players = Json::list();
        for (const std::string name : names)
            players.push({{"accid", name == "小明" ? "me" : name},
                          {"nickname", name},
                          {"length", 9},
                          {"selfRank", {{"id", risen}, {"star", 1}}}});
        return players;
    };
    const Json teams = Json::list({team({"阿一"}), team({"小明", "阿二"}), team({"阿三", "阿四", "阿五"})});
    EXPECT_EQ(play("open FinishPanel " + Json{{"matchList", teams}}.dump()), "");
    EXPECT_EQ(play("expect text text_dw 珍珠"), "");
    playAll({"tap touch", "wait 1", "tap touch", "wait 1"});
    const auto players = [this] { return driver.text("list"); };
    EXPECT_THAT(players(), testing::AllOf(testing::HasSubstr("小明"), testing::HasSubstr("阿二")));
    for (const auto& [button, last] : {std::pair("team_3", "阿五"), {"team_1", "阿一"}, {"team_2", "阿二"}}) {
        tap(button);
        driver.wait(0.5);
        EXPECT_THAT(players(), testing::HasSubstr(last)) << button;
    }
}

TEST_F(Results, TheBillboardShowsAnotherThemeOfTheSkinHouseEachTime) {
    auto shown = [this](int matches) {
        PD::user.endlessPlayCount = matches;
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        driver.wait(0.5);
        EXPECT_TRUE(driver.shown("seat_1"));
        const std::string theme = driver.text("text_theme");
        root->removeChildren();
        return theme;
    };
    std::set<std::string> themes;
    for (int matches = 0; matches < 10; ++matches) themes.insert(shown(matches));
    EXPECT_EQ(themes.size(), 10u);
    EXPECT_EQ(shown(12), "皮肤屋 · 星际漫游");
    EXPECT_EQ(shown(-1), shown(0));
}

// Two windows open over the results once the server has answered. What they have hidden is shown behind the last one.
TEST_F(Results, ARecordIsSeenOnceWhateverOpensOverIt) {
    const Json settled{{"lengthAct", {{"status", 1}, {"loginDays", 1}, {"rewards", Json::list()}}},
                       {"snake_feed_reward", {{"len", 900}, {"rewards", Json::list({{{"id", 6}, {"num", 1}}})}}}};
    PD::user.endlessPlayCount = 3;
    for (const bool late : {false, true}) {
        SCOPED_TRACE(late);
        house.clearScripts();
        house.script("settleWJ", {.body = {{"code", 0}, {"data", settled}}, .seconds = late ? 3.0 : 0});
        house.sent();
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        ASSERT_TRUE(driver.waitFor("LengthRewardPanel", 5));
        driver.wait(2);
        tap("LengthRewardPanel/btn_close");
        ASSERT_TRUE(driver.waitFor("MysteryRewardPanel", 1));
        driver.wait(2);
        const Sounds crowned{"arena/milestone.mp3"};
        auto crowns = [this] {
            Sounds all = played();
            std::erase_if(all, [](const std::string& sound) { return !sound.starts_with("arena/"); });
            return all;
        };
        EXPECT_EQ(crowns(), late ? crowned : Sounds{});
        EXPECT_EQ(root->find("crown")->visible(), late);
        tap("MysteryRewardPanel/btn_close");
        driver.wait(0.2);
        const std::string soon = driver.text("text_len");
        driver.wait(3);
        EXPECT_EQ(driver.text("text_len") == soon, late);
        EXPECT_TRUE(driver.shown("crown"));
        EXPECT_EQ(crowns(), late ? Sounds{} : crowned);
        root->removeChildren();
    }
}

// The only way on is the claim, from the first moment on; but the screen turns dark only when the result has been seen.
TEST_F(Results, TheFirstOneIsSeenBeforeItsGuide) {
    PD::user.endlessPlayCount = 0;
    PM.advOpen = true;
    house.script("endlessSettleCurReward", {.body = {{"code", 0}, {"data", {{"nggold", 200}, {"diamonds", 2}}}}});
    for (const auto& [looks, dark, claim] : {std::tuple{0.5, 0, "btn_double"}, {3.0, 255, "btn_lucky"}}) {
        SCOPED_TRACE(claim);
        const double coins = PD::user.coin;
        const Json reward{{"nggold", 100}, {"diamonds", 1}};
        house.script("settleWJ",
                     {.body = {{"code", 0}, {"data", {{"cur_reward", reward}, {"luck_reward", dark > 0}}}}});
        EXPECT_EQ(play(R"(open FinishPanel3 {"len": 900})"), "");
        ASSERT_TRUE(driver.waitFor("GameGuidePanel", 5));
        driver.wait(looks);
        EXPECT_EQ(root->find("GameGuidePanel")->opacity(), dark);
        for (const char* other : {"btn_close", "btn_again"}) EXPECT_FALSE(driver.tap(other)) << other;
        house.sent();
        tap(std::string("GameGuidePanel/") + claim);
        driver.wait(1);
        EXPECT_FALSE(there("GameGuidePanel"));
        EXPECT_TRUE(driver.shown("btn_qr"));
        EXPECT_EQ(PD::user.coin, coins + 200);
        EXPECT_FALSE(house.takeSent("phone AD*"));
        root->removeChildren();
    }
}
