// What one hears as the results of a match open.

#include "native/NativeLayer.h"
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
