/*
 * Writes an order as a row of whole numbers for the match's messages and reads it back, leaving
 * the first and last columns, `tick` and `early`, aside.
 */
#include "match/Order.h"

#include <cstdio>

namespace arena {
std::string Order::toRow(int64_t tick, int early) const {
    char text[64];
    std::snprintf(text, sizeof text, "[%lld,%d,%d,%d,%d,%d]", static_cast<long long>(tick), player, kind, value, boost,
                  early);
    return text;
}

Order Order::read(const Json& row) {
    return {.kind = Kind(row[2].integer()),
            .player = uint8_t(row[1].integer()),
            .boost = row[4].integer() != 0,
            .value = int16_t(row[3].integer())};
}
}  // namespace arena
