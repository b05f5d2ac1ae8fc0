/*
 * Builds the constant table of the hall's mode cards, which joins each card's nodes and animation
 * to its padlock, guide, analytics numbers and entry function. Fields that a row leaves out keep
 * the defaults of ModeButton. The table is filled during static initialization, so code that runs
 * at that stage in another source file must not read it.
 */
#include "src/screens/hall/Modes.h"

#include "src/features/modes/FuncLocks.h"
#include "src/features/modes/Hall.h"
#include "src/screens/hall/PopQueue.h"

namespace {
using Func = PD::funcEnums;

void enterTeam() {
    if (Hall::mayEnter(Func::GameTeam)) Hall::openGroupPanel();
}

// There are two cards of different width. The layout shows one of them.
ModeButton team(const char* button, const char* clip) {
    // The two team rows differ in `button` and `clip` alone and share feature, pop and padlock
    // name. A search of kModes by feature therefore meets this mode twice.
    return {.feature = Func::GameTeam,
            .button = button,
            .animationNode = "zd_action",
            .spine = "spine/hall/qlv_zuduimoshi",
            .clip = clip,
            .padlock = "lockAnimi_team",
            .pop = Pop::ZuiduiOpen,
            .guide = "TeamGuidePanel",
            .guidePage = 1200619,
            .trackedPage = 1130001,
            .enter = enterTeam};
}
}  // namespace

// The initializers must follow the order of the fields in ModeButton. The GameDld row sets neither
// `pop` nor `guide`, so no entry of the pop-up queue opens its padlock.
const std::vector<ModeButton> kModes{
    {.feature = Func::GameEndless,
     .button = "modeWj",
     .animationNode = "wj_action",
     .spine = "spine/hall/qlv_wujinmoshi",
     .padlock = "lockAnimi_endless",
     .pop = Pop::WujinOpen,
     .guide = "EndlessGuidePanel",
     .guidePage = 1200608,
     .trackedPage = 1110001,
     .material = "2",
     .enter = Hall::enterEndlessGame},
    team("modeZd", "animation_duan"),
    team("modeZd_big", "animation_chang"),
    {.feature = Func::DEVOUR,
     .button = "modeSc",
     .animationNode = "sc_action",
     .spine = "spine/fight/devour/hd_mxrk",
     .padlock = "lockAnimi_survive",
     .pop = Pop::SurviveOpen,
     .guide = "SurviveGuidePanel",
     .trackedPage = 1150006,
     .material = "1",
     .silentWhileLocked = true,
     .enter = [] { Hall::openDevourPanel(); }},
    {.feature = Func::GameDld,
     .button = "modeDld",
     .animationNode = "dld_action",
     .spine = "spine/hall/qlv_daluandoumoshi",
     .padlock = "lockAnimi_dld",
     .trackedPage = 1608001,
     .enter = Hall::enterScuffleGame},
    {.feature = Func::ActFood,
     .button = "modeFood",
     .animationNode = "ms_action",
     .spine = "spine/hall/qlv_zhonghuameishi",
     .padlock = "lockAnimi_food",
     .pop = Pop::FoodOpen,
     .guide = "FoodGuidePanel",
     .enter = Hall::enterFoodActivity},
};
