/*
 * Boxes become due at intervals, wait in `boxData.waitDropList`, and land on a free plate one per
 * call. A junior box that is drawn gets a timer, which opens it through `tap`, just as the player
 * does. What a tap does depends on the plate's content at that moment. Jars of food value need the
 * server twice: before they land, and when they are claimed. Meanwhile the plate's status in
 * `PigData::pigDatas` shows that it is in use.
 */
#include "src/screens/pig/PigBoxes.h"

#include <algorithm>

#include "engine/scene/Action.h"
#include "engine/scene/Events.h"
#include "engine/widgets/Skeleton.h"
#include "src/base/hub/TagMg.h"
#include "src/base/texts/Languages.h"
#include "src/parts/popups/TipPanel.h"
#include "src/parts/requests/Machine.h"
#include "src/parts/requests/Requests.h"
#include "src/parts/widgets/Animation.h"
#include "src/player/User.h"
#include "src/screens/pig/PigData.h"
#include "src/screens/pig/PigPopups.h"
#include "src/screens/pig/PigTool.h"

using PigData::boxData;

namespace {
constexpr int kPage = 1520018, kEmptyJarCode = -10010;
constexpr const char* kDoubleLink = "foodValueDropMultiple";                     // doubles the last jar for an ad
constexpr double kShownBoxSeconds = 1;                                           // until a box with a known dish opens
constexpr double kSwellSeconds = 0.2, kSwollenScale = 1.3, kFlashSeconds = 0.1;  // when a box opens

// Check a result of `getAvaliableIndex` before passing it on: the cast turns -1 into a huge index.
PigData::Cell& plate(int index) { return PigData::pigDatas[size_t(index)]; }
}  // namespace

// --- Falling and landing

void PigBoxes::restartTimers() { lastDue_.fill(PD::getServerTime_Sec()); }

void PigBoxes::queueDueBoxes() {
    struct Kind {
        int box, interval;  // seconds between two boxes; 0 if none falls
        // A reference into `lastDue_`, so that the assignments below change the member even
        // through a const `Kind`.
        int64_t& lastDue;
        int64_t due() const { return interval > 0 ? lastDue + interval : INT64_MAX; }
    };
    const FoodSundry& rules = PigData::levelRules();
    const Kind kinds[] = {{PigData::boxNormal, rules.juniorBoxDropCd, lastDue_[0]},
                          {PigData::boxFood, boxData.boxFoodDropEveryTime, lastDue_[1]},
                          {PigData::boxHigh, rules.higherBoxDropCd, lastDue_[2]}};
    const int64_t now = PD::getServerTime_Sec();
    // If the clock now reads earlier than before, the interval starts from now. Otherwise the next
    // box would be late by the difference.
    for (const Kind& kind : kinds) kind.lastDue = std::min(kind.lastDue, now);
    // Queues the boxes of an absence in the order in which they were due. With 10 s for junior
    // boxes, 25 s for high ones and no jars, 30 s give junior, junior, high, junior. On a tie, the
    // kind that is listed first wins. A kind without an interval is never due, so the loop ends.
    for (;;) {
        const Kind& next = *std::ranges::min_element(kinds, {}, &Kind::due);
        if (next.due() > now) return;
        // Counts from the due time, not from now, so that late calls don't shift the rhythm: with
        // an interval of 10, a last box at 100 and a call at 112, the next one is due at 120.
        next.lastDue = next.due();
        PigData::recordWaitDropBox(next.box);
    }
}

void PigBoxes::landNextBox() {
    const int index = PigData::getAvaliableIndex();
    // While a jar is requested, the boxes behind it wait. The list also stays as it is if no plate
    // is free.
    if (isJarRequested_ || boxData.waitDropList.empty() || index < 1) return;
    const int box = boxData.waitDropList.front();
    boxData.waitDropList.erase(boxData.waitDropList.begin());
    if (box != PigData::boxFood) return PigData::updateItemData(index, box, true);
    // A jar that was queued, but exceeds the day's number, has left the list by now and is dropped
    // without a request.
    if (boxData.boxFoodDropLeftTimes > 0) landFood(index);
}

void PigBoxes::landFood(int index) {
    isJarRequested_ = true;
    plate(index).status = PigData::isReserved;
    auto onReply = [this, index, isFirstReply = true](const Reply& reply) mutable {
        // The callback may run more than once. Only the first reply releases the plate and the
        // queue, because the plate may have been reserved for something else by the time of a
        // later one.
        if (isFirstReply) {
            isFirstReply = false;
            plate(index).status = PigData::isFree;
            isJarRequested_ = false;
        }
        if (!reply.ok()) return PigTool::checkActiveOver(reply);
        boxData.boxFoodDropLeftTimes = int(reply.data()["surplus_times"].integer());
        // Uses the plate only if it is still empty, and otherwise looks for another one.
        const int freePlate = plate(index).grade == 0 ? index : PigData::getAvaliableIndex();
        if (freePlate > 0) PigData::updateItemData(freePlate, PigData::boxFood, true);
    };
    AM::sendUntilAnswered("foodValueDrop", {}, ifValid(board_.node, onReply), false);
}

void PigBoxes::placeJuniorBoxes(int grade, int count) {
    for (; count > 0; --count) {
        // Looked up again for each box, as the last one has filled its plate. With 5 boxes and 3
        // free plates, 3 land and `addDropBox` gets the other 2.
        const int index = PigData::getAvaliableIndex();
        if (index < 1) break;
        PigData::updateItemData(index, PigData::boxShowNormal, true, grade);
    }
    if (count > 0) PigData::addDropBox(grade, count);
    Events::dispatch(TM::UPDATE_PIG_BUY_BTN_STATE);
}

// --- Opening

void PigBoxes::onPlateDrawn(int index) {
    int& timer = openTimers_[size_t(index)];
    // Each drawing starts the wait anew. Without this, the timer of an earlier box could open the
    // present one too soon.
    board_.node->cancel(timer);
    const int box = plate(index).grade;
    if (box != PigData::boxNormal && box != PigData::boxShowNormal) return;
    const double seconds = box == PigData::boxNormal ? PigData::BoxData::boxNormlAutoOpenTime : kShownBoxSeconds;
    timer = board_.node->after(seconds, [this, index] { tap(index); });
}

void PigBoxes::tap(int index) {
    const FoodSundry& rules = PigData::levelRules();
    switch (plate(index).grade) {
        case PigData::boxNormal:
            return open(index, rules.juniorBoxOpenFood);
        case PigData::boxShowNormal:
            // This dish was fixed when the box was placed. That of a `boxNormal` depends on the
            // farm's level when it opens.
            return open(index, plate(index).realGrade);
        case PigData::boxHigh:
            return askHowToOpen(index);
        case PigData::boxFood:
            return claimFood(index);
        default:
            return;
    }
}

void PigBoxes::open(int index, int grade, std::function<void()> onOpened) {
    // After a tap, the timer must not open the same plate again.
    board_.node->cancel(openTimers_[size_t(index)]);
    auto cell = board_.cell(index);
    auto box = cell->find("animi");
    // Null if the plate shows no box, or something other than a skeleton. The box is then replaced
    // at once, without the effects.
    auto* animation =
        box && !box->children().empty() ? dynamic_cast<Skeleton*>(box->children().front().get()) : nullptr;
    const auto replaceBox = [index, grade, onOpened = std::move(onOpened)] {
        PigData::updateItemData(index, grade);
        if (onOpened) onOpened();
    };
    if (!animation) return replaceBox();
    plate(index).status = PigData::isHeld;
    animation->stopActions();
    AM::stopSpineFrame(animation, 1, "animation_stop");
    const auto flash = [cell] {
        AM::addSpine(cell, "spine/pig/hechengandjiasu", {.playName = "hecheng", .loop = false, .autoRemove = true});
    };
    const auto finish = [index, replaceBox] {
        plate(index).status = PigData::isFree;
        replaceBox();
        AM::playSound("sound/hc/openBox.mp3");
    };
    // The box swells for 0.2 s and the flash starts; 0.1 s later, at its largest size, it is
    // exchanged for the dish, which shrinks to normal size by 0.5 s.
    cell->run(Act::sequence({Act::scaleTo(kSwellSeconds, kSwollenScale), Act::call(flash), Act::wait(kFlashSeconds),
                             Act::call(finish), Act::scaleTo(kSwellSeconds, 1)}));
}

void PigBoxes::askHowToOpen(int index) {
    PigPopups::askHighBox(ifValid(board_.node, [this, index](PigPopups::HighBox choice) {
        const FoodSundry& rules = PigData::levelRules();
        // The report is sent from `onOpened`, when the dish is already on the plate.
        if (choice == PigPopups::HighBox::plain) return open(index, rules.higherBoxOpenFood, board_.sync);
        board_.onAdWatched();
        // Emptied first, so that this plate can take one of the junior boxes. On an otherwise full
        // table, one box lands here and the rest go to the buy button.
        PigData::updateItemData(index, 0);
        placeJuniorBoxes(rules.juniorBoxOpenFood, rules.higherBoxOpenjuniorBox);
        board_.sync();
    }));
}

// --- A jar of food value. An ad doubles it.

void PigBoxes::claimFood(int index) {
    // The ad doubles the last jar, so no other jar is claimed while a doubling is pending.
    if (PigTool::isDoublePending(kDoubleLink)) return TipMg::showTip(LG::serverDataLoadFailed);
    plate(index).status = PigData::isReserved;
    auto onReply = [this, index](const Reply& reply) {
        plate(index).status = PigData::isFree;
        // This code is a failure, but it removes the jar as a success does, and the player sees
        // the server's message. After other failures the jar stays and can be tapped again.
        const bool empty = reply["code"].integer() == kEmptyJarCode;
        if (reply.ok() || empty) PigData::updateItemData(index, 0);
        if (reply.ok())
            PigPopups::offerDoubleFoodValue(board_.node, reply.data()["food_value"].integer(), kPage, kDoubleLink);
        else if (empty) TipMg::showTip(reply.message());
        else PigTool::checkActiveOver(reply);
        board_.sync();
    };
    Machine::requestMsg("foodValueDropReward", {}, ifValid(board_.node, onReply), {.changesAccount = true});
}
