/*
 * Provides the pictures and colours for snakes and food, and draws sprites centred on a point. A
 * skin is looked up in the table when it is first asked for; `find` then keeps its parts, and
 * colours derived from them are added on demand. Drawing code picks a snake's segments through
 * `SkinLook::part`, which relies on `find` giving each skin at least one body picture.
 */
#include "native/arena/Art.h"

#include "engine/draw/Canvas.h"
#include "engine/io/Files.h"

namespace arena {
namespace {
constexpr const char* kSkins = "tables/skinClient.json";
constexpr uint32_t kFoodColors[] = {0xFFC93C, 0xFF8FA8, 0x7CD4FF, 0x8FEFA6, 0xCDA2FF, 0xFFB070, 0x70EBDD, 0xFF9EDB};

FrameRef arenaPicture(const std::string& name) { return Pictures::find("arena/" + name); }

// Returns a part of a skin. A plain picture replaces a missing one, so that each snake is visible.
FrameRef part(int skin, int number) {
    const std::string name = "fight_skin_" + std::to_string(skin) + "_" + std::to_string(number);
    if (Pictures::isDeclared(name) || Pictures::isFrameLoaded(name)) return Pictures::find(name);
    // The plain body pictures alternate: part 2 uses `body_1`, part 3 `body_2`, part 4 `body_1`
    // again.
    return arenaPicture(number == 1 ? "head" : "body_" + std::to_string(1 + number % 2));
}

// Returns the variant of food whose colour is the nearest, whatever the brightness.
int nearestFoodVariant(Color color) {
    // Scales the brightest channel to 255; the 1 avoids a division by zero for black. (100, 50, 0)
    // becomes (255, 127.5, 0), whose nearest entry is the first one, at a distance of about 95.
    const double scale = 255.0 / std::max({1, int(color.r), int(color.g), int(color.b)});
    auto distance = [&](uint32_t rgb) {
        const Color candidate = Color::hex(rgb);
        return std::hypot(color.r * scale - candidate.r, color.g * scale - candidate.g, color.b * scale - candidate.b);
    };
    return int(std::min_element(std::begin(kFoodColors), std::end(kFoodColors),
                                [&](uint32_t a, uint32_t b) { return distance(a) < distance(b); }) -
               std::begin(kFoodColors));
}
}  // namespace

Color faded(Color color, double alpha) {
    // Multiplies the alpha that the colour already has: 0.5 turns 200 into 100.
    color.a = uint8_t(std::clamp(alpha, 0.0, 1.0) * color.a);
    return color;
}

void drawSprite(Canvas& canvas, const FrameRef& frame, Vec2 at, double width, Color color) {
    if (!frame) return;
    // Keeps the proportions: a frame of 64 by 32 drawn 100 wide is 50 high.
    const double height = width * frame->size.height / frame->size.width;
    canvas.drawPicture(*frame, {at.x - width / 2, at.y - height / 2, width, height}, color);
}

void drawRotated(Canvas& canvas, const FrameRef& frame, Vec2 at, double width, double heading, Color color) {
    const DrawState before = canvas.state();
    DrawState state = before;
    const Vec2 direction = unitVector(heading);
    // The rotation is applied inside the current transform. The sprite is then drawn around the
    // origin, so it turns about its own centre, which lies at `at`.
    state.toWorld = before.toWorld * Transform{direction.x, direction.y, -direction.y, direction.x, at.x, at.y};
    canvas.setState(state);
    drawSprite(canvas, frame, {}, width, color);
    canvas.setState(before);
}

// `index` counts from 1 behind the head; 0 is not allowed. With one front part and two body parts,
// 1 gives the front, 2 and 3 the body parts, and 4 the first body part again. A front part takes
// precedence over the end piece, even for the last segment.
const FrameRef& SkinLook::part(int index, bool last) const {
    if (index <= int(front.size())) return front[size_t(index) - 1];
    if (last && end) return end;
    return body[size_t(index - int(front.size()) - 1) % body.size()];
}

Art::Art()
    : glow(arenaPicture("glow")),
      shadow(arenaPicture("shadow")),
      disc(arenaPicture("disc")),
      gloss(arenaPicture("gloss")),
      ripple(arenaPicture("ripple")),
      spark(arenaPicture("spark")),
      ring(arenaPicture("ring")),
      star(arenaPicture("star")),
      dizzy(arenaPicture("dizzy")),
      arrow(arenaPicture("arrow")),
      bubble(arenaPicture("bubble")),
      crown(arenaPicture("crown")),
      alert(arenaPicture("alert")),
      lotus(Pictures::find("revive/flower")),
      helmet(Pictures::find("places/helmet")) {
    // Pictures count from 1 but variants from 0, so variant 0 is `food_1`.
    for (int i = 1; i <= int(std::size(kFoodColors)); ++i) food.push_back(arenaPicture("food_" + std::to_string(i)));
}

Color Art::foodColor(int variant) { return Color::hex(kFoodColors[size_t(variant)]); }

int Art::foodVariant(const Food& food) {
    if (!food.skin) return food.variant;
    SkinLook& skin = find(food.skin);
    // Computed once for each skin, with one entry per body picture. The food's own variant then
    // selects among them, wrapped to their number.
    if (skin.foodVariants.empty()) {
        for (const FrameRef& part : skin.body)
            skin.foodVariants.push_back(nearestFoodVariant(Pictures::averageColor(part)));
    }
    return skin.foodVariants[size_t(food.variant) % skin.foodVariants.size()];
}

Color Art::color(int skin) {
    SkinLook& look = find(skin);
    if (!look.color) {
        Color color = Pictures::averageColor(look.body.front());
        // Brightens the average to a maximum of 235, which still fits a byte: (47, 20, 0) becomes
        // (235, 100, 0).
        const double scale = 235.0 / std::max({1, int(color.r), int(color.g), int(color.b)});
        look.color = Color{uint8_t(color.r * scale), uint8_t(color.g * scale), uint8_t(color.b * scale)};
    }
    return *look.color;
}

const SkinLook& Art::skin(int id) { return find(id); }

SkinLook& Art::find(int id) {
    const auto known = skins_.find(id);
    if (known != skins_.end()) return known->second;
    const Json table = Files::exists(kSkins) ? Files::readJson(kSkins) : Json();
    // An unknown skin takes the row of skin 1.
    const Json& row = table.has(std::to_string(id)) ? table[std::to_string(id)] : table["1"];
    const int art = int(row["skinID"].integer(id)), first = int(row["bodyStart"].integer(2));
    // `last` is at least `first`, so the body is never empty; `part` and `color` depend on this.
    // With `bodyStart` 3, `bodyEnd` 4 and `count` 5, part 2 is the front, 3 and 4 repeat as the
    // body, and 5 is the end.
    const int last = std::max(first, int(row["bodyEnd"].integer(3))), count = int(row["count"].integer());
    SkinLook look;
    look.head = arena::part(art, 1);
    for (int i = 2; i < first; ++i) look.front.push_back(arena::part(art, i));
    for (int i = first; i <= last; ++i) look.body.push_back(arena::part(art, i));
    if (count > last) look.end = arena::part(art, count);
    return skins_[id] = std::move(look);
}

std::vector<int> Art::skins() {
    std::vector<int> ids;
    const Json table = Files::exists(kSkins) ? Files::readJson(kSkins) : Json();
    for (const auto& [id, row] : table.members()) ids.push_back(int(Json(id).integer()));
    // Callers get at least one skin, even without a table.
    return ids.empty() ? std::vector<int>{1} : ids;
}
}  // namespace arena
