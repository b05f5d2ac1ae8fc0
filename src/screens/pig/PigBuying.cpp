// What comes to the table for money: dishes from the buy button and the shop, super food boxes, and more gold for a while.
// A plate is kept for a dish until it is known whether it comes.

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/clock/GameDay.h"
#include "src/screens/pig/AdPlacements.h"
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
void recordGrant(int grade, int boxes) { PigData::knownGrants[std::to_string(grade)] += boxes; }

// What was told of before waits on the buy button.
void placeIfNew(bool isNews, int grade, int cell) {
    if (!isNews) return;
    recordGrant(grade, 1);
    PigData::updateItemData(cell, grade, true);
}

void callIfSet(const std::function<void()>& done) {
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
        callIfSet(done);
        updateBuyBtnShow();
        checkBuyFoodTask();
    };
    if (!PigData::checkBuyLevel(grade)) return place(grade);
    PigPopups::offerFreeLevelUp(grade, PigData::levelRules().TrigerLvUpFinalLV, false,
                                ifValid(this, [place](bool watched, int placed) {
                                    if (watched) watchAdNotifyServer();
                                    place(placed);
                                }));
}

void PigPanel::buyFoodWithAd(int grade, Done done) {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    plate(cell).status = PigData::isReserved;
    auto answered = [this, grade, cell, done = std::move(done)](const Reply& reply,
                                                                const PigData::GrantRequest& asked) {
        plate(cell).status = PigData::isFree;
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        placeIfNew(asked.isNewGrant(reply), grade, cell);
        auto& shop = PigData::allBuyData;
        shop.buyByAdLeftTimes = int(reply.data()["surplus_num"].integer());
        shop.buyByAdEnable = false;
        shop.buyByAdCDTime = PD::deadlineIn(reply.data()["cd"].integer());
        updateFreeMark();
        checkBuyFoodTask();
        callIfSet(done);
    };
    Machine::watchAd(this, TM::AD_VIDGMGJMS, [this, grade, cell, answered](bool seen) {
        if (!seen) return void(plate(cell).status = PigData::isFree);
        auto answer = [answered, asked = PigData::GrantRequest()](const Reply& reply) { answered(reply, asked); };
        Machine::requestMsg("storeVideoBuy", {{"lv", grade}}, ifValid(this, answer), {.changesAccount = true});
    });
}

void PigPanel::buyFoodWithFoodMoney(int grade, Done done, int64_t cost) {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    if (PigData::foodMoney < cost) return TipMg::showTip(LG::pig::foodValueNotEnough);
    plate(cell).status = PigData::isReserved;
    auto answered = [this, grade, cell, done = std::move(done), asked = PigData::GrantRequest()](const Reply& reply) {
        plate(cell).status = PigData::isFree;
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        placeIfNew(asked.isNewGrant(reply), grade, cell);
        payFoodValue(reply.data()["cost"]);
        PigData::allBuyData.buyByFoodMoneyLeftTimes = int(reply.data()["surplus_times"].integer());
        checkBuyFoodTask();
        callIfSet(done);
        syncDataToServer(true);
    };
    Machine::requestMsg("storeFoodValueBuy", {{"lv", grade}}, ifValid(this, answered), {.changesAccount = true});
}

void PigPanel::openShop() {
    using PigPopups::BuyWith;
    PigPopups::showShop(ifValid(this, [this](BuyWith with, int grade, PigPopups::Callback placed, int64_t foodValue) {
        if (with == BuyWith::gold) buyFoodWithMoney(grade, -1, placed);
        else if (with == BuyWith::foodValue) buyFoodWithFoodMoney(grade, placed, foodValue);
        else buyFoodWithAd(grade, placed);
    }));
}

void PigPanel::openSuperBox() {
    PigPopups::showSuperBox(ifValid(this, [this](PigPopups::Pay with, PigPopups::Callback close) {
        auto answered = [this, close, asked = PigData::GrantRequest()](const Reply& reply) {
            if (!reply.ok()) return PigTool::checkActiveOver(reply);
            const bool isNews = asked.isNewGrant(reply);
            payFoodValue(reply.data()["cost"]);
            AM::playSound("sound/hc/openBox.mp3");
            for (const Json& boxes : isNews ? reply.data()["boxs"] : Json()) {
                recordGrant(int(boxes[0].integer()), int(boxes[1].integer()));
                PigData::addDropBox(int(boxes[0].integer()), int(boxes[1].integer()));
            }
            updateBuyBtnShow();
            callIfSet(close);
        };
        Machine::requestMsg("superBox", {{"type", int(with)}}, ifValid(this, answered), {.changesAccount = true});
    }));
}

void PigPanel::openSpeedUp() {
    PigPopups::showSpeedUp(ifValid(this, [this](PigPopups::Pay with, PigPopups::Callback close) {
        auto answered = [with, close, asked = PigData::GrantRequest()](const Reply& reply) {
            if (!reply.ok()) return PigTool::checkActiveOver(reply);
            callIfSet(close);
            if (!asked.isNewGrant(reply)) return;
            PigData::knownGrants[PigData::kSpeedUp] += reply.data()["speed_time"].integer();
            payFoodValue(reply.data()["cost"]);
            auto& boost = PigData::speedUpData;
            --(with == PigPopups::Pay::foodValue ? boost.foodLeftTimes : boost.adLeftTimes);
            PigData::setSpeedUp(true, reply.data()["speed_time"].integer(), true);
        };
        Machine::requestMsg("speedTime", {{"type", int(with)}}, ifValid(this, answered), {.changesAccount = true});
    }));
}
