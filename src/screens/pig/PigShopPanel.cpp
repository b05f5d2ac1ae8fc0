// The farm's shop, which sells each dish for gold, food value or an ad. The board buys the dish and places it.

#include <algorithm>

#include "engine/widgets/Scroll.h"
#include "engine/widgets/Widgets.h"
#include "src/base/tables/GamePointData.h"
#include "src/parts/lists/OneByOne.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/widgets/Common.h"
#include "src/parts/windows/Panels.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopup.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
using PigPopups::BuyWith;

// The last two are analytics codes, to which the grade of the dish is added.
constexpr int kPage = 1520004, kByAdCode = 1000, kByFoodValueCode = 3000;
// Rows are rounded up with `(n + kColumns - 1) / kColumns`: 38 dishes need 41 / 4 = 10 rows.
constexpr int kColumns = 4;
constexpr Vec2 kCardSize{231, 286};
constexpr int kUnknownOpacity = 110;

// Shows one card per grade, cloned from a sample in the layout. `saleOf` decides how a dish is
// paid for, `showPrice` draws that and ties it to the button, and `buy` hands the purchase to the
// board's `buy_`. The board reports back through a callback, which refreshes the cards. Changes of
// money, level or the pause between ads arrive as events.
class PigShopPanel : public PigPopup {
public:
    explicit PigShopPanel(PigPopups::Buy buy) : buy_(std::move(buy)) {}

    void onEnter() override {
        build("pig/pigShop.csb", kPage);
        listen(TM::UPDATE_PIG_MONEY, [this] { showMoney(); });
        listen(TM::UPDATE_PIG_FOOD_MONEY, [this] { showMoney(); });
        // The level decides what is on sale and how, so every card may change.
        listen(TM::UPDATE_PIG_LEVEL_UP, [this] { showAll(); });
        // The farm's tick sends this when the pause between ads ends. Only the card of the grade
        // sold for an ad is affected.
        listen(TM::UPDATE_PIG_AD_BUY_ENABLE,
               [this] { updateItemShow(PigData::levelRules().storeCanGetFoodByWatchVideo); });
        showMoney();
        // Taken out of the layout, so that the sample itself is not shown. `sample_` keeps it
        // alive for cloning.
        sample_ = node("item")->detach();
        auto list = node<ScrollView>("list");
        height_ = std::max(list->height(), (PigData::maxGrade + kColumns - 1) / kColumns * kCardSize.y);
        list->setInnerSize({list->width(), height_});
        const int rows = (PigData::levelRules().storeCanBuyFoodMaxLv + kColumns - 1) / kColumns;
        // With 10 rows in all (2860 high) and dishes on sale up to grade 18 (5 rows, 1430), the
        // offset is 1430 - 2860 = -1430.
        list->setOffset({0, rows * kCardSize.y - height_});  // the most expensive dish on sale is at the lower edge
        // index of the first dish in view; its card is created first
        const int first = int((list->offset().y - list->minOffset().y) / kCardSize.y) * kColumns;
        // Starts with the visible cards and wraps around at the end, so each grade still gets
        // exactly one card. With `first` 4 and 38 dishes, the order is 4 to 37, then 0 to 3.
        cards_.show(list, PigData::maxGrade,
                    [this, first](int index) { addCard((first + index) % PigData::maxGrade); });
    }

private:
    void showMoney() {
        setText("money", PigTool::getRPScoreShow(PigData::money));
        setText("foodMoney", std::to_string(PigData::foodMoney));
    }

    // `index` counts from 0, the grade in the name from 1. Index 5 is in the second column and
    // row: x is 1.5 * 231 = 346.5, and y is 429 below the top.
    void addCard(int index) {
        Ref<Node> card = sample_->clone();
        card->setName("item_" + std::to_string(index + 1));
        card->setVisible(true);
        card->setPosition({(index % kColumns + 0.5) * kCardSize.x, height_ - (index / kColumns + 0.5) * kCardSize.y});
        // Must come before `updateItemShow`, which looks for the card in the list by its name.
        node("list")->addChild(card);
        updateItemShow(index + 1);
    }

    // How a dish is sold at the farm's current level.
    struct Sale {
        BuyWith payment = BuyWith::gold;
        int foodValue = 0;
    };
    // Food value takes precedence over an ad, and gold is what remains. Grades and prices are two
    // parallel lists; a grade without a price in the second list isn't sold for food value. The ad
    // needs both a purchase left and the end of the pause.
    static Sale saleOf(int grade) {
        const FoodSundry& rules = PigData::levelRules();
        const auto& grades = rules.storeCanBuyFoodUseFoodValue;
        const size_t index = size_t(std::ranges::find(grades, grade) - grades.begin());
        if (index < std::min(grades.size(), rules.BuyFoodCostFoodValue.size()))
            return {BuyWith::foodValue, rules.BuyFoodCostFoodValue[index]};
        const bool ad = grade == rules.storeCanGetFoodByWatchVideo && PigData::allBuyData.buyByAdLeftTimes > 0 &&
                        PigData::allBuyData.buyByAdEnable;
        return {ad ? BuyWith::ad : BuyWith::gold, 0};
    }

    void showAll() {
        for (int grade = 1; grade <= PigData::maxGrade; ++grade) updateItemShow(grade);
    }
    void updateItemShow(int grade) {
        const FoodSundry* dish = GD::foodSundry[grade];
        auto found = node("list")->find("item_" + std::to_string(grade));
        // An event may come before the card has been created. Nothing is lost, because `addCard`
        // draws it with the state of that moment.
        if (!dish || !found) return;
        const ByName card(found.get());
        // Two separate limits: `reached` decides whether the dish is revealed, `isOnSale` whether
        // its button works.
        const bool reached = grade <= PigData::maxCurGrade,
                   isOnSale = grade <= PigData::levelRules().storeCanBuyFoodMaxLv;
        card.setText("name", dish->name);
        // Cuisines count from 1; numbers outside the list are moved to its nearest end.
        card.setText(
            "cuisine",
            std::string(LG::pig::pigCaixi[std::clamp(dish->cuisineType, 1, int(std::size(LG::pig::pigCaixi))) - 1]));
        card.setText("level", "lv." + std::to_string(grade));
        // The sample's root must be an `Image`, otherwise this cast throws.
        dynamic_cast<Image&>(*found).setPicture(reached ? "kitchen/card" : "kitchen/card-far");
        auto icon = card.node<Image>("icon");
        icon->setPicture("pig_" + std::to_string(grade) + ".png");
        // A dish not reached yet appears only as a faint black shape.
        icon->setTint(reached ? Color{255, 255, 255} : Color{0, 0, 0});
        icon->setOpacity(reached ? 255 : kUnknownOpacity);
        card.setVisible("unknown", !reached);
        showPrice(card, grade, isOnSale);
    }

    void showPrice(const ByName& card, int grade, bool isOnSale) {
        const Sale sale = saleOf(grade);
        const bool ad = sale.payment == BuyWith::ad;
        auto button = card.node<Button>("btn_buy");
        const char* onSalePicture = ad ? "pigUI_btn_2.png" : "pigUI_btn_1.png";
        button->setPicture(isOnSale ? onSalePicture : "pigUI_btn_3.png");
        button->setTouchEnabled(isOnSale);
        card.setVisible("btn_buy/lock", !isOnSale);
        card.setVisible("btn_buy/price", isOnSale && !ad);
        card.setVisible("btn_buy/free", isOnSale && ad);
        const bool gold = sale.payment == BuyWith::gold;
        card.setPicture("btn_buy/price/icon", gold ? "pigUI_icon_gold.png" : "pigUI_icon_food.png");
        card.setText("btn_buy/price/count",
                     gold ? PigTool::getRPScoreShow(PigData::getGoodBuyPrice(grade)) : std::to_string(sale.foodValue));
        AM::checkAdState(card.node("btn_buy/free/icon"));
        // The handler keeps its own copy of `sale`, so the purchase is made as the card shows it.
        // When the terms change, the card must be drawn again, or a tap would still use the old
        // ones.
        card.onTap("btn_buy", [this, grade, sale] { buy(grade, sale); });
    }

    void onBought() {
        showAll();  // the player may have got a better dish, whose price then rises
        cheer();
    }

    // The tap is reported before the limit is checked, so refused purchases with food value are
    // counted, too. Grade 12 is reported as 1012 for an ad and 3012 for food value; gold purchases
    // are not reported here.
    void buy(int grade, Sale sale) {
        if (sale.payment == BuyWith::ad) track(GPD::TYPE_CLICK, kByAdCode + grade);
        if (sale.payment == BuyWith::foodValue) {
            track(GPD::TYPE_CLICK, kByFoodValueCode + grade);
            if (PigData::allBuyData.buyByFoodMoneyLeftTimes <= 0)
                return TipMg::showTip(LG::pig::buyFoodWithFoodValueMaxTimes);
        }
        // If the shop has closed by the time the dish is placed, the player still sees the success
        // tip, but the cards are left alone.
        buy_(
            sale.payment, grade,
            [showPurchase = ifValid(this, [this] { onBought(); })]() mutable {
                TipMg::showTip(LG::buySuccess);
                showPurchase();
            },
            sale.foodValue);
    }

    PigPopups::Buy buy_;
    Ref<Node> sample_;
    OneByOne cards_;
    double height_ = 0;
};

// Opened by name, the shop has no board behind it, and its purchases do nothing. `showShop` passes
// the real callback.
Panels::Entry entry("PigShopPanel",
                    [](const Json&) { return make<PigShopPanel>([](BuyWith, int, PigPopups::Callback, int64_t) {}); });
}  // namespace

void PigPopups::showShop(Buy buy) { layer()->addChild(make<PigShopPanel>(std::move(buy))); }
