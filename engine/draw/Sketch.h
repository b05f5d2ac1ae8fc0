#pragma once
// Draws a picture from its data: shapes, emoji, texts. docs/content.md lists the pieces.

#include <string>
#include <vector>

#include "engine/draw/Texture.h"
#include "engine/io/Json.h"

// `pieces` in points, y up, for a picture of `size` points. What cannot be drawn is left out and named in `problems`.
Pixels sketch(const Json& pieces, Size size, double pixelsPerPoint, std::vector<std::string>& problems);
// Only `rows` of its pixel rows from `top` on; -1: to the end.
Pixels sketchBand(const Json& pieces, Size size, double pixelsPerPoint, int top, int rows,
                  std::vector<std::string>& problems);
// Made of shapes alone, it can be drawn by any thread.
bool shapesAlone(const Json& pieces);
std::pair<int, int> sketchSize(Size size, double pixelsPerPoint);  // in pixels

// "#RRGGBB" or "#RRGGBBAA"; `otherwise` for anything else.
Color colorFrom(std::string_view text, Color otherwise = {0, 0, 0, 0});
