/*
 * Covers a change of place with a still picture of the old screen until the new place can be seen.
 * Farewell::say, registered to run before MainScene leaves a place, photographs the screen and
 * adds a Picture to the root. On each tick Picture::wait checks whether the new place is ready or
 * the time is up, then fades the picture out and removes it. A touch made while the hall leads on
 * is remembered in `hurry`, which hurried() reports.
 */
#include "src/features/modes/Farewell.h"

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
constexpr double kBlind = 0.3;  // seconds at most that a match may run unseen
constexpr double kLeast = 0.03, kMost = 1.5, kSaysSo = 0.3, kFades = 0.2;  // seconds
constexpr double kMostOnTheWay = 4;             // ... with a sign; the way to a match asks the server up to four times
constexpr double kPlunges = 0.35, kDeep = 1.8;  // into a match; times as large

bool hurry = false;

// Through a window that is only coming one would see the hall.
bool fadesIn() {
    if (MainScene::status != MainScene::hall) return false;
    // A view counts as coming only while an action runs on it; one that is merely translucent
    // doesn't hold the picture back.
    auto comes = [](const Ref<Node>& view) { return view->opacity() < 255 && view->acting(); };
    return std::ranges::any_of(Panels::layer()->children(), [comes](const Ref<Node>& window) {
        return std::ranges::any_of(window->children(), comes);
    });
}

class Picture : public Image {
public:
    explicit Picture(FrameRef shown) {
        setName("Farewell");
        setPicture(std::move(shown));
        setPosition(Stage::centre());
        setOrder(kAbovePanels);
    }

    void onEnter() override {
        // The touch is claimed only while the hall leads on; otherwise it goes on to what lies
        // below.
        listenTouch({.began = [this](const Touch&) { return leadsOn(); }, .swallow = true});
        Farewell::onHurry(this, [this] { hurry |= leadsOn(); });
        onTick([this](double seconds) { wait(seconds); });
    }

    void draw(Canvas& canvas) override {
        drawn_ = true;  // and so is what lies below, or it is known which pictures are missing
        Image::draw(canvas);
    }

    // While this is true, the picture's own frame can serve the next farewell in place of a new
    // photo.
    bool hidesAll() const { return !fades_ && !saysSo_; }  // the new place, too

private:
    bool leadsOn() const { return !fades_ && Hall::leadsOn(); }

    void wait(double seconds) {
        age_ += seconds;
        const bool onTheWay = leadsOn(), asks = onTheWay || Hall::fills();
        if (onTheWay) led_ = age_;
        // A drawing made while the hall still leads on or fills doesn't count, so a fresh one is
        // needed afterwards.
        if (asks) drawn_ = false;
        if (asks && age_ >= kSaysSo && !std::exchange(saysSo_, true)) saySo();
        const bool there = drawn_ && age_ >= kLeast && !Atlas::waiting() && !fadesIn();
        const bool plunges = MainScene::status == MainScene::fight;
        // While the hall leads on, the picture stays until it is 4 s old. After that it waits for
        // the new place, but at most 1.5 s, or 0.3 s for a match, counted from led_. With led_ at
        // 2, an unready hall is uncovered at 3.5 and a match at 2.3.
        if (onTheWay ? age_ < kMostOnTheWay : !there && age_ - led_ < (plunges ? kBlind : kMost)) return;
        fades_ = true;
        // Ends the ticks, so that the next one doesn't start the fade again.
        onTick({});
        if (plunges) run(Act::ease(Ease::in2, Act::scaleTo(kPlunges, kDeep)));
        run(Act::sequence({Act::fadeOut(plunges ? kPlunges : kFades), Act::removeSelf()}));
    }

    void saySo() {
        Node* sign = AM::addAction(this, {}, "common/load.csb", {.loop = true});
        AM::setScreen(sign);
        if (Skeleton* snake = AM::addSpine(AM::getNode(sign, "bg"), "spine/loading/loading")) snake->setOrder(-1);
    }

    bool drawn_ = false, saysSo_ = false, fades_ = false;
    double age_ = 0, led_ = 0;  // and until when the hall led on
};
Weak<Picture> current;
const MainScene::BeforeLeaving leaving([] { Farewell::say(); });

// Toasts and the like go on above it.
bool goesOn(const Node& node) {
    const int tier = std::max(node.order(), node.globalOrder());
    return node.visible() && tier >= TM::tier::log && tier < TM::tier::loadjz;
}
}  // namespace

void Farewell::say() {
    Node* root = MainScene::root();
    Engine* engine = Engine::running();
    if (!root || !engine) return;
    if (current && current->there() && current->hidesAll()) return say(current->frame());
    std::vector<Ref<Node>> above;
    for (const Ref<Node>& child : root->children()) {
        if (goesOn(*child)) above.push_back(child);
    }
    // These nodes stay live above the picture, so in the photo they would appear twice. goesOn
    // picked only visible ones, so showing them all again restores the earlier state.
    for (const Ref<Node>& node : above) node->setVisible(false);
    const FrameRef shown = engine->photo();
    for (const Ref<Node>& node : above) node->setVisible(true);
    say(shown);
}

void Farewell::say(FrameRef shown) {
    // A farewell that replaces another continues the same wait and keeps `hurry`; it is cleared
    // only if no picture was up.
    if (current && current->there()) current->remove();
    else hurry = false;  // that was long ago
    if (!shown || !MainScene::root()) return;
    Ref<Picture> picture = make<Picture>(std::move(shown));
    current = Weak<Picture>(picture.get());
    MainScene::root()->addChild(picture);
}

bool Farewell::hurried() { return hurry; }

void Farewell::onHurry(Node* place, std::function<void()> fn) {
    auto* ear = place->add<Node>();
    ear->setGlobalOrder(TM::tier::loadjz + 1);
    // Returning false leaves the touch unclaimed, so `fn` only listens in.
    ear->listenTouch({.began = [fn = std::move(fn)](const Touch&) {
        fn();
        return false;
    }});
}
