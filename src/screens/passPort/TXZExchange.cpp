// Sells goods for the coins of the season pass. Some are locked until a level, some need the king pass.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/ItemType.h"
#include "src/features/shop/SeasonPass.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/DialogPanel.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/passPort/Pass.h"
#include "src/screens/passPort/Texts.h"

namespace {
// Shows the goods as a grid of cards and exchanges them for pass coins. `request` loads the list
// and turns each row into an `Offer`, which `showOffer` draws and `onOfferTapped` checks before
// `exchange` sends it. The coins live in `PD::passCheckConfig`, and a change to them is followed
// by an event that redraws their number. Locks are worked out when the list is loaded, so a new
// level needs another `request`, as does each finished exchange.
constexpr int kPage = 1600805, kBuyLevelTapped = 999, kColumns = 4, kNeedsKing = 2;
constexpr double kCardWidth = 190, kColumnGap = 30, kRowGap = 50, kTopMargin = 20;
constexpr double kExtraColumnWidth = kCardWidth + 20;  // extra width that a wide screen needs for another column

// One row of the server's list. A level of 12 with an `unlockLv` of 15 is locked; at level 20 the
// same offer is open, unless it needs the king pass and the player has none.
struct Offer {
    explicit Offer(const Json& row)
        : id(row["id"]),
          item(row["propId"].integer()),
          num(row["propNum"]),
          cost(row["costCoin"].number()),
          limit(row["limit"].integer()),
          exchanged(row["exchanged"].integer()),
          level(row["unlockLv"].integer()),
          needsKing(row["unlockType"].integer() == kNeedsKing),
          isOwned(row["own"].integer() == 1),
          locked(PD::passCheckConfig.level < level || (needsKing && !PD::passCheckConfig.isBuy)) {}
    Json id;
    int64_t item;
    Json num;
    double cost;
    // A `limit` of 0 means that the offer has none, so `exchanged` matters only for a positive
    // one.
    int64_t limit, exchanged, level;
    bool needsKing, isOwned, locked;  // `locked`: when the list was loaded
};

// If the player already owns a kill effect or a pendant, returns its name for an offer of it or of its pieces.
// Otherwise returns "".
std::string ownedName(const Offer& offer) {
    const Item* item = GD::items[offer.item];
    if (!item || !offer.isOwned) return "";
    switch (item->itemTpye) {
        case BD::SKIN_KILL:
        case BD::PENDANT:
            return item->itemName;
        case BD::SKIN_KILL_DEBRIS:
        case BD::PENDANT_DEBRIS:
            // Pieces point through `skin` to the whole item, whose name is the one to show. An
            // unknown item gives "", and the exchange then goes ahead without a question.
            return GD::items[item->skin] ? GD::items[item->skin]->itemName : "";
        default:
            return "";
    }
}

class TXZExchange : public BaseGame {
public:
    void onEnter() override {
        load("passPort/exchange/exchange.csb");
        const Size gap = AM::getGapSize();
        const double extraWidth = 2 * gap.width;
        Pass::pinToEdges(*this);
        flower_.build(*this);
        auto list = node("list");
        list->setSize({list->width() + extraWidth, list->height() + gap.height});
        list->setY(list->y() - gap.height / 2);
        goods_.build({.host = list,
                      .layout = "passPort/exchange/card.csb",
                      .columns = kColumns + int(extraWidth / kExtraColumnWidth),
                      .gap = {kColumnGap, kRowGap},
                      .startPadding = kTopMargin},
                     [this](ListCell& cell, const Offer& offer) { showOffer(cell, offer); });
        goods_.onClick([this](const Offer& offer, int) { onOfferTapped(offer); });
        setVisible("buyLvBtn", PD::passCheckConfig.purchaseLevelOpen);
        // At the highest level the tap isn't counted, but `buyLevels` is called all the same.
        onTap("buyLvBtn", [this] {
            if (PD::passCheckConfig.level < PD::passCheckConfig.maxLv)
                Pass::trackClick(kPage, std::to_string(kBuyLevelTapped));
            Pass::buyLevels(this);
        });
        listen(TM::UPDATE_TXZ_LEVEL, [this](const Event& event) {
            Pass::showLevel(*this);
            flower_.show();
            if (event.value["upLevel"].flag()) request();  // the new level may unlock goods
        });
        // Going through `Json` avoids the six decimals that `std::to_string` gives a double.
        listen(TM::UPDATE_TXZ_COIN, [this] { setText("coin", Json(PD::passCheckConfig.coin).text()); });
        onOutdated([this] { request(); });
        // The listeners above must be in place first, since this event is what fills in the level
        // and the flower. It carries no `upLevel`, so the list is asked for by the separate call.
        after(0, [this] {
            Events::dispatch(TM::UPDATE_TXZ_LEVEL);
            request();
        });
    }

private:
    // Asks for the coins and the offers together, so the number shown and the check in
    // `onOfferTapped` start from the server's count. A refused reply leaves the old cards in
    // place.
    void request() {
        loadWithRetry(this, [=, this] {
            Machine::requestMsg("txz_exchange_list", Json::object(), ifValid(this, [this](const Reply& reply) {
                                    if (!Pass::checkReply(reply)) return;
                                    PD::passCheckConfig.coin = reply.data()["coin"].number();
                                    Events::dispatch(TM::UPDATE_TXZ_COIN);
                                    std::vector<Offer> goods;
                                    for (const Json& row : reply.data()["list"]) goods.emplace_back(row);
                                    goods_.show(std::move(goods));
                                }));
        });
    }

    void showOffer(ListCell& cell, const Offer& offer) {
        AM::showItem(cell.node("prize"), offer.item, offer.num, this);
        cell.node("prize")->setTouchEnabled(false);  // the whole card is the button
        const Item* item = GD::items[offer.item];
        cell.setText("Text_name", item ? AM::plainName(item->itemName) : "");
        cell.setVisible("Image_limit", offer.limit > 0);
        cell.setText("Text_num",
                     LG::txzData::exchangeLimit + std::to_string(offer.exchanged) + "/" + std::to_string(offer.limit));
        cell.setVisible("Panel_coin", !offer.locked);
        cell.setVisible("Panel_lock", offer.locked);
        cell.setText("cost", Json(offer.cost).text());
        cell.setText("lockText", (offer.needsKing ? LG::txzData::royal : "") + std::to_string(offer.level) +
                                     LG::txzData::willunlock);
    }

    // The checks go from what the player can't change at once to what they can: lock, limit,
    // coins. Only an offer that passes them all leads to the question about an item that is
    // already owned.
    void onOfferTapped(const Offer& offer) {
        if (offer.locked) return TipMg::showTip(LG::txzData::locked);
        if (offer.limit > 0 && offer.exchanged >= offer.limit) return TipMg::showTip(LG::txzData::maxlimit);
        if (PD::passCheckConfig.coin < offer.cost) return TipMg::showTip(LG::txzData::scoreNotEnough);
        const std::string owned = ownedName(offer);
        if (owned.empty()) return exchange(offer);
        // The offer is copied into the callback, because a new list may replace the records while
        // the dialog is open.
        DialogMg::showDialog(LG::txzData::havaAlready[0] + owned + LG::txzData::havaAlready[1],
                             {.showType = DialogMg::custom, .func = ifValid(this, [this, offer] { exchange(offer); })});
    }

    // Takes the coins off as soon as the reply is accepted, then asks for the list again, even
    // after a failure, so that the cards follow the server.
    void exchange(const Offer& offer) {
        auto apply = [offer](const Reply& reply) {
            if (!Pass::checkReply(reply)) return;
            Pass::trackClick(kPage, offer.id.text());
            AM::showCommonAward(reply.data());
            PD::passCheckConfig.coin -= offer.cost;
            Events::dispatch(TM::UPDATE_TXZ_COIN);
        };
        auto show = [this, offer](const Reply& reply) {
            if (Pass::isCurrentReply(reply)) {
                // Counts the exchange in the records until the new list arrives. With a limit of 5
                // and 4 exchanged, this makes it 5, and another tap meets the limit check.
                for (Offer& other : goods_.records())
                    if (other.id == offer.id) ++other.exchanged;
            }
            request();
        };
        // A card has no button node to pass on, so the list as a whole is named as the part to
        // disable.
        Machine::claim(nullptr, "txz_exchange", {{"exchangeId", offer.id}},
                       {.apply = apply, .show = show, .alsoDisabled = node("list")});
    }

    ListOf<Offer> goods_;
    Pass::Flower flower_;
};

Panels::Entry entry("TXZExchange", [](const Json&) { return make<TXZExchange>(); });
}  // namespace
