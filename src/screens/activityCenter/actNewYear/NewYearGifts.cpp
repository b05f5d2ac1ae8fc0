// The window of the new-year event for green gems: free ones each day, packs for money, and an exchange for diamonds.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/lists/TabRow.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/actNewYear/ActNewYear.h"
#include "src/screens/activityCenter/actNewYear/Texts.h"

namespace {
enum Tab { daily, exchange };
// Indexed by Tab, so the two page numbers must stay in the order of its values: daily reports
// 1611002, exchange reports 1611003. kUnlimited is only the upper end of the stepper's range.
constexpr int kPages[] = {1611002, 1611003}, kUnlimited = 1'000'000;

using Pack = NewYearPack;

// The window keeps no counts of its own. It reads the page's state whenever it draws, and its
// purchases write their results back there, so the page and its pop-ups show the same numbers.
class ActNewYearGift : public BaseGame {
public:
    explicit ActNewYearGift(ActNewYear* page) : BaseGame(BackKey::asksToExit), page_(page) {}

    void onEnter() override {
        load("actCenter/actNewYear/gift.csb");
        AM::nodeAction(node("bg"));
        onTap("bg/btn_close", [this] {
            Machine::trackPage(kPages[tab_], GPD::TYPE_CLOSE);
            close();
        });
        tabs_.build({.host = *this, .tabPrefix = "bg/btn", .firstTab = daily}, [this](int tab) { choose(Tab(tab)); });
        packs_.build(
            {.host = node("bg/daily"), .layout = "actCenter/actNewYear/pack.csb", .isVertical = false, .gap = {12, 0}},
            [this](ListCell& cell, const Pack& pack) { showPack(cell, pack); });
        AM::showItem(node("bg/exchange/item"), page_->state.swapItem, 1, this);
        setVisible("bg/exchange/item/num", false);  // the number for all units is shown below
        count_.build({.minusButton = node("bg/exchange/count/btn_less"),
                      .plusButton = node("bg/exchange/count/btn_more"),
                      .number = node("bg/exchange/count/field/count"),
                      .changed = [this](int units) { showUnits(units); }});
        count_.limit(1, kUnlimited);
        count_.set(1);
        onTap("bg/exchange/btn_buy", [this] { buyGems(); });
        onOutdated([this] { reload(); });
        // Comes last, because it fills packs_ and switches the panels, which must be built by
        // then. It also reports the first view of the daily tab.
        choose(daily);
    }

private:
    // Gives null once the page has gone or is no longer valid. A reply can arrive long after a
    // tap, so callers ask again each time instead of keeping the pointer.
    ActNewYear* page() const { return page_ && page_->isValid() ? page_.get() : nullptr; }

    // Packs are drawn again on each return to the daily tab, which picks up counts that changed
    // meanwhile. The exchange panel needs no such step, since its texts follow the stepper.
    void choose(Tab tab) {
        tab_ = tab;
        tabs_.choose(tab);
        setVisible("bg/daily", tab == daily);
        setVisible("bg/exchange", tab == exchange);
        if (tab == daily) showPacks();
        Machine::trackPage(kPages[tab], GPD::TYPE_SHOW);
    }

    // --- Packs

    void showPacks() {
        if (page()) packs_.show(page()->state.packs);
        else close();
    }

    void reload() {
        // The page loads its state first and then calls back. ifValid drops the callback if this
        // window has closed by then.
        if (page()) page()->request(ifValid(this, [this] { showPacks(); }));
    }

    void showPack(ListCell& cell, const Pack& pack) {
        cell.setText("name", pack.row["name"].text());
        // Shows just the first entry of "prop", while a purchase counts the whole list through
        // addProps().
        AM::showItem(cell.node("item"), pack.row["prop"][0]["id"].integer(), pack.row["prop"][0]["num"], this);
        cell.setText("limit", AM::formatText(LG::newYear::limit, {pack.bought, pack.limit}));
        cell.setVisible("btn_free", pack.free);
        cell.setVisible("btn_buy", !pack.free);
        // The dot calls for a tap only while today's free pack is unclaimed, that is, while bought
        // is still 0.
        cell.setVisible("btn_free/dot", pack.free && pack.bought == 0);
        cell.setText("btn_buy/text", AM::formatText(LG::newYear::buys, {pack.row["price"]}));
        cell.onTap("btn_free", [this, button = cell.node("btn_free").get()] { claimFree(button); });
        // The handler keeps its own copy of the pack, so the purchase uses the record that was on
        // show even if a reload replaces the list. A cell with idx 2 is reported as position 3.
        cell.onTap("btn_buy", [this, pack, position = cell.idx + 1] { buy(pack, position); });
    }

    void claimFree(Node* button) {
        if (!page()) return close();
        Machine::trackPage(kPages[daily], GPD::TYPE_CLICK, "1");
        // Holds the weak page and not the window, so the gems are still counted if the window
        // closes before the reply.
        auto onGranted = [page = page_](const Json& data) {
            if (!page || !page->isValid()) return;
            page->state.addProps(data["prop"]);
            page->markFreeClaimed();
        };
        AM::claimAward(button, "newYear_dailyFree", {{"actId", page()->activityId()}},
                       {.onGranted = onGranted,
                        .onSuccess = [this] { showPacks(); },
                        .reload = [this] { reload(); },
                        .alsoDisabled = node("bg/daily")});
    }

    void buy(const Pack& pack, int position) {
        if (pack.bought >= pack.limit) return TipMg::showTip(LG::newYear::noneLeft);
        Machine::trackPage(kPages[daily], GPD::TYPE_CLICK, std::to_string(position));
        // `screen` is null if the window has gone by the time the payment succeeds. The reward is
        // then passed on as hidden and the page's counts still change; only the tip and the new
        // drawing are left out.
        auto onPaid = [row = pack.row, page = page_](ActNewYearGift* screen) {
            AM::showCommonAward(row, {.hidden = !screen});
            if (page && page->isValid()) {
                page->state.addProps(row["prop"]);
                // The comparison adds 1 to the pack with the same id and 0 to the others: a pack
                // at 1/3 becomes 2/3. It must run before showPacks(), which draws these counts.
                for (Pack& other : page->state.packs) other.bought += other.row["id"] == row["id"];
            }
            if (!screen) return;
            TipMg::showTip(LG::buySuccess);
            screen->showPacks();
        };
        // When the outcome of the payment is unknown, nothing is counted here; the server's own
        // numbers are loaded instead.
        PMG::buy(this, Purchase::of(pack.row), onPaid, {.onUncertain = [this] { reload(); }});
    }

    // --- Diamonds for gems

    void showUnits(int units) {
        if (!page()) return;
        // With swapNum 10 and swapPrice 20, three units show "x30" and a price of 60.
        setText("bg/exchange/num", "x" + std::to_string(units * page()->state.swapNum));
        setText("bg/exchange/btn_buy/count", std::to_string(units * page()->state.swapPrice));
    }

    void buyGems() {
        if (!page()) return close();
        // Both amounts are fixed at the tap, so a reload during the request can't change what is
        // deducted and credited afterwards.
        const int64_t units = count_.count(), price = units * page()->state.swapPrice;
        // Counted here, because the reply may not contain them.
        const Json gems{{"id", NewYearState::gem}, {"num", units * page()->state.swapNum}};
        auto onGranted = [price, gems, page = page_](const Json&) {
            // The diamonds belong to the player and not to the page, so they are deducted before
            // the check whether the page still exists.
            PD::setDiamond(-double(price), true);
            if (page && page->isValid()) page->state.addProps(Json::list({gems}));
        };
        AM::claimAward(node("bg/exchange/btn_buy"), "newYear_exchange",
                       {{"num", units}, {"actId", page()->activityId()}},
                       {.onGranted = onGranted, .reload = [this] { reload(); }, .alsoDisabled = node("bg/exchange")});
    }

    Weak<ActNewYear> page_;
    Tab tab_ = daily;
    TabRow tabs_;
    ListOf<Pack> packs_;
    CountStepper count_;
};
}  // namespace

Ref<BaseGame> makeNewYearGifts(ActNewYear* page) { return make<ActNewYearGift>(page); }
