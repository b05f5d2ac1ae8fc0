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
constexpr int kFirstId = 2'000'000;  // accids of players begin with 1, or are names
constexpr int64_t kMinuteMillis = 60'000, kMinutesADay = 24 * 60, kChinaOffsetMinutes = 8 * 60;

// Returns a pseudo-random number that depends only on `value`.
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
double fraction(uint64_t dice) { return double(dice >> 11) / double(uint64_t(1) << 53); }  // 0 to 1

// --- Online times. A resident comes online a few times a day, most often in the evening.

struct Stay {
    int from, minutes;  // `from` counts from midnight
};
// How often residents come online in each hour of the day, relative to the other hours.
constexpr int kHours[24] = {5, 3, 2, 2, 2, 2, 4, 6, 7, 7, 7, 8, 10, 9, 8, 9, 11, 13, 14, 15, 16, 15, 12, 8};
constexpr int kMinMinutes = 15, kMaxMinutes = 45;

std::vector<Stay> staysOf(int number, int64_t day) {
    uint64_t dice = mixed(uint64_t(number) << 32 ^ uint64_t(day));
    std::vector<Stay> stays(2 + dice % 4);
    for (Stay& stay : stays) {
        dice = mixed(dice);
        // A random hour. `kHours` tells how likely each one is.
        int left = int(dice % uint64_t(std::accumulate(std::begin(kHours), std::end(kHours), 0))), hour = 0;
        while ((left -= kHours[hour]) >= 0) ++hour;
        stay = {hour * 60 + int((dice >> 20) % 60), kMinMinutes + int((dice >> 40) % (kMaxMinutes - kMinMinutes))};
    }
    return stays;
}

int64_t minuteOf(int64_t now) { return now / kMinuteMillis + kChinaOffsetMinutes; }

// Caches results that depend only on the minute, because many features ask for them all the time.
template <class Value, class... Key>
class ResultCache {
public:
    template <class Work>
    const Value& operator()(const Work& compute, const Key&... key) {
        constexpr size_t kMost = 100;
        if (const auto found = all_.find(std::tie(key...)); found != all_.end()) return found->second;
        Value value = compute();
        if (all_.size() >= kMost) all_.clear();
        return all_.emplace(std::tuple(key...), std::move(value)).first->second;
    }

private:
    std::map<std::tuple<Key...>, Value> all_;
};

// Returns which part of today's matches the resident has played.
double playedFractionToday(int number, int64_t now) {
    constexpr int kMatchMinutes = 5;
    const int minute = int(minuteOf(now) % kMinutesADay);
    int done = 0, all = 0;
    for (const Stay& stay : staysOf(number, gameDay(now))) {
        done += std::clamp(minute - stay.from, 0, stay.minutes) / kMatchMinutes;
        all += stay.minutes / kMatchMinutes;
    }
    return double(done) / all;
}

// --- Boards

using StarsAfter = int64_t (*)(int64_t stars);
std::map<std::string, StarsAfter, std::less<>>& seasonBoards() {
    static std::map<std::string, StarsAfter, std::less<>> all;
    return all;
}

// The scores of a board: those of the first and the hundredth place, between which it interpolates.
struct ScoreCurve {
    double first = 0, hundredth = 0;
    bool accumulates;                 // otherwise, the best match counts
    StarsAfter starsAfter = nullptr;  // null: the board has no seasons
};
// In economy.json, a board has either one pair of scores for each period, or only one pair. Then it adds up results,
// and a period has its share of the score of all time.
ScoreCurve scoreCurveOf(std::string_view name, Period period) {
    constexpr const char* kNames[] = {"day", "week", "month", "all"};
    constexpr double kParts[] = {1. / 60, 7. / 60, 30. / 60, 1};
    const Json& entry = table("economy")["boards"][name];
    const bool accumulates = entry.isList();
    const Json& figures = accumulates ? entry : entry[kNames[int(period)]];
    if (entry["seconds"].flag())
        return {double(speedOf(figures[0].integer())), double(speedOf(figures[1].integer())), accumulates};
    const double part = accumulates ? kParts[int(period)] : 1;
    const auto season = seasonBoards().find(name);
    return {figures[0].number() * part, figures[1].number() * part, accumulates,
            season == seasonBoards().end() ? nullptr : season->second};
}

double valueAt(const ScoreCurve& board, double place) {
    if (board.starsAfter) {  // many residents close together at the bottom, few at the top
        const auto drop = [](double from) { return std::log((from + 3) / 4); };
        return std::max(1., board.first - (board.first - board.hundredth) * drop(place) / drop(100));
    }
    return board.first * std::pow(place, -std::log(board.first / board.hundredth) / std::log(100.));
}

// Returns a resident's place on a board of all time. On the dress board, the place is the number. On most others, the
// same few residents share the first places, because good players are good in all modes. Only the places in ranked
// teams are independent of that. 127 and 301 have no common divisor, so no two residents get the same place.
int placeOf(int number, std::string_view board) {
    if (board == "dress") return number;
    if (board == "teamStars") return number * 127 % (kResidents + 1);
    int first = 1, groupSize = 30;
    for (; number >= first + groupSize; groupSize *= 3) first += groupSize;
    groupSize = std::min(groupSize, kResidents + 1 - first);
    return first + int((uint64_t(number - first) + hash(board) % uint64_t(groupSize)) % uint64_t(groupSize));
}

// Returns the residents' places in one period. They are those of all time, mixed a little. A shorter period is mixed
// more.
std::vector<int> placesIn(std::string_view board, Period period, int64_t periodNumber) {
    constexpr double kMixing[] = {1.2, 0.8, 0.4, 0};
    std::vector<std::pair<double, int>> order;
    for (int number = 1; number <= kResidents; ++number) {
        const double luck =
            fraction(mixed(hash(board) ^ uint64_t(periodNumber) << 16 ^ uint64_t(period) << 12 ^ uint64_t(number)));
        order.emplace_back(std::log(placeOf(number, board)) + (luck - 0.5) * 2 * kMixing[int(period)], number);
    }
    std::sort(order.begin(), order.end());
    std::vector<int> places(kResidents);
    for (size_t i = 0; i < order.size(); ++i) places[size_t(order[i].second) - 1] = int(i) + 1;
    return places;
}

// The stars that a resident has at the end of a month's season.
int64_t starsAtEnd(const Resident& resident, const std::string& board, int64_t month) {
    constexpr int kMostLuck = 20;
    const int luck = resident.pick(board + " " + std::to_string(month), 2 * kMostLuck + 1) - kMostLuck;
    return std::max<int64_t>(1, resident.allTimeScore(board) + luck);
}

// Returns the current stars of each resident, by number. They begin the season with stars from the last one. Some climb
// early in the month, others late.
std::vector<int64_t> seasonStars(const std::string& board, StarsAfter starsAfter, int64_t now) {
    const int64_t month = periodAt(Period::month, now), first = gameDay(periodStart(Period::month, now)),
                  last = gameDay(periodEnd(Period::month, now)) - 1;
    const double elapsed = double(gameDay(now) - first) / double(last - first);
    std::vector<int64_t> stars;
    for (Resident resident{1}; resident.number <= kResidents; ++resident.number) {
        const int64_t start = starsAfter(starsAtEnd(resident, board, month - 1)),
                      end = starsAtEnd(resident, board, month);
        const double pace = 0.5 + resident.pick(board + " pace " + std::to_string(month), 16) / 10.;
        stars.push_back(start + std::llround(double(end - start) * std::pow(elapsed, pace)));
    }
    return stars;
}
}  // namespace

SeasonBoard::SeasonBoard(const char* name, int64_t (*starsAfter)(int64_t stars)) {
    seasonBoards().emplace(name, starsAfter);
}

int64_t speedOf(int64_t seconds) {
    constexpr int64_t kFastest = 360'000'000;  // large enough that every second gives a different speed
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
    const Json& home = homes[pick("home", int(homes.size()))];
    return {home[0].text(), home[1].text()};
}

int Resident::pick(std::string_view question, int count) const {
    return int(mixed(hash(question) ^ uint64_t(number)) % uint64_t(std::max(1, count)));
}

int64_t Resident::allTimeScore(std::string_view board) const {
    const ScoreCurve figures = scoreCurveOf(board, Period::all);
    return figures.first > 0 ? std::llround(valueAt(figures, placeOf(number, board))) : 0;
}

namespace {
bool isOnlineAt(int number, int64_t now) {
    const int64_t minute = minuteOf(now) % kMinutesADay;
    // A stay that began yesterday evening may last over midnight.
    for (int64_t daysBack : {0, 1})
        for (const Stay& stay : staysOf(number, gameDay(now) - daysBack))
            if (int64_t minutesOnline = minute + daysBack * kMinutesADay - stay.from;
                minutesOnline >= 0 && minutesOnline < stay.minutes)
                return true;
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
    // A result of today also counts for the week and the month, and no score is higher than the one of all time.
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
    thread_local ResultCache<std::bitset<kResidents + 1>, int64_t> cache;
    const auto findOnline = [now] {
        std::bitset<kResidents + 1> online;
        for (int i = 1; i <= kResidents; ++i) online[size_t(i)] = isOnlineAt(i, now);
        return online;
    };
    return cache(findOnline, minuteOf(now))[size_t(number)];
}

std::vector<int64_t> simulatedScores(std::string_view name, Period period, int64_t now) {
    thread_local ResultCache<std::vector<int64_t>, std::string, Period, int64_t> boards;
    const std::string board(name);
    return boards([&] { return valuesOn(board, period, now); }, board, period, minuteOf(now));
}
