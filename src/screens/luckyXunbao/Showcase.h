#pragma once
// The chest that shows what the lucky draw is about: a skin alive, or up to three prizes that bob over it. The draw and its
// poster have one.

#include <array>
#include <cstdint>
#include <vector>

#include "engine/base/Geometry.h"

class Node;
class Image;

struct ShowcaseLook {
    std::array<std::vector<Vec2>, 3> places;  // of one, two and three prizes
    double snake = 1;                         // its size
};
// Fills "box_Image_icon" or "Image_box" below `root`. Nothing to show: that stays as it is.
void showShowcase(Node* root, const std::vector<int64_t>& items, const ShowcaseLook& look);

// A skin as a living snake, in place of an icon.
void showSkinIn(Node* icon, int64_t skin, double size);
