/*
 * Gives event posters their common course: show reports the display, loads the layout and wires
 * both buttons. Closing is reported and brings the next pop-up, while the other button runs go
 * after the close and is reported only if counted.
 */
#include "src/app/Panel/activityCenter/EventPoster.h"

#include "src/app/Player/FuncLocks.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"

EventPoster::EventPoster(const char* name, int page, BackKey backKey) : BaseGame(backKey), page_(page) {
    setName(name);
}

void EventPoster::show(const char* layout, std::function<void()> go, bool counted) {
    Machine::pageDot(page_, GPD::TYPE_SHOW);
    load(layout);
    AM::setPos(node("btn_close"), {1, 1});
    AM::nodeAction(node("bg"));
    AM::setNodeBubbling(node("bg/btn_go"));
    onTap("btn_close", [this] {
        Machine::pageDot(page_, GPD::TYPE_CLOSE);
        close();
        AM::showNextPop();
    });
    onTap("bg/btn_go", [this, go = std::move(go), counted] {
        if (counted) Machine::pageDot(page_, GPD::TYPE_CLICK);
        closeAfter(go);
    });
}

std::function<void()> EventPoster::toPage(int actType) {
    // Captures just the number, so the function can run after its poster has gone.
    return [actType] { Panels::open("ActCenterPanel", {{"selType", actType}}); };
}
