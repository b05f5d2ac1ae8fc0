#include "native/arena/ChallengeRenderer.h"

#include "engine/draw/Canvas.h"
#include "engine/scene/Stage.h"

namespace arena {
namespace {
constexpr double kRingWide = 2.12;                        // of a ring's picture, for a strike of radius 1
constexpr double kFallHeight = 900, kFallSeconds = 0.45;  // points above its place; seconds
constexpr double kFireballSlant = 0.5;                    // points aside for each point above
constexpr double kLandAlpha = 0.62, kMapAlpha = 0.9;
constexpr double kOwnLine = 4, kOwnLineOnMap = 1.5;  // points around the player's land, on the screen
constexpr double kWallWide = 22, kWallEach = 20;     // points: of a piece of pipe, and from one to the next
constexpr double kJointWide = 36, kJointEach = 280;  // ... and of a clamp
constexpr double kBendStep = 2 * kPi / 70;  // a turn's angle that is drawn straight: turns meet in their corners
constexpr double kHoleWide = 2.4, kGulpSeconds = 0.6;  // of its picture, for a hole of radius 1; seconds
constexpr double kRippleRate = 0.4;                    // rings a second that close in on it
constexpr Vec2 kEye{0.36, 0.3};                        // from its middle, in radii
constexpr double kPupil = 0.3, kGlance = 0.07;         // how wide; how far it moves
constexpr Color kPull = Color::hex(0xFF8FE0), kHoleRim = Color::hex(0xFF5FBE), kHoleOnMap = Color::hex(0x0B0420);
constexpr double kParachuteDrop = 240;  // points above its place, when a helmet appears

// A hole that grows is drawn finer, from this radius on: with so many times the pixels
constexpr double kLargeHole = 200, kHoleFiner = 2, kRippleFiner = 4;

// Where the hole peeps in while it is out of sight
constexpr Vec2 kEdge{0.56, 0.62};  // of the way to the side, and to the top: clear of all figures
constexpr double kHintRadius = 30,
                 kHintGrowDistance = 120;                 // its radius there; points out of sight until it is as large
constexpr double kArrowDistance = 1.75, kArrowSize = 34;  // the arrow: radii from its middle; points

// The way to the heart of the pipe
constexpr double kHeartGlow = 750, kHeartOnMap = 26;
constexpr double kBeatSpeed = 4.2, kBeatGrowth = 0.09;  // how fast; times larger
constexpr double kFloorFillShare = 0.65;                // of the last moment, until the floor's colour is in the middle
constexpr double kHeartGrowth = 1.1;                    // times larger, in that moment
constexpr double kChevronEach = 150, kChevronWide = 64;
constexpr double kLightEach = 900, kLightSpeed = 700;  // along the chevrons; points a second
constexpr double kPale = 0.16, kLit = 0.5;
constexpr Color kHeartLight{0xFF, 0x5F, 0xA8, 150};

FrameRef placePicture(const char* name) { return Pictures::find(std::string("places/") + name); }
}  // namespace

ChallengeRenderer::ChallengeRenderer(const Match& match, Art& art)
    : match_(match),
      art_(art),
      ring_(placePicture("ring")),
      ownRing_(placePicture("ring-own")),
      fireball_(placePicture("fireball")),
      bomb_(placePicture("bomb")),
      parachute_(placePicture("parachute")),
      wall_(placePicture("wall")),
      joint_(placePicture("wall-joint")),
      heart_(placePicture("heart")),
      chevron_(placePicture("chevron")),
      hole_(placePicture("hole")),
      pupil_(placePicture("pupil")) {
    if (match.world().hole.radius <= 0) return;
    largeHole_ = Pictures::find("places/hole", kHoleFiner * Stage::pixelsPerPoint());
    largePupil_ = Pictures::find("places/pupil", kHoleFiner * Stage::pixelsPerPoint());
    largeRipple_ = Pictures::find("arena/ripple", kRippleFiner * Stage::pixelsPerPoint());
}

void ChallengeRenderer::drawGround(Canvas& canvas, const Camera& camera, double age) const {
    const Challenge* challenge = match_.challenge();
    if (challenge && challenge->land) drawLand(canvas, {}, 1, kLandAlpha, kOwnLine / camera.zoom());
    if (challenge && challenge->spiral) {
        drawSpiral(canvas, {}, 1, kLandAlpha);
        drawChevrons(canvas, camera, age);
        drawHeart(canvas, {}, 2 * Spiral::kHeartRadius, kHeartGlow);
        drawWalls(canvas, camera);
    }
    drawHole(canvas, age);
    drawStrikeRings(canvas, camera, age);
    if (!challenge) return;
    for (const HelmetDrop& gift : challenge->helmetDrops) {
        if (ticks() >= double(gift.landingTick))
            drawSprite(canvas, art_.helmet, gift.at + Vec2{0, 4 * std::sin(age * 4)}, 74);
    }
}

void ChallengeRenderer::drawMap(Canvas& canvas, Vec2 middle, double scale) const {
    const Challenge* challenge = match_.challenge();
    if (challenge && challenge->land) drawLand(canvas, middle, scale, kMapAlpha, kOwnLineOnMap);
    if (challenge && challenge->spiral) {
        drawSpiral(canvas, middle, scale, kMapAlpha);
        drawHeart(canvas, middle, kHeartOnMap, 0);
    }
    if (const double radius = match_.world().hole.radius * scale; radius > 0) {
        drawSprite(canvas, art_.disc, middle, 2 * radius + 3, kHoleRim);
        drawSprite(canvas, art_.disc, middle, 2 * radius, kHoleOnMap);
    }
}

// In its owner's colour, as many squares of a row at a time as belong to one snake.
void ChallengeRenderer::drawLand(Canvas& canvas, Vec2 middle, double scale, double alpha, double line) const {
    const Land& land = *match_.challenge()->land;
    const double square = Land::kSquare * scale;
    for (int row = 0; row < land.side; ++row) {
        for (int from = 0, to; from < land.side; from = to) {
            const int owner = land.owner[size_t(row * land.side + from)];
            for (to = from + 1; to < land.side && land.owner[size_t(row * land.side + to)] == owner;) ++to;
            if (owner < 0) continue;
            const Vec2 corner = middle + (land.middle(from, row) - Vec2{Land::kSquare / 2, Land::kSquare / 2}) * scale;
            canvas.fill({corner.x, corner.y, (to - from) * square, square},
                        faded(landColor(match_.world().snakes()[size_t(owner)]), alpha));
        }
    }
    drawOutline(canvas, middle, scale, line);
}

// Around the player's land: not everybody can tell all colours apart.
void ChallengeRenderer::drawOutline(Canvas& canvas, Vec2 middle, double scale, double line) const {
    const Land& land = *match_.challenge()->land;
    auto own = [&](int column, int row) {
        return column >= 0 && row >= 0 && column < land.side && row < land.side &&
               land.owner[size_t(row * land.side + column)] == match_.player().id;
    };
    const double length = Land::kSquare * scale + line;
    for (int row = 0; row < land.side; ++row) {
        for (int column = 0; column < land.side; ++column) {
            if (!own(column, row)) continue;
            for (const Vec2 side : {Vec2{-1, 0}, {1, 0}, {0, -1}, {0, 1}}) {
                if (own(column + int(side.x), row + int(side.y))) continue;
                const Vec2 at = middle + (land.middle(column, row) + side * (Land::kSquare / 2)) * scale;
                const Size size = side.x != 0 ? Size{line, length} : Size{length, line};
                canvas.fill({at.x - size.width / 2, at.y - size.height / 2, size.width, size.height}, {});
            }
        }
    }
}

double ChallengeRenderer::endingProgress() const { return match_.challenge()->won() ? match_.endingProgress() : 0; }

// The floor behind the player. At the end its colour runs on into the middle.
void ChallengeRenderer::drawSpiral(Canvas& canvas, Vec2 middle, double scale, double alpha) const {
    const Spiral& way = *match_.challenge()->spiral;
    const Color color = faded(art_.color(match_.player().skin), alpha);
    std::vector<Corner> corners;
    std::vector<int> indices;
    const double first = way.reachedAngle * std::max(0.0, 1 - endingProgress() / kFloorFillShare);
    for (int step = int(first / kBendStep); (step - 1) * kBendStep < way.outer; ++step) {
        const double now = std::clamp(step * kBendStep, first, way.outer);
        const int at = int(corners.size());
        if (at > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
        const Vec2 wall = Spiral::wallAt(now);
        corners.push_back({middle + wall * scale, {}, color});
        corners.push_back(
            {middle + (wall - towards(now) * std::min(wall.length(), Spiral::kTurnSpacing)) * scale, {}, color});
    }
    canvas.triangles(nullptr, corners, indices);
}

// They lie ahead of the player and point inwards, as a light does that runs along them.
void ChallengeRenderer::drawChevrons(Canvas& canvas, const Camera& camera, double age) const {
    const Spiral& way = *match_.challenge()->spiral;
    if (match_.challenge()->won()) return;
    double along = 0;
    for (double angle = way.doorAngle(); angle < way.reachedAngle; along += kChevronEach) {
        const Vec2 at = Spiral::pathAt(angle);
        if (camera.sees(at, kChevronWide)) {
            const double light = 1 - std::fmod((along + age * kLightSpeed) / kLightEach, 1);
            drawRotated(canvas, chevron_, at, kChevronWide, angle - kPi / 2, faded({}, kPale + kLit * light * light));
        }
        angle += kChevronEach / at.length();
    }
}

// It beats, and bursts when it is touched.
void ChallengeRenderer::drawHeart(Canvas& canvas, Vec2 middle, double wide, double glow) const {
    const double end = endingProgress(), alpha = 1 - end;
    const double beat = std::pow(std::abs(std::sin(ticks() / kTicksPerSecond * kBeatSpeed)), 3);
    const double size = 1 + kBeatGrowth * beat + kHeartGrowth * end;
    drawSprite(canvas, art_.glow, middle, glow * size, faded(kHeartLight, alpha));
    drawSprite(canvas, heart_, middle, wide * size, faded({}, alpha));
}

// A pipe with clamps, one at either end. Each part has its place along the way, wherever one looks from.
void ChallengeRenderer::drawWalls(Canvas& canvas, const Camera& camera) const {
    const double inner = match_.challenge()->spiral->inner,
                 outer = match_.mode().radius / Spiral::kTurnSpacing * 2 * kPi;
    const double squares = outer * outer - inner * inner;  // the way grows with the angle's square
    auto lay = [&](const FrameRef& part, double wide, double each) {
        const int last = int(squares * Spiral::kTurnSpacing / (4 * kPi) / each);
        for (int i = 0; i <= last;) {
            const double angle = std::sqrt(inner * inner + squares * i / last);
            const Vec2 at = Spiral::wallAt(angle);
            const double away = std::max(0.0, camera.distanceOutside(at) - kJointWide);
            if (away == 0) drawRotated(canvas, part, at, wide, angle + std::atan(angle));
            i += 1 + int(away / each);
        }
    };
    lay(wall_, kWallWide, kWallEach);
    lay(joint_, kJointWide, kJointEach);
}

// A hungry face, which looks at whoever is nearest.
void ChallengeRenderer::drawHole(Canvas& canvas, double age) const {
    const Hole& hole = match_.world().hole;
    if (hole.radius <= 0) return;
    for (const double half : {0.0, 0.5}) {
        const double share = std::fmod(age * kRippleRate + half, 1);
        drawSprite(canvas, largeRipple_, {}, 2 * (hole.radius + hole.reach * (1 - share)), faded(kPull, share));
    }
    drawHoleFace(canvas, {}, hole.radius);
}

void ChallengeRenderer::drawHoleFace(Canvas& canvas, Vec2 at, double radius) const {
    const double meal = (ticks() - double(match_.world().hole.lastMealTick)) / kTicksPerSecond;
    const double size = radius * (meal < kGulpSeconds ? 1 + 0.1 * std::sin(kPi * meal / kGulpSeconds) : 1);
    const bool large = radius >= kLargeHole;
    drawSprite(canvas, large ? largeHole_ : hole_, at, size * kHoleWide);
    const Snake* nearest = &match_.player();
    for (const Snake& snake : match_.world().snakes()) {
        if (snake.alive && snake.head.length() < nearest->head.length()) nearest = &snake;
    }
    const Vec2 glance = towards(headingOf(nearest->head)) * (size * kGlance);
    for (const double side : {-1.0, 1.0})
        drawSprite(canvas, large ? largePupil_ : pupil_, at + Vec2{side * kEye.x, kEye.y} * size + glance,
                   size * kPupil);
}

// The hole peeps in from its side while nothing of it is seen.
void ChallengeRenderer::drawHoleHint(Canvas& canvas, const Camera& camera) const {
    const Hole& hole = match_.world().hole;
    const double away = camera.distanceOutside({}) - hole.radius * kHoleWide / 2;
    if (hole.radius <= 0 || away <= 0 || match_.phase() != Match::Phase::playing || !match_.player().alive) return;
    const double radius = kHintRadius * std::min(1.0, away / kHintGrowDistance);
    const Vec2 way = towards(headingOf(-camera.target()));
    const Vec2 middle{camera.screen().width / 2, camera.screen().height / 2};
    // On an oval: the corners are full of figures.
    const Vec2 at = middle + way * (1 / std::hypot(way.x / (kEdge.x * middle.x), way.y / (kEdge.y * middle.y)));
    drawRotated(canvas, art_.arrow, at + way * (radius * kArrowDistance), kArrowSize * radius / kHintRadius,
                headingOf(way), kHoleRim);
    drawHoleFace(canvas, at, radius);
}

// A ring fills up until its strike lands.
void ChallengeRenderer::drawStrikeRings(Canvas& canvas, const Camera& camera, double age) const {
    for (const Strike& strike : match_.world().strikes()) {
        if (!camera.sees(strike.at, strike.radius)) continue;
        const double share = (ticks() - double(strike.born)) / double(strike.landingTick - strike.born);
        const double wide = strike.radius * kRingWide;
        const bool blue = strike.owner == match_.player().id;
        drawRotated(canvas, blue ? ownRing_ : ring_, strike.at, wide, age, faded({}, 0.55 + 0.45 * share));
        drawSprite(canvas, art_.disc, strike.at, wide * share,
                   blue ? Color{0x5F, 0xD0, 0xFF, 70} : Color{0xFF, 0x50, 0x40, 90});
        if (strike.bomb) drawSprite(canvas, bomb_, strike.at, 92 * (1 + 0.12 * std::sin(age * (8 + 22 * share))));
    }
}

void ChallengeRenderer::drawSky(Canvas& canvas, const Camera& camera) const {
    for (const Strike& strike : match_.world().strikes()) {
        const double left = (double(strike.landingTick) - ticks()) / kTicksPerSecond;
        if (strike.bomb || left > kFallSeconds || !camera.sees(strike.at, kFallHeight)) continue;
        const double high = kFallHeight * left / kFallSeconds;
        drawRotated(canvas, fireball_, strike.at + Vec2{high * kFireballSlant, high}, strike.radius * 2.4,
                    std::atan2(1, kFireballSlant));
    }
    if (!match_.challenge()) return;
    for (const HelmetDrop& gift : match_.challenge()->helmetDrops) {
        const double left = (double(gift.landingTick) - ticks()) / double(gift.landingTick - gift.born);
        if (left > 0)
            drawSprite(canvas, parachute_, gift.at + Vec2{14 * std::sin(left * 9), 60 + kParachuteDrop * left}, 130,
                       faded({}, std::min(1.0, 4 * (1 - left))));
    }
}
}  // namespace arena
