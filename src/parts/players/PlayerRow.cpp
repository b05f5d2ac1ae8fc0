/*
 * Turns a player's record into a PlayerCard and shows it on the named parts of a row. showPlayer
 * passes the avatar, dress badge and tier to their own functions, which screens can also call
 * alone; the place on a board is separate and has to be set by its own call. Parts that the layout
 * lacks are skipped, and parts without data are hidden, so that nothing of the previous player
 * remains when a row is used again.
 */
#include "src/parts/players/PlayerRow.h"

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/parts/players/Avatar.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/Fashion.h"
#include "src/player/Honor.h"

namespace {
constexpr int kMedalRanks = 3;      // ranks that are shown as a medal
constexpr int kMetalModulus = 100;  // the icon number of a tier ends in the number of its metal, 1 to 8
constexpr int kFirstShiningMetal = 4, kLastMetal = 8;  // medals from diamond on have an effect
constexpr const char* kEffectName = "eff";

void setPartVisible(const ByName& row, const char* part, bool on) {
    if (Node* node = row.maybe(part)) node->setVisible(on);
}
void setPartText(const ByName& row, const char* part, const std::string& text) {
    if (auto label = row.maybe<Text>(part)) label->setText(text);
    setPartVisible(row, part, !text.empty());
}

// Plays an effect on a badge. If the badge shows the same effect already, it continues.
void showEffect(CheckedPtr<Node> badge, const std::string& animation, const std::string& clipName = "animation0") {
    Node* holder = badge->child(kEffectName);
    if (!holder) return;
    // The effect node bears this name, such as "spine/rank/icon_xunzhang_dw/dw_105", which is how
    // the next call recognises it.
    const std::string name = animation.empty() ? "" : animation + "/" + clipName;
    if (!name.empty() && holder->child(name)) return;
    holder->removeChildren();
    if (name.empty()) return;
    if (Skeleton* effect = AM::addSpine(holder, animation, {.playName = clipName, .pos = Vec2{}}))
        effect->setName(name);
}

// Records name the link in three ways. The first key that the record has wins, and "figureurl" is
// the last resort.
std::string avatarLink(const Json& record) {
    for (const char* name : {"figure_url", "headUrl"})
        if (record.has(name)) return record[name].text();
    return record["figureurl"].text();
}
}  // namespace

namespace AM {
Tier::Tier(int id, std::string stars) : stars(std::move(stars)) {
    const HonorTier& tier = PD::getHonorInfoById(id);
    icon = tier.icon;
    name = tier.name;
}

PlayerCard::PlayerCard(const Json& record)
    : accid(record["accid"].text()),
      nickname(record["nickname"].text()),
      headUrl(avatarLink(record)),
      picFrameId(record["picFrameId"].integer()),
      sex(int(record["sex"].integer())) {
    // The level is either in the record itself or nested under "dress". If neither is set,
    // `dressLv` stays absent, which hides the badge; a level of 0 would show it.
    const Json& level = record.has("dress_lv") ? record["dress_lv"] : record["dress"]["dress_up_lv"];
    if (level.isSet()) dressLv = int(level.integer());
    if (const Json& rank = record["rank"]; rank.has("id"))
        tier = Tier(int(rank["id"].integer()), "×" + rank["star"].text("0"));
}

void showPlayer(const ByName& row, const PlayerCard& player, int nameWidth) {
    showHead(row.maybe("head"), player);
    setPartText(row, "txt_nickname", fmtStrByte(player.nickname, nameWidth));
    if (auto sex = row.maybe<Image>("sex")) {
        // Any other value hides the icon, and no picture is looked up for it.
        sex->setVisible(player.sex == 1 || player.sex == 2);
        if (sex->visible()) sex->setPicture("kit/sex-" + std::to_string(player.sex));
    }
    showDressBadge(row.maybe("img_zhuangban"), player.dressLv);
    showTier(row, player.tier);
}

void showHead(Node* node, const PlayerCard& player) {
    if (!node) return;
    addHead(node, player.headUrl,
            {.isClip = true, .clipSize = node->width(), .accid = player.accid, .showFamilyBtn = player.showFamilyBtn});
    addHeadBox(node, player.picFrameId, node->width());
}

void showDressBadge(Node* badge, std::optional<int> level) {
    if (!badge) return;
    badge->setVisible(level.has_value());
    if (!level) return;
    const std::string icon = std::to_string(PD::getFashionIcon(level));
    // A badge that is a plain node keeps its look; only its level and effect change.
    if (auto* image = dynamic_cast<Image*>(badge)) image->setPicture("fashionIcon" + icon + "_2.png");
    setPartText(ByName(badge), "levelText", std::to_string(*level));
    showEffect(badge, "spine/rank/icon_fashionIcon_" + icon);
}

void showTier(const ByName& row, const Tier& tier) {
    const bool hasTier = tier.icon > 0;
    auto medal = row.maybe<Image>("img_dw");
    if (medal) {
        medal->setVisible(hasTier);
        if (hasTier) medal->setPicture("dw_" + std::to_string(tier.icon) + ".png");
        // Icon 305 gives metal 5 and the clip "dw_105"; icon 302 gives 2, which is below the
        // range, so the effect is removed. Without a tier the icon is 0, so a hidden medal loses
        // its effect as well.
        const int metal = tier.icon % kMetalModulus;
        const bool hasEffect = metal >= kFirstShiningMetal && metal <= kLastMetal;
        showEffect(medal, hasEffect ? "spine/rank/icon_xunzhang_dw" : "", "dw_10" + std::to_string(metal));
    }
    setPartText(row, "txt_dw", tier.name);
    PD::setColorDWName(row.maybe<Text>("txt_dw"), tier.name);
    setPartText(row, "txt_star", tier.stars);
    setPartVisible(row, "star", !tier.stars.empty());
}

void showBoardRank(const ByName& row, std::optional<int64_t> place) {
    // Place 2 shows the medal and leaves the text empty, which hides it. Place 4 shows "4" and no
    // medal. Place 0 and an absent place each show a text of their own.
    const bool isMedal = place && *place >= 1 && *place <= kMedalRanks;
    setPartVisible(row, "img_rank", isMedal);
    if (auto image = row.maybe<Image>("img_rank"); image && isMedal)
        image->setPicture("hall/rank_" + std::to_string(*place) + ".png");
    std::string text;
    if (!place) text = LG::weizhi;
    else if (*place < 1) text = LG::notInRank;
    else if (!isMedal) text = std::to_string(*place);
    setPartText(row, "txt_rank", text);
}
}  // namespace AM
