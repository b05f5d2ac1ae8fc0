#pragma once
// The four kinds of relation, numbered from 1: 拍档, 闺蜜, 死党, 挚友.

#include <algorithm>
#include <string>

#include "src/parts/players/PlayerRow.h"
#include "src/parts/widgets/ByName.h"

namespace RelationKinds {
inline constexpr int kCount = 4;
int of(const Json& record);                // from `friendType`, which counts from 0
std::string iconOf(int kind);              // the large heart
AM::PlayerCard playerIn(const Json& row);  // with dress level 1 if the row has none
// Fills these nodes, as far as the row has them: the small heart `icon`, the name `kind`, the heart of the level
// `badge`, and the number `score`, which shrinks if it is long.
void show(const ByName& row, int kind, const std::string& score = {});
}  // namespace RelationKinds

// A relation of the player.
struct Relation {
    explicit Relation(const Json& row)
        : player(RelationKinds::playerIn(row)),
          kind(RelationKinds::of(row)),
          level(int(row["guardLevel"].integer(1))),
          score(row["guardScore"].text("0")),
          progress(row["intimacy"].integer()),
          need(row["upgradeNeed"].integer()),
          skin(row["skinId"].integer(1)),
          ending(row["state"].integer() == 2) {}
    int percent() const { return need > 0 ? int(std::clamp<int64_t>(progress * 100 / need, 0, 100)) : 100; }
    std::string progressText(int64_t value) const {
        return std::to_string(value) + (need > 0 ? "/" + std::to_string(need) : "");
    }
    AM::PlayerCard player;
    int kind, level;
    std::string score;
    // Closeness within the level; `need` is 0 at the highest level.
    int64_t progress, need;
    int64_t skin;
    bool ending;  // the player has asked to end it, and the partner hasn't answered yet
};
