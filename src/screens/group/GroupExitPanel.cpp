// Asks whether to leave the team. The decision is true if the player leaves.

#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
class GroupExitPanel : public BaseGame {
public:
    void onEnter() override {
        load("group/csb/groupExit.csb");
        AM::nodeAction(node("bg"));
        onTap("btn_ok", [this] { decide(true); });
        for (const char* button : {"btn_cancel", "btn_close"}) onTap(button, [this] { decide(); });
    }
};

Panels::Entry entry("GroupExitPanel", [](const Json&) { return make<GroupExitPanel>(); });
}  // namespace
