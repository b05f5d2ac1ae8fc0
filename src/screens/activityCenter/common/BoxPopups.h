#pragma once
// What the page of the key-exchange boxes opens: what a box holds, how many keys, and the question before a payment. Each
// closes with any of its buttons, after it has told.

#include <functional>
#include <vector>

#include "src/features/rewards/RewardPanel.h"
#include "src/parts/goods/ItemTexts.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/parts/windows/BaseGame.h"

struct Item;
// What a chest or a pack holds. Its table row may name a chance for each, too.
std::vector<AM::ItemCount> contentsOf(const Item& box);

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

// So many of an item for so much each.
struct KeyOffer {
    int64_t item = 1, own = 1;
    std::string price = "100";  // of one unit: diamonds, or yuan
    int64_t each = 1;           // items in a unit
    std::function<void()> onShown, onClosed;
};

class CurrencyExchangePanel : public BaseGame {
public:
    explicit CurrencyExchangePanel(KeyOffer offer) : offer_(std::move(offer)) {
        setName("commonCurrencyExchangePanel");
    }
    void onEnter() override;
    void setOwnedCount(int64_t count);  // as the page has it

private:
    void showCost(int count);
    void exchange();
    KeyOffer offer_;
    CountStepper count_;
};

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
