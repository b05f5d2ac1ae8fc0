// Asks whether to leave the team. Decides `true` to leave it.

#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
class GroupExitPanel : public BaseGame {
public:
    void onEnter() override {
        load("group/csb/groupExit.csb");
        AM::nodeAction(node("bg"));
        for (const auto& [button, leaves] : {std::pair{"btn_ok", true}, {"btn_cancel", false}, {"btn_close", false}}) {
            onTap(button, [this, leaves = leaves] { leaves ? decide(true) : decide(); });
        }
    }
};

Panels::Entry entry("GroupExitPanel", [](const Json&) { return make<GroupExitPanel>(); });
}  // namespace
