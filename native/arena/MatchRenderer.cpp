#include "native/arena/MatchRenderer.h"

#include "engine/draw/Canvas.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;

constexpr double kGap = 0.92;                         // between the parts of a body, in radii
constexpr double kPartSize = 2.12;                    // of a picture, in radii
constexpr double kHeadSize = 4.1, kFaceShare = 0.68;  // the face within a head's picture
constexpr double kUpright = -kPi / 2;                 // a head's picture looks to the right
constexpr double kMaxLean = 25 * kPi / 180;           // at most: a face stays a face
constexpr double kJumpSeconds = 0.3;                  // seconds until food lies still
constexpr double kFoodSize = 2.5;                     // of a picture with its light, for a ball of that width
constexpr int kShownBubble = 30;                      // ticks before its end it begins to blink
constexpr Color kFury = Color::hex(0xFF7A2E);
constexpr double kFuryGlow = 0.7;  // radii that the glow is wider for each second of fury left
constexpr Color kBoostGlow = Color::hex(0xFFF0B8), kBlame = Color::hex(0xFF5A6E), kRipple{0xBF, 0xE2, 0xFF, 90};
constexpr double kNameHigh = 30;
constexpr double kOutline = 4;  // points around the player's body and those of mates, to find them at a glance
constexpr double kWaveLength = 0.7, kWaveSpeed = 16;  // of the light on a body; by its parts, and a second
constexpr double kRipples = 0.7;                      // a second, from each head
constexpr double kArrowAway = 3.4, kArrowSize = 26;   // radii from the head's middle; points on the screen

// A helmet, by the picture of the head: how wide, how far from its middle, from one to the next above it, and a crown
constexpr double kHelmetWide = 0.7, kHelmetUp = 0.35, kHelmetEach = 0.18, kCrownUp = 0.45;

double facing(const Snake& snake) { return kUpright - kMaxLean * std::cos(snake.heading); }
}  // namespace

MatchRenderer::MatchRenderer(Match& match, Art& art, Effects& effects, Size screen)
    : match_(match),
      art_(art),
      effects_(effects),
      camera_(match, screen),
      scenery_(match.mode().place),
      challengeRenderer_(match, art),
      cosmetics_(match) {}

void MatchRenderer::tick() {
    age_ += kTick * match_.effectSpeed();
    camera_.tick();
    cosmetics_.tick();
    const Snake& player = match_.player();
    visibleSnakes_.clear();
    for (const Snake& snake : match_.world().snakes()) {
        const double reach = snake.bodyLength() + snake.radius() * 3;
        if (snake.alive && camera_.sees(snake.head, reach)) visibleSnakes_.push_back(&snake);
    }
    std::stable_sort(visibleSnakes_.begin(), visibleSnakes_.end(), [&](const Snake* a, const Snake* b) {
        return (a == &player) != (b == &player) ? b == &player : a->length > b->length;
    });
}

void MatchRenderer::draw(Canvas& canvas) {
    const DrawState whole = canvas.state();
    DrawState state = whole;
    state.toWorld = whole.toWorld * camera_.transform();
    canvas.setState(state);
    scenery_.draw(canvas, camera_, match_.player(), match_.world().radius(), age_);
    challengeRenderer_.drawGround(canvas, camera_, age_);
    drawFood(canvas);
    drawSparks(canvas, true);
    drawSnakes(canvas);
    drawCrashedHeads(canvas);
    cosmetics_.drawKillEffects(canvas);
    drawSparks(canvas, false);
    challengeRenderer_.drawSky(canvas, camera_);
    canvas.setState(whole);
    scenery_.drawDarkCorners(canvas, camera_);
    challengeRenderer_.drawHoleHint(canvas, camera_);
}

void MatchRenderer::drawFood(Canvas& canvas) {
    const double now = double(match_.world().ticks());
    for (const Food& food : match_.world().food()) {
        if (food.value <= 0 || !camera_.sees(food.at, 40)) continue;
        const double jump = std::min(1.0, (now - double(food.born)) * kTick / kJumpSeconds);
        Vec2 at = food.eater == kNobody ? food.from + (food.at - food.from) * (1 - (1 - jump) * (1 - jump)) : food.at;
        const double beat = std::sin(age_ * 3.2 + food.at.x * 0.05 + food.at.y * 0.03);
        double size = food.fromDeadSnake ? 20 + 2.6 * std::sqrt(food.value) : 14 + 2.2 * food.value;
        size *= (0.35 + 0.65 * jump) * (1 + 0.07 * beat) * (food.eater == kNobody ? 1 : 0.8);
        if (food.fromDeadSnake) at.y += 2 * beat;
        drawSprite(canvas, art_.food[size_t(art_.foodVariant(food))], at, size * kFoodSize);
    }
}

// --- Snakes

void MatchRenderer::findBody(const Snake& snake) {
    body_.clear();
    const double radius = snake.radius(), gap = radius * kGap;
    const int count = std::max(2, int(snake.bodyLength() / gap));
    for (int i = count; i > 0;) {
        const Vec2 at = snake.bodyPoint(i * gap);
        // What is far off cannot come back sooner than by its own length.
        const double away = camera_.distanceOutside(at) - radius * 2;
        if (away > 0) {
            i -= 1 + int(away / gap);
            continue;
        }
        body_.push_back({at, i, headingOf(snake.bodyPoint((i - 1) * gap) - at), i == count});
        --i;
    }
}

void MatchRenderer::drawSnakes(Canvas& canvas) {
    const Snake* leader = match_.ranking().front();
    for (const Snake* one : visibleSnakes_) {
        drawSnake(canvas, *one);
        cosmetics_.drawPendant(canvas, *one, age_);
    }
    for (const Snake* one : visibleSnakes_) drawStatusIcons(canvas, *one, one == leader);
}

void MatchRenderer::drawSnake(Canvas& canvas, const Snake& snake) {
    findBody(snake);
    const SkinLook& skin = art_.skin(snake.skin);
    const double radius = snake.radius(), gap = radius * kGap;
    const bool own = &snake == &match_.player(), culprit = snake.id == effects_.culprit();
    const bool headSeen = camera_.sees(snake.head, radius * 4);
    const double clear = snake.safeTicks > 0 ? 0.72 : 1;
    const Color color = faded({}, clear);
    auto thick = [&](int index) { return own ? 1 + effects_.bulge(index * gap) : 1; };

    if (const double open = effects_.lotusProgress(); own && open < 1) {
        const double size = radius * (5 + 9 * std::sqrt(open));
        drawRotated(canvas, art_.lotus, snake.head, size, open, faded({}, 2 * (1 - open)));
    }
    const Vec2 below{radius * 0.12, -radius * 0.42};
    for (const Part& part : body_) {
        if (part.index % 2) drawSprite(canvas, art_.shadow, part.at + below, radius * 3, faded({}, 0.34));
    }
    if (headSeen) {
        drawSprite(canvas, art_.shadow, snake.head + below, radius * 3.6, faded({}, 0.45));
        for (const double half : {0.0, 0.5}) {
            const double share = std::fmod(age_ * kRipples + snake.id * 0.37 + half, 1);
            drawSprite(canvas, art_.ripple, snake.head, radius * (3 + 5 * share), faded(kRipple, 1 - share));
        }
    }
    // Waves of light that run down the body.
    const double fury = snake.furyTicks / double(kTicksPerSecond);
    if (culprit || snake.boosting || fury > 0) {
        for (const Part& part : body_) {
            if (part.index % 2) continue;
            const double wave = 0.55 + 0.25 * std::sin(part.index * kWaveLength - age_ * kWaveSpeed);
            const Color color = culprit ? kBlame : fury > 0 ? kFury : kBoostGlow;
            drawSprite(canvas, art_.glow, part.at, radius * (5.4 + kFuryGlow * fury), faded(color, wave));
        }
    }
    if (own || snake.isTeammateOf(match_.player())) {
        const double wide = 2 * kOutline / camera_.zoom();
        const Color line = faded(own ? Color() : kTeammateColor, clear);
        for (const Part& part : body_) {
            if (part.last && skin.end) continue;  // slimmer than a disc
            drawSprite(canvas, art_.disc, part.at, radius * kPartSize * thick(part.index) + wide, line);
        }
        drawSprite(canvas, art_.disc, snake.head, radius * kHeadSize * kFaceShare + wide, line);
    }
    for (const Part& part : body_) {
        const double size = radius * kPartSize * thick(part.index);
        drawRotated(canvas, skin.part(part.index, part.last), part.at, size, part.heading, color);
        if (own) drawSprite(canvas, art_.gloss, part.at, size, color);
    }
    if (headSeen) drawHead(canvas, snake, color);
}

// A face that looks at the player, and leans to where it goes.
void MatchRenderer::drawHead(Canvas& canvas, const Snake& snake, Color color) {
    const SkinLook& skin = art_.skin(snake.skin);
    const double size = snake.radius() * kHeadSize * (1 + 0.12 * effects_.pulse(snake.id));
    drawRotated(canvas, skin.head, snake.head, size, facing(snake), color);
    if (&snake != &match_.player()) return;
    const int helmets = match_.helmets();
    for (int i = 0; i < helmets; ++i) {
        const Vec2 up = towards(facing(snake)) * (-size * (kHelmetUp + kHelmetEach * i));
        drawRotated(canvas, art_.helmet, snake.head + up, size * kHelmetWide, facing(snake) - kUpright, color);
    }
    const double away = snake.radius() * (kArrowAway + kHeadSize * kHelmetEach * helmets);
    drawRotated(canvas, art_.arrow, snake.head + towards(snake.heading) * away, kArrowSize / camera_.zoom(),
                snake.heading, color);
}

void MatchRenderer::drawStatusIcons(Canvas& canvas, const Snake& snake, bool leads) {
    const double radius = snake.radius();
    if (!camera_.sees(snake.head, radius * 6)) return;
    if (snake.safeTicks > 0 && (snake.safeTicks > kShownBubble || snake.safeTicks / 5 % 2)) {
        drawSprite(canvas, art_.bubble, snake.head, radius * 4.6);
    }
    const double beat = std::sin(age_ * 6);
    const Vec2 above = snake.head + Vec2{0, radius * 1.7 + 2 * beat};
    if (match_.isHuntingPlayer(snake)) {
        drawSprite(canvas, art_.alert, above + Vec2{0, 14 + kNameHigh / camera_.zoom()}, 30 + 3 * beat);
    } else if (const int helmets = &snake == &match_.player() ? match_.helmets() : 0; leads && helmets > 0) {
        const double high = radius * kHeadSize * (kCrownUp + kHelmetEach * helmets) + 2 * beat;
        drawSprite(canvas, art_.crown, snake.head - towards(facing(snake)) * high, radius * 1.9);
    } else if (leads) {
        drawSprite(canvas, art_.crown, above, radius * 1.9);
    }
}

// Who has just died sees stars for a moment.
void MatchRenderer::drawCrashedHeads(Canvas& canvas) {
    for (const CrashedHead& one : effects_.crashedHeads()) {
        const double share = one.age / kCrashedHeadSeconds, pop = std::min(1.0, one.age / 0.12);
        const double size = one.radius * kHeadSize * (0.7 + 0.45 * pop), alpha = std::min(1.0, 3 * (1 - share));
        drawRotated(canvas, art_.star, one.at, one.radius * (3 + 4.6 * pop), one.age * 0.8, faded({}, alpha));
        const double reels = 0.35 * std::sin(one.age * 11) * (1 - share);
        drawRotated(canvas, art_.skin(one.skin).head, one.at, size, kUpright + reels, faded({}, alpha));
        drawRotated(canvas, art_.dizzy, one.at, size, reels, faded({}, alpha));
    }
}

void MatchRenderer::drawSparks(Canvas& canvas, bool below) {
    using Kind = Spark::Kind;
    for (const Spark& spark : effects_.sparks()) {
        const bool low = spark.kind == Kind::crumb || spark.kind == Kind::ring || spark.kind == Kind::foam;
        if (below != low || spark.size <= 0) continue;
        const bool sweet = spark.kind == Kind::sweet;
        const FrameRef& frame = sweet                      ? art_.food[size_t(spark.foodVariant)]
                                : spark.kind == Kind::ring ? art_.ring
                                : spark.kind == Kind::glow ? art_.glow
                                : spark.kind == Kind::foam ? art_.disc
                                                           : art_.spark;
        const double left = 1 - spark.progress();
        canvas.setAdditive(spark.kind != Kind::foam && !sweet);
        drawSprite(canvas, frame, spark.at, spark.size, faded(spark.color, sweet ? std::min(1.0, 3 * left) : left));
    }
    canvas.setAdditive(false);
}
}  // namespace arena
