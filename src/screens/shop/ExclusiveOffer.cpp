// The window with the special offer of the day (PD::specialGiftBagData). The server says until when and how often it
// can be bought.

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Languages.h"
#include "src/features/modes/FuncLocks.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/rewards/UpDress.h"
#include "src/features/shop/Shop.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/windows/Panels.h"
#include "src/player/Events.h"
#include "src/player/HallState.h"

namespace {
// Presents a single pack with its items, price and sale hours, and sells it. Opening the window
// prepares the layout and then requests the offer. The reply either fills the window through
// show() or closes it. PD::specialGiftBagData is the state shared with the rest of the game:
// show() takes the pack from it into product_, and a paid purchase is counted in it. At the start
// of a new day, the request is repeated.
constexpr int kPage = 1601102, kTapped = 1, kPaid = 2;  // the last two are added to the price in analytics
constexpr size_t kItemsInView = 4;
constexpr double kPaidDelay = 0.5, kSlideSeconds = 0.8;
constexpr Vec2 kSlideStart{1240, 640};
constexpr const char* kSky = "spine/exclusiveOffer/zhuanshutehui_tankuang";

// With a price of 6, a tap is reported as 7 and a completed payment as 8.
void trackClick(const Purchase& goods, int step) {
    Machine::trackPage(kPage, GPD::TYPE_CLICK, Json(goods.price.number() + step).text());
}

// After the last allowed purchase, removes the offer from the hall.
void countSale(const Json& product) {
    // A reference, so that the count and the clearing below change the shared offer itself.
    Json& bag = PD::specialGiftBagData;
    if (bag["commodity"]["id"].integer() != product.integer())
        return;  // the offer has changed since the purchase began
    bag.set("buys", bag["buys"].integer() + 1);
    // A limit of 0 or less means that there is no limit. With a limit of 2 and one earlier
    // purchase, the count becomes 2, which is no longer below the limit, so the offer is cleared.
    const int64_t maxBuys = bag["canBuys"].integer();
    if (maxBuys <= 0 || bag["buys"].integer() < maxBuys) return;
    bag = {};
    Events::dispatch(TM::UPDATE_SPECIAL_GIFT_BAG_ENTRANCE, false);
}

class ExclusiveOffer : public BaseGame {
public:
    ExclusiveOffer() { setName("ExclusiveOfferPanel"); }

    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("exclusiveOffer/exclusiveOffer.csb");
        AM::nodeAction(node("Image_1"));
        AM::addSpine(node("Node_bgeff"), kSky, {.playName = "animation_liuxing"});
        AM::addSpine(node("Image_1"), kSky);
        AM::addSpine(node("Button_buy"), "spine/exclusiveOffer/qlv_zhuanshutehui");
        // Must happen before the request, because addItem() clones this cell for each reward.
        sample_ = node("Panel_Item")->detach();
        auto star = node("star");
        // The end of the flight is the place from the layout, so it has to be read before the star
        // moves to its start.
        const Vec2 target = star->position();
        star->setPosition(kSlideStart);
        star->run(Act::ease(Ease::sineInOut, Act::moveTo(kSlideSeconds, target)));
        onTap("Button_close", [this] {
            Machine::trackPage(kPage, GPD::TYPE_CLOSE);
            leave();
        });
        onTap("Button_buy", [this] { buy(); });
        listen(TM::NEW_DAY, [this] { request(); });
        request();
    }

private:
    void request() {
        AM::getSpecialGiftBag(ifValid(this, [this](bool offered) {
            if (offered) show(PD::specialGiftBagData);
            else leave();
        }));
    }

    // Also opens the next waiting pop-up, so every way out of this window goes through here and
    // not through close() alone.
    void leave() {
        close();
        AM::showNextPop();
    }

    void show(const Json& bag) {
        const std::string hint = bag["promptText"].text();
        setVisible("tip", !hint.empty());
        setText("Text_tip", hint);
        setText("BitmapFontLabel_time", bag["startTime"].text() + "-" + bag["endTime"].text());
        // The same rule as in countSale(): without a positive limit, the label stays hidden.
        const int64_t maxBuys = bag["canBuys"].integer();
        setVisible("limit", maxBuys > 0);
        setText("Text_times", std::to_string(maxBuys) + LG::ci);
        product_ = bag["commodity"];
        setText("BitmapFontLabel_money", "￥" + product_["price"].text());
        // The list is emptied first, since show() runs again after a new day. Four items fit
        // without a scroll bar; a fifth brings it up.
        auto list = node<ListView>("ListView_1");
        list->clear();
        list->setScrollBarVisible(size_t(product_["prop"].size()) > kItemsInView);
        items_.show(list, int(product_["prop"].size()), [this](int index) { addItem(product_["prop"][index]); });
    }

    void addItem(const Json& reward) {
        Ref<Node> cell = sample_->clone();
        const ByName view(cell);
        const int64_t id = reward["id"].integer();
        AM::showItem(view.node("Image_item"), id, reward["num"], this);
        // Null if the table has no such item; the name then stays blank.
        const Item* item = GD::items[id];
        view.setText("Text_name", item ? AM::plainName(item->itemName) : "");
        view.setVisible("Image_limit", reward["isLimited"].integer() == 1);
        node<ListView>("ListView_1")->push(cell);
    }

    void buy() {
        const Purchase goods = Purchase::of(product_);
        if (goods.id == 0) return;
        trackClick(goods, kTapped);
        PMG::buy(this, goods,
                 [product = product_](ExclusiveOffer* screen) {
                     // Runs even if the window is gone, in which case `screen` is null and the
                     // award is hidden. The product is captured because countSale() may clear the
                     // shared offer and the window may no longer exist.
                     countSale(product["id"]);
                     AM::showCommonAward(product, {.callback = UpDressMg::askAfterPayment, .hidden = !screen});
                     if (screen) screen->leave();
                 },
                 {.creditDelay = kPaidDelay, .onStep = [goods](PMG::PayStep step, Purchase::PayType) {
                      // The other steps aren't reported, as the tap has been tracked above.
                      if (step == PMG::PayStep::paid) trackClick(goods, kPaid);
                  }});
    }

    Json product_;
    Ref<Node> sample_;
    OneByOne items_;
};

Panels::Entry entry("ExclusiveOffer", [](const Json&) { return make<ExclusiveOffer>(); });
}  // namespace
