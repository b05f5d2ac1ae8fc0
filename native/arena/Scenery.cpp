/*
 * Draws the world around the snakes: ground, glints, light, decorations and border. The
 * constructor reads the look of one place from a table, and draw paints it from the bottom up,
 * with only the tiles and decorations near the view. Decorations are not stored one by one: noise
 * derives each of them anew from its grid square in every frame, so the same square always gives
 * the same result. Movement comes from `age` alone, which leaves the drawing methods without state
 * of their own. The dark corners are a separate step, as they cover the screen and not the world.
 */
#include "native/arena/Scenery.h"

#include "engine/base/Parsing.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"

namespace arena {
namespace {
constexpr const char* kPlaces = "tables/places.json";
constexpr double kSeam = 2;  // points by which neighbouring tiles overlap, on each side

constexpr double kGlintsDrift = 26, kGlintsTurn = 0.21;  // points; radians a second
constexpr Color kGlints{255, 255, 255, 15};

constexpr int kLightBands = 24;
constexpr double kSwaySpeed = 1.5, kSwayLength = 0.5;  // radians a second, and from band to band

constexpr double kRimWidth = 10, kRimGlow = 90;
constexpr double kRimPart = 60;  // the border consists of straight parts of this length
constexpr double kWag = 0.16, kWagSpeed = 7;
constexpr double kShyRadius = 190;  // decorations give way to a head that is nearer

Color colorOf(const Json& text) {
    Color color;
    readColor(text.text(), color);
    return color;
}

// Returns a number from 0 to 1 that is always the same for a square.
double noise(int column, int row, int kind) {
    // Unsigned arithmetic wraps around by definition, which makes this work for negative squares,
    // too.
    uint32_t n = uint32_t(column) * 374761393u + uint32_t(row) * 668265263u + uint32_t(kind) * 2246822519u;
    n = (n ^ (n >> 13)) * 1274126177u;
    // Dividing by 2^32 keeps the result below 1; the choice of a picture in drawDecorations relies
    // on that.
    return double(n ^ (n >> 16)) / 4294967296.0;
}
}  // namespace

Scenery::Scenery(const std::string& place) {
    const Json row = Files::readJson(kPlaces)[place];
    // A part that the table leaves out gives null, for which the glints, the light and the dusk
    // are skipped.
    auto picture = [&](const char* part) { return row.has(part) ? Pictures::find(row[part].text()) : nullptr; };
    ground_ = picture("ground");
    singleGround_ = row["whole"].flag();
    glints_ = picture("glints");
    light_ = picture("light");
    lightWidth_ = row["lightWide"].number();
    swayDistance_ = row["sways"].number();
    dusk_ = picture("dusk");
    map = picture("map");
    outside_ = colorOf(row["outside"]);
    rim_ = colorOf(row["rim"]);
    rimLine_ = colorOf(row["rimLine"]);
    for (const Json& item : row["things"]) {
        Decoration decoration{{},
                              item["every"].number(400),
                              item["share"].number(1),
                              item["size"][0].number(),
                              item["size"][1].number(),
                              item["swims"].number(),
                              item["shy"].number(),
                              item["turns"].number(item["beyond"].flag() ? 0 : 0.5),
                              item["round"].flag(),
                              item["beyond"].flag()};
        for (const Json& name : item["pictures"]) decoration.pictures.push_back(Pictures::find(name.text()));
        // An entry without pictures is dropped, as drawDecorations picks one by index and would
        // read past the end of an empty list. The position in decorations_ also feeds noise, so
        // reordering the table's entries scatters them anew.
        if (!decoration.pictures.empty()) decorations_.push_back(std::move(decoration));
    }
}

void Scenery::draw(Canvas& canvas, const Camera& camera, const Snake& player, double radius, double age) const {
    if (singleGround_) drawSprite(canvas, ground_, {}, 2 * radius);
    else drawGround(canvas, camera, ground_, kSeam, {}, {});
    // Only the glints add their light. The mode must be switched back, or everything after them
    // would be drawn that way, too.
    canvas.setAdditive(true);
    // The shift moves on a circle of 26 points, once around in about 30 seconds.
    drawGround(canvas, camera, glints_, 0, unitVector(age * kGlintsTurn) * kGlintsDrift, kGlints);
    canvas.setAdditive(false);
    drawLight(canvas, age);
    auto drawDecorationsOf = [&](bool outsideBorder) {
        for (size_t i = 0; i < decorations_.size(); ++i) {
            if (decorations_[i].outsideBorder == outsideBorder)
                drawDecorations(canvas, camera, decorations_[i], int(i), player.head, radius, age);
        }
    };
    // The border covers everything outside it, so decorations that belong outside have to be drawn
    // after it, and the others before.
    drawDecorationsOf(false);
    drawBorder(canvas, camera, radius, age);
    drawDecorationsOf(true);
}

void Scenery::drawDarkCorners(Canvas& canvas, const Camera& camera) const {
    if (dusk_) canvas.drawPicture(*dusk_, {0, 0, camera.screen().width, camera.screen().height});
}

// Opaque tiles overlap by `seam` points, so that no gap shows. Additive ones must not, as their light would add up.
void Scenery::drawGround(Canvas& canvas, const Camera& camera, const FrameRef& tile, double seam, Vec2 shift,
                         Color color) const {
    if (!tile) return;
    // The step of the grid is the same for any `seam`. A tile of 256 points repeats every 252;
    // with a seam of 2 it is drawn at its full 256, and with 0 it is cut to 252, so that tiles
    // just touch.
    const double width = tile->size.width - 2 * kSeam, height = tile->size.height - 2 * kSeam;
    Frame part = *tile;
    // Converts the cut from points to the units of the picture's area, which may have another
    // resolution.
    const double cut = kSeam - seam, across = cut * part.area.width / part.size.width,
                 up = cut * part.area.height / part.size.height;
    part.area = {part.area.x + across, part.area.y + up, part.area.width - 2 * across, part.area.height - 2 * up};
    const Vec2 lowerLeft = camera.toWorld({0, 0}) - shift,
               upperRight = camera.toWorld({camera.screen().width, camera.screen().height}) - shift;
    // Rounding down to whole tiles ties the grid to the world, so it doesn't slide along with the
    // camera. This also holds for negative coordinates: with a height of 252, -10 starts at -252.
    for (double y = std::floor(lowerLeft.y / height) * height; y < upperRight.y; y += height) {
        for (double x = std::floor(lowerLeft.x / width) * width; x < upperRight.x; x += width) {
            canvas.drawPicture(part, {x + shift.x - seam, y + shift.y - seam, width + 2 * seam, height + 2 * seam},
                               color);
        }
    }
}

// Draws the light in the middle of the world. It sways as on water, the lower bands further than the upper ones.
void Scenery::drawLight(Canvas& canvas, double age) const {
    if (!light_ || !light_->texture || !Atlas::isDrawn(*light_)) return;
    const double height = lightWidth_ * light_->size.height / light_->size.width;
    const Rect& area = light_->area;
    std::vector<Corner> corners;
    std::vector<int> indices;
    for (int row = 0; row <= kLightBands; ++row) {
        const double share = double(row) / kLightBands;
        // `share` runs from 0 at the top to 1 at the bottom, so the upper edge stands still and
        // the middle sways half as far as the lower edge.
        const double sway = swayDistance_ * share * std::sin(row * kSwayLength - age * kSwaySpeed);
        const Vec2 left{sway - lightWidth_ / 2, (0.5 - share) * height};
        const int at = int(corners.size());
        // Each row adds a left and a right corner. From the second row on, two triangles join them
        // to the pair before.
        if (row > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
        corners.push_back({left, {area.x, area.y + share * area.height}, {}});
        corners.push_back({left + Vec2{lightWidth_, 0}, {area.x + area.width, area.y + share * area.height}, {}});
    }
    canvas.drawTriangles(light_->texture.get(), corners, indices);
}

void Scenery::drawDecorations(Canvas& canvas, const Camera& camera, const Decoration& decoration, int kind, Vec2 head,
                              double radius, double age) const {
    // Swimming can carry a decoration up to 0.4 of the spacing from its place, and its picture
    // reaches further, so squares beyond the view are looked at, too.
    const double margin = decoration.spacing / 2 + decoration.maxWidth;
    const Vec2 lowerLeft = camera.toWorld({0, 0}) - Vec2{margin, margin},
               upperRight = camera.toWorld({camera.screen().width, camera.screen().height}) + Vec2{margin, margin};
    const int firstColumn = int(std::floor(lowerLeft.x / decoration.spacing)),
              lastColumn = int(std::floor(upperRight.x / decoration.spacing));
    for (int row = int(std::floor(lowerLeft.y / decoration.spacing)); row * decoration.spacing < upperRight.y; ++row) {
        for (int column = firstColumn; column <= lastColumn; ++column) {
            // Each kind has eight numbers, and indices 0 to 7 are all in use. A ninth would repeat
            // the first one of the next kind.
            auto random = [&](int index) { return noise(column, row, kind * 8 + index); };
            if (random(0) >= decoration.share) continue;
            const double size = decoration.minWidth + (decoration.maxWidth - decoration.minWidth) * random(3);
            // Keeps decorations outside the border within their own squares: at a size of 100 and
            // a spacing of 400, they stay an eighth of the square away from its edges. One that is
            // larger than its square sits in the middle.
            const double edge = decoration.outsideBorder ? std::min(0.5, size / 2 / decoration.spacing) : 0;
            auto position = [&](int index) { return edge + (1 - 2 * edge) * random(index); };
            Vec2 at = Vec2{column + position(1), row + position(2)} * decoration.spacing;
            if (decoration.outsideBorder && at.length() < radius + kRimGlow + size / 2) continue;
            double facing = decoration.round ? headingOf(at) - kPi / 2
                                             : 4 * kPi * decoration.maxTurn * std::remainder(random(4), 1);
            if (decoration.swimSpeed > 0) {
                // Angular speed is speed divided by radius: 30 points a second on a circle of 120
                // make 0.25 radians a second, or a round in about 25 seconds. The offset by a
                // quarter turn makes it move the way it faces.
                const double circleRadius = decoration.spacing * (0.2 + 0.2 * random(5));
                facing += age * decoration.swimSpeed / circleRadius;
                at += unitVector(facing - kPi / 2) * circleRadius;
                // Added after the position is set, so the wagging turns the picture without
                // bending its path.
                facing += kWag * std::sin(age * kWagSpeed + 9 * random(6));
            }
            const Vec2 away = at - head;
            const double closeness = std::max(0.0, 1 - away.length() / kShyRadius);
            // Excluding 1 avoids a division by zero when the head is exactly there. The push grows
            // with the square: at 95 points, closeness is 0.5 and the decoration gives way by a
            // quarter of its shyDistance.
            if (closeness > 0 && closeness < 1)
                at += away * (decoration.shyDistance * closeness * closeness / away.length());
            if (camera.sees(at, size)) {
                drawRotated(canvas, decoration.pictures[size_t(random(7) * double(decoration.pictures.size()))], at,
                            size, facing);
            }
        }
    }
}

// Draws the border as a ring of light, and covers everything outside it.
void Scenery::drawBorder(Canvas& canvas, const Camera& camera, double radius, double age) const {
    const double viewWidth = camera.screen().width / camera.zoom();
    // How far the view can reach past the border at most. It counts a full view width from the
    // camera's target, which is generous; below zero, no border can be in sight.
    const double beyondBorder = camera.target().length() + viewWidth - radius;
    if (beyondBorder < 0) return;
    // Equal parts close a full circle.
    const double facing = headingOf(camera.target()),
                 half = viewWidth < radius ? std::asin(viewWidth / radius) + 0.1 : kPi;
    // Only the arc near the camera is built. With a view 1150 wide and a radius of 2300, `half` is
    // about 0.62 radians, which makes 48 parts.
    const int parts = int(std::ceil(2 * half * radius / kRimPart));
    auto band = [&](double innerRadius, Color innerColor, double outerRadius, Color outerColor) {
        std::vector<Corner> corners;
        std::vector<int> indices;
        for (int part = 0; part <= parts; ++part) {
            const double angle = facing + half * (2.0 * part / parts - 1);
            const int at = int(corners.size());
            if (at > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
            corners.push_back({unitVector(angle) * innerRadius, {}, innerColor});
            corners.push_back({unitVector(angle) * outerRadius, {}, outerColor});
        }
        canvas.drawTriangles(nullptr, corners, indices);
    };
    const Color glow = faded(rim_, 0.5 + 0.12 * std::sin(age * 2.4));
    // One point on the screen at any zoom, so the line's edges look equally smooth from near and
    // far.
    const double halfLine = kRimWidth / 2, softEdge = 1 / camera.zoom();
    // The cover comes first, because the outer half of the glow and the line lie on top of it.
    band(radius, outside_, radius + beyondBorder + 2 * kRimGlow, outside_);
    band(radius - kRimGlow, faded(rim_, 0), radius, glow);
    band(radius, glow, radius + kRimGlow, faded(rim_, 0));
    band(radius - halfLine - softEdge, faded(rimLine_, 0), radius - halfLine, rimLine_);
    band(radius - halfLine, rimLine_, radius + halfLine, rimLine_);
    band(radius + halfLine, rimLine_, radius + halfLine + softEdge, faded(rimLine_, 0));
}
}  // namespace arena
