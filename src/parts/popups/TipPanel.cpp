/*
 * Builds a toast from a layout and runs its animation until the toast removes itself. showTip
 * loads and places the panel and pushes earlier toasts up; playToast fits the background to the
 * text and starts two parallel actions, one for movement and one for fading. A push moves the
 * panel while playToast animates the background inside it, so the two motions add up.
 */
#include "src/parts/popups/TipPanel.h"

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kHeight = 64, kLeastWidth = 342, kMargins = 100;
constexpr double kAboveAndBelow = 26;  // margins of a toast with several lines
constexpr double kRise = 160, kRiseTime = 0.4;
constexpr double kApart = 10, kStepTime = 0.1;

Ref<Action> popIn() {
    return Act::sequence({Act::scaleTo(0.07, 1.2), Act::scaleTo(0.1, 0.6), Act::scaleTo(0.1, 1.1),
                          Act::scaleTo(0.05, 0.8), Act::scaleTo(0.05, 1), Act::scaleTo(0.05, 0.9),
                          Act::scaleTo(0.05, 1)});
}
}  // namespace

namespace TipMg {
void showTip(const std::string& content, TipPara para) {
    Node* parent = para.node ? para.node : MainScene::root();
    Ref<Node> panel = Layouts::load("common/tip.csb");
    if (!parent || !panel) return;
    panel->setName("TipPanel");
    AM::setScreen(panel);
    auto bg = AM::getNode(panel, "bg");
    if (!bg) return;
    if (para.posy) bg->setY(*para.posy);
    if (para.posx) bg->setX(*para.posx);

    // Earlier toasts move up.
    for (const Ref<Node>& earlier : parent->children()) {
        // Runs before the new panel is added, so that it doesn't push itself. The name marks a
        // child as a toast; each step is 64 + 10 = 74.
        if (earlier->name() == panel->name()) earlier->run(Act::moveBy(kStepTime, {0, kHeight + kApart}));
    }
    const int order = para.order.value_or(TM::tier::tip);
    AM::setGlobalOrder(panel, order);
    parent->addChild(panel, order);
    // popIn takes 0.47 s. With a delay of 1, the toast rises from 1.47 to 1.87 and fades from 1.4
    // to 1.8, so the fade ends before the panel goes.
    playToast(panel, bg, content, para.delaytime, para.delaytime + 0.4);
}

void playToast(Node* panel, CheckedPtr<Node> bg, const std::string& content, double staySeconds, double fadeDelay) {
    if (auto label = AM::getNode<Text>(bg, "content")) {
        label->setText(content);
        const double widest = Stage::size().width - kMargins;
        if (label->width() > widest) {
            label->setBox({widest, 0});
            label->setAlign(Align::centre);
        }
        const double height = label->lineCount() > 1 ? label->height() + kAboveAndBelow : kHeight;
        // A text 200 wide gets the least width, 342; one 400 wide gets 500.
        bg->setSize({std::max(kLeastWidth, label->width() + kMargins), height});
        Layouts::refresh(*bg);
    }
    bg->setScale(0.4);
    bg->run(Act::sequence({popIn(), Act::wait(staySeconds), Act::moveBy(kRiseTime, {0, kRise}),
                           Act::call([panel] { panel->remove(); })}));
    bg->run(Act::sequence({Act::wait(fadeDelay), Act::fadeTo(0.4, 20)}));
}
}  // namespace TipMg
