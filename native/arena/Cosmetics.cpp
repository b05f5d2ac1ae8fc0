/*
 * Looks up at construction which pendant and kill effect each snake wears, and afterwards only
 * plays and draws them. The pictures sit in a map by snake id; a snake without an entry has no
 * pendant and leaves no effect. The tick turns the world's deaths into ageing effects, so it
 * should follow the match's ticks one to one: a second run over the same deaths would add them
 * twice. Drawing changes no state.
 */
#include "native/arena/Cosmetics.h"

#include <cstdlib>

#include "engine/draw/Canvas.h"
#include "engine/io/Files.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond, kUpright = -kPi / 2;
// The pendant, in radii of the snake
constexpr double kPendantStart = 0.6;  // behind the head
constexpr double kPartDistance = 0.85, kBodyDistance = 1.9, kBeadSize = 0.7, kCharmSize = 2.3;
constexpr double kSway = 0.16, kSwaySpeed = 3.2;  // radians; radians a second
constexpr double kRopeEnd = 0.3;                  // above a part's centre, in widths of the part

// The effect of a kill: two rings of pictures, which spread and fade
constexpr double kEffectSeconds = 1.2, kSpreadSeconds = 0.35, kFadeSeconds = 0.4;
struct Ring {
    int petals;
    double reach, size;
};
constexpr Ring kRings[] = {{9, 5.2, 2}, {12, 8.4, 1.3}};

Json tableRow(const char* file, const Json& id) {
    return Files::exists(file) ? Files::readJson(file)[id.text()] : Json();
}

std::string firstNumberOf(const Json& list) { return std::to_string(std::atoi(list.text().c_str())); }

std::vector<FrameRef> pendantOf(const Json& id) {
    std::vector<FrameRef> found;
    const Json pendant = tableRow("tables/pendantClient.json", id);
    const std::string parts = pendant["nodeSort"].text();
    // Each round reads the number at the start of an entry: in "3,1" atoi sees 3, the comma at 1
    // moves on to 2, and there it sees 1. After the last entry find returns npos; without the min,
    // npos + 1 would wrap to 0 and the loop would start over.
    for (size_t at = 0; at < parts.size(); at = std::min(parts.find(',', at), parts.size()) + 1) {
        const std::string name =
            "fight_pendant_" + pendant["imgID"].text() + "_" + std::to_string(std::atoi(parts.c_str() + at));
        if (Pictures::isDeclared(name)) found.push_back(Pictures::find(name));
    }
    return found;
}
FrameRef killEffectOf(const Json& id) {
    const Json effect = tableRow("tables/deathEnergy.json", id);
    const std::string name = "effect_sign_" + firstNumberOf(effect["icon"]);
    // A missing row still yields a name, so isObject has to rule it out before that name is looked
    // up.
    return effect.isObject() && Pictures::isDeclared(name) ? Pictures::find(name) : FrameRef();
}
}  // namespace

Cosmetics::Cosmetics(Match& match) : match_(match) {
    for (const Snake& snake : match.world().snakes()) {
        const Json& seat = match.field().seatOf(snake.id);
        // A seat takes precedence, also for the player's own snake; the start parameters count
        // only if that snake has no seat.
        if (seat.exists())
            worn_[snake.id] = {pendantOf(Json::parse(seat["extraInfo"].text())["pendant_id"]),
                               killEffectOf(seat["killSkinId"])};
        else if (snake.id == match.player().id)
            worn_[snake.id] = {pendantOf(match.startParams()["pendantID"]),
                               killEffectOf(match.startParams()["fightSkin"])};
    }
    const auto hasPendant = [](const auto& worn) { return !worn.second.pendant.empty(); };
    if (std::ranges::any_of(worn_, hasPendant)) rope_ = Pictures::find("fair/rope");
}

void Cosmetics::tick() {
    if (match_.isPaused()) return;
    for (KillEffect& effect : killEffects_) effect.age += kTick * match_.effectSpeed();
    std::erase_if(killEffects_, [](const KillEffect& effect) { return effect.age > kEffectSeconds; });
    for (const Death& death : match_.world().deaths) {
        const auto worn = worn_.find(death.killer);
        // A snake that killed itself earns nothing. New effects are added after the ageing above,
        // so they begin at age 0.
        if (worn != worn_.end() && worn->second.killEffect && death.snake != death.killer)
            killEffects_.push_back(
                {worn->second.killEffect, death.at, match_.world().snakes()[size_t(death.snake)].radius()});
    }
}

void Cosmetics::drawPendant(Canvas& canvas, const Snake& snake, double age) const {
    const auto worn = worn_.find(snake.id);
    if (worn == worn_.end()) return;
    const std::vector<FrameRef>& parts = worn->second.pendant;
    const double radius = snake.radius();
    // Later parts swing wider and lag behind: the amplitude is 0.16 for the first and 0.48 for the
    // third, and each follows the one before by 0.7 radians.
    auto sway = [age](size_t i) { return kSway * double(i + 1) * std::sin(age * kSwaySpeed - double(i) * 0.7); };
    auto position = [&](size_t i) {
        const double distance = radius * (kPendantStart + kPartDistance * double(i));
        const Vec2 direction = snake.bodyPoint(distance) - snake.bodyPoint(distance + radius);
        return snake.bodyPoint(distance) +
               unitVector(headingOf(direction) - kPi / 2 + sway(i)) * (radius * kBodyDistance);
    };
    auto size = [&](size_t i) { return radius * (i + 1 == parts.size() ? kCharmSize : kBeadSize); };
    // Ropes come first so that the parts cover their ends. Each joins a part to the one before it,
    // so a pendant of one part never uses rope_.
    for (size_t i = 1; i < parts.size(); ++i) {
        const Vec2 ropeEnd = position(i) - unitVector(kUpright + sway(i)) * (size(i) * kRopeEnd),
                   rope = position(i - 1) - ropeEnd;
        drawRotated(canvas, rope_, ropeEnd + rope * 0.5, rope.length(), headingOf(rope));
    }
    for (size_t i = 0; i < parts.size(); ++i) drawRotated(canvas, parts[i], position(i), size(i), kUpright + sway(i));
}

void Cosmetics::drawKillEffects(Canvas& canvas) const {
    for (const KillEffect& effect : killEffects_) {
        // Quick at first, then slowing: halfway through the 0.35 seconds the spread is already 1 -
        // 0.125 = 0.875.
        const double spread = 1 - std::pow(1 - std::min(1.0, effect.age / kSpreadSeconds), 3);
        const double alpha = std::clamp((kEffectSeconds - effect.age) / kFadeSeconds, 0.0, 1.0);
        for (const Ring& ring : kRings) {
            for (int i = 0; i < ring.petals; ++i) {
                const Vec2 direction = unitVector(2 * kPi * i / ring.petals + ring.reach);
                drawSprite(canvas, effect.picture, effect.at + direction * (effect.radius * ring.reach * spread),
                           effect.radius * ring.size * (0.3 + 0.7 * spread), faded({}, alpha));
            }
        }
    }
}
}  // namespace arena
