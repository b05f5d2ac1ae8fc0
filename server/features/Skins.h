#pragma once
// What a player owns to wear. Skins, kill effects and pendants stand in one list, `skins.owned`; some are lent for a
// time. A skin evolves by its own pieces, and what that brings counts in each match.

#include <cstdint>
#include <vector>

#include "server/LocalServer.h"
#include "server/Owned.h"

namespace Skins {
struct Attribute {  // as the game's texts number them: 1 the first length, 3 gold ...
    int id = 0;
    int64_t value = 0;
};

Json presentNewSkin(Json won);    // a reward's new snake is presented, with a button to put it on
std::vector<int> all(Kind kind);  // without those that are lent as an item of their own
int boxThemeOf(int item);         // the theme in whose blind box the pieces of an effect or a pendant are
int64_t secondsLeft(const Json& account, int64_t now, int item);  // of one that was lent; 0: for good; below 0: over
bool canWear(Call& call, int item);                               // or has it for now

std::vector<Attribute> attributes(int skin, int level);
// The skin that counts as one in the evolve list: of a themed skin its first form.
int firstFormOf(int skin);
Goods evolveCost(int skin, int level);  // to the next one; the first skin has no pieces, and takes gold alone
// Pays with pieces and evolves by a level. Null: not possible; then the reply says why.
Json evolve(Call& call, int skin);
// Made of its pieces, for good.
Json makeFromPieces(Call& call, int item);

// What a skin's slots for recasting hold (Recasting.cpp), as the evolve list tells it: `holeEntry`, `holeLevel`.
void addSlots(Call& call, int skin, Json& row);
// What the player's sets and themed skins add (skinHouse.cpp, themedSkins.cpp).
struct BonusSource {
    enum Kind { set, themedSkin, family } kind = set;
    std::string name;
    std::vector<Attribute> bonuses;
    int64_t until = 0;  // seconds; 0: for good
};
std::vector<BonusSource> skinSetSources(Call& call);
std::vector<BonusSource> themedSkinSources(Call& call);
std::vector<Attribute> wornBonuses(Call& call);              // the worn skin: its level, and what its slots hold
std::vector<Attribute> slotBonuses(Call& call, int skin);    // (recasting.cpp)
Json matchBonuses(const std::vector<BonusSource>& sources);  // the sums, as a match takes them: {id, val}
Json matchBonuses(const std::vector<Attribute>& attributes);
// What the dress and the family add, in hundredths of a percent; and what a match brings with it.
enum class BonusKind { gold = 3, kills, survivalScore = 10 };
int64_t bonusOf(Call& call, BonusKind what);
int64_t withBonus(Call& call, BonusKind what, int64_t amount);
int shownForm(const Json& account, int themedSkin);  // that was reached last
}  // namespace Skins
