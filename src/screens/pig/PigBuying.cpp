// The purchases on the farm's board: dishes from the buy button and the shop, super food boxes, and speed-ups. While a
// purchase isn't complete, a plate is reserved for the dish.

#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/IdempotentRequest.h"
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

// Takes the cost as a positive number: 50 lowers the balance by 50, without the animation for
// gains. A cost of 0 changes nothing and dispatches no event.
void payFoodValue(const Json& cost) {
    if (cost.integer() > 0) PigData::setFoodMoney(-cost.integer(), true);
}

// Notes that the reply which grants these boxes has arrived. Until a report says so, the server keeps them for the buy
// button.
void recordGrant(int grade, int boxes) { PigData::knownGrants[std::to_string(grade)] += boxes; }

// Puts a bought dish on its plate. If a reload of the farm has already brought the dish, it is on the buy button.
void placeIfNew(bool isNewGrant, int grade, int cell) {
    // For a grant that a reload covers, neither the total nor the plate may change, or the dish
    // would count twice.
    if (!isNewGrant) return;
    recordGrant(grade, 1);
    PigData::updateItemData(cell, grade, true);
}

// Callers may leave out the callback, and calling an empty `std::function` throws.
void callIfSet(const std::function<void()>& callback) {
    if (callback) callback();
}
}  // namespace

void PigPanel::clickBuy() {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    const int box = PigData::getMaxLevelDropBox();
    // Boxes on the button come before purchases and cost no gold. For a purchase, `buyFood` is
    // passed as the callback, so that the button moves on only when the dish has been placed, not
    // when the gold is too low.
    if (box <= 0) return buyFoodWithMoney(PigData::homeBuyData.staticLevel, cell, PigData::buyFood);
    PigData::updateItemData(cell, PigData::boxShowNormal, true, box);
    PigData::buyFood();
    updateBuyBtnShow();
}

// Needs no request. If the player gets a better dish for an ad, the price stays that of the chosen dish.
void PigPanel::buyFoodWithMoney(int grade, int cell, Done onDone) {
    // The shop passes -1 and leaves the choice of the plate to this method; the buy button has
    // already found one.
    if (cell < 0) cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    // Read before `addBuyCount`, which raises the price for the next purchase.
    const int64_t price = PigData::getGoodBuyPrice(grade);
    if (PigData::money < price) return TipMg::showTip(LG::pig::haveNotEnoughGold);
    // Keeps the plate from being given away while the pop-up below is open.
    plate(cell).status = PigData::isHeld;
    auto place = [this, cell, price, onDone = std::move(onDone)](int placedGrade) {
        plate(cell).status = PigData::isFree;
        PigData::updateItemData(cell, placedGrade, true);
        // Counts the dish that was placed. If the player chooses grade 3 and gets grade 5, they
        // pay the price of 3, but the purchase counts for 5.
        PigData::addBuyCount(placedGrade);
        PigData::setMoney(-price, true);
        callIfSet(onDone);
        updateBuyBtnShow();
        checkBuyFoodTask();
    };
    // This call also counts the purchase, so it comes after the checks: an attempt without a plate
    // or enough gold must not bring the offer nearer.
    if (!PigData::checkBuyLevel(grade)) return place(grade);
    PigPopups::offerFreeLevelUp(grade, PigData::levelRules().TrigerLvUpFinalLV, false,
                                ifValid(this, [place](bool watched, int placedGrade) {
                                    if (watched) watchAdNotifyServer();
                                    place(placedGrade);
                                }));
}

void PigPanel::buyFoodWithAd(int grade, Done onDone) {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    // Reserved for the ad and the request together. It is released below if the ad isn't seen to
    // its end, and otherwise by the reply.
    plate(cell).status = PigData::isReserved;
    // An earlier request for this grade got no answer. Its ad has been seen, so it is repeated
    // without another one.
    if (IdempotentRequest::isUnanswered("storeVideoBuy", {{"lv", grade}})) return requestFoodForAd(grade, cell, onDone);
    Machine::watchAd(this, TM::AD_VIDGMGJMS, [this, grade, cell, onDone = std::move(onDone)](bool seen) {
        if (seen) requestFoodForAd(grade, cell, onDone);
        else plate(cell).status = PigData::isFree;
    });
}

void PigPanel::requestFoodForAd(int grade, int cell, const Done& onDone) {
    // The `GrantRequest` is created with the callback, before the request is sent, so that it can
    // notice a reload of the farm in between.
    auto onReply = [this, grade, cell, onDone, request = PigData::GrantRequest()](const Reply& reply) {
        // Comes before the check for failure: a plate that stays reserved would be lost to the
        // player.
        plate(cell).status = PigData::isFree;
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        placeIfNew(request.isNewGrant(reply), grade, cell);
        auto& shop = PigData::allBuyData;
        // These values are the server's present ones, not changes, so they are taken over even if
        // a reload has already brought the dish.
        shop.buyByAdLeftTimes = int(reply.data()["surplus_num"].integer());
        shop.buyByAdEnable = false;
        // The reply gives the seconds to wait; the shop compares a point in server time.
        shop.buyByAdCDTime = PD::deadlineIn(reply.data()["cd"].integer());
        updateFreeMark();
        checkBuyFoodTask();
        callIfSet(onDone);
    };
    Machine::requestMsg("storeVideoBuy", {{"lv", grade}}, ifValid(this, onReply), {.changesAccount = true});
}

void PigPanel::buyFoodWithFoodMoney(int grade, Done onDone, int64_t cost) {
    const int cell = PigData::getAvaliableIndex();
    if (cell < 0) return TipMg::showTip(LG::pig::haveNoPosition);
    // `cost` is the price that the shop showed, and serves only for this check. The amount that is
    // paid comes from the reply.
    if (PigData::foodMoney < cost) return TipMg::showTip(LG::pig::foodValueNotEnough);
    plate(cell).status = PigData::isReserved;
    auto onReply = [this, grade, cell, onDone = std::move(onDone),
                    request = PigData::GrantRequest()](const Reply& reply) {
        plate(cell).status = PigData::isFree;
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        placeIfNew(request.isNewGrant(reply), grade, cell);
        payFoodValue(reply.data()["cost"]);
        PigData::allBuyData.buyByFoodMoneyLeftTimes = int(reply.data()["surplus_times"].integer());
        checkBuyFoodTask();
        callIfSet(onDone);
        // Comes last, so that the report includes the new dish and its entry in `knownGrants`.
        syncDataToServer(true);
    };
    Machine::requestMsg("storeFoodValueBuy", {{"lv", grade}}, ifValid(this, onReply), {.changesAccount = true});
}

void PigPanel::openShop() {
    using PigPopups::BuyWith;
    PigPopups::showShop(
        ifValid(this, [this](BuyWith payment, int grade, PigPopups::Callback onPlaced, int64_t foodValue) {
            if (payment == BuyWith::gold) buyFoodWithMoney(grade, -1, onPlaced);
            else if (payment == BuyWith::foodValue) buyFoodWithFoodMoney(grade, onPlaced, foodValue);
            else buyFoodWithAd(grade, onPlaced);
        }));
}

void PigPanel::openSuperBox() {
    // The pop-up hands over the function that closes it. It is called only after a successful
    // reply, so after a failure the player can try again.
    PigPopups::showSuperBox(ifValid(
        this, [this](PigPopups::Pay payment, PigPopups::Callback closePopup) { buySuperBox(payment, closePopup); }));
}

// Needs no free plate, because the boxes go to the buy button.
void PigPanel::buySuperBox(PigPopups::Pay payment, const Done& closePopup) {
    auto onReply = [this, closePopup, request = PigData::GrantRequest()](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        const bool isNewGrant = request.isNewGrant(reply);
        payFoodValue(reply.data()["cost"]);
        AM::playSound("sound/hc/openBox.mp3");
        // Each entry is a pair of grade and count: [3, 2] adds 2 to the total of grade 3 and puts
        // two such boxes on the button. For a known grant, the loop runs over an empty value and
        // adds nothing.
        for (const Json& boxes : isNewGrant ? reply.data()["boxs"] : Json()) {
            recordGrant(int(boxes[0].integer()), int(boxes[1].integer()));
            PigData::addDropBox(int(boxes[0].integer()), int(boxes[1].integer()));
        }
        // After the loop, so that the button is updated once for all boxes.
        updateBuyBtnShow();
        callIfSet(closePopup);
    };
    Machine::requestMsg("superBox", {{"type", int(payment)}}, ifValid(this, onReply), {.changesAccount = true});
}

void PigPanel::openSpeedUp() {
    PigPopups::showSpeedUp(ifValid(
        this, [this](PigPopups::Pay payment, PigPopups::Callback closePopup) { buySpeedUp(payment, closePopup); }));
}

void PigPanel::buySpeedUp(PigPopups::Pay payment, const Done& closePopup) {
    auto onReply = [payment, closePopup, request = PigData::GrantRequest()](const Reply& reply) {
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        callIfSet(closePopup);
        // The pop-up has closed, as the purchase succeeded, but a boost that a reload has brought
        // must not be extended twice.
        if (!request.isNewGrant(reply)) return;
        // Noted in the same step as the boost itself, so that a report never has the longer time
        // without the grant that explains it.
        PigData::knownGrants[PigData::kSpeedUp] += reply.data()["speed_time"].integer();
        payFoodValue(reply.data()["cost"]);
        auto& boost = PigData::speedUpData;
        // The condition selects the counter itself, not a copy, so the decrement changes
        // `speedUpData`.
        --(payment == PigPopups::Pay::foodValue ? boost.foodLeftTimes : boost.adLeftTimes);
        // Adds to the time that is left: 60 s and a purchase of 120 s make 180 s.
        PigData::setSpeedUp(true, reply.data()["speed_time"].integer(), true);
    };
    Machine::requestMsg("speedTime", {{"type", int(payment)}}, ifValid(this, onReply), {.changesAccount = true});
}
