// Leave the team? The answer goes to the room.

#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/Panels.h"

namespace {
// Turns three buttons into two answers: btn_ok passes true to decide, while btn_cancel and
// btn_close both call it with no argument, so closing the window equals cancelling.
class GroupExitPanel : public BaseGame {
public:
    void onEnter() override {
        load("group/csb/groupExit.csb");
        AM::nodeAction(node("bg"));
        for (const auto& [button, leaves] : {std::pair{"btn_ok", true}, {"btn_cancel", false}, {"btn_close", false}}) {
            // leaves is copied into each handler, since the loop variable is gone by the time of a
            // tap.
            onTap(button, [this, leaves = leaves] { leaves ? decide(true) : decide(); });
        }
    }
};

Panels::Entry entry("GroupExitPanel", [](const Json&) { return make<GroupExitPanel>(); });
}  // namespace
