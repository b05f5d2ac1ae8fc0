/*
 * Builds what the trial windows share: the loaded layout, the cells for their three places, the
 * snake's body along the bottom and the close button that fades in. A subclass calls onEnter()
 * before anything else in its own, because the nodes exist only once the layout is loaded, and
 * then fills the places with cell() and draws the body with showBody(). Taps go to the subclass
 * through onCloseTapped() and onUseTapped(), and offer_ holds the offer that both levels read.
 */
#include "src/screens/shiyong/TrialOffer.h"

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/adverts/Ads.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/snakes/Snake.h"
#include "src/parts/snakes/SnakeLine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kCloseFadeSeconds = 0.5;
// The head and the neck fill their place.
constexpr double kFaceSize = 246, kNeckScale = 1.15, kNeckStepY = 44, kNeckStepX = 12;
constexpr int kNeckSegments = 4, kUprightDegrees = -90;
// The path of the snake's body, from tail to head.
const std::vector<Vec2> kSnakePath{{1158, 700}, {1130, 664}, {1080, 640}, {1010, 648},
                                   {950, 660},  {880, 652},  {800, 650},  {700, 660}};
}  // namespace

TrialOffer::TrialOffer(const Json& offer, std::string ad, int page) : offer_(offer), ad_(std::move(ad)), page_(page) {}

void TrialOffer::onEnter() {
    track(GPD::TYPE_SHOW);
    load("shiyong/shiyongPanel.csb");
    AM::playMusicWhileOpen(this, "fair");
    AM::nodeAction(node("bg"));
    AM::setPos(node("btn_close"), {1, 1});
    if (Skeleton* light = AM::addSpine(node("light"), "spine/shiyong/choujiang_jiemian")) light->setOrder(-1);
    AM::addSpine(node("btn_use/shine"), "spine/shiyong/choujiang_anniu");
    AM::checkAdState(node("btn_use/line/icon"));
    setVisible("btn_use/line/icon", PM.advOpen);
    AM::preloadAd(ad_);
    // Subclasses may hide the button later and call this again, as EndlessSkinSYPanel does around
    // a spin.
    showClose();
    onTap("btn_close", [this] { onCloseTapped(); });
    onTap("btn_use", [this] { onUseTapped(); });
}

TrialOffer::Content TrialOffer::skin(int64_t id) {
    // An id that isn't in the table gives an empty name, but the cell still tries to show the
    // skin.
    const Item* item = GD::items[id];
    return {
        .name = item ? AM::removePattern(item->itemName, LG::skinSplitStr) : "", .text = LG::legentSkin, .skinID = id};
}

Ref<Node> TrialOffer::cell(const Content& content) {
    Ref<Node> root = Layouts::load("shiyong/cell.csb");
    const ByName cell(root);
    cell.setText("name", content.name);
    cell.setText("text", content.text);
    cell.setText("count", "x" + content.count.text());
    // The text above is set in any case. Without a count it would be a bare "x", so the label is
    // hidden then.
    cell.setVisible("count", content.count.exists());
    cell.setVisible("icon", !content.icon.empty());
    if (!content.icon.empty()) cell.setPicture("icon", content.icon);
    // Icon and skin don't exclude each other here. The icon stays hidden for a skin because skin()
    // leaves it empty.
    if (!content.skinID) return root;
    AM::showFace(cell.node("snake"), content.skinID, kFaceSize);
    for (int i = 1; i <= kNeckSegments; ++i) {
        // Asks for segments 2 to 5. They rise from (12, 44) to (48, 176), and the order -i puts
        // each one beneath the one before it, with the head on top.
        Ref<Node> segment = AM::skinSegment(content.skinID, i + 1);
        segment->setPosition({kNeckStepX * i, kNeckStepY * i});
        segment->setRotation(kUprightDegrees);
        segment->setScale(kNeckScale);
        cell.node("snake")->addChild(segment, -i);
    }
    return root;
}

void TrialOffer::showBody(int64_t skinID) {
    // The path runs from tail to head, so it ends near the middle place, where the cell shows the
    // head.
    showSnakeAt(node("body"), {.skinID = skinID, .radius = 42, .headRadius = 50, .taperLength = 150}, kSnakePath);
}

// Place counts from 1 to match the names in the layout: left is place_1, right is place_3.
CheckedPtr<Node> TrialOffer::nodeAt(Place place) const { return node("place_" + std::to_string(place)); }

void TrialOffer::showClose() {
    auto button = node("btn_close");
    button->setVisible(true);
    // Reset on each call, or a button that was shown before would have nothing to fade in from.
    button->setOpacity(0);
    button->run(Act::fadeIn(kCloseFadeSeconds));
}

void TrialOffer::track(const std::string& ptype, const std::string& material) const {
    Machine::trackPage(page_, ptype, material);
}
