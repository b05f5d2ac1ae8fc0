#pragma once
// The base class of the posters that the hall shows for an event or a draw. One button of a poster leads to the event,
// another closes the poster, and the hall then opens its next pop-up.

#include "src/parts/windows/BaseGame.h"

class EventPoster : public BaseGame {
protected:
    explicit EventPoster(const char* name, int page = 0,  // the poster's page in analytics; 0: none
                         BackKey backKey = BackKey::ignored);
    // Shows a poster with the usual layout: `btn_go` is in `bg`, `btn_close` in the screen's corner. `go` opens the
    // event. With `tracksClick`, analytics counts the taps on `btn_go`.
    void show(const char* layout, std::function<void()> go, bool tracksClick = true);
    // For other layouts, call the next three functions instead.
    void showWindow(const std::string& layout, const char* window);
    void wireGoButton(const char* button, std::function<void()> go, bool tracksClick = true);
    void wireCloseButton(const char* button);

    // Returns a function that opens an event's page in the activity centre.
    static std::function<void()> activityPageOpener(int actType);

private:
    void track(const std::string& action) const;
    int page_;
};
