#pragma once
// The new-year event. Each draw costs green gems and launches a firework. The prizes include four-leaf clovers, which
// the event's market exchanges for items.

#include "src/screens/activityCenter/ActPage.h"

struct NewYearPack {
    Json row;  // the server's record, for the payment and the reward
    bool free = false;
    int64_t bought = 0, limit = 1;
};

// An item in the market.
struct NewYearOffer {
    explicit NewYearOffer(const Json& row);
    int64_t id, num, cost, done, limit;  // cost: in clovers; done, limit: exchanges today
};

// The event's data from the server. The page shares them with its pop-ups, which update the counts.
struct NewYearState {
    // Item ids.
    enum : int { gem = 56, clover = 57 };
    NewYearState() = default;
    explicit NewYearState(const Json& data);
    void addProps(const Json& props);  // counts the gems and clovers in a reward, and dispatches their events

    bool loaded = false, freeClaimed = false;
    int64_t gems = 0, clovers = 0;
    int64_t singlePrice = 0, tenPrice = 0;               // of draws, in gems
    int64_t swapItem = gem, swapNum = 0, swapPrice = 0;  // swapNum of this item cost swapPrice diamonds
    std::string time, dressValue, prizes;                // prizes: item ids, separated by commas
    int64_t skin = 0;                                    // shown on the page
    std::vector<NewYearPack> packs;                      // the free pack comes first
    std::vector<NewYearOffer> offers;                    // in the market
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
    void request(std::function<void()> onLoaded = {});
    using ActPage::activityId;

private:
    void show();
    void showCounts();
    void showDots();
    void drawLots(int count);
    void launchFireworks(int count, std::function<void()> onSeen);
    void openGifts();
    bool drawing_ = false;
};

Ref<BaseGame> makeNewYearMarket(ActNewYear* page);
Ref<BaseGame> makeNewYearGifts(ActNewYear* page);

// Shows prizes in lanterns, on the page and on its poster. `ids` and `names` are separated by commas; without a name,
// the item's own is shown. A tap opens the details of the item over `screen`.
void showLanterns(Node* host, const std::string& ids, const std::string& names, Node* screen);
