#pragma once
// Shared by the screens about the dress value.

#include <cstdint>
#include <string>

#include "src/parts/windows/BaseGame.h"

namespace Fashion {
enum State { unmet = 1, ready, claimed };  // of a level's reward

std::string badge(int64_t level, const char* form = "");  // a picture; `form`: "_2" for the small one
struct Level {
    explicit Level(const Json& data);
    int64_t level, value, need;  // `need`: value of the next level
    bool top;
    double percent() const;
    std::string progress() const, hint() const;
};
void showRules(Node* screen);
}  // namespace Fashion
