#pragma once
// PD: what is on sale, and the sets of skins. Loaded at login, and again when a shop opens.

#include <functional>
#include <vector>

#include "src/parts/requests/Loading.h"
#include "src/parts/requests/Purchase.h"

class Reply;

namespace PD {
inline Json shopListData, TXZshopListData;  // the main shop, and that of the season pass; absent until loaded
inline Json skinThemeData;                  // the sets of skins; "expirationTime" of a lent one is when it ends
inline Json tatolAddData;                   // what the player's sets add up to

Json skinsWithEndTimes(Json data);  // sets as the server tells them, with the seconds left made such a moment

// A row of the main shop. On colourful channels it holds diamonds of that kind.
struct DiamondPack {
    explicit DiamondPack(const Json& row);
    double sum() const { return amount + gift; }

    Purchase goods;
    double amount, gift;
    int slot;  // counted from 0
};
std::vector<DiamondPack> diamondPacks();  // as last loaded
}  // namespace PD

namespace AM {
enum Shop { mainShop = 1, redEnvelopeShop = 4, passShop = 5 };
// The callback gets the answer whatever it is, and says what a failure means.
void getShopList(std::function<void(const Reply&)> callback = {}, int showId = mainShop);
void getSkinThemeList(Loaded loaded = {});
void getSuitAddition();
// The day's special offer (PD::specialGiftBagData). `callback` hears whether there is one.
void getSpecialGiftBag(std::function<void(bool)> callback = {});
}  // namespace AM
