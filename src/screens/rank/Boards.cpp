/*
 * Describes the rank boards in one table and converts between server data and screen. `requestOf`
 * turns the chosen tabs into a request, `Row` reads one JSON record into the fields to display,
 * and `showRow` writes them into a layout. The player's own data come under other field names, so
 * `ownRow` first renames them and then uses the same `Row` constructor. Differences between boards
 * are decided by `rowKind` and by the field names in the table. The layouts differ as well, which
 * is why many nodes are looked up as optional.
 */
#include "src/screens/rank/Boards.h"

#include <cmath>

#include "engine/text/Text.h"
#include "engine/widgets/Widgets.h"
#include "src/base/settings/ParMg.h"
#include "src/base/texts/Text.h"
#include "src/features/family/Family.h"
#include "src/parts/goods/Items.h"
#include "src/parts/snakes/Soul.h"
#include "src/parts/windows/BaseGame.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/family/FamilyIcon.h"
#include "src/screens/fight/Texts.h"
#include "src/screens/rank/Texts.h"

namespace Ranks {
namespace {
constexpr Color kOwnTextColor{181, 111, 10}, kTextColor{106, 108, 165};
constexpr int kRewardSlots = 5, kNameWidth = 12, kShortNameWidth = 8, kPageSize = 50;

constexpr const char *kRank = "rank", *kList = "rank_list";
// Must be in the order of `BoardId`, since `boardOf` takes entry number - 1. An entry in the wrong
// place would give a board the title, fields and row kind of another.
const Board kBoards[] = {
    {Board::value, "meili", "魅力值", 4, "1234", "val", kRank, "cur_rank", "cur_dress_lv"},
    {Board::family, "jiazu", "活跃", 12, "1235", "val", "list", "", ""},
    {Board::blackHole, "devour", "段位", 11, "", "", kRank, "cur_rank", "cur_dress_lv"},
    {Board::tier, "zudui", "段位", 2, "", "", kList, "current_rank", "dress_lv"},
    {Board::value, "wujin", "最长长度", 1, "1234", "len", kRank, "cur_rank", "cur_dress_lv"},
    {Board::value, "shengcun", "最长长度", 6, "1234", "val", kRank, "cur_rank", "cur_dress_lv"},
    {Board::value, "luandou", "通关时间", 8, "12", "gameTime", kRank, "cur_rank", "cur_dress_lv"},
    {Board::value, "baping", "通关时间", 10, "124", "gameTime", kRank, "cur_rank", "cur_dress_lv"},
    {Board::pet, "hunshe", "体长", 7, "", "", kRank, "cur_rank", "cur_dress_lv"},
    {Board::dress, "zhuangban", "装扮值", 3, "", "dress_val", kList, "current_rank", "dress_lv"},
    {Board::value, "shouhu", "守护值", 5, "1234", "val", kRank, "cur_rank", "cur_dress_lv"},
};
// Catches a missing or surplus entry, but not two entries in the wrong order.
static_assert(std::size(kBoards) == kBoardCount);

// A missing or negative time means the player hasn't finished. Hours appear only if there are
// some: 65 seconds give "01:05" and 3725 give "01:02:05".
std::string clearTimeText(const Json& time) {
    const auto seconds = int64_t(time.number(-1));
    if (seconds < 0) return LG::notCleared;
    auto twoDigits = [](int64_t number) { return (number < 10 ? "0" : "") + std::to_string(number); };
    const int64_t hours = seconds / 3600;
    return (hours > 0 ? twoDigits(hours) + ":" : "") + twoDigits(seconds % 3600 / 60) + ":" + twoDigits(seconds % 60);
}

// Returns an empty text for boards without a value field and for values that are missing or no
// number. Times and dress values are handled before that check, as they have their own results for
// a missing value.
std::string valueOf(const Board& board, const Json& record) {
    if (!*board.valueField) return "";
    const Json& value = record[board.valueField];
    if (std::string_view(board.valueField) == "gameTime") return clearTimeText(value);
    if (board.rowKind == Board::dress) return value.text("1");
    if (!value.isSet() || std::isnan(value.number(NAN))) return "";
    if (board.rowKind == Board::family) return AM::formatValue(value.number());
    // Rounded down, so the text doesn't promise more than the player has reached.
    return AM::formatValue(value.number(), {.sign = LG::palyerDataTip::yi, .digit = 2, .type = AM::Rounding::down});
}
}  // namespace

// Numbers out of range get the nearest board: 0 gives the first and 99 the last, so the index
// stays within the table.
const Board& boardOf(int number) { return kBoards[std::clamp(number, 1, kBoardCount) - 1]; }

int analyticsCodeOf(const Choice& choice) {
    constexpr int kDomination = 9;  // the table has the code of the pipe, which shares the board
    return choice.board == Baping && PM.baping_mode == BapingMode::domination ? kDomination
                                                                              : boardOf(choice.board).analyticsCode;
}

// Survival gets 3, and so does each other board, though `requestOf` asks only for charm, guardians
// and survival.
int listTypeOf(int board) {
    if (board == MeiLi) return 1;
    return board == ShouHu ? 2 : 3;
}

Request requestOf(const Choice& choice, int page) {
    const int province = choice.regional;
    // Turns a period into an index from 0 to 3: `Week`, which is 2, gives 1. The seasons, 5 and 6,
    // are clamped to `Total` and give 3, because the tables indexed with it have four entries.
    const int periodIndex = std::clamp(choice.period, int(Day), int(Total)) - 1;
    constexpr const char *kEndlessLinks[] = {"daily_rank", "week_rank", "month_rank", "total_rank"},
                         *kPeriodNames[] = {"daily", "week", "month", "total"},
                         *kMatchPeriods[] = {"daily", "weekly", "monthly", "all"},
                         *kFamilyPeriods[] = {"DAILY", "WEEKLY", "MONTHLY", "", "SEASON", "SEASON"};
    switch (choice.board) {
        case Wujin:
            return {kEndlessLinks[periodIndex], {{"page_num", page}, {"is_province", province}}};
        case MeiLi:
        case ShouHu:
        case Survive:
            return {"meili_shouhu_rank",
                    {{"page_num", page},
                     {"list_type", listTypeOf(choice.board)},
                     {"rank_type", kPeriodNames[periodIndex]},
                     {"is_province", province}}};
        // Uses the period without clamping, so it must lie between 1 and 6. Both seasons send
        // "SEASON", and `lastSeason` is 1 for the previous one and 0 otherwise.
        case Family:
            return {"familyRankList",
                    {{"page", page},
                     {"areaType", "WORLD"},
                     {"timeType", kFamilyPeriods[choice.period - 1]},
                     {"lastSeason", int(choice.period == PreSeason)}}};
        case Devour:
            return {"devour_fight_rankInfo",
                    {{"model", "black_hole"}, {"page", page}, {"type", ""}, {"is_province", province}}};
        // The choice counts difficulties from 1 but the request from 0, so gear 3 is sent as 2.
        case Dld:
            return {"big_fight_rankInfo",
                    {{"page", page}, {"type", kMatchPeriods[periodIndex]}, {"gear", choice.gear - 1}}};
        // `choice.mode` is used as an index without a check and must be valid for
        // `LG::baping::mode`.
        case Baping:
            return {"baping_fight_rankInfo",
                    {{"page", page}, {"type", kMatchPeriods[periodIndex]}, {"model", LG::baping::mode[choice.mode]}}};
        // Teams, pet snakes and dress-up take the same parameters and differ in the link. A new
        // board without a case of its own would also end up here and load the dress-up ranks.
        default: {
            const char* link = "dress_up_rank";
            if (choice.board == Team) link = "team_national_rank";
            if (choice.board == SoulSnake) link = "rank_snake_feed";
            return {link, {{"page_num", page}, {"page_size", kPageSize}, {"is_province", province}}};
        }
    }
}

Row::Row(const Board& board, const Json& json) : player(json), value(valueOf(board, json)), record(json) {
    // `rank` stays empty if the field is missing or null, which keeps "no rank" apart from a real
    // number.
    if (json["rank"].isNumber() || json["rank"].isText()) rank = json["rank"].integer();
    // A missing or zero level becomes 1. The pet's branch below relies on this when it
    // dereferences `dressLv`.
    if (!player.dressLv) player.dressLv = 1;
    if (board.rowKind == Board::tier)
        player.tier = AM::Tier(int(json["dan_id"].integer()), "x" + json["dan_star"].text("0"));
    if (board.rowKind == Board::blackHole) {
        player.tier.icon = int(json["rankIcon"].integer(10001));
        player.tier.name = json["rankName"].text();
        player.tier.stars = json["star"].text("0");
    }
    if (board.rowKind == Board::pet) {
        // Starts from an empty object if the record has no pet, so that the owner's fields can
        // still be set.
        pet = json["snakeInfo"].isObject() ? json["snakeInfo"] : Json::object();
        pet.set("accid", player.accid)
            .set("nickname", player.nickname)
            .set("figure_url", player.headUrl)
            .set("picFrameId", player.picFrameId)
            .set("dress_lv", *player.dressLv);
    }
    // The two kinds of records spell rewards differently: "reward" goes through `rewardItems`,
    // while the "rewards" of families are read item by item.
    if (board.rowKind != Board::family) {
        reward = AM::rewardItems(json["reward"]);
        return;
    }
    // The family's name takes the place of the player's, so `showPlayer` can be used for families
    // unchanged. The level set above is removed again, as a family has none.
    player.nickname = json["family"]["familyName"].text();
    player.dressLv.reset();
    for (const Json& item : json["rewards"]) reward.push_back({item["itemId"].integer(), item["itemNum"]});
}

// Gives the reply the shape of a list record. On the charm board, "cur_rank" 7 and "max_val" 300
// become "rank" 7 and "val" 300, which `Row` then reads like any other record.
std::optional<Row> ownRow(const Board& board, const Json& data) {
    if (board.rowKind == Board::family) {
        if (!data["myRankInfo"]["family"].exists()) return {};
        return Row(board, data["myRankInfo"]);
    }
    Json own{{"accid", PD::user.accid},
             {"nickname", PD::user.nick},
             {"figure_url", PD::user.headUrl},
             {"picFrameId", PD::user.picFrameId}};
    // Each field of a reply about the player, and the field of a row with the same meaning.
    constexpr std::pair<const char*, const char*> kFields[] = {
        {"max_len", "len"},           {"max_val", "val"},
        {"cur_gameTime", "gameTime"}, {"cur_reward", "reward"},
        {"cur_rankIcon", "rankIcon"}, {"cur_rankName", "rankName"},
        {"cur_star", "star"},         {"curSnakeInfo", "snakeInfo"},
        {"dan_id", "dan_id"},         {"dan_star", "dan_star"},
        {"dress_val", "dress_val"}};
    // Only fields that are present get copied, so the defaults in `Row` still apply. Without
    // "cur_gameTime", for example, the row says that the player hasn't finished.
    for (auto [replyField, rowField] : kFields)
        if (data.has(replyField)) own.set(rowField, data[replyField]);
    if (data.has(board.rankField)) own.set("rank", data[board.rankField]);
    if (data.has(board.levelField)) own.set("dress_lv", data[board.levelField]);
    // On this board the name and picture from the reply win over the local ones set above.
    if (board.rowKind == Board::dress)
        for (const char* field : {"figure_url", "nickname"})
            if (data.has(field)) own.set(field, data[field]);
    return Row(board, own);
}

namespace {
// Shows at most the first five rewards. Slots without one are hidden explicitly, as the node may
// have shown another row before.
void showRewards(const ByName& row, const std::vector<AM::RewardItem>& rewards, BaseGame* screen) {
    const int shown = std::min(kRewardSlots, int(rewards.size()));
    for (int slot = 1; slot <= kRewardSlots; ++slot) {
        Node* cell = row.maybe("quality_" + std::to_string(slot));
        // The search ends at the first missing slot, so the slots of a layout must be numbered
        // from 1 without gaps.
        if (!cell) return;
        // With 2 rewards, slots 1 to 3 get negative indexes and are hidden, while slots 4 and 5
        // show rewards 0 and 1.
        const int index = slot - 1 - (kRewardSlots - shown);  // the rewards are aligned to the right
        cell->setVisible(index >= 0);
        if (index >= 0) AM::showItem(cell, rewards[size_t(index)].id, rewards[size_t(index)].num, screen);
    }
}

void showPet(const ByName& row, const Row& record, const RowContext& context, BaseGame* screen) {
    const double length = record.pet["len"].number();
    // A pet of 500 with a full length of 2000 gives 25 percent. The cap is needed because the
    // player's own pet may be longer than that maximum, and the check for 0 avoids a division by
    // zero.
    row.node<Bar>("LoadingBar_1")
        ->setPercent(context.maxPetLength > 0 ? std::min(100.0, length * 100 / context.maxPetLength) : 0);
    row.setText("Text_totalLen", AM::getSoulSnakeShowLen(length, AM::LengthUnit::codes));
    // Hidden on the own row and also where the player appears in the list, since both would
    // compare the pet with itself.
    row.setVisible("Button_compare", !context.own && record.player.accid != PD::user.accid);
    // Both pets are put into the list now, the own one first. The screen is held weakly and
    // checked at the tap, because the handler doesn't keep it alive.
    row.node("Button_compare")->onClick([screen = Weak<Node>(screen), pair = Json::list({context.ownPet, record.pet})] {
        if (isValid(screen)) Panels::open("SoulSnakeComparePanel", pair, screen.get());
    });
}

void setColors(const ByName& row, bool own) {
    for (const char* text : {"txt_rank", "txt_nickname", "txt_length", "txt_zhuangban", "txt_star", "join"})
        if (auto label = row.maybe<Text>(text)) label->setColor(own ? kOwnTextColor : kTextColor);
    // Nothing here restores the former picture, so a node once used for the own row mustn't be
    // used for a list row later.
    if (auto card = row.maybe<Image>("bg"); card && own) card->setPicture("rank/cell_me.png");
}
// Ranks 1 to 3 have a picture each. Any other number hides the glow, and callers pass 0 to switch
// it off.
void showGlow(const ByName& row, int64_t rank) {
    row.setVisible("glow", rank >= 1 && rank <= 3);
    if (rank >= 1 && rank <= 3) row.setPicture("glow", "rank/glow-" + std::to_string(rank));
}
}  // namespace

// Sets visibility as well as content, because the same node is filled again for other records and
// after `showWithoutFamily`.
void showRow(const ByName& row, const Board& board, const Row& record, const RowContext& context, BaseGame* screen) {
    const bool hasRewards = !record.reward.empty() && board.rowKind != Board::family && board.rowKind != Board::pet &&
                            board.rowKind != Board::dress;
    // Names get 8 instead of 12 units of width when rewards need the space in the row.
    AM::showPlayer(row, record.player, hasRewards ? kShortNameWidth : kNameWidth);
    AM::showBoardRank(row, record.rank);
    setColors(row, context.own);
    // The own row doesn't glow even at rank 1, and neither does a row without a rank.
    showGlow(row, context.own ? 0 : record.rank.value_or(0));
    // Undoes `showWithoutFamily`, which hides this part. "join" is hidden below for the same
    // reason.
    row.setVisible("Panel_center", true);
    for (const char* name : {"txt_length", "txt_zhuangban"}) {
        Node* text = row.maybe(name);
        if (!text) continue;
        row.setText(name, record.value);
        text->setVisible(true);
    }
    if (board.rowKind == Board::pet) showPet(row, record, context, screen);
    if (board.rowKind == Board::family) {
        auto badge = row.node("familyIcon");
        showFamilyIcon(badge, FM::getFamilyStyle(record.record["family"]["styles"]));
        row.node("txt_nickname")->setY(badge->y());  // below the name, other boards show badges
        row.setVisible("join", false);
    }
    showRewards(row, record.reward, screen);
}

void showWithoutFamily(const ByName& row) {
    setColors(row, true);
    showGlow(row, 0);
    row.setVisible("img_rank", false);
    row.setVisible("txt_rank", true);
    row.setText("txt_rank", LG::noFamily);
    row.setVisible("Panel_center", false);
    row.setText("txt_length", "");
    row.setVisible("join", true);  // replaces badge and name
    row.setText("join", LG::joinAFamily);
    // The empty list hides all reward slots. `showItem` isn't reached then, so the null screen
    // isn't used.
    showRewards(row, {}, nullptr);
}
}  // namespace Ranks
