#pragma once
// The eleven rank boards: which request loads each of them, and how its rows are shown. A new board needs an entry in
// `BoardId`, in `kBoards` and in `requestOf`.

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "src/features/rewards/Award.h"
#include "src/parts/players/PlayerRow.h"

class BaseGame;

namespace Ranks {
// Charm, families, black hole, ranked teams, endless, survival, melee, domination, pet snakes, dress-up, guardians.
enum BoardId { MeiLi = 1, Family, Devour, Team, Wujin, Survive, Dld, Baping, SoulSnake, ZhuangBan, ShouHu };
enum Period { Day = 1, Week, Month, Total, CurSeason, PreSeason };
inline constexpr int kBoardCount = ShouHu, kPeriodCount = PreSeason;

// The player's choice of tabs in the boards' window.
struct Choice {
    // `gear` is the difficulty of the melee, `mode` an index of LG::baping::mode.
    int board = MeiLi, period = Day, gear = 1, mode = 2;
    bool regional = false;
};

struct Board {
    enum RowKind { value, tier, blackHole, pet, dress, family } rowKind;
    const char* picture;  // of its menu entry; with a "2" behind the name while another board is chosen
    const char* title;    // of the column with the value
    int analyticsCode;    // of a tap on its menu entry
    // Digits of the offered periods, such as "12" for day and week. Empty for boards without periods.
    const char* periods;
    const char* valueField;  // JSON field of a row with the value
    const char* rowsField;   // JSON field of a reply with the rows
    // JSON fields of a reply with the player's own rank and dress level.
    const char *rankField, *levelField;
};
const Board& boardOf(int number);

struct Request {
    std::string link;
    Json params;
};
Request requestOf(const Choice& choice, int page);
int listTypeOf(int board);  // for the links that charm, guardians and survival share

struct Row {
    Row(const Board& board, const Json& record);
    AM::PlayerCard player;
    std::optional<int64_t> rank;
    std::vector<AM::RewardItem> reward;
    std::string value;
    Json record;  // as the server sent it; the family's badge is read from it
    Json pet;     // the player's pet snake and its owner, as SoulSnakeComparePanel expects them
};
// Returns the player's own row from a reply. Returns nothing on the families' board if the player has no family.
std::optional<Row> ownRow(const Board& board, const Json& data);
int analyticsCodeOf(const Choice& choice);  // of a tap on the chosen board's menu entry

struct RowContext {
    bool own = false;
    double maxPetLength = 0;  // the length at which a pet's bar is full
    Json ownPet;
};
void showRow(const ByName& row, const Board& board, const Row& record, const RowContext& context, BaseGame* screen);
void showWithoutFamily(const ByName& row);
}  // namespace Ranks
