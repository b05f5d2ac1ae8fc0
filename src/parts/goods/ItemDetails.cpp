// The pop-up that describes an item (AM::awardDetails).
#include "engine/input/InfoWindow.h"
#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/RichText.h"
#include "src/parts/goods/Items.h"
#include "src/parts/widgets/ByName.h"
#include "src/parts/widgets/Layout.h"

namespace {
constexpr Color kTextColor{106, 108, 165};
constexpr double kWidth = 300, kFontSize = 24;  // of the description

struct DetailsPopup : Node, InfoWindow {};
}  // namespace

namespace AM {
void awardDetails(Node* parentNode, int64_t id) {
    const Item* item = GD::items[id];
    // Covers an unknown item, a missing parent and a layout that doesn't load: `content` is null
    // in each case and no pop-up appears.
    const Ref<Node> content = item && parentNode ? Layouts::load("day7Happy/awardDetail.csb") : nullptr;
    if (!content) return;
    const auto popup = make<DetailsPopup>();
    popup->addChild(content);
    popup->setName("awardDetail");
    popup->setPosition(getDisplayCenter());
    const ByName view(popup);
    setSize(view.node("touch"));
    // A tap on the list closes the pop-up as well as one on the area around it. The callbacks hold
    // a plain pointer, so they don't own the pop-up they are part of.
    for (const char* name : {"touch", "ListView_1"}) view.onTap(name, [popup = popup.get()] { popup->remove(); });
    view.setPicture("quality", "itembg_" + std::to_string(item->quality) + ".png");
    view.setText("name", plainName(item->itemName));
    // An item without a display still gets its name, background and description, just no icon.
    if (const auto icon = getItemIcon(id)) {
        // 1.4 and 2 are multiplied by the item's own icon scale in showItemIcon.
        showItemIcon(view.node<Image>("quality/icon"), *icon, 1.4);
        showItemIcon(view.node<Image>("box/icon2"), *icon, 2);
    }
    view.setVisible("box", item->fields["IsNiChang"].integer() != 0);
    if (auto list = view.node<ListView>("ListView_1")) {
        list->setScrollBarVisible(false);
        addRichText(list, {.width = kWidth})->push({.color = kTextColor, .text = item->itemDes, .size = kFontSize});
    }
    // Added last, when the content is already filled in.
    parentNode->addChild(popup);
}
}  // namespace AM
