#include "src/screens/xunbao/XunbaoItemTipPanel.h"

#include "engine/widgets/Widgets.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr double kGap = 10, kBeside = 20, kMargin = 12, kRight = 50;
constexpr Color kTaken{178, 178, 178};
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
        const bool taken = chest_.status == HuntChest::claimed;
        cell->find("cell")->setTint(taken ? kTaken : Color{});
        cell->find("Image_get")->setVisible(taken);
    }
    AM::sortChildren(card, {.gap = kGap, .padding = kBeside});
    Vec2 at = card->parent()->localPoint(top_) + Vec2{kRight, card->height() / 2};
    const double most = card->parent()->width() - card->width() / 2 - kMargin;  // the last chest stands at the edge
    card->setPosition({std::min(at.x, most), at.y});
}
