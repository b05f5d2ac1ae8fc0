#include "server/features/Matches.h"

#include <random>

#include "native/Messages.h"
#include "server/Tables.h"

using arena::Order;

namespace {
// Milliseconds. By then line-up and dress contest are over, with half a second to spare for a slow line.
constexpr int64_t kPreparationMillis = 11'500, kBlackHolePreparationMillis = 10'500;
constexpr double kUpdateSeconds = 0.05,
                 kResultsSeconds = 60;        // seconds between two words; that one can still read the results
constexpr int64_t kCatchUpMillis = 1000;      // milliseconds that it goes faster for; games show nearly as much ahead
constexpr double kPausedCheckSeconds = 0.2;   // whether somebody has come to a match that stands
constexpr int64_t kAwayMillis = 5000;         // milliseconds: each game says every 2 s that it is there
constexpr int64_t kFirstMessageMillis = 300;  // ... and answers the first ticks that it hears at once
constexpr int64_t kNoShowMillis = 30'000;     // after the start
constexpr int64_t kJoinMillis = 1000, kJoinBurst = 10;  // milliseconds between two that hear all anew; before it counts
constexpr int kMostAhead = arena::kTicksPerSecond;      // ticks that an order may be early
constexpr int kTicksPerTurn = arena::kTicksPerSecond / 5;  // ... that are played before the server does something else
constexpr int kAutoReviveTicks = 3 * arena::kTicksPerSecond;  // a fallen snake that steers itself
constexpr int kIdleTicks = 10 * arena::kTicksPerSecond;       // a fallen one in a team whose player does nothing
constexpr int kRoomGone = 4;                                  // a state that the game knows

std::string newKey() {
    std::random_device dice;
    return std::to_string(dice()) + std::to_string(dice());
}
}  // namespace

void Matches::open(const Json& room, const std::vector<std::string>& players) {
    if (!server_.options().later) return;  // a server without time leads none
    const arena::Mode& mode = *arena::Mode::of(room["model"] == "devour" ? arena::devour : arena::team);
    const int64_t id = room["id"].integer(), now = server_.now(),
                  prepares = mode.id == arena::devour ? kBlackHolePreparationMillis : kPreparationMillis;
    Match& match = matches_[id] = {.room = room,
                                   .startsAt = server_.steadyNow() + prepares,
                                   .startDate = (now + prepares) / 1000,
                                   .seed = (now + id) % 1'000'000'007};
    match.field = arena::Field::ofRoom(mode, room["battle"], Json(players), uint64_t(match.seed));
    for (const std::string& accid : players) {
        leave(accid);  // another one
        match.seats.push_back({.accid = accid, .key = newKey(), .lastMessageAt = match.startsAt});
        queueOrder(match, match.seats.size() - 1, Order::steerByComputer);  // until its player's hand steers it
    }
    stepAfter(double(prepares) / 1000, id);
}

void Matches::later(double seconds, std::function<void()> fn) {
    server_.options().later(seconds, [fn = std::move(fn), here = std::weak_ptr(life_)] {
        if (here.lock()) fn();
    });
}

// --- Who is where

std::pair<Matches::Match*, size_t> Matches::seatOf(const std::string& accid) const {
    for (auto& [id, match] : matches_) {
        for (size_t i = 0; i < match.seats.size(); ++i) {
            if (!match.settled && match.seats[i].accid == accid && !match.seats[i].hasLeft) return {&match, i};
        }
    }
    return {};
}

Json Matches::roomOf(const std::string& accid, bool running) const {
    if (const Match* match = seatOf(accid).first) return match->room;
    if (running) return {};
    for (auto one = matches_.rbegin(); one != matches_.rend(); ++one) {
        for (const Seat& seat : one->second.seats) {
            if (seat.accid == accid && !seat.hasLeft) return one->second.room;
        }
    }
    return {};
}

bool Matches::hasBegun(const Json& room) const {
    const auto found = matches_.find(room["id"].integer());
    return found != matches_.end() && server_.steadyNow() >= found->second.startsAt;
}

Json Matches::joinInfo(const Json& room, const std::string& accid) const {
    const auto found = matches_.find(room["id"].integer());
    if (found == matches_.end()) return {};
    const Match& match = found->second;
    Json told{{"seed", match.seed}, {"began", match.startDate}, {"players", Json::list()}};
    for (const Seat& seat : match.seats) {
        told.ensure("players").push(seat.accid);
        if (seat.accid == accid) told.set("key", seat.key);
    }
    return told;
}

// --- Time

int64_t Matches::dueTick(const Match& match) const {
    return std::max<int64_t>(0, (server_.steadyNow() - match.startsAt) * arena::kTicksPerSecond / 1000);
}

void Matches::queueOrder(Match& match, size_t seat, Order::Kind kind, int value) {
    match.pendingOrders.push_back(
        {match.field->world().ticks(), {.kind = kind, .player = uint8_t(seat), .value = int16_t(value)}, 0});
}

void Matches::steerByComputer(Match& match, size_t seat) {
    if (std::exchange(match.seats[seat].steeredByPlayer, false)) queueOrder(match, seat, Order::steerByComputer);
}

void Matches::stepAfter(double seconds, int64_t id) {
    later(seconds, [this, id] {
        due_.push_back(id);
        planTurn();
    });
}

// However many matches there are, and however far behind: the server hears its clients in between.
void Matches::planTurn() {
    if (due_.empty() || std::exchange(turnPlanned_, true)) return;
    later(0, [this] {
        turnPlanned_ = false;
        for (ticksThisTurn_ = 0; !due_.empty() && ticksThisTurn_ < kTicksPerTurn;) {
            const int64_t id = due_.front();
            due_.pop_front();
            step(id);
        }
        planTurn();
    });
}

void Matches::step(int64_t id) {
    const auto found = matches_.find(id);
    if (found == matches_.end()) return;
    try {
        advance(id, found->second);
    } catch (const std::exception& e) {
        if (const auto& log = server_.options().log) log("match " + std::to_string(id) + " failed: " + e.what());
        cancel(id);
    }
}

// What the server itself has stood still for is nobody's time: else snakes would race until it is made up for.
void Matches::skipStall(Match& match) {
    const int64_t behind = (dueTick(match) - match.field->world().ticks()) * 1000 / arena::kTicksPerSecond;
    if (match.paused || behind <= kCatchUpMillis) return;
    match.startsAt += behind - kCatchUpMillis;
    for (Seat& seat : match.seats)
        seat.lastMessageAt = std::min(seat.lastMessageAt + behind - kCatchUpMillis, server_.steadyNow());
}

void Matches::advance(int64_t id, Match& match) {
    skipStall(match);
    const int64_t lasts = server_.steadyNow() - match.startsAt, from = match.field->world().ticks(),
                  due = dueTick(match);
    if (!match.endedByScript && !shouldRun(match)) {
        const bool joined = std::ranges::any_of(match.seats, [](const Seat& seat) { return seat.joinedAt > 0; });
        if (lasts >= kNoShowMillis && !joined) return cancel(id);
        if (lasts >= match.field->mode().matchSeconds * 1000) settle(id, match);
        handleAbsentPlayers(match, 0);
        match.paused = true;
        return stepAfter(kPausedCheckSeconds, id);
    }
    run(match, std::min(due, from + kTicksPerTurn));
    handleAbsentPlayers(match, match.field->world().ticks() - from);
    match.paused = match.paused && !match.finished && match.field->world().ticks() < due;
    if (match.paused) return stepAfter(0, id);
    sendUpdates(match);
    if (!match.finished) return stepAfter(kUpdateSeconds, id);
    settle(id, match);
}

// While a program is there that can show it, or somebody has played enough to be paid if it ended now.
bool Matches::shouldRun(const Match& match) const {
    for (size_t i = 0; i < match.seats.size(); ++i) {
        const Seat& seat = match.seats[i];
        if (seat.connection && server_.steadyNow() - seat.lastMessageAt <= kAwayMillis) return true;
        if (!seat.hasLeft && match.field->hasPlayedEnough(match.field->players()[i])) return true;
    }
    return false;
}

void Matches::run(Match& match, int64_t to) {
    const arena::World& world = match.field->world();
    while (world.ticks() < to && !match.finished) {
        const int64_t tick = world.ticks();
        std::erase_if(match.pendingOrders, [&](const TimedOrder& one) {
            if (one.tick > tick) return false;
            match.obeyedOrders.push_back({tick, one.order, one.ticksEarly});
            match.field->obey(one.order);
            return true;
        });
        match.field->tick();
        ++ticksThisTurn_;
        match.finished = match.endedByScript || match.field->decided();
        if (world.ticks() % arena::kTicksPerSecond == 0)
            match.checksum =
                ",\"check\":[" + std::to_string(world.ticks()) + "," + std::to_string(match.field->hash()) + "]";
    }
}

void Matches::sendUpdates(Match& match) {
    std::string words;
    int64_t from = -1;
    for (Seat& seat : match.seats) {
        if (!seat.connection) continue;
        if (seat.sentUpTo != from) words = updateSince(match, from = seat.sentUpTo);
        seat.sentUpTo = match.field->world().ticks();
        if (!server_.sendToConnection(seat.connection, Messages::MatchTicks, words)) seat.connection = 0;
    }
    match.checksum.clear();
}

// What has happened since that tick.
std::string Matches::updateSince(const Match& match, int64_t from) {
    std::string orders;
    for (auto one = std::ranges::lower_bound(match.obeyedOrders, from, {}, &TimedOrder::tick);
         one != match.obeyedOrders.end(); ++one)
        orders += (orders.empty() ? "" : ",") + one->order.toRow(one->tick, one->ticksEarly);
    return "{\"from\":" + std::to_string(from) + ",\"to\":" + std::to_string(match.field->world().ticks()) +
           ",\"orders\":[" + orders + "]" + match.checksum + (match.finished ? ",\"over\":true}" : "}");
}

// What went wrong ends this match alone. Its players read that it is over, and it costs and brings them nothing.
void Matches::cancel(int64_t id) {
    const auto match = matches_.extract(id);
    for (const Seat& seat : match.mapped().seats) {
        if (seat.hasLeft) continue;
        if (seat.connection)
            server_.sendToConnection(seat.connection, Messages::CrossLogin,
                                     Json{{"roomId", id}, {"state", kRoomGone}}.dump());
        server_.schedule(seat.accid, kMatchOver, {{"roomId", id}, {"status", "2"}});
    }
}

// Who is away or does nothing: the snake goes on by itself, and comes back by itself.
void Matches::handleAbsentPlayers(Match& match, int64_t ticks) {
    const arena::Mode& mode = match.field->mode();
    for (size_t i = 0; i < match.seats.size(); ++i) {
        Seat& seat = match.seats[i];
        const arena::Snake& snake = match.field->snakeOf(match.field->players()[i]);
        seat.deadTicks = snake.alive ? 0 : seat.deadTicks + int(ticks);
        const bool idle = mode.id == arena::team && seat.deadTicks > kIdleTicks;
        if (!seat.connection || server_.steadyNow() - seat.lastMessageAt > kAwayMillis || idle)
            steerByComputer(match, i);
        if (seat.steeredByPlayer || seat.deadTicks <= kAutoReviveTicks) continue;
        queueOrder(match, i, Order::revive, match.field->keptPerMille(table("hd_modelChange"), snake, true));
        seat.deadTicks = 0;
    }
}

// Everybody's is booked, whether they are there or not, and also when the server ends in this very moment. Who has left
// gets nothing, nor does whose own hand steered less than half of the time.
void Matches::settle(int64_t id, Match& match) {
    if (std::exchange(match.settled, true)) return;
    for (size_t i = 0; i < match.seats.size(); ++i) {
        if (match.seats[i].hasLeft) continue;
        const arena::Player& player = match.field->players()[i];
        const bool played = match.endedByScript || match.field->hasPlayedEnough(player);
        server_.schedule(match.seats[i].accid, kMatchOver,
                         match.field->logRecord(player, played ? "1" : "2")
                             .set("roomId", match.room["id"])
                             .set("beginTime", match.startDate));
    }
    later(kResultsSeconds, [this, id] { matches_.erase(id); });
}

// --- What the players say

void Matches::join(Call& call) {
    for (auto& [id, match] : matches_) {
        for (Seat& seat : match.seats) {
            if (seat.key != call.params["key"].text() || seat.hasLeft) continue;
            if (call.params["rules"].integer() != arena::kRulesHash)
                return call.answer(
                    Messages::CrossLogin,
                    {{"roomId", id}, {"state", kRoomGone}, {"info", "游戏有新版本，更新后才能和大家同场对战"}});
            // A game that hears nothing asks again by itself.
            const int64_t now = call.server.steadyNow(), joined = std::max(seat.joinedAt, now) + kJoinMillis;
            if (joined > now + kJoinBurst * kJoinMillis) return;
            seat.joinedAt = joined;
            seat.connection = call.connection;
            // A program that was started anew has been in the hall on its way back.
            if (!call.server.readAccount(seat.accid)["leftHall"].flag())
                call.server.account(seat.accid).set("leftHall", true);
            const bool hasSpoken = seat.lastMessageAt > match.startsAt;
            seat.lastMessageAt = std::max(now, match.startsAt) - (hasSpoken ? 0 : kAwayMillis - kFirstMessageMillis);
            seat.lastOrder = Seat().lastOrder;
            const int64_t known = match.field->world().ticks();
            seat.sentUpTo = std::clamp<int64_t>(call.params["from"].integer(), 0, known);
            if (match.paused) return;  // it hears all once the match has caught up
            server_.sendToConnection(seat.connection, Messages::MatchTicks, updateSince(match, seat.sentUpTo));
            seat.sentUpTo = known;
            return;
        }
    }
    call.answer(Messages::CrossLogin,
                {{"roomId", std::max<int64_t>(1, call.account["room"]["id"].integer())}, {"state", kRoomGone}});
}

// Whose snake it is follows from the connection.
void Matches::steer(Call& call) {
    for (auto& [id, match] : matches_) {
        const auto seat = std::ranges::find(match.seats, call.connection, &Seat::connection);
        if (seat == match.seats.end() || match.settled) continue;
        const size_t player = size_t(seat - match.seats.begin());
        const int64_t now = match.field->world().ticks();
        seat->lastMessageAt = std::max(call.server.steadyNow(), match.startsAt);
        if (match.paused) return;  // the hand means another moment
        Order order{.kind = Order::steer, .player = uint8_t(player), .boost = call.params["boost"].flag()};
        order.value = int16_t(
            std::clamp<int64_t>(call.params["heading"].integer(-1), Order::kStraightOn, Order::kStepsPerTurn - 1));
        // Else it only says that it is there.
        const bool other = !(order == std::exchange(seat->lastOrder, order));  // also when the hand lets go
        const bool turns = other && (order.value >= 0 || order.boost);
        if (!seat->steeredByPlayer && !turns) return;
        if (!std::exchange(seat->steeredByPlayer, true)) queueOrder(match, player, Order::steerByPlayer);
        const int64_t tick = std::clamp(call.params["tick"].integer(), now, now + kMostAhead);
        std::erase_if(match.pendingOrders, [&](const TimedOrder& one) {  // one a tick: nobody floods the others
            return one.tick == tick && one.order.player == player && one.order.kind == Order::steer;
        });
        match.pendingOrders.push_back({tick, order, int(std::clamp<int64_t>(tick - dueTick(match), 0, kMostAhead))});
        return;
    }
}

void Matches::leave(const std::string& accid) {
    const auto [match, seat] = seatOf(accid);
    if (!match) return;
    steerByComputer(*match, seat);
    match->seats[seat].hasLeft = true;
    match->seats[seat].connection = 0;
    if (std::ranges::all_of(match->seats, &Seat::hasLeft)) matches_.erase(match->room["id"].integer());
}

bool Matches::isDead(const std::string& accid) const {
    const auto [match, seat] = seatOf(accid);
    return match && !match->field->snakeOf(match->field->players()[seat]).alive &&
           std::ranges::none_of(match->pendingOrders, [player = seat](const TimedOrder& one) {
               return one.order.kind == Order::revive && one.order.player == player;
           });
}

void Matches::revive(const std::string& accid, bool free) {
    if (!isDead(accid)) return;  // once, however often it is asked for: all players hear of each order
    const auto [match, seat] = seatOf(accid);
    const arena::Snake& snake = match->field->snakeOf(match->field->players()[seat]);
    queueOrder(*match, seat, Order::revive, match->field->keptPerMille(table("hd_modelChange"), snake, free));
}

bool Matches::runTestCommand(const std::string& accid, const std::string& word) {
    const auto [match, seat] = seatOf(accid);
    if (!match) return false;
    if (word == "finish") match->endedByScript = true;
    else queueOrder(*match, seat, Order::die);
    return true;
}

namespace {
Feature running("matches", [](Handlers& on) {
    on.message(Messages::MatchJoin, [](Call& call) { Matches::of(call.server).join(call); });
    on.message(Messages::MatchSteer, [](Call& call) { Matches::of(call.server).steer(call); });
});
}  // namespace
