/*
 * Keeps the one of the layout's three tips that fits the notice and removes the others, then
 * either waits for a tap on the button, for a removed player, or plays the tip as a toast.
 */
#include "src/screens/group/GroupTipPanel.h"

#include "src/base/hub/TagMg.h"
#include "src/base/texts/Languages.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/KeyNavigation.h"
#include "src/parts/windows/Panels.h"

namespace {
enum Kind { message = 1, refusal, removed };
constexpr double kFloatSeconds = 3, kFadeDelay = 1.4;

Panels::Entry entry("GroupTipPanel", [](const Json& notice) { return make<GroupTipPanel>(notice); });
}  // namespace

void GroupTipPanel::onEnter() {
    load("group/csb/groupTipPanel.csb");
    // Clamping guarantees that one tip remains: a type of 0 counts as 1, and 7 counts as 3.
    const int kind = std::clamp(int(notice_["type"].integer()), int(message), int(removed));
    for (int other : {message, refusal, removed}) {
        if (other != kind) node("tip_" + std::to_string(other))->remove();
    }
    if (kind == removed) {
        AM::nodeAction(node("tip_3"));
        node("Button_know")->setTag(KeyNavigation::dismissButton);
        return onTap("Button_know", [this] { close(); });
    }
    // Only the window for a removed player, which has returned above, keeps this node.
    node("touch")->remove();
    const std::string text =
        kind == message ? notice_["tip"].text() : notice_["nickName"].text() + LG::cancelInviteWithTip;
    AM::setGlobalOrder(this, TM::tier::tip);  // above an open invitation, as other toasts
    TipMg::playToast(this, node("tip_" + std::to_string(kind)), text, kFloatSeconds, kFadeDelay);
}
