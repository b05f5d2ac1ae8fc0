#include "native/arena/Cosmetics.h"

#include <cstdlib>

#include "engine/draw/Canvas.h"
#include "engine/io/Files.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond, kUpright = -kPi / 2;
// The pendant: in radii of the snake, but for the sway.
constexpr double kFirst = 0.6, kApart = 0.85, kAside = 1.9, kBead = 0.7, kCharm = 2.3, kSway = 0.16, kSwaySpeed = 3.2;
constexpr double kKnot = 0.3;  // above a part's middle, in its sizes: where the rope ends
// The bloom: two rings, which open and fade.
constexpr double kEffectSeconds = 1.2, kOpenSeconds = 0.35, kFadeSeconds = 0.4;
struct Ring {
    int petals;
    double reach, size;
};
constexpr Ring kRings[] = {{9, 5.2, 2}, {12, 8.4, 1.3}};

Json row(const char* file, const Json& id) { return Files::exists(file) ? Files::readJson(file)[id.text()] : Json(); }

std::string firstOf(const Json& list) { return std::to_string(std::atoi(list.text().c_str())); }

std::vector<FrameRef> pendantOf(const Json& id) {
    std::vector<FrameRef> found;
    const Json pendant = row("tables/pendantClient.json", id);
    const std::string parts = pendant["nodeSort"].text();
    for (size_t at = 0; at < parts.size(); at = std::min(parts.find(',', at), parts.size()) + 1) {
        const std::string name =
            "fight_pendant_" + pendant["imgID"].text() + "_" + std::to_string(std::atoi(parts.c_str() + at));
        if (Pictures::declared(name)) found.push_back(Pictures::find(name));
    }
    return found;
}
FrameRef signOf(const Json& id) {
    const Json effect = row("tables/deathEnergy.json", id);
    const std::string name = "effect_sign_" + firstOf(effect["icon"]);
    return effect.isObject() && Pictures::declared(name) ? Pictures::find(name) : FrameRef();
}
}  // namespace

Cosmetics::Cosmetics(Match& match) : match_(match) {
    for (const Snake& snake : match.world().snakes()) {
        const Json& seat = match.field().seatOf(snake.id);
        if (seat.exists())
            worn_[snake.id] = {pendantOf(Json::parse(seat["extraInfo"].text())["pendant_id"]),
                               signOf(seat["killSkinId"])};
        else if (snake.id == match.player().id)
            worn_[snake.id] = {pendantOf(match.startParams()["pendantID"]), signOf(match.startParams()["fightSkin"])};
    }
    const auto hangs = [](const auto& one) { return !one.second.pendant.empty(); };
    if (std::ranges::any_of(worn_, hangs)) rope_ = Pictures::find("fair/rope");
}

void Cosmetics::tick() {
    if (match_.paused()) return;
    for (KillEffect& bloom : killEffects_) bloom.age += kTick * match_.effectSpeed();
    std::erase_if(killEffects_, [](const KillEffect& bloom) { return bloom.age > kEffectSeconds; });
    for (const Death& death : match_.world().deaths) {
        const auto worn = worn_.find(death.killer);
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
    auto sway = [age](size_t i) { return kSway * double(i + 1) * std::sin(age * kSwaySpeed - double(i) * 0.7); };
    auto place = [&](size_t i) {
        const double behind = radius * (kFirst + kApart * double(i));
        const Vec2 way = snake.bodyPoint(behind) - snake.bodyPoint(behind + radius);
        return snake.bodyPoint(behind) + towards(headingOf(way) - kPi / 2 + sway(i)) * (radius * kAside);
    };
    auto size = [&](size_t i) { return radius * (i + 1 == parts.size() ? kCharm : kBead); };
    for (size_t i = 1; i < parts.size(); ++i) {
        const Vec2 knot = place(i) - towards(kUpright + sway(i)) * (size(i) * kKnot), way = place(i - 1) - knot;
        drawRotated(canvas, rope_, knot + way * 0.5, way.length(), headingOf(way));
    }
    for (size_t i = 0; i < parts.size(); ++i) drawRotated(canvas, parts[i], place(i), size(i), kUpright + sway(i));
}

void Cosmetics::drawKillEffects(Canvas& canvas) const {
    for (const KillEffect& bloom : killEffects_) {
        const double open = 1 - std::pow(1 - std::min(1.0, bloom.age / kOpenSeconds), 3);
        const double alpha = std::clamp((kEffectSeconds - bloom.age) / kFadeSeconds, 0.0, 1.0);
        for (const Ring& ring : kRings) {
            for (int i = 0; i < ring.petals; ++i) {
                const Vec2 way = towards(2 * kPi * i / ring.petals + ring.reach);
                drawSprite(canvas, bloom.picture, bloom.at + way * (bloom.radius * ring.reach * open),
                           bloom.radius * ring.size * (0.3 + 0.7 * open), faded({}, alpha));
            }
        }
    }
}
}  // namespace arena
