#pragma once
// Shared by the screens about the dress value: the level and its badge, and the rules.

#include <cstdint>
#include <string>

#include "src/parts/windows/BaseGame.h"

namespace Fashion {
enum State { unmet = 1, ready, claimed };  // of the reward for a level

std::string badge(int64_t level, const char* form = "");  // the level's picture; `form`: "_2" for the small one
// The player's dress level, as the server sends it.
struct Level {
    explicit Level(const Json& data);
    int64_t level, value, need;  // `need`: the dress value of the next level
    bool top;
    double percent() const;
    std::string progress() const, hint() const;
};
void showRules(Node* screen);
}  // namespace Fashion
