#pragma once
// One font file. It measures in ems, and renders letters as masks. Only Face.cpp uses the font library.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/draw/Texture.h"

// How much of each pixel a letter covers. `left` is its distance from the pen, and `top` its height above the baseline,
// in pixels.
struct Mask {
    Mask() = default;
    Mask(int width, int height, int left, int top)
        : width(width), height(height), left(left), top(top), coverage(size_t(width) * height) {}

    int width = 0, height = 0, left = 0, top = 0;
    std::vector<uint8_t> coverage;
    uint8_t* row(int y) { return coverage.data() + size_t(y) * width; }
    const uint8_t* row(int y) const { return coverage.data() + size_t(y) * width; }

    Mask grown(double pixels) const;        // thicker on every side, with round corners
    Mask grownBounds(double pixels) const;  // the size and place of `grown`, without its pixels
    Pixels toPixels(Color color) const;
};

class Face {
public:
    // `family` selects a font of a collection. By default, and if there is no such font, it's the first one. Returns
    // null if the file can't be read.
    static std::unique_ptr<Face> open(const std::string& file, std::string_view family = {});
    ~Face();

    bool has(uint32_t letter) const;
    double advance(uint32_t letter);
    double kerning(uint32_t left, uint32_t right);
    bool hasOutlines() const;  // only fonts with outlines can make masks
    void roundCorners() { round_ = true; }
    // `bolder`: pixels added to the width of each stroke.
    Mask mask(uint32_t letter, double pixels, double bolder, bool slanted);

    // For fonts that consist of colour pictures of one size.
    bool isSinglePicture(const std::string& emoji);  // false if the font shows several pictures side by side
    Size pictureSize(const std::string& anyEmoji);
    Pixels picture(const std::string& emoji) const;  // can be called on any thread

private:
    struct File;
    explicit Face(std::unique_ptr<File> file);
    int widthBetween(std::string_view text);

    std::unique_ptr<File> file_;
    Size pictureSize_;
    bool round_ = false;
    std::unordered_map<uint32_t, float> kernings_;
};
