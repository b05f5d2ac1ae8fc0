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
constexpr Size kDownloadedSize{92, 92};  // for the event's coin, whose picture may have any size
constexpr double kNameWidth = 150, kNameOffset = 20, kProgressDistance = 20, kTextAboveWidth = 196;
constexpr double kLightCellWidth = 122;
constexpr int kLightOrder = -1;
constexpr int kActCoinQuality = 4, kVioletLightQuality = 4, kYellowLightQuality = 5;
constexpr int64_t kChestPicture = 44001;  // number of the picture that all chests share

struct Look {
    std::string icon, iconUrl, name, count;
    double scale = 1;
    int quality = 0;        // 0: the layout's frame stays
    bool hasBadge = false;  // of a fragment
};

std::string countText(const Json& count) { return "x" + count.text("0"); }

Look currencyLook(const char* icon, double scale, int64_t itemId, const std::string& name, const Json& count) {
    const Item* item = GD::items[itemId];
    return {.icon = icon,
            .name = name.empty() && item ? AM::plainName(item->itemName) : name,
            .count = countText(count),
            .scale = scale,
            .quality = item ? item->quality : 0};
}

Look itemLook(const Item& item, std::string icon, double scale, const Json& count) {
    return {.icon = std::move(icon) + ".png",
            .name = AM::plainName(item.itemName),
            .count = countText(count),
            .scale = scale,
            .quality = item.quality};
}

std::optional<Look> fragmentLook(const Item& item, const Json& count) {
    Look look;
    switch (item.itemTpye) {
        case BD::SKIN_FIGHT_DEBRIS:
            look = itemLook(item, "skin_head_" + std::to_string(item.skin), 0.7, count);
            break;
        case BD::SKIN_KILL_DEBRIS: {
            const std::string icon = AM::killSkinPicture(item.skin);
            look = itemLook(item, icon.empty() ? item.icon : icon, 0.4, count);
            break;
        }
        default:
            look = itemLook(item, item.icon, 0.6, count);
    }
    look.hasBadge = true;
    return look;
}

Look propLook(const Item& item, const Json& count) {
    const bool hasLargePicture = item.id == TM::ID_PASSCOIN || item.id == TM::ID_PASSSCORE;
    const int64_t picture = item.itemTpye == BD::OPTIONAL_BOX ? kChestPicture : item.id;
    return itemLook(item, "prop_" + std::to_string(picture), hasLargePicture ? 0.35 : 1, count);
}

std::optional<Look> commonLook(int64_t id, const Json& count) {
    const auto icon = AM::getItemIcon(id);
    if (!icon) return {};
    return Look{.icon = icon->icon,
                .name = AM::plainName(icon->item->itemName),
                .count = countText(count),
                .scale = icon->iconScale,
                .quality = icon->item->quality};
}

// Returns nothing for an unknown reward, whose cell stays as in the layout.
std::optional<Look> lookOf(const RewardRow& row) {
    const int64_t id = row[1].integer();
    const Item* item = GD::items[id];
    switch (row[0].integer()) {
        case TM::HEART_DIAMOND:
            return currencyLook("hall/money_2.png", 1.4, TM::ID_DIAMOND, LG::currency::diamond, row[1]);
        case TM::HEART_COIN:
            return currencyLook("hall/money_1.png", 1.4, TM::ID_GOLD, LG::currency::coin, row[1]);
        case TM::HEART_ACTCOIN:
            return Look{.iconUrl = PD::actCoinPicture,
                        .name = PD::actCoinName,
                        .count = countText(row[1]),
                        .quality = kActCoinQuality};
        case TM::LONG_ACTCOIN:
            return currencyLook("hall/money_50.png", 1.4, TM::ID_LONG_COIN, "", row[2]);
        case TM::TIME_ACTCOIN:
            return currencyLook("hall/money_51.png", 1.2, TM::ID_TIME_COIN, "", row[2]);
        case TM::CAIZUAN_ACTCOIN:
            return currencyLook("hall/money_52.png", 1.2, TM::ID_COLOR_DIAMOND, "", row[2]);
        case TM::SKIN_TYPE:
            if (!item) return Look{.icon = "skin_head_" + std::to_string(id) + ".png", .count = "x1"};
            return itemLook(*item, "skin_head_" + std::to_string(id), 1, 1);
        case TM::SKILL_SKIN_TYPE: {
            const PlainRow* energy = GD::deathEnergy[id];
            if (!energy) return {};
            return Look{.icon = AM::killSkinPicture(id),
                        .name = (*energy)["name"].text(),
                        .count = "x1",
                        .scale = 0.6,
                        .quality = item ? item->quality : 0};
        }
        case TM::DEBRIS_TYPE:
            return item ? fragmentLook(*item, row[2]) : std::nullopt;
        case TM::PROP_TYPE:
            return item ? std::optional(propLook(*item, row[2])) : std::nullopt;
        default:
            return commonLook(id, row[2]);
    }
}

void showIcon(Image* icon, const Look& look) {
    if (!icon) return;
    if (!look.iconUrl.empty()) {
        AM::loadImage(icon, look.iconUrl, kDownloadedSize);
    } else {
        icon->setPicture(look.icon);
        icon->useNaturalSize();
    }
    icon->setScale(icon->scaleX() * look.scale);
}

// Shows which fragments the player got instead of a skin that they had already.
void showConversion(Node* cell, const RewardRow& row) {
    const int64_t count = row[2].integer();
    if (count <= 0) return;
    if (auto tip = AM::getNode(cell, "tip")) tip->setVisible(true);
    if (const Item* fragment = AM::getDebrisDataBySkinId(row[1].integer()))
        AM::addTextAbove(cell, LG::convertTip + fragment->itemName + "×" + std::to_string(count), kTextAboveWidth);
}

Node* addProgress(Node* cell, const RewardRow& row) {
    if (!row[3].isSet() || row[3].integer() != 0) return nullptr;
    Node* bar = AM::addDebrisProgress(cell, {cell->width() / 2, cell->height() + kProgressDistance}, row[4].number(),
                                      row[5].number());
    bar->setVisible(false);
    return bar;
}

void addLight(Node* cell, int quality) {
    AM::SpinePara para{.loop = false};
    if (quality == kVioletLightQuality) para.thenLoop = "animation_zi";
    if (quality == kYellowLightQuality) para.thenLoop = "animation_huang";
    Skeleton* light = AM::addSpine(cell, "spine/manghe/qlv_jiesuan_jiangpin", para);
    if (!light) return;
    light->setScale(cell->width() / kLightCellWidth);
    light->setOrder(kLightOrder);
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
        name->setY(name->y() + kNameOffset);
    }
    const std::optional<Look> look = lookOf(row);
    if (look) {
        showIcon(cell->find<Image>("icon"), *look);
        if (name) name->setText(look->name);
        if (auto count = cell->find<Text>("num")) count->setText(look->count);
        const std::string quality = std::to_string(look->quality) + ".png";
        if (auto glass = cell->find<Image>("glass"); glass && look->quality) {
            glass->setPicture("reward/glass_" + quality);
        } else if (auto* frame = dynamic_cast<Image*>(cell); frame && look->quality) {
            frame->setPicture("itembg_" + quality);
        }
        if (badge && look->hasBadge) {
            badge->setPicture("anomaly" + quality);
            badge->setVisible(true);
        }
    }
    addLight(cell, look ? look->quality : 0);

    const int64_t kind = row[0].integer();
    if (kind == TM::SKIN_TYPE || kind == TM::SKILL_SKIN_TYPE) showConversion(cell, row);
    const Item* item = GD::items[row[1].integer()];
    // The item for which the player got gold, because they had it already.
    const Item* ownedItem = kind == TM::COMMON_TYPE ? GD::items[row[3].integer()] : nullptr;
    if (ownedItem && ownedItem->skin) ownedItem = GD::items[ownedItem->skin];
    if (ownedItem) AM::addTextAbove(cell, LG::alreadyHave + AM::plainName(ownedItem->itemName), kTextAboveWidth);
    if (kind == TM::COMMON_TYPE && item && item->itemTpye == BD::AVATAR) PD::setNewHeadId(int(item->id));
    return kind == TM::DEBRIS_TYPE ? addProgress(cell, row) : nullptr;
}
