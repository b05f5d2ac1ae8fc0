#pragma once
// Shows the sweets from a box of the cute snakes' event, or from one of its tasks. They drop in one after the other.
// The player can open the next boxes from here.

#include <functional>

#include "src/parts/windows/BaseGame.h"

namespace Sweets {
enum Opening { none, one, ten };  // how many boxes to open at once
int countOf(Opening opening);
// Fills a cell with one of the event's props: icon, frame, name and count.
void show(const ByName& cell, int64_t prop, const Json& num);
void setIcon(Image* image, int64_t prop);
}  // namespace Sweets

struct MengsheAwardPara {
    Json props;
    Sweets::Opening again = Sweets::none;  // offered to the player; if fewer than ten boxes are left, a single one
    int64_t left = 0, cost = 0;            // boxes left, and diamonds for one
    std::function<void(Sweets::Opening next)> onAnswered;
};

class MengsheAward : public BaseGame {
public:
    explicit MengsheAward(MengsheAwardPara para);
    void onEnter() override;

private:
    void answer(Sweets::Opening next);
    void drop(int index);
    MengsheAwardPara para_;
};
