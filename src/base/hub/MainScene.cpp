#include "src/base/hub/MainScene.h"

#include <array>

#include "engine/base/Log.h"
#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/ProtobufUtils.h"

namespace {
constexpr int kStates = MainScene::mini + 1;
constexpr double kSchemaDelaySeconds = 2;  // reading it takes a while, which the first screens need not feel
MainScene* theRoot = nullptr;

using Maker = Ref<Node> (*)();
std::array<Maker, kStates>& makers() {
    static std::array<Maker, kStates> all{};
    return all;
}
std::array<Ref<Node>, kStates> panels;

std::vector<void (*)()>& beforeLeaving() {
    static std::vector<void (*)()> all;
    return all;
}
}  // namespace

MainScene::StatePanel::StatePanel(State state, Ref<Node> (*make)()) { makers()[size_t(state)] = make; }
MainScene::BeforeLeaving::BeforeLeaving(void (*fn)()) { beforeLeaving().push_back(fn); }

MainScene::MainScene() {
    theRoot = this;
    status = none;
    setName("MainScene");
    setAnchor({0, 0});
}

MainScene::~MainScene() {
    if (theRoot != this) return;
    theRoot = nullptr;
    panels = {};
    status = none;
}

MainScene* MainScene::root() { return theRoot; }

void MainScene::onEnter() {
    gotoScene(welcome);
    after(kSchemaDelaySeconds, [] {
        if (status != welcome) ProtobufUtils::importProtocol();  // a pack may still bring another
    });
}

void MainScene::gotoScene(State to) {
    if (!theRoot || to == status || to <= none || to >= kStates) return;
    if (status != none) {
        for (auto fn : beforeLeaving()) fn();
    }
    State from = std::exchange(status, to);  // both panels see the new state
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

void MainScene::closeWindows() {
    for (const Ref<Node>& child : std::vector(theRoot->children())) {
        auto* window = dynamic_cast<Window*>(child.get());
        if (window && child != panel() && child->isValid() && !window->survivesStateChange()) window->closeUndecided();
    }
}

void MainScene::switchLater(State to, double seconds, std::function<void()> then) {
    if (!theRoot) return;
    theRoot->run(Act::sequence({Act::wait(seconds), Act::call([to, from = status, then = std::move(then)] {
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
