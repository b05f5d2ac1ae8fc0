/*
 * Gives the hall's posters a common course: count the showing, load the layout, animate the window
 * and wire its two buttons. Both buttons close the poster, but only the close button asks for the
 * next pop-up; the other hands its function to closeAfter. show() does all this for the usual
 * layout, and other posters call the same steps themselves.
 */
#include "src/screens/hall/EventPoster.h"

#include "src/base/tables/GamePointData.h"
#include "src/features/modes/FuncLocks.h"
#include "src/parts/popups/Notice.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"

EventPoster::EventPoster(const char* name, int page, BackKey backKey) : BaseGame(backKey), page_(page) {
    setName(name);
}

void EventPoster::track(const std::string& action) const {
    if (page_) Machine::trackPage(page_, action);
}

void EventPoster::show(const char* layout, std::function<void()> go, bool tracksClick) {
    showWindow(layout, "bg");
    AM::setPos(node("btn_close"), {1, 1});
    AM::setNodeBubbling(node("bg/btn_go"));
    wireCloseButton("btn_close");
    wireGoButton("bg/btn_go", std::move(go), tracksClick);
}

void EventPoster::showWindow(const std::string& layout, const char* window) {
    track(GPD::TYPE_SHOW);
    // Has to come before the animation and the wiring, which look up nodes of the loaded layout.
    load(layout);
    AM::keepNoticesAbove(this);
    AM::nodeAction(node(window));
}

void EventPoster::wireGoButton(const char* button, std::function<void()> go, bool tracksClick) {
    onTap(button, [this, go = std::move(go), tracksClick] {
        if (tracksClick) track(GPD::TYPE_CLICK);
        closeAfter(go);
    });
}

void EventPoster::wireCloseButton(const char* button) {
    onTap(button, [this] {
        track(GPD::TYPE_CLOSE);
        // The poster closes before the next pop-up is requested, and nothing after this call uses
        // the poster.
        close();
        AM::showNextPop();
    });
}

std::function<void()> EventPoster::activityPageOpener(int actType) {
    return [actType] { Panels::open("ActCenterPanel", {{"selType", actType}}); };
}
