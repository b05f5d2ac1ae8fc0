// Kill effects and pendants. Players get them for gold, diamonds or pieces, and wear pendants here. (Kill effects are
// worn in skins.cpp.)

#include "server/Bag.h"
#include "server/Dress.h"
#include "server/Economy.h"
#include "server/features/Skins.h"
#include "server/Money.h"
#include "server/Tables.h"

namespace {
// Lists kill effects and pendants, sells them, and records which pendant is worn. The list rows
// and the purchase both take the way of unlocking and the price from `unlockOf` and `priceOf`, so
// an unchanged account is charged the price it was shown. Kill effects and pendants share this
// path, and the handlers at the end only fix which kind a request may touch.
constexpr int kNotFound = 404, kOwned = 1, kTooFew = 2, kNotOwned = 403;  // error codes
constexpr int kBlindBoxThemes = 10;
// The values are sent as `unlockType`, and less one they index `kLists` in `priceOf`, so both
// orders must stay in step.
enum Unlock { diamonds = 1, gold, pieces };
enum WearAction { putOn = 1, takeOff };

// Cheap items are sold whole. A player who already has all pieces of one makes it of them instead.
Unlock unlockOf(Call& call, int item) {
    if (Skins::isMadeOfPieces(item) || propCount(call.account, Skins::pieceItemOf(item)) >= Skins::piecesNeeded(item))
        return pieces;
    // The id's parity picks the currency: item 7 would cost gold, item 8 diamonds.
    return item % 2 ? gold : diamonds;
}
// For pieces this amount is only displayed, because `obtain` leaves for `makeFromPieces` before it
// asks for a price.
int64_t priceOf(Call& call, int item) {
    constexpr const char* kLists[] = {"price.effect", "price.effectGold", "price.pieces"};
    return Economy::ofQuality(kLists[unlockOf(call, item) - 1], qualityOf(item));
}

Json rowOf(Call& call, int item) {
    // Theme 0 marks an item that the blind boxes don't contain, and it selects the other `getWay`
    // text below.
    const int theme = Economy::at("blindBox.elsewhere").contains(item) ? 0 : Skins::boxThemeOf(item);
    return {{"id", item},
            {"name", table("items")[std::to_string(item)]["itemName"]},
            {"own", int(Skins::canWear(call, item))},
            {"dressNum", dressValueOf(item)},
            {"unlockType", int(unlockOf(call, item))},
            {"unlockNeed", priceOf(call, item)},
            {"debrisOwn", propCount(call.account, Skins::pieceItemOf(item))},
            {"debrisId", Skins::pieceItemOf(item)},
            {"themeId", theme},
            {"getWay", theme ? "皮肤盲盒“" + table("skinTheme")[std::to_string(theme)]["name"].text() + "”获得"
                             : std::string("活动中心开“充值排行”时，第1名获得")}};
}

Json effects(Call& call) {
    Json list = Json::list();
    for (int item : Skins::all(Skins::killEffect)) list.push(rowOf(call, item));
    return ok({{"fighting", call.account["skins"]["killSkin"].integer(Skins::kBaseEffect)}, {"list", list}});
}

Json pendants(Call& call) {
    Json list = Json::list();
    for (int item : Skins::all(Skins::pendant)) {
        const int64_t left = Skins::secondsLeft(call.account, call.server.now(), item);
        list.push(rowOf(call, item).set("pendant", item).set("surplus_time", std::max<int64_t>(0, left)));
    }
    return ok({{"list", list}});
}

Json obtain(Call& call, Skins::Kind kind) {
    const int item = call.number("skinId");
    // Without this check, a pendant's id could be bought through the kill effect request, and the
    // other way round.
    if (Skins::kindOf(item) != kind) return refused(kNotFound, "没有找到该装扮");
    const Unlock unlock = unlockOf(call, item);
    if (unlock == pieces) return Skins::makeFromPieces(call, item);
    if (hasAlready(call.account, item)) return refused(kOwned, "已经拥有啦");
    const int64_t amount = priceOf(call, item);
    // Pieces have already returned above, so exactly one of the two currencies gets the amount.
    const Goods price{.gold = unlock == gold ? amount : 0, .diamonds = unlock == diamonds ? amount : 0};
    // An empty text means the price was paid, so the skin is given only after this line.
    if (std::string why = charge(call.account, price); !why.empty()) return refused(kTooFew, why);
    giveSkin(call.account, item);
    const Json dressGain = takeDressGain(call);
    return ok({{"costGold", price.gold},
               {"costDiamonds", price.diamonds},
               {"dressInfo", dressGain.exists() ? dressGain : Json::object()}});
}

Json wearPendant(Call& call) {
    const int item = call.number("skinId");
    const bool takesOff = call.params["type"].integer() == takeOff;
    // Taking off skips the ownership check, so it also works once the pendant can no longer be
    // worn.
    if (!takesOff && (Skins::kindOf(item) != Skins::pendant || !Skins::canWear(call, item)))
        return refused(kNotOwned, "尚未拥有该挂件");
    call.account.ensure("skins").set("pendant", takesOff ? 0 : item);
    return ok();
}

Feature ornaments("ornaments", [](Handlers& on) {
    on.link("kill_list", effects);
    on.link("kill_obtain", [](Call& call) { return obtain(call, Skins::killEffect); });
    on.link("pendant_list", pendants);
    on.link("pendant_obtain", [](Call& call) { return obtain(call, Skins::pendant); });
    on.link("set_pendant", wearPendant);
});
}  // namespace

// Gives 1 to 10 for ids from 0 up: an id ending in 0 belongs to theme 1, one ending in 9 to theme
// 10.
int Skins::boxThemeOf(int item) { return item % kBlindBoxThemes + 1; }
