#include "src/features/modes/SceneTransition.h"

#include "engine/draw/Texture.h"
#include "engine/Engine.h"
#include "engine/input/Touch.h"
#include "engine/scene/Action.h"
#include "engine/scene/Stage.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/features/modes/Hall.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"

namespace {
constexpr int kAbovePanels = 1;
constexpr double kMaxHiddenMatchSeconds = 0.3;  // seconds at most that a match may run unseen
constexpr double kMinSeconds = 0.03, kMaxSeconds = 1.5, kSignDelay = 0.3, kFadeSeconds = 0.2;  // seconds
constexpr double kMaxPassingSeconds = 4;  // ... with a sign; the way to a match asks the server up to four times
constexpr double kZoomSeconds = 0.35, kZoom = 1.8;  // into a match; times as large

bool tapped = false;

// Through a window that is only coming one would see the hall.
bool isWindowFadingIn() {
    if (MainScene::status != MainScene::hall) return false;
    auto comes = [](const Ref<Node>& view) { return view->opacity() < 255 && view->hasActions(); };
    return std::ranges::any_of(Panels::layer()->children(), [comes](const Ref<Node>& window) {
        return std::ranges::any_of(window->children(), comes);
    });
}

class Snapshot : public Image {
public:
    explicit Snapshot(FrameRef shown) {
        setName("Farewell");
        setPicture(std::move(shown));
        setPosition(Stage::centre());
        setOrder(kAbovePanels);
    }

    void onEnter() override {
        listenTouch({.began = [this](const Touch&) { return isPassingHall(); }, .swallow = true});
        SceneTransition::onEachTap(this, [this] { tapped |= isPassingHall(); });
        onTick([this](double seconds) { update(seconds); });
    }

    void draw(Canvas& canvas) override {
        drawn_ = true;  // and so is what lies below, or it is known which pictures are missing
        Image::draw(canvas);
    }

    bool coversAll() const { return !fading_ && !signShown_; }  // the new place, too

private:
    bool isPassingHall() const { return !fading_ && Hall::isPassingThrough(); }

    void update(double seconds) {
        age_ += seconds;
        const bool onTheWay = isPassingHall(), asks = onTheWay || Hall::isLoading();
        if (onTheWay) lastPassing_ = age_;
        if (asks) drawn_ = false;
        if (asks && age_ >= kSignDelay && !std::exchange(signShown_, true)) showSign();
        const bool there = drawn_ && age_ >= kMinSeconds && !Atlas::hasPending() && !isWindowFadingIn();
        const bool plunges = MainScene::status == MainScene::fight;
        if (onTheWay ? age_ < kMaxPassingSeconds
                     : !there && age_ - lastPassing_ < (plunges ? kMaxHiddenMatchSeconds : kMaxSeconds))
            return;
        fading_ = true;
        onTick({});
        if (plunges) run(Act::ease(Ease::in2, Act::scaleTo(kZoomSeconds, kZoom)));
        run(Act::sequence({Act::fadeOut(plunges ? kZoomSeconds : kFadeSeconds), Act::removeSelf()}));
    }

    void showSign() {
        Node* sign = AM::addAction(this, {}, "common/load.csb", {.loop = true});
        AM::setScreen(sign);
        if (Skeleton* snake = AM::addSpine(AM::getNode(sign, "bg"), "spine/loading/loading")) snake->setOrder(-1);
    }

    bool drawn_ = false, signShown_ = false, fading_ = false;
    double age_ = 0, lastPassing_ = 0;  // and until when the hall led on
};
Weak<Snapshot> current;
const MainScene::BeforeLeaving leaving([] { SceneTransition::start(); });

// Toasts and the like go on above it.
bool staysAbove(const Node& node) {
    const int tier = std::max(node.order(), node.globalOrder());
    return node.visible() && tier >= TM::tier::log && tier < TM::tier::loadjz;
}
}  // namespace

void SceneTransition::start() {
    Node* root = MainScene::root();
    Engine* engine = Engine::instance();
    if (!root || !engine) return;
    if (current && current->isValid() && current->coversAll()) return start(current->frame());
    std::vector<Ref<Node>> above;
    for (const Ref<Node>& child : root->children()) {
        if (staysAbove(*child)) above.push_back(child);
    }
    for (const Ref<Node>& node : above) node->setVisible(false);
    const FrameRef shown = engine->captureFrame();
    for (const Ref<Node>& node : above) node->setVisible(true);
    start(shown);
}

void SceneTransition::start(FrameRef shown) {
    if (current && current->isValid()) current->remove();
    else tapped = false;  // that was long ago
    if (!shown || !MainScene::root()) return;
    Ref<Snapshot> picture = make<Snapshot>(std::move(shown));
    current = Weak<Snapshot>(picture.get());
    MainScene::root()->addChild(picture);
}

bool SceneTransition::wasTapped() { return tapped; }

void SceneTransition::onEachTap(Node* place, std::function<void()> fn) {
    auto* ear = place->add<Node>();
    ear->setGlobalOrder(TM::tier::loadjz + 1);
    ear->listenTouch({.began = [fn = std::move(fn)](const Touch&) {
        fn();
        return false;
    }});
}
