#include "src/screens/chat/PlayerLine.h"

#include <algorithm>

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/texts/Text.h"
#include "src/features/shop/Vip.h"
#include "src/parts/players/PlayerRow.h"
#include "src/parts/popups/Effects.h"
#include "src/player/User.h"

namespace {
constexpr int kHearts = 6, kMaxCount = 99;
constexpr double kBadgeMargin = 20;               // beside the number in it
constexpr double kDigit = 10, kBesideLevel = 10;  // of the level beside the dress badge
constexpr double kSparkleScale = 0.22;            // of the medal's animation, beside a name

bool show(const ByName& row, const char* part, bool on) {
    Node* node = row.maybe(part);
    if (node) node->setVisible(on);
    return node && on;
}

// Up to the first step there is no heart; beyond the known ones it is the last.
int heartOf(double charm) {
    const std::vector<double>& steps = PD::user.charmLev;
    for (int step = 0; step < kHearts && size_t(step) < steps.size(); ++step)
        if (charm <= steps[size_t(step)]) return step;
    return kHearts;
}
}  // namespace

std::string shortCount(int count) { return count > kMaxCount ? "99+" : std::to_string(count); }

void showBadge(Node* badge, int count) {
    const ByName parts(badge);
    parts.setText("count", shortCount(count));
    auto number = parts.node("count");
    badge->setSize({std::max(badge->height(), number->width() + kBadgeMargin), badge->height()});
    number->setX(badge->width() / 2);
}

void showPlayerLine(const ByName& row, const ChatPlayer& player, int nameWidth) {
    if (show(row, "vipIcon", player.viptqLevel > 0)) {
        PD::setVIPIcon(row.node("vipIcon"), player.viptqLevel);
        if (auto sparkle = row.maybe("vipIcon/vipeff")) sparkle->setScale(kSparkleScale);
    }
    AM::showDressBadge(row.maybe("img_zhuangban"), player.dressLv);
    if (auto room = row.maybe("levelRoom"))
        room->setSize({kDigit * double(std::to_string(player.dressLv).size()) + kBesideLevel, 1});
    if (show(row, "sex", player.sex == 1 || player.sex == 2))
        row.setPicture("sex", "kit/sex-" + std::to_string(player.sex));
    row.setText("txt_nickname", AM::fmtStrByte(player.nickname, nameWidth));
    const int heart = heartOf(player.charmVal);
    if (show(row, "charmIcon", heart > 0)) row.setPicture("charmIcon", "hp_charmIcon" + std::to_string(heart));
    const ChatTitle& title = player.chatTitleData;
    const bool titled = title.id > ChatHistory::defaultChatTitleID;
    if (show(row, "Image_socialContact", titled)) AM::addChatTile(row.node("Image_socialContact"), title.id);
    if (show(row, "Text_socialContact", titled))
        row.setText("Text_socialContact", AM::fmtStrByte(title.friendNickName));
}
