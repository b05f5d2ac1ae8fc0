// Tests matches of several players in one room: all games show the same match, whatever happens to their connections,
// and the server pays each player once.
#include <gmock/gmock.h>

#include <ctime>

#include "native/arena/Match.h"
#include "native/Messages.h"
#include "server/features/Matches.h"
#include "server/features/Rooms.h"
#include "server/features/Tiers.h"
#include "server/Residents.h"
#include "tests/test_client.h"

using arena::Feed;

namespace {
constexpr double kFrame = 1.0 / arena::kTicksPerSecond;
constexpr int kRunning = 2, kGone = 4;  // `state` of a CrossLogin message

// A server in simulated time.
class SimulatedServer {
public:
    void after(double seconds, std::function<void()> fn) { timers_.emplace(now + seconds, std::move(fn)); }
    void advance(double seconds) {
        const double end = now + seconds;
        while (!timers_.empty() && timers_.begin()->first <= end) {
            auto entry = timers_.extract(timers_.begin());
            now = std::max(now, entry.key());
            ++events;
            entry.mapped()();
        }
        now = end;
    }
    Json ask(const std::string& link, const std::string& accid, Json params = Json::object()) {
        params.set("publicParams", identity(accid));
        Json reply;
        server.handleHttp("POST", "/link/" + link, params.dump(),
                          [&](const WebReply& httpReply) { reply = Json::parse(httpReply.body); });
        return reply;
    }

    double now = 1'800'000'000;
    int events = 0;  // callbacks that have run

private:
    std::multimap<double, std::function<void()>> timers_;

public:
    LocalServer server{{.veterans = true,
                        .nowMillis = [this] { return int64_t(now * 1000); },
                        .later = [this](double seconds, auto fn) { after(seconds, std::move(fn)); }}};
};

// The part of a player's game that a match needs. `delay`: seconds for each message to the server, and for each reply.
class TestGame {
public:
    TestGame(SimulatedServer& host, std::string accid, double delay)
        : host_(host), accid_(std::move(accid)), delay_(delay), ai_(arena::Temper::greedy, uint64_t(delay * 1000)) {
        game_ = connect(Channel::game);
        send(game_, Messages::LoginIn, loginOf(accid_));
    }
    void search(const char* model) { send(game_, Messages::Matching, {{"gameModel", model}}); }
    void enterMatch() {
        fight_ = connect(Channel::fight);
        send(fight_, Messages::CrossLogin, {{"accid", accid_}});
    }
    void disconnect() { host_.server.handleDisconnect(std::exchange(fight_, 0)); }
    void restartGame() {
        feed.reset();
        disconnect();
        enterMatch();
    }
    void leave() { host_.ask("game_log", accid_, {{"status", "2"}, {"fightModel", 11}, {"roomId", room["roomId"]}}); }

    void playFrame() {
        if (!feed) return;
        arena::Snake own = feed->field().snakeOf(feed->self());  // a copy, because only orders may change the field
        if (own.alive && steers) ai_.steer(feed->field().world(), own);
        if (!own.alive && steers && fight_ && ++deadFrames_ % 120 == 0) {
            if (room["mapId"] == 1) send(game_, Messages::BattleResurrection, {{"type", 1}});
            else host_.ask("devour_resurrection", accid_, {{"type", 0}, {"roomId", room["roomId"]}});
        }
        if (fight_) feed->steer(steers ? std::optional(own.targetHeading) : fixedHeading, steers && own.wantsBoost);
        while (!feed->field().isDecided() && feed->playTick()) {
            const int64_t tick = feed->field().world().ticks();
            if (tick > 0 && tick % arena::kTicksPerSecond == 0) hashes[tick] = feed->field().hash();
        }
    }
    bool isOver() const { return feed && (feed->isFinished() || feed->field().isDecided()); }

    std::unique_ptr<Feed> feed;
    std::map<int64_t, uint32_t> hashes;
    Json room, loginReply;
    // `steers`: the snake steers itself. `silent`: the game sends nothing after joining.
    bool steers = true, silent = false;
    std::optional<double> fixedHeading = {};  // where the snake turns if it doesn't steer itself
    bool failsNextSend = false;               // the next message to this game ends in an exception on the server
    int mostOrdersPerTick = 0;                // the highest number of steering orders that a player had in one tick
    int revivals = 0;                         // orders received
    void sendRaw(int id, const std::string& body) { host_.server.receive(fight_, writeFrame(id, 0, body)); }

private:
    int connect(Channel channel) {
        auto frames = std::make_shared<FrameReader>();
        return host_.server.handleConnect(
            channel,
            [this, frames](const LocalServer::Bytes& bytes) {
                if (failsNextSend) {
                    failsNextSend = false;
                    throw std::runtime_error("broken");
                }
                host_.after(delay_, [this, frames, bytes] {
                    frames->add(*bytes);
                    for (SocketFrame frame; frames->next(frame) == FrameReader::Result::complete;)
                        receive(frame.id, Json::parse(frame.body));
                });
            },
            [] {});
    }
    void send(int connection, int id, const Json& body) {
        host_.after(delay_, [this, connection, bytes = writeFrame(id, 0, body.dump())] {
            host_.server.receive(connection, bytes);
        });
    }
    void receive(int id, const Json& body) {
        if (id == Messages::CreateRoom) room = body;
        if (id == Messages::MatchTicks && feed) feed->receiveTicks(body);
        if (id == Messages::MatchTicks) {
            std::map<std::pair<int64_t, int64_t>, int> orders;
            for (const Json& row : body["orders"]) revivals += row[2] == int(arena::Order::revive);
            for (const Json& row : body["orders"])
                if (row[2] == int(arena::Order::steer))
                    mostOrdersPerTick = std::max(mostOrdersPerTick, ++orders[{row[0].integer(), row[1].integer()}]);
        }
        if (id != Messages::CrossLogin) return;
        loginReply = body;
        if (body["state"] != 1 && body["state"] != 2) return;
        if (feed) return feed->join();
        const arena::Mode& mode = *arena::Mode::of(room["mapId"] == 1 ? arena::team : arena::devour);
        feed = std::make_unique<Feed>(mode, room, accid_, [this](int message, const std::string& text) {
            if (!silent || message == Messages::MatchJoin) send(fight_, message, Json::parse(text));
        });
        feed->join();
    }

    SimulatedServer& host_;
    std::string accid_;
    double delay_;
    arena::SnakeAi ai_;
    int game_ = 0, fight_ = 0, deadFrames_ = 0;
};

// The arena of a game that was just started, in the middle of a match.
struct RestartedGame {
    RestartedGame(SimulatedServer& testHost, const Json& room, const std::string& accid, int mode) : host(testHost) {
        connection = host.server.handleConnect(
            Channel::fight,
            [this](const LocalServer::Bytes& bytes) {
                frames.add(*bytes);
                for (SocketFrame frame; frames.next(frame) == FrameReader::Result::complete;)
                    if (match && frame.id == Messages::MatchTicks) match->receiveTicks(Json::parse(frame.body));
            },
            [] {});
        const arena::Mode& rules = *arena::Mode::of(mode);
        const arena::GameCallbacks game{[this](int key, const Json& value) { reports.emplace(key, value); },
                                        [](int) { return 0; },
                                        [](int, const std::string&) { return std::string("x"); }};
        auto feed = std::make_unique<Feed>(rules, room, accid, [this](int id, const std::string& body) {
            host.after(0, [target = &host, number = connection, bytes = writeFrame(id, 0, body)] {
                target->server.receive(number, bytes);
            });
        });
        match = std::make_unique<arena::Match>(rules, Json{{"accid", accid}}, game, std::move(feed), 0);
        match->endDressContest();
    }
    ~RestartedGame() { host.server.handleDisconnect(connection); }
    void play(double seconds) {
        for (int tick = 0; tick < seconds / kFrame; ++tick) {
            match->steer({}, false);
            match->tick();
            host.advance(kFrame);
        }
    }

    SimulatedServer& host;
    int connection;
    FrameReader frames;
    std::multimap<int, Json> reports;
    std::unique_ptr<arena::Match> match;
};

struct EachRoomMode : testing::TestWithParam<const char*> {
    // Both players search, get into the same room, and join its match.
    void meet(const char* model) {
        host.advance(1);
        fast.search(model);
        slow.search(model);
        for (int tries = 0; tries < 20 && !(fast.room.exists() && slow.room.exists()); ++tries) host.advance(1);
        ASSERT_EQ(fast.room["roomId"], slow.room["roomId"]);
        fast.enterMatch();
        slow.enterMatch();
        host.advance(10);
    }
    void play(double seconds) {
        for (int frame = 0; frame < seconds / kFrame; ++frame) {
            fast.playFrame();
            slow.playFrame();
            host.advance(kFrame);
        }
    }

    SimulatedServer host;
    TestGame fast{host, "200001", 0.01}, slow{host, "200002", 0.12};
};
struct ServerMatches : EachRoomMode {};
}  // namespace

// The slow player disconnects for a while, and later their game's field gets corrupted. Both have many stars
// in ranked teams and none in the black hole, because these change the rules for the computer snakes.
TEST_P(EachRoomMode, AllPlayersSeeTheSameMatch) {
    for (const char* accid : {"200001", "200002"}) host.server.account(accid).ensure("rank").set("stars", 100);
    meet(GetParam());
    EXPECT_EQ(fast.feed->field().rankDifficulty() > 0.5, GetParam() == std::string("rank"));
    play(30);
    slow.disconnect();
    play(40);
    EXPECT_TRUE(fast.feed->field().players()[size_t(fast.feed->self().accid == "200001")].autopilot)
        << "the computer steers for an absent player";
    slow.enterMatch();
    play(10);
    const_cast<arena::World&>(slow.feed->field().world()).snakes()[3].length += 1e-9;
    play(20);
    if (GetParam() == std::string("devour"))
        Matches::of(host.server).runTestCommand("200001", "finish");  // the match would last for four minutes
    for (int i = 0; i < 30 && !(fast.isOver() && slow.isOver()); ++i) play(10);
    EXPECT_TRUE(fast.isOver() && slow.isOver());
    EXPECT_GT(fast.hashes.size(), 80);
    EXPECT_EQ(fast.hashes, slow.hashes);
    EXPECT_EQ(fast.feed->mismatchCount(), 0);
    EXPECT_EQ(slow.feed->mismatchCount(), 1);
}
INSTANTIATE_TEST_SUITE_P(Rooms, EachRoomMode, testing::Values("rank", "devour"));

// The friends see that the player isn't in the hall.
TEST_F(ServerMatches, RestartedGameHasLeftTheHallOnceItRejoins) {
    meet("rank");
    host.ask("refresh_hall", "200002");
    slow.restartGame();
    play(1);
    EXPECT_TRUE(host.server.readAccount("200002")["leftHall"].flag());
}

TEST_F(ServerMatches, InvalidMessagesDontAffectOtherPlayers) {
    meet("rank");
    for (int second = 0; second < 20; ++second) {
        for (const char* body :
             {R"({"tick":-5,"heading":99999999999,"boost":"x"})", R"({"tick":9999999,"heading":-7})", "{",
              R"({"player":0,"accid":"200001","heading":5})", R"({"tick":1e300,"heading":[3]})"})
            slow.sendRaw(Messages::MatchSteer, body);
        slow.sendRaw(Messages::MatchJoin, R"({"key":"","from":-3})");
        slow.sendRaw(Messages::MatchJoin, R"({"key":"1","rules":0})");
        play(1);
    }
    EXPECT_GT(fast.hashes.size(), 15);
    EXPECT_EQ(fast.feed->mismatchCount(), 0);
    EXPECT_EQ(fast.mostOrdersPerTick, 1);
}

// `stranger` connects in another player's name.
TEST_F(ServerMatches, JoiningNeedsTheKeyAndTheSameRules) {
    meet("rank");
    TestClient stranger(host.server, Channel::fight);
    stranger.send(Messages::CrossLogin, {{"accid", "200001"}});
    stranger.messages.clear();
    // without the key
    stranger.send(Messages::MatchJoin, {{"key", "1"}, {"rules", int64_t(arena::kRulesHash)}});
    EXPECT_EQ(stranger.messageIds(), std::vector<int>{Messages::CrossLogin});
    EXPECT_EQ(stranger.messages.back().second["state"], kGone);
    play(3);
    stranger.send(Messages::MatchSteer, {{"tick", 0}, {"heading", 5}});
    EXPECT_EQ(stranger.messages.size(), 1u);
    // with the key, but by other rules
    stranger.messages.clear();
    stranger.send(Messages::MatchJoin, {{"key", fast.room["match"]["key"]}, {"rules", 1}});
    EXPECT_EQ(stranger.messageIds(), std::vector<int>{Messages::CrossLogin});
    EXPECT_THAT(stranger.messages.back().second["info"].text(), testing::HasSubstr("新版本"));
}

// The look-ahead runs ahead of the match, in which the snake may die at any moment.
TEST_F(ServerMatches, LookAheadKeepsTheHeadInsideTheBorder) {
    meet("rank");
    slow.steers = false;
    arena::World shown = slow.feed->field().world();
    int deaths = 0;
    for (int frame = 0; frame < 40 * arena::kTicksPerSecond; ++frame) {
        const arena::Snake& own = slow.feed->field().snakeOf(slow.feed->self());
        slow.fixedHeading = arena::headingOf(own.head);
        deaths += !own.alive;
        play(kFrame);
        slow.feed->lookAhead(shown);
        ASSERT_LE(shown.snakes()[size_t(own.id)].head.length(), shown.radius());
    }
    EXPECT_GT(deaths, 0);
}

// With a slow connection, too, the look-ahead shows the own snake where it will be in the match.
TEST_F(ServerMatches, LookAheadShowsTheLaterPosition) {
    meet("rank");
    play(15);
    arena::World shown = slow.feed->field().world();
    std::map<int64_t, Vec2> positions;
    double totalError = 0;
    int compared = 0;
    for (int frame = 0; frame < 15 * arena::kTicksPerSecond; ++frame) {
        play(kFrame);
        slow.feed->lookAhead(shown);
        positions[shown.ticks()] = shown.snakes()[size_t(slow.feed->self().snake)].head;
        const arena::Snake& own = slow.feed->field().snakeOf(slow.feed->self());
        const auto predicted = positions.find(slow.feed->field().world().ticks());
        if (!own.alive || own.safeTicks > 0 || predicted == positions.end()) continue;
        totalError += (predicted->second - own.head).length();
        ++compared;
    }
    EXPECT_GT(compared, 300);
    EXPECT_LT(totalError / compared, 2);
}

TEST_F(ServerMatches, RevivedSnakeKeepsItsHeadingUntilSteered) {
    meet("rank");
    play(1);
    slow.steers = false;
    for (const double heading : {0.0, 2.0}) {
        slow.fixedHeading = heading;
        play(1);
        Matches::of(host.server).runTestCommand("200002", "die");
        play(0.3);
        slow.fixedHeading.reset();
        play(0.5);
        Matches::of(host.server).revive("200002", true);
        play(0.3);
        const arena::Snake& own = slow.feed->field().snakeOf(slow.feed->self());
        ASSERT_TRUE(own.alive);
        const double expectedHeading = own.heading;
        play(2.5);
        EXPECT_EQ(own.heading, expectedHeading);
    }
}

TEST_F(ServerMatches, SnakeOfAnAbsentPlayerRevivesByItself) {
    meet("rank");
    play(20);
    slow.steers = false;
    slow.disconnect();
    play(6);
    const size_t absent = size_t(&slow.feed->self() - slow.feed->field().players().data());
    auto isAlive = [&] { return fast.feed->field().snakeOf(fast.feed->field().players()[absent]).alive; };
    Matches::of(host.server).runTestCommand("200002", "die");
    play(0.5);
    EXPECT_FALSE(isAlive());
    play(4);
    EXPECT_TRUE(isAlive());
    slow.restartGame();  // without any memory of the match
    play(3);
    EXPECT_EQ(slow.feed->field().world().ticks() / 30, fast.feed->field().world().ticks() / 30);
    EXPECT_FALSE(slow.feed->isSteeredByPlayer()) << "until the player steers";
    slow.steers = true;
    play(1);
    EXPECT_TRUE(slow.feed->isSteeredByPlayer());
    EXPECT_FALSE(fast.feed->field().players()[absent].autopilot);
}

// The first turn after the computer has steered may have the same heading as the last one before.
TEST_F(ServerMatches, SameHeadingTakesTheSnakeBackFromTheComputer) {
    meet("rank");
    play(1);
    fast.steers = slow.steers = false;
    auto isSteeredByPlayer = [&] {
        return !fast.feed->field()
                    .players()[size_t(&slow.feed->self() - slow.feed->field().players().data())]
                    .autopilot;
    };
    auto turn = [&](int heading) {
        slow.sendRaw(Messages::MatchSteer, Json{{"tick", 0}, {"heading", heading}}.dump());
        play(0.5);
    };
    turn(256);
    EXPECT_TRUE(isSteeredByPlayer());
    Matches::of(host.server).runTestCommand("200002", "die");
    play(16);  // the computer takes over the snake of a player who stays dead
    EXPECT_FALSE(isSteeredByPlayer());
    turn(256);
    EXPECT_TRUE(isSteeredByPlayer());
}

// A player who requests a hundred revivals revives once, and the other players receive one order.
TEST_F(ServerMatches, RepeatedRevivalsAreSentOnce) {
    meet("devour");
    play(5);
    fast.steers = false;
    for (const bool dead : {false, true}) {
        if (dead) {
            Matches::of(host.server).runTestCommand("200002", "die");
            host.advance(0.1);
        }
        fast.revivals = 0;
        for (int i = 0; i < 100; ++i) host.ask("devour_resurrection", "200002", {{"type", 0}});
        play(0.5);
        EXPECT_EQ(fast.revivals, int(dead));
    }
}

// A player doesn't pay for a repeated request, or if the match has ended.
TEST_F(ServerMatches, RevivalIsPaidOnce) {
    meet("devour");
    play(5);
    auto cards = [&]() -> Json& { return host.server.account("200002").ensure("bag").ensure("45001"); };
    cards() = 9;
    auto pay = [&](const char* number) {
        return host.ask("devour_resurrection", "200002",
                        {{"type", 1}, {"number", number}, {"roomId", slow.room["roomId"]}})["code"];
    };
    Matches::of(host.server).runTestCommand("200002", "die");
    host.advance(0.1);
    for (const char* number : {"1", "1", "2"}) EXPECT_EQ(pay(number), 0);
    EXPECT_EQ(cards(), 8);
    Matches::of(host.server).runTestCommand("200002", "die");
    Matches::of(host.server).runTestCommand("200001", "finish");
    host.advance(0.1);
    EXPECT_EQ(pay("3"), 0);
    host.advance(5);
    EXPECT_EQ(pay("4"), 0);
    EXPECT_EQ(cards(), 8);
}

// If one match fails, its players lose nothing, and other matches continue.
TEST_F(ServerMatches, ErrorCancelsOnlyItsOwnMatch) {
    host.advance(1);
    fast.search("rank");
    slow.search("devour");
    host.advance(15);
    fast.enterMatch();
    slow.enterMatch();
    play(15);
    const Json before = host.server.account("200001")["rank"];
    fast.failsNextSend = true;
    play(1);
    EXPECT_EQ(fast.loginReply["state"], kGone);
    EXPECT_FALSE(roomOf(host.server, "200001").exists());
    EXPECT_FALSE(host.server.account("200001").has("room"));
    EXPECT_EQ(host.server.account("200001")["rank"], before);
    const size_t seconds = slow.hashes.size();
    play(5);
    EXPECT_EQ(slow.hashes.size(), seconds + 5);
    EXPECT_EQ(slow.feed->mismatchCount(), 0);
}

// The server doesn't simulate a match before somebody has joined. Players who join in time still find the match at the
// tick where it should be.
TEST_F(ServerMatches, MatchWithoutPlayersEndsAndCostsNoStars) {
    // The player joins late, joins and disconnects, joins and sends nothing, or never joins.
    enum { late, disconnected, silent, never };
    for (const int player : {late, disconnected, silent, never}) {
        const bool joinsLate = player == late;
        fast.room = Json();
        fast.search("rank");
        host.advance(12);
        ASSERT_TRUE(fast.room.exists());
        const Json stars = host.server.account("200001")["rank"], history = host.server.account("200001")["history"];
        fast.silent = player == silent;
        if (player == disconnected || player == silent) fast.restartGame();
        host.advance(1);
        if (player == disconnected) fast.disconnect();
        host.advance(33);  // the match starts after about 4 of these seconds
        EXPECT_TRUE(roomOf(host.server, "200001").exists());
        if (joinsLate) {
            fast.enterMatch();
            play(1);
        }
        host.advance(13);
        EXPECT_EQ(roomOf(host.server, "200001").exists(), player != never);
        if (player == silent) {
            EXPECT_LT(fast.feed->pendingTicks(), arena::kTicksPerSecond) << "the match ran only for a moment";
        }
        if (player == silent || player == disconnected) host.advance(260);
        if (joinsLate) {
            play(1);
            EXPECT_GT(fast.feed->field().world().ticks(), 30 * arena::kTicksPerSecond);
            fast.disconnect();
            Matches::of(host.server).runTestCommand("200001", "finish");
            host.advance(2);
        } else {
            EXPECT_FALSE(host.server.account("200001").has("room"));
            EXPECT_EQ(host.server.account("200001")["rank"], stars);
            EXPECT_EQ(host.server.account("200001")["history"], history);
        }
    }
}

// Simulating costs nothing while all players are away. A player who returns finds the match at the tick where it should
// be.
TEST_F(ServerMatches, MatchPausesUntilAPlayerReturns) {
    const auto cpuTime = [](const std::function<void()>& work) {
        const std::clock_t start = std::clock();
        work();
        return std::clock() - start;
    };
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number)
        host.server.readAccount(resident.accid());  // so that the time for creating accounts doesn't count below
    fast.search("rank");
    host.advance(12);
    fast.enterMatch();
    host.advance(12);
    play(10);
    fast.disconnect();
    host.advance(12);  // until then, the player has steered for half of the match, so it continues
    const auto ticks = [&] { return fast.feed->field().world().ticks(); };
    for (const bool isConnected : {false, true}) {  // first without a connection, then with one that sends nothing
        const int64_t before = ticks();
        const auto pausedTime = cpuTime([&] { host.advance(50); });
        if (!isConnected) fast.enterMatch();
        host.events = 0;
        EXPECT_LT(2 * pausedTime, cpuTime([&] { play(3); })) << isConnected;
        EXPECT_GT(host.events, 250) << "the server does other work while the match catches up";
        EXPECT_GT(ticks(), before + 50 * arena::kTicksPerSecond);
        EXPECT_EQ(fast.feed->mismatchCount(), 0);
        EXPECT_TRUE(fast.feed->isSteeredByPlayer());
    }

    fast.disconnect();
    host.advance(190);  // the match has ended
    EXPECT_FALSE(roomOf(host.server, "200001").exists());
    EXPECT_FALSE(host.server.account("200001").has("room"));
    fast.enterMatch();
    play(1);
    EXPECT_TRUE(fast.isOver()) << "the results can still be read";
    EXPECT_EQ(host.server.account("200001")["history"]["matches"], 0);
}

// The server may be blocked by a slow disk, for example. The snakes must not race afterwards to make up for it.
TEST_F(ServerMatches, MatchContinuesWhereItWasAfterAServerStall) {
    meet("rank");
    for (const double stallSeconds : {3.0, 20.0}) {
        play(10);
        const int64_t before = fast.feed->field().world().ticks();
        host.now += stallSeconds;
        play(2);
        EXPECT_LE(fast.feed->field().world().ticks(), before + 3 * arena::kTicksPerSecond + 6) << stallSeconds;
        EXPECT_GE(fast.feed->field().world().ticks(), before + 2 * arena::kTicksPerSecond) << stallSeconds;
        for (const arena::Player& player : fast.feed->field().players()) EXPECT_FALSE(player.autopilot) << stallSeconds;
    }
    EXPECT_EQ(fast.feed->mismatchCount() + slow.feed->mismatchCount(), 0);
}

TEST_F(ServerMatches, PaysForMostOfAMatchEvenIfNobodySeesItsEnd) {
    fast.search("rank");
    host.advance(12);
    fast.enterMatch();
    host.advance(12);
    play(160);
    fast.disconnect();
    host.advance(150);
    EXPECT_EQ(host.server.account("200001")["history"]["matches"], 1);
}

// Otherwise, players who join and leave in a loop could fill the server's memory.
TEST_F(ServerMatches, MatchIsDeletedWhenAllPlayersHaveLeft) {
    meet("devour");
    play(3);
    slow.leave();
    EXPECT_TRUE(Matches::of(host.server).hasBegun(fast.room.set("id", fast.room["roomId"])));
    fast.leave();
    EXPECT_FALSE(Matches::of(host.server).hasBegun(fast.room));
    play(3);
}

TEST_F(ServerMatches, JoinsAreRateLimited) {
    meet("rank");
    play(5);
    TestClient client(host.server, Channel::fight);
    client.send(Messages::CrossLogin, {{"accid", "200002"}});
    auto join = [&] {
        client.messages.clear();
        client.send(Messages::MatchJoin, {{"key", slow.room["match"]["key"]}, {"rules", int64_t(arena::kRulesHash)}});
        return client.messages.size();
    };
    size_t replies = 0;
    for (int i = 0; i < 500; ++i) replies += join();
    EXPECT_LE(replies, 10);
    play(3);  // games also wait this long before they repeat the request
    EXPECT_EQ(join(), 1);
}

TEST_F(ServerMatches, SeatsShowTheirPlayers) {
    struct {
        const char *accid, *name;
        int stars, skin, effect, pendant, dress;
    } players[] = {{"200001", "小近", 40, 10, 2004, 3004, 7}, {"200002", "小远", 4, 13, 2006, 3007, 30}};
    for (const auto& player : players) {
        Json& account = host.server.account(player.accid);
        account.ensure("user").set("nickname", player.name).set("dress_lv", player.dress);
        account.ensure("skins").set("worn", player.skin).set("killSkin", player.effect).set("pendant", player.pendant);
        account.ensure("rank").set("stars", player.stars);
        account.ensure("blackHole").set("stars", 2 * player.stars);
    }
    for (const char* model : {"rank", "devour"}) {
        SCOPED_TRACE(model);
        meet(model);
        for (const auto& player : players) {
            const Json* seat = fast.room.ensure("battle").find("accid", player.accid);
            ASSERT_TRUE(seat);
            EXPECT_EQ((*seat)["nickname"], player.name);
            EXPECT_EQ((*seat)["skinId"], player.skin);
            EXPECT_EQ((*seat)["killSkinId"], player.effect);
            EXPECT_EQ((*seat)["dressLv"], player.dress);
            EXPECT_EQ(Json::parse((*seat)["extraInfo"].text())["pendant_id"], player.pendant);
            EXPECT_EQ((*seat)["rankId"],
                      (model == std::string("rank") ? tierOf(player.stars) : blackHoleTierOf(2 * player.stars))["id"]);
        }
        fast.leave();
        slow.leave();
        fast.disconnect();
        slow.disconnect();
        fast.feed.reset();
        slow.feed.reset();
        fast.room = slow.room = {};
    }
}

// Players who are connected at the end, or have only lost their connection, are paid once. Players who have left aren't
// paid. Reports of the games change nothing.
TEST_F(ServerMatches, EachPlayerIsPaidOnce) {
    struct Case {
        const char* model;
        bool leaves;
    };
    for (const Case& c : {Case{"rank", false}, {"devour", false}, {"devour", true}}) {
        SCOPED_TRACE(c.model);
        fast.disconnect();
        slow.disconnect();
        host.advance(1);
        fast.room = slow.room = {};
        fast.feed.reset();
        slow.feed.reset();
        auto matches = [&](const char* accid) { return host.server.account(accid)["history"]["matches"].integer(); };
        const int64_t matches1 = matches("200001"), matches2 = matches("200002");
        meet(c.model);
        play(20);
        if (c.leaves) slow.leave();
        else slow.disconnect();
        host.ask("game_log", "200001", {{"status", "2"}, {"fightModel", 11}, {"roomId", 12345}});  // about another room
        Matches::of(host.server).runTestCommand("200001", "finish");
        play(1);
        EXPECT_TRUE(fast.isOver());
        for (int i = 0; i < 2; ++i)
            host.ask("game_log", "200001",
                     {{"status", "1"},
                      {"fightModel", c.model == std::string("rank") ? 1 : 11},
                      {"roomId", fast.room["roomId"]}});
        host.advance(5);
        EXPECT_EQ(matches("200001"), matches1 + 1);
        EXPECT_EQ(matches("200002"), matches2 + !c.leaves);
        Json tasks = host.ask("divination_task", "200001")["data"]["list"];
        EXPECT_EQ((*tasks.find("id", 3))["complete"], 1) << "the daily task for a team match counts it";
        EXPECT_FALSE(roomOf(host.server, "200001").exists());
        // For a minute, players can still see the end.
        fast.disconnect();
        fast.enterMatch();
        host.advance(1);
        EXPECT_EQ(fast.loginReply["state"], kRunning);
        host.advance(60);
        fast.disconnect();
        fast.enterMatch();
        host.advance(1);
        EXPECT_EQ(fast.loginReply["roomId"], 0);
    }
}

// Closing the game pays no better than leaving the match. The results show who isn't paid.
TEST_F(ServerMatches, DoesntPayPlayersWhoSteeredLessThanHalf) {
    meet("rank");
    play(60);
    slow.disconnect();
    for (int i = 0; i < 30 && !fast.isOver(); ++i) play(10);
    host.advance(1);
    auto matches = [&](const char* accid) { return host.server.account(accid)["history"]["matches"].integer(); };
    EXPECT_EQ(matches("200001"), 1);
    EXPECT_EQ(matches("200002"), 0);
    EXPECT_FALSE(host.server.account("200002").has("room"));
    for (const char* accid : {"200001", "200002"}) {
        RestartedGame game(host, accid == std::string("200001") ? fast.room : slow.room, accid, arena::team);
        game.play(1);
        ASSERT_EQ(game.reports.count(arena::showFinish), 1u);
        Json own;
        for (const Json& team : game.reports.find(arena::showFinish)->second["matchList"])
            for (const Json& row : team)
                if (row["accid"] == accid) own = row;
        EXPECT_EQ(own["unpaid"].flag(), accid == std::string("200002"));
        EXPECT_TRUE(own["starChange"] == 0 || !own["unpaid"].flag());
    }
}

// A restarted game doesn't show what happened before. But if the snake is dead, it offers a revival.
TEST_F(ServerMatches, RestartedGameOffersARevivalOnlyIfDead) {
    meet("devour");
    play(20);
    fast.disconnect();
    for (const bool dead : {true, false}) {
        if (dead) Matches::of(host.server).runTestCommand("200001", "die");
        host.advance(dead ? 0.2 : 5);
        RestartedGame game(host, fast.room, "200001", arena::devour);
        game.play(0.5);
        EXPECT_GT(game.match->playedSeconds(), 15);
        EXPECT_EQ(game.match->player().alive, !dead);
        EXPECT_EQ(game.reports.count(arena::showFuHuo), size_t(dead));
    }
}

TEST_F(ServerMatches, EventsOfOtherSnakesAreShown) {
    meet("rank");
    RestartedGame game(host, fast.room, "200001", arena::team);
    game.play(5);
    Matches::of(host.server).runTestCommand("200002", "die");
    size_t bites = 0, deaths = 0;
    for (int tick = 0; tick < 2 * arena::kTicksPerSecond; ++tick) {
        game.play(kFrame);
        bites += game.match->world().bites.size();
        deaths += game.match->world().deaths.size();
    }
    EXPECT_GT(bites, 0);
    EXPECT_GT(deaths, 0);
}

// In the black hole, the snake revives by itself after a while, but the offer stays open. The player may be moving the
// mouse to its button, which must not steer the snake.
TEST_F(ServerMatches, RevivalOfferBlocksSteering) {
    meet("devour");
    RestartedGame game(host, fast.room, "200001", arena::devour);
    game.play(2);
    Matches::of(host.server).runTestCommand("200001", "die");
    game.play(16);
    EXPECT_TRUE(game.match->player().alive);
    EXPECT_TRUE(game.match->isSteeringBlocked());
    game.match->setBonus({{"fuhuoType", 6}});
    game.play(0.1);
    EXPECT_FALSE(game.match->isSteeringBlocked());
}

TEST_F(ServerMatches, LeaveDialogBlocksSteering) {
    meet("devour");
    RestartedGame game(host, fast.room, "200001", arena::devour);
    game.play(4);
    for (const auto& [answer, isOpen] : {std::pair("ask", true), {"stay", false}}) {
        game.match->onLeaveDialog(answer);
        EXPECT_EQ(game.match->isSteeringBlocked(), isOpen) << answer;
        const double played = game.match->playedSeconds();
        game.play(1);
        EXPECT_GT(game.match->playedSeconds(), played + 0.5) << "a match in a room doesn't pause";
    }
}

TEST_F(ServerMatches, WarnsWhileTheServerIsSilent) {
    meet("rank");
    RestartedGame game(host, fast.room, "200001", arena::team);
    game.play(5);
    EXPECT_EQ(game.reports.count(arena::showTip), 0u);
    host.server.handleDisconnect(game.connection);
    game.play(8);
    EXPECT_EQ(game.reports.count(arena::showTip), 3u);
    ASSERT_EQ(game.reports.count(arena::silent), 3u);
    EXPECT_GE(std::prev(game.reports.upper_bound(arena::silent))->second.integer(), 6900);
    game.match->onRejoinRefused();  // the game shows a dialog about that
    game.play(40);
    EXPECT_EQ(game.reports.count(arena::showTip), 3u);
    EXPECT_EQ(game.reports.count(arena::connectionGone), 0u);
}

TEST_F(ServerMatches, MatchIsGoneAfterAServerRestart) {
    TestClient player(host.server, Channel::fight);
    host.server.account("200001").set("room", {{"id", 5}, {"model", "devour"}});
    player.send(Messages::CrossLogin, {{"accid", "200001"}});
    EXPECT_EQ(player.messages.back().second["state"], kGone);
    EXPECT_FALSE(roomOf(host.server, "200001").exists());
}
