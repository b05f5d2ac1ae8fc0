#pragma once
// What a box of the cute snakes' event held, or what a task brought: sweets, which drop in one after the other. From here
// the next box can be opened.

#include <functional>

#include "src/parts/windows/BaseGame.h"

namespace Sweets {
enum Opening { none, one, ten };
int countOf(Opening opening);
void show(const ByName& cell, int64_t prop,
          const Json& num);  // icon, frame, name and count of one of the event's props
void setIcon(Image* image, int64_t prop);
}  // namespace Sweets

struct MengsheAwardPara {
    Json props;
    Sweets::Opening again = Sweets::none;  // offered, if so many are left
    int64_t left = 0, cost = 0;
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
