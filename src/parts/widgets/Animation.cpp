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
// The snake that looks over the upper edge of some windows: how much of its head rises, when and how fast.
constexpr double kPeekShare = 0.7, kPeekDelay = 0.2, kPeekSeconds = 0.25, kDuckSeconds = 0.15;
constexpr int kClosingOpacity = 85;        // of a window's background when it closes
constexpr double kSpineRemoveDelay = 0.1;  // seconds between the end of an animation and the removal of its node

Vec2 middleOf(const Node* node) { return {node->width() / 2, node->height() / 2}; }

// Returns whether the native layer plays the sounds: on Android, and on iOS in a black hole match.
bool usesNativeSound() {
    Platform platform = shell().platform();
    return platform == Platform::android || (platform == Platform::ios && PM.fightMode == fightMode_devour);
}

std::string baseMusic;  // of the hall or the match; screens with music of their own replace it

// Plays the music of a screen as long as this node is in it. If several are open, the one opened last is heard.
class ScreenMusic : public Node {
public:
    explicit ScreenMusic(std::string piece) : piece_(std::move(piece)) { openScreens.push_back(this); }
    void onExit() override;
    static void resume(bool isLoop, bool change);

protected:
    ~ScreenMusic() override { std::erase(openScreens, this); }

private:
    static inline std::vector<const ScreenMusic*> openScreens;
    const std::string piece_;
};

void ScreenMusic::onExit() {
    const bool isPlaying = openScreens.back() == this,
               hallIsOpening = MainScene::status == MainScene::hall && !MainScene::panel();
    std::erase(openScreens, this);
    if (isPlaying && !hallIsOpening) resume(true, true);  // the hall starts its own music
}

void ScreenMusic::resume(bool isLoop, bool change) {
    const std::string& piece = openScreens.empty() ? baseMusic : openScreens.back()->piece_;
    if (piece.empty() || Loop::isClosing() || (shell().platform() == Platform::ios ? !change : !PM.isPlayMusic)) return;
    if (usesNativeSound()) native().call(NativeCommand::playMusic, piece);
    else if (PM.isPlayMusic) Sound::playMusic(piece, isLoop);
    else Sound::stopMusic();
}

// Lets the snake behind a window look over it, as soon as the window has arrived.
void peekOut(Node* window) {
    Node* head = window->child("peek");
    if (!head) return;
    const double distance = head->height() * kPeekShare;
    head->setVisible(false);  // the window's size may still change
    head->run(Act::sequence({Act::wait(kPeekDelay), Act::call([head, distance] {
                                 head->setY(head->y() - distance);
                                 head->setVisible(true);
                             }),
                             Act::ease(Ease::backOut, Act::moveBy(kPeekSeconds, {0, distance}))}));
}
}  // namespace

namespace AM {
Node* addAction(Node* parentNode, std::optional<Vec2> pos, const std::string& csb, ActionPara para) {
    if (!parentNode || csb.empty()) return nullptr;
    Ref<Node> node = Layouts::load(csb);
    if (!node) node = make<Node>();  // an empty node, so that `para.func` is called at the end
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
    skeleton->onEnd([skeleton, func = std::move(para.func), autoRemove = para.autoRemove](const std::string&) {
        Ref<Skeleton> hold(skeleton);
        auto callback = func;  // copies, because onEnd({}) destroys this function and what it has captured
        bool removes = autoRemove;
        hold->onEnd({});
        if (callback) callback();
        if (removes) hold->run(Act::sequence({Act::wait(kSpineRemoveDelay), Act::removeSelf()}));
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
            node->setY(-node->height() - Stage::marginBeyondDesign().height);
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
    auto* ghost = root->add<Node>();
    ghost->setSize(window->size());
    ghost->setAnchor({0.5, 0.5});
    ghost->setPosition(root->localPoint(window->worldPoint({window->width() / 2, window->height() / 2})));
    auto* peek = ghost->add<Image>(head->picture());
    peek->setSize(head->size());
    peek->setPosition(head->position());
    auto* background = ghost->add<Image>(window->picture());
    background->setSize(window->size());
    background->setPosition({window->width() / 2, window->height() / 2});
    setGlobalOrder(ghost, window->globalOrder());
    peek->run(Act::moveBy(kDuckSeconds, {0, -head->height() * kPeekShare}));
    ghost->setOpacity(kClosingOpacity);  // not opaque, because the contents of the window disappear at once
    ghost->run(Act::sequence({Act::fadeOut(kDuckSeconds), Act::removeSelf()}));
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
    if (usesNativeSound()) native().call(NativeCommand::playAudio, filename);
    else Sound::playEffect(filename);
}

void playMusic(const std::string& filename, bool isLoop, bool change) {
    if (filename.empty()) return;
    baseMusic = filename;
    ScreenMusic::resume(isLoop, change);
}

void playMusicWhileOpen(Node* place, const std::string& piece) {
    const bool isName = piece.find('/') == std::string::npos;
    place->addChild(make<ScreenMusic>(isName ? "sound/music/" + piece + ".mp3" : piece));
    ScreenMusic::resume(true, true);
}
}  // namespace AM
