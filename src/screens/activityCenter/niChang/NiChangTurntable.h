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
    bool loaded = false;
    std::vector<WheelPrize> prizes;  // in the order in which they are won
    int won = 0;
    int64_t coins = 0;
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
    void showWinners(const Json& list, int index);
    void openSwap();
    void openPacks();
    void openRules();

    bool turning_ = false;
};

Ref<BaseGame> makeWheelExchange(NiChangTurntable* page);  // diamonds become event coins
Ref<BaseGame> makeWheelPacks(NiChangTurntable* page);     // free coins once a day, and packs
