#pragma once
// Draws a picture from its data: shapes, emoji, texts and other pictures. docs/content.md lists the pieces.

#include <functional>
#include <string>
#include <vector>

#include "engine/draw/Texture.h"
#include "engine/io/Json.h"

class VectorPicture {
public:
    // `pieces` in points, y up, for a picture of `size` points. What cannot be drawn is left out
    // and named in `problems`.
    VectorPicture(Json pieces, Size size, double pixelsPerPoint, std::vector<std::string>& problems);

    int width() const { return width_; }  // in pixels
    int height() const { return height_; }
    Pixels draw(int top, int rows, std::vector<std::string>& problems) const;  // these rows; on any thread

private:
    class Renderer;
    // What only the main thread can ask for: the pixels of a picture, an emoji or a text, one for each such piece.
    struct PixelSource {
        bool known = false;
        Size points;
        std::function<Pixels()> pixels;
    };
    PixelSource sourceFor(const Json& piece, std::vector<std::string>& problems) const;

    Json pieces_;
    std::vector<PixelSource> sources_;
    Size size_;
    double scale_;
    int width_, height_;
};

// "#RRGGBB" or "#RRGGBBAA"; `otherwise` for anything else.
Color colorFrom(std::string_view text, Color otherwise = {0, 0, 0, 0});
