// Goods for the coins of the season pass. Some wait for a level, some for the king pass.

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
constexpr int kPage = 1600805, kBuysLevel = 999, kColumns = 4, kRoyal = 2;
constexpr double kCard = 190, kColumnGap = 30, kRowGap = 50, kTopMargin = 20;
constexpr double kColumn = kCard + 20;  // points that a wide screen must have more for a further one

struct Offer {
    explicit Offer(const Json& row)
        : id(row["id"]),
          item(row["propId"].integer()),
          num(row["propNum"]),
          cost(row["costCoin"].number()),
          limit(row["limit"].integer()),
          exchanged(row["exchanged"].integer()),
          level(row["unlockLv"].integer()),
          royal(row["unlockType"].integer() == kRoyal),
          own(row["own"].integer() == 1),
          locked(PD::passCheckConfig.level < level || (royal && !PD::passCheckConfig.isBuy)) {}
    Json id;
    int64_t item;
    Json num;
    double cost;
    int64_t limit, exchanged, level;
    bool royal, own, locked;  // locked: when the list came
};

// Of what is worn for good and would be won again, in whole or in pieces; "" for all else.
std::string ownedName(const Offer& good) {
    const Item* item = GD::items[good.item];
    if (!item || !good.own) return "";
    switch (item->itemTpye) {
        case BD::SKIN_KILL:
        case BD::PENDANT:
            return item->itemName;
        case BD::SKIN_KILL_DEBRIS:
        case BD::PENDANT_DEBRIS:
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
        const double beyond = 2 * gap.width;
        Pass::pinToEdges(*this);
        flower_.build(*this);
        auto list = node("list");
        list->setSize({list->width() + beyond, list->height() + gap.height});
        list->setY(list->y() - gap.height / 2);
        goods_.build({.host = list,
                      .layout = "passPort/exchange/card.csb",
                      .columns = kColumns + int(beyond / kColumn),
                      .gap = {kColumnGap, kRowGap},
                      .first = kTopMargin},
                     [this](ListCell& cell, const Offer& good) { showOffer(cell, good); });
        goods_.onClick([this](const Offer& good, int) { onOfferTapped(good); });
        setVisible("buyLvBtn", PD::passCheckConfig.purchaseLevelOpen);
        onTap("buyLvBtn", [this] {
            if (PD::passCheckConfig.level < PD::passCheckConfig.maxLv)
                Pass::trackClick(kPage, std::to_string(kBuysLevel));
            Pass::buyLevels(this);
        });
        listen(TM::UPDATE_TXZ_LEVEL, [this](const Event& event) {
            Pass::showLevel(*this);
            flower_.show();
            if (event.value["upLevel"].flag()) request();  // it may have unlocked some
        });
        listen(TM::UPDATE_TXZ_COIN, [this] { setText("coin", Json(PD::passCheckConfig.coin).text()); });
        onOutdated([this] { request(); });
        after(0, [this] {
            Events::dispatch(TM::UPDATE_TXZ_LEVEL);
            request();
        });
    }

private:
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

    void showOffer(ListCell& cell, const Offer& good) {
        AM::showItem(cell.node("prize"), good.item, good.num, this);
        cell.node("prize")->setTouchEnabled(false);  // the whole card is the button
        const Item* item = GD::items[good.item];
        cell.setText("Text_name", item ? AM::plainName(item->itemName) : "");
        cell.setVisible("Image_limit", good.limit > 0);
        cell.setText("Text_num",
                     LG::txzData::exchangeLimit + std::to_string(good.exchanged) + "/" + std::to_string(good.limit));
        cell.setVisible("Panel_coin", !good.locked);
        cell.setVisible("Panel_lock", good.locked);
        cell.setText("cost", Json(good.cost).text());
        cell.setText("lockText",
                     (good.royal ? LG::txzData::royal : "") + std::to_string(good.level) + LG::txzData::willunlock);
    }

    void onOfferTapped(const Offer& good) {
        if (good.locked) return TipMg::showTip(LG::txzData::locked);
        if (good.limit > 0 && good.exchanged >= good.limit) return TipMg::showTip(LG::txzData::maxlimit);
        if (PD::passCheckConfig.coin < good.cost) return TipMg::showTip(LG::txzData::scoreNotEnough);
        const std::string owned = ownedName(good);
        if (owned.empty()) return exchange(good);
        DialogMg::showDialog(LG::txzData::havaAlready[0] + owned + LG::txzData::havaAlready[1],
                             {.showType = DialogMg::custom, .func = ifValid(this, [this, good] { exchange(good); })});
    }

    void exchange(const Offer& good) {
        auto book = [good](const Reply& reply) {
            if (!Pass::checkReply(reply)) return;
            Pass::trackClick(kPage, good.id.text());
            AM::showCommonAward(reply.data());
            PD::passCheckConfig.coin -= good.cost;
            Events::dispatch(TM::UPDATE_TXZ_COIN);
        };
        auto show = [this, good](const Reply& reply) {
            for (Offer& same : goods_.records()) same.exchanged += Pass::isCurrentReply(reply) && same.id == good.id;
            request();
        };
        Machine::claim(nullptr, "txz_exchange", {{"exchangeId", good.id}},
                       {.apply = book, .show = show, .others = node("list")});
    }

    ListOf<Offer> goods_;
    Pass::Flower flower_;
};

Panels::Entry entry("TXZExchange", [](const Json&) { return make<TXZExchange>(); });
}  // namespace
