#pragma once
// The wheel of the themed skins' event, drawn as a paper umbrella. The server keeps the prizes in a fixed order:
// each draw wins the next one, until the player has them all. A draw costs event coins, which two pop-ups sell.

#include <vector>

#include "src/screens/activityCenter/ActPage.h"

struct WheelPrize {
    explicit WheelPrize(const Json& row)
        : place(int(row["idx"].integer())),
          id(row["id"].integer()),
          name(row["name"].text()),
          rare(row["rare"].flag()),
          coins(row["coin_cost"].integer()) {}
    int place;  // position on the wheel
    int64_t id;
    std::string name;
    bool rare;
    int64_t coins;  // price of the draw that wins this prize
};

// The data of the wheel. The page and its pop-ups share them, and update them when the player gets or spends something.
struct WheelState {
    bool loaded = false;
    std::vector<WheelPrize> prizes;  // in the order in which they are won
    int won = 0;                     // number of prizes that the player has won
    int64_t coins = 0;
    // Diamonds for coins: the rate, and how often the player has exchanged and may exchange.
    int64_t coinsPerSwap = 0, diamondsPerSwap = 0, swaps = 0, maxSwaps = 0;
    Json packs;
    bool isAllWon() const { return won >= int(prizes.size()); }
};

class NiChangTurntable : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override;
    void onExit() override;
    bool isBlank() override { return !state.loaded; }
    void reload() override { request(); }
    void request(std::function<void()> onLoaded = {});

    WheelState state;
    void showCoins();
    void setRedHide();  // hides the red dots, because the player has claimed today's free coins
    using ActPage::activityId;

private:
    void showWheel();
    void showSkin();
    void drawLot();
    void turn(int place, std::function<void()> onStopped);
    void showWinners(const Json& list, int index);
    void openSwap();
    void openPacks();
    void openRules();

    bool turning_ = false;
};

Ref<BaseGame> makeWheelExchange(NiChangTurntable* page);  // exchanges diamonds for event coins
Ref<BaseGame> makeWheelPacks(NiChangTurntable* page);     // free coins once a day, and packs for money
