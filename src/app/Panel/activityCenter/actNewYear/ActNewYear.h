#pragma once
// The new-year event: each draw is a firework over the lake. Green gems pay for it, and four-leaf clovers fall out of it,
// which its market takes.

#include "src/app/Panel/activityCenter/ActPage.h"

// As the server tells it. The page's pop-ups share it and change its counts.
struct NewYearState {
    enum : int { gem = 56, clover = 57 };
    bool known = false;
    int64_t gems = 0, clovers = 0;
    bool freeTaken = false;
    int64_t one = 0, ten = 0;  // draws, in gems
    Json all;                  // the rest of it

    const Json& rules() const { return all["actConf"]["actParam"]; }
    void gain(const Json& props);  // of a reward: gems and clovers are counted here, and told to whoever shows them
};

class ActNewYear : public ActPage {
public:
    explicit ActNewYear(const Json& para) : ActPage(para, BackKey::asksToExit) {}
    void onEnter() override;
    void onExit() override;

    NewYearState state;
    void freeIsTaken();
    using ActPage::activityId;

private:
    void request();
    void show();
    void showDots();
    void draw(int count);
    void light(int count, std::function<void()> seen);
    void openGifts();
};

Ref<BaseGame> newYearMarket(ActNewYear* page);
Ref<BaseGame> newYearGifts(ActNewYear* page);

// Prizes in lanterns, as the page and its poster show them: ids and, if any, names, separated by commas.
void showLanterns(Node* place, const std::string& ids, const std::string& names, Node* details);
