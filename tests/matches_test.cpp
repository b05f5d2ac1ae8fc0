// Matches that several players play together: all come to the same, whatever their lines do, and each is paid once.
#include <gmock/gmock.h>

#include <ctime>

#include "native/arena/Match.h"
#include "native/Messages.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "server/features/Tiers.h"
#include "server/Residents.h"
#include "tests/visitor.h"

using arena::Feed;

namespace {
constexpr double kFrame = 1.0 / arena::kTicksPerSecond;

// A server, and time that costs none.
class Town {
public:
    void after(double seconds, std::function<void()> fn) { plans_.emplace(now + seconds, std::move(fn)); }
    void pass(double seconds) {
        const double end = now + seconds;
        while (!plans_.empty() && plans_.begin()->first <= end) {
            auto next = plans_.extract(plans_.begin());
            now = std::max(now, next.key());
            ++events;
            next.mapped()();
        }
        now = end;
    }
    Json ask(const std::string& link, const std::string& accid, Json params = Json::object()) {
        params.set("publicParams", identity(accid));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](const WebReply& answer) { reply = Json::parse(answer.body); });
        return reply;
    }

    double now = 1'800'000'000;
    int events = 0;

private:
    std::multimap<double, std::function<void()>> plans_;

public:
    LocalServer server{{.veterans = true,
                        .nowMillis = [this] { return int64_t(now * 1000); },
                        .later = [this](double seconds, auto fn) { after(seconds, std::move(fn)); }}};
};

// A player's program, as far as a match needs one. Each way to the server takes `delay` seconds.
class Guest {
public:
    Guest(Town& town, std::string accid, double delay)
        : town_(town), accid_(std::move(accid)), delay_(delay), mind_(arena::Temper::greedy, uint64_t(delay * 1000)) {
        game_ = connect(Channel::game);
        say(game_, Messages::LoginIn, loginOf(accid_));
    }
    void wait(const char* model) { say(game_, Messages::Matching, {{"gameModel", model}}); }
    void enter() {
        fight_ = connect(Channel::fight);
        say(fight_, Messages::CrossLogin, {{"accid", accid_}});
    }
    void vanish() { town_.server.handleDisconnect(std::exchange(fight_, 0)); }
    void restart() { feed.reset(), vanish(), enter(); }  // the whole program
    void leave() { town_.ask("game_log", accid_, {{"status", "2"}, {"fightModel", 11}, {"roomId", room["roomId"]}}); }

    void frame() {
        if (!feed) return;
        const arena::Snake& mine = feed->field().snakeOf(feed->self());
        arena::Snake me = mine;
        if (me.alive && steers) mind_.steer(feed->field().world(), me);
        if (!me.alive && steers && fight_ && ++fallen_ % 120 == 0) {
            if (room["mapId"] == 1) say(game_, Messages::BattleResurrection, {{"type", 1}});
            else town_.ask("devour_resurrection", accid_, {{"type", 0}, {"roomId", room["roomId"]}});
        }
        if (fight_) feed->steer(steers ? std::optional(me.targetHeading) : finger, steers && me.wantsBoost);
        while (!feed->field().decided() && feed->playTick()) {
            const int64_t tick = feed->field().world().ticks();
            if (tick > 0 && tick % arena::kTicksPerSecond == 0) hashes[tick] = feed->field().hash();
        }
    }
    bool over() const { return feed && (feed->finished() || feed->field().decided()); }

    std::unique_ptr<Feed> feed;
    std::map<int64_t, uint32_t> hashes;
    Json room, entered;
    bool steers = true, silent = false;
    std::optional<double> finger = {};  // where else it points
    bool breaks = false;                // the next word to it ends in an exception
    int most = 0;                       // orders of one player in one tick
    int revivals = 0;
    void raw(int id, const std::string& body) { town_.server.receive(fight_, writeFrame(id, 0, body)); }

private:
    int connect(Channel channel) {
        auto frames = std::make_shared<FrameReader>();
        return town_.server.handleConnect(
            channel,
            [this, frames](const LocalServer::Bytes& bytes) {
                if (std::exchange(breaks, false)) throw std::runtime_error("broken");
                town_.after(delay_, [this, frames, bytes] {
                    frames->add(*bytes);
                    for (SocketFrame frame; frames->next(frame) == FrameReader::Result::complete;)
                        hear(frame.id, Json::parse(frame.body));
                });
            },
            [] {});
    }
    void say(int line, int id, const Json& body) {
        town_.after(delay_,
                    [this, line, bytes = writeFrame(id, 0, body.dump())] { town_.server.receive(line, bytes); });
    }
    void hear(int id, const Json& body) {
        if (id == Messages::CreateRoom) room = body;
        if (id == Messages::MatchTicks && feed) feed->receiveTicks(body);
        if (id == Messages::MatchTicks) {
            std::map<std::pair<int64_t, int64_t>, int> orders;
            for (const Json& row : body["orders"]) revivals += row[2] == int(arena::Order::revive);
            for (const Json& row : body["orders"])
                if (row[2] == int(arena::Order::steer))
                    most = std::max(most, ++orders[{row[0].integer(), row[1].integer()}]);
        }
        if (id != Messages::CrossLogin) return;
        entered = body;
        if (body["state"] != 1 && body["state"] != 2) return;
        if (feed) return feed->join();
        const arena::Mode& mode = *arena::Mode::of(room["mapId"] == 1 ? arena::team : arena::devour);
        feed = std::make_unique<Feed>(mode, room, accid_, [this](int message, const std::string& text) {
            if (!silent || message == Messages::MatchJoin) say(fight_, message, Json::parse(text));
        });
        feed->join();
    }

    Town& town_;
    std::string accid_;
    double delay_;
    arena::SnakeAi mind_;
    int game_ = 0, fight_ = 0, fallen_ = 0;
};

// The arena of a program that was just started in the middle of a match.
struct Program {
    Program(Town& in, const Json& room, const std::string& accid, int mode) : town(in) {
        line = town.server.handleConnect(
            Channel::fight,
            [this](const LocalServer::Bytes& bytes) {
                frames.add(*bytes);
                for (SocketFrame frame; frames.next(frame) == FrameReader::Result::complete;)
                    if (match && frame.id == Messages::MatchTicks) match->receiveTicks(Json::parse(frame.body));
            },
            [] {});
        const arena::Mode& rules = *arena::Mode::of(mode);
        const arena::Game game{[this](int key, const Json& value) { told.emplace(key, value); }, [](int) { return 0; },
                               [](int, const std::string&) { return std::string("x"); }};
        auto feed = std::make_unique<Feed>(rules, room, accid, [this](int id, const std::string& body) {
            town.after(0, [to = &town, at = line, bytes = writeFrame(id, 0, body)] { to->server.receive(at, bytes); });
        });
        match = std::make_unique<arena::Match>(rules, Json{{"accid", accid}}, game, std::move(feed), 0);
        match->endDressContest();
    }
    ~Program() { town.server.handleDisconnect(line); }
    void play(double seconds) {
        for (int tick = 0; tick < seconds / kFrame; ++tick) match->steer({}, false), match->tick(), town.pass(kFrame);
    }

    Town& town;
    int line;
    FrameReader frames;
    std::multimap<int, Json> told;
    std::unique_ptr<arena::Match> match;
};

struct Together : testing::TestWithParam<const char*> {
    // Both wait, are put into one room, and come to its server.
    void meet(const char* model) {
        town.pass(1);
        near.wait(model), far.wait(model);
        for (int tries = 0; tries < 20 && !(near.room.exists() && far.room.exists()); ++tries) town.pass(1);
        ASSERT_EQ(near.room["roomId"], far.room["roomId"]);
        near.enter(), far.enter();
        town.pass(10);
    }
    void play(double seconds) {
        for (int frame = 0; frame < seconds / kFrame; ++frame) near.frame(), far.frame(), town.pass(kFrame);
    }
    int64_t letters(const std::string& accid) { return int64_t(town.server.account(accid)["mail"].dump().size()); }

    Town town;
    Guest near{town, "200001", 0.01}, far{town, "200002", 0.12};
};
struct TwoInARoom : Together {};
}  // namespace

// One is on a slow line and away for a while, and once something goes wrong in its memory. Both stand high.
TEST_P(Together, AllSeeTheSameMatch) {
    for (const char* accid : {"200001", "200002"}) town.server.account(accid).ensure("rank").set("stars", 100);
    meet(GetParam());
    EXPECT_EQ(near.feed->field().rankDifficulty() > 0.5, GetParam() == std::string("rank"));
    play(30);
    far.vanish();
    play(40);
    EXPECT_TRUE(near.feed->field().players()[size_t(near.feed->self().accid == "200001")].autopilot)
        << "who is away is steered";
    far.enter();
    play(10);
    const_cast<arena::World&>(far.feed->field().world()).snakes()[3].length += 1e-9;
    play(20);
    if (GetParam() == std::string("devour"))
        Matches::of(town.server).runTestCommand("200001", "finish");  // after four minutes
    for (int i = 0; i < 30 && !(near.over() && far.over()); ++i) play(10);
    EXPECT_TRUE(near.over() && far.over());
    EXPECT_GT(near.hashes.size(), 80);
    EXPECT_EQ(near.hashes, far.hashes);
    EXPECT_EQ(near.feed->mismatchCount(), 0);
    EXPECT_EQ(far.feed->mismatchCount(), 1);
}
INSTANTIATE_TEST_SUITE_P(Rooms, Together, testing::Values("rank", "devour"));

// Its friends are told so until it is back in the hall for good.
TEST_F(TwoInARoom, AProgramThatComesBackIntoTheMatchHasLeftTheHall) {
    meet("rank");
    town.ask("refresh_hall", "200002");
    far.restart();
    play(1);
    EXPECT_TRUE(town.server.readAccount("200002")["leftHall"].flag());
}

TEST_F(TwoInARoom, NonsenseStaysWithWhoSendsIt) {
    meet("rank");
    for (int second = 0; second < 20; ++second) {
        for (const char* body :
             {R"({"tick":-5,"heading":99999999999,"boost":"x"})", R"({"tick":9999999,"heading":-7})", "{",
              R"({"player":0,"accid":"200001","heading":5})", R"({"tick":1e300,"heading":[3]})"})
            far.raw(Messages::MatchSteer, body);
        far.raw(Messages::MatchJoin, R"({"key":"","from":-3})");
        far.raw(Messages::MatchJoin, R"({"key":"1","rules":0})");
        play(1);
    }
    EXPECT_GT(near.hashes.size(), 15);
    EXPECT_EQ(near.feed->mismatchCount(), 0);
    EXPECT_EQ(near.most, 1);
}

// A stranger who knows the account, but not the key.
TEST_F(TwoInARoom, TheKeyAloneOpensTheMatch) {
    meet("rank");
    Visitor stranger(town.server, Channel::fight);
    stranger.send(Messages::CrossLogin, {{"accid", "200001"}});
    stranger.heard.clear();
    stranger.send(Messages::MatchJoin, {{"key", "1"}, {"rules", int64_t(arena::kRulesHash)}});
    EXPECT_EQ(stranger.ids(), std::vector<int>{Messages::CrossLogin});
    EXPECT_EQ(stranger.heard.back().second["state"], 4);
    play(3);
    stranger.send(Messages::MatchSteer, {{"tick", 0}, {"heading", 5}});
    EXPECT_EQ(stranger.heard.size(), 1u);
    // ... and who has it plays by the same rules.
    stranger.heard.clear();
    stranger.send(Messages::MatchJoin, {{"key", near.room["match"]["key"]}, {"rules", 1}});
    EXPECT_EQ(stranger.ids(), std::vector<int>{Messages::CrossLogin});
    EXPECT_THAT(stranger.heard.back().second["info"].text(), testing::HasSubstr("新版本"));
}

// What is shown runs ahead of the match, in which the snake may die at any moment.
TEST_F(TwoInARoom, TheOwnHeadIsNeverSeenBeyondTheBorder) {
    meet("rank");
    far.steers = false;
    arena::World shown = far.feed->field().world();
    int falls = 0;
    for (int frame = 0; frame < 40 * arena::kTicksPerSecond; ++frame) {
        const arena::Snake& me = far.feed->field().snakeOf(far.feed->self());
        far.finger = arena::headingOf(me.head);
        falls += !me.alive;
        play(kFrame);
        far.feed->lookAhead(shown);
        ASSERT_LE(shown.snakes()[size_t(me.id)].head.length(), shown.radius());
    }
    EXPECT_GT(falls, 0);
}

// On a slow line, too: where one sees oneself is where one is, once the match has come as far.
TEST_F(TwoInARoom, WhatIsShownAheadComesTrue) {
    meet("rank");
    play(15);
    arena::World shown = far.feed->field().world();
    std::map<int64_t, Vec2> seen;
    double off = 0;
    int compared = 0;
    for (int frame = 0; frame < 15 * arena::kTicksPerSecond; ++frame) {
        play(kFrame);
        far.feed->lookAhead(shown);
        seen[shown.ticks()] = shown.snakes()[size_t(far.feed->self().snake)].head;
        const arena::Snake& me = far.feed->field().snakeOf(far.feed->self());
        const auto known = seen.find(far.feed->field().world().ticks());
        if (!me.alive || me.safeTicks > 0 || known == seen.end()) continue;
        off += (known->second - me.head).length();
        ++compared;
    }
    EXPECT_GT(compared, 300);
    EXPECT_LT(off / compared, 2);
}

TEST_F(TwoInARoom, AfterARevivalTheSnakeGoesOnStraightUntilItIsTurned) {
    meet("rank");
    play(1);
    far.steers = false;
    for (const double before : {0.0, 2.0}) {
        far.finger = before;
        play(1);
        Matches::of(town.server).runTestCommand("200002", "die");
        play(0.3);
        far.finger.reset();
        play(0.5);
        Matches::of(town.server).revive("200002", true);
        play(0.3);
        const arena::Snake& me = far.feed->field().snakeOf(far.feed->self());
        ASSERT_TRUE(me.alive);
        const double heading = me.heading;
        play(2.5);
        EXPECT_EQ(me.heading, heading);
    }
}

TEST_F(TwoInARoom, ASnakeThatNobodySteersComesBackByItself) {
    meet("rank");
    play(20);
    far.steers = false;
    far.vanish();
    play(6);
    const size_t away = size_t(&far.feed->self() - far.feed->field().players().data());
    auto alive = [&] { return near.feed->field().snakeOf(near.feed->field().players()[away]).alive; };
    Matches::of(town.server).runTestCommand("200002", "die");
    play(0.5);
    EXPECT_FALSE(alive());
    play(4);
    EXPECT_TRUE(alive());
    far.restart();  // with nothing but what the room told
    play(3);
    EXPECT_EQ(far.feed->field().world().ticks() / 30, near.feed->field().world().ticks() / 30);
    EXPECT_FALSE(far.feed->steeredByPlayer()) << "until the hand turns it";
    far.steers = true;
    play(1);
    EXPECT_TRUE(far.feed->steeredByPlayer());
    EXPECT_FALSE(near.feed->field().players()[away].autopilot);
}

// The finger may point where it did before it let go.
TEST_F(TwoInARoom, TheSameTurnCountsAgainAfterTheHandWasEmpty) {
    meet("rank");
    play(1);
    near.steers = far.steers = false;
    auto led = [&] {
        return !near.feed->field().players()[size_t(&far.feed->self() - far.feed->field().players().data())].autopilot;
    };
    auto turn = [&](int heading) {
        far.raw(Messages::MatchSteer, Json{{"tick", 0}, {"heading", heading}}.dump());
        play(0.5);
    };
    turn(256);
    EXPECT_TRUE(led());
    Matches::of(town.server).runTestCommand("200002", "die");
    play(16);  // fallen for long, it goes on by itself
    EXPECT_FALSE(led());
    turn(256);
    EXPECT_TRUE(led());
}

// Who asks for a hundred revivals comes back once, and nobody hears of the others.
TEST_F(TwoInARoom, RevivalsFloodNobody) {
    meet("devour");
    play(5);
    near.steers = false;
    for (const bool dead : {false, true}) {
        if (dead) Matches::of(town.server).runTestCommand("200002", "die"), town.pass(0.1);
        near.revivals = 0;
        for (int i = 0; i < 100; ++i) town.ask("devour_resurrection", "200002", {{"type", 0}});
        play(0.5);
        EXPECT_EQ(near.revivals, int(dead));
    }
}

// Whoever asks twice at once, or as the match ends, pays for no revival that they don't get.
TEST_F(TwoInARoom, ARevivalIsPaidOnce) {
    meet("devour");
    play(5);
    auto cards = [&]() -> Json& { return town.server.account("200002").ensure("bag").ensure("45001"); };
    cards() = 9;
    auto pay = [&](const char* number) {
        return town.ask("devour_resurrection", "200002",
                        {{"type", 1}, {"number", number}, {"roomId", far.room["roomId"]}})["code"];
    };
    Matches::of(town.server).runTestCommand("200002", "die");
    town.pass(0.1);
    for (const char* number : {"1", "1", "2"}) EXPECT_EQ(pay(number), 0);
    EXPECT_EQ(cards(), 8);
    Matches::of(town.server).runTestCommand("200002", "die");
    Matches::of(town.server).runTestCommand("200001", "finish");
    town.pass(0.1);
    EXPECT_EQ(pay("3"), 0);
    town.pass(5);
    EXPECT_EQ(pay("4"), 0);
    EXPECT_EQ(cards(), 8);
}

// What goes wrong in one match ends it for its players, who lose nothing, and for nobody else.
TEST_F(TwoInARoom, ABrokenMatchEndsAlone) {
    town.pass(1);
    near.wait("rank"), far.wait("devour");
    town.pass(15);
    near.enter(), far.enter();
    play(15);
    const Json before = town.server.account("200001")["rank"];
    near.breaks = true;
    play(1);
    EXPECT_EQ(near.entered["state"], 4);
    EXPECT_FALSE(roomOf(town.server, "200001").exists());
    EXPECT_FALSE(town.server.account("200001").has("room"));
    EXPECT_EQ(town.server.account("200001")["rank"], before);
    const size_t seconds = far.hashes.size();
    play(5);
    EXPECT_EQ(far.hashes.size(), seconds + 5);
    EXPECT_EQ(far.feed->mismatchCount(), 0);
}

// A room costs nothing before somebody's program is there, and who comes in time finds the match as far as it should be.
TEST_F(TwoInARoom, AMatchThatNobodyJoinsEndsAndCostsNoStar) {
    enum { stays, goes, silent, never };
    for (const int guest : {stays, goes, silent, never}) {
        const bool comes = guest == stays;
        near.room = Json();
        near.wait("rank");
        town.pass(12);
        ASSERT_TRUE(near.room.exists());
        const Json stars = town.server.account("200001")["rank"], history = town.server.account("200001")["history"];
        near.silent = guest == silent;
        if (guest == goes || guest == silent) near.restart();
        town.pass(1);
        if (guest == goes) near.vanish();
        town.pass(33);  // some 4 of which pass before the start
        EXPECT_TRUE(roomOf(town.server, "200001").exists());
        if (comes) near.enter(), play(1);
        town.pass(13);
        EXPECT_EQ(roomOf(town.server, "200001").exists(), guest != never);
        if (guest == silent) {
            EXPECT_LT(near.feed->pendingTicks(), arena::kTicksPerSecond) << "so much was played for it";
        }
        if (guest == silent || guest == goes) town.pass(260);
        if (comes) {
            play(1);
            EXPECT_GT(near.feed->field().world().ticks(), 30 * arena::kTicksPerSecond);
            near.vanish();
            Matches::of(town.server).runTestCommand("200001", "finish");
            town.pass(2);
        } else {
            EXPECT_FALSE(town.server.account("200001").has("room"));
            EXPECT_EQ(town.server.account("200001")["rank"], stars);
            EXPECT_EQ(town.server.account("200001")["history"], history);
        }
    }
}

// Nor does one whose programs have all gone, or say nothing. Who comes back finds it as far as it should be.
TEST_F(TwoInARoom, AMatchThatNobodySeesStandsStillUntilSomebodyComes) {
    const auto took = [](const std::function<void()>& what) {
        const std::clock_t start = std::clock();
        what();
        return std::clock() - start;
    };
    for (Resident who{1}; who.number <= kResidents; ++who.number)
        town.server.readAccount(who.accid());  // made at leisure
    near.wait("rank");
    town.pass(12);
    near.enter();
    town.pass(12);
    play(10);
    near.vanish();
    town.pass(12);  // until then it could have ended, and would be paid
    const auto ticks = [&] { return near.feed->field().world().ticks(); };
    for (const bool open : {false, true}) {  // the line
        const int64_t before = ticks();
        const auto standing = took([&] { town.pass(50); });
        if (!open) near.enter();
        town.events = 0;
        EXPECT_LT(2 * standing, took([&] { play(3); })) << open;
        EXPECT_GT(town.events, 250) << "others are served while it catches up";
        EXPECT_GT(ticks(), before + 50 * arena::kTicksPerSecond);
        EXPECT_EQ(near.feed->mismatchCount(), 0);
        EXPECT_TRUE(near.feed->steeredByPlayer());
    }

    near.vanish();
    town.pass(190);  // after its end
    EXPECT_FALSE(roomOf(town.server, "200001").exists());
    EXPECT_FALSE(town.server.account("200001").has("room"));
    near.enter();
    play(1);
    EXPECT_TRUE(near.over()) << "the results can still be read";
    EXPECT_EQ(town.server.account("200001")["history"]["matches"], 0);
}

// A slow disk, say. Nobody has seen anything of that time, so nobody's snake has to race through it.
TEST_F(TwoInARoom, WhenTheServerStandsStillTheMatchGoesOnWhereItWas) {
    meet("rank");
    for (const double still : {3.0, 20.0}) {
        play(10);
        const int64_t before = near.feed->field().world().ticks();
        town.now += still;
        play(2);
        EXPECT_LE(near.feed->field().world().ticks(), before + 3 * arena::kTicksPerSecond + 6) << still;
        EXPECT_GE(near.feed->field().world().ticks(), before + 2 * arena::kTicksPerSecond) << still;
        for (const arena::Player& one : near.feed->field().players()) EXPECT_FALSE(one.autopilot) << still;
    }
    EXPECT_EQ(near.feed->mismatchCount() + far.feed->mismatchCount(), 0);
}

TEST_F(TwoInARoom, WhoHasPlayedMostOfAMatchIsPaidThoughNobodySeesItsEnd) {
    near.wait("rank");
    town.pass(12);
    near.enter();
    town.pass(12);
    play(160);
    near.vanish();
    town.pass(150);
    EXPECT_EQ(town.server.account("200001")["history"]["matches"], 1);
}

// Else who joins and leaves in a loop fills the server.
TEST_F(TwoInARoom, AMatchThatAllHaveLeftIsGone) {
    meet("devour");
    play(3);
    far.leave();
    EXPECT_TRUE(Matches::of(town.server).hasBegun(near.room.set("id", near.room["roomId"])));
    near.leave();
    EXPECT_FALSE(Matches::of(town.server).hasBegun(near.room));
    play(3);
}

TEST_F(TwoInARoom, NobodyHearsAllAnewWithoutEnd) {
    meet("rank");
    play(5);
    Visitor greedy(town.server, Channel::fight);
    greedy.send(Messages::CrossLogin, {{"accid", "200002"}});
    auto ask = [&] {
        greedy.heard.clear();
        greedy.send(Messages::MatchJoin, {{"key", far.room["match"]["key"]}, {"rules", int64_t(arena::kRulesHash)}});
        return greedy.heard.size();
    };
    size_t heard = 0;
    for (int i = 0; i < 500; ++i) heard += ask();
    EXPECT_LE(heard, 10);
    play(3);  // as soon as a game asks again
    EXPECT_EQ(ask(), 1);
}

TEST_F(TwoInARoom, EachSeatIsThatOfItsPlayer) {
    struct {
        const char *accid, *name;
        int stars, skin, effect, pendant, dress;
    } players[] = {{"200001", "小近", 40, 10, 2004, 3004, 7}, {"200002", "小远", 4, 13, 2006, 3007, 30}};
    for (const auto& one : players) {
        Json& account = town.server.account(one.accid);
        account.ensure("user").set("nickname", one.name).set("dress_lv", one.dress);
        account.ensure("skins").set("worn", one.skin).set("killSkin", one.effect).set("pendant", one.pendant);
        account.ensure("rank").set("stars", one.stars);
        account.ensure("blackHole").set("stars", 2 * one.stars);
    }
    for (const char* model : {"rank", "devour"}) {
        SCOPED_TRACE(model);
        meet(model);
        for (const auto& one : players) {
            const Json* seat = near.room.ensure("battle").find("accid", one.accid);
            ASSERT_TRUE(seat);
            EXPECT_EQ((*seat)["nickname"], one.name);
            EXPECT_EQ((*seat)["skinId"], one.skin);
            EXPECT_EQ((*seat)["killSkinId"], one.effect);
            EXPECT_EQ((*seat)["dressLv"], one.dress);
            EXPECT_EQ(Json::parse((*seat)["extraInfo"].text())["pendant_id"], one.pendant);
            EXPECT_EQ((*seat)["rankId"],
                      (model == std::string("rank") ? tierOf(one.stars) : blackHoleTierOf(2 * one.stars))["id"]);
        }
        near.leave(), far.leave();
        near.vanish(), far.vanish();
        near.feed.reset(), far.feed.reset();
        near.room = far.room = {};
    }
}

// Who is there, and who is away at the end, is paid once; who has left, not at all; and what a game says changes nothing.
TEST_F(TwoInARoom, TheServerPaysOnce) {
    struct Case {
        const char* model;
        bool leaves;
    };
    for (const Case& c : {Case{"rank", false}, {"devour", false}, {"devour", true}}) {
        SCOPED_TRACE(c.model);
        near.vanish(), far.vanish();
        town.pass(1);
        near.room = far.room = {};
        near.feed.reset(), far.feed.reset();
        auto matches = [&](const char* accid) { return town.server.account(accid)["history"]["matches"].integer(); };
        const int64_t first = matches("200001"), second = matches("200002");
        meet(c.model);
        play(20);
        if (c.leaves) far.leave();
        else far.vanish();
        town.ask("game_log", "200001", {{"status", "2"}, {"fightModel", 11}, {"roomId", 12345}});  // of another room
        Matches::of(town.server).runTestCommand("200001", "finish");
        play(1);
        EXPECT_TRUE(near.over());
        for (int i = 0; i < 2; ++i)
            town.ask("game_log", "200001",
                     {{"status", "1"},
                      {"fightModel", c.model == std::string("rank") ? 1 : 11},
                      {"roomId", near.room["roomId"]}});
        town.pass(5);
        EXPECT_EQ(matches("200001"), first + 1);
        EXPECT_EQ(matches("200002"), second + !c.leaves);
        Json tasks = town.ask("divination_task", "200001")["data"]["list"];
        EXPECT_EQ((*tasks.find("id", 3))["complete"], 1) << "a team match a day";
        EXPECT_FALSE(roomOf(town.server, "200001").exists());
        // Within a minute the end can still be seen.
        near.vanish();
        near.enter();
        town.pass(1);
        EXPECT_EQ(near.entered["state"], 2);
        town.pass(60);
        near.vanish();
        near.enter();
        town.pass(1);
        EXPECT_EQ(near.entered["roomId"], 0);
    }
}

// Killing the program pays no better than leaving, and the results say so.
TEST_F(TwoInARoom, WhoHasSteeredLessThanHalfIsNotPaid) {
    meet("rank");
    play(60);
    far.vanish();
    for (int i = 0; i < 30 && !near.over(); ++i) play(10);
    town.pass(1);
    auto matches = [&](const char* accid) { return town.server.account(accid)["history"]["matches"].integer(); };
    EXPECT_EQ(matches("200001"), 1);
    EXPECT_EQ(matches("200002"), 0);
    EXPECT_FALSE(town.server.account("200002").has("room"));
    for (const char* accid : {"200001", "200002"}) {
        Program anew(town, accid == std::string("200001") ? near.room : far.room, accid, arena::team);
        anew.play(1);
        ASSERT_EQ(anew.told.count(arena::showFinish), 1u);
        Json own;
        for (const Json& team : anew.told.find(arena::showFinish)->second["matchList"])
            for (const Json& row : team)
                if (row["accid"] == accid) own = row;
        EXPECT_EQ(own["unpaid"].flag(), accid == std::string("200002"));
        EXPECT_TRUE(own["starChange"] == 0 || !own["unpaid"].flag());
    }
}

// What is long past is told to nobody who comes back, but for the offer of a snake that still lies there.
TEST_F(TwoInARoom, OnlyWhoComesBackDeadIsOfferedARevival) {
    meet("devour");
    play(20);
    near.vanish();
    for (const bool dead : {true, false}) {
        if (dead) Matches::of(town.server).runTestCommand("200001", "die");
        town.pass(dead ? 0.2 : 5);
        Program anew(town, near.room, "200001", arena::devour);
        anew.play(0.5);
        EXPECT_GT(anew.match->playedSeconds(), 15);
        EXPECT_EQ(anew.match->player().alive, !dead);
        EXPECT_EQ(anew.told.count(arena::showFuHuo), size_t(dead));
    }
}

TEST_F(TwoInARoom, WhatTheOthersDoIsSeen) {
    meet("rank");
    Program program(town, near.room, "200001", arena::team);
    program.play(5);
    Matches::of(town.server).runTestCommand("200002", "die");
    size_t bites = 0, deaths = 0;
    for (int tick = 0; tick < 2 * arena::kTicksPerSecond; ++tick) {
        program.play(kFrame);
        bites += program.match->world().bites.size(), deaths += program.match->world().deaths.size();
    }
    EXPECT_GT(bites, 0);
    EXPECT_GT(deaths, 0);
}

// In the black hole the offer stands, though the snake comes back by itself after a while: the mouse is on its way to the
// button.
TEST_F(TwoInARoom, NobodySteersBehindAnOpenOffer) {
    meet("devour");
    Program program(town, near.room, "200001", arena::devour);
    program.play(2);
    Matches::of(town.server).runTestCommand("200001", "die");
    program.play(16);
    EXPECT_TRUE(program.match->player().alive);
    EXPECT_TRUE(program.match->isSteeringBlocked());
    program.match->setBonus({{"fuhuoType", 6}});
    program.play(0.1);
    EXPECT_FALSE(program.match->isSteeringBlocked());
}

TEST_F(TwoInARoom, NobodySteersBehindTheQuestionWhetherToLeave) {
    meet("devour");
    Program program(town, near.room, "200001", arena::devour);
    program.play(4);
    for (const auto& [word, waits] : {std::pair("ask", true), {"stay", false}}) {
        program.match->onLeaveDialog(word);
        EXPECT_EQ(program.match->isSteeringBlocked(), waits) << word;
        const double played = program.match->playedSeconds();
        program.play(1);
        EXPECT_GT(program.match->playedSeconds(), played + 0.5) << "a room waits for nobody";
    }
}

TEST_F(TwoInARoom, ASilentLineIsToldOfUntilSomethingIsHeard) {
    meet("rank");
    Program anew(town, near.room, "200001", arena::team);
    anew.play(5);
    EXPECT_EQ(anew.told.count(arena::showTip), 0u);
    town.server.handleDisconnect(anew.line);
    anew.play(8);
    EXPECT_EQ(anew.told.count(arena::showTip), 3u);
    ASSERT_EQ(anew.told.count(arena::silent), 3u);
    EXPECT_GE(std::prev(anew.told.upper_bound(arena::silent))->second.integer(), 6900);
    anew.match->onRejoinRefused();  // a dialog says so
    anew.play(40);
    EXPECT_EQ(anew.told.count(arena::showTip), 3u);
    EXPECT_EQ(anew.told.count(arena::connectionGone), 0u);
}

TEST_F(TwoInARoom, AfterARestartOfTheServerTheMatchIsGone) {
    Visitor player(town.server, Channel::fight);
    town.server.account("200001").set("room", {{"id", 5}, {"model", "devour"}});
    player.send(Messages::CrossLogin, {{"accid", "200001"}});
    EXPECT_EQ(player.heard.back().second["state"], 4);
    EXPECT_FALSE(roomOf(town.server, "200001").exists()) << "nobody has left it";
}
