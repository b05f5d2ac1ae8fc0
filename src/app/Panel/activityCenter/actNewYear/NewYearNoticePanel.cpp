// The new-year event's poster in the hall.

#include "src/app/Panel/activityCenter/actNewYear/ActNewYear.h"
#include "src/app/Player/FuncLocks.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/Panels.h"

namespace {
constexpr int kPage = 1611005;

// The poster appears at once with working buttons, and its lanterns follow when newYearInfo is
// answered. Closing it brings the next pop-up; the other button leads to the event's page instead.
class NewYearNoticePanel : public BaseGame {
public:
    NewYearNoticePanel() : BaseGame(BackKey::asksToExit) { setName("NewYearNoticePanel"); }

    void onEnter() override {
        Machine::pageDot(kPage, GPD::TYPE_SHOW);
        load("actCenter/actNewYear/poster.csb");
        AM::fitBg(node("back"));
        AM::setPos(node("btn_close"), {1, 1});
        AM::nodeAction(node("bg"));
        AM::setNodeBubbling(node("bg/btn_go"));
        onTap("btn_close", [this] {
            Machine::pageDot(kPage, GPD::TYPE_CLOSE);
            close();
            AM::showNextPop();
        });
        onTap("bg/btn_go", [this] {  // the hall's next window waits until the activity centre is left
            closeAfter([] { Panels::open("ActCenterPanel", {{"selType", ActKind::newYear}}); });
        });
        // The answer may come after the poster was closed, so the handler is tied to the panel by
        // alive.
        Machine::requestMsg("newYearInfo", {}, alive(this, [this](const Reply& reply) {
                                const Json& rules = reply.data()["actConf"]["actParam"];
                                // After a failed request the lanterns are hidden, and the rest of
                                // the poster works without them.
                                setVisible("bg/lanterns", reply.ok());
                                if (reply.ok()) showLanterns(node("bg/lanterns"), rules["poster"].text(), rules["posterName"].text(), this);
                            }));
    }
};

// Registers the poster under its name at program start, so Panels can make it although the class
// is local to this source.
Panels::Entry entry("NewYearNoticePanel", [](const Json&) { return make<NewYearNoticePanel>(); });
}  // namespace
