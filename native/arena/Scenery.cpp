#include "native/arena/Scenery.h"

#include "engine/base/Parsing.h"
#include "engine/draw/Canvas.h"
#include "engine/draw/Texture.h"
#include "engine/io/Files.h"

namespace arena {
namespace {
constexpr const char* kPlaces = "tables/places.json";
constexpr double kSeam = 2;  // points by which neighbouring tiles overlap, on each side

constexpr double kGlintsDrift = 26, kGlintsTurn = 0.21;  // points, and how fast
constexpr Color kGlints{255, 255, 255, 15};

constexpr int kLightRows = 24;                         // bands of the light that sway apart
constexpr double kSwaySpeed = 1.5, kSwayLength = 0.5;  // a second; by the rows

constexpr double kRimWidth = 10, kRimGlow = 90, kRimPart = 60;  // the last one is drawn straight
constexpr double kWag = 0.16, kWagSpeed = 7;
constexpr double kNear = 190;  // points from the player's head at which a thing begins to give way

Color colorOf(const Json& text) {
    Color color;
    readColor(text.text(), color);
    return color;
}

double noise(int column, int row, int kind) {
    uint32_t n = uint32_t(column) * 374761393u + uint32_t(row) * 668265263u + uint32_t(kind) * 2246822519u;
    n = (n ^ (n >> 13)) * 1274126177u;
    return double(n ^ (n >> 16)) / 4294967296.0;
}
}  // namespace

Scenery::Scenery(const std::string& place) {
    const Json row = Files::readJson(kPlaces)[place];
    auto picture = [&](const char* part) { return row.has(part) ? Pictures::find(row[part].text()) : nullptr; };
    ground_ = picture("ground");
    singleGround_ = row["whole"].flag();
    glints_ = picture("glints");
    light_ = picture("light");
    lightWide_ = row["lightWide"].number();
    swayDistance_ = row["sways"].number();
    dusk_ = picture("dusk");
    map = picture("map");
    outside_ = colorOf(row["outside"]);
    rim_ = colorOf(row["rim"]);
    rimLine_ = colorOf(row["rimLine"]);
    for (const Json& one : row["things"]) {
        Decoration thing{{},
                         one["every"].number(400),
                         one["share"].number(1),
                         one["size"][0].number(),
                         one["size"][1].number(),
                         one["swims"].number(),
                         one["shy"].number(),
                         one["turns"].number(one["beyond"].flag() ? 0 : 0.5),
                         one["round"].flag(),
                         one["beyond"].flag()};
        for (const Json& name : one["pictures"]) thing.pictures.push_back(Pictures::find(name.text()));
        if (!thing.pictures.empty()) decorations_.push_back(std::move(thing));
    }
}

void Scenery::draw(Canvas& canvas, const Camera& camera, const Snake& player, double radius, double age) const {
    if (singleGround_) drawSprite(canvas, ground_, {}, 2 * radius);
    else drawGround(canvas, camera, ground_, kSeam, {}, {});
    canvas.setAdditive(true);
    drawGround(canvas, camera, glints_, 0, towards(age * kGlintsTurn) * kGlintsDrift, kGlints);
    canvas.setAdditive(false);
    drawLight(canvas, age);
    auto things = [&](bool beyond) {
        for (size_t i = 0; i < decorations_.size(); ++i) {
            if (decorations_[i].outsideBorder == beyond)
                drawDecorations(canvas, camera, decorations_[i], int(i), player.head, radius, age);
        }
    };
    things(false);
    drawBorder(canvas, camera, radius, age);
    things(true);
}

void Scenery::drawDarkCorners(Canvas& canvas, const Camera& camera) const {
    if (dusk_) canvas.picture(*dusk_, {0, 0, camera.screen().width, camera.screen().height});
}

// Light adds up where tiles overlap: it has no seam.
void Scenery::drawGround(Canvas& canvas, const Camera& camera, const FrameRef& tile, double seam, Vec2 shift,
                         Color color) const {
    if (!tile) return;
    const double wide = tile->size.width - 2 * kSeam, high = tile->size.height - 2 * kSeam;
    Frame part = *tile;
    const double cut = kSeam - seam, across = cut * part.area.width / part.size.width,
                 up = cut * part.area.height / part.size.height;
    part.area = {part.area.x + across, part.area.y + up, part.area.width - 2 * across, part.area.height - 2 * up};
    const Vec2 low = camera.toWorld({0, 0}) - shift,
               top = camera.toWorld({camera.screen().width, camera.screen().height}) - shift;
    for (double y = std::floor(low.y / high) * high; y < top.y; y += high) {
        for (double x = std::floor(low.x / wide) * wide; x < top.x; x += wide) {
            canvas.picture(part, {x + shift.x - seam, y + shift.y - seam, wide + 2 * seam, high + 2 * seam}, color);
        }
    }
}

// It lies in the middle of the world and sways as on water: its rows move to and fro, one after the other, and further
// towards its foot.
void Scenery::drawLight(Canvas& canvas, double age) const {
    if (!light_ || !light_->texture || !Atlas::isDrawn(*light_)) return;
    const double high = lightWide_ * light_->size.height / light_->size.width;
    const Rect& area = light_->area;
    std::vector<Corner> corners;
    std::vector<int> indices;
    for (int row = 0; row <= kLightRows; ++row) {
        const double share = double(row) / kLightRows;
        const double sway = swayDistance_ * share * std::sin(row * kSwayLength - age * kSwaySpeed);
        const Vec2 left{sway - lightWide_ / 2, (0.5 - share) * high};
        const int at = int(corners.size());
        if (row > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
        corners.push_back({left, {area.x, area.y + share * area.height}, {}});
        corners.push_back({left + Vec2{lightWide_, 0}, {area.x + area.width, area.y + share * area.height}, {}});
    }
    canvas.triangles(light_->texture.get(), corners, indices);
}

void Scenery::drawDecorations(Canvas& canvas, const Camera& camera, const Decoration& thing, int kind, Vec2 head,
                              double radius, double age) const {
    const double room = thing.spacing / 2 + thing.mostWidth;
    const Vec2 low = camera.toWorld({0, 0}) - Vec2{room, room},
               top = camera.toWorld({camera.screen().width, camera.screen().height}) + Vec2{room, room};
    const int firstColumn = int(std::floor(low.x / thing.spacing)), lastColumn = int(std::floor(top.x / thing.spacing));
    for (int row = int(std::floor(low.y / thing.spacing)); row * thing.spacing < top.y; ++row) {
        for (int column = firstColumn; column <= lastColumn; ++column) {
            auto dice = [&](int which) { return noise(column, row, kind * 8 + which); };
            if (dice(0) >= thing.share) continue;
            const double size = thing.leastWidth + (thing.mostWidth - thing.leastWidth) * dice(3);
            const double rim = thing.outsideBorder ? std::min(0.5, size / 2 / thing.spacing) : 0;
            auto inside = [&](int which) { return rim + (1 - 2 * rim) * dice(which); };
            Vec2 at = Vec2{column + inside(1), row + inside(2)} * thing.spacing;
            if (thing.outsideBorder && at.length() < radius + kRimGlow + size / 2) continue;
            double facing =
                thing.round ? headingOf(at) - kPi / 2 : 4 * kPi * thing.mostTurn * std::remainder(dice(4), 1);
            if (thing.swimSpeed > 0) {
                const double round = thing.spacing * (0.2 + 0.2 * dice(5));
                facing += age * thing.swimSpeed / round;
                at += towards(facing - kPi / 2) * round;
                facing += kWag * std::sin(age * kWagSpeed + 9 * dice(6));
            }
            const Vec2 away = at - head;
            const double near = std::max(0.0, 1 - away.length() / kNear);
            if (near > 0 && near < 1) at += away * (thing.shyDistance * near * near / away.length());
            if (camera.sees(at, size)) {
                drawRotated(canvas, thing.pictures[size_t(dice(7) * double(thing.pictures.size()))], at, size, facing);
            }
        }
    }
}

// A ring of light; what lies beyond it is night.
void Scenery::drawBorder(Canvas& canvas, const Camera& camera, double radius, double age) const {
    const double seen = camera.screen().width / camera.zoom();
    const double away = camera.target().length() + seen - radius;
    if (away < 0) return;
    // In equal parts, so that a whole ring closes.
    const double facing = headingOf(camera.target()), half = seen < radius ? std::asin(seen / radius) + 0.1 : kPi;
    const int parts = int(std::ceil(2 * half * radius / kRimPart));
    auto band = [&](double from, Color inner, double to, Color outer) {
        std::vector<Corner> corners;
        std::vector<int> indices;
        for (int part = 0; part <= parts; ++part) {
            const double angle = facing + half * (2.0 * part / parts - 1);
            const int at = int(corners.size());
            if (at > 0) indices.insert(indices.end(), {at - 2, at - 1, at, at - 1, at + 1, at});
            corners.push_back({towards(angle) * from, {}, inner});
            corners.push_back({towards(angle) * to, {}, outer});
        }
        canvas.triangles(nullptr, corners, indices);
    };
    const Color glow = faded(rim_, 0.5 + 0.12 * std::sin(age * 2.4));
    const double line = kRimWidth / 2, soft = 1 / camera.zoom();
    band(radius, outside_, radius + away + 2 * kRimGlow, outside_);
    band(radius - kRimGlow, faded(rim_, 0), radius, glow);
    band(radius, glow, radius + kRimGlow, faded(rim_, 0));
    band(radius - line - soft, faded(rimLine_, 0), radius - line, rimLine_);
    band(radius - line, rimLine_, radius + line, rimLine_);
    band(radius + line, rimLine_, radius + line + soft, faded(rimLine_, 0));
}
}  // namespace arena
