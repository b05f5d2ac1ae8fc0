#pragma once
// Shared code of the pet snake's screens: its record, their texts, and the view of the pet on its planet.

#include <functional>

#include "engine/io/Json.h"
#include "src/base/texts/Languages.h"
#include "src/parts/snakes/Soul.h"
#include "src/parts/widgets/ByName.h"

namespace TM {  // placements of ads
inline constexpr const char *AD_VIDHSLQSW = "vidhslqsw", *AD_VIDHSDJHHLQ = "vidhsdjhhlq";
}  // namespace TM

namespace LG::soulSnakeData {
inline constexpr Words tip = "把好吃的都喂给它吧！";
inline constexpr Words changeFood = "这种吃完了，换一种吧";
inline constexpr Words levelAward = "级奖励";
}  // namespace LG::soulSnakeData

namespace PD {
inline Json soulSnakeSources;  // the ways to get food, as the server lists them
}
void loadFoodSources(std::function<void()> onLoaded);

struct Pet {
    Pet() = default;
    explicit Pet(const Json& row)
        : lv(int(row["lv"].integer(1))),
          length(row["len"].number()),
          exp(row["curExp"].number()),
          neededExp(row["expValue"].number()),
          skin(row["skinId"].integer()),
          stage(row["stage"].integer(1)) {}
    int lv = 1;
    double length = 0, exp = 0, neededExp = 0;
    int64_t skin = 0, stage = 1;
};

// Shows or hides the red dots in the pet's home and in the hall, depending on whether a level reward can be claimed.
void updateLevelRewardDots();

// Shows a pet on its planet, in a node with the layout soulSnake/planet. The longer the pet is, the greater is the
// distance from which it is seen.
class PetView {
public:
    PetView() = default;
    explicit PetView(CheckedPtr<Node> place, double scale = 1) : place_(place), scale_(scale) {}
    // `distance` is a level: the view is scaled for a pet of that level. If it changes, the view zooms to the new
    // scale.
    void show(const Pet& pet, int distance);
    void celebrate();    // plays the effect for the pet's new look
    Vec2 mouth() const;  // in world coordinates

private:
    void showObjects(int lv);
    void zoomTo(const AM::SoulScale& to);

    CheckedPtr<Node> place_;
    double scale_ = 1;
    AM::SoulScale from_{0, 0};
    int shownLevel_ = 0;  // the level whose objects the planet shows; 0: none yet
};
