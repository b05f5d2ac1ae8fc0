#include "src/parts/widgets/Animation.h"

#include "engine/base/Log.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Stage.h"
#include "engine/sound/Sound.h"
#include "engine/widgets/Widgets.h"
#include "native/NativeLayer.h"
#include "shell/PhoneShell.h"
#include "src/base/hub/MainScene.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kFrame = 1.0 / 60;
constexpr double kPeekShare = 0.7, kPeekWaits = 0.2, kPeekTime = 0.25, kDuckSeconds = 0.15;
constexpr int kClosingOpacity = 85;        // of the opacity, as a window closes
constexpr double kSpineRemoveDelay = 0.1;  // a finished one-shot stays so long, then goes

Vec2 middleOf(const Node* node) { return {node->width() / 2, node->height() / 2}; }

// Sounds go through the native layer on Android, and on iOS inside a black-hole match.
bool nativeSound() {
    Platform kind = shell().platform();
    return kind == Platform::android || (kind == Platform::ios && PM.fightMode == fightMode_devour);
}

std::string baseMusic;  // the music of the hall or the match, under that of the places in it

// Stands in a place that has music of its own. The place that came last is heard, whichever of them goes first.
class ScreenMusic : public Node {
public:
    explicit ScreenMusic(std::string piece) : piece_(std::move(piece)) { open.push_back(this); }
    void onExit() override;
    static void resume(bool isLoop, bool change);

protected:
    ~ScreenMusic() override { std::erase(open, this); }

private:
    static inline std::vector<const ScreenMusic*> open;
    const std::string piece_;
};

void ScreenMusic::onExit() {
    const bool heard = open.back() == this, hallComes = MainScene::status == MainScene::hall && !MainScene::panel();
    std::erase(open, this);
    if (heard && !hallComes) resume(true, true);  // the hall begins its own
}

void ScreenMusic::resume(bool isLoop, bool change) {
    const std::string& piece = open.empty() ? baseMusic : open.back()->piece_;
    if (piece.empty() || Loop::closing() || (shell().platform() == Platform::ios ? !change : !PM.isPlayMusic)) return;
    if (nativeSound()) native().call(NativeCommand::playMusic, piece);
    else if (PM.isPlayMusic) Sound::playMusic(piece, isLoop);
    else Sound::stopMusic();
}

// The snake behind a window looks over it once it stands.
void peekOut(Node* window) {
    Node* head = window->child("peek");
    if (!head) return;
    const double up = head->height() * kPeekShare;
    head->setVisible(false);  // the window may still get its size
    head->run(Act::sequence({Act::wait(kPeekWaits), Act::call([head, up] {
                                 head->setY(head->y() - up);
                                 head->setVisible(true);
                             }),
                             Act::ease(Ease::backOut, Act::moveBy(kPeekTime, {0, up}))}));
}
}  // namespace

namespace AM {
Node* addAction(Node* parentNode, std::optional<Vec2> pos, const std::string& csb, ActionPara para) {
    if (!parentNode || csb.empty()) return nullptr;
    Ref<Node> node = Layouts::load(csb);
    if (!node) node = make<Node>();  // nothing to see, but whoever waits for its end still hears it
    node->setPosition(pos.value_or(middleOf(parentNode)));
    parentNode->addChild(node);
    playAction(node, csb, std::move(para));
    return node;
}

void playAction(Node* node, const std::string& csb, ActionPara para) {
    if (!node || csb.empty()) return;
    if (para.loop) return Timelines::play(node, csb, para.actionName, true);
    Timelines::play(node, csb, para.actionName, false, [node = Weak<Node>(node), para] {
        if (para.func) para.func();
        if (para.autoRemove && isValid(node)) node->remove();
    });
}

Skeleton* addSpine(Node* parentNode, const std::string& spine, SpinePara para) {
    if (!parentNode || !parentNode->isValid() || spine.empty()) return nullptr;
    Ref<Skeleton> skeleton = Skeleton::create(spine);
    if (!skeleton) {
        // What waits for the end of an animation is told all the same.
        if (!para.loop && para.func) parentNode->run(Act::sequence({Act::wait(0), Act::call(para.func)}));
        return nullptr;
    }
    skeleton->setPosition(para.pos.value_or(middleOf(parentNode)));
    parentNode->addChild(skeleton);
    bool still = para.donotPlay;
    playSpine(skeleton, std::move(para));
    if (still) skeleton->setTimeScale(0);
    return skeleton;
}

void playSpine(Skeleton* skeleton, SpinePara para) {
    if (!skeleton) return;
    skeleton->setTimeScale(1);
    skeleton->play(para.playName.empty() ? "animation0" : para.playName, para.loop && para.thenLoop.empty());
    skeleton->advance(para.startFrame * kFrame);
    if (!para.thenLoop.empty()) skeleton->queue(para.thenLoop, true);
    if (para.loop) return skeleton->onEnd({});
    skeleton->onEnd([skeleton, func = std::move(para.func), leaves = para.autoRemove](const std::string&) {
        Ref<Skeleton> hold(skeleton);
        auto end = func;  // the handler is spent, and with it what it holds
        bool goes = leaves;
        hold->onEnd({});
        if (end) end();
        if (goes) hold->run(Act::sequence({Act::wait(kSpineRemoveDelay), Act::removeSelf()}));
    });
}

void stopSpineFrame(Skeleton* skeleton, int frameIndex, const std::string& playName) {
    if (!skeleton) return;
    skeleton->play(playName, true);
    skeleton->setTimeScale(1);
    skeleton->advance(frameIndex * kFrame);
    skeleton->setTimeScale(0);
}

void nodeAction(Node* node, int ptype) {
    if (!node) return;
    peekOut(node);
    switch (ptype) {
        case 1:
            node->setOpacity(100);
            node->setY(node->y() + 100);
            node->run(Act::sequence(
                {Act::together({Act::moveBy(0.25, {0, -110}), Act::fadeIn(0.25)}), Act::moveBy(0.2, {0, 10})}));
            break;
        case 2:
            node->setY(-node->height() - Stage::gap().height);
            node->run(Act::moveBy(0.2, {0, node->height()}));
            break;
        case 3:
            node->setX(node->x() - node->width());
            node->run(Act::moveBy(0.2, {node->width(), 0}));
            break;
        case 4:
            node->setOpacity(50);
            node->run(Act::fadeIn(0.25));
            break;
        case 5:
            node->setX(1.5 * node->width());
            node->run(Act::moveBy(0.2, {-node->width(), 0}));
            break;
        default:
            break;
    }
}

void playCloseAnimation(const Node* view) {
    auto head = view && view->isValid() ? dynamic_cast<Image*>(view->find("peek").get()) : nullptr;
    auto window = head ? dynamic_cast<Image*>(head->parent()) : nullptr;
    Node* root = MainScene::root();
    if (!window || !head->visibleInTree() || !root) return;
    auto* last = root->add<Node>();
    last->setSize(window->size());
    last->setAnchor({0.5, 0.5});
    last->setPosition(root->localPoint(window->worldPoint({window->width() / 2, window->height() / 2})));
    auto* peek = last->add<Image>(head->picture());
    peek->setSize(head->size());
    peek->setPosition(head->position());
    auto* paper = last->add<Image>(window->picture());
    paper->setSize(window->size());
    paper->setPosition({window->width() / 2, window->height() / 2});
    setGlobalOrder(last, window->globalOrder());
    peek->run(Act::moveBy(kDuckSeconds, {0, -head->height() * kPeekShare}));
    last->setOpacity(kClosingOpacity);  // no blink: the sheet was bright, and all that stood on it has gone
    last->run(Act::sequence({Act::fadeOut(kDuckSeconds), Act::removeSelf()}));
}

void setNodeBubbling(Node* node, double timeScale) {
    if (!node) return;
    node->stopActions();
    const double step = 0.43 * timeScale;
    node->run(Act::forever(Act::sequence(
        {Act::scaleTo(step, 1.1), Act::scaleTo(step, 1), Act::scaleTo(step, 1.05), Act::scaleTo(step, 1)})));
}

void playSound(const std::string& filename) {
    if (!PM.isPlayEffect || filename.empty() || Sound::effectVolume() <= 0) return;
    if (nativeSound()) native().call(NativeCommand::playAudio, filename);
    else Sound::playEffect(filename);
}

void playMusic(const std::string& filename, bool isLoop, bool change) {
    if (filename.empty()) return;
    baseMusic = filename;
    ScreenMusic::resume(isLoop, change);
}

void playMusicWhileOpen(Node* place, const std::string& piece) {
    const bool own = piece.find('/') == std::string::npos;
    place->addChild(make<ScreenMusic>(own ? "sound/music/" + piece + ".mp3" : piece));
    ScreenMusic::resume(true, true);
}
}  // namespace AM
