#pragma once
// Starts the game modes, and opens windows in the hall for other screens. These functions do nothing outside of the
// hall. If a mode can't be started, a toast tells the player why.

#include <functional>

namespace Hall {
// Returns whether a feature (PD::funcEnums) is still locked. Unless `noTip`, a toast tells what unlocks it.
bool isButtonLock(int id, bool noTip = false);
// Returns whether the player may enter a feature, because its guide has been shown. If not, a toast tells what unlocks
// it.
bool mayEnter(int id);

// --- Solo matches
// Returns whether a solo match is being prepared. Further taps on these modes are ignored meanwhile.
bool isPreparingSoloMatch();
void enterEndlessGame();
void enterSurviveGame();

// --- Windows that lead to a match. `openGroupPanel` and `openDevourPanel` don't check for a lock: call `mayEnter`
// before.
void enterScuffleGame();  // the difficulties of the melee mode
struct GroupPara {
    bool ispopmatch = false;         // the server is already searching for a match
    std::function<void()> callback;  // called when the team room is open
};
void openGroupPanel(GroupPara para = {});  // the room of the ranked teams
struct DevourPara {
    bool isReconnect = false;  // returns to the running match
    bool isEscapee = false;    // the player has left a running match
    int backTeam = 0;          // above 0: opens the team's room in the lobby
};
void openDevourPanel(DevourPara para = {});  // the lobby of the black-hole mode

// --- The hall's state
// Returns whether the player only passes through the hall, on the way to a match or its lobby. It shows no window then.
bool isPassingThrough();
void setPassingThrough(bool on);  // call it while a request decides this; ends by itself if no reply comes
// Returns whether the hall has just opened and is still loading the player's data. It takes no touches meanwhile.
bool isLoading();
void setLoading(bool on);

// --- Other windows
void enterFoodActivity();  // the food farm, if its event is running
void openSignPanel();
}  // namespace Hall
