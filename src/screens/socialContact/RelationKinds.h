#pragma once
// The four kinds of relation, 1 to 4: 拍档, 闺蜜, 死党, 挚友. Each has a colour, a heart and a name picture of its own.

#include <algorithm>
#include <string>

#include "src/parts/players/PlayerRow.h"
#include "src/parts/widgets/ByName.h"

namespace RelationKinds {
inline constexpr int kCount = 4;
int of(const Json& record);                // by its `friendType`, which counts from 0
std::string iconOf(int kind);              // the large heart
AM::PlayerCard playerIn(const Json& row);  // who has no dress level yet is on the first
// The parts of a row that are there: the small heart `icon`, the name `kind`, the heart of the level `badge`, and the
// letters `score`, which become smaller when they are many.
void show(const ByName& row, int kind, const std::string& score = {});
}  // namespace RelationKinds

struct Relation {  // of the player's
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
    std::string progressText(int64_t of) const {
        return std::to_string(of) + (need > 0 ? "/" + std::to_string(need) : "");
    }
    AM::PlayerCard player;
    int kind, level;
    std::string score;
    int64_t progress, need;  // within the level; need 0: there is none above
    int64_t skin;
    bool ending;  // the player has asked for that, and the other one has not answered yet
};
