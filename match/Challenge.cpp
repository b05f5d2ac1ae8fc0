/*
 * Builds the challenge that fits the field's mode, and gives all challenges short access to the
 * field's state.
 */
#include "match/Challenge.h"

#include "match/Challenges.h"
#include "match/Field.h"

namespace arena {
std::unique_ptr<Challenge> Challenge::of(Field& field, uint64_t seed) {
    switch (field.mode().id) {
        case survival:
            return std::make_unique<Survival>(field, seed);
        case melee:
            return std::make_unique<Melee>(field, seed);
        case domination:
            // Pipe shares its mode id with domination, so only this flag tells them apart.
            if (field.mode().isPipe) return std::make_unique<Pipe>(field, seed);
            return std::make_unique<Domination>(field, seed);
        case team:
            return std::make_unique<RankedTeams>(field, seed);
        case devour:
            return std::make_unique<BlackHole>(field, seed);
        default:
            return nullptr;
    }
}

int Race::place(int team) const {
    // Teams count from 1, so team 0 would index out of range.
    const double own = teamLengths[size_t(team) - 1];
    // Only longer teams count, so equals share a place: 500, 500 and 300 give 1, 1 and 3.
    return 1 + int(std::ranges::count_if(teamLengths, [&](double sum) { return sum > own; }));
}

// Needs at least one player in the field; with several, this is the first one's snake.
Snake& Challenge::player() const { return field_.snakeOf(field_.players().front()); }
World& Challenge::world() const { return field_.world(); }
Crowd& Challenge::crowd() const { return field_.crowd(); }
double Challenge::playedSeconds() const { return field_.playedSeconds(); }
void Challenge::say(const std::string& words, int snake) { field_.news.push_back({words, snake}); }
}  // namespace arena
