/*
 * Sends coins flying to a point, puts an animated title on a node, and opens a popup that tells
 * where an item comes from. The three entry points share no state. Coins and popup are added to
 * the main scene's root, which must exist by then, while the title belongs to the node that the
 * caller passes. The popup keeps its own copy of the source, because its buttons use it after the
 * call has returned.
 */
#include "src/parts/popups/Effects.h"

#include "engine/base/Clock.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/BaseGame.h"

namespace {
constexpr int kCoins = 10, kSpreadFrom = -74, kSpreadTo = 75;
constexpr double kSpreadSeconds = 0.2, kRestSeconds = 0.1, kFlySeconds = 0.5, kTapGap = 0.5;
constexpr int kTitleOrder = 10;
constexpr const char* kTitle = "chatTile";

int offset() { return Random::between(kSpreadFrom, kSpreadTo); }

class SourcePanel : public BaseGame {
public:
    explicit SourcePanel(AM::ItemSource source) : source_(std::move(source)) { setName("KillSkinGet"); }

    void onEnter() override {
        load("skinshop/csb/js_killSkinGet.csb");
        setText("name", source_.name);
        setText("way", source_.wayStr);
        setVisible("dress", source_.dressNum.exists());
        setText("dressNum", source_.dressNum.text());
        setVisible("icon", source_.spinePath.empty());
        if (source_.spinePath.empty()) {
            setPicture("icon", source_.icon);
            // `scale` is read for a picture only, not for an animation.
            node("icon")->setScale(source_.scale);
        } else {
            AM::addSpine(node("iconNode"), source_.spinePath, {.playName = source_.icon});
        }
        onTap(
            "btn_close", [this] { close(); }, kTapGap);
        setVisible("getBtn", bool(source_.go));
        // Leaves before a handler is set, as an empty `go` can't be called.
        if (!source_.go) return;
        onTap(
            "getBtn", [this] { closeAfter(source_.go); }, kTapGap);
    }

private:
    const AM::ItemSource source_;
};
}  // namespace

namespace AM {
void coinFly(const std::string& imageName, double scale, Vec2 endPos) {
    const Vec2 middle = getDisplayCenter();
    for (int i = 0; i < kCoins; ++i) {
        auto coin = make<Image>(imageName);
        coin->setScale(scale);
        coin->setPosition(middle);
        MainScene::root()->addChild(coin, TM::tier::reward);
        // Each axis gets its own random offset, so the coins scatter over a square, not along a
        // line. A coin lives for 0.2 + 0.1 + 0.5 = 0.8 s.
        const Vec2 spread = middle + Vec2{double(offset()), double(offset())};
        coin->run(Act::sequence({Act::moveTo(kSpreadSeconds, spread), Act::wait(kRestSeconds),
                                 Act::moveTo(kFlySeconds, endPos), Act::removeSelf()}));
    }
}

void addChatTile(Node* target, int64_t id) {
    const PlainRow* row = GD::talkTitle[id];
    if (!target || !row) return;
    // The old title goes only after the checks above, so an unknown id leaves it in place. It is
    // found by the name set below, which keeps repeated calls from stacking titles.
    if (Node* old = target->child(kTitle)) old->remove();
    Skeleton* title = addSpine(target, "spine/chat/chengwei_guanxi_" + (*row)["fileIndex"].text(),
                               {.playName = std::to_string(id), .startFrame = 1});
    if (!title) return;
    title->setOrder(kTitleOrder);
    title->setName(kTitle);
}

void propGetway(const ItemSource& source) { MainScene::root()->addChild(make<SourcePanel>(source)); }
}  // namespace AM
