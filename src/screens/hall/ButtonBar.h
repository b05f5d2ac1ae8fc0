#pragma once
// The bar of entrances at the lower right of the hall: copies of one button, ordered by tag, as wide as what is shown.

#include "engine/scene/Node.h"

class ButtonBar {
public:
    enum Tag : int { family = 1, socialContact, soulSnake, rank, activeCenter, manghe, midAutumnFestival, day7Btn };

    void build(Node* background);  // which holds the sample, `BtnBase`
    Node* addRBBtn(int tag, bool visible = true);
    Node* getRBBtnBytag(int tag) const;  // null: the last two tags have no button
    void setRBBtnVisible(int tag, bool visible);
    void setRBBtnRedPoingVisible(int tag, bool visible);
    void resortRBBtns();
    const std::vector<Node*>& buttons() const { return buttons_; }

private:
    Node *background_ = nullptr, *sample_ = nullptr;
    std::vector<Node*> buttons_;
};
