// Invites the player to follow the official account in the messenger. The hall shows the reward afterwards.

#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/start/Switches.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Phone.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"

namespace {
// Shared by the tracking calls below, so that showing, clicks and closing count for the same page.
constexpr int kPage = 1540001;

class ConcernWXPanel : public BaseGame {
public:
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("concernWX/concernWXPanel.csb");
        AM::nodeAction(node("bg"));
        // The two nodes exclude each other. The state is read once, so a reward received while the
        // window is open shows up at the next opening.
        setVisible("waits", !PD::concernWXData.isReceive);
        setVisible("received", PD::concernWXData.isReceive);
        onTap("copyBtn", [] {
            // The last argument tells the two buttons apart: "2" for copying, "1" for going to the
            // messenger.
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "2");
            AM::copyToClipBoard(LG::copyGZHName);
        });
        onTap("gotoBtn", [] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, "1");
            // The reply callback is empty, so the window shows no result of this request and stays
            // open.
            Machine::requestMsg("toWX", {}, {}, {.withAnimi = false});
        });
        onTap("close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            close();
        });
    }
};

Panels::Entry entry("ConcernWXPanel", [](const Json&) { return make<ConcernWXPanel>(); });
}  // namespace
