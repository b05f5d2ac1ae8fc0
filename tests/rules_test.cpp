// Everybody in a room plays the match on a machine of their own, and all must come to the same.
#include <gtest/gtest.h>

#include <set>

#include "tests/fixed_match.h"

// Whoever changes a rule writes the new number down: programs that play by other rules are then kept apart.
TEST(Rules, AFixedMatchComesToWhatIsWritten) {
    const uint32_t now = fixedMatch();
    EXPECT_EQ(now, arena::kRules) << std::hex << "now 0x" << now;
}

// A team with people in it grows faster than those without, and nobody does where all have some.
TEST(Rules, PeopleAreHelpedAgainstTheComputerAlone) {
    const arena::Mode& mode = *arena::Mode::of(arena::team);
    for (const auto& [players, helped] :
         {std::pair{Json::list({"0", "3"}), 5}, {Json::list({"0", "1"}), 10}, {Json::list({"0", "1", "2"}), 0}}) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode), players, 1);
        EXPECT_EQ(std::ranges::count_if(field->world().snakes(),
                                        [](const arena::Snake& one) { return one.bonus.growth > 0; }),
                  helped);
    }
}

TEST(Rules, NobodyHuntsAMate) {
    arena::Mode mode = *arena::Mode::of(arena::team);
    mode.timid = mode.greedy = 0;
    const auto field = arena::Field::ofRoom(mode, seatsOf(mode), Json::list({"0", "1", "2", "3", "4", "5"}), 1);
    for (uint8_t player = 0; player < 6; ++player) field->obey({arena::Order::goes, player});
    const std::deque<arena::Snake>& all = field->world().snakes();
    int hunted = 0;
    for (int tick = 0; tick < 120 * arena::kTicksPerSecond; ++tick) {
        field->tick();
        for (const arena::Snake& hunter : all) {
            for (const arena::Snake& prey : all) {
                if (!field->crowd().hunts(hunter.id, prey.id)) continue;
                ++hunted;
                ASSERT_FALSE(hunter.mateOf(prey)) << hunter.id << " hunts " << prey.id << " in tick " << tick;
            }
        }
    }
    EXPECT_GT(hunted, 0);
}

// The match's own functions stand in for the library's.
TEST(Rules, TheirNumbersAreRight) {
    arena::Chance dice(1);
    for (int i = 0; i < 20000; ++i) {
        const double angle = dice.between(-20, 20), x = dice.between(1e-3, 9000), y = dice.between(-3, 3);
        EXPECT_NEAR(arena::towards(angle).x, std::cos(angle), 1e-13);
        EXPECT_NEAR(arena::towards(angle).y, std::sin(angle), 1e-13);
        EXPECT_NEAR(arena::headingOf({y, x - 4000}), std::atan2(x - 4000, y), 1e-13);
        EXPECT_NEAR(arena::binaryLog(x), std::log2(x), 1e-13);
        EXPECT_NEAR(arena::power(x, y) / std::pow(x, y), 1, 1e-12);
    }
}

TEST(Rules, ARevivalBringsAHelmet) {
    arena::Field field(*arena::Mode::of(arena::endless), {}, {}, {{}}, 7);
    arena::Player& player = field.players().front();
    field.obey({arena::Order::falls});
    field.tick();
    EXPECT_FALSE(field.snakeOf(player).alive);
    field.comeBack(player, 1);
    EXPECT_EQ(field.snakeOf(player).armour, 1);
}

TEST(Rules, NoTwoRivalsHaveOneName) {
    const std::vector<std::string> names = [] {
        std::vector<std::string> all;
        for (int i = 0; i < 200; ++i) all.push_back(std::to_string(i));
        return all;
    }();
    for (const auto mode : {arena::devour, arena::endless}) {
        const arena::Field field(*arena::Mode::of(mode), {}, {{1, 2}, names, {}}, {{}}, 7);
        std::set<std::string> seen;
        for (const arena::Snake& snake : field.world().snakes())
            EXPECT_TRUE(seen.insert(snake.name).second) << snake.name;
        EXPECT_GT(seen.size(), 5u);
    }
}

TEST(Rules, TheLessSomebodyHasReachedTheShorterAreTheRivals) {
    for (const arena::ModeId mode : {arena::endless, arena::survival}) {
        auto longest = [&](double beginner) {
            const arena::Field field(*arena::Mode::of(mode), {{"beginner", beginner}}, {}, {{}}, 7);
            double most = 0;
            for (const arena::Snake& snake : field.world().snakes()) most = std::max(most, snake.length);
            return most;
        };
        EXPECT_LE(longest(1), 500);
        EXPECT_LT(longest(1), longest(0.5));
        EXPECT_LT(longest(0.5), longest(0));
    }
}

// The others' remains are most of what one eats in survival, and shorter ones leave less.
TEST(Rules, OnlyWhoIsSparedInSurvivalGrowsFaster) {
    const auto grows = [](arena::ModeId mode, double beginner) {
        const arena::Field field(*arena::Mode::of(mode), {{"beginner", beginner}}, {}, {{}}, 7);
        return field.snakeOf(field.players().front()).bonus.growth;
    };
    EXPECT_GT(grows(arena::survival, 1), grows(arena::survival, 0.5));
    EXPECT_GT(grows(arena::survival, 0.5), 0);
    EXPECT_EQ(grows(arena::survival, 0), 0);
    EXPECT_EQ(grows(arena::endless, 1), 0);
}

TEST(Rules, WhoIsNewGetsAmongTheFirstFive) {
    arena::Field field(*arena::Mode::of(arena::endless), {{"beginner", 1}}, {}, {{}}, 7);
    field.leadItself(field.players().front(), arena::Temper::timid);
    constexpr int kMinute = 60 * arena::kTicksPerSecond;
    for (int i = 0; i < kMinute; ++i) field.tick();
    const arena::Snake& own = field.snakeOf(field.players().front());
    EXPECT_TRUE(own.alive);
    EXPECT_LE(std::ranges::count_if(field.world().snakes(),
                                    [&](const arena::Snake& one) { return one.alive && one.length > own.length; }),
              4);
}
