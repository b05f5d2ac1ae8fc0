// The shop for revive cards. The player gets some for ads, and others for diamonds or money. Each card is in a lotus,
// which is open while the card is available.

#include <algorithm>

#include "engine/layout/Layouts.h"
#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GameData.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/bag/Bag.h"
#include "src/parts/goods/Items.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/widgets/CountDown.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/LoadWithRetry.h"
#include "src/parts/windows/Panels.h"
#include "src/player/clock/GameDay.h"
#include "src/player/User.h"
#include "src/screens/hall/Texts.h"

namespace {
constexpr int kPage = 1660001;
constexpr const char *kAdTapped = "100", *kAdWatched = "101", *kExchangeTapped = "200", *kExchanged = "201";
constexpr const char* kOffer = "hall/revive/offer.csb";
constexpr double kGap = 14, kIconScale = 1.9, kVipMarkScale = 0.9;
constexpr int kHeapCounts[] = {2, 4, 8, 10};  // from each of these numbers on, the icon shows one more card
constexpr double kBackIconScale = 1.4;
constexpr int64_t kUnlimited = -1;

// One offer of the reply, converted once, so that sorting, drawing and tapping all work with the
// same values.
struct Offer {
    enum Kind { ad = 1, diamonds, money };
    explicit Offer(const Json& record)
        : id(record["id"]),
          kind(kindOf(record["type"].integer())),
          limited(record["limit"].integer(kUnlimited) != kUnlimited),
          left(record["limit"].integer() - record["exchangeNum"].integer()),
          cost(record["cost"].number()),
          onCooldown(record["exchangeTime"].integer() > 1),
          // The countdown starts two seconds below `exchangeTime`.
          availableAt(PD::deadlineIn(record["exchangeTime"].integer()) - 2),
          product(record["shop"][0]) {
        // Expects the item's id and then the count. If either can't be read, both stay 0 and the
        // tile shows no count.
        const auto reward = AM::splitStrI(record["reward"].text());
        if (reward.size() > 1 && reward[0] && reward[1]) {
            item = int64_t(*reward[0]);
            count = int64_t(*reward[1]);
        }
        const Json& sold = product["prop"][0];
        // For money, the first item of the product replaces the one from `reward`, so the tile
        // shows what the purchase contains.
        if (kind == money && sold.isObject()) {
            item = sold["id"].integer();
            count = sold["num"].integer();
        }
    }
    // Types other than 1 and 2 count as money, so an unknown type such as 7 can be had only if it
    // comes with a product.
    static Kind kindOf(int64_t type) { return type == ad || type == diamonds ? Kind(type) : money; }
    // `left` means nothing without a limit: a limit of -1 and 3 claims give -4. That's why
    // `limited` is checked first.
    bool isUsedUp() const { return limited && left <= 0; }
    // A used-up ad offer doesn't count as cooling down, even if a wait is running. Its tile then
    // says that all is claimed and shows no countdown.
    bool isCoolingDown() const { return kind == ad && !isUsedUp() && onCooldown; }

    Json id;
    Kind kind;
    bool limited;
    int64_t left;         // claims that are left today
    double cost;          // in diamonds
    bool onCooldown;      // the player must wait before the next ad
    int64_t availableAt;  // the end of this wait, in seconds of the server's clock
    Json product;
    int64_t item = 0, count = 0;
};

struct OfferTexts {
    const char *button, *left, *usedUp;
};
OfferTexts textsOf(Offer::Kind kind) {
    using namespace LG::reviveShop;
    if (kind == Offer::ad) return {"btn_ad", claimsLeft, claimedAll};
    if (kind == Offer::diamonds) return {"btn_diamond", exchangesLeft, exchangedAll};
    // The last text is empty because a used-up money offer shows the node "soldOut" in place of
    // the note.
    return {"btn_money", purchasesLeft, ""};
}

// Builds the list anew from each reply instead of changing single tiles. Opening the shop,
// returning to the app, the end of a countdown, a claim and a purchase all lead to request(),
// which passes the open offers through show() to fill(). The balances are separate: their events
// update two texts and leave the list alone.
class ReviveShop : public BaseGame {
public:
    ReviveShop() : BaseGame(BackKey::asksToExit) {}
    void onEnter() override {
        Machine::trackPage(kPage, GPD::TYPE_SHOW);
        load("hall/revive/revivePanel.csb");
        AM::playMusicWhileOpen(this, "evening");
        AM::fitBg(node("sky"));
        AM::setSize(node("offers"), 1);
        AM::setPos(node("btn_cancel"), {1, 1});
        AM::setPos(node("held"), {-1, 1});
        AM::setPos(node("title"), {0, 1});
        AM::nodeAction(node("bg"));
        onTap("btn_cancel", [this] { close(); });
        listen(TM::UPDATE_DIAMOND, [this] { showBalances(); });
        listen(BD::KEY::BAG_ITEM_REFRESH_COUNT, [this] { showBalances(); });
        onForeground([this](int64_t) { request(); });
        onOutdated([this] { request(); });
        showBalances();
        request();
    }

private:
    void showBalances() {
        setText("cards", std::to_string(BD::GetReviveCardInfo().total));
        setText("diamonds", PD::user.diamond_str);
    }

    // --- The offers

    void request() {
        // Only the reply to the latest request may fill the list. If requests 4 and 5 are both
        // under way, `requestNumber_` is 5, so the reply to 4 is dropped, and its error message
        // too. The number is taken once for each call of request(), outside the function given to
        // loadWithRetry, so sending the same request again keeps it.
        auto onReply = [this, number = ++requestNumber_](const Reply& reply) {
            if (number != requestNumber_) return;
            if (!reply.ok()) return TipMg::showTip(reply.message());
            std::vector<Offer> offers;
            for (const Json& record : reply.data())
                if (record["isOpen"].text() == "1") offers.emplace_back(record);
            // Used-up offers go last, because false sorts before true, and within each group the
            // lower id comes first. If offer 1 is used up and 2 and 3 aren't, the order is 2, 3,
            // 1.
            std::ranges::stable_sort(
                offers, {}, [](const Offer& offer) { return std::pair(offer.isUsedUp(), offer.id.integer()); });
            show(offers);
        };
        loadWithRetry(this, [=, this] { Machine::requestMsg("getConf", {}, ifValid(this, onReply)); });
    }

    void show(const std::vector<Offer>& offers) {
        auto list = node<ListView>("offers");
        list->clear();
        // Starts one gap below zero, because there is one gap fewer than tiles. Three tiles of
        // width 200 give -14 + 3 * 214 = 628.
        double width = -kGap;
        for (const Offer& offer : offers) {
            Ref<Node> tile = Layouts::load(kOffer);
            tile->setName("offer_" + offer.id.text());
            fill(tile, offer);
            width += tile->width() + kGap;
            list->push(tile);
        }
        // Centres a row that is narrower than the list: 628 in a list of 1000 leaves 186 on each
        // side. For a wider row the half difference is negative, so the margin falls back to one
        // gap and the player scrolls.
        const double inset = std::max(kGap, (list->width() - width) / 2);
        list->setMargins(inset, inset);
    }

    void fill(Node* tile, const Offer& offer) {
        const ByName view(tile);
        const auto icon = AM::getItemIcon(offer.item);
        view.setVisible("icon", icon.has_value());
        if (icon) AM::showItemIcon(view.node<Image>("icon"), *icon, kIconScale);
        // A count of 5 passes the first two numbers, 2 and 4, and so fills "more_1" and "more_2"
        // behind the main icon. Without an icon the loop doesn't run.
        for (size_t i = 0; icon && i < std::size(kHeapCounts); ++i)
            if (offer.count >= kHeapCounts[i])
                AM::showItemIcon(view.node<Image>("more_" + std::to_string(i + 1)), *icon, kBackIconScale);
        view.setText("name", icon ? AM::plainName(icon->item->itemName) : "");
        view.setText("count", offer.count > 0 ? "x" + std::to_string(offer.count) : "");

        const OfferTexts texts = textsOf(offer.kind);
        const bool isAvailable = !offer.isUsedUp() && !offer.isCoolingDown();
        // At most one button shows, and none while the offer is used up or cooling down. The
        // conversion to std::string matters: two plain pointers would be compared by address, not
        // by text.
        for (const char* button : {"btn_ad", "btn_diamond", "btn_money"})
            view.setVisible(button, isAvailable && button == std::string(texts.button));
        view.setVisible("left", isAvailable && offer.limited);
        view.setText("left", texts.left + std::to_string(offer.left));
        view.setVisible("soldOut", offer.isUsedUp() && offer.kind == Offer::money);
        view.setVisible("note", !isAvailable && offer.kind != Offer::money);
        // Must come before the countdown below, which writes its time into the same node.
        view.setText("noteText", texts.usedUp);
        AM::playAction(tile, kOffer, {.actionName = isAvailable ? "opens" : "closed", .autoRemove = false});
        // When the wait ends, the tile doesn't open by itself. The callback requests the offers,
        // and the new reply decides.
        if (offer.isCoolingDown())
            startCountDown(
                view.node<Text>("noteText"), offer.availableAt,
                {.callback = [this] { request(); },
                 .formatTime = [](int64_t left) { return AM::fmTime2(double(left)) + LG::reviveShop::later; }});
        AM::checkAdState(view.node("btn_ad/icon"), [](Node* mark) { mark->setScale(kVipMarkScale); });
        view.setText("cost", AM::formatValue(offer.cost));
        // Without a product id there is nothing to buy, so the button for money is disabled and
        // its price isn't set.
        const bool sold = offer.product["id"].integer() != 0;
        if (sold) view.setText("price", offer.product["price"].text() + LG::reviveShop::yuan);
        view.node("btn_money")->setEnabled(sold);
        // The handler keeps its own copy of the offer, since the vector from request() is gone by
        // the time of a tap. Capturing it by reference would leave it dangling.
        view.onTap(texts.button,
                   [this, tile, offer] { acquire(ByName(tile).node(textsOf(offer.kind).button), offer); });
    }

    // --- Claims and purchases, one at a time

    void acquire(Node* button, const Offer& offer) {
        // Purchases take their own path here and skip the click tracking below.
        if (offer.kind == Offer::money) return buy(offer.product);
        const bool withAd = offer.kind == Offer::ad;
        // Only diamonds need this check, as an ad costs the player nothing. If the tip reports too
        // few diamonds, nothing is tracked or sent.
        if (!withAd && AM::moneyNoEnoughTip(this, AM::Money::diamonds, offer.cost)) return;
        trackClick(withAd ? kAdTapped : kExchangeTapped);
        Json params{{"id", offer.id}};
        // Only the exchange sends a number of cards. A claim for an ad sends just the offer's id.
        if (!withAd) params.set("num", offer.count);
        AM::claimAward(button, withAd ? "seeAdGetReward" : "exchange", params,
                       {.onGranted =
                            [withAd](const Json&) {
                                // ReviveCards listens for this event and loads its offers again,
                                // which updates the red dot in the hall. An exchange for diamonds
                                // doesn't need it, because the dot depends on ad offers alone.
                                if (withAd) Events::dispatch(TM::UPDATE_REVIVE_CARD);
                                else trackClick(kExchanged);
                            },
                        .reload = [this] { request(); },
                        .alsoDisabled = node("offers"),
                        .adPlacement = withAd ? TM::AD_KSPDHFHK : "",
                        .onAdWatched = [] { trackClick(kAdWatched); }});
    }
    void buy(const Json& product) {
        // The shop may be closed when the purchase succeeds, and `screen` is then null. So this
        // callback captures a copy of the product and not `this`. The tip and the award don't need
        // the screen, and only the new request is left out.
        PMG::buy(this, Purchase::of(product),
                 [product](ReviveShop* screen) {
                     TipMg::showTip(LG::buySuccess);
                     AM::showCommonAward(product, {.hidden = !screen});
                     if (screen) screen->request();
                 },
                 {.onUncertain = [this] { request(); }});
    }
    static void trackClick(const char* clickCode) { Machine::trackPage(kPage, GPD::TYPE_CLICK, clickCode); }

    int requestNumber_ = 0;
};

Panels::Entry entry("revivePanel", [](const Json&) { return make<ReviveShop>(); });
}  // namespace
