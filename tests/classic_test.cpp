// Tests the classic mode: the rules of its board, all stages up to their highest score, and runs in the game with their
// effects on the server.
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
// Tests advance boards and the game by this one tick. With the counts below (a 0.3 s step takes 18
// ticks), it is 1/60 s.
constexpr double kTick = 1.0 / Clock::kTicksPerSecond;

// Returns a board of 8 x 6 free cells. The snake starts to the right, from the third cell of the third row. `more` adds
// fields to the map's JSON text.
FourMap emptyMap(const std::string& more = {}) {
    // Cells are numbered from 1, row by row from the bottom. With 8 columns, the origin 19 has
    // column (19 - 1) % 8 = 2 and row 18 / 8 = 2, both counted from 0.
    std::string cells;
    for (int cell = 1; cell <= 48; ++cell) cells += (cell > 1 ? ",\"" : "\"") + std::to_string(cell) + "\":1";
    return FourMap(Json::parse(
        R"({"width":80,"height":60,"countWidth":8,"countHeight":6,"cellWidth":10,"cellHeight":10,"origin":19,"dir":2,"road":{)" +
        cells + "}" + more + "}"));
}

// Returns after how many ticks `event` occurs; -1: not within `maxTicks`.
int ticksUntil(FourBoard& board, Tick event, int maxTicks = 1000) {
    // Counting starts at 1, so the result includes the tick that brings the event. Other events on
    // the way are passed over, and the board keeps the state they left.
    for (int tick = 1; tick <= maxTicks; ++tick)
        if (board.tick(kTick, true) == event) return tick;
    return -1;
}

// Steers a snake so that it can fill the whole board. It follows a loop that visits every cell once. The loop runs
// around a tree that connects blocks of 2 x 2 cells. While the snake is short, it takes short cuts.
class Steering {
public:
    // A cell's entry in loopIndex_ stays -1 until the walk below numbers it. The vector has one
    // entry more than the board has cells, because cell numbers begin at 1.
    explicit Steering(const FourMap& map) : map_(map), loopIndex_(size_t(map.cells()) + 1, -1) {
        // A breadth-first search: `reached` holds one cell of each connected block and grows while
        // it is read, so the loop below goes by index rather than by iterator.
        std::vector<int> reached{map.origin};
        std::vector<bool> visited(loopIndex_.size());
        visited[size_t(blockOf(map.origin))] = true;
        for (size_t i = 0; i < reached.size(); ++i) {
            for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down}) {
                // `from` is the lower left cell of the block. One step to the left or down
                // therefore leaves the block, while a step to the right or up stays inside and
                // needs a second one. From 19 with 8 columns, left gives 18 at once, but right
                // gives 20 and then 21.
                const int from = blockOf(reached[i]), inner = map.next(from, dir);
                const bool leavesBlock = inner == 0 || dir == Dir::left || dir == Dir::down;
                const int beyond = leavesBlock ? inner : map.next(inner, dir);
                // A block that was already visited is skipped, which keeps the branches a tree. A
                // second connection would close a ring, and the walk around it would no longer be
                // one single loop.
                if (!map.isOpen(beyond) || visited[size_t(blockOf(beyond))]) continue;
                visited[size_t(blockOf(beyond))] = true;
                branches_.insert({from, dir});
                // The neighbour stores the same branch in the opposite direction, because the loop
                // passes along both sides of it. The directions are numbered left 1, right 2, up
                // 3, down 4, so an odd one has its opposite one higher and an even one has it one
                // lower.
                branches_.insert({blockOf(beyond), Dir(dir % 2 ? dir + 1 : dir - 1)});
                reached.push_back(beyond);
            }
        }
        // Walks the loop once from the start cell and gives its cells the numbers 0, 1, 2 and so
        // on. It ends at the first cell that already has a number, and loopLength_ is then the
        // count of numbered cells.
        for (int cell = map.origin; loopIndex_[size_t(cell)] < 0; cell = map.next(cell, loopDirection(cell)))
            loopIndex_[size_t(cell)] = loopLength_++;
    }

    int loopLength() const { return loopLength_; }

    // `isFree` tells whether the snake may enter a cell. The board test asks the board itself, the
    // game tests ask what is visible on the screen. `heading` must be the direction of the last
    // step, because a turn against it is not possible.
    template <class IsFree>
    Dir nextDirection(int head, int tail, int food, Dir heading, int snakeLength, IsFree isFree) const {
        // A short cut must stay behind the tail, counted along the loop, with some cells to spare
        // for growth. If the tail is 10 cells ahead, the limit is 7 and the longest jump is 6. A
        // snake of one cell has no tail to respect, so the whole loop is open to it.
        const int maxDistance = head == tail ? loopLength_ : loopDistance(head, tail) - 3,
                  toFood = loopDistance(head, food);
        // Without a short cut the snake takes the next cell of the loop. That is a distance of 1,
        // so a short cut has to gain more than that.
        Dir best = loopDirection(head);
        int longest = 1;
        for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down}) {
            const int cell = map_.next(head, dir);
            // A snake longer than half the loop takes no short cuts any more and follows the loop
            // strictly. For a loop of 48 cells this begins at length 25.
            if (!isFree(cell) || snakeLength > loopLength_ / 2) continue;
            const int distance = loopDistance(head, cell);
            // Passing the food on the loop would cost nearly a whole round, so a jump may reach
            // the food but not go beyond it.
            if (distance > longest && distance < maxDistance && distance <= toFood &&
                !FourMap::isOpposite(dir, heading)) {
                longest = distance;
                best = dir;
            }
        }
        // The loop's own direction can be impossible too, for example at the start, when the snake
        // may face against the loop.
        if (!FourMap::isOpposite(best, heading) && isFree(map_.next(head, best))) return best;
        // Any free neighbour will do here. The snake meets the loop again on the next cell, since
        // the choice is made anew there.
        for (Dir dir : {Dir::up, Dir::down, Dir::left, Dir::right})
            if (!FourMap::isOpposite(dir, heading) && isFree(map_.next(head, dir))) return dir;
        // No way is free, so the direction doesn't matter any more.
        return heading;
    }

private:
    int blockOf(int cell) const {  // its lower left cell
        // Rounds the column and the row down to even numbers. With 8 columns, cell 28 has column 3
        // and row 3, which become 2 and 2: 2 * 8 + 2 + 1 = 19.
        const int column = (cell - 1) % map_.columns, row = (cell - 1) / map_.columns;
        return (row - row % 2) * map_.columns + column - column % 2 + 1;
    }
    // Returns the direction in which the loop leaves a cell.
    Dir loopDirection(int cell) const {
        // The position in the block: 0 is lower left, 1 lower right, `columns` upper left and
        // `columns` + 1 upper right.
        const int block = blockOf(cell), at = cell - block;
        // Inside a block the loop runs counterclockwise: right, up, left, down. Where a branch
        // starts at the side that a cell faces, the loop crosses into the neighbouring block
        // instead and comes back along the other side of the branch.
        auto turn = [&](Dir branch, Dir next) { return branches_.contains({block, branch}) ? branch : next; };
        if (at == 0) return turn(Dir::down, Dir::right);
        if (at == 1) return turn(Dir::right, Dir::up);
        return at == map_.columns ? turn(Dir::left, Dir::down) : turn(Dir::up, Dir::left);
    }
    int loopDistance(int from, int to) const {
        // Adding the length keeps the result from becoming negative when the way passes the start
        // of the loop. In a loop of 48 cells, from index 46 to index 2: (2 - 46 + 48) % 48 = 4.
        return (loopIndex_[size_t(to)] - loopIndex_[size_t(from)] + loopLength_) % loopLength_;
    }

    const FourMap map_;
    // The connections between blocks, each as the block's lower left cell and a direction. Both
    // ends are stored, so that loopDirection finds a branch from either side.
    std::set<std::pair<int, Dir>> branches_;
    // The position on the loop by cell number; -1 for a cell outside the loop. Entry 0 belongs to
    // no cell and stays -1, so a food of 0, meaning none is seen, still gives a valid distance.
    std::vector<int> loopIndex_;
    int loopLength_ = 0;
};
}  // namespace

TEST(ClassicBoard, StepsAreExactToTheTick) {
    // At 60 ticks a second, 0.3 s are 18 ticks, 0.25 s are 15 and 0.1 s are 6.
    for (const auto& [step, ticks] : std::initializer_list<std::pair<double, int>>{{0.3, 18}, {0.25, 15}, {0.1, 6}}) {
        FourBoard board(emptyMap(), {.step = step});
        // Most of these times have no exact binary value, so five steps in a row would show a
        // rounding error that adds up. More steps don't fit: from the third of 8 columns, the
        // fifth one reaches the edge.
        for (int i = 0; i < 5; ++i) EXPECT_EQ(ticksUntil(board, Tick::moved), ticks) << step;
    }
    FourBoard board(emptyMap(), {.step = 0.3});
    board.tick(0.65, true);  // a long frame: the missed steps follow, one each tick
    EXPECT_EQ(board.tick(kTick, true), Tick::moved);
    // The long frame covered two steps of 0.3 s and left 0.05 s, which are 3 ticks. The tick above
    // added one more, so 18 - 4 = 14 remain.
    EXPECT_EQ(ticksUntil(board, Tick::moved), 14);
    for (int i = 0; i < 100; ++i) EXPECT_EQ(board.tick(kTick, false), Tick::none);  // no steps during a pause
}

TEST(ClassicBoard, ABlockedSnakeSurvivesIfItTurnsInTime) {
    for (bool turns : {false, true}) {
        FourBoard board(emptyMap(), {.step = 0.1, .deathDelay = 0.3});
        // A step takes 6 ticks, and ticksUntil passes over the five successful ones.
        EXPECT_EQ(ticksUntil(board, Tick::blocked), 6 * 6);  // five steps to the edge, the sixth fails
        // a pause doesn't stop the death delay
        for (int i = 0; i < 17; ++i) EXPECT_NE(board.tick(kTick, false), Tick::died);
        EXPECT_EQ(board.press(Dir::left), Press::ignored);
        EXPECT_EQ(board.press(Dir::right), Press::ahead);  // doesn't save the snake
        if (turns) board.press(Dir::up);
        // The turned snake is only rescued here and hasn't moved yet: the time until its next step
        // didn't run during the pause.
        EXPECT_EQ(board.tick(kTick, true), turns ? Tick::none : Tick::died);
        // False in both cases: the delay has either run out or was ended by the turn.
        EXPECT_EQ(board.isDying(), false);
    }
}

TEST(ClassicBoard, IgnoresADirectionOppositeToTheLastStep) {
    FourBoard board(emptyMap(), {.step = 0.1});
    ticksUntil(board, Tick::moved);
    EXPECT_EQ(board.press(Dir::up), Press::turned);
    // The board compares a press with the last step, which went to the right, and not with the
    // turn that is still waiting. Otherwise up and then left would send the head back into the
    // body.
    EXPECT_EQ(board.press(Dir::left), Press::ignored);  // two quick turns don't lead back
    EXPECT_EQ(board.press(Dir::up), Press::turned);     // no boost before the next step
    ticksUntil(board, Tick::moved);
    // The step upwards is done now, so the same key means ahead and the opposite one is down.
    EXPECT_EQ(board.press(Dir::up), Press::ahead);
    EXPECT_EQ(board.press(Dir::down), Press::ignored);
}

TEST(ClassicBoard, APressAheadBoostsTheSnakeForOneTick) {
    FourBoard board(emptyMap(), {.step = 0.3});
    ticksUntil(board, Tick::moved);
    for (int i = 0; i < 4; ++i) board.tick(kTick, true);
    board.press(Dir::right);  // no effect yet, because even a boosted step takes 0.1 s
    EXPECT_EQ(board.tick(kTick, true), Tick::none);
    // The press was forgotten after one tick: 4 + 1 + 13 ticks make up a usual step of 18.
    EXPECT_EQ(ticksUntil(board, Tick::moved), 13);
    // This time 5 ticks have passed, so the boosted tick is the sixth and completes the 0.1 s that
    // a boosted step takes.
    for (int i = 0; i < 5; ++i) board.tick(kTick, true);
    board.press(Dir::right);
    EXPECT_EQ(board.tick(kTick, true), Tick::moved);
    // The boosted step leaves no debt or credit: the next one takes its full 18 ticks.
    EXPECT_EQ(ticksUntil(board, Tick::moved), 18);  // at the usual speed again
}

TEST(ClassicBoard, TheSnakeGrowsAndCannotEnterItsOwnTail) {
    // Of the three obstacle values, only 1 blocks a cell here; cells with 0 or 2 stay free.
    FourBoard board(emptyMap(R"(,"obstacle":{"24":1,"25":0,"26":2})"), {.step = 0.1, .length = 4});
    // The snake begins as a single cell and gets its length of 4 by moving: the tail stays where
    // it is until then.
    EXPECT_EQ(board.snake().size(), 1u);
    // A cell that the road doesn't list is not open, even if it lies within the width and height
    // of the board.
    EXPECT_FALSE(FourMap(Json::parse(R"({"countWidth":2,"countHeight":1,"origin":1,"road":{"1":1}})")).isOpen(2));
    EXPECT_FALSE(board.isFree(24));
    EXPECT_TRUE(board.isFree(25) && board.isFree(26));
    // The way leads from 19 to 20, 28 and 27, which is three sides of a square. The head then lies
    // directly above the tail.
    for (Dir dir : {Dir::right, Dir::up, Dir::left}) {
        board.press(dir);
        ticksUntil(board, Tick::moved);
    }
    // The head is at the front of the deque and the tail at the back.
    EXPECT_EQ(board.snake(), (std::deque<int>{27, 28, 20, 19}));
    // Cell 19 below the head holds the tail. The snake has its full length, so the tail would move
    // on in the same step, but the cell still counts as occupied.
    board.press(Dir::down);
    EXPECT_EQ(ticksUntil(board, Tick::blocked), 6);
    board.revive();
    // A revival puts the snake back as one cell, which here is the start cell, and frees the rest
    // of the body. The direction chosen last is kept.
    EXPECT_EQ(board.snake(), std::deque<int>{19});
    for (int cell : {20, 27, 28}) EXPECT_TRUE(board.isFree(cell));
    EXPECT_EQ(board.heading(), Dir::down);
    ticksUntil(board, Tick::moved);
    // After a revival the snake grows again from one cell.
    EXPECT_EQ(board.snake().size(), 2u);
}

TEST(ClassicBoard, TheHighestScoreOfEveryStageCanBeReached) {
    Engine engine{{.headless = true, .silent = true}};
    GD::load();
    // A fixed seed makes the random choices the same in each run of the test, so a failure can be
    // repeated.
    Random::seed(7);
    // An empty table would let the loop below pass without testing a stage.
    EXPECT_EQ(FourData::classicStage.size(), 20u);
    for (const ClassicStage& stage : FourData::classicStage.rows()) {
        const FourMap map = FourData::map(stage.id);
        ASSERT_TRUE(map) << stage.id;
        // A revived snake can leave the start cell in any direction.
        for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down}) {
            int cell = map.origin;
            // next returns 0 beyond the edge. The 0 is kept, so that the walk doesn't start again
            // from a cell that doesn't exist.
            for (int i = 0; i < 3; ++i) cell = cell ? map.next(cell, dir) : 0;
            EXPECT_TRUE(map.isOpen(cell)) << stage.id << " has no room towards " << dir;
        }
        const Steering steering(map);
        // With a step as long as a tick, the snake moves once per round of the loop below, and
        // each direction is chosen for exactly one step.
        FourBoard board(map, {.step = kTick, .length = 3});
        int score = 0, steps = 0;
        // The limit grows with the board, for example to 19200 steps for 48 cells. A snake that
        // circles without eating then fails the test instead of hanging it.
        while (score < stage.passPoint && ++steps < 400 * map.cells()) {
            board.press(steering.nextDirection(board.snake().front(), board.snake().back(), board.food(),
                                               board.lastDir(), int(board.snake().size()),
                                               [&](int cell) { return board.isFree(cell); }));
            const Tick event = board.tick(kTick, true);
            ASSERT_NE(event, Tick::died) << "stage " << stage.id << " at " << score;
            // The comparison counts as 1 when an apple was eaten and as 0 otherwise.
            score += event == Tick::ate;
        }
        EXPECT_GE(score, stage.passPoint) << stage.id;
    }
}

// --- Runs in the game

namespace {
// The tests compare these with the `code` in the server's replies, so the order matters: granted
// is 0 and notDue is 4.
enum ReplyCode { granted, runEnded, tooLittle, noSuchStage, notDue };  // of the classic links

// The fixture works on three levels: it plays through the screens, changes or reads the account on
// the server, and sends requests of its own. Tests mix these to bring the game and the server into
// states that differ on purpose.
class Classic : public LoggedIn {
protected:
    Classic() { AM::saveLocalData("openJdGuide", "false"); }
    void openClassic() {
        play("open Classic");
        EXPECT_TRUE(reach("mini"));
        driver.wait(1);
    }
    // play returns an empty text on success, so a button that can't be tapped fails the test here.
    // Tests use driver.tap instead where the tap may meet nothing.
    void tap(const std::string& name) { EXPECT_EQ(play("tap " + name), "") << name; }
    Json classicRecord() { return account()["classic"]; }
    // Writes to the server's account only. The game learns of it when it loads the classic data
    // the next time, so call this before openClassic or before a change of chapter.
    void passStages(int upTo) {
        change([&](Json& account) {
            for (int i = 1; i <= upTo; ++i)
                account.ensure("classic").ensure("stages").set(std::to_string(i), {{"passed", true}, {"best", 20}});
        });
    }
    // Starts a run from the hall.
    void startRun(int stage) {
        tap("stage_" + std::to_string(stage) + "/touch");
        driver.wait(0.6);
        tap("btn_start");
        // The start needs the server's reply. Only then does the board appear with the button that
        // sets the snake in motion.
        EXPECT_TRUE(driver.waitFor("btn_click"));
        tap("btn_click");
    }
    // The board as the player sees it, by cells.
    struct VisibleBoard {
        // 0 means that the picture isn't on the board, because cell numbers begin at 1.
        int head = 0, tail = 0, food = 0;
        std::set<int> body;
    };
    // Reads the pictures rather than the board's own data, so a snake that is drawn wrongly also
    // leads the steering astray and fails the test.
    VisibleBoard readBoard(const FourMap& map) {
        VisibleBoard visible;
        auto cellAt = [&](const Node& node) {
            // Nodes are placed relative to the middle of the map, so half its size is added first.
            // On a map of 80 x 60 with cells of 10, a node at (-15, -5) becomes (25, 25): row 2,
            // column 2, which is cell 19 with 8 columns.
            const Vec2 at = node.position() + Vec2{map.size.width / 2, map.size.height / 2};
            return int(at.y / map.cell.height) * map.columns + int(at.x / map.cell.width) + 1;
        };
        for (const Ref<Node>& child : driver.node("map/snake")->children()) {
            const std::string& picture = dynamic_cast<Image&>(*child).picture();
            const int cell = cellAt(*child);
            visible.body.insert(cell);
            // The number at the end of the file name tells the part: 1 is the head and 4 the tail.
            if (picture.ends_with("_1.png")) visible.head = cell;
            if (picture.ends_with("_4.png")) visible.tail = cell;
        }
        // A snake of one cell shows only a head. nextDirection takes equal head and tail as a sign
        // that no body is in the way.
        if (!visible.tail) visible.tail = visible.head;
        if (!driver.node("map/food")->children().empty())
            visible.food = cellAt(*driver.node("map/food")->children().front());
        return visible;
    }
    // Steers with the arrow keys until the node `until` is shown.
    void steer(const std::string& until) {
        // FourPlayer::layer is the stage being played, so a run must have been started before.
        const FourMap map = FourData::map(FourPlayer::layer);
        const Steering steering(map);
        Dir heading = map.dir;
        int lastHead = map.origin;
        // The limit is 200,000 ticks, which is about 55 minutes of game time.
        for (int tick = 0; tick < 200'000 && !driver.shown(until); ++tick) {
            driver.wait(kTick);
            // The wait may have ended the run, and then the board must not be read any more.
            if (driver.shown(until)) return;
            const VisibleBoard visible = readBoard(map);
            // One decision per cell is enough. The first round decides in any case, although the
            // head is still on the start cell.
            if (visible.head == lastHead && tick > 0) continue;
            // The screen doesn't tell the direction, so it follows from the neighbour that the
            // head moved to. If there is none, as before the first step, the old direction stays.
            for (Dir dir : {Dir::left, Dir::right, Dir::up, Dir::down})
                if (map.next(lastHead, dir) == visible.head) heading = dir;
            lastHead = visible.head;
            // Indexed by Dir, whose values begin at 1.
            constexpr const char* kKeys[] = {"", "left", "right", "up", "down"};
            const Dir dir =
                steering.nextDirection(visible.head, visible.tail, visible.food, heading, int(visible.body.size()),
                                       [&](int cell) { return map.isOpen(cell) && !visible.body.contains(cell); });
            // A key in the current direction would count as a press ahead and boost the snake, so
            // only turns are sent.
            if (dir != heading) driver.key(kKeys[dir]);
        }
        ADD_FAILURE() << until << " did not come; the score is " << FourPlayer::run.score;
    }
    void die() {  // the snake runs straight into the edge
        EXPECT_EQ(play("wait for FourFuhuoPanel 30"), "");
        driver.wait(0.6);
    }
    // The wait lets replies that are still on their way arrive before the two sums are compared.
    int64_t diamonds() {  // the same in the game and on the server
        driver.wait(1);
        EXPECT_EQ(PD::user.diamond, double(diamondsOnServer()));
        return diamondsOnServer();
    }
    // Passes stage 1 while the server doesn't answer the report.
    void passWithoutReply(ServerScript::Action failure) {
        openClassic();
        startRun(1);
        // Set only after the start, so that the run itself begins normally. It stays in force
        // until a test sends "clear".
        app.script("classic_stage_reward", {.action = failure});
        steer("FourSuccessPanel");
        driver.wait(20);
        EXPECT_FALSE(classicRecord()["stages"]["1"]["passed"].flag());
    }
    // Waits until the repeated report has succeeded. Nothing disturbs the player meanwhile.
    void expectSilentReport() {
        const double gold = PD::user.coin;
        // 60 rounds of 0.25 s give the repeated report 15 s. Looking after each round also catches
        // a message that appears only briefly.
        for (int i = 0; i < 60; ++i) {
            driver.wait(0.25);
            EXPECT_FALSE(driver.shown("TipPanel") || driver.shown("LoadPanel/tip"));
        }
        EXPECT_TRUE(classicRecord()["stages"]["1"]["passed"].flag());
        // Stage 1 pays 1000 coins, and they must arrive exactly once however often the report was
        // repeated.
        EXPECT_EQ(PD::user.coin, gold + 1000);
        EXPECT_EQ(play("expect sums"), "");
    }
    int64_t diamondsOnServer() { return account()["wallet"]["diamonds"].integer(); }
    int sentTimes(const std::string& link) { return countSent()["link " + link]; }
    // Sends a request past the screens, so the game's own state, such as its diamonds, doesn't
    // follow the reply. The callback fills a local variable, so the reply has to arrive within the
    // second waited here; otherwise the result is an empty Json.
    Json request(const std::string& link, const Json& params) {
        Json answer;
        Machine::requestMsg(link, params, [&](const Reply& reply) { answer = reply.json; });
        driver.wait(1);
        return answer;
    }
};
}  // namespace

TEST_F(Classic, StagesOfBothChaptersCanBePassedWithTheArrowKeys) {
    passStages(0);
    openClassic();
    startRun(1);
    // A start costs 5 of the 100 stamina points.
    EXPECT_EQ(FourPlayer::power, 95);
    steer("FourSuccessPanel");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::run.score, 10);
    EXPECT_TRUE(classicRecord()["stages"]["1"]["passed"].flag());
    const double coins = PD::user.coin;
    EXPECT_EQ(coins, 21000);
    tap("backPackBtn");
    driver.wait(1);
    tap("btn_limit");  // continues with the same snake, without a goal
    driver.wait(0.5);
    EXPECT_EQ(driver.text("have/score"), "n1 " + std::to_string(FourPlayer::stage.first->score));
    for (const char* goalNode : {"conditionNode", "rewardNode"}) EXPECT_FALSE(driver.shown(goalNode)) << goalNode;
    tap("btn_click");
    // The score goes on from the pass and doesn't start again at 0.
    EXPECT_EQ(FourPlayer::run.score, 10);
    die();
    tap("btn_skip");
    driver.wait(1);
    EXPECT_TRUE(driver.shown("FourJxtzPanel"));
    EXPECT_TRUE(driver.shown("FourJxtzPanel/new"));  // no more apples, but the player's first record
    playAll({"expect text FourJxtzPanel/top n1 *", "expect text FourJxtzPanel/own *10"});
    // The first place must come from the server's ranking and not from the player's own 10 points.
    EXPECT_NE(driver.text("FourJxtzPanel/top"), "n1 10") << "the best score is another player's";
    // The part of the run without a goal pays no coins.
    EXPECT_EQ(PD::user.coin, coins);
    tap("btn_back");
    driver.wait(1);

    passStages(10);
    size_t stones = 0;
    tap("chapter_2");
    driver.wait(1);
    startRun(11);
    const FourMap map = FourData::map(11);
    // The map's data say how many stones there are, and the screen must show exactly as many
    // nodes.
    for (int cell = 1; cell <= map.cells(); ++cell) stones += map.isStone(cell);
    EXPECT_EQ(driver.node("map/obstacle")->children().size(), stones);
    steer("FourSuccessPanel");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::run.score, 80);
    EXPECT_TRUE(classicRecord()["stages"]["11"]["passed"].flag());
    tap("backPackBtn");
    driver.wait(1);
    tap("btn_next");
    EXPECT_TRUE(driver.waitFor("btn_click"));
    EXPECT_EQ(FourPlayer::layer, 12);
    // The next stage starts a fresh run: the score is 0 and the head is on the start cell.
    EXPECT_EQ(FourPlayer::run.score, 0);
    EXPECT_EQ(readBoard(FourData::map(12)).head, FourData::map(12).origin);
}

TEST_F(Classic, ShowsACornerWhereTheSnakeTurned) {
    openClassic();
    startRun(1);
    // Describes the snake as text: the last number in each picture's name, then the rotation if it
    // isn't 0. A tail turned by 180 degrees and an unturned head become "4:180 1 ".
    auto segments = [this] {
        std::string text;
        for (const Ref<Node>& segment : driver.node("map/snake")->children()) {
            const std::string& picture = dynamic_cast<Image&>(*segment).picture();
            text += picture.substr(picture.rfind('_') + 1, 1) +
                    (segment->rotation() ? ":" + Json(segment->rotation()).text() : "") + " ";
        }
        return text;
    };
    std::string last, seen;
    for (int tick = 0; tick < 200; ++tick) {
        // The key comes after 1.5 s, when the snake has already moved in a straight line.
        if (tick == 90) driver.key("up");
        driver.wait(kTick);
        // Notes a state only when it differs from the one before, so the text lists the steps and
        // not the 200 ticks.
        if (segments() != last) seen += (last = segments()) + "| ";
    }
    // First the head and the tail, then a segment between them, then the corner, and at last the way up.
    EXPECT_THAT(seen, testing::EndsWith("| 4:180 1 | 2 4:180 1 | 3:180 4:180 1:270 | 2:90 4:90 1:270 | "));
}

TEST_F(Classic, ShowsTheScoreTogetherWithItsGoal) {
    FourPlayer::layer = 3;
    FourPlayer::stage.passCondition = 30;
    FourPlayer::reviveInfo.total = 5;
    // The scripted replies give the first place 90 points and the player a best score of 44 on
    // place 6, so the numbers in the panels can be told apart.
    for (const char* link : {"classic_fail", "classic_settle"})
        app.script(link, {.body = ok({{"first", {{"score", 90}}}, {"info", {{"score", 44}, {"rank", 6}}}})});
    // With 12 of 30 points, 18 are missing. Of 5 revivals 2 are used, which leaves 3. The prices
    // rise by 20 each time (20, 40), so the third one costs 60.
    for (const auto& [panel, text] : {std::pair("FourFuhuoPanel", "* 再得 18 分就过关 *复活 3 次*60 *"),
                                      {"FourFailPanel", "第3关 * 得分 12 过关要 30 分 *"},
                                      {"FourJxtzPanel", "* 12 *n1 90 *n6 44 *"},
                                      {"FourGxtgPanel", "*n1 12 *"}}) {
        FourPlayer::run = {.score = 12, .fuhuoCount = 2};
        EXPECT_EQ(play(std::string("open ") + panel), "");
        driver.wait(0.5);
        EXPECT_EQ(play(std::string("expect text ") + panel + " " + text), "");
        MainScene::root()->find(panel)->remove();
    }

    // In a run for a high score, the goal is the next place on the board.
    FourPlayer::run = {.score = 12, .isJXTZ = true};
    for (const auto& [descInfo, text] : {std::pair(R"({"type":2,"score":4})", "还差4分即可进入排行榜*"),
                                         {R"({"type":3,"score":5,"before":2})", "还差5分即可超越挑战榜第2名*"},
                                         {R"({"type":4})", "你创造了历史*"}}) {
        // The panel asks for this reply when it opens, so the script has to be in place before.
        app.script("classic_revive_info", {.body = ok({{"descInfo", Json::parse(descInfo)}})});
        playAll({"open FourFuhuoPanel", "wait 0.5"});
        EXPECT_EQ(play(std::string("expect text FourFuhuoPanel/place ") + text), "");
        MainScene::root()->find("FourFuhuoPanel")->remove();
    }
}

TEST_F(Classic, ShowsTheAvatarsOfTheBestPlayers) {
    passStages(2);
    openClassic();
    // No run has been started, so the stage that the panels refer to is set by hand.
    FourPlayer::stage = FourPlayer::chapterInfo.stages.front();
    for (const char* command :
         {"", "open FourRankPanel {\"stage\": 1}", "open BarrierRankPanel", "open FourLayerPanel {\"stage\": 1}"}) {
        if (*command) playAll({command});
        driver.wait(1);
        const std::string shown = picturesIn(Panels::layer());
        EXPECT_THAT(shown, testing::HasSubstr("avatar ")) << command;
        EXPECT_THAT(shown, testing::Not(testing::HasSubstr("hall/head_yuan"))) << command;
    }
}

TEST_F(Classic, OffersDiamondsOrStaminaIfThePlayerHasTooLittle) {
    openClassic();
    // One diamond less than the 20 that the first revival costs.
    PD::setDiamond(19);
    for (const auto& [panel, button] : {std::pair("FourFuhuoPanel", "btn_diamond"),
                                        {"FourPowerPanel", "btn_buy"},
                                        {"FourShopPanel", "scroll/2/btn_buy"}}) {
        SCOPED_TRACE(panel);
        EXPECT_EQ(play(std::string("open ") + panel), "");
        driver.wait(1);
        countSent();
        tap(std::string(panel) + "/" + button);
        EXPECT_TRUE(driver.waitFor("ShopPanel"));
        // The game itself notices that the diamonds don't suffice and offers the shop without
        // asking the server.
        for (const char* link : {"classic_revive", "classic_buy_power", "classic_buy"}) EXPECT_EQ(sentTimes(link), 0);
        MainScene::root()->find("ShopPanel")->remove();
        MainScene::root()->find(panel)->remove();
    }
    FourPlayer::stage = FourPlayer::chapterInfo.stages.front();
    playAll({"open FourFailPanel", "wait 1"});
    // One point less than the 5 that a start costs.
    FourPlayer::setPower(4);
    playAll({"tap btn_again", "wait for FourPowerPanel"});
    MainScene::root()->find("FourPowerPanel")->remove();
    change([](Json& account) { account.ensure("classic").ensure("power").set("now", 3); });
    playAll(
        {"open FourLayerPanel {\"stage\": 1}", "wait 1", "tap FourLayerPanel/btn_start", "wait for FourPowerPanel"});
    EXPECT_EQ(sentTimes("classic_start"), 0);
}

TEST_F(Classic, ReportsTheScoreWhenTheGameIsClosed) {
    passStages(1);
    openClassic();
    startRun(1);
    die();
    driver.wait(60);  // the server doesn't believe such a score sooner
    // Set directly instead of played. It is more than the best score of 20 that passStages has
    // stored, so the record shows whether the report arrived.
    FourPlayer::run.score = 25;
    app.engine().quit();
    app.engine().run();
    Loop::enterForeground();
    app.engine().tick(60);
    EXPECT_EQ(classicRecord()["stages"]["1"]["best"], 25);
}

TEST_F(Classic, EachTouchSteersOnceInItsDirectionFromThePad) {
    openClassic();
    startRun(1);
    // The diagonal touches settle which direction wins at an equal distance: up and right gives
    // right, down and right gives down, and so on around the pad. The middle itself counts as
    // right, and touches far outside the pad still steer.
    const struct {
        Vec2 from;  // relative to the middle of the pad
        const char* direction;
    } touches[] = {{{60, 0}, "right"},  {{0, 0}, "right"},    {{0, 90}, "up"},       {{50, 50}, "right"},
                   {{50, -50}, "down"}, {{-50, -50}, "left"}, {{-700, 100}, "left"}, {{-50, 50}, "up"},
                   {{0, -60}, "down"},  {{-15, 264}, "up"}};  // on the node with the reward
    for (const auto& [from, direction] : touches) {
        driver.touch("rocker", TouchPhase::began, from);
        driver.wait(0.02);
        for (const char* light : {"left", "right", "up", "down"})
            EXPECT_EQ(driver.shown(std::string("rocker/") + light), std::string(direction) == light)
                << from.x << " " << from.y << " " << light;
        // The finger moves to the opposite side, which would change the direction if movements
        // counted.
        driver.touch("rocker", TouchPhase::moved, {-from.x, -from.y});  // a movement changes nothing
        EXPECT_TRUE(driver.shown(std::string("rocker/") + direction));
        driver.touch("rocker", TouchPhase::ended, from);
        driver.wait(0.02);
        EXPECT_FALSE(driver.shown(std::string("rocker/") + direction));
    }
    play("tap btn_set");  // opens the pause window, which can move the pad to the left
    driver.wait(0.6);
    const double right = driver.node("rocker")->worldPoint({}).x;
    tap("btn_left");
    EXPECT_LT(driver.node("rocker")->worldPoint({}).x, right - 500);
    tap("btn_cancel");
    driver.wait(0.3);
    // After the pause window closes, the snake waits for a tap before it moves on.
    EXPECT_TRUE(driver.shown("btn_click"));
}

TEST_F(Classic, OffersARevivalEvenDuringAPauseIfAnyIsLeft) {
    openClassic();
    startRun(1);
    play("wait for FourFuhuoPanel 0");
    EXPECT_TRUE(driver.waitUntil([&] {  // the snake is at the edge, and the death delay runs
        const FourMap map = FourData::map(1);
        return !map.isOpen(map.next(readBoard(map).head, Dir::right));
    }));
    driver.wait(0.35);
    tap("btn_set");
    EXPECT_TRUE(driver.shown("FourPausePanel"));
    // The revival panel comes although the game is paused, and it replaces the pause window.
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

    // One revival is used and one is allowed now, so the next death leads directly to the end of
    // the run.
    FourPlayer::reviveInfo.total = 1;
    playAll({"wait for FourFailPanel 30", "expect no FourFuhuoPanel"});
}

TEST_F(Classic, ARevivalIsChargedOnceEvenIfRequestedTwice) {
    openClassic();
    startRun(1);
    die();
    const int64_t before = diamonds();
    const std::string gameIdBefore = FourPlayer::gameId;
    playAll({"fail AD", "tap btn_ad", "wait 2", "clear"});
    EXPECT_EQ(sentTimes("classic_revive"), 0) << "the ad was not watched";
    // The player watches two ads to the end, because the first one's result comes late.
    play("delay AD 12");
    tap("btn_ad");
    driver.wait(11);
    play("try tap btn_ad");
    driver.wait(14);
    EXPECT_EQ(sentTimes("classic_revive"), 1);
    EXPECT_EQ(FourPlayer::run.fuhuoCount, 1);
    // A revival gives the run a new id, and later reports have to use it.
    EXPECT_NE(FourPlayer::gameId, gameIdBefore);
    EXPECT_EQ(diamonds(), before);
    play("clear");

    // The server has charged the price, but its reply was lost. The second request is free.
    tap("btn_click");
    die();
    // This takes the place of the request whose reply was lost: the server charges 40 for the
    // second revival, but the game's run doesn't learn of it.
    Json paid = request("classic_revive", {{"stage", 1}, {"gameId", FourPlayer::gameId}, {"type", 0}});
    EXPECT_EQ(paid["data"]["spend"].integer(), 40);
    // The direct request bypassed the game's count of diamonds, so it is lowered by hand to agree
    // with the server again.
    PD::setDiamond(-40, true);
    tap("btn_diamond");
    driver.wait(1);
    // The second request returns the id from the first one, which shows that the server recognised
    // it as a repetition.
    EXPECT_EQ(FourPlayer::gameId, paid["data"]["gameId"].text());
    EXPECT_EQ(diamonds(), before - 40);
    // One revival by ad and one by diamonds; the repeated request isn't counted as a third.
    EXPECT_EQ(classicRecord()["open"][0]["revived"].integer(), 2);
}

TEST_F(Classic, ASlowStartIsChargedOnce) {
    openClassic();
    tap("stage_1/touch");
    driver.wait(0.6);
    PM.forceNoShowNet = true;  // no loading overlay blocks the taps
    // Both taps below fall into these 3 s, when the first start has no reply yet.
    play("delay classic_start 3");
    tap("btn_start");
    driver.wait(1);
    driver.tap("FourLayerPanel/btn_close");
    driver.tap("btn_start");
    driver.wait(3);
    EXPECT_TRUE(driver.shown("btn_click"));
    EXPECT_EQ(FourPlayer::power, 95);
    EXPECT_EQ(classicRecord()["power"]["now"].integer(), 95);
}

TEST_F(Classic, StaminaCostsTheShownPrice) {
    // The free stamina is offered from 18:00 on, so half past is within its time.
    play("clock \"2026-12-22 18:30:00\"");
    openClassic();
    const int64_t before = diamonds();
    for (int64_t price : {40, 80}) {  // the second purchase costs more
        tap("btn_power");
        driver.wait(0.6);
        EXPECT_EQ(driver.text("btn_buy/have"), std::to_string(price) + " 购买");
        tap("btn_buy");
        driver.wait(1);
        tap("FourPowerPanel/btn_close");
    }
    EXPECT_EQ(diamonds(), before - 120);
    // Each purchase adds 20 points, so the stamina may exceed the 100 it started with.
    EXPECT_EQ(driver.text("btn_power/count"), "140");
    tap("btn_power");
    driver.wait(0.6);
    play("fail classic_free_power");
    tap("btn_free");
    driver.wait(1);
    // A failed request adds nothing and leaves the offer open, so the second try brings the 10
    // points.
    EXPECT_EQ(FourPlayer::power, 140);
    play("clear");
    tap("btn_free");
    driver.wait(1);
    EXPECT_EQ(FourPlayer::power, 150);
    EXPECT_EQ(driver.text("btn_free"), "今日已领完");
    // This tap must not send a request any more, as the count below shows.
    driver.tap("btn_free");
    EXPECT_EQ(sentTimes("classic_free_power"), 2);  // the failed request and the successful one
}

TEST_F(Classic, ShowsTheHourOfFreeStaminaInTheDevicesTimeZone) {
    openClassic();
    for (const auto& [minutesEast, text] :
         {std::pair{480, "18:00时 可领取"}, {330, "15:30时 可领取"}, {-300, "5:00时 可领取"}}) {
        Clock::setZone(minutesEast);
        tap("btn_power");
        driver.wait(0.6);
        EXPECT_EQ(driver.text("FourPowerPanel/time"), text);
        tap("FourPowerPanel/btn_close");
    }
}

TEST_F(Classic, ReloadsTheStaminaAfterAStartWithoutAReply) {
    openClassic();
    // The hall is already loaded, so the game still counts with the old stamina. Only a reload
    // after the failed start can bring the 60 to the screen.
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

TEST_F(Classic, ThePathReturnsToItsScrollPosition) {
    passStages(9);
    openClassic();
    // Looks the node up at each call, because the hall is built anew after the run and an old
    // pointer would no longer be valid.
    auto path = [this] { return dynamic_cast<ScrollView*>(driver.node("path")); };
    path()->setPercent({40, 0});
    startRun(4);
    tap("btn_set");
    driver.wait(0.6);
    tap("btn_end");
    driver.wait(1);
    // The hall's data can't be loaded after this run, so it has to remain empty until the chapter
    // is tapped again.
    play(R"(reply classic_index {"code":5,"message":"稍后再试"})");
    tap("FourJxtzPanel/btn_back");
    driver.wait(1);
    play("clear");
    EXPECT_FALSE(driver.shown("stage_4"));
    tap("btn_power");  // the data from before the run are not shown
    tap("btn_reward");
    EXPECT_FALSE(driver.shown("FourPowerPanel") || driver.shown("FourChapterRewardPanel"));
    tap("chapter_1");  // loads the chapter again
    driver.wait(1);
    EXPECT_NEAR(path()->percent().x, 40, 0.1);
}

TEST_F(Classic, FillsTheHallDespiteASecondRequest) {
    playAll({"delay classic_index 2", "open Classic", "wait 1"});
    // The first request is still waiting for its delayed reply when the game leaves the
    // foreground.
    driver.background(5);
    driver.wait(5);
    EXPECT_TRUE(driver.shown("stage_1"));
}

TEST_F(Classic, ClaimsTheRewardOfTheShownChapter) {
    // Ten passed stages complete the first chapter, so its reward is due and the second chapter is
    // open.
    passStages(10);
    openClassic();
    play(R"(reply classic_index {"code":5,"message":"稍后再试"})");
    EXPECT_TRUE(driver.shown("btn_reward/dot"));
    for (const auto& [tab, pulsates] : {std::pair("chapter_1", false), {"chapter_2", true}})
        EXPECT_EQ(driver.node(tab)->hasActions(), pulsates) << tab;
    tap("chapter_2");  // fails, so the first chapter stays
    driver.wait(1);
    tap("btn_reward");
    driver.wait(0.6);
    tap("btn_qd");
    driver.wait(3);
    // The reward belongs to the chapter on the screen, not to the second one, whose tab was tapped
    // last.
    EXPECT_EQ(classicRecord()["chapters"], Json::list({1}));
    tap("sureBtn");
    driver.wait(1);
    EXPECT_FALSE(driver.shown("FourChapterRewardPanel"));
    EXPECT_FALSE(driver.shown("btn_reward/dot"));
    tap("btn_reward");
    driver.wait(0.6);
    EXPECT_EQ(driver.text("btn_qd"), "已领取");
}

TEST_F(Classic, TheServerChecksStagesAndScores) {
    struct Case {
        const char* link;
        Json params;
        int code;
    };
    openClassic();
    EXPECT_EQ(request("classic_start", {{"stage", 2}})["code"].integer(), noSuchStage);
    // There are 20 stages. A locked stage and one that doesn't exist get the same code.
    EXPECT_EQ(request("classic_start", {{"stage", 21}})["code"].integer(), noSuchStage);
    const Json id = request("classic_start", {{"stage", 1}})["data"]["gameId"];
    auto run = [&](int score) { return Json{{"stage", 1}, {"gameId", id}, {"score", score}, {"time", 9}}; };
    // Only moments have passed since the start, too few for 97 points.
    EXPECT_EQ(request("classic_stage_reward", run(97))["code"].integer(), notDue);  // too fast
    driver.wait(20);
    for (const Case& testCase :
         std::initializer_list<Case>{{"classic_stage_reward", run(9), notDue},
                                     {"classic_settle", run(9), notDue},  // the stage isn't passed yet
                                     {"classic_stage_reward", run(10), granted},
                                     {"classic_stage_reward", run(10), notDue},  // pays only once
                                     {"classic_settle", run(44), granted},
                                     {"classic_settle", run(60), runEnded}})
        EXPECT_EQ(request(testCase.link, testCase.params)["code"].integer(), testCase.code)
            << testCase.link << " " << testCase.params.dump();
    EXPECT_EQ(classicRecord()["stages"]["1"]["best"].integer(), 44);
    const Json again = request("classic_start", {{"stage", 1}})["data"];
    EXPECT_EQ(again["curPower"].integer(), 95);  // a stage that was passed costs nothing
    driver.wait(20);
    // any score may be reported now
    EXPECT_EQ(request("classic_settle", run(4).set("gameId", again["gameId"]))["code"], granted);
    EXPECT_EQ(classicRecord()["stages"]["1"]["best"], 44);
    change([](Json& account) { account.ensure("classic").ensure("power").set("now", 5); });
    // 5 points pay for exactly one start of stage 2, which is open now but not passed, so the
    // second start is refused.
    for (const int code : {granted, tooLittle})
        EXPECT_EQ(request("classic_start", {{"stage", 2}})["code"].integer(), code);
}

// In the next two tests, the first reports of a pass get no reply.
TEST_F(Classic, APassReportedFromTheHallUnlocksTheNextStage) {
    passWithoutReply(ServerScript::Action::drop);
    tap("btn_next");  // the next stage is still locked on the server
    driver.wait(1);
    EXPECT_TRUE(driver.shown("FourSuccessPanel"));
    tap("FourSuccessPanel/btn_back");
    driver.wait(5);
    EXPECT_TRUE(driver.shown("stage_2/locked"));
    play("clear");
    expectSilentReport();
    // The lock disappears in the open hall as soon as the report succeeds, without a new visit.
    EXPECT_FALSE(driver.shown("stage_2/locked"));
}

TEST_F(Classic, APassReportedDuringTheNextRunCounts) {
    passWithoutReply(ServerScript::Action::fail);
    tap("FourSuccessPanel/btn_back");
    driver.wait(1);
    // The next run begins while the old report is still failing, so the report later succeeds
    // under a different current run.
    startRun(1);
    play("clear");
    expectSilentReport();
}

TEST_F(Classic, RefundsARevivalOnlyIfTheGameNeverLearnedOfIt) {
    openClassic();
    struct {
        int applesAfter;  // apples eaten after the revival
        double seconds;
        // A refund needs the same score as at the revival and a report soon after it. An apple
        // eaten since then shows that the snake did live on, and 61 s are too late.
        int refund;
    } const ends[] = {{0, 3, 20}, {1, 3, 0}, {0, 61, 0}};
    for (const auto& [applesAfter, seconds, refund] : ends) {
        const Json id = request("classic_start", {{"stage", 1}})["data"]["gameId"];
        driver.wait(10);
        const Json death{{"stage", 1}, {"gameId", id}, {"score", 5}, {"type", 0}};
        EXPECT_EQ(request("classic_revive", death)["data"]["spend"], 20);
        const int64_t before = diamondsOnServer();
        driver.wait(seconds);
        // The report carries the id from before the revival, as from a game that never got the
        // reply with the new one.
        EXPECT_EQ(request("classic_fail", Json(death).set("score", 5 + applesAfter))["code"], granted);
        EXPECT_EQ(diamondsOnServer() - before, refund) << seconds;
    }
    // The report of a pass comes late, after a revival in the same run.
    const Json id = request("classic_start", {{"stage", 1}})["data"]["gameId"];
    driver.wait(20);
    Json run{{"stage", 1}, {"gameId", id}, {"score", 10}, {"type", 0}};
    const Json next = request("classic_revive", run)["data"]["gameId"];
    const int64_t before = diamondsOnServer();
    EXPECT_EQ(request("classic_stage_reward", run)["code"], granted);
    // This report uses the id that the revival returned, so the game did learn of it and the price
    // stays paid. The late report of the pass with the old id must not cause a refund either.
    EXPECT_EQ(request("classic_settle", run.set("gameId", next).set("score", 12))["code"], granted);
    EXPECT_EQ(diamondsOnServer(), before);
}

// The report of a high score may arrive before the report of the pass, and after the next run has begun.
TEST_F(Classic, KeepsARecordThatIsReportedDuringTheNextRun) {
    openClassic();
    auto start = [&] { return request("classic_start", {{"stage", 1}})["data"]["gameId"]; };
    auto end = [&](const char* link, const Json& id, int score) {
        return request(link, {{"stage", 1}, {"gameId", id}, {"score", score}, {"time", 9}})["code"].integer();
    };
    const Json first = start();
    driver.wait(10);
    const Json second = start();
    // The pass hasn't been reported yet, but 40 points are above the goal of 10, so the score is
    // accepted.
    EXPECT_EQ(end("classic_settle", first, 40), granted);
    EXPECT_EQ(end("classic_stage_reward", first, 10), granted);
    // A run can be settled only once, even with a higher score.
    EXPECT_EQ(end("classic_settle", first, 41), runEnded);
    EXPECT_EQ(classicRecord()["stages"]["1"], (Json{{"best", 40}, {"passed", true}}));
    // The second run is still open and is settled on its own; its 30 points leave the record of 40
    // as it is.
    EXPECT_EQ(end("classic_settle", second, 30), granted);
    EXPECT_EQ(classicRecord()["stages"]["1"]["best"], 40);
}
