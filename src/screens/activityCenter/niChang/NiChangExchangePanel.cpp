// Exchanges diamonds for the event coins of the themed skins' wheel, a limited number of times.

#include <algorithm>

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/CountStepper.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/niChang/NiChangTurntable.h"
#include "src/screens/activityCenter/niChang/Texts.h"

namespace {
constexpr int kPage = 1602203;

// The pop-up keeps no copy of the wheel's numbers. It reads them from the state of the page
// through state(), and a granted exchange writes the new ones back there before show() draws them
// again. The page may go away first, so page_ is weak and has to be checked before each use.
class NiChangExchangePanel : public BaseGame {
public:
    explicit NiChangExchangePanel(NiChangTurntable* page) : page_(page) {}

    void onEnter() override {
        load("actCenter/niChang/exchange.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        const Item* coin = GD::items[TM::ID_LONG_COIN];
        setText("bg/coinName", coin ? coin->itemName : "");
        count_.build({.minusButton = node("bg/count/btn_less"),
                      .plusButton = node("bg/count/btn_more"),
                      .number = node("bg/count/field/count"),
                      .changed = [this](int count) { showPrice(count); },
                      .fastRepeat = true});
        onTap("bg/btn_buy", [this] { buy(); });
        onOutdated([this] { reload(); });
        show();
    }

private:
    // Null once the page is gone. The pointer leads into the page itself, so ask for it again in
    // each callback instead of keeping it.
    WheelState* state() const { return page_ && page_->isValid() ? &page_->state : nullptr; }

    void show() {
        if (!state()) return close();
        // Never negative, even if more swaps are recorded than allowed. With 7 of 10 used, the
        // stepper runs from 1 to 3; with 10 of 10, both limits and the count are 0.
        const int64_t left = std::max<int64_t>(0, state()->maxSwaps - state()->swaps);
        setText("bg/held", std::to_string(state()->coins));
        setText("bg/times", std::to_string(state()->swaps) + "/" + std::to_string(state()->maxSwaps));
        count_.limit(left > 0 ? 1 : 0, int(left));
        // A count of 0 from a used-up limit becomes 1 when exchanges are left again; a larger
        // count is passed on as it was.
        count_.set(left > 0 ? std::max(1, count_.count()) : 0);
    }
    void showPrice(int count) {
        if (!state()) return;
        // Both labels are totals: 3 exchanges at 20 diamonds for 2 coins each show 60 and x6.
        setText("bg/btn_buy/count", std::to_string(count * state()->diamondsPerSwap));
        setText("bg/num", "x" + std::to_string(count * state()->coinsPerSwap));
    }

    void reload() {
        // The reply may come after this pop-up has closed, hence ifValid around the callback.
        if (state()) page_->request(ifValid(this, [this] { show(); }));
    }

    void buy() {
        if (!state()) return close();
        if (state()->swaps >= state()->maxSwaps) return TipMg::showTip(LG::niChangTurntable::duihuanbuzu);
        if (AM::isTooExpensive(AM::Money::diamonds, double(state()->diamondsPerSwap)))
            return TipMg::showTip(LG::diamondbuzu);
        // Count and price are fixed before the request, so turning the stepper while waiting can't
        // change what is deducted later.
        const int64_t count = count_.count(), price = count * state()->diamondsPerSwap;
        // Holds the price and the weak page but not this pop-up, so it doesn't depend on the
        // pop-up being open. The diamonds are deducted before the check of the page, because the
        // player's balance changes with or without it. The reply's "times" is the new total and
        // replaces the old one, while "num" is only the gain and is added.
        auto onGranted = [price, page = page_](const Json& data) {
            PD::setDiamond(-double(price), true);
            if (!page || !page->isValid()) return;
            page->state.swaps = data["times"].integer();
            page->state.coins += data["reward"]["num"].integer();
            page->showCoins();
        };
        // show() reads the swaps and coins that onGranted has stored, so it must run after that.
        auto onSuccess = [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK);
            show();
        };
        AM::claimAward(node("bg/btn_buy"), "ni_skin_lottery_exchange",
                       {{"actId", page_->activityId()}, {"times", count}},
                       {.onGranted = onGranted,
                        .onSuccess = onSuccess,
                        .reload = [this] { reload(); },
                        .award =
                            [](const Json& data) {
                                return Json{{"prop", Json::list({data["reward"]})}};
                            },
                        .alsoDisabled = node("bg")});
    }

    Weak<NiChangTurntable> page_;
    CountStepper count_;
};
}  // namespace

Ref<BaseGame> makeWheelExchange(NiChangTurntable* page) { return make<NiChangExchangePanel>(page); }
