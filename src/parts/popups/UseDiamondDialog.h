#pragma once
// A dialog that asks before diamonds are spent. The player can tick a box, and is then not asked again that day.
// `UseDiamond::ask` remembers the choice; the dialog alone doesn't.

#include "src/parts/windows/BaseGame.h"

struct UseDiamondPara {
    bool isSelect = false;  // whether the box is ticked at first
    double price = 0;       // in diamonds, if known: a player who has fewer can only go to the shop
    std::function<void(bool ticked)> func;
    std::function<void()> funcClose;
};

class UseDiamondDialog : public BaseGame {
public:
    UseDiamondDialog(std::string markup, UseDiamondPara para) : markup_(std::move(markup)), para_(std::move(para)) {
        setName("UseDiamondDialog");
    }
    void onEnter() override;

private:
    std::string markup_;
    UseDiamondPara para_;
};

namespace UseDiamond {
// Asks the player, and calls `pay` if he agrees. Calls `pay` at once if he has ticked the box for this purpose today.
// `key` names the purpose in the device's storage.
void ask(const std::string& key, const std::string& markup, std::function<void()> pay, double price = 0);
// The same. Also calls `report` for analytics, with "show", "click" (the player agreed) or "close".
void ask(const std::string& key, const std::string& markup, std::function<void()> pay, double price,
         std::function<void(const std::string& event)> report);
}  // namespace UseDiamond
