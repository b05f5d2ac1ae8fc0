// The rules of ranked teams: four pages side by side, which the player turns by swiping.

#include "engine/input/Touch.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kPage = 1130005, kPages = 4;
constexpr double kMinSwipe = 200, kSlideSeconds = 0.1;

class MatchRule : public BaseGame {
public:
    void onEnter() override {
        load("group/csb/matchRule.csb");
        AM::nodeAction(view(), 4);
        trackVisit(kPage);
        placePages(0, 0);
        markCurrentPage();
        // Dragging moves the pages along with the finger, without animation. Each phase other than
        // began and moved ends the swipe, so a cancelled touch also brings the pages back into
        // place.
        node("pages")->onTouch([this](TouchPhase phase, const Touch& touch) {
            const double dx = touch.point.x - touch.start.x;
            if (phase == TouchPhase::moved) placePages(dx, 0);
            else if (phase != TouchPhase::began) turn(dx);
        });
    }

private:
    void placePages(double shift, double seconds) {
        const double width = node("pages")->width();
        for (int i = 0; i < kPages; ++i) {
            auto page = node("page_" + std::to_string(i + 1));
            // Puts the current page in the middle. With a width of 1000 and page_ 1, the pages lie
            // at -500, 500, 1500 and 2500, plus the shift.
            const Vec2 to{(i - page_ + 0.5) * width + shift, page->y()};
            // A slide that is still running would otherwise keep moving the page against the new
            // position.
            page->stopActions();
            if (seconds > 0) page->run(Act::moveTo(seconds, to));
            else page->setPosition(to);
        }
    }
    // Swiping right goes back. From page 0, a dx of -250 leads to page 1, while 250 would lead to
    // -1, so page_ stays and the pages slide back. Exactly 200 isn't enough.
    void turn(double dx) {
        const int to = page_ + (dx > 0 ? -1 : 1);
        if (std::abs(dx) > kMinSwipe && to >= 0 && to < kPages) page_ = to;
        markCurrentPage();
        placePages(0, kSlideSeconds);
    }
    void markCurrentPage() {
        for (int i = 0; i < kPages; ++i)
            setPicture("bar_" + std::to_string(i + 1), i == page_ ? "group/rule/zise.png" : "group/rule/lanse.png");
    }

    int page_ = 0;
};

Panels::Entry entry("MatchRule", [](const Json&) { return make<MatchRule>(); });
}  // namespace
