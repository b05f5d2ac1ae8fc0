#pragma once
// Base class of the revive offers in which the game chooses how to pay: with revive cards if the player has enough of
// them, otherwise with diamonds.

#include "src/parts/bag/Bag.h"
#include "src/player/User.h"
#include "src/screens/fight/RevivePanel.h"

class ChosenPayment : public RevivePanel {
public:
    using RevivePanel::RevivePanel;

protected:
    enum Means : int { cards, diamonds };
    // Returns how many revive cards the player can pay with. `total` includes cards that expire.
    virtual int usableCards(int total) const { return total; }

    bool canPayByCard(int totalCards) const override { return usableCards(totalCards) >= price(); }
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
