// The loading screen before a match of the black hole. It shows the world of the match.

#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/modes/NextMatch.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/State.h"
#include "src/player/User.h"
#include "src/screens/devour/Texts.h"
#include "src/screens/skip/RoomLoadingPanel.h"

namespace GD {
Table<PlainRow> hd_maprandom("hd_maprandom");  // picture, name and description of each world, by its map
}

namespace {
constexpr double kCardDelay = 1.3, kIntroSeconds = 1.4;

// Shows the world of the match after an intro animation. If the room exists on entry, the match
// starts when the intro ends; otherwise `onRoomReady` starts it without waiting for the intro.
class SkipPanel_11 : public RoomLoadingPanel {
public:
    SkipPanel_11() : RoomLoadingPanel(fightMode_devour) {}

    void onEnter() override {
        load("skip/skip11/skip11.csb");
        AM::addSpine(node("eff"), "spine/devour/jiemian_zhuanchang", {.pos = Vec2{}, .loop = false});
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        loadRevivalCost();
        // Kept for the callback below: it decides whether the end of the intro or `onRoomReady`
        // calls `gotoFight`, so that they don't both do it.
        const bool hasRoom = ensureRoom();
        if (hasRoom) showWorld();
        // The background appears 0.1 seconds before the intro is hidden, so that it is already
        // there when the intro goes.
        after(kCardDelay, [this] { setVisible("bg", true); });
        after(kIntroSeconds, [this, hasRoom] {
            setVisible("eff", false);
            if (hasRoom) gotoFight();
        });
    }

private:
    std::string speedField() const override { return "speedAnimiPath"; }

    void onRoomReady() override {
        showWorld();
        gotoFight();
    }

    // If this fails, the match starts nevertheless.
    static void loadRevivalCost() {
        // The callback holds no pointer to the panel, so a late reply can still store its data
        // after the panel has closed.
        Machine::requestMsg("devour_resurrection_popup", {{"model", "black_hole"}}, [](const Reply& reply) {
            if (!reply.ok()) return TipMg::showTip(reply.message());
            PD::setDevourRevive(reply.data());
        });
    }

    void showWorld() {
        const PlainRow* world = GD::hd_maprandom[PD::map["mapID"].integer()];
        // A map that isn't in the table leaves the layout's own picture and texts in place.
        if (!world) return;
        const std::string name = (*world)["mapName"].text();
        setPicture("imgbg", "skip/skip11/" + (*world)["loadRes"].text() + ".png");
        setText("map_dec", (*world)["des"].text());
        setText("map_name", name);
        setText("map_tips", AM::formatText(LG::devour::loading, {name}));
        AM::addSpine(node("eff_icon"), "spine/devour/" + (*world)["loadSpine"].text(), {.pos = Vec2{}});
    }
};

Panels::Entry entry("SkipPanel_11", [](const Json&) { return make<SkipPanel_11>(); });
}  // namespace
