#pragma once
// The eleven rank boards (leaderboards): where each gets its rows and what they show. A new one is a row in Boards.cpp.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "src/features/rewards/Award.h"
#include "src/parts/players/PlayerRow.h"

class BaseGame;

namespace Ranks {
enum BoardId { MeiLi = 1, Family, Devour, Team, Wujin, Survive, Dld, Baping, SoulSnake, ZhuangBan, ShouHu };
enum Period { Day = 1, Week, Month, Total, CurSeason, PreSeason };
inline constexpr int kBoardCount = ShouHu, kPeriodCount = PreSeason;

// What the tabs of the window say.
struct Choice {
    int board = MeiLi, period = Day, gear = 1, mode = 2;
    bool regional = false;
};

struct Board {
    enum RowKind { value, tier, blackHole, pet, dress, family } rowKind;
    const char* picture;     // of its entry: "rank/" and this when chosen, else with a 2
    const char* title;       // of the value's column
    int analyticsCode;       // of its dot
    const char* periods;     // that it has, by number
    const char* valueField;  // of the value in a row
    const char* list;        // of the rows in a reply
    const char *rankField, *level;
};
const Board& boardOf(int number);

struct Request {
    std::string link;
    Json params;
};
Request requestOf(const Choice& choice, int page);

struct Row {
    Row(const Board& board, const Json& record);
    AM::PlayerCard player;
    std::optional<int64_t> rank;
    std::vector<AM::RewardItem> reward;
    std::string value;
    Json record;  // as it came: a family has its badge
    Json pet;     // for the comparison: who it belongs to, its level, length and look
};
// The player's own row in a reply; absent where a family board knows no family of the player's.
std::optional<Row> ownRow(const Board& board, const Json& data);
int analyticsCodeOf(const Choice& choice);  // of the dot of its board

struct RowContext {
    bool own = false;
    double maxPetLength = 0;  // the pets' full mark
    Json ownPet;
};
void showRow(const ByName& row, const Board& board, const Row& record, const RowContext& look, BaseGame* screen);
void showWithoutFamily(const ByName& row);
}  // namespace Ranks
