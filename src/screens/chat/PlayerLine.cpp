/*
 * Fills the line with a sender's name and badges in whatever row layout it is given, and sizes the
 * red dots with a count. Each badge goes through the same two steps: `setPartVisible` shows or
 * hides its node, and the content is set only if the node exists and is visible. One function can
 * thus serve layouts that lack some of the badges. Charm is first turned into a heart from 0 to 6
 * by the thresholds in `PD::user`.
 */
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
constexpr double kBadgeMargin = 20;
constexpr double kDigitWidth = 10, kLevelMargin = 10;  // of the dress level beside its badge
constexpr double kSparkleScale = 0.22;                 // of the VIP medal

// Returns whether the layout has the part, and it is visible now.
bool setPartVisible(const ByName& row, const char* part, bool on) {
    Node* node = row.maybe(part);
    if (node) node->setVisible(on);
    return node && on;
}

// Returns 0 for no heart. The last heart has no upper limit.
int heartOf(double charm) {
    // The thresholds must rise, since the first one that isn't exceeded decides. With 10 and 50 as
    // the first two, a charm of 10 gives 0, 11 and 50 give 1, and a charm above all thresholds
    // gives 6.
    const std::vector<double>& thresholds = PD::user.charmLev;
    for (int heart = 0; heart < kHearts && size_t(heart) < thresholds.size(); ++heart)
        if (charm <= thresholds[size_t(heart)]) return heart;
    return kHearts;
}
}  // namespace

std::string shortCount(int count) { return count > kMaxCount ? "99+" : std::to_string(count); }

void showBadge(CheckedPtr<Node> badge, int count) {
    const ByName parts(badge);
    parts.setText("count", shortCount(count));
    auto number = parts.node("count");
    // The text is set before, because its width counts here. The dot is never narrower than high:
    // at height 30, a number 8 wide keeps 30, and one 24 wide gives 44.
    badge->setSize({std::max(badge->height(), number->width() + kBadgeMargin), badge->height()});
    number->setX(badge->width() / 2);
}

void showPlayerLine(const ByName& row, const ChatPlayer& player, int nameWidth) {
    if (setPartVisible(row, "vipIcon", player.viptqLevel > 0)) {
        PD::setVIPIcon(row.node("vipIcon"), player.viptqLevel);
        if (auto sparkle = row.maybe("vipIcon/vipeff")) sparkle->setScale(kSparkleScale);
    }
    AM::showDressBadge(row.maybe("img_zhuangban"), player.dressLv);
    // Reserves room by the number of digits: level 7 gets 10 + 10 = 20, level 12 gets 30.
    if (auto levelRoom = row.maybe("levelRoom"))
        levelRoom->setSize({kDigitWidth * double(std::to_string(player.dressLv).size()) + kLevelMargin, 1});
    // Values other than 1 and 2 have no picture, so the node is hidden.
    if (setPartVisible(row, "sex", player.sex == 1 || player.sex == 2))
        row.setPicture("sex", "kit/sex-" + std::to_string(player.sex));
    row.setText("txt_nickname", AM::fmtStrByte(player.nickname, nameWidth));
    const int heart = heartOf(player.charmVal);
    if (setPartVisible(row, "charmIcon", heart > 0))
        row.setPicture("charmIcon", "hp_charmIcon" + std::to_string(heart));
    const ChatTitle& title = player.chatTitleData;
    // Ids up to the default one count as having no title.
    const bool titled = title.id > ChatHistory::defaultChatTitleID;
    if (setPartVisible(row, "Image_socialContact", titled)) AM::addChatTile(row.node("Image_socialContact"), title.id);
    if (setPartVisible(row, "Text_socialContact", titled))
        row.setText("Text_socialContact", AM::fmtStrByte(title.friendNickName));
}
