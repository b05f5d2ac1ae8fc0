/*
 * Puts a picture of the old screen over the new one and takes it away when the new screen is fit
 * to be seen. start() runs before each switch that MainScene announces: it captures a frame
 * without the toasts and dialogs, and adds it to the root as a Snapshot. The Snapshot then checks
 * at each tick whether the new screen is drawn and its pictures are loaded, with time limits so
 * that it can't stay for good. Finally it fades and removes itself. At most one is current; a new
 * one replaces it.
 */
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
constexpr double kMaxHiddenMatchSeconds = 0.3;  // the match already runs behind the picture
constexpr double kMinSeconds = 0.03, kMaxSeconds = 1.5, kSpinnerDelaySeconds = 0.3, kFadeSeconds = 0.2;
constexpr double kMaxPassingSeconds = 4;            // with the loading animation; up to four requests precede a match
constexpr double kZoomSeconds = 0.35, kZoom = 1.8;  // when a match begins

// Kept outside the Snapshot, because the answer must survive when one picture replaces another on
// the way through the hall.
bool tapped = false;

// While a window fades in, the hall shows through it.
bool isWindowFadingIn() {
    if (MainScene::status != MainScene::hall) return false;
    // Low opacity alone isn't enough: a view may be translucent for good. Running actions show
    // that it is still changing.
    auto isFadingIn = [](const Ref<Node>& view) { return view->opacity() < 255 && view->hasActions(); };
    return std::ranges::any_of(Panels::layer()->children(), [isFadingIn](const Ref<Node>& window) {
        return std::ranges::any_of(window->children(), isFadingIn);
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
        // Returns true, and so swallows the touch, only while the player passes through the hall.
        // Otherwise the touch goes on to the new screen.
        listenTouch({.began = [this](const Touch&) { return isPassingHall(); }, .swallow = true});
        SceneTransition::onEachTap(this, [this] { tapped |= isPassingHall(); });
        onTick([this](double seconds) { update(seconds); });
    }

    void draw(Canvas& canvas) override {
        drawn_ = true;  // the new screen was drawn before, so all its missing pictures are known
        Image::draw(canvas);
    }

    // start() asks this to decide whether the old picture can be used again.
    bool coversAll() const { return !fading_ && !spinnerShown_; }  // nothing of the new screen can be seen yet

private:
    // False as soon as the fade begins, so that touches get through from then on.
    bool isPassingHall() const { return !fading_ && Hall::isPassingThrough(); }

    void update(double seconds) {
        age_ += seconds;
        const bool isPassing = isPassingHall(), isWaiting = isPassing || Hall::isLoading();
        if (isPassing) lastPassing_ = age_;
        // What was drawn while the hall was still waiting doesn't count. One more draw is needed
        // after the wait before the screen can be ready.
        if (isWaiting) drawn_ = false;
        if (isWaiting && age_ >= kSpinnerDelaySeconds && !spinnerShown_) {
            spinnerShown_ = true;
            showSpinner();
        }
        const bool isReady = drawn_ && age_ >= kMinSeconds && !Atlas::hasPending() && !isWindowFadingIn();
        const bool entersMatch = MainScene::status == MainScene::fight;
        const double maxSeconds = entersMatch ? kMaxHiddenMatchSeconds : kMaxSeconds;
        // While passing, only the limit of 4 seconds counts, ready or not. Afterwards the picture
        // goes once the screen is ready, or at the latest when the limit since the last passing is
        // over: if passing ended at 2.0 seconds, a hall that isn't ready is uncovered at 3.5, and
        // a match at 2.3.
        const bool staysCovered = isPassing ? age_ < kMaxPassingSeconds : !isReady && age_ - lastPassing_ < maxSeconds;
        if (staysCovered) return;
        fading_ = true;
        // Ends the ticks, since another update would start a second fade.
        onTick({});
        // Zoom and fade take the same time when a match begins, so the picture is removed just as
        // both end.
        if (entersMatch) run(Act::ease(Ease::in2, Act::scaleTo(kZoomSeconds, kZoom)));
        run(Act::sequence({Act::fadeOut(entersMatch ? kZoomSeconds : kFadeSeconds), Act::removeSelf()}));
    }

    void showSpinner() {
        Node* spinner = AM::addAction(this, {}, "common/load.csb", {.loop = true});
        AM::setScreen(spinner);
        if (Skeleton* snake = AM::addSpine(AM::getNode(spinner, "bg"), "spine/loading/loading")) snake->setOrder(-1);
    }

    bool drawn_ = false, spinnerShown_ = false, fading_ = false;
    double age_ = 0, lastPassing_ = 0;  // seconds; lastPassing_: `age_` when the player last passed through the hall
};
Weak<Snapshot> current;
const MainScene::BeforeLeaving leaving([] { SceneTransition::start(); });

// Toasts, dialogs and overlays stay above the picture.
bool staysAbove(const Node& node) {
    // The higher of the two orders decides, so a node with a low local order still counts if its
    // global order lifts it. Nodes from `loadjz` upwards are not hidden for the capture.
    const int tier = std::max(node.order(), node.globalOrder());
    return node.visible() && tier >= TM::tier::log && tier < TM::tier::loadjz;
}
}  // namespace

void SceneTransition::start() {
    Node* root = MainScene::root();
    Engine* engine = Engine::instance();
    if (!root || !engine) return;
    // The old picture still hides everything, so a new capture would gain nothing. Its frame is
    // used again in a new Snapshot, whose times start at 0.
    if (current && current->isValid() && current->coversAll()) return start(current->frame());
    std::vector<Ref<Node>> above;
    for (const Ref<Node>& child : root->children()) {
        if (staysAbove(*child)) above.push_back(child);
    }
    // Hidden during the capture, or they would appear twice: in the picture and above it. The list
    // holds visible nodes only, so showing them again reveals nothing that was hidden before.
    for (const Ref<Node>& node : above) node->setVisible(false);
    const FrameRef shown = engine->captureFrame();
    for (const Ref<Node>& node : above) node->setVisible(true);
    start(shown);
}

void SceneTransition::start(FrameRef shown) {
    // A replaced picture belongs to the same passage, so its taps are kept.
    if (current && current->isValid()) current->remove();
    else tapped = false;  // taps during an earlier transition don't count
    if (!shown || !MainScene::root()) return;
    Ref<Snapshot> picture = make<Snapshot>(std::move(shown));
    // The root owns the picture. A weak reference lets it go after the fade, and the checks above
    // then see that it is gone.
    current = Weak<Snapshot>(picture.get());
    MainScene::root()->addChild(picture);
}

bool SceneTransition::wasTapped() { return tapped; }

void SceneTransition::onEachTap(Node* screen, std::function<void()> fn) {
    auto* listener = screen->add<Node>();
    // One step above the loading overlay, to get the tap first. As `began` returns false, the tap
    // then still reaches what lies below.
    listener->setGlobalOrder(TM::tier::loadjz + 1);
    listener->listenTouch({.began = [fn = std::move(fn)](const Touch&) {
        fn();
        return false;
    }});
}
