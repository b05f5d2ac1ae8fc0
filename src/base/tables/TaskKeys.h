#pragma once
// The keys and numbers of tasks that servers send, and the screens where the tasks' buttons lead.

// clang-format off
namespace TaskKeys {
using Keys = const char* const[];  // a list; its first task has the index 1

inline constexpr Keys taskJumpKey{  // the first seven days
    "", "endless_score", "endless_play", "lottery_num", "task_reward", "sign_reward", "kill_snake", "team_match", "double_settle",
    "snake_len", "double_sign", "ten_lottery"};
inline constexpr Keys HCTaskJumpKey{  // the food farm; "pig_compose_food " does end in a space
    "", "pig_finish_task", "pig_enter_game", "pig_compose_food ", "pig_buy_food", "pig_lottery_num", "pig_quicken", "pig_compose_all",
    "pig_adv_num", "pig_endless_len", "pig_endless_len"};

struct ZQTaskJumpType {  // the Mid-Autumn festival
    enum : int { officialAccount = 1, endless, endlessRevive, manghe, loginDays, food, edenPark, endlessDouble, signDouble, recharge };
};
// The screens that `AM::jumpPanel` opens. The season pass and other task lists send these numbers.
struct commonJumpType {
    enum : int {
        endlessRank = 1, surviveRank, dressRank, charmRank, guardRank, endlessLength, surviveScore, endlessDouble, surviveDouble,
        endlessRevive, surviveRevive, team, manghe, edenPark, teamMvp, melee, homePage, friends, adventure, recharge, skinHouse,
        anyManghe = 101, signIn, food  // for code only: servers don't send these
    };
};
// The screens for the tasks of the seven days and the Mid-Autumn festival, in the order of `taskJumpKey` and
// `ZQTaskJumpType`. 0: none.
using Way = commonJumpType;
inline constexpr int taskJumpWay[]{
    0, Way::endlessLength, Way::endlessLength, Way::anyManghe, 0, Way::signIn, Way::endlessLength, Way::team, Way::endlessDouble,
    Way::endlessLength, Way::signIn, Way::anyManghe};
inline constexpr int ZQTaskJumpWay[]{
    0, 0, Way::endlessLength, Way::endlessRevive, Way::manghe, 0, Way::food, Way::edenPark, Way::endlessDouble, Way::signIn,
    Way::recharge};
}  // namespace TaskKeys

struct valueType {  // how an attribute is shown: as it is, in percent, in ten-thousandths, or not at all
    enum : int { Normal = 1, Percent, TenThousand, Nothing };
};
// clang-format on
