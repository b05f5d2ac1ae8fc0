#pragma once
// The pet snake as its screens see it: its record, what they say of it, and the view of it on its planet.

#include <functional>

#include "engine/io/Json.h"
#include "src/base/texts/Languages.h"
#include "src/parts/snakes/Soul.h"
#include "src/parts/widgets/ByName.h"

namespace TM {  // placements of adverts
inline constexpr const char *AD_VIDHSLQSW = "vidhslqsw", *AD_VIDHSDJHHLQ = "vidhsdjhhlq";
}  // namespace TM

namespace LG::soulSnakeData {
inline constexpr Words tip = "把好吃的都喂给它吧！";
inline constexpr Words changeFood = "这种吃完了，换一种吧";
inline constexpr Words levelAward = "级奖励";
}  // namespace LG::soulSnakeData

namespace PD {
inline Json soulSnakeSources;  // where its food comes from
}
void loadFoodSources(std::function<void()> loaded);

struct Pet {
    Pet() = default;
    explicit Pet(const Json& record)
        : lv(int(record["lv"].integer(1))),
          length(record["len"].number()),
          exp(record["curExp"].number()),
          neededExp(record["expValue"].number()),
          skin(record["skinId"].integer()),
          stage(record["stage"].integer(1)) {}
    int lv = 1;
    double length = 0, exp = 0, neededExp = 0;
    int64_t skin = 0, stage = 1;
};

// Some level reward can be claimed, or none: the red dots here and in the hall follow.
void updateLevelRewardDots();

// In a place of the layout soulSnake/planet. The longer the pet, the farther away one stands.
class PetView {
public:
    PetView() = default;
    explicit PetView(Node* place, double size = 1) : place_(place), size_(size) {}
    // As from the distance of this level: the pet's own, or one that two of them share. Another distance is walked to.
    void show(const Pet& pet, int distance);
    void celebrate();    // it looks different now
    Vec2 mouth() const;  // in the world

private:
    void plant(int lv);
    void zoomTo(const AM::SoulScale& to);

    Node* place_ = nullptr;
    double size_ = 1;
    AM::SoulScale from_{0, 0};
    int planted_ = 0;  // the level that the planet shows
};
