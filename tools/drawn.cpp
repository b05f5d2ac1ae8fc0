// A part of the build: makes a PNG file of each picture in a drawing, and of all of them lines for a map from names to bytes.
// What can't be read or written fails the build, or the servers would have no pictures.
//
//     drawn server/pictures.svg pictures.inc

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
int away(SDL_Color a, SDL_Color b) {  // squared
    const int red = a.r - b.r, green = a.g - b.g, blue = a.b - b.b;
    return red * red + green * green + blue * blue;
}
Colors::const_iterator nearest(const Colors& colors, SDL_Color to) {
    return std::ranges::min_element(colors, {}, [to](SDL_Color color) { return away(color, to); });
}

// Those that most pixels have, and no two that look the same. The soft edges have thousands more: files with all of them
// would be twice as large.
Colors mainColors(const Pixels& pixels) {
    constexpr size_t kMost = 128;
    constexpr int kSame = 100;
    std::unordered_map<uint32_t, int> counts;
    for (uint32_t pixel : pixels.data) --counts[pixel];
    std::vector<std::pair<int, uint32_t>> all;
    for (auto [pixel, count] : counts) all.emplace_back(count, pixel);
    std::ranges::sort(all);
    Colors colors;
    for (auto [count, pixel] : all) {
        const SDL_Color color = colorOf(pixel);
        if (colors.empty() || away(*nearest(colors, color), color) >= kSame) colors.push_back(color);
        if (colors.size() == kMost) break;
    }
    return colors;
}

// "" when it can't be written.
std::string png(const Pixels& pixels) {
    const Colors colors = mainColors(pixels);
    std::unordered_map<uint32_t, uint8_t> places;
    for (uint32_t pixel : pixels.data)
        if (auto [place, isNew] = places.try_emplace(pixel); isNew)
            place->second = uint8_t(nearest(colors, colorOf(pixel)) - colors.begin());
    std::vector<uint8_t> rows;
    for (uint32_t pixel : pixels.data) rows.push_back(places[pixel]);

    SDL_Surface* surface = SDL_CreateRGBSurfaceWithFormatFrom(rows.data(), pixels.width, pixels.height, 8, pixels.width,
                                                              SDL_PIXELFORMAT_INDEX8);
    SDL_Palette* palette = SDL_AllocPalette(int(colors.size()));
    SDL_SetPaletteColors(palette, colors.data(), 0, int(colors.size()));
    SDL_SetSurfacePalette(surface, palette);
    std::string bytes(rows.size() * 4 + 10'000, '\0');  // more than any way to pack it takes
    SDL_RWops* file = SDL_RWFromMem(bytes.data(), int(bytes.size()));
    bytes.resize(IMG_SavePNG_RW(surface, file, 0) == 0 ? size_t(SDL_RWtell(file)) : 0);
    SDL_RWclose(file);
    SDL_FreePalette(palette);
    SDL_FreeSurface(surface);
    return bytes;
}

// As C++ has it.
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
        const VectorPicture sketch(part.picture["draw"], {size[0].number(), size[1].number()}, 1, problems);
        const std::string bytes = png(sketch.draw(0, sketch.height(), problems));
        if (bytes.empty()) problems.push_back(name + ": " + SDL_GetError());
        lines += "{\"" + name + "\", {" + quoted(bytes) + ", " + std::to_string(bytes.size()) + "}},\n";
    }
    for (const std::string& problem : problems) Log::warn(problem);
    if (lines.empty()) Log::warn(drawing.file() + " has no pictures");
    // Left alone when it says the same already: nothing that includes it is compiled again.
    if (Log::warnings() == 0 && Files::read(file) != lines && !Files::write(file, lines))
        Log::warn(file + " can't be written");
    return Log::warnings() > 0;
}
