// The new-year event's poster in the hall.

#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/activityCenter/actNewYear/ActNewYear.h"
#include "src/screens/hall/EventPoster.h"

namespace {
class NewYearNoticePanel : public EventPoster {
public:
    NewYearNoticePanel() : EventPoster("NewYearNoticePanel", 1611005, BackKey::asksToExit) {}

    void onEnter() override {
        show("actCenter/actNewYear/poster.csb", activityPageOpener(ActKind::newYear), false);
        AM::fitBg(node("back"));
        // The poster opens without the event's page, so it asks for the prizes itself. ifValid
        // drops the reply if the poster has closed meanwhile.
        Machine::requestMsg("newYearInfo", {}, ifValid(this, [this](const Reply& reply) {
                                const Json& rules = reply.data()["actConf"]["actParam"];
                                // The lanterns are hidden if the request fails, and the rest of
                                // the poster still works as a way to the event.
                                setVisible("bg/lanterns", reply.ok());
                                if (reply.ok())
                                    showLanterns(node("bg/lanterns"), rules["poster"].text(),
                                                 rules["posterName"].text(), this);
                            }));
    }
};

// Built at program start, which registers the poster under its name before a window is opened by
// it.
Panels::Entry entry("NewYearNoticePanel", [](const Json&) { return make<NewYearNoticePanel>(); });
}  // namespace
