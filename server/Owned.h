#pragma once
// Tells what a player owns for good, and what replaces a reward that the player can't use. Shops and rewards use these
// rules. For skins that are only lent, see features/Skins.h.
//
//     if (!isOfUse(call.account, item)) return refused(1, "已经拥有啦");

#include "engine/io/Json.h"
#include "server/Goods.h"

namespace Skins {
// The item kinds in the game's table `items`.
enum Kind { snake = 2, killEffect = 3, skinPieces = 4, frame = 7, avatar = 11, pendant = 15, themed = 21 };
enum : int { kBase = 1, kBaseEffect = 2001 };  // every player has these two

int kindOf(int item);
int pieceItemOf(int item);       // the item that is a piece of this one
bool isMadeOfPieces(int item);   // false for effects and pendants that the skin house sells whole
int64_t piecesNeeded(int item);  // pieces for one whole item
int levelOf(const Json& account, int skin);
}  // namespace Skins

bool isWearable(int item);                       // such an item can be owned only once
bool hasAlready(const Json& account, int item);  // for good; an item that is only lent doesn't count
// Returns false for an item that the player already has, and for pieces that the player no longer needs. Shops don't
// sell either.
bool isOfUse(const Json& account, int item);
// Returns what the player gets for a won item. A skin that the player already has becomes pieces of it. Any other
// useless item becomes gold for half of its worth, so that a player who has everything can't make a profit from draws.
Prop replacementFor(const Json& account, Prop won);
