#pragma once
// Fills the rows in which players are listed: on rank boards, among friends, in families, chats and teams. The layout
// of a row has some of the following nodes. A node for which the player has no data is hidden, so rows can be reused.
//
//     head                       avatar and frame, as large as this node; a tap opens the profile
//     txt_nickname, sex
//     img_zhuangban              badge of the dress level (layout kit/dress-badge)
//     img_dw, txt_dw, txt_star   medal, name and stars of the tier; `star` is the picture of a star
//     img_rank, txt_rank         rank on a board (layout kit/place)
//
//     AM::showPlayer(cell, AM::PlayerCard(record));
//     AM::showBoardRank(cell, cell.idx + 1);

#include <cstdint>
#include <optional>
#include <string>

#include "engine/io/Json.h"
#include "src/parts/widgets/ByName.h"

namespace AM {
struct Tier {
    Tier() = default;
    Tier(int id, std::string stars);  // `id` of a tier in the team mode
    int icon = 0;                     // number in the name of the medal's picture, "dw_..."; 0: no tier
    std::string name, stars;
};

struct PlayerCard {
    PlayerCard() = default;
    explicit PlayerCard(const Json& record);  // understands all field names that the server's lists use
    std::string accid, nickname, headUrl;
    int64_t picFrameId = 0;      // 0: the default frame
    std::optional<int> dressLv;  // without a value, the badge is hidden
    int sex = 0;                 // 1: male, 2: female
    Tier tier;
    bool showFamilyBtn = false;  // the profile has a button to dismiss the player from the family
};

// `nameWidth` limits the name. A Chinese character counts 2.
void showPlayer(const ByName& row, const PlayerCard& player, int nameWidth = 12);

// Fill single nodes, for screens that have them somewhere else.
void showHead(Node* node, const PlayerCard& player);
void showDressBadge(Node* badge, std::optional<int> level);
void showTier(const ByName& row, const Tier& tier);
// `place` is below 1 if the player is not on the board, and has no value if that is unknown.
void showBoardRank(const ByName& row, std::optional<int64_t> place);
}  // namespace AM
