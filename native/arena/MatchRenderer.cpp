/*
 * Shows the match in two steps that share state. The tick advances the animation clock, camera and
 * cosmetics, then collects the living snakes in view, already in drawing order. Drawing paints
 * from back to front under the camera's transform, then restores the canvas for the overlays that
 * aren't part of the world. The collected pointers lead into the match's world, so the tick has to
 * run again after that world changes and before the next drawing. For each snake, the visible body
 * parts are found once, and all layers of its body reuse them.
 */
#include "native/arena/MatchRenderer.h"

#include "engine/draw/Canvas.h"

namespace arena {
namespace {
constexpr double kTick = 1.0 / kTicksPerSecond;

// Sizes of a snake's pictures, in its radii
constexpr double kPartSize = 2.12, kPartDistance = 0.92;
constexpr double kHeadSize = 4.1, kArrowDistance = 3.4;
constexpr double kFaceShare = 0.68;  // of the head's picture
constexpr double kFuryGlow = 0.7;    // for each second of fury that is left

constexpr double kUpright = -kPi / 2;  // turns a head, whose picture faces right, towards the player
constexpr double kMaxLean = 25 * kPi / 180;
constexpr double kJumpSeconds = 0.3;                  // until new food has landed
constexpr double kFoodSize = 2.5;                     // of the picture with its glow, for food of width 1
constexpr int kBubbleBlinkTicks = 30;                 // before a snake can die again
constexpr double kWaveLength = 0.7, kWaveSpeed = 16;  // of light on a body: radians from part to part, and a second
constexpr double kRippleRate = 0.7;                   // a second, from each head
constexpr Color kFury = Color::hex(0xFF7A2E), kBoostGlow = Color::hex(0xFFF0B8), kKillerGlow = Color::hex(0xFF5A6E),
                kRipple{0xBF, 0xE2, 0xFF, 90};

// Points on the screen
constexpr double kNameHeight = 30, kArrowSize = 26;
constexpr double kOutline = 4;  // around the player's body and those of teammates

// Helmets and a crown above them, in widths of the head's picture
constexpr double kHelmetWidth = 0.7, kHelmetUp = 0.35, kHelmetDistance = 0.18, kCrownUp = 0.45;

// The cosine makes the lean change smoothly as the snake turns. Heading right gives -115 degrees,
// left gives -65, and straight up or down gives -90, without any lean.
double facing(const Snake& snake) { return kUpright - kMaxLean * std::cos(snake.heading); }

const FrameRef& pictureOf(const Spark& spark, const Art& art) {
    switch (spark.kind) {
        case Spark::Kind::sweet:
            return art.food[size_t(spark.foodVariant)];
        case Spark::Kind::ring:
            return art.ring;
        case Spark::Kind::glow:
            return art.glow;
        case Spark::Kind::foam:
            return art.disc;
        default:
            return art.spark;
    }
}
}  // namespace

MatchRenderer::MatchRenderer(Match& match, Art& art, Effects& effects, Size screen)
    : match_(match),
      art_(art),
      effects_(effects),
      camera_(match, screen),
      scenery_(match.mode().scenery),
      challengeRenderer_(match, art),
      cosmetics_(match) {}

void MatchRenderer::tick() {
    // Everything that moves by `age_`, such as ripples, waves and beating food, slows down
    // together with the effects in the ending.
    age_ += kTick * match_.effectSpeed();
    // The camera moves first, because the visibility tests below use its new position.
    camera_.tick();
    cosmetics_.tick();
    const Snake& player = match_.player();
    visibleSnakes_.clear();
    for (const Snake& snake : match_.world().snakes()) {
        // No point of a body is farther from the head than the body's length. The three radii
        // leave room for the width of the pictures.
        const double reach = snake.bodyLength() + snake.radius() * 3;
        if (snake.alive && camera_.sees(snake.head, reach)) visibleSnakes_.push_back(&snake);
    }
    // If just one of the two is the player, it goes last and so lies on top. Otherwise the longer
    // snake goes first, so that it doesn't cover shorter ones.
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
    // Ends the camera's transform, so that the dark corners and the hint don't move or scale with
    // the world.
    canvas.setState(whole);
    scenery_.drawDarkCorners(canvas, camera_);
    challengeRenderer_.drawHoleHint(canvas, camera_);
}

void MatchRenderer::drawFood(Canvas& canvas) {
    const double now = double(match_.world().ticks());
    for (const Food& food : match_.world().food()) {
        if (food.value <= 0 || !camera_.sees(food.at, 40)) continue;
        const double jump = std::min(1.0, (now - double(food.born)) * kTick / kJumpSeconds);
        // New food flies from `from` to `at` and slows down as it lands: halfway through the jump,
        // it has covered 1 - 0.25 = 0.75 of the way. Food that has an eater is drawn at its
        // current place at once.
        Vec2 at = food.eater == kNobody ? food.from + (food.at - food.from) * (1 - (1 - jump) * (1 - jump)) : food.at;
        // The position shifts the phase, so that neighbouring food doesn't beat in unison.
        const double beat = std::sin(age_ * 3.2 + food.at.x * 0.05 + food.at.y * 0.03);
        // The root keeps valuable remains from becoming huge: a value of 25 gives 20 + 2.6 * 5 =
        // 33, and 100 gives 46.
        double size = food.fromDeadSnake ? 20 + 2.6 * std::sqrt(food.value) : 14 + 2.2 * food.value;
        size *= (0.35 + 0.65 * jump) * (1 + 0.07 * beat) * (food.eater == kNobody ? 1 : 0.8);
        if (food.fromDeadSnake) at.y += 2 * beat;
        drawSprite(canvas, art_.food[size_t(art_.foodVariant(food))], at, size * kFoodSize);
    }
}

// --- Snakes

void MatchRenderer::findBody(const Snake& snake) {
    body_.clear();
    const double radius = snake.radius(), gap = radius * kPartDistance;
    // With radius 10, the gap is 9.2, and a length of 100 gives 10 parts. Even the shortest snake
    // gets two.
    const int count = std::max(2, int(snake.bodyLength() / gap));
    for (int i = count; i > 0;) {
        const Vec2 at = snake.bodyPoint(i * gap);
        // At least this length of the body is still out of sight.
        const double distanceOutside = camera_.distanceOutside(at) - radius * 2;
        if (distanceOutside > 0) {
            // Neighbouring parts are at most one gap apart, so the body can't return to the screen
            // sooner. With a gap of 9.2 and a distance of 50, this skips 1 + 5 = 6 parts. The
            // index may fall below zero, which ends the loop.
            i -= 1 + int(distanceOutside / gap);
            continue;
        }
        // Each part points to the next one towards the head. If the tail's end is out of sight, no
        // part in the list is marked as last.
        body_.push_back({at, i, headingOf(snake.bodyPoint((i - 1) * gap) - at), i == count});
        --i;
    }
}

void MatchRenderer::drawSnakes(Canvas& canvas) {
    // Needs a ranking that isn't empty. The leader is recognized below by its address.
    const Snake* leader = match_.ranking().front();
    for (const Snake* snake : visibleSnakes_) {
        drawSnake(canvas, *snake);
        cosmetics_.drawPendant(canvas, *snake, age_);
    }
    // A second pass, so that no snake's body covers the icons of another.
    for (const Snake* snake : visibleSnakes_) drawStatusIcons(canvas, *snake, snake == leader);
}

void MatchRenderer::drawSnake(Canvas& canvas, const Snake& snake) {
    // Must come first: the loops below read the parts that this finds.
    findBody(snake);
    const SkinLook& skin = art_.skin(snake.skin);
    const double radius = snake.radius(), gap = radius * kPartDistance;
    const bool own = &snake == &match_.player(), isKiller = snake.id == effects_.playerKiller();
    const bool headSeen = camera_.sees(snake.head, radius * 4);
    const double opacity = snake.safeTicks > 0 ? 0.72 : 1;
    const Color color = faded({}, opacity);
    auto thickness = [&](int index) { return own ? 1 + effects_.bulge(index * gap) : 1; };

    if (const double progress = effects_.lotusProgress(); own && progress < 1) {
        // The flower grows from 5 to 14 radii, fast at first. Its opacity factor falls from 2 to 0
        // and passes 1 halfway.
        const double size = radius * (5 + 9 * std::sqrt(progress));
        drawRotated(canvas, art_.lotus, snake.head, size, progress, faded({}, 2 * (1 - progress)));
    }
    const Vec2 shadowOffset{radius * 0.12, -radius * 0.42};
    for (const Part& part : body_) {
        // Every second shadow is enough: they are 3 radii wide and 1.84 apart. All are drawn
        // before the body, so that none falls on the snake itself.
        if (part.index % 2) drawSprite(canvas, art_.shadow, part.at + shadowOffset, radius * 3, faded({}, 0.34));
    }
    if (headSeen) {
        drawSprite(canvas, art_.shadow, snake.head + shadowOffset, radius * 3.6, faded({}, 0.45));
        // Two ripples, half a cycle apart, follow each other. Each lasts 1 / 0.7, about 1.4
        // seconds, and the id keeps snakes out of step.
        for (const double phase : {0.0, 0.5}) {
            const double progress = std::fmod(age_ * kRippleRate + snake.id * 0.37 + phase, 1);
            drawSprite(canvas, art_.ripple, snake.head, radius * (3 + 5 * progress), faded(kRipple, 1 - progress));
        }
    }
    // Waves of light run along a body that boosts or is furious, and along the body of the player's killer.
    const double furySeconds = snake.furyTicks / double(kTicksPerSecond);
    if (isKiller || snake.boosting || furySeconds > 0) {
        // Later lines win: the killer's color goes before that of fury, and fury before boosting.
        Color glow = kBoostGlow;
        if (furySeconds > 0) glow = kFury;
        if (isKiller) glow = kKillerGlow;
        for (const Part& part : body_) {
            if (part.index % 2) continue;
            // The strength swings between 0.3 and 0.8. As time is subtracted, the crests run from
            // the head to the tail, about 16 / 0.7 = 23 parts a second.
            const double wave = 0.55 + 0.25 * std::sin(part.index * kWaveLength - age_ * kWaveSpeed);
            drawSprite(canvas, art_.glow, part.at, radius * (5.4 + kFuryGlow * furySeconds), faded(glow, wave));
        }
    }
    if (own || snake.isTeammateOf(match_.player())) {
        // Dividing by the zoom keeps the outline equally wide on the screen. It counts twice
        // because sizes are diameters.
        const double outlineWidth = 2 * kOutline / camera_.zoom();
        const Color line = faded(own ? Color() : kTeammateColor, opacity);
        // All discs of the outline come before the body's pictures, which then cover all but the
        // rim.
        for (const Part& part : body_) {
            if (part.last && skin.end) continue;  // its picture is slimmer than a disc
            drawSprite(canvas, art_.disc, part.at, radius * kPartSize * thickness(part.index) + outlineWidth, line);
        }
        drawSprite(canvas, art_.disc, snake.head, radius * kHeadSize * kFaceShare + outlineWidth, line);
    }
    // The parts overlap, and going from the tail to the head puts each one over the part behind
    // it.
    for (const Part& part : body_) {
        const double size = radius * kPartSize * thickness(part.index);
        drawRotated(canvas, skin.part(part.index, part.last), part.at, size, part.heading, color);
        if (own) drawSprite(canvas, art_.gloss, part.at, size, color);
    }
    if (headSeen) drawHead(canvas, snake, color);
}

// Draws a face that looks at the player and leans to the side that the snake moves to. The player's own head also gets
// helmets and an arrow.
void MatchRenderer::drawHead(Canvas& canvas, const Snake& snake, Color color) {
    const SkinLook& skin = art_.skin(snake.skin);
    const double size = snake.radius() * kHeadSize * (1 + 0.12 * effects_.pulse(snake.id));
    drawRotated(canvas, skin.head, snake.head, size, facing(snake), color);
    if (&snake != &match_.player()) return;
    const int helmets = match_.helmets();
    for (int i = 0; i < helmets; ++i) {
        // `facing` points down to the chin, so the minus leads to the top of the leaning head. The
        // helmets sit 0.35, 0.53, 0.71 and so on of the picture's size above its center.
        const Vec2 up = unitVector(facing(snake)) * (-size * (kHelmetUp + kHelmetDistance * i));
        drawRotated(canvas, art_.helmet, snake.head + up, size * kHelmetWidth, facing(snake) - kUpright, color);
    }
    // Each helmet pushes the arrow out by the 0.74 radii that it adds to the stack, so two put it
    // at about 4.9 radii.
    const double arrowDistance = snake.radius() * (kArrowDistance + kHeadSize * kHelmetDistance * helmets);
    drawRotated(canvas, art_.arrow, snake.head + unitVector(snake.heading) * arrowDistance, kArrowSize / camera_.zoom(),
                snake.heading, color);
}

void MatchRenderer::drawStatusIcons(Canvas& canvas, const Snake& snake, bool leads) {
    const double radius = snake.radius();
    if (!camera_.sees(snake.head, radius * 6)) return;
    // In the last 30 ticks, the bubble blinks in steps of 5: it is hidden at 30, shown from 29 to
    // 25, hidden from 24 to 20, and hidden again for the last 4.
    if (snake.safeTicks > 0 && (snake.safeTicks > kBubbleBlinkTicks || snake.safeTicks / 5 % 2)) {
        drawSprite(canvas, art_.bubble, snake.head, radius * 4.6);
    }
    const double beat = std::sin(age_ * 6);
    const Vec2 above = snake.head + Vec2{0, radius * 1.7 + 2 * beat};
    const int helmets = &snake == &match_.player() ? match_.helmets() : 0;
    // The warning takes the crown's place if the leader is hunting the player.
    if (match_.isHuntingPlayer(snake)) {
        drawSprite(canvas, art_.alert, above + Vec2{0, 14 + kNameHeight / camera_.zoom()}, 30 + 3 * beat);
    } else if (leads && helmets > 0) {
        // The crown rises with the stack of helmets and leans with the head.
        const double crownHeight = radius * kHeadSize * (kCrownUp + kHelmetDistance * helmets) + 2 * beat;
        drawSprite(canvas, art_.crown, snake.head - unitVector(facing(snake)) * crownHeight, radius * 1.9);
    } else if (leads) {
        drawSprite(canvas, art_.crown, above, radius * 1.9);
    }
}

// The head of a snake that has just died is dizzy and sees stars.
void MatchRenderer::drawCrashedHeads(Canvas& canvas) {
    for (const CrashedHead& head : effects_.crashedHeads()) {
        const double progress = head.age / kCrashedHeadSeconds, pop = std::min(1.0, head.age / 0.12);
        // The head pops from 0.7 to 1.15 of its size within 0.12 seconds, and fades only in the
        // last third of its time.
        const double size = head.radius * kHeadSize * (0.7 + 0.45 * pop), alpha = std::min(1.0, 3 * (1 - progress));
        drawRotated(canvas, art_.star, head.at, head.radius * (3 + 4.6 * pop), head.age * 0.8, faded({}, alpha));
        const double swing = 0.35 * std::sin(head.age * 11) * (1 - progress);
        drawRotated(canvas, art_.skin(head.skin).head, head.at, size, kUpright + swing, faded({}, alpha));
        drawRotated(canvas, art_.dizzy, head.at, size, swing, faded({}, alpha));
    }
}

void MatchRenderer::drawSparks(Canvas& canvas, bool below) {
    using Kind = Spark::Kind;
    for (const Spark& spark : effects_.sparks()) {
        const bool isBelow = spark.kind == Kind::crumb || spark.kind == Kind::ring || spark.kind == Kind::foam;
        // The two passes split the sparks by kind, so each is drawn at most once a frame.
        if (below != isBelow || spark.size <= 0) continue;
        const bool isSweet = spark.kind == Kind::sweet;
        const double remaining = 1 - spark.progress();
        canvas.setAdditive(spark.kind != Kind::foam && !isSweet);
        // Sweets stay opaque until a third of their life is left, while other sparks fade from the
        // start.
        drawSprite(canvas, pictureOf(spark, art_), spark.at, spark.size,
                   faded(spark.color, isSweet ? std::min(1.0, 3 * remaining) : remaining));
    }
    // Otherwise, whatever is drawn next would be blended additively too.
    canvas.setAdditive(false);
}
}  // namespace arena
