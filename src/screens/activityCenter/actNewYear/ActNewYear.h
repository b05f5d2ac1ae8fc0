#pragma once
// The new-year event: each draw is a firework over the lake. Green gems pay for it, and four-leaf clovers fall out of it,
// which its market takes.

#include "src/screens/activityCenter/ActPage.h"

struct NewYearPack {
    Json row;  // as it is paid for and credited
    bool free = false;
    int64_t bought = 0, limit = 1;
};

struct NewYearOffer {
    explicit NewYearOffer(const Json& row);
    int64_t id, num, cost, done, limit;
};

// As the server tells it. The page's pop-ups share it and change its counts.
struct NewYearState {
    enum : int { gem = 56, clover = 57 };
    NewYearState() = default;
    explicit NewYearState(const Json& data);
    void addProps(const Json& props);  // of a reward: gems and clovers are counted here, and told to whoever shows them

    bool loaded = false, freeClaimed = false;
    int64_t gems = 0, clovers = 0;
    int64_t singlePrice = 0, tenPrice = 0;               // draws, in gems
    int64_t swapItem = gem, swapNum = 0, swapPrice = 0;  // what diamonds buy
    std::string time, dress, prizes;                     // prizes: ids, separated by commas
    int64_t skin = 0;                                    // on the drum
    std::vector<NewYearPack> packs;                      // the free one first
    std::vector<NewYearOffer> offers;                    // of the market
};

class ActNewYear : public ActPage {
public:
    explicit ActNewYear(const Json& para) : ActPage(para, BackKey::asksToExit) {}
    void onEnter() override;
    void onExit() override;
    bool isBlank() override { return !state.loaded; }
    void reload() override { request(); }

    NewYearState state;
    void markFreeClaimed();
    void request(std::function<void()> then = {});
    using ActPage::activityId;

private:
    void show();
    void showCounts();
    void showDots();
    void drawLots(int count);
    void light(int count, std::function<void()> seen);
    void openGifts();
    bool drawing_ = false;
};

Ref<BaseGame> makeNewYearMarket(ActNewYear* page);
Ref<BaseGame> makeNewYearGifts(ActNewYear* page);

// Prizes in lanterns, as the page and its poster show them: ids and, if any, names, separated by commas.
void showLanterns(Node* place, const std::string& ids, const std::string& names, Node* details);
