// A new day, by the server's clock: who hears of it, and when.

#include "engine/Engine.h"
#include "engine/scene/Stage.h"
#include "src/app/Player/GameDay.h"
#include "src/app/Tools/TagMg.h"
#include "tests/disk.h"
#include "tests/logged_in.h"

namespace {
struct NewDay : LoggedIn {
    int told = 0;

    NewDay() {
        Events::listen(MainScene::root(), TM::NEW_DAY, [this](const Event&) { ++told; });
    }
    int heardIn(double seconds) {
        told = 0;
        driver.wait(seconds);
        return told;
    }
};

constexpr double kAll = 30;  // seconds after midnight in which every game asks
}  // namespace

TEST_F(NewDay, BeginsAtTheServersMidnightWhereverThePlayerIs) {
    Clock::setZone(60);
    ASSERT_EQ(play("clock \"2026-12-21 12:00:00\""), "");
    driver.wait(kAll);
    ASSERT_EQ(play("clock \"2026-12-21 16:59:55\""), "");
    EXPECT_EQ(heardIn(5), 0);
    EXPECT_EQ(PD::gameTime().day, 22);
    EXPECT_EQ(heardIn(kAll), 1);
    EXPECT_TRUE(house.takeSent("refresh_hall"));
    ASSERT_EQ(play("clock \"2026-12-21 23:59:55\""), "");  // the device's own is nobody's
    EXPECT_EQ(heardIn(kAll), 0);
    PD::beginDays("0");  // a server in London
    ASSERT_EQ(play("clock \"2026-12-22 00:59:55\""), "");
    EXPECT_EQ(heardIn(kAll), 1);
}

TEST_F(NewDay, ReachesWhoComesBackAndWhoHadNoLine) {
    ASSERT_EQ(play("clock \"2026-12-22 23:00:00\""), "");
    driver.wait(kAll);
    told = 0;
    driver.background(600);
    EXPECT_EQ(told, 0);
    driver.background(3600);
    EXPECT_EQ(told, 1);
    drop(Channel::game);
    EXPECT_EQ(heardIn(5), 1);
    driver.wait(100);
    drop(Channel::game);
    EXPECT_EQ(heardIn(5), 0);
}

TEST(Engine, AMachineThatSleptWasAway) {
    setenv("SDL_VIDEODRIVER", "dummy", 1);
    OwnFolder folder;
    Engine engine({.silent = true, .writablePath = folder.path});
    auto scene = make<Node>();
    Stage::run(scene);
    std::vector<double> away;
    Events::listen(scene, "APP_ENTER_FOREGROUND_EVENT",
                   [&](const Event& event) { away.push_back(event.value.number()); });
    for (const uint64_t first = Clock::ticks(); Clock::ticks() == first;) engine.turn();
    EXPECT_TRUE(away.empty());
    Clock::advance(3600);
    engine.turn();
    engine.turn();
    ASSERT_EQ(away.size(), 1u);
    EXPECT_NEAR(away[0], 3600, 1);
}
