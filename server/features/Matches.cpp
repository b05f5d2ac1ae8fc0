#include "server/features/Matches.h"

#include <random>

#include "native/Messages.h"
#include "server/Tables.h"

using arena::Order;

namespace {
// Milliseconds. By then line-up and dress contest are over, with half a second to spare for a slow line.
constexpr int64_t kPreparation = 11'500, kBlackHolePreparation = 10'500;
constexpr double kFrame = 0.05, kKept = 60;  // seconds between two words; that one can still read the results
constexpr int64_t kCaughtUp = 1000;          // milliseconds that it goes faster for; games show nearly as much ahead
constexpr double kLooksAgain = 0.2;          // whether somebody has come to a match that stands
constexpr int64_t kSilent = 5000;            // milliseconds: each game says every 2 s that it is there
constexpr int64_t kFirstWord = 300;          // ... and answers the first ticks that it hears at once
constexpr int64_t kNobodyComes = 30'000;     // after the start
constexpr int64_t kEachJoin = 1000, kJoinsAtOnce = 10;  // milliseconds between two that hear all anew; before it counts
constexpr int kMostAhead = arena::kTicksPerSecond;      // ticks that an order may be early
constexpr int kAtOnce = arena::kTicksPerSecond / 5;     // ... that are played before the server does something else
constexpr int kBackAfter = 3 * arena::kTicksPerSecond;  // a fallen snake that steers itself
constexpr int kIdleAfter = 10 * arena::kTicksPerSecond;  // a fallen one in a team whose player does nothing
constexpr int kGone = 4;                                 // a state that the game knows

std::string newKey() {
    std::random_device dice;
    return std::to_string(dice()) + std::to_string(dice());
}
}  // namespace

void Matches::open(const Json& room, const std::vector<std::string>& players) {
    if (!server_.options().later) return;  // a server without time leads none
    const arena::Mode& mode = *arena::Mode::of(room["model"] == "devour" ? arena::devour : arena::team);
    const int64_t id = room["id"].integer(), now = server_.now(),
                  prepares = mode.id == arena::devour ? kBlackHolePreparation : kPreparation;
    Match& match = matches_[id] = {.room = room,
                                   .begins = server_.steady() + prepares,
                                   .date = (now + prepares) / 1000,
                                   .seed = (now + id) % 1'000'000'007};
    match.field = arena::Field::ofRoom(mode, room["battle"], Json(players), uint64_t(match.seed));
    for (const std::string& accid : players) {
        leave(accid);  // another one
        match.seats.push_back({.accid = accid, .key = newKey(), .heard = match.begins});
        give(match, match.seats.size() - 1, Order::goes);  // until its player's hand steers it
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
            if (!match.over && match.seats[i].accid == accid && !match.seats[i].left) return {&match, i};
        }
    }
    return {};
}

Json Matches::roomOf(const std::string& accid, bool running) const {
    if (const Match* match = seatOf(accid).first) return match->room;
    if (running) return {};
    for (auto one = matches_.rbegin(); one != matches_.rend(); ++one) {
        for (const Seat& seat : one->second.seats) {
            if (seat.accid == accid && !seat.left) return one->second.room;
        }
    }
    return {};
}

bool Matches::begun(const Json& room) const {
    const auto found = matches_.find(room["id"].integer());
    return found != matches_.end() && server_.steady() >= found->second.begins;
}

Json Matches::entry(const Json& room, const std::string& accid) const {
    const auto found = matches_.find(room["id"].integer());
    if (found == matches_.end()) return {};
    const Match& match = found->second;
    Json told{{"seed", match.seed}, {"began", match.date}, {"players", Json::list()}};
    for (const Seat& seat : match.seats) {
        told.put("players").push(seat.accid);
        if (seat.accid == accid) told.set("key", seat.key);
    }
    return told;
}

// --- Time

int64_t Matches::clock(const Match& match) const {
    return std::max<int64_t>(0, (server_.steady() - match.begins) * arena::kTicksPerSecond / 1000);
}

void Matches::give(Match& match, size_t seat, Order::Kind kind, int value) {
    match.waiting.push_back(
        {match.field->world().ticks(), {.kind = kind, .player = uint8_t(seat), .value = int16_t(value)}, 0});
}

void Matches::letGo(Match& match, size_t seat) {
    if (std::exchange(match.seats[seat].led, false)) give(match, seat, Order::goes);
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
        for (ran_ = 0; !due_.empty() && ran_ < kAtOnce;) {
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
        goOn(id, found->second);
    } catch (const std::exception& e) {
        if (const auto& log = server_.options().log) log("match " + std::to_string(id) + " failed: " + e.what());
        breakOff(id);
    }
}

// What the server itself has stood still for is nobody's time: else snakes would race until it is made up for.
void Matches::putOff(Match& match) {
    const int64_t behind = (clock(match) - match.field->world().ticks()) * 1000 / arena::kTicksPerSecond;
    if (match.stands || behind <= kCaughtUp) return;
    match.begins += behind - kCaughtUp;
    for (Seat& seat : match.seats) seat.heard = std::min(seat.heard + behind - kCaughtUp, server_.steady());
}

void Matches::goOn(int64_t id, Match& match) {
    putOff(match);
    const int64_t lasts = server_.steady() - match.begins, from = match.field->world().ticks(), due = clock(match);
    if (!match.cut && !goesOn(match)) {
        const bool joined = std::ranges::any_of(match.seats, [](const Seat& seat) { return seat.joined > 0; });
        if (lasts >= kNobodyComes && !joined) return breakOff(id);
        if (lasts >= match.field->mode().seconds * 1000) end(id, match);
        look(match, 0);
        match.stands = true;
        return stepAfter(kLooksAgain, id);
    }
    run(match, std::min(due, from + kAtOnce));
    look(match, match.field->world().ticks() - from);
    match.stands = match.stands && !match.played && match.field->world().ticks() < due;
    if (match.stands) return stepAfter(0, id);
    tell(match);
    if (!match.played) return stepAfter(kFrame, id);
    end(id, match);
}

// While a program is there that can show it, or somebody has played enough to be paid if it ended now.
bool Matches::goesOn(const Match& match) const {
    for (size_t i = 0; i < match.seats.size(); ++i) {
        const Seat& seat = match.seats[i];
        if (seat.line && server_.steady() - seat.heard <= kSilent) return true;
        if (!seat.left && match.field->hasPlayed(match.field->players()[i])) return true;
    }
    return false;
}

void Matches::run(Match& match, int64_t to) {
    const arena::World& world = match.field->world();
    while (world.ticks() < to && !match.played) {
        const int64_t tick = world.ticks();
        std::erase_if(match.waiting, [&](const Waiting& one) {
            if (one.tick > tick) return false;
            match.log.push_back({tick, one.order, one.early});
            match.field->obey(one.order);
            return true;
        });
        match.field->tick();
        ++ran_;
        match.played = match.cut || match.field->decided();
        if (world.ticks() % arena::kTicksPerSecond == 0)
            match.check =
                ",\"check\":[" + std::to_string(world.ticks()) + "," + std::to_string(match.field->hash()) + "]";
    }
}

void Matches::tell(Match& match) {
    std::string words;
    int64_t from = -1;
    for (Seat& seat : match.seats) {
        if (!seat.line) continue;
        if (seat.told != from) words = news(match, from = seat.told);
        seat.told = match.field->world().ticks();
        if (!server_.send(seat.line, Messages::MatchTicks, words)) seat.line = 0;
    }
    match.check.clear();
}

// What has happened since that tick.
std::string Matches::news(const Match& match, int64_t from) {
    std::string orders;
    for (auto one = std::ranges::lower_bound(match.log, from, {}, &Waiting::tick); one != match.log.end(); ++one)
        orders += (orders.empty() ? "" : ",") + one->order.row(one->tick, one->early);
    return "{\"from\":" + std::to_string(from) + ",\"to\":" + std::to_string(match.field->world().ticks()) +
           ",\"orders\":[" + orders + "]" + match.check + (match.played ? ",\"over\":true}" : "}");
}

// What went wrong ends this match alone. Its players read that it is over, and it costs and brings them nothing.
void Matches::breakOff(int64_t id) {
    const auto match = matches_.extract(id);
    for (const Seat& seat : match.mapped().seats) {
        if (seat.left) continue;
        if (seat.line) server_.send(seat.line, Messages::CrossLogin, Json{{"roomId", id}, {"state", kGone}}.dump());
        server_.settle(seat.accid, kMatchOver, {{"roomId", id}, {"status", "2"}});
    }
}

// Who is away or does nothing: the snake goes on by itself, and comes back by itself.
void Matches::look(Match& match, int64_t ticks) {
    const arena::Mode& mode = match.field->mode();
    for (size_t i = 0; i < match.seats.size(); ++i) {
        Seat& seat = match.seats[i];
        const arena::Snake& snake = match.field->snakeOf(match.field->players()[i]);
        seat.fallen = snake.alive ? 0 : seat.fallen + int(ticks);
        const bool idle = mode.id == arena::team && seat.fallen > kIdleAfter;
        if (!seat.line || server_.steady() - seat.heard > kSilent || idle) letGo(match, i);
        if (seat.led || seat.fallen <= kBackAfter) continue;
        give(match, i, Order::revive, match.field->keptBy(table("hd_modelChange"), snake, true));
        seat.fallen = 0;
    }
}

// Everybody's is booked, whether they are there or not, and also when the server ends in this very moment. Who has left
// gets nothing, nor does whose own hand steered less than half of the time.
void Matches::end(int64_t id, Match& match) {
    if (std::exchange(match.over, true)) return;
    for (size_t i = 0; i < match.seats.size(); ++i) {
        if (match.seats[i].left) continue;
        const arena::Player& player = match.field->players()[i];
        const bool played = match.cut || match.field->hasPlayed(player);
        server_.settle(
            match.seats[i].accid, kMatchOver,
            match.field->log(player, played ? "1" : "2").set("roomId", match.room["id"]).set("beginTime", match.date));
    }
    later(kKept, [this, id] { matches_.erase(id); });
}

// --- What the players say

void Matches::join(Call& call) {
    for (auto& [id, match] : matches_) {
        for (Seat& seat : match.seats) {
            if (seat.key != call.params["key"].text() || seat.left) continue;
            if (call.params["rules"].integer() != arena::kRules)
                return call.answer(
                    Messages::CrossLogin,
                    {{"roomId", id}, {"state", kGone}, {"info", "游戏有新版本，更新后才能和大家同场对战"}});
            // A game that hears nothing asks again by itself.
            const int64_t now = call.server.steady(), joined = std::max(seat.joined, now) + kEachJoin;
            if (joined > now + kJoinsAtOnce * kEachJoin) return;
            seat.joined = joined;
            seat.line = call.connection;
            // A program that was started anew has been in the hall on its way back.
            if (!call.server.record(seat.accid)["leftHall"].flag())
                call.server.account(seat.accid).set("leftHall", true);
            const bool hasSpoken = seat.heard > match.begins;
            seat.heard = std::max(now, match.begins) - (hasSpoken ? 0 : kSilent - kFirstWord);
            seat.hand = Seat().hand;
            const int64_t known = match.field->world().ticks();
            seat.told = std::clamp<int64_t>(call.params["from"].integer(), 0, known);
            if (match.stands) return;  // it hears all once the match has caught up
            server_.send(seat.line, Messages::MatchTicks, news(match, seat.told));
            seat.told = known;
            return;
        }
    }
    call.answer(Messages::CrossLogin,
                {{"roomId", std::max<int64_t>(1, call.account["room"]["id"].integer())}, {"state", kGone}});
}

// Whose snake it is follows from the connection.
void Matches::steer(Call& call) {
    for (auto& [id, match] : matches_) {
        const auto seat = std::ranges::find(match.seats, call.connection, &Seat::line);
        if (seat == match.seats.end() || match.over) continue;
        const size_t player = size_t(seat - match.seats.begin());
        const int64_t now = match.field->world().ticks();
        seat->heard = std::max(call.server.steady(), match.begins);
        if (match.stands) return;  // the hand means another moment
        Order order{.kind = Order::steer, .player = uint8_t(player), .boost = call.params["boost"].flag()};
        order.value =
            int16_t(std::clamp<int64_t>(call.params["heading"].integer(-1), Order::kStraightOn, Order::kTurn - 1));
        // Else it only says that it is there.
        const bool other = !(order == std::exchange(seat->hand, order));  // also when the hand lets go
        const bool turns = other && (order.value >= 0 || order.boost);
        if (!seat->led && !turns) return;
        if (!std::exchange(seat->led, true)) give(match, player, Order::comes);
        const int64_t tick = std::clamp(call.params["tick"].integer(), now, now + kMostAhead);
        std::erase_if(match.waiting, [&](const Waiting& one) {  // one a tick: nobody floods the others
            return one.tick == tick && one.order.player == player && one.order.kind == Order::steer;
        });
        match.waiting.push_back({tick, order, int(std::clamp<int64_t>(tick - clock(match), 0, kMostAhead))});
        return;
    }
}

void Matches::leave(const std::string& accid) {
    const auto [match, seat] = seatOf(accid);
    if (!match) return;
    letGo(*match, seat);
    match->seats[seat].left = true;
    match->seats[seat].line = 0;
    if (std::ranges::all_of(match->seats, &Seat::left)) matches_.erase(match->room["id"].integer());
}

bool Matches::lies(const std::string& accid) const {
    const auto [match, seat] = seatOf(accid);
    return match && !match->field->snakeOf(match->field->players()[seat]).alive &&
           std::ranges::none_of(match->waiting, [player = seat](const Waiting& one) {
               return one.order.kind == Order::revive && one.order.player == player;
           });
}

void Matches::revive(const std::string& accid, bool free) {
    if (!lies(accid)) return;  // once, however often it is asked for: all players hear of each order
    const auto [match, seat] = seatOf(accid);
    const arena::Snake& snake = match->field->snakeOf(match->field->players()[seat]);
    give(*match, seat, Order::revive, match->field->keptBy(table("hd_modelChange"), snake, free));
}

bool Matches::play(const std::string& accid, const std::string& word) {
    const auto [match, seat] = seatOf(accid);
    if (!match) return false;
    if (word == "finish") match->cut = true;
    else give(*match, seat, Order::falls);
    return true;
}

namespace {
Feature running("matches", [](Replies& on) {
    on.message(Messages::MatchJoin, [](Call& call) { Matches::of(call.server).join(call); });
    on.message(Messages::MatchSteer, [](Call& call) { Matches::of(call.server).steer(call); });
});
}  // namespace
