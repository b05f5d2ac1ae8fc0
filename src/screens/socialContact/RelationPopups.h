#pragma once
// What the relations tab opens above itself.

#include <functional>
#include <vector>

#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/windows/BaseGame.h"
#include "src/screens/socialContact/RelationKinds.h"

// What others have asked for: to begin a relation, or to end one.
class ApplyPanel : public BaseGame {
public:
    // `accepted` and `applied` are called although the box has closed meanwhile.
    explicit ApplyPanel(std::function<void()> accepted) : onAccepted_(std::move(accepted)) {}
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
    bool built_[2]{};  // the rows stand, and stay until one of them was answered
};

// Which relation to ask a friend for. Each kind costs a token; missing ones can be paid.
class BuildPanel : public BaseGame {
public:
    BuildPanel(std::string accid, std::string nickname, std::function<void(int kind)> applied)
        : accid_(std::move(accid)), nickname_(std::move(nickname)), onApplied_(std::move(applied)) {}
    void onEnter() override;

private:
    struct Offer {
        explicit Offer(const Json& row);
        int kind;
        int64_t item, num, owned;
        double price;  // of a missing one
        int costType;
        int64_t count, maxCount;  // relations of the kind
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

// A gift has raised the level of a relation. It goes by itself.
class UpRelationLevel : public BaseGame {
public:
    UpRelationLevel(Relation last, Relation now) : last_(std::move(last)), now_(std::move(now)) {}
    void onEnter() override;

private:
    void fill();
    void run();
    Relation last_, now_;
    int percent_ = 0;
};

// Are the diamonds worth it? Each button runs its function and takes the box away.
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
