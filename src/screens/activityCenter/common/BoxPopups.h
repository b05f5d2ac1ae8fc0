#pragma once
// Pop-ups of the space-time boxes: the contents of a box, the purchase of keys for diamonds, and the question before a
// payment. Their callbacks run before they close.

#include <functional>
#include <vector>

#include "src/features/rewards/RewardPanel.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/parts/windows/BaseGame.h"

struct Item;
// Returns the items in a chest or a pack. If its table row also has chances, they are left out.
std::vector<AM::ItemCount> contentsOf(const Item& box);

// Shows the contents of a box.
class BoxItemPanel : public BaseGame {
public:
    struct Para {
        std::vector<RewardRow> content;
        std::function<void()> okFun, closeFun;
    };
    explicit BoxItemPanel(Para para) : para_(std::move(para)) { setName("commonBoxItemPanel"); }
    void onEnter() override;

private:
    Para para_;
};

// Keys for sale.
struct KeyOffer {
    int64_t item = 1, owned = 1;
    std::string price = "100";  // of one unit, in diamonds or yuan
    int64_t keysPerUnit = 1;
    std::function<void()> onShown, onClosed;
};

// Sells any number of keys for diamonds.
class CurrencyExchangePanel : public BaseGame {
public:
    explicit CurrencyExchangePanel(KeyOffer offer) : offer_(std::move(offer)) {
        setName("commonCurrencyExchangePanel");
    }
    void onEnter() override;
    void setOwnedCount(int64_t count);

private:
    void showCost(int count);
    void exchange();
    KeyOffer offer_;
    CountStepper count_;
};

// Asks whether to buy keys for money.
class PayPanel : public BaseGame {
public:
    PayPanel(KeyOffer offer, std::function<void()> buyFun) : offer_(std::move(offer)), buyFun_(std::move(buyFun)) {
        setName("commonPay");
    }
    void onEnter() override;

private:
    KeyOffer offer_;
    std::function<void()> buyFun_;
};
