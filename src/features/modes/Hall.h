#pragma once
// The ways from the hall into each mode, and the windows that others ask the hall to open. They do nothing outside the
// hall; where a way is closed, the player reads why.

#include <functional>

namespace Hall {
// Whether a feature (PD::funcEnums) is still locked. The player reads what unlocks it.
bool isButtonLock(int id, bool noTip = false);
bool mayEnter(int id);  // its guide has led the player there; else as above

// --- Matches played alone. The hall goes once the match may begin.
bool isLeaving();  // from the tap until then, or until the player has read why not
void enterEndlessGame();
void enterSurviveGame();

// --- Windows that lead to a match
void enterScuffleGame();  // the melee mode's difficulties
struct GroupPara {
    bool ispopmatch = false;         // the player is being matched already
    std::function<void()> callback;  // the room is there
};
void openGroupPanel(GroupPara para = {});  // ranked teams; a room that is open already is used again
struct DevourPara {
    bool isReconnect = false;  // back into the running match
    bool isEscapee = false;    // the player has left a running match
    int backTeam = 0;          // above 0: with friends
};
void openDevourPanel(DevourPara para = {});  // the black-hole mode

// --- Others
// The hall is only on the way: a match, or the place where one meets for it, is being prepared or asked for.
bool isPassingThrough();
void setPassingThrough(bool asks);  // until the answer has come
// The hall has just opened: what it shows of the player is being asked for, and nothing takes a touch.
bool isLoading();
void setLoading(bool asks);
void enterFoodActivity();  // the food farm, while its event runs
void openSignPanel();
}  // namespace Hall
