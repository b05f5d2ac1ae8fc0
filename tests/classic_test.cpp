// The classic mode: the board's rules to the tick, all stages steered to their end, and runs as a player has them, with
// what each leaves at the server.
#include <gmock/gmock.h>

#include <algorithm>

#include "engine/scene/Loop.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/requests/Machine.h"
#include "src/player/Events.h"
#include "src/screens/four/FourData.h"
#include "src/screens/four/FourPlayer.h"
#include "tests/logged_in.h"
#include "tests/looks.h"

namespace {
using Dir = FourMap::Dir;
using Tick = FourBoard::TickResult;
using Press = FourBoard::PressResult;
constexpr double kTick = 1.0 / Clock::kTicksPerSecond;

// A plain board of 8 x 6 cells; the snake sets out to the right from the third cell of the third row.
FourMap plain(const std::string& more = {}) {
    std::string road;
    for (int cell = 1; cell <= 48; ++cell) road += (cell > 1 ? ",\"" : "\"") + std::to_string(cell) + "\":1";
    return FourMap(Json::parse(
        R"({"width":80,"height":60,"countWidth":8,"countHeight":6,"cellWidth":10,"cellHeight":10,"origin":19,"dir":2,"road":{)" +
        road + "}" + more + "}"));
}

// Steps until something happens; how many ticks that took.
int ticksUntil(FourBoard& board, Tick event, int most = 1000) {
    for (int tick = 1; tick <= most; ++tick)
        if (board.tick(kTick, true) == event) return tick;
    return -1;
}

// A way round the whole board that comes back to its beginning. Boards are made of squares of four cells; the way keeps
// along a tree that joins them. Who follows it fills the board; where the snake is short, it takes short cuts.
class Steering {
public:
    explicit Steering(const FourMap& map) : map_(map), place_(size_t(map.cells()) + 1, -1) {
        std::vector<int> reached{map.origin};
        std::vector<bool> known(place_.size());
        known[size_t(corner(map.origin))] = true;
        for (size_t i = 0; i < reached.size(); ++i) {
            for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down}) {
                const int from = corner(reached[i]), inner = map.next(from, dir);
                const int beyond = inner == 0 ? 0 : dir == Dir::left || dir == Dir::down ? inner : map.next(inner, dir);
                if (!map.open(beyond) || known[size_t(corner(beyond))]) continue;
                known[size_t(corner(beyond))] = true;
                joined_.insert({from, dir});
                joined_.insert({corner(beyond), Dir(dir % 2 ? dir + 1 : dir - 1)});
                reached.push_back(beyond);
            }
        }
        for (int cell = map.origin; place_[size_t(cell)] < 0; cell = map.next(cell, along(cell)))
            place_[size_t(cell)] = length_++;
    }

    int length() const { return length_; }

    template <class Free>
    Dir next(int head, int tail, int food, Dir heading, int snake, Free free) const {
        const int room = head == tail ? length_ : ahead(head, tail) - 3, toFood = ahead(head, food);
        Dir best = along(head);
        int most = 1;
        for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down}) {
            const int to = map_.next(head, dir);
            if (!free(to) || snake > length_ / 2) continue;
            const int far = ahead(head, to);
            if (far > most && far < room && far <= toFood && !FourMap::isOpposite(dir, heading)) most = far, best = dir;
        }
        if (!FourMap::isOpposite(best, heading) && free(map_.next(head, best))) return best;
        for (Dir dir : {Dir::up, Dir::down, Dir::left, Dir::right})
            if (!FourMap::isOpposite(dir, heading) && free(map_.next(head, dir))) return dir;
        return heading;
    }

private:
    int corner(int cell) const {  // the lower left cell of its square
        const int column = (cell - 1) % map_.columns, row = (cell - 1) / map_.columns;
        return (row - row % 2) * map_.columns + column - column % 2 + 1;
    }
    Dir along(int cell) const {
        const int from = corner(cell), at = cell - from;
        auto turn = [&](Dir out, Dir on) { return joined_.contains({from, out}) ? out : on; };
        if (at == 0) return turn(Dir::down, Dir::right);
        if (at == 1) return turn(Dir::right, Dir::up);
        return at == map_.columns ? turn(Dir::left, Dir::down) : turn(Dir::up, Dir::left);
    }
    int ahead(int from, int to) const { return (place_[size_t(to)] - place_[size_t(from)] + length_) % length_; }

    const FourMap map_;
    std::set<std::pair<int, Dir>> joined_;
    std::vector<int> place_;
    int length_ = 0;
};
}  // namespace

TEST(ClassicBoard, StepsAreExactToTheTick) {
    for (const auto& [step, ticks] : std::initializer_list<std::pair<double, int>>{{0.3, 18}, {0.25, 15}, {0.1, 6}}) {
        FourBoard board(plain(), {.step = step});
        for (int i = 0; i < 5; ++i) EXPECT_EQ(ticksUntil(board, Tick::moved), ticks) << step;
    }
    FourBoard board(plain(), {.step = 0.3});
    board.tick(0.65, true);  // a long frame: the missed steps follow, one a frame
    EXPECT_EQ(board.tick(kTick, true), Tick::moved);
    EXPECT_EQ(ticksUntil(board, Tick::moved), 14);
    for (int i = 0; i < 100; ++i)
        EXPECT_EQ(board.tick(kTick, false), Tick::none);  // it stands still and forgets nothing
}

TEST(ClassicBoard, ABlockedSnakeIsSavedByATurnUpToTheLastTick) {
    for (bool turns : {false, true}) {
        FourBoard board(plain(), {.step = 0.1, .deathDelay = 0.3});
        EXPECT_EQ(ticksUntil(board, Tick::blocked), 6 * 6);  // five steps to the edge, the sixth fails
        for (int i = 0; i < 17; ++i) EXPECT_NE(board.tick(kTick, false), Tick::died);  // a pause stops it not
        EXPECT_EQ(board.press(Dir::left), Press::ignored);
        EXPECT_EQ(board.press(Dir::right), Press::ahead);  // saves nobody
        if (turns) board.press(Dir::up);
        EXPECT_EQ(board.tick(kTick, true), turns ? Tick::none : Tick::died);
        EXPECT_EQ(board.isDying(), false);
    }
}

TEST(ClassicBoard, TurnsAreJudgedByTheLastStep) {
    FourBoard board(plain(), {.step = 0.1});
    ticksUntil(board, Tick::moved);
    EXPECT_EQ(board.press(Dir::up), Press::turned);
    EXPECT_EQ(board.press(Dir::left), Press::ignored);  // two quick turns don't lead back
    EXPECT_EQ(board.press(Dir::up), Press::turned);     // no hurry before the step
    ticksUntil(board, Tick::moved);
    EXPECT_EQ(board.press(Dir::up), Press::ahead);
    EXPECT_EQ(board.press(Dir::down), Press::ignored);
}

TEST(ClassicBoard, ATapAheadHurriesTheSnakeForOneTick) {
    FourBoard board(plain(), {.step = 0.3});
    ticksUntil(board, Tick::moved);
    for (int i = 0; i < 4; ++i) board.tick(kTick, true);
    board.press(Dir::right);  // too soon after the step
    EXPECT_EQ(board.tick(kTick, true), Tick::none);
    EXPECT_EQ(ticksUntil(board, Tick::moved), 13);
    for (int i = 0; i < 5; ++i) board.tick(kTick, true);
    board.press(Dir::right);
    EXPECT_EQ(board.tick(kTick, true), Tick::moved);
    EXPECT_EQ(ticksUntil(board, Tick::moved), 18);  // at its usual pace
}

TEST(ClassicBoard, TheSnakeGrowsFromItsHeadAndDoesNotEnterItsTail) {
    FourBoard board(plain(R"(,"obstacle":{"24":1,"25":0,"26":2})"), {.step = 0.1, .length = 4});
    EXPECT_EQ(board.snake().size(), 1u);
    EXPECT_FALSE(FourMap(Json::parse(R"({"countWidth":2,"countHeight":1,"origin":1,"road":{"1":1}})")).open(2));
    EXPECT_FALSE(board.free(24));
    EXPECT_TRUE(board.free(25) && board.free(26));
    for (Dir dir : {Dir::right, Dir::up, Dir::left}) {
        board.press(dir);
        ticksUntil(board, Tick::moved);
    }
    EXPECT_EQ(board.snake(), (std::deque<int>{27, 28, 20, 19}));
    board.press(Dir::down);
    EXPECT_EQ(ticksUntil(board, Tick::blocked), 6);
    board.revive();
    EXPECT_EQ(board.snake(), std::deque<int>{19});
    for (int left : {20, 27, 28}) EXPECT_TRUE(board.free(left));
    EXPECT_EQ(board.heading(), Dir::down);
    ticksUntil(board, Tick::moved);
    EXPECT_EQ(board.snake().size(), 2u);
}

// Not only to the pass score: a patient player reaches the top score of each.
TEST(ClassicBoard, EveryStageCanBeWon) {
    Engine engine{{.headless = true, .silent = true}};
    GD::load();
    Random::seed(7);
    EXPECT_EQ(FourData::classicStage.size(), 20u);
    for (const ClassicStage& stage : FourData::classicStage.rows()) {
        const FourMap map = FourData::map(stage.id);
        ASSERT_TRUE(map) << stage.id;
        for (Dir dir :
             {Dir::left, Dir::right, Dir::up, Dir::down}) {  // a revived snake leaves the origin in any of them
            int cell = map.origin;
            for (int i = 0; i < 3; ++i) cell = cell ? map.next(cell, dir) : 0;
            EXPECT_TRUE(map.open(cell)) << stage.id << " has no room towards " << dir;
        }
        const Steering steering(map);
        FourBoard board(map, {.step = kTick, .length = 3});
        int score = 0, steps = 0;
        while (score < stage.passPoint && ++steps < 400 * map.cells()) {
            board.press(steering.next(board.snake().front(), board.snake().back(), board.food(), board.lastDir(),
                                      int(board.snake().size()), [&](int cell) { return board.free(cell); }));
            const Tick event = board.tick(kTick, true);
            ASSERT_NE(event, Tick::died) << "stage " << stage.id << " at " << score;
            score += event == Tick::ate;
        }
        EXPECT_GE(score, stage.passPoint) << stage.id;
    }
}

// --- Runs in the game itself

namespace {
class Classic : public LoggedIn {
protected:
    Classic() { AM::saveLocalData("openJdGuide", "false"); }
    void enter() {
        play("open Classic");
        EXPECT_TRUE(reach("mini"));
        driver.wait(1);
    }
    void tap(const std::string& name) { EXPECT_EQ(play("tap " + name), "") << name; }
    Json kept() { return account()["classic"]; }
    void passStages(int upTo) {
        change([&](Json& account) {
            for (int i = 1; i <= upTo; ++i)
                account.ensure("classic").ensure("stages").set(std::to_string(i), {{"passed", true}, {"best", 20}});
        });
    }
    // Into a run: from the hall through the stage's own screen.
    void begin(int stage) {
        tap("stage_" + std::to_string(stage) + "/touch");
        driver.wait(0.6);
        tap("btn_start");
        EXPECT_TRUE(driver.waitFor("btn_click"));
        tap("btn_click");
    }
    // What stands on the television, cell by cell, as a player sees it.
    struct Sight {
        int head = 0, tail = 0, food = 0;
        std::set<int> body;
    };
    Sight look(const FourMap& map) {
        Sight sight;
        auto cellAt = [&](const Node& node) {
            const Vec2 at = node.position() + Vec2{map.size.width / 2, map.size.height / 2};
            return int(at.y / map.cell.height) * map.columns + int(at.x / map.cell.width) + 1;
        };
        for (const Ref<Node>& child : driver.node("map/snake")->children()) {
            const std::string& picture = dynamic_cast<Image&>(*child).picture();
            const int cell = cellAt(*child);
            sight.body.insert(cell);
            if (picture.ends_with("_1.png")) sight.head = cell;
            if (picture.ends_with("_4.png")) sight.tail = cell;
        }
        if (!sight.tail) sight.tail = sight.head;
        if (!driver.node("map/food")->children().empty())
            sight.food = cellAt(*driver.node("map/food")->children().front());
        return sight;
    }
    // Steers with the arrow keys until something else than the run is on show.
    void steer(const std::string& until) {
        const FourMap map = FourData::map(FourPlayer::layer);
        const Steering steering(map);
        Dir heading = map.dir;
        int last = map.origin;
        for (int tick = 0; tick < 200'000 && !driver.shown(until); ++tick) {
            driver.wait(kTick);
            if (driver.shown(until)) return;
            const Sight sight = look(map);
            if (sight.head == last && tick > 0) continue;
            for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down})
                if (map.next(last, dir) == sight.head) heading = dir;
            last = sight.head;
            constexpr const char* kKeys[] = {"", "left", "right", "up", "down"};
            const Dir dir = steering.next(sight.head, sight.tail, sight.food, heading, int(sight.body.size()),
                                          [&](int cell) { return map.open(cell) && !sight.body.contains(cell); });
            if (dir != heading) driver.key(kKeys[dir]);
        }
        ADD_FAILURE() << until << " did not come; the score is " << FourPlayer::run.score;
    }
    void die() {  // straight into the edge
        EXPECT_EQ(play("wait for FourFuhuoPanel 30"), "");
        driver.wait(0.6);
    }
    int64_t diamonds() {  // as both sides have them
        driver.wait(1);
        EXPECT_EQ(PD::user.diamond, double(diamondsKept()));
        return diamondsKept();
    }
    void passUnheard(ServerScript::Action trouble) {
        enter();
        begin(1);
        house.script("classic_stage_reward", {.action = trouble});
        steer("FourSuccessPanel");
        driver.wait(20);
        EXPECT_FALSE(kept()["stages"]["1"]["passed"].flag());
    }
    void hearQuietly() {
        const double gold = PD::user.coin;
        for (int i = 0; i < 60; ++i) {
            driver.wait(0.25);
            EXPECT_FALSE(driver.shown("TipPanel") || driver.shown("LoadPanel/tip"));
        }
        EXPECT_TRUE(kept()["stages"]["1"]["passed"].flag());
        EXPECT_EQ(PD::user.coin, gold + 1000);
        EXPECT_EQ(play("expect sums"), "");
    }
    int64_t diamondsKept() { return account()["wallet"]["diamonds"].integer(); }
    int sentTimes(const std::string& link) { return sent()["link " + link]; }
    Json ask(const std::string& link, const Json& params) {
        Json answer;
        Machine::requestMsg(link, params, [&](const Reply& reply) { answer = reply.json; });
        driver.wait(1);
        return answer;
    }
};
}  // namespace

TEST_F(Classic, AStageOfEachChapterIsWonByKeysAndPaysOnce) {
    passStages(0);
    enter();
    begin(1);
    EXPECT_EQ(FourPlayer::power, 95);
    steer("FourSuccessPanel");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::run.score, 10);
    EXPECT_TRUE(kept()["stages"]["1"]["passed"].flag());
    const double coins = PD::user.coin;
    EXPECT_EQ(coins, 21000);
    tap("backPackBtn");
    driver.wait(1);
    tap("btn_limit");  // on with the same snake: the pass score means nothing any more
    driver.wait(0.5);
    EXPECT_EQ(driver.text("have/score"), "n1 " + std::to_string(FourPlayer::stage.first->score));
    for (const char* ofPass : {"conditionNode", "rewardNode"}) EXPECT_FALSE(driver.shown(ofPass)) << ofPass;
    tap("btn_click");
    EXPECT_EQ(FourPlayer::run.score, 10);
    die();
    tap("btn_skip");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("FourJxtzPanel"));
    EXPECT_TRUE(driver.shown("FourJxtzPanel/new"));  // no apple more, but the first record of this player
    playAll({"expect text FourJxtzPanel/top n1 *", "expect text FourJxtzPanel/own *10"});
    EXPECT_NE(driver.text("FourJxtzPanel/top"), "n1 10") << "which is somebody else's";
    EXPECT_EQ(PD::user.coin, coins);
    tap("btn_back");
    driver.wait(1);

    passStages(10);
    size_t stones = 0;
    tap("chapter_2");
    driver.wait(1);
    begin(11);
    const FourMap map = FourData::map(11);
    for (int cell = 1; cell <= map.cells(); ++cell) stones += map.isStone(cell);
    EXPECT_EQ(driver.node("map/obstacle")->children().size(), stones);
    steer("FourSuccessPanel");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::run.score, 80);
    EXPECT_TRUE(kept()["stages"]["11"]["passed"].flag());
    tap("backPackBtn");
    driver.wait(1);
    tap("btn_next");
    EXPECT_TRUE(driver.waitFor("btn_click"));
    EXPECT_EQ(FourPlayer::layer, 12);
    EXPECT_EQ(FourPlayer::run.score, 0);
    EXPECT_EQ(look(FourData::map(12)).head, FourData::map(12).origin);
}

TEST_F(Classic, TheSnakeBendsWhereItTurned) {
    enter();
    begin(1);
    auto parts = [this] {
        std::string all;
        for (const Ref<Node>& part : driver.node("map/snake")->children()) {
            const std::string& picture = dynamic_cast<Image&>(*part).picture();
            all += picture.substr(picture.rfind('_') + 1, 1) +
                   (part->rotation() ? ":" + Json(part->rotation()).text() : "") + " ";
        }
        return all;
    };
    std::string before, seen;
    for (int tick = 0; tick < 200; ++tick) {
        if (tick == 90) driver.key("up");
        driver.wait(kTick);
        if (parts() != before) seen += (before = parts()) + "| ";
    }
    // A head and a tail; a part between them; the bend; and on upwards.
    EXPECT_THAT(seen, testing::EndsWith("| 4:180 1 | 2 4:180 1 | 3:180 4:180 1:270 | 2:90 4:90 1:270 | "));
}

TEST_F(Classic, TheScoreOfARunStandsBesideWhatItIsMeasuredBy) {
    FourPlayer::layer = 3;
    FourPlayer::stage.passCondition = 30;
    FourPlayer::reviveInfo.total = 5;
    for (const char* link : {"classic_fail", "classic_settle"})
        house.script(link, {.body = ok({{"first", {{"score", 90}}}, {"info", {{"score", 44}, {"rank", 6}}}})});
    for (const auto& [panel, words] : {std::pair("FourFuhuoPanel", "* 再得 18 分就过关 *复活 3 次*60 *"),
                                       {"FourFailPanel", "第3关 * 得分 12 过关要 30 分 *"},
                                       {"FourJxtzPanel", "* 12 *n1 90 *n6 44 *"},
                                       {"FourGxtgPanel", "*n1 12 *"}}) {
        FourPlayer::run = {.score = 12, .fuhuoCount = 2};
        EXPECT_EQ(play(std::string("open ") + panel), "");
        driver.wait(0.5);
        EXPECT_EQ(play(std::string("expect text ") + panel + " " + words), "");
        MainScene::root()->find(panel)->remove();
    }

    // In a run for the highest score, it is the board that calls.
    FourPlayer::run = {.score = 12, .isJXTZ = true};
    for (const auto& [ahead, words] : {std::pair(R"({"type":2,"score":4})", "还差4分即可进入排行榜*"),
                                       {R"({"type":3,"score":5,"before":2})", "还差5分即可超越挑战榜第2名*"},
                                       {R"({"type":4})", "你创造了历史*"}}) {
        house.script("classic_revive_info", {.body = ok({{"descInfo", Json::parse(ahead)}})});
        playAll({"open FourFuhuoPanel", "wait 0.5"});
        EXPECT_EQ(play(std::string("expect text FourFuhuoPanel/place ") + words), "");
        MainScene::root()->find("FourFuhuoPanel")->remove();
    }
}

TEST_F(Classic, WhoIsFirstSomewhereHasAFace) {
    passStages(2);
    enter();
    FourPlayer::stage = FourPlayer::chapterInfo.stages.front();
    for (const char* opens :
         {"", "open FourRankPanel {\"stage\": 1}", "open BarrierRankPanel", "open FourLayerPanel {\"stage\": 1}"}) {
        if (*opens) playAll({opens});
        driver.wait(1);
        const std::string shown = looks(Panels::layer());
        EXPECT_THAT(shown, testing::HasSubstr("avatar ")) << opens;
        EXPECT_THAT(shown, testing::Not(testing::HasSubstr("hall/head_yuan"))) << opens;
    }
}

TEST_F(Classic, WhoLacksDiamondsOrStaminaIsLedToThem) {
    enter();
    PD::setDiamond(19);
    for (const auto& [panel, button] : {std::pair("FourFuhuoPanel", "btn_diamond"),
                                        {"FourPowerPanel", "btn_buy"},
                                        {"FourShopPanel", "scroll/2/btn_buy"}}) {
        SCOPED_TRACE(panel);
        EXPECT_EQ(play(std::string("open ") + panel), "");
        driver.wait(1);
        sent();
        tap(std::string(panel) + "/" + button);
        EXPECT_TRUE(driver.waitFor("ShopPanel"));
        for (const char* link : {"classic_revive", "classic_buy_power", "classic_buy"}) EXPECT_EQ(sentTimes(link), 0);
        MainScene::root()->find("ShopPanel")->remove();
        MainScene::root()->find(panel)->remove();
    }
    FourPlayer::stage = FourPlayer::chapterInfo.stages.front();
    playAll({"open FourFailPanel", "wait 1"});
    FourPlayer::setPower(4);
    playAll({"tap btn_again", "wait for FourPowerPanel"});
    MainScene::root()->find("FourPowerPanel")->remove();
    change([](Json& account) { account.ensure("classic").ensure("power").set("now", 3); });
    playAll(
        {"open FourLayerPanel {\"stage\": 1}", "wait 1", "tap FourLayerPanel/btn_start", "wait for FourPowerPanel"});
    EXPECT_EQ(sentTimes("classic_start"), 0);
}

TEST_F(Classic, ARecordIsKeptWhenTheWindowIsClosedBeforeTheRunIsOver) {
    passStages(1);
    enter();
    begin(1);
    die();
    driver.wait(60);  // so many apples take a while
    FourPlayer::run.score = 25;
    house.engine().quit();
    house.engine().run();
    Loop::enterForeground();  // the line's other end
    house.engine().tick(60);
    EXPECT_EQ(kept()["stages"]["1"]["best"], 25);
}

TEST_F(Classic, AFingerAnywhereSteersOnceByItsSideOfThePad) {
    enter();
    begin(1);
    const struct {
        Vec2 from;  // the pad's middle
        const char* way;
    } touches[] = {{{60, 0}, "right"},  {{0, 0}, "right"},    {{0, 90}, "up"},       {{50, 50}, "right"},
                   {{50, -50}, "down"}, {{-50, -50}, "left"}, {{-700, 100}, "left"}, {{-50, 50}, "up"},
                   {{0, -60}, "down"},  {{-15, 264}, "up"}};  // over the reward
    for (const auto& [from, way] : touches) {
        driver.touch("rocker", TouchPhase::began, from);
        driver.wait(0.02);
        for (const char* each : {"left", "right", "up", "down"})
            EXPECT_EQ(driver.shown(std::string("rocker/") + each), std::string(way) == each)
                << from.x << " " << from.y << " " << each;
        driver.touch("rocker", TouchPhase::moved, {-from.x, -from.y});  // sliding on changes nothing
        EXPECT_TRUE(driver.shown(std::string("rocker/") + way));
        driver.touch("rocker", TouchPhase::ended, from);
        driver.wait(0.02);
        EXPECT_FALSE(driver.shown(std::string("rocker/") + way));
    }
    play("tap btn_set");  // from now on the pad is at the left
    driver.wait(0.6);
    const double right = driver.node("rocker")->worldPoint({}).x;
    tap("btn_left");
    EXPECT_LT(driver.node("rocker")->worldPoint({}).x, right - 500);
    tap("btn_cancel");
    driver.wait(0.3);
    EXPECT_TRUE(driver.shown("btn_click"));
}

TEST_F(Classic, ALifeThatEndsBehindThePauseIsOfferedOnce) {
    enter();
    begin(1);
    play("wait for FourFuhuoPanel 0");
    EXPECT_TRUE(driver.waitUntil([&] {  // at the edge, the last moment runs
        const FourMap map = FourData::map(1);
        return !map.open(map.next(look(map).head, Dir::right));
    }));
    driver.wait(0.35);
    tap("btn_set");
    EXPECT_TRUE(driver.shown("FourPausePanel"));
    die();
    EXPECT_FALSE(driver.shown("FourPausePanel"));
    EXPECT_FALSE(driver.shown("btn_click"));
    const int64_t before = diamonds();
    tap("btn_diamond");
    driver.wait(1);
    EXPECT_EQ(diamonds(), before - 20);
    tap("btn_click");
    driver.wait(0.1);
    EXPECT_FALSE(driver.shown("btn_click"));
    EXPECT_EQ(FourPlayer::run.fuhuoCount, 1);

    FourPlayer::reviveInfo.total = 1;
    playAll({"wait for FourFailPanel 30", "expect no FourFuhuoPanel"});
}

TEST_F(Classic, ARevivalIsPaidOnceHoweverOftenItIsAskedFor) {
    enter();
    begin(1);
    die();
    const int64_t before = diamonds();
    const std::string first = FourPlayer::gameId;
    playAll({"fail AD", "tap btn_ad", "wait 2", "clear"});
    EXPECT_EQ(sentTimes("classic_revive"), 0) << "the advert was not seen";
    // Two adverts are seen to their end, since the first one's answer took its time.
    play("delay AD 12");
    tap("btn_ad");
    driver.wait(11);
    play("try tap btn_ad");
    driver.wait(14);
    EXPECT_EQ(sentTimes("classic_revive"), 1);
    EXPECT_EQ(FourPlayer::run.fuhuoCount, 1);
    EXPECT_NE(FourPlayer::gameId, first);
    EXPECT_EQ(diamonds(), before);
    play("clear");

    // The server has taken the price, but its answer was lost: asked again, it takes nothing more.
    tap("btn_click");
    die();
    Json paid = ask("classic_revive", {{"stage", 1}, {"gameId", FourPlayer::gameId}, {"type", 0}});
    EXPECT_EQ(paid["data"]["spend"].integer(), 40);
    PD::setDiamond(-40, true);
    tap("btn_diamond");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::gameId, paid["data"]["gameId"].text());
    EXPECT_EQ(diamonds(), before - 40);
    EXPECT_EQ(kept()["open"][0]["revived"].integer(), 2);
}

TEST_F(Classic, AStartThatTakesItsTimeIsPlayedAndPaidOnce) {
    enter();
    tap("stage_1/touch");
    driver.wait(0.6);
    PM.forceNoShowNet = true;  // no loading picture keeps the fingers off
    play("delay classic_start 3");
    tap("btn_start");
    driver.wait(1);
    driver.tap("FourLayerPanel/btn_close");
    driver.tap("btn_start");
    driver.wait(3);
    EXPECT_TRUE(driver.shown("btn_click"));
    EXPECT_EQ(FourPlayer::power, 95);
    EXPECT_EQ(kept()["power"]["now"].integer(), 95);
}

TEST_F(Classic, StaminaCostsWhatItsWindowSays) {
    play("clock \"2026-12-22 18:30:00\"");
    enter();
    const int64_t before = diamonds();
    for (int64_t price : {40, 80}) {  // opened again, it knows of the purchase before
        tap("btn_power");
        driver.wait(0.6);
        EXPECT_EQ(driver.text("btn_buy/have"), std::to_string(price) + " 购买");
        tap("btn_buy");
        driver.wait(1);
        tap("FourPowerPanel/btn_close");
    }
    EXPECT_EQ(diamonds(), before - 120);
    EXPECT_EQ(driver.text("btn_power/count"), "140");
    tap("btn_power");
    driver.wait(0.6);
    play("fail classic_free_power");
    tap("btn_free");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::power, 140);
    play("clear");
    tap("btn_free");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::power, 150);
    EXPECT_EQ(driver.text("btn_free"), "今日已领完");
    driver.tap("btn_free");
    EXPECT_EQ(sentTimes("classic_free_power"), 2);  // the broken answer's and the good one's
}

TEST_F(Classic, FreeStaminaNamesItsHourByTheDevicesClock) {
    enter();
    for (const auto& [minutesEast, text] :
         {std::pair{480, "18:00时 可领取"}, {330, "15:30时 可领取"}, {-300, "5:00时 可领取"}}) {
        Clock::setZone(minutesEast);
        tap("btn_power");
        driver.wait(0.6);
        EXPECT_EQ(driver.text("FourPowerPanel/time"), text);
        tap("FourPowerPanel/btn_close");
    }
}

TEST_F(Classic, AStartWithoutAnAnswerLeavesTheStaminaThatTheServerHas) {
    enter();
    change([](Json& account) { account.ensure("classic").ensure("power").set("now", 60); });
    tap("stage_1/touch");
    driver.wait(0.6);
    play("fail classic_start");
    tap("btn_start");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("FourLayerPanel"));
    EXPECT_EQ(driver.text("btn_power/count"), "60");
    play("clear");
    tap("btn_start");
    EXPECT_TRUE(driver.waitFor("btn_click"));
    EXPECT_EQ(FourPlayer::power, 55);
}

TEST_F(Classic, ThePathIsFoundWhereItWasLeft) {
    passStages(9);
    enter();
    auto path = [this] { return dynamic_cast<ScrollView*>(driver.node("path")); };
    path()->setPercent({40, 0});
    begin(4);
    tap("btn_set");
    driver.wait(0.6);
    tap("btn_end");
    driver.wait(1);
    play(R"(reply classic_index {"code":5,"message":"稍后再试"})");
    tap("FourJxtzPanel/btn_back");
    driver.wait(1);
    play("clear");
    EXPECT_FALSE(driver.shown("stage_4"));
    tap("btn_power");  // what was known before the run is not shown
    tap("btn_reward");
    EXPECT_FALSE(driver.shown("FourPowerPanel") || driver.shown("FourChapterRewardPanel"));
    tap("chapter_1");  // asked for again
    driver.wait(1);
    EXPECT_NEAR(path()->percent().x, 40, 0.1);
}

TEST_F(Classic, ItsHallFillsWhoeverElseAsksMeanwhile) {
    playAll({"delay classic_index 2", "open Classic", "wait 1"});
    driver.background(5);
    driver.wait(5);
    EXPECT_TRUE(driver.shown("stage_1"));
}

TEST_F(Classic, TheChapterThatIsShownPays) {
    passStages(10);
    enter();
    play(R"(reply classic_index {"code":5,"message":"稍后再试"})");
    EXPECT_TRUE(driver.shown("btn_reward/dot"));
    for (const auto& [tab, calls] : {std::pair("chapter_1", false), {"chapter_2", true}})
        EXPECT_EQ(driver.node(tab)->hasActions(), calls) << tab;
    tap("chapter_2");  // refused: the first chapter stays on show
    driver.wait(1);
    tap("btn_reward");
    driver.wait(0.6);
    tap("btn_qd");
    driver.wait(3);
    EXPECT_EQ(kept()["chapters"], Json::list({1}));
    tap("sureBtn");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FourChapterRewardPanel"));
    EXPECT_FALSE(driver.shown("btn_reward/dot"));
    tap("btn_reward");
    driver.wait(0.6);
    EXPECT_EQ(driver.text("btn_qd"), "已领取");
}

TEST_F(Classic, TheServerJudgesStagesAndScores) {
    struct Case {
        const char* link;
        Json params;
        int code;
    };
    enter();
    EXPECT_EQ(ask("classic_start", {{"stage", 2}})["code"].integer(), 3);
    EXPECT_EQ(ask("classic_start", {{"stage", 21}})["code"].integer(), 3);
    const Json id = ask("classic_start", {{"stage", 1}})["data"]["gameId"];
    auto run = [&](int score) { return Json{{"stage", 1}, {"gameId", id}, {"score", score}, {"time", 9}}; };
    EXPECT_EQ(ask("classic_stage_reward", run(97))["code"].integer(), 4);  // in no time
    driver.wait(20);
    for (const Case& one : std::initializer_list<Case>{{"classic_stage_reward", run(9), 4},
                                                       {"classic_settle", run(9), 4},  // not before the first pass
                                                       {"classic_stage_reward", run(10), 0},
                                                       {"classic_stage_reward", run(10), 4},  // pays once
                                                       {"classic_settle", run(44), 0},
                                                       {"classic_settle", run(60), 1}})  // the run is over
        EXPECT_EQ(ask(one.link, one.params)["code"].integer(), one.code) << one.link << " " << one.params.dump();
    EXPECT_EQ(kept()["stages"]["1"]["best"].integer(), 44);
    const Json again = ask("classic_start", {{"stage", 1}})["data"];
    EXPECT_EQ(again["curPower"].integer(), 95);  // free from now on
    driver.wait(20);
    EXPECT_EQ(ask("classic_settle", run(4).set("gameId", again["gameId"]))["code"], 0);  // however few
    EXPECT_EQ(kept()["stages"]["1"]["best"], 44);
    change([](Json& account) { account.ensure("classic").ensure("power").set("now", 5); });
    for (const int code : {0, 2}) EXPECT_EQ(ask("classic_start", {{"stage", 2}})["code"].integer(), code);
}

// The line is away as a stage is passed.
TEST_F(Classic, APassThatIsHeardInTheHallOpensTheNextStageThere) {
    passUnheard(ServerScript::Action::drop);
    tap("btn_next");  // which is still locked at the server
    driver.wait(1);
    EXPECT_TRUE(driver.shown("FourSuccessPanel"));
    tap("FourSuccessPanel/btn_back");
    driver.wait(5);
    EXPECT_TRUE(driver.shown("stage_2/locked"));
    play("clear");
    hearQuietly();
    EXPECT_FALSE(driver.shown("stage_2/locked"));
}

TEST_F(Classic, APassThatIsHeardInTheNextRunCounts) {
    passUnheard(ServerScript::Action::fail);
    tap("FourSuccessPanel/btn_back");
    driver.wait(1);
    begin(1);
    play("clear");
    hearQuietly();
}

TEST_F(Classic, ARevivalIsGivenBackOnlyToWhoNeverHeardOfIt) {
    enter();
    struct {
        int more;  // apples after the revival
        double after;
        int back;
    } const ends[] = {{0, 3, 20}, {1, 3, 0}, {0, 61, 0}};
    for (const auto& [more, after, back] : ends) {
        const Json id = ask("classic_start", {{"stage", 1}})["data"]["gameId"];
        driver.wait(10);
        const Json fell{{"stage", 1}, {"gameId", id}, {"score", 5}, {"type", 0}};
        EXPECT_EQ(ask("classic_revive", fell)["data"]["spend"], 20);
        const int64_t before = diamondsKept();
        driver.wait(after);
        EXPECT_EQ(ask("classic_fail", Json(fell).set("score", 5 + more))["code"], 0);
        EXPECT_EQ(diamondsKept() - before, back) << after;
    }
    // The word of a pass is late, and the run goes on.
    const Json id = ask("classic_start", {{"stage", 1}})["data"]["gameId"];
    driver.wait(20);
    Json run{{"stage", 1}, {"gameId", id}, {"score", 10}, {"type", 0}};
    const Json next = ask("classic_revive", run)["data"]["gameId"];
    const int64_t before = diamondsKept();
    EXPECT_EQ(ask("classic_stage_reward", run)["code"], 0);
    EXPECT_EQ(ask("classic_settle", run.set("gameId", next).set("score", 12))["code"], 0);
    EXPECT_EQ(diamondsKept(), before);
}

// A record of the highest score may be heard before the pass that it follows, and when another run has begun.
TEST_F(Classic, ARecordIsKeptWhateverHasBegunSince) {
    enter();
    auto start = [&] { return ask("classic_start", {{"stage", 1}})["data"]["gameId"]; };
    auto end = [&](const char* link, const Json& id, int score) {
        return ask(link, {{"stage", 1}, {"gameId", id}, {"score", score}, {"time", 9}})["code"].integer();
    };
    const Json first = start();
    driver.wait(10);
    const Json second = start();
    EXPECT_EQ(end("classic_settle", first, 40), 0);
    EXPECT_EQ(end("classic_stage_reward", first, 10), 0);
    EXPECT_EQ(end("classic_settle", first, 41), 1);  // over
    EXPECT_EQ(kept()["stages"]["1"], (Json{{"best", 40}, {"passed", true}}));
    EXPECT_EQ(end("classic_settle", second, 30), 0);
    EXPECT_EQ(kept()["stages"]["1"]["best"], 40);
}
