#pragma once
// PopupService: windows that the game server wants to be opened. It keeps a queue for each scene, hands it over when
// the hall opens, and pushes what is new. One window of a scene is open at a time, and the server is told of each.

#include <deque>
#include <map>

#include "engine/io/Json.h"

enum PopScene : int { Main = 1, Result = 2 };  // the hall, the results of a match

struct PopupEvent {
    explicit PopupEvent(const Json& record);
    int sceneId, moduleId;  // the window by its number in ModuleMgr
    Json id, popupUniqId;
    bool isOpened = false;  // opened, or open already; the server knows
};

struct PopupModel {
    std::map<int, std::deque<PopupEvent>> popPanelEventSet;  // by scene, in the order of arrival
    bool isFirstPopList = true;    // the next list is the first of the run, or since the app was away
    bool isResultToMain = false;   // the player goes from the endless results to the hall
    bool fightAgainNoPop = false;  // the hall's windows wait

    void checkResultToMain();  // the hall has opened: tells the server where the player came from
};

namespace PopupService {
inline PopupModel model;

void c2sPopupList();
void c2sPopupPageSwitch(const Json& clkId = {});
void checkPopPanel(int sceneId, bool isCloseCheck = false);  // opens the scene's first window, if it may
void checkAllScenePopPanel(bool isCloseCheck = false);       // isCloseCheck: a window has closed, the next one follows
}  // namespace PopupService
