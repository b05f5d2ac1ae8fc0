#include "native/arena/ArenaView.h"

#include <algorithm>

#include "engine/input/Touch.h"
#include "engine/scene/Events.h"
#include "engine/scene/Stage.h"
#include "native/arena/Controls.h"
#include "native/arena/Hud.h"

struct ArenaView::Parts {
    explicit Parts(arena::Match& match) : effects(match, art), renderer(match, art, effects, Stage::size()) {}
    arena::Art art;
    arena::Effects effects;
    arena::MatchRenderer renderer;
    arena::Controls* controls = nullptr;
    arena::Hud* hud = nullptr;
    bool wasSteeredByComputer = false;  // in the last tick
    bool covered = false;               // by the dialog about skipping the guide, or by the guide's last screen
};

ArenaView::ArenaView() {
    setName("ArenaView");
    setAnchor({0, 0});
    setSize(Stage::size());
}
ArenaView::~ArenaView() = default;

void ArenaView::show(std::unique_ptr<arena::Match> match) {
    match_ = std::move(match);
    parts_ = std::make_unique<Parts>(*match_);
    // The game adds widgets of its own to this node, in points of the screen.
    Node* host = add<Node>();
    host->setName("widgetHost");
    host->setAnchor({0, 0});
    host->setSize(size());
    host->setOrder(1);
}

void ArenaView::onEnter() {
    if (!match_ || parts_->controls) return;
    setPosition(parent()->localPoint({0, 0}));
    // The guide's hints expect the stick on the left.
    const bool left = match_->isGuided() || match_->startParams()["gameLeftOrRight"].integer(1) == 1;
    Node* names = add<Node>();  // of the snakes, below everything that the player touches
    names->setAnchor({0, 0});
    parts_->controls = add<arena::Controls>(left);
    parts_->controls->setSize(size());
    parts_->controls->onTouched = [this] { match_->onPlayerTouch(); };
    match_->boostButton = parts_->controls->boostButton();
    auto hud = make<arena::Hud>(*match_, parts_->renderer, *names);
    hud->setSize(size());
    addChild(hud);
    parts_->hud = hud;

    Events::listen(this, "UPDATE_FUHUO", [this](const Event&) { match_->revive(); });
    Events::listen(this, "UPDATE_FINISH", [this](const Event&) { match_->finish(); });
    Events::listen(this, "APP_ENTER_FOREGROUND_EVENT",
                   [this](const Event& event) { match_->backgroundSeconds += event.value.number(); });
    onTick([this](double) { tick(); });
}

void ArenaView::tick() {
    arena::Controls& controls = *parts_->controls;
    const Vec2 middle = worldPoint({width() / 2, height() / 2});
    const bool covered = match_->isSkipDialogOpen() && !std::ranges::count(Input::widgetsAt(middle), &controls);
    if (parts_->covered && !covered) match_->onPlayerTouch();
    parts_->covered = covered;
    controls.canBoost = match_->player().canBoost();
    const bool steeredByComputer = match_->isSteeredByComputer();
    if (match_->isSteeringBlocked() || (steeredByComputer && !parts_->wasSteeredByComputer))
        controls.stopMouseSteering();  // the mouse points at a button that was clicked, not at a goal
    parts_->wasSteeredByComputer = steeredByComputer;
    match_->steer(controls.heading(parts_->renderer.camera().toScreen(match_->player().head)), controls.boost());
    match_->tick();
    parts_->effects.tick();
    parts_->renderer.tick();
    parts_->hud->tick();
}

void ArenaView::draw(Canvas& canvas) {
    if (parts_) parts_->renderer.draw(canvas);
}
