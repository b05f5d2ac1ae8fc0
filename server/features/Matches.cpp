#include "server/features/Matches.h"

#include <random>

#include "native/Messages.h"
#include "server/Tables.h"

using arena::Order;

namespace {
// Time for the line-up and the dress contest before the match starts, with half a second to spare for slow connections
constexpr int64_t kPreparationMillis = 11'500, kBlackHolePreparationMillis = 10'500;
constexpr double kUpdateSeconds = 0.05;      // between two updates for the players
constexpr double kResultsSeconds = 60;       // how long a settled match is kept, while players read the results
constexpr int64_t kCatchUpMillis = 1000;     // the longest delay that a match catches up with
constexpr double kPausedCheckSeconds = 0.2;  // how often a paused match checks whether a player has returned
constexpr int64_t kAwayMillis = 5000;  // a player is away after this time without a message; games send one every 2 s
// A game that has just joined counts as away after this time already, because it answers the first update at once.
constexpr int64_t kFirstMessageMillis = 300;
constexpr int64_t kNoShowMillis = 30'000;  // after this time, a match that nobody has joined is cancelled
// A player may join once in kJoinMillis, and kJoinBurst times in a row.
constexpr int64_t kJoinMillis = 1000, kJoinBurst = 10;
constexpr int kMaxTicksEarly = arena::kTicksPerSecond;     // ticks that an order may come early
constexpr int kTicksPerTurn = arena::kTicksPerSecond / 5;  // ticks simulated before the server does other work
// after this time, a dead snake revives if the computer steers it
constexpr int kAutoReviveTicks = 3 * arena::kTicksPerSecond;
// After this time, the computer takes over a ranked player's dead snake.
constexpr int kIdleTicks = 10 * arena::kTicksPerSecond;
constexpr int kRoomGone = 4;  // `state` of a CrossLogin message: there is no match to return to

std::string newKey() {
    std::random_device device;
    return std::to_string(device()) + std::to_string(device());
}
}  // namespace

void Matches::open(const Json& room, const std::vector<std::string>& players) {
    if (!server_.options().later) return;  // without timers, no match can run
    const arena::Mode& mode = *arena::Mode::of(room["model"] == "devour" ? arena::devour : arena::team);
    const int64_t id = room["id"].integer(), now = server_.now(),
                  preparationMillis = mode.id == arena::devour ? kBlackHolePreparationMillis : kPreparationMillis;
    Match& match = matches_[id] = {.room = room,
                                   .startsAt = server_.steadyNow() + preparationMillis,
                                   .startDate = (now + preparationMillis) / 1000,
                                   .seed = (now + id) % 1'000'000'007};
    match.field = arena::Field::ofRoom(mode, room["battle"], Json(players), uint64_t(match.seed));
    for (const std::string& accid : players) {
        leave(accid);  // a player is in one match at a time
        match.seats.push_back({.accid = accid, .key = newKey(), .lastMessageAt = match.startsAt});
        queueOrder(match, match.seats.size() - 1, Order::steerByComputer);  // until the player steers
    }
    stepAfter(double(preparationMillis) / 1000, id);
}

void Matches::later(double seconds, std::function<void()> fn) {
    server_.options().later(seconds, [fn = std::move(fn), alive = std::weak_ptr(life_)] {
        if (alive.lock()) fn();
    });
}

// --- Seats and rooms

std::pair<Matches::Match*, size_t> Matches::seatOf(const std::string& accid) const {
    for (auto& [id, match] : matches_) {
        for (size_t i = 0; i < match.seats.size(); ++i) {
            if (!match.settled && match.seats[i].accid == accid && !match.seats[i].hasLeft) return {&match, i};
        }
    }
    return {};
}

Json Matches::roomOf(const std::string& accid, bool runningOnly) const {
    if (const Match* match = seatOf(accid).first) return match->room;
    if (runningOnly) return {};
    for (auto entry = matches_.rbegin(); entry != matches_.rend(); ++entry) {
        for (const Seat& seat : entry->second.seats) {
            if (seat.accid == accid && !seat.hasLeft) return entry->second.room;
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
    Json info{{"seed", match.seed}, {"began", match.startDate}, {"players", Json::list()}};
    for (const Seat& seat : match.seats) {
        info.ensure("players").push(seat.accid);
        if (seat.accid == accid) info.set("key", seat.key);
    }
    return info;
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
    if (!match.seats[seat].steeredByPlayer) return;
    match.seats[seat].steeredByPlayer = false;
    queueOrder(match, seat, Order::steerByComputer);
}

void Matches::stepAfter(double seconds, int64_t id) {
    later(seconds, [this, id] {
        due_.push_back(id);
        planTurn();
    });
}

// Simulates in short turns, so that the server can answer its clients in between, even if many matches are behind.
void Matches::planTurn() {
    if (due_.empty() || turnPlanned_) return;
    turnPlanned_ = true;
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

// Moves the match's start if the server itself was blocked. Otherwise, the snakes would race until the match has caught
// up.
void Matches::skipStall(Match& match) {
    const int64_t behindMillis = (dueTick(match) - match.field->world().ticks()) * 1000 / arena::kTicksPerSecond;
    if (match.paused || behindMillis <= kCatchUpMillis) return;
    match.startsAt += behindMillis - kCatchUpMillis;
    for (Seat& seat : match.seats)
        seat.lastMessageAt = std::min(seat.lastMessageAt + behindMillis - kCatchUpMillis, server_.steadyNow());
}

void Matches::advance(int64_t id, Match& match) {
    skipStall(match);
    const int64_t playedMillis = server_.steadyNow() - match.startsAt, from = match.field->world().ticks(),
                  due = dueTick(match);
    if (!match.endedByScript && !shouldRun(match)) {
        const bool joined = std::ranges::any_of(match.seats, [](const Seat& seat) { return seat.joinLimitTime > 0; });
        if (playedMillis >= kNoShowMillis && !joined) return cancel(id);
        if (playedMillis >= match.field->mode().matchSeconds * 1000) settle(id, match);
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

// Returns true until all players are away, and longer if one has steered for long enough to be paid.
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
        std::erase_if(match.pendingOrders, [&](const TimedOrder& queued) {
            if (queued.tick > tick) return false;
            match.obeyedOrders.push_back({tick, queued.order, queued.ticksEarly});
            match.field->obey(queued.order);
            return true;
        });
        match.field->tick();
        ++ticksThisTurn_;
        match.finished = match.endedByScript || match.field->isDecided();
        if (world.ticks() % arena::kTicksPerSecond == 0)
            match.checksum =
                ",\"check\":[" + std::to_string(world.ticks()) + "," + std::to_string(match.field->hash()) + "]";
    }
}

void Matches::sendUpdates(Match& match) {
    std::string update;
    int64_t updateFrom = -1;
    for (Seat& seat : match.seats) {
        if (!seat.connection) continue;
        if (seat.sentUpTo != updateFrom) {
            updateFrom = seat.sentUpTo;
            update = updateSince(match, updateFrom);
        }
        seat.sentUpTo = match.field->world().ticks();
        if (!server_.sendToConnection(seat.connection, Messages::MatchTicks, update)) seat.connection = 0;
    }
    match.checksum.clear();
}

// Returns the orders since a tick, as a message for the players.
std::string Matches::updateSince(const Match& match, int64_t from) {
    std::string orders;
    for (auto row = std::ranges::lower_bound(match.obeyedOrders, from, {}, &TimedOrder::tick);
         row != match.obeyedOrders.end(); ++row)
        orders += (orders.empty() ? "" : ",") + row->order.toRow(row->tick, row->ticksEarly);
    return "{\"from\":" + std::to_string(from) + ",\"to\":" + std::to_string(match.field->world().ticks()) +
           ",\"orders\":[" + orders + "]" + match.checksum + (match.finished ? ",\"over\":true}" : "}");
}

// Ends a match without a result, after an error or if nobody has joined it. Its players neither win nor lose anything.
void Matches::cancel(int64_t id) {
    const auto match = matches_.extract(id);
    for (const Seat& seat : match.mapped().seats) {
        if (seat.hasLeft) continue;
        if (seat.connection)
            server_.sendToConnection(seat.connection, Messages::CrossLogin,
                                     Json{{"roomId", id}, {"state", kRoomGone}}.dump());
        server_.schedule(seat.accid, kSettleMatchLink, {{"roomId", id}, {"status", "2"}});
    }
}

// Lets the computer steer the snakes of players who are away or idle, and revives such snakes. `ticks`: played since
// the last call.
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

// Schedules the result for each player, connected or not. Scheduled results survive a restart of the server. Players
// who have left get none. Those who steered for less than half of the match aren't paid.
void Matches::settle(int64_t id, Match& match) {
    if (match.settled) return;
    match.settled = true;
    for (size_t i = 0; i < match.seats.size(); ++i) {
        if (match.seats[i].hasLeft) continue;
        const arena::Player& player = match.field->players()[i];
        const bool played = match.endedByScript || match.field->hasPlayedEnough(player);
        server_.schedule(match.seats[i].accid, kSettleMatchLink,
                         match.field->logRecord(player, played ? "1" : "2")
                             .set("roomId", match.room["id"])
                             .set("beginTime", match.startDate));
    }
    later(kResultsSeconds, [this, id] { matches_.erase(id); });
}

// --- Messages from the players

void Matches::join(Call& call) {
    for (auto& [id, match] : matches_) {
        for (Seat& seat : match.seats) {
            if (seat.key != call.params["key"].text() || seat.hasLeft) continue;
            if (call.params["rules"].integer() != arena::kRulesHash)
                return call.answer(
                    Messages::CrossLogin,
                    {{"roomId", id}, {"state", kRoomGone}, {"info", "游戏有新版本，更新后才能和大家同场对战"}});
            // The rate of joins is limited. An ignored game asks again by itself.
            const int64_t now = call.server.steadyNow(), limitTime = std::max(seat.joinLimitTime, now) + kJoinMillis;
            if (limitTime > now + kJoinBurst * kJoinMillis) return;
            seat.joinLimitTime = limitTime;
            seat.connection = call.connection;
            // A restarted game has passed through the hall, which cleared this flag.
            if (!call.server.readAccount(seat.accid)["leftHall"].flag())
                call.server.account(seat.accid).set("leftHall", true);
            const bool hasSentMessage = seat.lastMessageAt > match.startsAt;
            seat.lastMessageAt =
                std::max(now, match.startsAt) - (hasSentMessage ? 0 : kAwayMillis - kFirstMessageMillis);
            seat.lastOrder = Seat().lastOrder;
            const int64_t currentTick = match.field->world().ticks();
            seat.sentUpTo = std::clamp<int64_t>(call.params["from"].integer(), 0, currentTick);
            if (match.paused) return;  // the game gets all ticks once the match has caught up
            server_.sendToConnection(seat.connection, Messages::MatchTicks, updateSince(match, seat.sentUpTo));
            seat.sentUpTo = currentTick;
            return;
        }
    }
    call.answer(Messages::CrossLogin,
                {{"roomId", std::max<int64_t>(1, call.account["room"]["id"].integer())}, {"state", kRoomGone}});
}

// Handles the steering of a player, whom the connection identifies.
void Matches::steer(Call& call) {
    for (auto& [id, match] : matches_) {
        const auto seat = std::ranges::find(match.seats, call.connection, &Seat::connection);
        if (seat == match.seats.end() || match.settled) continue;
        const size_t player = size_t(seat - match.seats.begin());
        const int64_t currentTick = match.field->world().ticks();
        seat->lastMessageAt = std::max(call.server.steadyNow(), match.startsAt);
        if (match.paused) return;  // the player still sees an earlier moment
        Order order{.kind = Order::steer, .player = uint8_t(player), .boost = call.params["boost"].flag()};
        order.value = int16_t(
            std::clamp<int64_t>(call.params["heading"].integer(-1), Order::kStraightOn, Order::kStepsPerTurn - 1));
        const bool changed = !(order == seat->lastOrder);
        seat->lastOrder = order;
        if (!seat->steeredByPlayer) {
            // Only a new turn or boost takes the snake back from the computer. Other messages just show that the player
            // isn't away.
            const bool steers = changed && (order.value >= 0 || order.boost);
            if (!steers) return;
            seat->steeredByPlayer = true;
            queueOrder(match, player, Order::steerByPlayer);
        }
        const int64_t tick = std::clamp(call.params["tick"].integer(), currentTick, currentTick + kMaxTicksEarly);
        // Each player has one order a tick, so that nobody can flood the others.
        std::erase_if(match.pendingOrders, [&](const TimedOrder& one) {
            return one.tick == tick && one.order.player == player && one.order.kind == Order::steer;
        });
        match.pendingOrders.push_back(
            {tick, order, int(std::clamp<int64_t>(tick - dueTick(match), 0, kMaxTicksEarly))});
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
    if (!isDead(accid)) return;  // only once, because every order is sent to all players
    const auto [match, seat] = seatOf(accid);
    const arena::Snake& snake = match->field->snakeOf(match->field->players()[seat]);
    queueOrder(*match, seat, Order::revive, match->field->keptPerMille(table("hd_modelChange"), snake, free));
}

bool Matches::runTestCommand(const std::string& accid, const std::string& command) {
    const auto [match, seat] = seatOf(accid);
    if (!match) return false;
    if (command == "finish") match->endedByScript = true;
    else queueOrder(*match, seat, Order::die);
    return true;
}

namespace {
Feature running("matches", [](Handlers& on) {
    on.message(Messages::MatchJoin, [](Call& call) { Matches::of(call.server).join(call); });
    on.message(Messages::MatchSteer, [](Call& call) { Matches::of(call.server).steer(call); });
});
}  // namespace
