#pragma once
// The prizes from a blind box. The box springs open, and then the prizes appear one by one, each on a card. For a skin,
// a window of its own opens, and the next card waits until the player has closed it.

#include <functional>
#include <optional>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/manghe/BlindBox.h"

struct DrawnBox {
    Json won;                   // data of the draw's reply
    BlindBox::Price nextPrice;  // price of the same number of draws now
    int draws = 1;
    std::function<void(bool again)> onLeave;  // called when the player leaves; `again`: to draw as often again
};

class MangheAwardPanel : public BaseGame {
public:
    explicit MangheAwardPanel(DrawnBox drawn) : drawn_(std::move(drawn)) {}
    void onEnter() override;

private:
    void showStage();
    void orderPrizes();
    void dealNext();
    void addCard(const Json& prize);
    void showPrize(Node* slot, const Item& item, const Json& prize);
    void showButtons();
    Vec2 positionOf(int index) const;

    DrawnBox drawn_;
    std::vector<Json> prizes_;
    size_t dealt_ = 0;
    bool paused_ = false, ended_ = false, hasSkinItems_ = false;
    std::optional<double> lastStageTap_;  // when the player last tapped on the stage, outside of the buttons
    std::vector<Node*> progressBars_;     // progress towards whole skins; hidden until all cards are there
};
