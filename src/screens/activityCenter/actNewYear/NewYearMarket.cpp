// Four-leaf clovers for goods, each so often a day.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/texts/Text.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/screens/activityCenter/actNewYear/ActNewYear.h"
#include "src/screens/activityCenter/actNewYear/Texts.h"

namespace {
constexpr int kPage = 1611004;

using Offer = NewYearOffer;

class ActNewYearExchange : public BaseGame {
public:
    explicit ActNewYearExchange(ActNewYear* page) : BaseGame(BackKey::asksToExit), page_(page) {}

    void onEnter() override {
        load("actCenter/actNewYear/market.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        offers_.build(
            {.host = node("bg/list"), .layout = "actCenter/actNewYear/ware.csb", .isVertical = false, .gap = {14, 0}},
            [this](ListCell& cell, const Offer& ware) { showOffer(cell, ware); });
        showWares();
        listen(TM::UPDATE_FOURLEAFCLOVER, [this] { showClovers(); });
        showClovers();
        onOutdated([this] { reload(); });
    }

private:
    ActNewYear* page() const { return page_ && page_->isValid() ? page_.get() : nullptr; }
    void showWares() {
        if (page()) offers_.show(page()->state.offers);
    }
    void showClovers() {
        if (page()) setText("bg/clovers/count", std::to_string(page()->state.clovers));
    }

    void showOffer(ListCell& cell, const Offer& ware) {
        const Item* item = GD::items[ware.id];
        cell.setText("name", item ? AM::plainName(item->itemName) : "");
        AM::showItem(cell.node("item"), ware.id, ware.num, this);
        cell.setText("limit", AM::formatText(LG::newYear::limit, {ware.done, ware.limit}));
        cell.setText("btn_swap/line/count", std::to_string(ware.cost));
        cell.onTap("btn_swap", [this, ware, button = cell.node("btn_swap").get()] { exchange(button, ware); });
    }

    // The server judges clovers and counts.
    void reload() {
        if (!page()) return;
        page()->request(ifValid(this, [this] {
            showWares();
            showClovers();
        }));
    }

    void exchange(Node* button, const Offer& ware) {
        if (!page()) return close();
        auto booked = [ware, page = page_](const Json& data) {
            if (!page || !page->isValid()) return;
            page->state.clovers -= ware.cost;
            for (Offer& one : page->state.offers) one.done += one.id == ware.id;
            page->state.addProps(data["prop"]);
            Events::dispatch(TM::UPDATE_FOURLEAFCLOVER);
        };
        AM::claimAward(button, "newYear_exchangeReward", {{"id", ware.id}, {"actId", page()->activityId()}},
                       {.onGranted = booked,
                        .onSuccess = [this] { showWares(); },
                        .reload = [this] { reload(); },
                        .others = node("bg/list")});
    }

    Weak<ActNewYear> page_;
    ListOf<Offer> offers_;
};
}  // namespace

Ref<BaseGame> makeNewYearMarket(ActNewYear* page) { return make<ActNewYearExchange>(page); }
