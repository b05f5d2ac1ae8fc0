#pragma once
// The game loop: 60 ticks a second, whatever the display does. The order inside a tick is fixed:
//
//   1 background and foreground notices      5 replies and notices (HTTP, sockets, shell, native), as they arrived
//   2 touches and keys                       6 timelines, skeletons, particles
//   3 actions                                7 layout
//   4 schedules                              8 freeing of removed nodes
//
// Nothing started in a tick fires in that tick.

#include <functional>

#include "engine/base/Ref.h"

namespace Loop {
void tick(double seconds = 1.0 / 60);

// Runs `fn` in phase 5 of a later tick, in the order of posting. The only function here that other threads may call.
void post(std::function<void()> fn);
// The same after some game time: how the local servers answer in a headless run.
void postAfter(double seconds, std::function<void()> fn);

void postInput(std::function<void()> fn);  // phase 2 of the next tick; input devices and the driver
void addMotion(const RefCounted* owner, std::function<void(double)> fn);  // phase 6, until `removeMotion`
void removeMotion(const RefCounted* owner);
void freeLater(Ref<RefCounted> removed);  // holds it until phase 8

// The app leaves the foreground and comes back: notices on the event bus ("APP_ENTER_BACKGROUND_EVENT",
// "APP_ENTER_FOREGROUND_EVENT", which tells the seconds away), no ticks between, time goes on. Touches that are down are
// cancelled first. `ago`: so many seconds ago already, for who hears of it late.
void enterBackground(double ago = 0);
void enterForeground();
bool inBackground();
// The program ends, whatever it was doing. Who hears of it ("APP_CLOSE_EVENT") has some ticks for what follows from that;
// then it goes to the background for good, and what is not told by then never will be.
void close();
bool closing();
// A page of the phone that lies over the game, which is in the background until it closes: touches reach what is drawn
// topmost, and `tick` is all that runs. The back key means `back`.
void openPage(std::function<void(double seconds)> tick, std::function<void()> back = {});
void closePage();
bool isPageOpen();
void pageBack();

void reset();  // forget everything; between tests
}  // namespace Loop
