#pragma once
// The table of screens: from a name to what makes it. The floors below them, events and server messages open screens
// through it and include none of them. A feature names its screens once, beside their code:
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
Ref<BaseGame> create(const std::string& name,
                     const Json& para = {});  // null for a name that is not there yet; the log says so
// In the hall, and no window is open, no guide and no overlay. What opens by itself waits for that, and looks again in a
// moment, as most windows don't tell when they close.
bool isHallIdle();
void whenHallIdle(std::function<void()> fn);  // never, when the hall is left before
inline constexpr double kIdleCheckSeconds = 0.5;
Node* layer();  // where pop-ups stand: the hall's layer for them, elsewhere the root view
// What the player asks for, into that layer or the given node. Null as above; then the player reads that it will come.
// What opens by itself asks `has` first.
BaseGame* open(const std::string& name, const Json& para = {}, Node* into = nullptr);
// One that the player decides something in. `decided` runs once, when the screen has gone (BaseGame::decide).
BaseGame* openForDecision(const std::string& name, const Json& para, std::function<void(const Json& decision)> decided);
std::vector<std::string> names();
}  // namespace Panels
