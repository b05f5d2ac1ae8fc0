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

using Ware = NewYearWare;

class ActNewYearExchange : public BaseGame {
public:
    explicit ActNewYearExchange(ActNewYear* page) : BaseGame(BackKey::asksToExit), page_(page) {}

    void onEnter() override {
        load("actCenter/actNewYear/market.csb");
        AM::nodeAction(node("bg"));
        tellPage(kPage);
        wares_.build(
            {.host = node("bg/list"), .layout = "actCenter/actNewYear/ware.csb", .isVertical = false, .gap = {14, 0}},
            [this](ListCell& cell, const Ware& ware) { showWare(cell, ware); });
        showWares();
        listen(TM::UPDATE_FOURLEAFCLOVER, [this] { showClovers(); });
        showClovers();
        onNewDay([this] { askAfresh(); });
    }

private:
    ActNewYear* page() const { return page_ && page_->there() ? page_.get() : nullptr; }
    void showWares() {
        if (page()) wares_.show(page()->state.wares);
    }
    void showClovers() {
        if (page()) setText("bg/clovers/count", std::to_string(page()->state.clovers));
    }

    void showWare(ListCell& cell, const Ware& ware) {
        const Item* item = GD::items[ware.id];
        cell.setText("name", item ? AM::plainName(item->itemName) : "");
        AM::showGoods(cell.node("item"), ware.id, ware.num, this);
        cell.setText("limit", AM::fill(LG::newYear::limit, {ware.done, ware.limit}));
        cell.setText("btn_swap/line/count", std::to_string(ware.cost));
        cell.onTap("btn_swap", [this, ware, button = cell.node("btn_swap").get()] { swap(button, ware); });
    }

    // The server judges clovers and counts.
    void askAfresh() {
        if (!page()) return;
        page()->request(alive(this, [this] {
            showWares();
            showClovers();
        }));
    }

    void swap(Node* button, const Ware& ware) {
        if (!page()) return close();
        auto booked = [ware, page = page_](const Json& data) {
            if (!page || !page->there()) return;
            page->state.clovers -= ware.cost;
            for (Ware& one : page->state.wares) one.done += one.id == ware.id;
            page->state.gain(data["prop"]);
            Events::dispatch(TM::UPDATE_FOURLEAFCLOVER);
        };
        AM::claimAward(button, "newYear_exchangeReward", {{"id", ware.id}, {"actId", page()->activityId()}},
                       {.booked = booked,
                        .shown = [this] { showWares(); },
                        .afresh = [this] { askAfresh(); },
                        .others = node("bg/list")});
    }

    Weak<ActNewYear> page_;
    ListOf<Ware> wares_;
};
}  // namespace

Ref<BaseGame> newYearMarket(ActNewYear* page) { return make<ActNewYearExchange>(page); }
