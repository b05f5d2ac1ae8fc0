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
constexpr int kMedals = 3;
constexpr int kMetals = 100;              // medals of both modes end in the metal's number, 1 to 8
constexpr int kShines = 4, kHighest = 8;  // from diamond on
constexpr const char* kEffect = "eff";

void show(const ByName& row, const char* part, bool on) {
    if (Node* node = row.maybe(part)) node->setVisible(on);
}
void write(const ByName& row, const char* part, const std::string& text) {
    if (auto label = row.maybe<Text>(part)) label->setText(text);
    show(row, part, !text.empty());
}

// A row that is filled again with the same goes on shining.
void shine(Node* badge, const std::string& animation, const std::string& clip = "animation0") {
    Node* holder = badge->child(kEffect);
    if (!holder) return;
    const std::string name = animation.empty() ? "" : animation + "/" + clip;
    if (!name.empty() && holder->child(name)) return;
    holder->removeChildren();
    if (name.empty()) return;
    if (Skeleton* effect = AM::addSpine(holder, animation, {.playName = clip, .pos = Vec2{}})) effect->setName(name);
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
      headUrl(record[record.has("figure_url") ? "figure_url"
                     : record.has("headUrl")  ? "headUrl"
                                              : "figureurl"]
                  .text()),
      picFrameId(record["picFrameId"].integer()),
      sex(int(record["sex"].integer())) {
    const Json& level = record.has("dress_lv") ? record["dress_lv"] : record["dress"]["dress_up_lv"];
    if (level.isSet()) dressLv = int(level.integer());
    if (const Json& rank = record["rank"]; rank.has("id"))
        tier = Tier(int(rank["id"].integer()), "×" + rank["star"].text("0"));
}

void showPlayer(const ByName& row, const PlayerCard& player, int nameWidth) {
    showHead(row.maybe("head"), player);
    write(row, "txt_nickname", fmtStrByte(player.nickname, nameWidth));
    if (auto sex = row.maybe<Image>("sex")) {
        sex->setVisible(player.sex == 1 || player.sex == 2);
        if (sex->visible()) sex->setPicture("kit/sex-" + std::to_string(player.sex));
    }
    showDressBadge(row.maybe("img_zhuangban"), player.dressLv);
    showTier(row, player.tier);
}

void showHead(Node* holder, const PlayerCard& player) {
    if (!holder) return;
    addHead(
        holder, player.headUrl,
        {.isClip = true, .clipSize = holder->width(), .accid = player.accid, .showFamilyBtn = player.showFamilyBtn});
    addHeadBox(holder, player.picFrameId, holder->width());
}

void showDressBadge(Node* badge, std::optional<int> level) {
    if (!badge) return;
    badge->setVisible(level.has_value());
    if (!level) return;
    const std::string step = std::to_string(PD::getFashionIcon(level));
    if (auto* image = dynamic_cast<Image*>(badge)) image->setPicture("fashionIcon" + step + "_2.png");
    write(ByName(badge), "levelText", std::to_string(*level));
    shine(badge, "spine/rank/icon_fashionIcon_" + step);
}

void showTier(const ByName& row, const Tier& tier) {
    const bool has = tier.icon > 0;
    auto medal = row.maybe<Image>("img_dw");
    if (medal) {
        medal->setVisible(has);
        if (has) medal->setPicture("dw_" + std::to_string(tier.icon) + ".png");
        const int metal = tier.icon % kMetals;
        const bool shines = metal >= kShines && metal <= kHighest;
        shine(medal, shines ? "spine/rank/icon_xunzhang_dw" : "", "dw_10" + std::to_string(metal));
    }
    write(row, "txt_dw", tier.name);
    PD::setColorDWName(row.maybe<Text>("txt_dw"), tier.name);
    write(row, "txt_star", tier.stars);
    show(row, "star", !tier.stars.empty());
}

void showBoardRank(const ByName& row, std::optional<int64_t> place) {
    const bool medal = place && *place >= 1 && *place <= kMedals;
    show(row, "img_rank", medal);
    if (auto image = row.maybe<Image>("img_rank"); image && medal)
        image->setPicture("hall/rank_" + std::to_string(*place) + ".png");
    const std::string text = !place ? LG::weizhi : *place < 1 ? LG::notInRank : std::to_string(*place);
    write(row, "txt_rank", medal ? "" : text);
}
}  // namespace AM
