#pragma once
// Creates and opens screens by their names. Lower layers, events and server messages can thus open a screen without
// including it. Each screen registers itself beside its code:
//
//     static Panels::Entry shop("ShopPanel", [](const Json& para) { return make<ShopPanel>(para["tab"].integer()); });

#include <functional>
#include <string>
#include <vector>

#include "engine/io/Json.h"
#include "src/parts/windows/BaseGame.h"

namespace Panels {
using Factory = std::function<Ref<BaseGame>(const Json& para)>;

struct Entry {
    Entry(const char* name, Factory make);
};

bool has(const std::string& name);
// Returns null and logs a warning if there is no such screen.
Ref<BaseGame> create(const std::string& name, const Json& para = {});
// Returns whether the player is in the hall, without a window, guide or overlay over it.
bool isHallIdle();
// Calls `fn` as soon as the hall is idle, or never if the player leaves it before. Use it for windows that open by
// themselves. It checks the hall every `kIdleCheckSeconds`, because most windows don't report that they close.
void whenHallIdle(std::function<void()> fn);
inline constexpr double kIdleCheckSeconds = 0.5;
Node* layer();  // the parent of pop-ups: in the hall a node of its own, elsewhere the root view
// Opens a screen that the player has asked for, in `layer()` or in `into`. If there is no such screen, returns null,
// and a toast says that it will come later. For screens that open by themselves, check `has` first.
BaseGame* open(const std::string& name, const Json& para = {}, Node* into = nullptr);
// Opens a screen in which the player decides something. `decided` is called once, when the screen has closed
// (BaseGame::decide).
BaseGame* openForDecision(const std::string& name, const Json& para, std::function<void(const Json& decision)> decided);
std::vector<std::string> names();  // of all screens, for checks; a name that was registered twice is in the list twice
}  // namespace Panels
