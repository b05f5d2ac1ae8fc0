/*
 * Holds the classic mode's current screen as its single child. Entering sets up the player's data
 * and the music, then shows the hall. Other code switches screens with gotoScene(), which finds
 * the open panel through MainScene and passes the state to show().
 */
#include "src/screens/four/MiniPanel.h"

#include "src/base/hub/MainScene.h"
#include "src/features/modes/SceneTransition.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/four/FourPlayer.h"

MiniPanel::MiniPanel() { setName("MiniPanel"); }

void MiniPanel::onEnter() {
    FourPlayer::init();
    FourUtils::saveHand(FourUtils::unchanged);
    AM::playMusicWhileOpen(this, "classic");
    show(hall);
}

void MiniPanel::gotoScene(State to) {
    if (auto* mode = dynamic_cast<MiniPanel*>(MainScene::panel(MainScene::mini))) mode->show(to);
}

void MiniPanel::show(State to) {
    if (to == status_) return;
    // The first screen replaces nothing, so it appears without a transition.
    if (shown_) SceneTransition::start();
    status_ = to;
    // `old` keeps the screen alive until show() returns, even if the call came from that screen.
    const Ref<BaseGame> old = std::exchange(shown_, nullptr);
    if (old) old->remove();
    if (to == hall) shown_ = Panels::create("FourHallPanel");
    else if (to == fight) shown_ = Panels::create("FourFightPanel");
    else shown_ = make<BaseGame>();
    addChild(shown_);
}

namespace {
MainScene::StatePanel state(MainScene::mini, [] { return Ref<Node>(make<MiniPanel>()); });

// Lets play scripts `open Classic` from anywhere.
class ClassicEntrance : public BaseGame {
public:
    void onEnter() override {
        MainScene::switchLater(MainScene::mini);
        close();
    }
};
Panels::Entry classicEntrance("Classic", [](const Json&) { return make<ClassicEntrance>(); });
}  // namespace
