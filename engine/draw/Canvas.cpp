#include "engine/draw/Canvas.h"

#include <SDL.h>

#include <atomic>
#include <cstring>
#include <thread>

#include "engine/base/Workers.h"
#include "engine/draw/Display.h"
#include "engine/draw/Painter.h"

// In pixels of the screen (y down) and of the texture. `present` converts the latter.
struct Canvas::Vertex : Painter::Vertex {};

// Successive triangles with the same texture and global order. They are drawn with one call.
struct Canvas::Run {
    int order = 0;
    // Held until the next picture of the screen, even if the node is removed.
    std::shared_ptr<const Texture> texture;
    size_t firstVertex = 0, firstIndex = 0, indexCount = 0;
};

// The picture of the screen at the last call of `addChanges`.
struct Canvas::Snapshot {
    struct Run {
        const Texture* texture;
        int64_t written;  // `Texture::lastWrite()`
        int order;
        size_t firstVertex, firstIndex;
    };
    std::vector<Vertex> vertices;
    std::vector<int> indices;
    std::vector<Run> runs;  // and one more that marks the end

    size_t cornersOf(size_t run) const { return runs[run + 1].firstVertex - runs[run].firstVertex; }
    // Adds the triangles that have a changed corner.
    void addShapes(Region& to, size_t run, const auto& changed) const {
        const Vertex* corners = &vertices[runs[run].firstVertex];
        for (size_t at = runs[run].firstIndex; at + 2 < runs[run + 1].firstIndex; at += 3) {
            const int* three = &indices[at];
            if (!std::any_of(three, three + 3, changed)) continue;
            const Vertex &a = corners[three[0]], &b = corners[three[1]], &c = corners[three[2]];
            double left = std::min({a.x, b.x, c.x}), top = std::min({a.y, b.y, c.y});
            to.add({left, top, std::max({a.x, b.x, c.x}) - left, std::max({a.y, b.y, c.y}) - top});
        }
    }
};

struct Canvas::Batches {
    Snapshot shown;
    std::vector<Vertex> vertices;
    std::vector<int> indices;  // counted from the run's first vertex
    std::vector<Run> runs;
    std::vector<const Run*> sorted;
    std::shared_ptr<Texture> white;
    int order = 0;
    double scale = 1;                                 // pixels per point
    double height = Display::kDesignSize.height;      // of the screen, in pixels
    Transform toScreen;                               // from the node's own points
    double left = 0, top = 0, right = 0, bottom = 0;  // the clip rectangle, in whole pixels of the screen
    bool pixelAligned = true;                         // neither turned nor scaled, so the edges are put on whole pixels

    Run& runFor(const Texture* texture) {
        if (!runs.empty() && runs.back().texture.get() == texture && runs.back().order == order) return runs.back();
        runs.push_back({order, texture->shared_from_this(), vertices.size(), indices.size(), 0});
        return runs.back();
    }
    // Returns a texture with a white spot, for plain colour: that of the last run if possible, so that no new run
    // begins.
    const Texture* whiteTexture() {
        if (!runs.empty() && runs.back().texture->hasWhite()) return runs.back().texture.get();
        if (!white) white = Atlas::page();
        return white.get();
    }
    const std::vector<const Run*>& inOrder() {
        sorted.clear();
        for (const Run& run : runs) sorted.push_back(&run);
        auto before = [](const Run* a, const Run* b) { return a->order != b->order ? a->order < b->order : a < b; };
        if (!std::is_sorted(sorted.begin(), sorted.end(), before)) std::sort(sorted.begin(), sorted.end(), before);
        return sorted;
    }
};

namespace {
constexpr Rect kWhiteSpot{Texture::kWhiteAt, Texture::kWhiteAt, 0, 0};

uint8_t times(int a, int b) { return uint8_t((a * b + 127) / 255); }
}  // namespace

Canvas::Canvas() : batches_(std::make_unique<Batches>()) { clear(Display::kDesignSize); }
Canvas::~Canvas() = default;

void Canvas::clear(Size visible) {
    Batches& b = *batches_;
    b.vertices.clear();
    b.indices.clear();
    b.runs.clear();
    b.white = nullptr;
    b.order = 0;
    b.scale = Display::pixelsPerPoint();
    b.height = visible.height * b.scale;
    DrawState initial;
    initial.clip = {0, 0, visible.width, visible.height};
    setState(initial);
}

void Canvas::setState(const DrawState& state) {
    state_ = state;
    additive_ = false;
    Batches& b = *batches_;
    const Transform& t = state.toWorld;
    b.toScreen = {t.a * b.scale,  -t.b * b.scale, t.c * b.scale,
                  -t.d * b.scale, t.tx * b.scale, b.height - t.ty * b.scale};
    b.pixelAligned = t.isAxisAligned() && std::abs(t.a) == 1 && std::abs(t.d) == 1;
    b.left = std::round(state.clip.x * b.scale);
    b.right = std::round(state.clip.right() * b.scale);
    b.top = std::round(b.height - state.clip.top() * b.scale);
    b.bottom = std::round(b.height - state.clip.y * b.scale);
}

void Canvas::setOrder(int globalOrder) { batches_->order = globalOrder; }
void Canvas::setAdditive(bool on) { additive_ = on; }

Color Canvas::shade(Color c) const {
    const Color& tint = state_.tint;
    if (tint != Color{}) c = {times(c.r, tint.r), times(c.g, tint.g), times(c.b, tint.b), times(c.a, tint.a)};
    if (state_.grey) c.r = c.g = c.b = greyOf(c.r, c.g, c.b);
    uint8_t alpha = uint8_t(c.a * state_.opacity + 0.5);
    // With an alpha of 0, the light is added to the pixels below.
    return {times(c.r, alpha), times(c.g, alpha), times(c.b, alpha), additive_ ? uint8_t(0) : alpha};
}

// `area` is in pixels of the texture. Rectangles that aren't turned on the screen are clipped here, without `polygon`.
void Canvas::rectangle(const Texture* texture, const Rect& where, const Rect& area, Color color, bool flipX, bool flipY,
                       bool isSlice) {
    Batches& b = *batches_;
    const Transform& t = b.toScreen;
    double u0 = area.x, u1 = area.right(), v0 = area.y, v1 = area.y + area.height;
    if (flipX) std::swap(u0, u1);
    if (flipY) std::swap(v0, v1);
    if (!t.isAxisAligned()) {
        auto corner = [&](double x, double y, double u, double v) {
            Vec2 at = t.apply({x, y});
            return Vertex{{float(at.x), float(at.y), color, float(u), float(v)}};
        };
        Vertex corners[4] = {corner(where.x, where.top(), u0, v0), corner(where.right(), where.top(), u1, v0),
                             corner(where.right(), where.y, u1, v1), corner(where.x, where.y, u0, v1)};
        return polygon(texture, corners, 4);
    }
    double x0 = t.a * where.x + t.tx, x1 = t.a * where.right() + t.tx;
    double y0 = t.d * where.top() + t.ty, y1 = t.d * where.y + t.ty;
    if (x0 > x1) {
        std::swap(x0, x1);
        std::swap(u0, u1);
    }
    if (y0 > y1) {
        std::swap(y0, y1);
        std::swap(v0, v1);
    }
    if (b.pixelAligned) {
        // A picture that is drawn at its own size covers whole pixels, so it stays sharp.
        bool natural = !isSlice && std::abs(x1 - x0 - area.width) < 1 && std::abs(y1 - y0 - area.height) < 1;
        x0 = std::round(x0);
        y0 = std::round(y0);
        x1 = natural ? x0 + area.width : std::round(x1);
        y1 = natural ? y0 + area.height : std::round(y1);
    }
    if (x0 < b.left || x1 > b.right || y0 < b.top || y1 > b.bottom) {
        double cutX0 = std::max(x0, b.left), cutX1 = std::min(x1, b.right);
        double cutY0 = std::max(y0, b.top), cutY1 = std::min(y1, b.bottom);
        if (cutX0 >= cutX1 || cutY0 >= cutY1) return;
        double across = (u1 - u0) / (x1 - x0), down = (v1 - v0) / (y1 - y0);
        u1 = u0 + (cutX1 - x0) * across;
        u0 += (cutX0 - x0) * across;
        v1 = v0 + (cutY1 - y0) * down;
        v0 += (cutY0 - y0) * down;
        x0 = cutX0;
        x1 = cutX1;
        y0 = cutY0;
        y1 = cutY1;
    }
    Run& run = b.runFor(texture);
    int first = int(b.vertices.size() - run.firstVertex);
    b.vertices.push_back({{float(x0), float(y0), color, float(u0), float(v0)}});
    b.vertices.push_back({{float(x1), float(y0), color, float(u1), float(v0)}});
    b.vertices.push_back({{float(x1), float(y1), color, float(u1), float(v1)}});
    b.vertices.push_back({{float(x0), float(y1), color, float(u0), float(v1)}});
    b.indices.insert(b.indices.end(), {first, first + 1, first + 2, first, first + 2, first + 3});
    run.indexCount += 6;
}

// Records a convex polygon, clipped at each edge of the clip rectangle in turn.
void Canvas::polygon(const Texture* texture, const Vertex* corners, int count) {
    constexpr int kMaxCorners = 12;  // four, one more for each edge of the clip rectangle, and a reserve
    Batches& b = *batches_;
    Vertex now[kMaxCorners], next[kMaxCorners];
    std::copy(corners, corners + count, now);
    const float edges[4] = {float(b.left), float(b.right), float(b.top), float(b.bottom)};
    for (int edge = 0; edge < 4; ++edge) {
        auto distanceInside = [&](const Vertex& v) {
            float distance = (edge < 2 ? v.x : v.y) - edges[edge];
            return edge % 2 ? -distance : distance;
        };
        int kept = 0;
        for (int i = 0; i < count; ++i) {
            const Vertex &from = now[i], &to = now[(i + 1) % count];
            float a = distanceInside(from), z = distanceInside(to);
            if (a >= 0) next[kept++] = from;
            // Calculated from the corner inside, so that neighbours that share this side get the same point.
            if (a > 0 && z < 0) next[kept++] = {Painter::between(from, to, a / (a - z))};
            if (a < 0 && z > 0) next[kept++] = {Painter::between(to, from, z / (z - a))};
        }
        count = kept;
        if (count < 3) return;
        std::copy(next, next + count, now);
    }
    Run& run = b.runFor(texture);
    int first = int(b.vertices.size() - run.firstVertex);
    b.vertices.insert(b.vertices.end(), now, now + count);
    for (int i = 2; i < count; ++i) b.indices.insert(b.indices.end(), {first, first + i - 1, first + i});
    run.indexCount += size_t(count - 2) * 3;
}

const Texture* Canvas::texture(const Frame& frame) const {
    return state_.grey ? frame.texture->grey() : frame.texture.get();
}

// Returns how much of the clear rim is drawn around turned pictures, for smooth edges, in pixels of the texture. More
// would show the neighbours on the page.
double Canvas::softRim(const Frame& frame) const {
    return !batches_->toScreen.isAxisAligned() && frame.texture->hasWhite() ? 0.5 : 0;
}

void Canvas::drawPicture(const Frame& frame, const Rect& where, Color color, bool flipX, bool flipY) {
    if (!frame.texture || frame.area.width <= 0 || state_.opacity <= 0 || !Atlas::isDrawn(frame)) return;
    Rect area = frame.area, to = where;
    if (double rim = softRim(frame); rim > 0) {
        double across = where.width / area.width * rim, up = where.height / area.height * rim;
        area = {area.x - rim, area.y - rim, area.width + 2 * rim, area.height + 2 * rim};
        to = {where.x - across, where.y - up, where.width + 2 * across, where.height + 2 * up};
    }
    rectangle(texture(frame), to, area, shade(color), flipX, flipY);
}

void Canvas::drawNineSlice(const Frame& frame, const Rect& where, const Rect& middle, Color color, bool flipX,
                           bool flipY) {
    if (middle.width <= 0 || middle.height <= 0) return drawPicture(frame, where, color, flipX, flipY);
    if (!frame.texture || frame.area.width <= 0 || state_.opacity <= 0 || !Atlas::isDrawn(frame)) return;
    // Positions of the cuts, from the left or from the bottom. If the outer slices don't fit, they shrink by the same
    // factor.
    struct Cuts {
        double to[4], from[4];
    };
    double across = frame.area.width / frame.size.width, down = frame.area.height / frame.size.height;
    double rim = softRim(frame) / across;
    auto cut = [rim](double start, double length, double natural, double low, double high, bool flip) {
        Cuts c{{}, {-rim, low, high, natural + rim}};
        double rims = low + natural - high, shrink = rims > length ? length / rims : 1;
        double first = flip ? natural - high : low, last = flip ? low : natural - high;
        double to[4] = {start - rim, start + first * shrink, start + length - last * shrink, start + length + rim};
        std::copy(to, to + 4, c.to);
        return c;
    };
    Cuts x = cut(where.x, where.width, frame.size.width, middle.x, middle.right(), flipX);
    Cuts y = cut(where.y, where.height, frame.size.height, middle.y, middle.top(), flipY);
    Color shaded = shade(color);
    const Texture* source = texture(frame);
    for (int row = 0; row < 3; ++row) {
        int fromRow = flipY ? 2 - row : row;
        double v = frame.area.y + (frame.size.height - y.from[fromRow + 1]) * down;
        double high = (y.from[fromRow + 1] - y.from[fromRow]) * down;
        for (int column = 0; column < 3; ++column) {
            int fromColumn = flipX ? 2 - column : column;
            Rect to{x.to[column], y.to[row], x.to[column + 1] - x.to[column], y.to[row + 1] - y.to[row]};
            if (to.width <= 0 || to.height <= 0) continue;
            Rect from{frame.area.x + x.from[fromColumn] * across, v,
                      (x.from[fromColumn + 1] - x.from[fromColumn]) * across, high};
            rectangle(source, to, from, shaded, flipX, flipY, true);
        }
    }
}

void Canvas::fill(const Rect& where, Color color) {
    if (color.a == 0 || state_.opacity <= 0) return;
    rectangle(batches_->whiteTexture(), where, kWhiteSpot, shade(color), false, false);
}

void Canvas::drawTriangles(const Texture* texture, const std::vector<Corner>& corners,
                           const std::vector<int>& indices) {
    if (state_.opacity <= 0) return;
    bool plain = !texture;
    if (plain) texture = batches_->whiteTexture();
    else if (state_.grey) texture = texture->grey();
    for (size_t i = 0; i + 2 < indices.size(); i += 3) {
        Vertex three[3];
        for (int k = 0; k < 3; ++k) {
            const Corner& corner = corners[size_t(indices[i + k])];
            Vec2 at = batches_->toScreen.apply(corner.position);
            Vec2 from = plain ? Vec2{kWhiteSpot.x, kWhiteSpot.y} : corner.texturePosition;
            three[k] = {{float(at.x), float(at.y), shade(corner.color), float(from.x), float(from.y)}};
        }
        polygon(texture, three, 3);
    }
}

size_t Canvas::quadCount() const { return batches_->indices.size() / 6; }
size_t Canvas::batchCount() const { return batches_->runs.size(); }

bool Canvas::present(SDL_Renderer* to) {
    Batches& b = *batches_;
    for (const Run* run : b.inOrder()) {
        const Texture& texture = *run->texture;
        SDL_Texture* copy = texture.copyFor(to);
        if (!copy) return false;
        // Converts u and v from pixels to shares of the texture, so this may happen only once.
        const Run* last = &b.runs.back();
        size_t end = run == last ? b.vertices.size() : (run + 1)->firstVertex;
        float across = 1 / float(texture.width()), down = 1 / float(texture.height());
        Vertex* first = &b.vertices[run->firstVertex];
        int count = int(end - run->firstVertex);
        for (Vertex* v = first; v < first + count; ++v) {
            v->u *= across;
            v->v *= down;
        }
        constexpr int kStride = sizeof(Vertex);
        SDL_RenderGeometryRaw(to, copy, &first->x, kStride, reinterpret_cast<const SDL_Color*>(&first->color), kStride,
                              &first->u, kStride, count, &b.indices[run->firstIndex], int(run->indexCount),
                              sizeof(int));
    }
    return true;
}

void Canvas::paint(Pixels& screen) { paint(screen, {0, 0, double(screen.width), double(screen.height)}); }

namespace {
// Paints a part of the screen in bands, on all free threads. A helper that starts when no band is left does nothing,
// and the caller doesn't wait for it. `paint` must not throw, as the other threads would continue to paint.
void paintInBands(const Painter::Part& part, const auto& paint) noexcept {
    constexpr int kBandRows = 48, kMaxHelpers = 7;
    constexpr int64_t kPixelsPerHelper = 60'000;  // a smaller part isn't worth another thread
    static const int otherCores = std::max(1, int(std::thread::hardware_concurrency())) - 1;
    struct Bands {
        std::atomic<int> next, painters = 0;
        const int bottom;
    };
    auto bands = std::make_shared<Bands>(part.top, 0, part.bottom);
    auto help = [bands, &part, &paint] {
        ++bands->painters;
        for (int top; (top = bands->next.fetch_add(kBandRows)) < bands->bottom;)
            paint({part.left, top, part.right, std::min(top + kBandRows, part.bottom)});
        --bands->painters;
    };
    const int64_t pixels = int64_t(part.right - part.left) * (part.bottom - part.top);
    for (int64_t i = std::min<int64_t>({kMaxHelpers, otherCores, pixels / kPixelsPerHelper}); i > 0; --i)
        Workers::run(help);
    help();
    while (bands->painters > 0) std::this_thread::yield();
}
}  // namespace

void Canvas::paint(Pixels& screen, const Rect& area) {
    Batches& b = *batches_;
    const auto& runs = b.inOrder();
    paintInBands({std::max(0, int(area.x)), std::max(0, int(area.y)), std::min(screen.width, int(area.right())),
                  std::min(screen.height, int(area.top()))},
                 [&](const Painter::Part& band) {
                     constexpr uint32_t kBlack = 0xFF000000;
                     for (int y = band.top; y < band.bottom && band.left < band.right; ++y)
                         std::fill(screen.row(y) + band.left, screen.row(y) + band.right, kBlack);
                     for (const Run* run : runs)
                         Painter::paint(screen, band, *run->texture, &b.vertices[run->firstVertex],
                                        &b.indices[run->firstIndex], run->indexCount);
                 });
}

void Canvas::addChanges(Region& to) {
    Batches& b = *batches_;
    Snapshot snapshot{b.vertices, b.indices, {}};
    for (const Run& run : b.runs) {
        snapshot.runs.push_back(
            {run.texture.get(), run.texture->lastWrite(), run.order, run.firstVertex, run.firstIndex});
    }
    snapshot.runs.push_back({nullptr, 0, 0, b.vertices.size(), b.indices.size()});
    std::swap(snapshot, b.shown);
    const Snapshot &current = b.shown, &previous = snapshot;

    if (current.runs.size() != previous.runs.size()) return to.addAll();
    for (size_t i = 0; i + 1 < current.runs.size(); ++i) {
        const Snapshot::Run &currentRun = current.runs[i], &previousRun = previous.runs[i];
        if (currentRun.texture != previousRun.texture || currentRun.order != previousRun.order) return to.addAll();
        auto isEqual = [&](size_t x, size_t y) {
            return std::memcmp(&current.vertices[currentRun.firstVertex + x],
                               &previous.vertices[previousRun.firstVertex + y], sizeof(Vertex)) == 0;
        };
        const size_t currentCount = current.cornersOf(i), previousCount = previous.cornersOf(i),
                     smallerCount = std::min(currentCount, previousCount);
        if (currentRun.written != previousRun.written) {
            auto anyCorner = [](size_t) { return true; };
            current.addShapes(to, i, anyCorner);
            previous.addShapes(to, i, anyCorner);
        } else if (currentCount == previousCount) {
            auto differs = [&](size_t corner) { return !isEqual(corner, corner); };
            current.addShapes(to, i, differs);
            previous.addShapes(to, i, differs);
        } else {
            // Corners have been added or removed. Equal ones at the start and at the end are still the same shapes.
            size_t equalAtStart = 0, equalAtEnd = 0;
            while (equalAtStart < smallerCount && isEqual(equalAtStart, equalAtStart)) ++equalAtStart;
            while (equalAtEnd < smallerCount - equalAtStart &&
                   isEqual(currentCount - 1 - equalAtEnd, previousCount - 1 - equalAtEnd))
                ++equalAtEnd;
            current.addShapes(
                to, i, [&](size_t corner) { return corner >= equalAtStart && corner < currentCount - equalAtEnd; });
            previous.addShapes(
                to, i, [&](size_t corner) { return corner >= equalAtStart && corner < previousCount - equalAtEnd; });
        }
    }
}
