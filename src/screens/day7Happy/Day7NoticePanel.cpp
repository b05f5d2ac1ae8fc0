// The poster of the first seven days, which the hall shows once a day. It has three designs, each with its own
// animations.

#include "src/parts/snakes/Snake.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/hall/EventPoster.h"
#include "src/screens/hall/HallPanel.h"

namespace {
// Loads the layout of one design, starts its animations and wires its two buttons. The design
// comes from `popupId` and selects both the layout file and the branch in `animate`. The go button
// passes the same number on to "Day7HappyPanel", which picks its background by it.
constexpr int kPage = 1510000;
constexpr int64_t kSkinOfThirdDesign = 206;

class Day7NoticePanel : public EventPoster {
public:
    explicit Day7NoticePanel(int design) : EventPoster("day7NoticePanel", kPage), design_(design) {}

    void onEnter() override {
        const std::string layout = "day7Happy/day7NoticePanel_" + std::to_string(design_) + ".csb";
        showWindow(layout, "root");
        AM::setPos(node("btn_close"), {1, 1});
        // Needs the layout in place, because it looks up the nodes that the animations are
        // attached to.
        animate(layout);
        wireCloseButton("btn_close");
        wireGoButton("gotoBtn", [design = design_] {
            // Opens the event just while there is a hall. The callback holds a copy of the design,
            // not the poster.
            if (HallPanel::current()) Panels::open("Day7HappyPanel", {{"popupId", design}});
        });
    }

private:
    void play(const char* name, const char* spine, const char* clip = "animation0") {
        AM::addSpine(node(name), spine, {.playName = clip});
    }

    void animate(const std::string& layout) {
        switch (design_) {
            case 1:
                // This design also loops the layout's own timeline; its four spine clips come from
                // a single skeleton file.
                AM::playAction(view(), layout, {.loop = true});
                AM::setPos(node("aniBowen"), {0, -1});
                play("aniBowen", "spine/day7Happy/7daycarnival", "bowen");
                play("aniMoon", "spine/day7Happy/7daycarnival", "yueliang");
                play("aniXingxing", "spine/day7Happy/7daycarnival", "xingxing");
                return play("aniBtn", "spine/day7Happy/7daycarnival", "button");
            case 2:
                play("Node_center", "spine/day7Happy/qirikuanghuan_2");
                return play("Node_animi", "spine/day7Happy/qirikuanghuan_anniu_2");
            default:
                play("Node_center", "spine/day7Happy/qirikuanghuan_1");
                // The snake wears a fixed skin here, not the player's own.
                AM::showSnake({.parent = node("Node_skin"),
                               .skinID = kSkinOfThirdDesign,
                               .scale = 2.2,
                               .countScale = 1.4,
                               .headScale = 1.5});
        }
    }

    int design_;
};

Panels::Entry entry("Day7NoticePanel", [](const Json& para) {
    // `animate` treats whatever is not 1 or 2 as the third design, and the clamp makes sure that a
    // layout file with that number is asked for.
    return make<Day7NoticePanel>(std::clamp(int(para["popupId"].integer(1)), 1, 3));
});
}  // namespace
