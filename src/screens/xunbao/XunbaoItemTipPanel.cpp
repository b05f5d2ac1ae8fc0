/*
 * Fills a card with one cell for each prop of the chest, lays the cells out, and then places the
 * card above the given point, held back from the right edge.
 */
#include "src/screens/xunbao/XunbaoItemTipPanel.h"

#include "engine/widgets/Widgets.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kGap = 10, kPadding = 20, kMargin = 12, kShiftRight = 50;
constexpr Color kClaimedColor{178, 178, 178};
}  // namespace

void XunbaoItemTipPanel::onEnter() {
    load("xunbao/XunbaoItemTip.csb");
    auto touch = node("touch");
    touch->setSwallowTouches(false);
    touch->onClick([this] { close(); });
    auto card = node("Image_1");
    Ref<Node> sample = node("awardItem")->detach();
    for (const Json& prop : chest_.props) {
        Ref<Node> cell = sample->clone();
        card->addChild(cell);
        cell->setY(card->height() / 2);
        AM::showItem(cell->find("cell"), prop["id"].integer(), prop["num"], this);
        const bool isClaimed = chest_.status == HuntChest::claimed;
        cell->find("cell")->setTint(isClaimed ? kClaimedColor : Color{});
        cell->find("Image_get")->setVisible(isClaimed);
    }
    // Comes before the placing below, which reads the card's width.
    AM::sortChildren(card, {.gap = kGap, .padding = kPadding});
    // Half the card's height is added because the position is that of its middle; its lower edge
    // then meets the chest's upper edge.
    Vec2 position = card->parent()->localPoint(top_) + Vec2{kShiftRight, card->height() / 2};
    // Keeps the card of the last chest on the screen.
    const double maxX = card->parent()->width() - card->width() / 2 - kMargin;
    // With a parent 750 wide and a card 300 wide, maxX is 750 - 150 - 12 = 588, so an x of 650
    // becomes 588.
    card->setPosition({std::min(position.x, maxX), position.y});
}
