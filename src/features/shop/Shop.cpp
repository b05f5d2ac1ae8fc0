/*
 * Loads the shop lists, skin themes, suit bonus and special offer, and converts them for the
 * screens that sell them. At login each part starts its own request without a callback, hence
 * without an overlay. Replies are stored in PD before callbacks run, so a screen can read the
 * stored data from its callback. The special offer also controls an automatic popup and the
 * entrance that leads to it.
 */
#include "src/features/shop/Shop.h"

#include "engine/scene/Events.h"
#include "src/base/hub/TagMg.h"
#include "src/base/settings/ParMg.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/player/clock/GameDay.h"
#include "src/player/HallState.h"
#include "src/player/Login.h"
#include "src/player/PopUps.h"
#include "src/player/User.h"

namespace {
constexpr const char* kOffer = "special_gift_bag";

PD::ResetAtLogin resetState([] { PD::shopListData = PD::TXZshopListData = PD::skinThemeData = PD::tatolAddData = {}; });
PD::LoginPart parts[] = {{"skinThemeList", [](const Json&) { AM::getSkinThemeList(); }},
                         {"suitAddition", [](const Json&) { AM::getSuitAddition(); }},
                         {"shop", [](const Json&) { AM::getShopList(); }},
                         {"passShop", [](const Json&) { AM::getShopList({}, AM::passShop); }},
                         {"special_gift_bag", [](const Json&) { AM::getSpecialGiftBag(); }}};

void storeShopList(const Json& data, int showId) {
    if (showId == AM::passShop) {
        PD::TXZshopListData = data;
        // Returns before `colorfulDiamonds` is read, so loading the pass shop leaves that balance
        // alone.
        return;
    }
    PD::shopListData = data;
    PM.colorfulDiamonds = data["colorfulDiamonds"].number();
}
}  // namespace

namespace PD {
// The colourful list holds its amounts in `prop`, first the purchase and then the gift: counts of
// 60 and 6 give `amount` 60 and `gift` 6. PM.isColor must be as it was when the list was loaded,
// because the other list uses different fields.
DiamondPack::DiamondPack(const Json& row)
    : goods(Purchase::of(row)),
      amount(PM.isColor ? row["prop"][0]["num"].number() : row["diamonds"].number()),
      gift(PM.isColor ? row["prop"][1]["num"].number() : row["giveDiamonds"].number()),
      slot(int(row["index"].integer())) {}

// Replaces the seconds left in `expirationTime` by the time of expiry, under the same name. Pass
// data fresh from the server, since a second run would take the finished time for seconds left.
// Sets and skins that are not objects are dropped.
Json skinsWithEndTimes(Json data) {
    Json sets = Json::list();
    for (Json set : data["list"]) {
        if (!set.isObject()) continue;
        Json skins = Json::list();
        for (Json skin : set["skinLab"])
            if (skin.isObject()) skins.push(skin.set("expirationTime", deadlineIn(skin["expirationTime"].integer())));
        sets.push(set.set("skinLab", std::move(skins)));
    }
    // The loops work on copies, so the changed sets take effect only here.
    data.set("list", std::move(sets));
    return data;
}

std::vector<DiamondPack> diamondPacks() {
    std::vector<DiamondPack> packs;
    for (const Json& row : shopListData["list"]) packs.emplace_back(row);
    return packs;
}
}  // namespace PD

namespace AM {
void getShopList(std::function<void(const Reply&)> callback, int showId) {
    // Only the main shop has a colourful variant; the pass shop uses "shopList" with its own
    // `showId`. `showsOverlay` is read before the callback is moved.
    const bool isColourful = showId == mainShop && PM.isColor, showsOverlay = bool(callback);
    auto onReply = [callback = std::move(callback), showId](const Reply& reply) {
        if (reply.ok()) storeShopList(reply.data(), showId);
        // Failed replies are passed on as well, so the caller must check the reply.
        if (callback) callback(reply);
    };
    Machine::requestMsg(isColourful ? "colorful_list" : "shopList",
                        isColourful ? Json::object() : Json{{"showId", showId}}, onReply, {.withAnimi = showsOverlay});
}

void getSkinThemeList(Loaded loaded) {
    auto store = [](const Json& data) {
        PD::skinThemeData = PD::skinsWithEndTimes(data);
        // Follows the server if it names another worn skin. A value of 0 names none, and an equal
        // id needs no call.
        if (const int64_t worn = data["fighting"].integer(); worn && worn != PD::user.skinID) PD::setSkinID(worn);
    };
    loadData("skinThemeList", {}, store, std::move(loaded));
}
void getSuitAddition() {
    loadData("suitAddition", {}, [](const Json& data) { PD::tatolAddData = data; });
}

void getSpecialGiftBag(std::function<void(bool)> callback) {
    const bool showsOverlay = bool(callback);
    auto onReply = [callback = std::move(callback), login = PD::loginNumber](const Reply& reply) {
        // A reply to an earlier login would otherwise store that player's offer for the present
        // one.
        if (login != PD::loginNumber) return;
        // A failure counts as no offer, just like an empty reply: the stored data is cleared and
        // the popup removed.
        const bool hasOffer = reply.ok() && reply.data().size() > 0;
        PD::specialGiftBagData = hasOffer ? reply.data() : Json();
        if (hasOffer) PD::addAutoPopPanel(kOffer);
        else PD::removeAutoPopPanel(kOffer);
        if (callback) callback(hasOffer);
        if (callback && !reply.ok()) TipMg::showTip(reply.message());
        // Sent last and in both cases, so that the entrance appears or disappears after the data
        // has changed.
        Events::dispatch(TM::UPDATE_SPECIAL_GIFT_BAG_ENTRANCE, hasOffer);
    };
    Machine::requestMsg("special_gift_bag", {}, onReply, {.withAnimi = showsOverlay, .forceCallBack = true});
}
}  // namespace AM
