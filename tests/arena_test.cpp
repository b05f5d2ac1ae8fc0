// The arena: what it tells the game and when, and that its world holds together.
#include <gmock/gmock.h>

#include "engine/draw/Canvas.h"
#include "engine/draw/Pictures.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Events.h"
#include "engine/sound/Sound.h"
#include "engine/text/Text.h"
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
#include "native/DesktopNative.h"
#include "src/base/settings/ParMg.h"
#include "tests/disk.h"
#include "tests/harness.h"
#include "tests/on_stage.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
// One that hears nothing and answers anything, for tests of the world alone.
const arena::Game game{[](int, const Json&) {}, [](int) { return 0; },
                       [](int, const std::string&) { return std::string("x"); }};

// What a screen of this size shows of what is drawn.
Pixels painted(Size screen, const std::function<void(Canvas&)>& draw, const Transform& view = {}) {
    Canvas canvas;
    canvas.clear(screen);
    canvas.setState({view, {0, 0, screen.width, screen.height}, 1, {}, false});
    draw(canvas);
    Pixels shown(int(screen.width), int(screen.height));
    canvas.paint(shown);
    return shown;
}

// The native layer with a match in it, without a server, and what the game hears.
class ArenaTest : public OnStage {
protected:
    ArenaTest() {
        Random::seed(1);  // the same matches, whatever ran before
        Files::setSearchPaths({"res"});
        layer.useArena(&arena);
        layer.bind(
            {.onNativeEvent =
                 [this](int key, const std::string& value) {
                     heard.emplace_back(key, Json::parse(value));
                     if (onNotice) onNotice(key);
                 },
             .onNativeQueryInt = [this](int key,
                                        const std::string&) { return key == arena::checkVipState ? vipTime : 0; },
             .onNativeQueryText = [](int, const std::string& value) { return Json::parse(value)["str"].text(); }});
        panel->setName("FightPanel");
        layer.call(NativeCommand::setVibrator, "0");
    }
    ~ArenaTest() override { Stage::run(nullptr); }

    void begin(Json start) {
        start.set("accid", "7").set("skinID", 1).set("nick", "小明");
        layer.call(NativeCommand::enterFight, start.dump());
    }
    // A verb of the table below.
    void act(const std::string& what) {
        const size_t blank = what.find(' ');
        const std::string verb = what.substr(0, blank), rest = blank == std::string::npos ? "" : what.substr(blank + 1);
        if (std::isdigit(verb[0])) layer.call(std::stoi(verb), rest);
        else if (verb == "wait") ticks(int(std::stod(rest) * 60));
        else if (verb.starts_with("UPDATE_")) Events::dispatch(verb);
        else EXPECT_TRUE(arena.runTestCommand(verb, Json::parse(rest))) << what;
    }
    std::vector<int> keys() {
        std::vector<int> all;
        for (const auto& [key, value] : std::exchange(heard, {})) all.push_back(key);
        return all;
    }
    ArenaView* view() { return panel->find<ArenaView>("ArenaView"); }
    void watch(int count) {
        for (int i = 0; i < count; ++i) {
            ticks(1);
            const std::string& words = view()->find<Text>("say")->text();
            if (words.empty()) continue;
            if (read.empty() || read.back() != words) read.push_back(words), stood.push_back(0);
            ++stood.back();
        }
    }

    DesktopNative layer{[](const std::string&, int, WireEvents) { return nullptr; }};
    NativeArena arena{layer};
    Node* panel = root->add<Node>();
    std::vector<std::pair<int, Json>> heard;
    std::function<void(int)> onNotice;
    int64_t vipTime = 0;
    std::vector<std::string> read;  // while it was watched, and for how many ticks
    std::vector<int> stood;
};

// Steps of a match. After each, the notices that it brings within a second, with a field or two of the last one.
struct Step {
    const char* act;
    std::vector<int> notices;
    const char* last = "{}";
};
struct Road {
    const char* name;
    const char* start;
    std::vector<Step> steps;
    int64_t vipTime = 0;
};
void PrintTo(const Road& road, std::ostream* out) { *out << road.name; }

const Road kRoads[] = {
    {"Endless",
     R"({"fightModel":3,"fuhuoTimes":1,"vipAddFuhuoTimes":2,"wjSpecial_initCount":100})",
     {{"auto", {}},
      {"die", {1}, R"({"reviveCount":1})"},
      {"UPDATE_FUHUO", {}},
      {"UPDATE_FUHUO", {}},  // nobody is dead
      {"die", {1}, R"({"reviveCount":0})"},
      {"12020", {}},
      {"12019 {\"adTime\":300}", {}},
      {"12018 {\"fuhuoAttr\":[20,500,10],\"fuhuoType\":3}", {}},
      {"UPDATE_FUHUO", {}},
      {"die", {1}, R"({"reviveCount":1})"},
      {"UPDATE_FINISH", {5, 2}, R"({"kill":0,"haveDoneLuping":false,"gameTime":3})"},
      {"UPDATE_FINISH", {}},
      {"UPDATE_FUHUO", {}}}},
    {"EndlessWithVip",
     R"({"fightModel":3,"fuhuoTimes":1,"vipAddFuhuoTimes":2})",
     {{"die", {1}, R"({"reviveCount":3})"}, {"finish {\"len\":5000}", {5, 2}, R"({"len":5000})"}},
     -1},
    {"LeftAtOnce",
     R"({"fightModel":3,"fuhuoTimes":1})",
     {{"12025 ask", {}}, {"wait 5", {}}, {"12025 go", {5, 10}}, {"12025 go", {}}}},  // before there is anything to show
    {"LeftInTheMiddle",
     R"({"fightModel":3,"fuhuoTimes":1})",
     {{"auto", {}},
      {"wait 20", {}},
      {"12025 ask", {}},
      {"wait 30", {}},
      {"12025 stay", {}},
      {"12025 go", {5, 2}, R"({"gameTime":22})"}}},
    {"Survival",
     R"({"fightModel":4,"helmetNum":1})",
     {{"die", {1}, R"({"hitTime":3})"},
      {"12018 {\"fuhuoAttr\":{},\"fuhuoType\":0}", {}},
      {"UPDATE_FUHUO", {}},
      {"die", {1}},
      {"wait 20", {}},  // until the player decides: no time that was survived
      {"UPDATE_FINISH", {5, 2}, R"({"kill":0,"serviveTime":0})"}}},
    {"SurvivalAgainAndAgain",
     R"({"fightModel":4})",
     {{"die", {1}},
      {"UPDATE_FUHUO", {}},
      {"die", {1}},
      {"UPDATE_FUHUO", {}},
      {"die", {1}, R"({"kept":100})"},
      {"UPDATE_FUHUO", {}},
      {"die", {1}, R"({"kept":80})"}}},
    {"Melee",
     R"({"fightModel":6,"fuhuoTimes":3,"difficulty":2,"roomId":44,"winTarget":5,"aiIds":[8,9]})",
     {{"die", {1}, R"({"reviveCount":3})"},
      {"UPDATE_FINISH",
       {5, 2},
       R"({"success":false,"difficulty":2,"roomId":44,"kill":0,"sustain":[0,0,0,0,0,0,0,0]})"}}},
    {"Domination",
     R"({"fightModel":8,"fuhuoTimes":3,"baping_mode":1})",
     {{"die", {1}, R"({"reviveCount":3,"area":0})"}, {"UPDATE_FINISH", {5, 2}, R"({"success":false,"area":0})"}}},
    {"Team",
     R"({"fightModel":1,"roomId":5,"reConnect":false})",
     {{"wait 0", {12}},
      {"12016", {}},
      {"die {\"killer\":\"阿呆\"}", {1}, R"({"isOwn":false,"killName":"阿呆"})"},
      {"UPDATE_FUHUO", {}},  // not in this mode
      {"12018 {\"fuhuoAttr\":{},\"fuhuoType\":4}", {}},
      {"die", {1}, R"({"isOwn":true,"killName":"你撞到了边界"})"},
      {"12018 {\"fuhuoType\":4}", {}},
      {"auto", {}},
      {"wait 300", {5, 2}}}},
    {"Devour",
     R"({"fightModel":11,"roomId":"5","rankName":"","needGuide":false})",
     {{"wait 0", {12}},
      {"12009", {}},  // the contest's end gets lost with the connection
      {"die", {1}, R"({"isOwn":true,"killName":""})"},
      {"12018 {\"fuhuoType\":6}", {}},
      {"finish", {5, 2}}}},
    {"DevourGuide",
     R"({"fightModel":11,"needGuide":true})",
     {{"12016", {12}}, {"die", {}}, {"wait 1", {}}, {"done", {27}}, {"done", {}}}},
    {"NewPlayer",
     R"({"fightModel":3,"newPlayer":true})",
     {{"auto", {7}, R"({"step":0})"},
      {"wait 5", {}},
      {"12006", {7}, R"({"step":1})"},
      {"12006", {}},  // the task is not done yet
      {"done", {7}, R"({"step":1,"over":true})"},
      {"12006", {7}, R"({"step":2})"},
      {"done", {7}, R"({"step":2,"over":true})"},
      {"12006 -1", {}},
      {"wait 3", {}},
      {"12006 -2", {}},
      {"12006", {7}, R"({"step":3})"},
      {"done", {7}, R"({"step":3,"over":true})"},
      {"12006", {}},
      {"wait 9", {8}, R"({"isSelf":false})"},
      {"UPDATE_FUHUO", {7}, R"({"step":4})"},
      {"die", {}},  // the second one is not shown
      {"done", {7}, R"({"step":4,"over":true})"},
      {"wait 3", {7}, R"({"step":5})"},
      {"UPDATE_FINISH", {}}}},
    {"NewPlayerSkips",
     R"({"fightModel":3,"newPlayer":true})",
     {{"12006", {7, 7}, R"({"step":1})"},
      {"12006 -1", {}},
      {"12006 -2", {}},
      {"12006 5", {7}, R"({"step":5})"},
      {"wait 9", {}}}},
};

class ArenaRoads : public ArenaTest, public testing::WithParamInterface<Road> {};

struct Match60 {
    double sum = 0;
    int kills = 0, bites = 0, deaths = 0;
    bool operator==(const Match60&) const = default;
};

// A minute with a player who steers at random and comes back at once.
Match60 minute(uint64_t seed) {
    Match60 seen;
    arena::Game game{[](int, const Json&) {}, [](int) { return 0; },
                     [](int, const std::string&) { return std::string("x"); }};
    arena::Match match(*arena::Mode::of(arena::endless), {{"fuhuoTimes", 1000}}, {{1, 2}, {"a", "b"}, {}}, game, seed);
    arena::Chance hand(seed);
    for (int tick = 0; tick < 60 * arena::kTicksPerSecond; ++tick) {
        if (tick % 20 == 0) match.steer(hand.between(-kPi, kPi), hand.happens(0.2));
        match.tick();
        if (match.phase() == arena::Match::Phase::revivalOffered) match.revive();
        seen.bites += int(match.world().bites.size());
        seen.deaths += int(match.world().deaths.size());
        for (const arena::Snake& snake : match.world().snakes()) {
            const bool sound = std::isfinite(snake.head.x + snake.length) && snake.length > 0;
            if (!sound || (snake.alive && snake.head.length() > match.world().radius() + 20))
                ADD_FAILURE() << "seed " << seed << ", tick " << tick;
        }
    }
    for (const arena::Snake& snake : match.world().snakes())
        seen.sum += snake.head.x * snake.length, seen.kills += snake.kills;
    return seen;
}
}  // namespace

TEST(ArenaLessons, WhoFallsIntoTheFirstBlackHoleHasReadAllFour) {
    arena::Game game{[](int, const Json&) {}, [](int) { return 0; },
                     [](int, const std::string&) { return std::string("x"); }};
    arena::Match match(*arena::Mode::of(arena::devour), {{"needGuide", true}}, {{1, 2}, {"a", "b"}, {}}, game, 1);
    match.endDressContest();
    std::set<std::string> read;
    for (int tick = 0; tick < 60 * arena::kTicksPerSecond && match.phase() != arena::Match::Phase::finished; ++tick) {
        const Vec2 head = match.player().head;
        match.steer(std::atan2(-head.y, -head.x), false);
        match.tick();
        if (match.player().alive) read.insert(match.news.begin(), match.news.end());  // a fall has words of its own
    }
    using namespace arena::texts;
    for (const std::string& lesson : {kHolePulls, kBestSweets, kWeightWins, kLighter})
        EXPECT_TRUE(read.contains(lesson)) << lesson;
}

// Nobody reads it while dead, and a turn that wins nothing, as here beyond the land, is no circle.
TEST(ArenaLessons, WhoHasWonNoLandReadsHowItIsDone) {
    arena::Match match(*arena::Mode::of(arena::domination, 1), {{"fuhuoTimes", 9}}, {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    arena::Snake& me = world.snakes()[size_t(match.player().id)];
    std::vector<int> read;  // after so many seconds
    auto tick = [&] {
        match.tick();
        if (!std::ranges::count(match.news, arena::texts::kCircle)) return;
        EXPECT_TRUE(me.alive);
        read.push_back(int(match.playedSeconds()));
    };
    auto turnAt = [&](double away, double until) {
        me.length = 300;
        world.place(me, {away, 0}, 0, away);
        while (match.playedSeconds() < until) {
            me.safeTicks = 9;
            match.steer(me.heading + 1, false);
            tick();
        }
    };
    turnAt(740, 49.98);  // falls as the next is due
    EXPECT_EQ(match.scoreOf(me), 0);
    match.die("");
    for (int i = 0; i < 120; ++i) tick();
    match.revive();
    turnAt(740, 52);
    EXPECT_THAT(read, ElementsAre(10, 30, 50));
    turnAt(200, 100);
    EXPECT_GT(match.scoreOf(me), 0);
    EXPECT_EQ(read.size(), 3u);
}

// Each thing that a mode brings is announced, once.
TEST(ArenaLessons, WhatComesIsSaidBefore) {
    using namespace arena::texts;
    struct Case {
        arena::ModeId mode;
        int variant;
        Json start;
        double at;  // seconds
        std::vector<std::string> said;
        std::function<void(arena::Match&, arena::Snake&)> sets = {};
    };
    for (const Case& c :
         {Case{arena::survival, 0, {}, 36.5, {kStormComes}},
          {arena::survival, 0, {}, 48.5, {kFeastComes}},
          {arena::survival, 0, {{"openGuide", true}}, 0, {kLeaveRing}},
          {arena::survival,
           0,
           {},
           20,
           {kHelmet},
           [](arena::Match&match, arena::Snake&me) {
               const_cast<arena::Challenge*>(match.challenge())->helmetDrops.push_back({me.head, 0, 0});
           }},
          {arena::team, 0, {}, 59.5, {kDragonComes}},
          {arena::devour, 0, {}, 90, {kTon}, [](arena::Match&, arena::Snake&me) { me.length = 1001; }}}) {
        arena::Match match(*arena::Mode::of(c.mode, c.variant), c.start, {{1, 2}, {"a"}, {}}, game, 4);
        match.endDressContest();
        arena::Snake& me = match.localField()->world().snakes()[size_t(match.player().id)];
        match.localField()->playedTicks = int(c.at * arena::kTicksPerSecond);
        if (c.sets) c.sets(match, me);
        std::vector<std::string> said;
        for (int tick = 0; tick < 3 * arena::kTicksPerSecond; ++tick) {
            me.deathless = true;
            match.tick();
            said.insert(said.end(), match.news.begin(), match.news.end());
        }
        EXPECT_EQ(said, c.said) << c.mode << ", " << c.at;
    }
}

TEST(ArenaLessons, HalfOfTheLandIsPraisedOnce) {
    arena::Match match(*arena::Mode::of(arena::domination, 1), {{"fuhuoTimes", 9}}, {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    arena::Snake& me = world.snakes()[size_t(match.player().id)];
    auto& land = const_cast<arena::Land&>(*match.challenge()->land);
    for (int& owner : land.owner) {  // far from where it circles then
        if (match.scoreOf(me) < 49 && owner != arena::Land::outside) owner = me.id;
    }
    std::vector<std::string> read;
    int circles = 0;
    for (int place = 0; place < 4; ++place) {
        me.length = 1000;
        world.place(me, {place * 100.0, 300}, 0, 0);
        for (int tick = 0; tick < 5 * arena::kTicksPerSecond; ++tick) {
            me.safeTicks = 9;
            match.steer(me.heading + 1, false);
            const double had = match.scoreOf(me);
            match.tick();
            std::ranges::copy_if(match.news, std::back_inserter(read),
                                 [](const std::string& words) { return words.starts_with(arena::texts::kLandOwned); });
            for (const std::string& words : match.news) {
                if (!words.starts_with(arena::texts::kLandGained)) continue;
                EXPECT_EQ(words, "圈地+" + Json(match.scoreOf(me) - had).text() + "%");
                ++circles;
            }
        }
    }
    EXPECT_GT(match.scoreOf(me), 52);
    EXPECT_GT(circles, 1);
    EXPECT_THAT(read, ElementsAre(arena::texts::kLandOwned + "50%！"));
}

TEST_P(ArenaRoads, TellsTheGameInOrder) {
    vipTime = GetParam().vipTime;
    begin(Json::parse(GetParam().start));
    ASSERT_TRUE(view());
    EXPECT_THAT(heard, IsEmpty()) << "inside the command";
    for (const Step& step : GetParam().steps) {
        const size_t before = heard.size();
        if (std::string(step.act).find("wait") != 0) {
            act(step.act);
            EXPECT_EQ(heard.size(), before) << "inside " << step.act;
        } else {
            act(step.act);
        }
        ticks(50);
        const Json last = heard.empty() ? Json() : heard.back().second;
        EXPECT_EQ(keys(), step.notices) << step.act;
        const Json wanted = Json::parse(step.last);
        for (const auto& [name, value] : wanted.members())
            EXPECT_EQ(last[name].dump(), value.dump()) << step.act << ": " << name;
    }
}
INSTANTIATE_TEST_SUITE_P(Modes, ArenaRoads, testing::ValuesIn(kRoads),
                         [](const auto& road) { return road.param.name; });

// One sees who it was before the game offers a revival, unless one is in a hurry. Where time goes on meanwhile, it does so
// at once.
TEST_F(ArenaTest, OffersOneRevivalAfterEachFall) {
    constexpr int kAtOnce = 2, kSeen = 43, kDoes = 10;  // ticks
    struct Fall {
        const char* start;
        const char* does = "";  // the player, a moment later
        int offered = kSeen, offers = 1;
    };
    const Fall falls[] = {{R"({"fightModel":3})"},
                          {R"({"fightModel":4})"},
                          {R"({"fightModel":6})"},
                          {R"({"fightModel":8,"baping_mode":1})"},
                          {R"({"fightModel":8,"baping_mode":2})"},
                          {R"({"fightModel":1})", "", kAtOnce},
                          {R"({"fightModel":11})", "", kAtOnce},
                          {R"({"fightModel":3})", "press", kDoes + kAtOnce},
                          {R"({"fightModel":3})", "12025 ask", 0},  // until the question is answered
                          {R"({"fightModel":3})", "12025 go", 0, 0},
                          {R"({"fightModel":3})", "finish", 0, 0}};
    Input::setMultiTouch(true);
    for (const Fall& fall : falls) {
        begin(Json::parse(fall.start));
        act("12016");
        down({200, 200});  // and holds on, which is no new press
        heard.clear();
        int offered = 0, offers = 0;
        auto pass = [&](const std::string& does) {
            for (int tick = 1; tick <= 200; ++tick) {
                ticks(1);
                if (tick == kDoes && !does.empty())
                    does == "press" ? Input::touch(1, TouchPhase::began, {900, 500}) : act(does);
                for (const int key : keys())
                    if (key == arena::showFuHuo) offered = tick, ++offers;
            }
        };
        act("die");
        pass(fall.does);
        EXPECT_NEAR(offered, fall.offered, 1) << fall.start << fall.does;
        pass("12025 stay");
        EXPECT_EQ(offers, fall.offers) << fall.start << fall.does;
        up({900, 500}, 1), up({200, 200});
    }
    Input::setMultiTouch(false);
}

// What it comes to is told at once, and the results once one has seen how it was decided; sooner, if one is in a hurry.
TEST_F(ArenaTest, ADecidedMatchIsSeenToItsEnd) {
    constexpr int kSeen = 97, kSoon = 10, kLater = 40;  // ticks
    const std::string melee = R"({"fightModel":6,"winTarget":3})", pipe = R"({"fightModel":8,"baping_mode":2})",
                      team = R"({"fightModel":1})", hole = R"({"fightModel":11})";
    struct End {
        std::string start, how, word;
        std::string does = "";  // the player, so many ticks later
        int at = kSoon, results = kSeen;
    };
    const End ends[] = {{melee, "kill", "3杀达成！"},
                        {pipe, "arrive", "到达终点！"},
                        {team, "win", "冲线！"},
                        {team, "lose", "对手冲线了"},
                        {team, "time", "时间到！"},
                        {hole, "time", "时间到！"},
                        {melee, "kill", "3杀达成！", "tap"},  // that was meant for the match
                        {melee, "kill", "3杀达成！", "tap", kLater, kLater + 1},
                        {melee, "kill", "3杀达成！", "leave", kSoon, kSoon + 1},
                        {hole, "time", "时间到！", "leave", kSoon, kSoon + 1},
                        {melee, "kill", "3杀达成！", "12025 close", kSoon, kSoon + 1},
                        {melee, "kill", "3杀达成！", "finish", kSoon, kSoon + 1}};
    for (const End& end : ends) {
        SCOPED_TRACE(end.start + end.how + end.does + std::to_string(end.at));
        begin(Json::parse(end.start));
        act("12016");
        ticks(5);
        arena::Match& match = view()->match();
        arena::Field& field = *match.localField();
        arena::Snake& me = field.snakeOf(field.players().front());
        if (end.how == "kill") {
            me.kills = 2;
            arena::Snake& other = field.world().snakes().back();
            other.safeTicks = other.armour = 0;
            field.world().kill(other, me.id);
        }
        if (end.how == "arrive") field.world().place(me, {100, 0}, 0, 0);
        if (end.how == "time") field.playedTicks = match.mode().matchSeconds * arena::kTicksPerSecond - 1;
        for (arena::Snake& snake : field.world().snakes()) {
            if (end.how == "win" || end.how == "lose")  // by the next team: one is second
                snake.length = snake.team == (end.how == "win" ? me.team : me.team % 3 + 1) ? 900 : 100;
            if (end.how == "lose" && snake.team == me.team) snake.length = 200;
        }
        heard.clear();
        ticks(1);
        EXPECT_EQ(match.phase(), arena::Match::Phase::ending);
        EXPECT_EQ(view()->find<Text>("word")->text(), end.word);
        const uint32_t before = field.hash();
        const double length = match.player().length;
        std::map<int, int> told;
        for (int tick = 1; tick <= 2 * kSeen; ++tick) {
            for (const int key : keys()) {
                if (key == arena::VibratorOneShot || key == arena::dldKillLog) continue;
                EXPECT_TRUE(told.emplace(key, tick).second) << key;
            }
            if (tick == end.at && !end.does.empty()) {
                const bool taps = end.does == "tap", leaves = end.does == "leave";
                const Vec2 at = leaves ? view()->find("btn_leave")->worldPoint({20, 20}) : Vec2{900, 500};
                taps || leaves ? (down(at), up(at)) : act(end.does);
            }
            ticks(1);
        }
        EXPECT_LE(told[arena::gameLog], 2);
        EXPECT_NEAR(told[arena::showFinish], end.results, 1);
        EXPECT_EQ(field.hash(), before) << "nothing counts any more";
        EXPECT_EQ(match.player().length, length);
    }
}

TEST_F(ArenaTest, KillsInARowEndWithTheirTime) {
    begin({{"fightModel", 6}, {"winTarget", 9}, {"fuhuoTimes", 1}});
    arena::World& world = view()->match().localField()->world();
    int next = int(world.snakes().size());
    for (const int row : {1, 2}) {
        for (int i = 0; i < row; ++i) {
            arena::Snake& other = world.snakes()[size_t(--next)];
            other.safeTicks = other.armour = 0;
            world.kill(other, view()->match().player().id);
            ticks(10);
        }
        for (int second = 0; second < 5; ++second) {
            world.snakes()[size_t(view()->match().player().id)].safeTicks = 200;
            ticks(60);
        }
    }
    world.snakes()[2].kills = 7;
    world.snakes()[2].name = "阿呆";
    act("die");
    ticks(60);
    act("UPDATE_FINISH");
    ticks(5);
    const Json result = heard.back().second;
    EXPECT_EQ(result["sustain"].dump(), "[1,1,0,0,0,0,0,0]");
    EXPECT_EQ(result["firstName"], "阿呆");
    EXPECT_EQ(result["isOwn"], false);
}

TEST_F(ArenaTest, NothingButAFallCoversTheLastSeconds) {
    begin(Json::parse(R"({"fightModel":1})"));
    act("12016");
    arena::Match& match = view()->match();
    arena::Field& field = *match.localField();
    field.playedTicks = int(match.mode().matchSeconds - 2.5) * arena::kTicksPerSecond;
    field.snakeOf(field.players().front()).length = 600;  // worth a praise, and a lead
    ticks(15);
    arena::Snake& other = field.world().snakes().back();
    other.safeTicks = other.armour = 0;
    field.world().kill(other, match.player().id);
    ticks(15);
    EXPECT_EQ(match.player().kills, 1);
    EXPECT_EQ(view()->find<Text>("word")->text(), "3");
    EXPECT_GT(view()->find("word")->opacity(), 0);
    EXPECT_EQ(view()->find("say")->opacity(), 0);
    act("die");
    ticks(2);
    EXPECT_EQ(view()->find("word")->opacity(), 0);
    EXPECT_GT(view()->find("say")->opacity(), 0);
}

// Nobody is shown the field behind an offer, and nothing can be paid for any more.
TEST_F(ArenaTest, TimeThatRunsOutBehindAnOfferLeadsToTheResults) {
    for (const char* start : {R"({"fightModel":1})", R"({"fightModel":11})"}) {
        begin(Json::parse(start));
        act("12016");
        act("die");
        ticks(5);
        view()->match().localField()->playedTicks = view()->match().mode().matchSeconds * arena::kTicksPerSecond - 1;
        heard.clear();
        ticks(3);
        EXPECT_THAT(keys(), ElementsAre(arena::gameLog, arena::showFinish));
    }
}

// It would stand half behind the offer; and who is back reads only what is new.
TEST_F(ArenaTest, NobodyIsToldNewsBehindAnOffer) {
    begin({{"fightModel", 11}});
    act("12016");
    act("die");
    act("wait 1");
    arena::Match& match = view()->match();
    arena::Field& field = *match.localField();
    const Node* said = view()->find("say");
    field.playedTicks = (match.mode().matchSeconds - 20) * arena::kTicksPerSecond;
    ticks(3);
    EXPECT_EQ(said->opacity(), 0);
    act("12018 {\"fuhuoAttr\":{},\"fuhuoType\":6}");
    ticks(3);
    EXPECT_TRUE(match.player().alive);
    EXPECT_EQ(said->opacity(), 0);
    field.snakeOf(field.players().front()).length = 1e5;
    ticks(3);
    EXPECT_GT(said->opacity(), 0);
}

// Of several kills the last one is told, with their number; praise comes when nothing else is said.
TEST_F(ArenaTest, NewsIsReadBeforeTheNextKill) {
    for (const bool falls : {false, true}) {
        begin({{"fightModel", 11}});
        act("12016");
        arena::Match& match = view()->match();
        arena::Field& field = *match.localField();
        arena::Snake& me = field.snakeOf(field.players().front());
        me.length = 300;  // the first of all
        me.deathless = true;
        field.playedTicks = (match.mode().matchSeconds - 20) * arena::kTicksPerSecond;
        read.clear(), stood.clear();
        watch(5);
        std::string last;
        for (size_t one : {20, 21}) {
            arena::Snake& other = field.world().snakes()[one];
            other.safeTicks = other.armour = 0;
            last = other.name;
            field.world().kill(other, me.id);
            watch(5);
        }
        EXPECT_THAT(read, ElementsAre(arena::texts::kLastFeast));
        if (falls) {
            act("die");
            watch(5);
            act("12018 {\"fuhuoAttr\":{},\"fuhuoType\":6}");
            watch(120);
            for (const std::string& words : read) EXPECT_EQ(words.find("击败"), std::string::npos) << words;
            continue;
        }
        watch(200);
        ASSERT_THAT(
            read, ElementsAre(arena::texts::kLastFeast, testing::StartsWith("2连杀！  击败 " + last), "登上第一名！"));
        EXPECT_NEAR(stood[0], arena::kTicksPerSecond, 1);
        EXPECT_GT(stood[1], arena::kTicksPerSecond);
    }
}

// Among ten, the first ten are all of them.
TEST_F(ArenaTest, NobodyIsPraisedForBeingLast) {
    struct Case {
        bool few;
        size_t place;
        std::string praise;
    };
    for (const auto& [few, place, praise] :
         {Case{true, 10, ""}, {true, 4, ""}, {true, 3, "进入前3名"}, {false, 11, ""}, {false, 10, "进入前10名"}}) {
        begin({{"fightModel", 11}, {"needGuide", few}});
        act("12016");
        arena::Match& match = view()->match();
        arena::Field& field = *match.localField();
        size_t other = 0;
        for (arena::Snake& snake : field.world().snakes()) {
            snake.deathless = true;
            if (snake.id != match.player().id) snake.length = ++other < place ? 900 : 100;
        }
        field.snakeOf(field.players().front()).length = 400;
        field.playedTicks = 16 * arena::kTicksPerSecond;
        read.clear();
        watch(200);
        std::erase_if(read, [](const std::string& words) { return !words.starts_with("进入"); });
        EXPECT_EQ(read, praise.empty() ? std::vector<std::string>() : std::vector{praise}) << few << ", " << place;
    }
}

TEST_F(ArenaTest, EachPraiseIsReadOnItsOwn) {
    begin({{"fightModel", 3}, {"toadyBest", {{"len", 300}}}});
    arena::Field& field = *view()->match().localField();
    for (arena::Snake& snake : field.world().snakes()) snake.deathless = true;
    field.snakeOf(field.players().front()).length = 4100;
    field.playedTicks = 16 * arena::kTicksPerSecond;
    watch(400);
    EXPECT_THAT(read, ElementsAre("超越今日最佳！", "长度突破4000！", "登上第一名！"));
}

// Who comes back may boost length away, or be left with less of it.
TEST_F(ArenaTest, ARevivalTakesNothingFromWhatWasReached) {
    for (const auto& [mode, field] : {std::pair{arena::survival, "score"}, std::pair{arena::endless, "len"}}) {
        begin({{"fightModel", int(mode)}, {"fuhuoTimes", 9}});
        auto own = [this]() -> arena::Snake& {
            arena::Field& alone = *view()->match().localField();
            return alone.snakeOf(alone.players().front());
        };
        auto falls = [&](double length) {
            own().length = length;
            act("die");
            ticks(60);
            return heard.back().second[field].integer();
        };
        const int64_t first = falls(900);  // and what it has just eaten
        EXPECT_GE(first, 900);
        act("UPDATE_FUHUO");
        EXPECT_EQ(falls(834), first);
        act("UPDATE_FUHUO");
        const int64_t longest = falls(990);
        EXPECT_GE(longest, 990);
        act("UPDATE_FUHUO");
        own().length = 70;
        act("12025 go");  // in the middle of a life
        ticks(20);
        EXPECT_EQ(heard.back().first, arena::showFinish);
        EXPECT_EQ(heard.back().second[field].integer(), longest);
    }
}

// What one reads of a match: who is how long, who was beaten, and by whom or what one has fallen.
TEST_F(ArenaTest, TheFiguresTellWhatHappens) {
    begin({{"fightModel", 3}, {"fuhuoTimes", 9}});
    arena::Match& match = view()->match();
    arena::World& world = match.localField()->world();
    arena::Snake& me = world.snakes()[size_t(match.player().id)];
    arena::Snake& other = world.snakes().back();
    auto beats = [&](arena::Snake& winner, arena::Snake& loser) {
        loser.safeTicks = loser.armour = 0;
        world.kill(loser, winner.id);
        ticks(15);
    };
    auto text = [&](const std::string& name) { return view()->find<Text>(name)->text(); };
    for (arena::Snake& snake : world.snakes()) snake.length = snake.id == me.id ? 100 : 900;
    ticks(15);
    EXPECT_EQ(text("rank_6/name"), "小明");  // who is further behind takes the last row
    EXPECT_EQ(text("rank_6/place"), std::to_string(match.rank()));
    EXPECT_GT(match.rank(), 6);
    me.length = 5000, other.length = 6000;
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
    bool named = false;  // above its head
    for (const auto& layer : view()->children()) {
        for (const auto& child : layer->children()) {
            const Text* words = dynamic_cast<const Text*>(child.get());
            named |= words && words->visible() && words->text() == name;
        }
    }
    EXPECT_TRUE(named);
    beats(me, other);
    EXPECT_EQ(text("kills"), "1");
    EXPECT_EQ(text("say"), "击败 " + name);
    arena::Snake& third = world.snakes()[world.snakes().size() - 2];
    beats(third, me);
    EXPECT_EQ(text("say"), "你撞上了 " + third.name);
    act("UPDATE_FUHUO");
    act("die");
    ticks(15);
    EXPECT_EQ(text("say"), "你撞到了边界");
    for (const bool inHole : {true, false}) {
        begin({{"fightModel", inHole ? 11 : 4}});
        act("12016");
        arena::Field& field = *view()->match().localField();
        arena::Snake& fallen = field.snakeOf(field.players().front());
        if (inHole) field.world().place(fallen, {}, 0, 0);
        else field.world().strike(fallen.head, 300, 0.05);
        fallen.safeTicks = fallen.armour = 0;
        ticks(5);
        EXPECT_EQ(text("say"), inHole ? "你掉进了黑洞" : "你被火球砸中了");
    }
}

// What a kill brings, how many are missing, and what a shield was good for.
TEST_F(ArenaTest, AKillAndAShieldTellWhatTheyWereWorth) {
    auto text = [&] { return view()->find<Text>("say")->text(); };
    struct Case {
        const char* start;
        double length;  // of the loser
        std::string words;
        double gain = 0;
    };
    for (const Case& c : {Case{R"({"fightModel":11})", 1000, "  击杀吸收+300", 300},
                          {R"({"fightModel":6,"winTarget":5})", 100, "  还差3个！"},
                          {R"({"fightModel":6,"winTarget":9})", 100, ""}}) {
        begin(Json::parse(c.start));
        act("12016");
        arena::World& world = view()->match().localField()->world();
        arena::Snake &me = world.snakes()[size_t(view()->match().player().id)], &other = world.snakes().back();
        me.kills = 1, me.deathless = true, me.length = 500;
        other.length = c.length, other.safeTicks = other.armour = 0;
        world.kill(other, me.id);
        ticks(2);
        EXPECT_EQ(text(), "击败 " + other.name + c.words);
        EXPECT_NEAR(me.length, 500 + c.gain, 20);
    }
    for (const bool atBorder : {false, true}) {
        begin({{"fightModel", 4}, {"helmetNum", 1}});
        arena::World& world = view()->match().localField()->world();
        arena::Snake& me = world.snakes()[size_t(view()->match().player().id)];
        world.place(me, {atBorder ? world.radius() - 20 : 0, 0}, 0, 0);
        me.safeTicks = 0;
        world.kill(me);
        ticks(2);
        EXPECT_TRUE(me.alive);
        EXPECT_EQ(text(), atBorder ? "护盾救了你，小心边界！" : "护盾挡下了一击！");
    }
}

// The ring of a strike before it falls, and the walls of the pipe.
TEST_F(ArenaTest, WhatKillsIsSeen) {
    constexpr Size kScreen{1334, 750};
    for (const bool pipe : {false, true}) {
        arena::Match match(*arena::Mode::of(pipe ? arena::domination : arena::survival, 2), Json::object(),
                           {{1, 2}, {"a"}, {}}, game, 4);
        arena::Art art;
        const arena::ChallengeRenderer marks(match, art);
        const arena::Camera camera(match, kScreen);
        auto drawn = [&] {
            const Pixels shown = painted(
                kScreen, [&](Canvas& canvas) { marks.drawGround(canvas, camera, 0); }, camera.transform());
            return shown;
        };
        auto at = [&](Pixels& shown, Vec2 place) {
            const Vec2 point = camera.toScreen(place);
            return shown.row(int(kScreen.height - point.y))[int(point.x)];
        };
        drawn();
        Atlas::waitUntilDrawn();
        Pixels before = drawn();
        if (!pipe) {
            const Vec2 strike = match.player().head + Vec2{200, 0};
            match.localField()->world().strike(strike, 150, 1);
            match.tick();
            Pixels after = drawn();
            EXPECT_NE(at(after, strike), at(before, strike));
            continue;
        }
        int walls = 0;
        for (double angle = match.challenge()->spiral->inner;
             angle < match.mode().radius / arena::Spiral::kTurnSpacing * 2 * kPi - 0.2; angle += 0.05) {
            const Vec2 wall = arena::Spiral::wallAt(angle), beside = arena::Spiral::pathAt(angle);
            if (!camera.sees(wall, -40) || !camera.sees(beside, -40)) continue;
            ++walls;
            EXPECT_NE(at(before, wall), at(before, beside)) << angle;
        }
        EXPECT_GT(walls, 5);
        int inwards = 0, outwards = 0;  // of the arrows on the way, whose tips lie ahead of their wings
        for (double angle = match.challenge()->spiral->doorAngle(); angle < match.challenge()->spiral->reachedAngle;
             angle += 0.002) {
            const Vec2 middle = arena::Spiral::pathAt(angle), aside = arena::towards(angle) * 20;
            const Vec2 ahead = arena::towards(angle - kPi / 2) * 20;
            if (!camera.sees(middle, -80) || !(at(before, middle + aside) & 0xFFFFFF)) continue;
            inwards += (at(before, middle + ahead) & 0xFFFFFF) != 0;
            outwards += (at(before, middle - ahead) & 0xFFFFFF) != 0;
        }
        EXPECT_GT(inwards, 2 * outwards);
        Canvas canvas;
        canvas.clear({100, 100});
        marks.drawMap(canvas, {50, 50}, 0.02);
        Pixels map(100, 100);
        canvas.paint(map);
        EXPECT_NE(map.row(50)[50], map.row(50)[80]) << "the heart, which one has to reach";
    }
}

// One who moves sees them pass by, each part as it was.
TEST_F(ArenaTest, TheWallsOfThePipeStayInTheirPlaces) {
    constexpr Size kScreen{1334, 750};
    arena::Match match(*arena::Mode::of(arena::domination, 2), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    arena::Art art;
    const arena::ChallengeRenderer marks(match, art);
    auto seenFrom = [&](Vec2 at) {
        world.place(world.snakes()[size_t(match.player().id)], at, 0, 0);
        const arena::Camera camera(match, kScreen);
        return painted(
            kScreen, [&](Canvas& canvas) { marks.drawGround(canvas, camera, 0); }, camera.transform());
    };
    const double zoom = arena::Camera(match, kScreen).zoom();
    seenFrom({});
    Atlas::waitUntilDrawn();
    for (const Vec2 at : {Vec2{300, 100}, {-1200, 500}, {200, 1700}}) {
        Pixels here = seenFrom(at);
        for (const auto& [right, up] : {std::pair(7, 0), {0, 31}, {-400, 150}}) {  // pixels
            Pixels there = seenFrom(at + Vec2{right / zoom, up / zoom});
            int shown = 0, other = 0;
            for (int y = std::max(0, -up); y < here.height - std::max(0, up); ++y) {
                for (int x = std::max(0, right); x < here.width + std::min(0, right); ++x) {
                    const uint32_t before = here.row(y)[x], now = there.row(y + up)[x - right];
                    shown += (before & 0xFFFFFF) != 0;
                    for (const int channel : {0, 8, 16})
                        other += std::abs(int(before >> channel & 0xFF) - int(now >> channel & 0xFF)) > 24;
                }
            }
            EXPECT_GT(shown, 10'000);
            EXPECT_LT(other, shown / 1000) << at.x << ", " << at.y << ": " << right << ", " << up;
        }
    }
}

// Each of them changes the picture, and in its place.
TEST_F(ArenaTest, SnakesFoodAndSignsAreSeen) {
    constexpr Size kScreen{700, 400};
    arena::Match match(*arena::Mode::of(arena::survival), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    for (int tick = 0; tick < 30; ++tick) match.tick();  // until food lies still
    for (arena::Snake& snake : world.snakes()) snake.alive = false;
    arena::Snake &me = world.snakes()[size_t(match.player().id)], &other = world.snakes().back(),
                 &longest = world.snakes()[world.snakes().size() - 2];
    me.length = 100, other.length = 150, longest.length = 900;
    world.place(me, {}, 0);
    world.place(other, {130, 80}, 0);
    world.place(longest, {-1500, 0}, 0);
    const Vec2 beside = other.head;
    for (arena::Snake* snake : {&me, &other}) snake->safeTicks = 0;
    const auto near = std::ranges::find_if(world.food(), [](const arena::Food& food) {
        return food.value > 0 && std::abs(food.at.x) < 200 && food.at.y < -50 && food.at.y > -120;
    });
    ASSERT_NE(near, world.food().end());
    arena::Food& food = const_cast<arena::Food&>(*near);

    const struct {
        const char* what;
        Vec2 at;
        std::function<void(bool)> set;
    } things[] = {{"a face", beside + Vec2{20, 0}, [&](bool on) { other.skin = on ? 2 : 1; }},
                  {"a body", other.bodyPoint(60), [&](bool on) { other.skin = on ? 2 : 1; }},
                  {"a mate", other.bodyPoint(60) + Vec2{0, 18}, [&](bool on) { me.team = other.team = on; }},
                  {"who can't be harmed", beside + Vec2{24, -24}, [&](bool on) { other.safeTicks = on ? 100 : 20; }},
                  {"who leads", beside + Vec2{0, 28}, [&](bool on) { longest.length = on ? 50 : 900; }},
                  {"fury", beside - Vec2{40, 24}, [&](bool on) { other.furyTicks = on ? 100 : 0; }},
                  {"a helmet", me.head + Vec2{0, 24}, [&](bool on) { me.armour = on ? 2 : 1; }},
                  {"food", food.at, [&, value = food.value](bool on) { food.value = on ? value : 0; }},
                  {"falling fire",
                   {-70, 100},
                   [&](bool on) {
                       world.clearStrikes({}, 1e4);
                       world.strike({-150, -60}, 100, on ? 0.08 : 5);
                   }},
                  {"a gift",
                   {-200, 50},
                   [&](bool on) {
                       auto& gifts = const_cast<arena::Challenge*>(match.challenge())->helmetDrops;
                       on ? gifts.push_back({{-200, 50}, 0, 1}) : gifts.clear();
                   }},
                  {"a black hole", {-50, -50}, [&](bool on) { world.hole.radius = on ? 90 : 0; }},
                  {"a crash", beside, [&](bool on) {
                       other.alive = false;
                       if (on) world.deaths.push_back({other.id, arena::kNobody, beside, 150, 0});
                   }}};
    arena::Art art;
    for (const bool loaded : {false, true}) {
        for (const auto& [what, at, set] : things) {
            std::vector<Pixels> shown;
            for (const bool on : {false, true}) {
                set(on);
                arena::Effects effects(match, art);
                arena::MatchRenderer look(match, art, effects, kScreen);
                effects.tick();
                look.tick();
                shown.push_back(painted(kScreen, [&](Canvas& canvas) { look.draw(canvas); }));
                const Vec2 spot = look.camera().toScreen(at);
                shown.back() = shown.back().part(int(spot.x) - 8, int(kScreen.height - spot.y) - 8, 16, 16);
            }
            if (!loaded) continue;
            EXPECT_NE(shown[0].data, shown[1].data) << what;
            EXPECT_GT(std::ranges::count_if(shown[0].data, [](uint32_t pixel) { return pixel & 0xFFFFFF; }), 0)
                << "the ground";
        }
        Atlas::waitUntilDrawn();
        world.deaths.clear();
        other.alive = true;
    }

    // The own head has a white line around it, to find it at a glance.
    other.safeTicks = 0;
    arena::Effects effects(match, art);
    arena::MatchRenderer look(match, art, effects, kScreen);
    look.tick();
    const Pixels shown = painted(kScreen, [&](Canvas& canvas) { look.draw(canvas); });
    auto white = [&](const arena::Snake& snake) {
        int all = 0;
        for (double angle = 0; angle < 2 * kPi; angle += 0.1) {
            const Vec2 at = look.camera().toScreen(snake.head + arena::towards(angle) * (1.394 * snake.radius() + 2));
            all += (shown.row(int(kScreen.height - at.y))[int(at.x)] & 0xFFFFFF) == 0xFFFFFF;
        }
        return all;
    };
    EXPECT_GT(white(me), white(other) + 10);
}

// Each of them changes its own part of the screen.
TEST_F(ArenaTest, AMatchIsSeenWithItsControls) {
    begin({{"fightModel", 11}});
    act("12016");
    arena::World& world = view()->match().localField()->world();
    arena::Snake& me = world.snakes()[size_t(view()->match().player().id)];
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
    } things[] = {{"the field", {600, 300, 134, 150}, skin},
                  {"where the hole is", {0, 250, 600, 250}, hole},
                  {"the map", {0, 0, 1334, 250}, hole},
                  {"the stick", {0, 500, 600, 250}, controls},
                  {"the button", {734, 500, 600, 250}, controls}};
    for (const auto& [what, part, set] : things) {
        std::vector<Pixels> shown;
        for (const bool on : {false, true}) {
            set(on);
            Canvas canvas;
            Stage::draw(canvas);  // asks for the pictures
            Atlas::waitUntilDrawn();
            Stage::draw(canvas);
            canvas.paint(shown.emplace_back(int(Stage::size().width), int(Stage::size().height)), part);
        }
        EXPECT_NE(shown[0].data, shown[1].data) << what;
    }
}

// A picture tells what happens, and so does a sound.
TEST_F(ArenaTest, WhatHappensToThePlayerIsHeard) {
    arena::Mode empty = *arena::Mode::of(arena::endless);
    empty.foodFactor = 0;
    for (const std::string what : {"nothing", "eats", "boosts", "is spared", "beats somebody", "falls"}) {
        arena::Match match(what == "eats" ? *arena::Mode::of(arena::endless) : empty, Json::object(),
                           {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake &me = world.snakes()[size_t(match.player().id)], &other = world.snakes().back();
        for (arena::Snake& snake : world.snakes()) snake.alive = snake.id == me.id;
        arena::Art art;
        arena::Effects effects(match, art);
        for (int tick = 0; tick < 30; ++tick) match.tick(), effects.tick();
        const auto heard = [] { return Sound::playEffect("sound/arena/eat1.mp3"); };  // counts on
        const int before = heard();
        ASSERT_GT(before, 0);
        me.length = 900, me.safeTicks = 0, me.armour = what == "is spared";
        if (what == "eats") world.place(me, world.food().front().at, 0);
        if (what == "beats somebody") {
            world.place(other, me.head + Vec2{200, 0}, 0);
            other.safeTicks = other.armour = 0;
            world.kill(other, me.id);
        }
        if (what == "is spared" || what == "falls") world.kill(me);
        for (int tick = 0; tick < 20 && me.alive; ++tick) {
            match.steer({}, what == "boosts");
            match.tick(), effects.tick();
        }
        EXPECT_EQ(heard() - before > 1, what != "nothing") << what;
        if (what == "eats" || what == "boosts") continue;
        for (int tick = 0; tick < arena::kTicksPerSecond; ++tick) match.tick(), effects.tick();
        EXPECT_EQ(effects.sparks().size(), 0) << "they go out";
    }
}

TEST_F(ArenaTest, WhoWinsTheRaceHasTheFireworks) {
    std::vector<size_t> sparks;
    for (const bool wins : {false, true}) {
        arena::Match match(*arena::Mode::of(arena::team), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
        match.endDressContest();
        for (arena::Snake& snake : match.localField()->world().snakes())
            snake.length = (snake.team == match.player().team) == wins ? 900 : 100;
        arena::Art art;
        arena::Effects effects(match, art);
        match.tick(), effects.tick();
        ASSERT_EQ(match.phase(), arena::Match::Phase::ending);
        sparks.push_back(effects.sparks().size());
    }
    EXPECT_GT(sparks[1], sparks[0] + 10);
}

// Each task is done by doing it, and the end comes once somebody was beaten.
TEST(ArenaLessons, TheFirstGuideSeesWhatThePlayerDoes) {
    int step = 0;
    bool over = false, fell = false;
    const arena::Game game{[&](int key, const Json& told) {
                               if (key == arena::playerGuide)
                                   step = int(told["step"].integer()), over = told["over"].flag();
                               fell |= key == arena::guideFuhuo;
                           },
                           [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }};
    arena::Match match(*arena::Mode::of(arena::endless), {{"newPlayer", true}}, {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    arena::SnakeAi mind(arena::Temper::greedy, 1);
    auto play = [&](double seconds, auto done) {
        for (int tick = 0; tick < seconds * arena::kTicksPerSecond && !done(); ++tick) match.tick();
        return done();
    };
    for (const int task : {1, 2, 3}) {
        match.guideStep("");
        match.steer({}, false);
        EXPECT_FALSE(play(1, [&] { return over && step == task; })) << task;
        EXPECT_EQ(step, task);
        EXPECT_TRUE(play(20, [&] {
            arena::Snake me = match.player();
            if (task == 3) mind.steer(world, me);
            match.steer(task == 1 ? me.heading + 1 : me.targetHeading, task == 2);
            return over;
        })) << task;
    }
    match.guideStep("");
    EXPECT_TRUE(play(9, [&] { return fell; }));
    match.revive();
    EXPECT_TRUE(play(2, [&] { return step == 4; }));
    arena::Snake& victim = world.snakes().back();
    victim.safeTicks = victim.armour = 0, victim.deathless = false;
    world.kill(victim, match.player().id);
    EXPECT_TRUE(play(1, [&] { return over; }));
    EXPECT_TRUE(play(4, [&] { return step == 5; }));
}

TEST_F(ArenaTest, AMeleeTellsWhomOneHasBeaten) {
    begin({{"fightModel", 6}, {"winTarget", 50}, {"aiIds", Json::list({8, 9})}});
    arena::Field& field = *view()->match().localField();
    arena::Snake &me = field.snakeOf(field.players().front()), &other = field.world().snakes()[size_t(me.id) + 2];
    heard.clear();
    other.safeTicks = other.armour = 0;
    field.world().kill(other, me.id);
    ticks(10);
    const auto log = std::ranges::find(heard, int(arena::dldKillLog), &std::pair<int, Json>::first);
    ASSERT_NE(log, heard.end());
    EXPECT_EQ(log->second["aiId"], 9);
    act("finish");
    ticks(5);
    EXPECT_EQ(heard.back().second["firstName"], "小明");
    EXPECT_EQ(heard.back().second["isOwn"], true);
}

// Whom the player shall learn to beat may run into the border before.
TEST_F(ArenaTest, TheGuideSendsAnotherVictim) {
    begin({{"fightModel", 3}, {"newPlayer", true}});
    for (const char* step : {"12006", "done", "12006", "done", "12006", "done", "12006", "wait 9", "UPDATE_FUHUO"})
        act(step), ticks(60);
    ASSERT_EQ(heard.back().second["step"], 4);
    arena::World& world = view()->match().localField()->world();
    const size_t before = world.snakes().size();
    arena::Snake& victim = world.snakes().back();
    victim.deathless = false;
    victim.safeTicks = victim.armour = 0;
    world.kill(victim);
    ticks(10);
    EXPECT_EQ(world.snakes().size(), before + 1);
}

TEST_F(ArenaTest, StandsInThePanelBelowWhatComesLater) {
    begin({{"fightModel", 3}});
    ASSERT_TRUE(view());
    EXPECT_EQ(view()->find("widgetHost")->worldPoint({0, 0}), Vec2());
    Node* later = panel->add<Node>();
    ticks(1);
    EXPECT_TRUE(isDrawnAbove(*later, *view()));
}

TEST_F(ArenaTest, SaysNothingMoreOnceItIsRemoved) {
    // Inside the first of several notices, and between a notice's cause and its turn.
    onNotice = [this](int key) {
        if (key == arena::gameLog) panel->remove();
    };
    begin({{"fightModel", 3}});
    arena.runTestCommand("finish");
    ticks(30);
    EXPECT_THAT(keys(), ElementsAre(arena::gameLog));
    EXPECT_FALSE(arena.runTestCommand("die"));

    panel = root->add<Node>();
    panel->setName("FightPanel");
    begin({{"fightModel", 3}});
    arena.runTestCommand("finish");
    view()->remove();
    ticks(30);
    EXPECT_THAT(heard, IsEmpty());
}

TEST_F(ArenaTest, ARoomMatchShowsAndReportsItsPlayers) {
    for (const char* match : {"", R"("match":{"seed":1},)"}) {  // the latter names nobody who plays in it
        arena.onRoomCreated(std::string("{") + match +
                            R"("battle":[{"accid":"7","teamId":2,"nickname":"小明","skinId":1,"index":4},
            {"accid":"8","teamId":2,"nickname":"阿呆","skinId":2,"index":5,"headUrl":"h","extraInfo":"{\"picFrameId\":3}"},
            {"accid":"9","teamId":1,"nickname":"团团","skinId":3,"index":6}]})");
        begin({{"fightModel", 1}, {"rankId", 30101}});
        act("12016");
        for (arena::Snake& snake : view()->match().localField()->world().snakes()) snake.kills = 10 * snake.skin;
        ticks(60);
        EXPECT_THAT(view()->find<Text>("course_1/text")->text(), testing::StartsWith("我方  2")) << "two of a hundred";
        arena.runTestCommand("finish");
        ticks(3);
        const Json result = heard.back().second;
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
    begin({{"fightModel", 11}});
    act("12016");
    ticks(3);
    arena.runTestCommand("finish");
    ticks(3);
    int known = 0;
    for (const Json& row : heard.back().second["data"]) {
        if (row["accid"] != "8") continue;
        ++known;
        EXPECT_EQ(Json::list({row["nickname"], row["skinId"], row["headUrl"], row["extraInfo"]["picFrameId"]}),
                  Json::list({"阿呆", 2, "h", 3}));
    }
    EXPECT_EQ(known, 1);
}

// A pendant, and the sign that stands over who was beaten; where the server has made a room, it says what each one wears.
TEST_F(ArenaTest, WhatOneWearsIsSeen) {
    constexpr Size kScreen{700, 400};
    auto drawn = [&](bool inRoom, const Json& pendant, const Json& sign) {
        const Json start{{"accid", "7"}, {"pendantID", pendant}, {"fightSkin", sign}};
        const Json seat{
            {"accid", "7"}, {"teamId", 1}, {"extraInfo", Json{{"pendant_id", pendant}}.dump()}, {"killSkinId", sign}};
        arena::Match match(
            *arena::Mode::of(inRoom ? arena::team : arena::endless), inRoom ? Json{{"accid", "7"}} : start,
            {{1, 2}, {"a"}, inRoom ? Json::list({seat, {{"accid", "8"}, {"teamId", 2}}}) : Json()}, game, 4);
        match.endDressContest();
        arena::World& world = match.localField()->world();
        world.deaths.push_back(
            {world.snakes().back().id, match.player().id, match.player().head + Vec2{90, 0}, 150, 0});
        arena::Art art;
        arena::Effects effects(match, art);
        arena::MatchRenderer look(match, art, effects, kScreen);
        look.tick();
        world.deaths.clear();
        for (int tick = 0; tick < 20; ++tick) look.tick();
        const Pixels shown = painted(kScreen, [&](Canvas& canvas) { look.draw(canvas); });
        return shown.data;
    };
    for (const bool inRoom : {false, true}) {
        for (const auto& [pendant, sign] : {std::pair(3001, 0), {0, 2001}}) {
            drawn(inRoom, pendant, sign);
            Atlas::waitUntilDrawn();
            EXPECT_EQ(drawn(inRoom, 0, 0), drawn(inRoom, 0, 0));
            EXPECT_NE(drawn(inRoom, pendant, sign), drawn(inRoom, 0, 0)) << inRoom << pendant;
        }
    }
}

// The whole road through the game's own screens.
TEST(ArenaInTheGame, OffersARevivalAndEndsInTheResults) {
    PlayedGame game;
    game.start();
    ASSERT_TRUE(game.reach("hall"));
    PM.fightMode = fightMode_dj;
    MainScene::gotoScene(MainScene::skip);
    ASSERT_TRUE(game.reach("fight"));
    game.playAll({"native auto", "wait 10", "native die {\"killer\": \"阿呆\"}", "wait for btn_free", "tap btn_free",
                  "wait 2", "expect no FuhuoPanel", "native die", "wait for text_skip", "tap text_skip",
                  "wait for FinishPanel3", "wait 2", "expect sent settleWJ*\"kill\":"});
}

// By stick, by pointing, by keys, by a mouse; a second finger and the mouse's button boost.
TEST_F(ArenaTest, IsSteeredByFingersAndKeys) {
    begin({{"fightModel", 3}, {"helmetNum", 99}});
    Input::setMultiTouch(true);
    const arena::Snake& snake = view()->match().player();
    auto turnsTo = [&](double heading) {
        ticks(60);
        return std::abs(arena::wrapped(view()->match().player().heading - heading)) < 0.1;
    };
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

    begin({{"fightModel", 3}, {"helmetNum", 99}, {"gameLeftOrRight", 0}});  // the stick on the right
    down({1134, 200});
    move({1134, 260});
    EXPECT_TRUE(turnsTo(kPi / 2));
    EXPECT_FALSE(view()->match().player().boosting);
    down({138, 142}, 1);  // ... and the button on the left
    ticks(2);
    EXPECT_TRUE(view()->match().player().boosting);
    up({138, 142}, 1);
    Input::setMultiTouch(false);
}

// It lies where the match was asked for, or its revival, and a hand is never quite still.
TEST_F(ArenaTest, AMouseLeadsOnceItHasMoved) {
    Input::hover(Vec2{40, 40});
    begin({{"fightModel", 3}, {"fuhuoTimes", 1}});
    const arena::Snake& snake = view()->match().player();
    auto goesOn = [&] {
        const double heading = snake.heading;
        ticks(60);
        return snake.heading == heading;
    };
    ticks(1);
    Input::hover(Vec2{44, 43});
    EXPECT_TRUE(goesOn());
    Input::hover(Vec2{4, 375});
    ticks(60);
    EXPECT_LT(std::abs(arena::wrapped(snake.heading - kPi)), 0.1);
    arena.runTestCommand("die");
    ticks(10);
    Input::hover(Vec2{667, 700});
    ticks(10);
    Events::dispatch("UPDATE_FUHUO");
    ticks(1);
    EXPECT_TRUE(snake.alive);
    EXPECT_TRUE(goesOn());
    Input::hover({});
}

// The new player's first revival comes by the guide.
TEST_F(ArenaTest, AMouseLeadsOnceItHasMovedAlsoInTheGuide) {
    begin({{"fightModel", 3}, {"newPlayer", true}});
    for (const char* word : {"12006", "done", "12006", "done", "12006", "done", "12006"}) act(word), ticks(1);
    const arena::Snake& snake = view()->match().player();
    act("wait 9");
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

TEST_F(ArenaTest, AFallInTheFirstBlackHoleCostsAFifthOfTheWeight) {
    begin({{"fightModel", 11}, {"needGuide", true}});
    act("12016");
    arena::Match& match = view()->match();
    match.localField()->world().snakes()[size_t(match.player().id)].length = 1000;
    const double before = match.scoreOf(match.player());
    match.die("");
    for (int tick = 0; tick < 120 && (tick < 2 || !match.player().alive); ++tick) ticks(1);
    EXPECT_NEAR(match.scoreOf(match.player()) / before, 0.8, 0.02);
}

TEST_F(ArenaTest, WhatIsSaidStandsBelowTheFigures) {
    for (const auto& [mode, figures] : {std::pair(arena::melee, "best_plate"), {arena::team, "race"}}) {
        begin({{"fightModel", int(mode)}, {"bestScore", "68"}});
        act("12016");
        ticks(20);
        act("die");
        ticks(1);
        const Node* said = view()->find("say");
        const Node* above = view()->find(figures);
        ASSERT_TRUE(said && above && above->visible());
        EXPECT_GT(said->opacity(), 0);
        EXPECT_LT(said->toWorld().apply({0, said->height()}).y, above->toWorld().apply({0, 0}).y) << figures;
    }
}

// The black hole shows where it is, but for who sees it, or has nothing to steer.
TEST_F(ArenaTest, TheHolePeepsInBesideAllFigures) {
    arena::Match match(*arena::Mode::of(arena::devour), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    arena::Snake& me = world.snakes()[size_t(match.player().id)];
    arena::Art art;
    arena::Effects effects(match, art);
    const arena::ChallengeRenderer marks(match, art);
    auto drawn = [&](Size screen, const Rect& part) {
        Canvas canvas;
        canvas.clear(screen);
        marks.drawHoleHint(canvas, arena::Camera(match, screen));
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
    EXPECT_EQ(drawn(usual, all), 0) << "in the contest";
    match.endDressContest();
    match.tick();
    Atlas::waitUntilDrawn();
    EXPECT_GT(drawn(usual, all), 1000);
    for (const Size screen : {usual, {1334, 1334}, {1667, 750}, {1750, 750}, {1334, 1000}}) {
        const Ref<Node> figures = Layouts::load("fight/arena");
        figures->setSize(screen);
        Layouts::refresh(*figures);
        const Ref<arena::Controls> controls = make<arena::Controls>(true);
        controls->setSize(screen);
        const Vec2 boost = controls->boostButton();
        std::vector<Rect> taken;
        for (const Vec2 at : {boost, Vec2{screen.width - boost.x, boost.y}})
            taken.push_back({at.x - 80, at.y - 80, 160, 160});  // it is round
        for (const char* name : {"map", "ranking"}) taken.push_back(figures->find(name)->box());
        const arena::MatchRenderer look(match, art, effects, screen);
        const Ref<Node> names = make<Node>();
        auto hud = make<arena::Hud>(match, look, *names);
        hud->setSize(screen);
        root->addChild(hud);
        match.news = {"小心"};
        hud->tick();
        ticks(20);
        world.place(me, {0, -2300}, 0, 0);  // straight below it
        EXPECT_GT(drawn(screen, {0, 0, screen.width, screen.height}), 1000);
        EXPECT_EQ(drawn(screen, hud->find("say")->box()), 0) << screen.width << " x " << screen.height;
        hud->remove();
        for (int way = 0; way < 12; ++way) {
            world.place(me, arena::towards(way * kPi / 6 + 0.4) * 2300, 0, 0);
            for (const Rect& figure : taken) EXPECT_EQ(drawn(screen, figure), 0) << screen.width << ", " << way;
        }
    }
    world.place(me, {600, 0}, 0, 0);
    EXPECT_EQ(drawn(usual, all), 0) << "it is in sight";
    world.place(me, {2300, 0}, 0, 0);
    match.die("");
    match.tick();
    EXPECT_EQ(drawn(usual, all), 0) << "after a fall";
}

TEST_F(ArenaTest, EveryModeTakesPlaceSomewhere) {
    const Json places = Files::readJson("tables/places.json");
    for (const int mode :
         {arena::endless, arena::survival, arena::melee, arena::domination, arena::team, arena::devour})
        EXPECT_TRUE(places.has(arena::Mode::of(mode)->place)) << mode;
    for (const Json& place : places) {
        std::vector<Json> pictures;
        for (const char* part : {"ground", "glints", "light", "dusk", "map"}) {
            if (place.has(part)) pictures.push_back(place[part]);
        }
        for (const Json& thing : place["things"]) {
            for (const Json& picture : thing["pictures"]) pictures.push_back(picture);
        }
        for (const Json& picture : pictures) EXPECT_TRUE(Pictures::declared(picture.text())) << picture.text();
    }
}

TEST(ArenaWorld, TheSameSeedGivesTheSameMatch) {
    EXPECT_EQ(minute(5), minute(5));
    EXPECT_FALSE(minute(5) == minute(6));
}

// Whoever has paid for a revival must not lose it to the body that happens to lie there.
TEST(ArenaWorld, WhoAppearsInsideAnotherIsSafeUntilItIsOut) {
    arena::World world({}, 1);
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

TEST(ArenaWorld, WhoAppearsHasRoom) {
    arena::World world({}, 1);
    for (int i = 0; i < 20; ++i) {
        const Vec2 spot = world.freeSpot();
        for (const arena::Snake& other : world.snakes()) EXPECT_GT((other.head - spot).length(), 300) << i;
        world.place(world.add("", 1), spot, 0);
    }
}

// Heads burn, bodies don't; whose fire it is stays unharmed and gets the kill. Walls count as the border.
TEST(ArenaWorld, FireKillsTheHeadsInItsRing) {
    arena::World world({.foodFactor = 0}, 1);
    for (const Vec2 at : {Vec2{0, 0}, Vec2{0, 30}, Vec2{700, 0}}) {
        arena::Snake& snake = world.add("", 1);
        world.place(snake, at, 0);
        snake.safeTicks = 0;
    }
    world.strike({0, 0}, 200, 0.1, false, 1);
    int burnt = 0;
    for (int tick = 0; tick < 8; ++tick) {
        world.tick();
        for (const arena::Death& death : world.deaths) {
            ++burnt;
            EXPECT_EQ(death.snake, 0);
            EXPECT_EQ(death.killer, 1);
        }
    }
    EXPECT_EQ(burnt, 1);
    EXPECT_GT(world.food().size(), 5) << "what is left of it";
    const arena::Snake& last = world.snakes()[2];
    world.buildWall({last.head + Vec2{60, -20}, last.head + Vec2{60, 0}, last.head + Vec2{60, 20}});
    for (int tick = 0; tick < 40 && last.alive; ++tick) world.tick();
    ASSERT_FALSE(last.alive);
    EXPECT_EQ(world.deaths.front().killer, arena::kNobody);
}

TEST(ArenaWorld, NothingHarmsWhoIsSafeOrFurious) {
    arena::World world({.foodFactor = 0}, 1);
    const struct {
        int safe, fury;
        bool dies;
    } all[] = {{60, 0, false}, {0, 60, false}, {0, 0, true}};
    for (const auto& one : all) {
        arena::Snake& snake = world.add("", 1);
        world.place(snake, {snake.id * 600.0, 0}, 0, 0);
        snake.safeTicks = one.safe, snake.furyTicks = one.fury;
        world.buildWall({snake.head + Vec2{40, -20}, snake.head + Vec2{40, 0}, snake.head + Vec2{40, 20}});
        world.strike(snake.head, 150, 0.05);
    }
    for (int tick = 0; tick < 20; ++tick) world.tick();
    for (size_t i = 0; i < std::size(all); ++i) EXPECT_EQ(world.snakes()[2 * i].alive, !all[i].dies) << i;
    EXPECT_EQ(world.snakes()[2].furyTicks, 40) << "it ends";
}

// What skins, their slots and the family add is felt in the match: the same one, with and without it.
TEST(ArenaModes, WhatThePlayerWearsCounts) {
    struct Told {
        double length, safe;
    };
    enum Doing { boosts, eats, kills, revives, isHit };
    auto play = [](Doing what, int id, int value) {
        arena::Game game{[](int, const Json&) {}, [](int) { return 0; },
                         [](int, const std::string&) { return std::string("x"); }};
        const Json start{{"fuhuoTimes", 9}, {"gameSkinAdd", Json::list({{{"id", id}, {"val", value}}})}};
        arena::Match match(*arena::Mode::of(arena::endless), start, {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake &me = world.snakes()[size_t(match.player().id)], &other = world.snakes().back();
        if (what == eats) match.setAutopilot(true);
        if (what == revives) match.die("");
        if (what == boosts) me.length = 2000, world.setFood(0);
        if (what == kills) other.safeTicks = other.armour = 0, other.length = 1000, world.kill(other, me.id);
        if (what == isHit) me.safeTicks = 0, me.armour = 1, world.kill(me);
        for (int tick = 0; tick < (what == eats ? 600 : what == boosts ? 120 : 1); ++tick) {
            match.steer({}, what == boosts);
            match.tick();
        }
        match.revive();
        return Told{me.length, double(me.safeTicks)};
    };
    for (auto [what, id] : {std::pair{eats, 2}, {kills, 4}, {boosts, 5}, {revives, 8}})
        EXPECT_GT(play(what, id, 5000).length, play(what, id, 0).length + 10) << id;
    for (Doing what : {revives, isHit})
        EXPECT_EQ(play(what, 9, 2000).safe, play(what, 9, 0).safe + 2 * arena::kTicksPerSecond);
}

TEST(ArenaModes, EachBonusReachesTheSnake) {
    const auto of = [&](const char* from, int id, int value) {
        const Json start{{from, Json::list({{{"id", id}, {"val", value}}})}};
        const arena::Match match(*arena::Mode::of(arena::endless), start, {{1, 2}, {"a"}, {}}, game, 4);
        const arena::Snake& me = match.player();
        return std::vector{me.length, double(me.safeTicks), me.bonus.reach, me.bonus.absorb, me.bonus.speedPercent};
    };
    const std::vector<double> plain = of("gameSkinAdd", 1, 0);
    const struct {
        const char* from;
        int id, value;
        size_t what;  // of those above
        double more;
    } adds[] = {{"gameSkinAdd", 1, 9999, 0, 500},    {"gameThemeAdd", 6, 30, 2, 30},
                {"gameSkinAdd", 7, 2000, 1, 120},    {"gamePotentialAdd", 1, 20, 2, 20},
                {"gamePotentialAdd", 2, 5, 3, 0.05}, {"gamePotentialAdd", 3, 10, 4, 10}};
    for (const auto& add : adds) {
        std::vector<double> wanted = plain;
        wanted[add.what] += add.more;
        EXPECT_EQ(of(add.from, add.id, add.value), wanted) << add.from << add.id;
    }
    // ... which then goes faster, and eats what lies further away.
    arena::World world({.foodFactor = 0}, 1);
    for (const double more : {0, 50}) {
        arena::Snake& snake = world.add("", 1);
        world.place(snake, {0, more * 10}, 0, 0);
        snake.bonus = {more, 0, more};
    }
    const arena::Snake &slow = world.snakes()[0], &fast = world.snakes()[1];
    const double from = slow.head.x - fast.head.x;
    for (int tick = 0; tick < 2 * arena::kTicksPerSecond; ++tick) world.tick();
    EXPECT_GT(fast.head.x - slow.head.x + from, 150);
    EXPECT_NEAR(fast.reach() / slow.reach(), 1.5, 0.01);
}

// Skins, their theme and their potentials add up; a revival tells the sum of what all of them bring.
TEST(ArenaModes, EachBonusCountsOnce) {
    auto adds = [](int id, int value) { return Json::list({{{"id", id}, {"val", value}}}); };
    const Json start{{"gameSkinAdd", adds(1, 10)}, {"gameThemeAdd", adds(1, 20)}, {"gamePotentialAdd", adds(4, 40)}};
    arena::Match match(*arena::Mode::of(arena::endless), start, {{1, 2}, {"a"}, {}}, game, 4);
    EXPECT_EQ(match.player().length, 170);
    for (const int times : {1, 2}) {
        match.setBonus({{"fuhuoAttr", Json::list({20 * times, 500 * times, 10 * times})}});
        const arena::Bonus& bonus = match.player().bonus;
        EXPECT_THAT((std::vector{bonus.reach, bonus.absorb, bonus.speedPercent}),
                    ElementsAre(20 * times, 0.05 * times, 10 * times));
    }
}

TEST(ArenaModes, TheOwnPlaceIsBehindAllWhoAreLonger) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    double length = 100;
    for (arena::Snake& snake : match.localField()->world().snakes()) snake.length = length += 10;
    const int all = int(match.world().snakes().size());
    match.localField()->world().snakes()[size_t(match.player().id)].length = length - 25;
    EXPECT_EQ(match.rank(), match.player().id >= all - 3 ? 3 : 4);
}

// Each of these matches can be won by somebody who plays well enough, and asks for what its mode is about.
TEST(ArenaModes, CirclesTakeLandAndAKillMakesFurious) {
    std::vector<int> told;
    arena::Game game{[&](int key, const Json&) { told.push_back(key); }, [](int) { return 0; },
                     [](int, const std::string&) { return std::string("x"); }};
    const Json start{{"fuhuoTimes", 1000}, {"winTarget", 2}, {"aiAutoAddConf", "1,4"}};
    arena::Match land(*arena::Mode::of(arena::domination, 1), start, {{1, 2}, {"a"}, {}}, game, 4);
    arena::SnakeAi mind(arena::Temper::timid, 1);
    double turned = 0;
    for (int tick = 0; tick < 60 * arena::kTicksPerSecond; ++tick) {
        arena::Snake me = land.player();
        if (tick % (7 * arena::kTicksPerSecond) == 0) mind.startCircle(me, true);
        mind.steer(land.world(), me);
        land.steer(me.targetHeading, false);
        land.tick();
        turned += arena::wrapped(land.player().heading - me.heading);
        if (tick == 150) {
            EXPECT_GT(turned, 2 * kPi) << "how the computer's snakes win land, too";
        }
        if (land.phase() == arena::Match::Phase::revivalOffered) land.revive();
    }
    EXPECT_GT(land.scoreOf(land.player()), 0);

    arena::Match brawl(*arena::Mode::of(arena::melee), start, {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = brawl.localField()->world();
    const size_t crowd = world.snakes().size();
    for (const bool last : {false, true}) {
        arena::Snake& other = world.snakes().back();
        other.safeTicks = other.armour = 0;
        world.kill(other, brawl.player().id);
        brawl.tick();
        EXPECT_GT(brawl.player().furyTicks, 0);
        EXPECT_EQ(world.snakes().size(), crowd + 4) << "who beats somebody meets more of them, but once";
        EXPECT_EQ(brawl.phase() == arena::Match::Phase::ending, last) << "two kills were the goal";
    }
}

TEST(ArenaModes, FireFallsOnceOneHasLookedAround) {
    for (uint64_t seed = 1; seed < 5; ++seed) {
        arena::Match match(*arena::Mode::of(arena::survival), Json::object(), {{1, 2}, {"a"}, {}}, game, seed);
        match.localField()->world().snakes()[size_t(match.player().id)].deathless = true;
        int bombs = 0;
        auto fireUntil = [&](double second) {
            size_t most = 0;
            for (; match.playedSeconds() < second; match.tick()) {
                most = std::max(most, match.world().strikes().size());
                for (const arena::Strike& strike : match.world().strikes()) {
                    const double seconds = double(strike.landingTick - strike.born) / arena::kTicksPerSecond;
                    EXPECT_LT(strike.radius / seconds, 100) << "one gets out, also of a bomb's wide ring";
                    bombs += strike.bomb;
                }
            }
            return most;
        };
        EXPECT_EQ(fireUntil(7), 0u) << seed;
        EXPECT_GT(fireUntil(27), 0u) << seed;
        EXPECT_EQ(bombs, 0);
        if (seed > 1) continue;
        auto food = [&] {
            return std::ranges::count_if(match.world().food(), [](const arena::Food& one) { return one.value > 0; });
        };
        auto best = [&] {
            double most = 0;
            for (const arena::Food& one : match.world().food())
                most = std::max(most, one.fromDeadSnake ? 0 : one.value);
            return most;
        };
        const auto little = food();
        const double usual = best();
        match.localField()->playedTicks = 53 * arena::kTicksPerSecond;
        fireUntil(57);
        EXPECT_GT(food(), little + 50) << "sweets rain, too";
        EXPECT_GT(best(), 2 * usual) << "and they are worth more";
        match.localField()->playedTicks = 61 * arena::kTicksPerSecond;
        fireUntil(70);
        EXPECT_GT(bombs, 0) << "in the second minute";
        // Then a helmet floats down near the player, for who comes there.
        arena::World& world = match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(match.player().id)];
        const std::vector<arena::HelmetDrop>& gifts = match.challenge()->helmetDrops;
        for (; match.playedSeconds() < 81 && gifts.empty(); match.tick()) world.place(me, {}, 0, 0);
        ASSERT_FALSE(gifts.empty());
        EXPECT_LT(gifts.front().at.length(), 450);
        const int before = me.armour;
        for (int tick = 0; tick < 4 * arena::kTicksPerSecond && !gifts.empty(); ++tick) {
            world.place(me, gifts.front().at, 0);
            match.tick();
        }
        EXPECT_EQ(me.armour, before + 1);
    }
}

TEST(ArenaModes, AStormBringsMoreFireThanRain) {
    arena::Match match(*arena::Mode::of(arena::survival), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    match.localField()->world().snakes()[size_t(match.player().id)].deathless = true;
    auto fallsIn = [&](double from, double to) {  // in each minute
        int all = 0;
        for (const int minute : {0, 1, 2}) {
            match.localField()->playedTicks = int((minute * 60 + from) * arena::kTicksPerSecond);
            for (; match.playedSeconds() < minute * 60 + to; match.tick()) {
                const int64_t now = match.world().ticks();
                all += int(std::ranges::count(match.world().strikes(), now, &arena::Strike::born));
            }
        }
        return all;
    };
    const int rain = fallsIn(20, 31);
    EXPECT_GT(rain, 5);
    EXPECT_GT(fallsIn(40.5, 51.5), 2 * rain);
    EXPECT_LE(fallsIn(53, 59), 1) << "in the feast";
}

TEST(ArenaModes, FireThatOneHasBroughtMeetsWhoComesHunting) {
    for (const char* what : {"", "fireBallNum", "bombNum"}) {
        const size_t brought = *what ? 1 : 0;
        arena::Match match(*arena::Mode::of(arena::survival), {{what, 1}}, {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& hunter = world.snakes().back();
        world.place(hunter, match.player().head + Vec2{200, 0}, 0);
        match.localField()->crowd().hunt(hunter.id, match.player().id, 9);
        match.tick();
        ASSERT_EQ(world.strikes().size(), brought);
        for (const arena::Strike& strike : world.strikes()) {
            EXPECT_EQ(strike.owner, match.player().id);
            EXPECT_EQ(strike.bomb, *what == 'b');
        }
    }
}

TEST(ArenaModes, NoFireAwaitsWhoComesBack) {
    arena::Match match(*arena::Mode::of(arena::survival), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    match.die("");
    match.tick();
    for (int i = 0; i < 400; ++i) match.localField()->world().strike(arena::towards(i) * (i * 4), 100, 9);
    match.revive();
    EXPECT_GT(match.world().strikes().size(), 100);
    for (const arena::Strike& strike : match.world().strikes())
        EXPECT_GT((strike.at - match.player().head).length(), 300);
}

TEST(ArenaModes, TheLandWaitsForWhoHasFallen) {
    for (const bool byRival : {false, true}) {
        arena::Match match(*arena::Mode::of(arena::domination, 1), {{"fuhuoTimes", 9}}, {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(match.player().id)];
        me.length = 1000;
        world.place(me, {200, 0}, 0, 0);
        for (int tick = 0; tick < 20 * arena::kTicksPerSecond && match.scoreOf(me) == 0; ++tick) {
            me.safeTicks = 9;
            match.steer(me.heading + 1, false);
            match.tick();
        }
        const double land = match.scoreOf(me);
        ASSERT_GT(land, 0);
        me.safeTicks = me.armour = 0;
        world.kill(me, byRival ? world.snakes().back().id : arena::kNobody);
        match.tick();
        ASSERT_FALSE(me.alive);
        EXPECT_EQ(match.scoreOf(me), land);
        match.revive();
        match.tick();
        EXPECT_EQ(match.scoreOf(me), land);
    }
}

TEST(ArenaModes, WhoKnocksOutARivalGetsItsLand) {
    arena::Match match(*arena::Mode::of(arena::domination, 1), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    const int me = match.player().id;
    world.snakes()[size_t(me)].deathless = true;
    const std::vector<int>& owners = match.challenge()->land->owner;
    auto rival = owners.end();
    for (int tick = 0; tick < 90 * arena::kTicksPerSecond && rival == owners.end(); ++tick) {
        match.tick();
        rival = std::ranges::find_if(owners, [me](int owner) { return owner >= 0 && owner != me; });
    }
    ASSERT_NE(rival, owners.end());
    arena::Snake& loser = world.snakes()[size_t(*rival)];
    const auto land = std::ranges::count(owners, me) + std::ranges::count(owners, loser.id);
    loser.safeTicks = loser.armour = 0;
    world.kill(loser, me);
    match.tick();
    EXPECT_EQ(std::ranges::count(owners, me), land);
}

// The secret one takes the first blow that counts, and is gone in time by itself.
TEST(ArenaModes, OneSeesTheHelmetsThatOneHasBrought) {
    for (const auto& [hits, seen] : {std::pair{std::vector{5}, 1}, {{20}, 1}, {{20, 30}, 0}, {{45}, 0}, {{}, 1}}) {
        arena::Match match(*arena::Mode::of(arena::survival), {{"helmetNum", 1}}, {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(match.player().id)];
        for (int second = 0; second < 50; ++second) {
            if (std::ranges::count(hits, second) > 0) world.kill(me);
            for (int tick = 0; tick < arena::kTicksPerSecond; ++tick) me.safeTicks = 9, match.tick();
        }
        EXPECT_TRUE(me.alive);
        EXPECT_EQ(match.helmets(), seen) << Json(hits).dump();
    }
}

// By a line around it, whatever colours one can tell apart, on the map as on the field; and by a bar and a plate.
TEST_F(ArenaTest, OneSeesWhichLandIsOnesOwn) {
    begin({{"fightModel", 8}, {"baping_mode", 1}});
    arena::Match& match = view()->match();
    arena::World& world = match.localField()->world();
    arena::Snake& me = world.snakes()[size_t(match.player().id)];
    me.length = 1000;
    world.place(me, {200, 0}, 0, 0);
    down({200, 200});
    for (int tick = 0; tick < 1200 && match.scoreOf(me) == 0; ++tick) {
        me.safeTicks = 9;
        move(Vec2{200, 200} + arena::towards(tick * 0.03) * 60);
    }
    ticks(12);
    const double share = match.scoreOf(me);
    ASSERT_GT(share, 0);
    EXPECT_EQ(view()->find<Bar>("share/bar")->percent(), share);

    arena::Art art;
    const arena::ChallengeRenderer marks(match, art);
    for (int row = 1; row <= 6; ++row) {
        const Node* line = view()->find("rank_" + std::to_string(row));
        const bool mine = line->find("mine")->visible();
        EXPECT_EQ(line->find("land/own")->visible(), mine);
        if (mine) {
            EXPECT_EQ(line->find("land/color")->tint(), marks.landColor(me));
        }
    }
    constexpr int kSide = 800;
    Canvas canvas;
    canvas.clear({kSide, kSide});
    canvas.setState({{}, {0, 0, kSide, kSide}, 1, {}, false});
    marks.drawMap(canvas, {kSide / 2, kSide / 2}, 0.5);
    Pixels shown(kSide, kSide);
    canvas.paint(shown);
    const arena::Land& land = *match.challenge()->land;
    int lines = 0;
    for (int row = 0; row < land.side; ++row) {
        for (int column = 1; column < land.side; ++column) {
            const int owner = land.owner[size_t(row * land.side + column)];
            const int left = land.owner[size_t(row * land.side + column) - 1];
            const Vec2 at = land.middle(column, row) * 0.5 + Vec2{kSide / 2 - arena::Land::kSquare / 4, kSide / 2};
            const bool white = (shown.row(kSide - 1 - int(at.y))[int(at.x)] & 0xFFFFFF) == 0xFFFFFF;
            EXPECT_EQ(white, (owner == me.id) != (left == me.id)) << column << ", " << row;
            lines += white;
        }
    }
    EXPECT_GT(lines, 4);
}

// However near the border the winner is, and also who closes the window by then has won.
TEST(ArenaModes, NobodyLosesWhileTheScreenFills) {
    for (const bool leaves : {false, true}) {
        Json result;
        const arena::Game game{[&](int key, Json value) {
                                   if (key == arena::showFinish) result = std::move(value);
                               },
                               [](int) { return 0; }, [](int, const std::string&) { return std::string("x"); }};
        arena::Match match(*arena::Mode::of(arena::domination, 1), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(match.player().id)];
        me.length = 6000;  // long enough for a circle round most of it
        world.place(me, {430, 0}, kPi / 2, 0);
        for (int tick = 0; tick < 20 * arena::kTicksPerSecond && match.phase() != arena::Match::Phase::finished;
             ++tick) {
            const double out = arena::headingOf(me.head);
            if (!match.isEnding()) me.safeTicks = 9;
            else me.safeTicks = me.armour = 0;
            match.steer(match.isEnding() ? out : out + kPi / 2, match.isEnding());
            match.tick();
            EXPECT_TRUE(me.alive);
            if (leaves && match.isEnding()) match.onLeaveDialog("close");
        }
        EXPECT_EQ(result["success"], true);
    }
}

TEST(ArenaModes, TheLastHundredsOfARaceAreCalledOut) {
    arena::Match match(*arena::Mode::of(arena::team), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    match.endDressContest();
    std::vector<std::string> read, leads;
    for (const auto& [sum, own] : {std::pair(3500, true),
                                   {3620, true},
                                   {3650, true},
                                   {3730, true},
                                   {3720, true},
                                   {3850, false},
                                   {3650, true},
                                   {3930, true}}) {
        for (arena::Snake& snake : match.localField()->world().snakes())
            snake.length = (snake.team == match.player().team) == own ? sum / 5.0 : 100;
        match.tick();
        for (const std::string& words : match.news) {
            const bool lead = words == arena::texts::kWeLead || words == arena::texts::kOvertaken;
            (lead ? leads : read).push_back(words);
        }
    }
    EXPECT_THAT(read, ElementsAre("最后冲刺！", "我们还差300！", "对手只差200！", "我们还差100！"));
    EXPECT_THAT(leads, ElementsAre("被反超了，加油！", "我们领先了！"));
}

// A shield opens no way through them, neither straight to the middle nor out of the pipe.
TEST(ArenaModes, ThePipesWallsHoldEverybody) {
    for (const char* way : {"inwards", "outwards", "straight on"}) {
        arena::Match match(*arena::Mode::of(arena::domination, 2), {{"helmetNum", 5}}, {{1, 2}, {"a"}, {}}, game, 4);
        for (int tick = 0; tick < 12 * arena::kTicksPerSecond; ++tick) {
            const arena::Snake& me = match.player();
            if (*way == 's') match.steer({}, false);
            else match.steer(arena::headingOf(*way == 'i' ? -me.head : me.head), true);
            match.tick();
            const double turns = me.head.length() / arena::Spiral::kTurnSpacing - arena::headingOf(me.head) / (2 * kPi);
            ASSERT_GT(std::abs(turns - std::round(turns)) * arena::Spiral::kTurnSpacing, 5) << way << ", tick " << tick;
        }
        EXPECT_TRUE(match.player().alive);
        EXPECT_LT(match.scoreOf(match.player()), 20);
    }
}

// Each percent is seen on the way there; who falls beside it comes back at its door.
TEST(ArenaModes, ThePipeIsWonAtItsHeart) {
    arena::Match match(*arena::Mode::of(arena::domination, 2), {{"fuhuoTimes", 9}}, {{1, 2}, {"a"}, {}}, game, 4);
    arena::Snake& me = match.localField()->world().snakes()[size_t(match.player().id)];
    const arena::Spiral& way = *match.challenge()->spiral;
    int share = 0, falls = 0, nearly = 0;
    std::vector<std::string> read;
    for (int tick = 0; tick < 200 * arena::kTicksPerSecond && match.phase() == arena::Match::Phase::playing; ++tick) {
        me.deathless = true;
        const bool inside = way.reachedAngle <= way.doorAngle();
        match.steer(arena::headingOf((inside ? Vec2{} : arena::Spiral::pathAt(way.reachedAngle - 0.3)) - me.head),
                    false);
        match.tick();
        read.insert(read.end(), match.news.begin(), match.news.end());
        const int now = int(match.scoreOf(me));
        EXPECT_TRUE(now == share || now == share + 1) << share << " to " << now;
        share = now;
        nearly += share == 99;
        if (me.head.length() > 160 || falls == 5) continue;
        ++falls;
        match.die("");
        match.tick();
        EXPECT_EQ(match.scoreOf(me), 99);
        match.revive();
        EXPECT_LT((me.head - arena::Spiral::pathAt(way.doorAngle())).length(), 70);
    }
    EXPECT_THAT(read, ElementsAre("前进到25%", "前进到50%", "前进到75%", "前进到90%"));
    EXPECT_EQ(falls, 5);
    EXPECT_GT(nearly, 2 * arena::kTicksPerSecond);
    EXPECT_EQ(match.phase(), arena::Match::Phase::ending);
    EXPECT_EQ(share, 100);
    EXPECT_LT(me.head.length(), 110);
}

TEST(ArenaModes, ALongSnakeComesBackInItsOwnTurnOfThePipe) {
    for (uint64_t seed = 1; seed < 7; ++seed) {
        arena::Match match(*arena::Mode::of(arena::domination, 2), {{"fuhuoTimes", 9}}, {{1, 2}, {"a"}, {}}, game,
                           seed);
        match.localField()->world().snakes()[size_t(match.player().id)].length = 4000;
        match.die("");
        match.tick();
        match.revive();
        match.tick();
        EXPECT_TRUE(match.player().alive);
        EXPECT_LT(match.scoreOf(match.player()), 2) << seed;
    }
}

// Its tiles neither overlap nor leave a gap, wherever the camera is and however far away.
TEST(ArenaWorld, TheLightOnTheWaterLiesEvenly) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    const OwnFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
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
                scenery.draw(canvas, camera, match.player(), 1e6, tick / double(arena::kTicksPerSecond));
            },
            camera.transform());
        ASSERT_GT(shown.data[0] & 0xFF, 0u);
        ASSERT_EQ(std::ranges::count(shown.data, shown.data[0]), shown.width * shown.height) << tick;
    }
    Pictures::reset();
}

// ... however large the place is. The light is in its middle, wherever the player goes.
TEST(ArenaWorld, AWholeGroundEndsAtTheBorder) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    const OwnFolder folder;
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
            const Vec2 way = arena::towards(angle);
            for (const auto& [away, color] : {std::pair(20.0, kLamp),
                                              {50, kInner},
                                              {radius * 0.48, kInner},
                                              {radius * 0.52, kOuter},
                                              {radius - 15, kOuter},
                                              {radius + 10, kBeyond}}) {
                world.place(world.snakes()[size_t(match.player().id)], way * (away + 60), 0, 0);
                const arena::Camera camera(match, screen);
                const Pixels shown = painted(
                    screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), radius, 0); },
                    camera.transform());
                const Vec2 at = camera.toScreen(way * away);
                EXPECT_EQ(shown.row(int(screen.height - at.y))[int(at.x)] & 0xFFFFFF, color)
                    << away << " of " << radius << ", towards " << angle;
            }
        }
    }
    Pictures::reset();
}

// ... wherever it goes, and shows more around a large one.
TEST(ArenaWorld, TheCameraFollowsThePlayer) {
    std::vector<double> zooms;
    for (const double length : {100, 9000}) {
        arena::Match match(*arena::Mode::of(arena::endless), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
        arena::World& world = match.localField()->world();
        arena::Snake& me = world.snakes()[size_t(match.player().id)];
        me.length = length, me.deathless = true;
        arena::Camera camera(match, {1334, 750});
        for (int tick = 0; tick < 10 * arena::kTicksPerSecond; ++tick) {
            if (tick == 300) world.place(me, -me.head, 0);  // it comes back elsewhere
            match.steer(tick * 0.002, false);
            match.tick();
            camera.tick();
            EXPECT_LT((camera.toScreen(me.head) - Vec2{667, 375}).length(), 200) << tick;
        }
        zooms.push_back(camera.zoom());
    }
    EXPECT_GT(zooms[0], zooms[1] * 1.2);
}

// What a place is full of lies on either side of the border, but not on both.
TEST(ArenaWorld, ThingsLieWhereTheyBelong) {
    arena::Match match(*arena::Mode::of(arena::domination, 1), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    world.place(world.snakes()[size_t(match.player().id)], {world.radius(), 0}, 0, 0);
    const OwnFolder folder;
    Files::setSearchPaths({folder.path});
    Files::makeFolder(folder.path + "tables");
    Files::write(folder.path + "pictures.json",
                 R"({"pictures": {"stone": {"size": [40, 40], "round": [0, 0, 40, 40], "fill": "#FFFFFF"}}})");
    for (const bool beyond : {false, true}) {
        Files::write(folder.path + "tables/places.json",
                     Json{{"full",
                           {{"things", Json::list({{{"pictures", Json::list({"stone"})},
                                                    {"every", 90},
                                                    {"size", Json::list({30, 40})},
                                                    {"beyond", beyond}}})},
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
                const double away = camera.toWorld({x + 0.5, screen.height - y - 0.5}).length() - world.radius();
                ++(away > 0 ? outside : inside);
            }
        }
        EXPECT_EQ(inside > 1000, !beyond);
        EXPECT_EQ(outside > 1000, beyond);
    }
    Pictures::reset();
}

// Upright, or with the upper side away from the middle of the world.
TEST(ArenaWorld, ThingsFaceAsTheirPlaceWants) {
    arena::Match match(*arena::Mode::of(arena::endless), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    arena::World& world = match.localField()->world();
    const OwnFolder folder;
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
            world.place(world.snakes()[size_t(match.player().id)], head, 0, 0);
            const arena::Camera camera(match, screen);
            const Pixels shown = painted(
                screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), 1e6, 0); },
                camera.transform());
            int right = 0, wrong = 0;
            for (int y = 9; y < shown.height - 9; ++y) {
                for (int x = 9; x < shown.width - 9; ++x) {
                    const Vec2 up =
                        round ? arena::towards(arena::headingOf(camera.toWorld({double(x), 750.0 - y}))) : Vec2{0, 1};
                    auto red = [&](int steps) {  // of the colour there, in percent; -1: nothing lies there
                        const uint32_t pixel = shown.row(y - int(steps * up.y))[x + int(steps * up.x)];
                        const int red = pixel >> 16 & 0xFF, blue = pixel & 0xFF;
                        return red + blue > 100 ? 100 * red / (red + blue) : -1;
                    };
                    if (red(0) >= 0 && red(8) >= 0) ++(red(8) > red(0) ? right : wrong);
                }
            }
            EXPECT_GT(right, 5000);
            EXPECT_LT(wrong, right / 20) << head.x << ", " << head.y << (round ? ", around the middle" : ", upright");
        }
    }
    Pictures::reset();
}

// Whatever lies beyond it is painted, on wide screens too, where one sees across a small field.
TEST(ArenaWorld, TheDeadlyBorderHasNoGap) {
    arena::Match match(*arena::Mode::of(arena::domination, 1), Json::object(), {{1, 2}, {"a"}, {}}, game, 4);
    const OwnFolder folder;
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
            const Vec2 head = arena::towards(place * 0.55) * (radius * place / 12);
            world.place(world.snakes()[size_t(match.player().id)], head, 0, 0);
            const arena::Camera camera(match, screen);
            const Pixels shown = painted(
                screen, [&](Canvas& canvas) { scenery.draw(canvas, camera, match.player(), radius, 0); },
                camera.transform());
            int wrong = 0;
            for (int y = 0; y < shown.height; ++y) {
                for (int x = 0; x < shown.width; ++x) {
                    const double away = camera.toWorld({x + 0.5, screen.height - y - 0.5}).length() - radius;
                    const uint32_t light = shown.row(y)[x] & 0xFF;
                    wrong += (away > 0 && light < 0xFF) || (away < -glow && light > 0);
                }
            }
            EXPECT_EQ(wrong, 0) << screen.width << " wide, at " << head.x << ", " << head.y;
        }
    }
    Pictures::reset();
}

// ARENA_SEEDS=100 plays a hundred of them.
TEST(ArenaWorld, HoldsTogetherWhateverThePlayerDoes) {
    const char* wanted = std::getenv("ARENA_SEEDS");
    for (int seed = 1; seed <= (wanted ? std::atoi(wanted) : 3); ++seed) {
        const Match60 seen = minute(uint64_t(seed));
        EXPECT_GT(seen.bites, 100) << seed;
        EXPECT_GT(seen.deaths, 0) << seed;
    }
}
