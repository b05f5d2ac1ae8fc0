/*
 * Picks the rules that fit the match's mode, and gives them short ways to reach the match's snake,
 * world, crowd, clock and news.
 */
#include "native/arena/Challenge.h"

#include "native/arena/Challenges.h"
#include "native/arena/Match.h"

namespace arena {
std::unique_ptr<Challenge> Challenge::of(Match& match, uint64_t seed) {
    switch (match.mode().id) {
        case survival:
            return std::make_unique<FireRain>(match, seed);
        case melee:
            return std::make_unique<Brawl>(match, seed);
        case domination:
            if (match.mode().winding) return std::make_unique<Pipe>(match, seed);
            return std::make_unique<Conquest>(match, seed);
        case team:
            return std::make_unique<Regatta>(match, seed);
        case devour:
            return std::make_unique<Pit>(match, seed);
        // Other modes get null, so callers test the pointer first, as the renderer does before it
        // draws land.
        default:
            return nullptr;
    }
}

// Teams count from 1, and equal sums share a place: sums of 50, 30, 30 and 10 give places 1, 2, 2
// and 4.
int Race::place(int team) const {
    const double own = sums[size_t(team) - 1];
    return 1 + int(std::ranges::count_if(sums, [&](double sum) { return sum > own; }));
}

Snake& Challenge::player() { return match_.own(); }
World& Challenge::world() { return match_.world(); }
// Callable only once the match holds a crowd.
Crowd& Challenge::crowd() { return *match_.crowd_; }
double Challenge::seconds() const { return match_.played(); }
void Challenge::say(const std::string& words) { match_.news.push_back(words); }
}  // namespace arena
