#pragma once
// A poster that the hall shows for an event: what it brings, a button that leads there, and the way past it. Its layout has a
// "bg" that drops in, with "btn_go", and "btn_close".

#include "src/app/PanelTools/BaseGame.h"

class EventPoster : public BaseGame {
protected:
    // `page`: its number in GPD. `counted`: going there is counted, too.
    EventPoster(const char* name, int page, BackKey backKey = BackKey::ignored);
    void show(const char* layout, std::function<void()> go, bool counted = true);
    // To the event's page. The hall's next window waits until the activity centre is left.
    static std::function<void()> toPage(int actType);

private:
    int page_;
};
