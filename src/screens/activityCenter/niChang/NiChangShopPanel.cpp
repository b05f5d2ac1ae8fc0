// Two night markets of one kind, for themed skins and for what time brings: a stall for each good, to be bought for
// diamonds or for money, most of them only so often.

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
constexpr int kPage = 1602400, kMaxItems = 6, kRoomy = 4, kFew = 2;
constexpr const char *kForDiamonds = "1", *kForMoney = "2";  // the last one before its price
constexpr double kSmall = 0.72, kLarge = 1.3, kBetween = 36, kAfterLast = 100;
constexpr Color kFree{255, 255, 255}, kUsedUp{255, 213, 44};

struct Market {
    const std::vector<RulesPart>& rules;
    const char *layout, *list, *buy;
    int page;  // in GPD; of the time market nothing is counted
    bool isTimeMarket() const { return page == 0; }
};
const Market kThemed{LG::niChangShop::niChangShopTip, "actCenter/niChang/market.csb", "ni_activity_shop",
                     "ni_activity_shop_buy", kPage};
const Market kTimed{LG::TimeBlackShop::TimeBlackShopTip, "actCenter/niChang/timeMarket.csb", "history_black_shop",
                    "history_black_shop_buy", 0};

struct Offer {
    Offer(const Json& row, int place, std::string title)
        : row(row),
          place(place),
          title(std::move(title)),
          price(row["price"]),
          before(row["oriPrice"]),
          forMoney(row["isOc"].flag()),
          daily(row["limitType"].integer() == 0),
          limit(row["limit"].integer()),
          times(row["times"].integer()) {
        if (row["diamonds"].number() > 0) goods.push_back({TM::ID_DIAMOND, row["diamonds"]});
        if (row["gold"].number() > 0) goods.push_back({TM::ID_GOLD, row["gold"]});
        for (const Json& prop : row["prop"]) goods.push_back({prop["id"].integer(), prop["num"]});
    }
    bool isSoldOut() const { return limit > 0 && times >= limit; }
    Json row;
    int place;  // in the server's list
    std::string title;
    Json price, before;
    bool forMoney, daily;
    int64_t limit, times;
    std::vector<AM::RewardItem> goods;
};

class NightMarket : public ActPage {
public:
    NightMarket(const Json& para, const Market& market) : ActPage(para), market_(market) {}
    void onEnter() override {
        load(market_.layout);
        AM::setPos(node("corner"), {1, 1});
        setText("time", period("-"));
        onTap("corner/btn_rules", [this] { showActivityRules(market_.rules); });
        auto list = node("list");
        const double beside = Stage::gap().width, left = std::max(0.0, beside - Stage::safeArea().x);
        list->setX(list->x() - left);
        list->setSize({list->width() + left + beside, list->height()});
        offers_.build({.host = list,
                       .layout = "actCenter/niChang/stall.csb",
                       .isVertical = false,
                       .gap = {kBetween, 0},
                       .last = kAfterLast},
                      [this](ListCell& cell, const Offer& ware) { showOffer(cell, ware); });
        request();
    }

    bool isBlank() override { return offers_.records().empty(); }
    void reload() override { request(!isBlank()); }
    void onReselected() override { request(); }
    void onExit() override { Pictures::unload("wheel/back"); }

private:
    // `stays`: the player hasn't asked for it, and whoever taps again finds each ware where it was.
    void request(bool stays = false) {
        requestData(market_.list, {}, [this, stays](const Json& data) {
            showId_ = data["showId"].integer();
            const Activity* event = PD::getActivityData2(activityId());
            const std::vector<std::string> titles = AM::splitStr(event ? event->data["coinName"].text() : "", "|");
            std::vector<Offer> wares;
            for (const Json& row : data["list"]) {
                const size_t place = wares.size();
                wares.emplace_back(row, int(place),
                                   place < titles.size() ? AM::replaceStr(titles[place], "\\n", "\n") : "");
            }
            show(std::move(wares), stays);
        });
    }

    void show(std::vector<Offer> wares, bool stays = false) {
        for (const Offer& ware : wares) {
            if (!ware.isSoldOut()) placesAtEnd_.erase(ware.place);
            else if (!stays) placesAtEnd_.insert(ware.place);
        }
        std::ranges::sort(
            wares, {}, [this](const Offer& ware) { return std::pair(placesAtEnd_.contains(ware.place), ware.place); });
        offers_.show(std::move(wares));
    }
    void countPurchase(const Offer& bought) {
        std::vector<Offer> wares = offers_.records();
        for (Offer& one : wares) one.times += one.place == bought.place;
        show(std::move(wares));
    }

    void showOffer(ListCell& cell, const Offer& ware) {
        cell.setText("title", ware.title);
        cell.setVisible("night", market_.isTimeMarket());
        for (int i = 0; i < kMaxItems; ++i) {
            const std::string name = "goods/item_" + std::to_string(i + 1);
            cell.setVisible(name, i < int(ware.goods.size()));
            if (i < int(ware.goods.size()))
                AM::showItem(cell.node(name), ware.goods[size_t(i)].id, ware.goods[size_t(i)].num, popups());
        }
        const int count = int(ware.goods.size());
        cell.node("goods")->setScale(count > kRoomy ? kSmall : count > kFew ? 1 : kLarge);
        cell.setVisible("limit", ware.limit > 0);
        cell.setText("limit/text", ware.daily ? LG::niChangShop::dayTip : LG::niChangShop::allTip);
        cell.setText("limit/count", std::to_string(ware.times) + "/" + std::to_string(ware.limit));
        cell.node<Text>("limit/count")->setColor(ware.isSoldOut() ? kUsedUp : kFree);
        const bool open = !ware.isSoldOut();
        cell.setVisible("btn_diamonds", open && !ware.forMoney);
        cell.setVisible("btn_money", open && ware.forMoney);
        cell.setVisible("soldOut", !open);
        cell.setText("btn_diamonds/count", ware.price.text());
        cell.setVisible("btn_diamonds/dot", ware.limit > 0 && open);
        cell.setText("btn_money/line/price", "￥" + ware.price.text());
        cell.setText("btn_money/line/before", LG::niChangShop::yuanjia + ware.before.text());
        cell.setVisible("btn_money/line/before", ware.before.number() > ware.price.number());
        cell.onTap(
            "btn_diamonds", [this, ware, button = cell.node("btn_diamonds").get()] { buy(button, ware); }, 0.5);
        cell.onTap(
            "btn_money", [this, ware] { pay(ware); }, 0.5);
    }

    void trackClick(const std::string& what) const {
        if (!market_.isTimeMarket()) Machine::trackPage(market_.page, GPD::TYPE_CLICK, what);
    }

    void buy(Node* button, const Offer& ware) {
        if (AM::moneyNoEnoughTip(popups(), AM::Money::diamonds, ware.price.number(), this)) return;
        auto booked = [price = ware.price.number(), counts = !market_.isTimeMarket()](const Json&) {
            PD::setDiamond(-price, true);
            if (counts) Machine::trackPage(kPage, GPD::TYPE_CLICK, kForDiamonds);
        };
        claim(button, market_.buy, {{"cloudId", ware.row["cloudId"]}},
              {.onGranted = booked,
               .onSuccess =
                   [this, ware] {
                       if (unansweredPlaces_.erase(ware.place))
                           return request(true);  // the lost answer may have come again
                       countPurchase(ware);
                       showDot(ware.times + 1 < ware.limit);
                   },
               .reload =
                   [this, place = ware.place] {
                       unansweredPlaces_.insert(place);
                       request(true);
                   },
               .others = node("list")});
    }

    void pay(const Offer& ware) {
        Purchase goods = Purchase::of(ware.row);
        if (market_.isTimeMarket()) goods.expandData = {{"showId", showId_}};
        auto paid = [ware](NightMarket* here) {
            AM::showCommonAward(ware.row, {.hidden = !here});
            if (!here) return;
            here->trackClick(kForMoney + ware.price.text());
            TipMg::showTip(LG::buySuccess);
            here->countPurchase(ware);
        };
        PMG::buy(this, std::move(goods), paid, {.onUncertain = [this] { request(true); }});
    }

    const Market& market_;
    int64_t showId_ = 0;
    ListOf<Offer> offers_;
    std::set<int> placesAtEnd_;       // places of those that stand at the end
    std::set<int> unansweredPlaces_;  // places of those that may have been bought without an answer
};

Panels::Entry entries[] = {
    {"NiChangShopPanel", [](const Json& para) { return make<NightMarket>(para, kThemed); }},
    {"TimeBlackShopPanel", [](const Json& para) { return make<NightMarket>(para, kTimed); }},
};
}  // namespace
