#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>

#include "server/WebFiles.h"

// The avatars are few and small, so they are drawn here, and their PNG files hold the plain pixels without packing.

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
    explicit Picture(Rgb sky) : pixels_(size_t(kSide) * kSide, sky) {}

    // Soft by one pixel at the rim.
    void disc(double x, double y, double radiusX, double radiusY, Rgb color) {
        for (int row = 0; row < kSide; ++row)
            for (int column = 0; column < kSide; ++column) {
                double away = std::hypot((column + 0.5 - x) / radiusX, (row + 0.5 - y) / radiusY);
                mix(row, column, color, (1 - away) * std::min(radiusX, radiusY) + 0.5);
            }
    }
    void smile(double x, double y, double radius, double width, Rgb color) {
        for (int row = int(y); row < kSide; ++row)
            for (int column = 0; column < kSide; ++column) {
                double away = std::abs(std::hypot(column + 0.5 - x, row + 0.5 - y) - radius);
                mix(row, column, color, std::min(width / 2 - away + 0.5, row + 0.5 - y - radius / 4));
            }
    }
    std::string rows() const {
        std::string out;
        for (int row = 0; row < kSide; ++row) {
            out += '\0';  // no filter
            for (int column = 0; column < kSide; ++column) {
                const Rgb& p = pixels_[size_t(row) * kSide + column];
                for (double part : {p.r, p.g, p.b}) out += char(uint8_t(std::lround(part)));
            }
        }
        return out;
    }

private:
    void mix(int row, int column, Rgb color, double share) {
        share = std::clamp(share, 0.0, 1.0);
        Rgb& p = pixels_[size_t(row) * kSide + column];
        p = {p.r + (color.r - p.r) * share, p.g + (color.g - p.g) * share, p.b + (color.b - p.b) * share};
    }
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
}  // namespace

std::string avatarPng(int number) {
    const Rgb dark{52, 56, 92}, white{255, 255, 255}, cheek{255, 140, 140};
    size_t which = size_t((number % kAvatars + kAvatars) % kAvatars);
    Picture face(kSkies[which]);
    face.disc(48, 92, 34, 26, kSnakes[which]);  // the body
    face.disc(48, 50, 35, 32, kSnakes[which]);  // the head
    for (double side : {-1.0, 1.0}) {
        face.disc(48 + side * 15, 40, 11, 12, white);
        face.disc(48 + side * 13, 42, 5.5, 6.5, dark);
        face.disc(48 + side * 11, 39, 2, 2, white);
        face.disc(48 + side * 24, 57, 5, 3.5, cheek);
    }
    face.smile(48, 54, 11, 3.5, dark);
    std::string header = bigEndian(kSide) + bigEndian(kSide) + std::string("\x08\x02\0\0\0", 5);
    return std::string("\x89PNG\r\n\x1a\n", 8) + chunk("IHDR", header) + chunk("IDAT", stored(face.rows())) +
           chunk("IEND", "");
}
