/*
 * Draws the player's pendant and a bloom wherever the player has killed another snake; other
 * snakes get neither. The constructor picks the pictures from the tables by the match's start
 * parameters and leaves out those that aren't declared. From then on tick ages, removes and adds
 * blooms, while the two drawing functions only read.
 */
#include "native/arena/Finery.h"

#include <cstdlib>

#include "engine/draw/Canvas.h"
#include "engine/io/Files.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond, kUpright = -kPi / 2;
// The pendant: in radii of the snake, but for the sway.
constexpr double kFirst = 0.6, kApart = 0.85, kAside = 1.9, kBead = 0.7, kCharm = 2.3, kSway = 0.16, kSways = 3.2;
// The bloom: two rings, which open and fade.
constexpr double kLasts = 1.2, kOpens = 0.35, kFades = 0.4;
struct Ring {
    int petals;
    double reach, size;
};
constexpr Ring kRings[] = {{9, 5.2, 2}, {12, 8.4, 1.3}};

Json row(const char* file, const Json& id) { return Files::exists(file) ? Files::readJson(file)[id.text()] : Json(); }

std::string firstOf(const Json& list) { return std::to_string(std::atoi(list.text().c_str())); }
}  // namespace

Finery::Finery(Match& match) : match_(match) {
    const Json pendant = row("tables/pendantClient.json", match.start()["pendantID"]);
    const std::string parts = pendant["nodeSort"].text();
    // Reads "4,7" as 4 at position 0 and 7 at position 2. The min ends the loop after the last
    // entry, where npos + 1 would be 0 and begin again.
    for (size_t at = 0; at < parts.size(); at = std::min(parts.find(',', at), parts.size()) + 1) {
        const std::string name = "fight_pendant_" + pendant["imgID"].text() + "_" + std::to_string(std::atoi(parts.c_str() + at));
        if (Pictures::declared(name)) pendant_.push_back(Pictures::find(name));
    }
    const Json effect = row("tables/deathEnergy.json", match.start()["fightSkin"]);
    if (const std::string name = "effect_sign_" + firstOf(effect["icon"]); effect.isObject() && Pictures::declared(name))
        sign_ = Pictures::find(name);
}

void Finery::tick() {
    if (match_.paused()) return;
    for (Bloom& bloom : blooms_) bloom.age += kTick;
    std::erase_if(blooms_, [](const Bloom& bloom) { return bloom.age > kLasts; });
    // All blooms share this one picture and are drawn without another check, so none may be added
    // when it is missing.
    if (!sign_) return;
    for (const Death& death : match_.world().deaths)
        if (death.killer == match_.player().id && death.snake != death.killer)
            blooms_.push_back({death.at, match_.world().snakes()[size_t(death.snake)].radius()});
}

void Finery::pendant(Canvas& canvas, double age) const {
    const Snake& player = match_.player();
    if (pendant_.empty() || !player.alive) return;
    const double radius = player.radius();
    for (size_t i = 0; i < pendant_.size(); ++i) {
        const double behind = radius * (kFirst + kApart * double(i)), sway = kSway * double(i + 1) * std::sin(age * kSways - double(i) * 0.7);
        // Leads towards the head, as the second point lies further back; the quarter turn below
        // makes it point to the side.
        const Vec2 way = player.along(behind) - player.along(behind + radius);
        const Vec2 at = player.along(behind) + towards(headingOf(way) - kPi / 2 + sway) * (radius * kAside);
        // The last part is the charm, so a single part is drawn as one: with a radius of 20 its
        // size is 46, and a bead's is 14.
        const bool charm = i + 1 == pendant_.size();
        turned(canvas, pendant_[i], at, radius * (charm ? kCharm : kBead), kUpright + sway);
    }
}

void Finery::blooms(Canvas& canvas) const {
    for (const Bloom& bloom : blooms_) {
        const double open = 1 - std::pow(1 - std::min(1.0, bloom.age / kOpens), 3);
        // Full until 0.8 seconds, half at 1.0 and nothing at 1.2, so a bloom has faded out before
        // tick removes it.
        const double alpha = std::clamp((kLasts - bloom.age) / kFades, 0.0, 1.0);
        for (const Ring& ring : kRings) {
            for (int i = 0; i < ring.petals; ++i) {
                const Vec2 way = towards(2 * kPi * i / ring.petals + ring.reach);
                sprite(canvas, sign_, bloom.at + way * (bloom.radius * ring.reach * open), bloom.radius * ring.size * (0.3 + 0.7 * open),
                       faded({}, alpha));
            }
        }
    }
}
}  // namespace arena
