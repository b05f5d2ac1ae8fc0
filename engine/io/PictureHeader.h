#pragma once
// Reads the size of a picture from the first bytes of its file. Check it before you decode a picture from another
// player: a few bytes can decode to gigabytes.

#include <string>
#include <string_view>

struct PictureHeader {
    enum class Kind { none, png, jpeg, webp };
    // Decode the file only as this kind. Decoded as another kind, the same bytes may have another size.
    Kind kind = Kind::none;
    int width = 0, height = 0;  // 0 if the file is damaged, or of a kind that the game doesn't read

    static PictureHeader read(std::string_view bytes);
    static PictureHeader ofFile(const std::string& file);  // reads only the beginning of the file

    bool hasUsableSize() const {
        constexpr long kMaxPixels = 50'000'000;  // as in a photo of a good phone
        return width > 0 && height > 0 && long(width) * height <= kMaxPixels;
    }
};
