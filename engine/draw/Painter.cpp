#include "engine/draw/Painter.h"

namespace {
// Many functions process two channels at a time: 0x00RR00BB and 0x00AA00GG.
constexpr uint32_t kPair = 0xFF00FF;
constexpr int kFixedOne = 1 << 16;  // positions in a texture are in 1/65536 pixel

uint32_t packed(Color c) { return uint32_t(c.a) << 24 | uint32_t(c.r) << 16 | uint32_t(c.g) << 8 | c.b; }

[[gnu::always_inline]] inline uint32_t timesAll(uint32_t pixel, uint32_t factor) {  // `factor`: 0..256
    return ((pixel & kPair) * factor >> 8 & kPair) | ((pixel >> 8 & kPair) * factor & ~kPair);
}

[[gnu::always_inline]] inline uint32_t timesEach(uint32_t pixel, uint32_t color) {
    uint32_t result = 0;
    for (int shift = 0; shift < 32; shift += 8) {
        result |= ((pixel >> shift & 255) * ((color >> shift & 255) + 1) >> 8) << shift;
    }
    return result;
}

[[gnu::always_inline]] inline uint32_t blendPixel(uint32_t pixel, uint32_t below) {
    return pixel + timesAll(below, 256 - (pixel >> 24));
}

// Adds light. Each channel stops at the maximum.
[[gnu::always_inline]] inline uint32_t added(uint32_t pixel, uint32_t below) {
    uint32_t redBlue = (pixel & kPair) + (below & kPair), alphaGreen = (pixel >> 8 & kPair) + (below >> 8 & kPair);
    redBlue |= 0x1000100 - (redBlue >> 8 & 0x10001);
    alphaGreen |= 0x1000100 - (alphaGreen >> 8 & 0x10001);
    return (redBlue & kPair) | (alphaGreen & kPair) << 8;
}

[[gnu::always_inline]] inline uint32_t mixed(uint32_t a, uint32_t b, uint32_t share) {  // `share` is that of b: 0..256
    uint32_t keep = 256 - share;
    return (((a & kPair) * keep + (b & kPair) * share) >> 8 & kPair) |
           (((a >> 8 & kPair) * keep + (b >> 8 & kPair) * share) & ~kPair);
}

// Returns the blend of the four pixels around a position.
uint32_t sample(const Texture& texture, int u, int v) {
    u -= kFixedOne / 2;
    v -= kFixedOne / 2;
    int x = u >> 16, y = v >> 16, lastX = texture.width() - 1, lastY = texture.height() - 1;
    int x0 = std::clamp(x, 0, lastX), x1 = std::clamp(x + 1, 0, lastX);
    const uint32_t* upper = texture.row(std::clamp(y, 0, lastY));
    const uint32_t* lower = texture.row(std::clamp(y + 1, 0, lastY));
    uint32_t across = u >> 8 & 255, down = v >> 8 & 255;
    return mixed(mixed(upper[x0], upper[x1], across), mixed(lower[x0], lower[x1], across), down);
}

// The colour by which a shape's pixels are multiplied, and how they are blended.
struct Ink {
    uint32_t color;
    bool plain;     // white: pixels stay as they are
    bool even;      // all channels are equal
    bool additive;  // the light is added to the background
    explicit Ink(Color c) : color(packed(c)) {
        plain = color == 0xFFFFFFFF;
        even = c.r == c.a && c.g == c.a && c.b == c.a;
        additive = c.a == 0;
    }
    uint32_t shade(uint32_t pixel) const {
        if (plain) return pixel;
        return even ? timesAll(pixel, (color & 255) + 1) : timesEach(pixel, color);
    }
    void writePixel(uint32_t* to, uint32_t pixel) const {
        pixel = shade(pixel);
        *to = additive ? added(pixel, *to) : blendPixel(pixel, *to);
    }
};

// Nearly all of the painting time is spent in the following loops.
[[gnu::always_inline]] inline void blendRow(uint32_t* to, const uint32_t* from, int count, uint32_t factor) {
    for (int i = 0; i < count; ++i) to[i] = blendPixel(timesAll(from[i], factor), to[i]);
}
[[gnu::always_inline]] inline void blendTintedRow(uint32_t* to, const uint32_t* from, int count, uint32_t color) {
    for (int i = 0; i < count; ++i) to[i] = blendPixel(timesEach(from[i], color), to[i]);
}
[[gnu::always_inline]] inline void addTinted(uint32_t* to, const uint32_t* from, int count, uint32_t color) {
    for (int i = 0; i < count; ++i) to[i] = added(timesEach(from[i], color), to[i]);
}
[[gnu::always_inline]] inline void mixRows(uint32_t* __restrict to, const uint32_t* upper, const uint32_t* lower,
                                           int count, uint32_t share) {
    for (int i = 0; i < count; ++i) to[i] = mixed(upper[i], lower[i], share);
}
// Each pixel is a mix of `from[places[i]]` and its right neighbour.
[[gnu::always_inline]] inline void mixNeighbours(uint32_t* __restrict to, const uint32_t* from, const int* places,
                                                 const uint32_t* shares, int count) {
    for (int i = 0; i < count; ++i) to[i] = mixed(from[places[i]], from[places[i] + 1], shares[i]);
}

// A row of positions in a texture, in 1/65536 pixel.
struct Places {
    const uint32_t* pixels;
    int width, lastX, lastY;  // of the texture
    int u, v;                 // the first position, half a pixel less than `sample` gets
    int across, down;         // the distance from one position to the next
};
// Does the same as `sample` for each position.
[[gnu::always_inline]] inline void sampleRow(uint32_t* __restrict to, const Places* places, int count) {
    const Places p = *places;
    const uint32_t* __restrict pixels = p.pixels;
    for (int i = 0; i < count; ++i) {
        const int u = p.u + i * p.across, v = p.v + i * p.down, x = u >> 16, y = v >> 16;
        const int x0 = std::min(std::max(x, 0), p.lastX), x1 = std::min(std::max(x + 1, 0), p.lastX);
        const int upper = std::min(std::max(y, 0), p.lastY) * p.width,
                  lower = std::min(std::max(y + 1, 0), p.lastY) * p.width;
        const uint32_t across = uint32_t(u >> 8 & 255), down = uint32_t(v >> 8 & 255);
        to[i] = mixed(mixed(pixels[upper + x0], pixels[upper + x1], across),
                      mixed(pixels[lower + x0], pixels[lower + x1], across), down);
    }
}

// Each loop is compiled a second time for processors that take eight pixels at once.
template <auto loop, class... Args>
[[gnu::optimize("O3")]] void runPlain(Args... args) {
    loop(args...);
}
#ifdef __x86_64__
template <auto loop, class... Args>
[[gnu::optimize("O3"), gnu::target("avx2")]] void runAvx2(Args... args) {
    loop(args...);
}
const bool hasAvx2 = __builtin_cpu_supports("avx2");
template <auto loop, class... Args>
void runFastest(Args... args) {
    if (hasAvx2) runAvx2<loop>(args...);
    else runPlain<loop>(args...);
}
#else
template <auto loop, class... Args>
void runFastest(Args... args) {
    runPlain<loop>(args...);
}
#endif

void drawRow(uint32_t* to, const uint32_t* from, int count, const Ink& ink) {
    if (ink.additive) runFastest<addTinted>(to, from, count, ink.color);
    else if (ink.even) runFastest<blendRow>(to, from, count, (ink.color & 255) + 1);
    else runFastest<blendTintedRow>(to, from, count, ink.color);
}

// Scales a picture row by row: mixes two of its rows, then neighbouring pixels. The result is the same as that of
// `sample`.
class ScaledRows {
public:
    // Positions and steps are in 1/65536 pixel.
    ScaledRows(const Texture& texture, int start, int step, int count) : texture_(texture), row_(size_t(count)) {
        start -= kFixedOne / 2;
        const int end = start + step * (count - 1);
        first_ = std::min(start, end) >> 16;
        mixed_.resize(size_t((std::max(start, end) >> 16) - first_ + 2));
        places_.reserve(row_.size());
        shares_.reserve(row_.size());
        for (int i = 0, at = start; i < count; ++i, at += step) {
            places_.push_back((at >> 16) - first_);
            shares_.push_back(uint32_t(at >> 8 & 255));
        }
    }
    // Returns the scaled row at the height `v` of the texture.
    const uint32_t* at(int v) {
        v -= kFixedOne / 2;
        const int y = v >> 16, lastX = texture_.width() - 1, lastY = texture_.height() - 1;
        const uint32_t* upper = texture_.row(std::clamp(y, 0, lastY));
        const uint32_t* lower = texture_.row(std::clamp(y + 1, 0, lastY));
        const uint32_t share = uint32_t(v >> 8 & 255);
        const int count = int(mixed_.size());
        const int from = std::clamp(-first_, 0, count), to = std::clamp(lastX + 1 - first_, from, count);
        runFastest<mixRows>(mixed_.data() + from, upper + first_ + from, lower + first_ + from, to - from, share);
        std::fill(mixed_.begin(), mixed_.begin() + from, mixed(upper[0], lower[0], share));
        std::fill(mixed_.begin() + to, mixed_.end(), mixed(upper[lastX], lower[lastX], share));
        runFastest<mixNeighbours>(row_.data(), mixed_.data(), places_.data(), shares_.data(), int(row_.size()));
        return row_.data();
    }

private:
    const Texture& texture_;
    int first_ = 0;
    std::vector<int> places_;
    std::vector<uint32_t> shares_, mixed_, row_;
};

// Returns the first pixel whose centre is at or behind `edge`.
int firstPixel(float edge) { return int(std::ceil(edge - 0.5f)); }
int fixed(double value) { return int(std::lround(value * kFixedOne)); }

bool isUprightRectangle(const Painter::Vertex* v, const int* i) {
    if (i[0] + 1 != i[1] || i[0] + 2 != i[2] || i[3] != i[0] || i[4] != i[2] || i[5] != i[0] + 3) return false;
    const auto &a = v[i[0]], &b = v[i[1]], &c = v[i[2]], &d = v[i[5]];
    return a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x && a.v == b.v && b.u == c.u && c.v == d.v &&
           d.u == a.u && a.x < c.x && a.y < c.y && a.color == b.color && b.color == c.color && c.color == d.color;
}

void paintRectangle(Pixels& screen, const Painter::Part& part, const Texture& texture, const Painter::Vertex& a,
                    const Painter::Vertex& c) {
    int x0 = std::max(part.left, firstPixel(a.x)), x1 = std::min(part.right, firstPixel(c.x));
    int y0 = std::max(part.top, firstPixel(a.y)), y1 = std::min(part.bottom, firstPixel(c.y));
    if (x0 >= x1) return;
    Ink ink(a.color);
    double across = (c.u - a.u) / (c.x - a.x), down = (c.v - a.v) / (c.y - a.y);
    double u = a.u + (x0 + 0.5 - a.x) * across, v = a.v + (y0 + 0.5 - a.y) * down;
    bool singleColor = across == 0 && down == 0;
    auto isPixelCentre = [](double centre) { return std::abs(centre - 0.5 - std::round(centre - 0.5)) < 1e-3; };
    bool unscaled = std::abs(across - 1) < 1e-6 && std::abs(down - 1) < 1e-6 && isPixelCentre(u) && isPixelCentre(v);
    if (!singleColor && !unscaled) {
        ScaledRows rows(texture, fixed(u), fixed(across), x1 - x0);
        for (int y = y0; y < y1; ++y, v += down) drawRow(screen.row(y) + x0, rows.at(fixed(v)), x1 - x0, ink);
        return;
    }
    for (int y = y0; y < y1; ++y, v += down) {
        uint32_t* to = screen.row(y);
        if (singleColor) {
            uint32_t pixel = ink.shade(texture.row(int(v))[int(u)]), alpha = pixel >> 24;
            if (alpha == 255) {
                std::fill(to + x0, to + x1, pixel);
            } else if (ink.additive) {
                for (int x = x0; x < x1; ++x) to[x] = added(pixel, to[x]);
            } else {
                for (int x = x0; x < x1; ++x) to[x] = pixel + timesAll(to[x], 256 - alpha);
            }
        } else {
            drawRow(to + x0, texture.row(int(v)) + int(u), x1 - x0, ink);
        }
    }
}

void paintTriangle(Pixels& screen, const Painter::Part& part, const Texture& texture, const Painter::Vertex* a,
                   const Painter::Vertex* b, const Painter::Vertex* c) {
    if (a->y > b->y) std::swap(a, b);
    if (b->y > c->y) std::swap(b, c);
    if (a->y > b->y) std::swap(a, b);
    int y0 = std::max(part.top, firstPixel(a->y)), y1 = std::min(part.bottom, firstPixel(c->y));
    bool sameColor = a->color == b->color && b->color == c->color;
    Ink ink(a->color);
    for (int y = y0; y < y1; ++y) {
        float centre = float(y) + 0.5f;
        auto onEdge = [&](const Painter::Vertex& from, const Painter::Vertex& to) {
            return Painter::between(from, to, (centre - from.y) / (to.y - from.y));
        };
        Painter::Vertex left = onEdge(*a, *c), right = centre < b->y ? onEdge(*a, *b) : onEdge(*b, *c);
        if (left.x > right.x) std::swap(left, right);
        int x0 = std::max(part.left, firstPixel(left.x)), x1 = std::min(part.right, firstPixel(right.x));
        if (x0 >= x1) continue;
        float length = right.x - left.x, start = float(x0) + 0.5f - left.x;
        double across = (right.u - left.u) / length, down = (right.v - left.v) / length;
        int u = fixed(left.u + start * across), v = fixed(left.v + start * down);
        uint32_t* to = screen.row(y);
        const int stepU = fixed(across), stepV = fixed(down);
        if (sameColor) {
            thread_local std::vector<uint32_t> row;
            row.resize(std::max(row.size(), size_t(x1 - x0)));
            const Places places{texture.row(0),
                                texture.width(),
                                texture.width() - 1,
                                texture.height() - 1,
                                u - kFixedOne / 2,
                                v - kFixedOne / 2,
                                stepU,
                                stepV};
            runFastest<sampleRow>(row.data(), &places, x1 - x0);
            drawRow(to + x0, row.data(), x1 - x0, ink);
            continue;
        }
        for (int x = x0; x < x1; ++x, u += stepU, v += stepV) {
            ink = Ink(Painter::between(left, right, (float(x) + 0.5f - left.x) / length).color);
            ink.writePixel(to + x, sample(texture, u, v));
        }
    }
}

bool allCorners(const Painter::Vertex* vertices, const int* corners, size_t count, const auto& condition) {
    return std::all_of(corners, corners + count, [&](int corner) { return condition(vertices[corner]); });
}

// Whether all corners lie beyond the same edge, so that nothing is painted.
bool isOutside(const Painter::Part& part, const Painter::Vertex* v, const int* corners, size_t count) {
    using Vertex = Painter::Vertex;
    const float left = float(part.left), right = float(part.right), top = float(part.top), bottom = float(part.bottom);
    return allCorners(v, corners, count, [top](const Vertex& c) { return c.y <= top; }) ||
           allCorners(v, corners, count, [bottom](const Vertex& c) { return c.y >= bottom; }) ||
           allCorners(v, corners, count, [left](const Vertex& c) { return c.x <= left; }) ||
           allCorners(v, corners, count, [right](const Vertex& c) { return c.x >= right; });
}
}  // namespace

Painter::Vertex Painter::between(const Vertex& a, const Vertex& b, float share) {
    auto mix = [share](float from, float to) { return from + (to - from) * share; };
    auto channel = [&](uint8_t from, uint8_t to) { return uint8_t(mix(from, to) + 0.5f); };
    Color color = a.color == b.color ? a.color
                                     : Color{channel(a.color.r, b.color.r), channel(a.color.g, b.color.g),
                                             channel(a.color.b, b.color.b), channel(a.color.a, b.color.a)};
    return {mix(a.x, b.x), mix(a.y, b.y), color, mix(a.u, b.u), mix(a.v, b.v)};
}

void Painter::paint(Pixels& screen, const Part& part, const Texture& texture, const Vertex* v, const int* i,
                    size_t count) {
    for (size_t at = 0; at + 2 < count; at += 3) {
        const int* three = i + at;
        // Most shapes are outside of the part that is painted. Two triangles that share a side are checked together.
        const size_t corners = at + 5 < count && three[3] == three[0] && three[4] == three[2] ? 6 : 3;
        if (isOutside(part, v, three, corners)) {
            at += corners - 3;
            continue;
        }
        if (at + 5 < count && isUprightRectangle(v, three)) {
            paintRectangle(screen, part, texture, v[three[0]], v[three[2]]);
            at += 3;
        } else {
            paintTriangle(screen, part, texture, &v[three[0]], &v[three[1]], &v[three[2]]);
        }
    }
}
