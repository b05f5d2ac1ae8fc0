#pragma once
// Players in rows: on boards, among friends, in families, chats and teams. A row's layout has the parts that its screen
// shows, by these names; a part that the player's record does not fill is hidden, so that a row may be used again.
//
//     head                       avatar and frame, as large as the node; a tap opens the profile
//     txt_nickname, sex
//     img_zhuangban              the dress badge with its level (layout kit/dress-badge)
//     img_dw, txt_dw, txt_star   the tier: medal, name, stars; `star` is the stars' picture
//     img_rank, txt_rank         the place on a board (layout kit/place)
//
//     AM::showPlayer(cell, AM::PlayerCard(record));
//     AM::showPlace(cell, cell.idx + 1);

#include <cstdint>
#include <optional>
#include <string>

#include "engine/io/Json.h"
#include "src/parts/widgets/ByName.h"

namespace AM {
struct Tier {
    Tier() = default;
    Tier(int id, std::string stars);  // a tier of the team mode
    int icon = 0;                     // its medal is "dw_" and this; 0: no tier
    std::string name, stars;
};

struct PlayerCard {
    PlayerCard() = default;
    explicit PlayerCard(const Json& record);  // as the server's lists have them, whichever names they use
    std::string accid, nickname, headUrl;
    int64_t picFrameId = 0;      // 0: the usual frame
    std::optional<int> dressLv;  // absent: no badge
    int sex = 0;                 // 1 male, 2 female
    Tier tier;
    bool showFamilyBtn = false;  // the profile lets one dismiss them from the family
};

void showPlayer(const ByName& row, const PlayerCard& player, int nameWidth = 12);  // a Chinese character counts 2

// The parts alone, for screens that have them elsewhere.
void showHead(Node* holder, const PlayerCard& player);
void showDressBadge(Node* badge, std::optional<int> level);
void showTier(const ByName& row, const Tier& tier);
void showBoardRank(const ByName& row, std::optional<int64_t> place);  // below 1: not on the board; absent: not known
}  // namespace AM
