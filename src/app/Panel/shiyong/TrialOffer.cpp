/*
 * Sets up a window that offers something to try in return for an advertisement. onEnter() reports
 * the showing, loads the layout, prepares the advertisement and passes the taps on to tapClose()
 * and tapUse(). For the goods, skin() describes a skin as Content, cell() builds a node from such
 * a description, and place() finds the numbered spot in the layout.
 */
#include "src/app/Panel/shiyong/TrialOffer.h"

#include "engine/layout/Layouts.h"
#include "engine/scene/Action.h"
#include "engine/widgets/Widgets.h"
#include "src/app/Tools/Ads.h"
#include "src/app/Tools/AM/Animation.h"
#include "src/app/Tools/AM/Common.h"
#include "src/app/Tools/AM/Layout.h"
#include "src/app/Tools/AM/Text.h"
#include "src/app/Tools/GameData.h"
#include "src/app/Tools/GamePointData.h"
#include "src/app/Tools/Languages.h"
#include "src/app/Tools/Machine.h"
#include "src/app/Tools/ParMg.h"

namespace {
// kHeadScale also serves as a mark: cell() recognises a skin's head by it.
constexpr double kCloseFades = 0.5, kHeadScale = 1.2;
constexpr double kCloseUp = 1.75;  // of a head, which fills its bay
}  // namespace

TrialOffer::TrialOffer(const Json& offer, std::string ad, int page) : offer_(offer), ad_(std::move(ad)), page_(page) {}

void TrialOffer::onEnter() {
    dot(GPD::TYPE_SHOW);
    load("shiyong/shiyongPanel.csb");
    AM::placeMusic(this, "fair");
    AM::nodeAction(node("bg"));
    AM::setPos(node("btn_close"), {1, 1});
    // The order of -1 puts the light behind its siblings; the test covers an animation that could
    // not be added.
    if (Skeleton* light = AM::addSpine(node("light"), "spine/shiyong/choujiang_jiemian")) light->setOrder(-1);
    AM::addSpine(node("btn_use/shine"), "spine/shiyong/choujiang_anniu");
    AM::checkAdState(node("btn_use/line/icon"));
    // Without advertisements the button stays, but loses the icon.
    setVisible("btn_use/line/icon", PM.advOpen);
    AM::preloadAd(ad_);
    showClose();
    onTap("btn_close", [this] { tapClose(); });
    onTap("btn_use", [this] { tapUse(); });
}

// An unknown id gives an empty name, while the icon's name is still formed from the id, as in
// skin_head_12.png.
TrialOffer::Content TrialOffer::skin(int64_t id) {
    const Item* item = GD::items[id];
    return {.name = item ? AM::removePattern(item->itemName, LG::skinSplitStr) : "",
            .icon = "skin_head_" + std::to_string(id) + ".png",
            .text = LG::legentSkin,
            .scale = kHeadScale};
}

Ref<Node> TrialOffer::cell(const Content& content) {
    Ref<Node> made = Layouts::load("shiyong/cell.csb");
    const ByName cell(made);
    cell.setText("name", content.name);
    cell.setText("text", content.text);
    cell.setText("count", "x" + content.count.text());
    // Content without a count, such as that from skin(), hides the label.
    cell.setVisible("count", content.count.exists());
    cell.setPicture("icon", content.icon);
    cell.node("icon")->setScale(content.scale);
    // The exact comparison holds because skin() stores this very constant. Any other content given
    // the same scale would have its stage enlarged too.
    if (content.scale == kHeadScale) cell.node("stage")->setScale(kCloseUp);
    return made;
}

// The enum's number is part of the node's name: value 2 looks for place_2.
Found<Node> TrialOffer::place(Place which) const { return node("place_" + std::to_string(which)); }

void TrialOffer::showClose() {
    auto button = node("btn_close");
    button->setVisible(true);
    // Starts from zero so that the fade has something to raise.
    button->setOpacity(0);
    button->run(Act::fadeIn(kCloseFades));
}

void TrialOffer::dot(const std::string& ptype, const std::string& material) const {
    Machine::pageDot(page_, ptype, material);
}
