/*
 * Spreads numbered layout nodes evenly over a card and shows as many as there are entries. `build`
 * computes the number of places and their distance, so it must run before `show`.
 */
#include "src/screens/userInfo/ProfileStrip.h"

#include <algorithm>

#include "src/parts/widgets/Layout.h"

void ProfileStrip::build(Para para) {
    para_ = std::move(para);
    const double gap = AM::getGapSize().width;
    // With 3 to 6 places, 150 per place and a gap of 80, int(160 / 150) adds 1 place.
    placeCount_ = std::min(para_.maxPlaces, para_.minPlaces + int(2 * gap / para_.widthPerPlace));
    step_ = (para_.cardWidth + gap) / placeCount_;
    auto card = ByName(static_cast<Node*>(para_.page)).node(para_.card);
    AM::setSize(card, 3, {1, 0});
    AM::setPos(card, {0.5, 0});
    for (int i = 0; i < placeCount_; ++i) {
        nodeAt(i)->setPosition({para_.left + (i + 0.5) * step_, nodeAt(i)->position().y});
        auto line = nodeAt(i)->child("line");
        // Half a step from the place's middle, which is halfway to the next one.
        line->setPosition({(nodeAt(i)->width() + step_) / 2, line->position().y});
    }
}

CheckedPtr<Node> ProfileStrip::nodeAt(int index) const {
    return ByName(static_cast<Node*>(para_.page)).node(para_.placePrefix + std::to_string(index + 1));
}

void ProfileStrip::show(int count, const std::function<void(Node* place, int index)>& fill) const {
    for (int i = 0; i < placeCount_; ++i) {
        const bool isUsed = i < count;
        nodeAt(i)->setVisible(isUsed);
        nodeAt(i)->child("line")->setVisible(isUsed && i + 1 < std::min(count, placeCount_));
        if (isUsed) fill(nodeAt(i), i);
    }
}
