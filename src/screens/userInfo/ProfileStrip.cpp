#include "src/screens/userInfo/ProfileStrip.h"

#include <algorithm>

#include "src/parts/widgets/Layout.h"

void ProfileStrip::build(Para para) {
    para_ = std::move(para);
    const double gap = AM::getGapSize().width;
    places_ = std::min(para_.most, para_.fewest + int(2 * gap / para_.moreEvery));
    step_ = (para_.room + gap) / places_;
    auto card = ByName(static_cast<Node*>(para_.page)).node(para_.card);
    AM::setSize(card, 3, {1, 0});
    AM::setPos(card, {0.5, 0});
    for (int i = 0; i < places_; ++i) {
        place(i)->setPosition({para_.left + (i + 0.5) * step_, place(i)->position().y});
        auto line = place(i)->child("line");
        line->setPosition({(place(i)->width() + step_) / 2, line->position().y});
    }
}

Found<Node> ProfileStrip::place(int index) const {
    return ByName(static_cast<Node*>(para_.page)).node(para_.place + std::to_string(index + 1));
}

void ProfileStrip::show(int count, const std::function<void(Node* place, int index)>& fill) const {
    for (int i = 0; i < places_; ++i) {
        const bool there = i < count;
        place(i)->setVisible(there);
        place(i)->child("line")->setVisible(there && i + 1 < std::min(count, places_));
        if (there) fill(place(i), i);
    }
}
