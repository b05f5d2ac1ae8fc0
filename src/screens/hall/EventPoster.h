#pragma once
// A poster that the hall shows for an event or a draw: what it brings, a button that leads there, and the way past it to the
// hall's next window.

#include "src/parts/windows/BaseGame.h"

class EventPoster : public BaseGame {
protected:
    explicit EventPoster(const char* name, int page = 0,  // page: its number in GPD
                         BackKey backKey = BackKey::ignored);
    // The usual one: its layout has a "bg" that drops in, with "btn_go", and "btn_close" in the screen's corner.
    // `counted`: going there is counted, too.
    void show(const char* layout, std::function<void()> go, bool counted = true);
    // Any other, piece by piece.
    void showWindow(const std::string& layout, const char* window);
    void wireGoButton(const char* button, std::function<void()> go, bool counted = true);
    void wireCloseButton(const char* button);

    static std::function<void()> activityPageOpener(int actType);  // of the activity centre

private:
    void count(const std::string& what) const;
    int page_;
};
