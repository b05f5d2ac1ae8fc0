#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "server/WebFiles.h"

// Avatars, and the photos that lie on the phone. They are few, so they are drawn here, and their PNG files hold the plain pixels
// without packing.

namespace {
constexpr int kSide = 96;

struct Rgb {
    double r, g, b;
};

constexpr std::array<Rgb, kAvatars> kSkies{{{255, 214, 102},
                                            {140, 214, 130},
                                            {126, 200, 246},
                                            {255, 170, 176},
                                            {196, 170, 250},
                                            {255, 190, 120},
                                            {130, 222, 208},
                                            {240, 160, 214},
                                            {170, 190, 250},
                                            {214, 222, 120},
                                            {250, 200, 200},
                                            {160, 210, 230}}};
constexpr std::array<Rgb, kAvatars> kSnakes{{{76, 175, 96},
                                             {244, 120, 90},
                                             {250, 196, 60},
                                             {90, 130, 230},
                                             {110, 200, 110},
                                             {120, 90, 210},
                                             {236, 100, 140},
                                             {70, 180, 190},
                                             {250, 150, 60},
                                             {90, 110, 200},
                                             {100, 170, 90},
                                             {230, 110, 70}}};

class Picture {
public:
    Picture(int wide, int high, Rgb sky) : wide_(wide), high_(high), pixels_(size_t(wide) * size_t(high), sky) {}

    // Soft by one pixel at the rim.
    void disc(double x, double y, double radiusX, double radiusY, Rgb color) {
        each(x - radiusX, y - radiusY, x + radiusX, y + radiusY, [&](double column, double row) {
            const double away = std::hypot((column - x) / radiusX, (row - y) / radiusY);
            mix(int(row), int(column), color, (1 - away) * std::min(radiusX, radiusY) + 0.5);
        });
    }
    void smile(double x, double y, double radius, double width, Rgb color) {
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
        for (int row = std::max(0, int(top) - 1); row < std::min(high_, int(bottom) + 2); ++row)
            for (int column = std::max(0, int(left) - 1); column < std::min(wide_, int(right) + 2); ++column) fn(column + 0.5, row + 0.5);
    }
    void mix(int row, int column, Rgb color, double share) {
        share = std::clamp(share, 0.0, 1.0);
        Rgb& p = pixels_[size_t(row) * size_t(wide_) + size_t(column)];
        p = {p.r + (color.r - p.r) * share, p.g + (color.g - p.g) * share, p.b + (color.b - p.b) * share};
    }
    int wide_, high_;
    std::vector<Rgb> pixels_;
};

std::string bigEndian(uint32_t value) { return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)}; }

uint32_t crc32(const std::string& bytes) {
    uint32_t crc = ~0u;
    for (unsigned char byte : bytes) {
        crc ^= byte;
        for (int bit = 0; bit < 8; ++bit) crc = crc >> 1 ^ (crc & 1 ? 0xEDB88320u : 0);
    }
    return ~crc;
}

std::string chunk(const std::string& name, const std::string& data) {
    return bigEndian(uint32_t(data.size())) + name + data + bigEndian(crc32(name + data));
}

// A zlib stream of stored blocks.
std::string stored(const std::string& data) {
    constexpr size_t kBlock = 65535;
    std::string out{"\x78\x01", 2};
    for (size_t at = 0; at < data.size(); at += kBlock) {
        size_t size = std::min(kBlock, data.size() - at);
        out += char(at + size == data.size());
        for (size_t word : {size, ~size}) out += {char(word), char(word >> 8)};
        out.append(data, at, size);
    }
    uint32_t a = 1, b = 0;
    for (unsigned char byte : data) {
        a = (a + byte) % 65521;
        b = (b + a) % 65521;
    }
    return out + bigEndian(b << 16 | a);
}

std::string Picture::png() const {
    std::string rows;
    for (size_t at = 0; at < pixels_.size(); ++at) {
        if (at % size_t(wide_) == 0) rows += '\0';  // no filter
        for (double part : {pixels_[at].r, pixels_[at].g, pixels_[at].b}) rows += char(uint8_t(std::lround(part)));
    }
    const std::string header = bigEndian(uint32_t(wide_)) + bigEndian(uint32_t(high_)) + std::string("\x08\x02\0\0\0", 5);
    return std::string("\x89PNG\r\n\x1a\n", 8) + chunk("IHDR", header) + chunk("IDAT", stored(rows)) + chunk("IEND", "");
}

// A snake that looks at you, as large as an avatar times `size`; its corner stands at x, y.
void portrait(Picture& picture, double x, double y, double size, Rgb colour) {
    const Rgb dark{52, 56, 92}, white{255, 255, 255}, cheek{255, 140, 140};
    auto disc = [&](double atX, double atY, double radiusX, double radiusY, Rgb of) {
        picture.disc(x + atX * size, y + atY * size, radiusX * size, radiusY * size, of);
    };
    disc(48, 92, 34, 26, colour);  // the body
    disc(48, 50, 35, 32, colour);  // the head
    for (double side : {-1.0, 1.0}) {
        disc(48 + side * 15, 40, 11, 12, white);
        disc(48 + side * 13, 42, 5.5, 6.5, dark);
        disc(48 + side * 11, 39, 2, 2, white);
        disc(48 + side * 24, 57, 5, 3.5, cheek);
    }
    picture.smile(x + 48 * size, y + 54 * size, 11 * size, 3.5 * size, dark);
}
size_t among(int number, size_t count) { return size_t((number % int(count) + int(count)) % int(count)); }
}  // namespace

std::string avatarPng(int number) {
    const size_t which = among(number, kAvatars);
    Picture face(kSide, kSide, kSkies[which]);
    portrait(face, 0, 0, 1, kSnakes[which]);
    return face.png();
}

std::string photoPng(int number) {
    constexpr std::array<std::pair<int, int>, 3> kSizes{{{1160, 500}, {840, 620}, {700, 900}}};
    const auto [wide, high] = kSizes[among(number, kSizes.size())];
    const size_t which = among(number, kAvatars);
    Picture photo(wide, high, kSkies[among(number + 2, kAvatars)]);
    photo.disc(wide * 0.78, high * 0.2, 60, 60, {255, 244, 206});          // the sun
    photo.disc(wide * 0.4, high * 1.2, wide * 1.1, high * 0.55, {92, 190, 200});  // the sea
    photo.disc(wide * 0.6, high * 1.3, wide * 1.0, high * 0.5, {250, 214, 150});  // the beach
    portrait(photo, wide * 0.55, high * 0.36, 2.4, kSnakes[among(number + 5, kAvatars)]);
    portrait(photo, wide * 0.14, high - 390, 4, kSnakes[which]);
    return photo.png();
}
