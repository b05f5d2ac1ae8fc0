#pragma once
// The themed skins' wheel: a paper umbrella, each of its panels a prize. The server keeps the prizes in an order, and each
// draw brings the next one, until all are won. Draws cost event coins, which two pop-ups sell.

#include <vector>

#include "src/screens/activityCenter/ActPage.h"

struct WheelPrize {
    explicit WheelPrize(const Json& row)
        : place(int(row["idx"].integer())),
          id(row["id"].integer()),
          name(row["name"].text()),
          rare(row["rare"].flag()),
          coins(row["coin_cost"].integer()) {}
    int place;  // round the wheel
    int64_t id;
    std::string name;
    bool rare;
    int64_t coins;
};

// What the page and its pop-ups share, and change as the player buys.
struct WheelState {
    bool known = false;
    std::vector<WheelPrize> prizes;  // in the order in which they are won
    int won = 0;
    int64_t coins = 0;
    int64_t coinsASwap = 0, diamondsASwap = 0, swaps = 0, mostSwaps = 0;
    Json packs;
    bool allWon() const { return won >= int(prizes.size()); }
};

class NiChangTurntable : public ActPage {
public:
    using ActPage::ActPage;
    void onEnter() override;
    void onExit() override;
    bool blank() override { return !state.known; }
    void reload() override { request(); }
    void request(std::function<void()> then = {});

    WheelState state;
    void showCoins();
    void setRedHide();  // today's free coins are taken
    using ActPage::activityId;

private:
    void showWheel();
    void showSkin();
    void drawLot();
    void turn(int place, std::function<void()> stopped);
    void tellWinners(const Json& list, int index);
    void openSwap();
    void openPacks();
    void openRules();

    bool turning_ = false;
};

Ref<BaseGame> wheelSwap(NiChangTurntable* page);   // diamonds become event coins
Ref<BaseGame> wheelPacks(NiChangTurntable* page);  // free coins once a day, and packs
