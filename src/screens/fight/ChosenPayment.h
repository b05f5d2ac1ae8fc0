#pragma once
// A revive offer in which the game says what pays: cards, while there are enough of them, else diamonds.

#include "src/parts/bag/Bag.h"
#include "src/player/User.h"
#include "src/screens/fight/RevivePanel.h"

class ChosenPayment : public RevivePanel {
public:
    using RevivePanel::RevivePanel;

protected:
    enum Means : int { cards, diamonds };
    virtual int cardsHeld(int total) const { return total; }

    bool canPayByCard(int held) const override { return cardsHeld(held) >= price(); }
    Json paymentParams() override {
        byCard_ = canPayByCard(BD::GetReviveCardInfo().total);
        return {{"type", int(byCard_ ? cards : diamonds)}};
    }
    ReviveType applyPayment(const Json& data) override {
        if (byCard_) {
            spendCards(data["resurrectionProp"].number());
            row_.cost.data.set("propNum", data["nextResurrectionProp"].number());
            return byCards;
        }
        PD::setDiamond(-data["spend"].number(), true);
        row_.cost.data.set("spend", data["nextSpend"].number());
        return byDiamonds;
    }

private:
    int price() const { return std::max(1, int(row_.cost.data["propNum"].integer())); }
    bool byCard_ = false;
};
