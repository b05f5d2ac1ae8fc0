#pragma once
// Lines up nodes on a card of the profile's first page. The layout names them with a prefix and a number from 1. Each
// has a child "line", which separates it from the next one. On a wider screen, the card is wider and has more places.

#include <functional>

#include "src/parts/windows/BaseGame.h"

class ProfileStrip {
public:
    struct Para {
        BaseGame* page = nullptr;
        std::string card, placePrefix;  // names in the layout
        int minPlaces = 0, maxPlaces = 0;
        double widthPerPlace = 0;        // extra width of the screen that adds one place
        double left = 0, cardWidth = 0;  // where the places begin, and their width in the layout
    };
    void build(Para para);
    // Shows the first `count` places, as far as they exist, and calls `fill` for each. Hides the others.
    void show(int count, const std::function<void(Node* place, int index)>& fill) const;
    double step() const { return step_; }  // distance between two places

private:
    CheckedPtr<Node> nodeAt(int index) const;
    Para para_;
    int placeCount_ = 0;
    double step_ = 0;
};
