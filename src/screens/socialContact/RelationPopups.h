#pragma once
// The popups of the relations tab.

#include <functional>
#include <vector>

#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/windows/BaseGame.h"
#include "src/screens/socialContact/RelationKinds.h"

// Lists requests of other players to begin or end a relation.
class ApplyPanel : public BaseGame {
public:
    // `onAccepted` is called even if the popup has closed since.
    explicit ApplyPanel(std::function<void()> onAccepted) : onAccepted_(std::move(onAccepted)) {}
    void onEnter() override;

private:
    void setSelectTag(int tab);
    void fill(int tab);
    void showRequest(ListCell& cell, int tab, const Json& record);
    void answer(int tab, const std::string& accid, int type, Node* button);

    std::function<void()> onAccepted_;
    int tab_ = 0;
    TabRow tabs_;
    ListOf<Json> lists_[2];
    bool built_[2]{};  // whether the list is filled; it stays as it is until the player answers a request
};

// Lets the player choose which relation to offer a friend. It costs tokens. Missing tokens can be bought for gold or
// diamonds.
class BuildPanel : public BaseGame {
public:
    // `onApplied` is called even if the popup has closed since.
    BuildPanel(std::string accid, std::string nickname, std::function<void(int kind)> onApplied)
        : accid_(std::move(accid)), nickname_(std::move(nickname)), onApplied_(std::move(onApplied)) {}
    void onEnter() override;

private:
    struct Offer {
        explicit Offer(const Json& row);
        int kind;
        int64_t item, num, owned;  // item: the token; num: how many are needed
        double price;              // of one missing token
        int costType;
        int64_t count, maxCount;  // how many relations of this kind the player has, and may have
    };
    void show();
    void choose(int index);
    void send();
    void apply(const Offer& offer, Node* paymentBox);

    std::string accid_, nickname_;
    std::function<void(int kind)> onApplied_;
    std::vector<Offer> offers_;
    int chosen_ = 0;  // from 1; 0: none
};

// Shows the new level of a relation after a gift. Closes by itself.
class UpRelationLevel : public BaseGame {
public:
    UpRelationLevel(Relation before, Relation current) : before_(std::move(before)), current_(std::move(current)) {}
    void onEnter() override;

private:
    void fill();
    void run();
    Relation before_, current_;
    int percent_ = 0;  // shown by the bar
};

// Asks whether to pay diamonds. Each button closes the box and calls its function.
struct ForceTip {
    double payNum = 0;
    bool showClose = false;
    std::function<void()> func, func2, func3;  // confirm, cancel, close
    std::string cofirmText, cancelText;
};
class forceTipPanel : public BaseGame {
public:
    explicit forceTipPanel(ForceTip tip) : tip_(std::move(tip)) {}
    void onEnter() override;

private:
    ForceTip tip_;
};
