// Event coins for the themed skins' wheel: some are free once a day, others are in packs for money.

#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/screens/activityCenter/niChang/NiChangTurntable.h"
#include "src/screens/activityCenter/niChang/Texts.h"

namespace {
constexpr int kPage = 1602202, kPacks = 3, kGoods = 3;
constexpr const char *kFreeClaimed = "1", *kBought = "2";  // in analytics; kBought comes before the price

// Adds up nothing but looks for the entry of the event coin: a pack with 5 coins and 100 of
// another item gives 5, and one without coins gives 0.
int64_t coinsIn(const Json& pack) {
    int64_t coins = 0;
    for (const Json& prop : pack["prop"])
        if (prop["id"].integer() == TM::ID_LONG_COIN) coins = prop["num"].integer();
    return coins;
}

// The packs belong to the state of the page, and this pop-up draws them from there each time.
// Cells and taps use the position of a pack, but anything that waits for a reply uses its id or
// the pack itself, because a reload can replace the list in between.
class NiChangGiftPackPanel : public BaseGame {
public:
    explicit NiChangGiftPackPanel(NiChangTurntable* page) : page_(page) {}

    void onEnter() override {
        load("actCenter/niChang/giftPack.csb");
        AM::nodeAction(node("bg"));
        trackVisit(kPage);
        onOutdated([this] { reload(); });
        show();
    }

private:
    // Null once the page is gone; callers then hide the packs, do nothing or close.
    NiChangTurntable* page() const { return page_ && page_->isValid() ? page_.get() : nullptr; }

    void show() {
        for (int i = 0; i < kPacks; ++i) {
            const std::string name = "bg/pack_" + std::to_string(i + 1);
            // The page is checked first, so a missing page hides all cells. With two packs in the
            // list, the third cell is hidden; packs after the third aren't shown.
            const bool exists = page() && i < int(page()->state.packs.size());
            setVisible(name, exists);
            if (exists) showPack(ByName(node(name)), page()->state.packs[i], i);
        }
    }

    void reload() {
        if (page()) page()->request(ifValid(this, [this] { show(); }));
    }

    void showPack(const ByName& cell, const Json& pack, int index) {
        // "status" serves twice: as a flag for a pack that is already taken, and as the number in
        // the limit text below.
        const bool free = pack["isFree"].flag(), isClaimed = pack["status"].flag();
        cell.setText("name", pack["name"].text());
        for (int i = 0; i < kGoods; ++i) {
            const std::string name = "goods/item_" + std::to_string(i + 1);
            cell.setVisible(name, i < int(pack["prop"].size()));
            if (i < int(pack["prop"].size()))
                AM::showItem(cell.node(name), pack["prop"][i]["id"].integer(), pack["prop"][i]["num"], this);
        }
        cell.setText("limit", AM::formatText(LG::niChangTurntable::limit, {pack["status"]}));
        // Exactly one of the three is visible: "done" for a taken pack, otherwise the free button
        // or the one with the price.
        cell.setVisible("done", isClaimed);
        cell.setVisible("btn_free", free && !isClaimed);
        cell.setVisible("btn_buy", !free && !isClaimed);
        cell.setText("btn_buy/text", AM::formatText(LG::niChangTurntable::buys, {pack["price"]}));
        // Only the position is kept for the tap. claimFree() and buy() then read the pack that is
        // at this position at that moment.
        cell.onTap("btn_free", [this, index, button = cell.node("btn_free").get()] { claimFree(button, index); });
        cell.onTap("btn_buy", [this, index] { buy(index); });
    }

    // Changes the data of the page, because this pop-up may have closed.
    static void markClaimed(const Weak<NiChangTurntable>& page, const Json& id, int64_t coins) {
        if (!page || !page->isValid()) return;
        // Searched by id, as the position may have changed since the request. If the pack is no
        // longer in the list, the coins are still added.
        if (Json* pack = page->state.packs.find("id", id)) pack->set("status", 1);
        page->state.coins += coins;
        page->showCoins();
    }

    void claimFree(Node* button, int index) {
        if (!page()) return close();
        // Taken before the request, so that the reply marks this pack even if the list has been
        // replaced.
        const Json id = page()->state.packs[index]["id"];
        // Works on the weak page and the id, without this pop-up. The page is checked again
        // because markClaimed() returns quietly when it is gone.
        auto onGranted = [page = page_, id](const Json& data) {
            markClaimed(page, id, data["reward"]["num"].integer());
            if (page && page->isValid()) page->setRedHide();
        };
        // Draws the packs again after markClaimed() has set the status, which turns the free
        // button into "done".
        auto onSuccess = [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLICK, kFreeClaimed);
            show();
        };
        AM::claimAward(button, "ni_skin_lottery_free_coin", {{"actId", page()->activityId()}},
                       {.onGranted = onGranted,
                        .onSuccess = onSuccess,
                        .reload = [this] { reload(); },
                        .award =
                            [](const Json& data) {
                                return Json{{"prop", Json::list({data["reward"]})}};
                            },
                        .alsoDisabled = node("bg")});
    }

    void buy(int index) {
        if (!page()) return close();
        // Held by value from here on, so a payment that ends after a reload still credits, shows
        // and reports the pack that was bought.
        const Json pack = page()->state.packs[index];
        // `screen` is null when the pop-up no longer exists. Coins and award are therefore handled
        // first and without it; the report, the tip and the new drawing need it.
        auto onPaid = [pack, page = page_](NiChangGiftPackPanel* screen) {
            markClaimed(page, pack["id"], coinsIn(pack));
            AM::showCommonAward(pack, {.hidden = !screen});
            if (!screen) return;
            // The price is appended as text: a pack for 6 is reported as "26".
            Machine::trackPage(kPage, GPD::TYPE_CLICK, kBought + pack["price"].text());
            TipMg::showTip(LG::buySuccess);
            screen->show();
        };
        // When the outcome of the payment is unclear, nothing is marked here; the list is loaded
        // again to learn the real status.
        PMG::buy(this, Purchase::of(pack), onPaid, {.onUncertain = [this] { reload(); }});
    }

    Weak<NiChangTurntable> page_;
};
}  // namespace

Ref<BaseGame> makeWheelPacks(NiChangTurntable* page) { return make<NiChangGiftPackPanel>(page); }
