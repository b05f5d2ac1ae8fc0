// The market of the new-year event: exchanges four-leaf clovers for items, each a limited number of times a day.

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
        // Only sets up the list; showOffers() fills it, now and after each exchange or reload.
        offers_.build(
            {.host = node("bg/list"), .layout = "actCenter/actNewYear/ware.csb", .isVertical = false, .gap = {14, 0}},
            [this](ListCell& cell, const Offer& offer) { showOffer(cell, offer); });
        showOffers();
        // The clover count follows this event, so an exchange need only change the page's state
        // and dispatch it.
        listen(TM::UPDATE_FOURLEAFCLOVER, [this] { showClovers(); });
        showClovers();
        onOutdated([this] { reload(); });
    }

private:
    ActNewYear* page() const { return page_ && page_->isValid() ? page_.get() : nullptr; }
    void showOffers() {
        // If the page has gone, the list stays as it is; the window closes at the next tap on an
        // exchange button.
        if (page()) offers_.show(page()->state.offers);
    }
    void showClovers() {
        if (page()) setText("bg/clovers/count", std::to_string(page()->state.clovers));
    }

    void showOffer(ListCell& cell, const Offer& offer) {
        // An id that is not in the item table gives null. The name is then left empty, and the
        // rest of the cell is still filled.
        const Item* item = GD::items[offer.id];
        cell.setText("name", item ? AM::plainName(item->itemName) : "");
        AM::showItem(cell.node("item"), offer.id, offer.num, this);
        cell.setText("limit", AM::formatText(LG::newYear::limit, {offer.done, offer.limit}));
        cell.setText("btn_swap/line/count", std::to_string(offer.cost));
        // The offer is copied into the handler, so the id and cost of a running exchange stay
        // those the player saw, even if the list is loaded again.
        cell.onTap("btn_swap", [this, offer, button = cell.node("btn_swap").get()] { exchange(button, offer); });
    }

    void reload() {
        if (!page()) return;
        page()->request(ifValid(this, [this] {
            showOffers();
            showClovers();
        }));
    }

    // The server checks whether the player has enough clovers and exchanges left.
    void exchange(Node* button, const Offer& offer) {
        if (!page()) return close();
        // Captures the offer and the weak page but not the window, so the page's counts stay right
        // if the window closes before the reply.
        auto onGranted = [offer, page = page_](const Json& data) {
            if (!page || !page->isValid()) return;
            // With 50 clovers and a cost of 20, the page is left with 30, and the offer goes from
            // 0/2 to 1/2. The cost comes off before the reward is added, since the reward may
            // itself contain clovers.
            page->state.clovers -= offer.cost;
            for (Offer& other : page->state.offers) other.done += other.id == offer.id;
            page->state.addProps(data["prop"]);
            // Dispatched after all changes, because the listeners read the count from the state.
            // addProps() can't be relied on for it: a reward without clovers gives it none to
            // report.
            Events::dispatch(TM::UPDATE_FOURLEAFCLOVER);
        };
        // onSuccess draws only the offers again; the clover count has already been updated by the
        // event.
        AM::claimAward(button, "newYear_exchangeReward", {{"id", offer.id}, {"actId", page()->activityId()}},
                       {.onGranted = onGranted,
                        .onSuccess = [this] { showOffers(); },
                        .reload = [this] { reload(); },
                        .alsoDisabled = node("bg/list")});
    }

    Weak<ActNewYear> page_;
    ListOf<Offer> offers_;
};
}  // namespace

Ref<BaseGame> makeNewYearMarket(ActNewYear* page) { return make<ActNewYearExchange>(page); }
