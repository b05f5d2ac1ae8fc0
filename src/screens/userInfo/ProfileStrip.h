#pragma once
// Things side by side on a card of the profile's first page: "place1", "place2" ... of its layout, with a "line" after each
// but the last. On a wider screen the card is wider, and shows more of them.

#include <functional>

#include "src/parts/windows/BaseGame.h"

class ProfileStrip {
public:
    struct Para {
        BaseGame* page = nullptr;
        std::string card, placePrefix;  // names
        int minPlaces = 0, maxPlaces = 0;
        double widthPerPlace = 0;        // points that the screen must be wider for one more
        double left = 0, cardWidth = 0;  // of the card, as the layout has it
    };
    void build(Para para);
    // The first ones of so many.
    void show(int count, const std::function<void(Node* place, int index)>& fill) const;
    double step() const { return step_; }

private:
    CheckedPtr<Node> nodeAt(int index) const;
    Para para_;
    int placeCount_ = 0;
    double step_ = 0;
};
