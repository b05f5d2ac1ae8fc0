// The festival's poster, which the hall shows once a day during the event. The hall opens its next pop-up after it has
// closed.

#include "engine/scene/Action.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/User.h"
#include "src/screens/hall/EventPoster.h"

namespace {
constexpr int kPage = 1521001;
constexpr double kBobSeconds = 1.6, kBobDistance = 12;

class MoonNoticePanel : public EventPoster {
public:
    MoonNoticePanel() : EventPoster("MoonNoticePanel", kPage) {}

    void onEnter() override {
        AM::saveLocalData("moonActPopup_" + PD::user.accid, "1");
        show("moonActivity/moonNoticePanel.csb", [] { Panels::open("MoonActivityPanel"); });
        node("bg/rabbit")
            ->run(Act::forever(
                Act::sequence({Act::ease(Ease::sineInOut, Act::moveBy(kBobSeconds, {0, kBobDistance})),
                               Act::ease(Ease::sineInOut, Act::moveBy(kBobSeconds, {0, -kBobDistance}))})));
    }
};

Panels::Entry entry("MoonNoticePanel", [](const Json&) { return make<MoonNoticePanel>(); });
}  // namespace
