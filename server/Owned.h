#pragma once
// What a player owns for good, and what comes in place of a thing that would be of no use. Shops, rewards, sets and bonuses all
// ask here; what is only lent can be worn, and that is all (features/Skins.h).
//
//     if (!isOfUse(call.account, item)) return refused(kOwned, "已经拥有啦");

#include "engine/io/Json.h"
#include "server/Goods.h"

namespace Skins {
// As items number them.
enum Kind { snake = 2, killEffect = 3, skinPieces = 4, frame = 7, avatar = 11, pendant = 15, themed = 21 };
enum : int { kBase = 1, kBaseEffect = 2001 };  // that everybody has

int kindOf(int item);
int pieceItemOf(int item);       // the item that makes it
bool isMadeOfPieces(int item);   // and not bought
int64_t piecesNeeded(int item);  // so many make it
int levelOf(const Json& account, int skin);
}  // namespace Skins

bool isWearable(int item);                       // nobody has two of it
bool hasAlready(const Json& account, int item);  // ... and this player has it for good
// False for what the player has already, and for pieces that make nothing more. Neither is sold by itself.
bool isOfUse(const Json& account, int item);
// What of it this player gets: of a skin won again its pieces, in place of all else that is of no use gold,
// for half of its worth: who has everything can't draw gold out of gold.
Prop replacementFor(const Json& account, Prop won);
