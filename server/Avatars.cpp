/*
 * Draws pictures from code and returns each as the bytes of a PNG file. Each public function fills
 * a `Picture` with one colour and paints shapes over it, so what comes later covers what came
 * before. `portrait` builds a face from one row of `kFaces`, both for avatars and for the figures
 * in photos. Shapes blend their colour into each pixel by how far it lies inside them, and `png`
 * packs the result at the end. Nothing is kept between calls, so the same number gives the same
 * picture.
 */
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <new>
#include <numbers>

#include "server/WebFiles.h"

// Avatars, and the photos that lie on the phone. They are few, so they are drawn here.

namespace {
constexpr int kSide = 96, kFine = 2;  // what is drawn is given in points of a side of 96; so many pixels each

// The parts run from 0 to 255. They are fractions, so that soft layers can be blended without
// rounding until `png` writes them.
struct Rgb {
    double r, g, b;
};
constexpr Rgb kDark{52, 56, 92}, kWhite{255, 255, 255}, kRosy{255, 150, 160}, kLeaf{76, 175, 96};

enum Ears { none, round, pointed, tall, frog, leaves, spray };
enum Marks { plain, patches, muzzle, stripes, belly, seeds, beak, snout };
struct Face {
    Rgb sky, fur, ears;
    Ears shape;
    Marks marks;
};
constexpr std::array<Face, kAvatars> kFaces{
    {{{176, 232, 196}, {250, 250, 252}, kDark, round, patches},             // panda
     {{255, 214, 170}, {242, 132, 56}, {242, 132, 56}, pointed, muzzle},    // fox
     {{255, 196, 214}, {250, 246, 250}, {250, 246, 250}, tall, muzzle},     // rabbit
     {{255, 226, 140}, {250, 172, 62}, {250, 172, 62}, round, stripes},     // tiger
     {{176, 222, 255}, {84, 146, 228}, kWhite, spray, belly},               // whale
     {{222, 242, 160}, {104, 190, 92}, {104, 190, 92}, frog, plain},        // frog
     {{255, 232, 200}, {238, 82, 96}, kLeaf, leaves, seeds},                // strawberry
     {{196, 184, 250}, {128, 138, 176}, {128, 138, 176}, pointed, muzzle},  // cat
     {{255, 206, 160}, {164, 110, 74}, {164, 110, 74}, round, muzzle},      // bear
     {{150, 218, 246}, {255, 214, 84}, {255, 214, 84}, none, beak},         // chick
     {{190, 236, 220}, {255, 176, 190}, {255, 176, 190}, pointed, snout},   // pig
     {{240, 190, 226}, {246, 222, 74}, kLeaf, leaves, plain}}};             // lemon

class Picture {
public:
    Picture(int wide, int high, Rgb sky) : wide_(wide), high_(high), pixels_(size_t(wide) * size_t(high), sky) {}

    // Soft by one pixel at the rim.
    void disc(double x, double y, double radiusX, double radiusY, Rgb color) {
        // `away` is 0 in the middle and 1 on the rim. Scaled by the smaller radius, its difference
        // from 1 is roughly the distance to the rim in pixels, and the 0.5 makes a pixel on the
        // rim half covered. With a radius of 10, a pixel 9.8 from the middle gets a share of 0.7.
        each(x - radiusX, y - radiusY, x + radiusX, y + radiusY, [&](double column, double row) {
            const double away = std::hypot((column - x) / radiusX, (row - y) / radiusY);
            mix(int(row), int(column), color, (1 - away) * std::min(radiusX, radiusY) + 0.5);
        });
    }
    void triangle(std::array<double, 2> a, std::array<double, 2> b, std::array<double, 2> c, Rgb color) {
        const auto [left, right] = std::minmax({a[0], b[0], c[0]});
        const auto [top, bottom] = std::minmax({a[1], b[1], c[1]});
        auto inside = [](const auto& from, const auto& to, double x, double y) {  // by so many pixels
            const double wide = to[0] - from[0], high = to[1] - from[1];
            // The cross product divided by the length of the edge is the distance from its line,
            // with a sign that tells the side. The two corners must differ, or this divides by
            // zero.
            return (wide * (y - from[1]) - high * (x - from[0])) / std::hypot(wide, high);
        };
        // The third corner shows which side of the edge is the inner one. So the corners may be
        // given in either order, which the mirrored ears need.
        const double turn = inside(a, b, c[0], c[1]) < 0 ? -1 : 1;
        each(left, top, right, bottom, [&](double x, double y) {
            mix(int(y), int(x), color,
                std::min({turn * inside(a, b, x, y), turn * inside(b, c, x, y), turn * inside(c, a, x, y)}) + 0.5);
        });
    }
    void smile(double x, double y, double radius, double width, Rgb color) {
        // A ring around x, y of which only the lower part is kept, because the last term is
        // negative above y + radius / 4. With a radius of 18, the mouth begins 4.5 pixels below
        // the centre.
        each(x - radius - width, y, x + radius + width, y + radius + width, [&](double column, double row) {
            const double away = std::abs(std::hypot(column - x, row - y) - radius);
            mix(int(row), int(column), color, std::min(width / 2 - away + 0.5, row - y - radius / 4));
        });
    }
    std::string png() const;

private:
    // The middles of the pixels there, and of one more on each side.
    template <class Fn>
    void each(double left, double top, double right, double bottom, Fn fn) {
        // Clipped to the picture, so shapes may reach beyond its edges, as the body and the sea
        // do. From 10.3 to 20.7, the columns 9 to 21 are visited, which leaves room for the soft
        // rim.
        for (int row = std::max(0, int(top) - 1); row < std::min(high_, int(bottom) + 2); ++row)
            for (int column = std::max(0, int(left) - 1); column < std::min(wide_, int(right) + 2); ++column)
                fn(column + 0.5, row + 0.5);
    }
    void mix(int row, int column, Rgb color, double share) {
        // Pixels deep inside a shape or well outside it come with shares beyond 0 to 1. Without
        // the limit, colours could leave the range that fits into a byte in `png`.
        share = std::clamp(share, 0.0, 1.0);
        Rgb& p = pixels_[size_t(row) * size_t(wide_) + size_t(column)];
        p = {p.r + (color.r - p.r) * share, p.g + (color.g - p.g) * share, p.b + (color.b - p.b) * share};
    }
    int wide_, high_;
    std::vector<Rgb> pixels_;
};

std::string bigEndian(uint32_t value) { return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)}; }

const Bytef* bytesOf(const std::string& text) { return reinterpret_cast<const Bytef*>(text.data()); }

std::string chunk(const std::string& name, const std::string& data) {
    // The checksum covers the name and the data, but the length counts only the data.
    const std::string both = name + data;
    return bigEndian(uint32_t(data.size())) + both + bigEndian(uint32_t(crc32(0, bytesOf(both), uInt(both.size()))));
}

std::string packed(const std::string& data) {
    // `compressBound` is the largest size the result can have, so the buffer can't be too small.
    // `compress` then sets `size` to the real length.
    uLongf size = compressBound(data.size());
    std::string out(size, '\0');
    if (compress(reinterpret_cast<Bytef*>(out.data()), &size, bytesOf(data), data.size()) != Z_OK)
        throw std::bad_alloc();
    out.resize(size);
    return out;
}

std::string Picture::png() const {
    std::string rows;
    for (size_t at = 0; at < pixels_.size(); ++at) {
        if (at % size_t(wide_) == 0) rows += '\0';  // no filter
        for (double part : {pixels_[at].r, pixels_[at].g, pixels_[at].b}) rows += char(uint8_t(std::lround(part)));
    }
    // The length of the text is given because it contains zero bytes. It declares three parts of 8
    // bits per pixel, which must match the rows above.
    const std::string header =
        bigEndian(uint32_t(wide_)) + bigEndian(uint32_t(high_)) + std::string("\x08\x02\0\0\0", 5);
    return std::string("\x89PNG\r\n\x1a\n", 8) + chunk("IHDR", header) + chunk("IDAT", packed(rows)) +
           chunk("IEND", "");
}

// One who looks at you, as large as an avatar times `size`; its corner stands at x, y.
void portrait(Picture& picture, double x, double y, double size, const Face& face) {
    auto disc = [&](double atX, double atY, double radiusX, double radiusY, Rgb of) {
        picture.disc(x + atX * size, y + atY * size, radiusX * size, radiusY * size, of);
    };
    auto both = [&](double away, double atY, double radiusX, double radiusY, Rgb of) {
        for (double side : {-1.0, 1.0}) disc(48 + side * away, atY, radiusX, radiusY, of);
    };
    // `outer` and `inner` are distances from the middle. On the right side, 29, 10, 4, 44 gives
    // the corners (77, 4), (78, 44) and (58, 28).
    auto ear = [&](double outer, double inner, double tip, double foot, Rgb of) {
        for (double side : {-1.0, 1.0}) {
            auto at = [&](double away, double atY) {
                return std::array{x + (48 + side * away) * size, y + atY * size};
            };
            picture.triangle(at(outer, tip), at(outer + 1, foot), at(inner, foot - 16), of);
        }
    };
    // Painted from back to front. These ears come before the head, which covers part of them.
    // Leaves and spray lie on top of the head and follow later.
    switch (face.shape) {
        case none:
            disc(48, 16, 4, 9, face.ears);
            both(6, 18, 3, 6, face.ears);
            break;  // a tuft
        case round:
            both(27, 23, 12, 12, face.ears);
            both(27, 23, 6, 6, face.marks == patches ? kDark : kRosy);
            break;
        case pointed:
            ear(29, 10, 4, 44, face.ears);
            ear(26, 17, 15, 38, kRosy);
            break;
        case tall:
            both(13, 20, 8.5, 18, face.ears);
            both(13, 21, 4.5, 13, kRosy);
            break;
        case frog:
            both(20, 24, 15, 15, face.ears);
            break;
        case leaves:
        case spray:
            break;
    }
    // Reaches down to 118, so the edge of an avatar at 96 cuts it off, but the smaller figure in a
    // photo shows it whole.
    disc(48, 92, 34, 26, face.marks == patches ? kDark : face.fur);  // the body
    disc(48, 50, 35, 32, face.fur);                                  // the head
    if (face.shape == leaves) {
        disc(48, 14, 3, 8, face.ears);
        both(10, 19, 11, 5, face.ears);
        both(0, 22, 5, 7, face.ears);
    } else if (face.shape == spray) {
        disc(48, 9, 3, 7, face.ears);
        both(9, 10, 5, 3, face.ears);
    }
    switch (face.marks) {
        case patches:
            both(16, 42, 14, 15, kDark);
            break;
        case muzzle:
            both(10, 63, 14, 11, kWhite);
            break;
        case stripes:
            both(0, 25, 2.6, 7, kDark);
            both(10, 27, 2.4, 6, kDark);
            both(30, 52, 4, 2, kDark);
            both(29, 60, 4, 2, kDark);
            both(8, 63, 11, 9, kWhite);
            break;
        case belly:
            disc(48, 68, 25, 12, {222, 240, 255});
            break;
        case seeds:
            for (auto [away, atY] : {std::pair(27., 38.), {23., 66.}, {10., 74.}, {6., 33.}})
                both(away, atY, 1.7, 2.6, {255, 224, 150});
            break;
        case beak:
        case snout:
        case plain:
            break;
    }
    const double eyes = face.shape == frog ? 26 : 42, apart = face.shape == frog ? 20 : 15;
    both(apart, eyes, 10, 11, kWhite);
    both(apart - 1, eyes + 1.5, 5.5, 6.5, kDark);
    both(apart - 3, eyes - 1.5, 2, 2.2, kWhite);
    both(26, 57, 5, 3.5, kRosy);
    if (face.marks == beak) return disc(48, 56, 8, 5, {246, 140, 50});
    if (face.marks == snout) {
        disc(48, 58, 12, 8.5, {246, 140, 160});
        return both(4.5, 58, 2, 3, {196, 84, 110});
    }
    if (face.marks == muzzle || face.marks == stripes || face.marks == patches) disc(48, 55, 4, 3, kDark);
    // `smile` takes pixels, so the points are converted here. The usual arc becomes visible at 56
    // + 9 / 4 = 58.25, just below the nose, which ends at 58.
    picture.smile(x + 48 * size, y + 56 * size, (face.shape == frog ? 16 : 9) * size, 3 * size, kDark);
}
// The remainder of a negative number is negative in C++, so `count` is added before a second
// remainder. With a count of 3, both -1 and 5 give 2. `count` must not be 0.
size_t among(int number, size_t count) { return size_t((number % int(count) + int(count)) % int(count)); }
}  // namespace

std::string avatarPng(int number) {
    const size_t which = among(number, kAvatars);
    Picture face(kSide * kFine, kSide * kFine, kFaces[which].sky);
    portrait(face, 0, 0, kFine, kFaces[which]);
    return face.png();
}

std::string coinPng(int) {
    constexpr Rgb kRim{43, 120, 200}, kIce{217, 243, 255};
    Picture picture(kSide * kFine, kSide * kFine, kRim);
    const double middle = kSide * kFine / 2.0, arm = middle * 0.56, wide = middle * 0.09;
    picture.disc(middle, middle, middle * 0.84, middle * 0.84, kIce);
    for (int i = 0; i < 6; ++i) {  // a snowflake
        const double angle = i * std::numbers::pi / 3, x = std::cos(angle), y = std::sin(angle);
        for (double at = 0; at <= 1; at += 0.05)
            picture.disc(middle + x * arm * at, middle + y * arm * at, wide, wide, kRim);
    }
    return picture.png();
}

// A lollipop: three arms that wind around its middle.
std::string sweetPng(int number) {
    constexpr std::array<std::pair<Rgb, Rgb>, 3> kKinds{
        {{{255, 92, 138}, {255, 226, 236}}, {{46, 190, 160}, {224, 255, 244}}, {{122, 92, 232}, {255, 214, 94}}}};
    // The kinds are counted from 1, so 1 takes the first pair and 0 the last.
    const auto& [ball, arm] = kKinds[among(number - 1, kKinds.size())];
    Picture picture(kSide * kFine, kSide * kFine, ball);
    const double middle = kSide * kFine / 2.0;
    for (double at = 0; at < 1; at += 0.01) {
        for (int i = 0; i < 3; ++i) {
            // As `at` grows, the disc moves outwards, turns by up to 4.2 radians, and its radius
            // grows from about 5 to 17 pixels. This bends each arm into a spiral.
            const double angle = i * 2 * std::numbers::pi / 3 + at * 4.2, far = middle * 0.92 * at,
                         wide = middle * (0.05 + 0.13 * at);
            picture.disc(middle + std::cos(angle) * far, middle + std::sin(angle) * far, wide, wide, arm);
        }
    }
    return picture.png();
}

std::string photoPng(int number) {
    constexpr std::array<std::pair<int, int>, 3> kSizes{{{1160, 620}, {840, 620}, {840, 720}}};
    const auto [wide, high] = kSizes[among(number, kSizes.size())];
    const size_t which = among(number, kAvatars);
    Picture photo(wide, high, kFaces[among(number + 2, kAvatars)].sky);
    photo.disc(wide * 0.78, high * 0.2, 60, 60, {255, 244, 206});                 // the sun
    // The centres of sea and beach lie below the picture, so only their tops show. In a photo 620
    // high, the sea begins at 403 and the beach, which covers part of it, at 496.
    photo.disc(wide * 0.4, high * 1.2, wide * 1.1, high * 0.55, {92, 190, 200});  // the sea
    photo.disc(wide * 0.6, high * 1.3, wide * 1.0, high * 0.5, {250, 214, 150});  // the beach
    portrait(photo, wide * 0.55, high * 0.36, 2.4, kFaces[among(number + 5, kAvatars)]);
    portrait(photo, wide * 0.14, high * 0.375, 4, kFaces[which]);
    return photo.png();
}
