#pragma once
// Draws a picture from its declaration: shapes, emoji, texts and other pictures. docs/content.md describes these
// pieces.

#include <functional>
#include <string>
#include <vector>

#include "engine/draw/Texture.h"
#include "engine/io/Json.h"

class VectorPicture {
public:
    // Coordinates are in points, y up. Pieces that can't be drawn are left out and described in `problems`.
    VectorPicture(Json pieces, Size size, double pixelsPerPoint, std::vector<std::string>& problems);

    int width() const { return width_; }  // in pixels
    int height() const { return height_; }
    // Draws these rows only. Can be called on any thread.
    Pixels draw(int top, int rows, std::vector<std::string>& problems) const;

private:
    class Renderer;
    // The pixels of a picture, an emoji or a text. Only the main thread can look them up.
    struct PixelSource {
        bool known = false;  // whether the piece is one of these
        Size points;
        std::function<Pixels()> pixels;
    };
    PixelSource sourceFor(const Json& piece, std::vector<std::string>& problems) const;

    Json pieces_;
    std::vector<PixelSource> sources_;  // one for each piece
    Size size_;
    double scale_;
    int width_, height_;
};

// Reads "#RRGGBB" or "#RRGGBBAA". Returns `fallback` for anything else.
Color colorFrom(std::string_view text, Color fallback = {0, 0, 0, 0});
