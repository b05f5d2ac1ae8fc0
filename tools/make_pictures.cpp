// Used by the build: turns a drawing's pictures into C++ code for the server, as pairs of a name and a PNG file. Fails
// if anything can't be read or written; otherwise, the server would have no pictures.
//
//     make_pictures server/pictures.svg pictures.inc

#include <SDL_image.h>

#include <algorithm>
#include <unordered_map>
#include <utility>

#include "engine/base/Log.h"
#include "engine/draw/Drawing.h"
#include "engine/draw/VectorPicture.h"
#include "engine/io/Files.h"

namespace {
using Colors = std::vector<SDL_Color>;

SDL_Color colorOf(uint32_t pixel) { return {uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel), 255}; }
// Returns the square of the distance between two colours.
int distance(SDL_Color a, SDL_Color b) {
    const int red = a.r - b.r, green = a.g - b.g, blue = a.b - b.b;
    return red * red + green * green + blue * blue;
}
Colors::const_iterator nearest(const Colors& colors, SDL_Color to) {
    return std::ranges::min_element(colors, {}, [to](SDL_Color color) { return distance(color, to); });
}

// Returns the most frequent colours, without any that look the same. Soft edges have thousands more, which would double
// the size of the files.
Colors mainColors(const Pixels& pixels) {
    constexpr size_t kMaxColors = 128;
    constexpr int kMinDistance = 100;
    std::unordered_map<uint32_t, int> counts;
    for (uint32_t pixel : pixels.data) --counts[pixel];
    std::vector<std::pair<int, uint32_t>> byFrequency;
    for (auto [pixel, count] : counts) byFrequency.emplace_back(count, pixel);
    std::ranges::sort(byFrequency);
    Colors colors;
    for (auto [count, pixel] : byFrequency) {
        const SDL_Color color = colorOf(pixel);
        if (colors.empty() || distance(*nearest(colors, color), color) >= kMinDistance) colors.push_back(color);
        if (colors.size() == kMaxColors) break;
    }
    return colors;
}

// Returns "" if the picture can't be encoded.
std::string png(const Pixels& pixels) {
    const Colors colors = mainColors(pixels);
    std::unordered_map<uint32_t, uint8_t> colorNumbers;
    for (uint32_t pixel : pixels.data)
        if (auto [entry, isNew] = colorNumbers.try_emplace(pixel); isNew)
            entry->second = uint8_t(nearest(colors, colorOf(pixel)) - colors.begin());
    std::vector<uint8_t> rows;
    for (uint32_t pixel : pixels.data) rows.push_back(colorNumbers[pixel]);

    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(rows.data(), pixels.width, pixels.height, 8, pixels.width,
                                                              SDL_PIXELFORMAT_INDEX8);
    SDL_Palette* palette = SDL_AllocPalette(int(colors.size()));
    SDL_SetPaletteColors(palette, colors.data(), 0, int(colors.size()));
    SDL_SetSurfacePalette(surface, palette);
    std::string bytes(rows.size() * 4 + 10'000, '\0');  // more than any encoding needs
    SDL_RWops* file = SDL_RWFromMem(bytes.data(), int(bytes.size()));
    bytes.resize(IMG_SavePNG_RW(surface, file, 0) == 0 ? size_t(SDL_RWtell(file)) : 0);
    SDL_RWclose(file);
    SDL_FreePalette(palette);
    SDL_FreeSurface(surface);
    return bytes;
}

// Returns the bytes as a C++ string literal.
std::string quoted(std::string_view bytes) {
    std::string text = "\"";
    for (unsigned char c : bytes)
        for (int part : {int('\\'), '0' + c / 64, '0' + c / 8 % 8, '0' + c % 8}) text += char(part);
    return text + '"';
}
}  // namespace

int main(int count, char** arguments) {
    if (count != 3) return 2;
    const Drawing drawing(arguments[1]);
    const std::string file = arguments[2];
    std::string lines;
    std::vector<std::string> problems;
    for (const auto& [name, part] : drawing.parts()) {
        const Json& size = part.picture["size"];
        const VectorPicture picture(part.picture["draw"], {size[0].number(), size[1].number()}, 1, problems);
        const std::string bytes = png(picture.draw(0, picture.height(), problems));
        if (bytes.empty()) problems.push_back(name + ": " + SDL_GetError());
        lines += "{\"" + name + "\", {" + quoted(bytes) + ", " + std::to_string(bytes.size()) + "}},\n";
    }
    for (const std::string& problem : problems) Log::warn(problem);
    if (lines.empty()) Log::warn(drawing.file() + " has no pictures");
    // Doesn't touch an unchanged file, so that nothing that includes it is compiled again.
    if (Log::warningCount() == 0 && Files::read(file) != lines && !Files::write(file, lines))
        Log::warn(file + " can't be written");
    return Log::warningCount() > 0;
}
