// A poster of the activity centre over the hall: what can be won there now.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ScrollGrid.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Given.h"
#include "src/screens/hall/EventPoster.h"

namespace {
constexpr int kColumns = 5;
// The distances between neighbouring cells, across and down.
constexpr Vec2 kStep{156, 170};
constexpr double kFirst = 93, kIconScale = 0.9;

// onEnter does all the work: it fills a grid with the prizes of PD::actShow_props, tells the
// server that the poster is shown, and wires the button that leads to the activity centre.
class ActNoticePanel : public EventPoster {
public:
    ActNoticePanel() : EventPoster("ActNoticePanel") {}
    void onEnter() override {
        showWindow("actCenter/actNoticePanel.csb", "root");
        AM::addSpine(node("Node_eff1"), "spine/actCenter/fulihaoli_tankuang", {.pos = Vec2{}});
        AM::addSpine(node("Button_goto/glint"), "spine/actCenter/fulihaoli_anniu", {.pos = Vec2{}});
        const std::vector<int64_t> prizes = PD::given::itemIds(PD::actShow_props);
        // The callback refers to the local list of prizes, so all cells must be filled before
        // onEnter returns. The cell is detached first because it serves as the template of the
        // grid.
        fillGrid(node<ScrollView>("Scroll_prop"), node("item")->detach(), int(prizes.size()),
                 {.columns = kColumns, .step = kStep, .left = kFirst, .centred = true},
                 [this, &prizes](Node* cell, int index) { show(ByName(cell), prizes[size_t(index)]); });
        // Runs in the background without an animation. The callback uses nothing of the poster, so
        // it doesn't matter if that has been closed by then.
        Machine::requestMsg("show_act_popup", {},
                            [](const Reply& reply) {
                                if (!reply.ok()) TipMg::showTip(reply.message());
                            },
                            {.withAnimi = false});
        wireCloseButton("close");
        onTap("Button_goto", [this] {
            // The poster stays if the centre can't be opened.
            if (Panels::open("ActCenterPanel")) close();
        });
    }

private:
    void show(const ByName& cell, int64_t prize) {
        // A prize without an icon keeps its cell, with an empty name and both pictures hidden, and
        // can still be tapped for details.
        const auto icon = AM::getItemIcon(prize);
        cell.setVisible("quality", icon.has_value());
        cell.setVisible("icon", icon.has_value());
        cell.setText("name", icon ? AM::plainName(icon->item->itemName) : "");
        if (icon) {
            cell.setPicture("quality", icon->itemBg);
            AM::showItemIcon(cell.node<Image>("icon"), *icon, kIconScale);
        }
        cell.onTap(
            "touch", [this, prize] { AM::awardDetails(this, prize); }, 0.5);
    }
};

// Makes the poster available to Panels under this name.
Panels::Entry entry("ActNoticePanel", [](const Json&) { return make<ActNoticePanel>(); });
}  // namespace
