/*
 * Eases a camera after the player and paints the match around it, layer by layer. `tick()`
 * advances the clock, zoom and camera by one step and lists the living snakes in drawing order.
 * `draw()` then sets a transform that lets the painting methods work in world units, and restores
 * the canvas at the end. The order of calls is the depth: ground and rim first, then food, rings,
 * snakes and the other sparks. Anything outside the view is skipped through `sees()`, with a
 * margin for its size.
 */
#include "native/arena/Look.h"

#include "engine/draw/Canvas.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;

constexpr double kNearest = 1.22, kSlimmest = 16.6;  // the zoom, for a body of this radius
constexpr double kZoomsOut = 0.72;                   // as bodies grow
constexpr double kZoomBoosting = 0.93, kZoomDead = 1.2;
constexpr double kLooksAhead = 0.32;              // seconds of the way before the head
constexpr double kFollows = 0.14, kZooms = 0.03;  // of the rest, each tick
constexpr double kTooFar = 400;                   // to glide there: the player has come back elsewhere

constexpr Color kGround = Color::hex(0x34367C), kTile = {0x4A, 0x4D, 0x9E, 110}, kTileLight = {0x5A, 0x5C, 0xB4, 120};
constexpr Color kClover = {0x7A, 0x7C, 0xD6, 70};
constexpr Color kOutside = Color::hex(0x221F52), kRim = Color::hex(0xFF7B8F), kRimLine = Color::hex(0xFFD9DF);
constexpr double kTileWide = 108, kTileHigh = 94, kTileSize = 112;
constexpr double kRimWidth = 10, kRimGlow = 90;

constexpr double kGap = 0.92;                         // between the parts of a body, in radii
constexpr double kPartSize = 2.12;                    // of a picture, in radii
constexpr double kHeadSize = 3.8, kFaceShare = 0.68;  // the face within a head's picture
constexpr double kJumps = 0.3;                        // seconds until food lies still
constexpr int kShownBubble = 30;                      // ticks before its end it begins to blink
constexpr Color kBoostGlow = Color::hex(0xFFD98A), kBlame = Color::hex(0xFF5A6E);
constexpr double kNameHigh = 30;
constexpr double kOutline = 3;  // points of white around the player's body, to find it at a glance
constexpr double kWaveLength = 0.7, kWaveSpeed = 16;  // of the light on a body; by its parts, and a second

// Scales the alpha that the color already has, so 0.5 turns 110 into 55. The clamp keeps waves and
// fades from overflowing the byte.
Color withAlpha(Color color, double alpha) {
    color.a = uint8_t(std::clamp(alpha, 0.0, 1.0) * color.a);
    return color;
}

// A hash of the place, from 0 up to but not including 1. It keeps no state, so a tile looks the
// same in every frame. The arithmetic is unsigned because it is meant to wrap around.
double noise(int column, int row) {
    uint32_t n = uint32_t(column) * 374761393u + uint32_t(row) * 668265263u;
    n = (n ^ (n >> 13)) * 1274126177u;
    return double(n ^ (n >> 16)) / 4294967296.0;
}
}  // namespace

// The camera starts on the player's head, so the first ticks don't glide in from the middle of the
// world.
Look::Look(Match& match, Effects& effects, Size screen)
    : match_(match),
      effects_(effects),
      screen_(screen),
      middle_{screen.width / 2, screen.height / 2},
      camera_(match.player().head) {}

// The easing shares are per call, so this has to run once for each `kTick` of time, whatever the
// rate of drawing.
void Look::tick() {
    age_ += kTick;
    const Snake& player = match_.player();
    const double closer = !player.alive ? kZoomDead : player.boosting ? kZoomBoosting : 1;
    // The exponent below 1 makes the zoom shrink more slowly than the body grows. At twice the
    // slimmest radius it is 1.22 * 0.5^0.72 = 0.74, not 0.61, so a longer snake still looks
    // thicker on the screen.
    const double zoom = kNearest * std::pow(kSlimmest / player.radius(), kZoomsOut) * closer;
    zoom_ += (zoom - zoom_) * kZooms;
    // While the player is dead the camera stays where it is, and just the zoom changes.
    if (player.alive) {
        const Vec2 way = player.ahead(kLooksAhead) - camera_;
        camera_ += way * (way.length() > kTooFar ? 1 : kFollows);
    }

    // These pointers lead into the world's own list of snakes, so they hold until that list is
    // replaced or resized; then `tick()` must run before the next `draw()`.
    shown_.clear();
    for (const Snake& snake : match_.world().snakes()) {
        if (snake.alive) shown_.push_back(&snake);
    }
    std::stable_sort(shown_.begin(), shown_.end(), [&](const Snake* a, const Snake* b) {
        // If exactly one of the two is the player, the other comes first; otherwise the longer one
        // does. The player is thus painted last, over everyone else.
        return (a == &player) != (b == &player) ? b == &player : a->length > b->length;
    });
}

// `margin` is in world units and grows with the zoom. Pass at least half the size of what is
// drawn, or it will vanish while its edge is still on the screen.
bool Look::sees(Vec2 world, double margin) const {
    const Vec2 at = toScreen(world);
    const double room = margin * zoom_;
    return at.x > -room && at.y > -room && at.x < screen_.width + room && at.y < screen_.height + room;
}

void Look::draw(Canvas& canvas) {
    const DrawState whole = canvas.state();
    DrawState state = whole;
    // Puts the camera at the middle of the screen. With a width of 1000, a zoom of 0.5 and the
    // camera at x = 300, the shift is 500 - 150 = 350, and 300 * 0.5 + 350 = 500.
    state.toWorld =
        whole.toWorld * Transform{zoom_, 0, 0, zoom_, middle_.x - camera_.x * zoom_, middle_.y - camera_.y * zoom_};
    canvas.setState(state);
    ground(canvas);
    border(canvas);
    food(canvas);
    sparks(canvas, true);
    snakes(canvas);
    sparks(canvas, false);
    canvas.setState(whole);
}

void Look::sprite(Canvas& canvas, const FrameRef& frame, Vec2 at, double size, Color color) const {
    if (frame) canvas.picture(*frame, {at.x - size / 2, at.y - size / 2, size, size}, color);
}

// Draws around the origin of a turned system of axes, so that the picture's x axis points along
// `heading`. The state is put back, since the callers go on in world units.
void Look::turned(Canvas& canvas, const FrameRef& frame, Vec2 at, double size, double heading, Color color) const {
    if (!frame) return;
    const DrawState before = canvas.state();
    DrawState state = before;
    const Vec2 way = towards(heading);
    state.toWorld = before.toWorld * Transform{way.x, way.y, -way.y, way.x, at.x, at.y};
    canvas.setState(state);
    canvas.picture(*frame, {-size / 2, -size / 2, size, size}, color);
    canvas.setState(before);
}

// --- What lies there

void Look::ground(Canvas& canvas) {
    const Vec2 low = toWorld({0, 0}), high = toWorld({screen_.width, screen_.height});
    canvas.fill({low.x, low.y, high.x - low.x, high.y - low.y}, kGround);
    // `floor` and `ceil` rather than a plain cast, which would round negative coordinates towards
    // zero and leave a strip without tiles.
    const int firstRow = int(std::floor(low.y / kTileHigh)), lastRow = int(std::ceil(high.y / kTileHigh));
    for (int row = firstRow; row <= lastRow; ++row) {
        // Odd rows move by half a tile. For negative odd rows the remainder is -1, which also
        // counts as true, so the pattern goes on across zero.
        const double shift = row % 2 ? kTileWide / 2 : 0;
        const int first = int(std::floor((low.x - shift) / kTileWide)),
                  last = int(std::ceil((high.x - shift) / kTileWide));
        for (int column = first; column <= last; ++column) {
            const Vec2 at{column * kTileWide + shift, row * kTileHigh};
            const double dice = noise(column, row);
            sprite(canvas, art_.tile, at, kTileSize, dice < 0.18 ? kTileLight : kTile);
            // About one tile in ten gets a clover. The same dice sets its size, from 34 up to
            // nearly 40.
            if (dice > 0.9) sprite(canvas, art_.clover, at, 34 + 60 * (dice - 0.9), kClover);
        }
    }
}

// A ring of light; what lies beyond it is night.
void Look::border(Canvas& canvas) {
    const double radius = match_.world().radius();
    const double seen = screen_.width / zoom_;
    // `seen` is a whole screen width in world units, more than the view needs to either side.
    // Further inside, the rim can't be in view.
    if (camera_.length() + seen < radius) return;
    const double away = camera_.length() + seen - radius;
    const double step = 60 / radius;
    // No point of the rim within `seen` of the camera lies further round than this arcsine; 0.1 is
    // spare. With a radius of 3000 and `seen` 1500, that is 0.52 + 0.1 to each side, in steps of
    // 0.02. The inner `min` keeps `asin` defined when the view is wider than the radius.
    const double facing = headingOf(camera_), half = std::min(kPi, std::asin(std::min(1.0, seen / radius)) + 0.1);
    auto band = [&](double from, Color inner, double to, Color outer) {
        std::vector<Corner> corners;
        std::vector<int> indices;
        for (double angle = facing - half; angle <= facing + half; angle += step) {
            const int at = int(corners.size());
            // Each step adds an inner and an outer corner. From the second pair on, two triangles
            // join it to the pair before.
            if (at > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
            corners.push_back({towards(angle) * from, {}, inner});
            corners.push_back({towards(angle) * to, {}, outer});
        }
        canvas.triangles(nullptr, corners, indices);
    };
    const double breath = 0.5 + 0.12 * std::sin(age_ * 2.4);
    // Reaches past the furthest point in view, `radius + away`. It comes first, because the glow
    // and the line lie over its edge.
    band(radius, kOutside, radius + away + 2 * kRimGlow, kOutside);
    band(radius - kRimGlow, withAlpha(kRim, 0), radius, withAlpha(kRim, breath));
    band(radius, withAlpha(kRim, breath), radius + kRimGlow, withAlpha(kRim, 0));
    // `soft` is one point of the screen at any zoom. The line fades out over that width on both
    // sides, which smooths its edges.
    const double line = kRimWidth / 2, soft = 1 / zoom_;
    band(radius - line - soft, withAlpha(kRimLine, 0), radius - line, kRimLine);
    band(radius - line, kRimLine, radius + line, kRimLine);
    band(radius + line, kRimLine, radius + line + soft, withAlpha(kRimLine, 0));
}

void Look::food(Canvas& canvas) {
    struct Piece {
        Vec2 at;
        double size;
        const Food* food;
    };
    std::vector<Piece> pieces;
    const double now = double(match_.world().ticks());
    for (const Food& food : match_.world().food()) {
        if (food.value <= 0 || !sees(food.at, 40)) continue;
        const double jump = std::min(1.0, (now - double(food.born)) * kTick / kJumps);
        // New food flies from `from` to `at`, fast at first: halfway through the time it has
        // covered 1 - 0.5 * 0.5 = 75% of the way. Food that has an eater is drawn at `at`
        // directly.
        const Vec2 at =
            food.eater == kNobody ? food.from + (food.at - food.from) * (1 - (1 - jump) * (1 - jump)) : food.at;
        // The place shifts the phase, so that neighbouring pieces don't pulse in step.
        const double beat = std::sin(age_ * 3.2 + food.at.x * 0.05 + food.at.y * 0.03);
        double size = food.rich ? 20 + 2.6 * std::sqrt(food.value) : 14 + 2.2 * food.value;
        size *= (0.35 + 0.65 * jump) * (1 + 0.07 * beat) * (food.eater == kNobody ? 1 : 0.8);
        pieces.push_back({at + Vec2{0, food.rich ? 2 * beat : 0}, size, &food});
    }
    canvas.additive(true);
    // All glows come before all pictures, so no glow brightens a neighbour's picture, and the
    // blending changes just twice.
    for (const Piece& piece : pieces) {
        sprite(canvas, art_.glow, piece.at, piece.size * (piece.food->rich ? 3.2 : 2.8),
               withAlpha(Effects::foodColor(piece.food->look), piece.food->rich ? 0.55 : 0.5));
    }
    canvas.additive(false);
    for (const Piece& piece : pieces) {
        sprite(canvas, art_.food[size_t(piece.food->look) % art_.food.size()], piece.at, piece.size);
    }
}

// --- Snakes

// From the end to the head, so that each part lies on the one behind it.
template <class F>
void Look::alongBody(const Snake& snake, double gap, F&& part) const {
    // Part 0 would be the head, which the callers draw themselves. A body of 100 with a gap of 15
    // has 6 parts, at 90 down to 15. Even the shortest body gets two.
    const int count = std::max(2, int(snake.bodyLength() / gap));
    for (int i = count; i > 0; --i) {
        const Vec2 at = snake.along(i * gap);
        if (sees(at, snake.radius() * 2)) part(i, at, i == count);
    }
}

void Look::snakes(Canvas& canvas) {
    const auto ranking = match_.ranking();
    // Separate passes: a shadow never falls on another snake's body, and no body hides a crown or
    // an alert.
    for (const Snake* one : shown_) shadow(canvas, *one);
    for (const Snake* one : shown_) snake(canvas, *one);
    for (const Snake* one : shown_) marks(canvas, *one, one == ranking.front());
}

void Look::shadow(Canvas& canvas, const Snake& snake) {
    const double radius = snake.radius();
    const Vec2 below{radius * 0.12, -radius * 0.42};
    const Color dark = withAlpha({}, 0.2);
    // These shadows are 2.7 radii wide but 0.92 apart, so they overlap and add up. The head has a
    // single one, which is therefore darker by itself.
    alongBody(snake, radius * kGap,
              [&](int, Vec2 at, bool) { sprite(canvas, art_.shadow, at + below, radius * 2.7, dark); });
    if (sees(snake.head, radius * 3))
        sprite(canvas, art_.shadow, snake.head + below, radius * 3.3, withAlpha({}, 0.45));
}

void Look::snake(Canvas& canvas, const Snake& snake) {
    const SkinLook& skin = art_.skin(snake.skin);
    const double radius = snake.radius(), gap = radius * kGap;
    const bool own = &snake == &match_.player();
    const Color color = withAlpha({}, snake.safeTicks > 0 ? 0.72 : 1);
    // The blame color wins over the boost glow. Glow and outline are painted before the body, so
    // they show around it.
    if (snake.id == effects_.culprit()) glow(canvas, snake, kBlame);
    else if (snake.boosting) glow(canvas, snake, kBoostGlow);
    if (own) outline(canvas, snake, color);
    alongBody(snake, gap, [&](int index, Vec2 at, bool last) {
        // The next point towards the head; each part is turned to face it.
        const Vec2 before = snake.along((index - 1) * gap);
        const double thick = own ? 1 + effects_.bulge(index * gap) : 1;
        turned(canvas, skin.part(index, last), at, radius * kPartSize * thick, headingOf(before - at), color);
    });
    if (!sees(snake.head, radius * 3)) return;
    const double snap = 1 + 0.12 * effects_.pulse(snake.id);
    turned(canvas, skin.head, snake.head, radius * kHeadSize * snap, snake.heading, color);
}

void Look::outline(Canvas& canvas, const Snake& snake, Color color) {
    // Divided by the zoom, so the outline keeps its width on the screen. At a zoom of 0.5 it adds
    // 12 units to the size, which is 3 points on each side.
    const double radius = snake.radius(), gap = radius * kGap, wide = 2 * kOutline / zoom_;
    alongBody(snake, gap, [&](int index, Vec2 at, bool) {
        // Uses the same bulge as the body, or a swallowed bite would cover the outline.
        sprite(canvas, art_.disc, at, radius * kPartSize * (1 + effects_.bulge(index * gap)) + wide, color);
    });
    sprite(canvas, art_.disc, snake.head, radius * kHeadSize * kFaceShare + wide, color);
}

// Waves of light that run down the body.
void Look::glow(Canvas& canvas, const Snake& snake, Color color) {
    const double radius = snake.radius();
    canvas.additive(true);
    alongBody(snake, radius * kGap * 2, [&](int index, Vec2 at, bool) {
        // Swings between 0.3 and 0.9. As time is subtracted, the crests move to higher indices,
        // away from the head.
        const double wave = 0.6 + 0.3 * std::sin(index * kWaveLength - age_ * kWaveSpeed);
        sprite(canvas, art_.glow, at, radius * 5.4, withAlpha(color, wave));
    });
    canvas.additive(false);
}

void Look::marks(Canvas& canvas, const Snake& snake, bool leads) {
    const double radius = snake.radius();
    if (!sees(snake.head, radius * 6)) return;
    // Steady until 30 ticks are left, then it blinks by fives: shown at 29 to 25, 19 to 15 and 9
    // to 5, hidden in between and at the end.
    if (snake.safeTicks > 0 && (snake.safeTicks > kShownBubble || snake.safeTicks / 5 % 2)) {
        sprite(canvas, art_.bubble, snake.head, radius * 4.6);
    }
    const double beat = std::sin(age_ * 6);
    // Leaves room above the other snakes for a name, whose height is in points of the screen and
    // so is divided by the zoom.
    const double name = &snake == &match_.player() ? 0 : kNameHigh / zoom_;
    const Vec2 above = snake.head + Vec2{0, radius * 1.7 + name + 2 * beat};
    // A snake that hunts the player shows the alert even if it leads, as the warning matters more
    // than the crown.
    if (match_.crowd().hunts(snake.id, match_.player().id)) {
        sprite(canvas, art_.alert, above + Vec2{0, 14}, 30 + 3 * beat);
    } else if (leads && art_.crown) {
        const double wide = radius * 1.9;
        canvas.picture(*art_.crown, {above.x - wide / 2, above.y, wide, wide * 0.75});
    }
}

void Look::sparks(Canvas& canvas, bool below) {
    canvas.additive(true);
    for (const Spark& spark : effects_.sparks()) {
        // Each spark is drawn in just one of the two passes: rings below the snakes, all other
        // kinds above them.
        if (below != (spark.kind == Spark::Kind::ring)) continue;
        const FrameRef& frame = spark.kind == Spark::Kind::ring   ? art_.ring
                                : spark.kind == Spark::Kind::glow ? art_.glow
                                                                  : art_.spark;
        if (spark.size > 0) sprite(canvas, frame, spark.at, spark.size, withAlpha(spark.color, 1 - spark.share()));
    }
    canvas.additive(false);
}
}  // namespace arena
