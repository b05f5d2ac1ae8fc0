#pragma once
// Skins, kill effects and pendants: which ones a player has, how skins evolve, and the bonuses that they give in
// matches. The account lists all of them in `skins.owned`. `skins.until` has the end of those that are only lent.

#include <cstdint>
#include <vector>

#include "server/LocalServer.h"
#include "server/Owned.h"

namespace Skins {
// A bonus in matches. `value` is in hundredths of a percent, except for lengths and times.
struct Attribute {
    int id = 0;  // number in the game's table `Attribute`: 1 the first length, 3 gold ...
    int64_t value = 0;
};

// If a reward record has a new skin, lets the game present it on a stage, with a button to put it on.
Json presentNewSkin(Json won);
std::vector<int> all(Kind kind);  // without packs and without items that are lent
// Returns the theme whose blind box has the pieces of this kill effect or pendant.
int boxThemeOf(int item);
// Returns how many seconds a lent item can still be worn: 0 if it isn't lent, below 0 if the time is over.
int64_t secondsLeft(const Json& account, int64_t now, int item);
bool canWear(Call& call, int item);  // for good or for a time

std::vector<Attribute> attributes(int skin, int level);
// Returns the first form of a themed skin, which stands for all its forms in lists. Returns other skins unchanged.
int firstFormOf(int skin);
// Returns the price of the next level. The first skin has no pieces, so it costs only gold.
Goods evolveCost(int skin, int level);
// Charges the price and raises the skin's level. Returns the reply, also if the skin can't evolve.
Json evolve(Call& call, int skin);
// Makes an item of its pieces, for good. Returns the reply.
Json makeFromPieces(Call& call, int item);

// Adds the skin's slots (recasting.cpp) to its row in the evolve list, as `holeEntry` and `holeLevel`.
void addSlots(Call& call, int skin, Json& row);
// Bonuses from one source besides the worn skin: a set of skins (skinHouse.cpp), a themed skin (themedSkins.cpp) or the
// family.
struct BonusSource {
    enum Kind { set, themedSkin, family } kind = set;  // as the game numbers them in `isNi`
    std::string name;
    std::vector<Attribute> bonuses;
    int64_t until = 0;  // end in seconds; 0: for good
};
std::vector<BonusSource> skinSetSources(Call& call);
std::vector<BonusSource> themedSkinSources(Call& call);
std::vector<Attribute> wornBonuses(Call& call);            // from the worn skin's level and slots
std::vector<Attribute> slotBonuses(Call& call, int skin);  // from the attributes in the skin's slots
// Return the sum for each attribute, as a match expects them: {id, val}.
Json matchBonuses(const std::vector<BonusSource>& sources);
Json matchBonuses(const std::vector<Attribute>& attributes);
// The bonuses that the server applies to rewards, by their attributes. `bonusOf` returns the sum of all sources, in
// hundredths of a percent. `withBonus` returns the amount plus the bonus.
enum class BonusKind { gold = 3, kills, survivalScore = 10 };
int64_t bonusOf(Call& call, BonusKind kind);
int64_t withBonus(Call& call, BonusKind kind, int64_t amount);
int shownForm(const Json& account, int themedSkin);  // the form that the player has reached
}  // namespace Skins
