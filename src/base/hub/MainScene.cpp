/*
 * Moves the root view from one scene state to the next. `gotoScene` runs the leaving functions,
 * changes the state, removes the old panel, closes windows that do not survive the change, and
 * adds the panel that the new state's registered maker returns. The status and the panel array are
 * shared by all of these steps, and code called on the way may switch again.
 */
#include "src/base/hub/MainScene.h"

#include <array>

#include "engine/base/Log.h"
#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/ProtobufUtils.h"

namespace {
// Relies on `mini` being the last state. A state added after it needs a new bound here and a name
// in `stateName`.
constexpr int kStates = MainScene::mini + 1;
constexpr double kSchemaDelaySeconds = 2;  // loading the schema takes a while, so the first screens come before it
MainScene* rootView = nullptr;

using PanelMaker = Ref<Node> (*)();
// A static inside a function is created on first use, so a `StatePanel` in another source file can
// register before this file's own globals are initialized.
std::array<PanelMaker, kStates>& panelMakers() {
    static std::array<PanelMaker, kStates> list{};
    return list;
}
std::array<Ref<Node>, kStates> panels;

std::vector<void (*)()>& beforeLeaving() {
    static std::vector<void (*)()> list;
    return list;
}
}  // namespace

MainScene::StatePanel::StatePanel(State state, Ref<Node> (*make)()) { panelMakers()[size_t(state)] = make; }
MainScene::BeforeLeaving::BeforeLeaving(void (*fn)()) { beforeLeaving().push_back(fn); }

MainScene::MainScene() {
    rootView = this;
    status = none;
    setName("MainScene");
    setAnchor({0, 0});
}

MainScene::~MainScene() {
    // If a newer MainScene has taken over `rootView`, the old one must not clear its panels and
    // status.
    if (rootView != this) return;
    rootView = nullptr;
    panels = {};
    status = none;
}

MainScene* MainScene::root() { return rootView; }

void MainScene::onEnter() {
    gotoScene(welcome);
    after(kSchemaDelaySeconds, [] {
        if (status != welcome) ProtobufUtils::importProtocol();  // until then, a resource pack may bring a newer schema
    });
}

void MainScene::gotoScene(State to) {
    if (!rootView || to == status || to <= none || to >= kStates) return;
    if (status != none) {
        for (auto fn : beforeLeaving()) fn();
    }
    State from = std::exchange(status, to);  // already the new state when the old panel is removed
    // The slot is emptied before the removal, so `panel(from)` is already null in code that the
    // removal runs, while this reference keeps the node alive.
    const Ref<Node> oldPanel = std::exchange(panels[size_t(from)], nullptr);
    if (oldPanel) oldPanel->remove();
    closeWindows();
    Events::dispatch(TM::SCENE_LEFT);
    // Example: on the way from hall to fight, a listener switches to login. The status is then
    // login, so the outer call stops and adds no fight panel.
    if (status != to || panels[size_t(to)]) return;  // the old panel has changed the state again
    PanelMaker maker = panelMakers()[size_t(to)];
    if (!maker) {
        Log::warn(std::string("no panel for the state ") + stateName(to));
        return;
    }
    Ref<Node> panel = maker();
    panels[size_t(to)] = panel;
    rootView->addChild(panel, 0);
}

void MainScene::closeWindows() {
    // Closing a window can change the children, so the loop walks a copy, whose references also
    // keep the nodes alive.
    for (const Ref<Node>& child : std::vector(rootView->children())) {
        auto* window = dynamic_cast<Window*>(child.get());
        if (window && child != panel() && child->isValid() && !window->survivesStateChange()) window->closeUndecided();
    }
}

void MainScene::switchLater(State to, double seconds, std::function<void()> then) {
    if (!rootView) return;
    // `from` is the state when the switch was ordered, not when it runs. Ordered in the hall and
    // overtaken by a login, it is dropped together with `then`.
    rootView->run(Act::sequence({Act::wait(seconds), Act::call([to, from = status, then = std::move(then)] {
                                     // The player has been sent to the login meanwhile.
                                     if (status == login && from != login) return;
                                     gotoScene(to);
                                     if (then) then();
                                 })}));
}

Node* MainScene::panel(State of) { return panels[size_t(of)]; }

const char* MainScene::stateName(State state) {
    static constexpr const char* names[] = {"none", "welcome", "login", "hall", "skip", "fight", "mini"};
    return names[state];
}
