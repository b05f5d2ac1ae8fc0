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
// What dressing adds to a widget, so that the next item finds it bare.
constexpr const char *kFrame = "item_frame", *kFront = "item_front", *kBadge = "item_badge", *kLight = "item_light";
constexpr int kFrameOrder = -2, kBadgeOrder = -1, kFrontOrder = 1;
constexpr Size kPlainFrame{130, 123};  // without a frame to be seen
constexpr const char* kNoPicture = "common/bg_2.png";
constexpr double kLargeIcons = 0.35;                                         // of tokens whose pictures are large
constexpr int64_t kMoneyTicket = 60, kDiamondTicket = 61, kFilmTicket = 62;  // of the ticket draws
constexpr double kNameSize = 24, kProgressSize = 20, kConvertedSize = 20, kConvertedWidth = 170, kOutside = 20;
constexpr Vec2 kMarkInset{10, 10}, kCountInset{15, 10};
constexpr Color kOutline{47, 49, 112}, kConverted{255, 228, 109};
constexpr double kLightScale = 1.3, kGuard = 0.5;

std::string numbered(const char* name, int number) { return name + std::to_string(number) + ".png"; }
std::string times(const Json& count) { return "x" + count.text("0"); }
Vec2 middleOf(const Node* node) { return {node->width() / 2, node->height() / 2}; }

void removeAll(Node* node, const char* name) {
    while (Node* old = node->child(name)) old->remove();
}

// Other props have pictures of two sizes.
double scaleOfProp(int64_t id, double usual) {
    switch (id) {
        case TM::ID_REVIVECARD:
        case TM::ID_TICKET:
        case TM::ID_CHATLABA:
        case TM::ID_HAPPYCOIN:
        case TM::ID_HAPPYSCORE:
        case kMoneyTicket:
        case kDiamondTicket:
        case kFilmTicket:
            return 1;
        case TM::ID_PASSCOIN:
        case TM::ID_PASSSCORE:
        case TM::ID_ZHANBUCOIN:
            return kLargeIcons;
        default:
            return usual;
    }
}

bool hasDisplay(const Item& item) {
    switch (item.itemTpye) {
        case BD::CURRENCY:
            return item.id == TM::ID_GOLD || item.id == TM::ID_DIAMOND;
        case BD::SKIN_KILL_DEBRIS:
            return GD::deathEnergy[item.skin];
        case BD::COIN_IN:
            return item.id >= TM::ID_TIME_COIN && item.id <= TM::ID_COLOR_DIAMOND_GIFT;
        default:
            return true;
    }
}

// Off the middle of the icon; none for whole items.
std::optional<Vec2> badgeOffset(int kind) {
    if (kind == BD::SKIN_FIGHT_DEBRIS || kind == BD::PENDANT_DEBRIS) return Vec2{2, -2};
    if (kind == BD::SKIN_KILL_DEBRIS) return Vec2{6, -6};
    return {};
}

void showPicture(Image* image, const AM::ItemIcon& icon) {
    if (!icon.iconPlist || FileUtils::judgeIsInPlist(icon.icon)) image->setPicture(icon.icon);
    image->useNaturalSize();
}

void addBadge(Image* image, const AM::ItemIcon& icon) {
    if (icon.suipianIcon.empty()) return;
    auto badge = make<Image>(icon.suipianIcon);
    badge->setName(kBadge);
    badge->setPosition(middleOf(image) + icon.suipianOffset);
    badge->setScale(1 / icon.iconScale);
    image->addChild(badge, kBadgeOrder);
}

Text* addText(Node* parent, const std::string& words, double size, Vec2 at, Color color = {}) {
    auto* text = parent->add<Text>(words, size, color);
    text->setOutline(kOutline, 2);
    text->setPosition(at);
    return text;
}

// --- What stands before an icon, in the points of its frame

void showConversion(Node* front, const AM::ItemPara& para) {
    const Item* became = GD::items[para.changeId];
    if (!became) return;
    AM::addTextAbove(front, LG::convertTip + AM::plainName(became->itemName) + "×" + para.changeNum.text("0"),
                     kConvertedWidth);
}

void showCount(Node* front, const AM::ItemPara& para, int kind, Size corner) {
    const bool owned = para.changeId > 0;
    if (owned) showConversion(front, para);
    else if ((kind == BD::SKIN_FIGHT_DEBRIS || kind == BD::SKIN_KILL_DEBRIS) && !para.ownSkin) {
        AM::addDebrisProgress(front, {front->width() / 2, front->height() + kOutside},
                              para.afterNum.value_or(double(BD::GetBackpackCountByItemId(para.itemId))),
                              para.comDebrisNeed);
    }
    Ref<Node> mark;
    if (owned) mark = make<Image>("common/alreadyHave.png");
    else mark = make<BitmapText>("font/mnaghe_awardcount.fnt", times(para.count));
    const Vec2 inset = owned ? kMarkInset : kCountInset;
    mark->setAnchor({1, 0});
    mark->setPosition({corner.width - inset.x, inset.y});
    front->addChild(mark);
}
}  // namespace

namespace AM {
std::optional<ItemIcon> getItemIcon(int64_t itemId) {
    const Item* item = GD::items[itemId];
    if (!item || !hasDisplay(*item)) return {};
    ItemIcon icon{.item = item, .itemBg = numbered("itembg_", item->quality), .icon = kNoPicture};
    if (const ItemIconRule* rule = GD::itemConfig[item->itemTpye]) {
        icon.icon = item->icon + ".png";
        icon.iconPlist = rule->iconPlist;
        icon.iconScale = rule->iconScale / 100;
    }
    if (item->itemTpye == BD::OTHER) icon.iconScale = scaleOfProp(itemId, icon.iconScale);
    if (auto offset = badgeOffset(item->itemTpye)) {
        icon.suipianIcon = numbered("anomaly", item->quality);
        icon.suipianOffset = *offset;
    }
    return icon;
}

void showItemIcon(Image* image, const ItemIcon& icon, double scale) {
    if (!image) return;
    removeAll(image, kBadge);
    showPicture(image, icon);
    image->setScale(scale * icon.iconScale);
    addBadge(image, icon);
}

Node* addDebrisProgress(Node* parent, Vec2 at, double now, double need) {
    need = std::max(need, 1.0);
    auto* back = parent->add<Image>("common/progress_bg.png");
    back->setName("progressBg");
    back->setPosition(at);
    auto* bar = back->add<Bar>();
    bar->setPicture("common/progress_front.png");
    bar->setPosition(middleOf(back));
    bar->setPercent(now * 100 / need);
    back->add<Image>("common/progress_arrow.png")->setPosition({back->width(), back->height() / 2});
    addText(back, Json(now).text() + "/" + Json(need).text(), kProgressSize, middleOf(back));
    return back;
}

void addTextAbove(Node* cell, const std::string& words, double width) {
    auto* text = addText(cell, words, kConvertedSize, {cell->width() / 2, cell->height() + kOutside}, kConverted);
    text->setAlign(Align::centre);
    text->setShrink(true);
    text->setBox({width, 0});
}

void setItemIcon(const ItemPara& para) {
    const auto icon = getItemIcon(para.itemId);
    Image* view = para.imageView;
    if (!view || !icon) return;
    for (const char* name : {kFrame, kFront}) removeAll(view, name);
    showItemIcon(view, *icon, para.defaultScale);

    // What is added keeps its own size, whatever the icon's scale.
    const double own = 1 / (para.defaultScale * icon->iconScale);
    auto add = [&](Ref<Node> node, const char* name, int order) {
        node->setName(name);
        node->setPosition(middleOf(view));
        node->setScale(own);
        view->addChild(node, order);
    };
    Size frame = kPlainFrame;
    if (para.showBg) {
        auto back = make<Image>(icon->itemBg);
        frame = back->size();
        add(back, kFrame, kFrameOrder);
    }
    auto front = make<Node>();
    front->setSize(frame);
    add(front, kFront, kFrontOrder);
    if (para.showName) addText(front, plainName(icon->item->itemName), kNameSize, {frame.width / 2, -kOutside});
    if (para.count.exists()) showCount(front, para, icon->item->itemTpye, para.bgSize.value_or(frame));
}

void updateCommonItem(Node* node, const CommonItem& data) {
    if (!node) return;
    for (const char* name : {"itembg", "num", kLight}) removeAll(node, name);
    setItemIcon({.imageView = node->find<Image>("icon"),
                 .itemId = data.itemId,
                 .showBg = true,
                 .showName = data.showName,
                 .count = data.num,
                 .afterNum = data.afterNum,
                 .comDebrisNeed = data.comDebrisNeed});
    if (data.showLight) {
        Skeleton* light = addSpine(node, "spine/vipFreeAd/tianjiangtequan", {.playName = "button_fang"});
        if (light) light->setName(kLight), light->setScale(kLightScale);
    }
    const ByName cell(node);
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
    if (image) image->setVisible(icon.has_value());  // a cell that is used again does not show what it held before
    if (image && icon) {
        struct Scale {
            double given = 0, shown = 0;
        };
        static PerNode<Scale> scales;
        Scale& scale = scales.of(image);
        if (image->scaleX() != scale.shown) scale.given = image->scaleX();  // else a cell that is used again
        image->removeChildren();
        showItemIcon(image, *icon, scale.given);
        scale.shown = image->scaleX();
    }
    ByName(item).setText("num", times(num));
}

void showItem(Node* cell, int64_t id, const Json& num, Node* screen) {
    setItemDataSimple(cell, id, num);
    const auto icon = getItemIcon(id);
    if (!cell || !icon) return;
    if (auto* frame = dynamic_cast<Image*>(cell)) frame->setPicture(icon->itemBg);
    cell->onClick([id, look = Weak<Node>(screen)] {
        playSound(TM::CLICK_BUT);
        if (isValid(look) && getButtonState(kGuard)) awardDetails(look.get(), id);
    });
}

std::string plainName(std::string itemName) {
    for (const char* kind : {LG::skinSplitStr, LG::killSplitStr, LG::niChangSplitStr, LG::guajianSplitStr, "(表情)",
                             "(气泡)", "(聊天称号)"})
        itemName = removePattern(itemName, kind);
    return itemName;
}

Color getQualityColor(int quality) {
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
