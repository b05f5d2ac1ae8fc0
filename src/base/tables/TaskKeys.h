#pragma once
// The keys by which task lists find the screen that a task's button opens, as the servers send them; and how the values
// of attributes are written.

// clang-format off
namespace TaskKeys {
using Keys = const char* const[];  // counted from 1

inline constexpr Keys taskJumpKey{  // the seven days' event
    "", "endless_score", "endless_play", "lottery_num", "task_reward", "sign_reward", "kill_snake", "team_match", "double_settle",
    "snake_len", "double_sign", "ten_lottery"};
inline constexpr Keys HCTaskJumpKey{  // the food farm; one ends in a blank
    "", "pig_finish_task", "pig_enter_game", "pig_compose_food ", "pig_buy_food", "pig_lottery_num", "pig_quicken", "pig_compose_all",
    "pig_adv_num", "pig_endless_len", "pig_endless_len"};

struct ZQTaskJumpType {  // the mid-autumn event
    enum : int { officialAccount = 1, endless, endlessRevive, manghe, loginDays, food, edenPark, endlessDouble, signDouble, recharge };
};
struct commonJumpType {  // the season pass and later lists: where `AM::jumpPanel` leads
    enum : int {
        endlessRank = 1, surviveRank, dressRank, charmRank, guardRank, endlessLength, surviveScore, endlessDouble, surviveDouble,
        endlessRevive, surviveRevive, team, manghe, edenPark, teamMvp, melee, homePage, friends, adventure, recharge, skinHouse,
        anyManghe = 101, signIn, food  // only events with keys or numbers of their own lead here
    };
};
// Where the tasks of the first two events are done, in the order of their keys and numbers; 0: nowhere.
using Way = commonJumpType;
inline constexpr int taskJumpWay[]{
    0, Way::endlessLength, Way::endlessLength, Way::anyManghe, 0, Way::signIn, Way::endlessLength, Way::team, Way::endlessDouble,
    Way::endlessLength, Way::signIn, Way::anyManghe};
inline constexpr int ZQTaskJumpWay[]{
    0, 0, Way::endlessLength, Way::endlessRevive, Way::manghe, 0, Way::food, Way::edenPark, Way::endlessDouble, Way::signIn,
    Way::recharge};
}  // namespace TaskKeys

struct valueType {  // plain, in percent, in ten-thousandths, or not at all
    enum : int { Normal = 1, Percent, TenThousand, Nothing };
};
// clang-format on
