// The matches in rooms: what decides them, and that their results tell what happened.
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
struct Played {
    explicit Played(arena::ModeId mode, const Json& start = {{"accid", "me"}})
        : match(*arena::Mode::of(mode), start, {{1, 2, 3}, {"a", "b"}, {}},
                {[this](int key, Json value) {
                     if (key == arena::showFinish) result = std::move(value);
                 },
                 [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }},
                7) {
        match.endDressContest();
    }
    void run(double seconds) {
        for (int i = 0; i < seconds * arena::kTicksPerSecond && match.phase() != arena::Match::Phase::finished; ++i)
            match.tick();
    }
    Json own() const {  // what the results say of the player
        const Json teams = result.has("data") ? Json::list({result["data"]}) : result["matchList"];
        for (const Json& team : teams)
            for (const Json& row : team)
                if (row["accid"] == "me") return row;
        return {};
    }
    Json result;
    arena::Match match;
};
}  // namespace

TEST(RoomModes, TheFirstTeamWhoseLengthsReachTheGoalWins) {
    Played played(arena::team);
    played.match.setAutopilot(true);
    played.run(300);
    std::vector<double> sums;
    for (const Json& team : played.result["matchList"]) {
        double& sum = sums.emplace_back(0);
        EXPECT_EQ(team.size(), 5);
        for (const Json& player : team) {
            sum += player["length"].number();
            arena::Player booked;
            booked.snake = int(player["index"].integer()) - 1;
            EXPECT_EQ(player["length"], played.match.localField()->logRecord(booked, "1")["len"]);
        }
    }
    ASSERT_EQ(sums.size(), 3);
    EXPECT_NEAR(sums[0], 4000, 60);
    EXPECT_EQ(sums[0], std::floor(std::ranges::max(played.match.challenge()->race->teamLengths)))
        << "as the match has shown";
    EXPECT_LT(sums[1], 4000);
    EXPECT_TRUE(std::ranges::is_sorted(sums, std::greater()));
    EXPECT_LT(played.result["duration"].number(), 300);
    const Json& best = played.result["topThree"];
    ASSERT_EQ(best.size(), 3);
    EXPECT_GE(best[0]["length"].number(), best[1]["length"].number());
    EXPECT_GE(best[1]["length"].number(), best[2]["length"].number());
    for (const Json& team : played.result["matchList"]) {
        for (const Json& player : team) {
            EXPECT_LE(player["length"].number(), best[0]["length"].number());
            EXPECT_EQ(player["selfIsMvp"] == true, player["index"] == best[0]["index"]);
        }
    }
}

TEST(RoomModes, ACrashCostsHalfOfTheLengthButNeverMore) {
    Played played(arena::team);
    for (const auto& [before, after] : {std::pair(600.0, 300.0), {150.0, 100.0}}) {
        arena::Snake& me = played.match.localField()->world().snakes()[size_t(played.match.player().id)];
        me.length = before;
        played.match.die("");
        played.match.tick();
        played.match.setBonus({{"fuhuoType", 4}});
        EXPECT_NEAR(played.match.player().length, after, 1);
    }
}

TEST(RoomModes, WhoFellsTheDragonFeedsTheTeam) {
    Played played(arena::team);
    arena::Field& field = *played.match.localField();
    arena::World& world = field.world();
    field.playedTicks = 60 * arena::kTicksPerSecond;
    const size_t crowd = world.snakes().size();
    played.run(1);
    ASSERT_EQ(world.snakes().size(), crowd + 1);
    const int me = played.match.player().id, team = played.match.player().team;
    arena::Snake& dragon = world.snakes().back();
    dragon.safeTicks = dragon.armour = 0;
    world.kill(dragon, me);
    played.match.tick();
    for (const arena::Snake& snake : world.snakes()) EXPECT_EQ(snake.bonus.reach, snake.team == team ? 20 : 0);
    EXPECT_EQ(std::ranges::count(played.match.news, arena::texts::kOurDragon), 1);
    EXPECT_GT(std::ranges::count(played.match.challenge()->titles(played.match.player()), 4), 0);
}

// For the place, and for what one wears.
TEST(RoomModes, TheBlackHolePaysByPlace) {
    arena::Mode mode = *arena::Mode::of(arena::devour);
    for (const auto& [level, more] : {std::pair(9, 0), {10, 1}, {25, 2}, {99, 2}}) {
        Json battle = seatsOf(mode);
        battle.item(0).set("dressLv", level);
        const auto field = arena::Field::ofRoom(mode, battle, Json::list({"0"}), 1);
        const arena::Snake& me = field->snakeOf(field->players().front());
        for (const auto& [place, stars] : {std::pair(1, 5), {2, 3}, {3, 3}, {4, 2}, {10, 2}, {11, 1}, {20, 1}, {21, 0}})
            EXPECT_EQ(field->starsOf(me, place).sum(), stars + more) << level << ", " << place;
    }
}

// Titles count for the profile. Who has fallen has fewer of them.
TEST(RoomModes, EachTitleIsEarned) {
    using Titles = std::vector<int>;
    struct Case {
        arena::ModeId mode;
        Titles best, fallen, other;
    };
    for (const Case& c : {Case{arena::team, {1, 2, 3, 5}, {}, {3}}, {arena::devour, {6, 7, 8, 9}, {}, {8}}}) {
        Played played(c.mode);
        played.match.tick();
        arena::World& world = played.match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(played.match.player().id)];
        me.length = 1500;
        int fallen = 0;
        for (int i = int(world.snakes().size()) - 1; i > 0 && me.kills < 3; --i) {
            arena::Snake& other = world.snakes()[size_t(i)];
            if (other.isTeammateOf(me)) continue;
            other.safeTicks = other.armour = 0, other.length = 100;
            world.kill(other, me.id);
            played.match.tick();
            fallen = i;
            const auto titles = played.match.challenge()->titles(me);
            EXPECT_EQ(std::ranges::count(titles, 5), c.mode == arena::team && me.kills == 3) << "three in a row";
        }
        const arena::Challenge& challenge = *played.match.challenge();
        EXPECT_EQ(challenge.titles(me), c.best);
        EXPECT_EQ(challenge.titles(world.snakes()[size_t(fallen)]), c.fallen);
        EXPECT_EQ(challenge.titles(world.snakes()[1]), c.other);
        EXPECT_EQ(played.match.localField()->logRecord(played.match.localField()->players().front(), "1")["titles"],
                  Json(c.best));
    }
}

TEST(RoomModes, TheBooksNameTheBest) {
    Played played(arena::team);
    arena::Field& field = *played.match.localField();
    for (const bool best : {true, false}) {
        field.snakeOf(field.players().front()).length = best ? 9000 : 1;
        const Json log = field.logRecord(field.players().front(), "1");
        EXPECT_EQ(log["mvp"].flag(), best);
        EXPECT_EQ(log["rank"], best ? 1 : int(field.ranking().size()));
    }
}

TEST(RoomModes, APaidRevivalLeavesMoreOfTheWeight) {
    const Json& shares = table("hd_modelChange");
    Played played(arena::devour);
    arena::Snake snake = played.match.player();
    for (const double length : {20, 150, 300, 800, 2000}) {
        snake.length = length;
        const arena::Field& field = *played.match.localField();
        EXPECT_GT(field.keptPerMille(shares, snake, false), field.keptPerMille(shares, snake, true)) << length;
    }
}

TEST(RoomModes, TheHoleGrowsSwallowsAndRanksByWeight) {
    Played played(arena::devour);
    const double small = played.match.localField()->world().hole.radius;
    played.run(5);
    played.match.localField()->world().snakes()[size_t(played.match.player().id)].armour = 0;
    played.match.localField()->world().snakes()[size_t(played.match.player().id)].safeTicks = 0;
    played.match.localField()->world().snakes()[size_t(played.match.player().id)].head = {};
    played.match.tick();
    EXPECT_EQ(played.match.phase(), arena::Match::Phase::revivalOffered);
    const double weight = played.match.scoreOf(played.match.player());
    played.match.setBonus({{"fuhuoType", 2}});
    EXPECT_LE(played.match.scoreOf(played.match.player()), std::max(weight, 1000.0));
    EXPECT_GT(played.match.player().head.length(), played.match.localField()->world().hole.radius + 100);
    played.match.setAutopilot(true);
    played.run(240);
    EXPECT_GT(played.match.localField()->world().hole.radius, 2 * small);
    const Json list = played.result["data"];
    ASSERT_EQ(list.size(), 40);
    for (int i = 1; i < 40; ++i) EXPECT_GE(list[i - 1]["weight"].number(), list[i]["weight"].number());
    EXPECT_EQ(list[0]["addStar"].integer(), 5);  // 4 for the place, 1 for the best
    EXPECT_EQ(list[2]["addStar"].integer(), 3);
    EXPECT_EQ(list[39]["addStar"].integer(), 0);
}

// What is shown runs ahead of the room's match. It goes on from there, without a step back, and tells what counts.
TEST(RoomModes, TheLastMomentGoesOnSmoothlyAndShowsTheResults) {
    arena::Mode mode = *arena::Mode::of(arena::devour);
    mode.matchSeconds = 20;
    const Json room{{"battle", seatsOf(mode)}, {"match", {{"seed", 7}, {"players", Json::list({"0"})}}}};
    Json result;
    arena::Match match(mode, {{"accid", "0"}},
                       {[&](int key, Json value) {
                            if (key == arena::showFinish) result = std::move(value);
                        },
                        [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }},
                       std::make_unique<arena::Feed>(mode, room, "0", [](int, const std::string&) {}), 0);
    match.endDressContest();
    constexpr int kAtOnce = 3;
    for (int tick = 0; match.phase() < arena::Match::Phase::ending; ++tick) {
        ASSERT_LT(tick, 21 * arena::kTicksPerSecond);
        if (tick % kAtOnce == 0) match.receiveTicks({{"from", tick}, {"to", tick + kAtOnce}});
        const Vec2 before = match.player().head;
        match.steer(tick * 0.01, false);
        match.tick();
        if (match.playedSeconds() < 15) continue;
        const Vec2 way = match.player().head - before, ahead = arena::towards(match.player().heading);
        EXPECT_GT(way.x * ahead.x + way.y * ahead.y, 1) << tick;
        EXPECT_LT(way.length(), 8) << tick;
    }
    EXPECT_FALSE(result.exists());
    std::vector<double> shown, told;
    for (const arena::Snake* snake : match.ranking()) shown.push_back(match.scoreOf(*snake));
    for (int tick = 0; tick < 2 * arena::kTicksPerSecond; ++tick) match.tick();
    for (const Json& row : result["data"]) told.push_back(row["weight"].number());
    EXPECT_EQ(shown, told);
}

TEST(RoomModes, StarsLeadOverTheBordersOfTiers) {
    const Json tiers = Json::list({{{"id", 1}, {"star", 3}}, {{"id", 2}, {"star", 5}}, {{"id", 7}, {"star", 100}}});
    struct Case {
        int tier, stars, place, change, newTier, newStars;
    };
    for (const Case& c : {Case{1, 2, 1, 1, 1, 3},
                          {1, 3, 1, 1, 2, 1},
                          {2, 5, 1, 1, 7, 1},
                          {2, 4, 2, 0, 2, 4},
                          {7, 1, 3, -1, 2, 5},
                          {2, 1, 3, -1, 1, 3},
                          {1, 1, 3, 0, 1, 1}}) {
        SCOPED_TRACE(Json::list({c.tier, c.stars, c.place}).dump());
        Storage::setText("GRANDING_STAR", std::to_string(c.stars));
        Played played(arena::team, {{"accid", "me"}, {"rankId", c.tier}, {"tiers", tiers}});
        const int own = played.match.player().team;
        for (arena::Snake& snake : played.match.localField()->world().snakes())
            snake.length = snake.team == own ? 300 : (snake.team + 3 - own) % 3 < c.place ? 400 : 200;
        played.match.finish();
        const Json mine = played.own();
        EXPECT_EQ(mine["starChange"], c.change);
        EXPECT_EQ(mine["selfRank"]["id"], c.newTier);
        EXPECT_EQ(mine["selfRank"]["star"], c.newStars);
    }
    Storage::setText("GRANDING_STAR", "1");
}

TEST(RoomModes, TheResultsAddTheBookedStarsToWhatThePlayerHad) {
    constexpr int kHad = 7;
    Storage::setText("GRANDING_STAR", std::to_string(kHad));
    const struct {
        arena::ModeId id;
        const char *model, *record, *change, *standing;
        int longest, shortest;
    } modes[] = {{arena::team, "rank", "rank", "starChange", "selfRank", 1, -1},
                 {arena::devour, "devour", "blackHole", "addStar", "newSeason", 5, 0}};
    for (const auto& mode : modes) {
        for (const auto& [length, stars] : {std::pair(9000, mode.longest), {1, mode.shortest}}) {
            SCOPED_TRACE(std::string(mode.model) + ", length " + std::to_string(length));
            Played played(mode.id, {{"accid", "me"}, {"rankStar", kHad}});
            arena::Field& field = *played.match.localField();
            const arena::Player& me = field.players().front();
            field.snakeOf(me).length = length;
            played.match.tick();
            played.match.finish();
            const Json own = played.own();
            EXPECT_EQ(own[mode.change], stars);
            EXPECT_EQ(own[mode.standing]["star"], kHad + stars);

            LocalServer server{{}};
            server.account("me").set("room", {{"id", 1}, {"model", mode.model}});
            server.account("me").ensure(mode.record).set("stars", kHad);
            server.schedule("me", kMatchOver, field.logRecord(me, "1").set("roomId", 1));
            EXPECT_EQ(server.readAccount("me")[mode.record]["stars"], kHad + stars);
        }
    }
    Storage::setText("GRANDING_STAR", "1");
}

class RoomModesInTheGame : public testing::Test, protected PlayedGame {};

TEST_F(RoomModesInTheGame, ARevivalIsPaidOnceThoughItsAnswerIsLost) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"open FuhuoPanel11 {\"isOwn\": true, \"lenName\": \"1吨\", \"len\": 1000000}", "wait 3",
             "delay devour_resurrection 16", "tap btn_pay", "try tap btn_pay", "wait 10", "clear", "wait 12",
             "expect no FuhuoPanel11", "wait 3"});
    EXPECT_EQ(house.game.check(), "");
}

TEST_F(RoomModesInTheGame, DiamondsPayForRevivalCardsThatAreMissing) {
    start();
    playAll({"account bag {}", "account timedItems []"});
    ASSERT_TRUE(reach("hall"));
    const double before = PD::user.diamond;
    playAll({"open FuhuoPanel11 {\"isOwn\": true, \"lenName\": \"1吨\", \"len\": 1000000}", "wait 3",
             "expect text text_diamond 10", "tap btn_pay", "tap btn_confirm", "wait 1", "expect no FuhuoPanel11"});
    EXPECT_EQ(PD::user.diamond, before - 10);
    EXPECT_EQ(house.game.check(), "");
}

TEST_F(RoomModesInTheGame, WhoClosesTheLobbyIsInNoMatchLater) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"tap modeSc", "wait 2", "delay #1010 3", "tap btn_start", "tap DevourPanel/btn_close", "wait 20",
             "expect state hall"});
}

TEST_F(RoomModesInTheGame, EachFallIntoTheBlackHoleCanBeAnswered) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"tap modeSc", "wait 2", "tap btn_start", "wait for btn_leave 60", "wait 9"});
    for (const char* way : {"tap btn_free", "tap btn_pay", "tap btn_free"})
        playAll({"native die", "wait 2.5", way, "wait 2", "expect no FuhuoPanel"});
    EXPECT_EQ(house.game.check(), "");
}

// The space bar and the mouse button boost in the match, and revive in the offer.
TEST_F(RoomModesInTheGame, ThePressThatStillBoostsDoesNotRevive) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"tap modeSc", "wait 2", "tap btn_start", "wait for btn_leave 60", "wait 9", "native die",
             "wait for btn_free"});
    for (const char* button : {"btn_free", "btn_pay"}) {
        driver.touch(button, TouchPhase::began);
        driver.wait(0.05);
        driver.touch(button, TouchPhase::ended);
    }
    playAll({"key space", "wait 2"});
    EXPECT_TRUE(driver.shown("FuhuoPanel"));
    playAll({"key space", "wait 2", "expect no FuhuoPanel"});
}

// The answer comes after the snake is back; or what the next revival costs can't be loaded, and the server says so.
TEST_F(RoomModesInTheGame, APaidRevivalCostsWhatItsButtonSays) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"account bag.45001 9", "account timedItems []", "tap modeSc", "wait 2", "tap btn_start",
             "wait for btn_leave 60", "wait 9", "delay devour_resurrection 0.1"});
    auto fall = [&](const char* cost) {
        playAll({"native die", "wait 2.5"});
        EXPECT_EQ(driver.text("btn_pay/text_card"), cost);
        playAll({"tap btn_pay", "wait 2"});
    };
    fall("1");
    playAll({"expect no FuhuoPanel", "fail devour_resurrection_popup"});
    fall("2");
    playAll({"expect no FuhuoPanel", "clear"});
    fall("2");
    EXPECT_EQ(driver.text("btn_pay/text_card"), "3");
    playAll({"account bag.45001 6", "tap btn_pay", "wait 2", "expect no FuhuoPanel", "expect sums"});
}

// The connection to the match is often back before the one to the game.
TEST_F(RoomModesInTheGame, BothConnectionsBreakAndTheMatchGoesOn) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    for (const char* when : {"during the dress contest", "in the match", "out of the house"}) {
        SCOPED_TRACE(when);
        if (*when == 'o') playAll({"push networkChange {}", "wait 1", "expect sent native 14001"});  // at once
        else playAll({"drop fight", "drop game"});
        playAll({"wait 6", "expect no DialogPanel", "expect state fight"});
        driver.wait(8);
        const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        EXPECT_GT(match.playedSeconds(), 1);
        EXPECT_TRUE(match.isSteeredByComputer());
        Input::key(keyDown, true);
        driver.wait(1);
        Input::key(keyDown, false);
        EXPECT_FALSE(match.isSteeredByComputer());
        EXPECT_LT(match.player().heading, 0);
    }
    house.sent();
    house.engine().quit();
    house.engine().run();
    EXPECT_FALSE(house.takeSent("native " + std::to_string(NativeCommand::leaveFight))) << "it can be come back to";
}

// Nothing is heard for half a minute: the player need not close the program, and need not answer.
TEST_F(RoomModesInTheGame, ALineThatStaysSilentIsAskedAbout) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    playAll({"wait 14"});
    for (const char* way : {"by itself", "connect", "login"}) {
        SCOPED_TRACE(way);
        SocketFightClient::disConnect();
        playAll({"expect text TipPanel 网络不太给力*", "wait 26", "expect no DialogPanel", "wait for btn_connect 6"});
        if (*way == 'b') SocketFightClient::connect();
        if (*way == 'c') {
            house.nativeLayer().call(NativeCommand::disFightConnect, "");
            playAll({"wait 28", "tap btn_connect", "wait 2.5", "expect no DialogPanel", "wait 6"});
        }
        if (*way == 'l') break;
        playAll({"wait 6", "expect no DialogPanel", "expect state fight"});  // it catches up first
        const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
        const double played = match.playedSeconds();
        driver.wait(1);
        EXPECT_GT(match.playedSeconds(), played + 0.5);
    }
    playAll({"tap btn_login", "wait 3", "expect no DialogPanel"});
    EXPECT_NE(house.state(), "fight");
}

TEST_F(RoomModesInTheGame, ARevivalWhoseMessageIsLostIsOfferedAgain) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    house.script("#" + std::to_string(Messages::BattleResurrection),
                 {.action = ServerScript::Action::drop, .times = 1});
    playAll({"wait 13", "native auto", "wait 2", "native die", "wait for FuhuoPanel", "tap btn_revive", "wait 1",
             "expect no FuhuoPanel", "wait for FuhuoPanel 4", "tap btn_revive", "wait 4", "expect no FuhuoPanel"});
}

// Who does nothing after a fall sees the snake again, and steers it as soon as the hand turns.
TEST_F(RoomModesInTheGame, NoOfferCoversALivingSnakeOfATeam) {
    start();
    ASSERT_TRUE(reach("hall"));
    PM.fightMode = fightMode_team;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(reach("fight"));
    driver.wait(14);
    const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
    for (const bool steered : {true, false}) {  // later nobody is waited for
        SCOPED_TRACE(steered);
        if (steered) playAll({"key up 0.5"});
        EXPECT_EQ(match.isSteeredByComputer(), !steered);
        playAll({"native die", "wait for FuhuoPanel"});
        EXPECT_TRUE(driver.waitUntil([&] { return match.player().alive; }, 15));
        driver.wait(0.1);
        EXPECT_FALSE(driver.shown("FuhuoPanel"));
    }
    playAll({"key down 1"});
    EXPECT_FALSE(match.isSteeredByComputer());
}

// The server has heard the answer, but what it says arrives when the arena is about to offer a revival again.
TEST_F(RoomModesInTheGame, AnAnsweredFallIntoTheBlackHoleIsNotAskedAboutOverALivingSnake) {
    start();
    ASSERT_TRUE(reach("hall"));
    playAll({"tap modeSc", "wait 2", "tap btn_start", "wait for btn_leave 60", "wait 9", "native die", "wait 2.5",
             "tap btn_free", "drop fight"});
    const arena::Match& match = Stage::scene()->find<ArenaView>("ArenaView")->match();
    EXPECT_TRUE(driver.waitUntil([&] { return match.player().alive; }, 15));
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FuhuoPanel"));
}

// Who lies fallen hears of the end before the server has booked the match.
TEST_F(RoomModesInTheGame, AMatchOpensWhatItShouldAlsoForWhoLiesFallenOrLeavesAtOnce) {
    start();
    playAll({"wait for load2", "account history {}", R"(account locks {"25": 0, "28": 0})"});
    ASSERT_TRUE(reach("hall"));
    for (const auto& [function, before, stays] :
         {std::tuple{PD::funcEnums::UserCenter, "6", true}, {PD::funcEnums::CLASSICS, "13", false}}) {
        SCOPED_TRACE(stays);
        playAll({"account history.days 1", ("account history.matches " + std::string(before)).c_str(), "tap modeZd",
                 "wait 2", "tap btn_start", "wait for FightPanel 60", "wait 14", "native die", "wait 1",
                 "native finish", "wait for FinishPanel 10"});
        EXPECT_EQ(PD::getFuncState(function), PD::funcLockStateEnums::Locked);
        if (stays) driver.wait(1);
        MainScene::gotoScene(MainScene::hall);
        driver.wait(1);
        EXPECT_NE(PD::getFuncState(function), PD::funcLockStateEnums::Locked);
    }
}
