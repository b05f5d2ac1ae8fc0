/*
 * Slides a loading bar to a new percentage, with its head riding on the end of the filling.
 */
#include "src/app/Panel/login/FoodBar.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"

void eatUpTo(Bar* bar, double percent) {
    constexpr double kBite = 0.2;
    if (!bar) return;
    // A newer value takes over from where the bar stands now.
    bar->stopActions();
    bar->run(Act::ease(Ease::out2, Act::change(kBite, bar->percent(), percent, [bar](double now) {
                           bar->setPercent(now);
                           // A bar 400 wide at 25 percent has its head at 100.
                           if (Node* head = bar->child("head")) head->setX(bar->width() * bar->percent() / 100);
                       })));
}
