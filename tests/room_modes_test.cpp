// Tests the matches of ranked teams and the black hole: rules, results and stars, and revivals in the game.
#include <gmock/gmock.h>

#include "engine/input/Touch.h"
#include "engine/io/Storage.h"
#include "engine/scene/Stage.h"
#include "harness.h"
#include "match/Texts.h"
#include "native/arena/ArenaView.h"
#include "native/Messages.h"
#include "server/features/Matches.h"
#include "server/Tables.h"
#include "src/base/settings/ParMg.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/connection/SocketClient.h"
#include "src/player/User.h"
#include "tests/fixed_match.h"

namespace {
// A match without a screen, in which the player is "me".
struct MatchRun {
    // The first callback keeps the value sent with `showFinish` in `result` and drops all other
    // keys. It captures `this`, so a run must stay where it was built and can't be copied or moved
    // while the match may still call it.
    explicit MatchRun(arena::ModeId mode, const Json& start = {{"accid", "me"}})
        : match(*arena::Mode::of(mode), start, {{1, 2, 3}, {"a", "b"}, {}},
                {[this](int key, Json value) {
                     if (key == arena::showFinish) result = std::move(value);
                 },
                 [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }},
                7) {
        // Without this, the first ticks of a test would go to the dress contest instead of the
        // match.
        match.endDressContest();
    }
    // `seconds` is an upper limit: the loop also stops when the match has finished, so a test can
    // pass a generous time and then check the duration in the results.
    void play(double seconds) {
        for (int i = 0; i < seconds * arena::kTicksPerSecond && match.phase() != arena::Match::Phase::finished; ++i)
            match.tick();
    }
    // Gives an empty `Json` if the match has not finished yet or no row has the accid "me".
    Json ownResult() const {  // the player's row in the results
        // The black hole reports one flat list under "data", and ranked teams a list of teams
        // under "matchList". Wrapping the flat list as a single team lets the same two loops
        // search both.
        const Json teams = result.has("data") ? Json::list({result["data"]}) : result["matchList"];
        for (const Json& team : teams)
            for (const Json& row : team)
                if (row["accid"] == "me") return row;
        return {};
    }
    // Declared before `match`, so it is constructed first and destroyed last. The callback given
    // to the match can thus write to it during the whole life of the match.
    Json result;
    arena::Match match;
};
}  // namespace

TEST(RoomModes, TheFirstTeamWithTheRequiredTotalLengthWins) {
    MatchRun run(arena::team);
    // Nobody steers in this test, so the computer has to play for the player as well.
    run.match.setAutopilot(true);
    run.play(300);
    std::vector<double> sums;
    for (const Json& team : run.result["matchList"]) {
        // The reference stays valid while the players are added up, because `sums` grows again
        // only at the next team.
        double& sum = sums.emplace_back(0);
        EXPECT_EQ(team.size(), 5);
        for (const Json& player : team) {
            sum += player["length"].number();
            arena::Player seat;
            // The results count the seats from 1, the snakes count from 0.
            seat.snake = int(player["index"].integer()) - 1;
            // The results and the log must agree on the length of each single player, not just on
            // the sums.
            EXPECT_EQ(player["length"], run.match.localField()->logRecord(seat, "1")["len"]);
        }
    }
    ASSERT_EQ(sums.size(), 3);
    // The winner may pass 4000 by what it gains in its last moment, hence the tolerance of 60.
    EXPECT_NEAR(sums[0], 4000, 60);
    // The race adds up fractions, while the results hold whole numbers. The rows of the winners
    // must add up to the rounded-down team length, without an error from rounding each player
    // separately.
    EXPECT_EQ(sums[0], std::floor(std::ranges::max(run.match.challenge()->race->teamLengths)))
        << "the match has shown another length";
    EXPECT_LT(sums[1], 4000);
    EXPECT_TRUE(std::ranges::is_sorted(sums, std::greater()));
    // Shows that the team length has ended the match and not the time limit given to `play`.
    EXPECT_LT(run.result["duration"].number(), 300);
    const Json& best = run.result["topThree"];
    ASSERT_EQ(best.size(), 3);
    // `topThree` is sorted by length across all teams. The loop below then checks that nobody in
    // any team is longer than its first entry.
    EXPECT_GE(best[0]["length"].number(), best[1]["length"].number());
    EXPECT_GE(best[1]["length"].number(), best[2]["length"].number());
    for (const Json& team : run.result["matchList"]) {
        for (const Json& player : team) {
            EXPECT_LE(player["length"].number(), best[0]["length"].number());
            // Works in both directions: the best player must have the mark, and everyone else must
            // not.
            EXPECT_EQ(player["selfIsMvp"] == true, player["index"] == best[0]["index"]);
        }
    }
}

TEST(RoomModes, ACrashCostsHalfOfTheLengthDownTo100) {
    MatchRun run(arena::team);
    // 600 is halved to 300. Half of 150 would be 75, so the lower limit raises it to 100.
    for (const auto& [before, after] : {std::pair(600.0, 300.0), {150.0, 100.0}}) {
        arena::Snake& me = run.match.localField()->world().snakes()[size_t(run.match.player().id)];
        me.length = before;
        run.match.die("");
        // The death must be processed by a tick before `setBonus` can answer the revival. The new
        // length can be read right after that call, without another tick.
        run.match.tick();
        run.match.setBonus({{"fuhuoType", 4}});
        EXPECT_NEAR(run.match.player().length, after, 1);
    }
}

// The dragon is an additional snake that appears after a minute. Its death rewards the whole team
// of the killer, not just the killer.
TEST(RoomModes, KillingTheDragonHelpsTheTeam) {
    MatchRun run(arena::team);
    arena::Field& field = *run.match.localField();
    arena::World& world = field.world();
    // Sets the clock forward to one minute instead of playing it, so that the dragon appears
    // within the next second.
    field.playedTicks = 60 * arena::kTicksPerSecond;
    const size_t snakesBefore = world.snakes().size();
    run.play(1);
    ASSERT_EQ(world.snakes().size(), snakesBefore + 1);
    const int me = run.match.player().id, team = run.match.player().team;
    // New snakes are appended, so the last one is the dragon. The count checked above makes sure
    // that it is there.
    arena::Snake& dragon = world.snakes().back();
    // Takes away the protection of a new snake, which could otherwise spare it.
    dragon.safeTicks = dragon.armour = 0;
    world.kill(dragon, me);
    // The reward, the news and the titles are read after this tick, which processes the kill.
    run.match.tick();
    // Teammates get a reach of 20, and the snakes of the other teams must stay at 0.
    for (const arena::Snake& snake : world.snakes()) EXPECT_EQ(snake.bonus.reach, snake.team == team ? 20 : 0);
    EXPECT_EQ(std::ranges::count(run.match.news, arena::texts::kOurDragon), 1);
    EXPECT_GT(std::ranges::count(run.match.challenge()->titles(run.match.player()), 4), 0);
}

TEST(RoomModes, TheBlackHoleGivesStarsForThePlaceAndTheDressLevel) {
    arena::Mode mode = *arena::Mode::of(arena::devour);
    // The dress level adds no star at 9, one at 10 and two at 25. More levels add nothing further,
    // as 99 shows.
    for (const auto& [level, bonus] : {std::pair(9, 0), {10, 1}, {25, 2}, {99, 2}}) {
        Json battle = seatsOf(mode);
        // The room has a single player, "0", who sits in the first seat, so the level is set
        // there.
        battle.item(0).set("dressLv", level);
        const auto field = arena::Field::ofRoom(mode, battle, Json::list({"0"}), 1);
        const arena::Snake& me = field->snakeOf(field->players().front());
        // The pairs lie on the borders of the steps: 5 stars for place 1, 3 up to place 3, 2 up to
        // place 10, 1 up to place 20, then none. With dress level 25, place 4 gives 2 + 2 = 4
        // stars.
        for (const auto& [place, stars] : {std::pair(1, 5), {2, 3}, {3, 3}, {4, 2}, {10, 2}, {11, 1}, {20, 1}, {21, 0}})
            EXPECT_EQ(field->starsOf(me, place).sum(), stars + bonus) << level << ", " << place;
    }
}

// Titles are given as rows of the table `kda`. The killed snake has earned none.
TEST(RoomModes, PlayersGetTheTitlesTheyHaveEarned) {
    using Titles = std::vector<int>;
    struct Case {
        arena::ModeId mode;
        // The titles expected for the player, for the last snake killed, and for a snake that took
        // no part in the kills.
        Titles best, killed, other;
    };
    for (const Case& c : {Case{arena::team, {1, 2, 3, 5}, {}, {3}}, {arena::devour, {6, 7, 8, 9}, {}, {8}}}) {
        MatchRun run(c.mode);
        run.match.tick();
        arena::World& world = run.match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(run.match.player().id)];
        // Makes the player long enough for the titles that depend on length. The victims are
        // shortened to 100 below.
        me.length = 1500;
        int killed = 0;
        // Goes from the last snake downwards and stops after three kills, so that the snake with
        // the index 1 is still untouched when its titles are checked. Index 0 is left out.
        for (int i = int(world.snakes().size()) - 1; i > 0 && me.kills < 3; --i) {
            arena::Snake& other = world.snakes()[size_t(i)];
            // Teammates are no victims. In the black hole, this skips nobody unless snakes share a
            // team there.
            if (other.isTeammateOf(me)) continue;
            // Protection is removed from each victim just before the kill, so that the kill
            // counts.
            other.safeTicks = 0;
            other.armour = 0;
            other.length = 100;
            world.kill(other, me.id);
            run.match.tick();
            killed = i;
            const auto titles = run.match.challenge()->titles(me);
            // The count is compared with a condition, which is 1 or 0: title 5 must appear exactly
            // once after the third kill in ranked teams, and not at all before that or in the
            // black hole.
            EXPECT_EQ(std::ranges::count(titles, 5), c.mode == arena::team && me.kills == 3) << "three in a row";
        }
        const arena::Challenge& challenge = *run.match.challenge();
        EXPECT_EQ(challenge.titles(me), c.best);
        EXPECT_EQ(challenge.titles(world.snakes()[size_t(killed)]), c.killed);
        EXPECT_EQ(challenge.titles(world.snakes()[1]), c.other);
        // The log for the server must carry the same titles as the match shows.
        EXPECT_EQ(run.match.localField()->logRecord(run.match.localField()->players().front(), "1")["titles"],
                  Json(c.best));
    }
}

TEST(RoomModes, TheLogMarksTheBestPlayer) {
    MatchRun run(arena::team);
    arena::Field& field = *run.match.localField();
    for (const bool best : {true, false}) {
        // 9000 is longer than everyone else and 1 is shorter, so the player is first and then
        // last.
        field.snakeOf(field.players().front()).length = best ? 9000 : 1;
        // The record is made without a tick in between, so it must rank by the current lengths and
        // not by an order stored earlier.
        const Json log = field.logRecord(field.players().front(), "1");
        EXPECT_EQ(log["mvp"].flag(), best);
        // The last place equals the number of ranked snakes.
        EXPECT_EQ(log["rank"], best ? 1 : int(field.ranking().size()));
    }
}

TEST(RoomModes, APaidRevivalKeepsMoreWeight) {
    const Json& shares = table("hd_modelChange");
    MatchRun run(arena::devour);
    // A copy, so that trying out lengths doesn't change the running match.
    arena::Snake snake = run.match.player();
    for (const double length : {20, 150, 300, 800, 2000}) {
        snake.length = length;
        const arena::Field& field = *run.match.localField();
        // The last argument tells the two kinds of revival apart. The one with `false` must keep
        // the larger share at each length, from very short to very long.
        EXPECT_GT(field.keptPerMille(shares, snake, false), field.keptPerMille(shares, snake, true)) << length;
    }
}

// The player boosts all the time, and each second a snake dies nearby. Lessons come only while the player has time.
TEST(RoomModes, BeginnersLearnToSaveTheirWeightAndToEatRemains) {
    using namespace arena::texts;
    // In each situation before `hasTime`, the player is busy, safe or not in control, and no
    // lesson may come.
    enum Situation { isProtected, isNearHole, isSteeredByComputer, isDead, kills, hasTime };
    // The victims are taken from here on, one per second. The longest call plays 15 seconds and so
    // uses the snakes 20 to 34 of 40.
    constexpr size_t kFirstVictim = 20;
    const arena::Mode& mode = *arena::Mode::of(arena::devour);
    // Only the lowest tier gets lessons. The next one goes through the same events and must get
    // none.
    for (const int tier : {30101, 30102}) {
        Json battle = seatsOf(mode);
        battle.item(0).set("rankId", tier);
        const auto field = arena::Field::ofRoom(mode, battle, Json::list({"0"}), 7);
        arena::World& world = field->world();
        arena::Snake& me = field->snakeOf(field->players().front());
        me.deathless = true;  // until `world.kill`
        std::vector<std::string> lessons;
        std::vector<double> lessonSeconds;
        auto play = [&](Situation situation, size_t seconds) {
            field->obey(
                {situation == isSteeredByComputer ? arena::Order::steerByComputer : arena::Order::steerByPlayer, 0});
            for (size_t tick = 0; tick < seconds * arena::kTicksPerSecond; ++tick) {
                if (tick % arena::kTicksPerSecond == 0) {
                    // Brings the snake back each second, because it would otherwise leave its spot
                    // while boosting. It lies either 200 beyond the edge of the hole or far out at
                    // 1800.
                    world.place(me, {0, situation == isNearHole ? world.hole.radius + 200 : 1800}, 0, 0);
                    arena::Snake& victim = world.snakes()[kFirstVictim + tick / arena::kTicksPerSecond];
                    victim.length = 300;
                    world.place(victim, me.head + Vec2{0, 300}, 0, 0);
                    victim.safeTicks = victim.armour = 0;
                    // The death is credited to the player only in the situation `kills`. Otherwise
                    // the remains appear nearby without the player having fought.
                    world.kill(victim, situation == kills ? me.id : arena::kNobody);
                }
                // Boosting costs length, so it is set again in each tick. The protection is set
                // again too, as it would run out or come back by itself.
                me.length = 300;
                me.safeTicks = situation == isProtected ? 99 : 0;
                me.armour = 0;
                if (situation == isDead) world.kill(me);
                me.wantsBoost = true;
                field->tick();
                // The news is collected after each tick. The exact list expected at the end also
                // shows that an entry isn't delivered twice.
                for (const arena::Field::News& news : field->news) {
                    EXPECT_EQ(news.snake, me.id);  // nobody else reads it
                    lessons.push_back(news.text);
                    lessonSeconds.push_back(field->playedSeconds());
                }
            }
        };
        // `kills` has to come last, as the time of the last kill is worked out from the end of
        // this loop.
        for (const Situation situation : {isProtected, isNearHole, isSteeredByComputer, isDead, kills}) {
            play(situation, 5);
            EXPECT_THAT(lessons, testing::IsEmpty()) << situation;
        }
        // The last of the five kills happens at the start of the fifth second, which is one second
        // before the end.
        const double lastKill = field->playedSeconds() - 1;
        play(hasTime, 15);
        if (tier == 30102) {
            EXPECT_THAT(lessons, testing::IsEmpty());
            continue;
        }
        ASSERT_THAT(lessons, testing::ElementsAre(kBoostCosts, kEatRemains));
        // The first lesson waits at least three seconds after the player's last kill, and the
        // second at least three seconds after the first, so that there is time to read.
        EXPECT_GE(lessonSeconds[0], lastKill + 3);
        EXPECT_GE(lessonSeconds[1], lessonSeconds[0] + 3);
    }
}

TEST(RoomModes, TheHoleGrowsAndSwallowsAndTheResultsRankByWeight) {
    MatchRun run(arena::devour);
    const double firstRadius = run.match.localField()->world().hole.radius;
    run.play(5);
    // Helmets or the protection after the start would save the snake, so both are removed before
    // its head is put into the centre of the hole.
    run.match.localField()->world().snakes()[size_t(run.match.player().id)].armour = 0;
    run.match.localField()->world().snakes()[size_t(run.match.player().id)].safeTicks = 0;
    run.match.localField()->world().snakes()[size_t(run.match.player().id)].head = {};
    run.match.tick();
    EXPECT_EQ(run.match.phase(), arena::Match::Phase::revivalOffered);
    // Must be read before the revival, which changes the weight.
    const double weight = run.match.scoreOf(run.match.player());
    run.match.setBonus({{"fuhuoType", 2}});
    // A revival must not add weight, except that a very light snake may be raised, at most to
    // 1000.
    EXPECT_LE(run.match.scoreOf(run.match.player()), std::max(weight, 1000.0));
    // The snake must come back well outside the hole, or it would be swallowed again at once.
    EXPECT_GT(run.match.player().head.length(), run.match.localField()->world().hole.radius + 100);
    run.match.setAutopilot(true);
    run.play(240);
    EXPECT_GT(run.match.localField()->world().hole.radius, 2 * firstRadius);
    const Json list = run.result["data"];
    ASSERT_EQ(list.size(), 40);
    // Each row is compared with the one before it. Equal weights are allowed.
    for (int i = 1; i < 40; ++i) EXPECT_GE(list[i - 1]["weight"].number(), list[i]["weight"].number());
    EXPECT_EQ(list[0]["addStar"].integer(), 5);  // 4 for the place, 1 for the best player
    EXPECT_EQ(list[2]["addStar"].integer(), 3);
    EXPECT_EQ(list[39]["addStar"].integer(), 0);
}

// The game shows the match slightly ahead of the server. At the end, the snake must not jump back, and the scores shown
// must be those of the results.
TEST(RoomModes, TheEndIsSmoothAndShowsTheScoresOfTheResults) {
    // A copy, so that the shorter duration stays in this test.
    arena::Mode mode = *arena::Mode::of(arena::devour);
    mode.matchSeconds = 20;
    // The data that a room gets at its start: the seats, the seed and who plays. The match builds
    // its field from it through the `Feed`.
    const Json room{{"battle", seatsOf(mode)}, {"match", {{"seed", 7}, {"players", Json::list({"0"})}}}};
    Json result;
    arena::Match match(mode, {{"accid", "0"}},
                       {[&](int key, Json value) {
                            if (key == arena::showFinish) result = std::move(value);
                        },
                        [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }},
                       std::make_unique<arena::Feed>(mode, room, "0", [](int, const std::string&) {}), 0);
    match.endDressContest();
    constexpr int kTicksPerMessage = 3;
    // The comparison relies on the order of the phases: all phases before `ending` count as
    // running.
    for (int tick = 0; match.phase() < arena::Match::Phase::ending; ++tick) {
        // One second more than the match lasts, so that a match that doesn't end fails the test
        // instead of running forever.
        ASSERT_LT(tick, 21 * arena::kTicksPerSecond);
        // Each message releases three ticks. At tick 0 it covers 0 to 3, at tick 3 it covers 3 to
        // 6, and so on without gaps.
        if (tick % kTicksPerMessage == 0) match.receiveTicks({{"from", tick}, {"to", tick + kTicksPerMessage}});
        const Vec2 before = match.player().head;
        // The direction turns a little in each tick, so the snake moves in a curve. A wrong
        // prediction would show more clearly than on a straight line.
        match.steer(tick * 0.01, false);
        match.tick();
        // Only the last five seconds matter here, when the shown match and the server's come
        // together.
        if (match.playedSeconds() < 15) continue;
        const Vec2 step = match.player().head - before, direction = arena::unitVector(match.player().heading);
        // The product with the direction is the distance moved forwards. It would be negative if
        // the snake jumped back, and close to 0 if it stopped.
        EXPECT_GT(step.x * direction.x + step.y * direction.y, 1) << tick;
        // The opposite error: a leap ahead to catch up.
        EXPECT_LT(step.length(), 8) << tick;
    }
    // The results must not be there yet, so that the scores read next are those shown at the end
    // and not ones taken from the results.
    EXPECT_FALSE(result.exists());
    std::vector<double> shown, reported;
    for (const arena::Snake* snake : match.ranking()) shown.push_back(match.scoreOf(*snake));
    // Two seconds without further messages are enough for the results to arrive.
    for (int tick = 0; tick < 2 * arena::kTicksPerSecond; ++tick) match.tick();
    for (const Json& row : result["data"]) reported.push_back(row["weight"].number());
    // Compares the values exactly and in order, so the ranking must be the same too.
    EXPECT_EQ(shown, reported);
}

TEST(RoomModes, StarsChangeTheTier) {
    // `star` is the number of stars a tier holds. The ids have a gap, so the next tier must be
    // found by its position in the list and not by adding 1.
    const Json tiers = Json::list({{{"id", 1}, {"star", 3}}, {{"id", 2}, {"star", 5}}, {{"id", 7}, {"star", 100}}});
    struct Case {
        int tier, stars, place, change, newTier, newStars;
    };
    // A star too many leads to the next tier with one star: tier 1 with 3 stars becomes tier 2
    // with 1. Losing the last star leads to the full tier below: tier 7 with 1 star becomes tier 2
    // with 5. The second place changes nothing, and the lowest tier can't fall below one star.
    for (const Case& c : {Case{1, 2, 1, 1, 1, 3},
                          {1, 3, 1, 1, 2, 1},
                          {2, 5, 1, 1, 7, 1},
                          {2, 4, 2, 0, 2, 4},
                          {7, 1, 3, -1, 2, 5},
                          {2, 1, 3, -1, 1, 3},
                          {1, 1, 3, 0, 1, 1}}) {
        SCOPED_TRACE(Json::list({c.tier, c.stars, c.place}).dump());
        // Must be set before the match is created, so that the match starts from the stars of this
        // case.
        Storage::setText("GRANDING_STAR", std::to_string(c.stars));
        MatchRun run(arena::team, {{"accid", "me"}, {"rankId", c.tier}, {"tiers", tiers}});
        const int own = run.match.player().team;
        // Puts the own team in the wanted place. The middle expression numbers the other two teams
        // 1 and 2, seen from the own team. With place 2, only number 1 is below 2 and gets 400,
        // the other gets 200, and the own 300 lies between them.
        for (arena::Snake& snake : run.match.localField()->world().snakes())
            snake.length = snake.team == own ? 300 : (snake.team + 3 - own) % 3 < c.place ? 400 : 200;
        run.match.finish();
        const Json ownResult = run.ownResult();
        EXPECT_EQ(ownResult["starChange"], c.change);
        EXPECT_EQ(ownResult["selfRank"]["id"], c.newTier);
        EXPECT_EQ(ownResult["selfRank"]["star"], c.newStars);
    }
    // The storage outlives this test, so later ones must not find the stars of the last case.
    Storage::setText("GRANDING_STAR", "1");
}

// The game works out the stars for its results, and the server works them out again from the log
// of the match. Both must reach the same number.
TEST(RoomModes, TheResultsAndTheServerAddTheSameStars) {
    constexpr int kStarsBefore = 7;
    Storage::setText("GRANDING_STAR", std::to_string(kStarsBefore));
    const struct {
        arena::ModeId id;
        const char *model, *accountField, *starsField, *rankField;
        int longest, shortest;
    } modes[] = {{arena::team, "rank", "rank", "starChange", "selfRank", 1, -1},
                 {arena::devour, "devour", "blackHole", "addStar", "newSeason", 5, 0}};
    for (const auto& mode : modes) {
        // A length of 9000 is enough for the first place and 1 for the last, so both ends of the
        // scale are tried.
        for (const auto& [length, stars] : {std::pair(9000, mode.longest), {1, mode.shortest}}) {
            SCOPED_TRACE(std::string(mode.model) + ", length " + std::to_string(length));
            MatchRun run(mode.id, {{"accid", "me"}, {"rankStar", kStarsBefore}});
            arena::Field& field = *run.match.localField();
            const arena::Player& me = field.players().front();
            field.snakeOf(me).length = length;
            run.match.tick();
            run.match.finish();
            const Json ownResult = run.ownResult();
            EXPECT_EQ(ownResult[mode.starsField], stars);
            // For ranked teams, 7 stars become 8 or 6. In the black hole, they become 12 or stay
            // 7.
            EXPECT_EQ(ownResult[mode.rankField]["star"], kStarsBefore + stars);

            LocalServer server{{}};
            // The room has the id 1, and the log record below gets the same `roomId`, which links
            // the record to this room.
            server.account("me").set("room", {{"id", 1}, {"model", mode.model}});
            server.account("me").ensure(mode.accountField).set("stars", kStarsBefore);
            // The record comes from the same field as the results, so a difference can only lie in
            // the calculation.
            server.schedule("me", kSettleMatchLink, field.logRecord(me, "1").set("roomId", 1));
            EXPECT_EQ(server.readAccount("me")[mode.accountField]["stars"], kStarsBefore + stars);
        }
    }
    Storage::setText("GRANDING_STAR", "1");
}

// Google Test creates a new object for each test, so each one begins with its own game and must
// call `start` first.
class RoomModesInTheGame : public testing::Test, protected PlayedGame {};

TEST_F(RoomModesInTheGame, ALateReplyChargesARevivalOnce) {
    start();
    ASSERT_TRUE(reach("hall"));
    // The reply takes 16 seconds. The second tap may fail, as the panel need not accept it. The
    // waits of 10 and 12 seconds after the payment reach beyond the late reply.
    playAll({"open FuhuoPanel11 {\"isOwn\": true, \"lenName\": \"1吨\", \"len\": 1000000}", "wait 3",
             "delay devour_resurrection 16", "tap btn_pay", "try tap btn_pay", "wait 10", "clear", "wait 12",
             "expect no FuhuoPanel11", "wait 3"});
    // An empty text means that the check has found nothing wrong.
    EXPECT_EQ(app.game.check(), "");
}

TEST_F(RoomModesInTheGame, DiamondsReplaceMissingRevivalCards) {
    start();
    // Removes all cards, both the lasting and the timed ones, so that diamonds are the only way to
    // pay.
    playAll({"account bag {}", "account timedItems []"});
    ASSERT_TRUE(reach("hall"));
    const double before = PD::user.diamond;
    playAll({"open FuhuoPanel11 {\"isOwn\": true, \"lenName\": \"1吨\", \"len\": 1000000}", "wait 3",
             "expect text text_diamond 10", "tap btn_pay", "tap btn_confirm", "wait 1", "expect no FuhuoPanel11"});
    // Exactly the 10 diamonds shown in the panel are taken.
    EXPECT_EQ(PD::user.diamond, before - 10);
    EXPECT_EQ(app.game.check(), "");
}

// The server is slow to answer the request for a match (1010, Messages::Matching).
TEST_F(RoomModesInTheGame, ClosingTheLobbyCancelsTheMatching) {
    start();
    ASSERT_TRUE(reach("hall"));
    // The panel is closed while the answer is still three seconds away. The long wait gives the
    // late answer time to start a match, which must not happen.
    playAll({"tap modeSc", "wait 2", "delay #1010 3", "tap btn_start", "tap DevourPanel/btn_close", "wait 20",
             "expect state hall"});
}

TEST_F(RoomModesInTheGame, ThePlayerCanReviveAfterEachDeathInTheBlackHole) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"tap modeSc", "wait 2", "tap btn_start", "wait for btn_leave 60", "wait 9"});
    // The kinds of revival alternate, so that a free one follows a paid one. Each round must close
    // the panel before the next death.
    for (const char* command : {"tap btn_free", "tap btn_pay", "tap btn_free"})
        playAll({"native die", "wait 2.5", command, "wait 2", "expect no FuhuoPanel"});
    EXPECT_EQ(app.game.check(), "");
}

// The space bar and a click boost in the match, and revive when a revival is offered.
TEST_F(RoomModesInTheGame, APressMeantForBoostingDoesNotRevive) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"tap modeSc", "wait 2", "tap btn_start", "wait for btn_leave 60", "wait 9", "native die",
             "wait for btn_free"});
    // Both buttons are touched briefly as soon as the offer appears, as by a player who was still
    // boosting. These touches must not count.
    for (const char* button : {"btn_free", "btn_pay"}) {
        driver.touch(button, TouchPhase::began);
        driver.wait(0.05);
        driver.touch(button, TouchPhase::ended);
    }
    // The first press of the space bar also comes too early. After two seconds the offer has been
    // visible long enough, and the second press revives.
    playAll({"key space", "wait 2"});
    EXPECT_TRUE(driver.shown("FuhuoPanel"));
    playAll({"key space", "wait 2", "expect no FuhuoPanel"});
}

// The price is right even if the reply comes after the revival, or if the next price could not be loaded.
TEST_F(RoomModesInTheGame, APaidRevivalCostsTheShownPrice) {
    start();
    ASSERT_TRUE(reach("hall"));
    // Nine cards are enough for the prices used here. The delay lets the reply come after the
    // snake is alive again.
    playAll({"account bag.45001 9", "account timedItems []", "tap modeSc", "wait 2", "tap btn_start",
             "wait for btn_leave 60", "wait 9", "delay devour_resurrection 0.1"});
    // Checks the price shown before it pays. It doesn't check that the panel closes, because one
    // of the payments below leaves it open.
    auto dieAndPay = [&](const char* cost) {
        playAll({"native die", "wait 2.5"});
        EXPECT_EQ(driver.text("btn_pay/text_card"), cost);
        playAll({"tap btn_pay", "wait 2"});
    };
    dieAndPay("1");
    // The request for the next price fails from here on, so after the second revival the game
    // still knows only the price 2.
    playAll({"expect no FuhuoPanel", "fail devour_resurrection_popup"});
    dieAndPay("2");
    playAll({"expect no FuhuoPanel", "clear"});
    dieAndPay("2");
    // The third payment was offered at the old price of 2. The panel stays open and now shows the
    // real price of 3, so that the player can decide again.
    EXPECT_EQ(driver.text("btn_pay/text_card"), "3");
    playAll({"account bag.45001 6", "tap btn_pay", "wait 2", "expect no FuhuoPanel", "expect sums"});
}

// The match server is often connected again before the game server.
TEST_F(RoomModesInTheGame, TheMatchContinuesAfterBothConnectionsBreak) {
    start();
    ASSERT_TRUE(reach("hall"));
    // Chooses the mode and goes straight to the fight, without using the hall's buttons.
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    for (const char* when : {"during the dress contest", "in the match", "on another network"}) {
        // The first letter of the text selects the kind of interruption below: "on another
        // network" is the only one that begins with an o.
        SCOPED_TRACE(when);
        // connects again at once (14001: NativeCommand::connectFightSocket)
        if (*when == 'o') playAll({"push networkChange {}", "wait 1", "expect sent native 14001"});
        else playAll({"drop fight", "drop game"});
        playAll({"wait 6", "expect no DialogPanel", "expect state fight"});
        driver.wait(8);
        const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        EXPECT_GT(match.playedSeconds(), 1);
        // The player has pressed nothing since the interruption, so the computer steers for now.
        EXPECT_TRUE(match.isSteeredByComputer());
        // Holding a key for a second must give control back to the player and turn the snake
        // downwards, which is a negative heading.
        Input::key(keyDown, true);
        driver.wait(1);
        Input::key(keyDown, false);
        EXPECT_FALSE(match.isSteeredByComputer());
        EXPECT_LT(match.player().heading, 0);
    }
    app.sent();
    // Runs the game to its end before the messages are searched, so that those sent while quitting
    // are included.
    app.engine().quit();
    app.engine().run();
    EXPECT_FALSE(app.takeSent("native " + std::to_string(NativeCommand::leaveFight)))
        << "the player can still return to the match";
}

// After half a minute, a window offers to connect again. It closes if the connection returns by itself.
TEST_F(RoomModesInTheGame, ALongLossOfTheConnectionIsReported) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    playAll({"wait 14"});
    // The first letter selects the branch below, so a new text needs a letter of its own.
    for (const char* method : {"by itself", "connect", "login"}) {
        SCOPED_TRACE(method);
        SocketFightClient::disConnect();
        // The hint appears at once, but the window must not be there for 26 seconds. It then has
        // to come within the next six.
        playAll({"expect text TipPanel 网络不太给力*", "wait 26", "expect no DialogPanel", "wait for btn_connect 6"});
        // The connection returns while the window is open. The window must then close without a
        // tap.
        if (*method == 'b') SocketFightClient::connect();
        if (*method == 'c') {
            app.nativeLayer().call(NativeCommand::disFightConnect, "");
            playAll({"wait 28", "tap btn_connect", "wait 2.5", "expect no DialogPanel", "wait 6"});
        }
        // Leaves the loop with the window still open, because the button for the login is tapped
        // after it.
        if (*method == 'l') break;
        playAll({"wait 6", "expect no DialogPanel", "expect state fight"});  // the match catches up first
        const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        const double played = match.playedSeconds();
        driver.wait(1);
        // The match must really run on: its clock has to advance by more than half a second in one
        // second.
        EXPECT_GT(match.playedSeconds(), played + 0.5);
    }
    playAll({"tap btn_login", "wait 3", "expect no DialogPanel"});
    EXPECT_NE(app.state(), "fight");
}

TEST_F(RoomModesInTheGame, ARevivalIsOfferedAgainIfItsMessageIsLost) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    // Only the first message of this kind is dropped, so the second attempt gets through.
    app.script("#" + std::to_string(Messages::BattleResurrection), {.action = ServerScript::Action::drop, .times = 1});
    // The panel closes after the tap as if all were well. As the snake stays dead, it must come
    // back within four seconds.
    playAll({"wait 13", "native auto", "wait 2", "native die", "wait for FuhuoPanel", "tap btn_revive", "wait 1",
             "expect no FuhuoPanel", "wait for FuhuoPanel 4", "tap btn_revive", "wait 4", "expect no FuhuoPanel"});
}

// Without an answer, the snake revives by itself. The player steers it again after the next key press.
TEST_F(RoomModesInTheGame, TheRevivalOfferClosesWhenTheSnakeIsAlive) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    driver.wait(14);
    const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
    // The order matters. After the first round, the computer steers because the snake has revived
    // by itself, and the second round begins without a key press.
    for (const bool steered : {true, false}) {  // the second time, the player is idle
        SCOPED_TRACE(steered);
        if (steered) playAll({"key up 0.5"});
        EXPECT_EQ(match.isSteeredByComputer(), !steered);
        playAll({"native die", "wait for FuhuoPanel"});
        // Nobody answers the offer, so the revival has to come by itself within 15 seconds.
        EXPECT_TRUE(driver.waitUntil([&] { return match.player().alive; }, 15));
        driver.wait(0.1);
        EXPECT_FALSE(driver.shown("FuhuoPanel"));
    }
    playAll({"key down 1"});
    EXPECT_FALSE(match.isSteeredByComputer());
}

// The server has revived the snake, but its reply arrives when the game is about to offer a revival again.
TEST_F(RoomModesInTheGame, AnAcceptedRevivalIsNotOfferedAgain) {
    start();
    ASSERT_TRUE(reach("hall"));
    // The connection breaks right after the tap, so the reply to the revival is held up.
    playAll({"tap modeSc", "wait 2", "tap btn_start", "wait for btn_leave 60", "wait 9", "native die", "wait 2.5",
             "tap btn_free", "drop fight"});
    const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
    EXPECT_TRUE(driver.waitUntil([&] { return match.player().alive; }, 15));
    // Gives a second offer the time to appear before the check.
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FuhuoPanel"));
}

// A dead player sees the results before the server has saved the match.
TEST_F(RoomModesInTheGame, AMatchUnlocksFeaturesEvenIfThePlayerIsDeadOrLeavesAtOnce) {
    start();
    // Empties the history and locks both features, so that only the matches played here can unlock
    // them.
    playAll({"wait for load2", "account history {}", R"(account locks {"25": 0, "28": 0})"});
    ASSERT_TRUE(reach("hall"));
    // With 6 or 13 matches before, the next one brings the unlocking. The last value tells whether
    // the player stays a second at the results or leaves at once.
    for (const auto& [feature, matchesBefore, stays] :
         {std::tuple{PD::funcEnums::UserCenter, "6", true}, {PD::funcEnums::CLASSICS, "13", false}}) {
        SCOPED_TRACE(stays);
        playAll({"account history.days 1", ("account history.matches " + std::string(matchesBefore)).c_str(),
                 "tap modeZd", "wait 2", "tap btn_start", "wait for FightPanel 60", "wait 14", "native die", "wait 1",
                 "native finish", "wait for FinishPanel 10"});
        // The results are already visible but the feature is still locked, because the match has
        // not been saved yet.
        EXPECT_EQ(PD::getFuncState(feature), PD::funcLockStateEnums::Locked);
        if (stays) driver.wait(1);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        // Back in the hall, the feature must be unlocked, whether the player stayed or not.
        EXPECT_NE(PD::getFuncState(feature), PD::funcLockStateEnums::Locked);
    }
}
