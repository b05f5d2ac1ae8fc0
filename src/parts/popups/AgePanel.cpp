/*
 * Adds the badge to a parent and ties its button to a request to the phone; without the layout
 * nothing is added, and without the button the badge does nothing.
 */
#include "src/parts/popups/AgePanel.h"

#include "engine/layout/Layouts.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"

void AM::addAgePanel(Node* parent) {
    Ref<Node> badge = Layouts::load("common/agePanel.csb");
    if (!badge) return;
    setScreen(badge);
    parent->addChild(badge, 1);
    auto button = getNode(badge, "Button_age");
    if (!button) return;
    setPos(button, {1, 1});
    button->onClick([] { Machine::requestMsg("openAgeBox", {}, {}, {.withAnimi = false}); });
}
