// The poster of the divination house, which the hall shows once a month, and the window with the rules.

#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/HallState.h"
#include "src/screens/hall/EventPoster.h"
#include "src/screens/hall/HallPanel.h"
#include "src/screens/luckHouse/Texts.h"

namespace {
class LHPopPanel : public EventPoster {
public:
    LHPopPanel() : EventPoster("LHPopPanel") {}

    void onEnter() override {
        showWindow("luckyHouse/lhPop.csb", "Image_1");
        AM::setPos(node("Button_close"), {1, 1});
        AM::addSpine(node("Node_hero"), "spine/luckyHouse/zhanbuwu_xingyun_bj");
        AM::addSpine(node("Node_fire"), "spine/luckyHouse/zhanbuwu_xingyun_lazhu");
        node("Node_1")->setOrder(0);
        // The stage counts as 1 as long as no stage is stored.
        setText("Text_times", PD::divinationStage.text("1") + "\n" + LG::lhData::qi);
        const char* names[] = {LG::wzrySkin, LG::legendSkin};
        // The nodes and animation files count from 1, but the array from 0. So i = 1 joins
        // FileNode_1, the first name and quan1.csb.
        for (int i = 1; i <= 2; ++i) {
            auto ball = node("FileNode_" + std::to_string(i));
            ByName(ball).setText("name", names[i - 1]);
            AM::playAction(ball, "luckyHouse/qlvqiu/quan" + std::to_string(i) + ".csb", {.loop = true});
        }
        wireCloseButton("Button_close");
        wireGoButton("Button_join", [] {
            // The house is opened only while the hall exists. In other states of the game,
            // current() gives null and this handler opens nothing.
            if (HallPanel::current()) Panels::open("LuckHousePanel");
        });
    }
};

// The rules themselves are part of the layout, so the code only has to animate and close the
// window.
class LHHelpPanel : public BaseGame {
public:
    void onEnter() override {
        load("luckyHouse/lhHelp.csb");
        AM::nodeAction(node("Image_1"));
        onTap("Button_close", [this] { close(); });
    }
};

// Registers both windows by name, which is how Panels::open finds a panel. Neither of them uses
// the parameters it is given.
Panels::Entry entries[] = {{"LHPopPanel", [](const Json&) { return make<LHPopPanel>(); }},
                           {"LHHelpPanel", [](const Json&) { return make<LHHelpPanel>(); }}};
}  // namespace
