#pragma once
// What the pages of the dress value share.

#include <cstdint>
#include <string>

#include "src/parts/windows/BaseGame.h"

namespace Fashion {
enum State { unmet = 1, ready, claimed };  // of a level's reward

std::string badge(int64_t level, const char* form = "");  // "_2": the small one
struct Level {
    explicit Level(const Json& data);
    int64_t level, value, need;
    bool top;
    double percent() const;
    std::string progress() const, hint() const;
};
void showRules(Node* screen);
}  // namespace Fashion
