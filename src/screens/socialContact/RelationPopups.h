#pragma once
// The popups of the relations tab.

#include <functional>
#include <vector>

#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/windows/BaseGame.h"
#include "src/screens/socialContact/RelationKinds.h"

// Lists what other players have asked for: to begin a relation with this player, or to end one.
class ApplyPanel : public BaseGame {
public:
    // `onAccepted` is called when the player has accepted a request, even if the popup has been closed since.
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
    bool built_[2]{};  // whether the list shows its rows; they stay as they are until the player has answered one
};

// Lets the player choose which relation to offer to a friend. Each kind costs tokens. The player can pay for missing
// ones.
class BuildPanel : public BaseGame {
public:
    // `onApplied` is called when the request has been sent, even if the popup has been closed since.
    BuildPanel(std::string accid, std::string nickname, std::function<void(int kind)> onApplied)
        : accid_(std::move(accid)), nickname_(std::move(nickname)), onApplied_(std::move(onApplied)) {}
    void onEnter() override;

private:
    struct Offer {
        explicit Offer(const Json& row);
        int kind;
        int64_t item, num, owned;  // the token's id, how many are needed, and how many the player owns
        double price;              // of one missing token
        int costType;
        int64_t count, maxCount;  // relations of this kind: how many the player has, and may have
    };
    void show();
    void choose(int index);
    void send();
    void apply(const Offer& offer, Node* box);

    std::string accid_, nickname_;
    std::function<void(int kind)> onApplied_;
    std::vector<Offer> offers_;
    int chosen_ = 0;  // from 1; 0: none
};

// Shows that a gift has raised the level of a relation. Closes by itself.
class UpRelationLevel : public BaseGame {
public:
    UpRelationLevel(Relation before, Relation current) : before_(std::move(before)), current_(std::move(current)) {}
    void onEnter() override;

private:
    void fill();
    void run();
    Relation before_, current_;
    int percent_ = 0;  // that the bar shows
};

// Asks whether the player wants to pay diamonds. Each button closes the box and calls its function.
struct ForceTip {
    double payNum = 0;
    bool showClose = false;
    std::function<void()> func, func2, func3;  // called by the buttons to confirm, to cancel and to close
    std::string cofirmText, cancelText;
};
class forceTipPanel : public BaseGame {
public:
    explicit forceTipPanel(ForceTip tip) : tip_(std::move(tip)) {}
    void onEnter() override;

private:
    ForceTip tip_;
};
