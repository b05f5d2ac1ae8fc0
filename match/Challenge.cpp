#include "match/Challenge.h"

#include "match/Challenges.h"
#include "match/Field.h"

namespace arena {
std::unique_ptr<Challenge> Challenge::of(Field& field, uint64_t seed) {
    switch (field.mode().id) {
        case survival:
            return std::make_unique<FireRain>(field, seed);
        case melee:
            return std::make_unique<Brawl>(field, seed);
        case domination:
            if (field.mode().winding) return std::make_unique<Pipe>(field, seed);
            return std::make_unique<Conquest>(field, seed);
        case team:
            return std::make_unique<Regatta>(field, seed);
        case devour:
            return std::make_unique<Pit>(field, seed);
        default:
            return nullptr;
    }
}

int Race::place(int team) const {
    const double own = sums[size_t(team) - 1];
    return 1 + int(std::ranges::count_if(sums, [&](double sum) { return sum > own; }));
}

Snake& Challenge::player() const { return field_.snakeOf(field_.players().front()); }
World& Challenge::world() const { return field_.world(); }
Crowd& Challenge::crowd() const { return field_.crowd(); }
double Challenge::seconds() const { return field_.played(); }
void Challenge::say(const std::string& words, int snake) { field_.news.push_back({words, snake}); }
}  // namespace arena
