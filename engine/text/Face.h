#pragma once
// One font file: measures in ems, letters as masks. Only Face.cpp speaks to the font library.

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "engine/draw/Texture.h"

// How much of each pixel a letter covers, and where it stands: `left` counts from the pen, `top` from the baseline up.
struct Mask {
    Mask() = default;
    Mask(int width, int height, int left, int top)
        : width(width), height(height), left(left), top(top), cover(size_t(width) * height) {}

    int width = 0, height = 0, left = 0, top = 0;
    std::vector<uint8_t> cover;
    uint8_t* row(int y) { return cover.data() + size_t(y) * width; }
    const uint8_t* row(int y) const { return cover.data() + size_t(y) * width; }

    Mask grown(double by) const;        // by that many pixels on every side, with round corners
    Mask grownBounds(double by) const;  // where that will stand, without its pixels
    Pixels toPixels(Color color) const;
};

class Face {
public:
    // `family`: which one of a collection; the first when it is not among them. Null when the file cannot be read.
    static std::unique_ptr<Face> open(const std::string& file, std::string_view family = {});
    ~Face();

    bool has(uint32_t letter) const;
    double advance(uint32_t letter);
    double kerning(uint32_t left, uint32_t right);
    bool hasOutlines() const;  // else it can't make masks
    void roundCorners() { round_ = true; }
    Mask mask(uint32_t letter, double pixels, double bolder, bool slanted);  // `bolder`: so many pixels a stroke

    // For fonts of colour pictures, all of one size.
    bool isSinglePicture(const std::string& sign);  // whether it is one picture, not several side by side
    Size pictureSize(const std::string& anySign);
    Pixels picture(const std::string& sign) const;  // on any thread

private:
    struct File;
    explicit Face(std::unique_ptr<File> file);
    int measured(std::string_view between);

    std::unique_ptr<File> file_;
    Size pictureSize_;
    bool round_ = false;
    std::unordered_map<uint32_t, float> kernings_;
};
