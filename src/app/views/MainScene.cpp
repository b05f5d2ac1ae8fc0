/*
 * Runs the game's top-level states, one panel at a time, under a single root. StatePanel objects
 * register a maker for each state; gotoScene() takes the old panel down, closes leftover windows,
 * announces the change and builds the new panel. status and panels are shared by all of this, and
 * calls can nest, because a panel's exit or a listener may switch state again. The back key is
 * turned into a tap on the topmost close button, or else into the panel's own goBack().
 */
#include "src/app/views/MainScene.h"

#include <array>

#include "engine/base/Log.h"
#include "engine/input/Touch.h"
#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "shell/PhoneShell.h"
#include "src/app/PanelTools/BaseGame.h"
#include "src/app/Tools/ProtobufUtils.h"
#include "src/app/Tools/TagMg.h"

namespace {
constexpr int kStates = MainScene::mini + 1;
constexpr double kSchemaWaits = 2;  // reading it takes a while, which the first screens need not feel
MainScene* theRoot = nullptr;

using Maker = Ref<Node> (*)();
// The array lives inside the function so that it exists when static StatePanel objects register
// from other source files, whatever order those are initialized in.
std::array<Maker, kStates>& makers() {
    static std::array<Maker, kStates> all{};
    return all;
}
std::array<Ref<Node>, kStates> panels;

// The X that a finger could reach; of several, the topmost.
void findWayOut(const Ref<Node>& node, Ref<Node>& found) {
    if (!node->visible()) return;
    const auto* button = dynamic_cast<const Button*>(node.get());
    if (button && (button->picture().ends_with("/close") || button->picture().ends_with("/back"))) {
        // The hit test at the button's middle rejects one that lies under something else.
        const Vec2 middle = node->worldPoint({node->width() / 2, node->height() / 2});
        const Rect screen{0, 0, Stage::size().width, Stage::size().height};
        if (screen.contains(middle) && Input::nodeAt(middle) == node && !(found && drawnAbove(*found, *node)))
            found = node;
    }
    for (const Ref<Node>& child : node->children()) findWayOut(child, found);
}
}  // namespace

MainScene::StatePanel::StatePanel(State state, Ref<Node> (*make)()) { makers()[size_t(state)] = make; }

MainScene::MainScene() {
    theRoot = this;
    status = none;
    setName("MainScene");
    setAnchor({0, 0});
    onKey([this](int key, bool down) {
        if (key == keyBack && shell().platform() != Platform::ios) pressBack(down);
    });
}

MainScene::~MainScene() {
    // A newer root may already have taken over; its panels and state must survive the old one's
    // end.
    if (theRoot != this) return;
    theRoot = nullptr;
    panels = {};
    status = none;
}

MainScene* MainScene::root() { return theRoot; }

void MainScene::onEnter() {
    gotoScene(welcome);
    after(kSchemaWaits, [] {
        if (status != welcome) ProtobufUtils::importProtocol();  // a pack may still bring another
    });
}

void MainScene::gotoScene(State to) {
    if (!theRoot || to == status || to <= none || to >= kStates) return;
    State from = std::exchange(status, to);  // both panels see the new state
    // The slot is emptied before remove(), so a gotoScene() called from the panel's exit does not
    // meet the old panel again.
    if (Ref<Node> old = std::exchange(panels[size_t(from)], nullptr)) old->remove();
    closeWindows();
    Events::dispatch(TM::SCENE_LEFT);
    if (status != to || panels[size_t(to)]) return;  // the old panel's exit went somewhere else
    Maker make = makers()[size_t(to)];
    if (!make) {
        Log::warn(std::string("no panel for the state ") + stateName(to));
        return;
    }
    Ref<Node> panel = make();
    panels[size_t(to)] = panel;
    theRoot->addChild(panel, 0);
}

void MainScene::pressBack(bool down) {
    constexpr int kFinger = 99;  // none of the player's
    auto* place = dynamic_cast<BaseGame*>(panel());
    // Remembered at key down, since the same press may uncover the panel before the key comes up.
    if (down) return void(backIsFree_ = place && !place->covered());
    Ref<Node> wayOut;
    findWayOut(Ref<Node>(this), wayOut);
    if (wayOut) {
        const Vec2 middle = wayOut->worldPoint({wayOut->width() / 2, wayOut->height() / 2});
        for (TouchPhase phase : {TouchPhase::began, TouchPhase::ended}) Input::touch(kFinger, phase, middle);
    } else if (place && backIsFree_) {
        place->goBack();
    }
}

void MainScene::closeWindows() {
    // Iterates over a copy, because decide() may remove the window from the children.
    for (const Ref<Node>& child : std::vector(theRoot->children())) {
        auto* window = dynamic_cast<BaseGame*>(child.get());
        if (window && window != panel() && window->there() && !window->outlivesPlace()) window->decide();
    }
}

void MainScene::switchLater(State to, double seconds, std::function<void()> then) {
    if (!theRoot) return;
    theRoot->run(Act::sequence({Act::wait(seconds), Act::call([to, from = status, then = std::move(then)] {
                                    // `from` is the state at the time of the request. A switch
                                    // asked for in the hall is dropped if login is showing when
                                    // the wait ends; one asked for during login still goes
                                    // through.
                                    if (status == login && from != login) return;  // another login has begun since
                                    gotoScene(to);
                                    if (then) then();
                                })}));
}

Node* MainScene::panel(State of) { return panels[size_t(of)]; }

const char* MainScene::stateName(State state) {
    static constexpr const char* names[] = {"none", "welcome", "login", "hall", "skip", "fight", "mini"};
    return names[state];
}
