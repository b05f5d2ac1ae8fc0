#pragma once
// What a picture file says of its measures in its first bytes. Pictures come from strangers, and a few bytes can unpack
// to gigabytes: so this is asked before anybody unpacks one.

#include <string>
#include <string_view>

struct PictureHeader {
    enum class Kind { none, png, jpeg, webp };
    Kind kind = Kind::none;     // whoever unpacks the file goes by it: read as another kind, it may say other measures
    int width = 0, height = 0;  // 0: no picture, or of a kind that the game does not read

    static PictureHeader read(std::string_view bytes);
    static PictureHeader of(const std::string& file);  // reads no more of it than that takes

    bool hasUsableSize() const {
        constexpr long kMostPixels = 50'000'000;  // a photo of a good phone
        return width > 0 && height > 0 && long(width) * height <= kMostPixels;
    }
};
