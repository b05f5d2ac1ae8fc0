// What comes to the table for money: dishes from the buy button and the shop, super food boxes, and more gold for a while.
// A plate is kept for a dish until it is known whether it comes.

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/clock/GameDay.h"
#include "src/screens/pig/Adverts.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPanel.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"
#include "src/screens/pig/Texts.h"

namespace {
PigData::Cell& plate(int index) { return PigData::pigDatas[size_t(index)]; }

void payFoodValue(const Json& cost) {
    if (cost.integer() > 0) PigData::setFoodMoney(-cost.integer(), true);
}

// They wait at the server until its next account, in case that its answer gets lost.
void heard(int grade, int boxes) { PigData::heard[std::to_string(grade)] += boxes; }

// What was told of before waits on the buy button.
void place(bool isNews, int grade, int cell) {
    if (!isNews) return;
    heard(grade, 1);
    PigData::updateItemData(cell, grade, true);
}

void tell(const std::function<void()>& done) {
    if (done) done();
}
}  // namespace

void PigPanel::clickBuy() {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    const int box = PigData::getMaxLevelDropBox();
    if (box <= 0) return buyFoodWithMoney(PigData::homeBuyData.staticLevel, cell, PigData::buyFood);
    PigData::updateItemData(cell, PigData::boxShowNormal, true, box);
    PigData::buyFood();
    updateBuyBtnShow();
}

// Wholly local. The price is that of the dish asked for, also when a better one comes in its place.
void PigPanel::buyFoodWithMoney(int grade, int cell, Done done) {
    if (cell < 0) cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    const int64_t price = PigData::getGoodBuyPrice(grade);
    if (PigData::money < price) return TipMg::showTip(LG::pig::haveNotEnoughGold);
    plate(cell).status = PigData::isHeld;
    auto place = [this, cell, price, done = std::move(done)](int placed) {
        plate(cell).status = PigData::isFree;
        PigData::updateItemData(cell, placed, true);
        PigData::addBuyCount(placed);
        PigData::setMoney(-price, true);
        tell(done);
        updateBuyBtnShow();
        checkBuyFoodTask();
    };
    if (!PigData::checkBuyLevel(grade)) return place(grade);
    PigPopups::offerFreeLevelUp(grade, PigData::levelRules().TrigerLvUpFinalLV, false,
                                alive(this, [place](bool watched, int placed) {
                                    if (watched) watchAdNotifyServer();
                                    place(placed);
                                }));
}

void PigPanel::buyFoodWithAd(int grade, Done done) {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    plate(cell).status = PigData::isReserved;
    auto answered = [this, grade, cell, done = std::move(done)](const Reply& reply, const PigData::Asked& asked) {
        plate(cell).status = PigData::isFree;
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        place(asked.isNews(reply), grade, cell);
        auto& shop = PigData::allBuyData;
        shop.buyByAdLeftTimes = int(reply.data()["surplus_num"].integer());
        shop.buyByAdEnable = false;
        shop.buyByAdCDTime = PD::momentIn(reply.data()["cd"].integer());
        updateFreeMark();
        checkBuyFoodTask();
        tell(done);
    };
    Machine::watchAd(this, TM::AD_VIDGMGJMS, [this, grade, cell, answered](bool seen) {
        if (!seen) return void(plate(cell).status = PigData::isFree);
        auto answer = [answered, asked = PigData::Asked()](const Reply& reply) { answered(reply, asked); };
        Machine::requestMsg("storeVideoBuy", {{"lv", grade}}, alive(this, answer), {.books = true});
    });
}

void PigPanel::buyFoodWithFoodMoney(int grade, Done done, int64_t cost) {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    if (PigData::foodMoney < cost) return TipMg::showTip(LG::pig::foodValueNotEnough);
    plate(cell).status = PigData::isReserved;
    auto answered = [this, grade, cell, done = std::move(done), asked = PigData::Asked()](const Reply& reply) {
        plate(cell).status = PigData::isFree;
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        place(asked.isNews(reply), grade, cell);
        payFoodValue(reply.data()["cost"]);
        PigData::allBuyData.buyByFoodMoneyLeftTimes = int(reply.data()["surplus_times"].integer());
        checkBuyFoodTask();
        tell(done);
        syncDataToServer(true);
    };
    Machine::requestMsg("storeFoodValueBuy", {{"lv", grade}}, alive(this, answered), {.books = true});
}

void PigPanel::openShop() {
    using PigPopups::BuyWith;
    PigPopups::showShop(alive(this, [this](BuyWith with, int grade, PigPopups::Then placed, int64_t foodValue) {
        if (with == BuyWith::gold) buyFoodWithMoney(grade, -1, placed);
        else if (with == BuyWith::foodValue) buyFoodWithFoodMoney(grade, placed, foodValue);
        else buyFoodWithAd(grade, placed);
    }));
}

void PigPanel::openSuperBox() {
    PigPopups::showSuperBox(alive(this, [this](PigPopups::Pay with, PigPopups::Then close) {
        auto answered = [this, close, asked = PigData::Asked()](const Reply& reply) {
            if (!reply.ok()) return PigTool::checkActiveOver(reply);
            const bool isNews = asked.isNews(reply);
            payFoodValue(reply.data()["cost"]);
            AM::playSound("sound/hc/openBox.mp3");
            for (const Json& boxes : isNews ? reply.data()["boxs"] : Json()) {
                heard(int(boxes[0].integer()), int(boxes[1].integer()));
                PigData::addDropBox(int(boxes[0].integer()), int(boxes[1].integer()));
            }
            updateBuyBtnShow();
            tell(close);
        };
        Machine::requestMsg("superBox", {{"type", int(with)}}, alive(this, answered), {.books = true});
    }));
}

void PigPanel::openSpeedUp() {
    PigPopups::showSpeedUp(alive(this, [this](PigPopups::Pay with, PigPopups::Then close) {
        auto answered = [with, close, asked = PigData::Asked()](const Reply& reply) {
            if (!reply.ok()) return PigTool::checkActiveOver(reply);
            tell(close);
            if (!asked.isNews(reply)) return;
            PigData::heard[PigData::kSpeedUp] += reply.data()["speed_time"].integer();
            payFoodValue(reply.data()["cost"]);
            auto& boost = PigData::speedUpData;
            --(with == PigPopups::Pay::foodValue ? boost.foodLeftTimes : boost.adLeftTimes);
            PigData::setSpeedUp(true, reply.data()["speed_time"].integer(), true);
        };
        Machine::requestMsg("speedTime", {{"type", int(with)}}, alive(this, answered), {.books = true});
    }));
}
