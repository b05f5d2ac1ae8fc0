#pragma once
// The showcase of the lucky draw and of its poster. It shows a single skin as a snake. Otherwise, it shows a chest with
// up to three prizes that float above it.

#include <array>
#include <cstdint>
#include <vector>

#include "engine/base/Geometry.h"
#include "engine/scene/CheckedPtr.h"

class Node;
class Image;

struct ShowcaseLook {
    std::array<std::vector<Vec2>, 3> places;  // positions of one, of two and of three prizes
    double snakeScale = 1;
};
// Fills the nodes below `root`: `box_Image_icon` with the snake, or `Image_box` with the chest.
void showShowcase(Node* root, const std::vector<int64_t>& items, const ShowcaseLook& look);

// Shows a skin as a snake in place of an icon.
void showSkinIn(CheckedPtr<Node> icon, int64_t skin, double size);
