#pragma once
// The game loop. It runs 60 ticks per second, whatever the display's frame rate is. Within a tick, the order is fixed:
//
//   1 the first scene enters                 5 replies that have arrived (HTTP, sockets, phone, native layer)
//   2 touches and keys                       6 timelines, skeletons, particles
//   3 actions                                7 layouts
//   4 timers                                 8 freeing of removed nodes
//
// An action or a timer never fires in the tick in which it was started.

#include <functional>

#include "engine/base/Ref.h"

namespace Loop {
void tick(double seconds = 1.0 / 60);

// Runs `fn` in phase 5 of a later tick. Calls keep their order. This is the only function here that other threads may
// call.
void post(std::function<void()> fn);
// Like `post`, but after some game time. In a headless run, the local servers answer this way.
void postAfter(double seconds, std::function<void()> fn);

void postInput(std::function<void()> fn);  // runs `fn` in phase 2 of the next tick
// Calls `fn` in phase 6 of each tick, until `removeMotion`. A second call for the same owner replaces the first.
void addMotion(const RefCounted* owner, std::function<void(double)> fn);
void removeMotion(const RefCounted* owner);
void freeLater(Ref<RefCounted> object);  // keeps the object alive until phase 8

// Called when the app leaves the foreground and when it returns. Between these calls, time passes without ticks.
// `enterBackground` cancels all touches and dispatches "APP_ENTER_BACKGROUND_EVENT". `enterForeground` dispatches
// "APP_ENTER_FOREGROUND_EVENT" with the seconds in the background. `ago`: how many seconds ago the app left, if the
// engine notices it late.
void enterBackground(double ago = 0);
void enterForeground();
bool isInBackground();
// Called when the program ends, also while it is in the background. Dispatches "APP_CLOSE_EVENT" and runs a few more
// ticks, so that listeners can still send something. Then the game enters the background for good.
void close();
bool isClosing();
// Opens a page of the phone over the game. Until it closes, the game is in the background: only the page's `tick` and
// layouts run. Touches still go to the whole scene, so the page must be its topmost node. The back key calls `back`.
void openPage(std::function<void(double seconds)> tick, std::function<void()> back = {});
void closePage();
bool isPageOpen();
void pageBack();  // handles the back key while a page is open

void reset();  // clears everything, so that a new game or test can start
}  // namespace Loop
