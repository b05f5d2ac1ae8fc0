// Tests the arena: its notices to the game, its pictures and controls, and the rules of the modes.
#include <gmock/gmock.h>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Events.h"
#include "engine/sound/Sound.h"
#include "engine/text/Text.h"
#include "engine/text/Utf8.h"
#include "engine/widgets/Widgets.h"
#include "match/Texts.h"
#include "native/arena/ArenaView.h"
#include "native/arena/ChallengeRenderer.h"
#include "native/arena/Controls.h"
#include "native/arena/Effects.h"
#include "native/arena/Hud.h"
#include "native/arena/MatchRenderer.h"
#include "native/arena/NativeArena.h"
#include "native/arena/Scenery.h"
#include "native/arena/Texts.h"
#include "native/DesktopNative.h"
#include "src/base/settings/ParMg.h"
#include "tests/disk.h"
#include "tests/harness.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
constexpr int kLand = 1, kPipe = 2;  // variants of the domination mode

// Ignores all notices and gives fixed answers, for tests of the match alone.
const arena::GameCallbacks silentGame{[](int, const Json&) {}, [](int) { return 0; },
                                      [](int, const std::string&) { return std::string("x"); }};
// The third member lists the seats of a room. It is empty here, so even a match in a room mode has
// no known players to seat; tests about seats bring their own roster.
const arena::Roster kRoster{{1, 2}, {"a"}, {}};

// Looks the snake up by the id of the first local player. Tests read through `Match::player()` and
// use this where they change length, shield or kills. A new `begin` starts another match, so a
// reference from here must then be fetched again.
arena::Snake& ownSnake(arena::Match& match) {
    arena::Field& field = *match.localField();
    return field.snakeOf(field.players().front());
}

// Kills a snake, even if it has helmets or has just revived.
void killNow(arena::World& world, arena::Snake& snake, int killer = arena::kNobody) {
    // Both fields are cleared first, so that one call is enough for the death. `deathless` is left
    // as it is, which is why tests with a victim chosen by the guide clear it before they call
    // this. With the default killer, nobody gets the kill, as with a death at the border.
    snake.safeTicks = snake.armour = 0;
    world.kill(snake, killer);
}
// Gives a snake unowned land, at least one square.
void giveLand(const arena::Match& match, const arena::Snake& snake, double percent) {
    // Hands out free squares in the order of the list, and measures the share after each one. As
    // the check follows the gift, 0 percent still gives one square. A second call for another
    // snake goes on behind the squares of the first, since squares that are not free are skipped.
    // The cast is needed because the match shows its challenge read-only.
    for (int& owner : const_cast<arena::Land&>(*match.challenge()->land).owner) {
        if (owner != arena::Land::unowned) continue;
        owner = snake.id;
        if (match.scoreOf(snake) >= percent) return;
    }
}
// Returns what a screen of this size shows.
Pixels painted(Size screen, const std::function<void(Canvas&)>& draw, const Transform& view = {}) {
    // The state holds the view and a clip as large as the screen. In the result, row 0 is at the
    // top, whereas points on the screen count y from the bottom; so callers look up a point in row
    // `height - y`.
    Canvas canvas;
    canvas.clear(screen);
    canvas.setState({view, {0, 0, screen.width, screen.height}, 1, {}, false});
    draw(canvas);
    Pixels shown(int(screen.width), int(screen.height));
    canvas.paint(shown);
    return shown;
}

// Runs matches in the native layer, without a server, and records the notices to the game.
class ArenaTest : public OnStage {
protected:
    ArenaTest() {
        // A fixed seed makes each test start from the same random numbers, whatever ran before it.
        // The functions bound below answer in place of the game: `vipTime` when asked about the
        // VIP state, 0 for other numbers, and for texts the `str` from the question itself.
        Random::seed(1);
        Files::setSearchPaths({"res"});
        layer.useArena(&arena);
        layer.bind(
            {.onNativeEvent =
                 [this](int key, const std::string& value) {
                     // The notice is recorded before `onNotice` runs, so a test that removes the
                     // panel inside the hook still finds the notice in the list.
                     notices.emplace_back(key, Json::parse(value));
                     if (onNotice) onNotice(key);
                 },
             .onNativeQueryInt = [this](int key,
                                        const std::string&) { return key == arena::checkVipState ? vipTime : 0; },
             .onNativeQueryText = [](int, const std::string& value) { return Json::parse(value)["str"].text(); }});
        // The view of the arena appears below the node with this name, where `view()` looks for
        // it. A test that removes the panel gives its new one the same name.
        panel->setName("FightPanel");
        layer.call(NativeCommand::setVibrator, "0");
    }
    // The body of a destructor runs before the members are destroyed. So the scene leaves the
    // stage while `layer` and `arena`, which its view works with, still exist.
    ~ArenaTest() override { Stage::run(nullptr); }

    void begin(arena::ModeId mode, Json start = Json::object()) {
        // These fields are set last and replace equal ones from the caller. The id "7" is also the
        // one that the tests with rooms use for the player's own seat.
        start.set("fightModel", int(mode)).set("accid", "7").set("skinID", 1).set("nick", "小明");
        layer.call(NativeCommand::enterFight, start.dump());
    }
    void endDressContest() { run("DbpRankFinish"); }

    // Executes a command of the game (its name and text), "wait SECONDS", an event, or a command of a play script.
    void run(const std::string& step) {
        // Splits the step at its first space and tries four meanings in turn: a command number
        // from the table, a wait, an event, and finally a test command of the arena. `leaveFight
        // ask` calls the command with the text `ask`; `wait 0.5` plays half a second of ticks;
        // `finish` has no space, so its text is empty. A name that is not known fails in the last
        // branch.
        static const std::map<std::string, int> commands = {
            {"guideNextStep", NativeCommand::guideNextStep},
            {"reConnectGame", NativeCommand::reConnectGame},
            {"DbpRankFinish", NativeCommand::DbpRankFinish},
            {"updateEndlessFuhuoAdd", NativeCommand::updateEndlessFuhuoAdd},
            {"surviveAdTime", NativeCommand::surviveAdTime},
            {"updateEndlessFuhuoTime", NativeCommand::updateEndlessFuhuoTime},
            {"leaveFight", NativeCommand::leaveFight}};
        const size_t space = step.find(' ');
        const std::string name = step.substr(0, space), text = space == std::string::npos ? "" : step.substr(space + 1);
        if (const auto command = commands.find(name); command != commands.end()) layer.call(command->second, text);
        else if (name == "wait") ticks(int(std::stod(text) * arena::kTicksPerSecond));
        else if (name.starts_with("UPDATE_")) Events::dispatch(name);
        else EXPECT_TRUE(arena.runTestCommand(name, Json::parse(text))) << step;
    }
    std::vector<int> takeNoticeKeys() {
        std::vector<int> keys;
        for (const auto& [key, value] : std::exchange(notices, {})) keys.push_back(key);
        return keys;
    }
    ArenaView* view() { return panel->find<ArenaView>("ArenaView"); }
    // Runs the ticks one by one and keeps two lists of equal length. A text that stays is stored
    // once and its ticks are counted; when it changes, a new entry begins. Ticks without a text
    // are skipped. The opacity is not looked at, so a message that has faded out but still has its
    // text goes on counting.
    void recordMessages(int tickCount) {
        for (int i = 0; i < tickCount; ++i) {
            ticks(1);
            const std::string& message = view()->find<Text>("say")->text();
            if (message.empty()) continue;
            if (messages.empty() || messages.back() != message) {
                messages.push_back(message);
                messageTicks.push_back(0);
            }
            ++messageTicks.back();
        }
    }

    // The function that makes connections returns null, so these matches have no server. `layer`
    // must be declared before `arena`, which is built with it and destroyed first.
    DesktopNative layer{[](const std::string&, int, WireEvents) { return nullptr; }};
    NativeArena arena{layer};
    Node* panel = root->add<Node>();
    std::vector<std::pair<int, Json>> notices;
    std::function<void(int)> onNotice;
    int64_t vipTime = 0;
    std::vector<std::string> messages;  // the texts that `recordMessages` has seen
    std::vector<int> messageTicks;      // for how many ticks each was shown
};

// A step of a match. `notices` are those that it brings within a second. The last one must have the fields in `last`.
struct Step {
    const char* command;
    std::vector<int> notices;
    const char* last = "{}";
};
// `start` is the JSON that `begin` completes. `vipTime` is what the game answers to the question
// about the VIP state: with 0, a player with `fuhuoTimes` 1 is offered one revival; with -1, the
// two of `vipAddFuhuoTimes` are added, which makes three.
struct Course {
    const char* name;
    arena::ModeId mode;
    const char* start;
    std::vector<Step> steps;
    int64_t vipTime = 0;
};
// GoogleTest finds this function through the namespace of `Course` and prints the name; otherwise,
// it would print the bytes of the struct.
void PrintTo(const Course& course, std::ostream* out) { *out << course.name; }

using arena::DbpRank, arena::gameLog, arena::gotoHall, arena::guideFuhuo, arena::playerGuide, arena::showFinish,
    arena::showFuHuo, arena::showHdGuideFinish;

// The test plays 50 ticks after each command, at 60 a second, and the clock of a match stands
// still while the snake is dead or the player is asked about leaving. So `gameTime` can be worked
// out. In `Endless`, the snake lives through four steps: 200 ticks are 3.3 seconds, and 3 is sent.
// In `LeftInTheMiddle`, 50 ticks for `auto`, 1250 for the wait of 20 seconds and 50 after `stay`
// make 1350, or 22.5 seconds; the 30 seconds during the question don't count.
const Course kCourses[] = {
    {"Endless",
     arena::endless,
     R"({"fuhuoTimes":1,"vipAddFuhuoTimes":2,"wjSpecial_initCount":100})",
     {{"auto", {}},
      {"die", {showFuHuo}, R"({"reviveCount":1})"},
      {"UPDATE_FUHUO", {}},
      {"UPDATE_FUHUO", {}},  // the snake is alive
      {"die", {showFuHuo}, R"({"reviveCount":0})"},
      {"updateEndlessFuhuoTime", {}},
      {"surviveAdTime {\"adTime\":300}", {}},
      {"updateEndlessFuhuoAdd {\"fuhuoAttr\":[20,500,10],\"fuhuoType\":3}", {}},
      {"UPDATE_FUHUO", {}},
      {"die", {showFuHuo}, R"({"reviveCount":1})"},
      {"UPDATE_FINISH", {gameLog, showFinish}, R"({"kill":0,"haveDoneLuping":false,"gameTime":3})"},
      {"UPDATE_FINISH", {}},
      {"UPDATE_FUHUO", {}}}},
    {"EndlessWithVip",
     arena::endless,
     R"({"fuhuoTimes":1,"vipAddFuhuoTimes":2})",
     {{"die", {showFuHuo}, R"({"reviveCount":3})"},
      {"finish {\"len\":5000}", {gameLog, showFinish}, R"({"len":5000})"}},
     -1},
    {"LeftAtOnce",
     arena::endless,
     R"({"fuhuoTimes":1})",
     {{"leaveFight ask", {}},
      {"wait 5", {}},
      {"leaveFight go", {gameLog, gotoHall}},  // there are no results to show
      {"leaveFight go", {}}}},
    {"LeftInTheMiddle",
     arena::endless,
     R"({"fuhuoTimes":1})",
     {{"auto", {}},
      {"wait 20", {}},
      {"leaveFight ask", {}},
      {"wait 30", {}},
      {"leaveFight stay", {}},
      {"leaveFight go", {gameLog, showFinish}, R"({"gameTime":22})"}}},
    {"Survival",
     arena::survival,
     R"({"helmetNum":1})",
     {{"die", {showFuHuo}, R"({"hitTime":3})"},
      {"updateEndlessFuhuoAdd {\"fuhuoAttr\":{},\"fuhuoType\":0}", {}},
      {"UPDATE_FUHUO", {}},
      {"die", {showFuHuo}},
      {"wait 20", {}},  // doesn't count as survived
      {"UPDATE_FINISH", {gameLog, showFinish}, R"({"kill":0,"serviveTime":0})"}}},
    {"SurvivalAgainAndAgain",
     arena::survival,
     R"({})",
     {{"die", {showFuHuo}},
      {"UPDATE_FUHUO", {}},
      {"die", {showFuHuo}},
      {"UPDATE_FUHUO", {}},
      {"die", {showFuHuo}, R"({"kept":100})"},
      {"UPDATE_FUHUO", {}},
      {"die", {showFuHuo}, R"({"kept":80})"}}},
    {"Melee",
     arena::melee,
     R"({"fuhuoTimes":3,"difficulty":2,"roomId":44,"winTarget":5,"aiIds":[8,9]})",
     {{"die", {showFuHuo}, R"({"reviveCount":3})"},
      {"UPDATE_FINISH",
       {gameLog, showFinish},
       R"({"success":false,"difficulty":2,"roomId":44,"kill":0,"sustain":[0,0,0,0,0,0,0,0]})"}}},
    {"Domination",
     arena::domination,
     R"({"fuhuoTimes":3,"baping_mode":1})",
     {{"die", {showFuHuo}, R"({"reviveCount":3,"area":0})"},
      {"UPDATE_FINISH", {gameLog, showFinish}, R"({"success":false,"area":0})"}}},
    {"Team",
     arena::team,
     R"({"roomId":5,"reConnect":false})",
     {{"wait 0", {DbpRank}},
      {"DbpRankFinish", {}},
      {"die {\"killer\":\"阿呆\"}", {showFuHuo}, R"({"isOwn":false,"killName":"阿呆"})"},
      {"UPDATE_FUHUO", {}},  // doesn't revive in this mode
      {"updateEndlessFuhuoAdd {\"fuhuoAttr\":{},\"fuhuoType\":4}", {}},
      {"die", {showFuHuo}, R"({"isOwn":true,"killName":"你撞到了边界"})"},
      {"updateEndlessFuhuoAdd {\"fuhuoType\":4}", {}},
      {"auto", {}},
      {"wait 300", {gameLog, showFinish}}}},
    {"Devour",
     arena::devour,
     R"({"roomId":"5","rankName":"","needGuide":false})",
     {{"wait 0", {DbpRank}},
      {"reConnectGame", {}},  // the end of the contest is lost with the connection
      {"die", {showFuHuo}, R"({"isOwn":true,"killName":""})"},
      {"updateEndlessFuhuoAdd {\"fuhuoType\":6}", {}},
      {"finish", {gameLog, showFinish}}}},
    {"DevourGuide",
     arena::devour,
     R"({"needGuide":true})",
     {{"DbpRankFinish", {DbpRank}}, {"die", {}}, {"wait 1", {}}, {"done", {showHdGuideFinish}}, {"done", {}}}},
    {"NewPlayer",
     arena::endless,
     R"({"newPlayer":true})",
     {{"auto", {playerGuide}, R"({"step":0})"},
      {"wait 5", {}},
      {"guideNextStep", {playerGuide}, R"({"step":1})"},
      {"guideNextStep", {}},  // the task is not done yet
      {"done", {playerGuide}, R"({"step":1,"over":true})"},
      {"guideNextStep", {playerGuide}, R"({"step":2})"},
      {"done", {playerGuide}, R"({"step":2,"over":true})"},
      {"guideNextStep -1", {}},
      {"wait 3", {}},
      {"guideNextStep -2", {}},
      {"guideNextStep", {playerGuide}, R"({"step":3})"},
      {"done", {playerGuide}, R"({"step":3,"over":true})"},
      {"guideNextStep", {}},
      {"wait 9", {guideFuhuo}, R"({"isSelf":false})"},
      {"UPDATE_FUHUO", {playerGuide}, R"({"step":4})"},
      {"die", {}},  // only the first death is explained
      {"done", {playerGuide}, R"({"step":4,"over":true})"},
      {"wait 3", {playerGuide}, R"({"step":5})"},
      {"UPDATE_FINISH", {}}}},
    {"NewPlayerSkips",
     arena::endless,
     R"({"newPlayer":true})",
     {{"guideNextStep", {playerGuide, playerGuide}, R"({"step":1})"},
      {"guideNextStep -1", {}},
      {"guideNextStep -2", {}},
      {"guideNextStep 5", {playerGuide}, R"({"step":5})"},
      {"wait 9", {}}}},
};

class ArenaNotices : public ArenaTest, public testing::WithParamInterface<Course> {};

// A fingerprint of a match. `sum` mixes the position and length of each snake and is compared
// exactly: two runs with one seed must do the same arithmetic in the same order, so that even the
// last bit agrees.
struct MinuteResult {
    double sum = 0;
    int kills = 0, bites = 0, deaths = 0;
    bool operator==(const MinuteResult&) const = default;
};

// Plays a minute. The player steers at random and revives at once.
MinuteResult playMinute(uint64_t seed) {
    // A thousand revivals are far more than a minute can use up, so a lack of them can't end the
    // match. The seed feeds both the match and the player's hand, which makes the whole run depend
    // on it.
    MinuteResult result;
    arena::Match match(*arena::Mode::of(arena::endless), {{"fuhuoTimes", 1000}}, {{1, 2}, {"a", "b"}, {}}, silentGame,
                       seed);
    arena::Chance random(seed);
    for (int tick = 0; tick < 60 * arena::kTicksPerSecond; ++tick) {
        // Three times a second, the player takes a new direction, and boosts in one of five cases
        // on average. The revival below follows in the same pass of the loop as the offer, so the
        // minute isn't spent on waiting.
        if (tick % 20 == 0) match.steer(random.between(-kPi, kPi), random.happens(0.2));
        match.tick();
        if (match.phase() == arena::Match::Phase::revivalOffered) match.revive();
        result.bites += int(match.world().bites.size());
        result.deaths += int(match.world().deaths.size());
        for (const arena::Snake& snake : match.world().snakes()) {
            // One test of the sum is enough for both values, because infinity or NaN in either
            // makes the sum not finite. A living snake may be up to 20 points beyond the border;
            // for dead ones, the place is not checked.
            const bool valid = std::isfinite(snake.head.x + snake.length) && snake.length > 0;
            if (!valid || (snake.alive && snake.head.length() > match.world().radius() + 20))
                ADD_FAILURE() << "seed " << seed << ", tick " << tick;
        }
    }
    for (const arena::Snake& snake : match.world().snakes()) {
        result.sum += snake.head.x * snake.length;
        result.kills += snake.kills;
    }
    return result;
}
}  // namespace

// Dead players get no explanation. The first circles are outside the land and win nothing.
TEST(ArenaNews, ExplainsHowToWinLandUntilThePlayerHasSome) {
    arena::Match match(*arena::Mode::of(arena::domination, kLand), {{"fuhuoTimes", 9}}, kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    arena::Snake& me = ownSnake(match);
    std::vector<int> explainedAt;  // seconds of the match
    auto tick = [&] {
        match.tick();
        if (!std::ranges::count(match.news, arena::texts::kCircle)) return;
        EXPECT_TRUE(me.alive);
        explainedAt.push_back(int(match.playedSeconds()));
    };
    // Circles at the given distance until the clock of the match reaches a time. Steering one
    // radian ahead of the present heading in each tick keeps the snake turning, and the protection
    // is renewed each time, so that it lives until the test wants its death.
    auto circleAt = [&](double distance, double until) {
        me.length = 300;
        world.place(me, {distance, 0}, 0, distance);
        while (match.playedSeconds() < until) {
            me.safeTicks = 9;
            match.steer(me.heading + 1, false);
            tick();
        }
    };
    // The explanations are 20 seconds apart: 3, 23, 43. The snake dies just before 43, and the 120
    // ticks that follow must bring none. After the revival it circles until 45, and the third one
    // comes at 43 after all. Then it circles 200 points from the centre and wins land, and the
    // time up to second 100 brings no fourth.
    circleAt(740, 42.98);  // dies when the next explanation is due
    EXPECT_EQ(match.scoreOf(me), 0);
    match.die("");
    for (int i = 0; i < 120; ++i) tick();
    match.revive();
    circleAt(740, 45);
    EXPECT_THAT(explainedAt, ElementsAre(3, 23, 43));
    circleAt(200, 100);
    EXPECT_GT(match.scoreOf(me), 0);
    EXPECT_EQ(explainedAt.size(), 3u);
}

TEST(ArenaNews, AnnouncesEachEventOnce) {
    using namespace arena::texts;
    struct Case {
        arena::ModeId mode;
        double atSecond;
        std::string message;
        Json start = {};
        std::function<void(arena::Match&, arena::Snake&)> prepare = {};
    };
    auto dropHelmet = [](arena::Match& match, arena::Snake& me) {
        const_cast<arena::Challenge*>(match.challenge())->helmetDrops.push_back({me.head, 0, 0});
    };
    auto weighATon = [](arena::Match&, arena::Snake& me) { me.length = 1001; };
    // Each event is caught by setting the clock to the given second and playing three more, in
    // which the message must come exactly once. The storm is announced between 36.5 and 39.5
    // seconds, and 336.5 is the same moment five minutes later. The helmet is put right at the
    // head of the snake, and a length of 1001 is just above a ton.
    const Case cases[] = {
        {arena::survival, 36.5, kStormComes},           {arena::survival, 48.5, kFeastComes},
        {arena::survival, 336.5, kStormComes},          {arena::survival, 0, kLeaveRing, {{"openGuide", true}}},
        {arena::survival, 20, kHelmet, {}, dropHelmet}, {arena::team, 59.5, kDragonComes},
        {arena::devour, 90, kTon, {}, weighATon}};
    for (const Case& test : cases) {
        arena::Match match(*arena::Mode::of(test.mode), test.start, kRoster, silentGame, 4);
        match.endDressContest();
        arena::Snake& me = ownSnake(match);
        match.localField()->playedTicks = int(test.atSecond * arena::kTicksPerSecond);
        if (test.prepare) test.prepare(match, me);
        std::vector<std::string> messages;
        for (int tick = 0; tick < 3 * arena::kTicksPerSecond; ++tick) {
            me.deathless = true;
            match.tick();
            messages.insert(messages.end(), match.news.begin(), match.news.end());
        }
        EXPECT_THAT(messages, ElementsAre(test.message)) << test.mode << ", " << test.atSecond;
    }
}

// The last snake has less than a percent.
TEST(ArenaNews, AnnouncesTheLandOfABeatenSnake) {
    const struct {
        double own, rival;  // percent of the land before the kill
        std::vector<std::string> news;
    } cases[] = {{0, 31, {"抢地盘+31%"}}, {40, 12, {"抢地盘+12%", "已经占下50%！"}}, {40, 0, {}}};
    for (const auto& test : cases) {
        arena::Match match(*arena::Mode::of(arena::domination, kLand), Json::object(), kRoster, silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake &me = ownSnake(match), &rival = world.snakes().back();
        // The player is served first, and the rival takes the next free squares. In the first
        // case, 31 percent change hands. In the second, 40 and 12 make 52, so the news about half
        // of the land comes in the same tick. In the third, the rival still gets one square, which
        // is too little for news.
        giveLand(match, me, test.own);
        giveLand(match, rival, test.rival);
        killNow(world, rival, me.id);
        match.tick();
        EXPECT_EQ(match.news, test.news);
    }
}

TEST_F(ArenaTest, ShowsLandBeforeTheKillThatBroughtIt) {
    begin(arena::domination, {{"baping_mode", kLand}});
    arena::Match& match = view()->match();
    arena::World& world = match.localField()->world();
    arena::Snake &me = ownSnake(match), &rival = world.snakes().back();
    const std::string name = rival.name;  // the next snake in its place has another one
    giveLand(match, rival, 31);
    match.steer(me.heading, false);
    killNow(world, rival, me.id);
    // These 2.5 seconds must be enough for both messages. The land comes first although the kill
    // has caused it, and has to stay for at least a second before the kill replaces it.
    recordMessages(arena::kTicksPerSecond * 5 / 2);
    EXPECT_THAT(messages, ElementsAre("抢地盘+31%", "击败 " + name));
    EXPECT_GE(messageTicks.front(), arena::kTicksPerSecond);
}

// The player beats a snake while a message about a circle is shown, and closes the next circle before it has gone.
TEST_F(ArenaTest, ShowsTheLandOfAKillBetweenTwoCircles) {
    begin(arena::domination, {{"baping_mode", kLand}});
    arena::Match& match = view()->match();
    arena::World& world = match.localField()->world();
    arena::Snake& me = ownSnake(match);
    // Puts a long snake at the place and lets it turn until it has closed a circle, which the news
    // tells with "圈地+". It returns in that very tick, while the message is still new; so the kill
    // that follows falls into its reading time. Three seconds without such news fail the test.
    const auto circleUntilNews = [&](Vec2 place) {
        me.length = 1000;
        world.place(me, place, 0, 0);
        for (int tick = 0; tick < 3 * arena::kTicksPerSecond; ++tick) {
            me.deathless = true;
            match.steer(me.heading + 1, false);
            recordMessages(1);
            if (std::ranges::any_of(match.news, [](const auto& words) { return words.starts_with("圈地+"); })) return;
        }
        ADD_FAILURE() << "no circle";
    };
    circleUntilNews({-300, 300});
    arena::Snake& rival = world.snakes().back();
    giveLand(match, rival, 31);
    killNow(world, rival, me.id);
    circleUntilNews({300, 300});
    recordMessages(2 * arena::kTicksPerSecond);
    EXPECT_THAT(messages, testing::Contains("抢地盘+31%"));
}

// A kill doesn't show whether the player can capture land, so the lesson still comes, but not before the player has read
// the messages about the kill.
TEST(ArenaNews, ExplainsHowToWinLandAfterAKill) {
    arena::Match match(*arena::Mode::of(arena::domination, kLand), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    arena::Snake &me = ownSnake(match), &rival = world.snakes().back();
    giveLand(match, rival, 10);
    std::vector<int> explainedAt;  // seconds of the match
    // Without a kill, the first explanation comes at 3 seconds and the next one 20 later, as the
    // first test of this group shows. Here, the kill just after 2.5 seconds moves it to 6. The
    // loop stops at 25, before a repeat could be due, so one entry is expected. The conditions
    // about the rival and the score keep the kill from being repeated.
    while (match.playedSeconds() < 25) {
        me.deathless = true;
        if (match.playedSeconds() > 2.5 && rival.alive && match.scoreOf(me) == 0) killNow(world, rival, me.id);
        match.steer({}, false);
        match.tick();
        if (std::ranges::count(match.news, arena::texts::kCircle)) explainedAt.push_back(int(match.playedSeconds()));
    }
    EXPECT_GT(match.scoreOf(me), 0);
    EXPECT_THAT(explainedAt, ElementsAre(6));
}

// The distance is measured along the way. After a revival, it begins anew.
TEST(ArenaNews, WarnsPlayersWhoSwimBackInThePipe) {
    arena::Match match(*arena::Mode::of(arena::domination, kPipe), {{"fuhuoTimes", 9}}, kRoster, silentGame, 4);
    arena::Snake& me = ownSnake(match);
    // The player starts in the fourth turn, and `behind` counts the points swum back along the
    // way. The same step covers a smaller angle further out, so `swimTo` divides it by the
    // distance from the centre. The angle grows towards the outside, which is the wrong way.
    // `swimTo` stops when no more than 5 points are missing.
    constexpr double kFurthest = 4 * 2 * kPi, kStep = 5;
    double angle = kFurthest, behind = 0;
    int warnings = 0;
    auto tickAt = [&] {
        me.length = 60;
        match.localField()->world().place(me, arena::Spiral::pathAt(angle), angle, 0);
        match.tick();
        warnings += int(std::ranges::count(match.news, "方向反了，跟着箭头爬！"));
    };
    auto swimTo = [&](double points) {
        while (std::abs(points - behind) > kStep) {
            const double step = points > behind ? kStep : -kStep;
            angle += step / arena::Spiral::pathAt(angle).length();
            behind += step;
            tickAt();
        }
    };
    tickAt();
    // A warning comes at each 500 points: 520 brings the first, 1020 the second and 3020 the
    // sixth. Going back to 400 and on to 980 brings nothing, as 500 was already reported. A return
    // to 200 makes the match forget this: the next crossing of 500, on the way to 520, warns
    // again, and so does the one after the return to 0.
    for (const auto& [points, expected] : {std::pair{480, 0},
                                           {520, 1},
                                           {400, 1},  // hesitates
                                           {980, 1},
                                           {1020, 2},
                                           {3020, 6},
                                           {200, 6},
                                           {480, 6},
                                           {520, 7},
                                           {0, 7},
                                           {520, 8}}) {
        swimTo(points);
        EXPECT_EQ(warnings, expected) << points;
    }
    match.die("");
    match.tick();
    match.revive();
    match.tick();
    // After the revival, the test goes on 300 points behind the furthest place. 480 is still
    // within the limit, and 520 brings a warning, although the one at 500 had been given in the
    // life before.
    behind = 300;
    angle = kFurthest + behind / arena::Spiral::pathAt(kFurthest).length();
    swimTo(480);
    EXPECT_EQ(warnings, 8);
    swimTo(520);
    EXPECT_EQ(warnings, 9);
}

// The second warning comes while the player still reads the first one. It must not wait until they have turned round.
TEST_F(ArenaTest, WrongWayIsNotShownAfterThePlayerHasTurnedRound) {
    begin(arena::domination, {{"baping_mode", kPipe}});
    arena::Match& match = view()->match();
    const double start = match.challenge()->spiral->outerAngle;
    match.steer(0, false);
    auto stayAt = [&](double pointsBehind, int duration) {
        const double angle = start + pointsBehind / arena::Spiral::pathAt(start).length();
        for (int i = 0; i < duration; ++i) {
            match.localField()->world().place(ownSnake(match), arena::Spiral::pathAt(angle), angle, 0);
            ticks(1);
        }
    };
    // A second at 520 points brings the first warning. Ten ticks at 1020 cause the second one
    // while the first is still being read. Then the player is back at the start for 210 ticks: the
    // first message must have faded by then, and nothing may have taken its place.
    stayAt(520, 60);
    EXPECT_EQ(view()->find<Text>("say")->text(), arena::texts::kWrongWay);
    stayAt(1020, 10);
    stayAt(0, 3 * arena::kTicksPerSecond + 30);
    EXPECT_EQ(view()->find("say")->opacity(), 0);
}

TEST(ArenaNews, AnnouncesHalfOfTheLandOnce) {
    arena::Match match(*arena::Mode::of(arena::domination, kLand), {{"fuhuoTimes", 9}}, kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    arena::Snake& me = ownSnake(match);
    auto& land = const_cast<arena::Land&>(*match.challenge()->land);
    // Goes through the list from its beginning until the player has about 49 percent. Squares
    // outside the field are skipped, since they are no land. The circles must then bring what is
    // missing to a half.
    for (int& owner : land.owner) {  // far from where the player will circle
        if (match.scoreOf(me) < 49 && owner != arena::Land::outside) owner = me.id;
    }
    std::vector<std::string> messages;
    int wonCircles = 0;
    for (int place = 0; place < 4; ++place) {
        me.length = 1000;
        world.place(me, {place * 100.0, 300}, 0, 0);
        for (int tick = 0; tick < 5 * arena::kTicksPerSecond; ++tick) {
            me.safeTicks = 9;
            match.steer(me.heading + 1, false);
            // The share is read right before and after the tick, because the message must name
            // exactly what has been gained in it. At the end the share is above 52, well past a
            // half, and still only one message about 50 percent may be in the list.
            const double before = match.scoreOf(me);
            match.tick();
            std::ranges::copy_if(match.news, std::back_inserter(messages),
                                 [](const std::string& words) { return words.starts_with(arena::texts::kLandOwned); });
            for (const std::string& words : match.news) {
                if (!words.starts_with(arena::texts::kLandGained)) continue;
                EXPECT_EQ(words, "圈地+" + Json(match.scoreOf(me) - before).text() + "%");
                ++wonCircles;
            }
        }
    }
    EXPECT_GT(match.scoreOf(me), 52);
    EXPECT_GT(wonCircles, 1);
    EXPECT_THAT(messages, ElementsAre(arena::texts::kLandOwned + "50%！"));
}

TEST_P(ArenaNotices, SendsNoticesInOrder) {
    vipTime = GetParam().vipTime;
    begin(GetParam().mode, Json::parse(GetParam().start));
    ASSERT_TRUE(view());
    EXPECT_THAT(notices, IsEmpty()) << "inside the command";
    for (const Step& step : GetParam().steps) {
        const size_t before = notices.size();
        run(step.command);
        // A command must not send notices from inside the call, so the list may not grow until
        // ticks run. A wait runs ticks itself and is left out.
        if (!std::string(step.command).starts_with("wait")) {
            EXPECT_EQ(notices.size(), before) << "inside " << step.command;
        }
        ticks(50);
        // Read before `takeNoticeKeys`, which empties the list. Only the fields that the step
        // names are compared, so a notice can have more of them. The 50 ticks are less than a
        // second, but enough for the moment between a death and its offer, which is about 43 ticks
        // outside the room modes.
        const Json last = notices.empty() ? Json() : notices.back().second;
        EXPECT_EQ(takeNoticeKeys(), step.notices) << step.command;
        const Json expected = Json::parse(step.last);
        for (const auto& [name, value] : expected.members())
            EXPECT_EQ(last[name].dump(), value.dump()) << step.command << ": " << name;
    }
}
// The names of the courses become part of the test names, as in
// `Modes/ArenaNotices.SendsNoticesInOrder/Endless`, so a single course can be run with a filter.
// They must differ and consist of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Modes, ArenaNotices, testing::ValuesIn(kCourses),
                         [](const auto& course) { return course.param.name; });

// The player sees the death before the game offers a revival, but can press to skip this moment. In room modes, the
// offer is sent at once.
TEST_F(ArenaTest, OffersOneRevivalAfterEachDeath) {
    constexpr int kImmediately = 2, kAfterDeath = 43, kActionAt = 10;  // ticks
    struct Case {
        arena::ModeId mode;
        const char* action = "";  // of the player, a moment later
        int offeredAt = kAfterDeath, offers = 1;
        int variant = 0;
    };
    // `offeredAt` is 0 when no offer comes in the first 200 ticks. In the case with `ask`, the
    // question holds it back, and it follows when `leaveFight stay` answers in the second round;
    // so one offer is still expected. After `go` and `finish` there is none. In the other cases,
    // the second round shows that the offer is not repeated.
    const Case cases[] = {{arena::endless},
                          {arena::survival},
                          {arena::melee},
                          {arena::domination, "", kAfterDeath, 1, kLand},
                          {arena::domination, "", kAfterDeath, 1, kPipe},
                          {arena::team, "", kImmediately},
                          {arena::devour, "", kImmediately},
                          {arena::endless, "press", kActionAt + kImmediately},
                          {arena::endless, "leaveFight ask", 0},  // until the question is answered
                          {arena::endless, "leaveFight go", 0, 0},
                          {arena::endless, "finish", 0, 0}};
    Input::setMultiTouch(true);
    for (const Case& test : cases) {
        SCOPED_TRACE(std::to_string(test.mode) + " " + test.action);
        begin(test.mode, {{"baping_mode", test.variant}});
        endDressContest();
        down({200, 200});  // and holds on, which is no new press
        notices.clear();
        int offeredAt = 0, offers = 0;
        auto play = [&](const std::string& action) {
            for (int tick = 1; tick <= 200; ++tick) {
                ticks(1);
                if (tick == kActionAt && action == "press") Input::touch(1, TouchPhase::began, {900, 500});
                else if (tick == kActionAt && !action.empty()) run(action);
                for (const int key : takeNoticeKeys()) {
                    if (key != arena::showFuHuo) continue;
                    offeredAt = tick;
                    ++offers;
                }
            }
        };
        run("die");
        play(test.action);
        EXPECT_NEAR(offeredAt, test.offeredAt, 1);
        play("leaveFight stay");
        EXPECT_EQ(offers, test.offers);
        up({900, 500}, 1);
        up({200, 200});
    }
    Input::setMultiTouch(false);
}

// The log is sent at once, and the results after the ending. The player can skip the ending.
TEST_F(ArenaTest, ShowsTheEndingBeforeTheResults) {
    constexpr int kAfterEnding = 97, kEarly = 10, kLate = 40;  // ticks
    enum Decision { playerKills, playerArrives, playerWins, playerLoses, timeEnds };
    struct Case {
        arena::ModeId mode;
        Decision decision;
        std::string text;
        std::string action = "";  // of the player, in the tick `actionAt`
        int actionAt = kEarly, resultsAt = kAfterEnding;
    };
    // The results come after 97 ticks when the ending is watched. An early tap, 10 ticks after the
    // decision, changes nothing; one at 40 skips the rest. The button for leaving and the commands
    // of the game work early, too. A notice is collected at the start of the next pass of the
    // loop, hence the `+ 1`.
    const Case cases[] = {{arena::melee, playerKills, "3杀达成！"},
                          {arena::domination, playerArrives, "到达终点！"},
                          {arena::team, playerWins, "冲线！"},
                          {arena::team, playerLoses, "对手冲线了"},
                          {arena::team, timeEnds, "时间到！"},
                          {arena::devour, timeEnds, "时间到！"},
                          {arena::melee, playerKills, "3杀达成！", "tap"},  // was still meant for the match
                          {arena::melee, playerKills, "3杀达成！", "tap", kLate, kLate + 1},
                          {arena::melee, playerKills, "3杀达成！", "leave", kEarly, kEarly + 1},
                          {arena::devour, timeEnds, "时间到！", "leave", kEarly, kEarly + 1},
                          {arena::melee, playerKills, "3杀达成！", "leaveFight close", kEarly, kEarly + 1},
                          {arena::melee, playerKills, "3杀达成！", "finish", kEarly, kEarly + 1}};
    for (const Case& test : cases) {
        SCOPED_TRACE(std::to_string(test.mode) + " " + test.text + test.action + std::to_string(test.actionAt));
        begin(test.mode, {{"winTarget", 3}, {"baping_mode", kPipe}});
        endDressContest();
        ticks(5);
        arena::Match& match = view()->match();
        arena::Field& field = *match.localField();
        arena::Snake& me = ownSnake(match);
        // Each decision is prepared so that the next tick brings it: the third of three kills, a
        // place next to the heart, the last tick of the time, or a team whose five snakes have 900
        // each and thus 4500 together. When the player loses, the next team gets 900, the player's
        // own 200 and the third one 100.
        if (test.decision == playerKills) {
            me.kills = 2;
            killNow(field.world(), field.world().snakes().back(), me.id);
        }
        if (test.decision == playerArrives) field.world().place(me, {100, 0}, 0, 0);
        if (test.decision == timeEnds) field.playedTicks = match.mode().matchSeconds * arena::kTicksPerSecond - 1;
        for (arena::Snake& snake : field.world().snakes()) {
            // The teams are numbered from 1 to 3, and the last expression goes round: 1 is
            // followed by 2, 2 by 3, and 3 by 1.
            const bool isOwnTeam = snake.team == me.team, isNextTeam = snake.team == me.team % 3 + 1;
            if (test.decision == playerWins) snake.length = isOwnTeam ? 900 : 100;
            if (test.decision != playerLoses) continue;
            snake.length = isNextTeam ? 900 : 100;
            if (isOwnTeam) snake.length = 200;
        }
        notices.clear();
        ticks(1);
        EXPECT_EQ(match.phase(), arena::Match::Phase::ending);
        EXPECT_EQ(view()->find<Text>("word")->text(), test.text);
        // The hash is taken when the ending begins and compared after it, as the field must stand
        // still: a snake that went on eating or dying would change a result for which the log has
        // already been sent.
        const uint32_t before = field.hash();
        const double length = match.player().length;
        std::map<int, int> noticeTicks;
        for (int tick = 1; tick <= 2 * kAfterEnding; ++tick) {
            for (const int key : takeNoticeKeys()) {
                // These two may come several times. For the others, `emplace` reports a key that
                // has been seen before, so a second set of results fails the test.
                if (key == arena::VibratorOneShot || key == arena::dldKillLog) continue;
                EXPECT_TRUE(noticeTicks.emplace(key, tick).second) << key;
            }
            if (tick == test.actionAt) {
                if (test.action == "tap") tap({900, 500});
                else if (test.action == "leave") tap(view()->find("btn_leave")->worldPoint({20, 20}));
                else if (!test.action.empty()) run(test.action);
            }
            ticks(1);
        }
        EXPECT_LE(noticeTicks[arena::gameLog], 2);
        EXPECT_NEAR(noticeTicks[arena::showFinish], test.resultsAt, 1);
        EXPECT_EQ(field.hash(), before) << "the ending must not change the result";
        EXPECT_EQ(match.player().length, length);
    }
}

TEST_F(ArenaTest, CountsStreaksOfKills) {
    begin(arena::melee, {{"winTarget", 9}, {"fuhuoTimes", 1}});
    arena::World& world = view()->match().localField()->world();
    int next = int(world.snakes().size());
    // One kill, a pause, then two kills ten ticks apart; the victims are taken from the end of the
    // list. The pause of five seconds ends a streak, and the protection of 200 ticks is renewed
    // before each 60. In `sustain`, the first number counts streaks of one kill and the second
    // those of two, so each is 1.
    for (const int row : {1, 2}) {
        for (int i = 0; i < row; ++i) {
            arena::Snake& other = world.snakes()[size_t(--next)];
            killNow(world, other, view()->match().player().id);
            ticks(10);
        }
        for (int second = 0; second < 5; ++second) {
            ownSnake(view()->match()).safeTicks = 200;
            ticks(60);
        }
    }
    // Seven kills are more than the player's three, so the results name this snake first and
    // `isOwn` is false.
    world.snakes()[2].kills = 7;
    world.snakes()[2].name = "阿呆";
    run("die");
    ticks(60);
    run("UPDATE_FINISH");
    ticks(5);
    const Json result = notices.back().second;
    EXPECT_EQ(result["sustain"].dump(), "[1,1,0,0,0,0,0,0]");
    EXPECT_EQ(result["firstName"], "阿呆");
    EXPECT_EQ(result["isOwn"], false);
}

TEST_F(ArenaTest, ShowsOnlyADeathOverTheCountdown) {
    begin(arena::team);
    endDressContest();
    arena::Match& match = view()->match();
    arena::Field& field = *match.localField();
    // For a whole number of seconds, the conversion rounds down to three seconds before the end.
    // After twice 15 ticks, 2.5 are left, which the countdown shows as 3. The kill and the great
    // length would each bring words, but here only the countdown may be seen.
    field.playedTicks = int(match.mode().matchSeconds - 2.5) * arena::kTicksPerSecond;
    ownSnake(match).length = 600;  // enough for praise and for news about the lead
    ticks(15);
    killNow(field.world(), field.world().snakes().back(), match.player().id);
    ticks(15);
    EXPECT_EQ(match.player().kills, 1);
    EXPECT_EQ(view()->find<Text>("word")->text(), "3");
    EXPECT_GT(view()->find("word")->opacity(), 0);
    EXPECT_EQ(view()->find("say")->opacity(), 0);
    // A death is more important than the number: it hides this within two ticks and appears in the
    // line for messages.
    run("die");
    ticks(2);
    EXPECT_EQ(view()->find("word")->opacity(), 0);
    EXPECT_GT(view()->find("say")->opacity(), 0);
}

// The player would no longer get anything for a revival.
TEST_F(ArenaTest, SendsResultsIfTimeRunsOutDuringARevivalOffer) {
    for (const arena::ModeId mode : {arena::team, arena::devour}) {
        begin(mode);
        endDressContest();
        run("die");
        ticks(5);
        // One tick before the end of the time. The results must follow within three ticks, without
        // the ending of about 97 ticks that a player who is alive gets to see.
        view()->match().localField()->playedTicks = view()->match().mode().matchSeconds * arena::kTicksPerSecond - 1;
        notices.clear();
        ticks(3);
        EXPECT_THAT(takeNoticeKeys(), ElementsAre(arena::gameLog, arena::showFinish));
    }
}

// The offer would cover half of the text. Until its content appears, the player can read the cause of the death. After
// the revival, only new messages are shown.
TEST_F(ArenaTest, ShowsNoNewsDuringARevivalOffer) {
    begin(arena::devour);
    endDressContest();
    run("die");
    // After one second, the cause of the death can still be read. After another one, the clock
    // jumps to 20 seconds before the end, which would otherwise bring the news about the last
    // feast; with the offer on the screen, nothing may be shown.
    run("wait 1");
    arena::Match& match = view()->match();
    arena::Field& field = *match.localField();
    const Node* message = view()->find("say");
    EXPECT_EQ(message->opacity(), 255);
    run("wait 1");
    field.playedTicks = (match.mode().matchSeconds - 20) * arena::kTicksPerSecond;
    ticks(3);
    EXPECT_EQ(message->opacity(), 0);
    run("updateEndlessFuhuoAdd {\"fuhuoAttr\":{},\"fuhuoType\":6}");
    ticks(3);
    EXPECT_TRUE(match.player().alive);
    // The news about the feast came up during the offer and must not be made up for after the
    // revival. A length of 1e5 is far above a ton, and this new event is shown.
    EXPECT_EQ(message->opacity(), 0);
    ownSnake(match).length = 1e5;
    ticks(3);
    EXPECT_GT(message->opacity(), 0);
}

// Each message stays until it has been read. Several kills become one message with their number, and only the next kill
// replaces it at once. Praise waits until no other message is shown.
TEST_F(ArenaTest, ShowsNewsBeforeTheNextKill) {
    using namespace arena::texts;
    for (const bool dies : {false, true}) {
        begin(arena::devour);
        endDressContest();
        arena::Match& match = view()->match();
        arena::Field& field = *match.localField();
        arena::Snake& me = ownSnake(match);
        me.length = 300;  // the longest of all
        me.deathless = true;
        // With 20 seconds left, the last feast is announced. This message is still on the screen
        // while the shield is hit and two snakes are killed, so the others have to wait for it.
        field.playedTicks = (match.mode().matchSeconds - 20) * arena::kTicksPerSecond;
        messages.clear();
        messageTicks.clear();
        // Also stops 5 seconds before the end, so that a message that doesn't come leads to a
        // failed comparison and not to an endless loop.
        auto waitForMessages = [&](size_t count) {
            while (messages.size() < count && match.secondsLeft() > 5) recordMessages(1);
        };
        // One piece of armour takes the hit of `kill`, so the snake lives and the message about
        // the shield is due.
        auto hitShield = [&] {
            me.armour = 1;
            field.world().kill(me);
            recordMessages(5);
        };
        auto killSnake = [&](size_t index) {
            arena::Snake& other = field.world().snakes()[index];
            killNow(field.world(), other, me.id);
            recordMessages(5);
            return other.name;
        };
        waitForMessages(1);
        hitShield();
        killSnake(20);
        const std::string second = killSnake(21);
        EXPECT_THAT(messages, ElementsAre(kLastFeast));
        // The death is shown at once, and the shield and the two kills that were waiting are
        // dropped. After the revival, the next kill appears without delay and is announced as a
        // single one, not as the third of a streak.
        if (dies) {
            run("die");
            recordMessages(5);
            run("updateEndlessFuhuoAdd {\"fuhuoAttr\":{},\"fuhuoType\":6}");
            recordMessages(5);
            const std::string next = killSnake(22);
            EXPECT_THAT(messages, ElementsAre(kLastFeast, kHitBorder, testing::StartsWith("击败 " + next)));
            continue;
        }
        waitForMessages(2);
        me.length = 1001;  // a ton
        recordMessages(5);
        hitShield();  // doesn't replace the news that waits
        waitForMessages(4);
        // The two kills wait behind the shield and the ton, although the ton came later, and
        // become one message with their number and the name of the second victim. The second hit
        // to the shield gets no message of its own. The third kill then replaces the message about
        // kills at once. The praise for the first place has waited all the time and comes when the
        // line is free.
        EXPECT_THAT(messages, ElementsAre(kLastFeast, kSpared, kTon, testing::StartsWith("2连杀！  击败 " + second)));
        const std::string third = killSnake(22);
        EXPECT_THAT(messages.back(), testing::StartsWith("3连杀！  击败 " + third));
        recordMessages(150);
        EXPECT_EQ(messages.back(), kFirst);
        for (const size_t news : {0, 1, 2})
            EXPECT_NEAR(messageTicks[news], secondsToRead(messages[news]) * arena::kTicksPerSecond, 1)
                << messages[news];
        EXPECT_GT(messageTicks[4], arena::kTicksPerSecond);
    }
}

// The shield's message waits until the player has read about the first kill. After a gap in the match, it is out of date.
TEST_F(ArenaTest, ShowsWaitingNewsBetweenKillsUnlessItIsOutdated) {
    for (const bool isOutdated : {false, true}) {
        begin(arena::endless);
        arena::Field& field = *view()->match().localField();
        arena::Snake& me = ownSnake(view()->match());
        me.deathless = true;
        messages.clear();
        // There is a kill about every 65 ticks, so the next one falls into a time when news is
        // still being shown. After the first, the shield is hit. Its message is seen once between
        // the kills, unless the clock jumps ten seconds ahead: then it is too old and left out. In
        // both cases, the kills still count as one streak of five.
        for (size_t kill = 0; kill < 5; ++kill) {
            killNow(field.world(), field.world().snakes()[10 + kill], me.id);
            recordMessages(5);
            if (kill == 0) {
                me.armour = 1;
                field.world().kill(me);
                recordMessages(1);
                if (isOutdated) field.playedTicks += 10 * arena::kTicksPerSecond;
            }
            recordMessages(arena::kTicksPerSecond);
        }
        EXPECT_EQ(std::ranges::count(messages, arena::texts::kSpared), !isOutdated);
        recordMessages(2 * arena::kTicksPerSecond);
        EXPECT_THAT(messages.back(), testing::StartsWith("5连杀！"));
    }
}

// The guide of the black hole, for a player who circles, and for one who boosts into the hole at once.
TEST_F(ArenaTest, GivesTimeToReadTheLessonsOfTheGuide) {
    using namespace arena::texts;
    constexpr int kMinTicks = 2 * arena::kTicksPerSecond;
    const std::set<std::string> lessons{kWeightWins, kHolePulls, kBestSweets, kLighter, kBoostCosts, kEatRemains};
    for (const bool boosts : {false, true}) {
        begin(arena::devour, {{"needGuide", true}});
        endDressContest();
        arena::Match& match = view()->match();
        messages.clear();
        messageTicks.clear();
        Input::key(keySpace, boosts);
        while (match.phase() != arena::Match::Phase::finished) {
            arena::Snake& me = ownSnake(match);
            // The direction is written into the snake itself. With a boost it points to the
            // centre, where the hole is; otherwise it stays a radian ahead of the heading, so the
            // snake circles.
            me.targetHeading = boosts ? arena::headingOf(-me.head) : me.heading + 1;
            recordMessages(1);
            const bool isLesson = lessons.contains(messages.back());
            EXPECT_TRUE(me.alive || !isLesson) << messages.back();
            // The guide lasts 40 seconds. The clock rounds up: at 29.5 seconds played, it shows
            // 0:11, and at 31.2 it shows 0:09, with a zero in front of a single digit.
            const int secondsLeft = int(std::ceil(40 - match.playedSeconds()));
            const std::string clock = (secondsLeft < 10 ? "0:0" : "0:") + std::to_string(secondsLeft);
            EXPECT_EQ(view()->find<Text>("time")->text(), clock);
        }
        Input::key(keySpace, false);
        std::vector<std::string> shown;
        for (size_t i = 0; i < messages.size(); ++i) {
            if (!lessons.contains(messages[i])) continue;
            shown.push_back(messages[i]);
            // The player who boosts into the hole is warned during the first lesson, which may be
            // cut short for this. The other lessons must stay for more than two seconds.
            if (boosts && messages[i] == kWeightWins) continue;  // the warning comes at once
            EXPECT_GT(messageTicks[i], kMinTicks) << messages[i];
        }
        if (boosts) EXPECT_THAT(shown, ElementsAre(kWeightWins, kHolePulls, kLighter, kBestSweets, kBoostCosts));
        else EXPECT_THAT(shown, ElementsAre(kWeightWins, kHolePulls, kBestSweets, kBoostCosts));
    }
}

// The player kills a snake while reading the first lesson. Remains nearby are the reason for the second one.
TEST_F(ArenaTest, LessonsWaitForTheMessageAboutAKill) {
    begin(arena::devour);
    endDressContest();
    arena::World& world = view()->match().localField()->world();
    arena::Snake& me = ownSnake(view()->match());
    world.place(me, {0, 1800}, 0, 0);
    me.deathless = true;
    me.safeTicks = 0;
    me.length = 600;
    // Boosting for long enough brings the lesson about its cost. The loop ends in the tick in
    // which it appears, so the kill below falls into its reading time.
    Input::key(keySpace, true);
    while (messages.empty()) recordMessages(1);
    Input::key(keySpace, false);
    EXPECT_THAT(messages, ElementsAre(arena::texts::kBoostCosts));
    // Every second, a snake of length 300 dies 300 points above the player, so there are fresh
    // remains nearby again and again as the reason for the next lesson. Only the first one is
    // killed by the player. The lesson must wait until the message about this kill has been there
    // for more than 1.5 seconds.
    for (int second = 0; second < 8; ++second) {
        arena::Snake& other = world.snakes()[size_t(20 + second)];
        other.length = 300;
        world.place(other, me.head + Vec2{0, 300}, 0, 0);
        killNow(world, other, second == 0 ? me.id : arena::kNobody);
        for (int tick = 0; tick < arena::kTicksPerSecond; ++tick) {
            me.targetHeading = me.heading + 1;
            recordMessages(1);
        }
    }
    ASSERT_THAT(messages,
                ElementsAre(arena::texts::kBoostCosts, testing::StartsWith("击败 "), arena::texts::kEatRemains));
    EXPECT_GT(messageTicks[1], 1.5 * arena::kTicksPerSecond);
}

// Short messages stay for a while, too.
TEST_F(ArenaTest, ShowsNewsUntilAChildHasReadIt) {
    struct Case {
        arena::ModeId mode;
        double atSecond;
        std::string message;
        bool isHit = false;
    };
    for (const auto& [mode, atSecond, message, isHit] : {Case{arena::domination, 3, arena::texts::kCircle},
                                                         {arena::survival, 36.5, arena::texts::kStormComes},
                                                         {arena::team, 59.5, arena::texts::kDragonComes},
                                                         {arena::endless, 20, arena::texts::kSpared, true}}) {
        SCOPED_TRACE(message);
        begin(mode, {{"baping_mode", kLand}});
        endDressContest();
        arena::Match& match = view()->match();
        arena::Snake& me = ownSnake(match);
        me.deathless = true;
        match.localField()->playedTicks = int(atSecond * arena::kTicksPerSecond);
        if (isHit) match.localField()->world().kill(me);
        int shownTicks = 0;
        for (int tick = 0; tick < 7 * arena::kTicksPerSecond; ++tick) {
            ticks(1);
            const Text* text = view()->find<Text>("say");
            shownTicks += text->text() == message && text->opacity() == 255;
        }
        // A message should stay for a quarter of a second per character, and for at least 1.6
        // seconds: 8 characters give 2 seconds, 4 give 1.6. Ticks are counted only while it is
        // fully opaque, so the time for fading comes on top. The upper limit, half a second more,
        // keeps messages from blocking the line for too long.
        const double seconds = double(shownTicks) / arena::kTicksPerSecond,
                     expected = std::max(1.6, 0.25 * Utf8::length(message));
        EXPECT_GE(seconds, expected);
        EXPECT_LT(seconds, expected + 0.5);
    }
}

// Among ten snakes, the tenth place is the last one.
TEST_F(ArenaTest, PraisesOnlyPlacesAtTheTop) {
    struct Case {
        bool few;
        size_t place;
        std::string praise;
    };
    for (const auto& [few, place, praise] :
         {Case{true, 10, ""}, {true, 4, ""}, {true, 3, "进入前3名"}, {false, 11, ""}, {false, 10, "进入前10名"}}) {
        begin(arena::devour, {{"needGuide", few}});
        endDressContest();
        arena::Match& match = view()->match();
        arena::Field& field = *match.localField();
        size_t others = 0;
        for (arena::Snake& snake : field.world().snakes()) {
            snake.deathless = true;
            // Gives 900 to the first `place - 1` of the other snakes and 100 to the rest, so the
            // player with 400 lands exactly on `place`. For place 3, the others with the numbers 1
            // and 2 are longer than the player, and from number 3 on they are shorter.
            if (snake.id != match.player().id) snake.length = ++others < place ? 900 : 100;
        }
        ownSnake(match).length = 400;
        field.playedTicks = 16 * arena::kTicksPerSecond;
        messages.clear();
        recordMessages(few ? 900 : 200);  // praise waits for the lessons of the guide
        std::erase_if(messages, [](const std::string& message) { return !message.starts_with("进入"); });
        EXPECT_EQ(messages, praise.empty() ? std::vector<std::string>() : std::vector{praise}) << few << ", " << place;
    }
}

TEST_F(ArenaTest, ShowsOnePraiseAfterAnother) {
    begin(arena::endless, {{"toadyBest", {{"len", 300}}}});
    arena::Field& field = *view()->match().localField();
    for (arena::Snake& snake : field.world().snakes()) snake.deathless = true;
    // A length of 4100 beats the best of 300, passes 4000 and leads the field, all at the same
    // time. The three messages must therefore come one after another, in a fixed order. The snakes
    // can't die, so no news about a death comes in between.
    ownSnake(view()->match()).length = 4100;
    field.playedTicks = 16 * arena::kTicksPerSecond;
    recordMessages(400);
    EXPECT_THAT(messages, ElementsAre("超越今日最佳！", "长度突破4000！", "登上第一名！"));
}

// A revived snake may lose length by boosting, or start with less.
TEST_F(ArenaTest, ReportsTheBestLengthOfAllLives) {
    for (const auto& [mode, field] : {std::pair{arena::survival, "score"}, std::pair{arena::endless, "len"}}) {
        begin(mode, {{"fuhuoTimes", 9}});
        // Sets the length, lets the snake die, and waits a second, which is longer than the 43
        // ticks before the offer. So the last notice is the offer, and its field holds the best
        // length so far.
        auto dieWith = [&](double length) {
            ownSnake(view()->match()).length = length;
            run("die");
            ticks(60);
            return notices.back().second[field].integer();
        };
        const int64_t first = dieWith(900);  // including the food that the snake has just eaten
        EXPECT_GE(first, 900);
        run("UPDATE_FUHUO");
        // The second life ends at 834, below the first, so the number stays. The third reaches 990
        // and replaces it. At last the snake leaves alive with 70, and the results must still name
        // the third life.
        EXPECT_EQ(dieWith(834), first);
        run("UPDATE_FUHUO");
        const int64_t longest = dieWith(990);
        EXPECT_GE(longest, 990);
        run("UPDATE_FUHUO");
        ownSnake(view()->match()).length = 70;
        run("leaveFight go");  // while the snake is alive
        ticks(20);
        EXPECT_EQ(notices.back().first, arena::showFinish);
        EXPECT_EQ(notices.back().second[field].integer(), longest);
    }
}

// Lengths, places, names, kills and the causes of deaths.
TEST_F(ArenaTest, ShowsFiguresKillsAndDeaths) {
    begin(arena::endless, {{"fuhuoTimes", 9}});
    arena::Match& match = view()->match();
    arena::World& world = match.localField()->world();
    arena::Snake& me = ownSnake(match);
    arena::Snake& other = world.snakes().back();
    auto killBy = [&](arena::Snake& winner, arena::Snake& loser) {
        killNow(world, loser, winner.id);
        ticks(15);
    };
    auto text = [&](const std::string& name) { return view()->find<Text>(name)->text(); };
    // With 100 against 900, the player is behind the others. The table has six rows, and the last
    // one must then show the player with the real place, not the sixth snake of the ranking.
    for (arena::Snake& snake : world.snakes()) snake.length = snake.id == me.id ? 100 : 900;
    ticks(15);
    EXPECT_EQ(text("rank_6/name"), "小明");  // the last row shows a player who is further behind
    EXPECT_EQ(text("rank_6/place"), std::to_string(match.rank()));
    EXPECT_GT(match.rank(), 6);
    me.length = 5000;
    other.length = 6000;
    const std::string name = other.name;
    EXPECT_NE(name, "");
    ticks(15);
    for (int row = 1; row <= 6; ++row) {
        const std::string line = "rank_" + std::to_string(row) + "/";
        EXPECT_EQ(text(line + "place"), std::to_string(row));
        EXPECT_NEAR(std::stoi(text(line + "points")), match.ranking()[size_t(row) - 1]->length, 9);
        EXPECT_NE(text(line + "name"), "");
        EXPECT_EQ(view()->find(line + "mine")->visible(), row == 2);
    }
    EXPECT_EQ(text("score"), std::to_string(int(match.player().length)));
    EXPECT_EQ(text("kills"), "0");
    world.place(other, me.head + Vec2{200, 0}, 0);
    ticks(1);
    bool isNameShown = false;  // above the snake's head
    // The labels with names are not children of the view but of one of its layers, so the search
    // goes one level deeper. A hidden label with the right text doesn't count.
    for (const auto& layer : view()->children()) {
        for (const auto& child : layer->children()) {
            const Text* text = dynamic_cast<const Text*>(child.get());
            isNameShown |= text && text->visible() && text->text() == name;
        }
    }
    EXPECT_TRUE(isNameShown);
    killBy(me, other);
    EXPECT_EQ(text("kills"), "1");
    EXPECT_EQ(text("say"), "击败 " + name);
    arena::Snake& third = world.snakes()[world.snakes().size() - 2];
    killBy(third, me);
    EXPECT_EQ(text("say"), "你撞上了 " + third.name);
    run("UPDATE_FUHUO");
    run("die");
    ticks(15);
    EXPECT_EQ(text("say"), "你撞到了边界");
    // In the first round the hole kills, as the player is put in the centre. In the second, a
    // strike at the head lands after 0.05 seconds, that is 3 ticks, before the 5 ticks are over.
    // The protection is cleared after the snake has been placed.
    for (const bool inHole : {true, false}) {
        begin(inHole ? arena::devour : arena::survival);
        endDressContest();
        arena::World& world = view()->match().localField()->world();
        arena::Snake& me = ownSnake(view()->match());
        if (inHole) world.place(me, {}, 0, 0);
        else world.addStrike(me.head, 300, 0.05);
        me.safeTicks = me.armour = 0;
        ticks(5);
        EXPECT_EQ(text("say"), inHole ? "你掉进了黑洞" : "你被火球砸中了");
    }
}

// Messages say how much length a kill has brought, how many kills are missing, and how a shield has helped.
TEST_F(ArenaTest, TellsAboutKillsAndShields) {
    auto text = [&] { return view()->find<Text>("say")->text(); };
    struct Case {
        arena::ModeId mode;
        int winTarget;
        double length;  // of the other snake
        std::string words;
        double gain = 0;
    };
    // The player has one kill before and two after it. Of 5, three are missing, which the message
    // tells; of 9, seven are missing, and it says nothing. In the mode with the hole, the kill
    // brings 300 of the other snake's 1000, so the length goes from 500 to about 800.
    for (const Case& test : {Case{arena::devour, 0, 1000, "  击杀吸收+300", 300},
                             {arena::melee, 5, 100, "  还差3个！"},
                             {arena::melee, 9, 100, ""}}) {
        begin(test.mode, {{"winTarget", test.winTarget}});
        endDressContest();
        arena::World& world = view()->match().localField()->world();
        arena::Snake &me = ownSnake(view()->match()), &other = world.snakes().back();
        me.kills = 1;
        me.deathless = true;
        me.length = 500;
        other.length = test.length;
        killNow(world, other, me.id);
        ticks(2);
        EXPECT_EQ(text(), "击败 " + other.name + test.words);
        EXPECT_NEAR(me.length, 500 + test.gain, 20);
    }
    struct Shield {
        arena::ModeId mode;
        double distance;  // from the centre
        std::string words;
    };
    // The same helmet gets other words at the border and at the hole, because the place tells what
    // it has saved the player from. A snake that starts within the radius of the hole is hit by
    // the hole itself; for the others, the test calls `kill`.
    for (const auto& [mode, distance, words] : {Shield{arena::survival, 0, arena::texts::kSpared},
                                                {arena::survival, 1680, arena::texts::kSparedAtBorder},
                                                {arena::devour, 140, arena::texts::kSparedAtHole},
                                                {arena::devour, 180, arena::texts::kSpared}}) {
        begin(mode, {{"helmetNum", 1}});
        endDressContest();
        arena::World& world = view()->match().localField()->world();
        arena::Snake& me = ownSnake(view()->match());
        world.place(me, {distance, 0}, 0, 0);
        me.safeTicks = 0;
        if (distance >= world.hole.radius) world.kill(me);  // otherwise, the hole does
        ticks(2);
        EXPECT_TRUE(me.alive);
        EXPECT_EQ(text(), words) << distance;
    }
}

// The ring of a strike before it lands, and the walls of the pipe.
TEST_F(ArenaTest, DrawsStrikesAndWalls) {
    constexpr Size kScreen{1334, 750};
    for (const bool pipe : {false, true}) {
        arena::Match match(*arena::Mode::of(pipe ? arena::domination : arena::survival, kPipe), Json::object(), kRoster,
                           silentGame, 4);
        arena::Art art;
        const arena::ChallengeRenderer renderer(match, art);
        const arena::Camera camera(match, kScreen);
        auto draw = [&] {
            return painted(
                kScreen, [&](Canvas& canvas) { renderer.drawGround(canvas, camera, 0); }, camera.transform());
        };
        auto pixelAt = [&](Pixels& shown, Vec2 point) {
            const Vec2 onScreen = camera.toScreen(point);
            return shown.row(int(kScreen.height - onScreen.y))[int(onScreen.x)];
        };
        // Pictures are not ready when they are first asked for. So the first drawing only requests
        // them, and the next one, after the wait, is used for the comparison.
        draw();
        Atlas::waitUntilDrawn();
        Pixels before = draw();
        if (!pipe) {
            const Vec2 strike = match.player().head + Vec2{200, 0};
            match.localField()->world().addStrike(strike, 150, 1);
            match.tick();
            Pixels after = draw();
            EXPECT_NE(pixelAt(after, strike), pixelAt(before, strike));
            continue;
        }
        int walls = 0;
        // The way and its walls wind round the centre. The radius divided by the distance between
        // two turns is the number of turns, and 2 pi makes an angle of it. Places are compared
        // only if both the wall and the middle of the way are well inside the screen.
        for (double angle = match.challenge()->spiral->innerAngle;
             angle < match.mode().radius / arena::Spiral::kTurnSpacing * 2 * kPi - 0.2; angle += 0.05) {
            const Vec2 wall = arena::Spiral::wallAt(angle), beside = arena::Spiral::pathAt(angle);
            if (!camera.sees(wall, -40) || !camera.sees(beside, -40)) continue;
            ++walls;
            EXPECT_NE(pixelAt(before, wall), pixelAt(before, beside)) << angle;
        }
        EXPECT_GT(walls, 5);
        // Starts from angles at which something is drawn 20 points aside of the middle, as the
        // wings of a chevron are, and then looks at the middle of the way 20 points ahead and 20
        // back. As the tips lie ahead, the pixel ahead must be drawn far more often than the one
        // behind. Ahead means a falling angle, towards the heart.
        int inwards = 0, outwards = 0;  // chevrons, whose tips lie ahead of their wings
        for (double angle = match.challenge()->spiral->doorAngle(); angle < match.challenge()->spiral->reachedAngle;
             angle += 0.002) {
            const Vec2 middle = arena::Spiral::pathAt(angle), aside = arena::unitVector(angle) * 20;
            const Vec2 ahead = arena::unitVector(angle - kPi / 2) * 20;
            if (!camera.sees(middle, -80) || !(pixelAt(before, middle + aside) & 0xFFFFFF)) continue;
            inwards += (pixelAt(before, middle + ahead) & 0xFFFFFF) != 0;
            outwards += (pixelAt(before, middle - ahead) & 0xFFFFFF) != 0;
        }
        EXPECT_GT(inwards, 2 * outwards);
        Canvas canvas;
        canvas.clear({100, 100});
        renderer.drawMap(canvas, {50, 50}, 0.02);
        Pixels map(100, 100);
        canvas.paint(map);
        EXPECT_NE(map.row(50)[50], map.row(50)[80]) << "the map must show the heart";
    }
}

// Lights run along the chevrons, so the floor behind the furthest point changes only if it has chevrons, too. The player
// first swims far into the dead end behind the start, where the way is narrow.
TEST_F(ArenaTest, ChevronsShowTheWayToPlayersWhoSwimBack) {
    constexpr Size kScreen{1334, 750};
    arena::Match match(*arena::Mode::of(arena::domination, kPipe), Json::object(), kRoster, silentGame, 4);
    arena::Art art;
    const arena::ChallengeRenderer renderer(match, art);
    const arena::Spiral& spiral = *match.challenge()->spiral;
    const double outermost = match.mode().radius - 60;
    // Returns whether something moves on the floor behind the furthest point. The ground is drawn
    // for two ages half a second apart, and the lights make the difference between them. The
    // search starts at least 0.1 behind `reachedAngle`, so chevrons on the way ahead aren't
    // counted. The distance is limited to `outermost`, as the last turn would otherwise lead out
    // of the field.
    auto areChevronsAround = [&](double angle) {
        const double distance = std::min(outermost, arena::Spiral::pathAt(angle).length());
        match.localField()->world().place(ownSnake(match), arena::unitVector(angle) * distance, angle, 0);
        for (int i = 0; i < 2; ++i) match.tick();
        const arena::Camera camera(match, kScreen);
        auto draw = [&](double age) {
            return painted(
                kScreen, [&](Canvas& canvas) { renderer.drawGround(canvas, camera, age); }, camera.transform());
        };
        draw(0);
        Atlas::waitUntilDrawn();
        Pixels before = draw(0), after = draw(0.5);
        for (double at = std::max(spiral.reachedAngle + 0.1, angle - 0.3); at < angle + 0.3; at += 0.002) {
            const Vec2 place = arena::unitVector(at) * std::min(outermost, arena::Spiral::pathAt(at).length() + 20);
            const Vec2 point = camera.toScreen(place);
            const int x = int(point.x), y = int(kScreen.height - point.y);
            if (camera.sees(place, -40) && before.row(y)[x] != after.row(y)[x]) return true;
        }
        return false;
    };
    constexpr double kMiddle = 4 * 2 * kPi;
    // The order matters, as the furthest point is kept from one call to the next. At the start, no
    // chevrons are due. 4.2 radians further out, they show the way back. The fourth turn is the
    // new furthest place: 0.3 behind it is tolerated, at 0.6 the chevrons appear, and at 0.1 they
    // are gone again.
    for (const auto& [angle, expected] : {std::pair{spiral.outerAngle, false},
                                          {spiral.outerAngle + 4.2, true},
                                          {kMiddle, false},
                                          {kMiddle + 0.3, false},
                                          {kMiddle + 0.6, true},
                                          {kMiddle + 0.1, false}})
        EXPECT_EQ(areChevronsAround(angle), expected) << angle;
}

// A moving camera sees each part of the walls unchanged.
TEST_F(ArenaTest, WallsStayInPlaceWhenTheCameraMoves) {
    constexpr Size kScreen{1334, 750};
    arena::Match match(*arena::Mode::of(arena::domination, kPipe), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    arena::Art art;
    const arena::ChallengeRenderer renderer(match, art);
    auto seenFrom = [&](Vec2 at) {
        world.place(ownSnake(match), at, 0, 0);
        const arena::Camera camera(match, kScreen);
        return painted(
            kScreen, [&](Canvas& canvas) { renderer.drawGround(canvas, camera, 0); }, camera.transform());
    };
    const double zoom = arena::Camera(match, kScreen).zoom();
    seenFrom({});
    Atlas::waitUntilDrawn();
    for (const Vec2 at : {Vec2{300, 100}, {-1200, 500}, {200, 1700}}) {
        Pixels here = seenFrom(at);
        // The camera moves by whole pixels, divided by the zoom. What is at (x, y) in the first
        // picture is then at (x - right, y + up) in the second, as rows count from the top. The
        // limits of both loops keep this within the picture: for -400 and 150, x ends 400 before
        // the right edge and y 150 before the lower one.
        for (const auto& [right, up] : {std::pair(7, 0), {0, 31}, {-400, 150}}) {  // pixels
            Pixels there = seenFrom(at + Vec2{right / zoom, up / zoom});
            int drawnPixels = 0, changedPixels = 0;
            for (int y = std::max(0, -up); y < here.height - std::max(0, up); ++y) {
                for (int x = std::max(0, right); x < here.width + std::min(0, right); ++x) {
                    const uint32_t before = here.row(y)[x], now = there.row(y + up)[x - right];
                    drawnPixels += (before & 0xFFFFFF) != 0;
                    // Differences of up to 24 per channel are accepted as smoothing of edges.
                    // Fewer than one in a thousand may exceed this, and the count of drawn pixels
                    // shows that there was something to compare.
                    for (const int channel : {0, 8, 16})
                        changedPixels += std::abs(int(before >> channel & 0xFF) - int(now >> channel & 0xFF)) > 24;
                }
            }
            EXPECT_GT(drawnPixels, 10'000);
            EXPECT_LT(changedPixels, drawnPixels / 1000) << at.x << ", " << at.y << ": " << right << ", " << up;
        }
    }
}

// Each thing changes the picture at its place.
TEST_F(ArenaTest, DrawsSnakesFoodAndEffects) {
    constexpr Size kScreen{700, 400};
    arena::Match match(*arena::Mode::of(arena::survival), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    for (int tick = 0; tick < 30; ++tick) match.tick();  // until food has landed
    for (arena::Snake& snake : world.snakes()) snake.alive = false;
    arena::Snake &me = ownSnake(match), &other = world.snakes().back(),
                 &longest = world.snakes()[world.snakes().size() - 2];
    me.length = 100;
    other.length = 150;
    longest.length = 900;
    world.place(me, {}, 0);
    world.place(other, {130, 80}, 0);
    world.place(longest, {-1500, 0}, 0);
    const Vec2 otherHead = other.head;
    for (arena::Snake* snake : {&me, &other}) snake->safeTicks = 0;
    // Looks for food below the player, more than 50 points down and near enough to be on the
    // screen. Its value is later switched between 0 and the present one, which takes it off the
    // picture and brings it back.
    const auto near = std::ranges::find_if(world.food(), [](const arena::Food& food) {
        return food.value > 0 && std::abs(food.at.x) < 200 && food.at.y < -50 && food.at.y > -120;
    });
    ASSERT_NE(near, world.food().end());
    arena::Food& food = const_cast<arena::Food&>(*near);

    // Each case names a thing, a point where it must be seen, and a function that switches it off
    // and then on. Switches stay as they were left, so a case starts with what the earlier ones
    // have done; therefore only the two pictures of one case are compared with each other.
    const struct {
        const char* what;
        Vec2 at;
        std::function<void(bool)> set;
    } cases[] = {{"a face", otherHead + Vec2{20, 0}, [&](bool on) { other.skin = on ? 2 : 1; }},
                 {"a body", other.bodyPoint(60), [&](bool on) { other.skin = on ? 2 : 1; }},
                 {"a teammate", other.bodyPoint(60) + Vec2{0, 18}, [&](bool on) { me.team = other.team = on; }},
                 {"a safe snake", otherHead + Vec2{24, -24}, [&](bool on) { other.safeTicks = on ? 100 : 20; }},
                 {"the leader", otherHead + Vec2{0, 28}, [&](bool on) { longest.length = on ? 50 : 900; }},
                 {"fury", otherHead - Vec2{40, 24}, [&](bool on) { other.furyTicks = on ? 100 : 0; }},
                 {"a helmet", me.head + Vec2{0, 24}, [&](bool on) { me.armour = on ? 2 : 1; }},
                 {"food", food.at, [&, value = food.value](bool on) { food.value = on ? value : 0; }},
                 {"a fireball",
                  {-70, 100},
                  [&](bool on) {
                      world.clearStrikes({}, 1e4);
                      world.addStrike({-150, -60}, 100, on ? 0.08 : 5);
                  }},
                 {"a falling helmet",
                  {-200, 50},
                  [&](bool on) {
                      auto& drops = const_cast<arena::Challenge*>(match.challenge())->helmetDrops;
                      drops.clear();
                      if (on) drops.push_back({{-200, 50}, 0, 1});
                  }},
                 {"a black hole", {-50, -50}, [&](bool on) { world.hole.radius = on ? 90 : 0; }},
                 {"a dead snake", otherHead, [&](bool on) {
                      other.alive = false;
                      if (on) world.deaths.push_back({other.id, arena::kNobody, otherHead, 150, 0});
                  }}};
    arena::Art art;
    // The first round only asks for the pictures, and at its end the test waits until they are
    // ready. Then the deaths are cleared and the snake lives again, as the last case has left it
    // dead. The second round compares.
    for (const bool loaded : {false, true}) {
        for (const auto& [what, at, set] : cases) {
            std::vector<Pixels> pictures;
            for (const bool on : {false, true}) {
                set(on);
                // Made anew for each picture, so that sparks or a camera from the previous one
                // can't cause a difference. Only 16 by 16 pixels around the point are kept, so a
                // change elsewhere doesn't help the case.
                arena::Effects effects(match, art);
                arena::MatchRenderer renderer(match, art, effects, kScreen);
                effects.tick();
                renderer.tick();
                pictures.push_back(painted(kScreen, [&](Canvas& canvas) { renderer.draw(canvas); }));
                const Vec2 spot = renderer.camera().toScreen(at);
                pictures.back() = pictures.back().part(int(spot.x) - 8, int(kScreen.height - spot.y) - 8, 16, 16);
            }
            if (!loaded) continue;
            EXPECT_NE(pictures[0].data, pictures[1].data) << what;
            EXPECT_GT(std::ranges::count_if(pictures[0].data, [](uint32_t pixel) { return pixel & 0xFFFFFF; }), 0)
                << "the ground";
        }
        Atlas::waitUntilDrawn();
        world.deaths.clear();
        other.alive = true;
    }

    // The player's own head has a white line around it.
    other.safeTicks = 0;
    arena::Effects effects(match, art);
    arena::MatchRenderer renderer(match, art, effects, kScreen);
    renderer.tick();
    const Pixels shown = painted(kScreen, [&](Canvas& canvas) { renderer.draw(canvas); });
    auto whitePixelsAround = [&](const arena::Snake& snake) {
        int count = 0;
        // Looks at 63 points on a circle around the head, 2 points beyond 1.394 times its radius,
        // where the white line runs. Other white things may cross this circle, so the player needs
        // over 10 white points more than the other snake.
        for (double angle = 0; angle < 2 * kPi; angle += 0.1) {
            const Vec2 at =
                renderer.camera().toScreen(snake.head + arena::unitVector(angle) * (1.394 * snake.radius() + 2));
            count += (shown.row(int(kScreen.height - at.y))[int(at.x)] & 0xFFFFFF) == 0xFFFFFF;
        }
        return count;
    };
    EXPECT_GT(whitePixelsAround(me), whitePixelsAround(other) + 10);
}

// Each thing changes its own part of the screen.
TEST_F(ArenaTest, DrawsTheFieldAndTheControls) {
    begin(arena::devour);
    endDressContest();
    arena::World& world = view()->match().localField()->world();
    arena::Snake& me = ownSnake(view()->match());
    world.place(me, {2000, 0}, 0, 0);  // the hole is far to the left
    ticks(2);
    const auto skin = [&](bool on) { me.skin = on ? 2 : 1; };
    const auto hole = [&, radius = world.hole.radius](bool on) { world.hole.radius = on ? radius : 0; };
    const auto controls = [&](bool on) {
        for (const Ref<Node>& child : view()->children())
            if (dynamic_cast<arena::Controls*>(child.get())) child->setVisible(on);
    };
    const struct {
        const char* what;
        Rect part;  // in pixels, from the upper left corner
        std::function<void(bool)> set;
    } cases[] = {{"the field", {600, 300, 134, 150}, skin},
                 {"the hint at the hole", {0, 250, 600, 250}, hole},
                 {"the map", {0, 0, 1334, 250}, hole},
                 {"the stick", {0, 500, 600, 250}, controls},
                 {"the button", {734, 500, 600, 250}, controls}};
    for (const auto& [what, part, set] : cases) {
        std::vector<Pixels> pictures;
        for (const bool on : {false, true}) {
            set(on);
            Canvas canvas;
            Stage::draw(canvas);  // requests the pictures
            Atlas::waitUntilDrawn();
            Stage::draw(canvas);
            canvas.paint(pictures.emplace_back(int(Stage::size().width), int(Stage::size().height)), part);
        }
        EXPECT_NE(pictures[0].data, pictures[1].data) << what;
    }
}

TEST_F(ArenaTest, PlaysSoundsForThePlayer) {
    // In a field without food and with the other snakes dead, there is little left that could make
    // a sound. That makes `nothing` a real comparison for the other events; only `eats` needs the
    // usual food.
    arena::Mode withoutFood = *arena::Mode::of(arena::endless);
    withoutFood.foodFactor = 0;
    for (const std::string event : {"nothing", "eats", "boosts", "is spared", "kills", "dies"}) {
        arena::Match match(event == "eats" ? *arena::Mode::of(arena::endless) : withoutFood, Json::object(), kRoster,
                           silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake &me = ownSnake(match), &other = world.snakes().back();
        for (arena::Snake& snake : world.snakes()) snake.alive = snake.id == me.id;
        arena::Art art;
        arena::Effects effects(match, art);
        auto tick = [&] {
            match.tick();
            effects.tick();
        };
        for (int i = 0; i < 30; ++i) tick();
        // Each sound gets the next number.
        const auto playedSounds = [] { return Sound::playEffect("sound/arena/eat1.mp3"); };
        // Asking for the number plays a sound itself. Two calls with nothing in between differ by
        // 1, for instance 40 and 41, so a larger difference means that the match has played
        // something.
        const int before = playedSounds();
        ASSERT_GT(before, 0);
        me.length = 900;
        me.safeTicks = 0;
        me.armour = event == "is spared";
        if (event == "eats") world.place(me, world.food().front().at, 0);
        if (event == "kills") {
            world.place(other, me.head + Vec2{200, 0}, 0);
            killNow(world, other, me.id);
        }
        if (event == "is spared" || event == "dies") world.kill(me);
        for (int i = 0; i < 20 && me.alive; ++i) {
            match.steer({}, event == "boosts");
            tick();
        }
        EXPECT_EQ(playedSounds() - before > 1, event != "nothing") << event;
        if (event == "eats" || event == "boosts") continue;
        for (int i = 0; i < arena::kTicksPerSecond; ++i) tick();
        EXPECT_EQ(effects.sparks().size(), 0) << "all sparks must go out";
    }
}

TEST_F(ArenaTest, ShowsFireworksForTheWinnerOfARace) {
    std::vector<size_t> sparks;
    for (const bool wins : {false, true}) {
        arena::Match match(*arena::Mode::of(arena::team), Json::object(), kRoster, silentGame, 4);
        match.endDressContest();
        // A snake gets 900 if both sides of the comparison agree: with `wins`, these are the
        // player's team, and otherwise the snakes of the other teams. Either way the race is
        // decided in the first tick, and the victory must bring more than 10 additional sparks.
        for (arena::Snake& snake : match.localField()->world().snakes())
            snake.length = (snake.team == match.player().team) == wins ? 900 : 100;
        arena::Art art;
        arena::Effects effects(match, art);
        match.tick();
        effects.tick();
        ASSERT_EQ(match.phase(), arena::Match::Phase::ending);
        sparks.push_back(effects.sparks().size());
    }
    EXPECT_GT(sparks[1], sparks[0] + 10);
}

// Each task is complete when the player has done it, and the guide ends after the first kill.
TEST(ArenaGuide, CompletesEachTaskWhenThePlayerDoesIt) {
    int step = 0;
    bool taskDone = false, died = false;
    const arena::GameCallbacks game{[&](int key, const Json& value) {
                                        died |= key == arena::guideFuhuo;
                                        if (key != arena::playerGuide) return;
                                        step = int(value["step"].integer());
                                        taskDone = value["over"].flag();
                                    },
                                    [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }};
    arena::Match match(*arena::Mode::of(arena::endless), {{"newPlayer", true}}, kRoster, game, 4);
    arena::World& world = match.localField()->world();
    arena::SnakeAi ai(arena::Temper::greedy, 1);
    // `done` is asked before each tick and once more at the end. The tasks below make use of this:
    // their function first steers and then tells whether the task is complete, so the steering is
    // fresh in each tick.
    auto play = [&](double seconds, auto done) {
        for (int tick = 0; tick < seconds * arena::kTicksPerSecond && !done(); ++tick) match.tick();
        return done();
    };
    for (const int task : {1, 2, 3}) {
        // Going straight ahead for a second must not complete a task. Then the first one is done
        // by circling and the second by boosting, while for the third a greedy computer player
        // finds the way.
        match.guideStep("");
        match.steer({}, false);
        EXPECT_FALSE(play(1, [&] { return taskDone && step == task; })) << task;
        EXPECT_EQ(step, task);
        EXPECT_TRUE(play(20, [&] {
            // This is a copy. The computer player writes its direction into it, and `match.steer`
            // passes that on, so the snake in the match is steered like that of a real player.
            arena::Snake me = match.player();
            if (task == 3) ai.steer(world, me);
            match.steer(task == 1 ? me.heading + 1 : me.targetHeading, task == 2);
            return taskDone;
        })) << task;
    }
    // The step after the third task leads to a death within 9 seconds, without any help of the
    // test. After the revival comes step 4, whose task is a kill. The chosen victim can't die
    // while it is `deathless`, so this is cleared first.
    match.guideStep("");
    EXPECT_TRUE(play(9, [&] { return died; }));
    match.revive();
    EXPECT_TRUE(play(2, [&] { return step == 4; }));
    arena::Snake& victim = world.snakes().back();
    victim.deathless = false;
    killNow(world, victim, match.player().id);
    EXPECT_TRUE(play(1, [&] { return taskDone; }));
    EXPECT_TRUE(play(4, [&] { return step == 5; }));
}

TEST_F(ArenaTest, ReportsEachKillInAMelee) {
    begin(arena::melee, {{"winTarget", 50}, {"aiIds", Json::list({8, 9})}});
    arena::World& world = view()->match().localField()->world();
    const int me = view()->match().player().id;
    notices.clear();
    // The ids from `aiIds` go to the snakes behind the player in the list: the first one gets 8,
    // and the second one 9. The target of 50 kills keeps the match running after this one.
    killNow(world, world.snakes()[size_t(me) + 2], me);
    ticks(10);
    const auto log = std::ranges::find(notices, int(arena::dldKillLog), &std::pair<int, Json>::first);
    ASSERT_NE(log, notices.end());
    EXPECT_EQ(log->second["aiId"], 9);
    run("finish");
    ticks(5);
    EXPECT_EQ(notices.back().second["firstName"], "小明");
    EXPECT_EQ(notices.back().second["isOwn"], true);
}

// The snake that the player should kill may run into the border before.
TEST_F(ArenaTest, GuideReplacesADeadVictim) {
    begin(arena::endless, {{"newPlayer", true}});
    // Leads through the first three tasks, the death and the revival to step 4, in which the
    // player should kill a certain snake, the last in the list. When this one dies without a
    // killer, another must be added. The dead one keeps its place, so the list grows by one.
    for (const char* step : {"guideNextStep", "done", "guideNextStep", "done", "guideNextStep", "done", "guideNextStep",
                             "wait 9", "UPDATE_FUHUO"}) {
        run(step);
        ticks(60);
    }
    ASSERT_EQ(notices.back().second["step"], 4);
    arena::World& world = view()->match().localField()->world();
    const size_t before = world.snakes().size();
    arena::Snake& victim = world.snakes().back();
    victim.deathless = false;
    killNow(world, victim);
    ticks(10);
    EXPECT_EQ(world.snakes().size(), before + 1);
}

TEST_F(ArenaTest, IsDrawnBelowLaterNodesOfThePanel) {
    begin(arena::endless);
    ASSERT_TRUE(view());
    EXPECT_EQ(view()->find("widgetHost")->worldPoint({0, 0}), Vec2());
    Node* later = panel->add<Node>();
    ticks(1);
    EXPECT_TRUE(isDrawnAbove(*later, *view()));
}

TEST_F(ArenaTest, SendsNoNoticesAfterItsRemoval) {
    // First it is removed while the game handles a notice, then before any notice is delivered.
    onNotice = [this](int key) {
        if (key == arena::gameLog) panel->remove();
    };
    begin(arena::endless);
    arena.runTestCommand("finish");
    ticks(30);
    EXPECT_THAT(takeNoticeKeys(), ElementsAre(arena::gameLog));
    // Without its panel, the arena refuses the command. The second part needs a new panel, and
    // removes the view before a tick can deliver anything; then, even the log must not come.
    EXPECT_FALSE(arena.runTestCommand("die"));

    panel = root->add<Node>();
    panel->setName("FightPanel");
    begin(arena::endless);
    arena.runTestCommand("finish");
    view()->remove();
    ticks(30);
    EXPECT_THAT(notices, IsEmpty());
}

TEST_F(ArenaTest, ReportsThePlayersOfARoom) {
    for (const char* match : {"", R"("match":{"seed":1},)"}) {  // in both cases, the server leads no match
        arena.onRoomCreated(std::string("{") + match +
                            R"("battle":[{"accid":"7","teamId":2,"nickname":"小明","skinId":1,"index":4},
            {"accid":"8","teamId":2,"nickname":"阿呆","skinId":2,"index":5,"headUrl":"h","extraInfo":"{\"picFrameId\":3}"},
            {"accid":"9","teamId":1,"nickname":"团团","skinId":3,"index":6}]})");
        begin(arena::team, {{"rankId", 30101}});
        endDressContest();
        // Makes the kills tell the players apart: skin 1 gets 10, skin 2 gets 20 and skin 3 gets
        // 30. Results that mix up two players can then be noticed.
        for (arena::Snake& snake : view()->match().localField()->world().snakes()) snake.kills = 10 * snake.skin;
        ticks(60);
        EXPECT_THAT(view()->find<Text>("course_1/text")->text(), testing::StartsWith("我方  2"))
            << "the length of two snakes";
        arena.runTestCommand("finish");
        ticks(3);
        const Json result = notices.back().second;
        // Rows are collected by account id, because their order is not part of the test. `index`,
        // `headUrl` and `extraInfo` come from the message about the room and must return
        // unchanged, as empty texts where it had none.
        std::map<std::string, std::string> rows;
        int teams = 0;
        for (const Json& team : result["matchList"]) {
            ++teams;
            for (const Json& player : team)
                rows[player["accid"].text()] = Json::list({player["index"], player["nickname"], player["kill"],
                                                           player["headUrl"], player["extraInfo"]})
                                                   .dump();
        }
        EXPECT_EQ(teams, 2);
        EXPECT_EQ(result["duration"], 1);
        EXPECT_EQ(rows, (std::map<std::string, std::string>{{"7", R"([4,"小明",10,"",""])"},
                                                            {"8", R"([5,"阿呆",20,"h","{\"picFrameId\":3}"])"},
                                                            {"9", R"([6,"团团",30,"",""])"}}));
    }
    // The room is not announced again, so the players of the last one must still be known here. In
    // this mode `extraInfo` arrives parsed, so `picFrameId` can be read from it, whereas the race
    // has returned it as text.
    begin(arena::devour);
    endDressContest();
    ticks(3);
    arena.runTestCommand("finish");
    ticks(3);
    int known = 0;
    for (const Json& row : notices.back().second["data"]) {
        if (row["accid"] != "8") continue;
        ++known;
        EXPECT_EQ(Json::list({row["nickname"], row["skinId"], row["headUrl"], row["extraInfo"]["picFrameId"]}),
                  Json::list({"阿呆", 2, "h", 3}));
    }
    EXPECT_EQ(known, 1);
}

// In a room, the server tells what each player wears.
TEST_F(ArenaTest, DrawsPendantsAndKillEffects) {
    constexpr Size kScreen{700, 400};
    // In a room, the pendant and the kill effect are in the player's seat, and the start holds
    // just the account id; otherwise, both are in the start itself. The player's kill is entered
    // as a death next to the head. One tick lets the renderer see it; then the list is cleared, so
    // that the 20 ticks that follow don't meet the same death again.
    auto draw = [&](bool inRoom, const Json& pendant, const Json& killEffect) {
        const Json start{{"accid", "7"}, {"pendantID", pendant}, {"fightSkin", killEffect}};
        const Json seat{{"accid", "7"},
                        {"teamId", 1},
                        {"extraInfo", Json{{"pendant_id", pendant}}.dump()},
                        {"killSkinId", killEffect}};
        arena::Match match(
            *arena::Mode::of(inRoom ? arena::team : arena::endless), inRoom ? Json{{"accid", "7"}} : start,
            {{1, 2}, {"a"}, inRoom ? Json::list({seat, {{"accid", "8"}, {"teamId", 2}}}) : Json()}, silentGame, 4);
        match.endDressContest();
        arena::World& world = match.localField()->world();
        world.deaths.push_back(
            {world.snakes().back().id, match.player().id, match.player().head + Vec2{90, 0}, 150, 0});
        arena::Art art;
        arena::Effects effects(match, art);
        arena::MatchRenderer renderer(match, art, effects, kScreen);
        renderer.tick();
        world.deaths.clear();
        for (int tick = 0; tick < 20; ++tick) renderer.tick();
        const Pixels shown = painted(kScreen, [&](Canvas& canvas) { renderer.draw(canvas); });
        return shown.data;
    };
    for (const bool inRoom : {false, true}) {
        for (const auto& [pendant, killEffect] : {std::pair(3001, 0), {0, 2001}}) {
            // This drawing requests the pictures. Below, two plain drawings must be equal, pixel
            // by pixel; only then does a difference show that the pendant or the effect is drawn.
            draw(inRoom, pendant, killEffect);
            Atlas::waitUntilDrawn();
            EXPECT_EQ(draw(inRoom, 0, 0), draw(inRoom, 0, 0));
            EXPECT_NE(draw(inRoom, pendant, killEffect), draw(inRoom, 0, 0)) << inRoom << pendant;
        }
    }
}

// Plays whole matches through the game's own screens.
TEST(ArenaInTheGame, OffersARevivalAndEndsInTheResults) {
    PlayedGame game;
    game.start();
    ASSERT_TRUE(game.reach("hall"));
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(game.reach("fight"));
    // The computer steers for ten seconds. The test accepts the first revival and checks that the
    // panel has gone, then skips the second offer. At the end, the results must have been sent
    // with the number of kills.
    game.playAll({"native auto", "wait 10", "native die {\"killer\": \"阿呆\"}", "wait for btn_free", "tap btn_free",
                  "wait 2", "expect no FuhuoPanel", "native die", "wait for text_skip", "tap text_skip",
                  "wait for FinishPanel3", "wait 2", "expect sent settleWJ*\"kill\":"});
}

TEST_F(ArenaTest, IsSteeredByFingersKeysAndMouse) {
    begin(arena::endless, {{"helmetNum", 99}});
    Input::setMultiTouch(true);
    const arena::Snake& snake = view()->match().player();
    // Gives the snake a second to turn. The difference is wrapped before the comparison, as
    // headings of nearly pi and nearly -pi are almost the same direction. The snake is fetched on
    // each call, since the second part of the test begins a new match.
    auto turnsTo = [&](double heading) {
        ticks(60);
        return std::abs(arena::wrapAngle(view()->match().player().heading - heading)) < 0.1;
    };
    // The finger in the left half works as a stick: it moves up by 60, and the snake turns
    // upwards. A second finger on the right boosts while it is down. Later, a single press at the
    // right edge, level with the middle of the screen, steers to the right.
    down({200, 200});
    move({200, 260});
    EXPECT_TRUE(turnsTo(kPi / 2));
    EXPECT_FALSE(snake.boosting);
    down({900, 500}, 1);
    ticks(2);
    EXPECT_TRUE(snake.boosting);
    up({900, 500}, 1);
    ticks(2);
    EXPECT_FALSE(snake.boosting);
    up({200, 260});
    down({1330, 375});
    EXPECT_TRUE(turnsTo(0));
    up({1330, 375});
    Input::key(keyDown, true);
    EXPECT_TRUE(turnsTo(-kPi / 2));
    Input::key(keyDown, false);
    for (const bool pressed : {true, false}) {
        Input::key(keySpace, pressed);
        ticks(2);
        EXPECT_EQ(snake.boosting, pressed);
    }
    // The mouse at the left edge steers to the left. Then the key takes over, and its direction
    // stays after it is released, as the mouse hasn't moved. The mouse moves by one point before
    // the press below, which boosts.
    Input::hover(Vec2{4, 375});
    EXPECT_TRUE(turnsTo(kPi));
    Input::key(keyUp, true);
    ticks(60);
    Input::key(keyUp, false);
    EXPECT_TRUE(turnsTo(kPi / 2)) << "a mouse that lies still does not take over from the keys";
    Input::hover(Vec2{4, 376});
    down({4, 375});
    ticks(2);
    EXPECT_TRUE(snake.boosting);
    up({4, 375});
    Input::hover({});

    begin(arena::endless, {{"helmetNum", 99}, {"gameLeftOrRight", 0}});  // with the stick on the right
    down({1134, 200});
    move({1134, 260});
    EXPECT_TRUE(turnsTo(kPi / 2));
    EXPECT_FALSE(view()->match().player().boosting);
    down({138, 142}, 1);  // the boost button is then on the left
    ticks(2);
    EXPECT_TRUE(view()->match().player().boosting);
    up({138, 142}, 1);
    Input::setMultiTouch(false);
}

// The mouse still points at the button that began the match or the revival, and trembles a little.
TEST_F(ArenaTest, MouseSteersOnlyAfterItHasMoved) {
    Input::hover(Vec2{40, 40});
    begin(arena::endless, {{"fuhuoTimes", 1}});
    const arena::Snake& snake = view()->match().player();
    auto keepsHeading = [&] {
        const double heading = snake.heading;
        ticks(60);
        return snake.heading == heading;
    };
    ticks(1);
    // From (40, 40) to (44, 43) are 5 points, which counts as trembling. The move to the left edge
    // is a real one and steers. The move during the death must not count for the next life: after
    // the revival, the snake keeps its heading.
    Input::hover(Vec2{44, 43});
    EXPECT_TRUE(keepsHeading());
    Input::hover(Vec2{4, 375});
    ticks(60);
    EXPECT_LT(std::abs(arena::wrapAngle(snake.heading - kPi)), 0.1);
    arena.runTestCommand("die");
    ticks(10);
    Input::hover(Vec2{667, 700});
    ticks(10);
    Events::dispatch("UPDATE_FUHUO");
    ticks(1);
    EXPECT_TRUE(snake.alive);
    EXPECT_TRUE(keepsHeading());
    Input::hover({});
}

// The guide revives the player in its own way.
TEST_F(ArenaTest, MouseSteersOnlyAfterItHasMovedInTheGuide) {
    begin(arena::endless, {{"newPlayer", true}});
    for (const char* step :
         {"guideNextStep", "done", "guideNextStep", "done", "guideNextStep", "done", "guideNextStep"}) {
        run(step);
        ticks(1);
    }
    const arena::Snake& snake = view()->match().player();
    // The steps above lead to the death that the guide brings about. The mouse is moved while the
    // snake is dead, and the 20 ticks after the revival must not turn it.
    run("wait 9");
    ASSERT_FALSE(snake.alive);
    Input::hover(Vec2{667, 200});
    ticks(10);
    Events::dispatch("UPDATE_FUHUO");
    ticks(1);
    EXPECT_TRUE(snake.alive);
    const double heading = snake.heading;
    ticks(20);
    EXPECT_EQ(snake.heading, heading);
    Input::hover({});
}

TEST_F(ArenaTest, DeathInTheBlackHoleGuideCostsAFifthOfTheWeight) {
    // The weight is measured just after the death and again once the snake lives. 1000 should
    // become about 800, and 80 about 64, so no lower limit may lift the short snake. The guide
    // revives the player without a command, and the loop gives it two seconds for this.
    for (const double length : {1000, 80}) {
        begin(arena::devour, {{"needGuide", true}});
        endDressContest();
        arena::Match& match = view()->match();
        ownSnake(match).length = length;
        match.die("");
        ticks(2);
        const double before = match.scoreOf(match.player());
        for (int tick = 0; tick < 120 && !match.player().alive; ++tick) ticks(1);
        EXPECT_NEAR(match.scoreOf(match.player()) / before, 0.8, 0.02) << length;
    }
}

// Neither the first helmet nor the protection after a revival saves the snake.
TEST(ArenaModes, NothingSavesThePlayerFromTheHoleInTheGuide) {
    arena::Match match(*arena::Mode::of(arena::devour), {{"needGuide", true}}, kRoster, silentGame, 1);
    match.endDressContest();
    int falls = 0;
    // A fall is counted in the tick in which the snake is in the hole after it was alive in the
    // tick before. `wasAlive` keeps the same fall from being counted again while the dead snake
    // still lies there. The assertion is made in each tick, so a snake that survives in the hole
    // for a single one already fails the test.
    for (bool wasAlive = true; match.phase() != arena::Match::Phase::finished;) {
        const arena::Snake& me = match.player();
        match.steer(arena::headingOf(-me.head), true);
        match.tick();
        const bool isInHole = me.head.length() < match.world().hole.radius;
        ASSERT_FALSE(me.alive && isInHole) << match.playedSeconds();
        falls += isInHole && wasAlive;
        wasAlive = me.alive;
    }
    EXPECT_GT(falls, 3);
}

TEST_F(ArenaTest, ShowsMessagesBelowTheFigures) {
    for (const auto& [mode, figures] : {std::pair(arena::melee, "best_plate"), {arena::team, "race"}}) {
        begin(mode, {{"bestScore", "68"}});
        endDressContest();
        ticks(20);
        run("die");
        ticks(1);
        const Node* message = view()->find("say");
        const Node* above = view()->find(figures);
        ASSERT_TRUE(message && above && above->visible());
        EXPECT_GT(message->opacity(), 0);
        // y grows upwards, so the message is below if its upper edge is less than the lower edge
        // of the figures. Both are converted to world coordinates, as their own ones can't be
        // compared.
        EXPECT_LT(message->toWorld().apply({0, message->height()}).y, above->toWorld().apply({0, 0}).y) << figures;
    }
}

// The hint shows the direction of the hole, unless the hole is in sight or the player is dead.
TEST_F(ArenaTest, HintAtTheBlackHoleCoversNoFigures) {
    arena::Match match(*arena::Mode::of(arena::devour), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    arena::Snake& me = ownSnake(match);
    arena::Art art;
    arena::Effects effects(match, art);
    const arena::ChallengeRenderer renderer(match, art);
    // Draws nothing but the hint and counts the pixels that differ from the first one, in the
    // upper left corner, which is taken as the background. The rectangle counts y from the lower
    // edge, like the boxes of nodes, so its rows are turned round here.
    auto pixelsDrawnIn = [&](Size screen, const Rect& part) {
        Canvas canvas;
        canvas.clear(screen);
        renderer.drawHoleHint(canvas, arena::Camera(match, screen));
        Pixels shown(int(screen.width), int(screen.height));
        canvas.paint(shown);
        int count = 0;
        for (int y = int(screen.height - part.y - part.height); y < int(screen.height - part.y); ++y) {
            for (int x = int(part.x); x < int(part.x + part.width); ++x)
                count += shown.data[size_t(y * shown.width + x)] != shown.data[0];
        }
        return count;
    };
    const Size usual{1334, 750};
    const Rect all{0, 0, usual.width, usual.height};
    world.place(me, {2300, 0}, 0, 0);
    EXPECT_EQ(pixelsDrawnIn(usual, all), 0) << "during the dress contest";
    match.endDressContest();
    match.tick();
    Atlas::waitUntilDrawn();
    EXPECT_GT(pixelsDrawnIn(usual, all), 1000);
    // The hint must keep clear of the figures on narrow and wide screens. Both places of the boost
    // button are checked, as the stick can be on either side. For the message, a short text is put
    // into the news, so that its box can be compared. The twelve directions are 30 degrees apart
    // and lead the hint once round the screen.
    for (const Size screen : {usual, {1334, 1334}, {1667, 750}, {1750, 750}, {1334, 1000}}) {
        const Ref<Node> figures = Layouts::load("fight/arena");
        figures->setSize(screen);
        Layouts::refresh(*figures);
        const Ref<arena::Controls> controls = make<arena::Controls>(true);
        controls->setSize(screen);
        const Vec2 boost = controls->boostButton();
        std::vector<Rect> figureBoxes;
        for (const Vec2 at : {boost, Vec2{screen.width - boost.x, boost.y}})
            figureBoxes.push_back({at.x - 80, at.y - 80, 160, 160});  // the buttons are round
        for (const char* name : {"map", "ranking"}) figureBoxes.push_back(figures->find(name)->box());
        const arena::MatchRenderer matchRenderer(match, art, effects, screen);
        const Ref<Node> names = make<Node>();
        auto hud = make<arena::Hud>(match, matchRenderer, *names);
        hud->setSize(screen);
        root->addChild(hud);
        match.news = {"小心"};
        hud->tick();
        ticks(20);
        world.place(me, {0, -2300}, 0, 0);  // straight below the hole
        EXPECT_GT(pixelsDrawnIn(screen, {0, 0, screen.width, screen.height}), 1000);
        EXPECT_EQ(pixelsDrawnIn(screen, hud->find("say")->box()), 0) << screen.width << " x " << screen.height;
        hud->remove();
        for (int step = 0; step < 12; ++step) {
            world.place(me, arena::unitVector(step * kPi / 6 + 0.4) * 2300, 0, 0);
            for (const Rect& figure : figureBoxes)
                EXPECT_EQ(pixelsDrawnIn(screen, figure), 0) << screen.width << ", " << step;
        }
    }
    world.place(me, {600, 0}, 0, 0);
    EXPECT_EQ(pixelsDrawnIn(usual, all), 0) << "the hole is in sight";
    world.place(me, {2300, 0}, 0, 0);
    match.die("");
    match.tick();
    EXPECT_EQ(pixelsDrawnIn(usual, all), 0) << "the player is dead";
}

TEST_F(ArenaTest, EachModeHasAPlaceWithPictures) {
    const Json places = Files::readJson("tables/places.json");
    // The first loop checks that the scenery named by each mode exists, and the second that the
    // pictures in the table are declared. The parts are optional, so a missing one is passed over.
    for (const int mode :
         {arena::endless, arena::survival, arena::melee, arena::domination, arena::team, arena::devour})
        EXPECT_TRUE(places.has(arena::Mode::of(mode)->scenery)) << mode;
    for (const Json& place : places) {
        std::vector<Json> pictures;
        for (const char* part : {"ground", "glints", "light", "dusk", "map"}) {
            if (place.has(part)) pictures.push_back(place[part]);
        }
        for (const Json& thing : place["things"]) {
            for (const Json& picture : thing["pictures"]) pictures.push_back(picture);
        }
        for (const Json& picture : pictures) EXPECT_TRUE(Pictures::isDeclared(picture.text())) << picture.text();
    }
}

TEST(ArenaWorld, SameSeedGivesTheSameMatch) {
    EXPECT_EQ(playMinute(5), playMinute(5));
    // If the seed were ignored, the line above would pass as well. This one would not.
    EXPECT_FALSE(playMinute(5) == playMinute(6));
}

// A player has paid for a revival and must not lose it to a body that happens to be there.
TEST(ArenaWorld, SnakeIsSafeUntilItHasLeftAnother) {
    arena::World world({}, 1);
    // Both snakes lie at the same place, the giant with a length of 20000, so the small one needs
    // a while to get out of its body. `safeTicks` must be 0 in the end: the protection lasts until
    // the snake is free, but not for ever.
    for (const double length : {20000.0, 100.0}) {
        arena::Snake& snake = world.add("", 1);
        snake.length = length;
        world.place(snake, {}, 0);
    }
    arena::Snake &giant = world.snakes()[0], &small = world.snakes()[1];
    giant.deathless = true;
    for (int tick = 0; tick < 5 * arena::kTicksPerSecond; ++tick) world.tick();
    EXPECT_TRUE(small.alive);
    EXPECT_EQ(small.safeTicks, 0);
}

TEST(ArenaWorld, FindsFreePlacesForNewSnakes) {
    arena::World world({}, 1);
    for (int i = 0; i < 20; ++i) {
        const Vec2 spot = world.freeSpot();
        for (const arena::Snake& other : world.snakes()) EXPECT_GT((other.head - spot).length(), 300) << i;
        world.place(world.add("", 1), spot, 0);
    }
}

// A strike hits heads, not bodies. Its owner is unharmed and gets the kill. A death at a wall counts as one at the
// border.
TEST(ArenaWorld, StrikeKillsHeadsInItsRing) {
    arena::World world({.foodFactor = 0}, 1);
    for (const Vec2 at : {Vec2{0, 0}, Vec2{0, 30}, Vec2{700, 0}}) {
        arena::Snake& snake = world.add("", 1);
        world.place(snake, at, 0);
        snake.safeTicks = 0;
    }
    // The strike belongs to snake 1, lands after 0.1 seconds, that is 6 of the 8 ticks, and
    // reaches 200 points. Snake 0 in the centre dies; snake 1, 30 points beside it, is the owner
    // and lives; snake 2 is 700 away. Deaths are read after each tick, as the list holds those of
    // the last one.
    world.addStrike({0, 0}, 200, 0.1, false, 1);
    int deaths = 0;
    for (int tick = 0; tick < 8; ++tick) {
        world.tick();
        for (const arena::Death& death : world.deaths) {
            ++deaths;
            EXPECT_EQ(death.snake, 0);
            EXPECT_EQ(death.killer, 1);
        }
    }
    EXPECT_EQ(deaths, 1);
    EXPECT_GT(world.food().size(), 5) << "the dead snake leaves food";
    const arena::Snake& last = world.snakes()[2];
    world.buildWall({last.head + Vec2{60, -20}, last.head + Vec2{60, 0}, last.head + Vec2{60, 20}});
    for (int tick = 0; tick < 40 && last.alive; ++tick) world.tick();
    ASSERT_FALSE(last.alive);
    EXPECT_EQ(world.deaths.front().killer, arena::kNobody);
}

TEST(ArenaWorld, SafeAndFuriousSnakesSurvive) {
    arena::World world({.foodFactor = 0}, 1);
    const struct {
        int safeTicks, furyTicks;
        bool dies;
    } cases[] = {{60, 0, false}, {0, 60, false}, {0, 0, true}};
    for (const auto& test : cases) {
        arena::Snake& snake = world.add("", 1);
        world.place(snake, {snake.id * 600.0, 0}, 0, 0);
        snake.safeTicks = test.safeTicks;
        snake.furyTicks = test.furyTicks;
        // Each snake meets a wall 40 points ahead and a strike at its head after 3 ticks. The wall
        // takes a place in the list of snakes, too, right after its snake. So case i is at 2 * i,
        // and the furious snake of case 1 is at index 2: of its 60 ticks, 20 have passed and 40
        // are left.
        world.buildWall({snake.head + Vec2{40, -20}, snake.head + Vec2{40, 0}, snake.head + Vec2{40, 20}});
        world.addStrike(snake.head, 150, 0.05);
    }
    for (int tick = 0; tick < 20; ++tick) world.tick();
    for (size_t i = 0; i < std::size(cases); ++i) EXPECT_EQ(world.snakes()[2 * i].alive, !cases[i].dies) << i;
    EXPECT_EQ(world.snakes()[2].furyTicks, 40) << "fury must end";
}

// Plays the same match with and without each bonus.
TEST(ArenaModes, AppliesTheBonusesOfSkins) {
    struct Result {
        double length, safeTicks;
    };
    enum Action { boosts, eats, kills, revives, isHit };
    // Plays a match with one action that can bring the bonus, and returns length and protection at
    // its end. The seed is the same in all runs, so a run with the value 0 differs in the bonus
    // alone. For boosting, the snake gets a great length, with which it pays, and no new food,
    // which would hide the loss. The final `revive` is meant for the action with the death.
    auto play = [](Action action, int id, int value) {
        const Json start{{"fuhuoTimes", 9}, {"gameSkinAdd", Json::list({{{"id", id}, {"val", value}}})}};
        arena::Match match(*arena::Mode::of(arena::endless), start, kRoster, silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake &me = ownSnake(match), &other = world.snakes().back();
        if (action == eats) match.setAutopilot(true);
        if (action == revives) match.die("");
        int ticks = 1;
        if (action == eats) ticks = 600;
        if (action == boosts) {
            ticks = 120;
            me.length = 2000;
            world.setFood(0);
        }
        if (action == kills) {
            other.length = 1000;
            killNow(world, other, me.id);
        }
        if (action == isHit) {
            me.safeTicks = 0;
            me.armour = 1;
            world.kill(me);
        }
        for (int tick = 0; tick < ticks; ++tick) {
            match.steer({}, action == boosts);
            match.tick();
        }
        match.revive();
        return Result{me.length, double(me.safeTicks)};
    };
    for (auto [action, id] : {std::pair{eats, 2}, {kills, 4}, {boosts, 5}, {revives, 8}})
        EXPECT_GT(play(action, id, 5000).length, play(action, id, 0).length + 10) << id;
    // The value is in milliseconds: 2000 add two seconds of ticks to the protection, both after a
    // revival and after a hit to the shield.
    for (Action action : {revives, isHit})
        EXPECT_EQ(play(action, 9, 2000).safeTicks, play(action, 9, 0).safeTicks + 2 * arena::kTicksPerSecond);
}

TEST(ArenaModes, GivesEachBonusToTheSnake) {
    // Returns five values that a bonus can change, so each case can demand that one of them grows
    // and the other four stay. The cases show units and limits: a bonus of 9999 for the length is
    // cut to 500, 2000 milliseconds give 120 ticks, and 5 percent of absorption become 0.05.
    const auto valuesWith = [&](const char* source, int id, int value) {
        const Json start{{source, Json::list({{{"id", id}, {"val", value}}})}};
        const arena::Match match(*arena::Mode::of(arena::endless), start, kRoster, silentGame, 4);
        const arena::Snake& me = match.player();
        return std::vector{me.length, double(me.safeTicks), me.bonus.reach, me.bonus.absorb, me.bonus.speedPercent};
    };
    const std::vector<double> without = valuesWith("gameSkinAdd", 1, 0);
    const struct {
        const char* source;
        int id, value;
        size_t index;  // in the result of `valuesWith`
        double gain;
    } cases[] = {{"gameSkinAdd", 1, 9999, 0, 500},    {"gameThemeAdd", 6, 30, 2, 30},
                 {"gameSkinAdd", 7, 2000, 1, 120},    {"gamePotentialAdd", 1, 20, 2, 20},
                 {"gamePotentialAdd", 2, 5, 3, 0.05}, {"gamePotentialAdd", 3, 10, 4, 10}};
    for (const auto& test : cases) {
        std::vector<double> expected = without;
        expected[test.index] += test.gain;
        EXPECT_EQ(valuesWith(test.source, test.id, test.value), expected) << test.source << test.id;
    }
    // A snake with bonuses is faster and reaches food that is further away.
    arena::World world({.foodFactor = 0}, 1);
    // The second snake starts 500 points above the first one, so they swim side by side without
    // touching. With half as much speed again, it must gain more than 150 points in two seconds,
    // and its reach must be 1.5 times as long.
    for (const double percent : {0, 50}) {
        arena::Snake& snake = world.add("", 1);
        world.place(snake, {0, percent * 10}, 0, 0);
        snake.bonus = {percent, 0, percent};
    }
    const arena::Snake &slow = world.snakes()[0], &fast = world.snakes()[1];
    const double startDistance = slow.head.x - fast.head.x;
    for (int tick = 0; tick < 2 * arena::kTicksPerSecond; ++tick) world.tick();
    EXPECT_GT(fast.head.x - slow.head.x + startDistance, 150);
    EXPECT_NEAR(fast.reach() / slow.reach(), 1.5, 0.01);
}

// Bonuses of the skin, its theme and its potentials add up. Each revival sends the sum of all bonuses from revivals.
TEST(ArenaModes, CountsEachBonusOnce) {
    auto bonus = [](int id, int value) { return Json::list({{{"id", id}, {"val", value}}}); };
    const Json start{{"gameSkinAdd", bonus(1, 10)}, {"gameThemeAdd", bonus(1, 20)}, {"gamePotentialAdd", bonus(4, 40)}};
    arena::Match match(*arena::Mode::of(arena::endless), start, kRoster, silentGame, 4);
    EXPECT_EQ(match.player().length, 170);
    for (const int times : {1, 2}) {
        // The game sends sums, so the new values replace the old ones. The second call has twice
        // the numbers of the first, and the result must be twice as large; adding them to the old
        // bonus would give three times as much. 500 stands for a share of 0.05.
        match.setBonus({{"fuhuoAttr", Json::list({20 * times, 500 * times, 10 * times})}});
        const arena::Bonus& bonus = match.player().bonus;
        EXPECT_THAT((std::vector{bonus.reach, bonus.absorb, bonus.speedPercent}),
                    ElementsAre(20 * times, 0.05 * times, 10 * times));
    }
}

// In survival, beginners grow faster. A revival changes other bonuses only.
TEST(ArenaModes, BeginnersKeepTheirGrowthAfterARevival) {
    arena::Match match(*arena::Mode::of(arena::survival), {{"beginner", 1}}, kRoster, silentGame, 4);
    const double growth = match.player().bonus.growth;
    EXPECT_GT(growth, 0);
    // The call brings new values for reach, absorption and speed. `growth` is not among them and
    // has to survive it.
    match.setBonus({{"fuhuoAttr", Json::list({10, 0, 0})}});
    EXPECT_EQ(match.player().bonus.growth, growth);
}

TEST(ArenaModes, RanksThePlayerByLength) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), kRoster, silentGame, 4);
    double length = 100;
    for (arena::Snake& snake : match.localField()->world().snakes()) snake.length = length += 10;
    const int count = int(match.world().snakes().size());
    // The lengths grow by 10 from snake to snake. The player is 25 below the longest, so between
    // the third, 20 below, and the fourth, 30 below: place 4. If the player's own entry was among
    // the three longest, only two others remain ahead, and it is place 3.
    ownSnake(match).length = length - 25;
    EXPECT_EQ(match.rank(), match.player().id >= count - 3 ? 3 : 4);
}

TEST(ArenaModes, CirclesWinLandAndKillsWinMelees) {
    const Json start{{"fuhuoTimes", 1000}, {"winTarget", 2}, {"aiAutoAddConf", "1,4"}};
    arena::Match domination(*arena::Mode::of(arena::domination, kLand), start, kRoster, silentGame, 4);
    arena::SnakeAi ai(arena::Temper::timid, 1);
    double turned = 0;
    for (int tick = 0; tick < 60 * arena::kTicksPerSecond; ++tick) {
        // A copy, into which the computer player writes its direction; the match gets it through
        // `steer`. A new circle starts every 7 seconds. `turned` adds up the changes of the
        // heading, wrapped so that the jump from pi to -pi doesn't count, and more than 2 pi after
        // 150 ticks mean a whole circle.
        arena::Snake me = domination.player();
        if (tick % (7 * arena::kTicksPerSecond) == 0) ai.startCircle(me, true);
        ai.steer(domination.world(), me);
        domination.steer(me.targetHeading, false);
        domination.tick();
        turned += arena::wrapAngle(domination.player().heading - me.heading);
        if (tick == 150) {
            EXPECT_GT(turned, 2 * kPi) << "the computer must draw a whole circle";
        }
        if (domination.phase() == arena::Match::Phase::revivalOffered) domination.revive();
    }
    EXPECT_GT(domination.scoreOf(domination.player()), 0);

    arena::Match melee(*arena::Mode::of(arena::melee), start, kRoster, silentGame, 4);
    arena::World& world = melee.localField()->world();
    const size_t count = world.snakes().size();
    // `aiAutoAddConf` is "1,4": after 1 kill, 4 snakes are added. The victim is fetched in each
    // round, as the end of the list has moved by then. With a target of 2, the first kill leaves
    // the match running and the second ends it.
    for (const bool last : {false, true}) {
        arena::Snake& other = world.snakes().back();
        killNow(world, other, melee.player().id);
        melee.tick();
        EXPECT_GT(melee.player().furyTicks, 0);
        EXPECT_EQ(world.snakes().size(), count + 4) << "only the first kill brings more snakes";
        EXPECT_EQ(melee.phase() == arena::Match::Phase::ending, last) << "two kills win";
    }
}

TEST(ArenaModes, SurvivalBringsFireFoodBombsAndHelmets) {
    for (uint64_t seed = 1; seed < 5; ++seed) {
        arena::Match match(*arena::Mode::of(arena::survival), Json::object(), kRoster, silentGame, seed);
        ownSnake(match).deathless = true;
        int bombs = 0;
        // Plays on until the given second and returns the greatest number of strikes that were
        // under way at once. It also checks that each ring can be left in time: a radius of 150
        // needs more than 1.5 seconds. `bombs` grows in each tick in which a bomb is under way, so
        // it tells whether there were some, not how many.
        auto mostStrikesUntil = [&](double second) {
            size_t most = 0;
            for (; match.playedSeconds() < second; match.tick()) {
                most = std::max(most, match.world().strikes().size());
                for (const arena::Strike& strike : match.world().strikes()) {
                    const double seconds = double(strike.landingTick - strike.born) / arena::kTicksPerSecond;
                    EXPECT_LT(strike.radius / seconds, 100) << "a snake must have time to leave the ring";
                    bombs += strike.bomb;
                }
            }
            return most;
        };
        // The first 7 seconds must be quiet. Until second 27, fire has to fall, but no bombs. The
        // rest is played for the first seed alone; there, the clock jumps to the events, first to
        // the sweets after second 53, then to the second minute.
        EXPECT_EQ(mostStrikesUntil(7), 0u) << seed;
        EXPECT_GT(mostStrikesUntil(27), 0u) << seed;
        EXPECT_EQ(bombs, 0);
        if (seed > 1) continue;
        auto countFood = [&] {
            return std::ranges::count_if(match.world().food(), [](const arena::Food& food) { return food.value > 0; });
        };
        auto bestFood = [&] {
            double most = 0;
            for (const arena::Food& food : match.world().food())
                most = std::max(most, food.fromDeadSnake ? 0 : food.value);
            return most;
        };
        const auto countBefore = countFood();
        const double bestBefore = bestFood();
        match.localField()->playedTicks = 53 * arena::kTicksPerSecond;
        mostStrikesUntil(57);
        EXPECT_GT(countFood(), countBefore + 50) << "sweets must rain";
        EXPECT_GT(bestFood(), 2 * bestBefore) << "they must be worth more than usual food";
        match.localField()->playedTicks = 61 * arena::kTicksPerSecond;
        mostStrikesUntil(70);
        EXPECT_GT(bombs, 0) << "in the second minute";
        // Later, a helmet floats down near the player.
        arena::World& world = match.localField()->world();
        arena::Snake& me = ownSnake(match);
        const std::vector<arena::HelmetDrop>& drops = match.challenge()->helmetDrops;
        // The snake is held in the centre while the test waits, so that the distance of the helmet
        // can be measured from there. Afterwards it is put on the helmet again and again until
        // this has been taken.
        for (; match.playedSeconds() < 81 && drops.empty(); match.tick()) world.place(me, {}, 0, 0);
        ASSERT_FALSE(drops.empty());
        EXPECT_LT(drops.front().at.length(), 450);
        const int armourBefore = me.armour;
        for (int tick = 0; tick < 4 * arena::kTicksPerSecond && !drops.empty(); ++tick) {
            world.place(me, drops.front().at, 0);
            match.tick();
        }
        EXPECT_EQ(me.armour, armourBefore + 1);
    }
}

TEST(ArenaModes, StormBringsMoreFireThanRain) {
    arena::Match match(*arena::Mode::of(arena::survival), Json::object(), kRoster, silentGame, 4);
    ownSnake(match).deathless = true;
    auto strikesBetween = [&](double from, double to) {  // seconds of each minute
        int count = 0;
        for (const int minute : {0, 1, 2}) {
            match.localField()->playedTicks = int((minute * 60 + from) * arena::kTicksPerSecond);
            for (; match.playedSeconds() < minute * 60 + to; match.tick()) {
                // A strike is counted in the tick in which it was born, so it isn't counted twice.
                // The world has its own count of ticks, which goes on evenly when the test moves
                // the clock of the match.
                const int64_t now = match.world().ticks();
                count += int(std::ranges::count(match.world().strikes(), now, &arena::Strike::born));
            }
        }
        return count;
    };
    const int rain = strikesBetween(20, 31);
    EXPECT_GT(rain, 5);
    EXPECT_GT(strikesBetween(40.5, 51.5), 2 * rain);
    EXPECT_LE(strikesBetween(53, 59), 1) << "in the feast";
}

TEST(ArenaModes, PlayersOwnFireHitsHunters) {
    // The case without an item is the control: no strike may appear. With fire or a bomb, the
    // first tick after a hunter has come near must bring exactly one, which belongs to the player.
    // The first letter of the name tells the two apart.
    for (const char* item : {"", "fireBallNum", "bombNum"}) {
        const size_t expectedStrikes = *item ? 1 : 0;
        arena::Match match(*arena::Mode::of(arena::survival), {{item, 1}}, kRoster, silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& hunter = world.snakes().back();
        world.place(hunter, match.player().head + Vec2{200, 0}, 0);
        match.localField()->crowd().hunt(hunter.id, match.player().id, 9);
        match.tick();
        ASSERT_EQ(world.strikes().size(), expectedStrikes);
        for (const arena::Strike& strike : world.strikes()) {
            EXPECT_EQ(strike.owner, match.player().id);
            EXPECT_EQ(strike.bomb, *item == 'b');
        }
    }
}

TEST(ArenaModes, RevivalClearsStrikesAroundThePlayer) {
    arena::Match match(*arena::Mode::of(arena::survival), Json::object(), kRoster, silentGame, 4);
    match.die("");
    match.tick();
    // Lays 400 strikes in a spiral, from the centre to almost 1600 points, so that some are near
    // the place where the player revives, wherever that is. They would land after 9 seconds, so
    // within this test they can go only by being cleared.
    for (int i = 0; i < 400; ++i) match.localField()->world().addStrike(arena::unitVector(i) * (i * 4), 100, 9);
    match.revive();
    EXPECT_GT(match.world().strikes().size(), 100);
    for (const arena::Strike& strike : match.world().strikes())
        EXPECT_GT((strike.at - match.player().head).length(), 300);
}

TEST(ArenaModes, PlayerKeepsLandAfterADeath) {
    for (const bool byRival : {false, true}) {
        arena::Match match(*arena::Mode::of(arena::domination, kLand), {{"fuhuoTimes", 9}}, kRoster, silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = ownSnake(match);
        me.length = 1000;
        world.place(me, {200, 0}, 0, 0);
        for (int tick = 0; tick < 20 * arena::kTicksPerSecond && match.scoreOf(me) == 0; ++tick) {
            me.safeTicks = 9;
            match.steer(me.heading + 1, false);
            match.tick();
        }
        const double land = match.scoreOf(me);
        ASSERT_GT(land, 0);
        killNow(world, me, byRival ? world.snakes().back().id : arena::kNobody);
        match.tick();
        ASSERT_FALSE(me.alive);
        EXPECT_EQ(match.scoreOf(me), land);
        match.revive();
        match.tick();
        EXPECT_EQ(match.scoreOf(me), land);
    }
}

TEST(ArenaModes, KillerGetsTheLandOfARival) {
    arena::Match match(*arena::Mode::of(arena::domination, kLand), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    const int me = match.player().id;
    world.snakes()[size_t(me)].deathless = true;
    const std::vector<int>& owners = match.challenge()->land->owner;
    auto rival = owners.end();
    for (int tick = 0; tick < 90 * arena::kTicksPerSecond && rival == owners.end(); ++tick) {
        match.tick();
        // Takes a square that belongs to a computer player; negative owners are no snakes. These
        // players win land by themselves, so the test just waits for it, up to 90 seconds.
        rival = std::ranges::find_if(owners, [me](int owner) { return owner >= 0 && owner != me; });
    }
    ASSERT_NE(rival, owners.end());
    arena::Snake& loser = world.snakes()[size_t(*rival)];
    // The killer gets all the land: the squares of both before the death must be the player's
    // after it, not one more or less.
    const auto land = std::ranges::count(owners, me) + std::ranges::count(owners, loser.id);
    killNow(world, loser, me);
    match.tick();
    EXPECT_EQ(std::ranges::count(owners, me), land);
}

// Every player begins with a hidden helmet. It takes the first hit that counts, or vanishes after a while.
TEST(ArenaModes, ShowsOnlyHelmetsThatThePlayerHasBrought) {
    // The player has brought one helmet, and has the hidden one as well. A hit at 5 or at 20
    // seconds leaves the brought one. Of two hits at 20 and 30, the second takes it. At 45 the
    // hidden one has vanished, so a single hit costs the brought one. Without a hit, 1 is shown,
    // so the hidden one is not counted.
    for (const auto& [hits, shown] : {std::pair{std::vector{5}, 1}, {{20}, 1}, {{20, 30}, 0}, {{45}, 0}, {{}, 1}}) {
        arena::Match match(*arena::Mode::of(arena::survival), {{"helmetNum", 1}}, kRoster, silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = ownSnake(match);
        for (int second = 0; second < 50; ++second) {
            if (std::ranges::count(hits, second) > 0) world.kill(me);
            for (int tick = 0; tick < arena::kTicksPerSecond; ++tick) {
                me.safeTicks = 9;
                match.tick();
            }
        }
        EXPECT_TRUE(me.alive);
        EXPECT_EQ(match.helmets(), shown) << Json(hits).dump();
    }
}

// A line surrounds the land, on the map and on the field, for players who can't tell the colours apart.
TEST_F(ArenaTest, MarksThePlayersLand) {
    begin(arena::domination, {{"baping_mode", kLand}});
    arena::Match& match = view()->match();
    arena::World& world = match.localField()->world();
    arena::Snake& me = ownSnake(match);
    me.length = 1000;
    world.place(me, {200, 0}, 0, 0);
    down({200, 200});
    for (int tick = 0; tick < 1200 && match.scoreOf(me) == 0; ++tick) {
        me.safeTicks = 9;
        // The finger goes round the place where it came down, at a distance of 60 and by 0.03
        // radians each time, and the snake follows its direction. 1200 steps are more than five
        // turns.
        move(Vec2{200, 200} + arena::unitVector(tick * 0.03) * 60);
    }
    ticks(12);
    const double share = match.scoreOf(me);
    ASSERT_GT(share, 0);
    EXPECT_EQ(view()->find<Bar>("share/bar")->percent(), share);

    arena::Art art;
    const arena::ChallengeRenderer renderer(match, art);
    for (int row = 1; row <= 6; ++row) {
        const Node* line = view()->find("rank_" + std::to_string(row));
        const bool mine = line->find("mine")->visible();
        EXPECT_EQ(line->find("land/own")->visible(), mine);
        if (mine) {
            EXPECT_EQ(line->find("land/color")->tint(), renderer.landColor(me));
        }
    }
    constexpr int kSide = 800;
    Canvas canvas;
    canvas.clear({kSide, kSide});
    canvas.setState({{}, {0, 0, kSide, kSide}, 1, {}, false});
    renderer.drawMap(canvas, {kSide / 2, kSide / 2}, 0.5);
    Pixels shown(kSide, kSide);
    canvas.paint(shown);
    const arena::Land& land = *match.challenge()->land;
    int lines = 0;
    for (int row = 0; row < land.squaresPerSide; ++row) {
        for (int column = 1; column < land.squaresPerSide; ++column) {
            const int owner = land.owner[size_t(row * land.squaresPerSide + column)];
            const int left = land.owner[size_t(row * land.squaresPerSide + column) - 1];
            // The point on the left edge of the square: at a scale of 0.5, half a square is a
            // quarter of `kSquare`. A white line is expected there if exactly one of the two
            // neighbours belongs to the player. Edges between two rivals, or inside the player's
            // land, must not be white.
            const Vec2 at = land.middle(column, row) * 0.5 + Vec2{kSide / 2 - arena::Land::kSquare / 4, kSide / 2};
            const bool white = (shown.row(kSide - 1 - int(at.y))[int(at.x)] & 0xFFFFFF) == 0xFFFFFF;
            EXPECT_EQ(white, (owner == me.id) != (left == me.id)) << column << ", " << row;
            lines += white;
        }
    }
    EXPECT_GT(lines, 4);
}

// The winner can't die at the border, and has also won if the game is closed meanwhile.
TEST(ArenaModes, PlayerCannotLoseWhileTheScreenFills) {
    for (const bool closes : {false, true}) {
        Json result;
        const arena::GameCallbacks game{[&](int key, Json value) {
                                            if (key == arena::showFinish) result = std::move(value);
                                        },
                                        [](int) { return 0; },
                                        [](int, const std::string&) { return std::string("x"); }};
        arena::Match match(*arena::Mode::of(arena::domination, kLand), Json::object(), kRoster, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = ownSnake(match);
        me.length = 6000;  // long enough for a circle around most of the field
        world.place(me, {430, 0}, kPi / 2, 0);
        for (int tick = 0; tick < 20 * arena::kTicksPerSecond && match.phase() != arena::Match::Phase::finished;
             ++tick) {
            const double outwards = arena::headingOf(me.head);
            // Until the match is decided, the snake is protected and swims in a circle, a quarter
            // turn from the direction outwards. During the ending it loses its protection and
            // boosts straight to the border, which would be a death at other times. In the second
            // run, the game is also closed at that moment, and the result must still be a victory.
            if (!match.isEnding()) me.safeTicks = 9;
            else me.safeTicks = me.armour = 0;
            match.steer(match.isEnding() ? outwards : outwards + kPi / 2, match.isEnding());
            match.tick();
            EXPECT_TRUE(me.alive);
            if (closes && match.isEnding()) match.onLeaveDialog("close");
        }
        EXPECT_EQ(result["success"], true);
    }
}

TEST(ArenaModes, AnnouncesTheLastHundredsOfARace) {
    arena::Match match(*arena::Mode::of(arena::team), Json::object(), kRoster, silentGame, 4);
    match.endDressContest();
    std::vector<std::string> messages, leads;
    for (const auto& [sum, own] : {std::pair(3500, true),
                                   {3620, true},
                                   {3650, true},
                                   {3730, true},
                                   {3720, true},
                                   {3850, false},
                                   {3650, true},
                                   {3930, true}}) {
        // The sum is divided among the five snakes of a team, and snakes on the other side get 100
        // each. The messages fit a goal of 4000: at 3730, 270 are missing, which is within the
        // last 300; at 3850, the rivals are within 200; at 3930, the last 100 have begun. Falling
        // back to 3720 repeats nothing. The lead changes twice, at 3850 and in the step after it.
        for (arena::Snake& snake : match.localField()->world().snakes())
            snake.length = (snake.team == match.player().team) == own ? sum / 5.0 : 100;
        match.tick();
        for (const std::string& message : match.news) {
            const bool lead = message == arena::texts::kWeLead || message == arena::texts::kOvertaken;
            (lead ? leads : messages).push_back(message);
        }
    }
    EXPECT_THAT(messages, ElementsAre("最后冲刺！", "我们还差300！", "对手只差200！", "我们还差100！"));
    EXPECT_THAT(leads, ElementsAre("被反超了，加油！", "我们领先了！"));
}

// A helmet doesn't help, either.
TEST(ArenaModes, SnakesCannotPassThePipesWalls) {
    for (const char* direction : {"inwards", "outwards", "straight on"}) {
        arena::Match match(*arena::Mode::of(arena::domination, kPipe), {{"helmetNum", 5}}, kRoster, silentGame, 4);
        for (int tick = 0; tick < 12 * arena::kTicksPerSecond; ++tick) {
            const arena::Snake& me = match.player();
            if (*direction == 's') match.steer({}, false);
            else match.steer(arena::headingOf(*direction == 'i' ? -me.head : me.head), true);
            match.tick();
            // The walls form a spiral that gets `kTurnSpacing` further from the centre with each
            // turn. So `turns` is a whole number on a wall and ends in .5 halfway between two. The
            // difference from the nearest whole number, times the spacing, is the distance from
            // the wall, which must stay above 5 points even when the snake boosts against it.
            const double turns = me.head.length() / arena::Spiral::kTurnSpacing - arena::headingOf(me.head) / (2 * kPi);
            ASSERT_GT(std::abs(turns - std::round(turns)) * arena::Spiral::kTurnSpacing, 5)
                << direction << ", tick " << tick;
        }
        EXPECT_TRUE(match.player().alive);
        // A snake that had taken a short cut through a wall would have a higher score after these
        // twelve seconds.
        EXPECT_LT(match.scoreOf(match.player()), 20);
    }
}

// The score grows by single percents. A snake that dies beside the heart revives at the door of its chamber.
TEST(ArenaModes, PipeIsWonAtItsHeart) {
    arena::Match match(*arena::Mode::of(arena::domination, kPipe), {{"fuhuoTimes", 9}}, kRoster, silentGame, 4);
    arena::Snake& me = ownSnake(match);
    const arena::Spiral& spiral = *match.challenge()->spiral;
    int percent = 0, deaths = 0, ticksAt99 = 0;
    std::vector<std::string> messages;
    for (int tick = 0; tick < 200 * arena::kTicksPerSecond && match.phase() == arena::Match::Phase::playing; ++tick) {
        me.deathless = true;
        // Until the door is reached, the snake aims at the middle of the way, 0.3 radians ahead of
        // its furthest point; after that, it goes straight to the heart.
        const bool inside = spiral.reachedAngle <= spiral.doorAngle();
        match.steer(arena::headingOf((inside ? Vec2{} : arena::Spiral::pathAt(spiral.reachedAngle - 0.3)) - me.head),
                    false);
        match.tick();
        messages.insert(messages.end(), match.news.begin(), match.news.end());
        const int now = int(match.scoreOf(me));
        EXPECT_TRUE(now == percent || now == percent + 1) << percent << " to " << now;
        percent = now;
        ticksAt99 += percent == 99;
        // Five times, the snake dies within 160 points of the centre. The score is 99 then, and
        // the revival is at the door, so a death neither costs what has been reached nor brings
        // the last percent. The snake has to come to the heart for that and shows 99 for more than
        // two seconds in all.
        if (me.head.length() > 160 || deaths == 5) continue;
        ++deaths;
        match.die("");
        match.tick();
        EXPECT_EQ(match.scoreOf(me), 99);
        match.revive();
        EXPECT_LT((me.head - arena::Spiral::pathAt(spiral.doorAngle())).length(), 70);
    }
    EXPECT_THAT(messages, ElementsAre("前进到25%", "前进到50%", "前进到75%", "前进到90%"));
    EXPECT_EQ(deaths, 5);
    EXPECT_GT(ticksAt99, 2 * arena::kTicksPerSecond);
    EXPECT_EQ(match.phase(), arena::Match::Phase::ending);
    EXPECT_EQ(percent, 100);
    EXPECT_LT(me.head.length(), 110);
}

TEST(ArenaModes, LongSnakeRevivesInItsOwnTurnOfThePipe) {
    for (uint64_t seed = 1; seed < 7; ++seed) {
        arena::Match match(*arena::Mode::of(arena::domination, kPipe), {{"fuhuoTimes", 9}}, kRoster, silentGame, seed);
        // A long body needs much room, but the place for it must be in the turn where the snake
        // began. Further inwards, the score would jump, so less than 2 percent shows that it is
        // still there.
        ownSnake(match).length = 4000;
        match.die("");
        match.tick();
        match.revive();
        match.tick();
        EXPECT_TRUE(match.player().alive);
        EXPECT_LT(match.scoreOf(match.player()), 2) << seed;
    }
}

// The tiles of the glints neither overlap nor leave a gap, wherever the camera is.
TEST(ArenaScenery, GlintsHaveNoSeams) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), kRoster, silentGame, 4);
    const WritableTempFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
    // This place consists of one white tile. The pictures are reset after the files have been
    // written, so that the declarations in this folder are used, and once more at the end, so that
    // later tests don't meet them.
    Files::write(folder.path + "tables/places.json", R"({"bright": {"glints": "tile"}})");
    Files::write(folder.path + "pictures.json",
                 R"({"pictures": {"tile": {"size": [54, 44], "round": [0, 0, 54, 44], "fill": "#FFFFFF"}}})");
    Pictures::reset();
    const arena::Scenery scenery("bright");
    Atlas::waitUntilDrawn();
    const Size screen{300, 200};
    arena::Camera camera(match, screen);
    for (int tick = 0; tick < 10 * arena::kTicksPerSecond; ++tick) {
        match.steer(tick * 0.01, false);
        match.tick();
        camera.tick();
        const Pixels shown = painted(
            screen,
            [&](Canvas& canvas) {
                // The radius of 1e6 keeps the border out of the picture. If the pixels are all
                // equal to the first one, and that one isn't black, the tiles meet exactly: an
                // overlap or a gap would have another brightness. The slow turn of the snake moves
                // the camera in many directions.
                scenery.draw(canvas, camera, match.player(), 1e6, tick / double(arena::kTicksPerSecond));
            },
            camera.transform());
        ASSERT_GT(shown.data[0] & 0xFF, 0u);
        ASSERT_EQ(std::ranges::count(shown.data, shown.data[0]), shown.width * shown.height) << tick;
    }
    Pictures::reset();
}

// The ground fits places of each size, and the light is in its middle.
TEST(ArenaScenery, SingleGroundEndsAtTheBorder) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    const WritableTempFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
    Files::write(folder.path + "tables/places.json", R"({"whole": {"ground": "floor", "whole": true, "light": "lamp",
        "lightWide": 60, "outside": "#FFFFFF", "rim": "#00FF0000", "rimLine": "#00FF0000"}})");
    Files::write(folder.path + "pictures.json", R"({"pictures": {
        "floor": {"size": [200, 200], "draw": [{"round": [0, 0, 200, 200], "fill": "#00FF00"},
                                               {"circle": [100, 100, 50], "fill": "#0000FF"}]},
        "lamp": {"size": [20, 20], "round": [0, 0, 20, 20], "fill": "#FF0000"}}})");
    Pictures::reset();
    const arena::Scenery scenery("whole");
    Atlas::waitUntilDrawn();
    constexpr uint32_t kLamp = 0xFF0000, kInner = 0x0000FF, kOuter = 0x00FF00, kBeyond = 0xFFFFFF;
    const Size screen{300, 300};
    for (const double radius : {800.0, 2300.0}) {
        for (const double angle : {0.0, 0.8, kPi / 2, 2.6, -kPi / 2}) {
            const Vec2 direction = arena::unitVector(angle);
            // The lamp is 60 wide, so it ends at 30: red at 20, blue at 50. The floor is stretched
            // over the whole field, and its blue circle reaches half as far as the picture. The
            // change to green must thus come at half the radius, between 0.48 and 0.52 of it, in a
            // field of 800 as in one of 2300. The rim is transparent and hides nothing.
            for (const auto& [distance, color] : {std::pair(20.0, kLamp),
                                                  {50, kInner},
                                                  {radius * 0.48, kInner},
                                                  {radius * 0.52, kOuter},
                                                  {radius - 15, kOuter},
                                                  {radius + 10, kBeyond}}) {
                world.place(ownSnake(match), direction * (distance + 60), 0, 0);
                const arena::Camera camera(match, screen);
                const Pixels shown = painted(
                    screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), radius, 0); },
                    camera.transform());
                const Vec2 at = camera.toScreen(direction * distance);
                EXPECT_EQ(shown.row(int(screen.height - at.y))[int(at.x)] & 0xFFFFFF, color)
                    << distance << " of " << radius << ", towards " << angle;
            }
        }
    }
    Pictures::reset();
}

// The camera also shows more around a thicker snake.
TEST(ArenaCamera, FollowsThePlayer) {
    std::vector<double> zooms;
    for (const double length : {100, 9000}) {
        arena::Match match(*arena::Mode::of(arena::endless), Json::object(), kRoster, silentGame, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = ownSnake(match);
        me.length = length;
        me.deathless = true;
        arena::Camera camera(match, {1334, 750});
        for (int tick = 0; tick < 10 * arena::kTicksPerSecond; ++tick) {
            // After this jump the camera must not glide slowly across the field: the head has to
            // be within 200 pixels of the middle of the screen in this tick, too.
            if (tick == 300) world.place(me, -me.head, 0);  // it revives elsewhere
            match.steer(tick * 0.002, false);
            match.tick();
            camera.tick();
            EXPECT_LT((camera.toScreen(me.head) - Vec2{667, 375}).length(), 200) << tick;
        }
        zooms.push_back(camera.zoom());
    }
    EXPECT_GT(zooms[0], zooms[1] * 1.2);
}

TEST(ArenaScenery, DecorationsLieOnTheirSideOfTheBorder) {
    arena::Match match(*arena::Mode::of(arena::domination, kLand), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    // At the border, the screen shows both sides. White comes from the stones alone, as the
    // colours of the border are black, so white pixels can be counted by the side on which they
    // lie. More than 1000 are expected on the configured side, and not on the other.
    world.place(ownSnake(match), {world.radius(), 0}, 0, 0);
    const WritableTempFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
    Files::write(folder.path + "pictures.json",
                 R"({"pictures": {"stone": {"size": [40, 40], "round": [0, 0, 40, 40], "fill": "#FFFFFF"}}})");
    for (const bool outsideBorder : {false, true}) {
        Files::write(folder.path + "tables/places.json",
                     Json{{"full",
                           {{"things", Json::list({{{"pictures", Json::list({"stone"})},
                                                    {"every", 90},
                                                    {"size", Json::list({30, 40})},
                                                    {"beyond", outsideBorder}}})},
                            {"outside", "#000000"},
                            {"rim", "#000000"},
                            {"rimLine", "#000000"}}}}
                         .dump());
        Pictures::reset();
        const arena::Scenery scenery("full");
        Atlas::waitUntilDrawn();
        const Size screen{1334, 750};
        const arena::Camera camera(match, screen);
        const Pixels shown = painted(
            screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), world.radius(), 0); },
            camera.transform());
        int inside = 0, outside = 0;
        for (int y = 0; y < shown.height; ++y) {
            for (int x = 0; x < shown.width; ++x) {
                if ((shown.row(y)[x] & 0xFFFFFF) != 0xFFFFFF) continue;
                const double distance = camera.toWorld({x + 0.5, screen.height - y - 0.5}).length() - world.radius();
                ++(distance > 0 ? outside : inside);
            }
        }
        EXPECT_EQ(inside > 1000, !outsideBorder);
        EXPECT_EQ(outside > 1000, outsideBorder);
    }
    Pictures::reset();
}

// Decorations are upright, or their upper side points away from the middle of the world.
TEST(ArenaScenery, DecorationsAreTurnedAsConfigured) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), kRoster, silentGame, 4);
    arena::World& world = match.localField()->world();
    const WritableTempFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
    Files::write(
        folder.path + "pictures.json",
        R"({"pictures": {"flag": {"size": [40, 40], "round": [0, 0, 40, 40], "fill": ["#FF0000", "#0000FF"]}}})");
    const Size screen{1334, 750};
    for (const bool round : {false, true}) {
        Files::write(folder.path + "tables/places.json",
                     R"({"full": {"things": [{"pictures": ["flag"], "every": 200, "size": [40, 40], )" +
                         std::string(round ? R"("round": true)" : R"("turns": 0)") + "}]}}");
        Pictures::reset();
        const arena::Scenery scenery("full");
        Atlas::waitUntilDrawn();
        for (const Vec2 head : {Vec2{1200, 0}, {0, -1200}, {-800, 900}}) {
            world.place(ownSnake(match), head, 0, 0);
            const arena::Camera camera(match, screen);
            const Pixels shown = painted(
                screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), 1e6, 0); },
                camera.transform());
            int right = 0, wrong = 0;
            for (int y = 9; y < shown.height - 9; ++y) {
                for (int x = 9; x < shown.width - 9; ++x) {
                    // The flag goes from red at its top to blue at its bottom, so a step towards
                    // its upper side must find more red. For decorations around the middle, up is
                    // the direction away from the centre of the world; for the others, it is the
                    // top of the screen.
                    const Vec2 up = round ? arena::unitVector(arena::headingOf(camera.toWorld({double(x), 750.0 - y})))
                                          : Vec2{0, 1};
                    // Returns the share of red in percent, `steps` pixels above this one, or -1 if nothing is drawn
                    // there.
                    auto red = [&](int steps) {
                        const uint32_t pixel = shown.row(y - int(steps * up.y))[x + int(steps * up.x)];
                        const int red = pixel >> 16 & 0xFF, blue = pixel & 0xFF;
                        return red + blue > 100 ? 100 * red / (red + blue) : -1;
                    };
                    // Counts only points where both samples lie on a flag; too dim ones give -1.
                    // Where two flags meet, the samples can belong to different ones, so up to one
                    // in twenty may be wrong. The margin of 9 around the loops leaves room for the
                    // 8 pixels between the samples.
                    if (red(0) >= 0 && red(8) >= 0) ++(red(8) > red(0) ? right : wrong);
                }
            }
            EXPECT_GT(right, 5000);
            EXPECT_LT(wrong, right / 20) << head.x << ", " << head.y << (round ? ", around the middle" : ", upright");
        }
    }
    Pictures::reset();
}

// Wide screens show a small field from side to side.
TEST(ArenaScenery, BorderHasNoGaps) {
    arena::Match match(*arena::Mode::of(arena::domination, kLand), Json::object(), kRoster, silentGame, 4);
    const WritableTempFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
    Files::write(folder.path + "tables/places.json",
                 R"({"bare": {"outside": "#FFFFFF", "rim": "#FFFFFF", "rimLine": "#FFFFFF"}})");
    Pictures::reset();
    const arena::Scenery scenery("bare");
    const double radius = match.world().radius(), glow = 95;
    arena::World& world = match.localField()->world();
    for (const Size screen : {Size{1334, 750}, {1750, 750}, {1000, 1000}}) {
        for (int place = 0; place < 12; ++place) {
            // Twelve places from the centre almost to the border, each in another direction, so
            // that the border crosses the screen at different angles.
            const Vec2 head = arena::unitVector(place * 0.55) * (radius * place / 12);
            world.place(ownSnake(match), head, 0, 0);
            const arena::Camera camera(match, screen);
            const Pixels shown = painted(
                screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), radius, 0); },
                camera.transform());
            int wrong = 0;
            for (int y = 0; y < shown.height; ++y) {
                for (int x = 0; x < shown.width; ++x) {
                    const double distance = camera.toWorld({x + 0.5, screen.height - y - 0.5}).length() - radius;
                    const uint32_t light = shown.row(y)[x] & 0xFF;
                    // Outside, each pixel must be completely white; a darker one would be a gap
                    // between parts of the border. Inside, the glow of the rim may reach 95 points
                    // inwards, and beyond that there must be no light.
                    wrong += (distance > 0 && light < 0xFF) || (distance < -glow && light > 0);
                }
            }
            EXPECT_EQ(wrong, 0) << screen.width << " wide, at " << head.x << ", " << head.y;
        }
    }
    Pictures::reset();
}

// ARENA_SEEDS=100 plays a hundred matches.
TEST(ArenaWorld, StaysValidUnderRandomSteering) {
    const char* wanted = std::getenv("ARENA_SEEDS");
    // Three seeds are played unless the variable gives another number. `playMinute` itself checks
    // the snakes in each tick and names the seed and the tick of a failure; the two numbers here
    // show that enough has happened in the match.
    for (int seed = 1; seed <= (wanted ? std::atoi(wanted) : 3); ++seed) {
        const MinuteResult result = playMinute(uint64_t(seed));
        EXPECT_GT(result.bites, 100) << seed;
        EXPECT_GT(result.deaths, 0) << seed;
    }
}
