#include "server/Residents.h"

#include <algorithm>
#include <bitset>
#include <charconv>
#include <cmath>
#include <map>
#include <numeric>
#include <tuple>

#include "server/Tables.h"

namespace {
constexpr int kFirstId = 2'000'000;  // the ids of real players begin with 1, or are names
constexpr int64_t kMinuteMillis = 60'000, kMinutesADay = 24 * 60, kChinaOffsetMinutes = 8 * 60;

uint64_t mixed(uint64_t value) {
    value += 0x9E3779B97F4A7C15;
    value = (value ^ value >> 30) * 0xBF58476D1CE4E5B9;
    value = (value ^ value >> 27) * 0x94D049BB133111EB;
    return value ^ value >> 31;
}
uint64_t hash(std::string_view text) {
    uint64_t sum = 0;
    for (unsigned char c : text) sum = mixed(sum ^ c);
    return sum;
}
double share(uint64_t dice) { return double(dice >> 11) / double(uint64_t(1) << 53); }  // 0 to 1

// --- A day: some stays online, most of them in the evening

struct Stay {
    int from, minutes;
};
// How many come in each hour of the day.
constexpr int kHours[24] = {5, 3, 2, 2, 2, 2, 4, 6, 7, 7, 7, 8, 10, 9, 8, 9, 11, 13, 14, 15, 16, 15, 12, 8};
constexpr int kShortest = 15, kLongest = 45;

std::vector<Stay> staysOf(int number, int64_t day) {
    uint64_t dice = mixed(uint64_t(number) << 32 ^ uint64_t(day));
    std::vector<Stay> stays(2 + dice % 4);
    for (Stay& stay : stays) {
        dice = mixed(dice);
        int left = int(dice % uint64_t(std::accumulate(std::begin(kHours), std::end(kHours), 0))), hour = 0;
        while ((left -= kHours[hour]) >= 0) ++hour;
        stay = {hour * 60 + int((dice >> 20) % 60), kShortest + int((dice >> 40) % (kLongest - kShortest))};
    }
    return stays;
}

int64_t minuteOf(int64_t now) { return now / kMinuteMillis + kChinaOffsetMinutes; }

// What residents do follows from the minute alone, and all features ask for it all the time.
template <class Value, class... Question>
class ResultCache {
public:
    template <class Work>
    const Value& operator()(const Work& work, const Question&... question) {
        constexpr size_t kMost = 100;
        if (const auto found = all_.find(std::tie(question...)); found != all_.end()) return found->second;
        Value value = work();
        if (all_.size() >= kMost) all_.clear();
        return all_.emplace(std::tuple(question...), std::move(value)).first->second;
    }

private:
    std::map<std::tuple<Question...>, Value> all_;
};

// How much of the day's play is done, match by match.
double playedFractionToday(int number, int64_t now) {
    constexpr int kMatch = 5;
    const int minute = int(minuteOf(now) % kMinutesADay);
    int done = 0, all = 0;
    for (const Stay& stay : staysOf(number, gameDay(now))) {
        done += std::clamp(minute - stay.from, 0, stay.minutes) / kMatch;
        all += stay.minutes / kMatch;
    }
    return double(done) / all;
}

// --- Boards

using StarsAfter = int64_t (*)(int64_t stars);  // returns the stars that the next season begins with
// The boards with seasons, by name.
std::map<std::string, StarsAfter, std::less<>>& seasonBoards() {
    static std::map<std::string, StarsAfter, std::less<>> all;
    return all;
}

struct ScoreCurve {
    double first = 0, hundredth = 0;
    bool accumulates;                 // grows with each day, else the best match counts
    StarsAfter starsAfter = nullptr;  // null: the board has no seasons
};
// A board that gives no periods of its own collects over all time; a period has its part of that.
ScoreCurve scoreCurveOf(std::string_view name, Period period) {
    constexpr const char* kNames[] = {"day", "week", "month", "all"};
    constexpr double kParts[] = {1. / 60, 7. / 60, 30. / 60, 1};
    const Json& row = table("economy")["boards"][name];
    const bool adds = row.isList();
    const Json& figures = adds ? row : row[kNames[int(period)]];
    if (row["seconds"].flag())
        return {double(speedOf(figures[0].integer())), double(speedOf(figures[1].integer())), adds};
    const double part = adds ? kParts[int(period)] : 1;
    const auto season = seasonBoards().find(name);
    return {figures[0].number() * part, figures[1].number() * part, adds,
            season == seasonBoards().end() ? nullptr : season->second};
}

double valueAt(const ScoreCurve& board, double place) {
    if (board.starsAfter) {  // many residents close together at the bottom, few at the top
        const auto drop = [](double from) { return std::log((from + 3) / 4); };
        return std::max(1., board.first - (board.first - board.hundredth) * drop(place) / drop(100));
    }
    return board.first * std::pow(place, -std::log(board.first / board.hundredth) / std::log(100.));
}

// The place that a resident holds over all time. Clothes go by the number itself; and who is strong in one thing is so in
// others: the same few share the first places of all boards, others those below, and so on. Only the places in ranked
// teams have nothing to do with clothes. 127 and 301 have no common divisor, so no two residents get the same place.
int placeOf(int number, std::string_view board) {
    if (board == "dress") return number;
    if (board == "teamStars") return number * 127 % (kResidents + 1);
    int first = 1, among = 30;
    for (; number >= first + among; among *= 3) first += among;
    among = std::min(among, kResidents + 1 - first);
    return first + int((uint64_t(number - first) + hash(board) % uint64_t(among)) % uint64_t(among));
}

// The order of one period: that of all time, shaken, the more the shorter it is.
std::vector<int> placesIn(std::string_view board, Period period, int64_t which) {
    constexpr double kShaken[] = {1.2, 0.8, 0.4, 0};
    std::vector<std::pair<double, int>> order;
    for (int number = 1; number <= kResidents; ++number) {
        const double luck =
            share(mixed(hash(board) ^ uint64_t(which) << 16 ^ uint64_t(period) << 12 ^ uint64_t(number)));
        order.emplace_back(std::log(placeOf(number, board)) + (luck - 0.5) * 2 * kShaken[int(period)], number);
    }
    std::sort(order.begin(), order.end());
    std::vector<int> places(kResidents);
    for (size_t i = 0; i < order.size(); ++i) places[size_t(order[i].second) - 1] = int(i) + 1;
    return places;
}

// The stars that a resident has at the end of a month's season.
int64_t starsAtEnd(const Resident& who, const std::string& board, int64_t month) {
    constexpr int kMostLuck = 20;
    const int luck = who.pick(board + " " + std::to_string(month), 2 * kMostLuck + 1) - kMostLuck;
    return std::max<int64_t>(1, who.allTimeScore(board) + luck);
}

// Returns the stars that each resident has today, by number. They begin the season with what is left of the last one. Some
// climb early in the month, others late.
std::vector<int64_t> seasonStars(const std::string& board, StarsAfter starsAfter, int64_t now) {
    const int64_t month = periodAt(Period::month, now), first = gameDay(periodStart(Period::month, now)),
                  last = gameDay(periodEnd(Period::month, now)) - 1;
    const double elapsed = double(gameDay(now) - first) / double(last - first);
    std::vector<int64_t> stars;
    for (Resident who{1}; who.number <= kResidents; ++who.number) {
        const int64_t start = starsAfter(starsAtEnd(who, board, month - 1)), end = starsAtEnd(who, board, month);
        const double pace = 0.5 + who.pick(board + " pace " + std::to_string(month), 16) / 10.;
        stars.push_back(start + std::llround(double(end - start) * std::pow(elapsed, pace)));
    }
    return stars;
}
}  // namespace

SeasonBoard::SeasonBoard(const char* name, int64_t (*starsAfter)(int64_t stars)) {
    seasonBoards().emplace(name, starsAfter);
}

int64_t speedOf(int64_t seconds) {
    constexpr int64_t kFastest = 360'000'000;  // so much that whole numbers tell every second apart
    return seconds > 0 ? (kFastest + seconds / 2) / seconds : 0;
}

Resident Resident::byId(std::string_view accid) {
    int id = 0;
    auto [end, error] = std::from_chars(accid.data(), accid.data() + accid.size(), id);
    const bool whole = error == std::errc() && end == accid.data() + accid.size();
    return {whole && id > kFirstId && id <= kFirstId + kResidents ? id - kFirstId : 0};
}

std::string Resident::accid() const { return std::to_string(kFirstId + number); }
std::string Resident::nickname() const { return table("arenaNames")[number - 1].text(); }

Resident::Home Resident::home() const {
    const Json& homes = table("residents")["homes"];
    const Json& one = homes[pick("home", int(homes.size()))];
    return {one[0].text(), one[1].text()};
}

int Resident::pick(std::string_view question, int of) const {
    return int(mixed(hash(question) ^ uint64_t(number)) % uint64_t(std::max(1, of)));
}

int64_t Resident::allTimeScore(std::string_view board) const {
    const ScoreCurve figures = scoreCurveOf(board, Period::all);
    return figures.first > 0 ? std::llround(valueAt(figures, placeOf(number, board))) : 0;
}

namespace {
bool isOnlineAt(int number, int64_t now) {
    const int64_t minute = minuteOf(now) % kMinutesADay;
    // Who came late may stay over midnight.
    for (int64_t back : {0, 1})
        for (const Stay& stay : staysOf(number, gameDay(now) - back))
            if (int64_t in = minute + back * kMinutesADay - stay.from; in >= 0 && in < stay.minutes) return true;
    return false;
}

std::vector<int64_t> valuesOn(const std::string& name, Period period, int64_t now) {
    const ScoreCurve board = scoreCurveOf(name, period);
    if (board.first <= 0) return {};
    if (board.starsAfter) return seasonStars(name, board.starsAfter, now);
    const std::vector<int> places = placesIn(name, period, periodAt(period, now));
    const int64_t first = gameDay(periodStart(period, now)), days = gameDay(periodEnd(period, now)) - first;
    std::vector<int64_t> values;
    for (int number = 1; number <= kResidents; ++number) {
        double value = valueAt(board, places[size_t(number) - 1]);
        if (period != Period::all) {
            const double done = double(gameDay(now) - first + playedFractionToday(number, now)) / double(days);
            value *= board.accumulates ? done : std::sqrt(done);
        }
        values.push_back(std::llround(value));
    }
    // A day's deed counts for its week and month, too, and none is beyond what they ever did.
    if (period == Period::all) return values;
    const std::vector<int64_t> today = period == Period::day ? values : simulatedScores(name, Period::day, now);
    for (int number = 1; number <= kResidents; ++number) {
        int64_t& value = values[size_t(number) - 1];
        value = std::min(std::max(value, today[size_t(number) - 1]), Resident{number}.allTimeScore(name));
    }
    return values;
}
}  // namespace

bool Resident::isOnline(int64_t now) const {
    thread_local ResultCache<std::bitset<kResidents + 1>, int64_t> there;
    const auto all = [now] {
        std::bitset<kResidents + 1> staying;
        for (int one = 1; one <= kResidents; ++one) staying[size_t(one)] = isOnlineAt(one, now);
        return staying;
    };
    return there(all, minuteOf(now))[size_t(number)];
}

std::vector<int64_t> simulatedScores(std::string_view name, Period period, int64_t now) {
    thread_local ResultCache<std::vector<int64_t>, std::string, Period, int64_t> boards;
    const std::string board(name);
    return boards([&] { return valuesOn(board, period, now); }, board, period, minuteOf(now));
}
