// The farm's shop: every dish there is, each for gold, for food value or for an advert. The board buys and places it.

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

constexpr int kPage = 1520004, kByAd = 1000, kByFoodValue = 3000;  // added to the grade that was tapped
constexpr int kColumns = 4;
constexpr Vec2 kStep{231, 286};
constexpr int kFarOpacity = 110;

class PigShopPanel : public PigPopup {
public:
    explicit PigShopPanel(PigPopups::Buy buy) : buy_(std::move(buy)) {}

    void onEnter() override {
        build("pig/pigShop.csb", kPage);
        listen(TM::UPDATE_PIG_MONEY, [this] { showMoney(); });
        listen(TM::UPDATE_PIG_FOOD_MONEY, [this] { showMoney(); });
        listen(TM::UPDATE_PIG_LEVEL_UP, [this] { showAll(); });
        listen(TM::UPDATE_PIG_AD_BUY_ENABLE,
               [this] { updateItemShow(PigData::levelRules().storeCanGetFoodByWatchVideo); });
        showMoney();
        sample_ = node("item")->detach();
        auto list = node<ScrollView>("list");
        high_ = std::max(list->height(), (PigData::maxGrade + kColumns - 1) / kColumns * kStep.y);
        list->setInnerSize({list->width(), high_});
        const int rows = (PigData::levelRules().storeCanBuyFoodMaxLv + kColumns - 1) / kColumns;
        list->setOffset({0, rows * kStep.y - high_});  // the dearest dish that is sold stands at the lower edge
        const int first = int((list->offset().y - list->minOffset().y) / kStep.y) * kColumns;  // that is in view
        cards_.show(list, PigData::maxGrade,
                    [this, first](int index) { addCard((first + index) % PigData::maxGrade); });
    }

private:
    void showMoney() {
        setText("money", PigTool::getRPScoreShow(PigData::money));
        setText("foodMoney", std::to_string(PigData::foodMoney));
    }

    void addCard(int index) {
        Ref<Node> card = sample_->clone();
        card->setName("item_" + std::to_string(index + 1));
        card->setVisible(true);
        card->setPosition({(index % kColumns + 0.5) * kStep.x, high_ - (index / kColumns + 0.5) * kStep.y});
        node("list")->addChild(card);
        updateItemShow(index + 1);
    }

    // How a dish is sold now, by the rules of the farm's level.
    struct Sale {
        BuyWith with = BuyWith::gold;
        int foodValue = 0;
    };
    static Sale saleOf(int grade) {
        const FoodSundry& rules = PigData::levelRules();
        const auto& grades = rules.storeCanBuyFoodUseFoodValue;
        const size_t place = size_t(std::ranges::find(grades, grade) - grades.begin());
        if (place < std::min(grades.size(), rules.BuyFoodCostFoodValue.size()))
            return {BuyWith::foodValue, rules.BuyFoodCostFoodValue[place]};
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
        if (!dish || !found) return;
        const ByName card(found.get());
        const bool reached = grade <= PigData::maxCurGrade, sold = grade <= PigData::levelRules().storeCanBuyFoodMaxLv;
        card.setText("name", dish->name);
        card.setText(
            "cuisine",
            std::string(LG::pig::pigCaixi[std::clamp(dish->cuisineType, 1, int(std::size(LG::pig::pigCaixi))) - 1]));
        card.setText("level", "lv." + std::to_string(grade));
        dynamic_cast<Image&>(*found).setPicture(reached ? "kitchen/card" : "kitchen/card-far");
        auto icon = card.node<Image>("icon");
        icon->setPicture("pig_" + std::to_string(grade) + ".png");
        icon->setTint(reached ? Color{255, 255, 255} : Color{0, 0, 0});
        icon->setOpacity(reached ? 255 : kFarOpacity);
        card.setVisible("unknown", !reached);
        showPrice(card, grade, sold);
    }

    void showPrice(const ByName& card, int grade, bool sold) {
        const Sale sale = saleOf(grade);
        const bool ad = sale.with == BuyWith::ad;
        auto button = card.node<Button>("btn_buy");
        button->setPicture(!sold ? "pigUI_btn_3.png" : ad ? "pigUI_btn_2.png" : "pigUI_btn_1.png");
        button->setTouchEnabled(sold);
        card.setVisible("btn_buy/lock", !sold);
        card.setVisible("btn_buy/price", sold && !ad);
        card.setVisible("btn_buy/free", sold && ad);
        const bool gold = sale.with == BuyWith::gold;
        card.setPicture("btn_buy/price/icon", gold ? "pigUI_icon_gold.png" : "pigUI_icon_food.png");
        card.setText("btn_buy/price/count",
                     gold ? PigTool::getRPScoreShow(PigData::getGoodBuyPrice(grade)) : std::to_string(sale.foodValue));
        AM::checkAdState(card.node("btn_buy/free/icon"));
        card.onTap("btn_buy", [this, grade, sale] { buy(grade, sale); });
    }

    void bought() {
        showAll();  // a better dish may have come in its place, and be dearer now
        cheer();
    }

    void buy(int grade, Sale sale) {
        if (sale.with == BuyWith::ad) track(GPD::TYPE_CLICK, kByAd + grade);
        if (sale.with == BuyWith::foodValue) {
            track(GPD::TYPE_CLICK, kByFoodValue + grade);
            if (PigData::allBuyData.buyByFoodMoneyLeftTimes <= 0)
                return TipMg::showTip(LG::pig::buyFoodWithFoodValueMaxTimes);
        }
        buy_(
            sale.with, grade,
            [here = ifValid(this, [this] { bought(); })]() mutable {
                TipMg::showTip(LG::buySuccess);
                here();
            },
            sale.foodValue);
    }

    PigPopups::Buy buy_;
    Ref<Node> sample_;
    OneByOne cards_;
    double high_ = 0;
};

Panels::Entry entry("PigShopPanel",
                    [](const Json&) { return make<PigShopPanel>([](BuyWith, int, PigPopups::Callback, int64_t) {}); });
}  // namespace

void PigPopups::showShop(Buy buy) { layer()->addChild(make<PigShopPanel>(std::move(buy))); }
