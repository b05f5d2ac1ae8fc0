// Two night markets with the same layout, one for themed skins and one with items of earlier events. Each stall sells
// something for diamonds or for money, in most cases a limited number of times.

#include <algorithm>
#include <set>

#include "engine/draw/Pictures.h"
#include "engine/scene/Stage.h"
#include "engine/text/Text.h"
#include "src/base/hub/TagMg.h"
#include "src/base/tables/GamePointData.h"
#include "src/base/texts/Text.h"
#include "src/features/payment/PayManage.h"
#include "src/features/rewards/Award.h"
#include "src/features/shop/TooExpensive.h"
#include "src/parts/goods/Items.h"
#include "src/parts/lists/ListOf.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Activities.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Layout.h"
#include "src/parts/windows/Panels.h"
#include "src/player/User.h"
#include "src/screens/activityCenter/ActPage.h"
#include "src/screens/activityCenter/niChang/Texts.h"

namespace {
// Up to kMaxLargeItems items are shown large, up to kMaxNormalItems in normal size, and more of them small.
constexpr int kPage = 1602400, kMaxItems = 6, kMaxNormalItems = 4, kMaxLargeItems = 2;
constexpr const char *kForDiamonds = "1", *kForMoney = "2";  // in analytics; kForMoney comes before the price
constexpr double kSmallScale = 0.72, kLargeScale = 1.3, kStallGap = 36, kSpaceAfterLast = 100;
constexpr Color kCountColor{255, 255, 255}, kSoldOutColor{255, 213, 44};

// One or two items get 1.3, three or four get 1, five or six get 0.72.
double itemScale(int items) {
    if (items > kMaxNormalItems) return kSmallScale;
    return items > kMaxLargeItems ? 1 : kLargeScale;
}

// All that differs between the two markets: rules, layout, server links and reporting. The rules
// are held by reference, so they must outlive the market.
struct Market {
    const std::vector<RulesPart>& rules;
    const char *layout, *list, *buy;
    int page;  // number in GPD; 0: the time market isn't reported
    bool isTimeMarket() const { return page == 0; }
};
const Market kThemed{LG::niChangShop::niChangShopTip, "actCenter/niChang/market.csb", "ni_activity_shop",
                     "ni_activity_shop_buy", kPage};
const Market kTimed{LG::TimeBlackShop::TimeBlackShopTip, "actCenter/niChang/timeMarket.csb", "history_black_shop",
                    "history_black_shop_buy", 0};

// An offer as it is drawn, plus the server's whole row, which a payment needs. Sorting moves
// offers around, so `place` and not the index in the list tells which offer is meant.
struct Offer {
    Offer(const Json& row, int place, std::string title)
        : row(row),
          place(place),
          title(std::move(title)),
          price(row["price"]),
          oldPrice(row["oriPrice"]),
          forMoney(row["isOc"].flag()),
          daily(row["limitType"].integer() == 0),
          limit(row["limit"].integer()),
          timesBought(row["times"].integer()) {
        // Diamonds and gold come before the other items and are left out at 0. A row with 100
        // diamonds, no gold and two props has three goods and is drawn in normal size.
        if (row["diamonds"].number() > 0) goods.push_back({TM::ID_DIAMOND, row["diamonds"]});
        if (row["gold"].number() > 0) goods.push_back({TM::ID_GOLD, row["gold"]});
        for (const Json& prop : row["prop"]) goods.push_back({prop["id"].integer(), prop["num"]});
    }
    // A limit of 0 means no limit, so such an offer never sells out. With a limit of 3, it does at
    // the third purchase.
    bool isSoldOut() const { return limit > 0 && timesBought >= limit; }
    Json row;
    int place;  // position in the server's list
    std::string title;
    Json price, oldPrice;
    bool forMoney, daily;
    int64_t limit, timesBought;
    std::vector<AM::RewardItem> goods;
};

// request() turns the reply into offers in the server's order, and show() sorts them and hands
// them to offers_, which holds the only list of them. A purchase is counted in a copy of that
// list, which goes through show() again. If it is unclear whether a purchase went through, the
// server's list is loaded instead of counting here.
class NightMarket : public ActPage {
public:
    NightMarket(const Json& para, const Market& market) : ActPage(para), market_(market) {}
    void onEnter() override {
        load(market_.layout);
        AM::setPos(node("corner"), {1, 1});
        setText("time", period("-"));
        onTap("corner/btn_rules", [this] { showActivityRules(market_.rules); });
        auto list = node("list");
        // Lets the row of stalls run beyond the design area, on the left only as far as the safe
        // area allows. With a margin of 60 and a safe area starting at 40, the list grows by 20 to
        // the left and by 60 to the right. A safe area that starts beyond the margin gives 0 and
        // not a shift to the right.
        const double gap = Stage::marginBeyondDesign().width, left = std::max(0.0, gap - Stage::safeArea().x);
        list->setX(list->x() - left);
        list->setSize({list->width() + left + gap, list->height()});
        offers_.build({.host = list,
                       .layout = "actCenter/niChang/stall.csb",
                       .isVertical = false,
                       .gap = {kStallGap, 0},
                       .endPadding = kSpaceAfterLast},
                      [this](ListCell& cell, const Offer& offer) { showOffer(cell, offer); });
        request();
    }

    bool isBlank() override { return offers_.records().empty(); }
    // With offers on screen their order is kept; a blank page has none to keep.
    void reload() override { request(!isBlank()); }
    void onReselected() override { request(); }
    void onExit() override { Pictures::unload("wheel/back"); }

private:
    // `keepOrder`: no offer moves, because the player hasn't asked for new data and may be about to tap.
    void request(bool keepOrder = false) {
        requestData(market_.list, {}, [this, keepOrder](const Json& data) {
            // Kept for pay(), which sends it along with purchases in the time market.
            showId_ = data["showId"].integer();
            const Activity* activity = PD::getActivityData2(activityId());
            const std::vector<std::string> titles =
                AM::splitStr(activity ? activity->data["coinName"].text() : "", "|");
            std::vector<Offer> offers;
            for (const Json& row : data["list"]) {
                // The size before adding is the offer's position in the reply. It also picks the
                // title from the activity's list, which is divided by "|"; offers beyond the last
                // title get an empty one. A backslash followed by n in a title becomes a line
                // break.
                const size_t place = offers.size();
                offers.emplace_back(row, int(place),
                                    place < titles.size() ? AM::replaceStr(titles[place], "\\n", "\n") : "");
            }
            show(std::move(offers), keepOrder);
        });
    }

    void show(std::vector<Offer> offers, bool keepOrder = false) {
        // An offer that can be bought leaves placesAtEnd_ in both modes, but a sold-out one enters
        // it only if the order may change. The set outlives each reply, so offers already at the
        // end stay there when the order is kept.
        for (const Offer& offer : offers) {
            if (!offer.isSoldOut()) placesAtEnd_.erase(offer.place);
            else if (!keepOrder) placesAtEnd_.insert(offer.place);
        }
        // False sorts before true, so offers not in the set come first, and each group follows the
        // server's order. If places 0 to 2 are shown and 0 is at the end, the result is 1, 2, 0.
        std::ranges::sort(offers, {}, [this](const Offer& offer) {
            return std::pair(placesAtEnd_.contains(offer.place), offer.place);
        });
        offers_.show(std::move(offers));
    }
    void countPurchase(const Offer& boughtOffer) {
        // Counts in the current records and not in `boughtOffer`, which dates from the tap and may
        // be older than the last reply. The comparison adds 1 to the matching place and 0 to the
        // others. The order may change here, so an offer that has just sold out moves to the end.
        std::vector<Offer> offers = offers_.records();
        for (Offer& other : offers) other.timesBought += other.place == boughtOffer.place;
        show(std::move(offers));
    }

    void showOffer(ListCell& cell, const Offer& offer) {
        cell.setText("title", offer.title);
        cell.setVisible("night", market_.isTimeMarket());
        // All six places are set each time, so the unused ones are hidden. Goods after the sixth
        // aren't shown.
        for (int i = 0; i < kMaxItems; ++i) {
            const std::string name = "goods/item_" + std::to_string(i + 1);
            cell.setVisible(name, i < int(offer.goods.size()));
            if (i < int(offer.goods.size()))
                AM::showItem(cell.node(name), offer.goods[size_t(i)].id, offer.goods[size_t(i)].num, popups());
        }
        cell.node("goods")->setScale(itemScale(int(offer.goods.size())));
        cell.setVisible("limit", offer.limit > 0);
        cell.setText("limit/text", offer.daily ? LG::niChangShop::dayTip : LG::niChangShop::allTip);
        cell.setText("limit/count", std::to_string(offer.timesBought) + "/" + std::to_string(offer.limit));
        cell.node<Text>("limit/count")->setColor(offer.isSoldOut() ? kSoldOutColor : kCountColor);
        const bool open = !offer.isSoldOut();
        // Exactly one of the two buttons and the sold-out sign is visible.
        cell.setVisible("btn_diamonds", open && !offer.forMoney);
        cell.setVisible("btn_money", open && offer.forMoney);
        cell.setVisible("soldOut", !open);
        cell.setText("btn_diamonds/count", offer.price.text());
        cell.setVisible("btn_diamonds/dot", offer.limit > 0 && open);
        cell.setText("btn_money/line/price", "￥" + offer.price.text());
        cell.setText("btn_money/line/before", LG::niChangShop::yuanjia + offer.oldPrice.text());
        // The former price appears only if it is higher than the present one.
        cell.setVisible("btn_money/line/before", offer.oldPrice.number() > offer.price.number());
        cell.onTap(
            "btn_diamonds", [this, offer, button = cell.node("btn_diamonds").get()] { buy(button, offer); }, 0.5);
        cell.onTap(
            "btn_money", [this, offer] { pay(offer); }, 0.5);
    }

    void trackClick(const std::string& what) const {
        if (!market_.isTimeMarket()) Machine::trackPage(market_.page, GPD::TYPE_CLICK, what);
    }

    void buy(Node* button, const Offer& offer) {
        if (AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, offer.price.number(), this)) return;
        // Captures plain values and not the page, so the deduction and the report don't depend on
        // the page still being open.
        auto onGranted = [price = offer.price.number(), isReported = !market_.isTimeMarket()](const Json&) {
            PD::setDiamond(-price, true);
            if (isReported) Machine::trackPage(kPage, GPD::TYPE_CLICK, kForDiamonds);
        };
        claim(button, market_.buy, {{"cloudId", offer.row["cloudId"]}},
              {.onGranted = onGranted,
               .onSuccess =
                   [this, offer] {
                       // erase() returns 1 if an earlier attempt for this place is still
                       // unanswered. Adding a purchase here could then count the same one twice,
                       // so the server's numbers are loaded.
                       if (unansweredPlaces_.erase(offer.place))
                           return request(true);  // this may be the repeated reply to an earlier purchase
                       countPurchase(offer);
                       // `offer` is the state at the tap, hence the 1 for this purchase. With a
                       // limit of 3 and one bought before, 2 is below 3 and the dot stays; after
                       // the third, or without a limit, it goes out.
                       showDot(offer.timesBought + 1 < offer.limit);
                   },
               .reload =
                   [this, place = offer.place] {
                       // Noted before the request, so that the next success at this place isn't
                       // simply counted. The order is kept while the numbers are loaded.
                       unansweredPlaces_.insert(place);
                       request(true);
                   },
               .alsoDisabled = node("list")});
    }

    void pay(const Offer& offer) {
        Purchase goods = Purchase::of(offer.row);
        if (market_.isTimeMarket()) goods.expandData = {{"showId", showId_}};
        // `screen` is null when the page is gone. The award is handled in both cases; the report,
        // the tip and the count need the page.
        auto onPaid = [offer](NightMarket* screen) {
            AM::showCommonAward(offer.row, {.hidden = !screen});
            if (!screen) return;
            // The price is appended as text: an offer for 30 is reported as "230".
            screen->trackClick(kForMoney + offer.price.text());
            TipMg::showTip(LG::buySuccess);
            screen->countPurchase(offer);
        };
        PMG::buy(this, std::move(goods), onPaid, {.onUncertain = [this] { request(true); }});
    }

    // A reference, so it has to be one of the two constants above and not a temporary.
    const Market& market_;
    int64_t showId_ = 0;
    ListOf<Offer> offers_;
    std::set<int> placesAtEnd_;       // positions of the sold-out offers that are shown last
    std::set<int> unansweredPlaces_;  // positions of offers that may have been bought although no reply came
};

// Both names open the same class; only the Market passed to it differs.
Panels::Entry entries[] = {
    {"NiChangShopPanel", [](const Json& para) { return make<NightMarket>(para, kThemed); }},
    {"TimeBlackShopPanel", [](const Json& para) { return make<NightMarket>(para, kTimed); }},
};
}  // namespace
