/*
 * Works out how an item looks and puts it onto widgets. `getItemIcon` joins the item's row, the
 * rule of its type and some exceptions into an ItemIcon; `showItemIcon` applies picture, scale and
 * badge; `setItemIcon` adds the frame, name and count around that. The cell functions build on
 * these and add taps and marks. Widgets are reused for other items, so added nodes carry fixed
 * names by which the next call removes them. Children take on the icon's scale, so the code gives
 * them an inverse one where they must keep their size.
 */
#include "src/parts/goods/Items.h"

#include "engine/text/BitmapText.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/MainScene.h"
#include "src/base/hub/TagMg.h"
#include "src/base/io/FileUtils.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/ByName.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/PerNode.h"

namespace {
// Names of the nodes that this file adds to a widget. They are removed before the widget shows another item.
constexpr const char *kFrameName = "item_frame", *kFrontName = "item_front", *kBadgeName = "item_badge",
                     *kLightName = "item_light";
// Lower orders are drawn first: the frame lies under the badge, and the texts lie above both.
constexpr int kFrameOrder = -2, kBadgeOrder = -1, kFrontOrder = 1;
constexpr Size kNoFrameSize{130, 123};  // the room for texts if no frame is shown
constexpr const char* kNoPicture = "common/bg_2.png";
constexpr double kLargeIconScale = 0.35;  // for tokens with large pictures
constexpr double kNameFontSize = 24, kProgressFontSize = 20, kConvertedFontSize = 20, kConvertedWidth = 170,
                 kTextDistance = 20;
constexpr Vec2 kOwnedMarkInset{10, 10}, kCountInset{15, 10};
constexpr Color kOutline{47, 49, 112}, kConverted{255, 228, 109};
constexpr double kLightScale = 1.3, kGuardSeconds = 0.5;

std::string pictureName(const char* name, int number) { return name + std::to_string(number) + ".png"; }
std::string countText(const Json& count) { return "x" + count.text("0"); }
Vec2 middleOf(const Node* node) { return {node->width() / 2, node->height() / 2}; }

// Loops because several children can carry the same name, and `child` returns one at a time.
void removeAll(Node* node, const char* name) {
    while (Node* old = node->child(name)) old->remove();
}

// Returns the scale of an item of the kind "other", whose pictures have two sizes.
double otherItemScale(int64_t id, double defaultScale) {
    // The first group ignores the scale from the table, the second has large pictures that must
    // shrink, and other ids keep the scale passed in.
    switch (id) {
        case TM::ID_REVIVECARD:
        case TM::ID_TICKET:
        case TM::ID_CHATLABA:
        case TM::ID_HAPPYCOIN:
        case TM::ID_HAPPYSCORE:
        case TM::ID_MONEY_TICKET:
        case TM::ID_DIAMOND_TICKET:
        case TM::ID_FILM_TICKET:
            return 1;
        case TM::ID_PASSCOIN:
        case TM::ID_PASSSCORE:
        case TM::ID_ZHANBUCOIN:
            return kLargeIconScale;
        default:
            return defaultScale;
    }
}

// Items that fail here get no icon from getItemIcon, so the functions that rely on it skip their
// picture.
bool hasDisplay(const Item& item) {
    switch (item.itemTpye) {
        case BD::CURRENCY:
            return item.id == TM::ID_GOLD || item.id == TM::ID_DIAMOND;
        case BD::SKIN_KILL_DEBRIS:
            // A fragment can be shown only if its skin has a row in deathEnergy.
            return GD::deathEnergy[item.skin];
        case BD::COIN_IN:
            // Compares a range of ids, so the ids between these two must all belong to coins with
            // a picture.
            return item.id >= TM::ID_TIME_COIN && item.id <= TM::ID_COLOR_DIAMOND_GIFT;
        default:
            return true;
    }
}

// Position of a fragment's badge, relative to the icon's middle. Whole items have no badge.
std::optional<Vec2> badgeOffset(int kind) {
    if (kind == BD::SKIN_FIGHT_DEBRIS || kind == BD::PENDANT_DEBRIS) return Vec2{2, -2};
    if (kind == BD::SKIN_KILL_DEBRIS) return Vec2{6, -6};
    return {};
}

void showPicture(Image* image, const AM::ItemIcon& icon) {
    // An icon that should be in a plist but isn't found there is not set, so the image keeps its
    // former picture.
    if (!icon.iconPlist || FileUtils::judgeIsInPlist(icon.icon)) image->setPicture(icon.icon);
    // Frame and badge are placed by the image's size, so this must happen before they are added.
    image->useNaturalSize();
}

void addBadge(Image* image, const AM::ItemIcon& icon) {
    if (icon.suipianIcon.empty()) return;
    auto badge = make<Image>(icon.suipianIcon);
    badge->setName(kBadgeName);
    badge->setPosition(middleOf(image) + icon.suipianOffset);
    // Cancels the icon's own scale but not the caller's. With iconScale 0.5 and a caller's scale
    // of 2, the image has scale 1 and the badge 2, so the badge still grows with the cell.
    badge->setScale(1 / icon.iconScale);
    image->addChild(badge, kBadgeOrder);
}

Text* addText(Node* parent, const std::string& words, double size, Vec2 at, Color color = {}) {
    auto* text = parent->add<Text>(words, size, color);
    text->setOutline(kOutline, 2);
    text->setPosition(at);
    return text;
}

// --- Texts and marks in front of an icon, in points of its frame

void showConversion(Node* front, const AM::ItemPara& para) {
    const Item* newItem = GD::items[para.changeId];
    // An unknown new item leaves out just this text; showCount still adds the mark for an owned
    // item.
    if (!newItem) return;
    AM::addTextAbove(front, LG::convertTip + AM::plainName(newItem->itemName) + "×" + para.changeNum.text("0"),
                     kConvertedWidth);
}

void showCount(Node* front, const AM::ItemPara& para, int kind, Size corner) {
    // A changeId means that the player had the item already and got another one for it. The cell
    // then shows the conversion and a mark instead of the count.
    const bool wasOwned = para.changeId > 0;
    if (wasOwned) showConversion(front, para);
    else if ((kind == BD::SKIN_FIGHT_DEBRIS || kind == BD::SKIN_KILL_DEBRIS) && !para.ownSkin) {
        // Sits at the same height as the conversion text, so the two exclude each other.
        // `afterNum` replaces the number from the bag if the caller gives one.
        AM::addDebrisProgress(front, {front->width() / 2, front->height() + kTextDistance},
                              para.afterNum.value_or(double(BD::GetBackpackCountByItemId(para.itemId))),
                              para.comDebrisNeed);
    }
    Ref<Node> mark;
    if (wasOwned) mark = make<Image>("common/alreadyHave.png");
    else mark = make<BitmapText>("font/mnaghe_awardcount.fnt", countText(para.count));
    const Vec2 inset = wasOwned ? kOwnedMarkInset : kCountInset;
    // Anchored at the lower right, so longer counts grow to the left. In a frame 130 wide, the
    // right edge of a count is at 115, 10 above the bottom.
    mark->setAnchor({1, 0});
    mark->setPosition({corner.width - inset.x, inset.y});
    front->addChild(mark);
}
}  // namespace

namespace AM {
std::optional<ItemIcon> getItemIcon(int64_t itemId) {
    const Item* item = GD::items[itemId];
    if (!item || !hasDisplay(*item)) return {};
    ItemIcon icon{.item = item, .itemBg = pictureName("itembg_", item->quality), .icon = kNoPicture};
    // A type without a rule keeps kNoPicture and the default scale of ItemIcon.
    if (const ItemIconRule* rule = GD::itemConfig[item->itemTpye]) {
        icon.icon = item->icon + ".png";
        icon.iconPlist = rule->iconPlist;
        // The table holds percent: 80 becomes 0.8.
        icon.iconScale = rule->iconScale / 100;
    }
    // Must come after the rule, whose scale is the default for ids that have no exception.
    if (item->itemTpye == BD::OTHER) icon.iconScale = otherItemScale(itemId, icon.iconScale);
    if (auto offset = badgeOffset(item->itemTpye)) {
        icon.suipianIcon = pictureName("anomaly", item->quality);
        icon.suipianOffset = *offset;
    }
    return icon;
}

void showItemIcon(Image* image, const ItemIcon& icon, double scale) {
    if (!image) return;
    // addBadge always adds a new node, so the badge of the previous item has to go first, even if
    // the new item has none.
    removeAll(image, kBadgeName);
    showPicture(image, icon);
    image->setScale(scale * icon.iconScale);
    addBadge(image, icon);
}

Node* addDebrisProgress(Node* parent, Vec2 at, double now, double need) {
    // Avoids a division by zero. 3 of 10 gives 30 percent; a need of 0 counts as 1, in the bar and
    // in the text.
    need = std::max(need, 1.0);
    auto* back = parent->add<Image>("common/progress_bg.png");
    back->setName("progressBg");
    back->setPosition(at);
    auto* bar = back->add<Bar>();
    bar->setPicture("common/progress_front.png");
    bar->setPosition(middleOf(back));
    bar->setPercent(now * 100 / need);
    back->add<Image>("common/progress_arrow.png")->setPosition({back->width(), back->height() / 2});
    addText(back, Json(now).text() + "/" + Json(need).text(), kProgressFontSize, middleOf(back));
    return back;
}

void addTextAbove(Node* cell, const std::string& words, double width) {
    auto* text =
        addText(cell, words, kConvertedFontSize, {cell->width() / 2, cell->height() + kTextDistance}, kConverted);
    text->setAlign(Align::centre);
    text->setShrink(true);
    text->setBox({width, 0});
}

void setItemIcon(const ItemPara& para) {
    const auto icon = getItemIcon(para.itemId);
    Image* view = para.imageView;
    // Returns before anything is removed, so for an item without a display the widget keeps what
    // it showed.
    if (!view || !icon) return;
    // The badge isn't in this list because showItemIcon removes it itself.
    for (const char* name : {kFrameName, kFrontName}) removeAll(view, name);
    // Has to run before `add` is used, since it sets the size from which `middleOf(view)` places
    // the nodes.
    showItemIcon(view, *icon, para.defaultScale);

    // Added nodes keep their own size, whatever the scale of the icon.
    const double inverseScale = 1 / (para.defaultScale * icon->iconScale);
    // With a defaultScale of 1 and an iconScale of 0.5, the image is at 0.5 and the added nodes at
    // 2, which cancel out. Neither factor may be 0.
    auto add = [&](Ref<Node> node, const char* name, int order) {
        node->setName(name);
        node->setPosition(middleOf(view));
        node->setScale(inverseScale);
        view->addChild(node, order);
    };
    Size frame = kNoFrameSize;
    if (para.showBg) {
        auto back = make<Image>(icon->itemBg);
        // The frame's real size becomes the room for the texts; without a frame it stays 130 by
        // 123.
        frame = back->size();
        add(back, kFrameName, kFrameOrder);
    }
    auto front = make<Node>();
    // Has the size of the frame, so that name, count and progress can be placed in the frame's
    // points, whatever the icon's size.
    front->setSize(frame);
    add(front, kFrontName, kFrontOrder);
    if (para.showName)
        addText(front, plainName(icon->item->itemName), kNameFontSize, {frame.width / 2, -kTextDistance});
    // `bgSize` moves just the corner where the count or mark sits; the name and the progress still
    // follow the frame.
    if (para.count.exists()) showCount(front, para, icon->item->itemTpye, para.bgSize.value_or(frame));
}

void updateCommonItem(Node* node, const CommonItem& data) {
    if (!node) return;
    // "itembg" and "num" are removed because setItemIcon draws its own frame and count. The light
    // is removed since it would pile up with each update.
    for (const char* name : {"itembg", "num", kLightName}) removeAll(node, name);
    setItemIcon({.imageView = node->find<Image>("icon"),
                 .itemId = data.itemId,
                 .showBg = true,
                 .showName = data.showName,
                 .count = data.num,
                 .afterNum = data.afterNum,
                 .comDebrisNeed = data.comDebrisNeed});
    if (data.showLight) {
        Skeleton* light = addSpine(node, "spine/vipFreeAd/tianjiangtequan", {.playName = "button_fang"});
        if (light) {
            light->setName(kLightName);
            light->setScale(kLightScale);
        }
    }
    const ByName cell(node);
    // The tap comes after this call has returned, so the callback copies what it needs from
    // `data`. A caller's callback takes the place of the details, even if showInfo is set.
    cell.onTap("Panel_touch", [id = data.itemId, info = data.showInfo, callback = data.callback] {
        if (callback) callback();
        else if (info) awardDetails(MainScene::root(), id);
    });
    cell.setVisible("redPoint", data.showRedPoint);
    cell.setVisible("Image_gou", data.showGou);
}

void setItemDataSimple(Node* item, int64_t id, const Json& num) {
    if (!item) return;
    auto image = item->find<Image>("Image_icon");
    const auto icon = getItemIcon(id);
    if (image) image->setVisible(icon.has_value());  // hides the icon of the previous item
    if (image && icon) {
        struct Scale {
            double fromLayout = 0, current = 0;
        };
        // Kept for each image between calls, because this function overwrites the very scale that
        // it starts from. With 0.8 from the layout and an icon scale of 0.5, it sets 0.4. The next
        // call finds 0.4 equal to `current`, so it starts from 0.8 again and not from 0.4.
        static PerNode<Scale> scales;
        Scale& scale = scales.of(image);
        // A different scale was set since the last call, not by this function.
        if (image->scaleX() != scale.current) scale.fromLayout = image->scaleX();
        // Clears more than the badge: a frame and texts left by setItemIcon go as well.
        image->removeChildren();
        showItemIcon(image, *icon, scale.fromLayout);
        // Read back from the node and not calculated, so that the comparison in the next call sees
        // exactly the value that the node stores.
        scale.current = image->scaleX();
    }
    // Also runs for items that can't be displayed, whose icon is hidden above.
    ByName(item).setText("num", countText(num));
}

void showItem(Node* cell, int64_t id, const Json& num, Node* screen) {
    setItemDataSimple(cell, id, num);
    const auto icon = getItemIcon(id);
    if (!cell || !icon) return;
    // A cell that isn't an image itself has no place for the background and is left as it is.
    if (auto* frame = dynamic_cast<Image*>(cell)) frame->setPicture(icon->itemBg);
    // The screen can be gone by the time of the tap, so it is held weakly and checked first. The
    // guard keeps quick repeated taps from opening several pop-ups; the sound plays regardless.
    cell->onClick([id, screen = Weak<Node>(screen)] {
        playSound(TM::CLICK_BUT);
        if (isValid(screen) && getButtonState(kGuardSeconds)) awardDetails(screen.get(), id);
    });
}

// Works on its own copy and removes one marker after another, so a name with two different markers
// loses both.
std::string plainName(std::string itemName) {
    for (const char* suffix : {LG::skinSplitStr, LG::killSplitStr, LG::niChangSplitStr, LG::guajianSplitStr, "(表情)",
                               "(气泡)", "(聊天称号)"})
        itemName = removePattern(itemName, suffix);
    return itemName;
}

Color getQualityColor(int quality) {
    // Qualities outside 4 to 8 share the default colour.
    switch (quality) {
        case 4:
            return {96, 86, 163};
        case 5:
            return {137, 77, 0};
        case 6:
            return {255, 255, 255};
        case 7:
            return {15, 88, 180};
        case 8:
            return {255, 222, 37};
        default:
            return {42, 121, 81};
    }
}
}  // namespace AM
