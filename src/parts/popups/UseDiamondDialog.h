#pragma once
// Asks before diamonds are spent, with a box for not being asked again that day. The dialog itself remembers nothing;
// `UseDiamond::ask` does, for one purpose of one account.

#include "src/parts/windows/BaseGame.h"

struct UseDiamondPara {
    bool isSelect = false;  // the box is ticked at first
    double price = 0;       // where it is known: who has less is shown the way to the shop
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
// `pay` runs once the player has agreed, or at once on the rest of a day for which the box was ticked. `key` names the
// purpose in the device's storage.
void ask(const std::string& key, const std::string& markup, std::function<void()> pay, double price = 0);
// The same, and who counts it hears that the question was "show"n, "click"ed or "close"d.
void ask(const std::string& key, const std::string& markup, std::function<void()> pay, double price,
         std::function<void(const std::string& what)> counts);
}  // namespace UseDiamond
