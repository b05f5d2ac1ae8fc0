/*
 * Turns one reward row into the icon, name, count, frame and glow of a grid cell. The row's kind
 * chooses a helper that returns a Look, a description that touches no widget, and fillRewardCell
 * copies it into the cell's named children, passing over those that the layout lacks. A reward
 * without a Look leaves these alone but still gets the glow. Captions and the fragment bar come
 * last, from places of the row whose meaning depends on the kind. Filling lifts the name,
 * multiplies the icon's scale and adds nodes, so a cell should be filled once, as a fresh copy.
 */
#include "src/parts/goods/RewardCell.h"

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/base/texts/PopupTexts.h"
#include "src/parts/goods/Items.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/snakes/Skins.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Layout.h"
#include "src/player/User.h"

namespace {
constexpr Size kDownloaded{92, 92};  // a picture of the event's own coin may have any size
constexpr double kNameWidth = 150, kNameLift = 20, kAboveCell = 20, kAboveWidth = 196;
constexpr double kLightMadeFor = 122;  // width of a cell
constexpr int kBehind = -1;
constexpr int kActCoinQuality = 4, kFirstGlowing = 4, kSecondGlowing = 5;
constexpr int64_t kAnyChest = 44001;  // all chests of one kind share a picture
constexpr int64_t kLongCoin = 50, kTimeCoin = 51, kColourDiamond = 52;

// If `iconUrl` is set, `icon` is ignored. An empty name or count is written to the cell as well
// and so clears the layout's text.
struct Look {
    std::string icon, iconUrl, name, count;
    double scale = 1;
    int quality = 0;  // 0: as the layout has it
    bool badge = false;
};

std::string times(const Json& count) { return "x" + count.text("0"); }

// The item gives the quality, and the name if the caller passes an empty one. If the table lacks
// it, the quality is 0 and the layout's frame stays.
Look money(const char* icon, double scale, int64_t itemId, const std::string& name, const Json& count) {
    const Item* item = GD::items[itemId];
    return {.icon = icon,
            .name = name.empty() && item ? AM::plainName(item->itemName) : name,
            .count = times(count),
            .scale = scale,
            .quality = item ? item->quality : 0};
}

Look plain(const Item& item, std::string icon, double scale, const Json& count) {
    return {.icon = std::move(icon) + ".png",
            .name = AM::plainName(item.itemName),
            .count = times(count),
            .scale = scale,
            .quality = item.quality};
}

std::optional<Look> debris(const Item& item, const Json& count) {
    Look look;
    switch (item.itemTpye) {
        case BD::SKIN_FIGHT_DEBRIS:
            look = plain(item, "skin_head_" + std::to_string(item.skin), 0.7, count);
            break;
        case BD::SKIN_KILL_DEBRIS: {
            const std::string icon = AM::killSkinPicture(item.skin);
            look = plain(item, icon.empty() ? item.icon : icon, 0.4, count);
            break;
        }
        default:
            look = plain(item, item.icon, 0.6, count);
    }
    // Set after the switch, because each case replaces the whole Look.
    look.badge = true;
    return look;
}

Look prop(const Item& item, const Json& count) {
    const bool large = item.id == TM::ID_PASSCOIN || item.id == TM::ID_PASSSCORE;
    // An OPTIONAL_BOX with the id 44007, say, shows prop_44001.png but keeps its own name, count
    // and quality.
    const int64_t picture = item.itemTpye == BD::OPTIONAL_BOX ? kAnyChest : item.id;
    return plain(item, "prop_" + std::to_string(picture), large ? 0.35 : 1, count);
}

std::optional<Look> common(int64_t id, const Json& count) {
    const auto icon = AM::getItemIcon(id);
    if (!icon) return {};
    return Look{.icon = icon->icon,
                .name = AM::plainName(icon->item->itemName),
                .count = times(count),
                .scale = icon->iconScale,
                .quality = icon->item->quality};
}

// None: the cell stays as the layout has it.
std::optional<Look> lookOf(const RewardRow& row) {
    // In the rows of the first three cases this place holds the amount, so `id` and `item` must
    // not be used there.
    const int64_t id = row[1].integer();
    const Item* item = GD::items[id];
    switch (row[0].integer()) {
        case TM::HEART_DIAMOND:
            return money("hall/money_2.png", 1.4, TM::ID_DIAMOND, LG::currency::diamond, row[1]);
        case TM::HEART_COIN:
            return money("hall/money_1.png", 1.4, TM::ID_GOLD, LG::currency::coin, row[1]);
        case TM::HEART_ACTCOIN:
            return Look{.iconUrl = PD::actCoinPicture,
                        .name = PD::actCoinName,
                        .count = times(row[1]),
                        .quality = kActCoinQuality};
        case TM::LONG_ACTCOIN:
            // The empty name makes money() take it from the item table, under a fixed id. The
            // amount is in the place after the second, unlike in the three cases above.
            return money("hall/money_50.png", 1.4, kLongCoin, "", row[2]);
        case TM::TIME_ACTCOIN:
            return money("hall/money_51.png", 1.2, kTimeCoin, "", row[2]);
        case TM::CAIZUAN_ACTCOIN:
            return money("hall/money_52.png", 1.2, kColourDiamond, "", row[2]);
        case TM::SKIN_TYPE:
            // row[2] of a skin holds the pieces given in its stead, not an amount, so the count is
            // fixed at 1.
            if (!item) return Look{.icon = "skin_head_" + std::to_string(id) + ".png", .count = "x1"};
            return plain(*item, "skin_head_" + std::to_string(id), 1, 1);
        case TM::SKILL_SKIN_TYPE: {
            const PlainRow* energy = GD::deathEnergy[id];
            // An effect that the table does not know gives no Look, so the cell keeps the layout's
            // icon and texts.
            if (!energy) return {};
            return Look{.icon = AM::killSkinPicture(id),
                        .name = (*energy)["name"].text(),
                        .count = "x1",
                        .scale = 0.6,
                        .quality = item ? item->quality : 0};
        }
        case TM::DEBRIS_TYPE:
            return item ? debris(*item, row[2]) : std::nullopt;
        case TM::PROP_TYPE:
            return item ? std::optional(prop(*item, row[2])) : std::nullopt;
        default:
            return common(id, row[2]);
    }
}

void showIcon(Image* icon, const Look& look) {
    if (!icon) return;
    if (!look.iconUrl.empty()) {
        AM::loadImage(icon, look.iconUrl, kDownloaded);
    } else {
        icon->setPicture(look.icon);
        icon->useNaturalSize();
    }
    // Multiplies the scale that the icon already has: 0.8 with a Look of 0.5 gives 0.4.
    icon->setScale(icon->scaleX() * look.scale);
}

// "Already owned: became 20 pieces of ..."
void showConversion(Node* cell, const RewardRow& row) {
    const int64_t count = row[2].integer();
    if (count <= 0) return;
    // The tip appears even if no fragment item is found for the skin. Only the words need that
    // item.
    if (auto tip = AM::getNode(cell, "tip")) tip->setVisible(true);
    if (const Item* debris = AM::getDebrisDataBySkinId(row[1].integer()))
        AM::addTextAbove(cell, LG::convertTip + debris->itemName + "×" + std::to_string(count), kAboveWidth);
}

Node* addProgress(Node* cell, const RewardRow& row) {
    // A bar needs an `ownSkin` that is present and 0. If it is absent, the row brings no progress,
    // and any other value means that the skin is owned already.
    if (!row[3].isSet() || row[3].integer() != 0) return nullptr;
    Node* bar =
        AM::addDebrisProgress(cell, {cell->width() / 2, cell->height() + kAboveCell}, row[4].number(), row[5].number());
    bar->setVisible(false);
    return bar;
}

// The light plays once. Qualities 4 and 5 then go on with a loop of their own, which includes the
// event's coin, as its quality is fixed at 4.
void shine(Node* cell, int quality) {
    AM::SpinePara para{.loop = false};
    if (quality == kFirstGlowing) para.thenLoop = "animation_zi";
    if (quality == kSecondGlowing) para.thenLoop = "animation_huang";
    Skeleton* light = AM::addSpine(cell, "spine/manghe/qlv_jiesuan_jiangpin", para);
    if (!light) return;
    // A cell 183 wide gets the light at 1.5 times its size.
    light->setScale(cell->width() / kLightMadeFor);
    light->setOrder(kBehind);
}
}  // namespace

Node* fillRewardCell(Node* cell, const RewardRow& row) {
    auto badge = cell->find<Image>("quality");
    auto name = cell->find<Text>("name");
    if (badge) badge->setVisible(false);
    if (auto tip = AM::getNode(cell, "tip")) tip->setVisible(false);
    if (name) {
        name->setAlign(Align::centre);
        name->setBox({kNameWidth, 0});
        name->setAnchor({0.5, 1});
        name->setY(name->y() + kNameLift);
    }
    const std::optional<Look> look = lookOf(row);
    if (look) {
        showIcon(cell->find<Image>("icon"), *look);
        if (name) name->setText(look->name);
        if (auto count = cell->find<Text>("num")) count->setText(look->count);
        const std::string quality = std::to_string(look->quality) + ".png";
        // The frame goes to the "glass" child if there is one, else to the cell itself if that is
        // an image. Quality 0 takes neither branch.
        if (auto glass = cell->find<Image>("glass"); glass && look->quality) {
            glass->setPicture("reward/glass_" + quality);
        } else if (auto* back = dynamic_cast<Image*>(cell); back && look->quality) {
            back->setPicture("itembg_" + quality);
        }
        if (badge && look->badge) {
            badge->setPicture("anomaly" + quality);
            badge->setVisible(true);
        }
    }
    shine(cell, look ? look->quality : 0);

    const int64_t kind = row[0].integer();
    if (kind == TM::SKIN_TYPE || kind == TM::SKILL_SKIN_TYPE) showConversion(cell, row);
    // row[1] is an item's id for some kinds only, so `item` is used below only after a check of
    // the kind.
    const Item* item = GD::items[row[1].integer()];
    const Item* before = kind == TM::COMMON_TYPE ? GD::items[row[3].integer()] : nullptr;  // gold came in its place
    // An item that belongs to a skin is named by the entry under the skin's id. If there is none,
    // the caption is left out.
    if (before && before->skin) before = GD::items[before->skin];
    if (before) AM::addTextAbove(cell, LG::alreadyHave + AM::plainName(before->itemName), kAboveWidth);
    // Filling a cell with an avatar also changes the player's data, so this function does more
    // than draw.
    if (kind == TM::COMMON_TYPE && item && item->itemTpye == BD::AVATAR) PD::setNewHeadId(int(item->id));
    return kind == TM::DEBRIS_TYPE ? addProgress(cell, row) : nullptr;
}
