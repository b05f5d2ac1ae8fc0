#include "server/Owned.h"

#include "server/Bag.h"
#include "server/Economy.h"
#include "server/Tables.h"

namespace {
constexpr int kSkinPieceOffset = 1000, kOtherPieceOffset = 500;  // skin 3 has piece 1003, effect 2003 has piece 2503
// The skin house sells whole effects and pendants up to this quality. Players can only make rarer ones of pieces there,
// but the time shop also sells those whole.
constexpr int kHighestSoldQuality = 3;

const Json& row(int item) { return table("items")[std::to_string(item)]; }

// Returns how many pieces of an item the player can use in total: to make the item, and then to raise a skin to the
// highest level.
int64_t piecesOfUse(const Json& account, int item) {
    int64_t count = Skins::isMadeOfPieces(item) && !hasAlready(account, item) ? Skins::piecesNeeded(item) : 0;
    if (Skins::kindOf(item) != Skins::snake && Skins::kindOf(item) != Skins::themed) return count;
    for (int64_t level = Skins::levelOf(account, item); level < Economy::amount("evolve.levels"); ++level)
        count += Economy::amount("evolve.pieces") * level;
    return count;
}
}  // namespace

namespace Skins {
int kindOf(int item) { return int(row(item)["itemTpye"].integer()); }
int pieceItemOf(int item) { return item + (item < kSkinPieceOffset ? kSkinPieceOffset : kOtherPieceOffset); }
bool isMadeOfPieces(int item) {
    const int kind = kindOf(item);
    return (kind != killEffect && kind != pendant) || qualityOf(item) > kHighestSoldQuality;
}
int64_t piecesNeeded(int item) { return Economy::ofQuality("price.pieces", qualityOf(item)); }
int levelOf(const Json& account, int skin) {
    return int(std::max<int64_t>(1, account["skins"]["levels"][std::to_string(skin)].integer()));
}
}  // namespace Skins

bool isWearable(int item) { return dressValueOf(item) > 0; }

bool hasAlready(const Json& account, int item) {
    if (item == Skins::kBase || item == Skins::kBaseEffect) return true;
    const int kind = Skins::kindOf(item);
    if (kind == Skins::frame || kind == Skins::avatar) return propCount(account, item) > 0;
    const Json& skins = account["skins"];
    return skins["owned"].contains(item) && skins["until"][std::to_string(item)].integer() == 0;
}

bool isOfUse(const Json& account, int item) {
    if (isWearable(item)) return !hasAlready(account, item);
    const int whole = int(row(item)["skin"].integer());
    return !whole || propCount(account, item) < piecesOfUse(account, whole);
}

Prop replacementFor(const Json& account, Prop won) {
    if (isOfUse(account, won.id)) return won;
    const int kind = Skins::kindOf(won.id);
    if (isWearable(won.id) && kind != Skins::frame && kind != Skins::avatar)
        return replacementFor(
            account, Prop{Skins::pieceItemOf(won.id), won.num * Economy::ofQuality("draw.pieces", qualityOf(won.id))});
    return {ItemId::gold, worthOf({.props = {won}}) * Economy::amount("goldForUseless")};
}
