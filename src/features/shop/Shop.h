#pragma once
// Stores the goods of the shops, and the sets of skins. They are loaded at login, and again when a shop opens.

#include <functional>
#include <vector>

#include "src/parts/requests/Loading.h"
#include "src/parts/requests/Purchase.h"

class Reply;

namespace PD {
inline Json shopListData, TXZshopListData;  // the main shop and the shop of the season pass; absent until loaded
inline Json skinThemeData;                  // the sets of skins; `expirationTime`: when a skin on loan expires
inline Json tatolAddData;                   // the total of all bonuses that the player's sets give

// Turns the `expirationTime` of skins from seconds that are left into a time. Leaves out rows that are not objects.
Json skinsWithEndTimes(Json data);

// A row of the main shop. On channels with colourful diamonds (`PM.isColor`), it sells these.
struct DiamondPack {
    explicit DiamondPack(const Json& row);
    double sum() const { return amount + gift; }

    Purchase goods;
    double amount, gift;
    int slot;  // place in the shop, counted from 0
};
std::vector<DiamondPack> diamondPacks();  // of the last loaded list
}  // namespace PD

namespace AM {
enum Shop { mainShop = 1, redEnvelopeShop = 4, passShop = 5 };
// `callback` gets every reply. It must tell the player about a failure.
void getShopList(std::function<void(const Reply&)> callback = {}, int showId = mainShop);
void getSkinThemeList(Loaded loaded = {});
void getSuitAddition();
// Loads the special offer of the day, PD::specialGiftBagData. `callback` gets whether there is one.
void getSpecialGiftBag(std::function<void(bool)> callback = {});
}  // namespace AM
