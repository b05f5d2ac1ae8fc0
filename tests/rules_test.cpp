// Tests the rules of matches. In a room, each player's computer simulates the match by itself, and all must get the
// same result.
#include <gtest/gtest.h>

#include <set>

#include "tests/fixed_match.h"

// If you have changed a rule, write the new number to `arena::kRulesHash`. Games with different rules then don't play
// in the same room.
TEST(Rules, FixedMatchesGiveTheRecordedHash) {
    // The hash covers whole simulated matches, so even a small change in a rule or in the order of
    // calculations can alter it.
    const uint32_t hash = hashOfFixedMatch();
    EXPECT_EQ(hash, arena::kRulesHash) << std::hex << "the new hash is 0x" << hash;
}

// Teams with players grow faster than those without. If all teams have players, or at the highest ranks, no team does.
TEST(Rules, TeamsWithPlayersGrowFasterThanTheComputersTeams) {
    const arena::Mode& mode = *arena::Mode::of(arena::team);
    // Collects only bonuses above 0, so the size of the list is the number of snakes that are
    // helped. They are read before the first tick, so they must be set when the room is created.
    const auto bonuses = [&](const Json& players, int rankId) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), players, 1);
        std::vector<double> found;
        for (const arena::Snake& snake : field->world().snakes())
            if (snake.bonus.growth > 0) found.push_back(snake.bonus.growth);
        return found;
    };
    // The seats are dealt to the three teams in turn: 0 and 3 belong to the same team, while 0, 1
    // and 2 are in different ones.
    const Json playersInOneTeam = Json::list({"0", "3"}), playersInTwoTeams = Json::list({"0", "1"}),
               playersInAllTeams = Json::list({"0", "1", "2"});
    // Each team has five snakes. One helped team gives 5 bonuses, two give 10, and with players in
    // all teams nobody is helped.
    EXPECT_EQ(bonuses(playersInOneTeam, 30101).size(), 5u);
    EXPECT_EQ(bonuses(playersInTwoTeams, 30101).size(), 10u);
    EXPECT_EQ(bonuses(playersInAllTeams, 30101).size(), 0u);
    // The bonus shrinks as the rank rises, and is gone at 30125.
    EXPECT_LT(bonuses(playersInOneTeam, 30115).at(0), bonuses(playersInOneTeam, 30101).at(0));
    EXPECT_EQ(bonuses(playersInOneTeam, 30125).size(), 0u);
}

// The ranks of the computer's seats don't count. Invalid ranks count as the lowest or the highest.
TEST(Rules, DifficultyIsTheMeanOfThePlayersRanks) {
    // Gives the first two seats, which belong to the players, the ranks to be tested. The other
    // seats keep their own, so the result would change if they were counted.
    const auto difficulty = [](arena::ModeId id, const Json& first, const Json& second) {
        const arena::Mode& mode = *arena::Mode::of(id);
        Json battle = Json::list();
        for (const Json& seat : seatsOf(mode))
            battle.push(battle.size() < 2 ? Json(seat).set("rankId", battle.size() ? second : first) : seat);
        return arena::Field::ofRoom(mode, battle, Json::list({"0", "1"}), 1)->rankDifficulty();
    };
    // The mean is placed on a scale from 0 to 1 and squared. In ranked teams the scale runs from
    // 30106 to 30125: for 30101 and 30125 the mean is 30113, which is 7 of 19 steps, so 49 / 361.
    // In the black hole it runs from 30101 to 30121: 30111 is half of it, so 0.25.
    for (const auto& [mode, first, second, expected] : std::vector<std::tuple<arena::ModeId, Json, Json, double>>{
             {arena::team, 30101, 30101, 0},
             {arena::team, 30106, 30106, 0},
             {arena::team, 30125, 30125, 1},
             {arena::team, 99999, "30125", 1},
             {arena::team, 30101, 30125, 49.0 / 361},
             {arena::team, Json(), "?", 0},
             {arena::team, -1e300, 30106, 0},
             {arena::devour, 30101, Json(), 0},
             {arena::devour, 30101, 30121, 0.25},
             {arena::devour, 30121, 99999, 1},
         })
        EXPECT_DOUBLE_EQ(difficulty(mode, first, second), expected)
            << mode << " " << first.dump() << " " << second.dump();
}

// In ranked teams, a player's snake gains more than its teammates if it is shorter than the others.
TEST(Rules, PlayersOfTeamsCatchUp) {
    const arena::Mode& mode = *arena::Mode::of(arena::team);
    struct Growth {
        double ofPlayer, ofTeammate;
    };
    // The player's snake keeps its starting length and all others get `lengthOfOthers`. The tick
    // is needed, as the bonus is worked out anew from the current lengths there.
    const auto growthBonus = [&](int rankId, double lengthOfOthers, bool away = false,
                                 const Json& players = Json::list({"0"})) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), players, 1);
        if (away) field->obey({arena::Order::steerByComputer});
        for (arena::Snake& snake : field->world().snakes())
            if (snake.id > 0) snake.length = lengthOfOthers;
        field->tick();
        const auto& snakes = field->world().snakes();
        // The first snake of the player's team other than the player. Teams have five members, so
        // there is one.
        const auto teammate =
            std::ranges::find_if(snakes, [&](const auto& one) { return one.id > 0 && one.team == snakes[0].team; });
        return Growth{snakes[0].bonus.growth, teammate->bonus.growth};
    };
    // The bonus of a player who is level is the same as for the teammates. Only the part for
    // catching up grows with the distance.
    const Growth level = growthBonus(30101, 100), behind = growthBonus(30101, 150), farBehind = growthBonus(30101, 250);
    EXPECT_GT(level.ofPlayer, 0);
    EXPECT_EQ(level.ofPlayer, level.ofTeammate);
    EXPECT_EQ(growthBonus(30101, 50).ofPlayer, level.ofTeammate) << "the player leads";
    EXPECT_GT(behind.ofPlayer, level.ofPlayer);
    EXPECT_GT(farBehind.ofPlayer, behind.ofPlayer);
    // The teammates are as far from the player as before, but their bonus must not change.
    EXPECT_EQ(farBehind.ofTeammate, level.ofTeammate);
    EXPECT_LT(growthBonus(30115, 250).ofPlayer, farBehind.ofPlayer);
    EXPECT_EQ(growthBonus(30125, 250).ofPlayer, 0);
    // Someone who doesn't steer gets neither the bonus for catching up nor that of the team.
    EXPECT_EQ(growthBonus(30101, 250, true).ofPlayer, 0) << "the player is away";
    const Json playersInAllTeams = Json::list({"0", "1", "2"});
    // With players in all teams, the bonus of the team is 0, so what remains below is the part for
    // catching up alone.
    EXPECT_EQ(growthBonus(30101, 50, false, playersInAllTeams).ofPlayer, 0) << "the player leads";
    EXPECT_GT(growthBonus(30101, 250, false, playersInAllTeams).ofPlayer, 0);
}

// The golden dragon is longer than all others, but the help for players who are behind doesn't count it.
TEST(Rules, PlayersNeedNotCatchUpWithTheDragon) {
    const arena::Mode& mode = *arena::Mode::of(arena::team);
    const auto field = arena::Field::ofRoom(mode, seatsOf(mode, 30101), Json::list({"0"}), 1);
    std::deque<arena::Snake>& snakes = field->world().snakes();
    for (arena::Snake& snake : snakes) snake.length = 1000;
    snakes[0].length = 500;
    field->tick();
    // The bonus without a dragon, for comparison. The player has half the length of the others.
    const double growth = snakes[0].bonus.growth;
    // The dragon comes after one minute, so the clock is set instead of playing that long.
    field->playedTicks = 60 * arena::kTicksPerSecond;
    field->tick();
    ASSERT_EQ(snakes.back().team, 0) << "the dragon appears";
    snakes.back().length = 5000;
    field->tick();
    // A small difference is allowed, as the lengths change a little during the ticks.
    EXPECT_NEAR(snakes[0].bonus.growth, growth, 0.03);
    // Now the player is only slightly behind the others at 1000. If the dragon's 5000 counted, the
    // player would be far behind and get more than one helmet.
    snakes[0].length = 950;
    field->obey({arena::Order::die});
    field->tick();
    field->obey({.kind = arena::Order::revive, .value = 1000});
    EXPECT_EQ(snakes[0].armour, 1);
}

TEST(Rules, ComputerSnakesOfTheBlackHoleGrowFasterWithThePlayersRanks) {
    const arena::Mode& mode = *arena::Mode::of(arena::devour);
    // The inner checks run with each call: players get no bonus, and all computer snakes get the
    // same one, which is returned.
    const auto growthBonus = [&](int rankId) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), Json::list({"0", "5"}), 1);
        field->tick();
        std::set<double> ofPlayers, ofComputerSnakes;
        // The players' snakes have the ids 0 and 1, although their seats are 0 and 5.
        for (const arena::Snake& snake : field->world().snakes())
            (snake.id < 2 ? ofPlayers : ofComputerSnakes).insert(snake.bonus.growth);
        EXPECT_EQ(ofPlayers, std::set{0.0});
        EXPECT_EQ(ofComputerSnakes.size(), 1u);
        return *ofComputerSnakes.begin();
    };
    // A bonus of -1 would mean no growth at all, so even at the lowest rank the computer's snakes
    // still grow.
    EXPECT_GT(growthBonus(30101), -1);
    EXPECT_LT(growthBonus(30101), growthBonus(30111));
    EXPECT_LT(growthBonus(30111), growthBonus(30120));
    EXPECT_LT(growthBonus(30120), 0);
    EXPECT_EQ(growthBonus(30121), 0);
}

// In the black hole, a computer snake that outweighs all players gains less from its food.
TEST(Rules, TheHeaviestPlayerLimitsTheGrowthOfHeavierSnakes) {
    const arena::Mode& mode = *arena::Mode::of(arena::devour);
    struct Growth {
        double ofAbsentPlayer, ofLightSnake, ofEqualSnake, ofHeavySnake;
        bool operator==(const Growth&) const = default;
    };
    // The first player has the length 400, unless the friend is longer.
    const auto growthBonus = [&](int rankId, double lengthOfFriend) {
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), Json::list({"0", "1", "2"}), 1);
        // The third player leaves the steering to the computer and counts as absent.
        field->obey({arena::Order::steerByComputer, 2});
        std::deque<arena::Snake>& snakes = field->world().snakes();
        // In the order of the snakes: the first player, the friend, the absent player, then three
        // computer snakes that are lighter than, equal to and heavier than the first player.
        const double lengths[] = {400, lengthOfFriend, 100, 50, 400, 800};
        for (size_t i = 0; i < std::size(lengths); ++i) snakes[i].length = lengths[i];
        field->tick();
        EXPECT_EQ(snakes[0].bonus.growth, 0);
        EXPECT_EQ(snakes[1].bonus.growth, 0);
        return Growth{snakes[2].bonus.growth, snakes[3].bonus.growth, snakes[4].bonus.growth, snakes[5].bonus.growth};
    };
    const Growth lowest = growthBonus(30101, 100);
    EXPECT_EQ(lowest.ofLightSnake, lowest.ofEqualSnake);
    // The weight grows with the cube of the length: 800 is twice 400, so the snake weighs 8 times
    // as much. What it gains, 1 plus the bonus, is divided by that.
    EXPECT_DOUBLE_EQ(1 + lowest.ofHeavySnake, (1 + lowest.ofEqualSnake) / 8) << "it weighs eight times as much";
    EXPECT_EQ(lowest.ofAbsentPlayer, -1);
    EXPECT_EQ(growthBonus(30101, 300), lowest) << "a friend who isn't the heaviest makes no difference";
    // With a friend of 500, the heavy snake has only about 4.1 times the weight of the heaviest
    // player, so it is slowed down less.
    EXPECT_GT(growthBonus(30101, 500).ofHeavySnake, lowest.ofHeavySnake);
    EXPECT_GT(growthBonus(30111, 100).ofHeavySnake, lowest.ofHeavySnake);
    // At the highest rank, all limits are gone, also for the absent player.
    EXPECT_EQ(growthBonus(30121, 100), Growth{});
}

// In endless mode, the computer's snakes have no task, so only their character decides whether they hunt.
TEST(Rules, GreedySnakesHuntOnlyAtHighRanksOfRankedTeams) {
    for (const auto& [id, rankId, hunt] :
         {std::tuple(arena::team, 30101, false), {arena::team, 30125, true}, {arena::devour, 30125, false}}) {
        arena::Mode mode = *arena::Mode::of(id);
        // Changed in the copy only. The other settings of the mode remain, so its rules for
        // hunting still apply.
        mode.id = arena::endless;
        // Makes all computer snakes greedy, so that a missing hunt can't be due to their
        // character.
        mode.timidShare = 0;
        mode.greedyShare = 1;
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), Json::list({"0"}), 1);
        field->obey({arena::Order::steerByComputer});
        std::set<int> hunters;
        for (int tick = 0; tick < 120 * arena::kTicksPerSecond; ++tick) {
            field->tick();
            // Asks after each tick, because a hunt may be short. Only hunts for the player's snake
            // count.
            for (const arena::Snake& snake : field->world().snakes())
                if (field->crowd().isHunting(snake.id, 0)) hunters.insert(snake.id);
        }
        EXPECT_EQ(!hunters.empty(), hunt) << id << " " << rankId;
    }
}

TEST(Rules, SnakesDontHuntTeammates) {
    arena::Mode mode = *arena::Mode::of(arena::team);
    // Without timid or greedy snakes, the hunts come from the tasks of the ordinary ones.
    mode.timidShare = mode.greedyShare = 0;
    const auto field = arena::Field::ofRoom(mode, seatsOf(mode), Json::list({"0", "1", "2", "3", "4", "5"}), 1);
    // The six players are handed to the computer too, so their snakes can hunt as well as be
    // hunted.
    for (uint8_t player = 0; player < 6; ++player) field->obey({arena::Order::steerByComputer, player});
    const std::deque<arena::Snake>& snakes = field->world().snakes();
    int hunted = 0;
    for (int tick = 0; tick < 120 * arena::kTicksPerSecond; ++tick) {
        field->tick();
        for (const arena::Snake& hunter : snakes) {
            for (const arena::Snake& prey : snakes) {
                if (!field->crowd().isHunting(hunter.id, prey.id)) continue;
                ++hunted;
                ASSERT_FALSE(hunter.isTeammateOf(prey)) << hunter.id << " hunts " << prey.id << " in tick " << tick;
            }
        }
    }
    // Without a single hunt, the check in the loop would have shown nothing.
    EXPECT_GT(hunted, 0);
}

// Matches use their own mathematical functions, because those of the standard library differ between computers.
TEST(Rules, MathFunctionsAreAccurate) {
    // The fixed seed makes each run test the same numbers, so a failure can be repeated.
    arena::Chance random(1);
    for (int i = 0; i < 20000; ++i) {
        // The angles go through several full turns in both directions, and `x` stays above 0, as a
        // logarithm needs.
        const double angle = random.between(-20, 20), x = random.between(1e-3, 9000), y = random.between(-3, 3);
        EXPECT_NEAR(arena::unitVector(angle).x, std::cos(angle), 1e-13);
        EXPECT_NEAR(arena::unitVector(angle).y, std::sin(angle), 1e-13);
        // Subtracting 4000 makes the second coordinate negative in some cases and positive in
        // others, so that all four quarters are covered.
        EXPECT_NEAR(arena::headingOf({y, x - 4000}), std::atan2(x - 4000, y), 1e-13);
        EXPECT_NEAR(arena::binaryLog(x), std::log2(x), 1e-13);
        // Compares the ratio, because the powers reach from tiny values to 9000³, about 7.3e11,
        // where a fixed difference would mean little.
        EXPECT_NEAR(arena::power(x, y) / std::pow(x, y), 1, 1e-12);
    }
}

TEST(Rules, RevivedSnakesHaveAHelmet) {
    arena::Field field(*arena::Mode::of(arena::endless), {}, {}, {{}}, 7);
    arena::Player& player = field.players().front();
    field.obey({arena::Order::die});
    // The order to die is carried out in the tick, so the revival has to come after it.
    field.tick();
    EXPECT_FALSE(field.snakeOf(player).alive);
    field.revive(player, 1);
    EXPECT_EQ(field.snakeOf(player).armour, 1);
}

// `length`: with which the player's snake dies. The longest other snake has the length 1000.
TEST(Rules, BeginnersWhoAreFarBehindReviveWithMoreHelmets) {
    // Returns the helmets right after the revival. The length is set before the order to die, as
    // it is the length at death that counts.
    const auto helmets = [](arena::ModeId id, int rankId, double length, int16_t keptPerMille = 1000) {
        const arena::Mode& mode = *arena::Mode::of(id);
        const auto field = arena::Field::ofRoom(mode, seatsOf(mode, rankId), Json::list({"0", "1"}), 1);
        std::deque<arena::Snake>& snakes = field->world().snakes();
        snakes[0].length = length;
        snakes[5].length = 1000;
        field->obey({arena::Order::die});
        field->tick();
        field->obey({.kind = arena::Order::revive, .value = keptPerMille});
        return snakes[0].armour;
    };
    // For each mode, the lowest rank gives full help, the middle one gives part of it and the
    // highest gives none.
    for (const auto& [id, lowest, middle, highest] :
         {std::tuple(arena::devour, 30101, 30116, 30121), {arena::team, 30101, 30120, 30125}}) {
        EXPECT_EQ(helmets(id, lowest, 100), 7) << id;
        // Keeping only half of the length would make the snake look even further behind, but the
        // number is taken from its length at death.
        EXPECT_EQ(helmets(id, lowest, 100, 500), 7) << id << ": the revival's price makes no difference";
        EXPECT_EQ(helmets(id, lowest, 990), 1) << id;
        // With 2000, the player was longer than the longest other snake and needs no help.
        EXPECT_EQ(helmets(id, lowest, 2000), 1) << id << ": the player has led";
        EXPECT_LT(helmets(id, middle, 100), 7) << id;
        EXPECT_GT(helmets(id, middle, 100), 1) << id;
        EXPECT_EQ(helmets(id, highest, 100), 1) << id;
    }
    // A length of 700 is 34 % of the leader's weight.
    EXPECT_GT(helmets(arena::devour, 30101, 700), helmets(arena::team, 30101, 700));
}

TEST(Rules, TheHoleTakesAllHelmetsAtOnce) {
    arena::World world({}, 1);
    // A world without a mode, in which the hole keeps to these values.
    world.hole = {.radius = 600, .reach = 400, .pull = 90};
    arena::Snake& snake = world.add("", 1);
    // Starts 10 outside the edge and crosses the whole hole, so the snake stays in danger long
    // enough to use up what protects it.
    world.place(snake, {610, 0}, kPi);  // heading for the other side
    snake.safeTicks = 0;
    snake.armour = 5;
    while (world.sparedSnakes.empty()) world.tick();
    // The first rescue takes all five helmets, not one for each moment in the hole.
    EXPECT_EQ(snake.armour, 0);
    const int64_t sparedAt = world.ticks();
    while (snake.alive && snake.head.x > -600) world.tick();
    // The loop also ends when the snake reaches the far edge alive, and then this fails.
    EXPECT_FALSE(snake.alive);
    // The rescue protects for about three seconds, however many helmets it took.
    EXPECT_NEAR(double(world.ticks() - sparedAt) / arena::kTicksPerSecond, 3, 0.1);
}

TEST(Rules, OpponentsHaveDifferentNames) {
    // There are far more names than snakes, so a repeated name can't be due to a lack of them.
    const std::vector<std::string> names = [] {
        std::vector<std::string> numbers;
        for (int i = 0; i < 200; ++i) numbers.push_back(std::to_string(i));
        return numbers;
    }();
    for (const auto mode : {arena::devour, arena::endless}) {
        const arena::Field field(*arena::Mode::of(mode), {}, {{1, 2}, names, {}}, {{}}, 7);
        std::set<std::string> seen;
        // `second` is false if the name was already in the set.
        for (const arena::Snake& snake : field.world().snakes())
            EXPECT_TRUE(seen.insert(snake.name).second) << snake.name;
        // Makes sure that enough snakes were compared.
        EXPECT_GT(seen.size(), 5u);
    }
}

TEST(Rules, BeginnersMeetShorterOpponents) {
    for (const arena::ModeId mode : {arena::endless, arena::survival}) {
        // Looks at the field before its first tick, so these are the starting lengths.
        auto longest = [&](double beginner) {
            const arena::Field field(*arena::Mode::of(mode), {{"beginner", beginner}}, {}, {{}}, 7);
            double length = 0;
            for (const arena::Snake& snake : field.world().snakes()) length = std::max(length, snake.length);
            return length;
        };
        // `beginner` runs from 1 for a full beginner to 0 for none. The longest opponent must grow
        // with each step down.
        EXPECT_LE(longest(1), 500);
        EXPECT_LT(longest(1), longest(0.5));
        EXPECT_LT(longest(0.5), longest(0));
    }
}

// In survival, a snake eats mostly the remains of others. Shorter opponents leave less, so beginners grow faster
// instead.
TEST(Rules, BeginnersGrowFasterInSurvival) {
    const auto growthBonus = [](arena::ModeId mode, double beginner) {
        const arena::Field field(*arena::Mode::of(mode), {{"beginner", beginner}}, {}, {{}}, 7);
        return field.snakeOf(field.players().front()).bonus.growth;
    };
    EXPECT_GT(growthBonus(arena::survival, 1), growthBonus(arena::survival, 0.5));
    EXPECT_GT(growthBonus(arena::survival, 0.5), 0);
    EXPECT_EQ(growthBonus(arena::survival, 0), 0);
    // Endless mode has the shorter opponents too, but gives no additional growth.
    EXPECT_EQ(growthBonus(arena::endless, 1), 0);
}

TEST(Rules, BeginnersReachTheTopFive) {
    arena::Field field(*arena::Mode::of(arena::endless), {{"beginner", 1}}, {}, {{}}, 7);
    // The computer plays cautiously in place of the beginner, so the result doesn't depend on a
    // person's skill.
    field.steerByComputer(field.players().front(), arena::Temper::timid);
    constexpr int kMinute = 60 * arena::kTicksPerSecond;
    for (int i = 0; i < kMinute; ++i) field.tick();
    const arena::Snake& own = field.snakeOf(field.players().front());
    EXPECT_TRUE(own.alive);
    // At most four living snakes may be longer, which leaves the fifth place or better.
    EXPECT_LE(
        std::ranges::count_if(field.world().snakes(),
                              [&](const arena::Snake& snake) { return snake.alive && snake.length > own.length; }),
        4);
}
