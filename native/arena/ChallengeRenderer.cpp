#include "native/arena/ChallengeRenderer.h"

#include "engine/draw/Canvas.h"
#include "engine/scene/Stage.h"

namespace arena {
namespace {
constexpr double kRingWidth = 2.12;                       // of the picture, for a strike of radius 1
constexpr double kFallHeight = 900, kFallSeconds = 0.45;  // of a fireball
constexpr double kFireballSlant = 0.5;                    // points to the side, for each point of height
constexpr double kParachuteHeight = 240;                  // height at which a helmet appears
constexpr double kLandAlpha = 0.62, kMapAlpha = 0.9;
constexpr double kOwnLine = 4, kOwnLineOnMap = 1.5;      // around the player's land, in points of the screen
constexpr double kWallWidth = 22, kWallSpacing = 20;     // of pieces of pipe
constexpr double kJointWidth = 36, kJointSpacing = 280;  // of clamps
constexpr double kBendStep = 2 * kPi / 70;  // the spiral is drawn in straight parts, a whole number for each turn

// The black hole, in its radii
constexpr double kHoleWidth = 2.4, kPupilWidth = 0.3;
constexpr Vec2 kEye{0.36, 0.3};
constexpr double kGlance = 0.07;  // how far the pupils move towards a snake
constexpr double kGulpSeconds = 0.6;
constexpr double kRippleRate = 0.4;  // a second
constexpr Color kPull = Color::hex(0xFF8FE0), kHoleRim = Color::hex(0xFF5FBE), kHoleOnMap = Color::hex(0x0B0420);

// From this radius on, the hole is drawn with pictures of a higher resolution, by these factors.
constexpr double kLargeHole = 200, kHoleSharpness = 2, kRippleSharpness = 4;

// The hint that shows the direction of the black hole while it is out of sight
constexpr Vec2 kHintPosition{0.56, 0.62};  // shares of the way to the side and to the top, clear of the other figures
constexpr double kHintRadius = 30;
constexpr double kHintGrowDistance = 120;  // nearer holes have a smaller hint
constexpr double kArrowDistance = 1.75;    // in radii of the hint
constexpr double kArrowSize = 34;

// The heart of the pipe, and the way to it
constexpr double kHeartGlow = 750, kHeartOnMap = 26;
constexpr double kBeatSpeed = 4.2, kBeatGrowth = 0.09;
constexpr double kHeartGrowth = 1.1;      // in the ending
constexpr double kFloorFillShare = 0.65;  // of the ending, until the floor's colour reaches the middle
constexpr double kChevronSpacing = 150, kChevronWidth = 64, kChevronAlpha = 0.16;
// Lights run along the chevrons.
constexpr double kLightSpacing = 900, kLightSpeed = 700, kLightAlpha = 0.5;
constexpr double kDeadEndAngle = 1.5 * kPi;  // behind the start, the way is wide enough for chevrons up to here
constexpr Color kHeartLight{0xFF, 0x5F, 0xA8, 150};

FrameRef placePicture(const char* name) { return Pictures::find(std::string("places/") + name); }

// Returns the middle of the pipe's way. Behind the start, the border makes the way narrower.
Vec2 middleOfWay(double angle, double border) {
    const double missingWidth = std::max(0.0, Spiral::wallAt(angle).length() - border);
    return Spiral::pathAt(angle) - unitVector(angle) * (missingWidth / 2);
}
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
    largeHole_ = Pictures::find("places/hole", kHoleSharpness * Stage::pixelsPerPoint());
    largePupil_ = Pictures::find("places/pupil", kHoleSharpness * Stage::pixelsPerPoint());
    largeRipple_ = Pictures::find("arena/ripple", kRippleSharpness * Stage::pixelsPerPoint());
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
    for (const HelmetDrop& drop : challenge->helmetDrops) {
        if (ticks() >= double(drop.landingTick))
            drawSprite(canvas, art_.helmet, drop.at + Vec2{0, 4 * std::sin(age * 4)}, 74);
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

// Draws the land in the colours of its owners. Squares of the same owner in a row become one rectangle.
void ChallengeRenderer::drawLand(Canvas& canvas, Vec2 middle, double scale, double alpha, double line) const {
    const Land& land = *match_.challenge()->land;
    const double square = Land::kSquare * scale;
    for (int row = 0; row < land.squaresPerSide; ++row) {
        for (int from = 0, to; from < land.squaresPerSide; from = to) {
            const int owner = land.owner[size_t(row * land.squaresPerSide + from)];
            for (to = from + 1;
                 to < land.squaresPerSide && land.owner[size_t(row * land.squaresPerSide + to)] == owner;)
                ++to;
            if (owner < 0) continue;
            const Vec2 corner = middle + (land.middle(from, row) - Vec2{Land::kSquare / 2, Land::kSquare / 2}) * scale;
            canvas.fill({corner.x, corner.y, (to - from) * square, square},
                        faded(landColor(match_.world().snakes()[size_t(owner)]), alpha));
        }
    }
    drawOutline(canvas, middle, scale, line);
}

// Draws a line around the player's land, for players who can't tell the colours apart.
void ChallengeRenderer::drawOutline(Canvas& canvas, Vec2 middle, double scale, double line) const {
    const Land& land = *match_.challenge()->land;
    auto own = [&](int column, int row) {
        return column >= 0 && row >= 0 && column < land.squaresPerSide && row < land.squaresPerSide &&
               land.owner[size_t(row * land.squaresPerSide + column)] == match_.player().id;
    };
    const double length = Land::kSquare * scale + line;
    for (int row = 0; row < land.squaresPerSide; ++row) {
        for (int column = 0; column < land.squaresPerSide; ++column) {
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

double ChallengeRenderer::endingProgress() const { return match_.challenge()->isWon() ? match_.endingProgress() : 0; }

// Fills the floor behind the player. In the ending, the colour flows on into the middle.
void ChallengeRenderer::drawSpiral(Canvas& canvas, Vec2 middle, double scale, double alpha) const {
    const Spiral& spiral = *match_.challenge()->spiral;
    const Color color = faded(art_.color(match_.player().skin), alpha);
    std::vector<Corner> corners;
    std::vector<int> indices;
    const double start = spiral.reachedAngle * std::max(0.0, 1 - endingProgress() / kFloorFillShare);
    for (int step = int(start / kBendStep); (step - 1) * kBendStep < spiral.outerAngle; ++step) {
        const double angle = std::clamp(step * kBendStep, start, spiral.outerAngle);
        const int at = int(corners.size());
        if (at > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
        const Vec2 wall = Spiral::wallAt(angle);
        corners.push_back({middle + wall * scale, {}, color});
        corners.push_back(
            {middle + (wall - unitVector(angle) * std::min(wall.length(), Spiral::kTurnSpacing)) * scale, {}, color});
    }
    canvas.drawTriangles(nullptr, corners, indices);
}

// Draws chevrons ahead of the player that point inwards. A light runs along them in this direction. While the player
// swims back, they are everywhere, even in the dead end behind the start.
void ChallengeRenderer::drawChevrons(Canvas& canvas, const Camera& camera, double age) const {
    const Spiral& spiral = *match_.challenge()->spiral;
    if (match_.challenge()->isWon()) return;
    const double farthest = spiral.wrongWayWarnings > 0 ? spiral.outerAngle + kDeadEndAngle : spiral.reachedAngle;
    double along = 0;
    for (double angle = spiral.doorAngle(); angle < farthest; along += kChevronSpacing) {
        const Vec2 at = middleOfWay(angle, match_.mode().radius);
        if (camera.sees(at, kChevronWidth)) {
            const double light = 1 - std::fmod((along + age * kLightSpeed) / kLightSpacing, 1);
            drawRotated(canvas, chevron_, at, kChevronWidth, angle - kPi / 2,
                        faded({}, kChevronAlpha + kLightAlpha * light * light));
        }
        angle += kChevronSpacing / at.length();
    }
}

// The heart beats, and bursts when the player touches it.
void ChallengeRenderer::drawHeart(Canvas& canvas, Vec2 middle, double width, double glow) const {
    const double end = endingProgress(), alpha = 1 - end;
    const double beat = std::pow(std::abs(std::sin(ticks() / kTicksPerSecond * kBeatSpeed)), 3);
    const double size = 1 + kBeatGrowth * beat + kHeartGrowth * end;
    drawSprite(canvas, art_.glow, middle, glow * size, faded(kHeartLight, alpha));
    drawSprite(canvas, heart_, middle, width * size, faded({}, alpha));
}

// Draws the pipe's walls with a clamp at either end. The places of all parts are the same wherever the camera is.
void ChallengeRenderer::drawWalls(Canvas& canvas, const Camera& camera) const {
    const double inner = match_.challenge()->spiral->innerAngle,
                 outer = match_.mode().radius / Spiral::kTurnSpacing * 2 * kPi;
    const double squares = outer * outer - inner * inner;  // the length of the wall grows with the square of the angle
    auto drawAlongWall = [&](const FrameRef& part, double width, double spacing) {
        const int last = int(squares * Spiral::kTurnSpacing / (4 * kPi) / spacing);
        for (int i = 0; i <= last;) {
            const double angle = std::sqrt(inner * inner + squares * i / last);
            const Vec2 at = Spiral::wallAt(angle);
            const double distanceOutside = std::max(0.0, camera.distanceOutside(at) - kJointWidth);
            if (distanceOutside == 0) drawRotated(canvas, part, at, width, angle + std::atan(angle));
            i += 1 + int(distanceOutside / spacing);
        }
    };
    drawAlongWall(wall_, kWallWidth, kWallSpacing);
    drawAlongWall(joint_, kJointWidth, kJointSpacing);
}

// Draws a hungry face, which looks at the nearest snake.
void ChallengeRenderer::drawHole(Canvas& canvas, double age) const {
    const Hole& hole = match_.world().hole;
    if (hole.radius <= 0) return;
    for (const double phase : {0.0, 0.5}) {
        const double progress = std::fmod(age * kRippleRate + phase, 1);
        drawSprite(canvas, largeRipple_, {}, 2 * (hole.radius + hole.reach * (1 - progress)), faded(kPull, progress));
    }
    drawHoleFace(canvas, {}, hole.radius);
}

void ChallengeRenderer::drawHoleFace(Canvas& canvas, Vec2 at, double radius) const {
    const double secondsSinceMeal = (ticks() - double(match_.world().hole.lastMealTick)) / kTicksPerSecond;
    const double size =
        radius * (secondsSinceMeal < kGulpSeconds ? 1 + 0.1 * std::sin(kPi * secondsSinceMeal / kGulpSeconds) : 1);
    const bool large = radius >= kLargeHole;
    drawSprite(canvas, large ? largeHole_ : hole_, at, size * kHoleWidth);
    const Snake* nearest = &match_.player();
    for (const Snake& snake : match_.world().snakes()) {
        if (snake.alive && snake.head.length() < nearest->head.length()) nearest = &snake;
    }
    const Vec2 glance = unitVector(headingOf(nearest->head)) * (size * kGlance);
    for (const double side : {-1.0, 1.0})
        drawSprite(canvas, large ? largePupil_ : pupil_, at + Vec2{side * kEye.x, kEye.y} * size + glance,
                   size * kPupilWidth);
}

// Draws a small copy of the hole near the edge of the screen, and an arrow that points to it.
void ChallengeRenderer::drawHoleHint(Canvas& canvas, const Camera& camera) const {
    const Hole& hole = match_.world().hole;
    const double distanceOutside = camera.distanceOutside({}) - hole.radius * kHoleWidth / 2;
    if (hole.radius <= 0 || distanceOutside <= 0 || match_.phase() != Match::Phase::playing || !match_.player().alive)
        return;
    const double radius = kHintRadius * std::min(1.0, distanceOutside / kHintGrowDistance);
    const Vec2 direction = unitVector(headingOf(-camera.target()));
    const Vec2 middle{camera.screen().width / 2, camera.screen().height / 2};
    // The hint moves on an oval, because the score, the ranking and the buttons fill the corners.
    const Vec2 at = middle + direction * (1 / std::hypot(direction.x / (kHintPosition.x * middle.x),
                                                         direction.y / (kHintPosition.y * middle.y)));
    drawRotated(canvas, art_.arrow, at + direction * (radius * kArrowDistance), kArrowSize * radius / kHintRadius,
                headingOf(direction), kHoleRim);
    drawHoleFace(canvas, at, radius);
}

// Draws rings where strikes will land. A ring fills until then.
void ChallengeRenderer::drawStrikeRings(Canvas& canvas, const Camera& camera, double age) const {
    for (const Strike& strike : match_.world().strikes()) {
        if (!camera.sees(strike.at, strike.radius)) continue;
        const double progress = (ticks() - double(strike.born)) / double(strike.landingTick - strike.born);
        const double width = strike.radius * kRingWidth;
        const bool isOwn = strike.owner == match_.player().id;
        drawRotated(canvas, isOwn ? ownRing_ : ring_, strike.at, width, age, faded({}, 0.55 + 0.45 * progress));
        drawSprite(canvas, art_.disc, strike.at, width * progress,
                   isOwn ? Color{0x5F, 0xD0, 0xFF, 70} : Color{0xFF, 0x50, 0x40, 90});
        if (strike.bomb) drawSprite(canvas, bomb_, strike.at, 92 * (1 + 0.12 * std::sin(age * (8 + 22 * progress))));
    }
}

void ChallengeRenderer::drawSky(Canvas& canvas, const Camera& camera) const {
    for (const Strike& strike : match_.world().strikes()) {
        const double secondsLeft = (double(strike.landingTick) - ticks()) / kTicksPerSecond;
        if (strike.bomb || secondsLeft > kFallSeconds || !camera.sees(strike.at, kFallHeight)) continue;
        const double height = kFallHeight * secondsLeft / kFallSeconds;
        drawRotated(canvas, fireball_, strike.at + Vec2{height * kFireballSlant, height}, strike.radius * 2.4,
                    std::atan2(1, kFireballSlant));
    }
    if (!match_.challenge()) return;
    for (const HelmetDrop& drop : match_.challenge()->helmetDrops) {
        const double shareLeft = (double(drop.landingTick) - ticks()) / double(drop.landingTick - drop.born);
        if (shareLeft > 0)
            drawSprite(canvas, parachute_,
                       drop.at + Vec2{14 * std::sin(shareLeft * 9), 60 + kParachuteHeight * shareLeft}, 130,
                       faded({}, std::min(1.0, 4 * (1 - shareLeft))));
    }
}
}  // namespace arena
