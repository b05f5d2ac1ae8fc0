#pragma once
// What a blind box held: it springs open, and the prizes are dealt card by card. A skin gets its showcase at once.

#include <functional>
#include <optional>

#include "src/parts/windows/BaseGame.h"
#include "src/screens/manghe/BlindBox.h"

struct DrawnBox {
    Json won;                   // as the draw's answer has it
    BlindBox::Price nextPrice;  // what as many draws cost now
    int draws = 1;
    std::function<void(bool again)> left;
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
    void showPrize(Node* place, const Item& item, const Json& prize);
    void end();
    Vec2 placeOf(int card) const;

    DrawnBox drawn_;
    std::vector<Json> prizes_;
    size_t dealt_ = 0;
    bool paused_ = false, ended_ = false, hasSkinItems_ = false;
    std::optional<double> lastStageTap_;  // when the player last tapped on the stage
    std::vector<Node*> progress_;         // towards whole skins; seen at the end
};
