#pragma once
// PopupService: opens the windows that the game server asks for. The server keeps a queue for each scene. It sends the
// queues when the hall opens, and later each new entry. Only one window of a scene is open at a time, and the game
// acknowledges each one.

#include <deque>
#include <map>

#include "engine/io/Json.h"

enum PopScene : int { Main = 1, Result = 2 };  // the hall, the results of a match

struct PopupEvent {
    explicit PopupEvent(const Json& record);
    int sceneId, moduleId;  // `moduleId`: the window's number in ModuleMgr
    Json id, popupUniqId;
    bool isOpened = false;  // whether its window was opened and acknowledged
};

struct PopupModel {
    std::map<int, std::deque<PopupEvent>> popPanelEventSet;  // by scene, in the order of arrival
    // whether the next list is the first since the start, or since the app was in the background
    bool isFirstPopList = true;
    bool isResultToMain = false;   // whether the player goes from the results of an endless match to the hall
    bool fightAgainNoPop = false;  // keeps the hall's windows closed; no code sets it

    void checkResultToMain();  // when the hall opens: tells the server if the player comes from the results
};

namespace PopupService {
inline PopupModel model;

void c2sPopupList();
void c2sPopupPageSwitch(const Json& clkId = {});
void checkPopPanel(int sceneId, bool isCloseCheck = false);  // opens the scene's first window, if nothing else is open
void checkAllScenePopPanel(bool isCloseCheck = false);       // isCloseCheck: a window has just closed
}  // namespace PopupService
