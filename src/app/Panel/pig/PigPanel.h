#pragma once
// The board of the food farm. Its windows, guides and effects stand in `popPanel`.

#include "src/app/PanelTools/BaseGame.h"

class PigPanel : public BaseGame {
public:
    Node* popPanel() const { return popPanel_; }
    Node* moneyIcon() const { return moneyIcon_; }  // where coins fly to
    Node* foodMoneyIcon() const { return foodMoneyIcon_; }

private:
    Node *popPanel_ = nullptr, *moneyIcon_ = nullptr, *foodMoneyIcon_ = nullptr;
};
