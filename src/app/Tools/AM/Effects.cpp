/*
 * Puts three independent things on screen: coins that burst from the middle and fly to a target,
 * an animated title on a node, and a popup that tells how to get an item. They share no state. The
 * coins and the popup hang on the main scene, the title on the node it is given.
 */
#include "src/app/Tools/AM/Effects.h"

#include "engine/base/Clock.h"
#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/TagMg.h"
#include "src/app/views/MainScene.h"
#include "src/ui_extends/ByName.h"

namespace {
constexpr int kCoins = 10, kSpreadFrom = -74, kSpreadTo = 75;
constexpr double kSpreads = 0.2, kRests = 0.1, kFlies = 0.5, kTapGap = 0.5;
constexpr int kTitleOrder = 10;
constexpr const char* kTitle = "chatTile";

int offset() { return Random::between(kSpreadFrom, kSpreadTo); }
}  // namespace

namespace AM {
void coinFly(const std::string& imageName, double scale, Vec2 endPos) {
    const Vec2 middle = getDisplayCenter();
    for (int i = 0; i < kCoins; ++i) {
        auto coin = make<Image>(imageName);
        coin->setScale(scale);
        coin->setPosition(middle);
        MainScene::root()->addChild(coin, TM::tier::reward);
        // Two separate draws scatter the coins over a square. With the middle at (640, 360), draws
        // of -74 and 20 send a coin to (566, 380).
        const Vec2 spread = middle + Vec2{double(offset()), double(offset())};
        // A coin lives 0.2 + 0.1 + 0.5 = 0.8 seconds and then removes itself, so nobody has to
        // keep hold of it.
        coin->run(Act::sequence(
            {Act::moveTo(kSpreads, spread), Act::wait(kRests), Act::moveTo(kFlies, endPos), Act::removeSelf()}));
    }
}

void addChatTile(Node* target, int64_t id) {
    const PlainRow* row = GD::talkTitle[id];
    // Checked before the old title goes, so an unknown id leaves that one in place.
    if (!target || !row) return;
    // The name set at the end is how a later call finds this title; without it, titles would pile
    // up on the target.
    if (Node* old = target->child(kTitle)) old->remove();
    Skeleton* title = addSpine(target, "spine/chat/chengwei_guanxi_" + (*row)["fileIndex"].text(),
                               {.playName = std::to_string(id), .startFrame = 1});
    if (!title) return;
    title->setOrder(kTitleOrder);
    title->setName(kTitle);
}

void propGetway(const ItemSource& source) {
    Ref<Node> popup = Layouts::load("skinshop/csb/js_killSkinGet.csb");
    popup->setName("KillSkinGet");
    setScreen(popup);
    const ByName view(popup);
    view.setText("name", source.name);
    view.setText("way", source.wayStr);
    view.setVisible("dress", source.dressNum.exists());
    view.setText("dressNum", source.dressNum.text());
    view.setVisible("icon", source.spinePath.empty());
    if (source.spinePath.empty()) {
        view.setPicture("icon", source.icon);
        view.node("icon")->setScale(source.scale);
    } else {
        // With a skeleton, `source.icon` names the animation to play and not a picture.
        addSpine(view.node("iconNode"), source.spinePath, {.playName = source.icon});
    }
    // Captures a plain pointer, since a `Ref` held by the popup's own button would keep the popup
    // alive.
    view.onTap(
        "btn_close", [popup = popup.get()] { popup->remove(); }, kTapGap);
    view.setVisible("getBtn", bool(source.go));
    // Without a `go` the button is hidden and gets no handler.
    if (source.go) view.onTap("getBtn", source.go, kTapGap);
    MainScene::root()->addChild(popup);
}
}  // namespace AM
