// Everybody in a room plays the match on a machine of their own, and all must come to the same.
#include <gtest/gtest.h>

#include <set>

#include "tests/fixed_match.h"

// Whoever changes a rule writes the new number down: programs that play by other rules are then kept apart.
TEST(Rules, AFixedMatchComesToWhatIsWritten) {
    const uint32_t now = fixedMatch();
    EXPECT_EQ(now, arena::kRulesHash) << std::hex << "now 0x" << now;
}

// A team with people in it grows faster than those without, and nobody does where all have some, or at the top.
TEST(Rules, PeopleAreHelpedAgainstTheComputerAlone) {
    const arena::Mode& mode = *arena::Mode::of(arena::team);
    const auto growth = [&](const Json& players, int rankId) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), players, 1);
        std::vector<double> helped;
        for (const arena::Snake& one : field->world().snakes())
            if (one.bonus.growth > 0) helped.push_back(one.bonus.growth);
        return helped;
    };
    const Json one = Json::list({"0", "3"}), two = Json::list({"0", "1"}), all = Json::list({"0", "1", "2"});
    EXPECT_EQ(growth(one, 30101).size(), 5u);
    EXPECT_EQ(growth(two, 30101).size(), 10u);
    EXPECT_EQ(growth(all, 30101).size(), 0u);
    EXPECT_LT(growth(one, 30115).at(0), growth(one, 30101).at(0)) << "it fades on the way up";
    EXPECT_EQ(growth(one, 30125).size(), 0u);
}

// Whatever the computer's seats say, and whatever nonsense a seat holds.
TEST(Rules, HowHighPeopleStandIsTheMeanOfTheirTiers) {
    const auto climbed = [](arena::ModeId id, const Json& first, const Json& second, int others) {
        const arena::Mode& mode = *arena::Mode::of(id);
        Json battle = Json::list();
        for (const Json& seat : seatsOf(mode, others))
            battle.push(battle.size() < 2 ? Json(seat).set("rankId", battle.size() ? second : first) : seat);
        return arena::Field::ofRoom(mode, battle, Json::list({"0", "1"}), 1)->rankDifficulty();
    };
    for (const auto& [first, second, much] : std::vector<std::tuple<Json, Json, double>>{
             {30101, 30101, 0},
             {30106, 30106, 0},
             {30125, 30125, 1},
             {99999, "30125", 1},
             {30101, 30125, 49.0 / 361},
             {Json(), "?", 0},
             {-1e300, 30106, 0},
         })
        EXPECT_DOUBLE_EQ(climbed(arena::team, first, second, 30113), much) << first.dump() << " " << second.dump();
    EXPECT_EQ(climbed(arena::devour, 30125, 30125, 30125), 0);
}

// Without a goal of their own, snakes hunt by their temper alone.
TEST(Rules, WhoOnlyEatsBelowHuntsAtTheTop) {
    arena::Mode mode = *arena::Mode::of(arena::team);
    mode.id = arena::endless, mode.timid = 0, mode.greedy = 1;
    for (const bool top : {false, true}) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, top ? 30125 : 30101), Json::list({"0"}), 1);
        field->obey({arena::Order::steerByComputer});
        std::set<int> hunters;
        for (int tick = 0; tick < 120 * arena::kTicksPerSecond; ++tick) {
            field->tick();
            for (const arena::Snake& one : field->world().snakes())
                if (field->crowd().isHunting(one.id, 0)) hunters.insert(one.id);
        }
        EXPECT_EQ(!hunters.empty(), top);
    }
}

TEST(Rules, NobodyHuntsAMate) {
    arena::Mode mode = *arena::Mode::of(arena::team);
    mode.timid = mode.greedy = 0;
    const auto field = arena::Field::ofRoom(mode, seatsOf(mode), Json::list({"0", "1", "2", "3", "4", "5"}), 1);
    for (uint8_t player = 0; player < 6; ++player) field->obey({arena::Order::steerByComputer, player});
    const std::deque<arena::Snake>& all = field->world().snakes();
    int hunted = 0;
    for (int tick = 0; tick < 120 * arena::kTicksPerSecond; ++tick) {
        field->tick();
        for (const arena::Snake& hunter : all) {
            for (const arena::Snake& prey : all) {
                if (!field->crowd().isHunting(hunter.id, prey.id)) continue;
                ++hunted;
                ASSERT_FALSE(hunter.isTeammateOf(prey)) << hunter.id << " hunts " << prey.id << " in tick " << tick;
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
    field.obey({arena::Order::die});
    field.tick();
    EXPECT_FALSE(field.snakeOf(player).alive);
    field.revive(player, 1);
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
    field.steerByComputer(field.players().front(), arena::Temper::timid);
    constexpr int kMinute = 60 * arena::kTicksPerSecond;
    for (int i = 0; i < kMinute; ++i) field.tick();
    const arena::Snake& own = field.snakeOf(field.players().front());
    EXPECT_TRUE(own.alive);
    EXPECT_LE(std::ranges::count_if(field.world().snakes(),
                                    [&](const arena::Snake& one) { return one.alive && one.length > own.length; }),
              4);
}
