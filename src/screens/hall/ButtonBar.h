#pragma once
// The bar of entrances at the lower right of the hall: copies of one button, ordered by tag.

#include "engine/scene/Node.h"

class ButtonBar {
public:
    enum Tag : int { family = 1, socialContact, soulSnake, rank, activeCenter, manghe, midAutumnFestival, day7Btn };

    void build(Node* background);                  // `background` contains the sample button `BtnBase`
    Node* addRBBtn(int tag, bool visible = true);  // null if there is no sample
    Node* getRBBtnBytag(int tag) const;            // null if there is no such button; the last two tags have none
    void setRBBtnVisible(int tag, bool visible);
    void setRBBtnRedPoingVisible(int tag, bool visible);
    void resortRBBtns();
    const std::vector<Node*>& buttons() const { return buttons_; }

private:
    Node *background_ = nullptr, *sample_ = nullptr;
    std::vector<Node*> buttons_;
};
