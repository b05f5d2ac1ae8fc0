// Ranked teams race to a sum of lengths. A crash costs half of one's own. On whose body a golden dragon crashes, feeds
// the whole team for the rest of the match.

#include "match/Challenges.h"
#include "match/Field.h"
#include "match/Texts.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;
constexpr double kGoal = 4000;
constexpr int kCalledEach = 100;                  // of the last points
constexpr double kStartsAt = 0.7, kApart = 0.34;  // of the radius; radians between two of a team
constexpr double kLeast = 100, kLost = 0.5;       // length, after a crash
constexpr double kClearLead = 40;
constexpr double kHelp = 0.15;     // more growth for a team with people in it, against those without; none at the top
constexpr double kLessFood = 0.4;  // at the top, where a match would be over sooner

constexpr int kDragonSkin = 224;
constexpr double kDragonEach = 60, kDragonLength = 1000, kLonger = 500;  // seconds; each is longer than the one before
constexpr Bonus kFeasts[] = {{20, 0, 0}, {20, 0.1, 0}, {20, 0.1, 10}};

constexpr double kHuntEach = 4, kHuntLasts = 5, kSight = 640;
constexpr int64_t kRowTicks = 10 * kTicksPerSecond;  // the next kill of a row comes within them
constexpr int kRow = 3;
enum Title : int { longest = 1, deadliest, unhurt, slayer, unstoppable };
}  // namespace

Regatta::Regatta(Field& field, uint64_t seed)
    : Challenge(field, seed), mind_(Temper::greedy, chance_.next()), dragonDue_(kDragonEach) {
    // One zero for each team. Team numbers start at 1, so the sum of team t stands at index t - 1.
    race = Race{kGoal, std::vector<double>(size_t(field.mode().teams))};
}

// Guards the indexing of `sums`: `count()` casts and subtracts 1 without a check of its own.
bool Regatta::inTeam(const Snake& snake) const { return snake.team > 0 && size_t(snake.team) <= race->sums.size(); }

// Each team on its own part of the field, heads inwards.
void Regatta::begin() {
    const double climbed = field_.climbed();
    // With `climbed` at 0.5, the food is multiplied by 1 - 0.4 * 0.5 = 0.8.
    world().setFood(field_.mode().food * (1 - kLessFood * climbed));
    std::map<int, int> seats;
    std::set<int> withPeople;
    for (const Player& one : field_.players()) withPeople.insert(field_.snakeOf(one).team);
    for (Snake& snake : world().snakes()) {
        if (!inTeam(snake)) continue;
        // The set holds each team once, so equal sizes mean that every team has people in it, and
        // then nobody gets the help.
        if (withPeople.size() < race->sums.size() && withPeople.contains(snake.team))
            snake.bonus.growth += kHelp * (1 - climbed);
        // The seat counts up from 0 within each team, and the 2 taken from it puts the third snake
        // on the team's middle angle: the first stands 0.68 radians before it, the fifth 0.68
        // after it.
        const double angle = 2 * kPi * snake.team / double(race->sums.size()) + kApart * (seats[snake.team]++ - 2);
        const Vec2 at = towards(angle) * (world().radius() * kStartsAt);
        world().place(snake, at, headingOf(-at));
    }
    // Fills the sums before the first tick, so that `won()` doesn't read zeros.
    count();
}

// The order matters. Deaths come first, because they shorten snakes that `count()` then sums up,
// and `tellLead()` reads those sums. A dead dragon must also have its new due time before `roam()`
// runs, or the next one would appear at once, as the old time has passed.
void Regatta::tick() {
    for (const Death& death : world().deaths) fallen(death);
    count();
    tellLead();
    roam();
    sendHunter();
}

// Sums up afresh each time, so growth and crashes need no bookkeeping of their own.
void Regatta::count() {
    std::ranges::fill(race->sums, 0);
    for (const Snake& snake : world().snakes()) {
        if (inTeam(snake)) race->sums[size_t(snake.team) - 1] += snake.length;
    }
}

bool Regatta::won() const { return std::ranges::max(race->sums) >= race->goal; }

void Regatta::tellLead() {
    const auto first = std::ranges::max_element(race->sums);
    const int team = int(first - race->sums.begin()) + 1;
    // The margin is measured against the leader last announced, so two teams of nearly equal
    // length don't set off a call at every change. If that leader has 1000, another team is called
    // at 1041 but not at 1040.
    if (team != lead_ && *first > race->sums[size_t(lead_) - 1] + kClearLead) {
        for (const Player& one : field_.players()) {
            const int own = field_.snakeOf(one).team;
            if (own == team) say(texts::kWeLead, one.snake);
            else if (own == lead_) say(texts::kOvertaken, one.snake);
        }
        lead_ = team;
    }
    // Rounds up to whole steps: 230 missing points are called as 300.
    const int missing = int(std::ceil(race->missing() / kCalledEach)) * kCalledEach;
    // `missing_` only falls here, so a leader who crashes and regains the length doesn't cause the
    // same call twice.
    if (missing <= 0 || missing >= missing_) return;
    missing_ = missing;
    if (missing == Race::kSpurt) return say(texts::kSpurt);
    for (const Player& one : field_.players()) {
        const bool own = field_.snakeOf(one).team == team;
        say((own ? texts::kWeMiss : texts::kTheyMiss) + std::to_string(missing) + "！", one.snake);
    }
}

// --- What everybody does

void Regatta::fallen(const Death& death) {
    if (death.killer != kNobody) {
        Deeds& killer = deeds_[death.killer];
        // Only the gap to the previous kill counts, not the whole span: kills at 0, 8 and 17
        // seconds make a row of 3. A gap of exactly 10 seconds starts again at 1.
        killer.row = world().ticks() - killer.lastKill < kRowTicks ? killer.row + 1 : 1;
        killer.longestRow = std::max(killer.longestRow, killer.row);
        killer.lastKill = world().ticks();
    }
    // Leaves before the crash is counted and the length halved. The kill has already entered the
    // killer's row.
    if (death.snake == dragon_) return felled(death.killer);
    ++deeds_[death.snake].crashes;
    Snake& dead = world().snakes()[size_t(death.snake)];
    // A length of 300 becomes 150, but 150 becomes 100, not 75.
    dead.length = std::max(kLeast, dead.length * kLost);
}

// Only a strictly greater measure denies a title, so snakes that tie all earn it.
std::vector<int> Regatta::titles(const Snake& snake) const {
    auto most = [&](auto measure) {
        return std::ranges::none_of(field_.world().snakes(), [&](const Snake& other) {
            return inTeam(other) && measure(other) > measure(snake);
        });
    };
    const auto known = deeds_.find(snake.id);
    // A snake without an entry has neither killed nor crashed and gets default deeds. The method
    // is const, so it can't use `[]`, which would insert one.
    const Deeds deeds = known == deeds_.end() ? Deeds() : known->second;
    std::vector<int> earned;
    if (most([](const Snake& one) { return one.length; })) earned.push_back(longest);
    if (snake.kills > 0 && most([](const Snake& one) { return one.kills; })) earned.push_back(deadliest);
    if (deeds.crashes == 0) earned.push_back(unhurt);
    if (deeds.dragons > 0) earned.push_back(slayer);
    if (deeds.longestRow >= kRow) earned.push_back(unstoppable);
    return earned;
}

// --- The dragon, and the hunters, who choose anybody of another team

void Regatta::roam() {
    if (dragon_ != kNobody && world().snakes()[size_t(dragon_)].alive)
        return mind_.steer(world(), world().snakes()[size_t(dragon_)]);
    if (seconds() < dragonDue_) return;
    // The dragon is added once; later ones reuse the same snake and id.
    if (dragon_ == kNobody) dragon_ = world().add(texts::kDragon, kDragonSkin).id;
    Snake& dragon = world().snakes()[size_t(dragon_)];
    // Lengths run 1000, 1500, 2000 and so on. The counter rises here, so it is at least 1 when
    // `felled()` subtracts 1 from it.
    dragon.length = kDragonLength + kLonger * dragons_++;
    const Vec2 at = world().freeSpot();
    world().place(dragon, at, headingOf(-at));
    say(texts::kDragonComes);
}

void Regatta::felled(int killer) {
    // The wait starts at the dragon's death, even if nobody gets the kill.
    dragonDue_ = seconds() + kDragonEach;
    if (killer == kNobody) return;
    ++deeds_[killer].dragons;
    const int team = world().snakes()[size_t(killer)].team;
    // Picks by the number of dragons that have appeared, including those that died without a
    // killer. From the third on, the last entry applies.
    const Bonus& feast = kFeasts[size_t(std::min(dragons_, int(std::size(kFeasts)))) - 1];
    for (Snake& snake : world().snakes()) {
        if (snake.team != team) continue;
        // Feasts add up: a team that fells the first two dragons has 40 more reach.
        snake.bonus.reach += feast.reach;
        snake.bonus.absorb += feast.absorb;
        snake.bonus.speed += feast.speed;
    }
    for (const Player& one : field_.players())
        say(field_.snakeOf(one).team == team ? texts::kOurDragon : texts::kTheirDragon, one.snake);
}

void Regatta::sendHunter() {
    if ((huntDue_ -= kTick) > 0) return;
    huntDue_ = kHuntEach;
    const auto& all = world().snakes();
    // Draws among all snakes. If the one drawn is dead or in no team, no hunter is sent until the
    // next draw, 4 seconds later.
    const Snake& hunter = all[size_t(chance_.below(int(all.size())))];
    if (!hunter.alive || !inTeam(hunter)) return;
    int prey = kNobody;
    // Starting at the sight limit rules out prey at 640 points or more.
    double least = kSight;
    for (const Snake& other : all) {
        const double away = (other.head - hunter.head).length();
        if (other.alive && inTeam(other) && other.team != hunter.team && away < least) least = away, prey = other.id;
    }
    // A hunt is longer than the wait between draws, so two can overlap for about a second.
    if (prey != kNobody) crowd().hunt(hunter.id, prey, kHuntLasts);
}
}  // namespace arena
