/*
 * Sets the bar at once or by an eased change, and keeps the node "head" at the end of the filled
 * part.
 */
#include "src/screens/login/FoodBar.h"

#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"

void showFoodProgress(Bar* bar, double percent, double seconds) {
    if (!bar) return;
    auto show = [bar](double now) {
        bar->setPercent(now);
        if (Node* head = bar->child("head")) head->setX(bar->width() * bar->percent() / 100);
    };
    // A change that is still running would go on overwriting the new value.
    bar->stopActions();
    if (seconds > 0) bar->run(Act::ease(Ease::out2, Act::change(seconds, bar->percent(), percent, show)));
    else show(percent);
}
